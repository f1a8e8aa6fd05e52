// CZelImageServer, the object behind the handle of an opened photo: its state, its retouching, and the operations that
// all objects have. What else a photo can do are functions on its PhotoState, in the folders beside this file.
// ARCHITECTURE.md tells their order; none of them knows this class.
#pragma once

#include "imageserver/image_server_interface.h"
#include "imageserver/parameters/develop_request.h"
#include "imageserver/retouching/retouching.h"
#include "imageserver/state/photo_state.h"

class CZelImageServer final : public ICZelImageServer, public zel::PhotoState {
 public:
  // Looks at the name of the file only. A null stream, or no memory, gives an object that is not valid.
  explicit CZelImageServer(const CZelStream* source);
  // Of a copy of that state, without an open editing mode.
  explicit CZelImageServer(const PhotoState& other) : PhotoState(other) {}
  zel::ZelRef<CZelObject> Clone() const override;

  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError GetRetainedPropertyObject(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError SetImageType(uint32_t kind) override;
  ZelError GetGroupRecipe(CZelNumberArray& groups, CZelObject& recipe) override;

  bool IsPackage() const override { return facts.package; }
  ZelError GetMemoryRecipe(CZelRecipe& recipe) override;
  ZelError ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect,
                          tagZelSize size, CZelProcessImageInfo* info, Image& image) override;
  ZelError ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence, kZelProcessLV level,
                                   tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image) override;
  // `info` is required here.
  ZelError ProcessImageArrayWithImageArrayEx(CZelImageArray& inputs, kZelProcessSequenceType sequence,
                                             kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                             CZelProcessImageInfo* info, Images& images);

  zel::Retouching retouching{*this};
  // Kept for the host, under the lock; never called.
  ZelFunction eventHandler = nullptr;
  void* eventContext = nullptr;

 private:
  ~CZelImageServer() override = default;

  // Completes a request with the progress callback and the retouching of this photo.
  Image Develop(ZelDevelopRequest request);

  const zel::LiveImageServer live_{this};  // makes the handle known to LiveImageServer::Find
};
