#include "imageserver/develop/photo_moment.h"

#include "imageserver/open/frame_selection.h"
#include "imageserver/state/memory_cache.h"

namespace zel {

PhotoMoment::PhotoMoment(PhotoState& photo, const ReadyScope&)
    : PhotoState(photo, ForRequest{}), photo_(photo), tablesOfPhoto_(photo.process) {
  if (status.showsPlayedFrame) {  // the player goes on from there; pictures are of the selected frame
    LeavePlayedFrame(*this);
    Check(Refresh(*this));
  }
  const LockScope scope(*fileUse->lock);
  ++fileUse->requests;
}

// Also after a failure: the tables that were made until then are good, and the file may have turned out damaged.
PhotoMoment::~PhotoMoment() {
  --fileUse->requests;
  BestEffort(Guarded([this] {
    HandBack();
    return kZelError_None;
  }));
}

void PhotoMoment::HandBack() {
  const LockScope scope(*photo_.lock);
  const auto frameOf = [](const PhotoState& shown) { return shown.parse->GetOr(prop::ParsedFrameIndex, 0); };
  // What was made for another frame or HDR mode, or before new lens data and looks came, is of no use to the photo.
  if (photo_.process.get() == tablesOfPhoto_.get() && !photo_.status.showsPlayedFrame &&
      frameOf(photo_) == frameOf(*this) && photo_.modes.hdr == modes.hdr) {
    if (process) {
      CZelProcessData& tables = EnsureProcessData(photo_);
      if (process->prepared) {
        tables.SetColorSpace(process->colorSpace());
        tables.SetRawStageSetting(process->rawStageSetting());
        tables.KeepCachesOf(*process);
      }
      process->CopyAllTo(tables);
    }
    if (kept.shrinkImage) photo_.kept.shrinkImage = kept.shrinkImage, photo_.kept.shrinkKey = kept.shrinkKey;
    constexpr ZelPropertyID kAnalysis = kZelPropertyRestorationAnalysis;
    CZelCombinedRecipe own(photo_.layers());  // the request may have had other settings
    if (const auto* made = memory->GetObject<CZelObject>(kAnalysis);
        made && own.IsOn(prop::RestorationAmount) && !own.HasValue(kAnalysis))
      photo_.memory->SetObjectIfHeld(kAnalysis, made);
    if (photo_.status.developable && !status.developable) {
      photo_.status.developable = false;
      CleanUpParseData(photo_);
    }
  }
  ApplyMemoryCacheLevel(photo_);
}

}  // namespace zel
