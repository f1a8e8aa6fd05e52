// A host's thread may round in another way, or trap a division by zero: calls into the engine work as on any other
// thread, and so do the workers, which begin with what their maker has.
#pragma once

#include <cfenv>

namespace zel {

class OrdinaryArithmetic {
 public:
  OrdinaryArithmetic() {
    std::fegetenv(&host_);
    std::fesetenv(FE_DFL_ENV);
  }
  ~OrdinaryArithmetic() { std::fesetenv(&host_); }
  OrdinaryArithmetic(const OrdinaryArithmetic&) = delete;
  OrdinaryArithmetic& operator=(const OrdinaryArithmetic&) = delete;

 private:
  std::fenv_t host_;
};

}  // namespace zel
