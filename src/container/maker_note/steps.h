// The steps of the maker-note conversion. The table in conversion.cpp gives their order; each runs on the value of its
// tag and leaves alone what that value does not hold.
#pragma once

#include "container/maker_note/conversion.h"

namespace zel {

// How the shot was taken (shooting_settings.cpp).
void TakeShootingSettings(MakerNote& note);    // 0x0001
void TakeBrightnessTargets(MakerNote& note);   // 0x0003
void TakeShotSettings(MakerNote& note);        // 0x0004
void TakeRotation(MakerNote& note);            // 0x0016
void TakeWord001D(MakerNote& note);            // 0x001D
void TakeFileSettings(MakerNote& note);        // 0x0093
void TakeProcessingSettings(MakerNote& note);  // 0x00A0
void TakeWhiteBalanceShift(MakerNote& note);   // 0x002E
void TakeSeriesMark(MakerNote& note);          // 0x0032
void TakeLightingSettings(MakerNote& note);    // 0x4018
void TakeCorrectionSwitches(MakerNote& note);  // 0x4016
void TakeGamutSettings(MakerNote& note);       // 0x4026
void TakeFrameSeries(MakerNote& note);         // 0x403F
void TakeUserData(MakerNote& note);            // 0x4049
void TakeFixedLensDistance(MakerNote& note);   // after all of them
void TakeCustomFunctions(MakerNote& note);     // 0x0099 (custom_functions.cpp)

// Which part of the sensor the picture shows (aspect.cpp).
void TakeAspect(MakerNote& note);       // 0x009A
void TakeCropMargins(MakerNote& note);  // 0x0098
void PublishAspect(MakerNote& note);
tagZelRect CroppedRectangle(const MakerNote& note);
void PublishCropRectangle(MakerNote& note);

// Which lens it was, and what it tells about itself (lens_identification.cpp).
void IdentifyLens(MakerNote& note);         // 0x0001, 0x0002, 0x000D
void TakeUpperLensID(MakerNote& note);      // 0x0093
void FindRestorationFile(MakerNote& note);  // after the lens id
void TakeDustData(MakerNote& note);         // 0x0097
void TakeLensRecord(MakerNote& note);       // 0x4015
void ClearLensSwitchesForModel(MakerNote& note);
void TakeManufacturingData(MakerNote& note);  // 0x4033
void PublishLens(MakerNote& note);            // after all of them

// Colour and white balance (colour_inputs.cpp).
void TakeColorTable00A1(MakerNote& note);
void TakeSensorTable00A7(MakerNote& note);
void TakeSensorTable00A8(MakerNote& note);
void TakeMeasuredColor(MakerNote& note);  // 0x00AA
void StoreWhiteBalanceRows(ByteView colorData, uint32_t modelID, CZelPropertyContainer& data);
void TakeColorData(MakerNote& note);              // 0x4001
void TakeLevelsOfColorData(MakerNote& note);      // what follows from its record
void TakeSampleConversionTable(MakerNote& note);  // 0x4002
void TakeNeutralColor(MakerNote& note);           // 0x4021
void TakeBlock402E(MakerNote& note);
void TakeBlock403A(MakerNote& note);
void TakeBlock4031(MakerNote& note);
void TakeHDRWhiteLevels(MakerNote& note);
void PublishWhiteLevels(MakerNote& note);
void BuildOldestWhiteBalance(MakerNote& note);  // 0x00A4, 0x00A5, 0x00AB, 0x00AC

// The Lookset for which "as shot" stands, also outside HDR mode.
void StoreAsShotLookset(MakerNote& note, uint32_t lookset);

// Looksets (looksets.cpp, oldest_looksets.cpp).
void ForgetOldestValues(MakerNote& note);
void TakeUserLooksetBase(MakerNote& note);       // 0x4008
void TakeNestedLooksetBase(MakerNote& note);     // 0x4009
void TakePresetBlock(MakerNote& note);           // 0x4005
void TakeLargePresetBlock(MakerNote& note);      // 0x404C
void TakeSeparatePresetCurves(MakerNote& note);  // 0x404D
void TakeMovieLooksetDetails(MakerNote& note);
void TakeWhiteLevelBias(MakerNote& note);
void TakeOldestLooksets(MakerNote& note);  // 0x4003

}  // namespace zel
