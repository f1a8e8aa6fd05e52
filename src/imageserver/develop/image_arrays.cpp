#include "imageserver/develop/image_arrays.h"

#include "core/clone.h"
#include "imageserver/develop/photodiode_stages.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/settings/properties.h"
#include "proc/detail/colour_moire.h"
#include "proc/photodiode_operation.h"
#include "retouch/parts/part_groups.h"
#include "run/develop_predicates.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;
using Images = ZelRef<CZelImageArray>;

// Hosts may change what they get, so they get no view of another picture.
Image WithOwnPixels(const Image& image) {
  Image own = image->IsView() ? image->Duplicate() : image;
  own->processingRecord = image->processingRecord;  // which a duplicate lacks
  own->workingCopy = 0;
  return own;
}

CZelImage* FirstOf(const CZelImageArray& images) {
  constexpr uint32_t kAnyKind = 0;
  return ZelFindImageInArray(&images, kAnyKind);
}

class ArrayRequest {
 public:
  ArrayRequest(PhotoMoment& photo, const ZelDevelopRequest& request, CZelImageArray& inputs)
      : photo_(photo), request_(request), inputs_(inputs) {}

  Images Run() {
    if (request_.sequence == kZelProcessSequenceType_Photodiodes && photo_.facts.dualPhotodiode != 0) {
      RunPhotodiodeLevel();
    } else if (request_.sequence == kZelProcessSequenceType_PartAdjustment) {
      const bool isBeforePainting = request_.level == kZelProcessLV_1st || request_.level == kZelProcessLV_2nd;
      isBeforePainting ? MakePicturesToPaintOn() : PaintAdjustments();
    } else if (request_.sequence == kZelProcessSequenceType_ColorMoire) {
      AddPictureWithoutMoire();
    } else {
      DevelopOne();
    }
    return std::move(made_);
  }

 private:
  void Append(const Image& image) {
    if (!image) return;
    if (!made_) made_ = MakeZel<CZelImageArray>();
    made_->Append(WithOwnPixels(image));
  }
  void AppendAll(const Images& images) {
    for (const Image& image : *images) Append(image);
  }

  // Without an input the photo's own full view is developed. What comes beside the picture goes into the array first.
  Image Develop(CZelImage* input, kZelProcessLV level, CZelObject* extra = nullptr) {
    Images beside;
    ZelDevelopRequest request = request_;
    request.source = input ? static_cast<kZelImageSrc>(input->imageSource) : kZelImageSrc_FullView;
    request.level = level;
    request.input = input;
    request.extra = extra;
    request.images = &beside;
    Image developed = RunProcessImage(photo_, request);
    if (beside) AppendAll(beside);
    return developed;
  }

  // On a copy of the host's information, which other threads may use at the same time.
  void AttachInputs() {
    ownInfo_ = CloneOf(*request_.info);
    request_.info = ownInfo_.get();
    request_.info->attachedInput = ZelRef<CZelObject>::Retain(&inputs_);
  }

  // ---- second photodiodes ----

  // The first level measures the shot, the second aims the sharpening as the settings want it, and the others develop
  // what the second made. A number that is no level makes nothing.
  void RunPhotodiodeLevel() {
    switch (request_.level) {
      case kZelProcessLV_1st:
        return AppendAll(RunMeasuringStage(photo_, request_, inputs_));
      case kZelProcessLV_2nd:
        return AppendAll(RunAimingStage(photo_, request_, inputs_));
      case kZelProcessLV_All:
      case kZelProcessLV_3rd:
        return DevelopPhotodiodeStage();
    }
  }

  void DevelopPhotodiodeStage() {
    CZelImage* stage = ZelFindImageInArray(&inputs_, kImageKind_Stage);
    if (!stage) throw CZelException(kZelError_NullPointer);
    AttachInputs();
    request_.info->values.processingRecord = stage->processingRecord;
    request_.sequence = kZelProcessSequenceType_Normal;
    const Image developed = Develop(stage, kZelProcessLV_All);
    made_ = nullptr;  // without what came beside the picture
    Append(developed);
  }

  // ---- part adjustments ----

  // A copy, as a host may change its array meanwhile.
  Images FurtherInputs() const {
    const auto further = MakeZel<CZelImageArray>();
    for (uint32_t i = 1; i < inputs_.Count(); ++i) further->Append(*inputs_.Item(i));
    return further;
  }

  // Level 1 is developed from the decoded picture, and level 2 turns what level 1 made. Further inputs (the picture
  // without moire, or masks) were made from a level 1 already, so both levels only turn them.
  void MakePicturesToPaintOn() {
    made_ = MakeZel<CZelImageArray>();
    const Images further = FurtherInputs();
    // Hosts know level 1 to answer the further pictures alone. The first one is developed all the same: what cannot be
    // developed fails here, and the photo keeps the tables for level 2.
    const Image developed = Develop(FirstOf(inputs_), request_.level);
    if (request_.level == kZelProcessLV_2nd) Append(developed);
    for (const Image& input : *further)
      if (input) Append(Develop(input.get(), kZelProcessLV_2nd));
  }

  // The first further input is the same picture without moire: the last group of adjustments is painted from that.
  // Level 3 paints without it; hosts know it so.
  void PaintAdjustments() {
    const Images further = request_.level == kZelProcessLV_All ? FurtherInputs() : nullptr;
    Append(Develop(FirstOf(inputs_), request_.level, further.get()));
  }

  // ---- pictures without moire ----

  Image WithoutMoire(CZelImage& picture) const {
    constexpr int32_t kStrongest = 5;
    const auto run = BuildDevelopParameters(photo_);
    run->progress = request_.info->progress;
    StepChain chain(run);
    auto& step = chain.Add<CZelColorMoireReductionProc>();
    step.fixedLevel = kStrongest;
    step.wholePicture = true;
    return WithOwnPixels(
        chain.Run(*CZelImage::CreateView(picture)));  // a view, so that the step leaves `picture` alone
  }

  void AddPictureWithoutMoire() {
    CZelImage* picture = FirstOf(inputs_);
    if (!picture) return;
    // The answer is the host's own array, which may hold the second picture already.
    if (inputs_.Count() == 1) inputs_.Append(WithoutMoire(*picture));
    made_ = Images::Retain(&inputs_);
  }

  // Hosts know it by these words at 1, though other numbers show the group too.
  bool IsMoireGroupOn() const {
    ZelPartAdjustmentState state{};
    return ReadValue(photo_, prop::PartAdjustmentState, &state) == kZelError_None && state[kZelMoireGroup] == 1 &&
           state[kZelPartGroupCount + kZelMoireGroup] == 1;
  }

  // ---- all other kinds of work ----

  void DevelopOne() {
    CZelImage* input = FirstOf(inputs_);
    CZelCombinedRecipe settings(LayersOf(photo_, request_));
    if (UsesPhotodiodeMaps(request_.sequence, request_.level) && ZelUsesSecondPhotodiodes(settings)) {
      // A host may have run the stages of the second photodiodes itself. Then their main picture is developed, and the
      // run finds their maps among the attached inputs.
      if (CZelImage* stage = ZelFindImageInArray(&inputs_, kImageKind_Stage)) input = stage;
      AttachInputs();
    }
    const Image developed = Develop(input, request_.level);  // gives `photo_` the settings of the request, too
    Append(developed);
    if (developed && developed->channels >= 3 && IsMoireGroupOn()) Append(WithoutMoire(*developed));
  }

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  CZelImageArray& inputs_;
  ZelRef<CZelProcessImageInfo> ownInfo_;
  Images made_;
};

}  // namespace

Images zel::RunProcessImageArray(PhotoState& photo, const ZelDevelopRequest& request, CZelImageArray& inputs) {
  PhotoMoment moment(photo);
  return ArrayRequest(moment, request, inputs).Run();
}
