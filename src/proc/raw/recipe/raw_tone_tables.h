// The tone tables of a run in the one form that the kernels of the RAW stage read. The process data hold each curve as
// a fine table, a coarse one for previews, or both.
#pragma once

#include <memory>

#include "base/plane_memory.h"
#include "proc/raw/recipe/raw_recipe_kernels.h"
#include "run/process_data.h"

namespace zel {

// Made for every run, so in memory that is kept between them.
using OwnedToneTable = std::unique_ptr<RawToneTable, PlaneDeleter>;

struct RawToneTables {
  OwnedToneTable first, second;
  PlaneBuffer<int32_t> chroma;  // 65536 entries
};

// How to read the tables, besides that a preview prefers the coarse ones.
struct RawToneOptions {
  bool preview = false;
  bool linear = false;        // the coarse first table is read without interpolation
  bool withoutFirst = false;  // values are doubled instead
};

// Throws 224 when one of the curves has no table at all.
RawToneTables MakeRawToneTables(const CZelProcessData& process, const RawToneOptions& options);

// What kernels read for a table of `values` that ends early or is missing: the last entry, or twice the value.
OwnedToneTable MakeRawToneTable(std::span<const uint32_t> values);

}  // namespace zel
