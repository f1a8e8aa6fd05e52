// Sharpening and lighting of a RAW photo of 45 megapixels, step by step, beside one thread that copies four planes of
// 16 bits of that size. The best of several runs counts; the steps have the blocks of the neutral camera.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>

#include "base/parallel.h"
#include "bench/timing.h"
#include "plugins/cameramodel/develop_blocks.h"
#include "proc/detail/lighting/lighting_steps.h"
#include "proc/detail/lighting/ohyear.h"
#include "proc/detail/lighting/ohyear_mix.h"
#include "proc/detail/lighting/shrink_image.h"
#include "proc/detail/sharpening/sharpening_steps.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr tagZelSize kSize{8192, 5464};
// Set once in main before the first call of Measure, which divides by it.
double copying = 0;

// Squares each sample to make a dark, linear-looking picture from an even one: 65535 becomes 16383
// and 32768 becomes 4096. The square of 65535 still fits into 32 unsigned bits. The span covers
// the whole plane at once, planeSize / 2 being its number of 16-bit samples.
CZelImage::Ref Light(uint32_t colorModel) {
  auto picture = SampleImage(kSize, colorModel);
  for (uint32_t c = 0; c < picture->planeCount; ++c)
    for (uint16_t& sample : std::span(picture->Samples<uint16_t>(c)[0], picture->planeSize / 2))
      sample = static_cast<uint16_t>(uint32_t{sample} * sample >> 18);
  return picture;
}

// Makes a run that steps can work with outside a real develop. The given settings go in first and
// the fixed ones are written after them, so a caller cannot override the entries set here.
FakeRun RunWith(std::initializer_list<Setting> settings) {
  FakeRun run(settings);
  for (const ZelPropertyID id :
       {kZelPropertyModelParameters, kZelPropertyModelShadowHighlight, kZelPropertyModelSharpening})
    run->settings[id] = NeutralDevelopBlock(id, {.sharpness = 3});
  run->settings[kZelPropertyTrimmedSize] = Setting(0, kSize).bytes;
  run->settings[kZelPropertyRunSensorLevel] = Setting(0, 15871).bytes;
  run->settings[kZelPropertyRawBlackLevels] = std::vector<uint8_t>(16);
  run.values().sourceArea = {0, 0, kSize.width, kSize.height};
  // A table of 131072 entries of four bytes in which entry i holds i, so a step that looks up a
  // gain gets back the index it asked with.
  auto identity = CZelData::Create(131072 * 4);
  for (int32_t i = 0; i < 131072; ++i) StoreAs(identity->data() + 4 * i, i);
  run->processData()->slot(ZelCacheSlot::GainTable).SetObject(identity);
  return run;
}

// Builds and executes the step five times and returns the output of the last run, so that one row
// can feed another. The two times are the best of each kind and may come from different runs.
template <class Step, class... Arguments>
CZelImage::Ref Measure(const char* name, const char* aim, const FakeRun& run, CZelImage& picture,
                       Arguments... arguments) {
  CZelImage::Ref made;
  double processor = 1e30;
  const double time = BestTime(5, [&] {
    // Drops the picture of the run before, so that two results never have to exist at once.
    made = nullptr;
    const std::clock_t start = std::clock();
    const auto step = MakeZel<Step>(run, arguments...);
    if (const ZelError error = step->Execute(&picture); error != kZelError_None)
      std::printf("%s failed with %u\n", name, static_cast<unsigned>(error)), std::exit(1);
    // The step ends with this lambda, so the image needs its own reference to outlive it.
    made = CZelImage::Ref::Retain(step->outputImage());
    // On POSIX systems clock() adds up all threads, so eight workers that are busy for 50 ms count
    // as about 400 ms here.
    processor = std::min(processor, 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  });
  std::printf("%-36s %6.1f ms %5.2f %-10s %7.1f ms of all processors\n", name, time, time / copying, aim, processor);
  return made;
}

}  // namespace

int main() {
  const PlaneCacheScope planes;
  const WorkerScope workers;
  // One picture for the steps after demosaicing and one for those that read the mosaic; both are
  // reused by several rows.
  const auto colours = Light(kZelColorModel_RGBPlus), mosaic = Light(kZelColorModel_Mosaic);
  {
    const auto copy = colours->Duplicate();
    copying = BestTime(5, [&] {
      for (uint32_t c = 0; c < 4; ++c) std::memcpy(copy->planes[c], colours->planes[c], colours->planeSize);
    });
  }
  std::printf("%-36s %6.1f ms\n", "one thread copies four planes", copying);

  Measure<CZelUnSharpMaskProc>("sharpening", "(aim 1.5)", RunWith({{kZelPropertySharpnessMode, 1u}}), *colours);
  // Without the mode set above, this shows what the step costs when nobody asked for sharpening.
  Measure<CZelUnSharpMaskProc>("sharpening, off", "", RunWith({}), *colours);
  const FakeRun lit = RunWith({{kZelPropertyShadow, 4.0}, {kZelPropertyHighlight, -4.0}});
  const FakeRun automatic = RunWith({{kZelPropertyUsesKTOStep, 1u}, {kZelPropertyAutoBrightness, 2u}});
  // The measured step gets a run without a shrink image, because the assignments happen after it
  // returns. From then on both runs share its result, so this has to come before the rows that use
  // lit or automatic again.
  lit->shrinkImage = automatic->shrinkImage =
      Measure<CZelOhyearShrinkProc>("shrink image, once for a photo", "", lit, *mosaic);
  Measure<CZelOhyearProc>("shadows and highlights", "(aim 1.5)", lit, *mosaic);
  Measure<CZelOhyearProc>("shadows and highlights, off", "", RunWith({}), *mosaic);
  // The last argument goes on to the constructor of the step, behind the run.
  Measure<CZelKTOProc>("automatic brightness", "", automatic, *colours, nullptr);
  Measure<CZelOhyearMixProc>("first stage of a composite", "", lit, *colours);
}
