/*
 * Reads which items a HEIF file holds, such as pictures, their parts, thumbnails and metadata, and
 * finds those a caller wants. The parser walks the boxes inside `meta`, collects the items first
 * and then attaches places, references and properties to them by id, so the order of these steps
 * matters. What refers to an unknown id is passed over and is no error. Only positions are kept
 * for the content of an item; ReadItem fetches the bytes later from its extents.
 */
#include "platform/heif/heif_items.h"

#include <algorithm>
#include <unordered_map>

namespace zel {
namespace {

constexpr size_t kMostItems = 4096;
constexpr uint64_t kLargestItem = 256 << 20;  // of metadata

class ItemParser {
 public:
  explicit ItemParser(ByteSource& source) : source_(source) {}

  std::optional<HeifItems> Read() {
    std::optional<Box> meta;
    ForEachBox(source_, 0, source_.length(), [&](const Box& box) {
      if (box.type == BoxType("meta")) meta = box;
      return !meta;
    });
    if (!meta) return std::nullopt;
    // Names before places: places and properties belong to items that exist.
    std::optional<Box> locations, references, properties;
    // The 4 bytes skipped are version and flags. Boxes may come in any order, so those that refer
    // to items are only noted here; `idat` too must be known before ReadLocations runs.
    ForEachBox(source_, meta->payload + 4, meta->end, [&](const Box& box) {
      if (box.type == BoxType("pitm")) ReadPrimary(box);
      if (box.type == BoxType("iinf")) ReadInfos(box);
      if (box.type == BoxType("iloc")) locations = box;
      if (box.type == BoxType("iref")) references = box;
      if (box.type == BoxType("iprp")) properties = box;
      if (box.type == BoxType("idat")) data_ = box;
      return true;
    });
    // From here on the list must not grow or be reordered, as places_ holds indices. Of items with
    // the same id the first is found.
    for (size_t i = 0; i < result_.items.size(); ++i) places_.emplace(result_.items[i].id, i);
    if (locations) ReadLocations(*locations);
    if (references) ReadReferences(*references);
    if (properties) ReadProperties(*properties);
    return std::move(result_);
  }

 private:
  HeifItem* Find(uint32_t id) {
    const auto place = places_.find(id);
    return place == places_.end() ? nullptr : &result_.items[place->second];
  }

  static uint32_t ID(BoxFields& in, bool wide) { return wide ? in.U32() : in.U16(); }

  void ReadPrimary(const Box& box) {
    BoxFields in(source_, box);
    // The version is read before ID runs, since arguments are evaluated before the call; it
    // decides whether the id takes 2 or 4 bytes.
    result_.primary = ID(in, in.U32() >> 24 != 0);
  }

  void ReadInfos(const Box& box) {
    BoxFields in(source_, box);
    ID(in, in.U32() >> 24 != 0);  // the count: the boxes tell it
    ForEachBox(source_, in.position(), box.end, [&](const Box& info) {
      if (info.type == BoxType("infe")) ReadInfo(info);
      return result_.items.size() < kMostItems;
    });
  }

  void ReadInfo(const Box& box) {
    BoxFields in(source_, box);
    const uint32_t version = in.U32() >> 24;
    if (version < 2) return;
    HeifItem item;
    item.id = ID(in, version >= 3);
    in.Skip(2);
    item.type = in.U32();
    if (item.type == kHeifItem_Mime) {
      // Passes over the name, which ends with a zero, to reach the content type behind it.
      while (!in.AtEnd() && in.U8() != 0) {
      }
      for (uint32_t c; !in.AtEnd() && (c = in.U8()) != 0 && item.contentType.size() < 128;)
        item.contentType += static_cast<char>(c);
    }
    result_.items.push_back(std::move(item));
  }

  static uint64_t Sized(BoxFields& in, uint32_t bytes) {
    return bytes == 4 ? in.U32() : bytes == 8 ? in.Get<uint64_t>() : 0;
  }

  void ReadLocations(const Box& box) {
    BoxFields in(source_, box);
    const uint32_t version = in.U32() >> 24, sizes = in.U16();
    // Four widths in bytes, 4 bits each: 0x4400 means offsets and sizes of 4 bytes and neither
    // base nor index.
    const uint32_t offsetSize = sizes >> 12, sizeSize = sizes >> 8 & 15, baseSize = sizes >> 4 & 15;
    const uint32_t indexSize = version == 0 ? 0 : sizes & 15;
    const uint32_t count = ID(in, version == 2);
    for (uint32_t i = 0; i < count && !in.AtEnd(); ++i) {
      HeifItem* item = Find(ID(in, version == 2));
      const uint32_t method = version == 0 ? 0 : in.U16() & 15;
      in.Skip(2);
      // Method 0 counts from the start of the file, method 1 from the content of `idat`. With
      // method 0, a base of 1000 and an offset of 24 give an extent at 1024.
      const uint64_t base = Sized(in, baseSize) + (method == 1 && data_ ? data_->payload : 0);
      const uint32_t extents = in.U16();
      for (uint32_t e = 0; e < extents && !in.AtEnd(); ++e) {
        in.Skip(indexSize);
        const uint64_t position = in.position();
        const uint64_t offset = base + Sized(in, offsetSize);
        const uint64_t size = Sized(in, sizeSize);
        if (in.position() > box.end) return;  // cut short: what follows the box is no place to write to
        if (!item || method > 1 || (offsetSize == 0 && sizeSize == 0)) continue;
        item->extents.push_back({offset, size});
        // Notes where offset and size stand in the file, with the base that the offset is counted
        // from. This is done only for an item in one piece, counted from the start of the file,
        // with both fields present.
        if (extents == 1 && method == 0 && offsetSize != 0 && sizeSize != 0)
          item->place = {position, offsetSize, sizeSize, base};
      }
    }
  }

  void ReadReferences(const Box& box) {
    BoxFields head(source_, box);
    const bool wide = head.U32() >> 24 != 0;
    ForEachBox(source_, head.position(), box.end, [&](const Box& reference) {
      BoxFields in(source_, reference);
      // The id in front is the item that refers: in `thmb` the thumbnail, followed by the picture
      // it belongs to.
      HeifItem* item = Find(ID(in, wide));
      if (!item) return true;
      const uint32_t count = in.U16();
      if (reference.type == BoxType("thmb") && count != 0) item->thumbnailOf = ID(in, wide);
      const auto take = [&](std::vector<uint32_t>& ids) {
        for (uint32_t i = 0; i < count && !in.AtEnd(); ++i) ids.push_back(ID(in, wide));
      };
      if (reference.type == BoxType("dimg")) take(item->parts);
      if (reference.type == BoxType("cdsc")) take(item->describes);
      return true;
    });
  }

  // Only sizes and the way colours are stored matter here. Large pictures share a few properties among many parts, so
  // each is read once.
  struct Property {
    Box box;
    double width = 0;
    double height = 0;
    double right = 0;  // how far the centre of what is shown lies from that of the coded picture
    double down = 0;
  };

  void ReadProperties(const Box& box) {
    std::vector<Property> known;  // by the number of the property
    // `ipma` names properties by their place in `ipco`, so `ipco` has to come first; numbers
    // beyond those known are passed over.
    ForEachBox(source_, box.payload, box.end, [&](const Box& part) {
      if (part.type == BoxType("ipco")) {
        ForEachBox(source_, part.payload, part.end, [&](const Box& property) {
          known.push_back(ReadProperty(property));
          return known.size() < 32768;
        });
      } else if (part.type == BoxType("ipma")) {
        BoxFields in(source_, part);
        const uint32_t head = in.U32();
        const uint32_t count = in.U32();
        for (uint32_t i = 0; i < count && !in.AtEnd(); ++i) {
          HeifItem* item = Find(ID(in, head >> 24 != 0));
          const uint32_t properties = in.U8();
          for (uint32_t p = 0; p < properties && !in.AtEnd(); ++p) {
            // The top bit marks a property as essential and is cut off: 0x83 and 0x8003 both mean
            // 3. Numbers count from 1, and 0 means none.
            const uint32_t number = (head & 1) != 0 ? in.U16() & 0x7FFF : in.U8() & 0x7F;
            if (item && number != 0 && number <= known.size()) SetProperty(*item, known[number - 1]);
          }
        }
      }
      return true;
    });
  }

  Property ReadProperty(const Box& box) {
    Property property{box};
    BoxFields in(source_, box);
    if (box.type == BoxType("ispe")) {
      in.Skip(4);
      property.width = in.U32();
      property.height = in.U32();
    } else if (box.type == BoxType("clap")) {
      // Four fractions with signed numerators. A denominator of 0 gives infinity or NaN, which
      // fails the comparisons in CutTo.
      for (double* value : {&property.width, &property.height, &property.right, &property.down}) {
        *value = static_cast<int32_t>(in.U32());
        *value /= in.U32();
      }
    } else if (box.type == BoxType("colr") && in.U32() != BoxType("nclx")) {
      // Type 0 matches nothing in SetProperty, so a profile does not displace the `nclx` values of
      // the same item.
      property.box.type = 0;  // a profile, which nobody asks for
    }
    return property;
  }

  // Leaves out what the coder has added to fill up the picture. An area that does not lie inside is passed over.
  static void CutTo(HeifItem& item, const Property& shown) {
    // A coded height of 1088 with 1080 shown and `down` at -4 gives top (1088 - 1080) / 2 - 4 = 0,
    // so the 8 rows at the bottom go. The size is needed here, so `ispe` has to be listed ahead of
    // `clap`.
    const double left = (item.width - shown.width) / 2 + shown.right;
    const double top = (item.height - shown.height) / 2 + shown.down;
    const bool inside = shown.width >= 1 && shown.height >= 1 && left >= 0 && top >= 0 &&
                        left + shown.width <= item.width && top + shown.height <= item.height;
    if (!inside) return;
    item.width = static_cast<uint32_t>(shown.width);
    item.height = static_cast<uint32_t>(shown.height);
    item.left = static_cast<uint32_t>(left);
    item.top = static_cast<uint32_t>(top);
  }

  static void SetProperty(HeifItem& item, const Property& property) {
    if (property.box.type == BoxType("ispe")) {
      item.width = static_cast<uint32_t>(property.width);
      item.height = static_cast<uint32_t>(property.height);
    } else if (property.box.type == BoxType("clap")) {
      CutTo(item, property);
    } else if (property.box.type == BoxType("hvcC")) {
      item.configuration = property.box;
    } else if (property.box.type == BoxType("colr")) {
      item.colour = property.box;
    }
  }

  ByteSource& source_;
  HeifItems result_;
  std::unordered_map<uint32_t, size_t> places_;  // of the items, by id
  std::optional<Box> data_;
};

}  // namespace

std::optional<HeifItems> HeifItems::Read(ByteSource& source) { return ItemParser(source).Read(); }

const HeifItem* HeifItems::Find(uint32_t id) const {
  for (const HeifItem& item : items)
    if (item.id == id) return &item;
  return nullptr;
}

bool HeifItems::IsOfOtherPicture(const HeifItem& item) const {
  return !item.describes.empty() && std::ranges::find(item.describes, primary) == item.describes.end();
}

// Prefers an item that describes the main picture or names no picture; failing that, it gives the
// first of another picture. An empty content type fits all. The pointer leads into `items` and
// holds only while that list is unchanged.
const HeifItem* HeifItems::FindType(uint32_t type, std::string_view contentType) const {
  const HeifItem* ofOther = nullptr;
  for (const HeifItem& item : items) {
    if (item.type != type || (!contentType.empty() && item.contentType != contentType)) continue;
    if (!IsOfOtherPicture(item)) return &item;
    if (!ofOther) ofOther = &item;
  }
  return ofOther;
}

std::vector<const HeifItem*> HeifItems::Thumbnails() const {
  std::vector<const HeifItem*> thumbnails;
  for (const HeifItem& item : items)
    if (item.thumbnailOf == primary && item.id != primary) thumbnails.push_back(&item);
  return thumbnails;
}

// Joins the extents in their order. An extent outside the source, too large a sum or a short read
// gives an empty result, the same as an item without extents.
std::vector<uint8_t> ReadItem(ByteSource& source, const HeifItem& item) {
  uint64_t size = 0;
  for (const auto& extent : item.extents) {
    // Compared by subtraction, since offset + size could wrap around.
    if (extent.offset > source.length() || extent.size > source.length() - extent.offset) return {};
    size += extent.size;
    // Extents may overlap, so their sum is bounded too, before any memory is taken for it.
    if (size > kLargestItem || size > source.length()) return {};
  }
  std::vector<uint8_t> bytes(size);
  size_t at = 0;
  for (const auto& extent : item.extents) {
    if (source.Read(extent.offset, bytes.data() + at, extent.size) != extent.size) return {};  // cut a moment ago
    at += extent.size;
  }
  return bytes;
}

}  // namespace zel
