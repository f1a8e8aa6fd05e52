#include "platform/heif/heif_xmp.h"

#include <algorithm>

#include "base/owned_box.h"

namespace zel {
namespace {

// Puts the packet behind everything else and lets the item point there: one short write decides.
bool MoveItem(EditableFile& file, const HeifItem::Place& place, ByteView packet) {
  if (!FitsOnePage(place.position, place.offsetSize + place.sizeSize)) return false;
  const uint64_t start = AppendItemData(file, packet);
  if (start < place.base || (place.offsetSize != 8 && start - place.base > UINT32_MAX)) return false;
  ByteWriter extent(ByteOrder::Big);
  for (const auto& [bytes, value] :
       {std::pair{place.offsetSize, start - place.base}, {place.sizeSize, packet.size()}}) {
    if (bytes == 8) {
      extent.Put(value);
    } else {
      extent.Put(static_cast<uint32_t>(value));
    }
  }
  file.Write(place.position, extent.bytes());
  file.Flush();
  return true;
}

// The new packet in the place of the old one, filled up with spaces, when what changes is written wholly or not at all.
// Often that is one digit. Otherwise false, and nothing has changed.
bool ChangeInPlace(EditableFile& file, const HeifItem::Extent& place, ByteView packet) {
  if (packet.size() > place.size || place.offset > file.length() || place.size > file.length() - place.offset)
    return false;
  std::vector<uint8_t> fresh(packet.data(), packet.data() + packet.size());
  fresh.resize(place.size, ' ');
  const std::vector<uint8_t> old = EditableFileSource(file).ReadBlock(place.offset, place.size);
  const auto first = std::mismatch(fresh.begin(), fresh.end(), old.begin()).first - fresh.begin();
  const auto last = fresh.rend() - std::mismatch(fresh.rbegin(), fresh.rend(), old.rbegin()).first;
  if (first >= last) return true;
  const auto at = static_cast<uint64_t>(first), count = static_cast<uint64_t>(last - first);
  if (!FitsOnePage(place.offset + at, count)) return false;
  file.Write(place.offset + at, ByteView(fresh).Part(at, count));
  file.Flush();
  return true;
}

// The packet of another picture keeps its rating.
const HeifItem* FindXmpItem(const HeifItems& items) {
  const HeifItem* item = items.FindType(kHeifItem_Mime, kXmpContentType);
  return item && !items.IsOfOtherPicture(*item) ? item : nullptr;
}

}  // namespace

std::vector<uint8_t> ReadXmpPacket(ByteSource& source, const HeifItems& items) {
  if (const HeifItem* item = FindXmpItem(items))
    if (auto packet = ReadItem(source, *item); !packet.empty()) return packet;
  const auto box = FindOwnedBox(source, kXmpUserType);
  return box ? source.ReadBlock(box->payload, box->payloadSize()) : std::vector<uint8_t>();
}

bool ReplaceXmpPacket(EditableFile& file, const HeifItems& items, ByteView packet) {
  if (const HeifItem* item = FindXmpItem(items)) {
    return (item->extents.size() == 1 && ChangeInPlace(file, item->extents.front(), packet)) ||
           (item->place && MoveItem(file, *item->place, packet));
  }
  EditableFileSource source(file);
  const auto box = FindOwnedBox(source, kXmpUserType);
  if (!box || !ChangeInPlace(file, {box->payload, box->payloadSize()}, packet))
    ReplaceOwnedBox(file, kXmpUserType, packet);
  return true;
}

}  // namespace zel
