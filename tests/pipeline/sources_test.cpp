// Sources other than JPEG files: TIFF and HEIF files, and the pictures that RAW files carry for quick looks.
#include <gtest/gtest.h>

#include "platform/heif/heif_writer.h"
#include "proc/colour/hdr_levels.h"
#include "proc/colour/heif_planes.h"
#include "tests/pipeline/develop_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

using Image = ZelRef<CZelImage>;

// DamagedRecordsAreHarmless tries each of these on each file and passes over those for which
// GetPropertyData gives an error.
constexpr ZelPropertyID kAreas[] = {kZelPropertyThumbnailImageArea, kZelPropertyPreviewImageArea,
                                    kZelPropertyReducedImageArea, kZelPropertyImageArea, kZelPropertyFullImageArea};

}  // namespace

// Develops the same TIFF twice with one run. The decoding sequence is held against the bytes of
// the file, and the normal sequence against that decoded picture, so with the run's default values
// the later steps may change nothing.
TEST(TiffDevelop, SamplesComeBackAsStored) {
  for (const uint32_t bits : {8u, 16u}) {
    TiffPictureOptions options;
    options.width = 33, options.height = 21, options.bits = bits;
    const PhotoFile file = TiffPicture(options);
    DevelopRun run(file.bytes);
    run.values.sequenceType = kZelProcessSequenceType_Decode;
    Image image, developed;
    ASSERT_EQ(run.Process(image), kZelError_None) << bits;
    ASSERT_EQ(image->bitsPerSample, 16u);
    ASSERT_EQ(image->width, 33u);
    // This pointer walks through the samples once and is not set back at a new row, so the loops
    // must keep the order row, column, channel. Rows in the file follow each other without a gap,
    // while those of the image lie rowBytes apart.
    const uint8_t* stored = file.bytes.data() + file.at("main").offset;
    for (uint32_t y = 0; y < 21; ++y) {
      for (uint32_t x = 0; x < 33; ++x) {
        for (uint32_t c = 0; c < 3; ++c, stored += bits / 8) {
          // Samples of 8 bits move to the upper byte and leave the lower one zero: 0xAB becomes
          // 0xAB00, not 0xABAB. Those of 16 bits have their low byte first, so the bytes 34 12
          // give 0x1234.
          const uint32_t expected = bits == 8 ? *stored << 8 : stored[0] | stored[1] << 8;
          const uint8_t* at = image->GetChannelPointerByCode(kZelChannel_Red + c) + size_t{y} * image->rowBytes;
          ASSERT_EQ(reinterpret_cast<const uint16_t*>(at)[x], expected) << bits << ": " << x << ", " << y;
        }
      }
    }
    run.values.sequenceType = kZelProcessSequenceType_Normal;
    ASSERT_EQ(run.Process(developed), kZelError_None);
    ExpectSameImage(*developed, *image);
  }
}

// Codes a sample picture into a HEIF file and develops it, first with the default values and then
// with hdrSubMode 2, which must also hand out a record of the brightness.
TEST(HeifDevelop, TheCodedPictureComesBack) {
  const auto written = SampleImage({320, 240});
  const TemporaryFile file({}, "picture.hif");
  const ShotOptions shot;
  HeifContent content;
  content.primary = *ToHeifPicture(*written);
  content.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  ASSERT_TRUE(WriteHeifFile(file.path(), content));
  DevelopRun run(ZelRef<CZelStream>(file.stream()));
  Image image;
  ASSERT_EQ(run.Process(image), kZelError_None);
  ASSERT_EQ(image->width, 320u);
  ASSERT_EQ(image->height, 240u);
  EXPECT_EQ(image->hdrMode, 1u);
  // Differences are divided by 256, which brings 16-bit samples to 8-bit steps. The limit of 8 is
  // thus a mean over 230400 samples, and single ones may be further off.
  double sum = 0;
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < 240; ++y)
      for (uint32_t x = 0; x < 320; ++x)
        sum += std::abs(static_cast<double>(SampleAt(*image, x, y, c)) - SampleAt(*written, x, y, c)) / 256;
  EXPECT_LT(sum / (3 * 320 * 240), 8);  // coding with loss, at half the colour samples
  EXPECT_FALSE(run.images);

  // Who shows the picture with its full range learns how bright it is.
  constexpr uint32_t kPeak = 40000;
  // The peak is set on the parsed file, not written into it. It must then turn up twice: in the
  // image itself and in the record that comes with it.
  EXPECT_EQ(run.parse().SetPropertyData(kZelPropertyHDRPeakCode, 0, sizeof kPeak, &kPeak), kZelError_None);
  run.values.hdrSubMode = 2;
  ASSERT_EQ(run.Process(image), kZelError_None);
  EXPECT_EQ(image->hdrPeakCode, kPeak);
  ASSERT_TRUE(run.images);
  ASSERT_EQ(run.images->Count(), 1u);
  ZelHdrImageRecord record{};
  EXPECT_EQ((*run.images->begin())->GetPropertyData(kZelPropertyRunHDRInformation, 0, sizeof record, &record),
            kZelError_None);
  EXPECT_EQ(record.maxCode, static_cast<int32_t>(kPeak));
}

TEST(EmbeddedPictures, PreviewsAndThumbnailsOfRawFiles) {
  const struct {
    PhotoFile file;
    kZelImageSrc source;
    ZelError error;
  } cases[] = {{Or2Photo(), kZelImageSrc_Preview, kZelError_None},
               {Or2Photo(), kZelImageSrc_DCFThumbnail, kZelError_None},
               {Or3Photo(), kZelImageSrc_Preview, kZelError_None},
               {Or3Photo(), kZelImageSrc_DCFThumbnail, kZelError_None},
               {TiffRawPhoto(), kZelImageSrc_DCFThumbnail, kZelError_NotSupported}};
  for (const auto& [file, source, error] : cases) {
    DevelopRun run(file.bytes);
    run.values.imageSource = source;
    run.values.sequenceType = kZelProcessSequenceType_Decode;
    Image image;
    EXPECT_EQ(run.Process(image), error) << source;
    // An image must come exactly when there is no error, so the refused thumbnail of the last case
    // has to leave the reference empty.
    EXPECT_EQ(static_cast<bool>(image), error == kZelError_None);
    if (image) {
      EXPECT_EQ(image->bitsPerSample, 8u);
    }
  }
}

TEST(EmbeddedPictures, TheOldestRawFilesKeepPlainTriples) {
  const PhotoFile file = TiffRawPhoto();
  DevelopRun run(file.bytes);
  run.values.imageSource = kZelImageSrc_Preview;
  run.values.sequenceType = kZelProcessSequenceType_Decode;
  Image image;
  ASSERT_EQ(run.Process(image), kZelError_None);
  ASSERT_EQ(image->width, 160u);
  // The preview lies in the file without coding, three bytes to a pixel and 160 pixels to a row.
  // The lambda below turns each triple round: for x 1 and y 0, channel 0 reads byte 5 and channel
  // 2 reads byte 3.
  const uint8_t* stored = file.bytes.data() + file.at("preview").offset;
  EXPECT_EQ(
      Compare(*image, [&](uint32_t x, uint32_t y, uint32_t c) { return stored[(y * 160 + x) * 3 + 2 - c]; }).largest,
      0);
}

// Places and sizes come from the file: any number must give a code or a picture, and no read beside the data.
TEST(EmbeddedPictures, DamagedRecordsAreHarmless) {
  for (const PhotoFile& file : {Or2Photo(), Or3Photo(), JpegPhoto()}) {
    for (const kZelImageSrc source :
         {kZelImageSrc_FullView, kZelImageSrc_Thumbnail, kZelImageSrc_Preview, kZelImageSrc_DCFThumbnail}) {
      for (const ZelPropertyID id : kAreas) {
        // Each property gets a run of its own, so the damage to one record does not reach the
        // tests of the next.
        DevelopRun run(file.bytes);
        run.values.imageSource = source;
        std::array<uint32_t, sizeof(ZelImageAreaRecord) / 4> words{};
        if (run.parse().GetPropertyData(id, 0, sizeof words, words.data()) != kZelError_None) continue;
        // Damage starts at the third word and leaves the first two as they were. Each round copies
        // the whole record again, so just one word is wrong at a time.
        for (size_t word = 2; word < words.size(); ++word) {
          // The ends of the signed and unsigned ranges are where sums wrap: 0xFFFFFFFF plus 1 is 0
          // in 32 bits, which a plain check of place plus size would let through.
          for (const uint32_t value : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
            auto damaged = words;
            damaged[word] = value;
            (void)run.parse().SetPropertyData(id, 0, sizeof damaged, damaged.data());
            // A new reference for each round, as a picture left from the round before would pass
            // for a result of this one.
            Image image;
            const ZelError error = run.Process(image, {40, 30}, {0, 0, 40, 30});
            EXPECT_EQ(error == kZelError_None, static_cast<bool>(image)) << std::hex << id << " " << word;
          }
        }
      }
    }
  }
}
