/*
 * Changes the pixels of a picture in place, either through a grid or through transforms of the
 * colour matching module. A grid goes to ApplyGrid and from there to the plane functions. ICC
 * profiles become a transform, made directly from two of them in ConvertBetween or from a row of
 * mappings in ConvertThroughChain, and MatchPixels then runs it over strips of rows on the
 * workers. Module handles sit in Owned objects, which give them back on every way out, with the
 * selector they were made with.
 */
#include "colour/profiles/colour_matching.h"

#include <initializer_list>
#include <utility>
#include <vector>

#include "base/parallel.h"
#include "colour/profiles/colour_grid.h"
#include "platform/colourmatching/colour_matching_module.h"

namespace zel {
namespace {

// A handle of the module, given back at the end of the block.
template <class Handle, auto dispose>
class Owned {
 public:
  explicit Owned(uint32_t selector) : selector_(selector) {}
  // A handle that was never filled is not given back, so a failed call of the module needs no
  // clean-up by the caller.
  ~Owned() {
    if (handle_) dispose(handle_, selector_);
  }
  // Needed because the vector of mappings moves its elements when it grows. The old object is left
  // with null, or the same handle would be disposed twice.
  Owned(Owned&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)), selector_(other.selector_) {}
  Handle get() const { return handle_; }
  // For the module to write a new handle into. Use it once per object: a second handle would
  // overwrite the first, which then is never given back.
  Handle* Place() { return &handle_; }

 private:
  Handle handle_ = nullptr;
  const uint32_t selector_;
};

// The cache goes first, while the transform still exists. This also runs for a transform whose
// cache was never enabled.
void DisposeTransform(VcmTransformHandle transform, uint32_t selector) {
  VCMDisableCache(transform, selector);
  VCMDisposeXform(transform, selector);
}
using OwnedProfile = Owned<VcmProfileHandle, VCMCloseProfile>;
using OwnedMapping = Owned<VcmMappingHandle, VCMDisposeMapping>;
using OwnedTransform = Owned<VcmTransformHandle, DisposeTransform>;

constexpr uint32_t kCacheMode = 2;

// The record only points at the bytes, so their owner must outlive each call that gets the record.
VcmOpenRecord OpenRecord(ByteView icc) {
  VcmOpenRecord record{};
  record.word0 = 0x2000000;
  record.word4 = 4;
  record.profile = icc.data();
  return record;
}

// The module finds the end of a profile by itself, so nothing but checked ICC data is ever passed on.
bool ZelOpenMemoryProfile(CZelProfile& profile, OwnedProfile& opened, uint32_t selector) {
  const ByteView icc = IccBytes(profile);
  if (icc.empty()) return false;
  VcmOpenRecord record = OpenRecord(icc);
  return VCMOpenProfile(&record, opened.Place(), 1, selector) == 0 && opened.get();
}

// A format other than 0 decides alone; the sample size counts only without one.
uint32_t ZelTransformFormatCode(uint32_t bits, uint32_t format) {
  return format ? 0x40002 : bits == 16 ? 0x60032 : 0x40032;
}

uint16_t RenderingCode(uint32_t request) {
  return request == kVcmRendering_Perceptual ? kVcmRendering_Perceptual : kVcmRendering_Relative;
}

// Gaps between rows are converted along, but nothing behind the last pixel, which may belong to a larger picture.
bool MatchPixels(const CZelImage& image, VcmTransformHandle transform, uint32_t selector) {
  uint8_t* samples[3];
  if (!transform || image.width == 0 || image.height == 0 || !ZelSelectRgbSamples(image, samples)) return false;
  // `step` leads from one sample to the next of the same channel, and `perRow` counts the pixels
  // that fit a row with its gap. 16-bit planes with rows of 2048 bytes have a step of 2 and 1024
  // pixels per row, even if the picture is 1000 wide.
  const uint32_t step = image.bitsPerSample / 8 * (image.IsPlanar() ? 1 : 3), perRow = image.rowBytes / step;
  const auto height = static_cast<int32_t>(image.height);
  const ZelError failed = ParallelRows(height, [&](int32_t begin, int32_t end) -> ZelError {
    VcmPixmap map{};
    map.word0 = 1;
    map.channels = 3;
    for (int c = 0; c < 3; ++c) {
      map.samples[c] = samples[c] + size_t{image.rowBytes} * static_cast<size_t>(begin);
      map.bits[c] = static_cast<uint16_t>(image.bitsPerSample);
    }
    // Each strip but the last counts full rows. With 1024 pixels per row and a width of 1000, ten
    // rows make 10240 pixels, but 9 * 1024 + 1000 = 10216 at the end of the picture.
    map.pixels = static_cast<uint32_t>(end - begin - 1) * perRow + (end == height ? image.width : perRow);
    map.step = static_cast<uint16_t>(step);
    map.rowBytes = image.rowBytes;
    return VCMMatchPixmap(transform, &map, &map, 0, 0, selector) == 0 ? kZelError_None : kZelError_NotAnImage;
  });
  // Lack of memory is thrown on; a refusal by the module becomes a plain false.
  if (failed == kZelError_OutOfMemory) throw CZelException(failed);
  return failed == kZelError_None;
}

bool ConvertBetween(const CZelImage& image, CZelProfile& source, CZelProfile& destination, uint32_t format,
                    uint32_t rendering, uint32_t selector) {
  const ByteView from = IccBytes(source), to = IccBytes(destination);
  if (from.empty() || to.empty()) return false;
  const VcmOpenRecord sourceRecord = OpenRecord(from), destinationRecord = OpenRecord(to);
  OwnedTransform transform(selector);
  if (VCMCreateColorMatchingXform(&sourceRecord, &destinationRecord, 0, transform.Place(), 0, 0,
                                  ZelTransformFormatCode(image.bitsPerSample, format), RenderingCode(rendering),
                                  selector) != 0) {
    return false;
  }
  return VCMEnableCache(transform.get(), kCacheMode, selector) == 0 && MatchPixels(image, transform.get(), selector);
}

struct ChainLink {
  CZelProfile* profile;
  uint32_t use, rendering;
};

// Each link gives one mapping, in the order in which the colours pass. A profile is closed at the
// end of its turn, while the mappings stay until the pixels are done. `handles` repeats them as
// the plain array that VCMCreateXform takes.
bool ConvertThroughChain(const CZelImage& image, std::initializer_list<ChainLink> chain, uint32_t format,
                         uint32_t selector) {
  OwnedTransform transform(selector);
  std::vector<OwnedMapping> mappings;
  std::vector<VcmMappingHandle> handles;
  for (const ChainLink& link : chain) {
    OwnedProfile profile(selector);
    mappings.emplace_back(selector);
    if (!ZelOpenMemoryProfile(*link.profile, profile, selector) ||
        VCMGetMappingFromProfile(profile.get(), link.use, link.rendering, mappings.back().Place(), selector) != 0) {
      return false;
    }
    handles.push_back(mappings.back().get());
  }
  if (VCMCreateXform(handles.data(), static_cast<uint32_t>(handles.size()), transform.Place(), 0, 0,
                     ZelTransformFormatCode(image.bitsPerSample, format), selector) != 0) {
    return false;
  }
  // Unlike in ConvertBetween, a cache that cannot be enabled does not stop the conversion.
  VCMEnableCache(transform.get(), kCacheMode, selector);
  return MatchPixels(image, transform.get(), selector);
}

bool IsGrid(const CZelProfile& profile) { return profile.kind != CZelProfile::Kind::Icc; }

// A grid profile is a table of numbers and nothing else; a shorter one is no grid.
bool ApplyGrid(const CZelImage& image, CZelProfile& source) {
  const bool small = source.kind == CZelProfile::Kind::Grid10, large = source.kind == CZelProfile::Kind::Grid33;
  // A kind that is neither Grid10 nor Grid33 counts as a 17-point grid. The size is checked below
  // because the plane functions read a fixed number of bytes, here 12000, 215622 or 58956.
  const uint32_t bytes = small ? kZelGrid10Bytes : large ? kZelGrid33Bytes : kZelGrid17Bytes;
  const ZelRef<CZelData> data = source.GetLoadedData();
  uint8_t* samples[3];
  if (!data || data->size() < bytes || !image.IsPlanar() || image.bitsPerSample != 16 ||
      !ZelSelectRgbSamples(image, samples)) {
    return false;
  }
  // A view of the picture's own memory, so what the grid functions write is the result.
  const auto plane = [&](int c) {
    return Plane<uint16_t>(reinterpret_cast<uint16_t*>(samples[c]), image.rowBytes, static_cast<int32_t>(image.width),
                           static_cast<int32_t>(image.height));
  };
  const ZelRgbPlanes planes{plane(0), plane(1), plane(2)};
  const void* grid = data->data();  // memory from malloc, host order
  if (large) {
    ApplyGrid33ToPlanes(planes, static_cast<const uint16_t*>(grid));
  } else {
    (small ? ApplyGrid10ToPlanes : ApplyGrid17ToPlanes)(planes, static_cast<const uint32_t*>(grid));
  }
  return true;
}

}  // namespace

// A destination is required even when the source is a grid, though ApplyGrid uses neither it nor
// the format, rendering and selector.
uint32_t MatchImageColours(CZelImage* image, CZelProfile* source, CZelProfile* destination, uint32_t format,
                           uint32_t rendering, uint32_t selector) {
  if (!image || !source || !destination) return 0;
  return IsGrid(*source) ? ApplyGrid(*image, *source)
                         : ConvertBetween(*image, *source, *destination, format, rendering, selector);
}

// Without a second middle profile the first one is required but not used, and the colours go
// straight to the destination. Grids cannot be links of a chain, so with one of them the way is
// split into two conversions, and the second runs only if the first succeeded.
uint32_t MatchImageColoursByMapping(CZelImage* image, CZelProfile* source, CZelProfile* firstMiddle,
                                    CZelProfile* secondMiddle, CZelProfile* destination, uint32_t format,
                                    uint32_t selector) {
  if (!image || !source || !firstMiddle || !destination) return 0;
  constexpr uint32_t kRendering = kVcmRendering_Relative;
  if (IsGrid(*source) || (secondMiddle && IsGrid(*secondMiddle))) {
    return MatchImageColours(image, source, secondMiddle ? firstMiddle : destination, format, kRendering, selector) &&
           (!secondMiddle || MatchImageColours(image, secondMiddle, destination, format, kRendering, selector));
  }
  const ChainLink first{source, kVcmUse_Source, kRendering}, last{destination, kVcmUse_Destination, kRendering};
  if (!secondMiddle) return ConvertThroughChain(*image, {first, last}, format, selector);
  return ConvertThroughChain(
      *image, {first, {firstMiddle, kVcmUse_Destination, kRendering}, {secondMiddle, kVcmUse_Source, kRendering}, last},
      format, selector);
}

uint32_t MatchImageColoursWithSimulation(CZelImage* image, CZelProfile* source, CZelProfile* destination,
                                         CZelProfile* simulation, uint32_t format, uint32_t rendering,
                                         uint32_t selector) {
  if (!image || !source || !destination || !simulation) return 0;
  const uint32_t code = RenderingCode(rendering);
  {
    // A profile may bring a link of its own for proofs.
    OwnedProfile opened(selector);
    OwnedMapping link(selector);
    if (!ZelOpenMemoryProfile(*simulation, opened, selector)) return 0;
    // Only a test: ConvertThroughChain fetches the mapping again. If there is none, the block
    // ends, which closes both handles, and the longer way below is taken.
    if (VCMGetMappingFromProfile(opened.get(), kVcmUse_Simulation, code, link.Place(), selector) == 0) {
      return ConvertThroughChain(*image,
                                 {{source, kVcmUse_Source, code},
                                  {simulation, kVcmUse_Simulation, code},
                                  {destination, kVcmUse_Destination, kVcmRendering_Relative}},
                                 format, selector);
    }
  }
  // Goes into the simulated space with the rendering asked for and comes back out relative, so
  // that the destination shows the colours as that space limited them.
  return ConvertThroughChain(*image,
                             {{source, kVcmUse_Source, code},
                              {simulation, kVcmUse_Destination, code},
                              {simulation, kVcmUse_Source, kVcmRendering_Relative},
                              {destination, kVcmUse_Destination, kVcmRendering_Relative}},
                             format, selector);
}

}  // namespace zel
