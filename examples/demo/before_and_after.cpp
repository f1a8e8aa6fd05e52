// Makes one small picture of pairs of pictures, each before above after, as the README shows it.
#include <vector>

#include "../host.h"

using namespace host;

namespace {

// Develops the given photos to one small size and lays them on a white sheet, whose white stays
// visible as the gaps. Each pair of paths fills a column, the first above the second, and the
// sheet is saved as a JPEG file.
constexpr int32_t kWidth = 300, kHeight = 200, kGap = 4;  // pixels

Object White(uint32_t width, uint32_t height) {
  std::vector<uint16_t> pixels(size_t{width} * height * 3, 0xFFFF);
  const auto size = static_cast<uint32_t>(pixels.size() * sizeof(uint16_t));
  Object stream, picture;
  Check("before_and_after", ZelCreateMemoryStreamFromPointer(pixels.data(), size, stream.Out()));
  // The bytes of one row: `size` / `height` is `width` * 6.
  Check("before_and_after", ZelCreateImage(kZelImageType_RGB16, stream, {width, height}, size / height, picture.Out()));
  return picture;
}

void MakeStrip(const std::filesystem::path& output, char** paths, int32_t count) {
  // A gap stands only between columns, so the last one is taken off: four photos give 304 * 2 - 4
  // = 604 by 404 pixels.
  const Object strip = White(static_cast<uint32_t>((kWidth + kGap) * (count / 2) - kGap), 2 * kHeight + kGap);
  for (int32_t i = 0; i < count; ++i) {
    const Object picture = Develop(Open(paths[i]), {}, {kWidth, kHeight});
    // `i` / 2 is the column and `i` % 2 the row: photo 3 goes to (304, 204).
    Check(paths[i],
          ZelMergeImage(picture, {0, 0, kWidth, kHeight}, strip, {i / 2 * (kWidth + kGap), i % 2 * (kHeight + kGap)}));
  }
  Check(output, ZelEncodeImage(strip, nullptr, kZelEncodeFormat_JPEG, 7, output.u16string().c_str()));
}

}  // namespace

int main(int argc, char** argv) {
  // The program, the output and whole pairs make an even count, at least 4.
  if (argc < 4 || argc % 2 != 0) return std::fputs("before_and_after OUTPUT.jpg BEFORE AFTER...\n", stderr), 1;
  return WithEngine("before_and_after", [&] { MakeStrip(argv[1], argv + 2, argc - 2); });
}
