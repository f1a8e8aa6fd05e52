/*
 * Process trades the working plane of the output image for the samples that lie in the image log
 * file. Prepare has to come first, since Process takes the output image that it sets. The samples
 * are packed row after row without a header, so reading and writing agree only through the width
 * and height of the plane.
 */
#include "pipeline/debug_step.h"

#include <algorithm>
#include <vector>

#include "core/file_stream.h"
#include "proc/step_pictures.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// The luminance, or the only channel; empty for layouts without one.
Plane<uint16_t> WorkingPlane(const CZelImage& image) {
  // An empty plane makes Process leave the picture as it is and still succeed.
  if (image.bitsPerSample != 16) return {};
  const bool single = image.colorModel == 1 || image.colorModel == 12;
  if (image.IsPlanar()) {
    if (image.colorModel == kZelColorModel_RGBPlus) return image.Samples<uint16_t>(3);
    return single || image.colorModel == 4 || (image.colorModel >= 6 && image.colorModel <= 12)
               ? image.Samples<uint16_t>(0)
               : Plane<uint16_t>();
  }
  if (single) return image.Samples<uint16_t>(0);
  if (image.pixelOrder != kZelPixelOrder_Interleaved || image.colorModel != kZelColorModel_RGBPlus) return {};
  auto* fourth = reinterpret_cast<uint16_t*>(image.planes[0]) + 3;
  return {fourth, image.rowBytes, static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)};
}

// Empty for a file that is missing or too short.
std::vector<uint16_t> ReadSamples(std::u16string_view path, size_t count) {
  const auto file = ZelNewFileForReading(path);
  std::vector<uint16_t> samples(count);
  // Widened before the multiplication, so that the byte count is worked out in 64 bits.
  const uint64_t bytes = uint64_t{count} * sizeof(uint16_t);
  uint64_t length = 0, read = 0;
  if (file->Open() != kZelError_None) return {};
  // The length is checked before reading: a plane of 100 by 50 samples needs 10000 bytes. A longer
  // file passes too, and only its beginning is used.
  const bool whole = file->GetLength(&length) == kZelError_None && length >= bytes &&
                     file->ReadData(bytes, samples.data(), &read) == kZelError_None && read == bytes;
  BestEffort(file->Close());
  return whole ? samples : std::vector<uint16_t>();
}

void WritePlane(std::u16string_view path, Plane<uint16_t> plane) {
  const auto file = ZelNewFileStream(path, CZelFileStream::Creation::CreateAlways, CZelFileStream::Access::Write);
  if (file->Open() != kZelError_None) return;
  uint64_t written = 0;
  // Row by row, so that padding between the rows stays out of the file. A failed write ends the
  // loop and leaves a short file.
  for (int32_t y = 0; y < plane.height(); ++y)
    if (file->WriteData(static_cast<uint64_t>(plane.width()) * sizeof(uint16_t), plane[y], &written) != kZelError_None)
      break;
  BestEffort(file->Close());
}

}  // namespace

ZelError CZelDebugMXRAWProc::Prepare(CZelImage* input) {
  // An output image that is already set is kept.
  if (outputImage()) return kZelError_None;
  CZelImage* source = inputs().empty() ? input : inputImage();
  if (!source) return kZelError_NoInputImage;
  SetOutputImage(OwnPicture(*source));
  return kZelError_None;
}

ZelError CZelDebugMXRAWProc::Process(Band&) {
  const auto path = ZelGetImageLogFolder514();
  const Plane<uint16_t> plane = WorkingPlane(*outputImage());
  if (!path || !plane) return kZelError_None;
  const auto width = static_cast<size_t>(plane.width());
  // Read before WritePlane, which replaces the contents of the same file.
  const std::vector<uint16_t> before = ReadSamples(path->view(), width * static_cast<size_t>(plane.height()));
  WritePlane(path->view(), plane);
  // Without usable samples, as on a first run, the picture keeps its own plane.
  if (before.empty()) return kZelError_None;
  for (int32_t y = 0; y < plane.height(); ++y)
    std::copy_n(before.data() + width * static_cast<size_t>(y), width, plane[y]);
  return kZelError_None;
}
