/*
 * Builds a tree of IFDs in memory and turns it into one little-endian TIFF block. The nodes of a
 * tree share a data area: values above 4 bytes are appended there, and their entries keep
 * positions relative to it until the layout is known. Adding an entry returns no status; the first
 * failure is noted in the shared area, and Serialise returns it. Serialise measures the
 * directories, flattens the maker note into the data area, then writes the directories and the
 * data behind them. Sizes measured and sizes written must agree, because offsets are computed
 * before their targets exist.
 */
#include "codec/files/ifd_tree.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "base/bytes.h"

namespace zel::codec {
namespace {

constexpr uint16_t kExifIfdTag = 34665, kMakerNoteTag = 37500;
constexpr uint16_t kUndefined = 7, kLong = 4;
constexpr uint32_t kHeaderSize = 8;

// RoundUp(5, 4) is 8, and 0 stays 0. The sum must not pass UINT32_MAX, which is why callers with
// large sizes keep a margin of 16.
constexpr uint32_t RoundUp(uint32_t value, uint32_t step) { return (value + step - 1) / step * step; }

// Turns the exceptions of growing containers into a status, so they do not leave the calls that
// use it.
template <class Work>
CodecStatus WithinMemory(Work&& work) {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return kCodecOutOfMemory;
  } catch (const std::length_error&) {
    return kCodecOutOfMemory;
  }
}

}  // namespace

struct IfdData {
  std::vector<uint8_t> bytes;
  CodecStatus failure = kCodecOk;  // why an entry is missing; Serialise answers it

  void Note(CodecStatus status) {
    // The first failure stays; later ones, and each kCodecOk, leave it alone.
    if (!Failed(failure)) failure = status;
  }
  // Returns the position of the copy within the area. Padding with zeros keeps each start at a
  // multiple of 4: 5 bytes at position 8 take up 8 to 15, and the next value starts at 16.
  uint32_t Append(const void* from, uint64_t count) {
    const size_t at = bytes.size();
    if (count > UINT32_MAX - 16 - at) throw std::bad_alloc();
    bytes.resize(at + RoundUp(static_cast<uint32_t>(count), 4));
    if (count > 0) std::memcpy(bytes.data() + at, from, count);
    return static_cast<uint32_t>(at);
  }
};

IfdNode::Entry* IfdNode::Find(uint16_t tag) {
  const auto at =
      std::find_if(entries_.begin(), entries_.end(), [tag](const Entry& entry) { return entry.tag == tag; });
  return at == entries_.end() ? nullptr : &*at;
}

// Keeps the entries sorted by tag, as TIFF wants them, and each tag unique. Replacing an entry
// destroys the IFD below it, if any, while bytes it had in the data area remain there unused.
void IfdNode::Insert(Entry entry) {
  const auto at = std::lower_bound(entries_.begin(), entries_.end(), entry.tag,
                                   [](const Entry& candidate, uint16_t tag) { return candidate.tag < tag; });
  if (at != entries_.end() && at->tag == entry.tag) {
    *at = std::move(entry);
  } else {
    entries_.insert(at, std::move(entry));
  }
}

void IfdNode::AddEntry(uint16_t tag, uint16_t type, uint32_t count, const void* values) {
  // Type 0 counts as single bytes here, while the reader gives it size 0.
  constexpr uint8_t kSizes[13] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  if (type > 12) return data_->Note(kCodecBadParameter);
  if (!values && count > 0) return data_->Note(kCodecBadHandle);
  data_->Note(WithinMemory([&] {
    Entry entry{tag, type, count, Value::Inline, 0, nullptr};
    const uint64_t bytes = uint64_t{kSizes[type]} * count;
    // Two SHORTs fit into the entry, three need 6 bytes and go to the data area. Shorter values
    // fill the field from its first byte, and the rest stays zero.
    if (bytes <= 4) {
      if (bytes > 0) std::memcpy(&entry.value, values, bytes);
    } else {
      entry.kind = Value::Data;
      entry.value = data_->Append(values, bytes);
    }
    Insert(std::move(entry));
    return kCodecOk;
  }));
}

// The offset counts from the first byte behind the block; Write adds where that is.
void IfdNode::AddImageOffset(uint16_t tag, uint32_t offset) {
  data_->Note(WithinMemory([&] {
    Insert({tag, kLong, 1, Value::Image, offset, nullptr});
    return kCodecOk;
  }));
}

void IfdNode::IfdAddDataEntry(uint16_t tag, uint32_t count, const void* bytes) {
  if (!bytes) return data_->Note(kCodecBadHandle);
  data_->Note(WithinMemory([&] {
    // The entry is a single LONG that points to the bytes. Their length is not recorded, so the
    // caller adds it under another tag.
    Insert({tag, kLong, 1, Value::Data, data_->Append(bytes, count), nullptr});
    return kCodecOk;
  }));
}

CodecStatus IfdNode::GetNextIfd(IfdNode*& next) {
  return WithinMemory([&] {
    const bool existed = next_ != nullptr;
    if (!existed) next_.reset(new IfdNode(data_));
    next = next_.get();
    // `next` is valid in both cases; the status tells whether the IFD is new.
    return existed ? kCodecFailed : kCodecOk;
  });
}

CodecStatus IfdNode::GetSubIfd(uint16_t tag, IfdNode*& sub) {
  sub = nullptr;
  if (Entry* entry = Find(tag)) {
    sub = entry->sub.get();
    return sub ? kCodecOk : kCodecBadParameter;  // an ordinary value
  }
  return WithinMemory([&] {
    std::unique_ptr<IfdNode> node(new IfdNode(data_));
    IfdNode* made = node.get();
    Insert({tag, kLong, 1, Value::Sub, 0, std::move(node)});
    sub = made;
    return kCodecOk;
  });
}

CodecStatus IfdNode::ExifCreateMakerNoteIfd(IfdNode*& note) {
  if (Entry* entry = Find(kMakerNoteTag)) return GetSubIfd(entry->tag, note);
  return WithinMemory([&] {
    // The note gets a data area of its own, since its values must follow its own entries once it
    // is flattened.
    std::unique_ptr<IfdNode> node(new IfdNode(std::make_shared<IfdData>()));
    note = node.get();
    Insert({kMakerNoteTag, kUndefined, 1, Value::MakerNote, 0, std::move(node)});
    return kCodecOk;
  });
}

IfdTree::IfdTree() : root_(new IfdNode(std::make_shared<IfdData>())) {}

uint32_t IfdTree::DirectorySize(const IfdNode& node) {
  // Two bytes of count, 12 for each entry and 4 for the next offset: 3 entries need 42, rounded to
  // 44.
  return RoundUp(static_cast<uint32_t>(node.entries_.size()) * 12 + 6, 4);
}

uint32_t IfdTree::TreeSize(const IfdNode& node) {
  uint32_t size = DirectorySize(node);
  for (const IfdNode::Entry& entry : node.entries_) {
    // The maker note is not counted, as it ends up in the data area. Write relies on this sum to
    // place the IFDs.
    if (entry.kind == IfdNode::Value::Sub) size += TreeSize(*entry.sub);
  }
  return size;
}

struct IfdTree::Layout {
  uint32_t data;   // where the data area starts
  uint32_t image;  // the first byte behind the block
};

// The maker note becomes a block of its own at the end of the data: entries, then what they point to.
CodecStatus IfdTree::FlattenMakerNote(uint32_t data_start) {
  IfdNode::Entry* exif = root_->Find(kExifIfdTag);
  IfdNode::Entry* note = exif && exif->sub ? exif->sub->Find(kMakerNoteTag) : nullptr;
  if (!note || note->kind != IfdNode::Value::MakerNote) return kCodecOk;
  const IfdNode& ifd = *note->sub;
  const uint32_t directory = static_cast<uint32_t>(ifd.entries_.size()) * 12 + 4;
  // Offsets in the note count from the start of the TIFF block. With data at 100, 40 bytes in it
  // and 2 entries in the note, its values start at 100 + 40 + 28 = 168. This holds only if nothing
  // is appended before the AddEntry below.
  const uint32_t values = data_start + static_cast<uint32_t>(root_->data_->bytes.size()) + directory;
  ByteWriter block;
  block.Put(static_cast<uint16_t>(ifd.entries_.size()));
  for (const IfdNode::Entry& entry : ifd.entries_) {
    block.Put(entry.tag).Put(entry.type).Put(entry.count);
    block.Put(entry.kind == IfdNode::Value::Data ? values + entry.value : entry.value);
  }
  if (Failed(ifd.data_->failure)) return ifd.data_->failure;
  block.PutZeros(2).PutBytes(ifd.data_->bytes);
  const std::vector<uint8_t> bytes = block.Take();
  // Replaces the entry and thereby destroys `ifd`, which must not be used afterwards. The number
  // of entries stays the same, so sizes measured earlier remain right.
  exif->sub->AddEntry(kMakerNoteTag, kUndefined, static_cast<uint32_t>(bytes.size()), bytes.data());
  return root_->data_->failure;
}

void IfdTree::Write(const IfdNode& node, uint32_t next, const Layout& layout, std::vector<uint8_t>& block) {
  const auto put = [&block](auto value) {
    block.resize(block.size() + sizeof value);
    StoreAs(block.data() + block.size() - sizeof value, value);
  };
  const auto directory_end = static_cast<uint32_t>(block.size()) + DirectorySize(node);
  // The IFDs below follow this directory in the order of their entries. The second loop has to
  // visit them in the same order, or the offsets written here would miss them.
  uint32_t sub = directory_end;
  put(static_cast<uint16_t>(node.entries_.size()));
  for (const IfdNode::Entry& entry : node.entries_) {
    put(entry.tag), put(entry.type), put(entry.count);
    switch (entry.kind) {
      case IfdNode::Value::Data:
        put(layout.data + entry.value);
        break;
      case IfdNode::Value::Image:
        put(layout.image + entry.value);
        break;
      case IfdNode::Value::Sub:
        put(sub);
        sub += TreeSize(*entry.sub);
        break;
      default:
        put(entry.value);
        break;
    }
  }
  put(next);
  block.resize(directory_end);
  for (const IfdNode::Entry& entry : node.entries_) {
    if (entry.kind == IfdNode::Value::Sub) Write(*entry.sub, 0, layout, block);
  }
}

CodecStatus IfdTree::Serialise(std::vector<uint8_t>& block) {
  if (Failed(root_->data_->failure)) return root_->data_->failure;
  return WithinMemory([&] {
    const uint32_t first = TreeSize(*root_), second = root_->next_ ? TreeSize(*root_->next_) : 0;
    const uint32_t data = kHeaderSize + first + second;
    if (const CodecStatus status = FlattenMakerNote(data); Failed(status)) return status;
    const std::vector<uint8_t>& values = root_->data_->bytes;
    const uint64_t end = uint64_t{data} + values.size();
    if (end > UINT32_MAX - 16) return kCodecBadParameter;
    // With data at 52 and 20 bytes of values the block ends at 72, and the image starts at 80.
    const Layout layout{data, RoundUp(static_cast<uint32_t>(end), 16)};
    block.assign({'I', 'I', 42, 0, 8, 0, 0, 0});
    Write(*root_, root_->next_ ? kHeaderSize + first : 0, layout, block);
    if (root_->next_) Write(*root_->next_, 0, layout, block);
    // Offsets into the data area are already written and assume exactly this size.
    if (block.size() != data) return kCodecWriteFailed;
    block.insert(block.end(), values.begin(), values.end());
    block.resize(layout.image, ' ');
    return kCodecOk;
  });
}

}  // namespace zel::codec
