/*
 * Turns the elements of several maker-note tags into properties and into fields of the note that
 * the steps share. Plain copies go through a table of rules that StoreWords walks; what depends on
 * the camera model or on several elements is worked out by hand afterwards. The order of the steps
 * counts, because TakeFileSettings leaves offsets in the note that TakeProcessingSettings adds,
 * and some properties are written by more than one step.
 */
#include "camera/model_groups.h"
#include "container/maker_note/shot_values.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/store_words.h"
#include "property/looksets.h"

namespace zel {
namespace {

constexpr uint16_t kNoWord = 0xFFFF;    // marks an unsigned element that the camera left out
constexpr uint16_t kNoNumber = 0x7FFF;  // and a signed one
constexpr uint32_t kNoLong = 0x7FFFFFFF;

// How strong automatic brightness works.
uint32_t AutoBrightnessOf(uint32_t recorded) { return recorded == 1 ? 0 : recorded == 2 ? 2 : 1; }

}  // namespace

void TakeShootingSettings(MakerNote& note) {
  // Elements 11 and 46 have two rules, one that keeps the number and one that makes it a yes or
  // no. A rule without a fourth value has the default 0x10000, which no 16-bit element can equal.
  static constexpr WordRule kRules[] = {
      {3, kZelPropertyRecordingFormat, Form::Word, kNoWord},
      {3, kZelPropertyLensDataFileID, Form::Word, kNoWord},  // until the lens is looked up
      {9, kZelPropertyMakerNote0001Word9, Form::Word, kNoWord},
      {11, kZelPropertyIsLooksetVariant1, Form::IsOne, kNoWord},
      {11, kZelPropertyAsShotLooksetVariant, Form::Word, kNoWord},
      {13, kZelPropertyLooksetContrast, Form::SignedReal, kNoNumber},
      {14, kZelPropertyLooksetColor2, Form::SignedReal, kNoNumber},
      {15, kZelPropertySharpnessStrength, Form::SignedReal, kNoNumber},
      {17, kZelPropertyMakerNote0001Word17, Form::Word, kNoWord},
      {23, kZelPropertyLongestFocalLength, Form::Word},
      {25, kZelPropertyFocalLengthDivisor, Form::Word},
      {26, kZelPropertyOpenAperture, Form::Word},
      {27, kZelPropertySecondAperture, Form::Word},
      {42, kZelPropertyLooksetColor1, Form::SignedReal, kNoNumber},
      {46, kZelPropertyRawSizeIndex, Form::Word, kNoWord},
      {46, kZelPropertyIsSmallRaw, Form::NotZero, kNoWord},
      {50, kZelPropertyIsSeriesShot, Form::IsOne},
      {51, kZelPropertyAsShotToneCurveRow, Form::Word, kNoNumber},
      {52, kZelPropertyIsHDRShot, Form::Word, kNoWord},
  };
  // StoreWords hands over the raw bytes of a double or an int32_t, so a property of an unfitting
  // type has to stop the build.
  static_assert(FormsFit(kRules));
  const ByteView words = note.Tag(0x0001);
  StoreWords(note.data, words, kRules);
  const auto word = [words](size_t index) { return words.TryGet<uint16_t>(2 * index); };
  const auto recorded = [words](size_t index) { return words.GetOr<uint16_t>(2 * index, kNoWord); };

  const uint16_t variant = recorded(11), effect = recorded(40);
  // Missing elements read as kNoWord and match no case. The effect has the last word: variant 7
  // gives 2, but together with effect 5 it ends as 1.
  uint32_t monochrome = variant == 6 || variant == 14 ? 1 : variant == 7 ? 2 : 0;
  monochrome = effect == 4 ? 2 : effect == 5 ? 1 : monochrome;
  if (variant != kNoWord || effect != kNoWord) Store(note.data, prop::AsShotMonochromeMode, monochrome);

  if (const uint16_t mode = recorded(20); mode != kNoWord) {
    // Element 20 is the mode itself for variant 1 alone. Otherwise the variant stands in with the
    // top bit set: 6 gives 0x8006, a missing one 0x8000.
    note.shootingMode = variant == 1 ? mode : (variant == kNoWord ? 0 : variant) | 0x8000;
    Store(note.data, prop::ShootingMode, note.shootingMode);
  }
  if (const auto lens = word(22)) note.lensID = *lens;
  if (const auto longest = word(23)) note.longFocalLength = *longest;
  if (const auto shortest = word(24)) {
    // The long end must be in the note before this comparison. Equal ends store 0 as the shortest
    // length, so 50 and 50 give 0.
    note.shortFocalLength = *shortest == note.longFocalLength ? 0 : *shortest;
    Store(note.data, prop::ShortestFocalLength, note.shortFocalLength);
  }
  if (const auto aperture = word(26)) {
    // Code 60 gives 20/10 and thus 200. A code outside the table gives 0/1, so the result is 0
    // without a division by zero.
    uint32_t numerator = 0, denominator = 1;
    LookupFNumber(&numerator, &denominator, *aperture);
    Store(note.data, prop::OpenFNumberTimesHundred, numerator * 100 / denominator);
  }
  // Comes after the rules because it replaces the recording format that element 3 gave: size 2
  // stores 20, any other recorded size 1.
  if (const uint16_t size = recorded(46); size != kNoWord) Store(note.data, prop::RecordingFormat, size == 2 ? 20 : 1);
}

void TakeBrightnessTargets(MakerNote& note) {
  static constexpr WordRule kRules[] = {
      {0, kZelPropertyAutoBrightnessTargetWeight0, Form::Word, kNoWord},
      {1, kZelPropertyAutoBrightnessTargetWeight1, Form::Word, kNoWord},
  };
  static_assert(FormsFit(kRules));
  StoreWords(note.data, note.Tag(0x0003), kRules);
}

void TakeShotSettings(MakerNote& note) {
  static constexpr WordRule kRules[] = {
      {2, kZelPropertyAutoBrightnessFaceLimit, Form::Signed, kNoNumber},
      {5, kZelPropertyMakerNote0004Word5, Form::Word},
      {7, kZelPropertyAsShotWhiteBalanceMode, Form::Word, kNoWord},
      {10, kZelPropertyMakerNote0004Word10, Form::Word},
      {21, kZelPropertyShotAperture, Form::Word},
      {23, kZelPropertyAutoBrightnessLift, Form::Word, kNoWord},
      {24, kZelPropertyMakerNote0004Word24, Form::Word},
  };
  static_assert(FormsFit(kRules));
  const ByteView words = note.Tag(0x0004);
  StoreWords(note.data, words, kRules);
  // The turns lie in different places, given here in bytes: element 1 for high-bit models, element
  // 12 for the others.
  const bool highBit = ZelIsHighBitSystemCameraModel(note.modelID);
  const auto turns = words.TryGet<int16_t>(highBit ? 2 : 24);
  if (!turns) return;
  // Here the turns are the upper byte. The cast to unsigned precedes the shift so that no sign is
  // carried down: 0x0300 gives 3, and 0xFF00 gives 255 instead of -1.
  const int32_t recorded = ZelIsOtherIdSystemCameraModel(note.modelID) ? 0 : static_cast<uint16_t>(*turns) >> 8;
  Store(note.data, prop::AsShotQuarterTurns, highBit ? *turns : recorded);
}

void TakeRotation(MakerNote& note) {
  const auto degrees = note.Tag(0x0016).TryGet<uint32_t>(0);
  if (!degrees) return;
  // TakeShotSettings fills the same property. Here 270 degrees give 3, and angles outside these
  // three give 0.
  const bool known = *degrees == 90 || *degrees == 180 || *degrees == 270;
  Store(note.data, prop::AsShotQuarterTurns, known ? *degrees / 90 : 0);
}

void TakeWord001D(MakerNote& note) {
  static constexpr WordRule kRules[] = {{2, kZelPropertyMakerNote001DWord2, Form::Word, kNoWord}};
  static_assert(FormsFit(kRules));
  StoreWords(note.data, note.Tag(0x001D), kRules);
}

void TakeFileSettings(MakerNote& note) {
  // Lens shift and tilt come in tenths, so -35 becomes -3.5, while the two rotations are taken
  // unscaled.
  static constexpr WordRule kRules[] = {
      {3, kZelPropertyLegacyWhiteBalanceSelector, Form::Word},
      {4, kZelPropertyLegacyWhiteBalanceShift, Form::Word},
      {14, kZelPropertyAsShotMonochromeFilter, Form::Word, kNoWord},
      {15, kZelPropertyAsShotMonochromeToning, Form::Word, kNoWord},
      {16, kZelPropertyCoarseSubjectDistance, Form::Word},
      {20, kZelPropertyRecordedSubjectDistance, Form::Word},
      {22, kZelPropertyMakerNote0093Word22, Form::Signed},
      {26, kZelPropertyTeleconverterKind, Form::Word, kNoWord},
      {28, kZelPropertyFocalPositionIndex, Form::Word},
      {29, kZelPropertyLensState, Form::Word},
      {39, kZelPropertyLensShift, Form::SignedTenths},
      {40, kZelPropertyLensTilt, Form::SignedTenths},
      {41, kZelPropertyLensRotation, Form::SignedReal},
      {42, kZelPropertyLensTiltRotation, Form::SignedReal},
      {45, kZelPropertyMakerNote0093Word45, Form::Word, kNoNumber},
      {56, kZelPropertyMakerNote0093Word56, Form::Word},
      {59, kZelPropertyMakerNote0093Flag59, Form::IsOne},
      {63, kZelPropertyMakerNote0093Word63, Form::Word},
      {67, kZelPropertyHasBaseDistortion, Form::NotZero},
  };
  static_assert(FormsFit(kRules));
  const ByteView words = note.Tag(0x0093);
  StoreWords(note.data, words, kRules);

  if (const auto custom = words.TryGet<uint16_t>(2 * 8); custom && IsOldestModel(note.modelID))
    Store(note.data, prop::MakerNote0099Entry202, *custom);
  // Only one of the two shifts is in use.
  const uint16_t selector = words.GetOr<uint16_t>(2 * 9, 0);
  // TakeProcessingSettings adds these offsets to its own shifts, so this step has to run before
  // it. With a selector other than 1 or 2 both fields keep what they held.
  if (selector == 1) note.temperatureOffset = words.GetOr<int16_t>(2 * 12, 0);
  if (selector == 2) note.tintOffset = words.GetOr<int16_t>(2 * 13, 0);
  if (const auto distance = words.TryGet<int16_t>(2 * 16)) note.focusDistance = FocusDistance(*distance);
}

void TakeProcessingSettings(MakerNote& note) {
  static constexpr WordRule kRules[] = {
      {1, kZelPropertyAsShotCameraToneTables, Form::Word},
      {2, kZelPropertySharpnessStrength, Form::SignedReal, kNoNumber},
      {9, kZelPropertyColorTemperature, Form::Real},
      {14, kZelPropertySharpnessFineness, Form::Real, kNoWord},
      {15, kZelPropertySharpnessThreshold, Form::Real, kNoWord},
  };
  static_assert(FormsFit(kRules));
  const ByteView words = note.Tag(0x00A0);
  StoreWords(note.data, words, kRules);

  if (const auto lookset = words.TryGet<uint16_t>(2 * 10)) {
    note.looksetID = *lookset;
    // An id in neither group stays in the note, but kNoValue is handed on as the as-shot Lookset.
    const bool known = IsUserLookset(*lookset) || IsBuiltInLookset(*lookset);
    StoreAsShotLookset(note, known ? *lookset : kNoValue);
    Store(note.data, prop::LooksetID, kLooksetAsShot);
  }
  // A recorded 3 with an offset of -1 stores 2. Without the element the offset is not stored
  // either.
  if (const auto shift = words.TryGet<int16_t>(2 * 12))
    Store(note.data, prop::AsShotTemperatureShift, *shift + note.temperatureOffset);
  if (const auto shift = words.TryGet<int16_t>(2 * 13))
    Store(note.data, prop::AsShotTintShift, *shift + note.tintOffset);
  if (const auto edit = words.TryGet<uint16_t>(2 * 17)) {
    note.colorEdited = *edit != kNoWord;
    Store(note.data, prop::HasColorEdit, note.colorEdited);
  }
}

// Cameras with a fixed lens keep the shift in one of three places.
void TakeWhiteBalanceShift(MakerNote& note) {
  // Cameras that return here keep the shifts TakeProcessingSettings stored. For the others both
  // are written below, as 0 where none of the places holds one.
  if (ZelIsSystemCameraModel(note.modelID) || note.setter.makerNoteWord3F != 0) return;
  const ByteView words = note.Tag(0x002E);
  const auto set = [](std::optional<int16_t> value) { return value && *value != 0 && *value != kNoNumber; };
  const auto word = [words](size_t index) { return words.TryGet<int16_t>(2 * index); };
  const auto first = word(1), second = word(2), single = word(7), pair0 = word(15), pair1 = word(16);

  int32_t temperature = 0, tint = 0;
  if (first && second) {
    // The first pair counts when neither half is the marker and at least one differs from 0, so 0
    // and 3 give a tint of 3. Otherwise the single value is tried, then the last pair.
    if (*first != kNoNumber && *second != kNoNumber && (*first != 0 || *second != 0)) {
      temperature = *first;
      tint = *second;
    } else if (set(single)) {
      temperature = *single;
    } else if (pair0 && *pair0 != kNoNumber) {
      // A temperature of 0 is accepted here so that the tint beside it still counts: 0 and -2 give
      // a tint of -2.
      temperature = *pair0;
      if (set(pair1)) tint = *pair1;
    }
  }
  Store(note.data, prop::AsShotTemperatureShift, temperature);
  Store(note.data, prop::AsShotTintShift, tint);
}

void TakeSeriesMark(MakerNote& note) {
  // Eight 32-bit elements from the fourth on, bytes 12 to 43, stored as one block or not at all.
  constexpr size_t kFrom = 3 * 4, kSize = 8 * 4;
  if (const ByteView longs = note.Tag(0x0032); longs.Holds(0, kFrom + kSize))
    StoreBytes(note.data, kZelPropertySeriesMark, longs.Part(kFrom, kSize));
}

void TakeLightingSettings(MakerNote& note) {
  const ByteView longs = note.Tag(0x4018);
  if (const auto strength = longs.TryGet<uint32_t>(4 * 2))
    Store(note.data, prop::AutoBrightness, AutoBrightnessOf(*strength));
  if (HasOlderElectronics(note.modelID)) return;
  if (const auto range = longs.TryGet<uint32_t>(4 * 3)) {
    Store(note.data, prop::RecordedHighlightRangeMode, *range);
    Store(note.data, prop::HighlightRangeMode, *range == 1 || *range == 2 ? 2 : 1);
  }
  if (const auto custom = longs.TryGet<uint32_t>(4 * 5)) Store(note.data, prop::MakerNote0099Entry202, *custom);
}

void TakeCorrectionSwitches(MakerNote& note) {
  const ByteView longs = note.Tag(0x4016);
  const auto isOne = [longs](size_t index) { return longs.GetOr<uint32_t>(4 * index, 0) == 1; };
  if (const auto word = longs.TryGet<uint32_t>(4 * 1);
      word && (IsMiddleCompactModel(note.modelID) || ZelIsRecentCompactModel(note.modelID)))
    Store(note.data, prop::MakerNote4016Word1, *word);
  // A tag too short for element 4 leaves this property alone, whereas restoration below is stored
  // in either case and counts as off when missing.
  if (longs.Holds(4 * 4, 4)) Store(note.data, prop::AsShotAutoBrightnessOn, isOne(4));
  Store(note.data, prop::AsShotRestorationOn, isOne(9));
}

void TakeGamutSettings(MakerNote& note) {
  const ByteView longs = note.Tag(0x4026);
  const auto take = [&](size_t index, auto property, auto valueOf) {
    // A missing element reads as the marker, so one test skips both cases.
    const uint32_t value = longs.GetOr<uint32_t>(4 * index, kNoLong);
    if (value != kNoLong) Store(note.data, property, valueOf(value));
  };
  const auto same = [](uint32_t value) { return value; };
  take(6, prop::AsShotGamutValue1, same);
  take(7, prop::AsShotGamutValue2, same);
  take(8, prop::AsShotGamutValue3, same);
  take(9, prop::AsShotGamutMatrixCode, [](uint32_t v) -> uint32_t { return v == 1 ? 0x51 : 0x50; });
  take(10, prop::AsShotGamutColorSpace, [](uint32_t v) -> uint32_t { return v == 1 ? 2 : 1; });
  take(11, prop::AsShotUseGamutTable, [](uint32_t v) -> uint32_t { return v == 1; });
  // Set on each call, so a missing or left-out element clears it.
  note.combinedShot = longs.GetOr<uint32_t>(4 * 11, kNoLong) == 1;
}

void TakeFrameSeries(MakerNote& note) {
  const ByteView longs = note.Tag(0x403F);
  if (longs.GetOr<uint32_t>(4 * 2, 0) == 0) return;
  // Needs no length check: a nonzero element 2 shows that the tag reaches past element 1.
  Store(note.data, prop::DefaultFrameIndex, longs.Get<uint32_t>(4 * 1));
  Store(note.data, prop::IsMultiFrameRaw, 1);
}

void TakeUserData(MakerNote& note) {
  const ByteView words = note.Tag(0x4049);
  // The length is tested first because Get reads up to byte 7. One nonzero word among the three is
  // enough.
  note.userData = words.Holds(0, 8) && (words.Get<uint16_t>(2) | words.Get<uint16_t>(4) | words.Get<uint16_t>(6));
}

// Replaces the distance that TakeFileSettings took from element 20, so for cameras with a fixed
// lens it has to run later.
void TakeFixedLensDistance(MakerNote& note) {
  if (!ZelIsSystemCameraModel(note.modelID))
    Store(note.data, prop::RecordedSubjectDistance, note.Word(kSubjectDistance));
}

}  // namespace zel
