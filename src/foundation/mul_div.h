// Scales a number without overflow.
#pragma once

// a * b / c for values from 0 on, rounded to the nearest.
constexpr int MulDiv(int a, int b, int c) {
  return static_cast<int>((static_cast<long long>(a) * b + c / 2) / c);
}
