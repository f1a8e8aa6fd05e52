// What a picture answers and takes as properties.
#include <algorithm>
#include <cstring>

#include "core/property_helpers.h"
#include "image/image.h"

namespace {

// Runs over the first `bytes` bytes of a plane as if its rows had no padding.
template <class Piece>
void WalkRows(const CZelImage& image, uint64_t bytes, Piece&& piece) {
  const uint64_t row = uint64_t{image.width} * image.GetBytesPerPixel();
  // Rows of 300 bytes and `bytes` 500 give pieces of 300 at 0 and 200 at 300. Callers keep `bytes`
  // within width * height, so the walk stays inside the first plane, and an empty picture never
  // enters the loop.
  for (uint64_t done = 0, y = 0; done < bytes; ++y) {
    const uint64_t count = std::min(row, bytes - done);
    piece(image.planes[0] + y * image.rowBytes, done, count);
    done += count;
  }
}

}  // namespace

// The one table behind the size, get and set methods, for values that are plain bytes inside this
// object. `place` points at the member itself, so writing through it changes the picture. An
// unknown id gives an entry without a place, and the callers then go on to their special cases.
CZelImage::StoredValue CZelImage::FindStoredValue(ZelPropertyID id) {
  constexpr uint32_t kUnsigned = kZelValueType_UInt32, kDouble = kZelValueType_Double, kRect = kZelValueType_Rect;
  switch (id) {
    case kZelPropertyTotalRotation:
      return {&totalRotation, 8, kDouble, true, true};
    case kZelPropertyImageAttributeWord:
      return {&attributeWord, 4, kUnsigned, true, false};
    case kZelPropertyImageGeometryWord:
      return {&geometryWord, 4, kUnsigned, true, true};
    case kZelPropertyImageGeometryRect:
      return {&geometryRect, 16, kRect, true, false};
    case kZelPropertyHDRMode:
      return {&hdrMode, 4, kUnsigned, true, true};
    case kZelPropertyRunHDRSubMode:
      return {&hdrSubMode, 4, 0, false, true};
    case kZelPropertyHDRPeakCode:
      return {&hdrPeakCode, 4, 0, false, true};
    case kZelPropertyRunProcessingRecord:
      return {processingRecord.data(), 132, 0, false, false};
    default:
      return {};
  }
}

ZelError CZelImage::GetPropertySize(ZelPropertyID id, uint32_t, uint32_t* valueType, uint32_t* size) {
  auto answer = [&](uint32_t type, uint32_t bytes) {
    // Either pointer may be null when the caller wants only the other answer.
    if (valueType) *valueType = type;
    if (size) *size = bytes;
    return kZelError_None;
  };
  // The attached id is chosen at run time, so it is tested first and wins over a built-in property
  // with the same id. An id of 0 means that nothing is attached.
  if (attachedPropertyID != 0 && id == attachedPropertyID) return answer(kZelValueType_None, width * height);
  if (id == kZelPropertyImageFilePath) return ZelGetPathPropertySize(valueType, size);
  const StoredValue value = FindStoredValue(id);
  // Some values can be read and written although their size is not told here.
  return value.tellsSize ? answer(value.valueType, value.bytes) : kZelError_NotSupported;
}

ZelError CZelImage::GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) {
  const bool attached = attachedPropertyID != 0 && id == attachedPropertyID;
  const StoredValue value = FindStoredValue(id);
  // A null buffer lets a caller ask whether a property exists. Only stored values that allow it
  // say yes, and the attached property never does.
  if (!data) return !attached && value.allowsNull ? kZelError_None : kZelError_NullPointer;
  if (attached) {
    const uint64_t bytes = uint64_t{width} * height;
    if (!planes[0]) return kZelError_DataMissing;
    // A larger buffer is fine; just the first width * height bytes of it are filled, without row
    // padding.
    if (size < bytes) return kZelError_SizeMismatch;
    WalkRows(*this, bytes, [&](const uint8_t* row, uint64_t at, uint64_t count) {
      std::memcpy(static_cast<uint8_t*>(data) + at, row, count);
    });
    return kZelError_None;
  }
  // Stored values end here, so the switch below sees only properties that have to be put together.
  if (value.place) {
    if (size < value.bytes) return kZelError_SizeMismatch;
    std::memcpy(data, value.place, value.bytes);
    return kZelError_None;
  }
  switch (id) {
    case kZelPropertyImageHasAttachedProperty: {
      if (size < 4) return kZelError_SizeMismatch;
      const uint32_t has = attachedPropertyID != 0;
      std::memcpy(data, &has, 4);
      return kZelError_None;
    }
    case kZelPropertyImageValidRect: {
      const tagZelRect rect{zel::ToInt(validRect.x), zel::ToInt(validRect.y), zel::ToInt(validRect.width),
                            zel::ToInt(validRect.height)};
      // A buffer that is too small stays untouched and the answer is still no error, unlike for
      // the other values. SetPropertyData likewise ignores a rectangle that is too short.
      if (size >= sizeof rect) std::memcpy(data, &rect, sizeof rect);
      return kZelError_None;
    }
    case kZelPropertyImageFilePath:
      // An empty path is passed on as null.
      return ZelGetPathPropertyData(sourcePath.IsEmpty() ? nullptr : &sourcePath, size, data);
    default:
      return kZelError_NotSupported;
  }
}

ZelError CZelImage::SetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) {
  if (!data) return kZelError_NullPointer;
  if (attachedPropertyID != 0 && id == attachedPropertyID) {
    if (!planes[0]) return kZelError_DataMissing;
    // Fewer bytes than the plane holds are allowed; the rest of the plane keeps its contents.
    if (size > uint64_t{width} * height) return kZelError_SizeMismatch;
    // The picture is const inside WalkRows, but its plane pointers still lead to writable pixels,
    // so the same walk serves for reading and writing.
    WalkRows(*this, size, [&](uint8_t* row, uint64_t at, uint64_t count) {
      std::memcpy(row, static_cast<const uint8_t*>(data) + at, count);
    });
    return kZelError_None;
  }
  if (const StoredValue value = FindStoredValue(id); value.place) {
    if (size < value.bytes) return kZelError_SizeMismatch;
    // Copied as bytes because the caller's data need not be aligned for the type.
    std::memcpy(value.place, data, value.bytes);
    return kZelError_None;
  }
  if (id == kZelPropertyImageValidRect) {
    tagZelRect rect;
    if (size < sizeof rect) return kZelError_None;
    std::memcpy(&rect, data, sizeof rect);
    SetValidRect(rect);
    return kZelError_None;
  }
  if (id == kZelPropertyImageFilePath) return ZelSetPathPropertyData(&sourcePath, static_cast<const ZelWChar*>(data));
  return kZelError_NotSupported;
}
