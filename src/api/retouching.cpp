// Copy stamp, dust, local adjustments and the geometry of cropping.
#include "api/guard.h"

using namespace zel;

// Passes the calls for copy stamp, dust, part adjustments and crop geometry on to CZelCore, with
// an image server as the first argument throughout. Whatever progress a stamp process makes is not
// recorded here, so this layer does not enforce any order between starting, applying, undoing and
// ending. Two functions do more than forward: those for two images turn to their counterparts for
// one image when the second handle is null.
ZelError ZelStartCopyStampProcess(ZelHandle imageServer) {
  return Forward(Row("ZelStartCopyStampProcess"), &CZelCore::StartCopyStampProcess, imageServer);
}

ZelError ZelEndCopyStampProcess(ZelHandle imageServer) {
  return Forward(Row("ZelEndCopyStampProcess"), &CZelCore::EndCopyStampProcess, imageServer);
}

// Reaches a core method of its own and does not call ZelSetCopyStampMaskEx with a default
// strength. A rule added to one of the two has to be added to the other as well.
ZelError ZelSetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size) {
  return Forward(Row("ZelSetCopyStampMask"), &CZelCore::SetCopyStampMask, imageServer, shape, size);
}

// Both points are passed by value and have the same type, so swapping source and destination
// compiles without a warning. ZelApplyCopyStampWith2Image also relies on this order when it calls
// this function.
ZelError ZelApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination) {
  return Forward(Row("ZelApplyCopyStamp"), &CZelCore::ApplyCopyStamp, imageServer, image, source, destination);
}

ZelError ZelApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination) {
  return Forward(Row("ZelApplyLineCopyStamp"), &CZelCore::ApplyLineCopyStamp, imageServer, image, source, destination);
}

ZelError ZelApplyDustReduction(ZelHandle imageServer, ZelHandle image, uint32_t mode, tagZelPoint point) {
  return Forward(Row("ZelApplyDustReduction"), &CZelCore::ApplyDustReduction, imageServer, image, mode, point);
}

ZelError ZelApplyDustDeleteData(ZelHandle imageServer, ZelHandle image) {
  return Forward(Row("ZelApplyDustDeleteData"), &CZelCore::ApplyDustDeleteData, imageServer, image);
}

// Five answers go out through five pointers of one type, and only their position tells them apart.
// The order is delete dust, undo, revert, redo, apply all, with revert standing between undo and
// redo; it must stay the same in the declaration and in the Forward call.
ZelError ZelGetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                   uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll) {
  return Forward(Row("ZelGetCopyStampCapability"), &CZelCore::GetCopyStampCapability, imageServer, canDeleteDust,
                 canUndo, canRevert, canRedo, canApplyAll);
}

ZelError ZelRevertCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return Forward(Row("ZelRevertCopyStamp"), &CZelCore::RevertCopyStamp, imageServer, image);
}

ZelError ZelUndoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return Forward(Row("ZelUndoCopyStamp"), &CZelCore::UndoCopyStamp, imageServer, image);
}

ZelError ZelRedoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return Forward(Row("ZelRedoCopyStamp"), &CZelCore::RedoCopyStamp, imageServer, image);
}

ZelError ZelApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return Forward(Row("ZelApplyAllCopyStamp"), &CZelCore::ApplyAllCopyStamp, imageServer, image);
}

// Here the history is an untyped pointer, while ZelSetCopyStampHistoryData takes a ZelHandle. The
// two signatures are therefore not mirror images, and neither body converts one form into the
// other.
ZelError ZelCopyCopyStampHistoryData(ZelHandle imageServer, void* history) {
  return Forward(Row("ZelCopyCopyStampHistoryData"), &CZelCore::CopyCopyStampHistoryData, imageServer, history);
}

ZelError ZelSetCopyStampHistoryData(ZelHandle imageServer, ZelHandle history) {
  return Forward(Row("ZelSetCopyStampHistoryData"), &CZelCore::SetCopyStampHistoryData, imageServer, history);
}

ZelError ZelCommitCopyStamp(ZelHandle imageServer) {
  return Forward(Row("ZelCommitCopyStamp"), &CZelCore::CommitCopyStamp, imageServer);
}

ZelError ZelIsCopyStampMode(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelIsCopyStampMode"), &CZelCore::IsCopyStampMode, imageServer, flag);
}

ZelError ZelResetCopyStampProcess(ZelHandle imageServer) {
  return Forward(Row("ZelResetCopyStampProcess"), &CZelCore::ResetCopyStampProcess, imageServer);
}

ZelError ZelStartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode) {
  return Forward(Row("ZelStartCopyStampProcessEx"), &CZelCore::StartCopyStampProcessEx, imageServer, mode);
}

ZelError ZelSetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength) {
  return Forward(Row("ZelSetCopyStampMaskEx"), &CZelCore::SetCopyStampMaskEx, imageServer, shape, size, strength);
}

// The images come in as a handle by value, but the single image is a pointer to a handle, so the
// core can write a handle back to the caller. The other stamp functions take their image by value.
ZelError ZelApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                           tagZelPoint point) {
  return Forward(Row("ZelApplyPartStamp"), &CZelCore::ApplyPartStamp, imageServer, images, image, offset, point);
}

// Has the same parameter list as ZelApplyPartStamp; the member pointer and the text for Row are
// what make it the line variant.
ZelError ZelApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                               tagZelPoint point) {
  return Forward(Row("ZelApplyLinePartStamp"), &CZelCore::ApplyLinePartStamp, imageServer, images, image, offset,
                 point);
}

// Accepts calls without a second image too, so a caller need not choose between the two functions
// itself.
ZelError ZelApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage, tagZelPoint source,
                                     tagZelPoint destination) {
  // Must come before the Forward call, so that the core method for two images is not given a null
  // second handle from here. For example, with image A, a null second image and the points P and
  // Q, the call becomes ZelApplyCopyStamp(imageServer, A, P, Q), and Row is then asked for
  // "ZelApplyCopyStamp" instead of this function's name.
  if (!secondImage) return ZelApplyCopyStamp(imageServer, image, source, destination);
  return Forward(Row("ZelApplyCopyStampWith2Image"), &CZelCore::ApplyCopyStampWith2Image, imageServer, image,
                 secondImage, source, destination);
}

ZelError ZelApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                         tagZelPoint source, tagZelPoint destination) {
  // The same rule for lines: a null second image leads to ZelApplyLineCopyStamp, not to
  // ZelApplyCopyStamp, so the stroke stays a line. The error of that call is returned as it is.
  if (!secondImage) return ZelApplyLineCopyStamp(imageServer, image, source, destination);
  return Forward(Row("ZelApplyLineCopyStampWith2Image"), &CZelCore::ApplyLineCopyStampWith2Image, imageServer, image,
                 secondImage, source, destination);
}

ZelError ZelGetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count) {
  return Forward(Row("ZelGetPartAdjustmentGroupCount"), &CZelCore::GetPartAdjustmentGroupCount, imageServer, count);
}

// The group number is passed on without being compared with the answer of
// ZelGetPartAdjustmentGroupCount.
ZelError ZelSelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group) {
  return Forward(Row("ZelSelectPartAdjustmentGroup"), &CZelCore::SelectPartAdjustmentGroup, imageServer, group);
}

// The point is passed by value, so the caller's copy stays as it was; the answer has its own
// pointer.
ZelError ZelCropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside) {
  return Forward(Row("ZelCropRotateCheckPosition"), &CZelCore::CropRotateCheckPosition, imageServer, point, inside);
}

// Unlike the check above, this hands over a pointer to the point, so the core can change the
// caller's value in place. The reserved number stands between server and point and must keep its
// place.
ZelError ZelCropRotateAdjustPosition(ZelHandle imageServer, uint64_t reserved, tagZelPoint* point) {
  return Forward(Row("ZelCropRotateAdjustPosition"), &CZelCore::CropRotateAdjustPosition, imageServer, reserved, point);
}

// The first rectangle is reserved and passed by value; the second is the one that the core can
// write to. ZelCropRotateAdjustWH has the same parameters, so here too a wrong member pointer
// would compile.
ZelError ZelCropRotateAdjustXY(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect) {
  return Forward(Row("ZelCropRotateAdjustXY"), &CZelCore::CropRotateAdjustXY, imageServer, reserved, rect);
}

ZelError ZelCropRotateAdjustWH(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect) {
  return Forward(Row("ZelCropRotateAdjustWH"), &CZelCore::CropRotateAdjustWH, imageServer, reserved, rect);
}

// The reserved mask is a typed value, but the mask to be adjusted is an untyped pointer, so the
// compiler does not check what the caller points to.
ZelError ZelCropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask reserved, void* mask) {
  return Forward(Row("ZelCropRotateAdjustCircularMask"), &CZelCore::CropRotateAdjustCircularMask, imageServer, reserved,
                 mask);
}
