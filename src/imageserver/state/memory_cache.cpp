#include "imageserver/state/memory_cache.h"

namespace zel {
namespace {

void KeepOnly(PhotoState& photo, uint32_t level) {
  if (level == 0) {
    photo.kept.decoded->Drop();
    photo.kept.shrinkImage = nullptr;
  }
  if (photo.process) photo.process->ReleaseCachedData(level);
  // The filter that the file holds stays: on a machine without restoration data nothing could make it again.
  if (level != 2) photo.memory->ResetIfHeld(kZelPropertyRestorationFilter);
}

}  // namespace

ZelError SetMemoryCacheLevel(PhotoState& photo, uint32_t level) {
  const LockScope scope(*photo.lock);
  photo.modes.memoryCacheLevel = level;
  return kZelError_None;
}

ZelError ReleaseCache(PhotoState& photo, uint32_t level) {
  const LockScope scope(*photo.lock);
  if (level == 1) photo.kept.decoded->Drop();
  KeepOnly(photo, level <= 2 ? level : photo.modes.memoryCacheLevel);
  return kZelError_None;
}

void ApplyMemoryCacheLevel(PhotoState& photo) { KeepOnly(photo, photo.modes.memoryCacheLevel); }

}  // namespace zel
