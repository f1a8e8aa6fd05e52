// Handles that a module gave out. Hosts may hold a photo longer than the library runs, so a handle goes back when its
// owner ends or when the module does, whichever comes first. It never reaches a module that was started again.
#pragma once

#include <cstdint>
#include <mutex>
#include <set>

namespace zel {

class ModuleHandle;

// The handles of one module. Lives as long as the process.
class OpenHandles {
 public:
  using Release = uint32_t (*)(void* handle);

  // From now on handles go back through this function, which may be null.
  void Open(Release release);
  // Gives all handles back; their owners are left with null.
  void Close();

 private:
  friend class ModuleHandle;
  void GiveBack(ModuleHandle& handle) const;

  std::mutex mutex_;
  Release release_ = nullptr;
  std::set<ModuleHandle*> handles_;
};

class ModuleHandle {
 public:
  explicit ModuleHandle(OpenHandles& all);
  ~ModuleHandle();
  ModuleHandle(const ModuleHandle&) = delete;
  ModuleHandle& operator=(const ModuleHandle&) = delete;

  // `create` writes a handle and answers the module's code. One that it wrote although it failed goes back at once.
  template <class Create>
  void Fill(Create&& create) {
    if (create(&handle_) != 0) all_.GiveBack(*this);
  }
  void* get() const { return handle_; }

 private:
  friend class OpenHandles;

  OpenHandles& all_;
  void* handle_ = nullptr;
};

}  // namespace zel
