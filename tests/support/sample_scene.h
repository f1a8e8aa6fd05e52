// A view of a lake at evening, for demos and for eyes that judge a develop: it has a clear way up, colours that people
// know, hard edges, soft ones, and the grain of a real sensor. The same for the same size, seed and grain.
#pragma once

#include <cstdint>
#include <vector>

namespace zel::test {

// Red, green and blue of 16 bits side by side, rows without padding. `grain` is the spread of the noise in 255ths.
std::vector<uint16_t> SampleScene(uint32_t width, uint32_t height, double grain = 4);

}  // namespace zel::test
