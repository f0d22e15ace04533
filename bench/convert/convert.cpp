/*
 * Registers benchmarks of conversions between pixel types and between bytes and bits, and of
 * functions that draw test images or add noise. Images has one element type for sources and
 * destination, so a conversion between types uses the wider one there and casts the pointer of the
 * narrower side, with a stride to match. Those that cast the destination also pass the size of the
 * result in bytes as the last argument.
 */
#include "kit/bench.h"
#include "vek/convert.h"
#include "vek/noise.h"
#include "vek/testimage.h"

namespace {

// Multiplied by the bytes per pixel of the narrower type, this gives the size of a result.
constexpr size_t pixels = (size_t)bench::size.width * bench::size.height;

// i.stride is in bytes of float rows: divided by 4 it counts elements, and times sizeof(T) it is
// the stride of as many elements of T. A stride of 6000 becomes 1500 for uint8_t and 3000 for
// uint16_t. The source values are simply the bytes of the float image read as T.
#define TO_FLOAT(type, T, channels)                                                                            \
  const bool toFloat##type##C##channels = bench::add<float>(                                                   \
      "convert " #type " to 32f C" #channels, channels, [](const bench::Images<float>& i) {                    \
        vekiConvert_##type##32f_C##channels##R((const T*)i.src1, i.stride / 4 * sizeof(T), i.dst, i.stride,    \
                                               bench::size);                                                   \
      });
TO_FLOAT(8u, uint8_t, 1)
TO_FLOAT(8u, uint8_t, 3)
TO_FLOAT(16u, uint16_t, 1)
TO_FLOAT(16s, int16_t, 1)

#define FROM_FLOAT(type, T, channels, rounding)                                                                    \
  const bool fromFloat##type##C##channels##rounding = bench::add<float>(                                           \
      "convert 32f to " #type " C" #channels " " #rounding, channels,                                              \
      [](const bench::Images<float>& i) {                                                                          \
        vekiConvert_32f##type##_C##channels##R(i.src1, i.stride, (T*)i.dst, i.stride / 4 * sizeof(T), bench::size, \
                                               vekRound##rounding);                                                \
      },                                                                                                           \
      pixels * channels * sizeof(T));
FROM_FLOAT(8u, uint8_t, 1, NearestEven)
FROM_FLOAT(8u, uint8_t, 1, HalfAway)
FROM_FLOAT(8u, uint8_t, 3, NearestEven)
FROM_FLOAT(16u, uint16_t, 1, NearestEven)
FROM_FLOAT(16s, int16_t, 1, NearestEven)
FROM_FLOAT(16s, int16_t, 1, HalfAway)

#define TO_BYTES(type, T)                                                                                       \
  const bool toBytes##type = bench::add<T>(                                                                     \
      "convert " #type " to 8u C1", 1,                                                                          \
      [](const bench::Images<T>& i) {                                                                           \
        vekiConvert_##type##8u_C1R(i.src1, i.stride, (uint8_t*)i.dst, bench::size.width, bench::size);          \
      },                                                                                                        \
      pixels);                                                                                                  \
  const bool scaled##type = bench::add<T>(                                                                      \
      "scale " #type " to 8u C1", 1,                                                                            \
      [](const bench::Images<T>& i) {                                                                           \
        vekiScale_##type##8u_C1R(i.src1, i.stride, (uint8_t*)i.dst, bench::size.width, bench::size, 2);         \
      },                                                                                                        \
      pixels);
TO_BYTES(16u, uint16_t)
TO_BYTES(16s, int16_t)
TO_BYTES(32s, int32_t)

const bool scaledShift = bench::add<int32_t>(
    "convert 32s to 16s C1 scaled", 1,
    [](const bench::Images<int32_t>& i) {
      // An int16_t is half as wide as an int32_t, hence half the stride; pixels * 2 below is the
      // result in bytes.
      vekiConvert_32s16s_C1RSfs(i.src1, i.stride, (int16_t*)i.dst, i.stride / 2, bench::size, vekRoundNearestEven, 3);
    },
    pixels * 2);
const bool scaledFloats = bench::add<float>(
    "convert 32f to 8u C1 scaled", 1,
    [](const bench::Images<float>& i) {
      // A quarter of the float stride, since a byte takes the place of 4.
      vekiConvert_32f8u_C1RSfs(i.src1, i.stride, (uint8_t*)i.dst, i.stride / 4, bench::size, vekRoundNearestEven, 1);
    },
    pixels);

// Eight pixels share a byte, so a row of 100 takes 13 bytes; the rows still start i.stride apart.
const bool bitsToGrey = bench::add<uint8_t>("bits to 8u", 1, [](const bench::Images<uint8_t>& i) {
  vekiBinToGray_1u8u_C1R(i.src1, i.stride, 0, i.dst, i.stride, bench::size, 0, 255);
});
const bool greyToBits = bench::add<uint8_t>("8u to bits", 1, [](const bench::Images<uint8_t>& i) {
  vekiGrayToBin_8u1u_C1R(i.src1, i.stride, i.dst, i.stride, 0, bench::size, 127);
});
// Nothing is read from the sources here or in the next two: the functions get the destination
// alone.
const bool jaehne = bench::add<uint8_t>("jaehne 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  vekiImageJaehne_8u_C1R(i.dst, i.stride, bench::size);
});
const bool jaehneColours = bench::add<uint8_t>("jaehne 8u C3", 3, [](const bench::Images<uint8_t>& i) {
  vekiImageJaehne_8u_C3R(i.dst, i.stride, bench::size);
});
const bool ramp = bench::add<uint8_t>("ramp 8u C3", 3, [](const bench::Images<uint8_t>& i) {
  vekiImageRamp_8u_C3R(i.dst, i.stride, bench::size, 0, 0.001f, vekRampAlongXY);
});
// The noise goes onto dst in place and nothing here resets it, so a call works on what the
// previous one left.
const bool uniform = bench::add<uint8_t>("uniform noise 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  // A new seed for each call makes each start from the same state, whatever the function does to
  // it through the pointer.
  uint32_t seed = 1;
  vekiAddRandUniform_8u_C1IR(i.dst, i.stride, bench::size, 0, 20, &seed);
});
const bool gauss = bench::add<uint8_t>("gaussian noise 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  uint32_t seed = 1;
  vekiAddRandGauss_8u_C1IR(i.dst, i.stride, bench::size, 0, 20, &seed);
});

}  // namespace
