// One-dimensional transforms of complex values, forward and unscaled, of lengths with small factors, on several
// sequences at a time: one per lane. Value i of N sequences takes 2 * N floats, the real parts and then the imaginary
// parts.
//
// A transform runs in place, in passes that each divide the length by their radix, and leaves its values in an order of
// its own: that of `Places`. Multiples of four, from 16 on, have four parts, each of every fourth value: the passes
// transform these, and a last one joins them. So a single row can have its parts in the lanes, with the same results.
//
// The inverse is the same transform with real and imaginary parts exchanged, before and after.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "transform/sequences.h"

namespace vek {

// exp(-2 pi i * index / n), each part rounded once from double precision.
void writeRoot(int64_t index, int64_t n, float* to);

class Passes {
 public:
  // The tables are for fill() to write and transforms to read; sizes can be asked without. What goes there and back has
  // no parts, and room for the factors of each pass.
  Passes(int32_t length, const float* tables, bool goesBack = false);

  int32_t length() const { return length_; }
  size_t tableSize() const { return tableSize_; }  // in floats
  void fill(float* tables) const;
  // Floats of memory for so many sequences at a time.
  size_t memorySize(int count) const { return 2 * (size_t)length_ * count; }
  size_t rowMemorySize(int count) const { return memorySize(count); }  // for rows of images

  // N is 1 or 4.
  template <int N>
  void transform(float* data) const;

  // Whether columns and rows can be taken straight from an image to another one, or to the same. There they are in
  // order, and are multiplied by `factor`.
  bool takesImages() const { return parts_ > 1; }
  // `count` times four columns of complex values.
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                        float* memory) const;
  // Up to `mostRows` rows of them.
  template <bool inverse>
  void transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  static constexpr int mostRows = 4;

  // Transforms four sequences, calls middle(some of the values, their number) until it has had all, and takes the
  // passes back from the last to the first, after which the values are in order. Lengths have no prime factors above 5.
  template <class Middle>
  void thereAndBack(float* data, const Middle& middle) const {
    thereAndBack(0, {length_, 1, 1, twiddles_}, data, middle);
  }

 private:
  friend class Places;

  // As many blocks of `length` elements, of as many values as go `together`, and the factors of the next pass.
  struct Block {
    int32_t length, count, together;
    const float* twiddles;
  };

  // Pass i. `back` undoes its order.
  template <int N, bool back = false>
  void pass(int i, const Block& block, float* data) const;
  // f(blocks that pass i has made, data) for all of them: those that fill the nearest cache one by one, smaller ones
  // together, as they share their factors.
  template <int N, class F>
  void forBlocksBehind(int i, const Block& block, float* data, const F& f) const {
    const int32_t radix = radix_[i], span = block.length / radix;
    Block next = {span, block.count * radix, block.together, block.twiddles + 2 * (size_t)span * (radix - 1)};
    const int32_t nearCache = 16384 / (8 * N * block.together);
    if (block.length * (int64_t)block.count <= nearCache) return f(next, data);
    next.count = 1;
    for (int32_t k = 0; k < radix; ++k) f(next, data + (size_t)2 * N * span * block.together * k);
  }
  template <int N>
  void passesBehind(int i, const Block& block, float* data) const;
  template <class Middle>
  void thereAndBack(int i, const Block& block, float* data, const Middle& middle) const {
    pass<4>(i, block, data);
    if (i + 1 == passCount_) middle(data, block.length * block.count);
    else forBlocksBehind<4>(i, block, data, [&](const Block& next, float* data) {
      thereAndBack(i + 1, next, data, middle);
    });
    pass<4, true>(i, block, data);
  }
  template <bool inverse>
  void passesFrom(const FourColumns<const float>* sources, int count, bool areRows, float* data) const;
  template <int N>
  void join(float* data) const;
  template <int N>
  void rootsToJoin(int32_t k, Complex<N> (&roots)[3]) const;
  template <class F>
  void forEachOfPart(const F& f) const;

  void appendFactors(int32_t n);
  int32_t partLength() const { return length_ / parts_; }
  // Rows are joined at four values of their parts at a time. The last four may begin before a multiple of four.
  int32_t firstOfFour(int32_t k) const { return std::min(k / 4 * 4, partLength() - 4); }

  int32_t length_;
  int32_t parts_ = 1;          // or 4
  int32_t radix_[32];          // of the parts' passes
  int passCount_ = 0;
  size_t tableSize_ = 0;
  const float* joiningRoots_;  // per four values the factors of the second, the third and the fourth part, in lanes
  const float* twiddles_;      // per pass and column the factors of its values but the first
  const float* roots_;         // per odd radix above 13 its roots of unity
};

// Where a transform leaves its values, as indices into the data: a place is that of value 0 at first, and goes to the
// next value or to the one before, around the ends.
class Places {
 public:
  // Of values in order.
  explicit Places(int32_t length) : count_(1) { radix_[0] = length, step_[0] = 1, digit_[0] = 0; }
  // Where passes from `first` on leave them.
  explicit Places(const Passes& passes, int first = 0);

  size_t operator*() const { return at_; }
  void operator++() {
    for (int i = 0; i < count_; ++i) {
      at_ += step_[i];
      if (++digit_[i] < radix_[i]) return;
      digit_[i] = 0;
      at_ -= (size_t)radix_[i] * step_[i];
    }
  }
  void operator--() {
    for (int i = 0; i < count_; ++i) {
      at_ -= step_[i];
      if (--digit_[i] >= 0) return;
      digit_[i] = radix_[i] - 1;
      at_ += (size_t)radix_[i] * step_[i];
    }
  }

 private:
  size_t at_ = 0;
  int count_ = 0;
  int32_t digit_[32], radix_[32];
  size_t step_[32];
};

}  // namespace vek
