// The steps by which cameras of different generations do their automatic brightness on the RAW data. Each has work only
// while that is switched on.
#pragma once

#include "step/step.h"

// Brightens a balanced mosaic, or red, green, blue and luminance; 224 for other pictures. 12 without the shrink image
// of the run. 7 when a host has chosen a row of the built-in curves that does not exist.
class CZelKTOProc final : public CZelBaseProc {
 public:
  CZelKTOProc(zel::ZelRef<CZelPropertyServer> server, const CZelProcScaleMul* scale);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

  zel::ZelRef<CZelImage> source_;  // null: the input is handed on
};

// Makes offsets that the RAW stage takes off, or no output. Its second input is a RAW stage without them.
class CZelTkrCorrectionProc final : public CZelBaseProc {
 public:
  explicit CZelTkrCorrectionProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
};

// Stands where a picture is matched to a reference picture. The engine makes none, so the step hands its input on, and
// answers 7 when a host has asked for one.
class CZelLiraCorrectionProc final : public CZelBaseProc {
 public:
  explicit CZelLiraCorrectionProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band&) override { return kZelError_None; }
};
