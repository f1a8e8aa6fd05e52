// Which curve corrects the photos of compact cameras that another engine develops; tests/api shows the others.
#include "run/geometry/lens_map.h"

#include <gtest/gtest.h>

#include "lens/compact_lens_records.h"
#include "tests/support/fake_run.h"

using namespace zel;
using namespace zel::test;

TEST(LensMap, LegacyCamerasUseTheCurvesThatTheyBring) {
  constexpr uint32_t kWithOwnCurves = 0x3340000, kPlain = 0x3330000;
  constexpr double kAlways = 0.99, kWhole = 0.95, kOneCurve = 0.9, kNone = 0;
  // The three curves are flat and differ in height, so the scale read from the map tells which one
  // was chosen: 90 reads as 0.9, 95 as 0.95 and 99 as 0.99.
  const ZelDistortionCurveData curve{2, 100, 1, {{0, 90}, {400, 90}}};
  ZelCompactLensEntry entry{};
  entry.version = ZelCompactLensEntry::kShortWords;
  // The entry lists its positions first and then its values, unlike the single curve above, which
  // holds pairs of both.
  entry.always = {2, 0, 100, 1, {{0, 400}, {99, 99}}};
  entry.whole = {2, 0, 100, 1, {{0, 400}, {95, 95}}};

  struct Case {
    uint32_t model;
    bool hasEntry, hasCurve;
    double amount, scale;
  };
  // Where both sources are present the entry wins, with `always` for an amount of 0 and `whole`
  // for 100. A kPlain model gets nothing from an entry alone, while kWithOwnCurves needs no single
  // curve beside it.
  for (const Case& c : {Case{kWithOwnCurves, true, false, 0, kAlways},
                        {kWithOwnCurves, true, true, 100, kWhole},
                        {kWithOwnCurves, false, true, 100, kOneCurve},
                        {kWithOwnCurves, false, false, 0, kNone},
                        {kPlain, false, true, 0, kOneCurve},
                        {kPlain, false, true, 100, kNone},  // asks for the lens data, and there are none
                        {kPlain, true, false, 0, kNone},
                        {kPlain, true, true, 0, kAlways},
                        {kPlain, true, true, 100, kWhole}}) {
    FakeRun run{{kZelPropertyFileKind, kZelFileKind_OR2},
                {kZelPropertyModelID, c.model},
                {kZelPropertyIsLegacyEngineModel, 1u}};
    if (c.hasEntry) run->SetIfHeld(prop::CompactLensEntry, entry);
    if (c.hasCurve) run->SetIfHeld(prop::CompactDistortionCurve, curve);
    // An amount of 0 is not stored at all, so those cases also cover a run without the setting.
    if (c.amount != 0) run->SetIfHeld(prop::DistortionCorrection, c.amount);
    const LensMap map = LensMap::Of(*run.server());
    // An empty map has nothing to look up and counts as 0, a scale that none of the curves gives.
    // Position 200 lies midway between the end points 0 and 400.
    EXPECT_NEAR(map.scales.empty() ? kNone : map.scales.lookup().At(200), c.scale, 1e-6)
        << std::hex << c.model << ", " << c.hasEntry << c.hasCurve << ", " << c.amount;
  }
}
