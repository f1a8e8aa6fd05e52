#include "codec/jpeg_decoder/row_starts.h"

#include <algorithm>
#include <atomic>

#include "base/parallel.h"
#include "codec/features.h"
#include "codec/jpeg_decoder/block_decoding.h"

namespace zel::codec {
namespace {

struct ScanBlock {
  const HuffmanTable* dc;
  const HuffmanTable* ac;
  int component;
};

std::vector<ScanBlock> BlocksOfMcu(const JpegContext& context) {
  std::vector<ScanBlock> blocks;
  for (int i = 0; i < context.scan.count; ++i) {
    const ScanComponent& bound = context.scan.components[static_cast<size_t>(i)];
    const FrameComponent& frame = context.components[static_cast<size_t>(bound.frame)];
    bound.ac->PrepareSkips();
    blocks.insert(blocks.end(), size_t{frame.h} * frame.v, {bound.dc.get(), bound.ac.get(), bound.frame});
  }
  return blocks;
}

// What reading ahead remembers of an MCU: where it starts, and the sums of the DC differences before it.
using DcSums = std::array<int32_t, 4>;
struct Mark {
  uint64_t bit;
  DcSums dc;
};

// a + sign * b. Damaged data can give any sums, which wrap.
DcSums Add(DcSums a, const DcSums& b, uint32_t sign = 1) {
  for (size_t c = 0; c < 4; ++c)
    a[c] = static_cast<int32_t>(static_cast<uint32_t>(a[c]) + sign * static_cast<uint32_t>(b[c]));
  return a;
}

struct Piece {
  std::vector<Mark> marks;
  Mark end{};  // behind the last MCU
};

// Reads MCUs from `place` until one starts at `endBit` or behind, or `most` were read. False for an invalid code.
ZEL_INLINE bool ReadAhead(const uint8_t* data, const std::vector<ScanBlock>& blocks, Mark& place, uint64_t endBit,
                          uint64_t most, std::vector<Mark>* marks) {
  BitReader reader = BitReader::At(data, place.bit);
  Mark at = place;
  for (uint64_t i = 0; i < most && at.bit < endBit; ++i) {
    if (marks) marks->push_back(at);
    place = at;
    for (const ScanBlock& block : blocks) {
      int32_t dc = at.dc[static_cast<size_t>(block.component)];
      if (!DecodeDc(reader, *block.dc, dc) || !SkipAc(reader, *block.ac, 0)) return false;
      at.dc[static_cast<size_t>(block.component)] = dc;
    }
    at.bit = reader.Position(data);
  }
  place = at;
  return true;
}

using ReadAheadFunction = bool (*)(const uint8_t*, const std::vector<ScanBlock>&, Mark&, uint64_t, uint64_t,
                                   std::vector<Mark>*);
[[gnu::flatten]] bool ReadAheadPlain(const uint8_t* data, const std::vector<ScanBlock>& blocks, Mark& place,
                                     uint64_t endBit, uint64_t most, std::vector<Mark>* marks) {
  return ReadAhead(data, blocks, place, endBit, most, marks);
}
#if defined(__x86_64__)
__attribute__((target("avx2,bmi,bmi2,lzcnt"), flatten)) bool ReadAheadFast(const uint8_t* data,
                                                                           const std::vector<ScanBlock>& blocks,
                                                                           Mark& place, uint64_t endBit, uint64_t most,
                                                                           std::vector<Mark>* marks) {
  return ReadAhead(data, blocks, place, endBit, most, marks);
}
#else
constexpr auto ReadAheadFast = ReadAheadPlain;
#endif
ReadAheadFunction SelectReadAhead() { return HasAvx2() ? ReadAheadFast : ReadAheadPlain; }

// The bits before the scan's end marker, or before the end of the source.
uint64_t ScanBits(const EntropyData& data) {
  for (const EntropyData::Marker& marker : data.markers()) {
    if (!marker.IsRestart()) return marker.clean * 8;
  }
  return data.size() * 8;
}

void ReadPiece(const EntropyData& data, const std::vector<ScanBlock>& blocks, uint64_t bit, uint64_t endBit,
               Piece& piece) {
  const ReadAheadFunction read = SelectReadAhead();
  piece.marks.reserve(4096);
  piece.end = {bit, {}};
  while (!read(data.data(), blocks, piece.end, endBit, UINT64_MAX, &piece.marks)) {
    piece.end.bit = (piece.end.bit / 8 + 1) * 8;  // no MCU starts there
  }
}

// Goes on from the end of one piece until an MCU starts where the next piece has one as well.
std::vector<RowStart> JoinPieces(const JpegContext& context, const std::vector<ScanBlock>& blocks,
                                 const std::vector<Piece>& pieces, uint64_t bits) {
  const ReadAheadFunction read = SelectReadAhead();
  const uint64_t total = uint64_t{context.mcusPerRow} * context.mcuRows;
  std::vector<RowStart> starts;
  starts.reserve(context.mcuRows);
  uint64_t mcu = 0;  // of the mark that is looked at
  const auto take = [&](const Mark& mark, const DcSums& before) {
    if (mcu < total && mcu % context.mcusPerRow == 0) starts.push_back({mark.bit, Add(mark.dc, before), 0});
    ++mcu;
  };
  Mark place{};  // a true start of an MCU, with true predictors
  for (size_t i = 0; i < pieces.size() && mcu < total; ++i) {
    const Piece& piece = pieces[i];
    auto next = piece.marks.begin();
    for (;;) {
      next = std::lower_bound(next, piece.marks.end(), place.bit,
                              [](const Mark& mark, uint64_t bit) { return mark.bit < bit; });
      if (next == piece.marks.end() || next->bit == place.bit || mcu >= total) break;
      if (place.bit >= bits) return {};
      take(place, {});
      if (!read(context.data.data(), blocks, place, UINT64_MAX, 1, nullptr)) return {};
    }
    if (next == piece.marks.end()) continue;  // no mark is a true start; the next piece may have some
    if (mcu >= total) break;
    const DcSums before = Add(place.dc, next->dc, -1U);
    // Only the marks at which rows begin are needed.
    const auto first = static_cast<size_t>(next - piece.marks.begin());
    const uint64_t here = piece.marks.size() - first, base = mcu;
    for (uint64_t k = (context.mcusPerRow - base % context.mcusPerRow) % context.mcusPerRow; k < here;
         k += context.mcusPerRow) {
      mcu = base + k;
      take(piece.marks[first + k], before);
    }
    mcu = base + here;
    place = {piece.end.bit, Add(piece.end.dc, before)};
  }
  // The picture must be complete within its scan.
  return mcu >= total && starts.size() == context.mcuRows ? starts : std::vector<RowStart>();
}

std::vector<RowStart> StartsWithoutMarkers(const JpegContext& context) {
  const std::vector<ScanBlock> blocks = BlocksOfMcu(context);
  const uint64_t bits = ScanBits(context.data);
  const int32_t count = WorkerCount() * 4;
  const auto border = [&](int32_t piece) {
    return piece == count ? bits : bits / 8 * static_cast<uint64_t>(piece) / static_cast<uint64_t>(count) * 8;
  };
  std::vector<Piece> pieces(static_cast<size_t>(count));
  const ZelError error = ParallelRows(count, [&](int32_t begin, int32_t end) {
    for (int32_t i = begin; i < end; ++i)
      ReadPiece(context.data, blocks, border(i), border(i + 1), pieces[static_cast<size_t>(i)]);
  });
  return error == kZelError_None ? JoinPieces(context, blocks, pieces, bits) : std::vector<RowStart>();
}

std::vector<RowStart> StartsFromMarkers(const JpegContext& context, uint32_t interval) {
  const std::vector<EntropyData::Marker>& markers = context.data.markers();
  const uint64_t total = uint64_t{context.mcusPerRow} * context.mcuRows, needed = (total - 1) / interval;
  if (markers.size() < needed) return {};
  for (size_t i = 0; i < needed; ++i) {
    if (markers[i].code != 0xFFD0 + i % 8) return {};
  }
  if (markers.size() > needed && markers[needed].IsRestart()) return {};
  std::vector<RowStart> starts(context.mcuRows);
  std::atomic<bool> good{true};
  const ZelError error = ParallelRows(static_cast<int32_t>(context.mcuRows), [&](int32_t begin, int32_t end) {
    RowStart place;
    uint64_t at = UINT64_MAX;  // the MCU at which `place` stands
    for (int32_t row = begin; row < end && good; ++row) {
      const uint64_t mcu = static_cast<uint64_t>(row) * context.mcusPerRow, index = mcu / interval;
      if (at == UINT64_MAX || index * interval > at) {
        place = {};
        if (index > 0) place.bit = (markers[index - 1].clean + markers[index - 1].length) * 8;
        at = index * interval;
      }
      if (mcu > at && !SkipMcus(context, place, static_cast<uint32_t>(mcu - at))) good = false;
      at = mcu;
      place.restartCount = static_cast<uint32_t>(mcu - index * interval);
      starts[static_cast<size_t>(row)] = place;
    }
  });
  return good && error == kZelError_None ? starts : std::vector<RowStart>();
}

CodecStatus StartSkipping(JpegContext& context, JpegMarkerSearch mode) {
  return context.started && mode == JpegMarkerSearch::Next ? kCodecOk : ReturnToFirstScan(context);
}

}  // namespace

bool SkipMcus(const JpegContext& context, RowStart& place, uint32_t count) {
  Mark mark{place.bit, place.dc};
  const bool good =
      SelectReadAhead()(context.data.data(), BlocksOfMcu(context), mark, context.data.size() * 8, count, nullptr);
  place.bit = mark.bit;
  place.dc = mark.dc;
  return good;
}

std::vector<RowStart> FindRowStarts(const JpegContext& context) {
  const uint32_t interval = context.tables.restartInterval;
  const auto& markers = context.data.markers();
  // The file may declare an interval and have no markers.
  if (markers.empty() || !markers[0].IsRestart()) return StartsWithoutMarkers(context);
  return interval ? StartsFromMarkers(context, interval) : std::vector<RowStart>();
}

CodecStatus JpegSkipMcus(JpegContext* context, uint32_t count, JpegMarkerSearch mode) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (!context->IsSequential() || context->NeedsStore() || context->precision != 8) return kCodecNotSupported;
  if (const CodecStatus status = StartSkipping(*context, mode); Failed(status)) return status;
  ScanPosition& position = context->position;
  for (uint32_t i = 0; i < count && !context->ended; ++i) {
    if (!HasInput(*context, position, context->blocksPerMcu)) return kCodecEndOfData;
    RowStart place{position.reader.Position(context->data.data()), position.dc};
    if (!SkipMcus(*context, place, 1)) return InvalidCode(context->data, position.reader, kCodecBadAcCode);
    position.reader = BitReader::At(context->data.data(), place.bit);
    position.dc = place.dc;
    if (++position.restartCount == context->tables.restartInterval) JpegProcessRestart(*context, position);
  }
  return kCodecOk;
}

CodecStatus JpegSkipRestartIntervals(JpegContext* context, uint32_t count, JpegMarkerSearch mode) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (context->tables.restartInterval == 0) return kCodecNothing;
  if (const CodecStatus status = StartSkipping(*context, mode); Failed(status)) return status;
  EntropyData& data = context->data;
  for (uint32_t i = 0; i < count; ++i) {
    const uint64_t from = (context->position.reader.Position(data.data()) + 7) / 8;
    const EntropyData::Marker* marker = nullptr;
    for (;;) {
      const auto& markers = data.markers();
      const auto found = std::find_if(markers.begin(), markers.end(), [&](const auto& m) { return m.clean >= from; });
      if (found != markers.end()) marker = &*found;
      if (marker || data.complete()) break;
      data.Extend(data.size() + 65536);
    }
    if (!marker) return kCodecEndOfData;
    if (marker->code == 0xFFD9) return context->ended = true, kCodecOk;
    if (!marker->IsRestart()) return kCodecNothing;
    context->position = {};
    context->position.reader = BitReader::At(data.data(), (marker->clean + marker->length) * 8);
    context->intervalStart = true;
  }
  return kCodecOk;
}

}  // namespace zel::codec
