/*
 * Works out the centre, origin, pixel pitch, amount and gain table from which vignetting is
 * corrected by distance from the optical centre. Scale and centre are settled first, for a given
 * scale, for the whole sensor area or for the run as it stands; then comes the amount, and an
 * amount of 0 ends the work early. The table comes last, built from the compact lens entry or
 * taken from a cache slot of the process data, which has to be filled before the call.
 */
#include "run/geometry/lens_correction_geometry.h"

#include <algorithm>
#include <array>
#include <bit>

#include "base/levels.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "lens/lens_records.h"
#include "lens/level_for_model.h"
#include "lens/radial_distortion.h"
#include "lens/radius_tables.h"
#include "property/image_area_record.h"
#include "run/geometry/picture_window.h"

using namespace zel;

namespace {

// The centre of a picture lies on a pixel or between two.
double CentreOffset(double centre) {
  // For whole or half centres this gives minus half the side: 2999.5, the middle of 6000 pixels,
  // gives n = 6000 and -3000, and 3000, the middle of 6001, gives -3000.5.
  const int64_t n = 1 - ToInt<int64_t>(-2 * centre);
  return -(static_cast<double>(n & 1) * 0.5 + static_cast<double>(n / 2));
}

// `place` counts in the picture at its RAW size.
tagZelFPoint PlaceOnSensor(CZelPropertyServer& run, const ZelImageAreaRecord& full, const tagZelFPoint& place) {
  const ZelImageAreaRecord reduced = run.GetOr(prop::ImageArea, full);
  if (reduced.validWidth == 0) return place;
  // The ratio of the widths serves both axes. With widths of 6000 and 3000 it is 2, so a place 60
  // pixels right of the reduced area's edge lies 120 right of the full one's.
  const double enlarged = static_cast<double>(full.validWidth) / reduced.validWidth;
  return {full.x + (place.x - reduced.x) * enlarged, full.y + (place.y - reduced.y) * enlarged};
}

void AdjustVignettingAmountForModel(ICZelPropertyContainer& run, uint32_t model, double* amount, uint32_t* isOn) {
  ZelLensParam record{};
  run.ReadIfPresent(prop::AsShotLensCorrections, &record);
  // The rule for the model takes the record as plain 32-bit words, so the record's size has to
  // stay a multiple of four; a missing record is passed as zeros.
  const auto words = std::bit_cast<std::array<uint32_t, sizeof record / sizeof(uint32_t)>>(record);
  UpdateLevelForModel(model, words.data(), isOn, amount, run.GetOr(prop::FocalLength, 0));
}

// For some lenses a camera records less than it means. An amount of a host is meant as it is: 100 corrects all.
double WeightAmount(CZelPropertyServer& run, uint32_t model, double amount) {
  constexpr uint32_t kStrongerLens = 4153;
  ZelLensEntry entry{};
  if (run.Get(prop::LensEntry, &entry) != kZelError_None) return amount;
  double weight = 1;
  if (entry.isUseLensEntry2 == 0)
    weight = run.GetOr(prop::VignettingWeight, 1.0);
  else if (entry.isUseLensEntry2 == 1 && entry.lensID == kStrongerLens && WeakensVignetting(model))
    weight = 0.65;
  // Dividing raises the amount, but not past 100 unless it was higher already: with 0.65, 50
  // becomes about 77, 80 stops at 100 and 120 stays 120. A weight outside the range above 0 and up
  // to 1 is ignored.
  return weight > 0 && weight <= 1 ? std::min(amount / weight, std::max(amount, 100.0)) : amount;
}

}  // namespace

ZelError ZelCalcLensCorrectionGeometry(CZelPropertyServer& run, tagZelFPoint tileOrigin, bool wholeArea,
                                       std::optional<double> scale, ZelLensCorrectionGeometry* geometry) {
  if (!geometry) return kZelError_NullPointer;
  const uint32_t model = run.GetOr(prop::ModelID, 0);
  const bool system = ZelIsSystemCameraModel(model), recent = ZelIsGen100GroupModel(model);
  double s = WorkingScale(run.values);
  geometry->scale = ScaleAgainstFullView(run);
  tagZelFPoint centre{}, origin{};
  run.ReadIfPresent(prop::RunCenter, &centre);
  run.ReadIfPresent(prop::RunOrigin, &origin);
  ZelImageAreaRecord area{};
  const ZelPropertyID areaId = recent ? kZelPropertyFullImageArea : kZelPropertyImageArea;
  const bool known = run.GetPropertyData(areaId, 0, sizeof area, &area) == kZelError_None;
  const CfaPhase phase = recent ? GetCfaPhase(run.GetOr(prop::ColorFilterPattern, 0)) : CfaPhase{};
  const double halfWidth = (static_cast<double>(area.validWidth) - 1) * 0.5;
  const double halfHeight = (static_cast<double>(area.validHeight) - 1) * 0.5;
  // A given scale wins over wholeArea. The picture then starts at 0 and its centre is the middle
  // of the area at that scale.
  if (scale) {
    geometry->scale = s = *scale;
    origin = {};
    centre = {halfWidth * s, halfHeight * s};
  } else if (wholeArea) {
    if (!known) return kZelError_DataMissing;
    geometry->scale = 1.0;
    // The run's origin is divided by its scale first, as PlaceOnSensor expects a place at RAW
    // size.
    origin = recent && s > 0 ? PlaceOnSensor(run, area, {origin.x / s, origin.y / s})
                             : tagZelFPoint{static_cast<double>(area.x), static_cast<double>(area.y)};
    centre = {area.x - static_cast<double>(phase.column) + halfWidth,
              area.y - static_cast<double>(phase.row) + halfHeight};
  }

  uint32_t isOn = run.StateOf(prop::VignettingCorrection);
  double amount = run.GetOr(prop::VignettingCorrection, 0);

  // May change both the amount and the switch, so it has to come before either is tested.
  AdjustVignettingAmountForModel(run, model, &amount, &isOn);
  geometry->amount = isOn == 0 ? 0 : amount;
  if (geometry->amount == 0) return kZelError_None;
  geometry->amount = WeightAmount(run, model, amount);

  // The scale is worked into the table, so geometry->scale has to be final here.
  if (!system && geometry->vignettingTable.empty())
    geometry->vignettingTable = BuildVignettingTable(run.GetOr(prop::CompactLensEntry, {}).light, geometry->scale);
  // The mosaic always has the pixels of the sensor; what is made of it has those of the RAW size.
  const bool sensorPitch = recent && (wholeArea || scale) && run.values.imageSource == kZelImageSrc_FullView;
  // A stored pitch of 6400 becomes 0.0064 millimetres.
  geometry->pitch = run.GetOr(sensorPitch ? prop::RecordedPixelPitch : prop::PixelPitch, 0) / 1000.0 / 1000.0;
  geometry->centre = {CentreOffset(centre.x), CentreOffset(centre.y)};
  geometry->origin = {origin.x - tileOrigin.x, origin.y - tileOrigin.y};
  if (!geometry->lensTable && run.processData())
    geometry->lensTable =
        ZelRef<CZelData>::Retain(run.processData()->slot(ZelCacheSlot::VignettingTable).object<CZelData>());
  if (geometry->lensTable || (!system && !geometry->vignettingTable.empty())) return kZelError_None;
  if (!ZelIsRecentCompactModel(model)) return kZelError_NotInitialized;
  geometry->amount = 0;  // recent compact cameras correct unasked, but their files may lack a table
  return kZelError_None;
}

double zel::ScaleAgainstFullView(CZelPropertyServer& run) {
  const RunValues& values = run.values;
  if (values.imageSource == kZelImageSrc_FullView) return values.requestScale;
  const auto widthOf = [&run](Property<tagZelSize> size) {
    return run.TryGet(size, kZelSizeIndex_Stored).value_or(tagZelSize{}).width;
  };
  // A source 1620 wide against a full view of 6480 turns a request scale of 0.5 into 0.125; if
  // either width is missing, the request scale stands.
  const double own = widthOf(ZelSizePropertyOfSource(values.imageSource)), full = widthOf(prop::TrimmedSize);
  return own > 0 && full > 0 ? values.requestScale * own / full : values.requestScale;
}

tagZelFPoint zel::MovedOpticalCentre(CZelPropertyServer& run, const LensGeometry& lens, ZelLensCentre correction) {
  if (run.IsOn(prop::LensCorrectionOffsets))
    return MapPointThroughDistortion(CentreWithoutDistortion(run, correction), lens.amount, PixelPitchOf(run),
                                     lens.entries());
  // y changes sign because the result counts downwards.
  const tagZelFPoint offset = GetOpticalCenterOffset(run, lens.entries());
  return {offset.x, -offset.y};
}
