// What this room declares and does not have yet. Every answer is a failure; this file shrinks until it is gone.
#include "codec/decoder.h"

namespace zel::codec {

CodecStatus JpegDecodeLosslessFrame(JpegContext*, const JpegImageDesc&, int32_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeYccRows(JpegContext*, const JpegImageDesc&, const JpegSlices&, uint32_t, uint32_t*) {
  return kCodecNotSupported;
}
CodecStatus JpegDecodeYccImage(JpegContext*, JpegImageDesc&, const JpegSlices&, uint32_t, uint32_t, uint8_t*) {
  return kCodecNotSupported;
}
CodecStatus JpegSkipRestartIntervals(JpegContext*, uint32_t, JpegMarkerSearch) { return kCodecNotSupported; }
CodecStatus JpegSkipMcus(JpegContext*, uint32_t, JpegMarkerSearch) { return kCodecNotSupported; }
CodecStatus JpegDecodeDifference(JpegContext*, int32_t&, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegProcessRestartMarker(JpegContext*) { return kCodecNotSupported; }

}  // namespace zel::codec
