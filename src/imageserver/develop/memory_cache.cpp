// How much of its work a photo keeps between requests: 0 nothing, 1 what is small, 2 everything.
#include "imageserver/image_server.h"

using namespace zel;

ZelError CZelImageServer::SetMemoryCacheLevel(uint32_t level) {
  const LockScope scope(*lock);
  modes.memoryCacheLevel = level;
  return kZelError_None;
}

void CZelImageServer::ApplyMemoryCacheLevel() {
  const LockScope scope(*lock);
  if (modes.memoryCacheLevel == 0) {
    kept.decoded->Drop();
    kept.shrinkImage = nullptr;
  }
  if (process) process->ReleaseCachedData(modes.memoryCacheLevel);
  // The filter that the file holds stays: on a machine without restoration data nothing could make it again.
  if (modes.memoryCacheLevel != 2) memory->ResetIfHeld(kZelPropertyRestorationFilter);
}

// Releases as much as a cache level would, once.
ZelError CZelImageServer::ReleaseCache(uint32_t level) {
  const LockScope scope(*lock);
  const uint32_t chosen = modes.memoryCacheLevel;
  if (level <= 2) modes.memoryCacheLevel = level;
  if (level < 2) kept.decoded->Drop();
  ApplyMemoryCacheLevel();
  modes.memoryCacheLevel = chosen;
  return kZelError_None;
}
