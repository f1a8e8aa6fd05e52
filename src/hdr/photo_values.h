// Values of an opened photo, read by their names.
#pragma once

#include "base/geometry.h"
#include "camera/raw_levels.h"
#include "core/object.h"
#include "core/property_types.h"

namespace zel::hdr {

inline bool IsRaw(CZelObject& photo) { return ZelIsRawFileKind(photo.Require(prop::FileKind)); }

inline constexpr uint32_t kSizeAsShown = 0, kSizeAsRecorded = static_cast<uint32_t>(-3);

// Not trimmed.
inline Size PictureSizeOf(CZelObject& photo, uint32_t which) {
  const auto size = photo.Require(prop::TrimmedSize, static_cast<int32_t>(which));
  return {size.width, size.height};
}

inline Rect TrimRectOf(CZelObject& photo) { return Rect::From(photo.Require(prop::TrimRect)); }

}  // namespace zel::hdr
