// Voxels at any place in a volume, for remap and warp: a row of the destination at a time.
//
//   const SampledVolume<T> source(src, srcSize, srcVoi, interpolation);
//   if (!source.isThere()) return vekStatusNullPointer;
//   const auto sampleRow = rowSampler<T, MapPoints>(source.method);
//   sampleRow(source, MapPoints{xMapRow, yMapRow, zMapRow}, dstRow, width);
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "frame/lanes.h"
#include "volume/pairs.h"
#include "volume/volume.h"

namespace vek {

// --- Points ---------------------------------------------------------------------------------------------------

struct VolumePoint {
  __m128d xy, zz;
};

// Where the maps say.
struct MapPoints {
  const float *x, *y, *z;

  VEK_INLINE VolumePoint next() {
    const __m128 point = _mm_setr_ps(loadOne(x++), loadOne(y++), loadOne(z++), 0);
    return {_mm_cvtps_pd(point), _mm_cvtps_pd(_mm_shuffle_ps(point, point, 0xAA))};
  }
};

// On a line. Each point is the one before it plus the step, with the rounding that this brings.
struct LinePoints {
  VolumePoint point, step;

  VEK_INLINE VolumePoint next() {
    const VolumePoint now = point;
    point = {_mm_add_pd(point.xy, step.xy), _mm_add_pd(point.zz, step.zz)};
    return now;
  }
};

// --- Weights --------------------------------------------------------------------------------------------------

// A cubic kernel at distances of 0, 1/100, ... 2, in eight decimals, and what is read behind its end. The polynomials
// are for distances below 1 and above, the cubic term first.
using CubicTable = std::array<float, 202>;
constexpr CubicTable cubicTable(std::array<double, 4> near, std::array<double, 4> far) {
  CubicTable table = {};
  for (int i = 0; i <= 200; ++i) {
    const double x = (float)(i / 100.0);
    const std::array<double, 4>& p = i < 100 ? near : far;
    table[i] = (float)(__builtin_floor((((p[0] * x + p[1]) * x + p[2]) * x + p[3]) * 1e8 + 0.5) / 1e8);
  }
  return table;
}
inline constexpr CubicTable cubicTables[] = {
    cubicTable({1 / 2., -1, -1 / 2., 1}, {-1 / 6., 1, -11 / 6., 1}),               // Lagrange
    cubicTable({1 / 2., -1, 0, 2 / 3.}, {-1 / 6., 1, -2, 4 / 3.}),                 // B-spline
    cubicTable({3 / 2., -5 / 2., 0, 1}, {-1 / 2., 5 / 2., -4, 2}),                 // Catmull-Rom
    cubicTable({19 / 20., -17 / 10., 0, 5 / 6.}, {-23 / 60., 2, -17 / 5., 28 / 15.}),  // B = 1/2, C = 3/10
};

// The weights of the voxels at -1, 0, 1 and 2 from the one before the point. A NaN gives zeros.
VEK_INLINE __m128 cubicWeights(const float* table, __m128 fraction) {
  const __m128 distance = _mm_andnot_ps(_mm_set1_ps(-0.0f), _mm_sub_ps(_mm_setr_ps(-1, 0, 1, 2), fraction));
  const __m128 place = _mm_mul_ps(_mm_min_ps(distance, _mm_set1_ps(2)), _mm_set1_ps(100));
  const __m128i index = _mm_cvttps_epi32(place);
  const __m128 low = loadPairs(table + _mm_cvtsi128_si32(index), table + _mm_extract_epi32(index, 1));
  const __m128 high = loadPairs(table + _mm_extract_epi32(index, 2), table + _mm_extract_epi32(index, 3));
  const __m128 from = _mm_shuffle_ps(low, high, 0x88), to = _mm_shuffle_ps(low, high, 0xDD);
  return _mm_add_ps(from, _mm_mul_ps(_mm_sub_ps(to, from), _mm_sub_ps(place, _mm_cvtepi32_ps(index))));
}

// --- The source -----------------------------------------------------------------------------------------------

template <class T>
struct SampledVolume {
  Volume<const T> voxels;
  VekInterpolationMethod method;  // that the volume's sides allow
  int32_t depth;
  const float* weights;           // of a cubic method
  int32_t first[3], last[3];      // voxels that may be shown
  VolumePoint low, high;          // the same

  SampledVolume(Volume<const T> src, VekVolumeSize size, VekVolumeBox voi, VekInterpolationMethod interpolation)
      : voxels(src.inWholeVoxels()), method(interpolation), depth(size.depth), weights(nullptr),
        first{voi.x, voi.y, voi.z}, last{voi.x + std::min(voi.width, size.width - voi.x) - 1,
                                         voi.y + std::min(voi.height, size.height - voi.y) - 1,
                                         voi.z + std::min(voi.depth, size.depth - voi.z) - 1} {
    const int32_t shortest = std::min({size.width, size.height, size.depth});
    if (shortest < 4 && method > vekInterpLinear) method = vekInterpLinear;
    if (shortest < 2) method = vekInterpNearest;
    if (method > vekInterpLinear) weights = cubicTables[method - vekInterpCubicLagrange].data();
    low = {_mm_setr_pd(first[0], first[1]), _mm_set1_pd(first[2])};
    high = {_mm_setr_pd(last[0], last[1]), _mm_set1_pd(last[2])};
  }

  // Whether no plane that the method may read is missing.
  bool isThere() const {
    if (method > vekInterpLinear) return voxels.has(0, depth);
    const int32_t from = method == vekInterpLinear ? std::max(std::min(first[2], last[2] - 1), 0) : first[2];
    return voxels.has(from, last[2] - from + 1);
  }

  VEK_INLINE bool isInside(const VolumePoint& p) const {
    return _mm_movemask_pd(_mm_and_pd(_mm_and_pd(_mm_cmpge_pd(p.xy, low.xy), _mm_cmple_pd(p.xy, high.xy)),
                                      _mm_and_pd(_mm_cmpge_pd(p.zz, low.zz), _mm_cmple_pd(p.zz, high.zz)))) == 3;
  }
  // Takes a NaN for inside.
  VEK_INLINE bool isOutside(const VolumePoint& p) const {
    return _mm_movemask_pd(_mm_or_pd(_mm_or_pd(_mm_cmplt_pd(p.xy, low.xy), _mm_cmpgt_pd(p.xy, high.xy)),
                                     _mm_or_pd(_mm_cmplt_pd(p.zz, low.zz), _mm_cmpgt_pd(p.zz, high.zz)))) != 0;
  }
};

// x, y, z and z again.
VEK_INLINE __m128i wholePart(const VolumePoint& p) {
  return _mm_unpacklo_epi64(_mm_cvttpd_epi32(p.xy), _mm_cvttpd_epi32(p.zz));
}
VEK_INLINE __m128 fractionFrom(const VolumePoint& p, __m128i whole) {
  return _mm_sub_ps(_mm_movelh_ps(_mm_cvtpd_ps(p.xy), _mm_cvtpd_ps(p.zz)), _mm_cvtepi32_ps(whole));
}

// --- Methods --------------------------------------------------------------------------------------------------
// Each writes the voxel at a point, or leaves it.

struct NearestVoxel {
  template <class T>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const VolumePoint& p, T* to) {
    if (!src.isInside(p)) return;
    const __m128i xy = _mm_cvtpd_epi32(p.xy);
    const T* row = src.voxels.row(_mm_extract_epi32(xy, 1), _mm_cvtsd_si32(p.zz));
    storeVoxel(to, loadOne(row + _mm_cvtsi128_si32(xy)));
  }
};

struct LinearVoxel {
  template <class T>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const VolumePoint& p, T* to) {
    if (!src.isInside(p)) return;
    // The last voxel is the second of its pair.
    __m128i n = wholePart(p);
    n = _mm_add_epi32(n, _mm_cmpeq_epi32(n, _mm_setr_epi32(src.last[0], src.last[1], src.last[2], src.last[2])));
    // Between 0 and 1 also where floats don't hold every coordinate.
    const __m128 f = _mm_min_ps(_mm_max_ps(fractionFrom(p, n), _mm_setzero_ps()), _mm_set1_ps(1));
    const __m128 g = _mm_sub_ps(_mm_set1_ps(1), f);

    // For the rows (y, z), (y + 1, z), (y, z + 1) and (y + 1, z + 1).
    __m128 left, right;
    const int x = _mm_cvtsi128_si32(n), y = _mm_extract_epi32(n, 1), z = _mm_extract_epi32(n, 2);
    if ((x | y | z) < 0) [[unlikely]] {
      const auto voxel = [&](int i, int k, int l) {
        return (i | k | l) < 0 ? 0.0f : (float)loadOne(src.voxels.row(k, l) + i);
      };
      left = _mm_setr_ps(voxel(x, y, z), voxel(x, y + 1, z), voxel(x, y, z + 1), voxel(x, y + 1, z + 1));
      right = _mm_setr_ps(voxel(x + 1, y, z), voxel(x + 1, y + 1, z), voxel(x + 1, y, z + 1),
                          voxel(x + 1, y + 1, z + 1));
    } else {
      const Image<const T> near = src.voxels.plane(z), far = src.voxels.plane(z + 1);
      const T* a = near.row(y) + x;
      const T* b = Image<const T>{a, near.stride}.row(1);
      const T* c = far.row(y) + x;
      const T* d = Image<const T>{c, far.stride}.row(1);
      loadNeighbours(a, b, c, d, left, right);
    }
    const __m128 gf = _mm_unpacklo_ps(g, f), zgf = _mm_unpackhi_ps(g, f);  // gx fx gy fy, gz fz gz fz
    const __m128 rows = _mm_add_ps(_mm_mul_ps(right, _mm_shuffle_ps(f, f, 0)), _mm_mul_ps(left, _mm_shuffle_ps(g, g, 0)));
    const __m128 byY = _mm_mul_ps(rows, _mm_movehl_ps(gf, gf));
    const __m128 byZ = _mm_mul_ps(_mm_hadd_ps(byY, byY), zgf);
    const __m128 sum = _mm_add_ss(byZ, _mm_movehdup_ps(byZ));
    if constexpr (std::is_same_v<T, float>) storeVoxel(to, _mm_cvtss_f32(sum));
    else storeVoxel(to, (T)_mm_cvtss_si32(sum));
  }
};

struct CubicVoxel {
  // Which voxels stand for those at -1, 0, 1 and 2 from voxel n.
  static std::array<int32_t, 4> taps(int32_t n, int32_t last) {
    if (n <= 0) return {0, 0, 1, 2};
    return {n - 1, n, std::min(n + 1, std::max(n, last)), std::min(n + 2, std::max(n, last))};
  }

  // row(k, l) is the row of four voxels at k in y and l in z, each from 0 to 3. Gives the plane's sums by their weights.
  template <class Row>
  VEK_INLINE static __m128 sumPlanes(const float* weights, __m128 f, Row row) {
    const __m128 x = cubicWeights(weights, _mm_shuffle_ps(f, f, 0)), y = cubicWeights(weights, _mm_shuffle_ps(f, f, 0x55));
    const auto plane = [&](int l) __attribute__((always_inline)) {
      const __m128 near = _mm_hadd_ps(_mm_mul_ps(row(0, l), x), _mm_mul_ps(row(1, l), x));
      const __m128 far = _mm_hadd_ps(_mm_mul_ps(row(2, l), x), _mm_mul_ps(row(3, l), x));
      return _mm_mul_ps(_mm_hadd_ps(near, far), y);
    };
    const __m128 near = _mm_hadd_ps(plane(0), plane(1));
    const __m128 far = _mm_hadd_ps(plane(2), plane(3));
    return _mm_mul_ps(_mm_hadd_ps(near, far), cubicWeights(weights, _mm_shuffle_ps(f, f, 0xAA)));
  }

  template <class T>
  VEK_INLINE static void sample(const SampledVolume<T>& src, const VolumePoint& p, T* to) {
    if (src.isOutside(p)) return;
    const __m128i n = wholePart(p);
    const __m128 f = fractionFrom(p, n);
    const int x = _mm_cvtsi128_si32(n), y = _mm_extract_epi32(n, 1), z = _mm_extract_epi32(n, 2);
    const __m128i last = _mm_setr_epi32(src.last[0], src.last[1], src.last[2], src.last[2]);
    const bool isInner = _mm_movemask_epi8(_mm_and_si128(_mm_cmpgt_epi32(n, _mm_setzero_si128()),
                                                         _mm_cmpgt_epi32(_mm_add_epi32(last, _mm_set1_epi32(-1)), n))) ==
                         0xFFFF;
    if (isInner) {
      const T* corners[4];
      for (int l = 0; l < 4; ++l) corners[l] = src.voxels.row(y - 1, z - 1 + l) + x - 1;
      const ptrdiff_t stride = src.voxels.plane(z).stride;
      const __m128 sums = sumPlanes(src.weights, f, [&](int k, int l) __attribute__((always_inline)) {
        return (__m128)toFloat(load<4>(Image<const T>{corners[l], stride}.row(k))).v;
      });
      const __m128 halves = _mm_add_ps(sums, _mm_movehl_ps(sums, sums));
      const __m128 sum = _mm_add_ss(halves, _mm_movehdup_ps(halves));
      if constexpr (std::is_same_v<T, float>) storeVoxel(to, _mm_cvtss_f32(sum));
      else storeVoxel(to, (T)std::clamp(_mm_cvtss_si32(sum), 0, (int)std::numeric_limits<T>::max()));
    } else {
      sampleNearEdge(src, f, taps(x, src.last[0]), taps(y, src.last[1]), taps(z, src.last[2]), to);
    }
  }

  // The sums have another order here, and halves are rounded up.
  template <class T>
  [[gnu::noinline]] static void sampleNearEdge(const SampledVolume<T>& src, __m128 f, const std::array<int32_t, 4>& x,
                                               const std::array<int32_t, 4>& y, const std::array<int32_t, 4>& z, T* to) {
    const __m128 sums = sumPlanes(src.weights, f, [&](int k, int l) {
      const T* row = src.voxels.row(y[k], z[l]);
      return _mm_setr_ps(loadOne(row + x[0]), loadOne(row + x[1]), loadOne(row + x[2]), loadOne(row + x[3]));
    });
    const __m128 pairs = _mm_hadd_ps(sums, sums);
    const float sum = _mm_cvtss_f32(_mm_hadd_ps(pairs, pairs));
    if constexpr (std::is_same_v<T, float>) storeVoxel(to, sum);
    else storeVoxel(to, (T)std::clamp((int)(sum + 0.5000001), 0, (int)std::numeric_limits<T>::max()));
  }
};

// --- Rows -----------------------------------------------------------------------------------------------------

template <class T, class Points>
using RowSampler = void(const SampledVolume<T>& src, Points points, T* dst, int32_t width);

template <class Method, class T, class Points>
void sampleRow(const SampledVolume<T>& src, Points points, T* dst, int32_t width) {
  for (int32_t i = 0; i < width; ++i) Method::sample(src, points.next(), dst + i);
}

template <class T, class Points>
RowSampler<T, Points>* rowSampler(VekInterpolationMethod method) {
  switch (method) {
    case vekInterpNearest: return sampleRow<NearestVoxel, T, Points>;
    case vekInterpLinear: return sampleRow<LinearVoxel, T, Points>;
    default: return sampleRow<CubicVoxel, T, Points>;
  }
}

}  // namespace vek
