// What this room declares and does not have yet. Every answer is a failure; this file shrinks until it is gone.
#include "codec/decoder.h"

namespace zel::codec {

void JpegContextDeleter::operator()(JpegContext*) const {}
CodecStatus JpegDecoderCreateFromMemory(const void*, int64_t, uint32_t, JpegDecoder&) { return kCodecNotSupported; }
CodecStatus JpegDecoderCreateFromFile(const std::u16string&, int64_t, int64_t, uint32_t, JpegDecoder&) {
  return kCodecNotSupported;
}
CodecStatus JpegGetPrecision(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetComponentCount(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetImageSize(const JpegContext*, JpegSize&) { return kCodecNotSupported; }
CodecStatus JpegGetProcessType(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetRestartInterval(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetMcuSize(const JpegContext*, JpegSize&) { return kCodecNotSupported; }
CodecStatus JpegGetSamplingFactors(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetComponentIds(const JpegContext*, std::array<uint32_t, 4>&) { return kCodecNotSupported; }
CodecStatus JpegGetQuantTable(const JpegContext*, uint32_t, std::array<uint32_t, 64>&) { return kCodecNotSupported; }
CodecStatus JpegGetLastQuantSteps(const JpegContext*, uint32_t&, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetPointTransform(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetScaledSize(const JpegContext*, int32_t, JpegSize&) { return kCodecNotSupported; }
uint32_t JpegGetCpuFeatures() { return 0; }
CodecStatus JpegGetCpuMask(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegSetCpuMask(JpegContext*, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegSetRawComponentOutput(JpegContext*) { return kCodecNotSupported; }
CodecStatus JpegSetScale(JpegContext*, int32_t) { return kCodecNotSupported; }
CodecStatus JpegSetMemoryInput(JpegContext*, const void*, int64_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeRows(JpegContext*, const JpegImageDesc&, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeRegion(JpegContext*, const JpegImageDesc&, uint32_t, int32_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeProgressiveRows(JpegContext*, const JpegImageDesc&, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeLosslessFrame(JpegContext*, const JpegImageDesc&, int32_t) { return kCodecNotSupported; }
CodecStatus JpegDecodeBeyondEighth(JpegContext*, const JpegImageDesc&, uint32_t, uint32_t) {
  return kCodecNotSupported;
}
CodecStatus JpegDecodePicture(JpegContext*, const JpegImageDesc&, int32_t, const JpegRowsDone&) {
  return kCodecNotSupported;
}
CodecStatus JpegDecodeYccRows(JpegContext*, const JpegImageDesc&, const JpegSlices&, uint32_t, uint32_t*) {
  return kCodecNotSupported;
}
CodecStatus JpegDecodeYccImage(JpegContext*, JpegImageDesc&, const JpegSlices&, uint32_t, uint32_t, uint8_t*) {
  return kCodecNotSupported;
}
CodecStatus JpegFindNextMarker(JpegContext*, JpegMarkerSearch, uint32_t&, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegReadSegmentData(JpegContext*, void*, uint32_t, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegGetRowsDelivered(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegSetRowsDelivered(JpegContext*, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegGetRestartCounter(const JpegContext*, uint32_t&) { return kCodecNotSupported; }
CodecStatus JpegSetRestartCounter(JpegContext*, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegGetIntervalStart(const JpegContext*, bool&) { return kCodecNotSupported; }
CodecStatus JpegSetIntervalStart(JpegContext*, bool) { return kCodecNotSupported; }
CodecStatus JpegSkipRestartIntervals(JpegContext*, uint32_t, JpegMarkerSearch) { return kCodecNotSupported; }
CodecStatus JpegSkipMcus(JpegContext*, uint32_t, JpegMarkerSearch) { return kCodecNotSupported; }
CodecStatus JpegDecodeDifference(JpegContext*, int32_t&, uint32_t) { return kCodecNotSupported; }
CodecStatus JpegProcessRestartMarker(JpegContext*) { return kCodecNotSupported; }

}  // namespace zel::codec
