// Opening photos and asking them for pictures.
#include "api/guard.h"

using namespace zel;

ZelError ZelCreateImageServer(ZelHandle stream, ZelHandle* imageServer) {
  return Forward(Row("ZelCreateImageServer"), &CZelCore::CreateImageServer, stream, imageServer);
}

ZelError ZelGetImageSourceList(ZelHandle imageServer, ZelHandle* list) {
  return Forward(Row("ZelGetImageSourceList"), &CZelCore::GetImageSourceList, imageServer, list);
}

ZelError ZelProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                         tagZelSize size, ZelHandle* image) {
  return ForwardIf(rect.width != 0 && rect.height != 0 && size.width != 0 && size.height != 0, Row("ZelProcessImage"),
                   &CZelCore::ProcessImage, imageServer, source, level, rect, size, image);
}

ZelError ZelProcessImageWithImage(ZelHandle imageServer, ZelHandle input, kZelProcessLV level, tagZelRect rect,
                                  tagZelSize size, ZelHandle* image) {
  return Forward(Row("ZelProcessImageWithImage"), &CZelCore::ProcessImageWithImage, imageServer, input, level, rect,
                 size, image);
}

ZelError ZelGetImageInfo(ZelHandle image, ZelImageInfo* info) {
  return Forward(Row("ZelGetImageInfo"), &CZelCore::GetImageInfo, image, info);
}

ZelError ZelOutputImageToStream(ZelHandle image, ZelImageType type, uint32_t rowBytes, ZelHandle stream) {
  return Forward(Row("ZelOutputImageToStream"), &CZelCore::OutputImageToStream, image, type, rowBytes, stream);
}

ZelError ZelCreateImageServerEx(ZelHandle stream, uint32_t, ZelHandle* imageServer) {
  return ZelCreateImageServer(stream, imageServer);
}

ZelError ZelSetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context) {
  return Forward(Row("ZelSetObjectEventHandler"), &CZelCore::SetObjectEventHandler, imageServer, callback, context);
}

ZelError ZelGetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context) {
  return Forward(Row("ZelGetObjectEventHandler"), &CZelCore::GetObjectEventHandler, imageServer, callback, context);
}

ZelError ZelProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                           kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info, ZelHandle* image) {
  return Forward(Row("ZelProcessImageEx"), &CZelCore::ProcessImageEx, imageServer, source, sequence, level, rect, size,
                 info, image);
}

ZelError ZelProcessImageWithImageEx(ZelHandle imageServer, ZelHandle input, kZelProcessSequenceType sequence,
                                    kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                    ZelHandle* image) {
  return Forward(Row("ZelProcessImageWithImageEx"), &CZelCore::ProcessImageWithImageEx, imageServer, input, sequence,
                 level, rect, size, info, image);
}

ZelError ZelRegisterUserProc(ZelHandle imageServer, uint32_t id, ZelFunction callback, void* context) {
  return Forward(Row("ZelRegisterUserProc"), &CZelCore::RegisterUserProc, imageServer, id, callback, context);
}

ZelError ZelUnRegisterUserProc(ZelHandle imageServer, uint32_t id) {
  return Forward(Row("ZelUnRegisterUserProc"), &CZelCore::UnRegisterUserProc, imageServer, id);
}

ZelError ZelSetFirstProc(ZelHandle imageServer, uint32_t id) {
  return Forward(Row("ZelSetFirstProc"), &CZelCore::SetFirstProc, imageServer, id);
}

ZelError ZelSetNextProc(ZelHandle imageServer, uint32_t id, uint32_t next) {
  return Forward(Row("ZelSetNextProc"), &CZelCore::SetNextProc, imageServer, id, next);
}

ZelError ZelGetImageFromProc(ZelHandle imageServer, ZelHandle* image) {
  return Forward(Row("ZelGetImageFromProc"), &CZelCore::GetImageFromProc, imageServer, image);
}

ZelError ZelLock(ZelHandle lock) { return Forward(Row("ZelLock"), &CZelCore::Lock, lock); }

ZelError ZelUnlock(ZelHandle lock) { return Forward(Row("ZelUnlock"), &CZelCore::Unlock, lock); }

ZelError ZelGetLockObjectFromImageServer(ZelHandle imageServer, ZelHandle* lock) {
  return Forward(Row("ZelGetLockObjectFromImageServer"), &CZelCore::GetLockObjectFromImageServer, imageServer, lock);
}

ZelError ZelSetProcessedProcType(ZelHandle image, uint32_t type) {
  return Forward(Row("ZelSetProcessedProcType"), &CZelCore::SetProcessedProcType, image, type);
}

ZelError ZelProcessImageArrayWithImageArrayEx(ZelHandle imageServer, ZelHandle inputs, kZelProcessSequenceType sequence,
                                              kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                              ZelHandle* images) {
  return Forward(Row("ZelProcessImageArrayWithImageArrayEx"), &CZelCore::ProcessImageArrayWithImageArrayEx, imageServer,
                 inputs, sequence, level, rect, size, info, images);
}

ZelError ZelGetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle stream) {
  return Forward(Row("ZelGetEmbeddedImage"), &CZelCore::GetEmbeddedImage, imageServer, index, stream);
}
