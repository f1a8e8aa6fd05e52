// Modules loaded at run time, and the folder in which the engine itself lies.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace zel::os {

// A loaded module. It stays in the process for good once Keep() was called, so that no pointer into it ever dangles;
// one that proves to be no module of ours is let go by the destructor.
class Module {
 public:
  Module() = default;
  Module(Module&& other) noexcept { *this = std::move(other); }
  Module& operator=(Module&& other) noexcept;
  ~Module();

  // An empty module when the file is missing or no module.
  static Module Load(std::u16string_view path);
  // A module that somebody else loaded under this name; nothing is ever loaded by this.
  static Module FindLoaded(const char* name);

  explicit operator bool() const { return handle_ != nullptr; }
  void Keep() { kept_ = true; }

  // The entry of this name as a function pointer of the type F, or null.
  template <class F>
  F* Entry(const char* name) const {
    return reinterpret_cast<F*>(Address(name));
  }

 private:
  explicit Module(void* handle) : handle_(handle) {}
  void* Address(const char* name) const;

  void* handle_ = nullptr;
  bool kept_ = false;
};

// The folder of the library's own file, ending in "/"; that of the program when the engine is linked into one. Empty
// when the system does not tell; then nothing may be loaded from anywhere.
const std::u16string& OwnFolder();
// The same for the program that has loaded the library.
std::u16string ProgramFolder();

}  // namespace zel::os
