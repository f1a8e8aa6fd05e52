// The decoded picture of a photo, kept between requests: a second develop after one changed setting starts from it. A
// photo and its copies share one `DecodedSource`; all photos together keep a limited number of bytes, those used last.
// A photo has one picture in each of its slots. Small forms have slots of their own, so that a preview does not depend
// on what was developed before it. The object is only the key to its pictures, which lie in one store: hence `const`.
#pragma once

#include <vector>

#include "image/image.h"

namespace zel {

class DecodedSource {
 public:
  DecodedSource() = default;
  DecodedSource(const DecodedSource&) = delete;
  DecodedSource& operator=(const DecodedSource&) = delete;
  ~DecodedSource() { Drop(); }

  // `key` holds every setting that the decoded picture depends on; null when the slot has none for these. `slot` tells
  // how often the picture was halved, or names a map that was measured on it.
  ZelRef<CZelImage> Find(const std::vector<uint8_t>& key, uint32_t slot = 0) const;
  // Nobody changes the picture from now on. One beyond the limit is not kept, and the slot stays as it is.
  void Keep(std::vector<uint8_t> key, const ZelRef<CZelImage>& image, uint32_t slot = 0) const;
  void Drop() const;

  static constexpr uint32_t kCertaintyMap = 100, kShiftMap = 101;  // no picture is halved that often
  static constexpr uint64_t kLimit = 512u << 20;
};

}  // namespace zel
