// One-dimensional transforms of complex values, forward and unscaled, of any length, on several sequences at a time:
// one per lane. Value i of N sequences takes 2 * N floats, the real parts and then the imaginary parts.
//
// A transform runs in place, in passes that each divide the length by their radix, and leaves its values in an order of
// its own: that of `Places`. Lengths with a large prime factor become a convolution with a chirp, two transforms of a
// better length.
//
// The inverse is the same transform with real and imaginary parts exchanged, before and after.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

namespace vek {

// exp(-2 pi i * index / n), each part rounded once from double precision.
void writeRoot(int64_t index, int64_t n, float* to);

class Plan {
 public:
  // The tables are for fill() to write and transform() to read; sizes can be asked without.
  Plan(int32_t length, const float* tables);

  int32_t length() const { return length_; }
  // Values of each sequence that a transform needs memory for.
  int32_t paddedLength() const { return paddedLength_; }
  size_t tableSize() const { return tableSize_; }  // in floats
  void fill(float* tables) const;

  // N is 1 or 4. Where the length is padded, the values beyond it need not be set.
  template <int N>
  void transform(float* data) const;

 private:
  friend class Places;

  template <int N, bool inverse>
  void passes(float* data) const {
    passes<N, inverse>(0, paddedLength_, 1, twiddles_, data);
  }
  // From pass `first` on, which divides `blocks` blocks of `length` values.
  template <int N, bool inverse>
  void passes(int first, int32_t length, int32_t blocks, const float* twiddles, float* data) const;
  template <int N, bool inverse>
  void pass(int i, int32_t length, int32_t blocks, const float* twiddles, float* data) const;
  void appendFactors(int32_t n);
  bool isLarge() const { return isLarge(paddedLength_); }
  static bool isLarge(int32_t n) { return n >= largeLength && std::has_single_bit((uint32_t)n); }
  bool isConvolution() const { return paddedLength_ != length_; }

  // Powers of two from here on take passes of radix 2 that share one table of roots, half as large as theirs would be.
  static constexpr int32_t largeLength = 1 << 18;

  int32_t length_, paddedLength_;
  int32_t radix_[32];
  int radixCount_ = 0;
  size_t tableSize_ = 0;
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
  int count_;
  int32_t digit_[32] = {}, radix_[32];
  size_t step_[32];
};

}  // namespace vek
