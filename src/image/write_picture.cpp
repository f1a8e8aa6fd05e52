/*
 * Encodes a picture as JPEG or TIFF, band by band, into a replacement file that takes the place of
 * the old one at the end. ZelComplibEncodeImage begins the replacement and WriteImage opens the
 * codec's writer on its path. For each band the picture converts its rows into one shared buffer,
 * which then goes to the codec. A failing step throws, so the commit is reached only after the
 * writer has been closed successfully.
 */
#include "image/write_picture.h"

#include <algorithm>

#include "codec/files/exif_writer.h"
#include "os/replacement.h"

namespace {

using zel::codec::CodecStatus;
using zel::codec::IfdNode;
using zel::codec::kCodecOk;

constexpr ZelError kNotWritten = kZelError_NotInitialized;  // whatever the codec's status was
constexpr uint64_t kBandBytes = 16 << 20;
constexpr uint32_t kResolution = 180;

void CheckCodec(CodecStatus status) {
  if (status != kCodecOk) throw CZelException(kNotWritten);
}

uint32_t NoProgress(uint32_t, uint64_t, uint32_t*) { return 0; }

// What the rows look like between the picture and the codec.
struct RowFormat {
  uint32_t imageType;
  zel::codec::ZelComplibPixelBuffer shape;
};

// JPEG gets 8 bits per sample even from a deeper picture; TIFF gets 16 as soon as the picture has
// more than 8.
RowFormat FormatOf(const CZelImage& image, bool jpeg) {
  if (image.channels != 1 && image.channels != 3) throw CZelException(kZelError_NotSupported);
  const bool colour = image.channels == 3, deep = image.bitsPerSample > 8 && !jpeg;
  RowFormat format{};
  format.imageType =
      colour ? (deep ? kZelImageType_BGR16 : kZelImageType_BGR8) : (deep ? kZelImageType_Mono16 : kZelImageType_Mono8);
  format.shape.width = image.ValidWidth();
  format.shape.height = image.ValidHeight();
  format.shape.components = image.channels;
  format.shape.bitsPerSample = deep ? 16 : 8;
  format.shape.bitsPerPixel = format.shape.bitsPerSample * image.channels;
  // Rows are packed without padding: 6000 pixels of 48 bits take 36000 bytes. The product is
  // formed in 64 bits so that the check below sees an overflow; that check also keeps WriteImage
  // from dividing by a stride of zero.
  const uint64_t stride = uint64_t{format.shape.width} * format.shape.bitsPerPixel / 8;
  if (stride == 0 || format.shape.height == 0 || stride > UINT32_MAX) throw CZelException(kNotWritten);
  format.shape.stride = static_cast<uint32_t>(stride);
  return format;
}

// The tags of a TIFF file that say how its colours are meant.
void SetEncodeExifInfo(zel::codec::ExifWriterContext* writer, uint32_t colorSpace) {
  const bool srgb = colorSpace == 1, adobe = colorSpace == 2;
  IfdNode *root = nullptr, *exif = nullptr;
  CheckCodec(ExifGetRootIfd(writer, root));
  root->AddShort(274, 1);
  root->AddShort(262, 2);
  if (adobe) {
    // Type 5 is a TIFF rational, a numerator and a denominator, so a count of 2 reads four
    // numbers: 0.313 and 0.329.
    constexpr uint32_t kWhite[] = {313, 1000, 329, 1000};
    constexpr uint32_t kPrimaries[] = {64, 100, 33, 100, 21, 100, 71, 100, 15, 100, 6, 100};
    root->AddEntry(318, 5, 2, kWhite);
    root->AddEntry(319, 5, 6, kPrimaries);
  }
  constexpr uint32_t kDots[] = {kResolution, 1};
  root->AddEntry(282, 5, 1, kDots);
  root->AddEntry(283, 5, 1, kDots);
  CheckCodec(root->GetSubIfd(34665, exif));
  exif->AddEntry(36864, 7, 4, srgb ? "0220" : "0221");
  // In Exif 1 means sRGB and 65535 uncalibrated, which is why Adobe RGB needs the white point,
  // primaries and gamma spelled out as well.
  exif->AddShort(40961, srgb ? 1 : 65535);
  if (adobe) {
    constexpr uint32_t kGamma[] = {22, 10};
    exif->AddEntry(42240, 5, 1, kGamma);
  }
  exif->AddEntry(40960, 7, 4, "0100");
}

void WriteImage(const CZelImage& image, uint32_t colorSpace, bool jpeg, uint32_t quality, const std::u16string& path) {
  RowFormat format = FormatOf(image, jpeg);
  zel::codec::ExifWriter writer;
  CheckCodec(ExifOpen(path, 0, writer));
  CheckCodec(ExifSetMode(writer.get(), jpeg ? zel::codec::kExifWriteJpeg : zel::codec::kExifWriteTiff));
  // Turns levels 0 to 10 into 0 to 100 with smaller steps near the top: 5 gives 75, 8 gives 96, 10
  // gives 100. Above 10 the result would fall again, so the caller limits the level.
  CheckCodec(ExifSetQuality(writer.get(), (20 - quality) * quality, 0));
  if (!jpeg) SetEncodeExifInfo(writer.get(), colorSpace);

  // Bands of whole MCU rows, large enough for all workers and small enough to save a second picture in memory.
  const uint32_t height = format.shape.height, stride = format.shape.stride;
  // With a stride of 36000 bytes, 466 rows fit and 448 are taken, a multiple of 64. Rows too wide
  // for 64 of them to fit still get 64, and a lower picture is one band.
  const auto band = std::min(height, std::max(64U, static_cast<uint32_t>(kBandBytes / stride) / 64 * 64));
  const auto rows = zel::MakePlaneBuffer<uint8_t>(uint64_t{band} * stride);
  format.shape.data = rows.get();
  format.shape.byteSize = uint64_t{band} * stride;
  for (uint32_t done = 0; done < height; done += band) {
    // The last band may be shorter: 4000 rows in bands of 448 leave 416.
    const uint32_t part = std::min(band, height - done);
    zel::Check(image.OutputRows(format.imageType, stride, done, part, rows.get()));
    CheckCodec(ExifWriteImage(writer.get(), format.shape, part, 0));
  }
  CheckCodec(ExifClose(std::move(writer)));
}

}  // namespace

void ZelComplibInitEncodeCallback(ZelComplibEncodeCallbacks& holder, ZelComplibProgress progress, uint64_t context) {
  holder = {progress ? progress : NoProgress, context};
}

ZelError ZelComplibEncodeImage(const ZelComplibEncodeCallbacks&, const CZelImage* image, const CZelImage*,
                               uint32_t colorSpace, uint32_t outputFormat, uint32_t qualityLevel,
                               const std::u16string& path) {
  if (!image) return kZelError_NullPointer;
  if (path.empty()) return kNotWritten;
  return zel::Guarded([&] {
    zel::os::ReplacementFile file;
    // Must come before WriteImage, which writes to file.path() and not to the path of the caller.
    if (file.Begin(path) != zel::os::kSystemError_None) return kNotWritten;
    WriteImage(*image, colorSpace, outputFormat == kZelEncodeFormat_JPEG, std::min(qualityLevel, 10U), file.path());
    return file.Commit() == zel::os::kSystemError_None ? kZelError_None : kNotWritten;
  });
}
