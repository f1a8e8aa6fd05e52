#include "base/owned_box.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace zel {
namespace {

constexpr uint32_t kUuid = BoxType("uuid");
constexpr uint32_t kFree = BoxType("free");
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

// The head makes a box visible, so it is written when everything else of the box is on the medium. The size goes first:
// without its type the box is none.
void WriteHead(EditableFile& file, uint64_t at, uint64_t size, uint32_t type) {
  ByteWriter head(ByteOrder::Big);
  head.Put(static_cast<uint32_t>(size)).Put(type);
  if (FitsOnePage(at, kHead)) {
    file.Write(at, head.bytes());
  } else {
    file.Write(at, ByteView(head.bytes()).Part(0, 4));
    file.Flush();
    file.Write(at + 4, ByteView(head.bytes()).Part(4));
  }
  file.Flush();
}

// What a stop while a box was appended leaves: our user type, or nothing at all, behind a head without a type.
bool IsUnfinished(ByteSource& source, uint64_t at, const BoxUserType& userType) {
  const auto begun = source.ReadBlock(at + kHead, userType.size());
  if (!begun.empty() && std::equal(begun.begin(), begun.end(), userType.begin())) return true;
  for (uint64_t i = at; i < source.length(); i += kFilePage) {
    const auto bytes = source.ReadBlock(i, kFilePage);
    if (std::any_of(bytes.begin(), bytes.end(), [](uint8_t b) { return b != 0; })) return false;
  }
  return true;
}

// Whether a head that is no box yet can be written here: every byte of it is zero or as it will be. Other bytes belong
// to somebody.
bool IsHeadToFinish(ByteSource& source, uint64_t at, uint64_t size, uint32_t type) {
  return (source.Get<uint32_t>(at, ByteOrder::Big) & ~size) == 0 &&
         (source.Get<uint32_t>(at + 4, ByteOrder::Big) & ~type) == 0;
}

// A damaged size or type can make a box of ours seem to reach over the picture, which would go with it.
bool HoldsPicture(ByteSource& source, uint64_t at, uint64_t end) {
  constexpr uint64_t kStep = 1 << 20;
  for (; at < end; at += kStep) {
    const auto bytes = source.ReadBlock(at, std::min(kStep + 3, end - at));
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (text.find("mdat") != text.npos || text.find("moov") != text.npos) return true;
  }
  return false;
}

// All boxes of the top level. Afterwards the file ends where the last one ends, so that a box can follow.
std::vector<Place> PrepareForAppending(EditableFile& file, const BoxUserType& userType) {
  std::vector<Place> places;
  EditableFileSource source(file);
  const uint64_t length = source.length();
  for (uint64_t at = 0; at < length;) {
    const auto box = BoxAt(source, at, length);
    const bool hasType = box && (box->type & 0xFF) != 0;
    const Role role = hasType ? RoleOf(source, *box, userType) : Role::Foreign;
    if ((!hasType || role != Role::Foreign) && HoldsPicture(source, at, hasType ? box->end : length)) Refuse();
    if (!hasType) {
      if (IsUnfinished(source, at, userType)) {
        file.SetLength(at);
      } else if (length - at >= kHead && length - at <= UINT32_MAX && IsHeadToFinish(source, at, length - at, kFree)) {
        WriteHead(file, at, length - at, kFree);
      } else {
        Refuse();
      }
      file.Flush();
      return places;
    }
    uint64_t size = source.Get<uint32_t>(at, ByteOrder::Big);
    if (size == 1) size = source.Get<uint64_t>(at + 8, ByteOrder::Big);
    if (!box->sizeOpen && (size < box->payload - at || size > length - at)) {
      if (role != Role::Owned || size < box->payload - at) Refuse();  // whatever follows would lie inside this box
      file.SetLength(at);
      file.Flush();
      return places;
    }
    if (box->sizeOpen) {  // up to the end of the file: has to say where that was
      if (length - at > UINT32_MAX || !FitsOnePage(at, 4)) Refuse();
      WriteWord(file, at, static_cast<uint32_t>(length - at));
      file.Flush();
    }
    places.push_back({at, box->end, role});
    at = box->end;
  }
  return places;
}

std::vector<uint8_t> BodyOf(const BoxUserType& userType, ByteView content) {
  std::vector<uint8_t> body(userType.begin(), userType.end());
  body.insert(body.end(), content.data(), content.data() + content.size());
  return body;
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
    ByteWriter rest(ByteOrder::Big);
    rest.Put(static_cast<uint32_t>(room - size)).Put(kFree).PutBytes(userType);
    file.Write(start + size, rest.bytes());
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
  if (content.size() > UINT32_MAX - kOwnHead) Refuse();
  std::vector<Place> places = PrepareForAppending(file, userType);
  const std::vector<uint8_t> body = BodyOf(userType, content);
  const uint64_t appended = file.length();
  try {
    file.Write(appended + kHead, body);
    file.Flush();
    WriteHead(file, appended, kHead + body.size(), kUuid);
  } catch (...) {
    file.SetLength(appended);
    throw;
  }
  try {
    // The first box counts, so the oldest one goes last.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
      if (place->role != Role::Owned) continue;
      WriteWord(file, place->start + 4, kFree);
      file.Flush();
      place->role = Role::Freed;
    }
  } catch (...) {
    EditableFileSource source(file);
    const auto counts = FindOwnedBox(source, userType);
    if (counts && counts->start < appended) file.SetLength(appended);  // still the old content
    throw;
  }
  try {
    MoveIntoFreedSpace(file, userType, places, appended, body);
  } catch (const CZelException&) {
    // The new content is in the file already; the next change tidies up.
  }
}

}  // namespace zel
