/*
 * Decodes the first or second picture of a stream, a memory block or a file, and reports what kind
 * of source it was. The entry points turn their input into a Source; the two Decode helpers open a
 * reader on it, classify the contents and then decode picture 0 or 1, except that embedded frames
 * skip the reader. Helpers throw on failure, and Guarded at the entry points turns that into an
 * error code. ZelComplibReadImageInfo uses the same reader and classification but decodes no
 * pixels.
 */
#include "image/open_picture.h"

#include <algorithm>

#include "codec/files/exif_reader.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "image/picture_decoding.h"

using namespace zel;

using codec::DecodeRequest;
using image::Source;
using Image = ZelRef<CZelImage>;

namespace {

constexpr uint32_t kJpeg = 1, kEmbeddedFrame = 6, kTiff8 = 16, kTiff16 = 17;
constexpr uint32_t kEmbeddedFrameMode = 4;

uint32_t ZelComplibNoProgress(uint32_t, uint64_t, uint32_t*) { return 0; }

// A file stream is reduced to its path and a memory stream to a view of its buffer, so the
// stream's current position plays no part. Other streams offer neither and are refused.
Source SourceFromStream(CZelStream* stream, uint64_t end = UINT64_MAX) {
  if (!stream) throw CZelException(kZelError_NullPointer);
  if (auto* file = dynamic_cast<CZelFileStream*>(stream)) return {std::u16string(file->GetPath().view()), {}, end};
  auto* memory = dynamic_cast<CZelMemoryStream*>(stream);
  if (!memory || !memory->GetBuffer()) throw CZelException(kZelError_NoBuffer);
  // An `end` beyond the buffer, such as the default, means the whole buffer.
  return {{}, memory->view().Part(0, std::min<uint64_t>(end, memory->view().size()))};
}

// 1 for the JPEG family, 16 and 17 for TIFF with 8 and 16 bits.
uint32_t ClassifyDcfSource(codec::ExifReaderContext* reader, const DecodeRequest& request) {
  using namespace zel::codec;
  uint32_t kind = 0, count = 0, bits = 0;
  image::Require(ExifGetKind(reader, kind));
  image::Require(ExifGetImageCount(reader, count));
  // These numbers are the reader's own and differ from the kinds reported to callers, where 2 and
  // 6 belong to RAW files.
  if (kind == 2 || kind >= 6 || count > 2) throw CZelException(kZelError_NotAnImage);
  // JPEG data describe themselves; their files often carry along the tags of the scan that they were made from.
  if (kind == kExifKindTiffWithExif && (request.sampleFormat != 1 || request.photometric != 2))
    throw CZelException(kZelError_NotAnImage);
  if (kind != kExifKindTiff && kind != kExifKindTiffWithExif) return kJpeg;
  image::Require(ExifGetBitsPerSample(reader, 0, bits));
  // Any depth other than 16 counts as 8 bits here.
  return bits == 16 ? kTiff16 : kTiff8;
}

Image DecodeMainImage(ZelComplibCallbacks& holder, const Source& source, uint32_t reduction,
                      const DecodeRequest& request, uint32_t& kind) {
  // Such a frame is decoded straight from the source with what the request says, so neither reader
  // nor classification is involved and `reduction` has no effect.
  if (request.mode == kEmbeddedFrameMode) {
    Image image = image::DecodeEmbeddedYcc(holder, source, request);
    kind = kEmbeddedFrame;
    return image;
  }
  const auto reader = image::OpenReader(source);
  const uint32_t found = ClassifyDcfSource(reader.get(), request);
  Image image = image::DecodeDcfImage(holder, reader.get(), 0, reduction);
  // Set only after decoding has succeeded, so a failure leaves the caller's kind alone.
  kind = found;
  return image;
}

// Takes picture 1 in full size and does not look at the request's mode.
Image DecodeSecondImage(ZelComplibCallbacks& holder, const Source& source, const DecodeRequest& request,
                        uint32_t& kind) {
  const auto reader = image::OpenReader(source);
  const uint32_t found = ClassifyDcfSource(reader.get(), request);
  Image image = image::DecodeDcfImage(holder, reader.get(), 1, 0);
  kind = found;
  return image;
}

// The kinds that GetFileKindByExtension gives for .orw, .or2 and .or3.
bool IsRaw(uint32_t kind) { return kind == 2 || kind == 6 || kind == 7; }

}  // namespace

void zel::ZelComplibInitDecodeCallback(ZelComplibCallbacks& holder, ZelComplibProgress progress, uint64_t context) {
  holder = {progress ? progress : ZelComplibNoProgress, context};
}

uint32_t zel::GetFileKindByExtension(std::u16string_view path) {
  struct Extension {
    std::u16string_view text;
    uint32_t kind;
  };
  // The texts must be lower case, because only the letters of the path are lowered before
  // comparing: "A.JPG" matches ".jpg".
  static constexpr Extension kExtensions[] = {{u".jpg", 1},   {u".thm", 1},  {u".orw", 2},  {u".or2", 6},
                                              {u".or3", 7},   {u".tif", 16}, {u".hif", 18}, {u".jpeg", 1},
                                              {u".tiff", 16}, {u".heic", 18}};
  for (const auto& [text, kind] : kExtensions) {
    // Without this the subtraction below would wrap around for a short path and substr would
    // throw.
    if (path.size() < text.size()) continue;
    const std::u16string_view end = path.substr(path.size() - text.size());
    const bool same = std::equal(end.begin(), end.end(), text.begin(),
                                 [](char16_t a, char16_t b) { return (a >= u'A' && a <= u'Z' ? a + 32 : a) == b; });
    if (same) return kind;
  }
  return 0;
}

ZelError zel::ZelComplibDecodeStream(ZelComplibCallbacks& holder, CZelStream* stream, uint32_t reduction,
                                     const DecodeRequest& request, Image& image, uint32_t& kind) {
  return Guarded([&] {
    // `image` is assigned only when decoding returns, so after an error the caller still has the
    // old one.
    image = DecodeMainImage(holder, SourceFromStream(stream, request.pictureEnd), reduction, request, kind);
    return kZelError_None;
  });
}

ZelError zel::ZelComplibDecodeMemory(ZelComplibCallbacks& holder, const void* data, uint64_t length, uint32_t reduction,
                                     const DecodeRequest& request, Image& image, uint32_t& kind) {
  return Guarded([&] {
    image = DecodeMainImage(holder, {{}, {data, length}}, reduction, request, kind);
    return kZelError_None;
  });
}

ZelError zel::ZelComplibDecodeFile(ZelComplibCallbacks& holder, const std::u16string& path, uint32_t reduction,
                                   const DecodeRequest& request, Image& image, uint32_t& kind) {
  // The extension decides whether the file is tried at all; the contents can only refine the kind
  // afterwards.
  const uint32_t promised = GetFileKindByExtension(path);
  if (promised == 0) return kZelError_NotAnImage;
  uint32_t found = 0;
  Image made;
  const ZelError error = Guarded([&] {
    made = DecodeMainImage(holder, {path, {}}, reduction, request, found);
    return kZelError_None;
  });
  // Nothing to decode here in a RAW file, which is no error.
  const bool nothing = error == kZelError_NotAnImage && IsRaw(promised);
  if (error != kZelError_None && !nothing) return error;
  // For a RAW file with nothing to decode this is null, and the call still succeeds.
  image = std::move(made);
  // What was found in the file beats its name: a .tif with 16 bits is promised as 16 and reported
  // as 17. A RAW file without a decoded picture keeps the kind of its extension.
  kind = nothing || found == 0 ? promised : found;
  return kZelError_None;
}

ZelError zel::ZelComplibDecodeStreamDetectKind(ZelComplibCallbacks& holder, CZelStream* stream,
                                               const DecodeRequest& request, Image& image, uint32_t& kind) {
  return Guarded([&] {
    image = DecodeSecondImage(holder, SourceFromStream(stream, request.pictureEnd), request, kind);
    return kZelError_None;
  });
}

ZelError zel::ZelComplibDecodeMemoryDetectKind(ZelComplibCallbacks& holder, const void* data, uint64_t length,
                                               const DecodeRequest& request, Image& image, uint32_t& kind) {
  return Guarded([&] {
    image = DecodeSecondImage(holder, {{}, {data, length}}, request, kind);
    return kZelError_None;
  });
}

ZelError zel::ZelComplibDecodeFileDetectKind(ZelComplibCallbacks& holder, const std::u16string& path,
                                             const DecodeRequest& request, Image& image, uint32_t& kind) {
  const uint32_t promised = GetFileKindByExtension(path);
  // RAW files succeed with a null picture without being opened, and other extensions, .hif among
  // them, are refused. kTiff16 needs no test because an extension never promises it.
  if (promised != kJpeg && promised != kTiff8) {
    if (!IsRaw(promised)) return kZelError_NotAnImage;
    image = nullptr;
    kind = promised;
    return kZelError_None;
  }
  return Guarded([&] {
    image = DecodeSecondImage(holder, {path, {}}, request, kind);
    return kZelError_None;
  });
}

ZelError ZelComplibReadImageInfo(CZelStream* stream, uint32_t index, ZelComplibImageInfo& info) {
  return Guarded([&]() -> ZelError {
    using namespace zel::codec;
    const auto reader = image::OpenReader(SourceFromStream(stream));
    // These two values satisfy the test for TIFF with Exif in ClassifyDcfSource, so such a file
    // gets as far as the next check and is answered with kZelError_NotSupported like other TIFF
    // files.
    DecodeRequest any;
    any.sampleFormat = 1;
    any.photometric = 2;
    if (ClassifyDcfSource(reader.get(), any) != kJpeg) return kZelError_NotSupported;
    uint32_t count = 0, compression = 0;
    image::Require(ExifGetImageCount(reader.get(), count));
    // Index 1 is valid only when the file holds exactly two pictures.
    if (index > 1 || (index == 1 && count != 2)) return kZelError_NotAnImage;
    // Filled on the side, so `info` changes only when every query and check has passed.
    ZelComplibImageInfo found;
    JpegSize size;
    image::Require(ExifGetComponentCount(reader.get(), index, found.components));
    image::Require(ExifGetCompression(reader.get(), index, compression));
    image::Require(ExifGetImageSize(reader.get(), index, size));
    image::Require(ExifGetBitsPerSample(reader.get(), index, found.bits));
    if (found.components != 3 || compression == kTiffDeflate) return kZelError_NotAnImage;
    found.width = size.width;
    found.height = size.height;
    info = found;
    return kZelError_None;
  });
}
