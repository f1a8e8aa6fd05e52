/*
 * Passes the calls on an opened photo to functions that work on its PhotoState. Reads and writes
 * of a value or a state first ask the retouching whether an open editor holds that id. If one
 * does, it answers, and a successful write is then committed to the photo; otherwise the photo
 * itself is read or written. The developing calls gather their arguments in a ZelDevelopRequest,
 * which gets the retouching of this photo and goes to RunProcessImage or its form for arrays.
 */
#include "imageserver/image_server.h"

#include "base/bytes.h"
#include "imageserver/develop/image_arrays.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/settings/as_captured.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"

using namespace zel;

CZelImageServer::CZelImageServer(const CZelStream* source) : PhotoState(source) {
  // A constructor has no error code to return, so an empty stream is turned into the mark of an
  // object that is not valid.
  if (!stream) Invalidate();
}

// The reference to PhotoState selects the constructor that takes a state alone, so the copy gets
// retouching of its own, bound to itself. The progress callback is handed over by hand, while the
// event handler and its context start as null in the copy. The lock is held throughout, so that no
// other thread that takes it changes the state halfway.
ZelRef<CZelObject> CZelImageServer::Clone() const {
  const LockScope scope(*lock);
  const PhotoState& state = *this;
  auto copy = MakeZel<CZelImageServer>(state);
  copy->progress = progress;
  return copy;
}

// The prefix zel:: is needed: without it the name would find this member, which takes one
// argument, and not the function on the state.
ZelError CZelImageServer::GetMemoryRecipe(CZelRecipe& recipe) { return zel::GetMemoryRecipe(*this, recipe); }

// ---- properties ----
// While part adjustments are open, their editing server answers for the settings of the selected group. The lock keeps
// it open until the answer is complete. Functions of zel:: that are called without the lock take it themselves.

ZelError CZelImageServer::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  const LockScope scope(*lock);
  if (CZelObject* editor = retouching.EditorThatHolds(id)) return editor->GetPropertySize(id, index, valueType, size);
  return ReadPropertySize(*this, id, index, valueType, size);
}

ZelError CZelImageServer::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  const LockScope scope(*lock);
  if (CZelObject* editor = retouching.EditorThatHolds(id)) return editor->GetPropertyData(id, index, size, data);
  return ReadProperty(*this, id, index, size, data);
}

// GetPropertySize takes the lock again while it is held here, so the lock has to let the same
// thread in twice. The type is asked first, and a value that is not an object is refused before
// the recipes are searched for one.
ZelError CZelImageServer::GetRetainedPropertyObject(ZelPropertyID id, uint32_t index, ZelRef<CZelObject>& object) {
  const LockScope scope(*lock);
  uint32_t type = 0, size = 0;
  if (const ZelError error = GetPropertySize(id, index, &type, &size); error != kZelError_None) return error;
  if (type != CZelAnyValue::kObject) return kZelError_NotSupported;
  // An editing server holds no objects, so the object is one of the photo.
  object = CZelCombinedRecipe(layers()).LendObject(id);
  return object ? kZelError_None : kZelError_NotSupported;
}

ZelError CZelImageServer::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  const LockScope scope(*lock);
  if (CZelObject* editor = retouching.EditorThatHolds(id)) return editor->GetPropertyState(id, state);
  return ReadPropertyState(*this, id, state);
}

// Hosts know it so: HasPropertyData and IsPropertyDefaultValue tell of the photo alone, also while part adjustments are
// open.
ZelError CZelImageServer::HasPropertyData(ZelPropertyID id, uint32_t* has) {
  const LockScope scope(*lock);
  return CZelCombinedRecipe(layers()).HasPropertyData(id, has);
}

ZelError CZelImageServer::IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) {
  return zel::IsPropertyDefaultValue(*this, id, isDefault);
}

ZelError CZelImageServer::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  const LockScope scope(*lock);
  // Committing comes only after the editor took the value. If it refuses, its error goes back to
  // the host and CommitEdits is not called.
  if (CZelObject* editor = retouching.EditorThatHolds(id)) {
    const ZelError error = editor->SetPropertyData(id, index, size, data);
    return error == kZelError_None ? retouching.CommitEdits() : error;
  }
  const ZelError error = WriteProperty(*this, id, index, size, data);
  // The retouching turns only once the photo has accepted the quarter turn, so that a refused one
  // cannot leave the two in different orientations.
  if (error == kZelError_None && id == kZelPropertyQuarterTurn) retouching.FollowQuarterTurn(LoadAs<uint32_t>(data));
  return error;
}

ZelError CZelImageServer::SetPropertyState(ZelPropertyID id, uint32_t state) {
  const LockScope scope(*lock);
  if (CZelObject* editor = retouching.EditorThatHolds(id)) {
    const ZelError error = editor->SetPropertyState(id, state);
    return error == kZelError_None ? retouching.CommitEdits() : error;
  }
  return WritePropertyState(*this, id, state);
}

ZelError CZelImageServer::SetImageType(uint32_t kind) { return zel::SetImageType(*this, kind); }

// An object that is not a recipe makes the cast give null, which is answered as not supported.
ZelError CZelImageServer::GetGroupRecipe(CZelNumberArray& groups, CZelObject& object) {
  auto* recipe = As<CZelRecipe>(&object);
  return recipe ? zel::GetGroupRecipe(*this, groups, *recipe) : kZelError_NotSupported;
}

// ---- pictures ----

CZelImageServer::Image CZelImageServer::Develop(ZelDevelopRequest request) {
  // The request came by value, so what is filled in here does not show in the caller's own.
  request.progress = progress;  // the callback that the host has set for the photo
  request.retouching = &retouching;
  return RunProcessImage(*this, request);
}

ZelError CZelImageServer::ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level,
                                         tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image) {
  // RunProcessImage returns the picture and no error code, so kZelError_None below says only that
  // it returned.
  image =
      Develop({.source = source, .sequence = sequence, .level = level, .rect = rect, .outputSize = size, .info = info});
  return kZelError_None;
}

ZelError CZelImageServer::ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence,
                                                  kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                  CZelProcessImageInfo* info, Image& image) {
  // The caller names no source: the picture that is handed in carries it, and it has to be right
  // there before the call.
  const auto source = static_cast<kZelImageSrc>(input.imageSource);
  image = Develop({.source = source,
                   .sequence = sequence,
                   .level = level,
                   .rect = rect,
                   .outputSize = size,
                   .input = &input,
                   .info = info});
  return kZelError_None;
}

ZelError CZelImageServer::ProcessImageArrayWithImageArrayEx(CZelImageArray& inputs, kZelProcessSequenceType sequence,
                                                            kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                            CZelProcessImageInfo* info, Images& images) {
  // The two calls for a single picture pass a null `info` on unchecked; this one refuses it before
  // any developing starts, and `images` stays as it was.
  if (!info) return kZelError_NullPointer;  // hosts know it so
  // Develop runs a single picture and so cannot be used for an array; the retouching is therefore
  // put into the request here.
  const ZelDevelopRequest request{
      .sequence = sequence, .level = level, .rect = rect, .outputSize = size, .info = info, .retouching = &retouching};
  images = RunProcessImageArray(*this, request, inputs);
  return kZelError_None;
}
