// Exponential and natural logarithm of images.
#include <cmath>

#include "arith/unary.h"
#include "frame/c_math.h"
#include "frame/fp_control.h"
#include "vecmath/exponential.h"
#include "vecmath/logarithm.h"
#include "vek/unary.h"

namespace vek {

namespace {

// round(e^x * 2^-scaleShift) climbs from 0 to the type's maximum within 13 inputs, so 16 values say it all: those of
// `first` and the 15 inputs after it; what lies beyond either end has the value of that end.
template <class T>
class ScaledExponential {
 public:
  [[gnu::noinline]] explicit ScaledExponential(int32_t scaleShift) {
    using Limits = std::numeric_limits<T>;
    // The last input that gives 0. Past 709 a double cannot hold the exponential, and the result is the maximum.
    const double lastZero = std::ceil((scaleShift - 1.0) * 0.6931471805599453) - 1;
    first_ = (T)std::clamp(std::min(lastZero, 709.0), (double)Limits::lowest(), Limits::max() - 15.0);
    const double factor = std::ldexp(1.0, -std::max(scaleShift, -INT32_MAX));
    for (int i = 0; i < 16; ++i) {
      const double value = c_math::exp((double)first_ + i) * factor + 0.5;
      const T result = value < Limits::max() ? (T)value : Limits::max();
      low_[i] = (int8_t)result;
      high_[i] = (int8_t)(result >> 8 * (sizeof(T) - 1));
    }
  }

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) const {
    const auto index = min(max(subSaturated(x, broadcast<N>(first_)), 0), 15);
    if constexpr (sizeof(T) == 1) {
      return eachRegister<T>([&](auto i) { return _mm_shuffle_epi8((__m128i)low_, (__m128i)i); }, index);
    } else {
      return eachRegister<T>([&](auto i) {
        const auto low = _mm_shuffle_epi8((__m128i)low_, (__m128i)i);  // value 0 in the upper bytes comes along
        const auto high = _mm_shuffle_epi8((__m128i)high_, (__m128i)i);
        return _mm_or_si128(_mm_and_si128(low, _mm_set1_epi16(255)), _mm_slli_epi16(high, 8));
      }, index);
    }
  }

 private:
  T first_;
  Vector<int8_t> low_, high_;
};

template <class Layout, class T>
VekStatus expImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, int32_t scaleShift) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  const HiddenExceptions scope;
  mapImage<Layout>(ScaledExponential<T>(scaleShift), roi, dst, src);
  return vekStatusOk;
}

// Images with large values are full of overflows, so that these take no branch.
struct FloatExponential {
  static constexpr bool needsAllRegisters = true;

  VEK_INLINE Floats operator()(const Floats& x) const {
    if (anySet(x < -86.0f)) return mended(x);
    const auto overflowing = x * std::numeric_limits<float>::max();
    return select(x <= Exponential::largestInput, Exponential::value<1>(x) * 2.0f, overflowing);
  }

 private:
  // Not in line: it would cost the loop registers.
  [[gnu::noinline]] static Floats mended(Floats x) {
    auto y = Exponential::value(x);
    Exponential::mend(x, Exponential::isSpecial(x), y);
    return y;
  }
};

template <class Layout, class T>
VekStatus expImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  const ClearedExceptions scope;
  mapImage<Layout>(FloatExponential(), roi, dst, src);
  return vekStatusOk;
}

// round(ln x * 2^-scaleShift) in single precision: x = m * 2^e with m between the roots of 1/2 and of 2, and ln m from
// a polynomial in (m - 1) / (m + 1).
template <class T>
class ScaledLogarithm {
 public:
  // To the nearest, but where 16 bits hold many levels: there it is the caller's.
  static uint32_t rounding(int32_t scaleShift) {
    constexpr int first = std::is_unsigned_v<T> ? -14 : -13;
    const bool isCallers = sizeof(T) == 2 && scaleShift >= first && scaleShift <= first + 12;
    return isCallers ? getMxcsr() & roundingBits : roundToNearest;
  }

  // Beyond these factors every result is 0 or the maximum.
  [[gnu::noinline]] explicit ScaledLogarithm(int32_t scaleShift)
      : scale_((float)std::ldexp(1.0, -std::clamp(scaleShift, -17, 5))), scaledLn2_(scale_ * 0x1.62E430p-1f) {}

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) const {
    return select(x > T(0), saturateTo<T>(logarithm(widen32(x))), broadcast<N>(std::numeric_limits<T>::lowest()));
  }

 private:
  template <class W, int N>
  VEK_INLINE Lanes<int32_t, N> logarithm(const Lanes<W, N>& x) const {
    if constexpr (N > 4) {
      return {logarithm(x.lo), logarithm(x.hi)};
    } else {
      const auto bits = bitsAs<int32_t>(toFloat(bitsAs<int32_t>(x)));
      const auto fraction = bits & broadcast<N>(0x007FFFFF);
      const auto isLow = fraction < 0x003504F2;  // below the root of 2
      const auto exponent = ((bits - 0x3F000000) >> 23) + isLow;
      const auto one = broadcast<N>(1.0f);
      const auto m = bitsAs<float>(fraction | select(isLow, broadcast<N>(0x3F800000), broadcast<N>(0x3F000000)));
      const auto t = (m - one) / (m + one);
      const auto u = t * t;
      const auto series = polynomial(u, 0x1.E6A7B4p-3f, 0x1.241994p-2f, 0x1.999B2Ap-2f, 0x1.555554p-1f, 2.0f);
      return roundToInt(series * (t * scale_) + toFloat(exponent) * scaledLn2_);
    }
  }

  float scale_, scaledLn2_;
};

// What the first element without a logarithm is reported as.
template <class T>
VekStatus logarithmWarning(const T* row, size_t n) {
  constexpr int N = 16 / sizeof(T);
  size_t i = 0;
  while (i + N <= n && !anySet(~(load<N>(row + i) > T(0)))) i += N;
  for (; i < n; ++i) {
    const T value = loadOne(row + i);
    if (value <= 0) return value == 0 ? vekStatusLogOfZeroWarning : vekStatusLogOfNegativeWarning;
  }
  return vekStatusOk;
}

// The first row with a warning decides the status; all rows are finished.
template <class Layout, class T>
VekStatus lnImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, int32_t scaleShift) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  VekStatus status = vekStatusOk;
  const size_t length = (size_t)roi.width * Layout::channels;
  for (int32_t y = 0; y < roi.height && status == vekStatusOk; ++y) status = logarithmWarning(src.row(y), length);
  const HiddenExceptions scope(ScaledLogarithm<T>::rounding(scaleShift));
  mapImage<Layout>(ScaledLogarithm<T>(scaleShift), roi, dst, src);
  return status;
}

template <class Layout>
VekStatus lnImage(Layout, Image<const float> src, Image<float> dst, VekImageSize roi) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  const ClearedExceptions scope;
  const size_t length = (size_t)roi.width * Layout::channels;
  int32_t first = 0;  // of the codes that rows have
  if (length <= 32) {  // the last elements of a row take as long as many others
    SideBySide::Source rows[] = {asSource(src).rows()};
    SideBySide together(length, roi.height, rows, dst, true, 1);
    while (together.next()) {
      const auto* const from = static_cast<const float*>(rows->copies);
      auto* const to = static_cast<float*>(together.results());
      if (mapGroups<Logarithm>(to, together.length(), from) == 0) continue;
      for (size_t i = 0; first == 0 && i < together.length(); i += length)
        first = mapGroups<Logarithm>(to + i, length, from + i);
    }
  } else {
    for (int32_t y = 0; y < roi.height; ++y)
      if (const int32_t code = mapGroups<Logarithm>(dst.row(y), length, src.row(y)); first == 0) first = code;
  }
  return first == 0                         ? vekStatusOk
         : first == vecMathErrorSingularity ? vekStatusLogOfZeroWarning
                                            : vekStatusLogOfNegativeWarning;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define EXP_LN(type)                                                 \
  VEK_ONE_IMAGE(Exp, type, C1, Sfs, expImage, (int32_t, scaleShift)) \
  VEK_ONE_IMAGE(Exp, type, C3, Sfs, expImage, (int32_t, scaleShift)) \
  VEK_ONE_IMAGE(Ln, type, C1, Sfs, lnImage, (int32_t, scaleShift))   \
  VEK_ONE_IMAGE(Ln, type, C3, Sfs, lnImage, (int32_t, scaleShift))
EXP_LN(8u)
EXP_LN(16u)
EXP_LN(16s)
VEK_ONE_IMAGE(Exp, 32f, C1, , expImage)
VEK_ONE_IMAGE(Exp, 32f, C3, , expImage)
VEK_ONE_IMAGE(Ln, 32f, C1, , lnImage)
VEK_ONE_IMAGE(Ln, 32f, C3, , lnImage)
