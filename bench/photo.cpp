// What a host waits for: a JPEG of 24 megapixels is opened and developed, previewed at half size, and developed again
// after one changed setting. Beside it libjpeg-turbo, which only decodes the file, on one thread.
#include <turbojpeg.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "ZelCore.h"
#include "tests/support/sample_picture.h"

namespace {

// 6000 by 4000 makes 24,000,000 pixels. The same pair sizes the JPEG and gives the source
// rectangle of every develop, so the two cannot drift apart.
constexpr int kWidth = 6000, kHeight = 4000;

// The comma puts both calls under the one if: after an error the program prints the code and ends
// with status 1, and without one neither call runs.
void Must(ZelError error) {
  if (error != kZelError_None) std::printf("failed with %u\n", static_cast<unsigned>(error)), std::exit(1);
}

double Milliseconds(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Owns one image server for one photo. Developing several times through one object works on the
// same server, while a new object starts with a new server; the rows in main differ in just this.
class Photo {
 public:
  explicit Photo(std::vector<uint8_t>& file) {
    ZelHandle stream = nullptr;
    // The length is passed in 32 bits, so a file has to stay below 4 GiB. In main the vector
    // outlives each Photo made from it.
    Must(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
    Must(ZelCreateImageServer(stream, &server_));
    ZelRelease(stream);
  }
  ~Photo() { ZelRelease(server_); }
  // The source is always the full picture, and width and height set only the size of the result.
  // The result is released here, so its release counts in the measured time.
  void Develop(uint32_t width, uint32_t height) {
    ZelHandle image = nullptr;
    Must(ZelProcessImage(server_, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, kWidth, kHeight}, {width, height},
                         &image));
    ZelRelease(image);
  }
  void Turn(uint32_t degrees) {
    Must(ZelSetPropertyData(server_, kZelPropertyOrientation, 0, sizeof degrees, &degrees));
  }

 private:
  ZelHandle server_ = nullptr;
};

}  // namespace

int main(int argc, char** argv) {
  // A first argument that is 0 or no number gives no runs, and then every row still shows its
  // starting value of 1e9.
  const int runs = argc > 1 ? std::atoi(argv[1]) : 5;
  const std::vector<uint8_t> pixels = zel::test::SamplePicture(kWidth, kHeight).Interleaved8();
  // A null buffer with size 0 lets tjCompress2 allocate the memory itself, which is why tjFree has
  // to give it back after the copy into the vector.
  unsigned char* coded = nullptr;
  unsigned long size = 0;
  const tjhandle coder = tjInitCompress(), decoder = tjInitDecompress();
  tjCompress2(coder, pixels.data(), kWidth, 0, kHeight, TJPF_BGR, &coded, &size, TJSAMP_420, 90, 0);
  std::vector<uint8_t> file(coded, coded + size), decoded(pixels.size());
  tjFree(coded);

  Must(ZelInitializeSDK());
  double best[5] = {1e9, 1e9, 1e9, 1e9, 1e9};
  for (int run = 0; run < runs; ++run) {
    int row = 0;
    // The row is chosen by the order of the calls, not by a name: the first call in a run fills
    // best[0]. A measurement that is added or moved needs the same change in names, in the size of
    // best and in the last loop.
    const auto measure = [&](auto&& work) {
      const auto start = std::chrono::steady_clock::now();
      work();
      best[row] = std::min(best[row], Milliseconds(start));
      ++row;
    };
    measure([&] { tjDecompress2(decoder, file.data(), size, decoded.data(), kWidth, 0, kHeight, TJPF_BGR, 0); });
    {
      Photo photo(file);
      measure([&] { photo.Develop(kWidth, kHeight); });
      measure([&] { photo.Develop(kWidth, kHeight); });
      // The turn is set outside the clock, so its row holds just the develop that follows.
      photo.Turn(180);
      measure([&] { photo.Develop(kWidth, kHeight); });
    }
    // A new server, so the preview cannot draw on what the photo above has already developed.
    Photo photo(file);
    measure([&] { photo.Develop(kWidth / 2, kHeight / 2); });
  }
  const char* const names[] = {"libjpeg-turbo decodes", "open and develop", "develop again", "develop after a turn",
                               "open and preview at half size"};
  // The bracket is the multiple of row 0: 200 ms beside 50 ms for libjpeg-turbo prints 4.00.
  for (int row = 0; row < 5; ++row) std::printf("%-30s %7.1f ms (%.2f)\n", names[row], best[row], best[row] / best[0]);
  tjDestroy(coder);
  tjDestroy(decoder);
  return ZelTerminateSDK() == kZelError_None ? 0 : 1;
}
