/*
 * Turns a profile, opened with Little CMS, into curves, a matrix to XYZ and perhaps a cube, or
 * into nothing if it has another form. ShapedSpace::Read decides by the tags which of two readers
 * is tried: one for plain primaries, one for a table of a fixed form. Both get their curves from
 * TablesOf, which builds a table from code to light and then its inverse, and keeps the latest
 * under a mutex, so that equal curves can share one pointer. An empty result is an ordinary
 * answer, and callers need another way for it.
 */
#include "plugins/vcm/shaped_space.h"

#include <lcms2_plugin.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <mutex>

namespace zel::vcm {
namespace {

constexpr int32_t kCodes = 65536;
using Light = std::vector<float>;

// Empty for a curve that falls, or does not run from black to white.
Light LightOf(const cmsToneCurve* curve) {
  Light light(kCodes);
  const uint32_t entries = cmsGetToneCurveEstimatedTableEntries(curve);
  const uint16_t* table = cmsGetToneCurveEstimatedTable(curve);
  const bool isFormula = cmsGetToneCurveParametricType(curve) != 0;
  if (!isFormula && (entries < 2 || !table)) return {};
  float highest = 0;
  for (int32_t code = 0; code < kCodes; ++code) {
    float value;
    if (isFormula) {
      value = cmsEvalToneCurveFloat(curve, static_cast<float>(code) / (kCodes - 1));
    } else {
      // Between the entries of a stored table without rounding to 16 bits, which would cost the shadows.
      const double place = static_cast<double>(code) * (entries - 1) / (kCodes - 1);
      // At the last code the place is entries - 1, so k is held one lower and the fraction becomes
      // 1: with 1024 entries, k is 1022 and the value is that of table[1023].
      const auto k = std::min(static_cast<uint32_t>(place), entries - 2);
      value = static_cast<float>((table[k] + (place - k) * (static_cast<double>(table[k + 1]) - table[k])) / 65535);
    }
    if (!std::isfinite(value) || value < highest - 1e-4f) return {};  // only Little CMS can follow it
    // Dips of up to 1e-4 are forgiven; holding the highest value so far turns them into level
    // stretches, so the table never falls and InverseOf can walk it.
    highest = std::clamp(value, highest, 1.0f);
    light[static_cast<size_t>(code)] = highest;
  }
  if (light.back() < 0.9f || light.front() > 0.1f) return {};
  return light;
}

// The code for every light, at places that are evenly spaced by its square root.
std::vector<MatrixStep::Cell> InverseOf(const Light& light) {
  constexpr int32_t n = MatrixStep::kEncodeCells;
  std::vector<MatrixStep::Cell> cells(n + 1);
  // Light and wanted both rise, so k moves only forwards and one pass serves all the cells.
  size_t k = 0;
  double last = 0;
  for (int32_t i = 0; i <= n; ++i) {
    // Cell 4096 of 8192 has the root 0.5 and so the light 0.25.
    const double root = static_cast<double>(i) / n, wanted = root * root;
    while (k + 2 < light.size() && light[k + 1] < wanted) ++k;
    const double from = light[k], to = light[k + 1];
    // A level stretch would divide by zero and takes its lower code instead. The clamp holds
    // lights beyond the ends of the curve: if the last stretch rises to 0.95, the light 1 still
    // gives code 65535.
    const double code = static_cast<double>(k) + (to > from ? std::clamp((wanted - from) / (to - from), 0.0, 1.0) : 0);
    cells[static_cast<size_t>(i)] = {static_cast<float>(code), 0};
    // The rise needs the next code, so it is filled in one round later; the last cell keeps 0.
    if (i > 0) cells[static_cast<size_t>(i - 1)].rise = static_cast<float>(code - last);
    last = code;
  }
  return cells;
}

// What tells curves apart is the table that Little CMS makes of each, also of a formula.
struct KeptCurve {
  // Part of the key because LightOf evaluates a formula but interpolates a table, so equal entries
  // can still give different light.
  bool isFormula;
  std::vector<uint16_t> entries;
  std::shared_ptr<const ToneTables> tables;
};

// Null for a curve that only Little CMS can follow.
std::shared_ptr<const ToneTables> TablesOf(const cmsToneCurve* curve) {
  constexpr size_t kMostKept = 12;
  static std::mutex mutex;
  static std::deque<KeptCurve> kept;  // the latest first
  const uint16_t* entries = curve ? cmsGetToneCurveEstimatedTable(curve) : nullptr;
  if (!entries) return nullptr;
  KeptCurve wanted{cmsGetToneCurveParametricType(curve) != 0,
                   {entries, entries + cmsGetToneCurveEstimatedTableEntries(curve)},
                   nullptr};

  // Held while the tables are made, so that two threads with the same new curve make them once and
  // get the same pointer.
  const std::lock_guard lock(mutex);
  const auto found = std::ranges::find_if(kept, [&](const KeptCurve& other) {
    return other.isFormula == wanted.isFormula && other.entries == wanted.entries;
  });
  if (found != kept.end()) {
    std::rotate(kept.begin(), found, found + 1);
    return kept.front().tables;
  }
  Light light = LightOf(curve);
  if (light.empty()) return nullptr;
  auto codes = InverseOf(light);
  wanted.tables = std::make_shared<const ToneTables>(ToneTables{std::move(light), std::move(codes)});
  kept.push_front(std::move(wanted));
  if (kept.size() > kMostKept) kept.pop_back();
  return kept.front().tables;
}

std::optional<ShapedSpace> ReadPrimaries(cmsHPROFILE profile) {
  constexpr cmsTagSignature kColorants[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
  constexpr cmsTagSignature kCurves[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
  if (!cmsIsMatrixShaper(profile)) return {};
  ShapedSpace space;
  for (size_t c = 0; c < 3; ++c) {
    const auto* xyz = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, kColorants[c]));
    space.curves[c] = TablesOf(static_cast<const cmsToneCurve*>(cmsReadTag(profile, kCurves[c])));
    if (!xyz || !space.curves[c]) return {};
    // One column for each colorant, so the matrix times r, g, b gives X, Y, Z.
    space.toXyz[c] = xyz->X, space.toXyz[3 + c] = xyz->Y, space.toXyz[6 + c] = xyz->Z;
  }
  return space;
}

// Walks the stages of a table, as long as each is of the kind that is asked for and has three channels.
class Stages {
 public:
  explicit Stages(const cmsPipeline* table) : next_(table ? cmsPipelineGetPtrToFirstStage(table) : nullptr) {}

  // Moves on only when the stage fits. The cast is unchecked, so Data must be the type that Little
  // CMS keeps for this kind.
  template <class Data>
  const Data* Take(cmsStageSignature kind) {
    const cmsStage* stage = next_;
    if (!stage || cmsStageType(stage) != kind || cmsStageInputChannels(stage) != 3 ||
        cmsStageOutputChannels(stage) != 3)
      return nullptr;
    next_ = cmsStageNext(stage);
    return static_cast<const Data*>(cmsStageData(stage));
  }
  const _cmsStageToneCurvesData* TakeCurves() { return Take<_cmsStageToneCurvesData>(cmsSigCurveSetElemType); }
  bool TakeStraightCurves() {
    const auto* curves = TakeCurves();
    return curves && std::all_of(curves->TheCurves, curves->TheCurves + 3, cmsIsToneCurveLinear);
  }
  bool AtEnd() const { return !next_; }

 private:
  const cmsStage* next_;
};

// A table of this form and no other: a grid of 33 points, curves, a matrix.
std::optional<ShapedSpace> ReadCubeAndPrimaries(cmsHPROFILE profile) {
  constexpr auto kPoints = static_cast<uint32_t>(ColourCube::kPoints);
  Stages stages(static_cast<const cmsPipeline*>(cmsReadTag(profile, cmsSigAToB0Tag)));
  if (!stages.TakeStraightCurves()) return {};
  const auto* grid = stages.Take<_cmsStageCLutData>(cmsSigCLutElemType);
  const auto* curves = grid ? stages.TakeCurves() : nullptr;
  const auto* matrix = curves ? stages.Take<_cmsStageMatrixData>(cmsSigMatrixElemType) : nullptr;
  // Turns away what a ShapedSpace has no place for: other grid sizes, float nodes, an offset to
  // the matrix, stages left over.
  if (!matrix || !stages.TakeStraightCurves() || !stages.AtEnd() || grid->HasFloatValues ||
      std::count(grid->Params->nSamples, grid->Params->nSamples + 3, kPoints) != 3 ||
      (matrix->Offset && std::count(matrix->Offset, matrix->Offset + 3, 0.0) != 3))
    return {};

  ShapedSpace space;
  for (size_t c = 0; c < 3; ++c)
    if (!(space.curves[c] = TablesOf(curves->TheCurves[c]))) return {};
  // Little CMS lets 1 in a pipeline stand for 65535 / 32768 in XYZ, about 1.99997; the factor goes
  // into the matrix here.
  for (size_t i = 0; i < space.toXyz.size(); ++i) space.toXyz[i] = matrix->Double[i] * 65535 / 32768;
  space.cube = std::make_shared<const ColourCube>([&](int32_t r, int32_t g, int32_t b) {
    // Red varies slowest: the node 1, 2, 3 starts at 3 * ((1 * 33 + 2) * 33 + 3) = 3474.
    const uint16_t* node = grid->Tab.T + 3 * ((r * ColourCube::kPoints + g) * ColourCube::kPoints + b);
    return ColourCube::Colour{node[0], node[1], node[2]};
  });
  return space;
}

}  // namespace

std::optional<ShapedSpace> ShapedSpace::Read(cmsHPROFILE profile, bool asSource) {
  if (!profile || cmsGetPCS(profile) != cmsSigXYZData) return {};
  // Tables come before primaries, whichever direction they are for.
  for (cmsTagSignature tag :
       {cmsSigAToB1Tag, cmsSigAToB2Tag, cmsSigBToA0Tag, cmsSigBToA1Tag, cmsSigBToA2Tag, cmsSigDToB0Tag, cmsSigDToB1Tag,
        cmsSigDToB2Tag, cmsSigDToB3Tag, cmsSigBToD0Tag, cmsSigBToD1Tag, cmsSigBToD2Tag, cmsSigBToD3Tag}) {
    if (cmsIsTag(profile, tag)) return {};
  }
  if (!cmsIsTag(profile, cmsSigAToB0Tag)) return ReadPrimaries(profile);
  // A cube is not run backwards here, so a destination with this tag is refused even if it has
  // primaries as well.
  return asSource ? ReadCubeAndPrimaries(profile) : std::nullopt;
}

}  // namespace zel::vcm
