// The host of the legacy engine (plugin_api/legacy_engine.h), and CZel3EngineModel, the model object of the cameras
// that it develops. It is loaded and ended with the model plug-ins.
#pragma once

#include "core/stream.h"
#include "image/image.h"
#include "modules/module_handle.h"
#include "plugin_api/legacy_engine.h"
#include "run/model_object.h"

namespace zel {

void LoadLegacyEngine();
void UnloadLegacyEngine();
bool LegacyEngineSupports(uint32_t model);

}  // namespace zel

void ZelZ3ESetImageHandler(Z3EGetData getData, Z3EGetSize getSize, Z3EGetState getState,
                           Z3EGetDetailInformation getDetail, Z3EGetBufferPointer getPointer, Z3ESetData setData);

// Its operations answer the engine's code, and 10 without an engine.
class CZel3EngineModel final : public CZelModelObject {
 public:
  // Has the engine open the file behind `stream`.
  CZel3EngineModel(uint32_t model, CZelStream& stream);

  // With a file of its own in the engine.
  zel::ZelRef<CZelObject> Clone() const override;
  uint32_t engineKind() const override { return 2; }

  ZelError GetGlobalPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError GetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                  void* data) override;
  ZelError SetupParseData(CZelObject& parseData) override;
  ZelError ProcessImage(CZelObject& propertyServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                        kZelProcessLV level, tagZelRect rect, tagZelSize size, CZelImage* input,
                        zel::ZelRef<CZelImage>& output) override;
  // The mosaic as the file holds it, in a picture with room for `allocated`.
  ZelError DecodeRawToImage(CZelObject& propertyServer, tagZelSize size, tagZelSize allocated,
                            zel::ZelRef<CZelImage>& output);

 private:
  ZelError Fill(zel::ZelRef<CZelImage> image, CZelObject& propertyServer, kZelProcessSequenceType sequence,
                tagZelRect rect, CZelImage* input, zel::ZelRef<CZelImage>& output) const;

  const zel::ZelRef<CZelStream> stream_;  // the engine may read its memory for as long as the file is open
  zel::ModuleHandle file_;
};
