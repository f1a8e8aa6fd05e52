/*
 * Tabulates both directions of the PQ curve, one conversion call per entry, each table on its own
 * first request.
 */
#include "base/pq_tables.h"

#include <vector>

#include "base/levels.h"

using namespace zel;

namespace {

std::vector<double> Fill(int32_t count, double (*value)(int32_t)) {
  std::vector<double> table(static_cast<size_t>(count));
  for (int32_t i = 0; i < count; ++i) table[static_cast<size_t>(i)] = value(i);
  return table;
}

}  // namespace

std::span<const double> ZelGetPQDecodeTable() {
  // The vector is never deleted, so the span stays valid even while static objects are destroyed.
  static const std::vector<double>& table = *new std::vector<double>(Fill(65536, PqToLinear));
  return table;
}

std::span<const double> ZelGetPQEncodeTable() {
  static const std::vector<double>& table = *new std::vector<double>(Fill(80000, LinearToPq));
  return table;
}
