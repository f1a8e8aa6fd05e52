// The RAW stage on 45 megapixels: white balance of the mosaic, the tone kernel in the forms that cameras need, and the
// return of highlights, beside one thread's memcpy of the four 16-bit planes. The best of several runs counts.
#include <cstdio>
#include <cstring>
#include <memory>

#include "base/parallel.h"
#include "bench/timing.h"
#include "image/image.h"
#include "proc/raw/highlight_range.h"
#include "proc/raw/recipe/raw_recipe_kernels.h"
#include "proc/raw/white_balance_steps.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_picture.h"

using namespace zel;

namespace {

constexpr int32_t kWidth = 8192, kHeight = 5464;

double copied = 0;  // the time of memcpy

// Times rows, a function that gets a first row and the row after the last, over the whole height.
// The pieces are made in steps of 8 rows, of which the height has exactly 683, and the number of
// workers is fixed at 8, as the heading that main prints says.
template <class Rows>
void Report(const char* name, Rows&& rows) {
  const double time = BestTime(5, [&] { Check(ParallelRows(kHeight, rows, {.step = 8, .workers = 8})); });
  std::printf("  %-34s %7.1f ms  %5.2f memcpy\n", name, time, time / copied);
}

// Curves like those of a camera: an S for the luminance, a slope for the rest.
struct Tables {
  // The params below keep plain pointers into these tables, so the object has to live as long as
  // any kernel uses its params.
  std::unique_ptr<RawToneTable> tone = std::make_unique<RawToneTable>();
  // Two tables of the same length for the same place in the params: main sets params.chroma to one
  // or the other. The gain is the same everywhere.
  std::vector<int32_t> chroma = std::vector<int32_t>(65536), gain = std::vector<int32_t>(65536, 64);
  std::vector<uint16_t> limit = std::vector<uint16_t>(2047);
  ZelRawRecipeKernelParams params;

  Tables() {
    for (int32_t i = 0; i < kRawToneEntries; ++i) {
      // The index is scaled so that 32767 is 1, and everything above stays at 1. The curve starts
      // at 0, reaches about 42598 halfway, which is 65 percent of the top, and ends at 65535.
      const double x = std::min(i / 32767.0, 1.0);
      (*tone)[static_cast<size_t>(i)] = static_cast<int32_t>(65535 * x * (1.6 - 0.6 * x));
    }
    // Centred on the middle: entry 0 holds -32768, entry 32768 holds 0 and entry 65535 holds
    // 32767.
    for (int32_t i = 0; i < 65536; ++i) chroma[static_cast<size_t>(i)] = i - 32768;
    // A gentle fall in whole numbers, from 1024 at entry 0 to 1024 - 255 = 769 at entry 2046.
    for (int32_t i = 0; i < 2047; ++i) limit[static_cast<size_t>(i)] = static_cast<uint16_t>(1024 - i / 8);
    params.firstTone = params.secondTone = tone.get();
    params.luminanceLimit = params.greenBlueLimit = params.greenRedLimit = limit.data();
    // These fit the base weights in the next line: 721 is 1024 - 303, 910 is 1024 - 114, and the
    // three weights add up to 1024. Change them together.
    params.redFromRed = 721, params.redFromBlue = -114, params.blueFromRed = -303, params.blueFromBlue = 910;
    params.base = {303, 607, 114};
    params.chromaByMagnitude = true;
  }
};

}  // namespace

int main() {
  const WorkerScope ready;
  const test::SamplePicture sample(kWidth, kHeight);
  const auto image = CZelImage::Create({kWidth, kHeight}, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16);
  const auto output = image->Duplicate();
  // The sample picture fills three planes, and dividing by 4 keeps the values at or below 16383.
  for (int c = 0; c < 3; ++c) {
    const auto plane = image->Samples<uint16_t>(static_cast<uint32_t>(c));
    sample.CopyChannel(c, plane);
    for (int32_t y = 0; y < kHeight; ++y)
      for (int32_t x = 0; x < kWidth; ++x) plane[y][x] /= 4;
  }
  // The fourth plane repeats the second. This has to follow the division, so that it has the same
  // range.
  std::memcpy(image->planes[3], image->planes[1], image->planeSize);
  copied = BestTime(5, [&] {
    for (int c = 0; c < 4; ++c) std::memcpy(output->planes[c], image->planes[c], image->planeSize);
  });
  std::printf("45 megapixels, 8 workers\n  %-34s %7.1f ms\n", "memcpy of four planes, one thread", copied);

  MosaicBalance balance;
  balance.gains = {2000, 1024, 1024, 1600};
  balance.black = CellValues::Same(512);
  // Reading the samples as signed 16 bits changes nothing, because they are at most 16383. A piece
  // from row 16 to row 24 becomes a rectangle at y = 16 with a height of 8.
  Report("white balance of the mosaic", [&](int32_t begin, int32_t end) {
    BalanceMosaic(balance, image->Samples<const int16_t>(0), output->Samples<int16_t>(0),
                  {0, begin, kWidth, end - begin});
  });

  Tables tables;
  ZelRawRecipePlanes planes;
  // Three planes go in and out, while the fourth is only read, as the luminance. Input and output
  // are different pictures, so each report starts from the same samples.
  for (uint32_t c = 0; c < 3; ++c) {
    planes.in[c] = image->Samples<const uint16_t>(c);
    planes.out[c] = output->Samples<uint16_t>(c);
  }
  planes.luminance = image->Samples<const uint16_t>(3);
  // Holds the tables by reference, so each report sees the params as they stand at that moment.
  // The lines between the reports change only what differs from the one before.
  const auto report = [&](const char* name, auto* kernel) {
    Report(name, [&](int32_t begin, int32_t end) { kernel(tables.params, planes, {0, begin, kWidth, end - begin}); });
  };
  tables.params.chroma = tables.chroma.data();
  report("tone, chroma as a curve", ZelRawRecipeMainKernel);
  tables.params.chroma = tables.gain.data();
  // Table and flag go together. The flag is not set back, so the reports after this one use the
  // gain form as well.
  tables.params.chromaTableIsGain = true;
  report("tone, chroma as a gain", ZelRawRecipeMainKernel);
  std::vector<uint32_t> radial(14000, 900000);
  // The offsets are minus half the width and half the height, which puts the origin in the middle
  // of the picture. All entries of the table are equal, so the lookup is timed and not a
  // particular falloff.
  tables.params.radial = {.blend = 1024, .scale = 2, .x = -4096, .y = -2732, .gains = radial.data()};
  report("the same with vignetting", ZelRawRecipeMainKernel);
  // Cleared so that the next report does not include the vignetting.
  tables.params.radial = {};
  const std::array<int32_t, 65> regions{};
  tables.params.regions = regions.data();
  report("tone of the newest cameras", ZelRawRecipePackedKernel);

  // Only the first four of the 39 entries are given; the others are 0.
  const std::array<double, 39> levels{12, 0, 4607, 1200};
  const test::FakeRun run{{kZelPropertyModelID, 0x80000424u}, {kZelPropertyLevelRecord, levels}};
  const HighlightRange range(*run.server(), {2000, 1024, 1024, 1600}, false);
  Plane<const uint16_t> in[4];
  Plane<uint16_t> out[4];
  // The comma keeps both assignments in the loop, which fills all four planes of each side.
  for (uint32_t c = 0; c < 4; ++c) in[c] = image->Samples<const uint16_t>(c), out[c] = output->Samples<uint16_t>(c);
  Report("return of highlights", [&](int32_t begin, int32_t end) {
    range.Apply(in, out, {0, begin, kWidth, end - begin});
  });
}
