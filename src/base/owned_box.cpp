#include "base/owned_box.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace zel {
namespace {

constexpr uint32_t kUuid = BoxType("uuid");
constexpr uint32_t kFree = BoxType("free");
constexpr uint32_t kData = BoxType("mdat");
constexpr uint32_t kSettingsChild = BoxType("VKOP");
constexpr uint64_t kHead = 8, kOwnHead = 8 + 16;

enum class Role { Foreign, Owned, Freed };  // Freed: was ours and is free space now; the user type still stands in it

struct Place {
  uint64_t start, end;
  Role role;
};

Role RoleOf(ByteSource& source, const Box& box, const BoxUserType& userType) {
  if ((box.type != kUuid && box.type != kFree) || box.payloadSize() < userType.size()) return Role::Foreign;
  BoxUserType found;
  source.Read(box.payload, found.data(), found.size());
  if (found != userType) return Role::Foreign;
  return box.type == kUuid ? Role::Owned : Role::Freed;
}

void WriteWord(EditableFile& file, uint64_t at, uint32_t word) {
  uint8_t bytes[4];
  StoreAs(bytes, word, ByteOrder::Big);
  file.Write(at, {bytes, sizeof bytes});
}

[[noreturn]] void Refuse() { throw CZelException(kZelError_WriteFailed); }

std::array<uint8_t, kHead> HeadOf(uint64_t size, uint32_t type) {
  std::array<uint8_t, kHead> head;
  StoreAs(head.data(), static_cast<uint32_t>(size), ByteOrder::Big);
  StoreAs(head.data() + 4, type, ByteOrder::Big);
  return head;
}

// The head makes a box visible, so it is written when everything else of the box is on the medium. The size goes first:
// without its type the box is none.
void WriteHead(EditableFile& file, uint64_t at, uint64_t size, uint32_t type) {
  const auto head = HeadOf(size, type);
  if (FitsOnePage(at, kHead)) {
    file.Write(at, ByteView(head));
  } else {
    file.Write(at, ByteView(head).Part(0, 4));
    file.Flush();
    file.Write(at + 4, ByteView(head).Part(4));
  }
  file.Flush();
}

// What a stop while a box was appended leaves: a user type of ours, or nothing at all, behind a head without a type.
bool IsUnfinished(ByteSource& source, uint64_t at) {
  const auto begun = source.ReadBlock(at + kHead, sizeof(BoxUserType));
  for (const BoxUserType& ours : {kSettingsUserType, kXmpUserType})
    if (!begun.empty() && std::equal(begun.begin(), begun.end(), ours.begin())) return true;
  for (uint64_t i = at; i < source.length(); i += kFilePage) {
    const auto bytes = source.ReadBlock(i, kFilePage);
    if (std::any_of(bytes.begin(), bytes.end(), [](uint8_t b) { return b != 0; })) return false;
  }
  return true;
}

// Whether the head of a box can be written here: every byte of it, and of the user type behind it, is zero or as it
// will be. Other bytes belong to somebody.
bool IsHeadToFinish(ByteSource& source, uint64_t at, uint64_t size, uint32_t type) {
  const auto begun = source.ReadBlock(at + kHead, sizeof(BoxUserType));
  const auto isOf = [&](const BoxUserType& ours) {
    return std::equal(begun.begin(), begun.end(), ours.begin(),
                      [](uint8_t found, uint8_t wanted) { return found == 0 || found == wanted; });
  };
  return (source.Get<uint32_t>(at, ByteOrder::Big) & ~size) == 0 &&
         (source.Get<uint32_t>(at + 4, ByteOrder::Big) & ~type) == 0 && (isOf(kSettingsUserType) || isOf(kXmpUserType));
}

bool HasType(const Box& box) { return (box.type & 0xFF) != 0; }

// Whether the top level has the two boxes that make a picture: its description and its data.
bool ShowsPicture(ByteSource& source) {
  bool described = false, data = false;
  ForEachBox(source, 0, source.length(), [&](const Box& box) {
    described |= box.type == BoxType("moov") || box.type == BoxType("meta");
    data |= box.type == kData;
    return HasType(box) && !(described && data);
  });
  return described && data;
}

// Whether isMeant(place) holds for a place between `at` and `end` where this type of a box stands.
template <class IsMeant>
bool HoldsType(ByteSource& source, uint64_t at, uint64_t end, std::string_view type, IsMeant&& isMeant) {
  constexpr uint64_t kStep = 1 << 20;
  for (; at < end; at += kStep) {
    const auto bytes = source.ReadBlock(at, std::min(kStep + 3, end - at));
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (size_t found = text.find(type); found != text.npos; found = text.find(type, found + 1))
      if (isMeant(at + found)) return true;
  }
  return false;
}

// A damaged size or type can make a box of ours seem to reach over the picture, which would go with it. Asked only
// where there is reason for doubt: names and presets of the user may hold these words too.
bool HoldsPicture(ByteSource& source, uint64_t at, uint64_t end) {
  const auto always = [](uint64_t) { return true; };
  return HoldsType(source, at, end, "mdat", always) || HoldsType(source, at, end, "moov", always);
}

// Whether another program has put data behind a stopped change. The description of the picture can refer to them.
bool DataFollow(ByteSource& source, uint64_t at) {
  return HoldsType(source, at + kHead, source.length(), "mdat", [&](uint64_t place) {
    const auto box = BoxAt(source, place - 4, source.length());
    return box && !box->damaged;
  });
}

// Readers step over a box without a type, and may find a description behind it that holds all data of its items.
bool DescriptionFollows(ByteSource& source, uint64_t at) {
  bool found = false;
  ForEachBox(source, at, source.length(), [&](const Box& box) { return !(found = box.type == BoxType("meta")); });
  return found;
}

// What the top level ends with, and so what has to happen before a box can follow.
enum class Tail {
  Whole,
  Unfinished,    // a stopped change or a damaged box of ours: is cut off
  HeadToFinish,  // becomes free space
  Open,          // the last box reaches to the end of the file: has to get its size
  Foreign,       // a picture or somebody else's bytes may be there: nothing can follow
};

Tail TailWithoutType(ByteSource& source, uint64_t at, bool showsPicture) {
  const uint64_t size = source.length() - at;
  const auto box = BoxAt(source, at, source.length());
  const bool doubtful = !showsPicture || (box && box->size() < size);  // a stopped change stands last
  if ((doubtful && HoldsPicture(source, at, source.length())) || DescriptionFollows(source, at)) return Tail::Foreign;
  if (IsUnfinished(source, at)) return DataFollow(source, at) ? Tail::Foreign : Tail::Unfinished;
  const bool fits = size >= kHead && size <= UINT32_MAX;
  return fits && IsHeadToFinish(source, at, size, kFree) ? Tail::HeadToFinish : Tail::Foreign;
}

// Fills `places` with the boxes of the top level; Tail::Open speaks of the last one, others of what follows it.
Tail ReadTopLevel(ByteSource& source, const BoxUserType& userType, std::vector<Place>& places) {
  const bool showsPicture = ShowsPicture(source);
  for (uint64_t at = 0; at < source.length(); at = places.back().end) {
    const auto box = BoxAt(source, at, source.length());
    if (!box || !HasType(*box)) return TailWithoutType(source, at, showsPicture);
    const Role role = RoleOf(source, *box, userType);
    const bool doubtful = !showsPicture || box->damaged;
    if (doubtful && role != Role::Foreign && HoldsPicture(source, at, box->end)) return Tail::Foreign;
    if (box->damaged) return role == Role::Owned ? Tail::Unfinished : Tail::Foreign;  // its true end is unknown
    places.push_back({at, box->end, role});
    if (box->sizeOpen) return box->size() <= UINT32_MAX && FitsOnePage(at, 4) ? Tail::Open : Tail::Foreign;
  }
  return Tail::Whole;
}

// Answers all boxes of the top level. Afterwards the file ends where the last one ends, so that a box can follow.
std::vector<Place> PrepareForAppending(EditableFile& file, const BoxUserType& userType) {
  EditableFileSource source(file);
  std::vector<Place> places;
  const Tail tail = ReadTopLevel(source, userType, places);
  if (tail == Tail::Whole) return places;
  if (tail == Tail::Foreign) Refuse();
  const uint64_t end = places.empty() ? 0 : places.back().end;
  if (tail == Tail::Unfinished) file.SetLength(end);
  if (tail == Tail::HeadToFinish) WriteHead(file, end, file.length() - end, kFree);
  if (tail == Tail::Open) WriteWord(file, places.back().start, static_cast<uint32_t>(end - places.back().start));
  file.Flush();
  return places;
}

std::vector<uint8_t> BodyOf(const BoxUserType& userType, ByteView content) {
  std::vector<uint8_t> body(userType.begin(), userType.end());
  body.insert(body.end(), content.data(), content.data() + content.size());
  return body;
}

// Answers where the box begins.
uint64_t Append(EditableFile& file, uint32_t type, ByteView body) {
  if (body.size() > UINT32_MAX - kHead) Refuse();
  const uint64_t start = file.length();
  try {
    file.Write(start + kHead, body);
    file.Flush();
    WriteHead(file, start, kHead + body.size(), type);
  } catch (...) {
    file.SetLength(start);
    throw;
  }
  return start;
}

// Calls visit(child) for the children of the settings box, up to the first damaged one.
template <class Visit>
void ForEachSettingsChild(ByteSource& source, Visit&& visit) {
  if (const auto parent = FindOwnedBox(source, kSettingsUserType))
    ForEachBox(source, parent->payload, parent->end, [&](const Box& child) { return !child.damaged && visit(child); });
}

// Moves the box that was appended at `appended` into the free space of older ones directly before it, so that the file
// does not grow with every change.
void MoveIntoFreedSpace(EditableFile& file, const BoxUserType& userType, const std::vector<Place>& places,
                        uint64_t appended, ByteView body) {
  const uint64_t size = kHead + body.size();
  if (places.empty() || places.back().end != appended) return;
  auto first = places.end();
  while (first != places.begin() && (first - 1)->role != Role::Foreign) --first;
  if (first == places.end()) return;
  const uint64_t start = first->start, room = appended - start;
  if ((room != size && room < size + kOwnHead) || room > UINT32_MAX || !FitsOnePage(start, kHead)) return;

  if (first->end != appended) {  // one free box in place of several
    WriteHead(file, start, room, kFree);
  }
  if (room > size) {
    file.Write(start + size, ByteView(HeadOf(room - size, kFree)));
    file.Write(start + size + kHead, ByteView(userType));
  }
  file.Write(start + kHead, body);
  file.Flush();
  WriteHead(file, start, size, kUuid);
  file.SetLength(start + size);  // behind it there is only free space and the box that was appended
  file.Flush();
}

}  // namespace

std::optional<Box> FindOwnedBox(ByteSource& source, const BoxUserType& userType) {
  std::optional<Box> found;
  ForEachBox(source, 0, source.length(), [&](const Box& box) {
    if (RoleOf(source, box, userType) == Role::Owned) found = box;
    return !found;
  });
  if (found) found->payload += userType.size();
  return found;
}

void ReplaceOwnedBox(EditableFile& file, const BoxUserType& userType, ByteView content) {
  const std::vector<Place> places = PrepareForAppending(file, userType);
  const std::vector<uint8_t> body = BodyOf(userType, content);
  const uint64_t appended = Append(file, kUuid, body);
  try {
    // The first box counts, so the oldest one goes last.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
      if (place->role != Role::Owned) continue;
      WriteWord(file, place->start + 4, kFree);
      file.Flush();
    }
  } catch (...) {
    // What the medium has of this is unknown. The old content counts again before the new one goes.
    WriteWord(file, std::ranges::find(places, Role::Owned, &Place::role)->start + 4, kUuid);
    file.Flush();
    file.SetLength(appended);
    throw;
  }
  // The new content is in the file already; where this fails, the next change tidies up.
  BestEffort(Guarded([&] {
    MoveIntoFreedSpace(file, userType, places, appended, body);
    return kZelError_None;
  }));
}

uint64_t AppendItemData(EditableFile& file, ByteView content) {
  PrepareForAppending(file, kSettingsUserType);
  return Append(file, kData, BodyOf(kXmpUserType, content)) + kOwnHead;  // marked, for the case of a stop
}

std::optional<Box> FindSettingsChild(ByteSource& source) {
  std::optional<Box> found;
  ForEachSettingsChild(source, [&](const Box& child) {
    if (child.type == kSettingsChild) found = child;
    return !found;
  });
  return found;
}

void ReplaceSettingsChild(EditableFile& file, ByteView block) {
  if (block.size() > UINT32_MAX - kHead) Refuse();
  ByteWriter content(ByteOrder::Big);
  EditableFileSource source(file);
  ForEachSettingsChild(source, [&](const Box& child) {
    // A child without a size, as padding is, would swallow the one behind it.
    if (child.type != kSettingsChild && !child.sizeOpen) content.PutBytes(source.ReadBlock(child.start, child.size()));
    return true;
  });
  content.Put(static_cast<uint32_t>(kHead + block.size())).Put(kSettingsChild).PutBytes(block.span());
  ReplaceOwnedBox(file, kSettingsUserType, content.bytes());
}

}  // namespace zel
