/*
 * Times the 8x8 cosine transforms over a whole image, one call per block. forEachBlock walks src1
 * in squares and dst in runs of 64 numbers and passes both addresses to run, which decides the
 * direction: the 8-bit and 2x2 inverses read dst and write src1, while the rest go from src1 to
 * dst.
 */
#include "kit/bench.h"
#include "vek/dct8x8.h"

namespace {

// All blocks of an image, each to or from 64 numbers in a row.
template <class T, class Run>
void forEachBlock(const bench::Images<T>& i, int32_t pixelSize, Run run) {
  char *pixels = (char*)i.src1, *block = (char*)i.dst;
  // Rows are packed without gaps, by the pixel's own size, which may be less than sizeof(T): 8u
  // pixels sit in images of int16_t. Width and height must be multiples of 8, or the last blocks
  // would pass the edge.
  const int32_t stride = bench::size.width * pixelSize;
  for (int y = 0; y < bench::size.height; y += 8)
    for (int x = 0; x < bench::size.width; x += 8, block += 64 * sizeof(T))
      run(pixels + y * stride + x * pixelSize, stride, (T*)block);
}

const bool forward = bench::add<int16_t>("dct 8x8 forward 8u16s", 1, [](const bench::Images<int16_t>& i) {
  forEachBlock(i, 1, [](void* pixels, int32_t stride, int16_t* block) {
    // -128 centres the pixels on zero, 0 to 255 becoming -128 to 127.
    vekiDCT8x8FwdLS_8u16s_C1R((const uint8_t*)pixels, stride, block, -128);
  });
});
const bool inverse = bench::add<int16_t>("dct 8x8 inverse 16s8u", 1, [](const bench::Images<int16_t>& i) {
  forEachBlock(i, 1, [](void* pixels, int32_t stride, int16_t* block) {
    // 128 undoes the shift, then the result is clipped: 130 + 128 = 258 becomes 255.
    vekiDCT8x8InvLSClip_16s8u_C1R(block, (uint8_t*)pixels, stride, 128, 0, 255);
  });
}, (size_t)bench::size.width * bench::size.height);
const bool corner = bench::add<int16_t>("dct 8x8 inverse 2x2 corner 16s", 1, [](const bench::Images<int16_t>& i) {
  forEachBlock(i, 2, [](void* pixels, int32_t, int16_t* block) { vekiDCT8x8Inv_2x2_16s_C1(block, (int16_t*)pixels); });
});
const bool floats = bench::add<float>("dct 8x8 forward 32f", 1, [](const bench::Images<float>& i) {
  forEachBlock(i, 4, [](void* pixels, int32_t, float* block) { vekiDCT8x8Fwd_32f_C1((const float*)pixels, block); });
});
const bool floatsInverse = bench::add<float>("dct 8x8 inverse 32f", 1, [](const bench::Images<float>& i) {
  forEachBlock(i, 4, [](void* pixels, int32_t, float* block) { vekiDCT8x8Inv_32f_C1((const float*)pixels, block); });
});

}  // namespace
