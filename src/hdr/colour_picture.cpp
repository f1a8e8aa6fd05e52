#include "hdr/colour_picture.h"

#include "base/vectorised.h"

namespace zel::hdr {
namespace {

template <class From, int kStep>
ZEL_VECTORISED void WidenRow(const From* in, uint16_t* out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) out[x] = static_cast<uint16_t>(in[x * kStep] << (16 - 8 * sizeof(From)));
}

}  // namespace

ColourRows::ColourRows(const CZelImage& image, const Rect& part)
    : rowBytes_(image.rowBytes),
      width_(static_cast<int32_t>(part.width)),
      step_(image.IsPlanar() ? 1 : 3),
      wide_(image.bitsPerSample == 16) {
  if (part.empty() || !ValidAreaOf(image).Contains(part)) throw CZelException(kZelError_OutOfMemory);
  Check(image.OutputRows(kZelImageType_BGR16, UINT32_MAX, 0, 0, nullptr));  // without rows: could it give colours?
  const size_t corner = (image.ValidY() + part.y) * rowBytes_ + (image.ValidX() + part.x) * image.GetBytesPerPixel();
  for (uint32_t c = 0; c < 3; ++c)
    starts_[c] = (image.channels == 1 ? image.planes[0] : image.GetChannelPointerByCode(kZelChannel_Red + c)) + corner;
}

const uint16_t* ColourRows::Row(int channel, int32_t y, uint16_t* spare) const {
  const uint8_t* narrow = starts_[channel] + y * rowBytes_;
  if (wide_) {
    const auto* wide = reinterpret_cast<const uint16_t*>(narrow);
    if (step_ == 1) return wide;
    WidenRow<uint16_t, 3>(wide, spare, width_);
  } else if (step_ == 1) {
    WidenRow<uint8_t, 1>(narrow, spare, width_);
  } else {
    WidenRow<uint8_t, 3>(narrow, spare, width_);
  }
  return spare;
}

ColourPicture ColourPicture::Create(Size size) {
  ColourPicture picture;
  picture.image = CZelImage::CreateUncleared({static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height)},
                                             kZelColorModel_BGR, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < 3; ++c) picture.planes[c] = picture.image->Samples<uint16_t>(2 - c);
  return picture;
}

ColourPicture ColourPicture::Of(CZelImage& image, const Rect& part) {
  const ColourRows rows(image, part);
  if (rows.IsDirect()) {
    ColourPicture shared{CZelImage::Ref::Retain(&image), {}};
    for (int c = 0; c < 3; ++c)
      shared.planes[c] = {const_cast<uint16_t*>(rows.Row(c, 0, nullptr)), image.rowBytes,
                          static_cast<int32_t>(part.width), static_cast<int32_t>(part.height)};
    return shared;
  }
  const ColourPicture converted = Create(part.size());
  ForEachRow(part.size(), [&](int32_t y) {
    for (int c = 0; c < 3; ++c) rows.Row(c, y, converted.planes[c][y]);
  });
  return converted;
}

}  // namespace zel::hdr
