/*
 * Works out, row by row, the luminance of each pixel after gains, exposure and a repair of
 * channels near clipping. A mosaic is first interpolated to red, green, blue and luminance, while
 * pictures with four planes are read directly. Vignetting gains and missing balance gains follow
 * where they are needed, then LuminanceRow applies the exposure and mixes the channels by the
 * weights of the camera model. The rules are built once and shared by the strips, while each strip
 * has its own rows for what it changes, so the source stays as it is.
 */
#include "proc/detail/lighting/ohyear_luminance.h"

#include <cmath>

#include "base/luminance.h"
#include "base/prefetch.h"
#include "base/scratch.h"
#include "base/vectorised_widest.h"
#include "colour/model_blocks.h"
#include "proc/colour/luma_chroma.h"
#include "proc/detail/work_planes.h"
#include "proc/lens/radial_gain.h"
#include "proc/raw/raw_values.h"
#include "proc/reported_rows.h"
#include "property/preset_records.h"

namespace zel {
namespace {

using RowsOfColours = std::array<uint16_t*, 4>;

// One pixel from the nine samples around it. Even rows hold green and red, odd ones blue and green.
inline void Interpolate(const int16_t* above, const int16_t* row, const int16_t* below, int32_t left, int32_t x,
                        int32_t right, bool oddRow, int32_t& own, int32_t& green, int32_t& other) {
  // A mask, not a condition: that would keep the loop from using vectors.
  const int32_t isGreen = ((x ^ oddRow) & 1) - 1;
  // isGreen is all ones at a green sample and 0 elsewhere: column 0 of an even row gives 0 - 1 =
  // -1. Negative samples become 0 because the results are stored unsigned.
  const auto choose = [isGreen](int32_t atGreen, int32_t elsewhere) {
    return std::max((atGreen & isGreen) | (elsewhere & ~isGreen), 0);
  };
  const int32_t centre = row[x], across = row[left] + row[right], down = above[x] + below[x];
  const int32_t diagonal = above[left] + above[right] + below[left] + below[right];
  // `own` is the colour that shares the row with green. At a green sample it lies left and right,
  // and the other colour above and below. At a red or blue sample green has the four direct
  // neighbours and the other colour the four diagonal ones.
  own = choose(across >> 1, centre);
  green = choose(centre, (across + down) >> 2);
  other = choose(down >> 1, diagonal >> 2);
}

ZEL_VECTORISED void BilinearRow(Plane<const int16_t> mosaic, int32_t y, RowsOfColours out) {
  const int16_t *above = mosaic.MirroredRow(y - 1), *row = mosaic[y], *below = mosaic.MirroredRow(y + 1);
  const int32_t width = mosaic.width();
  const bool oddRow = y & 1;
  uint16_t *owns = out[oddRow ? 2 : 0], *greens = out[1], *others = out[oddRow ? 0 : 2], *luminance = out[3];
  // Red and blue change roles from row to row, so the weights have to swap together with the
  // target rows.
  const int32_t ownWeight = oddRow ? kLuminanceBlue : kLuminanceRed,
                otherWeight = oddRow ? kLuminanceRed : kLuminanceBlue;
  const auto write = [&](int32_t left, int32_t x, int32_t right) {
    int32_t own, green, other;
    Interpolate(above, row, below, left, x, right, oddRow, own, green, other);
    owns[x] = static_cast<uint16_t>(own), greens[x] = static_cast<uint16_t>(green);
    others[x] = static_cast<uint16_t>(other);
    luminance[x] = static_cast<uint16_t>((ownWeight * own + kLuminanceGreen * green + otherWeight * other) >> 12);
  };
#pragma GCC ivdep
  for (int32_t x = 1; x < width - 1; ++x) write(x - 1, x, x + 1);
  // The edge columns are kept out of the main loop, so its neighbours are plainly x - 1 and x + 1.
  for (const int32_t x : {0, width - 1}) write(MirrorIndex(x - 1, width), x, MirrorIndex(x + 1, width));
}

// Above its knee a channel is taken to be cut off more and more, and moves towards a brighter one.
struct Knee {
  int32_t from;
  double length;

  Knee(int64_t gain = 0, int64_t sensorLevel = 0) {
    // A gain of 1024 is neutral. With it and a sensor level of 16383 the clip point is 32765, the
    // knee 31 * 700 = 21700 and the length 11065. A level outside 16 bits counts as 65534, and a
    // clip point of 0 puts the knee out of reach.
    const int64_t level = gain * sensorLevel * 2 / 1024 - 1, clip = level < 0 || level > 65535 ? 65534 : level;
    from = clip == 0 ? INT32_MAX : static_cast<int32_t>((clip >> 10) * 700);
    length = clip == 0 ? 1 : static_cast<double>(clip - from);
  }
  int32_t Raise(int32_t value, int32_t towards) const {
    // With a knee at 21700 and a length of 11065, 27232 goes about half of its way towards 30000:
    // 2768 * 5532 / 11065 gives 1383, so 28615. The result never passes `towards`, and a value
    // already above it stays.
    const double gap = std::max(towards - value, 0), beyond = std::max(value - from, 0);
    return value + static_cast<int32_t>(std::min(gap * beyond / length, gap));
  }
};

struct LuminanceRules {
  int32_t limit, exposure;
  std::array<size_t, 3> order;  // of the channels by falling gain; the first clips last
  std::array<int32_t, 3> weights;
  Knee middle, lowest;

  explicit LuminanceRules(CZelPropertyServer& run)
      : limit(DoubledWhiteLevel(run, 65535)), exposure(std::min(ExposureFactor(run), 32767)) {
    const CellValues cells = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
    const int32_t gains[] = {cells.red, cells.green(), cells.blue};
    constexpr size_t kRed = 0, kGreen = 1, kBlue = 2;
    // Red and blue are sorted first, then green is put below, above or between them. Gains of
    // 2000, 1024 and 1500 give the order red, blue, green.
    const auto [high, low] = gains[kBlue] < gains[kRed] ? std::pair{kRed, kBlue} : std::pair{kBlue, kRed};
    order = gains[kGreen] < gains[low]    ? std::array{high, low, kGreen}
            : gains[high] < gains[kGreen] ? std::array{kGreen, high, low}
                                          : std::array{high, kGreen, low};
    ZelModelParameters model{};
    if (!run.ReadRecord(prop::ModelParameters, &model)) throw CZelException(kZelError_DataMissing);
    const bool hdr = run.GetOr(prop::HDRMode, 0) != 0;
    // The weights follow `order`, not red, green, blue. The cap of 8192 keeps the sum of three
    // products with 65535 at 1610588160, inside 32 bits.
    for (size_t i = 0; i < 3; ++i)
      weights[i] =
          std::clamp<int32_t>(hdr ? ToInt(model.hdrLuminance[order[i]] * 4096) : model.luminance[order[i]], 0, 8192);
    const int64_t sensor = run.GetOr(prop::RunSensorLevel, 0);
    middle = {gains[order[1]], std::min<int64_t>(sensor, 65535)};
    lowest = {gains[order[2]], std::min<int64_t>(sensor, 65535)};
  }
};

ZEL_VECTORISED_WIDEST void LuminanceRow(RowsOfColours in, LuminanceRules rules, uint16_t* out, int32_t width) {
  constexpr int32_t kBlock = 256;
  int32_t channels[3][kBlock];
  int32_t *high = channels[rules.order[0]], *middle = channels[rules.order[1]], *low = channels[rules.order[2]];
  const auto exposed = [&](int32_t sum) {
    // The sum is in 4096ths. A colour of 1000 is doubled to 2000 and becomes 4000 with an exposure
    // of 1024, if the limit allows. The largest product, 65535 * 32767, just fits 32 bits, which
    // is why the factor is capped.
    return std::min(std::clamp(2 * (sum >> 12), 0, rules.limit) * rules.exposure >> 9, rules.limit);
  };
  for (int32_t start = 0; start < width; start += kBlock) {
    const int32_t count = std::min(kBlock, width - start);
    const uint16_t *red = in[0] + start, *green = in[1] + start, *blue = in[2] + start, *luminance = in[3] + start;
    for (int32_t x = 0; x < count; ++x) {
      // The colours are rebuilt from the luminance row and two differences, so that row has to
      // carry the same gains as the other three.
      const auto [u, v] = DifferencesTimes4096<int32_t>(red[x], green[x], blue[x]);
      const auto colour = ColoursTimes4096<int32_t>(luminance[x], u / 4096, v / 4096);
      for (size_t c = 0; c < 3; ++c) channels[c][x] = exposed(colour[c] + 2048);
    }
    int32_t beyond = 0;
    for (int32_t x = 0; x < count; ++x)
      beyond = std::max(beyond, std::max(middle[x] - rules.middle.from, low[x] - rules.lowest.from));
    // If nothing in the block passes a knee, Raise would leave all its values alone, so the
    // floating-point work can be skipped.
    if (beyond > 0) {
      // The middle channel goes first, since the lowest moves towards the mean of the highest and
      // the middle one as already raised.
      for (int32_t x = 0; x < count; ++x) middle[x] = rules.middle.Raise(middle[x], high[x]);
      for (int32_t x = 0; x < count; ++x) low[x] = rules.lowest.Raise(low[x], (middle[x] + high[x]) >> 1);
    }
    const auto [highWeight, middleWeight, lowWeight] = rules.weights;
    for (int32_t x = 0; x < count; ++x)
      out[start + x] = Clamp16((highWeight * high[x] + middleWeight * middle[x] + lowWeight * low[x]) >> 12);
  }
}

ZEL_VECTORISED void BalanceRow(RowsOfColours in, std::array<float, 3> gains, RowsOfColours out, int32_t width) {
  const auto balanced = [](uint16_t sample, float gain) {
    return static_cast<int32_t>(std::min(static_cast<float>(sample) * gain, 32767.0f));
  };
#pragma GCC ivdep  // both may be the same rows
  for (int32_t x = 0; x < width; ++x) {
    const int32_t red = balanced(in[0][x], gains[0]), green = balanced(in[1][x], gains[1]),
                  blue = balanced(in[2][x], gains[2]);
    out[0][x] = static_cast<uint16_t>(red), out[1][x] = static_cast<uint16_t>(green);
    out[2][x] = static_cast<uint16_t>(blue);
    // Luminance is made anew from the balanced colours, because three unequal gains cannot be
    // applied to the old value.
    out[3][x] = static_cast<uint16_t>((kLuminanceRed * red + kLuminanceGreen * green + kLuminanceBlue * blue) >> 12);
  }
}

RowsOfColours RowsOf(const CZelImage& picture, int32_t y) {
  return {picture.Samples<uint16_t>(0)[y], picture.Samples<uint16_t>(1)[y], picture.Samples<uint16_t>(2)[y],
          picture.Samples<uint16_t>(3)[y]};
}

}  // namespace

int32_t DoubledWhiteLevel(CZelPropertyServer& run, int32_t most) {
  ZelLevelRecord record{kZelDefaultPresetLevels, 0, {}};
  run.ReadRecord(prop::LevelRecord, &record);
  // White is brought to 12 bits, then to a scale on which 4095 becomes 32767: 15360 at 14 bits is
  // 3840 and gives 30726.
  const int64_t white = ToInt(record.levels.white * 4096 / std::exp2(record.levels.bitDepth));
  return static_cast<int32_t>(std::clamp<int64_t>(white * 32767 / 4095, 0, most));
}

int32_t ExposureFactor(CZelPropertyServer& run) {
  // 512 is neutral and each stop doubles it: +1 gives 1024, -1 gives 256.
  return ToInt(std::exp2(run.GetOr(prop::ExposureCompensation, 0)) * 512);
}

ZelError FindOhyearLuminance(const OperationCall& call, const VignettingGains& vignetting,
                             const std::array<double, 3>& missingGains) {
  const CZelImage& source = *call.sources[0];
  const bool mosaic = source.colorModel == kZelColorModel_Mosaic;
  if (!(mosaic ? IsPlanar16(source) : HasFourPlanes(source)) || !HaveSameSize(source, call.output))
    return kZelError_NoInputImage;
  const LuminanceRules rules(call.run);
  const auto [red, green, blue] = missingGains;
  const bool balances = red != 1 || green != 1 || blue != 1;
  const std::array balance{static_cast<float>(red), static_cast<float>(green), static_cast<float>(blue)};
  const Plane<uint16_t> out = call.output.Samples<uint16_t>(0);
  const auto width = static_cast<size_t>(out.width());
  return ReportedRows(call, out.height(), 32, [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> lines;
    uint16_t* line = lines.Get(4 * width);
    const RowsOfColours own{line, line + width, line + 2 * width, line + 3 * width};
    Scratch<float> gainLine;
    float* gains = gainLine.Get(width);
    for (int32_t y = begin; y < end; ++y) {
      if (mosaic) BilinearRow(source.Samples<const int16_t>(0), y, own);
      RowsOfColours colours = mosaic ? own : RowsOf(source, y);
      if (!mosaic && y + 1 < out.height())
        for (const uint16_t* next : RowsOf(source, y + 1)) Prefetch(next, out.width());
      if (!vignetting.empty()) {
        vignetting.FillRow(y, gains, out.width());
        // Luminance, the fourth row, gets the gains too, as LuminanceRow depends on it. The
        // results go to the strip's own rows.
        for (size_t c = 0; c < own.size(); ++c) ApplyGains(gains, colours[c], own[c], out.width());
        colours = own;
      }
      if (balances) {
        BalanceRow(colours, balance, own, out.width());
        colours = own;
      }
      LuminanceRow(colours, rules, out[y], out.width());
    }
  });
}

}  // namespace zel
