// What the first develop with the second photodiodes waits for beside decoding, at 24 megapixels. Beside it one thread
// that copies one mosaic.
#include <cstdio>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "bench/timing.h"
#include "proc/detail/photodiode_maps.h"

using namespace zel;

namespace {

constexpr int32_t kWidth = 6000, kHeight = 4000;

// One plane of samples with its storage. The plane points into the vector, with rows of kWidth *
// sizeof(T) bytes and no padding, so the samples can also be reached by one running index.
template <class T>
struct Samples {
  std::vector<T> all = std::vector<T>(size_t{kWidth} * kHeight);
  Plane<T> plane{all.data(), kWidth * sizeof(T), kWidth, kHeight};
};

}  // namespace

int main() {
  Samples<uint16_t> both, first, second;
  Samples<int8_t> shift;
  Samples<uint8_t> certainty;
  // Three neighbouring places share a value, because place / 3 comes first. The product is cut to
  // 32 bits and shifted by 20, which leaves 12 bits, 0 to 4095.
  const auto pattern = [](size_t place) { return static_cast<uint32_t>(place / 3 * 2654435761u) >> 20; };
  for (size_t i = 0; i < both.all.size(); ++i) {
    // Place i + 3 belongs to the next group of three, so the second half is the pattern moved by
    // three samples. The sum below is at most 4095 + 4095 = 8190 and fits into 16 bits.
    second.all[i] = static_cast<uint16_t>(pattern(i + 3));
    both.all[i] = static_cast<uint16_t>(pattern(i) + second.all[i]);
  }
  // The factor 2 is the bytes of a sample, so 48,000,000 bytes are copied. The target is
  // overwritten later and serves here only as memory.
  const double copy = BestTime(3, [&] { std::memcpy(first.all.data(), both.all.data(), 2 * both.all.size()); });
  const WorkerScope workers;
  for (const int32_t threads : {1, WorkerCount()}) {
    // The limit lasts for one pass of the loop: first one thread, then all workers, with the same
    // work both times.
    const WorkerLimit limit(threads);
    const double maps = BestTime(3, [&] {
      // The difference goes into first.plane, which the next call reads, so the two calls have to
      // stay in this order.
      TakeOtherHalf(both.plane, second.plane, CellValues::Same(0), first.plane);
      MeasurePhotodiodeShifts({both.plane, first.plane, second.plane, 16000}, shift.plane, certainty.plane);
    });
    std::printf("other half and both maps, %d threads: %.0f ms, %.1f copies\n", threads, maps, maps / copy);
  }
}
