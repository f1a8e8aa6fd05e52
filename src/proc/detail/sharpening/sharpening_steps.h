// The steps that sharpen RAW data at full size. They change no picture but make a plane of corrections beside it, which
// is added once the tone curve has been applied.
#pragma once

#include "step/step.h"

// Its plane goes to the RAW stage. Hands on the picture itself when there is nothing to sharpen, and for pictures less
// than 8 pixels wide or high. Beside the picture its inputs may be the Ohyear step and the Tkr correction. 13 without
// the camera model's block.
class CZelUnSharpMaskProc final : public CZelBaseProc {
 public:
  explicit CZelUnSharpMaskProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

  zel::ZelRef<CZelImage> picture_;  // null: nothing to do
};

// The same for the newest cameras; its plane goes to the step below. No output when there is nothing to sharpen.
class CZelLiptonProc final : public CZelBaseProc {
 public:
  explicit CZelLiptonProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

  zel::ZelRef<CZelImage> picture_;
};

// Adds the plane of the Lipton step to the picture of the RAW stage, and makes red, green and blue of it.
class CZelPostApcProc final : public CZelBaseProc {
 public:
  explicit CZelPostApcProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
};
