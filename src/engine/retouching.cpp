// Copy stamp, dust, local adjustments and the geometry of cropping: all of it is the photo's own work.
#include "engine/core.h"
#include "engine/handles.h"

using namespace zel;

namespace {

// The same with a picture, which may be null.
template <class... Args, class... Rest>
ZelError TellWithImage(ZelHandle imageServer, ZelHandle handle,
                       ZelError (ICZelImageServer::*operation)(CZelImage*, Args...), Rest... args) {
  const Given<CZelImage> image(handle);
  if (image.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](ICZelImageServer& server) { return (server.*operation)(image.object, args...); });
}

template <class Operation>
ZelError ApplyPart(ZelHandle imageServer, ZelHandle imagesHandle, ZelHandle* image, Operation operation,
                   tagZelRect offset, tagZelPoint point) {
  if (!image) return kZelError_NullPointer;
  const Given<CZelImage> before(*image);
  if (before.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelImageArray>(imagesHandle, [&](CZelImageArray& images) {
      auto adjusted = ICZelImageServer::Image::Retain(before.object);
      const ZelError error = (server.*operation)(images, adjusted, {offset.x, offset.y}, point);
      if (adjusted.get() != before.object) {
        // The host's reference goes with its old picture.
        if (before.object) before.object->Release();
        HandOut(std::move(adjusted), image);
      }
      return error;
    });
  });
}

}  // namespace

ZelError CZelCore::StartCopyStampProcess(ZelHandle imageServer) {
  return Tell(imageServer, &ICZelImageServer::StartCopyStampProcess, 0);
}
ZelError CZelCore::StartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode) {
  return Tell(imageServer, &ICZelImageServer::StartCopyStampProcessEx, mode);
}
ZelError CZelCore::EndCopyStampProcess(ZelHandle imageServer) {
  return Tell(imageServer, &ICZelImageServer::EndCopyStampProcess);
}

ZelError CZelCore::ResetCopyStampProcess(ZelHandle imageServer) {
  return OnServer(imageServer, [](ICZelImageServer& server) {
    switch (server.editMode()) {
      case 0:
        return server.ResetCopyStampProcessStep1();
      case 1:
        return server.ResetCopyStampProcessStep2();
      default:
        return kZelError_NullPointer;
    }
  });
}

ZelError CZelCore::IsCopyStampMode(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, &ICZelImageServer::IsCopyStampMode, flag);
}
ZelError CZelCore::SetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size) {
  return Tell(imageServer, &ICZelImageServer::SetCopyStampMask, shape, size);
}
ZelError CZelCore::SetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength) {
  return Tell(imageServer, &ICZelImageServer::SetCopyStampMaskEx, shape, size, strength);
}

ZelError CZelCore::ApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination) {
  return TellWithImage(imageServer, image, &ICZelImageServer::ApplyCopyStamp, source, destination);
}
ZelError CZelCore::ApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source,
                                      tagZelPoint destination) {
  return TellWithImage(imageServer, image, &ICZelImageServer::ApplyLineCopyStamp, source, destination);
}
ZelError CZelCore::ApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                            tagZelPoint source, tagZelPoint destination) {
  return On<CZelImage>(secondImage, [&](CZelImage& second) {
    return TellWithImage(imageServer, image, &ICZelImageServer::ApplyCopyStampWith2Image, std::ref(second), source,
                         destination);
  });
}
ZelError CZelCore::ApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                                tagZelPoint source, tagZelPoint destination) {
  return On<CZelImage>(secondImage, [&](CZelImage& second) {
    return TellWithImage(imageServer, image, &ICZelImageServer::ApplyLineCopyStampWith2Image, std::ref(second), source,
                         destination);
  });
}

ZelError CZelCore::ApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                  tagZelPoint point) {
  return ApplyPart(imageServer, images, image, &ICZelImageServer::ApplyPartStamp, offset, point);
}
ZelError CZelCore::ApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                      tagZelPoint point) {
  return ApplyPart(imageServer, images, image, &ICZelImageServer::ApplyLinePartStamp, offset, point);
}

ZelError CZelCore::ApplyDustReduction(ZelHandle imageServer, ZelHandle handle, uint32_t mode, tagZelPoint point) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    return Tell(imageServer, &ICZelImageServer::ApplyDustReduction, std::ref(image), mode, point);
  });
}
ZelError CZelCore::ApplyDustDeleteData(ZelHandle imageServer, ZelHandle handle) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    return Tell(imageServer, &ICZelImageServer::ApplyDustDeleteData, std::ref(image));
  });
}

ZelError CZelCore::GetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                          uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll) {
  return Tell(imageServer, &ICZelImageServer::GetCopyStampCapability, canDeleteDust, canUndo, canRevert, canRedo,
              canApplyAll);
}
ZelError CZelCore::RevertCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &ICZelImageServer::RevertCopyStamp);
}
ZelError CZelCore::UndoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &ICZelImageServer::UndoCopyStamp);
}
ZelError CZelCore::RedoCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &ICZelImageServer::RedoCopyStamp);
}
ZelError CZelCore::ApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image) {
  return TellWithImage(imageServer, image, &ICZelImageServer::ApplyAllCopyStamp);
}

// Histories travel with recipes, not on their own.
ZelError CZelCore::CopyCopyStampHistoryData(ZelHandle imageServer, void*) {
  return OnServer(imageServer, [](ICZelImageServer&) { return kZelError_NotProvided; });
}
ZelError CZelCore::SetCopyStampHistoryData(ZelHandle imageServer, ZelHandle) {
  return OnServer(imageServer, [](ICZelImageServer&) { return kZelError_NotProvided; });
}

ZelError CZelCore::CommitCopyStamp(ZelHandle imageServer) {
  return Tell(imageServer, &ICZelImageServer::CommitCopyStamp);
}
ZelError CZelCore::GetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count) {
  return Tell(imageServer, &ICZelImageServer::GetPartAdjustmentGroupCount, count);
}
ZelError CZelCore::SelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group) {
  return Tell(imageServer, &ICZelImageServer::SelectPartAdjustmentGroup, group);
}

ZelError CZelCore::CropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside) {
  if (!inside) return kZelError_NullPointer;
  return Tell(imageServer, &ICZelImageServer::CropRotateCheckPosition, point, inside);
}
ZelError CZelCore::CropRotateAdjustPosition(ZelHandle imageServer, uint64_t, tagZelPoint* point) {
  return Tell(imageServer, &ICZelImageServer::CropRotateAdjustPosition, point);
}
ZelError CZelCore::CropRotateAdjustXY(ZelHandle imageServer, tagZelRect, tagZelRect* rect) {
  return Tell(imageServer, &ICZelImageServer::CropRotateAdjustXY, rect);
}
ZelError CZelCore::CropRotateAdjustWH(ZelHandle imageServer, tagZelRect, tagZelRect* rect) {
  return Tell(imageServer, &ICZelImageServer::CropRotateAdjustWH, rect);
}
ZelError CZelCore::CropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask, void*) {
  return Tell(imageServer, &ICZelImageServer::CropRotateAdjustCircularMask);
}
