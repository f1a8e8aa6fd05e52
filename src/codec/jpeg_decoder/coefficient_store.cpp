/*
 * Decodes the scans of a JPEG, sequential or progressive, into blocks of coefficients that stay in
 * memory until the last scan is in. ReadAllScans drives the loop: it keeps the quantization steps,
 * lets a ScanReader decode one scan into the grids, then looks at the marker behind the data to
 * stop or to read the next scan header. The blocks are shared by all scans, because a progressive
 * scan adds to what earlier ones left there. Bit position, DC predictors and restart count live in
 * the JpegContext, which must already hold the first scan's header and position.
 */
#include "codec/jpeg_decoder/coefficient_store.h"

#include <algorithm>
#include <new>
#include <utility>

#include "codec/features.h"
#include "codec/jpeg_decoder/block_decoding.h"

namespace zel::codec {

CoefficientStore::CoefficientStore(const JpegContext& context) : mcuRows_(context.mcuRows) {
  const auto scanBlocks = [](uint32_t side, uint32_t factor, uint32_t most) {
    // Counts the blocks that a scan of one component codes, without the padding that fills up
    // MCUs. For 100 samples and factors 2 of 2 that is (100 + 7) / 8 = 13, while 7 MCUs make
    // rowBlocks 14. With factor 1 of 2 the side shrinks to 50 first, which gives 7 blocks.
    return ((side * factor + most - 1) / most + 7) / 8;
  };
  for (int i = 0; i < context.componentCount; ++i) {
    const FrameComponent& component = context.components[static_cast<size_t>(i)];
    Grid& grid = grids_[static_cast<size_t>(i)];
    grid.rowBlocks = context.mcusPerRow * component.h;
    grid.width = scanBlocks(context.samplesPerLine, component.h, context.hMax);
    grid.height = scanBlocks(context.lines, component.v, context.vMax);
    const uint64_t blocks = uint64_t{grid.rowBlocks} * context.mcuRows * component.v;
    // A block is 64 coefficients of 2 bytes. The memory must start at zero, since the decoders
    // store only what is coded and refinement takes 0 for not yet known.
    memory_[static_cast<size_t>(i)].reset(static_cast<int16_t*>(AllocateClearedPlane(blocks * 128)));
    grid.blocks = memory_[static_cast<size_t>(i)].get();
    if (!grid.blocks) throw std::bad_alloc();
  }
}

void CoefficientStore::KeepStepsOfScan(const JpegContext& context) {
  for (int i = 0; i < context.scan.count; ++i) {
    const auto component = static_cast<size_t>(context.scan.components[static_cast<size_t>(i)].frame);
    Grid& grid = grids_[component];
    // The first scan of a component fixes its steps. A later scan header may come with new tables,
    // and those must not alter the steps of coefficients already decoded.
    if (std::exchange(grid.scanned, true)) continue;
    const auto& steps = context.tables.quant[context.components[component].quantTable & 3];
    // The table is in zigzag order; the steps are stored in the order of the block, to match the
    // coefficients.
    for (size_t k = 0; k < 64; ++k) grid.steps[kZigzag[k]] = static_cast<int16_t>(steps[k]);
  }
}

namespace {

enum class ScanKind { Sequential, DcFirst, DcRefine, AcFirst, AcRefine };

ScanKind KindOf(const JpegContext& context) {
  const ScanHeader& scan = context.scan;
  // 0xFFC2 marks a progressive frame. In it a band that ends at 0 is a DC scan, and a nonzero `ah`
  // means that earlier bits are there to be refined.
  if (context.frameMarker != 0xFFC2) return ScanKind::Sequential;
  if (scan.se == 0) return scan.ah ? ScanKind::DcRefine : ScanKind::DcFirst;
  return scan.ah ? ScanKind::AcRefine : ScanKind::AcFirst;
}

struct BlockScan {  // what all blocks of a scan share
  int ss, se, al;
};

// The decoders of single blocks answer false for an invalid code or a place beyond the block.
ZEL_INLINE bool DecodeAcFirst(BitReader& reader, const HuffmanTable& table, BlockScan scan, uint32_t& run,
                              int16_t* block) {
  for (int k = scan.ss; k <= scan.se; ++k) {
    reader.Refill();
    // The entry holds the symbol from bit 8 on, so its upper half is the run of zeros and its
    // lower half the size: symbol 0x35 skips 3 coefficients and reads 5 bits.
    const uint32_t code = reader.TakeCode(table), skipped = code >> 12, size = code >> 8 & 15;
    if (code == 0) [[unlikely]]
      return false;
    if (size == 0) {
      if (skipped < 15) {
        // The band ends here for this block and for `run` more. With skipped = 3 and the bits 010
        // that is 7 + 2 = 9 further blocks; the 1 taken off is the present one.
        run = (1u << skipped) - 1 + reader.Take(skipped);
        return true;
      }
      // Stands for 16 zeros: 15 here and one by the loop.
      k += 15;
      continue;
    }
    k += static_cast<int>(skipped);
    // The run comes from the data and could lead past the zigzag table.
    if (k > 63) return false;
    block[kZigzag[k]] = static_cast<int16_t>(static_cast<uint32_t>(reader.TakeMagnitude(size)) << scan.al);
  }
  return true;
}

// One more bit for a coefficient that is known already.
ZEL_INLINE void Correct(BitReader& reader, int16_t& value, int bit) {
  if (reader.held < 8) reader.Refill();
  // Corrections move away from zero: with bit 4, 8 becomes 12 and -8 becomes -12. The input bit is
  // consumed in any case, but a value that has the bit already stays as it is.
  if (reader.Take(1) && !(value & bit)) value = static_cast<int16_t>(value > 0 ? value + bit : value - bit);
}

// Two parts: while no run is open, symbols place new coefficients between the known ones; once a
// run is open, the rest of the band holds nothing but corrections. A block inside a run therefore
// still consumes input.
ZEL_INLINE bool DecodeAcRefine(BitReader& reader, const HuffmanTable& table, BlockScan scan, uint32_t& run,
                               int16_t* block) {
  const int bit = 1 << scan.al;
  int k = scan.ss;
  while (run == 0 && k <= scan.se) {
    reader.Refill();
    const uint32_t code = reader.TakeCode(table), size = code >> 8 & 15;
    int zeros = static_cast<int>(code >> 12), fresh = 0;
    if (code == 0 || size > 1) [[unlikely]]
      return false;
    if (size == 1) {
      // The sign comes in the stream before the correction bits of the coefficients that are
      // passed over, so it has to be read first.
      fresh = reader.Take(1) ? bit : -bit;
    } else if (zeros < 15) {
      // Unlike in DecodeAcFirst this count includes the present block, which is taken off at the
      // end after its corrections.
      run = (1u << zeros) + reader.Take(static_cast<uint32_t>(zeros));
      break;
    }
    // Only coefficients that are still 0 use up the run. With zeros = 2 two of them are passed and
    // the third takes the new value; known ones in between are corrected. For 15 zeros without a
    // value, 16 are passed and nothing is stored.
    for (; k <= scan.se; ++k) {
      int16_t& value = block[kZigzag[k]];
      if (value) {
        Correct(reader, value, bit);
      } else if (zeros-- == 0) {
        if (fresh) value = static_cast<int16_t>(fresh);
        ++k;
        break;
      }
    }
  }
  if (run > 0) {
    for (; k <= scan.se; ++k) {
      if (int16_t& value = block[kZigzag[k]]) Correct(reader, value, bit);
    }
    --run;
  }
  return true;
}

// One scan. Blocks are visited in the order in which they are coded; what a scan of one component calls an MCU is a
// single block of it.
class ScanReader {
 public:
  explicit ScanReader(JpegContext& context) : context_(context), scan_(context.scan) {}

  CodecStatus Read() {
    switch (KindOf(context_)) {
      case ScanKind::Sequential:
        return ReadAs<ScanKind::Sequential>();
      case ScanKind::DcFirst:
        return ReadAs<ScanKind::DcFirst>();
      case ScanKind::DcRefine:
        return ReadAs<ScanKind::DcRefine>();
      case ScanKind::AcFirst:
        return ReadAs<ScanKind::AcFirst>();
      default:
        return ReadAs<ScanKind::AcRefine>();
    }
  }

 private:
  template <ScanKind Kind>
  CodecStatus ReadAs() {
    return scan_.count == 1 ? ReadSingle<Kind>() : ReadInterleaved<Kind>();
  }

  template <ScanKind Kind>
  ZEL_INLINE CodecStatus DecodeBlock(BitReader& reader, const ScanComponent& component, int32_t& predictor,
                                     int16_t* block) {
    const BlockScan scan{scan_.ss, scan_.se, scan_.al};
    if constexpr (Kind == ScanKind::Sequential) {
      if (!DecodeDc(reader, *component.dc, predictor)) return InvalidCode(context_.data, reader, kCodecBadDcCode);
      block[0] = static_cast<int16_t>(predictor);
      if (DecodeAc<63>(reader, *component.ac, block) < 0) return InvalidCode(context_.data, reader, kCodecBadAcCode);
    } else if constexpr (Kind == ScanKind::DcFirst) {
      // An invalid code leaves the block empty and is not reported.
      if (DecodeDc(reader, *component.dc, predictor)) {
        block[0] = static_cast<int16_t>(static_cast<uint32_t>(predictor) << scan.al);
      }
    } else if constexpr (Kind == ScanKind::DcRefine) {
      reader.Refill();
      // A bare bit per block, without a Huffman code or predictor.
      if (reader.Take(1)) block[0] = static_cast<int16_t>(block[0] | 1 << scan.al);
    } else if constexpr (Kind == ScanKind::AcFirst) {
      if (!DecodeAcFirst(reader, *component.ac, scan, run_, block)) {
        return InvalidCode(context_.data, reader, kCodecBadAcCode);
      }
    } else {
      if (!DecodeAcRefine(reader, *component.ac, scan, run_, block)) {
        return InvalidCode(context_.data, reader, kCodecBadAcCode);
      }
    }
    return kCodecOk;
  }

  // Before an MCU: the data must be there. Most calls end at the first comparison.
  ZEL_INLINE bool HasInput(BitReader& reader, uint32_t blocks) {
    // The fast path: up to enough_ the data reaches for a whole MCU of the largest size, so one
    // comparison replaces the full check.
    if (reader.next <= enough_) [[likely]]
      return true;
    context_.position.reader = reader;
    if (!codec::HasInput(context_, context_.position, blocks)) return false;
    const uint64_t reach = blocks * kMostBlockBytes + 16, size = context_.data.size();
    // With 5000 bytes and a reach of 1000 the limit lies at offset 4000. When the data is shorter
    // than the reach, null sends every MCU through the full check.
    enough_ = size > reach ? context_.data.data() + (size - reach) : nullptr;
    return true;
  }

  // Behind an MCU, when more follow. False when the scan ends here.
  bool Restart(BitReader& reader) {
    ScanPosition& position = context_.position;
    // A changed generation tells that processing the restart moved the context on to another scan,
    // so this one must stop.
    const uint32_t generation = context_.scanGeneration;
    position.reader = reader;
    JpegProcessRestart(context_, position);
    reader = position.reader;
    // The count is back at 0 when a restart took place, and a run of ended bands does not reach
    // across it.
    if (position.restartCount == 0) run_ = 0;
    enough_ = nullptr;
    return !context_.ended && generation == context_.scanGeneration;
  }

  template <ScanKind Kind>
  CodecStatus ReadSingle() {
    const ScanComponent& component = scan_.components[0];
    const CoefficientStore::Grid& grid = context_.store->grid(component.frame);
    BitReader reader = context_.position.reader;
    int32_t& predictor = context_.position.dc[static_cast<size_t>(component.frame)];
    const uint32_t interval = context_.tables.restartInterval;
    const uint64_t total = uint64_t{grid.width} * grid.height;
    uint32_t x = 0, y = 0;
    for (uint64_t done = 0; done < total;) {
      // A first AC scan has no bits for blocks in a run, so they are stepped over in one go,
      // though never past a restart. With a run of 50, an interval of 40 and a count of 10, 30
      // blocks are skipped and 20 remain for after the restart. Refinement scans cannot do this,
      // as their blocks may hold corrections.
      if (Kind == ScanKind::AcFirst && run_ > 0) {  // nothing new for these blocks
        uint64_t skipped = std::min<uint64_t>(run_, total - done);
        const uint32_t count = context_.position.restartCount;
        if (interval > count) skipped = std::min<uint64_t>(skipped, interval - count);
        run_ -= static_cast<uint32_t>(skipped);
        done += skipped;
        context_.position.restartCount += static_cast<uint32_t>(skipped);
        // After 30 blocks in rows of 13 the next one is x = 4, y = 2.
        x = static_cast<uint32_t>(done % grid.width);
        y = static_cast<uint32_t>(done / grid.width);
      } else {
        if (!HasInput(reader, 1)) return kCodecEndOfData;
        const CodecStatus status = DecodeBlock<Kind>(reader, component, predictor, grid.Block(x, y));
        if (Failed(status)) return status;
        ++done;
        ++context_.position.restartCount;
        if (++x == grid.width) x = 0, ++y;
      }
      // No restart follows the last block. An interval of 0 means none at all, as the count is at
      // least 1 here.
      if (context_.position.restartCount == interval && done < total && !Restart(reader)) return kCodecEndOfData;
    }
    // ReadAllScans looks for the next marker from this position.
    context_.position.reader = reader;
    return kCodecOk;
  }

  template <ScanKind Kind>
  CodecStatus ReadInterleaved() {
    BitReader reader = context_.position.reader;
    const uint32_t interval = context_.tables.restartInterval;
    // Interleaved scans code full MCUs, so the padding blocks at the right and lower edge are
    // filled too; the grids have room for them.
    const uint64_t total = uint64_t{context_.mcusPerRow} * context_.mcuRows;
    for (uint64_t mcu = 0; mcu < total;) {
      if (!HasInput(reader, context_.blocksPerMcu)) return kCodecEndOfData;
      const uint64_t x = mcu % context_.mcusPerRow, y = mcu / context_.mcusPerRow;
      for (int i = 0; i < scan_.count; ++i) {
        const ScanComponent& component = scan_.components[static_cast<size_t>(i)];
        const auto frame = static_cast<size_t>(component.frame);
        const uint32_t h = context_.components[frame].h, v = context_.components[frame].v;
        const CoefficientStore::Grid& grid = context_.store->grid(component.frame);
        // The blocks of a component run row by row within the MCU: with h = v = 2, block 3 of the
        // MCU at x = 3, y = 1 goes to column 7, row 3.
        for (uint32_t block = 0; block < h * v; ++block) {
          const CodecStatus status = DecodeBlock<Kind>(reader, component, context_.position.dc[frame],
                                                       grid.Block(x * h + block % h, y * v + block / h));
          if (Failed(status)) return status;
        }
      }
      ++mcu;
      if (++context_.position.restartCount == interval && mcu < total && !Restart(reader)) return kCodecEndOfData;
    }
    context_.position.reader = reader;
    return kCodecOk;
  }

  JpegContext& context_;
  // A copy, so that the loops keep their bounds if the context's scan header changes on the way.
  const ScanHeader scan_;
  uint32_t run_ = 0;  // blocks whose band has ended
  const uint8_t* enough_ = nullptr;
};

// Counts how often each coefficient is read. A value and its 13 refinements are the most that a file needs, while a few
// bytes are enough for one more scan over all blocks: without this limit a small file could keep us busy for hours.
class ScanCount {
 public:
  // Answers false as soon as a coefficient is coded for the fifteenth time. The band indexes 64
  // counters, so `se` must not exceed 63.
  bool Add(const ScanHeader& scan) {
    constexpr uint8_t kMost = 14;
    for (int i = 0; i < scan.count; ++i) {
      auto& component = counts_[static_cast<size_t>(scan.components[static_cast<size_t>(i)].frame)];
      for (size_t k = scan.ss; k <= scan.se; ++k) {
        if (++component[k] > kMost) return false;
      }
    }
    return true;
  }

 private:
  std::array<std::array<uint8_t, 64>, 4> counts_{};
};

}  // namespace

CodecStatus ReadAllScans(JpegContext& context) {
  ScanCount count;
  for (;;) {
    if (context.frameMarker == 0xFFC2 && !count.Add(context.scan)) return kCodecCorrupt;
    // Has to happen before the next scan header is read, which may change the tables.
    context.store->KeepStepsOfScan(context);
    CodecStatus status = ScanReader(context).Read();
    if (Failed(status)) return status;
    // A byte that is partly used belongs to the scan: bit 801 gives byte 101.
    const uint64_t place = (context.position.reader.Position(context.data.data()) + 7) / 8;
    context.data.Extend(place + 20);
    const EntropyData::Marker* marker = context.data.MarkerAt(place);
    if (!marker) return kCodecNothing;
    if (marker->code == 0xFFD9) break;
    // Asked between scans with the share of the source used so far, such as 0.6 for 600 of 1000
    // bytes. On a refusal the coefficients of the finished scans remain in the store, and `ended`
    // is not set here.
    if (context.scansGoOn &&
        !context.scansGoOn(static_cast<double>(marker->raw) / static_cast<double>(context.source.size())))
      return kCodecNothing;
    SegmentCursor cursor{marker->raw, marker->raw};
    status = JpegReadScanHeader(context, cursor);
    if (!Failed(status)) status = StartScanData(context, cursor.position);
    if (Failed(status)) return status;
  }
  context.ended = true;
  return kCodecOk;
}

}  // namespace zel::codec
