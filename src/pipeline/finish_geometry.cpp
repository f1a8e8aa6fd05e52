/*
 * Brings a developed picture into its final geometry and plays the photo's retouching on it. The
 * predicates tell from the run's histories and switches whether there is anything to do, and the
 * replays ask them first, so a run without active retouching costs little. Corrections of geometry
 * go through step chains, while the replays hand a picture of their own to an applyer that changes
 * it in place. For that they scale positions from source pixels to those of the developed picture,
 * which must match requestScale.
 */
#include "pipeline/finish_geometry.h"

#include <algorithm>
#include <cmath>

#include "pipeline/develop_server.h"
#include "pipeline/plain_light.h"
#include "proc/lens/distortion.h"
#include "proc/lens/quarter_turn.h"
#include "proc/step_pictures.h"
#include "property/retouching/stamp_history.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/parts/part_applyer.h"
#include "run/geometry/output_geometry.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

// Off needs a state that was read and is zero. A setting that can't be read counts as switched on.
bool IsSwitchedOff(CZelPropertyServer& run, ZelPropertyID id) {
  uint32_t state = 1;
  return run.GetPropertyState(id, &state) == kZelError_None && state == 0;
}

// A group that is hidden or has no history stays null, and without a stored state all of them do.
// HasActivePartAdjustments relies on this when it compares with an empty set.
CZelPartAdjustmentApplyer::Groups ShownGroups(CZelPropertyServer& run) {
  CZelPartAdjustmentApplyer::Groups groups{};
  ZelPartAdjustmentState state{};
  if (run.Get(prop::PartAdjustmentState, &state) != kZelError_None) return groups;
  for (size_t group = 0; group < groups.size(); ++group)
    if (ZelIsGroupShown(state, group))
      groups[group] = run.GetObject<CZelPartAdjustmentHistoryData>(kZelRunPartAdjustmentHistories[group]);
  return groups;
}

// The first level of a RAW photo that is to be combined with others.
bool DevelopsPlainLight(CZelPropertyServer& run) {
  const uint32_t sequence = run.values.sequenceType;
  return IsRawDevelop(run) &&
         (sequence == kZelProcessSequenceType_ExpComposite || sequence == kZelProcessSequenceType_HDRComposite);
}

}  // namespace

ZelRef<CZelImage> zel::CorrectDistortionAndRotate(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage> image) {
  bool corrects = false;
  Check(CZelDistortionCorrectionProc::IsNeeded(*run, corrects));
  if (corrects) {
    // Distortion is corrected before the turn, while the picture still lies as sourceArea
    // describes it.
    StepChain chain(run);
    chain.Add<CZelDistortionCorrectionProc>(run->values.sourceArea);
    image = chain.Run(*image);
  }
  if (run->GetOr(prop::Orientation, 0) == 0) return image;
  StepChain chain(run);
  chain.Add<CZel90RotationProc>();
  return chain.Run(*image);
}

bool zel::HasActiveCopyStamps(CZelPropertyServer& run) {
  const auto* history = run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunCopyStampHistory);
  return history && history->HasStampOrDustRepair() && !IsSwitchedOff(run, prop::CopyStampActive);
}

bool zel::HasActivePartAdjustments(CZelPropertyServer& run) {
  return ShownGroups(run) != CZelPartAdjustmentApplyer::Groups{};
}

bool zel::HasActiveDustDeletion(CZelPropertyServer& run) {
  if (run.values.imageSource != kZelImageSrc_FullView || IsSwitchedOff(run, prop::DustDeleteActive)) return false;
  const auto* history = run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunDustDeleteHistory);
  // Either a status other than zero or a record of its own is enough.
  return history && (history->status() != 0 || history->HasDustDeleteRecord());
}

bool zel::IsWholePictureAsked(CZelPropertyServer& run) {
  const tagZelSize full = SourceSizeOf(run, kZelSizeIndex_Full);
  return Rect::From(run.values.sourceRect) == Rect{0, 0, full.width, full.height};
}

// A corner between two pixels counts to the first.
Point zel::ScaledCornerOf(const RunValues& values) {
  // Taking off a half before rounding up sends exact halves down: 5 at scale 0.5 is 2.5 and
  // becomes 2, while 2.6 becomes 3.
  const auto scaled = [&](int32_t at) { return ToInt<int64_t>(std::ceil(at * values.requestScale - 0.5)); };
  return {scaled(values.sourceRect.x), scaled(values.sourceRect.y)};
}

ZelRef<CZelImage> ZelReplayPartAdjustments(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage> image,
                                           CZelImage* reduced, CZelPartAdjustmentApplyer& applyer) {
  // Comes before the test for adjustments, because the callers are promised 16 bits even when
  // there is nothing to replay.
  if (image->bitsPerSample != 16) {
    image = image->CreateConverted16Bit();
    image->workingCopy = 1;
  }
  if (!HasActivePartAdjustments(*run)) return image;
  // The applyer writes into the samples, so it must not get a picture that others share.
  image = OwnPicture(*PlanarPicture(*image));
  const tagZelSize full = SourceSizeOf(*run, kZelSizeIndex_Full);
  // The size never exceeds that of the source: 6000 x 4000 gives 3000 x 2000 at scale 0.5, but
  // stays 6000 x 4000 at scale 2.
  const Size whole = Rect{0, 0, full.width, full.height}.Scaled(std::min(run->values.requestScale, 1.0)).size();
  const auto adjust = [&](CZelImage& picture) {
    Check(applyer.ApplyPartAdjustments(
        {.image = picture, .offset = ScaledCornerOf(run->values), .whole = whole, .reduced = reduced, .run = run},
        ShownGroups(*run)));
  };
  if (DevelopsPlainLight(*run)) {
    ChangeAsCoded(*image, adjust);
  } else {
    adjust(*image);
  }
  return image;
}

ZelRef<CZelImage> ZelReplayDustDeleteData(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage> image) {
  if (!HasActiveDustDeletion(*run)) return image;
  const double scale = run->values.requestScale;
  const tagZelFRect& area = run->values.sourceArea;
  // Dust data is placed by the stored size, not by the full size that the part adjustments use.
  const tagZelSize stored = SourceSizeOf(*run, kZelSizeIndex_Stored);
  const Size whole = Rect{0, 0, stored.width, stored.height}.Scaled(scale).size();
  // A later level may get the whole picture from the host, whatever it is asked for.
  const auto corner = [&](double start, uint32_t length, int64_t all) {
    return length >= all ? 0 : RoundToInt<int64_t>(start * scale);
  };
  image = OwnPicture(*WithPlanes16(*image));
  // The history can be dereferenced without a test, since HasActiveDustDeletion has already found
  // it.
  Check(
      CZelDDDApplyer(*run->GetObject<CZelCopyStampHistoryData>(kZelPropertyRunDustDeleteHistory))
          .Apply(*image,
                 {corner(area.x, image->ValidWidth(), whole.width), corner(area.y, image->ValidHeight(), whole.height)},
                 whole));
  return image;
}
