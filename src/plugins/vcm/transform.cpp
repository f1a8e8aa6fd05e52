#include "plugins/vcm/transform.h"
#include "plugins/vcm/cms_memory.h"

#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <deque>
#include <mutex>
#include <optional>

namespace zel::vcm {
namespace {

constexpr int32_t kCodes = 65536;

struct CloseProfile {
  void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using CmsProfile = std::unique_ptr<void, CloseProfile>;

CmsProfile OpenWithLittleCms(const ProfileBytes& bytes) {
  return CmsProfile(cmsOpenProfileFromMemTHR(CmsContext(), bytes->data(), static_cast<cmsUInt32Number>(bytes->size())));
}

struct Matrix {
  double m[3][3];

  std::optional<Matrix> Inverse() const {
    const auto cofactor = [&](int r, int c) {
      const int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
      return m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
    };
    const double determinant = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    if (!(std::abs(determinant) > 1e-6)) return {};
    Matrix inverse;
    for (int r = 0; r < 3; ++r)
      for (int c = 0; c < 3; ++c) inverse.m[c][r] = cofactor(r, c) / determinant;
    return inverse;
  }
  Matrix operator*(const Matrix& other) const {
    Matrix product{};
    for (int r = 0; r < 3; ++r)
      for (int c = 0; c < 3; ++c)
        for (int k = 0; k < 3; ++k) product.m[r][c] += m[r][k] * other.m[k][c];
    return product;
  }
};

using Light = std::vector<float>;  // of every 16-bit code, never falling

// A profile that is nothing but three primaries and three rising curves.
struct ShapedSpace {
  Matrix toXyz;
  std::shared_ptr<const Light> curves[3];
};

std::shared_ptr<const Light> ReadCurve(cmsHPROFILE profile, cmsTagSignature tag) {
  const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(profile, tag));
  if (!curve) return nullptr;
  auto light = std::make_shared<Light>(kCodes);
  const uint32_t entries = cmsGetToneCurveEstimatedTableEntries(curve);
  const uint16_t* table = cmsGetToneCurveEstimatedTable(curve);
  const bool isFormula = cmsGetToneCurveParametricType(curve) != 0;
  if (!isFormula && (entries < 2 || !table)) return nullptr;
  float highest = 0;
  for (int32_t code = 0; code < kCodes; ++code) {
    float value;
    if (isFormula) {
      value = cmsEvalToneCurveFloat(curve, static_cast<float>(code) / (kCodes - 1));
    } else {
      // Between the entries of a stored table without rounding to 16 bits, which would cost the shadows.
      const double place = static_cast<double>(code) * (entries - 1) / (kCodes - 1);
      const auto k = std::min(static_cast<uint32_t>(place), entries - 2);
      value = static_cast<float>((table[k] + (place - k) * (static_cast<double>(table[k + 1]) - table[k])) / 65535);
    }
    if (!std::isfinite(value) || value < highest - 1e-4f) return nullptr;  // Little CMS knows what to do with it
    highest = std::clamp(value, highest, 1.0f);
    (*light)[static_cast<size_t>(code)] = highest;
  }
  if (light->back() < 0.9f || light->front() > 0.1f) return nullptr;
  return light;
}

std::optional<ShapedSpace> ReadShapedSpace(const ProfileBytes& bytes) {
  const CmsProfile profile = OpenWithLittleCms(bytes);
  if (!profile || !cmsIsMatrixShaper(profile.get()) || cmsGetPCS(profile.get()) != cmsSigXYZData) return {};
  // Tables come before primaries, whichever direction they are for.
  for (cmsTagSignature tag : {cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigAToB2Tag, cmsSigBToA0Tag, cmsSigBToA1Tag,
                              cmsSigBToA2Tag, cmsSigDToB0Tag, cmsSigDToB1Tag, cmsSigDToB2Tag, cmsSigDToB3Tag,
                              cmsSigBToD0Tag, cmsSigBToD1Tag, cmsSigBToD2Tag, cmsSigBToD3Tag}) {
    if (cmsIsTag(profile.get(), tag)) return {};
  }
  constexpr cmsTagSignature kColorants[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
  constexpr cmsTagSignature kCurves[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
  ShapedSpace space;
  for (int c = 0; c < 3; ++c) {
    const auto* xyz = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile.get(), kColorants[c]));
    space.curves[c] = ReadCurve(profile.get(), kCurves[c]);
    if (!xyz || !space.curves[c]) return {};
    if (c > 0 && *space.curves[c] == *space.curves[0]) space.curves[c] = space.curves[0];
    space.toXyz.m[0][c] = xyz->X;
    space.toXyz.m[1][c] = xyz->Y;
    space.toXyz.m[2][c] = xyz->Z;
  }
  return space;
}

// The code for every light, at places that are evenly spaced by its square root.
std::shared_ptr<const std::vector<MatrixStep::Cell>> InverseOf(const Light& light) {
  constexpr int32_t n = MatrixStep::kEncodeCells;
  auto cells = std::make_shared<std::vector<MatrixStep::Cell>>(n + 1);
  size_t k = 0;
  double last = 0;
  for (int32_t i = 0; i <= n; ++i) {
    const double root = static_cast<double>(i) / n, wanted = root * root;
    while (k + 2 < light.size() && light[k + 1] < wanted) ++k;
    const double from = light[k], to = light[k + 1];
    const double code = static_cast<double>(k) + (to > from ? std::clamp((wanted - from) / (to - from), 0.0, 1.0) : 0);
    (*cells)[static_cast<size_t>(i)] = {static_cast<float>(code), 0};
    if (i > 0) (*cells)[static_cast<size_t>(i - 1)].rise = static_cast<float>(code - last);
    last = code;
  }
  return cells;
}

struct Kept {
  std::vector<Link> chain;
  std::shared_ptr<const Transform> transform;
};
constexpr size_t kMostKept = 16;
std::mutex keptMutex;
std::deque<Kept> kept;  // the latest first

bool AreEqual(std::span<const Link> a, std::span<const Link> b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Link& x, const Link& y) {
    return x.rendering == y.rendering && (x.profile == y.profile || *x.profile == *y.profile);
  });
}

std::shared_ptr<const Transform> FindKept(std::span<const Link> chain) {
  const std::lock_guard lock(keptMutex);
  const auto found = std::find_if(kept.begin(), kept.end(), [&](const Kept& k) { return AreEqual(k.chain, chain); });
  if (found == kept.end()) return nullptr;
  std::rotate(kept.begin(), found, found + 1);
  return kept.front().transform;
}

}  // namespace

ProfileBytes OpenProfile(const void* data) {
  constexpr uint32_t kHeader = 128, kShortest = kHeader + 4;
  if (!data) return nullptr;
  const auto* bytes = static_cast<const uint8_t*>(data);
  const uint32_t size = uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
  if (size < kShortest || std::memcmp(bytes + 36, "acsp", 4) != 0) return nullptr;
  auto profile = std::make_shared<const std::vector<uint8_t>>(bytes, bytes + size);
  return UnlessMemoryWasShort([&] { return OpenWithLittleCms(profile) ? profile : nullptr; });
}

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
  bool byMatrix = chain.size() % 2 == 0;
  for (size_t i = 0; byMatrix && i < chain.size(); i += 2) {
    const ProfileBytes &from = chain[i].profile, &to = chain[i + 1].profile;
    if (*from != *to) byMatrix = AddMatrixStep(from, to, *transform);
  }
  if (byMatrix) return transform;
  transform->steps_.clear();
  return transform->FillGrid(chain) ? transform : nullptr;
}

bool Transform::AddMatrixStep(const ProfileBytes& from, const ProfileBytes& to, Transform& transform) {
  const auto source = ReadShapedSpace(from), destination = ReadShapedSpace(to);
  if (!source || !destination) return false;
  const auto fromXyz = destination->toXyz.Inverse();
  if (!fromXyz) return false;
  const Matrix matrix = *fromXyz * source->toXyz;

  Step step;
  for (int c = 0; c < 3; ++c) {
    const bool shared = c > 0 && destination->curves[c] == destination->curves[0];
    step.decode[c] = source->curves[c];
    step.encode[c] = shared ? step.encode[0] : InverseOf(*destination->curves[c]);
    // Stored primaries are rounded; white stays white in spite of that.
    const double sum = matrix.m[c][0] + matrix.m[c][1] + matrix.m[c][2];
    float* row = step.matrix + 3 * c;
    row[0] = static_cast<float>(std::abs(sum - 1) < 1.5e-4 ? 1 : sum);
    row[1] = static_cast<float>(matrix.m[c][c == 0 ? 1 : 0]);
    row[2] = static_cast<float>(matrix.m[c][c == 2 ? 1 : 2]);
  }
  transform.steps_.push_back(std::move(step));
  return true;
}

bool Transform::FillGrid(std::span<const Link> chain) {
  std::vector<CmsProfile> opened;
  std::vector<cmsHPROFILE> profiles;
  std::vector<cmsBool> blackPoint(chain.size(), FALSE);
  std::vector<cmsUInt32Number> intents;
  std::vector<cmsFloat64Number> adaptation(chain.size(), 1.0);
  for (const Link& link : chain) {
    opened.push_back(OpenWithLittleCms(link.profile));
    if (!opened.back()) return false;
    profiles.push_back(opened.back().get());
    intents.push_back(link.rendering == 1 ? INTENT_PERCEPTUAL : INTENT_RELATIVE_COLORIMETRIC);
  }
  const cmsHTRANSFORM transform = cmsCreateExtendedTransform(
      CmsContext(), static_cast<cmsUInt32Number>(profiles.size()), profiles.data(), blackPoint.data(), intents.data(),
      adaptation.data(), nullptr, 0, TYPE_RGB_16, TYPE_RGB_16, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE);
  if (!transform) return false;

  constexpr int32_t n = kGridPoints;
  grid_.resize(n * n * n);
  std::vector<uint16_t> row(3 * n);
  const auto level = [](int32_t i) { return static_cast<uint16_t>((i * 65535 + (n - 1) / 2) / (n - 1)); };
  for (int32_t r = 0; r < n; ++r) {
    for (int32_t g = 0; g < n; ++g) {
      for (int32_t b = 0; b < n; ++b) {
        const uint16_t node[] = {level(r), level(g), level(b)};
        std::copy(node, node + 3, &row[static_cast<size_t>(3 * b)]);
      }
      cmsDoTransform(transform, row.data(), row.data(), n);
      for (int32_t b = 0; b < n; ++b) {
        for (int c = 0; c < 3; ++c)
          grid_[static_cast<size_t>((r * n + g) * n + b)].value[c] = row[static_cast<size_t>(3 * b + c)];
      }
    }
  }
  cmsDeleteTransform(transform);
  return true;
}

void Transform::Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const {
  for (const Step& step : steps_) {
    MatrixStep kernel;
    for (int c = 0; c < 3; ++c) {
      kernel.decode[c] = step.decode[c]->data();
      kernel.encode[c] = step.encode[c]->data();
    }
    std::copy(std::begin(step.matrix), std::end(step.matrix), kernel.matrix);
    ConvertByMatrix(r, g, b, count, kernel);
  }
  if (!grid_.empty()) ConvertByGrid(r, g, b, count, grid_.data());
}

}  // namespace zel::vcm
