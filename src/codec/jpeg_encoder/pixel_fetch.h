// From interleaved 8-bit pixels to level-shifted 8 x 8 blocks: colour conversion, chroma reduction and the completion
// of MCUs that the picture's edge cuts. Come here for anything that happens before the forward transform.
#pragma once

#include <cstdint>

namespace zel::codec {

enum class ColourMode : uint8_t { AsStored = 0, Rgb = 1, YCbCr = 2 };

// What one band looks like to the fetch. Never changes while the band is coded, so any number of workers read it.
struct McuJob {
  const uint8_t* pixels = nullptr;
  uint64_t stride = 0;
  uint32_t width = 0;
  uint32_t rows = 0;
  uint32_t components = 0;  // also the bytes of a pixel
  uint32_t h[4] = {};       // sampling factors
  uint32_t v[4] = {};
  uint32_t h_max = 1;
  uint32_t v_max = 1;
  uint32_t blocks = 0;  // of one MCU
  ColourMode mode = ColourMode::AsStored;
  bool averaging = false;
  bool vector = true;  // the formulas of the vector routines; they differ from the others in one averaging rule

  uint32_t McuWidth() const { return 8 * h_max; }
  uint32_t McuHeight() const { return 8 * v_max; }
  uint32_t McusPerRow() const { return (width + McuWidth() - 1) / McuWidth(); }
  uint32_t McuRows() const { return (rows + McuHeight() - 1) / McuHeight(); }
};

inline constexpr uint32_t kMaxMcuBlocks = 10;

// Writes the blocks of `count` MCUs from MCU (column, row) on: component after component, blocks row by row, each
// 64 samples.
void FetchMcus(const McuJob& job, uint32_t column, uint32_t row, uint32_t count, int16_t* blocks);

// The plain form that defines the result, for a single MCU.
void FetchMcuPlain(const McuJob& job, uint32_t column, uint32_t row, int16_t* blocks);

}  // namespace zel::codec
