// Looksets of the first cameras. They had styles of their own; here those become today's with their settings.

#include "camera/model_groups.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/store_words.h"
#include "property/looksets.h"

namespace zel {
namespace {

// A Lookset that the user set up in the camera: words of tag 0x4003, seven at most.
struct UserSettings {
  double color1 = 0, color2 = 0;
  uint32_t colorSpace = 0xFFFFFFFF;
};
UserSettings ReadUserSettings(ByteView words, uint16_t lookset) {
  const size_t at = 2 * (1 + 3 * size_t(lookset - 1));
  const bool recorded = lookset <= words.GetOr<uint16_t>(0, 0) && words.Holds(at, 6);
  if (!recorded) return {};
  const uint16_t space = words.Get<uint16_t>(at + 4);
  return {double(words.Get<int16_t>(at + 2)), double(words.Get<int16_t>(at)),
          space == 1 || space == 2 ? space : 0xFFFFFFFF};
}

}  // namespace

// Settings and white balance are worked out of what the note tells; what an earlier read left would be counted twice.
void ForgetOldestValues(MakerNote& note) {
  if (!ZelIsEarlyGenerationModel(note.modelID)) return;
  for (const ZelPropertyID id :
       {kZelPropertyLooksetContrast, kZelPropertyLooksetColor1, kZelPropertyLooksetColor2,
        kZelPropertySharpnessStrength, kZelPropertyAsShotMonochromeMode, kZelPropertyAsShotMonochromeFilter,
        kZelPropertyAsShotMonochromeToning, kZelPropertyWhiteBalanceRecord})
    note.data.ResetIfHeld(id);
}

void TakeOldestLooksets(MakerNote& note) {
  if (!ZelIsEarlyGenerationModel(note.modelID)) return;
  CZelPropertyContainer& data = note.data;
  double contrast = data.GetOr(prop::LooksetContrast, 0);
  double color1 = data.GetOr(prop::LooksetColor1, 0);
  double color2 = data.GetOr(prop::LooksetColor2, 0);
  double sharpness = data.GetOr(prop::SharpnessStrength, 0);
  const uint32_t monochrome = data.GetOr(prop::AsShotMonochromeMode, 0);
  uint32_t filter = data.GetOr(prop::AsShotMonochromeFilter, 0);
  uint32_t toning = data.GetOr(prop::AsShotMonochromeToning, 0);
  uint32_t lookset = 0xFFFFFFFF;
  bool shifted = false;  // steps count from another middle

  const uint16_t style = note.looksetID;
  switch (note.modelIndex) {
    case 1:
    case 2:
      lookset = kLooksetNeutral;
      contrast = 0;
      if (sharpness >= 10) sharpness = 0;
      if (style >= 1 && style <= 5) {
        color1 = style == 2 ? -2 : 0;
        color2 = style == 3 ? 2 : style == 5 ? -2 : 0;
      }
      Store(data, prop::ColorSpace, style == 4 ? 2 : 1);
      break;
    case 3:
    case 4:
    case 5:
    case 6:
    case 10:
    case 11:
    case 13:
      lookset = kLooksetStandard;
      sharpness += 3;
      shifted = true;
      break;
    case 7:
    case 12:
      if (style >= 1 && style <= 7) {
        const UserSettings user = ReadUserSettings(note.Tag(0x4003), style);
        color1 = user.color1;
        color2 = user.color2;
        Store(data, prop::ColorSpace, user.colorSpace);
      }
      [[fallthrough]];
    case 8:
    case 9:
      lookset = kLooksetNeutral;
      if (sharpness < 0 || sharpness > 10) sharpness = 0;
      break;
    default:
      break;
  }
  if (monochrome == 1 || monochrome == 2) {
    lookset = kLooksetMonochrome;
    filter = 0;
    toning = monochrome - 1;
  } else if (shifted) {
    contrast -= 1;
    color2 -= 1;
  }
  Store(data, prop::AsShotLooksetID, lookset);
  Store(data, prop::LooksetContrast, contrast);
  Store(data, prop::LooksetColor1, color1);
  Store(data, prop::LooksetColor2, color2);
  Store(data, prop::SharpnessStrength, sharpness);
  Store(data, prop::AsShotMonochromeMode, monochrome);
  Store(data, prop::AsShotMonochromeFilter, filter);
  Store(data, prop::AsShotMonochromeToning, toning);
}

}  // namespace zel
