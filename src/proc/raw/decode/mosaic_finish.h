// What every decoded mosaic goes through before a step develops it: rows below the picture for filters to read, noise
// reduction of the models that need it, and the same colour, green beside red, in the first cell.
#pragma once

#include "base/geometry.h"
#include "image/image.h"
#include "property/image_area_record.h"
#include "run/property_server.h"

namespace zel {

// Brings samples of `bits` bits to the 14-bit scale.
void ScaleTo14Bits(CZelImage& mosaic, uint32_t bits);

// Fills the rows below the valid area, and eight new ones, with the last rows of the sensor. `margin` is how many rows
// at the edge the model leaves out. 2 for a mosaic without so many rows.
ZelError FillMosaicBottom(CZelImage& mosaic, uint32_t margin, int64_t validBottom);

// Moves all samples up and left, so that the cell at (column, row) comes first. The last column and row are mirrored:
// the picture may reach as far.
void MoveMosaicPhase(Plane<uint16_t> mosaic, uint32_t column, uint32_t row);

// The area that the record tells, cut to a picture of this size; empty when nothing of it is left.
Rect ValidAreaOf(const ZelImageAreaRecord& record, uint32_t width, uint32_t height);

// Removes outliers as far as the camera's parameters ask for it; 2 when that fails. Nothing happens for a picture
// without black levels.
ZelError ReduceMosaicNoise(CZelPropertyServer& run, CZelImage& mosaic, uint32_t pattern, bool narrowTolerance);

// Some cameras deliver nothing of use in their first rows: those are repeated from the rows below them.
void RepairFirstRows(Plane<uint16_t> mosaic);

}  // namespace zel
