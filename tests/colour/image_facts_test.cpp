// What an image's settings say about its preset and about where its RAW channels clip.
#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "colour/whole_settings.h"

using namespace zel;

namespace {

// An object that answers property requests from a map and reports NotSupported for the rest, so a
// case lists just the settings it needs. The size asked for must not exceed the four bytes of a
// stored value.
class Settings : public CZelObject {
 public:
  explicit Settings(std::map<ZelPropertyID, uint32_t> given)
      : CZelObject(kZelObjectType_PropertyContainer), values(std::move(given)) {}
  ZelError GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) override {
    const auto found = values.find(id);
    if (found == values.end()) return kZelError_NotSupported;
    std::memcpy(data, &found->second, size);
    return kZelError_None;
  }
  std::map<ZelPropertyID, uint32_t> values;
};

TEST(LooksetId, FollowsEveryKindOfReference) {
  struct Case {
    std::map<ZelPropertyID, uint32_t> settings;
    ZelError result;
    uint32_t id;
    int32_t base;
  };
  const ZelPropertyID system = 0x40020301;
  // 130 stands for itself, while 240, 34 and 255 refer to other properties. For 240 the base comes
  // from the system property, and the id from 0x1FF542 or 0x1FF50F. For 34 a 0x1FF52A of 66 leads
  // on to 0x1FF52B, while 70 is already the answer. The last two cases lack a property that is
  // needed.
  for (const Case& c : {
           Case{{{0x20301, 130}, {0x1FF541, 0}}, kZelError_None, 130, 130},
           {{{0x20301, 240}, {0x1FF541, 0}, {system, 135}, {0x1FF50F, 131}}, kZelError_None, 131, 135},
           {{{0x20301, 240}, {0x1FF541, 66}, {system, 135}, {0x1FF542, 132}}, kZelError_None, 132, 135},
           {{{0x20301, 240}, {0x1FF541, 66}, {system, 135}, {0x1FF50F, 133}}, kZelError_None, 133, 135},
           {{{0x20301, 34}, {0x1FF541, 0}, {0x1FF52A, 66}, {0x1FF52B, 12}}, kZelError_None, 12, 12},
           {{{0x20301, 34}, {0x1FF541, 0}, {0x1FF52A, 70}}, kZelError_None, 70, 70},
           {{{0x20301, 255}, {0x1FF541, 0}, {0x1FF52C, 129}}, kZelError_None, 129, 129},
           {{{0x20301, 255}, {0x1FF541, 0}}, kZelError_NotSupported, 7, -1},
           {{{0x20301, 130}}, kZelError_NotSupported, 7, 130},
       }) {
    const auto settings = MakeZel<Settings>(c.settings);
    // The failing cases expect this 7 back, so an error must leave the caller's id alone.
    uint32_t id = 7;
    EXPECT_EQ(ZelResolveLooksetId(settings.get(), &id), c.result) << c.settings.at(0x20301);
    EXPECT_EQ(id, c.id);
    // The base is looked up separately: it is still 130 where 0x1FF541 is missing and the id
    // fails, and -1 if the reference leads nowhere.
    EXPECT_EQ(ZelResolveBaseLooksetId(settings.get()), c.base);
  }
  EXPECT_EQ(ZelResolveLooksetId(nullptr, nullptr), kZelError_NullPointer);
}

TEST(WholeSettings, OldValuesLoseTheirFractions) {
  const auto recipe = MakeZel<CZelPropertyContainer>();
  recipe->AddProperties(
      std::vector<ZelPropertyID>{kZelPropertyShadow, kZelPropertyHighlight, kZelPropertyPresetBlockFine});
  ASSERT_EQ(recipe->Set(prop::Shadow, -2.7), kZelError_None);
  double record[17];
  std::fill(std::begin(record), std::end(record), 1.5);
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyPresetBlockFine, 0, sizeof record, record), kZelError_None);
  for (ZelPropertyID id : {kZelPropertyShadow, kZelPropertyHighlight}) TruncatePropertyDouble(id, *recipe);
  TruncateAdjustmentRecords(*recipe);
  // Fractions are cut towards zero: -2.7 becomes -2, where rounding down would give -3.
  EXPECT_EQ(recipe->GetOr(prop::Shadow, 0), -2);
  // Highlight was added without a value, and truncating must not give it one.
  EXPECT_FALSE(recipe->HasValue(kZelPropertyHighlight));
  ASSERT_EQ(recipe->GetPropertyData(kZelPropertyPresetBlockFine, 0, sizeof record, record), kZelError_None);
  // Only entries 2 to 10 of the record lose their fraction; those on both sides keep 1.5.
  for (int i = 0; i < 17; ++i) EXPECT_EQ(record[i], i >= 2 && i < 11 ? 1 : 1.5) << i;
}

TEST(RawClipLevels, ComeFromTheWhiteLevel) {
  const uint32_t camera = GetModelIdFromIndex(95);
  struct Case {
    std::map<ZelPropertyID, uint32_t> settings;
    int64_t red, green, blue;
  };
  const uint32_t coefficients[4] = {2, 9, 9, 7};
  // The white level is scaled from 4095 to 16383 and rounded down: 2047 gives 8189, and 16000 is
  // held at 16383. In the fourth case the 1000 of 0x1FF51F takes the place of 2047 and gives 4000.
  // In the last one red alone goes beyond, to twice 16383.
  for (const Case& c : {
           Case{{}, 16383, 16383, 16383},
           {{{0x1FF51B, 16000}}, 16383, 16383, 16383},
           {{{0x1FF51B, 2047}}, 8189, 8189, 8189},
           {{{0x1FF51B, 2047}, {0x1E0001, 1}, {0x1FF51F, 1000}}, 4000, 4000, 4000},
           {{{0x1FF51B, 20475}, {0x1FF52D, 0}}, 32766, 16383, 16383},
       }) {
    auto with = c.settings;
    // The camera is added to a copy, since the elements of the list are const.
    with[0x10001] = camera;
    const auto settings = MakeZel<Settings>(with);
    int64_t r = 0, g = 0, b = 0;
    ASSERT_EQ(ZelGetRawClipLevels(&r, &g, &b, settings.get(), coefficients), 1u);
    EXPECT_EQ(r, c.red);
    EXPECT_EQ(g, c.green);
    EXPECT_EQ(b, c.blue);
    // A missing output pointer is refused with 0, even though the settings are the ones that just
    // worked.
    EXPECT_EQ(ZelGetRawClipLevels(nullptr, &g, &b, settings.get(), coefficients), 0u);
  }
}

}  // namespace
