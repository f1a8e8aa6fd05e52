/*
 * Builds small HEIF files from options, writes them to disk and compares the metadata read from
 * them with what was put in. The options place values in boxes, in an ordinary Exif block and in a
 * block of the camera, and the tests check which place wins and what happens when one lacks a
 * value. Reading goes through a temporary file, because the file kind stays unknown when the same
 * bytes come from memory. The Exif blocks are TIFF files made by the same writer that serves the
 * TIFF tests.
 */
#include "tests/container/file_metadata.h"

#include "platform/heif/heif_reader.h"

using namespace zel;
using namespace zel::test;

namespace {

// The temporary file is gone when this returns. The result stays usable because its values are
// held in its own data object.
Metadata Read(const HeifOptions& options) {
  const TemporaryFile file(HeifBoxes(options).bytes, "heif.heic");
  return Metadata(*file.stream());
}

// The block and the maker note inside it have separate byte orders, so a reader may not carry the
// order of one over to the other. The ISO speed and the lens name are values that the tests look
// for, and the second table holds a JPEG thumbnail found through tags 513 and 514.
std::vector<uint8_t> CameraExif(ByteOrder order, ByteOrder noteOrder) {
  ShotOptions shot;
  shot.iso = 1600;
  shot.order = order;
  shot.makerNoteOrder = noteOrder;
  shot.moreMakerNote.Text(0x0095, "Known 50 mm");
  return WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot))),
                    Ifd().Short(259, {6}).Data("thumbnail", 513, 514, GreyJpeg(160, 120))},
                   {order, noteOrder, {}})
      .bytes;
}

}  // namespace

TEST(HeifMetadata, BoxesTellSizeRatingModelAndPeak) {
  const Metadata read = Read({});
  ASSERT_EQ(read.status, 0);
  EXPECT_EQ(read.Number(kZelPropertyFileKind), 18u);
  EXPECT_EQ(read.Number(kZelPropertyRating), 4u);
  EXPECT_EQ(read.Number(kZelPropertyModelID), 0x80000424u);
  // Twelve bits are moved up to sixteen: 0x800 times 16 is 0x8000.
  EXPECT_EQ(read.Number(kZelPropertyHDRPeakCode), 0x8000u);  // 0x800 of 12 bits
  const auto main = read.Image(kZelPropertyImageArea);
  EXPECT_EQ(main.width, 32u);
  EXPECT_EQ(main.format, 8);
  EXPECT_EQ(read.Image(kZelPropertyThumbnailImageArea).width, 32u);  // the main image stands in for a thumbnail
  EXPECT_FALSE(read.Bytes(kZelPropertyImageFilePath).empty());
}

TEST(HeifMetadata, ExifBlockIsReadLikeThatOfAnyFile) {
  using enum ByteOrder;
  // Four pairs of byte orders, each in both places where a block can lie, make eight files.
  for (const auto& [order, noteOrder] : {std::pair{Little, Little}, {Big, Big}, {Big, Little}, {Little, Big}})
    for (const bool ofCamera : {false, true}) {
      HeifOptions options;
      options.withThumbnail = true;
      (ofCamera ? options.cameraExif : options.exif) = CameraExif(order, noteOrder);
      // Without this the box would name the model, and the check below would not show that the
      // maker note was read.
      options.modelID = 0;  // the maker note names the model
      const Metadata read = Read(options);
      ASSERT_EQ(read.status, 0);
      EXPECT_EQ(read.Number(kZelPropertyFileKind), 18u);
      EXPECT_EQ(read.Number(kZelPropertyISOSpeed), 1600u);
      EXPECT_EQ(read.Number(kZelPropertyModelID), 0x80000424u);
      // The whole block comes back byte for byte. Building it a second time for the comparison
      // works because the same options give the same bytes.
      EXPECT_EQ(read.Bytes(kZelPropertyExifData), CameraExif(order, noteOrder));
      EXPECT_EQ(read.Image(kZelPropertyThumbnailImageArea).width, 16u);
      for (const ZelPropertyID id : {kZelPropertyThumbnailImageArea, kZelPropertyReducedImageArea}) {
        const auto stored = read.Image(id);
        const std::vector<uint8_t> file = HeifBoxes(options).bytes, jpeg = GreyJpeg(160, 120);
        // Checked before the iterators are moved, since going beyond the end of the vector is
        // undefined. The offset counts from the start of the file and not from that of the Exif
        // block.
        ASSERT_LE(stored.offset + stored.size, file.size());
        const auto start = file.begin() + static_cast<ptrdiff_t>(stored.offset);
        EXPECT_EQ(std::vector<uint8_t>(start, start + static_cast<ptrdiff_t>(stored.size)), jpeg);
      }
    }
}

// The second picture differs in model, rating and orientation, so a value taken from the wrong
// picture shows up at once.
TEST(HeifMetadata, EachPictureOfAFileHasItsOwn) {
  ShotOptions shot;
  HeifOptions options, other;
  other.modelID = 0x80000421;
  other.rating = "1";
  options.cameraExif = CameraExif(ByteOrder::Little, ByteOrder::Little);
  shot.orientation = 6;
  other.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  options.others = {other};
  const Metadata read = Read(options);
  ASSERT_EQ(read.status, 0);
  // The second picture says 6, which must not leak into the first.
  EXPECT_EQ(read.Number(kZelPropertyOrientation), 0u);
  EXPECT_EQ(read.Number(kZelPropertyRating), 4u);
  EXPECT_EQ(read.Number(kZelPropertyModelID), 0x80000424u);

  // What it lacks: nobody has rated it, but it comes from the same camera.
  options.rating.clear();
  options.cameraExif.clear();
  const Metadata poor = Read(options);
  ASSERT_EQ(poor.status, 0);
  EXPECT_NE(poor.Number(kZelPropertyRating), 1u);
  // The first picture has no camera block any more, so this speed can only come from the second
  // one.
  EXPECT_EQ(poor.Number(kZelPropertyISOSpeed), shot.iso);
}

// The ordinary block supplies the date, while model and lens name still come from the camera's
// block, although the ordinary block has a make and a lens text of its own.
TEST(HeifMetadata, OtherProgramsCorrectTheBlockThatTheySee) {
  const auto exif = [](const char* date) {
    ShotOptions shot;
    shot.date = date;
    shot.make = "Ostra Cameras";
    return WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).Text(0xA434, "50 mm"))}).bytes;
  };
  HeifOptions options;
  options.cameraExif = CameraExif(ByteOrder::Little, ByteOrder::Little);
  // With two different dates, at least one must differ from the date in the camera's block, so the
  // check cannot pass by chance.
  for (const std::string date : {"2020:01:02 03:04:05", "2021:06:07 08:09:10"}) {
    options.exif = exif(date.c_str());
    const Metadata read = Read(options);
    // Nineteen characters and the closing zero make 20 bytes.
    EXPECT_EQ(read.Bytes(kZelPropertyCaptureDateText), std::vector<uint8_t>(date.c_str(), date.c_str() + 20));
    EXPECT_EQ(read.Number(kZelPropertyModelID), 0x80000424u);
    EXPECT_EQ(read.Text(kZelPropertyLensName), "Known 50 mm");
  }
}

// Without a model, or with another major brand, the file kind stays 0. A rating text of three
// digits is dropped alone and does not cost the file its kind.
TEST(HeifMetadata, WhatIsNoPhotoOfAKnownCameraStaysUnknown) {
  HeifOptions noModel, otherBrand, longRating;
  noModel.modelID = 0;
  otherBrand.majorBrand = "heic";
  longRating.rating = "100";
  EXPECT_EQ(Read(noModel).Number(kZelPropertyFileKind), 0u);
  EXPECT_EQ(Read(noModel).Number(kZelPropertyRating), 4u);  // what the boxes tell counts all the same
  EXPECT_EQ(Read(otherBrand).Number(kZelPropertyFileKind), 0u);
  const Metadata read = Read(longRating);
  EXPECT_EQ(read.Number(kZelPropertyFileKind), 18u);
  EXPECT_TRUE(read.Bytes(kZelPropertyRating).empty());
  EXPECT_EQ(Metadata(HeifBoxes({}).bytes).Number(kZelPropertyFileKind), 0u);  // needs a file
}
