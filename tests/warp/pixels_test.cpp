// Every method, type, layout and border against a model that works out each destination pixel on its own. The matrices
// have few bits, so that a point is the same number however it was summed, and never lies on an edge.
#include <cmath>

#include "kit/arithmetic.h"
#include "warp/warper.h"

namespace {

using namespace warp;
using kit::GuardedMemory;
using kit::Picture;

// A source picture with a ring of pixels around where a mode reads them.
template <class T>
struct Model {
  using W = std::conditional_t<sizeof(T) == 8, double, float>;

  const Picture<T>& src;
  // Width of the ring on each side of src. The ring does not count towards size, and tap adds this
  // to its coordinates, so that column 0 is the first pixel of the source itself.
  int around;
  VekImageSize size;
  Method method;
  VekBorderMode border;
  // One value per channel, read for a constant border alone.
  const double* borderValue;

  // The low three bits hold the mode and the bits above them flag single sides, so a mode can only
  // be compared after masking.
  int mode() const { return border & 7; }
  // Reading the whole border from memory counts as having all four sides there. Otherwise each
  // side needs its own flag.
  bool has(VekBorderMode side) const { return mode() == vekBorderFromMemory || (border & side); }
  // The pixels that taps may read.
  int left() const { return method == cubic && has(vekBorderLeftFromMemory) ? -1 : 0; }
  int top() const { return method == cubic && has(vekBorderTopFromMemory) ? -1 : 0; }
  // The condition adds 1 where it holds. Cubic taps may then use one pixel beyond that side, so a
  // source 11 wide ends at column 11 instead of 10.
  int right() const { return size.width - 1 + (method == cubic && has(vekBorderRightFromMemory)); }
  int bottom() const { return size.height - 1 + (method == cubic && has(vekBorderBottomFromMemory)); }

  // Integers are rounded first, by the current rounding mode, and then clamped. By default a
  // border value of 20.5 becomes 20, 100000 becomes 255 in bytes and -3 becomes 0 in unsigned
  // types. Cubic sums need the clamp too, because negative weights can carry them past the range.
  static T element(double x) {
    if constexpr (std::is_floating_point_v<T>) return (T)x;
    else return (T)std::clamp<double>(std::nearbyint(x), std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  }

  static bool isIn(double x, double y, double left, double top, double right, double bottom) {
    return left <= x && x <= right && top <= y && y <= bottom;
  }
  // The distance reach is measured from the centres of the outermost pixels, which lie at 0 and at
  // size - 1.
  bool isInSource(double x, double y, double reach) const {
    return isIn(x, y, -reach, -reach, size.width - 1 + reach, size.height - 1 + reach);
  }
  // Tells whether a point has all its taps among the readable pixels. Cubic taps run from one
  // column before the point's own to two after it, which takes four pixels each way and a margin
  // of one; the other methods need two pixels and no margin. linearValue and cubicValue choose
  // their arithmetic by this.
  bool isInner(double x, double y) const {
    const int room = method == cubic;
    return right() - left() >= (room ? 3 : 1) && bottom() - top() >= (room ? 3 : 1) &&
           isIn(x, y, left() + room, top() + room, right() - room, bottom() - room);
  }
  // Says which destination pixels get a value from the source. A constant border blends as far out
  // as one tap can still meet the source: at x = -1.5 the last cubic tap falls on column 0, hence
  // a reach of 2. The remaining modes write only points within the source, and other pixels are
  // left to the caller.
  bool isWritten(double x, double y) const {
    if (mode() == vekBorderReplicate) return true;
    return isInSource(x, y, mode() != vekBorderConstant ? 0 : method == nearest ? 0.5 : method == linear ? 1 : 2);
  }

  W tap(int column, int row, int c) const {
    // Clamping gives the nearest readable pixel, which is what replicating means. With sides in
    // memory the limits lie one pixel further out, so the ring is read before anything is
    // repeated.
    const int x = std::clamp(column, left(), right()), y = std::clamp(row, top(), bottom());
    // A changed coordinate means that the tap missed the source. The border value is converted to
    // the pixel type before it is weighted, so its rounding enters the blend.
    if (mode() == vekBorderConstant && method != nearest && (x != column || y != row)) return element(borderValue[c]);
    return src(x + around, y + around, c);
  }

  // Blends down both columns first and then across. Results are compared bit by bit, so this order
  // is part of the expectation.
  T linearValue(double x, double y, int c) const {
    int column = (int)std::floor(x), row = (int)std::floor(y);
    if (isInner(x, y)) {
      // A point on the last pixel belongs to the pair that ends there, not to one that begins
      // there. With a width of 19, x = 18 gives column 17 and a fraction of 1.
      column = std::min(column, size.width - 2);
      row = std::min(row, size.height - 2);
    }
    // The difference is taken in double and narrowed afterwards. Narrowing x first would lose bits
    // of the fraction.
    const W fx = (W)(x - column), fy = (W)(y - row);
    const auto side = [&](int k) {
      const W high = tap(column + k, row, c), low = tap(column + k, row + 1, c);
      return high + (low - high) * fy;
    };
    const W a = side(0), b = side(1);
    return element(a + (b - a) * fx);
  }

  // Weights of the four taps for a point t beyond the second one. Each row of p has the
  // coefficients of one tap, from the constant to the cube. With b = 0, c = 0.5 and t = 0.5 they
  // come to -0.0625, 0.5625, 0.5625 and -0.0625, which add up to 1.
  static std::array<W, 4> weights(W t) {
    const double b = cubicB, c = cubicC;
    const double p[4][4] = {{b / 6, -b / 2 - c, b / 2 + 2 * c, -b / 6 - c},
                            {1 - b / 3, 0, 2 * b - 3 + c, 2 - 1.5 * b - c},
                            {b / 6, b / 2 + c, 3 - 2.5 * b - 2 * c, -(2 - 1.5 * b - c)}, {0, 0, -c, b / 6 + c}};
    std::array<W, 4> w;
    // Coefficients are narrowed one by one, the cube is t * (t * t), and terms are added from the
    // lowest power up. Another grouping may change the last bit and with it a rounded pixel.
    for (int k = 0; k < 4; ++k)
      w[k] = (((W)p[k][0] + (W)p[k][1] * t) + (W)p[k][2] * (t * t)) + (W)p[k][3] * (t * (t * t));
    return w;
  }

  // The sixteen products are the same for every pixel type, but the order in which they are added
  // depends on type, channels and place. The branches below spell out each order, since floats are
  // compared exactly.
  T cubicValue(double x, double y, int c, int channels) const {
    const int column = (int)std::floor(x), row = (int)std::floor(y);
    const auto wx = weights((W)(x - column)), wy = weights((W)(y - row));
    // Adds four terms either as two pairs or one after the other. Both are the same sum on paper
    // and can differ in the last bit.
    const auto sum = [](bool inPairs, auto term) {
      return inPairs ? (term(0) + term(1)) + (term(2) + term(3)) : ((term(0) + term(1)) + term(2)) + term(3);
    };
    // Index 1 is the pixel at the floor of the point, so index 0 lies one before it and index 3
    // two after.
    const auto at = [&](int i, int k) { return tap(column + i - 1, row + k - 1, c); };
    // Four channels go across the rows first and then down. Floats do so everywhere, bytes and
    // 16-bit integers only where isInner holds; beside the edges these take the general way at the
    // end.
    if (sizeof(T) < 8 && channels == 4 && (isInner(x, y) || sizeof(T) == 4))
      return element(sum(true, [&](int k) { return sum(false, [&](int i) { return at(i, k) * wx[i]; }) * wy[k]; }));
    // One column summed down and then weighted. A single channel is added in pairs, several
    // channels in sequence.
    const auto down = [&](int i) {
      return sum(channels == 1, [&](int k) { return at(i, k) * wy[k]; }) * wx[i];
    };
    // Doubles of one or three channels join columns 0 and 2, then 1 and 3, instead of neighbours.
    if (sizeof(T) == 8 && channels != 4) return element((down(0) + down(2)) + (down(1) + down(3)));
    return element(sum(true, down));
  }

  T value(double x, double y, int c, int channels) const {
    // Halves go up: 2.5 selects column 3. The way through W loses nothing, since float holds every
    // 16-bit integer.
    if (method == nearest) return (T)tap((int)std::floor(x + 0.5), (int)std::floor(y + 0.5), c);
    return method == linear ? linearValue(x, y, c) : cubicValue(x, y, c, channels);
  }
};

// None of these carries a side flag; combinations with flags have a test of their own.
constexpr VekBorderMode borders[] = {vekBorderConstant, vekBorderReplicate, vekBorderFromMemory, vekBorderUnchanged};

// Destination to source.
const Affine turned = {{0.875, 0.25, -2.0078125}, {-0.3125, 0.9375, 4.0234375}};
// Steps are multiples of 1/16, while the shifts end in odd multiples of 1/128. So no coordinate
// can become whole or a half, where a method would have to choose a side.
const Affine steep = {{0.125, -1.0625, 15.0078125}, {0.9375, 0.1875, -1.0234375}};
// On a source of 12 x 7 and a destination of 70 x 23, x runs from 11.01 down to -6.24 and y from
// -0.52 up to 7.73, so rows pass the left side and columns both the top and the bottom.
const Affine mirroredAndLarger = {{-0.25, 0, 11.0078125}, {0, 0.375, -0.5234375}};
const Affine shearedDown = {{0.375, 0, 1.0078125}, {0.125, 0.375, 0.5234375}};

// Warps random pictures and compares the whole destination with the model, for each method,
// channel count and placement in memory. Affine and perspective runs share one expected picture.
template <class T>
void expectWarps(const Affine& m, VekImageSize size, VekBorderMode border, const VekImageSize dstSize = {29, 23}) {
  const double borderValue[] = {20.5, 100000, -3, 77};
  for (const Method method : {nearest, linear, cubic})
    for (const int channels : {1, 3, 4})
      for (const bool isPerspective : {false, true}) {
        if (isPerspective && sizeof(T) == 8) continue;
        // The ring is there on all four sides even if one flag alone is set. Model and warp must
        // then agree on which parts of it count, as its pixels are random like the others.
        const int around = method == cubic && ((border & 7) == vekBorderFromMemory || (border & 0xF0));
        for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
          const kit::Shape shape = {size.width + 2 * around, size.height + 2 * around, 2 * (int)sizeof(T), edge};
          const auto src = Picture<T>::random(shape, channels, 1);
          auto dst = Picture<T>::random({dstSize.width, dstSize.height, (int)sizeof(T), edge}, channels, 2);
          // Copied before the run, so pixels that must stay as they were keep their random values
          // and a stray write shows up in the comparison.
          auto expected = dst;
          const Model<T> model = {src, around, size, method, border, borderValue};
          // Guards against a transform that misses the source altogether, with which the
          // comparison would prove nothing about interpolation.
          bool isWritten = false;
          expected.forEach([&](int i, int j, int c, T& value) {
            const double x = m[0][0] * i + m[0][1] * j + m[0][2], y = m[1][0] * i + m[1][1] * j + m[1][2];
            isWritten |= model.isWritten(x, y);
            // Pixels out of reach get the plain border value if the border is constant and stay
            // untouched in the other modes.
            if (model.isWritten(x, y)) value = model.value(x, y, c, channels);
            else if (border == vekBorderConstant) value = model.element(borderValue[c]);
          });
          const Request request = {method, size, dstSize, kit::elementType<T>, channels, border, borderValue};
          // The same transform with its denominator.
          const Perspective doubled = {{2 * m[0][0], 2 * m[0][1], 2 * m[0][2]}, {2 * m[1][0], 2 * m[1][1], 2 * m[1][2]},
                                       {0, 0, 2}};
          // Doubling is exact in binary, and so is dividing by 2. Both specs therefore have the
          // same points to the last bit and can be held against the same pixels.
          const Spec spec = isPerspective ? Spec(request, doubled) : Spec(request, m);
          ASSERT_EQ(spec.status, vekStatusOk);
          // The source pointer skips the ring and addresses the first pixel of the source proper;
          // the ring is reached by negative offsets and through the stride.
          ASSERT_EQ(run<T>(isPerspective, method, channels, spec, src.data(around, around), src.stride(), dst.data(),
                           dst.stride(), {0, 0, dstSize.width, dstSize.height}),
                    vekStatusOk);
          ASSERT_TRUE(isWritten);
          ASSERT_EQ(dst, expected) << "method " << method << ", " << channels << " channels, border " << border
                                   << (isPerspective ? ", perspective" : ", affine") << ", source " << size.width
                                   << " x " << size.height;
        }
      }
}

template <class T>
class Warp : public testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, int16_t, float, double>;
TYPED_TEST_SUITE(Warp, Types);

TYPED_TEST(Warp, GivesEachPixelItsValueWithEveryBorder) {
  for (const VekBorderMode border : borders) {
    expectWarps<TypeParam>(turned, {19, 17}, border);
    expectWarps<TypeParam>(steep, {19, 17}, border);
    expectWarps<TypeParam>(mirroredAndLarger, {12, 7}, border, {70, 23});
    expectWarps<TypeParam>(shearedDown, {30, 30}, border, {70, 70});
  }
}

TYPED_TEST(Warp, ReadsBeyondTheSidesThatAreInMemory) {
  // With the side modes unchanged, pixels whose points leave the source are not written. The flag
  // matters for cubic taps of points that are still inside.
  for (const VekBorderMode side : {vekBorderTopFromMemory, vekBorderBottomFromMemory, vekBorderLeftFromMemory,
                                   vekBorderRightFromMemory})
    expectWarps<TypeParam>(turned, {11, 9}, vekBorderUnchanged | side);
}

TYPED_TEST(Warp, TakesSourcesOfFewPixels) {
  for (const VekBorderMode border : borders)
    for (const VekImageSize size : {VekImageSize{2, 2}, {3, 9}, {9, 3}, {4, 4}})
      expectWarps<TypeParam>({{0.25, 0.0625, -0.5078125}, {-0.0625, 0.1875, 0.4765625}}, size, border);
}

// A transform that only scales goes through the rows of a resize. A perspective spec of the same transform does not,
// and both agree but for roundings.
template <class T>
void expectScales(Method method, int channels, VekBorderMode border, const Affine& m) {
  constexpr VekImageSize size = {61, 53}, dstSize = {150, 131};
  const double borderValue[] = {20.5, 100000, -3, 77};
  const kit::Shape shape = {size.width + 2, size.height + 2, 2 * (int)sizeof(T), GuardedMemory::endsAtGuard};
  const auto src = Picture<T>::random(shape, channels, 1);
  const Request request = {method, size, dstSize, kit::elementType<T>, channels, border, borderValue};
  // The same scaling with a constant denominator of 1.
  const Perspective general = {{m[0][0], 0, m[0][2]}, {0, m[1][1], m[1][2]}, {0, 0, 1}};
  const Spec spec(request, m), generalSpec(request, general);
  int32_t workSize = 0;
  vekiWarpGetBufferSize(spec.get(), dstSize, &workSize);
  ASSERT_GT(workSize, 64);
  // Every call starts from the same random destination and runs the tiles one after another. The
  // destination pointer is the tile's own first pixel, while the rectangle still tells where it
  // lies in the whole. EXPECT is needed here because gtest's ASSERT macros return without a value
  // and this lambda returns a picture.
  const auto warp = [&](bool isPerspective, const Spec& spec, std::initializer_list<VekImageRect> tiles) {
    auto dst = Picture<T>::random({dstSize.width, dstSize.height, 0, GuardedMemory::beginsAtGuard}, channels, 2);
    for (const VekImageRect& t : tiles)
      EXPECT_EQ(run<T>(isPerspective, method, channels, spec, src.data(1, 1), src.stride(), dst.data(t.x, t.y),
                       dst.stride(), t), vekStatusOk);
    return dst;
  };
  auto expected = warp(true, generalSpec, {{0, 0, 150, 131}});
  const VekImageRect inner = {30, 20, 80, 70};
  // Without tiles nothing is run, so this is the destination as it was. Pixels beside the inner
  // tile must still equal it.
  const auto before = warp(false, spec, {}), one = warp(false, spec, {inner});
  expected.forEach([&](int x, int y, int c, T&) {
    const bool isBeside = x < inner.x || y < inner.y || x >= inner.x + inner.width || y >= inner.y + inner.height;
    if (isBeside) { ASSERT_EQ(one(x, y, c), before(x, y, c)) << x << ", " << y; }
  });
  // The three tiles cover 150 x 131 without overlap: 80 + 70 columns, and 90 + 41 rows on the
  // right. Cuts in both directions show whether a tile depends on where it begins.
  const auto inTiles = warp(false, spec, {{0, 0, 80, 131}, {80, 0, 70, 90}, {80, 90, 70, 41}});
  for (const auto& dst : {warp(false, spec, {{0, 0, 150, 131}}), inTiles})
    expected.forEach([&](int x, int y, int c, T& value) {
      // One level for integers and 0.01 for floats allow for different roundings. Pixels that a
      // border leaves alone hold the same random values in both pictures and agree as well.
      ASSERT_NEAR(dst(x, y, c), value, std::is_floating_point_v<T> ? 0.01 : 1)
          << x << ", " << y << ", method " << method << ", border " << border << ", " << channels << " channels";
    });
}

TYPED_TEST(Warp, ScalesAsAResizeDoes) {
  using T = TypeParam;
  // Both leave the source on purpose. The first has x from 0.3 to 60.83 and y from -1.7 to 55.18,
  // where the last pixels are 60 and 52; the second runs the other way, from beyond the last
  // pixels to below 0.
  const Affine larger = {{0.40625, 0, 0.3}, {0, 0.4375, -1.7}}, mirrored = {{-0.40625, 0, 60.2}, {0, -0.4375, 54.1}};
  // Doubles are left out, as the perspective run they would be compared with is not used for them
  // here; linear bytes are left out too.
  for (const Affine* const m : {&larger, &mirrored})
    for (const int channels : {1, 3, 4})
      for (const VekBorderMode border : borders)
        for (const Method method : {linear, cubic})
          if constexpr (sizeof(T) < 8)
            if (method == cubic || sizeof(T) > 1) expectScales<T>(method, channels, border, *m);
}

// Sources that are shorter than the taps have no part that a resize could do.
TEST(WarpScaling, LeavesOutSourcesOfFewPixels) {
  const Affine m = {{0.025, 0, 0.01}, {0, 0.025, 0.01}};
  const Perspective general = {{0.025, 0, 0.01}, {0, 0.025, 0.01}, {0, 0, 1}};
  // Each size has at least one side shorter than the four cubic taps. The 100 points reach 2.485,
  // so they also pass the end of the sides of 2 and 3 pixels.
  for (const VekImageSize size : {VekImageSize{2, 2}, {3, 9}, {9, 3}}) {
    const auto src = Picture<uint8_t>::random({size.width, size.height, 0, GuardedMemory::beginsAtGuard}, 1, 1);
    Picture<uint8_t> dst({100, 100, 0, GuardedMemory::endsAtGuard}, 1), expected = dst;
    const Request request = {cubic, size, {100, 100}, vekElement8u, 1, vekBorderReplicate};
    ASSERT_EQ(run(false, cubic, Spec(request, m), src, dst), vekStatusOk);
    ASSERT_EQ(run(true, cubic, Spec(request, general), src, expected), vekStatusOk);
    expected.forEach([&](int x, int y, int, uint8_t& value) { ASSERT_NEAR(dst(x, y), value, 1) << x << ", " << y; });
  }
}

// The last point lies on the last pixel.
template <class T>
void expectDoubled(VekImageSize size) {
  const Affine doubled = {{0.5, 0, 0}, {0, 0.5, 0}};
  // For 31 columns this gives 61, whose last point is 60 * 0.5 = 30. Its second tap would be
  // column 31 with a weight of 0. The border allows reading there, yet the picture ends at the
  // guard.
  const VekImageSize dstSize = {2 * size.width - 1, 2 * size.height - 1};
  const auto src = Picture<T>::random({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1, 1);
  Picture<T> dst({dstSize.width, dstSize.height, 0, GuardedMemory::endsAtGuard}, 1);
  const Request request = {linear, size, dstSize, kit::elementType<T>, 1, vekBorderFromMemory};
  ASSERT_EQ(run(false, linear, Spec(request, doubled), src, dst), vekStatusOk);
  dst.forEach([&](int x, int y, int, T& value) {
    // At even x this is x / 2 again, so the pixel counts twice; at odd x it is the next one. One
    // sum over four pixels thus serves points on pixels, between two and between four, and the
    // last column stays inside the source.
    const int right = (x + 1) / 2, below = (y + 1) / 2;
    const double sum = src(x / 2, y / 2) + src(right, y / 2) + src(x / 2, below) + src(right, below);
    ASSERT_NEAR(value, sum / 4, 0.5) << x << ", " << y << ", " << sizeof(T) << " bytes";
  });
}

TEST(WarpScaling, ReadsNothingBehindTheSource) {
  for (const VekImageSize size : {VekImageSize{31, 27}, {61, 53}}) {
    expectDoubled<uint8_t>(size);
    expectDoubled<uint16_t>(size);
    expectDoubled<float>(size);
    expectDoubled<double>(size);
  }
}

// Rows are enlarged so that half of the sums lie between two bytes, and the last bit decides.
TEST(WarpScaling, MakesTheLastColumnOfBytesOfOneColumn) {
  for (const int32_t width : {2, 9}) {
    // The last of 501 rows lies at 500 * 0.66 = 330, the last source row, and the last column on
    // the last source column.
    const VekImageSize size = {width, 331}, dstSize = {2 * width - 1, 501};
    auto src = Picture<uint8_t>::random({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1, 1);
    // The steps of 0.66 are fiftieths, and 25 times an odd number of fiftieths ends in a half. Row
    // 1 is 25 * 0.66 = 16.5.
    src.forEach([=](int x, int y, int, uint8_t& value) { if (x == width - 1) value = (uint8_t)(y % 2 * 25); });
    // Here every column equals the last one. Its last destination column is what the other picture
    // must show too, whatever its random neighbours hold.
    auto flat = src;
    flat.forEach([&](int, int y, int, uint8_t& value) { value = src(width - 1, y); });
    const Spec spec({linear, size, dstSize, vekElement8u, 1, vekBorderReplicate}, Affine{{0.5, 0, 0}, {0, 0.66, 0}});
    Picture<uint8_t> dst({dstSize.width, dstSize.height, 0, GuardedMemory::endsAtGuard}, 1), expected = dst;
    for (auto [from, to] : {std::pair(&src, &dst), {&flat, &expected}})
      ASSERT_EQ(run<uint8_t>(false, linear, 1, spec, from->data(), from->stride(), to->data(), to->stride(),
                             {0, 0, dstSize.width, dstSize.height}), vekStatusOk);
    for (int y = 0; y < dstSize.height; ++y)
      ASSERT_EQ(dst(dstSize.width - 1, y), expected(dstSize.width - 1, y)) << "row " << y << ", width " << width;
  }
}

// Where a point lies on a pixel, it shows this one, whatever stands beside it. Enlargements by odd halves meet every
// other one.
template <class T>
void expectKept(Method method, VekBorderMode border, VekImageSize size, int halves, bool isMirrored) {
  Picture<T> src({size.width + 2, size.height + 2, 0, GuardedMemory::endsAtGuard}, 3);
  // About two of seven values are so large that 1594 vanishes when added to them. Blending as a +
  // (b - a) * 1 from such a neighbour would give 0 instead of 1594, so a kept pixel proves that
  // the neighbour did not take part.
  src.forEach([](int x, int y, int c, T& value) { value = (x * 5 + y * 3 + c) % 7 < 2 ? (T)-3.4e38 : (T)1594; });
  const int right = size.width - 1, bottom = size.height - 1;
  const double step = (isMirrored ? -2.0 : 2.0) / halves;
  // One axis always runs backwards: y if the picture is not mirrored, x if it is.
  const Affine m = {{step, 0, isMirrored ? (double)right : 0}, {0, -step, isMirrored ? 0 : (double)bottom}};
  const Perspective general = {{m[0][0], 0, m[0][2]}, {0, m[1][1], m[1][2]}, {0, 0, 1}};
  // Puts the last point on the last pixel. With 3 halves the division is exact only if right and
  // bottom are even, so such sizes must be odd: 31 columns give 46.
  const VekImageSize dstSize = {right * halves / 2 + 1, bottom * halves / 2 + 1};
  Request request = {method, size, dstSize, kit::elementType<T>, 3, border};
  request.valueB = 0;  // with others, pixels are blurred
  request.valueC = 0.5;
  for (const bool isPerspective : {false, true}) {
    // Doubles and odd halves run as affine only. A step of 2/3 has no exact binary form.
    if (isPerspective && (sizeof(T) == 8 || halves % 2 != 0)) continue;
    Picture<T> dst({dstSize.width, dstSize.height, 0, GuardedMemory::endsAtGuard}, 3);
    ASSERT_EQ(run<T>(isPerspective, method, 3, isPerspective ? Spec(request, general) : Spec(request, m),
                     src.data(1, 1), src.stride(), dst.data(), dst.stride(), {0, 0, dstSize.width, dstSize.height}),
              vekStatusOk);
    // With an odd number of halves only even source pixels meet a destination pixel: pixel 2 lies
    // at column 3, pixel 1 would lie at 1.5. The 1 added to source coordinates below skips the
    // ring.
    const int next = halves % 2 + 1;
    for (int y = 0; y <= bottom; y += next)
      for (int x = 0; x <= right; x += next)
        for (int c = 0; c < 3; ++c)
          ASSERT_EQ(dst(x * halves / 2, y * halves / 2, c),
                    src((isMirrored ? right - x : x) + 1, (isMirrored ? y : bottom - y) + 1, c))
              << x << ", " << y << ", method " << method << ", border " << border << ", " << halves << " halves"
              << (isPerspective ? ", perspective" : "") << (isMirrored ? ", mirrored" : "");
  }
}

TEST(WarpScaling, KeepsPixelsBesideMarks) {
  constexpr VekBorderMode some[] = {vekBorderReplicate, vekBorderFromMemory,
                                    vekBorderUnchanged | vekBorderRightFromMemory,
                                    vekBorderUnchanged | vekBorderBottomFromMemory};
  for (const VekBorderMode border : some)
    for (const bool isMirrored : {false, true}) {
      for (const Method method : {linear, cubic})
        for (const int halves : {2, 4}) {
          expectKept<float>(method, border, {66, 67}, halves, isMirrored);
          expectKept<double>(method, border, {66, 67}, halves, isMirrored);
        }
      // Odd sizes, as three halves require.
      for (const VekImageSize size : {VekImageSize{31, 41}, {67, 69}})
        expectKept<float>(linear, border, size, 3, isMirrored);
    }
}

// Half a column further the sums lie between two bytes, and the last bit of the weights down the columns decides: it is
// another one in the last two rows.
TEST(CubicWarp, KeepsTheRoundingsOfIntegers) {
  Picture<uint8_t> src({6, 6, 0, GuardedMemory::endsAtGuard}, 1), dst = src;
  src.forEach([](int x, int, int, uint8_t& value) { value = (uint8_t)(100 + x); });
  Request request = {cubic, {6, 6}, {6, 6}, vekElement8u, 1, vekBorderReplicate};
  request.valueB = 0;
  request.valueC = 1 / 3.0;
  ASSERT_EQ(run(false, cubic, Spec(request, Affine{{1, 0, 0.5}, {0, 1, 0}}), src, dst), vekStatusOk);
  // Column 1 is 101.5 and rounds to the even 102; a sum one bit lower gives 101, as in the second
  // list, which holds for rows 4 and 5. Columns 0, 4 and 5 have repeated taps, lie off the half
  // and agree in both lists.
  const int expected[][6] = {{100, 102, 102, 104, 105, 105}, {100, 101, 102, 103, 105, 105}};
  dst.forEach([&](int x, int y, int, uint8_t& value) { EXPECT_EQ(value, expected[y >= 4][x]) << x << ", " << y; });
}

// Another rounding mode may change a level, also beside the source.
TEST(CubicWarp, FindsItsPixelsInEveryArithmetic) {
  const double value[] = {100};
  // The parameter only carries the type; its value is not used.
  const auto expectSame = [&]<class T>(T) {
    Picture<T> src({9, 9, 0, GuardedMemory::endsAtGuard}, 1);
    // Neighbours differ by 200, so taking a wrong pixel would stand out against the tolerance of
    // 1.
    src.forEach([](int x, int y, int, T& value) { value = (T)((x + y) % 2 * 200); });
    for (const VekBorderMode border : {vekBorderReplicate, vekBorderConstant, vekBorderUnchanged}) {
      // Made once, before the arithmetic changes, so that all runs share the same spec.
      const Spec spec({cubic, {9, 9}, {20, 20}, kit::elementType<T>, 1, border, value},
                      Affine{{0.6, 0.1, -1.3}, {-0.1, 0.6, -0.4}});
      const auto made = [&] {
        Picture<T> dst({20, 20, 0, GuardedMemory::endsAtGuard}, 1);
        // With an unchanged border the pixels beside the source keep this 0 and remain comparable.
        dst.forEach([](int, int, int, T& value) { value = 0; });
        EXPECT_EQ(run(false, cubic, spec, src, dst), vekStatusOk);
        return dst;
      };
      auto expected = made();
      kit::inEachArithmetic([&] {
        const auto dst = made();
        expected.forEach([&](int x, int y, int, T& value) {
          ASSERT_NEAR(dst(x, y), value, 1) << x << ", " << y << ", border " << border << ", " << sizeof(T) << " bytes";
        });
      });
    }
  };
  expectSame(uint8_t());
  expectSame(double());
}

// Pixels that tell their row show the last bits of points. Beside the picture each comes from the one before, within it
// from the second before.
TEST(LinearWarp, AddsStepsInTheOrderOfThePlace) {
  Picture<double> src({9, 9, 0, GuardedMemory::endsAtGuard}, 1), dst({24, 6, 0, GuardedMemory::endsAtGuard}, 1);
  // Each value is its own row number, so a linear result is the y coordinate of its point.
  src.forEach([](int, int y, int, double& value) { value = y; });
  const Request request = {linear, {9, 9}, {24, 6}, vekElement64f, 1, vekBorderReplicate};
  ASSERT_EQ(run(false, linear, Spec(request, Affine{{0.5, 0, -4}, {0.1, 1, 0.3}}), src, dst), vekStatusOk);
  // Grows by adding 1 per row instead of multiplying, because the last bits are compared.
  double row = 0.3;
  for (int y = 0; y < 6; ++y, row += 1)
    for (int x = 0; x < 24; ++x) {
      // The source begins at x = -4 + 8 * 0.5 = 0, so columns 0 to 7 lie beside it and add one
      // step each. Columns 8 and 9 start afresh from products, and from there every column adds
      // two steps to the second before it.
      const double expected = x == 0   ? row
                              : x < 8  ? dst(x - 1, y) + 0.1
                              : x < 10 ? 8 * 0.1 + row + (x - 8) * 0.1
                                       : dst(x - 2, y) + 0.2;
      EXPECT_EQ(dst(x, y), expected) << x << ", " << y;
    }
}

// Also in strips of millions of columns, whose points are less exact. Of these, only the first two are there.
TEST(LinearWarp, ShowsHowFarFloatsLieBesideAPixel) {
  Picture<float> src({2, 2, 0, GuardedMemory::endsAtGuard}, 1), dst({1, 1, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int x, int, int, float& value) { value = (float)x; });
  // The request claims up to 4194304 columns while memory holds two. This works because the
  // destination is a single pixel whose point lies between columns 0 and 1; a wider one would read
  // past the picture.
  for (const auto& [width, shift] : {std::pair(2, 1e-6), {1 << 22, 1e-3}}) {
    const Request request = {linear, {width, 2}, {width, 2}, vekElement32f, 1, vekBorderReplicate};
    ASSERT_EQ(run(false, linear, Spec(request, Affine{{1, 0, shift}, {0, 1, 0}}), src, dst), vekStatusOk);
    EXPECT_FLOAT_EQ(dst(0, 0), (float)shift) << width << " columns";
  }
}

// Where the denominator is 1 in the first column or row alone.
TEST(PerspectiveWarp, DividesInEachRowAndColumn) {
  Picture<float> src({40, 40, 0, GuardedMemory::endsAtGuard}, 1), dst = src;
  // The values grow linearly, so linear interpolation gives the value at the exact point and no
  // model is needed.
  src.forEach([](int x, int y, int, float& value) { value = (float)(x + 100 * y); });
  for (const auto& [perColumn, perRow] : {std::pair(0.01, 0.0), {0.0, 0.01}}) {
    // The denominator is at least 1, so points move towards the origin and stay inside the source.
    // At column 25 it is 1.25 in the first case, and the point lies at x = 20.
    const Perspective m = {{1, 0, 0}, {0, 1, 0}, {perColumn, perRow, 1}};
    const Request request = {linear, {40, 40}, {40, 40}, vekElement32f};
    ASSERT_EQ(run(true, linear, Spec(request, m), src, dst), vekStatusOk);
    dst.forEach([&](int x, int y, int, float& value) {
      ASSERT_NEAR(value, (x + 100 * y) / (perColumn * x + perRow * y + 1), 0.01) << x << ", " << y;
    });
  }
}

// Each row has eight pixels fewer than the one above. After 64, the first has as many left as the last begins with.
TEST(QuadWarp, MakesRowsOfAnyLengthSideBySide) {
  // Source and destination corners differ by a factor of 2 in x alone. With values of 2 * x,
  // destination column x shows x itself.
  const Corners from = {{0, 0}, {69.5, 0}, {37.5, 8}, {0, 8}}, to = {{0, 0}, {139, 0}, {75, 8}, {0, 8}};
  Picture<uint8_t> src({71, 9, 0, GuardedMemory::endsAtGuard}, 1), dst({140, 9, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int x, int, int, uint8_t& value) { value = (uint8_t)(2 * x); });
  ASSERT_EQ(run(true, linear, Spec({linear, {71, 9}, {140, 9}}, from, to, vekWarpKindAffine), src, dst), vekStatusOk);
  // The right edge moves from 139 in the first row to 75 in the last. Pixels beyond it are not
  // checked.
  dst.forEach([](int x, int y, int, uint8_t& value) { if (x < 140 - 8 * y) { ASSERT_EQ(value, x) << "row " << y; } });
}

// The picture is cut on its left; what is left of it still ends at the destination's first and last row.
TEST(QuadWarp, ShowsRowsOnItsSides) {
  // Opposite sides are parallel, (14.75, 2) and (-0.25, 12), so an affine transform fits all four
  // corners. The next quadrangle has no such sides and takes a perspective one.
  const Corners oblique = {{-2, 1}, {12.75, 3}, {12.5, 15}, {-2.25, 13}};
  const Corners any = {{-4, 1.25}, {12.25, 3}, {12.75, 13.25}, {-3.25, 13.25}};
  const Corners whole = {{0, 0}, {9, 0}, {9, 9}, {0, 9}};
  Picture<uint8_t> src({20, 20, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int, int, int, uint8_t& value) { value = 1; });
  const Request request = {nearest, {20, 20}, {10, 10}};
  for (const auto& [from, kind] : {std::pair(&oblique, vekWarpKindAffine), {&any, vekWarpKindPerspective}}) {
    Picture<uint8_t> dst({10, 10, 0, GuardedMemory::endsAtGuard}, 1);
    dst.forEach([](int, int, int, uint8_t& value) { value = 0; });
    ASSERT_EQ(run(true, nearest, Spec(request, *from, whole, kind), src, dst), vekStatusOk);
    // In column 5 the points lie well inside the source, so a 0 can only mean that the row was not
    // drawn there.
    for (int y = 0; y < 10; ++y) EXPECT_EQ(dst(5, y), 1) << "row " << y << ", kind " << kind;
  }
}

}  // namespace
