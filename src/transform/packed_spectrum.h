// Where the spectrum of a real image keeps its values. Half of them are the conjugates of the others, so that they take
// no more floats than the image has: width x height, in every channel.
//
// A row's n values take n floats: value 0, which is real, then the parts of values 1 to pairsOf(n) side by side, and
// for even n value n / 2, which is real again. In an image
//   columns 2k - 1 and 2k hold the complex values of frequency k across, k from 1 to pairsOf(width), in every row;
//   column 0, and for even widths the last, hold their values in that same order from top to bottom: the parts of value
//   k stand in rows 2k - 1 and 2k.
#pragma once

#include <cstdint>

namespace vek {

constexpr int32_t pairsOf(int32_t n) { return (n - 1) / 2; }
constexpr bool endsInReal(int32_t n) { return n % 2 == 0; }

}  // namespace vek
