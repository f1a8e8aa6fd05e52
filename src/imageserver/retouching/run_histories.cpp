#include "imageserver/retouching/run_histories.h"

#include "camera/request_names.h"
#include "imageserver/rules/retouch_settings.h"
#include "pipeline/develop_server.h"
#include "pipeline/work_kinds.h"
#include "retouch/history_conversion.h"

using namespace zel;

namespace {

// At which levels of a request each kind of edit is played; hosts rely on it. `Later` are all but the first, also the
// one of work that has no levels.
struct PlayedAt {
  Levels stamps, adjustments, dust;
};

PlayedAt LevelsOf(uint32_t sequence) {
  constexpr Levels kFirst{Levels::First}, kLater{Levels::Later}, kNone{Levels::None};
  switch (sequence) {
    case kZelProcessSequenceType_Normal:
    case kZelProcessSequenceType_LensPreview:
    case kZelProcessSequenceType_CopyStamp:
    case kZelProcessSequenceType_RGBClick:
      return {kLater, kLater, kLater};
    case kZelProcessSequenceType_RGBHistogram:
    case kZelProcessSequenceType_RAWHistogram:
    case kZelProcessSequenceType_ExpComposite:
      return {kFirst, kFirst, kFirst};
    case kZelProcessSequenceType_HDRComposite:
      return {.stamps = kLater, .adjustments = kFirst, .dust = kFirst};
    case kZelProcessSequenceType_PartAdjustment:
      return {.stamps = kNone, .adjustments = kLater, .dust = kFirst};
    default:
      return ZelIsFastPreviewSequence(sequence) ? PlayedAt{kLater, kLater, kLater} : PlayedAt{kNone, kNone, kNone};
  }
}

}  // namespace

void ZelConvertHistoriesForRun(CZelPropertyServer& run, const ZelDevelopRequest& request, double scale) {
  if (run.values.imageSource != kZelImageSrc_FullView) return;  // thumbnails and previews show no retouching

  std::optional<CZelCopyStampCoordinateAxisConverter> made;  // most photos need none
  const auto converter = [&]() -> auto& {
    return made ? *made : made.emplace(ZelRef<CZelPropertyServer>::Retain(&run), scale);
  };
  // The run gets the converted history itself, no copy: there it leaves what undoing needs, for
  // `Retouching::TakeSavedAreas`.
  const auto give = [&](ZelPropertyID id, ZelRef<CZelObject> history) {
    Check(run.processData()->AdoptPropertyValue(id, {}, CZelAnyValue::OfObject(std::move(history))));
  };

  const PlayedAt levels = LevelsOf(request.sequence);
  // The shots of a double exposure are added up as plain light, where dust looks too different from the picture in
  // which it was found. Repairs that a host made one by one stand among the stamps.
  const bool isPlainLight = request.sequence == kZelProcessSequenceType_ExpComposite && IsRawDevelop(run);
  if (const auto* stamps = ZelActiveStamps(run); stamps && levels.stamps.Has(request.level)) {
    give(kZelPropertyRunCopyStampHistory,
         ConvertCopyStampHistory(*stamps, converter(), isPlainLight ? ZelDustRepairs::LeftOut : ZelDustRepairs::Kept));
  }
  if (const auto* dust = ZelActiveDustDeletion(run); dust && levels.dust.Has(request.level) && !isPlainLight)
    give(kZelPropertyRunDustDeleteHistory, ConvertDustDeleteHistory(*dust, converter()));
  if (!levels.adjustments.Has(request.level) || !run.IsOn(prop::PartAdjustmentState)) return;
  for (size_t group = 0; group < kZelPartGroupCount; ++group) {
    const auto* strokes = run.GetObject<CZelPartAdjustmentHistoryData>(kZelPartAdjustmentHistories[group]);
    if (strokes && !strokes->IsEmpty())
      give(kZelRunPartAdjustmentHistories[group], ConvertPartAdjustmentHistory(*strokes, converter()));
  }
}
