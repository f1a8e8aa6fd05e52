// The settings of one photo, handed to every other.
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"

namespace zel::test::laws {
namespace {

struct TravellingSettings : Started {
  void SetUp() override {
    Started::SetUp();
    constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
    ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
  }
};

constexpr std::pair<const char*, decltype(&ZelPasteRecipe)> kWays[] = {
    {"pasted", ZelPasteRecipe}, {"set", ZelSetRecipe}, {"replaced", ZelReplaceRecipe}};

// As parts of the photo as it is shown.
std::array<double, 4> CropOf(const Host& host) {
  const auto rect = Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
  const bool upright = Get<uint32_t>(host.server(), kZelPropertyOrientation) % 180 != 0;
  const double width = upright ? host.photo.size.height : host.photo.size.width,
               height = upright ? host.photo.size.width : host.photo.size.height;
  return {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
}

TEST_F(TravellingSettings, LeaveEveryPhotoWithAPictureAndTheCropThatWasCopied) {
  std::vector<Photo> photos = Travellers();  // and kinds of files that only the other scene has
  for (const ScenePhoto& photo : ScenePhotos())
    if (const std::string_view name = photo.name; name == "Heif" || name == "Movie") photos.push_back(photo.Take());
  const auto isHdr = [](const Photo& photo) { return std::string_view(photo.name) == "Heif"; };
  for (const Photo& from : photos) {
    Host source(from);
    const tagZelSize size = source.Size();
    const auto part = [](uint32_t side, double share) { return static_cast<int32_t>(side * share); };
    ASSERT_EQ(Set(source.server(), kZelPropertyTrimRect,
                  tagZelRect{part(size.width, 0.125), part(size.height, 0.25), part(size.width, 0.5),
                             part(size.height, 0.375)}),
              kZelError_None);
    int corrections = 0;
    for (const ZelPropertyID id : {kZelPropertyVignettingCorrection, kZelPropertyDistortionCorrection,
                                   kZelPropertyChromaticAberrationCorrection, kZelPropertyRestorationAmount})
      corrections += Set(source.server(), id, 100.0) == kZelError_None &&
                     ZelSetPropertyState(source.server(), id, 1) == kZelError_None;
    EXPECT_EQ(corrections != 0, from.Has(kLens)) << from.name;
    Handle all;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), all), kZelError_None);
    for (const Photo& to : photos) {
      if (to.Has(kRaw) != from.Has(kRaw)) continue;
      for (const auto& [way, handOver] : kWays) {
        SCOPED_TRACE(testing::Message() << from.name << ", " << way << " to " << to.name);
        Host target(to);
        if (handOver == ZelPasteRecipe && isHdr(from) != isHdr(to)) {  // refused, and nothing has changed
          EXPECT_EQ(handOver(all, target.server()), kZelError_NotCompatible);
          EXPECT_TRUE(AreSame(target.Develop(), Host(to).Develop()));
          continue;
        }
        EXPECT_EQ(handOver(all, target.server()), kZelError_None);
        const Picture picture = target.Develop();
        EXPECT_TRUE(picture) << picture.error;
        const auto wanted = CropOf(source), crop = CropOf(target);
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(crop[i], wanted[i], 0.02) << i;
        EXPECT_EQ(ZelCommitRecipe(target.server()), kZelError_None);
        target.Reopen();
        EXPECT_TRUE(AreSame(target.Develop(), picture));
      }
    }
  }
}

}  // namespace
}  // namespace zel::test::laws
