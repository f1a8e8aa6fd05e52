/*
 * Holds two tables for the tests of the laws: the values to try for each property, and the cases
 * in which a law is not asked of a property. Small helpers turn typed records into a Value, which
 * carries the raw bytes of the property and a text for messages. Settings() builds its list at the
 * first call and hands out the same object from then on. IsExempt() searches the other table by
 * law, by property and last by a test of the photo and the request. The two tables meet only in
 * the property ids, so a row for a new id falls under no exemption until one names it.
 */
#include "tests/api/laws/settings.h"

#include <algorithm>
#include <array>

#include "property/preset_records.h"

namespace zel::test::laws {
namespace {

// The record must have the very type that the property expects, as Value copies its bytes
// unchecked. Axis(10, -6, 2) reads as "10.000000, -6.000000, 2.000000", since std::to_string
// writes six decimals.
Value Axis(double hue, double saturation, double luminance) {
  return {ZelHueAxisChange{hue, saturation, luminance},
          std::to_string(hue) + ", " + std::to_string(saturation) + ", " + std::to_string(luminance)};
}

// The master curve through one point in its middle.
Value CurveThrough(uint32_t y) {
  // The number in front of the points goes with how many are listed: 2 here, 3 in the bent curve.
  // Whoever adds a point must raise it too.
  const ZelToneCurve straight{8, 0, 255, 0, 255, 2, {{0, 0}, {255, 255}}};
  const ZelToneCurve bent{8, 0, 255, 0, 255, 3, {{0, 0}, {128, y}, {255, 255}}};
  // The three other curves stay straight, so that a change in the picture comes from the master
  // curve alone. CurveThrough(160) lifts the middle from 128, CurveThrough(105) lowers it.
  return {ZelToneCurveSet{0, 0, bent, straight, straight, straight}, "128 to " + std::to_string(y)};
}

// The levels of the look, with another white or middle.
Value Levels(double white, double middle) {
  // Begins with the default levels, so that a row differs from them in white and middle and in
  // nothing else.
  ZelLevelRecord record{kZelDefaultPresetLevels, 0, {}};
  record.levels.white = white, record.levels.middle = middle;
  return {record, "white " + std::to_string(white) + ", middle " + std::to_string(middle)};
}

// What the sensor counted at a place that is to be grey.
Value Clicked(uint32_t red, uint32_t blue) {
  // The array deduces its type from its elements, which must all agree: hence 14u and not 14. The
  // two 4000 are the same in every sample, so only red and blue shift the balance between
  // Clicked(3000, 2000) and Clicked(1900, 2700).
  return {std::array{14u, red, 4000u, 4000u, blue}, "red " + std::to_string(red) + ", blue " + std::to_string(blue)};
}

// Goes through the constructor for records to keep the two bytes of an int16_t. A bare int16_t
// would suit the constructors for uint32_t and double equally well and would not compile.
Value Row(int16_t row) { return {row, std::to_string(row)}; }

// The white balance mode in which the clicked sample counts. It stands among the needs of that
// row, to be set before the sample.
constexpr uint32_t kClickedBalance = 0xFFFFFFFF;
// Gives a name to the last member of a row. Rows that leave it out get false; a row without needs
// writes {} to reach it.
constexpr bool kSwitched = true;

// Law, setting and condition must all fit before a row lets anything off.
struct Exemption {
  Law law;
  std::vector<ZelPropertyID> settings;
  // A plain function pointer: a lambda given here may not capture anything. It is called without a
  // check for null, so every row needs one.
  bool (*when)(const Photo&, const Request&);
  const char* reason;
};

bool Always(const Photo&, const Request&) { return true; }

bool IsReduced(const Photo&, const Request& request) {
  // The road is asked as well as the divisor, because a half preview with a divisor of 1 is
  // reduced too.
  return request.divisor != 1 || request.road == Request::Road::HalfPreview;
}

// One setting may stand in several rows. Chrominance noise reduction is let off ExactPart for
// picture files, Silence in the fast demosaicing of raw photos, and Reducing everywhere. One
// fitting row is enough, so their order has no effect.
const Exemption kExemptions[] = {
    {Law::Silence,
     {kZelPropertyChromaticAberrationCorrection, kZelPropertyChromaticAberrationRed,
      kZelPropertyChromaticAberrationBlue, kZelPropertyRestorationAmount},
     IsReduced,
     "small pictures go without them"},
    {Law::Reducing,
     {kZelPropertyChromaticAberrationCorrection, kZelPropertyChromaticAberrationRed,
      kZelPropertyChromaticAberrationBlue, kZelPropertyRestorationAmount},
     Always,
     "small pictures go without them"},
    {Law::Silence,
     {kZelPropertySubjectDistance, kZelPropertyPurpleFringeCorrection},
     Always,
     "the lens has the same points at every distance, and the scene has no purple seam"},
    {Law::ExactPart,
     {kZelPropertyChrominanceNoiseReduction},
     [](const Photo& photo, const Request&) { return photo.Has(kPictureFile); },
     "it draws other neighbours in a part of a picture file"},
    {Law::Silence,
     {kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction},
     [](const Photo& photo, const Request& request) {
       // Full size only: a fast request with a divisor of 2 gets nothing from this row.
       return photo.Has(kRaw) && request.road == Request::Road::FastDemosaic && request.divisor == 1;
     },
     "the fast demosaicing has no filter against noise"},
    {Law::Reducing,
     {kZelPropertyChrominanceNoiseReduction, kZelPropertyColorMoireReduction},
     Always,
     "their reach counts in pixels of the result"},
    {Law::ExactPart, {kZelPropertyColorMoireReduction}, Always, "it works in blocks that begin with the part"},
    {Law::ExactPart, {kZelPropertyOutputSharpness}, Always, "it leaves out the outermost pixels of what it gets"},
    {Law::Reducing, {kZelPropertyOutputSharpness}, Always, "it is weaker in small pictures, and its overshoot clips"},
    {Law::Silence,
     {kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold},
     IsReduced,
     "below full size the finished picture is sharpened, by the strength alone"},
    {Law::Combining,
     {kZelPropertyAutoBrightness},
     Always,
     "it is made for one shot, and the second level goes without"},
};

}  // namespace

// Fills the first two members of a Setting from one word, so that name and id cannot drift apart:
// SETTING(Shadow) becomes "Shadow", kZelPropertyShadow.
#define SETTING(name) #name, kZelProperty##name

const std::vector<Setting>& Settings() {
  // The literal decides how many bytes are written: 90u makes a uint32_t of four, 7.0 a double of
  // eight. A plain 90 would fit both constructors and not compile. An id does not identify a row:
  // OutputSharpness has one for raw photos, which needs SharpnessMode at 0 first, and one for
  // picture files.
  static const std::vector<Setting> settings = {
      {SETTING(RawSizeCode), kRawSizes, {3u, 2u, 1u}},
      {SETTING(Orientation), kAnyPhoto, {90u, 180u, 270u, 0u}},
      {SETTING(FineRotation), kAnyPhoto, {7.0, 0.5, -3.0, -30.0, 0.0}},
      {SETTING(HDRMode), kHdrMode, {1u, 0u}},
      {SETTING(ColorSpace), kAnyPhoto, {2u, 3u, 1u}},
      {SETTING(LooksetID), kRaw, {134u, 131u, 130u, 132u, 240u}},
      {SETTING(LooksetContrast), kRaw, {4.0, -2.0, 0.0}},
      {SETTING(LooksetColor1), kRaw, {4.0, -2.0, 0.0}},
      {SETTING(LooksetColor2), kRaw, {-4.0, 2.0, 0.0}},
      {SETTING(MonochromeToning), kRaw, {1u, 3u, 0u}, {{kZelPropertyLooksetID, 134u}}},
      {SETTING(MonochromeFilter), kRaw, {3u, 1u, 0u}, {{kZelPropertyLooksetID, 134u}}},
      {SETTING(LinearTone), kRaw, {1u, 0u}},
      {SETTING(LevelRecord), kRaw, {Levels(9000, 700), Levels(16383, 1500)}},
      {SETTING(ExposureCompensation), kRaw, {-1.0, 0.3, -0.3, 0.0}},
      {SETTING(WhiteBalanceMode), kColourData, {9u, 255u}, {{kZelPropertyColorTemperature, 3500.0}}},
      {SETTING(ColorTemperature), kColourData, {3500.0, 7000.0}, {{kZelPropertyWhiteBalanceMode, 9u}}},
      {SETTING(ClickWhiteBalanceSample),
       kColourData,
       {Clicked(3000, 2000), Clicked(1900, 2700)},
       {{kZelPropertyWhiteBalanceMode, kClickedBalance}}},
      {SETTING(TintShift), kColourData, {6.0, -4.0, 0.0}},
      {SETTING(TemperatureShift), kColourData, {6.0, -4.0, 0.0}},
      {SETTING(ToneCurveSet), kAnyPhoto, {CurveThrough(160), CurveThrough(105)}},
      {SETTING(ToneCurveBrightness), kAnyPhoto, {40.0, -15.0, 0.0}},
      {SETTING(ToneCurveContrast), kAnyPhoto, {30.0, -15.0, 0.0}},
      {SETTING(HueRotation), kAnyPhoto, {30.0, -10.0, 0.0}},
      {SETTING(Saturation), kAnyPhoto, {0.0, 130.0, 100.0}},
      {SETTING(ColorAdjustRed), kAnyPhoto, {Axis(10, -6, 2), Axis(0, 0, 0)}},
      {SETTING(ColorAdjustOrange), kAnyPhoto, {Axis(-10, -6, 2), Axis(0, 3, 0)}},
      {SETTING(ColorAdjustYellow), kAnyPhoto, {Axis(10, -6, -2), Axis(0, 0, 0)}},
      {SETTING(ColorAdjustGreen), kAnyPhoto, {Axis(10, -6, 2), Axis(0, 3, -2)}},
      {SETTING(ColorAdjustAqua), kAnyPhoto, {Axis(-10, -6, 2), Axis(0, 0, 0)}},
      {SETTING(ColorAdjustBlue), kAnyPhoto, {Axis(-10, -6, -2), Axis(0, 0, 0)}},
      {SETTING(ColorAdjustPurple), kAnyPhoto, {Axis(10, -6, -2), Axis(0, 3, 0)}},
      {SETTING(ColorAdjustMagenta), kAnyPhoto, {Axis(-10, -6, 2), Axis(0, 0, 0)}},
      {SETTING(Shadow), kRaw, {4.0, 1.0, -3.0, 0.0}},
      {SETTING(Highlight), kRaw, {-4.0, -1.0, 3.0, 0.0}},
      {SETTING(AutoBrightness), kAutoBrightness, {2u, 0u}, {}, kSwitched},
      {SETTING(ToneCurveRow), kCurveRows, {Row(4), Row(1), Row(0)}},
      {SETTING(SharpnessMode), kRaw, {0u, 1u}, {{kZelPropertyOutputSharpness, 8.0}}},
      {SETTING(SharpnessStrength), kRaw, {8.0, 1.0, 0.0}},
      {SETTING(SharpnessFineness), kRaw, {5.0, 1.0}, {{kZelPropertySharpnessStrength, 10.0}}},
      {SETTING(SharpnessThreshold), kRaw, {10.0, 2.0, 0.0}, {{kZelPropertySharpnessStrength, 10.0}}},
      {SETTING(OutputSharpness), kRaw, {8.0, 2.0}, {{kZelPropertySharpnessMode, 0u}}},
      {SETTING(OutputSharpness), kPictureFile, {10.0, 3.0, 0.0}},
      {SETTING(LuminanceNoiseReduction), kAnyPhoto, {15.0, 4.0, 0.0}},
      {SETTING(ChrominanceNoiseReduction), kAnyPhoto, {15.0, 4.0, 0.0}},
      {SETTING(ColorMoireReduction), kAnyPhoto, {5u, 2u}, {}, kSwitched},
      {SETTING(VignettingCorrection), kLens, {100.0, 40.0, 0.0}, {}, kSwitched},
      {SETTING(DistortionCorrection), kLens, {100.0, 45.0, -20.0, 0.0}, {}, kSwitched},
      {SETTING(ChromaticAberrationCorrection), kLens, {100.0, 30.0}, {}, kSwitched},
      {SETTING(ChromaticAberrationRed), kLens, {10.0, -4.0, 0.0}, {{kZelPropertyChromaticAberrationCorrection, 100.0}}},
      {SETTING(ChromaticAberrationBlue),
       kLens,
       {-10.0, 4.0, 0.0},
       {{kZelPropertyChromaticAberrationCorrection, 100.0}}},
      {SETTING(PurpleFringeCorrection), kLens, {1u, 0u}},
      {SETTING(SubjectDistance), kLens, {0.0, 10.0}},
      {SETTING(RestorationAmount), kLens, {100.0, 30.0}, {}, kSwitched},
  };
  return settings;
}

bool IsExempt(Law law, ZelPropertyID setting, const Photo& photo, const Request& request) {
  // The condition runs last, once law and setting fit. SharpnessFineness under Law::Silence is
  // exempt at a divisor of 2, but not at 1 on the normal road. No row names Part or Turning, so
  // for these the answer is false for every setting.
  return std::ranges::any_of(kExemptions, [&](const Exemption& exemption) {
    return exemption.law == law && std::ranges::count(exemption.settings, setting) != 0 &&
           exemption.when(photo, request);
  });
}

}  // namespace zel::test::laws
