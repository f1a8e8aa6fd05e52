// CZelCombinedRecipe, the settings of one picture as they count: a view over its five layers. A read takes the value
// from the first layer that has one; a write goes to the memory recipe or, for results of a develop run, to the process
// data. Cheap to make: build one wherever settings are read.
#pragma once

#include "property/property_container.h"

struct ZelLayers {
  CZelPropertyContainer* memory = nullptr;     // changed since the picture was opened
  CZelPropertyContainer* file = nullptr;       // stored with the picture
  CZelPropertyContainer* atCapture = nullptr;  // as shot
  CZelPropertyContainer* parse = nullptr;      // learnt from the file
  CZelPropertyContainer* process = nullptr;    // worked out for developing
};

class CZelCombinedRecipe : public ICZelPropertyContainer {
 public:
  // Keeps a reference to every layer that is given.
  explicit CZelCombinedRecipe(const ZelLayers& layers);
  CZelCombinedRecipe(CZelPropertyContainer* memory, CZelPropertyContainer* file, CZelPropertyContainer* atCapture,
                     CZelPropertyContainer* parse, CZelPropertyContainer* process)
      : CZelCombinedRecipe(ZelLayers{memory, file, atCapture, parse, process}) {}
  ~CZelCombinedRecipe() override;

  // An id with kZelPropertyIDSystemFlag asks the parse data for the value that the camera recorded, one with
  // kZelPropertyIDAtCaptureFlag, or the index kAtCaptureIndex, the settings as shot. 12 when that layer is missing, 7
  // when no layer has a value.
  static constexpr uint32_t kAtCaptureIndex = 0xFFFFFFFF;
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;
  bool HasValue(ZelPropertyID id) override;
  const void* GetValuePointer(ZelPropertyID id) override;
  ZelError GetValueMark(ZelPropertyID id, uint32_t* word) override;
  ZelError GetStateMark(ZelPropertyID id, uint32_t* word) override;
  ZelError CopyPropertyTo(CZelPropertyContainer& destination, ZelPropertyID id) override;

  zel::ZelRef<CZelObject> LendObject(ZelPropertyID id);

  const ZelLayers& layers() const { return layers_; }

 private:
  struct Route {
    CZelPropertyContainer* layer = nullptr;
    ZelPropertyID id = 0;
    ZelError error = kZelError_None;
  };
  Route RouteOf(ZelPropertyID id, uint32_t index = 0);
  template <class Ask>
  ZelError AskLayer(ZelPropertyID id, uint32_t index, Ask&& ask);

  const ZelLayers layers_;
};

// The parse-data id under which the camera's own value of a setting stands; 0 for settings without one.
constexpr ZelPropertyID ZelGetAsShotPropertyId(ZelPropertyID id) {
  return id == kZelPropertyWhiteBalanceMode ? ZelPropertyID{kZelPropertyAsShotWhiteBalanceMode}
         : id == kZelPropertyLooksetID      ? ZelPropertyID{kZelPropertyAsShotLooksetID}
                                            : 0;
}
