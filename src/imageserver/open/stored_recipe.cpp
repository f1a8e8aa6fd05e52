#include "imageserver/open/stored_recipe.h"

#include "container/recipe_file.h"
#include "core/file_stream.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/open/file_rules.h"
#include "property/process_wide.h"
#include "property/temporary_store.h"

namespace zel {
namespace {

// Recipes go to the temporary folder of the host instead of into the files.
constexpr uint32_t kCommitToFolder = 1;

}  // namespace

ZelError ReadStoredRecipe(CZelImageServer& s, CZelRecipe& recipe, bool beforeParsing) {
  const CZelPath* path = s.GetFilePath();
  if (!path || !(beforeParsing || s.status.developable)) return kZelError_NotSupported;
  if (IsLimitedModeSet(s.modes)) return kZelError_None;
  ZelError error = kZelError_ModuleMissing;
  if (ZelGetSystemRecipeCommitMode() == kCommitToFolder) {
    if (auto* store = CTempFileRecipeManager::GetInstance()) error = store->LoadRecipe(path, &recipe);
  } else {
    error = MakeZel<CZelRecipeFileIO>(path->view(), s.facts.fileKind)->ReadRecipeBlock(recipe);
  }
  recipe.ResetIfHeld(kZelPropertyFaceInfo);
  return error;
}

uint32_t PackageBlockLength(CZelStream& stream) {
  uint32_t length = 0;
  BestEffort(Guarded([&] {
    const OpenScope open(stream);
    uint64_t end = 0;
    Check(stream.GetLength(&end));
    uint8_t bytes[4] = {};
    if (end < sizeof bytes) return kZelError_None;
    Check(stream.Seek(static_cast<int64_t>(end - sizeof bytes), CZelStream::Origin::Begin));
    Check(ReadExactly(stream, sizeof bytes, bytes));
    const uint32_t stored = LoadAs<uint32_t>(bytes);
    if (stored <= end - sizeof bytes) length = stored;
    return kZelError_None;
  }));
  return length;
}

namespace {

// The block that a package file ends with. It has to stay at the end when settings are stored.
ZelRef<CZelData> ReadPackageBlock(CZelStream& stream) {
  const uint32_t length = PackageBlockLength(stream);
  auto block = length == 0 ? nullptr : CZelData::Create(length);
  if (!block) return nullptr;
  const OpenScope open(stream);
  uint64_t end = 0;
  Check(stream.GetLength(&end));
  Check(stream.Seek(static_cast<int64_t>(end - 4 - length), CZelStream::Origin::Begin));
  Check(ReadExactly(stream, length, block->data()));
  return block;
}

}  // namespace

ZelError WriteStoredRecipe(CZelImageServer& s, CZelRecipe& recipe, CZelStream& stream) {
  const auto* file = As<CZelFileStream>(&stream);
  if (!s.status.developable || !file) return kZelError_NotSupported;
  const CZelPath& path = file->GetPath();
  if (ZelGetSystemRecipeCommitMode() == kCommitToFolder) {
    auto* store = CTempFileRecipeManager::GetInstance();
    return store ? store->SaveRecipe(&path, &recipe) : kZelError_ModuleMissing;
  }
  const auto block = s.facts.package ? ReadPackageBlock(stream) : nullptr;
  return MakeZel<CZelRecipeFileIO>(path.view(), s.facts.fileKind)->WriteRecipeBlock(recipe, block.get());
}

void RefreshPresetRecords(CZelImageServer& server, CZelRecipe& recipe) {
  if (!server.model) return;
  for (const uint32_t lookset : {240u, 130u, 131u, 132u, 133u, 136u, 134u}) {
    auto selected = MakeZel<CZelRecipe>();
    selected->SetIfHeld(prop::LooksetID, lookset);
    CZelCombinedRecipe view(selected.get(), &recipe, server.atCapture.get(), server.parse.get(), nullptr);
    const ZelPropertyID id = ZelLooksetPropertyId(static_cast<int32_t>(lookset));
    ZelPresetBlock block{};
    if (!ReadRecord(view, id, &block)) continue;
    const double bitDepth = block.levels.bitDepth;
    block.levels = BuildPresetLevelRecord(server, view, 1).levels;
    block.levels.bitDepth = bitDepth;
    WriteRecordIfHeld(recipe, id, block);
  }
  recipe.SetNeedsConversion(false);
}

}  // namespace zel
