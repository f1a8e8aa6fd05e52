/*
 * Binds an optional GPU module to the library. At load it collects the module's functions, starts
 * it and gives it callbacks through which it reads properties, image details, list items and
 * lookup tables and has its result image made. Once both start calls succeed, the function table
 * is kept in `gpu`, and the functions below the namespace consult that one optional before they
 * call the module. A develop request goes out as handles, and the image that comes back is checked
 * before a caller sees it.
 */
#include "modules/gpu_module.h"

#include <optional>

#include "core/list.h"
#include "image/picture_operations.h"
#include "modules/own_module.h"
#include "os/module_table.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// The members stand in the order of kNames, since os::FillTable gets just the names and this
// struct to pair them by. A new function needs its place in both.
struct Entries {
  decltype(&ZelCGInitialize) initialize;
  decltype(&ZelCGTerminate) terminate;
  decltype(&ZelCGSetImageHandler) setImageHandler;
  decltype(&ZelCGIsSupportedGPU) isSupported;
  decltype(&ZelCGCanUseGPUAcceleration) canUse;
  decltype(&ZelCGSuspendGPUAcceleration) suspend;
  decltype(&ZelCGResumeGPUAcceleration) resume;
  decltype(&ZelCGProcessImage) processImage;
};
constexpr const char* kNames[] = {"ZelCGInitialize",
                                  "ZelCGTerminate",
                                  "ZelCGSetImageHandler",
                                  "ZelCGIsSupportedGPU",
                                  "ZelCGCanUseGPUAcceleration",
                                  "ZelCGSuspendGPUAcceleration",
                                  "ZelCGResumeGPUAcceleration",
                                  "ZelCGProcessImage"};

std::optional<Entries> gpu;  // changes at start and end only

// ---- what the module calls ----

uint32_t GetState(ZelHandle object, uint32_t id, uint32_t* state) {
  if (!object) return kZelError_CallbackObject;
  return Guarded([=] { return ObjectOf(object)->GetPropertyState(id, state); });
}

// Null arguments count as nothing to do: the answer is no error and nothing is written. A handle
// of another kind of object is an error.
uint32_t GetDetail(ZelHandle handle, ZelImageDetail* detail) {
  if (!handle || !detail) return kZelError_None;
  const auto* image = As<CZelImage>(ObjectOf(handle));
  if (!image) return kZelError_CallbackObject;
  *detail = ImageDetailOf(*image);
  return kZelError_None;
}

uint32_t GetListItem(ZelHandle handle, uint32_t index, ZelHandle* item) {
  if (!handle || !item) return kZelError_None;
  const auto* list = As<CZelList>(ObjectOf(handle));
  if (!list) return kZelError_CallbackObject;
  *item = HandleOf(list->Item(index));
  return kZelError_None;
}

uint32_t CreateImage(tagZelSize size, const tagZelRect* valid, uint32_t colorModel, uint32_t pixelOrder,
                     uint32_t bitsPerSample, uint32_t aligned, ZelHandle* handle) {
  if (!valid || !handle) return kZelError_NullPointer;
  // Guarded wraps the work because creating an image can throw, and an exception should not travel
  // into the module. Detach gives the reference away with the handle, so the image outlives this
  // call; ZelGpuProcessImage adopts it when the module returns it as its result.
  return Guarded([&] {
    auto image = CZelImage::Create(size, colorModel, pixelOrder, aligned != 0, bitsPerSample);
    image->SetValidRect(*valid);
    *handle = HandleOf(image.Detach());
    return kZelError_None;
  });
}

// The module gets bare pointers into the cached data of the run, not copies, so they depend on the
// cache slots keeping that data.
uint32_t GetTables(ZelHandle handle, ZelCGTables* tables) {
  const auto* run = As<CZelPropertyServer>(ObjectOf(handle));
  if (!run || !tables) return kZelError_CallbackObject;
  CZelProcessData* process = run->processData();
  if (!process) return kZelError_DataMissing;
  // Answers null for a slot that is empty or holds something other than CZelData, so a missing
  // table shows as a null pointer and not as an error here.
  const auto table = [process](ZelCacheSlot first, size_t channel = 0) -> const void* {
    const auto* data = process->curveSlot(first, channel).object<CZelData>();
    return data ? data->data() : nullptr;
  };
  ZelCGTables& t = *tables;
  t.coarseTone = table(ZelCacheSlot::PreviewToneTable), t.tone = table(ZelCacheSlot::ToneTable);
  t.coarseGain = table(ZelCacheSlot::PreviewGainTable), t.gain = table(ZelCacheSlot::GainTable);
  t.coarseDepth = table(ZelCacheSlot::GainRecordB), t.depth = table(ZelCacheSlot::DepthTable);
  t.coarseChroma = table(ZelCacheSlot::GainRecordC), t.chroma = table(ZelCacheSlot::ChromaTable);
  for (size_t channel = 0; channel < 4; ++channel) {
    t.coarseUserCurves[channel] = table(ZelCacheSlot::PreviewUserCurve, channel);
    t.userCurves[channel] = table(ZelCacheSlot::UserCurve, channel);
  }
  // Tone, depth and chroma must each be there in coarse or full form; gain and user curves may be
  // missing. With `tone`, `coarseDepth` and `chroma` set the answer is kZelError_None; without
  // both chroma tables it is kZelError_NoInputImage, though the other pointers are filled in
  // already.
  const bool complete = (t.coarseTone || t.tone) && (t.coarseDepth || t.depth) && (t.coarseChroma || t.chroma);
  return complete ? kZelError_None : kZelError_NoInputImage;
}

// A question that fails counts as 0, even when the module wrote an answer before failing.
uint32_t Ask(uint32_t (*question)(uint32_t*)) {
  uint32_t answer = 0;
  return question(&answer) == 0 ? answer : 0;
}

}  // namespace

void ZelLoadGpuPlugin(ZelCGGetData getData) {
  auto module = LoadOwnModule(u"Extension/ZelCoreG.so");
  Entries found;
  if (!os::FillTable(module, kNames, found)) return;
  module.Keep();  // even a failed start may leave threads of its own
  // The handlers are set after initialize has succeeded, and `gpu` is filled after both. If either
  // fails, the host behaves as if there were no module.
  if (found.initialize() == 0 &&
      found.setImageHandler(getData, &GetState, &GetDetail, &GetListItem, &CreateImage, &GetTables) == 0)
    gpu = found;
}

void ZelUnloadGpuPlugin() {
  if (gpu) gpu->terminate();
  gpu.reset();
}

bool ZelIsGpuSwitchedOn() { return gpu && ZelGetSystemSettingC0001() != 0; }

uint32_t ZelIsSupportedGpu() { return gpu ? Ask(gpu->isSupported) : 0; }
uint32_t ZelCanUseGpuAcceleration() { return ZelIsGpuSwitchedOn() ? Ask(gpu->canUse) : 0; }
// While the GPU is off, suspend and resume answer 0, which is no error, so callers need not ask
// first.
ZelError ZelSuspendGpuAcceleration() { return static_cast<ZelError>(ZelIsGpuSwitchedOn() ? gpu->suspend() : 0); }
ZelError ZelResumeGpuAcceleration() { return static_cast<ZelError>(ZelIsGpuSwitchedOn() ? gpu->resume() : 0); }

ZelError ZelGpuProcessImage(CZelPropertyServer& run, CZelImage& source, tagZelSize size, ZelRef<CZelImage>& output) {
  output = nullptr;
  if (!ZelIsGpuSwitchedOn()) return kZelError_NotProvided;
  const tagZelRect whole{0, 0, static_cast<int32_t>(source.width), static_cast<int32_t>(source.height)};
  ZelHandle handle = nullptr;
  const auto error = static_cast<ZelError>(gpu->processImage(HandleOf(&run), HandleOf(&source), &whole, size, &handle));
  // Adopted before the error is looked at, so that an image written by a failing call is released
  // too.
  const auto made = ZelRef<CZelObject>::Adopt(ObjectOf(handle));
  // After 44 the photo would count as damaged and lose its settings; 5 is for a host that stops.
  if (error == kZelError_NotAnImage || error == kZelError_Stopped) return kZelError_NotProvided;
  if (error != kZelError_None) return error;
  auto* image = As<CZelImage>(made.get());
  // The result must match the request exactly: for a size of 3000 by 2000 an image of 3000 by
  // 1999, or one of 8 bits, is refused. Callers may therefore rely on size and depth, but must
  // still look at colorModel, as both RGB and BGR pass.
  if (!image || image->width != size.width || image->height != size.height || image->bitsPerSample != 16 ||
      (image->colorModel != kZelColorModel_RGB && image->colorModel != kZelColorModel_BGR))
    return kZelError_InvalidObject;
  // Takes a second reference, because `made` drops its own on return.
  output = ZelRef<CZelImage>::Retain(image);
  return kZelError_None;
}
