/*
 * Builds photo files in memory, reads them through Metadata and compares the stored properties
 * with the options and places the builders were given. ShotOptions describes the shot, a PhotoFile
 * carries the bytes along with named places such as "main" or "thumbnail", and ExpectShot and
 * ExpectPlace check the values that several formats share. Most cases vary one option, or patch
 * bytes of a finished file, to reach one rule of the reader. Two tests change state of the whole
 * process, the time zone and the legacy engine's setup, and put it back before they end.
 */
#include "tests/container/file_metadata.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>

#include "container/or3_parse_record.h"
#include "container/orw_heap.h"
#include "tests/support/lossless_frame.h"

using namespace zel;
using namespace zel::test;

namespace {

// Checks the position in the file and the full size. The valid area, its origin and the format are
// left to the callers, since they differ between formats.
void ExpectPlace(const ZelImageAreaRecord& image, Place place, uint32_t width, uint32_t height) {
  EXPECT_EQ(image.present, 1u);
  EXPECT_EQ(image.offset, place.offset);
  EXPECT_EQ(image.size, place.size);
  EXPECT_EQ(image.width, width);
  EXPECT_EQ(image.height, height);
}

// What the Exif blocks of all kinds tell about the shot.
void ExpectShot(const Metadata& read, const ShotOptions& shot) {
  EXPECT_EQ(read.Text(kZelPropertyCameraMake), shot.make);
  EXPECT_EQ(read.Text(kZelPropertyCameraName), shot.model);
  // Tag value 6 becomes 90 degrees, so a shot passed to this function has to come from TurnedShot
  // or set that orientation itself.
  EXPECT_EQ(read.Number(kZelPropertyOrientation), 90u);
  EXPECT_EQ(read.Number(kZelPropertyISOSpeed), 400u);
  EXPECT_EQ(read.Number(kZelPropertyRecordedISOSpeed), 400u);
  EXPECT_EQ(read.Real(kZelPropertyFNumberTimesTen), 56);
  EXPECT_EQ(read.Real(kZelPropertyFocalLength), 50);
  // Numerator 1 and denominator 250 as two little-endian words. The order stays the same for a
  // big-endian file, because the reader converts the values before it stores them.
  EXPECT_EQ(read.Bytes(kZelPropertyExposureTime), (std::vector<uint8_t>{1, 0, 0, 0, 250, 0, 0, 0}));
  EXPECT_EQ(read.Text(kZelPropertyCaptureDateText), shot.date);
  EXPECT_EQ(read.Number(kZelPropertyColorSpace), 1u);
  EXPECT_EQ(read.Number(kZelPropertyModelID), shot.modelID);
}

ShotOptions TurnedShot(ByteOrder order = ByteOrder::Little) {
  ShotOptions shot;
  shot.orientation = 6;
  shot.order = shot.makerNoteOrder = order;
  return shot;
}

}  // namespace

TEST(ReadMetadata, ColoursAreWhatOtherProgramsTakeThemFor) {
  // The two profiles differ in every byte, so a mix-up of their sources would show.
  const std::vector<uint8_t> profile(200, 1), ofTheScan(200, 2);
  const struct {
    const char *make, *mark;
    bool withProfile;
    uint32_t space;
  } cases[] = {{"A phone", "R98", false, 1},
               {"A phone", "R03", false, 2},
               {"A phone", "R98", true, 2},
               {"OSTRA", "R98", false, 2}};
  for (const auto& [make, mark, withProfile, space] : cases) {
    SCOPED_TRACE(std::string(make) + mark);
    JpegOptions options;
    // The photo is built without Exif because the test puts in a segment of its own further down,
    // with tags that the options do not offer.
    options.withExif = false;
    if (withProfile) options.profileChunks = ProfileChunks(profile, 1);
    std::vector<uint8_t> file = JpegPhoto(options).bytes;
    // 65535 means an uncalibrated colour space, so the decision falls to the interoperability
    // mark, the make and the profile. R98 gives 1 for the phone but 2 for OSTRA, R03 gives 2, and
    // an embedded profile gives 2 even beside R98.
    Ifd exif = Ifd().Short(0xA001, {65535}).Sub(0xA005, Ifd().Text(1, mark));
    ByteWriter payload;
    payload.PutText("Exif").Put<uint16_t>(0).PutBytes(
        WriteTiff({Ifd().Text(271, make).Bytes(34675, ofTheScan).Sub(34665, exif)}).bytes);
    const auto segment = JpegSegment(0xE1, payload.bytes());
    // The first two bytes are the start marker of the JPEG file, which has to stay in front of
    // every segment.
    file.insert(file.begin() + 2, segment.begin(), segment.end());
    const Metadata read(file);
    EXPECT_EQ(read.Number(kZelPropertyColorSpace), space);
    // The profile tag inside the Exif block must not be taken for the picture's own. Without
    // profile chunks the property stays empty although tag 34675 is there.
    EXPECT_EQ(read.Bytes(kZelPropertyICCProfileData), withProfile ? profile : std::vector<uint8_t>());
    // The same tags as a plain TIFF page must give the same colour space. Here tag 34675 does
    // belong to the picture, so it is added just for the case with a profile.
    Ifd page = Ifd().Text(271, make).Sub(34665, exif);
    if (withProfile) page.Bytes(34675, profile);
    EXPECT_EQ(Metadata(WriteTiff({page}).bytes).Number(kZelPropertyColorSpace), space);
  }
}

TEST(ReadMetadata, JpegTellsItsShotAndImages) {
  for (const auto order : {ByteOrder::Little, ByteOrder::Big})
    for (const bool frameFirst : {false, true}) {
      JpegOptions options;
      options.shot = TurnedShot(order);
      options.frameSegmentFirst = frameFirst;
      const PhotoFile file = JpegPhoto(options);
      const Metadata read(file.bytes);
      ASSERT_EQ(read.status, 0);
      EXPECT_EQ(read.Number(kZelPropertyFileKind), 1u);
      ExpectShot(read, options.shot);
      // For a JPEG the main image is the file itself, from offset 0 to its last byte.
      ExpectPlace(read.Image(kZelPropertyImageArea), {0, file.bytes.size()}, 64, 48);
      ExpectPlace(read.Image(kZelPropertyThumbnailImageArea), file.at("thumbnail"), 160, 120);
      EXPECT_EQ(read.Number(kZelPropertyIsMonochromeFrame), 0u);
      EXPECT_EQ(read.Number(kZelPropertyIsSmallRaw), 0u);
    }
}

TEST(ReadMetadata, DateIsLocalTimeAndZerosAreNoDate) {
  JpegOptions options;
  // The fields run from seconds up to years: 03:04:05 on day 2 of month 0, January, in year 1900 +
  // 120. The -1 leaves it to mktime to find out whether summer time applies, and the result in
  // seconds is multiplied to milliseconds.
  std::tm time = {5, 4, 3, 2, 0, 120, 0, 0, -1, 0, nullptr};
  const int64_t expected = int64_t{std::mktime(&time)} * 1000;
  const auto bytes = Metadata(JpegPhoto(options).bytes).Bytes(kZelPropertyCaptureTime);
  ASSERT_EQ(bytes.size(), 8u);
  EXPECT_EQ(LoadAs<int64_t>(bytes.data()), expected);
  // A text that is no date is still handed on as it stands, but gives no capture time. Zeros,
  // blanks, a 13th month and a text that is too short all count as none.
  for (const char* none : {"0000:00:00 00:00:00", "    :  :     :  :  ", "2020:13:02 03:04:05", "x"}) {
    options.shot.date = none;
    const Metadata read(JpegPhoto(options).bytes);
    EXPECT_EQ(read.Text(kZelPropertyCaptureDateText), none);
    EXPECT_TRUE(read.Bytes(kZelPropertyCaptureTime).empty()) << none;
  }
  options.shot.date = "2020:01:02 03:04:05.678Z";
  const std::string date = "2020:01:02 03:04:05";
  // The fraction and the zone letter are cut off. What stays is 19 characters and a closing zero,
  // hence 20 bytes.
  EXPECT_EQ(Metadata(JpegPhoto(options).bytes).Bytes(kZelPropertyCaptureDateText),
            std::vector<uint8_t>(date.c_str(), date.c_str() + 20));
}

TEST(ReadMetadata, TimesOfTheHourThatClocksRepeatDoNotDependOnOtherPhotos) {
  const char* zone = std::getenv("TZ");
  // The value is copied because setenv may invalidate the pointer that getenv returned.
  const std::string own = zone ? zone : "";
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  const auto timeOf = [](const char* date) {
    JpegOptions options;
    options.shot.date = date;
    return LoadAs<int64_t>(Metadata(JpegPhoto(options).bytes).Bytes(kZelPropertyCaptureTime).data());
  };
  // The clocks go back on this October night, so 02:30 comes twice. mktime may settle such an hour
  // by what it met in an earlier call, so one round reads a summer date first and the other a
  // winter date. Both must give 00:30 UTC, the first of the two, which is still summer time.
  for (const char* earlier : {"2026:07:01 12:00:00", "2026:12:01 12:00:00"}) {
    timeOf(earlier);
    EXPECT_EQ(timeOf("2026:10:25 02:30:00"), 1792888200000) << earlier;
  }
  // An absent variable has to be removed again, since an empty TZ is not the same as none. tzset
  // then makes the process take up the old zone for the tests that follow.
  zone ? setenv("TZ", own.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(ReadMetadata, ColourProfileNeedsAllItsChunksOnce) {
  // A JPEG segment holds less than 64 KiB, so a profile of this size cannot fit into one. The i /
  // 256 in the pattern keeps it from repeating every 256 bytes, which would hide chunks joined at
  // the wrong place.
  std::vector<uint8_t> profile(100'000);
  for (size_t i = 0; i < profile.size(); ++i) profile[i] = static_cast<uint8_t>(i * 7 + i / 256);
  const auto chunks = ProfileChunks(profile, 2);
  struct Case {
    std::vector<std::vector<uint8_t>> chunks;
    bool complete;
  };
  // Chunks may come in either order, as they are sorted by their numbers. Two copies of the first
  // have the right count but lack the second, and the profile is then dropped whole instead of
  // being stored in part.
  for (const Case& c : {Case{chunks, true}, Case{{chunks[1], chunks[0]}, true}, Case{{chunks[0], chunks[0]}, false},
                        Case{{chunks[0]}, false}}) {
    JpegOptions options;
    options.profileChunks = c.chunks;
    const Metadata read(JpegPhoto(options).bytes);
    EXPECT_EQ(read.Bytes(kZelPropertyICCProfileData), c.complete ? profile : std::vector<uint8_t>());
    EXPECT_EQ(read.Number(kZelPropertyModelID), options.shot.modelID);  // the Exif block is read all the same
  }
}

TEST(ReadMetadata, ThumbnailThatDoesNotFitIsReplacedByTheMainImage) {
  struct Case {
    uint32_t width, height;
    const char* make;
    const char* software;
    std::vector<uint32_t> area;
    uint32_t thumbnailWidth, thumbnailHeight, reduction;  // 0: the thumbnail stays
  };
  // The thumbnail has 160 x 120 pixels, a shape of 4:3. A photo of 5000 x 4000 does not match, so
  // the main image stands in at an eighth: 625 x 500, reduction 4. Reduction 1 keeps the full
  // size, as for 300 x 300. The area lists first and last column, then first and last row: 0 to
  // 159 and 7 to 112 make 160 x 106, close to 3:2, so it suits 6000 x 4000 but not 4000 x 3000.
  const Case cases[] = {
      {5000, 4000, "Other", "", {}, 625, 500, 4},
      {5000, 4000, "Other", "Zelstudio", {}, 160, 120, 0},
      {4000, 3000, "Other", "", {}, 160, 120, 0},
      {300, 300, "Other", "", {}, 300, 300, 1},
      {6000, 4000, "OSTRA", "", {}, 750, 500, 4},  // it has black bars
      {6000, 4000, "OSTRA", "", {0, 159, 7, 112}, 160, 120, 0},
      {4000, 6000, "OSTRA", "", {0, 159, 7, 112}, 500, 750, 4},  // another program has turned the photo
      {5000, 4000, "OSTRA", "", {0, 159, 7, 112}, 625, 500, 4},  // or cropped it
      {4000, 3000, "OSTRA", "", {0, 159, 7, 112}, 500, 375, 4},
  };
  for (const Case& c : cases) {
    JpegOptions options;
    // The large sizes are merely stated, so no picture data of that size has to be made.
    options.withScan = false;
    options.shot.width = c.width;
    options.shot.height = c.height;
    options.shot.make = c.make;
    options.shot.software = c.software;
    options.shot.thumbnailArea = c.area;
    const Metadata read(JpegPhoto(options).bytes);
    const auto thumbnail = read.Image(kZelPropertyThumbnailImageArea);
    EXPECT_EQ(thumbnail.width, c.thumbnailWidth) << c.width << c.make;
    EXPECT_EQ(thumbnail.height, c.thumbnailHeight) << c.width << c.make;
    // Number gives 0xDEAD for a property that was not stored, which is how these tests see that
    // the thumbnail was kept.
    EXPECT_EQ(read.Number(kZelPropertyThumbnailReduction), c.reduction == 0 ? 0xDEAD : c.reduction);
    EXPECT_EQ(read.Bytes(kZelPropertyThumbnailCropRect).empty(), c.area.empty() || c.reduction != 0);
    if (c.area.empty() || c.reduction != 0) continue;
    EXPECT_EQ(thumbnail.y, 7);
    // Both ends of the area count: 112 - 7 + 1 = 106 rows.
    EXPECT_EQ(thumbnail.validHeight, 106u);
  }
  JpegOptions cropped;  // by a program that has copied the Exif data
  cropped.shot.width = 640;
  cropped.shot.height = 480;
  // The Exif data still speaks of 640 x 480 while the picture has 320 x 240. The shape is the
  // same, so it is the difference in size that gives the old thumbnail away, and the main image
  // replaces it at half size.
  cropped.picture = GreyJpeg(320, 240);
  EXPECT_EQ(Metadata(JpegPhoto(cropped).bytes).Number(kZelPropertyThumbnailReduction), 2u);
}

TEST(ReadMetadata, TiffTellsItsStripsAndBits) {
  for (const uint32_t bits : {8u, 16u})
    for (const auto order : {ByteOrder::Little, ByteOrder::Big})
      for (const uint32_t strips : {1u, 2u, 3u}) {
        TiffPictureOptions options{32, 24, bits, order, strips, {1, 2, 3, 4, 5}};
        const PhotoFile file = TiffPicture(options);
        const Metadata read(file.bytes);
        ASSERT_EQ(read.status, 0);
        EXPECT_EQ(read.Number(kZelPropertyFileKind), bits == 16 ? 17u : 16u);
        // However many strips there are, they are reported as one run of bytes, from the start of
        // the first to the end of the last.
        ExpectPlace(read.Image(kZelPropertyImageArea), file.at("main"), 32, 24);
        EXPECT_EQ(read.Bytes(kZelPropertyICCProfileData), options.profile);
      }
}

TEST(ReadMetadata, TagsOnWhichDevelopingDepends) {
  // Width and height are added to every bare TIFF here, so that the tag under test sits in a page
  // with a size.
  const auto tiff = [](Ifd ifd) { return WriteTiff({ifd.Long(256, {8}).Long(257, {8})}).bytes; };
  const auto or2 = [](auto change) {
    ShotOptions shot;
    change(shot);
    return Or2Photo(shot).bytes;
  };
  const auto small = [&](uint8_t sampling) {
    return or2([&](ShotOptions& shot) {
      // The sampling byte holds the horizontal factor in its upper half and the vertical one in
      // its lower. 0x21 halves the colours across and is stored as 1; 0x22 halves them both ways
      // and is stored as 2.
      shot.frame = FrameWriter(15, 64, 48, {sampling, 0x11, 0x11}, 1, 0).Finish();
      std::vector<uint32_t> settings(60);
      // The first value is the length of the block in bytes: 60 values of two bytes make 120.
      settings[0] = 120, settings[46] = 1;
      shot.moreMakerNote.Short(0x0001, settings);
    });
  };
  const struct {
    std::vector<uint8_t> file;
    ZelPropertyID id;
    std::vector<uint8_t> begins;
  } cases[] = {
      {tiff(Ifd().Long(258, {16, 16, 16})), kZelPropertyBitsPerSample, {16, 0, 0, 0}},
      {tiff(Ifd().Long(339, {3, 3, 3})), kZelPropertySampleFormat, {3, 0, 0, 0}},
      {tiff(Ifd().Sub(34665, Ifd().Text(0x9291, "  5 "))), kZelPropertyCaptureSubSecond, {5, 0, 0, 0}},
      {or2([](ShotOptions& shot) {
         // Two slices of 20 and a last one of 24 columns: 2 * 20 + 24 = 64, the width of the main
         // image.
         shot.rawTags.Short(50752, {2, 20, 24});
       }),
       kZelPropertyRawSlices,
       {2, 0, 20, 0, 24, 0}},
      {or2([](ShotOptions& shot) { shot.orientation = 3; }), kZelPropertyOrientation, {180, 0}},
      {or2([](ShotOptions& shot) { shot.orientation = 8; }), kZelPropertyOrientation, {14, 1}},
      // Its first column is the upper side, as that of 6; the picture is mirrored besides.
      {or2([](ShotOptions& shot) { shot.orientation = 5; }), kZelPropertyOrientation, {90, 0}},
      {or2([](ShotOptions& shot) { shot.orientation = 7; }), kZelPropertyOrientation, {14, 1}},
      {small(0x21), kZelPropertyLosslessSampling, {1, 0}},
      {small(0x22), kZelPropertyLosslessSampling, {2, 0}},
  };
  for (const auto& c : cases) {
    auto bytes = Metadata(c.file).Bytes(c.id);
    // Longer values are cut to the bytes of interest. Missing ones are filled with 0xEE, which no
    // case expects, so an absent property fails the comparison instead of passing as zeros.
    bytes.resize(c.begins.size(), 0xEE);
    EXPECT_EQ(bytes, c.begins) << std::hex << c.id;
  }
}

TEST(ReadMetadata, SecondPageOfATiffFileIsItsThumbnailOnlyInTheShapeOfThePhoto) {
  struct Case {
    uint32_t width, height;
    bool isThumbnail;
  };
  // The photo is 480 x 320, so a page 160 wide should be 106.67 high, and both roundings pass. 160
  // x 120 has another shape, and the last two have the right shape but are no smaller than the
  // photo.
  for (const Case& c :
       {Case{160, 107, true}, {160, 106, true}, {160, 120, false}, {480, 320, false}, {900, 600, false}}) {
    const auto page = [](uint32_t width, uint32_t height, const char* name) {
      Ifd ifd;
      ifd.Long(256, {width}).Long(257, {height}).Short(258, {8, 8, 8}).Short(262, {2});
      return ifd.Data(name, 273, 279, std::vector<uint8_t>(size_t{width} * height * 3));
    };
    const Metadata read(WriteTiff({page(480, 320, "main"), page(c.width, c.height, "second")}).bytes);
    const auto reduced = read.Image(kZelPropertyReducedImageArea),
               thumbnail = read.Image(kZelPropertyThumbnailImageArea);
    EXPECT_EQ(reduced.width, c.isThumbnail ? c.width : 0) << c.width;
    // A second page that qualifies is stored as the reduced image, and the thumbnail area stays
    // empty. Otherwise the thumbnail is the main image at half size: 480 / 2 = 240.
    EXPECT_EQ(thumbnail.width, c.isThumbnail ? 0u : 240u) << c.width;
    EXPECT_EQ(read.Number(kZelPropertyThumbnailReduction), c.isThumbnail ? 0xDEAD : 2u) << c.width;
  }
}

TEST(ReadMetadata, ASmallPictureInFrontOfTheRealOneIsNotThePhoto) {
  const auto page = [](uint32_t width, uint32_t form) {
    // Tag 254 with value 1 marks a page as a reduced version of another picture, and 0 as a
    // picture in its own right.
    return Ifd()
        .Long(254, {form})
        .Long(256, {width})
        .Long(257, {width})
        .Short(258, {8, 8, 8})
        .Data("page " + std::to_string(width), 273, 279, std::vector<uint8_t>(size_t{width} * width * 3));
  };
  const auto width = [](const std::vector<Ifd>& pages) {
    return Metadata(WriteTiff(pages).bytes).Image(kZelPropertyImageArea).width;
  };
  EXPECT_EQ(width({page(40, 1)}), 40u);  // a thumbnail that was cut out
  EXPECT_EQ(width({page(40, 1), page(20, 1)}), 40u);
  // The first page admits to being a reduced version and a full one exists, so no main image is
  // reported at all, neither the 40 nor the 80. The next line has the full page in a
  // sub-directory, with the same result.
  EXPECT_EQ(width({page(40, 1), page(80, 0)}), 0u);
  EXPECT_EQ(width({page(40, 1).Sub(330, page(80, 0))}), 0u);
  EXPECT_EQ(width({page(40, 0).Sub(330, page(20, 1))}), 40u);
}

TEST(ReadMetadata, Or2DescribesFourImages) {
  for (const auto order : {ByteOrder::Little, ByteOrder::Big}) {
    const ShotOptions shot = TurnedShot(order);
    const PhotoFile file = Or2Photo(shot);
    const Metadata read(file.bytes);
    ASSERT_EQ(read.status, 0);
    EXPECT_EQ(read.Number(kZelPropertyFileKind), 6u);
    ExpectShot(read, shot);
    // The height follows the valid area of 60 x 44 instead of the 120 stored rows: 160 * 44 / 60 =
    // 117.33, rounded down.
    ExpectPlace(read.Image(kZelPropertyThumbnailImageArea), file.at("thumbnail"), 160,
                117);  // the sides of the valid area
    ExpectPlace(read.Image(kZelPropertyPreviewImageArea), file.at("preview"), 64, 48);
    ExpectPlace(read.Image(kZelPropertyReducedImageArea), file.at("reduced"), 8, 6);
    const auto main = read.Image(kZelPropertyImageArea);
    ExpectPlace(main, file.at("main"), 64, 48);
    EXPECT_EQ(main.format, 14);
    EXPECT_EQ((std::vector<int64_t>{main.x, main.y, main.validWidth, main.validHeight}),
              (std::vector<int64_t>{2, 2, 60, 44}));
    EXPECT_EQ(read.Number(kZelPropertyColorFilterPattern), 2u);
    // This property holds one less than the offset at which the image begins.
    EXPECT_EQ(read.Number(kZelPropertyMainImageOffset), file.at("main").offset - 1);
  }
}

TEST(ReadMetadata, NamesEndWithOneZero) {
  // The name comes without an end, with one zero, and with far more padding than text. Each must
  // be stored as ten characters and one zero.
  for (const std::string& end : {std::string(), std::string(1, '\0'), std::string(600, '\0')}) {
    const std::string name = "Lens 50 mm" + end;
    ShotOptions shot;
    shot.moreMakerNote.Bytes(0x0095, {name.begin(), name.end()}, 2);
    const auto stored = Metadata(Or2Photo(shot).bytes).Bytes(kZelPropertyLensName);
    EXPECT_EQ(std::string(stored.begin(), stored.end()), std::string("Lens 50 mm\0", 11)) << end.size();
  }
}

TEST(ReadMetadata, TheOwnerNamesALensThatTheCameraDoesNotKnow) {
  for (const std::string camera : {"", "Known 50 mm"}) {
    ShotOptions shot;
    std::vector<uint8_t> name(camera.begin(), camera.end());
    // The field keeps its 70 bytes even without a name, so the reader meets zeros in place of a
    // name and not a missing tag. It then takes the lens name from Exif tag 0xA434.
    name.resize(70);
    shot.moreMakerNote.Bytes(0x0095, name, 2);
    Ifd exif = ExifIfd(shot).Text(0xA434, "Old 58 mm");
    const Metadata read(WriteTiff({MainIfd(shot).Sub(34665, exif.MakerNote(MakerNoteIfd(shot)))}).bytes);
    EXPECT_EQ(read.Text(kZelPropertyLensName), camera.empty() ? "Old 58 mm" : camera);
  }
}

TEST(ReadMetadata, BordersOutsideTheSensorWereNotRecorded) {
  struct Case {
    uint32_t border[4];  // left, top, right, bottom
    std::vector<int64_t> valid;
  };
  // The last column and row are part of the area, so 2 to 61 are 60 columns. The image has 64 x 48
  // pixels, which makes 63 and 47 the highest borders. Across and down are judged apart: a right
  // border of 64 gives back the full width, while rows 3 to 45 still hold. The same happens when
  // left lies beyond right, as with 62 and 61.
  for (const Case& c : {Case{{2, 3, 61, 45}, {2, 3, 60, 43}}, Case{{0, 0, 63, 47}, {0, 0, 64, 48}},
                        Case{{2, 3, 64, 45}, {0, 3, 64, 43}}, Case{{2, 3, 15000, 11000}, {0, 0, 64, 48}},
                        Case{{2, 65500, 61, 45}, {2, 0, 60, 48}}, Case{{62, 3, 61, 45}, {0, 3, 64, 43}}})
    for (const bool or3 : {false, true}) {
      Or3Options options;
      std::ranges::copy(c.border, options.shot.border);
      const Metadata read((or3 ? Or3Photo(options) : Or2Photo(options.shot)).bytes);
      const auto main = read.Image(kZelPropertyImageArea);
      EXPECT_EQ((std::vector<int64_t>{main.x, main.y, main.validWidth, main.validHeight}), c.valid) << or3;
    }
}

TEST(ReadMetadata, MovedMakerNoteIsReadWithItsOldOffsets) {
  // The note lies elsewhere than it says; its offsets still count from the old place.
  ShotOptions shot;
  const PhotoFile straight = Or2Photo(shot);
  const auto note = straight.at("maker note");
  PhotoFile moved = straight;
  constexpr uint32_t kDistance = 64;
  // The last four bytes of the note state where it once lay. Setting them 64 bytes further on
  // makes the reader subtract that distance from the offsets in the entries.
  StoreAs<uint32_t>(moved.bytes.data() + note.offset + note.size - 4, static_cast<uint32_t>(note.offset + kDistance));
  // Every value that lies outside its entry moves with the note.
  const uint32_t entries = LoadAs<uint16_t>(moved.bytes.data() + note.offset);
  for (uint32_t i = 0; i < entries; ++i) {
    uint8_t* entry = moved.bytes.data() + note.offset + 2 + i * 12;
    // Type 3 takes two bytes a value, so up to two values sit in the entry itself. From three on
    // the field holds an offset, and just those may be shifted; changing the others would spoil
    // the values.
    if (LoadAs<uint16_t>(entry + 2) == 3 && LoadAs<uint32_t>(entry + 4) > 2)
      StoreAs<uint32_t>(entry + 8, LoadAs<uint32_t>(entry + 8) + kDistance);
  }
  // Makes sure that the patch did change something, as the next comparison would otherwise hold
  // for nothing.
  EXPECT_NE(moved.bytes, straight.bytes);
  EXPECT_EQ(Metadata(moved.bytes).Bytes(kZelPropertyImageArea), Metadata(straight.bytes).Bytes(kZelPropertyImageArea));
}

TEST(ReadMetadata, TiffRawFindsItsDataThroughTheMakerNote) {
  const PhotoFile file = TiffRawPhoto();
  const Metadata read(file.bytes);
  ASSERT_EQ(read.status, 0);
  EXPECT_EQ(read.Number(kZelPropertyFileKind), 4u);
  const auto main = read.Image(kZelPropertyImageArea);
  EXPECT_EQ(main.offset, file.at("main").offset);
  EXPECT_EQ(main.validWidth, 64u);
  EXPECT_EQ(main.format, 12);
  // The picture that the builder calls "preview" is reported as the thumbnail in this format.
  ExpectPlace(read.Image(kZelPropertyThumbnailImageArea), file.at("preview"), 160, 120);
}

TEST(ReadMetadata, Or3DescribesTheSelectedFrame) {
  for (const auto order : {ByteOrder::Little, ByteOrder::Big})
    for (const bool sameSizes : {false, true})
      for (const uint32_t frame : {0u, 3u, sameSizes == (order == ByteOrder::Big) ? 1100u : 4u}) {  // films are long
        Or3Options options;
        options.shot = TurnedShot(order);
        // At least one more frame follows the selected one, so a reader that takes the last frame
        // cannot pass.
        options.frames = frame + 2;
        options.sameSampleSizes = sameSizes;
        // With two samples in a chunk the place of a frame is not the chunk's own offset. Frame 3
        // is the second sample of the second chunk, so the size of frame 2 has to be added.
        options.chunkSamples = sameSizes ? 1 : 2;
        options.reducedCrop = {3, 2, 28, 21};
        options.shot.pattern = sameSizes ? 2 : 3;
        PhotoFile file = Or3Photo(options);
        // The size table of the timed metadata, the last track, may be shorter than the series.
        const size_t table = std::string(file.bytes.begin(), file.bytes.end()).rfind("stsz");
        // Behind the name come the version, the common sample size and then, at 12, the number of
        // samples. The table now claims a single sample although more frames exist, and the
        // selected frame must be read all the same.
        if (order == ByteOrder::Big) StoreAs<uint32_t>(&file.bytes[table + 12], 1, ByteOrder::Big);
        const auto selection = MakeZel<CZelPropertyContainer>();
        selection->AddProperty(kZelPropertyFrameSelection);
        // The record holds the number of frames, the first, the last and the selected one. For
        // frame 3 that is 5, 0, 4, 3.
        const uint32_t record[] = {options.frames, 0, options.frames - 1, frame};
        ASSERT_EQ(selection->SetPropertyData(kZelPropertyFrameSelection, 0, sizeof record, record), 0);
        const Metadata read(file.bytes, selection.get());
        ASSERT_EQ(read.status, 0);
        EXPECT_EQ(read.Number(kZelPropertyFileKind), 7u);
        ExpectShot(read, options.shot);
        const auto place = [&](const std::string& name) { return file.at(name + " " + std::to_string(frame)); };
        ExpectPlace(read.Image(kZelPropertyImageArea), place("main"), 64, 48);
        const ZelImageAreaRecord reduced = read.Image(kZelPropertyReducedImageArea);
        ExpectPlace(reduced, place("reduced"), 32, 24);
        // The crop gives first and last positions, both included: 28 - 3 + 1 = 26 columns and 21 -
        // 2 + 1 = 20 rows.
        EXPECT_EQ(std::tuple(reduced.x, reduced.y, reduced.validWidth, reduced.validHeight),
                  std::tuple(3, 2, 26u, 20u));
        ExpectPlace(read.Image(kZelPropertyPreviewImageArea), place("preview"), 64, 48);
        ExpectPlace(read.Image(kZelPropertyThumbnailImageArea), file.at("thumbnail"), 160,
                    117);  // the sides of the valid area
        EXPECT_EQ(read.Image(kZelPropertyImageArea).validWidth, 60u);
        EXPECT_EQ(read.Number(kZelPropertyParsedFrameIndex), frame);
        EXPECT_EQ(read.Number(kZelPropertyColorFilterPattern), options.shot.pattern);
      }
}

TEST(ReadMetadata, NewestCamerasTellTheExposureOfEachFrame) {
  Or3Options options;
  options.shot.modelID = 0x80000421;
  const Metadata read(Or3Photo(options).bytes);
  ASSERT_EQ(read.status, 0);
  // For this model the values kept with the frame win over those of the Exif block, which says
  // 400, 56 and 50. The recorded speed still comes from Exif.
  EXPECT_EQ(read.Number(kZelPropertyISOSpeed), 800u);
  EXPECT_EQ(read.Real(kZelPropertyFNumberTimesTen), 28);
  EXPECT_EQ(read.Real(kZelPropertyFocalLength), 35);
  EXPECT_EQ(read.Number(kZelPropertyRecordedISOSpeed), 400u);

  // A frame that tells its f-number alone.
  std::vector<uint8_t> file = Or3Photo(options).bytes;
  const auto record = ByteWriter().Put<uint16_t>(28).Put<uint16_t>(10).Put<uint16_t>(1).Put<uint16_t>(125).Take();
  // Finds the exposure record by its values, f-number 28 / 10 and time 1 / 125. The flags that
  // tell which values count begin 24 bytes after its start.
  const auto flags = std::search(file.begin(), file.end(), record.begin(), record.end()) + 24;
  // Leaves the first flag, that of the f-number, and clears the next two. The speed then falls
  // back to the 400 of the Exif block.
  std::fill_n(flags + 1, 2, uint8_t{0});
  const Metadata partly(file);
  EXPECT_EQ(partly.Real(kZelPropertyFNumberTimesTen), 28);
  EXPECT_EQ(partly.Number(kZelPropertyISOSpeed), 400u);

  // A record that is cut short takes nothing from the others.
  options.lastRecord = {10, 0, 0, 0, 4, 0, 0, 0, 0, 0};
  const Metadata longer(Or3Photo(options).bytes);
  EXPECT_EQ(longer.status, 0);
  EXPECT_EQ(longer.Real(kZelPropertyFocalLength), 35);
}

TEST(ReadMetadata, RawMovieIsAKindOfItsOwn) {
  Or3Options options;
  options.movie = true;
  options.frames = 2;
  const PhotoFile file = Or3Photo(options);
  const Metadata read(file.bytes);
  ASSERT_EQ(read.status, 0);
  EXPECT_EQ(read.Number(kZelPropertyFileKind), 8u);
  ExpectPlace(read.Image(kZelPropertyImageArea), file.at("main"), 64, 48);
  // The reduced image of a movie is 8 wide, where the photo series above has 32.
  EXPECT_EQ(read.Image(kZelPropertyReducedImageArea).width, 8u);
}

TEST(ReadMetadata, AFilmBehindAnOr3PhotoIsNoPartOfIt) {
  HeifOptions boxes;
  boxes.majorBrand = "mp42";
  const std::vector<uint8_t> film = HeifBoxes(boxes).bytes;
  std::vector<uint8_t> file = Or3Photo().bytes;
  // The film's boxes follow directly on those of the photo. A reader that went on through them
  // would meet a second set of file boxes and might take its tracks for those of the photo.
  file.insert(file.end(), film.begin(), film.end());
  const Metadata read(file);
  EXPECT_EQ(read.status, 0);
  EXPECT_EQ(read.Image(kZelPropertyImageArea).width, 64u);
}

TEST(ReadMetadata, OrwNeedsTheLegacyEngine) {
  for (const bool nested : {false, true}) {
    OrwOptions options;
    options.nested = nested;
    const PhotoFile file = OrwPhoto(options);
    const Metadata without(file.bytes);
    // Without the engine the reading fails, yet what was found before that stays stored: the kind,
    // the model and the preview.
    EXPECT_EQ(without.status, kZelError_NotSupported);
    EXPECT_EQ(without.Number(kZelPropertyFileKind), 2u);
    EXPECT_EQ(without.Number(kZelPropertyModelID), options.modelID);
    ExpectPlace(without.Image(kZelPropertyPreviewImageArea), file.at("preview"), 160, 107);

    // Stands in for the engine and supplies the main image alone. The reader has to derive the
    // reduced image from it.
    SetLegacyParseDataSetup([](uint32_t model, CZelStream&, CZelPropertyContainer& data) -> ZelError {
      EXPECT_EQ(model, 0x80000168u);
      const ZelImageAreaRecord main{1, 12, 0, 100, 200, 640, 480, -9, 16, 624, 464};
      return data.SetPropertyData(kZelPropertyImageArea, 0, sizeof main, &main);
    });
    const Metadata with(file.bytes);
    // The setup holds for the whole process. It must be gone before the next round, which begins
    // by expecting a failure without it.
    SetLegacyParseDataSetup(nullptr);
    EXPECT_EQ(with.status, 0);
    const auto reduced = with.Image(kZelPropertyReducedImageArea);
    EXPECT_EQ(reduced.width, 80u);
    // The reduced image is an eighth of the main one: 640 / 8 = 80. The left edge of -9 becomes
    // -1.125 and is rounded towards zero, not down to -2.
    EXPECT_EQ(reduced.x, -1);
    EXPECT_EQ(LoadAs<uint16_t>(with.Bytes(kZelPropertyWhiteBalanceRecord).data() + 844), 2070);
  }
}

TEST(ReadMetadata, RefusalsHaveTheirCodes) {
  OrwOptions otherHeader, otherModel;
  otherHeader.headerSize = 25;
  otherModel.modelID = 0x80000169;
  Or3Options threeBrands, noFrameData;
  threeBrands.brands.push_back("mp42");
  noFrameData.timedMetadata = false;
  const std::string other = "XPDS and then something else";
  std::vector<uint8_t> cutOrw = OrwPhoto().bytes;
  cutOrw.resize(cutOrw.size() - 7);
  std::vector<uint8_t> longBlock = OrwPhoto().bytes;  // its properties reach past the end
  StoreAs<uint32_t>(longBlock.data() + longBlock.size() - 12, 100'000);
  struct Case {
    std::vector<uint8_t> bytes;
    uint32_t status, kind;
  };
  // A kind of 0xDEAD means that the file was refused before its kind was stored. An unknown model
  // and missing frame data are noticed later, so 2 and 7 are there. A file with no bytes or a
  // single one is no error: status and kind are both 0.
  for (const Case& c : {Case{OrwPhoto(otherHeader).bytes, 44, 0xDEAD}, Case{OrwPhoto(otherModel).bytes, 7, 2},
                        Case{cutOrw, 44, 0xDEAD}, Case{longBlock, 44, 0xDEAD},
                        Case{Or3Photo(threeBrands).bytes, 44, 0xDEAD}, Case{Or3Photo(noFrameData).bytes, 13, 7},
                        Case{{other.begin(), other.end()}, 7, 0xDEAD}, Case{{}, 0, 0}, Case{{'M'}, 0, 0}}) {
    const Metadata read(c.bytes);
    EXPECT_EQ(read.status, c.status);
    EXPECT_EQ(read.Number(kZelPropertyFileKind), c.kind);
  }
  // The missing frame data makes the reading fail, but the main image has been described by then.
  EXPECT_EQ(Metadata(Or3Photo(noFrameData).bytes).Image(kZelPropertyImageArea).width, 64u);
  const auto data = MakeZel<CZelParseData>();
  EXPECT_EQ(ZelReadFileMetadata(nullptr, data.get(), nullptr), kZelError_NullPointer);
}

TEST(ReadMetadata, FileIsReadTwiceWithTheSameResult) {
  const TemporaryFile file(Or2Photo(TurnedShot()).bytes, "twice.or2");
  const auto stream = file.stream();
  ASSERT_EQ(stream->Open(), 0);
  // Both reads use one stream that the caller has opened. The second must not depend on where the
  // first stopped, and neither may close the stream.
  const Metadata first(*stream), second(*stream);
  EXPECT_TRUE(stream->IsOpen());
  ASSERT_EQ(first.status, 0);
  EXPECT_EQ(second.status, 0);
  for (const CZelProperty& property : first.data->properties())
    EXPECT_EQ(first.Bytes(property.id), second.Bytes(property.id)) << std::hex << property.id;
  const auto path = second.Bytes(kZelPropertyImageFilePath);
  // The path is stored with two bytes a character and a closing zero of two bytes.
  EXPECT_EQ(path.size(), 2 * file.path().size() + 2);
}

TEST(ReadMetadata, BlocksInMemoryAreReadLikeFiles) {
  const ShotOptions shot = TurnedShot();
  PhotoFile blocks[] = {WriteTiff({MainIfd(shot)}), WriteTiff({ExifIfd(shot)}), WriteTiff({MakerNoteIfd(shot)})};
  // Type 0 is the main directory, 1 the Exif directory and 3 the maker note. Each comes as a TIFF
  // block of its own, so its offsets count from its own start.
  const uint32_t types[] = {0, 1, 3};
  uint32_t sizes[3];
  void* starts[3];
  for (int i = 0; i < 3; ++i) {
    sizes[i] = static_cast<uint32_t>(blocks[i].bytes.size());
    starts[i] = blocks[i].bytes.data();
  }
  // An empty file reads without error and leaves a container into which the blocks can then be
  // read.
  Metadata read({});
  EXPECT_EQ(ZelReadMetadataFromBuffer(3, types, sizes, starts, read.data.get()), 0);
  ExpectShot(read, shot);
  const uint32_t records = 4;
  EXPECT_EQ(ZelReadMetadataFromBuffer(1, &records, sizes, starts, read.data.get()), kZelError_DataMissing);
  // No blocks at all is an error of its own, reported without a look at the arrays, which may be
  // null in that case.
  EXPECT_EQ(ZelReadMetadataFromBuffer(0, nullptr, nullptr, nullptr, read.data.get()), kZelError_PartMissing);
  EXPECT_EQ(ZelReadMetadataFromBuffer(3, types, sizes, starts, nullptr), kZelError_NullPointer);
}
