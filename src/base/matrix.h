// Products of 3 x 3 matrices, stored row by row.
#pragma once

// c = a b; c must not be one of them.
constexpr void MatrixMultiply3x3(const double* a, const double* b, double* c) {
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) c[i * 3 + j] = a[i * 3] * b[j] + a[i * 3 + 1] * b[3 + j] + a[i * 3 + 2] * b[6 + j];
}
