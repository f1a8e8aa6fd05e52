// Writing picture files: JPEG and TIFF by the engine's own codec, HEIF with the rating and Exif data of a photo.
#include <algorithm>

#include "core/text.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "image/write_picture.h"
#include "proc/colour/write_heif.h"

using namespace zel;

ZelError CZelCore::EncodeImage(ZelHandle handle, ZelHandle thumbnailHandle, ZelEncodeFormat format, uint32_t quality,
                               const ZelWChar* path) {
  if (!handle || !path) return kZelError_NullPointer;
  if (format == kZelEncodeFormat_HEIF) return kZelError_NotSupported;
  const Given<CZelImage> thumbnail(thumbnailHandle);
  if (thumbnail.wrong) return kZelError_NotSupported;
  return On<CZelImage>(handle, [&](CZelImage& image) {
    ZelComplibEncodeCallbacks callbacks;
    ZelComplibInitEncodeCallback(callbacks, nullptr, 0);
    return ZelComplibEncodeImage(callbacks, &image, thumbnail.object, image.colorSpace, format, std::min(quality, 10u),
                                 std::u16string(ViewOf(path)));
  });
}

ZelError CZelCore::EncodeImageEx(ZelHandle source, ZelHandle handle, ZelHandle thumbnailHandle, ZelEncodeFormat format,
                                 uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                                 const ZelWChar* path) {
  if (!handle) return kZelError_NotInitialized;
  if (format != kZelEncodeFormat_HEIF) return EncodeImage(handle, thumbnailHandle, format, quality, path);
  if (!path) return kZelError_NullPointer;
  const Given<CZelImage> thumbnail(thumbnailHandle);
  if (thumbnail.wrong) return kZelError_NotSupported;
  return On<CZelImage>(handle, [&](CZelImage& image) {
    return WriteHeif(ViewOf(path), ObjectOf(source), image, thumbnail.object,
                     exifFlag == 1 ? ByteView(exif, exifSize) : ByteView());
  });
}
