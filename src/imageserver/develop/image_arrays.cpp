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
  return ZelFindImageInArray(&images, /*kind=*/0);  // any
}

class ArrayRequest {
 public:
  ArrayRequest(PhotoMoment& photo, const ZelDevelopRequest& request, CZelImageArray& inputs)
      : photo_(photo), request_(request), inputs_(inputs) {}

  Images Run() {
    if (request_.sequence == kZelProcessSequenceType_ColorMoire) {
      AddPictureWithoutMoire();
    } else if (request_.sequence == kZelProcessSequenceType_PartAdjustment) {
      RunAdjustmentLevel();
    } else if (request_.sequence == kZelProcessSequenceType_Photodiodes && photo_.facts.dualPhotodiode != 0) {
      RunPhotodiodeLevel();
    } else {
      DevelopOne();
    }
    return std::move(answer_);
  }

 private:
  // Without an input the photo's own full view is developed. The picture comes last, or null; before it there can be
  // the record of HDR output and the mask of a mask engine.
  Images Develop(CZelImage* input, kZelProcessLV level, CZelObject* extra = nullptr) {
    Images developed;
    ZelDevelopRequest request = request_;
    request.source = input ? static_cast<kZelImageSrc>(input->imageSource) : kZelImageSrc_FullView;
    request.level = level;
    request.input = input;
    request.extra = extra;
    request.images = &developed;
    const Image picture = RunProcessImage(photo_, request);
    if (!developed) developed = MakeZel<CZelImageArray>();
    developed->Append(picture);
    return developed;
  }

  void Append(const Image& image) {
    if (!image) return;
    if (!answer_) answer_ = MakeZel<CZelImageArray>();
    answer_->Append(WithOwnPixels(image));
  }
  void AppendAll(const Images& images) {
    for (const Image& image : *images) Append(image);
  }

  // ---- pictures without moire ----

  Image WithoutMoire(CZelImage& picture) const {
    constexpr int32_t kStrongest = 5;
    const auto run = BuildDevelopParameters(photo_);
    run->progress = request_.info->progress;
    StepChain chain(run);
    chain.Add<CZelColorMoireReductionProc>().fixedLevel = kStrongest;
    return WithOwnPixels(chain.Run(*CZelImage::CreateView(picture)));  // so the step leaves `picture` alone
  }

  void AddPictureWithoutMoire() {
    CZelImage* picture = FirstOf(inputs_);
    if (!picture) return;
    // The answer is the host's own array, which may hold the second picture already.
    if (inputs_.Count() == 1) inputs_.Append(WithoutMoire(*picture));
    answer_ = Images::Retain(&inputs_);
  }

  // ---- part adjustments ----

  // A host that edits them has made two pictures by other calls: the photo without them, and the same without moire. It
  // has both turned as they are shown (level 2), and then the adjustments painted on the first (level 0), for which the
  // group that reduces moire takes pixels of the second.
  void RunAdjustmentLevel() {
    CZelImage* first = FirstOf(inputs_);
    const auto further = MakeZel<CZelImageArray>();  // a copy, as the host may change its array meanwhile
    for (uint32_t i = 1; i < inputs_.Count(); ++i) further->Append(*inputs_.Item(i));
    switch (request_.level) {
      case kZelProcessLV_1st:
        // Hosts know it to turn the pictures behind the first one alone. That is developed only for its failures.
        Develop(first, kZelProcessLV_1st);
        return AppendTurned(*further);
      case kZelProcessLV_2nd:
        AppendAll(Develop(first, kZelProcessLV_2nd));
        return AppendTurned(*further);
      case kZelProcessLV_All:
        return AppendAll(Develop(first, kZelProcessLV_All, further.get()));
      default:
        return AppendAll(Develop(first, request_.level));  // hosts know level 3 to paint without the second picture
    }
  }

  void AppendTurned(const CZelImageArray& pictures) {
    if (!answer_) answer_ = MakeZel<CZelImageArray>();  // even for none
    for (const Image& picture : pictures)
      if (picture) AppendAll(Develop(picture.get(), kZelProcessLV_2nd));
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
    Append(Develop(stage, kZelProcessLV_All)->items().back());  // alone: hosts know it so
  }

  // Steps find the maps among them. Other threads may use the host's information, so a copy of it holds them.
  void AttachInputs() {
    ownInfo_ = CloneOf(*request_.info);
    request_.info = ownInfo_.get();
    request_.info->attachedInput = ZelRef<CZelObject>::Retain(&inputs_);
  }

  // ---- all other kinds of work ----

  void DevelopOne() {
    CZelImage* input = FirstOf(inputs_);
    CZelCombinedRecipe settings(LayersOf(photo_, request_));
    if (UsesPhotodiodeMaps(request_.sequence, request_.level) && ZelUsesSecondPhotodiodes(settings)) {
      // A host may have run the stages of the second photodiodes itself. Then their main picture is developed.
      if (CZelImage* stage = ZelFindImageInArray(&inputs_, kImageKind_Stage)) input = stage;
      AttachInputs();
    }
    const Images developed = Develop(input, request_.level);
    AppendAll(developed);
    // The group of part adjustments that reduces moire is painted from a second picture, so a host gets that too while
    // the group is on. `photo_` tells so only now: the develop has given it the settings that came with the request.
    const Image& picture = developed->items().back();
    if (picture && picture->channels >= 3 && IsMoireGroupOn()) Append(WithoutMoire(*picture));
  }

  // Hosts know it by these words at 1, though other numbers show the group too.
  bool IsMoireGroupOn() const {
    ZelPartAdjustmentState state{};
    return ReadValue(photo_, prop::PartAdjustmentState, &state) == kZelError_None && state[kZelMoireGroup] == 1 &&
           state[kZelPartGroupCount + kZelMoireGroup] == 1;
  }

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  CZelImageArray& inputs_;
  ZelRef<CZelProcessImageInfo> ownInfo_;
  Images answer_;
};

}  // namespace

Images zel::RunProcessImageArray(PhotoState& photo, const ZelDevelopRequest& request, CZelImageArray& inputs) {
  PhotoMoment moment(photo);
  return ArrayRequest(moment, request, inputs).Run();
}
