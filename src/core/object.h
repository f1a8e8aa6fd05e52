// The base of every object behind a handle, and ZelRef, which owns one reference to it. Plain pointers never own.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <type_traits>
#include <utility>

#include "ZelCore.h"
#include "base/error.h"
#include "core/property_types.h"

class CZelNumberArray;
class CZelObject;
class CZelStream;

namespace zel {

template <class T>
class ZelRef;

// What a host's progress callback is called with; see ZelSetProgressCallback.
using ProgressFunction = uint32_t (*)(uint32_t percent, void* context, uint32_t* stop);

struct ProgressTarget {
  ProgressFunction function = nullptr;
  uint32_t option = 0;
  void* context = nullptr;
};

}  // namespace zel

class CZelObject {
 public:
  explicit CZelObject(ZelObjectType type);
  CZelObject(const CZelObject&) = delete;
  CZelObject& operator=(const CZelObject&) = delete;

  // The operations every object may offer; whoever does not, answers 7 (Clone: null).
  virtual zel::ZelRef<CZelObject> Clone() const;
  virtual ZelError Write(CZelStream& stream);
  virtual ZelError Read(CZelStream& stream);
  virtual ZelError GetGroupRecipe(CZelNumberArray& groups, CZelObject& recipe);
  virtual ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size);
  virtual ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data);
  virtual ZelError GetRetainedPropertyObject(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object);
  virtual ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
  virtual ZelError HasPropertyData(ZelPropertyID id, uint32_t* has);
  virtual ZelError GetPropertyState(ZelPropertyID id, uint32_t* state);
  virtual ZelError SetPropertyState(ZelPropertyID id, uint32_t state);
  virtual ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault);
  virtual ZelError GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object);
  virtual ZelError CopyPropertyReference(ZelPropertyID id, uint32_t index, CZelObject& destination);
  virtual ZelError SetImageType(uint32_t imageType);
  virtual ZelError IsEqual(CZelObject& other, uint32_t* equal);

  // Properties by their names in zel::prop, which know their types. `index` is that of GetPropertyData.
  template <class T>
  ZelError Get(zel::Property<T> property, T* value, int32_t index = 0) {
    return GetPropertyData(property.id, static_cast<uint32_t>(index), sizeof *value, value);
  }
  // Nothing, or `otherwise`, where the value cannot be read.
  template <class T>
  std::optional<T> TryGet(zel::Property<T> property, int32_t index = 0) {
    T value{};
    return Get(property, &value, index) == kZelError_None ? std::optional(value) : std::nullopt;
  }
  template <class T>
  T GetOr(zel::Property<T> property, std::type_identity_t<T> otherwise) {
    T value = otherwise;
    return Get(property, &value) == kZelError_None ? value : otherwise;
  }
  // A stored record can be shorter than its type: what lies behind its end keeps the value of `record`. False without a
  // value. The second form is for records without a type.
  template <class T>
  bool ReadRecord(zel::Property<T> property, std::type_identity_t<T>* record) {
    return ReadRecord(property.id, sizeof *record, record);
  }
  template <class Id, class T>
  requires(!std::is_class_v<Id>) bool ReadRecord(Id id, T* record) {
    static_assert(std::is_trivially_copyable_v<T>);
    return ReadRecord(id, sizeof *record, record);
  }
  // Throws the code of a read that failed.
  template <class T>
  T Require(zel::Property<T> property, int32_t index = 0) {
    T value{};
    zel::Check(Get(property, &value, index));
    return value;
  }
  // Leaves `value` as it is where the property cannot be read. The second form is for blocks without a type.
  template <class T>
  void ReadIfPresent(zel::Property<T> property, T* value) {
    zel::IfPossible(Get(property, value));
  }
  template <class Id, class T>
  requires(!std::is_class_v<Id>) void ReadIfPresent(Id id, T* value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    zel::IfPossible(GetPropertyData(id, 0, sizeof *value, value));
  }
  template <class T>
  ZelError Set(zel::Property<T> property, const std::type_identity_t<T>& value) {
    return SetPropertyData(property.id, 0, sizeof value, &value);
  }
  // The state of a setting, 0 where there is none; and whether it is switched on.
  uint32_t StateOf(ZelPropertyID id);
  bool IsOn(ZelPropertyID id) { return StateOf(id) == 1; }

  // Both answer the new count and throw 208 for an object whose type code is none.
  uint32_t Retain();
  uint32_t Release();
  // For tables of objects that they do not own: false when the last reference is already gone.
  bool TryRetain();

  ZelObjectType type() const { return type_; }
  // Cleared by a constructor that did not get what it needs; creators then release the object and fail.
  bool valid() const { return valid_; }

  zel::ProgressTarget progress;

 protected:
  virtual ~CZelObject();
  void Invalidate() { valid_ = false; }

 private:
  bool ReadRecord(ZelPropertyID id, size_t size, void* record);

  std::atomic<int32_t> count_{1};
  const ZelObjectType type_;
  bool valid_ = true;
};

namespace zel {

constexpr bool IsObjectType(uint32_t type) { return type >= kZelObjectType_First && type <= kZelObjectType_Last; }

// Owns one reference. Adopt() takes over the caller's, Retain() adds one.
template <class T>
class ZelRef {
 public:
  ZelRef() = default;
  ZelRef(std::nullptr_t) {}
  static ZelRef Adopt(T* object) {
    ZelRef ref;
    ref.object_ = object;
    return ref;
  }
  static ZelRef Retain(T* object) {
    if (object) object->Retain();
    return Adopt(object);
  }
  ZelRef(const ZelRef& other) : object_(other.object_) {
    if (object_) object_->Retain();
  }
  ZelRef(ZelRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> ZelRef(const ZelRef<U>& other) : ZelRef(Retain(other.get())) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> ZelRef(ZelRef<U>&& other)
  noexcept : object_(other.Detach()) {}
  ZelRef& operator=(ZelRef other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~ZelRef() {
    if (object_) object_->Release();
  }

  T* get() const { return object_; }
  T& operator*() const { return *object_; }
  T* operator->() const { return object_; }
  explicit operator bool() const { return object_ != nullptr; }
  // Hands the reference to the caller, who now owns it.
  [[nodiscard]] T* Detach() noexcept { return std::exchange(object_, nullptr); }
  friend bool operator==(const ZelRef& a, const ZelRef& b) { return a.object_ == b.object_; }

 private:
  T* object_ = nullptr;
};

// Makes an object; throws 3 when it could not get what it needs.
template <class T, class... Args>
ZelRef<T> MakeZel(Args&&... args) {
  auto object = ZelRef<T>::Adopt(new T(std::forward<Args>(args)...));
  if (!object->valid()) throw CZelException(kZelError_OutOfMemory);
  return object;
}

// The object as a T, or null when it is null or of another class.
template <class T>
T* As(CZelObject* object) {
  return dynamic_cast<T*>(object);
}

inline CZelObject* ObjectOf(ZelHandle handle) { return reinterpret_cast<CZelObject*>(handle); }
inline ZelHandle HandleOf(CZelObject* object) { return reinterpret_cast<ZelHandle>(object); }

// Called for every object that is made and destroyed, when a monitoring module asked for it.
struct ObjectMonitor {
  void (*added)(void* object, uint32_t type) = nullptr;
  void (*removed)(void* object) = nullptr;
};
void SetObjectMonitor(ObjectMonitor monitor);

}  // namespace zel

// Reports every object from now on to the monitoring module "ZelMWare", when the host has loaded one.
void ZelHookObjectRegistry();
