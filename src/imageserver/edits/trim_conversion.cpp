#include "imageserver/edits/trim_conversion.h"

#include "property/image_area_record.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/trimming.h"

namespace zel {
namespace {

// What the record leaves open (see ZelInitGeometryParam) is as it was before the host's changes.
void FillIn(ZelGeometryParam& record, ICZelPropertyContainer& stored) {
  if (record.orientation == kNoValue) record.orientation = stored.GetOr(prop::Orientation, 0);
  const int64_t turned = int64_t{static_cast<int32_t>(record.orientation)} + static_cast<int32_t>(record.pendingTurn);
  record.orientation = static_cast<uint32_t>(ZelNormalizeAngle360(static_cast<int32_t>(turned % 360)));
  record.pendingTurn = 0;
  if (!ZelIsAngleSet(record.fineAngle)) record.fineAngle = stored.GetOr(prop::FineRotation, 0.0);
  if (record.distortionAmount == -1.0) record.distortionAmount = stored.GetOr(prop::DistortionCorrection, 0.0);
  if (record.distortionMode == kNoValue) record.distortionMode = stored.GetOr(prop::DistortionMode, 0);
  if (record.focalLengthFraction == -1.0)
    record.focalLengthFraction = stored.GetOr(prop::FocalLengthOverrideFraction, 0.0);
}

}  // namespace

ZelError ConvertTrimming(PhotoState& photo, ICZelPropertyContainer& stored) {
  if (!photo.pending.convertGeometry) return kZelError_None;
  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  uint32_t type = 0, size = 0;
  IfHeld(photo.memory->GetPropertySize(prop::GeometryRecord, 0, &type, &size));
  const bool isWhole = size == sizeof record;  // damaged settings can hold a part of one
  if (!isWhole || !photo.memory->ReadRecord(prop::GeometryRecord, &record) || record.valid != 1) return kZelError_None;

  FillIn(record, stored);
  if (ZelImageAreaRecord area; photo.parse->Get(prop::ImageArea, &area) == kZelError_None) {
    const tagZelSize picture{area.validWidth, area.validHeight};
    IfPossible(ZelRescaleGeometryParam(picture, &record));  // fails only for a picture without pixels
    const bool toldNoSize = record.baseSize.width == 0 || record.baseSize.height == 0;  // rescaling leaves it open
    if (toldNoSize) record.baseSize = picture;
  }
  // A rectangle that was set before the file was read could not be fitted to the picture then.
  const bool wasSetBeforeReading = record.rotatedSize.width == 0 || record.rotatedSize.height == 0;
  if (wasSetBeforeReading) {
    CZelCombinedRecipe view(photo.layersWithoutProcess());
    CZelProcessData* const process = photo.process.get();
    const ZelGeometryOverride asTrimmed{.orientation = record.orientation, .fineAngle = record.fineAngle};
    Check(ZelCalcRotatedImageSize(&record.rotatedSize, &view, process, asTrimmed));
    Check(ZelFitCommittedTrimRect(view, process, &record));
  }
  Check(photo.memory->WriteRecord(prop::GeometryRecord, record));
  photo.pending.convertGeometry = false;
  return kZelError_None;
}

}  // namespace zel
