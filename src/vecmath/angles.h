// Sines and cosines on a grid of angles, and the way of large arguments to the grid.
#pragma once

#include "vecmath/exact.h"
#include "vecmath/map_vec.h"

namespace vek {

// --- The grid -------------------------------------------------------------------------------------------------

// Sine and cosine of j / count turns in two parts each. The cosine's head is a power of two near it, so that products
// with it are exact; the sine's tail has the precision of a float.
template <class T, int count>
struct Angles {
  T sinValue[count], sinTail[count], cosHead[count], cosTail[count];
};

enum class Tail { rounded, truncated };

template <class T, int count, Tail tail = Tail::rounded>
consteval Angles<T, count> makeAngles() {
  Angles<T, count> table{};
  for (int j = 0; j < count; ++j) {
    const exact::Real sine = exact::sinOfTurns(j, count), cosine = exact::sinOfTurns(j + count / 4, count);
    // The nearest power of two: by its logarithm for floats, by the difference for doubles.
    const exact::Real squaredRatio = sizeof(T) == 4 ? 0.5 : 0.5625;
    exact::Real head = cosine == 0 ? 0 : cosine < 0 ? -1 : 1;
    while (cosine * cosine < squaredRatio * head * head) head /= 2;
    table.sinValue[j] = (T)sine;
    const exact::Real rest = sine - table.sinValue[j];
    table.sinTail[j] = tail == Tail::truncated ? exact::truncate(rest) : (float)rest;
    table.cosHead[j] = (T)head;
    table.cosTail[j] = (T)(cosine - head);
  }
  return table;
}

// --- 2 / pi ---------------------------------------------------------------------------------------------------

// The bits after the point, 32 a word, behind a word of zeros: enough for the remainder of the largest double.
inline constexpr uint32_t twoOverPi[] = {
    0, 0xA2F9836E, 0x4E441529, 0xFC2757D1, 0xF534DDC0, 0xDB629599, 0x3C439041, 0xFE5163AB,
    0xDEBBC561, 0xB7246E3A, 0x424DD2E0, 0x06492EEA, 0x09D1921C, 0xFE1DEB1C, 0xB129A73E, 0xE88235F5,
    0x2EBB4484, 0xE99C7026, 0xB45F7E41, 0x3991D639, 0x835339F4, 0x9C845F8B, 0xBDF9283B, 0x1FF897FF,
    0xDE05980F, 0xEF2F118B, 0x5A0A6D1F, 0x6D367ECF, 0x27CB09B7, 0x4F463F66, 0x9E5FEA2D, 0x7527BAC7,
    0xEBE5F17B, 0x3D0739F7, 0x8A5292EA, 0x6BFB5FB1, 0x1F8D5D08, 0x56033046,
};

// 32 of these bits, the last of which counts 2^-last.
constexpr uint32_t twoOverPiBits(uint32_t last) {
  const uint32_t word = last / 32, shift = last % 32;
  return twoOverPi[word] << shift | twoOverPi[word + 1] >> 1 >> (31 - shift);
}

// --- From a fraction of a turn to the grid --------------------------------------------------------------------

// The angle of the grid nearest to x, and what is left of x in radians, in two parts.
template <class T, int N>
struct OnGrid {
  Lanes<SignedOf<T>, N> index;
  Lanes<T, N> r, tail;
};

template <class T>
struct TwoPi;  // also in two parts, the head of which has few digits: its products with such numbers are exact
template <>
struct TwoPi<float> {
  static constexpr float value = 6.28318548f, head = 6.283203125f, tail = -1.78178198e-5f;
  static constexpr uint32_t headBits = 0xFFFFF000;
};
template <>
struct TwoPi<double> {
  static constexpr double value = 6.283185307179586, head = 6.283185303211212, tail = 3.968374318722162e-09;
  static constexpr uint64_t headBits = 0xFFFFFFFFF8000000;
};

// |x| is `high` and `low` of a turn, a binary fraction of two words.
template <int count, class T, int N>
VEK_INLINE OnGrid<T, N> toGrid(const Lanes<T, N>& x, const Lanes<UnsignedOf<T>, N>& high,
                               const Lanes<UnsignedOf<T>, N>& low) {
  using U = UnsignedOf<T>;
  constexpr int word = sizeof(T) * 8, digits = std::numeric_limits<T>::digits - 1;
  constexpr U fraction = ((U)1 << digits) - 1;
  constexpr T unit2 = (T)1 / ((U)1 << digits), unit3 = unit2 * unit2, shifter = (T)1.5 / unit2 / count;

  // Three numbers with the sign of x and as many bits of the fraction as they hold, in units of 1, unit2 and unit3.
  const auto signedUnit = [&](T unit) { return broadcast<N>(unit) | signOf(x); };
  const auto part = [&](const Lanes<U, N>& bits, T unit) {
    return bitsAs<T>(bits & broadcast<N>(fraction)) | signedUnit(unit);
  };
  const auto turns = part(high >> (word - digits), 1), onGrid = turns + shifter;
  const auto f1 = turns - (onGrid - shifter);
  const auto f2 = part(high << (2 * digits - word) | low >> (2 * word - 2 * digits), unit2) - signedUnit(unit2);
  const auto f3 = part(low << (3 * digits - 2 * word), unit3) - signedUnit(unit3);

  using P = TwoPi<T>;
  const auto sum = f1 + f2, rest = (f2 + (f1 - sum)) + f3;
  const auto head = bitsAs<T>(bitsAs<U>(sum) & broadcast<N>(P::headBits)), tail = sum - head;
  const auto p = head * P::head, q = (tail * P::head + head * P::tail) + (rest * P::value + tail * P::tail);
  const auto r = p + q;
  return {bitsAs<SignedOf<T>>(onGrid) & broadcast<N>((SignedOf<T>)(count - 1)), r, (p - r) + q};
}

}  // namespace vek
