#include "run/tables/curve_segments.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/white_balance/white_balance_levels.h"
#include "property/preset_records.h"

namespace zel {
namespace {

// The entry of the tone table at which the sensor clips.
int64_t ClipEntry(ICZelPropertyContainer& source, uint32_t modelIndex) {
  constexpr int64_t kEntries = 0x20000;
  int64_t entry = int64_t{source.GetOr(prop::ClipLevel, 4095)} * 8;
  if (modelIndex < 92) {
    ZelLevelRecord record{.levels = kZelDefaultPresetLevels, .pointCount = 0, .points = {}};
    ReadRecord(source, prop::RunLevelRecord, &record);
    const int64_t white = ToInt<uint16_t>(record.levels.white * 4096 / std::exp2(record.levels.bitDepth));
    entry = white * entry / 4095;
  }
  return std::clamp<int64_t>(entry, 0, kEntries);
}

void PutFineCurve(ByteView toneTable, ICZelPropertyContainer& source, ModelTableRequest& request) {
  const auto entries = static_cast<int64_t>(toneTable.size() / sizeof(int32_t));
  if (entries == 0) return;
  const uint32_t index = GetModelIndex(request.model);
  const int64_t clip = ClipEntry(source, index);
  int32_t levels[256];
  for (int64_t k = 0; k < 256; ++k)
    levels[k] =
        toneTable.Get<int32_t>(sizeof(int32_t) * static_cast<size_t>(std::min((k + 1) * (clip / 256), entries - 1))) /
        64;
  ZelBuildInverseLevelTable(request.curves.fineCurve, levels, index < 94 ? 0 : static_cast<uint32_t>(clip / 128));
  request.curves.hasFineCurve = 1;
}

}  // namespace

void StoreCurveSegments(CZelProcessData& process, ICZelPropertyContainer& source, ModelTableRequest request) {
  request.stage = ModelTableRequest::Stage::BehindKto;
  PutFineCurve(process.slot(ZelCacheSlot::ToneTable).table(), source, request);
  ZelSegmentRecord segments = BuildCurveSegments(request);
  const auto row = static_cast<uint16_t>(source.GetOr(prop::ToneCurveRow, 0));
  if (ZelSegmentRecord mixed = segments;
      row != 0 && ZelIsGen100GroupModel(request.model) &&
      ZelResampleCurveAtKnots(segments.words[1] != 0, segments, segments, row, &mixed) == kZelError_None)
    segments = mixed;
  Check(process.SetPropertyData(kZelPropertyRunCurveSegments1, 0, sizeof segments, &segments));
  if (IsRecentModel(request.model))
    Check(process.SetPropertyData(kZelPropertyRunCurveSegments2, 0, sizeof segments, &segments));
}

}  // namespace zel
