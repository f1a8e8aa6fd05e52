// Writing picture files.
#include "api/guard.h"

using namespace zel;

ZelError ZelEncodeImage(ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format, uint32_t quality,
                        const ZelWChar* path) {
  return Forward(Row("ZelEncodeImage"), &CZelCore::EncodeImage, image, thumbnail, format, quality, path);
}

ZelError ZelEncodeImageEx(ZelHandle source, ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format,
                          uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                          const ZelWChar* path) {
  return Forward(Row("ZelEncodeImageEx"), &CZelCore::EncodeImageEx, source, image, thumbnail, format, quality, exifFlag,
                 exifSize, exif, path);
}
