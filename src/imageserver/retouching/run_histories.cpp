#include "imageserver/retouching/run_histories.h"

#include "camera/request_names.h"
#include "imageserver/rules/retouch_settings.h"
#include "pipeline/develop_server.h"
#include "retouch/history_conversion.h"

using namespace zel;

namespace {

struct Shown {
  bool stamps = false, parts = false, dust = false;
};

// Staged work plays each kind of edit at one of its levels.
Shown ShownBy(const ZelDevelopRequest& request) {
  const bool first = request.level == kZelProcessLV_1st;
  switch (request.sequence) {
    case kZelProcessSequenceType_Normal:
    case kZelProcessSequenceType_LensPreview:
    case kZelProcessSequenceType_CopyStamp:
    case kZelProcessSequenceType_RGBClick:
      return {!first, !first, !first};
    case kZelProcessSequenceType_RGBHistogram:
    case kZelProcessSequenceType_RAWHistogram:
    case kZelProcessSequenceType_ExpComposite:
      return {first, first, first};
    case kZelProcessSequenceType_HDRComposite:
      return {.stamps = !first, .parts = first, .dust = first};
    case kZelProcessSequenceType_PartAdjustment:
      return {.parts = !first, .dust = first};
    default:
      const bool later = ZelIsFastPreviewLaterLevel(request.sequence, request.level);
      return {later, later, later};
  }
}

}  // namespace

void ZelConvertHistoriesForRun(CZelPropertyServer& run, const ZelDevelopRequest& request, double scale) {
  CZelProcessData* process = run.processData();
  if (!process || request.source != kZelImageSrc_FullView) return;
  std::optional<CZelCopyStampCoordinateAxisConverter> made;  // most photos need none
  const auto converter = [&]() -> auto& {
    return made ? *made : made.emplace(ZelRef<CZelPropertyServer>::Retain(&run), scale);
  };
  // Not as a copy: the run leaves saved areas in it.
  const auto keep = [&](ZelPropertyID id, ZelRef<CZelObject> history) {
    Check(process->AdoptPropertyValue(id, {}, CZelAnyValue::OfObject(std::move(history))));
  };

  const Shown shown = ShownBy(request);
  // Dust was found in the picture as it is shown, which one of plain light is far from.
  const bool linear = request.sequence == kZelProcessSequenceType_ExpComposite && IsRawDevelop(run);
  if (const auto* stamps = ZelActiveStamps(run); stamps && shown.stamps) {
    keep(kZelPropertyRunCopyStampHistory,
         ConvertCopyStampHistory(*stamps, converter(), linear ? ZelDustRepairs::LeftOut : ZelDustRepairs::Kept));
  }
  if (const auto* dust = ZelActiveDustDeletion(run); dust && shown.dust && !linear)
    keep(kZelPropertyRunDustDeleteHistory, ConvertDustDeleteHistory(*dust, converter()));
  if (!shown.parts || !run.IsOn(prop::PartAdjustmentState)) return;
  for (size_t group = 0; group < kZelPartGroupCount; ++group) {
    const auto* strokes = run.GetObject<CZelPartAdjustmentHistoryData>(kZelPartAdjustmentHistories[group]);
    if (strokes && !strokes->IsEmpty())
      keep(kZelRunPartAdjustmentHistories[group], ConvertPartAdjustmentHistory(*strokes, converter()));
  }
}
