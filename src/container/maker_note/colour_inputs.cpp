// What the colour side reads of a maker note: the colour data with their white levels, and some tables that are kept as
// they are.
#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "colour/white_balance/white_balance_record.h"
#include "container/maker_note/colour_data.h"
#include "container/maker_note/colour_data_layouts.h"
#include "container/maker_note/oldest_white_balance.h"
#include "container/maker_note/shot_values.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/store_words.h"

namespace zel {
namespace {

// Callers change the stored record through this pointer and don't store it again. They test it for
// null, so each place that edits the record is skipped when there is none.
ZelWbRecord* StoredRecord(MakerNote& note) {
  return static_cast<ZelWbRecord*>(note.data.EditValue(kZelPropertyWhiteBalanceRecord));
}

// A count and its entries, in a value that has room for `Most` of them.
template <size_t Most, size_t EntryWords>
void StoreTable(MakerNote& note, uint16_t tag, ZelPropertyID property, size_t refusedFrom) {
  // Word 0 is the count, and the check covers all the entries it announces, also those beyond
  // `Most`. With 20 entries of 24 words and room for 13, the tag must hold 2 * (1 + 480) = 962
  // bytes, of which 2 * (1 + 312) = 626 are copied. An empty tag fails the check and stores
  // nothing.
  const ByteView words = note.Tag(tag);
  const size_t count = words.GetOr<uint16_t>(0, 0), stored = std::min(count, Most);
  if (!words.Holds(0, 2 * (1 + count * EntryWords)) || count >= refusedFrom) return;
  std::array<uint16_t, 1 + Most* EntryWords> table = {};
  std::memcpy(table.data(), words.data(), 2 * (1 + stored * EntryWords));
  // The copy brought the recorded count along, which would announce more entries than the table
  // has once some were cut.
  table[0] = static_cast<uint16_t>(stored);
  StoreBytes(note.data, property, table.data(), sizeof table);
}

}  // namespace

// No 16-bit count reaches 65536, so a longer table is cut to 13 entries here. The two below refuse
// a count of 46 or more and store nothing.
void TakeColorTable00A1(MakerNote& note) { StoreTable<13, 24>(note, 0x00A1, kZelPropertyMakerNote00A1Table, 65536); }
void TakeSensorTable00A7(MakerNote& note) { StoreTable<45, 4>(note, 0x00A7, kZelPropertyMakerNote00A7Table, 46); }
void TakeSensorTable00A8(MakerNote& note) { StoreTable<45, 4>(note, 0x00A8, kZelPropertyMakerNote00A8Table, 46); }

void TakeMeasuredColor(MakerNote& note) {
  constexpr uint16_t kMeasured = 6;
  const ByteView words = note.Tag(0x00AA);
  // The five words are one that is passed over and four levels. They are kept only when the shot
  // was taken in mode 6; the levels grow to 32 bits on the way.
  if (!words.Holds(0, 10) || note.Word(kCameraWhiteBalance) != kMeasured) return;
  const uint32_t levels[] = {words.Get<uint16_t>(2), words.Get<uint16_t>(4), words.Get<uint16_t>(6),
                             words.Get<uint16_t>(8)};
  StoreBytes(note.data, kZelPropertyWhiteBalanceMode6Levels, levels, sizeof levels);
}

// Stands in for the full decoding when no layout is known for the camera. Entry n of the list
// belongs to row n, so the zeros have to stay to keep the later rows in place.
void StoreWhiteBalanceRows(ByteView colorData, uint32_t modelID, CZelPropertyContainer& data) {
  // Rows 2 and 3 are left out.
  static constexpr ZelPropertyID kRows[] = {kZelPropertyAsShotWhiteBalanceLevels,
                                            kZelPropertyWhiteBalanceRow1,
                                            0,
                                            0,
                                            kZelPropertyWhiteBalanceRow4,
                                            kZelPropertyWhiteBalanceRow5,
                                            kZelPropertyWhiteBalanceRow6,
                                            kZelPropertyWhiteBalanceRow7,
                                            kZelPropertyWhiteBalanceRow8,
                                            kZelPropertyWhiteBalanceRow9,
                                            kZelPropertyWhiteBalanceRow10,
                                            kZelPropertyWhiteBalanceRow11,
                                            kZelPropertyWhiteBalanceRow12,
                                            kZelPropertyWhiteBalanceRow13,
                                            kZelPropertyWhiteBalanceRow14,
                                            kZelPropertyWhiteBalanceRow15,
                                            kZelPropertyWhiteBalanceRow16,
                                            kZelPropertyWhiteBalanceRow17,
                                            kZelPropertyWhiteBalanceRow18,
                                            kZelPropertyWhiteBalanceRow19,
                                            kZelPropertyWhiteBalanceRow20};
  if (colorData.size() < 2) return;
  uint32_t first = kNoValue, second = kNoValue;
  // The positions depend on the model and on the signed first word of the data. Either one may
  // stay at kNoValue, and that part is then left out.
  ColourDataWordPositions(modelID, colorData.Get<int16_t>(0), &first, &second);
  const auto store = [&](ZelPropertyID property, size_t at) {
    // Each row is checked by itself, so data that end early still give the rows in front of the
    // end. Positions count words, hence the factor of 2.
    if (property == 0 || !colorData.Holds(2 * at, 8)) return;
    int32_t levels[4];
    for (size_t i = 0; i < 4; ++i) levels[i] = colorData.Get<int16_t>(2 * (at + i));
    StoreBytes(data, property, levels, sizeof levels);
  };
  // Rows lie five words apart and the first four are taken. With `first` at 25, row 4 starts at
  // word 25 + 20 = 45, which is byte 90.
  if (first != kNoValue)
    for (size_t row = 0; row < std::size(kRows); ++row) store(kRows[row], first + 5 * row);
  if (second != kNoValue) store(kZelPropertyChannelGains, second);
}

void TakeColorData(MakerNote& note) {
  const ByteView record = note.Tag(0x4001);
  const ColorDataCamera* camera = FindColorDataCamera(note.modelKey);
  if (!camera) {
    StoreWhiteBalanceRows(record, note.modelID, note.data);
    return;
  }
  if (note.modelKey == 0x3080000 || note.modelKey == 0x3640000) Store(note.data, prop::HighlightRangeMode, 1);
  // The levels come before the decoding because that one refuses a record shorter than its layout,
  // while such a record can still tell its white levels. The reference level waits in the note for
  // PublishWhiteLevels.
  note.referenceWhiteLevel = StoreColorDataLevels(record, *camera, note.data);
  if (!DecodeColorDataRecord(record, *camera, note.data)) return;
  // Black levels count on 14 bits; this camera records them four times as large.
  if (camera->layout == kColorData5 && note.modelID == 0x80000254)
    if (auto* levels = static_cast<int32_t*>(note.data.EditValue(kZelPropertyRawBlackLevels)))
      for (int i = 0; i < 4; ++i) levels[i] /= 4;
}

// Needs the record to be in the container already, and takes set 0 as it stands at that moment.
// After TakeNeutralColor has levelled a neutral shot, that would be 1024 four times.
void TakeLevelsOfColorData(MakerNote& note) {
  ZelWbRecord* record = StoredRecord(note);
  if (!record) return;
  int32_t levels[4];
  std::ranges::copy(record->sets[0], levels);
  if (note.modelIndex >= 90 && note.modelIndex < 98) record->words972[1] = record->words972[2] = 0x0800;
  StoreBytes(note.data, kZelPropertyAsShotWhiteBalanceLevels, levels, sizeof levels);
}

// The table is the last 256 words of the tag, whatever stands in front. With 300 words it starts
// at word 44, byte 88. Counting in whole words drops an odd byte at the end.
void TakeSampleConversionTable(MakerNote& note) {
  const bool hasTable = note.modelIndex >= 7 && note.modelIndex <= 17 && note.modelIndex != 10;
  constexpr size_t kWords = 256;
  const ByteView words = note.Tag(0x4002);
  const size_t count = words.size() / 2;
  if (hasTable && count >= kWords && words.Get<uint16_t>(0) > 512)
    StoreBytes(note.data, kZelPropertySampleConversionTable, words.Part(2 * (count - kWords), 2 * kWords));
}

// Must follow the step that stores the record, since the sets are overwritten in place, and
// precede TakeHDRWhiteLevels, which asks for note.neutralColor. Without the tag the flag in the
// note stays as it was.
void TakeNeutralColor(MakerNote& note) {
  const auto neutral = note.Tag(0x4021).TryGet<uint32_t>(4);
  if (!neutral) return;
  note.neutralColor = *neutral != 0;
  Store(note.data, prop::IsNeutralColor, note.neutralColor);
  if (!note.neutralColor) return;
  if (ZelWbRecord* record = StoredRecord(note)) {
    // Equal levels for all four channels favour none of them, so white balance adds no colour of
    // its own.
    for (auto& set : record->sets) std::ranges::fill(set, 1024);
    std::ranges::fill(record->correctionSet, 1024);
    std::ranges::fill(record->alternativeSet, 1024);
  }
  // These values would still carry the automatic brightness and tone curve of the shot, so they
  // are dropped for a neutral one.
  for (const ZelPropertyID id :
       {kZelPropertyAsShotAutoBrightnessOn, kZelPropertyAutoBrightness, kZelPropertyAsShotToneCurveRow})
    note.data.ResetIfHeld(id);
}

void TakeBlock402E(MakerNote& note) {
  constexpr size_t kComplete = 77;  // words; shorter ones lack the two in front
  const ByteView words = note.Tag(0x402E);
  const size_t count = words.size() / 2;
  if (count == 0) return;
  ByteWriter block;
  if (count < kComplete) {
    // Puts the two missing words in front: a 0 and the size in bytes, which counts these two words
    // as well. A tag of 75 words gets 2 * 75 + 4 = 154, the size of a complete block of 77.
    block.Put<uint16_t>(0).Put(static_cast<uint16_t>(2 * count + 4)).PutBytes(words.Part(0, 2 * count).span());
  } else {
    block.PutBytes(words.span());
    const bool lacksSize = !ZelIsHighBitSystemCameraModel(note.modelID) && !ZelIsRecentCompactModel(note.modelID);
    // Models of these two groups keep their own first two words, unless the second is 0. For all
    // others both are replaced, so that the second is the size in bytes.
    if (lacksSize || words.Get<uint16_t>(2) == 0) {
      block.Patch<uint16_t>(0, 0);
      block.Patch(2, static_cast<uint16_t>(words.size()));
    }
  }
  StoreBytes(note.data, kZelPropertyMakerNote402EBlock, block.bytes());
}

void TakeBlock403A(MakerNote& note) {
  const size_t count = note.Tag(0x403A).size() / 2;
  // More than 256 words are refused as a whole and not cut. An odd last byte is dropped.
  if (count <= 256) StoreBytes(note.data, kZelPropertyMakerNote403ABlock, note.Tag(0x403A).Part(0, 2 * count));
}

void TakeBlock4031(MakerNote& note) {
  const ByteView words = note.Tag(0x4031);
  StoreBytes(note.data, kZelPropertyMakerNote4031Block, words.Part(0, words.size() / 2 * 2));
}

void TakeHDRWhiteLevels(MakerNote& note) {
  // Models outside the group have one pair of levels that serves both modes. Those inside may have
  // an HDR pair of their own in the container, so the levels of the colour data must be stored
  // before this runs.
  const bool offers = HasHDRMode(note.modelID), onePair = !ZelIsGen100GroupModel(note.modelID);
  if (offers) {
    // Read before anything is overwritten: for an HDR shot the general levels are replaced below,
    // and the standard pair keeps what they were.
    const int32_t white = note.data.GetOr(prop::WhiteLevel, 4095), clip = note.data.GetOr(prop::ClipLevel, 4095);
    Store(note.data, prop::StandardWhiteLevel, white);
    Store(note.data, prop::StandardClipLevel, clip);
    if (onePair) {
      Store(note.data, prop::HDRWhiteLevel, white);
      Store(note.data, prop::HDRClipLevel, clip);
    }
    if (note.data.GetOr(prop::IsHDRShot, 0) == 1) {
      Store(note.data, prop::WhiteLevel, note.data.GetOr(prop::HDRWhiteLevel, white));
      Store(note.data, prop::ClipLevel, note.data.GetOr(prop::HDRClipLevel, clip));
    }
  }
  // Matters only for models with separate HDR levels: a neutral shot, or a word 22 other than 0,
  // takes the offer away.
  const bool free = !note.neutralColor && note.data.GetOr(prop::MakerNote0093Word22, 0) == 0;
  Store(note.data, prop::OffersHDRMode, offers && (onePair || free));
}

// Runs after TakeColorData, which sets the reference level and whose white levels are replaced at
// the end for one model. A reference of 0 means none and is not published.
void PublishWhiteLevels(MakerNote& note) {
  if (note.data.GetOr(prop::IsSmallRaw, 0) == 1 && !HasPlainSmallRaw(note.modelID) && note.referenceWhiteLevel >= 1)
    Store(note.data, prop::SmallRawWhiteLevel, note.referenceWhiteLevel);

  // This camera tells levels that do not fit its speed.
  if (note.modelID != 0x3970000) return;
  const uint32_t mode = note.data.GetOr(prop::HighlightRangeMode, 1);
  // An unknown speed counts as 0 and so as slow. Speed 200 is slow in mode 2, giving 3158 and a
  // clip level of 12148 / 4 + 1 = 3038; in mode 1 it is not, giving 3968 and 14335 / 4 + 1 = 3584.
  const bool slow = note.data.GetOr(prop::ISOSpeed, 0) < (mode == 2 ? 400 : 200);
  Store(note.data, prop::WhiteLevel, slow ? 3158 : 3968);
  Store(note.data, prop::ClipLevel, ColorDataLevel(slow ? 12148 : 14335));
}

void BuildOldestWhiteBalance(MakerNote& note) {
  if (!IsOldestModel(note.modelID)) return;
  const bool calibrated = note.modelIndex == 2;
  OldestWhiteBalance from;
  // Copies at most `size` bytes and only whole words. A shorter tag leaves the rest of the target
  // as it was.
  const auto copy = [&](uint16_t tag, void* to, size_t size) {
    const ByteView words = note.Tag(tag).Part(0, size);
    if (!words.empty()) std::memcpy(to, words.data(), words.size() / 2 * 2);
  };
  copy(0x00A4, from.presets, sizeof from.presets);
  copy(0x00A5, from.gains, sizeof from.gains);
  copy(0x00AB, from.brightnessFactors, sizeof from.brightnessFactors);
  // The curve is a count followed by pairs of words. A recorded count of 9 is cut to 6, so 2 * (1
  // + 12) = 26 bytes are copied, and the count that came with them is then set to 6.
  const size_t pairs = std::min<size_t>(note.Word({0x00AC, 0}), 6);
  copy(0x00AC, from.brightnessCurve, 2 * (1 + 2 * pairs));
  from.brightnessCurve[0] = static_cast<uint16_t>(pairs);
  from.mode = note.Word(kLegacyWhiteBalanceMode) & 0xFF;
  from.temperature = static_cast<uint16_t>(ToInt(note.data.GetOr(prop::ColorTemperature, 0)));
  from.shift = static_cast<int16_t>(note.Word(kLegacyWhiteBalanceShift));
  from.shiftSelector = note.Word(kLegacyShiftSelector);

  ZelWbRecord record;
  const bool hasPresets = !note.Tag(0x00A4).empty();  // levels of 0 would leave the green of the sensor
  // The record is stored only when the builder succeeds; model index 2 has a builder of its own.
  if (hasPresets && (calibrated ? BuildLegacyWbRecordCalibrated(from, record) : BuildLegacyWbRecord(from, record)))
    StoreBytes(note.data, kZelPropertyWhiteBalanceRecord, &record, sizeof record);
  // Black levels of 0 are stored for these models even when no white-balance record could be
  // built.
  constexpr int32_t kNoBlack[4] = {};
  StoreBytes(note.data, kZelPropertyRawBlackLevels, kNoBlack, sizeof kNoBlack);
}

}  // namespace zel
