// All coefficients of a picture, for files that bring them in several scans: progressive ones, and sequential ones with
// one scan for each component. Values are as decoded, without the factor of the quantisation steps.
#pragma once

#include <array>
#include <cstdint>

#include "codec/jpeg_decoder/context.h"

namespace zel::codec {

class CoefficientStore {
 public:
  // Throws std::bad_alloc. Nothing is made for a picture that the source cannot hold.
  explicit CoefficientStore(const JpegContext& context);

  struct Grid {
    int16_t* blocks = nullptr;        // 64 values each, in natural order
    uint32_t rowBlocks = 0;           // blocks in memory for each row, whole MCUs
    uint32_t width = 0, height = 0;   // blocks that a scan of this component alone has
    std::array<int16_t, 64> steps{};  // of quantisation, in natural order: those in force at its first scan
    bool scanned = false;
    int16_t* Block(uint64_t x, uint64_t y) const { return blocks + (y * rowBlocks + x) * 64; }
  };
  const Grid& grid(int component) const { return grids_[static_cast<size_t>(component)]; }
  // A file may give a table new steps between two scans.
  void KeepStepsOfScan(const JpegContext& context);
  uint32_t mcuRows() const { return mcuRows_; }

 private:
  std::array<Grid, 4> grids_;
  std::array<PlaneBuffer<int16_t>, 4> memory_;
  uint32_t mcuRows_;
};

// Reads every scan up to EOI into the store. kCodecNothing when `context.scansGoOn` stops it.
CodecStatus ReadAllScans(JpegContext& context);

}  // namespace zel::codec
