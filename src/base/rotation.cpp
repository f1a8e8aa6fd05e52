/*
 * Turns points and sizes by an angle and fits an upright rectangle of a wanted shape into a turned
 * picture. The functions share no state, only the conversion to radians. The fit places the turned
 * corners around the centre, cuts the picture's edges with both diagonals of the wanted rectangle
 * and keeps the narrower result.
 */
#include "base/rotation.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace zel {
namespace {

constexpr double kPi = 3.141592653;  // these digits decide where stored crops land

struct Corner {
  float x, y;
};

// Where the line y = slope * x through the centre meets the edge through two corners.
float IntersectDiagonalWithEdge(float slope, Corner p, Corner q) {
  // A vertical edge has no finite slope, but its x is already the answer. Otherwise both lines are
  // set equal: slope 1 and the edge from (0, 4) to (4, 0) give (4 + 0) / (1 + 1) = 2.
  if (p.x == q.x) return p.x;
  const float edge = (q.y - p.y) / (q.x - p.x);
  return (p.y - edge * p.x) / (slope - edge);
}

// The sum is formed in double because in float 0.49999997 + 0.5 would already be 1.
int32_t Rounded(float value) { return ToInt(static_cast<double>(value) + 0.5); }

}  // namespace

double DegreesToRadians(double degrees) { return degrees * kPi / 180; }

// Each side adds its projection on the axis, and the absolute values make that hold in every
// quadrant: 400 x 300 at 90 degrees needs about 300 x 400.
void GetRotatedBoundingSize(double* width, double* height, int32_t pictureWidth, int32_t pictureHeight, double angle) {
  if (!width || !height || pictureWidth < 0 || pictureHeight < 0) return;
  const double s = std::sin(DegreesToRadians(angle)), c = std::cos(DegreesToRadians(angle));
  *width = std::abs(pictureWidth * c) + std::abs(pictureHeight * s);
  *height = std::abs(pictureWidth * s) + std::abs(pictureHeight * c);
}

void RotateFPoint(tagZelFPoint* out, const tagZelFPoint& point, const tagZelFPoint& centre, double angle) {
  if (!out) return;
  const double s = std::sin(DegreesToRadians(angle)), c = std::cos(DegreesToRadians(angle));
  // Both offsets are read before the output is written, so `out` may be the point itself.
  const double x = point.x - centre.x, y = point.y - centre.y;
  *out = {x * c - y * s + centre.x, y * c + x * s + centre.y};
}

void RotateQuadBoundingBox(const tagZelFPoint (&points)[4], const tagZelFPoint& centre, double angle,
                           tagZelFPoint (&out)[4], tagZelFRect* box) {
  for (int i = 0; i < 4; ++i) RotateFPoint(&out[i], points[i], centre, angle);
  if (!box) return;
  const auto limited = [](double value) { return std::clamp(value, -2147483648.0, 2147483647.0); };
  double left = limited(out[0].x), right = left, top = limited(out[0].y), bottom = top;
  for (const tagZelFPoint& point : out) {
    left = std::min(left, point.x);
    right = std::max(right, point.x);
    top = std::min(top, point.y);
    bottom = std::max(bottom, point.y);
  }
  *box = {left, top, right - left, bottom - top};
}

// In single precision throughout, as stored crops were computed; only the last rounding is done in double precision.
void FitAspectRectInRotatedImage(tagZelRect* out, int32_t pictureWidth, int32_t pictureHeight, double angle,
                                 const tagZelFPoint& aspect) {
  if (!out) return;
  const double ratio = aspect.x / aspect.y;
  // A zero aspect.y makes the ratio infinite or not a number, and opposite signs make it negative;
  // the picture's own sides then stand in.
  const bool usable = std::isfinite(ratio) && ratio > 0 && std::isfinite(aspect.x);
  const auto a = static_cast<float>(usable ? aspect.x : pictureWidth);
  const auto b = static_cast<float>(usable ? aspect.y : pictureHeight);

  const auto turn = static_cast<float>(DegreesToRadians(angle));
  const float s = std::sin(turn), c = std::cos(turn);
  const float halfWidth = static_cast<float>(pictureWidth) / 2, halfHeight = static_cast<float>(pictureHeight) / 2;
  const auto corner = [&](float x, float y) { return Corner{x * c - y * s, x * s + y * c}; };
  const Corner pa = corner(halfWidth, halfHeight), pb = corner(-halfWidth, halfHeight);
  const Corner pc = corner(halfWidth, -halfHeight), pd = corner(-halfWidth, -halfHeight);
  // The size of the box is rounded before it is halved, so the centre lies on a whole or half
  // pixel: 101.3 becomes 101 and then 50.5.
  const float centreX = static_cast<float>(Rounded(std::max(pa.x, pc.x) - std::min(pb.x, pd.x))) / 2;
  const float centreY = static_cast<float>(Rounded(std::max(pa.y, pb.y) - std::min(pc.y, pd.y))) / 2;

  const float pictureDiagonal = std::atan2(static_cast<float>(pictureHeight), static_cast<float>(pictureWidth));
  const float diagonal = std::atan2(b, a);
  const float k = b / a;

  // One candidate for each diagonal of the wanted rectangle; the one that hits an edge first counts.
  const bool steep1 = diagonal > pictureDiagonal + turn;
  // A diagonal steeper than the picture's own leaves through the edges pd-pc and pb-pa, a flatter
  // one through pd-pb and pc-pa. For 300 x 200, no turn and aspect 1:1, the ends are -100 and 100,
  // which gives the rectangle 50, 0, 200, 200.
  const float u1 = steep1 ? IntersectDiagonalWithEdge(k, pd, pc) : IntersectDiagonalWithEdge(k, pd, pb);
  const float v1 = steep1 ? IntersectDiagonalWithEdge(k, pb, pa) : IntersectDiagonalWithEdge(k, pc, pa);
  const tagZelRect first = {Rounded(u1 + centreX), Rounded(k * u1 + centreY), Rounded(v1 - u1),
                            Rounded(k * v1 - k * u1)};

  const bool steep2 = diagonal > pictureDiagonal - turn;
  float u2 = steep2 ? IntersectDiagonalWithEdge(-k, pd, pc) : IntersectDiagonalWithEdge(-k, pd, pb);
  float v2 = steep2 ? IntersectDiagonalWithEdge(-k, pb, pa) : IntersectDiagonalWithEdge(-k, pc, pa);
  if (steep2) std::swap(u2, v2);  // there the left end lies on the other edge
  // With slope -k the right end has the smaller y, so the top comes from v2. The widths are then
  // compared as unsigned numbers, where a negative one counts as huge and loses to the other.
  const tagZelRect second = {Rounded(u2 + centreX), Rounded(-k * v2 + centreY), Rounded(v2 - u2),
                             Rounded(-k * u2 + k * v2)};

  *out = static_cast<uint32_t>(first.width) < static_cast<uint32_t>(second.width) ? first : second;
  out->width = std::max(out->width, 8);
  out->height = std::max(out->height, 8);
}

}  // namespace zel
