/*
 * Loads the camera-model plug-ins of a folder and makes model objects from them. Each usable
 * module becomes a CZelModelCom, which reads the list of supported models once and is asked again
 * whenever an object is wanted. Every plug-in that supports the model is added to the same object;
 * the legacy engine gets its turn if there is none. The rest of the library reaches this through
 * the factory that ZelLoadModelModules sets and ZelUnloadModelModules takes away.
 */
#include "modules/model_plugins.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "core/path.h"
#include "modules/legacy_engine.h"
#include "os/folder.h"
#include "os/module_table.h"
#include "run/model_object.h"

namespace zel {
namespace {

// The container that a plug-in holds is a CZelObject under another type, so the cast back is all
// it takes to find the object. Guarded keeps exceptions from passing into the plug-in.
uint32_t GetContainerProperty(ZelMLContainer* container, uint32_t id, uint32_t index, uint32_t size, void* data) {
  auto* object = reinterpret_cast<CZelObject*>(container);
  if (!object) return kZelError_CallbackObject;
  return Guarded([=] { return object->GetPropertyData(id, index, size, data); });
}

uint32_t SetContainerProperty(ZelMLContainer* container, uint32_t id, uint32_t index, uint32_t size, const void* data) {
  auto* object = reinterpret_cast<CZelObject*>(container);
  if (!object) return kZelError_CallbackObject;
  return Guarded([=] { return object->SetPropertyData(id, index, size, data); });
}

// One loaded plug-in. Its module stays in the process, for model objects that hosts still hold at the end.
class CZelModelCom {
 public:
  // An entry whose query fails is left out, and the rest of the list still counts. If the count is
  // not written, it stays 0 and the plug-in supports nothing.
  explicit CZelModelCom(const ZelMLTable& functions) : functions_(functions) {
    uint32_t count = 0;
    functions_.GetSupportModelCount(&count);
    for (uint32_t i = 0; i < count; ++i) {
      uint32_t kind = 0, model = 0;
      if (functions_.GetSupportModel(i, &kind, &model) == 0) models_.emplace_back(kind, model);
    }
  }
  ~CZelModelCom() { functions_.Terminate(); }

  bool Supports(uint32_t kind, uint32_t model) const {
    return std::find(models_.begin(), models_.end(), std::pair(kind, model)) != models_.end();
  }

  void AddTo(CZelModelObject& object) {
    // Initialize waits until a plug-in is first used for an object. call_once lets several threads
    // create models at the same time and still run it once, before AddPlugin.
    std::call_once(initialised_, [this] { functions_.Initialize(&GetContainerProperty, &SetContainerProperty); });
    int32_t priority = 0;
    functions_.GetPriority(&priority);
    object.AddPlugin(functions_, priority);
  }

 private:
  const ZelMLTable functions_;
  std::once_flag initialised_;
  std::vector<std::pair<uint32_t, uint32_t>> models_;
};

// Changes at start and end only. Never destroyed: when a host exits without stopping the library, the plug-ins' own
// objects are gone before ours, and nobody may call them any more.
auto& plugins = *new std::vector<std::unique_ptr<CZelModelCom>>;

ZelRef<CZelModelObject> CreateModel(uint32_t kind, uint32_t model, CZelObject* context) {
  ZelRef<CZelModelObject> object;
  for (const auto& plugin : plugins) {
    if (!plugin->Supports(kind, model)) continue;
    if (!object) object = MakeZel<CZelModelObject>(static_cast<int32_t>(kind), model);
    plugin->AddTo(*object);
  }
  auto* stream = As<CZelStream>(context);
  // Needs a stream as context, because the legacy model opens its file at once. Without one, or
  // without support, the answer is a null reference.
  if (!object && stream && LegacyEngineSupports(model)) return MakeZel<CZel3EngineModel>(model, *stream);
  return object;
}

// What CZelModelObject::engineKind will answer: a plug-in goes before the legacy engine.
uint32_t EngineKindOf(uint32_t model) {
  const auto lists = [model](const auto& plugin) { return plugin->Supports(CZelModelObject::kRaw, model); };
  // Must agree with CreateModel: 2 if the legacy engine supports the model and no plug-in lists it
  // as kRaw. All other models answer 1, also those that nobody supports.
  return LegacyEngineSupports(model) && std::ranges::none_of(plugins, lists) ? 2 : 1;
}

}  // namespace

void LoadModelPlugins(std::u16string_view folder) {
  std::vector<os::FolderEntry> entries;
  if (os::ListFolder(folder, entries) != os::kSystemError_None) return;
  for (const os::FolderEntry& entry : entries) {
    if (entry.attributes & os::kFileAttribute_Directory || !EqualFolded(ExtensionOf(entry.name), u".so")) continue;
    auto module = os::Module::Load(JoinPath(folder, entry.name));
    ZelMLTable functions;
    // A library that lacks one of the functions is skipped before Keep, and the loop goes on with
    // the next file.
    if (!module || !os::FillTable(module, kZelMLFunctionNames, functions)) continue;
    module.Keep();
    plugins.push_back(std::make_unique<CZelModelCom>(functions));
  }
}

void ZelLoadModelModules() {
  const std::u16string& own = os::OwnFolder();
  // Without a known folder of its own the library loads no plug-ins, but still tries the legacy
  // engine. The factory is set last, when both sources are in place.
  if (!own.empty()) LoadModelPlugins(own + u"Model");
  LoadLegacyEngine();
  SetModelFactory({&CreateModel, &EngineKindOf});
}

void ZelUnloadModelModules() {
  // The factory goes first so that no new model is made while the engines end. Clearing the list
  // then runs Terminate of each plug-in.
  SetModelFactory({});
  UnloadLegacyEngine();
  plugins.clear();
}

}  // namespace zel
