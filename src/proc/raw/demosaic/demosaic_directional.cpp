#include "proc/raw/demosaic/demosaic_directional.h"

#include <algorithm>
#include <array>

#include "base/scratch.h"
#include "base/vectorised.h"

// Rows are taken apart into their even and odd columns, because every other sample has the same colour: in even rows
// the green samples lie in even columns and red ones in odd, in odd rows blue ones lie in even columns and green ones
// in odd. Entry k of such a half row stands for columns 2k and 2k + 1. All arithmetic fits into 16 bits, which doubles
// the speed.

namespace zel {
namespace {

constexpr int32_t kTile = 512;  // entries of a half row that are worked on at once: all buffers stay in the cache
constexpr int32_t kBorder = 8;  // entries around them that the filters reach
constexpr int32_t kEntries = kTile + 2 * kBorder;
constexpr int32_t kRing = 8;   // rows that are kept
constexpr int32_t kReach = 5;  // rows that a row of the result depends on, above and below
constexpr int32_t kHighest = 32767;

template <class T>
struct RowRing {
  alignas(64) T rows[kRing][(kEntries + 31) / 32 * 32];
  // Entry 0 is the first one of the tile.
  T* operator[](int32_t y) { return rows[y & (kRing - 1)] + kBorder; }
};

struct Buffers {
  RowRing<int16_t> even, odd;                  // samples of the mosaic
  RowRing<int16_t> greenAcross, greenDown;     // both guesses of green where red or blue was measured
  RowRing<int16_t> colourAcross, colourDown;   // the measured colour less each guess
  RowRing<uint16_t> changeAcross, changeDown;  // how that varies along the row, and from the row two above
  RowRing<int16_t> green;                      // the guess that was chosen
  RowRing<uint16_t> colour;                    // the measured colour less that, plus 32768
};

inline int16_t Mean(int16_t a, int16_t b) {
  return static_cast<int16_t>((static_cast<uint16_t>(a) + static_cast<uint16_t>(b) + 1) >> 1);
}
inline uint16_t Mean(uint16_t a, uint16_t b) { return static_cast<uint16_t>((a + b + 1) >> 1); }

// value + change, kept between 0 and kHighest.
inline int16_t AddWithin(int16_t value, int16_t change) {
  const auto least = static_cast<int16_t>(-value), most = static_cast<int16_t>(kHighest - value);
  const int16_t raised = change > least ? change : least;
  const int16_t limited = raised < most ? raised : most;
  return static_cast<int16_t>(value + limited);
}

// Far differences count alike; so the weighted sums below fit into 16 bits.
inline uint16_t Change(int16_t a, int16_t b) {
  const int16_t high = a > b ? a : b, low = a > b ? b : a;
  const auto difference = static_cast<uint16_t>(static_cast<uint16_t>(high) - static_cast<uint16_t>(low));
  return difference < 5461 ? difference : uint16_t{5461};
}

inline void LoadRow(Plane<const int16_t> mosaic, int32_t y, int32_t first, int16_t* even, int16_t* odd) {
  const int16_t* row = mosaic.MirroredRow(y);
  const int32_t width = mosaic.width();
  const int32_t begin = std::max(-kBorder, -first);
  const int32_t end = std::max(begin, std::min(kTile + kBorder, width / 2 - first));
  const int16_t* from = row + 2 * (first + begin);
  for (int32_t k = 0; k < end - begin; ++k) {
    const int16_t a = from[2 * k], b = from[2 * k + 1];
    even[begin + k] = a > 0 ? a : int16_t{0};
    odd[begin + k] = b > 0 ? b : int16_t{0};
  }
  const auto mirrored = [&](int32_t k) {
    even[k] = std::max(row[MirrorIndex(2 * (first + k), width)], int16_t{0});
    odd[k] = std::max(row[MirrorIndex(2 * (first + k) + 1, width)], int16_t{0});
  };
  for (int32_t k = -kBorder; k < begin; ++k) mirrored(k);
  for (int32_t k = end; k < kTile + kBorder; ++k) mirrored(k);
}

// Both guesses of green in row y, from its neighbours and how the measured colour bends between its own.
inline void GuessGreen(Buffers& b, int32_t y) {
  const bool odd = y & 1;
  RowRing<int16_t>&own = odd ? b.even : b.odd, &green = odd ? b.odd : b.even;
  const int16_t *const c = own[y], *const up2 = own[y - 2], *const down2 = own[y + 2];
  const int16_t *const left = green[y] - (odd ? 1 : 0), *const right = left + 1;
  const int16_t *const up = own[y - 1], *const down = own[y + 1];  // there, these columns are green
  int16_t *const across = b.greenAcross[y], *const along = b.greenDown[y];
  int16_t *const colourAcross = b.colourAcross[y], *const colourDown = b.colourDown[y];
#pragma GCC ivdep
  for (int32_t k = 1 - kBorder; k < kTile + kBorder - 1; ++k) {
    const auto bendAcross = static_cast<int16_t>(static_cast<int16_t>(c[k] - Mean(c[k - 1], c[k + 1])) >> 1);
    const auto bendDown = static_cast<int16_t>(static_cast<int16_t>(c[k] - Mean(up2[k], down2[k])) >> 1);
    const int16_t a = AddWithin(Mean(left[k], right[k]), bendAcross);
    const int16_t d = AddWithin(Mean(up[k], down[k]), bendDown);
    across[k] = a;
    along[k] = d;
    colourAcross[k] = static_cast<int16_t>(c[k] - a);
    colourDown[k] = static_cast<int16_t>(c[k] - d);
  }
  uint16_t *const changeAcross = b.changeAcross[y], *const changeDown = b.changeDown[y - 2];
  const int16_t* const above = b.colourDown[y - 2];
#pragma GCC ivdep
  for (int32_t k = 1 - kBorder; k < kTile + kBorder - 2; ++k) {
    changeAcross[k] = Change(colourAcross[k], colourAcross[k + 1]);
    changeDown[k] = Change(above[k], colourDown[k]);
  }
}

// Takes the guess along which the difference of colours changes least around the sample.
inline void ChooseGreen(Buffers& b, int32_t y) {
  const int32_t shift = y & 1 ? -1 : 0;  // where the samples of the rows between stand
  const uint16_t *const a0 = b.changeAcross[y], *const a1 = b.changeAcross[y - 2], *const a2 = b.changeAcross[y + 2];
  const uint16_t *const a3 = b.changeAcross[y - 1] + shift, *const a4 = b.changeAcross[y + 1] + shift;
  const uint16_t *const d0 = b.changeDown[y], *const d1 = b.changeDown[y - 2], *const d2 = b.changeDown[y - 1] + shift;
  const int16_t* const own = (y & 1 ? b.even : b.odd)[y];
  const int16_t *const across = b.greenAcross[y], *const down = b.greenDown[y];
  int16_t* const green = b.green[y];
  uint16_t* const colour = b.colour[y];
#pragma GCC ivdep
  for (int32_t k = 3 - kBorder; k < kTile + kBorder - 4; ++k) {
    const auto middleAcross = static_cast<uint16_t>(a0[k - 1] + a0[k]);
    const auto changeAcross =
        static_cast<uint16_t>(3 * middleAcross + a1[k - 1] + a1[k] + a2[k - 1] + a2[k] + a3[k] + a4[k]);
    const auto middleDown = static_cast<uint16_t>(d0[k] + d1[k]);
    const auto changeDown =
        static_cast<uint16_t>(3 * middleDown + d0[k - 1] + d0[k + 1] + d1[k - 1] + d1[k + 1] + d2[k] + d2[k + 1]);
    const int16_t guessAcross = across[k], guessDown = down[k];
    const int16_t g = changeAcross <= changeDown ? guessAcross : guessDown;
    green[k] = g;
    colour[k] = static_cast<uint16_t>(static_cast<uint16_t>(own[k]) - static_cast<uint16_t>(g) + 32768u);
  }
}

inline int16_t Add(int16_t green, uint16_t colour) {
  return AddWithin(green, static_cast<int16_t>(static_cast<uint16_t>(colour - 32768u)));
}
inline uint16_t Luminance(int16_t r, int16_t g, int16_t b) {
  return static_cast<uint16_t>((1224 * r + 2404 * g + 468 * b) >> 12);
}

// `count` pairs of columns of row y from entry k0 on. In even rows green comes first and red was measured.
template <bool Odd>
inline void WriteRow(Buffers& b, int32_t y, int32_t k0, int32_t count, uint16_t* red, uint16_t* green, uint16_t* blue,
                     uint16_t* luminance) {
  const int16_t* const measuredGreen = (Odd ? b.odd : b.even)[y] + k0;
  const int16_t* const own = (Odd ? b.even : b.odd)[y] + k0;
  const int16_t* const chosen = b.green[y] + k0;
  const uint16_t* const near = b.colour[y] + k0 - (Odd ? 0 : 1);
  const uint16_t *const above = b.colour[y - 1] + k0, *const below = b.colour[y + 1] + k0;
  const int32_t side = Odd ? -1 : 0;
  uint16_t *const mine = Odd ? blue : red, *const other = Odd ? red : blue;
  constexpr int kGreen = Odd ? 1 : 0, kColour = 1 - kGreen;
#pragma GCC ivdep
  for (int32_t k = 0; k < count; ++k) {
    const int16_t g = measuredGreen[k], h = chosen[k], c = own[k];
    const int16_t mineHere = Add(g, Mean(near[k], near[k + 1]));
    const int16_t otherHere = Add(g, Mean(above[k], below[k]));
    const int16_t otherThere =
        Add(h, Mean(Mean(above[k + side], above[k + side + 1]), Mean(below[k + side], below[k + side + 1])));
    mine[2 * k + kGreen] = static_cast<uint16_t>(mineHere);
    mine[2 * k + kColour] = static_cast<uint16_t>(c);
    green[2 * k + kGreen] = static_cast<uint16_t>(g);
    green[2 * k + kColour] = static_cast<uint16_t>(h);
    other[2 * k + kGreen] = static_cast<uint16_t>(otherHere);
    other[2 * k + kColour] = static_cast<uint16_t>(otherThere);
    luminance[2 * k + kGreen] = Odd ? Luminance(otherHere, g, mineHere) : Luminance(mineHere, g, otherHere);
    luminance[2 * k + kColour] = Odd ? Luminance(otherThere, h, c) : Luminance(c, h, otherThere);
  }
}

ZEL_VECTORISED void DemosaicTile(Plane<const int16_t> mosaic, Plane<uint16_t> red, Plane<uint16_t> green,
                                 Plane<uint16_t> blue, Plane<uint16_t> luminance, int32_t top, int32_t bottom,
                                 int32_t first, Buffers& b) {
  const int32_t pairs = std::min(kTile, mosaic.width() / 2 - first);
  const bool single = mosaic.width() % 2 && first + kTile > mosaic.width() / 2;
  for (int32_t r = top - kReach; r < bottom + kReach; ++r) {
    LoadRow(mosaic, r, first, b.even[r], b.odd[r]);
    if (r - 2 >= top - 3) GuessGreen(b, r - 2);
    if (r - 4 >= top - 1) ChooseGreen(b, r - 4);
    const int32_t y = r - kReach;
    if (y < top) continue;
    const auto write = [&](int32_t k, int32_t count, uint16_t* to0, uint16_t* to1, uint16_t* to2, uint16_t* to3) {
      if (y & 1)
        WriteRow<true>(b, y, k, count, to0, to1, to2, to3);
      else
        WriteRow<false>(b, y, k, count, to0, to1, to2, to3);
    };
    const int32_t x = 2 * first;
    write(0, pairs, red[y] + x, green[y] + x, blue[y] + x, luminance[y] + x);
    if (single) {  // the last column has no partner
      uint16_t last[4][2];
      write(pairs, 1, last[0], last[1], last[2], last[3]);
      red[y][x + 2 * pairs] = last[0][0], green[y][x + 2 * pairs] = last[1][0];
      blue[y][x + 2 * pairs] = last[2][0], luminance[y][x + 2 * pairs] = last[3][0];
    }
  }
}

}  // namespace

void DemosaicDirectional(Plane<const int16_t> mosaic, const Plane<uint16_t> (&out)[4], int32_t top, int32_t bottom) {
  Scratch<Buffers> scratch;
  Buffers& buffers = *scratch.Get(1);
  const int32_t entries = (mosaic.width() + 1) / 2;
  for (int32_t first = 0; first < entries; first += kTile)
    DemosaicTile(mosaic, out[0], out[1], out[2], out[3], top, bottom, first, buffers);
}

}  // namespace zel
