/*
 * Builds the path of a lens data file, whose name is the id followed by .bin.
 */
#include "lens/lens_data_path.h"

zel::ZelRef<CZelPath> ZelGetLensDataFilePath(const CZelPath* folder, uint32_t fileId) {
  if (!folder || folder->IsEmpty()) return nullptr;
  return folder->CreateAppended(zel::WideNumber(static_cast<int32_t>(fileId)) + u".bin");
}
