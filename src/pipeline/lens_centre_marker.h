// A square at the optical centre of a developed picture, for the people who measure lenses.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

// Only when the lens debug configuration asks for it. `scale` is that of the picture against the full view.
void MarkLensCentre(CZelPropertyServer& run, ZelRef<CZelImage>& image, double scale);

}  // namespace zel
