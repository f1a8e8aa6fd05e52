// What the steps on developed pictures have in common: whether they may change a picture in place, and where its
// colours lie.
#pragma once

#include <array>

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

// The picture itself when a step of this run made it, else a copy of it. Either way it may be changed in place.
ZelRef<CZelImage> OwnPicture(CZelImage& picture);
// The picture with a plane for each channel: itself, or an own one that was converted. Throws the code of a failure.
ZelRef<CZelImage> PlanarPicture(CZelImage& picture);
// Planar with 16 bits and not cleared, in the size and with the attributes of another; later steps may change it in
// place.
ZelRef<CZelImage> NewWorkingPicture(const CZelImage& like, uint32_t colorModel);

// Where a step writes its planar result.
struct StepOutput {
  ZelRef<CZelImage> picture;  // marked as a working copy
  bool inPlace;               // it holds the pixels of the source; else it is uncleared, and the step reads its input
};
// In place where the step may, else a copy. A step that `writesEverySample` is spared the copying.
StepOutput InPlaceOrCopy(CZelImage& source, bool writesEverySample);

// The channels that hold red, green and blue; false for pictures without colours. Grey ones have one for all three.
bool FindColourChannels(const CZelImage& picture, std::array<int, 3>& channels);

// The run develops the RAW data of a file, not a picture that lies ready in it.
bool DevelopsRaw(CZelPropertyServer& run);

}  // namespace zel
