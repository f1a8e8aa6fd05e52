// The camera's base tone curve and gain. Their known entries are exact; between them runs a smooth curve over the
// logarithm of the entry, rounded to 8.
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "camera/model_table.h"
#include "colour/curves/monotone_curve.h"
#include "colour/curves/tone_tables.h"

namespace zel {
namespace {

constexpr int kEntries = 32767;
using Table = std::array<uint16_t, kEntries>;

// Exact entries, in the order of the value rows below. They must ascend and lie within the table;
// the last one is its last index, 32766.
constexpr double kKnown[] = {0, 1, 2, 3, 4, 5, 1024, 4096, 8192, 16384, kEntries - 1};
using Values = std::array<double, std::size(kKnown)>;
constexpr Values kTone = {8, 24, 40, 56, 72, 92, 9896, 17464, 21632, 25992, 30568};
constexpr Values kToneOf103 = {0, 16, 32, 64, 96, 112, 9632, 17464, 21632, 25992, 30560};
constexpr Values kGain = {4096, 4128, 4160, 4224, 4288, 4320, 23360, 38848, 47360, 56064, 65216};

std::unique_ptr<const Table> Build(const Values& values) {
  // The 16 keeps the logarithm finite at entry 0, which lands on 4.
  const auto scale = [](double entry) { return std::log2(entry + 16); };
  std::array<double, std::size(kKnown)> x;
  std::transform(std::begin(kKnown), std::end(kKnown), x.begin(), scale);
  const MonotoneCurve curve(x, values);
  auto table = std::make_unique<Table>();
  for (int i = 0; i < kEntries; ++i) (*table)[i] = static_cast<uint16_t>(std::lround(curve.At(scale(i)) / 8) * 8);
  // This pass has to follow the rounded fill, which leaves multiples of 8 and so cannot hold the
  // 92 of kTone at entry 5.
  for (size_t k = 0; k < std::size(kKnown); ++k) {
    (*table)[static_cast<size_t>(kKnown[k])] = static_cast<uint16_t>(values[k]);
  }
  return table;
}

void Fill(const Table& base, uint32_t* table, int32_t n) {
  // Entries past 32766 repeat the last value, so a longer table ends level.
  for (int32_t i = 0; i < n; ++i) table[i] = base[static_cast<size_t>(std::min(i, kEntries - 1))];
}

}  // namespace
}  // namespace zel

using namespace zel;

void ZelFillBaseToneCurve(uint32_t* table, int32_t n, uint32_t modelId) {
  // Both tables are built on the first call and kept for later ones; the model only picks between
  // them.
  static const auto base = Build(kTone), of103 = Build(kToneOf103);
  Fill(GetModelIndex(modelId) == 103 ? *of103 : *base, table, n);
}

void ZelFillBaseToneGain(uint32_t* table, int32_t n, uint32_t) {
  static const auto base = Build(kGain);
  Fill(*base, table, n);
}
