#include "imageserver/state/memory_cache.h"

#include "base/plane_memory.h"

namespace zel {
namespace {

constexpr uint32_t kEverything = 2;

void KeepOnly(PhotoState& photo, uint32_t level) {
  if (level == 0) {
    photo.kept.decoded->Drop();
    photo.kept.shrinkImage = nullptr;
  }
  if (photo.process) photo.process->ReleaseCachedData(level);
  // All other levels drop the filter, also higher ones. Only from the memory recipe: on a machine without restoration
  // data nothing could make the one in the file again.
  if (level != kEverything) photo.memory->ResetIfHeld(kZelPropertyRestorationFilter);
}

}  // namespace

ZelError SetMemoryCacheLevel(PhotoState& photo, uint32_t level) {
  const LockScope scope(*photo.lock);
  photo.modes.memoryCacheLevel = level;
  return kZelError_None;
}

ZelError ReleaseCache(PhotoState& photo, uint32_t level) {
  const LockScope scope(*photo.lock);
  if (level == 1) photo.kept.decoded->Drop();  // which KeepOnly leaves at this level
  KeepOnly(photo, level <= kEverything ? level : photo.modes.memoryCacheLevel);
  if (level == 0) ReturnKeptPlanes();
  return kZelError_None;
}

void ApplyMemoryCacheLevel(PhotoState& photo) { KeepOnly(photo, photo.modes.memoryCacheLevel); }

}  // namespace zel
