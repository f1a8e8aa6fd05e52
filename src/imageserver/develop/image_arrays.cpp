// Requests that take an array of pictures and answer one: the stages of the second photodiodes, part adjustments with
// their masks, and the second picture without colour stripes that the last group of adjustments is painted from.
#include "imageserver/develop/photodiode_stages.h"
#include "imageserver/develop/pipeline_runner.h"
#include "proc/detail/colour_moire.h"
#include "proc/photodiode_operation.h"
#include "retouch/parts/part_groups.h"
#include "run/develop_predicates.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

using Image = ICZelImageServer::Image;
using Images = ICZelImageServer::Images;

// Hosts may change what they get, so it shares its pixels with nothing.
Image WithOwnPixels(const Image& image) {
  Image own = image->IsView() ? image->Duplicate() : image;
  own->processingRecord = image->processingRecord;
  own->workingCopy = 0;
  return own;
}

class ArrayRequest {
 public:
  ArrayRequest(CZelImageServer& server, const ZelDevelopRequest& request, CZelImageArray& inputs)
      : s(server), r(request), inputs_(inputs) {}
  // Null for a request that makes nothing.
  Images Run();

 private:
  void RunPhotodiodeStage();
  void AdjustParts();
  void AddMoirePicture();
  void DevelopOne();

  Image Develop(CZelImage* input, kZelProcessLV level, CZelObject* extra = nullptr);
  void AttachInputs();
  Image WithoutMoire(CZelImage& picture) const;
  bool PaintsWithoutMoire() const;
  void Append(const Image& image);

  CZelImageServer& s;
  ZelDevelopRequest r;
  CZelImageArray& inputs_;
  ZelRef<CZelObject> ownInfo_;
  Images made_;
};

void ArrayRequest::Append(const Image& image) {
  if (!image) return;
  if (!made_) made_ = MakeZel<CZelImageArray>();
  made_->Append(WithOwnPixels(image));
}

// Without an input the photo's own full view is developed. What comes beside the picture goes into the array first.
Image ArrayRequest::Develop(CZelImage* input, kZelProcessLV level, CZelObject* extra) {
  Images beside;
  ZelDevelopRequest request = r;
  request.source = input ? static_cast<kZelImageSrc>(input->imageSource) : kZelImageSrc_FullView;
  request.level = level;
  request.input = input;
  request.extra = extra;
  request.images = &beside;
  Image developed;
  Check(RunProcessImage(s, request, developed));
  if (beside)
    for (const Image& image : *beside) Append(image);
  return developed;
}

// On a copy of the host's information, which other threads may use at the same time.
void ArrayRequest::AttachInputs() {
  ownInfo_ = r.info->Clone();
  r.info = As<CZelProcessImageInfo>(ownInfo_.get());
  r.info->attachedInput = ZelRef<CZelObject>::Retain(&inputs_);
}

void ArrayRequest::RunPhotodiodeStage() {
  if (r.level == kZelProcessLV_1st || r.level == kZelProcessLV_2nd) {
    const Images made = (r.level == kZelProcessLV_1st ? RunSubEngineDecodeStage : RunSubEngineStage)(s, r, inputs_);
    for (const Image& image : *made) Append(image);
  } else if (r.level == kZelProcessLV_All || r.level == kZelProcessLV_3rd) {
    CZelImage* stage = ZelFindImageInArray(&inputs_, kImageKind_Stage);
    if (!stage) throw CZelException(kZelError_NullPointer);
    AttachInputs();
    r.info->values.reserved = stage->processingRecord;
    r.sequence = kZelProcessSequenceType_Normal;
    const Image developed = Develop(stage, kZelProcessLV_All);
    made_ = nullptr;
    Append(developed);
  }
}

// The pictures behind the first one are its masks.
void ArrayRequest::AdjustParts() {
  const auto masks = MakeZel<CZelImageArray>();
  for (uint32_t i = 1; i < inputs_.Count(); ++i) masks->Append(*inputs_.Item(i));
  const bool withMasks = r.level == kZelProcessLV_All && masks->Count() != 0;
  const Image first = Develop(ZelFindImageInArray(&inputs_, 0), r.level, withMasks ? masks.get() : nullptr);
  if (r.level != kZelProcessLV_1st) Append(first);
  if (r.level != kZelProcessLV_1st && r.level != kZelProcessLV_2nd) return;
  if (!made_) made_ = MakeZel<CZelImageArray>();
  for (const Image& mask : *masks)
    if (mask) Append(Develop(mask.get(), kZelProcessLV_2nd));
}

Image ArrayRequest::WithoutMoire(CZelImage& picture) const {
  constexpr int32_t kStrongest = 5;
  const auto run = BuildDefaultDevelopParameters(s);
  run->progress = r.info->progress;
  StepChain chain(run);
  auto& step = chain.Add<CZelColorMoireReductionProc>();
  step.fixedLevel = kStrongest;
  step.wholePicture = true;
  Image reduced;
  Check(chain.Run(*CZelImage::CreateView(picture), reduced));  // the step may not change a view
  return WithOwnPixels(reduced);
}

void ArrayRequest::AddMoirePicture() {
  CZelImage* picture = ZelFindImageInArray(&inputs_, 0);
  if (!picture) return;
  if (inputs_.Count() == 1) inputs_.Append(WithoutMoire(*picture));
  made_ = Images::Retain(&inputs_);
}

bool ArrayRequest::PaintsWithoutMoire() const {
  const ZelPartAdjustmentState switches = s.GetOr(prop::PartAdjustmentState, {});
  return switches[kZelPartGroupCount - 1] == 1 && switches[2 * kZelPartGroupCount - 1] == 1;
}

void ArrayRequest::DevelopOne() {
  CZelImage* input = ZelFindImageInArray(&inputs_, 0);
  if (UsesPhotodiodeMaps(r.sequence)) {
    const LockScope scope(*s.lock);
    CZelCombinedRecipe settings(LayersOf(s, r));
    if (ZelIsDvSettingActive(settings)) {
      if (CZelImage* stage = ZelFindImageInArray(&inputs_, kImageKind_Stage)) input = stage;
      AttachInputs();
    }
  }
  const Image developed = Develop(input, r.level);
  Append(developed);
  if (developed && developed->channels >= 3 && PaintsWithoutMoire()) Append(WithoutMoire(*developed));
}

Images ArrayRequest::Run() {
  uint32_t secondPicture = 0;
  {
    const LockScope scope(*s.lock);
    Check(s.Refresh());
    secondPicture = s.facts.dualPhotodiode;
  }
  if (r.sequence == kZelProcessSequenceType_Photodiodes && secondPicture != 0) {
    RunPhotodiodeStage();
  } else if (r.sequence == kZelProcessSequenceType_PartAdjustment) {
    AdjustParts();
  } else if (r.sequence == kZelProcessSequenceType_ColorMoire) {
    AddMoirePicture();
  } else {
    DevelopOne();
  }
  return std::move(made_);
}

}  // namespace

ZelError CZelImageServer::ProcessImageArrayWithImageArrayEx(CZelImageArray& inputs, kZelProcessSequenceType sequence,
                                                            kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                            CZelProcessImageInfo* info, Images& images) {
  if (!info) return kZelError_NullPointer;
  ZelDevelopRequest request;
  request.sequence = sequence;
  request.level = level;
  request.rect = rect;
  request.outputSize = size;
  request.info = info;
  return Guarded([&] {
    images = ArrayRequest(*this, request, inputs).Run();
    return kZelError_None;
  });
}
