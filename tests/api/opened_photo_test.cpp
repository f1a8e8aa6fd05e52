// Opening a JPEG file, developing it, and what becomes of its settings.
#include "tests/api/opened_photo.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

#include "property/recipe.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/support/photo_files.h"
#include "tests/support/raw_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Unequal sides make a picture with swapped sides fail the size checks of Compare, and both divide
// by 16, so the halves used below are whole numbers.
constexpr uint32_t kWidth = 640, kHeight = 480;

// The fixture shares one encoded photo between the tests. Each OpenedPhoto writes it to a folder
// of its own, so a test may save, rename or delete its file without touching what the others get.
struct OpenedPhotos : Started {
  // The file is encoded on the first call and kept until the program ends, so the reference stays
  // valid in every test.
  static const Bytes& Jpeg() {
    static const Bytes file = CompressJpeg(PhotoPixels(kWidth, kHeight), kWidth, kHeight, {.quality = 95});
    return file;
  }
  // The result is `height` pixels wide and `width` high, so Compare needs the sides swapped. Pixel
  // (x, y) goes to row x, column height - 1 - y: in a 640 x 480 picture the top left pixel lands
  // at row 0, column 479, the top right corner.
  static Bytes Turned(const Bytes& pixels, uint32_t width, uint32_t height) {  // clockwise by 90 degrees
    Bytes turned(pixels.size());
    for (uint32_t y = 0; y < height; ++y)
      for (uint32_t x = 0; x < width; ++x)
        std::copy_n(&pixels[(size_t{y} * width + x) * 3], 3, &turned[(size_t{x} * height + height - 1 - y) * 3]);
    return turned;
  }
};

// The flag starts at 2, which is neither answer, so a call that succeeds without writing it fails
// the comparison with 0 or 1.
uint32_t IsModified(ZelHandle server) {
  uint32_t flag = 2;
  EXPECT_EQ(ZelIsRecipeModified(server, &flag), kZelError_None);
  return flag;
}

}  // namespace

TEST_F(OpenedPhotos, DevelopNeutrallyAsAnyDecoderShowsThem) {
  // `exact` tells how strictly the samples are compared. With 2 x 2 sampling the colours are
  // stored at half the resolution, and decoders may enlarge them differently, so 5% of the samples
  // may be off by more than 3.
  const struct {
    const char* name;
    CompressOptions options;
    bool exact;
  } cases[] = {{"all colours", {.quality = 95}, true},
               {"progressive", {.quality = 95, .scans = Scans::Progressive}, true},
               {"half the colours", {.h = 2, .v = 2, .quality = 95}, false}};
  for (const auto& [name, options, exact] : cases) {
    SCOPED_TRACE(name);
    const Bytes file = CompressJpeg(PhotoPixels(kWidth, kHeight), kWidth, kHeight, options);
    uint32_t width = 0, height = 0;
    // The reference comes from another decoder run on the same file, not from PhotoPixels, so the
    // losses of the compression are in both pictures and do not count.
    const Bytes expected = DecodeWithLibrary(file, &width, &height);
    const OpenedPhoto photo(file);
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    const Distance distance = Compare(*image, expected, width, height);
    EXPECT_LT(distance.mean, 0.5);
    // A limit of 1.0 lets not a single sample differ by more than 3: the share is the count of
    // near samples divided by 640 * 480 * 3 = 921600.
    EXPECT_GE(distance.within3, exact ? 1.0 : 0.95);

    // The same server is turned after it has developed once, so the second picture has to follow
    // the changed setting. The reference is turned with it and its sides are passed the other way
    // round.
    EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
    const auto turned = photo.Develop();
    ASSERT_TRUE(turned);
    EXPECT_LT(Compare(*turned, Turned(expected, width, height), height, width).mean, 0.5);
  }
}

// The tags in the Exif block contradict the JPEG data around them. The picture has to come from
// the JPEG data alone, so each case is compared with the decoded file that has no such block.
TEST_F(OpenedPhotos, JpegFilesMayTellTheTagsOfWhatTheyWereMadeFrom) {
  const struct {
    const char* name;
    uint32_t bits, photometric, sampleFormat;
  } cases[] = {{"16 bits", 16, 2, 1}, {"grey", 8, 1, 1}, {"RAW data", 12, 34892, 1}, {"floating point", 32, 1, 3}};
  for (const Scans scans : {Scans::One, Scans::Progressive}) {
    const Bytes plain = CompressJpeg(PhotoPixels(64, 48), 64, 48, {.quality = 95, .scans = scans});
    uint32_t width = 0, height = 0;
    const Bytes expected = DecodeWithLibrary(plain, &width, &height);
    for (const auto& [name, bits, photometric, sampleFormat] : cases) {
      SCOPED_TRACE(name);
      ByteWriter payload;
      // An Exif segment holds the text, two zero bytes and then a complete TIFF structure. Tags
      // 258, 262 and 339 are its bits per sample, photometric interpretation and sample format.
      payload.PutText("Exif").Put<uint16_t>(0).PutBytes(
          WriteTiff({Ifd().Short(258, {bits, bits, bits}).Short(262, {photometric}).Short(339, {sampleFormat})}).bytes);
      const Bytes segment = JpegSegment(0xE1, payload.bytes());
      Bytes file = plain;
      // The first two bytes are the marker that starts a JPEG file, and segments may follow only
      // after it.
      file.insert(file.begin() + 2, segment.begin(), segment.end());
      // The temporary photo releases its server at the end of this statement, so the picture has
      // to live on by its own reference.
      const auto image = OpenedPhoto(file).Develop();
      ASSERT_TRUE(image);
      EXPECT_LT(Compare(*image, expected, width, height).mean, 0.5);
    }
  }
}

TEST_F(OpenedPhotos, TiffFilesComeBackSampleForSample) {
  for (const uint32_t bits : {8u, 16u}) {
    TiffPictureOptions options;
    options.width = 64;
    options.height = 48;
    options.bits = bits;
    const PhotoFile file = TiffPicture(options);
    // The braces make a std::string of the bytes, which selects the constructor that also takes a
    // name; the other one would call the file photo.jpg.
    const OpenedPhoto photo({file.bytes.begin(), file.bytes.end()}, "photo.tif");
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    // The loop below reads the rows as uint16_t, which holds only for 16-bit samples. Files of 8
    // bits have to arrive in that depth too.
    ASSERT_EQ(image->bitsPerSample, 16u);
    for (uint32_t y = 0; y < 48; ++y)
      for (uint32_t x = 0; x < 64; ++x) {
        const auto* row =
            reinterpret_cast<const uint16_t*>(image->GetChannelPointerByCode(7) + size_t{y} * image->rowBytes);
        // The expected green depends on the row alone: y = 24 gives 24 * 255 / 48 = 127. Taking
        // the upper byte makes one expectation serve both file depths.
        ASSERT_EQ(row[x] >> 8, y * 255 / 48) << x << ' ' << y;
      }
  }
}

// Opening such a file succeeds, and the refusal comes with the develop. The code is taken through
// `error`, because without it Develop would report a failure and throw.
TEST_F(OpenedPhotos, GreyFilesAreNotDeveloped) {
  const OpenedPhoto photo(CompressJpeg(PhotoPixels(64, 48), 64, 48, {.grey = true}));
  ZelError error = kZelError_None;
  EXPECT_FALSE(photo.Develop({64, 48}, nullptr, &error));
  EXPECT_EQ(error, kZelError_NotAnImage);
}

TEST_F(OpenedPhotos, HalfSizeShowsTheSamePicture) {
  uint32_t width = 0, height = 0;
  const Bytes full = DecodeWithLibrary(Jpeg(), &width, &height);
  // Half the width and half the height leave a quarter of the bytes, still with three per pixel.
  Bytes half(full.size() / 4);
  for (uint32_t y = 0; y < height / 2; ++y)
    for (uint32_t x = 0; x < width / 2; ++x)
      for (uint32_t c = 0; c < 3; ++c) {
        // Reads one channel of one of the four pixels that fall together in the half picture.
        // Adding 2 before the division by 4 rounds to the nearest value: 10, 11, 11 and 11 give 45
        // / 4 = 11, where plain division gives 43 / 4 = 10.
        const auto at = [&](uint32_t dx, uint32_t dy) { return full[((2 * y + dy) * width + 2 * x + dx) * 3 + c]; };
        half[(size_t{y} * (width / 2) + x) * 3 + c] =
            static_cast<uint8_t>((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1) + 2) / 4);
      }
  // Both files are held against the reference from Jpeg(), since they have the same pixels and
  // quality, and the order of the scans does not change what is decoded.
  for (const Scans scans : {Scans::One, Scans::Progressive}) {
    const Bytes file = CompressJpeg(PhotoPixels(kWidth, kHeight), kWidth, kHeight, {.quality = 95, .scans = scans});
    const auto image = OpenedPhoto(file).Develop({kWidth / 2, kHeight / 2});
    ASSERT_TRUE(image);
    // The limit is wider than the 0.5 for full size, as the picture may be reduced in another way
    // than by the 2 x 2 average above.
    EXPECT_LT(Compare(*image, half, width / 2, height / 2).mean, 2);
  }
}

TEST_F(OpenedPhotos, EveryStageHasTheSizeThatWasAskedFor) {
  const OpenedPhoto photo(Jpeg());
  const tagZelSize half{kWidth / 2, kHeight / 2};
  const auto whole = photo.Develop(half);
  (void)photo.Develop();  // a preview does not depend on what was developed before it
  ASSERT_TRUE(whole);
  // The full develop in between may leave larger data in the cache. Were the preview taken from
  // that, it would differ from the first one sample by sample.
  ExpectSamePicture(photo.Develop(half)->Samples<uint16_t>(0), whole->Samples<uint16_t>(0));
  // The size asked for has the proportions of the photo here; the next test asks for others.
  for (const auto sequence : {kZelProcessSequenceType_PartAdjustment, kZelProcessSequenceType_CopyStamp,
                              kZelProcessSequenceType_ExpComposite, kZelProcessSequenceType_RGBHistogram,
                              kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastHalfPreview}) {
    const auto stage = photo.Develop(half, nullptr, nullptr, sequence, kZelProcessLV_1st);
    ASSERT_TRUE(stage);
    EXPECT_EQ(stage->ValidWidth(), half.width) << sequence;
    EXPECT_EQ(stage->ValidHeight(), half.height) << sequence;
  }
}

// A host may copy each into the same buffer, whatever the shape of the photo.
TEST_F(OpenedPhotos, HalfPreviewsHaveTheSizeThatWasAskedForAndAreFinishedInAnyOther) {
  const OpenedPhoto photo(Jpeg());
  const tagZelSize half{kWidth / 2, kHeight / 2};
  // This direct develop is the reference for every preview below, whatever shape its first level
  // had.
  const auto whole = photo.Develop(half);
  ASSERT_TRUE(whole);
  // The photo is 4:3. The sizes are a square, one that is wider than the photo and an upright one,
  // so none of them fits without distortion or a border.
  for (const tagZelSize& size : {tagZelSize{200, 200}, {320, 214}, {240, 320}}) {
    SCOPED_TRACE(testing::Message() << size.width << " x " << size.height);
    constexpr auto kPreview = kZelProcessSequenceType_FastHalfPreview;
    const auto first = photo.Develop(size, nullptr, nullptr, kPreview, kZelProcessLV_1st);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->ValidWidth(), size.width);
    EXPECT_EQ(first->ValidHeight(), size.height);
    // The second level has to undo the odd shape: from 200 x 200 it goes back to 320 x 240. Since
    // the result is compared place by place, a first level that had lost an edge would show here
    // as a shifted picture.
    const auto shown = photo.SecondLevel(*first, kPreview, half);
    double sum = 0;
    for (uint32_t c = 0; c < 3; ++c)
      for (uint32_t y = 0; y < half.height; ++y)
        for (uint32_t x = 0; x < half.width; ++x)
          sum += std::abs(shown->Samples<uint16_t>(c)[y][x] - whole->Samples<uint16_t>(c)[y][x]);
    // Dividing by 257 brings 16-bit differences to the 8-bit scale, as 65535 / 257 = 255. The rest
    // makes it a mean per sample, so the limit is 5 steps of 255.
    EXPECT_LT(sum / 257 / 3 / half.width / half.height, 5);
  }
}

// A host may ask for the size at which it shows an upright photo, and then for a part of it.
TEST_F(OpenedPhotos, PreviewsOfAnUprightPhotoShowEachPlaceWhereItIs) {
  const OpenedPhoto photo(Jpeg());
  ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
  // This is the size of the turned photo, 240 x 320, whereas the first level answers with 320 x
  // 240.
  const tagZelSize half{kHeight / 2, kWidth / 2};
  for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastHalfPreview,
                              kZelProcessSequenceType_FastHalfPreviewForPrint}) {
    const auto first = photo.Develop(half, nullptr, nullptr, sequence, kZelProcessLV_1st);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->ValidWidth(), kWidth / 2);  // not turned yet
    // The parts count in the turned photo, whose frame is 480 x 640. The second one begins at
    // column 120 and row 320, and is developed at half its size, 120 x 80. A part taken in
    // unturned coordinates would show another place.
    for (const tagZelRect& part : {tagZelRect{0, 0, kHeight, kWidth}, tagZelRect{120, 320, 240, 160}}) {
      const tagZelSize size{static_cast<uint32_t>(part.width) / 2, static_cast<uint32_t>(part.height) / 2};
      Handle preview, developed;
      // One first level serves both parts, so the second level has to turn it and cut the part out
      // by itself. The direct develop of the same part tells what belongs there.
      ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), sequence, kZelProcessLV_2nd, part, size,
                                           nullptr, &preview),
                kZelError_None);
      ASSERT_EQ(ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, part, size, &developed),
                kZelError_None);
      const auto &shown = *As<CZelImage>(ObjectOf(preview)), &expected = *As<CZelImage>(ObjectOf(developed));
      double sum = 0;
      for (uint32_t c = 0; c < 3; ++c)
        for (int32_t y = 0; y < static_cast<int32_t>(size.height); ++y)
          for (uint32_t x = 0; x < size.width; ++x)
            sum += std::abs(shown.Samples<uint16_t>(c)[y][x] - expected.Samples<uint16_t>(c)[y][x]);
      // The mean is on the 8-bit scale, as in the test above. The message names the part by its
      // left edge, 0 or 120.
      EXPECT_LT(sum / 257 / 3 / size.width / size.height, 3) << sequence << " from " << part.x;
    }
  }
}

// They are as recorded, also when they are reduced once they are finished, and whichever way round they are asked for.
TEST_F(OpenedPhotos, FirstLevelsForRetouchingOfAnUprightPhotoKeepTheirShape) {
  const OpenedPhoto photo(Jpeg());
  ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // The same info goes to both levels below, so both work under the same reduction mode.
  ASSERT_EQ(ZelSetImageReductionMode(info, 1), kZelError_None);
  for (const auto sequence : {kZelProcessSequenceType_CopyStamp, kZelProcessSequenceType_PartAdjustment})
    for (const uint32_t divisor : {1u, 2u})
      for (const bool asRecorded : {false, true}) {
        SCOPED_TRACE(testing::Message() << sequence << " at 1/" << divisor << (asRecorded ? ", as recorded" : ""));
        // At 1/2 the shown size is 240 x 320 and the recorded one 320 x 240. Either may be asked
        // for, and the first level has to come back in the recorded one.
        const tagZelSize size{kHeight / divisor, kWidth / divisor}, recorded{size.height, size.width};
        const auto first = photo.Develop(asRecorded ? recorded : size, info, nullptr, sequence, kZelProcessLV_1st);
        const auto whole = photo.Develop(size);
        ASSERT_TRUE(first && whole);
        EXPECT_EQ(first->ValidWidth(), recorded.width);
        EXPECT_EQ(first->ValidHeight(), recorded.height);
        // The second level is asked for the shown size even where the first was asked for as
        // recorded, because this is where the photo is turned.
        const auto shown = photo.SecondLevel(*first, sequence, size, info);
        ASSERT_EQ(shown->ValidWidth(), size.width);
        // Sample by sample equality is asked for at full size only. `whole` is developed without
        // the info, so a reduced picture may have been made smaller at another step and differ
        // slightly.
        for (int c = 0; c < 3 && divisor == 1; ++c)
          ExpectSamePicture(shown->Samples<uint16_t>(c), whole->Samples<uint16_t>(c));
      }
  // The frame of a straightened photo has other proportions.
  ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, 3.0), kZelError_None);
  // The orientation is still 90, so this is the recorded shape at half size. The answer has to
  // have exactly these sides although the straightened frame does not match them.
  const auto straightened =
      photo.Develop({kWidth / 2, kHeight / 2}, info, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
  ASSERT_TRUE(straightened);
  EXPECT_EQ(straightened->ValidWidth(), kWidth / 2);
  EXPECT_EQ(straightened->ValidHeight(), kHeight / 2);
}

TEST_F(OpenedPhotos, FilesThatAreNoPicturesAnswerSo) {
  const std::string jpeg(Jpeg().begin(), Jpeg().end());
  // The three are text, an empty file and a JPEG that ends after its first marker. All of them can
  // be opened: Open expects success, and the code arrives with the develop.
  for (const std::string& bytes : {std::string("This is a letter, not a picture."), std::string(), jpeg.substr(0, 2)}) {
    const OpenedPhoto photo(bytes);
    ZelHandle image = nullptr;
    // The handle is checked afterwards because a failed call must leave the host nothing to
    // release.
    EXPECT_EQ(ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, 8, 8}, {8, 8}, &image),
              kZelError_NotAnImage);
    EXPECT_EQ(image, nullptr);
    ZelError whole = kZelError_None;
    EXPECT_FALSE(photo.Develop({}, nullptr, &whole));
    EXPECT_EQ(whole, kZelError_NotAnImage);
  }
  // Cut in the middle of its data: a picture or a code, and never a success without a picture.
  ZelError error = kZelError_None;
  // Half a file may be developed as far as it goes or be refused. Both are accepted as long as
  // code and picture agree.
  const auto cut = OpenedPhoto(jpeg.substr(0, jpeg.size() / 2)).Develop({}, nullptr, &error);
  EXPECT_EQ(error == kZelError_None, static_cast<bool>(cut));

  // Nothing has been developed yet when the file goes, so there is no decoded picture to fall back
  // on. ASecondDevelopDoesNotDecodeAgain shows the other case.
  OpenedPhoto deleted(Jpeg());
  std::filesystem::remove(deleted.folder.path() / "photo.jpg");
  EXPECT_FALSE(deleted.Develop({}, nullptr, &error));
  EXPECT_EQ(error, kZelError_NotAnImage);
}

TEST_F(OpenedPhotos, ARectangleLeftOpenMeansTheWholePicture) {
  const OpenedPhoto photo(Jpeg());
  ZelHandle image = nullptr;
  // An empty rectangle is refused by this call even with a size given. Develop passes the same
  // empty rectangle to ZelProcessImageEx, and there it stands for the whole picture.
  EXPECT_EQ(ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, {}, {8, 8}, &image),
            kZelError_NullPointer);
  const auto whole = photo.Develop();
  ASSERT_TRUE(whole);
  EXPECT_EQ(whole->ValidWidth(), kWidth);
  EXPECT_EQ(whole->ValidHeight(), kHeight);

  ASSERT_EQ(
      ZelProcessImage(photo.server, kZelImageSrc_FullView, kZelProcessLV_All, {100, 60, 200, 100}, {200, 100}, &image),
      kZelError_None);
  const Handle part(image);
  uint32_t width = 0, height = 0;
  const Bytes full = DecodeWithLibrary(Jpeg(), &width, &height);
  Bytes expected;
  // The rectangle is x, y, width, height, so it covers rows 60 to 159 and columns 100 to 299. The
  // second pointer is the end of the range, one pixel past column 299.
  for (uint32_t y = 60; y < 160; ++y)
    expected.insert(expected.end(), &full[(size_t{y} * width + 100) * 3], &full[(size_t{y} * width + 300) * 3]);
  EXPECT_LT(Compare(*As<CZelImage>(ObjectOf(part)), expected, 200, 100).mean, 0.5);
}

TEST_F(OpenedPhotos, ASecondDevelopDoesNotDecodeAgain) {
  const OpenedPhoto photo(Jpeg());
  const auto before = photo.Develop();
  // With the file gone, the next develop can succeed only from what the server has kept.
  std::filesystem::remove(photo.folder.path() / "photo.jpg");
  // The turn makes the next request a different one, so handing out the earlier picture again
  // would not pass the comparison below.
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 180), kZelError_None);
  const auto after = photo.Develop();
  ASSERT_TRUE(after);
  // A half turn takes the top left sample to the bottom right, and it has to arrive there
  // unchanged.
  EXPECT_EQ(before->Samples<uint16_t>(0)[0][0], after->Samples<uint16_t>(0)[kHeight - 1][kWidth - 1]);

  // Once the cache is given up the file is needed again, so the develop has to fail. This also
  // proves that the success above came from the cache.
  EXPECT_EQ(ZelReleaseCache(photo.server, 0), kZelError_None);
  ZelError error = kZelError_None;
  EXPECT_FALSE(photo.Develop({}, nullptr, &error));
  EXPECT_NE(error, kZelError_None);
}

// Only HEIF files keep a rating; who goes through a folder and rates looks at each photo again.
TEST_F(OpenedPhotos, ASavedRatingDoesNotDecodeAgain) {
  const OpenedPhoto photo(laws::ScenePhotos()[2].write(), "photo.hif");
  ASSERT_TRUE(photo.Develop());
  // The file is rewritten by the commit that follows, but the picture in it stays the same, so the
  // decoded data has to outlast the save.
  ASSERT_EQ(Set(photo.server, kZelPropertyRating, 4), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  // A develop that went back to the file would now fail, and Develop would throw.
  std::filesystem::remove(photo.folder.path() / "photo.hif");
  EXPECT_TRUE(photo.Develop());
}

// The first level counts on the sensor: a host that passes it the rectangle of the turned photo lacks a part then.
TEST_F(OpenedPhotos, PreviewsDoNotMakeUpWhatTheirFirstLevelLacks) {
  const OpenedPhoto photo(Jpeg());
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
  // The whole turned photo: 480 wide and 640 high.
  constexpr tagZelRect kTurned{0, 0, kHeight, kWidth};
  constexpr auto kPreview = kZelProcessSequenceType_FastPreview;
  // With the empty rectangle the first level covers the whole photo. With kTurned it counts on the
  // unturned frame of 640 x 480, so its 480 columns leave out columns 480 to 639.
  for (const tagZelRect& rect : {tagZelRect{}, kTurned}) {
    Handle first, second;
    ASSERT_EQ(
        ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kPreview, kZelProcessLV_1st, rect, {}, nullptr, &first),
        kZelError_None);
    // The second level is asked for the whole turned photo both times. Where the first level lacks
    // a part it has to answer with a code instead of filling the gap.
    EXPECT_EQ(
        ZelProcessImageWithImageEx(photo.server, first, kPreview, kZelProcessLV_2nd, kTurned, {}, nullptr, &second),
        rect.width == 0 ? kZelError_None : kZelError_NullPointer);
  }
}

// The first level shows the picture as it lies in the file, quickly; the second one finishes it.
TEST_F(OpenedPhotos, PreviewsArriveInTwoLevels) {
  const OpenedPhoto photo(Jpeg());
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
  const auto first = photo.Develop({kWidth / 2, kHeight / 2}, nullptr, nullptr, kZelProcessSequenceType_FastPreview,
                                   kZelProcessLV_1st);
  ASSERT_TRUE(first);
  EXPECT_EQ(first->ValidWidth(), kWidth / 2);
  // The first level comes back unturned, yet the setting itself has to stay at 90 for the second
  // level and for the host.
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), 90);

  const tagZelSize size{kHeight / 2, kWidth / 2};
  ZelHandle image = nullptr;
  ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), kZelProcessSequenceType_FastPreview,
                                       kZelProcessLV_2nd, {}, size, nullptr, &image),
            kZelError_None);
  const Handle second(image);
  const auto whole = photo.Develop(size);
  ASSERT_TRUE(whole);
  // Collects the upper byte of each 16-bit sample, the second one in memory, in the order R, G, B.
  // Compare expects this layout, and it reads the same byte from the preview.
  Bytes expected;
  for (uint32_t y = 0; y < size.height; ++y)
    for (uint32_t x = 0; x < size.width; ++x)
      for (uint32_t c = 6; c < 9; ++c)
        expected.push_back(whole->GetChannelPointerByCode(c)[y * whole->rowBytes + x * whole->GetBytesPerPixel() + 1]);
  EXPECT_LT(Compare(*As<CZelImage>(ObjectOf(second)), expected, size.width, size.height).mean, 3);
}

TEST_F(OpenedPhotos, AStopEndsTheRequestAndNothingElse) {
  // `fell` records progress that goes backwards or beyond 100. The callback ends the request at
  // the first report of `stopAt` or more.
  struct Seen {
    uint32_t last = 0, calls = 0, stopAt = 50;
    bool fell = false;
  } seen;
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // The library takes a plain function pointer, so the lambda captures nothing and finds its state
  // through the context pointer.
  const ZelProgressCallback callback = [](uint32_t percent, void* context, uint32_t* stop) -> uint32_t {
    Seen& s = *static_cast<Seen*>(context);
    s.fell |= percent < s.last || percent > 100;
    s.last = percent;
    ++s.calls;
    if (percent >= s.stopAt) *stop = 1;
    return 0;
  };
  ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &seen), kZelError_None);
  const OpenedPhoto photo(Jpeg());
  ZelError error = kZelError_None;
  EXPECT_FALSE(photo.Develop({}, info, &error));
  EXPECT_EQ(error, kZelError_Stopped);
  EXPECT_FALSE(seen.fell);

  // The assignment also sets `last` back to 0; otherwise the low numbers of a new run would count
  // as falling. No report reaches 101, so this run goes to its end, with the same photo and info
  // that were stopped before.
  seen = {.stopAt = 101};
  EXPECT_TRUE(photo.Develop({}, info));
  EXPECT_EQ(seen.last, 100u);
  EXPECT_FALSE(seen.fell);
}

// A host with one thread lets its window work in the callback, and the user closes the photo.
TEST_F(OpenedPhotos, APhotoCanBeClosedWhileItsProgressIsTold) {
  struct Window {
    std::vector<ZelHandle> open;
    uint32_t stop;
  };
  const ZelProgressCallback callback = [](uint32_t, void* context, uint32_t* stop) -> uint32_t {
    Window& window = *static_cast<Window*>(context);
    for (const ZelHandle handle : window.open) EXPECT_EQ(ZelRelease(handle), 1u);  // the call has the last one
    // Both lines around this one depend on the handles still being there: the first report
    // releases them, sets the stop and empties the list, and later reports must not release them
    // again.
    if (!window.open.empty()) *stop = window.stop;
    window.open.clear();
    return 0;
  };
  // Closing has to work out both when the request runs on to its end and when it is stopped.
  for (const uint32_t stop : {0u, 1u}) {
    OpenedPhoto photo(Jpeg());
    Window window{{}, stop};
    // A plain handle, because the callback releases it; an owner here would release it a second
    // time.
    ZelHandle info = nullptr;
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &window), kZelError_None);
    // The exchange takes the server away from `photo`, so that its destructor does not release
    // what the callback has already released.
    window.open = {std::exchange(photo.server, nullptr), info};
    Handle image;
    // The handle is read from the list before the call begins, so the callback may empty the list
    // while the call runs.
    EXPECT_EQ(ZelProcessImageEx(window.open[0], kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                kZelProcessLV_All, {}, {}, info, &image),
              stop ? kZelError_Stopped : kZelError_None);
    // An empty list proves that the callback ran and closed the photo in the middle of the
    // request.
    EXPECT_TRUE(window.open.empty());
  }
}

// It may have locked the photo, and the callback may ask it something.
TEST_F(OpenedPhotos, ProgressIsToldOnTheThreadThatAsked) {
  const auto raw = Or2Photo(ShotOf(320, 240)).bytes;
  const OpenedPhoto photo({raw.begin(), raw.end()}, "photo.or2");
  struct Seen {
    const std::thread::id asked = std::this_thread::get_id();
    // Atomic, since a report from another thread, the very case this test looks for, would write
    // it while others run.
    std::atomic<bool> elsewhere{false};
  } seen;
  const ZelProgressCallback callback = [](uint32_t, void* context, uint32_t*) -> uint32_t {
    if (Seen& s = *static_cast<Seen*>(context); s.asked != std::this_thread::get_id()) s.elsewhere = true;
    return 0;
  };
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // With several threads at work, a report could come from any of them, but it has to come from
  // the one that called.
  ASSERT_EQ(ZelSetDevelopThreadCount(info, 4), kZelError_None);
  ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &seen), kZelError_None);
  // Which thread finishes first can change from run to run, so one develop would prove little.
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(photo.Develop({}, info));
  EXPECT_FALSE(seen.elsewhere);
}

// The call that develops reads the file itself, so a save must not wait for it.
TEST_F(OpenedPhotos, CanBeSavedWhileTheirProgressIsTold) {
  const OpenedPhoto photo(Jpeg());
  // Gives the commit in the callback a changed setting to write.
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 130.0), kZelError_None);
  struct Save {
    ZelHandle server;
    int saved = 0;
  } save{photo.server};
  const ZelProgressCallback callback = [](uint32_t, void* context, uint32_t*) -> uint32_t {
    auto& [server, saved] = *static_cast<Save*>(context);
    // `saved` counts the reports, and the commit happens at the first one alone.
    if (saved++ == 0) {
      // This runs inside the develop. A commit that waited for the develop to end would wait for
      // its own caller, and the test would hang.
      EXPECT_EQ(ZelCommitRecipe(server), kZelError_None);
    }
    return 0;
  };
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &save), kZelError_None);
  EXPECT_TRUE(photo.Develop({}, info));
  // Without a single report nothing would have been saved and the test would have shown nothing.
  EXPECT_GT(save.saved, 0);
}

// The card is pulled out, and the host takes the photo up anew.
TEST_F(OpenedPhotos, MayBeGoneAndTakenUpAnewWhileTheirProgressIsTold) {
  const OpenedPhoto photo(Jpeg());
  const auto path = photo.folder.path() / "photo.jpg", away = photo.folder.path() / "away";
  // It needs captures, which a callback cannot have, so it is a std::function that the context
  // points to. Moving the file and switching the property off and on stand for the card and the
  // host; the answers of Set do not matter here.
  std::function<void()> goAway = [&] {
    std::filesystem::rename(path, away);
    for (const uint32_t on : {0u, 1u}) (void)Set(photo.server, kZelPropertyDevelopSupported, on);
  };
  const ZelProgressCallback callback = [](uint32_t, void* context, uint32_t*) -> uint32_t {
    // The function is emptied before it runs, so later reports find nothing to call and the file
    // is moved once.
    if (const auto once = std::exchange(*static_cast<std::function<void()>*>(context), nullptr)) once();
    return 0;
  };
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &goAway), kZelError_None);
  // The request was under way when the file went, and it still has to deliver its picture.
  EXPECT_TRUE(photo.Develop({}, info));
  // Empty means that the callback did run.
  EXPECT_FALSE(goAway);
  // Back under its old name, the file has to be usable by the same server.
  std::filesystem::rename(away, path);
  EXPECT_TRUE(photo.Develop());
}

// An editor saves the photo while a list of photos shows it.
TEST_F(OpenedPhotos, AFileIsSavedAndOpenedAtTheSameTime) {
  const OpenedPhoto photo(Jpeg());
  // The saturation is saved before the threads start and is not changed after that, so every
  // opening has to find 130, whichever save it meets.
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 130.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  const std::string path = (photo.folder.path() / "photo.jpg").string();
  std::atomic<bool> stop{false};
  const auto show = [&] {
    while (!stop) {
      Handle stream, shown, picture;
      EXPECT_EQ(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
                kZelError_None);
      EXPECT_EQ(ZelCreateImageServer(stream, &shown), kZelError_None);
      // Settings read from a half-written file would show as another value here.
      EXPECT_EQ(Get<double>(shown, kZelPropertySaturation), 130.0);
      EXPECT_EQ(ZelProcessImageEx(shown, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {},
                                  {}, nullptr, &picture),
                kZelError_None);
    }
  };
  // Two readers, so that openings overlap with each other as well as with the saves.
  std::thread threads[] = {std::thread(show), std::thread(show)};
  for (uint32_t save = 0; save < 12; ++save) {
    // The orientation goes through 0, 90, 180 and 270 three times, so each save differs from the
    // one before.
    EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, save % 4 * 90), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  }
  stop = true;
  for (std::thread& thread : threads) thread.join();
}

TEST_F(OpenedPhotos, ShowTheirSettingsWhileAnotherProgramSavesThem) {
  OpenedPhoto photo(Jpeg());
  // Tells whether both steps worked. The test requires it for the first save, and the other
  // program goes on regardless.
  const auto save = [&](int32_t orientation) {
    return Set(photo.server, kZelPropertyOrientation, orientation) == kZelError_None &&
           ZelCommitRecipe(photo.server) == kZelError_None;
  };
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 130.0), kZelError_None);
  ASSERT_TRUE(save(90));
  // The other program has its own copy of the server and its own memory. What the two share is the
  // file, so no lock inside one program can keep them apart.
  const pid_t other = fork();
  if (other == 0) {
    // The loop has no end, so the child cannot run on into the rest of the test; the parent kills
    // it below.
    for (int32_t turn = 0;; ++turn, usleep(1000)) save(turn % 4 * 90);
  }
  int refused = 0;
  for (int i = 0; i < 100; ++i) {
    // Opens the file anew each time, so the settings come from the disk and not from the previous
    // server.
    photo.Open();
    double saturation = 0;
    // Asked directly and not through Get, since a refusal is allowed now and then and is counted.
    // An answer that succeeds with another value than 130 is not allowed.
    if (ZelGetPropertyData(photo.server, kZelPropertySaturation, 0, sizeof saturation, &saturation) != kZelError_None)
      ++refused;
    else
      EXPECT_EQ(saturation, 130.0);
  }
  // The child has to be killed before the wait, which would otherwise last for good.
  kill(other, SIGKILL);
  waitpid(other, nullptr, 0);
  EXPECT_LE(refused, 10) << "a save takes longer than openings wait only when the machine is very busy";
}

TEST_F(OpenedPhotos, AreSavedAsSoonAsAnotherProgramHasReadTheFile) {
  const OpenedPhoto photo(Jpeg());
  Handle other;
  const std::string path = (photo.folder.path() / "photo.jpg").string();
  ASSERT_EQ(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &other),
            kZelError_None);
  // Creating the stream does not suffice for this test: the file is held from here until ZelClose.
  ASSERT_EQ(ZelOpen(other), kZelError_None);
  // The reader lets go after 50 ms. The commit below starts while the file is still held, so it
  // has to wait for a moment instead of giving up at once.
  std::thread reads([&] {
    usleep(50000);
    EXPECT_EQ(ZelClose(other), kZelError_None);
  });
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  // The thread uses `other`, so it has to end before the handle goes out of scope.
  reads.join();
}

TEST_F(OpenedPhotos, SettingsThatCannotBeReadNowAreNotOverwritten) {
  OpenedPhoto photo(Jpeg());
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);

  Handle other;  // keeps everybody else from the file while it is open
  const std::string path = (photo.folder.path() / "photo.jpg").string();
  ASSERT_EQ(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &other),
            kZelError_None);
  ASSERT_EQ(ZelOpen(other), kZelError_None);
  // Gives up the settings in memory while the file cannot be read, so the saved saturation of 120
  // is out of reach until the file is free.
  EXPECT_EQ(ZelRevertRecipeToLastSaved(photo.server), kZelError_None);
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
  // Writing now would store the orientation without the saturation that is in the file. The commit
  // therefore has to refuse, and unlike in the test above the holder does not let go by itself.
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_SharingViolation);
  ASSERT_EQ(ZelClose(other), kZelError_None);
  // The orientation set before the refusal is still pending, so the same commit can be repeated
  // without setting it again.
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Open();
  // Both values have to be there: the one from the file and the one set while it was held.
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120.0);
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), 90);
}

TEST_F(OpenedPhotos, SettingsAreSavedAndComeBack) {
  OpenedPhoto photo(Jpeg());
  EXPECT_EQ(IsModified(photo.server), 0u);
  // Kept for the end of the test, where the reverted photo has to develop into the same samples.
  const auto plain = photo.Develop();
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 270), kZelError_None);
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  EXPECT_EQ(IsModified(photo.server), 1u);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  EXPECT_EQ(IsModified(photo.server), 0u);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120.0);

  photo.Open();
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120.0);
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), 270);
  // A turn by 270 swaps the sides, so the width is now the recorded height, 480.
  EXPECT_EQ(photo.Size().width, kHeight);
  EXPECT_EQ(IsModified(photo.server), 0u);

  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 80.0), kZelError_None);
  // Goes back to the 120 that was committed, not to the 100 the photo started with.
  EXPECT_EQ(ZelRevertRecipeToLastSaved(photo.server), kZelError_None);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120.0);

  // Goes behind the saved settings as well: the file still holds 120 and 270, yet the values are
  // those of the untouched photo.
  EXPECT_EQ(ZelRevertRecipeToCaptured(photo.server), kZelError_None);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 100.0);
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), 0);
  const auto reverted = photo.Develop();
  ASSERT_TRUE(plain && reverted);
  ExpectSamePicture(reverted->Samples<uint16_t>(0), plain->Samples<uint16_t>(0));
}

TEST_F(OpenedPhotos, TrimmingTurnsWithThePictureAndIsSaved) {
  OpenedPhoto photo(Jpeg());
  // Turns the rectangle into an array, which can be compared in one expression and shows all four
  // sides when it fails.
  const auto sides = [&] {
    const auto rect = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
    return std::array{rect.x, rect.y, rect.width, rect.height};
  };
  EXPECT_EQ(Set(photo.server, kZelPropertyAspectSetting, 3u), kZelError_None);
  EXPECT_EQ(Set(photo.server, kZelPropertyTrimRect, tagZelRect{100, 50, 200, 120}), kZelError_None);
  EXPECT_EQ(sides(), (std::array{100, 50, 200, 120}));
  EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
  // In the clockwise turn the new x is the distance from the old bottom, 480 - 50 - 120 = 310, the
  // new y is the old x, 100, and the sides change places.
  EXPECT_EQ(sides(), (std::array{310, 100, 120, 200}));
  // The aspect setting has to turn with the rectangle, from 3 to 4, or it would no longer describe
  // its shape.
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyAspectSetting), 4u);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Open();
  EXPECT_EQ(sides(), (std::array{310, 100, 120, 200}));
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyAspectSetting), 4u);
  // Left, left and right again.
  for (const auto& [quarterTurn, orientation] : {std::pair{0u, 0u}, {0u, 270u}, {1u, 0u}}) {
    // The photo stands at 90 here. A 0 turns it left and a 1 right, so it goes to 0, then below 0
    // round to 270, and back to 0.
    ASSERT_EQ(Set(photo.server, kZelPropertyQuarterTurn, quarterTurn), kZelError_None);
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyOrientation), orientation) << "quarter turn " << quarterTurn;
  }
}

TEST_F(OpenedPhotos, RecipesGoFromPhotoToPhoto) {
  const OpenedPhoto source(Jpeg()), target(Jpeg());
  Handle recipe, raw;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  EXPECT_EQ(Set(source.server, kZelPropertySaturation, 130.0), kZelError_None);
  EXPECT_EQ(Set(source.server, kZelPropertyOrientation, 90), kZelError_None);
  EXPECT_EQ(ZelGetFullRecipe(source.server, recipe), kZelError_None);
  EXPECT_EQ(ZelPasteRecipe(recipe, target.server), kZelError_None);
  EXPECT_EQ(Get<double>(target.server, kZelPropertySaturation), 130.0);
  EXPECT_EQ(Get<int32_t>(target.server, kZelPropertyOrientation), 90);

  // Those of a RAW file do not fit, and a refused paste changes nothing.
  ASSERT_EQ(ZelCreateRecipe(&raw), kZelError_None);
  // Marks the recipe as one of a RAW kind, which the JPEG target has to refuse.
  EXPECT_EQ(ZelSetImageType(raw, kZelFileKind_OR3), kZelError_None);
  EXPECT_EQ(Set(raw, kZelPropertySaturation, 50.0), kZelError_None);
  EXPECT_EQ(ZelPasteRecipe(raw, target.server), kZelError_NotCompatible);
  EXPECT_EQ(ZelReplaceRecipe(raw, target.server), kZelError_NotCompatible);
  // Still the value of the first paste and not the 50 of the refused recipe.
  EXPECT_EQ(Get<double>(target.server, kZelPropertySaturation), 130.0);
}

// Records that are shorter than the engine writes them may come with any recipe.
TEST_F(OpenedPhotos, CraftedRecipesAreHarmless) {
  const OpenedPhoto photo(Jpeg());
  auto recipe = MakeZel<CZelRecipe>();
  const uint8_t bytes[8] = {1};
  // The sizes of 4, 1 and 8 bytes are the point of these calls. Each is accepted here, so whoever
  // reads a record later has to check its length.
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyGeometryRecord, 0, 4, bytes), kZelError_None);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyChannelToneCurves, 0, 1, bytes), kZelError_None);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyPresetBlockCustom, 0, 8, bytes), kZelError_None);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyToneCurveSet, 0, 8, bytes), kZelError_None);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyPartAdjustmentState, 0, 4, bytes), kZelError_None);
  Handle stream, stored;
  ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&stored), kZelError_None);
  // The short records take the way of a stored recipe, through a stream into a second recipe, so
  // writing and reading them is covered too.
  EXPECT_EQ(ZelSerialize(HandleOf(recipe.get()), stream), kZelError_None);
  // Writing leaves the position at the end, where there would be nothing to read.
  EXPECT_EQ(ZelSeek(stream, 0, kZelSeekOrigin_Begin), kZelError_None);
  EXPECT_EQ(ZelDeserialize(stream, stored), kZelError_None);
  EXPECT_EQ(ZelSetRecipe(stored, photo.server), kZelError_None);
  uint32_t size[2];
  (void)ZelGetPropertyData(photo.server, kZelPropertyTrimmedSize, 0, sizeof size, size);
  ZelError error = kZelError_None;
  const auto image = photo.Develop({}, nullptr, &error);
  // Whether such a recipe can be developed is left open, but code and picture have to agree.
  EXPECT_EQ(error == kZelError_None, static_cast<bool>(image));
}

TEST_F(OpenedPhotos, EditsSurvivePreviewsThatRunAtTheSameTime) {
  const OpenedPhoto photo(Jpeg());
  // Decodes the photo first, so the threads below start on a photo that has been read.
  ASSERT_TRUE(photo.Develop());
  std::atomic<bool> stop{false};
  const auto preview = [&](kZelProcessSequenceType type) {
    // With `error` given, Develop returns instead of throwing; an exception that leaves a thread
    // would end the whole program.
    ZelError error = kZelError_None;  // a thread cannot end the test
    while (!stop) EXPECT_TRUE(photo.Develop({}, nullptr, &error, type, kZelProcessLV_1st)) << error;
  };
  std::thread first(preview, kZelProcessSequenceType_FastPreview);
  std::thread second(preview, kZelProcessSequenceType_FastHalfPreview);
  // Develops while it holds the photo's lock, as a host may do. The develop must not wait for the
  // lock its own thread has, and the edits have to get their turn between unlock and lock.
  std::thread holder([&] {
    ZelHandle lock = nullptr;
    ZelError error = kZelError_None;
    EXPECT_EQ(ZelGetLockObjectFromImageServer(photo.server, &lock), kZelError_None);
    while (!stop) {
      EXPECT_EQ(ZelLock(lock), kZelError_None);
      EXPECT_TRUE(photo.Develop({64, 48}, nullptr, &error)) << error;
      EXPECT_EQ(ZelUnlock(lock), kZelError_None);
      std::this_thread::yield();
    }
  });
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(1500);
  int32_t turns = 0;
  for (; std::chrono::steady_clock::now() < end; ++turns) {
    ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, turns % 4 * 90), kZelError_None);
    // Set after the orientation on purpose: a turn can change the aspect setting, as 3 became 4 in
    // the trimming test.
    ASSERT_EQ(Set(photo.server, kZelPropertyAspectSetting, turns % 16), kZelError_None);
    // First levels show the photo unturned. If a preview changed the orientation of the shared
    // photo for that, even briefly, this would read a wrong value.
    ASSERT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), turns % 4 * 90);
    ASSERT_EQ(Get<int32_t>(photo.server, kZelPropertyAspectSetting), turns % 16);
  }
  stop = true;
  for (std::thread* thread : {&first, &second, &holder}) thread->join();
  EXPECT_GT(turns, 0);
}

TEST_F(OpenedPhotos, TwoThatHandEachOtherTheirWorkNeverWaitForGood) {
  const OpenedPhoto one(Jpeg()), other(Jpeg());
  const pid_t program = fork();  // threads that wait for good end only with their program
  if (program == 0) {
    // If the threads block each other, the signal ends the child after 30 seconds, and the parent
    // can tell this from other failures.
    alarm(30);
    const auto copy = [](ZelHandle from, ZelHandle to) {
      // The two threads copy in opposite directions, so each needs both photos in the other order.
      // The many rounds make it likely that the calls meet at the critical moment.
      for (int i = 0; i < 200000; ++i)
        if (ZelCopyCacheData(from, to) != kZelError_None) _exit(1);
    };
    std::thread there(copy, one.server, other.server), back(copy, other.server, one.server);
    there.join();
    back.join();
    // Leaves without the cleanup and the reports of the test program, which belong to the parent.
    _exit(0);
  }
  int status = 0;
  ASSERT_EQ(waitpid(program, &status, 0), program);
  if (WTERMSIG(status) == SIGALRM) FAIL() << "they wait for each other";
  // Covers the remaining failures: a copy that was refused ends the child with 1, and a crash
  // leaves its signal in the status.
  EXPECT_EQ(status, 0);
}
