// The sampler of three lobes for mapped points: between the 36 pixels around a point, down the columns, then along the
// row. Weights lie between samples of the kernel, but those of doubles.
#pragma once

#include "sampling/lanczos_table.h"
#include "warp/mapped_cubic.h"
#include "warp/mapped_edge.h"

namespace vek {

// The kernel at the taps of a point, in steps of the table's; the last two are 0.
struct LanczosSteps {
  static constexpr int count = 100;
  // Entry [i][k] belongs to a point i / 100 of a pixel behind its own pixel, whose tap k lies k -
  // 2 pixels from that one. Adding toNext[i] to weights[i] gives the weights of step i + 1.
  float weights[count][8], toNext[count][8];

  constexpr LanczosSteps() : weights(), toNext() {
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < 6; ++k) {
        const auto at = [=](int step) {
          // The table is read by distance alone, so the sign goes. For i = 25, tap 2 takes entry
          // 25 and tap 3 entry 75. The farthest entry is 300: tap 0 needs it at step 100, for the
          // last toNext, and tap 5 at step 0.
          const int distance = (k - 2) * count - step;
          return lanczosTable<3, count>[distance < 0 ? -distance : distance];
        };
        weights[i][k] = at(i);
        toNext[i][k] = at(i + 1) - at(i);
      }
  }
};
inline constexpr LanczosSteps lanczosSteps;

// Where four points have their taps along one axis.
struct LanczosTaps {
  int32_t first[4];
  float weights[2][4][4];  // of the first four taps of each point; then of the last two, and two that are 0

  VEK_INLINE LanczosTaps(const float* p, int32_t last, double lift) {
    const auto at = load<4>(p);
    // The limits keep the six taps, from before - 2 to before + 3, between 0 and last: with last =
    // 99, before is at most 96 and the taps end at 99. This takes a line of at least six pixels,
    // or the limits cross.
    const auto before = limited(truncateToInt(at + (float)lift), 2, last - 3);
    store(first, before - 2);
    const auto behind = (at - toFloat(before)) * LanczosSteps::count;
    // The step picks the entries, and the rest leads linearly on to the next ones: a point 0.255
    // behind its pixel has step 25 and a rest of about 0.5, halfway between steps 25 and 26. The
    // limits keep the index in the table. The rest is measured from the limited step, so it can be
    // negative or above 1, and the line is then extended.
    const auto step = limited(truncateToInt(behind), 0, LanczosSteps::count - 1);
    const auto rest = behind - toFloat(step);
    int32_t steps[4];
    store(steps, step);
    // The index comes as a type because lane<k> needs a constant. The weights are stored
    // undivided, and both halves are returned added lane by lane, which is all the total needs.
    const auto sums = [&]<int k>(std::integral_constant<int, k>) __attribute__((always_inline)) {
      const float *const at = lanczosSteps.weights[steps[k]], *const toNext = lanczosSteps.toNext[steps[k]];
      const auto four = load<4>(at) + load<4>(toNext) * lane<k>(rest);
      const auto two = load<4>(at + 4) + load<4>(toNext + 4) * lane<k>(rest);
      store(weights[0][k], four);
      store(weights[1][k], two);
      return (__m128)(four + two).v;
    };
    const auto a = sums(std::integral_constant<int, 0>()), b = sums(std::integral_constant<int, 1>());
    const auto c = sums(std::integral_constant<int, 2>()), d = sums(std::integral_constant<int, 3>());
    float sum[4];
    // The two rounds of horizontal adds leave the totals of points 0 to 3 in lanes 0 to 3.
    _mm_storeu_ps(sum, _mm_hadd_ps(_mm_hadd_ps(a, b), _mm_hadd_ps(c, d)));
    // Divided by their total, a point's six weights add up to 1 but for rounding, so an even area
    // keeps its value.
    for (int k = 0; k < 4; ++k)
      for (auto& part : weights) store(part[k], load<4>(part[k]) / broadcast<4>(sum[k]));
  }
};

// Each column is first summed down its six rows, then the sums are weighed along the row. Taps are
// read without a further check, since LanczosTaps keeps them within the bounds.
template <class T, int channels>
void sampleMappedLanczos(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const LanczosTaps columns(x + i, src.bounds.x1, src.lift), rows(y + i, src.bounds.y1, src.lift);
    for (int k = 0; k < 4; ++k, to += pixelSize) {
      const uint8_t* const first = src.pixels.row(rows.first[k]) + (ptrdiff_t)columns.first[k] * pixelSize;
      // f(row) with the rows' weights.
      const auto down = [&](auto f) __attribute__((always_inline)) {
        const auto wy = load<4>(rows.weights[0][k]), last = load<4>(rows.weights[1][k]);
        return inPairs(f(0) * lane<0>(wy), f(1) * lane<1>(wy), f(2) * lane<2>(wy), f(3) * lane<3>(wy)) +
               (f(4) * lane<0>(last) + f(5) * lane<1>(last));
      };
      if constexpr (channels == 1) {
        // The first four columns lie side by side in one register, so one pass down the rows sums
        // all four.
        const auto four = down([&](int r) __attribute__((always_inline)) {
          return toFloat(load<4>(reinterpret_cast<const T*>(first + r * src.pixels.stride)));
        });
        // The last two taps of two rows at a time.
        const auto two = [&](int r, __m128 wy) __attribute__((always_inline)) {
          const uint8_t* const p = first + r * src.pixels.stride + 4 * sizeof(T);
          const auto high = readPixel<2 * sizeof(T)>(p), low = readPixel<2 * sizeof(T)>(p + src.pixels.stride);
          // Afterwards lanes 0 and 1 hold taps 4 and 5 of row r, and lanes 2 and 3 those of row r
          // + 1. The unpacked unit is as wide as two elements, which keeps the two taps of a row
          // together.
          const auto both = sizeof(T) == 1   ? _mm_unpacklo_epi16(high, low)
                            : sizeof(T) == 2 ? _mm_unpacklo_epi32(high, low)
                                             : _mm_unpacklo_epi64(high, low);
          return toFloat(Lanes<T, 4>{(Vector<T>)both}) * Lanes<float, 4>{(Vector<float>)wy};
        };
        const auto wy = _mm_loadu_ps(rows.weights[0][k]), last = _mm_loadu_ps(rows.weights[1][k]);
        // Each row's weight is doubled to match those lanes: w0, w0, w1, w1 for rows 0 and 1. The
        // sum holds columns 4 and 5 twice, each time with only half of the rows.
        const auto lastTwo = two(0, _mm_unpacklo_ps(wy, wy)) + two(2, _mm_unpackhi_ps(wy, wy)) +
                            two(4, _mm_unpacklo_ps(last, last));
        const auto wx = _mm_loadu_ps(columns.weights[1][k]);
        // Both halves get the weights of columns 4 and 5. They needn't be joined before, as the
        // horizontal adds below sum all four lanes anyway.
        const Lanes<float, 4> twice = {(Vector<float>)_mm_movelh_ps(wx, wx)};
        const auto sums = (__m128)(four * load<4>(columns.weights[0][k]) + lastTwo * twice).v;
        const auto pairs = _mm_hadd_ps(sums, sums);
        storePixel<T, 1>(to, {(Vector<float>)_mm_hadd_ps(pairs, pairs)});
      } else {
        // Only the sixth tap can be the last pixel of its row; behind each of the others at least
        // one more pixel follows. isLast passes this on to rowPixel().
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

// The exact weights of all points come first, so that these don't wait for one another.
template <int channels>
void sampleMappedLanczos64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(double);
  const Bounds b = src.bounds;
  // Both arrays hold one block, so count must not exceed pointBlock.
  Lanes<int32_t, 2> first[pointBlock];
  LanczosWeights weights[pointBlock];
  for (int i = 0; i < count; ++i) {
    const auto at = twoLanes(loadOne(x + i), loadOne(y + i));
    // Unlike in LanczosTaps, the pixel isn't limited to the image: the weights stay those of the
    // true position, and only the taps are moved, further down.
    const auto before = truncateToInt(at + src.lift);
    first[i] = before - 2;
    weights[i] = LanczosWeights(at - toDouble(before));
  }
  double* to = static_cast<double*>(dst);
  for (int i = 0; i < count; ++i, to += channels) {
    const int32_t column = first[i].v[0], row = first[i].v[1];
    Image<const uint8_t> taps = src.pixels.from(column, row, pixelSize);
    uint8_t copies[6][6][pixelSize];
    // With x1 = 9, a first column of -1 takes the pixels 0, 0, 1, 2, 3, 4, and one of 5 takes 5 to
    // 9 and then 9 again.
    if (column < 0 || row < 0 || column > b.x1 - 5 || row > b.y1 - 5) {  // taps beyond are the nearest pixels
      int32_t columns[6];
      for (int k = 0; k < 6; ++k) columns[k] = std::clamp(column + k, 0, b.x1) * pixelSize;
      for (int r = 0; r < 6; ++r) {
        const uint8_t* const from = src.pixels.row(std::clamp(row + r, 0, b.y1));
        VEK_UNROLL for (int k = 0; k < 6; ++k) std::memcpy(copies[r][k], from + columns[k], pixelSize);
      }
      // The copies now stand in for the image, with rows of six pixels, so the sums below are the
      // same for both cases.
      taps = {copies[0][0], sizeof(copies[0])};
    }
    const auto tap = [&](int k, int r) __attribute__((always_inline)) {
      return reinterpret_cast<const double*>(taps.row(r)) + k * channels;
    };
    const auto wx = [&](int k) __attribute__((always_inline)) { return weights[i].of[k].v[0]; };
    const auto wy = [&](int r) __attribute__((always_inline)) { return weights[i].of[r].v[1]; };
    if constexpr (channels == 1) {
      // Lane 0 gathers columns 0, 2 and 4, lane 1 columns 1, 3 and 5, and the two are added last.
      // The branch for more channels and sampleLanczosEdge() add in the same order; another order
      // could change the last bits of a result.
      Lanes<double, 2> sums[3] = {};  // of pairs of columns
      VEK_UNROLL for (int r = 0; r < 6; ++r)
        VEK_UNROLL for (int k = 0; k < 3; ++k) sums[k] += load<2>(tap(2 * k, r)) * wy(r);
      VEK_UNROLL for (int k = 0; k < 3; ++k) sums[k] *= twoLanes(wx(2 * k), wx(2 * k + 1));
      const auto all = (sums[0] + sums[1]) + sums[2];
      storeOne(to, all.v[0] + all.v[1]);
    } else {
      const auto down = [&](int k) __attribute__((always_inline)) {
        Lanes<double, 4> sum = {};
        VEK_UNROLL for (int r = 0; r < 6; ++r) sum += loadPixel64f<channels>(tap(k, r)) * wy(r);
        return sum * wx(k);
      };
      storePixel64f<channels>(to, ((down(0) + down(2)) + down(4)) + ((down(1) + down(3)) + down(5)));
    }
  }
}

}  // namespace vek
