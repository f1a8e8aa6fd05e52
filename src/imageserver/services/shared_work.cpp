// What photos of the same file can hand each other, so that none reads or works out again what another has.
#include <algorithm>
#include <functional>

#include "colour/white_balance/white_balance_record.h"
#include "core/clone.h"
#include "imageserver/open/read_file.h"
#include "imageserver/open/refresh.h"
#include "imageserver/services/services.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Whether a photo that was not read yet would find the same: the settings as shot, in the way of developing that the
// file tells, and with what the library starts photos with now.
bool WouldReadTheSame(const PhotoState& unread, const PhotoState& photo) {
  if (photo.modes.limited != 0 || photo.modes.shotSetting != 0 || unread.modes.limited != 0) return false;
  CZelCombinedRecipe stored(nullptr, photo.file.get(), photo.atCapture.get(), nullptr, nullptr);
  if (photo.modes.hdr >= 0 && static_cast<uint32_t>(photo.modes.hdr) != stored.GetOr(prop::HDRMode, 0)) return false;
  return photo.facts.library == (unread.facts.library ? unread.facts.library : ZelGetSystemRecipeObject());
}

// White-balance words that a series of frames has in common, for a frame that lacks them.
void ShareSeriesLevels(CZelParseData& from, CZelParseData& to) {
  ZelWbRecord source{}, target{};
  if (!from.ReadRecord(kZelPropertyWhiteBalanceRecord, &source)) return;
  if (!to.ReadRecord(kZelPropertyWhiteBalanceRecord, &target)) return;
  if (std::ranges::any_of(target.words904, [](uint32_t word) { return word != 0; })) return;
  std::ranges::copy(source.words904, target.words904);
  IfHeld(to.WriteRecord(kZelPropertyWhiteBalanceRecord, target));
}

void ShareRestoration(const PhotoLayers& from, PhotoLayers& to) {
  CZelCombinedRecipe view(from.layersWithoutProcess());
  for (const ZelPropertyID id : {kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter})
    if (const auto* data = view.GetObject<CZelData>(id); data && to.memory->Exists(id))
      Check(to.memory->SetPropertyData(id, 0, 0, data));
}

// Spares a photo the reading of its file, but for the stored settings: edits that were never saved may have changed the
// other photo's copy of those.
void HandOverFile(PhotoState& photo, PhotoState& unread) {
  unread.facts = photo.facts;
  if (!unread.cameraParameterData) unread.cameraParameterData = photo.cameraParameterData;
  unread.model = CloneOf(photo.model);
  unread.specialPluginObject = CloneOf(photo.specialPluginObject);
  unread.defaults = CloneOf(photo.defaults);
  unread.atCapture = CloneOf(photo.atCapture);
  unread.parse = CloneOf(photo.parse);
  unread.places = photo.places;
  unread.memory->SetFileKind(photo.facts.fileKind);
  unread.memory->SetModified(true);  // its settings are still to meet the file
  if (!photo.facts.isRaw()) unread.memory->ResetRawOnlyProperties();
  for (CZelRecipe* recipe : {unread.memory.get(), unread.atCapture.get(), unread.defaults.get()})
    if (recipe)
      for (const ZelPropertyID id : photo.facts.unsupportedIds) recipe->RemoveProperty(id);
  unread.kept.decoded = photo.kept.decoded;
  if (const LockScope scope(*photo.fileUse->lock); photo.seen)
    unread.seen = std::make_shared<SeenPicture>(*photo.seen);  // by another path the file has another lock
  unread.status.parsed = true;
  unread.status.developable = photo.status.developable;
  if (unread.filePath()) {
    ReadFileRecipe(unread);
  } else {
    unread.file = CloneOf(photo.file);
  }
}

// What was worked out of the picture, for a photo that knows the file.
void HandOverWork(PhotoState& photo, PhotoState& target) {
  target.status.rereadFileRecipe |= photo.status.rereadFileRecipe;
  ShareRestoration(photo, target);
  if (target.parse->GetOr(prop::IsMultiFrameRaw, 0) != 0) ShareSeriesLevels(*photo.parse, *target.parse);
  if (photo.parse->GetOr(prop::ParsedFrameIndex, 0) == target.parse->GetOr(prop::ParsedFrameIndex, 0)) {
    if (photo.facts.rawSizeCode == target.facts.rawSizeCode)
      target.kept.shrinkImage = photo.kept.shrinkImage, target.kept.shrinkKey = photo.kept.shrinkKey;
    if (photo.process && LimitedModeOfLibrary(photo.modes) == 0) {
      if (target.process) {
        target.process->TakeCachesFrom(*photo.process);
      } else {
        target.process = CloneOf(photo.process);
      }
    }
  }
  if (photo.process && target.process && photo.process->HasValue(prop::RunDecodeFailed))
    Check(photo.process->CopyPropertyTo(*target.process, prop::RunDecodeFailed));
  if (!photo.status.developable) {
    target.status.developable = false;
    target.parse->SetIfHeld(prop::DevelopSupported, 0);
  }
  if (!target.status.developable) CleanUpParseData(target);
}

}  // namespace

ZelError zel::CopyCacheDataTo(PhotoState& photo, PhotoState& target) {
  if (&target == &photo) return kZelError_None;
  // Always in the same order, so that two copies in opposite directions never wait for each other.
  const bool first = std::less<>()(&photo, &target);
  const LockScope outer(first ? *photo.lock : *target.lock), inner(first ? *target.lock : *photo.lock);
  // What a player told last is not what the file says.
  if (!photo.status.parsed || photo.status.showsPlayedFrame || target.status.showsPlayedFrame) return kZelError_None;
  const bool isRead = target.status.parsed;
  if (!isRead && !WouldReadTheSame(target, photo)) return kZelError_None;  // it reads the file itself
  if (!isRead) HandOverFile(photo, target);
  HandOverWork(photo, target);
  if (!isRead) IfPossible(Refresh(target));  // its next edit needs its own RAW size and HDR mode
  return kZelError_None;
}
