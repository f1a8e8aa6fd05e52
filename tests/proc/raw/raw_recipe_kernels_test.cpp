/*
 * Checks the vector and scalar recipe kernels bit for bit against fixed numbers and against a slow
 * model in 64-bit integers. Pixels holds the planes that a kernel reads and writes, and Neutral
 * holds parameters under which colours come out unchanged apart from scale. PlainForm works out
 * one pixel by the same rules, with a switch for the rounding. The random test draws parameters
 * and pictures, runs both kernels on them and compares each pixel with PlainForm. The other tests
 * pin down white balance, radial limits and the linear, colour difference and packed kernels.
 */
#include "proc/raw/recipe/raw_recipe_kernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

using namespace zel;

namespace {

using Pixel = std::array<int32_t, 3>;

// A picture of one row after another, with the luminance of its channels.
struct Pixels {
  int32_t width, height;
  std::vector<uint16_t> in[4], out[3];

  // Both sets of planes start at zero and have no padding, so sample i lies at column i % width of
  // row i / width.
  Pixels(int32_t width, int32_t height) : width(width), height(height) {
    for (auto& plane : in) plane.resize(static_cast<size_t>(width * height));
    for (auto& plane : out) plane.resize(static_cast<size_t>(width * height));
  }
  void Fill(const Pixel& p) {
    for (size_t i = 0; i < in[0].size(); ++i) Set(i, p);
  }
  void Set(size_t i, const Pixel& p) {
    for (size_t c = 0; c < 3; ++c) in[c][i] = static_cast<uint16_t>(p[c]);
    // The weights add up to 4096, so grey keeps its value. For {8000, 4000, 2000} the sum is
    // 20344000, which gives 4966.
    in[3][i] = static_cast<uint16_t>((1224 * p[0] + 2404 * p[1] + 468 * p[2]) / 4096);
  }
  template <class T>
  Plane<T> At(std::vector<uint16_t>& plane) {
    // The second value is the distance between rows in bytes, two for each sample.
    return {plane.data(), 2 * width, width, height};
  }
  // The planes only point into the vectors, so this object has to outlive the kernel call.
  ZelRawRecipePlanes planes() {
    ZelRawRecipePlanes planes;
    for (size_t c = 0; c < 3; ++c) planes.in[c] = At<const uint16_t>(in[c]), planes.out[c] = At<uint16_t>(out[c]);
    planes.luminance = At<const uint16_t>(in[3]);
    return planes;
  }
  Rect all() const { return {0, 0, width, height}; }
  Pixel Out(size_t i) const { return {out[0][i], out[1][i], out[2][i]}; }
};

// A neutral camera without tone curves.
struct Neutral {
  // Maps v to 2 * v. Samples are doubled once before the tables, so the main kernel gives about
  // four times its input: 4000 becomes about 16000.
  std::unique_ptr<RawToneTable> doubled = std::make_unique<RawToneTable>();
  // The identity, shifted: a colour difference d is looked up at d + 32768.
  std::vector<int32_t> chroma = std::vector<int32_t>(65536);
  // 2047 entries cover the differences -1023 to 1023, and 1024 means that colour is kept whole.
  std::vector<uint16_t> unity = std::vector<uint16_t>(2047, 1024);
  ZelRawRecipeKernelParams params;

  Neutral() {
    for (int32_t i = 0; i < kRawToneEntries; ++i) (*doubled)[static_cast<size_t>(i)] = 2 * i;
    for (int32_t i = 0; i < 65536; ++i) chroma[static_cast<size_t>(i)] = i - 32768;
    // The parameters point into the buffers of this object, which must therefore live as long as
    // they are used.
    params.firstTone = params.secondTone = doubled.get();
    params.chroma = chroma.data();
    params.luminanceLimit = params.greenBlueLimit = params.greenRedLimit = unity.data();
    // Together with the base these give back the input: red gets 303 + 721 = 1024 parts of red,
    // 607 - 721 + 114 = 0 of green and 114 - 114 = 0 of blue. Blue works out the same way.
    params.redFromRed = 721, params.redFromBlue = -114, params.blueFromRed = -303, params.blueFromBlue = 910;
    params.base = {303, 607, 114};
  }
};

// Rows are 19 wide, so columns 0 to 15 form two groups of eight and the last three go one by one.
// Grey meets no negative value on its way, which is why both roundings agree for it.
TEST(RawRecipe, WholeGroupsRoundDownAndTheRestTowardsZero) {
  const struct {
    Pixel in, rest, groups;
  } cases[] = {{{8000, 4000, 2000}, {32014, 15997, 8032}, {32014, 15996, 8028}},
               {{4000, 4000, 4000}, {16004, 16012, 16000}, {16004, 16012, 16000}},
               {{2000, 6000, 12000}, {7975, 24039, 47961}, {7970, 24041, 47958}}};
  const Neutral neutral;
  for (const auto& c : cases) {
    Pixels pixels(19, 2);
    pixels.Fill(c.in);
    ZelRawRecipeMainKernel(neutral.params, pixels.planes(), pixels.all());
    EXPECT_EQ(pixels.Out(0), c.groups);
    EXPECT_EQ(pixels.Out(15), c.groups);
    EXPECT_EQ(pixels.Out(16), c.rest);
    // The scalar kernel has no groups, so even the first pixel follows the rules of the rest.
    ZelRawRecipeMainKernelScalar(neutral.params, pixels.planes(), pixels.all());
    EXPECT_EQ(pixels.Out(0), c.rest);
  }
}

// The same rules for one pixel, step by step and with room for every product.
struct PlainForm {
  const ZelRawRecipeKernelParams& p;
  // True for pixels in whole groups, where negative quotients round down; otherwise they are cut
  // towards zero.
  bool down;

  // C++ cuts towards zero, so -7 / 2 is -3 and becomes -4 when rounding down. An exact quotient
  // stays as it is. This holds for a positive divisor only.
  int64_t Divide(int64_t value, int64_t by) const {
    const int64_t quotient = value / by;
    return down && value < 0 && quotient * by != value ? quotient - 1 : quotient;
  }
  // Towards white all channels get the gain of green.
  int64_t Balanced(const Pixel& in, int64_t value, size_t c, int64_t limit) const {
    // Zero up to a darkest channel of 14272 and full, 2048, from 16320 on. At 15296 it is 1024,
    // half way.
    const int64_t whiteness = Limit(std::ranges::min(in) - 14272, 0, 2048);
    // Gains count in 1024ths. With a gain of 2048, green at 1024 and half whiteness, the gain used
    // is 2048 - 512 = 1536.
    if (p.gainUse == RawGainUse::Gain)
      value = std::min(value * (p.gains[c] + ((p.gains[1] - p.gains[c]) * whiteness >> 11)) / 1024, limit);
    if (p.gainUse == RawGainUse::Ratio) {
      const double own = 1.0 * p.gains[c] / p.divisors[c], green = 1.0 * p.gains[1] / p.divisors[1];
      // Half of one divisor's step is added before the cut, so a floating product just below a
      // whole number does not lose one. Without whiteness the next line divides in integers and
      // needs no such help.
      const auto whiter = static_cast<int64_t>(value * (own + (green - own) / 2048 * whiteness) + 0.5 / p.divisors[c]);
      value = std::min(whiteness == 0 ? value * p.gains[c] / p.divisors[c] : whiter, limit);
    }
    // A scale of 512 changes nothing. The limit above applies before it, so the scaled value may
    // exceed that limit.
    return value * p.scale / 512;
  }
  static int64_t Limit(int64_t value, int64_t low, int64_t high) { return std::clamp(value, low, high); }

  // Returns how much colour stays, in 1024ths, from the exposed channels.
  int64_t Fade(const std::array<int64_t, 3>& balanced) const {
    int64_t w[3];
    for (size_t c = 0; c < 3; ++c)
      w[c] = std::min<int64_t>(balanced[c] * p.exposurePercent / 100 * p.exposureGain / 1024, p.limits.exposure[c]);
    // Green's neighbours weigh 1, 1 and 2 here as written, four parts in all, then divided by 32.
    // Three channels of 8000 give level 250, and three of 32767 give 1023, the last index.
    int64_t level = (w[1] + 2 * w[2] + w[0]) / 128;
    if (p.indexByMinimum)
      level = std::min({w[0] * p.minimumWeights[0] / 1024, w[1] * p.minimumWeights[1] / 1024,
                        w[2] * p.minimumWeights[2] / 1024}) /
              32;
    // Red may differ both ways and is shifted by 1023 at the lookup. Blue stops at zero, so its
    // table is read from the first entry without a shift.
    const int64_t red = Limit(Divide(w[1] - w[0], 32), -1023, 1023), blue = Limit(Divide(w[1] - w[2], 32), 0, 1023);
    int64_t fade =
        std::min({p.luminanceLimit[Limit(level, 0, 1023)], p.greenRedLimit[red + 1023], p.greenBlueLimit[blue]});
    // In the dark the fade is replaced, not reduced further. Mode 1 runs from 512 at q = 0 to 992
    // at q = 15, mode 3 from 0 to 960, and mode 255 from 512 to 960 at q = 7; each next step would
    // be 1024.
    const int64_t q = (w[1] + 2 * w[2] + w[0]) / 32 * p.exposureGain / 4096;
    if (p.darkChroma && p.darkChromaMode == 1 && q < 16) fade = (q + 16) * 32;
    if (p.darkChroma && p.darkChromaMode == 3 && q < 16) fade = q * 64;
    if (p.darkChroma && p.darkChromaMode == 255 && q < 8) fade = (q + 8) * 64;
    return fade;
  }

  // One pixel in two paths: the rebuilt channels give the luminance, the balanced ones the colour,
  // and both meet in the final matrix. Without a gain the weight is 16384, which stands for one.
  Pixel operator()(const Pixel& in, int64_t y, const int16_t* detail, const uint16_t* gain) const {
    const int64_t r = in[0], g = in[1], b = in[2], weight = gain ? *gain : 16384;
    std::array<int64_t, 3> balanced, c;
    for (size_t i = 0; i < 3; ++i)
      balanced[i] = std::min<int64_t>(Balanced(in, 2 * in[i], i, p.limits.whiteBalance), p.limits.balanced);
    const int64_t fade = Fade(balanced);

    // Each row adds up to 1, not 0, so grey leaves g / 4096, which is cut to zero for samples
    // below 4096.
    int64_t u = Divide(2048 * b - 1356 * g - 691 * r, 4096), v = Divide(2048 * r - 1714 * g - 333 * b, 4096);
    // The factor two stands outside the division, so the channels are even and on the doubled
    // scale of the balanced ones.
    c = {2 * Divide(2 * (2871 * v + 2048 * y - u) + 2048, 4096),
         2 * Divide(4098 * y - 2925 * v - 1412 * u + 2048, 4096), 2 * Divide(4095 * y + 2048 + 7254 * u, 4096)};
    for (size_t i = 0; i < 3; ++i)
      c[i] = std::min<int64_t>(Balanced(in, std::max<int64_t>(c[i], 0), i, std::max(p.limits.rebuilt, 32767)),
                               kRawLevels - 1);
    // The clamp comes after weight and limit and keeps the index inside the tone table.
    for (size_t i = 0; i < 3; ++i) {
      c[i] = Limit(std::min<int64_t>(c[i] * weight / 16384, p.limits.rebuilt), 0, kRawLevels - 1);
      c[i] = (*p.firstTone)[static_cast<size_t>(c[i])];
    }
    // Adds half of 4096 before the shift, so the luminance is rounded to the nearest value.
    y = std::min<int64_t>((p.luminance[0] * c[0] + p.luminance[1] * c[1] + p.luminance[2] * c[2] + 2048) >> 12, 65535);
    if (detail) y += 4 * *detail;
    y = Limit(y, 0, 65535);

    int64_t k[3];
    // Colour starts again from the balanced channels; the weight reaches them only at the second
    // tone table.
    for (size_t i = 0; i < 3; ++i) k[i] = std::min<int64_t>(balanced[i], p.limits.chroma[i]);
    const int64_t dr = k[0] - k[1], db = k[2] - k[1];
    const int64_t c1 = Limit(Divide(p.redFromBlue * db + p.redFromRed * dr, 1024), -kRawLevels, kRawLevels);
    const int64_t c2 = Limit(Divide(p.blueFromBlue * db + p.blueFromRed * dr, 1024), -kRawLevels, kRawLevels);
    // Divides twice, and each division rounds by itself, so merging them would change the last
    // bit.
    const int64_t t1 = Divide(Divide(fade * c1, 1024) * (c1 < 1 ? p.redGainNegative : p.redGainPositive), 128);
    const int64_t t2 = Divide(Divide(fade * c2, 1024) * (c2 < 1 ? p.blueGainNegative : p.blueGainPositive), 128);
    const int64_t base = Divide(p.base[1] * k[1] + p.base[2] * k[2] + p.base[0] * k[0], 1024);
    // The cap holds only the positive side of a colour term; negative terms pass through.
    const int64_t blue = std::min<int64_t>(t2, p.chromaTermCap) + base,
                  red = std::min<int64_t>(t1, p.chromaTermCap) + base;
    // Solves green from base and the other two. For grey, with all equal, (13824 - 1536 - 4096) /
    // 8192 is 1, so green equals the base.
    c = {red, Divide(1536 * (9 * base - blue) - 4096 * red, 8192), blue};
    for (size_t i = 0; i < 3; ++i) {
      int64_t value = Limit(Divide(c[i] * weight, 16384), 1 - kRawLevels, kRawLevels - 1);
      const auto tone = [&](int64_t at) -> int64_t {
        return (*p.secondTone)[static_cast<size_t>(Limit(at, 0, kRawLevels))];
      };
      if (p.addToneOffsets) value += p.toneOffsets[i];
      if (!p.chromaByMagnitude && !p.addToneOffsets)
        c[i] = tone(Limit(value, 0, p.toneInputCap));
      else if (value < 0)
        c[i] = 2 * tone(0) - tone(-value);
      else
        c[i] = tone(p.chromaByMagnitude ? std::min<int64_t>(value, p.toneInputCap) : value);
    }

    // These rows add up to exactly zero, so equal channels leave no colour at all.
    u = Divide(2048 * c[2] - 1360 * c[1] - 688 * c[0], 4096), v = Divide(2048 * c[0] - 1712 * c[1] - 336 * c[2], 4096);
    if (p.boostU) u = Divide(9 * u, 8);
    u = Limit(u, -32768, 32767), v = Limit(v, -32768, 32767);
    const auto curve = [&](int64_t at) -> int64_t { return p.chroma[Limit(at + 32768, 0, 65535)]; };
    if (!p.chromaByMagnitude) {
      u = curve(u), v = curve(v);
    } else {
      // Chosen before the saturation; on a tie u wins.
      const int64_t larger = std::abs(u) < std::abs(v) ? v : u;
      // The index stops at 32767 because -32768 has a magnitude of 32768. A saturation of 128 is
      // one.
      const int64_t s = p.saturation ? p.saturation[std::min<int64_t>(std::abs(larger), 32767)] : 128;
      u = Divide(s * u, 128), v = Divide(s * v, 128);
      if (p.chromaTableIsGain) {
        // Both differences get the same gain in 64ths, looked up by the larger one as it was
        // before the saturation.
        u = Divide(curve(larger) * u, 64), v = Divide(curve(larger) * v, 64);
      } else {
        const bool byV = std::abs(u) < std::abs(v);
        // The smaller one follows in proportion, which keeps the hue: u = 100, v = -200 with a
        // curve value of -100 gives u = 50. If the larger is zero both are, and nothing is
        // divided. This quotient is cut towards zero in groups too.
        const int64_t from = byV ? v : u, to = curve(from), other = from == 0 ? 0 : (byV ? u : v) * to / from;
        u = byV ? other : to, v = byV ? to : other;
      }
    }
    // v must be corrected with u as it was before its own correction.
    const int64_t oldU = u;
    u = Limit(u + Divide(v * (p.crossU + (v < 1 ? p.crossNegativeV : 0)), 2048), -32768, 32767);
    v = Limit(v + Divide(oldU * (p.crossV + (oldU < 1 ? p.crossNegativeU : 0)), 2048), -32768, 32767);
    if (p.suppressionU) {
      // Taken once, so both subtractions read the same entry although y changes in between. As y
      // is at most 65535, t stays below 256.
      const int64_t t = y >> 8;
      y -= std::max<int64_t>(v - p.suppressionFromV, 0) * p.suppressionV[t] >> 10;
      y -= std::max<int64_t>(u - p.suppressionFromU, 0) * p.suppressionU[t] >> 10;
      y = std::max<int64_t>(y, 0);
    }
    const auto out = [&](int64_t value) { return static_cast<int32_t>(Limit(Divide(value, 4096), 0, 65535)); };
    return {out(2 * (2871 * v + 2048 * y - u) + 2048), out(4098 * y - 1412 * u - 2925 * v + 2048),
            out(4095 * y + 7254 * u + 2048)};
  }
};

TEST(RawRecipe, EveryFormFollowsThePlainRules) {
  // A fixed seed repeats the same rounds on each run, so a failing round can be run again.
  std::mt19937 random(5);
  const auto within = [&](int32_t low, int32_t high) { return std::uniform_int_distribution(low, high)(random); };
  const auto coin = [&] { return within(0, 1) == 1; };
  for (int round = 0; round < 120; ++round) {
    Neutral camera;
    ZelRawRecipeKernelParams& p = camera.params;
    const auto curve = std::make_unique<RawToneTable>();
    // A random curve that never falls and stops at 65535.
    for (int32_t v = 0, sum = within(0, 40); v < kRawToneEntries; ++v) {
      (*curve)[static_cast<size_t>(v)] = std::min(sum, 65535);
      sum += within(0, 3);
    }
    if (coin()) p.firstTone = curve.get();
    if (coin()) p.secondTone = curve.get();
    p.gainUse = static_cast<RawGainUse>(within(0, 2));
    p.scale = coin() ? 512 : within(16, 4096);
    p.exposurePercent = coin() ? 100 : 95;
    p.exposureGain = within(1000, 1200);
    for (size_t c = 0; c < 3; ++c) {
      // In about one of four draws the divisor equals the gain, a ratio of exactly one.
      p.gains[c] = within(900, 4000), p.divisors[c] = within(0, 3) == 0 ? p.gains[c] : within(900, 4000);
      p.limits.chroma[c] = within(20000, kRawLevels), p.limits.exposure[c] = within(20000, kRawLevels);
    }
    p.limits.balanced = within(30000, kRawLevels), p.limits.rebuilt = within(30000, kRawLevels);
    p.toneInputCap = within(30000, kRawLevels);
    std::vector<uint16_t> limits(2047), saturation(32768), suppression(256);
    for (auto& limit : limits) limit = static_cast<uint16_t>(within(0, 1024));
    for (auto& value : saturation) value = static_cast<uint16_t>(within(120, 170));
    for (auto& value : suppression) value = static_cast<uint16_t>(within(0, 900));
    p.luminanceLimit = p.greenBlueLimit = p.greenRedLimit = limits.data();
    if (coin()) {  // level around black and grey, where the kernels look nothing up
      std::fill_n(limits.begin(), within(1, 900), 1000);
      // The range starts at 1023 or before and ends at 1024 or after, so it always covers entry
      // 1023, where red equals green.
      std::fill(limits.begin() + within(901, 1023), limits.begin() + within(1024, 2047), 990);
      if (round % 4 == 0) std::ranges::fill(limits, 980);
      // Comes after the filling, since it has to describe the tables as the kernels will read
      // them.
      p.levelLimits = ZelFindLevelLimits(p);
    }
    if (coin()) p.saturation = saturation.data();
    if (coin()) p.suppressionU = p.suppressionV = suppression.data();
    p.redGainPositive = within(100, 150), p.blueGainNegative = within(100, 150);
    p.crossU = within(-300, 300), p.crossV = within(-300, 300), p.crossNegativeV = within(-300, 300);
    p.toneOffsets = {within(-500, 500), within(-500, 500), 7};
    p.indexByMinimum = coin(), p.darkChroma = coin(), p.boostU = coin(), p.addToneOffsets = coin();
    p.darkChromaMode = std::array{1, 3, 255}[static_cast<size_t>(within(0, 2))];
    p.chromaByMagnitude = coin(), p.chromaTableIsGain = coin();
    if (p.chromaTableIsGain)
      for (auto& value : camera.chroma) value = within(50, 80);

    // The first 40 rounds take the widths 1 to 40, so each remainder of eight occurs, with and
    // without a whole group before it.
    Pixels pixels(round < 40 ? round + 1 : within(1, 300), 2);
    // Each third round is dark, to reach the dark colour modes.
    const int32_t brightest = round % 3 == 0 ? within(0, 3000) : 32767;
    std::vector<uint16_t> detail(pixels.in[0].size()), gain(pixels.in[0].size());
    for (size_t i = 0; i < pixels.in[0].size(); ++i) {
      const auto sample = [&] {
        return std::array{0, brightest, within(0, brightest), within(0, 400)}[static_cast<size_t>(within(0, 3))];
      };
      pixels.Set(i, {sample(), sample(), sample()});
      // Negative details are stored as their bits and read back through a signed pointer.
      detail[i] = static_cast<uint16_t>(within(-2000, 2000)), gain[i] = static_cast<uint16_t>(within(15000, 20000));
    }
    ZelRawRecipePlanes planes = pixels.planes();
    const bool detailed = coin(), gained = coin();
    if (detailed) planes.detail = {reinterpret_cast<const int16_t*>(detail.data()), 2 * pixels.width, pixels.width, 2};
    if (gained) planes.gain = {gain.data(), 2 * pixels.width, pixels.width, 1};  // ends before the picture

    for (const bool vectors : {true, false}) {
      (vectors ? ZelRawRecipeMainKernel : ZelRawRecipeMainKernelScalar)(p, planes, pixels.all());
      for (size_t i = 0; i < pixels.in[0].size(); ++i) {
        const auto x = static_cast<int32_t>(i) % pixels.width;
        // For a width of 19 the vector kernel handles x below 16 in groups; the scalar one never
        // rounds down.
        const PlainForm plain{p, vectors && x < pixels.width / 8 * 8};
        const Pixel in{pixels.in[0][i], pixels.in[1][i], pixels.in[2][i]};
        const auto* d = detailed ? reinterpret_cast<const int16_t*>(&detail[i]) : nullptr;
        // The gain plane has one row, so the second row is expected with a weight of one.
        const auto* g = gained && i < static_cast<size_t>(pixels.width) ? &gain[i] : nullptr;
        ASSERT_EQ(pixels.Out(i), plain(in, pixels.in[3][i], d, g)) << "round " << round << ", pixel " << i;
      }
    }
  }
}

TEST(RawRecipe, WhiteBalanceAloneLeavesTheWhiteOfReducedData) {
  Neutral camera;
  camera.params.whiteBalanceOnly = true;
  camera.params.gainUse = RawGainUse::Gain;
  camera.params.gains = {2048, 1024, 512};
  // 5000 is below the whitening, so the gains 2, 1 and 1/2 apply. 16320 is fully white, so all
  // channels take green's gain of one. Nothing is multiplied by four here.
  for (const auto& [in, out] : {std::pair{5000, Pixel{10000, 5000, 2500}}, {16320, {16320, 16320, 16320}}}) {
    Pixels pixels(21, 1);
    pixels.Fill({in, in, in});
    ZelRawRecipeMainKernel(camera.params, pixels.planes(), pixels.all());
    EXPECT_EQ(pixels.Out(20), out);
  }
}

TEST(RawRecipe, RadialLimitsHoldForAGroupOrForEachPixel) {
  std::vector<uint32_t> gains(14000);
  // The gains fall outwards, so the limit rises with the distance from x = 0.
  for (size_t i = 0; i < gains.size(); ++i) gains[i] = static_cast<uint32_t>(1000000 - 50 * i);
  Neutral camera;
  camera.params.limits.exposure = {32767, 32767, 32767};
  camera.params.radial = {.blend = 1024, .scale = 100, .x = 0, .y = 0, .gains = gains.data()};
  // Below the doubled sample of 32000, so the limits cut near the middle.
  camera.params.limits.balanced = camera.params.limits.rebuilt = 16000;
  camera.params.limits.chroma = {16000, 16000, 16000};
  Pixels pixels(130, 1);
  pixels.Fill({16000, 16000, 16000});
  ZelRawRecipeMainKernel(camera.params, pixels.planes(), pixels.all());
  // A group of eight shares one limit, hence equal pixels inside it and a step to the next. The
  // scalar kernel below sets a limit for each pixel.
  EXPECT_EQ(pixels.Out(0), pixels.Out(7));
  EXPECT_LT(pixels.Out(7)[1], pixels.Out(8)[1]);
  EXPECT_NEAR(pixels.Out(129)[1], 64000, 60);  // nothing is cut behind the end of the table
  ZelRawRecipeMainKernelScalar(camera.params, pixels.planes(), pixels.all());
  EXPECT_LT(pixels.Out(0)[1], pixels.Out(7)[1]);
}

TEST(RawRecipe, LinearAndColourDifferenceKernelsToTheLastBit) {
  Neutral camera;
  // Each row adds up to 128, and each row of the mix below to 512, so neither tints grey.
  camera.params.colourMatrix = {150, -14, -8, -10, 148, -10, 2, -22, 148};
  camera.params.outputMix = {500, 20, -8, 6, 512, -6, -4, 16, 500};
  const auto linear = ZelRawRecipeLinearKernel, differences = ZelRawRecipeChromaKernel;
  const struct {
    decltype(linear) kernel;
    Pixel in, out;
  } cases[] = {{linear, {8000, 4000, 2000}, {32014, 15997, 8032}},
               {linear, {1500, 6000, 9000}, {5990, 24032, 35964}},
               {linear, {300, 12000, 100}, {1260, 48023, 346}},
               {differences, {8000, 4000, 2000}, {34823, 15546, 7045}},
               {differences, {1500, 6000, 9000}, {2516, 23976, 37413}},
               {differences, {10000, 8000, 7394}, {40625, 31720, 29707}},     // its colour begins to fade
               {differences, {15000, 14000, 14500}, {57122, 57122, 57122}}};  // and is gone
  for (const auto& c : cases) {
    Pixels pixels(21, 1);
    pixels.Fill(c.in);
    c.kernel(camera.params, pixels.planes(), pixels.all());
    // Pixel 20 lies behind the last whole group. The index of the failing case is printed.
    EXPECT_EQ(pixels.Out(20), c.out) << &c - cases;
  }
}

TEST(RawRecipe, ThePackedKernelWritesLuminanceAndDifferences) {
  Neutral camera;
  Pixels pixels(21, 1);
  pixels.Fill({8000, 4000, 2000});
  // A record of zeros moves nothing.
  const std::array<int32_t, 65> regions{};
  // For this kernel 256 leaves the differences as they are, unlike the 64 of the main kernel.
  std::vector<int32_t> unity(65536, 256);
  camera.params.regions = regions.data();
  camera.params.chroma = unity.data();
  camera.params.chromaByMagnitude = camera.params.chromaTableIsGain = true;
  ZelRawRecipePackedKernel(camera.params, pixels.planes(), pixels.all());
  const Pixel out = pixels.Out(3);
  EXPECT_NEAR(out[0], (1224 * 32000 + 2404 * 16000 + 468 * 8000) / 4096, 20);
  // The difference is negative, about -6699, and sits in an unsigned sample, so it is read back as
  // signed.
  EXPECT_NEAR(static_cast<int16_t>(out[1]), (2048 * 8000 - 1357 * 16000 - 691 * 32000) / 4096, 20);
  EXPECT_NEAR(static_cast<int16_t>(out[2]), (2048 * 32000 - 1715 * 16000 - 334 * 8000) / 4096, 20);
}

}  // namespace
