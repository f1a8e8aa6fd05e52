/*
 * Blends moire reduction and tone changes into the pixels of a canvas, weighted by masks made from
 * the strokes. ApplyPartAdjustments works in place, so a later group starts from what the earlier
 * ones left. ReduceMoire and AdjustTones look at the settings first and ask MaskOf for a mask only
 * when there is something to change. Strokes lie in the coordinates of the whole picture, mask
 * bounds and tiles in those of the canvas.
 */
#include "retouch/parts/part_applyer.h"

#include "proc/detail/colour_moire.h"
#include "retouch/line_walk.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

using Canvas = CZelPartAdjustmentApplyer::Canvas;

// A picture that the moire group reads, and the corner of the canvas that it begins at.
struct MoireInput {
  MoireInput(CZelImage& image, const Rect& place) : picture(WithPlanes16(image)), corner{place.x, place.y} {
    const auto pixels = RgbView16::Of(*picture, RgbView16::Grey::Taken);
    if (!pixels || pixels->size() != place.size()) throw CZelException(kZelError_NullPointer);
    view = *pixels;
  }
  RgbView16 Part(const Rect& tile) const {
    return view.Part({tile.x - corner.x, tile.y - corner.y, tile.width, tile.height});
  }

  CZelImage::Ref picture;
  Point corner;
  // Looks into the pixels of `picture`, which has to live as long.
  RgbView16 view;
};

// The picture without moire, only around the strokes and one block of the step to spare.
MoireInput MakePartReducedImage(const Canvas& canvas, const Rect& strokes) {
  constexpr int64_t kBlock = 64;
  constexpr int32_t kStrongest = 5;
  if (!canvas.run) throw CZelException(kZelError_NullPointer);
  // The area begins on the canvas's own grid of 64 pixels: strokes from x = 200 to 300 make it
  // begin at 192, and with the spare block it covers 128 to 364, cut off at the edges of the
  // picture.
  const Rect aligned = Enclosing(strokes, {strokes.x / kBlock * kBlock, strokes.y / kBlock * kBlock, 1, 1});
  const Rect place = Grown(aligned, kBlock).Intersect(Rect::Of(ValidSizeOf(canvas.image)));
  auto part = CopyOfArea(canvas.image, place);
  part->workingCopy = 1;
  StepChain chain(canvas.run);
  // The step runs at one fixed strength; the group's own level counts only in the blend.
  chain.Add<CZelColorMoireReductionProc>().fixedLevel = kStrongest;
  return {*chain.Run(*part), place};
}

}  // namespace

const ZelPartAdjustmentMask& CZelPartAdjustmentApplyer::MaskOf(const Canvas& canvas, const Groups& groups,
                                                               size_t group) {
  const Size size = ValidSizeOf(canvas.image);
  const Rect place{canvas.offset.x, canvas.offset.y, size.width, size.height};
  std::optional<ZelPartAdjustmentMask>& mask = masks_[group];
  // Charged once until ForgetMasks. Strokes added in between were charged by the editing server as
  // they were painted.
  if (!paid_[group]) {
    WorkBudget budget(canvas.whole);
    PayForLight(budget, *groups[group], canvas.whole);
    paid_[group] = true;
  }
  // A mask that is not kept is made anew for each call, and a kept one fits only the place it was
  // made for.
  if (!keepsMasks_ || !mask || mask->place() != place) mask.emplace(*groups[group], place, brushes_);
  if (keepsMasks_) mask->Continue(*groups[group], brushes_);
  return *mask;
}

void CZelPartAdjustmentApplyer::ReduceMoire(const Canvas& canvas, const RgbView16& pixels, const Groups& groups) {
  CZelRecipe& settings = groups[kZelMoireGroup]->groupRecipe();
  const uint32_t level = settings.GetOr(prop::PartAdjustmentMoireReduction, 2);
  if (level == 0 || settings.StateOf(prop::PartAdjustmentMoireReduction) == 0) return;
  const ZelPartAdjustmentMask& mask = MaskOf(canvas, groups, kZelMoireGroup);
  if (mask.bounds().empty()) return;
  const Rect all = Rect::Of(pixels.size());
  const MoireInput unblended(canvas.unblended ? *canvas.unblended : canvas.image, all);
  const MoireInput reduced =
      canvas.reduced ? MoireInput(*canvas.reduced, all) : MakePartReducedImage(canvas, mask.bounds());
  mask.ForEachTile([&](const Rect& tile, Plane<const uint16_t> weights) {
    RunPartMoireBlendRows(unblended.Part(tile), reduced.Part(tile), pixels.Part(tile), weights, level);
  });
}

void CZelPartAdjustmentApplyer::AdjustTones(const Canvas& canvas, const RgbView16& pixels, const Groups& groups,
                                            size_t group) {
  const ZelPartSettings settings = ZelPartSettings::Of(groups[group]->groupRecipe());
  if (settings == ZelPartSettings{}) return;
  const ZelPartAdjustmentMask& mask = MaskOf(canvas, groups, group);
  if (mask.bounds().empty()) return;
  tones_[group].Prepare(settings);
  mask.ForEachTile([&](const Rect& tile, Plane<const uint16_t> weights) {
    tones_[group].RunPartAdjustmentRows(pixels.Part(tile), weights);
  });
}

ZelError CZelPartAdjustmentApplyer::ApplyPartAdjustments(const Canvas& canvas, const Groups& groups) {
  const auto pixels = RgbView16::Of(canvas.image, RgbView16::Grey::Taken);
  if (!pixels) return kZelError_NotSupported;
  // An exception inside comes back as an error code, but what earlier groups painted stays in the
  // picture.
  return Guarded([&] {
    // Has to come first: without pictures of its own the moire group reads `canvas.image`, which
    // must not carry tone changes yet.
    if (groups[kZelMoireGroup]) ReduceMoire(canvas, *pixels, groups);
    for (size_t group = 0; group < tones_.size(); ++group)
      if (groups[group]) AdjustTones(canvas, *pixels, groups, group);
    return kZelError_None;
  });
}
