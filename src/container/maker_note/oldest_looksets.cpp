// Looksets of the first cameras. They had styles of their own; here those become today's with their settings.
#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/store_words.h"
#include "property/looksets.h"

namespace zel {
namespace {

// As today's Looksets count them.
struct Settings {
  double contrast, color1, color2, sharpness;
  uint32_t lookset = kLooksetNeutral;
};

void TakeStyle(MakerNote& note, Settings& settings) {
  const uint16_t style = note.looksetID;
  settings.contrast = 0;
  if (settings.sharpness >= 10) settings.sharpness = 0;
  if (style >= 1 && style <= 5) {
    settings.color1 = style == 2 ? -2 : 0;
    settings.color2 = style == 3 ? 2 : style == 5 ? -2 : 0;
  }
  Store(note.data, prop::ColorSpace, style == 4 ? 2 : 1);
}

// What the user set up in the camera: words of tag 0x4003, for seven Looksets at most.
void TakeUserSettings(MakerNote& note, Settings& settings) {
  const uint16_t lookset = note.looksetID;
  if (lookset < 1 || lookset > 7) return;
  const ByteView words = note.Tag(0x4003);
  const size_t at = 2 * (1 + 3 * size_t(lookset - 1));
  const bool recorded = lookset <= words.GetOr<uint16_t>(0, 0) && words.Holds(at, 6);
  settings.color1 = recorded ? words.Get<int16_t>(at + 2) : 0;
  settings.color2 = recorded ? words.Get<int16_t>(at) : 0;
  const uint32_t space = recorded ? words.Get<uint16_t>(at + 4) : 0;
  Store(note.data, prop::ColorSpace, space == 1 || space == 2 ? space : 0xFFFFFFFF);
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
  const uint32_t monochrome = data.GetOr(prop::AsShotMonochromeMode, 0);
  const bool isMonochrome = monochrome == 1 || monochrome == 2;
  Settings settings{data.GetOr(prop::LooksetContrast, 0), data.GetOr(prop::LooksetColor1, 0),
                    data.GetOr(prop::LooksetColor2, 0), data.GetOr(prop::SharpnessStrength, 0)};
  if (IsOldestModel(note.modelID)) {
    TakeStyle(note, settings);
  } else if (ModelSet{7, 8, 9, 12}.Has(note.modelIndex)) {
    if (note.modelIndex == 7 || note.modelIndex == 12) TakeUserSettings(note, settings);
    if (settings.sharpness < 0 || settings.sharpness > 10) settings.sharpness = 0;
  } else {  // steps count from another middle
    settings.lookset = kLooksetStandard;
    settings.sharpness += 3;
    if (!isMonochrome) settings.contrast -= 1, settings.color2 -= 1;
  }
  Store(data, prop::AsShotLooksetID, isMonochrome ? kLooksetMonochrome : settings.lookset);
  Store(data, prop::LooksetContrast, settings.contrast);
  Store(data, prop::LooksetColor1, settings.color1);
  Store(data, prop::LooksetColor2, settings.color2);
  Store(data, prop::SharpnessStrength, settings.sharpness);
  Store(data, prop::AsShotMonochromeMode, monochrome);
  Store(data, prop::AsShotMonochromeFilter, isMonochrome ? 0 : data.GetOr(prop::AsShotMonochromeFilter, 0));
  Store(data, prop::AsShotMonochromeToning,
        isMonochrome ? monochrome - 1 : data.GetOr(prop::AsShotMonochromeToning, 0));
}

}  // namespace zel
