/*
 * Prepares the source of a package file for the demosaic and works out where its colours clip.
 * PackageSource joins the stored planes with the mosaic, and RebalancePackageMosaic later takes
 * the last plane of such a picture and brings it to the gains that the run wants. Both the levels
 * told to the run and those used for the balance come from ClipLevelsOf, so they agree as long as
 * the properties it reads stay the same.
 */
#include "proc/raw/demosaic/package_mosaic.h"

#include <algorithm>

#include "base/parallel.h"
#include "camera/request_names.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "proc/raw/decode/stored_planes.h"
#include "proc/raw/white_balance_steps.h"
#include "proc/step_pictures.h"
#include "property/image_area_record.h"

namespace zel {
namespace {

using ClipLevels = std::array<int32_t, 3>;  // red, green, blue

ClipLevels ClipLevelsOf(CZelPropertyServer& run) {
  const int32_t white = RaisedWhiteLevel(run), highest = HighestRawValue(white);
  // The start for all three colours, and the final answer where the white level is 4607 or more or
  // the sequence is a fast preview for the screen.
  ClipLevels levels{highest, highest, highest};
  // A preview for the screen gets its balance in a later level, and needs the room for it.
  if (!ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType)) && white < 4607) {
    const CellValues gains = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
    const uint32_t words[4] = {static_cast<uint32_t>(gains.red), static_cast<uint32_t>(gains.green1),
                               static_cast<uint32_t>(gains.green2), static_cast<uint32_t>(gains.blue)};
    int64_t clip[3] = {};
    ZelGetRawClipLevels(&clip[0], &clip[1], &clip[2], &run, words);
    for (size_t c = 0; c < 3; ++c) {
      const auto level = static_cast<int32_t>(std::clamp<int64_t>(clip[c], 0, 32767));
      // Passes gradually from the computed level to 18431, so that there is no jump at 4607.
      // Halfway, at a white level of 4351, a level of 16383 becomes 17407.
      levels[c] = white > 4095 ? InterpolateClampedLinear({4095, level}, {4607, 18431}, white) : level;
    }
  }
  // Red and blue take the level of green, so that all three clip at the same value.
  if (run.GetOr(prop::HDRMode, 0) != 0) levels[0] = levels[2] = levels[1];
  return levels;
}

}  // namespace

ZelRef<CZelImage> PackageSource(CZelPropertyServer& run, const ZelRef<CZelImage>& mosaic, const tagZelRect& region) {
  const auto stored = run.stream() ? ReadStoredPlanes(*run.stream()) : std::nullopt;
  // Without a stream or stored planes the caller gets the mosaic itself, not a copy.
  if (!stored) return mosaic;
  const ZelImageAreaRecord area = run.GetOr(prop::ImageArea, {});
  const auto corner = [](int32_t start, int32_t offset, uint32_t valid) {
    // Counts in 64 bits, so that the sum cannot overflow before it is limited. A start of 100, an
    // offset of 80 and a valid edge of 40 give 140.
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{start} + offset - valid, -(1 << 24), 1 << 24));
  };
  return JoinStoredPlanes(*mosaic, *stored,
                          {corner(region.x, area.x, mosaic->ValidX()), corner(region.y, area.y, mosaic->ValidY())});
}

void TellPackageClipLevels(CZelPropertyServer& run) {
  const ClipLevels levels = ClipLevelsOf(run);
  Check(run.SetPropertyData(kZelPropertyRunPackageClipLevels, 0, sizeof levels, levels.data()));
}

ZelRef<CZelImage> RebalancePackageMosaic(CZelPropertyServer& run, const CZelImage& source) {
  const CellValues wanted = ReadRunGains(run, CellValues::Same(1024)), given = MosaicBalance::Of(run).gains;
  // The mosaic already carries some gain, so just the rest is applied: 2048 wanted over 1536 given
  // makes 1365. A given gain of 0 or less cannot be divided by, and leaves the colour unchanged.
  const auto ratio = [](int32_t wants, int32_t has) { return has > 0 ? RoundToInt(1024.0 * wants / has) : 1024; };
  const auto [red, green, blue] = ClipLevelsOf(run);
  const MosaicBalance balance{.gains = {ratio(wanted.red, given.red), ratio(wanted.green1, given.green1),
                                        ratio(wanted.green2, given.green2), ratio(wanted.blue, given.blue)},
                              .clipRed = red,
                              .clipGreen = green,
                              .clipBlue = blue};
  // A new picture, because the source still belongs to the caller and must keep its values.
  auto mosaic = NewWorkingPicture(source, kZelColorModel_Mosaic);
  // The mosaic is the last plane. This also fits a plain mosaic with a single plane, as
  // PackageSource may return.
  const auto in = source.Samples<const int16_t>(source.planeCount - 1);
  Check(ParallelRows(in.height(), [&](int32_t begin, int32_t end) {
    // Workers share both pictures but get separate rows, so their writes do not meet.
    BalanceMosaic(balance, in, mosaic->Samples<int16_t>(0), {0, begin, in.width(), end - begin});
  }));
  return mosaic;
}

}  // namespace zel
