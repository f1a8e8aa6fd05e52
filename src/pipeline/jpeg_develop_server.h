// Develops pictures that are in colour already: JPEG, TIFF and HEIF files and the pictures embedded in RAW files.
#pragma once

#include "pipeline/develop_server.h"

class CZelDevelopServerJpeg final : public CZelDevelopServer {
 public:
  using CZelDevelopServer::CZelDevelopServer;

 protected:
  Image ProcessFastPreview(const Work& work) override;
  Image ProcessCopyStamp(const Work& work) override;
  Image ProcessRGBHistogram(const Work& work) override;
  Image ProcessNormal(const Work& work) override;
  Image ProcessExpComposite(const Work& work) override;
  Image ProcessPartAdjustment(const Work& work) override;

 private:
  double ScaleOfSource(const Work& work) const;
  Image Crop(const Work& work) const;
  Image CropWithoutNoise(const Work& work) const;
};
