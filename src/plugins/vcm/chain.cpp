/*
 * Runs colours through a chain of profiles with Little CMS and measures how far another conversion
 * strays from that. The constructor makes three transforms: through the whole chain, through the
 * chain with Lab in place of the last profile, and from the last profile's colours to Lab. The
 * second one also yields the curve that spreads the greys. Farthest draws its test colours by that
 * curve and compares both results in Lab. Colours may be converted only after operator bool has
 * answered true.
 */
#include "plugins/vcm/chain.h"
#include "plugins/vcm/cms_memory.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace zel::vcm {
namespace {

constexpr int32_t kWhite = 65535;

// `opened` runs parallel to `chain`, and `format` must suit the last profile in it. Null when a
// profile did not open or Little CMS refuses the chain.
CmsTransform OpenChain(std::span<const Link> chain, std::vector<CmsProfile>& opened, cmsUInt32Number format) {
  std::vector<cmsHPROFILE> profiles;
  std::vector<cmsUInt32Number> intents;
  // No link uses black point compensation, and 1.0 means full adaptation to the white point.
  std::vector<cmsBool> blackPoint(chain.size(), FALSE);
  std::vector<cmsFloat64Number> adaptation(chain.size(), 1.0);
  for (size_t i = 0; i < chain.size(); ++i) {
    if (!opened[i]) return nullptr;
    profiles.push_back(opened[i].get());
    intents.push_back(chain[i].rendering == 1 ? INTENT_PERCEPTUAL : INTENT_RELATIVE_COLORIMETRIC);
  }
  // Without NOOPTIMIZE, Little CMS may put an approximating grid in place of the chain, and the
  // yardstick would itself be inexact.
  return CmsTransform(cmsCreateExtendedTransform(
      CmsContext(), static_cast<cmsUInt32Number>(profiles.size()), profiles.data(), blackPoint.data(), intents.data(),
      adaptation.data(), nullptr, 0, TYPE_RGB_16, format, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE));
}

CmsTransform ToLab(const CmsProfile& from) {
  const CmsProfile lab(cmsCreateLab4ProfileTHR(CmsContext(), nullptr));
  if (!from || !lab) return nullptr;
  return CmsTransform(cmsCreateTransformTHR(CmsContext(), from.get(), TYPE_RGB_16, lab.get(), TYPE_Lab_DBL,
                                            INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE));
}

// `Out` must match the output format that the transform was made with: Colour for TYPE_RGB_16,
// cmsCIELab for TYPE_Lab_DBL. Nothing checks this.
template <class Out>
Out Convert(const CmsTransform& transform, const CmsChain::Colour& colour) {
  Out out;
  cmsDoTransform(transform.get(), colour.data(), &out, 1);
  return out;
}

CmsChain::Curve SpreadGreys(const CmsTransform& toLab) {
  // 65535 is 15 times 4369, so the steps end exactly on white and the curve gets 65536 entries.
  // Lightness is measured at each step and interpolated between.
  constexpr int32_t kStep = 15;
  constexpr double kEven = 0.15;  // the straight part of the curve: where greys end, colours may go on
  const auto greyAt = [&](int32_t code) {
    const auto grey = static_cast<uint16_t>(code);
    return Convert<cmsCIELab>(toLab, {grey, grey, grey}).L;
  };
  // At least 1, so that a chain that makes all greys alike does not lead to a division by zero.
  const double black = greyAt(0), range = std::max(greyAt(kWhite) - black, 1.0);
  CmsChain::Curve curve{0};
  double from = 0;
  for (int32_t code = kStep; code <= kWhite; code += kStep) {
    // The lower bound `from` keeps the curve from falling where lightness does, and the last step
    // is set to 1 so that it ends at 65535.
    const double to = code == kWhite ? 1 : std::clamp((greyAt(code) - black) / range, from, 1.0);
    for (int32_t i = 1; i <= kStep; ++i) {
      const double spread = from + (to - from) * i / kStep, even = (code - kStep + i) / double{kWhite};
      // If the first step reaches 0.01 of the range, code 15 gets 0.85 * 0.01 + 0.15 * 15 / 65535,
      // which is stored as 559.
      curve.push_back(static_cast<uint16_t>(kWhite * std::lerp(spread, even, kEven) + 0.5));
    }
    from = to;
  }
  return curve;
}

}  // namespace

ProfileBytes OpenProfile(const void* data) {
  constexpr uint32_t kHeader = 128, kShortest = kHeader + 4;
  if (!data) return nullptr;
  const auto* bytes = static_cast<const uint8_t*>(data);
  const uint32_t size = uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
  // The length is tested first, so the signature is read only if the profile claims to reach that
  // far. The caller must vouch for as many readable bytes as the first word says.
  if (size < kShortest || std::memcmp(bytes + 36, "acsp", 4) != 0) return nullptr;
  auto profile = std::make_shared<const std::vector<uint8_t>>(bytes, bytes + size);
  // Opened once as a test and closed again; only the copied bytes are kept. A lack of memory
  // throws, so it is not mistaken for a damaged profile.
  return UnlessMemoryWasShort([&] { return OpenWithLittleCms(profile) ? profile : nullptr; });
}

CmsProfile OpenWithLittleCms(const ProfileBytes& bytes) {
  return CmsProfile(cmsOpenProfileFromMemTHR(CmsContext(), bytes->data(), static_cast<cmsUInt32Number>(bytes->size())));
}

CmsChain::CmsChain(std::span<const Link> chain) {
  std::vector<CmsProfile> opened;
  for (const Link& link : chain) opened.push_back(OpenWithLittleCms(link.profile));
  toEnd_ = OpenChain(chain, opened, TYPE_RGB_16);
  // Past this point every profile in `opened` is known to be open, which the calls below rely on.
  if (!toEnd_) return;
  seen_ = ToLab(opened.back());
  // Some profiles only lead to their device; its colours are then judged as those of a usual screen.
  if (!seen_) seen_ = ToLab(CmsProfile(cmsCreate_sRGBProfileTHR(CmsContext())));
  // A Lab profile of the same version, on which the black point depends.
  const bool isOld = cmsGetEncodedICCversion(opened.back().get()) < 0x4000000;
  // This closes the last profile, so `toEnd_` and `seen_`, which need it, are made before.
  opened.back().reset((isOld ? cmsCreateLab2ProfileTHR : cmsCreateLab4ProfileTHR)(CmsContext(), nullptr));
  toLab_ = OpenChain(chain, opened, TYPE_Lab_DBL);
  if (toLab_) curve_ = SpreadGreys(toLab_);
}

CmsChain::Colour CmsChain::At(const Colour& colour) const { return Convert<Colour>(toEnd_, colour); }
cmsCIELab CmsChain::LabAt(const Colour& colour) const { return Convert<cmsCIELab>(toLab_, colour); }

double CmsChain::Farthest(const std::function<void(Colour&)>& convert) const {
  constexpr int32_t kColours = 8192;
  double farthest = 0;
  // A fixed start gives the same colours on every run, so the result can be repeated.
  uint32_t state = 1;
  for (int32_t i = 0; i < kColours; ++i) {
    Colour colour;
    for (uint16_t& sample : colour) {  // as many dark ones as the eye tells apart
      state = state * 1664525 + 1013904223;
      // Looks the curve up backwards: the first code whose value reaches the random number. The
      // curve ends at 65535, so there is always one, and its index fits into 16 bits.
      sample =
          static_cast<uint16_t>(std::ranges::lower_bound(curve_, static_cast<uint16_t>(state >> 16)) - curve_.begin());
    }
    // Has to be worked out before `convert` overwrites the colour.
    const auto wanted = Convert<cmsCIELab>(seen_, At(colour));
    convert(colour);
    const auto got = Convert<cmsCIELab>(seen_, colour);
    farthest = std::max(farthest, cmsDeltaE(&wanted, &got));
  }
  return farthest;
}

}  // namespace zel::vcm
