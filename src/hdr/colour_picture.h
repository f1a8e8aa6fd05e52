// Pictures as the kernels of this room see them: red, green and blue in planes of 16 bits. Developed pictures mostly
// are such planes already, and so are the results that hosts get, so that nothing is copied on the way in or out.
#pragma once

#include <array>

#include "hdr/planes.h"
#include "image/image.h"

namespace zel::hdr {

// One row of each of red, green and blue.
template <class T>
struct Rows3 {
  T *red, *green, *blue;

  T* operator[](int channel) const { return channel == 0 ? red : channel == 1 ? green : blue; }
  operator Rows3<const T>() const { return {red, green, blue}; }
};

struct ColourPicture {
  CZelImage::Ref image;                   // keeps the pixels alive
  std::array<Plane<uint16_t>, 3> planes;  // red, green, blue; may be a part of the image

  // Pixels hold anything. The image is what hosts get: blue first, planar.
  static ColourPicture Create(Size size);
  // A part of the valid rectangle. It may share the pixels of the image: for reading only. Throws 3 when the part
  // reaches outside, and 7 when the image has no colours.
  static ColourPicture Of(CZelImage& image, const Rect& part);

  int32_t width() const { return planes[0].width(); }
  int32_t height() const { return planes[0].height(); }
  Size size() const { return SizeOf(planes[0]); }
  Rows3<uint16_t> operator[](int32_t y) const { return {planes[0][y], planes[1][y], planes[2][y]}; }
};

// Reads a part of the valid rectangle of any picture with colours as samples of 16 bits, row by row.
class ColourRows {
 public:
  ColourRows(const CZelImage& image, const Rect& part);  // throws as ColourPicture::Of

  // True when Row() answers the picture's own samples.
  bool IsDirect() const { return wide_ && step_ == 1; }
  // `spare` has room for a row and is used where samples must be converted.
  const uint16_t* Row(int channel, int32_t y, uint16_t* spare) const;

 private:
  std::array<const uint8_t*, 3> starts_{};
  size_t rowBytes_;
  int32_t width_, step_;  // samples from pixel to pixel
  bool wide_;
};

inline Rect ValidAreaOf(const CZelImage& image) { return {0, 0, image.ValidWidth(), image.ValidHeight()}; }

}  // namespace zel::hdr
