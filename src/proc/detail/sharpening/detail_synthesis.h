// From the filtered planes of a tile to what sharpening adds to the developed luminance: the detail of each branch
// loses what lies below its threshold, and their sum is shaped by the level around the pixel and by its place in the
// picture.
#pragma once

#include <optional>
#include <vector>

#include "proc/detail/sharpening/detail_filters.h"
#include "proc/detail/sharpening/detail_log.h"

namespace zel::sharpening {

class DetailSynthesis {
 public:
  // Throws 12 for weights of the mean that add up to 0.
  DetailSynthesis(CZelPropertyServer& run, const ZelSharpeningBlock& block, const CZelImage& picture,
                  const DetailLog& log);

  // Writes the place of the tile in `correction`, in quarters of the developed luminance.
  void Correct(const Tile& tile, Plane<int16_t> correction) const;

 private:
  using Table = std::vector<int32_t>;
  struct Row;

  struct Pass {
    ZelSharpTaps taps;
    int32_t weight;
    Table curve;
    Logged log, logCored;
  };
  // H or V.
  struct Branch {
    TilePlane Tile::*source;
    ptrdiff_t step;
    Pass high, band;
    int32_t weight;
    Table threshold;
    Logged logMix;
  };
  // Some lenses are sharpened more towards the corners.
  struct Radial {
    double x, y;  // of the first pixel, seen from the centre
    double diagonal;
    std::array<uint16_t, 33> factors;  // 128 is neutral
  };

  Table Thresholds(const ZelSharpTable& table) const;
  Table GainCurve(const ZelSharpGainCurve& curve) const;
  void BuildLevelGains(CZelPropertyServer& run);
  void ReadRadial(CZelPropertyServer& run, const CZelImage& picture);

  void FindLevels(Row& row) const;
  void FindCurveThresholds(Row& row) const;
  void AddBranch(const Branch& branch, Row& row) const;
  void AddBranchByCurves(const Branch& branch, Row& row) const;
  void AddCross(Row& row) const;
  void AddRapc(Row& row) const;
  void AddCored(Row& row, int32_t* values, const Table& thresholds, int32_t weight) const;
  void FindRadialFactors(Row& row) const;
  void Shape(Row& row, int16_t* out) const;
  void Note(Logged what, const Row& row, const int32_t* values) const;

  const ZelSharpeningBlock& block_;
  const DetailLog& log_;
  const bool byCurves_;    // see ZelSharpeningBlock::bandPassSwitch
  const bool wideLevels_;  // HDR: a gain for every level, not for every 16
  const double scale_;     // smaller pictures get less
  Branch branches_[2];
  Table crossThreshold_, rapcThreshold_, rapcCurve_, thresholdCurve_;
  Table amounts_;
  Table levelGains_;  // for each level the positive one, then the negative one
  std::optional<Radial> radial_;
  bool plainGain_ = false;  // nothing but the level decides the gain
};

}  // namespace zel::sharpening
