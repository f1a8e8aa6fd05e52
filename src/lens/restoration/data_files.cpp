/*
 * Chooses one source of restoration data for a lens and returns its bytes.
 * SetupRestorationDataFile goes through the sources in order, and its helpers answer null when
 * they have nothing. Empty data from the host or a file count as none, while a file that is there
 * but cannot be read throws.
 */
#include "lens/restoration/data_files.h"

#include "core/plain_text.h"
#include "lens/debug_config.h"
#include "lens/lens_data_path.h"
#include "lens/restoration/file_ids.h"
#include "os/folder.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

namespace zel {
namespace {

ZelRef<CZelData> UnlessEmpty(ZelRef<CZelData> data) { return data && data->size() != 0 ? data : nullptr; }

// Null without a file. Throws for one that cannot be read now, as while the host renews it.
ZelRef<CZelData> ReadDataFile(const ZelRef<CZelPath>& path) {
  // Lets callers pass on the result of a path search unchecked.
  if (!path) return nullptr;
  auto data = ReadWholeFile(path->view());
  // Probing after the failed read tells a missing file, which is a normal answer, from one that is
  // there but unreadable.
  if (!data && !os::IsMissing(os::Probe(path->view()))) throw CZelException(kZelError_FileNotRead);
  return UnlessEmpty(std::move(data));
}

ZelRef<CZelPath> PathOfListedFile(uint32_t fileId) {
  const auto settings = LoadLensDebugConfig();
  const auto folder = settings && !settings->cvxBinFolderPath.empty()
                          ? MakeZel<CZelPath>(Widen(settings->cvxBinFolderPath))
                          : ZelGetClarivexDataPath();
  return ZelGetLensDataFilePath(folder.get(), fileId);
}

ZelRef<CZelData> FetchFromStore(ICZelPropertyContainer& parseData) {
  const uint32_t lens = parseData.GetOr(prop::LensID, 0);
  const uint32_t shortest = parseData.GetOr(prop::ShortestFocalLength, 0);
  const uint32_t longest = parseData.GetOr(prop::LongestFocalLength, 0);
  uint32_t fileId = 0;
  ZelRef<CZelData> data;
  // The data are fetched only if the store has a file number for this lens and focal range; a
  // failure of either call gives null.
  const bool fetched = ZelLensResourceGetLensFileId(lens, shortest, longest, &fileId) == kZelError_None &&
                       ZelLensResourceFetchLensData(lens, shortest, longest, &data) == kZelError_None;
  return fetched ? data : nullptr;
}

}  // namespace

ZelRef<CZelData> HostRestorationData() { return UnlessEmpty(ZelGetCVXLensData()); }

ZelRef<CZelPath> RestorationDataPath(ICZelPropertyContainer& parseData) {
  uint32_t fileId = 0;
  if (parseData.Get(prop::LensDataFileID, &fileId) != kZelError_None) return nullptr;
  return ZelGetLensDataFilePath(ZelGetClarivexDataPath().get(), fileId);
}

ZelRef<CZelData> SetupRestorationDataFile(ICZelPropertyContainer& parseData) {
  if (auto data = HostRestorationData()) return data;
  if (ZelIsLensDebuggingOn()) {
    const uint32_t listed =
        ReadRestorationLensList(parseData.GetOr(prop::LensID, 0), parseData.GetOr(prop::TeleconverterKind, 0));
    // A listed lens ends the search here: if its file is missing the result is null, and neither
    // store nor folder is asked.
    if (listed != 0) return ReadDataFile(PathOfListedFile(listed));
  }
  // An open store replaces the folder altogether; what it lacks is not looked for there.
  return ZelIsLensResourceOpen() ? FetchFromStore(parseData) : ReadDataFile(RestorationDataPath(parseData));
}

}  // namespace zel
