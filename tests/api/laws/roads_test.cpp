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
  if (picture.width == width && picture.height == height) return picture;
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

// The numbers by which the terms are to be multiplied so that their sum comes nearest to what they were told.
template <size_t kTerms>
class Fit {
 public:
  void Add(const std::array<double, kTerms>& terms, double sum) {
    for (size_t i = 0; i < kTerms; ++i) {
      for (size_t j = 0; j < kTerms; ++j) rows_[i][j] += terms[i] * terms[j];
      rows_[i][kTerms] += terms[i] * sum;
    }
  }
  std::array<double, kTerms> Solve() {
    std::array<double, kTerms> factors{};
    for (size_t i = 0; i < kTerms; ++i)
      for (size_t j = 0; j < kTerms; ++j)
        if (const double share = rows_[j][i] / rows_[i][i]; j != i)
          for (size_t k = i; k <= kTerms; ++k) rows_[j][k] -= share * rows_[i][k];
    for (size_t i = 0; i < kTerms; ++i) factors[i] = rows_[i][kTerms] / rows_[i][i];
    return factors;
  }

 private:
  double rows_[kTerms][kTerms + 1] = {};
};

// Beside the empty corners of a straightened photo edges are harder than a camera could see them.
bool IsBesideNothing(const Picture& picture, int32_t x, int32_t y) {
  for (int32_t j = -2; j <= 2; ++j)
    for (int32_t i = -2; i <= 2; ++i)
      if (picture.At(x + i, y + j, 1) == 0) return true;
  return false;
}

// Both have the same size. Each quarter of them tells by how much it is shifted.
Difference Compare(const Picture& road, const Picture& truth) {
  constexpr int32_t kAreas = 6, kRim = 2;
  constexpr double kEven = 3;  // codes from pixel to pixel
  const auto length = [](double x, double y) { return std::sqrt(x * x + y * y); };
  bool hasNothing = false;
  for (size_t i = 1; i < truth.samples.size(); i += 3) hasNothing |= truth.samples[i] == 0;
  Difference result;
  for (int32_t c = 0; c < 3; ++c) {
    struct {
      double off = 0, count = 0;
    } areas[kAreas][kAreas];
    Fit<4> shifts[2][2];
    double changes = 0, wantedChanges = 0;
    for (int32_t y = kRim; y < road.height - kRim; ++y)
      for (int32_t x = kRim; x < road.width - kRim; ++x) {
        if (hasNothing && IsBesideNothing(truth, x, y)) continue;
        const auto slope = [&](const Picture& p, int32_t dx, int32_t dy) {
          return (p.At(x + dx, y + dy, c) - p.At(x - dx, y - dy, c)) / 2;
        };
        const double toRight = slope(truth, 1, 0), downwards = slope(truth, 0, 1);
        const double steepness = length(toRight, downwards), off = road.At(x, y, c) - truth.At(x, y, c);
        // Some roads make their pictures smaller in light, and others in codes: then edges differ by their steepness.
        shifts[2 * y / road.height][2 * x / road.width].Add({1, toRight, downwards, steepness * steepness}, off);
        changes += length(slope(road, 1, 0), slope(road, 0, 1));
        wantedChanges += steepness;
        if (steepness > kEven) continue;
        auto& area = areas[kAreas * y / road.height][kAreas * x / road.width];
        area.off += off, ++area.count;
      }
    for (const auto& row : areas)
      for (const auto& area : row)
        if (area.count > road.width * road.height / 200.0)
          result.colour = std::max(result.colour, std::abs(area.off / area.count));
    for (auto& row : shifts)
      for (auto& shift : row) {
        const auto factors = shift.Solve();
        result.place = std::max({result.place, std::abs(factors[1]), std::abs(factors[2])});
      }
    const double detail = changes / wantedChanges;
    if (std::abs(detail - 1) > std::abs(result.detail - 1)) result.detail = detail;
  }
  return result;
}

using Ids = std::vector<ZelPropertyID>;

bool IsNamed(const Photo& photo, std::string_view part) {
  return std::string_view(photo.name).find(part) != std::string_view::npos;
}

bool IsAmong(const Ids& settings, std::initializer_list<ZelPropertyID> some) {
  return std::ranges::any_of(some, [&](ZelPropertyID id) { return std::ranges::count(settings, id) != 0; });
}

// Where roads differ by design. A known fault may stand here too while somebody mends it, and says so.
constexpr struct {
  const char* why;
  bool (*mayDiffer)(const Photo&, const Request&, const Ids& settings);
} kExempt[] = {
    {"automatic brightness is made for one shot, and light that is summed keeps its bright parts",
     [](const Photo&, const Request& road, const Ids& settings) {
       return road.road >= Road::ExposureComposite &&
              IsAmong(settings, {kZelPropertyAutoBrightness, kZelPropertyExposureCompensation});
     }},
    {"thumbnails of RAW files have simpler rules for what is too dark or too bright",
     [](const Photo& photo, const Request& road, const Ids& settings) {
       return photo.Has(kRaw) && road.source == kZelImageSrc_Thumbnail &&
              IsAmong(settings, {kZelPropertyAutoBrightness, kZelPropertyExposureCompensation, kZelPropertyShadow,
                                 kZelPropertyHighlight});
     }},
    {"so that a slider can move it, previews balance the white behind what is done for bright parts",
     [](const Photo&, const Request& road, const Ids& settings) {
       return (road.road == Road::Preview || road.road == Road::HalfPreview) &&
              IsAmong(settings, {kZelPropertyColorTemperature, kZelPropertyTintShift}) &&
              IsAmong(settings, {kZelPropertyExposureCompensation, kZelPropertyHighlight});
     }},
};

std::vector<Request> RoadsOf(const Photo& photo) {
  std::vector<Request> roads;
  for (const Road road : {Road::Normal, Road::Preview})
    for (const uint32_t divisor : {1u, 2u, 3u, 4u, 8u}) roads.push_back({.road = road, .divisor = divisor});
  for (const Road road : {Road::HalfPreview, Road::PrintPreview, Road::HalfPrintPreview, Road::ExposureComposite})
    for (const uint32_t divisor : {1u, 2u, 8u}) roads.push_back({.road = road, .divisor = divisor});
  for (const Road road : {Road::FastDemosaic, Road::FineDemosaic, Road::HdrComposite}) roads.push_back({.road = road});
  roads.push_back({.road = Road::FastDemosaic, .divisor = 2});
  if (photo.Has(kPictureFile) || photo.Has(kRawThumbnail)) roads.push_back({.source = kZelImageSrc_Thumbnail});
  if (photo.Has(kRaw) && !IsNamed(photo, "Movie"))  // which has no preview
    for (const kZelImageSrc source : {kZelImageSrc_Preview, kZelImageSrc_DCFThumbnail})
      roads.push_back({.source = source});
  return roads;
}

void ExpectSame(Host& host, const Picture& full, const Request& road, const Ids& settings = {}) {
  if (std::ranges::any_of(kExempt, [&](const auto& row) { return row.mayDiffer(host.photo, road, settings); })) return;
  const Picture picture = host.Develop(road);
  ASSERT_TRUE(picture) << host.calls();
  const Difference difference = Compare(picture, Reduced(full, picture.width, picture.height));

  // Cameras make their own small pictures, and code them with loss.
  const bool embedded = road.source == kZelImageSrc_Preview || road.source == kZelImageSrc_DCFThumbnail;
  const bool turnedFinely = IsAmong(settings, {kZelPropertyFineRotation});  // which softens what it turns
  double colour = embedded ? 4 : 2, place = 0.25, detail = embedded ? 0.15 : turnedFinely ? 0.1 : 0.05;
  if (road.divisor == 1 && (road.road == Road::HalfPreview || road.road == Road::HalfPrintPreview))
    place *= 2;  // enlarged
  // Uncompressed TIFF files give every second pixel, or less, for a thumbnail.
  if (IsNamed(host.photo, "Tiff") && road.source == kZelImageSrc_Thumbnail) place = 0.5;
  // Half-size develops take whole cells of the colour filter, and the picture may begin inside one.
  if (IsNamed(host.photo, "Pattern") || IsNamed(host.photo, "Infrared")) place += 1.2 / road.divisor;
  if (difference.colour < colour && difference.place < place && std::abs(difference.detail - 1) < detail) return;
  ADD_FAILURE() << "colours are off by " << difference.colour << " codes, places by " << difference.place
                << " pixels, and detail is " << difference.detail << " times what it was" << host.calls();
}

TEST_P(Roads, EveryRoadShowsTheSamePicture) {
  Host host(photo);
  const Picture full = host.Develop();
  ASSERT_TRUE(full);
  const Truth scene = [](double x, double y, int32_t channel) { return LitScene(x, y)[static_cast<size_t>(channel)]; };
  EXPECT_TRUE(Shows(full, scene, 3));
  for (const Request& road : RoadsOf(photo)) ExpectSame(host, full, road);

  if (photo.Has(kPictureFile)) {
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 0.0), kZelError_None);
    return ExpectSame(host, host.Develop(), {.source = kZelImageSrc_Thumbnail});
  }
  // Held highlights bring back what the exposure raises above white, and leave white what lies far above.
  ASSERT_EQ(Set(host.server(), kZelPropertyExposureCompensation, 1.0), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyHighlight, -5.0), kZelError_None);
  const Picture held = host.Develop();
  EXPECT_GT(held.At(held.width * 11 / 12, held.height * 2 / 5, 1), 250) << "a white patch";
  ExpectSame(host, held, {.road = Road::Preview}, {kZelPropertyExposureCompensation, kZelPropertyHighlight});
}

TEST_P(Roads, EveryRoadFollowsTheSettings) {
  constexpr ZelPropertyID kOfLight[] = {
      kZelPropertyAutoBrightness, kZelPropertyColorTemperature,     kZelPropertyTintShift,          kZelPropertyShadow,
      kZelPropertyHighlight,      kZelPropertyExposureCompensation, kZelPropertyToneCurveBrightness};
  ForSeeds(3, static_cast<uint32_t>(GetParam()), [&](Dice& dice) {
    Host host(photo);
    Ids settings;
    const auto write = [&](ZelPropertyID id) {
      const auto setting = std::ranges::find(Settings(), id, &Setting::id);
      if (!photo.Has(setting->photos)) return;
      settings.push_back(id);
      EXPECT_EQ(host.Write(*setting, dice.From(setting->values)), kZelError_None) << host.calls();
    };
    if (dice.OneIn(2)) write(kZelPropertyOrientation);
    if (dice.OneIn(4)) write(kZelPropertyFineRotation);
    for (uint32_t count = 1 + dice.Below(2); count > 0; --count) write(dice.From(kOfLight));
    const Picture full = host.Develop();
    ASSERT_TRUE(full) << host.calls();
    std::vector<Request> roads = RoadsOf(photo);
    std::erase_if(roads, [](const Request& road) { return road.source >= kZelImageSrc_Preview; });
    for (int i = 0; i < 4; ++i) ExpectSame(host, full, dice.From(roads), settings);
  });
}

// Who takes an edit back begins with the picture of these levels.
TEST_P(Roads, TheLevelsOfRetouchingShowAllOfIt) {
  Photo retouched = photo;
  retouched.traits |= kRetouched;
  Host host(retouched);
  constexpr auto kStamps = kZelProcessSequenceType_CopyStamp;
  Handle first, second;
  ASSERT_EQ(
      ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kStamps, kZelProcessLV_1st, {}, {}, nullptr, &first),
      kZelError_None);
  ASSERT_EQ(ZelProcessImageWithImageEx(host.server(), first, kStamps, kZelProcessLV_2nd, {}, {}, nullptr, &second),
            kZelError_None);
  EXPECT_TRUE(AreSame(Picture::Of(second), host.Develop()));
}

}  // namespace
}  // namespace zel::test::laws
