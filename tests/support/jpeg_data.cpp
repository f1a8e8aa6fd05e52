/*
 * Builds JPEG streams in memory, most significant byte first, from start marker to end marker.
 * Most segments are made as vectors of their own and appended, while frame headers go straight
 * into the stream. Entropy-coded bits pass through a bit writer that shares the stream's byte
 * writer, so its last byte must be filled before the next marker. Neither picture needs a table
 * lookup: the grey one repeats constant bits, and the lossless one uses each difference category
 * as its own code.
 */
#include "tests/support/jpeg_data.h"

#include "base/bytes.h"

namespace zel::test {
namespace {

constexpr uint8_t kHuffmanTables[] = {
    // DC and AC of luminance, DC and AC of chrominance: the common tables of the standard.
    0x00, 0,    1,    5,    1,    1,    1,    1,    1,    1,    0,    0,    0,    0,    0,    0,    0,    0,    1,
    2,    3,    4,    5,    6,    7,    8,    9,    10,   11,   0x10, 0,    2,    1,    3,    3,    2,    4,    3,
    5,    5,    4,    4,    0,    0,    1,    0x7D, 0x01, 0x02, 0x03, 0x00, 0x04, 0x11, 0x05, 0x12, 0x21, 0x31, 0x41,
    0x06, 0x13, 0x51, 0x61, 0x07, 0x22, 0x71, 0x14, 0x32, 0x81, 0x91, 0xA1, 0x08, 0x23, 0x42, 0xB1, 0xC1, 0x15, 0x52,
    0xD1, 0xF0, 0x24, 0x33, 0x62, 0x72, 0x82, 0x09, 0x0A, 0x16, 0x17, 0x18, 0x19, 0x1A, 0x25, 0x26, 0x27, 0x28, 0x29,
    0x2A, 0x34, 0x35, 0x36, 0x37, 0x38, 0x39, 0x3A, 0x43, 0x44, 0x45, 0x46, 0x47, 0x48, 0x49, 0x4A, 0x53, 0x54, 0x55,
    0x56, 0x57, 0x58, 0x59, 0x5A, 0x63, 0x64, 0x65, 0x66, 0x67, 0x68, 0x69, 0x6A, 0x73, 0x74, 0x75, 0x76, 0x77, 0x78,
    0x79, 0x7A, 0x83, 0x84, 0x85, 0x86, 0x87, 0x88, 0x89, 0x8A, 0x92, 0x93, 0x94, 0x95, 0x96, 0x97, 0x98, 0x99, 0x9A,
    0xA2, 0xA3, 0xA4, 0xA5, 0xA6, 0xA7, 0xA8, 0xA9, 0xAA, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6, 0xB7, 0xB8, 0xB9, 0xBA, 0xC2,
    0xC3, 0xC4, 0xC5, 0xC6, 0xC7, 0xC8, 0xC9, 0xCA, 0xD2, 0xD3, 0xD4, 0xD5, 0xD6, 0xD7, 0xD8, 0xD9, 0xDA, 0xE1, 0xE2,
    0xE3, 0xE4, 0xE5, 0xE6, 0xE7, 0xE8, 0xE9, 0xEA, 0xF1, 0xF2, 0xF3, 0xF4, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA, 0x01,
    0,    3,    1,    1,    1,    1,    1,    1,    1,    1,    1,    0,    0,    0,    0,    0,    0,    1,    2,
    3,    4,    5,    6,    7,    8,    9,    10,   11,   0x11, 0,    2,    1,    2,    4,    4,    3,    4,    7,
    5,    4,    4,    0,    1,    2,    0x77, 0x00, 0x01, 0x02, 0x03, 0x11, 0x04, 0x05, 0x21, 0x31, 0x06, 0x12, 0x41,
    0x51, 0x07, 0x61, 0x71, 0x13, 0x22, 0x32, 0x81, 0x08, 0x14, 0x42, 0x91, 0xA1, 0xB1, 0xC1, 0x09, 0x23, 0x33, 0x52,
    0xF0, 0x15, 0x62, 0x72, 0xD1, 0x0A, 0x16, 0x24, 0x34, 0xE1, 0x25, 0xF1, 0x17, 0x18, 0x19, 0x1A, 0x26, 0x27, 0x28,
    0x29, 0x2A, 0x35, 0x36, 0x37, 0x38, 0x39, 0x3A, 0x43, 0x44, 0x45, 0x46, 0x47, 0x48, 0x49, 0x4A, 0x53, 0x54, 0x55,
    0x56, 0x57, 0x58, 0x59, 0x5A, 0x63, 0x64, 0x65, 0x66, 0x67, 0x68, 0x69, 0x6A, 0x73, 0x74, 0x75, 0x76, 0x77, 0x78,
    0x79, 0x7A, 0x82, 0x83, 0x84, 0x85, 0x86, 0x87, 0x88, 0x89, 0x8A, 0x92, 0x93, 0x94, 0x95, 0x96, 0x97, 0x98, 0x99,
    0x9A, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6, 0xA7, 0xA8, 0xA9, 0xAA, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6, 0xB7, 0xB8, 0xB9, 0xBA,
    0xC2, 0xC3, 0xC4, 0xC5, 0xC6, 0xC7, 0xC8, 0xC9, 0xCA, 0xD2, 0xD3, 0xD4, 0xD5, 0xD6, 0xD7, 0xD8, 0xD9, 0xDA, 0xE2,
    0xE3, 0xE4, 0xE5, 0xE6, 0xE7, 0xE8, 0xE9, 0xEA, 0xF2, 0xF3, 0xF4, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA};

// Collects bits, the most significant first, and hands on a byte once eight are held. Up to seven
// bits wait in held_, so Fill has to run before anything else goes to the same ByteWriter.
class BitWriter {
 public:
  explicit BitWriter(ByteWriter& out) : out_(out) {}
  void Put(uint32_t bits, int count) {
    for (int i = count - 1; i >= 0; --i) {
      held_ = static_cast<uint8_t>(held_ << 1 | (bits >> i & 1));
      if (++used_ == 8) Flush();
    }
  }
  // Pads the last byte with ones, as JPEG asks in front of a marker. On a byte boundary it adds
  // nothing.
  void Fill() {
    while (used_ != 0) Put(1, 1);
  }

 private:
  void Flush() {
    out_.Put(held_);
    // A data byte 0xFF would look like the start of a marker, so a zero follows it, also when the
    // byte was padded.
    if (held_ == 0xFF) out_.Put<uint8_t>(0);
    held_ = 0;
    used_ = 0;
  }
  ByteWriter& out_;
  uint8_t held_ = 0;
  int used_ = 0;
};

void PutFrame(ByteWriter& out, uint8_t marker, uint8_t precision, uint32_t width, uint32_t height, int components,
              uint8_t firstSampling) {
  // The length counts itself but not the marker: 8 bytes of fixed fields and 3 for each component,
  // so 17 with three components.
  out.Put<uint8_t>(0xFF).Put(marker).Put(static_cast<uint16_t>(8 + 3 * components)).Put(precision);
  out.Put(static_cast<uint16_t>(height)).Put(static_cast<uint16_t>(width)).Put(static_cast<uint8_t>(components));
  for (int i = 0; i < components; ++i) {
    out.Put(static_cast<uint8_t>(i + 1)).Put<uint8_t>(i == 0 ? firstSampling : 0x11);
    out.Put(static_cast<uint8_t>(marker == 0xC0 && i > 0 ? 1 : 0));
  }
}

}  // namespace

std::vector<uint8_t> JpegSegment(uint8_t marker, std::span<const uint8_t> payload) {
  ByteWriter out(ByteOrder::Big);
  // The length includes its own two bytes, so a payload of more than 65533 bytes would make the
  // 16-bit field wrap.
  out.Put<uint8_t>(0xFF).Put(marker).Put(static_cast<uint16_t>(payload.size() + 2)).PutBytes(payload);
  return out.Take();
}

std::vector<uint8_t> GreyJpeg(uint32_t width, uint32_t height, int components, bool withScan) {
  ByteWriter out(ByteOrder::Big);
  out.Put<uint16_t>(0xFFD8);
  for (uint8_t table = 0; table < 2; ++table) {
    std::vector<uint8_t> quantisation(65, 16);
    quantisation[0] = table;
    out.PutBytes(JpegSegment(0xDB, quantisation));
  }
  PutFrame(out, 0xC0, 8, width, height, components, components == 1 ? 0x11 : 0x22);
  out.PutBytes(JpegSegment(0xC4, kHuffmanTables));
  ByteWriter scan(ByteOrder::Big);
  scan.Put(static_cast<uint8_t>(components));
  for (int i = 0; i < components; ++i) scan.Put(static_cast<uint8_t>(i + 1)).Put<uint8_t>(i == 0 ? 0x00 : 0x11);
  scan.Put<uint8_t>(0).Put<uint8_t>(63).Put<uint8_t>(0);
  out.PutBytes(JpegSegment(0xDA, scan.bytes()));
  if (withScan) {
    BitWriter bits(out);
    const uint32_t step = components == 1 ? 8 : 16;
    // Blocks of 8 pixels, or 4:2:0 units of 16, rounded up at the edges: 160 x 120 in colour gives
    // 10 x 8 units of 32 bits each, 320 bytes.
    const uint64_t units = uint64_t{(width + step - 1) / step} * ((height + step - 1) / step);
    // A grey block: the difference 0 and the end of the block.
    for (uint64_t i = 0; i < units; ++i) {
      // In the luminance tables 00 is the difference 0 and 1010 ends the block. The chrominance
      // tables have 00 for both, so eight zero bits below serve the two chroma blocks.
      for (int block = 0; block < (components == 1 ? 1 : 4); ++block) bits.Put(0b001010, 6);
      if (components != 1) bits.Put(0, 8);
    }
    bits.Fill();
  }
  out.Put<uint16_t>(0xFFD9);
  return out.Take();
}

std::vector<uint8_t> LosslessJpeg(uint32_t width, uint32_t height, std::span<const uint16_t> samples) {
  ByteWriter out(ByteOrder::Big);
  out.Put<uint16_t>(0xFFD8);
  std::vector<uint8_t> tables;
  for (uint8_t table = 0; table < 2; ++table) {
    tables.push_back(table);
    // Fifteen codes of four bits for the categories 0 to 14 make each code equal to its category.
    // 1111 stays free, as JPEG allows no code of all ones.
    for (int length = 1; length <= 16; ++length) tables.push_back(length == 4 ? 15 : 0);
    for (uint8_t category = 0; category < 15; ++category) tables.push_back(category);
  }
  out.PutBytes(JpegSegment(0xC4, tables));
  PutFrame(out, 0xC3, 14, width / 2, height, 2, 0x11);
  const uint8_t scan[] = {2, 1, 0x00, 2, 0x10, 1, 0, 0};
  out.PutBytes(JpegSegment(0xDA, scan));
  BitWriter bits(out);
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      const size_t at = size_t{y} * width + x;
      // Predicts from the sample two places back, the left neighbour in the same component; at the
      // start of a row from the one above, and in the first row from half the range, 8192.
      const int expected = x >= 2 ? samples[at - 2] : y > 0 ? samples[at - width] : 1 << 13;
      const int difference = samples[at] - expected;
      int category = 0;
      while (std::abs(difference) >> category != 0) ++category;
      bits.Put(static_cast<uint32_t>(category), 4);
      // A negative difference is sent as the low bits of itself less one: -3 has category 2 and
      // gives 00, while 3 gives 11. Samples must stay below 16384, or a difference could need a
      // category without a code.
      bits.Put(static_cast<uint32_t>(difference < 0 ? difference - 1 : difference), category);
    }
  }
  bits.Fill();
  out.Put<uint16_t>(0xFFD9);
  return out.Take();
}

// The four places of a 2 x 2 cell differ by steps of 700. The largest possible sample is 2048 +
// 4095 + 2100 = 8243 plus 16 times the seed, so seeds up to 508 keep within 14 bits.
std::vector<uint16_t> SampleMosaic(uint32_t width, uint32_t height, uint32_t seed) {
  std::vector<uint16_t> samples(size_t{width} * height);
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      samples[size_t{y} * width + x] =
          static_cast<uint16_t>(2048 + seed * 16 + (x * 37 + y * 53) % 4096 + (x % 2 + 2 * (y % 2)) * 700);
  return samples;
}

}  // namespace zel::test
