/*
 * Decodes JPEG and TIFF pictures, and the lossless frames inside RAW files, into planar pictures
 * with the colours in the order B, G, R. DecodeDcfImage works on a reader such as OpenReader
 * gives: it picks the stored level nearest to the wanted reduction, decodes that and resamples the
 * rest. JPEG levels down to an eighth go through DecodeJpeg in one call; everything else is read
 * in bands into an interleaved picture that Planar then converts. DecodeEmbeddedYcc needs no
 * reader and makes its own decoder from the source. Failures leave as exceptions, and so does a
 * stop asked for by the progress callback in `holder`.
 */
#include "image/picture_decoding.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "codec/jpeg_decoder/post_filter.h"
#include "image/picture_operations.h"

namespace zel::image {
namespace {

using namespace zel::codec;

constexpr uint32_t kProgressRows = 32;

// Runs before the memory is asked for, so a header that claims a huge picture ends as lack of
// memory. 40000 x 40000 with three 8-bit samples is 4.8 billion bytes and is refused.
void CheckSize(JpegSize size, uint32_t bits) {
  if (JpegImageBytes(size.width, size.height, 3, bits) > UINT32_MAX) throw CZelException(kZelError_OutOfMemory);
}

// An interleaved picture whose rows the codec can fill.
CZelImage::Ref NewImage(JpegSize size, uint32_t bits) {
  CheckSize(size, bits);
  // Depths from 9 to 16 are kept in 16-bit samples. The memory is not cleared: whoever cannot fill
  // every place must clear it first, as DecodeEmbeddedYcc does.
  return CZelImage::CreateUncleared({size.width, size.height}, kZelColorModel_BGR, kZelPixelOrder_Interleaved, false,
                                    bits <= 8 ? 8 : 16);
}

// The description points into the picture's memory and does not own it, so the picture must
// outlive it. `bits` is the depth of the values, the picture's own depth that of their storage:
// 12-bit samples give bitsPerSample 12 and bitsPerPixel 48.
JpegImageDesc Describe(const CZelImage& image, uint32_t bits) {
  JpegImageDesc desc;
  desc.width = image.width;
  desc.height = image.height;
  desc.stride = image.rowBytes;
  desc.components = 3;
  desc.bitsPerSample = bits;
  desc.bitsPerPixel = 3 * image.bitsPerSample;
  desc.data = image.planes[0];
  desc.byteSize = image.planeSize;
  return desc;
}

// `height` must not be 0; both decode functions refuse such pictures before they come here. `rows`
// counts from the top, so 32 of 3000 rows report 1 percent.
void Report(const ZelComplibCallbacks& holder, uint32_t rows, uint32_t height) {
  if (!holder.progress) return;
  uint32_t cancel = 0;
  const uint32_t percent = static_cast<uint32_t>(uint64_t{rows} * 100 / height);
  // The callback's own code goes before the cancel flag when both are set.
  if (const uint32_t result = holder.progress(percent, holder.context, &cancel)) {
    throw CZelException(static_cast<ZelError>(result));
  }
  if (cancel) throw CZelException(kZelError_Stopped);
}

CZelImage::Ref Planar(CZelImage::Ref image) {
  Check(image->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  return image;
}

// The filter against the marks of coarse compression, where a file needs it. Progressive files, and those whose
// components have other names, stay as they are.
std::optional<JpegPostFilter> NeededFilter(JpegContext* decoder, JpegSize size) {
  constexpr uint32_t kMode = 5;
  uint32_t process = 0, luma = 0, chroma = 0;
  Require(JpegGetProcessType(decoder, process));
  // Without quantisation steps there is simply no filter, whereas a process type that cannot be
  // read makes the decode fail.
  if (process != kJpegBaseline || Failed(JpegGetLastQuantSteps(decoder, luma, chroma))) return std::nullopt;
  JpegPostFilter filter;
  const auto need = JpegPostFilterInit(filter, size.width, size.height, kMode, luma, chroma);
  return need == JpegPostFilterNeed::Ready ? std::optional(filter) : std::nullopt;
}

// A whole JPEG picture at once, by all workers.
CZelImage::Ref DecodeJpeg(const ZelComplibCallbacks& holder, JpegContext* decoder, JpegSize size, int32_t scale,
                          bool filtered) {
  // An exception must not pass through the codec that calls `report`. Guarded turns it into a
  // code, which is kept here, and the false answer makes the codec stop.
  ZelError stopped = kZelError_None;
  const JpegRowsDone report = [&](uint32_t rows) {
    stopped = Guarded([&] {
      Report(holder, rows, size.height);
      return kZelError_None;
    });
    return stopped == kZelError_None;
  };
  const auto finish = [&](CodecStatus status) {
    // Looked at before the codec's status: a stopped decode could otherwise end as "not an image"
    // instead of with the callback's code.
    Check(stopped);
    Require(status);
  };
  // The filter reads one interleaved picture and writes another, so this way needs the memory
  // twice and a conversion at the end. Without a filter the codec writes straight into the planes.
  if (const auto filter = filtered ? NeededFilter(decoder, size) : std::nullopt) {
    const auto raw = NewImage(size, 8);
    auto clean = NewImage(size, 8);
    finish(JpegDecodePicture(decoder, Describe(*raw, 8), scale, report));
    Check(JpegPostFilterRun(*filter, Describe(*raw, 8), Describe(*clean, 8)));
    return Planar(std::move(clean));
  }
  CheckSize(size, 8);
  auto image =
      CZelImage::CreateUncleared({size.width, size.height}, kZelColorModel_BGR, kZelPixelOrder_Planar, true, 8);
  const JpegPlanes planes{
      {image->planes[0], image->planes[1], image->planes[2]}, size.width, size.height, image->rowBytes};
  finish(JpegDecodePlanes(decoder, planes, scale, report));
  return image;
}

// A shift by 32 or more is undefined for 32-bit numbers, hence the test. A side does not shrink to
// nothing: 5 halved three times gives 1, not 0.
uint32_t SmallerSide(uint32_t side, uint32_t halvings) { return halvings > 31 ? 1 : std::max(1u, side >> halvings); }

}  // namespace

// `source.end` goes to the reader for files; a source in memory is bounded by its own size.
ExifReader OpenReader(const Source& source) {
  ExifReader reader;
  Require(source.path.empty() ? ExifOpenMemory(source.memory.data(), source.memory.size(), kExifWithoutExifIfd, reader)
                              : ExifOpenFile(source.path, kExifWithoutExifIfd, reader, source.end));
  return reader;
}

// Levels are counted from the smallest, so the last one is the full size and each step down halves
// the sides. For a JPEG of 800 x 600 with four levels and a reduction of 5, `offered` is 3, level
// 0 gives 100 x 75, and the remaining two halvings make 25 x 18.
CZelImage::Ref DecodeDcfImage(ZelComplibCallbacks& holder, ExifReaderContext* reader, uint32_t index,
                              uint32_t reduction) {
  uint32_t count = 0, components = 0, compression = 0, bits = 0, levels = 0, rowsPerCall = 0;
  if (index == 1) {
    Require(ExifGetImageCount(reader, count));
    // A thumbnail counts as present when the file holds exactly two pictures.
    if (count != 2) return nullptr;
  }
  const CodecStatus found = ExifGetComponentCount(reader, index, components);
  // JPEG files with neither a JFIF nor an Exif segment count two pictures and do not allow questions about the second.
  if (found == kCodecNotFound || (index == 1 && found == kCodecWrongState)) return nullptr;
  Require(found);
  Require(ExifGetCompression(reader, index, compression));
  Require(ExifGetBitsPerSample(reader, index, bits));
  // The rest of this function relies on these limits: NewImage and Describe are laid out for three
  // samples of up to 16 bits.
  if (components != 3 || compression == kTiffDeflate || bits < 8 || bits > 16) {
    throw CZelException(kZelError_NotAnImage);
  }
  // Whatever the file calls its samples, they come out as B, G, R.
  Require(ExifSetPhotometric(reader, 2, index));
  Require(ExifGetLevelCount(reader, index, levels));
  JpegContext* decoder = nullptr;
  const bool isJpeg = !Failed(ExifGetJpegDecoder(reader, index, decoder));
  // TIFF files are made smaller by leaving out pixels. 4 x 4 for each of the result keep fine lines and small type.
  const uint32_t wanted = isJpeg ? reduction : reduction - std::min(reduction, 2u);
  const uint32_t offered = std::min(wanted, levels - 1), level = levels - 1 - offered;
  JpegSize size;
  Require(ExifGetLevelSize(reader, index, level, size));
  if (size.width == 0 || size.height == 0) throw CZelException(kZelError_NotAnImage);
  // Comes before any picture memory is allocated, so a file that fails here costs none.
  Require(ExifCheckSourceSize(reader, index));

  CZelImage::Ref image;
  // The scale counts the other way from `offered`: 3 is full size and 0 an eighth. Beyond three
  // halvings it would be negative, so those JPEG levels are read by rows. The filter is for the
  // main picture, not for the thumbnail.
  if (offered <= 3 && isJpeg) {
    image = DecodeJpeg(holder, decoder, size, 3 - static_cast<int32_t>(offered), holder.postFilter && index == 0);
  } else {
    // Rows per call must not be 0, or the loop below would not move on.
    if (Failed(ExifGetRowGranularity(reader, index, rowsPerCall)) || rowsPerCall == 0) rowsPerCall = kProgressRows;
    image = NewImage(size, bits);
    const JpegImageDesc whole = Describe(*image, bits);
    for (uint32_t y = 0; y < size.height;) {
      const uint32_t rows = std::min(rowsPerCall, size.height - y);
      Require(ExifReadRows(reader, whole.Band(y, rows), rows, index, level));
      y += rows;
      Report(holder, y, size.height);
    }
    image = Planar(std::move(image));
  }
  if (offered == reduction) return image;
  // More than the file offers: the rest by resampling.
  const uint32_t rest = reduction - offered;
  const tagZelSize smaller{SmallerSide(size.width, rest), SmallerSide(size.height, rest)};
  return ResizeImage(*image, smaller, 0);
}

CZelImage::Ref DecodeEmbeddedYcc(ZelComplibCallbacks& holder, const Source& source, const DecodeRequest& request) {
  JpegDecoder decoder;
  // Compared by subtraction, since offset plus length could overflow 64 bits. The first test keeps
  // the subtraction from wrapping.
  if (request.frameOffset > source.end || request.frameLength > source.end - request.frameOffset)
    throw CZelException(kZelError_NotAnImage);
  if (source.path.empty()) {
    if (request.frameLength == 0 || !source.memory.Holds(request.frameOffset, request.frameLength)) {
      throw CZelException(kZelError_NotAnImage);
    }
    Require(JpegDecoderCreateFromMemory(source.memory.data() + request.frameOffset,
                                        static_cast<int64_t>(request.frameLength), kJpegSkipEndSearch, decoder));
  } else {
    Require(JpegDecoderCreateFromFile(source.path, static_cast<int64_t>(request.frameOffset),
                                      static_cast<int64_t>(request.frameLength), kJpegSkipEndSearch, decoder));
  }
  uint32_t components = 0, bits = 0;
  JpegSize frame;
  Require(JpegGetComponentCount(decoder.get(), components));
  Require(JpegGetPrecision(decoder.get(), bits));
  Require(JpegGetImageSize(decoder.get(), frame));
  // Both sides must be given; otherwise the size in the frame's header holds.
  const bool sizeGiven = request.wholeFrame && request.outputWidth != 0 && request.outputHeight != 0;
  const JpegSize size = sizeGiven ? JpegSize{request.outputWidth, request.outputHeight} : frame;
  // A sample takes at least a bit; half of that is asked for before anything is allocated.
  const auto isPossible = [&](JpegSize s) { return uint64_t{s.width} * s.height / 16 <= JpegGetSourceBytes(*decoder); };
  if (components != 3 || bits <= 8 || frame.height == 0 || !isPossible(frame) || !isPossible(size))
    throw CZelException(kZelError_NotAnImage);
  const JpegSlices slices{request.fullSlices, request.sliceWidth, request.lastSliceWidth};
  if (!request.wholeFrame) {
    auto image = NewImage(frame, bits);
    std::memset(image->planes[0], 0, image->planeSize);  // slices may leave places that nothing fills
    for (uint32_t y = 0; y < frame.height;) {
      const uint32_t rows = std::min(kProgressRows, frame.height - y);
      // Each call gets the whole picture, not a band as in DecodeDcfImage; the decoder keeps its
      // place between calls. This is also the way that fills `holder.sampling`.
      Require(JpegDecodeYccRows(decoder.get(), Describe(*image, bits), slices, rows, &holder.sampling));
      y += rows;
      Report(holder, y, frame.height);
    }
    return Planar(std::move(image));
  }
  // Two pictures of the same size: `placed` takes the slices and is cleared for the gaps they may
  // leave, `image` receives the result. This way makes no progress report, so it cannot be
  // stopped.
  const auto placed = NewImage(size, bits);
  auto image = NewImage(size, bits);
  std::memset(placed->planes[0], 0, placed->planeSize);
  JpegImageDesc desc = Describe(*placed, bits);
  Require(JpegDecodeYccImage(decoder.get(), desc, slices, size.width, size.height, image->planes[0]));
  return Planar(std::move(image));
}

}  // namespace zel::image
