// Every method, type and layout against a model that works out each pixel on its own, in the order of sums that callers
// know; only between the samples of the Lanczos kernel a tolerance is left.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

#include "kit/picture.h"
#include "vek/remap.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Only 64f pictures take maps of double. The model calculates in the type of the maps, so that it
// rounds as the functions do.
template <class T>
using Coordinate = std::conditional_t<sizeof(T) == 8, double, float>;

enum Layout { C1, C3, C4, AC4 };

#define LAYOUTS(type)                      \
  (layout == C1   ? vekiRemap_##type##_C1R \
   : layout == C3 ? vekiRemap_##type##_C3R \
   : layout == C4 ? vekiRemap_##type##_C4R \
                  : vekiRemap_##type##_AC4R)
template <class T>
auto operation(Layout layout) {
  // The branches have to be `if constexpr`: the signature differs with T, and only the branch that
  // is kept takes part in deducing the return type.
  if constexpr (std::is_same_v<T, uint8_t>) return LAYOUTS(8u);
  else if constexpr (std::is_same_v<T, uint16_t>) return LAYOUTS(16u);
  else if constexpr (std::is_same_v<T, int16_t>) return LAYOUTS(16s);
  else if constexpr (std::is_same_v<T, float>) return LAYOUTS(32f);
  else return LAYOUTS(64f);
}

// An aggregate: the first four fields are given in this order, and the rest follow from the
// source, which must outlive the model. Callers use find(), which picks one of the methods.
template <class T>
struct Model {
  using W = Coordinate<T>;

  const Picture<T>& src;
  VekImageRect roi;
  VekInterpolationMethod method;
  bool isSmooth;
  int right = src.shape().width - 1, bottom = src.shape().height - 1;
  bool isSingle = src.channels() == 1;

  // Halves go to the even neighbour in the default rounding mode: 2.5 gives 2 and 3.5 gives 4. The
  // limits come before the cast, since converting a value that does not fit is undefined.
  static T nearest(W x) {
    if constexpr (std::is_floating_point_v<T>) return (T)x;
    else return (T)std::clamp<W>(std::nearbyint(x), std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  }
  // Halves go up here, unlike in nearest(): 2.5 gives 3 and -2.5 gives -2.
  static T up(double x) {
    if constexpr (std::is_floating_point_v<T>) return (T)x;
    else return (T)std::clamp<double>(std::floor(x + 0.5), std::numeric_limits<T>::min(),
                                      std::numeric_limits<T>::max());
  }

  // Blends two columns in an upper and a lower row, then the two rows. For 8u, 16u and 32f without
  // a smooth edge the taps end at the region, otherwise at the image.
  T linear(W x, W y, int c) const {
    const bool isWithinRoi = !isSmooth && (sizeof(T) == 1 || std::is_same_v<T, uint16_t> || std::is_same_v<T, float>);
    const int x1 = isWithinRoi ? roi.x + roi.width - 1 : right, y1 = isWithinRoi ? roi.y + roi.height - 1 : bottom;
    int i = (int)x, k = (int)y;
    // The last column has no right neighbour, so the pair steps back by one and the last pixel
    // gets the whole weight: x = 12 with x1 = 12 gives i = 11 and fx = 1.
    i -= i == x1;
    k -= k == y1;
    const W fx = x - i, fy = y - k;
    // What stands in for the pixel before a region of one column or row.
    const auto p = [&](int column, int row) {
      return (W)src(isWithinRoi ? std::max(column, roi.x) : column, isWithinRoi ? std::max(row, roi.y) : row, c);
    };
    const W a = p(i, k), b = p(i + 1, k), d = p(i, k + 1), e = p(i + 1, k + 1);
    if (sizeof(T) == 1 && !isSmooth) {
      // Fixed point: weights of 14 bits, and a shift by 8 between them so that the second product
      // fits an int; 20 fractional bits are left. The 33 is far below a half of that, so 10 and 11
      // with fx = 0.5 and fy = 0 give high = 672, then 10.5, and the result is 10.
      const int wx = (int)std::nearbyint(fx * 16384), wy = (int)std::nearbyint(fy * 16384);
      const int high = ((int)a * (16384 - wx) + (int)b * wx) >> 8, low = ((int)d * (16384 - wx) + (int)e * wx) >> 8;
      return (T)((high * (16384 - wy) + low * wy + 33) >> 20);
    }
    // The same blend as below, but with each tap weighted on its own, which rounds differently.
    // Only 16u and 32f get here.
    if (isWithinRoi && isSingle) {
      const W gx = 1 - fx, gy = 1 - fy;
      return nearest((a * gx + b * fx) * gy + (d * gx + e * fx) * fy);
    }
    const auto between = [](W from, W to, W part) {
      // With a part of 1 the sum would lose a small `to` beside a huge `from`: -3.4e38 and 5 would
      // give 0 instead of 5.
      return std::is_floating_point_v<T> && part == 1 ? to : from + (to - from) * part;
    };
    return nearest(between(between(a, b, fx), between(d, e, fx), fy));
  }

  // Floating point sums depend on their order, and results outside Lanczos are compared exactly.
  // For {1e8, 1, -1e8, 1} in float, inPairs gives 0, crosswise 2 and inTurn 1.
  static W inPairs(const W (&a)[4]) { return (a[0] + a[1]) + (a[2] + a[3]); }
  static W crosswise(const W (&a)[4]) { return (a[0] + a[2]) + (a[1] + a[3]); }
  static W inTurn(const W (&a)[4]) { return ((a[0] + a[1]) + a[2]) + a[3]; }

  // Weighs 4 x 4 taps, the first at (column, row). Nothing is clamped here, so callers must keep
  // column + 3 and row + 3 inside the image.
  T cubic(int column, int row, const std::array<W, 4>& wx, const std::array<W, 4>& wy, int c) const {
    W rows[4];
    for (int r = 0; r < 4; ++r) {
      W taps[4];
      for (int k = 0; k < 4; ++k) taps[k] = src(column + k, row + r, c) * wx[k];
      rows[r] = (sizeof(T) < 8 ? inPairs(taps) : isSingle ? crosswise(taps) : inTurn(taps)) * wy[r];
    }
    // Has to agree with the condition in lagrange() that picks weights by powers of t: their rows
    // are summed crosswise for any number of channels.
    const bool isPowers = method == vekInterpCubicLagrange && std::is_same_v<T, float> && !isSmooth;
    return nearest(isSingle || isPowers ? crosswise(rows) : sizeof(T) < 8 ? inPairs(rows) : inTurn(rows));
  }

  T lagrange(W x, W y, int c) const {
    // Near a border the four taps move inwards instead of repeating pixels. With last = 12, at = 0
    // gives 0, at = 5 gives 4, and at = 12 gives 9, whose taps are 9 to 12.
    const auto first = [](W at, int last) { return std::max(std::min((int)at, last - 2) - 1, 0); };
    const int column = first(x, right), row = first(y, bottom);
    if (sizeof(T) == 1 && !isSmooth) {
      const auto weights = [](W behind) {
        // Places are rounded to 1/512 of a pixel, and the weights to 14 bits. For behind = 1.5
        // they are -1024, 9216, 9216 and -1024, together 16384.
        const double u = std::nearbyint(behind * 512) / 512;
        return std::array<int, 4>{(int)std::lround(16384 * -(u - 1) * (u - 2) * (u - 3) / 6),
                                  (int)std::lround(16384 * u * (u - 2) * (u - 3) / 2),
                                  (int)std::lround(16384 * -u * (u - 1) * (u - 3) / 2),
                                  (int)std::lround(16384 * u * (u - 1) * (u - 2) / 6)};
      };
      const auto wx = weights(x - column), wy = weights(y - row);
      // Half of 1 << 20, so that the last shift rounds, where linear() cuts.
      int sum = 1 << 19;
      for (int r = 0; r < 4; ++r) {
        int inRow = 0;
        for (int k = 0; k < 4; ++k) inRow += (int)src(column + k, row + r, c) * wx[k];
        // Without the shift the second weight would overflow an int: 255 * 16384 * 16384 is about
        // 6.8e10.
        sum += (inRow >> 8) * wy[r];
      }
      return (T)std::clamp(sum >> 20, 0, 255);
    }
    const auto weights = [&](W t) -> std::array<W, 4> {
      const W tt = t * t, sixth = (W)(1.0 / 6), third = (W)(1.0 / 3), half = (W)0.5;
      // Both forms are the same polynomials and give -1/16, 9/16, 9/16 and -1/16 for t = 0.5; only
      // their roundings differ. t counts from the second tap, so it runs from -1 at the first
      // column to 2 at the last.
      if (std::is_same_v<T, float> && !isSmooth) {
        const W t3 = t * tt;
        return {(t3 * -sixth + tt * half) + t * -third, (t3 * half + tt * -1) + (t * -half + 1),
                (t3 * -half + tt * half) + t, t3 * sixth + t * -sixth};
      }
      return {(half - t * sixth) * tt - t * third, (half * t - 1) * (tt - 1), (half * t) * (t - tt) + t,
              (tt - 1) * (t * sixth)};
    };
    return cubic(column, row, weights((x - column) - 1), weights((y - row) - 1), c);
  }

  // Between the taps around a point, in double.
  template <size_t n>
  T edge(int column, int row, const std::array<double, n>& wx, const std::array<double, n>& wy, int c) const {
    // Taps beyond the image repeat its outermost pixels; the region plays no part.
    const auto inRow = [&](int r) {
      double sum = 0;
      for (int k = 0; k < (int)n; ++k)
        sum += src(std::clamp(column + k, 0, right), std::clamp(row + r, 0, bottom), c) * wx[k];
      return sum * wy[r];
    };
    // The last row comes first, which matters for the last bits: with n = 4 the order is 3, 0, 1,
    // 2.
    double sum = inRow(n - 1);
    for (int r = 0; r < (int)n - 1; ++r) sum += inRow(r);
    return up(sum);
  }

  T catmullRom(W x, W y, int c) const {
    // A place just short of a whole number counts as that number: 4.99999995 in double gives i =
    // 5, with a part of -5e-8.
    const int i = (int)(x + (W)1e-7), k = (int)(y + (W)1e-7);
    // Here all taps from i - 1 to i + 2 lie in the image: with right = 12, i runs from 1 to 10.
    // Elsewhere edge() clamps them and sums in double.
    if (i >= 1 && i <= right - 2 && k >= 1 && k <= bottom - 2) {
      const auto weights = [](W t) -> std::array<W, 4> {
        const W h = t / 2, q = t * t, a = (t - 1) * h;
        return {-((t - 1) * a), 1 + (q * 3 - t * 5) * h, h * ((4 * t - q * 3) + 1), a * t};
      };
      return cubic(i - 1, k - 1, weights(x - i), weights(y - k), c);
    }
    const auto weights = [](W f) -> std::array<double, 4> {
      // Both forms are the same polynomial. For the narrower types f * f is rounded to float
      // before it joins the sum in double, which shows in the last bits.
      const double t = f, outer = sizeof(T) == 8 ? (((-0.5 * t) * t + t) - 0.5) * t : (-0.5 * t * t - 0.5) * t + f * f;
      return {outer, (1.5 * t - 2.5) * t * t + 1, ((-1.5 * t * t + (t + t)) + 0.5) * t, (t * t - t) * t * 0.5};
    };
    return edge(i - 1, k - 1, weights(x - i), weights(y - k), c);
  }

  T lanczos(W x, W y, int c) const {
    const int i = (int)(x + (W)1e-7), k = (int)(y + (W)1e-7);
    const auto weights = [](double t) {
      std::array<double, 6> w;
      double sum = 0;
      for (int n = 0; n < 6; ++n) {
        const double at = (n - 2 - t) * M_PI;
        // A tap right on the point would be 0 / 0 and gets 1; taps three pixels away or more get
        // 0.
        w[n] = std::abs(at) >= 3 * M_PI ? 0 : at == 0 ? 1 : std::sin(at) / at * std::sin(at / 3) / (at / 3);
        sum += w[n];
      }
      // The six weights do not quite add up to 1; divided by their sum, they leave an even area
      // unchanged.
      for (double& each : w) each /= sum;
      return w;
    };
    return edge(i - 2, k - 2, weights(x - i), weights(y - k), c);
  }

  // Whether the point has a pixel, which is `value` then; it holds the destination's own before.
  bool find(W x, W y, int c, T& value) const {
    if (std::isnan(x)) return false;  // comparisons would trap
    const int x0 = roi.x, y0 = roi.y, x1 = x0 + roi.width - 1, y1 = y0 + roi.height - 1;
    // Both ends count: 13 columns from 0 take 0 to 12. The check also comes before any cast to
    // int, which 1e30 does not fit.
    if (x0 <= x && x <= x1 && y0 <= y && y <= y1) {
      switch (method) {
        case vekInterpNearest: value = src((int)(x + (W)0.5), (int)(y + (W)0.5), c); break;
        case vekInterpLinear: value = linear(x, y, c); break;
        case vekInterpCubicLagrange: value = lagrange(x, y, c); break;
        case vekInterpCubic: value = catmullRom(x, y, c); break;
        default: value = lanczos(x, y, c);
      }
      return true;
    }
    if (!isSmooth || !(x0 - 1 <= x && x <= x1 + 1 && y0 - 1 <= y && y <= y1 + 1)) return false;
    const W dx = std::max({x0 - x, x - x1, (W)0}), dy = std::max({y0 - y, y - y1, (W)0});
    // The share of what the destination held: the distance beside a side, and a product of both
    // remainders beside a corner. dx = 0.25 and dy = 0.5 give 1 - 0.75 * 0.5 = 0.625; e = 100 and
    // an old 20 then make 50.
    const W w = dx > 0 && dy > 0 ? 1 - (1 - dx) * (1 - dy) : dx + dy;
    // A full pixel away the old value stays. Going on would make it e + (value - e), which can
    // lose bits.
    if (w == 1) return true;
    // The closest place in the region is cut to a whole pixel, whatever the method: x = -0.25 and
    // y = 3.7 take column 0 and row 3 of the whole image.
    const W e = src((int)std::clamp<W>(x, x0, x1), (int)std::clamp<W>(y, y0, y1), c);
    value = nearest(e + (value - e) * w);
    return true;
  }
};

template <class T>
void expectRemaps(VekImageSize size, VekImageRect roi) {
  using W = Coordinate<T>;
  constexpr double range = std::is_floating_point_v<T> ? 1000 : std::numeric_limits<T>::max();
  const kit::Shape maps = {131, 9, 5, GuardedMemory::endsAtGuard};
  auto x = Picture<W>::random(maps, 1, 3), y = Picture<W>::random(maps, 1, 4);
  const auto within = [&](int extent) {
    return [=](int column, int, int, W& value) {
      // Takes -1000 to -2 and 1000 to extent + 1, so that points fall inside the image, into a
      // smooth edge and beyond it.
      value = (value + 1000) / 2000 * (extent + 3) - 2;
      if (column % 5 == 0) value = std::round(value);
      if (column % 11 == 3) value /= 10;  // with bits that are lost beside 1
      if (column == 77) value = (W)1e30;
    };
  };
  x.forEach(within(size.width));
  y.forEach(within(size.height));
  // Long runs of points in the region, and of points without taps beyond the image.
  for (int i = 0; i < maps.width; ++i)
    for (const int row : {2, 3}) {
      // Row 2 is row 4 pulled into the region. Row 3 is row 5 pulled into 2 to size - 4, where
      // even the six Lanczos taps, i - 2 to i + 3, fit.
      const W left = row == 2 ? roi.x : 2, right = row == 2 ? roi.x + roi.width - 1 : size.width - 4;
      const W top = row == 2 ? roi.y : 2, bottom = row == 2 ? roi.y + roi.height - 1 : size.height - 4;
      x.set(i, row, 0, std::clamp(x(i, row + 2), left, right));
      y.set(i, row, 0, std::clamp(y(i, row + 2), top, bottom));
    }
  for (int row = 0; row < maps.height; ++row) {
    // Set only after rows 2 and 3 are made, which would overwrite it. Such a point must leave its
    // pixel alone.
    x.set(78, row, 0, std::numeric_limits<W>::quiet_NaN());
    // Beside the region by a rounding, or a little more.
    const W little = (sizeof(W) == 8 ? 4e-10 : 1e-6) * row;
    x.set(79, row, 0, roi.x - little);
    y.set(80, row, 0, roi.y + roi.height - 1 + little);
  }
  for (const Layout layout : {C1, C3, C4, AC4})
    for (const VekInterpolationMethod method :
         {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic, vekInterpLanczos})
      for (const bool isSmooth : {false, true}) {
        const int channels = std::min(layout + 1 + (layout > C1), 4);
        const auto src = Picture<T>::random({size.width, size.height, 3, GuardedMemory::endsAtGuard}, channels, 1);
        const auto before = Picture<T>::random({maps.width, maps.height, 7, GuardedMemory::beginsAtGuard}, channels, 2);
        auto dst = before;
        VekImageRect asked = roi;  // which may reach beyond the image
        // The function has to clip: {0, 0, 13, 11} is asked as {0, 0, 18, 16}, while the model
        // keeps the region within the image.
        if (roi.x + roi.width == size.width) asked.width += 5;
        if (roi.y + roi.height == size.height) asked.height += 5;
        // NaN and 1e30 in the maps could raise flags in this register. It is read again before the
        // model runs, whose own calculations may set some.
        const unsigned control = _mm_getcsr();
        ASSERT_EQ(operation<T>(layout)(src.data(), size, src.stride(), asked, x.data(), x.stride(), y.data(),
                                       y.stride(), dst.data(), dst.stride(), maps.size(),
                                       isSmooth ? method | vekInterpSmoothEdgeFlag : method), vekStatusOk);
        ASSERT_EQ(_mm_getcsr(), control) << "flags of exceptions belong to the caller";
        const Model<T> model{src, roi, method, isSmooth};
        auto expected = before;
        expected.forEach([&](int i, int k, int c, T& value) {
          if (layout == AC4 && c == 3) return;
          if (!model.find(x(i, k), y(i, k), c, value) || method != vekInterpLanczos) return;
          // A Lanczos value that is close enough replaces the model's, so that whole pictures can
          // still be compared below. The tolerance is 1 for 8u, 32f and 64f, about 66 for 16u and
          // 33 for 16s.
          if (std::abs((double)dst(i, k, c) - (double)value) <= std::max(range * 0.001, 1.0)) value = dst(i, k, c);
        });
        ASSERT_EQ(dst, expected) << "method " << method << (isSmooth ? ", smooth edge" : "") << ", layout " << layout
                                 << ", " << sizeof(T) << " bytes, region " << roi.width << " x " << roi.height;
      }
}

TEST(Remap, FollowsTheModel) {
  for (const VekImageRect roi :
       {VekImageRect{0, 0, 13, 11}, {3, 2, 6, 7}, {12, 4, 1, 5}, {2, 10, 8, 1}, {0, 3, 1, 5}}) {
    const VekImageSize size = {13, 11};
    expectRemaps<uint8_t>(size, roi);
    expectRemaps<uint16_t>(size, roi);
    expectRemaps<int16_t>(size, roi);
    expectRemaps<float>(size, roi);
    expectRemaps<double>(size, roi);
  }
}

// On whole places a method shows the pixel that lies there, whatever stands beside it. (Lagrange has a little of what
// stands beside the image's last pixels.)
template <class T>
void expectKept() {
  const kit::Shape shape = {13, 11, 0, GuardedMemory::endsAtGuard}, wider = {15, 11, 0, GuardedMemory::endsAtGuard};
  auto src = Picture<T>::random(shape, 1, 1);
  // Marks near the lowest float on two of seven pixels. Even a weight of 1e-16 for such a
  // neighbour would add 3.4e22 to a pixel.
  src.forEach([](int x, int y, int, T& value) { if ((x * 5 + y * 3) % 7 < 2) value = (T)-3.4e38; });
  // The first and the last column of the map lie beside the source.
  Picture<Coordinate<T>> x(wider, 1), y(wider, 1);
  // Column 0 asks for 13 and column 14 for -1, each one pixel beside the source. At that distance
  // a smooth edge leaves the old pixel whole, so both flags expect the same.
  x.forEach([](int column, int, int, Coordinate<T>& value) { value = (Coordinate<T>)(13 - column); });
  y.forEach([](int, int row, int, Coordinate<T>& value) { value = (Coordinate<T>)row; });
  for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear, vekInterpCubic, vekInterpLanczos})
    for (const int32_t flag : {0, (int32_t)vekInterpSmoothEdgeFlag}) {
      auto dst = Picture<T>::random(wider, 1, 2), expected = dst;
      expected.forEach([&](int column, int row, int, T& value) {
        if (column > 0 && column < 14) value = src(13 - column, row);
      });
      ASSERT_EQ(operation<T>(C1)(src.data(), shape.size(), src.stride(), {0, 0, 13, 11}, x.data(), x.stride(),
                                 y.data(), y.stride(), dst.data(), dst.stride(), wider.size(), method | flag),
                vekStatusOk);
      EXPECT_EQ(dst, expected) << "method " << method << (flag ? ", smooth edge, " : ", ") << sizeof(T) << " bytes";
    }
}

TEST(Remap, KeepsPixelsBesideMarks) {
  expectKept<float>();
  expectKept<double>();
}

// Large pictures are made in parts.
TEST(Remap, ShowsEveryPixelOfALargePicture) {
  const kit::Shape shape = {601, 130, 3, GuardedMemory::endsAtGuard};
  const auto src = Picture<uint8_t>::random(shape, 1, 1);
  auto dst = Picture<uint8_t>::random(shape, 1, 2), expected = dst;
  Picture<float> x(shape, 1), y(shape, 1);
  // Mirrored, so that a part that takes the wrong piece of the map shows.
  x.forEach([](int column, int, int, float& value) { value = (float)(600 - column); });
  y.forEach([](int, int row, int, float& value) { value = (float)row; });
  ASSERT_EQ(vekiRemap_8u_C1R(src.data(), shape.size(), src.stride(), {0, 0, 601, 130}, x.data(), x.stride(), y.data(),
                             y.stride(), dst.data(), dst.stride(), shape.size(), vekInterpNearest), vekStatusOk);
  expected.forEach([&](int column, int row, int, uint8_t& value) { value = src(600 - column, row); });
  ASSERT_EQ(dst, expected);
}

// A map by place(x, y) that was meant to stay in the source: what roundings put beside it is left alone, however close.
// A smooth edge blends it with next to nothing of what was there.
template <class T, class F>
void expectStrictEdges(VekImageSize srcSize, VekImageSize size, F place) {
  using W = Coordinate<T>;
  const kit::Shape shape = {size.width, size.height, 0, GuardedMemory::endsAtGuard};
  Picture<T> src({srcSize.width, srcSize.height, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int, int, int, T& value) { value = 100; });
  Picture<W> x(shape, 1), y(shape, 1);
  x.forEach([&](int column, int row, int, W& value) { value = place((W)column, (W)row)[0]; });
  y.forEach([&](int column, int row, int, W& value) { value = place((W)column, (W)row)[1]; });
  for (const VekInterpolationMethod method :
       {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic, vekInterpLanczos})
    for (const int32_t flag : {0, (int32_t)vekInterpSmoothEdgeFlag}) {
      Picture<T> dst(shape, 1);
      dst.forEach([](int, int, int, T& value) { value = 0; });
      ASSERT_EQ(operation<T>(C1)(src.data(), srcSize, src.stride(), {0, 0, srcSize.width, srcSize.height}, x.data(),
                                 x.stride(), y.data(), y.stride(), dst.data(), dst.stride(), size, method | flag),
                vekStatusOk);
      int beside = 0, wrong = 0;
      dst.forEach([&](int column, int row, int, T& value) {
        const W px = x(column, row), py = y(column, row);
        const bool isInside = px >= 0 && px <= (W)(srcSize.width - 1) && py >= 0 && py <= (W)(srcSize.height - 1);
        beside += !isInside;
        // Beside the source a plain call leaves the 0, while a smooth edge comes close to 100, as
        // the distance and so the share of the old 0 are tiny.
        wrong += std::abs((double)value - (isInside || flag ? 100 : 0)) > 1;
      });
      // Without such points the map would prove nothing.
      EXPECT_GT(beside, 0);
      EXPECT_EQ(wrong, 0) << "method " << method << (flag ? ", smooth edge" : "") << ", " << sizeof(T) << " bytes";
    }
}

template <class T>
void expectTurns() {
  using W = Coordinate<T>;
  for (const W angle : {(W)M_PI / 2, (W)M_PI, -(W)M_PI / 2}) {
    const bool isUpright = std::abs(angle) > 2;
    const VekImageSize src = {200, 131}, size = isUpright ? src : VekImageSize{131, 200};
    // The cosine of a rounded pi / 2 is about -4e-8 in float, not 0, which can push outer points
    // beside the source.
    const W cosine = std::cos(angle), sine = std::sin(angle);
    expectStrictEdges<T>(src, size, [=](W x, W y) -> std::array<W, 2> {
      const W dx = x - (W)(size.width - 1) / 2, dy = y - (W)(size.height - 1) / 2;
      return {(W)(src.width - 1) / 2 + cosine * dx - sine * dy, (W)(src.height - 1) / 2 + sine * dx + cosine * dy};
    });
  }
}

TEST(Remap, LeavesOutWhatTurnsPutBesideTheSource) {
  expectTurns<uint8_t>();
  expectTurns<uint16_t>();
  expectTurns<int16_t>();
  expectTurns<float>();
  expectTurns<double>();
}

TEST(Remap, LeavesOutWhatSumsPutBesideTheSource) {
  std::vector<double> places = {0};
  while (places.size() < 301) places.push_back(places.back() + 0.1);
  // 30 is the last column of the source, so the 300 rounded additions have to end above it.
  ASSERT_GT(places.back(), 30);
  expectStrictEdges<double>({31, 9}, {301, 9}, [&](double x, double y) { return std::array{places[(size_t)x], y}; });
}

// The last column has no float of its own, and the next one is behind it.
TEST(Remap, ReadsNothingBehindVeryLongRows) {
  const VekImageSize size = {(1 << 24) + 4, 6};
  // Six rows at a stride of 1 need width + 5 bytes, and the point below lies at the end of the
  // last row.
  const GuardedMemory rows(size.width + 5, GuardedMemory::endsAtGuard);  // each begins a byte behind the last one
  std::memset(rows.begin(), 7, rows.size());
  // Floats above 1 << 24 are two apart, so the last column, 16777219, becomes 16777220, which is
  // the width. The point still has to count as inside.
  const float x = (float)(size.width - 1), y = 5;
  ASSERT_EQ(x, size.width);
  for (const VekInterpolationMethod method :
       {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic, vekInterpLanczos}) {
    uint8_t dst = 0;
    ASSERT_EQ(vekiRemap_8u_C1R(rows.begin(), size, 1, {0, 0, size.width, 6}, &x, 4, &y, 4, &dst, 1, {1, 1}, method),
              vekStatusOk);
    EXPECT_NEAR(dst, 7, 1) << "method " << method;
  }
}

TEST(Remap, ChecksInItsOrder) {
  uint8_t src[64] = {}, dst[4] = {};
  const float map[4] = {};
  struct Request {
    const uint8_t* src;
    VekImageSize srcSize;
    int32_t srcStride;
    VekImageRect roi;
    const float* yMap;
    int32_t yMapStride;
    VekImageSize dstSize;
    int32_t method;
  };
  const VekImageSize size = {8, 8}, two = {2, 2};
  const VekImageRect roi = {0, 0, 8, 8};
  // Where a request breaks two rules, the status tells which check comes first: pointers, sizes,
  // the method, steps, and last a region beside the image.
  const auto expect = [&](VekStatus status, const Request& r) {
    EXPECT_EQ(vekiRemap_8u_C1R(r.src, r.srcSize, r.srcStride, r.roi, map, 8, r.yMap, r.yMapStride, dst, 2, r.dstSize,
                               r.method), status);
  };
  expect(vekStatusNullPointer, {nullptr, {0, 8}, 8, roi, map, 8, two, 2});
  expect(vekStatusNullPointer, {src, size, 8, roi, nullptr, 8, two, 2});
  expect(vekStatusInvalidSize, {src, {0, 8}, 8, roi, map, 8, two, 3});
  expect(vekStatusInvalidSize, {src, size, 8, {-1, 0, 8, 8}, map, 8, two, 2});
  expect(vekStatusInvalidSize, {src, size, 8, roi, map, 8, {2, 0}, 2});
  for (const int32_t method : {0, 3, 5, 8, 2 | 1 << 30, 3 | vekInterpSmoothEdgeFlag})
    expect(vekStatusUnsupportedInterpolation, {src, size, 0, roi, map, 8, two, method});
  expect(vekStatusInvalidStep, {src, size, 0, {8, 0, 1, 1}, map, 8, two, 2});
  expect(vekStatusInvalidStep, {src, size, 8, roi, map, 0, two, 2});
  expect(vekStatusRoiOutsideImageWarning, {src, size, 8, {8, 0, 1, 1}, map, 8, two, 2});
  // The region is cut to the single pixel (7, 7), which is no reason for a warning.
  expect(vekStatusOk, {src, size, 8, {7, 7, 100, 100}, map, 8, two, 16 | vekInterpSmoothEdgeFlag});
}

// Small images have simpler methods: the result is that of the method that is named.
TEST(Remap, TakesSimplerMethodsForSmallImages) {
  // In each case one side has fewer pixels than the asked method has taps: 5 for the six of
  // Lanczos, 3 for the four of cubic, 1 for the two of linear. The shorter side decides for both
  // directions.
  const struct {
    VekImageSize size;
    VekInterpolationMethod asked, taken;
  } cases[] = {{{5, 8}, vekInterpLanczos, vekInterpCubicLagrange}, {{8, 3}, vekInterpLanczos, vekInterpLinear},
               {{3, 8}, vekInterpCubic, vekInterpLinear},          {{2, 2}, vekInterpCubicLagrange, vekInterpLinear},
               {{1, 8}, vekInterpCubic, vekInterpNearest},         {{8, 1}, vekInterpLinear, vekInterpNearest}};
  for (const auto& [size, asked, taken] : cases) {
    const kit::Shape maps = {40, 1, 0, GuardedMemory::endsAtGuard};
    auto x = Picture<float>::random(maps, 1, 3), y = Picture<float>::random(maps, 1, 4);
    x.forEach([&, n = size.width](int, int, int, float& v) { v = (v + 1000) / 2000 * (n - 1); });
    y.forEach([&, n = size.height](int, int, int, float& v) { v = (v + 1000) / 2000 * (n - 1); });
    const auto src = Picture<uint16_t>::random({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1, 1);
    for (const int32_t flag : {0, (int32_t)vekInterpSmoothEdgeFlag}) {
      Picture<uint16_t> dst[2] = {Picture<uint16_t>(maps, 1), Picture<uint16_t>(maps, 1)};
      for (const int i : {0, 1})
        ASSERT_EQ(vekiRemap_16u_C1R(src.data(), size, src.stride(), {0, 0, size.width, size.height}, x.data(),
                                    x.stride(), y.data(), y.stride(), dst[i].data(), dst[i].stride(), maps.size(),
                                    (i ? taken : asked) | flag), vekStatusOk);
      EXPECT_EQ(dst[0], dst[1]) << size.width << " x " << size.height;
    }
  }
}

}  // namespace
