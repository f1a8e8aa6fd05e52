#include "proc/colour/hdr_levels.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "proc/colour/rgb_recipe.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

constexpr double kFull = 65535;

// Bit depth, black, white, middle, then the ends of the output, all on 14 bits.
using Levels = std::array<double, 39>;
bool Read(CZelPropertyServer& run, ZelPropertyID id, Levels& levels) {
  levels = {};
  return run.GetPropertyData(id, 0, sizeof levels, levels.data()) == kZelError_None;
}

double ThroughToneCurve(CZelPropertyServer& run, double code) {
  if (!ZelIsToneCurveActive(run)) return code;
  const uint32_t value = ToInt<uint16_t>(code);
  return ZelApplyToneCurveToColor(run, {16, value, value, value}).green;
}

double NitsOf(double code) { return PqToLinear(ToInt<uint16_t>(code)); }

// The tone tables of the run: 131072 entries, half a step of 16 bits apart.
class ToneTable {
 public:
  ToneTable(CZelPropertyServer& run, ZelCacheSlot slot) {
    if (const CZelProcessData* process = run.processData()) table_ = process->slot(slot).table();
  }
  explicit operator bool() const { return table_.size() >= 65536 * sizeof(uint32_t); }
  double operator[](int32_t index) const {
    uint32_t value;
    std::memcpy(&value, table_.data() + static_cast<size_t>(std::clamp(index, 0, 65535)) * sizeof value, sizeof value);
    return std::min(value, 65535u);
  }

 private:
  ByteView table_;
};

std::optional<ZelHdrLevels> FromToneTables(CZelPropertyServer& run, bool fullScale) {
  Levels shot, output;
  if (!Read(run, kZelPropertyLevelRecord, shot) || !Read(run, kZelPropertyRunLevelRecord, output)) return {};
  const ToneTable first(run, ZelCacheSlot::ToneTable);
  ToneTable second(run, ZelCacheSlot::SecondToneTable);
  if (!second) second = ToneTable(run, ZelCacheSlot::SecondPreviewToneTable);
  if (!first || !second) return {};

  double white = 14000;
  if (CZelPropertyContainer* parse = run.parseData())
    white = std::min(4.0 * parse->GetOr(prop::ClipLevel, parse->GetOr(prop::WhiteLevel, 14000 / 4)), 16383.0);
  const int32_t top = std::min(ToInt(white * shot[2] / 16383), 32767);
  const bool extended = run.GetOr(prop::HighlightRangeMode, 0) == 2;
  const double low = ToInt(output[4]), scale = (ToInt(output[5]) - low) / 16383, base = low / 16383 * kFull;
  const auto code = [&](int32_t index) {
    const double value = second[static_cast<int32_t>(first[index])] * scale + base;
    return fullScale ? value : ThroughToneCurve(run, value);
  };
  ZelHdrLevels levels{};
  levels.midCode = code(2 * (extended ? 600 : 1200));
  levels.maxCode = code(2 * top);
  levels.midNits = NitsOf(levels.midCode);
  levels.maxNits = NitsOf(levels.maxCode);
  if (fullScale) {
    levels.midCode = levels.maxNits > 0 ? std::min(levels.midNits / levels.maxNits * 65536, kFull) : 0;
    levels.maxCode = kFull;
  }
  return levels;
}

}  // namespace

std::optional<ZelHdrLevels> ZelCalcHdrPqLevels(CZelPropertyServer& run) {
  if (!DevelopsRaw(run)) {
    uint32_t peak = 0;
    if (run.GetPropertyData(kZelPropertyHDRPeakCode, 0, sizeof peak, &peak) != kZelError_None) return {};
    const double code = ThroughToneCurve(run, std::min(peak, 65535u));
    return ZelHdrLevels{0, code, 0, NitsOf(code)};
  }
  const bool fullScale = run.GetOr(prop::RunHDRFullScale, 0) != 0;
  if (!ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0))) return FromToneTables(run, fullScale);
  Levels output;
  if (!Read(run, kZelPropertyRunLevelRecord, output)) return {};
  double code = ToInt<uint16_t>(output[5] * 4);
  if (!fullScale) code = ThroughToneCurve(run, code);
  return ZelHdrLevels{0, fullScale ? kFull : code, 0, NitsOf(code)};
}

bool ZelBuildHdrImageRecord(CZelPropertyServer& run, ZelHdrImageRecord& record) {
  record = {};
  if (run.values.hdrSubMode != 2) return false;
  uint32_t type = 0, size = 0;
  const void* information = run.GetValuePointer(kZelPropertyRunHDRInformation);
  if (information && run.GetPropertySize(kZelPropertyRunHDRInformation, 0, &type, &size) == kZelError_None)
    std::memcpy(&record, information, std::min<size_t>(size, sizeof record));
  if (const auto levels = ZelCalcHdrPqLevels(run)) {
    record.word0 = 0;
    record.transfer = run.GetOr(prop::RunHDRFullScale, 0) == 1 && DevelopsRaw(run) ? 0 : 2;
    record.word8 = 0;
    record.midCode = ToInt(levels->midCode);
    record.midNits = static_cast<float>(levels->midNits);
    record.maxCode = ToInt(levels->maxCode);
    record.maxNits = static_cast<float>(levels->maxNits);
  }
  return true;
}
