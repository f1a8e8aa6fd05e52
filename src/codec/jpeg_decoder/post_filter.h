// Takes the marks of coarse JPEG compression out of a decoded picture: edges between blocks are smoothed, then the
// ringing inside blocks with strong edges. How much follows from the coarseness of the file's quantisation.
#pragma once

#include <cstdint>

#include "ZelCore.h"
#include "codec/image_desc.h"

namespace zel::codec {

// All values on a scale of 16 bits.
struct JpegPostFilter {
  int32_t luma = 0, chroma = 0;           // the largest change of a pixel
  int32_t threshold = 0;                  // neighbours that differ by less belong to the same surface
  int32_t sigmaBlend = 0, edgeBlend = 0;  // percent
};

enum class JpegPostFilterNeed : uint32_t { Ready = 0, EmptyPicture = 6, Nothing = 7 };

// From the last quantisation steps of luma and chroma (JpegGetLastQuantSteps). `mode` 1 to 10; fine files need nothing.
JpegPostFilterNeed JpegPostFilterInit(JpegPostFilter& filter, uint32_t width, uint32_t height, uint32_t mode,
                                      uint32_t lumaStep, uint32_t chromaStep);
// 8-bit B, G, R pictures of one size; `to` is another one than `from`.
ZelError JpegPostFilterRun(const JpegPostFilter& filter, const JpegImageDesc& from, const JpegImageDesc& to);

}  // namespace zel::codec
