// Scaling by tables of any owner.
#include "sampling/strips.h"

#include <algorithm>
#include <vector>

#include "kit/picture.h"
#include "sampling/strip_filters.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Positions whose taps lie in the source, and weights that are new for each.
class Axis {
 public:
  // The 3 spare floats are room for alignment: rounding a float's address up to 16 bytes skips at
  // most 12.
  Axis(vek::Taps taps, int32_t src, int32_t count)
      : index_(count), each_(taps.weightSize / (int)sizeof(float)), memory_(count * each_ + 3) {
    const int before = taps.count / 2 - 1;
    // The first position has its first tap on pixel 0, the last its last tap on pixel src - 1. For
    // 4 taps, 1900 pixels and 33 positions the indices run from 1 to 1 + 1896 = 1897, whose taps
    // end at 1899.
    for (int32_t i = 0; i < count; ++i)
      index_[i] = before + (int32_t)((int64_t)i * (src - taps.count) / std::max(count - 1, 1));
    // Here k / each_ is the position and k % each_ the tap. With 4 weights each, k = 9 is tap 1 of
    // position 2 and gets (14 + 3) % 16 = 1 sixteenth.
    for (int k = 0; k < count * each_; ++k) weights()[k] = (float)((k / each_ * 7 + k % each_ * 3) % 16) / 16;
  }

  Axis reversed() const {
    // The vector's copy may start at another distance from a 16-byte boundary, so the floats
    // copied with it may not lie where weights() looks. The loop below therefore writes all
    // weights again, from this object's aligned start to the result's.
    Axis result = *this;
    std::reverse(result.index_.begin(), result.index_.end());
    const int count = (int)index_.size();
    for (int i = 0; i < count; ++i)
      std::copy_n(weights() + i * each_, each_, result.weights() + (count - 1 - i) * each_);
    return result;
  }

  // The pointers lead into this object, which has to live until the scaling is done.
  vek::AxisTables tables() const { return {index_.data(), weights(), (int32_t)index_.size()}; }

 private:
  // Not all memory of 32-bit Windows starts where registers may. A copy has to write its own.
  float* weights() { return vek::alignUp<float>(memory_.data(), 16); }
  const float* weights() const { return vek::alignUp<const float>(memory_.data(), 16); }

  std::vector<int32_t> index_;
  // Declared before memory_, whose size is computed from it: members are initialised in this
  // order.
  int each_;
  // Read and written through weights() alone, as the first floats may be skipped.
  std::vector<float> memory_;
};

template <class T>
Picture<T> scaled(const vek::StripMethod& method, const Picture<T>& src, VekImageSize to, const Axis& x,
                  const Axis& y) {
  // A row of floats for each vertical tap, and 64 bytes more. For 6 taps, 1500 columns and 4
  // channels that is 144000 + 64.
  const int64_t workSize = 4 * (int64_t)method.y.count * to.width * method.channels + 64;
  const kit::CallerMemory work(workSize);
  auto dst = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, method.channels, 2);
  vek::scaleStrips(method, {src.data(), src.stride()}, {dst.data(), dst.stride()}, x.tables(), y.tables(),
                   vek::WorkBuffer(work.begin(), workSize));
  return dst;
}

template <class T>
void expectMirrorImage(const vek::StripMethod& method, VekImageSize from, VekImageSize to) {
  const auto src = Picture<T>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, method.channels, 1);
  const Axis x(method.x, from.width, to.width), y(method.y, from.height, to.height);
  // Both runs read the same source with the same taps and weights; only the places where the
  // pixels are written are exchanged.
  const auto plain = scaled(method, src, to, x, y), mirrored = scaled(method, src, to, x.reversed(), y.reversed());
  auto expected = mirrored;
  // For 33 x 9 pixels, (0, 0) of the mirrored picture must equal (32, 8) of the plain one.
  expected.forEach([&](int i, int j, int c, T& value) { value = plain(to.width - 1 - i, to.height - 1 - j, c); });
  EXPECT_EQ(mirrored, expected) << method.channels << " channels, " << method.x.count << " taps";
}

// A method whose pixels are all made by one filter.
template <int Taps, class T, class Layout>
vek::StripMethod innerStrips() {
  vek::StripMethod method = vek::strips<Taps, T, Layout>;
  // Falling indices move pixels to other places, where another filter might round differently.
  // With one filter for all, the mirror image can be compared exactly.
  method.bands = method.inner;
  return method;
}

// 3000 columns are more than the source has, so indices repeat; 33 leave wide gaps between them.
constexpr VekImageSize sizes[] = {{1, 1}, {33, 9}, {1500, 40}, {3000, 5}};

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
      const Axis x(method.x, 1900, to.width), y(method.y, 20, to.height);
      // The change is made to a copy, so the method compared with it keeps its filter of single
      // rows.
      vek::StripMethod byFour = method;
      byFour.inner.filterOne = byFour.bands.filterOne = nullptr;
      EXPECT_EQ(scaled(method, src, to, x, y), scaled(byFour, src, to, x, y))
          << method.channels << " channels, " << method.x.count << " taps, " << to.width << " columns";
    }
  };
  // Two taps are tried for wider types only; for bytes the discarded branch instantiates nothing.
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
