// The entropy-coded bytes of one scan without their stuffing, in one piece, with the places of the markers that stand
// in them. Markers stay in the data as well: where no restart point expects them, they are read as data bits, so that a
// photo with a damaged spot still opens.
#pragma once

#include <cstdint>
#include <vector>

#include "codec/jpeg_decoder/source_bytes.h"

namespace zel::codec {

class EntropyData {
 public:
  struct Marker {
    uint64_t clean;   // where its first FF stands in the clean data
    uint64_t raw;     // the same in the source
    uint32_t length;  // with fill bytes
    uint16_t code;    // 0xFFC0 to 0xFFFE

    bool IsRestart() const { return code >= 0xFFD0 && code <= 0xFFD7; }
  };
  // Readable behind the last byte, all FF: more than any MCU can use up.
  static constexpr uint64_t kPadding = 20480;

  // Starts again at a place of the source. False when there is no memory.
  bool Start(SourceBytes& source, uint64_t rawOffset);

  // Cleans data until `end` bytes are there, or the source has no more.
  void Extend(uint64_t end);
  // Cleans everything up to the first marker that is no restart marker.
  void ExtendToScanEnd();

  const uint8_t* data() const { return buffer_.get(); }
  uint64_t size() const { return size_; }
  bool complete() const { return raw_ >= source_->size(); }
  const std::vector<Marker>& markers() const { return markers_; }
  // The marker that starts at this clean byte, or null.
  const Marker* MarkerAt(uint64_t clean) const;

 private:
  void Clean(uint64_t rawEnd, bool stopAtMarker);

  SourceBytes* source_ = nullptr;
  LazyBytes buffer_;
  uint64_t capacity_ = 0, size_ = 0, raw_ = 0;
  bool sawOtherMarker_ = false;
  std::vector<Marker> markers_;
};

}  // namespace zel::codec
