/*
 * Gathers the recorded properties of a picture into one flat description of its lens.
 * BuildLensDescription fills it in an order that matters, because later steps replace the lens id
 * and the focal length that earlier ones read as recorded. The smaller functions each answer one
 * question about a lens or camera and also serve callers outside.
 */
#include "lens/lens_description.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "lens/restoration/file_ids.h"
#include "property/process_wide.h"

namespace zel {

uint32_t RecordedFNumber10(ICZelPropertyContainer& source) {
  // A fraction of 28/10 gives 28; the product is taken in 64 bits so that large numerators do not
  // overflow. A fraction with denominator 0 gives 0 and does not fall back on the other property.
  if (const auto fraction = source.TryGet(prop::FNumber)) {
    const auto numerator = static_cast<uint32_t>(fraction->numerator),
               denominator = static_cast<uint32_t>(fraction->denominator);
    return denominator == 0 ? 0 : static_cast<uint32_t>(uint64_t{numerator} * 10 / denominator);
  }
  return ToInt<uint32_t>(source.GetOr(prop::FNumberTimesTen, 0));
}

namespace {

uint32_t RestorationFileIdOf(ICZelPropertyContainer& source, const ZelLensDescription& d) {
  const uint32_t fileId =
      LookupRestorationLensFileId(d.lensId, ToInt<uint32_t>(d.focalLength), source.GetOr(prop::ShortestFocalLength, 0),
                                  source.GetOr(prop::LongestFocalLength, 0))
          .value_or(0);
  // The list for debugging is read only when the lookup found nothing, so it cannot override a
  // known file.
  return fileId == 0 && ZelIsLensDebuggingOn() ? ReadRestorationLensList(d.lensId, d.assumedLensType) : fileId;
}

}  // namespace

uint32_t FixedLensId(uint32_t modelId) {
  if (modelId == 0x2230000 || modelId == 0x2460000 || modelId == 0x2490000) return 0xFFFFFFFF;
  // 0x1234 becomes 0x1234FFFF, and 0x3540000 becomes 0x354FFFF.
  return (modelId <= 0xFFFF ? modelId << 16 : modelId) | 0xFFFF;  // the newest cameras have short ids
}

bool IsLens13Or490(uint32_t lensId) { return lensId == 13 || lensId == 490; }

bool IsShiftLensEntryUsable(ICZelPropertyContainer& source, uint32_t lensId) {
  const bool shifts = (lensId >= 80 && lensId <= 82) || lensId == 94 || lensId == 95;
  return !shifts || source.GetOr(prop::IsTiltShiftLens, 0) == 1;
}

ZelLensDescription BuildLensDescription(ICZelPropertyContainer& source, const CZelData& lensData, double distance) {
  ZelLensDescription d{};
  d.modelId = source.GetOr(prop::ModelID, 0);
  d.lensId = source.GetOr(prop::LensID, 65535);
  d.fNumber10 = RecordedFNumber10(source);
  // Near subjects give high positions: 2.5 gives 768, 10 and beyond give 0, and a distance that is
  // not set gives 1024.
  d.focusPosition = ToInt((10 - (distance > 0 ? std::min(distance, 10.0) : 0)) * 1024 / 10);
  d.coarseDistance = source.GetOr(prop::CoarseSubjectDistance, 0);
  // Without a divisor both focal lengths stay 0, which also rules out the override at the end.
  if (const auto divisor = static_cast<float>(source.GetOr(prop::FocalLengthDivisor, 0)); divisor != 0) {
    d.longestFocalLength = static_cast<float>(source.GetOr(prop::LongestFocalLength, 0)) / divisor;
    d.shortestFocalLength = static_cast<float>(source.GetOr(prop::ShortestFocalLength, 0)) / divisor;
  }
  d.focalLength = static_cast<float>(source.GetOr(prop::FocalLength, 0));
  d.openAperture = source.GetOr(prop::OpenAperture, 0);
  d.apertureWord = source.GetOr(prop::SecondAperture, 0);
  d.setAperture = source.GetOr(prop::ShotAperture, 0);
  d.lensDataSize = lensData.size();
  d.lensData = lensData.data();
  d.lensTypeCode = source.GetOr(prop::LensTypeCode, 0);
  d.assumedLensType = source.GetOr(prop::AssumedLensType, 0);
  d.teleconverterFactor = source.GetOr(prop::TeleconverterFactor, 65535);

  ZelLensEntry stored;
  d.hasStoredEntry = GetStoredLensEntry(source, &stored) ? 1 : 0;
  const uint32_t recorded = source.GetOr(prop::RecordedSubjectDistance, 0);
  // A recorded 250 gives 400. The range keeps out 0, which cannot divide, and 65535.
  if (d.hasStoredEntry && recorded >= 1 && recorded <= 65534) d.reciprocalDistance = 100000 / recorded;

  const uint32_t mode = source.GetOr(prop::DistortionMode, 0);
  d.isLens13Or490 = IsLens13Or490(d.lensId);
  if (d.isLens13Or490 && source.IsOn(prop::DistortionCorrection)) d.distortionMode = mode <= 4 ? mode : 1;
  // This lookup and the test for lens 13 or 490 need the recorded lens id, so they must come
  // before the fixed id takes its place.
  d.restorationFileId = RestorationFileIdOf(source, d);
  if (!ZelIsSystemCameraModel(d.modelId)) d.lensId = FixedLensId(d.modelId);

  const double focalLength = source.GetOr(prop::FocalLengthOverride, 0);
  // Only zoom lenses take the override, and only after the restoration file was looked up with the
  // recorded focal length.
  if (mode == 1 && focalLength > 0 && d.shortestFocalLength > 0 && d.shortestFocalLength != d.longestFocalLength)
    d.focalLength = static_cast<float>(focalLength);
  return d;
}

bool GetStoredLensEntry(ICZelPropertyContainer& source, ZelLensEntry* entry) {
  ZelLensEntry stored{};
  // On failure the caller's entry stays untouched.
  if (source.Get(prop::LensEntry, &stored) != kZelError_None || stored.isUseLensEntry2 != 1) return false;
  *entry = stored;
  return true;
}

}  // namespace zel
