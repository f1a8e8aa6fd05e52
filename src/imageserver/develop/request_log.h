// One line about each finished request, for whoever measures.
#pragma once

#include "imageserver/parameters/develop_request.h"

namespace zel {

// Off at first.
void SetRequestTiming(bool on);
bool IsRequestTimingOn();

// The line also tells the size of `input`, unless that is null. Requests of hosts are logged without it.
void LogProcessRequest(const PhotoState& photo, const ZelDevelopRequest& request, const CZelImage* input,
                       double seconds);

}  // namespace zel
