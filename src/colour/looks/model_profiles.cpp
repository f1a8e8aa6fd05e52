#include "colour/looks/model_profiles.h"

#include <mutex>

#include "base/debug_print.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/looks/preset_archive.h"
#include "colour/profiles/grid_profile.h"
#include "core/path.h"
#include "core/plain_text.h"
#include "core/resource_files.h"
#include "core/text.h"
#include "os/folder.h"
#include "os/replacement.h"
#include "platform/profiledata/profile_data.h"
#include "property/looksets.h"
#include "property/process_wide.h"

namespace zel {
namespace {

std::mutex presetFileLock;

ZelRef<CZelData> ReadPresetFile(std::u16string_view path) {
  const std::lock_guard lock(presetFileLock);
  return ReadWholeFile(path);
}

// Null without a file. Throws for one that cannot be read now, as photos would get another look.
ZelRef<CZelData> ReadArchive(std::u16string_view path) {
  auto archive = ReadPresetFile(path);
  if (!archive && !os::IsMissing(os::Probe(path))) throw CZelException(kZelError_FileNotRead);
  return archive;
}

class Archive {
 public:
  // The first four letters of a record's name tell its archive.
  Archive(std::u16string_view folder, const std::string& name)
      : bytes_(name.empty() ? nullptr : ReadArchive(FindInFolder(folder, Widen(name.substr(0, 4) + "_ALL.bin")))),
        record_(bytes_ ? FindArchiveRecord(bytes_->view(), name) : ByteView()) {}

  ByteView record() const { return record_; }

 private:
  const ZelRef<CZelData> bytes_;
  const ByteView record_;
};

// Keeps profiles under our own names, as one from an archive could lead anywhere. It only saves time.
class DiskCache {
 public:
  explicit DiskCache(const std::string& name) {
    const ZelRef<CZelPath> temporary = ZelGetSystemTemporaryPath();
    if (!temporary || temporary->view().empty() || name.empty()) return;
    folder_ = JoinPath(temporary->view(), u"icc");
    path_ = JoinPath(folder_, Widen(name));
  }

  ZelRef<CZelProfile> Find() const {
    ZelRef<CZelData> kept = path_.empty() ? nullptr : ReadPresetFile(path_);
    return kept && IsIntactProfileData(kept->view()) ? MakeZel<CZelProfile>(std::move(kept)) : nullptr;
  }

  // Other programs see the old file or the new one. Nothing is flushed: a file that a crash tears fails its checksum.
  bool Keep(ByteView profile) const {
    using namespace os;
    if (path_.empty()) return false;
    const std::lock_guard lock(presetFileLock);
    const SystemError made = CreateFolder(folder_);
    std::u16string beside;
    if ((made != kSystemError_None && made != kSystemError_AlreadyExists) ||
        MakeTemporaryFile(folder_, beside) != kSystemError_None)
      return false;
    if (Write(beside, profile) && MoveFileOver(beside, path_) == kSystemError_None) return true;
    if (DeleteFile(beside) != kSystemError_None) ZelDebugPrint("A half-written profile stays in the temporary folder");
    return false;
  }

 private:
  static bool Write(std::u16string_view path, ByteView bytes) {
    using namespace os;
    File file;
    size_t done = 0;
    return file.Open(path, FileAccess::Write, FileCreation::OpenExisting) == kSystemError_None &&
           file.WriteAt(0, bytes.data(), bytes.size(), done);
  }

  std::u16string folder_, path_;
};

// Cameras with their tables in the engine.
bool HasNoArchive(const ZelLooksetQuery& query) {
  const uint32_t index = GetModelIndex(query.model);
  return index == 86 || ((index == 64 || index == 72) && query.style != kLooksetFine && query.variant != kLooksetFine);
}

// The tables of newer cameras are made for the colour space and for a grid; all others count in Adobe RGB.
ZelRef<CZelProfile> UserProfileOf(const ZelLooksetQuery& query, const ArchiveTables& tables) {
  const bool newest = ZelIsGen100GroupModel(query.model);
  if (!tables.extended || !HasLooksForEachSpace(query.model)) return MakeGridProfile(kAdobeRgbSpace, tables.formula);
  return MakeGridProfile(PresetSpaceOf(query.colourSpace), ColourTable::Of(newest ? 17 : 10, tables.formula));
}

}  // namespace

std::optional<ColourFormula> ReadPresetArchive(const ZelLooksetQuery& query, std::u16string_view folder) {
  const auto name = BuildPresetTableFileName(query);
  if (!name || name->ends_with(".icc")) return {};
  const auto tables = ArchiveTables::Read(Archive(folder, *name).record());
  return tables && tables->extended ? std::optional(tables->formula) : std::nullopt;
}

ZelRef<CZelProfile> LoadModelProfile(const ZelLooksetQuery& query, std::u16string_view folder, CZelProfile* base) {
  const auto name = HasNoArchive(query) ? std::nullopt : BuildPresetTableFileName(query);
  if (!name) return nullptr;
  if (name->ends_with(".icc")) return ZelRef<CZelProfile>::Retain(base);
  const DiskCache cache(*name);
  if (auto kept = cache.Find()) return kept;

  const Archive archive(folder, *name);
  const auto tables = ArchiveTables::Read(archive.record());
  if (!tables) return ProfileOfBytes(UnpackArchiveProfile(archive.record()));
  if (query.IsOfUser()) return UserProfileOf(query, *tables);
  const std::vector<uint8_t> merged =
      base ? MergeProfileData(tables->formula, IccBytes(*base)) : std::vector<uint8_t>();
  if (!merged.empty()) cache.Keep(merged);
  return ProfileOfBytes(merged);
}

}  // namespace zel
