/*
 * Checks what the lens resource functions answer without a store and with one installed. Shelf is
 * a store in memory, whose map is keyed by kind, lens id and both focal lengths.
 * InstallLensResources takes it over, and the questions that follow are answered from it. The
 * installed store outlives a single test, so the second test takes it out again at its end.
 */
#include "platform/lensresources/lens_resources.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <tuple>
#include <vector>

namespace {

class Shelf : public zel::LensResources {
 public:
  using Key = std::tuple<uint32_t, uint32_t, uint32_t, uint32_t>;
  std::map<Key, std::vector<uint8_t>> items;

  bool GetSize(Kind kind, const Lens& lens, uint32_t* size) override {
    const auto found = items.find({kind, lens.id, lens.focalMin, lens.focalMax});
    if (found != items.end()) *size = static_cast<uint32_t>(found->second.size());
    return found != items.end();
  }
  bool Get(Kind kind, const Lens& lens, uint32_t size, void* data) override {
    const auto found = items.find({kind, lens.id, lens.focalMin, lens.focalMax});
    if (found == items.end() || found->second.size() != size) return false;
    std::memcpy(data, found->second.data(), size);
    return true;
  }
  bool Reload() override { return true; }
};

TEST(LensResources, WithoutAStoreEveryQuestionSaysSo) {
  uint32_t value = 5;
  zel::ZelRef<CZelData> data;
  EXPECT_FALSE(ZelIsLensResourceOpen());
  EXPECT_EQ(ZelRefreshLensResource(), kZelError_ModuleMissing);
  EXPECT_EQ(ZelLensResourceGetLensFileId(1, 50, 50, &value), kZelError_ModuleMissing);
  EXPECT_EQ(ZelLensResourceFetchLensTable(&data), kZelError_ModuleMissing);
  EXPECT_EQ(value, 5u);
}

TEST(LensResources, AStoreIsAskedWithBothFocalLengths) {
  auto shelf = std::make_unique<Shelf>();
  // The low byte comes first: 3 + 1 * 256 is the 259 expected below. The item lies under 50 and 50
  // but is asked for with 0 and 50, so the other focal length has to stand in for a zero.
  shelf->items[{0x2001, 7, 50, 50}] = {3, 1, 0, 0};
  shelf->items[{0x2005, 7, 24, 70}] = {0, 0, 0, 6};
  shelf->items[{0x2003, 7, 24, 24}] = {};
  shelf->items[{0x2002, 0, 0, 0}] = {'1', '0'};
  zel::InstallLensResources(std::move(shelf));
  uint32_t value = 0;
  zel::ZelRef<CZelData> data;
  EXPECT_EQ(ZelLensResourceGetLensFileId(7, 0, 50, &value), kZelError_None);
  EXPECT_EQ(value, 259u);
  EXPECT_EQ(ZelLensResourceGetExtenderFactor(7, 24, 70, &value), kZelError_None);
  EXPECT_EQ(value, 14u);  // both flags are set
  // An item without bytes counts as found: no error, but a null reference.
  EXPECT_EQ(ZelLensResourceFetchLensData(7, 24, 0, &data), kZelError_None);
  EXPECT_FALSE(data);
  EXPECT_EQ(ZelLensResourceFetchLensTable(&data), kZelError_None);
  EXPECT_EQ(data->size(), 2u);
  EXPECT_EQ(ZelLensResourceGetRemappedLensId(7, 24, 70, &value), kZelError_NotSupported);
  EXPECT_EQ(ZelLensResourceGetRemappedLensId(7, 24, 70, nullptr), kZelError_NullPointer);
  zel::InstallLensResources(nullptr);
}

}  // namespace
