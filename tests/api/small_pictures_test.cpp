// The smaller pictures of a file. Asked for as the header says, each shows what the full view shows at its size.
#include <numeric>

#include "platform/heif/heif_writer.h"
#include "proc/colour/heif_planes.h"
#include "tests/api/laws/host.h"
#include "tests/support/raw_photo.h"

namespace zel::test::laws {
namespace {

// Prints one pattern into JPEG, TIFF, HEIF, OR2, OR3 and RAW movie files and compares the smaller
// pictures that the engine gives of them with the full view. Print makes the pixels, a function
// for each format wraps them, and Kinds lists the files with what the tests must know of each.
// Develop and InTwoLevels turn an opened photo into a Picture, which carries the error if a call
// failed. MeanDifference measures in steps of 8 bits, so the limits of 1 to 4 leave room for
// rounding and scaling.
constexpr tagZelSize kWhole{640, 480};

// Cells of a fine pattern, as small as print; red grows to the right and blue downwards.
std::vector<uint16_t> Print(tagZelSize size) {
  // The number of cells is fixed and their size follows the picture: 16 x 16 pixels at 640 x 480,
  // 4 x 4 at 160 x 120. So prints of different sizes show the same scene and can stand for one
  // another.
  constexpr uint32_t kAcross = 40, kDown = 30;
  std::vector<uint16_t> pixels;
  for (uint32_t y = 0; y < size.height; ++y)
    for (uint32_t x = 0; x < size.width; ++x) {
      const uint32_t column = x * kAcross / size.width, row = y * kDown / size.height;
      // The product wraps at 32 bits and only its top bit is kept, so ink is 0 or 1 without a
      // visible order, yet the same in each run and at each size.
      const uint32_t ink = (column * 73 + row * 151) * 2654435761U >> 31;
      // The codes stay within 8 bits: the largest is the blue of the last row with ink, 50 + 3 *
      // 29 + 90 = 227. Times 257 it fills 16 bits, as 255 would become 65535.
      for (const uint32_t code : {50 + 2 * column, 60U, 50 + 3 * row})
        pixels.push_back(static_cast<uint16_t>((code + 90 * ink) * 257));
    }
  return pixels;
}

Bytes PrintAsJpeg(tagZelSize size) {
  const std::vector<uint16_t> pixels = Print(size);
  Bytes blueFirst(pixels.size());
  // Swaps red and blue within each pixel: the index i reads from i + 2, i or i - 2 when i % 3 is
  // 0, 1 or 2. A sample is its code times 257, so the upper byte is the code again.
  for (size_t i = 0; i < pixels.size(); ++i) blueFirst[i] = static_cast<uint8_t>(pixels[i + 2 - 2 * (i % 3)] >> 8);
  return CompressJpeg(blueFirst, size.width, size.height, {.quality = 97});
}

std::string Text(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

std::string JpegWith(tagZelSize thumbnail, std::vector<uint32_t> toldSize = {}) {
  JpegOptions options;
  options.shot = ShotOf(kWhole.width, kWhole.height);
  options.shot.toldSize = std::move(toldSize);
  options.picture = PrintAsJpeg(kWhole);
  // A width of 0, as {} gives, means a file without a thumbnail.
  options.withThumbnail = thumbnail.width != 0;
  if (options.withThumbnail) options.thumbnail = PrintAsJpeg(thumbnail);
  return Text(JpegPhoto(options).bytes);
}

std::string Tiff() {
  ByteWriter samples;
  for (const uint16_t sample : Print(kWhole)) samples.Put(sample);
  Ifd ifd;
  // All the rows make one strip, uncompressed and with 16 bits for each colour, so the samples can
  // be written one after another as Print gives them.
  ifd.Long(256, {kWhole.width}).Long(257, {kWhole.height}).Short(258, {16, 16, 16}).Short(259, {1}).Short(262, {2});
  ifd.Short(277, {3}).Long(278, {kWhole.height}).Short(284, {1}).Data("main", 273, 279, samples.Take());
  return Text(WriteTiff({ifd}).bytes);
}

std::string Heif(bool withThumbnail) {
  const auto pictureOf = [](tagZelSize size) {
    const auto image = CZelImage::CreateUncleared(size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    const std::vector<uint16_t> pixels = Print(size);
    // Takes the pixels apart into one plane for each colour: the sample c of the pixel at x, y
    // stands at (y * width + x) * 3 + c in the print.
    for (uint32_t c = 0; c < 3; ++c)
      for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x)
          image->Samples<uint16_t>(c)[static_cast<int32_t>(y)][x] = pixels[(size_t{y} * size.width + x) * 3 + c];
    return *ToHeifPicture(*image);
  };
  const ShotOptions shot = ShotOf(kWhole.width, kWhole.height);
  HeifContent content;
  content.primary = pictureOf(kWhole);
  if (withThumbnail) content.thumbnail = pictureOf({160, 120});
  content.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  // The writer takes a path, so the bytes make their way through a file and are read back from it.
  const TemporaryFolder folder;
  EXPECT_TRUE(WriteHeifFile(folder.wide("photo.hif"), content));
  return folder.Read("photo.hif");
}

ShotOptions RawShot(const Sensor& sensor = {}) {
  ShotOptions shot = ShotOf(kWhole.width, kWhole.height, sensor);
  // The preview, the thumbnail and the RAW samples all come from the same pattern, so each can be
  // compared with the others.
  shot.preview = PrintAsJpeg(kWhole);
  shot.thumbnail = PrintAsJpeg({160, 120});
  return shot;
}

std::string Or2(const ShotOptions& shot = RawShot()) {
  const std::vector<uint16_t> pixels = Print(kWhole);
  return Text(
      Or2Photo(shot, MosaicOf(pixels, kWhole.width, kWhole.height), ThumbnailOf(pixels, kWhole.width, kWhole.height))
          .bytes);
}

// Another program has put a smaller preview and a larger thumbnail in; the file goes on telling the old sizes.
std::string Or2WithReplacedPictures() {
  ShotOptions shot = RawShot();
  // Both become 320 x 240: the preview has half its usual width, the thumbnail twice its own. The
  // width and height in the shot stay as RawShot has set them.
  shot.preview = PrintAsJpeg({kWhole.width / 2, kWhole.height / 2});
  shot.thumbnail = PrintAsJpeg({320, 240});
  return Or2(shot);
}

std::string Or3() {
  constexpr tagZelSize kHalf{kWhole.width / 2, kWhole.height / 2};
  Or3Options options;
  options.shot = RawShot();
  options.mosaic = MosaicOf(Print(kWhole), kWhole.width, kWhole.height);
  // Printed anew at 320 x 240 and not scaled down, so its cells are 8 pixels wide with edges as
  // sharp as those of the large mosaic.
  options.reduced = MosaicOf(Print(kHalf), kHalf.width, kHalf.height);
  return Text(Or3Photo(options).bytes);
}

std::string Movie() {
  // The samples are divided by 4 below, and a black level other than 0 would be divided with them
  // and no longer fit the sensor of the shot. Shot and mosaic therefore get this same sensor.
  constexpr Sensor kSensor{.black = 0};
  Or3Options options;
  options.shot = RawShot(kSensor);
  options.movie = true;
  options.depth = 12;
  options.mosaic = MosaicOf(Print(kWhole), kWhole.width, kWhole.height, kSensor);
  for (uint16_t& sample : options.mosaic) sample = static_cast<uint16_t>(sample / 4);
  return Text(Or3Photo(options).bytes);
}

struct SmallPictures : Started {
  struct Kind {
    const char* name;
    const char* fileName;
    std::string bytes;
    // RAW files are compared without sharpening and are left out where files that cannot be
    // developed are tried. Only the movie is marked as having no preview.
    bool raw = false, hasPreview = true;
  };
  // Each call builds all twelve files again, so a test that changes an opened photo leaves nothing
  // behind for the next.
  static std::vector<Kind> Kinds() {
    return {{"JPEG with a thumbnail", "photo.jpg", JpegWith({160, 120})},
            {"JPEG with a large thumbnail", "photo.jpg", JpegWith({320, 240})},
            {"JPEG without a thumbnail", "photo.jpg", JpegWith({})},
            {"JPEG that was larger once", "photo.jpg", JpegWith({160, 120}, {1800, 1800})},
            {"JPEG that was smaller once", "photo.jpg", JpegWith({160, 120}, {300, 300})},
            {"TIFF", "photo.tif", Tiff()},
            {"HEIF with a thumbnail", "photo.hif", Heif(true)},
            {"HEIF without a thumbnail", "photo.hif", Heif(false)},
            {"OR2", "photo.or2", Or2(), true},
            {"OR2 with replaced pictures", "photo.or2", Or2WithReplacedPictures(), true},
            {"OR3", "photo.or3", Or3(), true},
            {"RAW movie", "movie.mov", Movie(), true, false}};
  }
};

Picture Develop(const OpenedPhoto& photo, kZelImageSrc source, tagZelRect rect = {}, tagZelSize size = {}) {
  Handle image;
  const ZelError error = ZelProcessImageEx(photo.server, source, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                           rect, size, nullptr, &image);
  return error == kZelError_None ? Picture::Of(image) : Picture{error, 0, 0, 0, {}};
}

Picture InTwoLevels(const OpenedPhoto& photo, kZelImageSrc source,
                    kZelProcessSequenceType sequence = kZelProcessSequenceType_FastPreview) {
  Handle first, second;
  // The second level works on the image of the first and not on the photo alone. If the first
  // fails, the second is not tried and the first error is the one that is told.
  ZelError error = ZelProcessImageEx(photo.server, source, sequence, kZelProcessLV_1st, {}, {}, nullptr, &first);
  if (error == kZelError_None)
    error = ZelProcessImageWithImageEx(photo.server, first, sequence, kZelProcessLV_2nd, {}, {}, nullptr, &second);
  return error == kZelError_None ? Picture::Of(second) : Picture{error, 0, 0, 0, {}};
}

// The part has to lie within the picture, as nothing is clipped here. A picture that failed gives
// no rows and hands on its error.
Picture CutOut(const Picture& whole, const tagZelRect& part) {
  Picture cut{whole.error, part.width, part.height, whole.colorSpace, {}};
  for (int32_t y = part.y; whole && y < part.y + part.height; ++y) {
    const auto row = whole.samples.begin() + 3 * (y * whole.width + part.x);
    cut.samples.insert(cut.samples.end(), row, row + 3 * part.width);
  }
  return cut;
}

double MeanDifference(const Picture& a, const Picture& b) {
  // 255 is the largest difference there can be, so a failed picture or one with another number of
  // samples misses each limit in these tests.
  if (!a || !b || a.samples.size() != b.samples.size()) return 255;
  double sum = 0;
  for (size_t i = 0; i < a.samples.size(); ++i) sum += std::abs(a.samples[i] - b.samples[i]) / 257.0;
  return sum / static_cast<double>(a.samples.size());
}

}  // namespace

TEST_F(SmallPictures, ShowWhatTheFullViewShowsAtTheirSize) {
  constexpr uint32_t kOnlyTurned = static_cast<uint32_t>(-5);
  for (const Kind& kind : Kinds())
    for (const auto& [orientation, fine] : {std::pair{0u, 0.0}, {270u, -5.0}})
      for (const auto& [source, sizeId] : {std::pair{kZelImageSrc_Thumbnail, kZelPropertyThumbnailSize},
                                           {kZelImageSrc_Preview, kZelPropertyPreviewSize},
                                           {kZelImageSrc_DCFThumbnail, kZelPropertyDCFThumbnailSize}}) {
        const bool embedded = source != kZelImageSrc_Thumbnail;
        if (source == kZelImageSrc_Preview && !kind.hasPreview) continue;
        SCOPED_TRACE(testing::Message() << kind.name << ", source " << source << ", " << orientation << " + " << fine);
        OpenedPhoto photo(kind.bytes, kind.fileName);
        if (kind.raw) {
          ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, 0.0), kZelError_None);
        }
        ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
        ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, fine), kZelError_None);
        tagZelSize size{};
        // The size is asked for before anything is developed, and the picture must then have it
        // without being told. Naming that size must change nothing.
        ASSERT_EQ(ZelGetPropertyData(photo.server, sizeId, embedded ? kOnlyTurned : 0, sizeof size, &size),
                  kZelError_None);
        const Picture picture = Develop(photo, source);
        ASSERT_EQ(picture.error, kZelError_None);
        ASSERT_EQ(picture.width, static_cast<int32_t>(size.width));
        ASSERT_EQ(picture.height, static_cast<int32_t>(size.height));
        EXPECT_TRUE(AreSame(picture, Develop(photo, source, {}, size)));
        if (!embedded) {
          EXPECT_LT(MeanDifference(InTwoLevels(photo, source), picture), 3);
        }
        // Deliberately off the centre: of 160 x 120 pixels it takes 80 x 30 from 40, 60. A wrong
        // origin or exchanged sides would show as a difference.
        const tagZelRect part{picture.width / 4, picture.height / 2, picture.width / 2, picture.height / 4};
        EXPECT_LT(MeanDifference(Develop(photo, source, part), CutOut(picture, part)), 1);
        if (embedded) {
          // An embedded picture is turned by the 270 but not straightened by the -5, so the full
          // view has to give up the -5 before the two can agree.
          ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, 0.0), kZelError_None);
        }
        // Straightened, the smallest are sampled between 80 x 60 pixels.
        EXPECT_LT(MeanDifference(picture, Develop(photo, kZelImageSrc_FullView, {}, size)), 4);
      }
}

// Each level does its own part of the work, and none does it twice.
TEST_F(SmallPictures, AreTheSameInTwoLevels) {
  for (const auto& [name, bytes] : {std::pair{"photo.jpg", JpegWith({160, 120})}, {"photo.or2", Or2()}}) {
    const OpenedPhoto photo(bytes, name);
    // Work that is left out or done twice shows in these two settings: a turn of 90 done twice
    // would be 180.
    ASSERT_EQ(Set(photo.server, kZelPropertyColorSpace, uint32_t{kZelColorSpace_AppleRGB}), kZelError_None);
    ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
    for (const auto source : {kZelImageSrc_Thumbnail, kZelImageSrc_Preview, kZelImageSrc_DCFThumbnail})
      for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_RGBClick})
        EXPECT_LT(MeanDifference(InTwoLevels(photo, source, sequence), Develop(photo, source)), 1)
            << name << ", source " << source << ", work " << sequence;
  }
}

// The full view lifts its shadows place by place, a thumbnail by a curve.
TEST_F(SmallPictures, ShowTheLightOfTheSettings) {
  const OpenedPhoto photo(Or2(), "photo.or2");
  const auto brightness = [&](kZelImageSrc source) {
    const Picture picture = Develop(photo, source);
    return std::accumulate(picture.samples.begin(), picture.samples.end(), 0.0) /
           static_cast<double>(picture.samples.size());
  };
  const double plain = brightness(kZelImageSrc_FullView), plainThumbnail = brightness(kZelImageSrc_Thumbnail);
  for (const auto& [id, value] : {std::pair{kZelPropertyShadow, 4.0},
                                  {kZelPropertyShadow, -4.0},
                                  {kZelPropertyHighlight, 4.0},
                                  {kZelPropertyExposureCompensation, -1.0}}) {
    ASSERT_EQ(Set(photo.server, id, value), kZelError_None);
    // Compares changes and not brightness itself: what the setting does to the thumbnail, divided
    // by what it does to the full view, must lie between 0.7 and 1.3. So the two must move in the
    // same direction and about as far.
    EXPECT_NEAR((brightness(kZelImageSrc_Thumbnail) - plainThumbnail) / (brightness(kZelImageSrc_FullView) - plain), 1,
                0.3)
        << std::hex << id << " " << value;
    // Each setting is measured alone against the plain pictures, so it has to go back before the
    // next.
    ASSERT_EQ(Set(photo.server, id, 0.0), kZelError_None);
  }
}

// A file that the engine cannot develop shows one of them in the place of whatever is asked for.
TEST_F(SmallPictures, StandInAtTheSamePlaces) {
  for (const Kind& kind : Kinds())
    for (const auto source : {kZelImageSrc_FullView, kZelImageSrc_Thumbnail, kZelImageSrc_DCFThumbnail}) {
      if (kind.raw) continue;
      SCOPED_TRACE(testing::Message() << kind.name << ", source " << source);
      OpenedPhoto photo(kind.bytes, kind.fileName);
      const int32_t width = source == kZelImageSrc_FullView ? 640 : Develop(photo, source).width,
                    height = width * 3 / 4;
      // The right half, between a quarter and three quarters of the height; for the full view that
      // is 320 x 240 from 320, 120. It has the shape 4:3 again, so 80 x 60 scales both sides
      // alike.
      const tagZelRect part{width / 2, height / 4, width / 2, height / 2};
      const Picture expected = Develop(photo, source, part, {80, 60});
      // The expected picture must be taken before this, as from here on the photo counts as one
      // that cannot be developed.
      ASSERT_EQ(Set(photo.server, kZelPropertyDevelopSupported, 0u), kZelError_None);
      EXPECT_LT(MeanDifference(Develop(photo, source, part, {80, 60}), expected), 4);
    }
}

}  // namespace zel::test::laws
