/*
 * Measures how bright the faces of a picture are. Each usable face yields a four-cornered patch of
 * skin, whose pixels are counted by luminance, row by row, into one histogram shared by all faces.
 * The answer is the mean of that histogram's upper half, so large faces weigh more than small
 * ones. Without a usable face there is no answer.
 */
#include "colour/automatic/face_level.h"

#include <array>
#include <numeric>

#include "base/luminance.h"
#include "colour/automatic/analysed_picture.h"

namespace zel {
namespace {

// Clockwise, from the topmost corner on.
using Quad = std::array<tagZelPoint, 4>;

// A corner may lie exactly on width or height, one past the last pixel; VisitRow clips the rows
// and columns that this adds.
bool IsFaceUsable(const CZelImage& image, const ZelFaceInfo& face) {
  constexpr uint32_t kLeastScore = 500;
  return face.score >= kLeastScore && std::ranges::all_of(face.corners, [&](tagZelPoint corner) {
           return corner.x >= 0 && int64_t{corner.x} <= image.width && corner.y >= 0 &&
                  int64_t{corner.y} <= image.height;
         });
}

// The skin between hair, chin and ears; of a turned face the half that looks at the camera.
std::optional<Quad> ComputeFaceSampleQuad(const ZelFaceInfo& face) {
  constexpr double kTop = 0.3, kBottom = 0.7;
  const auto turn = static_cast<int32_t>(face.word36);  // degrees
  if (turn != 0 && turn != 45 && turn != 90 && turn != -45 && turn != -90) return {};
  // A positive turn samples the left half of the face, a negative one the right half, and a
  // frontal face the middle from 0.2 to 0.8.
  const double left = turn == 0 ? 0.2 : turn > 0 ? 0 : 0.5, right = turn == 0 ? 0.8 : turn > 0 ? 0.5 : 1;
  const auto point = [&](double along, double down) {
    const auto coordinate = [&](int32_t tagZelPoint::*axis) {
      const auto& p = face.corners;
      // Corners 0 and 1 span the upper edge, 2 and 3 the lower one, each from left to right, so
      // they do not run round the face as a Quad does.
      const double upper = p[0].*axis + along * (p[1].*axis - p[0].*axis);
      const double lower = p[2].*axis + along * (p[3].*axis - p[2].*axis);
      return ToInt(upper + down * (lower - upper));
    };
    return tagZelPoint{coordinate(&tagZelPoint::x), coordinate(&tagZelPoint::y)};
  };
  Quad quad{point(left, kTop), point(right, kTop), point(right, kBottom), point(left, kBottom)};
  const auto higher = [](tagZelPoint a, tagZelPoint b) { return a.y != b.y ? a.y < b.y : a.x < b.x; };
  // AccumulateFaceHistogram walks down both sides from the first corner, so that has to be the
  // topmost. On a level top edge the left corner wins, which keeps the names right and left true.
  std::rotate(quad.begin(), std::min_element(quad.begin(), quad.end(), higher), quad.end());
  return quad;
}

// The x at which an edge crosses row y; a level edge counts with its end.
int64_t Crossing(tagZelPoint from, tagZelPoint to, int64_t y) {
  return to.y == from.y ? to.x : from.x + (int64_t{to.x} - from.x) * (y - from.y) / (to.y - from.y);
}

template <class Sample>
void AccumulateFaceHistogram(const AnalysedPicture<Sample>& picture, const Quad& quad, Histogram& bins) {
  const auto& [top, right, bottom, left] = quad;
  if (left.y == top.y) return;  // the corners run anticlockwise
  for (int64_t y = top.y; y <= bottom.y || y <= std::min(left.y, right.y); ++y) {
    const int64_t first = y <= left.y ? Crossing(top, left, y) : Crossing(left, bottom, y);
    const int64_t last = y <= right.y ? Crossing(top, right, y) : Crossing(right, bottom, y);
    // `last` belongs to the patch, but VisitRow stops before its right end, hence the 1.
    picture.VisitRow(y, first, last + 1, [&](uint32_t r, uint32_t g, uint32_t b) { ++bins[LuminanceFloor(r, g, b)]; });
  }
}

int32_t ComputeFaceUpperMeanLevel(const Histogram& bins) {
  const int64_t pixels = std::accumulate(bins.begin(), bins.end(), int64_t{0});
  if (pixels == 0) throw CZelException(kZelError_NotInitialized);
  int64_t passed = 0, count = 0, sum = 0;
  for (size_t level = 0; level < bins.size(); ++level) {
    // Skips levels up to the median and then counts whole levels. With 4 pixels at 10, 3 at 20 and
    // 3 at 30, level 10 is passed over and the answer is 150 / 6 = 25.
    if ((passed += bins[level]) <= pixels / 2) continue;
    count += bins[level];
    sum += static_cast<int64_t>(level) * bins[level];
  }
  return static_cast<int32_t>(sum / count);
}

template <class Sample>
std::optional<int32_t> FaceLevel(const CZelImage& image, std::span<const ZelFaceInfo> faces) {
  const AnalysedPicture<Sample> picture(image);
  Histogram bins;
  for (const ZelFaceInfo& face : faces) {
    if (!IsFaceUsable(image, face)) continue;
    // From here on the histogram is not empty, so usable faces that yield no pixel at all end in
    // the exception instead of an empty answer.
    bins.resize(size_t{1} << 8 * sizeof(Sample));
    if (const auto quad = ComputeFaceSampleQuad(face)) AccumulateFaceHistogram(picture, *quad, bins);
  }
  if (bins.empty()) return {};
  return ComputeFaceUpperMeanLevel(bins);
}

}  // namespace

std::optional<int32_t> CollectFaceHistograms(const CZelImage& image, std::span<const ZelFaceInfo> faces) {
  // Sample sizes other than 8 and 16 also take the second branch, where the constructor of
  // AnalysedPicture throws, even if there are no faces.
  return image.bitsPerSample == 16 ? FaceLevel<uint16_t>(image, faces) : FaceLevel<uint8_t>(image, faces);
}

}  // namespace zel
