// Destinations that begin in the second row of a source, where each row is made of the result above it; and the other
// way round, where each is made of what was below it.
#include <gtest/gtest.h>

#include <vector>

#include "vek/add.h"
#include "vek/copy.h"
#include "vek/logic.h"

namespace {

// call(src, stride, dst, size) must do as model(src, dst) does to each element, from the first row to the last. Rows
// follow each other downwards and, where functions take such images, upwards, with gaps and without.
template <class T>
void expectRunning(int channels, auto call, auto model, bool alsoUpwards = true) {
  constexpr int height = 40;
  for (const int width : {1, 2, 5, 11, 16, 21, 100})
    for (const int gap : {0, 3})
      for (const bool upwards : {false, alsoUpwards})
        for (const int srcRow : {0, 1}) {
          const int length = width * channels, rowLength = length + gap;
          std::vector<T> image(rowLength * height);
          for (size_t i = 0; i < image.size(); ++i) image[i] = (T)((uint32_t)i * 2654435761u >> 27);
          auto expected = image;
          const int step = upwards ? -rowLength : rowLength, first = upwards ? rowLength * (height - 1) : 0;
          const int src = first + srcRow * step, dst = first + (1 - srcRow) * step;
          for (int y = 0; y + 1 < height; ++y)
            for (int i = 0; i < length; ++i) {
              T& result = expected[dst + y * step + i];
              result = model(expected[src + y * step + i], result);
            }
          EXPECT_EQ(call(&image[src], step * (int)sizeof(T), &image[dst], VekImageSize{width, height - 1}),
                    vekStatusOk);
          ASSERT_EQ(image, expected) << width << " columns, gaps of " << gap << (upwards ? ", upwards" : "")
                                     << (srcRow ? ", scrolled up" : "");
        }
}

TEST(RunningRows, BuildOnTheRowAbove) {
  const auto sum = [](auto a, auto b) { return a + b; };
  expectRunning<uint16_t>(3, [](const uint16_t* above, int stride, uint16_t* below, VekImageSize size) {
    return vekiAdd_16u_C3IRSfs(above, stride, below, stride, size, 0);
  }, sum);
  expectRunning<float>(1, [](const float* above, int stride, float* below, VekImageSize size) {
    return vekiAdd_32f_C1R(above, stride, below, stride, below, stride, size);
  }, sum);
  expectRunning<uint8_t>(1, [](const uint8_t* above, int stride, uint8_t* below, VekImageSize size) {
    return vekiAddC_8u_C1RSfs(above, stride, 1, below, stride, size, 0);
  }, [](uint8_t a, uint8_t) { return a + 1; });
}

TEST(RunningRows, AreCopiedOverAndOver) {
  const auto first = [](auto a, auto) { return a; };
  expectRunning<uint8_t>(1, [](const uint8_t* above, int stride, uint8_t* below, VekImageSize size) {
    return vekiCopy_8u_C1R(above, stride, below, stride, size);
  }, first);
  expectRunning<uint32_t>(1, [](const uint32_t* above, int stride, uint32_t* below, VekImageSize size) {
    return vekiCopy_8u_AC4R((const uint8_t*)above, stride, (uint8_t*)below, stride, size);
  }, [](uint32_t a, uint32_t b) { return (a & 0xFFFFFF) | (b & 0xFF000000); });
  const std::vector<uint8_t> mask(4000, 1);
  expectRunning<uint16_t>(1, [&](const uint16_t* above, int stride, uint16_t* below, VekImageSize size) {
    return vekiCopy_16u_C1MR(above, stride, below, stride, size, mask.data(), size.width);
  }, first);
}

// The second row is what the first one predicts but for a difference.
TEST(RunningRows, PredictorsAreUndone) {
  expectRunning<uint8_t>(1, [](const uint8_t* above, int stride, uint8_t* below, VekImageSize size) {
    return vekiXor_8u_C1IR(above, stride, below, stride, size);
  }, [](uint8_t a, uint8_t b) { return a ^ b; }, false);
}

}  // namespace
