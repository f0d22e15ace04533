// Sums, products and quotients of two images in every type and layout, plain and scaled.
#include "kit/bench.h"
#include "vek/add.h"
#include "vek/divide.h"
#include "vek/multiply.h"

namespace {

using bench::Images;
using bench::size;

// The function name is pasted from f, type and layout, so Add, 8u and C3 give vekiAdd_8u_C3RSfs.
// The shift is pasted into the constant's name, which lets one function appear with several shifts
// but means the shift has to be a plain number without a sign.
#define SCALED(name, f, type, T, layout, channels, shift)                                                     \
  const bool f##type##layout##_##shift = bench::add<T>(                                                       \
      name " " #type " " #layout " >> " #shift, channels, [](const Images<T>& i) {                            \
        veki##f##_##type##_##layout##RSfs(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, size, shift);  \
      });
// AC4 passes 4 channels like C4, because its pixels take four elements in memory as well.
#define SCALED_LAYOUTS(name, f, type, T, shift)                                                               \
  SCALED(name, f, type, T, C1, 1, shift)                                                                      \
  SCALED(name, f, type, T, C3, 3, shift)                                                                      \
  SCALED(name, f, type, T, C4, 4, shift)                                                                      \
  SCALED(name, f, type, T, AC4, 4, shift)
// One use makes 3 types times 4 layouts, 12 benchmarks.
#define SCALED_TYPES(name, f, shift)                                                                          \
  SCALED_LAYOUTS(name, f, 8u, uint8_t, shift)                                                                 \
  SCALED_LAYOUTS(name, f, 16u, uint16_t, shift)                                                               \
  SCALED_LAYOUTS(name, f, 16s, int16_t, shift)
// For multiply, a shift of 8 brings the largest 8u product, 255 * 255 = 65025, down to about 254,
// within a byte; at shift 0 even 20 * 20 = 400 is beyond it.
SCALED_TYPES("add", Add, 0)
SCALED_TYPES("add", Add, 1)
SCALED_TYPES("add", Add, 2)
SCALED_TYPES("multiply", Mul, 0)
SCALED_TYPES("multiply", Mul, 8)
SCALED_TYPES("divide", Div, 0)

// Rows that are shorter than a register.
constexpr VekImageSize column = {1, size.height};
// Rows still lie i.stride apart, so each pixel is in a row of its own. The last argument is the
// size of the result, one byte per row.
const bool narrow = bench::add("add 8u C1, one column", 1, [](const Images<uint8_t>& i) {
  vekiAdd_8u_C1RSfs(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, column, 0);
}, column.height);
// Sources and result are columns 0, 10 and 20 of the same image. The result overlaps neither
// source, so repeated calls read the same input.
const bool besideEachOther = bench::add("add 8u C1, columns of one image", 1, [](const Images<uint8_t>& i) {
  vekiAdd_8u_C1RSfs(i.dst, i.stride, i.dst + 10, i.stride, i.dst + 20, i.stride, column, 0);
}, column.height);

// These functions take no scale argument, so SCALED does not fit them.
#define FRACTIONS(type, T)                                                                                    \
  const bool fractions##type = bench::add<T>("multiply fractions " #type " C1", 1, [](const Images<T>& i) {   \
    vekiMulScale_##type##_C1R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, size);                     \
  });
FRACTIONS(8u, uint8_t)
FRACTIONS(16u, uint16_t)

#define FLOATS(name, f, layout, channels)                                                                     \
  const bool f##floats##layout = bench::add<float>(name " 32f " #layout, channels, [](const Images<float>& i) {\
    veki##f##_32f_##layout##R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, size);                     \
  });
FLOATS("add", Add, C1, 1)
FLOATS("add", Add, C3, 3)
FLOATS("add", Add, C4, 4)
FLOATS("add", Add, AC4, 4)
FLOATS("divide", Div, C1, 1)
FLOATS("divide", Div, C3, 3)

}  // namespace
