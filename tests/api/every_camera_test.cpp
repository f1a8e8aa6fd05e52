// One small chart, from nearly black to nearly white and with pale colours, taken by every camera of the table: all
// roads to its picture show the same colours.
#include <functional>

#include "container/maker_note/colour_data.h"
#include "container/maker_note/colour_data_layouts.h"
#include "tests/api/patch_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// ChartBy builds a whole RAW file in memory for one camera: it turns the chart into sensor light,
// fills the camera's colour table to match, and packs mosaic and thumbnail together. A Road is a
// function from an opened photo to a developed picture. The main test develops each photo at full
// size and holds the patches from the roads against that picture, so no expected values are
// stored. The two tests at the end read patches 4 and 5 by their index, so the order of the
// colours matters.
const Colours kChart = {{3, 3, 3},       {25, 25, 25},    {70, 70, 70},    {128, 128, 128},
                        {190, 190, 190}, {246, 246, 246}, {195, 243, 211}, {246, 244, 188},
                        {208, 237, 253}, {211, 245, 251}, {251, 237, 208}, {150, 60, 40}};

// The columns of this many rows above the picture are dark, as the stripes of some early cameras need it.
constexpr uint32_t kCovered = 40;

// With the levels of its sensor as this camera records them; `full` is the highest. A few cameras have none here, and
// no black level. With `moreRange` the camera has exposed a stop less than the picture shows, to keep highlights.
std::string ChartBy(uint32_t index, uint16_t full = 16380, bool moreRange = false) {
  const uint32_t model = GetModelIdFromIndex(index), width = static_cast<uint32_t>(kChart.size()) * kPatchSide;
  const ColorDataCamera* camera = FindColorDataCamera(model);
  const Sensor sensor{.black = static_cast<uint16_t>(camera ? 512 : 0)};
  std::vector<uint16_t> light = LightOf(PatchPixels(kChart));
  // The product comes before the division because these are whole numbers. With a fixed level of
  // 3000, a sample of 4095 becomes 3000 and one of 2000 becomes 1465.
  if (camera && camera->fixedWhiteLevel != 0)  // the sensor is full before its numbers end
    for (uint16_t& sample : light) sample = static_cast<uint16_t>(sample * camera->fixedWhiteLevel / 4095);
  // Made before the dark rows are put in, as it shows the picture alone.
  const std::vector<uint16_t> thumbnail = ThumbnailOfLight(light, width, kPatchSide, sensor);
  light.insert(light.begin(), size_t{width} * kCovered * 3, 0);

  ShotOptions shot = ShotOf(width, kCovered + kPatchSide, sensor);
  shot.border[1] = kCovered;
  shot.modelID = model;
  shot.moreMakerNote = {};
  if (camera) {
    const ColorDataLayout& layout = GetColorDataLayout(camera->layout);
    std::vector<uint32_t> words(3000);
    // Places are byte offsets into a table of 16-bit values, so place 10 is word 5. The values
    // must end before place 6000.
    const auto put = [&words](size_t place, const std::vector<uint32_t>& values) {
      std::ranges::copy(values, &words[place / 2]);
    };
    std::vector<uint32_t> levels{sensor.red, sensor.green, sensor.green, sensor.blue};
    // All four by the same factor, so that the balance between the colours stays.
    if (moreRange)
      for (uint32_t& level : levels) level *= 2;
    // A set is four values of two bytes, hence the step of 8: set 3 begins 24 bytes after set 0.
    for (size_t set = 0; set < 6; ++set) put(layout.referenceSets + 8 * set, levels);
    for (const uint16_t set : layout.presets) put(set, levels);
    put(layout.blackLevels, std::vector<uint32_t>(4, index == 33 ? 4 * sensor.black : sensor.black));  // on 14 bits
    put(layout.brightness, {1024, 1024});
    for (const uint16_t place : {layout.brightnessKeys, layout.outputBase}) put(place, {1024});
    // A place of 0 means that the camera has no such entry; without the test the first word would
    // be overwritten. The clip level counts from black: 16380 - 512 gives 15868.
    if (camera->whiteLevel != 0) put(camera->whiteLevel, {full});
    if (camera->clipLevel != 0) put(camera->clipLevel, {uint32_t{full} - sensor.black});
    shot.moreMakerNote.Short(0x4001, words);
  }
  if (moreRange) {
    // Just long enough for its last entry: 0x43F6 / 2 is 8699 words, and place 0x43F4 is word
    // 8698.
    std::vector<uint32_t> block(0x43F6 / 2);
    block[2] = 0x000B, block[3] = 0x2000;  // its version
    block[0x43F0 / 2] = kZelLookset_Standard, block[0x43F4 / 2] = 10000;
    shot.moreMakerNote.Short(0x4005, block).Long(0x4018, {0, 0, 0, 1, 0, 0});
  }
  std::vector<uint16_t> mosaic = MosaicOfLight(light, width, kCovered + kPatchSide, sensor);
  // The thumbnail is not capped, since it was made from the light itself.
  for (uint16_t& sample : mosaic) sample = std::min(sample, full);
  const auto file = Or2Photo(shot, mosaic, thumbnail).bytes;
  return {file.begin(), file.end()};
}

using Road = std::function<ZelRef<CZelImage>(const OpenedPhoto&)>;

// Each call makes an info handle of its own, so one road can serve many photos.
Road Reduced(uint32_t divisor, uint32_t quality = 2) {
  return [=](const OpenedPhoto& photo) {
    Handle info;
    EXPECT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    EXPECT_EQ(ZelSetDevelopQuality(info, quality), kZelError_None);
    const tagZelSize size = photo.Size();
    return photo.Develop({size.width / divisor, size.height / divisor}, info);
  };
}

// The second level continues from the picture of the first; both must get the same sequence and
// size.
Road Staged(kZelProcessSequenceType sequence, uint32_t divisor) {
  return [=](const OpenedPhoto& photo) {
    const tagZelSize whole = photo.Size(), size{whole.width / divisor, whole.height / divisor};
    const auto first = photo.Develop(size, nullptr, nullptr, sequence, kZelProcessLV_1st);
    return photo.SecondLevel(*first, sequence, size);
  };
}

ZelRef<CZelImage> Thumbnail(const OpenedPhoto& photo) {
  const auto size = Get<tagZelSize>(photo.server, kZelPropertyThumbnailSize);
  const tagZelRect all{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  ZelHandle image = nullptr;
  EXPECT_EQ(ZelProcessImage(photo.server, kZelImageSrc_Thumbnail, kZelProcessLV_All, all, size, &image),
            kZelError_None);
  // ASSERT cannot be used in a function that returns a value, and EXPECT lets it go on. The
  // exception ends the test before the null handle is used.
  if (!image) throw std::runtime_error("no thumbnail");
  return ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
}

struct Edit {
  const char* name;
  double stops;
  bool brightens;
};
// GoogleTest finds this by the type of its argument, so it must stay in the namespace of Edit.
void PrintTo(const Edit& edit, std::ostream* out) { *out << edit.name; }

struct EveryCamera : Started, testing::WithParamInterface<Edit> {};
INSTANTIATE_TEST_SUITE_P(, EveryCamera,
                         testing::Values(Edit{"AsShot", 0, false}, Edit{"Darker", -1, false},
                                         Edit{"AutomaticBrightness", 0, true}),
                         [](const auto& edit) { return edit.param.name; });

}  // namespace

TEST_P(EveryCamera, ShowsTheSameColoursOnEveryRoad) {
  const auto& [name, stops, brightens] = GetParam();
  std::vector<std::pair<const char*, Road>> roads = {
      {"fast", Reduced(1, 1)}, {"half size", Reduced(2)}, {"preview", Staged(kZelProcessSequenceType_FastPreview, 1)}};
  // With the thumbnail, AsShot takes six roads, Darker four and AutomaticBrightness three.
  if (stops == 0 && !brightens) {
    roads.emplace_back("an eighth", Reduced(8));
    roads.emplace_back("half preview", Staged(kZelProcessSequenceType_FastHalfPreview, 2));
  }
  if (!brightens) roads.emplace_back("thumbnail", Thumbnail);
  constexpr uint32_t kOldEngine[] = {3, 4, 5, 10}, kFirstWithLinearThumbnail = 11, kLast = 104;
  for (uint32_t index = 1; index <= kLast; ++index) {
    if (GetModelIdFromIndex(index) == 0 || std::ranges::count(kOldEngine, index)) continue;
    const OpenedPhoto photo(ChartBy(index), "photo.or2");
    ASSERT_NE(photo.Size().width, 0u);
    ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, stops), kZelError_None);
    // The state is tried only once the value has been accepted. If either is refused, the camera
    // is passed over without a failure.
    if (brightens && (Set(photo.server, kZelPropertyAutoBrightness, 2u) != kZelError_None ||
                      ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 1) != kZelError_None))
      continue;  // not all cameras have it
    // Developed after the settings are made, so that it has the same exposure and brightness as
    // the roads.
    const Colours full = PatchesOf(photo.Develop(), kChart.size());
    for (const auto& [road, develop] : roads) {
      const bool thumbnail = std::string_view(road) == "thumbnail";  // with simpler rules for highlights
      if (thumbnail && index < kFirstWithLinearThumbnail) continue;
      SCOPED_TRACE(testing::Message() << "camera " << index << ", " << road);
      const double tolerance = stops != 0 && thumbnail ? 4 : 1.6;
      ExpectColours(PatchesOf(develop(photo), kChart.size()), full, tolerance);
    }
  }
}

TEST_F(Started, HeldHighlightsLeaveWhiteWhatFillsTheSensor) {
  for (const uint32_t index : {68u, 78u, 90u, 100u}) {
    const OpenedPhoto photo(ChartBy(index, 13000), "photo.or2");
    ASSERT_NE(photo.Size().width, 0u);
    ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 1.0), kZelError_None);
    ASSERT_EQ(Set(photo.server, kZelPropertyHighlight, -5.0), kZelError_None);
    // Patch 5 is the grey of 246. The smallest channel decides, so a tint fails as well: 255, 255,
    // 250 would not pass.
    const Colour white = PatchesOf(photo.Develop(), kChart.size())[5];
    EXPECT_GT(std::min({white.r, white.g, white.b}), 252) << "camera " << index << ": " << white;
  }
}

TEST_F(Started, PreviewsShowTheHighlightsThatACameraHasKept) {
  for (const uint32_t index : {85u, 91u, 100u}) {
    const OpenedPhoto photo(ChartBy(index, 16380, true), "photo.or2");
    ASSERT_NE(photo.Size().width, 0u);
    const Colours full = PatchesOf(photo.Develop(), kChart.size());
    // These greys are 56 apart in the chart. Had both been clipped to one white, the previews
    // could agree with the full picture although the highlights were lost.
    EXPECT_GT(full[5].g, full[4].g + 20) << "camera " << index;
    for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastPreviewForPrint}) {
      SCOPED_TRACE(testing::Message() << "camera " << index << ", " << sequence);
      ExpectColours(PatchesOf(Staged(sequence, 1)(photo), kChart.size()), full, 3);
    }
  }
}
