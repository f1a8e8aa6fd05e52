// A colour and tone preset that the user brought along as a file. Recipes carry the whole file with them; whoever
// develops with it has it parsed first.
#pragma once

#include <memory>
#include <vector>

#include "core/object.h"

class CZelCustomLKData : public CZelObject {
 public:
  using Bytes = std::shared_ptr<const std::vector<uint8_t>>;  // never changed, so copies and threads share them

  CZelCustomLKData() : CZelObject(kZelObjectType_CustomLKData) {}

  zel::ZelRef<CZelObject> Clone() const override;
  // 13 without the file, 2 without a version: then there is nothing to store.
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;

  uint32_t version = 0;  // 2 to 4 as the file says; 1 the oldest form, of which only the blocks below exist
  Bytes file;
  Bytes name, toneBlock;  // 8-bit text; tag 0x40001009
  Bytes tables[2];        // version 1: for colour space 1 and 2
};
