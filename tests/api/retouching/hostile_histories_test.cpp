// Stored histories come from anywhere. Whatever they ask for, a develop soon ends with a picture or a code.
#include <functional>

#include "property/retouching/stamp_history.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Runs a table of absurd stored histories through a whole develop. For each retouch kind and case
// the test reverts the one shared photo, lets Store build the records and hand them to the server,
// saves and reopens the photo, and develops it. The table says whether that develop must succeed
// or fail with kZelError_OutOfMemory. Reverting first keeps a case from inheriting the history of
// the one before.
constexpr double kFar = 1 << 24, kNoNumber = std::numeric_limits<double>::quiet_NaN();

struct Case {
  const char* name;
  int32_t records, positions;
  // Called once per position, with a number that goes on counting across records. What it sets on
  // the record is overwritten by the call for the next position, so the cases that spoil the
  // geometry have one position per record.
  std::function<void(CCopyStampInfo&, CCopyStampPositionInfo&, int32_t number)> spoil;
  bool refused = false;
};

const Case kCases[] = {
    {"no brush", 1, 3, [](auto&, auto& p, int) { p.brushSize = 0; }},
    {"a brush of gigabytes", 1, 2, [](auto&, auto& p, int) { p.brushSize = 20000; }, true},
    {"the largest brush", 1, 2, [](auto&, auto& p, int) { p.brushSize = p.strength = UINT32_MAX; }, true},
    {"endless lines", 1, 20,
     [](auto&, auto& p, int n) {
       // Positions jump between 16777216 left and right, so each line is over 33 million long and
       // cannot be walked step by step in reasonable time.
       p.destination = {n % 2 ? kFar : -kFar, 9.0 * n}, p.brushSize = 1;
     }},
    {"all outside", 3, 3,
     [](auto&, auto& p, int n) {
       p.destination = {-5000, -5000.0 * n};
     }},
    {"a new large brush each time", 1, 3000,
     [](auto&, auto& p, int n) {
       // Sizes run from 1000 to 1299, so neighbours never share one; number 300 is the first to
       // repeat a size, 1000.
       p.brushSize = 1000 + n % 300, p.destination = {9, 9.0 + n % 2};
     },
     true},
    {"angles that are none", 4, 1,
     [](auto& r, auto&, int n) {
       // NaN makes every ordered comparison false, so it slips through a check that only asks for
       // too small or too large.
       r.geometry = {{0, UINT32_MAX}, INT32_MIN + n, n % 2 ? kNoNumber : 1e300};
     }},
    {"lenses that are none", 4, 1,
     [](auto& r, auto&, int n) { r.geometry = {{}, 0, 0, n % 2 ? kNoNumber : 1e300, INT32_MAX, -1e300}; }},
    {"a new lens each time", 300, 1, [](auto& r, auto&, int n) { r.geometry.lensValue = n + 1; }, true},
    {"sources everywhere", 3000, 1,
     [](auto&, auto& p, int n) {
       // The 3000 sources form a grid of 60 by 50, from {0, 0} to {472, 294}.
       p.source = {n % 60 * 8.0, n / 60 * 6.0}, p.brushSize = 2;
     }},
    {"masks that lie", 2, 1,
     [](auto&, auto& p, int n) {
       p.mask = {0x7F, 0xFF, 0xFF, 0xFF, 9}, p.isSingleValue = false, p.brushSize = n ? 8191 : 9;
     },
     true},
};

void Store(const RetouchedPhoto& photo, const Case& spoilt, uint32_t kind, uint32_t shape) {
  constexpr tagZelSize kSize{RetouchedPhoto::kWidth, RetouchedPhoto::kHeight};
  const bool parts = kind == CCopyStampInfo::kPartAdjustment;
  const auto group = MakeZel<CZelPartAdjustmentHistoryData>(kSize);
  // For part adjustments this is the same object as group, so the group recipe set further down is
  // stored along with the records.
  const ZelRef<CZelCopyStampHistoryData> history = parts ? group : MakeZel<CZelCopyStampHistoryData>(kSize);
  for (int32_t number = 0; number < spoilt.records * spoilt.positions;) {
    CCopyStampInfo record;
    record.kind = kind, record.brushShape = shape;
    for (int32_t i = 0; i < spoilt.positions; ++i) {
      record.positions.push_back(parts ? CCopyStampPositionInfo::SingleValue({40, 40}, 10, 50, 1)
                                       : CCopyStampPositionInfo::Stamp({300, 200}, {40, 40}, 10, {}, 1));
      spoilt.spoil(record, record.positions.back(), number++);
    }
    history->AddRecord(std::move(record));
  }
  Check(group->groupRecipe().Set(prop::PartAdjustmentBrightness, kNoNumber));
  for (const auto setting :
       {prop::PartAdjustmentContrast, prop::PartAdjustmentHueRotation, prop::PartAdjustmentSaturation})
    Check(group->groupRecipe().Set(setting, 1e300));
  Check(group->groupRecipe().Set(prop::PartAdjustmentMoireReduction, 4000000000u));

  CZelObject& server = *ObjectOf(photo.server);
  Check(server.SetPropertyData(parts ? kZelPropertyPartAdjustmentHistory1 : kZelPropertyCopyStampHistory, 0, 0,
                               history.get()));
  if (!parts) return;
  Check(server.SetPropertyData(kZelPropertyPartAdjustmentHistory6, 0, 0, history.get()));
  Check(
      Set(photo.server, kZelPropertyPartAdjustmentState, std::array<uint32_t, 12>{1, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1}));
}

using HostileHistories = Started;

}  // namespace

TEST_F(HostileHistories, EndWithAPictureOrACode) {
  RetouchedPhoto photo;
  for (const auto& [kind, shape] : {std::pair{CCopyStampInfo::kCopyStamp, 0u},
                                    {CCopyStampInfo::kCopyStamp, 1},
                                    {CCopyStampInfo::kDustRepair0, 2},
                                    {CCopyStampInfo::kPartAdjustment, 0}}) {
    for (const Case& spoilt : kCases) {
      SCOPED_TRACE(testing::Message() << spoilt.name << ", kind " << kind << ", shape " << shape);
      ASSERT_EQ(ZelRevertRecipeToCaptured(photo.server), kZelError_None);
      Store(photo, spoilt, kind, shape);
      photo.SaveAndReopen();
      const ZelError expected = spoilt.refused ? kZelError_OutOfMemory : kZelError_None;
      ZelError whole{};
      photo.Develop({}, nullptr, &whole);
      EXPECT_EQ(whole, expected);
      // A part is tried only where the whole succeeded, reduced from 60 to 25, which is no whole
      // factor.
      if (whole == kZelError_None) photo.Part({20, 20, 60, 60}, {25, 25});
    }
  }
}
