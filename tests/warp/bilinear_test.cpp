// The bilinear warps against a model in double precision that finds each pixel's point by iteration.
#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>

#include "kit/picture.h"
#include "vek/warpbilinear.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

using Coeffs = double[2][4];
using Corners = double[4][2];

#define LAYOUTS(form, type)           \
  (channels == 1   ? form##type##_C1R \
   : channels == 3 ? form##type##_C3R \
                   : form##type##_C4R)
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
  const auto along = [&](const double (&k)[4]) { return k[0] * p.x * p.y + k[1] * p.x + k[2] * p.y + k[3]; };
  return {along(c[0]), along(c[1])};
}

// Where a point lies in a quadrangle, from 0 to 1 along its first and its last side.
Point placeIn(const Corners& q, Point p) {
  const auto at = [&](double s, double t, int axis) {
    return (1 - s) * (1 - t) * q[0][axis] + s * (1 - t) * q[1][axis] + s * t * q[2][axis] + (1 - s) * t * q[3][axis];
  };
  Point place = {0.5, 0.5};
  for (int i = 0; i < 12; ++i) {
    const auto [s, t] = place;
    const double x = at(s, t, 0) - p.x, y = at(s, t, 1) - p.y;
    const double xs = at(1, t, 0) - at(0, t, 0), ys = at(1, t, 1) - at(0, t, 1);
    const double xt = at(s, 1, 0) - at(s, 0, 0), yt = at(s, 1, 1) - at(s, 0, 1), d = xs * yt - xt * ys;
    place = {s - (x * yt - xt * y) / d, t - (xs * y - x * ys) / d};
  }
  return place;
}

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
  const int taps = method == vekInterpLinear ? 2 : 4;
  const auto axis = [&](double at, int extent, int& first) {
    first = std::clamp((int)std::floor(at) + 1 - taps / 2, 0, extent - taps);
    std::vector<double> weights(taps, 1);
    for (int k = 0; k < taps; ++k)
      for (int i = 0; i < taps; ++i)
        if (i != k) weights[k] *= (at - first - i) / (k - i);  // the polynomial through all taps
    return weights;
  };
  int column, row;
  const auto wx = axis(p.x, src.shape().width, column), wy = axis(p.y, src.shape().height, row);
  double sum = 0;
  for (int r = 0; r < taps; ++r)
    for (int k = 0; k < taps; ++k) sum += wx[k] * wy[r] * src(column + k, row + r, c);
  if constexpr (std::is_floating_point_v<T>) return sum;
  else return std::clamp<double>(sum, 0, std::numeric_limits<T>::max());
}

struct Shown {
  Point point;
  double margin;  // how far within the picture; negative outside
};

// warp(src, dst) makes the picture; shown(pixel) tells what it has to show.
template <class T>
void expectPicture(const Picture<T>& src, VekInterpolationMethod method, VekImageRect dstRoi,
                   const std::function<VekStatus(const Picture<T>&)>& warp, const std::function<Shown(Point)>& shown) {
  const auto before = Picture<T>::random({41, 37, 3, GuardedMemory::endsAtGuard}, src.channels(), 2);
  auto dst = before;
  ASSERT_EQ(warp(dst), vekStatusOk);
  int count = 0;
  auto expected = before;
  expected.forEach([&](int x, int y, int c, T& value) {
    if (x < dstRoi.x || y < dstRoi.y || x >= dstRoi.x + dstRoi.width || y >= dstRoi.y + dstRoi.height) return;
    const auto [p, margin] = shown({(double)x, (double)y});
    const T actual = dst(x, y, c);
    if (std::abs(margin) < 1e-5) value = actual;  // rounding may decide
    if (margin < 1e-5) return;
    ++count;
    if (method == vekInterpNearest) {
      const auto isHalf = [](double at) { return std::abs(at - std::floor(at) - 0.5) < 1e-4; };
      value = isHalf(p.x) || isHalf(p.y) ? actual : src((int)std::lround(p.x), (int)std::lround(p.y), c);
    } else {
      const double model = interpolated(src, method, p, c);
      const double tolerance = std::is_same_v<T, uint8_t> ? 1.6 : std::is_same_v<T, uint16_t> ? 1 : 0.02;
      value = std::abs(actual - model) <= tolerance ? actual : (T)model;
    }
  });
  EXPECT_GT(count, 100);
  ASSERT_EQ(dst, expected) << "method " << method << ", " << src.channels() << " channels, " << sizeof(T) << " bytes";
}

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
constexpr VekImageRect srcRoi = {2, 3, 100, 14}, dstRoi = {3, 2, 34, 33};  // the first reaches beyond the image

template <class T>
Picture<T> source(int channels) {
  return Picture<T>::random({srcSize.width, srcSize.height, 5, GuardedMemory::endsAtGuard}, channels, 1);
}

struct Work {
  int32_t size = 0;
  VekStatus status;
  GuardedMemory memory;

  template <class F>
  explicit Work(F query) : status(query(&size)), memory(std::max(size, 1), GuardedMemory::endsAtGuard) {}
};

TEST(BilinearWarp, MapsTheSourceOntoAQuadrangle) {
  const Corners any = {{5, 4}, {38, 1}, {33, 34}, {8, 28}}, mirrored = {{33, 3}, {6, 5}, {3, 30}, {36, 32}};
  const Corners levelSides = {{9, 4}, {30, 4}, {39, 30}, {2, 30}}, uprightSides = {{5, 9}, {34, 2}, {34, 33}, {5, 20}};
  const Corners parallelogram = {{4, 9}, {28, 3}, {35, 26}, {11, 32}};
  const VekImageRect part = {2, 3, 21, 14};
  const Corners corners = {{2, 3}, {22, 3}, {22, 16}, {2, 16}};
  for (const Corners* quad : {&any, &mirrored, &levelSides, &uprightSides, &parallelogram}) {
    Coeffs coeffs;
    ASSERT_EQ(vekiGetBilinearTransform(part, *quad, coeffs), vekStatusOk);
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
        const Point place = placeIn(*quad, p);
        return {pointAt(corners, place), std::min(depth(place.x, 0, 1), depth(place.y, 0, 1))};
      });
    });
  }
}

TEST(BilinearWarp, ShowsWhatTheTransformBackFinds) {
  const Coeffs inside = {{0.004, 0.5, -0.05, 3.1}, {-0.003, 0.08, 0.4, 3.3}};
  const Coeffs partly = {{0.01, 0.9, 0.1, -8.3}, {-0.004, -0.1, 0.8, 0.7}};
  const Coeffs affine = {{0, 0.7, 0.3, -5.3}, {0, -0.2, 0.6, 2.9}};
  for (const Coeffs* coeffs : {&inside, &partly, &affine})
    forEachMethod([&]<class T>(T, int channels, VekInterpolationMethod method) {
      const auto src = source<T>(channels);
      const Work work([&](int32_t* size) {
        return vekiWarpBilinearGetBufferSize(srcSize, srcRoi, dstRoi, vekMapDstToSrc, *coeffs, method, size);
      });
      ASSERT_EQ(work.status, vekStatusOk);
      expectPicture<T>(src, method, dstRoi, [&](const Picture<T>& dst) {
        return backward<T>(channels)(src.data(), srcSize, src.stride(), srcRoi, dst.data(), dst.stride(), dstRoi,
                                     *coeffs, method | vekInterpSmoothEdgeFlag, work.memory.begin());
      }, [&](Point p) -> Shown {
        const Point at = mapped(*coeffs, p);
        return {at, std::min(depth(at.x, 2, 22), depth(at.y, 3, 16))};
      });
    });
}

TEST(BilinearWarp, MapsQuadranglesOntoQuadrangles) {
  const Corners any = {{4.3, 5}, {20, 4}, {17, 15.5}, {3, 12}}, beyond = {{-4, 5}, {20, 1}, {30, 15.5}, {3, 19}};
  const Corners upright = {{3, 4}, {19, 4}, {19, 15}, {3, 15}}, turned = {{19, 4}, {19, 15}, {3, 15}, {3, 4}};
  const Corners view = {{5, 4}, {38, 1}, {33, 34}, {8, 28}}, rectangle = {{4.5, 3}, {40, 3}, {40, 30.3}, {4.5, 30.3}};
  const std::pair<const Corners*, const Corners*> pairs[] = {
      {&any, &view}, {&beyond, &view}, {&upright, &view}, {&any, &rectangle}, {&beyond, &rectangle}, {&any, &turned}};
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
        const Point place = placeIn(*to, p), at = pointAt(*from, place);
        return {at, std::min({depth(place.x, 0, 1), depth(place.y, 0, 1), depth(at.x, 2, 22), depth(at.y, 3, 16)})};
      });
    });
}

}  // namespace
