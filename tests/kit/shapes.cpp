/*
 * Builds, on the first call only, the list of shapes that tests share.
 */
#include "kit/picture.h"

namespace kit {

const std::vector<Shape>& shapes() {
  static const std::vector<Shape> all = [] {
    std::vector<Shape> shapes;
    const int gaps[] = {0, 1, 6, 0, 16, 27};
    int i = 0;
    // Each width comes twice, once against either guard, while heights and gaps rotate.
    const auto add = [&](int width) {
      for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard})
        shapes.push_back({width, 1 + i % 4, gaps[i % 6], edge}), ++i;
    };
    for (int width = 1; width <= 50; ++width) add(width);
    for (int width : {63, 64, 65, 100, 255, 259}) add(width);
    return shapes;
  }();
  return all;
}

}  // namespace kit
