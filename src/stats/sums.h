// Exact sums of unsigned integers, by channel.
#pragma once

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

}  // namespace vek
