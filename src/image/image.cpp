/*
 * Works out how a picture lies in memory, makes pictures with planes of their own or borrowed
 * ones, and finds channels in them. SetLayout checks the request and sets the size fields, and
 * AllocatePlanes then makes buffers from those fields, so the order is fixed. A picture that owns
 * its planes keeps them in buffers_; a view leaves buffers_ empty and holds a reference to the
 * owner in viewed_. Both are read through the same plane pointers.
 */
#include "image/image.h"

#include <cmath>
#include <cstring>
#include <numeric>

using zel::Check;

uint64_t ZelCalcImageRowBytes(uint32_t width, uint32_t bits, uint32_t channels, uint32_t pixelOrder, bool aligned) {
  const uint64_t unit = bits / 8 * (pixelOrder == kZelPixelOrder_Planar ? 1 : channels);
  const uint64_t row = width * unit;
  // A row of 0 bytes leaves here, since a unit of 0 would make the step 0 and the division below
  // fail.
  if (!aligned || row == 0) return row;
  // The step is a multiple of both 16 bytes and a whole pixel. For 100 pixels of 8-bit interleaved
  // RGB the unit is 3 and the step 48, so 300 bytes become 336.
  const uint64_t step = std::lcm(unit, uint64_t{16});
  return (row + step - 1) / step * step;
}

CZelImage::CZelImage() : CZelObject(kZelObjectType_Image) {}

void CZelImage::SetLayout(tagZelSize size, uint32_t model, uint32_t order, bool aligned, uint32_t bits,
                          std::optional<tagZelSize> allocated) {
  if ((bits != 8 && bits != 16) || (order != kZelPixelOrder_Planar && order != kZelPixelOrder_Interleaved))
    throw CZelException(kZelError_NullPointer);
  const uint32_t count = ZelCountChannels(model);
  // Each side is raised on its own: an allocation of 80 by 60 for a picture of 100 by 50 becomes
  // 100 by 60.
  const uint32_t fullWidth = std::max(size.width, allocated ? allocated->width : 0);
  const uint32_t fullHeight = std::max(size.height, allocated ? allocated->height : 0);
  const uint64_t row = ZelCalcImageRowBytes(size.width, bits, count, order, aligned);
  const uint64_t fullRow = ZelCalcImageRowBytes(fullWidth, bits, count, order, aligned);
  // Keeps the 32-bit casts and products below from overflowing. It comes before the first field is
  // set, so a refused layout changes nothing.
  if (fullRow > UINT32_MAX || zel::SaturatingProduct(fullRow, fullHeight) > UINT32_MAX)
    throw CZelException(kZelError_OutOfMemory);

  width = size.width, height = size.height;
  allocatedWidth = fullWidth, allocatedHeight = fullHeight;
  rowBytes = static_cast<uint32_t>(row), allocatedRowBytes = static_cast<uint32_t>(fullRow);
  colorModel = model, pixelOrder = order, bitsPerSample = bits, channels = count;
  planeSize = rowBytes * height, allocatedPlaneSize = allocatedRowBytes * allocatedHeight;
  planeCount = order == kZelPixelOrder_Planar ? count : 1;
  validRect = {0, 0, static_cast<double>(width), static_cast<double>(height)};
}

// Kernels may read up to two rows past the end of a plane.
void CZelImage::AllocatePlanes(bool cleared) {
  // Added in 64 bits, as the plane alone may come close to 4 GiB. The spare part is at least 1024
  // bytes, so even an empty picture asks for a block.
  const uint64_t bytes = uint64_t{allocatedPlaneSize} + std::max(uint64_t{1024}, uint64_t{2} * allocatedRowBytes);
  for (uint32_t i = 0; i < planeCount; ++i) {
    void* block = cleared ? zel::AllocateClearedPlane(bytes) : zel::AllocatePlane(bytes);
    if (!block) throw CZelException(kZelError_OutOfMemory);
    buffers_[i].reset(static_cast<uint8_t*>(block));
    planes[i] = buffers_[i].get();
  }
}

void CZelImage::DropPlanes() {
  for (auto& buffer : buffers_) buffer.reset();
  // For a view this may free the pixels, so the plane pointers must be cleared with it.
  viewed_ = nullptr;
  planes = {};
  width = height = allocatedWidth = allocatedHeight = rowBytes = allocatedRowBytes = 0;
  colorModel = pixelOrder = channels = planeSize = allocatedPlaneSize = planeCount = packedSize = 0;
  bitsPerSample = 8;
  validRect = {};
}

CZelImage::Ref CZelImage::Create(tagZelSize size, uint32_t model, uint32_t order, bool aligned, uint32_t bits,
                                 std::optional<tagZelSize> allocated) {
  auto image = zel::MakeZel<CZelImage>();
  image->SetLayout(size, model, order, aligned, bits, allocated);
  image->AllocatePlanes(true);
  return image;
}

CZelImage::Ref CZelImage::CreateUncleared(tagZelSize size, uint32_t model, uint32_t order, bool aligned, uint32_t bits,
                                          std::optional<tagZelSize> allocated) {
  auto image = zel::MakeZel<CZelImage>();
  image->SetLayout(size, model, order, aligned, bits, allocated);
  image->AllocatePlanes(false);
  return image;
}

CZelImage::Ref CZelImage::CreateLike(const CZelImage& source, uint32_t model, uint32_t order, bool aligned,
                                     uint32_t bits, std::optional<tagZelSize> allocated) {
  auto image = CreateUncleared({source.width, source.height}, model, order, aligned, bits, allocated);
  image->CopyAttributes(source);
  return image;
}

CZelImage::Ref CZelImage::CreateView(CZelImage& source) {
  auto image = zel::MakeZel<CZelImage>();
  image->width = source.width, image->height = source.height;
  image->allocatedWidth = source.allocatedWidth, image->allocatedHeight = source.allocatedHeight;
  // The strides are taken over, not worked out anew, because the pixels already lie that way.
  image->rowBytes = source.rowBytes, image->allocatedRowBytes = source.allocatedRowBytes;
  image->colorModel = source.colorModel, image->pixelOrder = source.pixelOrder;
  image->bitsPerSample = source.bitsPerSample, image->channels = source.channels;
  image->planeSize = source.planeSize, image->allocatedPlaneSize = source.allocatedPlaneSize;
  image->planeCount = source.planeCount;
  image->planes = source.planes;
  image->CopyAttributes(source);
  // A view of a view holds the first owner, so the view in between can go without taking the
  // pixels along.
  image->viewed_ = source.viewed_ ? source.viewed_ : zel::ZelRef<CZelObject>(Ref::Retain(&source));
  return image;
}

CZelImage::Ref CZelImage::CreateNull() {
  auto image = zel::MakeZel<CZelImage>();
  image->scale = 100.0;
  return image;
}

void CZelImage::CopyAttributes(const CZelImage& source) {
  imageSource = source.imageSource;
  processedProcType = source.processedProcType;
  colorSpace = source.colorSpace;
  attributeWord = source.attributeWord;
  processSequenceType = source.processSequenceType;
  processLevel = source.processLevel;
  processRatio = source.processRatio;
  scale = source.scale;
  develop = source.develop;
  ktoDone = source.ktoDone;
  imageKind = source.imageKind;
  automaticEncoding = source.automaticEncoding;
  attachedPropertyID = source.attachedPropertyID;
  hdrMode = source.hdrMode;
  hdrSubMode = source.hdrSubMode;
  hdrPeakCode = source.hdrPeakCode;
  // Relies on the size being set first, as CreateLike and CreateView do.
  if (width == source.width && height == source.height) validRect = source.validRect;
}

void CZelImage::SetValidRect(double x, double y, double w, double h) {
  if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(w) || !std::isfinite(h))
    x = y = 0, w = width, h = height;
  // Moves a part that sticks out instead of shortening it: in a width of 100, start 90 and length
  // 30 become 70 and 30. With a width of 0 the first line gives -1, which the last one brings back
  // to 0.
  auto cut = [](double& start, double& length, double whole) {
    start = std::min(std::max(start, 0.0), whole - 1);
    length = std::min(length, whole);
    if (start + length > whole) start = whole - length;
    start = std::max(start, 0.0), length = std::max(length, 0.0);
  };
  cut(x, w, width);
  cut(y, h, height);
  validRect = {x, y, w, h};
}

void CZelImage::SetValidRect(const tagZelRect& rect) {
  // A negative size becomes a huge one and is then cut to the whole side: -1 counts as 4294967295.
  SetValidRect(rect.x, rect.y, static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height));
}

void CZelImage::SetProcessedProcType(uint32_t type) {
  if (type != 2) processedProcType = type;
}

void CZelImage::ClearPlanes() {
  // A view has no buffers of its own, so the pixels it shares are left alone.
  for (uint32_t i = 0; i < planeCount; ++i)
    if (buffers_[i]) std::memset(buffers_[i].get(), 0, allocatedPlaneSize);
}

uint8_t* CZelImage::GetPlanePointer(uint32_t channel) const {
  if (channel >= channels || (colorModel == 4 && !IsPlanar())) return nullptr;
  if (IsPlanar()) return channel < planeCount ? planes[channel] : nullptr;
  // The samples of a pixel lie side by side: channel 2 of a 16-bit picture starts 4 bytes in.
  return planes[0] ? planes[0] + channel * (bitsPerSample / 8) : nullptr;
}

uint8_t* CZelImage::GetChannelPointerByCode(uint32_t code) const {
  switch (colorModel) {
    case 2:
      return code >= 6 && code <= 8 ? GetPlanePointer(code - 6) : nullptr;
    case 3:
      // This model stores blue first, so red, code 6, is channel 2 and blue, code 8, is channel 0.
      return code >= 6 && code <= 8 ? GetPlanePointer(8 - code) : nullptr;
    case 4:
      return code >= 9 && code <= 11 ? GetPlanePointer(code - 9) : nullptr;
    case 5:
      return code >= 6 && code <= 9 ? GetPlanePointer(code - 6) : nullptr;
    case 1:
    case 12:
      // The only channel answers for every code.
      return GetPlanePointer(0);
    case 0:
      return nullptr;
    default:
      // Models 6 to 11 end up here and give their first plane for every code, but only when
      // planar.
      return IsPlanar() && colorModel < 12 ? GetPlanePointer(0) : nullptr;
  }
}
