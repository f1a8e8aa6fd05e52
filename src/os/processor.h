// What the processor offers to this process. Asked once, cheap afterwards.
#pragma once

#include <cstdint>

namespace zel::os {

// The processors that this process may use, at least 1.
int32_t ProcessorCount();

// Whether wide vector code can run: the processor has it and the system saves its registers.
bool HasAvx2();
bool HasAvx512();  // with the instructions for bytes and words

}  // namespace zel::os
