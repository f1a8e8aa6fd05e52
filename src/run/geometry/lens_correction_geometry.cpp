#include "run/geometry/lens_correction_geometry.h"

#include <array>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/request_names.h"
#include "container/image_area_record.h"
#include "lens/lens_records.h"
#include "lens/level_for_model.h"
#include "lens/vignetting_table.h"
#include "run/geometry/picture_window.h"

using namespace zel;

namespace {

// The centre of a picture lies on a pixel or between two.
double CentreOffset(double centre) {
  const int64_t n = 1 - ToInt<int64_t>(-2 * centre);
  return -(static_cast<double>(n & 1) * 0.5 + static_cast<double>(n / 2));
}

void AdjustVignettingAmountForModel(ICZelPropertyContainer& run, uint32_t model, double* amount, uint32_t* isOn) {
  uint32_t record[sizeof(ZelLensParam) / sizeof(uint32_t)] = {};
  (void)run.GetPropertyData(kZelPropertyAsShotLensCorrections, 0, sizeof record, record);
  UpdateLevelForModel(model, record, isOn, amount, run.GetOr(prop::FocalLength, 0));
}

// What the lens data say about a correction that the camera or the lens made itself.
double WeightAmount(CZelPropertyServer& run, uint32_t modelIndex, double amount) {
  constexpr uint32_t kStrongerLens = 4153;
  ZelLensEntry entry{};
  if (run.GetPropertyData(kZelPropertyLensEntry, 0, sizeof entry, &entry) != kZelError_None) return amount;
  if (entry.version == 0) {
    const double weight = run.GetOr(prop::VignettingWeight, 1.0);
    return weight > 0 && weight <= 1 ? amount / weight : amount;
  }
  const bool stronger =
      entry.version == 1 && entry.lensID == kStrongerLens && (modelIndex == 46 || modelIndex == 57 || modelIndex == 64);
  return stronger ? amount * 1.5384615384615385 : amount;
}

}  // namespace

ZelError ZelCalcLensCorrectionGeometry(CZelPropertyServer& run, tagZelFPoint tileOrigin, bool wholeArea,
                                       std::optional<double> scale, ZelLensCorrectionGeometry* geometry) {
  if (!geometry) return kZelError_NullPointer;
  const uint32_t model = run.GetOr(prop::ModelID, 0);
  const bool system = ZelIsSystemCameraModel(model), recent = ZelIsGen100GroupModel(model);
  std::array<uint8_t, 876> lens{};
  if (!system && geometry->vignettingTable.empty() &&
      run.GetPropertyData(kZelPropertyCompactLensEntry, 0, sizeof lens, lens.data()) == kZelError_None)
    geometry->vignettingTable = BuildVignettingTable({lens.data(), lens.size()}, run.values.requestScale);

  double s = WorkingScale(run.values);
  geometry->scale = run.values.requestScale;
  tagZelFPoint centre{}, origin{};
  (void)run.GetPropertyData(kZelPropertyRunCenter, 0, sizeof centre, &centre);
  (void)run.GetPropertyData(kZelPropertyRunOrigin, 0, sizeof origin, &origin);
  ZelImageAreaRecord area{};
  const ZelPropertyID areaId = recent ? kZelPropertyFullImageArea : kZelPropertyImageArea;
  const bool known = run.GetPropertyData(areaId, 0, sizeof area, &area) == kZelError_None;
  const CfaPhase phase = recent ? GetCfaPhase(run.GetOr(prop::ColorFilterPattern, 0)) : CfaPhase{};
  const double halfWidth = (static_cast<double>(area.validWidth) - 1) * 0.5;
  const double halfHeight = (static_cast<double>(area.validHeight) - 1) * 0.5;
  if (scale) {
    geometry->scale = s = *scale;
    origin = {};
    centre = {halfWidth * s, halfHeight * s};
  } else if (wholeArea) {
    if (!known) return kZelError_DataMissing;
    geometry->scale = 1.0;
    origin = recent && s > 0 ? tagZelFPoint{origin.x / s, origin.y / s}
                             : tagZelFPoint{static_cast<double>(area.x), static_cast<double>(area.y)};
    centre = {area.x - static_cast<double>(phase.column) + halfWidth,
              area.y - static_cast<double>(phase.row) + halfHeight};
  }

  uint32_t isOn = 0;
  double amount = run.GetOr(prop::VignettingCorrection, 0);
  if (run.GetPropertyState(kZelPropertyVignettingCorrection, &isOn) != kZelError_None) isOn = 0;
  AdjustVignettingAmountForModel(run, model, &amount, &isOn);
  geometry->amount = isOn == 0 ? 0 : amount;
  if (geometry->amount == 0) return kZelError_None;
  geometry->amount = WeightAmount(run, GetModelIndex(model), amount);

  const bool sensorPitch = recent && run.values.imageSource == kZelImageSrc_FullView;
  geometry->pitch = run.GetOr(sensorPitch ? prop::RecordedPixelPitch : prop::PixelPitch, 0) / 1000.0 / 1000.0;
  geometry->centre = {CentreOffset(centre.x), CentreOffset(centre.y)};
  geometry->origin = {origin.x - tileOrigin.x, origin.y - tileOrigin.y};
  if (!geometry->lensTable && run.processData())
    geometry->lensTable =
        ZelRef<CZelData>::Retain(run.processData()->slot(ZelCacheSlot::VignettingTable).object<CZelData>());
  return geometry->lensTable || (!system && !geometry->vignettingTable.empty()) ? kZelError_None
                                                                                : kZelError_NotInitialized;
}
