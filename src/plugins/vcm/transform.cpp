/*
 * Builds the steps that carry 16-bit RGB through a chain of profiles, keeps the latest results and
 * runs them. Find looks among the kept transforms and otherwise calls Make, which first tries to
 * follow the chain pair by pair with the profiles' own curves and primaries. If that fails,
 * FillGrid samples the whole chain into a cube and picks, of up to three forms, the one that
 * strays least. Convert applies steps_ in order and in place. The list of kept transforms is
 * shared between threads; keptMutex guards it but is not held while a transform is made.
 */
#include "plugins/vcm/transform.h"
#include "plugins/vcm/cms_memory.h"

#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <mutex>
#include <optional>

#include "base/matrix.h"

namespace zel::vcm {
namespace {

// Stored primaries are rounded: so much may lie between those of one space in two profiles.
constexpr double kRounding = 2e-4;

bool IsIdentity(const std::array<double, 9>& matrix) {
  for (size_t i = 0; i < matrix.size(); ++i)
    if (std::abs(matrix[i] - (i % 4 == 0 ? 1 : 0)) > kRounding) return false;
  return true;
}

struct Kept {
  std::vector<Link> chain;
  std::shared_ptr<const Transform> transform;
};
constexpr size_t kMostKept = 16;
std::mutex keptMutex;
std::deque<Kept> kept;  // the latest first

// Comparing the pointers first spares the bytes; when they differ both profiles are read, so no
// link may hold a null one.
bool AreEqual(std::span<const Link> a, std::span<const Link> b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Link& x, const Link& y) {
    return x.rendering == y.rendering && (x.profile == y.profile || *x.profile == *y.profile);
  });
}

// Lab colours as the roots of X, Y and Z that make up L, a and b, so that a cube mixes them as a profile does.
constexpr double kHighestRoot = 1.3;

ColourCube::Colour RootsOf(const cmsCIELab& lab) {
  const auto code = [](double root) {
    return static_cast<uint16_t>(std::clamp(root / kHighestRoot, 0.0, 1.0) * 65535 + 0.5);
  };
  // Undoes L = 116 y - 16, a = 500 (x - y) and b = 200 (y - z). White has the root 1, code 50412,
  // which leaves room for colours whose x or z root is higher.
  const double y = (lab.L + 16) / 116;
  return {code(y + lab.a / 500), code(y), code(y - lab.b / 200)};
}

std::shared_ptr<const ToneTables> LightOfRoots() {
  static const auto tables = [] {
    // The codes stay empty, so these tables can stand only on the decoding side of AddShaping.
    ToneTables made;
    for (int32_t code = 0; code <= 65535; ++code) {
      const double root = code * kHighestRoot / 65535;
      // The cube above 24 / 116 and the straight line below it meet there, at about 0.00886.
      made.light.push_back(static_cast<float>(root > 24.0 / 116 ? std::pow(root, 3) : (root - 16.0 / 116) * 108 / 841));
    }
    return std::make_shared<const ToneTables>(std::move(made));
  }();
  return tables;
}

std::shared_ptr<const Transform> FindKept(std::span<const Link> chain) {
  const std::lock_guard lock(keptMutex);
  const auto found = std::find_if(kept.begin(), kept.end(), [&](const Kept& k) { return AreEqual(k.chain, chain); });
  if (found == kept.end()) return nullptr;
  std::rotate(kept.begin(), found, found + 1);
  return kept.front().transform;
}

}  // namespace

std::shared_ptr<const Transform> Transform::Find(std::span<const Link> chain) {
  if (auto found = FindKept(chain)) return found;
  auto made = UnlessMemoryWasShort([&] { return Make(chain); });
  if (!made) return nullptr;
  const std::lock_guard lock(keptMutex);
  kept.push_front({{chain.begin(), chain.end()}, made});
  if (kept.size() > kMostKept) kept.pop_back();
  return made;
}

std::shared_ptr<const Transform> Transform::Make(std::span<const Link> chain) {
  if (chain.size() < 2) return nullptr;
  for (const Link& end : {chain.front(), chain.back()}) {
    const CmsProfile profile = OpenWithLittleCms(end.profile);
    if (!profile || cmsGetColorSpace(profile.get()) != cmsSigRgbData) return nullptr;
  }
  auto transform = std::make_shared<Transform>();
  // Every second profile of a chain gives device colours again, which the one behind it reads as its own.
  bool exactly = chain.size() % 2 == 0;
  // The pairs are 0 to 1, then 2 to 3. A pair of equal profiles adds no step, so a chain of such
  // pairs ends with none and changes nothing. An odd chain goes straight to the grid.
  for (size_t i = 0; exactly && i < chain.size(); i += 2) {
    const ProfileBytes &from = chain[i].profile, &to = chain[i + 1].profile;
    if (*from != *to) exactly = transform->AddSteps(from, to);
  }
  if (exactly) return transform;
  // Steps of earlier pairs must go, because the grid covers the chain from its start.
  transform->steps_.clear();
  return transform->FillGrid(chain) ? transform : nullptr;
}

// Curves and primaries that the destination undoes are left out, so a cube keeps every colour of its own space.
bool Transform::AddSteps(const ProfileBytes& from, const ProfileBytes& to) {
  const auto source = ShapedSpace::Read(OpenWithLittleCms(from).get(), true);
  const auto destination = source ? ShapedSpace::Read(OpenWithLittleCms(to).get(), false) : std::nullopt;
  const auto fromXyz = destination ? MatrixInverse3x3(destination->toXyz) : std::nullopt;
  if (!fromXyz) return false;
  std::array<double, 9> matrix;
  MatrixMultiply3x3(fromXyz->data(), source->toXyz.data(), matrix.data());
  if (source->cube && !source->cube->ChangesNothing()) steps_.emplace_back(source->cube);
  // Curves are compared by pointer, which works because TablesOf hands out the same tables for a
  // curve it has kept.
  if (source->curves == destination->curves && IsIdentity(matrix)) return true;

  AddShaping(source->curves, matrix, destination->curves);
  return true;
}

void Transform::AddShaping(const Curves& from, const std::array<double, 9>& matrix, const Curves& to) {
  Shaping step{from, to, {}};
  for (size_t c = 0; c < 3; ++c) {
    // These point into tables that from and to keep alive; moving the step moves the shared
    // pointers and not the tables, so the addresses stay valid.
    step.kernel.decode[c] = step.from[c]->light.data();
    step.kernel.encode[c] = step.to[c]->codes.data();
    // White stays white in spite of rounding.
    const double* row = &matrix[3 * c];
    const double sum = row[0] + row[1] + row[2];
    // For green, the row 0.1, 0.8, 0.1 is stored as 1, 0.1, 0.1: the sum for grey, then the shares
    // of red and blue. A sum of 1.0001 becomes 1.
    step.kernel.matrix[3 * c] = static_cast<float>(std::abs(sum - 1) < kRounding ? 1 : sum);
    step.kernel.matrix[3 * c + 1] = static_cast<float>(row[c == 0 ? 1 : 0]);
    step.kernel.matrix[3 * c + 2] = static_cast<float>(row[c == 2 ? 1 : 2]);
  }
  steps_.emplace_back(std::move(step));
}

// One cube for the whole chain is the quickest form. Where codes are nearly light, or colours of a wide space are cut
// off, it may stray too far; then the cube ends in Lab, and a destination of primaries is followed exactly.
bool Transform::FillGrid(std::span<const Link> chain) {
  const CmsChain truth(chain);
  if (!truth) return false;
  const auto destination = ShapedSpace::Read(OpenWithLittleCms(chain.back().profile).get(), false);
  const auto fromXyz = destination ? MatrixInverse3x3(destination->toXyz) : std::nullopt;

  struct Form {
    bool throughLab, curved;
  };
  double least = std::numeric_limits<double>::infinity();
  // Forms are tried in this order until one is near enough; if none is, the nearest stays in
  // steps_. Without an inverse for the destination, the second is skipped and the curved one ends
  // in device colours.
  for (const Form& form : {Form{false, false}, {true, false}, {fromXyz.has_value(), true}}) {
    if (form.throughLab && !fromXyz) continue;
    Transform made;
    made.AddCube(truth, form.throughLab, form.curved);
    if (form.throughLab) {
      std::array<double, 9> matrix = *fromXyz;
      const cmsCIEXYZ& white = *cmsD50_XYZ();
      // The roots give light relative to white, so each column is scaled by the X, Y or Z of D50
      // to match a matrix that expects XYZ.
      for (size_t i = 0; i < matrix.size(); ++i) matrix[i] *= i % 3 == 0 ? white.X : i % 3 == 1 ? white.Y : white.Z;
      made.AddShaping({LightOfRoots(), LightOfRoots(), LightOfRoots()}, matrix, destination->curves);
    }
    const double farthest = truth.Farthest([&](auto& colour) { made.Convert(&colour[0], &colour[1], &colour[2], 1); });
    if (farthest < least) steps_ = std::move(made.steps_), least = farthest;
    if (least < (form.throughLab ? CmsChain::kNear / 3 : CmsChain::kNear)) break;
  }
  return true;
}

void Transform::AddCube(const CmsChain& truth, bool toLab, bool curved) {
  const Curve& curve = truth.CurveForShadows();
  std::array<uint16_t, ColourCube::kPoints> codes;
  for (int32_t i = 0; i < ColourCube::kPoints; ++i) {
    const uint16_t level = ColourCube::LevelAt(i);
    // With a curve, a node is sampled at the first code that the curve brings up to its level, so
    // curve and cube together give the true colour there. The curve must not fall, or the binary
    // search has no meaning.
    codes[static_cast<size_t>(i)] =
        curved ? static_cast<uint16_t>(std::ranges::lower_bound(curve, level) - curve.begin()) : level;
  }
  if (curved) steps_.emplace_back(curve);
  steps_.emplace_back(std::make_shared<const ColourCube>([&](int32_t r, int32_t g, int32_t b) {
    const ColourCube::Colour colour{codes[static_cast<size_t>(r)], codes[static_cast<size_t>(g)],
                                    codes[static_cast<size_t>(b)]};
    return toLab ? RootsOf(truth.LabAt(colour)) : truth.At(colour);
  }));
}

void Transform::Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const {
  for (const auto& step : steps_) {
    if (const auto* shaping = std::get_if<Shaping>(&step)) {
      ConvertByMatrix(r, g, b, count, shaping->kernel);
    } else if (const auto* curve = std::get_if<Curve>(&step)) {
      for (uint16_t* const samples : {r, g, b})
        for (int32_t i = 0; i < count; ++i) samples[i] = (*curve)[samples[i]];
    } else {
      std::get<Cube>(step)->Convert(r, g, b, count);
    }
  }
}

}  // namespace zel::vcm
