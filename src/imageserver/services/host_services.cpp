// Small services for hosts: what photos of the same file can hand each other, new lens data, and what a file offers
// beyond the usual presets.
#include <cstring>
#include <functional>

#include "camera/raw_levels.h"
#include "core/arrays.h"
#include "core/clone.h"
#include "core/text.h"
#include "imageserver/image_server.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/open/lens_data.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// The settings as shot were changed for another way of developing than the one that the file tells.
bool DevelopsInAnotherMode(const CZelImageServer& s) {
  // The file's recipe outranks the settings as shot, and a missing value falls back: 1 as shot
  // gives 1 when the file has none, but 0 when the file says 0. A negative modes.hdr counts as no
  // other mode.
  uint32_t mode = s.atCapture ? s.atCapture->GetOr(prop::HDRMode, 0) : 0;
  if (s.file) mode = s.file->GetOr(prop::HDRMode, mode);
  return s.modes.hdr >= 0 && static_cast<uint32_t>(s.modes.hdr) != mode;
}

// White-balance words that a series of frames has in common, for a frame that lacks them.
void ShareSeriesLevels(CZelParseData& from, CZelParseData& to) {
  // The shared words are bytes 904 to 935 of the 980. The parts around them are read too, so that
  // writing the whole record back keeps the target's own values there.
  struct Record {
    uint8_t before[904], shared[32], behind[44];
  } source{}, target{};
  static_assert(sizeof(Record) == 980);
  if (!ReadRecord(from, kZelPropertyWhiteBalanceRecord, &source)) return;
  if (!ReadRecord(to, kZelPropertyWhiteBalanceRecord, &target)) return;
  for (const uint8_t byte : target.shared)
    if (byte != 0) return;
  std::memcpy(target.shared, source.shared, sizeof target.shared);
  WriteRecordIfHeld(to, kZelPropertyWhiteBalanceRecord, target);
}

// The tables that were made from other lens data no longer hold.
void RenewLensData(CZelProcessData& process, const ZelRef<CZelData>& lensData) {
  // Compares the objects, not their contents, so another block with equal contents still clears
  // the tables.
  if (process.lensData().get() == lensData.get()) return;
  process.SetLensDataBlock(lensData);
  for (const auto table : {ZelCacheSlot::DistortionTable, ZelCacheSlot::VignettingTable, ZelCacheSlot::AberrationTable})
    process.slot(table).Clear();
}

void ShareRestoration(const PhotoLayers& from, PhotoLayers& to) {
  CZelCombinedRecipe view(from.layersWithoutProcess());
  for (const ZelPropertyID id : {kZelPropertyRestorationAnalysis, kZelPropertyRestorationFilter})
    if (const auto* data = view.GetObject<CZelData>(id); data && to.memory->Exists(id))
      Check(to.memory->SetPropertyData(id, 0, 0, data));
}

}  // namespace

// A target that is not parsed yet takes over the whole reading of the file; one that is parsed
// keeps its own and gains caches, restoration data and flags. If this photo is not parsed itself,
// nothing is handed over and the answer is still success.
ZelError CZelImageServer::CopyCacheDataTo(ICZelImageServer& other) {
  auto* const target = As<CZelImageServer>(&other);
  if (!target) return kZelError_NotSupported;
  if (target == this) return kZelError_None;
  return Guarded([&] {
    // Always in the same order, so that two copies in opposite directions never wait for each other.
    const bool first = std::less<>()(this, target);
    // std::less orders pointers to unrelated objects, for which a bare < promises nothing. The
    // case of target == this has to be gone by now, or both scopes would take the same lock.
    const LockScope outer(first ? *lock : *target->lock), inner(first ? *target->lock : *lock);
    if (!status.parsed || !parse) return kZelError_None;
    // Kept from before the flag is set below, because the end of the method still has to tell a
    // newly filled target from one parsed earlier.
    const bool wasParsed = target->status.parsed;
    if (!wasParsed) {
      if (DevelopsInAnotherMode(*this)) return kZelError_None;  // the other photo reads the file itself
      target->facts = facts;
      if (!target->cameraParameterData) target->cameraParameterData = cameraParameterData;
      target->model = CloneOf(model);
      target->specialPluginObject = CloneOf(specialPluginObject);
      target->defaults = CloneOf(defaults);
      target->atCapture = CloneOf(atCapture);
      target->parse = CloneOf(parse);
      if (!target->file) target->file = CloneOf(file);
      // The target keeps its own settings in memory, so they are fitted to the adopted file here:
      // what its kind or camera does not support drops out.
      target->memory->SetFileKind(facts.fileKind);
      target->memory->SetModelID(facts.modelID);
      if (!ZelIsRawFileKind(facts.fileKind)) target->memory->ResetRawOnlyProperties();
      for (const ZelPropertyID id : facts.unsupportedIds) target->memory->RemoveProperty(id);
      target->kept.decoded = kept.decoded;
      target->status.parsed = true;
    }
    target->status.rereadFileRecipe = target->status.rereadFileRecipe || status.rereadFileRecipe;
    ShareRestoration(*this, *target);
    if (target->parse && target->parse->GetOr(prop::IsMultiFrameRaw, 0) != 0) ShareSeriesLevels(*parse, *target->parse);

    const auto system = ZelGetSystemRecipeObject();
    const bool sameFrame = parse->GetOr(prop::ParsedFrameIndex, 0) == target->parse->GetOr(prop::ParsedFrameIndex, 0);
    // The reduced image depends on the frame and the RAW size, so both must agree, and its key
    // goes along with it.
    if (sameFrame && facts.rawSizeCode == target->facts.rawSizeCode)
      target->kept.shrinkImage = kept.shrinkImage, target->kept.shrinkKey = kept.shrinkKey;
    if (process && sameFrame && (!system || system->GetOr(prop::SystemLimitedMode, 0) == 0)) {
      if (target->process) {
        target->process->TakeCachesFrom(*process);
      } else {
        target->process = CloneOf(process);
      }
    }
    // Stands outside the condition above, so a target of another frame, or one in limited mode,
    // also learns of a failed decode if it has process data.
    if (process && target->process && process->HasValue(prop::RunDecodeFailed))
      Check(process->CopyPropertyTo(*target->process, prop::RunDecodeFailed));
    if (!wasParsed) {
      target->status.developable = status.developable;
      target->memory->SetModified(true);  // its settings have not met the file yet
    } else if (!status.developable) {
      // For a target parsed earlier the flag can go from true to false here, but not back.
      target->status.developable = false;
      target->parse->SetIfHeld(prop::DevelopSupported, 0);
    }
    if (!target->status.developable) target->CleanUpParseData();
    return kZelError_None;
  });
}

ZelError CZelImageServer::RefreshEachResourceData() {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (!ZelIsRawFileKind(facts.fileKind)) return kZelError_None;
    cameraParameterData = ZelGetCameraParameterData();
    if (process) RenewLensData(*process, cameraParameterData);
    if (!parse) return kZelError_None;
    // Read before PrepareLensData, which can change the value. Just a step from 0 to 1 leads on to
    // the settings below; 1 before, or still 0 after, ends the work.
    const bool hadData = parse->GetOr(prop::HasLensData, 0) != 0;
    PrepareLensData(*this, ZelLensDataParts::ParseData);
    if (hadData || parse->GetOr(prop::HasLensData, 0) != 1) return kZelError_None;

    // The lens can be corrected from now on.
    for (const ZelPropertyID id : kZelLensSettings) {
      // If the id stayed listed, a later CopyCacheDataTo into an unparsed photo would remove the
      // setting from that photo's memory recipe.
      std::erase(facts.unsupportedIds, id);
      for (CZelRecipe* recipe : {memory.get(), file.get(), atCapture.get()})
        if (recipe && !recipe->Exists(id)) recipe->AddProperty(id);
      if (savedFile && file) savedFile->CopyIfHeld(*file, id);
    }
    if (!atCapture) return kZelError_None;
    WriteDefaultLensSettings(*this, *atCapture);
    PrepareLensData(*this, ZelLensDataParts::All);
    if (const auto file = RestorationFileIdOf(*parse))
      return parse->SetPropertyData(kZelPropertyRestorationFileID, 0, sizeof *file, &*file);
    return kZelError_None;
  });
}

ZelError CZelImageServer::GetAdditionalLooksetArray(CZelWCHARArray& names, CZelNumberArray& ids) {
  return Guarded([&] {
    const LockScope scope(*lock);
    // A failed refresh returns before the lists are cleared, so they keep what they held.
    if (const ZelError error = Refresh(); error != kZelError_None) return error;
    names.Clear();
    ids.Clear();
    const auto add = [&](std::u16string name, uint32_t id) {
      names.Append(std::move(name));
      ids.Append(id);
    };
    CZelCombinedRecipe view(layersWithoutProcess());
    const bool hdr = view.GetOr(prop::HDRMode, 0) != 0;
    if (!hdr && view.GetOr(prop::OffersLookset135, 0) == 1) add({}, kLookset135);
    if (view.GetOr(prop::OffersFineLookset, 0) == 1) add({}, kLooksetFine);
    // In HDR mode the fine Lookset is thus the one entry that can appear.
    if (hdr) return kZelError_None;

    const uint32_t recorded = parse ? parse->GetOr(prop::AsShotLooksetID, 0) : 0;
    uint32_t type = 0, size = 0;
    if (IsUserLookset(recorded) &&
        view.GetPropertySize(kZelPropertyUserLooksetName, 0, &type, &size) == kZelError_None && size != 0) {
      std::string name(size, '\0');
      Check(view.GetPropertyData(kZelPropertyUserLooksetName, 0, size, name.data()));
      // The bytes may run on behind the text: 8 bytes with "Soft", a zero and three more give
      // "Soft". Without a zero, find returns npos and substr keeps everything.
      add(Widen(name.substr(0, name.find('\0'))), recorded);
    }
    CZelString custom;
    if (auto* preset = view.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
        preset && preset->GetName(&custom) == kZelError_None)
      add(std::u16string(custom.view()), 255);
    return kZelError_None;
  });
}

ZelError CZelImageServer::GetAdditionalWhiteBalanceArray(CZelWCHARArray& names, CZelNumberArray& ids) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (const ZelError error = Refresh(); error != kZelError_None) return error;
    names.Clear();
    ids.Clear();
    CZelCombinedRecipe view(layersWithoutProcess());
    // A missing property counts as 0 and offers nothing. The empty name keeps both lists equally
    // long, as a name and its id share an index.
    if (view.GetOr(prop::OffersWhiteBalance23, 0) == 1) {
      names.Append({});
      ids.Append(23);
    }
    return kZelError_None;
  });
}

ZelError CZelImageServer::SetObjectEventHandler(ZelFunction callback, void* context) {
  // A null callback is refused and leaves the earlier handler and its context in place.
  if (!callback) return kZelError_NullPointer;
  const LockScope scope(*lock);
  eventHandler_ = callback;
  eventContext_ = context;
  return kZelError_None;
}

ZelError CZelImageServer::GetObjectEventHandler(ZelFunction* callback, void** context) {
  // Takes the same lock as the setter, so that callback and context come from one call. Either
  // pointer may be null if the host wants just the other.
  const LockScope scope(*lock);
  if (callback) *callback = eventHandler_;
  if (context) *context = eventContext_;
  return kZelError_None;
}
