/*
 * Saves exposure values under picture names and loads them back, to check that a recipe store
 * loses nothing when programs end abruptly, share a folder or find it cleared. Several stores on
 * one folder stand for several programs, and a store opened last shows what is on disk rather than
 * in another's memory. A folder has to be set before saving; it then holds a list that pairs
 * picture names with file names, and a FileRecipe folder with the recipes themselves.
 */
#include "property/temporary_store.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "core/text.h"
#include "os/folder.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

ZelRef<CZelRecipe> Settings(double value) {
  auto recipe = MakeZel<CZelRecipe>();
  EXPECT_EQ(recipe->Set(prop::ExposureCompensation, value), 0);
  return recipe;
}

// Folds both outcomes into one number: an error comes back as its negated code, and a picture
// without a saved recipe as 0, because loading it succeeds and leaves the recipe empty. The saved
// test values are therefore positive.
double Loaded(CTempFileRecipeManager& store, const std::u16string& picture) {
  auto recipe = MakeZel<CZelRecipe>();
  const CZelPath path(picture);
  const ZelError error = store.LoadRecipe(&path, recipe.get());
  return error ? -static_cast<double>(error) : recipe->GetOr(prop::ExposureCompensation, 0);
}

ZelError Save(CTempFileRecipeManager& store, const std::u16string& picture, double value) {
  const CZelPath path(picture);
  return store.SaveRecipe(&path, Settings(value).get());
}

// Names that are hard on a list of comma-separated lines: one with a comma in it, one of 1004
// characters, and two that differ in case alone.
const std::u16string kPictures[] = {u"/photos/a,b.jpg", std::u16string(1000, u'p') + u".jpg", u"/photos/X.jpg",
                                    u"/photos/x.jpg"};

TEST(TemporaryStore, WhatWasSavedSurvivesAProcessThatNeverStopped) {
  TemporaryFolder folder;
  const pid_t child = fork();
  if (child == 0) {
    CTempFileRecipeManager store;
    if (store.SetTemporaryPath(CZelPath(folder.wide())) != 0) _exit(1);
    for (int i = 0; i < 4; ++i) {
      // Saving 9 first means that the second save must replace it; the count of four files at the
      // end shows that nothing is left over from the first.
      if (Save(store, kPictures[i], 9) != 0 || Save(store, kPictures[i], i + 1) != 0) _exit(2);
    }
    _exit(0);  // without destroying the store
  }
  int status = 0;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  ASSERT_EQ(status, 0);

  CTempFileRecipeManager store;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(Loaded(store, kPictures[i]), i + 1);
  EXPECT_EQ(Loaded(store, u"/photos/other.jpg"), 0);
  size_t files = 0;
  for ([[maybe_unused]] const auto& file : std::filesystem::directory_iterator(folder.path() / "FileRecipe")) ++files;
  EXPECT_EQ(files, 4u);
}

TEST(TemporaryStore, TwoProgramsWithOneFolderKeepEachOthersPictures) {
  TemporaryFolder folder;
  CTempFileRecipeManager first, second;
  for (auto* store : {&first, &second}) ASSERT_EQ(store->SetTemporaryPath(CZelPath(folder.wide())), 0);
  ASSERT_EQ(Save(first, u"one.jpg", 1), 0);
  ASSERT_EQ(Save(second, u"two.jpg", 2), 0);
  EXPECT_EQ(Loaded(second, u"one.jpg"), 1);
  ASSERT_EQ(Save(first, u"two.jpg", 3), 0);
  EXPECT_EQ(Loaded(second, u"two.jpg"), 3);
  CTempFileRecipeManager later;
  ASSERT_EQ(later.SetTemporaryPath(CZelPath(folder.wide())), 0);
  EXPECT_EQ(Loaded(later, u"one.jpg"), 1);
  EXPECT_EQ(Loaded(later, u"two.jpg"), 3);
}

TEST(TemporaryStore, NothingIsSavedBetweenAnotherProgramsLookAtTheListAndItsChange) {
  TemporaryFolder folder;
  CTempFileRecipeManager store;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
  ASSERT_EQ(Save(store, u"one.jpg", 1), 0);
  // Declared outside the block because the thread has to be joined after the lock is released; a
  // join inside would wait for a save that waits for the lock.
  std::thread saving;
  {
    const os::FolderLock other(folder.wide("FileRecipe"));
    const std::string list = folder.Read("TempFileRecipeMasterData.txt");
    saving = std::thread([&] { EXPECT_EQ(Save(store, u"two.jpg", 2), 0); });
    // Gives the save time to run into the lock. If it did not wait there, its line for two.jpg
    // would be overwritten by the old list written next.
    std::this_thread::sleep_for(std::chrono::milliseconds(150));
    folder.Write("TempFileRecipeMasterData.txt", list);
  }
  saving.join();
  CTempFileRecipeManager later;
  ASSERT_EQ(later.SetTemporaryPath(CZelPath(folder.wide())), 0);
  EXPECT_EQ(Loaded(later, u"two.jpg"), 2);
}

// Somebody clears the folder while two programs run.
TEST(TemporaryStore, AProgramThatEndsLeavesWhatAnotherHasSavedSince) {
  TemporaryFolder folder;
  {
    // Destroyed in reverse order, so first, which saved an older recipe for the same picture, ends
    // after second has saved a newer one.
    CTempFileRecipeManager first, second;
    ASSERT_EQ(first.SetTemporaryPath(CZelPath(folder.wide())), 0);
    ASSERT_EQ(Save(first, u"/one.jpg", 1), 0);
    std::filesystem::remove(folder.path() / "TempFileRecipeMasterData.txt");
    ASSERT_EQ(second.SetTemporaryPath(CZelPath(folder.wide())), 0);
    ASSERT_EQ(Save(second, u"/one.jpg", 2), 0);
  }  // the first one ends last
  CTempFileRecipeManager later;
  ASSERT_EQ(later.SetTemporaryPath(CZelPath(folder.wide())), 0);
  EXPECT_EQ(Loaded(later, u"/one.jpg"), 2);
}

TEST(TemporaryStore, WhatIsSavedAfterTheFolderWasClearedIsThereForOthersAtOnce) {
  for (const bool anotherHasSaved : {false, true}) {
    TemporaryFolder folder;
    CTempFileRecipeManager store, other, later;
    ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
    ASSERT_EQ(Save(store, u"/one.jpg", 1), 0);
    for (const char* name : {"TempFileRecipeMasterData.txt", "FileRecipe"})
      std::filesystem::remove_all(folder.path() / name);
    ASSERT_EQ(other.SetTemporaryPath(CZelPath(folder.wide())), 0);
    ASSERT_EQ(anotherHasSaved ? Save(other, u"/two.jpg", 3) : kZelError_None, 0);
    // This store was set up before the clearing. It has to put its picture into the list as it is
    // now, keeping /two.jpg if the other has added it.
    ASSERT_EQ(Save(store, u"/one.jpg", 2), 0);
    ASSERT_EQ(later.SetTemporaryPath(CZelPath(folder.wide())), 0);
    EXPECT_EQ(Loaded(later, u"/one.jpg"), 2);
    EXPECT_EQ(Loaded(later, u"/two.jpg"), anotherHasSaved ? 3 : 0);
  }
}

TEST(TemporaryStore, WhatIsGoneIsNotSavedAndWhatIsOutOfReachIsUnknown) {
  TemporaryFolder folder;
  const auto place = folder.path() / "kept", away = folder.path() / "away";
  std::filesystem::create_directory(place);
  CTempFileRecipeManager store;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide("kept"))), 0);
  ASSERT_EQ(Save(store, u"one.jpg", 1), 0);
  // With the whole folder moved away the store cannot tell what is there, so it reports a failed
  // open and does not forget the picture, which loads again once the folder is back.
  std::filesystem::rename(place, away);
  EXPECT_EQ(Loaded(store, u"one.jpg"), -static_cast<double>(kZelError_OpenFailed));
  std::filesystem::rename(away, place);
  EXPECT_EQ(Loaded(store, u"one.jpg"), 1);
  // Here the list is still in reach and the recipe file alone is missing, which is a different
  // error. The next save has to create FileRecipe again.
  std::filesystem::remove_all(place / "FileRecipe");
  EXPECT_EQ(Loaded(store, u"one.jpg"), -static_cast<double>(kZelError_FileNotFound));
  EXPECT_EQ(Save(store, u"one.jpg", 2), 0);
  EXPECT_EQ(Loaded(store, u"one.jpg"), 2);
}

TEST(TemporaryStore, PicturesOfOneNameInTwoFoldersAreTwo) {
  TemporaryFolder folder;
  const auto before = std::filesystem::current_path();
  for (const char* name : {"a", "b", "b/deeper"}) std::filesystem::create_directory(folder.path() / name);
  std::filesystem::create_directory_symlink("b/deeper", folder.path() / "link");
  // Returns what was loaded before the new value is saved, so each call below reveals whether an
  // earlier one meant the same picture.
  const auto startIn = [&](const char* where, const std::u16string& picture, double saved) {
    std::filesystem::current_path(folder.path() / where);
    CTempFileRecipeManager store;
    EXPECT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
    const double loaded = Loaded(store, picture);
    EXPECT_EQ(Save(store, picture, saved), 0);
    return loaded;
  };
  EXPECT_EQ(startIn("a", u"p.or2", 1), 0);
  EXPECT_EQ(startIn("b", u"p.or2", 2), 0);
  EXPECT_EQ(startIn("a", u"./p.or2", 3), 1);
  EXPECT_EQ(startIn("b", u"../a/p.or2", 4), 3);
  EXPECT_EQ(startIn("a", folder.wide("a/p.or2"), 5), 4);
  // The link goes to b/deeper, so its parent is b and the value is the 2 saved there. Dropping
  // link/.. as mere text would give p.or2 in the top folder, for which nothing was saved.
  EXPECT_EQ(startIn(".", u"link/../p.or2", 6), 2);
  std::filesystem::current_path(before);
}

TEST(TemporaryStore, AForeignListNeverLeadsOutOfTheFolder) {
  TemporaryFolder folder;
  folder.Write("victim", "precious");
  // The line for /a.jpg names a file outside the folder and the one for /b.jpg has a slash in
  // place of the last digit, so both are ignored. The one for /c.jpg has the proper form, with
  // hexadecimal letters in either case, and is accepted.
  const std::u16string list =
      u"/a.jpg,../victim\r\n"
      u"no comma\r\n"
      u"/b.jpg,FileRecipe_{00000000-0000-0000-0000-00000000000/}.dat\r\n"
      u"/c.jpg,FileRecipe_{00000000-0000-0000-0000-0000000000aB}.dat\r\n";
  folder.Write("TempFileRecipeMasterData.txt", {reinterpret_cast<const char*>(list.data()), list.size() * 2});
  CTempFileRecipeManager store;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
  EXPECT_EQ(Loaded(store, u"/a.jpg"), 0);
  EXPECT_EQ(Loaded(store, u"/b.jpg"), 0);
  EXPECT_LT(Loaded(store, u"/c.jpg"), 0);  // known, but its file is gone
  EXPECT_EQ(Save(store, u"/a.jpg", 3), 0);
  EXPECT_EQ(Loaded(store, u"/a.jpg"), 3);
  EXPECT_EQ(folder.Read("victim"), "precious");
}

TEST(TemporaryStore, RefusesWhatItCouldNotGiveBack) {
  CTempFileRecipeManager store;
  EXPECT_EQ(Save(store, u"a.jpg", 1), 3);  // nobody named a folder
  TemporaryFolder folder;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
  // A line break in the name would split its line in the list.
  EXPECT_EQ(Save(store, u"a\r\nb.jpg", 1), 96);
  EXPECT_EQ(store.SaveRecipe(nullptr, Settings(1).get()), 96);
  // Another folder has other pictures.
  ASSERT_EQ(Save(store, u"a.jpg", 1), 0);
  TemporaryFolder other;
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(other.wide())), 0);
  EXPECT_EQ(Loaded(store, u"a.jpg"), 0);
  ASSERT_EQ(store.SetTemporaryPath(CZelPath(folder.wide())), 0);
  EXPECT_EQ(Loaded(store, u"a.jpg"), 1);
}

}  // namespace
