// The colours of pictures as hosts change them, and the profiles of the working spaces.
#include <algorithm>

#include "colour/profiles/profile_files.h"
#include "colour/profiles/profile_manager.h"
#include "core/memory_stream.h"
#include "core/text.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "proc/colour/image_conversions.h"

using namespace zel;

// The bytes come from the working-space profile that the picture's colorSpace selects, not from
// the picture itself. A missing manager or profile data that is not loaded answers NotInitialized,
// a missing profile NullPointer.
ZelError CZelCore::CopyICCProfileDataFromImage(ZelHandle handle, ZelHandle* stream) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    CZelColorProfileManager* manager = CZelColorProfileManager::GetExisting();
    if (!manager) return kZelError_NotInitialized;
    CZelProfile* profile = manager->GetWorkingSpaceProfile(static_cast<int32_t>(image.colorSpace));
    if (!profile) return kZelError_NullPointer;
    const ZelRef<CZelData> data = profile->GetLoadedData();
    if (!data) return kZelError_NotInitialized;
    ZelRef<CZelMemoryStream> copy = ZelNewMemoryStream(data->size());
    // A stream without a buffer counts as out of memory, so the copy below has somewhere to go.
    // The host's handle is set after the copy, and Detach passes the local reference on to it.
    if (!copy || !copy->GetBuffer()) return kZelError_OutOfMemory;
    std::copy_n(data->data(), data->size(), static_cast<uint8_t*>(copy->GetBuffer()));
    *stream = HandleOf(copy.Detach());
    return kZelError_None;
  });
}

ZelError CZelCore::CopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer) {
  const ZelRef<CZelPath> path = ZelGetWorkingSpaceProfileFile(colorSpace);
  if (!path) return kZelError_NullPointer;
  // `length` counts UTF-16 units, not bytes. Clearing comes first, so whatever the path does not
  // cover is zero; without a profile file the buffer stays as it was.
  std::fill_n(buffer, length, u'\0');
  return CopyText(path->view(), buffer, length) ? kZelError_None : kZelError_SizeMismatch;
}

ZelError CZelCore::ApplySimulationProfile(ZelHandle handle, uint32_t intent, const ZelWChar* path) {
  // The namespace has to be written out, because inside the class the plain name finds this member
  // before the free function.
  return On<CZelImage>(handle,
                       [&](CZelImage& image) { return zel::ApplySimulationProfile(image, intent, ViewOf(path)); });
}

ZelError CZelCore::ApplyDeviceProfile(ZelHandle handle, uint32_t intent, const ZelWChar* path) {
  // Shares its work with ApplyMonitorProfile; the last argument, 0 here and 1 there, is the
  // difference, so a change to ApplyOutputProfile reaches both.
  return On<CZelImage>(handle, [&](CZelImage& image) { return ApplyOutputProfile(image, intent, ViewOf(path), 0); });
}

ZelError CZelCore::ApplyMonitorProfile(ZelHandle handle, uint32_t intent, const ZelWChar* path) {
  return On<CZelImage>(handle, [&](CZelImage& image) { return ApplyOutputProfile(image, intent, ViewOf(path), 1); });
}

ZelError CZelCore::ConvertImageColorSpace(ZelHandle handle, ZelColorSpace colorSpace) {
  return On<CZelImage>(handle, [&](CZelImage& image) { return ConvertColorSpace(image, colorSpace); });
}

ZelError CZelCore::ConvertImageHDRProcessMode(ZelHandle handle, uint32_t mode) {
  return On<CZelImage>(handle, [&](CZelImage& image) { return ConvertHDRProcessMode(&image, mode); });
}
