// Marker segments and tables of the encoded stream.
#include <algorithm>

#include "codec/jpeg_encoder/encoder_context.h"
#include "codec/jpeg_encoder/standard_tables.h"
#include "codec/zigzag.h"

namespace zel::codec {
namespace {

// Only the low 16 bits go in, high byte first, as JPEG stores its numbers.
void PutBig16(std::vector<uint8_t>& bytes, uint32_t value) {
  bytes.push_back(static_cast<uint8_t>(value >> 8));
  bytes.push_back(static_cast<uint8_t>(value));
}

// Works on the stored tables in place, so it may run only once for an encoder; a second run would
// scale the scaled steps.
void ScaleQuantTables(JpegEncoderContext& encoder) {
  const uint32_t quality = std::clamp(encoder.quality, 1U, 100U);
  // Quality 50 gives 100 and keeps the tables as they are. Quality 90 gives 20, so a step of 16
  // becomes (320 + 50) / 100 = 3. At 100 the scale is 0 and the clamp makes every step 1.
  const uint32_t scale = quality < 50 ? 5000 / quality : 200 - 2 * quality;
  for (uint32_t slot = 0; slot < 2; ++slot) {
    std::array<uint8_t, 64> natural;
    for (uint32_t k = 0; k < 64; ++k) {
      uint8_t& step = encoder.quant[slot][k];
      step = static_cast<uint8_t>(std::clamp((step * scale + 50) / 100, 1U, 255U));
      // The steps for the transform are built from row-major order, while `quant` stays in the
      // order in which DQT stores it.
      natural[kZigzag[k]] = step;
    }
    encoder.steps[slot] = QuantSteps::From(natural);
  }
}

CodecStatus PrepareHuffman(JpegEncoderContext& encoder) {
  std::array<std::array<HuffmanCode, 256>, 2> dc, ac;
  for (uint32_t slot = 0; slot < 2; ++slot) {
    if (!BuildHuffmanCodes(kStandardDc[slot], dc[slot]) || !BuildHuffmanCodes(kStandardAc[slot], ac[slot])) {
      return kCodecCorrupt;
    }
  }
  for (uint32_t i = 0; i < 2; ++i) {
    // A component picks its DC and AC slots independently, so each of the four pairs is prepared.
    for (uint32_t j = 0; j < 2; ++j) encoder.huffman[i][j].Prepare(dc[i], ac[j]);
  }
  return kCodecOk;
}

// Factors and identifiers of the components that the picture has.
CodecStatus SettleComponents(JpegEncoderContext& encoder) {
  const uint32_t count = encoder.components;
  encoder.h_max = encoder.v_max = 1;
  for (uint32_t i = 0; i < count; ++i) {
    EncoderComponent& component = encoder.component[i];
    // The last component sits in the lowest byte: three components read 0x221111 as 0x22, 0x11,
    // 0x11. Four would find zero factors for the first and fail below, so they need a sampling of
    // their own.
    const uint32_t factors = count == 1 ? 0x11 : encoder.sampling >> (8 * (count - 1 - i)) & 0xFF;
    component.h = static_cast<uint8_t>(factors >> 4);
    component.v = factors & 15;
    if (component.h == 0 || component.v == 0) return kCodecBadSampling;
    encoder.h_max = std::max<uint32_t>(encoder.h_max, component.h);
    encoder.v_max = std::max<uint32_t>(encoder.v_max, component.v);
    if (count != 2) component.id = static_cast<uint8_t>(i + 1);
    // Decoders commonly take these letters as a sign that no colour transform was applied.
    if (count == 3 && encoder.rgb && !encoder.numeric_ids) component.id = static_cast<uint8_t>("RGB"[i]);
  }
  for (uint32_t i = 0; i < count; ++i) {
    if (encoder.h_max % encoder.component[i].h != 0 || encoder.v_max % encoder.component[i].v != 0) {
      return kCodecNotSupported;
    }
  }
  return kCodecOk;
}

std::vector<uint8_t> QuantSegment(const JpegEncoderContext& encoder) {
  std::vector<uint8_t> bytes;
  for (uint8_t slot = 0; slot < 2; ++slot) {
    // The high half of this byte is 0 for 8-bit steps. Two tables make 2 * (1 + 64) = 130 bytes.
    bytes.push_back(slot);
    bytes.insert(bytes.end(), encoder.quant[slot].begin(), encoder.quant[slot].end());
  }
  return bytes;
}

std::vector<uint8_t> HuffmanSegment() {
  std::vector<uint8_t> bytes;
  const auto put = [&bytes](uint8_t name, const HuffmanSpecification& table) {
    bytes.push_back(name);
    bytes.insert(bytes.end(), table.counts.begin(), table.counts.end());
    bytes.insert(bytes.end(), table.symbols, table.symbols + table.SymbolCount());
  };
  for (uint8_t slot = 0; slot < 2; ++slot) put(slot, kStandardDc[slot]);
  // The high half of the name tells AC from DC and the low half is the slot, so the second AC
  // table is 0x11.
  for (uint8_t slot = 0; slot < 2; ++slot) put(0x10 | slot, kStandardAc[slot]);
  return bytes;
}

JpegFrameRecord FrameOf(const JpegEncoderContext& encoder) {
  // A height of 0 in the frame header tells the decoder that DNL will bring the line count.
  JpegFrameRecord frame{8, static_cast<uint16_t>(encoder.height), static_cast<uint16_t>(encoder.width), {}};
  for (uint32_t i = 0; i < encoder.components; ++i) {
    const EncoderComponent& component = encoder.component[i];
    frame.components.push_back({component.id, static_cast<uint8_t>(component.h << 4 | component.v), component.quant});
  }
  return frame;
}

JpegScanRecord ScanOf(const JpegEncoderContext& encoder) {
  // The record's defaults, coefficients 0..63 and bit positions 0, are what a baseline scan has.
  JpegScanRecord scan;
  for (uint32_t i = 0; i < encoder.components; ++i) {
    const EncoderComponent& component = encoder.component[i];
    scan.components.push_back({component.id, component.dc, component.ac});
  }
  return scan;
}

CodecStatus Write(JpegEncoderContext& encoder, uint16_t marker, const std::vector<uint8_t>& payload) {
  return JpegEncoderWriteSegment(&encoder, marker, payload.data(), static_cast<uint32_t>(payload.size()));
}

std::vector<uint8_t> Big16(uint32_t value) {
  std::vector<uint8_t> bytes;
  PutBig16(bytes, value);
  return bytes;
}

}  // namespace

void SetDefaultQuantTables(JpegEncoderContext& encoder) {
  for (uint32_t slot = 0; slot < 2; ++slot) {
    for (uint32_t k = 0; k < 64; ++k) encoder.quant[slot][k] = kStandardQuant[slot][kZigzag[k]];
  }
}

CodecStatus JpegEncoderWriteHeaders(JpegEncoderContext& encoder) {
  // This step and the next can refuse, so they run before the first header byte goes out.
  if (const CodecStatus status = SettleComponents(encoder); Failed(status)) return status;
  if (const CodecStatus status = PrepareHuffman(encoder); Failed(status)) return status;
  // QuantSegment writes the scaled steps, so this comes before it.
  ScaleQuantTables(encoder);
  // A photo at quality 90 takes some three bits for each pixel; room for them saves copying while the stream grows.
  if (encoder.output.io.IsMemory()) {
    // 1000 x 1000 at quality 90 reserves 450000 bytes and 64 KiB on top; without a height only the
    // latter is left.
    encoder.output.io.written.reserve(uint64_t{encoder.width} * encoder.height * encoder.quality / 200 + 0x10000);
  }
  CodecStatus status = Write(encoder, 0xFFDB, QuantSegment(encoder));
  if (!Failed(status)) status = Write(encoder, 0xFFC4, HuffmanSegment());
  if (!Failed(status)) status = JpegEncoderWriteFrameHeader(&encoder, 0xFFC0, FrameOf(encoder));
  if (!Failed(status) && encoder.restart_interval > 0) status = Write(encoder, 0xFFDD, Big16(encoder.restart_interval));
  // Comes last, since coded data follows SOS directly.
  if (!Failed(status)) status = JpegEncoderWriteScanHeader(&encoder, ScanOf(encoder));
  return status;
}

CodecStatus JpegEncoderWriteFrameHeader(JpegEncoderContext* encoder, uint16_t marker, const JpegFrameRecord& frame) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (frame.components.empty() || frame.components.size() > 4) return kCodecBadParameter;
  // Three components make 1 + 2 + 2 + 1 + 9 = 15 bytes; the length field is added by
  // JpegEncoderBeginSegment.
  std::vector<uint8_t> bytes{frame.precision};
  PutBig16(bytes, frame.height);
  PutBig16(bytes, frame.width);
  bytes.push_back(static_cast<uint8_t>(frame.components.size()));
  for (const auto& component : frame.components) {
    bytes.insert(bytes.end(), {component.id, component.sampling, component.quant});
  }
  return Write(*encoder, marker, bytes);
}

CodecStatus JpegEncoderWriteScanHeader(JpegEncoderContext* encoder, const JpegScanRecord& scan) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  if (scan.components.empty() || scan.components.size() > 4) return kCodecBadParameter;
  std::vector<uint8_t> bytes{static_cast<uint8_t>(scan.components.size())};
  for (const auto& component : scan.components) {
    bytes.insert(bytes.end(), {component.id, static_cast<uint8_t>(component.dc << 4 | component.ac)});
  }
  bytes.insert(bytes.end(), {scan.first, scan.last, static_cast<uint8_t>(scan.high << 4 | scan.low)});
  return Write(*encoder, 0xFFDA, bytes);
}

CodecStatus JpegEncoderWriteDnl(JpegEncoderContext& encoder) { return Write(encoder, 0xFFDC, Big16(encoder.lines)); }

CodecStatus JpegEncoderWriteRestart(JpegEncoderContext& encoder) {
  // Runs from 0xFFD0 to 0xFFD7 and then around again.
  const auto marker = static_cast<uint16_t>(0xFFD0 + encoder.restart_index);
  encoder.restart_index = (encoder.restart_index + 1) % 8;
  // The decoder resets its DC predictions at each restart marker, so the coder must begin from 0
  // as well.
  encoder.predictors.fill(0);
  encoder.mcus_since_restart = 0;
  return JpegFlushBitsAndMarker(encoder.output, marker);
}

CodecStatus JpegEncoderBeginSegment(JpegEncoderContext* encoder, uint16_t marker, uint32_t length) {
  if (!IsEncoder(encoder)) return kCodecBadHandle;
  // The length field counts its own two bytes, so 65533 is the most that fits: 65533 + 2 = 65535.
  if (marker < 0xFFC0 || marker > 0xFFFE || length == 0 || length > 65533) return kCodecBadParameter;
  if (const CodecStatus status = JpegFlushBitsAndMarker(encoder->output, marker); Failed(status)) return status;
  encoder->segment_left = length;
  return JpegPutBytes(encoder->output, Big16(length + 2).data(), 2);
}

CodecStatus JpegEncoderWriteSegmentData(JpegEncoderContext* encoder, const void* data, uint32_t count) {
  if (!IsEncoder(encoder) || !data) return kCodecBadHandle;
  if (count == 0) return kCodecBadParameter;
  // Zero means that no segment was begun or that the last one is complete.
  if (encoder->segment_left == 0) return kCodecNothing;
  // Surplus bytes are cut off, so that the segment does not outgrow its announced length: with 2
  // left, 5 offered bytes give 2.
  count = std::min(count, encoder->segment_left);
  encoder->segment_left -= count;
  return JpegPutBytes(encoder->output, data, count);
}

CodecStatus JpegEncoderWriteSegment(JpegEncoderContext* encoder, uint16_t marker, const void* data, uint32_t length) {
  // Checked before the segment begins, or a null pointer would leave a marker and a length without
  // data.
  if (!data) return kCodecBadHandle;
  const CodecStatus status = JpegEncoderBeginSegment(encoder, marker, length);
  return Failed(status) ? status : JpegEncoderWriteSegmentData(encoder, data, length);
}

}  // namespace zel::codec
