// In which size a picture is developed, and in which the host gets it.
//
// A preview is made in two levels: the host gets the first level, and gives it back as the input of the second. The
// second level has one scale for both directions, so its input needs the proportions of the area that it shows. But a
// host can ask for a first level in any proportions:
//  - that of an ordinary preview is made in the right ones at once (SizesOf);
//  - that of a half preview has the size that was asked for, and is resized when it comes back (InputInProportion).
#pragma once

#include "imageserver/parameters/develop_request.h"

namespace zel {

struct PictureSizes {
  tagZelSize developed{};
  tagZelSize resized{};  // what the host gets in the end; with a side of 0 the picture stays as developed
};

// For a request that shows `area`. `whole`, the size of all of the photo, counts for half previews only.
PictureSizes SizesOf(const PhotoState& photo, const ZelDevelopRequest& request, const tagZelSize& area,
                     const tagZelSize& whole);
// The input of a request: a first level that comes back gets the proportions of its area, all else stays as it is.
ZelRef<CZelImage> InputInProportion(CZelImage* input);
// The developed picture in the size that the host gets.
ZelRef<CZelImage> Resized(const ZelDevelopRequest& request, const tagZelSize& size, ZelRef<CZelImage> developed);

}  // namespace zel
