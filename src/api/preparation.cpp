// Clicked colours, histograms, parts of recipes and work ahead of a request.
#include "api/guard.h"

using namespace zel;

ZelError ZelGetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle rects) {
  return Forward(Row("ZelGetProcessRectArrayForDisplayRect"), &CZelCore::GetProcessRectArrayForDisplayRect, imageServer,
                 displayRect, rects);
}

ZelError ZelCanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelCanClickWhiteBalance"), &CZelCore::CanClickWhiteBalance, imageServer, flag);
}

ZelError ZelGetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                       ZelHandle displayed, ZelHandle recipe) {
  return Forward(Row("ZelGetClickWhiteBalanceRecipe"), &CZelCore::GetClickWhiteBalanceRecipe, imageServer, point,
                 trimIndex, displayed, recipe);
}

ZelError ZelCanClickRGBGamma(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelCanClickRGBGamma"), &CZelCore::CanClickRGBGamma, imageServer, flag);
}

ZelError ZelGetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t reserved, const ZelClickedColor* color,
                                   ZelHandle recipe) {
  return Forward(Row("ZelGetClickRGBGammaRecipe"), &CZelCore::GetClickRGBGammaRecipe, imageServer, reserved, color,
                 recipe);
}

ZelError ZelGetPartialRecipe(ZelHandle imageServer, ZelHandle ids, ZelHandle recipe) {
  return Forward(Row("ZelGetPartialRecipe"), &CZelCore::GetPartialRecipe, imageServer, ids, recipe);
}

ZelError ZelGetGroupRecipe(ZelHandle object, ZelHandle groups, ZelHandle recipe) {
  return Forward(Row("ZelGetGroupRecipe"), &CZelCore::GetGroupRecipe, object, groups, recipe);
}

ZelError ZelCalculateClickWhiteBalance(ZelHandle imageServer, int32_t reserved1, uint64_t reserved2) {
  return Forward(Row("ZelCalculateClickWhiteBalance"), &CZelCore::CalculateClickWhiteBalance, imageServer, reserved1,
                 reserved2);
}

ZelError ZelCalculateRawHistogram(ZelHandle imageServer, uint32_t reserved, ZelHandle image, int32_t binCount,
                                  double* bins) {
  return Forward(Row("ZelCalculateRawHistogram"), &CZelCore::CalculateRawHistogram, imageServer, reserved, image,
                 binCount, bins);
}

ZelError ZelSetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle image, ZelHandle object,
                                  ZelHandle info) {
  return Forward(Row("ZelSetupProcessParameter"), &CZelCore::SetupProcessParameter, imageServer, item, image, object,
                 info);
}

ZelError ZelSetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle images, ZelHandle info,
                                    ZelHandle* results) {
  return Forward(Row("ZelSetupProcessParameterEx"), &CZelCore::SetupProcessParameterEx, imageServer, item, images, info,
                 results);
}

ZelError ZelIsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelIsSetupProcessParameterNeeded"), &CZelCore::IsSetupProcessParameterNeeded, imageServer, flag);
}
