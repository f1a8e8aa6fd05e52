// The set of properties that one develop run works with: what the request asked for, copies of the picture's settings
// and a process data of its own. Steps read everything here; what they write never reaches the picture's settings.
#pragma once

#include "core/stream.h"
#include "image/image.h"
#include "property/combined_recipe.h"
#include "property/parse_data.h"
#include "property/recipe.h"
#include "run/process_data.h"
#include "run/run_values.h"

namespace zel {
class StageRun;
}

// Not final: tests put a set of plain values in its place.
class CZelPropertyServer : public ICZelPropertyContainer {
 public:
  // What a run starts from. Stream and parse data are required.
  struct Source {
    CZelStream* stream = nullptr;
    CZelPropertyContainer* memory = nullptr;
    CZelPropertyContainer* file = nullptr;
    CZelPropertyContainer* atCapture = nullptr;
    CZelPropertyContainer* defaults = nullptr;  // answers ids with kZelPropertyIDForwardFlag
    CZelPropertyContainer* parse = nullptr;
    zel::ZelRef<CZelData> lensData;
  };

  CZelPropertyServer() : ICZelPropertyContainer(kZelObjectType_PropertyServer) {}
  explicit CZelPropertyServer(const Source& source, const zel::RunValues& values = {});

  zel::ZelRef<CZelObject> Clone() const override;
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;
  bool HasValue(ZelPropertyID id) override;
  const void* GetValuePointer(ZelPropertyID id) override;

  // Between the captured picture and the developed one, as the host sees it.
  ZelError ConvertAtCapturePointToRecipePoint(tagZelFPoint point, tagZelFPoint* result);
  ZelError ConvertRecipePointToAtCapturePoint(tagZelFPoint point, tagZelFPoint* result);

  ZelLayers layers() const { return {memory_.get(), file_.get(), atCapture_.get(), parse_.get(), process_.get()}; }
  CZelStream* stream() const { return stream_.get(); }
  CZelPropertyContainer* parseData() const { return parse_.get(); }
  CZelProcessData* processData() const { return process_.get(); }

  // Data of the special plug-in that travel with the run.
  void SetAttachedObject(const CZelObject* object);
  CZelObject* attachedObject() const { return attached_.get(); }

  const zel::RunValues& values = values_;
  zel::RunProgress reports;
  zel::ZelRef<CZelObject> imageArray;  // a CZelImageArray that comes with the request, or null
  zel::ZelRef<CZelImage> shrinkImage;  // the whole source, small, for the steps that judge its lighting; never changed

 protected:
  zel::RunValues values_;

 private:
  friend class zel::StageRun;

  zel::ZelRef<CZelStream> stream_;
  zel::ZelRef<CZelPropertyContainer> memory_, file_, atCapture_, defaults_, parse_;
  zel::ZelRef<CZelProcessData> process_;
  zel::ZelRef<CZelObject> attached_;
};

namespace zel {

// What the request of a run asks for; the neutral values where settings come from anything but a property server.
inline const RunValues& RunValuesOf(const CZelObject& source) {
  static const RunValues neutral;
  const auto* server = dynamic_cast<const CZelPropertyServer*>(&source);
  return server ? server->values : neutral;
}

}  // namespace zel
