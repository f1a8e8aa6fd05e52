// The pieces that the kernels of the RAW stage are put together from. Each is a loop over a short block of pixels whose
// values stay in the first-level cache: arithmetic, which runs in vectors, apart from the look-ups, which do not.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/look_up.h"
#include "base/numbers.h"
#include "base/prefetch.h"
#include "proc/colour/luma_chroma.h"
#include "proc/raw/recipe/raw_recipe_kernels.h"

namespace zel::recipe {

// The size of all arrays in a Block. ForBlocks never hands out a place with a larger count, and
// the stages rely on that without a check.
inline constexpr int32_t kBlock = 128;

// value / 2^bits: down for whole groups of pixels, else towards zero.
template <bool kDown, class T>
constexpr T Divide(T value, int bits) {
  // The two differ for negative values only: -5 by one bit is -3 when shifted and -2 when divided.
  return kDown ? value >> bits : value / (T{1} << bits);
}

constexpr int32_t Limit(int32_t value, int32_t low, int32_t high) {
  return value < low ? low : value > high ? high : value;
}

// Scratch memory that ForBlocks reuses from block to block without clearing it. A stage may read
// only what an earlier stage of the same block has written, which fixes the order of the stages.
struct Block {
  using Values = int32_t[kBlock];
  // Of this block, or of the whole picture when there are no radial ones.
  Values clipWhiteBalance, capBalanced, capRebuilt, capChroma[3], clipExposure[3];
  // Used twice in a block: first for the channels that become luminance, then, from FadeColours
  // on, for those that become colour. FindFade also borrows them for its exposed values.
  Values c[3];                        // the three channels on their way
  // Kept apart because FadeColours needs them after c has been used up by the luminance.
  Values balanced[3];                 // after the white balance
  Values level, greenRed, greenBlue;  // by which colours fade: places in the three limit tables, then their entries
  Values fade;                        // 1024: all of the colour stays
  Values luminance, u, v;             // as developed
};

// The pixels that a block works on.
struct Place {
  int32_t x, y, count;
  const uint16_t* in[3];
  const uint16_t* luminance;
  const int16_t* detail;
  const uint16_t* gain;
  const uint16_t* offset[3];
  uint16_t* out[3];

  Place(const ZelRawRecipePlanes& planes, int32_t x, int32_t y, int32_t count) : x(x), y(y), count(count) {
    // Detail, gain and offset planes may be absent or have fewer rows than the picture. Their
    // pointer is then null, and the stages test it. The other planes must have row y.
    const auto at = [&](const auto& plane) { return plane && y < plane.height() ? plane.Row(y) + x : nullptr; };
    for (size_t i = 0; i < 3; ++i) {
      in[i] = planes.in[i].Row(y) + x, out[i] = planes.out[i].Row(y) + x;
      offset[i] = at(planes.offset[i]);
    }
    luminance = planes.luminance.Row(y) + x;
    detail = at(planes.detail);
    gain = at(planes.gain);
  }

  void Prefetch() const {
    // The gain row may be null, hence the test in the loop.
    for (const uint16_t* row :
         std::initializer_list<const uint16_t*>{in[0], in[1], in[2], luminance, gain, out[0], out[1], out[2]})
      if (row) zel::Prefetch(row, count);
  }
};

// Fills the places from `from` up to but without `to`, so a block can hold limits that change from
// group to group.
inline void FillLimits(Block& b, int32_t from, int32_t to, const ZelRawRecipeKernelParams::Limits& limits) {
  const auto fill = [&](Block::Values& values, int32_t value) { std::fill(values + from, values + to, value); };
  fill(b.clipWhiteBalance, limits.whiteBalance);
  fill(b.capBalanced, limits.balanced);
  fill(b.capRebuilt, limits.rebuilt);
  for (size_t i = 0; i < 3; ++i) fill(b.capChroma[i], limits.chroma[i]), fill(b.clipExposure[i], limits.exposure[i]);
}

// The limits at one place of the picture.
inline ZelRawRecipeKernelParams::Limits RadialLimits(const ZelRawRecipeKernelParams& p, int32_t x, int32_t y) {
  // Must agree with the length that SetRadialLimits demands of the table.
  constexpr int32_t kEntries = 14000;
  const RawRadialLimits& radial = p.radial;
  const double dx = x + radial.x, dy = y + radial.y;
  const double radius = std::sqrt(dx * dx + dy * dy) * radial.scale;
  int32_t i = ToInt(radius);
  double part = radius - std::floor(radius);
  // Beyond the table its last entry counts: i = 13998 with a part of 1 reads entry 13999 alone.
  // Near the centre, in the next line, entry 0 counts alone.
  if (i >= kEntries - 1) i = kEntries - 2, part = 1;
  if (i < 1) i = 0, part = 0;
  // Entries are millionths, so 1250000 is a gain of 1.25, and the gain is interpolated between two
  // neighbours.
  const double gain = radial.gains[i] / 1e6 * (1 - part) + radial.gains[i + 1] / 1e6 * part;

  // Remembers the last limit and its result to spare divisions. No limit is negative, so -1
  // matches none at the start.
  int32_t last = -1, lastResult = 0;  // most limits are equal
  const auto at = [&](int32_t limit) {
    if (limit == last || gain <= 0) return gain <= 0 ? limit : lastResult;
    last = limit;
    // A mix of the limit divided by the gain and the limit itself, by blend / 1024. For a limit of
    // 40000 and a gain of 1.25, full blend gives 32000.5 and half blend 36000.25.
    const double moved = ((limit / gain + 0.5) * radial.blend + (1024.0 - radial.blend) * limit) * 0.0009765625;
    // A gain below 1 may raise a limit to 32767 at most, or leave it where it was if it is higher:
    // 20000 at a gain of 0.5 would be 40000 and ends at 32767.
    return lastResult = std::min(ToInt(moved), std::max(32767, limit));
  };
  ZelRawRecipeKernelParams::Limits limits;
  limits.whiteBalance = p.whiteBalanceOnly ? p.limits.whiteBalance : at(p.limits.whiteBalance);
  limits.balanced = at(p.limits.balanced);
  limits.rebuilt = at(p.limits.rebuilt);
  for (size_t c = 0; c < 3; ++c) limits.chroma[c] = at(p.limits.chroma[c]);
  for (size_t c = 0; c < 3; ++c) limits.exposure[c] = at(p.limits.exposure[c]);
  return limits;
}

// value * scale / 512 for values from 0 on. What would not fit into 32 bits ends far above every limit anyway.
inline int32_t Scaled(int32_t value, int32_t scale, int32_t most) { return std::min(value, most) * scale >> 9; }
// For a scale of 1024 this is 2097151, whose product 2147482624 just fits. A scale of 0 is taken
// as 1 to avoid dividing by it.
inline int32_t MostToScale(int32_t scale) { return INT32_MAX / std::max(scale, 1); }

// Calls work(channel, gained) for each of the three; gained(value, limit, i) balances values from 0 to 2^18 of pixel i.
template <class Work>
void ForChannelGains(const ZelRawRecipeKernelParams& p, const Place& at, Work&& work) {
  // Filled only when gains really change something. The branches below that read it are reached in
  // just those cases.
  Block::Values whiteness;
  if (p.gainUse == RawGainUse::Gain || (p.gainUse == RawGainUse::Ratio && p.gains != p.divisors))
    for (int32_t i = 0; i < at.count; ++i)
      whiteness[i] = p.white.Whiteness<int32_t>(at.in[0][i], at.in[1][i], at.in[2][i]);
  for (size_t c = 0; c < 3; ++c) {
    // Each case passes its own function, so the choice is made once a channel and not for each
    // pixel. Here the limit is ignored as well: data without gains pass as they are.
    if (p.gainUse == RawGainUse::None)
      work(c, [](int32_t value, int32_t, int32_t) { return value; });
    else if (p.gainUse == RawGainUse::Gain)
      work(c,
           [&whiteness, own = p.gains[c], toGreen = p.gains[1] - p.gains[c]](int32_t value, int32_t limit, int32_t i) {
             // The whiter the pixel, the closer its gain comes to that of green. With 2000 for the
             // channel and 1024 for green, half whiteness gives 2000 - 488 = 1512. The product
             // needs all 32 bits without a sign: 2^18 * 16383 is just below 2^32.
             const auto gain = static_cast<uint32_t>(own + (toGreen * whiteness[i] >> kWhitenessBits));
             return std::min(static_cast<int32_t>(static_cast<uint32_t>(value) * gain >> 10), limit);
           });
    else if (p.gains[c] == p.divisors[c] && p.gains[1] == p.divisors[1])
      work(c, [](int32_t value, int32_t limit, int32_t) { return std::min(value, limit); });
    else {
      // Exact without a division: half a unit keeps the quotient further from a whole number than rounding reaches.
      const double ratio = 1.0 * p.gains[c] / p.divisors[c];
      const double toGreen = (1.0 * p.gains[1] / p.divisors[1] - ratio) / (1 << kWhitenessBits);
      work(c, [&whiteness, ratio, toGreen, half = 0.5 / p.divisors[c]](int32_t value, int32_t limit, int32_t i) {
        // The cap at 1e9 comes before the cast, as a double beyond 32 bits has no defined integer
        // value.
        return std::min(static_cast<int32_t>(std::min(value * (ratio + toGreen * whiteness[i]) + half, 1e9)), limit);
      });
    }
  }
}

// White balance and exposure alone, straight into the picture.
inline void WriteBalanced(const ZelRawRecipeKernelParams& p, const Block& b, const Place& at) {
  const int32_t scale = p.scale, most = MostToScale(scale);
  ForChannelGains(p, at, [&](size_t c, auto gained) {
    for (int32_t i = 0; i < at.count; ++i) {
      // The data are not doubled here as they are in Balance, because this result goes straight
      // into the 16-bit picture.
      const int32_t value = gained(at.in[c][i], b.clipWhiteBalance[i], i);
      at.out[c][i] = static_cast<uint16_t>(std::min(Scaled(value, scale, most), 65535));
    }
  });
}

inline void Balance(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const int32_t scale = p.scale, most = MostToScale(scale);
  ForChannelGains(p, at, [&](size_t c, auto gained) {
    for (int32_t i = 0; i < at.count; ++i) {
      // Doubled to reach the scale of the limits and the tone tables. JoinLuminance doubles its
      // channels too, so both paths can share the same scale.
      const int32_t value = gained(2 * at.in[c][i], b.clipWhiteBalance[i], i);
      b.balanced[c][i] = std::min(Scaled(value, scale, most), b.capBalanced[i]);
    }
  });
}

inline void FillLevelFade(const ZelRawRecipeKernelParams& p, Block& b, int32_t count) {
  // The entries for a dark grey pixel: 0 in the two one-sided tables and 1023, the middle, in the
  // two-sided one.
  std::fill_n(b.fade, count, std::min({p.luminanceLimit[0], p.greenRedLimit[1023], p.greenBlueLimit[0]}));
}

// Most blocks of a photo lie where the tables are still level.
inline void LookUpFade(const ZelRawRecipeKernelParams& p, Block& b, int32_t count) {
  // Ranges in which each table still has its first or middle entry, as found by
  // ZelFindLevelLimits. They have to be found again whenever a table changes.
  const auto [levels, greenRedFrom, greenRedTo, greenBlues] = p.levelLimits;
  // The tests are collected without branches so that the loop can run in vectors. A single pixel
  // outside the ranges sends the whole block through the tables.
  int32_t beyond = 0;
  for (int32_t i = 0; i < count; ++i)
    beyond |= (b.level[i] >= levels) | (b.greenRed[i] < greenRedFrom) | (b.greenRed[i] >= greenRedTo) |
              (b.greenBlue[i] >= greenBlues);
  if (!beyond) return FillLevelFade(p, b, count);

  // LookUp replaces the places by the entries found there, so afterwards the three arrays hold
  // strengths, and the smallest one decides.
  LookUp(p.luminanceLimit, b.level, count);
  LookUp(p.greenRedLimit, b.greenRed, count);
  LookUp(p.greenBlueLimit, b.greenBlue, count);
  for (int32_t i = 0; i < count; ++i) {
    const int32_t byLevel = b.level[i], byRed = b.greenRed[i], byBlue = b.greenBlue[i];
    b.fade[i] = std::min(std::min(byLevel, byRed), byBlue);
  }
}

// How bright and how colourful each pixel is, as places in the tables that limit its colour.
template <bool kDown>
void FindFade(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const int32_t percent = p.exposurePercent, gain = p.exposureGain, n = at.count;
  // Where all tables are level the colours need no look at the pixels, unless dark ones are
  // treated apart below.
  if (p.levelLimits.everywhere() && !p.darkChroma) return FillLevelFade(p, b, n);
  const auto exposed = [&](size_t c, int32_t i, int32_t value) {
    // 1024 is unity. The limit comes after the gain, so a darker exposure is cut later in the
    // light.
    return std::min(value * gain >> 10, b.clipExposure[c][i]);
  };
  for (size_t c = 0; c < 3; ++c) {
    // The usual 100 percent gets a loop without the division.
    if (percent == 100)
      for (int32_t i = 0; i < n; ++i) b.c[c][i] = exposed(c, i, b.balanced[c][i]);
    else
      for (int32_t i = 0; i < n; ++i) b.c[c][i] = exposed(c, i, b.balanced[c][i] * percent / 100);
  }
  for (int32_t i = 0; i < n; ++i) {
    const int32_t red = b.c[0][i], green = b.c[1][i], blue = b.c[2][i];
    // A weighted mean divided by 32: three channels of 32767 add up to 131068, which gives 1023,
    // the last place.
    b.level[i] = Limit((green + 2 * blue + red) >> 7, 0, 1023);
    // Red and green may differ either way, so the place is moved by 1023: green ahead by 3200
    // gives 100 and lands at 1123. For blue below, only green ahead of blue counts and the rest
    // ends at 0.
    b.greenRed[i] = Limit(Divide<kDown>(green - red, 5), -1023, 1023) + 1023;
    b.greenBlue[i] = Limit(Divide<kDown>(green - blue, 5), 0, 1023);
  }
  // For these models the weakest weighted channel takes the place of the mean, so a strongly
  // coloured pixel counts as darker. 1024 is a weight of 1.
  if (p.indexByMinimum) {
    const auto [wr, wg, wb] = p.minimumWeights;
    for (int32_t i = 0; i < n; ++i) {
      const int32_t red = b.c[0][i] * wr / 1024, green = b.c[1][i] * wg / 1024, blue = b.c[2][i] * wb / 1024;
      b.level[i] = Limit(std::min(std::min(red, green), blue) / 32, 0, 1023);
    }
  }
  LookUpFade(p, b, n);
  if (!p.darkChroma) return;
  for (int32_t i = 0; i < n; ++i) {
    // At a gain of 1024 this is the same scale as the level above. The modes overwrite the fade of
    // the darkest pixels: q = 4 gives 640 in mode 1, 256 in mode 3 and 768 in mode 255, and each
    // rises to meet 1024 where its range ends.
    const int32_t q = ((b.c[1][i] + 2 * b.c[2][i] + b.c[0][i]) >> 5) * gain >> 12;
    if (p.darkChromaMode == 1 && q < 16) b.fade[i] = (q + 16) * 32;
    if (p.darkChromaMode == 3 && q < 16) b.fade[i] = q * 64;
    if (p.darkChromaMode == 255 && q < 8) b.fade[i] = (q + 8) * 64;
  }
}

// The channels of the data with the colours as they are and the luminance of its own plane, doubled.
template <bool kDown>
void JoinLuminance(Block& b, const Place& at) {
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t red = at.in[0][i], green = at.in[1][i], blue = at.in[2][i], y = at.luminance[i];
    // Colour comes from the three channels and brightness from the luminance plane. Both
    // conversions work in units of 1/4096, so differences are divided before the second one and
    // 2048 rounds its result.
    const auto [u, v] = DifferencesTimes4096(red, green, blue);
    const auto colour = ColoursTimes4096(y, Divide<kDown>(u, 12), Divide<kDown>(v, 12));
    // Values below 0 end at 0 in all that follows, so that their rounding does not matter.
    for (size_t c = 0; c < 3; ++c) b.c[c][i] = std::max(2 * ((colour[c] + 2048) >> 12), 0);
  }
}

// Ends what filled the sensor, and not yet what lies above the levels: the gains may bring that back.
inline void BalanceJoined(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const int32_t scale = p.scale, most = MostToScale(scale);
  ForChannelGains(p, at, [&](size_t c, auto gained) {
    for (int32_t i = 0; i < at.count; ++i) {
      // The limit is at least 32767 even where the rebuilt cap is lower, for that cap follows only
      // in LimitRebuilt, after the gain plane.
      const int32_t value = gained(b.c[c][i], std::max(b.capRebuilt[i], 32767), i);
      b.c[c][i] = std::min(Scaled(value, scale, most), kRawLevels - 1);
    }
  });
}

template <bool kDown>
void ApplyGainPlane(Block& b, const Place& at) {
  // A picture without this plane, or a row below its end, keeps its values.
  if (!at.gain) return;
  const auto gained = [](int32_t value, uint32_t gain) {
    if (!kDown) return static_cast<int32_t>(Divide<kDown>(int64_t{value} * gain, 14));
    // In two parts, so that vectors need no 64 bits.
    return static_cast<int32_t>(static_cast<uint32_t>(value >> 14) * gain + ((value & 16383) * gain >> 14));
  };
  for (auto& channel : b.c)
    for (int32_t i = 0; i < at.count; ++i) channel[i] = gained(channel[i], at.gain[i]);
}

inline void SubtractOffsets(Block& b, const Place& at) {
  // The first pointer answers for all three, so the offset planes have to come together and with
  // the same height.
  if (!at.offset[0]) return;
  for (size_t c = 0; c < 3; ++c)
    for (int32_t i = 0; i < at.count; ++i) b.c[c][i] -= at.offset[c][i];
}

// From here on the values of the first pass lie within the rebuilt cap; offsets subtracted later
// may take them below 0 again.
inline void LimitRebuilt(Block& b, const Place& at) {
  for (auto& channel : b.c)
    for (int32_t i = 0; i < at.count; ++i) channel[i] = Limit(std::min(channel[i], b.capRebuilt[i]), 0, kRawLevels - 1);
}

// The luminance of the developed pixel, through the first tone curve.
inline void DevelopLuminance(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  // The values become places in the tone table, and the offsets may have made them negative.
  for (auto& channel : b.c)
    for (int32_t i = 0; i < at.count; ++i) channel[i] = Limit(channel[i], 0, kRawLevels);
  for (auto& channel : b.c) LookUp(p.firstTone->data(), channel, at.count);
  // Weights in units of 1/4096, with 2048 to round.
  const auto [red, green, blue] = p.luminance;
  for (int32_t i = 0; i < at.count; ++i)
    b.luminance[i] = std::min((red * b.c[0][i] + green * b.c[1][i] + blue * b.c[2][i] + 2048) >> 12, 65535);
  if (at.detail)
    for (int32_t i = 0; i < at.count; ++i) b.luminance[i] += 4 * at.detail[i];
  // Detail has a sign and may push the sum past either end. SuppressHighlights uses the upper
  // eight bits as a place in a table of 256, so the range must hold.
  for (int32_t i = 0; i < at.count; ++i) b.luminance[i] = Limit(b.luminance[i], 0, 65535);
}

// The channels again, from the balanced ones, with as much colour as may stay.
template <bool kDown>
void FadeColours(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const int32_t termCap = p.chromaTermCap;
  const int32_t rr = p.redFromRed, rb = p.redFromBlue, br = p.blueFromRed, bb = p.blueFromBlue;
  const int32_t redUp = p.redGainPositive, redDown = p.redGainNegative;
  const int32_t blueUp = p.blueGainPositive, blueDown = p.blueGainNegative;
  const auto [wr, wg, wb] = p.base;
  for (int32_t i = 0; i < at.count; ++i) {
    // The caps apply to the balanced channels before differences are taken, so a clipped pixel
    // loses its false colour here.
    const int32_t red = std::min(b.balanced[0][i], b.capChroma[0][i]);
    const int32_t green = std::min(b.balanced[1][i], b.capChroma[1][i]);
    const int32_t blue = std::min(b.balanced[2][i], b.capChroma[2][i]);
    const int32_t dr = red - green, db = blue - green;
    const int32_t c1 = Limit(Divide<kDown>(rb * db + rr * dr, 10), -kRawLevels, kRawLevels);
    const int32_t c2 = Limit(Divide<kDown>(bb * db + br * dr, 10), -kRawLevels, kRawLevels);
    // The fade has 1024 as unity and the gain 128: a difference of 1000 with a fade of 512 becomes
    // 500, and a gain of 192 makes it 750. Positive differences have a gain of their own; 0 goes
    // with the negative ones.
    const int32_t t1 = Divide<kDown>(Divide<kDown>(b.fade[i] * c1, 10) * (c1 < 1 ? redDown : redUp), 7);
    const int32_t t2 = Divide<kDown>(Divide<kDown>(b.fade[i] * c2, 10) * (c2 < 1 ? blueDown : blueUp), 7);
    const int32_t base = Divide<kDown>(wg * green + wb * blue + wr * red, 10);
    // Only the upper side of a colour term is capped; negative ones were limited with c1 and c2.
    const int32_t newBlue = std::min(t2, termCap) + base, newRed = std::min(t1, termCap) + base;
    b.c[0][i] = newRed;
    // Green is what is left so that the weighted sum of the three stays at the base. With a base
    // of 1000, blue 1000 and red 1200, green becomes 900; where red and blue equal the base, green
    // does too.
    b.c[1][i] = Divide<kDown>(1536 * (9 * base - newBlue) - 4096 * newRed, 13);
    b.c[2][i] = newBlue;
  }
}

// Both signs are kept, because the second tone curve can mirror negative values.
inline void LimitFaded(Block& b, const Place& at) {
  for (auto& channel : b.c)
    for (int32_t i = 0; i < at.count; ++i) channel[i] = Limit(channel[i], 1 - kRawLevels, kRawLevels - 1);
}

inline void ApplySecondTone(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  const int32_t* tone = p.secondTone->data();
  const int32_t zero = 2 * tone[0];
  // Mirrored inputs may be negative and go through the curve by their magnitude; otherwise all
  // below 0 ends at 0.
  const bool mirrored = p.chromaByMagnitude || p.addToneOffsets;
  // The cap of the settings holds except where toneOffsets alone ask for mirroring; there the
  // whole table is open.
  const int32_t cap = Limit(p.chromaByMagnitude || !mirrored ? p.toneInputCap : kRawLevels, 0, kRawLevels);
  const int32_t lowest = mirrored ? -kRawLevels : 0;
  // Magnitudes get an array of their own, as b.c must keep the sign until after the look-up.
  alignas(64) Block::Values found[3];
  for (size_t c = 0; c < 3; ++c) {
    const int32_t offset = p.addToneOffsets ? p.toneOffsets[c] : 0;
    for (int32_t i = 0; i < at.count; ++i) {
      b.c[c][i] = Limit(b.c[c][i] + offset, lowest, cap);
      found[c][i] = std::abs(b.c[c][i]);
    }
  }
  for (auto& channel : found) LookUp(tone, channel, at.count);
  // The curve is mirrored about its first entry, so it has no step at 0: with tone[0] = 100 and an
  // entry of 700, the negative input gives 200 - 700 = -500.
  for (size_t c = 0; c < 3; ++c)
    for (int32_t i = 0; i < at.count; ++i) b.c[c][i] = b.c[c][i] < 0 ? zero - found[c][i] : found[c][i];
}

template <bool kDown>
void TakeDifferences(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t red = b.c[0][i], green = b.c[1][i], blue = b.c[2][i];
    // The factors of each difference add up to 0, so a grey pixel gives exactly 0 in both.
    b.u[i] = Divide<kDown>(2048 * blue - 1360 * green - 688 * red, 12);
    b.v[i] = Limit(Divide<kDown>(2048 * red - 1712 * green - 336 * blue, 12), -32768, 32767);
  }
  // Nine eighths, so 800 becomes 900. This comes before u is limited to 16 bits; v has no boost
  // and is limited at once.
  if (p.boostU)
    for (int32_t i = 0; i < at.count; ++i) b.u[i] = Divide<kDown>(b.u[i] * 9, 3);
  for (int32_t i = 0; i < at.count; ++i) b.u[i] = Limit(b.u[i], -32768, 32767);
}

// Both differences by one gain, which the larger one finds in the table. 1 << kUnity leaves them as they are.
template <bool kDown, int kUnity>
void GainChroma(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  int32_t larger[kBlock], gain[kBlock];
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t u = b.u[i], v = b.v[i];
    // The one with the larger magnitude, with its sign, since the table has separate halves for
    // both signs. On a tie u decides.
    larger[i] = std::abs(u) < std::abs(v) ? v : u;
    gain[i] = larger[i] + 32768;
  }
  LookUp(p.chroma, gain, at.count);
  if (p.saturation) {
    for (int32_t i = 0; i < at.count; ++i) {
      // The gain was looked up before the saturation changes the differences; CurveLargerChroma
      // does it the other way round. The minimum is for -32768, whose magnitude is one past the
      // table.
      const int32_t s = p.saturation[std::min(std::abs(larger[i]), 32767)];
      b.u[i] = Divide<kDown>(s * b.u[i], 7), b.v[i] = Divide<kDown>(s * b.v[i], 7);
    }
  }
  for (int32_t i = 0; i < at.count; ++i) {
    b.u[i] = Divide<kDown>(gain[i] * b.u[i], kUnity);
    b.v[i] = Divide<kDown>(gain[i] * b.v[i], kUnity);
  }
}

// The larger difference passes the curve, the other keeps its ratio to it.
template <bool kDown>
void CurveLargerChroma(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  if (p.saturation) {
    for (int32_t i = 0; i < at.count; ++i) {
      const int32_t s = p.saturation[std::min(std::max(std::abs(b.u[i]), std::abs(b.v[i])), 32767)];
      b.u[i] = Divide<kDown>(s * b.u[i], 7), b.v[i] = Divide<kDown>(s * b.v[i], 7);
    }
  }
  int32_t larger[kBlock], curved[kBlock];
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t u = b.u[i], v = b.v[i];
    larger[i] = std::abs(u) < std::abs(v) ? v : u;
    // Saturation may have taken the value out of 16 bits, so it is limited again before it becomes
    // a place from 0 to 65535.
    curved[i] = Limit(larger[i], -32768, 32767) + 32768;
  }
  LookUp(p.chroma, curved, at.count);
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t u = b.u[i], v = b.v[i], other = std::abs(u) < std::abs(v) ? u : v;
    // The larger one is 0 only if both are, and then 1 keeps the division defined.
    const double divisor = larger[i] == 0 ? 1 : larger[i];
    // With u = 400, v = -100 and a curved value of 300, v becomes -75. The product is taken in
    // floating point as it may not fit into 32 bits.
    const auto kept = static_cast<int32_t>(static_cast<double>(other) * curved[i] / divisor);
    b.u[i] = std::abs(u) < std::abs(v) ? kept : curved[i];
    b.v[i] = std::abs(u) < std::abs(v) ? curved[i] : kept;
  }
}

inline void CurveEachChroma(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  // The pointer stands at the middle of the table, so differences from -32768 to 32767 serve as
  // places directly. TakeDifferences has limited them to that range.
  const int32_t* table = p.chroma + 32768;
  for (int32_t i = 0; i < at.count; ++i) b.u[i] = table[b.u[i]], b.v[i] = table[b.v[i]];
}

template <bool kDown>
void CrossChroma(const ZelRawRecipeKernelParams& p, Block& b, const Place& at, int bits) {
  const int32_t ku = p.crossU, kv = p.crossV, xu = p.crossNegativeU, xv = p.crossNegativeV;
  for (int32_t i = 0; i < at.count; ++i) {
    // Both old values are read first, so that the new u does not leak into v.
    const int32_t u = b.u[i], v = b.v[i];
    // With 11 bits 2048 is unity. For v = -200, ku = 100 and xv = 412 the factor is 512, a
    // quarter, and u changes by -50. The second term counts only where the other difference is not
    // positive.
    b.u[i] = Limit(u + Divide<kDown>(v * (ku + (v < 1 ? xv : 0)), bits), -32768, 32767);
    b.v[i] = Limit(v + Divide<kDown>(u * (kv + (u < 1 ? xu : 0)), bits), -32768, 32767);
  }
}

inline void SuppressHighlights(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  // Needs both tables; with either one missing the luminance stays as developed.
  if (!p.suppressionU || !p.suppressionV) return;
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t y = b.luminance[i], place = y >> 8;
    // Only colour above the threshold counts: 500 beyond it with an entry of 256 takes 125 off the
    // luminance. The brightness before any change chooses the entry for both terms.
    const int32_t byV = std::max(b.v[i] - p.suppressionFromV, 0) * p.suppressionV[place] >> 10;
    const int32_t byU = std::max(b.u[i] - p.suppressionFromU, 0) * p.suppressionU[place] >> 10;
    b.luminance[i] = std::max(y - byV - byU, 0);
  }
}

inline void WriteColours(const Block& b, const Place& at) {
  // Values below 0 become 0, however they are rounded.
  for (int32_t i = 0; i < at.count; ++i) {
    // Joins the luminance of the first pass with the differences of the second; this is where the
    // two paths meet.
    const auto colour = ColoursTimes4096(b.luminance[i], b.u[i], b.v[i]);
    for (size_t c = 0; c < 3; ++c) at.out[c][i] = Clamp16((colour[c] + 2048) >> 12);
  }
}

// Calls work(block, place) for all pixels of the area, with the limits of their place.
template <class Work>
void ForBlocks(const ZelRawRecipeKernelParams& p, const ZelRawRecipePlanes& planes, const Rect& area, int32_t begin,
               int32_t end, int32_t group, Work&& work) {
  alignas(64) Block block;
  // Without a blend or a table, one fill of the whole block serves all rows and blocks, since no
  // stage changes the limits.
  const bool radial = group > 0 && p.radial.blend != 0 && p.radial.gains;
  if (!radial) FillLimits(block, 0, kBlock, p.limits);
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    for (int32_t x = begin; x < end; x += kBlock) {
      // The last block of a row may be shorter than kBlock.
      const Place place(planes, x, y, std::min(kBlock, end - x));
      // A group shares the limits of its first column: with groups of 8, a full block needs 16
      // roots instead of 128. The group must be the one that the kernel's rounding is made for.
      if (radial)
        for (int32_t i = 0; i < place.count; i += group)
          FillLimits(block, i, std::min(i + group, kBlock), RadialLimits(p, x + i, y));
      // Fetches the same columns of the next row while this one is worked on. The test keeps the
      // place from pointing below the planes.
      if (y + 1 < planes.luminance.height()) Place(planes, x, y + 1, place.count).Prefetch();
      work(block, place);
    }
  }
}

}  // namespace zel::recipe
