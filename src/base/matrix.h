// Products and inverses of 3 x 3 matrices, stored row by row.
#pragma once

#include <array>
#include <cstddef>
#include <optional>

namespace zel {

// c = a b; c must not be one of them.
constexpr void MatrixMultiply3x3(const double* a, const double* b, double* c) {
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) c[i * 3 + j] = a[i * 3] * b[j] + a[i * 3 + 1] * b[3 + j] + a[i * 3 + 2] * b[6 + j];
}

// Nothing for a matrix that is too flat to be undone.
constexpr std::optional<std::array<double, 9>> MatrixInverse3x3(const std::array<double, 9>& m) {
  const auto cofactor = [&](size_t r, size_t c) {
    const size_t r1 = (r + 1) % 3 * 3, r2 = (r + 2) % 3 * 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
    return m[r1 + c1] * m[r2 + c2] - m[r1 + c2] * m[r2 + c1];
  };
  const double determinant = m[0] * cofactor(0, 0) + m[1] * cofactor(0, 1) + m[2] * cofactor(0, 2);
  if (!(determinant > 1e-6 || determinant < -1e-6)) return {};
  std::array<double, 9> inverse{};
  for (size_t r = 0; r < 3; ++r)
    for (size_t c = 0; c < 3; ++c) inverse[c * 3 + r] = cofactor(r, c) / determinant;
  return inverse;
}

}  // namespace zel
