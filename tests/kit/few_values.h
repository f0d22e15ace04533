#pragma once

#include <cmath>
#include <limits>

#include "kit/picture.h"

namespace kit {

// Random pictures in which many elements are equal or nearly so, or are no numbers.
template <class T>
Picture<T> fewValues(const Shape& shape, int channels, unsigned seed) {
  const T values[4] = {0, 1, (T)(std::is_floating_point_v<T> ? -1.5f : std::numeric_limits<T>::max()),
                       (T)(std::is_floating_point_v<T> ? NAN : std::numeric_limits<T>::min())};
  const auto noise = Picture<uint8_t>::random(shape, channels, seed);
  Picture<T> picture(shape, channels);
  // Mostly 0, so that whole pixels pass, too.
  picture.forEach([&](int x, int y, int c, T& value) {
    const int n = noise(x, y, c);
    value = n < 160 ? T(0) : values[n % 4];
  });
  return picture;
}

}  // namespace kit
