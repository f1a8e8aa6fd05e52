// Develops pictures that are in colour already: JPEG, TIFF and HEIF files and the pictures embedded in RAW files.
#pragma once

#include "pipeline/develop_server.h"

class CZelDevelopServerJpeg final : public CZelDevelopServer {
 public:
  using CZelDevelopServer::CZelDevelopServer;

 protected:
  ZelError ProcessFastPreview(const Work& work, Image& output) override;
  ZelError ProcessCopyStamp(const Work& work, Image& output) override;
  ZelError ProcessRGBHistogram(const Work& work, Image& output) override;
  ZelError ProcessNormal(const Work& work, Image& output) override;
  ZelError ProcessExpComposite(const Work& work, Image& output) override;
  ZelError ProcessPartAdjustment(const Work& work, Image& output) override;

 private:
  ZelError Crop(const Work& work, Image& output) const;
};
