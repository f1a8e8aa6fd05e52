/*
 * Passes questions about a camera model on to the function tables of its plug-ins. AddPlugin keeps
 * the list sorted by priority, and the property methods wrap their arguments in a small function
 * that Ask tries on one plug-in after another. New objects come from the factory given to
 * SetModelFactory, which must be set before any model but a plain picture's can be made.
 */
#include "run/model_object.h"

#include <algorithm>

#include "image/image.h"

namespace {

// Both pointers start as null; until they are set, creation gives null and the engine kind is 1.
zel::ModelFactory factory;

// Only relabels the address and takes no reference, so the object must outlive the plug-in call.
ZelMLContainer* ContainerOf(CZelObject& object) { return reinterpret_cast<ZelMLContainer*>(&object); }

}  // namespace

void zel::SetModelFactory(ModelFactory wanted) { factory = wanted; }

zel::ZelRef<CZelModelObject> ZelCreateModelObject(uint32_t kind, uint32_t model, CZelObject* context) {
  if (kind == CZelModelObject::kPicture) return zel::MakeZel<CZelRGBModel>();
  return factory.create ? factory.create(kind, model, context) : nullptr;
}

uint32_t ZelGetModelEngineKind(uint32_t model) { return factory.engineKind ? factory.engineKind(model) : 1; }

// The kind of a CZelRGBModel, -1, turns into 4294967295 here. That is not kPicture, so the request
// goes to the factory. Plug-ins of this object are not copied.
zel::ZelRef<CZelObject> CZelModelObject::Clone() const {
  return ZelCreateModelObject(static_cast<uint32_t>(kind_), model_, nullptr);
}

void CZelModelObject::AddPlugin(const ZelMLTable& functions, int32_t priority) {
  // Finds the first plug-in of lower priority and inserts before it. With 5, 3, 3 in the list, a 4
  // goes right after the 5 and another 3 goes to the end.
  const auto place =
      std::find_if(plugins_.begin(), plugins_.end(), [&](const Plugin& plugin) { return plugin.priority < priority; });
  plugins_.insert(place, {functions, priority});
}

template <class Question>
ZelError CZelModelObject::Ask(Question&& question) const {
  // Stays 1 when there are no plug-ins. When all of them fail, the caller gets the error of the
  // last one asked, which has the lowest priority.
  uint32_t answer = 1;
  for (const Plugin& plugin : plugins_)
    if ((answer = question(plugin.functions)) == 0) break;
  return static_cast<ZelError>(answer);
}

ZelError CZelModelObject::GetGlobalPropertySize(ZelPropertyID id, uint32_t index, uint32_t* type, uint32_t* size) {
  return Ask([=](const ZelMLTable& plugin) { return plugin.GetGlobalPropertySize(id, index, type, size); });
}

ZelError CZelModelObject::GetGlobalPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  return Ask([=](const ZelMLTable& plugin) { return plugin.GetGlobalPropertyData(id, index, size, data); });
}

ZelError CZelModelObject::GetDevelopPropertySize(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t* type,
                                                 uint32_t* size) {
  return Ask([&](const ZelMLTable& plugin) {
    return plugin.GetDevelopPropertySize(ContainerOf(source), id, index, type, size);
  });
}

ZelError CZelModelObject::GetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                                 void* data) {
  return Ask([&](const ZelMLTable& plugin) {
    return plugin.GetDevelopPropertyData(ContainerOf(source), id, index, size, data);
  });
}

ZelError CZelModelObject::SetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                                 void* data) {
  return Ask([&](const ZelMLTable& plugin) {
    return plugin.SetDevelopPropertyData(ContainerOf(source), id, index, size, data);
  });
}

ZelError CZelModelObject::SetupParseData(CZelObject& parseData) {
  return Ask([&](const ZelMLTable& plugin) { return plugin.SetupParseData(ContainerOf(parseData)); });
}

// The base class leaves `output` untouched; a model with its own engine overrides this.
ZelError CZelModelObject::ProcessImage(CZelObject&, kZelImageSrc, kZelProcessSequenceType, kZelProcessLV, tagZelRect,
                                       tagZelSize, CZelImage*, zel::ZelRef<CZelImage>&) {
  return kZelError_NotProvided;
}
