#include "proc/raw/small_raw_colours.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "base/luminance.h"
#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "camera/model_table.h"
#include "proc/step_pictures.h"

namespace zel {
namespace {

constexpr ModelSet kPreciseModels{23, 24, 28, 29, 30, 33, 34, 38, 39, 40};

struct Colours {
  int64_t red, green, blue;

  Colours Limited(int64_t most) const {
    return {std::clamp<int64_t>(red, 0, most), std::clamp<int64_t>(green, 0, most), std::clamp<int64_t>(blue, 0, most)};
  }
  Colours Times(int64_t r, int64_t g, int64_t b) const { return {red * r / 1024, green * g / 1024, blue * b / 1024}; }
  int64_t Luminance() const { return LuminanceTruncated(red, green, blue); }
};

inline Colours FromDifferences(int64_t y, int64_t u, int64_t v, bool precise) {
  if (precise)
    return {(y * 16384 + 22929 * v + 50 * u) / 16384, (y * 16384 - 5640 * u - 11751 * v) / 16384,
            (y * 16384 + 29040 * u - 101 * v) / 16384};
  return {y + v, ((2 * y - v) * 2048 - 778 * u) / 4096, y + u};
}

inline Colours FadeHighlight(const Colours& c, int32_t referenceIso) {
  const int64_t place = std::min<int64_t>((c.red + 3 * c.green + c.blue + 40) / 80 + referenceIso, 1023);
  const int64_t left = kHighlightChroma[static_cast<size_t>(place)], y = c.Luminance();
  const int64_t u = (c.blue * 2048 - 1356 * c.green - 691 * c.red) / 4096 * left / 1024;
  const int64_t v = (c.red * 2048 - 1714 * c.green - 333 * c.blue) / 4096 * left / 1024;
  return {(2871 * v + 2048 * y - u) * 2 / 4096, (4098 * y - 2925 * v - 1412 * u) / 4096, (7254 * u + 4095 * y) / 4096};
}

inline Colours Convert(const SmallRawConversion& k, int32_t y, int32_t u, int32_t v) {
  const auto chroma = [&k](int32_t value) { return int64_t{value} * k.chromaScale + k.chromaOffset; };
  Colours c = FromDifferences(y, chroma(u), chroma(v), k.precise).Limited(65535);
  c = Colours{c.red - k.offsets.red, c.green - k.offsets.green1, c.blue - k.offsets.blue}.Limited(32767);
  if (k.fadesHighlights) c = FadeHighlight(c, k.referenceIso);
  const CellValues& g = k.cameraGains;
  switch (k.finish) {
    case SmallRawConversion::Finish::None:
      return c.Limited(65535);
    case SmallRawConversion::Finish::Clamp:
      break;
    case SmallRawConversion::Finish::CameraGains:
      c = c.Times(g.red, g.green1, g.blue);
      break;
    case SmallRawConversion::Finish::AllGains:
      c = c.Times(g.red, g.green1, g.blue).Times(k.red, k.green, k.blue);
      break;
    case SmallRawConversion::Finish::WhiteBalance:
      c = c.Times(k.red, k.green, k.blue);
      break;
  }
  return c.Limited(16383);
}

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
  const int32_t since = index == 23 ? 1000006 : index == 28 ? 9000006 : index == 24 ? 1000007 : 0;
  const bool mended = version && *version >= since;
  k.chromaOffset = mended ? (first ? 2 : 6) : (first ? 8 : 16);
}

}  // namespace

void ConvertSmallRaw(const SmallRawConversion& conversion, const Plane<const uint16_t> (&in)[3],
                     const Plane<uint16_t> (&out)[4], const Rect& area) {
  const SmallRawConversion k = conversion;
  const auto left = static_cast<int32_t>(area.x), right = static_cast<int32_t>(area.right());
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    const uint16_t *light = in[0][y], *blue = in[1][y], *red = in[2][y];
    uint16_t* to[4] = {out[0][y], out[1][y], out[2][y], out[3][y]};
    for (int32_t x = left; x < right; ++x) {
      const Colours c =
          Convert(k, light[x], static_cast<int16_t>(blue[x]) - 16384, static_cast<int16_t>(red[x]) - 16384);
      to[0][x] = static_cast<uint16_t>(c.red);
      to[1][x] = static_cast<uint16_t>(c.green);
      to[2][x] = static_cast<uint16_t>(c.blue);
      to[3][x] = static_cast<uint16_t>(k.withLuminance ? c.Luminance() : c.green);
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
    if (read.ec != std::errc()) break;
    at = read.ptr;
    if (at == end || *at != '.') break;
    ++at;
  }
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
  const int64_t factor = std::isfinite(exposure) ? ToInt(std::exp2(std::min(exposure, 16.0)) * 512) : 512;
  const auto exposed = [&](int32_t gain) { return limited(ToInt(static_cast<double>(gain * factor / 512))); };
  k.red = exposed(gains.red), k.blue = exposed(gains.blue);
  k.green = (exposed(gains.green1) + exposed(gains.green2)) / 2;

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
    ConvertSmallRaw(conversion_, in, out, {band.rect().x, y, band.rect().width, 1});
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}
