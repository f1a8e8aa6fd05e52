// A colour and tone preset that the user brought along as a file. Recipes carry the whole file with them; it is parsed
// when it is taken over or read, and never changes afterwards, so that recipes and threads can share it.
#pragma once

#include <memory>
#include <vector>

#include "core/object.h"
#include "core/text.h"
#include "platform/presetparser/preset_file.h"

class CZelCustomLKData : public CZelObject {
 public:
  using Bytes = std::shared_ptr<const std::vector<uint8_t>>;  // never changed, so copies and threads share them

  CZelCustomLKData() : CZelObject(kZelObjectType_CustomLKData) {}

  // Takes over a preset file; 96 for a file whose extension is not that of one.
  ZelError SetSource(CZelStream& stream);

  // What parsing the file answered: 6 for a version that contradicts itself.
  ZelError ReadCustomPresetFile() const;
  // The name of the preset; on failure the text stays as it is.
  ZelError GetName(CZelString* text) const;
  // The Lookset that the colours of the preset come on top of.
  uint32_t BaseLookset() const;
  // A field of the parsed file; empty where it has none, and for presets of version 1.
  zel::ByteView GetBlock(uint32_t tag) const;

  // The tags of the blocks that develops use; the pairs are for colour space 1 and 2.
  enum Tag : uint32_t {
    kNameTag = 0x40001002,
    kToneBlockTag = 0x40001009,
    kBlockATag = 0x40001018,
    kBlockBTag = 0x40001019,
    kBlockCTag = 0x40001065,
    kRowsTag1 = 0x40001021,
    kRowsTag2 = 0x40001029,
    kDataDTag1 = 0x40001023,
    kDataDTag2 = 0x4000102B,
    kDataETag1 = 0x40001061,
    kDataETag2 = 0x40001062,
    kVersionTag = 0x40008001,
  };

  zel::ZelRef<CZelObject> Clone() const override;
  // 13 without the file, 2 without a version: then there is nothing to store.
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;

  uint32_t version = 0;  // 2 to 4 as the file says; 1 the oldest form, of which only the blocks below exist
  Bytes file;
  Bytes name, toneBlock;  // 8-bit text; tag 0x40001009
  Bytes tables[2];        // version 1: for colour space 1 and 2

 private:
  ZelError ParseFile();

  ZelError readResult_ = kZelError_DataMissing;
  std::shared_ptr<const zel::PresetFile> parsed_;  // never changed either
};
