// CZelModelObject, what an opened photo asks about its camera. The answers come from model plug-ins; photos that are no
// RAW files have a CZelRGBModel, which knows nothing.
#pragma once

#include <vector>

#include "core/object.h"
#include "plugin_api/model_plugin.h"

class CZelImage;

class CZelModelObject : public CZelObject {
 public:
  // Kinds of model objects, as plug-ins list them.
  static constexpr uint32_t kRaw = 1;
  static constexpr uint32_t kPicture = 4;

  CZelModelObject(int32_t kind, uint32_t model) : CZelObject(kZelObjectType_Object), kind_(kind), model_(model) {}

  // A new object of the same kind and model; null for a CZelRGBModel.
  zel::ZelRef<CZelObject> Clone() const override;

  // Each asks the plug-ins, the one of the highest priority first, until one answers 0; 1 without any.
  virtual ZelError GetGlobalPropertySize(ZelPropertyID id, uint32_t index, uint32_t* type, uint32_t* size);
  virtual ZelError GetGlobalPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data);
  virtual ZelError GetDevelopPropertySize(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t* type,
                                          uint32_t* size);
  virtual ZelError GetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                          void* data);
  virtual ZelError SetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                          void* data);
  // Adds what the plug-ins know to the values read from a file.
  virtual ZelError SetupParseData(CZelObject& parseData);
  // Develops a whole picture, for models that need an engine of their own; 1: not done.
  virtual ZelError ProcessImage(CZelObject& propertyServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                                kZelProcessLV level, tagZelRect rect, tagZelSize size, CZelImage* input,
                                zel::ZelRef<CZelImage>& output);

  virtual uint32_t GetModelId() const { return model_; }
  // 1 for this engine, 2 for models that need another one.
  virtual uint32_t engineKind() const { return 1; }
  int32_t kind() const { return kind_; }

  // Plug-ins of equal priority are asked in the order in which they were added.
  void AddPlugin(const ZelMLTable& functions, int32_t priority);

 private:
  struct Plugin {
    ZelMLTable functions;  // the module stays in the process, so they never dangle
    int32_t priority;
  };
  template <class Question>
  ZelError Ask(Question&& question) const;

  const int32_t kind_;
  const uint32_t model_;
  std::vector<Plugin> plugins_;
};

class CZelRGBModel final : public CZelModelObject {
 public:
  CZelRGBModel() : CZelModelObject(-1, 0) {}
};

namespace zel {

// What modules/ offers to the rooms below it; start-up sets it. Without it there are no model objects to make.
struct ModelFactory {
  ZelRef<CZelModelObject> (*create)(uint32_t kind, uint32_t model, CZelObject* context) = nullptr;
  uint32_t (*engineKind)(uint32_t model) = nullptr;
};
void SetModelFactory(ModelFactory factory);

}  // namespace zel

// Null when nobody knows the model. The context is the photo's stream, for models that need another engine.
zel::ZelRef<CZelModelObject> ZelCreateModelObject(uint32_t kind, uint32_t model, CZelObject* context);
// The engine that develops this model: 1 this one, 2 another one.
uint32_t ZelGetModelEngineKind(uint32_t model);
// The kind of model object for a file of this kind.
constexpr uint32_t ZelGetModelObjectKind(uint32_t fileKind) {
  return fileKind == kZelFileKind_JPEG || fileKind == kZelFileKind_TIFF || fileKind == kZelFileKind_TIFF16 ||
                 fileKind == kZelFileKind_HEIF
             ? CZelModelObject::kPicture
             : CZelModelObject::kRaw;
}
