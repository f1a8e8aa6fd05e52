/*
 * Computes the four gains of a run and stores them, with their companions, in the process data.
 * The class starts from usual levels, replaces them by levels stored in the camera's record, then
 * by those of a temperature or a clicked sample where the mode asks for it, and finally shifts and
 * corrects them. Each step works on what the one before left in levels_, so their order counts.
 * The free function at the end resolves a clicked sample against a record without a run.
 */
#include "run/tables/white_balance_levels.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <vector>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/lookset_id.h"
#include "colour/white_balance/white_balance.h"
#include "colour/white_balance/white_balance_levels.h"
#include "property/looksets.h"
#include "run/develop_predicates.h"
#include "run/property_server.h"

using namespace zel;

namespace {

using Levels = std::array<int32_t, 4>;

// A gain of 1024 is 1.0, in the order R, G1, G2, B, so kStart has 2.0 for red and 1.5625 for blue.
constexpr Levels kNeutral{1024, 1024, 1024, 1024}, kStart{2048, 1024, 1024, 1600};

// Level sets by their place in the record, counted in 16-bit words.
enum Place : size_t {
  kAsShot = 0,
  kAuto = 4,
  kChannelGains = 412,
  kAutoAlternative = 417,
  kPackage = 426,
  kPackageAlternative = 430,
};

// The camera's colour data. A copy: the arithmetic completes it, and a stored recipe can hold anything.
class ColourData {
 public:
  // A property shorter than the record counts as no colour data, and of a longer one the surplus
  // is dropped, so later steps need no check of the size.
  static std::optional<ColourData> Read(ICZelPropertyContainer& source, ZelPropertyID id) {
    uint32_t type = 0, size = 0;
    if (source.GetPropertySize(id, 0, &type, &size) != kZelError_None || size < sizeof(ZelWbRecord)) return {};
    std::vector<uint8_t> bytes(size);
    if (source.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return {};
    ColourData data;
    std::memcpy(&data.record, bytes.data(), sizeof data.record);
    return data;
  }
  // The place counts words, so 4 starts at byte 8, and 430 needs 868 bytes of the record. The
  // words are signed: 0xFFFF becomes -1, which counts as no level later on.
  Levels At(size_t place) const {
    std::array<int16_t, 4> words;
    std::memcpy(words.data(), reinterpret_cast<const uint8_t*>(&record) + place * 2, sizeof words);
    return {words[0], words[1], words[2], words[3]};
  }
  // An empty table would give the highest levels of red and blue at every temperature.
  bool KnowsTemperatures() const {
    return std::ranges::all_of(record.temperatures, [this](const ZelWbTempRow& row) {
      return row.temperature > 0 && (record.IsNewForm() || (row.redRatio > 0 && row.blueRatio > 0));
    });
  }

  ZelWbRecord record;
};

Levels Raised(Levels levels) {
  // For example {0, 1024, 1024, -5} becomes four times 1024; a gain of 0 would make its channel
  // black.
  for (int32_t& level : levels)
    if (level < 1) level = 1024;
  return levels;
}

// Which style the stored levels belong to.
uint32_t StyleCode(ICZelPropertyContainer& source) {
  const auto lookset = static_cast<uint32_t>(ZelResolveBaseLooksetId(&source));
  switch (lookset) {
    case kLooksetPortrait:
    case kLooksetLandscape:
    case kLooksetNeutral:
    case kLooksetExact:
    case kLooksetMonochrome:
      return lookset - kLooksetStandard;
    case kLookset135:
      // TakeStoredLevels compares with this same 9, so the two must change together.
      return 9;
    case kLooksetFine:
      return 6;
    default:
      return 0;
  }
}

struct ModeRow {
  uint32_t mode;
  size_t place;
  uint32_t code;  // of the same levels in ZelComputeWhiteBalance
};
// Modes that are not listed, a temperature or a click among them, start from the levels of the
// shot. The second automatic mode has a place of its own but shares the code of the first.
constexpr ModeRow kModes[] = {
    {kZelWhiteBalance_Auto, kAuto, kZelWbMode_Stored1}, {kZelWhiteBalance_Preset1, 8, kZelWbMode_Stored2},
    {kZelWhiteBalance_Preset2, 12, kZelWbMode_Stored3}, {kZelWhiteBalance_Preset3, 20, kZelWbMode_Stored5},
    {kZelWhiteBalance_Preset4, 24, kZelWbMode_Stored6}, {kZelWhiteBalance_Preset5, 28, kZelWbMode_Stored7},
    {kZelWhiteBalance_Preset8, 16, kZelWbMode_Stored4}, {kZelWhiteBalance_SecondAuto, kPackage, kZelWbMode_Stored1}};

class WhiteBalance {
 public:
  WhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source)
      : process_(process),
        source_(source),
        run_(RunValuesOf(source)),
        model_(source.GetOr(prop::ModelID, 0)),
        style_(StyleCode(source)),
        camera_(ColourData::Read(source, kZelPropertyWhiteBalanceRecord)) {}

  ZelError Build() {
    uint32_t mode = 0;
    if (source_.Get(prop::WhiteBalanceMode, &mode) != kZelError_None) return kZelError_None;
    if (IsInfraredShot(source_)) {
      // Without colour data the later steps keep to the usual levels, which are neutral for
      // infrared light.
      camera_.reset();
    } else {
      // The stored levels come first as something to fall back on when the temperature or the
      // sample gives none.
      if (camera_) TakeStoredLevels(mode);
      if (mode == kZelWhiteBalance_Temperature) TakeTemperature();
      if (mode == kZelWhiteBalance_Clicked) TakeSample();
      Shift(mode);
    }
    if (run_.imageSource != kZelImageSrc_Thumbnail && source_.GetOr(prop::IsSmallRaw, 0) == 1) CorrectForSmallRaw();
    // Levels below 1 may exist up to here and are raised only on storing. After a failed store the
    // gains are left out, but the companions are still written, from the usual levels.
    if (error_ == kZelError_None) Store(kZelPropertyRunWhiteBalanceGains, Raised(levels_));
    StoreCompanions();
    return error_;
  }

 private:
  // Two cameras need what the arithmetic itself gives, beside the levels.
  bool NeedsExtraLevels() const { return IsOldestModel(model_); }

  // Keeps greys as bright as with the levels of the shot. With less than unit gain in green, what fills the sensor
  // would not be white.
  void KeepGreen() {
    const auto green = [](const Levels& levels) { return (int64_t{levels[1]} + levels[2]) / 2; };
    const int64_t wanted = std::max<int64_t>(camera_ ? green(camera_->At(kAsShot)) : 0, 1024), own = green(levels_);
    if (own <= 0 || own == wanted) return;
    // With a target of 1024, {2000, 800, 800, 1200} becomes {2560, 1024, 1024, 1536}: all four
    // channels are scaled alike, so the colour stays. Adding half the divisor rounds, and 64 bits
    // hold the product.
    for (int32_t& level : levels_) level = ToInt<int32_t>((level * wanted + own / 2) / own);
  }

  void Store(ZelPropertyID id, const Levels& levels) {
    if (const ZelError error = process_.SetPropertyData(id, 0, sizeof levels, levels.data()); error != kZelError_None)
      error_ = error;
  }

  std::optional<Levels> Compute(std::optional<ColourData>& data, uint32_t mode, uint32_t kelvin = 0,
                                const Levels& clicked = {}) {
    uint16_t levels[4] = {}, companion[4] = {};
    const std::array<int32_t, 4> words = {static_cast<int16_t>(clicked[0]), static_cast<int16_t>(clicked[1]),
                                          static_cast<int16_t>(clicked[2]), static_cast<int16_t>(clicked[3])};
    // No data or a refusal by the arithmetic gives no levels and leaves companion_ alone; a
    // success overwrites it, so callers must store it before they compute again.
    if (!data ||
        !ZelComputeWhiteBalance(levels, companion, &data->record, nullptr, {mode, kelvin, words, style_, model_}))
      return {};
    companion_ = {companion[0], companion[1], companion[2], companion[3]};
    return Levels{levels[0], levels[1], levels[2], levels[3]};
  }
  void StoreExtra(const Levels& levels, const Levels& companion) {
    if (!NeedsExtraLevels()) return;
    Store(kZelPropertyRunExtraGains, levels);
    Store(kZelPropertyRunExtraCompanionGains, companion);
  }
  void Take(const std::optional<Levels>& levels) {
    if (!levels) return;
    levels_ = *levels;
    // Goes before KeepGreen, since the extra levels are to be those of the arithmetic, not the
    // scaled ones.
    StoreExtra(*levels, companion_);
    KeepGreen();
  }

  // Two cameras store no second automatic levels, and colour data that were blanked out none at all.
  Levels Stored(size_t place) const {
    const auto isBlank = [](const Levels& levels) { return std::ranges::max(levels) < 1; };
    const Levels levels = camera_->At(place), automatic = camera_->At(kAuto);
    // Levels are blank only if none is above 0: {0, 0, 0, 0} falls back to the automatic set and
    // then to the usual one, while {0, 1024, 1024, 0} is taken. Needs camera_ to be set.
    return !isBlank(levels) ? levels : !isBlank(automatic) ? automatic : usual_;
  }

  void TakeStoredLevels(uint32_t mode) {
    const auto row = std::ranges::find(kModes, mode, &ModeRow::mode);
    const bool known = row != std::end(kModes);
    size_t place = known ? row->place : kAsShot;
    constexpr uint32_t kStyle135 = 9;
    if (style_ == kStyle135 && mode == kZelWhiteBalance_Auto && !HasOneAutoWhiteBalance(model_))
      place = kAutoAlternative;
    if (style_ == kStyle135 && mode == kZelWhiteBalance_SecondAuto) place = kPackageAlternative;
    levels_ = Stored(place);
    if (IsEarlyCompactModel(model_)) KeepGreen();  // these store levels of some mean
    if (!NeedsExtraLevels()) return;
    if (const auto extra = Compute(camera_, known ? row->code : uint32_t{kZelWbMode_Stored0}))
      StoreExtra(*extra, companion_);
  }

  void TakeTemperature() {
    double kelvin = 0;
    if (camera_ && camera_->KnowsTemperatures() && source_.Get(prop::ColorTemperature, &kelvin) == kZelError_None)
      Take(Compute(camera_, kZelWbMode_Temperature, ToInt<uint16_t>(kelvin)));
  }

  // Another camera sees the light of the click differently; the tables of both tell by how much.
  void CarryOver(std::optional<ColourData> from, const Levels& clicked) {
    if (!from->KnowsTemperatures() || !camera_->KnowsTemperatures() ||
        std::memcmp(from->record.temperatures, camera_->record.temperatures, sizeof(ZelWbTempTable)) == 0)
      return;
    Levels unused{};
    int32_t kelvin = 0;
    // The click is turned into a temperature by the table of the other camera; both cameras then
    // give their levels for it.
    ZelWbLevelsToTemperature(unused.data(), &kelvin, &from->record, clicked.data());
    const auto theirs = Compute(from, kZelWbMode_Temperature, static_cast<uint32_t>(kelvin)),
               own = Compute(camera_, kZelWbMode_Temperature, static_cast<uint32_t>(kelvin));
    if (!theirs || !own) return;
    const auto besideGreen = [](const Levels& levels, size_t i) {
      return std::max(levels[i], 1) / static_cast<double>(std::max(levels[1], 1));
    };
    // Red and blue change by the ratio of the two cameras, each taken relative to green: with 1.8
    // for this camera and 1.5 for the other, 2000 becomes 2400. Green stays, and the lower bound
    // of 1 avoids a division by 0.
    for (const size_t i : {0, 3}) levels_[i] = RoundToInt(levels_[i] * besideGreen(*own, i) / besideGreen(*theirs, i));
    // companion_ belongs to the temperature just computed, not to these levels, hence the neutral
    // ones.
    StoreExtra(levels_, kNeutral);
  }

  void TakeSample() {
    auto clickedIn = ColourData::Read(source_, kZelPropertyClickWhiteBalanceRecord);
    // The record that came with the click goes before that of the camera.
    auto& data = clickedIn ? clickedIn : camera_;
    ZelClickSample sample{};
    source_.ReadIfPresent(kZelPropertyClickWhiteBalanceSample, &sample);
    Levels clicked;
    std::copy(std::begin(sample.values), std::end(sample.values), clicked.begin());
    Take(sample.IsAutomatic() ? Compute(data, kZelWbMode_Stored1) : Compute(data, kZelWbMode_ClickSamples, 0, clicked));
    if (clickedIn && camera_ && !sample.IsAutomatic()) CarryOver(clickedIn, clicked);

    constexpr uint32_t kWithoutColourData = 0xFFFF0000;
    const bool decidesItself = source_.GetOr(prop::ModelKey, 0) == kWithoutColourData;
    // The sample alone decides when the model key says so, or when there is no record and the
    // sample is not automatic.
    if (!decidesItself && (data || sample.IsAutomatic())) return;
    std::array<double, 4> gains;
    // Gains are the inverse of the sample, scaled to a mean green of 1024: {512, 1024, 1024, 2048}
    // gives {2048, 1024, 1024, 512}. A value of 0 counts as gain 1 before scaling, so four zeros
    // give neutral levels.
    for (size_t i = 0; i < 4; ++i) gains[i] = sample.values[i] == 0 ? 1.0 : 1.0 / sample.values[i];
    const double scale = 1024 / ((gains[1] + gains[2]) / 2);
    for (size_t i = 0; i < 4; ++i) levels_[i] = ToInt(scale * gains[i] + 0.5);
  }

  void Shift(uint32_t mode) {
    double tint = 0, temperature = 0;
    const bool hasTint = source_.Get(prop::TintShift, &tint) == kZelError_None;
    const bool hasTemperature = source_.Get(prop::TemperatureShift, &temperature) == kZelError_None;
    if (!camera_ || (!hasTint && !hasTemperature)) return;
    if (mode == kZelWhiteBalance_AsShot) {
      // The camera's own shift is in the levels already.
      tint -= source_.GetOr(prop::AsShotTintShift, 0);
      temperature -= source_.GetOr(prop::AsShotTemperatureShift, 0);
    }
    if (tint == 0 && temperature == 0) return;
    const Levels from = levels_;
    if (ZelIsHighBitSystemCameraModel(model_) || GetModelIndex(model_) > 93) {
      ZelShiftWbLevels(levels_.data(), from.data(), &camera_->record, tint, temperature);
    } else {
      ZelShiftWbLevelsLegacy(levels_.data(), from.data(), &camera_->record, tint, temperature, model_);
    }
    StoreExtra(levels_, kNeutral);
    KeepGreen();
  }

  // Small RAW files hold levels that went through a first white balance in the camera.
  void CorrectForSmallRaw() {
    const Levels correction = Compute(camera_, kZelWbMode_Correction).value_or(kNeutral);
    for (size_t i = 0; i < 4; ++i) {
      const int32_t c = static_cast<int16_t>(correction[i]);
      // A correction of 2048 gives the divisor 512 and doubles the level, 1500 to 3000; 1024
      // changes nothing, and it also stands in for 0 or less.
      const int32_t divisor = std::max(0x100000 / (c <= 0 ? 1024 : c), 1);
      levels_[i] = ToInt(static_cast<double>(int64_t{levels_[i]} * 1024 / divisor));
    }
  }

  void StoreCompanions() {
    // Without colour data the first level of a preview takes the usual levels: some steps expect that greys are grey.
    const auto set = [&](size_t place) { return camera_ && error_ == kZelError_None ? Stored(place) : usual_; };
    if (camera_ && error_ == kZelError_None && ZelIsHighBitSystemCameraModel(model_)) {
      const Levels gains = camera_->At(kChannelGains);
      // One level below 1 discards the whole set here, whereas Raised replaces single levels.
      Store(kZelPropertyChannelGains, std::ranges::any_of(gains, [](int32_t g) { return g < 1; }) ? kNeutral : gains);
    }
    // Highlights come back by the balance that is in the data, so previews need one without colour data too.
    Store(kZelPropertyRunPreviewGains, Raised(set(kAuto)));
    const bool package = run_.packageFile && camera_ && error_ == kZelError_None;
    const Levels stored = package ? Raised(camera_->At(kPackage)) : kNeutral;
    // Written in any case, neutral unless the run has a package file with colour data.
    Store(kZelPropertyRunPackageGains, stored);
    if (package) source_.SetIfHeld(kZelPropertyRunPreviewGains, stored);
  }

  // The order of the members counts: usual_ reads source_, and levels_ starts from usual_.
  CZelProcessData& process_;
  ICZelPropertyContainer& source_;
  const RunValues& run_;
  const uint32_t model_, style_;
  std::optional<ColourData> camera_;
  // Without colour data. Infrared light is not balanced; the camera has balanced small RAW data already.
  const Levels usual_ = IsInfraredShot(source_) || source_.GetOr(prop::IsSmallRaw, 0) == 1 ? kNeutral : kStart;
  Levels levels_ = usual_, companion_ = kNeutral;
  ZelError error_ = kZelError_None;
};

}  // namespace

ZelError zel::BuildWhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source) {
  return WhiteBalance(process, source).Build();
}

ZelError ZelResolveWhiteBalanceValues(int32_t levels[4], const ZelWbRecord& record, const ZelClickSample& sample,
                                      uint32_t styleCode, uint32_t modelId) {
  uint16_t resolved[4] = {}, companion[4] = {};
  ZelWbRecord own = record;
  if (sample.IsAutomatic()) {
    ZelComputeWhiteBalance(resolved, companion, &own, nullptr,
                           {.mode = kZelWbMode_Stored1, .styleCode = styleCode, .modelId = modelId});
  } else {
    int16_t values[4];
    for (int i = 0; i < 4; ++i) values[i] = static_cast<int16_t>(sample.values[i]);
    // A failed conversion returns before levels is touched.
    if (ZelConvertWbLevels(resolved, &own, values) == 0) return kZelError_NotInitialized;
  }
  for (int i = 0; i < 4; ++i) levels[i] = static_cast<int16_t>(resolved[i]);
  return kZelError_None;
}
