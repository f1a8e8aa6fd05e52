// From an opened picture file to a CZelImage: the roads that the decode entries choose between. They throw; a file that
// does not decode is 44, whatever the codec's reason; only lack of memory stays 3.
#pragma once

#include <string>

#include "base/bytes.h"
#include "codec/files/exif_reader.h"
#include "image/image.h"
#include "image/open_picture.h"

namespace zel::image {

struct Source {
  std::u16string path;  // empty: memory
  ByteView memory;
  uint64_t end = UINT64_MAX;  // of the pictures in a file
};

inline void Require(codec::CodecStatus status) {
  if (status == codec::kCodecOutOfMemory) throw CZelException(kZelError_OutOfMemory);
  if (codec::Failed(status)) throw CZelException(kZelError_NotAnImage);
}

codec::ExifReader OpenReader(const Source& source);

// Picture `index` of a file with its sides halved `reduction` times; null when there is no such picture.
CZelImage::Ref DecodeDcfImage(ZelComplibCallbacks& holder, codec::ExifReaderContext* reader, uint32_t index,
                              uint32_t reduction);
// The lossless frame with fewer colour samples that some RAW files hold.
CZelImage::Ref DecodeEmbeddedYcc(ZelComplibCallbacks& holder, const Source& source,
                                 const codec::DecodeRequest& request);

}  // namespace zel::image
