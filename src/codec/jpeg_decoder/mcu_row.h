// One row of MCUs at a time: entropy-coded data or stored coefficients become planes of samples, and those become
// output rows. Every worker has a decoder of its own; what they share is read-only.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "codec/jpeg_decoder/context.h"
#include "codec/jpeg_decoder/dct.h"
#include "codec/jpeg_decoder/pixel_rows.h"

namespace zel::codec {

// What a row decoder asks for while it reads. The serial road answers with all rules for damaged data; a worker only
// goes on where everything is in order.
class ScanInput {
 public:
  virtual ~ScanInput() = default;
  virtual bool HasInput(ScanPosition& position) = 0;   // enough data for the next MCU
  virtual bool AtRestart(ScanPosition& position) = 0;  // false: the scan is over
  const EntropyData* data = nullptr;
  uint32_t restartInterval = 0;
};

// Kernels that may be replaced by plain ones with the same results.
struct DecoderKernels {
  bool avx2 = false;
  static DecoderKernels Best();
};

class McuRowDecoder {
 public:
  // Throws std::bad_alloc.
  McuRowDecoder(const JpegContext& context, int scale, DecoderKernels kernels = DecoderKernels::Best());

  int scale() const { return scale_; }
  uint32_t height() const { return height_; }  // output rows of one MCU row
  uint32_t width() const { return width_; }    // output columns, with those beyond the picture

  // Reads the next row of an interleaved scan. The last MCU of a scan has no restart point behind it.
  CodecStatus Decode(ScanInput& input, ScanPosition& position, bool restartAfterLast);
  // Takes a row of blocks of one component from memory instead.
  void Transform(int component, uint32_t blockRow, const int16_t* coefficients);

  void SelectTransform();  // again, when the processor mask has changed

  // Rows of the current MCU row into rows 0.. of the target, as wide as both are.
  void Write(const RowTarget& target, uint32_t firstRow, uint32_t rows);

 private:
  struct McuBlock {
    const HuffmanTable* dc;
    const HuffmanTable* ac;
    uint32_t component;
    uint32_t offset, step;  // in the batch of coefficients: of the first MCU's block, and from MCU to MCU
  };
  struct Component {
    uint32_t h = 1, v = 1;          // blocks in an MCU
    uint32_t across = 1, down = 1;  // how often a sample is repeated
    uint32_t rowBytes = 0;
    PlaneBuffer<uint8_t> samples;
    PlaneBuffer<uint8_t> line;  // a row at full width
    int32_t lineRow = -1;       // which row it is made from
    alignas(32) std::array<int16_t, 64> steps;
    uint32_t batchOffset = 0;  // in blocks
  };
  static constexpr uint32_t kBatch = 8;  // MCUs between entropy decoding and transform

  template <int Scale>
  CodecStatus DecodeRow(ScanInput& input, ScanPosition& position, bool restartAfterLast);
  template <int Scale>
  CodecStatus DecodeRowPlain(ScanInput& input, ScanPosition& position, bool restartAfterLast);
  template <int Scale>
  CodecStatus DecodeRowAvx2(ScanInput& input, ScanPosition& position, bool restartAfterLast);
  void BindTables();
  void TransformBatch(uint32_t firstMcu, uint32_t mcus);
  const uint8_t* FullRow(Component& component, uint32_t row);

  const JpegContext& context_;
  const int scale_;
  const DecoderKernels kernels_;
  const PixelRowKernels* rows_;
  BlockTransform transform_;
  uint32_t width_ = 0, height_ = 0;
  std::array<Component, 4> components_;
  ScanHeader scan_;  // keeps the tables alive
  uint32_t scanGeneration_ = 0;
  std::vector<McuBlock> blocks_;
  PlaneBuffer<int16_t> coefficients_;
  std::vector<uint8_t> last_, allLast_;
};

}  // namespace zel::codec
