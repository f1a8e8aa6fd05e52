// Which settings the file of a photo can have.
#pragma once

#include "imageserver/state/photo_state.h"
#include "property/setting_rules.h"

namespace zel {

inline bool IsFixedByPackage(const FileFacts& facts, ZelPropertyID id) {
  return facts.package && RuleOf(id).Is(FixedByPackage);
}

// Fills the photo's list of settings that its file does not have, once, and takes them out of its recipes.
void RemoveUnsupportedSettings(PhotoState& photo);
bool IsUnsupported(const FileFacts& facts, ZelPropertyID id);

// The camera has HDR developing, and the RAW file holds what it needs.
bool OffersHDRMode(const PhotoState& photo);
// The camera has it, and the settings of the RAW file ask for it.
bool IsDevelopedInHDRMode(const PhotoState& photo);
bool OffersDiffractionCorrection(const PhotoState& photo);
// The file holds a reference for the automatic brightness; and its camera is one that can use it.
bool HasLiraReference(ICZelPropertyContainer& parse);
bool OffersLiraReference(const PhotoState& photo);
// The camera and its sensitivity allow kZelPropertyShotSetting.
bool OffersShotSetting(const PhotoState& photo);

// The file can be developed at the reduced RAW sizes; and its parse data stand at one of them.
bool SupportsReducedRawSizes(const FileFacts& facts);
inline bool IsAtReducedRawSize(const FileFacts& facts) { return facts.rawSizeCode == 2 || facts.rawSizeCode == 3; }
// The RAW size that a photo has as long as nobody chose another.
uint32_t DefaultRawSizeCode(const FileFacts& facts);

// The file brings the points along by which its lens is to be corrected.
bool HasValidLensEntry(CZelPropertyContainer* parse);
// The camera is one whose settings are those of the legacy engine.
bool HasLegacyEngineModel(CZelParseData& parse);
// Whether the preset in use is the one as shot.
bool IsAsShotPresetSelected(const FileFacts& facts, ICZelPropertyContainer& settings);
// One is a RAW file and the other is known to be none.
bool RawClassesDiffer(uint32_t fileKind, uint32_t otherKind);

}  // namespace zel
