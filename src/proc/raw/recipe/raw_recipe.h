// The RAW stage: turns demosaiced data, which are linear, into developed colours by white balance, exposure and the
// tone curves of the camera. For the newest cameras the three planes hold luminance and colour differences afterwards.
#pragma once

#include "proc/raw/recipe/raw_recipe_settings.h"
#include "step/step.h"

class CZelRawRecipeProc final : public CZelBaseProc {
 public:
  struct Options {
    bool feedsTkr = false;   // its picture is wanted for the Tkr correction only
    bool extraGains = true;  // off in the later stage of exposure composites
  };

  explicit CZelRawRecipeProc(zel::ZelRef<CZelPropertyServer> server);
  CZelRawRecipeProc(zel::ZelRef<CZelPropertyServer> server, Options options);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage* input) override;

 private:
  bool IsWanted() const;
  void MoveValidRect();

  const Options options_;
  std::unique_ptr<zel::RawRecipeSettings> settings_;  // none: the input is handed on
  zel::ZelRef<CZelImage> source_, luminance_;
  ZelRawRecipePlanes planes_;
};
