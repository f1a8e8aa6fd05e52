// Rows of DCT frames in bands of any height. What is left of an MCU row waits for the next call.
#include <algorithm>
#include <new>

#include "base/error.h"
#include "codec/jpeg_decoder/coefficient_store.h"
#include "codec/jpeg_decoder/context.h"
#include "codec/jpeg_decoder/mcu_row.h"

namespace zel::codec {
namespace {

// The serial road: all rules for damaged data.
class SerialInput final : public ScanInput {
 public:
  // The interval is copied out of the tables, so the copy goes stale when a restart brings new
  // tables; AtRestart takes it over again.
  explicit SerialInput(JpegContext& context) : context_(context) {
    data = &context.data;
    restartInterval = context.tables.restartInterval;
  }
  bool HasInput(ScanPosition& position) override { return codec::HasInput(context_, position, context_.blocksPerMcu); }
  bool AtRestart(ScanPosition& position) override {
    JpegProcessRestart(context_, position);
    restartInterval = context_.tables.restartInterval;
    return !context_.ended;
  }

 private:
  JpegContext& context_;
};

// Fills the row decoder with the next MCU row, from the coefficient store if there is one, else
// straight from the entropy-coded data. Call it only when no rows wait: it sets rowsWaiting to a
// full MCU row, and anything still waiting would be lost.
CodecStatus DecodeMcuRow(JpegContext& context) {
  McuRowDecoder& rows = *context.rowDecoder;
  if (context.store) {
    if (context.nextMcuRow >= context.store->mcuRows()) return kCodecEndOfData;
    TransformStoredRow(rows, context, context.nextMcuRow);
  } else {
    if (context.ended) return kCodecEndOfData;
    SerialInput input(context);
    // With mcuRows at 0 no row counts as the last, and decoding goes on until the data end. After
    // a known last row `ended` is set, so a further call answers kCodecEndOfData.
    const bool last = context.mcuRows != 0 && context.nextMcuRow + 1 == context.mcuRows;
    const CodecStatus status = rows.Decode(input, context.position, !last);
    if (Failed(status)) return status;
    if (last) context.ended = true;
  }
  ++context.nextMcuRow;
  context.rowsWaiting = rows.height();
  return kCodecOk;
}

template <class Work>
CodecStatus WithMemory(Work&& work) {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return kCodecOutOfMemory;
  } catch (const CZelException&) {
    return kCodecOutOfMemory;  // what plane buffers throw
  }
}

}  // namespace

// Scale 3 is full size and each step below halves it, rounding down but not to nothing: at scale 0
// a side of 1001 gives 125, and a side of 5 gives 1 instead of 0.
uint32_t ScaledSide(uint32_t side, int32_t scale) { return std::max(1u, side >> (3 - scale)); }

CodecStatus CheckDecodable(const JpegContext& context, const RowTarget& target) {
  if (!target.planes[0]) return kCodecBadHandle;
  const auto count = static_cast<uint32_t>(context.componentCount);
  // A frame may have fewer components than the target, except for raw output, which needs the same
  // number.
  if (count > target.components || (context.rawOutput && count != target.components)) return kCodecNotSupported;
  if (target.planar && count != 3) return kCodecNotSupported;
  if (context.precision != 8) return kCodecNotSupported;
  for (uint32_t i = 0; i < count; ++i) {
    const FrameComponent& component = context.components[i];
    // Components can only be enlarged by whole factors: hMax 2 with h 1 passes, hMax 3 with h 2 is
    // refused.
    if (context.hMax % component.h || context.vMax % component.v) return kCodecNotSupported;
  }
  return kCodecOk;
}

CodecStatus PrepareRows(JpegContext& context, const RowTarget& target, int32_t scale) {
  if (const CodecStatus status = CheckDecodable(context, target); Failed(status)) return status;
  return WithMemory([&] {
    const bool readsScans = context.NeedsStore() && !context.scansRead;  // from the first one on, whatever was skipped
    // Going back also clears rowsWaiting, so no rows of the old scale are left over when the row
    // decoder is replaced below.
    if (!context.started || readsScans || (context.scale >= 0 && context.scale != scale)) {
      if (const CodecStatus status = ReturnToFirstScan(context); Failed(status)) return status;
    }
    if (!context.rowDecoder || context.scale != scale) {
      context.rowDecoder = std::make_unique<McuRowDecoder>(context, scale);
    }
    context.scale = scale;
    if (!readsScans) return kCodecOk;
    if (context.lines == 0) return kCodecNotSupported;  // the store needs the size first
    // A file takes at least a bit for each block; half of that is asked for.
    if (context.source.size() < uint64_t{context.samplesPerLine} * context.lines / 1024) return kCodecEndOfData;
    // The size test must come before this allocation: 8192 x 8192 samples need at least 65536
    // source bytes, so a tiny file that states a huge size gets no store.
    context.store = std::make_unique<CoefficientStore>(context);
    // Set after the store exists but before the scans are read. If the allocation throws, the next
    // call starts over; if reading fails, this function does not read the scans a second time.
    context.scansRead = true;
    return ReadAllScans(context);
  });
}

CodecStatus DeliverRows(JpegContext& context, const RowTarget& target, uint32_t rows, int32_t scale) {
  if (const CodecStatus status = PrepareRows(context, target, scale); Failed(status)) return status;
  if (context.lines != 0) {
    const uint32_t height = ScaledSide(context.lines, scale);
    if (context.rowsDelivered >= height) return context.IsSequential() ? kCodecEndOfData : kCodecFailed;
    // With a height of 100 and 96 rows delivered, a request for 16 becomes 4. While `lines` is 0
    // there is no such limit.
    rows = std::min(rows, height - context.rowsDelivered);
  }
  // Counted before decoding, so the rows of a call that fails midway count as delivered too.
  context.rowsDelivered += rows;
  for (uint32_t y = 0; y < rows;) {
    if (context.rowsWaiting == 0) {
      if (const CodecStatus status = DecodeMcuRow(context); Failed(status)) return status;
    }
    // An MCU row of 16 asked for 10 rows writes 0 to 9 and keeps 6 waiting. The next call goes on
    // at 16 - 6 = 10 and decodes again only when those 6 are used up.
    const uint32_t height = context.rowDecoder->height(), count = std::min(rows - y, context.rowsWaiting);
    context.rowDecoder->Write(target.From(y), height - context.rowsWaiting, count);
    context.rowsWaiting -= count;
    y += count;
  }
  return kCodecOk;
}

// A component has v rows of blocks in each MCU row: with v = 2, MCU row 3 takes block rows 6 and 7
// of its grid.
void TransformStoredRow(McuRowDecoder& rows, const JpegContext& context, uint32_t mcuRow) {
  for (int i = 0; i < context.componentCount; ++i) {
    const uint32_t v = context.components[static_cast<size_t>(i)].v;
    for (uint32_t k = 0; k < v; ++k) rows.Transform(i, k, context.store->grid(i).Block(0, uint64_t{mcuRow} * v + k));
  }
}

uint64_t JpegGetSourceBytes(const JpegContext& context) { return context.source.size(); }

CodecStatus JpegGetScaledSize(const JpegContext* context, int32_t scale, JpegSize& size) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (scale < 0 || scale > 3) return kCodecBadParameter;
  if (!context->IsSequential()) return kCodecNotSupported;
  if (context->lines == 0) return kCodecCorrupt;  // still unknown
  size = {ScaledSide(context->samplesPerLine, scale), ScaledSide(context->lines, scale)};
  return kCodecOk;
}

// Stores no scale, since the one that counts comes with JpegDecodeRegion. A change merely clears
// `started`, which makes PrepareRows return to the first scan.
CodecStatus JpegSetScale(JpegContext* context, int32_t scale) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (scale < 0 || scale >= 3) return kCodecBadParameter;
  if (context->scale == scale) return kCodecOk;
  if (context->precision != 8) return kCodecCorrupt;
  if (context->scale >= 0) context->started = false;  // the next rows begin at the top
  return kCodecOk;
}

CodecStatus JpegDecodeRows(JpegContext* context, const JpegImageDesc& band, uint32_t rows) {
  return JpegDecodeRegion(context, band, rows, 3);
}

CodecStatus JpegDecodeRegion(JpegContext* context, const JpegImageDesc& band, uint32_t rows, int32_t scale) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (scale < 0 || scale > 3) return kCodecBadParameter;
  if (!context->IsSequential()) return kCodecNotSupported;
  if (scale < 3 && context->precision != 8) return kCodecCorrupt;
  return DeliverRows(*context, RowTarget::Of(band), rows, scale);
}

CodecStatus JpegDecodeProgressiveRows(JpegContext* context, const JpegImageDesc& band, uint32_t rows) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (context->frameMarker != 0xFFC2) return kCodecNotSupported;
  return DeliverRows(*context, RowTarget::Of(band), rows, 3);
}

// Shrinks further by decoding at an eighth and keeping the upper left pixel of every square of
// 2^halvings pixels. With halvings 2, an eighth of 100 x 60 becomes 25 x 15.
CodecStatus JpegDecodeBeyondEighth(JpegContext* context, const JpegImageDesc& band, uint32_t rows, uint32_t halvings) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (halvings > 15) return kCodecBadParameter;
  JpegSize eighth;
  if (const CodecStatus status = JpegGetScaledSize(context, 0, eighth); Failed(status)) return status;
  if (const CodecStatus status = CheckDecodable(*context, RowTarget::Of(band)); Failed(status)) return status;
  if (context->halvings != halvings || context->scale != 0) context->started = false;
  context->halvings = halvings;
  const uint32_t step = 1u << halvings, height = eighth.height >> halvings;
  // rowsDelivered counts rows of the eighth-size picture, so it is shifted down to rows of the
  // result: 12 delivered with halvings 2 means 3 are done.
  const uint32_t done = context->started ? context->rowsDelivered >> halvings : 0;
  if (done >= height) return kCodecBadParameter;
  const uint32_t pixel = band.components, width = std::min(band.width, eighth.width >> halvings);
  return WithMemory([&] {
    JpegImageDesc strip;
    const auto memory = MakePlaneBuffer<uint8_t>(JpegImageBytes(eighth.width, step, pixel, 8));
    strip.data = memory.get();
    strip.byteSize = JpegImageBytes(eighth.width, step, pixel, 8);
    CodecStatus status = JpegImageDescSetup(strip, eighth.width, step, pixel, 8);
    for (uint32_t y = 0; y < std::min(rows, height - done) && !Failed(status); ++y) {
      status = JpegDecodeRegion(context, strip, step, 0);
      uint8_t* out = band.Row(y);
      for (uint32_t x = 0; x < width; ++x) out = std::copy_n(strip.data + uint64_t{x} * step * pixel, pixel, out);
    }
    return status;
  });
}

}  // namespace zel::codec
