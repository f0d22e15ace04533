// One-dimensional transforms of complex values, forward and unscaled, of any length, on several sequences at a time:
// one per lane. Value i of N sequences takes 2 * N floats, the real parts and then the imaginary parts.
//
// A transform runs in place, in passes that each divide the length by their radix, and leaves its values in an order of
// its own: that of `Places`. Where the length is a multiple of four, the passes transform four parts, each of every
// fourth value, and then join them. Lengths with a large prime factor become a convolution with a chirp, two transforms
// of a better length.
//
// The inverse is the same transform with real and imaginary parts exchanged, before and after.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>

#include "transform/sequences.h"

namespace vek {

// exp(-2 pi i * index / n), each part rounded once from double precision.
void writeRoot(int64_t index, int64_t n, float* to);

class Plan {
 public:
  // The tables are for fill() to write and transform() to read; sizes can be asked without.
  Plan(int32_t length, const float* tables);

  int32_t length() const { return length_; }
  bool isConvolution() const { return paddedLength_ != length_; }
  size_t tableSize() const { return tableSize_; }  // in floats
  // With memory for one sequence.
  void fill(float* tables, float* memory) const;

  // N is 1 or 4, and 1 for convolutions.
  template <int N>
  void transform(float* data) const;
  size_t sequenceMemory(int lanes) const { return isConvolution() ? 4 * (size_t)paddedLength_ : 2 * (size_t)length_ * lanes; }

  // Whether the length has what the next two need.
  bool hasParts() const { return parts_ > 1 && partLength() >= 4; }
  // `count` times four columns of complex values, or as many rows, straight from an image and to one, in order. They may
  // be changed in place. Results are multiplied by `factor`.
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                        float* memory) const;
  static constexpr int mostRows = 4;
  template <bool inverse>
  void transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  // The memory that they need, in floats.
  size_t columnMemory(int count) const { return 8 * (size_t)length_ * count + (isConvolution() ? rowMemory(1) : 0); }
  size_t rowMemory(int count) const { return sequenceMemory(count); }

 private:
  friend class Places;

  // As many blocks of `length` elements, of as many values as go `together`, and the factors of the next pass.
  struct Block {
    int32_t length, count, together;
    const float* twiddles;
  };

  template <int N>
  void pass(int i, const Block& block, float* data) const;
  // The passes behind the one that takes the block apart.
  template <int N>
  void passesBehind(int first, const Block& block, float* data) const;
  template <bool inverse>
  void firstPass(const FourColumns<const float>* sources, int count, int32_t together, float* data, size_t next,
                 size_t size) const;
  template <int N>
  void join(float* data) const;
  template <bool inverse, class Put>
  void transformByParts(Image<const float> in, int count, float* memory, const Put& put) const;
  template <bool inverse>
  void convolve(const float* from, float* to, float factor, float* memory) const;
  template <bool inverse>
  void convolveColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                       float* memory) const;
  template <class F>
  void forEachOfPart(const F& f) const;
  template <int N>
  void rootsToJoin(int32_t k, Complex<N> (&roots)[3]) const;
  // Four values of the parts are joined at a time, the last of which may have been there before.
  int32_t firstOfFour(int32_t k) const { return std::min(k / 4 * 4, std::max(partLength() - 4, 0)); }
  void appendFactors(int32_t n);
  bool isLarge() const { return !isConvolution() && length_ >= largeLength && std::has_single_bit((uint32_t)length_); }
  int32_t partLength() const { return paddedLength_ / parts_; }

  // Powers of two from here on take passes of radix 2 that share one table of roots, half as large as theirs would be.
  static constexpr int32_t largeLength = 1 << 18;

  int32_t length_, paddedLength_;
  int32_t parts_ = 1;
  int32_t radix_[32];
  int passCount_ = 0;          // of each part
  size_t tableSize_ = 0;
  const float* joiningRoots_;  // per four values of the parts the factors of the second, the third and the fourth part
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
  // Where the passes leave them, from a digit on.
  Places(const Plan& plan, int firstDigit);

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
