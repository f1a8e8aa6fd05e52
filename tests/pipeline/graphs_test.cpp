#include "pipeline/graph_sequencer.h"

#include <gtest/gtest.h>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "tests/support/fake_run.h"

namespace zel::test {
namespace {

struct GraphCase {
  const Graph& graph;
  std::vector<Setting> settings;
  std::string order;  // ~ and -: the steps of the colours with and without sharpening, at the end of nearly every graph
  uint32_t total;     // of the weights that progress counts with, without those
  uint32_t quality = 0;
  kZelProcessRatio ratio = kZelProcessRatio_Full;
};

std::string OrderOf(CZelGraphSequencer& sequencer) {
  std::string order;
  for (const CZelBaseProc* step : sequencer.RunOrder())
    order += std::string(order.empty() ? "" : " ") + ShortName(CZelGraphSequencer::PlaceOf(*step));
  return order;
}

std::string InputsOf(CZelGraphSequencer& sequencer, GraphStep place) {
  std::string inputs;
  for (const auto& step : sequencer.steps())
    if (CZelGraphSequencer::PlaceOf(*step) == place)
      for (const CZelBaseProc* input : step->inputs())
        inputs += std::string(inputs.empty() ? "" : " ") + ShortName(CZelGraphSequencer::PlaceOf(*input));
  return inputs;
}

TEST(Graphs, RunTheirStepsInOrder) {
  const Setting kto{kZelPropertyUsesKTOStep, 1u}, dual{kZelPropertyHasDualPhotodiodeImage, 1u},
      sharpen{kZelPropertyDualPhotodiodeSharpening, 0.0}, frames{kZelPropertyIsMultiFrameRaw, 1u},
      small{kZelPropertyRawSizeCode, 3u}, demosaicOnly{kZelPropertyRunDemosaicOnly, 1u},
      extended{kZelPropertyISOSpeed, 204800u}, model{kZelPropertyModelID, 0x80000424u};
  const auto half = kZelProcessRatio_Half;
  const GraphCase cases[] = {
      {kRAWFullHQ, {}, "T W I V R1 K O U R~", 134},
      {kRAWFullHQ, {kto}, "T W I V R1 K O U R~", 434},
      {kRAWFullHQ, {dual, sharpen}, "T W I V S R1 K O U R~", 136},
      {kRAWFullHQ, {small}, "T W I V R1 O K U R~", 134},
      {kRAWFullHQ, {}, "T W L H V R1 K O U R~", 44, 1},
      {kRAWFullHQ, {kto}, "T W L H KT V R1 K O U R~", 48, 1},
      {kRAWFullHQ, {frames}, "T W L Y1 P Y2 H V R1 K O U R~", 51, 1},
      {kRAWFullHQ, {demosaicOnly}, "T W I", 103},
      {kRAWFullExpComposite1st, {}, "T W I V O M", 113},
      {kRAWFullExpComposite1st, {dual, sharpen}, "T W I V S O M", 115},
      {kRAWFullDvHQ, {}, "T W V I KT Li Md O Lp R Pa~", 468},
      {kRAWFullDvExpComposite1st, {}, "T W V I KT Li O M", 422},
      {kRAWFullDvExpComposite1st, {dual, sharpen}, "T W V I KT Li S O M", 424},
      {kRAWFullIR, {}, "T W I V R1 O K U R~", 134},
      {kRAWFullFast1st, {kto}, "T W I", 403},
      {kRAWFullDvFast1st, {}, "T W V I KT Li", 414},
      {kRAWFullFast2nd, {}, "T H V R1 O K U R~", 34},
      {kRAWFullDvFast2nd, {}, "T H O Md Lp R Pa~", 57},
      {kRAWFullExpComposite2nd, {dual, sharpen}, "T R1 K U R~", 26},
      {kRAWFullDvExpComposite2nd, {}, "T Md Lp R Pa~", 51},

      {kRAWHalf, {}, "T IH H V R1 O K R AG~", 38, 0, half},
      {kRAWHalf, {}, "T IH P Y2 H V R1 K O R AG~", 44},
      {kRAWHalf, {demosaicOnly}, "T IH", 5},
      {kRAWHalfExpComposite1st, {}, "T IH H O V M", 17, 0, half},
      {kRAWHalfDv, {}, "T W V IH H KT O Li R RY AG~", 38, 0, half},
      {kRAWHalfDvExpComposite1st, {}, "T W V IH H KT O Li M", 28, 0, half},
      {kRAWHalfFast1st, {}, "T IH", 5, 0, half},
      {kRAWHalfDvFast1st, {}, "T W V IH KT Li", 18, 0, half},
      {kRAWHalfFast2nd, {}, "T H V R1 O K R~", 30},
      {kRAWHalfDvFast2nd, {}, "T H O R RY~", 17},
      {kRAWHalfExpComposite2nd, {}, "T R AG~", 13},
      {kRAWHalfDvExpComposite2nd, {}, "T R RY AG~", 15},

      {kRAWThumbnail, {}, "T RW V R-", 13},
      {kRAWThumbnail, {extended}, "T RW P Y2 V R~", 19},
      {kRAWDvThumbnail, {}, "T RW V R RY-", 15},
      {kRAWThumbnailHistogram, {}, "T RW V R Pf", 17},
      {kRAWDvThumbnailHistogram, {}, "T RW V R RY Pf", 19},
      {kRAWThumbnailExpComposite1st, {}, "T RW V M", 9},
      {kRAWThumbnailFast1st, {extended}, "T RW P Y2", 9},
      {kRAWThumbnailFast2nd, {}, "T V R-", 11},
      {kRAWDvThumbnailFast2nd, {}, "T V R RY-", 13},
      {kRAWThumbnailExpComposite2nd, {extended}, "T R-", 9},
      {kRAWDvThumbnailExpComposite2nd, {}, "T R RY-", 11},

      {kSmallRAW, {}, "T SY SA SN O V U R~", 25},
      {kSmallRAW, {demosaicOnly}, "T SY SA SN", 7},
      {kSmallRAWExpComposite1st, {}, "T SY SA SN O V M", 17},
      {kSmallRAWFast1st, {}, "T SY SA SN", 7},
      {kSmallRAWFast2nd, {}, "T V O U R~", 19},
      {kSmallRAWExpComposite2nd, {}, "T U R~", 13},
  };
  for (GraphCase c : cases) {
    const char end = c.order.back();
    if (end == '~') c.order.replace(c.order.size() - 1, 1, " Pf Rg A8 Ac Sh Cm"), c.total += 24;
    if (end == '-') c.order.replace(c.order.size() - 1, 1, " Pf Rg A8 Ac Cm"), c.total += 22;
    FakeRun run{model};
    for (const Setting& setting : c.settings) run->settings[setting.id] = setting.bytes;
    run.values().developQuality = c.quality;
    run.values().ratio = c.ratio;
    const auto sequencer = MakeZel<CZelGraphSequencer>(run, nullptr, c.graph);
    EXPECT_EQ(OrderOf(*sequencer), c.order) << c.graph.name;
    EXPECT_EQ(run->reports.totalWeight(), c.total) << c.graph.name << ": " << c.order;
    EXPECT_EQ(sequencer->Run(), kZelError_NoInputImage) << c.graph.name;  // there is nothing to develop
  }
}

TEST(Graphs, AtHalfSizeFilterNoiseFromAStrengthThatGrowsWithTheCamera) {
  const auto firstFrom = [](uint32_t index, bool system) {
    while (ZelIsSystemCameraModel(GetModelIdFromIndex(index)) != system) ++index;
    return GetModelIdFromIndex(index);
  };
  const auto orderOf = [](uint32_t model, const Setting& setting) {
    FakeRun run{{kZelPropertyModelID, model}, setting};
    run.values().ratio = kZelProcessRatio_Half;
    return OrderOf(*MakeZel<CZelGraphSequencer>(run, nullptr, kRAWHalfFast1st));
  };
  for (const auto& [model, threshold] : {std::pair{firstFrom(14, true), 3.0},
                                         {firstFrom(50, true), 5.0},
                                         {firstFrom(63, true), 10.0},
                                         {firstFrom(63, false), 3.0}})
    for (const ZelPropertyID id : {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction}) {
      EXPECT_EQ(orderOf(model, {id, threshold}), "T IH") << GetModelIndex(model);
      EXPECT_EQ(orderOf(model, {id, threshold + 1}), "T IH P Y2") << GetModelIndex(model);
    }
  EXPECT_EQ(orderOf(GetModelIdFromIndex(78), {kZelPropertyUsesKTOStep, 1u}), "T IH");
  EXPECT_EQ(orderOf(GetModelIdFromIndex(79), {kZelPropertyUsesKTOStep, 1u}), "T W KT IH");
}

// What a step takes from which input follows from their order.
TEST(Graphs, OrderTheInputsOfTheirSteps) {
  struct Case {
    const Graph& graph;
    GraphStep step;
    const char* inputs;
  };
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
