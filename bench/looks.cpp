// What a look costs a 24-megapixel picture with 16-bit planes, beside copying its planes with memcpy; what it costs to
// choose one; and the analyses of the automatic brightness. The best of several runs counts.
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/parallel.h"
#include "bench/timing.h"
#include "camera/model_table.h"
#include "colour/automatic/picture_statistics.h"
#include "colour/looks/lookset_profiles.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "property/looksets.h"
#include "tests/support/sample_picture.h"

using namespace zel;

namespace {

// Measures looks in two ways. Pictures applies finished profiles to a full-size picture and so
// shows the cost per pixel, while Choices builds a profile in each run and applies it to a single
// pixel, which shows the cost of building. Both go through Apply, which converts the image in
// place and ends the program on failure. The module and the profile manager have to be available
// first, and the manager is destroyed at the end.
constexpr int kWidth = 6000, kHeight = 4000;
constexpr uint32_t kSrgb = 1, kAdobeRgb = 2;

void Apply(CZelImage& image, const ZelRef<CZelProfile>& look, uint32_t space) {
  // The target has to be the space that the look was built for, so callers pass the same constant
  // to both.
  CZelProfile* to = CZelColorProfileManager::GetInstance()->GetWorkingSpaceProfile(space == kSrgb ? 1 : 32);
  if (!MatchImageColours(&image, look.get(), to, 0, 0, 0)) std::printf("failed\n"), std::exit(1);
}

// The style fills the last two fields of the query, and the camera model is the same for all the
// looks in Pictures.
ZelLooksetQuery Query(uint32_t style, uint32_t space) { return {GetModelIdFromIndex(68), space, style, style}; }

void Pictures() {
  const test::SamplePicture sample(kWidth, kHeight);
  const auto source = CZelImage::Create({kWidth, kHeight}, 2, 1, true, 16), image = source->Duplicate();
  for (int c = 0; c < 3; ++c) sample.CopyChannel(c, source->Samples<uint16_t>(c));
  // Serves twice: timed, it is the yardstick, and before each measured run it restores the
  // unconverted picture.
  const auto copy = [&] {
    for (int c = 0; c < 3; ++c) std::memcpy(image->planes[c], source->planes[c], source->planeSize);
  };
  const double plain = BestTime(9, copy);
  std::printf("24 megapixels, 16-bit planes\n  memcpy, one thread                       %6.1f ms\n", plain);

  const auto report = [&](const char* name, auto&& work) {
    for (const int workers : {1, 8}) {
      SetWorkerCountOverride(workers);
      double best = 1e30;
      // Each run is timed singly and the minimum is taken here, because the copy has to happen
      // between runs without being counted. The first time is bound to be below 1e30.
      for (int run = 0; run < 7; ++run) copy(), best = std::min(best, BestTime(1, work));  // always on the photo
      std::printf("  %-30s %d worker%s %6.1f ms  %5.1f memcpy\n", name, workers, workers == 1 ? " " : "s", best,
                  best / plain);
    }
  };
  const auto look = [&](const char* name, const ZelRef<CZelProfile>& profile, uint32_t space) {
    report(name, [&] { Apply(*image, profile, space); });
  };
  // The profile is built as an argument, before any timing starts, so only its application is
  // measured.
  look("standard", BuildLooksetProfileFromArchive(Query(kLooksetStandard, kSrgb)), kSrgb);
  look("landscape", BuildLooksetProfileFromArchive(Query(kLooksetLandscape, kSrgb)), kSrgb);
  look("standard, Adobe RGB", BuildLooksetProfileFromArchive(Query(kLooksetStandard, kAdobeRgb)), kAdobeRgb);
  look("landscape, Adobe RGB", BuildLooksetProfileFromArchive(Query(kLooksetLandscape, kAdobeRgb)), kAdobeRgb);
  look("the same in the limited mode", BuildLooksetGridFromArchive(Query(kLooksetLandscape, kAdobeRgb)), kAdobeRgb);
  // Converted once, outside the timing. The report still restores the 16-bit picture before each
  // run, but this work does not read it.
  const auto narrow = source->CreateConverted8Bit();
  report("histograms of a JPEG", [&] { ComputeBvxJpegStatistics(*narrow); });
}

// Every run has another step, so that nothing is found again.
void Choices() {
  // With a single pixel, converting costs next to nothing and the time is that of building the
  // profile.
  const auto pixel = CZelImage::Create({1, 1}, 2, 1, true, 16);
  // Shared by the reports and not reset between them. The contrast goes 0.05, 0.10, 0.15 and so
  // on, so a later report does not repeat the steps of an earlier one.
  double step = 0;
  const auto report = [&](const char* name, uint32_t space, auto&& build) {
    std::printf("  %-40s %6.1f ms\n", name, BestTime(9, [&] {
                  Apply(*pixel, build(OwnLook(kLooksetLandscape, {.contrast = step += 0.05})), space);
                }));
  };
  std::printf("from choosing a look or a step to the first pixel\n");
  report("sRGB", kSrgb, BuildLookProfile);
  report("Adobe RGB", kAdobeRgb, BuildLookProfile);
  report("Adobe RGB in the limited mode", kAdobeRgb,
         [](const OwnLook& look) { return BuildLookGrid(kAdobeRgb, look); });
  // Ignores the look and the step. Its own counter goes through the four styles in turn, so
  // neighbouring runs differ, but the fifth run asks for the first style again. The lambda is
  // mutable because it changes that counter.
  report("a camera with a built-in table", kSrgb, [camera = 0u](const OwnLook&) mutable {
    constexpr uint32_t kStyles[] = {kLooksetPortrait, kLooksetLandscape, kLooksetNeutral, kLooksetFine};
    return BuildLooksetProfileFromArchive({GetModelIdFromIndex(103), kSrgb, kStyles[camera++ % 4], 0});
  });
}

}  // namespace

int main() {
  if (LoadColourMatchingModule() != 0 || !CZelColorProfileManager::GetInstance()) return 1;
  const WorkerScope workers;
  Pictures();
  Choices();
  CZelColorProfileManager::DestroyInstance();
}
