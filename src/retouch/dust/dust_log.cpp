/*
 * Keeps one folder for the whole process and writes a numbered log file into it for each dust
 * list. SetDddLogFolder has to succeed before Log::Start gives a log. Folder and counter are
 * shared under one lock, while a started Log works on its own path and pending line.
 */
#include "retouch/dust/dust_log.h"

#include <mutex>
#include <random>

#include "core/plain_text.h"
#include "os/folder.h"

using namespace zel;

namespace {

struct Files {
  std::mutex lock;
  std::u16string folder;  // with its separator
  uint32_t number = 0;
};

Files& TheFiles() {
  static Files files;
  return files;
}

std::u16string Numbered(std::u16string_view before, uint32_t number, std::u16string_view after) {
  const std::string digits = std::to_string(number);
  return std::u16string(before).append(digits.begin(), digits.end()).append(after);
}

}  // namespace

ZelError zel::SetDddLogFolder(std::u16string_view name) {
  using namespace os;
  // A folder that is already there is as good as a new one.
  const SystemError made = CreateFolder(name);
  if (made == kSystemError_PathNotFound) return kZelError_ParentMissing;
  if (made != kSystemError_None && made != kSystemError_AlreadyExists) return kZelError_FileOperationFailed;

  std::u16string folder = std::u16string(name) + u'/';
  // Creating and deleting a file shows whether the folder can be written to. CreateNew fails on an
  // existing name instead of overwriting it.
  const std::u16string probe = Numbered(folder + u"ZEL", std::random_device()(), u".tmp");
  if (File().Open(probe, FileAccess::Write, FileCreation::CreateNew) != kSystemError_None ||
      DeleteFile(probe) != kSystemError_None)
    return kZelError_FileOperationFailed;
  // Set only after the checks, so a failure leaves the earlier folder in use.
  const std::lock_guard guard(TheFiles().lock);
  TheFiles().folder = std::move(folder);
  return kZelError_None;
}

std::optional<dust::Log> dust::Log::Start(std::string_view firstLine) {
  Files& files = TheFiles();
  const std::lock_guard guard(files.lock);
  if (files.folder.empty()) return std::nullopt;
  // The number goes up under the lock, so no two logs share a name; it is used up even if writing
  // fails.
  Log log(Numbered(files.folder + u"DDD_LOG(", ++files.number, u").txt"));
  if (!WriteTextFile(log.path_, firstLine)) return std::nullopt;
  return log;
}

void dust::Log::Write(std::string_view text) {
  line_ += text;
  if (!line_.ends_with('\n')) return;
  AppendToTextFile(path_, line_);
  line_.clear();
}
