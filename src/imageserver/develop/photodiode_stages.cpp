/*
 * Runs the measuring and aiming stages with parameters built from the photo and the request's
 * recipe. For a picture, control goes from the source's store, which may hold both maps already,
 * through measuring if either is missing, to aiming, which gets the picture and the maps together.
 * Aiming writes its record into the request's information, so it has to come before the develop
 * that reads it there.
 */
#include "imageserver/develop/photodiode_stages.h"

#include "imageserver/parameters/develop_parameters.h"
#include "pipeline/photodiode_images.h"
#include "proc/photodiode_operation.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

using Images = ZelRef<CZelImageArray>;

ZelRef<CZelPropertyServer> ParametersOfStage(PhotoState& photo, const ZelDevelopRequest& request, kZelProcessLV level) {
  ZelDevelopRequest stage;
  stage.sequence = kZelProcessSequenceType_Photodiodes;
  stage.level = level;
  // The request's own recipe wins; the one in its information counts only where there is none.
  stage.recipe = request.recipe ? request.recipe : request.info->recipe.get();
  stage.prepare = false;  // the stages work on the plain samples
  return BuildDevelopParameters(photo, stage);
}

}  // namespace

Images RunMeasuringStage(PhotoState& photo, const ZelDevelopRequest& request, const CZelImageArray& inputs) {
  return MeasureSecondPicture(ParametersOfStage(photo, request, kZelProcessLV_1st), inputs);
}

Images RunAimingStage(PhotoState& photo, const ZelDevelopRequest& request, const CZelImageArray& inputs) {
  const auto run = ParametersOfStage(photo, request, kZelProcessLV_2nd);
  RefusePhotodiodeSettingsButSharpening(*run);          // RunMeasuringStage depends on none of them
  Images made = AimPhotodiodeSharpening(*run, inputs);  // three pictures, which all carry the record
  request.info->values.processingRecord = ZelFindImageInArray(made.get(), kImageKind_Stage)->processingRecord;
  return made;
}

Images RunBothPhotodiodeStages(PhotoState& photo, const ZelDevelopRequest& request, const Source& source) {
  const auto inputs = MakeZel<CZelImageArray>();
  inputs->Append(source.picture);
  const auto& store = source.store;
  ZelRef<CZelImage> certainty, shift;
  // Without a store both maps stay empty here, so that such a source is measured at each call.
  if (store) certainty = store->Find(source.key, DecodedSource::kCertaintyMap);
  if (store) shift = store->Find(source.key, DecodedSource::kShiftMap);
  // One missing map is enough to measure again, and then both are replaced, so that the pair comes
  // from a single measurement.
  if (!certainty || !shift) {
    const Images measured = RunMeasuringStage(photo, request, *inputs);
    // The array goes at the end of this block; a reference of their own keeps the maps alive for
    // aiming.
    certainty = ZelRef<CZelImage>::Retain(ZelFindImageInArray(measured.get(), kImageKind_Certainty));
    shift = ZelRef<CZelImage>::Retain(ZelFindImageInArray(measured.get(), kImageKind_Shift));
    if (store) store->Keep(source.key, certainty, DecodedSource::kCertaintyMap);
    if (store) store->Keep(source.key, shift, DecodedSource::kShiftMap);
  }
  // Added only now, as measuring takes the picture alone.
  inputs->Append(certainty);
  inputs->Append(shift);
  return RunAimingStage(photo, request, *inputs);
}

}  // namespace zel
