// Sums by channel: exact ones of unsigned integers, and of floats.
#pragma once

#include "frame/accurate_sums.h"
#include "frame/rows.h"

namespace vek {

// How many elements a reduction takes at once: two registers, each with lanes of its own, since operations on the same
// lanes wait for each other. Three channels have three registers, one for each phase.
template <class E, int Channels>
inline constexpr int lanesAtOnce = (Channels == 3 ? 16 : 32) / sizeof(E);

// Adds up unsigned elements in lanes of twice their width, two neighbours to a lane: once both as they stand, once the
// upper one alone. The sum of the upper ones taken from the first sum leaves that of the lower ones.
template <class E, int Channels>
class Sums {
 public:
  // So many blocks of lanesAtOnce can be added to each phase before empty().
  static constexpr size_t room = std::numeric_limits<E>::max();

  // `index` is that of the first register, counted from the beginning of the row or from a block of phase 0.
  template <int M>
  VEK_INLINE void add(int index, const Lanes<E, M>& x) {
    if constexpr (M > N) {
      add(index, x.lo);
      add(index + M / 2 / N, x.hi);
    } else {
      const Lanes<Pair, N / 2> pairs = {(Vector<Pair>)x.v};
      pairs_[index % registers] += pairs;
      uppers_[index % registers] += pairs >> bits;
    }
  }

  void empty() {
    for (int index = 0; index < registers; ++index) {
      Pair lower[N / 2], upper[N / 2];
      store(lower, pairs_[index] - (uppers_[index] << bits));
      store(upper, uppers_[index]);
      for (int i = 0; i < N; ++i) totals_[(index * N + i) % Channels] += i % 2 == 0 ? lower[i / 2] : upper[i / 2];
      pairs_[index] = uppers_[index] = Lanes<Pair, N / 2>{};
    }
  }

  uint64_t operator[](int channel) const { return totals_[channel]; }

 private:
  static constexpr int N = 16 / sizeof(E), registers = Channels == 3 ? 3 : 2, bits = 8 * sizeof(E);
  using Pair = std::conditional_t<sizeof(E) == 4, uint64_t, Twice<E>>;

  Lanes<Pair, N / 2> pairs_[registers] = {}, uppers_[registers] = {};
  uint64_t totals_[Channels] = {};
};

// Floats meet in single precision within a row, and rows in doubles.
template <int Channels>
struct SumsOfFloats {
  static constexpr int N = Channels == 3 ? 4 : 8;
  static constexpr size_t room = mostAdditions;

  Lanes<float, N> lanes[phasesOf<Channels>] = {};
  double totals[Channels] = {};

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<float, N>& x) {
    lanes[phase()] += inFirstLanes(valid, x);
  }

  void empty() {
    float sums[phasesOf<Channels> * N];
    for (int phase = 0; phase < phasesOf<Channels>; ++phase) {
      store(sums + phase * N, lanes[phase]);
      lanes[phase] = Lanes<float, N>{};
    }
    if constexpr (Channels == 3)
      for (int c = 0; c < 3; ++c) totals[c] += (sums[c] + sums[c + 6]) + (sums[c + 3] + sums[c + 9]);
    else
      for (int c = 0; c < 4; ++c) totals[c] += sums[c] + sums[c + 4];
  }
};

// The same for a single channel: the total with a row's elements.
inline double addRow(double total, const float* row, size_t n) {
  for (size_t count; n > 0; row += count, n -= count) {
    count = std::min<size_t>(n, 16 * mostAdditions);
    Lanes<float, 16> sums = {};
    const float* const end = row + count / 16 * 16;
    const float* from = row;
#pragma GCC unroll 2
    for (; from < end; from += 16) sums += load<16>(from);
    // The last ones go eight to the first two registers, four to the third, two to the last, one to the third.
    if (count & 8) sums.lo += load<8>(from), from += 8;
    if (count & 4) sums.hi.lo += load<4>(from), from += 4;
    if (count & 2) sums.hi.hi.v += load<2>(from).v, from += 2;
    if (count & 1) sums.hi.lo.v += load<1>(from).v;
    const Lanes<float, 4> quarters = (sums.lo.lo + sums.lo.hi) + (sums.hi.lo + sums.hi.hi);
    total = total + (quarters.v[0] + quarters.v[2]) + (quarters.v[1] + quarters.v[3]);
  }
  return total;
}

}  // namespace vek
