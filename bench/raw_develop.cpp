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
// Four planes of two bytes are 8 bytes for a pixel, 358,088,704 bytes in all. It is the size of
// the copy and also the unit of the memory figure at the end.
constexpr size_t kImageBytes = size_t{kWidth} * kHeight * 8;

void Must(ZelError error) {
  if (error != kZelError_None) std::printf("failed with %u\n", static_cast<unsigned>(error)), std::exit(1);
}

// Holds one image server from the file to the destructor. What a develop leaves in the server can
// help the next one only while the same object lives.
class Photo {
 public:
  explicit Photo(std::vector<uint8_t>& file) {
    ZelHandle stream = nullptr;
    Must(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
    Must(ZelCreateImageServer(stream, &server_));
    ZelRelease(stream);
  }
  ~Photo() { ZelRelease(server_); }
  // The exposure is set before each develop, also when it is 0, so a call never depends on the one
  // before. The source stays the full picture, and the divisor affects only the result: 2 gives
  // 4096 by 2732.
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

rusage Usage() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage;
}

// Of all threads, in milliseconds: what counts on a machine that is busy with other things.
double ProcessorTime() {
  const rusage usage = Usage();
  // Seconds and microseconds both become milliseconds: 2 s and 500,000 µs give 2500.
  const auto ms = [](const timeval& time) { return time.tv_sec * 1e3 + time.tv_usec / 1e3; };
  // User and system time together, so the cost of getting memory from the system counts too.
  return ms(usage.ru_utime) + ms(usage.ru_stime);
}

}  // namespace

int main(int argc, char** argv) {
  const int runs = argc > 1 ? std::atoi(argv[1]) : 3;
  std::vector<uint8_t> file;
  {
    // The sample picture and its mosaic end with this block. Only the finished file stays, so they
    // take no memory during the measured work.
    const zel::test::SamplePicture photo(kWidth, kHeight);
    file =
        Or2Photo(zel::test::ShotOf(kWidth, kHeight), zel::test::MosaicOf(photo.Interleaved16(), kWidth, kHeight)).bytes;
  }
  // Each row is given a name and an aim; the two times start at 1e9, so the first run replaces
  // them.
  struct Row {
    const char* name;
    double aim, best = 1e9, processor = 1e9;
  } rows[] = {{"one thread copies four planes", 1},
              {"open and develop at full size", 8},
              {"open and preview at half size", 6},
              {"preview after a change", 3}};
  Must(ZelInitializeSDK());
  // Filling both buffers touches every page, so the copy is not slowed by memory that the system
  // has yet to hand out.
  std::vector<char> from(kImageBytes, 1), to(kImageBytes, 2);
  for (int run = 0; run < runs; ++run) {
    Row* row = rows;
    // Each call fills the row after the last one, and the pointer goes back to the first at the
    // start of a run. The four calls below therefore have to keep the order of rows.
    const auto measure = [&](auto&& work) {
      const auto start = std::chrono::steady_clock::now();
      const double used = ProcessorTime();
      work();
      const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - start;
      row->best = std::min(row->best, passed.count());
      row->processor = std::min(row->processor, ProcessorTime() - used);
      ++row;
    };
    measure([&] { std::memcpy(to.data(), from.data(), to.size()); });
    // The Photo is a temporary: creating the server, developing and releasing it all lie within
    // the measured time, and nothing of it is left for the preview.
    measure([&] { Photo(file).Develop(1, 0); });
    Photo photo(file);
    measure([&] { photo.Develop(2, 0); });
    // The same server and size as the line above with only the exposure changed, so whatever the
    // server kept from that develop is at hand.
    measure([&] { photo.Develop(2, 0.3); });
  }
  for (const Row& row : rows)
    std::printf("%-30s %7.1f ms  %5.2f (aim %g), %7.1f ms of all processors\n", row.name, row.best,
                row.best / rows[0].best, row.aim, row.processor);
  // Linux gives ru_maxrss in units of 1024 bytes, hence the factor: 1,398,784 of them are 4.0
  // images. The two of this program are the buffers from and to.
  std::printf("most memory: %.1f such images, two of them of this program\n",
              static_cast<double>(Usage().ru_maxrss) * 1024 / kImageBytes);
  return ZelTerminateSDK() == kZelError_None ? 0 : 1;
}
