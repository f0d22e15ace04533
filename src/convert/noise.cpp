// Noise added to images in place. Every element that an operation works on takes the next value, row by row.
#include <algorithm>
#include <bit>

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/noise.h"

namespace vek {
namespace {

// A lagged generator that subtracts with borrow, summed with a congruential one.
class Generator {
 public:
  explicit Generator(uint32_t seed) : z_(seed), y_(step(z_)), x_(step(y_)) {}

  int32_t next() {
    uint32_t value = y_ - x_ - borrow_;
    borrow_ = value >> 31;
    value -= borrow_ * 18;
    x_ = y_;
    y_ = z_;
    z_ = value;
    congruential_ = step(congruential_);
    return (int32_t)(value + congruential_);
  }
  uint32_t nextSeed() const { return z_; }

 private:
  static uint32_t step(uint32_t value) { return value * 69069 + 1013904243; }

  uint32_t z_, y_, x_;
  uint32_t borrow_ = 1, congruential_ = 1131199209;
};

constexpr int block = 256;

class Uniform {
 public:
  template <class T>
  Uniform(uint32_t seed, T low, T high)
      : generator_(seed), width_((double)(high - low) * 2.3283064365387e-10), middle_((double)(high + low) * 0.5) {}

  void next(double* values, int count) {
    Generator generator = generator_;
    for (int i = 0; i < count; ++i) values[i] = generator.next() * width_ + middle_;
    generator_ = generator;
  }
  uint32_t nextSeed() const { return generator_.nextSeed(); }

 private:
  Generator generator_;
  double width_, middle_;
};

// The natural logarithm of positive normal numbers, to a few units of the last bit.
template <int N>
VEK_INLINE Lanes<double, N> logarithm(const Lanes<double, N>& x) {
  // x = 2^exponent * m, with m from the root of 1/2 to that of 2.
  constexpr uint64_t one = std::bit_cast<uint64_t>(1.0), rootHalf = std::bit_cast<uint64_t>(0.70710678118654752);
  const auto bits = bitsAs<uint64_t>(x) + (one - rootHalf);
  const auto m = bitsAs<double>((bits & ((1ull << 52) - 1)) + rootHalf);
  const auto exponent = bitsAs<double>(bits >> 52 | std::bit_cast<uint64_t>(0x1p52)) - (0x1p52 + 1023);
  // ln m = 2 artanh s, a series of s^k / k for odd k.
  const auto s = (m - 1.0) / (m + 1.0), square = s * s;
  auto series = broadcast<N>(1 / 23.0);
#pragma GCC unroll 11
  for (int k = 21; k > 0; k -= 2) series = series * square + 1.0 / k;
  return exponent * 0.69314718055994531 + s * series * 2.0;
}

// By the polar method: two values from a point in the unit circle.
class Gaussian {
 public:
  template <class T>
  Gaussian(uint32_t seed, T mean, T deviation) : generator_(seed), mean_(mean), deviation_(deviation) {}

  void next(double* values, int count) {
    if (hasSecond_ && count > 0) {
      *values++ = second_;
      --count;
      hasSecond_ = false;
    }
    double x[block / 2], y[block / 2], factor[block / 2];
    const int pairs = (count + 1) / 2;
    drawPoints(x, y, factor, pairs);
    for (int i = pairs; i % 4 != 0; ++i) factor[i] = 0.5;
    for (int i = 0; i < pairs; i += 4) {
      const auto square = load<4>(factor + i), variance = logarithm(square) * -2.0 / square;
      store(factor + i, squareRoot(variance));
    }
    for (int i = 0; i < pairs; ++i) {
      values[2 * i] = x[i] * deviation_ * factor[i] + mean_;
      second_ = y[i] * deviation_ * factor[i] + mean_;
      if (2 * i + 1 < count) values[2 * i + 1] = second_;
      else hasSecond_ = true;
    }
  }
  uint32_t nextSeed() const { return generator_.nextSeed(); }

 private:
  // Points in the circle and the squares of their distances from its centre, which is left out.
  void drawPoints(double* x, double* y, double* square, int count) {
    constexpr double toUnit = 4.656612873077e-10;
    Generator generator = generator_;
    for (int i = 0; i < count;) {
      x[i] = generator.next() * toUnit;
      y[i] = generator.next() * toUnit;
      square[i] = x[i] * x[i] + y[i] * y[i];
      i += (square[i] < 1) & (square[i] != 0);
    }
    generator_ = generator;
  }

  Generator generator_;
  double mean_, deviation_, second_ = 0;
  bool hasSecond_ = false;
};

struct AddNoise {
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x, const Lanes<double, N>& noise) const {
    if constexpr (std::is_same_v<T, float>) return x + toFloat(noise);
    else return saturateTo<T>(saturateTo<int32_t>(x) + roundToInt(noise));
  }
};

// Moves groups of three values apart, for a 0 after each.
void insertAlpha(double* values, int pixels) {
  for (int i = pixels - 1; i >= 0; --i) {
    for (int c = 2; c >= 0; --c) values[4 * i + c] = values[3 * i + c];
    values[4 * i + 3] = 0;
  }
}

template <class Noise, class T>
void addNoise(Image<T> image, int width, int height, bool alpha, Noise& noise) {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; x += block) {
      const int count = std::min(width - x, block);
      double values[block];
      noise.next(values, alpha ? count / 4 * 3 : count);
      if (alpha) insertAlpha(values, count / 4);
      T* const row = image.row(y) + x;
      const RowSource<double> source{values};
      AddNoise add;
      // Uniform noise adds its 0 to alpha, where -0 thus loses its sign.
      if (alpha && std::is_same_v<Noise, Gaussian>) mapRow<AC4, 8>(add, row, count, RowSource<T>{row}, source);
      else mapRow<C1, 8>(add, row, count, RowSource<T>{row}, source);
    }
  }
}

template <class Noise, class Layout, class T>
VekStatus addNoise(Layout, Image<T> srcDst, VekImageSize roi, T parameter1, T parameter2, uint32_t* seed) {
  constexpr bool alpha = !writesAll<Layout>;
  Check check;
  if (Layout::colours > 1 && !alpha) check.require(roi.width >= 1, vekStatusInvalidSize);
  if (check.pointers(srcDst.data, seed).size(roi).strides(srcDst.stride)) return check;
  Noise noise(*seed, parameter1, parameter2);
  addNoise(srcDst, roi.width * Layout::channels, roi.height, alpha, noise);
  *seed = noise.nextSeed();
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

#define ADD_NOISE(type, layout)                                                                    \
  VEK_IN_IMAGE(vekiAddRandUniform_##type##_##layout##IR, Element##type, layout, addNoise<Uniform>, \
               (Element##type, low), (Element##type, high), (uint32_t*, seed))                     \
  VEK_IN_IMAGE(vekiAddRandGauss_##type##_##layout##IR, Element##type, layout, addNoise<Gaussian>,  \
               (Element##type, mean), (Element##type, stdDev), (uint32_t*, seed))
VEK_LAYOUTS(ADD_NOISE, 8u)
VEK_LAYOUTS(ADD_NOISE, 16u)
VEK_LAYOUTS(ADD_NOISE, 16s)
VEK_LAYOUTS(ADD_NOISE, 32f)
