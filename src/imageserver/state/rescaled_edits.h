// The edits that were scaled to the RAW size of their photo, each with the form that it had at first: see
// edits/raw_size_change.cpp.
#pragma once

#include <optional>
#include <vector>

#include "property/geometry_record.h"
#include "property/retouching/stamp_history.h"

struct ZelRescaledEdits {
  struct History {
    zel::ZelRef<CZelCopyStampHistoryData> first, scaled;
  };
  struct Trimming {
    ZelGeometryParam first, scaled;
    bool edited;  // by the host, not only in the file
  };
  std::vector<History> histories;
  std::optional<Trimming> trimming;
};
