// Operations on pictures of 24 megapixels with three planes of 16 bits, as multiples of the time in which one thread
// copies the same planes with memcpy. The best of several runs counts, so memory is warm for both.
#include <cstdio>
#include <cstring>

#include "base/call_scope.h"
#include "base/error.h"
#include "bench/timing.h"
#include "core/memory_stream.h"
#include "image/picture_operations.h"
#include "image/plane_codec.h"
#include "image/toolkit/exchange.h"
#include "tests/support/sample_image.h"

using namespace zel;

namespace {

// Every ratio in Show divides by this, so main has to measure the copy before the first call of
// Show.
double memcpyTime = 0;

// Prints the best of six runs in milliseconds and as a multiple of the copy: 30 ms beside a copy
// of 15 ms gives 2.00. An aim of 0 means that there is none, and the line ends without it.
template <class Work>
void Show(const char* name, double aim, Work&& work) {
  const double time = BestTime(6, work);
  std::printf("%-36s %7.1f ms %6.2f", name, time, time / memcpyTime);
  aim > 0 ? std::printf("  (aim %.0f)\n", aim) : std::printf("\n");
}

}  // namespace

int main() {
  const CallScope call;
  const auto image = test::SampleImage({6000, 4000});
  // The second picture is the target of memcpy and later of the conversions, so its samples change
  // during the program, while the operations that need a source read from image.
  const auto copy = image->Duplicate();
  memcpyTime = BestTime(6, [&] {
    for (int p = 0; p < 3; ++p) std::memcpy(copy->planes[p], image->planes[p], image->planeSize);
  });
  std::printf("%-36s %7.1f ms   1.00\n", "memcpy, one thread", memcpyTime);

  // The result is dropped at the end of the statement, so a row like this one includes the time to
  // give the new picture back.
  Show("copy", 0, [&] { (void)image->Duplicate(); });
  Show("16 to 8 bits", 1, [&] { (void)image->CreateConverted8Bit(); });
  Show("quarter turn", 2, [&] { (void)image->CreateRotatedImage(90, 0, nullptr, nullptr); });
  Show("turn by 3 degrees", 0, [&] { (void)image->CreateRotatedImage(0, 3, nullptr, nullptr); });
  Show("half size", 2, [&] { (void)image->CreateResizedImage({3000, 2000}, 0); });
  // The sizes cover different ratios: 4300 of 6000 is about 0.72, 1620 is 0.27, and 7000 enlarges
  // by about 1.17. All keep the shape of 3 to 2 up to rounding.
  Show("4300 x 2867", 2, [&] { (void)image->CreateResizedImage({4300, 2867}, 0); });
  Show("1620 x 1080", 2, [&] { (void)image->CreateResizedImage({1620, 1080}, 0); });
  Show("7000 x 4667", 0, [&] { (void)image->CreateResizedImage({7000, 4667}, 0); });
  // Both directions belong to one run: the second call makes the picture planar again, so the next
  // run starts from the same order.
  Show("planes to pixels and back", 0, [&] {
    Check(copy->ConvertPixelOrder(kZelPixelOrder_Interleaved, 0));
    Check(copy->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  });
  // Six bytes for a pixel are 144,000,000 bytes. The two rows below use half of it, since BGR with
  // 8 bits needs 6000 * 3 = 18000 bytes for a row.
  const auto buffer = MakePlaneBuffer<uint8_t>(6000 * 4000 * 6);
  Show("output as BGR with 8 bits", 0, [&] {
    Check(image->OutputToStream(kZelImageType_BGR8, 18000, ZelNewMemoryStream(18000 * 4000, buffer.get()).get()));
  });
  // Reads the pixels that the row above wrote into the buffer, so it has to come after that one.
  Show("picture from rows of BGR with 8 bits", 0, [&] {
    CZelImage::Ref made;
    Check(CreateImage(kZelImageType_BGR8, ZelNewMemoryStream(18000 * 4000, buffer.get()).get(), {6000, 4000}, 18000,
                      made));
  });
  // There and back in one run. A failed copy throws, so no time is printed for work that was not
  // done.
  Show("to a toolkit picture and back", 0, [&] {
    if (!CopyToolkitImageIntoZelImage(CreateToolkitImageFromZelImage(*image), *copy))
      throw CZelException(kZelError_NotSupported);
  });
  Show("packing three planes", 6, [&] {
    for (int p = 0; p < 3; ++p) (void)ZelPackImagePlanes(image->planes[p], {6000, 4000}, image->rowBytes, 16, 1, 0);
  });
  // Packed once outside the clock, so the next row holds unpacking alone.
  const auto block = ZelPackImagePlanes(image->planes[0], {6000, 4000}, image->rowBytes, 16, 1, 0);
  // The same block is unpacked three times into the same plane, which is the work of three planes
  // without keeping three blocks.
  Show("unpacking three planes", 0, [&] {
    for (int p = 0; p < 3; ++p) {
      Check(ZelUnpackImagePlanes(block.bytes.get(), block.size, {6000, 4000}, image->rowBytes, 16, 1, 0,
                                 image->planeSize, copy->planes[0]));
    }
  });
}
