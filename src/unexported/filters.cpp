/*
 * Convolves colour images without touching their fourth channel, and filters bytes in two separate
 * steps. The convolutions compute all four channels into an image of their own and copy three of
 * them. For the filter, sumFiltered8u makes exact 32-bit sums, and divideSums then turns a run of
 * them into bytes, so a caller can work on the sums in between.
 */
#include "unexported/filters.h"

#include <bit>

#include "correlation/convolution.h"
#include "frame/bordered_rows.h"
#include "frame/exports.h"
#include "frame/memory.h"
#include "frame/shift_right.h"
#include "unexported/map_array.h"
#include "vek/frame.h"

namespace vek {

namespace {

// 5 and 3 pixels give 7 in full, where one pixel of overlap is enough, and 3 where the smaller
// must lie inside the larger. The absolute value lets either image be the larger.
VekImageSize sizeOfConvolution(VekImageSize a, VekImageSize b, VekAlgorithmMode mode) {
  if ((mode & vekShapeValid) == 0) return {a.width + b.width - 1, a.height + b.height - 1};
  return {std::abs(a.width - b.width) + 1, std::abs(a.height - b.height) + 1};
}

}  // namespace

// Only exported functions allocate images.
#define CONVOLVE_COLOURS(type, divisor, ...)                                                              \
  VekStatus convolve##type##AC4(const Element##type* src1, int32_t src1Stride, VekImageSize src1Size,     \
                                const Element##type* src2, int32_t src2Stride, VekImageSize src2Size,     \
                                Element##type* dst, int32_t dstStride VEK_DECLARED(__VA_ARGS__),          \
                                VekAlgorithmMode algorithmMode, uint8_t* workBuffer) {                    \
    const VekImageSize size = sizeOfConvolution(src1Size, src2Size, algorithmMode);                       \
    int32_t stride = 0;                                                                                   \
    Element##type* const result = vekiMalloc_##type##_C4(size, &stride);                                  \
    Check check = convolve<C4, Element##type>({src1, src1Stride}, src1Size, {src2, src2Stride}, src2Size, \
                                              {result, stride}, divisor, algorithmMode, workBuffer);      \
    if (!check.pointers(dst))                                                                             \
      mapImage<AC4>(Unchanged(), size, Image<Element##type>{dst, dstStride},                              \
                    Image<const Element##type>{result, stride});                                          \
    vekiFree(result);                                                                                     \
    return check;                                                                                         \
  }
// The sources are read to the end before `dst` is written, and on an error `dst` is left alone.
// The temporary image is freed on both paths. For floats the divisor is fixed at 1 and is no
// parameter.
CONVOLVE_COLOURS(8u, divisor, (int32_t, divisor))
CONVOLVE_COLOURS(16s, divisor, (int32_t, divisor))
CONVOLVE_COLOURS(32f, 1)

void sumFiltered8u(const int16_t* coefficients, VekImageSize kernelSize, Image<const uint8_t> src, int32_t channels,
                   Image<int32_t> sums, VekImageSize roi, const Border& border, void* memory) {
  const Reach reach = reachOf(kernelSize);
  const int32_t length = roi.width * channels;
  // The cast comes first so that the whole product is formed in 64 bits. A roi 100 wide with 3
  // channels and a kernel of 5 by 3 needs 104 * 3 * 3 = 936 bytes.
  WorkBuffer buffer(memory, ((int64_t)roi.width + kernelSize.width - 1) * channels * kernelSize.height);
  BorderedRows<uint8_t> rows(src, roi, channels, reach, border, buffer);
  for (int32_t y = 0; y < roi.height; ++y) {
    int32_t* const to = sums.row(y);
    // The sums grow in place, one pass over the row per coefficient, so they must start at zero.
    zeroBytes(to, length * sizeof(int32_t));
    // Coefficients are read in storage order while r and c rise, so the first one belongs to the
    // upper left pixel of the window: the kernel is not mirrored.
    const int16_t* coefficient = coefficients;
    for (int32_t r = -reach.top; r <= reach.bottom; ++r)
      for (int32_t c = -reach.left; c <= reach.right; ++c) {
        const auto add = [k = (int32_t)*coefficient++](const auto& sum, const auto& x) {
          return sum + bitsAs<int32_t>(widen32(x)) * k;
        };
        // Moving by whole pixels keeps each channel to itself.
        mapArray(add, to, length, (const int32_t*)to, rows[y + r] + c * channels);
      }
  }
}

void divideSums(const int32_t* sums, uint8_t* dst, int32_t count, int32_t divisor) {
  // The first test also keeps out -2147483648, which has a single bit when unsigned. Halves go to
  // the even number: with divisor 4, both 6 and 10 give 2.
  if (divisor > 1 && std::has_single_bit((uint32_t)divisor)) {
    const int shift = std::countr_zero((uint32_t)divisor);
    return mapArray(ShiftRight<int32_t, uint8_t>(shift, vekRoundNearestEven), dst, count, sums);
  }
  // One division for the whole array. Sums beyond 2^24 may be rounded on their way to float, and
  // quotients outside 0 to 255 are clamped: 1000 / 3 gives 255.
  const auto divide = [reciprocal = 1.0f / (float)divisor](const auto& sum) {
    return saturateTo<uint8_t>(toFloat(sum) * reciprocal);
  };
  mapArray(divide, dst, count, sums);
}

}  // namespace vek
