/*
 * Answers questions about lenses by passing them on to one store for the whole process, which can
 * be installed, replaced or removed. Blobs go through Fetch, which asks for the size first and
 * then for the bytes; single numbers go through GetValue. Both turn the store's yes or no into
 * error codes. Nothing here locks the store, so installing one must not overlap with another call.
 */
#include "platform/lensresources/lens_resources.h"

using zel::LensResources;

namespace {

std::unique_ptr<LensResources> store;

// One missing focal length takes the value of the other: (50, 0) and (0, 50) both become 50 to 50.
// Two zeros stay zeros.
LensResources::Lens Completed(uint32_t id, uint32_t focalMin, uint32_t focalMax) {
  if (focalMax == 0) focalMax = focalMin;
  if (focalMin == 0) focalMin = focalMax;
  return {id, focalMin, focalMax};
}

ZelError Fetch(LensResources::Kind kind, const LensResources::Lens& lens, zel::ZelRef<CZelData>* data) {
  if (!store) return kZelError_ModuleMissing;
  // Cleared before the store is asked, so that a later failure or an item of size 0 leaves null
  // and not an old blob.
  if (data) *data = nullptr;
  uint32_t size = 0;
  if (!store->GetSize(kind, lens, &size)) return kZelError_NotSupported;
  if (size == 0) return kZelError_None;
  auto fetched = CZelData::Create(size);
  if (!fetched) return kZelError_OutOfMemory;
  if (!store->Get(kind, lens, size, fetched->data())) return kZelError_NotInitialized;
  if (data) *data = std::move(fetched);
  return kZelError_None;
}

ZelError GetValue(LensResources::Kind kind, const LensResources::Lens& lens, uint32_t* value) {
  if (!store) return kZelError_ModuleMissing;
  uint32_t read = 0;
  // Read into a local first: the caller's number changes only on success.
  if (!store->Get(kind, lens, sizeof read, &read)) return kZelError_NotSupported;
  if (value) *value = read;
  return kZelError_None;
}

}  // namespace

void zel::InstallLensResources(std::unique_ptr<LensResources> resources) { store = std::move(resources); }

bool ZelIsLensResourceOpen() { return store != nullptr; }

ZelError ZelRefreshLensResource() {
  if (!store) return kZelError_ModuleMissing;
  return store->Reload() ? kZelError_None : kZelError_NotSupported;
}

ZelError ZelLensResourceFetchLensTable(zel::ZelRef<CZelData>* data) {
  return Fetch(LensResources::kLensTable, {}, data);
}

ZelError ZelLensResourceFetchParameterData(zel::ZelRef<CZelData>* data) {
  return Fetch(LensResources::kParameterData, {}, data);
}

ZelError ZelLensResourceFetchLensData(uint32_t lensId, uint32_t focalMin, uint32_t focalMax,
                                      zel::ZelRef<CZelData>* data) {
  return Fetch(LensResources::kLensData, Completed(lensId, focalMin, focalMax), data);
}

ZelError ZelLensResourceGetLensFileId(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* fileId) {
  return GetValue(LensResources::kLensFileId, Completed(lensId, focalMin, focalMax), fileId);
}

ZelError ZelLensResourceGetCVXAvailability(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* available) {
  // Without a store the missing module is reported first, even for a null pointer. GetValue alone
  // would accept the null and answer success.
  if (store && !available) return kZelError_NullPointer;
  return GetValue(LensResources::kRestoration, Completed(lensId, focalMin, focalMax), available);
}

ZelError ZelLensResourceGetExtenderFactor(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* factor) {
  uint32_t flags = 0;
  const ZelError failed = GetValue(LensResources::kFlags, Completed(lensId, focalMin, focalMax), &flags);
  // Bit 26 is tested before bit 25, so flags with both set give 14.
  if (failed == kZelError_None && factor) *factor = flags & 1u << 26 ? 14 : flags & 1u << 25 ? 20 : 0;
  return failed;
}

ZelError ZelLensResourceGetRemappedLensId(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* remapped) {
  if (store && !remapped) return kZelError_NullPointer;
  return GetValue(LensResources::kRemappedLensId, Completed(lensId, focalMin, focalMax), remapped);
}
