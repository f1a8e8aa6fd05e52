// Two scenes that show the faults of a lens, and how far a developed picture is from them.
#pragma once

#include "base/rotation.h"
#include "tests/api/lens_photo.h"

namespace zel::test {

using Request = LensPhoto::Request;

inline constexpr double kGrey = 0.18, kDotSpacing = 56, kDark = 0.05;
inline constexpr tagZelRect kPart{262, 20, 180, 160};

inline double FlatField(double, double) { return kGrey; }

// Soft dots in a square grid, one of them on the axis.
inline double Dots(double x, double y) {
  const double dx = std::remainder(x, kDotSpacing), dy = std::remainder(y, kDotSpacing), square = dx * dx + dy * dy;
  return square > 200 ? kDark : kDark + 0.3 * std::exp(-square / 18);
}

// The largest deviation from the light of the scene, as a part of it; black corners of a straightened picture aside.
inline double Unevenness(const Light& light, int32_t margin = 0) {
  double worst = 0;
  for (int32_t y = margin; y < light.height - margin; ++y)
    for (int32_t x = margin; x < light.width - margin; ++x)
      for (int32_t c = 0; c < 3; ++c) worst = std::max(worst, std::abs(light.At(x, y, c) / kGrey - 1));
  return worst;
}

// The centre of gravity of a dot near a place, in pixels from the corner.
inline tagZelFPoint FindDot(const Light& light, tagZelFPoint near, double reach, int32_t colour) {
  for (int round = 0; round < 3; ++round) {
    double sum = 0, x = 0, y = 0;
    for (int32_t row = std::max(ToInt(near.y - reach), 0); row < std::min<double>(near.y + reach, light.height); ++row)
      for (int32_t column = std::max(ToInt(near.x - reach), 0); column < std::min<double>(near.x + reach, light.width);
           ++column) {
        const double weight = std::max(light.At(column, row, colour) - 2 * kDark, 0.0);
        sum += weight, x += weight * (column + 0.5), y += weight * (row + 0.5);
      }
    if (sum == 0) return {1e3, 1e3};
    near = {x / sum, y / sum};
  }
  return near;
}

struct Misses {
  double place = 0, colour = 0;  // the largest, in pixels of the picture
};

// Compares every dot with where a lens without faults would have drawn it.
inline Misses MissesOf(const LensPhoto& photo, const Request& request = {}, double degrees = 0, tagZelFPoint axis = {},
                       double scale = 1) {
  const Light light = photo.See(request);
  const tagZelSize whole = photo.Size();
  const tagZelRect part = request.part.width != 0 ? request.part : Rect::Of({whole.width, whole.height}).Record();
  const double c = std::cos(DegreesToRadians(degrees)), s = std::sin(DegreesToRadians(degrees));
  const double reach = 13.0 * scale / request.divisor;
  Misses misses;
  int found = 0;
  for (int row = -3; row <= 3; ++row)
    for (int column = -4; column <= 4; ++column) {
      const double x = (column * kDotSpacing + axis.x) * scale, y = (row * kDotSpacing + axis.y) * scale;
      const tagZelFPoint ideal{(c * x - s * y + whole.width / 2.0 - part.x) * light.width / part.width,
                               (s * x + c * y + whole.height / 2.0 - part.y) * light.height / part.height};
      if (ideal.x < reach || ideal.y < reach || ideal.x > light.width - reach || ideal.y > light.height - reach)
        continue;
      ++found;
      const tagZelFPoint green = FindDot(light, ideal, reach, 1);
      misses.place = std::max(misses.place, std::hypot(green.x - ideal.x, green.y - ideal.y));
      for (const int32_t colour : {0, 2}) {
        const tagZelFPoint other = FindDot(light, green, reach, colour);
        misses.colour = std::max(misses.colour, std::hypot(other.x - green.x, other.y - green.y));
      }
    }
  EXPECT_GE(found, 4);
  return misses;
}

// Marks of the shot, such as focus points, are drawn on the developed picture.
inline void ExpectPointsOnDots(const LensPhoto& photo, const LensShot& shot) {
  struct Place {
    tagZelFPoint captured, developed{}, back{};
  };
  std::vector<Place> places;
  for (int row = -3; row <= 3; ++row)
    for (int column = -4; column <= 4; ++column) {
      const double x = column * kDotSpacing, y = row * kDotSpacing, r = std::hypot(x, y) * LensShot::kMillimetres;
      const double drawn = r == 0 ? 1 : shot.optics.Drawn(r / 21.635) / (r / 21.635);
      Place place{{LensShot::kWidth / 2 + shot.axis.x + drawn * x, LensShot::kHeight / 2 + shot.axis.y + drawn * y}};
      ASSERT_EQ(ZelConvertAtCapturePointToRecipePoint(photo.server, place.captured, &place.developed), kZelError_None);
      ASSERT_EQ(ZelConvertRecipePointToAtCapturePoint(photo.server, place.developed, &place.back), kZelError_None);
      places.push_back(place);
    }
  const Light light = photo.See();
  int seen = 0;
  for (const auto& [captured, developed, back] : places) {
    EXPECT_LT(std::hypot(back.x - captured.x, back.y - captured.y), 0.1) << captured.x << ", " << captured.y;
    if (std::min(captured.x, captured.y) < 13 || captured.x > LensShot::kWidth - 13 ||
        captured.y > LensShot::kHeight - 13 || std::min(developed.x, developed.y) < 13 ||
        developed.x > light.width - 13 || developed.y > light.height - 13)
      continue;
    ++seen;
    const tagZelFPoint dot = FindDot(light, developed, 13, 1);
    EXPECT_LT(std::hypot(dot.x - developed.x, dot.y - developed.y), 0.3) << captured.x << ", " << captured.y;
  }
  EXPECT_GE(seen, 30);
}

inline LensShot AsCorrectedByCamera(GreyScene scene, uint32_t camera = 0) {
  LensShot shot{.scene = std::move(scene), .camera = camera};
  shot.record.switchedOn = true;
  return shot;
}

// Of a shot without a scene, whose record or the diagnostics tell that axis: at the full RAW size and at half of it.
inline void ExpectCorrectedAboutItsAxis(LensShot shot) {
  shot.optics = shot.record.optics = {.darkening = 0.15, .bulge = -0.04, .redShift = 0.13, .blueShift = -0.13};
  shot.or3 = shot.record.switchedOn = true;
  shot.record.recordingFormat = 7;
  shot.scene = FlatField;
  const LensPhoto flat(shot);
  shot.scene = Dots;
  const LensPhoto dots(shot);
  for (const auto& [code, scale, part] : {std::tuple{1u, 1.0, kPart}, {3u, 0.5, tagZelRect{130, 10, 90, 80}}}) {
    SCOPED_TRACE(testing::Message() << "RAW size " << code);
    for (const LensPhoto* photo : {&flat, &dots})
      ASSERT_EQ(Set(photo->server, kZelPropertyRawSizeCode, code), kZelError_None);
    for (const Request& request : {Request{}, Request{1, part}}) {
      EXPECT_LT(Unevenness(flat.See(request)), 0.02);
      const Misses misses = MissesOf(dots, request, 0, shot.axis, scale);
      EXPECT_LT(misses.place, 0.5);
      EXPECT_LT(misses.colour, 0.4 * scale);
    }
  }
}

}  // namespace zel::test
