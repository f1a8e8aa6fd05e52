/*
 * Turns one row of MCUs at a time into output rows. Decode reads entropy-coded blocks in batches
 * and has each batch transformed into planes of samples, one plane per component; Transform fills
 * the same planes from stored coefficients. Write then stretches subsampled components to full
 * width through FullRow and converts, interleaves or copies them. The planes hold a single MCU
 * row, so its output must be written before the next row is decoded.
 */
#include "codec/jpeg_decoder/mcu_row.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "codec/features.h"
#include "codec/jpeg_decoder/block_decoding.h"
#include "codec/jpeg_decoder/coefficient_store.h"

namespace zel::codec {
namespace {

constexpr uint32_t kRowPadding = 64;  // kernels read whole registers, and one sample behind the last

// The last zigzag position that a reduced block needs. A 2x2 block uses coefficients up to (1,1),
// at position 4, and a 4x4 block up to (3,3), at position 24.
constexpr int KeptPosition(int scale) { return scale == 0 ? 0 : scale == 1 ? 4 : scale == 2 ? 24 : 63; }

}  // namespace

DecoderKernels DecoderKernels::Best() { return {HasAvx2()}; }

McuRowDecoder::McuRowDecoder(const JpegContext& context, int scale, DecoderKernels kernels)
    : context_(context), scale_(scale), kernels_(kernels), rows_(&kPlainPixelRows) {
#if defined(__x86_64__)
  if (kernels_.avx2) rows_ = &kAvx2PixelRows;
#endif
  SelectTransform();

  const uint32_t blockSize = 1u << scale;
  // At scale 3 a block is 8 samples wide, so 10 MCUs with hMax 2 give 160 columns.
  width_ = context.mcusPerRow * context.hMax * blockSize;
  height_ = context.vMax * blockSize;
  uint32_t blocks = 0;
  for (int i = 0; i < context.componentCount; ++i) {
    const FrameComponent& frame = context.components[static_cast<size_t>(i)];
    Component& component = components_[static_cast<size_t>(i)];
    component.h = frame.h;
    component.v = frame.v;
    component.across = context.hMax / frame.h;
    component.down = context.vMax / frame.v;
    component.rowBytes = context.mcusPerRow * frame.h * blockSize + kRowPadding;
    component.samples = MakePlaneBuffer<uint8_t>(uint64_t{component.rowBytes} * frame.v * blockSize + kRowPadding);
    if (component.across > 1) component.line = MakePlaneBuffer<uint8_t>(width_ + kRowPadding);
    const auto& steps = context.tables.quant[frame.quantTable & 3];
    // The table lists its steps in zigzag order; they are moved to the places their coefficients
    // have in a block.
    for (size_t k = 0; k < 64; ++k) component.steps[kZigzag[k]] = static_cast<int16_t>(steps[k]);
    component.batchOffset = blocks;
    // Each component gets its own stretch of the batch. With 2x2, 1x1 and 1x1 blocks per MCU the
    // offsets are 0, 32 and 40, and the batch holds 48 blocks.
    blocks += kBatch * frame.h * frame.v;
  }
  coefficients_ = MakePlaneBuffer<int16_t>(uint64_t{blocks} * 64);
  last_.resize(blocks);
  BindTables();
}

void McuRowDecoder::SelectTransform() {
  // The rounded form applies when the mask lacks SSE2 or the frame is progressive. It is chosen
  // apart from `avx2`, which only selects the kernel for that form.
  const bool rounded = !(context_.cpuMask & kJpegFeatureSse2) || context_.frameMarker == 0xFFC2;
  transform_ = SelectBlockTransform(scale_, rounded ? DctForm::RoundedRotation : DctForm::DirectSums, kernels_.avx2);
}

void McuRowDecoder::BindTables() {
  // blocks_ holds raw pointers into these tables, so the scan is copied first and both are
  // replaced together.
  scan_ = context_.scan;
  scanGeneration_ = context_.scanGeneration;
  blocks_.clear();
  // Blocks come in the order of the scan's components.
  for (int i = 0; i < scan_.count; ++i) {
    const ScanComponent& bound = scan_.components[static_cast<size_t>(i)];
    const Component& component = components_[static_cast<size_t>(bound.frame)];
    // At full scale all 63 AC positions are kept, so the skip table is not prepared.
    if (scale_ < 3 && bound.ac) bound.ac->PrepareSkips();
    for (uint32_t v = 0; v < component.v; ++v) {
      for (uint32_t h = 0; h < component.h; ++h) {
        // The blocks of one block row lie side by side across the batch, so that one transform
        // call can take them all. With h = v = 2, the lower right block of MCU 3 has offset 1 * 8
        // * 2 + 1 = 17 and lands at 17 + 3 * 2 = 23.
        blocks_.push_back({bound.dc.get(), bound.ac.get(), static_cast<uint32_t>(bound.frame),
                           component.batchOffset + v * kBatch * component.h + h, component.h});
      }
    }
  }
}

template <int Scale>
ZEL_INLINE CodecStatus McuRowDecoder::DecodeRow(ScanInput& input, ScanPosition& position, bool restartAfterLast) {
  // Only what DecodeAc may leave unset needs clearing. Positions up to 4 reach no further than the
  // third row, so four rows of eight coefficients, 64 bytes, are enough at scale 1. Scale 0 uses
  // the DC value alone.
  constexpr size_t kClearedBytes = Scale == 0 ? 0 : Scale == 1 ? 64 : 128;
  const uint32_t mcus = context_.mcusPerRow;
  BitReader reader = position.reader;
  const uint8_t* enough = nullptr;  // up to here the next MCU surely has its data
  for (uint32_t first = 0; first < mcus; first += kBatch) {
    const uint32_t count = std::min(kBatch, mcus - first);
    for (uint32_t i = 0; i < count; ++i) {
      // The null start forces a request before the first MCU. After that, HasInput is called again
      // only once the reader has passed `enough`.
      if (reader.next > enough) [[unlikely]] {
        position.reader = reader;
        if (!input.HasInput(position)) return kCodecEndOfData;
        const uint64_t reach = blocks_.size() * kMostBlockBytes + 16;
        // When the data is no longer than `reach`, the pointer stays null and every MCU asks
        // first.
        enough = input.data->size() > reach ? input.data->data() + (input.data->size() - reach) : nullptr;
      }
      for (const McuBlock& block : blocks_) {
        const uint32_t place = block.offset + i * block.step;
        int16_t* coefficients = coefficients_.get() + uint64_t{place} * 64;
        if constexpr (kClearedBytes > 0) std::memset(coefficients, 0, kClearedBytes);
        // DC values are coded as differences from the previous block of the same component, so the
        // predictor must carry over from block to block and from row to row.
        int32_t predictor = position.dc[block.component];
        if (!DecodeDc(reader, *block.dc, predictor)) return InvalidCode(*input.data, reader, kCodecBadDcCode);
        position.dc[block.component] = predictor;
        coefficients[0] = static_cast<int16_t>(predictor);
        if constexpr (Scale == 0) {
          // The AC codes have to be read even when unused, since their lengths alone tell where
          // the next block starts.
          if (!SkipAc(reader, *block.ac, 0)) return InvalidCode(*input.data, reader, kCodecBadAcCode);
        } else {
          const int last = DecodeAc<KeptPosition(Scale)>(reader, *block.ac, coefficients);
          if (last < 0) return InvalidCode(*input.data, reader, kCodecBadAcCode);
          last_[place] = static_cast<uint8_t>(last);
        }
      }
      if (++position.restartCount == input.restartInterval && (restartAfterLast || first + i + 1 < mcus)) [[unlikely]] {
        // AtRestart works on `position`, so the local reader is stored before the call and loaded
        // after it. The old `enough` no longer holds then, and a new scan generation means that
        // the table pointers must be bound again.
        position.reader = reader;
        const bool goesOn = input.AtRestart(position);
        reader = position.reader;
        enough = nullptr;
        if (scanGeneration_ != context_.scanGeneration) BindTables();
        // A scan that ends behind the last MCU of the row is no failure, because the row is
        // complete.
        if (!goesOn && first + i + 1 < mcus) return kCodecEndOfData;
      }
    }
    // The last batch may be shorter: 20 MCUs are handled as 8, 8 and 4.
    TransformBatch(first, count);
  }
  position.reader = reader;
  return kCodecOk;
}

template <int Scale>
[[gnu::flatten]] CodecStatus McuRowDecoder::DecodeRowPlain(ScanInput& input, ScanPosition& position, bool last) {
  return DecodeRow<Scale>(input, position, last);
}

#if defined(__x86_64__)
template <int Scale>
__attribute__((target("avx2,bmi,bmi2,lzcnt"), flatten)) CodecStatus McuRowDecoder::DecodeRowAvx2(ScanInput& input,
                                                                                                 ScanPosition& position,
                                                                                                 bool last) {
  return DecodeRow<Scale>(input, position, last);
}
#else
template <int Scale>
CodecStatus McuRowDecoder::DecodeRowAvx2(ScanInput& input, ScanPosition& position, bool last) {
  return DecodeRow<Scale>(input, position, last);
}
#endif

CodecStatus McuRowDecoder::Decode(ScanInput& input, ScanPosition& position, bool restartAfterLast) {
  // The planes are about to change. Without this, FullRow could return a line stretched from the
  // previous MCU row.
  for (Component& component : components_) component.lineRow = -1;
  // The scale takes the two low bits and the AVX2 choice the third, so scale 2 with AVX2 is case
  // 6.
  switch (scale_ | (kernels_.avx2 ? 4 : 0)) {
    case 0:
      return DecodeRowPlain<0>(input, position, restartAfterLast);
    case 1:
      return DecodeRowPlain<1>(input, position, restartAfterLast);
    case 2:
      return DecodeRowPlain<2>(input, position, restartAfterLast);
    case 3:
      return DecodeRowPlain<3>(input, position, restartAfterLast);
    case 4:
      return DecodeRowAvx2<0>(input, position, restartAfterLast);
    case 5:
      return DecodeRowAvx2<1>(input, position, restartAfterLast);
    case 6:
      return DecodeRowAvx2<2>(input, position, restartAfterLast);
    default:
      return DecodeRowAvx2<3>(input, position, restartAfterLast);
  }
}

void McuRowDecoder::TransformBatch(uint32_t firstMcu, uint32_t mcus) {
  for (int i = 0; i < context_.componentCount; ++i) {
    const Component& component = components_[static_cast<size_t>(i)];
    for (uint32_t v = 0; v < component.v; ++v) {
      const uint32_t block = component.batchOffset + v * kBatch * component.h;
      // The shift by the scale multiplies both block row and block column by the block size. At
      // scale 3 with rowBytes 400, v = 1, h = 2 and firstMcu = 8, it gives (400 + 16) * 8 = 3328,
      // which is row 8, column 128.
      transform_({coefficients_.get() + uint64_t{block} * 64, last_.data() + block,
                  static_cast<int>(mcus * component.h), component.steps.data(),
                  component.samples.get() + ((uint64_t{v} * component.rowBytes + firstMcu * component.h) << scale_),
                  component.rowBytes});
    }
  }
}

void McuRowDecoder::Transform(int componentIndex, uint32_t blockRow, const int16_t* coefficients) {
  Component& component = components_[static_cast<size_t>(componentIndex)];
  component.lineRow = -1;
  const uint32_t blocks = context_.mcusPerRow * component.h;
  // Stored blocks come without a last position, so 63 is given for each: any coefficient may be
  // set.
  if (allLast_.size() < blocks) allLast_.assign(blocks, 63);
  component.steps = context_.store->grid(componentIndex).steps;
  transform_({coefficients, allLast_.data(), static_cast<int>(blocks), component.steps.data(),
              component.samples.get() + ((uint64_t{blockRow} * component.rowBytes) << scale_), component.rowBytes});
}

const uint8_t* McuRowDecoder::FullRow(Component& component, uint32_t row) {
  // With `down` 2, output rows 6 and 7 both come from sample row 3, and the second finds the line
  // already made.
  row /= component.down;
  uint8_t* samples = component.samples.get() + uint64_t{row} * component.rowBytes;
  // Components at full width are handed out straight from the plane. The others share one line
  // buffer, which the next different row overwrites.
  if (component.across == 1) return samples;
  uint8_t* line = component.line.get();
  if (component.lineRow == static_cast<int32_t>(row)) return line;
  component.lineRow = static_cast<int32_t>(row);
  const auto across = static_cast<int>(component.across), count = static_cast<int>(width_) / across;
  // Reduced scales repeat samples, while full scale interpolates between neighbours.
  if (scale_ < 3) {
    if (across == 2) {
      rows_->repeat2(samples, line, count);
    } else {
      RepeatRow(samples, line, count, across);
    }
    return line;
  }
  // This writes one sample behind the row, into the room that kRowPadding leaves.
  samples[count] = samples[count - 1];  // the last sample is its own neighbour
  if (across == 2) {
    rows_->interpolate2(samples, line, count);
  } else {
    InterpolateRow(samples, line, count, across);
  }
  return line;
}

void McuRowDecoder::Write(const RowTarget& target, uint32_t firstRow, uint32_t rows) {
  // width_ includes the columns that fill up the last MCU; the target's width cuts them off.
  const auto count = static_cast<int>(std::min(width_, target.width));
  const int components = context_.componentCount;
  const bool convert = components == 3 && context_.convertColour && !context_.rawOutput;
  for (uint32_t y = 0; y < rows; ++y) {
    std::array<const uint8_t*, 4> full{};
    for (size_t i = 0; i < static_cast<size_t>(components); ++i) full[i] = FullRow(components_[i], firstRow + y);
    // Stored R, G, B leaves as B, G, R, like all pixels.
    if (components == 3 && !convert && !context_.rawOutput) std::swap(full[0], full[2]);
    std::array<uint8_t*, 3> out = target.From(y).planes;
    if (convert && target.planar) {
      rows_->yccToPlanes(full[0], full[1], full[2], out[0], out[1], out[2], count);
    } else if (convert) {
      rows_->yccToBgr(full[0], full[1], full[2], out[0], count);
    } else if (target.planar) {
      for (size_t i = 0; i < 3; ++i) std::memcpy(out[i], full[i], static_cast<size_t>(count));
    } else if (components == 3) {
      rows_->interleave3(full[0], full[1], full[2], out[0], count);
    } else if (components == 1) {
      std::memcpy(out[0], full[0], static_cast<size_t>(count));
    } else {
      // Other component counts are interleaved in their stored order, with out[0] moving on by one
      // byte per sample.
      for (int x = 0; x < count; ++x) {
        for (size_t i = 0; i < static_cast<size_t>(components); ++i) *out[0]++ = full[i][x];
      }
    }
  }
}

}  // namespace zel::codec
