#include "imageserver/develop/photodiode_stages.h"

#include "pipeline/photodiode_images.h"
#include "proc/photodiode_operation.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

using Images = ICZelImageServer::Images;

ZelRef<CZelPropertyServer> ParametersOfStage(CZelImageServer& server, const ZelDevelopRequest& request,
                                             kZelProcessLV level) {
  ZelDevelopRequest stage;
  stage.sequence = kZelProcessSequenceType_Photodiodes;
  stage.level = level;
  stage.info = request.info;
  stage.recipe = request.recipe;
  stage.prepare = false;
  return BuildDevelopParameters(server, stage);
}

}  // namespace

Images RunSubEngineDecodeStage(CZelImageServer& server, const ZelDevelopRequest& request,
                               const CZelImageArray& inputs) {
  return BuildSpecialProcessingImages(ParametersOfStage(server, request, kZelProcessLV_1st), inputs);
}

Images RunSubEngineStage(CZelImageServer& server, const ZelDevelopRequest& request, const CZelImageArray& inputs) {
  const auto run = ParametersOfStage(server, request, kZelProcessLV_2nd);
  RefuseOtherPhotodiodeSettings(*run);
  Images made = AimPhotodiodeSharpening(*run, inputs);
  request.info->values.reserved = ZelFindImageInArray(made.get(), kImageKind_Stage)->processingRecord;
  return made;
}

Images RunSubEngineStages(CZelImageServer& server, const ZelDevelopRequest& request, CZelImage& main,
                          const DecodedSource* store, const std::vector<uint8_t>& key) {
  const auto inputs = MakeZel<CZelImageArray>();
  inputs->Append(ZelRef<CZelImage>::Retain(&main));
  ZelRef<CZelImage> certainty, shift;
  if (store) certainty = store->Find(key, DecodedSource::kCertaintyMap);
  if (store) shift = store->Find(key, DecodedSource::kShiftMap);
  if (!certainty || !shift) {
    const Images measured = RunSubEngineDecodeStage(server, request, *inputs);
    certainty = ZelRef<CZelImage>::Retain(ZelFindImageInArray(measured.get(), kImageKind_Certainty));
    shift = ZelRef<CZelImage>::Retain(ZelFindImageInArray(measured.get(), kImageKind_Shift));
    if (store) store->Keep(key, certainty, DecodedSource::kCertaintyMap);
    if (store) store->Keep(key, shift, DecodedSource::kShiftMap);
  }
  inputs->Append(certainty);
  inputs->Append(shift);
  return RunSubEngineStage(server, request, *inputs);
}

}  // namespace zel
