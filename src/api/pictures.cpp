// Making, copying, cutting, resizing and describing pictures.
#include "api/guard.h"

using namespace zel;

ZelError ZelSetImageType(ZelHandle object, uint32_t kind) {
  return Forward(Row("ZelSetImageType"), &CZelCore::SetImageType, object, kind);
}

ZelError ZelCreateImage(ZelImageType type, ZelHandle stream, tagZelSize size, uint32_t rowBytes, ZelHandle* image) {
  return Forward(Row("ZelCreateImage"), &CZelCore::CreateImage, type, stream, size, rowBytes, image);
}

ZelError ZelCreateNullImage(ZelHandle* image) {
  return Forward(Row("ZelCreateNullImage"), &CZelCore::CreateNullImage, image);
}

ZelError ZelPartialImage(ZelHandle image, tagZelRect rect, ZelHandle* partial) {
  return Forward(Row("ZelPartialImage"), &CZelCore::PartialImage, image, rect, partial);
}

ZelError ZelResizeImage(ZelHandle image, tagZelSize size, uint32_t method, ZelHandle* resized) {
  return Forward(Row("ZelResizeImage"), &CZelCore::ResizeImage, image, size, method, resized);
}

ZelError ZelPartialImageWithResize(ZelHandle image, tagZelRect rect, tagZelSize size, ZelHandle* resized) {
  return Forward(Row("ZelPartialImageWithResize"), &CZelCore::PartialImageWithResize, image, rect, size, resized);
}

ZelError ZelRotateImage(ZelHandle image, uint32_t quarterTurn, double angle, uint64_t reserved, tagZelSize* fullSize,
                        ZelHandle* rotated) {
  return Forward(Row("ZelRotateImage"), &CZelCore::RotateImage, image, quarterTurn, angle, reserved, fullSize, rotated);
}

ZelError ZelCreateDummyImage(tagZelSize size, ZelHandle* image) {
  return Forward(Row("ZelCreateDummyImage"), &CZelCore::CreateDummyImage, size, image);
}

ZelError ZelCreateRawHistogramImage(ZelHandle imageServer, ZelHandle image, ZelHandle* reduced) {
  return Forward(Row("ZelCreateRawHistogramImage"), &CZelCore::CreateRawHistogramImage, imageServer, image, reduced);
}

ZelError ZelPartialImageWithResizeEx(ZelHandle image, tagZelRect rect, tagZelSize size, uint32_t method,
                                     ZelHandle* resized) {
  return Forward(Row("ZelPartialImageWithResizeEx"), &CZelCore::PartialImageWithResizeEx, image, rect, size, method,
                 resized);
}

ZelError ZelResizeHalfImage(ZelHandle image, uint32_t method, ZelHandle* resized) {
  return Forward(Row("ZelResizeHalfImage"), &CZelCore::ResizeHalfImage, image, method, resized);
}

ZelError ZelCopyImage(ZelHandle image, uint32_t bitsPerSample, ZelHandle* copy) {
  return ForwardIf(bitsPerSample == 8 || bitsPerSample == 16, Row("ZelCopyImage"), &CZelCore::CopyImage, image,
                   bitsPerSample, copy);
}

ZelError ZelCreateEmptyImage(ZelHandle image, tagZelSize size, ZelHandle* empty) {
  return Forward(Row("ZelCreateEmptyImage"), &CZelCore::CreateEmptyImage, image, size, empty);
}

ZelError ZelCreateImageFromStream(ZelHandle stream, uint32_t reserved, ZelHandle* image) {
  return Forward(Row("ZelCreateImageFromStream"), &CZelCore::CreateImageFromStream, stream, reserved, image);
}

ZelError ZelGetImageDetailInformation(ZelHandle image, ZelImageDetail* detail) {
  return Forward(Row("ZelGetImageDetailInformation"), &CZelCore::GetImageDetailInformation, image, detail);
}

ZelError ZelGetImageBufferPointer(ZelHandle image, ZelChannel channel, void** pointer) {
  return Forward(Row("ZelGetImageBufferPointer"), &CZelCore::GetImageBufferPointer, image, channel, pointer);
}

ZelError ZelConvertImagePixelOrder(ZelHandle image, ZelPixelOrder order, uint32_t channels) {
  return Forward(Row("ZelConvertImagePixelOrder"), &CZelCore::ConvertImagePixelOrder, image, order, channels);
}

ZelError ZelSetImageValidRect(ZelHandle image, tagZelRect rect) {
  return Forward(Row("ZelSetImageValidRect"), &CZelCore::SetImageValidRect, image, rect);
}

ZelError ZelSetImageAutomaticEncoding(ZelHandle image, uint32_t flag) {
  return Forward(Row("ZelSetImageAutomaticEncoding"), &CZelCore::SetImageAutomaticEncoding, image, flag);
}

ZelError ZelConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point, tagZelFPoint* converted) {
  return Forward(Row("ZelConvertAtCapturePointToRecipePoint"), &CZelCore::ConvertAtCapturePointToRecipePoint,
                 imageServer, point, converted);
}

ZelError ZelConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point, tagZelFPoint* converted) {
  return Forward(Row("ZelConvertRecipePointToAtCapturePoint"), &CZelCore::ConvertRecipePointToAtCapturePoint,
                 imageServer, point, converted);
}

ZelError ZelConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted) {
  return Forward(Row("ZelConvertRecipeRectToAtCaptureRect"), &CZelCore::ConvertRecipeRectToAtCaptureRect, imageServer,
                 rect, converted);
}

ZelError ZelIsFileAnalysisCompleted(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelIsFileAnalysisCompleted"), &CZelCore::IsFileAnalysisCompleted, imageServer, flag);
}
