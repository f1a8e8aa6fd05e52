#include "imageserver/open/stored_recipe.h"

#include "base/owned_box.h"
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

// Whether a box reaches over this place, or what a stopped save has left there. The data of a package lie behind both.
bool LiesInBox(ByteSource& source, uint64_t place) {
  bool found = false;
  ForEachBox(source, 0, source.length(), [&](const Box& box) {
    BoxUserType begun{};  // tells a stopped save, whose box has no type yet, from other data that begin with zeros
    source.Read(box.payload, begun.data(), begun.size());
    found = box.start < place && place < box.end && !box.damaged && (box.type != 0 || begun == kSettingsUserType);
    return box.end <= place;
  });
  return found;
}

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
  // While another program holds the file, HoldsSeenPicture answers true without a look. That program may have let go
  // since.
  return HoldsSeenPicture(photo);
}

ZelError WriteIntoFile(const PhotoState& photo, CZelRecipe& recipe, CZelFileStream& file, os::FileSharing sharing) {
  // Hosts can give lens data also to an OR3 file that is no package.
  const bool canEndWithBlock = photo.facts.package || photo.facts.fileKind == kZelFileKind_OR3;
  const auto block = canEndWithBlock ? ReadPackageBlock(file) : nullptr;
  return MakeZel<CZelRecipeFileIO>(file.GetPath().view(), photo.facts.fileKind)
      ->WriteRecipeBlock(recipe, block.get(), sharing);
}

ZelError SaveIntoFile(PhotoState& photo, CZelRecipe& recipe, CZelFileStream& file) {
  if (!IsSafeToWrite(photo)) return kZelError_ImageFileNotOpened;
  // Other programs may be reading the settings, so a save waits until it has the file alone. Requests for pictures
  // would keep it waiting for as long as they run; they read nothing that it changes.
  const bool isBeingDeveloped = photo.fileUse->requests != 0;
  return WriteIntoFile(photo, recipe, file,
                       isBeingDeveloped ? os::FileSharing::WritesBesideReaders : os::FileSharing::WaitsForOthers);
}

}  // namespace

ZelError ReadStoredRecipe(PhotoState& photo, CZelRecipe& recipe, bool beforeParsing) {
  const CZelPath* path = photo.filePath();
  if (!path || !(beforeParsing || photo.status.developable)) return kZelError_NotSupported;
  if (IsLimitedModeSet(photo.modes)) return kZelError_None;  // it hides stored settings
  const LockScope scope(*photo.fileUse->lock);
  ZelError error;
  if (StoresInFolder()) {
    auto* store = CTempFileRecipeManager::GetInstance();
    error = store ? store->LoadRecipe(path, &recipe) : kZelError_ModuleMissing;
  } else {
    error = MakeZel<CZelRecipeFileIO>(path->view(), photo.facts.fileKind)->ReadRecipeBlock(recipe);
    // These two codes would mean that there are no settings. A photo that cannot be reached, as on a card that was
    // pulled out, can still have some.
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
    const uint64_t end = source.length() - kWord;
    const auto stored = source.Get<uint32_t>(end, ByteOrder::Little);
    if (stored <= end && !LiesInBox(source, end - stored)) length = stored;  // else a picture ends with this number
    return kZelError_None;
  }));
  return length;
}

ZelError WriteStoredRecipe(PhotoState& photo, CZelRecipe& recipe, CZelStream& stream) {
  auto* file = As<CZelFileStream>(&stream);
  if (!photo.status.developable || !file) return kZelError_NotSupported;
  const LockScope scope(*photo.fileUse->lock);
  const bool intoFolder = StoresInFolder();
  const bool makesPackage = file != photo.stream.get();  // all others save by the photo's own stream
  ZelError error = kZelError_None;
  if (makesPackage) {
    // A package goes to people who do not have the folder, so its settings are always in the file. No checks and no
    // waiting here: whoever makes one has just read the file, and tries again while another program holds it.
    error = WriteIntoFile(photo, recipe, *file, os::FileSharing::Usual);
  } else if (!intoFolder) {
    error = SaveIntoFile(photo, recipe, *file);
  } else if (!HoldsSeenPicture(photo)) {
    error = kZelError_ImageFileNotOpened;  // the folder knows photos by their names
  }
  if (error != kZelError_None || !intoFolder) return error;
  auto* store = CTempFileRecipeManager::GetInstance();
  return store ? store->SaveRecipe(&file->GetPath(), &recipe) : kZelError_ModuleMissing;
}

}  // namespace zel
