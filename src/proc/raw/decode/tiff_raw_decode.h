// The first steps for RAW data of the oldest cameras. Both give what CZelLosslessDecodeProc gives.
#pragma once

#include "codec/jpeg_decoder/decoder.h"
#include "modules/legacy_engine.h"
#include "step/step.h"

// TIFF files with RAW data: one lossless frame, whose rows hold two rows of the sensor each.
class CZelRawTiffDecodeProc final : public CZelBaseProc {
 public:
  explicit CZelRawTiffDecodeProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepLosslessDecode) {}

  tagZelSize GetOutputSize() const override { return {frame_.width, frame_.height}; }

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  zel::codec::JpegDecoder decoder_;
  zel::codec::JpegSize frame_;
};

// ORW files. Only the legacy engine reads them, and only from a file; else the step answers 35.
class CZelORWDecodeProc final : public CZelBaseProc {
 public:
  explicit CZelORWDecodeProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepLosslessDecode) {}

  tagZelSize GetOutputSize() const override { return size_; }

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { model_ = nullptr; }

 private:
  zel::ZelRef<CZel3EngineModel> model_;
  tagZelSize size_{};
};
