// Vector forms of the encoder's kernels. Each stands beside a plain form that defines its result, and answers false
// where this processor or this layout has none.
#pragma once

#include <cstdint>

#include "codec/jpeg_encoder/entropy_coder.h"
#include "codec/jpeg_encoder/forward_dct.h"
#include "codec/jpeg_encoder/pixel_fetch.h"

namespace zel::codec {

// Tests compare both forms with it.
void UsePlainEncoderKernels(bool plain);
bool FastEncoderKernels();

[[nodiscard]] bool FetchWholeMcusFast(const McuJob& job, uint32_t column, uint32_t row, uint32_t count,
                                      int16_t* blocks);
[[nodiscard]] bool TransformBlocksFast(int16_t* blocks, uint32_t count, const QuantSteps& steps, CodedBlock* coded);
[[nodiscard]] bool CodeMcusFast(const McuCoding& coding, const CodedBlock* coded, const int16_t* blocks, uint32_t count,
                                std::array<int32_t, 4>& predictors, BitSink& sink);

}  // namespace zel::codec
