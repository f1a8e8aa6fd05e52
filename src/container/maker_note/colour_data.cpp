/*
 * Turns the colour record of a maker note into the white balance record and its companion blocks
 * in the property container. DecodeColorDataRecord checks the length, copies the common parts from
 * the places that the ColorDataLayout gives, corrects what single layouts store differently, and
 * then stores the companions and the record. ColorDataWords hides the table that RAW movies leave
 * out, so the same places serve both. StoreColorDataLevels works on its own and reads white and
 * clip levels from places that the camera gives.
 */
#include "container/maker_note/colour_data.h"

#include <algorithm>

#include "colour/white_balance/white_balance.h"
#include "colour/white_balance/white_balance_levels.h"
#include "container/maker_note/colour_data_layouts.h"
#include "container/maker_note/store_words.h"

namespace zel {
namespace {

// The words of a record. RAW movies leave out a table in its middle; whoever asks does not notice.
class ColorDataWords {
 public:
  static constexpr uint32_t kTable = 0x65C, kTableBytes = 0x494;

  ColorDataWords(ByteView record, bool withoutTable) : record_(record), withoutTable_(withoutTable) {}

  uint16_t At(uint32_t place) const {
    // Places are in bytes of the full record. Without the table those behind it move down: 0x104C
    // is read at 0xBB8. A place inside the table would hit unrelated words, so callers must not
    // ask for one then. Beyond the end of the record the result is 0.
    return record_.GetOr<uint16_t>(withoutTable_ && place >= kTable ? place - kTableBytes : place, 0);
  }
  int16_t Signed(uint32_t place) const { return static_cast<int16_t>(At(place)); }
  // Copies `count` words; 32-bit numbers take them with their sign.
  template <class T>
  void Copy(T* to, uint32_t from, int count) const {
    for (int i = 0; i < count; ++i) to[i] = static_cast<T>(Signed(from + 2 * i));
  }
  bool Holds(uint32_t words) const { return record_.Holds(0, 2 * uint64_t{words}); }

 private:
  ByteView record_;
  bool withoutTable_;
};

// Numbers of 16 and 32 bits in a companion block, by their place in bytes.
template <size_t Bytes>
struct Block {
  uint8_t bytes[Bytes] = {};

  void Put(size_t at, uint16_t value) { StoreAs(bytes + at, value); }
  void PutLong(size_t at, uint32_t value) { StoreAs(bytes + at, value); }
  void PutWords(size_t at, const ColorDataWords& words, uint32_t from, int count) {
    for (int i = 0; i < count; ++i) Put(at + 2 * i, words.At(from + 2 * i));
  }
  void PutLongs(size_t at, const ColorDataWords& words, uint32_t from, int count) {
    for (int i = 0; i < count; ++i) PutLong(at + 4 * i, words.At(from + 2 * i));
  }
  void Store(CZelPropertyContainer& data, ZelPropertyID id) const { StoreBytes(data, id, bytes, Bytes); }
};

void StoreFourNumbers(CZelPropertyContainer& data, ZelPropertyID id, const ColorDataWords& words, uint32_t from) {
  int32_t numbers[4] = {};
  if (from != 0) words.Copy(numbers, from, 4);
  StoreBytes(data, id, numbers, sizeof numbers);
}

void CopyTemperatures(ZelWbTempTable& rows, const ColorDataWords& words, const ColorDataLayout& layout) {
  // Rows lie 10 or 8 bytes apart, depending on the form. The forms with four words have no second
  // key, which becomes 0, and the last of them keeps the first column as its third word.
  const int length = layout.temperatureForm == TemperatureForm::FiveWords ? 5 : 4;
  for (int i = 0; i < kZelWbTempRows; ++i) {
    int32_t w[5];
    words.Copy(w, layout.temperatures + 2 * length * i, length);
    switch (layout.temperatureForm) {
      case TemperatureForm::FiveWords:
        rows[i] = {w[0], w[1], w[2], w[3], w[4]};
        break;
      case TemperatureForm::NoSecondKey:
        rows[i] = {w[0], 0, w[1], w[2], w[3]};
        break;
      case TemperatureForm::NoSecondKeyLast:
        rows[i] = {w[2], 0, w[0], w[1], w[3]};
        break;
    }
  }
}

void CopyExtraBlock(ZelWbRecord& record, const ColorDataWords& words, uint32_t base) {
  const auto word = [&](uint32_t offset) -> uint32_t { return words.At(base + offset); };
  for (int i = 0; i < 4; ++i) record.words904[i] = word(0x0C + 2 * i);
  // The 32-bit numbers have their low word first: 0x0001 at 0x06 and 0x0002 at 0x08 give
  // 0x00020001.
  record.words904[4] = word(0x08) << 16 | word(0x06);
  record.words904[5] = word(0x0A);
  record.words904[6] = word(0x02) << 16 | word(0x00);
  record.words904[7] = word(0x04);
}

ZelWbRecord CopyRecord(const ColorDataWords& words, const ColorDataLayout& layout) {
  ZelWbRecord record = {};
  for (int i = 0; i < 8; ++i) words.Copy(record.sets[i], layout.presets[i], 4);
  for (int i = 0; i < 3; ++i) {
    words.Copy(record.targetSets[i], layout.referenceSets + 8 * i, 4);
    words.Copy(record.sourceSets[i], layout.referenceSets + 8 * (i + 3), 4);
  }
  for (int i = 0; i < 6; ++i) {
    const int16_t* set = i < 3 ? record.targetSets[i] : record.sourceSets[i - 3];
    int32_t gains[4];
    ZelWbLevelsToGains(gains, set[0], set[1], set[2], set[3]);
    // Each set gives two knots, from its third and fourth gain: targets fill knots 0 to 5, sources
    // 6 to 11. The gain is cut to 16 bits before the division, which rounds towards zero: 1023
    // becomes 255 and -5 becomes -1.
    record.knots[2 * i] = static_cast<int16_t>(static_cast<int16_t>(gains[2]) / 4);
    record.knots[2 * i + 1] = static_cast<int16_t>(static_cast<int16_t>(gains[3]) / 4);
  }
  words.Copy(record.carryKnots, layout.carryKnots, 6);
  record.keyRatio = words.Signed(layout.brightnessKeys);
  words.Copy(record.keyWords, layout.brightnessKeys + 2, 2);
  words.Copy(record.keyTemperatures, layout.brightnessKeys + 6, 3);
  record.brightness = words.Signed(layout.brightness);
  record.levelBase = words.Signed(layout.brightness + 2);
  record.outputBase = words.Signed(layout.outputBase);
  record.normaliseToGreen = words.Signed(layout.outputBase + 2);
  CopyTemperatures(record.temperatures, words, layout);

  const auto copyIfAny = [&](int16_t* to, uint32_t from, int count) {
    // The record starts out zeroed, so a part that the layout lacks stays 0 instead of taking the
    // words at the head.
    if (from != 0) words.Copy(to, from, count);
  };
  copyIfAny(record.correctionSet, layout.correctionSet, 4);
  copyIfAny(record.alternativeSet, layout.alternativeSet, 4);
  words.Copy(record.shiftSteps, layout.shiftSteps, 3);
  copyIfAny(record.words848, layout.words848, 2);
  copyIfAny(record.sets852[0], layout.sets852[0], 4);
  copyIfAny(record.sets852[1], layout.sets852[1], 4);
  if (layout.words868 != 0) {
    words.Copy(record.words868, layout.words868, 4);
    words.Copy(record.clickCoefficients, layout.words868 + 8, 4);
  }
  if (layout.extra != 0) CopyExtraBlock(record, words, layout.extra);
  return record;
}

// The first layout: most of its cameras have no preset for flash and take the levels of 7000 K.
void FinishLayout1(ZelWbRecord& record, const ColorDataWords& words, uint32_t modelID) {
  static constexpr uint32_t kWithPreset[] = {0x3640000, 0x3740000, 0x3750000, 0x3780000,
                                             0x3840000, 0x3850000, 0x3930000, 0x3950000};
  record.form = words.Signed(0);
  if (std::ranges::count(kWithPreset, modelID)) return;
  // The calculation gets a pointer that it could write through, so it works on a copy and only the
  // flash preset changes. When it fails, the preset keeps the levels that CopyRecord took.
  ZelWbRecord copy = record;
  uint16_t levels[4], companion[4];
  if (ZelComputeWhiteBalance(levels, companion, &copy, nullptr,
                             {.mode = kZelWbMode_Temperature, .parameter = 7000, .modelId = 0x8000}))
    std::ranges::copy(levels, record.sets[4]);
}

// The second layout: levels are stored without the brightness factor.
void FinishLayout2(ZelWbRecord& record, const ColorDataWords& words) {
  record.form = words.Signed(0);
  words.Copy(record.words884, 0xABE, 10);
  static_assert(sizeof record.words904 == 16 * 2);
  for (int i = 0; i < 8; ++i) record.words904[i] = words.At(0xAD8 + 4 * i) | uint32_t{words.At(0xADA + 4 * i)} << 16;
  // Must come before the scaling: a factor of 0 would wipe out the levels, while 1024 leaves them
  // as they are. A factor of 2048 turns a level of 600 into 1200.
  if (record.brightness == 0) record.brightness = 1024;
  const auto scale = [&](int16_t(&set)[4]) {
    for (int16_t& level : set) level = static_cast<int16_t>(level * record.brightness / 1024);
  };
  for (auto& set : record.sets) scale(set);
  scale(record.correctionSet);
  scale(record.alternativeSet);
}

// The seventh layout: presets were measured at another brightness than the shot.
void FinishLayout7(ZelWbRecord& record, const ColorDataWords& words, const ColorDataLayout& layout, uint32_t modelID) {
  // This layout has the two words in the opposite order to the one that CopyRecord goes by. The
  // swap must come before ZelScaleWbLevels, which is handed the record.
  std::swap(record.brightness, record.levelBase);
  // Brings the two greens of set 0 to a scale of 1023: a level of 1015 becomes 1015 * 1023 / 1015
  // = 1023. For other models the factor is 1.
  const int32_t greens = modelID == 0x80000175 ? 1015 : modelID == 0x80000189 ? 1019 : 1023;
  for (int i : {1, 2}) record.sets[0][i] = static_cast<int16_t>(record.sets[0][i] * 1023 / greens);
  for (int i = 1; i < 8; ++i) {
    int32_t levels[4], scaled[4];
    std::ranges::copy(record.sets[i], levels);
    // The word right behind the four levels of a preset tells the brightness at which it was
    // measured.
    ZelScaleWbLevels(scaled, &record, levels, words.Signed(layout.presets[i] + 8));
    std::ranges::transform(scaled, record.sets[i], [](int32_t level) { return static_cast<int16_t>(level); });
  }
}

// The block has room for 14 words and is stored in full, with zeros for the rest: 1 group fills
// the first 3, 2 or 3 groups fill 7, and 4 or more fill all 14.
void StoreHeadWords(const ColorDataWords& words, int groups, CZelPropertyContainer& data) {
  if (groups == 0) return;
  Block<28> block;
  block.PutWords(0x00, words, 0x032, 3);
  if (groups >= 2) block.PutWords(0x06, words, 0x03E, 4);
  if (groups >= 4) {
    block.PutWords(0x0E, words, 0x04E, 3);
    block.PutWords(0x14, words, 0x05A, 4);
  }
  block.Store(data, kZelPropertyColorDataWords);
}

constexpr size_t kCalibrationISO = 0x4C8;
using Calibration = Block<1232>;

void StoreEarlyCalibration(const ColorDataWords& words, uint32_t from, CZelPropertyContainer& data) {
  constexpr int kWords = 598;
  Calibration block;
  block.PutWords(0, words, from, kWords);
  block.PutWords(0x4B8, words, 0x03E, 8);
  block.PutLong(kCalibrationISO, data.GetOr(prop::ISOSpeed, 0));
  block.Store(data, kZelPropertyColorCalibration);
  Store(data, prop::ColorCalibrationEnd, static_cast<uint32_t>(words.Signed(from + 2 * kWords)));
}

// Rearranges the 20 words at `base` into 23 of the block. `at` runs on through the calls, so their
// order is the layout of the result. The first word goes to the end as a long, behind the ISO
// speed, and the space between stays 0.
void StoreCalibration(const ColorDataWords& words, uint32_t base, CZelPropertyContainer& data) {
  Calibration block;
  size_t at = 0;
  const auto put = [&](std::initializer_list<uint32_t> offsets) {
    for (const uint32_t offset : offsets) {
      block.Put(at, words.At(base + offset));
      at += 2;
    }
  };
  const auto putBoth = [&](uint32_t offset) {  // the word and its opposite
    put({offset});
    // A word of 5 is followed by 0xFFFB, which is -5 in 16 bits.
    block.Put(at, static_cast<uint16_t>(-words.Signed(base + offset)));
    at += 2;
  };
  putBoth(0x04);
  putBoth(0x02);
  put({0x0C, 0x0A, 0x08, 0x06});
  putBoth(0x10);
  putBoth(0x0E);
  put({0x12, 0x14, 0x16, 0x18});
  put({0x20, 0x1E, 0x1C, 0x1A});
  put({0x22, 0x24, 0x26});
  block.PutLong(kCalibrationISO, data.GetOr(prop::ISOSpeed, 0));
  block.PutLong(kCalibrationISO + 4, static_cast<uint32_t>(words.Signed(base)));
  block.Store(data, kZelPropertyColorCalibration);
}

void StoreTkrRecord(const ColorDataWords& words, uint32_t base, bool onlyAt100, CZelPropertyContainer& data) {
  Block<84> block;
  // With `onlyAt100` the first word becomes a flag: 100 gives 1, another number gives 0. Otherwise
  // it is copied.
  block.Put(0, onlyAt100 ? words.At(base) == 100 : words.At(base));
  block.PutWords(0x02, words, base + 0x02, 5);
  block.PutWords(0x0C, words, base + 0x22, 4);
  block.PutWords(0x14, words, base + 0x2C, 1);
  block.PutWords(0x16, words, base + 0x30, 1);
  block.PutWords(0x18, words, base + 0x4E, 10);
  // The second and third run of ten words change places: the record has the one at 0x62 first.
  block.PutWords(0x2C, words, base + 0x76, 10);
  block.PutWords(0x40, words, base + 0x62, 10);
  block.Store(data, kZelPropertyTkrRecord);
}

// Where the newest layouts keep the parts of the Lira record.
struct LiraPlaces {
  // The names give the place in the stored block, the values the place in the record. `groups` is
  // where the first of three groups begins.
  uint32_t at000, at002, at008, at01A, at020, at038, groups, at12E, at134, at13A;
};
constexpr LiraPlaces kLira17 = {0xCD8, 0xC9A, 0xCE6, 0xD04, 0xCF8, 0xD0A, 0xD16, 0xDB8, 0xDBE, 0xDA6};
constexpr LiraPlaces kLira18 = {0x104C, 0x100A, 0x104E, 0x106C, 0x1060, 0x1072, 0x107E, 0x1120, 0x1126, 0x110E};

void StoreLiraRecord(const ColorDataWords& words, const LiraPlaces& from, CZelPropertyContainer& data) {
  Block<332> block;
  block.PutWords(0x000, words, from.at000, 1);
  block.PutWords(0x002, words, from.at002, 3);
  block.PutWords(0x008, words, from.at008, 9);
  block.PutWords(0x01A, words, from.at01A, 3);
  block.PutLongs(0x020, words, from.at020, 6);
  block.PutLongs(0x038, words, from.at038, 6);
  for (uint32_t g = 0; g < 3; ++g) {
    const uint32_t group = from.groups + 0x30 * g, to = 0x44 * g;
    block.PutWords(0x050 + to, words, group, 3);
    block.PutWords(0x056 + to, words, group + 0x0C, 3);
    block.PutWords(0x05C + to, words, group + 0x1E, 3);
    block.PutLongs(0x064 + to, words, group + 0x12, 6);
    block.PutLongs(0x07C + to, words, group + 0x24, 6);
    // These words are ordered by index first and group second: word 1 of group 2 goes to 0x11C + 6
    // + 4 = 0x126.
    for (uint32_t i = 0; i < 3; ++i) block.PutWords(0x11C + 6 * i + 2 * g, words, group + 6 + 2 * i, 1);
  }
  // The product keeps its low 16 bits: 0x0123 becomes 0x1230, and 0x1000 becomes 0.
  for (uint32_t i = 0; i < 3; ++i) block.Put(0x12E + 2 * i, static_cast<uint16_t>(words.At(from.at12E + 2 * i) * 16));
  block.PutWords(0x134, words, from.at134, 3);
  block.PutWords(0x13A, words, from.at13A, 9);
  block.Store(data, kZelPropertyLiraRecord);
}

void StoreCompanions(const ColorDataWords& words, ColorDataLayoutID id, const ColorDataLayout& layout,
                     bool withoutTable, CZelPropertyContainer& data) {
  StoreHeadWords(words, layout.headGroups, data);
  StoreFourNumbers(data, kZelPropertyRawBlackLevels, words, layout.blackLevels);
  if (id <= kColorData2 || layout.smallRawOffsets != 0)
    StoreFourNumbers(data, kZelPropertySmallRawChannelOffsets, words, layout.smallRawOffsets);

  constexpr uint32_t kCalibrationWords = 20;
  // `calibration` is in bytes and Holds counts words, hence the half. Holds takes the place as it
  // stands, without the shift for a missing table, so the layout that can lack the table goes
  // without this check.
  if (id <= kColorData2)
    StoreEarlyCalibration(words, layout.calibration, data);
  else if (layout.calibration != 0 && (id == kColorData18 || words.Holds(layout.calibration / 2 + kCalibrationWords)))
    StoreCalibration(words, layout.calibration, data);

  switch (id) {
    case kColorData3:
    case kColorData4:
    case kColorData15:
    case kColorData16:
      StoreTkrRecord(words, layout.extra + 0x14, id == kColorData4 || id == kColorData16, data);
      break;
    case kColorData17:
      StoreLiraRecord(words, kLira17, data);
      break;
    case kColorData18:
      StoreLiraRecord(words, kLira18, data);
      // Without the table, a read at kTable would return words from behind the gap. Movies get
      // neither this property nor the reference record.
      if (withoutTable) break;
      {
        Block<1172> table;
        table.PutWords(0, words, ColorDataWords::kTable, 586);
        table.Store(data, kZelPropertyColorDataTable);
        Block<274> reference;
        reference.PutWords(0, words, 0x1228, 137);
        reference.Store(data, kZelPropertyLiraReferenceRecord);
      }
      break;
    default:
      break;
  }
}

}  // namespace

int32_t StoreColorDataLevels(ByteView record, const ColorDataCamera& camera, CZelPropertyContainer& data) {
  const auto level = [&](uint16_t place, int32_t offset) -> std::optional<int32_t> {
    // Reads the record directly, without the shift for a missing table. Place 0 means that the
    // camera has no such level.
    const auto word = place == 0 ? std::nullopt : record.TryGet<int16_t>(place);
    if (!word) return std::nullopt;
    if (*word == 0 && camera.zeroMeansFull) return ColorDataLevel(16383);
    if (*word <= 0) return std::nullopt;  // blanked out; nothing would be left below it
    return ColorDataLevel(*word - offset);
  };
  const auto store = [&](uint16_t place, Property<int32_t> property) {
    if (const auto value = level(place, 0)) Store(data, property, *value);
  };
  // The fixed level comes first, so that a usable level in the record replaces it and it stays
  // when there is none.
  if (camera.fixedWhiteLevel != 0) Store(data, prop::WhiteLevel, camera.fixedWhiteLevel);
  store(camera.whiteLevel, prop::WhiteLevel);
  store(camera.clipLevel, prop::ClipLevel);
  store(camera.hdrWhiteLevel, prop::HDRWhiteLevel);
  store(camera.hdrClipLevel, prop::HDRClipLevel);
  return level(camera.referenceLevel, camera.referenceOffset).value_or(0);
}

bool DecodeColorDataRecord(ByteView record, const ColorDataCamera& camera, CZelPropertyContainer& data) {
  const ColorDataLayoutID id = camera.layout;
  const ColorDataLayout& layout = GetColorDataLayout(id);
  constexpr uint32_t kMovieWords = 1612;
  // The file kind must be in `data` by now: without it a movie is checked and read as a full
  // record.
  const bool withoutTable = id == kColorData18 && data.GetOr(prop::FileKind, 0) == kZelFileKind_RAWMovie;
  const ColorDataWords words(record, withoutTable);
  // Nothing has been stored yet when this fails. A movie needs 1612 words, or 3224 bytes, instead
  // of the layout's own number.
  if (!words.Holds(withoutTable ? kMovieWords : layout.words)) return false;

  const uint32_t modelID = data.GetOr(prop::ModelID, 0);
  ZelWbRecord levels = CopyRecord(words, layout);
  switch (id) {
    case kColorData1:
      FinishLayout1(levels, words, modelID);
      break;
    case kColorData2:
      FinishLayout2(levels, words);
      break;
    case kColorData7:
      FinishLayout7(levels, words, layout, modelID);
      break;
    case kColorData14:
      levels.words904[0] *= 4;
      levels.words904[1] *= 4;
      break;
    case kColorData16:
      words.Copy(levels.words972, 0xD32, 1);
      words.Copy(levels.words972 + 1, 0x55C, 1);
      words.Copy(levels.words972 + 2, 0x566, 1);
      break;
    default:
      break;
  }
  StoreCompanions(words, id, layout, withoutTable, data);
  StoreBytes(data, kZelPropertyWhiteBalanceRecord, &levels, sizeof levels);
  return true;
}

}  // namespace zel
