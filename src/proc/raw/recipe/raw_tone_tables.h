// The tone tables of a run in the one form that the kernels of the RAW stage read.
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

// A thumbnail may have a first table of its own. Without any values are doubled. Throws 224 when a table is missing.
RawToneTables MakeRawToneTables(const CZelProcessData& process, bool thumbnail, bool withoutFirst);

// What kernels read for a table of `values` that ends early or is missing: the last entry, or twice the value.
OwnedToneTable MakeRawToneTable(std::span<const uint32_t> values);

}  // namespace zel
