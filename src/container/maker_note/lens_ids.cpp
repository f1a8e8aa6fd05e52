/*
 * Turns a recorded lens id into the one under which lens data are filed, and adjusts focal lengths
 * to the state of the lens. The remapping concerns the oldest models alone and prefers the open
 * lens resource to the built-in table. The variants are then resolved on the remapped id, so that
 * order matters to the callers. The functions keep no state between calls; their tables are
 * constant.
 */
#include "container/maker_note/lens_ids.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "camera/model_table.h"
#include "container/maker_note/capabilities.h"
#include "platform/lensresources/lens_resources.h"

namespace zel {
namespace {

struct SharedId {
  uint16_t lensId, focal, ownId;
};
// The focal length decides between lenses that share an id: 235 becomes 491 at 300 mm and 747 at
// 100 mm. Each own id keeps the low byte of the shared one.
constexpr SharedId kSharedIds[] = {
    {48, 40, 4144},  {56, 24, 4152},  {233, 70, 489},  {234, 8, 490},   {235, 300, 491}, {235, 100, 747},
    {236, 400, 492}, {236, 140, 748}, {237, 500, 493}, {237, 200, 749}, {238, 600, 494}, {238, 35, 750},
    {239, 24, 495},  {239, 16, 751},  {240, 200, 496}, {240, 24, 752},  {241, 280, 497}, {241, 85, 753},
    {242, 400, 498}, {243, 280, 499}, {244, 392, 500}, {245, 560, 501}, {246, 28, 502},  {247, 24, 503},
    {248, 24, 504},  {249, 35, 505},  {250, 400, 506}, {251, 16, 507},  {252, 11, 508},  {60, 50, 4156},
    {46, 70, 36910},
};

// Lenses with a built-in teleconverter, by the widest aperture that they report.
struct Variant {
  uint16_t lensId, apertureCode, newId, minFocal, maxFocal;
};
// The rows work in both directions: 496 with code 160 becomes 499 at 280 to 560 mm, and 499 with
// code 128 goes back to 496 at 200 to 400 mm.
constexpr Variant kVariants[] = {
    {496, 160, 499, 280, 560}, {497, 192, 500, 392, 784}, {498, 224, 501, 560, 1120},
    {499, 128, 496, 200, 400}, {500, 160, 497, 280, 560}, {501, 192, 498, 400, 800},
};

// A zoom that reports its focal length in whole millimetres only, and the cameras that tell the position of its ring.
constexpr uint32_t kCoarseZoom = 490;
constexpr uint16_t kTellsPosition = 31;
bool TellsRingPosition(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return ZelIsSystemCameraModel(modelId) && index >= 41 && !ModelSet{54, 60, 67, 89}.Has(index);
}
// Rises from the shortest to the longest focal length, while the recorded positions run the other
// way.
constexpr float kFocalOfPosition[32] = {
    8.159713579f, 8.405319891f, 8.57276095f,  8.743491648f, 8.917610015f, 9.095205736f, 9.276361178f, 9.461152604f,
    9.649651553f, 9.841926331f, 10.0380436f,  10.23806997f, 10.44207357f, 10.65012543f, 10.86230075f, 11.07867979f,
    11.29934833f, 11.52439778f, 11.75392461f, 11.98802923f, 12.22681436f, 12.47038277f, 12.71883491f, 12.97226644f,
    13.23076638f, 13.49441673f, 13.76329454f, 14.03747825f, 14.31706032f, 14.60216927f, 14.89300493f, 15.34027165f};

}  // namespace

uint32_t RemapLensId(uint32_t lensId, uint16_t minFocal, uint16_t maxFocal, uint32_t modelId) {
  if (!IsOldestModel(modelId)) return lensId;
  uint32_t remapped = 0;
  // An answer from the resource ends the search. The table serves when the resource is closed or
  // does not know the lens.
  if (ZelIsLensResourceOpen() &&
      ZelLensResourceGetRemappedLensId(lensId, minFocal, maxFocal, &remapped) == kZelError_None)
    return remapped;
  // The table holds one focal length for each lens, the shorter one for a zoom. A lens with a
  // single focal length has 0 there, so its other value is compared.
  const uint16_t focal = minFocal != 0 ? minFocal : maxFocal;
  for (const SharedId& shared : kSharedIds)
    if (shared.lensId == lensId && shared.focal == focal) return shared.ownId;
  return lensId;
}

void ResolveLensVariant(ZelShotLens& lens, uint32_t modelId, uint16_t apertureCode, uint16_t lensStateWord,
                        uint16_t focalPositionIndex) {
  // Rows are compared with the id as it came in, so that no row acts on the result of an earlier
  // one.
  const uint32_t recorded = lens.lensId;
  for (const Variant& variant : kVariants) {
    if (variant.lensId != recorded || variant.apertureCode != apertureCode) continue;
    lens.lensId = variant.newId;
    lens.minFocal = variant.minFocal;
    lens.maxFocal = variant.maxFocal;
  }
  // The table is read from its end: position 0 gives about 15.34 mm and position 31 about 8.16 mm.
  // The bound on the position keeps this subtraction from wrapping around.
  if (recorded == kCoarseZoom && lensStateWord == kTellsPosition && focalPositionIndex < std::size(kFocalOfPosition) &&
      TellsRingPosition(modelId))
    lens.focalLength = kFocalOfPosition[std::size(kFocalOfPosition) - 1 - focalPositionIndex];
}

uint32_t MapLensTypeCode(uint32_t modelId, uint16_t code) {
  constexpr uint32_t kTold[] = {0x80000287, 0x80000288};
  // The two listed models are exceptions among the early ones and do get a code.
  const bool early = IsEarlyLensModel(modelId) && !std::ranges::count(kTold, modelId);
  if (!ZelIsSystemCameraModel(modelId) || early) return 0;
  // A recorded 0 is a proper value and gives 1, while codes not listed here, such as 3, give 0.
  switch (code) {
    case 0:
      return 1;
    case 1:
    case 2:
      return 3;
    case 5:
    case 6:
      return code;
    default:
      return 0;
  }
}

}  // namespace zel
