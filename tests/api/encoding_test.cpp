// Pictures written by hosts: which file, with which metadata.
#include <dlfcn.h>
#include <malloc.h>

#include <filesystem>

#include "core/text.h"
#include "image/image.h"
#include "platform/heif/heif_items.h"
#include "platform/heif/heif_reader.h"
#include "platform/heif/heif_writer.h"
#include "proc/colour/heif_planes.h"
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

using namespace zel;
using namespace zel::test;
namespace fs = std::filesystem;

namespace {

// Gives each test a folder that is empty at the start and gone at the end. The tests write
// pictures into it and then read them back, by opening them as a photo or by looking into the HEIF
// file.
struct Encoding : Started {
  void SetUp() override {
    Started::SetUp();
    fs::create_directories(folder);
  }
  void TearDown() override {
    fs::remove_all(folder);
    Started::TearDown();
  }
  // The process number keeps test programs that run side by side out of each other's folder.
  const fs::path folder = fs::temp_directory_path() / ("encoding" + std::to_string(getpid()));
};

// Each channel rises at its own rate from left to right, so swapped channels show. Sample (10, 2)
// of channel 1 is 10 * 2 * 8 + 200 = 360. In a picture of 2000 x 400 the sums pass 65535 and wrap;
// the test that uses it compares sizes alone.
CZelImage::Ref Gradient(tagZelSize size) {
  auto image = CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  for (int c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < size.height; ++y)
      for (uint32_t x = 0; x < size.width; ++x)
        image->Samples<uint16_t>(c)[y][x] = static_cast<uint16_t>(x * (c + 1) * 8 + y * 100);
  return image;
}

// A HEIF photo, developed whatever fresh memory holds; null where that is refused.
ZelRef<CZelImage> DevelopWithAnyMemory(OpenedPhoto& photo, const std::string& bytes) {
  photo.folder.Write("photo.hif", bytes);
  ZelRef<CZelImage> images[2];
  for (const int i : {0, 1}) {
    // Opened anew for each round, so the second picture is decoded again and not taken from what
    // the first round left.
    photo.Open("photo.hif");
    // Makes malloc fill new blocks with a pattern that depends on this number. Bytes that are read
    // without having been written then differ between the two rounds.
    mallopt(M_PERTURB, i == 0 ? 0x11 : 0xA7);
    ZelError error = kZelError_None;
    images[i] = photo.Develop({}, nullptr, &error);
  }
  // The setting holds for the whole process, so it is switched off before other tests run.
  mallopt(M_PERTURB, 0);
  // Whether a photo is refused must not depend on old memory either.
  EXPECT_EQ(!images[0], !images[1]);
  if (!images[0] || !images[1]) return {};
  for (int c = 0; c < 3; ++c) ExpectSamePicture(images[0]->Samples<uint16_t>(c), images[1]->Samples<uint16_t>(c));
  return images[0];
}

}  // namespace

TEST_F(Encoding, WritesExactlyTheNamedFile) {
  fs::path deep = folder;
  // Five folder names of 60 letters with their separators make 305 characters, more than a path
  // buffer of 260 would hold, while each name stays within the limit of the file system.
  for (int i = 0; i < 5; ++i) deep /= std::string(60, static_cast<char>('a' + i));
  fs::create_directories(deep);
  const auto image = Gradient({64, 48});
  for (const auto& [name, format] :
       {std::pair("long.jpg", kZelEncodeFormat_JPEG), {"long.tif", kZelEncodeFormat_TIFF}}) {
    const std::u16string path = Widen((deep / name).string());
    ASSERT_GT(path.size(), 300u);
    EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, format, 15, path.c_str()), kZelError_None);
    EXPECT_GT(fs::file_size(deep / name), 500u);
  }
  // Counts what lies in the whole tree: a path cut short on the way would leave a file under
  // another name.
  size_t files = 0;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) files += entry.is_regular_file();
  EXPECT_EQ(files, 2u);
  // A missing path and an empty one are told apart by their errors.
  EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_JPEG, 5, nullptr), kZelError_NullPointer);
  EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_JPEG, 5, u""), kZelError_NotInitialized);
  EXPECT_EQ(ZelEncodeImageEx(nullptr, nullptr, nullptr, kZelEncodeFormat_JPEG, 5, 0, 0, nullptr, u"x"),
            kZelError_NotInitialized);
  const fs::path heif = folder / "a.heic";
  EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_HEIF, 5, Widen(heif.string()).c_str()),
            kZelError_NotSupported);
  // The refusal has to come before the file is created.
  EXPECT_FALSE(fs::exists(heif));
}

TEST_F(Encoding, TiffFilesTellAdobeRgb) {
  const auto image = Gradient({64, 48});
  // Opened with nothing in it, for the sake of its folder and server; the real file is written
  // into the folder later and opened then.
  OpenedPhoto photo("", "photo.tif");
  for (const uint32_t space : {kZelColorSpace_sRGB, kZelColorSpace_AdobeRGB}) {
    // The same picture is converted from round to round, so the second file is written from one
    // that was sRGB before.
    ASSERT_EQ(ZelConvertImageColorSpace(HandleOf(image.get()), static_cast<ZelColorSpace>(space)), kZelError_None);
    ASSERT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_TIFF, 5,
                             photo.folder.wide("photo.tif").c_str()),
              kZelError_None);
    photo.Open("photo.tif");
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyColorSpace), space);
  }
}

TEST_F(Encoding, ThumbnailsOfTiffFilesKeepFineLines) {
  // Eight times the width of the thumbnail, which is 160.
  constexpr tagZelSize kSize{1280, 960};
  const auto image = CZelImage::Create(kSize, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  // Diagonal stripes, two pixels dark and two light. An area of 8 x 8 holds as many dark as light
  // ones and averages 30000, while picking single pixels would give 0 or 60000.
  for (int c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < kSize.height; ++y)
      for (uint32_t x = 0; x < kSize.width; ++x) image->Samples<uint16_t>(c)[y][x] = (x + y) % 4 < 2 ? 0 : 60000;
  OpenedPhoto photo("", "photo.tif");
  ASSERT_EQ(
      ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_TIFF, 5, photo.folder.wide("photo.tif").c_str()),
      kZelError_None);
  photo.Open("photo.tif");
  ZelHandle developed = nullptr;
  ASSERT_EQ(ZelProcessImageEx(photo.server, kZelImageSrc_Thumbnail, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                              {}, {}, nullptr, &developed),
            kZelError_None);
  // Takes over the reference that came with the handle, so the picture is released at the end of
  // the test.
  const auto thumbnail = ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(developed)));
  ASSERT_EQ(thumbnail->ValidWidth(), 160u);
  for (const uint32_t x : {20u, 81u, 130u}) EXPECT_NEAR(thumbnail->Samples<uint16_t>(1)[60][x], 30000, 3000) << x;
}

TEST_F(Encoding, HeifFilesCarryRatingAndExif) {
  // A bare recipe stands in for the photo: the encoder is to take the rating from whatever object
  // it is given.
  Handle photo;
  ASSERT_EQ(ZelCreateRecipe(&photo), kZelError_None);
  ASSERT_EQ(Set(photo, kZelPropertyRating, int32_t{3}), kZelError_None);
  // One entry: the make "X".
  const uint8_t exif[] = {'I', 'I', 42, 0, 8, 0, 0, 0, 1, 0, 0x0F, 1, 2, 0, 2, 0, 0, 0, 'X', 0, 0, 0, 0, 0, 0, 0};
  const auto image = Gradient({1624, 64});
  const fs::path file = folder / "a.heic";
  const std::u16string path = Widen(file.string());
  ASSERT_EQ(ZelEncodeImageEx(photo, HandleOf(image.get()), nullptr, kZelEncodeFormat_HEIF, 5, 1, sizeof exif, exif,
                             path.c_str()),
            kZelError_None);
  const auto reader = HeifReader::Open(path);
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->width(), 1624u);
  EXPECT_EQ(reader->height(), 64u);
  EXPECT_EQ(reader->ThumbnailCount(), 2u);  // with the preview of a large picture
  const auto xmp = reader->XmpPacket();
  EXPECT_EQ(xmp.size(), 237u + 1 + 53);
  EXPECT_NE(std::string(xmp.begin(), xmp.end()).find("<xmp:Rating>3<"), std::string::npos);
  EXPECT_EQ(reader->AttributeBlock().size(), 39u);
  // The camera's block has to come back byte for byte, although the file also carries an Exif
  // block of its own.
  EXPECT_EQ(reader->CameraExifBlock(), std::vector<uint8_t>(std::begin(exif), std::end(exif)));
  EXPECT_FALSE(reader->ExifBlock().empty());
  // The source goes through the same conversion as in the encoder, so the difference that is left
  // comes from the lossy compression.
  const HeifPicture stored = reader->PrimaryPicture(), expected = *ToHeifPicture(*image);
  for (const uint32_t x : {100u, 800u, 1500u})
    for (int plane = 0; plane < 3; ++plane) {
      // The two colour planes have half the columns but all the rows: x = 800 is found in column
      // 400, still in row 32.
      const uint32_t column = plane ? x / 2 : x;
      EXPECT_NEAR(stored.planes[plane].Row(32)[column], expected.planes[plane].Row(32)[column], 8)
          << plane << ", " << x;
    }
}

TEST_F(Encoding, HeifFilesAreWrittenWhileAHostStartsAndEndsLibheif) {
  // Laid out like the error that heif_init returns by value; the function is looked up by name,
  // without the header of libheif.
  struct Answer {
    int code, detail;
    const char* text;
  };
  // A library is loaded once per process, so these calls reach the same libheif, with the same
  // count of starts and ends, as other code in the process that uses it.
  void* libheif = dlopen("libheif.so.1", RTLD_NOW);
  ASSERT_TRUE(libheif);
  const auto start = reinterpret_cast<Answer (*)(void*)>(dlsym(libheif, "heif_init"));
  const auto end = reinterpret_cast<void (*)()>(dlsym(libheif, "heif_deinit"));
  const auto image = Gradient({64, 48});
  const std::u16string path = Widen((folder / "a.heic").string());
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(start(nullptr).code, 0);
    // The host ends libheif right before the encoder needs it. The second round does the same
    // after a file has already been written, when the encoder may have set things up earlier.
    end();
    EXPECT_EQ(ZelEncodeImageEx(nullptr, HandleOf(image.get()), nullptr, kZelEncodeFormat_HEIF, 5, 0, 0, nullptr,
                               path.c_str()),
              kZelError_None);
  }
  dlclose(libheif);
}

// The decoder leaves out what it cannot make sense of.
TEST_F(Encoding, DamagedHeifPhotosShowNothingOfTheMemory) {
  const ShotOptions shot = ShotOf(640, 256);
  HeifContent content;
  content.primary = *ToHeifPicture(*Gradient({640, 256}));
  content.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  OpenedPhoto photo("", "photo.hif");
  ASSERT_TRUE(WriteHeifFile(photo.folder.wide("photo.hif"), content));
  const std::string bytes = photo.folder.Read("photo.hif");
  // The source looks at the string without owning it, so the string has to outlive it.
  MemorySource source{ByteView(bytes.data(), bytes.size())};
  const auto items = HeifItems::Read(source);
  // Where the coded bytes of the main picture begin in the file.
  const size_t picture = items->Find(items->primary)->extents.front().offset;
  int shown = 0;
  for (int bit = 0; bit < 16; ++bit) {  // of the head, which tells where the rows of blocks begin
    SCOPED_TRACE(bit);
    // A fresh copy each time, so a single bit differs from the sound file.
    std::string damaged = bytes;
    // Bit 10, for example, is found in the second of the two bytes, with the mask 1 << 2.
    damaged[picture + 7 + static_cast<size_t>(bit / 8)] ^= static_cast<char>(1 << bit % 8);
    // A refused photo counts as nothing shown and is no failure; the helper has already checked
    // that both rounds agree.
    shown += !!DevelopWithAnyMemory(photo, damaged);
  }
  // More than half of the 16 have to open, otherwise refusing all damaged photos would pass.
  EXPECT_GT(shown, 8);
}

// A picture that begins a part of a film stands alone, but has a place for references. The decoder fills in what they
// miss from old memory.
TEST_F(Encoding, DamagedHeifPhotosOfFilmsShowWhatStandsAlone) {
  std::vector<uint8_t> parameters = {
      0x00, 0x17, 0x40, 0x01, 0x0C, 0x01, 0xFF, 0xFF, 0x04, 0x08, 0x00, 0x00, 0x03, 0x00, 0x9D, 0x08, 0x00, 0x00, 0x03,
      0x00, 0x00, 0x1E, 0xBA, 0x02, 0x40, 0x00, 0x26, 0x42, 0x01, 0x01, 0x04, 0x08, 0x00, 0x00, 0x03, 0x00, 0x9D, 0x08,
      0x00, 0x00, 0x03, 0x00, 0x00, 0x1E, 0xB0, 0x20, 0x81, 0x04, 0xD9, 0x6E, 0xAA, 0xF2, 0x98, 0x04, 0x00, 0x00, 0x03,
      0x00, 0x04, 0x00, 0x00, 0x03, 0x00, 0x04, 0x20, 0x00, 0x06, 0x44, 0x01, 0xC1, 0x71, 0x81, 0x12};
  const std::vector<uint8_t> plain = {
      0x2A, 0x01, 0xAC, 0x04, 0xB6, 0x2B, 0xF0, 0x5C, 0xDE, 0x67, 0xDC, 0xA6, 0x91, 0xF0, 0x07, 0xD3, 0xC5,
      0x04, 0x96, 0x00, 0x2C, 0x47, 0x9D, 0x3E, 0x35, 0x9D, 0x3B, 0xBD, 0x92, 0x01, 0x71, 0xF6, 0x15, 0xA2,
      0x4E, 0x0B, 0x89, 0x33, 0xB9, 0x0B, 0xAF, 0x7F, 0xAA, 0x65, 0x18, 0x7C, 0x42, 0x8C, 0xCF, 0xFC, 0xBB,
      0xD1, 0x45, 0xD1, 0x1B, 0x91, 0x04, 0x77, 0xDA, 0x27, 0xFC, 0x6E, 0x95, 0x46, 0x72, 0x73, 0x3D, 0x6A,
      0xAB, 0x33, 0xB5, 0x2F, 0xBF, 0xAE, 0xB6, 0x73, 0xD3, 0x2B, 0x95, 0xD6, 0x0C, 0x7B, 0xD1, 0xC8, 0x3A,
      0x09, 0xAA, 0xF1, 0xDF, 0x1C, 0x09, 0x43, 0xAF, 0x44, 0x9F, 0x0A, 0x14};
  const std::vector<uint8_t> referring = {0x2A, 0x01, 0xA8, 0x04, 0xBE, 0x61, 0x0C, 0x7D, 0x4E, 0x92, 0x06, 0x84};
  OpenedPhoto photo("", "photo.hif");
  // Wraps one coded picture into a small HEIF file of 64 x 64 and develops it. The parameters are
  // captured by reference, so the change to them further down takes effect in the last call.
  const auto develop = [&](const std::vector<uint8_t>& unit) {
    HeifOptions options;
    options.width = options.height = 64;
    // The length in front of the picture is a single byte, which holds for pictures of up to 255
    // bytes.
    options.picture = {static_cast<uint8_t>(unit.size())};
    options.picture.insert(options.picture.end(), unit.begin(), unit.end());
    ByteWriter box(ByteOrder::Big);
    // The box counts itself: 4 bytes of size, 4 of name, 22 zeros, two single bytes and a count of
    // two bytes make 34, and the parameters follow.
    box.Put(static_cast<uint32_t>(34 + parameters.size())).PutText("hvcC").PutZeros(22).Put<uint8_t>(1);
    box.Put<uint8_t>(0).Put<uint16_t>(3).PutBytes(parameters);
    ByteWriter colours(ByteOrder::Big);
    // The size 19 is 4 + 4 + 4 for the size and the two names, three numbers of two bytes and one
    // last byte.
    colours.Put<uint32_t>(19).PutText("colrnclx").Put<uint16_t>(9).Put<uint16_t>(16).Put<uint16_t>(9).Put<uint8_t>(128);
    options.properties = {box.Take(), colours.Take()};
    const std::vector<uint8_t> bytes = HeifBoxes(options).bytes;
    return DevelopWithAnyMemory(photo, {bytes.begin(), bytes.end()});
  };
  const auto sound = develop(plain);
  ASSERT_TRUE(sound);
  // The damage begins at byte 40, so the first blocks of the picture are decoded from sound data.
  for (size_t at = 40; at < plain.size(); at += 5) {
    SCOPED_TRACE(at);
    std::vector<uint8_t> damaged = plain;
    damaged[at] ^= 0x10;
    const auto image = develop(damaged);
    ASSERT_TRUE(image);
    // The top left corner is coded before the damage and has to be the same as in the sound
    // picture. This also rules out passing by showing an empty one.
    for (uint32_t x = 0; x < 8; ++x) EXPECT_EQ(image->Samples<uint16_t>(1)[0][x], sound->Samples<uint16_t>(1)[0][x]);
  }
  // A picture that needs others has nothing to stand on here and has to be refused, not filled
  // from memory.
  EXPECT_FALSE(develop(referring));
  parameters[parameters.size() - 4] = 0xC7;  // three more bits stand in front of what tells that it refers to others
  EXPECT_FALSE(develop({0x2A, 0x01, 0xAD, 0x00, 0x97, 0xD8, 0x43, 0x1F, 0x53, 0xA4, 0x80, 0xC0, 0x84}));
}

TEST_F(Encoding, SmallVersionsShowTheValidPart) {
  const auto image = Gradient({2000, 400});
  const std::u16string path = Widen((folder / "a.heic").string());
  // Writes the same file again with another valid part and lists the sizes of the small versions
  // in it.
  const auto sizes = [&](uint32_t validWidth) {
    image->SetValidRect(100, 0, validWidth, 400);
    EXPECT_EQ(ZelEncodeImageEx(nullptr, HandleOf(image.get()), nullptr, kZelEncodeFormat_HEIF, 5, 0, 0, nullptr,
                               path.c_str()),
              kZelError_None);
    const auto reader = HeifReader::Open(path);
    std::vector<std::array<uint32_t, 2>> found(reader->ThumbnailCount());
    for (uint32_t i = 0; i < found.size(); ++i) EXPECT_TRUE(reader->ThumbnailSize(i, found[i][0], found[i][1]));
    return found;
  };
  using Sizes = std::vector<std::array<uint32_t, 2>>;
  // The valid part of 320 x 400 is brought down to 320 on its longer side: 400 becomes 320 and 320
  // becomes 256.
  EXPECT_EQ(sizes(320), (Sizes{{256, 320}}));  // a preview would be larger than the picture
  // 1640 x 400 gives 320 x 78, since 400 * 320 / 1640 is about 78. The whole picture of 2000 x 400
  // would give a height of 64. The preview is 1620 wide, and its height of about 395.1 is stored
  // as 396.
  EXPECT_EQ(sizes(1640), (Sizes{{320, 78}, {1620, 396}}));
}

// A develop gives the picture turned and cut; the camera's Exif data beside it must not do that again.
TEST_F(Encoding, AnExportedHdrPhotoOpensAsItWas) {
  constexpr tagZelSize kSize{256, 192};
  // Lies inside the picture upright as well as turned: it ends at 144 across and 128 down, within
  // 192 x 256.
  constexpr tagZelRect kPart{16, 32, 128, 96};
  // Orientations 6 and 8 swap width and height, 3 keeps them, and 1 is the case without a turn.
  // Byte order and cut vary along with them.
  for (const auto& [orientation, order, cut] : {std::tuple(1u, ByteOrder::Little, true),
                                                {3u, ByteOrder::Big, false},
                                                {6u, ByteOrder::Little, false},
                                                {8u, ByteOrder::Big, true}}) {
    SCOPED_TRACE(orientation);
    ShotOptions shot = ShotOf(kSize.width, kSize.height);
    shot.orientation = orientation;
    HeifContent content;
    content.primary = *ToHeifPicture(*Gradient(kSize));
    content.cameraExif =
        WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}, {order, order, {}}).bytes;
    const TemporaryFolder source;
    ASSERT_TRUE(WriteHeifFile(source.wide("photo.hif"), content));
    OpenedPhoto photo(source.Read("photo.hif"), "photo.hif");

    ZelHandle developed = nullptr;
    ASSERT_EQ(ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                cut ? kPart : tagZelRect{}, {}, nullptr, &developed),
              kZelError_None);
    // Keeps the developed picture alive: the plain handle is used again for the encoder below.
    const auto shown = ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(developed)));
    uint32_t type = 0, size = 0;
    // The size is asked for first, so that the buffer fits what the next call writes.
    ASSERT_EQ(ZelGetPropertySize(photo.server, kZelPropertyExifData, 0, &type, &size), kZelError_None);
    Bytes exif(size);
    ASSERT_EQ(ZelGetPropertyData(photo.server, kZelPropertyExifData, 0, size, exif.data()), kZelError_None);
    // The Exif data still tells the orientation of the shot, while the picture handed over is
    // already turned and cut.
    ASSERT_EQ(ZelEncodeImageEx(photo.server, developed, nullptr, kZelEncodeFormat_HEIF, 10, 1, size, exif.data(),
                               photo.folder.wide("exported.hif").c_str()),
              kZelError_None);

    photo.Open("exported.hif");
    const auto again = photo.Develop();
    ASSERT_TRUE(again);
    // With orientation 6 the shot of 256 x 192 is shown as 192 x 256. A second turn would swap the
    // sides again and fail here; a second turn by 180 degrees keeps the size and shows in the
    // samples.
    ASSERT_EQ(again->ValidWidth(), shown->ValidWidth());
    ASSERT_EQ(again->ValidHeight(), shown->ValidHeight());
    // Compression to HEIF loses a little, so samples may differ by up to 1000 of 65535.
    for (int c = 0; c < 3; ++c) ExpectSamePicture(again->Samples<uint16_t>(c), shown->Samples<uint16_t>(c), 1000);
  }
}
