/*
 * Defines which properties a container for facts read from a file accepts, and how they are marked
 * when set. The constructor gathers the ids from two sources: the explicit list and a range of the
 * common type table, less the exceptions. Storage and lookup are left to CZelPropertyContainer, so
 * an object of this class can serve as the parse layer of CZelCombinedRecipe.
 */
#include "property/parse_data.h"

#include <algorithm>

namespace {

// What a file can tell, beside the ids from 0x1E0000 to 0x1FFFFF.
constexpr ZelPropertyID kOtherIDs[] = {
    // the photo, its camera and lens
    kZelPropertyFileKind, kZelPropertyModelID, kZelPropertyCaptureDateText, kZelPropertyCaptureTime,
    kZelPropertyCameraName, kZelPropertyLensName, kZelPropertyISOSpeed, kZelPropertyExposureTime, kZelPropertyFNumber,
    kZelPropertyFocalLength, kZelPropertyCaptureSubSecond, kZelPropertyHighlightRangeMode, kZelPropertyBodySerialNumber,
    kZelPropertyRecordedISOSpeed, kZelPropertyRecordedExposureTime, kZelPropertyRecordedFNumber,
    kZelPropertyRecordedFocalLength, kZelPropertyCameraMake, kZelPropertySoftware, kZelPropertyBitsPerSample,
    kZelPropertySampleFormat, kZelPropertyPhotometricInterpretation, kZelPropertyRestorationFileID,
    kZelPropertyLensTypeCode, kZelPropertyTeleconverterFactor, kZelPropertySourceColorSpace, kZelPropertyImageFilePath,
    kZelPropertyMainImageOffset, kZelPropertyDevelopSupported, kZelPropertyIsNeutralColor,
    kZelPropertyHasDualPhotodiodeImage, kZelPropertyDevelopForbidden, kZelPropertyIsMultiFrameRaw,
    kZelPropertyIsLooksetVariant1, kZelPropertyHasLensData, kZelPropertyRestorationAvailable,
    kZelPropertyRestorationDataMissing, kZelPropertyHasICCProfile, kZelPropertyHasDistortionModes,
    kZelPropertyLensDataFlags, kZelPropertyCameraVersionText, kZelPropertyHDRPeakCode, kZelPropertyTkrRecord,
    kZelPropertyLiraRecord, kZelPropertyColorDataTable, kZelPropertyLiraReferenceRecord,
    kZelPropertyIsHighSensitivityShot, kZelPropertyPackageBlockLength, kZelPropertyLensEntry,
    kZelPropertyCompactLensEntry,
    // settings as the camera recorded them
    kZelPropertyOrientation, kZelPropertyUserLooksetName, kZelPropertyRating, kZelPropertyColorSpace,
    kZelPropertyHDRMode, kZelPropertyWhiteBalanceMode, kZelPropertyColorTemperature, kZelPropertyCameraToneTables,
    kZelPropertyLooksetID, kZelPropertyLooksetContrast, kZelPropertyLooksetColor1, kZelPropertyLooksetColor2,
    kZelPropertyMonochromeToning, kZelPropertyMonochromeFilter, kZelPropertySharpnessStrength,
    kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold, kZelPropertyAutoBrightness,
    kZelPropertyAspectSetting, kZelPropertyAspectRatio, kZelPropertyGeometryRecord};
// Ids of that range that belong to recipes and runs.
constexpr ZelPropertyID kNotOfFiles[] = {kZelPropertyPastedUsesKTOStep,  kZelPropertyPastedOffersToneCurveRow,
                                         kZelPropertyPastedExposureBase, kZelPropertyCustomLooksetBaseID,
                                         kZelPropertyRunClipLevelRed,    kZelPropertyRunClipLevelGreen,
                                         kZelPropertyRunClipLevelBlue};

}  // namespace

// The set of ids is fixed here for the life of the object, before any value arrives.
CZelParseData::CZelParseData() : CZelPropertyContainer(kZelObjectType_ParseData) {
  AddProperties(kOtherIDs);
  // Both ends of the range belong to it. A type newly added to kPropertyTypes within the range is
  // taken in without a change here; if it belongs to a recipe or a run, it has to be listed in
  // kNotOfFiles, as kZelPropertyRunClipLevelRed is.
  for (const zel::PropertyType& type : zel::kPropertyTypes)
    if (type.id >= 0x1E0000 && type.id <= 0x1FFFFF && !std::ranges::count(kNotOfFiles, type.id)) AddProperty(type.id);
  // Comes last, once both sources have added their ids.
  BuildIndex();
}

zel::ZelRef<CZelObject> CZelParseData::Clone() const {
  // The constructor gives the copy the same ids, so only the contents remain to be carried over by
  // CopyAllTo.
  auto copy = zel::MakeZel<CZelParseData>();
  CopyAllTo(*copy);
  return copy;
}

// The index is ignored, so a call with any index sets the one value of the id.
ZelError CZelParseData::SetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) {
  // Value and state are both marked kCaptured whatever the id, while the state itself is passed
  // empty. Whoever fills this container through SetPropertyData therefore cannot choose another
  // mark.
  return SetPropertyValue(id, {.state = {}, .valueMark = CZelProperty::kCaptured, .stateMark = CZelProperty::kCaptured},
                          size, data);
}
