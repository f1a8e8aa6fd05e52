#include "property/temporary_store.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <random>

#include "base/editable_file.h"
#include "core/file_errors.h"
#include "core/file_stream.h"
#include "core/folder.h"
#include "core/memory_stream.h"
#include "core/text.h"
#include "os/folder.h"
#include "os/named_descriptor.h"
#include "os/replacement.h"

namespace zel {
namespace {

constexpr std::u16string_view kListName = u"TempFileRecipeMasterData.txt";
constexpr std::u16string_view kFolderName = u"FileRecipe";
constexpr std::u16string_view kPrefix = u"FileRecipe_", kSuffix = u".dat";
constexpr char16_t kByteOrderMark = 0xFEFF;

std::unique_ptr<CTempFileRecipeManager> instance;  // made and destroyed by start and stop alone

// "{8-4-4-4-12}" of upper-case digits, as a random identifier of version 4.
std::u16string NewRecipeName() {
  std::random_device random;
  const uint32_t a = random(), b = random(), c = random(), d = random();
  char text[40];
  std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%04X-%04X%08X}", a, b >> 16, (b & 0x0FFF) | 0x4000,
                (c >> 16 & 0x3FFF) | 0x8000, c & 0xFFFF, d);
  return std::u16string(kPrefix) + Widen(text) + std::u16string(kSuffix);
}

// The list is a file that anybody could change, and the names in it become paths.
bool IsRecipeName(std::u16string_view name) {
  constexpr std::u16string_view kForm = u"{xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";
  if (name.size() != kPrefix.size() + kForm.size() + kSuffix.size() || !name.starts_with(kPrefix) ||
      !name.ends_with(kSuffix)) {
    return false;
  }
  return std::equal(kForm.begin(), kForm.end(), name.begin() + kPrefix.size(), [](char16_t form, char16_t c) {
    return form == u'x' ? (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'F') || (c >= u'a' && c <= u'f') : form == c;
  });
}

// Writes a whole file beside the one it replaces.
ZelError SaveWhole(const std::u16string& path, ByteView bytes, os::FileStamp* stamp = nullptr) {
  os::ReplacementFile replacement;
  auto error = replacement.Begin(path);
  if (error == os::kSystemError_None) {
    SystemFile file;
    error = file.Open(replacement.path(), os::FileAccess::Write);
    if (error == os::kSystemError_None) file.Write(0, bytes);
    if (stamp) *stamp = file.GetStamp();
    file.Close();
  }
  if (error == os::kSystemError_None) error = replacement.Commit();
  return error == os::kSystemError_None ? kZelError_None : MapWin32FileError(error, kZelError_OpenFailed);
}

}  // namespace

void CTempFileRecipeManager::CreateInstance() {
  if (!instance) instance = std::make_unique<CTempFileRecipeManager>();
}
void CTempFileRecipeManager::DestroyInstance() { instance.reset(); }
CTempFileRecipeManager* CTempFileRecipeManager::GetInstance() { return instance.get(); }

CTempFileRecipeManager::~CTempFileRecipeManager() {
  BestEffort(Guarded([this] {
    const os::FolderLock alone(InnerFolder());
    return WriteList();
  }));
}

// Programs that share the store lock this folder. The outer one is the host's, which may lock it for itself to keep the
// system from cleaning it up.
std::u16string CTempFileRecipeManager::InnerFolder() const { return JoinPath(folder_, kFolderName); }

std::u16string CTempFileRecipeManager::RecipePath(std::u16string_view name) const {
  return JoinPath(InnerFolder(), name);
}

ZelError CTempFileRecipeManager::SetTemporaryPath(const CZelPath& folder) {
  return Guarded([&] {
    const std::u16string path = folder.IsEmpty() ? std::u16string() : os::AbsolutePath(folder.view());
    const std::lock_guard lock(mutex_);
    if (path != folder_) {
      const os::FolderLock alone(InnerFolder());
      BestEffort(WriteList());
      names_.clear();
      listStamp_ = {};
      folder_ = path;
    }
    const os::FolderLock alone(InnerFolder());
    BestEffort(ReadList());
    return kZelError_None;
  });
}

// Programs name pictures from the folder in which they were started; the next one starts elsewhere.
ZelError CTempFileRecipeManager::SaveRecipe(const CZelPath* given, CZelRecipe* recipe) {
  if (!given) return kZelError_NullPointer;
  return Guarded([&] {
    const std::u16string picture = os::LastingPath(given->view());
    if (picture.empty()) return kZelError_NotSupported;
    if (picture.find_first_of(u"\r\n") != picture.npos) return kZelError_NullPointer;
    if (!recipe) return kZelError_None;
    auto stream = MakeZel<CZelMemoryStream>();
    Check(recipe->Write(*stream));

    const std::lock_guard lock(mutex_);
    if (folder_.empty()) return kZelError_OutOfMemory;
    BestEffort(CreateFolder(CZelPath(InnerFolder())));
    const os::FolderLock alone(InnerFolder());
    Check(ReadList());
    if (!listIsWhole_) Check(WriteList());
    const auto known = names_.find(picture);
    if (known != names_.end()) return SaveWhole(RecipePath(known->second), stream->view());

    std::u16string name = NewRecipeName();
    for (int attempt = 0; CZelPath(RecipePath(name)).FileExists(); name = NewRecipeName()) {
      if (++attempt == 100) return kZelError_OutOfMemory;
    }
    Check(SaveWhole(RecipePath(name), stream->view()));
    names_.emplace(picture, name);
    const ZelError error = WriteList();
    if (error != kZelError_None) names_.erase(picture);
    return error;
  });
}

ZelError CTempFileRecipeManager::LoadRecipe(const CZelPath* given, CZelRecipe* recipe) {
  if (!given || !recipe) return kZelError_NullPointer;
  return Guarded([&] {
    const std::lock_guard lock(mutex_);
    const os::FolderLock alone(InnerFolder());
    Check(ReadList());
    const auto known = names_.find(os::LastingPath(given->view()));
    if (known == names_.end()) return kZelError_None;
    // Hosts and systems empty temporary folders. Without the inner one the recipe is gone for good; while the outer one
    // is out of reach, that is unknown.
    if (os::Probe(InnerFolder()) == os::kSystemError_FileNotFound) return kZelError_FileNotFound;
    return recipe->Read(*ZelNewFileForReading(RecipePath(known->second)));
  });
}

bool CTempFileRecipeManager::IsFolderGone() {
  const std::lock_guard lock(mutex_);
  return os::IsMissing(os::Probe(folder_));
}

// Lines of "picture,recipe file" in UTF-16. Of two for one picture the later one counts. Another program may have
// written the list anew since it was read last.
ZelError CTempFileRecipeManager::ReadList() {
  if (folder_.empty()) return kZelError_None;
  os::File file;
  const auto error = file.Open(JoinPath(folder_, kListName), os::FileAccess::Read, os::FileCreation::OpenExisting);
  if (os::IsMissing(error)) {
    listIsWhole_ = false;
    return kZelError_None;
  }
  if (error != os::kSystemError_None) return MapWin32FileError(error, kZelError_OpenFailed);
  const os::FileStamp stamp = file.GetStamp();
  if (stamp == listStamp_) return kZelError_None;
  std::u16string text(stamp.size / 2, u'\0');
  size_t done = 0;
  if (!file.ReadAt(0, text.data(), text.size() * 2, done)) return kZelError_NoBuffer;
  text.resize(done / 2);
  listStamp_ = stamp;
  decltype(names_) listed;
  std::u16string_view rest = text;
  if (rest.starts_with(kByteOrderMark)) rest.remove_prefix(1);
  while (!rest.empty()) {
    std::u16string_view line = rest.substr(0, rest.find(u'\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.ends_with(u'\r')) line.remove_suffix(1);
    const size_t comma = line.rfind(u',');  // the path may hold commas, the name never does
    if (comma == line.npos || comma == 0 || !IsRecipeName(line.substr(comma + 1))) continue;
    listed.insert_or_assign(std::u16string(line.substr(0, comma)), std::u16string(line.substr(comma + 1)));
  }
  const size_t count = listed.size();
  listed.merge(names_);
  listIsWhole_ = listed.size() == count;
  names_ = std::move(listed);
  return kZelError_None;
}

ZelError CTempFileRecipeManager::WriteList() {
  if (folder_.empty() || names_.empty()) return kZelError_None;
  return Guarded([&] {
    // Another program may have added pictures to the same list, or saved ours anew once the folder was cleared.
    Check(ReadList());
    std::u16string text(1, kByteOrderMark);
    text.reserve(listStamp_.size);  // twice the last list: to grow takes longer than all the rest
    for (const auto& [picture, name] : names_) text.append(picture).append(u",").append(name).append(u"\r\n");
    Check(SaveWhole(JoinPath(folder_, kListName), {text.data(), text.size() * 2}, &listStamp_));
    listIsWhole_ = true;
    return kZelError_None;
  });
}

}  // namespace zel
