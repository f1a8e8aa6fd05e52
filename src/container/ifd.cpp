/*
 * Reads TIFF tables of either byte order and turns their values into little-endian bytes. ReadIfd
 * loads one table and passes its entries to SetMetadataByTagGroup, and LoadTagValue fetches the
 * bytes that an entry holds or points to; both ask the setter's MayRead before larger reads. An
 * entry keeps its four field bytes as stored, together with their order, so they are interpreted
 * only on use. FirstIfdOfTiff and StripsOfTiff need just a source and no setter.
 */
#include "container/ifd.h"

#include <algorithm>

#include "container/tags.h"

namespace zel {
namespace {

constexpr uint64_t kLargestValue = 1'048'576'000;  // no block of the engine is larger

// Bytes left over at the end, fewer than one element, stay as they are.
template <class T>
void SwapEach(std::vector<uint8_t>& bytes) {
  for (size_t i = 0; i + sizeof(T) <= bytes.size(); i += sizeof(T))
    StoreAs<T>(bytes.data() + i, LoadAs<T>(bytes.data() + i, ByteOrder::Big));
}

IfdEntry EntryAt(const ByteView& ifd, size_t at) {
  IfdEntry entry{ifd.Get<uint16_t>(at), ifd.Get<uint16_t>(at + 2), ifd.Get<uint32_t>(at + 4), {}, ifd.order()};
  std::copy_n(ifd.data() + at + 8, sizeof entry.field, entry.field);
  return entry;
}

// The values of a tag, of 16 or 32 bits; none without it.
std::vector<uint32_t> NumbersOf(ByteSource& source, const std::vector<IfdEntry>& ifd, uint16_t tag) {
  // Bounds what a damaged count can ask for: 1,048,576 numbers, or 4 MiB.
  constexpr uint32_t kMost = 1 << 20;
  const auto entry = std::ranges::find(ifd, tag, &IfdEntry::tag);
  if (entry == ifd.end()) return {};
  std::vector<uint32_t> numbers(std::min(entry->count, kMost));
  const bool isShort = entry->type == 3;
  const uint64_t size = numbers.size() * (isShort ? 2 : 4);
  // Two shorts take 4 bytes and sit in the field itself; three take 6, and the field is then their
  // offset.
  const std::vector<uint8_t> list = size > sizeof entry->field
                                        ? source.ReadBlock(LoadAs<uint32_t>(entry->field, entry->order), size)
                                        : std::vector<uint8_t>(std::begin(entry->field), std::end(entry->field));
  const ByteView view(list, entry->order);
  for (size_t i = 0; i < numbers.size(); ++i)
    numbers[i] = isShort ? view.GetOr<uint16_t>(2 * i, 0) : view.GetOr<uint32_t>(4 * i, 0);
  return numbers;
}

}  // namespace

uint32_t TiffElementSize(uint16_t type) {
  // Indexed by the TIFF type number: type 3, a short, has 2 bytes, and type 5, a fraction, has 8.
  constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  return type < std::size(kSizes) ? kSizes[type] : 0;
}

// Widened before multiplying, as 8 bytes times a large count does not fit into 32 bits.
uint64_t IfdEntry::ValueSize() const { return uint64_t{TiffElementSize(type)} * count; }

uint32_t IfdEntry::Value() const {
  switch (ValueSize()) {
    case 1:
      return field[0];
    case 2:
      return LoadAs<uint16_t>(field, order);
    default:
      // For values longer than four bytes this is their offset.
      return LoadAs<uint32_t>(field, order);
  }
}

std::optional<ByteOrder> ByteOrderMark(const uint8_t* bytes) {
  if (bytes[0] == 'I' && bytes[1] == 'I') return ByteOrder::Little;
  if (bytes[0] == 'M' && bytes[1] == 'M') return ByteOrder::Big;
  return std::nullopt;
}

std::optional<ByteOrder> ByteOrderMarkAt(ByteSource& source, uint64_t offset) {
  uint8_t mark[2];
  source.Read(offset, mark, 2);
  return ByteOrderMark(mark);
}

uint32_t ReadIfd(CMetaDataSetter& setter, IfdGroup group, ByteOrder order, uint64_t offset) {
  ByteSource& source = setter.source();
  const size_t entries = source.Get<uint16_t>(offset, order);
  // Twelve bytes per entry and four for the link to the next IFD. A refusal answers 0, which a
  // caller sees as the end of the chain.
  if (!setter.MayRead(entries * 12 + 4)) return 0;
  // What a cut file does not have reads as entries of tag 0, which nobody takes.
  const std::vector<uint8_t> body = source.ReadBlock(offset + 2, entries * 12 + 4);
  const ByteView bytes(body, order);
  for (size_t at = 0; at < entries * 12 && at + 12 <= body.size(); at += 12)
    SetMetadataByTagGroup(setter, group, EntryAt(bytes, at));
  return bytes.GetOr<uint32_t>(entries * 12, 0);
}

std::vector<uint8_t> LoadTagValue(CMetaDataSetter& setter, const IfdEntry& entry, bool ofMakerNote) {
  const uint64_t size = entry.ValueSize();
  if (size == 0) return {};
  std::vector<uint8_t> value;
  if (size <= 4) {
    value.assign(entry.field, entry.field + size);
  } else {
    ByteSource& source = setter.source();
    // Signed, because the correction for maker notes can take the sum below zero, which is tested
    // next.
    int64_t offset = static_cast<int64_t>(setter.tiffBase) + LoadAs<uint32_t>(entry.field, entry.order);
    if (ofMakerNote) offset += setter.makerNoteCorrection;
    if (offset < 0 || static_cast<uint64_t>(offset) >= source.length() || size > source.length() ||
        size >= kLargestValue || !setter.MayRead(size))
      return {};
    // Reached only after the tests above, so a damaged count cannot make the buffer larger than
    // the file.
    value.resize(size);
    source.Read(static_cast<uint64_t>(offset), value.data(), value.size());
  }
  // The elements of a maker note follow makerNoteOrder, while the offset above was read in the
  // entry's own order.
  if ((ofMakerNote ? setter.makerNoteOrder : entry.order) == ByteOrder::Big) {
    const uint32_t element = TiffElementSize(entry.type);
    // Swapping all 8 bytes at once would exchange numerator and denominator. As two halves, 1/200
    // stored as 00 00 00 01 00 00 00 C8 becomes 01 00 00 00 C8 00 00 00.
    const bool isFraction = entry.type == 5 || entry.type == 10;  // two numbers
    if (element == 2) SwapEach<uint16_t>(value);
    if (element == 4 || isFraction) SwapEach<uint32_t>(value);
    if (element == 8 && !isFraction) SwapEach<uint64_t>(value);
  }
  return value;
}

std::vector<IfdEntry> FirstIfdOfTiff(ByteSource& source) {
  const auto order = ByteOrderMarkAt(source, 0);
  if (!order) return {};
  const uint64_t ifd = source.Get<uint32_t>(4, *order);
  const std::vector<uint8_t> body = source.ReadBlock(ifd + 2, uint64_t{12} * source.Get<uint16_t>(ifd, *order));
  const ByteView bytes(body, *order);
  std::vector<IfdEntry> entries;
  for (size_t at = 0; at + 12 <= body.size(); at += 12) entries.push_back(EntryAt(bytes, at));
  return entries;
}

std::vector<FilePart> StripsOfTiff(ByteSource& source) {
  const auto ifd = FirstIfdOfTiff(source);
  const auto starts = NumbersOf(source, ifd, tag::StripOffsets), sizes = NumbersOf(source, ifd, tag::StripByteCounts);
  std::vector<FilePart> strips;
  // Starts and sizes pair up by index; with four starts and three sizes, the fourth start is
  // dropped.
  for (size_t i = 0; i < std::min(starts.size(), sizes.size()); ++i) strips.push_back({starts[i], sizes[i]});
  return strips;
}

}  // namespace zel
