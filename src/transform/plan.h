// One-dimensional transforms of complex values, forward and unscaled, of any length, on several sequences at a time:
// one per lane. Value i of N sequences takes 2 * N floats, the real parts and then the imaginary parts.
//
// A transform runs in place, in passes that each divide the length by their radix, and leaves its values in an order of
// its own: that of `Places`. Multiples of four, from 16 on, have four parts, each of every fourth value: the passes
// transform these, and a last one joins them. So a single row can have its parts in the lanes, with the same results.
// Lengths with a large prime factor become a convolution with a chirp: two transforms of a better length. The longest
// are convolved in place, with less memory: the second transform takes the passes of the first from the last one back.
//
// The inverse is the same transform with real and imaginary parts exchanged, before and after.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "transform/block_sizes.h"
#include "transform/sequences.h"

namespace vek {

// exp(-2 pi i * index / n), each part rounded once from double precision.
void writeRoot(int64_t index, int64_t n, float* to);

class Plan {
 public:
  // The tables are for fill() to write and transforms to read; sizes can be asked without.
  Plan(int32_t length, const float* tables, int32_t mostQuicklyConvolved = vek::mostQuicklyConvolved);

  int32_t length() const { return length_; }
  // Convolutions leave their values in order.
  bool isConvolution() const { return paddedLength_ != length_; }
  size_t tableSize() const { return tableSize_; }  // in floats
  // With half the memory for a sequence, for quick convolutions.
  void fill(float* tables, float* memory) const;
  // Floats of memory for so many sequences at a time.
  size_t memorySize(int count) const {
    if (!isConvolution() || isLarge()) return 2 * (size_t)paddedLength_ * count;
    return 4 * (size_t)paddedLength_ + (count > 1 ? 2 * (((size_t)length_ + 3) / 4 * 4) * count : 0);
  }

  // N is 1 or 4.
  template <int N>
  void transform(float* data) const;

  // Whether the plan takes columns and rows straight from an image to another one, or to the same. There they are in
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

 private:
  friend class Places;

  // As many blocks of `length` elements, of as many values as go `together`, and the factors of the next pass.
  struct Block {
    int32_t length, count, together;
    const float* twiddles;
  };

  // `back` takes values from where passes leave them, for large plans.
  template <int N, bool back = false>
  void pass(int i, const Block& block, float* data) const;
  // All passes behind that one.
  template <int N, bool back = false>
  void passesBehind(int i, const Block& block, float* data) const;
  template <int N, bool back = false>
  void allPasses(float* data) const;
  template <bool inverse>
  void passesFrom(const FourColumns<const float>* sources, int count, bool areRows, float* data) const;
  template <int N>
  void join(float* data) const;
  template <int N>
  void rootsToJoin(int32_t k, Complex<N> (&roots)[3]) const;
  template <class F>
  void forEachOfPart(const F& f) const;
  template <bool inverse, class Put>
  void transformByParts(Image<const float> in, int count, float* memory, const Put& put) const;
  template <bool inverse>
  void convolve(const float* from, ptrdiff_t fromStep, float* to, ptrdiff_t toStep, float factor, float* memory) const;
  template <int N>
  void convolveLanes(float* data) const;
  template <int N>
  void convolveInPlace(float* data) const;
  template <bool inverse>
  void convolveColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                       float* memory) const;

  void appendFactors(int32_t n);
  int32_t partLength() const { return paddedLength_ / parts_; }
  // Rows are joined at four values of their parts at a time. The last four may begin before a multiple of four.
  int32_t firstOfFour(int32_t k) const { return std::min(k / 4 * 4, partLength() - 4); }
  bool isLarge() const {
    if (isConvolution()) return length_ > mostQuicklyConvolved_;
    return length_ >= largeLength && std::has_single_bit((uint32_t)length_);
  }

  // Powers of two from here on take passes of radix 2 that share one table of roots, half as large as theirs would be.
  static constexpr int32_t largeLength = 1 << 18;

  int32_t length_, paddedLength_, mostQuicklyConvolved_;
  int32_t parts_ = 1;          // or 4
  int32_t radix_[32];          // of the parts' passes
  int passCount_ = 0;
  size_t tableSize_ = 0;
  const float* joiningRoots_;  // per four values the factors of the second, the third and the fourth part, in lanes
  const float* twiddles_;      // per pass and column the factors of its values but the first
  const float* roots_;         // per odd radix above 13 its roots of unity
  const float* chirp_;         // of convolutions
  const float* chirpSpectrum_;
};

// Where a transform leaves its values, as indices into the data: a place is that of value 0 at first, and goes to the
// next value or to the one before, around the ends.
class Places {
 public:
  explicit Places(const Plan& plan);
  // Where passes leave them, also those of a convolution. Only passes from `first` on count.
  Places(const Plan& plan, int first);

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
