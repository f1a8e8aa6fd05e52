// Lossless JPEG frames of any layout, written difference by difference, for tests of whoever reads them.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <vector>

namespace zel::test {

// Writes lossless frames. Every difference category, 0 to 16, has a code of five bits.
class FrameWriter {
 public:
  // Writes everything up to the end of the scan header, so that differences can follow at once;
  // predicting the samples is left to the caller. All components share one table, whose 17 codes
  // are equal to their categories. An interval of 0 leaves out the restart segment.
  FrameWriter(int precision, uint32_t width, uint32_t height, std::vector<uint8_t> sampling, int selection,
              uint32_t interval) {
    const auto components = static_cast<uint8_t>(sampling.size());
    Add({0xFF, 0xD8, 0xFF, 0xC4, 0, 2 + 17 + 17, 0, 0, 0, 0, 0, 17, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    for (uint8_t category = 0; category <= 16; ++category) out_.push_back(category);
    if (interval) Add({0xFF, 0xDD, 0, 4, High(interval), Low(interval)});
    Add({0xFF, 0xC3, 0, static_cast<uint8_t>(8 + 3 * components), static_cast<uint8_t>(precision), High(height),
         Low(height), High(width), Low(width), components});
    for (uint8_t i = 0; i < components; ++i) Add({static_cast<uint8_t>(i + 1), sampling[i], 0});
    Add({0xFF, 0xDA, 0, static_cast<uint8_t>(6 + 2 * components), components});
    for (uint8_t i = 0; i < components; ++i) Add({static_cast<uint8_t>(i + 1), 0});
    Add({static_cast<uint8_t>(selection), 0, 0});
  }

  void Difference(int value) {
    value = static_cast<int16_t>(value);  // modulo 65536
    // This difference has category 16, which takes no bits after its code.
    if (value == -32768) return Bits(16, 5);
    uint32_t category = 0;
    while (std::abs(value) >> category) ++category;
    Bits(category, 5);
    // -5 has category 3 and is sent as -5 + 7 = 2, the bits 010, while 5 is sent as 101.
    Bits(static_cast<uint32_t>(value < 0 ? value + (1 << category) - 1 : value), category);
  }
  // The caller has to call this after each full interval, as Difference does not count. The number
  // in the marker runs from 0 to 7 and starts again.
  void Restart() {
    Align();
    Add({0xFF, static_cast<uint8_t>(0xD0 + restarts_++ % 8)});
  }
  std::vector<uint8_t> Finish() {
    Align();
    Add({0xFF, 0xD9});
    return out_;
  }

 private:
  static uint8_t High(uint32_t value) { return static_cast<uint8_t>(value >> 8); }
  static uint8_t Low(uint32_t value) { return static_cast<uint8_t>(value); }
  void Add(std::initializer_list<uint8_t> bytes) { out_.insert(out_.end(), bytes); }
  void Bits(uint32_t value, uint32_t count) {
    for (uint32_t i = count; i-- > 0;) {
      held_ = static_cast<uint8_t>(held_ << 1 | (value >> i & 1));
      if (++bits_ < 8) continue;
      out_.push_back(held_);
      // Only entropy-coded bytes get this zero. Markers go through Add, which leaves their 0xFF as
      // it is.
      if (held_ == 0xFF) out_.push_back(0);
      bits_ = held_ = 0;
    }
  }
  void Align() {
    while (bits_) Bits(1, 1);
  }

  std::vector<uint8_t> out_;
  uint8_t held_ = 0;
  int bits_ = 0, restarts_ = 0;
};

}  // namespace zel::test
