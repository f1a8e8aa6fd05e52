// What a host waits for with a RAW file of 45 megapixels: full size, half size, and half size again while the decoded
// data are still kept. Beside it one thread that copies four planes of 16 bits of that size.
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "ZelCore.h"
#include "tests/support/raw_photo.h"
#include "tests/support/sample_picture.h"

namespace {

constexpr uint32_t kWidth = 8192, kHeight = 5464;
constexpr size_t kImageBytes = size_t{kWidth} * kHeight * 8;

void Must(ZelError error) {
  if (error != kZelError_None) std::printf("failed with %u\n", static_cast<unsigned>(error)), std::exit(1);
}

class Photo {
 public:
  explicit Photo(std::vector<uint8_t>& file) {
    ZelHandle stream = nullptr;
    Must(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
    Must(ZelCreateImageServer(stream, &server_));
    ZelRelease(stream);
  }
  ~Photo() { ZelRelease(server_); }
  void Develop(uint32_t divisor, double exposure) {
    Must(ZelSetPropertyData(server_, kZelPropertyExposureCompensation, 0, sizeof exposure, &exposure));
    ZelHandle image = nullptr;
    Must(ZelProcessImage(server_, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, kWidth, kHeight},
                         {kWidth / divisor, kHeight / divisor}, &image));
    ZelRelease(image);
  }

 private:
  ZelHandle server_ = nullptr;
};

double PeakImages() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_maxrss) * 1024 / kImageBytes;
}

}  // namespace

int main(int argc, char** argv) {
  const int runs = argc > 1 ? std::atoi(argv[1]) : 3;
  std::vector<uint8_t> file;
  {
    const zel::test::SamplePicture photo(kWidth, kHeight);
    file = Or2Photo(zel::test::ShotOf(kWidth, kHeight), zel::test::MosaicOf(photo.Interleaved16(), kWidth, kHeight))
               .bytes;
  }
  struct Row {
    const char* name;
    double aim, best = 1e9;
  } rows[] = {{"one thread copies four planes", 1},
              {"open and develop at full size", 12},
              {"open and preview at half size", 6},
              {"preview after a change", 3}};
  Must(ZelInitializeSDK());
  std::vector<char> from(kImageBytes, 1), to(kImageBytes, 2);
  for (int run = 0; run < runs; ++run) {
    Row* row = rows;
    const auto measure = [&](auto&& work) {
      const auto start = std::chrono::steady_clock::now();
      work();
      row->best = std::min(row->best,
                           std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
      ++row;
    };
    measure([&] { std::memcpy(to.data(), from.data(), to.size()); });
    measure([&] { Photo(file).Develop(1, 0); });
    Photo photo(file);
    measure([&] { photo.Develop(2, 0); });
    measure([&] { photo.Develop(2, 0.3); });
  }
  for (const Row& row : rows)
    std::printf("%-30s %7.1f ms  %5.2f (aim %g)\n", row.name, row.best, row.best / rows[0].best, row.aim);
  std::printf("most memory: %.1f such images, two of them of this program\n", PeakImages());
  return ZelTerminateSDK() == kZelError_None ? 0 : 1;
}
