/*
 * Decodes lossless JPEG frames, where each sample is a Huffman-coded difference added to a
 * prediction from its neighbours. JpegDecodeLosslessFrame prepares the context and chooses the
 * sample type, DecodeRows passes each row to DecodeRow and then to FinishLosslessRow, which deals
 * with restart intervals. The reader, the restart count and the interval flag live in JpegContext,
 * and `losslessRow` carries the last row over, so a frame can be decoded in bands over several
 * calls.
 */
#include "codec/jpeg_decoder/lossless.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/error.h"
#include "codec/features.h"

namespace zel::codec {
namespace {

struct LosslessRun {  // some columns of one row
  // Indexed by the component's place in the frame, which may differ from its place in the scan.
  const HuffmanTable* tables[4];
  uint32_t columns;
};

// Selection 0 is the rule for rows without one above: the sample to the left.
template <int Selection>
ZEL_INLINE int32_t Predict(int32_t left, int32_t above, int32_t aboveLeft) {
  switch (Selection) {
    case 2:
      return above;
    case 3:
      return aboveLeft;
    case 4:
      return left + above - aboveLeft;
    case 5:
      // The shift rounds down for negative values too: with left 10, above 4 and aboveLeft 7 it
      // gives 10 + (-3 >> 1) = 8. A division would give 9.
      return left + ((above - aboveLeft) >> 1);
    case 6:
      return above + ((left - aboveLeft) >> 1);
    case 7:
      return (left + above) >> 1;
    default:
      return left;
  }
}

// Columns that have one to their left. `above` is not read by selection 0 and 1.
template <class Sample, int Components, int Selection>
ZEL_INLINE bool DecodeColumns(BitReader& position, const LosslessRun& run, const Sample* above, Sample* out) {
  // The copy is written back only at the end, so a failed run leaves the caller's reader where the
  // run began.
  BitReader reader = position;
  int32_t left[Components], aboveLeft[Components] = {};
  for (int c = 0; c < Components; ++c) {
    left[c] = out[c - Components];
    if (Selection > 1) aboveLeft[c] = above[c - Components];
  }
  for (uint32_t x = 0; x < run.columns; ++x) {
    for (int c = 0; c < Components; ++c) {
      const int32_t difference = TakeDifference(reader, *run.tables[c]);
      if (difference == kNoDifference) [[unlikely]]
        return false;
      const int32_t up = Selection > 1 ? above[c] : 0;
      // The cast wraps the sum to the sample type: for 8 bits, 250 + 10 becomes 4. The wrapped
      // value must also be the next left neighbour, as predictions are made from output samples.
      const auto sample = static_cast<Sample>(Predict<Selection>(left[c], up, aboveLeft[c]) + difference);
      out[c] = sample;
      left[c] = sample;
      aboveLeft[c] = up;
    }
    out += Components;
    if (Selection > 1) above += Components;
  }
  position = reader;
  return true;
}

template <class Sample>
using ColumnDecoder = bool (*)(BitReader&, const LosslessRun&, const Sample*, Sample*);

// Flattening pulls the whole column loop into this function. Fast does the same under its own
// target attribute, so the loop is compiled once for each instruction set.
template <class Sample, int Components, int Selection>
[[gnu::flatten]] bool Plain(BitReader& reader, const LosslessRun& run, const Sample* above, Sample* out) {
  return DecodeColumns<Sample, Components, Selection>(reader, run, above, out);
}
#if defined(__x86_64__)
template <class Sample, int Components, int Selection>
__attribute__((target("avx2,bmi,bmi2,lzcnt"), flatten)) bool Fast(BitReader& reader, const LosslessRun& run,
                                                                  const Sample* above, Sample* out) {
  return DecodeColumns<Sample, Components, Selection>(reader, run, above, out);
}
#else
template <class Sample, int Components, int Selection>
constexpr auto Fast = Plain<Sample, Components, Selection>;
#endif

// One decoder for each number of components and each selection.
template <class Sample>
ColumnDecoder<Sample> SelectColumns(int components, int selection) {
  return [&]<int... I>(std::integer_sequence<int, I...>) {
    static constexpr ColumnDecoder<Sample> kPlain[] = {Plain<Sample, I / 8 + 1, I % 8>...};
    static constexpr ColumnDecoder<Sample> kFast[] = {Fast<Sample, I / 8 + 1, I % 8>...};
    // The 32 entries are four component counts times eight selections. Three components with
    // selection 5 give 2 * 8 + 5 = 21, and entry 21 was made with 21 / 8 + 1 = 3 and 21 % 8 = 5.
    return (HasAvx2() ? kFast : kPlain)[(components - 1) * 8 + selection];
  }
  (std::make_integer_sequence<int, 32>());
}

template <class Sample>
CodecStatus DecodeRow(JpegContext& context, const Sample* above, Sample* out) {
  const auto components = static_cast<uint32_t>(context.componentCount);
  LosslessRun run{};
  for (const ScanComponent& bound : context.scan.components) {
    if (bound.dc) run.tables[bound.frame] = bound.dc.get();
  }
  BitReader& reader = context.position.reader;
  if (!HasLosslessInput(context, components)) return kCodecFailed;
  // Half the range that remains after the low `al` bits are dropped: 128 for precision 8 and al 0,
  // 64 for al 1. PrepareLossless has made sure that the shift is not negative.
  const int32_t start = 1 << (context.precision - context.scan.al - 1);
  for (uint32_t c = 0; c < components; ++c) {
    const int32_t difference = TakeDifference(reader, *run.tables[c]);
    if (difference == kNoDifference) return kCodecFailed;
    // The first column has no left neighbour, so it is predicted from the sample above whatever
    // the selection, or from `start` in the first row of an interval.
    out[c] = static_cast<Sample>((context.intervalStart ? start : above[c]) + difference);
  }
  // The first row of an interval must not depend on rows before it, so selection 0 applies and
  // `above` is not read.
  const int selection = context.intervalStart ? 0 : context.scan.ss;
  if (!context.intervalStart && (selection < 1 || selection > 7)) return kCodecBadParameter;
  const ColumnDecoder<Sample> decode = SelectColumns<Sample>(context.componentCount, selection);
  // Starting at column 1 gives DecodeColumns the left neighbour it reads at out[-components]. The
  // step uses the `columns` set inside the body, which is smaller for the last run.
  for (uint32_t x = 1; x < context.samplesPerLine; x += run.columns) {
    run.columns = std::min(kLosslessRun, context.samplesPerLine - x);
    if (!HasLosslessInput(context, run.columns * components)) return kCodecFailed;
    const size_t place = size_t{x} * components;
    if (!decode(reader, run, above + place, out + place)) return kCodecFailed;
  }
  return kCodecOk;
}

template <class Sample>
CodecStatus DecodeRows(JpegContext& context, const JpegImageDesc& band, uint32_t rows) {
  const size_t samples = size_t{context.samplesPerLine} * static_cast<size_t>(context.componentCount);
  auto* kept = reinterpret_cast<Sample*>(context.losslessRow.get());
  // The first row of a band is predicted from the row kept by the previous call; later rows look
  // straight at the output row before them, without a copy.
  const Sample* above = kept;
  for (uint32_t y = 0; y < rows; ++y) {
    auto* out = reinterpret_cast<Sample*>(band.Row(y));
    CodecStatus status = DecodeRow(context, above, out);
    if (!Failed(status)) status = FinishLosslessRow(context);
    if (Failed(status)) return status;
    ++context.rowsDelivered;
    above = out;
  }
  // The next call may bring another band, so the last row has to be kept in the context's own
  // buffer.
  if (rows > 0) std::memcpy(kept, above, samples * sizeof(Sample));
  return kCodecOk;
}

}  // namespace

// Counts the need in units of kMostBlockBytes, with 4 bytes for each sample. The added 1 covers
// the remainder of the division.
bool HasLosslessInput(JpegContext& context, uint32_t samples) {
  // A difference takes at most 31 bits.
  return HasInput(context, context.position, static_cast<uint32_t>(samples * 4 / kMostBlockBytes + 1));
}

CodecStatus PrepareLossless(JpegContext& context) {
  // DecodeRow reads the components interleaved, so one scan has to hold them all.
  if (context.scan.count < context.componentCount) return kCodecNotSupported;
  if (context.precision < 2 || context.precision > 16 || context.precision <= context.scan.al) return kCodecCorrupt;
  try {
    if (!context.started) {
      // The row count is put back after the return to the first scan, so rows already counted stay
      // counted.
      const uint32_t rows = context.rowsDelivered;
      if (const CodecStatus status = ReturnToFirstScan(context); Failed(status)) return status;
      context.rowsDelivered = rows;
    }
    // Made and zeroed once, then left alone, because later bands need the row stored in it.
    if (!context.losslessRow) {
      // One row of samples, or one row of MCUs.
      const uint64_t perColumn =
          std::max<uint64_t>(context.blocksPerMcu, static_cast<uint64_t>(context.componentCount));
      context.losslessRow = MakePlaneBuffer<uint16_t>(perColumn * (context.samplesPerLine + 1));
      std::memset(context.losslessRow.get(), 0, perColumn * (context.samplesPerLine + 1) * 2);
    }
  } catch (const CZelException&) {
    return kCodecOutOfMemory;
  }
  return kCodecOk;
}

CodecStatus FinishLosslessRow(JpegContext& context) {
  context.intervalStart = false;
  const uint32_t interval = context.tables.restartInterval;
  if (interval == 0) return kCodecOk;
  // Each column counts as one MCU. With 100 samples per line and an interval of 300, the count
  // matches after the third row.
  context.position.restartCount += context.samplesPerLine;
  if (context.position.restartCount == interval) {
    context.intervalStart = true;
    return JpegProcessRestartMarker(&context);
  }
  // Intervals that end inside a row are not allowed; their markers would be taken for samples.
  if (interval % context.samplesPerLine == 0) return kCodecOk;
  const uint64_t place = context.position.reader.Position(context.data.data()) / 8;
  // An interval of 150 with lines of 100 ends inside a row. The search covers markers before the
  // reader's byte position and relies on their ascending order to stop early.
  for (const EntropyData::Marker& marker : context.data.markers()) {
    if (marker.clean >= place) break;
    if (marker.IsRestart()) return kCodecCorrupt;
  }
  return kCodecOk;
}

CodecStatus JpegProcessRestartMarker(JpegContext* context) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (!context->started) return kCodecWrongState;
  for (;;) {
    BitReader& reader = context->position.reader;
    // Rounds up to a whole byte, as padding bits may precede a marker: bit 17 gives byte 3.
    const uint64_t place = (reader.Position(context->data.data()) + 7) / 8;
    context->data.Extend(place + 20);
    const EntropyData::Marker* marker = context->data.MarkerAt(place);
    if (marker && marker->code == 0xFFD9) context->ended = true;
    if (!marker || !marker->IsRestart()) return kCodecOk;
    // Continues on the byte behind the marker. The loop then looks again, so restart markers that
    // directly follow one another are all passed.
    reader = BitReader::At(context->data.data(), (marker->clean + marker->length) * 8);
    context->position.restartCount = 0;
  }
}

// `component` counts in the order of the scan, not of the frame. `value` is written only on
// success.
CodecStatus JpegDecodeDifference(JpegContext* context, int32_t& value, uint32_t component) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (component >= static_cast<uint32_t>(context->scan.count) || !context->scan.components[component].dc) {
    return kCodecCorrupt;
  }
  if (!context->started) {
    if (const CodecStatus status = ReturnToFirstScan(*context); Failed(status)) return status;
  }
  if (!HasLosslessInput(*context, 1)) return kCodecFailed;
  const int32_t difference = TakeDifference(context->position.reader, *context->scan.components[component].dc);
  if (difference == kNoDifference) return kCodecFailed;
  value = difference;
  return kCodecOk;
}

CodecStatus JpegDecodeLosslessFrame(JpegContext* context, const JpegImageDesc& band, int32_t rows) {
  if (!IsValid(context) || !band.data) return kCodecBadHandle;
  if (context->frameMarker != 0xFFC3) return kCodecNotSupported;
  auto count = static_cast<uint32_t>(std::max(rows, 0));
  // A height of 0 sets no limit here, and the caller's `rows` alone decides. Otherwise the band is
  // cut to the rows still due.
  if (context->lines != 0) {
    if (context->rowsDelivered >= context->lines) return kCodecFailed;
    count = std::min(count, context->lines - context->rowsDelivered);
  }
  if (const CodecStatus status = PrepareLossless(*context); Failed(status)) return status;
  // The lowest bit of address or stride is enough to tell: 16-bit samples need both to be even, or
  // some rows would be misaligned.
  const bool odd = (reinterpret_cast<uintptr_t>(band.data) | band.stride) % 2;
  if (context->precision > 8 && odd) return kCodecBadParameter;
  return context->precision <= 8 ? DecodeRows<uint8_t>(*context, band, count)
                                 : DecodeRows<uint16_t>(*context, band, count);
}

}  // namespace zel::codec
