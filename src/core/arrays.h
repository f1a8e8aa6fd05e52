// The arrays that hosts fill and read: numbers, texts, paths and small records. One template; every kind of element is
// a class of its own, so that a handle tells what it holds. Arrays of images and image servers stand in image/.
#pragma once

#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "core/object.h"
#include "core/stream.h"

// What all arrays have in common.
class CZelAnyArray : public CZelObject {
 public:
  using CZelObject::CZelObject;
  virtual uint32_t Count() const = 0;
  virtual void Clear() = 0;
};

namespace zel::detail {
// The stored form of an array: the count, then the elements as they lie in memory.
ZelError WriteElements(CZelStream& stream, const void* elements, uint32_t count, size_t elementSize);
// Hands the elements over one after the other, so that a count from outside reserves nothing.
ZelError ReadElements(CZelStream& stream, void* element, size_t elementSize, void (*append)(void* array), void* array);
}  // namespace zel::detail

template <class T>
class CZelArray : public CZelAnyArray {
 public:
  using Element = T;

  uint32_t Count() const override { return static_cast<uint32_t>(items_.size()); }
  void Clear() override { std::vector<T>().swap(items_); }
  void Append(T item) { items_.push_back(std::move(item)); }
  // Null behind the end. Valid until the array changes.
  const T* Item(uint32_t index) const { return index < items_.size() ? &items_[index] : nullptr; }
  std::span<const T> items() const { return items_; }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  ZelError Write(CZelStream& stream) override {
    if constexpr (std::is_trivially_copyable_v<T>) {
      return zel::detail::WriteElements(stream, items_.data(), Count(), sizeof(T));
    } else {
      return kZelError_NotSupported;
    }
  }
  // Adds the stored elements to those that are there.
  ZelError Read(CZelStream& stream) override {
    if constexpr (std::is_trivially_copyable_v<T>) {
      struct Target {
        T element;
        std::vector<T>* items;
      } target{{}, &items_};
      const auto append = [](void* to) {
        auto* wanted = static_cast<Target*>(to);
        wanted->items->push_back(wanted->element);
      };
      return zel::detail::ReadElements(stream, &target.element, sizeof(T), append, &target);
    } else {
      return kZelError_NotSupported;
    }
  }

 protected:
  explicit CZelArray(ZelObjectType type) : CZelAnyArray(type) {}
  std::vector<T> items_;
};

class CZelNumberArray : public CZelArray<uint32_t> {
 public:
  CZelNumberArray() : CZelArray(kZelObjectType_NumberArray) {}
};

class CZelNumber64Array : public CZelArray<uint64_t> {
 public:
  CZelNumber64Array() : CZelArray(kZelObjectType_Number64Array) {}
};

// Functions for texts take both kinds of text arrays.
class CZelWCHARArray : public CZelArray<std::u16string> {
 protected:
  using CZelArray::CZelArray;
};

class CZelPathArray : public CZelWCHARArray {
 public:
  CZelPathArray() : CZelWCHARArray(kZelObjectType_PathArray) {}
};

class CZelStringArray : public CZelWCHARArray {
 public:
  CZelStringArray() : CZelWCHARArray(kZelObjectType_StringArray) {}
};

class CZelAFFrameArray : public CZelArray<tagZelAFFrame> {
 public:
  CZelAFFrameArray() : CZelArray(kZelObjectType_AFFrameArray) {}
};

class CZelPointArray : public CZelArray<tagZelPoint> {
 public:
  CZelPointArray() : CZelArray(kZelObjectType_PointArray) {}
};

class CZelFRectArray : public CZelArray<tagZelFRect> {
 public:
  CZelFRectArray() : CZelArray(kZelObjectType_FRectArray) {}
};

// The only array that can be copied.
class CZelFaceInfoArray : public CZelArray<ZelFaceInfo> {
 public:
  CZelFaceInfoArray() : CZelArray(kZelObjectType_FaceInfoArray) {}
  zel::ZelRef<CZelObject> Clone() const override;
};

static_assert(sizeof(tagZelRect) == 16 && sizeof(tagZelFRect) == 32 && sizeof(tagZelPoint) == 8);
static_assert(sizeof(tagZelFPoint) == 16 && sizeof(tagZelSize) == 8 && sizeof(tagZelRational) == 8);
static_assert(sizeof(tagZelAFFrame) == 36 && sizeof(ZelFaceInfo) == 52);
