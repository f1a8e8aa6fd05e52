// Writes the archives of a camera's Looksets, and their records.
#pragma once

#include <array>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace zel::test {

// Lays named records one behind the other: a count, then for each the length of its name with the
// closing zero, the name, the length of its data and the data. The other functions make contents
// for such records: a fixed header with one or two groups of numbers, and an ICC profile whose
// first grid is packed as differences. The sample profile and its grid offset are made to go into
// the packing function together.
inline std::vector<uint8_t> WriteArchive(const std::vector<std::pair<const char*, std::vector<uint8_t>>>& records) {
  ByteWriter out;
  out.Put(static_cast<uint32_t>(records.size()));
  for (const auto& [name, data] : records) {
    out.Put(static_cast<uint32_t>(std::strlen(name) + 1)).PutBytes(name, std::strlen(name) + 1);
    out.Put(static_cast<uint32_t>(data.size())).PutBytes(data);
  }
  return out.Take();
}

// "SEED" takes the colour out of the greens, "SDEX" out of the blues too. The name inside leads out of any folder.
inline std::vector<uint8_t> GreyingRecord(const std::string& kind) {
  std::string head = kind + " ../../escaped";
  head.resize(256);
  head[32] = 1;
  ByteWriter out;
  for (const char letter : head) out.Put(letter);
  // "SEED" gets one group of fifteen numbers, with the bounds 75 and 145; another kind also gets
  // one with 195 and 265.
  for (const int32_t lower : {75, 195}) {
    for (const int32_t word : {0, 1, 3, 1, lower, 0, 0, 2, lower + 70, 0, 0, 3, 0, -100, 0}) out.Put(word);
    if (kind == "SEED") break;
  }
  return out.Take();
}

// A profile whose first tag has `lines` lines of a grid 148 bytes into it, and whose second is "A2B1".
inline std::vector<uint8_t> PackedProfileRecord(const std::vector<uint8_t>& profile, size_t gridAt, uint16_t lines) {
  constexpr size_t kNodes = 33, kHead = 16;
  const ByteView grid = ByteView(profile, ByteOrder::Big).Part(gridAt);
  std::vector<bool> bits;
  // Highest bit first; what does not fit into `count` bits is dropped, so 16-bit differences wrap
  // around.
  const auto put = [&](int value, int count) {
    while (count-- > 0) bits.push_back(value >> count & 1);
  };
  for (size_t line = 0; line < lines; ++line) {
    const auto value = [&](size_t c, size_t i) -> int { return grid.Get<uint16_t>(2 * (3 * (line * kNodes + i) + c)); };
    const auto slope = [&](size_t c, size_t i) { return (value(c, i + 1) - value(c, i)) * (c == 2 ? -1 : 1); };
    const auto bend = [&](size_t c, size_t i) { return slope(c, i + 1) - slope(c, i); };
    // A value, a slope and a bend per channel fix the first three nodes; the 30 changes of bend
    // below give the other 30 of 33.
    for (size_t i = 0; i < 9; ++i) put(i < 3 ? value(i, 0) : i < 6 ? slope(i - 3, 0) : bend(i - 6, 0), 16);
    for (size_t i = 0; i < 30 * 3; ++i) {
      const int d = bend(i % 3, i / 3 + 1) - bend(i % 3, i / 3);
      // Two bits choose the class, and each class starts where the shorter one ends. So -5 is
      // written as 01, 1 for the sign, and 5 - 2 = 3 in three bits.
      if (d >= -1 && d <= 2) {
        put(0, 2), put(d, 2);
      } else if (d >= -9 && d <= 10) {
        put(1, 2), put(d < 0, 1), put(d < 0 ? -d - 2 : d - 3, 3);
      } else if (d >= -137 && d <= 138) {
        put(2, 2), put(d < 0, 1), put(d < 0 ? -d - 10 : d - 11, 7);
      } else {
        put(3, 2), put(d, 16);
      }
    }
  }
  std::vector<uint8_t> packed((bits.size() + 7) / 8);
  for (size_t i = 0; i < bits.size(); ++i) packed[i / 8] |= static_cast<uint8_t>(bits[i] << (7 - i % 8));

  ByteWriter out(ByteOrder::Big);
  for (const char letter : std::array<char, kHead>{"ARCHIVE"}) out.Put(letter);
  out.PutBytes(profile.data(), gridAt).Put<uint32_t>(0).Put(lines).PutBytes(packed);
  out.PutBytes(grid.Part(lines * kNodes * 6).span());
  // The size, header included, is known only now, so it replaces the zero put in front of the line
  // count.
  out.Patch(kHead + gridAt, static_cast<uint32_t>(out.size()));
  return out.Take();
}

// Header, two tags, and a grid of three lines that needs every kind of difference.
inline constexpr size_t kSampleGridAt = 160 + 148;
inline std::vector<uint8_t> SamplePackableProfile() {
  std::vector<uint8_t> profile(kSampleGridAt + 3 * 198 + 10, 7);
  const auto word = [&](size_t at, uint32_t value) { StoreAs(profile.data() + at, value, ByteOrder::Big); };
  word(0, static_cast<uint32_t>(profile.size()));
  word(128, 2), word(136, 160);
  for (const auto& [at, text] : {std::pair{36, "acsp"}, {132, "A2B0"}, {144, "A2B1"}})
    std::memcpy(profile.data() + at, text, 4);
  for (uint32_t i = 0, dice = 1; i < 3 * 99; ++i) {
    dice = dice * 1664525 + 1013904223;
    // The ramp alone has no bend, so only the noise counts: 0 to 2 in the first line keeps changes
    // of bend within 8 either way, which the two shortest classes hold.
    const uint32_t roughness[] = {3, 40, 30000};
    StoreAs(profile.data() + kSampleGridAt + 2 * i, static_cast<uint16_t>(i * 150 + (dice >> 8) % roughness[i / 99]),
            ByteOrder::Big);
  }
  return profile;
}

}  // namespace zel::test
