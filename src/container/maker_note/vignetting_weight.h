// How much of the camera's vignetting correction counts for a lens.
#pragma once

#include "lens/lens_records.h"
#include "property/property_container.h"

namespace zel {

// Percent of an amount, within 10 and 120.
void ScaleVignettingAmount(int32_t* amount, uint32_t percent);

// For lenses that sent no points of their own. Answers the weight, 1.0 for full, and stores it.
double WeighVignettingByLens(uint32_t lensId, ZelLensParam& param, CZelPropertyContainer& data);
void WeighVignettingByModel(CZelPropertyContainer& data, ZelLensParam& param);

}  // namespace zel
