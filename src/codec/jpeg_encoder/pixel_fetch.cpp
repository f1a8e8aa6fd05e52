/*
 * Cuts a picture into MCUs and writes their blocks of samples, ready for the transform. FetchMcus
 * hands the run of MCUs that lie wholly inside the picture to the fast routine and takes the rest,
 * or everything if that routine declines, through FetchMcuPlain. There, FillPlanes converts the
 * valid pixels of one MCU into a plane per component, and each block then picks or averages its
 * samples from its plane. Blocks that the edge cuts are completed by reflection, and blocks wholly
 * outside get a flat value.
 */
#include "codec/jpeg_encoder/pixel_fetch.h"

#include <algorithm>

#include "codec/jpeg_encoder/encoder_kernels.h"

namespace zel::codec {
namespace {

// Room for sampling factors up to 4 in each direction; a larger h_max or v_max would write past
// the planes.
constexpr uint32_t kMaxMcuSide = 32;

// Rows lie McuWidth() apart, not kMaxMcuSide. Nothing clears the planes, so samples outside the
// valid area must not be read.
struct Planes {
  int16_t samples[4][kMaxMcuSide * kMaxMcuSide];
};

// Only the valid area is read and written.
void FillPlanes(const McuJob& job, uint32_t x, uint32_t y, uint32_t columns, uint32_t rows, Planes& planes) {
  const uint32_t width = job.McuWidth();
  for (uint32_t i = 0; i < rows; ++i) {
    const uint8_t* pixel = job.pixels + uint64_t{y + i} * job.stride + uint64_t{x} * job.components;
    for (uint32_t j = 0; j < columns; ++j, pixel += job.components) {
      const uint32_t at = i * width + j;
      switch (job.mode) {
        case ColourMode::AsStored:
          for (uint32_t c = 0; c < job.components; ++c) planes.samples[c][at] = static_cast<int16_t>(pixel[c] - 128);
          break;
        case ColourMode::Rgb:
          for (uint32_t c = 0; c < 3; ++c) planes.samples[c][at] = static_cast<int16_t>(pixel[2 - c] - 128);
          break;
        case ColourMode::YCbCr: {
          const int32_t b = pixel[0], g = pixel[1], r = pixel[2];
          // The weights add up to 4096, and 522240 is 128 * 4096 less 2048 for rounding, so the
          // level shift happens in the same step: white gives 127 and black -128.
          planes.samples[0][at] = static_cast<int16_t>((1225 * r + 2404 * g + 467 * b - 522240) >> 12);
          // The chroma weights add up to 0, so grey gives 0 without a level shift. Pure blue
          // reaches 128, one more than a signed byte holds.
          planes.samples[1][at] = static_cast<int16_t>((-691 * r - 1357 * g + 2048 * b + 2048) >> 12);
          planes.samples[2][at] = static_cast<int16_t>((2048 * r - 1715 * g - 333 * b + 2048) >> 12);
          break;
        }
      }
    }
  }
}

int16_t CellAverage(const int16_t* plane, uint32_t width, uint32_t x, uint32_t y, uint32_t columns, uint32_t rows,
                    bool rounded) {
  int32_t sum = 0;
  for (uint32_t i = 0; i < rows; ++i) {
    for (uint32_t j = 0; j < columns; ++j) sum += plane[(y + i) * width + x + j];
  }
  // Signed on purpose: dividing by an unsigned count would turn a negative sum into a huge number.
  // The division cuts towards zero, so 3 and 4 average to 4 with rounding and 3 without, but -3
  // and -4 to -3 either way.
  const int32_t n = static_cast<int32_t>(columns * rows);
  return static_cast<int16_t>((sum + (rounded ? (n + 1) / 2 : 0)) / n);
}

// Completes a block with `columns` x `rows` valid samples by reflection, doubling what is there.
void MirrorPadBlock(int16_t* block, uint32_t columns, uint32_t rows) {
  for (uint32_t i = 0; i < rows; ++i) {
    int16_t* row = block + 8 * i;
    // Three valid samples a b c become a b c c b a in the first round and a b c c b a a b in the
    // second. `columns` must be at least 1, or j would stay 0 for ever.
    for (uint32_t j = columns; j < 8; j *= 2) {
      for (uint32_t k = 0; j + k < std::min(2 * j, 8U); ++k) row[j + k] = row[j - 1 - k];
    }
  }
  // Runs after the columns are complete, because it copies whole rows of 8.
  for (uint32_t i = rows; i < 8; i *= 2) {
    for (uint32_t k = 0; i + k < std::min(2 * i, 8U); ++k) std::copy_n(block + 8 * (i - 1 - k), 8, block + 8 * (i + k));
  }
}

int16_t BlockMean(const int16_t* block) {
  int32_t sum = 0;
  for (int i = 0; i < 64; ++i) sum += block[i];
  return static_cast<int16_t>(sum >> 6);
}

}  // namespace

void FetchMcuPlain(const McuJob& job, uint32_t column, uint32_t row, int16_t* blocks) {
  const uint32_t width = job.McuWidth(), height = job.McuHeight();
  const uint32_t x = column * width, y = row * height;
  // The MCU has to start inside the picture, since these unsigned differences would wrap
  // otherwise.
  const uint32_t columns = std::min(job.width - x, width), rows = std::min(job.rows - y, height);
  const bool whole = columns == width && rows == height;
  // The vector routine for 2 x 1 chroma averages pairs without rounding; the others round.
  const bool rounded = !(job.vector && whole && job.mode == ColourMode::YCbCr && job.h_max == 2 && job.v_max == 1 &&
                         job.h[0] == 2 && job.h[1] == 1 && job.h[2] == 1);
  Planes planes;
  FillPlanes(job, x, y, columns, rows, planes);

  // Kept across components, so a later component reuses the mean too. `block - 64` exists because
  // a component's first block holds the MCU's first pixel and is therefore never outside.
  bool mean_known = false;
  int16_t mean = 0;
  int16_t* block = blocks;
  for (uint32_t c = 0; c < job.components; ++c) {
    const uint32_t h = job.h_max / job.h[c], v = job.v_max / job.v[c];
    for (uint32_t by = 0; by < job.v[c]; ++by) {
      for (uint32_t bx = 0; bx < job.h[c]; ++bx, block += 64) {
        const uint32_t left = bx * 8 * h, top = by * 8 * v;
        // Counts a cut cell as a sample: 5 valid columns at h = 2 give 3. The comparison comes
        // first because the difference is unsigned.
        const uint32_t valid_columns = left < columns ? std::min((columns - left + h - 1) / h, 8U) : 0;
        const uint32_t valid_rows = top < rows ? std::min((rows - top + v - 1) / v, 8U) : 0;
        if (valid_columns == 0 || valid_rows == 0) {
          // Wholly outside the picture: the mean of the block before the first such block, for all of them.
          if (!mean_known) mean = BlockMean(block - 64);
          mean_known = true;
          std::fill_n(block, 64, mean);
          continue;
        }
        for (uint32_t i = 0; i < valid_rows; ++i) {
          for (uint32_t j = 0; j < valid_columns; ++j) {
            const uint32_t sx = left + j * h, sy = top + i * v;
            // Cells are clipped to the valid area before averaging; without averaging the top left
            // pixel stands for the cell.
            block[8 * i + j] = job.averaging && h * v > 1
                                   ? CellAverage(planes.samples[c], width, sx, sy, std::min(h, columns - sx),
                                                 std::min(v, rows - sy), rounded)
                                   : planes.samples[c][sy * width + sx];
          }
        }
        if (valid_columns < 8 || valid_rows < 8) MirrorPadBlock(block, valid_columns, valid_rows);
      }
    }
  }
}

void FetchMcus(const McuJob& job, uint32_t column, uint32_t row, uint32_t count, int16_t* blocks) {
  const uint32_t whole_columns = job.width / job.McuWidth();
  const bool whole_row = (row + 1) * job.McuHeight() <= job.rows;
  if (whole_row && column < whole_columns) {
    const uint32_t run = std::min(count, whole_columns - column);
    if (FetchWholeMcusFast(job, column, row, run, blocks)) {
      column += run;
      count -= run;
      blocks += uint64_t{run} * job.blocks * 64;
    }
  }
  for (; count > 0; --count, ++column, blocks += job.blocks * 64) FetchMcuPlain(job, column, row, blocks);
}

}  // namespace zel::codec
