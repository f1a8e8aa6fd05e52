// A host that calls the C interface in any order, with numbers that no slider gives and now and then with the wrong
// object. It keeps to what C asks of it only: its pointers are good, and its buffers as large as it says.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel::test::laws {

// Makes `count` random calls on the two photos and on what comes of them. With `aloud` each is printed before it is
// made, so that the last line tells what crashed.
void CallCarelessly(ZelHandle photo, ZelHandle otherPhoto, uint32_t seed, uint32_t count, bool aloud);

}  // namespace zel::test::laws
