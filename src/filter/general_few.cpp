// The general filter for images of integers by a few coefficients, as most blurs have them. Pixels are made at once of
// the samples under their windows, which are read where they lie: to prepare rows for them would take longer.
#include "filter/general_few.h"

#include <algorithm>

#include "filter/general_sums.h"
#include "frame/image_rows.h"
#include "frame/lane_moves.h"
#include "frame/memory.h"

namespace vek {

namespace {

// Sums of 32 bits over a power of two. They are rounded in the control register's mode, which is the kernel's.
struct FloatQuotient {
  float reciprocal;
  bool isHalfAway;

  explicit FloatQuotient(const GeneralKernel& kernel)
      : reciprocal(kernel.reciprocal), isHalfAway(kernel.rounding == vekRoundHalfAway) {}
  VEK_INLINE auto operator()(const auto& sum) const {
    auto quotient = toFloat(sum) * reciprocal;
    if (isHalfAway) quotient += signOf(quotient) | 0.5f;
    return roundToInt(quotient);
  }
};

// Bytes, or signed integers of 16 bits: those of 16u are less by 32768.
template <class Sample, class T, int N>
VEK_INLINE auto asSamples(const Lanes<T, N>& x) {
  if constexpr (std::is_same_v<T, Sample>) return x;
  else if constexpr (sizeof(T) == 1) return bitsAs<int16_t>(widen(x));
  else return bitsAs<int16_t>(x ^ 0x8000);
}

// So many elements are made at a time. Fewer take copies, and as long.
template <class Sum>
inline constexpr int elementsAtOnce = 32 / sizeof(Sum);

// dst = n elements in a row. samples[k] are those under coefficient k.
template <class Sum, class T>
[[gnu::noinline]] void makePixels(const GeneralKernel& kernel, const T* const* samples, size_t n, T* dst) {
  constexpr bool areBytes = sizeof(Sum) == 2;
  constexpr int N = elementsAtOnce<Sum>;
  using Sample = std::conditional_t<areBytes, uint8_t, int16_t>;
  using Pair = Lanes<SignedOf<Sample>, N>;
  const auto count = (int32_t)areaOf(kernel.size);
  if (n < N) {
    T copies[FewSums<Sum>::mostCoefficients][N] = {}, pixels[N];
    const T* starts[FewSums<Sum>::mostCoefficients];
    for (int32_t k = 0; k < count; ++k) {
      copyBytes(samples[k], copies[k], n * sizeof(T));
      starts[k] = copies[k];
    }
    makePixels<Sum>(kernel, starts, N, pixels);
    return copyBytes(pixels, dst, n * sizeof(T));
  }

  const std::conditional_t<areBytes, ShiftSums<Sum>, FloatQuotient> quotient(kernel);
  const auto* const pairs = reinterpret_cast<const Pair*>(kernel.pairs.in(kernel));
  const T* const* const end = samples + count;
  const auto make = [=](size_t i) __attribute__((always_inline)) {
    const auto products = [=](const Pair& pair, const auto& a, const T* b) __attribute__((always_inline)) {
      const auto both = interleaved(a, asSamples<Sample>(load<N>(b + i)));
      return bitsAs<Sum>(Lanes<SignedOf<Sum>, N>{pairProducts(both.lo, pair), pairProducts(both.hi, pair)});
    };
    const Pair* pair = pairs;
    const T* const* next = samples + 1;
    auto sum = products(*pair, broadcast<N>((Sample)INT16_MIN), samples[0]);
    do {
      sum += products(*++pair, asSamples<Sample>(load<N>(next[0] + i)), next[1]);
      next += 2;
    } while (next != end);
    store(dst + i, saturateTo<T>(quotient(sum)));
  };
  for (size_t i = 0; i + N < n; i += N) make(i);
  make(n - N);
}

// For rows of fewer elements than that: with their borders they are one long row, in copies.
template <class Sum, class T>
void filterNarrow(const GeneralKernel& kernel, int32_t channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                  const Border& border, WorkBuffer work) {
  if (roi.height > 128) {  // the first cache holds the copies of so many
    const int32_t half = roi.height / 2;
    filterNarrow<Sum>(kernel, channels, src, dst, {roi.width, half}, border.with(vekBorderBottomFromMemory), work);
    return filterNarrow<Sum>(kernel, channels, src.from(0, half), dst.from(0, half), {roi.width, roi.height - half},
                             border.with(vekBorderTopFromMemory), work);
  }
  const Reach reach = reachOf(kernel.size);
  BorderedRows<T> rows(src, roi, channels, reach, border, work, reach.top + roi.height + reach.bottom);
  rows[roi.height - 1 + reach.bottom];  // makes them all
  const T* const first = rows.kept().data;
  const size_t pitch = rows.kept().stride / sizeof(T), length = (size_t)roi.width * channels;
  const T* samples[FewSums<Sum>::mostCoefficients];
  for (int32_t k = 0; k < areaOf(kernel.size); ++k)
    samples[k] = first + k / kernel.size.width * pitch + k % kernel.size.width * channels;
  const size_t n = (roi.height - 1) * pitch + length;
  T* const pixels = work.take<T>(n);
  makePixels<Sum>(kernel, samples, n, pixels);
  copyRows({pixels, rows.kept().stride}, dst, length * sizeof(T), roi.height);
}

}  // namespace

template <class Sum, class T>
void filterByFew(const GeneralKernel& kernel, int32_t channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                 const Border& border, WorkBuffer work) {
  if (roi.height > 1 && (size_t)roi.width * channels < elementsAtOnce<Sum>)
    return filterNarrow<Sum>(kernel, channels, src, dst, roi, border, work);
  const Reach reach = reachOf(kernel.size);
  // Columns that are not in memory are made in copies of the rows.
  const bool needsCopies =
      kernel.size.width > 1 && !border.isInMemory(vekBorderLeftFromMemory | vekBorderRightFromMemory);
  const int32_t rowsHeld = needsCopies ? kernel.size.height : 1;
  // The memory may not hold whole rows; and those under a window are best in the second cache.
  const size_t room = std::min<size_t>(work.size(), 1 << 18);
  if (((uint64_t)roi.width + kernel.size.width - 1) * channels * sizeof(T) * rowsHeld > room) {
    const int32_t half = roi.width / 2;
    filterByFew<Sum>(kernel, channels, src, dst, {half, roi.height}, border.with(vekBorderRightFromMemory), work);
    return filterByFew<Sum>(kernel, channels, src.from(half, 0, channels), dst.from(half, 0, channels),
                            {roi.width - half, roi.height}, border.with(vekBorderLeftFromMemory), work);
  }
  ImageRows<T> rows(src, roi, channels, reach, border, work, needsCopies);
  for (int32_t y = 0; y < roi.height; ++y) {
    const T* samples[FewSums<Sum>::mostCoefficients];
    const T** next = samples;
    for (int32_t r = -reach.top; r <= reach.bottom; ++r) {
      const T* const row = rows[y + r];
      for (int32_t c = -reach.left; c <= reach.right; ++c) *next++ = row + (ptrdiff_t)c * channels;
    }
    makePixels<Sum>(kernel, samples, (size_t)roi.width * channels, dst.row(y));
  }
}

#define FILTER_BY_FEW(Sum, T)                                                                                          \
  template void filterByFew<Sum>(const GeneralKernel&, int32_t, Image<const T>, Image<T>, VekImageSize, const Border&, \
                                 WorkBuffer);
FILTER_BY_FEW(int16_t, uint8_t)
FILTER_BY_FEW(uint16_t, uint8_t)
FILTER_BY_FEW(int32_t, uint8_t)
FILTER_BY_FEW(int32_t, uint16_t)
FILTER_BY_FEW(int32_t, int16_t)

}  // namespace vek
