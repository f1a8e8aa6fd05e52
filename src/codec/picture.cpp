// The whole picture in one call.
#include <algorithm>

#include "codec/context.h"
#include "codec/mcu_row.h"

namespace zel::codec {

// Decodes in bands of at most 32 rows and stops at the first status other than kCodecOk. With a
// height of 70, rowsDone hears 32, 64 and 70.
CodecStatus JpegDecodePicture(JpegContext* context, const JpegImageDesc& band, int32_t scale,
                              const JpegRowsDone& rowsDone) {
  if (!IsValid(context)) return kCodecBadHandle;
  context->started = false;
  constexpr uint32_t kStep = 32;
  for (uint32_t y = 0; y < band.height;) {
    const uint32_t rows = std::min(kStep, band.height - y);
    // 0xFFC2 marks a progressive frame, and that path does not receive `scale`.
    const CodecStatus status = context->frameMarker == 0xFFC2
                                   ? JpegDecodeProgressiveRows(context, band.Band(y, rows), rows)
                                   : JpegDecodeRegion(context, band.Band(y, rows), rows, scale);
    if (Failed(status)) return status;
    y += rows;
    // A refusal after the last band also answers kCodecNothing.
    if (rowsDone && !rowsDone(y)) return kCodecNothing;
  }
  return kCodecOk;
}

}  // namespace zel::codec
