// Clicked colours, histograms, parts of recipes, work ahead of a request, and places in the captured image.
#include "engine/core.h"
#include "engine/handles.h"
#include "imageserver/retouching/process_rects.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/recipes.h"

using namespace zel;

// The rects go into an array that the host already has, so no new object is handed out and no
// reference changes hands.
ZelError CZelCore::GetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle array) {
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelFRectArray>(array, [&](CZelFRectArray& rects) {
      return zel::GetProcessRectArrayForDisplayRect(server, displayRect, rects);
    });
  });
}

// Tell resolves the photo and calls the free function with it and the remaining arguments, so this
// method holds no logic of its own.
ZelError CZelCore::CanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, zel::CanClickWhiteBalance, flag);
}

// The displayed image is optional: a null handle goes on as a null pointer, and only an object of
// another type ends the call. The recipe is required, since the operation takes it by reference.
ZelError CZelCore::GetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                              ZelHandle displayedHandle, ZelHandle recipeHandle) {
  const Given<CZelImage> displayed(displayedHandle);
  if (displayed.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelRecipe>(recipeHandle, [&](CZelRecipe& recipe) {
      return zel::GetClickWhiteBalanceRecipe(server, point, trimIndex, displayed.object, recipe);
    });
  });
}

ZelError CZelCore::CanClickRGBGamma(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, zel::CanClickRGBGamma, flag);
}

// The unnamed number is ignored. The colour is checked before anything else because the inner
// lambda dereferences it.
ZelError CZelCore::GetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t, const ZelClickedColor* color,
                                          ZelHandle recipeHandle) {
  if (!color) return kZelError_NullPointer;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelRecipe>(recipeHandle,
                          [&](CZelRecipe& recipe) { return zel::GetClickRGBGammaRecipe(server, *color, recipe); });
  });
}

// A null list of ids is reported as kZelError_NullPointer before the photo or the recipe is looked
// at, whatever the state of those two handles.
ZelError CZelCore::GetPartialRecipe(ZelHandle imageServer, ZelHandle idsHandle, ZelHandle recipeHandle) {
  if (!idsHandle) return kZelError_NullPointer;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelNumberArray>(idsHandle, [&](CZelNumberArray& ids) {
      return On<CZelRecipe>(recipeHandle,
                            [&](CZelRecipe& recipe) { return zel::GetPartialRecipe(server, ids, recipe); });
    });
  });
}

// Unlike GetPartialRecipe, this is not bound to a photo: the object's own GetGroupRecipe does the
// work. Only the groups are checked for null and type; object and recipe are dereferenced
// directly, so both must be handles of live objects.
ZelError CZelCore::GetGroupRecipe(ZelHandle object, ZelHandle groupsHandle, ZelHandle recipe) {
  if (!groupsHandle) return kZelError_NullPointer;
  return On<CZelNumberArray>(groupsHandle, [&](CZelNumberArray& groups) {
    return ObjectOf(object)->GetGroupRecipe(groups, *ObjectOf(recipe));
  });
}

// Neither number reaches the photo, so different values make no difference.
ZelError CZelCore::CalculateClickWhiteBalance(ZelHandle imageServer, int32_t, uint64_t) {
  return Tell(imageServer, zel::CalculateClickWhiteBalance);
}

// The host provides room for binCount doubles at bins, and the pair travels on as pointer and
// length. Counts of 0 and below are refused before the cast, since -1 as size_t would become a
// huge length. The progress callback set on the server goes along.
ZelError CZelCore::CalculateRawHistogram(ZelHandle imageServer, uint32_t, ZelHandle imageHandle, int32_t binCount,
                                         double* bins) {
  return OnServer(imageServer, [&](CZelImageServer& server) {
    if (!imageHandle || binCount <= 0) return kZelError_NullPointer;
    return On<CZelImage>(imageHandle, [&](CZelImage& image) {
      return zel::CalculateRawHistogram(server, image, {bins, static_cast<size_t>(binCount)}, server.progress);
    });
  });
}

// Image and info are checked for their type, and either may be null. The third object may be of
// any type, so it is passed on without such a check.
ZelError CZelCore::SetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle imageHandle,
                                         ZelHandle object, ZelHandle infoHandle) {
  const Given<CZelImage> image(imageHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  // This reference lasts until the method returns, so the object stays alive during the setup even
  // if another thread releases it meanwhile.
  const auto any = ZelRef<CZelObject>::Retain(ObjectOf(object));
  if (image.wrong || info.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return zel::SetupProcessParameter(server, server.retouching, item,
                                      {.decoded = image.object, .object = any.get(), .info = info.object});
  });
}

// Hosts get no results: nothing here makes reference pictures.
ZelError CZelCore::SetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle imagesHandle,
                                           ZelHandle infoHandle, ZelHandle*) {
  // This ends in the same operation as SetupProcessParameter, with an array of images in place of
  // the decoded image and the extra object. The unnamed last parameter is never written, so what
  // the host had there stays.
  const Given<CZelImageArray> images(imagesHandle);
  const Given<CZelProcessImageInfo> info(infoHandle);
  if (images.wrong || info.wrong) return kZelError_NotSupported;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return zel::SetupProcessParameter(server, server.retouching, item, {.info = info.object, .images = images.object});
  });
}

ZelError CZelCore::IsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, zel::IsSetupProcessParameterNeeded, flag);
}

ZelError CZelCore::CreateRawHistogramImage(ZelHandle imageServer, ZelHandle imageHandle, ZelHandle* reduced) {
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelImage>(imageHandle, [&](CZelImage& image) {
      // This frame owns the new image until HandOut moves the reference to the host. After an
      // error the image is dropped here and the host's handle is not written.
      CZelImageServer::Image made;
      const ZelError error = zel::CreateRawHistogramImage(server, image, made);
      if (error == kZelError_None) HandOut(std::move(made), reduced);
      return error;
    });
  });
}

// The result is written through the pointer, and the return value carries only the error code.
ZelError CZelCore::ConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point,
                                                      tagZelFPoint* converted) {
  return Tell(imageServer, zel::ConvertAtCapturePointToRecipePoint, point, converted);
}

ZelError CZelCore::ConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point,
                                                      tagZelFPoint* converted) {
  return Tell(imageServer, zel::ConvertRecipePointToAtCapturePoint, point, converted);
}

ZelError CZelCore::ConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted) {
  return Tell(imageServer, zel::ConvertRecipeRectToAtCaptureRect, rect, converted);
}
