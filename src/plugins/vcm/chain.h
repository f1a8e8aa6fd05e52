// Profiles, and the way of Little CMS through a chain of them: slow, but the truth that a Transform is made from and
// judged by.
#pragma once

#include <lcms2.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <type_traits>
#include <vector>

#include "base/colour_cube.h"

namespace zel::vcm {

template <auto kClose>
struct CloseWith {
  void operator()(void* handle) const { kClose(handle); }
};
using CmsProfile = std::unique_ptr<void, CloseWith<cmsCloseProfile>>;
using CmsTransform = std::unique_ptr<void, CloseWith<cmsDeleteTransform>>;

using ProfileBytes = std::shared_ptr<const std::vector<uint8_t>>;

// The profile that starts at `data`, as long as its first word says. Null when it is none.
ProfileBytes OpenProfile(const void* data);
CmsProfile OpenWithLittleCms(const ProfileBytes& bytes);

struct Link {
  ProfileBytes profile;
  uint32_t rendering;  // 1 perceptual, 2 relative colorimetric
};

class CmsChain {
 public:
  using Colour = ColourCube::Colour;
  using Curve = std::vector<uint16_t>;  // of every code, never falling

  explicit CmsChain(std::span<const Link> chain);
  explicit operator bool() const { return toEnd_ && toLab_ && seen_; }

  Colour At(const Colour& colour) const;
  cmsCIELab LabAt(const Colour& colour) const;  // what the last profile is given

  // Spreads the greys of the chain as the eye does. Codes that are nearly light leave most of the shadows to the first
  // step of a grid that has no such curve in front of it.
  const Curve& CurveForShadows() const { return curve_; }
  // How far `convert`, which works in place, strays from the chain at worst, in units of the eye. A grid that strays
  // less than kNear here stays within 2 units in all other colours, too.
  static constexpr double kNear = 1.4;
  double Farthest(const std::function<void(Colour&)>& convert) const;

 private:
  CmsTransform toEnd_, toLab_, seen_;
  Curve curve_;
};

}  // namespace zel::vcm
