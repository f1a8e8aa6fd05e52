/*
 * Turns an opened HEIF file into pictures and metadata blocks. Opening reads the item table once
 * into Content, and later calls look items up there. A picture request goes through Decode, which
 * gives grids to DecodeGrid and other items to DecodeCoded; there the codec module delivers planes
 * through the TakePicture callback. Decode then cuts the result to the told size and sets its
 * colour codes. Open has to succeed first, since the other methods use content_ without a check.
 */
#include "platform/heif/heif_reader.h"

#include <algorithm>
#include <optional>

#include "platform/heif/codec_module.h"
#include "platform/heif/heif_items.h"
#include "platform/heif/heif_xmp.h"

namespace zel {
namespace {

// One entry of an IFD in a TIFF block that lies in memory: where its count begins.
std::optional<uint64_t> FindTag(ByteView tiff, uint64_t ifd, uint16_t tag) {
  // An IFD is a 16-bit count followed by entries of 12 bytes: tag, type, count, value or offset. A
  // count outside the block reads as 0, so the loop does not run.
  const uint32_t count = tiff.GetOr<uint16_t>(ifd, 0);
  for (uint64_t at = ifd + 2; at < ifd + 2 + 12 * uint64_t{count} && tiff.Holds(at, 12); at += 12)
    if (tiff.Get<uint16_t>(at) == tag) return at + 4;
  return std::nullopt;
}

// Whether a TIFF block is of a camera that the engine knows, with a note that names its model.
bool HasKnownMakerNote(const std::vector<uint8_t>& block) {
  ByteView tiff(block);
  if (block.size() < 8 || (block[0] != 'I' && block[0] != 'M')) return false;
  tiff = tiff.WithOrder(block[0] == 'I' ? ByteOrder::Little : ByteOrder::Big);
  // FindTag points at the count of an entry, so the value or offset lies 4 bytes further on. It is
  // read in the block's own order, for the note's entry too.
  const auto value = [&](uint64_t entry) { return uint64_t{tiff.GetOr<uint32_t>(entry + 4, 0)}; };
  const uint64_t main = tiff.Get<uint32_t>(4);
  const auto make = FindTag(tiff, main, 271), exif = FindTag(tiff, main, 34665);
  if (!make || !exif) return false;
  const ByteView text = tiff.Part(value(*make), tiff.Get<uint32_t>(*make));
  // The make has to end after 5 characters or go on with a zero byte; a longer name with the same
  // beginning is refused.
  if (text.size() < 5 || std::memcmp(text.data(), "OSTRA", 5) != 0 || (text.size() > 5 && text.data()[5] != 0))
    return false;
  const auto note = FindTag(tiff, value(*exif), 0x927C);
  if (!note) return false;
  // A note that was moved into a block of the other byte order keeps its own, and names it in its last 8 bytes.
  constexpr size_t kTrailer = 8;
  const ByteView bytes = tiff.Part(value(*note), tiff.Get<uint32_t>(*note));
  // Both marks are two equal bytes, II or MM, so they read the same before the note's order is
  // known. A note shorter than 8 bytes gives 0 and is read in the block's order.
  const uint16_t mark = bytes.size() >= kTrailer ? bytes.Get<uint16_t>(bytes.size() - kTrailer) : 0;
  const ByteView ordered = mark == 0x4949   ? tiff.WithOrder(ByteOrder::Little)
                           : mark == 0x4D4D ? tiff.WithOrder(ByteOrder::Big)
                                            : tiff;
  // The note is read as an IFD from its first byte. `ordered` still spans the whole block, because
  // the note's place counts from the TIFF header.
  return FindTag(ordered, value(*note), 0x0010).has_value();
}

// What TakePicture leaves for DecodeCoded. `good` is set last, so it stays false when an exception
// breaks off the copy.
struct TakenPicture {
  HeifPicture picture;
  bool good = false;
};

// Rows of the module lie rowBytes apart but those of HeifPlane have no gaps, so they are copied
// one at a time. Colour codes and range are not taken over: the defaults of HeifPicture stand
// until Decode finds a colour box.
void TakePicture(void* context, const ZelHeifCodecPicture* from) {
  auto& taken = *static_cast<TakenPicture*>(context);
  try {
    HeifPicture& to = taken.picture;
    to.width = from->width;
    to.height = from->height;
    to.bits = from->bits;
    to.chroma = static_cast<HeifChroma>(from->chroma);
    for (int i = 0; i < 3; ++i) {
      const ZelHeifCodecPlane& plane = from->planes[i];
      to.planes[i] = {plane.width, plane.height, std::vector<uint16_t>(size_t{plane.width} * plane.height)};
      for (uint32_t y = 0; y < plane.height; ++y)
        std::memcpy(to.planes[i].Row(y), reinterpret_cast<const uint8_t*>(plane.samples) + y * plane.rowBytes,
                    size_t{plane.width} * 2);
    }
    taken.good = true;
  } catch (...) {  // nothing may pass through the module
  }
}

// Sides of the plane `i` of a picture with these sides.
HeifPlane PlaneOf(const HeifPicture& picture, int i) {
  if (i > 0 && picture.chroma == HeifChroma::None) return {};
  // Halves are rounded up so that an odd last column or row keeps its colour: a 5 x 3 picture has
  // colour planes of 3 x 2 in C420 and 3 x 3 in C422.
  const bool halfWidth = i > 0 && picture.chroma != HeifChroma::C444;
  const bool halfHeight = i > 0 && picture.chroma == HeifChroma::C420;
  return {
      halfWidth ? (picture.width + 1) / 2 : picture.width, halfHeight ? (picture.height + 1) / 2 : picture.height, {}};
}

// Copies as much of `from` as lies inside `to` when its corner is put there.
void Paste(const HeifPlane& from, int64_t left, int64_t top, HeifPlane& to) {
  // A negative corner cuts from the source. With left -2, a source 10 wide and a target 6 wide,
  // begin is 0, end is min(8, 6) = 6, and copying starts at source column 2. Without overlap
  // nothing is copied.
  const int64_t begin = std::max<int64_t>(left, 0), end = std::min<int64_t>(left + from.width, to.width);
  const int64_t bottom = std::min<int64_t>(top + from.height, to.height);
  for (int64_t y = std::max<int64_t>(top, 0); y < bottom && begin < end; ++y)
    std::copy_n(from.Row(static_cast<uint32_t>(y - top)) + (begin - left), end - begin,
                to.Row(static_cast<uint32_t>(y)) + begin);
}

// Gives a zero-filled picture with the depth, chroma and colour codes of `like`. The sides must be
// set before PlaneOf runs, since it derives the planes from them.
HeifPicture Blank(const HeifPicture& like, uint32_t width, uint32_t height) {
  HeifPicture picture = like;
  picture.width = width;
  picture.height = height;
  for (int i = 0; i < 3; ++i) {
    picture.planes[i] = PlaneOf(picture, i);
    picture.planes[i].samples.resize(size_t{picture.planes[i].width} * picture.planes[i].height);
  }
  return picture;
}

}  // namespace

struct HeifReader::Content {
  static std::unique_ptr<Content> Open(std::u16string_view path) {
    auto content = std::make_unique<Content>();
    if (content->file.Open(path, os::FileAccess::Read) != os::kSystemError_None)
      throw CZelException(kZelError_NotInitialized);
    content->source.emplace(content->file);
    auto items = HeifItems::Read(*content->source);
    // This check also carries primary(), which dereferences the result of Find without one.
    if (!items || !items->Find(items->primary)) return nullptr;
    content->items = std::move(*items);
    return content;
  }
  const HeifItem& primary() const { return *items.Find(items.primary); }
  std::vector<uint8_t> Item(uint32_t type, std::string_view contentType = {}) {
    const HeifItem* item = items.FindType(type, contentType);
    return item ? ReadItem(*source, *item) : std::vector<uint8_t>();
  }

  SystemFile file;
  std::optional<EditableFileSource> source;
  HeifItems items;
};

HeifReader::HeifReader(std::u16string_view path) : content_(Content::Open(path)) {}
// Defined here because unique_ptr needs the complete Content to delete it.
HeifReader::~HeifReader() = default;

std::unique_ptr<HeifReader> HeifReader::Open(std::u16string_view path) {
  std::unique_ptr<HeifReader> reader(new HeifReader(path));
  return reader->content_ ? std::move(reader) : nullptr;
}

uint32_t HeifReader::width() const { return content_->primary().width; }
uint32_t HeifReader::height() const { return content_->primary().height; }

uint32_t HeifReader::ThumbnailCount() const { return static_cast<uint32_t>(content_->items.Thumbnails().size()); }

bool HeifReader::ThumbnailSize(uint32_t index, uint32_t& width, uint32_t& height) const {
  const auto thumbnails = content_->items.Thumbnails();
  if (index >= thumbnails.size() || thumbnails[index]->width == 0) return false;
  width = thumbnails[index]->width;
  height = thumbnails[index]->height;
  return true;
}

HeifPicture HeifReader::DecodeCoded(const HeifItem& item) {
  const ZelHeifCodec* codec = HeifDecoder();
  if (!codec) throw CZelException(kZelError_ModuleMissing);
  if (!item.configuration) throw CZelException(kZelError_NotInitialized);
  ByteSource& source = *content_->source;
  const auto configuration = source.ReadBlock(item.configuration->payload, item.configuration->payloadSize());
  const auto data = ReadItem(source, item);
  TakenPicture taken;
  const uint32_t answer =
      codec->Decode(configuration.data(), configuration.size(), data.data(), data.size(), TakePicture, &taken);
  // Success with `good` still false means that the copy in TakePicture threw; it is reported like
  // the module's own answer 3.
  if (answer == 3 || (answer == 1 && !taken.good)) throw CZelException(kZelError_OutOfMemory);
  if (answer != 1) throw CZelException(kZelError_NotInitialized);
  return std::move(taken.picture);
}

// Large pictures are cut into parts of one size, row after row.
HeifPicture HeifReader::DecodeGrid(const HeifItem& item) {
  const std::vector<uint8_t> head = ReadItem(*content_->source, item);
  const ByteView view(head, ByteOrder::Big);
  // Bytes 2 and 3 hold rows and columns less one: 1 and 2 mean 2 rows of 3 columns, so 6 parts are
  // needed, and part 4 lies in column 1 of row 1.
  const uint32_t columns = view.GetOr<uint8_t>(3, 0) + 1u, rows = view.GetOr<uint8_t>(2, 0) + 1u;
  if (head.size() < 8 || item.parts.size() != size_t{rows} * columns) throw CZelException(kZelError_NotInitialized);
  HeifPicture whole, first;
  for (size_t i = 0; i < item.parts.size(); ++i) {
    const auto column = static_cast<uint32_t>(i % columns), row = static_cast<uint32_t>(i / columns);
    // Spares decoding parts that begin beyond the wanted area: with parts 512 wide and 1000
    // wanted, column 2 begins at 1024 and is skipped. Part 0 is exempt because it supplies the
    // sizes for this test.
    if (i > 0 && (column * first.width >= whole.width || row * first.height >= whole.height)) continue;  // outside
    const HeifItem* part = content_->items.Find(item.parts[i]);
    if (!part || part->type == kHeifItem_Grid) throw CZelException(kZelError_NotInitialized);
    const HeifPicture tile = DecodeCoded(*part);
    if (i == 0) {
      first = Blank(tile, tile.width, tile.height);
      // Reaches from the grid's origin to the far edge of the shown area, because Decode cuts off
      // left and top afterwards.
      const uint32_t width = item.left + item.width, height = item.top + item.height;
      if (width > uint64_t{tile.width} * columns || height > uint64_t{tile.height} * rows)
        throw CZelException(kZelError_NotInitialized);
      whole = Blank(tile, width, height);
    }
    // Samples are pasted without conversion, so the parts have to agree in depth and layout.
    if (tile.chroma != whole.chroma || tile.bits != whole.bits) throw CZelException(kZelError_NotInitialized);
    for (int p = 0; p < 3; ++p)
      Paste(tile.planes[p], column * first.planes[p].width, row * first.planes[p].height, whole.planes[p]);
  }
  return whole;
}

HeifPicture HeifReader::Decode(const HeifItem& item) {
  HeifPicture picture = item.type == kHeifItem_Grid ? DecodeGrid(item) : DecodeCoded(item);
  // Coders fill up sides that are no multiple of their blocks; the item tells the real size.
  if (item.left >= picture.width || item.top >= picture.height) throw CZelException(kZelError_NotInitialized);
  // An odd last column or row may be left out. More is missing only when the told size is damaged, and a develop would
  // fill gigabytes with it.
  if (item.width > picture.width - item.left + 1 || item.height > picture.height - item.top + 1)
    throw CZelException(kZelError_NotInitialized);
  // A told size of 0 keeps the decoded side. Otherwise, with 1920 decoded columns and left 0, a
  // told 1921 passes the test above and gives 1920, while 1922 throws.
  const uint32_t width = item.width == 0 ? picture.width : std::min(picture.width - item.left, item.width);
  const uint32_t height = item.height == 0 ? picture.height : std::min(picture.height - item.top, item.height);
  if (width != picture.width || height != picture.height) {
    HeifPicture cut = Blank(picture, width, height);
    for (int i = 0; i < 3; ++i) {
      const HeifPlane& plane = picture.planes[i];
      // A plane narrower than the picture is subsampled, so its offset is halved and rounded down:
      // a left of 3 becomes 1.
      const int64_t left = plane.width < picture.width ? item.left / 2 : item.left;
      const int64_t top = plane.height < picture.height ? item.top / 2 : item.top;
      Paste(plane, -left, -top, cut.planes[i]);
    }
    picture = std::move(cut);
  }
  // After 4 bytes for the kind of colour come three 16-bit codes and a byte whose top bit tells
  // full range. The box is that of the requested item; for a grid, those of its parts are not
  // consulted.
  if (item.colour) {
    BoxFields in(*content_->source, *item.colour);
    in.Skip(4);
    picture.primaries = static_cast<uint16_t>(in.U16());
    picture.transfer = static_cast<uint16_t>(in.U16());
    picture.matrix = static_cast<uint16_t>(in.U16());
    picture.fullRange = in.U8() >> 7 != 0;
  }
  return picture;
}

HeifPicture HeifReader::PrimaryPicture() { return Decode(content_->primary()); }

HeifPicture HeifReader::Thumbnail(uint32_t index) {
  const auto thumbnails = content_->items.Thumbnails();
  if (index >= thumbnails.size()) throw CZelException(kZelError_IndexOutOfRange);
  return Decode(*thumbnails[index]);
}

std::vector<uint8_t> HeifReader::ExifBlock() {
  std::vector<uint8_t> block = content_->Item(kHeifItem_Exif);
  // The block begins with the distance from there to its TIFF header.
  const uint64_t start = ByteView(block, ByteOrder::Big).GetOr<uint32_t>(0, 0) + uint64_t{4};
  // A distance of 6 puts the header at byte 10. The sum has 64 bits, so a huge distance cannot
  // wrap round; an empty block gives 4 and ends here too.
  if (start >= block.size()) return {};
  block.erase(block.begin(), block.begin() + static_cast<ptrdiff_t>(start));
  return block;
}

std::vector<uint8_t> HeifReader::CameraExifBlock() {
  std::vector<uint8_t> block = content_->Item(kHeifItem_CameraExif);
  if (!block.empty()) return block;
  block = ExifBlock();  // files straight from a camera have only this one
  // The common block stands in only when its maker note is known; otherwise the result is empty.
  return HasKnownMakerNote(block) ? block : std::vector<uint8_t>();
}

std::optional<uint64_t> HeifReader::ExifPlace() {
  // Decided by the bytes, as in CameraExifBlock, so an item that reads as empty falls back to the
  // common block. Here that one is taken without testing its maker note.
  const bool ofCamera = !content_->Item(kHeifItem_CameraExif).empty();
  const HeifItem* item = content_->items.FindType(ofCamera ? kHeifItem_CameraExif : kHeifItem_Exif);
  // With a single extent, a position within the block can simply be added to the returned place.
  if (!item || item->extents.size() != 1) return std::nullopt;
  const uint64_t start = item->extents.front().offset;
  return ofCamera ? start : start + 4 + content_->source->Get<uint32_t>(start, ByteOrder::Big);
}

bool HeifReader::HasCameraMakerNote() { return HasKnownMakerNote(CameraExifBlock()); }

std::vector<uint8_t> HeifReader::AttributeBlock() { return content_->Item(kHeifItem_Attributes); }

std::vector<uint8_t> HeifReader::XmpPacket() { return ReadXmpPacket(*content_->source, content_->items); }

}  // namespace zel
