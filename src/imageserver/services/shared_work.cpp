// What photos of the same file, or a photo and its copy, can hand each other, so that none reads or works out again
// what another has.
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

// Whether `unread` would find the same settings as shot as `from` has. It would not where one of them is in limited
// mode, where `from` has another shot setting or HDR mode than the file asks for, or where the library had other
// settings when `from` was read.
bool WouldReadTheSame(const PhotoState& from, const PhotoState& unread) {
  if (from.modes.limited != 0 || from.modes.shotSetting != 0 || unread.modes.limited != 0) return false;
  CZelCombinedRecipe stored(nullptr, from.file.get(), from.atCapture.get(), nullptr, nullptr);
  if (from.modes.hdr >= 0 && static_cast<uint32_t>(from.modes.hdr) != stored.GetOr(prop::HDRMode, 0)) return false;
  return from.facts.library == (unread.facts.library ? unread.facts.library : ZelGetSystemRecipeObject());
}

// Spares a photo the reading of its file, but for the stored settings: edits that were never saved may have changed the
// copy of those in `from`.
void HandOverFile(PhotoState& from, PhotoState& unread) {
  unread.facts = from.facts;
  if (!unread.cameraParameterData) unread.cameraParameterData = from.cameraParameterData;
  unread.model = CloneOf(from.model);
  unread.specialPluginObject = CloneOf(from.specialPluginObject);
  unread.defaults = CloneOf(from.defaults);
  unread.atCapture = CloneOf(from.atCapture);
  unread.parse = CloneOf(from.parse);
  unread.followedPlaces = from.followedPlaces;
  unread.memory->SetFileKind(from.facts.fileKind);
  unread.memory->SetModified(true);  // so that the next Refresh fits its settings to the file
  if (!from.facts.isRaw()) unread.memory->ResetRawOnlyProperties();
  // New and cloned recipes have room for every setting, also for those that this file lacks.
  for (CZelRecipe* recipe : {unread.memory.get(), unread.atCapture.get(), unread.defaults.get()})
    if (recipe)
      for (const ZelPropertyID id : from.facts.unsupportedIds) recipe->RemoveProperty(id);
  unread.kept.decoded = from.kept.decoded;
  // A copy: `seen` changes under the lock of its FileUse, and a photo that was opened by another path has another one.
  if (const LockScope scope(*from.fileUse->lock); from.seen) unread.seen = std::make_shared<SeenPicture>(*from.seen);
  unread.status.parsed = true;
  unread.status.developable = from.status.developable;
  if (unread.filePath()) {
    ReadFileRecipe(unread);
  } else {  // a photo from memory has no path by which stored settings are found
    unread.file = CloneOf(from.file);
  }
}

void ShareRestoration(const PhotoState& from, PhotoState& to) {
  CZelCombinedRecipe view(from.layersWithoutProcess());
  for (const ZelPropertyID id : {kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter})
    if (const auto* data = view.GetObject<CZelData>(id); data && to.memory->Exists(id))
      Check(to.memory->SetPropertyData(id, 0, 0, data));
}

// Some words of the white-balance record (`words904`) count for a whole series, but not every frame has them.
void ShareSeriesWords(CZelParseData& from, CZelParseData& to) {
  ZelWbRecord given{}, record{};
  if (!from.ReadRecord(kZelPropertyWhiteBalanceRecord, &given)) return;
  if (!to.ReadRecord(kZelPropertyWhiteBalanceRecord, &record)) return;
  if (std::ranges::any_of(record.words904, [](uint32_t word) { return word != 0; })) return;
  std::ranges::copy(given.words904, record.words904);
  IfHeld(to.WriteRecord(kZelPropertyWhiteBalanceRecord, record));
}

void ShareTables(const PhotoState& from, PhotoState& to) {
  if (!from.process) return;
  if (to.process) {
    to.process->TakeFittingTablesFrom(*from.process);
  } else {
    to.process = CloneOf(from.process);
  }
}

// What was worked out of the picture, for a photo that knows the file.
void HandOverWork(PhotoState& from, PhotoState& to) {
  ShareRestoration(from, to);
  if (to.parse->GetOr(prop::IsMultiFrameRaw, 0) != 0) ShareSeriesWords(*from.parse, *to.parse);
  if (from.parse->GetOr(prop::ParsedFrameIndex, 0) == to.parse->GetOr(prop::ParsedFrameIndex, 0)) {
    if (from.facts.rawSizeCode == to.facts.rawSizeCode) {
      to.kept.shrinkImage = from.kept.shrinkImage;
      to.kept.shrinkKey = from.kept.shrinkKey;
    }
    const bool areTablesShared = LimitedModeOfLibrary(from.modes) == 0;  // hosts know it so
    if (areTablesShared) ShareTables(from, to);
  }
  // RAW data that cannot be decoded are a fault of the file, whichever frame showed it. A photo without process data
  // has decoded nothing yet, and finds out by itself.
  if (from.process && to.process && from.process->HasValue(prop::RunDecodeFailed))
    Check(from.process->CopyPropertyTo(*to.process, prop::RunDecodeFailed));
  if (!from.status.developable) {
    to.status.developable = false;
    to.parse->SetIfHeld(prop::DevelopSupported, 0);
  }
  // Also where `to` was not developable before: SetImageType gives such a photo room for settings again.
  if (!to.status.developable) DropAllSettings(to);
}

}  // namespace

ZelError zel::CopyCacheDataTo(PhotoState& from, PhotoState& to) {
  if (&to == &from) return kZelError_None;
  // Always in the same order, so that two copies in opposite directions never wait for each other.
  const bool first = std::less<>()(&from, &to);
  const LockScope outer(first ? *from.lock : *to.lock), inner(first ? *to.lock : *from.lock);
  // What a player told last is not what the file says.
  if (!from.status.parsed || from.status.showsPlayedFrame || to.status.showsPlayedFrame) return kZelError_None;
  if (to.status.parsed) {
    HandOverWork(from, to);
  } else if (WouldReadTheSame(from, to)) {  // else it reads the file itself
    HandOverFile(from, to);
    HandOverWork(from, to);
    IfPossible(Refresh(to));  // so that its next edit finds its own RAW size and HDR mode applied
  }
  return kZelError_None;
}
