// Paints the groups of part adjustments onto a picture or a part of it: the moire group first, then the others in
// their order. Develops use one for a request; editing keeps one, so that its tables and brushes serve every move.
#pragma once

#include "property/retouching/stamp_history.h"
#include "retouch/parts/part_groups.h"
#include "retouch/parts/part_tones.h"
#include "retouch/parts/stroke_mask.h"
#include "run/property_server.h"

class CZelPartAdjustmentApplyer {
 public:
  struct Canvas {
    CZelImage& image;
    zel::Point offset;  // of its valid rectangle, in the coordinates of the strokes
    zel::Size whole;    // of the picture that it is a part of

    // For the moire group, both of the size of `image`. Without the first it is `image` itself; without the second,
    // `run` makes it.
    CZelImage* unblended = nullptr;
    CZelImage* reduced = nullptr;
    zel::ZelRef<CZelPropertyServer> run = nullptr;
  };
  // Null for a group that does not show.
  using Groups = std::array<const CZelPartAdjustmentHistoryData*, kZelPartGroupCount>;

  // 7 for a picture without planes of 16 bits, 96 when the moire group lacks its pictures, 3 for strokes that would
  // take too much time or memory.
  ZelError ApplyPartAdjustments(const Canvas& canvas, const Groups& groups);

  // While somebody edits, the masks stay from one picture of a place to the next, and only what was painted since is
  // added to them. After any other change they have to be forgotten.
  void KeepMasks() { keepsMasks_ = true; }
  void ForgetMasks() { masks_ = {}, paid_ = {}; }

 private:
  const ZelPartAdjustmentMask& MaskOf(const Canvas& canvas, const Groups& groups, size_t group);
  void ReduceMoire(const Canvas& canvas, const zel::RgbView16& pixels, const Groups& groups);
  void AdjustTones(const Canvas& canvas, const zel::RgbView16& pixels, const Groups& groups, size_t group);

  std::array<ZelPartTones, kZelMoireGroup> tones_;
  std::array<std::optional<ZelPartAdjustmentMask>, kZelPartGroupCount> masks_;
  std::array<bool, kZelPartGroupCount> paid_{};  // whether the strokes of a group are paid for
  bool keepsMasks_ = false;
  ZelPartBrushes brushes_;
};
