// The mosaic of a special plug-in, which takes the place of the RAW data in OR2 and OR3 files.
#pragma once

#include <optional>

#include "image/image.h"
#include "property/image_area_record.h"
#include "run/property_server.h"

namespace zel {

// Its size and valid area; nothing when the file's own data count.
std::optional<ZelImageAreaRecord> SuppliedMosaicArea(CZelPropertyServer& run);
// Its samples as they come. Throws 2 when the plug-in has none after all, or fewer than the file.
ZelRef<CZelImage> SuppliedMosaic(CZelPropertyServer& run);

}  // namespace zel
