#include "engine/recipe_differences.h"

#include <array>
#include <cmath>
#include <utility>

namespace zel {
namespace {

struct Side {
  uint32_t type = 0, size = 0, state = 0;
  ZelError found = kZelError_None;

  Side(CZelPropertyContainer& set, ZelPropertyID id) {
    (void)set.GetPropertySize(id, 0, &type, &size);
    found = set.GetPropertyState(id, &state);
  }
};

// Records that are compared even when only one side has them; the other one counts as zero.
template <class Record>
std::pair<Record, Record> ReadBoth(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  std::pair<Record, Record> records{};
  (void)a.GetPropertyData(id, 0, sizeof(Record), &records.first);
  (void)b.GetPropertyData(id, 0, sizeof(Record), &records.second);
  return records;
}

// Levels count as whole numbers: only the five that follow the bit depth are compared.
bool IsSameRoundedSettingRecord(CZelPropertyContainer& a, CZelPropertyContainer& b) {
  const auto [first, second] = ReadBoth<std::array<double, 39>>(a, b, kZelPropertyLevelRecord);
  for (int i = 1; i <= 5; ++i)
    if (std::round(first[i]) != std::round(second[i])) return false;
  return true;
}

bool IsSameToneCurveSet(CZelPropertyContainer& a, CZelPropertyContainer& b) {
  const auto [first, second] = ReadBoth<std::array<uint8_t, 616>>(a, b, kZelPropertyToneCurveSet);
  return first == second;
}

bool IsSameValue(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id, uint32_t size) {
  std::vector<uint8_t> first(size), second(size);
  // What cannot be read is not reported as a difference.
  return a.GetPropertyData(id, 0, size, first.data()) != kZelError_None ||
         b.GetPropertyData(id, 0, size, second.data()) != kZelError_None || first == second;
}

bool Differs(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  const Side first(a, id), second(b, id);
  const bool bothFound = first.found == kZelError_None && second.found == kZelError_None;
  if (!first.state && !second.state) return false;
  if (id == kZelPropertyLevelRecord) {
    if (!IsSameRoundedSettingRecord(a, b)) return true;
  } else if (id == kZelPropertyToneCurveSet) {
    if (!IsSameToneCurveSet(a, b)) return true;
  } else if (!bothFound) {
    return false;
  } else if (first.type != second.type || first.size != second.size) {
    return true;
  } else if (!IsSameValue(a, b, id, first.size)) {
    return true;
  }
  return bothFound && first.state != second.state;
}

}  // namespace

std::vector<ZelPropertyID> FindDifferences(CZelPropertyContainer& a, CZelPropertyContainer& b) {
  std::vector<ZelPropertyID> ids;
  for (uint32_t i = 0; i < a.GetPropertyCount(); ++i)
    if (ZelPropertyID id; a.GetPropertyIDAt(i, &id) == kZelError_None && Differs(a, b, id)) ids.push_back(id);
  return ids;
}

}  // namespace zel
