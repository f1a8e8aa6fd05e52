#include "image/open_picture.h"

// Nothing decodes yet, so every entry says that it is not supported.
namespace {
uint32_t ZelComplibNoProgress(uint32_t, uint64_t, uint32_t*) { return 0; }
}  // namespace

void ZelComplibInitDecodeCallback(ZelComplibCallbacks& holder, ZelComplibProgress progress, uint64_t context) {
  holder = {progress ? progress : ZelComplibNoProgress, context};
}

using zel::codec::DecodeRequest;
using Image = zel::ZelRef<CZelImage>;

ZelError ZelComplibDecodeStream(ZelComplibCallbacks&, CZelStream*, uint32_t, const DecodeRequest&, Image&, uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibDecodeMemory(ZelComplibCallbacks&, const void*, uint64_t, uint32_t, const DecodeRequest&, Image&,
                                uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibDecodeFile(ZelComplibCallbacks&, const std::u16string&, uint32_t, const DecodeRequest&, Image&,
                              uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibDecodeStreamDetectKind(ZelComplibCallbacks&, CZelStream*, const DecodeRequest&, Image&, uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibDecodeMemoryDetectKind(ZelComplibCallbacks&, const void*, uint64_t, const DecodeRequest&, Image&,
                                          uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibDecodeFileDetectKind(ZelComplibCallbacks&, const std::u16string&, const DecodeRequest&, Image&,
                                        uint32_t&) {
  return kZelError_NotSupported;
}
ZelError ZelComplibReadImageInfo(CZelStream*, uint32_t, ZelComplibImageInfo&) { return kZelError_NotSupported; }
