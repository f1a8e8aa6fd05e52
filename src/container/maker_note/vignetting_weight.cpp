/*
 * Reduces the vignetting correction by a percentage that depends on the lens or the camera model.
 * Weights fixed by lens id come before the lens parameter table, and 100 stands in when neither
 * gives one.
 */
#include "container/maker_note/vignetting_weight.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "container/store.h"
#include "lens/cvx_lens_params.h"
#include "property/process_wide.h"

namespace zel {
namespace {

uint32_t WeightOf(uint32_t lensId) {
  switch (lensId) {
    case 508:
      return 60;
    case 750:
    case 752:
      return 80;
    case 4156:
    case 4158:
      return 75;
    case 751:
      return 50;
  }
  const auto table = ZelGetLensParameterTable();
  if (!table) return 100;
  const double gain = FindCvxLensParams(table->bytes(), lensId).vignettingGain;
  // Gains outside the open range from 0 to 100 count as full weight; fractions are cut off.
  return gain > 0 && gain < 100 ? static_cast<uint32_t>(gain) : 100;
}

}  // namespace

void ScaleVignettingAmount(int32_t* amount, uint32_t percent) {
  const double scaled = percent / 100.0 * static_cast<uint32_t>(*amount);
  *amount = ToInt(std::clamp(scaled, 10.0, 120.0));
}

double WeighVignettingByLens(uint32_t lensId, ZelLensParam& param, CZelPropertyContainer& data) {
  const uint32_t weight = WeightOf(lensId);
  ScaleVignettingAmount(&param.vignettingValue, weight);
  // Taken from the weight, not from the clamped amount: amount 10 at 50 percent stays 10, yet 0.5
  // is stored.
  const double ratio = weight / 100.0;
  Store(data, prop::VignettingWeight, ratio);
  return ratio;
}

void WeighVignettingByModel(CZelPropertyContainer& data, ZelLensParam& param) {
  if (WeakensVignetting(data.GetOr(prop::ModelID, 0))) ScaleVignettingAmount(&param.vignettingValue, 65);
}

}  // namespace zel
