// The inside of the writer, shared by its settings and its two ways to write pictures.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "codec/files/exif_writer.h"
#include "codec/io.h"
#include "codec/jpeg_encoder/encoder.h"

namespace zel::codec {

struct WriterRecord {
  uint32_t compression = 0;
  uint32_t photometric = 2;
  uint32_t sampling = 0x211111;
  uint32_t quality = kJpegDefaultQuality;
  uint32_t height = 0, rows_written = 0;  // of the picture that is being written
};

struct AppSegment {
  uint16_t marker;
  std::vector<uint8_t> data;
};

struct ExifWriterContext {
  static constexpr uint32_t kMagic = 0x65786966;
  uint32_t magic = kMagic;
  std::u16string path;
  uint32_t mode = 0;  // 0 until one is chosen
  bool block_only = false;
  std::unique_ptr<IfdTree> tags;
  bool tags_written = false;
  std::vector<AppSegment> segments;
  std::vector<uint8_t> exif_block;
  WriterRecord records[2];
  JpegEncoder encoder;  // of a JPEG file
  CodecFile file;       // of a TIFF file
};

inline bool IsWriter(const ExifWriterContext* writer) { return writer && writer->magic == ExifWriterContext::kMagic; }

// The tags as a TIFF block; there are none afterwards.
CodecStatus ExifFlushRootIfd(ExifWriterContext& writer, std::vector<uint8_t>& block);

CodecStatus WriteTiffImage(ExifWriterContext& writer, const ZelComplibPixelBuffer& image, uint32_t rows);
CodecStatus WriteTiffThumbnail(ExifWriterContext& writer, const ZelComplibPixelBuffer& image);

}  // namespace zel::codec
