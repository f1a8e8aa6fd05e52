/*
 * Lists the properties in which two containers differ, going by the ids of the first. For each id
 * a Side gathers what either container knows, and then values are compared before states. Ids that
 * only the second container has are not visited, so swapping the arguments can change the result.
 */
#include "engine/recipe_differences.h"

#include <array>
#include <utility>

#include "property/preset_records.h"

namespace zel {
namespace {

struct Side {
  uint32_t type = 0, size = 0, state = 0;
  bool found = false, hasValue = false;

  // Size and state are asked separately because a property may have one without the other; a
  // failure is recorded here and not reported.
  Side(CZelPropertyContainer& set, ZelPropertyID id) {
    hasValue = set.GetPropertySize(id, 0, &type, &size) == kZelError_None;
    found = set.GetPropertyState(id, &state) == kZelError_None;
  }
};

// Records that are compared even when only one side has them; the other one counts as zero.
template <class Record>
std::pair<Record, Record> ReadBoth(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  std::pair<Record, Record> records{};
  IfPossible(a.GetPropertyData(id, 0, sizeof(Record), &records.first));
  IfPossible(b.GetPropertyData(id, 0, sizeof(Record), &records.second));
  return records;
}

// NotComparable ends up as no difference in Differs, so unreadable values do not put an id on the
// list.
enum class Values { Same, Different, NotComparable };

Values CompareValues(CZelPropertyContainer& a, const Side& first, CZelPropertyContainer& b, const Side& second,
                     ZelPropertyID id) {
  const auto verdict = [](bool same) { return same ? Values::Same : Values::Different; };
  // Levels are judged by ZelIsSameLevels and not byte by byte, and nothing but the levels member
  // of the record counts.
  if (id == kZelPropertyLevelRecord) {
    const auto [x, y] = ReadBoth<ZelLevelRecord>(a, b, id);
    return verdict(ZelIsSameLevels(x.levels, y.levels));
  }
  if (id == kZelPropertyToneCurveSet) {
    const auto [x, y] = ReadBoth<std::array<uint8_t, 616>>(a, b, id);
    return verdict(x == y);
  }
  if (!first.found || !second.found || !first.hasValue) return Values::NotComparable;
  // Equal sizes are needed before the read, since first.size is used for both buffers.
  if (first.type != second.type || first.size != second.size) return Values::Different;
  std::vector<uint8_t> x(first.size), y(first.size);
  const bool readable = a.GetPropertyData(id, 0, first.size, x.data()) == kZelError_None &&
                        b.GetPropertyData(id, 0, first.size, y.data()) == kZelError_None;  // objects cannot be read
  return readable ? verdict(x == y) : Values::NotComparable;
}

bool Differs(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  const Side first(a, id);
  Side second(b, id);
  if (!first.found) second.state = 0;  // what only the second one has is no difference
  // When the state is 0 on both sides, the values do not matter and are not read.
  if (!first.state && !second.state) return false;
  const Values values = CompareValues(a, first, b, second, id);
  if (values != Values::Same) return values == Values::Different;
  // Reached only with equal values. States 1 and 2 then make a difference, but only if both sides
  // have the property.
  return first.found && second.found && first.state != second.state;
}

}  // namespace

std::vector<ZelPropertyID> FindDifferences(CZelPropertyContainer& a, CZelPropertyContainer& b) {
  std::vector<ZelPropertyID> ids;
  // The result keeps the order of the first container, and a position whose id cannot be read is
  // passed over.
  for (uint32_t i = 0; i < a.GetPropertyCount(); ++i)
    if (ZelPropertyID id; a.GetPropertyIDAt(i, &id) == kZelError_None && Differs(a, b, id)) ids.push_back(id);
  return ids;
}

}  // namespace zel
