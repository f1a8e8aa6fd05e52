// RAW files of cameras that the legacy engine develops. It makes the asked area in colour and in the size of the
// output; what is left to do here are the colours of the output.
#pragma once

#include "pipeline/develop_server.h"

class CZelLegacyDevelopServer : public CZelDevelopServer {
 public:
  CZelLegacyDevelopServer(zel::ZelRef<CZelPropertyServer> server, zel::ZelRef<CZelModelObject> model)
      : CZelDevelopServer(std::move(server)), model_(std::move(model)) {}

 protected:
  Image ProcessNormal(const Work& work) final;

  // As CropDecodedImage. Throws 3 when the engine makes nothing of it.
  Image CropThroughEngine(CZelImage* input, const Area& area, double inputScale = 1) const;
  ZelError AskEngine(tagZelRect rect, tagZelSize size, CZelImage* input, Image& output) const;
  Image FinishColours(CZelImage& developed) const;

 private:
  const zel::ZelRef<CZelModelObject> model_;
};

// The full view.
class CZelDevelopServerZ3E final : public CZelLegacyDevelopServer {
 public:
  using CZelLegacyDevelopServer::CZelLegacyDevelopServer;

 protected:
  double GetOutputScale() const override;
  Image Decode() override;
  Image ProcessFastPreview(const Work& work) override;
  Image ProcessPartAdjustment(const Work& work) override;

 private:
  Image FinishLaterLevel(Image developed, double scale);

  const bool reduced_ = run().values.ratio != kZelProcessRatio_Full;
};

class CZelDevelopServerZ3EThumbnail final : public CZelLegacyDevelopServer {
 public:
  using CZelLegacyDevelopServer::CZelLegacyDevelopServer;

 protected:
  Image ProcessRGBHistogram(const Work& work) override;
};
