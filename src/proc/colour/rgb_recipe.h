// The user's settings on developed colours: tone curves, hue and saturation. Comes behind the profile step; the HDR
// levels send a single colour through the same curves.
#pragma once

#include <vector>

#include "step/step.h"

namespace zel {

// All settings of the step as tables and a matrix, for kernels that read them only.
struct RGBRecipe {
  const uint16_t* luma = nullptr;  // 65536 entries each; null changes nothing
  const uint16_t* red = nullptr;
  const uint16_t* green = nullptr;
  const uint16_t* blue = nullptr;
  int32_t mix[3][3] = {{1024, 0, 0}, {0, 1024, 0}, {0, 0, 1024}};  // in 1/1024
};

template <class T>
struct ColourSamples {
  T *red, *green, *blue;
};
// One row; `to` may be `from`.
void ApplyRGBRecipe(ColourSamples<const uint16_t> from, ColourSamples<uint16_t> to, int32_t width, RGBRecipe recipe);
void ApplyRGBRecipe(ColourSamples<const uint8_t> from, ColourSamples<uint8_t> to, int32_t width, RGBRecipe recipe);

}  // namespace zel

// Hands its input on as it is while hue, saturation and tone curves are neutral; else the output is a picture of its
// own, or the input when an earlier step of the run made that. 224 for pictures without colours.
class CZelRGBRecipeProc final : public CZelBaseProc {
 public:
  explicit CZelRGBRecipeProc(zel::ZelRef<CZelPropertyServer> server);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  void MakeTables();
  template <class T>
  ZelError ProcessRows(zel::Band& band);

  bool active_ = false;
  bool inPlace_ = false;
  std::array<int, 3> channels_{};
  std::vector<uint16_t> tables_;
  zel::RGBRecipe recipe_;
};

bool ZelIsRgbRecipeActive(CZelPropertyServer& run);
bool ZelIsToneCurveActive(CZelPropertyServer& run);

struct ZelColorRecord {
  uint32_t bitDepth, red, green, blue;
};
// The colour as the tone curves change it. With active curves the result has 16 bits, else the depth that was given and
// samples on 16 bits.
ZelColorRecord ZelApplyToneCurveToColor(CZelPropertyServer& run, ZelColorRecord color);
