// The inside of the JPEG encoder, shared by its settings, its headers and its row driver.
#pragma once

#include <array>
#include <cstdint>

#include "codec/jpeg_encoder/bit_output.h"
#include "codec/jpeg_encoder/encoder.h"
#include "codec/jpeg_encoder/entropy_coder.h"
#include "codec/jpeg_encoder/forward_dct.h"
#include "codec/jpeg_encoder/pixel_fetch.h"

namespace zel::codec {

struct EncoderComponent {
  uint8_t id = 0;
  uint8_t h = 1, v = 1;
  uint8_t quant = 0, dc = 0, ac = 0;  // table slots
};

struct JpegEncoderContext {
  static constexpr uint32_t kMagic = 0x4A504547;
  uint32_t magic = kMagic;
  JpegOutput output;

  uint32_t features = 0;
  uint32_t restart_interval = 0;
  uint32_t sampling = kJpegDefaultSampling;
  uint32_t width = 0, height = 0;
  uint32_t components = 0;
  uint32_t quality = kJpegDefaultQuality;
  bool numeric_ids = false;
  bool rgb = false;
  bool averaging = false;
  std::array<std::array<uint8_t, 64>, 2> quant = {};  // in stored order
  std::array<EncoderComponent, 4> component = {};

  uint32_t segment_left = 0;  // bytes of the open segment that are still to come
  bool headers_written = false;
  uint32_t lines = 0;

  // from the headers on
  std::array<QuantSteps, 2> steps;
  std::array<std::array<HuffmanEncoder, 2>, 2> huffman;  // [DC slot][AC slot]
  uint32_t h_max = 1, v_max = 1;
  std::array<int32_t, 4> predictors = {};
  uint32_t mcus_since_restart = 0;
  uint32_t restart_index = 0;
};

inline bool IsEncoder(const JpegEncoderContext* encoder) {
  return encoder && encoder->magic == JpegEncoderContext::kMagic;
}

void SetDefaultQuantTables(JpegEncoderContext& encoder);
// Settles factors, identifiers and tables for the picture's components, then writes DQT, DHT, SOF0, DRI and SOS.
CodecStatus JpegEncoderWriteHeaders(JpegEncoderContext& encoder);
CodecStatus JpegEncoderWriteDnl(JpegEncoderContext& encoder);
CodecStatus JpegEncoderWriteRestart(JpegEncoderContext& encoder);

}  // namespace zel::codec
