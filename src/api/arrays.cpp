// The arrays that hosts fill and read. They work on the objects themselves and need no core.
#include "core/arrays.h"

#include "api/guard.h"
#include "core/text.h"
#include "image/image_array.h"

using namespace zel;

namespace {

template <class Array>
ZelError Create(ZelHandle* out) {
  *out = HandleOf(MakeZel<Array>().Detach());
  return kZelError_None;
}

template <class Array>
ZelError Append(ZelHandle handle, typename Array::Element item) {
  auto* array = As<Array>(ObjectOf(handle));
  if (!array) return kZelError_NullPointer;
  array->Append(std::move(item));
  return kZelError_None;
}

// Hands an element over, in the form in which a host gets it.
template <class Array, class Out>
ZelError WithItem(ZelHandle handle, uint32_t index, Out&& out) {
  auto* array = As<Array>(ObjectOf(handle));
  if (!array) return kZelError_NullPointer;
  const auto* item = array->Item(index);
  return item ? out(*item) : kZelError_IndexOutOfRange;
}

template <class Array>
ZelError Get(ZelHandle handle, uint32_t index, typename Array::Element* out) {
  return WithItem<Array>(handle, index, [&](const auto& item) {
    *out = item;
    return kZelError_None;
  });
}

ZelError AppendText(ZelHandle handle, const ZelWChar* text) { return Append<CZelWCHARArray>(handle, text); }

ZelError GetText(ZelHandle handle, uint32_t index, const ZelWChar** out) {
  return WithItem<CZelWCHARArray>(handle, index, [&](const std::u16string& text) {
    *out = text.c_str();
    return kZelError_None;
  });
}

ZelError CopyItemText(ZelHandle handle, uint32_t index, uint32_t capacity, ZelWChar* buffer) {
  return WithItem<CZelWCHARArray>(handle, index, [&](const std::u16string& text) {
    return CopyText(text, buffer, capacity) ? kZelError_None : kZelError_SizeMismatch;
  });
}

// An array of objects holds a reference to each of its elements; those it hands out stay its own.
bool IsElementOf(const CZelImageArray&, const CZelObject& object) { return object.type() == kZelObjectType_Image; }
bool IsElementOf(const CZelImageServerArray&, const CZelObject& object) {
  return object.type() == kZelObjectType_ImageServer;
}

template <class Array>
ZelError AppendObject(ZelHandle handle, ZelHandle item) {
  using Object = std::remove_pointer_t<decltype(std::declval<typename Array::Element>().get())>;
  auto* array = As<Array>(ObjectOf(handle));
  CZelObject* object = ObjectOf(item);
  if (!array || (object && !IsElementOf(*array, *object))) return kZelError_NullPointer;
  return Append<Array>(handle, Array::Element::Retain(static_cast<Object*>(object)));
}

template <class Array>
ZelError GetObject(ZelHandle handle, uint32_t index, ZelHandle* out) {
  return WithItem<Array>(handle, index, [&](const auto& item) {
    *out = HandleOf(item.get());
    return kZelError_None;
  });
}

}  // namespace

ZelError ZelCreateNumberArray(ZelHandle* array) {
  return Serve(Row("ZelCreateNumberArray"), Create<CZelNumberArray>, array);
}
ZelError ZelCreateNumber64Array(ZelHandle* array) {
  return Serve(Row("ZelCreateNumber64Array"), Create<CZelNumber64Array>, array);
}
ZelError ZelCreatePathArray(ZelHandle* array) { return Serve(Row("ZelCreatePathArray"), Create<CZelPathArray>, array); }
ZelError ZelCreateStringArray(ZelHandle* array) {
  return Serve(Row("ZelCreateStringArray"), Create<CZelStringArray>, array);
}
ZelError ZelCreateAFFrameArray(ZelHandle* array) {
  return Serve(Row("ZelCreateAFFrameArray"), Create<CZelAFFrameArray>, array);
}
ZelError ZelCreatePointArray(ZelHandle* array) {
  return Serve(Row("ZelCreatePointArray"), Create<CZelPointArray>, array);
}
ZelError ZelCreateFaceInfoArray(ZelHandle* array) {
  return Serve(Row("ZelCreateFaceInfoArray"), Create<CZelFaceInfoArray>, array);
}
ZelError ZelCreateFRectArray(ZelHandle* array) {
  return Serve(Row("ZelCreateFRectArray"), Create<CZelFRectArray>, array);
}
ZelError ZelAddNumberArrayItem(ZelHandle array, uint32_t value) {
  return Serve(Row("ZelAddNumberArrayItem"), Append<CZelNumberArray>, array, value);
}
ZelError ZelAddNumber64ArrayItem(ZelHandle array, uint64_t value) {
  return Serve(Row("ZelAddNumber64ArrayItem"), Append<CZelNumber64Array>, array, value);
}
ZelError ZelAddPathArrayItem(ZelHandle array, const ZelWChar* path) {
  return Serve(Row("ZelAddPathArrayItem"), AppendText, array, path);
}
ZelError ZelAddStringArrayItem(ZelHandle array, const ZelWChar* text) {
  return Serve(Row("ZelAddStringArrayItem"), AppendText, array, text);
}
ZelError ZelAddAFFrameArrayItem(ZelHandle array, const tagZelAFFrame* frame) {
  return Serve(
      Row("ZelAddAFFrameArrayItem"),
      [](ZelHandle to, const tagZelAFFrame* item) { return Append<CZelAFFrameArray>(to, *item); }, array, frame);
}
ZelError ZelAddPointArrayItem(ZelHandle array, tagZelPoint point) {
  return Serve(Row("ZelAddPointArrayItem"), Append<CZelPointArray>, array, point);
}
ZelError ZelAddFaceInfoArrayItem(ZelHandle array, const ZelFaceInfo* face) {
  return Serve(
      Row("ZelAddFaceInfoArrayItem"),
      [](ZelHandle to, const ZelFaceInfo* item) { return Append<CZelFaceInfoArray>(to, *item); }, array, face);
}
ZelError ZelAddFRectArrayItem(ZelHandle array, const tagZelFRect* rect) {
  return Serve(
      Row("ZelAddFRectArrayItem"),
      [](ZelHandle to, const tagZelFRect* item) { return Append<CZelFRectArray>(to, *item); }, array, rect);
}

ZelError ZelGetArrayCount(ZelHandle array, uint32_t* count) {
  return Serve(
      Row("ZelGetArrayCount"),
      [](ZelHandle handle, uint32_t* out) {
        auto* any = As<CZelAnyArray>(ObjectOf(handle));
        if (!any) return kZelError_NullPointer;
        *out = any->Count();
        return kZelError_None;
      },
      array, count);
}

ZelError ZelClearArray(ZelHandle array) {
  return Serve(
      Row("ZelClearArray"),
      [](ZelHandle handle) {
        auto* any = As<CZelAnyArray>(ObjectOf(handle));
        if (!any) return kZelError_NullPointer;
        any->Clear();
        return kZelError_None;
      },
      array);
}

ZelError ZelGetNumberArrayItem(ZelHandle array, uint32_t index, uint32_t* value) {
  return Serve(Row("ZelGetNumberArrayItem"), Get<CZelNumberArray>, array, index, value);
}
ZelError ZelGetNumber64ArrayItem(ZelHandle array, uint32_t index, uint64_t* value) {
  return Serve(Row("ZelGetNumber64ArrayItem"), Get<CZelNumber64Array>, array, index, value);
}
ZelError ZelGetPathArrayItem(ZelHandle array, uint32_t index, const ZelWChar** path) {
  return Serve(Row("ZelGetPathArrayItem"), GetText, array, index, path);
}
ZelError ZelGetStringArrayItem(ZelHandle array, uint32_t index, const ZelWChar** text) {
  return Serve(Row("ZelGetStringArrayItem"), GetText, array, index, text);
}
ZelError ZelCopyPathArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer) {
  return Serve(Row("ZelCopyPathArrayItem"), CopyItemText, array, index, capacity, buffer);
}
ZelError ZelCopyStringArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer) {
  return Serve(Row("ZelCopyStringArrayItem"), CopyItemText, array, index, capacity, buffer);
}
ZelError ZelGetAFFrameArrayItem(ZelHandle array, uint32_t index, tagZelAFFrame* frame) {
  return Serve(Row("ZelGetAFFrameArrayItem"), Get<CZelAFFrameArray>, array, index, frame);
}
ZelError ZelGetPointArrayItem(ZelHandle array, uint32_t index, tagZelPoint* point) {
  return Serve(Row("ZelGetPointArrayItem"), Get<CZelPointArray>, array, index, point);
}
ZelError ZelGetFaceInfoArrayItem(ZelHandle array, uint32_t index, ZelFaceInfo* face) {
  return Serve(Row("ZelGetFaceInfoArrayItem"), Get<CZelFaceInfoArray>, array, index, face);
}
ZelError ZelGetFRectArrayItem(ZelHandle array, uint32_t index, tagZelFRect* rect) {
  return Serve(Row("ZelGetFRectArrayItem"), Get<CZelFRectArray>, array, index, rect);
}

ZelError ZelCreateImageArray(ZelHandle* array) {
  return Serve(Row("ZelCreateImageArray"), Create<CZelImageArray>, array);
}
ZelError ZelCreateImageServerArray(ZelHandle* array) {
  return Serve(Row("ZelCreateImageServerArray"), Create<CZelImageServerArray>, array);
}
ZelError ZelAddImageArrayItem(ZelHandle array, ZelHandle image) {
  return Serve(Row("ZelAddImageArrayItem"), AppendObject<CZelImageArray>, array, image);
}
ZelError ZelAddImageServerArray(ZelHandle array, ZelHandle imageServer) {
  return Serve(Row("ZelAddImageServerArray"), AppendObject<CZelImageServerArray>, array, imageServer);
}
ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image) {
  return Serve(Row("ZelGetImageArrayItem"), GetObject<CZelImageArray>, array, index, image);
}
ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer) {
  return Serve(Row("ZelGetImageServerArrayItem"), GetObject<CZelImageServerArray>, array, index, imageServer);
}
