// CTempFileRecipeManager keeps the recipes of pictures whose files cannot hold one: each in a file of its own inside
// the temporary folder of the host, and a list that tells which one belongs to which picture. What was saved once
// survives a crash, a full disk and a second program with the same folder.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <string_view>

#include "core/path.h"
#include "os/file.h"
#include "property/recipe.h"

namespace zel {

class CTempFileRecipeManager {
 public:
  // One for the process, from start to stop.
  static void CreateInstance();
  static void DestroyInstance();
  static CTempFileRecipeManager* GetInstance();

  CTempFileRecipeManager() = default;
  ~CTempFileRecipeManager();  // brings the list into order

  // Also reads the list that lies there.
  ZelError SetTemporaryPath(const CZelPath& folder);
  // 3 without a temporary folder; a failure leaves the recipe that was saved before.
  ZelError SaveRecipe(const CZelPath* picture, CZelRecipe* recipe);
  // 0, with the recipe unchanged, for a picture without a saved one.
  ZelError LoadRecipe(const CZelPath* picture, CZelRecipe* recipe);
  // Whether somebody has cleaned the temporary folder itself away, and not only what lies in it.
  bool IsFolderGone();

 private:
  // Adds what is new in the list. Without one there are no saved recipes; one that cannot be read is a failure.
  ZelError ReadList();
  ZelError WriteList();
  std::u16string InnerFolder() const;
  std::u16string RecipePath(std::u16string_view name) const;

  std::mutex mutex_;
  std::u16string folder_;
  os::FileStamp listStamp_;   // of the list as it was read or written last
  bool listIsWhole_ = false;  // not once somebody has cleared the folder: others would not find what we save
  // By the exact path: a.jpg and A.jpg are two pictures.
  std::map<std::u16string, std::u16string, std::less<>> names_;
};

}  // namespace zel
