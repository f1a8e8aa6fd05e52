// What an image server answers to operations that it does not offer.
#include "imageserver/image_server_interface.h"

// The parameters have no names because nothing is read from them or written to them. The recipe
// stays as the caller passed it, so the error has to be checked before the recipe is used.
ZelError ICZelImageServer::GetFullRecipe(CZelRecipe&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetFullRecipeWithoutMemoryRecipe(CZelRecipe&) { return kZelError_NotSupported; }
// CZelImageServer overrides this one, so for an opened photo the answer comes from
// zel::GetMemoryRecipe.
ZelError ICZelImageServer::GetMemoryRecipe(CZelRecipe&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetMemoryRecipeWithSetup(CZelRecipe&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetDefaultRecipe(CZelRecipe&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetFileRecipe(CZelRecipe&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetPartialRecipe(const CZelNumberArray&, CZelRecipe&) { return kZelError_NotSupported; }
// The refusal comes only as the error. The number behind the pointer is not set to 0, so a caller
// that did not initialize it must not read it as a "no".
ZelError ICZelImageServer::CanPasteRecipe(CZelRecipe&, uint32_t, uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::PasteRecipe(CZelRecipe&) { return kZelError_NotSupported; }
// The pointer is not looked at, so a null recipe gets the same answer as a real one.
ZelError ICZelImageServer::SetRecipe(CZelRecipe*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ReplaceRecipe(CZelRecipe*) { return kZelError_NotSupported; }
// Nothing is reverted, so a host that gets this error still has its edits in place.
ZelError ICZelImageServer::RevertRecipeToCaptured() { return kZelError_NotSupported; }
ZelError ICZelImageServer::RevertRecipeItemToCaptured(ZelPropertyID) { return kZelError_NotSupported; }
ZelError ICZelImageServer::RevertRecipeItemOfSizeToCaptured() { return kZelError_NotSupported; }
ZelError ICZelImageServer::RevertRecipeToLastSaved() { return kZelError_NotSupported; }
ZelError ICZelImageServer::IsRecipeModified(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::IsRecipeModifiedEx(uint32_t, uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CanUseEmbeddedJpegForPreview(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CommitRecipe() { return kZelError_NotSupported; }
// The stream is neither opened nor written, so its content and position stay as they were.
ZelError ICZelImageServer::CommitRecipeToStream(CZelStream&) { return kZelError_NotSupported; }
// A picture that the caller already holds in the last argument stays there. After an error it is
// the one from before, not a result of this call.
ZelError ICZelImageServer::ProcessImage(kZelImageSrc, kZelProcessLV, tagZelRect, tagZelSize, Image&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ProcessImageWithImage(CZelImage&, kZelProcessLV, tagZelRect, tagZelSize, Image&) {
  return kZelError_NotSupported;
}
// CZelImageServer overrides this one and develops the picture.
ZelError ICZelImageServer::ProcessImageEx(kZelImageSrc, kZelProcessSequenceType, kZelProcessLV, tagZelRect, tagZelSize,
                                          CZelProcessImageInfo*, Image&) {
  return kZelError_NotSupported;
}
// This form has nine parameters, with an object and an array of pictures at the end. The one that
// CZelImageServer overrides has seven, so the compiler treats them as different functions, and an
// override of this one has to repeat the whole list.
ZelError ICZelImageServer::ProcessImageWithImageEx(CZelImage&, kZelProcessSequenceType, kZelProcessLV, tagZelRect,
                                                   tagZelSize, CZelProcessImageInfo*, Image&, CZelObject*, Images*) {
  return kZelError_NotSupported;
}
// A null `info` is not told apart here: it gives kZelError_NotSupported, where CZelImageServer
// answers kZelError_NullPointer.
ZelError ICZelImageServer::ProcessImageArrayWithImageArrayEx(CZelImageArray&, kZelProcessSequenceType, kZelProcessLV,
                                                             tagZelRect, tagZelSize, CZelProcessImageInfo*, Images&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::GetEmbeddedImage(uint32_t, CZelStream&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CreateRawHistogramImage(CZelImage&, Image&) { return kZelError_NotSupported; }
// The array is not emptied, so rectangles from an earlier call remain in it.
ZelError ICZelImageServer::GetProcessRectArrayForDisplayRect(tagZelFRect, CZelFRectArray&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::SetMemoryCacheLevel(uint32_t) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ReleaseCache(uint32_t) { return kZelError_NotSupported; }
// The other server is not touched and keeps the cache that it has.
ZelError ICZelImageServer::CopyCacheDataTo(ICZelImageServer&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::RefreshEachResourceData() { return kZelError_NotSupported; }
ZelError ICZelImageServer::SetLooksetFile(const CZelPath&) { return kZelError_NotSupported; }
ZelError ICZelImageServer::SetLooksetUserProfile(CZelProfile*) { return kZelError_NotSupported; }
// Neither array is cleared or filled, so their lengths tell nothing after this error.
ZelError ICZelImageServer::GetAdditionalLooksetArray(CZelWCHARArray&, CZelNumberArray&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::GetAdditionalWhiteBalanceArray(CZelWCHARArray&, CZelNumberArray&) {
  return kZelError_NotSupported;
}
// This is an error and not a "no" in the number, so callers have to handle both ways of being
// refused.
ZelError ICZelImageServer::CanClickWhiteBalance(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetClickWhiteBalanceRecipe(tagZelPoint, uint32_t, CZelImage*, CZelRecipe&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::CanClickRGBGamma(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetClickRGBGammaRecipe(const ZelClickedColor&, CZelRecipe&) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::CalculateClickWhiteBalance() { return kZelError_NotSupported; }
// The numbers in the span are not set to zero; the caller's buffer still holds what it held
// before.
ZelError ICZelImageServer::CalculateRawHistogram(CZelImage&, std::span<double>) { return kZelError_NotSupported; }
ZelError ICZelImageServer::SetupProcessParameter(ZelPropertyID, CZelImage*, CZelObject*, CZelProcessImageInfo*,
                                                 CZelImageArray*, Images*) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::IsSetupProcessParameterNeeded(uint32_t*) { return kZelError_NotSupported; }
// No mode is entered and no state is kept, so the order of the calls from here to
// EndCopyStampProcess makes no difference: ending without a start gives this same error, not one
// about the order.
ZelError ICZelImageServer::StartCopyStampProcess(uint32_t) { return kZelError_NotSupported; }
ZelError ICZelImageServer::StartCopyStampProcessEx(uint32_t) { return kZelError_NotSupported; }
ZelError ICZelImageServer::EndCopyStampProcess() { return kZelError_NotSupported; }
ZelError ICZelImageServer::ResetCopyStampProcessStep1() { return kZelError_NotSupported; }
ZelError ICZelImageServer::ResetCopyStampProcessStep2() { return kZelError_NotSupported; }
ZelError ICZelImageServer::IsCopyStampMode(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::SetCopyStampMask(uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError ICZelImageServer::SetCopyStampMaskEx(uint32_t, uint32_t, uint32_t) { return kZelError_NotSupported; }
// The points are not checked, so a position outside the picture is answered like one inside it.
ZelError ICZelImageServer::ApplyCopyStamp(CZelImage*, tagZelPoint, tagZelPoint) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ApplyLineCopyStamp(CZelImage*, tagZelPoint, tagZelPoint) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ApplyCopyStampWith2Image(CZelImage*, CZelImage&, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ApplyLineCopyStampWith2Image(CZelImage*, CZelImage&, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ApplyPartStamp(CZelImageArray&, Image&, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ApplyLinePartStamp(CZelImageArray&, Image&, tagZelPoint, tagZelPoint) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ApplyDustReduction(CZelImage&, uint32_t, tagZelPoint) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ApplyDustDeleteData(CZelImage&) { return kZelError_NotSupported; }
// None of the five numbers is written, so a caller has to look at the error before it takes any of
// them for a limit.
ZelError ICZelImageServer::GetCopyStampCapability(uint32_t*, uint32_t*, uint32_t*, uint32_t*, uint32_t*) {
  return kZelError_NotSupported;
}
// The picture may be null here and in the three functions that follow, as the pointer is not
// followed.
ZelError ICZelImageServer::RevertCopyStamp(CZelImage*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::UndoCopyStamp(CZelImage*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::RedoCopyStamp(CZelImage*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::ApplyAllCopyStamp(CZelImage*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CommitCopyStamp() { return kZelError_NotSupported; }
// The count stays unset, so a loop over the groups must not start before the error is checked.
ZelError ICZelImageServer::GetPartAdjustmentGroupCount(uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::SelectPartAdjustmentGroup(uint32_t) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CropRotateCheckPosition(tagZelPoint, uint32_t*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CropRotateAdjustPosition(tagZelPoint*) { return kZelError_NotSupported; }
// The rectangle is left as it came in, which must not be taken for one that was checked and found
// to fit.
ZelError ICZelImageServer::CropRotateAdjustXY(tagZelRect*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CropRotateAdjustWH(tagZelRect*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::CropRotateAdjustCircularMask() { return kZelError_NotSupported; }
// The target is not filled with the source point, so this does not act as a conversion that
// changes nothing. A caller that goes on after the error would use whatever its target held
// before.
ZelError ICZelImageServer::ConvertAtCapturePointToRecipePoint(tagZelFPoint, tagZelFPoint*) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ConvertRecipePointToAtCapturePoint(tagZelFPoint, tagZelFPoint*) {
  return kZelError_NotSupported;
}
ZelError ICZelImageServer::ConvertRecipeRectToAtCaptureRect(tagZelFRect, tagZelFRect*) {
  return kZelError_NotSupported;
}
// The arrays are not read, whatever the count says.
ZelError ICZelImageServer::PrepareRawMovieFrame(uint32_t, const uint32_t*, const uint32_t*, void* const*) {
  return kZelError_NotSupported;
}
// No memory is allocated and the pointer is not set, so after this error the caller has nothing to
// free.
ZelError ICZelImageServer::CreateRawMovieParam(const ZelRawMovieFrame&, void**, uint32_t*) {
  return kZelError_NotSupported;
}
// The function and its context are not stored here, so the caller keeps sole charge of the
// context.
ZelError ICZelImageServer::SetObjectEventHandler(ZelFunction, void*) { return kZelError_NotSupported; }
ZelError ICZelImageServer::GetObjectEventHandler(ZelFunction*, void**) { return kZelError_NotSupported; }
