// Changing the colours of a 24-megapixel picture with 16-bit planes, beside copying its planes with memcpy and beside
// Little CMS; and the tone tables that every move of a slider builds anew. The best of several runs counts.
#include <lcms2.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "bench/timing.h"
#include "colour/curves/curve_tables.h"
#include "colour/curves/tone_tables.h"
#include "colour/profiles/colour_grid.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "tests/support/sample_picture.h"

using namespace zel;

namespace {

// Measures colour conversion on one sample picture and then the building of curve tables. Pictures
// first times a plain memcpy and Little CMS as yardsticks, then passes three kinds of conversion
// to a common report, which runs each with one and with eight workers. Tables times two builders
// on the same five curve points. The colour matching module has to be loaded before either, and
// the profile manager is destroyed only after both are done. A failed conversion ends the program,
// so no time is printed for it.
constexpr int kWidth = 6000, kHeight = 4000;
constexpr double kMegapixels = kWidth * kHeight / 1e6;

void Must(bool done) {
  // The comma makes one statement of the message and the exit, so both depend on the condition.
  if (!done) std::printf("failed\n"), std::exit(1);
}

// An RGB profile that is a table, as scanners have them.
ZelRef<CZelProfile> TableProfile() {
  cmsHPROFILE srgb = cmsCreate_sRGBProfile(), lab = cmsCreateLab2Profile(nullptr);
  // Linking sRGB to Lab and saving the link as a device profile gives a profile that holds a table
  // instead of curves and a matrix.
  cmsHTRANSFORM link = cmsCreateTransform(srgb, TYPE_RGB_16, lab, TYPE_Lab_16, INTENT_RELATIVE_COLORIMETRIC, 0);
  cmsHPROFILE profile = cmsTransform2DeviceLink(link, 2.1, cmsFLAGS_GUESSDEVICECLASS);
  cmsUInt32Number size = 0;
  // With a null buffer the call only reports the size needed; the second call then fills a vector
  // of exactly that size.
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::vector<uint8_t> bytes(size);
  cmsSaveProfileToMem(profile, bytes.data(), &size);
  return MakeZel<CZelProfile>(CZelData::CreateFrom(bytes.data(), bytes.size()));
}

void Pictures() {
  CZelColorProfileManager& manager = *CZelColorProfileManager::GetInstance();
  const test::SamplePicture sample(kWidth, kHeight);
  const auto image = CZelImage::Create({kWidth, kHeight}, 2, 1, true, 16), copy = image->Duplicate();
  for (int c = 0; c < 3; ++c) sample.CopyChannel(c, image->Samples<uint16_t>(c));

  const double plain = BestTime(5, [&] {
    // The time of this loop is the unit for the memcpy column below, so it has to move the same
    // three planes that the conversions work on.
    for (int c = 0; c < 3; ++c) std::memcpy(copy->planes[c], image->planes[c], image->planeSize);
  });
  std::printf("24 megapixels, 16-bit planes\n  memcpy, one thread             %7.1f ms\n", plain);

  const CZelData &from = *manager.GetWorkingSpaceProfile(1)->GetLoadedData(),
                 &to = *manager.GetWorkingSpaceProfile(2)->GetLoadedData();
  // The peer converts between the same two working spaces as the "curves and matrix" case, which
  // makes those two times comparable.
  cmsHTRANSFORM peer =
      cmsCreateTransform(cmsOpenProfileFromMem(from.data(), from.size()), TYPE_RGB_16,
                         cmsOpenProfileFromMem(to.data(), to.size()), TYPE_RGB_16, INTENT_RELATIVE_COLORIMETRIC, 0);
  // TYPE_RGB_16 means interleaved pixels, so Little CMS gets its own copy of the sample instead of
  // the planes.
  std::vector<uint16_t> pixels = sample.Interleaved16();
  // Input and output are the same buffer, so the second run converts what the first one wrote.
  const double theirs = BestTime(2, [&] { cmsDoTransform(peer, pixels.data(), pixels.data(), kWidth * kHeight); });
  std::printf("  Little CMS, one thread         %7.1f ms\n", theirs);

  // Built once, outside the timed work, so the making of the table is not counted.
  const auto scanner = TableProfile();
  const auto report = [&](const char* name, auto&& work) {
    for (int workers : {1, 8}) {
      SetWorkerCountOverride(workers);
      const double ours = BestTime(5, work);
      // Megapixels divided by milliseconds, times 1000, gives the rate: 24 megapixels in 12 ms are
      // 2000 megapixels/s.
      std::printf("  %-22s %d worker%s %7.1f ms  %5.1f memcpy  %6.0f megapixels/s\n", name, workers,
                  workers == 1 ? " " : "s", ours, ours / plain, kMegapixels / ours * 1000);
    }
    SetWorkerCountOverride(0);
  };
  report("curves and matrix", [&] {
    Must(MatchImageColours(image.get(), manager.GetWorkingSpaceProfile(1), manager.GetWorkingSpaceProfile(2), 0, 2, 0));
  });
  report("grid of a profile",
         [&] { Must(MatchImageColours(image.get(), scanner.get(), manager.GetWorkingSpaceProfile(2), 0, 2, 0)); });
  // 4913 is 17 cubed. The grid holds three blocks of that length, one for each output channel.
  std::vector<uint32_t> grid(3 * 4913);
  for (size_t i = 0; i < 4913; ++i) {
    // Fills a grid that maps each colour to itself, with the first channel changing slowest. Entry
    // 1000 lies at steps 3, 7 and 14 of the axes and gets 12285, 28665 and 57330. The last step,
    // 16, gives 65520, which still fits in 16 bits.
    grid[i] = static_cast<uint32_t>(i / 289 * 4095);
    grid[4913 + i] = static_cast<uint32_t>(i / 17 % 17 * 4095);
    grid[2 * 4913 + i] = static_cast<uint32_t>(i % 17 * 4095);
  }
  report("grid of a preset", [&] {
    ApplyGrid17ToPlanes({image->Samples<uint16_t>(0), image->Samples<uint16_t>(1), image->Samples<uint16_t>(2)},
                        grid.data());
  });
}

void Tables() {
  constexpr int kEntries = 131072;
  ZelCurveBlock block{};
  block.inputHigh = block.outputHigh = 1;
  block.shadow = -2;
  block.points.storedCount = block.points.count = 5;
  // The points rise in both directions and run from 0 to 16383 at both ends. Both counts above
  // have to match the five copied here.
  const uint16_t x[] = {0, 2000, 6000, 12000, 16383}, y[] = {0, 1500, 7000, 13500, 16383};
  std::copy(x, x + 5, block.points.x);
  std::copy(y, y + 5, block.points.y);
  block.points.outputHigh = 4095;
  std::vector<uint32_t> table(kEntries), inverse(kEntries);
  std::printf("tables of 131072 entries\n");
  std::printf(
      "  tone table with its inverse    %7.2f ms\n", BestTime(20, [&] {
        ZelBuildToneTable(
            {.header = {0, 100, 1, 1, 2, 0.3}, .points = block.points, .mid = 350, .highlight = 1, .shadow = -1}, table,
            inverse.data());
      }));
  std::printf("  curve table                    %7.2f ms\n", BestTime(20, [&] {
                // The size is passed in bytes: 131072 entries of 4 bytes are 524288. The table is
                // unsigned here, and the cast only changes how its 32-bit entries are viewed.
                Must(ZelBuildCurveTable(0, kZelCurveKind_12BitWide, &block, reinterpret_cast<int32_t*>(table.data()),
                                        kEntries * 4));
              }));
}

}  // namespace

int main() {
  Must(LoadColourMatchingModule() == 0);
  const WorkerScope workers;
  Pictures();
  Tables();
  // Comes last because Pictures uses profiles that it gets from the manager.
  CZelColorProfileManager::DestroyInstance();
}
