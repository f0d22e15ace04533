/*
 * Adds up, for a block of windows, the products of integer samples with the kernel's coefficients,
 * two at a time, because one multiply instruction takes two neighbouring words and adds their
 * products. Samples are interleaved into pairs once, coefficients are laid out to match, and
 * addPairs runs over both for many elements at a time. Bytes under a kernel of one column pair up
 * rows instead of columns. The last function works window by window, adding floats in another
 * order, which can change their last bits.
 */
#include "correlation/integer_sums.h"

namespace vek {

namespace {

// Being even, this lets a wide kernel be cut into blocks without splitting a pair: only the last
// block of a row can have an odd column. It also sets the room that the buffers need beside the
// windows.
constexpr int32_t tapsAtOnce = 64;

// Two samples side by side, for each element; the second lies `step` elements from the first.
void pairUp(const int16_t* samples, ptrdiff_t step, int32_t* pairs, int32_t n) {
  // Goes in steps of 8, so up to 7 elements past n are read and written, and both buffers need
  // room for them.
  for (int32_t i = 0; i < n; i += 8) {
    const __m128i first = readRegister(samples + i), second = readRegister(samples + i + step);
    writeRegister(pairs + i, _mm_unpacklo_epi16(first, second));
    writeRegister(pairs + i + 4, _mm_unpackhi_epi16(first, second));
  }
}

// Two coefficients for each element, which repeat after 12: that is a whole number of pixels in every layout.
struct PairFactors {
  alignas(16) int32_t elements[12];
};

template <class T>
void setFactors(PairFactors& factors, const T* first, const T* second, int32_t channels) {
  // Without a second coefficient the upper half is 0, so whatever sample is paired with it adds
  // nothing. The casts to uint16_t keep the sign of a negative first coefficient out of the upper
  // half: -1 and 2 give 0x0002FFFF.
  for (int32_t c = 0; c < channels; ++c) {
    const uint32_t upper = second ? (uint16_t)loadOne(second + c) : 0;
    const auto pair = (int32_t)((uint16_t)loadOne(first + c) | upper << 16);
    for (int32_t i = c; i < 12; i += channels) factors.elements[i] = pair;
  }
}

// The sum of both products of each pair.
template <class T, class Sum>
VEK_INLINE Lanes<Sum, 4> sumOfPairs(__m128i samples, __m128i coefficients) {
  // The lowest true sum of two products of words is 2 * -32768 * 32767 = -2147418112, so INT32_MIN
  // can only mean that the sum was 2 to the power of 31.
  const Lanes<int32_t, 4> sum = {(Vector<int32_t>)_mm_madd_epi16(samples, coefficients)};
  if constexpr (std::is_same_v<Sum, int32_t>) return sum;
  else if constexpr (sizeof(T) == 1) return toDouble(sum);
  // The only sum of words that does not fit is 2 to the power of 31. Its negative does; and as a float, the integer
  // below it is the same.
  else if constexpr (std::is_same_v<Sum, double>) return toDouble(broadcast<4>(0) - sum) ^ -0.0;
  else return toFloat(sum ^ (sum == INT32_MIN));
}

// sums[i] += the products of `count` pairs, for n elements, a multiple of 12. A register's worth of sums goes with
// others that have the same factors.
template <class T, class Sum>
void addPairs(const int32_t* pairs, ptrdiff_t step, const PairFactors* factors, int32_t count, Sum* sums, int32_t n) {
  // The sums stay in registers while all pairs are added. Registers lie 12 elements apart because
  // the factors repeat after 12, so one load of factors serves them all. Each element gets its
  // pairs in the order of k whatever the block's size, so float results do not depend on where an
  // element falls.
  const auto add = [=]<int registers>(int32_t i, std::integral_constant<int, registers>) {
    for (int32_t phase = 0; phase < 12; phase += 4) {
      Sum* const to = sums + i + phase;
      const int32_t* from = pairs + i + phase;
      Lanes<Sum, 4> sum[registers];
      VEK_UNROLL for (int j = 0; j < registers; ++j) sum[j] = load<4>(to + 12 * j);
      for (int32_t k = 0; k < count; ++k, from += step) {
        const __m128i factor = readRegister(factors[k].elements + phase);
        VEK_UNROLL for (int j = 0; j < registers; ++j)
          sum[j] += sumOfPairs<T, Sum>(readRegister(from + 12 * j), factor);
      }
      VEK_UNROLL for (int j = 0; j < registers; ++j) store(to + 12 * j, sum[j]);
    }
  };
  // Blocks shrink towards the end: with int32_t sums and n = 108, one of 72 elements, one of 24
  // and one of 12.
  constexpr int most = std::is_same_v<Sum, int32_t> ? 6 : std::is_same_v<Sum, float> ? 4 : 2;
  int32_t i = 0;
  for (; i + 12 * most <= n; i += 12 * most) add(i, std::integral_constant<int, most>());
  for (; i + 12 * 2 <= n; i += 12 * 2) add(i, std::integral_constant<int, 2>());
  if (i < n) add(i, std::integral_constant<int, 1>());
}

// For kernels of one column: here it is rows that go in pairs, since sums of bytes are exact in any order.
template <class Sum>
[[gnu::noinline]] void sumColumn(const Overlay<uint8_t>& overlay, int32_t x, int32_t y, VekImageSize count,
                                 SumsOfProducts<Sum>& sums) {
  constexpr int32_t elements = SumsOfProducts<Sum>::elements, rowsAtOnce = 16;
  int16_t samples[2 * elements];  // of two rows that follow each other: the even one, then the odd one
  alignas(16) int32_t pairs[SumsOfProducts<Sum>::rows + rowsAtOnce][elements];
  PairFactors factors[rowsAtOnce / 2];

  const int32_t channels = overlay.image.channels, height = overlay.kernelSize.height;
  // Whole groups of 12 are summed, so the rows of sums need room for them: 5 pixels of 3 channels
  // are 15 elements and give n = 24.
  const int32_t n = (count.width * channels + 11) / 12 * 12;
  for (int32_t i = 0; i < count.height; ++i) std::fill_n(sums.row[i], n, Sum(0));
  for (int32_t firstRow = 0; firstRow < height; firstRow += rowsAtOnce) {
    const int32_t rows = std::min(rowsAtOnce, height - firstRow);
    // One row more than the windows cover, since an odd number of kernel rows leaves the last one
    // paired with the row below, whose factor is 0.
    const Span source = overlay.image.rowsFrom(y + firstRow, count.height + rows);
    if (source.isEmpty()) continue;
    for (int32_t r = 0; r < rows; r += 2)
      setFactors(factors[r / 2], overlay.coefficients(0, firstRow + r),
                 r + 1 < rows ? overlay.coefficients(0, firstRow + r + 1) : nullptr, channels);
    for (int32_t s = 0; s < count.height + rows; ++s) {
      // Two buffers take turns, and from the second row on each row is paired with the one before
      // it, the earlier one first. So pairs[i] holds rows i and i + 1, for even and odd i alike.
      // Rows outside the image must be zeros here, as their neighbour in a pair may be inside.
      int16_t* const row = samples + s % 2 * elements;
      if (source.has(s)) overlay.image.read(x, y + firstRow + s, count.width, row);
      else std::fill_n(row, n, int16_t(0));
      if (s % 2) pairUp(samples, elements, pairs[s - 1], n);
      else if (s > 0) pairUp(samples + elements, -elements, pairs[s - 1], n);
    }
    // A window's next pair lies two rows further down, hence the step of 2 * elements.
    for (int32_t i = 0; i < count.height; ++i)
      addPairs<uint8_t>(pairs[i], 2 * elements, factors, (rows + 1) / 2, sums.row[i], n);
  }
}

}  // namespace

template <class T, class Sum>
void sumProducts(const Overlay<T>& overlay, int32_t x, int32_t y, VekImageSize count, SumsOfProducts<Sum>& sums) {
  // Pairing columns would leave half of each multiplication unused for a kernel of one column.
  if constexpr (sizeof(T) == 1)
    if (overlay.kernelSize.width == 1 && overlay.kernelSize.height > 2) return sumColumn(overlay, x, y, count, sums);
  constexpr int32_t elements = SumsOfProducts<Sum>::elements, pairsAtOnce = 128;
  int16_t samples[elements + (tapsAtOnce + 1) * 4 + 8];
  alignas(16) int32_t pairs[elements + (tapsAtOnce - 1) * 4 + 16];
  PairFactors factors[pairsAtOnce];

  const int32_t channels = overlay.image.channels, width = overlay.kernelSize.width, height = overlay.kernelSize.height;
  const int32_t n = (count.width * channels + 11) / 12 * 12, step = overlay.fromRight ? -channels : channels;
  // Has to come first: blocks whose rows are all outside the image are skipped and leave the sums
  // as they are.
  for (int32_t i = 0; i < count.height; ++i) std::fill_n(sums.row[i], n, Sum(0));
  // Some rows of the kernel, or some columns of one.
  const int32_t pairsInRow = (std::min(width, tapsAtOnce) + 1) / 2;
  // As many kernel rows as the factors have room for: a width of 5 takes 3 pairs a row, so 42
  // rows. A wider kernel than tapsAtOnce goes one row at a time, all its columns before the next
  // row.
  const int32_t rowsAtOnce = width <= tapsAtOnce ? pairsAtOnce / pairsInRow : 1;
  for (int32_t firstRow = 0; firstRow < height; firstRow += rowsAtOnce)
    for (int32_t first = 0; first < width; first += tapsAtOnce) {
      const int32_t rows = std::min(rowsAtOnce, height - firstRow), taps = std::min(tapsAtOnce, width - first);
      // The leftmost column of the block, in whichever direction the kernel runs.
      const int32_t top = y + firstRow, left = std::min(overlay.column(first), overlay.column(first + taps - 1));
      const Span source = overlay.image.rowsFrom(top, count.height + rows - 1);
      if (source.isEmpty()) continue;
      for (int32_t r = 0; r < rows; ++r)
        for (int32_t k = 0; k < taps; k += 2) {
          const auto coefficients = [&](int32_t tap) {
            return tap < taps ? overlay.coefficients(overlay.column(first + tap), firstRow + r) : nullptr;
          };
          setFactors(factors[r * pairsInRow + k / 2], coefficients(k), coefficients(k + 1), channels);
        }

      for (int32_t s = source.first; s < source.end; ++s) {
        // With a pixel more to either side, for the last column of an odd number.
        overlay.image.read((int64_t)x + left - 1, top + s, count.width + taps + 1, samples);
        // Skips the extra pixel on the left, so that pairs[0] begins at column `left`. From the
        // right, each sample is paired with the pixel before it. With 5 taps, the pairs then start
        // at columns 4, 2 and 0, and the last one reaches the extra pixel, with a factor of 0.
        pairUp(samples + channels, step, pairs, (count.width + taps - 1) * channels);
        const int32_t* const firstPair = pairs + (overlay.fromRight ? (taps - 1) * channels : 0);
        // An image row is read and paired once, then serves each row of windows that covers it,
        // with kernel row s - i. For 3 kernel rows and 4 rows of windows, s = 4 goes to i = 2 and
        // 3, with kernel rows 2 and 1.
        for (int32_t i = std::max(0, s - rows + 1); i <= std::min(s, count.height - 1); ++i)
          addPairs<T>(firstPair, 2 * step, factors + (s - i) * pairsInRow, (taps + 1) / 2, sums.row[i], n);
      }
    }
}
// Words have no int32_t sums, as a single pair can already exceed that type.
template void sumProducts(const Overlay<uint8_t>&, int32_t, int32_t, VekImageSize, SumsOfProducts<int32_t>&);
template void sumProducts(const Overlay<uint8_t>&, int32_t, int32_t, VekImageSize, SumsOfProducts<double>&);
template void sumProducts(const Overlay<int16_t>&, int32_t, int32_t, VekImageSize, SumsOfProducts<float>&);
template void sumProducts(const Overlay<int16_t>&, int32_t, int32_t, VekImageSize, SumsOfProducts<double>&);

// Reads the image directly, with no zeros around it, so each window must lie inside. Columns are
// counted as elements, which means one channel.
void sumInQuarters(const Overlay<int16_t>& overlay, int32_t x, int32_t y, VekImageSize count,
                   SumsOfProducts<float>& sums) {
  const auto lastWordFirst = (Vector<int8_t>)_mm_set_epi8(1, 0, 3, 2, 5, 4, 7, 6, 9, 8, 11, 10, 13, 12, 15, 14);
  const int32_t width = overlay.kernelSize.width;
  const auto sumAt = [&](int32_t left, int32_t top) {
    float sum = 0;
    for (int32_t r = 0; r < overlay.kernelSize.height; ++r) {
      const int16_t* const samples = overlay.image.image.row(top + r) + left;
      auto quarters = broadcast<4>(0.0f);
      int32_t column = 0;
      const auto add = [&]<int n>(std::integral_constant<int, n>) {
        // The kernel is turned.
        int16_t pixel[8] = {}, kernel[8] = {};
        // Copies just n words, so nothing past the window is read; the zeros in the rest add
        // nothing.
        std::memcpy(pixel, (const void*)(samples + column), n * sizeof(int16_t));
        // The coefficient of the last column comes first in memory. Placed at the end of the
        // register and reversed, the n coefficients start at element 0, in step with the pixels.
        std::memcpy(kernel + 8 - n, (const void*)overlay.coefficients(column + n - 1, r), n * sizeof(int16_t));
        const auto reversed = shuffleBytes(load<8>(kernel), lastWordFirst);
        quarters += sumOfPairs<int16_t, float>(readRegister(pixel), (__m128i)reversed.v);
        column += n;
      };
      while (column + 8 <= width) add(std::integral_constant<int, 8>());
      // What is left after the eights is split by the bits of the width: 15 is 8 + 4 + 2 + 1.
      // These parts start again at the first quarter.
      if (width & 4) add(std::integral_constant<int, 4>());
      if (width & 2) add(std::integral_constant<int, 2>());
      if (width & 1) add(std::integral_constant<int, 1>());
      // The row's quarters are joined before they go to the total; another grouping could round
      // differently.
      sum += (quarters.v[0] + quarters.v[2]) + (quarters.v[1] + quarters.v[3]);
    }
    return sum;
  };
  for (int32_t i = 0; i < count.height; ++i)
    for (int32_t j = 0; j < count.width; ++j) sums.row[i][j] = sumAt(x + j, y + i);
}

}  // namespace vek
