// The mosaic of a finished package file. White balance gives it the gains that its stored planes were made with, so
// that all three fit together, and cuts nothing off; the balance that the settings ask for comes here.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

// The two stored planes and, last, the mosaic; the mosaic alone where the file lacks them. `region` is what the run
// develops.
ZelRef<CZelImage> PackageSource(CZelPropertyServer& run, const ZelRef<CZelImage>& mosaic, const tagZelRect& region);

// Stores the levels at which the three colours end as kZelPropertyRunPackageClipLevels.
void TellPackageClipLevels(CZelPropertyServer& run);

// The last plane of `source` as a mosaic with the gains of the run, cut off at those levels.
ZelRef<CZelImage> RebalancePackageMosaic(CZelPropertyServer& run, const CZelImage& source);

}  // namespace zel
