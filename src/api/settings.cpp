// Settings of the whole library.
#include "api/guard.h"

using namespace zel;

// Passes settings on to CZelCore, one Forward call for each function. Many of them carry no handle
// and so cannot be limited to one image; the calls for looksets, white balance arrays and the
// refresh of a single image server do name a server. Paths and data go on as the caller's own
// pointers: no text or buffer is copied at this level, and null or a size of zero is not filtered
// out.
ZelError ZelGetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer) {
  return Forward(Row("ZelGetSystemPropertyData"), &CZelCore::GetSystemPropertyData, id, index, size, buffer);
}

ZelError ZelSetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return Forward(Row("ZelSetSystemPropertyData"), &CZelCore::SetSystemPropertyData, id, index, size, data);
}

// The recipe is a handle by value, so the caller brings an existing one to be filled; this call
// cannot hand out a new handle.
ZelError ZelGetSystemRecipe(ZelHandle recipe) {
  return Forward(Row("ZelGetSystemRecipe"), &CZelCore::GetSystemRecipe, recipe);
}

ZelError ZelSetSystemRecipe(ZelHandle recipe) {
  return Forward(Row("ZelSetSystemRecipe"), &CZelCore::SetSystemRecipe, recipe);
}

ZelError ZelSetSystemTemporaryPath(const ZelWChar* path) {
  return Forward(Row("ZelSetSystemTemporaryPath"), &CZelCore::SetSystemTemporaryPath, path);
}

ZelError ZelSetSystemRecipeCommitMode(uint32_t mode) {
  return Forward(Row("ZelSetSystemRecipeCommitMode"), &CZelCore::SetSystemRecipeCommitMode, mode);
}

// Names come before ids, and both are handles of one type. ZelGetAdditionalWhiteBalanceArray keeps
// the same order, so callers can treat the two alike.
ZelError ZelGetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids) {
  return Forward(Row("ZelGetAdditionalLooksetArray"), &CZelCore::GetAdditionalLooksetArray, imageServer, names, ids);
}

ZelError ZelSetLooksetFile(ZelHandle imageServer, const ZelWChar* path) {
  return Forward(Row("ZelSetLooksetFile"), &CZelCore::SetLooksetFile, imageServer, path);
}

ZelError ZelSetSettingsPerLookset(uint32_t flag) {
  return Forward(Row("ZelSetSettingsPerLookset"), &CZelCore::SetSettingsPerLookset, flag);
}

ZelError ZelSetLooksetUserProfile(ZelHandle imageServer, ZelHandle profile) {
  return Forward(Row("ZelSetLooksetUserProfile"), &CZelCore::SetLooksetUserProfile, imageServer, profile);
}

ZelError ZelGetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids) {
  return Forward(Row("ZelGetAdditionalWhiteBalanceArray"), &CZelCore::GetAdditionalWhiteBalanceArray, imageServer,
                 names, ids);
}

ZelError ZelSetClarivexDataPath(const ZelWChar* path) {
  return Forward(Row("ZelSetClarivexDataPath"), &CZelCore::SetClarivexDataPath, path);
}

ZelError ZelRefreshResourceData() { return Forward(Row("ZelRefreshResourceData"), &CZelCore::RefreshResourceData); }

// The counterpart of ZelRefreshResourceData for one image server. A null handle is not turned into
// a call of that wider function.
ZelError ZelRefreshEachResourceData(ZelHandle imageServer) {
  return Forward(Row("ZelRefreshEachResourceData"), &CZelCore::RefreshEachResourceData, imageServer);
}

ZelError ZelSetDDDLogFileOutputFolderpath(const ZelWChar* path) {
  return Forward(Row("ZelSetDDDLogFileOutputFolderpath"), &CZelCore::SetDDDLogFileOutputFolderpath, path);
}

ZelError ZelSetImageLogInfo(uint32_t mode, const ZelWChar* path) {
  return Forward(Row("ZelSetImageLogInfo"), &CZelCore::SetImageLogInfo, mode, path);
}

// Has the same parameter types as ZelSetImageLogInfo, but its number is reserved where the other
// has a mode. It is passed on as given.
ZelError ZelSetImageParameterLogFolder(uint32_t reserved, const ZelWChar* path) {
  return Forward(Row("ZelSetImageParameterLogFolder"), &CZelCore::SetImageParameterLogFolder, reserved, path);
}
