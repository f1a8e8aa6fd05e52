// The reader of camera-style picture files: JPEG with or without an Exif or JFIF segment, TIFF, and bare TIFF blocks.
// Open one over a file or over memory, ask what it holds, then pull the rows of a picture at one of its size levels.
// Whatever the file says, nothing outside it is read and no more is allocated than it can hold.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "codec/image_desc.h"
#include "codec/jpeg_decoder/decoder.h"
#include "codec/status.h"

namespace zel::codec {

struct ExifReaderContext;

struct ExifReaderDeleter {
  void operator()(ExifReaderContext* reader) const;
};
using ExifReader = std::unique_ptr<ExifReaderContext, ExifReaderDeleter>;

enum : uint32_t {
  kExifWithoutExifIfd = 1,   // do not insist on IFD0 pointing to an Exif IFD
  kExifUnsortedEntries = 4,  // tags may stand in any order
};

// `out` is set only on success. The caller keeps memory alive until the reader is gone. Nothing from `end` on counts.
CodecStatus ExifOpenFile(const std::u16string& path, uint32_t mode, ExifReader& out, uint64_t end = UINT64_MAX);
CodecStatus ExifOpenMemory(const void* data, uint64_t size, uint32_t mode, ExifReader& out);

enum : uint32_t {
  kExifKindTiff = 0,
  kExifKindJpeg = 1,
  kExifKindJfif = 3,
  kExifKindTiffWithExif = 4,
  kExifKindJpegWithExif = 5,
  kExifKindBlock = 12,
};
enum : uint32_t {
  kTiffUncompressed = 1,
  kTiffLzw = 5,
  kTiffJpegStream = 6,
  kTiffJpegStrips = 7,
  kTiffPackBits = 32773,
  kTiffDeflate = 32946,
};

// --- what it holds. Picture 0 is the main one, 1 the thumbnail of a JPEG file or the next IFD of a TIFF file;
// kCodecNotFound says that there is no such picture. Level 0 is the smallest size, the last level the full one.
CodecStatus ExifGetKind(const ExifReaderContext* reader, uint32_t& kind);
CodecStatus ExifGetImageCount(const ExifReaderContext* reader, uint32_t& count);
CodecStatus ExifGetLevelCount(ExifReaderContext* reader, uint32_t index, uint32_t& levels);
CodecStatus ExifGetLevelSize(ExifReaderContext* reader, uint32_t index, uint32_t level, JpegSize& size);
CodecStatus ExifGetImageSize(ExifReaderContext* reader, uint32_t index, JpegSize& size);
CodecStatus ExifGetBitsPerSample(ExifReaderContext* reader, uint32_t index, uint32_t& bits);  // 255: they differ
CodecStatus ExifGetComponentCount(ExifReaderContext* reader, uint32_t index, uint32_t& components);
CodecStatus ExifGetCompression(ExifReaderContext* reader, uint32_t index, uint32_t& compression);
CodecStatus ExifGetRowGranularity(ExifReaderContext* reader, uint32_t index, uint32_t& rows);  // best count for a call
CodecStatus ExifGetImageInfo(ExifReaderContext* reader, uint32_t index, JpegImageDesc& shape);
// Whether the source can hold a picture of the size that it claims; ask before allocating one (kCodecCorrupt).
CodecStatus ExifCheckSourceSize(ExifReaderContext* reader, uint32_t index);

// --- pictures ---
// How the samples shall come out, in TIFF terms: 2 for B, G, R; 6 for luma and colour differences.
CodecStatus ExifSetPhotometric(ExifReaderContext* reader, uint32_t photometric, uint32_t index);
// The next `rows` rows at a level, in order; another level starts again at the top. 16-bit samples come out as their
// high bytes when the buffer has 8.
CodecStatus ExifReadRows(ExifReaderContext* reader, const JpegImageDesc& band, uint32_t rows, uint32_t index,
                         uint32_t level);
// The decoder of a picture that is a JPEG stream, for callers that take it whole. The reader keeps it.
CodecStatus ExifGetJpegDecoder(ExifReaderContext* reader, uint32_t index, JpegContext*& decoder);

// --- tags ---
struct TiffEntry {
  uint16_t tag = 0;
  uint16_t type = 0;  // 0: a type that nobody knows
  uint32_t count = 0;
  uint64_t where = 0;  // of the values, behind the TIFF header's start
};
struct TiffIfd {
  uint64_t offset = 0;
  uint64_t next = 0;  // 0: the last one
  std::vector<TiffEntry> entries;
};
CodecStatus IfdOpenFirst(const ExifReaderContext* reader, uint64_t offset, TiffIfd& ifd);
CodecStatus IfdOpenSub(const ExifReaderContext* reader, const TiffIfd& parent, uint16_t tag, TiffIfd& ifd);
CodecStatus ExifOpenExifIfd(const ExifReaderContext* reader, TiffIfd& ifd);  // of picture 0
CodecStatus IfdFindEntry(const ExifReaderContext* reader, const TiffIfd& ifd, uint16_t tag, TiffEntry& entry);
// The values in host order: bytes as stored, 16 and 32-bit numbers, rationals as two numbers each. At most `room`
// bytes.
CodecStatus IfdReadValues(const ExifReaderContext* reader, const TiffEntry& entry, void* values, uint64_t room);

// --- for completeness; the engine does without ---
// A TIFF block without a picture file around it: tags only.
CodecStatus ExifOpenBlock(const void* data, uint64_t size, uint32_t mode, ExifReader& out);
CodecStatus IfdOpenNext(const ExifReaderContext* reader, const TiffIfd& previous, TiffIfd& ifd);
CodecStatus ExifGetColorSpace(ExifReaderContext* reader, uint32_t index, uint32_t& space);
CodecStatus ExifGetByteOrder(const ExifReaderContext* reader, uint32_t& mark);  // 0x4949 or 0x4D4D
CodecStatus ExifIsHostByteOrder(const ExifReaderContext* reader, bool& same);
CodecStatus ExifReadImageRows(ExifReaderContext* reader, const JpegImageDesc& band, uint32_t rows, uint32_t index);
CodecStatus ExifReleaseDecoders(ExifReaderContext* reader);
// Marker segments of JPEG files.
CodecStatus ExifFindSegment(ExifReaderContext* reader, JpegMarkerSearch mode, uint16_t marker, uint32_t& length);
CodecStatus ExifReadSegmentBytes(ExifReaderContext* reader, void* buffer, uint32_t count, uint32_t& read);

}  // namespace zel::codec
