/*
 * Pins down the bytes in which a recipe is stored and checks what reading does with damaged ones.
 * Stored turns a recipe into bytes and ReadFrom reads bytes into a recipe, so the tests can
 * compare words, change single bytes or cut off the end. WithEntry writes the same layout by hand
 * for entries whose type, size or count is wrong. SomeObject supplies filled objects for settings
 * that hold an object instead of plain bytes.
 */
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "core/arrays.h"
#include "core/blob.h"
#include "core/memory_stream.h"
#include "core/property_types.h"
#include "property/custom_preset.h"
#include "property/object_values.h"
#include "property/retouching/stamp_history.h"
#include "property/setting_rules.h"
#include "tests/property/stored_objects.h"

using namespace zel;
using zel::test::ReadFrom;
using zel::test::Stored;

namespace {

using Bytes = std::vector<uint8_t>;

// An object with something in it for every id that holds one.
ZelRef<CZelObject> SomeObject(ZelPropertyID id) {
  // The branches ask for the object's actual type; one that matches none is returned as it was
  // created.
  auto object = CreateObjectForProperty(id);
  if (auto* blob = As<CZelData>(object.get())) {
    EXPECT_EQ(blob->SetData("abc", 3, 14), 0);
  }
  if (auto* faces = As<CZelFaceInfoArray>(object.get())) faces->Append(ZelFaceInfo{1, {}, 2, 700, 10, 10});
  if (auto* strokes = As<CZelPartAdjustmentHistoryData>(object.get())) {
    strokes->AddPartAdjustmentRecord({}, {5, 6}, 30, 50, 1);
  } else if (auto* history = As<CZelCopyStampHistoryData>(object.get())) {
    history->AddCopyStampRecord({}, 1, 9, {1, 2}, {3, 4}, {0, 0, 19, 19}, 1);
  }
  if (auto* preset = As<CZelCustomLKData>(object.get())) {
    // Filled by hand, as no preset file is parsed here; a preset that was never read would be
    // stored without any bytes.
    preset->version = 3;
    preset->file = std::make_shared<const Bytes>(Bytes{9, 8, 7});
  }
  return object;
}

TEST(RecipeFormat, AnEmptyRecipeIsSixtyFourBytes) {
  // Nine words of head and one entry of seven make 36 + 28 = 64 bytes. The eighth word counts the
  // entries, and the 28 after it equals their length.
  const uint32_t words[] = {0x49494949, 0x40004, 0, 0, 3, 4, 5, 1, 28, 0x30103, 33, 1, 1, 1, 64, 0};
  const auto* start = reinterpret_cast<const uint8_t*>(words);
  EXPECT_EQ(Stored(*MakeZel<CZelRecipe>()), Bytes(start, start + sizeof words));
}

TEST(RecipeFormat, EverySettingComesBackAsItWas) {
  auto recipe = MakeZel<CZelRecipe>();
  recipe->SetFileKind(kZelFileKind_OR3);
  recipe->SetModelID(0x80000421);
  uint32_t held = 0;
  for (ZelPropertyID id : kRecipeIDs) {
    const uint32_t type = ZelGetPropertyValueType(id);
    // Type 0 means that the id holds no value, so there is nothing to fill in.
    if (!type) continue;
    ++held;
    if (type == CZelAnyValue::kObject) {
      ASSERT_EQ(recipe->SetPropertyData(id, 0, 0, SomeObject(id).get()), 0) << std::hex << id;
      continue;
    }
    const uint32_t known = FindPropertyType(id)->bytes;
    // Ids without a fixed size get 65536 bytes, and the embedded recipe one more, so lengths
    // beyond 16 bits and an odd one are covered.
    Bytes pattern(known ? known : id == kZelPropertyEmbeddedRecipe ? 65537 : 65536);
    // A period of 13 fits no word size, so shifted bytes show up, and id * 7 gives neighbouring
    // ids different bytes.
    for (size_t i = 0; i < pattern.size(); ++i) pattern[i] = static_cast<uint8_t>(id * 7 + i % 13 + 1);
    ASSERT_EQ(recipe->SetPropertyData(id, 0, static_cast<uint32_t>(pattern.size()), pattern.data()), 0)
        << std::hex << id;
    ASSERT_EQ(recipe->SetPropertyState(id, id % 3), 0);
  }
  EXPECT_EQ(held, 152u);
  // Takes away the value set in the loop, so that state 4 is stored alone.
  ASSERT_EQ(recipe->ResetProperty(kZelPropertyRating), 0);
  ASSERT_EQ(recipe->SetPropertyState(kZelPropertyRating, 4), 0);  // a state without a value

  auto back = MakeZel<CZelRecipe>();
  ASSERT_EQ(ReadFrom(*back, Stored(*recipe)), 0);
  EXPECT_EQ(back->fileKind(), recipe->fileKind());
  EXPECT_EQ(back->modelID(), recipe->modelID());
  for (const CZelProperty& property : recipe->properties()) {
    const CZelProperty* read = back->FindProperty(property.id);
    if (property.id != kZelPropertyRecipeEndEntry) {
      EXPECT_TRUE(ZelComparePropertyInContainers(*recipe, *back, property.id)) << std::hex << property.id;
      EXPECT_EQ(read->valueMark, property.valueMark) << std::hex << property.id;
      EXPECT_EQ(read->stateMark, property.stateMark) << std::hex << property.id;
    } else {
      EXPECT_EQ(read->stateMark, 1u);
    }
  }
}

TEST(RecipeFormat, OnlyOldHDRRecipesNeedConversion) {
  auto recipe = MakeZel<CZelRecipe>(), back = MakeZel<CZelRecipe>();
  ASSERT_EQ(recipe->Set(prop::HDRMode, 1), 0);
  Bytes bytes = Stored(*recipe);
  // HDRMode raises this byte from the 4 of an empty recipe to 5. The same bytes marked 4 need
  // conversion, and 6 is refused.
  EXPECT_EQ(bytes[4], 5);
  ASSERT_EQ(ReadFrom(*back, bytes), 0);
  EXPECT_FALSE(back->needsConversion());
  bytes[4] = 4;
  ASSERT_EQ(ReadFrom(*back, bytes), 0);
  EXPECT_TRUE(back->needsConversion());
  bytes[4] = 6;
  EXPECT_EQ(ReadFrom(*back, bytes), 6);
}

TEST(RecipeFormat, WhatCannotBeStoredStopsTheWritingUnlessThereIsNothingToStore) {
  auto recipe = MakeZel<CZelRecipe>();
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyCustomLookset, 0, 0, MakeZel<CZelCustomLKData>().get()), 0);
  // The entry's 28 byte head is still written, with no value behind it.
  EXPECT_EQ(Stored(*recipe).size(), 64u + 28u);  // a preset that was never read

  struct Broken : CZelCopyStampHistoryData {
    // Gives another Broken, so that a copy of it fails to write as well.
    ZelRef<CZelObject> Clone() const override { return MakeZel<Broken>(); }
    ZelError Write(CZelStream&) override { return kZelError_WriteFailed; }
  };
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, MakeZel<Broken>().get()), 0);
  auto stream = MakeZel<CZelMemoryStream>();
  EXPECT_EQ(Guarded([&] { return recipe->Write(*stream); }), 40);
  // One failing value keeps the whole recipe out of the stream, so no partial recipe is left
  // there.
  EXPECT_EQ(stream->view().size(), 0u);
}

// size and count are written as given, whatever value holds, so an entry can claim more than
// follows. The head's last word is 0 here instead of the entries' length, which reading does not
// refuse.
Bytes WithEntry(ZelPropertyID id, uint32_t type, uint32_t size, Bytes value, uint32_t count = 1) {
  ByteWriter out;
  for (uint32_t word : {0x49494949u, 0x40004u, 0u, 0u, 3u, 4u, 5u, count, 0u}) out.Put(word);
  for (uint32_t word : {uint32_t{id}, type, 1u, 1u, 1u, 64u, size}) out.Put(word);
  return out.PutBytes(value).Take();
}

TEST(RecipeFormat, DamagedRecipesAreRefusedOrSkipped) {
  // Part adjustments that hold recipes that hold part adjustments ...
  Bytes nested = Stored(*MakeZel<CZelRecipe>());
  // Each round wraps the last recipe in a group of two blocks, an empty stamp history and the
  // recipe, each behind its length. Reading 200 levels must still return and not use up the stack.
  for (int i = 0; i < 200; ++i) {
    ByteWriter group;
    const Bytes history = Stored(*MakeZel<CZelCopyStampHistoryData>());
    group.Put(static_cast<uint32_t>(history.size())).PutBytes(history);
    group.Put(static_cast<uint32_t>(nested.size())).PutBytes(nested);
    nested = WithEntry(kZelPropertyPartAdjustmentHistory1, 254, static_cast<uint32_t>(group.size()), group.bytes());
  }
  const struct {
    const char* what;
    Bytes bytes;
    // 39 is for a count or size that exceeds the data; an entry that merely does not suit its
    // setting is skipped with 0.
    uint32_t error;
  } cases[] = {
      {"more entries than bytes", WithEntry(kZelPropertyExposureCompensation, 13, 8, Bytes(8), 0xFFFFFFFF), 39},
      {"a value of nearly 4 GiB", WithEntry(kZelPropertyEmbeddedRecipe, 253, 0xFFFFFFF0, Bytes(8)), 39},
      {"bytes that would be an object's address", WithEntry(kZelPropertyCustomLookset, 255, 8, Bytes(8, 0x41)), 0},
      {"a number said to be an object", WithEntry(kZelPropertyExposureCompensation, 254, 8, Bytes(8, 0x41)), 0},
      {"a double of one byte", WithEntry(kZelPropertyExposureCompensation, 13, 1, Bytes(1, 0x41)), 0},
      {"an id that no recipe holds", WithEntry(0x12345678, 13, 8, Bytes(8)), 0},
      {"two hundred recipes inside each other", nested, 0},
  };
  for (const auto& c : cases) {
    auto recipe = MakeZel<CZelRecipe>();
    // Set beforehand, so that a read which clears or overwrites too early shows up, whether the
    // bytes are refused or skipped.
    ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 1.5), 0);
    EXPECT_EQ(ReadFrom(*recipe, c.bytes), c.error) << c.what;
    EXPECT_EQ(recipe->GetOr(prop::ExposureCompensation, 0), 1.5) << c.what;
    EXPECT_FALSE(recipe->HasValue(kZelPropertyCustomLookset)) << c.what;
  }
}

TEST(RecipeFormat, ACutRecipeNeverGivesHalfAValue) {
  auto recipe = MakeZel<CZelRecipe>();
  ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 1.5), 0);
  ASSERT_EQ(recipe->Set(prop::HueRotation, 2.5), 0);
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, SomeObject(kZelPropertyCopyStampHistory).get()),
            0);
  const Bytes whole = Stored(*recipe);
  // A cut may fall behind complete entries, yet none of their values may appear, so values can be
  // taken over only once everything has been read.
  for (size_t length = 0; length < whole.size(); ++length) {
    auto back = MakeZel<CZelRecipe>();
    EXPECT_NE(ReadFrom(*back, Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length))), 0) << length;
    EXPECT_TRUE(back->GetIDsWithValue().empty()) << length;
  }
}

}  // namespace
