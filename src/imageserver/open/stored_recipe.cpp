#include "imageserver/open/stored_recipe.h"

#include "container/recipe_file.h"
#include "container/stream_source.h"
#include "core/file_stream.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/rules/limited_mode.h"
#include "property/process_wide.h"
#include "property/temporary_store.h"

namespace zel {
namespace {

// Whether the host has settings stored in its temporary folder instead of in the files.
bool StoresInFolder() { return ZelGetSystemRecipeCommitMode() == 1; }

// The block that a package file ends with. It has to stay at the end when settings are stored.
ZelRef<CZelData> ReadPackageBlock(CZelStream& stream) {
  const uint32_t length = PackageBlockLength(stream);
  auto block = length == 0 ? nullptr : CZelData::Create(length);
  if (!block) return nullptr;
  const OpenScope open(stream);
  uint64_t end = 0;
  Check(stream.GetLength(&end));
  Check(stream.Seek(static_cast<int64_t>(end - sizeof length - length), CZelStream::Origin::Begin));
  Check(ReadExactly(stream, length, block->data()));
  return block;
}

// Whether the file still holds the photo, and all of it.
bool IsSafeToWrite(PhotoState& photo) {
  // This also finds images that another program has moved: HoldsWholePicture has to know where they are.
  if (!HoldsSeenPicture(photo) || !HoldsWholePicture(photo)) return false;
  // A program that held the file may have let go only after the first question, which is answered with yes meanwhile.
  return HoldsSeenPicture(photo);
}

ZelError WriteIntoFile(PhotoState& photo, CZelRecipe& recipe, CZelFileStream& file, bool isOwn) {
  if (isOwn && !IsSafeToWrite(photo)) return kZelError_ImageFileNotOpened;
  const auto block = photo.facts.package ? ReadPackageBlock(file) : nullptr;
  // Nobody else has a file that is made for others. Requests for this photo read its picture only, which a save leaves
  // alone. Other programs that show a folder read a photo again after each save, so wait for them.
  const auto sharing = !isOwn                         ? os::FileSharing::Usual
                       : photo.fileUse->requests != 0 ? os::FileSharing::WritesBesideReaders
                                                      : os::FileSharing::WaitsForOthers;
  return MakeZel<CZelRecipeFileIO>(file.GetPath().view(), photo.facts.fileKind)
      ->WriteRecipeBlock(recipe, block.get(), sharing);
}

}  // namespace

ZelError ReadStoredRecipe(PhotoState& photo, CZelRecipe& recipe, bool beforeParsing) {
  const CZelPath* path = photo.filePath();
  if (!path || !(beforeParsing || photo.status.developable)) return kZelError_NotSupported;
  if (IsLimitedModeSet(photo.modes)) return kZelError_None;  // which hides them
  const LockScope scope(*photo.fileUse->lock);
  ZelError error;
  if (StoresInFolder()) {
    auto* store = CTempFileRecipeManager::GetInstance();
    error = store ? store->LoadRecipe(path, &recipe) : kZelError_ModuleMissing;
  } else {
    error = MakeZel<CZelRecipeFileIO>(path->view(), photo.facts.fileKind)->ReadRecipeBlock(recipe);
    // A photo that is out of reach (see IsOutOfReach), as on a card that was pulled out, can still have settings.
    if (error == kZelError_FileNotFound || error == kZelError_AccessDenied) error = kZelError_OpenFailed;
  }
  recipe.ResetIfHeld(kZelPropertyFaceInfo);  // a photo holds faces once its host has looked for them
  return error;
}

bool IsFolderOfRecipesGone() {
  auto* store = CTempFileRecipeManager::GetInstance();
  return store && StoresInFolder() && store->IsFolderGone();
}

uint32_t PackageBlockLength(CZelStream& stream) {
  uint32_t length = 0;
  BestEffort(Guarded([&] {
    const OpenScope open(stream);
    StreamSource source(stream);
    constexpr uint64_t kWord = sizeof length;
    if (source.length() < kWord) return kZelError_None;
    const auto stored = source.Get<uint32_t>(source.length() - kWord, ByteOrder::Little);
    if (stored <= source.length() - kWord) length = stored;
    return kZelError_None;
  }));
  return length;
}

ZelError WriteStoredRecipe(PhotoState& photo, CZelRecipe& recipe, CZelStream& stream) {
  auto* file = As<CZelFileStream>(&stream);
  if (!photo.status.developable || !file) return kZelError_NotSupported;
  const LockScope scope(*photo.fileUse->lock);
  const bool isOwn = file == photo.stream.get(), intoFolder = StoresInFolder();
  // A file that is made for others carries its settings in either case, and the folder has them too.
  if (!intoFolder || !isOwn)
    if (const ZelError error = WriteIntoFile(photo, recipe, *file, isOwn); error != kZelError_None) return error;
  if (!intoFolder) return kZelError_None;
  auto* store = CTempFileRecipeManager::GetInstance();
  return store ? store->SaveRecipe(&file->GetPath(), &recipe) : kZelError_ModuleMissing;
}

}  // namespace zel
