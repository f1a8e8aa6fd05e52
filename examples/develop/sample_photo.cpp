// Writes a sample photo for the demo: the RAW file of a camera that never was.
#include <cstdio>

#include "tests/support/raw_photo.h"
#include "tests/support/sample_picture.h"

int main(int argc, char** argv) {
  if (argc != 2) return std::puts("sample_photo FILE.or2"), 1;
  constexpr uint32_t kWidth = 1536, kHeight = 1024;
  const zel::test::SamplePicture picture(kWidth, kHeight);
  const auto photo =
      Or2Photo(zel::test::ShotOf(kWidth, kHeight), zel::test::MosaicOf(picture.Interleaved16(), kWidth, kHeight));
  std::FILE* file = std::fopen(argv[1], "wb");
  const bool written = file && std::fwrite(photo.bytes.data(), 1, photo.bytes.size(), file) == photo.bytes.size();
  if (!file || std::fclose(file) != 0 || !written) return std::fprintf(stderr, "cannot write %s\n", argv[1]), 1;
  return 0;
}
