// Operations whose part of the engine does not exist yet. Whoever builds one takes its line away here.
#include "engine/core.h"

// System settings and resources
ZelError CZelCore::GetSystemPropertyData(ZelPropertyID, uint32_t, uint32_t, void*) { return kZelError_NotSupported; }
ZelError CZelCore::SetSystemPropertyData(ZelPropertyID, uint32_t, uint32_t, const void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetSystemRecipe(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetSystemRecipe(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetSystemTemporaryPath(const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::SetSystemRecipeCommitMode(uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::GetAdditionalLooksetArray(ZelHandle, ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetLooksetFile(ZelHandle, const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::SetSettingsPerLookset(uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetLooksetUserProfile(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetAdditionalWhiteBalanceArray(ZelHandle, ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetClarivexDataPath(const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::RefreshResourceData() { return kZelError_NotSupported; }
ZelError CZelCore::RefreshEachResourceData(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetDDDLogFileOutputFolderpath(const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::SetImageLogInfo(uint32_t, const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::SetImageParameterLogFolder(uint32_t, const ZelWChar*) { return kZelError_NotSupported; }

// Properties and streams
ZelError CZelCore::GetPropertySize(ZelHandle, ZelPropertyID, uint32_t, uint32_t*, uint32_t*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetPropertyData(ZelHandle, ZelPropertyID, uint32_t, uint32_t, void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::SetPropertyData(ZelHandle, ZelPropertyID, uint32_t, uint32_t, const void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::CopyPropertyReference(ZelHandle, ZelPropertyID, uint32_t, ZelHandle) {
  return kZelError_NotSupported;
}
ZelError CZelCore::HasPropertyData(ZelHandle, ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::GetRetainedPropertyObject(ZelHandle, ZelPropertyID, uint32_t, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetPropertyState(ZelHandle, ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::SetPropertyState(ZelHandle, ZelPropertyID, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::IsPropertyDefaultValue(ZelHandle, ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }

// Settings of one request, caches and GPU
ZelError CZelCore::CreateProcessImageInfo(ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::ReleaseCache(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetDevelopThreadPriority(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetDevelopQuality(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetPreviewRatio(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetDevelopThreadCount(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetImageMemoryMode(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetImageReductionMode(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetMemoryCacheLevel(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetSIMDPriority(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetHDRQuality(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::CanUseGPUAcceleration(uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::SetGPUAccelerationMode(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::IsSupportedGPU(uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::SuspendGPUAcceleration() { return kZelError_NotSupported; }
ZelError CZelCore::ResumeGPUAcceleration() { return kZelError_NotSupported; }

// Image servers and processing
ZelError CZelCore::CreateImageServer(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::GetImageSourceList(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::ProcessImage(ZelHandle, kZelImageSrc, kZelProcessLV, tagZelRect, tagZelSize, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ProcessImageWithImage(ZelHandle, ZelHandle, kZelProcessLV, tagZelRect, tagZelSize, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::SetObjectEventHandler(ZelHandle, ZelFunction, void*) { return kZelError_NotSupported; }
ZelError CZelCore::GetObjectEventHandler(ZelHandle, ZelFunction*, void**) { return kZelError_NotSupported; }
ZelError CZelCore::ProcessImageEx(ZelHandle, kZelImageSrc, kZelProcessSequenceType, kZelProcessLV, tagZelRect,
                                  tagZelSize, ZelHandle, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ProcessImageWithImageEx(ZelHandle, ZelHandle, kZelProcessSequenceType, kZelProcessLV, tagZelRect,
                                           tagZelSize, ZelHandle, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::RegisterUserProc(ZelHandle, uint32_t, ZelFunction, void*) { return kZelError_NotSupported; }
ZelError CZelCore::UnRegisterUserProc(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetFirstProc(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetNextProc(ZelHandle, uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::GetImageFromProc(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::Lock(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::Unlock(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetLockObjectFromImageServer(ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::ProcessImageArrayWithImageArrayEx(ZelHandle, ZelHandle, kZelProcessSequenceType, kZelProcessLV,
                                                     tagZelRect, tagZelSize, ZelHandle, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetEmbeddedImage(ZelHandle, uint32_t, ZelHandle) { return kZelError_NotSupported; }

// Recipes
ZelError CZelCore::CreateRecipe(ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::SetPasteRecipeAttribute(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::PasteRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::ReplaceRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CanPasteRecipe(ZelHandle, ZelHandle, uint32_t, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::GetFullRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetMemoryRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetFileRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetRecipePropertyCount(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::GetRecipePropertyID(ZelHandle, uint32_t, ZelPropertyID*) { return kZelError_NotSupported; }
ZelError CZelCore::GetMemoryRecipeWithSetup(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetFullRecipeWithoutMemoryRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetDefaultRecipe(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RevertRecipeToCaptured(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RevertRecipeItemToCaptured(ZelHandle, ZelPropertyID) { return kZelError_NotSupported; }
ZelError CZelCore::RevertRecipeToLastSaved(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::IsRecipeModified(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::CommitRecipe(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CopyCacheData(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RevertRecipeItemOfSizeToCaptured(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CanUseEmbeddedJpegForPreview(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::IsRecipeModifiedEx(ZelHandle, uint32_t, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::CompareRecipes(ZelHandle, ZelHandle, uint32_t, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RemoveCopyProhibitionPropertyArray(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RemoveProperty(ZelHandle, ZelPropertyID) { return kZelError_NotSupported; }
ZelError CZelCore::IsSameRecipe(ZelHandle, ZelHandle, ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::IsSameRecipeWithComparisonArray(ZelHandle, ZelHandle, ZelHandle, uint32_t*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::IsSameRecipeWithNonComparisonArray(ZelHandle, ZelHandle, ZelHandle, uint32_t*) {
  return kZelError_NotSupported;
}

// Pictures
ZelError CZelCore::CreateRawHistogramImage(ZelHandle, ZelHandle, ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::ConvertAtCapturePointToRecipePoint(ZelHandle, tagZelFPoint, tagZelFPoint*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ConvertRecipePointToAtCapturePoint(ZelHandle, tagZelFPoint, tagZelFPoint*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ConvertRecipeRectToAtCaptureRect(ZelHandle, tagZelFRect, tagZelFRect*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::IsFileAnalysisCompleted(ZelHandle, uint32_t*) { return kZelError_NotSupported; }

// Clicked colours, histograms, parts of recipes, preparation
ZelError CZelCore::GetProcessRectArrayForDisplayRect(ZelHandle, tagZelFRect, ZelHandle) {
  return kZelError_NotSupported;
}
ZelError CZelCore::CanClickWhiteBalance(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::GetClickWhiteBalanceRecipe(ZelHandle, tagZelPoint, uint32_t, ZelHandle, ZelHandle) {
  return kZelError_NotSupported;
}
ZelError CZelCore::CanClickRGBGamma(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::GetClickRGBGammaRecipe(ZelHandle, uint32_t, const ZelClickedColor*, ZelHandle) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetPartialRecipe(ZelHandle, ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetGroupRecipe(ZelHandle, ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CalculateClickWhiteBalance(ZelHandle, int32_t, uint64_t) { return kZelError_NotSupported; }
ZelError CZelCore::CalculateRawHistogram(ZelHandle, uint32_t, ZelHandle, int32_t, double*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::SetupProcessParameter(ZelHandle, ZelPropertyID, ZelHandle, ZelHandle, ZelHandle) {
  return kZelError_NotSupported;
}
ZelError CZelCore::SetupProcessParameterEx(ZelHandle, ZelPropertyID, ZelHandle, ZelHandle, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::IsSetupProcessParameterNeeded(ZelHandle, uint32_t*) { return kZelError_NotSupported; }

// Retouching and cropping
ZelError CZelCore::StartCopyStampProcess(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::EndCopyStampProcess(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetCopyStampMask(ZelHandle, uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyCopyStamp(ZelHandle, ZelHandle, tagZelPoint, tagZelPoint) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyLineCopyStamp(ZelHandle, ZelHandle, tagZelPoint, tagZelPoint) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyDustReduction(ZelHandle, ZelHandle, uint32_t, tagZelPoint) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyDustDeleteData(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::GetCopyStampCapability(ZelHandle, uint32_t*, uint32_t*, uint32_t*, uint32_t*, uint32_t*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::RevertCopyStamp(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::UndoCopyStamp(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::RedoCopyStamp(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyAllCopyStamp(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CopyCopyStampHistoryData(ZelHandle, void*) { return kZelError_NotSupported; }
ZelError CZelCore::SetCopyStampHistoryData(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::CommitCopyStamp(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::IsCopyStampMode(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::ResetCopyStampProcess(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::StartCopyStampProcessEx(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetCopyStampMaskEx(ZelHandle, uint32_t, uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::ApplyPartStamp(ZelHandle, ZelHandle, ZelHandle*, tagZelRect, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ApplyLinePartStamp(ZelHandle, ZelHandle, ZelHandle*, tagZelRect, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ApplyCopyStampWith2Image(ZelHandle, ZelHandle, ZelHandle, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ApplyLineCopyStampWith2Image(ZelHandle, ZelHandle, ZelHandle, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError CZelCore::GetPartAdjustmentGroupCount(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::SelectPartAdjustmentGroup(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::CropRotateCheckPosition(ZelHandle, tagZelPoint, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::CropRotateAdjustPosition(ZelHandle, uint64_t, tagZelPoint*) { return kZelError_NotSupported; }
ZelError CZelCore::CropRotateAdjustXY(ZelHandle, tagZelRect, tagZelRect*) { return kZelError_NotSupported; }
ZelError CZelCore::CropRotateAdjustWH(ZelHandle, tagZelRect, tagZelRect*) { return kZelError_NotSupported; }
ZelError CZelCore::CropRotateAdjustCircularMask(ZelHandle, ZelCircularMask, void*) { return kZelError_NotSupported; }

// Colour profiles

// Writing picture files
ZelError CZelCore::EncodeImage(ZelHandle, ZelHandle, ZelEncodeFormat, uint32_t, const ZelWChar*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::EncodeImageEx(ZelHandle, ZelHandle, ZelHandle, ZelEncodeFormat, uint32_t, uint32_t, uint32_t,
                                 const void*, const ZelWChar*) {
  return kZelError_NotSupported;
}

// HDR, double exposures and merging
ZelError CZelCore::CanRAWExpComposite(ZelHandle, ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::ExpComposite(ZelHandle, ZelHandle, tagZelRect, tagZelPoint, uint32_t, uint32_t, double,
                                ZelProgressCallback, void*, ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::CreateHDRServer(ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::SetHDRImageServer(ZelHandle, ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelCore::CreateHDRImage(ZelHandle, uint32_t, ZelHDRProgressCallback, void*, uint32_t*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::HDRApplyToneMapping(ZelHandle, const ZelHDRToneParameter*, uint32_t, tagZelRect, tagZelSize,
                                       ZelHandle*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::HDRInitializePresetParameter(uint32_t, ZelHDRToneParameter*) { return kZelError_NotSupported; }

// Focus stacking
ZelError CZelCore::CanFocusStacking(ZelHandle, ZelHandle, ZelProgressCallback, void*) { return kZelError_NotSupported; }
ZelError CZelCore::FSImageRegistration(ZelHandle, ZelHandle, ZelFSHandler*, ZelHandle*, ZelHandle*, ZelProgressCallback,
                                       void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSCreateCompositMask(ZelFSHandler*, ZelHandle, ZelHandle*, ZelHandle, ZelHandle*,
                                        ZelProgressCallback, void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSImageCombine(ZelFSHandler*, ZelHandle, ZelHandle, ZelHandle, ZelHandle*, ZelProgressCallback,
                                  void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSinitHandler(ZelFSHandler*, ZelHandle, uint64_t, uint64_t) { return kZelError_NotSupported; }
ZelError CZelCore::FSterminateHandler(ZelFSHandler*) { return kZelError_NotSupported; }
ZelError CZelCore::FSSetCacheObjectParam(ZelHandle, const ZelFSHandler*) { return kZelError_NotSupported; }
ZelError CZelCore::FSSetHandlerParam(ZelFSHandler*, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::FSAllocCacheObject(ZelHandle*) { return kZelError_NotSupported; }
ZelError CZelCore::FSRetouchRegistration(ZelHandle, ZelHandle, ZelFSHandler*, ZelHandle*, ZelHandle*, uint32_t,
                                         ZelProgressCallback, void*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::FSAdjustRecipe(ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::FSCropActiveArea(const ZelFSHandler*, ZelHandle, ZelHandle*) { return kZelError_NotSupported; }

// RAW movies, lens data, package files, cloud mode
ZelError CZelCore::CreateRawMovieParam(ZelHandle, ZelRawMovieFrame, uint32_t, const uint32_t*, const uint32_t*,
                                       void* const*, void**, uint32_t*) {
  return kZelError_NotSupported;
}
ZelError CZelCore::ReleaseRawMovieParam(void*, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::OutputQIPFromCVXData(uint64_t, ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError CZelCore::SetupQIPFile(const ZelWChar*) { return kZelError_NotSupported; }
ZelError CZelCore::SetQMLensData(const void*, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetCVXLensData(const void*, uint32_t) { return kZelError_NotSupported; }
ZelError CZelCore::SetCloudImageMode(ZelHandle, uint32_t) { return kZelError_NotSupported; }
