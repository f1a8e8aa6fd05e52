/*
 * Builds the table of radial scales that leads from a point of the corrected picture to the place
 * where the lens drew it, and applies it in both directions. LensMap::Of picks one of three
 * sources: the lens table, a pair of camera curves blended by the amount, or one recorded curve;
 * an empty map leaves points where they are. LensFrame holds such a map with the sizes before and
 * after correction, looks the scale up by radius in ToCaptured and searches for the inverse in
 * FromCaptured.
 */
#include "run/geometry/lens_map.h"

#include <algorithm>
#include <cmath>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "core/resource_files.h"
#include "lens/debug_config.h"
#include "lens/distortion_mapping.h"
#include "lens/optical_centre.h"
#include "lens/radial_distortion.h"
#include "lens/radius_tables.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/geometry/lens_correction_geometry.h"
#include "run/geometry/output_geometry.h"

namespace zel {
namespace {

constexpr uint32_t kLegacyModelWithOwnCurves = 0x3340000;

tagZelFPoint StoredSize(CZelPropertyServer& run, ZelPropertyID id) {
  tagZelSize size{};
  if (run.GetPropertyData(id, static_cast<uint32_t>(kZelSizeIndex_Stored), sizeof size, &size) != kZelError_None)
    return {};
  return {static_cast<double>(size.width), static_cast<double>(size.height)};
}

// Sizes that could not be read arrive here as NaN from a division of zeros; they and infinite,
// zero or negative values count as no scaling.
double PositiveOrOne(double value) { return std::isfinite(value) && value > 0 ? value : 1; }

// ---- by the table of the lens ----

double ZoomOf(CZelPropertyServer& run) {
  double zoom = 1;
  if (run.Get(prop::DistortionScale, &zoom) != kZelError_None) zoom = 1;
  if (run.values.imageSource == kZelImageSrc_FullView) return PositiveOrOne(zoom);
  const tagZelFPoint small = StoredSize(run, prop::ThumbnailSize), full = StoredSize(run, prop::TrimmedSize);
  const double across = small.x / full.x, down = small.y / full.y;
  // Smaller over larger, so a different aspect ratio gives a factor below 1 whichever side
  // differs: 0.24 across and 0.25 down give 0.96.
  return PositiveOrOne(zoom) * PositiveOrOne(std::min(across, down) / std::max(across, down));
}

// In percent.
double AdjustedAmount(CZelPropertyServer& run, double amount) {
  const bool countsFromBase =
      ZelIsRecentCompactModel(run.GetOr(prop::ModelID, 0)) || run.GetOr(prop::HasBaseDistortion, 0) != 0;
  // An enlargement outside 0.5 to 2, bounds excluded, leaves the amount alone.
  if (const double enlarged = run.GetOr(prop::DistortionEnlargement, 1);
      countsFromBase && enlarged > 0.5 && enlarged < 2)
    amount *= enlarged;
  const bool expands =
      ZelIsLensDebuggingOn() && ReadSwitch(u"LensSetting.ini", "DistortionSliderExpand").value_or(0) != 0;
  // Widens a slider of 0 to 100 to the range -20 to 120; 50 stays 50.
  return expands ? amount / 100 * 140 - 20 : amount;
}

tagZelFPoint OpticalCentre(CZelPropertyServer& run, const LensGeometry& lens, double pitch) {
  tagZelFPoint centre = MovedOpticalCentre(run, lens, &ZelLensCorrectionOffsets::distortion);
  // Dividing by the pitch turns the debug shifts into pixels; y is subtracted, as the centre
  // counts downwards.
  if (const auto debug = ActiveLensDebugSettings())
    centre.x += debug->shiftX / pitch, centre.y -= debug->shiftY / pitch;
  return std::isfinite(centre.x) && std::isfinite(centre.y) ? centre : tagZelFPoint{};
}

// `plain`: as the legacy engine has it, about the middle of the picture and by the amount as it stands.
LensMap MapOfLensTable(CZelPropertyServer& run, bool plain) {
  const LensGeometry lens = LensGeometry::Of(run, run.processData());
  if (!lens.table) return {};
  const double pitch = PixelPitchOf(run);
  if (!(pitch > 0)) throw CZelException(kZelError_NotSupported);
  const double zoom = ZoomOf(run);  // stores the enlargement that AdjustedAmount reads
  const double amount = (plain ? lens.amount : AdjustedAmount(run, lens.amount)) / 100;
  // Entries count in millionths: 20000 at half the amount gives a scale of 1.01.
  return {.scales = {kForwardEntries, LensSteps(pitch), [&](size_t i) { return 1 + lens.entries()[i] / 1e6 * amount; }},
          .zoom = zoom,
          .centre = plain ? tagZelFPoint{} : OpticalCentre(run, lens, pitch)};
}

// ---- by the curves of a compact camera ----

// Some cameras enlarge the picture a little, so that its border stays filled.
double BorderScale(CZelPropertyServer& run, std::span<const double> corrected, bool amountIsOn) {
  const uint32_t model = run.GetOr(prop::ModelID, 0), index = GetModelIndex(model);
  // Index 65 gets a border scale at any amount, early compact models with an index other than 0
  // only while the amount is not 0.
  if (index != 65 && !(amountIsOn && index != 0 && IsEarlyCompactModel(model))) return 1;
  const tagZelFPoint size = StoredSize(run, prop::TrimmedSize);
  const double scale = ScaleAgainstFullView(run);
  return ZelCalcBorderScale(corrected, {std::trunc(size.x * scale) / 2, std::trunc(size.y * scale) / 2});
}

// The first curve is what the camera always corrects, the second the whole correction.
LensMap MapOfTwoCurves(CZelPropertyServer& run, double amount) {
  const ZelCompactLensEntry entry = run.GetOr(prop::CompactLensEntry, {});
  const std::vector<double> whole = BuildRadiusScaleTable(entry, entry.whole);
  if (whole.size() < 2) return {};
  const std::vector<double> always = BuildRadiusScaleTable(entry, entry.always);
  const double border = BorderScale(run, whole, amount != 0);
  const auto at = [](const std::vector<double>& curve, size_t i) {
    // The curves may differ in length: past its end a curve keeps its last value, and one with
    // fewer than two entries counts as 1, which moves nothing.
    return curve.size() < 2 ? 1 : curve[std::min(i, curve.size() - 1)];
  };
  // Amount 0 gives the first curve and 100 the second; with 1.02 and 1.06 at a radius, 50 gives
  // 1.04 before the border scale.
  return {.scales = {std::max(always.size(), whole.size()), 1.0,
                     [&](size_t i) { return border * std::lerp(at(always, i), at(whole, i), amount / 100); }},
          .fromCameraCurves = true};
}

LensMap MapOfOneCurve(CZelPropertyServer& run) {
  constexpr double kEntriesPerPixel = 10;
  const std::vector<double> curve = RecordedDistortion(run);
  // Entry 2500 belongs to a radius of 250 pixels. An empty curve gives an empty table, on which
  // LensMap::Of goes on to the lens table.
  return {.scales = {curve.size(), kEntriesPerPixel, [&](size_t i) { return curve[i]; }}, .fromCameraCurves = true};
}

}  // namespace

LensMap LensMap::Of(CZelPropertyServer& run) {
  // Pictures that lie ready in a file come corrected from the camera.
  if (!ZelIsRawFileKind(run.GetOr(prop::FileKind, 0)) || ZelIsEmbeddedImageSource(run.values.imageSource)) return {};
  const uint32_t model = run.GetOr(prop::ModelID, 0);
  const bool legacy = run.GetOr(prop::IsLegacyEngineModel, 0) == 1;
  const bool ownCurves = legacy && model == kLegacyModelWithOwnCurves, plain = legacy && !ownCurves;
  const bool isOn = run.IsOn(prop::DistortionCorrection);
  const double amount = isOn ? run.GetOr(prop::DistortionCorrection, 0) : 0;

  // These models go by the lens table even if the file brings camera curves, so this test has to
  // come first.
  if (ZelIsSystemCameraModel(model) || ZelIsRecentCompactModel(model)) return MapOfLensTable(run, plain);
  if (run.HasValue(prop::CompactLensEntry))
    return plain && !isOn && !run.HasValue(prop::CompactDistortionCurve) ? LensMap{} : MapOfTwoCurves(run, amount);
  // With an amount of 0 the recorded curve still applies; it gives way to the lens table when it
  // is empty.
  if (amount == 0 || ownCurves)
    if (LensMap recorded = MapOfOneCurve(run); !recorded.scales.empty()) return recorded;
  return MapOfLensTable(run, plain);
}

LensFrame::LensFrame(CZelPropertyServer& run)
    : map(LensMap::Of(run)),
      size(run.Require(prop::TrimmedSize, kZelSizeIndex_LensOnly)),
      captured(run.Require(prop::TrimmedSize, kZelSizeIndex_Stored)) {}

double LensFrame::ScaleAt(double radius) const {
  return map.scales.lookup().At(static_cast<float>(std::min(radius, 1e9)));
}

tagZelFPoint LensFrame::ToCaptured(const tagZelFPoint& p) const {
  if (map.scales.empty()) return p;
  const tagZelFPoint q{p.x / map.zoom - map.centre.x, p.y / map.zoom - map.centre.y};
  const double scale = ScaleAt(std::hypot(q.x, q.y));
  return {q.x * scale + map.centre.x, q.y * scale + map.centre.y};
}

// Lenses keep the order of distances, so the one that leads to the point is found by halves.
tagZelFPoint LensFrame::FromCaptured(const tagZelFPoint& p) const {
  if (map.scales.empty()) return p;
  const tagZelFPoint drawn{p.x - map.centre.x, p.y - map.centre.y};
  const double distance = std::hypot(drawn.x, drawn.y);
  double factor = 1;
  // The captured distance is the corrected one times the scale there, so the factor sought is the
  // one that gives 1 when multiplied by the scale at its own radius.
  const auto isShort = [&] { return factor * ScaleAt(factor * distance) < 1; };
  while (factor < 8 && isShort()) factor *= 1.25;
  // With a scale of 1.25 at every radius the factor goes 1, 0.5, 0.75, 0.875 and settles at 0.8,
  // so a distance of 1250 comes back as 1000. The growth before this stops once the factor reaches
  // 8, so a table without a solution still ends.
  for (double step = factor / 2; step > 1e-6; step /= 2) factor += isShort() ? step : -step;
  return {(drawn.x * factor + map.centre.x) * map.zoom, (drawn.y * factor + map.centre.y) * map.zoom};
}

bool LensFrame::Shows(const tagZelFPoint& p) const {
  const tagZelFPoint source = ToCaptured(p);
  // Points count from the middle, so half the captured size is the limit, border included.
  return std::abs(source.x) <= captured.width / 2.0 && std::abs(source.y) <= captured.height / 2.0;
}

}  // namespace zel
