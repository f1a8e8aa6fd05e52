// Picture files from anywhere: whatever the bytes, every entry that decodes them answers a result and touches nothing
// but its own memory.
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "codec/image_desc.h"
#include "codec/jpeg_decoder/decoder.h"
#include "image/image.h"
#include "image/open_picture.h"

using namespace zel;

using namespace zel::codec;

namespace {

constexpr uint64_t kMostPixels = 1 << 20;  // larger claims only cost time

// Frames that the decode entries for files never see: lossless ones, and rows in odd bands.
void DecodeFrame(const uint8_t* data, size_t size) {
  JpegDecoder decoder;
  if (Failed(JpegDecoderCreateFromMemory(data, static_cast<int64_t>(size), kJpegSkipEndSearch, decoder))) return;
  JpegSize frame;
  uint32_t components = 0, type = 0, bits = 0;
  (void)JpegGetImageSize(decoder.get(), frame);
  (void)JpegGetComponentCount(decoder.get(), components);
  (void)JpegGetProcessType(decoder.get(), type);
  (void)JpegGetPrecision(decoder.get(), bits);
  // A JPEG frame header may give 0 lines and leave the height to a later marker; 20 stands in for
  // it here.
  const uint32_t height = frame.height ? frame.height : 20;
  // Multiplied in 64 bits, so that a huge claim can't wrap round to a small one. It has to come
  // before the memory is sized from the same numbers.
  if (uint64_t{frame.width} * height > kMostPixels) return;
  JpegImageDesc image;
  std::vector<uint8_t> memory(JpegImageBytes(frame.width, height, components, bits));
  image.data = memory.data();
  image.byteSize = memory.size();
  if (Failed(JpegImageDescSetup(image, frame.width, height, components, bits))) return;
  if (type == kJpegLossless) {
    std::vector<uint8_t> smooth(memory.size());
    const JpegSlices slices{2, 6, 12};
    // Each way is tried only when the one before it failed: by rows, then as a whole image with a
    // second buffer, then as a plain lossless frame.
    if (Failed(JpegDecodeYccRows(decoder.get(), image, slices, height)) &&
        Failed(JpegDecodeYccImage(decoder.get(), image, slices, frame.width, height, smooth.data()))) {
      (void)JpegDecodeLosslessFrame(decoder.get(), image, static_cast<int32_t>(height));
    }
    return;
  }
  // Seven rows at a time, while JPEG blocks are eight high, so bands end inside blocks and the
  // decoder must carry rows over. A height of 20 gives bands of 7, 7 and 6. The first failure ends
  // the loop.
  for (uint32_t y = 0; y < height; y += 7) {
    const uint32_t rows = std::min(7u, height - y);
    const CodecStatus status = type == kJpegProgressive
                                   ? JpegDecodeProgressiveRows(decoder.get(), image.Band(y, rows), rows)
                                   : JpegDecodeRows(decoder.get(), image.Band(y, rows), rows);
    if (Failed(status)) break;
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  SetWorkerCountOverride(1);
  DecodeFrame(data, size);
  ZelComplibCallbacks holder;
  ZelComplibInitDecodeCallback(holder, nullptr, 0);
  // The length of the input picks the options here and below, so no byte of the file is spent on
  // them.
  holder.postFilter = size % 2;
  codec::DecodeRequest request;
  request.sampleFormat = 1;
  request.photometric = 2;
  ZelRef<CZelImage> image;
  uint32_t kind = 0;
  (void)ZelComplibDecodeMemory(holder, data, size, size % 5, request, image, kind);
  (void)ZelComplibDecodeMemoryDetectKind(holder, data, size, request, image, kind);
  return 0;
}
