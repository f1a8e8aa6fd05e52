#include "plugins/heif_codec/hevc_decoder.h"

#include <libde265/de265.h>

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <memory>
#include <new>
#include <thread>
#include <utility>

#include "base/bytes.h"
#include "os/started_threads.h"

namespace zel {
namespace {

struct DecoderDeleter {
  void operator()(de265_decoder_context* decoder) const { de265_free_decoder(decoder); }
};
using Decoder = std::unique_ptr<de265_decoder_context, DecoderDeleter>;

// libde265 waits forever for workers when none could start, but decodes without any.
Decoder MakeDecoder() {
  Decoder decoder(de265_new_decoder());
  const auto workers = static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1u, 16u));
  if (decoder && !os::StartsThreads([&] { de265_start_worker_threads(decoder.get(), workers); }))
    decoder.reset(de265_new_decoder());
  return decoder;
}

bool Good(de265_error error) {
  // After the warning the decoder would show another picture.
  if (error == DE265_ERROR_OUT_OF_MEMORY || error == DE265_WARNING_CANNOT_APPLY_SAO_OUT_OF_MEMORY)
    throw std::bad_alloc();
  return error == DE265_OK;
}

bool Push(de265_decoder_context* decoder, ByteView unit) {
  return unit.size() <= INT_MAX &&
         Good(de265_push_NAL(decoder, unit.data(), static_cast<int>(unit.size()), 0, nullptr));
}

// Where the decoder leaves out damaged parts, the picture would else show what lay in memory.
int GetClearedPlanes(de265_decoder_context*, de265_image_spec* spec, de265_image* image, void* decoder) {
  de265_set_parameter_bool(decoder, DE265_DECODER_PARAM_DISABLE_SAO, 0);
  uint64_t starts[4] = {};
  int rowBytes[3] = {};
  for (int i = 0; i < 3; ++i) {
    const int across = i > 0 && spec->format != de265_image_format_YUV444P8 ? 2 : 1;
    const int down = i > 0 && spec->format == de265_image_format_YUV420P8 ? 2 : 1;
    const int units = (spec->width / across + spec->alignment) / spec->alignment;
    rowBytes[i] = units * spec->alignment * (de265_get_bits_per_pixel(image, i) > 8 ? 2 : 1);
    // One row more: vectors reach behind the last one.
    starts[i + 1] = starts[i] + static_cast<uint64_t>(rowBytes[i]) * static_cast<uint64_t>(spec->height / down + 2);
  }
  auto* const memory = static_cast<uint8_t*>(std::calloc(starts[3], 1));
  if (!memory) return 0;
  for (int i = 0; i < 3; ++i) de265_set_image_plane(image, i, memory + starts[i], rowBytes[i], memory);
  return 1;
}

void FreePlanes(de265_decoder_context*, de265_image* image, void*) {
  std::free(de265_get_image_plane_user_data(image, 0));
}

uint32_t KindOf(ByteView unit) { return unit.GetOr<uint8_t>(0, 0) >> 1 & 63; }
bool IsOfPicture(ByteView unit) { return KindOf(unit) < 32; }
// Pictures of kinds 16 to 23 begin anew. But only 19 and 20 have no place for references, which damage could fill in.
// The others have to say in their first byte that they use none, and no parameters may put other bits in front of that.
bool HidesReferences(ByteView unit) {
  const uint32_t first = unit.GetOr<uint8_t>(2, 0);
  return KindOf(unit) == 34 && first >= 0x80 && (first & 0xCE) != 0xC0;
}
bool StandsAlone(ByteView unit, bool hidesReferences) {
  const uint32_t kind = KindOf(unit);
  if (kind == 19 || kind == 20) return true;
  return kind >= 16 && kind <= 23 && !hidesReferences && (unit.GetOr<uint8_t>(2, 0) & 0xBC) == 0xAC;
}
// After two zero bytes an escape byte hides the bit that tells it.
bool BeginsPicture(ByteView unit) { return unit.GetOr<uint8_t>(1, 0) == 0 || unit.GetOr<uint8_t>(2, 0) >= 0x80; }

// The parameter sets, which the file keeps apart from the picture. Answers how many bytes tell the length of a unit.
uint32_t PushParameterSets(de265_decoder_context* decoder, ByteView record, bool& hidesReferences) {
  const uint32_t arrays = record.Get<uint8_t>(22);
  uint64_t at = 23;
  for (uint32_t i = 0; i < arrays; ++i) {
    const uint32_t units = record.Get<uint16_t>(at + 1);
    at += 3;
    for (uint32_t u = 0; u < units; ++u) {
      const uint32_t size = record.Get<uint16_t>(at);
      const ByteView unit = record.Part(at + 2, size);
      if (unit.size() != size || IsOfPicture(unit) || !Push(decoder, unit)) return 0;
      hidesReferences |= HidesReferences(unit);
      at += 2 + size;
    }
  }
  return (record.Get<uint8_t>(21) & 3) + 1;
}

bool PushPicture(de265_decoder_context* decoder, ByteView data, uint32_t lengthBytes, bool hidesReferences) {
  bool begun = false;
  for (uint64_t at = 0; data.Holds(at, lengthBytes);) {
    uint64_t size = 0;
    for (uint32_t i = 0; i < lengthBytes; ++i) size = size << 8 | data.Get<uint8_t>(at + i);
    at += lengthBytes;
    if (!data.Holds(at, size)) return false;
    const ByteView unit = data.Part(at, size);
    if (IsOfPicture(unit)) {
      // Only the first picture lies in cleared planes. One that refers to others would show old memory in their place.
      if (BeginsPicture(unit) && std::exchange(begun, true)) break;
      if (!StandsAlone(unit, hidesReferences))
        de265_set_parameter_bool(decoder, DE265_DECODER_PARAM_SUPPRESS_FAULTY_PICTURES, 1);
    }
    hidesReferences |= HidesReferences(unit);
    if (!Push(decoder, unit)) return false;
    at += size;
  }
  return Good(de265_flush_data(decoder));
}

const de265_image* Run(de265_decoder_context* decoder) {
  for (int more = 1; more != 0;) {
    const de265_error error = de265_decode(decoder, &more);
    if (const de265_image* picture = de265_get_next_picture(decoder)) return picture;
    if (!Good(error)) return nullptr;
  }
  return nullptr;
}

}  // namespace

uint32_t DecodeHevc(const void* configuration, uint64_t configurationSize, const void* data, uint64_t size,
                    ZelHeifTakePicture take, void* context) {
  const Decoder decoder = MakeDecoder();
  if (!decoder) throw std::bad_alloc();
  static de265_image_allocation planes{GetClearedPlanes, FreePlanes};
  de265_set_image_allocation_functions(decoder.get(), &planes, decoder.get());
  // With this filter on, pictures would lie in planes of the decoder. GetClearedPlanes switches it on again.
  de265_set_parameter_bool(decoder.get(), DE265_DECODER_PARAM_DISABLE_SAO, 1);
  bool hidesReferences = false;
  const uint32_t lengthBytes =
      PushParameterSets(decoder.get(), {configuration, configurationSize, ByteOrder::Big}, hidesReferences);
  if (lengthBytes == 0 || !PushPicture(decoder.get(), {data, size, ByteOrder::Big}, lengthBytes, hidesReferences))
    return 0;
  const de265_image* image = Run(decoder.get());
  if (!image) return 0;
  while (!Good(de265_get_warning(decoder.get()))) {  // Good throws for those that matter
  }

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
