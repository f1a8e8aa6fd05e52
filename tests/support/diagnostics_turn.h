// The lens diagnostics are steered by files beside the program, and test programs run side by side. Whoever writes such
// a file, or switches the diagnostics on, holds one of these meanwhile.
#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

namespace zel::test {

class DiagnosticsTurn {
 public:
  DiagnosticsTurn()
      : folder_(open(std::filesystem::canonical("/proc/self/exe").parent_path().c_str(), O_RDONLY | O_CLOEXEC)) {
    if (flock(folder_, LOCK_EX) != 0) throw std::runtime_error("cannot lock the program's folder");
  }
  ~DiagnosticsTurn() { close(folder_); }
  DiagnosticsTurn(const DiagnosticsTurn&) = delete;
  DiagnosticsTurn& operator=(const DiagnosticsTurn&) = delete;

 private:
  const int folder_;
};

}  // namespace zel::test
