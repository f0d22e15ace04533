/*
 * Sums the products of samples and coefficients under a moving window, for a run of output pixels
 * at once. For each row of the window, sumProducts reads the samples as 16-bit integers;
 * pairWeights and pairUp set coefficients and samples side by side in twos, and addPairs
 * multiplies them and adds to the sums. sumInQuarters instead finishes one pixel after the other
 * in floats, in a fixed order of additions.
 */
#include "conv/integer_sums.h"

#include "frame/spec.h"

namespace vek {

namespace {

// Has to be even, so that only the last stretch of a row can end in half a pair. It also bounds
// the buffers in sumProducts.
constexpr int32_t tapsAtOnce = 64;

// Two samples side by side, for each element; the second lies `step` elements from the first.
void pairUp(const int16_t* samples, ptrdiff_t step, int32_t* pairs, size_t n) {
  // Works in blocks of 8 and writes past n: for n = 10 it writes 16 pairs. The buffers need a
  // margin for that.
  for (size_t i = 0; i < n; i += 8) {
    const __m128i first = readRegister(samples + i), second = readRegister(samples + i + step);
    writeRegister(pairs + i, _mm_unpacklo_epi16(first, second));
    writeRegister(pairs + i + 4, _mm_unpackhi_epi16(first, second));
  }
}

// Two coefficients for each element, which repeat after 12: that is a whole number of pixels in every layout.
struct PairWeights {
  alignas(16) int32_t elements[12];
};

template <class T>
PairWeights pairWeights(const T* first, const T* second, int32_t channels) {
  PairWeights weights;
  const auto pair = [=](int32_t c) {
    // The first goes into the low half, the second into the high half, or 0 if there is none. The
    // casts to uint16_t stop a negative first from spilling its sign upwards: -1 and 2 give
    // 0x0002FFFF.
    return (int32_t)((uint16_t)loadOne(first + c) | (second ? (uint32_t)(uint16_t)loadOne(second + c) << 16 : 0));
  };
  if (channels == 1) {
    std::fill_n(weights.elements, 12, pair(0));
  } else {
    for (int32_t i = 0; i < 12; i += channels)
      for (int32_t c = 0; c < channels; ++c) weights.elements[i + c] = pair(c);
  }
  return weights;
}

// The sum of both products of each pair.
template <class Sum>
VEK_INLINE Lanes<Sum, 4> sumOfPairs(__m128i samples, __m128i coefficients) {
  const Lanes<int32_t, 4> sum = {(Vector<int32_t>)_mm_madd_epi16(samples, coefficients)};
  if constexpr (std::is_same_v<Sum, int32_t>) return sum;
  else if constexpr (std::is_same_v<Sum, double>) return toDouble(sum);
  // The only sum that does not fit is 2 to the power of 31; as a float, the integer below it is the same.
  else return toFloat(sum ^ (sum == INT32_MIN));
}

template <class Sum>
void addPairs(const int32_t* pairs, ptrdiff_t step, const PairWeights* weights, int32_t count, Sum* sums, size_t n) {
  // A multiple of three, since the 12 weights fill three registers and must start afresh with each
  // block. Blocks are thus 24 or 12 sums long, and the last one may run past n.
  constexpr int registers = std::is_same_v<Sum, int32_t> ? 6 : 3;
  for (size_t i = 0; i < n; i += 4 * registers) {
    Lanes<Sum, 4> sum[registers];
    VEK_UNROLL for (int j = 0; j < registers; ++j) sum[j] = load<4>(sums + i + 4 * j);
    const int32_t* from = pairs + i;
    for (int32_t k = 0; k < count; ++k, from += step)
      VEK_UNROLL for (int j = 0; j < registers; ++j)
        sum[j] += sumOfPairs<Sum>(readRegister(from + 4 * j), readRegister(weights[k].elements + j % 3 * 4));
    VEK_UNROLL for (int j = 0; j < registers; ++j) store(sums + i + 4 * j, sum[j]);
  }
}

}  // namespace

template <class T, class Sum>
void sumProducts(const Windows<T>& windows, int32_t x, int32_t y, int32_t pixels, Sum* sums) {
  constexpr int32_t margin = 24;
  // Room for elementsAtOnce elements and the taps beside them, so pixels * channels must not
  // exceed elementsAtOnce.
  alignas(16) int16_t samples[elementsAtOnce + (tapsAtOnce + 1) * 4 + margin];
  alignas(16) int32_t pairs[elementsAtOnce + (tapsAtOnce - 1) * 4 + margin];
  PairWeights weights[tapsAtOnce / 2];

  const int32_t channels = windows.image.channels, width = windows.size.width;
  const int32_t n = pixels * channels, step = windows.fromRight ? -channels : channels;
  // The caller's sums need this padded room too, because addPairs writes whole blocks.
  std::fill_n(sums, padded(n, 24), Sum(0));
  const Span rows = windows.image.rowsFrom(y, windows.size.height);
  for (int32_t r = rows.first; r < rows.end; ++r)
    for (int32_t first = 0; first < width; first += tapsAtOnce) {
      const int32_t count = std::min(tapsAtOnce, width - first);
      // An odd count leaves the last coefficient without a partner: 5 taps make 3 pairs, the last
      // with a second weight of 0.
      for (int32_t k = 0; k < count; k += 2)
        weights[k / 2] = pairWeights(windows.coefficients(windows.column(first + k), r),
                                     k + 1 < count ? windows.coefficients(windows.column(first + k + 1), r) : nullptr,
                                     channels);

      // With a pixel more to either side, for the last one of an odd number.
      const int32_t left = std::min(windows.column(first), windows.column(first + count - 1));
      // The window needs pixels + count - 1 pixels; one more on each side makes pixels + count +
      // 1.
      windows.image.read((int64_t)x + left - 1, y + r, pixels + count + 1, samples);
      pairUp(samples + channels, step, pairs, n + (count - 1) * channels);
      // Each pair serves two taps, hence the double step. From the right, 5 taps start at pixels
      // 4, 2 and 0, whose partners are 3, 1 and -1; the last is the extra pixel on the left, and
      // its weight is 0.
      addPairs(pairs + (windows.fromRight ? (count - 1) * channels : 0), 2 * step, weights, (count + 1) / 2, sums, n);
    }
}
template void sumProducts(const Windows<uint8_t>&, int32_t, int32_t, int32_t, int32_t*);
template void sumProducts(const Windows<uint8_t>&, int32_t, int32_t, int32_t, double*);
template void sumProducts(const Windows<int16_t>&, int32_t, int32_t, int32_t, float*);

void sumInQuarters(const Windows<int16_t>& windows, int32_t x, int32_t y, int32_t pixels, float* sums) {
  const auto lastWordFirst = (Vector<int8_t>)_mm_set_epi8(1, 0, 3, 2, 5, 4, 7, 6, 9, 8, 11, 10, 13, 12, 15, 14);
  const int32_t width = windows.size.width;
  for (int32_t i = 0; i < pixels; ++i) {
    sums[i] = 0;
    for (int32_t r = 0; r < windows.size.height; ++r) {
      // Reads the rows directly, with nothing to stand in for pixels outside, so the whole window
      // must lie within the image.
      const int16_t* const samples = windows.image.image.row(y + r) + x + i;
      auto quarters = broadcast<4>(0.0f);
      int32_t column = 0;
      const auto add = [&]<int n>(std::integral_constant<int, n>) {
        // The kernel is turned.
        int16_t pixel[8] = {}, kernel[8] = {};
        std::memcpy(pixel, (const void*)(samples + column), n * sizeof(int16_t));
        // Placed at the end, so that turning the eight words brings these n to the front, opposite
        // their samples. The other words stay 0 and add nothing.
        std::memcpy(kernel + 8 - n, (const void*)windows.coefficients(column + n - 1, r), n * sizeof(int16_t));
        const auto turned = shuffleBytes(load<8>(kernel), lastWordFirst);
        quarters += sumOfPairs<float>(readRegister(pixel), (__m128i)turned.v);
        column += n;
      };
      while (column + 8 <= width) add(std::integral_constant<int, 8>());
      // The low bits of the width give the rest: 15 columns are done as 8, 4, 2 and 1.
      if (width & 4) add(std::integral_constant<int, 4>());
      if (width & 2) add(std::integral_constant<int, 2>());
      if (width & 1) add(std::integral_constant<int, 1>());
      // Rounding makes float sums depend on their order, so regrouping these four can change the
      // last bits of a result.
      sums[i] += (quarters.v[0] + quarters.v[2]) + (quarters.v[1] + quarters.v[3]);
    }
  }
}

}  // namespace vek
