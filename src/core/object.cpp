#include "core/object.h"

#include <cstring>
#include <vector>

#include "os/module.h"

namespace {

zel::ObjectMonitor monitor;  // set before the first object of a session, read-only from then on

void CheckType(ZelObjectType type) {
  if (!zel::IsObjectType(type)) throw CZelException(kZelError_InvalidObject);
}

}  // namespace

void zel::SetObjectMonitor(ObjectMonitor wanted) { monitor = wanted; }

void ZelHookObjectRegistry() {
  if (monitor.added || monitor.removed) return;
  auto module = zel::os::Module::FindLoaded("ZelMWare.so");
  if (!module) return;
  zel::SetObjectMonitor(
      {module.Entry<void(void*, uint32_t)>("AddZelObject"), module.Entry<void(void*)>("RemoveZelObject")});
  module.Keep();  // its entries are called until the process ends
}

CZelObject::CZelObject(ZelObjectType type) : type_(type) {
  if (monitor.added) monitor.added(this, type);
}

CZelObject::~CZelObject() {
  if (monitor.removed) monitor.removed(this);
}

uint32_t CZelObject::Retain() {
  CheckType(type_);
  return static_cast<uint32_t>(count_.fetch_add(1, std::memory_order_relaxed) + 1);
}

bool CZelObject::TryRetain() {
  int32_t count = count_.load(std::memory_order_relaxed);
  while (count > 0) {
    if (count_.compare_exchange_weak(count, count + 1, std::memory_order_relaxed)) return true;
  }
  return false;
}

uint32_t CZelObject::Release() {
  CheckType(type_);
  const int32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return static_cast<uint32_t>(left);
}

zel::ZelRef<CZelObject> CZelObject::Clone() const { return nullptr; }
ZelError CZelObject::Write(CZelStream&) { return kZelError_NotSupported; }
ZelError CZelObject::Read(CZelStream&) { return kZelError_NotSupported; }
ZelError CZelObject::GetGroupRecipe(CZelNumberArray&, CZelObject&) { return kZelError_NotSupported; }
ZelError CZelObject::GetPropertySize(ZelPropertyID, uint32_t, uint32_t*, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelObject::GetPropertyData(ZelPropertyID, uint32_t, uint32_t, void*) { return kZelError_NotSupported; }
ZelError CZelObject::GetRetainedPropertyObject(ZelPropertyID, uint32_t, zel::ZelRef<CZelObject>&) {
  return kZelError_NotSupported;
}
ZelError CZelObject::SetPropertyData(ZelPropertyID, uint32_t, uint32_t, const void*) { return kZelError_NotSupported; }
ZelError CZelObject::HasPropertyData(ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelObject::GetPropertyState(ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelObject::SetPropertyState(ZelPropertyID, uint32_t) { return kZelError_NotSupported; }
ZelError CZelObject::IsPropertyDefaultValue(ZelPropertyID, uint32_t*) { return kZelError_NotSupported; }
ZelError CZelObject::GetPropertyObjectCopy(ZelPropertyID, uint32_t, zel::ZelRef<CZelObject>&) {
  return kZelError_NotSupported;
}
ZelError CZelObject::CopyPropertyReference(ZelPropertyID, uint32_t, CZelObject&) { return kZelError_NotSupported; }
ZelError CZelObject::SetImageType(uint32_t) { return kZelError_NotSupported; }
ZelError CZelObject::IsEqual(CZelObject&, uint32_t*) { return kZelError_NotSupported; }

uint32_t CZelObject::StateOf(ZelPropertyID id) {
  uint32_t state = 0;
  return GetPropertyState(id, &state) == kZelError_None ? state : 0;
}

bool CZelObject::ReadRecord(ZelPropertyID id, size_t size, void* record) {
  uint32_t type = 0, stored = 0;
  if (GetPropertySize(id, 0, &type, &stored) != kZelError_None || stored == 0) return false;
  if (stored <= size) return GetPropertyData(id, 0, stored, record) == kZelError_None;
  std::vector<uint8_t> longer(stored);
  if (GetPropertyData(id, 0, stored, longer.data()) != kZelError_None) return false;
  std::memcpy(record, longer.data(), size);
  return true;
}
