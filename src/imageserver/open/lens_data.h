// What is known about the lens of a shot: whether there are data to correct it, and what the camera corrected itself.
#pragma once

#include "imageserver/image_server.h"

// Only the parse data, or also the settings as shot.
enum class ZelLensDataParts { All, ParseData };
void PrepareLensData(CZelImageServer& server, ZelLensDataParts parts);
