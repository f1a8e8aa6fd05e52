// Everything that the RAW stage takes from a run, worked out once before the bands: parameters, tables, and which
// kernel develops the picture.
#pragma once

#include "colour/curves/curve_records.h"
#include "proc/raw/recipe/raw_recipe_hdr.h"
#include "proc/raw/recipe/raw_tone_tables.h"
#include "run/geometry/lens_correction_geometry.h"
#include "run/property_server.h"

namespace zel {

struct RawRecipeSettings {
  // Throws the code of what is missing. `extraGains`: the two camera models with a second set of gains use it.
  // `validCorner`: where the valid rectangle begins in the planes that the kernel gets.
  RawRecipeSettings(CZelPropertyServer& run, bool extraGains, tagZelFPoint validCorner = {});

  using Kernel = void(const ZelRawRecipeKernelParams&, const ZelRawRecipePlanes&, const Rect&);
  Kernel* kernel = ZelRawRecipeMainKernel;
  ZelRawRecipeKernelParams params;
  uint16_t cameraLimits[4][1024];  // by ZelRawParamKind, before they are fitted to the white of the settings

 private:
  struct Facts;
  void SetWhiteBalance(CZelPropertyServer& run, const Facts& facts);
  void SetLevels(CZelPropertyServer& run, const Facts& facts);
  void SetModelParameters(const Facts& facts);
  void SetChromaLimits(CZelPropertyServer& run, const Facts& facts);
  void SetRadialLimits(CZelPropertyServer& run, const Facts& facts, tagZelFPoint validCorner);
  void SetColourMatrix(CZelPropertyServer& run, const Facts& facts, bool extraGains);

  RawToneTables tones_;
  std::optional<RawHdrTables> hdr_;
  OwnedToneTable redTone_, blueTone_;
  std::vector<uint16_t> saturation_;
  std::array<uint16_t, 1024> luminanceLimit_{}, greenBlueLimit_{};
  std::array<uint16_t, 2047> greenRedLimit_{};
  std::array<uint16_t, 256> suppressionU_{}, suppressionV_{};
  std::array<int32_t, 65> regions_{};
  ZelLensCorrectionGeometry geometry_;
};

}  // namespace zel

// From which input on a curve of up to 64 points (on 0..16383) stays at its end, both on 0..n - 1.
int32_t ZelFindToneCurveSaturation(const ZelCurvePoints& curve, int32_t n);
