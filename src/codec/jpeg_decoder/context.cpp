// Making and asking a decoder.
#include "codec/jpeg_decoder/context.h"

#include <algorithm>
#include <new>

#include "codec/features.h"
#include "codec/jpeg_decoder/coefficient_store.h"
#include "codec/jpeg_decoder/mcu_row.h"

namespace zel::codec {
namespace {

// Reads the headers of an opened source; nothing half-built ever leaves.
CodecStatus FinishCreation(std::unique_ptr<JpegContext> context, bool needsEnd, JpegDecoder& out) {
  // Both creating functions end here. `out` is filled only once the start marker FF D8, the end
  // marker if it is wanted, and the headers have all passed; on an earlier return the unique_ptr
  // frees the context.
  SourceBytes& source = context->source;
  if (source.Load(2) < 2 || source.data()[0] != 0xFF || source.data()[1] != 0xD8) return kCodecCorrupt;
  if (needsEnd && !source.HasEndMarker()) return kCodecCorrupt;
  if (const CodecStatus status = JpegReadHeaders(*context); Failed(status)) return status;
  out.reset(context.release());
  return kCodecOk;
}

// Runs the body of a creating function and turns a failed allocation into a status. Other
// exceptions pass through. What the body had built by then is freed as its locals unwind.
template <class Create>
CodecStatus Creating(Create&& create) {
  try {
    return create();
  } catch (const std::bad_alloc&) {
    return kCodecOutOfMemory;
  }
}

}  // namespace

// Constructor and destructor stand here because context.h only declares McuRowDecoder and
// CoefficientStore, and the unique_ptr members need the complete types to delete them.
JpegContext::JpegContext() = default;
JpegContext::~JpegContext() { magic = size = 0; }

void JpegContextDeleter::operator()(JpegContext* context) const { delete context; }

CodecStatus JpegDecoderCreateFromMemory(const void* data, int64_t length, uint32_t options, JpegDecoder& out) {
  // Emptied before the checks, so that a failed call leaves no earlier decoder in `out`.
  out.reset();
  if (!data) return kCodecBadHandle;
  if (length < 1 || length > UINT32_MAX) return kCodecBadParameter;
  return Creating([&] {
    auto context = std::make_unique<JpegContext>();
    context->source.SetMemory(data, static_cast<uint64_t>(length));
    context->replaceableInput = options & kJpegReplaceableInput;
    // Either option drops the demand for an end marker. With replaceable input the first buffer
    // may hold just the beginning of the picture, and JpegSetMemoryInput brings the rest.
    return FinishCreation(std::move(context), !(options & (kJpegReplaceableInput | kJpegSkipEndSearch)), out);
  });
}

CodecStatus JpegDecoderCreateFromFile(const std::u16string& path, int64_t offset, int64_t length, uint32_t options,
                                      JpegDecoder& out) {
  out.reset();
  if (path.empty()) return kCodecBadHandle;
  // A length of 0 passes here, unlike in the memory variant, and goes to OpenFile as it is.
  // `replaceableInput` stays false for files, so JpegSetMemoryInput later answers kCodecNothing.
  if (offset < 0 || length < 0) return kCodecBadParameter;
  return Creating([&] {
    auto context = std::make_unique<JpegContext>();
    const CodecStatus status =
        context->source.OpenFile(path, static_cast<uint64_t>(offset), static_cast<uint64_t>(length));
    if (Failed(status)) return status;
    return FinishCreation(std::move(context), !(options & kJpegSkipEndSearch), out);
  });
}

CodecStatus JpegGetPrecision(const JpegContext* context, uint32_t& bits) {
  if (!IsValid(context)) return kCodecBadHandle;
  bits = context->precision;
  return kCodecOk;
}

CodecStatus JpegGetComponentCount(const JpegContext* context, uint32_t& count) {
  if (!IsValid(context)) return kCodecBadHandle;
  count = static_cast<uint32_t>(context->componentCount);
  return kCodecOk;
}

CodecStatus JpegGetImageSize(const JpegContext* context, JpegSize& size) {
  if (!IsValid(context)) return kCodecBadHandle;
  size = {context->samplesPerLine, context->lines};
  return kCodecOk;
}

CodecStatus JpegGetProcessType(const JpegContext* context, uint32_t& type) {
  if (!IsValid(context)) return kCodecBadHandle;
  // Each step of the frame marker above 0xFFC0 moves the bit one place down: 0xFFC0 gives
  // kJpegBaseline itself, 0xFFC2 gives it shifted right by two.
  type = kJpegBaseline >> (context->frameMarker - 0xFFC0);
  return kCodecOk;
}

CodecStatus JpegGetRestartInterval(const JpegContext* context, uint32_t& mcus) {
  if (!IsValid(context)) return kCodecBadHandle;
  mcus = context->tables.restartInterval;
  return kCodecOk;
}

CodecStatus JpegGetMcuSize(const JpegContext* context, JpegSize& size) {
  if (!IsValid(context)) return kCodecBadHandle;
  size = {8 * context->hMax, 8 * context->vMax};
  return kCodecOk;
}

CodecStatus JpegGetSamplingFactors(const JpegContext* context, uint32_t& packed) {
  if (!IsValid(context)) return kCodecBadHandle;
  packed = 0;
  for (int i = 0; i < context->componentCount; ++i) {
    const FrameComponent& component = context->components[static_cast<size_t>(i)];
    // One byte for each component, h in the upper four bits and v in the lower, with the first
    // component in the highest byte used. Factors 2x2, 1x1 and 1x1 give 0x221111.
    packed = packed << 8 | static_cast<uint32_t>(component.h) << 4 | component.v;
  }
  return kCodecOk;
}

CodecStatus JpegGetComponentIds(const JpegContext* context, std::array<uint32_t, 4>& ids) {
  if (!IsValid(context)) return kCodecBadHandle;
  // Entries beyond the component count stay 0.
  ids = {};
  for (int i = 0; i < context->componentCount; ++i)
    ids[static_cast<size_t>(i)] = context->components[static_cast<size_t>(i)].id;
  return kCodecOk;
}

CodecStatus JpegGetQuantTable(const JpegContext* context, uint32_t component, std::array<uint32_t, 64>& steps) {
  if (!IsValid(context)) return kCodecBadHandle;
  // An index that no picture can have is kCodecFailed; one that this picture lacks is
  // kCodecCorrupt, as is a frame without DCT.
  if (component >= 4) return kCodecFailed;
  if (!context->IsDct() || component >= static_cast<uint32_t>(context->componentCount)) return kCodecCorrupt;
  // These are the steps now in force, in zigzag order. A later scan header may have replaced those
  // that the first scan used.
  const auto& table = context->tables.quant[context->components[component].quantTable];
  std::copy(table.begin(), table.end(), steps.begin());
  return kCodecOk;
}

CodecStatus JpegGetLastQuantSteps(const JpegContext* context, uint32_t& luma, uint32_t& chroma) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (!context->IsDct()) return kCodecCorrupt;
  const auto& c = context->components;
  // Only components numbered 1, 2 and 3 in this order count as luma and chroma. Otherwise both
  // outputs stay as they were.
  if (context->componentCount < 3 || c[0].id != 1 || c[1].id != 2 || c[2].id != 3) return kCodecNothing;
  // The tables are in zigzag order, so index 63 is the step of the highest frequency in both
  // directions. The second component alone stands for chroma.
  luma = context->tables.quant[c[0].quantTable][63];
  chroma = context->tables.quant[c[1].quantTable][63];
  return kCodecOk;
}

CodecStatus JpegGetPointTransform(const JpegContext* context, uint32_t& shift) {
  if (!IsValid(context)) return kCodecBadHandle;
  shift = context->scan.al;
  return kCodecOk;
}

uint32_t JpegGetCpuFeatures() { return JpegFeatureWord(); }

CodecStatus JpegGetCpuMask(const JpegContext* context, uint32_t& mask) {
  if (!IsValid(context)) return kCodecBadHandle;
  mask = context->cpuMask;
  return kCodecOk;
}

CodecStatus JpegSetCpuMask(JpegContext* context, uint32_t mask) {
  if (!IsValid(context)) return kCodecBadHandle;
  // The mask can only take features away: a bit survives only if JpegFeatureWord reports it too.
  context->cpuMask = JpegFeatureWord() & mask;
  // A row decoder that exists already has to choose its transform again; one made later finds the
  // new mask in the context.
  if (context->rowDecoder) context->rowDecoder->SelectTransform();
  return kCodecOk;
}

CodecStatus JpegSetRawComponentOutput(JpegContext* context) {
  if (!IsValid(context)) return kCodecBadHandle;
  context->rawOutput = true;
  return kCodecOk;
}

CodecStatus JpegSetMemoryInput(JpegContext* context, const void* data, int64_t length) {
  if (!IsValid(context) || !data) return kCodecBadHandle;
  if (!context->replaceableInput) return kCodecNothing;
  if (length < 1 || length > UINT32_MAX) return kCodecBadParameter;
  // The new buffer must start with entropy-coded bytes, not with headers: tables, frame and scan
  // header stay those read at creation. The source has to be exchanged before StartScanData, which
  // begins at offset 0 of it.
  context->source.SetMemory(data, static_cast<uint64_t>(length));
  context->scanData = 0;
  context->intervalStart = true;
  return StartScanData(*context, 0);
}

CodecStatus JpegGetRowsDelivered(const JpegContext* context, uint32_t& rows) {
  if (!IsValid(context)) return kCodecBadHandle;
  rows = context->rowsDelivered;
  return kCodecOk;
}

CodecStatus JpegSetRowsDelivered(JpegContext* context, uint32_t rows) {
  if (!IsValid(context)) return kCodecBadHandle;
  context->rowsDelivered = rows;
  return kCodecOk;
}

CodecStatus JpegGetRestartCounter(const JpegContext* context, uint32_t& mcus) {
  if (!IsValid(context)) return kCodecBadHandle;
  mcus = context->position.restartCount;
  return kCodecOk;
}

CodecStatus JpegSetRestartCounter(JpegContext* context, uint32_t mcus) {
  if (!IsValid(context)) return kCodecBadHandle;
  // Sets the count alone; the bit reader and the DC predictors do not move.
  context->position.restartCount = mcus;
  return kCodecOk;
}

CodecStatus JpegGetIntervalStart(const JpegContext* context, bool& start) {
  if (!IsValid(context)) return kCodecBadHandle;
  start = context->intervalStart;
  return kCodecOk;
}

CodecStatus JpegSetIntervalStart(JpegContext* context, bool start) {
  if (!IsValid(context)) return kCodecBadHandle;
  // JpegSetMemoryInput sets this flag to true. A caller whose next lossless row continues from the
  // last one must therefore clear it after that call, not before.
  context->intervalStart = start;
  return kCodecOk;
}

CodecStatus JpegFindNextMarker(JpegContext* context, JpegMarkerSearch mode, uint32_t& marker, uint32_t& length) {
  if (!IsValid(context)) return kCodecBadHandle;
  // A fresh cursor stands at byte 2, just behind the start marker. Other modes go on behind the
  // segment found last.
  if (mode == JpegMarkerSearch::FromStart) context->query = {};
  return FindMarker(context->source, context->query, marker, length);
}

CodecStatus JpegReadSegmentData(JpegContext* context, void* buffer, uint32_t size, uint32_t& count) {
  count = 0;
  if (!IsValid(context) || !buffer) return kCodecBadHandle;
  SegmentCursor& query = context->query;
  // The segment's length comes from the file and may reach beyond its end, so the readable part is
  // limited to what Load could supply.
  const uint64_t end = std::min(query.segmentEnd, context->source.Load(query.segmentEnd));
  if (size == 0 || query.position >= end) return kCodecBadParameter;
  // Each call goes on where the last one stopped. A segment with 10 bytes of data and a `size` of
  // 4 gives 4, 4 and 2 bytes, then kCodecBadParameter.
  count = static_cast<uint32_t>(std::min<uint64_t>(size, end - query.position));
  std::copy_n(context->source.data() + query.position, count, static_cast<uint8_t*>(buffer));
  query.position += count;
  return kCodecOk;
}

CodecStatus JpegReadLineCount(JpegContext* context) {
  if (!IsValid(context)) return kCodecBadHandle;
  SegmentCursor& query = context->query;
  // The cursor must stand at a line count segment whose two data bytes are unread, so
  // JpegFindNextMarker comes first and JpegReadSegmentData must not have taken any. The marker
  // code itself is not checked here.
  if (query.segmentEnd - query.position != 2) return kCodecBadSegmentLength;
  if (context->lines != 0) return kCodecSecondLineCount;
  if (context->source.Load(query.segmentEnd) < query.segmentEnd) return kCodecEndOfData;
  const uint8_t* bytes = context->source.data() + query.position;
  // The high byte comes first: 0x04 0x38 is 1080 lines.
  context->lines = static_cast<uint32_t>(bytes[0] << 8 | bytes[1]);
  // Rounded up to whole MCU rows: 1080 lines with vMax 2 give (1080 + 15) / 16 = 68. A count of 0
  // gives 0 rows, which still means pending.
  context->mcuRows = (context->lines + 8 * context->vMax - 1) / (8 * context->vMax);
  query.position = query.segmentEnd;
  return kCodecOk;
}

CodecStatus JpegIsAtEnd(JpegContext* context, bool& end) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (context->frameMarker != 0xFFC2) return kCodecNotSupported;
  end = context->ended;
  // Before decoding has started there is no position to look at, so the answer is false with
  // kCodecOk.
  if (end || !context->started) return kCodecOk;
  // The reader counts in bits, and a marker begins on a whole byte, so padding bits are skipped:
  // bit 17 gives byte 3.
  const uint64_t place = (context->position.reader.Position(context->data.data()) + 7) / 8;
  // Data is made ready a little beyond the place first, so that a marker standing there is known
  // to MarkerAt.
  context->data.Extend(place + 20);
  const EntropyData::Marker* marker = context->data.MarkerAt(place);
  end = marker && marker->code == 0xFFD9;
  return kCodecOk;
}

CodecStatus JpegGetCoefficientCount(const JpegContext* context, uint32_t rows, uint64_t& count) {
  if (!IsValid(context)) return kCodecBadHandle;
  const uint64_t mcuHeight = uint64_t{8} * context->vMax;
  // The division comes first and yields whole MCU rows. With vMax 2, 10 MCUs per row and 6 blocks
  // each, 20 rows need 2 * 10 * 6 * 64 = 7680 values. The 64-bit `mcuHeight` keeps the whole
  // product in 64 bits.
  count = (rows + mcuHeight - 1) / mcuHeight * context->mcusPerRow * context->blocksPerMcu * 64;
  return kCodecOk;
}

}  // namespace zel::codec
