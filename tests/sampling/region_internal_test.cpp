// Scaling by tables of any owner, by regions and by strips.
#include "sampling/region.h"

#include <algorithm>
#include <vector>

#include "kit/picture.h"
#include "resize/byte_rows.h"
#include "sampling/float_rows.h"
#include "sampling/strip_filters.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Positions whose taps lie in the source, and weights that are new for each.
struct Axis {
  std::vector<int32_t> index;
  std::vector<uint8_t> weights;
  // In bytes for one position, not in weights.
  int weightSize;

  Axis(vek::Taps taps, int32_t src, int32_t count, bool isFixed) : weightSize(taps.weightSize) {
    // An index names the tap at place count / 2 - 1, so this many taps come before it: 0 of two, 1
    // of four, 2 of six.
    const int before = taps.count / 2 - 1;
    for (int32_t i = 0; i < count; ++i) {
      // Spreads the positions evenly from the first that fits to the last. With 6 taps, 20 source
      // pixels and 9 positions the last index is 2 + 8 * 14 / 8 = 16, whose taps are 14 to 19. A
      // single position gets the first, and max keeps it from dividing by 0.
      index.push_back(before + (int32_t)((int64_t)i * (src - taps.count) / std::max(count - 1, 1)));
      for (int k = 0; k < weightSize / (isFixed ? 2 : 4); ++k) {
        // Sixteenths from 0 to 15, which need not add up to 1. The first weights of successive
        // positions are 0, 7, 14 and 5 sixteenths, so weights taken from the wrong position show.
        const float weight = (float)((i * 7 + k * 3) % 16) / 16;
        const int16_t fixed = vek::byteWeight(weight);
        const auto* const bytes = isFixed ? (const uint8_t*)&fixed : (const uint8_t*)&weight;
        weights.insert(weights.end(), bytes, bytes + (isFixed ? 2 : 4));
      }
    }
  }

  // Turns round the order of positions but not that of the weights within one, because the source
  // is not mirrored: position count - 1 - i gets exactly the taps and weights that i had.
  Axis reversed() const {
    Axis result = *this;
    std::reverse(result.index.begin(), result.index.end());
    const size_t count = index.size();
    for (size_t i = 0; i < count; ++i)
      std::copy_n(weights.begin() + i * weightSize, weightSize, result.weights.begin() + (count - 1 - i) * weightSize);
    return result;
  }

  // Passes pointers into the vectors, so the Axis has to outlive the scaling.
  vek::AxisTables tables() const { return {index.data(), weights.data(), (int32_t)index.size()}; }
};

// This and scale are overloaded for both kinds of method, so that the templates below can serve
// regions and strips alike.
int64_t workSizeOf(const vek::TileMethod& method, int32_t columns) {
  return vek::regionWorkSize(method, columns) + vek::planSize(method, columns) + 15;
}
int64_t workSizeOf(const vek::StripMethod& method, int32_t columns) {
  // Four bytes for each channel of a row, for as many rows as there are vertical taps: 4 taps, 33
  // columns and 3 channels make 1584 + 64. The cast comes first to multiply in 64 bits.
  return 4 * (int64_t)method.y.count * columns * method.channels + 64;
}

void scale(const vek::TileMethod& method, vek::Image<const void> src, vek::Image<void> dst, const Axis& x,
           const Axis& y, vek::WorkBuffer work) {
  vek::scaleRegion(method, method.inner, src, dst, x.tables(), y.tables(), work);
}
void scale(const vek::StripMethod& method, vek::Image<const void> src, vek::Image<void> dst, const Axis& x,
           const Axis& y, vek::WorkBuffer work) {
  vek::scaleStrips(method, src, dst, x.tables(), y.tables(), work);
}

template <class T, class Method>
Picture<T> scaled(const Method& method, const Picture<T>& src, VekImageSize to, const Axis& x, const Axis& y) {
  const int64_t workSize = workSizeOf(method, to.width);
  const kit::CallerMemory work(workSize);
  // Random contents make it unlikely that pixels left unwritten match their mirror image.
  auto dst = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, method.channels, 2);
  scale(method, {src.data(), src.stride()}, {dst.data(), dst.stride()}, x, y, vek::WorkBuffer(work.begin(), workSize));
  return dst;
}

template <class T, class Method>
void expectMirrorImage(const Method& method, VekImageSize from, VekImageSize to) {
  const auto src = Picture<T>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, method.channels, 1);
  // Weights of two bytes in all can just be a single fixed-point one. Byte strips have larger
  // weights and take floats.
  const bool isFixed = sizeof(T) == 1 && method.x.weightSize == 2;
  const Axis x(method.x, from.width, to.width, isFixed), y(method.y, from.height, to.height, isFixed);
  // The reversed axes are temporaries, which last until the call has returned.
  const auto plain = scaled(method, src, to, x, y), mirrored = scaled(method, src, to, x.reversed(), y.reversed());
  auto expected = mirrored;
  // Reversing both axes turns the picture by 180 degrees. Every value is overwritten; the copy
  // serves for its shape.
  expected.forEach([&](int i, int j, int c, T& value) { value = plain(to.width - 1 - i, to.height - 1 - j, c); });
  EXPECT_EQ(mirrored, expected) << method.channels << " channels, " << method.x.count << " taps";
}

// A method whose pixels are all made by one filter.
template <int Taps, class T, class Layout>
vek::StripMethod innerStrips() {
  vek::StripMethod method = vek::strips<Taps, T, Layout>;
  // A reversed pixel is made in another place. If the place decided on the filter, results might
  // differ by rounding, so the bands get the inner filter too. The method is a copy, which leaves
  // the shared one as it was.
  method.bands = method.inner;
  return method;
}

// From a source of 1900 x 20 these shrink and enlarge in each direction, and 1 x 1 has a single
// position.
constexpr VekImageSize sizes[] = {{1, 1}, {33, 9}, {1500, 40}, {3000, 5}};

TEST(ResizeRegion, TakesFallingIndices) {
  for (const VekImageSize to : sizes) {
    expectMirrorImage<uint8_t>(vek::byteRows<vek::C3>, {1900, 20}, to);
    expectMirrorImage<uint16_t>(vek::floatRows<2, uint16_t, vek::C1>, {1900, 20}, to);
    expectMirrorImage<float>(vek::floatRows<4, float, vek::C3>, {1900, 20}, to);
    expectMirrorImage<int16_t>(vek::floatRows<6, int16_t, vek::C1>, {1900, 20}, to);
  }
}

TEST(Strips, TakeFallingIndices) {
  for (const VekImageSize to : sizes) {
    expectMirrorImage<uint16_t>(innerStrips<2, uint16_t, vek::C1>(), {1900, 20}, to);
    expectMirrorImage<float>(innerStrips<4, float, vek::C3>(), {1900, 20}, to);
    expectMirrorImage<uint8_t>(innerStrips<6, uint8_t, vek::C4>(), {1900, 20}, to);
  }
}

// Whether a row is filtered by itself or beside three others is a matter of time alone.
template <class T, class Layout>
void expectSameByFourRows() {
  const auto expectSame = [](vek::StripMethod method) {
    for (const VekImageSize to : sizes) {
      const auto src = Picture<T>::random({1900, 20, 0, GuardedMemory::endsAtGuard}, method.channels, 1);
      const Axis x(method.x, 1900, to.width, false), y(method.y, 20, to.height, false);
      vek::StripMethod byFour = method;
      // Without filterOne, scaling has to manage with the filter of four rows. Both sets of
      // filters lose it, or some pixels would still be made the first way.
      byFour.inner.filterOne = byFour.bands.filterOne = nullptr;
      EXPECT_EQ(scaled(method, src, to, x, y), scaled(byFour, src, to, x, y))
          << method.channels << " channels, " << method.x.count << " taps, " << to.width << " columns";
    }
  };
  // For bytes the two-tap strips are not even instantiated.
  if constexpr (sizeof(T) > 1) expectSame(vek::strips<2, T, Layout>);
  expectSame(vek::strips<4, T, Layout>);
  expectSame(vek::strips<6, T, Layout>);
}

TEST(Strips, FilterRowsAloneAsBesideOthers) {
  expectSameByFourRows<uint8_t, vek::C1>();
  expectSameByFourRows<uint8_t, vek::C3>();
  expectSameByFourRows<int16_t, vek::C1>();
  expectSameByFourRows<uint16_t, vek::C4>();
  expectSameByFourRows<float, vek::C1>();
  expectSameByFourRows<float, vek::C3>();
}

}  // namespace
