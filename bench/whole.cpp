// A RAW file of 45 megapixels with everything on: sharpening, noise reduction, a look, shadows, vignetting and
// distortion. What a host waits for at full size, and for a picture of a quarter of the width after each change of a
// setting. Beside it one thread that copies four planes of 16 bits of the full size.
//
//   bench_whole [RUNS [full|plain|staged]]
//
// The last column is a fingerprint of the picture: work on speed must leave it as it is.
#include <sys/resource.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ZelCore.h"
#include "bench/timing.h"
#include "tests/support/lens_shots.h"
#include "tests/support/sample_picture.h"

namespace {

// Builds a RAW file in memory, opens it through the C interface and times full and reduced
// develops of it. `Measure` is the common path: it runs a piece of work several times, keeps the
// last picture and prints the best time, the processor time and the fingerprint. The times are set
// against a plain copy that `main` measures first, and the library is started before a `Photo` is
// made. The preview parts share one `Photo` through all their changes, so a setting that was moved
// stays moved for those that follow.
constexpr uint32_t kWidth = 8192, kHeight = 5464;
// Four planes of two bytes a pixel: 358,088,704 bytes. It is also the unit in which `Memory`
// counts.
constexpr size_t kImageBytes = size_t{kWidth} * kHeight * 8;

void Must(ZelError error) {
  if (error != kZelError_None) std::printf("failed with %u\n", static_cast<unsigned>(error)), std::exit(1);
}

// Lets a `unique_ptr` give back a handle, so each picture, stream or server held in an `Owned` is
// released once.
struct Release {
  void operator()(ZelHandle object) const { ZelRelease(object); }
};
using Owned = std::unique_ptr<std::remove_pointer_t<ZelHandle>, Release>;

std::vector<uint8_t> RawFile() {
  using namespace zel::test;
  ShotOptions shot = ShotOf(kWidth, kHeight);
  // The lens data goes into the file, so that the two corrections that `Photo` switches on have
  // something to work with.
  LensRecord{.optics = {.darkening = 0.25, .bulge = -0.04}, .pitch = 4390}.AddTo(shot);
  return Or2Photo(shot, MosaicOf(SamplePicture(kWidth, kHeight).Interleaved16(), kWidth, kHeight)).bytes;
}

// One opened file with its settings. `Develop` makes a picture in one go; `FirstLevel` and
// `SecondLevel` split the work, and the result of the first can be handed to the second again and
// again.
class Photo {
 public:
  explicit Photo(std::vector<uint8_t>& file) {
    ZelHandle stream = nullptr, server = nullptr;
    Must(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
    // The temporary owner gives back the stream at the end of this statement, once the server has
    // been made from it.
    Must(ZelCreateImageServer(Owned(stream).get(), &server));
    server_.reset(server);
    Set(kZelPropertyLooksetID, 130u);
    Set(kZelPropertySharpnessStrength, 4.0);
    Set(kZelPropertyLuminanceNoiseReduction, 4.0);
    Set(kZelPropertyChrominanceNoiseReduction, 4.0);
    Set(kZelPropertyShadow, 2.0);
    Set(kZelPropertyWhiteBalanceMode, 9u);
    Set(kZelPropertyColorTemperature, 5200.0);
    // A correction needs both its amount and its state, so both are set.
    for (const ZelPropertyID correction : {kZelPropertyVignettingCorrection, kZelPropertyDistortionCorrection}) {
      Set(correction, 100.0);
      Must(ZelSetPropertyState(server, correction, 1));
    }
  }

  // The type of the argument decides how many bytes are sent: 130u sends four, 4.0 sends eight.
  // Writing 4 for 4.0 would therefore hand over a value of the wrong size and form.
  template <class T>
  void Set(ZelPropertyID id, T value) {
    Must(ZelSetPropertyData(server_.get(), id, 0, sizeof value, &value));
  }

  Owned Develop(uint32_t divisor) {
    // Asked anew for each develop, so the rectangle fits the settings of the moment.
    const tagZelSize size = Size();
    ZelHandle image = nullptr;
    Must(ZelProcessImage(server_.get(), kZelImageSrc_FullView, kZelProcessLV_All, Whole(size),
                         {size.width / divisor, size.height / divisor}, &image));
    return Owned(image);
  }

  // A viewer keeps the first level of a preview, and repeats only the second.
  Owned FirstLevel() {
    // Takes an empty rectangle and a size from the constants, 2048 by 1366, instead of the trimmed
    // size that the second level asks for.
    ZelHandle image = nullptr;
    Must(ZelProcessImageEx(server_.get(), kZelImageSrc_FullView, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st,
                           {}, {kWidth / 4, kHeight / 4}, nullptr, &image));
    return Owned(image);
  }
  Owned SecondLevel(const Owned& first) {
    const tagZelSize size = Size();
    ZelHandle image = nullptr;
    Must(ZelProcessImageWithImageEx(server_.get(), first.get(), kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd,
                                    Whole(size), {size.width / 4, size.height / 4}, nullptr, &image));
    return Owned(image);
  }

 private:
  static tagZelRect Whole(tagZelSize size) {
    return {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  }
  tagZelSize Size() {
    tagZelSize size{};
    Must(ZelGetPropertyData(server_.get(), kZelPropertyTrimmedSize, 0, sizeof size, &size));
    return size;
  }

  Owned server_;
};

// A slider that moves to and fro.
struct Change {
  const char* name;
  // Called with true and false in turn, so that two runs in a row never ask for the same value.
  std::function<void(Photo&, bool there)> make;
};
// Where the constructor of `Photo` sets the same property, both values differ from its own, so the
// first run is a change too: 4000 and 6000 beside 5200.
const Change kChanges[] = {
    {"exposure", [](Photo& photo, bool there) { photo.Set(kZelPropertyExposureCompensation, there ? 0.3 : -0.3); }},
    {"white balance", [](Photo& photo, bool there) { photo.Set(kZelPropertyColorTemperature, there ? 4000.0 : 6e3); }},
    {"look", [](Photo& photo, bool there) { photo.Set(kZelPropertyLooksetID, there ? 131u : 132u); }},
    {"shadows", [](Photo& photo, bool there) { photo.Set(kZelPropertyShadow, there ? 3.0 : 1.0); }},
};

// Multiplies by 33 and adds the next value, wrapping at 32 bits, so the order of the pixels counts
// as well as their values. Expects planes of 16 bits.
uint32_t Fingerprint(const Owned& image) {
  ZelImageInfo info{};
  ZelImageDetail detail{};
  Must(ZelGetImageInfo(image.get(), &info));
  Must(ZelGetImageDetailInformation(image.get(), &detail));
  uint32_t sum = 0;
  for (const ZelChannel channel : {kZelChannel_Red, kZelChannel_Green, kZelChannel_Blue}) {
    void* plane = nullptr;
    Must(ZelGetImageBufferPointer(image.get(), channel, &plane));
    for (size_t y = 0; y < info.height; ++y) {
      // `rowBytes` counts bytes and the pointer steps by two, hence the half. Going by it and
      // stopping at the width leaves any padding of the rows out of the sum.
      const uint16_t* row = static_cast<const uint16_t*>(plane) + y * detail.rowBytes / 2;
      for (size_t x = 0; x < info.width; ++x) sum = sum * 33 + row[x];
    }
  }
  return sum;
}

// Of all threads, in milliseconds: what counts on a machine that is busy with other things.
double ProcessorTime() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // 2 s and 500,000 us make 2500 ms.
  const auto ms = [](const timeval& time) { return time.tv_sec * 1e3 + time.tv_usec / 1e3; };
  return ms(usage.ru_utime) + ms(usage.ru_stime);
}

// A line of the system's account of this process, in pictures of the full size.
double Memory(const std::string& name) {
  std::ifstream status("/proc/self/status");
  // The name has to include its colon, as it is compared with a whole word. The number after it is
  // in kB: 699,392 kB are 2 pictures.
  for (std::string word; status >> word;)
    if (word == name && status >> word) return std::stod(word) * 1024 / kImageBytes;
  // Also the answer where the system keeps no such file.
  return 0;
}

// Filled by `main` before the first `Measure`, which divides by it.
double copying = 0;

// The least processor time is kept apart from the least elapsed time, so the two figures of a line
// may come from different runs. The fingerprint is taken after the timing and costs the figures
// nothing.
template <class Work>
void Measure(const std::string& name, double aim, int runs, Work&& work) {
  Owned image;
  double processor = 1e30;
  const double time = BestTime(runs, [&] {
    const double before = ProcessorTime();
    // Drops the picture of the run before, so that two are not held at once, which would raise the
    // peak that `MeasureFullSize` reports.
    image = nullptr;
    image = work();
    processor = std::min(processor, ProcessorTime() - before);
  });
  std::printf("%-36s %7.1f ms  %5.2f (aim %4g), %7.1f ms of all processors  %08x\n", name.c_str(), time, time / copying,
              aim, processor, Fingerprint(image));
}

void MeasureFullSize(std::vector<uint8_t>& file, int runs) {
  // What the process holds already, such as the RAW file, is taken off the peak. The system counts
  // the peak over the whole life of the process, so this part has to run ahead of the previews.
  const double before = Memory("VmRSS:");
  // A new `Photo` in each run, so that opening the file is part of the time.
  Measure("open and develop at full size", 20, runs, [&] { return Photo(file).Develop(1); });
  std::printf("most memory: %.1f such pictures (aim 6)\n", Memory("VmHWM:") - before);
}

void MeasurePreviews(std::vector<uint8_t>& file, int runs, bool staged) {
  Photo photo(file);
  // Made once, before the changes, and used for all of them; only the second level is timed.
  const Owned first = staged ? photo.FirstLevel() : nullptr;
  for (const Change& change : kChanges) {
    bool there = false;
    // 4 * `runs` is even, so the last run has `there` false whatever RUNS is, and the fingerprints
    // of different run counts can be compared. With 3 there are 12 runs, and exposure ends at
    // -0.3.
    Measure(std::string(staged ? "preview in levels, " : "plain develop, ") + change.name, 0.75, 4 * runs, [&] {
      change.make(photo, there = !there);
      return staged ? photo.SecondLevel(first) : photo.Develop(4);
    });
  }
}

}  // namespace

int main(int argc, char** argv) {
  const int runs = argc > 1 ? std::atoi(argv[1]) : 3;
  // Without a second argument each part is wanted.
  const auto wanted = [&](const char* part) { return argc <= 2 || std::strcmp(argv[2], part) == 0; };
  std::vector<uint8_t> file = RawFile();
  {
    // Both buffers are filled, so their pages are in place before the copy is timed. The block
    // frees them, over 700 MB, before the develops begin.
    std::vector<char> from(kImageBytes, 1), to(kImageBytes, 2);
    copying = BestTime(5, [&] { std::memcpy(to.data(), from.data(), to.size()); });
    std::printf("one thread copies four planes in %.1f ms\n", copying);
  }
  Must(ZelInitializeSDK());
  if (wanted("full")) MeasureFullSize(file, runs);
  if (wanted("plain")) MeasurePreviews(file, runs, false);
  if (wanted("staged")) MeasurePreviews(file, runs, true);
  return ZelTerminateSDK() == kZelError_None ? 0 : 1;
}
