#include "container/maker_note/capabilities.h"

#include <algorithm>

#include "camera/model_groups.h"

namespace zel {

bool IsEarlyLensModel(uint32_t modelID) {
  constexpr uint32_t kModels[] = {0x1140000,  0x1668000,  0x80000001, 0x80000167, 0x80000168, 0x80000169,
                                  0x80000170, 0x80000174, 0x80000175, 0x80000176, 0x80000188, 0x80000189,
                                  0x80000190, 0x80000213, 0x80000215, 0x80000218, 0x80000232, 0x80000234,
                                  0x80000236, 0x80000250, 0x80000252, 0x80000254, 0x80000261, 0x80000270,
                                  0x80000281, 0x80000287, 0x80000288, 0x80000292, 0x80000520, 0x80000560};
  return std::ranges::count(kModels, modelID) != 0;
}

bool OffersLookset135(const MakerNote& note) {
  if (note.neutralColor) return false;
  if (ZelIsSystemCameraModel(note.modelID)) return !IsEarlyLensModel(note.modelID);
  return note.modelIndex >= 76 && note.modelIndex != 92;
}

bool OffersFineLookset(const MakerNote& note) { return ZelIsSystemCameraModel(note.modelID) || note.modelIndex >= 76; }

bool OffersWhiteBalance23(const MakerNote& note) {
  return (ZelIsRecentCompactModel(note.modelID) && !note.colorEdited) ||
         (ZelIsSystemCameraModel(note.modelID) && note.modelIndex >= 90) ||
         (ZelIsHighBitSystemCameraModel(note.modelID) && note.modelIndex >= 68);
}

bool OffersDiffractionCorrection(const MakerNote& note) {
  return note.modelIndex >= 75 && note.modelIndex != 88 && note.modelIndex != 89;
}

bool UsesKTOStep(const MakerNote& note) {
  return note.modelIndex >= (ZelIsHighBitSystemCameraModel(note.modelID) ? 91 : 76);
}

bool OffersToneCurveRow(const MakerNote& note) { return ZelIsGen100GroupModel(note.modelID); }

}  // namespace zel
