/*
 * Rebuilds red, green and blue from a luminance plane and two difference planes, and fills a
 * fourth plane with luminance or green. Prepare gathers what depends on the run into one
 * SmallRawConversion, and Process hands it to ConvertSmallRaw row by row, which cuts each row into
 * blocks for ConvertBlock. There a block goes through one buffer of 32-bit values: differences to
 * colours, fading of highlights, gains, then the limit. Process uses what Prepare stored, so
 * Prepare has to come first.
 */
#include "proc/raw/small_raw_colours.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <string>

#include "base/look_up.h"
#include "base/luminance.h"
#include "base/numbers.h"
#include "base/vectorised_widest.h"
#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "camera/model_table.h"
#include "proc/colour/luma_chroma.h"
#include "proc/step_pictures.h"

namespace zel {
namespace {

constexpr ModelSet kPreciseModels{23, 24, 28, 29, 30, 33, 34, 38, 39, 40};

constexpr int32_t kBlock = 256;

// The red, green and blue of a block on their way. What is too large for 32 bits goes through doubles, which hold it
// exactly: vectors have no whole numbers of 64 bits.
using Colours = int32_t[3][kBlock];

inline void FromDifferences(const SmallRawConversion& k, std::array<const uint16_t*, 3> in, int32_t count, Colours& c) {
  const auto chroma = [&k](uint16_t stored) {
    // Differences are stored around 16384, so a word of 16384 yields chromaOffset alone. Plane 1
    // holds the blue difference, plane 2 the red one.
    return (static_cast<int16_t>(stored) - 16384) * k.chromaScale + k.chromaOffset;
  };
  if (k.precise) {
    for (int32_t i = 0; i < count; ++i) {
      // The weights are in 1/16384. With a scale of 4 a difference can come near -196600, and
      // 22929 times that is beyond 4 billion, too much for 32 bits. The casts cut towards zero.
      const double y = in[0][i] * 16384, u = chroma(in[1][i]), v = chroma(in[2][i]);
      c[0][i] = static_cast<int32_t>((y + 22929 * v + 50 * u) / 16384);
      c[1][i] = static_cast<int32_t>((y - 5640 * u - 11751 * v) / 16384);
      c[2][i] = static_cast<int32_t>((y + 29040 * u - 101 * v) / 16384);
    }
  } else {
    for (int32_t i = 0; i < count; ++i) {
      // Green is y - v / 2 - u * 778 / 4096 in whole numbers: y 1000, u 0 and v 200 give 1800 *
      // 2048 / 4096 = 900, with red 1200 and blue 1000.
      const int32_t y = in[0][i], u = chroma(in[1][i]), v = chroma(in[2][i]);
      c[0][i] = y + v, c[1][i] = ((2 * y - v) * 2048 - 778 * u) / 4096, c[2][i] = y + u;
    }
  }
  const int32_t offsets[3] = {k.offsets.red, k.offsets.green1, k.offsets.blue};
  for (size_t channel = 0; channel < 3; ++channel) {
    // The colours are cut to 0..65535 before the offset is taken off, and to 0..32767 after it. A
    // negative offset therefore raises black.
    const int32_t offset = std::clamp(offsets[channel], -65535, 65535);  // a larger one does the same
    for (int32_t i = 0; i < count; ++i)
      c[channel][i] = std::clamp(std::clamp(c[channel][i], 0, 65535) - offset, 0, 32767);
  }
}

// `left` starts as an index made from brightness and referenceIso; LookUp then replaces it in
// place by the share of colour to keep, in 1/1024. Grey at 8000 gives 40040 / 80 = 500 before
// referenceIso is added. The luminance y goes into the new colours unchanged, so only the
// differences shrink.
inline void FadeHighlights(int32_t referenceIso, int32_t count, Colours& c) {
  int32_t left[kBlock];
  for (int32_t i = 0; i < count; ++i)
    left[i] = std::min((c[0][i] + 3 * c[1][i] + c[2][i] + 40) / 80 + referenceIso, 1023);
  LookUp(kHighlightChroma.data(), left, count);
  for (int32_t i = 0; i < count; ++i) {
    const int32_t red = c[0][i], green = c[1][i], blue = c[2][i], y = LuminanceTruncated(red, green, blue);
    const auto [u, v] = DifferencesTimes4096(red, green, blue);
    const auto faded = ColoursTimes4096(y, u / 4096 * left[i] / 1024, v / 4096 * left[i] / 1024);
    for (size_t channel = 0; channel < 3; ++channel) c[channel][i] = faded[channel] / 4096;
  }
}

// What leaves the range of the data ends at its limit, however far away it is.
inline void Multiply(int32_t red, int32_t green, int32_t blue, int32_t count, Colours& c) {
  // A gain of 1024 means 1. The clamp has to happen in doubles, before the cast, since converting
  // a double outside the range of int32_t is undefined.
  const double gains[3] = {red / 1024.0, green / 1024.0, blue / 1024.0};
  for (size_t channel = 0; channel < 3; ++channel)
    for (int32_t i = 0; i < count; ++i)
      c[channel][i] = static_cast<int32_t>(std::clamp(c[channel][i] * gains[channel], 0.0, 1e9));
}

// `count` must not exceed kBlock, the size of the buffers. AllGains runs Multiply twice, camera
// gains first; Clamp runs it not at all and differs from None only by the lower limit.
ZEL_VECTORISED_WIDEST void ConvertBlock(SmallRawConversion k, std::array<const uint16_t*, 3> in,
                                        std::array<uint16_t*, 4> out, int32_t count) {
  using Finish = SmallRawConversion::Finish;
  Colours c;
  FromDifferences(k, in, count, c);
  if (k.fadesHighlights) FadeHighlights(k.referenceIso, count, c);
  if (k.finish == Finish::CameraGains || k.finish == Finish::AllGains)
    Multiply(k.cameraGains.red, k.cameraGains.green1, k.cameraGains.blue, count, c);
  if (k.finish == Finish::WhiteBalance || k.finish == Finish::AllGains) Multiply(k.red, k.green, k.blue, count, c);
  const int32_t most = k.finish == Finish::None ? 65535 : 16383;
  for (int32_t i = 0; i < count; ++i) {
    const auto limited = [most](int32_t value) { return std::clamp(value, 0, most); };
    const int32_t red = limited(c[0][i]), green = limited(c[1][i]), blue = limited(c[2][i]);
    out[0][i] = static_cast<uint16_t>(red);
    out[1][i] = static_cast<uint16_t>(green);
    out[2][i] = static_cast<uint16_t>(blue);
    // Luminance comes from the limited colours, so it agrees with the three planes beside it.
    out[3][i] = static_cast<uint16_t>(k.withLuminance ? LuminanceTruncated(red, green, blue) : green);
  }
}

// Nothing when the text is missing, empty or without a digit, which FindChromaCorrection treats
// like old software.
std::optional<int32_t> CameraVersion(CZelPropertyServer& run) {
  uint32_t type = 0, size = 0;
  if (run.GetPropertySize(kZelPropertyCameraVersionText, 0, &type, &size) != kZelError_None || size == 0) return {};
  std::string text(size, '\0');
  if (run.GetPropertyData(kZelPropertyCameraVersionText, 0, size, text.data()) != kZelError_None) return {};
  return ZelParseVersionNumber(text);
}

// What cameras add to both colour differences, by model, sampling and the version of their software.
void FindChromaCorrection(CZelPropertyServer& run, uint32_t index, SmallRawConversion& k) {
  const bool first = run.GetOr(prop::LosslessSampling, 0) == 1;
  if (!kPreciseModels.Has(index)) {
    k.chromaOffset = index == 73 ? (first ? 4 : 5) : index == 41 ? (first ? 2 : 4) : (first ? 2 : 3);
    return;
  }
  k.precise = true;
  k.chromaScale = 4;
  const std::optional<int32_t> version = CameraVersion(run);
  // A model without a threshold of its own gets 0, so a version that can be read is enough. For
  // index 23, "1.0.6" gives 1000006 and gets the small offsets, while "1.0.5" gets 8 or 16.
  const int32_t since = index == 23 ? 1000006 : index == 28 ? 9000006 : index == 24 ? 1000007 : 0;
  const bool mended = version && *version >= since;
  k.chromaOffset = mended ? (first ? 2 : 6) : (first ? 8 : 16);
}

}  // namespace

void ConvertSmallRaw(const SmallRawConversion& conversion, const Plane<const uint16_t> (&in)[3],
                     const Plane<uint16_t> (&out)[4], const Rect& area) {
  const auto left = static_cast<int32_t>(area.x), right = static_cast<int32_t>(area.right());
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    // The last block of a row may be shorter: 600 columns make blocks of 256, 256 and 88.
    for (int32_t x = left; x < right; x += kBlock) {
      ConvertBlock(conversion, {in[0][y] + x, in[1][y] + x, in[2][y] + x},
                   {out[0][y] + x, out[1][y] + x, out[2][y] + x, out[3][y] + x}, std::min(kBlock, right - x));
    }
  }
}

}  // namespace zel

using namespace zel;

std::optional<int32_t> ZelParseVersionNumber(std::string_view text) {
  const size_t start = text.find_first_of("0123456789");
  if (start == std::string_view::npos) return {};
  int32_t parts[3] = {};
  const char *at = text.data() + start, *end = text.data() + text.size();
  for (int32_t& part : parts) {
    const auto read = std::from_chars(at, end, part);
    // A number too large for 32 bits, or no number after a dot, ends the reading and leaves that
    // part 0. "2.1" and "2.1." both become 2001000.
    if (read.ec != std::errc()) break;
    at = read.ptr;
    if (at == end || *at != '.') break;
    ++at;
  }
  // Each later part has three decimal places, so the results sort like the versions as long as
  // those parts stay below 1000.
  return ToInt((parts[0] * 1000.0 + parts[1]) * 1000.0 + parts[2]);
}

CZelSRAW2RGBYProc::CZelSRAW2RGBYProc(ZelRef<CZelPropertyServer> server, Output output)
    : CZelBaseProc(std::move(server), kStepSRAW2RGBY), output_(output) {
  bands.banding = true;
}

ZelError CZelSRAW2RGBYProc::Prepare(CZelImage* input) {
  const CZelImage* source = sourceImage(input);
  if (!source || source->colorModel != kZelColorModel_BGR || source->bitsPerSample != 16 || !source->IsPlanar())
    return kZelError_NoInputImage;

  using Finish = SmallRawConversion::Finish;
  const uint32_t model = run().GetOr(prop::ModelID, 0), index = GetModelIndex(model);
  SmallRawConversion k;
  FindChromaCorrection(run(), index, k);
  const CellValues unity = CellValues::Same(1024);
  // For the other models the offsets stay 0, even when the run has some.
  if (index < 41 && index != 23 && index != 24 && index != 28)
    k.offsets = run().GetOr(prop::SmallRawChannelOffsets, CellValues::Same(0));
  // Up to this gain no product of two leaves 64 bits, and every sample is white long before.
  const auto limited = [](int32_t gain) { return std::clamp(gain, 0, 1 << 20); };
  const CellValues camera = run().GetOr(prop::ChannelGains, unity);
  k.cameraGains = {limited(camera.red), limited(camera.green1), limited(camera.green2), limited(camera.blue)};
  k.fadesHighlights = !HasPlainHighlights(model);
  k.referenceIso = static_cast<int32_t>(ZelGetReferenceIso(index, run().GetOr(prop::ISOSpeed, 100)));
  k.withLuminance = output_ == Output::WithLuminance;

  const CellValues gains = run().GetOr(prop::RunWhiteBalanceGains, unity);
  const double exposure = run().GetOr(prop::ExposureCompensation, 0.0);
  // 512 stands for no change, and an exposure that is not finite counts as that. An exposure of 1
  // gives 1024, which turns a gain of 1536 into 3072. The cap of 16 keeps the factor at 2^25, so
  // its product with a 32-bit gain fits 64 bits.
  const int64_t factor = std::isfinite(exposure) ? ToInt(std::exp2(std::min(exposure, 16.0)) * 512) : 512;
  const auto exposed = [&](int32_t gain) { return limited(ToInt(static_cast<double>(gain * factor / 512))); };
  k.red = exposed(gains.red), k.blue = exposed(gains.blue);
  // The rebuilt colours have a single green, so the two gains of the mosaic are averaged after
  // each was limited.
  k.green = (exposed(gains.green1) + exposed(gains.green2)) / 2;

  // This wins over output_: the camera gains and the fading are left out, but white balance with
  // exposure is applied and the limit is 16383.
  if (run().GetOr(prop::RunDemosaicOnly, 0) == 1) {
    k.fadesHighlights = false;
    k.finish = Finish::WhiteBalance;
  } else {
    k.finish = output_ == Output::CameraGains ? Finish::CameraGains
               : output_ == Output::AllGains  ? Finish::AllGains
               : output_ == Output::Clamped   ? Finish::Clamp
                                              : Finish::None;
  }
  conversion_ = k;
  SetOutputImage(NewWorkingPicture(*source, kZelColorModel_RGBPlus));
  return kZelError_None;
}

ZelError CZelSRAW2RGBYProc::Process(Band& band) {
  const Plane<const uint16_t> in[3] = {band.in(0), band.in(1), band.in(2)};
  const Plane<uint16_t> out[4] = {band.out(0), band.out(1), band.out(2), band.out(3)};
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    // Single rows let ReportRow end the work after each of them.
    ConvertSmallRaw(conversion_, in, out, {band.rect().x, y, band.rect().width, 1});
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}
