/*
 * Turns a description of IFDs into the bytes of a TIFF file. The methods of Ifd only collect
 * entries; places are given when WriteTiff runs a TiffWriter over the chain. It writes the header,
 * then each IFD with its longer values and nested IFDs behind it, and last the data blocks.
 * Offsets are patched in once their targets have a place, and the places of maker notes and data
 * blocks are noted by name in the PhotoFile.
 */
#include "tests/support/tiff_file.h"

#include <algorithm>
#include <deque>

namespace zel::test {

Ifd& Ifd::Numbers(uint16_t tag, uint16_t type, std::vector<uint32_t> values) {
  // Type 5 is a rational, two numbers for each value: {1, 200} counts as 1.
  const auto count = static_cast<uint32_t>(type == 5 ? values.size() / 2 : values.size());
  entries_.push_back({tag, type, count, std::move(values), {}, Link::None, {}, {}, -1});
  return *this;
}

Ifd& Ifd::Text(uint16_t tag, const std::string& text) {
  // The range takes in the zero that c_str ends with, so "Ab" gives 3 bytes and a count of 3.
  return Bytes(tag, {text.c_str(), text.c_str() + text.size() + 1}, 2);
}

Ifd& Ifd::Bytes(uint16_t tag, std::vector<uint8_t> bytes, uint16_t type) {
  // Counts bytes whatever the type, so the type should be one whose values are a single byte.
  const auto count = static_cast<uint32_t>(bytes.size());
  entries_.push_back({tag, type, count, {}, std::move(bytes), Link::None, {}, {}, -1});
  return *this;
}

Ifd& Ifd::Sub(uint16_t tag, Ifd ifd) {
  // The 0 is never written: PutIfd follows the link and puts the nested IFD's offset there.
  entries_.push_back({tag, 4, 1, {0}, {}, Link::SubIfd, {}, {std::move(ifd)}, -1});
  return *this;
}

Ifd& Ifd::MakerNote(Ifd ifd, int64_t recordedAt) {
  // The count stays 0 until PutIfd knows how long the note became.
  entries_.push_back({0x927C, 7, 0, {}, {}, Link::MakerNote, "maker note", {std::move(ifd)}, recordedAt});
  return *this;
}

Ifd& Ifd::Data(const std::string& name, uint16_t offsetTag, uint16_t sizeTag, std::vector<uint8_t> bytes) {
  // A sizeTag of 0 leaves the size entry out. Names are keys in `places`: of two blocks with one
  // name, the later place stays.
  if (sizeTag != 0) Long(sizeTag, {static_cast<uint32_t>(bytes.size())});
  entries_.push_back({offsetTag, 4, 1, {0}, std::move(bytes), Link::DataOffset, name, {}, -1});
  return *this;
}

// Good for one Write, which moves the results out. It keeps a reference to the options and
// pointers into the chain, so both must outlive that call.
class TiffWriter {
 public:
  explicit TiffWriter(const TiffOptions& options) : options_(options) {}

  PhotoFile Write(const std::vector<Ifd>& chain) {
    PutText(options_.order == ByteOrder::Little ? "II" : "MM");
    Put<uint16_t>(42, options_.order);
    // The first IFD follows the extra bytes: with 10 of them it starts at 18.
    Put<uint32_t>(static_cast<uint32_t>(8 + options_.headerExtra.size()), options_.order);
    out_.insert(out_.end(), options_.headerExtra.begin(), options_.headerExtra.end());
    for (size_t i = 0; i < chain.size(); ++i) {
      const size_t next = PutIfd(chain[i], options_.order);
      // The last IFD keeps the zero that PutIfd left there, which ends the chain.
      if (i + 1 < chain.size()) Patch<uint32_t>(next, static_cast<uint32_t>(out_.size()), options_.order);
    }
    // Runs after every IFD, nested ones too, has added its blocks. Each offset is written in the
    // byte order of the IFD that holds it, which in a maker note may differ from the file's.
    for (const auto& [entry, field, order] : data_) {
      Patch<uint32_t>(field, static_cast<uint32_t>(out_.size()), order);
      file_.places[entry->name] = {out_.size(), entry->bytes.size()};
      out_.insert(out_.end(), entry->bytes.begin(), entry->bytes.end());
    }
    file_.bytes = std::move(out_);
    return std::move(file_);
  }

 private:
  struct OpenData {
    const Ifd::Entry* entry;
    size_t field;
    ByteOrder order;
  };

  template <class T>
  void Put(T value, ByteOrder order) {
    out_.resize(out_.size() + sizeof(T));
    StoreAs<T>(out_.data() + out_.size() - sizeof(T), value, order);
  }
  void PutText(const char* text) { out_.insert(out_.end(), text, text + std::strlen(text)); }
  template <class T>
  void Patch(size_t at, T value, ByteOrder order) {
    StoreAs<T>(out_.data() + at, value, order);
  }

  static std::vector<uint8_t> ValueBytes(const Ifd::Entry& entry, ByteOrder order) {
    if (entry.numbers.empty()) return entry.bytes;
    ByteWriter bytes(order);
    for (const uint32_t number : entry.numbers) {
      // Type 3 takes 2 bytes and cuts larger numbers; the others here take 4, a rational thus 8.
      if (entry.type == 3) {
        bytes.Put(static_cast<uint16_t>(number));
      } else {
        bytes.Put(number);
      }
    }
    return bytes.Take();
  }

  // Answers the place of the next-IFD offset.
  size_t PutIfd(const Ifd& ifd, ByteOrder order) {
    std::vector<const Ifd::Entry*> entries;
    for (const auto& entry : ifd.entries_) entries.push_back(&entry);
    // TIFF wants entries in ascending order of tags. Entries with the same tag stay in the order
    // they were added.
    std::stable_sort(entries.begin(), entries.end(), [](auto* a, auto* b) { return a->tag < b->tag; });

    const size_t start = out_.size();
    Put<uint16_t>(static_cast<uint16_t>(entries.size()), order);
    // Makes room for the whole table at once, zeroed, so that values land behind it: 3 entries
    // take 2 + 36 + 4 = 42 bytes. The buffer may move as it grows, so places are kept as offsets,
    // not pointers.
    out_.resize(start + 2 + entries.size() * 12 + 4);
    for (size_t i = 0; i < entries.size(); ++i) {
      const Ifd::Entry& entry = *entries[i];
      const size_t at = start + 2 + i * 12;
      Patch<uint16_t>(at, entry.tag, order);
      Patch<uint16_t>(at + 2, entry.type, order);
      Patch<uint32_t>(at + 4, entry.count, order);
      if (entry.link == Ifd::Link::DataOffset) {
        data_.push_back({&entry, at + 8, order});
        continue;
      }
      if (entry.link == Ifd::Link::None) {
        const auto value = ValueBytes(entry, order);
        // Up to 4 bytes stand in the entry itself, from its left end: two shorts fit, three go
        // behind the table and leave an offset here.
        if (value.size() <= 4) {
          std::copy(value.begin(), value.end(), out_.begin() + static_cast<ptrdiff_t>(at) + 8);
          continue;
        }
        Patch<uint32_t>(at + 8, static_cast<uint32_t>(out_.size()), order);
        out_.insert(out_.end(), value.begin(), value.end());
      } else {
        const size_t place = out_.size();
        Patch<uint32_t>(at + 8, static_cast<uint32_t>(place), order);
        const ByteOrder inner = entry.link == Ifd::Link::MakerNote ? options_.makerNoteOrder : order;
        PutIfd(entry.ifd.front(), inner);
        // The closing 8 bytes look like a TIFF header, in the note's own order. A recordedAt of 0
        // or more names another place than the real one, while offsets inside the note still count
        // from this file's start. The count is patched last, as it includes these bytes.
        if (entry.link == Ifd::Link::MakerNote) {
          PutText(inner == ByteOrder::Little ? "II" : "MM");
          Put<uint16_t>(42, inner);
          Put<uint32_t>(static_cast<uint32_t>(entry.recordedAt < 0 ? static_cast<int64_t>(place) : entry.recordedAt),
                        inner);
          Patch<uint32_t>(at + 4, static_cast<uint32_t>(out_.size() - place), order);
          file_.places[entry.name] = {place, out_.size() - place};
        }
      }
      // TIFF offsets must be even. The padding comes after the entry's count is set and is not
      // part of it.
      if (out_.size() % 2 != 0) out_.push_back(0);
    }
    // For nested IFDs nobody takes this answer, so their next offset stays zero.
    return start + 2 + entries.size() * 12;
  }

  const TiffOptions& options_;
  std::vector<uint8_t> out_;
  std::deque<OpenData> data_;
  PhotoFile file_;
};

PhotoFile WriteTiff(const std::vector<Ifd>& chain, const TiffOptions& options) {
  return TiffWriter(options).Write(chain);
}

}  // namespace zel::test
