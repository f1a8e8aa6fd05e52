// RAW data of 45 megapixels on all workers, as multiples of the time in which one thread copies the four planes of the
// developed picture with memcpy. The best of several runs counts, so memory is warm for both.
#include <cstdio>
#include <cstring>

#include "base/call_scope.h"
#include "base/error.h"
#include "bench/timing.h"
#include "proc/detail/bayer_noise.h"
#include "proc/detail/wavelet_noise.h"
#include "proc/raw/decode/lossless_mosaic.h"
#include "proc/raw/demosaic/demosaic_fast.h"
#include "proc/raw/demosaic/demosaic_full.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/white_balance_steps.h"
#include "tests/support/fake_run.h"
#include "tests/support/mosaic_frame.h"
#include "tests/support/sample_picture.h"

namespace {

// Stays 0 until main has timed the copy; Show divides by it, so no row may be printed earlier.
double memcpyTime = 0;

// Takes the best of eight runs. The last figure is the multiple of the copy, so 60 ms beside 30 ms
// prints 2.00, and the aim is shown only if it is above 0.
template <class Work>
void Show(const char* name, double aim, Work&& work) {
  const double time = BestTime(8, work);
  std::printf("%-36s %7.1f ms %6.2f", name, time, time / memcpyTime);
  aim > 0 ? std::printf("  (aim %.0f)\n", aim) : std::printf("\n");
}

// Stands at the head of a chain in place of a real step. Its output image is set in the
// constructor and Process has nothing to do, so the step linked behind it finds the mosaic ready.
struct MosaicSource final : CZelBaseProc {
  MosaicSource(zel::ZelRef<CZelPropertyServer> server, zel::ZelRef<CZelImage> image)
      : CZelBaseProc(server, zel::kStepThrough) {
    SetOutputImage(image);
  }
  ZelError Process(zel::Band&) override { return kZelError_None; }
};

// Builds a new run, source and step on each call, so no state passes from one measured run to the
// next, and making them counts in the time. Only the step is executed, as the source already holds
// its output. A failure prints a word but does not stop the program.
template <class Step, class... Args>
void Develop(const zel::ZelRef<CZelImage>& mosaic, const Args&... args) {
  zel::test::FakeRun run;
  const auto source = zel::MakeZel<MosaicSource>(run.server(), mosaic);
  const auto step = zel::MakeZel<Step>(run.server(), args...);
  source->LinkTo(step.get());
  if (step->Execute() != kZelError_None) std::puts("failed");
}

}  // namespace

int main() {
  const zel::CallScope call;
  constexpr uint32_t kWidth = 8192, kHeight = 5464;
  const auto mosaic = CZelImage::Create({kWidth, kHeight}, 1, kZelPixelOrder_Interleaved, false, 16);
  const zel::Plane<uint16_t> samples = mosaic->Samples<uint16_t>(0);
  zel::test::SamplePicture(kWidth, kHeight, 1).CopyChannel(0, samples);
  // Shifting by 5 brings 16 bits down to 11: 65535 becomes 2047. All rows below work on samples of
  // this range.
  for (uint32_t y = 0; y < kHeight; ++y)
    for (uint32_t x = 0; x < kWidth; ++x) samples[static_cast<int32_t>(y)][x] >>= 5;

  {
    // The two pictures live only in this block. The four planes copied from each come to about 358
    // MB, which is given back before the real work is measured.
    const auto from = CZelImage::Create({kWidth, kHeight}, 5, kZelPixelOrder_Planar, true, 16), to = from->Duplicate();
    memcpyTime = BestTime(8, [&] {
      for (int p = 0; p < 4; ++p) std::memcpy(to->planes[p], from->planes[p], from->planeSize);
    });
  }
  std::printf("%-36s %7.1f ms   1.00\n", "memcpy, one thread", memcpyTime);

  // The span starts at the first row and runs over width times height samples, which relies on
  // rows that follow each other without a gap.
  const auto stream = zel::test::MosaicFrame({samples[0], size_t{kWidth} * kHeight}, kWidth);
  // Shows how well the sample compresses, on which the decoding time depends. A stream of
  // 33,570,816 bytes would be 6.0 bits for each of the 44,761,088 samples.
  std::printf("%.1f bits for a sample\n", static_cast<double>(stream.size()) * 8 / kWidth / kHeight);
  zel::MosaicRequest request;
  request.size = {kWidth, kHeight};
  Show("lossless decoding", 3, [&] { (void)zel::DecodeLosslessMosaic(stream, request); });
  Show("demosaic, full quality", 0, [&] { Develop<CZelInterpolateFullHQProc>(mosaic); });
  Show("white balance and full quality", 2, [&] {
    // A chain of three made by hand, since Develop links just one step. The balance has to run
    // first because the demosaic reads its output, and the || leaves the demosaic out if the
    // balance fails.
    zel::test::FakeRun run;
    const auto source = zel::MakeZel<MosaicSource>(run.server(), mosaic);
    const auto balance = zel::MakeZel<CZelWbProc>(run.server());
    const auto demosaic = zel::MakeZel<CZelInterpolateFullHQProc>(run.server());
    source->LinkTo(balance.get());
    balance->LinkTo(demosaic.get());
    if (balance->Execute() != kZelError_None || demosaic->Execute() != kZelError_None) std::puts("failed");
  });
  Show("demosaic, fast", 2, [&] { Develop<CZelInterpolateFullLowQualityProc>(mosaic); });
  // No CZelWbProc stands before this step; the flags ask the demosaic itself for the gains and the
  // black level.
  constexpr ZelHalfDemosaicOptions kWithBalance{.applyGains = true, .subtractBlack = true};
  Show("demosaic, half size", 2, [&] { Develop<CZelInterpolateHalfProc>(mosaic, kWithBalance); });
  // This row and the next get the writable samples of the mosaic itself, not a copy. Keep them
  // last, so that the rows above are sure to see the mosaic as it was prepared.
  Show("noise of single samples", 0, [&] { zel::Check(zel::BayerRangeFilterNR(samples, {})); });
  Show("stripes", 0, [&] { zel::Check(zel::WaveletNoiseReduceRaw(samples)); });
}
