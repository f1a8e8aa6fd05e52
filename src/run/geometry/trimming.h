// The trimming rectangle: committed with the geometry it was drawn on, carried over when the picture is turned later,
// and always inside the picture.
#pragma once

#include "property/geometry_record.h"
#include "run/geometry/output_geometry.h"

bool ZelIsSameGeometryParam(const ZelGeometryParam* a, const ZelGeometryParam* b);

// The aspect setting that means the same after a quarter turn: 3:2 becomes 2:3.
uint32_t ZelTransposedAspect(uint32_t aspect);
// Transposes setting and ratio when a quarter turn lies between the two orientations, and tells whether it did.
bool ZelSwapAspectForRotation(int32_t newOrientation, int32_t oldOrientation, uint32_t* aspect, ZelAspectRatio* ratio);

// The record for a picture of another size; 96 for a size without pixels.
ZelError ZelRescaleGeometryParam(tagZelSize size, ZelGeometryParam* record);
// Brings the rectangle of a record onto the picture as that was turned for it. One that lies there stays as it is.
ZelError ZelFitCommittedTrimRect(ICZelPropertyContainer& settings, CZelProcessData* process, ZelGeometryParam* record);
// The same for a rectangle that a host drags. `limit` makes it smaller where it would else be moved.
ZelError ZelFitTrimRectToRotatedImage(ICZelPropertyContainer* settings, CZelProcessData* process,
                                      const ZelGeometryParam& record, tagZelRect* result, bool limit);
// The rectangle that trims the picture now: the committed one, or the largest of the wanted shape.
ZelError ZelComputeTrimRectForAspect(tagZelRect* result, ICZelPropertyContainer& view, CZelProcessData* process,
                                     double angle, int32_t orientation);

// Stores a rectangle that the host has drawn.
ZelError ZelCommitTrimRect(const ZelLayers& layers, const tagZelRect& rect);
