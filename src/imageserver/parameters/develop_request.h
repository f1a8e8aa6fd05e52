// One request for a picture.
#pragma once

#include "image/image_array.h"
#include "imageserver/state/photo_state.h"
#include "run/request_settings.h"
#include "run/run_values.h"

namespace zel {
class Retouching;
}

struct ZelDevelopRequest {
  // What the host asks for.
  kZelImageSrc source = kZelImageSrc_FullView;
  kZelProcessSequenceType sequence = kZelProcessSequenceType_Normal;
  kZelProcessLV level = kZelProcessLV_All;
  tagZelRect rect{0, 0, 1, 1};  // of the full view
  tagZelSize outputSize{1, 1};
  CZelImage* input = nullptr;            // the decoded source, or a picture that an earlier request made of it
  CZelProcessImageInfo* info = nullptr;  // null: as if the host had set nothing, with this progress
  zel::ProgressTarget progress = {};
  CZelObject* extra = nullptr;                    // a further input, for callers inside the engine
  zel::ZelRef<CZelImageArray>* images = nullptr;  // where an array of results goes
  zel::Retouching* retouching = nullptr;          // takes what the run saves for undoing stamps; may be null

  // Stands in the place of the memory recipe, the photo's or that of `info`, for this request only; may be null.
  CZelRecipe* recipe = nullptr;

  bool keepSourceDepth = false;  // both as in RunValues
  bool ownSource = false;
  bool prepare = true;  // also white balance, lens data and tables

  CZelProcessImageInfo::Values wanted() const { return info ? info->values : CZelProcessImageInfo::Values{}; }
  bool isComposite() const {
    return sequence == kZelProcessSequenceType_ExpComposite || sequence == kZelProcessSequenceType_HDRComposite;
  }
  // The first level of a composite is for its shots.
  bool isOfMergedPicture() const { return isComposite() && level != kZelProcessLV_1st; }
  bool isForCloud() const { return info && info->values.cloudImageMode == kZelCloudImage; }
};

namespace zel {

// The layers that a request is developed with. For the duration of the lock.
ZelLayers LayersOf(const PhotoLayers& photo, const ZelDevelopRequest& request);
// The size at which a picture of the file is shown with these settings; throws kZelError_DataMissing where it has none.
tagZelSize ShownSize(const ZelLayers& layers, kZelImageSrc source);
inline tagZelSize FullViewSize(const ZelLayers& layers) { return ShownSize(layers, kZelImageSrc_FullView); }
inline constexpr uint32_t kUsualPriority = 4;  // of threads, where the host sets none
// Below 0: automatic, for which hosts set the four top bits.
int32_t ThreadCountOf(const CZelProcessImageInfo::Values& wanted);
// All that the steps of a develop see of the request. Throws kZelError_NotSupported where retouching is asked to make
// an ordinary picture of one that was kept for HDR output.
RunValues ValuesOf(const PhotoState& photo, const ZelDevelopRequest& request);

}  // namespace zel
