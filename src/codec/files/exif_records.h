// The inside of the reader: where its bytes come from, and what it knows of each picture.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "codec/files/exif_reader.h"
#include "codec/files/tiff_strips.h"
#include "codec/io.h"

namespace zel::codec {

struct ExifImageRecord {
  std::optional<uint64_t> ifd;  // nothing: the file has no such picture
  bool parsed = false;
  CodecStatus tags = kCodecOk;    // whether its IFD could be read
  CodecStatus strips = kCodecOk;  // whether it also describes rows of pixels
  TiffPicture picture;
  uint32_t compression = 0;
  uint32_t levels = 1;
  std::optional<uint32_t> jpeg_offset;
  uint32_t jpeg_length = 0;
  std::optional<uint32_t> requested;  // photometric interpretation that the caller wants

  JpegDecoder jpeg;
  std::unique_ptr<TiffStrips> rows;
  uint32_t reduction = 0;  // of the rows that are being delivered
};

struct ExifReaderContext {
  static constexpr uint32_t kMagic = 0x65786966;
  uint32_t magic = kMagic;
  uint32_t mode = 0;
  uint32_t kind = 255;
  TiffSource source;
  std::u16string path;
  uint64_t tiff_base = 0;
  uint64_t tiff_end = 0;
  uint16_t order_mark = 0;
  ByteOrder order = ByteOrder::Little;
  std::vector<ExifImageRecord> records;

  bool IsJpegFile() const { return (kind & 1) != 0; }
  // Bytes of the TIFF data; false where they would reach beyond its end.
  bool ReadTiff(uint64_t offset, void* to, uint64_t count) const;
};

inline bool IsReader(const ExifReaderContext* reader) { return reader && reader->magic == ExifReaderContext::kMagic; }

uint32_t TiffTypeSize(uint16_t type);
// Finds the record, and reads its IFD unless that has happened before.
CodecStatus ExifFindRecord(ExifReaderContext* reader, uint32_t index, ExifImageRecord*& record);
// Halvings until a thumbnail remains.
uint32_t ExifCountHalvings(uint32_t width, uint32_t height);

}  // namespace zel::codec
