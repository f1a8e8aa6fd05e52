// The lens corrections on a picture of 24 megapixels, beside copying three of its 16-bit planes with memcpy. The best
// of several runs counts; the first column is one worker, the second all of them. Tables and mappings are made in each
// run.
#include <cstdio>
#include <cstring>

#include "base/parallel.h"
#include "bench/timing.h"
#include "lens/coefficients.h"
#include "proc/lens/colour_fringes.h"
#include "proc/lens/deconvolution.h"
#include "proc/lens/distortion.h"
#include "proc/lens/vignetting.h"
#include "property/image_area_record.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr tagZelSize kSize{6000, 4000};
constexpr tagZelFPoint kCentre{2999.5, 1999.5};
constexpr uint32_t kPitch = 6000;

double copying = 0;

template <class Work>
void Measure(const char* name, Work&& work) {
  std::printf("%-44s", name);
  for (const int32_t workers : {1, WorkerCount()}) {
    const WorkerLimit limit(workers);
    const double time = BestTime(5, work);
    std::printf("%8.1f ms (%5.1f)", time, time / copying);
  }
  std::printf("\n");
}

// A run of a RAW file whose lens has `atCorner` millionths at 21.635 mm, from `atCentre` by the square of the radius.
FakeRun RunWith(ZelPropertyID correction, ZelCacheSlot slot, ZelLensTable kind, double atCentre, double atCorner) {
  FakeRun run{{correction, 100.0},
              {kZelPropertyFileKind, uint32_t{kZelFileKind_OR2}},
              {kZelPropertyModelID, 0x80000355u},
              {kZelPropertyHasLensData, 0u},  // so that the table below is not made anew
              {kZelPropertyPixelPitch, kPitch},
              {kZelPropertyTrimmedSize, kSize},
              {kZelPropertyRunCenter, kCentre}};
  run.values().sourceRect = Rect::Of({kSize.width, kSize.height}).Record();
  std::vector<int32_t> table(ZelLensTableEntries(kind));
  for (size_t i = 0; i < table.size(); ++i) {
    const double r = static_cast<double>(i % kForwardEntries) / kLensSteps;
    table[i] = ToInt(atCentre + (atCorner - atCentre) * r * r);
  }
  run->processData()->slot(slot).SetObject(CZelData::CreateFrom(table.data(), table.size() * sizeof table[0]));
  return run;
}

}  // namespace

int main() {
  const PlaneCacheScope planes;
  const WorkerScope workers;
  const auto picture = SampleImage(kSize), own = picture->Duplicate();
  own->workingCopy = 1;
  copying = BestTime(5, [&] {
    for (uint32_t c = 0; c < 3; ++c) std::memcpy(own->planes[c], picture->planes[c], picture->planeSize);
  });
  std::printf("memcpy of three planes: %.1f ms; in brackets how many times that\n", copying);

  FakeRun bent =
      RunWith(kZelPropertyDistortionCorrection, ZelCacheSlot::DistortionTable, ZelLensTable::Distortion, 0, -50000);
  Check(bent->Set(prop::FineRotation, 2));
  Measure("distortion with fine rotation, six taps", [&] {
    const tagZelFRect whole{0, 0, kSize.width, kSize.height};
    Check(MakeZel<CZelDistortionCorrectionProc>(bent, whole)->Execute(picture.get()));
  });

  const FakeRun dark =
      RunWith(kZelPropertyVignettingCorrection, ZelCacheSlot::VignettingTable, ZelLensTable::Vignetting, 1e6, 950000);
  Measure("vignetting", [&] { Check(MakeZel<CZelVignettingCorrectionProc>(dark)->Execute(own.get())); });

  const FakeRun fringed = RunWith(kZelPropertyChromaticAberrationCorrection, ZelCacheSlot::AberrationTable,
                                  ZelLensTable::ChromaticAberration, 0, 12000);
  Measure("colour fringes", [&] { Check(MakeZel<CZelSRAWColorAberrationProc>(fringed)->Execute(own.get())); });

  for (const double widest : {2.2, 6.0}) {
    LensBlur blur;
    for (size_t k = 0; k < blur.sigmas.size(); ++k)
      blur.sigmas[k] = (1 + (widest - 1) * static_cast<double>(k) / 9) * kPitch / 1000;
    Measure(widest < 3 ? "restoration of a mosaic, sigma up to 2.2" : "restoration of a mosaic, sigma up to 6", [&] {
      const auto from = picture->Samples<const uint16_t>(0);
      const auto to = own->Samples<uint16_t>(0);
      std::memcpy(own->planes[0], picture->planes[0], picture->planeSize);  // the step starts from a copy
      Check(Deconvolution(blur, {PitchInMillimetres(kPitch), kCentre, 65535}, 1)
                .Restore(from, to, {0, 0, kSize.width, kSize.height}));
    });
  }
}
