// Margins: neighbour pixels that are developed with a reduced picture of RAW data, so that filters see what lies beside
// its edge. They stay in the picture, outside of its valid rectangle.
#pragma once

#include "imageserver/parameters/develop_request.h"

namespace zel {

struct Margins {  // in pixels of the picture
  uint32_t left = 0, right = 0, top = 0, bottom = 0;
};

// Widens the rectangle and the size of a request for RAW data by the margins that its picture gets, if any.
Margins AddMargins(const PhotoState& photo, ZelDevelopRequest& request);
// Takes them out of the valid rectangle of the developed picture.
void HideMargins(const Margins& margins, CZelImage& picture);

}  // namespace zel
