/*
 * Answers property calls by choosing one of five containers and passing the call on. RouteOf makes
 * the choice for reads and may translate the id; AskLayer then calls the chosen layer or returns
 * the error of the route. Writes bypass the route and go by the id's bits alone, so a value just
 * written to the process data stays hidden while an earlier layer has one for the same id.
 */
#include "property/combined_recipe.h"

#include "property/debug_override.h"

CZelCombinedRecipe::CZelCombinedRecipe(const ZelLayers& layers)
    : ICZelPropertyContainer(kZelObjectType_PropertyContainer), layers_(layers) {
  // The layers are raw pointers, so each one given is retained here and released once in the
  // destructor; layers_ is const, which keeps the two loops matched.
  for (CZelObject* layer : {layers.memory, layers.file, layers.atCapture, layers.parse, layers.process}) {
    if (layer) layer->Retain();
  }
}

CZelCombinedRecipe::~CZelCombinedRecipe() {
  for (CZelObject* layer : {layers_.memory, layers_.file, layers_.atCapture, layers_.parse, layers_.process}) {
    if (layer) layer->Release();
  }
}

// Flagged ids and kAtCaptureIndex name one layer, which is chosen without asking whether it has
// the value, and there is no fallback to another. The system flag is tested first; a setting
// without an as-shot counterpart then asks the parse data for id 0.
CZelCombinedRecipe::Route CZelCombinedRecipe::RouteOf(ZelPropertyID id, uint32_t index) {
  const auto only = [](CZelPropertyContainer* layer, ZelPropertyID plain) {
    return Route{layer, plain, layer ? kZelError_None : kZelError_PartMissing};
  };
  if (id & kZelPropertyIDSystemFlag) return only(layers_.parse, ZelGetAsShotPropertyId(id & ~kZelPropertyIDSystemFlag));
  if (id & kZelPropertyIDAtCaptureFlag) return only(layers_.atCapture, id & ~kZelPropertyIDAtCaptureFlag);
  if (index == kAtCaptureIndex) return only(layers_.atCapture, id);
  // The order decides which value counts, and it is not that of the fields in ZelLayers: process
  // comes before parse. A value present in both file and parse is read from file.
  for (auto* layer : {layers_.memory, layers_.file, layers_.atCapture, layers_.process, layers_.parse}) {
    if (layer && layer->HasValue(id)) return {layer, id, kZelError_None};
  }
  return {nullptr, id, kZelError_NotSupported};
}

template <class Ask>
ZelError CZelCombinedRecipe::AskLayer(ZelPropertyID id, uint32_t index, Ask&& ask) {
  const Route route = RouteOf(id, index);
  return route.layer ? ask(*route.layer, route.id) : route.error;
}

ZelError CZelCombinedRecipe::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  return AskLayer(id, index,
                  [&](auto& layer, auto plain) { return layer.GetPropertySize(plain, index, valueType, size); });
}

ZelError CZelCombinedRecipe::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  return AskLayer(id, index, [&](auto& layer, auto plain) { return layer.GetPropertyData(plain, index, size, data); });
}

ZelError CZelCombinedRecipe::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  constexpr ZelPropertyID kProcessBits = 0x2E0000;
  // All bits of the mask must be set: 0x2E0001 goes to the process data, while 0x1E0001 leaves
  // 0x0E0000 after masking and goes to the memory recipe.
  auto* layer = (id & kProcessBits) == kProcessBits ? layers_.process : layers_.memory;
  return layer ? layer->SetPropertyData(id, index, size, data) : kZelError_PartMissing;
}

ZelError CZelCombinedRecipe::HasPropertyData(ZelPropertyID id, uint32_t* has) {
  if (!has) return kZelError_NullPointer;
  *has = HasValue(id) ? 1 : 0;
  return kZelError_None;
}

ZelError CZelCombinedRecipe::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  if (id == kZelPropertyRestorationAmount) {
    // The forced state comes before any layer, so it counts even where no layer has the property.
    if (const auto forced = zel::ForcedRestorationState()) {
      if (state) *state = *forced;
      return kZelError_None;
    }
  }
  return AskLayer(id, 0, [&](auto& layer, auto plain) { return layer.GetPropertyState(plain, state); });
}

ZelError CZelCombinedRecipe::SetPropertyState(ZelPropertyID id, uint32_t state) {
  // Without a memory recipe the state is dropped and success is answered, whereas SetPropertyData
  // reports the missing part.
  return layers_.memory ? layers_.memory->SetPropertyState(id, state) : kZelError_None;
}

ZelError CZelCombinedRecipe::GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) {
  // The id alone picks the layer here; the index only goes on to it.
  return AskLayer(id, 0, [&](auto& layer, auto plain) { return layer.GetPropertyObjectCopy(plain, index, object); });
}

bool CZelCombinedRecipe::HasValue(ZelPropertyID id) {
  const Route route = RouteOf(id);
  // For a flagged id the route proves only that the layer exists, so the layer still has to be
  // asked.
  return route.layer && route.layer->HasValue(route.id);
}

const void* CZelCombinedRecipe::GetValuePointer(ZelPropertyID id) {
  const Route route = RouteOf(id);
  return route.layer ? route.layer->GetValuePointer(route.id) : nullptr;
}

zel::ZelRef<CZelObject> CZelCombinedRecipe::LendObject(ZelPropertyID id) {
  const Route route = RouteOf(id);
  return route.layer ? route.layer->LendObject(route.id) : nullptr;
}

ZelError CZelCombinedRecipe::GetValueMark(ZelPropertyID id, uint32_t* word) {
  return AskLayer(id, 0, [&](auto& layer, auto plain) { return layer.GetValueMark(plain, word); });
}

ZelError CZelCombinedRecipe::GetStateMark(ZelPropertyID id, uint32_t* word) {
  return AskLayer(id, 0, [&](auto& layer, auto plain) { return layer.GetStateMark(plain, word); });
}

ZelError CZelCombinedRecipe::CopyPropertyTo(CZelPropertyContainer& destination, ZelPropertyID id) {
  return AskLayer(id, 0, [&](auto& layer, auto plain) { return layer.CopyPropertyTo(destination, plain); });
}
