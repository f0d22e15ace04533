/*
 * Checks the functions that multiply an image by weights falling from its middle to its edges, for
 * three pixel types, into another image and in place. The library's own weights are read off by
 * running the float form on an image of ones. They are first compared with the formulas, then
 * taken as given to predict every pixel with its exact rounding. Checksums pin the bits of the
 * weights, and the last test pins the order of the argument checks.
 */
#include "vek/window.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kit/arithmetic.h"
#include "kit/checksum.h"
#include "kit/picture.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Both forms for the three types, and the weights that they should come near to.
template <class T>
struct Forms {
  VekStatus(VEK_CALL* run)(const T*, int32_t, T*, int32_t, VekImageSize, uint8_t*);
  VekStatus(VEK_CALL* inPlace)(T*, int32_t, VekImageSize, uint8_t*);
};
struct Window {
  Forms<uint8_t> on8u;
  Forms<uint16_t> on16u;
  Forms<float> on32f;
  VekStatus(VEK_CALL* query)(VekElementType, VekImageSize, int32_t*);
  bool separable;
  double (*weight)(double distance);  // from 0 in the middle to 1 at the edge
};
// In the windows that are not separable, corners lie farther than 1 from the middle. Both formulas
// stay at their edge value there: 0 here, and 0.54 - 0.46 = 0.08 for hamming.
double bartlett(double distance) { return distance < 1 ? 1 - distance : 0; }
double hamming(double distance) { return distance < 1 ? 0.54 + 0.46 * std::cos(M_PI * distance) : 0.08; }

// WINDOW fills the first four members of Window in their order, so the order of the two must stay
// the same. FORMS(WinBartlett, 8u) gives {vekiWinBartlett_8u_C1R, vekiWinBartlett_8u_C1IR}.
#define FORMS(name, type) {veki##name##_##type##_C1R, veki##name##_##type##_C1IR}
#define WINDOW(name) FORMS(name, 8u), FORMS(name, 16u), FORMS(name, 32f), veki##name##GetBufferSize
const Window windows[] = {{WINDOW(WinBartlettSep), true, bartlett},
                          {WINDOW(WinHammingSep), true, hamming},
                          {WINDOW(WinBartlett), false, bartlett},
                          {WINDOW(WinHamming), false, hamming}};

// Widths and heights start at 3, as smaller sides are refused. Braces evaluate from left to right,
// so the gap uses i before the increment and the guarded end uses it after: the first shape has
// gap 0 and ends at the guard.
std::vector<kit::Shape> sizes() {
  std::vector<kit::Shape> all;
  int i = 0;
  for (const int width : {3, 4, 5, 6, 7, 8, 9, 17, 33, 64, 100, 259})
    for (const int height : {3, 4, 7, 8})
      all.push_back({width, height, i % 7, ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard});
  return all;
}

// The size is asked for as 32f whatever the pixels are; expectWeighted hands this memory to the
// integer forms too.
kit::CallerMemory workBuffer(const Window& window, const kit::Shape& shape) {
  int32_t size = 0;
  EXPECT_EQ(window.query(vekElement32f, shape.size(), &size), vekStatusOk);
  return kit::CallerMemory(size);
}

// The weights as an image of ones shows them.
Picture<float> weightsOf(const Window& window, const kit::Shape& shape) {
  Picture<float> ones(shape, 1);
  ones.forEach([](int, int, int, float& value) { value = 1; });
  // The temporary work buffer lives until the end of this statement, which covers the call.
  window.on32f.inPlace(ones.data(), ones.stride(), shape.size(), workBuffer(window, shape).begin());
  return ones;
}

// Distances between pixel centres, with the first and the last at 1: a length of 5 gives 1, 0.5,
// 0, 0.5, 1. The length must be at least 2.
double sideWeight(const Window& window, int i, int length) {
  return window.weight(std::abs(2.0 * i / (length - 1) - 1));
}

TEST(Window, FallsFromTheMiddleToTheEdges) {
  for (const Window& window : windows) {
    for (const kit::Shape& shape : sizes()) {
      const auto [width, height] = shape.size();
      auto weights = weightsOf(window, shape);
      weights.forEach([&](int x, int y, int, float& weight) {
        const double across = sideWeight(window, x, width), down = sideWeight(window, y, height);
        double expected = across * down;
        if (!window.separable) {
          // Distances are those of the pixels' outer edges here.
          const double dx = std::max(width / 2.0 - x, width / 2.0 - (width - 1 - x)) * 2 / width;
          // A width of 4 gives the distances 1, 0.5, 0.5, 1 across.
          const double dy = std::max(height / 2.0 - y, height / 2.0 - (height - 1 - y)) * 2 / height;
          // The middle row and column of odd sizes are an exception: they have the weights of a
          // side's window, measured between centres. For a height of 3 that is y = 1, since 2 * 1
          // + 1 == 3.
          expected = 2 * y + 1 == height ? across : 2 * x + 1 == width ? down : window.weight(std::hypot(dx, dy));
        }
        ASSERT_NEAR(weight, expected, 4e-7) << shape << ", at " << x << " " << y;
      });
    }
  }
}

TEST(Window, KeepsItsWeightsInEachRoundingMode) {
  for (const Window& window : windows) {
    for (const VekImageSize size : {VekImageSize{6, 6}, {33, 20}}) {
      const kit::Shape shape = {size.width, size.height, 0, GuardedMemory::endsAtGuard};
      // Taken before the arithmetic changes, as the reference for all the modes.
      const auto nearest = weightsOf(window, shape);
      kit::inEachArithmetic([&] {
        weightsOf(window, shape).forEach([&](int x, int y, int, float& weight) {
          EXPECT_NEAR(weight, nearest(x, y), 1e-6) << shape << ", at " << x << " " << y;
        });
      });
    }
  }
}

template <class T>
T weighted(T pixel, float down, float across) {
  // Volatile makes each product round to float by itself, without a fused or wider step in
  // between. Down is multiplied first, then across; the other order can round differently.
  // Integers round once more, in the current mode: by default 2.5 becomes 2.
  const volatile float first = pixel * down, second = first * across;
  if constexpr (std::is_floating_point_v<T>) return second;
  else return (T)std::rint((float)second);
}

template <class T>
void expectWeighted(const Window& window, const Forms<T>& forms) {
  for (const kit::Shape& shape : sizes()) {
    const auto weights = weightsOf(window, shape);
    // The sides' windows, from images whose middle has the weight 1.
    const auto columns = weightsOf(window, {shape.width, 3, 0, shape.edge});
    const auto rows = weightsOf(window, {3, shape.height, 0, shape.edge});
    const kit::CallerMemory work = workBuffer(window, shape);
    const auto src = Picture<T>::random(shape, 1, 1);
    auto dst = Picture<T>::random(shape, 1, 2), expected = dst, srcDst = src, replaced = src;
    const auto model = [&](int x, int y, int, T& value) {
      // A separable window rounds after each side's factor, so the product that weights already
      // holds would not do. Otherwise there is one factor, and the multiplication by 1 changes
      // nothing.
      value = window.separable ? weighted(src(x, y), rows(1, y), columns(x, 1)) : weighted(src(x, y), 1, weights(x, y));
    };
    expected.forEach(model);
    replaced.forEach(model);
    ASSERT_EQ(forms.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), work.begin()), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape;
    ASSERT_EQ(forms.inPlace(srcDst.data(), srcDst.stride(), shape.size(), work.begin()), vekStatusOk);
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

TEST(Window, MultipliesEveryPixelAndRoundsIt) {
  for (const Window& window : windows) {
    expectWeighted(window, window.on8u);
    expectWeighted(window, window.on16u);
    expectWeighted(window, window.on32f);
  }
}

// What rounds in the weights shows in integer images.
TEST(Window, KeepsTheBitsOfItsWeights) {
  // Separable windows are measured at a height of 3, where the middle row has the weight 1 down
  // and so shows the bits of the weights across unchanged.
  const auto checksum = [](const Window& window, int width, int height) {
    kit::Checksum sum;
    weightsOf(window, {width, height, 0, GuardedMemory::endsAtGuard}).forEach([&](int, int, int, float& weight) {
      sum.add(weight);
    });
    return sum;
  };
  // Sides from 1282 on are added up in another way.
  EXPECT_EQ(checksum(windows[0], 1281, 3), 0x07b2a62eu);
  EXPECT_EQ(checksum(windows[0], 1282, 3), 0x6ba5945du);
  EXPECT_EQ(checksum(windows[1], 200, 3), 0x122613f0u);
  EXPECT_EQ(checksum(windows[2], 61, 34), 0x3cb8fb01u);
  EXPECT_EQ(checksum(windows[3], 61, 34), 0x73e5999cu);
}

TEST(Window, ChecksPointersThenTheSizeThenStrides) {
  uint8_t pixels[9] = {}, work[128];
  int32_t size = -1;
  for (const Window& window : windows) {
    // Here too several faults meet: the null buffer wins over the width of 2 and the strides of 0,
    // then the width over the stride. In the query the size is checked before the type.
    EXPECT_EQ(window.on8u.run(pixels, 0, pixels, 0, {2, 3}, nullptr), vekStatusNullPointer);
    EXPECT_EQ(window.on8u.run(pixels, 0, pixels, 3, {2, 3}, work), vekStatusInvalidSize);
    EXPECT_EQ(window.on8u.inPlace(pixels, 0, {3, 3}, work), vekStatusInvalidStep);
    EXPECT_EQ(window.query(vekElement32f, {3, 3}, nullptr), vekStatusNullPointer);
    EXPECT_EQ(window.query(vekElement16s, {3, 2}, &size), vekStatusInvalidSize);
    EXPECT_EQ(window.query(vekElement16s, {3, 3}, &size), vekStatusUnsupportedDataType);
    EXPECT_EQ(window.query(vekElement8u, {1 << 28, 1 << 28}, &size), vekStatusInvalidSize);
    EXPECT_EQ(size, -1);
    EXPECT_EQ(window.query(vekElement8u, {5, 3}, &size), vekStatusOk);
    EXPECT_EQ(size, 112);
    // Back to -1, so that the next window's refusals can again be seen to write nothing.
    size = -1;
  }
}

}  // namespace
