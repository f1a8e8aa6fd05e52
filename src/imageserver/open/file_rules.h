// Which settings the file of a photo can have.
#pragma once

#include <algorithm>

#include "imageserver/image_server.h"

// The lens corrections, in the order in which they are stored.
inline constexpr ZelPropertyID kZelLensSettings[] = {
    kZelPropertySubjectDistance,        kZelPropertyVignettingCorrection,    kZelPropertyChromaticAberrationCorrection,
    kZelPropertyChromaticAberrationRed, kZelPropertyChromaticAberrationBlue, kZelPropertyPurpleFringeCorrection,
    kZelPropertyDistortionCorrection,   kZelPropertyDistortionMode,          kZelPropertyFocalLengthOverrideFraction,
    kZelPropertyRestorationAmount,      kZelPropertyDiffractionCorrection,   kZelPropertyRestorationAnalysis,
    kZelPropertyRestorationFilter,
};

// What the planes of a package file were made with: these stay as they are.
inline constexpr ZelPropertyID kZelPackageSettings[] = {
    kZelPropertyRestorationAmount,       kZelPropertyChromaticAberrationCorrection, kZelPropertyChromaticAberrationRed,
    kZelPropertyChromaticAberrationBlue, kZelPropertyDiffractionCorrection,         kZelPropertyRawSizeCode,
    kZelPropertySubjectDistance};

namespace zel {

inline bool IsFixedByPackage(const FileFacts& facts, ZelPropertyID id) {
  return facts.package && std::ranges::count(kZelPackageSettings, id) != 0;
}

// Fills the photo's list of settings that its file does not have, once, and takes them out of its recipes.
void SetupUnsupportedIds(CZelImageServer& server);
bool IsUnsupported(const FileFacts& facts, ZelPropertyID id);

// Limited mode: only some settings of a RAW photo exist.
bool IsInLimitedMode(const CZelImageServer& server);
// The library or the photo asks for that mode, whatever the kind of its file.
bool IsLimitedModeSet(const PhotoModes& modes);
struct ZelLimitedModeState {
  bool useGamutTable = false;
  bool shotForGamutTable = false;
  bool hdr = false;
  uint32_t modelIndex = 0;
};
bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state);
// Whether the lens in the settings has data for this correction.
bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id);
// The model offers HDR developing, and the file holds what it needs.
bool OffersHDRMode(const CZelImageServer& server);
bool OffersDiffractionCorrection(const CZelImageServer& server);
// The file holds a reference for the automatic brightness; and its camera is one that can use it.
bool HasLiraReference(ICZelPropertyContainer& parse);
bool OffersLiraReference(const CZelImageServer& server);

}  // namespace zel
