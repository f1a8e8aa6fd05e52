// The steps of a JPEG develop on a picture of 24 megapixels with 16-bit planes, beside copying its planes with memcpy.
// The best of several runs counts; the first column is one worker, the second all of them.
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "bench/timing.h"
#include "colour/curves/curve_records.h"
#include "proc/colour/rgb_recipe.h"
#include "proc/detail/colour_moire.h"
#include "proc/detail/jpeg_noise.h"
#include "proc/detail/output_sharpness.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

// Runs single steps of the develop on one shared sample picture and prints their times as
// multiples of a plain copy. `main` makes the picture and measures the copy first, because
// `Measure` reads both. Each step gets a made-up run that holds just the settings it is to act on,
// and is timed first with one thread and then with all of them.
CZelImage::Ref picture;
// The divisor of the printed ratios, so it has to be measured before the first call of `Measure`.
double copying = 0;

template <class Step>
void Measure(const char* name, FakeRun run) {
  std::printf("%-34s", name);
  // Here -1 asks for all the workers.
  for (const int32_t threads : {1, -1}) {
    run.values().developThreadCount = threads;
    const double time = BestTime(3, [&] {
      // A new step for each run, so its construction counts as well.
      const auto step = MakeZel<Step>(run);
      // A step that hands back its input has done no work, and its time would look splendid; that
      // ends the bench just as an error does.
      if (step->Execute(picture.get()) != kZelError_None || step->outputImage() == picture.get())
        std::printf("failed\n"), std::exit(1);
    });
    std::printf("%8.0f ms (%5.1f)", time, time / copying);
  }
  std::printf("\n");
}

}  // namespace

int main() {
  const PlaneCacheScope planes;
  const WorkerScope workers;
  picture = SampleImage({6000, 4000});
  const auto copy = picture->Duplicate();
  copying = BestTime(5, [&] {
    for (uint32_t c = 0; c < 3; ++c) std::memcpy(copy->planes[c], picture->planes[c], picture->planeSize);
  });
  std::printf("memcpy of three planes: %.0f ms; in brackets how many times that\n", copying);

  FakeRun recipe{{kZelPropertySaturation, 130.0}};
  // Has to run before the curve tables are put into the slots below, or it would not show
  // saturation alone.
  Measure<CZelRGBRecipeProc>("saturation", recipe);
  auto table = CZelData::Create(65536 * 4);
  // One entry of four bytes for each 16-bit code, and each code maps to itself: the lookups are
  // made, yet the curves change no value.
  for (int32_t i = 0; i < 65536; ++i) reinterpret_cast<int32_t*>(table->data())[i] = i;
  for (size_t c = 0; c < 4; ++c) recipe->processData()->curveSlot(ZelCacheSlot::UserCurve, c).SetObject(table);
  Measure<CZelRGBRecipeProc>("saturation and four curves", recipe);
  Measure<CZelSharpnessProc>("output sharpness", {{kZelPropertySharpnessMode, 0u}, {kZelPropertyOutputSharpness, 2.0}});
  Measure<CZelColorMoireReductionProc>("colour moire, level 1", {{kZelPropertyColorMoireReduction, 1u}});
  Measure<CZelColorMoireReductionProc>("colour moire, level 5", {{kZelPropertyColorMoireReduction, 5u}});
  Measure<CZelJpegNRProc>("luminance noise", {{kZelPropertyLuminanceNoiseReduction, 10.0}});
  Measure<CZelJpegNRProc>("chrominance noise", {{kZelPropertyChrominanceNoiseReduction, 10.0}});
}
