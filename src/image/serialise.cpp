// The stored form of a picture: 8444 bytes of fields, then its planes, packed or raw.
#include <cstring>

#include "base/bytes.h"
#include "core/stream.h"
#include "image/image.h"
#include "image/plane_codec.h"

namespace {

constexpr size_t kHeaderSize = 8444;

// Calls field(value) for every stored field in order, with numbers and byte blocks as they are.
template <class Image, class Visit>
void VisitFields(Image& image, Visit&& field) {
  field(image.imageSource), field(image.processedProcType), field(image.colorSpace);
  field(image.width), field(image.height), field(image.allocatedWidth), field(image.allocatedHeight);
  field(image.rowBytes), field(image.allocatedRowBytes);
  field(image.colorModel), field(image.pixelOrder), field(image.bitsPerSample), field(image.channels);
  auto rect = [&](auto& r) { field(r.x), field(r.y), field(r.width), field(r.height); };
  rect(image.validRect);
  field(image.planeSize), field(image.allocatedPlaneSize), field(image.planeCount);
  field(image.totalRotation), field(image.geometryWord);
  rect(image.geometryRect);
  field(image.attributeWord), field(image.processSequenceType), field(image.processLevel), field(image.processRatio);
  field(image.scale);
  field(image.develop.sourceSize.width), field(image.develop.sourceSize.height);
  rect(image.develop.requestedRect);
  field(image.develop.outputWidth), field(image.develop.outputHeight);
  for (auto& value : image.develop.firstPreviewLevel) field(value);
  field(image.ktoDone), field(image.imageKind);
  for (auto& word : image.processingRecord) field(word);
  field(image.automaticEncoding), field(image.packedSize), field(image.attachedPropertyID);
  field(image.hdrMode), field(image.hdrSubMode), field(image.hdrPeakCode);
  for (auto& byte : image.information) field(byte);
}

bool IsPackable(const CZelImage& image) {
  return image.automaticEncoding != 0 && image.planeCount == 1 &&
         (image.colorModel == kZelColorModel_Mosaic || image.colorModel == kZelColorModel_Mono);
}

// Whether operations can address the planes that these fields describe.
bool IsSoundLayout(const CZelImage& image) {
  if (image.planeCount == 0) return image.width == 0 && image.height == 0 && image.allocatedPlaneSize == 0;
  const bool planar = image.IsPlanar();
  return (image.bitsPerSample == 8 || image.bitsPerSample == 16) &&
         (planar || image.pixelOrder == kZelPixelOrder_Interleaved) &&
         (image.channels == 1 || image.channels == 3 || image.channels == 4) &&
         image.channels == ZelCountChannels(image.colorModel) && image.planeCount == (planar ? image.channels : 1) &&
         image.allocatedWidth >= image.width && image.allocatedHeight >= image.height &&
         image.rowBytes >= uint64_t{image.width} * image.GetBytesPerPixel() &&
         image.allocatedPlaneSize >= uint64_t{image.allocatedHeight} * image.rowBytes;
}

// Behind its rows and below them a picture that was not cleared has whatever the memory held before; no file shall keep
// that.
void ClearPadding(const CZelImage& image) {
  const size_t used = size_t{image.width} * image.GetBytesPerPixel(), rows = size_t{image.height} * image.rowBytes;
  for (uint32_t p = 0; p < image.planeCount; ++p) {
    for (size_t y = 0; used < image.rowBytes && y < image.height; ++y)
      std::memset(image.planes[p] + y * image.rowBytes + used, 0, image.rowBytes - used);
    if (rows < image.allocatedPlaneSize) std::memset(image.planes[p] + rows, 0, image.allocatedPlaneSize - rows);
  }
}

}  // namespace

ZelError CZelImage::Write(CZelStream& stream) {
  zel::OpenScope open(stream);
  // A picture that was narrowed inside its buffers goes out without what lies around it.
  Ref compact;
  for (uint32_t p = 0; p < planeCount; ++p)
    if (!compact && planes[p] != buffers_[p].get()) compact = CreateCompactCopy();
  const CZelImage& pixels = compact ? *compact : *this;
  ClearPadding(pixels);

  ZelPackedPlane packed;
  // Packing goes by the allocated width: where that is larger than a row, rows would overlap.
  if (IsPackable(pixels) && uint64_t{pixels.allocatedWidth} * pixels.GetBytesPerPixel() <= pixels.rowBytes) {
    try {
      packed = ZelPackImagePlanes(pixels.planes[0], {pixels.allocatedWidth, pixels.allocatedHeight}, pixels.rowBytes,
                                  bitsPerSample, colorModel, imageKind);
    } catch (const CZelException&) {
      packed = {};  // what has no packed form is stored as it is
    }
  }
  packedSize = static_cast<uint32_t>(packed.size);

  zel::ByteWriter header;
  VisitFields(*this, [&](const auto& value) { header.Put(value); });
  if (compact) {  // the stored pixels are laid out as those of the copy
    auto patch = [&](size_t at, std::initializer_list<uint32_t> words) {
      for (uint32_t word : words) header.Patch(at, word), at += 4;
    };
    patch(20, {compact->allocatedWidth, compact->allocatedHeight, compact->rowBytes, compact->allocatedRowBytes});
    patch(84, {compact->planeSize, compact->allocatedPlaneSize});
  }
  zel::Check(zel::WriteExactly(stream, header.size(), header.bytes().data()));
  if (packed.size != 0) return zel::WriteExactly(stream, packed.size, packed.bytes.get());
  for (uint32_t p = 0; p < pixels.planeCount; ++p)
    zel::Check(zel::WriteExactly(stream, pixels.allocatedPlaneSize, pixels.planes[p]));
  return kZelError_None;
}

ZelError CZelImage::Read(CZelStream& stream) {
  DropPlanes();
  const ZelError error = zel::Guarded([&] {
    zel::OpenScope open(stream);
    std::array<uint8_t, kHeaderSize> header;
    zel::Check(zel::ReadExactly(stream, header.size(), header.data()));
    size_t at = 0;
    VisitFields(*this, [&]<class T>(T& value) {
      value = zel::LoadAs<T>(header.data() + at);
      at += sizeof value;
    });
    if (planeCount > planes.size() || !IsSoundLayout(*this)) return kZelError_InvalidObject;
    if (planeCount == 0) {  // without planes the rest of the layout is unchecked
      DropPlanes();
      return kZelError_None;
    }
    SetValidRect(validRect.x, validRect.y, validRect.width, validRect.height);

    uint64_t position = 0, length = 0;
    zel::Check(stream.GetPosition(&position));
    zel::Check(stream.GetLength(&length));
    const uint64_t rest = length > position ? length - position : 0;
    const bool isPacked = IsPackable(*this) && packedSize != 0;
    if ((isPacked ? packedSize : uint64_t{planeCount} * allocatedPlaneSize) > rest) return kZelError_ShortRead;

    allocatedRowBytes = std::max(allocatedRowBytes, rowBytes);
    AllocatePlanes(isPacked);  // unpacking fills the samples only
    if (isPacked) {
      const auto block = zel::MakePlaneBuffer<uint8_t>(packedSize);
      zel::Check(zel::ReadExactly(stream, packedSize, block.get()));
      return ZelUnpackImagePlanes(block.get(), packedSize, {allocatedWidth, allocatedHeight}, rowBytes, bitsPerSample,
                                  colorModel, imageKind, allocatedPlaneSize, planes[0]);
    }
    for (uint32_t p = 0; p < planeCount; ++p) zel::Check(zel::ReadExactly(stream, allocatedPlaneSize, planes[p]));
    return kZelError_None;
  });
  if (error != kZelError_None) DropPlanes();
  return error;
}
