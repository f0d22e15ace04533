// Voxels at any places in a volume, for remap and warp: four at a time.
//
//   const SampledVolume<T> source(src, srcSize, srcVoi, interpolation);
//   if (!source.isThere()) return vekStatusNullPointer;
//   const PointLimits<float> limits(source.bounds, srcSize);
//   const auto sample = samplerFor<T, MapPoints<T>>(source.method);
//   sample(source, limits, MapPoints<T>{xMapRow, yMapRow, zMapRow, dstRow}, width);
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "frame/lane_moves.h"
#include "sampling/method.h"
#include "sampling/neighbours.h"
#include "sampling/positions.h"
#include "sampling/rounding.h"
#include "sampling/weights.h"
#include "volume/volume.h"

namespace vek {

using FourFloats = Lanes<float, 4>;
using FourIndices = Lanes<int32_t, 4>;

// --- Points ---------------------------------------------------------------------------------------------------

template <class P>
struct FourPoints {
  Lanes<P, 4> x, y, z;
};

// The voxels that may be shown, by axis.
struct VoxelBounds {
  int32_t first[3], last[3];
};

// The same as coordinates. Floats don't hold every index: the next one within stands for it.
template <class P>
struct PointBounds {
  P first[3], last[3];

  explicit PointBounds(const VoxelBounds& b) {
    for (int i = 0; i < 3; ++i) {
      first[i] = (P)b.first[i];
      last[i] = (P)b.last[i];
      if ((double)first[i] < b.first[i]) first[i] = std::nextafter(first[i], INFINITY);
      if ((double)last[i] > b.last[i]) last[i] = std::nextafter(last[i], P(0));
    }
  }

  // Takes a NaN for outside.
  VEK_INLINE Mask<P, 4> has(const FourPoints<P>& p) const {
    return (p.x >= first[0]) & (p.x <= last[0]) & (p.y >= first[1]) & (p.y <= last[1]) & (p.z >= first[2]) &
           (p.z <= last[2]);
  }
  // Takes a NaN for inside.
  VEK_INLINE Mask<P, 4> lacks(const FourPoints<P>& p) const {
    return (p.x < first[0]) | (p.x > last[0]) | (p.y < first[1]) | (p.y > last[1]) | (p.z < first[2]) |
           (p.z > last[2]);
  }
  VEK_INLINE bool haveAll(const FourPoints<P>& p) const { return laneBits(has(p)) == 15; }
};

// Points that are beside the volume by no more than a rounding count as on its face, for enlargements and turns end
// there. So they do beside a box within it, but only along axes that a transform turns.
template <class P>
struct PointLimits {
  PointBounds<P> bounds, wide;

  PointLimits(const VoxelBounds& b, VekVolumeSize size, const std::array<bool, 3>& isTurned = {})
      : bounds(b), wide(bounds) {
    // Floats lose more of greater numbers, and where a volume is turned, x is made of y too.
    const P greatest = std::max({bounds.last[0], bounds.last[1], bounds.last[2]});
    const P rounding = sizeof(P) == 8 ? (P)(hair / 2) : greatest * (P)2e-7;
    const int32_t end[] = {size.width, size.height, size.depth};
    for (int i = 0; i < 3; ++i) {
      if (b.first[i] == 0 || isTurned[i]) wide.first[i] -= rounding;
      if (b.last[i] == end[i] - 1 || isTurned[i]) wide.last[i] += rounding;
    }
  }
};

// Where the maps say, along a row.
template <class T>
struct MapPoints {
  using Coordinate = float;
  using Four = FourPoints<float>;  // which stay in registers
  static constexpr int columns = 4;
  const float *x, *y, *z;
  T* dst;

  VEK_INLINE Four at(int32_t i, int32_t left, const PointBounds<float>&) const {
    const auto four = [=](const float* map) __attribute__((always_inline)) {
      if (left >= 4) [[likely]] return load<4>(map + i);
      float last[4] = {-INFINITY, -INFINITY, -INFINITY, -INFINITY};  // outside
      std::memcpy(last, (const void*)(map + i), left * sizeof(float));
      return load<4>(last);
    };
    return {four(x), four(y), four(z)};
  }
  VEK_INLINE static bool areInside(const FourPoints<float>& p, const PointBounds<float>& b) { return b.haveAll(p); }
  VEK_INLINE T* place(int k, int32_t i) const { return dst + i + k; }
};

// In four rows, on a line each. Each point is the one before it plus the step, with the rounding that this brings.
template <class T>
class LinePoints {
 public:
  using Coordinate = double;
  using Four = const FourPoints<double>&;  // which lie in memory already
  static constexpr int columns = 1;

  LinePoints(const double (&starts)[3][4], const double (&step)[3], T* const (&dst)[4])
      : next_{load<4>(starts[0]), load<4>(starts[1]), load<4>(starts[2])}, step_{step[0], step[1], step[2]},
        dst_{dst[0], dst[1], dst[2], dst[3]} {}

  VEK_INLINE Four at(int32_t i, int32_t left, const PointBounds<double>& bounds) {
    if (i % atOnce == 0) make(std::min(left, atOnce), bounds);
    return points_[i % atOnce];
  }
  bool areInside(const FourPoints<double>&, const PointBounds<double>&) const { return areInside_; }
  VEK_INLINE T* place(int k, int32_t i) const { return dst_[k] + i; }

 private:
  static constexpr int32_t atOnce = 32;

  [[gnu::noinline]] void make(int32_t count, const PointBounds<double>& bounds) {
    auto [x, y, z] = next_;
    for (int32_t i = 0; i < count; ++i) {
      points_[i] = {x, y, z};
      x += broadcast<4>(step_[0]);
      y += broadcast<4>(step_[1]);
      z += broadcast<4>(step_[2]);
    }
    next_ = {x, y, z};
    // The others lie between these.
    areInside_ = bounds.haveAll(points_[0]) && bounds.haveAll(points_[count - 1]);
  }

  FourPoints<double> next_, points_[atOnce];
  double step_[3];
  T* dst_[4];
  bool areInside_;
};

// --- Weights --------------------------------------------------------------------------------------------------

// A cubic kernel at distances of 0, 1/100, ... 2, in eight decimals, and what is read behind its end.
using CubicTable = std::array<float, 202>;
constexpr CubicTable cubicTable(const CubicKernel& kernel) {
  CubicTable table = {};
  for (int i = 0; i <= 200; ++i)
    table[i] = (float)(__builtin_floor(kernel((float)(i / 100.0)) * 1e8 + 0.5) / 1e8);
  return table;
}
inline constexpr CubicTable cubicTables[] = {cubicTable(lagrangeKernel), cubicTable(bSplineKernel),
                                             cubicTable(catmullRomKernel), cubicTable(b05c03Kernel)};

// For each axis, the weights of the voxels at -1, 0, 1 and 2 from those before four points. A NaN gives zeros.
using VoxelWeights = FourFloats[4];
inline void weigh(const float* table, const FourFloats (&fractions)[3], VoxelWeights (&weights)[3]) {
  int32_t index[3][4][4];
  for (int axis = 0; axis < 3; ++axis)
    VEK_UNROLL for (int k = 0; k < 4; ++k) {
      const auto place = min(magnitude(broadcast<4>((float)(k - 1)) - fractions[axis]), 2) * 100;
      const auto whole = truncateToInt(place);
      store(index[axis][k], whole);
      weights[axis][k] = place - toFloat(whole);
    }
  for (int axis = 0; axis < 3; ++axis)
    VEK_UNROLL for (int k = 0; k < 4; ++k) {
      const auto& i = index[axis][k];
      FourFloats from, to;
      loadNeighbours(table + i[0], table + i[1], table + i[2], table + i[3], from, to);
      weights[axis][k] = from + (to - from) * weights[axis][k];
    }
}

// --- The source -----------------------------------------------------------------------------------------------

template <class T>
struct SampledVolume {
  Volume<const T> voxels;
  VekInterpolationMethod method;  // that the volume's sides allow
  VoxelBounds bounds;
  const float* weights;           // of a cubic method

  SampledVolume(Volume<const T> src, VekVolumeSize size, VekVolumeBox voi, VekInterpolationMethod interpolation)
      : voxels(src), method(methodFor(std::min({size.width, size.height, size.depth}), interpolation)),
        bounds{{voi.x, voi.y, voi.z}, {voi.x + std::min(voi.width, size.width - voi.x) - 1,
                                       voi.y + std::min(voi.height, size.height - voi.y) - 1,
                                       voi.z + std::min(voi.depth, size.depth - voi.z) - 1}},
        weights(nullptr) {
    if (method > vekInterpLinear) weights = cubicTables[method - vekInterpCubicLagrange].data();
  }

  // Whether no plane that the method may read is missing.
  bool isThere() const {
    int32_t first = bounds.first[2], last = bounds.last[2];
    if (method == vekInterpLinear) first = std::max(std::min(first, last - 1), 0);
    if (method > vekInterpLinear) {  // see CubicVoxels::taps
      if (first == 0) last = std::max(last, 2);
      else --first;
    }
    return voxels.has(first, last - first + 1);
  }

  // The addresses of four voxels.
  VEK_INLINE void locate(const FourIndices& x, const FourIndices& y, const FourIndices& z, const T* (&at)[4]) const {
    int32_t offset[4], plane[4] = {};
    auto bytes = y * (int32_t)voxels.stride() + x * (int32_t)sizeof(T);
    if (voxels.isBlock()) bytes += z * (int32_t)voxels.planeStride();
    else store(plane, z);
    store(offset, bytes);
    VEK_UNROLL for (int k = 0; k < 4; ++k) at[k] = voxels.behind(offset[k], plane[k]);
  }
};

// --- Methods --------------------------------------------------------------------------------------------------
// Each makes four voxels from points in the bounds.

struct NearestVoxels {
  template <class T, class P>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const FourPoints<P>& p, T (&to)[4]) {
    const T* at[4];
    src.locate(roundToInt(p.x), roundToInt(p.y), roundToInt(p.z), at);
    VEK_UNROLL for (int k = 0; k < 4; ++k) to[k] = loadOne(at[k]);
  }
};

struct LinearVoxels {
  // The voxels before four points along an axis, and how far the points lie behind them.
  template <class T>
  struct Place {
    FourIndices index;
    FourFloats fraction, rest;

    template <class P>
    VEK_INLINE Place(const Lanes<P, 4>& p, int32_t last) {
      index = truncateToInt(p);
      index = max(index + (index == last), 0);  // the last voxel is the second of its pair
      // Between 0 and 1 also where floats don't hold every coordinate. Next to marks such as -3.4e38, even what
      // rounding leaves of a neighbour's weight would spoil the first voxel; further on, floats hold none as small.
      const auto behind = toFloat(p) - toFloat(index);
      constexpr bool isExact = std::is_same_v<T, float> && std::is_same_v<P, double>;  // maps are taken at their word
      fraction = min(isExact ? behind & bitsAs<float>(behind >= (float)hair) : max(behind, 0), 1);
      rest = broadcast<4>(1.0f) - fraction;
    }
  };

  template <class T, class P>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const FourPoints<P>& p, T (&to)[4]) {
    // Where there is but the first voxel, its pair has a 0.
    const int32_t(&last)[3] = src.bounds.last;
    const auto none = broadcast<4>(0.0f);
    const Place<T> x(p.x, last[0]), y(p.y, last[1]), z(p.z, last[2]);
    const auto plane = [&](int l) __attribute__((always_inline)) {
      const T* at[4];
      src.locate(x.index, y.index, z.index + l, at);
      const auto row = [&](int r) __attribute__((always_inline)) {
        const auto from = [&](int k) { return Image<const T>{at[k], src.voxels.stride()}.row(r); };
        Lanes<Minuend<T>, 4> left, right;
        loadNeighbours(from(0), from(1), from(2), from(3), left, right);
        return (last[0] > 0 ? toFloat(right) : none) * x.fraction + toFloat(left) * x.rest;
      };
      const auto first = row(0) * y.rest;
      return first + (last[1] > 0 ? row(1) : none) * y.fraction;
    };
    const auto first = plane(0) * z.rest;
    store(to, saturateTo<T>(first + (last[2] > 0 ? plane(1) : none) * z.fraction));
  }
};

struct CubicVoxels {
  // Along x, y and z: those along x are four of a point each, the others four points' each.
  using Weights = VoxelWeights[3];

  template <class T, class P>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const FourPoints<P>& p, T (&to)[4]) {
    const auto x = truncateToInt(p.x), y = truncateToInt(p.y), z = truncateToInt(p.z);
    Weights weights;
    weigh(src.weights, {toFloat(p.x) - toFloat(x), toFloat(p.y) - toFloat(y), toFloat(p.z) - toFloat(z)}, weights);
    transpose(weights[0]);

    const auto& [first, last] = src.bounds;
    const int inner = laneBits((x > 0) & (x < last[0] - 1) & (y > 0) & (y < last[1] - 1) & (z > 0) & (z < last[2] - 1));
    if (inner == 15) [[likely]] return sampleInner(src, weights, x, y, z, to);
    sampleNearEdge(src, weights, x, y, z, to);
    if (inner == 0) return;
    // The others are moved to where there is something to read.
    const auto moved = [&](const FourIndices& n, int i) { return min(max(n, std::max(first[i], 1)), last[i] - 2); };
    T result[4];
    sampleInner(src, weights, moved(x, 0), moved(y, 1), moved(z, 2), result);
    for (int k = 0; k < 4; ++k)
      if (inner >> k & 1) to[k] = result[k];
  }

 private:
  VEK_INLINE static FourFloats sum(const FourFloats& a, const FourFloats& b, const FourFloats& c, const FourFloats& d) {
    return (a + b) + (c + d);
  }

  // The sums of each plane. row(k, r, l) is what lies around point k in row r of plane l.
  template <class Row>
  VEK_INLINE static void sumPlanes(const Weights& weights, FourFloats (&planes)[4], Row row) {
    for (int l = 0; l < 4; ++l) {
      FourFloats rows[4];
      VEK_UNROLL for (int r = 0; r < 4; ++r) {
        const auto sums = [&](int k) __attribute__((always_inline)) {
          return sumPairs((row(k, r, l) * weights[0][k]).v, (row(k + 1, r, l) * weights[0][k + 1]).v);
        };
        rows[r] = FourFloats{sumPairs(sums(0), sums(2))} * weights[1][r];
      }
      planes[l] = sum(rows[0], rows[1], rows[2], rows[3]) * weights[2][l];
    }
  }

  template <class T>
  [[gnu::noinline]] static void sampleInner(const SampledVolume<T>& src, const Weights& weights, const FourIndices& x,
                                            const FourIndices& y, const FourIndices& z, T* to) {
    const auto voxels = src.voxels;
    int32_t offset[4], plane[4];
    store(offset, (y - 1) * (int32_t)voxels.stride() + (x - 1) * (int32_t)sizeof(T));
    store(plane, z - 1);
    FourFloats planes[4];
    const T* at[4];
    sumPlanes(weights, planes, [&](int k, int r, int l) __attribute__((always_inline)) {
      if (r == 0) at[k] = voxels.behind(offset[k], plane[k] + l);
      return toFloat(load<4>(Image<const T>{at[k], voxels.stride()}.row(r)));
    });
    store(to, saturateTo<T>(sum(planes[0], planes[2], planes[1], planes[3])));
  }

  // Which voxels stand for those at -1, 0, 1 and 2 from voxel n. The box hides those behind it, but for the volume's
  // first three.
  static std::array<int32_t, 4> taps(int32_t n, int32_t last) {
    if (n <= 0) return {0, 0, 1, 2};
    return {n - 1, n, std::min(n + 1, last), std::min(n + 2, last)};
  }

  // The sums have another order here, and halves are rounded up.
  template <class T>
  [[gnu::noinline]] static void sampleNearEdge(const SampledVolume<T>& src, const Weights& weights,
                                               const FourIndices& x, const FourIndices& y, const FourIndices& z,
                                               T* to) {
    const auto& [first, last] = src.bounds;
    std::array<int32_t, 4> column[4], line[4], plane[4];
    for (int k = 0; k < 4; ++k) {
      column[k] = taps(x.v[k], last[0]);
      line[k] = taps(y.v[k], last[1]);
      // A NaN has become the least integer, and planes before the box may be missing.
      plane[k] = taps(std::max(z.v[k], first[2]), last[2]);
    }
    FourFloats planes[4];
    sumPlanes(weights, planes, [&](int k, int r, int l) __attribute__((always_inline)) {
      const T* const row = src.voxels.row(line[k][r], plane[k][l]);
      const auto& c = column[k];
      using Wide = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;
      const auto at = [=](int32_t i) { return (Wide)loadOne(row + i); };
      return toFloat(Lanes<Wide, 4>{{at(c[0]), at(c[1]), at(c[2]), at(c[3])}});
    });
    const auto sums = sum(planes[0], planes[1], planes[2], planes[3]);
    if constexpr (std::is_same_v<T, float>) store(to, sums);
    else store(to, saturateTo<T>(halvesUp(sums)));
  }
};

// --- Rows -----------------------------------------------------------------------------------------------------

template <class T, class Points>
using SampleVoxels = void(const SampledVolume<T>& src, const PointLimits<typename Points::Coordinate>& limits,
                          Points&& points, int32_t width);

// For four points of which some may be outside. Their voxels stay as they are; a NaN is outside but for cubic methods.
template <class Method, class T, class Points, class P>
[[gnu::noinline]] void sampleSome(const SampledVolume<T>& src, const PointLimits<P>& limits, typename Points::Four p,
                                  const Points& points, int32_t i) {
  constexpr bool takesNan = std::is_same_v<Method, CubicVoxels>;
  const int inside = laneBits(takesNan ? ~limits.wide.lacks(p) : limits.wide.has(p));
  if (inside == 0) return;
  // Those outside go to the edge, where there is something to read; a NaN stays one where it is taken.
  const auto limited = [&](const auto& places, int axis) __attribute__((always_inline)) {
    const auto first = broadcast<4>(limits.bounds.first[axis]), last = broadcast<4>(limits.bounds.last[axis]);
    return takesNan ? min(last, max(first, places)) : min(max(places, first), last);
  };
  T voxels[4];
  Method::sample(src, FourPoints<P>{limited(p.x, 0), limited(p.y, 1), limited(p.z, 2)}, voxels);
  for (int k = 0; k < 4; ++k)
    if (inside >> k & 1) storeOne(points.place(k, i), voxels[k]);
}

template <class Method, class T, class Points>
void sample(const SampledVolume<T>& src, const PointLimits<typename Points::Coordinate>& limits, Points&& points,
            int32_t width) {
  for (int32_t i = 0; i < width; i += Points::columns) {
    typename Points::Four p = points.at(i, width - i, limits.bounds);
    if (!points.areInside(p, limits.bounds)) [[unlikely]] {
      sampleSome<Method, T, Points>(src, limits, p, points, i);
      continue;
    }
    T voxels[4];
    Method::sample(src, p, voxels);
    VEK_UNROLL for (int k = 0; k < 4; ++k) storeOne(points.place(k, i), voxels[k]);
  }
}

template <class T, class Points>
SampleVoxels<T, Points>* samplerFor(VekInterpolationMethod method) {
  switch (method) {
    case vekInterpNearest: return sample<NearestVoxels, T, Points>;
    case vekInterpLinear: return sample<LinearVoxels, T, Points>;
    default: return sample<CubicVoxels, T, Points>;
  }
}

}  // namespace vek
