// Rows of TIFF pictures: strips that are stored plainly, packed (LZW, PackBits) or as JPEG streams with shared tables,
// delivered in the engine's sample order.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/bytes.h"
#include "codec/image_desc.h"
#include "codec/io.h"
#include "codec/jpeg_decoder/decoder.h"
#include "codec/status.h"

namespace zel::codec {

// Where the bytes come from: memory that the caller keeps alive, or a file.
struct TiffSource {
  const uint8_t* memory = nullptr;
  CodecFile file;
  uint64_t size = 0;

  bool Read(uint64_t offset, void* to, uint64_t count) const;
  // The bytes in place, or read into `buffer`; null where the source ends before them.
  const uint8_t* View(uint64_t offset, uint64_t count, std::vector<uint8_t>& buffer) const;
};

struct TiffStrip {
  uint64_t offset = 0;  // in the source
  uint32_t bytes = 0;
};

struct TiffPicture {
  uint32_t width = 0, height = 0;
  uint32_t rows_per_strip = 0;
  uint32_t samples = 1;
  uint32_t bits = 1;  // of every sample; 255 when they differ
  uint32_t compression = 1;
  uint32_t photometric = 18;  // none
  uint32_t predictor = 1;
  uint32_t planar = 1;
  uint32_t sample_format = 1;  // 1: unsigned numbers, 2: signed ones, 3: floating point, 4: nobody knows
  uint32_t fill_order = 1;     // 2: the bits of every byte are reversed
  uint32_t chroma_h = 2, chroma_v = 2;
  ByteOrder order = ByteOrder::Little;
  std::vector<TiffStrip> strips;
  std::vector<std::array<uint8_t, 3>> colours;  // B, G, R of a palette
  uint64_t tables_offset = 0;                   // JPEG tables that all strips share
  uint32_t tables_bytes = 0;

  uint64_t RowBytes() const;
};

class TiffRowSource;

class TiffStrips {
 public:
  // `wanted` is the photometric interpretation that the rows shall have.
  static CodecStatus Create(const TiffSource& source, const TiffPicture& picture, uint32_t wanted,
                            std::unique_ptr<TiffStrips>& out);
  ~TiffStrips();

  // The next rows; a band of any height.
  CodecStatus ReadRows(const JpegImageDesc& band, uint32_t rows);
  // Every 2^reduction-th pixel of every such row. Plain strips only.
  CodecStatus ReadReducedRows(const JpegImageDesc& band, uint32_t rows, uint32_t reduction);

 private:
  TiffStrips(const TiffSource& source, const TiffPicture& picture, uint32_t wanted);
  CodecStatus ReadJpegRows(const JpegImageDesc& band, uint32_t rows);
  CodecStatus OpenJpegStrip();
  CodecStatus ReadYccRows(const JpegImageDesc& band, uint32_t rows);
  CodecStatus Convert(const uint8_t* row, uint8_t* to, uint32_t width, uint32_t step) const;
  uint64_t OutputBytes(uint32_t width) const;

  const TiffSource& source_;
  const TiffPicture& picture_;
  uint32_t wanted_;
  uint32_t next_row_ = 0;
  std::unique_ptr<TiffRowSource> packed_;
  JpegDecoder jpeg_;
  std::vector<uint8_t> jpeg_bytes_;
  std::vector<uint8_t> buffer_;
};

}  // namespace zel::codec
