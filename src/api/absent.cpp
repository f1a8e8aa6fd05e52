// Arrays of images and image servers.
#include "api/guard.h"

using namespace zel;

namespace {
constexpr auto kAbsent = [](auto...) { return kZelError_NotSupported; };
}

ZelError ZelCreateImageArray(ZelHandle* array) { return Serve(Row("ZelCreateImageArray"), kAbsent, array); }
ZelError ZelCreateImageServerArray(ZelHandle* array) { return Serve(Row("ZelCreateImageServerArray"), kAbsent, array); }
ZelError ZelAddImageArrayItem(ZelHandle array, ZelHandle image) {
  return Serve(Row("ZelAddImageArrayItem"), kAbsent, array, image);
}
ZelError ZelAddImageServerArray(ZelHandle array, ZelHandle imageServer) {
  return Serve(Row("ZelAddImageServerArray"), kAbsent, array, imageServer);
}
ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image) {
  return Serve(Row("ZelGetImageArrayItem"), kAbsent, array, index, image);
}
ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer) {
  return Serve(Row("ZelGetImageServerArrayItem"), kAbsent, array, index, imageServer);
}
