// One channel of pixels as kernels see it: where it starts, how far its rows are apart, its size. Passed by value; it
// owns nothing. Filters that reach over an edge take their neighbours by Clamp() or Mirror(), never by other rules.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace zel {

constexpr int32_t ClampIndex(int32_t i, int32_t count) { return i < 0 ? 0 : i >= count ? count - 1 : i; }

// ... 2 1 0 1 2 ... n-2 n-1 n-2 ...; far outside it stays inside the picture.
constexpr int32_t MirrorIndex(int32_t i, int32_t count) {
  if (count <= 1) return 0;
  const int32_t period = 2 * (count - 1);
  i %= period;
  if (i < 0) i += period;
  return i < count ? i : period - i;
}

template <class T>
class Plane {
  using Byte = std::conditional_t<std::is_const_v<T>, const uint8_t, uint8_t>;

 public:
  constexpr Plane() = default;
  Plane(T* start, ptrdiff_t rowBytes, int32_t width, int32_t height)
      : start_(reinterpret_cast<Byte*>(start)), rowBytes_(rowBytes), width_(width), height_(height) {}
  operator Plane<const T>() const requires(!std::is_const_v<T>) {
    return {reinterpret_cast<const T*>(start_), rowBytes_, width_, height_};
  }

  T* Row(int32_t y) const { return reinterpret_cast<T*>(start_ + y * rowBytes_); }
  T* operator[](int32_t y) const { return Row(y); }
  T* ClampedRow(int32_t y) const { return Row(ClampIndex(y, height_)); }
  T* MirroredRow(int32_t y) const { return Row(MirrorIndex(y, height_)); }

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  ptrdiff_t rowBytes() const { return rowBytes_; }
  explicit operator bool() const { return start_ != nullptr; }

  // The rows a up to b (exclusive) as a plane of their own.
  Plane Rows(int32_t a, int32_t b) const { return {Row(a), rowBytes_, width_, b - a}; }
  Plane Part(int32_t x, int32_t y, int32_t width, int32_t height) const {
    return {Row(y) + x, rowBytes_, width, height};
  }

 private:
  Byte* start_ = nullptr;
  ptrdiff_t rowBytes_ = 0;
  int32_t width_ = 0, height_ = 0;
};

}  // namespace zel
