// A photo is reached on many roads: at each size, as one of its smaller pictures, in two levels for sliders, for print
// or for a merge, in each quality. Hosts show one of them and export another.
#include "tests/api/laws/dice.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/api/laws/truth.h"

namespace zel::test::laws {
namespace {

using Road = Request::Road;

struct Roads : Started, testing::WithParamInterface<size_t> {
  const Photo photo = ScenePhotos()[GetParam()].Take();
};
INSTANTIATE_TEST_SUITE_P(, Roads, testing::Range(size_t{0}, ScenePhotos().size()),
                         [](const auto& row) { return ScenePhotos()[row.param].name; });

// The mean of what each new pixel covers.
Picture Reduced(const Picture& picture, int32_t width, int32_t height) {
  struct Share {
    int32_t at;
    double weight;
  };
  const auto axis = [](int32_t from, int32_t to) {
    std::vector<std::vector<Share>> shares(static_cast<size_t>(to));
    for (int32_t i = 0; i < to; ++i) {
      const double begin = double{1} * i * from / to, end = (i + 1.0) * from / to;
      for (int32_t at = static_cast<int32_t>(begin); at < std::min(end, double{1} * from); ++at)
        shares[static_cast<size_t>(i)].push_back(
            {at, (std::min(end, at + 1.0) - std::max(begin, double{1} * at)) / (end - begin)});
    }
    return shares;
  };
  const auto columns = axis(picture.width, width), rows = axis(picture.height, height);
  Picture reduced{kZelError_None, width, height, picture.colorSpace, {}};
  for (const auto& row : rows)
    for (const auto& column : columns)
      for (int32_t c = 0; c < 3; ++c) {
        double sum = 0;
        for (const Share& y : row)
          for (const Share& x : column) sum += x.weight * y.weight * picture.At(x.at, y.at, c);
        reduced.samples.push_back(static_cast<uint16_t>(std::lround(sum * 257)));
      }
  return reduced;
}

struct Difference {
  double colour = 0;  // of an area without edges, in codes of 255
  double place = 0;   // in pixels of the smaller picture
  double detail = 1;  // what is there of it
};

// Beside the empty corners of a straightened photo edges are harder than a camera could see them.
bool IsBesideNothing(const Picture& picture, int32_t x, int32_t y) {
  for (int32_t j = -2; j <= 2; ++j)
    for (int32_t i = -2; i <= 2; ++i)
      if (picture.At(x + i, y + j, 1) == 0) return true;
  return false;
}

// Both have the same size. In each area the shift is the one that brings the pictures nearest to each other.
Difference Compare(const Picture& road, const Picture& truth) {
  constexpr int32_t kAcross = 6, kDown = 4, kRim = 2;
  constexpr double kEven = 3, kTelling = 4;  // codes from pixel to pixel; and their square, on average
  Difference result;
  for (int32_t c = 0; c < 3; ++c) {
    double changes = 0, wantedChanges = 0;
    for (int32_t area = 0; area < kAcross * kDown; ++area) {
      const auto start = [=](int32_t part, int32_t parts, int32_t size) {
        return std::clamp(part * size / parts, kRim, size - kRim);
      };
      const int32_t column = area % kAcross, row = area / kAcross;
      double count = 0, off = 0, xx = 0, xy = 0, yy = 0, xd = 0, yd = 0, sumX = 0, sumY = 0, even = 0, evenOff = 0;
      for (int32_t y = start(row, kDown, road.height); y < start(row + 1, kDown, road.height); ++y)
        for (int32_t x = start(column, kAcross, road.width); x < start(column + 1, kAcross, road.width); ++x) {
          if (IsBesideNothing(truth, x, y)) continue;
          const auto slope = [&](const Picture& p, int32_t dx, int32_t dy) {
            return (p.At(x + dx, y + dy, c) - p.At(x - dx, y - dy, c)) / 2;
          };
          const double toRight = slope(truth, 1, 0), downwards = slope(truth, 0, 1);
          const double difference = road.At(x, y, c) - truth.At(x, y, c);
          ++count, off += difference, sumX += toRight, sumY += downwards;
          xx += toRight * toRight, xy += toRight * downwards, yy += downwards * downwards;
          xd += toRight * difference, yd += downwards * difference;
          changes += std::hypot(slope(road, 1, 0), slope(road, 0, 1));
          wantedChanges += std::hypot(toRight, downwards);
          if (std::hypot(toRight, downwards) < kEven) ++even, evenOff += difference;
        }
      if (count < 8) continue;
      if (even >= 4) result.colour = std::max(result.colour, std::abs(evenOff / even));
      xx -= sumX * sumX / count, xy -= sumX * sumY / count, yy -= sumY * sumY / count;
      xd -= sumX * off / count, yd -= sumY * off / count;
      const double size = xx * yy - xy * xy;
      if (std::min(xx, yy) < kTelling * count || size < 0.1 * xx * yy) continue;
      result.place = std::max({result.place, std::abs(xd * yy - yd * xy) / size, std::abs(yd * xx - xd * xy) / size});
    }
    const double detail = changes / wantedChanges;
    if (std::abs(detail - 1) > std::abs(result.detail - 1)) result.detail = detail;
  }
  return result;
}

bool IsNamed(const Photo& photo, std::string_view part) {
  return std::string_view(photo.name).find(part) != std::string_view::npos;
}

// What is known to be wrong. Whoever mends something strikes it here; at the end the list is empty.
constexpr struct {
  const char* what;
  bool (*holdsFor)(const Photo&, const Request&);
} kOpen[] = {
    {"infrared shots have no black", [](const Photo& photo, const Request&) { return IsNamed(photo, "Infrared"); }},
    {"thumbnails of TIFF files lie half a pixel aside",
     [](const Photo& photo, const Request& road) {
       return IsNamed(photo, "Tiff") && road.source == kZelImageSrc_Thumbnail;
     }},
};
// Below full size blue lies a row too high, which also moves the other two; in full pixels.
constexpr double kBlueRow = 1.5;

std::vector<Request> RoadsOf(const Photo& photo) {
  std::vector<Request> roads;
  for (const Road road : {Road::Normal, Road::Preview, Road::HalfPreview, Road::PrintPreview, Road::HalfPrintPreview,
                          Road::ExposureComposite})
    for (const uint32_t divisor : {1u, 2u, 3u, 4u, 8u}) roads.push_back({.road = road, .divisor = divisor});
  for (const Road road : {Road::FastDemosaic, Road::FineDemosaic, Road::HdrComposite}) roads.push_back({.road = road});
  roads.push_back({.road = Road::FastDemosaic, .divisor = 2});
  if (photo.Has(kPictureFile) || photo.Has(kRawThumbnail)) roads.push_back({.source = kZelImageSrc_Thumbnail});
  if (photo.Has(kRaw) && !IsNamed(photo, "Movie"))  // which has no preview
    for (const kZelImageSrc source : {kZelImageSrc_Preview, kZelImageSrc_DCFThumbnail})
      roads.push_back({.source = source});
  return roads;
}

TEST_P(Roads, EveryRoadShowsTheSamePicture) {
  Host host(photo);
  const Picture full = host.Develop();
  ASSERT_TRUE(full);
  const Truth scene = [](double x, double y, int32_t channel) { return LitScene(x, y)[static_cast<size_t>(channel)]; };
  if (!IsNamed(photo, "Infrared")) {
    EXPECT_TRUE(Shows(full, scene, 3));
  }
  for (const Request& road : RoadsOf(photo)) {
    if (std::ranges::any_of(kOpen, [&](const auto& open) { return open.holdsFor(photo, road); })) continue;
    const Picture picture = host.Develop(road);
    ASSERT_TRUE(picture) << host.calls();
    const Difference difference = Compare(picture, Reduced(full, picture.width, picture.height));
    // Cameras make their own small pictures, and code them with loss.
    const bool embedded = road.source == kZelImageSrc_Preview || road.source == kZelImageSrc_DCFThumbnail;
    EXPECT_LT(difference.colour, embedded ? 4 : 2) << host.calls();
    EXPECT_LT(difference.place, 0.25 + (photo.Has(kRaw) ? kBlueRow / road.divisor : 0)) << host.calls();
    EXPECT_NEAR(difference.detail, 1, embedded ? 0.15 : 0.05) << host.calls();
  }
}

}  // namespace
}  // namespace zel::test::laws
