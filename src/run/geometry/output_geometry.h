// Sizes and places of the developed picture: what lens correction, orientation, fine rotation and trimming make of the
// captured one. Read from the layers of a picture's settings.
#pragma once

#include <optional>
#include <vector>

#include "property/combined_recipe.h"
#include "property/image_area_record.h"
#include "run/process_data.h"

class CZelPropertyServer;

// [0, 360), for any value.
int32_t ZelNormalizeAngle360(int32_t degrees);
double ZelNormalizeAngle360F(double degrees);  // not a number, infinity: 0

// How strongly lens distortion is corrected, in percent; 0 when the correction is switched off.
ZelError ZelGetDistortionAmount(ICZelPropertyContainer* settings, double* amount);
constexpr double ZelBlendAmountWithBase(double amount, double base) { return (1 - base / 100) * amount + base; }

// What takes the place of a stored value in a computation.
struct ZelGeometryOverride {
  std::optional<uint32_t> orientation = {};
  std::optional<double> fineAngle = {};
  const ZelImageAreaRecord* area = nullptr;
};

// The size after lens correction, orientation and fine rotation. `scale` is what lens correction changes it by.
ZelError ZelCalcRotatedImageSize(tagZelSize* size, ICZelPropertyContainer* settings, CZelProcessData* process,
                                 const ZelGeometryOverride& instead = {}, double* scale = nullptr);

// Which steps a size includes.
enum ZelSizeIndex : int32_t {
  kZelSizeIndex_Full = 0,
  kZelSizeIndex_LensOnly = -1,
  kZelSizeIndex_LensAndOrientation = -2,
  kZelSizeIndex_Stored = -3,
  kZelSizeIndex_LensAndFineAngle = -4,
  kZelSizeIndex_StoredTurned = -5,
};

// The size after the steps of `index`, also of another area of the file: `base`, in its proportion to the main area.
ZelError ZelCalcIndexedSize(const ZelLayers& layers, int32_t index, tagZelSize base, tagZelSize* size,
                            double* scale = nullptr, const ZelImageAreaRecord* area = nullptr);

// Which property tells the size of a picture of the file, a kZelImageSrc; the id 0 for other numbers.
zel::Property<tagZelSize> ZelSizePropertyOfSource(int32_t source);

// Brings a point of the rotated picture onto the picture itself: one that lies beside it moves to the nearest edge.
ZelError ZelMapPointThroughRotation(ICZelPropertyContainer* settings, CZelProcessData* process, tagZelPoint* point,
                                    uint32_t* inside);
// Turns a point about the centre of one frame into a frame of another size.
ZelError ZelRotatePointAboutCenter(double degrees, tagZelSize from, tagZelSize to, const tagZelFPoint& point,
                                   tagZelFPoint* result);

// The captured area behind a rectangle of the developed picture.
ZelError ZelTransformRectToSource(ICZelPropertyContainer* settings, CZelProcessData* process, const tagZelFRect& rect,
                                  tagZelFRect* result, const ZelImageAreaRecord* area = nullptr);
// The same for a request, and the size at which that area has to be developed.
ZelError ZelCalcSourceRectForOutputRect(CZelPropertyServer& server, ZelPropertyID sizeId, const tagZelRect& request,
                                        tagZelSize outputSize, tagZelFRect* source, tagZelFPoint* sourceSize);

namespace zel {

// Orientation and fine angle in degrees.
double TotalRotationOf(ICZelPropertyContainer& settings);

// The one curve that the oldest compact cameras record, for the full size; see lens/radius_tables.h.
std::vector<double> RecordedDistortion(ICZelPropertyContainer& settings);

// The lens data that a geometry computation needs; without a table there is nothing to correct.
struct LensGeometry {
  double amount = 0;  // percent
  uint32_t pitch = 6550;
  ZelRef<CZelData> table;     // held, because the cache may drop it
  std::vector<double> curve;  // of cameras that bring one along
  const int32_t* entries() const { return table ? reinterpret_cast<const int32_t*>(table->data()) : nullptr; }
  static LensGeometry Of(ICZelPropertyContainer& settings, CZelProcessData* process, uint32_t defaultPitch = 6550);
};

}  // namespace zel
