// For a photo that stays open while the host gives the library other lens data, or takes them back.
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/services/services.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

using namespace zel;

ZelError zel::RefreshEachResourceData(PhotoState& photo) {
  const LockScope scope(*photo.lock);
  if (!photo.facts.isRaw()) return kZelError_None;
  photo.cameraParameterData = ZelGetCameraParameterData();
  auto* process = ProcessDataToChange(photo);
  if (process && process->lensData() != photo.cameraParameterData) {
    process->SetLensDataBlock(photo.cameraParameterData);
    // Tables that were made from other lens data no longer hold.
    for (const auto id : {ZelCacheSlot::DistortionTable, ZelCacheSlot::VignettingTable, ZelCacheSlot::AberrationTable})
      process->slot(id).Clear();
  }
  if (!photo.parse) return kZelError_None;
  const bool hadData = photo.parse->GetOr(prop::HasLensData, 0) != 0;
  const bool hasData = FindLensData(photo).has_value();  // tells the parse data too
  const bool dataHaveCome = hasData && !hadData;         // the first ones, or again after the host took them back
  if (!dataHaveCome) return kZelError_None;

  for (const ZelPropertyID id : kSettingsWith<Lens>) {
    for (CZelRecipe* recipe : {photo.memory.get(), photo.file.get(), photo.atCapture.get()})
      if (recipe && !recipe->Exists(id)) recipe->AddProperty(id);
    // A paste can drop saved values while there are no data. They come back as they were first read.
    if (photo.savedFile && photo.file && !photo.file->HasValue(id)) photo.savedFile->CopyIfHeld(*photo.file, id);
    // The host may have set the photo back to its shot meanwhile: then the value as shot counts before the saved one.
    if (photo.pending.setBackToShot && !photo.memory->HasValue(id)) IfPossible(RevertSetting(photo, id));
  }
  WriteDefaultLensSettings(photo, *photo.atCapture);
  SetCapturedLensSettings(photo);      // what the camera was set to, over the defaults
  photo.facts.unsupportedIds.clear();  // to be found anew, since some are missing for other reasons
  RemoveUnsupportedSettings(photo);
  if (const auto id = RestorationFileIdOf(*photo.parse))  // which can come from the new data too
    return photo.parse->SetPropertyData(kZelPropertyRestorationFileID, 0, sizeof *id, &*id);
  return kZelError_None;
}
