// Clicked colours, histograms, parts of recipes, work ahead of a request, and places in the captured image.
#include "engine/core.h"
#include "engine/handles.h"

using namespace zel;

ZelError CZelCore::GetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle array) {
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelFRectArray>(
        array, [&](CZelFRectArray& rects) { return server.GetProcessRectArrayForDisplayRect(displayRect, rects); });
  });
}

ZelError CZelCore::CanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, &ICZelImageServer::CanClickWhiteBalance, flag);
}

ZelError CZelCore::GetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                              ZelHandle displayedHandle, ZelHandle recipeHandle) {
  const Given<CZelImage> displayed(displayedHandle);
  if (displayed.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelRecipe>(recipeHandle, [&](CZelRecipe& recipe) {
      return server.GetClickWhiteBalanceRecipe(point, trimIndex, displayed.object, recipe);
    });
  });
}

ZelError CZelCore::CanClickRGBGamma(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, &ICZelImageServer::CanClickRGBGamma, flag);
}

ZelError CZelCore::GetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t, const ZelClickedColor* color,
                                          ZelHandle recipeHandle) {
  if (!color) return kZelError_NullPointer;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelRecipe>(recipeHandle,
                          [&](CZelRecipe& recipe) { return server.GetClickRGBGammaRecipe(*color, recipe); });
  });
}

ZelError CZelCore::GetPartialRecipe(ZelHandle imageServer, ZelHandle idsHandle, ZelHandle recipeHandle) {
  if (!idsHandle) return kZelError_NullPointer;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelNumberArray>(idsHandle, [&](CZelNumberArray& ids) {
      return On<CZelRecipe>(recipeHandle, [&](CZelRecipe& recipe) { return server.GetPartialRecipe(ids, recipe); });
    });
  });
}

ZelError CZelCore::GetGroupRecipe(ZelHandle object, ZelHandle groupsHandle, ZelHandle recipe) {
  if (!groupsHandle) return kZelError_NullPointer;
  return On<CZelNumberArray>(groupsHandle, [&](CZelNumberArray& groups) {
    return ObjectOf(object)->GetGroupRecipe(groups, *ObjectOf(recipe));
  });
}

ZelError CZelCore::CalculateClickWhiteBalance(ZelHandle imageServer, int32_t, uint64_t) {
  return Tell(imageServer, &ICZelImageServer::CalculateClickWhiteBalance);
}

ZelError CZelCore::CalculateRawHistogram(ZelHandle imageServer, uint32_t, ZelHandle imageHandle, int32_t binCount,
                                         double* bins) {
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    if (!imageHandle || binCount <= 0) return kZelError_NullPointer;
    return On<CZelImage>(imageHandle, [&](CZelImage& image) {
      return server.CalculateRawHistogram(image, {bins, static_cast<size_t>(binCount)});
    });
  });
}

ZelError CZelCore::SetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle imageHandle,
                                         ZelHandle object, ZelHandle infoHandle) {
  const Given<CZelImage> image(imageHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (image.wrong || info.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return server.SetupProcessParameter(item, image.object, ObjectOf(object), info.object, nullptr, nullptr);
  });
}

ZelError CZelCore::SetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle imagesHandle,
                                           ZelHandle infoHandle, ZelHandle* results) {
  const Given<CZelImageArray> images(imagesHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (images.wrong || info.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    ICZelImageServer::Images made;
    const ZelError error = server.SetupProcessParameter(item, nullptr, nullptr, info.object, images.object, &made);
    if (error == kZelError_None && results) HandOut(std::move(made), results);
    return error;
  });
}

ZelError CZelCore::IsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, &ICZelImageServer::IsSetupProcessParameterNeeded, flag);
}

ZelError CZelCore::CreateRawHistogramImage(ZelHandle imageServer, ZelHandle imageHandle, ZelHandle* reduced) {
  return OnServer(imageServer, [&](ICZelImageServer& server) {
    return On<CZelImage>(imageHandle, [&](CZelImage& image) {
      ICZelImageServer::Image made;
      const ZelError error = server.CreateRawHistogramImage(image, made);
      if (error == kZelError_None) HandOut(std::move(made), reduced);
      return error;
    });
  });
}

ZelError CZelCore::ConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point,
                                                      tagZelFPoint* converted) {
  return Tell(imageServer, &ICZelImageServer::ConvertAtCapturePointToRecipePoint, point, converted);
}

ZelError CZelCore::ConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point,
                                                      tagZelFPoint* converted) {
  return Tell(imageServer, &ICZelImageServer::ConvertRecipePointToAtCapturePoint, point, converted);
}

ZelError CZelCore::ConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted) {
  return Tell(imageServer, &ICZelImageServer::ConvertRecipeRectToAtCaptureRect, rect, converted);
}
