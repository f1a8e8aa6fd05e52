// Demosaicing and noise reduction of 45 megapixels on all workers, as multiples of the time in which one thread copies
// the four planes of the developed picture. Processor time is what counts on a machine that is busy with other things.
#include <cstdio>
#include <cstring>
#include <ctime>

#include "base/call_scope.h"
#include "bench/timing.h"
#include "proc/detail/raw_noise/after_gamma_pony.h"
#include "proc/detail/raw_noise/colour_median.h"
#include "proc/detail/raw_noise/pony.h"
#include "proc/detail/raw_noise/purple_fringes.h"
#include "proc/raw/demosaic/demosaic_full.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/white_balance_steps.h"
#include "step/step_chain.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_picture.h"

using namespace zel;

namespace {

// Zero means that nothing has been measured yet; the first call of Show puts its own time here.
double memcpyTime = 0;

// One run outside the clocks warms the memory. After that the wall time is the best run, but the
// processor time is the mean: 1200 ms over four runs prints as 300 ms.
template <class Work>
void Show(const char* name, double aim, Work&& work) {
  constexpr int kRuns = 4;
  work();
  const std::clock_t start = std::clock();
  const double time = BestTime(kRuns, work);
  const double processor = static_cast<double>(std::clock() - start) * 1000 / CLOCKS_PER_SEC / kRuns;
  // The first row becomes the unit for all later ones and so shows 1.00. The copy therefore has to
  // be the first call in main.
  if (memcpyTime == 0) memcpyTime = time;
  std::printf("%-36s %7.1f ms %6.2f  %7.1f ms of all processors", name, time, time / memcpyTime, processor);
  aim > 0 ? std::printf("  (aim %g)\n", aim) : std::printf("\n");
}

// Sends the input through a new chain with one step for each type, added from left to right:
// Run<CZelWbProc, Demosaic> balances first and then demosaics. The settings are made anew on each
// call, so two rows differ only in what they pass.
template <class... Steps>
ZelRef<CZelImage> Run(CZelImage& input, double luminance, double colour,
                      kZelProcessRatio ratio = kZelProcessRatio_Full) {
  test::FakeRun run{
      {prop::LuminanceNoiseReduction, luminance}, {prop::ChrominanceNoiseReduction, colour}, {prop::ISOSpeed, 1600u}};
  run.values().developQuality = 2;
  run.values().ratio = ratio;
  StepChain chain(run.server());
  (chain.Add<Steps>(), ...);
  return chain.Run(input);
}

}  // namespace

int main() {
  const CallScope call;
  constexpr int32_t kWidth = 8192, kHeight = 5464;
  const auto mosaic = CZelImage::Create({kWidth, kHeight}, kZelColorModel_Mosaic, kZelPixelOrder_Planar, true, 16);
  const Plane<uint16_t> samples = mosaic->Samples<uint16_t>(0);
  test::SamplePicture(kWidth, kHeight, 1).CopyChannel(0, samples);
  // Shifting by 2 leaves 14 of 16 bits, at most 16383.
  for (int32_t y = 0; y < kHeight; ++y)
    for (int32_t x = 0; x < kWidth; ++x) samples[y][x] >>= 2;

  using Demosaic = CZelInterpolateFullHQProc;
  // Developed with both noise settings at 0. It is the source of the copy and later the input of
  // the median, so it should keep its samples; work that may change a picture gets the copy.
  const auto full = Run<Demosaic>(*mosaic, 0, 0), copy = full->Duplicate();
  Show("memcpy, one thread", 0, [&] {
    for (size_t p = 0; p < 4; ++p) std::memcpy(copy->planes[p], full->planes[p], full->planeSize);
  });
  Show("white balance and demosaic", 2, [&] { Run<CZelWbProc, Demosaic>(*mosaic, 0, 0); });
  // The three rows from here use the same step and the same mosaic, once with each noise setting
  // and once with both, so the costs can be compared with each other.
  Show("demosaic and luminance noise", 0, [&] { Run<Demosaic>(*mosaic, 15, 0); });
  Show("demosaic and colour noise", 0, [&] { Run<Demosaic>(*mosaic, 0, 15); });
  Show("demosaic and both", 6, [&] { Run<Demosaic>(*mosaic, 15, 15); });
  Show("median of colour differences", 0, [&] { Run<CZelMedianProc>(*full, 0, 0); });
  // The fake run is a temporary that lasts to the end of the statement, long enough for the call
  // that uses its server.
  Show("purple fringes", 0, [&] { Check(PurpleFringeOperation({*test::FakeRun().server(), {}, *copy, {}})); });

  StepChain smaller(test::FakeRun().server());
  // This chain is built by hand because Run passes no options to its steps. Gains and black level
  // are asked of the demosaic, as no balance step stands before it.
  smaller.Add<CZelInterpolateHalfProc>(
      ZelHalfDemosaicOptions{.reduction = kZelProcessRatio_Half, .applyGains = true, .subtractBlack = true});
  const auto half = smaller.Run(*mosaic);
  Show("half size, both", 0, [&] { Run<CZelPonyProc>(*half, 15, 15, kZelProcessRatio_Half); });
  // Changes only what the picture says about itself; no sample is converted. The row above needs
  // the model that the demosaic gave, so this line must stay between the two.
  half->colorModel = kZelColorModel_RGB;
  Show("half size, behind the tone curve", 0, [&] { Run<CZelAfterGammaPonyProc>(*half, 15, 15); });
}
