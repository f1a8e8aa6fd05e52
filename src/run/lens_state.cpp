/*
 * Decides from a photo's properties which lens corrections can apply to it. ZelIsCVXEnabled tests
 * the settings first, then asks ZelCheckCVXLensData about the lens, and last accepts a filter that
 * the settings already hold. IsMissingLensCorrection compares a wanted amount with the one as
 * shot, and SetLensState switches a correction on or off.
 */
#include "run/lens_state.h"

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "lens/compact_lens_records.h"
#include "lens/lens_records.h"
#include "lens/optical_centre.h"
#include "lens/restoration/data_files.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

using namespace zel;

ZelError zel::ZelCheckCVXLensData(ICZelPropertyContainer* parseData, uint32_t* available) {
  if (!parseData || !available) return kZelError_NullPointer;
  // Data from the host, or lens debugging, settle the answer before the model and file kind are
  // looked at.
  if (HostRestorationData() || ZelIsLensDebuggingOn()) {
    *available = 1;
    return kZelError_None;
  }
  uint32_t kind = 0;
  parseData->ReadIfPresent(prop::FileKind, &kind);
  if (!ZelIsSystemCameraModel(parseData->GetOr(prop::ModelID, 0)) || !ZelIsRawFileKind(kind))
    return kZelError_NotSupported;
  *available = 0;
  // With the lens resource closed, the restoration file decides alone, and answer and error agree:
  // 1 with no error, or 0 with kZelError_NotSupported.
  if (!ZelIsLensResourceOpen()) {
    *available = static_cast<bool>(SetupRestorationDataFile(*parseData));  // from the folder of the host
    return *available ? kZelError_None : kZelError_NotSupported;
  }

  const uint32_t lens = parseData->GetOr(prop::LensID, 0);
  const uint32_t shortest = parseData->GetOr(prop::ShortestFocalLength, 0);
  const uint32_t longest = parseData->GetOr(prop::LongestFocalLength, 0);
  // `found` is kept apart from the result, so `*available` stays 0 when either lookup fails.
  uint32_t file = 0, found = 0;
  ZelError error = ZelLensResourceGetLensFileId(lens, shortest, longest, &file);
  if (error == kZelError_None) error = ZelLensResourceGetCVXAvailability(lens, shortest, longest, &found);
  if (error == kZelError_None) *available = found;
  // For a lens with this id in its low 16 bits a failed lookup is no error. The caller then gets
  // success together with 0, so it must test both.
  return (lens & 0xFFFF) == kLensWithSecondId ? kZelError_None : error;
}

bool zel::ZelIsCVXEnabled(ICZelPropertyContainer& settings, ICZelPropertyContainer& parseData) {
  // Settings without a size code count as code 1 and pass.
  if (settings.GetOr(prop::RawSizeCode, 1) != 1 || !(PixelPitchOf(parseData) > 0)) return false;
  uint32_t available = 0;
  if (!settings.IsOn(prop::RestorationAmount)) return false;
  if (ZelCheckCVXLensData(&parseData, &available) == kZelError_None && available == 1) return true;
  // A filter in the settings is enough by itself, even when the check above failed or found
  // nothing.
  const auto* filter = settings.GetObject<CZelData>(kZelPropertyRestorationFilter);
  return filter && !filter->view().empty();
}

bool zel::IsMissingLensCorrection(ICZelPropertyContainer& settings, ICZelPropertyContainer* asShot, ZelPropertyID id,
                                  double amount) {
  // Zero asks for no correction, so it can be set on every photo.
  if (amount == 0) return false;
  // The amount must equal the shot's exactly, and the shot must have had it on: with 50 as shot,
  // 50 passes and 60 counts as missing.
  if (id == kZelPropertyDiffractionCorrection)
    return !(asShot && asShot->IsOn(prop::DiffractionCorrection) &&
             asShot->GetOr(prop::DiffractionCorrection, 0) == amount);
  // Fringe amounts are held back only for photos with a compact lens entry.
  if (!settings.HasValue(prop::CompactLensEntry)) return false;
  for (const Property<double> fringes :
       {prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue})
    if (id == fringes)
      return !(asShot && asShot->IsOn(prop::ChromaticAberrationCorrection) && asShot->GetOr(fringes, 0) == amount);
  return false;
}

void zel::SetLensState(ICZelPropertyContainer& settings, ZelPropertyID id, bool on) {
  if (const ZelError error = settings.SetPropertyState(id, on); error != kZelError_NotSupported) Check(error);
}
