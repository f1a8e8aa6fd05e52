/*
 * Makes the numbers by which HDR light becomes ordinary codes: tone curves for a peak, tone tables
 * for 8-bit samples, a colour grid and the light of PQ codes. Only a few peaks have curves or
 * tables of their own; what lies between is blended from two neighbours, curves by where 18 cd/m2
 * falls and tables by the peak code. The shared sets are built on first use in function statics,
 * which C++ initialises once even with several threads.
 */
#include "proc/colour/hdr_tables.h"

#include <algorithm>
#include <cmath>

#include "base/levels.h"
#include "base/luminance.h"
#include "base/numbers.h"
#include "colour/curves/monotone_curve.h"

using namespace zel;

namespace {

// Without compression: y = x, from middle grey on at even distances.
constexpr ZelHdrToneCurve kPeak100 = [] {
  ZelHdrToneCurve curve{100, {0, 0.09, 0.18}, {}};
  // Fifteen equal steps of 0.0547 lead from 0.18 at point 2 to 1 at point 17.
  for (int i = 3; i < 18; ++i) curve.x[i] = 0.18 + 0.82 * (i - 2) / 15;
  for (int i = 0; i < 18; ++i) curve.y[i] = curve.x[i];
  curve.y[0] = 0.000005;
  return curve;
}();
constexpr ZelHdrToneCurve kPeak2000 = {
    2000,
    {0, 0.004107, 0.010617, 0.023161, 0.037341, 0.056002, 0.079612, 0.108618, 0.143441, 0.184489, 0.23215, 0.286803,
     0.348811, 0.418529, 0.496302, 0.582157, 0.773649, 1.0},
    {0.000012, 0.026644, 0.130372, 0.202902, 0.248182, 0.28325, 0.307136, 0.328185, 0.34702, 0.369885, 0.390949,
     0.421264, 0.447946, 0.472332, 0.522597, 0.590526, 0.77962, 1.0}};

// (1 - w) of a and w of b.
ZelHdrToneCurve Blend(const ZelHdrToneCurve& a, const ZelHdrToneCurve& b, double w, double peak) {
  ZelHdrToneCurve curve{peak, {}, {}};
  for (int i = 0; i < 18; ++i) {
    curve.x[i] = (1 - w) * a.x[i] + w * b.x[i];
    curve.y[i] = (1 - w) * a.y[i] + w * b.y[i];
  }
  return curve;
}

// Middle grey, 18 cd/m2, lies at the third point of every curve.
constexpr int kGrey = 2;
// Finds the share of the lower curve that puts the third x of the blend at 18 / peak. Between the
// curves for 100 and 2000, a peak of 290 asks for 0.0621, so the weight is (0.010617 - 0.0621) /
// (0.010617 - 0.18) = 0.304. From a peak of about 1695 on, 18 / peak is below 0.010617, and the
// clamp leaves the curve for 2000 alone.
double WeightOfLower(const ZelHdrToneCurve& lower, const ZelHdrToneCurve& upper, double peak) {
  return std::clamp((upper.x[kGrey] - 18 / peak) / (upper.x[kGrey] - lower.x[kGrey]), 0.0, 1.0);
}

const std::array<ZelHdrToneCurve, 5>& ToneCurves() {
  static const auto curves = [] {
    std::array<ZelHdrToneCurve, 5> made{kPeak100, {}, {}, {}, kPeak2000};
    constexpr double kBetween[] = {290, 650, 850};
    for (size_t i = 0; i < 3; ++i) {
      made[i + 1] = Blend(kPeak2000, kPeak100, WeightOfLower(kPeak100, kPeak2000, kBetween[i]), kBetween[i]);
    }
    return made;
  }();
  return curves;
}

struct EightBitKey {
  uint32_t code;
  double last;  // the value of the highest entry
};
constexpr EightBitKey kEightBitKeys[] = {{520, 11663}, {613, 4948}, {633, 4840}, {688, 4542},
                                         {696, 4499},  {721, 4363}, {732, 4303}, {769, 4103}};

// The tone curve of the peak, coded for display; light above the peak goes on to the last value.
std::vector<int32_t> EightBitTable(const EightBitKey& key) {
  constexpr double kLightPerEntry = 1000.0 / (kHdr8BitEntries - 1), kTop = 4095;
  const double peak = std::clamp(PqToLinear(static_cast<int32_t>(key.code << 6)), 100.0, 1000.0);
  ZelHdrToneCurve points;
  ZelGetHdrToneCurvePoints(peak, &points);
  const MonotoneCurve curve(points.x, points.y);
  std::vector<int32_t> table(kHdr8BitEntries);
  // Entry 0 stays 0: the curve's first y lies just above zero, and the root would lift 0.000012 to
  // about 24.
  for (int i = 1; i < kHdr8BitEntries; ++i) {
    const double light = i * kLightPerEntry / peak;
    double value;
    if (key.code == kEightBitKeys[0].code) {
      // The lowest key needs no curve: a plain power passes 4095 at about 100 cd/m2 and runs on to
      // 11663 at 1000.
      value = key.last * std::pow(i / (kHdr8BitEntries - 1.0), 1 / 2.2);
    } else if (light < 1) {
      value = kTop * std::pow(curve.At(light), 1 / 2.2);
    } else {
      const double most = (kHdr8BitEntries - 1) * kLightPerEntry / peak;
      // Above the peak the values go in a straight line from 4095 to the last one; halfway, key
      // 613 has 4521.5 before rounding. A peak of 1000 leaves no room above it, and the test
      // avoids a division by zero.
      value = most > 1 ? kTop + (key.last - kTop) * (light - 1) / (most - 1) : key.last;
    }
    table[static_cast<size_t>(i)] = static_cast<int32_t>(std::lround(value));
  }
  table.back() = static_cast<int32_t>(key.last);
  return table;
}

const std::vector<std::vector<int32_t>>& EightBitTables() {
  static const auto tables = [] {
    std::vector<std::vector<int32_t>> made;
    for (const EightBitKey& key : kEightBitKeys) made.push_back(EightBitTable(key));
    return made;
  }();
  return tables;
}

using Node = std::array<double, 3>;

// The luma and colour differences (0 to 512) of a wide colour (0 to 1 each).
Node WideToDifferences(const Node& code) {
  const auto light = [](double v) { return std::pow(v, 2.2); };
  const double r = light(code[0]), g = light(code[1]), b = light(code[2]);
  const auto coded = [](double v) { return std::pow(std::clamp(v, 0.0, 1.0), 1 / 2.2); };
  // The matrix from wide to sRGB primaries needs linear light, hence the decoding before it and
  // the coding after. Its rows sum to about 1, so grey stays grey, and colours outside the
  // narrower range are clipped.
  const double nr = coded(1.660522 * r - 0.587646 * g - 0.072876 * b),
               ng = coded(-0.124512 * r + 1.132935 * g - 0.008301 * b),
               nb = coded(-0.018188 * r - 0.100586 * g + 1.118774 * b);
  const double y = Luminance(nr, ng, nb);
  return {512 * y, 512 * (nb - y) / 1.772, 512 * (nr - y) / 1.402};
}

}  // namespace

void zel::ZelGetHdrToneCurvePoints(double peak, ZelHdrToneCurve* curve) {
  const auto& curves = ToneCurves();
  const auto above = std::find_if(curves.begin(), curves.end(), [&](const auto& c) { return c.peak >= peak; });
  if (above == curves.end()) {
    *curve = curves.back();
  } else if (above->peak == peak || above == curves.begin()) {
    *curve = *above;
  } else {
    *curve = Blend(*above, above[-1], WeightOfLower(above[-1], *above, peak), peak);
  }
  // The peak asked for is kept even where the points belong to another: 50 gets the points for
  // 100.
  curve->peak = peak;
}

void zel::ZelGetHdr8BitToneTable(uint32_t peakCode, int32_t table[kHdr8BitEntries]) {
  const auto& tables = EightBitTables();
  constexpr size_t kCount = std::size(kEightBitKeys);
  size_t k = 0;
  while (k < kCount && kEightBitKeys[k].code < peakCode) ++k;
  if (k == 0 || k == kCount || kEightBitKeys[k].code == peakCode) {
    std::copy(tables[std::min(k, kCount - 1)].begin(), tables[std::min(k, kCount - 1)].end(), table);
    return;
  }
  // Peak code 650 lies between 633 and 688: w = 38 / 55 = 0.691, and the highest entry becomes
  // 0.309 * 4542 + 0.691 * 4840, cut to 4747.
  const double upper = kEightBitKeys[k].code, lower = kEightBitKeys[k - 1].code,
               w = (upper - peakCode) / (upper - lower);
  for (size_t i = 0; i < kHdr8BitEntries; ++i) {
    table[i] = static_cast<int32_t>((1 - w) * tables[k][i] + w * tables[k - 1][i]);
  }
}

const std::array<int32_t, 256>& zel::Hdr8BitLight() {
  static const auto light = [] {
    constexpr double kCodes[] = {9, 16, 32, 64, 96, 128, 160, 192, 224};
    constexpr double kLight[] = {0, 2, 10, 85, 404, 1527, 4651, 12704, 16383};
    // On the scale of the tone tables, where 16383 is 1000 cd/m2, so 404 at code 96 is about 25
    // cd/m2.
    const MonotoneCurve curve(kCodes, kLight);
    std::array<int32_t, 256> made;
    for (int i = 0; i < 256; ++i) made[static_cast<size_t>(i)] = static_cast<int32_t>(std::lround(curve.At(i)));
    return made;
  }();
  return light;
}

const std::array<int32_t, 3 * 4913>& zel::HdrColourGrid() {
  static const auto grid = [] {
    // What sets three known corners apart from the formula is spread over the cube in tetrahedra; grey stays grey.
    const auto difference = [](const Node& corner, const Node& known) {
      const Node computed = WideToDifferences(corner);
      return Node{known[0] - computed[0], known[1] - computed[1], known[2] - computed[2]};
    };
    Node corners[8] = {};
    corners[4] = difference({1, 0, 0}, {156, -73, 253});
    corners[6] = difference({1, 1, 0}, {453, -255, 42});
    corners[5] = difference({1, 0, 1}, {200, 123, 221});
    constexpr double kLow[] = {0, -255, -254}, kHigh[] = {512, 247, 253};
    std::array<int32_t, 3 * 4913> made;
    for (int node = 0; node < 4913; ++node) {
      const Node code{node / 289 / 16.0, node / 17 % 17 / 16.0, node % 17 / 16.0};
      Node value = WideToDifferences(code);
      std::array<std::pair<double, int>, 3> way{{{code[0], 4}, {code[1], 2}, {code[2], 1}}};
      std::stable_sort(way.begin(), way.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
      // Walks from black to white along the edges of the cube, largest channel first, and weighs
      // each corner by the drop to the next channel. The colour (1, 0.5, 0) takes half of red's
      // difference and half of yellow's. With equal channels only white has a weight, and its
      // difference is zero.
      for (int i = 0, corner = 0; i < 3; ++i) {
        corner += way[static_cast<size_t>(i)].second;
        const double next = i < 2 ? way[static_cast<size_t>(i + 1)].first : 0;
        for (size_t c = 0; c < 3; ++c) value[c] += (way[static_cast<size_t>(i)].first - next) * corners[corner][c];
      }
      for (size_t c = 0; c < 3; ++c) {
        made[c * 4913 + static_cast<size_t>(node)] =
            static_cast<int32_t>(std::lround(std::clamp(value[c], kLow[c], kHigh[c])));
      }
    }
    return made;
  }();
  return grid;
}

const std::array<double, 65536>& zel::PqLight() {
  static const auto light = [] {
    // The table takes 512 KiB, which could overflow a thread's stack, so it is filled on the heap
    // and kept there.
    auto made = std::make_unique<std::array<double, 65536>>();
    for (int32_t code = 0; code < 65536; ++code) (*made)[static_cast<size_t>(code)] = PqToLinear(code);
    return made;
  }();
  return *light;
}
