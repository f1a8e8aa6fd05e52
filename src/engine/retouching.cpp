// Copy stamp, dust, local adjustments and the geometry of cropping: all of it is the photo's own work.
#include "engine/core.h"
#include "engine/handles.h"
#include "imageserver/services/services.h"

using namespace zel;

namespace {

// As Tell, with a picture that may be null.
template <class... Args, class... Rest>
ZelError TellWithImage(ZelHandle imageServer, ZelHandle handle, ZelError (Retouching::*operation)(CZelImage*, Args...),
                       Rest... args) {
  // Given tells a null handle, which passes as a null picture, from a handle to some other object,
  // which is refused before the photo is looked up.
  const Given<CZelImage> image(handle);
  if (image.wrong) return kZelError_NotSupported;
  // The arguments have a pack of their own, apart from the parameter types of the operation, so
  // that a std::ref can stand where the operation wants a reference. One shared pack would be
  // deduced in two ways and not compile.
  return Tell(imageServer, operation, image.object, args...);
}

// Shared by the two part stamps. The handle behind image goes in and comes out: the operation may
// work on the picture of the host or put another in its place, and the host then finds the new one
// there.
template <class Operation>
ZelError ApplyPart(ZelHandle imageServer, ZelHandle imagesHandle, ZelHandle* image, Operation operation,
                   tagZelRect offset, tagZelPoint point) {
  // The place for the handle must exist, but the handle in it may be null, which means that there
  // is no picture yet.
  if (!image) return kZelError_NullPointer;
  const Given<CZelImage> before(*image);
  if (before.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelImageArray>(imagesHandle, [&](CZelImageArray& images) {
      // This second reference keeps the books apart: the operation may let go of adjusted and set
      // another picture without using up the reference of the host.
      auto adjusted = CZelImageServer::Image::Retain(before.object);
      // Only the corner of the offset is passed on; its width and height play no part. A failure
      // leaves here, before the handle of the host is touched.
      Check((server.retouching.*operation)(images, adjusted, {offset.x, offset.y}, point));
      // If the picture is the same, it was changed in place and the handle stays as it is.
      // Otherwise, take an old picture with one reference: Retain made it two, the exchange inside
      // the operation took it back to one, and the Release below ends it. The reference to the new
      // picture is moved to the host.
      if (adjusted.get() != before.object) {
        // The host's reference goes with its old picture.
        if (before.object) before.object->Release();
        HandOut(std::move(adjusted), image);
      }
      return kZelError_None;
    });
  });
}

}  // namespace

ZelError CZelCore::StartCopyStampProcess(ZelHandle imageServer) {
  // Hosts that call this form have no say in the mode, so 0 is passed; StartCopyStampProcessEx
  // passes on the mode of the host.
  return Tell(imageServer, &Retouching::StartCopyStampProcess, 0);
}
ZelError CZelCore::StartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode) {
  return Tell(imageServer, &Retouching::StartCopyStampProcessEx, mode);
}
ZelError CZelCore::EndCopyStampProcess(ZelHandle imageServer) {
  return Tell(imageServer, &Retouching::EndCopyStampProcess);
}

ZelError CZelCore::ResetCopyStampProcess(ZelHandle imageServer) {
  return Tell(imageServer, &Retouching::ResetCopyStampProcess);
}

ZelError CZelCore::IsCopyStampMode(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, &Retouching::IsCopyStampMode, flag);
}
ZelError CZelCore::SetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size) {
  return Tell(imageServer, &Retouching::SetCopyStampMask, shape, size);
}
ZelError CZelCore::SetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength) {
  return Tell(imageServer, &Retouching::SetCopyStampMaskEx, shape, size, strength);
}

// The picture may be null, as in all calls that go through TellWithImage; what happens then is up
// to the operation.
ZelError CZelCore::ApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination) {
  return TellWithImage(imageServer, image, &Retouching::ApplyCopyStamp, source, destination);
}
ZelError CZelCore::ApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source,
                                      tagZelPoint destination) {
  return TellWithImage(imageServer, image, &Retouching::ApplyLineCopyStamp, source, destination);
}
ZelError CZelCore::ApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                            tagZelPoint source, tagZelPoint destination) {
  // The second picture must be there, while the first may be null. The second is therefore looked
  // up with On, and its error comes before any about the first picture or the photo.
  return On<CZelImage>(secondImage, [&](CZelImage& second) {
    // TellWithImage takes its further arguments by value, so std::ref is needed for the operation
    // to get the picture itself and not a copy.
    return TellWithImage(imageServer, image, &Retouching::ApplyCopyStampWith2Image, std::ref(second), source,
                         destination);
  });
}
ZelError CZelCore::ApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                                tagZelPoint source, tagZelPoint destination) {
  return On<CZelImage>(secondImage, [&](CZelImage& second) {
    return TellWithImage(imageServer, image, &Retouching::ApplyLineCopyStampWith2Image, std::ref(second), source,
                         destination);
  });
}

ZelError CZelCore::ApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                  tagZelPoint point) {
  return ApplyPart(imageServer, images, image, &Retouching::ApplyPartStamp, offset, point);
}
ZelError CZelCore::ApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                      tagZelPoint point) {
  return ApplyPart(imageServer, images, image, &Retouching::ApplyLinePartStamp, offset, point);
}

ZelError CZelCore::ApplyDustReduction(ZelHandle imageServer, ZelHandle handle, uint32_t mode, tagZelPoint point) {
  // Dust is removed from an existing picture, so here, unlike with the stamps, a null handle does
  // not reach the operation.
  return On<CZelImage>(handle, [&](CZelImage& image) {
    return Tell(imageServer, &Retouching::ApplyDustReduction, std::ref(image), mode, point);
  });
}
ZelError CZelCore::ApplyDustDeleteData(ZelHandle imageServer, ZelHandle handle) {
  return On<CZelImage>(
      handle, [&](CZelImage& image) { return Tell(imageServer, &Retouching::ApplyDustDeleteData, std::ref(image)); });
}

ZelError CZelCore::GetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                          uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll) {
  // All five pointers have the same type, so the compiler would not notice two that changed
  // places. Their order must stay that of the operation, with revert between undo and redo.
  return Tell(imageServer, &Retouching::GetCopyStampCapability, canDeleteDust, canUndo, canRevert, canRedo,
              canApplyAll);
}
ZelError CZelCore::RevertCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &Retouching::RevertCopyStamp);
}
ZelError CZelCore::UndoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &Retouching::UndoCopyStamp);
}
ZelError CZelCore::RedoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &Retouching::RedoCopyStamp);
}
ZelError CZelCore::ApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &Retouching::ApplyAllCopyStamp);
}

// Histories travel with recipes, not on their own.
ZelError CZelCore::CopyCopyStampHistoryData(ZelHandle imageServer, void*) {
  // The photo is looked up although nothing is done with it, so that a wrong handle is reported as
  // such and only a valid one gets kZelError_NotProvided.
  return OnServer(imageServer, [](CZelImageServer&) { return kZelError_NotProvided; });
}
ZelError CZelCore::SetCopyStampHistoryData(ZelHandle imageServer, ZelHandle) {
  return OnServer(imageServer, [](CZelImageServer&) { return kZelError_NotProvided; });
}

ZelError CZelCore::CommitCopyStamp(ZelHandle imageServer) { return Tell(imageServer, &Retouching::CommitEdits); }
ZelError CZelCore::GetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count) {
  return Tell(imageServer, &Retouching::GetPartAdjustmentGroupCount, count);
}
// The group goes on unchecked; GetPartAdjustmentGroupCount tells a host how many there are.
ZelError CZelCore::SelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group) {
  return Tell(imageServer, &Retouching::SelectPartAdjustmentGroup, group);
}

ZelError CZelCore::CropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside) {
  if (!inside) return kZelError_NullPointer;
  // The geometry of cropping consists of free functions that take the photo, not of members of
  // Retouching. Tell accepts both kinds.
  return Tell(imageServer, zel::CropRotateCheckPosition, point, inside);
}
ZelError CZelCore::CropRotateAdjustPosition(ZelHandle imageServer, uint64_t, tagZelPoint* point) {
  // The unnamed number is not used. The point is passed as a pointer, so the result comes back in
  // the variable of the host.
  return Tell(imageServer, zel::CropRotateAdjustPosition, point);
}
// Of the two rectangles only the one behind the pointer is passed on, here and in
// CropRotateAdjustWH. The one given by value has no influence on the result.
ZelError CZelCore::CropRotateAdjustXY(ZelHandle imageServer, tagZelRect, tagZelRect* rect) {
  return Tell(imageServer, zel::CropRotateAdjustXY, rect);
}
ZelError CZelCore::CropRotateAdjustWH(ZelHandle imageServer, tagZelRect, tagZelRect* rect) {
  return Tell(imageServer, zel::CropRotateAdjustWH, rect);
}
ZelError CZelCore::CropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask, void*) {
  // Neither the mask nor the pointer goes along, so the outcome depends on the photo alone.
  return Tell(imageServer, zel::CropRotateAdjustCircularMask);
}
