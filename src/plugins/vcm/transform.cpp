#include "plugins/vcm/transform.h"
#include "plugins/vcm/cms_memory.h"

#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <deque>
#include <mutex>
#include <optional>

#include "base/matrix.h"

namespace zel::vcm {
namespace {

struct CloseProfile {
  void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using CmsProfile = std::unique_ptr<void, CloseProfile>;

CmsProfile OpenWithLittleCms(const ProfileBytes& bytes) {
  return CmsProfile(cmsOpenProfileFromMemTHR(CmsContext(), bytes->data(), static_cast<cmsUInt32Number>(bytes->size())));
}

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

bool AreEqual(std::span<const Link> a, std::span<const Link> b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Link& x, const Link& y) {
    return x.rendering == y.rendering && (x.profile == y.profile || *x.profile == *y.profile);
  });
}

// Codes that are nearly light leave most of the shadows to the first step of a grid. This curve, in front of it,
// spreads them as the chain spreads its greys; it never falls. Empty where the grid does as well without.
template <class GreyOf>
std::vector<uint16_t> CurveForShadows(GreyOf&& greyOf) {
  constexpr int32_t kStep = 15, kWhite = 65535, kCells = ColourCube::kPoints - 1;
  const double black = greyOf(0), range = greyOf(kWhite) - black;
  if (range <= 0 || greyOf(ColourCube::LevelAt(1)) - black <= 2 * range / kCells) return {};
  constexpr double kEven = 0.25;  // so much of it stays straight: where greys end, colours may go on
  std::vector<uint16_t> curve{0};
  double from = 0;
  for (int32_t code = kStep; code <= kWhite; code += kStep) {
    const double to = std::clamp((greyOf(code) - black) / range, from, 1.0);
    for (int32_t i = 1; i <= kStep; ++i) {
      const double spread = from + (to - from) * i / kStep, even = (code - kStep + i) / double{kWhite};
      curve.push_back(static_cast<uint16_t>(kWhite * std::lerp(spread, even, kEven) + 0.5));
    }
    from = to;
  }
  return curve;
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
  bool exactly = chain.size() % 2 == 0;
  for (size_t i = 0; exactly && i < chain.size(); i += 2) {
    const ProfileBytes &from = chain[i].profile, &to = chain[i + 1].profile;
    if (*from != *to) exactly = transform->AddSteps(from, to);
  }
  if (exactly) return transform;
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
  if (source->curves == destination->curves && IsIdentity(matrix)) return true;

  Shaping step{source->curves, destination->curves, {}};
  for (size_t c = 0; c < 3; ++c) {
    step.kernel.decode[c] = step.from[c]->light.data();
    step.kernel.encode[c] = step.to[c]->codes.data();
    // White stays white in spite of rounding.
    const double* row = &matrix[3 * c];
    const double sum = row[0] + row[1] + row[2];
    step.kernel.matrix[3 * c] = static_cast<float>(std::abs(sum - 1) < kRounding ? 1 : sum);
    step.kernel.matrix[3 * c + 1] = static_cast<float>(row[c == 0 ? 1 : 0]);
    step.kernel.matrix[3 * c + 2] = static_cast<float>(row[c == 2 ? 1 : 2]);
  }
  steps_.emplace_back(std::move(step));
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
  const std::unique_ptr<void, decltype(&cmsDeleteTransform)> transform(
      cmsCreateExtendedTransform(CmsContext(), static_cast<cmsUInt32Number>(profiles.size()), profiles.data(),
                                 blackPoint.data(), intents.data(), adaptation.data(), nullptr, 0, TYPE_RGB_16,
                                 TYPE_RGB_16, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE),
      cmsDeleteTransform);
  if (!transform) return false;
  const auto convert = [&](uint16_t r, uint16_t g, uint16_t b) {
    ColourCube::Colour colour{r, g, b};
    cmsDoTransform(transform.get(), colour.data(), colour.data(), 1);
    return colour;
  };
  Curve curve = CurveForShadows([&](int32_t code) {
    const auto grey = static_cast<uint16_t>(code);
    const auto [r, g, b] = convert(grey, grey, grey);
    return (r + g + b) / 3.0;
  });
  std::array<uint16_t, ColourCube::kPoints> codes;
  for (int32_t i = 0; i < ColourCube::kPoints; ++i) {
    const uint16_t level = ColourCube::LevelAt(i);
    codes[static_cast<size_t>(i)] =
        curve.empty() ? level : static_cast<uint16_t>(std::ranges::lower_bound(curve, level) - curve.begin());
  }
  if (!curve.empty()) steps_.emplace_back(std::move(curve));
  steps_.emplace_back(std::make_shared<const ColourCube>([&](int32_t r, int32_t g, int32_t b) {
    return convert(codes[static_cast<size_t>(r)], codes[static_cast<size_t>(g)], codes[static_cast<size_t>(b)]);
  }));
  return true;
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
