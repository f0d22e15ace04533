// Dot products of images and of columns. The order of the additions in double precision is part of the results.
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/dotprod.h"

namespace vek {

namespace {

// Products of 8- and 16-bit elements, summed by lane. The halves of a product are summed apart: 65,536 of each fit a
// lane.
template <class T, int phases>
struct ProductLanes {
  static constexpr int N = 8;
  using Half = std::conditional_t<std::is_signed_v<T>, int16_t, uint16_t>;

  Lanes<uint32_t, N> low[phases] = {}, high[phases] = {};

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& src1, const Lanes<T, N>& src2) {
    auto a = (__m128i)widen16(src1).v;
    const auto b = (__m128i)widen16(src2).v;
    if (valid < N) a = _mm_and_si128(a, (__m128i)firstLanes<Half, N>(valid).v);
    low[phase()] += widen(Lanes<uint16_t, N>{(Vector<uint16_t>)_mm_mullo_epi16(a, b)});
    if constexpr (sizeof(T) == 2) {
      const auto upper = std::is_signed_v<T> ? _mm_mulhi_epi16(a, b) : _mm_mulhi_epu16(a, b);
      high[phase()] += bitsAs<uint32_t>(widen(Lanes<Half, N>{(Vector<Half>)upper}));
    }
  }

  VEK_INLINE static auto widen16(const Lanes<T, N>& a) {
    if constexpr (sizeof(T) == 1) return widen(a);
    else return a;
  }
};

// Exact sums by channel.
template <class T, int Channels>
class ExactSums {
 public:
  void addRow(const T* src1, const T* src2, size_t width) {
    for (size_t length = width * Channels; length > 0;) {
      if (room_ == 0) flush();
      const size_t n = std::min(length, room_ * group);
      scanRow<N, Channels>(lanes_, n, RowSource<T>{src1}, RowSource<T>{src2});
      room_ -= (n + group - 1) / group;
      src1 += n;
      src2 += n;
      length -= n;
    }
  }

  void store(double* dotProduct) {
    flush();
    for (int c = 0; c < Channels; ++c) dotProduct[c] = (double)sums_[c];
  }

 private:
  static constexpr int phases = phasesOf<Channels>;
  using Products = ProductLanes<T, phases>;
  static constexpr int N = Products::N;
  static constexpr size_t group = N * phases;
  using Sum = std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>;
  using HighLane = std::conditional_t<std::is_signed_v<T>, int32_t, uint32_t>;

  void flush() {
    for (int phase = 0; phase < phases; ++phase) {
      uint32_t low[N], high[N];
      vek::store(low, lanes_.low[phase]);
      vek::store(high, lanes_.high[phase]);
      for (int j = 0; j < N; ++j)
        sums_[(phase * N + j) % Channels] += (Sum)low[j] + (Sum)(HighLane)high[j] * 65536;
    }
    lanes_ = {};
    room_ = 65536;
  }

  Products lanes_;
  size_t room_ = 65536;  // how many more groups the lanes can take
  Sum sums_[Channels] = {};
};

template <class T>
double toDouble(const T* p) {
  T value;
  std::memcpy(&value, (const void*)p, sizeof(T));
  return (double)value;
}

// One chain of additions per channel, pixel by pixel.
template <class T, class Layout>
struct ChainedSums {
  double sums[Layout::colours] = {};

  void addRow(const T* src1, const T* src2, size_t width) {
    double sum[Layout::colours];
    std::copy(std::begin(sums), std::end(sums), sum);
    for (size_t i = 0; i < width * Layout::channels; i += Layout::channels)
#pragma GCC unroll 4
      for (int c = 0; c < Layout::colours; ++c) sum[c] += toDouble(src1 + i + c) * toDouble(src2 + i + c);
    std::copy(std::begin(sum), std::end(sum), sums);
  }
  void store(double* dotProduct) const { std::copy(std::begin(sums), std::end(sums), dotProduct); }
};

VEK_INLINE __m128d pairOfDoubles(const float* p) { return _mm_cvtps_pd((__m128)load<2>(p).v); }
VEK_INLINE __m128d pairOfDoubles(const int32_t* p) { return _mm_cvtepi32_pd((__m128i)load<2>(p).v); }
VEK_INLINE __m128d pairOfDoubles(const uint32_t* p) {
  const auto shifted = _mm_xor_si128((__m128i)load<2>(p).v, _mm_set1_epi32(INT32_MIN));
  return _mm_add_pd(_mm_cvtepi32_pd(shifted), _mm_set1_pd(2147483648.0));
}
template <class T>
VEK_INLINE __m128d pairOfProducts(const T* src1, const T* src2) {
  return _mm_mul_pd(pairOfDoubles(src1), pairOfDoubles(src2));
}

// 32-bit integers of one channel: whole groups of eight in four lanes that meet at the end of each row.
template <class T>
struct LaneSums {
  double sum = 0;

  void addRow(const T* src1, const T* src2, size_t width) {
    size_t i = 0;
    if (width >= 8) {
      __m128d low = _mm_set_sd(sum), high = _mm_setzero_pd();
      for (; i + 8 <= width; i += 8)
        for (size_t j = i; j < i + 8; j += 4) {
          low = _mm_add_pd(low, pairOfProducts(src1 + j, src2 + j));
          high = _mm_add_pd(high, pairOfProducts(src1 + j + 2, src2 + j + 2));
        }
      const __m128d both = _mm_add_pd(low, high);
      sum = _mm_cvtsd_f64(_mm_add_sd(both, _mm_unpackhi_pd(both, both)));
    }
    for (; i < width; ++i) sum += toDouble(src1 + i) * toDouble(src2 + i);
  }
  void store(double* dotProduct) const { *dotProduct = sum; }
};

// Floats of one channel: the even and the odd columns of the whole image, which meet at the end.
struct EvenAndOddSums {
  __m128d sums = _mm_setzero_pd();

  void addRow(const float* src1, const float* src2, size_t width) {
    size_t i = 0;
    for (; i + 2 <= width; i += 2) sums = _mm_add_pd(sums, pairOfProducts(src1 + i, src2 + i));
    if (i < width) sums = _mm_add_sd(sums, _mm_set_sd(toDouble(src1 + i) * toDouble(src2 + i)));
  }
  void store(double* dotProduct) const { *dotProduct = sums[0] + sums[1]; }
};

template <class T, class Layout>
VekStatus dotProd(Image<const T> src1, Image<const T> src2, VekImageSize roi, double* dotProduct) {
  if (Check check = Check()
                        .pointers(src1.data, src2.data, dotProduct)
                        .size(roi)
                        .require(src1.stride != 0 && src2.stride != 0, vekStatusInvalidSize))
    return check;

  const auto add = [&](auto sums) {
    for (int32_t y = 0; y < roi.height; ++y) sums.addRow(src1.row(y), src2.row(y), roi.width);
    sums.store(dotProduct);
    return vekStatusOk;
  };
  constexpr bool alpha = Layout::colours < Layout::channels;
  if constexpr (sizeof(T) <= 2 && !alpha) return add(ExactSums<T, Layout::channels>());
  else if constexpr (Layout::channels > 1) return add(ChainedSums<T, Layout>());
  else if constexpr (std::is_same_v<T, float>) return add(EvenAndOddSums());
  else return add(LaneSums<T>());
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DOT_PROD_WITH(type, layout, ...)                                                                             \
  VEK_EXPORT vekiDotProd_##type##64f_##layout##R(const Pixel##type* src1, int32_t src1Stride,                        \
                                                 const Pixel##type* src2, int32_t src2Stride, VekImageSize roi,      \
                                                 double* dotProduct __VA_OPT__(, __VA_ARGS__)) {                     \
    return dotProd<Pixel##type, layout>({src1, src1Stride}, {src2, src2Stride}, roi, dotProduct);                    \
  }
#define DOT_PROD(type, layout) DOT_PROD_WITH(type, layout)
VEK_LAYOUTS(DOT_PROD, 8u)
VEK_LAYOUTS(DOT_PROD, 16u)
VEK_LAYOUTS(DOT_PROD, 16s)
VEK_LAYOUTS(DOT_PROD, 32u)
VEK_LAYOUTS(DOT_PROD, 32s)

#define DOT_PROD_HINT(type, layout) DOT_PROD_WITH(type, layout, VekAccuracyHint)
VEK_LAYOUTS(DOT_PROD_HINT, 32f)
