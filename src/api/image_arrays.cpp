// The two arrays of objects. An array holds a reference to each of its elements; those it hands out stay its own.
#include "image/image_array.h"

#include "api/guard.h"

using namespace zel;

namespace {

template <class Array>
ZelError Create(ZelHandle* out) {
  *out = HandleOf(MakeZel<Array>().Detach());
  return kZelError_None;
}

bool IsElementOf(const CZelImageArray&, const CZelObject& object) { return object.type() == kZelObjectType_Image; }
bool IsElementOf(const CZelImageServerArray&, const CZelObject& object) {
  return object.type() == kZelObjectType_ImageServer;
}

template <class Array>
ZelError Append(ZelHandle handle, ZelHandle item) {
  using Object = std::remove_pointer_t<decltype(std::declval<typename Array::Element>().get())>;
  auto* array = As<Array>(ObjectOf(handle));
  CZelObject* object = ObjectOf(item);
  if (!array || (object && !IsElementOf(*array, *object))) return kZelError_NullPointer;
  array->Append(Array::Element::Retain(static_cast<Object*>(object)));
  return kZelError_None;
}

template <class Array>
ZelError Get(ZelHandle handle, uint32_t index, ZelHandle* out) {
  auto* array = As<Array>(ObjectOf(handle));
  if (!array) return kZelError_NullPointer;
  const auto* item = array->Item(index);
  if (!item) return kZelError_IndexOutOfRange;
  *out = HandleOf(item->get());
  return kZelError_None;
}

}  // namespace

ZelError ZelCreateImageArray(ZelHandle* array) {
  return Serve(Row("ZelCreateImageArray"), Create<CZelImageArray>, array);
}
ZelError ZelCreateImageServerArray(ZelHandle* array) {
  return Serve(Row("ZelCreateImageServerArray"), Create<CZelImageServerArray>, array);
}
ZelError ZelAddImageArrayItem(ZelHandle array, ZelHandle image) {
  return Serve(Row("ZelAddImageArrayItem"), Append<CZelImageArray>, array, image);
}
ZelError ZelAddImageServerArray(ZelHandle array, ZelHandle imageServer) {
  return Serve(Row("ZelAddImageServerArray"), Append<CZelImageServerArray>, array, imageServer);
}
ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image) {
  return Serve(Row("ZelGetImageArrayItem"), Get<CZelImageArray>, array, index, image);
}
ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer) {
  return Serve(Row("ZelGetImageServerArrayItem"), Get<CZelImageServerArray>, array, index, imageServer);
}
