/*
 * Times bitwise and shift operations of the library and sets bare SSE loops beside some of them as
 * a yardstick. Library calls are registered by macro for each type and layout, bare loops by hand.
 * The shifts are run with equal and with differing counts per channel, so that the cost of the
 * latter can be read off.
 */
#include <nmmintrin.h>

#include "kit/bench.h"
#include "vek/logic.h"

namespace {

// The type and layout are pasted into the constant's name, so a pair may be listed only once; 8u
// C1 is defined by hand below under the name this macro would give it.
#define AND(type, T, layout, channels)                                                                       \
  const bool and##type##layout =                                                                             \
      bench::add<T>("and " #type " " #layout, channels, [](const bench::Images<T>& i) {                      \
        vekiAnd_##type##_##layout##R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size);      \
      });
// addWithLoop registers two benchmarks, the library call and the loop after it, the second with ",
// bare loop" added to its title.
const bool and8uC1 = bench::addWithLoop(
    "and 8u C1", 1,
    [](const bench::Images<uint8_t>& i) {
      vekiAnd_8u_C1R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size);
    },
    [](const bench::Images<uint8_t>& i) {
      const auto at = [](uint8_t* p, size_t n) { return (__m128i*)(p + n); };
      // There is no loop for a remainder: 1920 * 1080 = 2073600 bytes are exactly 129600 steps of
      // 16. Another bench::size would have to keep the product a multiple of 16, or the last step
      // would run past the images.
      for (size_t n = 0; n < (size_t)i.stride * bench::size.height; n += 16)
        _mm_storeu_si128(at(i.dst, n), _mm_and_si128(_mm_loadu_si128(at(i.src1, n)), _mm_loadu_si128(at(i.src2, n))));
    });
AND(8u, uint8_t, C3, 3)
AND(8u, uint8_t, C4, 4)
AND(8u, uint8_t, AC4, 4)
AND(16u, uint16_t, C1, 1)
AND(16u, uint16_t, AC4, 4)
AND(32s, int32_t, AC4, 4)

constexpr uint8_t values[3] = {1, 2, 3};
const bool xorC3 = bench::add("xor constants 8u C3", 3, [](const bench::Images<uint8_t>& i) {
  vekiXorC_8u_C3R(i.src1, i.stride, values, i.dst, i.stride, bench::size);
});

// `counts` is both the argument of the call and the start of the constant's name, so it must be a
// plain identifier. It names a single number for C1 and an array for several channels.
#define SHIFT(type, T, layout, channels, counts, label)                                                      \
  const bool counts##type##layout =                                                                          \
      bench::add<T>("shift " #type " " #layout ", " label, channels, [](const bench::Images<T>& i) {         \
        vekiRShiftC_##type##_##layout##R(i.src1, i.stride, counts, i.dst, i.stride, bench::size);            \
      });
// `same` repeats the count of `one` in every channel, so C3 and C4 results under the label "one
// count" compare with those of C1.
constexpr uint32_t one = 3, same[4] = {3, 3, 3, 3}, different[4] = {1, 2, 3, 4};
SHIFT(8u, uint8_t, C1, 1, one, "one count")
SHIFT(16u, uint16_t, C1, 1, one, "one count")
SHIFT(8u, uint8_t, C3, 3, same, "one count")
SHIFT(8u, uint8_t, C4, 4, same, "one count")
SHIFT(8u, uint8_t, C3, 3, different, "a count each")
SHIFT(8u, uint8_t, C4, 4, different, "a count each")
SHIFT(16u, uint16_t, C3, 3, different, "a count each")

// What they can come up to: loops with nothing in them but the operation.
const bool bareAnd = bench::add("and 8u C1, bare loop", 1, [](const bench::Images<uint8_t>& i) {
  for (size_t k = 0; k < (size_t)i.stride * bench::size.height; k += 16) {
    const auto a = _mm_loadu_si128((const __m128i*)(i.src1 + k)), b = _mm_loadu_si128((const __m128i*)(i.src2 + k));
    _mm_storeu_si128((__m128i*)(i.dst + k), _mm_and_si128(a, b));
  }
});
const bool bareShift = bench::add("shift 8u C1, bare loop", 1, [](const bench::Images<uint8_t>& i) {
  for (size_t k = 0; k < (size_t)i.stride * bench::size.height; k += 16)
    _mm_storeu_si128((__m128i*)(i.dst + k), _mm_srli_epi16(_mm_loadu_si128((const __m128i*)(i.src1 + k)), 3));
});

}  // namespace
