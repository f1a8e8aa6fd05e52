// Opening: what kind of file it is, where its TIFF data lie and how many pictures they describe.
#include "codec/files/exif_reader.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "codec/files/exif_records.h"

namespace zel::codec {
namespace {

// Turns a file, a memory range or a bare block into a reader with one record for each picture
// slot. The first two bytes decide between OpenTiff and OpenJpeg; blocks go to OpenTiff directly.
// For JPEG, WalkMarkers looks for the Exif segment, and tiff_base and tiff_end are set from it
// before ReadChain runs, because ReadTiff measures its offsets against them. The IFD offsets then
// go into the records, and CheckExifIfd looks in the first for an Exif IFD. A reader reaches the
// caller only when all this succeeds.
constexpr uint32_t kMaxIfds = 65535;
constexpr uint16_t kExifIfdTag = 34665;

// The positions count from the start of the source, with exif at the TIFF header behind the
// segment's name.
struct MarkerWalk {
  uint32_t kind = 0;  // bit 1: JFIF, bit 2: Exif
  uint64_t exif = 0, exif_end = 0;
  uint32_t levels = 1;
};

// Reads files in pages, as a walk asks for a few bytes at a time.
class PagedSource {
 public:
  explicit PagedSource(const TiffSource& source) : size(source.size), source_(source) {}

  bool Read(uint64_t offset, void* to, uint64_t count) {
    // Written as a subtraction because offset + count could overflow.
    if (offset > size || count > size - offset) return false;
    if (offset < start_ || offset + count > start_ + held_) {
      // The page starts at the wanted offset, not at a multiple of 4096: offset 5000 in a source
      // of 6000 bytes holds 1000. A failed read leaves held_ at 0, so nothing stale is served, and
      // a request larger than a page is refused.
      held_ = std::min<uint64_t>(sizeof page_, size - offset);
      start_ = offset;
      if (!source_.Read(offset, page_, held_)) held_ = 0;
      if (count > held_) return false;
    }
    std::memcpy(to, page_ + (offset - start_), count);
    return true;
  }
  const uint64_t size;

 private:
  const TiffSource& source_;
  uint8_t page_[4096];
  uint64_t start_ = 0, held_ = 0;
};

CodecStatus WalkMarkers(PagedSource source, MarkerWalk& walk) {
  // Behind the two bytes of the start marker, which Open has checked.
  uint64_t at = 2;
  for (;;) {
    uint8_t head[4];
    if (!source.Read(at, head, 2) || head[0] != 0xFF) return kCodecNotFound;
    // Fill bytes of 0xFF may stand before a marker. Moving along with them keeps the marker code
    // at at + 1 and the length at at + 2.
    for (; head[1] == 0xFF; ++at) {
      if (!source.Read(at + 2, head + 1, 1)) return kCodecNotFound;
      if (head[1] < 0xC0) return kCodecNotFound;
    }
    if (!source.Read(at + 2, head + 2, 2)) return kCodecNotFound;
    const uint8_t marker = head[1];
    const uint64_t length = LoadAs<uint16_t>(head + 2, ByteOrder::Big), data = at + 4;
    if (length < 2) return kCodecNotFound;  // would step backwards
    // A frame header ends the walk with success, so an Exif segment counts only if it stands
    // before it. Behind the precision byte come height and width, two bytes each.
    if (marker >= 0xC0 && marker <= 0xC3) {
      uint8_t frame[5];
      if (marker <= 0xC1 && source.Read(data, frame, 5)) {
        // At least 4 levels: full, half, quarter and eighth. 4000 by 3000 gives 5, the smallest
        // 250 by 187.
        walk.levels = std::max(4U, ExifCountHalvings(LoadAs<uint16_t>(frame + 3, ByteOrder::Big),
                                                     LoadAs<uint16_t>(frame + 1, ByteOrder::Big)));
      }
      return kCodecOk;
    }
    if (marker >= 0xD0 && marker <= 0xDA && marker != 0xD8) return kCodecNotFound;
    uint8_t name[6] = {};
    if (marker == 0xE1 && length >= 33 && (walk.kind & 4) == 0 && source.Read(data, name, 6) &&
        std::memcmp(name, "Exif", 5) == 0) {
      walk.kind |= 4;
      walk.exif = data + 6;
      // The length includes its own 2 bytes and the 6 of the name, hence 8. A segment at 2 with
      // length 1000 has its TIFF data from 12 to 1004. The cap holds a length that runs past the
      // source.
      walk.exif_end = std::min(walk.exif + length - 8, source.size);
    }
    if (marker == 0xE0 && source.Read(data, name, 5) && std::memcmp(name, "JFIF", 5) == 0) walk.kind |= 2;
    at += 2 + length;
  }
}

// The header of the TIFF data and the chain of its IFDs, at most `most` of them.
CodecStatus ReadChain(ExifReaderContext& reader, uint32_t most, std::vector<uint64_t>& ifds) {
  uint8_t header[8];
  if (!reader.ReadTiff(0, header, 8)) return kCodecCorrupt;
  // Both bytes of a valid mark are equal, so it can be loaded before the order is known.
  reader.order_mark = LoadAs<uint16_t>(header);
  if (reader.order_mark != 0x4949 && reader.order_mark != 0x4D4D) return kCodecCorrupt;
  reader.order = reader.order_mark == 0x4949 ? ByteOrder::Little : ByteOrder::Big;
  if (LoadAs<uint16_t>(header + 2, reader.order) != 42) return kCodecCorrupt;
  std::set<uint64_t> seen;
  for (uint64_t offset = LoadAs<uint32_t>(header + 4, reader.order);
       offset != 0 && ifds.size() < most && seen.insert(offset).second;) {
    uint8_t count[2], next[4];
    if (!reader.ReadTiff(offset, count, 2)) return kCodecCorrupt;
    ifds.push_back(offset);
    // The pointer behind the last wanted IFD is not read, so damage there does no harm.
    if (ifds.size() == most) break;
    // An IFD is a 2-byte count, 12 bytes an entry and the next offset: at 8 with 10 entries that
    // offset lies at 130.
    if (!reader.ReadTiff(offset + 2 + 12 * uint64_t{LoadAs<uint16_t>(count, reader.order)}, next, 4))
      return kCodecCorrupt;
    offset = LoadAs<uint32_t>(next, reader.order);
  }
  return ifds.empty() ? kCodecCorrupt : kCodecOk;
}

// Needs the first record's ifd, so ReadChain must have succeeded. A missing or out-of-range Exif
// offset only clears found; the status fails when IFD0 itself cannot be opened.
CodecStatus CheckExifIfd(const ExifReaderContext& reader, bool& found) {
  TiffIfd ifd;
  if (const CodecStatus status = IfdOpenFirst(&reader, *reader.records[0].ifd, ifd); Failed(status)) return status;
  TiffEntry entry;
  uint32_t offset = 0;
  found = !Failed(IfdFindEntry(&reader, ifd, kExifIfdTag, entry)) &&
          !Failed(IfdReadValues(&reader, entry, &offset, sizeof offset)) && offset < reader.tiff_end - reader.tiff_base;
  return kCodecOk;
}

CodecStatus OpenTiff(ExifReaderContext& reader, uint32_t kind) {
  reader.kind = kind;
  reader.tiff_end = reader.source.size;
  std::vector<uint64_t> ifds;
  if (const CodecStatus status = ReadChain(reader, kMaxIfds, ifds); Failed(status)) return status;
  reader.records.resize(ifds.size());
  for (size_t i = 0; i < ifds.size(); ++i) reader.records[i].ifd = ifds[i];
  bool exif = false;
  const CodecStatus status = CheckExifIfd(reader, exif);
  // A block must have an Exif IFD unless the mode waives it, whereas a TIFF file merely gets
  // another kind when it has one.
  if (kind == kExifKindBlock) {
    if ((reader.mode & kExifWithoutExifIfd) != 0) return kCodecOk;
    return Failed(status) ? status : exif ? kCodecOk : kCodecNotFound;
  }
  if (!Failed(status) && exif) reader.kind = kExifKindTiffWithExif;
  return kCodecOk;
}

CodecStatus OpenJpeg(ExifReaderContext& reader) {
  MarkerWalk walk;
  if (const CodecStatus status = WalkMarkers(PagedSource(reader.source), walk); Failed(status)) return status;
  // Exif outranks JFIF: both together would make 6, and 7 with the JPEG bit, which is no kind.
  // This way it is 5.
  if ((walk.kind & 4) != 0) walk.kind = 4;
  reader.kind = walk.kind | 1;
  // The second slot is for a thumbnail and is made before anyone knows whether there is one.
  reader.records.resize(reader.kind == kExifKindJfif ? 1 : 2);
  ExifImageRecord& main = reader.records[0];
  main.compression = kTiffJpegStream;
  main.jpeg_offset = 0;
  main.levels = walk.levels;
  if (reader.kind != kExifKindJpegWithExif) return kCodecOk;
  reader.tiff_base = walk.exif;
  reader.tiff_end = walk.exif_end;
  std::vector<uint64_t> ifds;
  // The status waits until the IFDs found before a failure are stored, so IFD0 remains usable when
  // the second is damaged.
  const CodecStatus chain = ReadChain(reader, 2, ifds);
  for (size_t i = 0; i < ifds.size(); ++i) reader.records[i].ifd = ifds[i];
  // The photo needs no tags: damaged ones cost the thumbnail at most.
  if ((reader.mode & kExifWithoutExifIfd) != 0) return kCodecOk;
  if (Failed(chain)) return chain;
  bool exif = false;
  const CodecStatus status = CheckExifIfd(reader, exif);
  return Failed(status) ? status : exif ? kCodecOk : kCodecNotFound;
}

// Owns the reader while it works, so a failure frees it and leaves out as it was.
CodecStatus Open(ExifReader reader, ExifReader& out) try {
  uint8_t start[2];
  if (!reader->source.Read(0, start, 2)) return kCodecReadFailed;
  CodecStatus status = kCodecCorrupt;
  if (start[0] == start[1] && (start[0] == 'I' || start[0] == 'M')) {
    status = OpenTiff(*reader, kExifKindTiff);
  } else if (start[0] == 0xFF && start[1] == 0xD8) {
    status = OpenJpeg(*reader);
  }
  if (!Failed(status)) out = std::move(reader);
  return status;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
}

}  // namespace

void ExifReaderDeleter::operator()(ExifReaderContext* reader) const {
  reader->magic = 0;
  delete reader;
}

bool ExifReaderContext::ReadTiff(uint64_t offset, void* to, uint64_t count) const {
  const uint64_t size = tiff_end - tiff_base;
  return offset <= size && count <= size - offset && source.Read(tiff_base + offset, to, count);
}

// Halves until the larger side is at most 160 or the smaller below 121: 4000 by 3000 gives 5, 160
// by 120 gives 0.
uint32_t ExifCountHalvings(uint32_t width, uint32_t height) {
  uint32_t halvings = 0;
  for (uint32_t larger = std::max(width, height), smaller = std::min(width, height); larger > 160 && smaller >= 121;
       larger /= 2, smaller /= 2) {
    ++halvings;
  }
  return halvings;
}

CodecStatus ExifOpenFile(const std::u16string& path, uint32_t mode, ExifReader& out, uint64_t end) {
  if (path.empty()) return kCodecBadHandle;
  ExifReader reader(new ExifReaderContext);
  reader->mode = mode & (kExifWithoutExifIfd | kExifUnsortedEntries);
  reader->path = path;
  if (!reader->source.file.Open(path, FileMode::Read)) return kCodecFileNotOpened;
  reader->source.size = std::min(reader->source.file.Size().value_or(0), end);  // settings may lie behind 4 GB
  // A size that could not be had counts as 0 and is refused here.
  if (reader->source.size == 0 || reader->source.size > UINT32_MAX) return kCodecBadParameter;
  return Open(std::move(reader), out);
}

CodecStatus ExifOpenMemory(const void* data, uint64_t size, uint32_t mode, ExifReader& out) {
  if (!data) return kCodecBadHandle;
  if (size < 2 || size > UINT32_MAX) return kCodecBadParameter;
  ExifReader reader(new ExifReaderContext);
  reader->mode = mode;
  reader->source.memory = static_cast<const uint8_t*>(data);
  reader->source.size = size;
  return Open(std::move(reader), out);
}

CodecStatus ExifOpenBlock(const void* data, uint64_t size, uint32_t mode, ExifReader& out) try {
  if (!data) return kCodecBadHandle;
  if (size < 6 || size > UINT32_MAX) return kCodecBadParameter;
  ExifReader reader(new ExifReaderContext);
  reader->mode = mode;
  reader->source.memory = static_cast<const uint8_t*>(data);
  reader->source.size = size;
  const CodecStatus status = OpenTiff(*reader, kExifKindBlock);
  if (!Failed(status)) out = std::move(reader);
  return status;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
}

}  // namespace zel::codec
