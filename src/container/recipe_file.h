// CZelRecipeFileIO keeps a recipe inside the picture file that it belongs to. The picture is never touched, and a save
// that fails or is cut short leaves the old settings or the new ones. Image servers come here to load and commit
// settings; files that cannot hold a recipe have the temporary store instead.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/editable_file.h"
#include "core/blob.h"
#include "property/recipe.h"

namespace zel {

// The same work as below, on a file that is open already. Saving throws, 32 when the file is of another kind.
ZelError ReadStoredRecipe(ByteSource& source, CZelRecipe& recipe);
void StoreRecipe(EditableFile& file, uint32_t fileKind, CZelRecipe& recipe);

// A package file ends with data that every reader looks for there, so nothing may stand behind them for a moment: the
// whole file is written anew beside the old one, with the recipe when there is one. Throws; 7 for a file that stands in
// no folder.
void RewritePackage(std::u16string_view path, const std::vector<uint8_t>& photo, const CZelData& package,
                    CZelRecipe* recipe = nullptr, uint32_t fileKind = kZelFileKind_Unknown);

}  // namespace zel

class CZelRecipeFileIO : public CZelObject {
 public:
  CZelRecipeFileIO(std::u16string_view path, uint32_t fileKind)
      : CZelObject(kZelObjectType_RecipeFileIO), path_(path), fileKind_(fileKind) {}

  // 13 when the file holds no settings; 0, with the recipe unchanged, when its block holds none.
  ZelError ReadRecipeBlock(CZelRecipe& recipe);
  // Stores the recipe. Its rating goes to where other programs find it (HEIF) or stays out of the file, and leaves the
  // recipe. `package` is the data that a package file ends with. 42 when the medium has too little room.
  ZelError WriteRecipeBlock(CZelRecipe& recipe, const CZelData* package = nullptr,
                            zel::os::FileSharing sharing = zel::os::FileSharing::Usual);

 private:
  const std::u16string path_;
  const uint32_t fileKind_;
};
