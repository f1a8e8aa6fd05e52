// Builds TIFF structures for tests: IFDs with values of either byte order, sub-IFDs, maker notes and the image data
// that entries point to. Answers the place of everything it wrote, so that tests compare exact numbers.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace zel::test {

struct Place {
  uint64_t offset = 0;
  uint64_t size = 0;
};

struct PhotoFile {
  std::vector<uint8_t> bytes;
  std::map<std::string, Place> places;  // "main", "preview", "thumbnail", "maker note" ...

  Place at(const std::string& name) const { return places.at(name); }
  // Where an embedded block went: its places count from the file's start.
  void TakeOver(const PhotoFile& part, uint64_t offset) {
    for (const auto& [name, place] : part.places) places[name] = {offset + place.offset, place.size};
  }
};

class Ifd {
 public:
  Ifd& Short(uint16_t tag, std::vector<uint32_t> values) { return Numbers(tag, 3, std::move(values)); }
  Ifd& Long(uint16_t tag, std::vector<uint32_t> values) { return Numbers(tag, 4, std::move(values)); }
  Ifd& Rational(uint16_t tag, uint32_t numerator, uint32_t denominator) {
    return Numbers(tag, 5, {numerator, denominator});
  }
  Ifd& Text(uint16_t tag, const std::string& text);  // with its closing zero
  Ifd& Bytes(uint16_t tag, std::vector<uint8_t> bytes, uint16_t type = 7);
  // An IFD that the entry points to.
  Ifd& Sub(uint16_t tag, Ifd ifd);
  // Exif tag 0x927C: an IFD whose last 8 bytes tell where it stood when it was written (`recordedAt`, else its place).
  Ifd& MakerNote(Ifd ifd, int64_t recordedAt = -1);
  // Data behind all IFDs, with the two entries that tell its offset and its size.
  Ifd& Data(const std::string& name, uint16_t offsetTag, uint16_t sizeTag, std::vector<uint8_t> bytes);

 private:
  friend class TiffWriter;
  enum class Link { None, SubIfd, MakerNote, DataOffset };
  struct Entry {
    uint16_t tag;
    uint16_t type;
    uint32_t count;
    std::vector<uint32_t> numbers;
    std::vector<uint8_t> bytes;
    Link link = Link::None;
    std::string name;
    std::vector<Ifd> ifd;
    int64_t recordedAt = -1;
  };
  Ifd& Numbers(uint16_t tag, uint16_t type, std::vector<uint32_t> values);
  std::vector<Entry> entries_;
};

struct TiffOptions {
  ByteOrder order = ByteOrder::Little;
  ByteOrder makerNoteOrder = ByteOrder::Little;
  std::vector<uint8_t> headerExtra;  // between the 8 bytes of the header and the first IFD
};

// The header and a chain of IFDs.
PhotoFile WriteTiff(const std::vector<Ifd>& chain, const TiffOptions& options = {});

}  // namespace zel::test
