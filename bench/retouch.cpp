// What somebody waits for who retouches a photo of 24 megapixels: a stamp, a move of the adjustment brush, and the
// edits in a later develop. Beside it one thread's memcpy of the picture's three planes.
#include <turbojpeg.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <vector>

#include "ZelCore.h"
#include "bench/timing.h"
#include "tests/support/sample_picture.h"

namespace {

constexpr int32_t kWidth = 6000, kHeight = 4000;
// The screen covers x from 2000 to 4559 and y from 1200 to 2639, well inside the photo, so a
// cut-out of it is never clipped.
constexpr tagZelRect kPhoto{0, 0, kWidth, kHeight}, kScreen{2000, 1200, 2560, 1440};

constexpr int32_t kSpecks = 100;
// Ten specks to a row: number 37 lies at 300 + 7 * 600 = 4500 and 200 + 3 * 400 = 1400. The
// hundred reach from (300, 200) to (5700, 3800), so the patches of 40 pixels to each side stay
// inside the picture.
constexpr tagZelPoint SpeckAt(int32_t number) { return {300 + number % 10 * 600, 200 + number / 10 * 400}; }

void Must(ZelError error) {
  if (error != kZelError_None) std::printf("failed with %u\n", static_cast<unsigned>(error)), std::exit(1);
}

// Draws the specks into the sample picture and codes it as JPEG, so the dust is in the file itself
// and every server opened from it finds it at the places that SpeckAt gives.
std::vector<uint8_t> JpegFile() {
  std::vector<uint8_t> pixels = zel::test::SamplePicture(kWidth, kHeight).Interleaved8();
  // Each patch is 80 by 80 pixels of grey 160 with a disc of grey 100 in the middle. The test x *
  // x + y * y < 64 gives the disc a radius of 8.
  for (int32_t speck = 0; speck < kSpecks; ++speck)  // each in a patch of sky
    for (int32_t y = -40; y < 40; ++y)
      for (int32_t x = -40; x < 40; ++x)
        std::memset(&pixels[(size_t{kWidth} * (SpeckAt(speck).y + y) + SpeckAt(speck).x + x) * 3],
                    x * x + y * y < 64 ? 100 : 160, 3);
  unsigned char* coded = nullptr;
  unsigned long size = 0;
  const tjhandle coder = tjInitCompress();
  tjCompress2(coder, pixels.data(), kWidth, 0, kHeight, TJPF_BGR, &coded, &size, TJSAMP_420, 90, 0);
  std::vector<uint8_t> file(coded, coded + size);
  tjFree(coded);
  tjDestroy(coder);
  return file;
}

// A random point inside the rectangle, whose width and height must be above 0. The generator has
// its default seed, so every start of the program draws the same series, and the braces make sure
// that x is drawn before y.
tagZelPoint Within(const tagZelRect& rect) {
  static std::minstd_rand dice;
  return {rect.x + static_cast<int32_t>(dice() % static_cast<uint32_t>(rect.width)),
          rect.y + static_cast<int32_t>(dice() % static_cast<uint32_t>(rect.height))};
}

// One opened photo with what the edits need: the developed picture, an array that holds it, and a
// tiny image to pass where the screen is of no interest.
class Session {
 public:
  explicit Session(std::vector<uint8_t>& file) {
    ZelHandle stream = nullptr;
    Must(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream));
    Must(ZelCreateImageServer(stream, &photo));
    ZelRelease(stream);
    // Developed before any edit, so the picture shows the plain photo. It needs the server from
    // above and is needed by the array below.
    picture = Develop(kPhoto);
    Must(ZelCreateImageArray(&pictures_));
    Must(ZelAddImageArrayItem(pictures_, picture));
    // One pixel of three samples with 16 bits, hence 6 bytes for a row.
    Must(ZelCreateImage(kZelImageType_RGB16, nullptr, {1, 1}, 6, &dot_));
  }
  ~Session() {
    // Goes backwards through the constructor: the array before the picture in it, and the server
    // last.
    for (const ZelHandle handle : {dot_, pictures_, picture, photo}) ZelRelease(handle);
  }

  // The caller owns the returned image and has to release it.
  ZelHandle Develop(const tagZelRect& rect) const {
    ZelHandle image = nullptr;
    Must(ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, rect, {},
                           nullptr, &image));
    return image;
  }
  // What the edits add to a develop. The two photos take turns, so that the machine's other work meets both alike.
  double TimeReplay(const Session& unedited, const tagZelRect& rect) const {
    const auto time = [&](const Session& s) { return BestTime(1, [&] { ZelRelease(s.Develop(rect)); }); };
    double with = 1e30, without = 1e30;
    // Takes the best of nine for each photo and subtracts afterwards: 95 ms with edits and 88 ms
    // without give 7 ms.
    for (int run = 0; run < 9; ++run) with = std::min(with, time(*this)), without = std::min(without, time(unedited));
    return with - without;
  }

  // Strokes of twenty moves, which nobody looks at.
  void Paint(int strokes, const tagZelRect& where) {
    for (int stroke = 0; stroke < strokes; ++stroke) {
      // The stroke starts at a random point, and the 19 moves after the first stamp lead 228
      // pixels to the right and 95 down from there.
      at_ = Within(where);
      Must(ZelApplyPartStamp(photo, pictures_, &dot_, {}, at_));
      for (int move = 1; move < 20; ++move) Must(ZelApplyLinePartStamp(photo, pictures_, &dot_, {}, Moved()));
    }
  }
  // With the fresh cut-out that each move needs.
  double TimeMove() {
    // Goes on from the point where the last stroke ended, so Paint has to come first. Each run
    // moves further and never repeats a position.
    return BestTime(9, [&] {
      ZelHandle screen = nullptr;
      Must(ZelPartialImage(picture, kScreen, &screen));
      Must(ZelApplyLinePartStamp(photo, pictures_, &screen, kScreen, Moved()));
      ZelRelease(screen);
    });
  }

  ZelHandle photo = nullptr, picture = nullptr;

 private:
  // Changes at_ as well as returning it, so each call is one step along the stroke.
  tagZelPoint Moved() { return at_ = {at_.x + 12, at_.y + 5}; }

  ZelHandle pictures_ = nullptr, dot_ = nullptr;
  tagZelPoint at_{};
};

}  // namespace

int main() {
  // 72,000,000 samples of two bytes, filled so that their memory is in place before the copy is
  // timed.
  std::vector<uint16_t> from(size_t{3} * kWidth * kHeight, 1), to(from.size(), 2);
  const double copy = BestTime(5, [&] { std::memcpy(to.data(), from.data(), from.size() * sizeof from[0]); });
  const auto report = [&](const char* name, double time) {
    std::printf("%-56s %8.2f ms (%.3f)\n", name, time, time / copy);
  };
  report("memcpy of three planes", copy);

  std::vector<uint8_t> file = JpegFile();
  Must(ZelInitializeSDK());
  {
    // The block ends both sessions, and with them their handles, before the SDK is terminated.
    Session s(file);
    Must(ZelStartCopyStampProcess(s.photo));
    Must(ZelSetCopyStampMask(s.photo, 0, 30));
    int32_t speck = 0;
    // Each run takes the next speck, since one that is already removed would be different work.
    // The number of runs must not exceed kSpecks: speck 100 would lie at y = 4200, below the
    // picture.
    report("a speck of dust",
           BestTime(kSpecks, [&] { Must(ZelApplyDustReduction(s.photo, s.picture, 0, SpeckAt(speck++))); }));
    Must(ZelSetCopyStampMask(s.photo, 0, 100));
    const auto stamp = [&] { Must(ZelApplyCopyStamp(s.photo, s.picture, Within(kScreen), Within(kPhoto))); };
    report("a stamp of 100 pixels (at most 0.1)", BestTime(200, stamp));
    Must(ZelEndCopyStampProcess(s.photo));

    // From here on the brush works on adjustment groups, beginning with 1. The mask and both
    // adjustments are set before the first stroke that is to use them.
    Must(ZelStartCopyStampProcessEx(s.photo, 1));
    Must(ZelSetCopyStampMaskEx(s.photo, 0, 50, 100));
    const double contrast = 30, saturation = 130;
    Must(ZelSetPropertyData(s.photo, kZelPropertyPartAdjustmentContrast, 0, sizeof contrast, &contrast));
    Must(ZelSetPropertyData(s.photo, kZelPropertyPartAdjustmentSaturation, 0, sizeof saturation, &saturation));
    // Starts the stroke that TimeMove continues.
    s.Paint(1, kScreen);
    report("a move of the adjustment brush (at most 2)", s.TimeMove());
    // The same measurement with 200 more strokes on record, which shows whether a move gets slower
    // as edits pile up.
    s.Paint(200, kScreen);
    report("the same after 200 strokes (at most 2)", s.TimeMove());
    Must(ZelSelectPartAdjustmentGroup(s.photo, 2));
    s.Paint(50, kPhoto);
    Must(ZelEndCopyStampProcess(s.photo));

    // Opened from the same file but never edited, so the difference between the two sessions is
    // the cost of the edits alone.
    const Session unedited(file);
    report("200 stamps, 100 specks, 2 groups replayed (at most 10)", s.TimeReplay(unedited, kPhoto));
    report("the same in a develop of the screen", s.TimeReplay(unedited, kScreen));
  }
  // The error code becomes the exit status, which is 0 only if the SDK ended without one.
  return ZelTerminateSDK();
}
