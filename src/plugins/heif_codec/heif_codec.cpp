/*
 * Offers other programs a table of two functions, one that decodes HEVC pictures and one that
 * writes HEIF files. Decoding is passed on to zel::DecodeHevc; writing happens here, through
 * libheif. Encode copies each picture into a libheif image and compresses it, makes the first one
 * the primary picture and the later ones its thumbnails, then attaches the metadata items and
 * hands the finished file to the caller's function. Both entries run inside Guarded, which turns
 * exceptions into result codes.
 */
#include "plugin_api/heif_codec.h"

#include <libheif/heif.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <latch>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "ZelCore.h"
#include "plugins/heif_codec/hevc_decoder.h"

namespace {

// Turns a C release function into a deleter without state, so the owners below stay as small as a
// bare pointer. The call operator deduces the object's type, so one template fits every libheif
// type.
template <auto Free>
struct Deleter {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using Context = std::unique_ptr<heif_context, Deleter<heif_context_free>>;
using Handle = std::unique_ptr<heif_image_handle, Deleter<heif_image_handle_release>>;
using Image = std::unique_ptr<heif_image, Deleter<heif_image_release>>;
using Encoder = std::unique_ptr<heif_encoder, Deleter<heif_encoder_release>>;
using Profile = std::unique_ptr<heif_color_profile_nclx, Deleter<heif_nclx_color_profile_free>>;
using EncodingOptions = std::unique_ptr<heif_encoding_options, Deleter<heif_encoding_options_free>>;

// The place in kChannels is the number of the plane, and the place in kChromas is the `chroma`
// number of a picture: 0 has one plane, 1 to 3 have three.
constexpr heif_channel kChannels[] = {heif_channel_Y, heif_channel_Cb, heif_channel_Cr};
constexpr heif_chroma kChromas[] = {heif_chroma_monochrome, heif_chroma_420, heif_chroma_422, heif_chroma_444};

bool Good(heif_error error) { return error.code == heif_error_Ok; }

// Receives what a function hands out through its last argument.
template <class T, class Call>
T Made(Call&& call) {
  typename T::pointer object = nullptr;
  const bool good = Good(call(&object));
  // Takes ownership before the result is judged, so an object that came along with an error is
  // released as well.
  T owner(object);
  return good ? std::move(owner) : nullptr;
}

// Copies the planes into a new libheif image and attaches the colour description. Samples come in
// 16 bits each, whatever their precision. Null when any step fails; what was made until then is
// released.
Image MakeImage(const ZelHeifCodecPicture& picture) {
  // Has to come first: `chroma` is used as an index below, and libheif takes sizes as int.
  if (picture.chroma >= std::size(kChromas) || picture.width > INT_MAX || picture.height > INT_MAX) return nullptr;
  const auto width = static_cast<int>(picture.width), height = static_cast<int>(picture.height);
  auto image = Made<Image>([&](auto** out) {
    return heif_image_create(width, height, picture.chroma == 0 ? heif_colorspace_monochrome : heif_colorspace_YCbCr,
                             kChromas[picture.chroma], out);
  });
  if (!image) return nullptr;
  for (int i = 0; i < (picture.chroma == 0 ? 1 : 3); ++i) {
    const ZelHeifCodecPlane& plane = picture.planes[i];
    if (!Good(heif_image_add_plane(image.get(), kChannels[i], static_cast<int>(plane.width),
                                   static_cast<int>(plane.height), static_cast<int>(picture.bits))))
      return nullptr;
    int stride = 0;
    uint8_t* rows = heif_image_get_plane(image.get(), kChannels[i], &stride);
    for (uint32_t y = 0; y < plane.height; ++y) {
      // `rowBytes` counts bytes, not samples, so the step to row y is made on a byte pointer.
      const auto* from = reinterpret_cast<const uint16_t*>(reinterpret_cast<const uint8_t*>(plane.samples) +
                                                           uint64_t{y} * plane.rowBytes);
      // libheif chooses its own stride, which may be longer than the row, so rows are copied one
      // by one.
      uint8_t* to = rows + uint64_t{y} * static_cast<uint64_t>(stride);
      // Above 8 bits libheif also keeps two bytes for a sample, and a row of 100 samples is copied
      // as 200 bytes. Up to 8 bits it keeps one, so each sample is narrowed.
      if (picture.bits > 8) {
        std::memcpy(to, from, uint64_t{plane.width} * 2);
      } else {
        for (uint32_t x = 0; x < plane.width; ++x) to[x] = static_cast<uint8_t>(from[x]);
      }
    }
  }
  const Profile profile(heif_nclx_color_profile_alloc());
  if (!profile) return nullptr;
  profile->color_primaries = static_cast<heif_color_primaries>(picture.primaries);
  profile->transfer_characteristics = static_cast<heif_transfer_characteristics>(picture.transfer);
  profile->matrix_coefficients = static_cast<heif_matrix_coefficients>(picture.matrix);
  profile->full_range_flag = picture.fullRange != 0;
  // Inside a conditional expression a local is not moved by itself, and a unique_ptr cannot be
  // copied, hence std::move.
  return Good(heif_image_set_nclx_color_profile(image.get(), profile.get())) ? std::move(image) : nullptr;
}

// "Exif" and "mime" have their own calls in libheif, and "mime" is stored as XMP. `contentType` is
// read only for the other types.
bool AddItem(heif_context* file, const heif_image_handle* picture, const ZelHeifCodecItem& item) {
  if (item.size > INT_MAX) return false;
  const auto size = static_cast<int>(item.size);
  if (std::strcmp(item.type, "Exif") == 0) return Good(heif_context_add_exif_metadata(file, picture, item.data, size));
  if (std::strcmp(item.type, "mime") == 0) return Good(heif_context_add_XMP_metadata(file, picture, item.data, size));
  return Good(heif_context_add_generic_metadata(file, picture, item.data, size, item.type, item.contentType));
}

// Whether so many threads can run side by side.
bool CanStartThreads(uint32_t count) {
  // Stands before the threads, so it is destroyed after them: they wait on it until they are
  // joined.
  std::latch allTried(1);
  std::vector<std::jthread> threads;
  // Outside the try block, so a lack of memory here leaves as an exception while no thread is
  // waiting yet.
  threads.reserve(count);
  try {
    while (threads.size() < count) threads.emplace_back([&] { allTried.wait(); });
  } catch (...) {  // the others still wait
  }
  // Must happen on both ways out of the loop. The vector joins its threads when it goes, and they
  // would wait on the latch forever.
  allTried.count_down();
  return threads.size() == count;
}

// Answers 1 when the file was written and 0 when anything failed. `take` is called only from the
// last step, so a failure before it hands out nothing.
uint32_t Encode(const ZelHeifCodecPicture* pictures, uint32_t pictureCount, const ZelHeifCodecItem* items,
                uint32_t itemCount, ZelHeifTakeFile take, void* context) {
  // The encoder starts a thread for each processor and a few more, and waits forever for those that could not start.
  // Another program may still take their places right after this test.
  if (!CanStartThreads(std::thread::hardware_concurrency() + 8)) return 0;
  // libheif counts its users. This one stays, or a host that ends libheif would take the encoders away.
  [[maybe_unused]] static const heif_error started = heif_init(nullptr);
  // Declared before the encoder and the handles, and so released after them.
  const Context file(heif_context_alloc());
  if (!file) return 0;
  const auto encoder = Made<Encoder>(
      [&](auto** out) { return heif_context_get_encoder_for_format(file.get(), heif_compression_HEVC, out); });
  // Indexed by `chroma`. Monochrome has no name here, and the parameter is then left alone. The
  // first picture decides for all, as they share one encoder.
  constexpr const char* kChromaNames[] = {nullptr, "420", "422", "444"};
  if (!encoder || pictureCount == 0 || pictures[0].chroma >= std::size(kChromaNames) ||
      !Good(heif_encoder_set_lossy_quality(encoder.get(), 90)))
    return 0;
  if (const char* chroma = kChromaNames[pictures[0].chroma])
    if (!Good(heif_encoder_set_parameter_string(encoder.get(), "chroma", chroma))) return 0;
  // One picture stays one item, and says how its colours are meant.
  const EncodingOptions options(heif_encoding_options_alloc());
  if (!options) return 0;
  options->macOS_compatibility_workaround = 0;
  options->macOS_compatibility_workaround_no_nclx_profile = 0;
  Handle main;
  for (uint32_t i = 0; i < pictureCount; ++i) {
    const Image image = MakeImage(pictures[i]);
    if (!image) return 0;
    auto handle = Made<Handle>([&](auto** out) {
      return heif_context_encode_image(file.get(), image.get(), encoder.get(), options.get(), out);
    });
    if (!handle) return 0;
    // Of three pictures, number 0 becomes `main`, and 1 and 2 become its thumbnails. The order in
    // `pictures` therefore matters.
    if (!main) {
      main = std::move(handle);
    } else if (!Good(heif_context_assign_thumbnail(file.get(), main.get(), handle.get()))) {
      return 0;
    }
  }
  if (!main || !Good(heif_context_set_primary_image(file.get(), main.get()))) return 0;
  for (uint32_t i = 0; i < itemCount; ++i)
    if (!AddItem(file.get(), main.get(), items[i])) return 0;

  // libheif passes a writer one pointer only, so the function and its context travel together. The
  // struct lives on the stack, which is enough because heif_context_write calls the writer before
  // it returns.
  struct Receiver {
    ZelHeifTakeFile take;
    void* context;
  } receiver{take, context};
  // The lambda captures nothing, as only then does it convert to the plain function pointer that
  // libheif wants. The 1 is the version of the writer interface.
  heif_writer writer{1, [](heif_context*, const void* data, size_t size, void* to) {
                       const auto* r = static_cast<Receiver*>(to);
                       r->take(r->context, data, size);
                       return heif_error{heif_error_Ok, heif_suberror_Unspecified, ""};
                     }};
  return Good(heif_context_write(file.get(), &writer, &receiver));
}

// Keeps exceptions from crossing the C interface. The function's own result passes through;
// std::bad_alloc, which DecodeHevc also throws on purpose, becomes 3, and any other exception
// becomes 0.
template <auto Function, class... Args>
uint32_t Guarded(Args... args) {
  try {
    return Function(args...);
  } catch (const std::bad_alloc&) {
    return 3;
  } catch (...) {
    return 0;
  }
}

constexpr ZelHeifCodec kCodec = {
    ZEL_HEIF_CODEC_VERSION, 0,
    &Guarded<zel::DecodeHevc, const void*, uint64_t, const void*, uint64_t, ZelHeifTakePicture, void*>,
    &Guarded<Encode, const ZelHeifCodecPicture*, uint32_t, const ZelHeifCodecItem*, uint32_t, ZelHeifTakeFile, void*>};

}  // namespace

// The declaration carries the export and the C linkage, and the definition below takes both over.
extern "C" ZEL_API const ZelHeifCodec* ZelGetHeifCodec(void);
const ZelHeifCodec* ZelGetHeifCodec(void) { return &kCodec; }
