/*
 * Applies tone curves, hue and saturation to the colour planes of a picture. Prepare checks
 * whether any setting differs from neutral; if so it folds the curves into tables and hue and
 * saturation into a 3 by 3 matrix. Process then takes each row of a band through the luma table,
 * the tables for red, green and blue, and the matrix, with 8-bit samples on a 16-bit scale. It
 * relies on the tables, channel order and in-place flag that Prepare leaves behind.
 * ZelApplyToneCurveToColor sends a single colour through the curves alone, without hue and
 * saturation.
 */
#include "proc/colour/rgb_recipe.h"

#include <cmath>

#include "base/vectorised.h"
#include "colour/curves/curve_records.h"
#include "proc/colour/luma_chroma.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

constexpr int32_t kEntries = 65536;

ZelToneCurveSet ToneCurvesOf(CZelPropertyServer& run) {
  ZelToneCurveSet set{};
  if (run.Get(prop::ToneCurveSet, &set) != kZelError_None) InitToneCurveSet(&set);
  return set;
}
double HueOf(CZelPropertyServer& run) { return run.GetOr(prop::HueRotation, 0.0); }
double SaturationOf(CZelPropertyServer& run) { return run.GetOr(prop::Saturation, 100.0); }

// A curve in the process data, which may lack it.
class CurveTable {
 public:
  CurveTable() = default;
  // A table with fewer than 65536 entries counts as missing, so operator() can index an accepted
  // one with any 16-bit value. The pointer leads into the process data and owns nothing.
  CurveTable(CZelPropertyServer& run, size_t curve) {
    CZelProcessData* process = run.processData();
    if (!process) return;
    const ByteView table = process->curveSlot(ZelCacheSlot::UserCurve, curve).table();
    if (table.size() >= size_t{kEntries} * sizeof(int32_t)) entries_ = reinterpret_cast<const int32_t*>(table.data());
  }

  explicit operator bool() const { return entries_ != nullptr; }
  int32_t operator()(int32_t value) const { return entries_ ? Clamp16(entries_[value]) : value; }

 private:
  const int32_t* entries_ = nullptr;
};

// Mode 0 uses curve 0 as a master ahead of the curves for red, green and blue; mode 1 uses it on
// luma instead. In other modes curve 0 has no effect, while curves 1 to 3 are read whatever the
// mode.
struct Curves {
  CurveTable luma, master, channels[3];

  explicit Curves(CZelPropertyServer& run) {
    const uint32_t mode = ToneCurvesOf(run).mode;
    if (mode == 0) master = CurveTable(run, 0);
    if (mode == 1) luma = CurveTable(run, 0);
    for (size_t c = 0; c < 3; ++c) channels[c] = CurveTable(run, c + 1);
  }
  int32_t Channel(size_t c, int32_t value) const { return channels[c](master(value)); }
};

// Turns the colour differences by the hue and stretches them by the saturation.
void MakeColourMix(double hue, double saturation, int32_t (&mix)[3][3]) {
  // Values that are not finite count as neutral. At a saturation of 0, k is 0, so u and v vanish,
  // all three rows become the luma weights and the picture turns grey.
  const double angle = std::isfinite(hue) ? hue / 180 * 3.141592653 : 0;
  const double k = std::isfinite(saturation) ? saturation / 100 : 1;
  const double c = std::cos(angle), s = std::sin(angle);
  const double luma[3] = {0.299, 0.587, 0.114};
  const double u[3] = {k * (c * -0.1687 - s * 0.5), k * (c * -0.3313 + s * 0.4187), k * (c * 0.5 + s * 0.0813)};
  const double v[3] = {k * (c * 0.5 - s * 0.1687), k * (c * -0.4187 - s * 0.3313), k * (s * 0.5 - c * 0.0813)};
  // Beyond this limit, some ten times full saturation, three products would not fit into 32 bits.
  const auto fixed = [](double value) { return std::clamp(ToInt(1024 * (value + 0.0005)), -10900, 10900); };
  // Rows are the outputs, columns the inputs red, green and blue. With the limit the largest sum
  // is 3 * 10900 * 65535 = 2142994500, just below 2147483647.
  for (int j = 0; j < 3; ++j) {
    mix[0][j] = fixed(luma[j] + 1.401988 * v[j] - 0.000037 * u[j]);
    mix[1][j] = fixed(luma[j] - 0.344113 * u[j] - 0.714104 * v[j]);
    mix[2][j] = fixed(luma[j] + 1.771978 * u[j] - 0.000135 * v[j]);
  }
}

constexpr int32_t kBlock = 512;

void LookUp(uint16_t* samples, int32_t count, const uint16_t* table) {
  if (table)
    for (int32_t i = 0; i < count; ++i) samples[i] = table[samples[i]];
}

// In blocks that stay in the cache: arithmetic, which runs in vectors, apart from the tables, which do not.
template <class T, int shift>
inline void ApplyToRow(ColourSamples<const T> from, ColourSamples<T> to, int32_t width, const RGBRecipe& recipe) {
  uint16_t y[kBlock], r[kBlock], g[kBlock], b[kBlock];
  int16_t u[kBlock], v[kBlock];
  for (int32_t start = 0; start < width; start += kBlock) {
    const int32_t count = std::min(width - start, kBlock);
    const ColourSamples<const T> in{from.red + start, from.green + start, from.blue + start};
    const ColourSamples<T> out{to.red + start, to.green + start, to.blue + start};
    // A block is read in full before any of it is written, which is what lets `to` be `from`.
    for (int32_t i = 0; i < count; ++i) {
      const LumaChroma c = ToLumaChroma(in.red[i] << shift, in.green[i] << shift, in.blue[i] << shift);
      y[i] = static_cast<uint16_t>(c.y), u[i] = static_cast<int16_t>(c.u), v[i] = static_cast<int16_t>(c.v);
    }
    LookUp(y, count, recipe.luma);
    for (int32_t i = 0; i < count; ++i) {
      // 2048 is half of 4096 and makes the shift round to nearest: y 1000, u 0 and v 100 give
      // 4098048 + 574300 = 4672348 for red, and >> 12 turns that into 1140.
      const int32_t luma = 4096 * y[i] + 2048;
      r[i] = Clamp16((luma + 5743 * v[i] - 2 * u[i]) >> 12);
      g[i] = Clamp16((luma - 1411 * u[i] - 2924 * v[i]) >> 12);
      b[i] = Clamp16((luma + 7256 * u[i]) >> 12);
    }
    LookUp(r, count, recipe.red);
    LookUp(g, count, recipe.green);
    LookUp(b, count, recipe.blue);
    for (int32_t i = 0; i < count; ++i) {
      const int32_t red = r[i], green = g[i], blue = b[i];
      // The clamp works on the 16-bit scale, before the shift back to the depth of T: an 8-bit 255
      // came in as 65280 and leaves as 65280 >> 8 = 255.
      const auto mixed = [&](const int32_t(&row)[3]) {
        return static_cast<T>(Clamp16((row[0] * red + row[1] * green + row[2] * blue) >> 10) >> shift);
      };
      out.red[i] = mixed(recipe.mix[0]);
      out.green[i] = mixed(recipe.mix[1]);
      out.blue[i] = mixed(recipe.mix[2]);
    }
  }
}

}  // namespace

ZEL_VECTORISED void zel::ApplyRGBRecipe(ColourSamples<const uint16_t> from, ColourSamples<uint16_t> to, int32_t width,
                                        RGBRecipe recipe) {
  ApplyToRow<uint16_t, 0>(from, to, width, recipe);
}
ZEL_VECTORISED void zel::ApplyRGBRecipe(ColourSamples<const uint8_t> from, ColourSamples<uint8_t> to, int32_t width,
                                        RGBRecipe recipe) {
  ApplyToRow<uint8_t, 8>(from, to, width, recipe);
}

CZelRGBRecipeProc::CZelRGBRecipeProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepRGBRecipe) {
  // Each row is computed from itself alone, so bands need no rows from one another.
  bands.banding = true;
}

void CZelRGBRecipeProc::MakeTables() {
  const Curves curves(run());
  // One block holds all four tables: luma at place 0, the channels at 1 to 3. recipe_ points into
  // it, so it must not be resized while the recipe is in use.
  tables_.resize(size_t{4} * kEntries);
  const auto make = [&](size_t place, bool needed, auto&& value) -> const uint16_t* {
    if (!needed) return nullptr;
    uint16_t* table = tables_.data() + place * kEntries;
    for (int32_t v = 0; v < kEntries; ++v) table[v] = static_cast<uint16_t>(value(v));
    return table;
  };
  recipe_.luma = make(0, bool{curves.luma}, curves.luma);
  const uint16_t** channels[] = {&recipe_.red, &recipe_.green, &recipe_.blue};
  // Master and channel curve are folded into one table, so both together cost a single lookup per
  // sample. A master alone therefore still needs a table for each channel.
  for (size_t c = 0; c < 3; ++c)
    *channels[c] =
        make(c + 1, curves.master || curves.channels[c], [&](int32_t value) { return curves.Channel(c, value); });
  MakeColourMix(HueOf(run()), SaturationOf(run()), recipe_.mix);
}

ZelError CZelRGBRecipeProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  auto picture = PlanarPicture(*source);
  active_ = ZelIsRgbRecipeActive(run());
  if (active_) {
    if (!FindColourChannels(*picture, channels_)) return kZelError_NoInputImage;
    MakeTables();
    // ProcessRows writes three channels only. With more, the samples of the others must already be
    // in the output.
    StepOutput output = InPlaceOrCopy(*picture, /*writesEverySample=*/picture->channels == 3);
    picture = std::move(output.picture);
    inPlace_ = output.inPlace;
  }
  SetOutputImage(std::move(picture));
  return kZelError_None;
}

template <class T>
ZelError CZelRGBRecipeProc::ProcessRows(Band& band) {
  const auto to = [&](int c) { return band.out<T>(channels_[static_cast<size_t>(c)]); };
  const auto from = [&](int c) { return inPlace_ ? to(c) : band.in<T>(channels_[static_cast<size_t>(c)]); };
  const Plane<const T> in[] = {from(0), from(1), from(2)};
  const Plane<T> out[] = {to(0), to(1), to(2)};
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    ApplyRGBRecipe({in[0][y], in[1][y], in[2][y]}, {out[0][y], out[1][y], out[2][y]}, out[0].width(), recipe_);
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

ZelError CZelRGBRecipeProc::Process(Band& band) {
  if (!active_) return kZelError_None;
  return outputImage()->bitsPerSample == 8 ? ProcessRows<uint8_t>(band) : ProcessRows<uint16_t>(band);
}

bool ZelIsToneCurveActive(CZelPropertyServer& run) { return !ZelIsToneCurveSetDefault(ToneCurvesOf(run)); }

bool ZelIsRgbRecipeActive(CZelPropertyServer& run) {
  return HueOf(run) != 0 || SaturationOf(run) != 100 || ZelIsToneCurveActive(run);
}

ZelColorRecord ZelApplyToneCurveToColor(CZelPropertyServer& run, ZelColorRecord color) {
  uint32_t* samples[] = {&color.red, &color.green, &color.blue};
  // Brings the samples to 16 bits: 255 at a depth of 8 becomes 255 << 8 = 65280. Samples of
  // greater depth are not scaled, only limited to 65535 further down.
  if (color.bitDepth <= 16)
    for (uint32_t* sample : samples) *sample <<= 16 - color.bitDepth;
  if (!ZelIsToneCurveActive(run)) return color;
  const Curves curves(run);
  const auto limited = [](uint32_t value) { return static_cast<int32_t>(std::min(value, 65535u)); };
  const LumaChroma c = ToLumaChroma(limited(color.red), limited(color.green), limited(color.blue));
  // The same arithmetic and order as in ApplyToRow, up to the matrix, so a change to one belongs
  // in the other too. The curves are asked directly, as whole tables would be wasted on one
  // colour.
  const int32_t luma = 4096 * curves.luma(c.y) + 2048;
  const int32_t back[] = {(luma + 5743 * c.v - 2 * c.u) >> 12, (luma - 1411 * c.u - 2924 * c.v) >> 12,
                          (luma + 7256 * c.u) >> 12};
  for (size_t i = 0; i < 3; ++i) *samples[i] = static_cast<uint32_t>(curves.Channel(i, Clamp16(back[i])));
  color.bitDepth = 16;
  return color;
}
