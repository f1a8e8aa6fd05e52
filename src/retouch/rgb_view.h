// The pixels that retouching works on: red, green and blue of a picture's valid rectangle, 16 bits, in planes. Every
// kernel of this room gets its pictures through here, so none can meet another layout.
#pragma once

#include <array>
#include <optional>

#include "base/geometry.h"
#include "image/image.h"

namespace zel {

struct RgbView16 {
  std::array<Plane<uint16_t>, 3> planes;

  enum class Grey { Refused, Taken };  // a grey picture has one plane for all three
  // Nothing for other layouts. A fourth channel is not part of the view.
  static std::optional<RgbView16> Of(const CZelImage& image, Grey grey = Grey::Refused);

  Size size() const { return {planes[0].width(), planes[0].height()}; }
  // `rect` lies inside.
  RgbView16 Part(const Rect& rect) const;
};

inline Size ValidSizeOf(const CZelImage& image) { return {image.ValidWidth(), image.ValidHeight()}; }

// The picture itself when it has planes of 16 bits, else a copy that has.
CZelImage::Ref WithPlanes16(CZelImage& image);

// A copy of `rect`, which lies inside the valid rectangle and counts from its corner.
CZelImage::Ref CopyOfArea(const CZelImage& image, const Rect& rect);

}  // namespace zel
