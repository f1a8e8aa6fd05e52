#include "imageserver/open/refresh.h"

#include <algorithm>

#include "container/read_metadata.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/memory_recipe.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/frame_selection.h"
#include "imageserver/open/read_file.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/rules/file_rules.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// HDR or ordinary developing, as the layers ask for it.
void UpdateHDRMode(PhotoState& photo) {
  if (photo.modes.hdr == -1) FollowStoredHDRMode(photo);  // unknown so far
  if (!photo.memory->HasValue(prop::HDRMode)) return;
  if (!OffersHDRMode(photo)) return photo.memory->ResetIfHeld(prop::HDRMode);  // from a photo with a choice
  const uint32_t mode = photo.memory->GetOr(prop::HDRMode, 0);
  if (static_cast<int32_t>(mode) != photo.modes.hdr) ApplyHDRMode(photo, mode);
}

void UpdateShotSetting(PhotoState& photo) {
  if (OffersShotSetting(photo)) {
    FollowShotSetting(photo, CZelCombinedRecipe(photo.recipes()).GetOr(prop::ShotSetting, photo.modes.shotSetting));
  } else if (photo.file) {
    photo.file->ResetIfHeld(prop::ShotSetting);  // NormalizeMemoryRecipe does so with that of the host
  }
}

void DropSettingsThatDoNotFit(PhotoState& photo) {
  FitToFile(photo, *photo.memory);
  const bool restoresAnyFile = ZelIsLensDebuggingOn();
  if ((!photo.facts.isRaw() || photo.facts.smallRaw) && !restoresAnyFile)
    photo.memory->ResetIfHeld(prop::RestorationAmount);
  if (photo.parse->GetOr(prop::HasLensData, 0) != 0) photo.pending.setBackToShot = false;
  // The host has set the photo back to its shot. For a lens without data the memory recipe has no place for
  // corrections, so it cannot hide the saved ones.
  if (photo.pending.setBackToShot && photo.file)
    for (const ZelPropertyID id : kSettingsWith<LensCorrection>)
      if (id != kZelPropertyRestorationAmount || !restoresAnyFile) photo.file->ResetIfHeld(id);
}

// Edits that cannot be brought into order are told of in the end; the rest is done all the same.
ZelError Update(PhotoState& photo, bool otherFrame) {
  if (photo.status.rereadFileRecipe) {
    ReadFileRecipe(photo);  // clears the mark, unless the file is out of reach
    if (!photo.memory->HasValue(prop::HDRMode)) photo.modes.hdr = -1;  // unknown again, as the stored one counts
  }
  ResolveRevertedSettings(photo);
  UpdateHDRMode(photo);
  if (otherFrame)  // which says other things about itself, also where the mode stays the same
    DescribeFileForMode(photo, CZelCombinedRecipe(photo.layers()).GetOr(prop::HDRMode, 0));
  UpdateShotSetting(photo);
  // Edits made before the file was read are meant for this size.
  ShowFileAtRawSize(photo, CZelCombinedRecipe(photo.layers()).GetOr(prop::RawSizeCode, kFullRawSize));
  const ZelError error = Guarded([&] { return NormalizeMemoryRecipe(photo); });
  DropSettingsThatDoNotFit(photo);
  // Without its stored settings a picture would be wrong. Where the folder that held them was deleted, the photo goes
  // on without them, and only the next save waits for it.
  const bool lacksStoredSettings = photo.status.rereadFileRecipe && !IsFolderOfRecipesGone();
  return lacksStoredSettings ? kZelError_FileNotRead : error;
}

}  // namespace

ZelError zel::Refresh(PhotoState& photo) {
  const LockScope scope(*photo.lock);
  // Limited mode has ended: the settings in the file count again, so read them before a save replaces them.
  if (photo.status.readInLimitedMode && !IsLimitedModeSet(photo.modes) && StillHasItsFile(photo))
    photo.status.rereadFileRecipe = true;
  const auto frame = SelectionOfOtherFrame(photo);
  if (frame || !photo.status.parsed) {
    if (const ZelError error = ReadFile(photo, frame); error != kZelError_None) return error;
  } else if (!photo.memory->IsModified() && !photo.status.rereadFileRecipe) {
    return kZelError_None;
  }
  return photo.status.developable ? Update(photo, /*otherFrame=*/frame != nullptr) : kZelError_None;
}

ChangeScope::ChangeScope(PhotoState& photo) : lock_(*photo.lock), photo_(photo) {
  if (photo.openChanges == 0) IfPossible(Refresh(photo));
  ++photo.openChanges;
}

ChangeScope::~ChangeScope() {
  if (--photo_.openChanges == 0) BestEffort(Guarded([this] { return Refresh(photo_); }));
}

ZelError zel::PrepareRawMovieFrame(PhotoState& photo, uint32_t count, const uint32_t* types, const uint32_t* sizes,
                                   void* const* blocks) {
  const LockScope scope(*photo.lock);
  if (count == 0 || !photo.status.parsed) Check(Refresh(photo));  // else Update does it below
  if (!photo.status.parsed) return kZelError_NotInitialized;
  if (photo.facts.fileKind != kZelFileKind_RAWMovie || !photo.status.developable) return kZelError_NotSupported;
  if (count == 0) return kZelError_None;
  if (blocks && std::find(blocks, blocks + count, nullptr) != blocks + count) return kZelError_NullPointer;

  photo.process = nullptr;  // its tables follow the levels of the last frame
  photo.kept.shrinkImage = nullptr;
  photo.status.showsPlayedFrame = true;
  Check(ZelReadMetadataFromBuffer(count, types, sizes, blocks, photo.parse.get()));
  SetupAtCaptureRecipe(photo);
  return Update(photo, /*otherFrame=*/true);
}
