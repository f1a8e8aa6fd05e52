// In which size a picture is developed, and in which the host gets it.
//
// A host can ask for the first level of a preview in any proportions. The later level goes on from it by one scale for
// both directions, so it needs the proportions of the area that it shows. Ordinary previews are developed in these at
// once. Of half previews hosts know the size that they asked for, so these are brought into proportion in between.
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
// A first level in the proportions of its area; other inputs, and none, as they are.
ZelRef<CZelImage> InputInProportion(CZelImage* input);
// The developed picture in the size that the host gets.
ZelRef<CZelImage> Resized(const ZelDevelopRequest& request, const tagZelSize& size, ZelRef<CZelImage> developed);

}  // namespace zel
