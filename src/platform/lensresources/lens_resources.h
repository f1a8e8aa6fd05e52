// The store of lens data beside the engine: which data file belongs to a lens, its tables and flags. None is shipped,
// and without one every question answers 10; the engine then uses its built-in tables.
#pragma once

#include <cstdint>
#include <memory>

#include "core/blob.h"

namespace zel {

// What a store can be asked, by kind and lens. Whoever has one installs it.
class LensResources {
 public:
  enum Kind : uint32_t {
    kLensFileId = 0x2001,
    kLensTable = 0x2002,  // text with a version number
    kLensData = 0x2003,
    kRestoration = 0x2004,
    kFlags = 0x2005,
    kParameterData = 0x2008,  // binary, with a version
    kRemappedLensId = 0x200E,
  };
  struct Lens {
    uint32_t id = 0, focalMin = 0, focalMax = 0;
  };
  virtual ~LensResources() = default;
  // False when the store cannot tell; size 0 means that it has no such item.
  virtual bool GetSize(Kind kind, const Lens& lens, uint32_t* size) = 0;
  virtual bool Get(Kind kind, const Lens& lens, uint32_t size, void* data) = 0;
  virtual bool Reload() = 0;
};

// Null closes it. Only while no other call works.
void InstallLensResources(std::unique_ptr<LensResources> resources);

}  // namespace zel

bool ZelIsLensResourceOpen();

// 10 without a store, 7 when it cannot tell, 2 when it cannot hand over what it has. An item that does not exist
// answers 0 and leaves the data null. A focal length of 0 equals the other one.
ZelError ZelRefreshLensResource();
ZelError ZelLensResourceFetchLensTable(zel::ZelRef<CZelData>* data);
ZelError ZelLensResourceFetchParameterData(zel::ZelRef<CZelData>* data);
ZelError ZelLensResourceFetchLensData(uint32_t lensId, uint32_t focalMin, uint32_t focalMax,
                                      zel::ZelRef<CZelData>* data);
ZelError ZelLensResourceGetLensFileId(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* fileId);
ZelError ZelLensResourceGetCVXAvailability(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* available);
// 14 or 20 for lenses on an extender, else 0.
ZelError ZelLensResourceGetExtenderFactor(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* factor);
ZelError ZelLensResourceGetRemappedLensId(uint32_t lensId, uint32_t focalMin, uint32_t focalMax, uint32_t* remapped);
