/*
 * Builds sequencers for the development graphs on a fake run and compares their steps, written as
 * short names, with the expected order. Settings, camera model, quality and ratio decide which
 * steps a graph gets, so each case sets these before the sequencer is made. Nothing is developed:
 * the order, the inputs and the total weight are known once the sequencer exists. The image log is
 * a setting of the whole process, and the test that uses it has to put it back.
 */
#include "pipeline/graph_sequencer.h"

#include <gtest/gtest.h>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "property/process_wide.h"
#include "tests/support/fake_run.h"

namespace zel::test {
namespace {

// One row of the table below: what goes into the run, and the steps that must come out. The graph
// is only referred to.
struct GraphCase {
  const Graph& graph;
  std::vector<Setting> settings;
  std::string order;  // ~ and -: the steps of the colours with and without sharpening, at the end of nearly every graph
  std::vector<GraphStep> slow = {};  // take four times longer than their kind says
  uint32_t quality = 0;
  kZelProcessRatio ratio = kZelProcessRatio_Full;
};

// The steps as they will run, their short names joined by spaces, such as "T W I".
std::string OrderOf(CZelGraphSequencer& sequencer) {
  std::string order;
  for (const CZelBaseProc* step : sequencer.RunOrder())
    order += std::string(order.empty() ? "" : " ") + ShortName(CZelGraphSequencer::PlaceOf(*step));
  return order;
}

// What the step at `place` takes, in the order in which it holds its inputs. That need not be the
// order in which they run. A graph without the step gives an empty string.
std::string InputsOf(CZelGraphSequencer& sequencer, GraphStep place) {
  std::string inputs;
  for (const auto& step : sequencer.steps())
    if (CZelGraphSequencer::PlaceOf(*step) == place)
      for (const CZelBaseProc* input : step->inputs())
        inputs += std::string(inputs.empty() ? "" : " ") + ShortName(CZelGraphSequencer::PlaceOf(*input));
  return inputs;
}

TEST(Graphs, RunTheirStepsInOrder) {
  // The type of each literal counts, as its bytes become the setting. Sharpening is there even at
  // 0.0: in the first passes, together with `dual`, it brings in step S.
  const Setting kto{kZelPropertyUsesKTOStep, 1u}, dual{kZelPropertyHasDualPhotodiodeImage, 1u},
      sharpen{kZelPropertyDualPhotodiodeSharpening, 0.0}, frames{kZelPropertyIsMultiFrameRaw, 1u},
      small{kZelPropertyRawSizeCode, 3u}, demosaicOnly{kZelPropertyRunDemosaicOnly, 1u},
      extended{kZelPropertyISOSpeed, 204800u}, model{kZelPropertyModelID, 0x80000424u};
  const auto half = kZelProcessRatio_Half;
  // The two kinds of step that the cases name as slow.
  const auto full = GraphStep::InterpolateFullHQ, brightness = GraphStep::KTO;
  // Read a row against its neighbours. With quality 1, kRAWFullHQ runs L H where it otherwise runs
  // I; `small` swaps K and O; kRAWHalf at the full ratio gains P Y2, which it lacks at half.
  const GraphCase cases[] = {
      {kRAWFullHQ, {}, "T W I V R1 K O U R~"},
      {kRAWFullHQ, {kto}, "T W I V R1 K O U R~", {full}},
      {kRAWFullHQ, {dual, sharpen}, "T W I V S R1 K O U R~"},
      {kRAWFullHQ, {small}, "T W I V R1 O K U R~"},
      {kRAWFullHQ, {}, "T W L H V R1 K O U R~", {}, 1},
      {kRAWFullHQ, {kto}, "T W L H KT V R1 K O U R~", {brightness}, 1},
      {kRAWFullHQ, {frames}, "T W L Y1 P Y2 H V R1 K O U R~", {}, 1},
      {kRAWFullHQ, {demosaicOnly}, "T W I"},
      {kRAWFullExpComposite1st, {}, "T W I V O M"},
      {kRAWFullExpComposite1st, {dual, sharpen}, "T W I V S O M"},
      {kRAWFullDvHQ, {}, "T W V I KT Li Md O Lp R Pa~", {full, brightness}},
      {kRAWFullDvExpComposite1st, {}, "T W V I KT Li O M", {full, brightness}},
      {kRAWFullDvExpComposite1st, {dual, sharpen}, "T W V I KT Li S O M", {full, brightness}},
      {kRAWFullIR, {}, "T W I V R1 O K U R~"},
      {kRAWFullFast1st, {kto}, "T W I", {full}},
      {kRAWFullDvFast1st, {}, "T W V I KT Li", {full, brightness}},
      {kRAWFullFast2nd, {}, "T H V R1 O K U R~"},
      {kRAWFullDvFast2nd, {}, "T H O Md Lp R Pa~"},
      {kRAWFullExpComposite2nd, {dual, sharpen}, "T R1 K U R~"},
      {kRAWFullDvExpComposite2nd, {}, "T Md Lp R Pa~"},

      {kRAWHalf, {}, "T IH H V R1 O K R AG~", {}, 0, half},
      {kRAWHalf, {}, "T IH P Y2 H V R1 K O R AG~"},
      {kRAWHalf, {demosaicOnly}, "T IH"},
      {kRAWHalfExpComposite1st, {}, "T IH H O V M", {}, 0, half},
      {kRAWHalfDv, {}, "T W V IH H KT O Li R RY AG~", {brightness}, 0, half},
      {kRAWHalfDvExpComposite1st, {}, "T W V IH H KT O Li M", {brightness}, 0, half},
      {kRAWHalfFast1st, {}, "T IH", {}, 0, half},
      {kRAWHalfDvFast1st, {}, "T W V IH KT Li", {brightness}, 0, half},
      {kRAWHalfFast2nd, {}, "T H V R1 O K R~"},
      {kRAWHalfDvFast2nd, {}, "T H O R RY~"},
      {kRAWHalfExpComposite2nd, {}, "T R AG~"},
      {kRAWHalfDvExpComposite2nd, {}, "T R RY AG~"},

      {kRAWThumbnail, {}, "T RW V R-"},
      {kRAWThumbnail, {extended}, "T RW P Y2 V R~"},
      {kRAWDvThumbnail, {}, "T RW V R RY-"},
      {kRAWThumbnailHistogram, {}, "T RW V R Pf"},
      {kRAWDvThumbnailHistogram, {}, "T RW V R RY Pf"},
      {kRAWThumbnailExpComposite1st, {}, "T RW V M"},
      {kRAWThumbnailFast1st, {extended}, "T RW P Y2"},
      {kRAWThumbnailFast2nd, {}, "T V R-"},
      {kRAWDvThumbnailFast2nd, {}, "T V R RY-"},
      {kRAWThumbnailExpComposite2nd, {extended}, "T R-"},
      {kRAWDvThumbnailExpComposite2nd, {}, "T R RY-"},

      {kSmallRAW, {}, "T SY SA SN O V U R~"},
      {kSmallRAW, {demosaicOnly}, "T SY SA SN"},
      {kSmallRAWExpComposite1st, {}, "T SY SA SN O V M"},
      {kSmallRAWFast1st, {}, "T SY SA SN"},
      {kSmallRAWFast2nd, {}, "T V O U R~"},
      {kSmallRAWExpComposite2nd, {}, "T U R~"},
  };
  // A copy, because the mark at the end of the order is written out in place.
  for (GraphCase c : cases) {
    const char end = c.order.back();
    // The text starts with a space, so the mark stands right behind the last step: "R~" becomes "R
    // Pf Rg A8 Ac Sh Cm". The other mark gives the same without Sh.
    if (end == '~') c.order.replace(c.order.size() - 1, 1, " Pf Rg A8 Ac Sh Cm");
    if (end == '-') c.order.replace(c.order.size() - 1, 1, " Pf Rg A8 Ac Cm");
    FakeRun run{model};
    for (const Setting& setting : c.settings) run->settings[setting.id] = setting.bytes;
    run.values().developQuality = c.quality;
    run.values().ratio = c.ratio;
    const auto sequencer = MakeZel<CZelGraphSequencer>(run, nullptr, c.graph);
    EXPECT_EQ(OrderOf(*sequencer), c.order) << c.graph.name;
    uint32_t total = 0;
    for (const CZelBaseProc* step : sequencer->RunOrder())
      total += StepWeight(step->kind()) * (std::ranges::count(c.slow, CZelGraphSequencer::PlaceOf(*step)) ? 4 : 1);
    // Checked before Run: the weights must be reported when the sequencer is made, or the first
    // percentages would have no total.
    EXPECT_EQ(run->reports.totalWeight(), total) << c.graph.name << ": " << c.order;
    EXPECT_EQ(sequencer->Run(), kZelError_NoInputImage) << c.graph.name;  // there is nothing to develop
  }
}

TEST(Graphs, AtHalfSizeFilterNoiseFromAStrengthThatGrowsWithTheCamera) {
  // The first model at or after `index` that is, or is not, a system camera. There is no end to
  // the search, so the table must hold such a model.
  const auto firstFrom = [](uint32_t index, bool system) {
    while (ZelIsSystemCameraModel(GetModelIdFromIndex(index)) != system) ++index;
    return GetModelIdFromIndex(index);
  };
  const auto orderOf = [](uint32_t model, const Setting& setting) {
    FakeRun run{{kZelPropertyModelID, model}, setting};
    run.values().ratio = kZelProcessRatio_Half;
    return OrderOf(*MakeZel<CZelGraphSequencer>(run, nullptr, kRAWHalfFast1st));
  };
  // The filter starts above the threshold, not at it. From index 14 on, 3.0 still gives "T IH" and
  // 4.0 adds P Y2; from 63 on a system camera needs more than 10, while other cameras stay at 3.
  for (const auto& [model, threshold] : {std::pair{firstFrom(14, true), 3.0},
                                         {firstFrom(50, true), 5.0},
                                         {firstFrom(63, true), 10.0},
                                         {firstFrom(63, false), 3.0}})
    for (const ZelPropertyID id : {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction}) {
      EXPECT_EQ(orderOf(model, {id, threshold}), "T IH") << GetModelIndex(model);
      EXPECT_EQ(orderOf(model, {id, threshold + 1}), "T IH P Y2") << GetModelIndex(model);
    }
  // The same setting on two neighbours in the table: only from index 79 does it bring in KT, and W
  // along with it.
  EXPECT_EQ(orderOf(GetModelIdFromIndex(78), {kZelPropertyUsesKTOStep, 1u}), "T IH");
  EXPECT_EQ(orderOf(GetModelIdFromIndex(79), {kZelPropertyUsesKTOStep, 1u}), "T W KT IH");
}

// G takes the place of the corrections: of R1 K in the first graph, compared with the table above,
// and of Md in the second.
TEST(Graphs, WithTheImageLogTheRecipeGoesWithoutItsCorrections) {
  GetProcessWide().imageLogFolder514.Set(MakeZel<CZelPath>(u"light.raw"));
  const FakeRun run;
  const auto startOf = [&](const Graph& graph) {
    const std::string order = OrderOf(*MakeZel<CZelGraphSequencer>(run, nullptr, graph));
    // Cuts off the steps of the colours, which are not the point here.
    return order.substr(0, order.find(" Pf"));
  };
  EXPECT_EQ(startOf(kRAWFullHQ), "T W I V G O U R");
  EXPECT_EQ(startOf(kRAWFullDvHQ), "T W V I KT Li G O Lp R Pa");
  // Else later tests in this process would get the graphs of the image log as well.
  GetProcessWide().imageLogFolder514.Set(nullptr);
}

// What a step takes from which input follows from their order.
TEST(Graphs, OrderTheInputsOfTheirSteps) {
  // A graph, one of its steps, and the short names of what that step takes.
  struct Case {
    const Graph& graph;
    GraphStep step;
    const char* inputs;
  };
  // The position of an input tells the step what it is. RawRecipe in kRAWFullHQ takes U before O
  // although O runs first, and PostApc takes "Lp R" in one graph but "R Lp" in another, so a
  // sorted comparison would hide a mix-up.
  const Case cases[] = {
      {kRAWFullHQ, GraphStep::TkrCorrection, "V R1"}, {kRAWFullHQ, GraphStep::UnSharpMask, "V K O"},
      {kRAWFullHQ, GraphStep::RawRecipe, "V K U O"},  {kRAWFullExpComposite1st, GraphStep::OhyearMix, "O V"},
      {kRAWFullDvHQ, GraphStep::Lipton, "Li O"},      {kRAWFullDvHQ, GraphStep::RawRecipe, "Md O"},
      {kRAWFullDvHQ, GraphStep::PostApc, "Lp R"},     {kRAWFullDvFast2nd, GraphStep::PostApc, "R Lp"},
      {kRAWHalf, GraphStep::RawRecipe, "V K O"},      {kRAWHalfDvExpComposite1st, GraphStep::OhyearMix, "O Li"},
      {kSmallRAW, GraphStep::RawRecipe, "V U O"},     {kSmallRAWExpComposite2nd, GraphStep::RawRecipe, "T U"},
  };
  for (const Case& c : cases) {
    const FakeRun run;
    const auto sequencer = MakeZel<CZelGraphSequencer>(run, nullptr, c.graph);
    EXPECT_EQ(InputsOf(*sequencer, c.step), c.inputs) << c.graph.name;
  }
}

}  // namespace
}  // namespace zel::test
