// Values of an opened photo, read by their names.
#pragma once

#include "base/geometry.h"
#include "camera/raw_levels.h"
#include "core/object.h"
#include "core/property_types.h"

namespace zel::hdr {

// Throws the code of a read that failed.
template <class T>
T Read(CZelObject& photo, Property<T> property, uint32_t index = 0) {
  T value{};
  Check(photo.GetPropertyData(property, index, sizeof value, &value));
  return value;
}

template <class T>
T ReadOr(CZelObject& photo, Property<T> property, std::type_identity_t<T> otherwise) {
  T value{};
  return photo.GetPropertyData(property, 0, sizeof value, &value) == kZelError_None ? value : otherwise;
}

inline bool IsRaw(CZelObject& photo) { return ZelIsRawFileKind(Read(photo, prop::FileKind)); }

inline constexpr uint32_t kSizeAsShown = 0, kSizeAsRecorded = static_cast<uint32_t>(-3);

// Not trimmed.
inline Size PictureSizeOf(CZelObject& photo, uint32_t which) {
  const auto size = Read(photo, RecordProperty<tagZelSize, kZelPropertyTrimmedSize>(), which);
  return {size.width, size.height};
}

inline Rect TrimRectOf(CZelObject& photo) {
  return Rect::From(Read(photo, RecordProperty<tagZelRect, kZelPropertyTrimRect>()));
}

}  // namespace zel::hdr
