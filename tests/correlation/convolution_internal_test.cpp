#include <vector>

#include "correlation/float_sums.h"
#include "kit/picture.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Four products at a time, row by row.
TEST(SumProducts, MatchesTemplatesInOneOrder) {
  const auto image = Picture<float>::random({40, 3, 0, GuardedMemory::endsAtGuard}, 1, 1);
  for (int width = 1; width <= 9; ++width) {
    const auto tpl = Picture<float>::random({width, 3, 0, GuardedMemory::endsAtGuard}, 1, 2);
    const vek::Overlay<float> overlay = {{{image.data(), image.stride()}, image.shape().size()},
                                         {tpl.data(), tpl.stride()}, tpl.shape().size(), false, false};
    std::vector<float> sums(41 - width);
    vek::sumProducts<vek::MatchingOrder>(overlay, 0, 0, (int32_t)sums.size(), sums.data());
    for (int x = 0; x < (int)sums.size(); ++x) {
      volatile float sum = 0;
      for (int y = 0; y < 3; ++y)
        for (int first = 0; first < width; first += 4) {
          volatile float p[4] = {0, -0.0f, -0.0f, -0.0f};
          for (int i = 0; i < std::min(4, width - first); ++i) p[i] = image(x + first + i, y) * tpl(first + i, y);
          const volatile float middle = p[1] + p[2], begun = sum + p[0], ends = p[3] + begun;
          sum = middle + ends;
        }
      ASSERT_EQ(sums[x], sum) << width << ", " << x;
    }
  }
}

}  // namespace
