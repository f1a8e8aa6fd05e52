/*
 * Exports pictures to real files and reads them back with libjpeg-turbo and libtiff, so the
 * encoder is not judged by its own reader. Write supplies fresh callbacks for one call of
 * ZelComplibEncodeImage. The later tests look at the file system: a failed export must leave the
 * old file untouched and nothing beside it, which FileCount shows, and a successful one keeps the
 * permissions and any link.
 */
#include "image/write_picture.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <tiffio.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <cmath>

#include "core/file_stream.h"
#include "tests/support/sample_image.h"
#include "tests/support/temporary_folder.h"

namespace {

constexpr uint32_t kJpeg = 1, kTiff = 16;

ZelError Write(const CZelImage& image, uint32_t format, uint32_t quality, const std::u16string& path,
               uint32_t colorSpace = 1) {
  ZelComplibEncodeCallbacks holder;
  ZelComplibInitEncodeCallback(holder, nullptr, 0);
  return ZelComplibEncodeImage(holder, &image, nullptr, colorSpace, format, quality, path);
}

size_t FileCount(const TemporaryFolder& folder) {
  // The empty braces make a default iterator, which is the end of a directory walk.
  return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(folder.path()), {}));
}

TEST(WritePicture, JpegOfEveryLayoutDecodesToThePicture) {
  const TemporaryFolder folder;
  // The two cases differ in model, order and depth at once, and the odd size 1001 x 667 does not
  // divide into whole JPEG blocks.
  for (const auto& [model, order, bits] : {std::tuple{kZelColorModel_RGB, kZelPixelOrder_Planar, 16U},
                                           {kZelColorModel_BGR, kZelPixelOrder_Interleaved, 8U}}) {
    const auto image = zel::test::SampleImage({1001, 667}, model, order, bits);
    ASSERT_EQ(Write(*image, kJpeg, 10, folder.wide("a.jpg")), kZelError_None);
    const std::string file = folder.Read("a.jpg");
    tjhandle decoder = tjInitDecompress();
    std::vector<uint8_t> pixels(1001 * 667 * 3);
    ASSERT_EQ(tjDecompress2(decoder, reinterpret_cast<const uint8_t*>(file.data()), file.size(), pixels.data(), 1001, 0,
                            667, model == kZelColorModel_RGB ? TJPF_RGB : TJPF_BGR, TJFLAG_ACCURATEDCT),
              0);
    tjDestroy(decoder);
    double sum = 0;
    for (uint32_t y = 0; y < 667; ++y) {
      for (uint32_t x = 0; x < 1001; ++x) {
        for (uint32_t c = 0; c < 3; ++c) {
          // A JPEG has 8 bits a sample, so 16 bit samples are compared by their high byte.
          const auto wanted = static_cast<int32_t>(zel::test::SampleAt(*image, x, y, c) >> (bits - 8));
          const double difference = pixels[(y * 1001 + x) * 3 + c] - wanted;
          sum += difference * difference;
        }
      }
    }
    // This is the signal to noise ratio in decibels. Above 33 means a mean squared error below
    // 65025 / 1995 = 32.6, or under 6 levels on average.
    EXPECT_GT(10 * std::log10(255.0 * 255.0 * pixels.size() / sum), 33);  // half of the colour of a noisy picture
    ASSERT_EQ(Write(*image, kJpeg, 5, folder.wide("a.jpg")), kZelError_None);
    EXPECT_LT(folder.Read("a.jpg").size(), file.size() / 2);
  }
  // Four exports went to the same name, so a second file could only be a leftover.
  EXPECT_EQ(FileCount(folder), 1U);
}

TEST(WritePicture, TiffKeepsEverySampleAndSaysWhatItsColoursMean) {
  const TemporaryFolder folder;
  for (const uint32_t bits : {8U, 16U}) {
    for (const uint32_t space : {1U, 2U}) {
      const auto image = zel::test::SampleImage({301, 200}, kZelColorModel_RGB, kZelPixelOrder_Planar, bits);
      ASSERT_EQ(Write(*image, kTiff, 10, folder.wide("a.tif"), space), kZelError_None);
      TIFF* tiff = TIFFOpen((folder.path() / "a.tif").c_str(), "r");
      ASSERT_NE(tiff, nullptr);
      uint32_t width = 0;
      uint16_t depth = 0;
      float resolution = 0, *white = nullptr;
      TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width);
      TIFFGetField(tiff, TIFFTAG_BITSPERSAMPLE, &depth);
      TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &resolution);
      EXPECT_EQ(width, 301U);
      EXPECT_EQ(depth, bits);
      EXPECT_EQ(resolution, 180);
      // The call returns 1 when the tag is present. Colour space 1 must not write a white point,
      // colour space 2 must.
      EXPECT_EQ(TIFFGetField(tiff, TIFFTAG_WHITEPOINT, &white), space == 2 ? 1 : 0);
      std::vector<uint16_t> row(301 * 3);
      for (uint32_t y = 0; y < 200; ++y) {
        ASSERT_EQ(TIFFReadScanline(tiff, row.data(), y), 1);
        for (uint32_t i = 0; i < 301 * 3; ++i) {
          // The buffer is sized for 16 bits; at 8 bits the same memory holds packed bytes and is
          // read as such.
          const uint32_t value = bits == 16 ? row[i] : reinterpret_cast<const uint8_t*>(row.data())[i];
          ASSERT_EQ(value, zel::test::SampleAt(*image, i / 3, y, i % 3));
        }
      }
      toff_t exif = 0;
      ASSERT_EQ(TIFFGetField(tiff, TIFFTAG_EXIFIFD, &exif), 1);
      // This makes the EXIF directory the current one, so the size, resolution and scanlines had
      // to be read before it.
      ASSERT_EQ(TIFFReadEXIFDirectory(tiff, exif), 1);
      uint16_t colour = 0;
      TIFFGetField(tiff, EXIFTAG_COLORSPACE, &colour);
      // In EXIF 1 stands for sRGB and 65535 for uncalibrated, in which case the gamma tag below
      // has to describe the colours.
      EXPECT_EQ(colour, space == 1 ? 1 : 65535);
      float gamma = 0;
      TIFFGetField(tiff, EXIFTAG_GAMMA, &gamma);
      // A missing tag leaves the variable alone, so the 0 it started with shows that no gamma was
      // written.
      EXPECT_EQ(gamma, space == 1 ? 0 : 2.2F);
      TIFFClose(tiff);
    }
  }
}

TEST(WritePicture, AFailedExportLeavesTheOldFileAndNothingElse) {
  const TemporaryFolder folder;
  folder.Write("old.jpg", "the old picture");
  ::chmod((folder.path() / "old.jpg").c_str(), 0640);
  const auto image = zel::test::SampleImage({64, 64});
  EXPECT_EQ(Write(*image, kJpeg, 0, folder.wide("old.jpg")), kZelError_NotInitialized);
  // JPEG stores its width in 16 bits, so 70000 columns cannot be written.
  EXPECT_EQ(Write(*zel::test::SampleImage({70000, 1}), kJpeg, 5, folder.wide("old.jpg")), kZelError_NotInitialized);
  {
    CZelWinFileStream open(folder.wide("old.jpg"), CZelFileStream::Access::Read,
                           CZelFileStream::Creation::OpenExisting);
    ASSERT_EQ(open.Open(), kZelError_None);  // somebody looks at it
    EXPECT_EQ(Write(*image, kJpeg, 5, folder.wide("old.jpg")), kZelError_NotInitialized);
  }
  // The limit on file size holds for a whole process, and a lowered hard limit cannot in general
  // be raised again, so it is set in a child.
  const pid_t child = ::fork();
  if (child == 0) {  // a disk that is full after a hundred bytes
    const rlimit limit{100, 100};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    // Going past the limit also raises SIGXFSZ, which by default ends the process. A child killed
    // that way has a status other than 0, so the check below covers it too.
    const bool refused = Write(*image, kJpeg, 5, folder.wide("old.jpg")) == kZelError_NotInitialized &&
                         Write(*image, kTiff, 5, folder.wide("old.jpg")) == kZelError_NotInitialized;
    ::_exit(refused ? 0 : 1);
  }
  int status = 0;
  ASSERT_EQ(::waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(folder.Read("old.jpg"), "the old picture");
  // The count catches a temporary file that one of the refused exports failed to remove.
  EXPECT_EQ(FileCount(folder), 1U);

  ASSERT_EQ(Write(*image, kJpeg, 5, folder.wide("old.jpg")), kZelError_None);
  EXPECT_GT(folder.Read("old.jpg").size(), 500U);
  struct stat status_after;
  ASSERT_EQ(::stat((folder.path() / "old.jpg").c_str(), &status_after), 0);
  // The content is new, but the mode is still the 0640 that was set on the old file.
  EXPECT_EQ(status_after.st_mode & 0777, 0640U);
}

TEST(WritePicture, FollowsALinkToItsTarget) {
  const TemporaryFolder folder;
  folder.Write("real.jpg", "old");
  // The link's target is relative, so it has to be resolved from the folder of the link and not
  // from the working directory.
  std::filesystem::create_symlink("real.jpg", folder.path() / "link.jpg");
  ASSERT_EQ(Write(*zel::test::SampleImage({16, 16}), kJpeg, 5, folder.wide("link.jpg")), kZelError_None);
  // Replacing the file by name would have turned the link into a plain file and left the old three
  // bytes in real.jpg.
  EXPECT_TRUE(std::filesystem::is_symlink(folder.path() / "link.jpg"));
  EXPECT_GT(folder.Read("real.jpg").size(), 300U);
}

}  // namespace
