/*
 * Changes the colours of a finished picture in place, either through profiles or by fixed
 * formulas. The profile routes share one course: settle the cases that need no work, get the
 * existing profile manager, find the profile of the picture's recorded space, then hand the
 * profiles to the colour matching. ConvertColorSpace also records the new space, whereas device
 * matching and proofing leave the record as it was. The formula route needs no manager; it works
 * on the samples of 16-bit pictures, with the rows spread over the workers.
 */
#include "proc/colour/image_conversions.h"

#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/vectorised.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "os/file.h"
#include "proc/colour/colour_channels.h"
#include "proc/colour/luma_chroma.h"

namespace zel {
namespace {

constexpr uint32_t kNoColourSpace = 0xFFFFFFFF, kSrgb = 1;

bool StaysAsItIs(const CZelImage& image) { return image.hdrMode == 1 || image.colorSpace == kNoColourSpace; }
uint32_t FormatFlag(const CZelImage& image) { return image.imageSource == kZelImageSrc_Thumbnail ? 1 : 0; }
ZelError Outcome(uint32_t matched) { return matched == 1 ? kZelError_None : kZelError_NotAnImage; }

CZelProfile* SpaceOf(CZelColorProfileManager& manager, uint32_t colourSpace) {
  return manager.GetWorkingSpaceProfile(static_cast<int32_t>(colourSpace));
}

using Table = std::vector<uint16_t>;
// One entry for each 16-bit value, so a sample can serve as an index without a test. Results are
// cut off, not rounded: with the exponent 2.2, 32768 becomes 14263. The ends, 0 and 65535, stay
// where they are.
Table PowerTable(double exponent) {
  Table table(65536);
  for (int32_t v = 0; v < 65536; ++v) {
    table[static_cast<size_t>(v)] = static_cast<uint16_t>(std::pow(v / 65535.0, exponent) * 65535);
  }
  return table;
}

ZEL_VECTORISED void ConvertPrimaries(ColourRow<uint16_t> row, const uint16_t* toLight, const uint16_t* toCode) {
  // Saturated colours give sums below 0 or above 65535, and the sums serve as table indices, so
  // they must be limited first.
  const auto limited = [](float v) { return static_cast<int32_t>(v < 0 ? 0 : v < 65535 ? v : 65535); };
  for (int32_t x = 0; x < row.width; ++x) {
    const int32_t i = x * row.step;
    // All three are read before the first is written, as the row is changed in place.
    const float r = toLight[row.r[i]], g = toLight[row.g[i]], b = toLight[row.b[i]];
    row.r[i] = toCode[limited(1.660522f * r - 0.587646f * g - 0.072876f * b)];
    row.g[i] = toCode[limited(-0.124512f * r + 1.132935f * g - 0.008301f * b)];
    row.b[i] = toCode[limited(-0.018188f * r - 0.100586f * g + 1.118774f * b)];
  }
}

ZEL_VECTORISED void RecodeDifferences(ColourRow<uint16_t> row) {
  for (int32_t x = 0; x < row.width; ++x) {
    const int32_t i = x * row.step;
    const double r = row.r[i], g = row.g[i], b = row.b[i];
    const auto y = static_cast<int32_t>(0.2627 * r + 0.678 * g + 0.0593 * b);
    const auto u = static_cast<int32_t>(0.5 * b - 0.36037 * g - 0.13963 * r);
    const auto v = static_cast<int32_t>(0.5 * r - 0.45979 * g - 0.04021 * b);
    // The whole-number factors of the way back do not quite mirror those above: luma 60000 without
    // differences returns as 60000, 60029 and 59985.
    const Rgb16 colour = FromLumaChroma(y, u, v);
    row.r[i] = colour.r, row.g[i] = colour.g, row.b[i] = colour.b;
  }
}

ZelError ConvertByFormula(CZelImage& image, uint32_t target) {
  if (image.bitsPerSample != 16) return kZelError_NotSupported;
  const auto channels = ColourChannels<uint16_t>::Of(image);
  if (!channels) return kZelError_NotInitialized;
  if (image.height == 0) return kZelError_None;
  const bool primaries = target == kColourFormula_Primaries;
  // Built once, then only read by the workers. The other formula gets empty tables, which it does
  // not touch.
  const Table toLight = primaries ? PowerTable(2.2) : Table(), toCode = primaries ? PowerTable(1 / 2.2) : Table();
  return ParallelRows(static_cast<int32_t>(image.height), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      primaries ? ConvertPrimaries(channels->Row(y), toLight.data(), toCode.data())
                : RecodeDifferences(channels->Row(y));
    }
  });
}

// sRGB takes the place of a missing profile, but not of one that cannot be read now.
bool IsMissingOrEmpty(std::u16string_view path) {
  os::File file;
  // An empty path counts as a missing file without an attempt to open one. A file that exists but
  // cannot be opened or measured gives false, and ApplyOutputProfile then reports an error.
  const auto error = path.empty() ? os::kSystemError_FileNotFound
                                  : file.Open(path, os::FileAccess::Read, os::FileCreation::OpenExisting);
  uint64_t size = 0;
  return os::IsMissing(error) || (error == os::kSystemError_None && file.GetSize(size) && size == 0);
}

}  // namespace

ZelError ApplyOutputProfile(CZelImage& image, uint32_t intent, std::u16string_view path, uint32_t selector) {
  if (StaysAsItIs(image)) return kZelError_None;
  CZelColorProfileManager* manager = CZelColorProfileManager::GetExisting();
  if (!manager) return kZelError_ModuleMissing;
  ZelRef<CZelProfile> target = manager->GetDeviceProfile(path);
  if (!target && !IsMissingOrEmpty(path)) return kZelError_FileNotRead;
  if (!target) target = ZelRef<CZelProfile>::Retain(SpaceOf(*manager, kSrgb));
  CZelProfile* source = SpaceOf(*manager, image.colorSpace);
  if (!source) return kZelError_DataMissing;
  return Outcome(MatchImageColours(&image, source, target.get(), FormatFlag(image), intent, selector));
}

ZelError ApplySimulationProfile(CZelImage& image, uint32_t intent, std::u16string_view path) {
  if (StaysAsItIs(image)) return kZelError_None;
  CZelColorProfileManager* manager = CZelColorProfileManager::GetExisting();
  if (!manager) return kZelError_ModuleMissing;
  const ZelRef<CZelProfile> simulation = manager->GetSimulationProfile(path);
  if (!simulation) return kZelError_NotAnImage;
  CZelProfile* source = SpaceOf(*manager, image.colorSpace);
  if (!source || !SpaceOf(*manager, kSrgb)) return kZelError_DataMissing;
  return Outcome(
      MatchImageColoursWithSimulation(&image, source, source, simulation.get(), FormatFlag(image), intent, 0));
}

ZelError ConvertColorSpace(CZelImage& image, uint32_t target) {
  // Tested first, as these two numbers name no working space and need no profiles.
  if (target == kColourFormula_Primaries || target == kColourFormula_Differences)
    return ConvertByFormula(image, target);
  // A picture in HDR process mode goes on even when the numbers agree, so that it is refused below
  // and not reported as converted.
  if (target == image.colorSpace && image.hdrMode != 1) return kZelError_None;
  CZelColorProfileManager* manager = CZelColorProfileManager::GetExisting();
  if (!manager) return kZelError_ModuleMissing;
  CZelProfile *from = SpaceOf(*manager, image.colorSpace), *to = SpaceOf(*manager, target);
  if (!from || !to) return kZelError_DataMissing;
  if (image.hdrMode == 1) return kZelError_NotSupported;  // its PQ codes are not those of its space
  constexpr uint32_t kRelativeColours = 2;
  const ZelError failed = Outcome(MatchImageColours(&image, from, to, 0, kRelativeColours, 0));
  // Recorded only after success, so that the number keeps matching the samples.
  if (failed == kZelError_None) image.colorSpace = target;
  return failed;
}

}  // namespace zel
