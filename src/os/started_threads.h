// Whether a neighbour library has threads of its own, where it does not tell. Modules that would wait for them come
// here.
#pragma once

#include <functional>

namespace zel::os {

// Calls `start`, and answers whether a thread that it started is there.
bool StartsThreads(const std::function<void()>& start);

}  // namespace zel::os
