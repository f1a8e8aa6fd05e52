// The small photo files that other tests stand on, checked by programs that know the common formats.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "tests/support/photo_files.h"
#include "tests/support/temporary_folder.h"

using namespace zel::test;

namespace {
// What the program prints about the file; the test is skipped where the program is not installed.
std::string Ask(const std::string& program, const std::string& arguments, const std::vector<uint8_t>& bytes) {
  if (std::system(("command -v " + program + " >/dev/null").c_str()) != 0) return "missing";
  const TemporaryFolder folder;  // other builds may run the same test at the same time
  const std::string path = folder.path() / "photo";
  folder.Write("photo", std::string(bytes.begin(), bytes.end()));
  FILE* pipe = popen((program + " " + arguments + " " + path + " 2>&1").c_str(), "r");
  std::string answer;
  for (int c; (c = fgetc(pipe)) != EOF;) answer += static_cast<char>(c);
  if (pclose(pipe) != 0) answer += "failed";
  return answer;
}
}  // namespace

TEST(PhotoFiles, AreWhatTheCommonToolsExpect) {
  const auto jpeg = [](int components) {
    JpegOptions options;
    options.components = components;
    return JpegPhoto(options).bytes;
  };
  for (const int components : {1, 3}) {
    const std::string picture = Ask("djpeg", "-pnm", jpeg(components));
    if (picture == "missing") GTEST_SKIP();
    EXPECT_EQ(picture.substr(0, 9), components == 1 ? "P5\n64 48\n" : "P6\n64 48\n");
    EXPECT_EQ(picture.size(), 13u + 64 * 48 * static_cast<size_t>(components));
    for (size_t i = 13; i < picture.size(); ++i) ASSERT_EQ(static_cast<uint8_t>(picture[i]), 128);
  }
  TiffPictureOptions tiff;
  tiff.bits = 16;
  tiff.strips = 3;
  for (const auto order : {zel::ByteOrder::Little, zel::ByteOrder::Big}) {
    tiff.order = order;
    const std::string text = Ask("tiffinfo", "-d", TiffPicture(tiff).bytes);
    if (text == "missing") GTEST_SKIP();
    EXPECT_NE(text.find("Image Width: 32 Image Length: 24"), std::string::npos) << text;
    EXPECT_EQ(text.find("failed"), std::string::npos) << text;
    EXPECT_EQ(text.find("Warning"), std::string::npos) << text;
  }
}
