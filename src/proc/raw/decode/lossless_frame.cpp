/*
 * Parses the headers of a lossless JPEG frame and prepares its data for quick decoding.
 * ReadLosslessFrame walks the segments up to the start of the scan, collecting dimensions and
 * Huffman tables, checks that they agree with the amount of data, and then has RemoveStuffing copy
 * the data into a padded buffer. DifferenceCodes turns each table into a look-up for short codes,
 * with ReadLong as the way out for the rest. What does not fit is refused with an exception of
 * code 2.
 */
#include "proc/raw/decode/lossless_frame.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/parallel.h"

namespace zel {
namespace {

[[noreturn]] void Refuse() { throw CZelException(static_cast<ZelError>(2)); }
void Require(bool condition) {
  if (!condition) Refuse();
}

void ReadFrameHeader(ByteView payload, LosslessFrame& frame) {
  Require(payload.size() >= 6);
  const uint32_t lines = payload.Get<uint16_t>(1), columns = payload.Get<uint16_t>(3), count = payload.Get<uint8_t>(5);
  frame.precision = payload.Get<uint8_t>(0);
  Require(frame.precision >= 2 && frame.precision <= 16 && count >= 2 && count <= 4 && lines > 0 && columns > 0);
  Require(payload.size() >= 6 + 3 * size_t{count});
  frame.components = count == 4 ? 4 : 2;
  frame.rowSamples = columns * frame.components;
  frame.rows = lines;
  frame.widthFactor = frame.heightDivisor = 1;
  // Bytes 7, 10 and 13 are the sampling factors of the three components. Just frames whose second
  // and third have 0x11 are treated as subsampled.
  if (count != 3 || payload.Get<uint8_t>(10) != 0x11 || payload.Get<uint8_t>(13) != 0x11) return;
  switch (payload.Get<uint8_t>(7)) {
    case 0x21:
      frame.rowSamples = 2 * columns;
      frame.widthFactor = 2;
      break;
    case 0x22:
      // Each block of 2 by 2 pixels has four samples of the first component and one of each other,
      // six in all. So 100 columns and 60 lines become 30 rows of 300 samples.
      frame.rowSamples = 3 * columns;
      frame.rows = lines / 2;
      frame.widthFactor = 3;
      frame.heightDivisor = 2;
      break;
    case 0x41:
      frame.rowSamples = 2 * columns;
      frame.widthFactor = 4;
      frame.heightDivisor = 2;
      break;
    default:
      break;
  }
}

// Bytes behind a 0xFF are stuffing, whatever their value.
void RemoveStuffing(ByteView stuffed, LosslessFrame& frame) {
  const uint8_t* from = stuffed.data();
  const size_t size = stuffed.size();
  constexpr size_t kPart = size_t{1} << 20;
  // The extra part keeps the count above zero for empty data; 2.5 MiB make three parts.
  const auto parts = static_cast<int32_t>(size / kPart + 1);
  // A part must not start with a stuffed byte.
  std::vector<size_t> begin(static_cast<size_t>(parts) + 1, size);
  begin[0] = 0;
  for (size_t i = 1; i < static_cast<size_t>(parts); ++i) {
    // A long run of 0xFF can push one start beyond the next nominal one, so starts are kept from
    // going backwards.
    begin[i] = std::max(i * kPart, begin[i - 1]);
    while (begin[i] < size && begin[i] > 0 && from[begin[i] - 1] == 0xFF) ++begin[i];
  }
  // Calls `run` for the bytes up to each stuffed one.
  const auto forRuns = [&](size_t part, auto&& run) {
    size_t at = begin[part];
    const size_t end = begin[part + 1];
    while (at < end) {
      const auto* found = static_cast<const uint8_t*>(std::memchr(from + at, 0xFF, end - at));
      // The run includes the 0xFF itself and the byte behind it is skipped: 12 FF 00 34 gives the
      // runs 12 FF and 34.
      const size_t count = found ? static_cast<size_t>(found - from) + 1 - at : end - at;
      run(at, count);
      at += count + (found ? 1 : 0);
    }
  };
  // First each part counts what it keeps, then the sums tell where it writes. That way the parts
  // can be copied at the same time without overlapping.
  std::vector<size_t> place(static_cast<size_t>(parts) + 1, 0);
  Check(ParallelRows(parts, [&](int32_t first, int32_t last) {
    for (auto i = static_cast<size_t>(first); i < static_cast<size_t>(last); ++i) {
      size_t bytes = 0;
      forRuns(i, [&](size_t, size_t count) { bytes += count; });
      place[i + 1] = bytes;
    }
  }));
  for (size_t i = 1; i < place.size(); ++i) place[i] += place[i - 1];
  const size_t total = place.back();
  frame.data = MakePlaneBuffer<uint8_t>(total + LosslessFrame::kPadding);
  frame.dataBits = uint64_t{total} * 8;
  Check(ParallelRows(parts, [&](int32_t first, int32_t last) {
    for (auto i = static_cast<size_t>(first); i < static_cast<size_t>(last); ++i) {
      uint8_t* to = frame.data.get() + place[i];
      forRuns(i, [&](size_t at, size_t count) {
        std::memcpy(to, from + at, count);
        to += count;
      });
    }
  }));
  // Decoders load eight bytes at a time and look for the end just now and then, so they read into
  // this padding.
  std::memset(frame.data.get() + total, 0, LosslessFrame::kPadding);
}

}  // namespace

bool DifferenceCodes::Build(ByteView counts, ByteView symbols) {
  *this = {};
  uint32_t code = 0, index = 0;
  for (uint32_t length = 1; length <= 16; ++length) {
    const uint32_t count = counts.Get<uint8_t>(length - 1);
    code <<= 1;
    // A length cannot have more codes than its bits can tell apart, and the symbols must suffice
    // for all counts.
    if (code + count > 1u << length || index + count > 256 || index + count > symbols.size()) return false;
    // This may wrap below zero, which the sum in ReadLong undoes. With one code of two bits, the
    // codes of three bits begin at 2 and their symbols at 1: the entry is -1, and code 4 finds
    // symbol 3.
    first_[length] = index - code;
    for (uint32_t i = 0; i < count; ++i, ++code, ++index) {
      const uint8_t symbol = symbols.Get<uint8_t>(index);
      symbols_[index] = symbol;
      // Entries left at zero send Read and Length to ReadLong.
      if (length > kBits || symbol > 15) continue;
      const Entry entry{static_cast<uint8_t>(length), static_cast<uint8_t>(length + symbol)};
      // All indices that begin with the code get its entry: code 2 of three bits fills the 256
      // entries from 512 on.
      std::fill_n(entries_.begin() + (code << (kBits - length)), 1 << (kBits - length), entry);
    }
    end_[length] = code;
  }
  return index > 0;
}

Difference DifferenceCodes::ReadLong(uint64_t bits) const {
  for (uint32_t length = 1; length <= 16; ++length) {
    const auto code = static_cast<uint32_t>(bits >> (64 - length));
    // Codes of one length follow those of shorter ones, so the first length at which the bits are
    // below the end is the right one.
    if (code >= end_[length]) continue;
    const uint32_t symbol = symbols_[static_cast<uint8_t>(first_[length] + code)];
    // Symbol 16 stands for 32768 and has no extra bits behind it.
    if (symbol == 16) return {length, 32768};
    if (symbol > 16) return {0, 0};
    const uint64_t extra = bits << length;
    // Two shifts, because a symbol of 0 would otherwise need a shift by 64, which is undefined.
    // For symbol 3 the bits 101 give 5, and 010 give 2 + 1 - 8 = -5.
    const auto size = static_cast<int32_t>(extra >> 1 >> (63 - symbol));
    return {length + symbol, symbol == 0 || extra >> 63 ? size : size + 1 - (1 << symbol)};
  }
  return {0, 0};
}

LosslessFrame ReadLosslessFrame(ByteView stream) {
  stream = stream.WithOrder(ByteOrder::Big);
  LosslessFrame frame;
  std::array<bool, 2> hasCodes{};
  uint64_t at = 2, interval = 0;
  for (bool inHeaders = true; inHeaders;) {
    Require(stream.Holds(at, 4));
    const uint32_t marker = stream.Get<uint16_t>(at), length = stream.Get<uint16_t>(at + 2);
    Require(marker > 0xFF00 && length >= 2 && stream.Holds(at + 2, length));
    ByteView payload = stream.Part(at + 4, length - 2);
    // The length counts its own two bytes but not the marker's.
    at += 2 + uint64_t{length};
    if (marker == 0xFFC3) ReadFrameHeader(payload, frame);
    if (marker == 0xFFDD) interval = payload.GetOr<uint16_t>(0, 0);
    if (marker == 0xFFC4) {
      // One segment may hold several tables, one behind the other.
      while (payload.size() >= 17 && payload.Get<uint8_t>(0) < 2) {
        const size_t id = payload.Get<uint8_t>(0);
        size_t count = 0;
        for (size_t i = 1; i <= 16; ++i) count += payload.Get<uint8_t>(i);
        Require(count <= payload.size() - 17 && frame.codes[id].Build(payload.Part(1, 16), payload.Part(17, count)));
        hasCodes[id] = true;
        payload = payload.Part(17 + count);
      }
    }
    inHeaders = marker != 0xFFDA;
  }
  Require(frame.rows > 0 && hasCodes[0]);
  // An interval that ends inside the frame leaves markers among the data, which would be taken for differences.
  Require(interval == 0 || interval * frame.components >= uint64_t{frame.rowSamples} * frame.rows);
  // With one table, all components use it.
  if (!hasCodes[1]) frame.codes[1] = frame.codes[0];
  frame.sameCodes = frame.codes[0] == frame.codes[1];
  // Every difference takes a bit at least, so this holds for all frames that are complete.
  const ByteView data = stream.Part(at);
  Require(uint64_t{frame.rowSamples} * frame.rows <= (uint64_t{data.size()} + 8) * 8);
  RemoveStuffing(data, frame);
  return frame;
}

}  // namespace zel
