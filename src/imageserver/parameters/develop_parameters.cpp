#include "imageserver/parameters/develop_parameters.h"

#include <array>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/request_names.h"
#include "colour/curves/curve_records.h"
#include "imageserver/parameters/run_rules.h"
#include "imageserver/parameters/vignetting_dump.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/state/layer_values.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"
#include "run/tables/preparation.h"

namespace zel {
namespace {

// The bit depth of levels can carry marks: that these are to be replaced, or came from another photo. Steps take it as
// a number, so the marks go before the layers are copied for the run. The photo itself loses them too: its refresh has
// acted on them. Of a Lookset only the one in use matters here.
void ClearLevelMarks(CZelPropertyContainer* recipe) {
  if (!recipe) return;
  const auto clear = [recipe](ZelPropertyID id, size_t offset) {
    // Stored records can be shorter than they should be; for editing they have their full length.
    auto* record = static_cast<uint8_t*>(recipe->EditValue(id));
    if (!record) return;
    double bitDepth = 0;
    std::memcpy(&bitDepth, record + offset, sizeof bitDepth);
    bitDepth = PlainBitDepth(bitDepth);
    std::memcpy(record + offset, &bitDepth, sizeof bitDepth);
  };
  clear(prop::LevelRecord, 0);
  clear(ZelLooksetPropertyId(recipe->GetOr(prop::LooksetID, kNoLookset)), offsetof(ZelPresetBlock, levels));
}

// A picture that lies ready in the file is developed already. Of the settings only these still count.
ZelRef<CZelRecipe> RecipeForEmbeddedPicture(const ZelLayers& layers) {
  auto recipe = MakeZel<CZelRecipe>();
  CZelCombinedRecipe asSet(layers.memory, layers.file, layers.atCapture, nullptr, nullptr);
  for (const ZelPropertyID id :
       {kZelPropertyOrientation, kZelPropertyColorSpace, kZelPropertyRating, kZelPropertyRatingCompanion})
    if (uint32_t value = 0; asSet.GetPropertyData(id, 0, sizeof value, &value) == kZelError_None)
      recipe->SetIfHeld(id, value);
  return recipe;
}

ZelRef<CZelPropertyServer> MakeRun(const PhotoState& photo, const ZelDevelopRequest& request, const ZelLayers& layers) {
  CZelPropertyServer::Source source;
  source.stream = photo.stream.get();
  source.memory = layers.memory;
  source.file = layers.file;
  source.atCapture = layers.atCapture;
  source.defaults = photo.defaults.get();
  source.parse = photo.parse.get();
  source.lensData = photo.cameraParameterData;
  ZelRef<CZelRecipe> forEmbedded;
  const RunValues values = ValuesOf(photo, request);
  if (ZelIsEmbeddedImageSource(values.imageSource)) {
    forEmbedded = RecipeForEmbeddedPicture(layers);
    source.memory = source.file = source.atCapture = source.defaults = forEmbedded.get();
  }
  return MakeZel<CZelPropertyServer>(source, values);
}

// Stamps that were undone stay in the history of an open editing mode, which can redo them.
void DropUndoneStamps(const ZelLayers& layers) {
  for (CZelPropertyContainer* layer : {layers.memory, layers.file, layers.atCapture}) {
    if (!layer || !layer->HasValue(kZelPropertyCopyStampHistory)) continue;
    const auto* history = layer->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
    if (history && history->CanRedo()) {
      auto* own = static_cast<CZelObject*>(layer->EditValue(kZelPropertyCopyStampHistory));
      As<CZelCopyStampHistoryData>(own)->TruncateAfterCurrent();
    }
    return;  // the other layers are covered by this one
  }
}

// The tables that steps look their values up in. The run takes over those of the photo that still hold, makes the
// others, and leaves all of them to the photo.
void PrepareTables(PhotoState& photo, const ZelDevelopRequest& request, CZelPropertyServer& run) {
  CZelProcessData& tables = *run.processData();
  const auto askCamera = [&] { Check(PrepareModelParameterTables(tables, run, photo.model.get())); };
  askCamera();
  tables.TakeFittingTablesFrom(*photo.process);
  if (!request.prepare) return;

  DropUndoneStamps(run.layers());
  Check(PrepareWhiteBalance(tables, run));
  // The answers of a camera can go by the white balance, which is known only now. Hosts know pictures of older system
  // cameras by the first answers.
  const uint32_t model = run.GetOr(prop::ModelID, 0);
  const bool keepsFirstAnswers = ZelIsHighBitSystemCameraModel(model) && GetModelIndex(model) < 98;
  if (!keepsFirstAnswers) askCamera();
  Check(PrepareForImageServer(tables, run));
  if (request.isOfMergedPicture()) {  // whose shots have had their white balance
    constexpr std::array<int32_t, 4> kNeutral = {1024, 1024, 1024, 1024};
    for (const ZelPropertyID id :
         {kZelPropertyRunWhiteBalanceGains, kZelPropertyRunPreviewGains, kZelPropertyChannelGains})
      tables.SetIfHeld(id, kNeutral);
  }
  if (ZelIsImageParameterLogEnabled()) DumpVignettingTable(run);
  photo.process->TakeAllTablesFrom(tables);
  tables.CopyAllTo(*photo.process);  // the single values
}

}  // namespace

ZelRef<CZelPropertyServer> BuildDevelopParameters(PhotoState& photo, const ZelDevelopRequest& request) {
  const LockScope scope(*photo.lock);
  if (!photo.parse) throw CZelException(kZelError_PartMissing);
  EnsureProcessData(photo);
  const ZelLayers layers = LayersOf(photo, request);
  ClearLevelMarks(layers.file);
  ClearLevelMarks(layers.memory);
  auto run = MakeRun(photo, request, layers);
  ApplyRunRules(photo, request, *run);
  // A picture that is kept for HDR output holds light, up to full scale. With edits of curves or colours it holds PQ
  // codes instead.
  if (run->values.hdrSubMode == kHdrKept && !HasCurveOrColourEdits(*run))
    run->processData()->SetIfHeld(prop::RunHDRFullScale, 1);
  if (photo.status.developable) PrepareTables(photo, request, *run);
  return run;
}

bool HasCurveOrColourEdits(CZelPropertyServer& run) {
  CZelPropertyContainer* captured = run.layers().atCapture;
  if (!captured) return false;
  CZelCombinedRecipe settings(run.layers());
  ZelToneCurveSet neutral, curves;
  InitToneCurveSet(&neutral);
  curves = neutral;
  settings.ReadIfPresent(prop::ToneCurveSet, &curves);
  if (std::memcmp(&curves, &neutral, sizeof curves) != 0) return true;

  for (const ZelPropertyID id : kCurvesAndColours)
    if (id != kZelPropertyToneCurveSet && ReadBytes(settings, id) != ReadBytes(*captured, id)) return true;

  if (!settings.HasValue(prop::PartAdjustmentState)) return false;
  const ZelPartAdjustmentState groups = ZelCollectPartAdjustmentState(settings);
  for (size_t group = 0; group < kZelPartGroupCount; ++group)
    if (ZelIsGroupShown(groups, group)) return true;
  return false;
}

}  // namespace zel
