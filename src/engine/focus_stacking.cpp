// Focus stacking: handles become pictures, and outputs are handed out when a step has succeeded.
#include "engine/core.h"
#include "engine/handles.h"
#include "engine/property_access.h"
#include "hdr/stacking/series_photos.h"
#include "hdr/stacking/stacking_steps.h"
#include "image/image_array.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// Null for a null handle; throws 7 for an object of another kind.
template <class T>
ZelRef<T> Optional(ZelHandle handle) {
  const Given<T> given(handle);
  if (given.wrong) throw CZelException(kZelError_NotSupported);
  return given.kept;
}

CZelImage::Ref ImageOf(ZelHandle handle) { return Optional<CZelImage>(handle); }

ZelError HandOutBoth(CZelImage::Ref first, ZelHandle* firstOut, CZelImage::Ref second, ZelHandle* secondOut) {
  HandOut(std::move(first), firstOut);
  HandOut(std::move(second), secondOut);
  return kZelError_None;
}

}  // namespace

ZelError CZelCore::CanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback,
                                    void* context) {
  if (!imageServer || !other) return kZelError_NullPointer;
  const auto first = ZelRef<CZelObject>::Retain(ObjectOf(imageServer)),
             second = ZelRef<CZelObject>::Retain(ObjectOf(other));
  const StackingProgress progress{callback, context};
  progress.Tell(0);
  Check(CanBeStackedTogether(*first, *second));
  progress.Tell(100);
  return kZelError_None;
}

ZelError CZelCore::FSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t, uint64_t) {
  if (!handler) return kZelError_NullPointer;
  const auto photos = Optional<CZelImageServerArray>(imageServers);
  StartSeries(*handler, photos && AreOneSeries(photos->items()) ? SeriesState::kOneSeries : SeriesState::kAnyShots);
  return kZelError_None;
}

ZelError CZelCore::FSterminateHandler(ZelFSHandler* handler) {
  if (handler) EndSeries(*handler);
  return kZelError_None;
}

ZelError CZelCore::FSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                                       ZelHandle* aligned, ZelProgressCallback callback, void* context) {
  if (!reference || !image || !handler || !adjusted || !aligned) return kZelError_NullPointer;
  const RegisteredShot shot = RegisterShot(*handler, *ImageOf(reference), *ImageOf(image), {callback, context});
  return HandOutBoth(shot.adjusted, adjusted, shot.aligned, aligned);
}

ZelError CZelCore::FSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle best,
                                        ZelHandle* newBest, ZelProgressCallback callback, void* context) {
  if (!handler || !image || !mask || !newBest) return kZelError_NullPointer;
  const SharpPlaces places =
      FindSharpPlaces(*handler, *ImageOf(image), Optional<CZelImage>(best).get(), {callback, context});
  return HandOutBoth(places.mask, mask, places.best, newBest);
}

ZelError CZelCore::FSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle stack, ZelHandle aligned,
                                  ZelHandle* combined, ZelProgressCallback callback, void* context) {
  if (!handler || !mask || !aligned || !combined) return kZelError_NullPointer;
  HandOut(
      CombineShot(*handler, *ImageOf(mask), Optional<CZelImage>(stack).get(), *ImageOf(aligned), {callback, context}),
      combined);
  return kZelError_None;
}

ZelError CZelCore::FSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped) {
  if (!handler || !image || !cropped) return kZelError_NullPointer;
  HandOut(CropToCommonArea(*handler, *ImageOf(image)), cropped);
  return kZelError_None;
}

ZelError CZelCore::FSAllocCacheObject(ZelHandle* cache) {
  if (!cache) return kZelError_NullPointer;
  HandOut(MakeZel<CZelFocusStackingCache>(), cache);
  return kZelError_None;
}

ZelError CZelCore::FSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler) {
  if (!cache || !handler) return kZelError_NullPointer;
  Optional<CZelFocusStackingCache>(cache)->SetParam(*handler);
  return kZelError_None;
}

ZelError CZelCore::FSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache) {
  if (!cache || !handler) return kZelError_NullPointer;
  Optional<CZelFocusStackingCache>(cache)->GetParam(*handler);
  return kZelError_None;
}

ZelError CZelCore::FSRetouchRegistration(ZelHandle stack, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                                         ZelHandle* aligned, uint32_t index, ZelProgressCallback callback,
                                         void* context) {
  if (!stack || !image || !handler || !adjusted || !aligned) return kZelError_NullPointer;
  const RegisteredShot shot = RegisterShotAgain(*handler, index, *ImageOf(stack), *ImageOf(image), {callback, context});
  return HandOutBoth(shot.adjusted, adjusted, shot.aligned, aligned);
}

// What differs from shot to shot, or depends on where things lie, is taken out of the settings.
ZelError CZelCore::FSAdjustRecipe(ZelHandle imageServer) {
  if (!imageServer) return kZelError_NullPointer;
  const auto server = Optional<CZelImageServer>(imageServer);
  CZelImageServer& photo = *server;
  const LockScope scope(*photo.lock);  // other threads see, save and undo all of it or nothing
  const auto set = [&](ZelPropertyID id, const auto& value) {
    return ZelSetPropertyDataImpl(photo, id, 0, sizeof value, &value);
  };
  const auto switchOff = [&](ZelPropertyID id) { Check(ZelSetPropertyStateImpl(photo, id, 0)); };

  for (const ZelPropertyID id :
       {kZelPropertyCopyStampActive, kZelPropertyDustDeleteActive, kZelPropertyPartAdjustmentState})
    Check(RevertRecipeItemToCaptured(imageServer, id));
  Check(set(prop::FineRotation, 0.0));
  switchOff(prop::ColorMoireReduction);
  for (ZelPropertyID id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    Check(set(id, ZelHueAxisChange{}));
  const auto takeOut = [&](const auto& property, uint32_t value) {  // where the camera has it
    const ZelError error = set(property, value);
    if (error != kZelError_NotSupported) Check(error);
    return error == kZelError_None;
  };
  if (takeOut(prop::AutoBrightness, kNoValue)) switchOff(prop::AutoBrightness);

  uint32_t kind = 0;
  Check(ZelGetPropertyDataImpl(photo, prop::FileKind, 0, sizeof kind, &kind));
  if (kind < kZelFileKind_OR2 || kind > kZelFileKind_RAWMovie) return kZelError_None;
  Check(set(prop::Shadow, 0.0));
  Check(set(prop::Highlight, 0.0));
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>) switchOff(id);
  takeOut(prop::RawSizeCode, 1);
  return kZelError_None;
}
