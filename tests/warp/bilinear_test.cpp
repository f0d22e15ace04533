// The bilinear warps against a model in double precision that finds each pixel's point by iteration.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/volume.h"
#include "vek/warpbilinear.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

using Coeffs = double[2][4];
using Corners = double[4][2];

// Runs the forward, the backward and the quadrangle-to-quadrangle warps on guarded pictures and
// compares what they make with expectations computed here. The broad tests go through
// expectPicture(): it lets a callback make the picture, asks another where each pixel's point lies
// in the source, and samples there with interpolated(). For quadrangles placeIn() and pointAt()
// supply that point, for coefficients mapped() does. The later tests use handmade pictures to pin
// down single properties: rounding, edges, strips, sizes of work buffers, arithmetic settings and
// the order in which arguments are checked.
#define LAYOUTS(form, type)           \
  (channels == 1   ? form##type##_C1R \
   : channels == 3 ? form##type##_C3R \
                   : form##type##_C4R)
// Makes a lambda that picks a function by the number of channels at run time, while T comes from
// the variable template around it. The discarded branches of if constexpr leave one return type
// for each T. forward<uint16_t>(3) is vekiWarpBilinear_16u_C3R; any number but 1 and 3 selects the
// C4R form.
#define TYPES(form)                                                                              \
  [](int channels) {                                                                             \
    if constexpr (std::is_same_v<T, uint8_t>) return LAYOUTS(form, 8u);                          \
    else if constexpr (std::is_same_v<T, uint16_t>) return LAYOUTS(form, 16u);                   \
    else return LAYOUTS(form, 32f);                                                              \
  }
template <class T>
constexpr auto forward = TYPES(vekiWarpBilinear_);
template <class T>
constexpr auto backward = TYPES(vekiWarpBilinearBack_);
template <class T>
constexpr auto quadToQuad = TYPES(vekiWarpBilinearQuad_);

struct Point {
  double x, y;
};

Point mapped(const Coeffs& c, Point p) {
  // The coefficients stand in the order xy, x, y, constant: {0.125, 0.5, 0, 0} leads (4, 2) to
  // 0.125 * 8 + 0.5 * 4 = 3.
  const auto along = [&](const double (&k)[4]) { return k[0] * p.x * p.y + k[1] * p.x + k[2] * p.y + k[3]; };
  return {along(c[0]), along(c[1])};
}

// Where a point lies in a quadrangle, from 0 to 1 along its first and its last side.
Point placeIn(const Corners& q, Point p) {
  // The corners go round the quadrangle: q[0] is at (0, 0), q[1] at (1, 0), q[2] at (1, 1) and
  // q[3] at (0, 1).
  const auto at = [&](double s, double t, int axis) {
    return (1 - s) * (1 - t) * q[0][axis] + s * (1 - t) * q[1][axis] + s * t * q[2][axis] + (1 - s) * t * q[3][axis];
  };
  Point place = {0.5, 0.5};
  // Newton's method on both coordinates at once. In a rectangle from (0, 0) to (10, 20), the point
  // (2, 5) is missed by (3, 5) from the middle; with d = 10 * 20 the first step gives s = 0.5 - 60
  // / 200 = 0.2 and t = 0.5 - 50 / 200 = 0.25, which is exact. Parallelograms need one step, other
  // shapes the repetition.
  for (int i = 0; i < 12; ++i) {
    const auto [s, t] = place;
    const double x = at(s, t, 0) - p.x, y = at(s, t, 1) - p.y;
    // At a fixed t the blend is linear in s, so the difference between the two ends is the exact
    // derivative, and likewise the other way round. The division by d needs a place where the two
    // directions are not parallel.
    const double xs = at(1, t, 0) - at(0, t, 0), ys = at(1, t, 1) - at(0, t, 1);
    const double xt = at(s, 1, 0) - at(s, 0, 0), yt = at(s, 1, 1) - at(s, 0, 1), d = xs * yt - xt * ys;
    place = {s - (x * yt - xt * y) / d, t - (xs * y - x * ys) / d};
  }
  // Not clamped: a point outside has a coordinate below 0 or above 1, from which depth() makes a
  // negative margin.
  return place;
}

// The inverse of placeIn() for the same corners. Finding a place in one quadrangle and its point
// in another carries a pixel from the destination to the source.
Point pointAt(const Corners& q, Point place) {
  const auto [s, t] = place;
  const auto at = [&](int axis) {
    return (1 - s) * (1 - t) * q[0][axis] + s * (1 - t) * q[1][axis] + s * t * q[2][axis] + (1 - s) * t * q[3][axis];
  };
  return {at(0), at(1)};
}

// How far a value lies within limits.
double depth(double x, double low, double high) { return std::min(x - low, high - x); }

// Between the pixels around a point.
template <class T>
double interpolated(const Picture<T>& src, VekInterpolationMethod method, Point p, int c) {
  // Every method but the linear one gets four taps here; expectPicture() deals with the nearest
  // pixel by itself and does not come here for it.
  const int taps = method == vekInterpLinear ? 2 : 4;
  const auto axis = [&](double at, int extent, int& first) {
    // The taps lie around the point but are moved inward at the borders. With four taps, 0.3 would
    // begin at -1 and begins at 0 instead, so the polynomial is then evaluated between its first
    // two taps. The extent must not be smaller than the number of taps, or the limits of the clamp
    // would be reversed.
    first = std::clamp((int)std::floor(at) + 1 - taps / 2, 0, extent - taps);
    std::vector<double> weights(taps, 1);
    // Weight k is 1 on tap k and 0 on the others. Two taps at a distance of 0.25 from the first
    // give 0.75 and 0.25; four taps at 1.5 give -0.0625, 0.5625, 0.5625 and -0.0625.
    for (int k = 0; k < taps; ++k)
      for (int i = 0; i < taps; ++i)
        if (i != k) weights[k] *= (at - first - i) / (k - i);  // the polynomial through all taps
    return weights;
  };
  int column, row;
  // Each call also writes the first tap into column or row, which the sum below needs.
  const auto wx = axis(p.x, src.shape().width, column), wy = axis(p.y, src.shape().height, row);
  double sum = 0;
  for (int r = 0; r < taps; ++r)
    for (int k = 0; k < taps; ++k) sum += wx[k] * wy[r] * src(column + k, row + r, c);
  // Negative weights let a cubic go beyond the values it is made from, so integer results are
  // limited to the range of their type. Floats have no such limit.
  if constexpr (std::is_floating_point_v<T>) return sum;
  else return std::clamp<double>(sum, 0, std::numeric_limits<T>::max());
}

// The margin has no fixed unit: callbacks that look into a quadrangle give it as a fraction of the
// sides, those that look at the source in pixels. expectPicture() uses its sign and whether it is
// nearly 0.
struct Shown {
  Point point;
  double margin;  // how far within the picture; negative outside
};

// warp(src, dst) makes the picture; shown(pixel) tells what it has to show.
template <class T>
void expectPicture(const Picture<T>& src, VekInterpolationMethod method, VekImageRect dstRoi,
                   const std::function<VekStatus(const Picture<T>&)>& warp, const std::function<Shown(Point)>& shown) {
  // The destination starts out random, with another seed than source() uses, so that a pixel
  // written where none belongs shows up as a difference.
  const auto before = Picture<T>::random({41, 37, 3, GuardedMemory::endsAtGuard}, src.channels(), 2);
  auto dst = before;
  ASSERT_EQ(warp(dst), vekStatusOk);
  int count = 0;
  // Starts as the untouched destination. Pixels outside the region, and those whose point lies
  // outside the picture, keep that value and so must not have been written.
  auto expected = before;
  expected.forEach([&](int x, int y, int c, T& value) {
    if (x < dstRoi.x || y < dstRoi.y || x >= dstRoi.x + dstRoi.width || y >= dstRoi.y + dstRoi.height) return;
    const auto [p, margin] = shown({(double)x, (double)y});
    const T actual = dst(x, y, c);
    // Within 1e-5 of an edge the pixel may be drawn or left out, so whatever is there is accepted.
    if (std::abs(margin) < 1e-5) value = actual;  // rounding may decide
    if (margin < 1e-5) return;
    ++count;
    if (method == vekInterpNearest) {
      const auto isHalf = [](double at) { return std::abs(at - std::floor(at) - 0.5) < 1e-4; };
      // Where a coordinate is within 1e-4 of a half, either neighbour may count as the nearest,
      // and the pixel is not judged. RoundsAsEachFormDoes and ShowsEveryPixelOfWhatItTurns look at
      // exact halves.
      value = isHalf(p.x) || isHalf(p.y) ? actual : src((int)std::lround(p.x), (int)std::lround(p.y), c);
    } else {
      const double model = interpolated(src, method, p, c);
      const double tolerance = std::is_same_v<T, uint8_t> ? 1.6 : std::is_same_v<T, uint16_t> ? 1 : 0.02;
      // A value within the tolerance is copied from the result, so the one comparison at the end
      // covers both tolerated and exact pixels. Outside it the model goes in: the cast moves an
      // integer by less than 1, so it can't meet an actual value that is more than 1 away. A NaN
      // fails the comparison and is reported too.
      value = std::abs(actual - model) <= tolerance ? actual : (T)model;
    }
  });
  // Without this, callbacks that place all points outside the picture would let a warp pass that
  // draws nothing. Values are counted, not pixels, so each channel adds one.
  EXPECT_GT(count, 100);
  ASSERT_EQ(dst, expected) << "method " << method << ", " << src.channels() << " channels, " << sizeof(T) << " bytes";
}

// Calls f 27 times, for three numbers of channels, three methods and three types. The first
// argument is a zero that serves to tell the type, which the callers take as their T.
template <class F>
void forEachMethod(F f) {
  for (const int channels : {1, 3, 4})
    for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange}) {
      f(uint8_t(), channels, method);
      f(uint16_t(), channels, method);
      f(float(), channels, method);
    }
}

constexpr VekImageSize srcSize = {23, 19};
// Cut to the image of 23 x 19 pixels, the source region covers columns 2 to 22 and rows 3 to 16.
// These are the limits that the margins below are measured against.
constexpr VekImageRect srcRoi = {2, 3, 100, 14}, dstRoi = {3, 2, 34, 33};  // the first reaches beyond the image

template <class T>
Picture<T> source(int channels) {
  return Picture<T>::random({srcSize.width, srcSize.height, 5, GuardedMemory::endsAtGuard}, channels, 1);
}

// Asks for the size of a work buffer and then allocates it. The order of the members matters:
// status is initialised by running the query, which writes size, and memory comes after it. With
// memory before status the buffer would be made from the initial 0.
struct Work {
  int32_t size = 0;
  VekStatus status;
  kit::CallerMemory memory;

  template <class F>
  explicit Work(F query) : status(query(&size)), memory(size) {}
};

TEST(BilinearWarp, MapsTheSourceOntoAQuadrangle) {
  // The second quadrangle runs round the other way, which mirrors the picture. The others have no
  // special sides, two level ones, two upright ones, or two parallel pairs.
  const Corners any = {{5, 4}, {38, 1}, {33, 34}, {8, 28}}, mirrored = {{33, 3}, {6, 5}, {3, 30}, {36, 32}};
  const Corners levelSides = {{9, 4}, {30, 4}, {39, 30}, {2, 30}}, uprightSides = {{5, 9}, {34, 2}, {34, 33}, {5, 20}};
  const Corners parallelogram = {{4, 9}, {28, 3}, {35, 26}, {11, 32}};
  // What is left of srcRoi within the image; the corners below are the centres of its outermost
  // pixels, hence 22 = 2 + 21 - 1 and 16 = 3 + 14 - 1.
  const VekImageRect part = {2, 3, 21, 14};
  const Corners corners = {{2, 3}, {22, 3}, {22, 16}, {2, 16}};
  for (const Corners* quad : {&any, &mirrored, &levelSides, &uprightSides, &parallelogram}) {
    Coeffs coeffs;
    ASSERT_EQ(vekiGetBilinearTransform(part, *quad, coeffs), vekStatusOk);
    // The corners satisfy 4 - 28 + 35 - 11 = 0 and 9 - 3 + 26 - 32 = 0, so the terms in xy are 0
    // but for rounding. Setting them to exactly 0 makes the map affine.
    if (quad == &parallelogram) coeffs[0][0] = coeffs[1][0] = 0;
    forEachMethod([&]<class T>(T, int channels, VekInterpolationMethod method) {
      const auto src = source<T>(channels);
      const Work work([&](int32_t* size) {
        return vekiWarpBilinearGetBufferSize(srcSize, srcRoi, dstRoi, vekMapSrcToDst, coeffs, method, size);
      });
      ASSERT_EQ(work.status, vekStatusOk);
      expectPicture<T>(src, method, dstRoi, [&](const Picture<T>& dst) {
        return forward<T>(channels)(src.data(), srcSize, src.stride(), srcRoi, dst.data(), dst.stride(), dstRoi, coeffs,
                                    method, work.memory.begin());
      }, [&](Point p) -> Shown {
        // The expected point doesn't come from the coefficients: it is found from the quadrangle
        // itself, so an error in vekiGetBilinearTransform() shows here as well.
        const Point place = placeIn(*quad, p);
        return {pointAt(corners, place), std::min(depth(place.x, 0, 1), depth(place.y, 0, 1))};
      });
    });
  }
}

// Here the coefficients lead from a destination pixel to its point in the source, so no inverse is
// needed and mapped() is the whole model.
TEST(BilinearWarp, ShowsWhatTheTransformBackFinds) {
  const Coeffs inside = {{0.004, 0.5, -0.05, 3.1}, {-0.003, 0.08, 0.4, 3.3}};
  const Coeffs partly = {{0.01, 0.9, 0.1, -8.3}, {-0.004, -0.1, 0.8, 0.7}};
  const Coeffs affine = {{0, 0.7, 0.3, -5.3}, {0, -0.2, 0.6, 2.9}};
  for (const Coeffs* coeffs : {&inside, &partly, &affine})
    forEachMethod([&]<class T>(T, int channels, VekInterpolationMethod method) {
      const auto src = source<T>(channels);
      const Work work([&](int32_t* size) {
        // The direction has to be the one of the warp that will use the buffer, here from the
        // destination back to the source.
        return vekiWarpBilinearGetBufferSize(srcSize, srcRoi, dstRoi, vekMapDstToSrc, *coeffs, method, size);
      });
      ASSERT_EQ(work.status, vekStatusOk);
      expectPicture<T>(src, method, dstRoi, [&](const Picture<T>& dst) {
        // The flag for smooth edges is given to the warp, but neither to the query nor to the
        // model. Pixels whose point lies just outside must keep their old value all the same, so
        // the flag may change nothing in this form.
        return backward<T>(channels)(src.data(), srcSize, src.stride(), srcRoi, dst.data(), dst.stride(), dstRoi,
                                     *coeffs, method | vekInterpSmoothEdgeFlag, work.memory.begin());
      }, [&](Point p) -> Shown {
        const Point at = mapped(*coeffs, p);
        // Pixel (3, 2) under the first map has its point at (4.524, 4.322). It lies 2.524 within
        // the columns and 1.322 within the rows, so its margin is 1.322.
        return {at, std::min(depth(at.x, 2, 22), depth(at.y, 3, 16))};
      });
    });
}

// All rows begin at the same column.
TEST(BilinearWarp, StretchesEachRowByItsOwnStep) {
  // Row y advances by 0.5 + 0.125 * y for each pixel: half a column in row 0 and a whole one in
  // row 4, where the last pixel lands on column 31, the last of the source. All points are thus
  // inside the picture.
  const Coeffs coeffs = {{0.125, 0.5, 0, 0}, {0, 0, 1, 0}};
  const VekImageSize size = {32, 5};
  const VekImageRect whole = {0, 0, 32, 5};
  Picture<float> src({32, 5, 0, GuardedMemory::endsAtGuard}, 1), dst = src;
  src.forEach([](int x, int, int, float& value) { value = (float)x; });
  const Work work([&](int32_t* bytes) {
    return vekiWarpBilinearGetBufferSize(size, whole, whole, vekMapDstToSrc, coeffs, vekInterpLinear, bytes);
  });
  ASSERT_EQ(vekiWarpBilinearBack_32f_C1R(src.data(), size, src.stride(), whole, dst.data(), dst.stride(), whole, coeffs,
                                         vekInterpLinear, work.memory.begin()), vekStatusOk);
  // Each source pixel holds its column, so linear interpolation returns the coordinate itself. The
  // values are multiples of 1/8, which floats hold exactly, and can be compared without a
  // tolerance.
  dst.forEach([](int x, int y, int, float& value) { ASSERT_EQ(value, (0.125f * y + 0.5f) * x) << x << ", " << y; });
}

TEST(BilinearWarp, MapsQuadranglesOntoQuadrangles) {
  // The second quadrangle reaches outside the source, so parts of the target have no picture to
  // show and must stay as they were.
  const Corners any = {{4.3, 5}, {20, 4}, {17, 15.5}, {3, 12}}, beyond = {{-4, 5}, {20, 1}, {30, 15.5}, {3, 19}};
  // Both have the same four corners, but the second starts from the next one. As a target it makes
  // a quarter turn.
  const Corners upright = {{3, 4}, {19, 4}, {19, 15}, {3, 15}}, turned = {{19, 4}, {19, 15}, {3, 15}, {3, 4}};
  const Corners view = {{5, 4}, {38, 1}, {33, 34}, {8, 28}}, rectangle = {{4.5, 3}, {40, 3}, {40, 30.3}, {4.5, 30.3}};
  // Rectangles but for one corner.
  const Corners left = {{8, 3}, {40, 3}, {40, 30}, {4, 30}}, right = {{4, 3}, {36, 3}, {40, 30}, {4, 30}};
  const Corners top = {{4, 3}, {40, 7}, {40, 30}, {4, 30}}, bottom = {{4, 3}, {40, 3}, {40, 26}, {4, 30}};
  const std::pair<const Corners*, const Corners*> pairs[] = {
      {&any, &view}, {&beyond, &view}, {&upright, &view}, {&any, &rectangle}, {&beyond, &rectangle}, {&any, &turned},
      {&any, &left}, {&any, &right}, {&any, &top}, {&any, &bottom}};
  for (const auto& [from, to] : pairs)
    forEachMethod([&]<class T>(T, int channels, VekInterpolationMethod method) {
      const auto src = source<T>(channels);
      const Work work([&](int32_t* size) {
        return vekiWarpBilinearQuadGetBufferSize(srcSize, srcRoi, *from, dstRoi, *to, method, size);
      });
      ASSERT_EQ(work.status, vekStatusOk);
      expectPicture<T>(src, method, dstRoi, [&](const Picture<T>& dst) {
        return quadToQuad<T>(channels)(src.data(), srcSize, src.stride(), srcRoi, *from, dst.data(), dst.stride(),
                                       dstRoi, *to, method, work.memory.begin());
      }, [&](Point p) -> Shown {
        // The pixel's place in the target quadrangle is looked up in the source quadrangle,
        // without any coefficients between.
        const Point place = placeIn(*to, p), at = pointAt(*from, place);
        // Two conditions have to hold: the pixel lies in the target, and its point lies in the
        // part of the source region that is within the image.
        return {at, std::min({depth(place.x, 0, 1), depth(place.y, 0, 1), depth(at.x, 2, 22), depth(at.y, 3, 16)})};
      });
    });
}

TEST(BilinearWarp, ServesVolumesOfOnePlane) {
  // With a single plane z is 0, so the column of sevens has no effect, and the same picture is
  // expected although the last row leads away from plane 0. What remains is the affine map below,
  // with 0 for the terms in xy.
  const double volume[3][4] = {{1.5, 0.25, 7, 1}, {-0.25, 1.25, 7, 6}, {3, 2, 1, 1}};
  const Coeffs plane = {{0, 1.5, 0.25, 1}, {0, -0.25, 1.25, 6}};
  const auto expectSame = [&]<class T>(T, auto warpVolume) {
    const auto src = source<T>(1);
    const auto before = Picture<T>::random({41, 37, 3, GuardedMemory::endsAtGuard}, 1, 2);
    for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear}) {
      // The size comes from the query for volumes, and the same buffer then serves the flat warp
      // as well.
      const Work work([&](int32_t* size) {
        return vekrWarpAffineGetBufSize({23, 19, 1}, {0, 0, 0, 23, 19, 1}, {3, 2, 0, 34, 33, 1}, volume, 1, method,
                                        size);
      });
      ASSERT_EQ(work.status, vekStatusOk);
      auto dst = before, expected = before;
      EXPECT_EQ(forward<T>(1)(src.data(), srcSize, src.stride(), {0, 0, 23, 19}, expected.data(), dst.stride(), dstRoi,
                              plane, method, work.memory.begin()), vekStatusOk);
      // The strides between planes are 0, as there is no second plane to reach.
      EXPECT_EQ(warpVolume(src.data(), {23, 19, 1}, src.stride(), 0, {0, 0, 0, 23, 19, 1}, dst.data(), dst.stride(), 0,
                           {3, 2, 0, 34, 33, 1}, volume, method, work.memory.begin()), vekStatusOk);
      ASSERT_EQ(dst, expected);
      // Two warps that both draw nothing would agree, so one pixel in the middle must have
      // changed.
      ASSERT_NE(dst(20, 20), before(20, 20));
    }
  };
  expectSame(uint8_t(), vekrWarpAffine_8u_C1V);
  expectSame(uint16_t(), vekrWarpAffine_16u_C1V);
  expectSame(float(), vekrWarpAffine_32f_C1V);
}

// Corners from sines and cosines leave sides that are parallel but for rounding.
TEST(BilinearWarp, TurnsRectanglesByQuarters) {
  const kit::CallerMemory work(1 << 14);
  for (int width = 2; width < 40; ++width)
    for (int height = 3; height < 40; height += 4) {
      // The cosine of this angle comes out as about 6e-17 instead of 0, which is what tilts the
      // sides a little.
      const double angle = std::acos(-1.0) / 2, cos = std::cos(angle), sin = std::sin(angle);
      const VekImageSize size = {width, height};
      const double right = width - 1, bottom = height - 1;
      const Corners from = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
      Corners to;
      for (int i = 0; i < 4; ++i) {
        // A quarter turn leads (x, y) to (-y, x), and adding bottom brings it back to columns from
        // 0. At a height of 3 the corner (4, 0) goes to (2, 4).
        to[i][0] = from[i][0] * cos - from[i][1] * sin + bottom;
        to[i][1] = from[i][0] * sin + from[i][1] * cos;
      }
      const auto src = Picture<uint8_t>::random({width, height, 0, GuardedMemory::endsAtGuard}, 1, 1);
      const kit::Shape turned = {height, width, 0, GuardedMemory::endsAtGuard};
      auto dst = Picture<uint8_t>::random(turned, 1, 2), expected = dst;
      ASSERT_EQ(vekiWarpBilinearQuad_8u_C1R(src.data(), size, src.stride(), {0, 0, width, height}, from, dst.data(),
                                            dst.stride(), {0, 0, height, width}, to, vekInterpNearest, work.begin()),
                vekStatusOk);
      // The turn read backwards: at a height of 3, pixel (2, 4) shows src(4, 0). All pixels are
      // expected, the outermost too, though rounding may put their points slightly outside the
      // source.
      expected.forEach([&](int x, int y, int, uint8_t& value) { value = src(y, height - 1 - x); });
      ASSERT_EQ(dst, expected) << width << " x " << height;
    }
}

// About the centre of a rectangle with an odd and an even side, a quarter turn leads all points between two pixels.
TEST(BilinearWarp, ShowsEveryPixelOfWhatItTurns) {
  constexpr int side = 40;
  const VekImageSize size = {side, side};
  const VekImageRect whole = {0, 0, side, side};
  const auto src = Picture<uint16_t>::random({side, side, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const auto before = Picture<uint16_t>::random({side, side, 0, GuardedMemory::endsAtGuard}, 1, 2);
  const kit::CallerMemory work(1 << 14);
  const double angle = std::acos(-1.0) / 2, cos = std::cos(angle), sin = std::sin(angle);
  for (int width = 2; width < 30; ++width)
    for (const int height : {width + 1, 31 - width}) {
      const VekImageRect turned = {20 - width / 2, 20 - height / 2, width, height};
      const double left = turned.x, top = turned.y, right = left + width - 1, bottom = top + height - 1;
      // For 4 x 5 pixels the columns are 18 to 21 and the rows 18 to 22, which puts the centre at
      // (19.5, 20). The corner (18, 18) then turns to (21.5, 18.5), between pixels on both axes.
      const double x = (left + right) / 2, y = (top + bottom) / 2;
      // The rectangle, and the same turned once and twice.
      Corners quads[3] = {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
      for (int i = 0; i < 2; ++i)
        for (int k = 0; k < 4; ++k) {
          const double dx = quads[i][k][0] - x, dy = quads[i][k][1] - y;
          quads[i + 1][k][0] = x + (dx * cos - dy * sin);
          quads[i + 1][k][1] = y + (dx * sin + dy * cos);
        }
      Coeffs straight, bent;
      ASSERT_EQ(vekiGetBilinearTransform(turned, quads[1], straight), vekStatusOk);
      // A turn has no term in xy, so what rounding left there is removed. The other copy gets a
      // remainder that is not 0 but moves no point noticeably: over 40 x 40 pixels it adds up to
      // less than 2e-15.
      straight[0][0] = straight[1][0] = 0;
      std::memcpy(bent, straight, sizeof(bent));
      bent[0][0] = 1e-18;  // as it often is
      struct Turn { int from, to; const Coeffs* coeffs; };
      // Without coefficients the quadrangles are given directly. With them, a turn to quads[1]
      // uses the forward form, and a turn to quads[0] uses the backward form with the same
      // coefficients.
      for (const auto& [from, to, coeffs] :
           {Turn{0, 1, nullptr}, {1, 2, nullptr}, {1, 0, nullptr}, {0, 1, &straight}, {0, 1, &bent}, {1, 0, &bent}}) {
        auto dst = before, expected = before;
        // Reads *coeffs, so it may be called only where they are not null.
        const auto warp = [&](auto byCoeffs, VekImageRect srcRoi, VekImageRect dstRoi) {
          return byCoeffs(src.data(), size, src.stride(), srcRoi, dst.data(), dst.stride(), dstRoi, *coeffs,
                          vekInterpNearest, work.begin());
        };
        VekStatus status;
        if (!coeffs) {
          status = vekiWarpBilinearQuad_16u_C1R(src.data(), size, src.stride(), whole, quads[from], dst.data(),
                                                dst.stride(), whole, quads[to], vekInterpNearest, work.begin());
        } else if (to == 1) {
          status = warp(vekiWarpBilinear_16u_C1R, turned, whole);
        } else {  // its first column by itself
          // The remaining columns follow in a second call. Both parts must choose the same pixels
          // as the expectation, so a region's left border may not influence how halves round.
          status = warp(vekiWarpBilinearBack_16u_C1R, whole, {turned.x, turned.y, 1, height});
          if (status == vekStatusOk)
            status = warp(vekiWarpBilinearBack_16u_C1R, whole, {turned.x + 1, turned.y, width - 1, height});
        }
        ASSERT_EQ(status, vekStatusOk) << width << " x " << height << ", from " << from << " to " << to;
        // After a quarter turn the sides are exchanged. For 4 x 5 pixels the target has half
        // extents of 2.5 and 2 about (19.5, 20), which admits columns 18 to 21 and rows 19 to 21.
        const double across = (to == 1 ? height : width) / 2.0, down = (to == 1 ? width : height) / 2.0;
        expected.forEach([&](int i, int j, int, uint16_t& value) {
          // The factor is 1 for a turn onwards and -1 for a turn back, so one formula serves both.
          const double dx = (i - x) * (to - from), dy = (j - y) * (to - from);
          // Halves go up on both axes, in whichever form. For 4 x 5 pixels turned onwards, pixel
          // (18, 20) has dx = -1.5 and dy = 0, so its point is (19.5, 21.5) and it shows src(20,
          // 22).
          if (std::abs(dx) < across && std::abs(dy) < down)
            value = src((int)std::floor(x + dy + 0.5), (int)std::floor(y - dx + 0.5));
        });
        ASSERT_EQ(dst, expected) << width << " x " << height << ", from " << from << " to " << to
                                 << (coeffs == &bent ? ", bent" : coeffs ? ", straight" : "");
      }
    }
}

// Pixels on the upright and the level side show the first column or row, and nothing of what stands beside it.
TEST(BilinearWarp, KeepsPixelsBesideMarks) {
  const kit::MaskedExceptions masked;  // marks and their mean may be infinitely far from each other
  const VekImageRect whole = {0, 0, srcSize.width, srcSize.height};
  const double right = srcSize.width - 1, bottom = srcSize.height - 1;
  const Corners from = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
  const kit::CallerMemory work(4096);
  for (const int channels : {1, 3, 4}) {
    auto src = source<float>(channels);
    // The huge values make the smallest share of a neighbour visible. To stay within the tolerance
    // of 0.001 its weight has to be below about 3e-42, so in effect it must be 0.
    src.forEach([](int x, int y, int, float& value) { value = x == 0 || y == 0 ? 1594 : -3.4028235e38f; });
    for (int lower = 20; lower < 34; ++lower) {
      // The left side stays upright at x = 3 and the upper one level at y = 2, while the moving
      // corner gives other coefficients, and other rounding, each time.
      const Corners to = {{3, 2}, {38, 2}, {33, 35}, {3, (double)lower}};
      Coeffs coeffs;
      ASSERT_EQ(vekiGetBilinearTransform(whole, to, coeffs), vekStatusOk);
      for (const bool isByCoeffs : {false, true}) {
        Picture<float> dst({41, 37, 0, GuardedMemory::endsAtGuard}, channels);
        // Both forms have to keep the marks out: the one that gets coefficients, and the one that
        // derives the map from the corners.
        ASSERT_EQ(isByCoeffs ? forward<float>(channels)(src.data(), srcSize, src.stride(), whole, dst.data(),
                                                        dst.stride(), {0, 0, 41, 37}, coeffs, vekInterpLinear,
                                                        work.begin())
                             : quadToQuad<float>(channels)(src.data(), srcSize, src.stride(), whole, from, dst.data(),
                                                           dst.stride(), {0, 0, 41, 37}, to, vekInterpLinear,
                                                           work.begin()), vekStatusOk);
        const auto expectKept = [&](int x, int y) {
          for (int c = 0; c < channels; ++c)
            ASSERT_NEAR(dst(x, y, c), 1594, 0.001) << x << ", " << y << ", " << channels << " channels";
        };
        // Both ends are included, so the corners of the quadrangle are checked too.
        for (int x = 3; x <= 38; ++x) expectKept(x, 2);
        for (int y = 2; y <= lower; ++y) expectKept(3, y);
      }
    }
  }
}

// The last corner shows what lies left of the source. With another corner so far away its point is no number.
TEST(BilinearWarp, LeavesPixelsThatHaveNoPoint) {
  const VekImageRect whole = {0, 0, srcSize.width, srcSize.height};
  // The last corner of the target is pixel (33, 0), and it belongs to (-8, 6) in the source. A
  // square of 1e300 overflows to infinity, from which differences and quotients become NaN.
  const Corners from = {{-8, 1}, {18, 1}, {18, 6}, {-8, 6}}, to = {{33, 36}, {-1e300, 36}, {12, 0}, {33, 0}};
  const auto src = source<uint8_t>(1);
  const auto before = Picture<uint8_t>::random({41, 37, 0, GuardedMemory::endsAtGuard}, 1, 2);
  const kit::CallerMemory work(4096);
  for (const int method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange}) {
    auto dst = before;
    ASSERT_EQ(vekiWarpBilinearQuad_8u_C1R(src.data(), srcSize, src.stride(), whole, from, dst.data(), dst.stride(),
                                          {0, 0, 41, 37}, to, method, work.begin()), vekStatusOk);
    // A point that is NaN satisfies no comparison with a limit, so it must not be taken for one
    // inside. The pixel has to keep its old value with each method.
    EXPECT_EQ(dst(33, 0), before(33, 0)) << "method " << method;
  }
}

// Opposite sides that are parallel but for the last digits of their corners. The picture shows its pixels' places.
TEST(BilinearWarp, FindsPointsBetweenNearlyParallelSides) {
  const VekImageSize size = {1000, 1000};
  const Corners corners = {{0, 0}, {999, 0}, {999, 999}, {0, 999}};
  // With a row, and the columns of it that are looked at.
  const struct { Corners quad; int row, first, end; } cases[] = {
      {{{0, 0}, {997, 1.15e-11}, {997.000105, 999}, {0, 999}}, 701, 3, 997},
      {{{0, 0}, {0, 999}, {997.000105, 999}, {997, 1.15e-11}}, 701, 3, 997},
      {{{0, 0}, {998.9, 0}, {998.9, 998.9999999}, {0, 999}}, 701, 3, 997},
      {{{2, 0}, {999, 3e-6}, {999, 999}, {1.9, 999}}, 701, 3, 997},
      {{{418.98630068311343, 380.12598062921364}, {786.93081539151649, 206.15543517548957},
        {758.71946112394221, 146.48869829136018}, {390.77485377420771, 320.45928753635212}}, 162, 728, 764}};
  Picture<float> src({1000, 1000, 0, GuardedMemory::endsAtGuard}, 1), dst = src;
  // Linear interpolation reproduces x + 2 * y, and the different factors keep an error in x from
  // being cancelled by an equal and opposite one in y.
  src.forEach([](int x, int y, int, float& value) { value = (float)(x + 2 * y); });
  const kit::CallerMemory work(1 << 15);
  for (const auto& [quad, row, first, end] : cases) {
    // Makes two rows, of which the second is examined. The buffer has to suffice for a width of
    // 1000.
    ASSERT_EQ(vekiWarpBilinearQuad_32f_C1R(src.data(), size, src.stride(), {0, 0, 1000, 1000}, corners, dst.data(),
                                           dst.stride(), {0, row - 1, 1000, 2}, quad, vekInterpLinear, work.begin()),
              vekStatusOk);
    for (int x = first; x < end; ++x) {
      const Point place = placeIn(quad, {(double)x, (double)row});
      // The source quadrangle is a square with sides of 999, so a place turns into pixels by that
      // factor. Values reach 2997, and a tolerance of 0.03 allows an error of about 0.01 pixels on
      // both axes together.
      ASSERT_NEAR(dst(x, row), 999 * (place.x + 2 * place.y), 0.03) << x << ", " << row;
    }
  }
}

// Row by row, or in columns.
TEST(BilinearWarp, MakesPicturesInStrips) {
  const VekImageRect whole = {0, 0, srcSize.width, srcSize.height};
  const auto src = source<uint8_t>(3);
  const Corners shown = {{1, 0}, {22, 2}, {20, 18}, {0, 15}};
  Coeffs coeffs;
  ASSERT_EQ(vekiGetBilinearTransform({0, 0, 30, 20}, shown, coeffs), vekStatusOk);
  for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange}) {
    const auto before = Picture<uint8_t>::random({30, 20, 0, GuardedMemory::endsAtGuard}, 3, 2);
    auto all = before, rows = before, columns = before;
    // Makes one region of the picture with a buffer sized for just that region. The pointer to the
    // destination stays the same, so regions are placed by their x and y.
    const auto warp = [&](const Picture<uint8_t>& dst, VekImageRect region) {
      const Work work([&](int32_t* size) {
        return vekiWarpBilinearGetBufferSize(srcSize, whole, region, vekMapDstToSrc, coeffs, method, size);
      });
      EXPECT_EQ(vekiWarpBilinearBack_8u_C3R(src.data(), srcSize, src.stride(), whole, dst.data(), dst.stride(), region,
                                            coeffs, method, work.memory.begin()), vekStatusOk);
    };
    warp(all, {0, 0, 30, 20});
    for (int y = 0; y < 20; ++y) warp(rows, {0, y, 30, 1});
    for (int x = 0; x < 30; ++x) warp(columns, {x, 0, 1, 20});
    // Single rows must give exactly what the whole picture has.
    EXPECT_EQ(rows, all) << "method " << method;
    // The last argument is a tolerance made from a comparison: 0 for methods up to 1, and 1 for
    // those above. Columns of a cubic picture may therefore differ by one step.
    columns.forEach([&](int x, int y, int c, uint8_t& value) { ASSERT_NEAR(value, all(x, y, c), method > 1); });
  }
}

// Which pixel is nearest, and how halves round, by the way that points are found.
TEST(BilinearWarp, RoundsAsEachFormDoes) {
  const VekImageSize size = {16, 16};
  auto src = Picture<uint8_t>::random({16, 16, 0, GuardedMemory::endsAtGuard}, 1, 1);
  // A value names its pixel: 51 = 16 * 3 + 3 is column 3 of row 3.
  src.forEach([](int x, int y, int, uint8_t& value) { value = (uint8_t)(16 * y + x); });
  const kit::CallerMemory work(4096);
  uint8_t dst[16 * 16] = {};
  // Warps into an emptied 8 x 8 region and returns one pixel of it. Clearing first keeps the
  // result of an earlier call from being taken for this one.
  const auto pixel = [&](auto warp, const Coeffs& c, int method, VekImageRect srcRoi, int x, int y) {
    std::fill_n(dst, 256, 0);
    EXPECT_EQ(warp(src.data(), size, 16, srcRoi, dst, 16, VekImageRect{0, 0, 8, 8}, c, method, work.begin()),
              vekStatusOk);
    return dst[16 * y + x];
  };
  const VekImageRect whole = {0, 0, 16, 16}, part = {1, 1, 15, 15};
  // Too small to move a point, but not 0, so the map no longer counts as affine.
  constexpr double tiny = 1e-30;
  // Both lead pixel (1, 0) to (2.5, 2.5). The affine map is expected to round up to (3, 3), the
  // other one down to (2, 2).
  const Coeffs half = {{0, 1, 0, 1.5}, {0, 0, 1, 2.5}}, bent = {{tiny, 1, 0, 1.5}, {0, 0, 1, 2.5}};
  // Both reach x = 2.50000001, the first by its constant alone and the second after two steps of
  // 1, in a source region that begins at (1, 1). Close to a half the outcome depends on the way
  // there: 3 for the first, 2 for the second.
  const Coeffs justAbove = {{tiny, 1, 0, 2.50000001}, {0, 0, 1, 3}}, below = {{tiny, 1, 0, 0.50000001}, {0, 0, 1, 1}};
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, half, vekInterpNearest, whole, 1, 0), 16 * 3 + 3);
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, bent, vekInterpNearest, whole, 1, 0), 16 * 2 + 2);
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, justAbove, vekInterpNearest, whole, 0, 0), 16 * 3 + 3);
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, below, vekInterpNearest, part, 2, 0), 16 + 2);  // as a float 2.5
  // Enlarged to twice the size, by maps that might bend.
  const Corners row = {{0, 0}, {4, 0}, {4, 7}, {0, 7}}, twice = {{0, 0}, {8, 0}, {8, 7}, {0, 7}};
  // The columns x / 2 with halves going to the even neighbour: 0.5 gives 0, 1.5 gives 2, 2.5 gives
  // 2 and 3.5 gives 4.
  const std::vector<uint8_t> evenTwice = {0, 0, 1, 2, 2, 2, 3, 4, 4};
  ASSERT_EQ(vekiWarpBilinearQuad_8u_C1R(src.data(), size, 16, whole, row, dst, 16, whole, twice, vekInterpNearest,
                                        work.begin()), vekStatusOk);
  EXPECT_EQ(std::vector(dst, dst + 9), evenTwice);
  // A forward map, so doubling x enlarges the picture, and the point is again x / 2. The expected
  // row is the same as between the quadrangles.
  const Coeffs enlarging = {{tiny, 2, 0, 0}, {0, 0, 1, 0}};
  ASSERT_EQ(vekiWarpBilinear_8u_C1R(src.data(), size, 16, whole, dst, 16, whole, enlarging, vekInterpNearest,
                                    work.begin()), vekStatusOk);
  EXPECT_EQ(std::vector(dst, dst + 9), evenTwice);
  // 8u linear: halves up where the map is affine, otherwise down.
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, half, vekInterpLinear, whole, 1, 0), 16 * 2 + 8 + 2 + 1);
  // Between columns 2 and 3 and rows 2 and 3 the mean is 16 * 2.5 + 2.5 = 42.5, which becomes 43
  // with the affine map and 42 here.
  EXPECT_EQ(pixel(vekiWarpBilinearBack_8u_C1R, bent, vekInterpLinear, whole, 1, 0), 16 * 2 + 8 + 2);
}

// A cubic needs four pixels in each direction. Where the source has three in one of them, the
// cubic method must give the same picture as the linear one, also along the side that has eight.
TEST(BilinearWarp, IsLinearBetweenFewPixels) {
  const Corners to = {{1, 2}, {35, 3}, {38, 30}, {4, 33}};
  const kit::CallerMemory work(4096);
  for (const VekImageSize size : {VekImageSize{3, 8}, {8, 3}}) {
    const VekImageRect whole = {0, 0, size.width, size.height};
    const double right = size.width - 1, bottom = size.height - 1;
    const Corners from = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
    const auto src = Picture<uint16_t>::random({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1, 1);
    const auto before = Picture<uint16_t>::random({40, 40, 0, GuardedMemory::endsAtGuard}, 1, 2);
    Picture<uint16_t> dst[2] = {before, before};
    // The first picture asks for the cubic method and the second for the linear one.
    for (const int i : {0, 1})
      ASSERT_EQ(vekiWarpBilinearQuad_16u_C1R(src.data(), size, src.stride(), whole, from, dst[i].data(),
                                             dst[i].stride(), {0, 0, 40, 40}, to,
                                             i ? vekInterpLinear : vekInterpCubicLagrange, work.begin()), vekStatusOk);
    EXPECT_EQ(dst[0], dst[1]) << size.width << " x " << size.height;
  }
}

TEST(BilinearWarp, HasCatmullRomForAffineMaps) {
  // Moves the picture right by half a pixel, so pixel x shows the point x - 0.5, between columns x
  // - 1 and x.
  const Coeffs shift = {{0, 1, 0, 0.5}, {0, 0, 1, 0}};
  const auto src = source<float>(1);
  Picture<float> dst({24, 19, 0, GuardedMemory::endsAtGuard}, 1);
  const kit::CallerMemory work(4096);
  ASSERT_EQ(vekiWarpBilinear_32f_C1R(src.data(), srcSize, src.stride(), {0, 0, 23, 19}, dst.data(), dst.stride(),
                                     {0, 0, 24, 19}, shift, vekInterpCubic, work.begin()), vekStatusOk);
  // Columns 0 and 23 are left out, as their points -0.5 and 22.5 lie outside the source.
  for (int x = 1; x < 23; ++x) {
    const auto at = [&](int k) { return (double)src(std::clamp(x + k, 0, 22), 9); };
    // The weights halfway between two pixels are 9/16 for the near ones and -1/16 for the far
    // ones. Taps beyond the border repeat the outermost pixel, which is what the clamp does.
    EXPECT_NEAR(dst(x, 9), 0.5625 * (at(-1) + at(0)) - 0.0625 * (at(-2) + at(1)), 0.001) << x;
  }

  // On its own place a picture stays as it is, also beside huge values.
  const Coeffs unchanged = {{0, 1, 0, 0}, {0, 0, 1, 0}};
  auto marked = Picture<float>::random({23, 19, 0, GuardedMemory::endsAtGuard}, 1, 1);
  // One huge value in each row, in changing columns. Even a tiny weight on a neighbour would spoil
  // the pixels around it, so the copy has to be exact.
  for (int y = 0; y < 19; ++y) marked.set(y % 5, y, 0, -3.4e38f);
  Picture<float> copy(marked.shape(), 1);
  ASSERT_EQ(vekiWarpBilinear_32f_C1R(marked.data(), srcSize, marked.stride(), {0, 0, 23, 19}, copy.data(),
                                     copy.stride(), {0, 0, 23, 19}, unchanged, vekInterpCubic, work.begin()),
            vekStatusOk);
  EXPECT_EQ(copy, marked);

  // Points are taken to lie a little further right; on the second of two pixels that is beside the image.
  const Coeffs higher = {{0, 1, 0, 0}, {0, 0, 2, 0}};
  const uint16_t rows[2][3] = {{65535, 0, 0}, {65535, 1, 1}};
  for (const int32_t width : {2, 3}) {
    uint16_t made[3][3] = {};
    // A value that the source doesn't contain, so that a pixel left unwritten is told from the
    // expected 0.
    made[1][1] = 7;
    ASSERT_EQ(vekiWarpBilinear_16u_C1R(rows[0], {width, 2}, 6, {0, 0, width, 2}, made[0], 6, {0, 0, width, 3}, higher,
                                       vekInterpCubic, work.begin()), vekStatusOk);
    // The pixel lies between 0 and 1, and the half is expected to go down. With a width of 2 the
    // rows still lie 6 bytes apart, so the third column is beyond the image though within the
    // array.
    EXPECT_EQ(made[1][1], 0) << width << " columns";
  }
}

// The pixel beside a slanted edge gets the more of the picture the nearer it lies.
TEST(BilinearWarp, SmoothsSlantedEdges) {
  const auto plain = [](int side, uint8_t colour) {
    Picture<uint8_t> picture({side, side, 0, GuardedMemory::endsAtGuard}, 1);
    picture.forEach([=](int, int, int, uint8_t& value) { value = colour; });
    return picture;
  };
  const auto white = plain(20, 200);
  // Both slanted sides move right by 4 columns over 16 rows, which is the 0.25 per row in the
  // expectation. The upper and the lower side are level.
  const Corners from = {{0, 0}, {19, 0}, {19, 19}, {0, 19}}, to = {{4.25, 2}, {20, 2}, {24, 18}, {8.25, 18}};
  const VekImageRect whole = {0, 0, 20, 20};
  const kit::CallerMemory work(4096);
  // The narrower region ends left of the right edge, so in it just the left edge is to be
  // smoothed.
  for (const VekImageRect region : {VekImageRect{0, 0, 22, 30}, {0, 0, 15, 30}})
    for (const int32_t flag : {0, (int32_t)vekInterpSmoothEdgeFlag}) {
      auto dst = plain(30, 0);
      ASSERT_EQ(vekiWarpBilinearQuad_8u_C1R(white.data(), {20, 20}, 20, whole, from, dst.data(), dst.stride(), region,
                                            to, vekInterpLinear | flag, work.begin()), vekStatusOk);
      dst.forEach([&](int x, int y, int, uint8_t& value) {
        const double left = 4.25 + (y - 2) * 0.25, right = 20 + (y - 2) * 0.25;
        int expected = x >= left && x <= right && x < region.width && y >= 2 && y <= 18 ? 200 : 0;
        if (flag && y >= 2 && y <= 18) {
          // In row 3 the left edge is at 4.5, so pixel 4 is half a pixel away and gets 200 * 0.5 =
          // 100. On the right the edge is at 20.25, and pixel 21 gets 200 * 0.25 = 50. Rows above
          // 2 and below 18 get nothing, as level edges are not smoothed.
          if (x < left && x + 1 > left) expected = (int)std::lround(200 * (x + 1 - left));
          if (x > right && x - 1 < right && x < region.width) expected = (int)std::lround(200 * (right - x + 1));
        }
        ASSERT_EQ(value, expected) << x << ", " << y;
      });
    }
}

// Cut edges of huge pictures lie beside the region by more than a pixel.
TEST(BilinearWarp, StaysInItsRegionWhateverTheTransform) {
  const auto src = Picture<uint8_t>::random({10, 10, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const auto before = Picture<uint8_t>::random({20, 20, 0, GuardedMemory::endsAtGuard}, 1, 2);
  const auto expectInRegion = [&](auto warp) {
    const kit::CallerMemory work(4096);
    const auto dst = before;
    // Statuses above vekStatusOk are accepted too, since a picture may miss its region altogether.
    EXPECT_GE(warp(dst, work.begin()), vekStatusOk);
    auto expected = before;
    expected.forEach([&](int x, int y, int, uint8_t& value) {
      // Any content is accepted in the ten by ten pixels of the region; all others must be as
      // before.
      if (x >= 5 && y >= 5 && x < 15 && y < 15) value = dst(x, y);
    });
    ASSERT_EQ(dst, expected);
  };
  // Source rows from 2 on are led to values such as 7e18 * 2, which exceed even a 64-bit integer.
  // Limits have to be cut to the region before they are converted.
  const Coeffs affine = {{0, 0, 4e18, 5}, {0, -1e11, 7e18, 0}}, bent = {{1, 0, 1e17, 6}, {0, -9e17, 5e16, 0}};
  for (const Coeffs* const coeffs : {&affine, &bent})
    expectInRegion([&](const auto& dst, uint8_t* work) {
      return vekiWarpBilinear_8u_C1R(src.data(), {10, 10}, 10, {0, 0, 10, 10}, dst.data(), dst.stride(),
                                     {5, 5, 10, 10}, *coeffs, vekInterpNearest, work);
    });
  // Sides that are almost level, and corners so far away that cut sides end beside the region.
  const Corners from = {{0, 0}, {9, 0}, {9, 9}, {0, 9}};
  // The second has the corners of the first in reverse order, so that the almost level side comes
  // at another place in the sequence.
  const Corners quads[] = {{{5, 0}, {9, 1e-308}, {5, 9}, {0, 9}}, {{5, 0}, {0, 9}, {5, 9}, {9, 1e-308}},
                           {{-2081112457.052538, -1.1129122541088441}, {-1.7e18, -7.1e18}, {7.69, 9.45}, {6.89, 11.48}},
                           {{2.5, -1598823614.094101}, {7.3e18, 7.9e18}, {11.47, 0.81}, {11, 3.9e-267}}};
  for (const Corners& to : quads)
    for (const int32_t method : {(int32_t)vekInterpNearest, vekInterpNearest | (int32_t)vekInterpSmoothEdgeFlag})
      expectInRegion([&](const auto& dst, uint8_t* work) {
        // The same pixels as with the maps above, but reached by moving the pointer, so here the
        // region begins at 0.
        return vekiWarpBilinearQuad_8u_C1R(src.data(), {10, 10}, 10, {0, 0, 10, 10}, from, dst.data(5, 5),
                                           dst.stride(), {0, 0, 10, 10}, to, method, work);
      });
}

// The size of the work buffer is asked for in one arithmetic, and the picture made in another.
TEST(BilinearWarp, HasItsPlaceInEveryArithmetic) {
  const VekImageRect whole = {0, 0, 10, 10}, region = {0, 0, 20, 20};
  Picture<uint16_t> src({10, 10, 0, GuardedMemory::endsAtGuard}, 1);
  // All values are at least 100, so a 0 in the destination means that nothing was written there.
  src.forEach([](int x, int, int, uint16_t& value) { value = (uint16_t)(100 + x); });
  // None of these has an exact binary form, so products and sums with them can round differently
  // in each arithmetic, and with them the limits of rows and columns.
  for (const double shift : {0.1, 0.2, 0.3, 0.6, 0.7}) {
    const Coeffs bent = {{0.1, 0.5, 0, 0}, {0.1, 0, 0.7, shift}}, affine = {{0, 0.6, 0, 0}, {0, 0, 0.3, shift}};
    // Leads row y to (y - 1) / shift, so row 1 meets the first row of the source exactly but for
    // rounding.
    const Coeffs back = {{0, 2, 0, 0}, {0, 0, 1 / shift, -1 / shift}};
    const Coeffs* const maps[] = {&bent, &affine, &back};
    for (const Coeffs* const map : maps) {
      const VekTransformDirection direction = map == &back ? vekMapDstToSrc : vekMapSrcToDst;
      const auto work = [&] {
        return Work([&](int32_t* size) {
          return vekiWarpBilinearGetBufferSize({10, 10}, whole, region, direction, *map, vekInterpLinear, size);
        });
      };
      const auto written = [&](uint8_t* buffer) {
        Picture<uint16_t> dst({20, 20, 0, GuardedMemory::endsAtGuard}, 1);
        dst.forEach([](int, int, int, uint16_t& value) { value = 0; });
        EXPECT_EQ((map == &back ? vekiWarpBilinearBack_16u_C1R : vekiWarpBilinear_16u_C1R)(
                      src.data(), {10, 10}, src.stride(), whole, dst.data(), dst.stride(), region, *map,
                      vekInterpLinear, buffer), vekStatusOk);
        // Reduces the picture to which pixels were written. Their values may rightly differ with
        // the rounding, but their places may not.
        dst.forEach([](int, int, int, uint16_t& value) { value = value != 0; });
        return dst;
      };
      const Work usual = work();
      ASSERT_EQ(usual.status, vekStatusOk);
      const auto expected = written(usual.memory.begin());
      // The buffer keeps the size found under the usual settings, so it has to suffice for the
      // picture under each of the others.
      kit::inEachArithmetic([&] {
        EXPECT_EQ(work().size, usual.size);
        EXPECT_EQ(written(usual.memory.begin()), expected);
      });
    }
  }
}

TEST(BilinearWarp, RoundsAsTheCallerDoes) {
  const uint16_t src[2][3] = {{100, 101, 102}, {100, 101, 102}};
  const Coeffs half = {{0, 1, 0, 0.5}, {0, 0, 1, 0}};
  const kit::CallerMemory work(4096);
  std::vector<int> made;
  kit::inEachArithmetic([&] {
    uint16_t dst[2] = {};
    EXPECT_EQ(vekiWarpBilinearBack_16u_C1R(src[0], {3, 2}, 6, {0, 0, 3, 2}, dst, 4, {0, 0, 2, 1}, half, vekInterpLinear,
                                           work.begin()), vekStatusOk);
    made.insert(made.end(), dst, dst + 2);
  });
  // The two points lie at 100.5 and 101.5. Rounding up gives 101 and 102, down and toward zero
  // give 100 and 101. The last pair comes from the setting that only turns tiny values into 0:
  // there halves go to the even neighbour, 100 and 102.
  EXPECT_EQ(made, (std::vector<int>{101, 102, 100, 101, 100, 101, 100, 102}));
}

TEST(BilinearWarp, ShowsTheNearestPixelsInEveryArithmetic) {
  const auto src = source<uint8_t>(1);
  const VekImageRect whole = {0, 0, srcSize.width, srcSize.height}, region = {0, 0, 41, 37};
  const Corners from = {{0, 0}, {22, 0}, {22, 18}, {0, 18}}, to = {{5, 4}, {38, 1}, {33, 34}, {8, 28}};
  const Coeffs forth = {{0.01, 1.2, 0.1, 1}, {0.02, 0.1, 1.3, 2}}, back = {{0.004, 0.5, -0.05, 1.1}, {0, 0.08, 0.4, 0}};
  const Coeffs partly = {{0.01, 0.9, 0.1, -8.3}, {-0.004, -0.1, 0.8, 0.7}}, affine = {{0, 0.7, 0.3, 0}, {0, 0, 0.5, 0}};
  const kit::CallerMemory work(4096);
  // Makes the picture once under the usual settings and again under each of the others. The
  // background comes from the same seed each time, so a difference in which pixels are drawn is
  // found as well as one in what they show.
  const auto expectSame = [&](auto warp) {
    const auto made = [&] {
      auto dst = Picture<uint8_t>::random({41, 37, 0, GuardedMemory::endsAtGuard}, 1, 2);
      EXPECT_EQ(warp(dst), vekStatusOk);
      return dst;
    };
    const auto expected = made();
    kit::inEachArithmetic([&] { EXPECT_EQ(made(), expected); });
  };
  const auto expectMap = [&](auto warp, const Coeffs& coeffs) {
    expectSame([&](const Picture<uint8_t>& dst) {
      return warp(src.data(), srcSize, src.stride(), whole, dst.data(), dst.stride(), region, coeffs, vekInterpNearest,
                  work.begin());
    });
  };
  expectMap(vekiWarpBilinear_8u_C1R, forth);
  for (const Coeffs* const coeffs : {&back, &partly, &affine}) expectMap(vekiWarpBilinearBack_8u_C1R, *coeffs);
  expectSame([&](const Picture<uint8_t>& dst) {
    return vekiWarpBilinearQuad_8u_C1R(src.data(), srcSize, src.stride(), whole, from, dst.data(), dst.stride(), region,
                                       to, vekInterpNearest, work.begin());
  });
}

constexpr VekImageRect image = {0, 0, 100, 100};

TEST(BilinearWarp, ReportsTheSizesOfWorkBuffers) {
  // With 9.0 / 99 the last of 100 source rows goes to 9 + 10 = 19, so the affine picture covers
  // rows 10 to 19. With 0.09 it ends at 18.91.
  const Coeffs bent = {{0.001, 0.09, 0, 0}, {0, 0, 0.09, 10}}, affine = {{0, 0.09, 0, 0}, {0, 0, 9.0 / 99, 10}};
  const auto size = [](const Coeffs& coeffs, VekTransformDirection direction, VekInterpolationMethod method,
                       VekImageRect srcRoi = image) {
    // Begins at a value that is no size, so a query that reports success without writing one is
    // noticed.
    int32_t size = -1;
    EXPECT_EQ(vekiWarpBilinearGetBufferSize({100, 100}, srcRoi, image, direction, coeffs, method, &size), vekStatusOk);
    return size;
  };
  EXPECT_EQ(size(affine, vekMapSrcToDst, vekInterpCubic), 96 + 800 + 64);  // ten rows
  EXPECT_EQ(size(bent, vekMapSrcToDst, vekInterpLinear), 96 + 800 + 64);
  EXPECT_EQ(size(bent, vekMapDstToSrc, vekInterpLinear, {99, 0, 1, 5}), 800 + 64);
  const Coeffs identity = {{0, 1, 0, 0}, {0, 0, 1, 0}};
  EXPECT_EQ(size(identity, vekMapDstToSrc, vekInterpLinear), 832 + 64);
  EXPECT_EQ(size(identity, vekMapDstToSrc, vekInterpCubicLagrange), 832 + 800 + 64);

  // Where it is no method, there is no size.
  int32_t unwritten = -1;
  // Of bent and affine maps in both directions, the affine forward one has a size for this method
  // above; these are two that are refused.
  for (const auto& [coeffs, direction] : {std::pair(&bent, vekMapSrcToDst), std::pair(&affine, vekMapDstToSrc)})
    EXPECT_EQ(vekiWarpBilinearGetBufferSize({100, 100}, image, image, direction, *coeffs, vekInterpCubic, &unwritten),
              vekStatusUnsupportedInterpolation);
  EXPECT_EQ(unwritten, -1);

  // The second lists the corners from the bottom up, so the picture is turned upside down. It
  // needs 1296 bytes where the unchanged order needs 320.
  const Corners rectangle = {{5, 5}, {20, 5}, {20, 30}, {5, 30}}, flipped = {{5, 30}, {20, 30}, {20, 5}, {5, 5}};
  int32_t bytes;
  EXPECT_EQ(vekiWarpBilinearQuadGetBufferSize({100, 100}, image, rectangle, image, rectangle, 2, &bytes), vekStatusOk);
  EXPECT_EQ(bytes, 320);
  EXPECT_EQ(vekiWarpBilinearQuadGetBufferSize({100, 100}, image, rectangle, image, flipped, 2, &bytes), vekStatusOk);
  EXPECT_EQ(bytes, 8 * (128 + 25) + 72);
}

// Callers who don't care where the picture comes to lie pass a region without an end.
TEST(BilinearWarp, HasRoomInAnyRegion) {
  const VekImageRect anywhere = {0, 0, INT32_MAX, INT32_MAX}, whole = {0, 0, srcSize.width, srcSize.height};
  const Corners from = {{0, 0}, {22, 0}, {22, 18}, {0, 18}}, view = {{5, 4}, {38, 1}, {33, 34}, {8, 28}};
  const Corners rectangle = {{4, 3}, {40, 3}, {40, 30}, {4, 30}};
  const Coeffs bent = {{0.01, 1.2, 0.1, 1}, {0.02, 0.1, 1.2, 2}}, affine = {{0, 1.5, 0.25, 1}, {0, -0.25, 1.25, 6}};
  const auto src = source<uint8_t>(1);
  const auto before = Picture<uint8_t>::random({41, 37, 0, GuardedMemory::endsAtGuard}, 1, 2);
  // Makes the same picture twice, once with the region of the real destination and once with the
  // endless one. The destination has just 41 x 37 pixels before its guard page, so the warp must
  // stop where the picture ends.
  const auto expectSame = [&](auto query, auto warp) {
    Picture<uint8_t> made[] = {before, before};
    for (const int i : {0, 1}) {
      const VekImageRect region = i ? anywhere : VekImageRect{0, 0, 41, 37};
      const Work work([&](int32_t* size) { return query(region, size); });
      ASSERT_EQ(work.status, vekStatusOk);
      // At most 64 MiB: the size has to follow the picture, as a few bytes for each of INT32_MAX
      // rows would be gigabytes.
      ASSERT_LE(work.size, 64 << 20);
      ASSERT_EQ(warp(made[i], region, work.memory.begin()), vekStatusOk);
    }
    EXPECT_EQ(made[1], made[0]);
  };
  for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange}) {
    for (const auto& [coeffs, direction] : {std::pair(&bent, vekMapSrcToDst), {&affine, vekMapSrcToDst},
                                            {&affine, vekMapDstToSrc}})
      expectSame([&](VekImageRect region, int32_t* size) {
        return vekiWarpBilinearGetBufferSize(srcSize, whole, region, direction, *coeffs, method, size);
      }, [&](const Picture<uint8_t>& dst, VekImageRect region, uint8_t* work) {
        return (direction == vekMapSrcToDst ? vekiWarpBilinear_8u_C1R : vekiWarpBilinearBack_8u_C1R)(
            src.data(), srcSize, src.stride(), whole, dst.data(), dst.stride(), region, *coeffs, method, work);
      });
    for (const Corners* const to : {&view, &rectangle})
      expectSame([&](VekImageRect region, int32_t* size) {
        return vekiWarpBilinearQuadGetBufferSize(srcSize, whole, from, region, *to, method, size);
      }, [&](const Picture<uint8_t>& dst, VekImageRect region, uint8_t* work) {
        return vekiWarpBilinearQuad_8u_C1R(src.data(), srcSize, src.stride(), whole, from, dst.data(), dst.stride(),
                                           region, *to, method, work);
      });
  }
}

enum Form { toQuad, fromMap, betweenQuads };

// A complete set of arguments that each form accepts. The tests change some of them, often several
// at once, and the status then tells which one is checked first.
struct Request {
  Form form = toQuad;
  Coeffs coeffs = {{0.001, 1, 0, 0}, {0, 0, 1, 0}};
  int32_t method = vekInterpLinear;
  VekImageRect srcRoi = {0, 0, 20, 20}, dstRoi = {0, 0, 20, 20};
  int32_t stride = 20;
  bool hasSource = true;
  // The third corner is moved out to 11, so the target is no parallelogram and the map between the
  // two keeps its term in xy.
  Corners from = {{0, 0}, {9, 0}, {9, 9}, {0, 9}}, to = {{0, 0}, {9, 0}, {11, 9}, {0, 9}};
};

// The picture is thrown away, as the callers look at the status alone. The source can be left
// empty for the same reason.
VekStatus warp(const Request& r) {
  static uint8_t pixels[400];
  const kit::CallerMemory work(4096);
  uint8_t dst[400] = {};
  const uint8_t* const src = r.hasSource ? pixels : nullptr;
  const VekImageSize size = {20, 20};
  if (r.form == betweenQuads)
    return vekiWarpBilinearQuad_8u_C1R(src, size, r.stride, r.srcRoi, r.from, dst, 20, r.dstRoi, r.to, r.method,
                                       work.begin());
  return (r.form == toQuad ? vekiWarpBilinear_8u_C1R : vekiWarpBilinearBack_8u_C1R)(
      src, size, r.stride, r.srcRoi, dst, 20, r.dstRoi, r.coeffs, r.method, work.begin());
}

TEST(BilinearWarp, ChecksInTheOrderOfEachForm) {
  const Coeffs identity = {{0, 1, 0, 0}, {0, 0, 1, 0}}, singular = {{0, 2, 1, 0}, {0, 4, 2, 0}};
  const Coeffs bentSingular = {{1, 2, 1, 0}, {0, 4, 2, 0}}, far = {{0.001, 1, 0, 50}, {0, 0, 1, 0}};
  const Coeffs folded = {{-1, 1, 0, 0}, {0, 0, 1, 0}};
  const Corners flat = {{0, 0}, {5, 0}, {9, 0}, {0, 9}}, away = {{50, 0}, {59, 0}, {61, 9}, {50, 9}};
  // Each case starts from a fresh request, so changes don't carry over to the next one.
  const auto expect = [](VekStatus status, auto change) {
    Request r;
    change(r);
    EXPECT_EQ(warp(r), status) << "form " << r.form;
  };
  const auto set = [](double (&to)[2][4], const Coeffs& from) { std::memcpy(to, from, sizeof(from)); };
  for (const Form form : {toQuad, fromMap, betweenQuads}) {
    const auto expectForm = [&](VekStatus status, auto change) {
      expect(status, [&](Request& r) { r.form = form; change(r); });
    };
    expectForm(vekStatusOk, [](Request&) {});
    // Three arguments are wrong here, and the missing source is the one reported. The lines below
    // go on like this: each combines a fault with one that is checked later.
    expectForm(vekStatusNullPointer, [](Request& r) { r.hasSource = false; r.stride = 0; r.srcRoi.width = 0; });
    expectForm(vekStatusInvalidSize, [](Request& r) { r.dstRoi.x = -1; r.stride = 0; });
    expectForm(vekStatusInvalidStep, [](Request& r) { r.stride = 0; r.method = 3; });
    // Refused because the default map is bent; with the identity the same method is accepted
    // further down.
    expectForm(vekStatusUnsupportedInterpolation, [](Request& r) { r.method = vekInterpCubic; r.srcRoi.x = 20; });
    // The image has columns 0 to 19, so a region from 20 on lies beside it, which is a warning and
    // not an error.
    expectForm(vekStatusRoiOutsideImageWarning, [](Request& r) { r.srcRoi.x = 20; });
  }
  // Forward.
  expect(vekStatusInvalidStep, [&](Request& r) { set(r.coeffs, identity); r.stride = 0; r.hasSource = false; });
  expect(vekStatusOk, [&](Request& r) { set(r.coeffs, identity); r.method = vekInterpCubic; });
  // The determinant is 2 * 2 - 1 * 4 = 0, and this is found before the region is seen to lie
  // outside the image.
  expect(vekStatusSingularTransform, [&](Request& r) { set(r.coeffs, singular); r.srcRoi.x = 20; });
  // The map is x * (1 - y), which collapses at y = 1. A region that starts at 19 has one column
  // left in the image, and that is reported first.
  expect(vekStatusBadSourceRect, [&](Request& r) { set(r.coeffs, folded); r.srcRoi.x = 19; });
  expect(vekStatusSingularTransform, [&](Request& r) { set(r.coeffs, folded); });
  expect(vekStatusNoDestinationOverlapWarning, [&](Request& r) { set(r.coeffs, far); });
  // Backward.
  const auto expectBack = [&](VekStatus status, const Coeffs& coeffs, int32_t left = 0, int32_t stride = 20) {
    expect(status, [&](Request& r) {
      r.form = fromMap;
      set(r.coeffs, coeffs);
      r.srcRoi.x = left;
      r.stride = stride;
    });
  };
  expectBack(vekStatusInvalidStep, identity, 0, 0);
  // The term in xy is not 0, but the linear part still has no inverse, which is enough to refuse
  // the map.
  expectBack(vekStatusSingularTransform, bentSingular, 20);
  expectBack(vekStatusSingularTransform, singular, 20);
  expectBack(vekStatusSingularTransform, folded);
  expectBack(vekStatusSingularTransform, identity, 19);  // a region of one column shows nothing
  // The points begin at column 50, while the source ends at 19.
  expectBack(vekStatusNoDestinationOverlapWarning, far);
  // Between quadrangles.
  const auto expectQuads = [&](VekStatus status, const Corners* from, const Corners* to, int32_t left = 0) {
    expect(status, [&](Request& r) {
      r.form = betweenQuads;
      if (from) std::memcpy(r.from, *from, sizeof(r.from));
      if (to) std::memcpy(r.to, *to, sizeof(r.to));
      r.srcRoi.x = left;
    });
  };
  // Three of the corners lie on one line. This is reported for either quadrangle before the region
  // outside the image.
  expectQuads(vekStatusDegenerateQuad, &flat, nullptr, 20);
  expectQuads(vekStatusDegenerateQuad, nullptr, &flat, 20);
  expectQuads(vekStatusNoDestinationOverlapWarning, &away, nullptr);
  expectQuads(vekStatusNoDestinationOverlapWarning, nullptr, &away);
  // Lies between columns 3 and 4, so although it is within the region it contains no pixel.
  const Corners between = {{3.2, 0}, {3.8, 0}, {3.8, 9}, {3.2, 9}};
  expectQuads(vekStatusNoDestinationOverlapWarning, nullptr, &between);
  int32_t size;
  // Both the direction and the method are unknown, and the direction is reported.
  EXPECT_EQ(vekiWarpBilinearGetBufferSize({9, 9}, image, image, 2, identity, 99, &size), vekStatusUnknownDirection);
}

}  // namespace
