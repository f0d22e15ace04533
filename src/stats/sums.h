// Exact sums of unsigned integers, by channel.
#pragma once

#include "frame/rows.h"

namespace vek {

// Adds up unsigned elements in lanes of twice their width, two neighbours to a lane: once both as they stand, once the
// upper one alone. The sum of the upper ones taken from the first sum leaves that of the lower ones.
template <class E, int Channels>
class Sums {
 public:
  static constexpr int N = 16 / sizeof(E);
  // So many registers of each phase can be added before empty().
  static constexpr size_t room = std::numeric_limits<E>::max();

  // `phase` counts registers from the beginning of a row, or from a register of phase 0.
  template <int M>
  VEK_INLINE void add(int phase, const Lanes<E, M>& x) {
    if constexpr (M > N) {
      add(phase, x.lo);
      add(phase + M / 2 / N, x.hi);
    } else {
      const Lanes<Pair, N / 2> pairs = {(Vector<Pair>)x.v};
      pairs_[phase % phasesOf<Channels>] += pairs;
      uppers_[phase % phasesOf<Channels>] += pairs >> bits;
    }
  }

  void empty() {
    for (int phase = 0; phase < phasesOf<Channels>; ++phase) {
      Pair lower[N / 2], upper[N / 2];
      store(lower, pairs_[phase] - (uppers_[phase] << bits));
      store(upper, uppers_[phase]);
      for (int i = 0; i < N; ++i) totals_[(phase * N + i) % Channels] += i % 2 == 0 ? lower[i / 2] : upper[i / 2];
      pairs_[phase] = uppers_[phase] = Lanes<Pair, N / 2>{};
    }
  }

  uint64_t operator[](int channel) const { return totals_[channel]; }

 private:
  static constexpr int bits = 8 * sizeof(E);
  using Pair = std::conditional_t<sizeof(E) == 4, uint64_t, Twice<E>>;

  Lanes<Pair, N / 2> pairs_[phasesOf<Channels>] = {}, uppers_[phasesOf<Channels>] = {};
  uint64_t totals_[Channels] = {};
};

}  // namespace vek
