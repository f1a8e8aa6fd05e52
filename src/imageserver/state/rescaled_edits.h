// What the last change of the RAW size made of edits that are measured in pixels. Where nobody has touched the result,
// the next change starts from the edits as they were before, so that going back to a size loses nothing to rounding.
#pragma once

#include <optional>
#include <vector>

#include "property/geometry_record.h"
#include "property/retouching/stamp_history.h"

struct ZelRescaledEdits {
  struct History {
    zel::ZelRef<CZelCopyStampHistoryData> before, after;
  };
  struct Trimming {
    ZelGeometryParam before, after;
    bool edited;  // by the host, not only in the file
  };
  std::vector<History> histories;
  std::optional<Trimming> trimming;
};
