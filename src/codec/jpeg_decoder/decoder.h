// The JPEG decoder: one opaque context for each JPEG stream. Creating it reads all headers up to the first scan, so
// that every query answers at once; rows are then pulled out in bands, or the whole picture in one call that uses all
// workers. Baseline, extended, progressive and lossless frames; one thread at a time for each context.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "codec/image_desc.h"
#include "codec/status.h"

namespace zel::codec {

struct JpegContext;

struct JpegContextDeleter {
  void operator()(JpegContext* context) const;
};
using JpegDecoder = std::unique_ptr<JpegContext, JpegContextDeleter>;

enum : uint32_t {
  kJpegReplaceableInput = 2,  // JpegSetMemoryInput may point the decoder at other bytes later
  kJpegSkipEndSearch = 4,     // without either bit an EOI must stand somewhere behind the headers
};

// The caller keeps the bytes alive. `out` is set only on success.
CodecStatus JpegDecoderCreateFromMemory(const void* data, int64_t length, uint32_t options, JpegDecoder& out);
// Length 0 means the whole rest of the file.
CodecStatus JpegDecoderCreateFromFile(const std::u16string& path, int64_t offset, int64_t length, uint32_t options,
                                      JpegDecoder& out);

// --- what the headers say ---
struct JpegSize {
  uint32_t width = 0, height = 0;
};
CodecStatus JpegGetPrecision(const JpegContext* context, uint32_t& bits);
CodecStatus JpegGetComponentCount(const JpegContext* context, uint32_t& count);
CodecStatus JpegGetImageSize(const JpegContext* context, JpegSize& size);  // height 0 while a line count is pending
uint64_t JpegGetSourceBytes(const JpegContext& context);
enum : uint32_t { kJpegBaseline = 0x8000, kJpegExtended = 0x4000, kJpegProgressive = 0x2000, kJpegLossless = 0x1000 };
CodecStatus JpegGetProcessType(const JpegContext* context, uint32_t& type);
CodecStatus JpegGetMcuSize(const JpegContext* context, JpegSize& size);
// One byte H<<4|V for each component, the last one lowest: 0x221111.
CodecStatus JpegGetSamplingFactors(const JpegContext* context, uint32_t& packed);
// The 64th steps of components 0 and 1; kCodecNothing unless the components are called 1, 2, 3.
CodecStatus JpegGetLastQuantSteps(const JpegContext* context, uint32_t& luma, uint32_t& chroma);
// Scale 0 is 1/8, 1 is 1/4, 2 is 1/2, 3 the full size.
CodecStatus JpegGetScaledSize(const JpegContext* context, int32_t scale, JpegSize& size);

// --- how it decodes ---
CodecStatus JpegSetRawComponentOutput(JpegContext* context);  // three components come out as they are

// --- rows, in bands of any height; each call continues behind the one before ---
CodecStatus JpegDecodeRows(JpegContext* context, const JpegImageDesc& band, uint32_t rows);  // sequential, full size
CodecStatus JpegDecodeRegion(JpegContext* context, const JpegImageDesc& band, uint32_t rows, int32_t scale);
CodecStatus JpegDecodeProgressiveRows(JpegContext* context, const JpegImageDesc& band, uint32_t rows);
CodecStatus JpegDecodeLosslessFrame(JpegContext* context, const JpegImageDesc& band, int32_t rows);
// Sizes below 1/8: every 2^halvings-th pixel of the 1/8 picture across and down.
CodecStatus JpegDecodeBeyondEighth(JpegContext* context, const JpegImageDesc& band, uint32_t rows, uint32_t halvings);

// The whole picture from its first row on, with all workers and the same bytes for every number of them. `band` must
// have the scaled size. `rowsDone` hears of finished rows in order, on the caller's thread; false stops the call, which
// then answers kCodecNothing. Files of several scans tell the first half of their rows while they are being read.
using JpegRowsDone = std::function<bool(uint32_t rows)>;
CodecStatus JpegDecodePicture(JpegContext* context, const JpegImageDesc& band, int32_t scale,
                              const JpegRowsDone& rowsDone = {});

// The same with each colour in a plane of its own. Three components only.
struct JpegPlanes {
  std::array<uint8_t*, 3> planes{};  // B, G, R
  uint32_t width = 0, height = 0;
  uint64_t rowBytes = 0;
};
CodecStatus JpegDecodePlanes(JpegContext* context, const JpegPlanes& picture, int32_t scale,
                             const JpegRowsDone& rowsDone = {});

// --- lossless frames of three components with fewer colour samples, stored in vertical slices ---
struct JpegSlices {
  uint16_t fullSlices = 0, width = 0, lastWidth = 0;  // widths in samples of the stream
};
CodecStatus JpegDecodeYccRows(JpegContext* context, const JpegImageDesc& image, const JpegSlices& slices, uint32_t rows,
                              uint32_t* sampling = nullptr);
// Places the frame into `image`, then writes `destination` (same layout) with interpolated colour.
CodecStatus JpegDecodeYccImage(JpegContext* context, JpegImageDesc& image, const JpegSlices& slices, uint32_t width,
                               uint32_t height, uint8_t* destination);

// --- marker segments, for completeness; the engine does without; the read position of the decoder stays where it is
// ---
enum class JpegMarkerSearch { FromStart = 0, Next = 1 };
// kCodecNothing for something that is no marker, kCodecEndOfData behind the last byte.
CodecStatus JpegFindNextMarker(JpegContext* context, JpegMarkerSearch mode, uint32_t& marker, uint32_t& length);
CodecStatus JpegReadSegmentData(JpegContext* context, void* buffer, uint32_t size, uint32_t& count);
// Takes the line count from the current segment, a DNL. Only for frames without one (kCodecSecondLineCount).
CodecStatus JpegReadLineCount(JpegContext* context);

// --- more queries and single steps. Except for the last one they are for completeness; the engine does without ---
CodecStatus JpegGetRestartInterval(const JpegContext* context, uint32_t& mcus);
CodecStatus JpegGetComponentIds(const JpegContext* context, std::array<uint32_t, 4>& ids);
CodecStatus JpegGetQuantTable(const JpegContext* context, uint32_t component, std::array<uint32_t, 64>& steps);
CodecStatus JpegGetPointTransform(const JpegContext* context, uint32_t& shift);
uint32_t JpegGetCpuFeatures();
CodecStatus JpegGetCpuMask(const JpegContext* context, uint32_t& mask);
CodecStatus JpegSetCpuMask(JpegContext* context, uint32_t mask);
// The next rows begin at the top, unless those before had this size. Each call for rows tells its own size.
CodecStatus JpegSetScale(JpegContext* context, int32_t scale);
// For strips that continue one another: the next entropy-coded bytes stand here.
CodecStatus JpegSetMemoryInput(JpegContext* context, const void* data, int64_t length);
// Whether a progressive file has no scan left.
CodecStatus JpegIsAtEnd(JpegContext* context, bool& end);
// The coefficients of the blocks that cover so many rows.
CodecStatus JpegGetCoefficientCount(const JpegContext* context, uint32_t rows, uint64_t& count);
CodecStatus JpegGetRowsDelivered(const JpegContext* context, uint32_t& rows);
CodecStatus JpegSetRowsDelivered(JpegContext* context, uint32_t rows);
CodecStatus JpegGetRestartCounter(const JpegContext* context, uint32_t& mcus);
CodecStatus JpegSetRestartCounter(JpegContext* context, uint32_t mcus);
CodecStatus JpegGetIntervalStart(const JpegContext* context, bool& start);
CodecStatus JpegSetIntervalStart(JpegContext* context, bool start);
CodecStatus JpegSkipRestartIntervals(JpegContext* context, uint32_t count, JpegMarkerSearch mode);
CodecStatus JpegSkipMcus(JpegContext* context, uint32_t count, JpegMarkerSearch mode);
CodecStatus JpegDecodeDifference(JpegContext* context, int32_t& value, uint32_t component);
CodecStatus JpegProcessRestartMarker(JpegContext* context);

}  // namespace zel::codec
