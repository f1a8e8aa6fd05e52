/*
 * Creates an encoder over a file or memory, takes its settings and ends its stream. Creation opens
 * the output, fills in the defaults and puts SOI into the buffer. The settings change only the
 * shared context and leave it as it was when they refuse a value; the header code reads them
 * later. Closing adds the line count if no height was set, pads the last byte, writes EOI and
 * flushes, and the context goes with the handle that the caller gave up.
 */
#include "codec/jpeg_encoder/encoder.h"

#include <algorithm>

#include "codec/features.h"
#include "codec/jpeg_encoder/encoder_context.h"
#include "codec/zigzag.h"

namespace zel::codec {
namespace {

constexpr uint16_t kStartOfImage = 0xFFD8, kEndOfImage = 0xFFD9;

CodecStatus Create(std::u16string path, JpegEncoder& out) {
  // Owned from the start, so that an early return frees it and leaves `out` alone.
  JpegEncoder encoder(new JpegEncoderContext);
  encoder->output.io.path = std::move(path);
  if (const CodecStatus status = CodecIoOpenWrite(encoder->output.io); Failed(status)) return status;
  encoder->features = JpegFeatureWord();
  for (uint32_t i = 0; i < 4; ++i) {
    // The first component takes table slot 0 and the other three slot 1, for quantisation, DC and
    // AC alike.
    const uint8_t table = i > 0;
    encoder->component[i] = {static_cast<uint8_t>(i < 3 ? i + 1 : 0), 1, 1, table, table, table};
  }
  SetDefaultQuantTables(*encoder);
  if (const CodecStatus status = JpegFlushBitsAndMarker(encoder->output, kStartOfImage); Failed(status)) return status;
  out = std::move(encoder);
  return kCodecOk;
}

CodecStatus Finish(JpegEncoderContext& encoder) {
  if (encoder.output.failed) return kCodecFailed;
  // A preset height without written headers passes, so a stream with nothing but the caller's
  // segments can be closed.
  if (encoder.lines < encoder.height && encoder.headers_written) return kCodecFailed;  // rows are missing
  if (encoder.height == 0) {
    if (const CodecStatus status = JpegEncoderWriteDnl(encoder); Failed(status)) return status;
  }
  if (const CodecStatus status = JpegFlushBitsAndMarker(encoder.output, kEndOfImage); Failed(status)) return status;
  return JpegFlushOutput(encoder.output);
}

CodecStatus SetSlot(JpegEncoderContext* encoder, uint32_t component, uint32_t slot, uint8_t EncoderComponent::*field) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (component > 3 || slot > 1) return kCodecBadParameter;
  encoder->component[component].*field = static_cast<uint8_t>(slot);
  return kCodecOk;
}

}  // namespace

void JpegEncoderDeleter::operator()(JpegEncoderContext* encoder) const {
  encoder->magic = 0;
  delete encoder;
}

CodecStatus JpegEncoderCreateFile(const std::u16string& path, JpegEncoder& out) {
  // The memory variant hands Create an empty path, so an empty one from a file caller must not get
  // through.
  return path.empty() ? kCodecBadHandle : Create(path, out);
}
CodecStatus JpegEncoderCreateMemory(JpegEncoder& out) { return Create({}, out); }

CodecStatus JpegEncoderSetImageSize(JpegEncoderContext* encoder, uint32_t width, uint32_t height) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  // An unknown height is told by leaving this call out, since 0 is refused.
  if (width == 0 || height == 0) return kCodecBadParameter;
  encoder->width = width;
  encoder->height = height;
  return kCodecOk;
}

CodecStatus JpegEncoderSetComponentCount(JpegEncoderContext* encoder, uint32_t count) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (count < 1 || count > 4) return kCodecBadParameter;
  encoder->components = count;
  return kCodecOk;
}

CodecStatus JpegEncoderSetSampling(JpegEncoderContext* encoder, uint32_t packed) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  uint32_t blocks = 0, h_max = 1, v_max = 1;
  for (int shift = 0; shift < 32; shift += 8) {
    const uint32_t h = packed >> (shift + 4) & 15, v = packed >> shift & 15;
    if (h > 4 || v > 4) return kCodecBadParameter;  // no decoder takes more
    // The default 0x221111 gives 4 + 1 + 1 = 6 blocks. A zero byte is an unused component and adds
    // none.
    blocks += h * v;
    h_max = std::max(h_max, h);
    v_max = std::max(v_max, v);
  }
  if (blocks > kMaxMcuBlocks) return kCodecBadParameter;
  for (int shift = 0; shift < 32; shift += 8) {
    const uint32_t h = packed >> (shift + 4) & 15, v = packed >> shift & 15;
    // Needs the final maxima, hence the second pass. Horizontal factors 3 and 2 together are
    // refused, as 3 % 2 is 1.
    if ((h > 0 && h_max % h != 0) || (v > 0 && v_max % v != 0)) return kCodecBadParameter;
  }
  encoder->sampling = packed;
  return kCodecOk;
}

CodecStatus JpegEncoderSetQuality(JpegEncoderContext* encoder, uint32_t quality) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (quality < 1 || quality > 100) return kCodecBadParameter;
  encoder->quality = quality;
  return kCodecOk;
}

CodecStatus JpegEncoderSetQuantTableValues(JpegEncoderContext* encoder, uint32_t slot,
                                           const std::array<int16_t, 64>& steps) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (slot > 1) return kCodecBadParameter;
  // All values are looked at before one is stored, so a bad one leaves the old table whole.
  for (const int16_t step : steps) {
    if (step < 1 || step > 255) return kCodecBadParameter;
  }
  // From row-major to zigzag order: entry 2 comes from steps[8], the first value of the second
  // row.
  for (uint32_t k = 0; k < 64; ++k) encoder->quant[slot][k] = static_cast<uint8_t>(steps[kZigzag[k]]);
  return kCodecOk;
}

CodecStatus JpegEncoderSetQuantTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot) {
  return SetSlot(encoder, component, slot, &EncoderComponent::quant);
}
CodecStatus JpegEncoderSetDcTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot) {
  return SetSlot(encoder, component, slot, &EncoderComponent::dc);
}
CodecStatus JpegEncoderSetAcTable(JpegEncoderContext* encoder, uint32_t component, uint32_t slot) {
  return SetSlot(encoder, component, slot, &EncoderComponent::ac);
}

CodecStatus JpegEncoderSetRestartInterval(JpegEncoderContext* encoder, uint16_t mcus) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  encoder->restart_interval = mcus;
  return kCodecOk;
}

CodecStatus JpegEncoderSetRgbMode(JpegEncoderContext* encoder) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  encoder->rgb = true;
  return kCodecOk;
}

CodecStatus JpegEncoderSetComponentIdStyle(JpegEncoderContext* encoder, uint32_t style) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (style > 1) return kCodecBadParameter;
  // Counts only for three components in RGB mode; elsewhere the identifiers are numbers anyway.
  encoder->numeric_ids = style == 0;
  return kCodecOk;
}

CodecStatus JpegEncoderSetSmoothDownsampling(JpegEncoderContext* encoder, uint32_t mode) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (mode > 1) return kCodecBadParameter;
  encoder->averaging = mode == 1;
  return kCodecOk;
}

CodecStatus JpegEncoderGetSmoothDownsampling(JpegEncoderContext* encoder, uint32_t* mode) {
  if (!IsEncoder(encoder) || !mode) return kCodecBadHandle;
  *mode = encoder->averaging;
  return kCodecOk;
}

CodecStatus JpegEncoderSetCpuFeatures(JpegEncoderContext* encoder, uint32_t mask) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  // The mask is laid over the machine's own word and not over the last result, so a wider mask
  // later brings features back.
  encoder->features = JpegFeatureWord() & mask;
  return kCodecOk;
}

CodecStatus JpegEncoderClose(JpegEncoder encoder) {
  if (!IsEncoder(encoder.get())) return kCodecBadHandle;
  // The io is closed even after a failed finish, and the first failure is the one told.
  const CodecStatus finished = Finish(*encoder);
  const CodecStatus closed = CodecIoClose(encoder->output.io);  // a failed close is a failed write
  return Failed(finished) ? finished : closed;
}

CodecStatus JpegEncoderCloseGetBuffer(JpegEncoder encoder, std::vector<uint8_t>& stream) {
  if (!IsEncoder(encoder.get())) return kCodecBadHandle;
  if (!encoder->output.io.IsMemory()) return kCodecWrongState;
  if (const CodecStatus status = Finish(*encoder); Failed(status)) return status;
  // Taken only after Finish, which flushes what was still in the output buffer.
  stream = std::move(encoder->output.io.written);
  return kCodecOk;
}

}  // namespace zel::codec
