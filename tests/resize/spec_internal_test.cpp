// Specs of images that are too large for a test.
#include "resize/spec.h"

#include <gtest/gtest.h>

namespace {

TEST(ResizeQueries, TellEnoughForARowWhereSinglePrecisionLosesColumns) {
  alignas(64) vek::ResizeSpec spec{};
  spec.tag = vek::resizeTag;
  spec.interpolation = vekInterpSuperSampling;
  spec.x = vek::makeAxis(183030232, 74876004);
  spec.y = vek::makeAxis(1, 1);
  int32_t size = 0;
  EXPECT_EQ(vekiResizeGetBufferSize_8u(reinterpret_cast<VekResizeSpec*>(&spec), {74876004, 1}, 1, &size), vekStatusOk);
  EXPECT_GE(size, 4 * (183030232 + 4) + 15);  // floats at a multiple of 16 bytes, and what registers read beyond
}

}  // namespace
