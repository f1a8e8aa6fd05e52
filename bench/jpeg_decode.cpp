// Decoding JPEG beside libjpeg-turbo, from memory to memory, on a picture of 24 megapixels that compresses like a
// photo. Prints milliseconds of both and their ratio; the best of several runs counts.
#include <turbojpeg.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "bench/timing.h"
#include "codec/jpeg_decoder/decoder.h"
#include "tests/support/sample_picture.h"

using namespace zel::codec;

namespace {

// Compresses one sample picture in four ways and decodes each file with both decoders. Compare
// goes through the output scales, times libjpeg-turbo once for each and then this decoder with one
// and with eight workers. The number in brackets is our time divided by the library's, so below 1
// means faster. A failure in either decoder ends the program.
constexpr int kWidth = 6000, kHeight = 4000;

std::vector<uint8_t> Compress(const std::vector<uint8_t>& pixels, int sampling, bool progressive, bool restarts) {
  tjhandle coder = tjInitCompress();
  // A null pointer lets the library allocate the output, which is why it is copied into a vector
  // and freed with tjFree.
  unsigned char* out = nullptr;
  unsigned long size = 0;
  // TurboJPEG reads this variable when it compresses. It is removed right after the call, or the
  // files made later would have restart markers too.
  if (restarts) setenv("TJ_RESTART", "1", 1);
  tjCompress2(coder, pixels.data(), kWidth, 0, kHeight, TJPF_BGR, &out, &size, sampling, 90,
              progressive ? TJFLAG_PROGRESSIVE : 0);
  unsetenv("TJ_RESTART");
  std::vector<uint8_t> bytes(out, out + size);
  tjFree(out);
  tjDestroy(coder);
  return bytes;
}

void Must(CodecStatus status) {
  if (Failed(status)) std::printf("failed with %08x\n", status), std::exit(1);
}

void Compare(const char* name, const std::vector<uint8_t>& file, int runs, bool allScales = true) {
  std::printf("%s, %.1f MB\n", name, static_cast<double>(file.size()) / 1e6);
  // Both buffers have room for the full size, 72,000,000 bytes, and the smaller scales use only
  // the front of them.
  std::vector<uint8_t> ours(size_t{3} * kWidth * kHeight), theirs(ours.size());
  tjhandle peer = tjInitDecompress();
  // Scale 3 is the full size and each step down halves both sides, so scale 0 gives 750 by 500.
  // Both sides divide by 8 without a remainder, so no rounding is involved.
  for (int scale = 3; scale >= (allScales ? 0 : 3); --scale) {
    const int width = kWidth >> (3 - scale), height = kHeight >> (3 - scale);
    const double library = BestTime(runs, [&] {
      if (tjDecompress2(peer, file.data(), file.size(), theirs.data(), width, 0, height, TJPF_BGR, 0)) std::exit(1);
    });
    std::printf("  1/%d  libjpeg-turbo %6.1f", 1 << (3 - scale), library);
    for (const int workers : {1, 8}) {
      zel::SetWorkerCountOverride(workers);
      const double time = BestTime(runs, [&] {
        // The decoder is made anew in each run, so reading the headers counts, whereas the library
        // keeps one handle for all its runs.
        JpegDecoder decoder;
        Must(JpegDecoderCreateFromMemory(file.data(), static_cast<int64_t>(file.size()), kJpegSkipEndSearch, decoder));
        JpegImageDesc image;
        image.data = ours.data();
        image.byteSize = ours.size();
        Must(JpegImageDescSetup(image, width, height, 3, 8));
        Must(JpegDecodePicture(decoder.get(), image, scale));
      });
      std::printf("   %d worker%s %6.1f (%.2f)", workers, workers == 1 ? "" : "s", time, time / library);
    }
    std::printf("\n");
  }
  tjDestroy(peer);
}

}  // namespace

int main(int argc, char** argv) {
  const int runs = argc > 1 ? std::atoi(argv[1]) : 5;
  const std::vector<uint8_t> pixels = zel::test::SamplePicture(kWidth, kHeight).Interleaved8();
  Compare("4:2:0", Compress(pixels, TJSAMP_420, false, false), runs);
  Compare("4:2:2", Compress(pixels, TJSAMP_422, false, false), runs);
  Compare("4:2:0 with restart markers", Compress(pixels, TJSAMP_420, false, true), runs);
  // The last argument limits the progressive file to the full size.
  Compare("4:2:0 progressive", Compress(pixels, TJSAMP_420, true, false), runs, false);
}
