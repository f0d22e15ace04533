/*
 * Checks vek::sumProducts against a plain loop that makes the same float additions in the same
 * order, for narrow templates at each place where they fit into a 40 x 95 image. Values must be
 * equal, not just close, so regrouping the additions can fail the test.
 */
#include <algorithm>

#include "correlation/float_sums.h"
#include "kit/picture.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Four products at a time, row by row. Many rows of a template are taken some at a time.
TEST(SumProducts, MatchesTemplatesInOneOrder) {
  const auto image = Picture<float>::random({40, 95, 0, GuardedMemory::endsAtGuard}, 1, 1);
  for (const int height : {3, 60})
    for (int width = 1; width <= 9; ++width) {
      const auto tpl = Picture<float>::random({width, height, 0, GuardedMemory::endsAtGuard}, 1, 2);
      const vek::Overlay<float> overlay = {{{image.data(), image.stride()}, image.shape().size()},
                                           {tpl.data(), tpl.stride()}, tpl.shape().size(), false, false};
      Picture<float> sums({41 - width, 96 - height, 0, GuardedMemory::endsAtGuard}, 1);
      vek::sumProducts<vek::MatchingOrder>(overlay, 0, 0, sums.shape().size(), {sums.data(), sums.stride()});
      sums.forEach([&](int x, int y, int, float& value) {
        volatile float sum = 0;
        for (int j = 0; j < height; ++j)
          for (int first = 0; first < width; first += 4) {
            // Adding -0 leaves a number as it is, even another -0, so products past the template's
            // width change nothing. Volatile keeps each step apart and rounded to float.
            volatile float p[4] = {0, -0.0f, -0.0f, -0.0f};
            for (int i = 0; i < std::min(4, width - first); ++i) p[i] = image(x + first + i, y + j) * tpl(first + i, j);
            const volatile float middle = p[1] + p[2], begun = sum + p[0], ends = p[3] + begun;
            sum = middle + ends;
          }
        ASSERT_EQ(value, sum) << width << " x " << height << ", " << x << ", " << y;
      });
    }
}

}  // namespace
