// The colours of the Looksets and of the automatic brightness, each in two forms: as a profile, and as the grid that
// the limited mode and RAW movies take. Both read sRGB numbers; a grid for colour space 2 gives those of Adobe RGB.
// Null where there is nothing to change, or no profile of the colour space.
#pragma once

#include "colour/looks/model_tables.h"
#include "colour/looks/own_looks.h"
#include "colour/looks/preset_file_names.h"
#include "colour/profiles/profile.h"

namespace zel {

// A style of a camera: from its archive where there is one, else our own look; for a user's style that of its base.
// A look that changes nothing is the profile of sRGB itself.
ZelRef<CZelProfile> BuildLooksetProfileFromArchive(const ZelLooksetQuery& query);
ZelRef<CZelProfile> BuildLooksetGridFromArchive(const ZelLooksetQuery& query);

// Any look.
ZelRef<CZelProfile> BuildLookProfile(const ColourChange& look);
ZelRef<CZelProfile> BuildLookGrid(uint32_t colourSpace, const ColourChange& look);

// The automatic brightness of a RAW file, which changes numbers whatever their space.
ZelRef<CZelProfile> BuildLooksetProfileFromModelTables(const ModelTableRequest& request);
ZelRef<CZelProfile> BuildLooksetGridFromModelTables(const ModelTableRequest& request);
// The automatic brightness of a finished picture.
ZelRef<CZelProfile> WrapProfileData(const HalfStepCurve& curve);

// What RAW movies take in the place of a look, for the colour spaces 1 and 2. Ours keep every colour.
ZelRef<CZelProfile> BuildLooksetProfileFromBuiltinTable(uint32_t matrixCode, uint32_t colourSpace);
ZelRef<CZelProfile> BuildLooksetGridFromBuiltinTable(uint32_t matrixCode, uint32_t colourSpace);

// What follows the look in shots of the variants 20, 66, 68 and 79. Ours keep every colour.
ZelRef<CZelProfile> SelectBuiltinProfileTable(uint32_t colourSpace, int32_t variant);

// From three planes of 17 x 17 x 17 values of 32 bits, up to 65535; null when there are fewer.
ZelRef<CZelProfile> BuildColorGrid17(ByteView planes);

}  // namespace zel
