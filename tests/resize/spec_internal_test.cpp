// Specs of images that are too large for a test.
#include "resize/spec.h"

#include <gtest/gtest.h>

namespace {

TEST(ResizeQueries, TellEnoughForARowWhereSinglePrecisionLosesColumns) {
  // What the operation takes, from a multiple of 16 bytes on; the second, a little more, is known to callers.
  const struct { int32_t src, dst, tile, channels, needed; } rows[] = {
      {183030232, 74876004, 74876004, 1, 4 * (183030232 + 4) + 15}, {78807573, 18308369, 17608245, 4, 1212702880}};
  for (const auto& [src, dst, tile, channels, needed] : rows) {
    alignas(64) vek::ResizeSpec spec{};
    spec.tag = vek::resizeTag;
    spec.interpolation = vekInterpSuperSampling;
    spec.x = vek::makeAxis(src, dst);
    spec.y = vek::makeAxis(1, 1);
    int32_t size = 0;
    EXPECT_EQ(vekiResizeGetBufferSize_8u(reinterpret_cast<VekResizeSpec*>(&spec), {tile, 1}, channels, &size),
              vekStatusOk);
    EXPECT_GE(size, needed);
  }
}

}  // namespace
