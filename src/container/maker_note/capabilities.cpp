/*
 * Answers yes or no for each capability from the camera's model ID or its place in the model
 * table, joined in two rules by what the note says of the picture's colour.
 */
#include "container/maker_note/capabilities.h"

#include "camera/model_groups.h"
#include "camera/model_table.h"

namespace zel {

bool IsEarlyLensModel(uint32_t modelID) {
  const uint32_t index = GetModelIndex(modelID);
  return ZelIsHighBitSystemCameraModel(modelID) && index >= 1 && index <= 40 && index != 20 && index != 26;
}

bool OffersLookset135(const MakerNote& note) {
  if (note.neutralColor) return false;
  // System cameras are settled here, so the index limits below count only for the others: index 92
  // is refused there, but not by this line.
  if (ZelIsSystemCameraModel(note.modelID)) return !IsEarlyLensModel(note.modelID);
  return note.modelIndex >= 76 && note.modelIndex != 92;
}

bool OffersFineLookset(const MakerNote& note) { return !IsEarlyCompactModel(note.modelID); }

bool OffersWhiteBalance23(const MakerNote& note) {
  return (ZelIsRecentCompactModel(note.modelID) && !note.colorEdited) ||
         (ZelIsSystemCameraModel(note.modelID) && IsRecentModel(note.modelID)) ||
         (ZelIsHighBitSystemCameraModel(note.modelID) && note.modelIndex >= 68);
}

bool OffersDiffractionCorrection(const MakerNote& note) {
  return note.modelIndex >= 75 && note.modelIndex != 88 && note.modelIndex != 89;
}

bool UsesKTOStep(const MakerNote& note) { return IsMiddleCompactModel(note.modelID) || IsRecentModel(note.modelID); }

bool OffersToneCurveRow(const MakerNote& note) { return ZelIsGen100GroupModel(note.modelID); }

}  // namespace zel
