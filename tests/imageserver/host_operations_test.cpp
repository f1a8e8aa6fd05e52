// What hosts ask of an opened photo without developing it.
#include <array>
#include <cmath>
#include <numeric>

#include "colour/curves/curve_records.h"
#include "colour/profiles/profile.h"
#include "core/arrays.h"
#include "imageserver/open/refresh.h"
#include "imageserver/retouching/process_rects.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/recipes.h"
#include "property/custom_preset.h"
#include "property/image_area_record.h"
#include "run/tables/white_balance_levels.h"
#include "tests/imageserver/read_photo.h"
#include "tests/support/preset_writer.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using namespace zel::test;

namespace {

std::vector<uint8_t> Bytes(CZelMemoryStream& stream) {
  const auto view = stream.view().span();
  return {view.begin(), view.end()};
}

// Green beside red in the first row, blue beside green in the second.
CZelImage::Ref FlatMosaic(tagZelSize size, uint16_t red, uint16_t green, uint16_t blue) {
  auto image = CZelImage::Create(size, kZelColorModel_Mosaic, kZelPixelOrder_Interleaved, true, 16);
  const auto plane = image->Samples<uint16_t>(0);
  // Colours depend on the row and column in the whole image, not in the valid rectangle, so a
  // valid rectangle that starts at an odd row or column can start on another colour. The histogram
  // test relies on that.
  for (int32_t y = 0; y < plane.height(); ++y)
    for (int32_t x = 0; x < plane.width(); ++x) plane[y][x] = y % 2 == x % 2 ? green : y % 2 == 0 ? red : blue;
  return image;
}

}  // namespace

TEST(EmbeddedImages, AreHandedOutByteForByteOrNotAtAll) {
  const PhotoFile file = Or3Photo();
  const auto photo = ReadPhoto(file);
  const char* const names[] = {"main", "reduced", "preview", "thumbnail"};
  for (uint32_t index = 0; index < 4; ++index) {
    const auto [offset, size] = file.places.at(names[index]);
    const auto output = MakeZel<CZelMemoryStream>();
    ASSERT_EQ(GetEmbeddedImage(*photo, index, *output), kZelError_None) << names[index];
    EXPECT_EQ(Bytes(*output), std::vector(file.bytes.begin() + static_cast<ptrdiff_t>(offset),
                                          file.bytes.begin() + static_cast<ptrdiff_t>(offset + size)))
        << names[index];
  }
  const auto output = MakeZel<CZelMemoryStream>();
  EXPECT_EQ(GetEmbeddedImage(*photo, 4, *output), kZelError_DataMissing);

  auto area = Value<ZelImageAreaRecord>(*photo->parse, kZelPropertyThumbnailImageArea);
  // Three ways to leave the file: a size as long as the file from an offset behind its start, a
  // sum that wraps (UINT64_MAX - 4 plus 8 is 3 in 64 bits), and 2^40 bytes from the start. A check
  // that simply compares offset + size with the length would let the second one through.
  for (const auto& [offset, size] :
       {std::pair<uint64_t, uint64_t>{area.offset, file.bytes.size()}, {UINT64_MAX - 4, 8}, {0, uint64_t{1} << 40}}) {
    area.offset = offset;
    area.size = size;
    Put(*photo->parse, kZelPropertyThumbnailImageArea, area);
    EXPECT_EQ(Guarded([&] { return GetEmbeddedImage(*photo, 3, *output); }), kZelError_ReadPastEnd);
  }
  // The refusals above shared this output, so an empty stream means that the range was checked
  // before a byte was written.
  EXPECT_TRUE(Bytes(*output).empty());
}

TEST(RawHistogram, TakesWholeCellsOfTheColourFilter) {
  const auto photo = ReadPhoto(Or3Photo());
  auto image = FlatMosaic({70, 50}, 1, 2, 3);
  CZelImage::Ref reduced;
  // The valid rectangle starts at even and odd rows and columns, and at its furthest, 1 + 64 and 1
  // + 48, still fits into 70 by 50. Whatever the start, the reduced image must begin with green,
  // or later counting would take the colours for one another.
  for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) {
    image->SetValidRect(x, y, 64, 48);
    ASSERT_EQ(CreateRawHistogramImage(*photo, *image, reduced), kZelError_None);
    EXPECT_EQ(reduced->height % 2, 0u);
    const auto plane = reduced->Samples<const uint16_t>(0);
    for (int32_t row = 0; row < plane.height(); ++row)
      for (const int32_t column : {0, 2}) {
        // In even rows green (2) comes first with red (1) beside it; in odd rows blue (3) comes
        // first. For row 1 and column 0 this looks for green at 1 and blue at 0. Averaging across
        // colours would break these exact values.
        EXPECT_EQ(plane[row][column + row % 2], 2);
        EXPECT_EQ(plane[row][column + 1 - row % 2], row % 2 == 0 ? 1 : 3);
      }
  }
  // For a thumbnail the 64 valid columns must come through nearly whole, at least 60 of them.
  image->imageSource = kZelImageSrc_Thumbnail;
  ASSERT_EQ(CreateRawHistogramImage(*photo, *image, reduced), kZelError_None);
  EXPECT_GE(reduced->width, 60u);
  image->SetValidRect(0, 0, 0, 0);
  EXPECT_EQ(CreateRawHistogramImage(*photo, *image, reduced), kZelError_OutOfMemory);
}

TEST(RawHistogram, WhiteLiesElevenStopsAboveTheStart) {
  const auto photo = ReadPhoto(Or3Photo());
  // With black levels of zero a sample counts in full, as there is nothing to take off before the
  // stops are worked out.
  Put(*photo->parse, kZelPropertyRawBlackLevels, std::array<int32_t, 4>{});
  const auto white = Value<uint32_t>(*photo, kZelPropertyExposureBase);
  std::array<double, 17> bins{};
  std::array<double, 0> none{};
  auto image = CZelImage::Create({64, 64}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 8);
  EXPECT_EQ(CalculateRawHistogram(*photo, *image, none), kZelError_NullPointer);
  EXPECT_EQ(CalculateRawHistogram(*photo, *image, bins), kZelError_NotSupported);
  // The samples of all three colours lie at the exposure base, so the whole count falls at one
  // place, bin 11 of the 17, and smoothing may carry it little further than bins 10 and 12.
  image =
      FlatMosaic({64, 64}, static_cast<uint16_t>(white), static_cast<uint16_t>(white), static_cast<uint16_t>(white));
  ASSERT_EQ(CalculateRawHistogram(*photo, *image, bins), kZelError_None);
  const double total = std::accumulate(bins.begin(), bins.end(), 0.0);
  EXPECT_GT(total, 0);
  EXPECT_GT(bins[10] + bins[11] + bins[12], total * 0.99);  // smoothing spreads one bin over its neighbours

  // Nothing limits the exposure that a file brings along.
  std::array<double, 17> highest{};
  // 20 has to come first, as its bins are the yardstick for the others. From there on more
  // exposure changes nothing, so the value must be limited before 2 is raised to it: 2^1e300 is
  // infinite in a double.
  for (const double exposure : {20.0, 50.0, 53.0, 1e300}) {
    Put(*photo->memory, kZelPropertyExposureCompensation, exposure);
    ASSERT_EQ(CalculateRawHistogram(*photo, *image, bins), kZelError_None);
    if (exposure == 20) highest = bins;
    EXPECT_EQ(bins, highest) << exposure;
  }
}

TEST(Clicks, TurnAColourIntoSettings) {
  const auto photo = ReadPhoto(Or3Photo());
  // Starts at neither 0 nor 1, so that a call which leaves it alone shows up.
  uint32_t flag = 9;
  EXPECT_EQ(CanClickWhiteBalance(*photo, &flag), kZelError_None);
  EXPECT_EQ(flag, 1u);
  EXPECT_EQ(CanClickWhiteBalance(*ReadPhoto(JpegPhoto()), &flag), kZelError_None);
  EXPECT_EQ(flag, 0u);

  // Gains are in 1/1024, with green at 512 and the others at 512 times green over their own value,
  // held between 205 and 819. For 20000, 25000, 30000 red gets 640 and blue 426.67, cut to 426.
  // For 25, 100, 255 they would be 2048 and 200, so both limits apply. A zero red or blue takes
  // the upper limit, and the dark 16-bit colour 2000, 2000, 9 stays neutral although its blue
  // would reach that limit.
  const struct {
    ZelClickedColor colour;
    uint32_t red, blue;  // gains
  } cases[] = {{{8, 100, 100, 100}, 512, 512}, {{8, 10, 10, 10}, 512, 512},     {{8, 0, 100, 0}, 819, 819},
               {{8, 25, 100, 255}, 819, 205},  {{16, 2000, 2000, 9}, 512, 512}, {{16, 20000, 25000, 30000}, 640, 426}};
  for (const auto& c : cases) {
    const auto recipe = MakeZel<CZelRecipe>();
    ASSERT_EQ(GetClickRGBGammaRecipe(*photo, c.colour, *recipe), kZelError_None);
    const auto curves = Value<std::array<ZelToneCurve, 3>>(*recipe, kZelPropertyChannelToneCurves);
    // The second point of a curve lies at gain times 255 / 1024, cut down: 640 gives 159, 819
    // gives 203, and green's 512 gives 127.
    EXPECT_EQ(curves[0].points[1].y, c.red * 255 >> 10);
    EXPECT_EQ(curves[1].points[1].y, 127u);
    EXPECT_EQ(curves[2].points[1].y, c.blue * 255 >> 10);
  }

  EXPECT_EQ(GetClickWhiteBalanceRecipe(*photo, {1, 1}, 0, nullptr, *MakeZel<CZelRecipe>()), kZelError_DataMissing);
}

TEST(PartialRecipe, TakesTheTopmostValueOrTheOneAsShot) {
  const auto photo = ReadPhoto(JpegPhoto());
  const double edited = 130;
  ASSERT_EQ(photo->SetPropertyData(kZelPropertySaturation, 0, sizeof edited, &edited), kZelError_None);
  const auto captured = Value<double>(*photo->atCapture, kZelPropertySaturation);
  const auto ids = MakeZel<CZelNumberArray>();
  const auto recipe = MakeZel<CZelRecipe>();
  ids->Append(kZelPropertySaturation);
  ASSERT_EQ(GetPartialRecipe(*photo, *ids, *recipe), kZelError_None);
  EXPECT_EQ(Value<double>(*recipe, kZelPropertySaturation), edited);
  EXPECT_FALSE(recipe->HasValue(kZelPropertyHueRotation));
  // The top bits of an id are flags. 0x80000000 asks for the value as shot, which replaces the
  // edited 130 in the same recipe; the id with 0x40000000 adds nothing to it.
  ids->Clear();
  ids->Append(kZelPropertySaturation | 0x80000000);
  ids->Append(kZelPropertyHueRotation | 0x40000000);
  ASSERT_EQ(GetPartialRecipe(*photo, *ids, *recipe), kZelError_None);
  EXPECT_EQ(Value<double>(*recipe, kZelPropertySaturation), captured);
  EXPECT_FALSE(recipe->HasValue(kZelPropertyHueRotation));
}

TEST(Geometry, KeepsTrimmingOnAStraightenedPicture) {
  JpegOptions options;
  options.shot.border[2] = options.shot.border[3] = 0;
  const auto photo = ReadPhoto(JpegPhoto(options));
  const double angle = 10;
  ASSERT_EQ(photo->SetPropertyData(kZelPropertyFineRotation, 0, sizeof angle, &angle), kZelError_None);
  const auto size = Value<tagZelSize>(*photo, kZelPropertyTrimmedSize);
  const auto width = static_cast<int32_t>(size.width), height = static_cast<int32_t>(size.height);

  uint32_t inside = 9;
  tagZelPoint point{width / 2, height / 2};
  EXPECT_EQ(CropRotateCheckPosition(*photo, point, &inside), kZelError_None);
  EXPECT_EQ(inside, 1u);
  EXPECT_EQ(CropRotateAdjustPosition(*photo, &point), kZelError_None);
  EXPECT_EQ(point.x, width / 2);
  point = {0, 0};  // in the empty corner
  EXPECT_EQ(CropRotateCheckPosition(*photo, point, &inside), kZelError_None);
  EXPECT_EQ(inside, 0u);
  EXPECT_EQ(CropRotateAdjustPosition(*photo, &point), kZelError_None);
  EXPECT_GT(point.x + point.y, 0);

  // Starts 10 columns before the right border and is 30 wide, so it sticks out by at least 20. The
  // first call keeps the size and shifts the frame; the second cuts it, which is why its width
  // must end up smaller.
  tagZelRect moved{width - 10, height / 2, 30, 10}, cut = moved;
  EXPECT_EQ(CropRotateAdjustXY(*photo, &moved), kZelError_None);
  EXPECT_EQ(CropRotateAdjustWH(*photo, &cut), kZelError_None);
  EXPECT_GE(moved.x, 0);
  EXPECT_LE(moved.x + moved.width, width);
  EXPECT_LT(cut.width, moved.width);
  for (const tagZelRect& pulled : {tagZelRect{0, 0, width, height},
                                   {width / 2, height / 2, width / 2, height / 4},
                                   {width / 3, -5, width / 3, height / 2},
                                   {width - 3, 0, 3, 3}}) {
    tagZelRect frame = pulled;
    EXPECT_EQ(CropRotateAdjustWH(*photo, &frame), kZelError_None);
    // Looks at the last column and row inside the frame, hence the - 1. The photo is a turned
    // rectangle and so convex: with all four corners inside, the whole frame is.
    for (const int32_t x : {frame.x, frame.x + frame.width - 1})
      for (const int32_t y : {frame.y, frame.y + frame.height - 1}) {
        EXPECT_EQ(CropRotateCheckPosition(*photo, {x, y}, &inside), kZelError_None);
        EXPECT_EQ(inside, 1u) << pulled.x << ", " << pulled.y << ": " << x << ", " << y;
      }
  }

  const tagZelFPoint captured{20, 30};
  tagZelFPoint developed{}, back{};
  ASSERT_EQ(ConvertAtCapturePointToRecipePoint(*photo, captured, &developed), kZelError_None);
  // The two must differ, or a conversion that does nothing would pass the way there and back.
  EXPECT_NE(developed.x, captured.x);
  ASSERT_EQ(ConvertRecipePointToAtCapturePoint(*photo, developed, &back), kZelError_None);
  EXPECT_NEAR(back.x, captured.x, 1);
  EXPECT_NEAR(back.y, captured.y, 1);
}

TEST(Geometry, AFrameFollowsTheHandUpToTheBorder) {
  using Sides = std::array<int32_t, 4>;  // left, top, right, bottom
  struct Case {
    double angle;
    uint32_t orientation;
    int32_t others;  // how far sides that nobody pulls go with each move of 20 pixels
  };
  for (const auto& c : {Case{0, 0, 0}, {0.01, 0, 1}, {5, 0, 3}, {-5, 90, 3}, {45, 0, 20}}) {
    JpegOptions options;
    options.shot.width = 900, options.shot.height = 600;
    options.shot.border[2] = options.shot.border[3] = 0;
    const auto photo = ReadPhoto(JpegPhoto(options));
    ASSERT_EQ(photo->SetPropertyData(kZelPropertyOrientation, 0, sizeof c.orientation, &c.orientation), kZelError_None);
    ASSERT_EQ(photo->SetPropertyData(kZelPropertyFineRotation, 0, sizeof c.angle, &c.angle), kZelError_None);
    const auto size = Value<tagZelSize>(*photo, kZelPropertyTrimmedSize);
    const auto width = static_cast<int32_t>(size.width), height = static_cast<int32_t>(size.height);
    const double halfWidth = c.orientation ? 300 : 450, halfHeight = c.orientation ? 450 : 300;
    const double cosine = std::cos(c.angle * M_PI / 180), sine = std::sin(c.angle * M_PI / 180);
    // Turns each corner back into the axes of the photo, around the centre, and subtracts the half
    // sides. At angle 0 and orientation 0, a corner 450 to the right of the centre gives 0, on the
    // border; a positive result lies outside, a negative one inside. With half sides of 300 and
    // 450 no corner comes out below -300, so the start of -1000 never remains.
    const auto beyond = [&](const Sides& frame) {  // how far its outermost corner lies beside the photo
      double most = -1000;
      for (const int32_t column : {frame[0], frame[2]})
        for (const int32_t row : {frame[1], frame[3]}) {
          const double x = column - width / 2.0, y = row - height / 2.0;
          most = std::max(
              {most, std::abs(x * cosine + y * sine) - halfWidth, std::abs(y * cosine - x * sine) - halfHeight});
        }
      return most;
    };
    const auto fitted = [&](const Sides& s, auto& adjust) {
      tagZelRect frame{s[0], s[1], s[2] - s[0], s[3] - s[1]};
      EXPECT_EQ(adjust(*photo, &frame), kZelError_None);
      return Sides{frame.x, frame.y, frame.x + frame.width, frame.y + frame.height};
    };
    const auto areaOf = [](const Sides& s) { return (s[2] - s[0]) * (s[3] - s[1]); };

    const Sides start{width * 2 / 5, height * 2 / 5, width * 3 / 5, height * 3 / 5};
    // Bit i stands for side i: 1 is left, 2 top, 4 right and 8 bottom, so 3 is the upper left
    // corner and 12 the lower right one.
    for (const uint32_t pulled : {1, 2, 4, 8, 3, 6, 12, 9}) {  // sides, and corners
      SCOPED_TRACE(testing::Message() << c.angle << " degrees, pulled: " << pulled);
      Sides frame = start;
      // Sixty moves of 20 pixels make 1200, enough to reach the border from the middle in any
      // direction. The loop ends at the first failure, so that one fault is not reported sixty
      // times.
      for (int move = 0; move < 60 && !testing::Test::HasFailure(); ++move) {
        Sides asked = frame;
        // Shift binds tighter than &, so this tests bit i. Outwards means less for left and top
        // and more for right and bottom.
        for (uint32_t i = 0; i < 4; ++i) asked[i] += pulled >> i & 1 ? (i < 2 ? -20 : 20) : 0;
        const Sides next = fitted(asked, CropRotateAdjustWH);
        EXPECT_LE(beyond(next), 0.02);
        // A frame that fits must come back unchanged, or it would creep each time the host asks.
        EXPECT_EQ(fitted(next, CropRotateAdjustWH), next);
        EXPECT_GE(areaOf(next), areaOf(frame));
        // A pulled side follows the hand by 20 at most and does not jump; the others may give way
        // by the few pixels that the case allows. On a picture that is not turned they must not
        // move at all.
        for (uint32_t i = 0; i < 4; ++i) EXPECT_LE(std::abs(next[i] - frame[i]), pulled >> i & 1 ? 20 : c.others) << i;
        frame = next;
      }
      // The frame must also end within 1.5 pixels of the border, or a function that stops early
      // would pass all the checks above.
      EXPECT_GT(beyond(frame), -1.5);
    }
    for (const auto& [x, y] : {std::pair{-20, 0}, {20, 0}, {0, -20}, {0, 20}}) {
      SCOPED_TRACE(testing::Message() << c.angle << " degrees, pushed by " << x << ", " << y);
      Sides frame = start;
      for (int move = 0; move < 60 && !testing::Test::HasFailure(); ++move) {
        frame = fitted({frame[0] + x, frame[1] + y, frame[2] + x, frame[3] + y}, CropRotateAdjustXY);
        EXPECT_LE(beyond(frame), 0.02);
        EXPECT_EQ(frame[2] - frame[0], start[2] - start[0]);
        EXPECT_EQ(frame[3] - frame[1], start[3] - start[1]);
        // Pushed sideways the top must stay, pushed up or down the left side. At 45 degrees, the
        // one case above 10, the frame may slide along the slanted border instead.
        EXPECT_TRUE(c.angle > 10 || frame[x ? 1 : 0] == start[x ? 1 : 0]) << "runs along the border";
      }
      EXPECT_GT(beyond(frame), -1.5);
    }
  }
}

TEST(ProcessRects, FollowRetouching) {
  const auto photo = ReadPhoto(JpegPhoto());
  const auto rects = MakeZel<CZelFRectArray>();
  EXPECT_EQ(GetProcessRectArrayForDisplayRect(*photo, {1, 2, 10, 10}, *rects), kZelError_None);
  EXPECT_EQ(rects->Count(), 0u);

  const auto area = Value<ZelImageAreaRecord>(*photo->parse, kZelPropertyImageArea);
  // The history is given the size of the valid area in the file's image, and the spot at 5, 7 lies
  // within the rectangle asked for.
  const auto stamps = MakeZel<CZelCopyStampHistoryData>(tagZelSize{area.validWidth, area.validHeight});
  CCopyStampPositionInfo spot = CCopyStampPositionInfo::Masked({5, 7}, 1, {}, {});
  stamps->AddDustReductionRecord({}, spot, 1);
  ASSERT_EQ(photo->memory->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()), kZelError_None);
  const uint32_t on = 1;
  ASSERT_EQ(photo->memory->SetPropertyValue(kZelPropertyCopyStampActive, {.state = 1, .valueMark = 0, .stateMark = 0},
                                            sizeof on, &on),
            kZelError_None);
  ASSERT_EQ(GetProcessRectArrayForDisplayRect(*photo, {1, 2, 10, 10}, *rects), kZelError_None);
  ASSERT_EQ(rects->Count(), 1u);  // wider by what a repair looks at, but not beyond the picture
  const tagZelSize size = Value<tagZelSize>(*photo, kZelPropertyTrimmedSize);
  // The rectangle asked for starts at 1 and is 10 wide. Widened to both sides it would leave the
  // picture, so it ends up starting at 0 with the full width.
  EXPECT_EQ(rects->Item(0)->x, 0);
  EXPECT_EQ(rects->Item(0)->width, size.width);
}

TEST(CopyCacheData, SparesTheOtherPhotoTheReading) {
  const auto source = ReadPhoto(Or3Photo());
  const double edited = 130;
  ASSERT_EQ(source->SetPropertyData(kZelPropertySaturation, 0, sizeof edited, &edited), kZelError_None);
  // A second server on the same stream that has not parsed anything yet, so what it knows after
  // the copy comes from the copy.
  const auto target = MakeZel<CZelImageServer>(source->stream.get());
  // The first argument gives and the second takes. A giver that was not parsed is no error, and
  // the call does not parse it either.
  EXPECT_EQ(CopyCacheDataTo(*target, *source), kZelError_None);  // it knows nothing
  EXPECT_FALSE(target->status.parsed);
  EXPECT_EQ(CopyCacheDataTo(*source, *target), kZelError_None);
  EXPECT_TRUE(target->status.parsed);
  EXPECT_EQ(Refresh(*target), kZelError_None);
  EXPECT_TRUE(target->status.developable);
  EXPECT_EQ(target->facts.fileKind, source->facts.fileKind);
  EXPECT_EQ(Value<tagZelSize>(*target, kZelPropertyTrimmedSize).width,
            Value<tagZelSize>(*source, kZelPropertyTrimmedSize).width);
  EXPECT_EQ(Value<double>(*source, kZelPropertySaturation), edited);  // edits stay where they are
  EXPECT_NE(Value<double>(*target, kZelPropertySaturation), edited);
  EXPECT_EQ(CopyCacheDataTo(*source, *source), kZelError_None);
  EXPECT_EQ(RefreshEachResourceData(*source), kZelError_None);
}

TEST(AdditionalPresets, AreThoseThatTheFileOffers) {
  const auto photo = ReadPhoto(Or3Photo());
  Put(*photo->parse, kZelPropertyOffersLookset135, uint32_t{1});
  Put(*photo->parse, kZelPropertyOffersFineLookset, uint32_t{1});
  Put(*photo->parse, kZelPropertyOffersWhiteBalance23, uint32_t{1});
  const auto names = MakeZel<CZelPathArray>();
  const auto ids = MakeZel<CZelNumberArray>();
  ASSERT_EQ(GetAdditionalLooksetArray(*photo, *names, *ids), kZelError_None);
  EXPECT_EQ(std::vector(ids->begin(), ids->end()), (std::vector<uint32_t>{135, 136}));
  EXPECT_EQ(names->Count(), 2u);
  ASSERT_EQ(GetAdditionalWhiteBalanceArray(*photo, *names, *ids), kZelError_None);
  // The arrays still held 135 and 136 from the call before; a call replaces their contents and
  // does not append.
  EXPECT_EQ(std::vector(ids->begin(), ids->end()), std::vector<uint32_t>{23});
}

TEST(FullRecipe, BringsTheLookThatTheUserMadeInTheCamera) {
  const auto photo = ReadPhoto(Or2Photo());
  Put(*photo->parse, kZelPropertyAsShotLooksetID, uint32_t{kLooksetUser2});
  Put(*photo->parse, kZelPropertyAsShotLooksetVariant, int16_t{0});
  Put(*photo->parse, kZelPropertyUserLooksetBaseID, uint32_t{kLooksetPortrait});
  Put(*photo->parse, kZelPropertyUserLooksetName, std::array<char, 8>{"Mine"});
  // The numbers differ so that swapped grids would show: the first grid belongs to sRGB and must
  // arrive in table 0.
  const std::array<uint32_t, 2> grids[] = {{1, 2}, {3, 4}};
  Put(*photo->parse, kZelPropertyUserLooksetGridSRGB, grids[0]);
  Put(*photo->parse, kZelPropertyUserLooksetGridOther, grids[1]);
  ASSERT_EQ(photo->SetPropertyData(kZelPropertyLooksetID, 0, 4, std::array{uint32_t{kLooksetUser2}}.data()),
            kZelError_None);
  for (const auto get : {GetFullRecipe, GetMemoryRecipe}) {
    SCOPED_TRACE(get == GetFullRecipe ? "full" : "unsaved edits");
    const auto recipe = MakeZel<CZelRecipe>();
    ASSERT_EQ(get(*photo, *recipe), kZelError_None);
    const auto* look = recipe->GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
    ASSERT_TRUE(look);
    CZelString name;
    ASSERT_EQ(look->GetName(&name), kZelError_None);
    EXPECT_EQ(name.view(), u"Mine");
    for (const size_t i : {0, 1}) {
      // Has to stop the test before the comparison, as memcmp on a missing or shorter table would
      // read outside it.
      ASSERT_TRUE(look->tables[i] && look->tables[i]->size() == sizeof grids[i]);
      EXPECT_EQ(std::memcmp(look->tables[i]->data(), grids[i].data(), sizeof grids[i]), 0);
    }
  }
  // Whoever copies the choice of the look alone gets its contrast too.
  auto block = Value<ZelPresetBlock>(*photo->atCapture, kZelPropertyPresetBlockUser);
  block.contrast = 3;
  Put(*photo->atCapture, kZelPropertyPresetBlockUser, block);
  const auto ids = MakeZel<CZelNumberArray>();
  ids->Append(kZelPropertyLooksetID);
  const auto choice = MakeZel<CZelRecipe>();
  ASSERT_EQ(GetPartialRecipe(*photo, *ids, *choice), kZelError_None);
  const auto other = ReadPhoto(Or2Photo());
  ASSERT_EQ(PasteRecipe(*other, other->retouching, *choice), kZelError_None);
  EXPECT_EQ(Value<double>(*other, kZelPropertyLooksetContrast), 3);
  // A paste onto later edits also sets the other looks back, though the photo has this look already.
  const double later = 1;
  ASSERT_EQ(other->SetPropertyData(kZelPropertyLooksetContrast, 0, sizeof later, &later), kZelError_None);
  ASSERT_EQ(PasteRecipe(*other, other->retouching, *choice), kZelError_None);
  for (const ZelPropertyID look : {kZelPropertyPresetBlockCustom, kZelPropertyPresetBlockStandard})
    EXPECT_EQ(Value<ZelPresetBlock>(*other, look).contrast, 3) << look;
}

// Only the tables are missing here. The paste then passes over the id of the look but still takes
// the contrast of 3, and the sharpness, which the recipe does not hold, stays at 7.
TEST(CustomLooksets, LeaveThePhotoItsOwnLookWhereTheyAreDamaged) {
  const auto photo = ReadPhoto(Or2Photo());
  const auto recipe = MakeZel<CZelRecipe>();
  Put(*recipe, kZelPropertyLooksetID, uint32_t{kLooksetCustom});
  Put(*recipe, kZelPropertyLooksetContrast, 3.0);
  recipe->SetObjectIfHeld(kZelPropertyCustomLookset, MakeZel<CZelCustomLKData>().get());  // without its tables
  const uint32_t own = kLooksetPortrait;
  const double sharpness = 7;
  ASSERT_EQ(photo->SetPropertyData(kZelPropertyLooksetID, 0, sizeof own, &own), kZelError_None);
  ASSERT_EQ(photo->SetPropertyData(kZelPropertySharpnessStrength, 0, sizeof sharpness, &sharpness), kZelError_None);
  ASSERT_EQ(PasteRecipe(*photo, photo->retouching, *recipe), kZelError_None);
  EXPECT_EQ(Value<uint32_t>(*photo, kZelPropertyLooksetID), own);
  EXPECT_EQ(Value<double>(*photo, kZelPropertyLooksetContrast), 3);
  EXPECT_EQ(Value<double>(*photo, kZelPropertySharpnessStrength), sharpness);
}

TEST(LooksetFiles, BringTheirDetailSettings) {
  const TemporaryFolder folder;
  const auto write = [&](const char* name, std::vector<int32_t> details, uint32_t base) {
    const auto bytesOf = [](const auto* values, size_t count) {
      const auto* bytes = reinterpret_cast<const uint8_t*>(values);
      return std::vector<uint8_t>(bytes, bytes + count * 4);
    };
    std::vector<PresetField> fields{{0x40001002, 2, TextBytes("Dunes")}, {0x40001009, 9, bytesOf(&base, 1)}};
    if (!details.empty()) fields.push_back({0x4000100A, 255, bytesOf(details.data(), details.size())});
    const auto file = WritePreset(".PF3", fields);
    folder.Write(name, std::string(file.begin(), file.end()));
    return CZelPath(Widen((folder.path() / name).string()));
  };
  // Runs once on a photo that has been read and once on a new server that has just its stream, as
  // the look can be set before the photo is read; both must give the same settings.
  for (const bool read : {true, false}) {
    const auto photo = read ? ReadPhoto(Or3Photo()) : MakeZel<CZelImageServer>(ReadPhoto(Or3Photo())->stream.get());
    ASSERT_EQ(SetLooksetFile(*photo, write("a.pf3", {1, 5, -2, 3, 0, 0, 7, -1}, 136)), kZelError_None);
    const auto block = Value<ZelPresetBlock>(*photo->memory, kZelPropertyPresetBlockCustom);
    EXPECT_EQ(block.contrast, 1);
    EXPECT_EQ(block.sharpnessStrength, 5);
    EXPECT_EQ(block.color2, -2);
    EXPECT_EQ(block.sharpnessFineness, 1);
    EXPECT_EQ(block.sharpnessThreshold, 1);
    EXPECT_EQ(Value<uint32_t>(*photo->memory, kZelPropertyCustomLooksetBaseID), 136u);
    EXPECT_EQ(Refresh(*photo), kZelError_None);
    const auto names = MakeZel<CZelPathArray>();
    const auto ids = MakeZel<CZelNumberArray>();
    ASSERT_EQ(GetAdditionalLooksetArray(*photo, *names, *ids), kZelError_None);
    ASSERT_NE(ids->Count(), 0u);
    // The look from the file comes last in the list, under the fixed id 255, and bears the name
    // written inside the file, not the file name.
    EXPECT_EQ(*ids->Item(ids->Count() - 1), 255u);
    EXPECT_EQ(*names->Item(names->Count() - 1), u"Dunes");
  }
  const auto photo = ReadPhoto(Or3Photo());
  const auto refusal = [&](const char* name) {
    return Guarded([&] { return SetLooksetFile(*photo, CZelPath(Widen((folder.path() / name).string()))); });
  };
  EXPECT_NE(refusal("missing.pf3"), kZelError_None);
  folder.Write("b.pf3", "no preset");
  EXPECT_EQ(refusal("b.pf3"), kZelError_ReadPastEnd);
  // A refused file must leave no half-made look behind in the host's layer.
  EXPECT_FALSE(photo->memory->HasValue(kZelPropertyCustomLookset));
  const auto profile = MakeZel<CZelProfile>(ZelRef<CZelData>(CZelData::Create(128)));
  ASSERT_EQ(SetLooksetUserProfile(*photo, profile.get()), kZelError_None);
  EXPECT_TRUE(photo->looksetProfile);
  // A null profile is no error; it takes the present one away.
  EXPECT_EQ(SetLooksetUserProfile(*photo, nullptr), kZelError_None);
  EXPECT_FALSE(photo->looksetProfile);
}
