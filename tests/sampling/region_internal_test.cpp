// Scaling by tables of any owner.
#include "sampling/region.h"

#include <algorithm>
#include <vector>

#include "kit/picture.h"
#include "resize/byte_rows.h"
#include "sampling/float_rows.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Positions whose taps lie in the source, and weights that are new for each.
struct Axis {
  std::vector<int32_t> index;
  std::vector<uint8_t> weights;
  int weightSize;

  Axis(vek::Taps taps, int32_t src, int32_t count, bool isFixed) : weightSize(taps.weightSize) {
    const int before = taps.count / 2 - 1;
    for (int32_t i = 0; i < count; ++i) {
      index.push_back(before + (int32_t)((int64_t)i * (src - taps.count) / std::max(count - 1, 1)));
      for (int k = 0; k < weightSize / (isFixed ? 2 : 4); ++k) {
        const float weight = (float)((i * 7 + k * 3) % 16) / 16;
        const int16_t fixed = vek::byteWeight(weight);
        const auto* const bytes = isFixed ? (const uint8_t*)&fixed : (const uint8_t*)&weight;
        weights.insert(weights.end(), bytes, bytes + (isFixed ? 2 : 4));
      }
    }
  }

  Axis reversed() const {
    Axis result = *this;
    std::reverse(result.index.begin(), result.index.end());
    const size_t count = index.size();
    for (size_t i = 0; i < count; ++i)
      std::copy_n(weights.begin() + i * weightSize, weightSize, result.weights.begin() + (count - 1 - i) * weightSize);
    return result;
  }

  vek::AxisTables tables() const { return {index.data(), weights.data(), (int32_t)index.size()}; }
};

template <class T>
void expectMirrorImage(const vek::TileMethod& method, VekImageSize from, VekImageSize to) {
  const auto src = Picture<T>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, method.channels, 1);
  const bool isFixed = sizeof(T) == 1 && method.x.weightSize == 2;
  const Axis x(method.x, from.width, to.width, isFixed), y(method.y, from.height, to.height, isFixed);
  const int64_t workSize = vek::regionWorkSize(method, to.width) + vek::planSize(method, to.width) + 15;
  const kit::CallerMemory work(workSize);
  const auto scaled = [&](const Axis& x, const Axis& y) {
    auto dst = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, method.channels, 2);
    vek::scaleRegion(method, method.inner, {src.data(), src.stride()}, {dst.data(), dst.stride()}, x.tables(),
                     y.tables(), vek::WorkBuffer(work.begin(), workSize));
    return dst;
  };
  const auto plain = scaled(x, y), mirrored = scaled(x.reversed(), y.reversed());
  auto expected = mirrored;
  expected.forEach([&](int i, int j, int c, T& value) { value = plain(to.width - 1 - i, to.height - 1 - j, c); });
  EXPECT_EQ(mirrored, expected) << method.channels << " channels, " << method.x.count << " taps";
}

TEST(ResizeRegion, TakesFallingIndices) {
  for (const VekImageSize to : {VekImageSize{1, 1}, {33, 9}, {1500, 40}, {3000, 5}}) {
    expectMirrorImage<uint8_t>(vek::byteRows<vek::C3>, {1900, 20}, to);
    expectMirrorImage<uint16_t>(vek::floatRows<2, uint16_t, vek::C1>, {1900, 20}, to);
    expectMirrorImage<float>(vek::floatRows<4, float, vek::C3>, {1900, 20}, to);
    expectMirrorImage<int16_t>(vek::floatRows<6, int16_t, vek::C1>, {1900, 20}, to);
  }
}

}  // namespace
