/*
 * Checks how sizes, trimming rectangles, regions and points follow the orientation and the fine
 * angle of a picture, then how cached tables are kept and how a reduction is chosen. Picture sets
 * up the layers with the few settings that the geometry needs. Its Set fills one layer directly,
 * while Write and Get go through the functions that convert between stored and visible values. The
 * order of writes matters in the trimming tests, because a later turn has to carry along a
 * rectangle that was written earlier.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/memory_stream.h"
#include "run/computed_properties.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"
#include "run/geometry/trimming.h"
#include "run/property_server.h"

namespace {

// A 640 x 480 picture with its settings.
struct Picture {
  zel::ZelRef<CZelRecipe> memory = zel::MakeZel<CZelRecipe>();
  zel::ZelRef<CZelAtCaptureRecipe> atCapture = zel::MakeZel<CZelAtCaptureRecipe>();
  zel::ZelRef<CZelParseData> parse = zel::MakeZel<CZelParseData>();
  zel::ZelRef<CZelProcessData> process = zel::MakeZel<CZelProcessData>();

  // Starts unturned, with the whole area valid. A height of 0 is allowed and makes the empty
  // picture of a later test.
  Picture(uint32_t width = 640, uint32_t height = 480) {
    ZelImageAreaRecord area{};
    area.present = 1;
    area.validWidth = area.width = width;
    area.validHeight = area.height = height;
    Set(*parse, kZelPropertyImageArea, area);
    Set(*atCapture, kZelPropertyOrientation, 0u);
    Set(*atCapture, kZelPropertyFineRotation, 0.0);
    Set(*atCapture, kZelPropertyAspectSetting, 0u);
    Set(*atCapture, kZelPropertyAspectRatio, std::array{1.0, 1.0});
  }
  // A function of its own because ASSERT returns from where it stands, which a constructor doesn't
  // allow. A failure ends just this call, and the test goes on.
  template <class T>
  static void Set(CZelPropertyContainer& layer, ZelPropertyID id, const T& value) {
    ASSERT_EQ(layer.SetPropertyData(id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
  }
  // The layers are bare pointers, so they are valid as long as this Picture lives. The second one
  // is left out.
  ZelLayers layers() const { return {memory.get(), nullptr, atCapture.get(), parse.get(), process.get()}; }
  // Gives a zeroed value if the property can't be read. The failure is recorded and the caller
  // goes on.
  template <class T>
  T Get(ZelPropertyID id, int32_t index = 0) const {
    T value{};
    EXPECT_EQ(ZelGetComputedPropertyData(layers(), id, index, sizeof value, &value), kZelError_None) << std::hex << id;
    return value;
  }
  // Unlike Set this sees all layers, so the value is taken as one of the picture in its present
  // orientation.
  template <class T>
  void Write(ZelPropertyID id, const T& value) {
    ASSERT_EQ(ZelLayersSetPropertyData(layers(), id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
  }
};

using Sides = std::array<int32_t, 4>;
Sides SidesOf(const tagZelRect& r) { return {r.x, r.y, r.width, r.height}; }

}  // namespace

TEST(OutputGeometry, SizesFollowOrientationAndAngle) {
  struct Case {
    uint32_t orientation;
    double angle;
    int32_t index;
    uint32_t width, height;
  };
  // With 10 degrees the frame around the turned picture is 640 * cos + 480 * sin = 713.6 wide and
  // 583.8 high, rounded to 714 x 584. 450 is a full turn and 90 more, and the cast of -90 stands
  // for 270.
  for (const Case& c : {Case{90, 0, 0, 480, 640},
                        {90, 0, -1, 640, 480},
                        {90, 0, -2, 480, 640},
                        {90, 0, -3, 640, 480},
                        {90, 0, -5, 480, 640},
                        {0, 10, 0, 714, 584},
                        {0, 10, -1, 640, 480},
                        {450, 0, 0, 480, 640},
                        {static_cast<uint32_t>(-90), 0, 0, 480, 640}}) {
    Picture picture;
    picture.Write(kZelPropertyOrientation, c.orientation);
    picture.Write(kZelPropertyFineRotation, c.angle);
    const auto size = picture.Get<tagZelSize>(kZelPropertyTrimmedSize, c.index);
    EXPECT_EQ(size.width, c.width) << c.orientation << " " << c.index;
    EXPECT_EQ(size.height, c.height) << c.orientation << " " << c.index;
  }
}

TEST(OutputGeometry, AnglesFromDamagedFilesAreBroughtIntoRange) {
  // INT32_MIN leaves -128 after whole turns of 360, and 360 - 128 = 232. Simply negating it would
  // overflow.
  EXPECT_EQ(ZelNormalizeAngle360(INT32_MIN), 232);
  EXPECT_EQ(ZelNormalizeAngle360F(1e300) < 360, true);
  EXPECT_EQ(ZelNormalizeAngle360F(INFINITY), 0);
  Picture picture;
  picture.Write(kZelPropertyFineRotation, 1e300);
  // No angle can make the frame wider than the diagonal, which is 800 for 640 x 480.
  EXPECT_LE(picture.Get<tagZelSize>(kZelPropertyTrimmedSize).width, 800u);
}

TEST(Trimming, TurnsWithThePicture) {
  Picture picture;
  picture.Write(kZelPropertyAspectSetting, 3u);
  picture.Write(kZelPropertyTrimRect, tagZelRect{100, 50, 200, 120});
  EXPECT_EQ(SidesOf(picture.Get<tagZelRect>(kZelPropertyTrimRect)), (Sides{100, 50, 200, 120}));
  // -270 and 90 are the same turn, so the second write must not turn the rectangle again. The
  // turned picture is 480 wide, and the new x is 480 - 50 - 120 = 310.
  for (const uint32_t quarter : {static_cast<uint32_t>(-270), 90u}) {
    picture.Write(kZelPropertyOrientation, quarter);
    EXPECT_EQ(SidesOf(picture.Get<tagZelRect>(kZelPropertyTrimRect)), (Sides{310, 100, 120, 200}));
  }
  // Written while the picture lies on its side, 3 reads back as 4.
  picture.Write(kZelPropertyAspectSetting, 3u);
  EXPECT_EQ(picture.Get<uint32_t>(kZelPropertyAspectSetting), 4u);
}

TEST(Trimming, StaysInsideAFinelyTurnedPicture) {
  for (const double angle : {7.5, -12.0, 30.0}) {
    Picture picture;
    // The rectangle sits in the upper left corner, which is off the picture once it is turned
    // finely. The angle is written afterwards, so that write has to bring the rectangle inside.
    picture.Write(kZelPropertyTrimRect, tagZelRect{0, 0, 300, 200});
    picture.Write(kZelPropertyFineRotation, angle);
    const auto size = picture.Get<tagZelSize>(kZelPropertyTrimmedSize);
    const auto rect = picture.Get<tagZelRect>(kZelPropertyTrimRect);
    EXPECT_GE(rect.x, 0);
    EXPECT_GE(rect.y, 0);
    EXPECT_LE(rect.x + rect.width, static_cast<int32_t>(size.width));
    EXPECT_LE(rect.y + rect.height, static_cast<int32_t>(size.height));
    // Every corner lies on the picture, within a pixel.
    const double t = -angle * M_PI / 180;
    // Bit 0 of corner picks the right side and bit 1 the lower one. Each corner is taken from the
    // middle of the frame and turned back, and must then lie within half the picture, 320 and 240,
    // with 2 to spare for rounding.
    for (const int corner : {0, 1, 2, 3}) {
      const double x = rect.x + (corner & 1 ? rect.width : 0) - size.width / 2.0;
      const double y = rect.y + (corner & 2 ? rect.height : 0) - size.height / 2.0;
      EXPECT_LE(std::abs(std::cos(t) * x - std::sin(t) * y), 322) << angle << " " << corner;
      EXPECT_LE(std::abs(std::sin(t) * x + std::cos(t) * y), 242) << angle << " " << corner;
    }
  }
}

TEST(Regions, ReadBackAsWrittenInEveryOrientation) {
  // Writing and reading convert with the same orientation, so they have to undo each other, also
  // for 450 and for -90.
  for (const uint32_t orientation : {0u, 90u, 180u, 270u, 450u, static_cast<uint32_t>(-90)}) {
    Picture picture;
    picture.Write(kZelPropertyOrientation, orientation);
    picture.Write(kZelPropertyDualPhotodiodeRegion, tagZelRect{30, 40, 100, 60});
    EXPECT_EQ(SidesOf(picture.Get<tagZelRect>(kZelPropertyDualPhotodiodeRegion)), (Sides{30, 40, 100, 60}))
        << orientation;
  }
}

TEST(ComputedProperties, SmallBuffersAndEmptyAreas) {
  Picture picture;
  // The guard is as large as the real answer. A size that was written in spite of the error would
  // land in it and be seen.
  uint32_t guard[2] = {7, 7};
  EXPECT_EQ(ZelGetComputedPropertyData(picture.layers(), kZelPropertyTrimmedSize, 0, 4, guard), kZelError_SizeMismatch);
  EXPECT_EQ(guard[0], 7u);
  Picture empty(640, 0);
  ZelImageAreaRecord thumbnail{};
  thumbnail.validWidth = thumbnail.validHeight = 160;
  Picture::Set(*empty.parse, kZelPropertyThumbnailImageArea, thumbnail);
  for (const ZelPropertyID id : {kZelPropertyUnrotatedFrame, kZelPropertyThumbnailSize}) {
    // A rectangle of 16 bytes has room for the answer to either property, so the error can't come
    // from the buffer.
    tagZelRect answer;
    EXPECT_EQ(ZelGetComputedPropertyData(empty.layers(), id, 0, 16, &answer), kZelError_DataMissing);
  }
  // An area without height still gives its width here, while the two properties above have no
  // answer.
  EXPECT_EQ(empty.Get<tagZelSize>(kZelPropertyTrimmedSize).width, 640u);
}

TEST(PropertyServer, PointsGoThereAndBackAndWritesStayInTheRun) {
  Picture picture;
  picture.Write(kZelPropertyOrientation, 90u);
  const auto stream = zel::MakeZel<CZelMemoryStream>(4);
  const auto server = zel::MakeZel<CZelPropertyServer>(CZelPropertyServer::Source{
      stream.get(), picture.memory.get(), nullptr, picture.atCapture.get(), nullptr, picture.parse.get(), nullptr});
  tagZelFPoint point{};
  ASSERT_EQ(server->ConvertAtCapturePointToRecipePoint({0, 0}, &point), kZelError_None);
  // With a quarter turn the upper left corner goes to the upper right, and the turned picture is
  // 480 wide.
  EXPECT_NEAR(point.x, 480, 1e-5);
  EXPECT_NEAR(point.y, 0, 1e-5);
  const double fine = 7.5;
  ASSERT_EQ(server->SetPropertyData(kZelPropertyFineRotation, 0, sizeof fine, &fine), kZelError_None);
  // The server keeps the new angle to itself, and the layers that it was made from still say 0.
  EXPECT_EQ(picture.Get<double>(kZelPropertyFineRotation), 0.0);
  // The points run up to (616.9, 457.7), so they cover most of the picture. Both the quarter turn
  // and the 7.5 degrees are in effect.
  for (int i = 0; i < 200; ++i) {
    const tagZelFPoint from{i * 3.1, i * 2.3};
    ASSERT_EQ(server->ConvertAtCapturePointToRecipePoint(from, &point), kZelError_None);
    // The same variable is input and output, so the conversion must not need x after it has
    // written it.
    ASSERT_EQ(server->ConvertRecipePointToAtCapturePoint(point, &point), kZelError_None);
    EXPECT_NEAR(point.x, from.x, 1e-5);
    EXPECT_NEAR(point.y, from.y, 1e-5);
  }
  // A server without any source can be built, but valid() says that it is of no use.
  EXPECT_FALSE(zel::ZelRef<CZelPropertyServer>::Adopt(new CZelPropertyServer(CZelPropertyServer::Source{}))->valid());
}

TEST(ProcessData, TablesLiveAsLongAsTheirSettings) {
  const auto kept = zel::MakeZel<CZelProcessData>(), run = zel::MakeZel<CZelProcessData>();
  auto& slot = run->slot(ZelCacheSlot::ToneTable);
  slot.SetKey(1.5);
  slot.SetObject(CZelData::Create(16));
  CZelObject* table = slot.object();
  // Setting an equal key again keeps the table.
  slot.SetKey(1.5);
  EXPECT_EQ(slot.object(), table);
  // The table is shared and not moved away, as run can still read it at the end of the test.
  kept->TakeAllTablesFrom(*run);

  const auto next = zel::MakeZel<CZelProcessData>(), other = zel::MakeZel<CZelProcessData>();
  next->slot(ZelCacheSlot::ToneTable).SetKey(1.5);
  other->slot(ZelCacheSlot::ToneTable).SetKey(2.5);
  // The slot takes a table just where its own key fits, so the keys have to be set before this
  // call: 1.5 gets the same object, 2.5 gets none.
  next->TakeFittingTablesFrom(*kept);
  other->TakeFittingTablesFrom(*kept);
  EXPECT_EQ(next->slot(ZelCacheSlot::ToneTable).object(), table);
  EXPECT_TRUE(other->slot(ZelCacheSlot::ToneTable).empty());

  next->SetColorSpace(2);
  EXPECT_TRUE(next->slot(ZelCacheSlot::ToneTable).empty());
  next->slot(ZelCacheSlot::ToneTable).SetKey(1.5);
  next->TakeFittingTablesFrom(*kept);
  EXPECT_TRUE(next->slot(ZelCacheSlot::ToneTable).empty());  // made for another colour space
  uint8_t buffer[16];
  EXPECT_EQ(next->GetPropertyData(kZelPropertyRunToneTable, 0, sizeof buffer, buffer), kZelError_DataMissing);
  EXPECT_EQ(run->GetPropertyData(kZelPropertyRunToneTable, 0, sizeof buffer, buffer), kZelError_None);
}

TEST(Reduction, TheSmallestThatStillServes) {
  struct Case {
    uint32_t target;
    bool half;
    uint32_t ratio;
  };
  // Half of 1000 is 500, so a target of 500 can still be served at ratio 2, while 501 needs the
  // full size. With half set, even a target of 10 stops at 2.
  for (const Case& c : {Case{501, false, 1}, {500, false, 2}, {250, false, 3}, {10, false, 4}, {10, true, 2}}) {
    uint32_t ratio = 0;
    tagZelFRect scaled;
    EXPECT_EQ(ZelSelectProcessRatio({0, 0, 1000, 800}, c.target, &ratio, &scaled, c.half), kZelError_None);
    EXPECT_EQ(ratio, c.ratio) << c.target;
  }
  tagZelPoint clipped;
  // 10.4 and 10.6 lie on either side of the half, which tells rounding from cutting off: the
  // clipped point is 10 and 11.
  const tagZelPoint origin = ZelCalcPaddedOrigin({0, 0}, {10.4, 10.6}, &clipped, false, false);
  EXPECT_EQ(origin.x + origin.y, 0);
  EXPECT_EQ(clipped.x, 10);
  EXPECT_EQ(clipped.y, 11);
}
