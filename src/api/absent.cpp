// The array functions.
#include "api/guard.h"

using namespace zel;

namespace {
constexpr auto kAbsent = [](auto...) { return kZelError_NotSupported; };
}

ZelError ZelCreateNumberArray(ZelHandle* array) { return Serve(Row("ZelCreateNumberArray"), kAbsent, array); }
ZelError ZelCreateNumber64Array(ZelHandle* array) { return Serve(Row("ZelCreateNumber64Array"), kAbsent, array); }
ZelError ZelCreatePathArray(ZelHandle* array) { return Serve(Row("ZelCreatePathArray"), kAbsent, array); }
ZelError ZelCreateStringArray(ZelHandle* array) { return Serve(Row("ZelCreateStringArray"), kAbsent, array); }
ZelError ZelCreateAFFrameArray(ZelHandle* array) { return Serve(Row("ZelCreateAFFrameArray"), kAbsent, array); }
ZelError ZelCreatePointArray(ZelHandle* array) { return Serve(Row("ZelCreatePointArray"), kAbsent, array); }
ZelError ZelCreateFaceInfoArray(ZelHandle* array) { return Serve(Row("ZelCreateFaceInfoArray"), kAbsent, array); }
ZelError ZelCreateFRectArray(ZelHandle* array) { return Serve(Row("ZelCreateFRectArray"), kAbsent, array); }
ZelError ZelCreateImageArray(ZelHandle* array) { return Serve(Row("ZelCreateImageArray"), kAbsent, array); }
ZelError ZelCreateImageServerArray(ZelHandle* array) { return Serve(Row("ZelCreateImageServerArray"), kAbsent, array); }
ZelError ZelAddNumberArrayItem(ZelHandle array, uint32_t value) {
  return Serve(Row("ZelAddNumberArrayItem"), kAbsent, array, value);
}
ZelError ZelAddNumber64ArrayItem(ZelHandle array, uint64_t value) {
  return Serve(Row("ZelAddNumber64ArrayItem"), kAbsent, array, value);
}
ZelError ZelAddPathArrayItem(ZelHandle array, const ZelWChar* path) {
  return Serve(Row("ZelAddPathArrayItem"), kAbsent, array, path);
}
ZelError ZelAddStringArrayItem(ZelHandle array, const ZelWChar* text) {
  return Serve(Row("ZelAddStringArrayItem"), kAbsent, array, text);
}
ZelError ZelAddAFFrameArrayItem(ZelHandle array, const tagZelAFFrame* frame) {
  return Serve(Row("ZelAddAFFrameArrayItem"), kAbsent, array, frame);
}
ZelError ZelAddPointArrayItem(ZelHandle array, tagZelPoint point) {
  return Serve(Row("ZelAddPointArrayItem"), kAbsent, array, point);
}
ZelError ZelAddFaceInfoArrayItem(ZelHandle array, const ZelFaceInfo* face) {
  return Serve(Row("ZelAddFaceInfoArrayItem"), kAbsent, array, face);
}
ZelError ZelAddFRectArrayItem(ZelHandle array, const tagZelFRect* rect) {
  return Serve(Row("ZelAddFRectArrayItem"), kAbsent, array, rect);
}
ZelError ZelAddImageArrayItem(ZelHandle array, ZelHandle image) {
  return Serve(Row("ZelAddImageArrayItem"), kAbsent, array, image);
}
ZelError ZelAddImageServerArray(ZelHandle array, ZelHandle imageServer) {
  return Serve(Row("ZelAddImageServerArray"), kAbsent, array, imageServer);
}
ZelError ZelGetArrayCount(ZelHandle array, uint32_t* count) {
  return Serve(Row("ZelGetArrayCount"), kAbsent, array, count);
}
ZelError ZelClearArray(ZelHandle array) { return Serve(Row("ZelClearArray"), kAbsent, array); }
ZelError ZelGetNumberArrayItem(ZelHandle array, uint32_t index, uint32_t* value) {
  return Serve(Row("ZelGetNumberArrayItem"), kAbsent, array, index, value);
}
ZelError ZelGetNumber64ArrayItem(ZelHandle array, uint32_t index, uint64_t* value) {
  return Serve(Row("ZelGetNumber64ArrayItem"), kAbsent, array, index, value);
}
ZelError ZelGetPathArrayItem(ZelHandle array, uint32_t index, const ZelWChar** path) {
  return Serve(Row("ZelGetPathArrayItem"), kAbsent, array, index, path);
}
ZelError ZelGetStringArrayItem(ZelHandle array, uint32_t index, const ZelWChar** text) {
  return Serve(Row("ZelGetStringArrayItem"), kAbsent, array, index, text);
}
ZelError ZelCopyPathArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer) {
  return Serve(Row("ZelCopyPathArrayItem"), kAbsent, array, index, capacity, buffer);
}
ZelError ZelCopyStringArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer) {
  return Serve(Row("ZelCopyStringArrayItem"), kAbsent, array, index, capacity, buffer);
}
ZelError ZelGetAFFrameArrayItem(ZelHandle array, uint32_t index, tagZelAFFrame* frame) {
  return Serve(Row("ZelGetAFFrameArrayItem"), kAbsent, array, index, frame);
}
ZelError ZelGetPointArrayItem(ZelHandle array, uint32_t index, tagZelPoint* point) {
  return Serve(Row("ZelGetPointArrayItem"), kAbsent, array, index, point);
}
ZelError ZelGetFaceInfoArrayItem(ZelHandle array, uint32_t index, ZelFaceInfo* face) {
  return Serve(Row("ZelGetFaceInfoArrayItem"), kAbsent, array, index, face);
}
ZelError ZelGetFRectArrayItem(ZelHandle array, uint32_t index, tagZelFRect* rect) {
  return Serve(Row("ZelGetFRectArrayItem"), kAbsent, array, index, rect);
}
ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image) {
  return Serve(Row("ZelGetImageArrayItem"), kAbsent, array, index, image);
}
ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer) {
  return Serve(Row("ZelGetImageServerArrayItem"), kAbsent, array, index, imageServer);
}
