// What the kinds of work ahead of a develop have in common: they develop a copy of the photo, with the host's progress
// callback and nothing else of its request.
#pragma once

#include "imageserver/image_server.h"
#include "run/property_server.h"
#include "run/request_settings.h"

namespace zel {

ZelRef<CZelImageServer> CopyOfPhoto(const CZelImageServer& photo);
// `request` may be null.
ZelRef<CZelProcessImageInfo> SetUpInformation(const CZelProcessImageInfo* request);
// All of the full view at its full size.
ZelRef<CZelImage> DevelopFullView(CZelImageServer& photo, kZelProcessSequenceType sequence, CZelProcessImageInfo& info);

// Puts the reference picture among the pictures of a run that asks for one and was not given it. Where none can be made
// the run goes on without; its steps say whether they can.
void AddReferencePicture(CZelImageServer& photo, CZelPropertyServer& run, const CZelProcessImageInfo* request);

}  // namespace zel
