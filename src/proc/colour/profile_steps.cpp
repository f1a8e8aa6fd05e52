/*
 * Plans and runs the colour conversions of three develop steps. Prepare finds the source picture
 * and calls the step's Plan, which chooses profiles from the run's properties and cached slots;
 * Process then applies the entries of `conversions_` to the output picture, in order. Profiles,
 * format and selector are captured while planning, so they must be settled by then. A null source
 * or destination means that there is nothing to do. Match and MatchThrough ignore a conversion
 * that fails, while the grid conversion for HDR stops the step.
 */
#include "proc/colour/profile_steps.h"

#include <cstring>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "colour/model_blocks.h"
#include "colour/profiles/colour_grid.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "proc/colour/hdr_levels.h"
#include "proc/colour/monochrome.h"
#include "proc/step_pictures.h"
#include "property/preset_records.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

constexpr int32_t kSrgb = 1, kAdobeRgb = 2, kFixed = 32;

int32_t WorkingSpaceOf(CZelPropertyServer& run) { return static_cast<int32_t>(run.GetOr(prop::ColorSpace, kNoValue)); }

CZelProfile* ProfileIn(CZelPropertyServer& run, ZelCacheSlot slot) {
  // The pointer is borrowed and can be null; whoever keeps it for later must retain it, as Match
  // does.
  const CZelProcessData* process = run.processData();
  return process ? process->slot(slot).object<CZelProfile>() : nullptr;
}

bool SameColours(CZelProfile& a, CZelProfile& b) {
  if (&a == &b) return true;
  // Beyond identity, only equal bytes count. Two profiles that say the same in different bytes
  // cost one needless conversion, and two without usable bytes are not taken for equal.
  if (a.kind != CZelProfile::Kind::Icc || b.kind != CZelProfile::Kind::Icc) return false;
  const ByteView x = IccBytes(a), y = IccBytes(b);
  return !x.empty() && x.size() == y.size() && std::memcmp(x.data(), y.data(), x.size()) == 0;
}

// Null unless the file holds one with a sound header.
ZelRef<CZelProfile> EmbeddedProfileOf(CZelPropertyServer& run) {
  uint32_t type = 0, size = 0;
  if (run.GetPropertySize(kZelPropertyICCProfileData, 0, &type, &size) != kZelError_None || size == 0) return nullptr;
  const auto data = CZelData::CreateFrom(run.GetValuePointer(kZelPropertyICCProfileData), size);
  if (!data) throw CZelException(kZelError_OutOfMemory);
  auto profile = MakeZel<CZelProfile>(data);
  return IccBytes(*profile).empty() ? nullptr : profile;
}

}  // namespace

CZelProfile* CZelProfileStep::Space(int32_t id) const {
  // Unknown numbers give null before the manager is asked, and Match and MatchThrough take a null
  // source or destination as nothing to do.
  if ((id < 1 || id > 5) && id != kFixed) return nullptr;
  auto* manager = CZelColorProfileManager::GetExisting();
  if (!manager) throw CZelException(kZelError_ModuleMissing);
  return manager->RequireWorkingSpace(id);
}

uint32_t CZelProfileStep::Format() const {
  const kZelImageSrc source = run().values.imageSource;
  return source == kZelImageSrc_Thumbnail || ZelIsEmbeddedImageSource(source) ? 1 : 0;
}

// A profile that cannot convert this picture, a grey one in a colour file for instance, leaves it as it is.
void CZelProfileStep::Match(CZelProfile* source, CZelProfile* destination) {
  if (!source || !destination || SameColours(*source, *destination)) return;
  // The references keep the profiles alive until Process runs this, even if the cache lets go of
  // them. `selector` is copied now, so a later change has no effect here.
  Do([from = ZelRef<CZelProfile>::Retain(source), to = ZelRef<CZelProfile>::Retain(destination), format = Format(),
      module = selector](CZelImage& image) {
    MatchImageColours(&image, from.get(), to.get(), format, 0, module);
    return kZelError_None;
  });
}

void CZelProfileStep::MatchThrough(CZelProfile* source, CZelProfile* first, CZelProfile* second,
                                   CZelProfile* destination) {
  // Equal ends make the conversion needless only without a second profile between them, since that
  // one may change the colours.
  if (!source || !first || !destination || (!second && SameColours(*source, *destination))) return;
  const auto keep = [](CZelProfile* profile) { return ZelRef<CZelProfile>::Retain(profile); };
  Do([from = keep(source), first = keep(first), second = keep(second), to = keep(destination), format = Format(),
      module = selector](CZelImage& image) {
    MatchImageColoursByMapping(&image, from.get(), first.get(), second.get(), to.get(), format, module);
    return kZelError_None;
  });
}

ZelError CZelProfileStep::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // Entries left from an earlier Prepare would otherwise run again.
  conversions_.clear();
  if (run().GetOr(prop::SkipColorProfiles, 0) != 1) {
    // A first choice by model, 0 for index 79 and 1 for 80; Plan may still raise it to 1.
    selector = GetModelIndex(run().GetOr(prop::ModelID, 0)) >= 80 ? 1 : 0;
    Plan(*source);
  }
  // Conversions write in place, so they need a picture of the step's own; without any, the source
  // itself is passed on.
  auto output = conversions_.empty() ? ZelRef<CZelImage>::Retain(source) : OwnPicture(*source);
  if (resultingSpace && output->colorSpace != *resultingSpace) {
    if (output->workingCopy == 0) output = CZelImage::CreateView(*output);  // a shared picture keeps its attributes
    output->colorSpace = *resultingSpace;
  }
  SetOutputImage(std::move(output));
  return kZelError_None;
}

// One band: every conversion spreads over the workers by itself.
ZelError CZelProfileStep::Process(Band& band) {
  double done = 0;
  for (const auto& conversion : conversions_) {
    if (const ZelError error = conversion(*outputImage()); error != kZelError_None) return error;
    // Three conversions report about 33, 67 and 100 percent. An error from the report ends the
    // step too, and the remaining conversions do not run.
    done += 100.0 / static_cast<double>(conversions_.size());
    if (const ZelError error = band.ReportPercent(done); error != kZelError_None) return error;
  }
  return kZelError_None;
}

CZel8AxisProfileProc::CZel8AxisProfileProc(ZelRef<CZelPropertyServer> server)
    : CZelProfileStep(std::move(server), kStep8AxisProfile) {}

void CZel8AxisProfileProc::Plan(const CZelImage&) {
  if (CZelProfile* axes = ProfileIn(run(), ZelCacheSlot::HueAxisProfile)) Match(axes, Space(WorkingSpaceOf(run())));
}

CZelActualColorSpaceProfileProc::CZelActualColorSpaceProfileProc(ZelRef<CZelPropertyServer> server)
    : CZelProfileStep(std::move(server), kStepActualColorSpaceProfile) {}

void CZelActualColorSpaceProfileProc::Plan(const CZelImage&) {
  const int32_t working = WorkingSpaceOf(run());
  const auto wanted = static_cast<int32_t>(run().GetOr(prop::RunColorSpace, kNoValue));
  // Set before the early return below, so that Prepare records the space even where no colours
  // need converting.
  if ((wanted >= 1 && wanted <= 5) || wanted == kFixed) resultingSpace = static_cast<uint32_t>(wanted);
  if (working == wanted || wanted == -1) return;
  const bool early =
      working == kAdobeRgb && wanted == kSrgb && ZelIsEarlyGenerationModel(run().GetOr(prop::ModelID, 0));
  // Apart from the early cameras, the source is either sRGB or Adobe RGB: a working space of 3 is
  // read as Adobe RGB too.
  Match(early ? FixedSpace() : Space(working == kSrgb ? kSrgb : kAdobeRgb), Space(wanted));
}

CZelProfileProc::CZelProfileProc(ZelRef<CZelPropertyServer> server)
    : CZelProfileStep(std::move(server), kStepProfile) {}

CZelProfile* CZelProfileProc::InputProfile(const CZelImage& picture) const {
  CZelProfile* usual = ProfileIn(run(), ZelCacheSlot::InputProfile);
  if (run().values.imageSource != kZelImageSrc_FullView) {
    CZelProfile* embedded = ProfileIn(run(), ZelCacheSlot::InputEmbeddedProfile);
    return embedded ? embedded : usual;
  }
  const bool toned = run().GetOr(prop::UsesKTOStep, 0) != 0 && picture.ktoDone;
  // Both signs are needed: the run uses the step and the picture is marked as having been through
  // it. The alternative profile has no fallback to the usual one, so the caller must test for
  // null.
  return toned ? ProfileIn(run(), ZelCacheSlot::InputAltProfile) : usual;
}

void CZelProfileProc::Plan(const CZelImage& picture) {
  CZelPropertyServer& run = this->run();
  if (run.GetOr(prop::LinearRawStage, 0) != 0) return;
  const bool linearTone = run.GetOr(prop::LinearTone, 0) != 0;
  // Has to come before the first Match, which copies the selector.
  if (linearTone || run.GetValuePointer(kZelPropertyRunHDRInformation)) selector = 1;

  const bool raw = DevelopsRaw(run);
  // HDR takes none of the ordinary routes below, even where PlanHDR does not apply.
  if (run.GetOr(prop::HDRMode, 0) != 0) {
    if (raw && ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0))) PlanHDR();
    return;
  }

  const uint32_t lookset = LooksetInUse(run);
  const CZelProcessData* process = run.processData();
  const bool automatic = run.StateOf(prop::AutoBrightness) == 1 || (raw && lookset == kLookset135);
  // Linear tone cancels only automatic brightness as a reason, not the two before it.
  if (!withoutPreset &&
      (run.GetOr(prop::IsSmallRaw, 0) == 1 || (process && process->looksetVariant) || (!linearTone && automatic))) {
    if (CZelProfile* input = InputProfile(picture)) Match(input, FixedSpace());
  }

  if (!raw) {
    PlanSourceColours();
  } else if (run.GetOr(prop::CachedImageLimitedMode, 0) != 0 && run.GetOr(prop::UseGamutTable, 0) != 0) {
    if (CZelProfile* preset = ProfileIn(run, ZelCacheSlot::LooksetProfile)) Match(preset, FixedSpace());
  } else if (!withoutPreset && run.StateOf(prop::LooksetID) == 1) {
    PlanPreset(lookset);
  }
}

// A picture that is in colour already: from its own profile, or from the space that its file names.
void CZelProfileProc::PlanSourceColours() {
  CZelPropertyServer& run = this->run();
  const int32_t working = WorkingSpaceOf(run);
  const auto named = static_cast<int32_t>(run.GetOr(prop::SourceColorSpace, kSrgb));
  CZelProfile* const fromNamed = run.GetOr(prop::DevelopSupported, 1) != 0 && named != working ? Space(named) : nullptr;
  const ZelRef<CZelProfile> embedded = EmbeddedProfileOf(run);
  if (!embedded) return Match(fromNamed, fromNamed ? Space(working) : nullptr);
  CZelProfile* const destination = Space(working);
  // The embedded profile outweighs the named space: if it equals the working space, nothing is
  // converted, whatever the file names.
  if (!destination || SameColours(*embedded, *destination)) return;
  // Only the conversion shows whether the tags of the embedded profile can be used.
  Do([embedded, from = ZelRef<CZelProfile>::Retain(fromNamed), to = ZelRef<CZelProfile>::Retain(destination),
      format = Format(), module = selector](CZelImage& image) {
    // The named space is a second try, made only when the embedded profile fails.
    if (!MatchImageColours(&image, embedded.get(), to.get(), format, 0, module) && from)
      MatchImageColours(&image, from.get(), to.get(), format, 0, module);
    return kZelError_None;
  });
}

// Presets meet in a fixed space, for the oldest cameras in one that the preset names.
void CZelProfileProc::PlanPreset(uint32_t lookset) {
  CZelPropertyServer& run = this->run();
  const uint32_t id = run.GetOr(prop::ModelID, 0), model = GetModelIndex(id);
  const int32_t working = WorkingSpaceOf(run);
  CZelProfile* const fixed = FixedSpace();
  CZelProfile* const preset = ProfileIn(run, ZelCacheSlot::LooksetProfile);
  CZelProfile* const custom = ProfileIn(run, ZelCacheSlot::CustomLooksetProfile);

  CZelProfile* meeting = fixed;
  if ((IsUserLookset(lookset) || lookset == kLooksetCustom) && preset) {
    uint32_t resolved = kNoLookset;
    IfPossible(ZelResolveLooksetId(&run, &resolved));
    // For the early cameras any resolved look but Fine leads to Adobe RGB; among the others only
    // model 21 with Portrait does.
    if (ZelIsEarlyGenerationModel(id) ? resolved != kLooksetFine : model == 21 && resolved == kLooksetPortrait)
      meeting = Space(kAdobeRgb);
  }
  CZelProfile* const destination = working == kAdobeRgb ? fixed : Space(working);

  const bool usesCustom = lookset == kLooksetCustom || custom;
  if (!usesCustom && lookset == kLooksetMonochrome && ZelIsEarlyGenerationModel(id)) {
    Match(preset, destination);  // grey already, with its contrast; the toning is left to do
    // Filter, toning and colour space are read when this runs, not while planning.
    return Do([server = server()](CZelImage& image) { return ZelRenderMonochrome(*server, image); });
  }
  // A custom look with an empty slot leaves `last` null; the second profile does not step in for
  // it.
  CZelProfile* const last = usesCustom ? custom : ProfileIn(run, ZelCacheSlot::SecondLooksetProfile);
  if (!preset) return MatchThrough(last, meeting, nullptr, destination);

  // Starts as the rule for cameras with looks for each space: work in sRGB meets in sRGB. The
  // branches make the exceptions. Cameras of the other system below model 90 do so for any working
  // space, model 90 only without a custom or second look, and cameras without such looks not at
  // all.
  bool throughSrgb = working == kSrgb;
  if (ZelIsOtherIdSystemCameraModel(id) && model < 90)
    throughSrgb = true;
  else if (model == 90)
    throughSrgb = throughSrgb && !usesCustom && !last;
  else if (!HasLooksForEachSpace(id))
    throughSrgb = false;
  if (throughSrgb) meeting = Space(kSrgb);
  // In any other space the numbers of `last` would stand for other colours.
  if (last && last->inputSpace != 0) meeting = Space(static_cast<int32_t>(last->inputSpace));
  MatchThrough(preset, meeting, last, destination);
}

// Through the colour grid of the camera, then onto the range of the output and from its codes to light.
void CZelProfileProc::PlanHDR() {
  constexpr size_t kGridOffset = 1394968;
  CZelPropertyServer& run = this->run();
  uint32_t type = 0, size = 0;
  const auto* tables = static_cast<const uint8_t*>(run.GetValuePointer(kZelPropertyModelHDRTables));
  // The size is tested before the copy, which could otherwise read past the end of the property. A
  // missing or short table throws; the step does not go on without it.
  if (!tables || run.GetPropertySize(kZelPropertyModelHDRTables, 0, &type, &size) != kZelError_None ||
      size < kGridOffset + kZelGrid17Bytes)
    throw CZelException(kZelError_NotInitialized);
  // Copied so that the conversion no longer depends on the property when it runs, and with memcpy
  // because the block is held as plain bytes.
  std::vector<uint32_t> grid(kZelGrid17Bytes / 4);
  std::memcpy(grid.data(), tables + kGridOffset, kZelGrid17Bytes);

  ZelModelParameters model{};
  run.ReadIfPresent(prop::ModelParameters, &model);
  const int32_t low = model.hdrGridLow, high = model.hdrGridHigh;

  ZelLevelRecord record{};  // its last two levels are the ends of the output
  run.ReadIfPresent(prop::RunLevelRecord, &record);
  const auto output = ZelCalcHdrPqLevels(run);
  const ZelOutputRange range{run.GetOr(prop::RunHDRFullScale, 0), output ? output->maxNits : 0,
                             ToInt<uint32_t>(record.levels.outputLow), ToInt<uint32_t>(record.levels.outputHigh)};
  // Unlike in Match, a failure here is returned, which makes Process stop.
  Do([=, grid = std::move(grid)](CZelImage& image) {
    return ConvertPlanesThroughGridAndRange(&image, grid.data(), low, high, range) ? kZelError_None
                                                                                   : kZelError_NotInitialized;
  });
}
