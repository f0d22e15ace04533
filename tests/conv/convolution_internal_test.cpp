/*
 * Checks two inner parts of convolution. The layout that spares alpha must give the colours of the
 * plain four-channel layout, by the direct and the Fourier method and for both shapes of result.
 * The sums of products of floats must equal a scalar loop exactly, which ties them to one order of
 * additions.
 */
#include <vector>

#include "conv/convolve.h"
#include "conv/float_sums.h"
#include "kit/picture.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Alpha stays as it was; the colours are those of four channels.
template <class T>
void expectColours(VekAlgorithmMode mode) {
  const auto image = Picture<T>::random({30, 6, 1, GuardedMemory::endsAtGuard}, 4, 1);
  const auto kernel = Picture<T>::random({5, 3, 0, GuardedMemory::endsAtGuard}, 4, 2);
  const int32_t divisor = std::is_same_v<T, float> ? 1 : 1000;
  // Method and shape are joined in one mode, so the shape is a matter of its bit. A full result
  // measures 30 + 5 - 1 = 34 by 6 + 3 - 1 = 8, a valid one 30 - 5 + 1 = 26 by 6 - 3 + 1 = 4.
  const bool isFull = !(mode & vekShapeValid);
  const auto before = Picture<T>::random({isFull ? 34 : 26, isFull ? 8 : 4, 3, GuardedMemory::endsAtGuard}, 4, 3);
  auto dst = before, expected = before;
  // convolve gets no size for its work space, so this must be enough for every mode and type tried
  // here.
  std::vector<uint8_t> work(1 << 20);
  const auto run = [&](auto layout, Picture<T>& to) {
    return vek::convolve<decltype(layout), T>({image.data(), image.stride()}, image.shape().size(),
                                              {kernel.data(), kernel.stride()}, kernel.shape().size(),
                                              {to.data(), to.stride()}, divisor, mode, work.data());
  };
  ASSERT_EQ(run(vek::C4(), expected), vekStatusOk);
  // The run with four channels has overwritten alpha, so the old values are put back before
  // comparing.
  expected.forEach([&](int x, int y, int c, T& value) { value = c == 3 ? before(x, y, c) : value; });
  ASSERT_EQ(run(vek::AC4(), dst), vekStatusOk);
  EXPECT_EQ(dst, expected) << sizeof(T) << "-byte elements, mode " << mode;
}

TEST(Convolve, LeavesAlphaAlone) {
  for (const int32_t method : {vekMethodDirect, vekMethodFourier})
    for (const int32_t shape : {vekShapeFull, vekShapeValid}) {
      expectColours<uint8_t>(method | shape);
      expectColours<int16_t>(method | shape);
      expectColours<float>(method | shape);
    }
}

// Four products at a time, row by row.
TEST(SumProducts, MatchesTemplatesInOneOrder) {
  const auto image = Picture<float>::random({40, 3, 0, GuardedMemory::endsAtGuard}, 1, 1);
  // Widths from 1 to 9 cover an incomplete group of four, full groups, and full groups with a
  // remainder.
  for (int width = 1; width <= 9; ++width) {
    const auto window = Picture<float>::random({width, 3, 0, GuardedMemory::endsAtGuard}, 1, 2);
    const vek::Windows<float> windows = {{{image.data(), image.stride()}, image.shape().size()},
                                         {window.data(), window.stride()}, window.shape().size(), false, false};
    // A window fits at 40 - width + 1 places in a row of the image.
    std::vector<float> sums(41 - width);
    vek::sumProducts<vek::MatchingOrder>(windows, 0, 0, (int32_t)sums.size(), sums.data());
    for (int x = 0; x < (int)sums.size(); ++x) {
      // Storing each step in a volatile keeps the compiler from reordering the additions or fusing
      // them with the products.
      volatile float sum = 0;
      for (int y = 0; y < 3; ++y)
        for (int first = 0; first < width; first += 4) {
          // Places past the window hold -0.0f, since adding it changes no sum, not even one of
          // -0.0f. The first place is always filled.
          volatile float p[4] = {0, -0.0f, -0.0f, -0.0f};
          for (int i = 0; i < std::min(4, width - first); ++i) p[i] = image(x + first + i, y) * window(first + i, y);
          // The order is (p1 + p2) + (p3 + (sum + p0)), the sum so far entering with the first
          // product. Any other grouping may round differently and fail the exact comparison below.
          const volatile float middle = p[1] + p[2], begun = sum + p[0], ends = p[3] + begun;
          sum = middle + ends;
        }
      ASSERT_EQ(sums[x], sum) << width << ", " << x;
    }
  }
}

}  // namespace
