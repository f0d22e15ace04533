// The sampler of three lobes for mapped points: between the 36 pixels around a point, down the columns, then along the
// row. Weights lie between samples of the kernel.
#pragma once

#include "frame/lanczos_table.h"
#include "warp/mapped_cubic.h"

namespace vek {

// Where four points have their taps along one axis.
struct LanczosTaps {
  int32_t first[4];
  float weights[2][4][4];  // of the first four taps of each point; then of the last two, and two that are 0

  VEK_INLINE LanczosTaps(const float* p, int32_t last, double lift) {
    const auto at = load<4>(p);
    const auto before = limited(truncateToInt(at + (float)lift), 2, last - 3);
    store(first, before - 2);
    // A point that doesn't count may be anything.
    const auto start = min(max((at - toFloat(before)) * -1 - 2, -3), -1);
    Lanes<float, 4> w[8] = {};
    for (int k = 0; k < 6; ++k) w[k] = kernel(min(magnitude(start + (float)k), 3));
    const auto sum = ((w[0] + w[1]) + (w[2] + w[3])) + (w[4] + w[5]);
    for (int k = 0; k < 6; ++k) w[k] = w[k] / sum;
    MappedTaps<CatmullRom>::storeTransposed({w[0], w[1], w[2], w[3]}, weights[0]);
    MappedTaps<CatmullRom>::storeTransposed({w[4], w[5], w[6], w[7]}, weights[1]);
  }

 private:
  VEK_INLINE static Lanes<float, 4> kernel(const Lanes<float, 4>& distance) {
    constexpr auto& table = lanczosTable<3, 100>;
    const auto at = distance * 100;
    const auto index = min(truncateToInt(at), (int32_t)table.size() - 2);
    int32_t i[4];
    store(i, index);
    const auto pair = [&](int k) { return _mm_loadl_epi64((const __m128i*)&table[i[k]]); };
    const auto a = (__m128)_mm_unpacklo_epi64(pair(0), pair(1)), b = (__m128)_mm_unpacklo_epi64(pair(2), pair(3));
    const Lanes<float, 4> from = {_mm_shuffle_ps(a, b, 0x88)}, to = {_mm_shuffle_ps(a, b, 0xDD)};
    return from + (at - toFloat(index)) * (to - from);
  }
};

template <class T, int channels>
void sampleMappedLanczos(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const LanczosTaps columns(x + i, src.window.x1, src.lift), rows(y + i, src.window.y1, src.lift);
    for (int k = 0; k < 4; ++k, to += pixelSize) {
      const uint8_t* const first = src.pixels.row(rows.first[k]) + (ptrdiff_t)columns.first[k] * pixelSize;
      // f(row) with the rows' weights.
      const auto down = [&](auto f) __attribute__((always_inline)) {
        const auto wy = load<4>(rows.weights[0][k]), last = load<4>(rows.weights[1][k]);
        return inPairs(f(0) * lane<0>(wy), f(1) * lane<1>(wy), f(2) * lane<2>(wy), f(3) * lane<3>(wy)) +
               (f(4) * lane<0>(last) + f(5) * lane<1>(last));
      };
      if constexpr (channels == 1) {
        const auto four = down([&](int r) __attribute__((always_inline)) {
          return toFloat(load<4>(reinterpret_cast<const T*>(first + r * src.pixels.stride)));
        });
        const auto two = down([&](int r) __attribute__((always_inline)) {
          return loadPixel<T, 2>(first + r * src.pixels.stride + 4 * sizeof(T));
        });
        const auto sums = (__m128)(four * load<4>(columns.weights[0][k]) + two * load<4>(columns.weights[1][k])).v;
        const auto pairs = _mm_hadd_ps(sums, sums);
        storePixel<T, 1>(to, {(Vector<float>)_mm_hadd_ps(pairs, pairs)});
      } else {
        const auto column = [&]<bool isLast>(int c, std::bool_constant<isLast>) __attribute__((always_inline)) {
          return down([&](int r) __attribute__((always_inline)) {
            return rowPixel<T, channels, isLast>(first + r * src.pixels.stride + c * pixelSize);
          });
        };
        constexpr std::bool_constant<false> inner;
        const auto wx = load<4>(columns.weights[0][k]), last = load<4>(columns.weights[1][k]);
        const auto four = inPairs(column(0, inner) * lane<0>(wx), column(1, inner) * lane<1>(wx),
                                  column(2, inner) * lane<2>(wx), column(3, inner) * lane<3>(wx));
        storePixel<T, channels>(
            to, four + (column(4, inner) * lane<0>(last) + column(5, std::true_type()) * lane<1>(last)));
      }
    }
  });
}

}  // namespace vek
