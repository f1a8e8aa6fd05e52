// IFDs and their entries, and what the entries of one IFD say about its picture.
#include <algorithm>

#include "codec/files/exif_records.h"

namespace zel::codec {
namespace {

// Upper bound on the offsets and byte counts that are read. A picture that needs more than 4194304
// strips is left with too few offsets, and SettleStrips calls it corrupt.
constexpr uint64_t kMaxStrips = 1 << 22;

// All values of an entry as numbers; nothing where they do not lie inside the TIFF data.
std::vector<uint32_t> Numbers(const ExifReaderContext& reader, const TiffEntry& entry, uint64_t most) {
  const uint32_t size = TiffTypeSize(entry.type);
  // Rationals and doubles fall out by their size of 8. Floats have the size of a LONG, so they
  // need the test for type 11.
  if (size == 0 || size > 4 || entry.type == 11) return {};
  const uint64_t count = std::min<uint64_t>(entry.count, most), end = reader.tiff_end - reader.tiff_base;
  // Compared before anything is allocated, so a false count costs no memory. The first test keeps
  // the subtraction from wrapping. With 1000 bytes of TIFF data and values at 990, three LONGs
  // need 12 bytes where 10 remain, and the entry yields nothing.
  if (entry.where > end || count * size > end - entry.where) return {};
  std::vector<uint8_t> bytes(count * size);
  if (!reader.ReadTiff(entry.where, bytes.data(), bytes.size())) return {};
  std::vector<uint32_t> numbers(count);
  for (uint64_t i = 0; i < count; ++i) {
    const uint8_t* at = bytes.data() + i * size;
    numbers[i] = size == 1 ? *at : size == 2 ? LoadAs<uint16_t>(at, reader.order) : LoadAs<uint32_t>(at, reader.order);
  }
  return numbers;
}

// Collected while the entries are read and judged only afterwards by SettleStrips, because the
// number of strips depends on height and rows per strip.
struct StripTags {
  std::vector<uint32_t> offsets, bytes;
};

// Tags whose number is taken over as it is.
struct PlainTag {
  uint32_t tag;
  uint32_t TiffPicture::*value;
};
// A tag that is absent or unreadable leaves its field as it was, so the defaults of TiffPicture
// count, apart from rows_per_strip, which ParseRecord presets.
constexpr PlainTag kPlainTags[] = {
    {256, &TiffPicture::width},      {257, &TiffPicture::height},    {262, &TiffPicture::photometric},
    {266, &TiffPicture::fill_order}, {277, &TiffPicture::samples},   {278, &TiffPicture::rows_per_strip},
    {284, &TiffPicture::planar},     {317, &TiffPicture::predictor}, {339, &TiffPicture::sample_format},
};

// Lists and tables are handled by the first switch and return there. What is left is read as at
// most four numbers, of which the first is usually the value. If a tag occurs twice, the later
// entry wins.
void TakeEntry(const ExifReaderContext& reader, const TiffEntry& entry, ExifImageRecord& record, StripTags& strips) {
  TiffPicture& picture = record.picture;
  switch (entry.tag) {
    case 273:
      strips.offsets = Numbers(reader, entry, kMaxStrips);
      return;
    case 279:
      strips.bytes = Numbers(reader, entry, kMaxStrips);
      return;
    case 320: {
      // The map holds all reds, then all greens, then all blues, with 16 bits each. Colours are
      // stored blue first with the upper 8 bits: of 256 colours, number 5 takes its blue from
      // map[2 * 256 + 5], which is map[517]. Numbers left over when the size is no multiple of
      // three are dropped.
      const std::vector<uint32_t> map = Numbers(reader, entry, 3 * 65536);
      const size_t colours = map.size() / 3;
      picture.colours.resize(colours);
      for (size_t i = 0; i < colours; ++i) {
        for (size_t c = 0; c < 3; ++c) picture.colours[i][c] = static_cast<uint8_t>(map[(2 - c) * colours + i] >> 8);
      }
      return;
    }
    case 347:
      // Only the place is noted, counted from the start of the file instead of the TIFF data. The
      // tables themselves are not read here.
      picture.tables_offset = reader.tiff_base + entry.where;
      picture.tables_bytes = entry.count;
      return;
    default:
      break;
  }
  const std::vector<uint32_t> values = Numbers(reader, entry, 4);
  if (values.empty()) return;
  const uint32_t value = values[0];
  const auto plain = std::ranges::find(kPlainTags, entry.tag, &PlainTag::tag);
  if (plain != std::end(kPlainTags)) picture.*plain->value = value;
  switch (entry.tag) {
    case 258:
      // One depth must hold for all samples. Depths of 5, 6 and 5 give 255, which SettleStrips
      // lets pass as a depth.
      picture.bits = std::ranges::count(values, value) == std::ssize(values) ? value : 255;
      break;
    case 259:
      record.compression = value;
      break;
    case 513:
      // Kept as the entry has it, relative to the TIFF data, whereas strip offsets get tiff_base
      // added.
      record.jpeg_offset = value;
      break;
    case 514:
      record.jpeg_length = value;
      break;
    case 530:
      picture.chroma_h = value;
      picture.chroma_v = values.size() > 1 ? values[1] : value;
      break;
    default:
      break;
  }
}

// Whether the record describes rows of pixels, and where they lie.
CodecStatus SettleStrips(const ExifReaderContext& reader, const StripTags& tags, ExifImageRecord& record) {
  TiffPicture& picture = record.picture;
  // A zero in rows_per_strip has to be refused here, since it is the divisor below.
  if (picture.width == 0 || picture.height == 0 || picture.rows_per_strip == 0 || tags.offsets.empty())
    return kCodecCorrupt;
  if (picture.bits == 0 || picture.bits > 255) return kCodecCorrupt;
  // Without tag 278 the value is UINT32_MAX and shrinks to the height, which makes one strip. A
  // height of 1000 with 300 rows per strip gives (1000 + 299) / 300 = 4 strips, the last with 100
  // rows.
  picture.rows_per_strip = std::min(picture.rows_per_strip, picture.height);
  const uint64_t strips = (uint64_t{picture.height} + picture.rows_per_strip - 1) / picture.rows_per_strip;
  // Surplus offsets are ignored, missing ones are an error. The test comes before the resize, so a
  // huge height cannot ask for more strips than offsets were read.
  if (tags.offsets.size() < strips) return kCodecCorrupt;
  picture.strips.resize(strips);
  for (size_t i = 0; i < strips; ++i) {
    // Without byte counts a packed strip may reach as far as the file does.
    picture.strips[i] = {reader.tiff_base + tags.offsets[i], i < tags.bytes.size() ? tags.bytes[i] : UINT32_MAX};
  }
  // Other pictures keep a single level. The count of halvings may be 0 for a small picture, hence
  // the lower bound of 1.
  if (picture.compression == kTiffUncompressed && picture.photometric == 2 && picture.planar == 1) {
    record.levels = std::max(1U, ExifCountHalvings(picture.width, picture.height));
  }
  return kCodecOk;
}

// Fills the record once. `tags` and `strips` are separate results: a thumbnail that names only a
// JPEG stream has readable tags but no strips, so `strips` fails while ExifFindRecord still
// succeeds.
void ParseRecord(const ExifReaderContext& reader, ExifImageRecord& record, bool jpeg_stream) {
  // Set before anything can fail, so a failure is remembered in the record and the IFD is not read
  // again.
  record.parsed = true;
  if (!record.ifd) {
    record.tags = record.strips = kCodecNotFound;
    return;
  }
  TiffIfd ifd;
  record.tags = record.strips = IfdOpenFirst(&reader, *record.ifd, ifd);
  if (Failed(record.tags)) return;
  if (jpeg_stream) return;  // the stream speaks for itself
  if (ifd.entries.empty() && ifd.next == 0) {
    record.tags = record.strips = kCodecCorrupt;
    return;
  }
  TiffPicture& picture = record.picture;
  picture.order = reader.order;
  picture.rows_per_strip = UINT32_MAX;
  record.compression = 0;
  StripTags strips;
  for (const TiffEntry& entry : ifd.entries) TakeEntry(reader, entry, record, strips);
  // Some thumbnails say only where their JPEG stream lies.
  if (record.compression == 0) record.compression = record.jpeg_offset ? kTiffJpegStream : kTiffUncompressed;
  // SettleStrips tests this copy when it chooses the levels, so it must be set before that call.
  picture.compression = record.compression;
  if (picture.samples > 4 || picture.samples == 0) {
    record.tags = record.strips = kCodecNotSupported;
    return;
  }
  record.strips = SettleStrips(reader, strips, record);
}

}  // namespace

// Type 0 and types above 12 have size 0, which Numbers and IfdReadValues take as unreadable.
uint32_t TiffTypeSize(uint16_t type) {
  constexpr uint8_t kSizes[13] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  return type < 13 ? kSizes[type] : 0;
}

CodecStatus ExifFindRecord(ExifReaderContext* reader, uint32_t index, ExifImageRecord*& record) {
  if (!IsReader(reader)) return kCodecBadHandle;
  if (index >= reader->records.size()) return kCodecBadParameter;
  if (reader->kind == kExifKindBlock) return kCodecWrongState;
  if ((reader->kind == kExifKindJpeg || reader->kind == kExifKindJfif) && index > 0) return kCodecWrongState;
  record = &reader->records[index];
  const bool jpeg_stream = reader->IsJpegFile() && index == 0;
  if (!record->parsed) ParseRecord(*reader, *record, jpeg_stream);
  // `record` is set even if its tags failed. The main picture of a JPEG file succeeds regardless
  // of its IFD, because its stream can be decoded without one.
  return jpeg_stream ? kCodecOk : record->tags;
}

// Reads the count, the entries of 12 bytes each and the offset of the next IFD. Offsets are
// relative to the TIFF data. `ifd` is replaced only on success, so callers keep their old one
// after a failure.
CodecStatus IfdOpenFirst(const ExifReaderContext* reader, uint64_t offset, TiffIfd& ifd) try {
  if (!IsReader(reader)) return kCodecBadHandle;
  uint8_t number[4];
  if (!reader->ReadTiff(offset, number, 2)) return kCodecCorrupt;
  const uint64_t count = LoadAs<uint16_t>(number, reader->order);
  std::vector<uint8_t> bytes(12 * count);
  if (!reader->ReadTiff(offset + 2, bytes.data(), bytes.size())) return kCodecCorrupt;
  TiffIfd result{offset, 0, std::vector<TiffEntry>(count)};
  for (uint64_t i = 0; i < count; ++i) {
    const uint8_t* at = bytes.data() + 12 * i;
    TiffEntry& entry = result.entries[i];
    entry.tag = LoadAs<uint16_t>(at, reader->order);
    entry.type = LoadAs<uint16_t>(at + 2, reader->order);
    entry.count = LoadAs<uint32_t>(at + 4, reader->order);
    // An unknown type becomes 0. Its entry can still be found by tag, but its values cannot be
    // read.
    if (entry.type > 12) entry.type = 0;
    // Up to 4 bytes stand in the entry itself: two SHORTs do, three SHORTs lie elsewhere. For an
    // IFD at 8, the value field of entry 1 is at 8 + 2 + 12 + 8 = 30. Either way `where` says
    // where the values are, so readers need not distinguish the cases.
    const bool inside = uint64_t{TiffTypeSize(entry.type)} * entry.count <= 4;
    entry.where = inside ? offset + 2 + 12 * i + 8 : LoadAs<uint32_t>(at + 8, reader->order);
  }
  // Data that ends right behind the entries is accepted, and counts as having no further IFD.
  if (reader->ReadTiff(offset + 2 + 12 * count, number, 4)) result.next = LoadAs<uint32_t>(number, reader->order);
  ifd = std::move(result);
  return kCodecOk;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
}

CodecStatus IfdOpenNext(const ExifReaderContext* reader, const TiffIfd& previous, TiffIfd& ifd) {
  return previous.next == 0 ? kCodecNotFound : IfdOpenFirst(reader, previous.next, ifd);
}

CodecStatus IfdOpenSub(const ExifReaderContext* reader, const TiffIfd& parent, uint16_t tag, TiffIfd& ifd) {
  TiffEntry entry;
  if (const CodecStatus status = IfdFindEntry(reader, parent, tag, entry); Failed(status)) return status;
  uint32_t offset = 0;
  // A pointer to an IFD must be a single LONG. Any other form is refused before the read, which
  // has room for just 4 bytes.
  if (entry.type != 4 || entry.count != 1) return kCodecCorrupt;
  const CodecStatus status = IfdReadValues(reader, entry, &offset, sizeof offset);
  return Failed(status) ? status : IfdOpenFirst(reader, offset, ifd);
}

CodecStatus ExifOpenExifIfd(const ExifReaderContext* reader, TiffIfd& ifd) {
  if (!IsReader(reader)) return kCodecBadHandle;
  if ((reader->kind & 4) == 0 || !reader->records[0].ifd) return kCodecBadParameter;
  TiffIfd root;
  // Reads IFD0 afresh, because the record keeps what was drawn from the entries and not the
  // entries themselves.
  const CodecStatus status = IfdOpenFirst(reader, *reader->records[0].ifd, root);
  return Failed(status) ? status : IfdOpenSub(reader, root, 34665, ifd);
}

CodecStatus IfdFindEntry(const ExifReaderContext* reader, const TiffIfd& ifd, uint16_t tag, TiffEntry& entry) {
  if (!IsReader(reader)) return kCodecBadHandle;
  for (const TiffEntry& candidate : ifd.entries) {
    if (candidate.tag == tag) {
      entry = candidate;
      return kCodecOk;
    }
    // Entries are sorted by tag, so a larger one ends the search early. Files that break this
    // order need kExifUnsortedEntries, or a tag behind a larger one is not found.
    if (candidate.tag > tag && (reader->mode & kExifUnsortedEntries) == 0) break;
  }
  return kCodecNotFound;
}

CodecStatus IfdReadValues(const ExifReaderContext* reader, const TiffEntry& entry, void* values, uint64_t room) {
  if (!IsReader(reader) || !values) return kCodecBadHandle;
  const uint32_t size = TiffTypeSize(entry.type);
  if (size == 0) return kCodecCorrupt;
  if (entry.type > 10) return kCodecBadParameter;
  // Rounded down to whole values: a room of 10 bytes takes one rational of 8. Values that do not
  // fit are left out without an error, so the caller has to compare entry.count with its room.
  const uint64_t bytes = std::min<uint64_t>(uint64_t{size} * entry.count, room / size * size);
  if (!reader->ReadTiff(entry.where, values, bytes)) return kCodecCorrupt;
  auto* at = static_cast<uint8_t*>(values);
  const uint32_t number = size == 8 ? 4 : size;  // rationals are pairs of numbers
  // Converts in place from the byte order of the file. Values of a single byte need no change and
  // skip the loop.
  for (uint64_t i = 0; number > 1 && i < bytes; i += number) {
    if (number == 2) {
      StoreAs(at + i, LoadAs<uint16_t>(at + i, reader->order));
    } else {
      StoreAs(at + i, LoadAs<uint32_t>(at + i, reader->order));
    }
  }
  return kCodecOk;
}

}  // namespace zel::codec
