/*
 * Checks reference counting, the range of object type codes and the property table, with Counted
 * reporting through an outside counter how many objects are alive.
 */
#include "core/object.h"

#include <gtest/gtest.h>

#include "core/property_types.h"

using zel::ZelRef;

namespace {
struct Counted : CZelObject {
  // The counter is held by reference and changed in the destructor, so it must outlive every
  // object that uses it.
  explicit Counted(int& alive, ZelObjectType type = kZelObjectType_Object) : CZelObject(type), alive(alive) { ++alive; }
  ~Counted() override { --alive; }
  int& alive;
};
}  // namespace

TEST(Object, LivesUntilTheLastReferenceGoes) {
  int alive = 0;
  {
    auto first = zel::MakeZel<Counted>(alive);
    const ZelRef<CZelObject> second = first;
    // Two references exist already, so Retain answers 3; Release returns to 2 and clearing first
    // leaves one.
    EXPECT_EQ(first->Retain(), 3u);
    EXPECT_EQ(first->Release(), 2u);
    first = nullptr;
    EXPECT_EQ(alive, 1);
  }
  EXPECT_EQ(alive, 0);
}

TEST(Object, OnlyListedTypeCodesAreObjects) {
  for (const auto& [type, good] : {std::pair{0xEFFFu, false}, {0xF000u, true}, {0xF51Cu, true}, {0xF51Du, false}})
    EXPECT_EQ(zel::IsObjectType(type), good) << type;
}

TEST(PropertyTypes, TableKnowsTypesAndSizes) {
  EXPECT_EQ(zel::prop::ModelID.id, 0x10001u);
  EXPECT_EQ(zel::FindPropertyType(kZelPropertyLensParameterTable)->bytes, 200720u);
  EXPECT_EQ(zel::FindPropertyType(0x12345), nullptr);
}
