#include "pipeline/finish_geometry.h"

#include <array>

#include "pipeline/develop_server.h"
#include "proc/lens/distortion.h"
#include "proc/lens/quarter_turn.h"
#include "property/retouching/stamp_history.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

bool IsSwitchedOff(CZelPropertyServer& run, ZelPropertyID id) {
  uint32_t state = 1;
  return run.GetPropertyState(id, &state) == kZelError_None && state == 0;
}

}  // namespace

ZelError zel::CorrectDistortionAndRotate(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage>& image,
                                         const tagZelFRect& area) {
  if (!image) return kZelError_PartMissing;
  bool corrects = false;
  if (const ZelError error = CZelDistortionCorrectionProc::IsNeeded(*run, corrects); error != kZelError_None)
    return error;
  if (corrects) {
    StepChain chain(run);
    chain.Add<CZelDistortionCorrectionProc>(area);
    if (const ZelError error = chain.Run(*image, image); error != kZelError_None) return error;
  }
  if (run->GetOr(prop::Orientation, 0) == 0) return kZelError_None;
  StepChain chain(run);
  chain.Add<CZel90RotationProc>();
  return chain.Run(*image, image);
}

bool zel::HasActiveCopyStamps(CZelPropertyServer& run) {
  const auto* history = run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunCopyStampHistory);
  return history && history->HasActiveStamp() && !IsSwitchedOff(run, kZelPropertyCopyStampActive);
}

bool zel::HasActivePartAdjustments(CZelPropertyServer& run) {
  constexpr size_t kGroups = 6;
  std::array<uint32_t, 2 * kGroups> switches{};
  if (run.GetPropertyData(kZelPropertyPartAdjustmentState, 0, sizeof switches, switches.data()) != kZelError_None)
    return false;
  bool any = false, history = false;
  for (uint32_t group = 0; group < kGroups; ++group) {
    any |= switches[group] != 0 && switches[group + kGroups] != 0;
    history |= run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunPartAdjustmentHistory1 + group) != nullptr;
  }
  return any && history;
}

bool zel::HasActiveDustDeletion(CZelPropertyServer& run) {
  if (run.values.imageSource != kZelImageSrc_FullView || IsSwitchedOff(run, kZelPropertyDustDeleteActive)) return false;
  const auto* history = run.GetObject<CZelCopyStampHistoryData>(kZelPropertyRunDustDeleteHistory);
  return history && (history->status() != 0 || history->HasDustDeleteRecord());
}

// The engine does not replay retouching yet; a picture without it would be wrong.
ZelError ZelReplayPartAdjustments(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage>& image, CZelImage*) {
  if (!run || !image) return kZelError_NullPointer;
  if (image->bitsPerSample != 16) {
    image = image->CreateConverted16Bit();
    image->workingCopy = 1;
  }
  return HasActivePartAdjustments(*run) ? kZelError_NotSupported : kZelError_None;
}

ZelError ZelReplayDustDeleteData(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage>&, const tagZelFRect&) {
  return HasActiveDustDeletion(*run) ? kZelError_NotSupported : kZelError_None;
}
