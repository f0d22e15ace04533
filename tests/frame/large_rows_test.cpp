// Images so large that their results go past the caches, by each kind of row that operations have: every row must be
// what the same function makes of it alone.
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "kit/exceptions.h"
#include "vek/alpha.h"
#include "vek/compare.h"
#include "vek/convert.h"
#include "vek/logic.h"
#include "vek/minmax.h"
#include "vek/threshold.h"

namespace {

// Rows of any pixel. All rows together are more than most caches hold.
constexpr int32_t rowBytes = 48000, height = (34 << 20) / rowBytes;

// call(src, srcStride, dst, dstStride, size), with the bytes of a pixel of each. Every row of the source begins a pixel
// later than the one before it.
void expectRows(int srcPixel, int dstPixel, auto call) {
  static const std::vector<uint8_t> src = [] {
    std::vector<uint8_t> bytes(16 * (rowBytes + height) + 4800);
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = (uint8_t)(i * 2654435761u >> 24);
    return bytes;
  }();
  alignas(16) static uint8_t dst[(rowBytes + 16) * height];
  const int32_t width = rowBytes / dstPixel;
  std::vector<uint8_t> expected((width + height) * dstPixel);
  EXPECT_EQ(call(src.data(), srcPixel, expected.data(), 1, VekImageSize{width + height, 1}), vekStatusOk);
  // Results may go straight past the caches where rows begin and end at multiples of 16 bytes.
  for (const int32_t dstStride : {rowBytes + 5, rowBytes + 16}) {
    std::memset(dst, 9, sizeof(dst));
    EXPECT_EQ(call(src.data(), srcPixel, dst, dstStride, VekImageSize{width, height}), vekStatusOk);
    for (int y = 0; y < height; ++y) {
      const uint8_t* const row = &dst[(size_t)y * dstStride];
      ASSERT_EQ(std::memcmp(row, &expected[y * dstPixel], rowBytes), 0) << y;
      for (int i = rowBytes; i < dstStride; ++i) ASSERT_EQ(row[i], 9) << y;
    }
  }
}

template <class S, class D, class... More>
void expectRows(VekStatus(VEK_CALL* f)(const S*, int32_t, D*, int32_t, VekImageSize, More...), int channels,
                int dstChannels, std::type_identity_t<More>... more) {
  expectRows(channels * sizeof(S), dstChannels * sizeof(D),
             [=](const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t stride, VekImageSize roi) {
               return f((const S*)src, srcStride, (D*)dst, stride, roi, more...);
             });
}

// The second source is the first from another place on.
template <class S, class D, class... More>
void expectRows(VekStatus(VEK_CALL* f)(const S*, int32_t, const S*, int32_t, D*, int32_t, VekImageSize, More...),
                int channels, int dstChannels, std::type_identity_t<More>... more) {
  expectRows(channels * sizeof(S), dstChannels * sizeof(D),
             [=](const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t stride, VekImageSize roi) {
               return f((const S*)src, srcStride, (const S*)(src + 4800), srcStride, (D*)dst, stride, roi, more...);
             });
}

TEST(LargeRows, OfOneImage) {
  const kit::MaskedExceptions masked;  // any bits are floats
  expectRows(vekiConvert_8u16s_C1R, 1, 1);
  expectRows(vekiConvert_8u32f_C3R, 3, 3);
  expectRows(vekiConvert_8s32s_C4R, 4, 4);
  expectRows(vekiConvert_16u8u_C1R, 1, 1);
  expectRows(vekiConvert_16s32f_C1R, 1, 1);
  expectRows(vekiConvert_32s8s_C3R, 3, 3);
  expectRows(vekiConvert_32f16u_C1R, 1, 1, vekRoundToZero);
  expectRows(vekiConvert_32f32s_C1RSfs, 1, 1, vekRoundNearestEven, 1);
}

TEST(LargeRows, WithConstants) {
  const kit::MaskedExceptions masked;
  const uint8_t bytes[] = {30, 60, 90, 120, 150, 180};
  const uint16_t words[] = {3000, 6000, 9000, 12000, 15000, 18000};
  const float floats[] = {1, 2, 3, 4, 5, 6};
  expectRows(vekiThreshold_GT_8u_C1R, 1, 1, 99);
  expectRows(vekiThreshold_GT_8u_C3R, 3, 3, bytes);
  expectRows(vekiThreshold_GTVal_16u_C3R, 3, 3, words, words + 3);
  expectRows(vekiThreshold_GTVal_32f_C4R, 4, 4, floats, floats + 1);
  expectRows(vekiThreshold_LTValGTVal_32f_C3R, 3, 3, floats, floats, floats + 3, floats + 2);
}

TEST(LargeRows, OfTwoImages) {
  const kit::MaskedExceptions masked;
  const uint16_t key[] = {1, 2, 3};
  expectRows(vekiXor_16u_C1R, 1, 1);
  expectRows(vekiXor_32s_C3R, 3, 3);
  expectRows(vekiMinEvery_32f_C1R, 1, 1);
  expectRows(vekiCompare_8u_C3R, 3, 1, vekCompareLess);
  expectRows(vekiCompare_16s_C4R, 4, 1, vekCompareLess);
  expectRows(vekiCompare_32f_C1R, 1, 1, vekCompareLess);
  expectRows(vekiCompColorKey_16u_C3R, 3, 3, key);
  expectRows(vekiAlphaComp_8u_AC4R, 4, 4, vekCompositeXor);
}

}  // namespace
