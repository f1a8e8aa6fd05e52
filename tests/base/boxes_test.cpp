/*
 * Walks small made-up files whose size fields may be wrong, and checks which boxes ForEachBox
 * reports and that none of them ends beyond the file.
 */
#include "base/boxes.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {
std::vector<uint32_t> TypesOf(const ByteWriter& bytes) {
  MemorySource source{ByteView(bytes.bytes())};
  std::vector<uint32_t> types;
  ForEachBox(source, 0, source.length(), [&](const Box& box) {
    EXPECT_LE(box.payload, box.end);
    EXPECT_LE(box.end, source.length());
    types.push_back(box.type);
    return true;
  });
  return types;
}
}  // namespace

TEST(Boxes, WalkEndsWhateverTheSizesSay) {
  constexpr uint32_t a = BoxType("aaaa"), b = BoxType("bbbb");
  // The writer comes in by value, so each case extends its own copy of start.
  const auto box = [](ByteWriter out, uint32_t size, uint32_t type, size_t payload) {
    return std::move(out.Put(size).Put(type).PutZeros(payload));
  };
  const ByteWriter start(ByteOrder::Big);
  EXPECT_EQ(TypesOf(box(box(start, 12, a, 4), 8, b, 0)), (std::vector{a, b}));
  EXPECT_EQ(TypesOf(box(box(start, 0, a, 4), 8, b, 0)), (std::vector{a}));           // reaches to the end
  EXPECT_EQ(TypesOf(box(box(start, 0xFFFFFFFF, a, 4), 8, b, 0)), (std::vector{a}));  // larger than the file
  EXPECT_EQ(TypesOf(box(box(start, 4, a, 0), 8, b, 0)), (std::vector{a, b}));        // smaller than its own head
  ByteWriter wide(ByteOrder::Big);
  // A size of 1 announces a 64-bit size behind the type. Here that is 2^64 - 4: adding just the 16
  // byte head would wrap round to 12, yet the walk has to end after this one box.
  wide.Put<uint32_t>(1).Put(a).Put<uint64_t>(UINT64_MAX - 3).PutZeros(32);
  EXPECT_EQ(TypesOf(wide), (std::vector{a}));
}
