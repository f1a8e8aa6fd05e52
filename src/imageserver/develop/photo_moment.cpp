#include "imageserver/develop/photo_moment.h"

#include "imageserver/open/frame_selection.h"
#include "imageserver/state/memory_cache.h"

namespace zel {

PhotoMoment::PhotoMoment(PhotoState& photo, const ReadyScope&)
    : PhotoState(photo, ForRequest{}), photo_(photo), processOfPhoto_(photo.process) {
  if (status.showsPlayedFrame) {  // a player goes on with the photo; this copy goes back to the selected frame
    LeavePlayedFrame(*this);
    Check(Refresh(*this));
  }
  // Waits for a save that runs: it has looked at this count, and believes that nobody reads.
  const LockScope scope(*fileUse->lock);
  ++fileUse->requests;
}

// Also after a failure: the tables that were made until then are good, and the file may have turned out damaged.
PhotoMoment::~PhotoMoment() {
  --fileUse->requests;  // without the lock, as a save may well believe that somebody still reads
  BestEffort(Guarded([this] {
    HandBack();
    return kZelError_None;
  }));
}

// Whether the photo can use what was made for this copy. It cannot once it shows another frame or HDR mode, or has new
// lens data or looks, which bring new process data with them. It may have no parse data while its file is away.
bool PhotoMoment::StillFitsPhoto() const {
  const auto frameOf = [](const PhotoState& shown) { return shown.parse->GetOr(prop::ParsedFrameIndex, 0); };
  return photo_.parse && photo_.process.get() == processOfPhoto_.get() && !photo_.status.showsPlayedFrame &&
         frameOf(photo_) == frameOf(*this) && photo_.modes.hdr == modes.hdr;
}

void PhotoMoment::HandBackTables() {
  if (!process) return;
  CZelProcessData& tables = EnsureProcessData(photo_);
  if (process->prepared) {  // else no develop has made any
    tables.SetColorSpace(process->colorSpace());
    tables.SetRawStageSetting(process->rawStageSetting());
    tables.TakeAllTablesFrom(*process);
  }
  process->CopyAllTo(tables);  // the single values
}

// What a restoration found out about the photo becomes one of its settings. Only where the photo itself asks for a
// restoration: the request may have had settings of its own.
void PhotoMoment::HandBackAnalysis() {
  constexpr ZelPropertyID kAnalysis = kZelPropertyRestorationAnalysis;
  const auto* made = memory->GetObject<CZelObject>(kAnalysis);
  CZelCombinedRecipe settings(photo_.layers());
  if (made && settings.IsOn(prop::RestorationAmount) && !settings.HasValue(kAnalysis))
    photo_.memory->SetObjectIfHeld(kAnalysis, made);
}

void PhotoMoment::HandBack() {
  const LockScope scope(*photo_.lock);
  if (StillFitsPhoto()) {
    HandBackTables();
    if (kept.shrinkImage) {  // its key tells whether it still fits
      photo_.kept.shrinkImage = kept.shrinkImage;
      photo_.kept.shrinkKey = kept.shrinkKey;
    }
    HandBackAnalysis();
    if (photo_.status.developable && !status.developable) {  // the file turned out damaged
      photo_.status.developable = false;
      DropAllSettings(photo_);
    }
  }
  ApplyMemoryCacheLevel(photo_);
}

}  // namespace zel
