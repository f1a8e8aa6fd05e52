#include "engine/recipe_differences.h"

#include <array>
#include <cmath>
#include <optional>
#include <utility>

namespace zel {
namespace {

struct Side {
  uint32_t type = 0, size = 0, state = 0;
  ZelError found = kZelError_None;
  bool hasValue = false;

  Side(CZelPropertyContainer& set, ZelPropertyID id) {
    hasValue = set.GetPropertySize(id, 0, &type, &size) == kZelError_None;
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

// Nothing when one of the values cannot be read, as those that are objects.
std::optional<bool> IsSameValue(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id, uint32_t size) {
  std::vector<uint8_t> first(size), second(size);
  if (a.GetPropertyData(id, 0, size, first.data()) != kZelError_None ||
      b.GetPropertyData(id, 0, size, second.data()) != kZelError_None)
    return std::nullopt;
  return first == second;
}

bool Differs(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  const Side first(a, id), second(b, id);
  const bool bothFound = first.found == kZelError_None && second.found == kZelError_None;
  if (!first.state && !second.state) return false;
  if (id == kZelPropertyLevelRecord) {
    if (!IsSameRoundedSettingRecord(a, b)) return true;
  } else if (id == kZelPropertyToneCurveSet) {
    if (!IsSameToneCurveSet(a, b)) return true;
  } else if (!bothFound || !first.hasValue) {
    return false;
  } else if (first.type != second.type || first.size != second.size) {
    return true;
  } else if (const auto same = IsSameValue(a, b, id, first.size); !same || !*same) {
    return same.has_value();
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
