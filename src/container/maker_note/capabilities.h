// What the pictures of a camera offer: one rule for each property that tells it.
#pragma once

#include "container/maker_note/conversion.h"

namespace zel {

// The cameras with interchangeable lenses before Lookset 135 came.
bool IsEarlyLensModel(uint32_t modelID);

bool OffersLookset135(const MakerNote& note);
bool OffersFineLookset(const MakerNote& note);
bool OffersWhiteBalance23(const MakerNote& note);
bool OffersDiffractionCorrection(const MakerNote& note);
bool UsesKTOStep(const MakerNote& note);
bool OffersToneCurveRow(const MakerNote& note);

}  // namespace zel
