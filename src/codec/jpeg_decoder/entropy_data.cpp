/*
 * Turns the raw bytes of a scan into one run without stuffed zeros and notes where markers stand
 * in it. Start must come first, as it binds the source and provides the buffer. Extend and
 * ExtendToScanEnd then call Clean, which moves the raw and clean positions forward together, and
 * refill the FF padding behind the new end. MarkerAt looks places up in the list that Clean fills.
 */
#include "codec/jpeg_decoder/entropy_data.h"

#include <algorithm>
#include <cstring>

#if defined(__x86_64__)
#include <emmintrin.h>
#endif

namespace zel::codec {
namespace {

constexpr uint64_t kStep = 65536;

// Copies bytes up to the first FF, or all; answers how many. May write up to 16 bytes more than that.
uint64_t CopyPlain(const uint8_t* from, uint8_t* to, uint64_t count) {
  uint64_t i = 0;
#if defined(__x86_64__)
  const __m128i marker = _mm_set1_epi8(-1);
  for (; i + 16 <= count; i += 16) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to + i), bytes);
    // The whole 16 bytes are already stored, but the count stops at the FF, so the caller writes
    // over the surplus.
    if (const int found = _mm_movemask_epi8(_mm_cmpeq_epi8(bytes, marker))) {
      return i + static_cast<uint64_t>(__builtin_ctz(static_cast<unsigned>(found)));
    }
  }
#endif
  for (; i < count && from[i] != 0xFF; ++i) to[i] = from[i];
  return i;
}

}  // namespace

bool EntropyData::Start(SourceBytes& source, uint64_t rawOffset) {
  source_ = &source;
  raw_ = std::min(rawOffset, source.size());
  size_ = 0;
  sawOtherMarker_ = false;
  markers_.clear();
  // Cleaning never makes data longer, so the rest of the source plus padding is enough and the
  // buffer never has to move during a scan. The extra 64 bytes take the surplus of CopyPlain.
  const uint64_t needed = source.size() - raw_ + kPadding + 64;
  if (needed > capacity_) {
    buffer_ = MakeLazyBytes(needed);
    capacity_ = buffer_ ? needed : 0;
  }
  if (!buffer_) return false;
  std::memset(buffer_.get(), 0xFF, kPadding);
  return true;
}

void EntropyData::Extend(uint64_t end) {
  if (size_ >= end || complete()) return;
  // Dropped zeros can leave one pass short of `end`, hence the loop.
  while (size_ < end && !complete()) {
    // Behind a marker that ends the scan nothing useful is expected, so no more is cleaned than was asked for.
    Clean(raw_ + (sawOtherMarker_ ? end - size_ : std::max(kStep, end - size_)), !sawOtherMarker_);
  }
  std::memset(buffer_.get() + size_, 0xFF, kPadding);
}

void EntropyData::ExtendToScanEnd() {
  while (!sawOtherMarker_ && !complete()) Clean(raw_ + 16 * kStep, true);
  std::memset(buffer_.get() + size_, 0xFF, kPadding);
}

void EntropyData::Clean(uint64_t rawEnd, bool stopAtMarker) {
  const uint64_t loaded = source_->Load(rawEnd + 17);  // an FF at the end needs what follows it
  rawEnd = std::min(rawEnd, source_->size());
  const uint8_t* raw = source_->data();
  uint8_t* out = buffer_.get();
  uint64_t from = raw_, to = size_;
  while (from < rawEnd) {
    const uint64_t plain = CopyPlain(raw + from, out + to, rawEnd - from);
    from += plain;
    to += plain;
    if (from >= rawEnd) break;
    if (from + 1 >= loaded) {  // a lone FF ends the source
      out[to++] = raw[from++];
      break;
    }
    const uint8_t second = raw[from + 1];
    if (second == 0) {
      out[to++] = 0xFF;
      from += 2;
      continue;
    }
    uint64_t last = from + 1;  // fill bytes may precede the marker's code
    while (last < loaded && raw[last] == 0xFF && last < from + 16) ++last;
    if (last < loaded && raw[last] >= 0xC0 && raw[last] != 0xFF) {
      const auto code = static_cast<uint16_t>(0xFF00 | raw[last]);
      const auto length = static_cast<uint32_t>(last + 1 - from);
      markers_.push_back({to, from, length, code});
      std::memcpy(out + to, raw + from, length);
      to += length;
      from = last + 1;
      if (!markers_.back().IsRestart()) {
        sawOtherMarker_ = true;
        if (stopAtMarker) break;
      }
      continue;
    }
    // FF before a byte below C0 is neither stuffing nor a marker, so both bytes stay as data.
    out[to++] = 0xFF;
    out[to++] = second;
    from += 2;
  }
  raw_ = from;
  size_ = to;
}

const EntropyData::Marker* EntropyData::MarkerAt(uint64_t clean) const {
  // Clean appends markers in rising order, which the binary search relies on.
  const auto found = std::lower_bound(markers_.begin(), markers_.end(), clean,
                                      [](const Marker& marker, uint64_t place) { return marker.clean < place; });
  return found != markers_.end() && found->clean == clean ? &*found : nullptr;
}

}  // namespace zel::codec
