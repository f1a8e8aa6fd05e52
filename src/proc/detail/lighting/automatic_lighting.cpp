#include "proc/detail/lighting/automatic_lighting.h"

#include <cmath>
#include <vector>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "colour/profiles/colour_grid.h"
#include "proc/detail/lighting/shrink_image.h"
#include "proc/detail/lighting/stops.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"
#include "property/preset_records.h"
#include "run/develop_predicates.h"
#include "run/geometry/picture_window.h"

namespace zel {
namespace {

// Nodes across, down, and one for each stop from black to white.
constexpr int32_t kColumns = 25, kRows = 17, kLevels = 11;
constexpr float kFloor = 1.0f / (1 << (kLevels - 1));

struct Strength {
  double share;        // of the stops by which the middle tones lie below middle grey
  double shadowStops;  // the most by which shadows are lifted further
};
constexpr Strength kStrengths[] = {{0.3, 0.2}, {0.45, 0.35}, {0.6, 0.5}};

bool WantsAutomaticBrightness(CZelPropertyServer& run) {
  return run.IsOn(prop::AutoBrightness) && run.GetOr(prop::AutoBrightness, kNoValue) != kNoValue;
}

Strength StrengthOf(CZelPropertyServer& run) {
  return WantsAutomaticBrightness(run) ? kStrengths[std::min(run.GetOr(prop::AutoBrightness, 1), 2u)] : Strength{};
}

// One of the built-in rows of the newest cameras: what it adds to the gain falls from black to nothing at the top. A
// number without a row, as cameras record and recipes bring along, counts as none.
class CurveRow {
 public:
  explicit CurveRow(CZelPropertyServer& run) {
    const auto row = static_cast<uint16_t>(run.GetOr(prop::ToneCurveRow, 0));
    exists_ = row != 0 && run.GetOr(prop::OffersToneCurveRow, 0) != 0 &&
              ZelResampleCurveAtKnots(0, {}, {}, row, &knots_) == kZelError_None;
  }
  explicit operator bool() const { return exists_; }

  // `part`: of the top level.
  double GainAt(double part) const {
    constexpr double kTop = 16383, kUnit = 1024 / 4;
    const double level = part * kTop;
    if (!exists_ || level >= kTop) return 1;
    const auto above = std::ranges::upper_bound(knots_.x, level) - std::begin(knots_.x), below = above - 1;
    const double way = (level - knots_.x[below]) / (knots_.x[above] - knots_.x[below]);
    return 1 + std::lerp(knots_.quarterY[below], knots_.quarterY[above], way) / kUnit;
  }

 private:
  ZelSegmentRecord knots_{};
  bool exists_;
};

// The level that stays as it is: white with the exposure of the run, or what fills the sensor where that is less. Read
// from RunLevelRecord, as the first level of a preview changes LevelRecord.
double TopLevel(CZelPropertyServer& run) {
  ZelLevelRecord record{kZelDefaultPresetLevels, 0, {}};
  run.ReadRecord(prop::RunLevelRecord, &record);
  const double white = record.levels.white * std::exp2(14 - record.levels.bitDepth - run.GetOr(prop::RunExposure, 0));
  return white >= 1 ? std::min(white, SensorLevel(run)) : SensorLevel(run);
}

// 0 for black to kLevels - 1 for the top.
inline float GridLevel(float part) { return Stops(std::clamp(part, kFloor, 1.0f)) + (kLevels - 1); }

// Red, twice green and blue, which every place of a mosaic has too.
ZEL_VECTORISED void BrightnessOfColours(const uint16_t* red, const uint16_t* green, const uint16_t* blue, float unit,
                                        float* __restrict out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) out[x] = static_cast<float>(red[x] + 2 * green[x] + blue[x]) * (unit / 4);
}

ZEL_VECTORISED void BrightnessOfMosaic(Plane<const int16_t> mosaic, int32_t y, float unit, float* __restrict out) {
  const int16_t *above = mosaic.MirroredRow(y - 1), *row = mosaic[y], *below = mosaic.MirroredRow(y + 1);
  const int32_t width = mosaic.width();
  const auto column = [&](int32_t x) { return above[x] + 2 * row[x] + below[x]; };
  const auto write = [&](int32_t left, int32_t x, int32_t right) {
    out[x] = static_cast<float>(column(left) + 2 * column(x) + column(right)) * (unit / 16);
  };
  for (int32_t x = 1; x < width - 1; ++x) write(x - 1, x, x + 1);
  for (const int32_t x : {0, width - 1}) write(MirrorIndex(x - 1, width), x, MirrorIndex(x + 1, width));
}

ZEL_VECTORISED void BrightnessOfLuminance(const uint16_t* luminance, float unit, float* __restrict out, int32_t width) {
  for (int32_t x = 0; x < width; ++x) out[x] = luminance[x] * unit;
}

// In parts of the top level.
void FindBrightness(const CZelImage& picture, int32_t y, float unit, float* out) {
  if (picture.colorModel == kZelColorModel_Work)
    return BrightnessOfLuminance(picture.Samples<const uint16_t>(0)[y], unit, out, static_cast<int32_t>(picture.width));
  if (picture.colorModel == kZelColorModel_Mosaic)
    return BrightnessOfMosaic(picture.Samples<const int16_t>(0), y, unit, out);
  const auto row = [&](uint32_t c) { return picture.Samples<const uint16_t>(c)[y]; };
  BrightnessOfColours(row(0), row(1), row(2), unit, out, static_cast<int32_t>(picture.width));
}

// A place of the photo between two nodes.
struct Between {
  int32_t node;
  float way;

  Between(double place, int32_t nodes) {
    const double at = std::clamp(place, 0.0, 1.0) * (nodes - 1);
    node = std::min(static_cast<int32_t>(at), nodes - 2);
    way = static_cast<float>(at - node);
  }
};

class GainGrid {
 public:
  static constexpr int32_t kRowNodes = kColumns * kLevels;

  GainGrid(const CZelImage& shrunk, float unit, const Strength& strength, const CurveRow& row) {
    const double median = Gather(shrunk, unit);
    for (const auto& [step, count] : {std::pair{1, kLevels}, {kLevels, kColumns}, {kRowNodes, kRows}})
      Blur(step, count);
    // A black picture does not tell what it lacks.
    const double missing = median < 0.1 ? 0 : std::clamp(std::log2(0.18) + (kLevels - 1) - median, 0.0, 2.5);
    const double overall = std::exp2(strength.share * missing);
    for (size_t i = 0; i < gains_.size(); ++i) {
      // Levels that the shrink image lacks at a place, as those of fine detail, stand for themselves.
      const double level = (nodes_[i].sum + static_cast<double>(i % kLevels)) / (nodes_[i].count + 1);
      const double base = std::exp2(level - (kLevels - 1)), gain = overall / (1 + (overall - 1) * base);
      const double shadow = strength.shadowStops * Ramp(std::log2(base * gain), -2.5, -5.5);
      const double automatic = gain * std::exp2(shadow);
      gains_[i] = static_cast<float>(std::round(automatic * row.GainAt(base * automatic) * 4096) / 4096);
    }
  }

  // The nodes of one row of the picture.
  void Slice(const Between& y, float* row) const {
    const float *above = gains_.data() + y.node * kRowNodes, *below = above + kRowNodes;
    for (int32_t i = 0; i < kRowNodes; ++i) row[i] = above[i] + y.way * (below[i] - above[i]);
  }

 private:
  struct Node {
    double sum = 0, count = 0;  // of levels
  };

  // Answers the median level.
  double Gather(const CZelImage& shrunk, float unit) {
    constexpr int32_t kBins = 64;  // for each stop
    const auto width = static_cast<int32_t>(shrunk.width), height = static_cast<int32_t>(shrunk.height);
    std::vector<int64_t> histogram(kLevels * kBins);
    std::vector<float> row(shrunk.width);
    const auto nearest = [](int32_t i, int32_t count, int32_t nodes) {
      return ((2 * i + 1) * (nodes - 1) + count) / (2 * count);
    };
    for (int32_t y = 0; y < height; ++y) {
      FindBrightness(shrunk, y, unit, row.data());
      Node* nodes = nodes_.data() + nearest(y, height, kRows) * kRowNodes;
      for (int32_t x = 0; x < width; ++x) {
        const float level = GridLevel(row[static_cast<size_t>(x)]);
        ++histogram[static_cast<size_t>(level * kBins)];
        Node& node = nodes[nearest(x, width, kColumns) * kLevels + static_cast<int32_t>(level + 0.5f)];
        node.sum += level, node.count += 1;
      }
    }
    size_t bin = 0;
    for (int64_t below = histogram[0]; 2 * below < int64_t{width} * height;) below += histogram[++bin];
    return (static_cast<double>(bin) + 0.5) / kBins;
  }

  // Along the axis whose nodes lie `step` apart.
  void Blur(int32_t step, int32_t count) {
    const std::vector<Node> before = nodes_;
    for (int32_t i = 0; i < std::ssize(nodes_); ++i) {
      for (const int32_t side : {-1, 1}) {
        if (const int32_t at = i / step % count + side; at < 0 || at >= count) continue;
        const Node& neighbour = before[static_cast<size_t>(i + side * step)];
        Node& node = nodes_[static_cast<size_t>(i)];
        node.sum += neighbour.sum / 2, node.count += neighbour.count / 2;
      }
    }
  }

  std::vector<Node> nodes_ = std::vector<Node>(kRows * kRowNodes);
  std::vector<float> gains_ = std::vector<float>(kRows * kRowNodes);
};

// Turns the brightness of a row into its gains. `nodes` are where the two columns around a pixel begin in the slice.
ZEL_VECTORISED void LookUpGains(const float* __restrict slice, const int32_t* __restrict nodes,
                                const float* __restrict ways, float* __restrict row, int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    const float level = GridLevel(row[x]);
    const int32_t below = std::min(static_cast<int32_t>(level), kLevels - 2), i = nodes[x] + below;
    const float up = level - static_cast<float>(below);
    const float left = slice[i] + up * (slice[i + 1] - slice[i]);
    const float right = slice[i + kLevels] + up * (slice[i + kLevels + 1] - slice[i + kLevels]);
    // Whatever its surroundings ask for, no pixel gets further than most of its way to the top.
    const float room = 1 + 0.75f * (1 / std::clamp(row[x], kFloor, 1.0f) - 1);
    row[x] = std::min(left + ways[x] * (right - left), room);
  }
}

// `in` may be `out`.
template <class Sample>
inline void Multiply(const Sample* in, const float* gains, Sample* out, int32_t width, int32_t most = 32767) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const float value = in[x] * gains[x];
    out[x] = static_cast<Sample>(std::clamp(static_cast<int32_t>(value + (value < 0 ? -0.5f : 0.5f)), -32768, most));
  }
}

ZEL_VECTORISED void ApplyGains(const CZelImage& in, int32_t y, const float* gains, CZelImage& out) {
  const auto width = static_cast<int32_t>(in.width);
  if (in.colorModel == kZelColorModel_Mosaic)
    return Multiply(in.Samples<const int16_t>(0)[y], gains, out.Samples<int16_t>(0)[y], width);
  if (in.colorModel == kZelColorModel_Work)
    return Multiply(in.Samples<const uint16_t>(0)[y], gains, out.Samples<uint16_t>(0)[y], width, 65535);
  for (uint32_t c = 0; c < 4; ++c)
    Multiply(in.Samples<const uint16_t>(c)[y], gains, out.Samples<uint16_t>(c)[y], width);
}

// `scale`: of the samples of the picture against those of the shrink image.
ZelError Brighten(const OperationCall& call, const PictureWindow& window, double scale) {
  const CZelImage* picture = call.sources[0];
  const auto unit = static_cast<float>(1 / TopLevel(call.run));
  const auto sampleUnit = static_cast<float>(unit / scale);
  const GainGrid grid(*call.sources[1], unit, StrengthOf(call.run), CurveRow(call.run));
  const auto width = static_cast<int32_t>(picture->width);
  std::vector<int32_t> nodes;
  std::vector<float> ways;
  for (int32_t x = 0; x < width; ++x) {
    const Between column(window.x.PlaceOf(x), kColumns);
    nodes.push_back(column.node * kLevels);
    ways.push_back(column.way);
  }
  return ReportedRows(call, static_cast<int32_t>(picture->height), 32, [&](int32_t begin, int32_t end) {
    Scratch<float> line;
    float* row = line.Get(picture->width);
    float slice[GainGrid::kRowNodes];
    for (int32_t y = begin; y < end; ++y) {
      grid.Slice({window.y.PlaceOf(y), kRows}, slice);
      FindBrightness(*picture, y, sampleUnit, row);
      LookUpGains(slice, nodes.data(), ways.data(), row, width);
      ApplyGains(*picture, y, row, call.output);
    }
  });
}

ZelRef<CZelImage> ShrinkImageOf(CZelPropertyServer& run) {
  // Only the newest cameras correct vignetting before the lighting.
  return BalancedShrinkImage(run, ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0)));
}

}  // namespace

ZelError AutomaticLightingOperation(const OperationCall& call) {
  const CZelImage *picture = call.sources[0], *shrunk = call.sources[1];
  CZelImage& output = call.output;
  if (!picture || !shrunk || !HasFourPlanes(*shrunk) || shrunk->width == 0 || shrunk->height == 0 ||
      !HaveSameSize(*picture, output) || output.colorModel != picture->colorModel || !IsPlanar16(output))
    return kZelError_NullPointer;
  if (picture->colorModel == kZelColorModel_Mosaic ? !IsPlanar16(*picture) || picture == &output
                                                   : !HasFourPlanes(*picture))
    return kZelError_NullPointer;

  return Brighten(call, PictureWindow::Of(call.run, *picture), 1 / MissingBalance(call.run));
}

bool WantsAutomaticLighting(CZelPropertyServer& run) {
  return ZelIsModelIndexAtLeast79(run.GetOr(prop::ModelID, 0), run.GetOr(prop::UsesKTOStep, 0)) &&
         run.GetOr(prop::RunDemosaicOnly, 0) != 1 && (WantsAutomaticBrightness(run) || CurveRow(run));
}

ZelError ApplyAutomaticLighting(OperationCall call) {
  const auto shrunk = ShrinkImageOf(call.run);
  call.sources[1] = shrunk.get();
  const ZelError result = RunOperation(Operation::Kto, call);
  if (result == kZelError_None) call.output.ktoDone = 1;
  return result;
}

void BrightenLuminance(CZelPropertyServer& run, CZelImage& luminance, const PictureWindow& window, double scale) {
  Check(Brighten({run, {&luminance, ShrinkImageOf(run).get()}, luminance, {}}, window, scale));
}

}  // namespace zel
