/*
 * Reads what a run wants into a set of traits, lets the graph's function record links for them,
 * and turns these links into steps of the sequencer. A step is made when a link first leads to it,
 * so the order of the links decides both the order in which steps are added and the order of a
 * step's inputs. The source picture enters at Through, which has to exist before the first link is
 * followed.
 */
#include "pipeline/graph_sequencer.h"

#include <algorithm>
#include <array>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "property/preset_records.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/request_settings.h"

using namespace zel;

namespace {

// At half size noise shows only above an amount that depends on the camera.
bool ZelIsHalfSizeNoiseFilterNeeded(uint32_t model, double luminance, double chrominance) {
  const double most = std::max(luminance, chrominance);
  const uint32_t index = GetModelIndex(model);
  if (!(most > 3)) return false;
  // The limit of 5 is left for system cameras with an index from 50 to 62. There an amount of 4
  // does not filter, while at index 40 it does. A system camera at index 70, or another camera at
  // 95, needs more than 10.
  if ((!ZelIsSystemCameraModel(model) && index < 92) || index < 50) return true;
  return most > (index < 63 ? 5 : 10);
}

class TraitsOfRun : public Traits {
 public:
  explicit TraitsOfRun(CZelPropertyServer& run) : run_(run), model_(run.GetOr(prop::ModelID, 0)) {
    const RunValues& values = run.values;
    Set(Trait::FastDemosaic, values.developQuality == kFastQuality);
    Set(Trait::MultiFrame, run.GetOr(prop::IsMultiFrameRaw, 0) == 1);
    Set(Trait::FullRawSize, run.GetOr(prop::RawSizeCode, 1) == 1);
    Set(Trait::DualPhotodiodes, ZelUsesSecondPhotodiodes(run));
    const auto log = ZelGetImageLogFolder514();
    Set(Trait::ImageLog, log && !log->IsEmpty());
    Set(Trait::HalfSizeNoise, values.imageSource == kZelImageSrc_Thumbnail ||
                                  values.imageSource == kZelImageSrc_DCFThumbnail ||
                                  values.ratio == kZelProcessRatio_Full ||
                                  ZelIsHalfSizeNoiseFilterNeeded(model_, run.GetOr(prop::LuminanceNoiseReduction, 0),
                                                                 run.GetOr(prop::ChrominanceNoiseReduction, 0)));
    Set(Trait::NeedsKTO, ZelIsModelIndexAtLeast79(model_, run.GetOr(prop::UsesKTOStep, 0)));
    Set(Trait::ExtendedISO, ZelIsExtendedISO(run.GetOr(prop::ISOSpeed, 0)));
    SetWhiteLevel();
    Set(Trait::NewestCamera, ZelIsGen100GroupModel(model_));
  }

 private:
  // Whether the white level is another one than as shot.
  void SetWhiteLevel() {
    CZelPropertyContainer* asShot = run_.layers().atCapture;
    if (!asShot) return;
    const auto used = run_.TryGet(prop::LevelRecord), shot = asShot->TryGet(prop::LevelRecord);
    const auto linear = run_.TryGet(prop::LinearTone);
    // Without all three values both traits stay off, which means unknown and not unchanged.
    if (!used || !shot || !linear) return;
    Set(Trait::WhiteLevelKnown, true);
    // A linear tone counts as moved even where the two white levels are equal.
    Set(Trait::WhiteLevelMoved, *linear == 1 || used->levels.white != shot->levels.white);
  }

  CZelPropertyServer& run_;
  const uint32_t model_;
};

}  // namespace

CZelGraphSequencer::CZelGraphSequencer(ZelRef<CZelPropertyServer> server, CZelImage* source, const Graph& graph)
    : CZelProcSequencer(std::move(server)) {
  if (!valid()) return;
  CZelPropertyServer& run = *this->server();
  TraitsOfRun traits(run);
  auto wire = graph.wire;
  const auto asks = [&run](Property<uint32_t> property, uint32_t value) { return run.GetOr(property, 0) == value; };
  if (graph.wireDemosaicOnly &&
      (asks(prop::RunDemosaicOnly, 1) || (graph.endsForCloud && asks(prop::RunCloudImageMode, kZelCloudImage)))) {
    wire = graph.wireDemosaicOnly;
    // The graphs that end here link no Pony step, and make() passes this trait to the steps as
    // reducesNoise. It has to be off before Wiring copies the traits and before the first step is
    // made.
    traits.Set(Trait::HalfSizeNoise, false);
  }
  const uint32_t slower = asks(prop::UsesKTOStep, 0) ? 1 : 4;
  const CZelProcScaleMul demosaicScale(graph.demosaicScale == 0 ? slower : graph.demosaicScale);

  std::array<CZelBaseProc*, kGraphStepCount> made{};
  const auto at = [&made](GraphStep step) -> auto& { return made[static_cast<size_t>(step)]; };
  // Makes a step once and answers the same one for later links. What it says about Wb and the fast
  // demosaicing covers the steps made so far, so these have to come earlier in the graph than the
  // steps that depend on them.
  const auto make = [&](GraphStep place) -> CZelBaseProc& {
    CZelBaseProc*& step = at(place);
    if (!step) {
      step = &AddProc(MakeGraphStep(place, {.run = this->server(),
                                            .demosaicScale = graph.demosaicScale == 1 ? nullptr : &demosaicScale,
                                            .balanced = at(GraphStep::Wb) != nullptr,
                                            .reducesNoise = traits.Has(Trait::HalfSizeNoise),
                                            .convertsColours = traits.Has(Trait::MultiFrame),
                                            .demosaicedFast = at(GraphStep::InterpolateFullLowQuality) != nullptr}));
      step->tag = static_cast<uint32_t>(place);
    }
    return *step;
  };
  make(GraphStep::Through).SetOutputImage(ZelRef<CZelImage>::Retain(source));
  Wiring wiring(traits);
  wire(wiring);
  // A link from a step that no earlier link led to would go through a null pointer here.
  for (const auto& [from, to] : wiring.links()) at(from)->LinkTo(&make(to));
}
