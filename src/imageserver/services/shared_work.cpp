// What photos of the same file can hand each other, so that none reads or works out again what another has.
#include <cstring>
#include <functional>

#include "core/clone.h"
#include "imageserver/open/read_file.h"
#include "imageserver/open/refresh.h"
#include "imageserver/services/services.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// The settings as shot were changed for another way of developing than the one that the file tells.
bool DevelopsInAnotherMode(const PhotoState& photo) {
  if (photo.modes.limited != 0 || photo.modes.shotSetting != 0) return true;
  uint32_t mode = photo.atCapture ? photo.atCapture->GetOr(prop::HDRMode, 0) : 0;
  if (photo.file) mode = photo.file->GetOr(prop::HDRMode, mode);
  return photo.modes.hdr >= 0 && static_cast<uint32_t>(photo.modes.hdr) != mode;
}

// A file that was not read yet takes the settings that the library has now.
bool StartsWithTheSame(const FileFacts& read, const FileFacts& unread) {
  return read.library == (unread.library ? unread.library : ZelGetSystemRecipeObject());
}

// White-balance words that a series of frames has in common, for a frame that lacks them.
void ShareSeriesLevels(CZelParseData& from, CZelParseData& to) {
  struct Record {
    uint8_t before[904], shared[32], behind[44];
  } source{}, target{};
  static_assert(sizeof(Record) == 980);
  if (!from.ReadRecord(kZelPropertyWhiteBalanceRecord, &source)) return;
  if (!to.ReadRecord(kZelPropertyWhiteBalanceRecord, &target)) return;
  for (const uint8_t byte : target.shared)
    if (byte != 0) return;
  std::memcpy(target.shared, source.shared, sizeof target.shared);
  IfHeld(to.WriteRecord(kZelPropertyWhiteBalanceRecord, target));
}

void ShareRestoration(const PhotoLayers& from, PhotoLayers& to) {
  CZelCombinedRecipe view(from.layersWithoutProcess());
  for (const ZelPropertyID id : {kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter})
    if (const auto* data = view.GetObject<CZelData>(id); data && to.memory->Exists(id))
      Check(to.memory->SetPropertyData(id, 0, 0, data));
}

}  // namespace

ZelError zel::CopyCacheDataTo(PhotoState& photo, PhotoState& target) {
  if (&target == &photo) return kZelError_None;
  // Always in the same order, so that two copies in opposite directions never wait for each other.
  const bool first = std::less<>()(&photo, &target);
  const LockScope outer(first ? *photo.lock : *target.lock), inner(first ? *target.lock : *photo.lock);
  if (!photo.status.parsed || !photo.parse) return kZelError_None;
  // What a player told last is not what the file says.
  if (photo.status.showsPlayedFrame || target.status.showsPlayedFrame) return kZelError_None;
  const bool wasParsed = target.status.parsed;
  if (!wasParsed) {
    if (DevelopsInAnotherMode(photo) || target.modes.limited != 0 || !StartsWithTheSame(photo.facts, target.facts))
      return kZelError_None;  // the other photo reads the file itself
    target.facts = photo.facts;
    if (!target.cameraParameterData) target.cameraParameterData = photo.cameraParameterData;
    target.model = CloneOf(photo.model);
    target.specialPluginObject = CloneOf(photo.specialPluginObject);
    target.defaults = CloneOf(photo.defaults);
    target.atCapture = CloneOf(photo.atCapture);
    target.parse = CloneOf(photo.parse);
    target.places = photo.places;
    target.memory->SetFileKind(photo.facts.fileKind);
    target.memory->SetModelID(photo.facts.modelID);
    if (!photo.facts.isRaw()) target.memory->ResetRawOnlyProperties();
    for (CZelRecipe* recipe : {target.memory.get(), target.atCapture.get(), target.defaults.get()})
      if (recipe)
        for (const ZelPropertyID id : photo.facts.unsupportedIds) recipe->RemoveProperty(id);
    target.kept.decoded = photo.kept.decoded;
    if (const LockScope scope(*photo.fileUse->lock); photo.seen)
      target.seen = std::make_shared<SeenPicture>(*photo.seen);  // by another path the file has another lock
    target.status.parsed = true;
    target.status.developable = photo.status.developable;
    // Edits that were never saved may have changed the other photo's copy of the stored settings.
    if (target.filePath()) {
      ReadFileRecipe(target);
    } else {
      target.file = CloneOf(photo.file);
    }
    target.memory->SetModified(true);  // its settings are still to meet the file
  }
  target.status.rereadFileRecipe = target.status.rereadFileRecipe || photo.status.rereadFileRecipe;
  ShareRestoration(photo, target);
  if (target.parse && target.parse->GetOr(prop::IsMultiFrameRaw, 0) != 0)
    ShareSeriesLevels(*photo.parse, *target.parse);

  const auto system = ZelGetSystemRecipeObject();
  const bool sameFrame =
      photo.parse->GetOr(prop::ParsedFrameIndex, 0) == target.parse->GetOr(prop::ParsedFrameIndex, 0);
  if (sameFrame && photo.facts.rawSizeCode == target.facts.rawSizeCode)
    target.kept.shrinkImage = photo.kept.shrinkImage, target.kept.shrinkKey = photo.kept.shrinkKey;
  if (photo.process && sameFrame && (!system || system->GetOr(prop::SystemLimitedMode, 0) == 0)) {
    if (target.process) {
      target.process->TakeCachesFrom(*photo.process);
    } else {
      target.process = CloneOf(photo.process);
    }
  }
  if (photo.process && target.process && photo.process->HasValue(prop::RunDecodeFailed))
    Check(photo.process->CopyPropertyTo(*target.process, prop::RunDecodeFailed));
  if (wasParsed && !photo.status.developable) {
    target.status.developable = false;
    target.parse->SetIfHeld(prop::DevelopSupported, 0);
  }
  if (!target.status.developable) CleanUpParseData(target);
  if (!wasParsed) IfPossible(Refresh(target));  // its next edit needs its own RAW size and HDR mode
  return kZelError_None;
}
