// For steps that get corrections beside their picture: which input is which.
#pragma once

#include "step/step.h"

namespace zel {

// Null without an input of this kind, and when that has made nothing.
inline CZelImage* PictureOfInput(const CZelBaseProc& step, uint32_t kind) {
  const CZelBaseProc* input = step.FindInputByKind(kind);
  return input ? input->outputImage() : nullptr;
}

// The first input that is no correction, or null.
inline CZelBaseProc* MainInput(const CZelBaseProc& step) {
  for (CZelBaseProc* input : step.inputs()) {
    const uint32_t kind = input->kind();
    if (kind != kStepUnSharpMask && kind != kStepOhyear && kind != kStepTkrCorrection) return input;
  }
  return nullptr;
}

// What Execute was given, else the picture of the main input.
inline CZelImage* MainPicture(const CZelBaseProc& step, CZelImage* given) {
  const CZelBaseProc* main = MainInput(step);
  return given ? given : main ? main->outputImage() : nullptr;
}

}  // namespace zel
