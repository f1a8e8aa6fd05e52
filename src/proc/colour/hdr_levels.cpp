/*
 * Works out which codes and how much light the middle grey and the maximum of an HDR picture have,
 * and writes them into the record that describes it. ZelBuildHdrImageRecord asks
 * ZelCalcHdrPqLevels, which takes one of three ways: the peak code that a picture not developed
 * from RAW names, the upper output level for one group of models, or the tone tables through
 * FromToneTables. An active tone curve acts on the codes, except for RAW data at full scale.
 */
#include "proc/colour/hdr_levels.h"

#include <algorithm>
#include <cstring>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "proc/colour/rgb_recipe.h"
#include "proc/step_pictures.h"
#include "property/preset_records.h"

using namespace zel;

namespace {

constexpr double kFull = 65535;

double ThroughToneCurve(CZelPropertyServer& run, double code) {
  if (!ZelIsToneCurveActive(run)) return code;
  const uint32_t value = ToInt<uint16_t>(code);
  return ZelApplyToneCurveToColor(run, {16, value, value, value}).green;
}

double NitsOf(double code) { return PqToLinear(ToInt<uint16_t>(code)); }

std::optional<ZelHdrLevels> FromToneTables(CZelPropertyServer& run, bool fullScale) {
  const auto curves = ZelHdrToneCurves::Of(run);
  const auto output = run.TryGet(prop::RunLevelRecord);
  if (!curves || !output) return {};

  double white = 14000;
  // The levels are multiplied by 4 to match 14 bits: 3000 gives 12000, and 4096 is held at 16383.
  // Without a level, 14000 is used.
  if (CZelPropertyContainer* parse = run.parseData())
    white = std::min(4.0 * parse->GetOr(prop::ClipLevel, parse->GetOr(prop::WhiteLevel, 14000 / 4)), 16383.0);
  const int32_t top = ToInt(white);  // at any exposure: the RAW stage stretches the light to this level
  const bool extended = run.GetOr(prop::HighlightRangeMode, 0) == 2;
  // Fits the tables' range between the output levels, stretched from 14 to 16 bits: entry 65535
  // becomes outputHigh / 16383 * 65535, and entry 0 the same share of outputLow.
  const double low = ToInt(output->levels.outputLow), scale = (ToInt(output->levels.outputHigh) - low) / 16383,
               base = low / 16383 * kFull;
  const auto code = [&](int32_t index) {
    const double value = curves->At(index) * scale + base;
    return fullScale ? value : ThroughToneCurve(run, value);
  };
  ZelHdrLevels levels{};
  levels.midCode = code(2 * (extended ? 600 : 1200));
  levels.maxCode = code(2 * top);
  levels.midNits = NitsOf(levels.midCode);
  levels.maxNits = NitsOf(levels.maxCode);
  if (fullScale) {
    // The light was read from the codes above, so they can be replaced only now. The middle
    // becomes a linear share of the maximum: 20 of 1000 cd/m2 gives 1310.72.
    levels.midCode = levels.maxNits > 0 ? std::min(levels.midNits / levels.maxNits * 65536, kFull) : 0;
    levels.maxCode = kFull;
  }
  return levels;
}

}  // namespace

std::optional<ZelHdrToneCurves> ZelHdrToneCurves::Of(CZelPropertyServer& run) {
  constexpr size_t kBytes = 65536 * sizeof(uint32_t);
  const CZelProcessData* process = run.processData();
  if (!process) return {};
  ZelHdrToneCurves curves;
  curves.first_ = process->slot(ZelCacheSlot::ToneTable).table();
  // Thumbnails have a second table of their own.
  const bool thumbnail = run.values.imageSource == kZelImageSrc_Thumbnail;
  // The slot that suits the picture is tried first; the other serves when that one holds no
  // complete table.
  for (const bool preview : {thumbnail, !thumbnail})
    if (curves.second_.size() < kBytes)
      curves.second_ =
          process->slot(preview ? ZelCacheSlot::SecondPreviewToneTable : ZelCacheSlot::SecondToneTable).table();

  ZelLevelRecord record{};
  run.ReadRecord(prop::LevelRecord, &record);
  const uint32_t white = ZelLevelsOn12Bits(record.levels).white;
  const auto replace = [&](ByteView& table, GainTableFiles::Hdr kind) {
    auto file = OwnGainTableFiles().Get(kind, run.GetOr(prop::HighlightRangeMode, 0) >= 2, white);
    if (file) table = ByteView(file->data(), sizeof *file);
    return file;
  };
  // The views do not own their bytes, so the file tables are kept beside them. The sizes are
  // checked after the replacement, since a file can stand in for an empty slot and At reads up to
  // entry 65535 without a check.
  curves.firstFile_ = replace(curves.first_, GainTableFiles::Hdr::Luminance);
  curves.secondFile_ = replace(curves.second_, GainTableFiles::Hdr::Second);
  if (curves.first_.size() < kBytes || curves.second_.size() < kBytes) return {};
  return curves;
}

double ZelHdrToneCurves::At(int32_t light) const {
  const auto entry = [](ByteView table, size_t index) {
    return std::min(LoadAs<uint32_t>(table.data() + index * sizeof(uint32_t)), 65535u);
  };
  // What the first table gives is the index into the second, so the cap at 65535 also keeps that
  // index inside.
  return entry(second_, entry(first_, Clamp16(light)));
}

std::optional<ZelHdrLevels> ZelCalcHdrPqLevels(CZelPropertyServer& run) {
  if (!DevelopsRaw(run)) {
    uint32_t peak = 0;
    if (run.Get(prop::HDRPeakCode, &peak) != kZelError_None) return {};
    const double code = ThroughToneCurve(run, std::min(peak, 65535u));
    return ZelHdrLevels{0, code, 0, NitsOf(code)};
  }
  const bool fullScale = run.GetOr(prop::RunHDRFullScale, 0) != 0;
  if (!ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0))) return FromToneTables(run, fullScale);
  const auto output = run.TryGet(prop::RunLevelRecord);
  if (!output) return {};
  // From 14 to 16 bits: 16383 gives 65532.
  double code = ToInt<uint16_t>(output->levels.outputHigh * 4);
  if (!fullScale) code = ThroughToneCurve(run, code);
  return ZelHdrLevels{0, fullScale ? kFull : code, 0, NitsOf(code)};
}

bool ZelBuildHdrImageRecord(CZelPropertyServer& run, ZelHdrImageRecord& record) {
  record = {};
  if (run.values.hdrSubMode != kHdrKept) return false;
  uint32_t type = 0, size = 0;
  const void* information = run.GetValuePointer(kZelPropertyRunHDRInformation);
  if (information && run.GetPropertySize(kZelPropertyRunHDRInformation, 0, &type, &size) == kZelError_None)
    std::memcpy(&record, information, std::min<size_t>(size, sizeof record));
  // Has to follow the copy, which can fill the whole record: the levels replace the first 32 bytes
  // and leave the information behind them.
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
