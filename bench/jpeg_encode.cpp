// Encoding JPEG beside libjpeg-turbo, from memory to memory, on a picture of 24 megapixels that compresses like a
// photo. Prints milliseconds of both and their ratio; the best of several runs counts.
#include <turbojpeg.h>

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "bench/timing.h"
#include "codec/jpeg_encoder/encoder.h"
#include "tests/support/sample_picture.h"

using namespace zel::codec;

namespace {

// Encodes the same pixels with libjpeg-turbo and with this encoder, once for each of two chroma
// samplings. Encode makes one complete stream, and main times it with one and with eight workers.
// It also checks that the number of workers does not change a single byte of the result. The file
// sizes of both are printed, since a time means little without the size reached.
constexpr int kWidth = 6000, kHeight = 4000, kRuns = 7;

void Must(CodecStatus status) {
  if (Failed(status)) std::printf("failed with %08x\n", status), std::exit(1);
}

std::vector<uint8_t> Encode(const JpegImageDesc& image, uint32_t sampling) {
  JpegEncoder encoder;
  std::vector<uint8_t> stream;
  // The order matters: the sampling is set before the rows are written, and closing comes last
  // because it hands out the finished stream.
  Must(JpegEncoderCreateMemory(encoder));
  Must(JpegEncoderSetSampling(encoder.get(), sampling));
  Must(JpegEncoderWriteRows(encoder.get(), image, image.height));
  // Closing takes over the encoder, so it cannot be used after this line.
  Must(JpegEncoderCloseGetBuffer(std::move(encoder), stream));
  return stream;
}

}  // namespace

int main() {
  std::vector<uint8_t> pixels = zel::test::SamplePicture(kWidth, kHeight).Interleaved8();
  JpegImageDesc image;
  // The stride is in bytes: 6000 pixels of 3 bytes are 18000.
  image.width = kWidth, image.height = kHeight, image.stride = 3 * kWidth;
  image.components = 3, image.bitsPerSample = 8, image.bitsPerPixel = 24;
  // The description only points to the pixels, so the vector has to live as long as it is used.
  image.data = pixels.data(), image.byteSize = pixels.size();
  const zel::PlaneCacheScope cache;
  // Each entry pairs this encoder's code for a sampling with the library's constant for the same
  // one.
  for (const auto& [name, sampling, theirs] :
       {std::tuple{"4:2:0", 0x221111U, TJSAMP_420}, {"4:2:2", 0x211111U, TJSAMP_422}}) {
    tjhandle coder = tjInitCompress();
    unsigned char* buffer = nullptr;
    unsigned long size = 0;
    // The capture makes a variable of its own, because not every compiler lets a lambda capture a
    // structured binding.
    const double library = BestTime(kRuns, [&, theirs = theirs] {
      // Starts with no buffer and lets the library allocate one; later runs pass that buffer in
      // again.
      if (tjCompress2(coder, pixels.data(), kWidth, 0, kHeight, TJPF_BGR, &buffer, &size, theirs, 90,
                      TJFLAG_ACCURATEDCT)) {
        std::exit(1);
      }
    });
    tjFree(buffer);
    tjDestroy(coder);
    std::printf("%s  libjpeg-turbo %6.1f ms, %.1f MB", name, library, static_cast<double>(size) / 1e6);
    std::vector<uint8_t> first;
    for (const int workers : {1, 8}) {
      zel::SetWorkerCountOverride(workers);
      // Made after the worker count is set and dropped before the next one is chosen, so each
      // count gets its own scope.
      const zel::WorkerScope awake;
      std::vector<uint8_t> stream;
      const double ours = BestTime(kRuns, [&, sampling = sampling] { stream = Encode(image, sampling); });
      std::printf("   %d worker%s %6.1f ms (%.2f)", workers, workers > 1 ? "s" : "", ours, ours / library);
      if (first.empty()) first = stream;
      // With one worker the stream is compared with its own copy; the comparison that counts is
      // the one with eight workers.
      if (stream != first) std::printf(" OTHER BYTES"), std::exit(1);
    }
    std::printf(", %.1f MB\n", static_cast<double>(first.size()) / 1e6);
  }
}
