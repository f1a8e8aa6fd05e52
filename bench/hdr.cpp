// What a host waits for with a hand-held bracket of three JPEG files of 24 megapixels, against one thread's memcpy of
// such a picture in three planes of 16 bits.
#include <turbojpeg.h>

#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "ZelCore.h"
#include "base/error.h"
#include "bench/timing.h"
#include "tests/support/sample_bracket.h"

namespace {

using namespace zel::test;
using zel::Check;
using File = std::vector<uint8_t>;

// Builds JPEG shots of a simulated bracket in memory and times the public HDR calls on them.
// ShotFile makes the files, Open turns one into an image server, and Series holds a merged set
// that Map can render repeatedly. Times are printed in milliseconds and as multiples of a memcpy,
// which is why CopyTime runs first. The SDK has to be initialised before the first Series is made
// and is terminated after the last handle is released.
constexpr uint32_t kWidth = 6000, kHeight = 4000;
// Three planes of two bytes a sample make 6 bytes a pixel, 144,000,000 bytes in all.
constexpr size_t kPictureBytes = size_t{kWidth} * kHeight * 6;

File ShotFile(const BracketShot& shot) {
  const auto codes = CodesOf(RoomLight(kWidth, kHeight, shot, 4));
  // TJFLAG_NOREALLOC forbids the library to enlarge the buffer, so it has to have the worst-case
  // size from the start.
  File pixels(codes.size()), stream(tjBufSize(kWidth, kHeight, TJSAMP_422));
  // Keeps the high byte of each 16-bit code: 0xABCD becomes 0xAB.
  std::ranges::transform(codes, pixels.begin(), [](uint16_t code) { return code >> 8; });
  uint8_t* start = stream.data();
  unsigned long size = 0;
  const tjhandle coder = tjInitCompress();
  tjCompress2(coder, pixels.data(), kWidth, 0, kHeight, TJPF_RGB, &start, &size, TJSAMP_422, 92, TJFLAG_NOREALLOC);
  tjDestroy(coder);
  // Only the first size bytes of the buffer are JPEG data; the rest is spare room.
  return BracketJpeg({start, start + size}, kWidth, kHeight, shot.stops).bytes;
}

ZelHandle Open(File& file) {
  ZelHandle stream = nullptr, photo = nullptr;
  Check(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
  Check(ZelCreateImageServer(stream, &photo));
  // Gives up only this function's hold on the stream. The caller receives the photo and has to
  // release it.
  ZelRelease(stream);
  return photo;
}

// The constructor does all the work up to the merge, so timing the construction covers opening,
// aligning and merging, while timing Map on an existing object covers the rendering alone. The
// destructor releases the series.
class Series {
 public:
  explicit Series(std::vector<File>& files) {
    Check(ZelCreateHDRServer(&series_));
    for (File& file : files) {
      const ZelHandle photo = Open(file);
      Check(ZelSetHDRImageServer(series_, photo, nullptr));
      // The merge comes after this release, so the series has to hold the photo itself.
      ZelRelease(photo);
    }
    uint32_t aligned = 0;
    Check(ZelCreateHDRImage(series_, 1, nullptr, nullptr, &aligned));
    // Shots that cannot be aligned are reported but not treated as an error, so the measurement
    // goes on.
    if (!aligned) std::puts("the shots were not aligned");
    // Can only be asked after the merge. Map uses this size both for the source area and for the
    // output.
    Check(ZelGetPropertyData(series_, kZelPropertyTrimmedSize, 0, sizeof size_, &size_));
  }
  ~Series() { ZelRelease(series_); }

  // A preview is asked for at half the size.
  void Map(const ZelHDRToneParameter& look, uint32_t preview) {
    ZelHandle image = nullptr;
    // The preview number also serves as a shift: 1 turns a width of 6000 into 3000, and 0 leaves
    // it as it is.
    Check(ZelHDRApplyToneMapping(series_, &look, preview,
                                 {0, 0, static_cast<int32_t>(size_.width), static_cast<int32_t>(size_.height)},
                                 {size_.width >> preview, size_.height >> preview}, &image));
    ZelRelease(image);
  }

 private:
  ZelHandle series_ = nullptr;
  tagZelSize size_{};
};

ZelHDRToneParameter Preset(uint32_t number) {
  ZelHDRToneParameter look;
  Check(ZelHDRInitializePresetParameter(number, &look));
  return look;
}

double CopyTime() {
  // Filling both buffers touches their pages, so the timed copy does not pay for first use.
  std::vector<uint8_t> from(kPictureBytes, 1), to(kPictureBytes, 2);
  return BestTime(5, [&] {
    std::memcpy(to.data(), from.data(), kPictureBytes);
    // Tells the compiler that the copied bytes are read, since it could otherwise drop a memcpy
    // whose result is unused.
    asm volatile("" : : "r"(to.data()) : "memory");
  });
}

// The most memory that the process has held since the last call, in pictures.
double PeakPictures() {
  std::ifstream status("/proc/self/status");
  std::string word;
  double kilobytes = 0;
  while (status >> word && word != "VmHWM:") {
  }
  status >> kilobytes;
  // Writing 5 resets the kernel's peak value, so the next call sees only what came after this one.
  std::ofstream("/proc/self/clear_refs") << "5";
  // VmHWM is given in units of 1024 bytes: 1,406,250 of them are 10 pictures.
  return kilobytes * 1024 / kPictureBytes;
}

}  // namespace

int main() {
  std::vector<File> files;
  for (const BracketShot& shot : kHandHeldBracket) files.push_back(ShotFile(shot));
  const double copy = CopyTime();
  const auto print = [copy](const std::string& what, double time, const char* aim = "") {
    std::printf("%-46s %8.1f ms %7.1f  %s\n", what.c_str(), time, time / copy, aim);
  };
  print("memcpy", copy);
  Check(ZelInitializeSDK());

  // The result is dropped; the call only resets the peak, so that making the files does not count.
  PeakPictures();
  // The temporary series is gone by the end of this statement, yet the peak still includes what it
  // held.
  Series(files).Map(Preset(0), 0);
  std::printf("%-46s %8.1f pictures    (aim: 10)\n", "peak memory of a merge with preset 0", PeakPictures());
  print("open, align, merge, map with preset 0", BestTime(3, [&] { Series(files).Map(Preset(0), 0); }), "(aim: 150)");
  {
    // One series serves both presets, so the times below contain no opening or merging.
    Series series(files);
    for (const uint32_t number : {0, 3}) {
      const std::string preset = "preset " + std::to_string(number);
      ZelHDRToneParameter look = Preset(number);
      print(preset + " at the full size", BestTime(2, [&] { series.Map(look, 0); }));
      // Runs just once, because a second run would no longer be the first preview.
      print(preset + ", first preview", BestTime(1, [&] { series.Map(look, 1); }));
      // Each run raises the brightness by one, so no run can reuse the finished result of the one
      // before.
      print(preset + ", preview after another brightness", BestTime(10, [&] { ++look.values[0], series.Map(look, 1); }),
            "(aim: 6)");
      if (number != 0)
        print(preset + ", preview after another smoothness",
              BestTime(2, [&] { look.values[4] ^= 2, series.Map(look, 1); }));
    }
  }

  const tagZelRect whole{0, 0, kWidth, kHeight};
  ZelHandle pictures[2] = {};
  for (int i = 0; i < 2; ++i) {
    const ZelHandle photo = Open(files[i]);
    Check(ZelProcessImage(photo, kZelImageSrc_FullView, kZelProcessLV_All, whole, {kWidth, kHeight}, &pictures[i]));
    ZelRelease(photo);
  }
  for (const uint32_t mode : {0, 2}) {
    const double time = BestTime(10, [&] {
      ZelHandle both = nullptr;
      Check(ZelExpComposite(pictures[0], pictures[1], whole, {0, 0}, 0, mode, 30, nullptr, nullptr, &both));
      ZelRelease(both);
    });
    print(mode == 0 ? "double exposure, added" : "double exposure, mixed", time, "(aim: 2)");
  }
  // The pictures have to be released before the SDK is terminated.
  for (const ZelHandle picture : pictures) ZelRelease(picture);
  return ZelTerminateSDK() == kZelError_None ? 0 : 1;
}
