// The thumbnail that standards ask for in every camera file: 160 x 120 pixels, the picture fitted in between black
// bars. It is for completeness; the engine does without.
#pragma once

#include "image/image.h"

// `placed` tells where in it the picture lies. 96 without a picture or for one without pixels.
ZelError ZelMakeThumbnailImage(const CZelImage* image, CZelImage::Ref* thumbnail, tagZelRect* placed);
