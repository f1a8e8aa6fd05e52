// Queries about the pictures of an open file, and their rows.
#include <algorithm>

#include "codec/files/exif_records.h"

namespace zel::codec {
namespace {

// Pictures that are JPEG streams of their own, in whatever container.
bool IsJpegStream(const ExifImageRecord& record) { return record.compression == kTiffJpegStream && record.jpeg_offset; }

// Makes the decoder of a JPEG stream on first use and keeps it in the record, so later calls
// return at once and the decoder keeps its place between reads. It lasts until ExifReleaseDecoders
// or the end of the reader.
CodecStatus OpenJpegStream(ExifReaderContext& reader, uint32_t index, ExifImageRecord& record) {
  if (record.jpeg) return kCodecOk;
  if (!record.jpeg_offset) return kCodecNotFound;
  // Picture 0 of a JPEG file is the file itself, from byte 0 to the end of the source. Its
  // jpeg_offset of 0 must not be counted from tiff_base, which lies inside the Exif segment.
  const bool whole = reader.IsJpegFile() && index == 0;
  const uint64_t offset = whole ? 0 : reader.tiff_base + *record.jpeg_offset;
  const uint64_t end = whole ? reader.source.size : reader.tiff_end;
  // Has to come before the subtraction below, which would wrap for an offset behind the end.
  if (offset >= end) return kCodecCorrupt;
  const uint64_t rest = end - offset;  // tags may claim more than there is
  // A length of 0 means up to the end. With tiff_base 12, jpeg_offset 500 and tiff_end 10000 the
  // stream starts at 512 and 9488 bytes remain; a claimed length of 20000 is cut to that.
  const uint64_t length = whole || record.jpeg_length == 0 ? rest : std::min<uint64_t>(record.jpeg_length, rest);
  return reader.source.memory
             ? JpegDecoderCreateFromMemory(reader.source.memory + offset, static_cast<int64_t>(length),
                                           kJpegSkipEndSearch, record.jpeg)
             : JpegDecoderCreateFromFile(reader.path, static_cast<int64_t>(offset), static_cast<int64_t>(length),
                                         kJpegSkipEndSearch, record.jpeg);
}

// Finds a record and makes ready what its queries need: its decoder, or its strips.
CodecStatus FindPicture(ExifReaderContext* reader, uint32_t index, ExifImageRecord*& record) {
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  // For strips the record already holds a status, which is passed on, so a picture with unusable
  // strips fails here before its fields are used.
  return IsJpegStream(*record) ? OpenJpegStream(*reader, index, *record) : record->strips;
}

// Describes a buffer without padding between rows. Samples of 8 bits or more take whole bytes: 12
// bits, 3 components and width 100 give 2 * 3 * 100 = 600 bytes a row and 48 bits a pixel. At 1
// bit a width of 100 takes 13 bytes.
JpegImageDesc Shape(uint32_t width, uint32_t height, uint32_t components, uint32_t bits) {
  JpegImageDesc shape;
  shape.width = width;
  shape.height = height;
  shape.components = components;
  shape.bitsPerSample = bits;
  const uint64_t stride = bits >= 8 ? uint64_t{(bits + 7) / 8} * components * width : (uint64_t{width} + 7) / 8;
  shape.bitsPerPixel = bits >= 8 ? (bits + 7) / 8 * 8 * components : bits;
  // The stride field has 32 bits and is capped, while byteSize comes from the uncapped 64-bit
  // value, so a huge width cannot make the buffer look small.
  shape.stride = static_cast<uint32_t>(std::min<uint64_t>(stride, UINT32_MAX));
  shape.byteSize = stride * height;
  return shape;
}

CodecStatus ReadJpegRows(ExifImageRecord& record, const JpegImageDesc& band, uint32_t rows, uint32_t reduction) {
  JpegContext* jpeg = record.jpeg.get();
  // An optional without a value compares unequal, so a picture without a request keeps the
  // decoder's usual output.
  if (record.requested == 6U) {
    if (const CodecStatus status = JpegSetRawComponentOutput(jpeg); Failed(status)) return status;
  }
  // Reduction counts halvings from the full size. The region decoder counts the other way, from 3
  // for full size down to 0 for three halvings; further ones go to the second function, so
  // reduction 5 passes 2.
  if (record.levels > 1) {
    return reduction <= 3 ? JpegDecodeRegion(jpeg, band, rows, 3 - static_cast<int32_t>(reduction))
                          : JpegDecodeBeyondEighth(jpeg, band, rows, reduction - 3);
  }
  // With a single level the coding process picks the function. WalkMarkers gives several levels
  // only for frames C0 and C1, so the main picture of a progressive file comes this way.
  uint32_t process = 0;
  if (const CodecStatus status = JpegGetProcessType(jpeg, process); Failed(status)) return status;
  if (process == kJpegLossless) return kCodecNotSupported;
  return process == kJpegProgressive ? JpegDecodeProgressiveRows(jpeg, band, rows) : JpegDecodeRows(jpeg, band, rows);
}

// Reads the next rows through a strip reader kept in the record, which is what lets successive
// calls continue down the picture.
CodecStatus ReadStripRows(const ExifReaderContext& reader, ExifImageRecord& record, const JpegImageDesc& band,
                          uint32_t rows, uint32_t reduction) {
  // A strip reader serves one reduction only. Asking for another replaces it, and reading starts
  // again at the top.
  if (!record.rows || record.reduction != reduction) {
    record.rows.reset();
    const CodecStatus status = TiffStrips::Create(reader.source, record.picture,
                                                  record.requested.value_or(record.picture.photometric), record.rows);
    if (Failed(status)) return status;
    record.reduction = reduction;
  }
  return reduction == 0 ? record.rows->ReadRows(band, rows) : record.rows->ReadReducedRows(band, rows, reduction);
}

}  // namespace

CodecStatus ExifGetKind(const ExifReaderContext* reader, uint32_t& kind) {
  if (!IsReader(reader)) return kCodecBadHandle;
  kind = reader->kind;
  return kCodecOk;
}

CodecStatus ExifGetImageCount(const ExifReaderContext* reader, uint32_t& count) {
  if (!IsReader(reader)) return kCodecBadHandle;
  count = static_cast<uint32_t>(reader->records.size());
  return kCodecOk;
}

CodecStatus ExifGetLevelCount(ExifReaderContext* reader, uint32_t index, uint32_t& levels) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  levels = record->levels;
  return kCodecOk;
}

// Levels count up from the smallest size and reductions down from the full one: with 6 levels,
// level 0 is reduction 5 and level 5 is reduction 0.
CodecStatus ExifGetLevelSize(ExifReaderContext* reader, uint32_t index, uint32_t level, JpegSize& size) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  if (level >= record->levels) return kCodecBadParameter;
  const uint32_t reduction = record->levels - 1 - level;
  if (!IsJpegStream(*record)) {
    size = {record->picture.width >> reduction, record->picture.height >> reduction};
    return kCodecOk;
  }
  if (record->levels == 1) return JpegGetImageSize(record->jpeg.get(), size);
  // The decoder's own scaling covers three halvings; the rest are shifts. For 8000 by 6000 at
  // reduction 5 it gives 1000 by 750, and two more halvings make 250 by 187. Neither side drops
  // below 1.
  const CodecStatus status =
      JpegGetScaledSize(record->jpeg.get(), 3 - static_cast<int32_t>(std::min(reduction, 3U)), size);
  if (!Failed(status) && reduction > 3) {
    size = {std::max(1U, size.width >> (reduction - 3)), std::max(1U, size.height >> (reduction - 3))};
  }
  return status;
}

// For a JPEG stream the size comes from the stream and not from the tags, so asking may create the
// decoder and fail on a damaged stream.
CodecStatus ExifGetImageSize(ExifReaderContext* reader, uint32_t index, JpegSize& size) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  if (IsJpegStream(*record)) return JpegGetImageSize(record->jpeg.get(), size);
  size = {record->picture.width, record->picture.height};
  return kCodecOk;
}

CodecStatus ExifGetBitsPerSample(ExifReaderContext* reader, uint32_t index, uint32_t& bits) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  if (IsJpegStream(*record)) return JpegGetPrecision(record->jpeg.get(), bits);
  bits = record->picture.bits;
  return kCodecOk;
}

CodecStatus ExifGetComponentCount(ExifReaderContext* reader, uint32_t index, uint32_t& components) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  if (IsJpegStream(*record)) return JpegGetComponentCount(record->jpeg.get(), components);
  components = record->picture.samples;
  return kCodecOk;
}

CodecStatus ExifGetCompression(ExifReaderContext* reader, uint32_t index, uint32_t& compression) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  compression = record->compression;
  return kCodecOk;
}

CodecStatus ExifGetRowGranularity(ExifReaderContext* reader, uint32_t index, uint32_t& rows) {
  // The kind may only be read once IsReader has agreed; a bad handle passes this line and is left
  // to the lookup below.
  if (IsReader(reader) && reader->kind == kExifKindBlock) return kCodecModeNotSupported;
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  rows = 0;
  if (reader->IsJpegFile() && IsJpegStream(*record)) {
    JpegSize mcu;
    if (const CodecStatus status = JpegGetMcuSize(record->jpeg.get(), mcu); Failed(status)) return status;
    // An MCU height of 8 gives (1 + 1) * 8 = 16, 16 gives 16 and 32 gives 32. The test for 0 keeps
    // the division valid.
    rows = mcu.height == 0 ? 16 : (15 / mcu.height + 1) * mcu.height;  // whole MCU rows, 16 lines at least
    return kCodecOk;
  }
  // Here the compression alone decides, also for a JPEG stream inside a TIFF file, whose MCU
  // height is not asked for.
  switch (record->compression) {
    case kTiffUncompressed:
    case kTiffPackBits:
      rows = 1;
      return kCodecOk;
    case kTiffJpegStream:
    case kTiffJpegStrips:
      rows = 32;
      return kCodecOk;
    default:
      return kCodecNotSupported;
  }
}

// Each query runs only if the one before succeeded, and shape stays untouched on failure.
CodecStatus ExifGetImageInfo(ExifReaderContext* reader, uint32_t index, JpegImageDesc& shape) {
  JpegSize size;
  uint32_t components = 0, bits = 0;
  CodecStatus status = ExifGetImageSize(reader, index, size);
  if (!Failed(status)) status = ExifGetComponentCount(reader, index, components);
  if (!Failed(status)) status = ExifGetBitsPerSample(reader, index, bits);
  if (!Failed(status)) shape = Shape(size.width, size.height, components, bits);
  return status;
}

CodecStatus ExifGetColorSpace(ExifReaderContext* reader, uint32_t index, uint32_t& space) {
  space = 0;
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  // 2 is the answer for JPEG streams and for the thumbnails of JPEG files; the branches below
  // replace it where tags are consulted.
  uint32_t value = 2;
  if (reader->kind == kExifKindJpegWithExif && index == 0) {
    TiffIfd exif;
    TiffEntry entry;
    uint16_t stored = 0;
    CodecStatus status = ExifOpenExifIfd(reader, exif);
    if (!Failed(status)) status = IfdFindEntry(reader, exif, 40961, entry);
    if (!Failed(status)) status = IfdReadValues(reader, entry, &stored, sizeof stored);
    if (Failed(status)) return status;
    // The Exif ColorSpace tag says 1 for sRGB, which becomes 2, the RGB value used here. Its 65535
    // for uncalibrated exceeds 8 and ends as kCodecNotFound below.
    value = stored == 1 ? 2 : stored;
  } else if (!reader->IsJpegFile() && record->compression != kTiffJpegStream) {
    value = record->picture.photometric;
  }
  if (value > 8) return kCodecNotFound;
  space = value;
  return kCodecOk;
}

CodecStatus ExifGetByteOrder(const ExifReaderContext* reader, uint32_t& mark) {
  if (!IsReader(reader)) return kCodecBadHandle;
  // Kinds 4, 5 and 12 carry this bit. A TIFF file without an Exif IFD has kind 0 and gets
  // kCodecNotFound.
  if ((reader->kind & 4) == 0) return kCodecNotFound;
  mark = reader->order_mark;
  return kCodecOk;
}

CodecStatus ExifIsHostByteOrder(const ExifReaderContext* reader, bool& same) {
  if (!IsReader(reader)) return kCodecBadHandle;
  if (reader->kind != 0 && reader->kind != 4 && reader->kind != 5) return kCodecNotFound;
  same = reader->order == ByteOrder::Little;
  return kCodecOk;
}

CodecStatus ExifCheckSourceSize(ExifReaderContext* reader, uint32_t index) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  JpegImageDesc shape;
  if (const CodecStatus status = ExifGetImageInfo(reader, index, shape); Failed(status)) return status;
  // No picture of this size packs into fewer bytes.
  uint64_t least = 0;
  if (IsJpegStream(*record) || record->compression == kTiffJpegStrips) {
    // A block has 64 pixels, so one byte covers 8 * 64 = 512 of them: 4096 by 4096 needs at least
    // 32768 bytes.
    least = uint64_t{shape.width} * shape.height / 512;  // a bit for each block
  } else if (record->compression == kTiffPackBits) {
    // A PackBits run spends 2 bytes on at most 128, a ratio of 64. Rows are packed one by one, so
    // the division comes before the height.
    least = record->picture.RowBytes() / 64 * shape.height;
  } else if (record->compression == kTiffLzw) {
    least = record->picture.RowBytes() / 2730 * shape.height;  // strings of 4096 bytes for 12 bits
  } else if (record->picture.photometric == 6) {
    // Colour differences may be stored at a lower resolution, so one byte for each pixel is all
    // that can be counted on.
    least = uint64_t{shape.width} * shape.height;
  } else {
    least = record->picture.RowBytes() * shape.height;
  }
  // Only half of the bound is demanded: for a bound of 32768 bytes a source of 16384 still passes,
  // which leaves room for files that were cut short.
  return least / 2 > reader->source.size ? kCodecCorrupt : kCodecOk;
}

// Call it before the first rows are read. A strip reader takes the request when it is created, and
// one that already exists keeps its old output.
CodecStatus ExifSetPhotometric(ExifReaderContext* reader, uint32_t photometric, uint32_t index) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  record->requested = photometric;
  return kCodecOk;
}

// Checks the request against the picture, then reads straight into the band or, for deep samples
// and a byte band, through a small buffer. The decoder or strip reader behind it remembers the
// row, so the caller passes only a count.
CodecStatus ExifReadRows(ExifReaderContext* reader, const JpegImageDesc& band, uint32_t rows, uint32_t index,
                         uint32_t level) try {
  ExifImageRecord* record = nullptr;
  if (!band.data) return kCodecBadHandle;
  JpegImageDesc source;
  if (const CodecStatus status = ExifGetImageInfo(reader, index, source); Failed(status)) return status;
  if (const CodecStatus status = FindPicture(reader, index, record); Failed(status)) return status;
  if (rows == 0 || level >= record->levels) return kCodecBadParameter;
  // A palette picture has one component but may be read into three, with its colours looked up;
  // otherwise the counts must agree.
  const bool palette = !IsJpegStream(*record) && source.components == 1 && record->picture.photometric == 3;
  if (source.components != band.components && !(palette && band.components == 3)) return kCodecNotSupported;
  const uint32_t reduction = record->levels - 1 - level;
  const auto read = [&](const JpegImageDesc& to, uint32_t count) {
    return IsJpegStream(*record) ? ReadJpegRows(*record, to, count, reduction)
                                 : ReadStripRows(*reader, *record, to, count, reduction);
  };
  // No narrowing is needed when the source has at most 8 bits or the band has more than 8.
  if (source.bitsPerSample <= 8 || band.bitsPerSample > 8) return read(band, rows);

  // Deep samples into bytes: their upper bits, some rows at a time.
  const uint32_t batch = std::min(rows, 16U), shift = source.bitsPerSample - band.bitsPerSample;
  // The loop below loads 16-bit samples. This also turns away the 255 that stands for differing
  // depths.
  if (source.bitsPerSample > 16) return kCodecNotSupported;
  // Uses the width of the band, as a smaller level is narrower than the picture. Width 1000 with 3
  // components at 12 bits takes 6000 bytes a row, 96000 for 16 rows.
  JpegImageDesc deep = Shape(band.width, batch, band.components, source.bitsPerSample);
  std::vector<uint8_t> memory(deep.byteSize);
  deep.data = memory.data();
  for (uint32_t done = 0; done < rows;) {
    // 40 rows are read as 16, 16 and 8. If a later part fails, the rows before it are already in
    // the band.
    const uint32_t part = std::min(batch, rows - done);
    if (const CodecStatus status = read(deep, part); Failed(status)) return status;
    for (uint32_t i = 0; i < part; ++i, ++done) {
      const uint8_t* from = deep.Row(i);
      uint8_t* to = band.Row(done);
      for (uint64_t s = 0; s < uint64_t{band.width} * band.components; ++s) {
        to[s] = static_cast<uint8_t>(LoadAs<uint16_t>(from + 2 * s) >> shift);
      }
    }
  }
  return kCodecOk;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
}

CodecStatus ExifReadImageRows(ExifReaderContext* reader, const JpegImageDesc& band, uint32_t rows, uint32_t index) {
  uint32_t compression = 0, levels = 0;
  CodecStatus status = ExifGetCompression(reader, index, compression);
  if (!Failed(status)) status = ExifGetLevelCount(reader, index, levels);
  if (Failed(status)) return status;
  if (compression == kTiffPackBits) return kCodecNotSupported;
  // The last level is the full size, which is reduction 0 in ExifReadRows.
  return ExifReadRows(reader, band, rows, index, levels - 1);
}

// The pointer stays the reader's and is the same decoder that ExifReadRows uses, so moving it
// affects both. It dangles after ExifReleaseDecoders.
CodecStatus ExifGetJpegDecoder(ExifReaderContext* reader, uint32_t index, JpegContext*& decoder) {
  ExifImageRecord* record = nullptr;
  if (const CodecStatus status = ExifFindRecord(reader, index, record); Failed(status)) return status;
  if (!IsJpegStream(*record)) return kCodecNotFound;
  if (const CodecStatus status = OpenJpegStream(*reader, index, *record); Failed(status)) return status;
  decoder = record->jpeg.get();
  return kCodecOk;
}

// Frees the decoding state but keeps the records. A later query or read builds what it needs
// again, and strips then start at the top.
CodecStatus ExifReleaseDecoders(ExifReaderContext* reader) {
  if (!IsReader(reader)) return kCodecBadHandle;
  for (ExifImageRecord& record : reader->records) {
    record.jpeg.reset();
    record.rows.reset();
  }
  return kCodecOk;
}

CodecStatus ExifFindSegment(ExifReaderContext* reader, JpegMarkerSearch mode, uint16_t marker, uint32_t& length) {
  if (!IsReader(reader)) return kCodecBadHandle;
  if (!reader->IsJpegFile()) return kCodecNoAccess;
  JpegContext* decoder = nullptr;
  if (const CodecStatus status = ExifGetJpegDecoder(reader, 0, decoder); Failed(status)) return status;
  // The caller's mode applies to the first step only; later steps must go on from the marker just
  // found.
  for (;; mode = JpegMarkerSearch::Next) {
    uint32_t found = 0;
    if (const CodecStatus status = JpegFindNextMarker(decoder, mode, found, length); Failed(status)) return status;
    // Tested before the stop conditions, so that a frame header or start of scan can itself be
    // searched for.
    if (found == marker) return kCodecOk;
    // Of 0xFFC0 to 0xFFCF, the values C4, C8 and CC are not frame headers. The search gives up at
    // a frame, a restart marker, the end of the image or the start of a scan.
    const bool frame = found >= 0xFFC0 && found <= 0xFFCF && found != 0xFFC4 && found != 0xFFC8 && found != 0xFFCC;
    if (frame || (found >= 0xFFD0 && found <= 0xFFDA && found != 0xFFD8)) return kCodecNotFound;
  }
}

// Reads through the decoder of picture 0, which ExifFindSegment moves to a segment, so that call
// comes first.
CodecStatus ExifReadSegmentBytes(ExifReaderContext* reader, void* buffer, uint32_t count, uint32_t& read) {
  if (!IsReader(reader) || !buffer) return kCodecBadHandle;
  if (!reader->IsJpegFile()) return kCodecNoAccess;
  JpegContext* decoder = nullptr;
  if (const CodecStatus status = ExifGetJpegDecoder(reader, 0, decoder); Failed(status)) return status;
  const CodecStatus status = JpegReadSegmentData(decoder, buffer, count, read);
  // Success without a single byte is reported as kCodecBadParameter, so a loop that reads until
  // failure ends.
  return !Failed(status) && read == 0 ? kCodecBadParameter : status;
}

}  // namespace zel::codec
