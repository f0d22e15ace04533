// Work sizes of specs whose initialisations are still to come.
#include "resize/spec.h"

#include <gtest/gtest.h>

namespace {

int32_t workSize(const vek::ResizeSpec& given, VekImageSize tile) {
  alignas(64) vek::ResizeSpec spec = given;
  int32_t size = 0;
  EXPECT_EQ(vekiResizeGetBufferSize_8u(reinterpret_cast<VekResizeSpec*>(&spec), tile, 3, &size), vekStatusOk);
  return size;
}

TEST(ResizeQueries, TellTheWorkSizeOfEveryMethod) {
  vek::ResizeSpec spec{};
  spec.tag = vek::resizeTag;
  spec.y = vek::makeAxis(480, 240);
  spec.x = vek::makeAxis(640, 320);
  spec.interpolation = vekInterpSuperSampling;
  EXPECT_EQ(workSize(spec, {320, 240}), 7788);
  spec.y = vek::makeAxis(500, 300);  // five rows make three: each is part of up to three
  EXPECT_EQ(workSize(spec, {100, 240}), 12 * 224 * 3 + 4 * 3 + 4 * 3 * 3 + 96);

  spec.interpolation = vekInterpLinear;
  spec.antialiasing = 1;
  spec.halfWidthX = spec.halfWidthY = 4;
  spec.x.lowEdgeCount = spec.y.highEdgeCount = 2;
  spec.x.highEdgeCount = 1;
  spec.y.lowEdgeCount = 3;
  EXPECT_EQ(workSize(spec, {320, 240}), 960 + 1280 + 9 * 3840 + 64 + 64 + 32 + 96 + 64 + 64);
}

}  // namespace
