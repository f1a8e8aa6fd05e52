// A package file keeps two more planes of samples at its end. Together with the mosaic they make the picture from which
// such a file is developed.
#pragma once

#include <optional>

#include "core/stream.h"
#include "image/image.h"

namespace zel {

struct StoredPlanes {
  tagZelSize size{};
  uint32_t rowBytes = 0;
  PlaneBuffer<uint8_t> planes[2];
};

// Nothing when no such block stands there. Throws 2 for packed planes that do not unpack.
std::optional<StoredPlanes> ReadStoredPlanes(CZelStream& stream);

// Three planes of the mosaic's size: both stored ones, from `corner` on and mirrored at their edges, and the mosaic.
CZelImage::Ref JoinStoredPlanes(const CZelImage& mosaic, const StoredPlanes& stored, tagZelPoint corner);

}  // namespace zel
