// Tells a test how much work something was. The time of the wall would also count what else the machine has to do.
#pragma once

#include <ctime>

namespace zel::test {

class WorkClock {
 public:
  // Of all threads, since the clock was made.
  double seconds() const { return static_cast<double>(std::clock() - start_) / CLOCKS_PER_SEC; }

 private:
  std::clock_t start_ = std::clock();
};

}  // namespace zel::test
