#include "plugins/heif_codec/hevc_decoder.h"

#include <libde265/de265.h>

#include <algorithm>
#include <climits>
#include <latch>
#include <memory>
#include <thread>
#include <vector>

#include "base/bytes.h"

namespace zel {
namespace {

struct DecoderDeleter {
  void operator()(de265_decoder_context* decoder) const { de265_free_decoder(decoder); }
};
using Decoder = std::unique_ptr<de265_decoder_context, DecoderDeleter>;

bool Push(de265_decoder_context* decoder, ByteView unit) {
  return unit.size() <= INT_MAX &&
         de265_push_NAL(decoder, unit.data(), static_cast<int>(unit.size()), 0, nullptr) == DE265_OK;
}

// The parameter sets, which the file keeps apart from the picture. Answers how many bytes tell the length of a unit.
uint32_t PushParameterSets(de265_decoder_context* decoder, ByteView record) {
  const uint32_t arrays = record.Get<uint8_t>(22);
  uint64_t at = 23;
  for (uint32_t i = 0; i < arrays; ++i) {
    const uint32_t units = record.Get<uint16_t>(at + 1);
    at += 3;
    for (uint32_t u = 0; u < units; ++u) {
      const uint32_t size = record.Get<uint16_t>(at);
      if (!record.Holds(at + 2, size) || !Push(decoder, record.Part(at + 2, size))) return 0;
      at += 2 + size;
    }
  }
  return (record.Get<uint8_t>(21) & 3) + 1;
}

bool PushPicture(de265_decoder_context* decoder, ByteView data, uint32_t lengthBytes) {
  for (uint64_t at = 0; data.Holds(at, lengthBytes);) {
    uint64_t size = 0;
    for (uint32_t i = 0; i < lengthBytes; ++i) size = size << 8 | data.Get<uint8_t>(at + i);
    at += lengthBytes;
    if (!data.Holds(at, size) || !Push(decoder, data.Part(at, size))) return false;
    at += size;
  }
  return de265_flush_data(decoder) == DE265_OK;
}

const de265_image* Run(de265_decoder_context* decoder) {
  for (int more = 1; more != 0;) {
    const de265_error error = de265_decode(decoder, &more);
    if (const de265_image* picture = de265_get_next_picture(decoder)) return picture;
    if (error != DE265_OK) return nullptr;
  }
  return nullptr;
}

}  // namespace

bool CanStartThreads(uint32_t count) {
  std::latch allTried(1);
  std::vector<std::jthread> threads;
  threads.reserve(count);
  try {
    while (threads.size() < count) threads.emplace_back([&] { allTried.wait(); });
  } catch (...) {  // the others still wait
  }
  allTried.count_down();
  return threads.size() == count;
}

uint32_t DecodeHevc(const void* configuration, uint64_t configurationSize, const void* data, uint64_t size,
                    ZelHeifTakePicture take, void* context) {
  const Decoder decoder(de265_new_decoder());
  if (!decoder) return 0;
  // Without workers it decodes all the same, but it waits forever when it counts on some and none could start. Others
  // may take places meanwhile, but hardly as many as these.
  const uint32_t workers = std::clamp(std::thread::hardware_concurrency(), 1u, 16u);
  if (CanStartThreads(std::max(workers, 8u))) de265_start_worker_threads(decoder.get(), static_cast<int>(workers));
  const uint32_t lengthBytes = PushParameterSets(decoder.get(), {configuration, configurationSize, ByteOrder::Big});
  if (lengthBytes == 0 || !PushPicture(decoder.get(), {data, size, ByteOrder::Big}, lengthBytes)) return 0;
  const de265_image* image = Run(decoder.get());
  if (!image) return 0;

  ZelHeifCodecPicture picture = {};
  picture.chroma = static_cast<uint32_t>(de265_get_chroma_format(image));
  picture.bits = static_cast<uint32_t>(de265_get_bits_per_pixel(image, 0));
  std::unique_ptr<uint16_t[]> widened[3];  // samples of 8 bits lie in single bytes
  for (int i = 0; i < (picture.chroma == 0 ? 1 : 3); ++i) {
    int stride = 0;
    const uint8_t* samples = de265_get_image_plane(image, i, &stride);
    if (!samples) return 0;
    ZelHeifCodecPlane& plane = picture.planes[i];
    plane.width = static_cast<uint32_t>(de265_get_image_width(image, i));
    plane.height = static_cast<uint32_t>(de265_get_image_height(image, i));
    if (de265_get_bits_per_pixel(image, i) > 8) {
      plane.samples = reinterpret_cast<const uint16_t*>(samples);
      plane.rowBytes = static_cast<uint64_t>(stride);
      continue;
    }
    widened[i] = std::make_unique_for_overwrite<uint16_t[]>(uint64_t{plane.width} * plane.height);
    for (uint32_t y = 0; y < plane.height; ++y)
      std::copy_n(samples + uint64_t{y} * static_cast<uint64_t>(stride), plane.width,
                  widened[i].get() + uint64_t{y} * plane.width);
    plane.samples = widened[i].get();
    plane.rowBytes = uint64_t{plane.width} * 2;
  }
  picture.width = picture.planes[0].width;
  picture.height = picture.planes[0].height;
  take(context, &picture);
  return 1;
}

}  // namespace zel
