#include "base/user_box.h"

#include "base/file_source.h"

namespace zel {
namespace {

constexpr uint64_t kHead = 24;  // size, "uuid", the user type

struct OwnBox {
  Box box;
  bool freed;  // replaced by a later one; its user type still stands in it
};

struct Layout {
  std::vector<OwnBox> own;
  uint64_t end = 0;  // of the last complete box
  bool usable = false;
};

bool HasID(ByteSource& source, const Box& box, const UserBoxID& id) {
  if (box.end - box.start < kHead || box.payload != box.start + 8) return false;
  UserBoxID found;
  source.Read(box.payload, found.data(), found.size());
  return found == id;
}

// Whether what follows the last complete box can only be the start of a box of ours that was never finished.
bool IsUnfinished(ByteSource& source, uint64_t at, const UserBoxID& id) {
  uint8_t head[kHead] = {}, wanted[kHead] = {0, 0, 0, 0, 'u', 'u', 'i', 'd'};
  const size_t there = static_cast<size_t>(std::min<uint64_t>(source.length() - at, kHead));
  std::copy(id.begin(), id.end(), wanted + 8);
  source.Read(at, head, there);
  return there <= 4 || std::memcmp(head + 4, wanted + 4, there - 4) == 0;
}

Layout ReadLayout(ByteSource& source, const UserBoxID& id) {
  Layout layout;
  const uint64_t length = source.length();
  while (layout.end < length) {
    const auto box = BoxAt(source, layout.end, length);
    const uint64_t declared = source.Get<uint32_t>(layout.end, ByteOrder::Big);
    if (!box || (declared > 1 && declared != box->size())) {
      layout.usable = IsUnfinished(source, layout.end, id);
      return layout;
    }
    if (box->sizeOpen) return layout;  // nothing can follow it
    const bool freed = box->type == BoxType("free");
    if ((freed || box->type == BoxType("uuid")) && HasID(source, *box, id)) layout.own.push_back({*box, freed});
    layout.end = box->end;
  }
  layout.usable = true;
  return layout;
}

class BoxFile {
 public:
  explicit BoxFile(const platform::File& file) : file_(file) {}
  bool Write(uint64_t at, const void* data, size_t size) const {
    size_t done = 0;
    return file_.WriteAt(at, data, size, done) && file_.Flush() == platform::kSystemError_None;
  }
  bool WriteHead(uint64_t at, uint64_t size, const char* type) const {
    ByteWriter head(ByteOrder::Big);
    head.Put(static_cast<uint32_t>(size)).PutText(type);
    return Write(at, head.bytes().data(), 8);
  }
  bool Cut(uint64_t at) const {
    return file_.SetSize(at) == platform::kSystemError_None && file_.Flush() == platform::kSystemError_None;
  }

 private:
  const platform::File& file_;
};

}  // namespace

std::optional<Box> FindUserBox(ByteSource& source, const UserBoxID& id) {
  std::optional<Box> found;
  ForEachBox(source, 0, source.length(), [&](const Box& box) {
    if (box.type == BoxType("uuid") && HasID(source, box, id)) {
      found = box;
      found->payload += id.size();
    }
    return !found;
  });
  return found;
}

bool ReplaceUserBox(const platform::File& file, const UserBoxID& id, ByteView content) {
  Layout layout;
  {
    FileSource source(file);
    layout = ReadLayout(source, id);
  }
  if (!layout.usable || content.size() > UINT32_MAX - kHead) return false;
  const BoxFile out(file);

  ByteWriter bytes(ByteOrder::Big);
  const uint64_t size = kHead + content.size();
  bytes.Put(static_cast<uint32_t>(size)).PutText("uuid").PutBytes(id).PutBytes(content.span());
  const std::vector<uint8_t>& box = bytes.bytes();
  // Readers take the first box of this type, so the new one counts only when all older ones are free. What an earlier
  // save left unfinished goes first.
  uint64_t length = 0;
  if (!file.GetSize(length) || (length != layout.end && !out.Cut(layout.end))) return false;
  if (!out.Write(layout.end, box.data(), box.size())) {
    (void)out.Cut(layout.end);
    return false;
  }
  for (size_t i = layout.own.size(); i-- > 0;)
    if (!layout.own[i].freed && !out.Write(layout.own[i].box.start + 4, "free", 4)) return false;

  // The file would grow with every save: once the freed boxes in front of the new one have room for it, it moves there.
  // From here on the content is safe, so nothing that fails is a failure of the save.
  uint64_t room = layout.end;
  for (size_t i = layout.own.size(); i-- > 0 && layout.own[i].box.end == room;) room = layout.own[i].box.start;
  if (layout.end - room < size + 8 || layout.end - room > UINT32_MAX) return true;
  if (!out.WriteHead(room, layout.end - room, "free")) return true;                // one box in place of several
  if (!out.WriteHead(room + size, layout.end - room - size, "free")) return true;  // what will follow the new place
  if (!out.Write(room + 8, box.data() + 8, box.size() - 8)) return true;
  if (!out.Write(room, box.data(), 8)) return true;
  (void)out.Cut(room + size);
  return true;
}

}  // namespace zel
