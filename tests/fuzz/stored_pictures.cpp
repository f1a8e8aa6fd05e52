// Pictures and recipes that a host reads from a stream: whatever is accepted, every operation can follow it.
#include <cstring>

#include "core/memory_stream.h"
#include "image/picture_operations.h"
#include "proc/colour/heif_planes.h"
#include "property/recipe.h"

namespace {

using namespace zel;

// Failures are answers like any other here.
template <class Work>
void Try(Work&& work) {
  // The comma drops what `work` returns, so an operation that reports failure by its result has to
  // be wrapped in Check by the caller. The error that Guarded returns is dropped on purpose: only
  // a crash or a sanitizer's report counts here.
  [[maybe_unused]] const ZelError error = Guarded([&] { return work(), kZelError_None; });
}

void Use(CZelImage& image) {
  // Large pictures are left out to keep each input quick. The product is taken in 64 bits, as
  // three planes of 2^31 bytes would wrap in 32.
  if (uint64_t{image.allocatedPlaneSize} * image.planeCount > 1 << 20) return;
  Try([&] { Check(image.Write(*MakeZel<CZelMemoryStream>())); });
  Try([&] { CopyImage(image, 8); });
  Try([&] { ResizeImage(image, {7, 5}, 0); });
  Try([&] { ResizeHalfImage(image, 1); });
  // Sizes and places are fixed and not fitted to the picture: in one of 3 by 3 pixels this part
  // reaches past the edge.
  Try([&] { PartialImageWithResize(image, {1, 1, 4, 4}, {3, 3}, 0); });
  Try([&] { CreateEmptyImage(image, {3, 3}); });
  Try([&] { ToHeifPicture(image); });
  for (const uint32_t type : {kZelImageType_RGB8, kZelImageType_BGR16, kZelImageType_Mono8, kZelImageType_Mosaic16}) {
    Try([&] { Check(image.OutputToStream(type, 6 * image.width, MakeZel<CZelMemoryStream>().get())); });
    Try([&] {
      CZelImage::Ref other;
      Check(CreateImage(type, nullptr, {6, 6}, 0, other));
      // Has a Try of its own, so that a failure in this direction does not skip the merge in the
      // other one below.
      Try([&] { Check(MergeImage(image, {0, 0, 4, 4}, *other, {1, 1})); });
      Check(MergeImage(*other, {0, 0, 4, 4}, image, {1, 1}));
    });
  }
  for (const double angle : {0.0, 3.0}) {
    CZelImage::Ref turned;
    tagZelSize size{};
    Try([&] { Check(image.CreateRotatedImage(1, angle, &size, &turned)); });
  }
  // Comes last because it converts the picture itself; the operations above are to meet the pixel
  // order that was read.
  for (const uint32_t order : {kZelPixelOrder_Interleaved, kZelPixelOrder_Planar}) {
    Try([&] { Check(image.ConvertPixelOrder(order, 0)); });
    Try([&] { ToHeifPicture(image); });
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Makes a new stream for each reader, so both start at the first byte. The const_cast holds only
  // while these streams are just read: libFuzzer forbids changing its input.
  const auto stream = [&] { return MakeZel<CZelMemoryStream>(size, const_cast<uint8_t*>(data)); };
  if (const auto image = CZelImage::CreateNull(); image->Read(*stream()) == kZelError_None) Use(*image);
  if (const auto recipe = MakeZel<CZelRecipe>(); recipe->Read(*stream()) == kZelError_None)
    Try([&] { Check(recipe->Clone()->Write(*MakeZel<CZelMemoryStream>())); });
  return 0;
}
