// A picture turned by any angle.
#include <algorithm>
#include <cmath>

#include "base/vectorised.h"
#include "image/image.h"
#include "image/rotate_plane.h"
#include "image/rows.h"

namespace {

// As exact as sizes in stored settings were computed with.
constexpr double kPi = 3.141592653;

struct Turn {
  double c, s;
  int32_t centreX, centreY;               // of the valid rectangle
  int32_t validX, validY, width, height;  // the valid rectangle
  int32_t minX, minY;                     // where the turned frame begins
};

struct Planes {
  const uint8_t* in[4];
  uint8_t* out[4];
  size_t inRow, outRow;
  int32_t count, width;
};

// One row of the turned picture. Weights are whole hundredths; neighbours outside the source count as 0.
template <class T>
ZEL_VECTORISED void TurnRow(const Turn& turn, const Planes& planes, int32_t row) {
  const double y = turn.minY + row - turn.centreY;
  const double startX = -y * turn.s + turn.centreX, startY = y * turn.c + turn.centreY;
  // Columns whose place in the source can lie within -1 .. size; one more on both sides is tested below.
  double first = 0, last = planes.width - 1;
  auto narrow = [&](double start, double step, double size) {
    const double offset = turn.minX - turn.centreX;
    if (std::fabs(step) < 1e-9) return;
    const double a = (-1 - start) / step - offset, b = (size - start) / step - offset;
    first = std::max(first, std::floor(std::min(a, b)) - 1);
    last = std::min(last, std::ceil(std::max(a, b)) + 1);
  };
  narrow(startX, turn.c, turn.width);
  narrow(startY, turn.s, turn.height);
  for (auto column = static_cast<int32_t>(std::min(first, 2e9)); column <= last; ++column) {
    const double x = turn.minX + column - turn.centreX;
    const double sourceX = x * turn.c + startX, sourceY = x * turn.s + startY;
    const auto x0 = static_cast<int32_t>(std::floor(sourceX)), y0 = static_cast<int32_t>(std::floor(sourceY));
    if (x0 < -1 || x0 >= turn.width || y0 < -1 || y0 >= turn.height) continue;
    const auto wx = static_cast<int32_t>((sourceX - x0) * 100), wy = static_cast<int32_t>((sourceY - y0) * 100);
    const bool left = x0 >= 0, right = x0 + 1 < turn.width, top = y0 >= 0, bottom = y0 + 1 < turn.height;
    const ptrdiff_t place = (turn.validY + y0) * static_cast<ptrdiff_t>(planes.inRow) +
                            (turn.validX + x0) * static_cast<ptrdiff_t>(sizeof(T));
    for (int32_t p = 0; p < planes.count; ++p) {
      const auto* here = reinterpret_cast<const T*>(planes.in[p] + place);
      const auto* below = reinterpret_cast<const T*>(planes.in[p] + place + planes.inRow);
      const int32_t p00 = left && top ? here[0] : 0, p01 = right && top ? here[1] : 0;
      const int32_t p10 = left && bottom ? below[0] : 0, p11 = right && bottom ? below[1] : 0;
      const int32_t value = ((100 - wx) * p00 + wx * p01) * (100 - wy) + ((100 - wx) * p10 + wx * p11) * wy;
      reinterpret_cast<T*>(planes.out[p] + row * planes.outRow)[column] = static_cast<T>(value / 10000);
    }
  }
}

}  // namespace

ZelError CZelImage::CreateRotatedImage(int32_t quarterTurns, double angle, tagZelSize* size, Ref* image) const {
  if (!std::isfinite(angle)) return kZelError_NullPointer;
  return zel::Guarded([&]() -> ZelError {
    if (!IsPlanar() && planeCount != 0) {
      const Ref planar = Duplicate();
      zel::Check(planar->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
      return planar->CreateRotatedImage(quarterTurns, angle, size, image);
    }
    // Whole quarters are exact however the angle is split.
    const double total = std::fmod(quarterTurns, 360) + std::fmod(angle, 360);
    const bool exact = std::fmod(total, 90) == 0;
    const double radians = -total * kPi / 180, c = std::cos(radians), s = std::sin(radians);
    const auto vw = static_cast<int32_t>(ValidWidth()), vh = static_cast<int32_t>(ValidHeight());
    const tagZelSize newSize{zel::ToInt<uint32_t>(std::fabs(vw * c) + std::fabs(vh * s) + 0.5),
                             zel::ToInt<uint32_t>(std::fabs(vw * s) + std::fabs(vh * c) + 0.5)};
    if (!exact && (channels < 3 || planeCount == 0)) return kZelError_NullPointer;

    const Ref turned = exact ? CreateUncleared(newSize, colorModel, kZelPixelOrder_Planar, true, bitsPerSample)
                             : Create(newSize, colorModel, kZelPixelOrder_Planar, true, bitsPerSample);
    turned->CopyAttributes(*this);
    turned->SetValidRect(0, 0, newSize.width, newSize.height);
    const auto vx = static_cast<int32_t>(ValidX()), vy = static_cast<int32_t>(ValidY());
    if (exact) {
      const auto code = (static_cast<int32_t>(total) % 360 + 360) % 360;
      for (uint32_t p = 0; p < planeCount; ++p) {
        if (!planes[p]) return kZelError_NullPointer;
        const tagZelSize validSize{ValidWidth(), ValidHeight()};
        zel::Check(ZelRotatePlaneRightAngle({planes[p], rowBytes, validSize, {vx, vy}},
                                            {turned->planes[p], turned->rowBytes, newSize, {0, 0}}, code,
                                            bitsPerSample / 8));
      }
    } else {
      Turn turn{c, s, vw / 2, vh / 2, vx, vy, vw, vh, INT32_MAX, INT32_MAX};
      for (const auto& [x, y] : {std::pair{-turn.centreX, -turn.centreY},
                                 {vw - turn.centreX, -turn.centreY},
                                 {vw - turn.centreX, vh - turn.centreY},
                                 {-turn.centreX, vh - turn.centreY}}) {
        turn.minX = std::min(turn.minX, zel::ToInt(x * c - y * s + turn.centreX));
        turn.minY = std::min(turn.minY, zel::ToInt(x * s + y * c + turn.centreY));
      }
      Planes rows{
          {}, {}, rowBytes, turned->rowBytes, static_cast<int32_t>(planeCount), static_cast<int32_t>(newSize.width)};
      for (uint32_t p = 0; p < planeCount; ++p) {
        if (!planes[p]) return kZelError_NullPointer;
        rows.in[p] = planes[p], rows.out[p] = turned->planes[p];
      }
      zel::Check(zel::ForRows(*turned, [&](int32_t begin, int32_t end) {
        for (int32_t y = begin; y < end; ++y)
          bitsPerSample == 8 ? TurnRow<uint8_t>(turn, rows, y) : TurnRow<uint16_t>(turn, rows, y);
      }));
    }
    if (size) *size = newSize;
    if (image) *image = turned;
    return kZelError_None;
  });
}
