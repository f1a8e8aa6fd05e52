// The tags of a file that is being written: a tree of IFDs that takes entries in any order and comes out as one
// little-endian TIFF block.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "codec/status.h"

namespace zel::codec {

struct IfdData;

class IfdNode {
 public:
  // Values are given in host order; an entry with the same tag is replaced. The tree remembers the first entry that it
  // could not take, and Serialise answers why.
  void AddEntry(uint16_t tag, uint16_t type, uint32_t count, const void* values);
  void AddShort(uint16_t tag, uint16_t value) { AddEntry(tag, 3, 1, &value); }
  void AddLong(uint16_t tag, uint32_t value) { AddEntry(tag, 4, 1, &value); }
  // An offset that counts from the first byte behind the tag block.
  void AddImageOffset(uint16_t tag, uint32_t offset);
  // The entry holds the offset of these bytes, which are stored with the tags.
  void IfdAddDataEntry(uint16_t tag, uint32_t count, const void* bytes);
  // The IFD behind this one; kCodecFailed, with the IFD, when it existed already.
  CodecStatus GetNextIfd(IfdNode*& next);
  // The IFD that a tag points to, made on first use.
  CodecStatus GetSubIfd(uint16_t tag, IfdNode*& sub);
  // The maker note of an Exif IFD as an IFD of its own. It becomes one block of bytes in the end.
  CodecStatus ExifCreateMakerNoteIfd(IfdNode*& note);
  size_t EntryCount() const { return entries_.size(); }

 private:
  friend class IfdTree;
  enum class Value : uint8_t { Inline, Data, Image, Sub, MakerNote };
  struct Entry {
    uint16_t tag = 0, type = 0;
    uint32_t count = 0;
    Value kind = Value::Inline;
    uint32_t value = 0;  // stored bytes, or an offset
    std::unique_ptr<IfdNode> sub;
  };
  explicit IfdNode(std::shared_ptr<IfdData> data) : data_(std::move(data)) {}
  void Insert(Entry entry);
  Entry* Find(uint16_t tag);

  std::shared_ptr<IfdData> data_;  // where values of more than four bytes go
  std::vector<Entry> entries_;     // by tag
  std::unique_ptr<IfdNode> next_;
};

class IfdTree {
 public:
  IfdTree();
  IfdNode& root() { return *root_; }
  // The whole block from the TIFF header on, padded to a multiple of 16 bytes.
  CodecStatus Serialise(std::vector<uint8_t>& block);

 private:
  static uint32_t DirectorySize(const IfdNode& node);
  static uint32_t TreeSize(const IfdNode& node);
  CodecStatus FlattenMakerNote(uint32_t data_start);
  struct Layout;
  static void Write(const IfdNode& node, uint32_t next, const Layout& layout, std::vector<uint8_t>& block);

  std::unique_ptr<IfdNode> root_;
};

}  // namespace zel::codec
