// Looksets, white-balance modes and camera data of one photo.
#include "colour/profiles/profile.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "imageserver/services/services.h"

using namespace zel;

namespace {

// Lets a photo append to two arrays of the host: names and ids.
ZelError FillArrays(ZelHandle imageServer, ZelHandle namesHandle, ZelHandle idsHandle,
                    ZelError (*operation)(PhotoState&, CZelWCHARArray&, CZelNumberArray&)) {
  // Both arrays are resolved before the photo is asked, so a handle that is refused ends the call
  // with nothing appended. std::ref keeps them references on the way through Tell; otherwise the
  // operation could end up with copies and the host's arrays would stay as they were.
  return On<CZelWCHARArray>(namesHandle, [&](CZelWCHARArray& names) {
    return On<CZelNumberArray>(
        idsHandle, [&](CZelNumberArray& ids) { return Tell(imageServer, operation, std::ref(names), std::ref(ids)); });
  });
}

}  // namespace

// The prefix zel:: picks the free function that does the work; the bare name would mean this
// method.
ZelError CZelCore::GetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids) {
  return FillArrays(imageServer, names, ids, zel::GetAdditionalLooksetArray);
}

ZelError CZelCore::GetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids) {
  return FillArrays(imageServer, names, ids, zel::GetAdditionalWhiteBalanceArray);
}

ZelError CZelCore::SetLooksetFile(ZelHandle imageServer, const ZelWChar* path) {
  return Tell(imageServer, zel::SetLooksetFile, CZelPath(path));
}

// A handle to another type of object is refused, while a null handle goes on as a null profile and
// leaves the decision to the operation.
ZelError CZelCore::SetLooksetUserProfile(ZelHandle imageServer, ZelHandle handle) {
  const Given<CZelProfile> profile(handle);
  if (profile.wrong) return kZelError_NotSupported;
  return Tell(imageServer, zel::SetLooksetUserProfile, profile.object);
}

ZelError CZelCore::RefreshEachResourceData(ZelHandle imageServer) {
  return Tell(imageServer, zel::RefreshEachResourceData);
}
