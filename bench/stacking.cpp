// One more shot of a focus series, through the C interface, beside a copy of its three planes.
#include <cstdio>
#include <cstring>
#include <memory>

#include "ZelCore.h"
#include "base/error.h"
#include "bench/timing.h"
#include "tests/support/focus_series.h"

using zel::Check;

// Makes a stack out of the first of two shots, then times how long it takes to align the second
// with it, to weigh its sharpness and to blend it in. Each of the three runs starts from a copy of
// the handler as the first shot left it, with the same stack and the same best sharpness. The time
// is printed in milliseconds and as a multiple of a plain copy of one shot.
int main() {
  const zel::test::FocusSeries series{.width = 6000, .height = 4000, .shots = 2, .noise = 1};
  Check(ZelInitializeSDK());
  ZelHandle shots[2];
  double copy = 0;
  for (uint32_t i = 0; i < 2; ++i) {
    std::vector<uint16_t> pixels = series.Shot(i), other = pixels;
    // Three values of two bytes for 24,000,000 pixels: 144,000,000 bytes, which fits the 32-bit
    // size of the stream.
    const size_t bytes = 2 * pixels.size();
    // `other` holds the same values, so the copy leaves the shot as it was. The figure of the
    // second shot is the one that stays.
    copy = BestTime(5, [&] { std::memcpy(pixels.data(), other.data(), bytes); });
    ZelHandle stream = nullptr;
    Check(ZelCreateMemoryStreamFromPointer(pixels.data(), static_cast<uint32_t>(bytes), &stream));
    Check(ZelCreateImage(kZelImageType_RGB16, stream, {series.width, series.height}, series.width * 6, &shots[i]));
    ZelRelease(stream);
  }

  const auto start = std::make_unique<ZelFSHandler>(), handler = std::make_unique<ZelFSHandler>();
  ZelHandle mask, best, stack;
  Check(ZelFSinitHandler(start.get(), nullptr, 0, 0));
  Check(ZelFSCreateCompositMask(start.get(), shots[0], &mask, nullptr, &best, nullptr, nullptr));
  Check(ZelFSImageCombine(start.get(), mask, nullptr, shots[0], &stack, nullptr, nullptr));
  const double time = BestTime(3, [&] {
    *handler = *start;
    ZelHandle adjusted, aligned, weights, sharpest, next;
    Check(ZelFSImageRegistration(stack, shots[1], handler.get(), &adjusted, &aligned, nullptr, nullptr));
    Check(ZelFSCreateCompositMask(handler.get(), aligned, &weights, best, &sharpest, nullptr, nullptr));
    Check(ZelFSImageCombine(handler.get(), weights, stack, aligned, &next, nullptr, nullptr));
    // Released within the run; otherwise each run would leave five more large pictures in memory.
    for (const ZelHandle picture : {adjusted, aligned, weights, sharpest, next}) ZelRelease(picture);
  });
  std::printf("24 megapixels, memcpy of three planes %.1f ms\n", copy);
  std::printf("  align, mask and blend one more shot  %6.1f ms  %5.1f x memcpy (25)\n", time, time / copy);
  for (const ZelHandle picture : {shots[0], shots[1], mask, best, stack}) ZelRelease(picture);
  return ZelTerminateSDK() != kZelError_None;
}
