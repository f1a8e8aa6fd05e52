// What is not built yet in this room, with the answers of a missing service.
#include "lens/coefficients.h"
#include "lens/cvx_lens_params.h"
#include "lens/distortion_mapping.h"
#include "lens/lens_availability.h"
#include "lens/restoration_files.h"
#include "lens/vignetting_table.h"

ZelError ZelMapPointByDistortion(const ZelLensMapping& lens, tagZelSize, tagZelSize, const tagZelFPoint& point,
                                 tagZelFPoint* result) {
  if (!result) return kZelError_NullPointer;
  if (lens.MovesPoints()) return kZelError_NotSupported;
  *result = point;
  return kZelError_None;
}
ZelError ZelMapPointByInverseDistortion(const ZelLensMapping& lens, tagZelSize captured, tagZelSize corrected,
                                        const tagZelFPoint& point, tagZelFPoint* result, bool) {
  return ZelMapPointByDistortion(lens, captured, corrected, point, result);
}
ZelError ZelMapRectByDistortion(const ZelLensMapping&, const tagZelFRect&, const tagZelFPoint&, ICZelPropertyContainer&,
                                tagZelFRect*) {
  return kZelError_NotSupported;
}
ZelError ZelCalcDistortionCorrectedSize(const ZelLensMapping&, const tagZelFPoint&, ICZelPropertyContainer&,
                                        tagZelFPoint*, double*) {
  return kZelError_NotSupported;
}

ZelError ReadCvxLensParams(std::string_view, std::span<uint8_t>) { return kZelError_NotSupported; }
zel::ZelRef<CZelData> SetupQIPFile(CZelObject&) { throw CZelException(kZelError_NotSupported); }

bool IsLensCorrectionAvailable(uint32_t, uint32_t) { return false; }

bool BuildLensDescription(ICZelPropertyContainer&, const CZelData&, double, ZelLensDescription*) { return false; }
bool GetLensEntry(ICZelPropertyContainer&, const CZelData&, const ZelLensDescription&, ZelLensEntry*) { return false; }
bool EvaluateLensDataDefaults(const CZelData&, bool, uint32_t, ZelLensDescription*, ZelLensDataDefaults*) {
  return false;
}
bool BuildLensCorrectionParams(ICZelPropertyContainer&, ZelLensTable, const ZelLensDescription&, std::span<int32_t>) {
  return false;
}

// Files with such data are developed without this correction's own table.
std::vector<double> BuildVignettingTable(zel::ByteView, double) { return {}; }
