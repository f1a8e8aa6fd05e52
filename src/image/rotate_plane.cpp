/*
 * Copies, half-turns or quarter-turns a plane without looking into its pixels; the pixel size
 * selects an instance of Turn at compile time. Turn cuts the area to what both sides hold, then
 * handles copies and half turns row by row. Quarter turns read along the source's columns, so they
 * go through TurnTile in square tiles that keep the source lines cached from one destination row
 * to the next. Work is split by destination rows, so two ranges never write the same row.
 */
#include "image/rotate_plane.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "base/vectorised.h"
#include "image/rows.h"

namespace {

constexpr int32_t kTile = 64;  // pixels; both tiles stay in the nearest cache

// Serves pixel sizes without an integer type here (3, 6 and 10). A byte array needs no alignment,
// and its size is what lets pointer steps in TurnTile advance by one pixel.
template <int kBytes>
struct Bytes {
  std::array<uint8_t, kBytes> bytes;
};
template <int kBytes>
struct PixelOf {
  using Type = Bytes<kBytes>;
};
template <>
struct PixelOf<1> {
  using Type = uint8_t;
};
template <>
struct PixelOf<2> {
  using Type = uint16_t;
};
template <>
struct PixelOf<4> {
  using Type = uint32_t;
};
template <>
struct PixelOf<8> {
  using Type = uint64_t;
};

// The tile's pixel (i, j) comes from `from` + j pixels + i rows; a negative row step walks upwards.
template <class Pixel>
inline void TurnTile(const uint8_t* from, ptrdiff_t fromRow, ptrdiff_t fromStep, uint8_t* to, ptrdiff_t toRow,
                     int32_t columns, int32_t rows) {
  for (int32_t j = 0; j < rows; ++j) {
    const uint8_t* in = from + j * fromStep;
    auto* out = reinterpret_cast<Pixel*>(to + j * toRow);
    for (int32_t i = 0; i < columns; ++i) std::memcpy(out + i, in + i * fromRow, sizeof(Pixel));
  }
}

#if defined(__GNUC__) && !defined(__clang__) && !defined(ZEL_PLAIN_KERNELS)
// Eight by eight 16-bit pixels through registers: loads and stores of whole lines in place of single pixels.
typedef uint16_t Eight __attribute__((vector_size(16)));
inline void TurnEight(const uint8_t* from, ptrdiff_t fromRow, ptrdiff_t fromStep, uint8_t* to, ptrdiff_t toRow) {
  // fromStep is +2 or -2: lines are loaded from their lower end.
  const bool backwards = fromStep < 0;
  // With a step of -2 the line's eight pixels end at `from`, so the load starts seven pixels, 14
  // bytes, lower. The columns then come out in reverse, which the last loop undoes by storing b[7]
  // first.
  const uint8_t* start = backwards ? from - 14 : from;
  Eight a[8], b[8];
  for (int i = 0; i < 8; ++i) std::memcpy(&a[i], start + i * fromRow, 16);
  const Eight low{0, 8, 1, 9, 2, 10, 3, 11}, high{4, 12, 5, 13, 6, 14, 7, 15};
  for (int i = 0; i < 4; ++i)
    b[2 * i] = __builtin_shuffle(a[i], a[i + 4], low), b[2 * i + 1] = __builtin_shuffle(a[i], a[i + 4], high);
  for (int i = 0; i < 4; ++i)
    a[2 * i] = __builtin_shuffle(b[i], b[i + 4], low), a[2 * i + 1] = __builtin_shuffle(b[i], b[i + 4], high);
  for (int i = 0; i < 4; ++i)
    b[2 * i] = __builtin_shuffle(a[i], a[i + 4], low), b[2 * i + 1] = __builtin_shuffle(a[i], a[i + 4], high);
  for (int j = 0; j < 8; ++j) std::memcpy(to + j * toRow, &b[backwards ? 7 - j : j], 16);
}
template <>
inline void TurnTile<uint16_t>(const uint8_t* from, ptrdiff_t fromRow, ptrdiff_t fromStep, uint8_t* to, ptrdiff_t toRow,
                               int32_t columns, int32_t rows) {
  const int32_t wholeColumns = columns & ~7, wholeRows = rows & ~7;
  // Moves single pixels where no block of eight fits. For 61 columns and 20 rows the blocks cover
  // 56 by 16; the first call takes columns 56 to 60 beside them, the second takes rows 16 to 19 in
  // full width.
  auto rest = [&](int32_t i0, int32_t i1, int32_t j0, int32_t j1) {
    for (int32_t j = j0; j < j1; ++j)
      for (int32_t i = i0; i < i1; ++i) std::memcpy(to + j * toRow + 2 * i, from + j * fromStep + i * fromRow, 2);
  };
  for (int32_t j = 0; j < wholeRows; j += 8)
    for (int32_t i = 0; i < wholeColumns; i += 8)
      TurnEight(from + j * fromStep + i * fromRow, fromRow, fromStep, to + j * toRow + 2 * i, toRow);
  rest(wholeColumns, columns, 0, wholeRows);
  rest(0, columns, wholeRows, rows);
}
#endif

template <int kBytes>
ZelError Turn(const ZelTurnPlane& source, const ZelTurnPlane& destination, int32_t angle) {
  using Pixel = typename PixelOf<kBytes>::Type;
  const bool upright = angle != 90 && angle != 270;
  // Both counts are in the source's directions. A quarter turn lays its width along the
  // destination's height: 300 x 200 into 180 x 320 gives 300 columns and 180 rows.
  const auto columns =
      static_cast<int32_t>(std::min(source.size.width, upright ? destination.size.width : destination.size.height));
  const auto rows =
      static_cast<int32_t>(std::min(source.size.height, upright ? destination.size.height : destination.size.width));
  const auto fromRow = static_cast<ptrdiff_t>(source.rowBytes), toRow = static_cast<ptrdiff_t>(destination.rowBytes);
  const uint8_t* from = source.start + source.origin.y * fromRow + ptrdiff_t{source.origin.x} * kBytes;
  uint8_t* to = destination.start + destination.origin.y * toRow + ptrdiff_t{destination.origin.x} * kBytes;

  const uint64_t bytes = uint64_t(columns) * rows * kBytes;
  if (upright) {
    const auto turnRow = [=](int32_t y) {
      uint8_t* out = to + y * toRow;
      if (angle != 180) return void(std::memcpy(out, from + y * fromRow, size_t{kBytes} * columns));
      const uint8_t* in = from + (rows - 1 - y) * fromRow;
      for (int32_t x = 0; x < columns; ++x) std::memcpy(out + x * kBytes, in + (columns - 1 - x) * kBytes, kBytes);
    };
    zel::ForEachRow(rows, turnRow, zel::RowsFor(bytes));
    return kZelError_None;
  }
  // Destination rows are the source's columns. 90 walks the source upwards, 270 from right to left.
  const uint8_t* corner = angle == 90 ? from + (rows - 1) * fromRow : from + (columns - 1) * ptrdiff_t{kBytes};
  // rowStep leads to the next pixel of a destination row, pixelStep to the next destination row.
  // At 90 the first row reads source column 0 from the bottom up, at 270 the last column from the
  // top down.
  const ptrdiff_t rowStep = angle == 90 ? -fromRow : fromRow, pixelStep = angle == 90 ? kBytes : -kBytes;
  const auto turnTiles = [=](int32_t begin, int32_t end) {
    for (int32_t j = begin; j < end; j += kTile)
      for (int32_t i = 0; i < rows; i += kTile)
        TurnTile<Pixel>(corner + j * pixelStep + i * rowStep, rowStep, pixelStep,
                        to + j * toRow + i * ptrdiff_t{kBytes}, toRow, std::min(kTile, rows - i),
                        std::min(kTile, end - j));
  };
  return zel::ParallelRows(columns, turnTiles, zel::RowsFor(bytes, kTile));
}

}  // namespace

ZelError ZelRotatePlaneRightAngle(const ZelTurnPlane& source, const ZelTurnPlane& destination, int32_t angle,
                                  uint32_t pixelBytes) {
  switch (pixelBytes) {
    case 1:
      return Turn<1>(source, destination, angle);
    case 2:
      return Turn<2>(source, destination, angle);
    case 3:
      return Turn<3>(source, destination, angle);
    case 4:
      return Turn<4>(source, destination, angle);
    case 6:
      return Turn<6>(source, destination, angle);
    case 8:
      return Turn<8>(source, destination, angle);
    case 10:
      return Turn<10>(source, destination, angle);
    default:
      return kZelError_NotSupported;
  }
}
