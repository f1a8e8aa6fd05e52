// Opens picture files (JPEG, TIFF) and the compressed pictures inside RAW files as CZelImage. The develop servers and
// whoever needs the size of a JPEG without decoding it come here.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ZelCore.h"
#include "codec/decode_request.h"
#include "core/object.h"

class CZelImage;
class CZelStream;

// Hears of every finished band; an answer other than 0 ends the call with that code, a set `cancel` with 5.
using ZelComplibProgress = uint32_t (*)(uint32_t percent, uint64_t context, uint32_t* cancel);

struct ZelComplibCallbacks {
  ZelComplibProgress progress = nullptr;  // never null once initialised
  uint64_t context = 0;
  uint32_t postFilter = 0;  // non-zero: baseline pictures are decoded with the block-noise filter
  uint32_t sampling = 0;    // of the last embedded frame: 0x221111, 0x211111, or 0
};

namespace zel {

void ZelComplibInitDecodeCallback(ZelComplibCallbacks& holder, ZelComplibProgress progress, uint64_t context);

// The kind that a file name promises, 0 for none that we know.
uint32_t GetFileKindByExtension(std::u16string_view path);

// `reduction` halves the sides that many times. `kind` is a ZelFileKind; 16 and 17 are TIFF with 8 and 16 bits. The
// image is null when the source has none to offer.
ZelError ZelComplibDecodeStream(ZelComplibCallbacks& holder, CZelStream* stream, uint32_t reduction,
                                const codec::DecodeRequest& request, ZelRef<CZelImage>& image, uint32_t& kind);
ZelError ZelComplibDecodeMemory(ZelComplibCallbacks& holder, const void* data, uint64_t length, uint32_t reduction,
                                const codec::DecodeRequest& request, ZelRef<CZelImage>& image, uint32_t& kind);
ZelError ZelComplibDecodeFile(ZelComplibCallbacks& holder, const std::u16string& path, uint32_t reduction,
                              const codec::DecodeRequest& request, ZelRef<CZelImage>& image, uint32_t& kind);

// The second picture of the source: the thumbnail.
ZelError ZelComplibDecodeStreamDetectKind(ZelComplibCallbacks& holder, CZelStream* stream,
                                          const codec::DecodeRequest& request, ZelRef<CZelImage>& image,
                                          uint32_t& kind);
ZelError ZelComplibDecodeMemoryDetectKind(ZelComplibCallbacks& holder, const void* data, uint64_t length,
                                          const codec::DecodeRequest& request, ZelRef<CZelImage>& image,
                                          uint32_t& kind);
ZelError ZelComplibDecodeFileDetectKind(ZelComplibCallbacks& holder, const std::u16string& path,
                                        const codec::DecodeRequest& request, ZelRef<CZelImage>& image, uint32_t& kind);

}  // namespace zel

struct ZelComplibImageInfo {
  uint32_t components = 0, width = 0, height = 0, bits = 0;
};
// Of the main picture (0) or the thumbnail (1) of a JPEG, in full size, without decoding it. 44 when there is none.
ZelError ZelComplibReadImageInfo(CZelStream* stream, uint32_t index, ZelComplibImageInfo& info);
