// Planes side by side or pixels side by side: one turned into the other in place.
#include <algorithm>
#include <cstring>

#include "base/vectorised.h"
#include "image/image.h"
#include "image/rows.h"

namespace {

// One pointer for each possible channel; entries past the picture's channel count stay null and
// must not be read.
template <class T>
using Lines = std::array<T*, 4>;

// The channel count is a template argument, so the unused assignments vanish and each copy of the
// loop has a fixed stride.
template <int kChannels, class T>
inline void Join(const Lines<const T>& in, T* out, int32_t count) {
  // Local copies of the pointers: a write through a byte pointer may alias the array itself, which
  // would otherwise force a reload for each sample.
  const T *a = in[0], *b = in[1], *c = in[2], *d = in[3];
  for (int32_t x = 0; x < count; ++x) {
    out[x * kChannels] = a[x];
    if constexpr (kChannels > 1) out[x * kChannels + 1] = b[x];
    if constexpr (kChannels > 2) out[x * kChannels + 2] = c[x];
    if constexpr (kChannels > 3) out[x * kChannels + 3] = d[x];
  }
}
template <int kChannels, class T>
inline void Split(const T* in, const Lines<T>& out, int32_t count) {
  T *a = out[0], *b = out[1], *c = out[2], *d = out[3];
  for (int32_t x = 0; x < count; ++x) {
    a[x] = in[x * kChannels];
    if constexpr (kChannels > 1) b[x] = in[x * kChannels + 1];
    if constexpr (kChannels > 2) c[x] = in[x * kChannels + 2];
    if constexpr (kChannels > 3) d[x] = in[x * kChannels + 3];
  }
}

template <class T>
ZEL_VECTORISED void JoinThree(Lines<const T> in, T* out, int32_t count) {
  Join<3>(in, out, count);
}
template <class T>
ZEL_VECTORISED void JoinFour(Lines<const T> in, T* out, int32_t count) {
  Join<4>(in, out, count);
}
template <class T>
ZEL_VECTORISED void SplitThree(const T* in, Lines<T> out, int32_t count) {
  Split<3>(in, out, count);
}
template <class T>
ZEL_VECTORISED void SplitFour(const T* in, Lines<T> out, int32_t count) {
  Split<4>(in, out, count);
}

// `planes` are in the order in which their samples stand in a pixel.
template <class T>
void JoinRow(uint32_t channels, const Lines<const T>& planes, T* out, int32_t count) {
  // Three and four channels go to loops of their own. A single channel looks the same in both
  // layouts, so its row is copied as bytes.
  if (channels == 3) return JoinThree(planes, out, count);
  if (channels == 4) return JoinFour(planes, out, count);
  std::memcpy(out, planes[0], count * sizeof(T));
}
template <class T>
void SplitRow(uint32_t channels, const T* in, const Lines<T>& planes, int32_t count) {
  if (channels == 3) return SplitThree(in, planes, count);
  if (channels == 4) return SplitFour(in, planes, count);
  std::memcpy(planes[0], in, count * sizeof(T));
}

// Turns the layout that `from` has now into the other one, so the caller must call it before
// changing any field. `toRowBytes` is the row distance of the new planes, which may differ from
// the old one.
template <class T>
ZelError Relay(const CZelImage& from, const std::array<uint8_t*, 4>& to, uint32_t toRowBytes, bool reversed) {
  const auto width = static_cast<int32_t>(from.width);
  const uint32_t channels = from.channels;
  return zel::ForRows(from, [&](int32_t begin, int32_t end) {
    // As a size_t, the row number makes the byte offsets below 64 bits wide.
    for (size_t y = begin; y < static_cast<size_t>(end); ++y) {
      if (from.IsPlanar()) {
        Lines<const T> in{};
        // Reversing swaps RGB and BGR while joining: with three channels, plane 0 lands at place
        // 2, plane 1 stays at 1 and plane 2 goes to 0. Splitting has no such swap.
        for (uint32_t c = 0; c < channels; ++c)
          in[reversed ? channels - 1 - c : c] = reinterpret_cast<const T*>(from.planes[c] + y * from.rowBytes);
        JoinRow(channels, in, reinterpret_cast<T*>(to[0] + y * toRowBytes), width);
      } else {
        Lines<T> out{};
        for (uint32_t c = 0; c < channels; ++c) out[c] = reinterpret_cast<T*>(to[c] + y * toRowBytes);
        SplitRow(channels, reinterpret_cast<const T*>(from.planes[0] + y * from.rowBytes), out, width);
      }
    }
  });
}

}  // namespace

// Builds the new planes beside the old ones and takes them over only when all rows are done, so an
// early return leaves the picture as it was.
ZelError CZelImage::ConvertPixelOrder(uint32_t order, uint32_t channelOrder) {
  if (order != kZelPixelOrder_Planar && order != kZelPixelOrder_Interleaved) return kZelError_NullPointer;
  if (!planes[0]) return kZelError_OutOfMemory;
  // A picture already in this order is left alone, even if `channelOrder` asks for the other
  // colour order.
  if (order == pixelOrder) return kZelError_None;
  const uint64_t row = ZelCalcImageRowBytes(width, bitsPerSample, channels, order, true);
  const uint64_t plane = row * height;
  // A planar picture gets one buffer per channel, an interleaved one a single buffer for all of
  // them.
  const uint32_t count = order == kZelPixelOrder_Planar ? channels : 1;
  std::array<zel::PlaneBuffer<uint8_t>, 4> buffers;
  std::array<uint8_t*, 4> starts{};
  for (uint32_t i = 0; i < count; ++i) {
    // The spare bytes lie behind the rows, since the plane starts where the buffer does.
    buffers[i].reset(static_cast<uint8_t*>(zel::AllocatePlane(std::max<uint64_t>(2 * row, 1024) + plane)));
    starts[i] = buffers[i].get();
    if (!starts[i]) return kZelError_OutOfMemory;
  }

  uint32_t model = colorModel;
  // A colour order can be chosen only when joining RGB or BGR planes: 1 asks for RGB, 2 for BGR,
  // and other values keep the present one.
  if (order == kZelPixelOrder_Interleaved && (model == kZelColorModel_RGB || model == kZelColorModel_BGR)) {
    if (channelOrder == 1) model = kZelColorModel_RGB;
    if (channelOrder == 2) model = kZelColorModel_BGR;
  }
  const ZelError error = bitsPerSample == 8
                             ? Relay<uint8_t>(*this, starts, static_cast<uint32_t>(row), model != colorModel)
                             : Relay<uint16_t>(*this, starts, static_cast<uint32_t>(row), model != colorModel);
  if (error != kZelError_None) return error;

  // This releases buffers the picture owned before, so it has to come after the rows were read
  // from them. The picture now stands on memory of its own and no longer views another's.
  buffers_ = std::move(buffers);
  viewed_ = nullptr;
  // Entries from `count` on are null, so no pointer into the old planes remains.
  planes = starts;
  planeCount = count;
  colorModel = model;
  pixelOrder = order;
  // The new planes were measured from the picture's width and height, so any larger allocation it
  // had before is gone.
  allocatedWidth = width, allocatedHeight = height;
  rowBytes = allocatedRowBytes = static_cast<uint32_t>(row);
  planeSize = allocatedPlaneSize = static_cast<uint32_t>(plane);
  return kZelError_None;
}
