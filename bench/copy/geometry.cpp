/*
 * Registers mirrors, transposes and copies that add a border, for several types and channel
 * counts. The mirrors use the image's own size and stride; the transpose lays the dimensions of
 * upright over the same memory, and the border copy reads a smaller source to fill a destination
 * of full size.
 */
#include "kit/bench.h"
#include "vek/border.h"
#include "vek/mirror.h"
#include "vek/transpose.h"

namespace {

// As many pixels as the image has. Every third row of the transposed one lies a few bytes from a multiple of 4096.
constexpr VekImageSize upright = {1517, 1366};

// A destination with a border of 8 pixels, as large as the image.
constexpr VekImageSize inner = {bench::size.width - 16, bench::size.height - 16};

// The && joins four registrations into one constant, and a false from one would skip those after
// it. The transpose has strides without padding, and its result's rows are as long as the source
// is high: for 8u C3 a pixel is 3 bytes, so rows of 1517 * 3 = 4551 bytes become rows of 1366 * 3
// = 4098. The border copy gets inner, 16 smaller in each direction, so 8 pixels on either side
// make up bench::size exactly.
#define GEOMETRY(type, T, channels)                                                                               \
  const bool geometry##type##C##channels =                                                                        \
      bench::add<T>("mirror left-right " #type " C" #channels, channels,                                          \
                    [](const bench::Images<T>& i) {                                                               \
                      vekiMirror_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size,          \
                                                         vekFlipLeftRight);                                       \
                    }) &&                                                                                         \
      bench::add<T>("mirror left-right in place " #type " C" #channels, channels,                                 \
                    [](const bench::Images<T>& i) {                                                               \
                      vekiMirror_##type##_C##channels##IR(i.dst, i.stride, bench::size, vekFlipLeftRight);        \
                    }) &&                                                                                         \
      bench::add<T>("transpose " #type " C" #channels, channels,                                                  \
                    [](const bench::Images<T>& i) {                                                               \
                      constexpr int32_t pixel = channels * sizeof(T);                                             \
                      vekiTranspose_##type##_C##channels##R(i.src1, upright.width * pixel, i.dst,                 \
                                                            upright.height * pixel, upright);                     \
                    }) &&                                                                                         \
      bench::add<T>("replicated border " #type " C" #channels, channels, [](const bench::Images<T>& i) {          \
        vekiCopyReplicateBorder_##type##_C##channels##R(i.src1, i.stride, inner, i.dst, i.stride, bench::size, 8, \
                                                        8);                                                       \
      });
// T has to match type, as sizeof(T) goes into the strides of the transpose: 12 bytes a pixel for
// 32f C3.
GEOMETRY(8u, uint8_t, 1)
GEOMETRY(8u, uint8_t, 3)
GEOMETRY(8u, uint8_t, 4)
GEOMETRY(16u, uint16_t, 1)
GEOMETRY(16u, uint16_t, 3)
GEOMETRY(32f, float, 1)
GEOMETRY(32f, float, 3)

}  // namespace
