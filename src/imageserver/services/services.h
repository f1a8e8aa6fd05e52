// What a host can ask of a photo beside its settings and its pictures. Each function takes the lock of the photo.
#pragma once

#include <span>

#include "core/arrays.h"
#include "image/image_array.h"
#include "imageserver/retouching/retouching.h"
#include "run/request_settings.h"

class CZelProfile;

namespace zel {

// ---- work ahead of a develop (set_up.cpp) ----
ZelError IsSetupProcessParameterNeeded(PhotoState& photo, uint32_t* flag);
// What the host brings for it; each may be null.
struct SetUpInputs {
  CZelImage* decoded = nullptr;
  CZelObject* object = nullptr;  // the picture that an item looks at
  const CZelProcessImageInfo* info = nullptr;
  const CZelImageArray* images = nullptr;  // for a reference picture
};
// `item` 0: all that are due.
ZelError SetupProcessParameter(PhotoState& photo, Retouching& retouching, ZelPropertyID item,
                               const SetUpInputs& inputs);

// ---- without developing (embedded_images.cpp) ----
// The bytes of an image in the file: 0 the main one, 1 to 3 smaller ones.
ZelError GetEmbeddedImage(PhotoState& photo, uint32_t index, CZelStream& output);
ZelError CreateRawHistogramImage(PhotoState& photo, CZelImage& source, ZelRef<CZelImage>& image);

// ---- trimming, straightening and places (geometry_services.cpp) ----
ZelError CropRotateCheckPosition(PhotoState& photo, tagZelPoint point, uint32_t* inside);
ZelError CropRotateAdjustPosition(PhotoState& photo, tagZelPoint* point);
ZelError CropRotateAdjustXY(PhotoState& photo, tagZelRect* rect);
ZelError CropRotateAdjustWH(PhotoState& photo, tagZelRect* rect);
ZelError CropRotateAdjustCircularMask(PhotoState& photo);
ZelError ConvertAtCapturePointToRecipePoint(PhotoState& photo, tagZelFPoint point, tagZelFPoint* converted);
ZelError ConvertRecipePointToAtCapturePoint(PhotoState& photo, tagZelFPoint point, tagZelFPoint* converted);
ZelError ConvertRecipeRectToAtCaptureRect(PhotoState& photo, tagZelFRect rect, tagZelFRect* converted);

// ---- clicks and histograms (click_colours.cpp, raw_histogram.cpp) ----
ZelError CanClickWhiteBalance(PhotoState& photo, uint32_t* flag);
ZelError CalculateClickWhiteBalance(PhotoState& photo);
// `shownPicture`, a kZelImageSrc, is the one in whose pixels the point counts.
ZelError GetClickWhiteBalanceRecipe(PhotoState& photo, tagZelPoint point, uint32_t shownPicture, CZelImage* displayed,
                                    CZelRecipe& recipe);
ZelError CanClickRGBGamma(PhotoState& photo, uint32_t* flag);
ZelError GetClickRGBGammaRecipe(PhotoState& photo, const ZelClickedColor& color, CZelRecipe& recipe);
ZelError CalculateRawHistogram(PhotoState& photo, CZelImage& image, std::span<double> bins,
                               const ProgressTarget& progress = {});

// ---- presets: those that a host brings, and those that a file offers beyond the usual (lookset_files.cpp) ----
ZelError SetLooksetFile(PhotoState& photo, const CZelPath& path);
ZelError SetLooksetUserProfile(PhotoState& photo, CZelProfile* profile);
ZelError GetAdditionalLooksetArray(PhotoState& photo, CZelWCHARArray& names, CZelNumberArray& ids);
ZelError GetAdditionalWhiteBalanceArray(PhotoState& photo, CZelWCHARArray& names, CZelNumberArray& ids);

// ---- what photos of the same file hand each other (shared_work.cpp), and new lens data (new_lens_data.cpp) ----
ZelError CopyCacheDataTo(PhotoState& from, PhotoState& to);
ZelError RefreshEachResourceData(PhotoState& photo);

// ---- for players of RAW movies, after PrepareRawMovieFrame (raw_movie.cpp) ----
ZelError CreateRawMovieParam(PhotoState& photo, void** made, uint32_t* size);

}  // namespace zel
