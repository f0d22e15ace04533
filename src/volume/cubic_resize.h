// The cubic methods of resizing volumes: along x, then y, then z, with four voxels each time. Where some of these would
// lie outside the source, the last one inside stands for them.
#pragma once

#include "frame/float_pairs.h"
#include "frame/spec.h"
#include "sampling/weights.h"
#include "volume/resize_axis.h"
#include "volume/volume.h"

namespace vek {

// Voxels or rows and their weights. Some that are one and the same have their weights added first, so that there may be
// two or three.
struct CubicTaps {
  int32_t at[4];
  float weight[4];
  int count = 4;

  // Around voxel i, with `w` for i - 1 and the three behind it.
  CubicTaps(const VolumeAxis& axis, int32_t i, const float* w)
      : at{axis.within(i - 1), axis.within(i), axis.within(i + 1), axis.within(i + 2)},
        weight{w[0], w[1], w[2], w[3]} {}

  void merge(int into, float sum) {  // the following ones move up
    weight[into] = sum;
    for (int k = into + 1; k < 3; ++k) weight[k] = weight[k + 1], at[k] = at[k + 1];
    --count;
  }
  // In a source of three voxels and more.
  static CubicTaps mergedAtStart(const VolumeAxis& axis, int32_t i, const float* w) {
    CubicTaps taps(axis, i, w);
    if (axis.size < 3 || i > 0) return taps;
    taps.merge(0, w[0] + w[1]);
    if (i < 0) taps.merge(0, taps.weight[0] + w[2]);
    return taps;
  }
  static CubicTaps mergedAtBothEnds(const VolumeAxis& axis, int32_t i, const float* w) {
    CubicTaps taps = mergedAtStart(axis, i, w);
    if (axis.size < 3 || i <= 0 || i < axis.size - 2) return taps;
    if (i == axis.size - 2) {
      taps.merge(2, w[2] + w[3]);
    } else {
      taps.merge(1, w[1] + w[2]);
      taps.merge(1, taps.weight[1] + w[3]);
    }
    return taps;
  }

  // Of floats or lanes.
  template <class V>
  VEK_INLINE static V sum(const V& a, const V& b) { return a + b; }
  template <class V>
  VEK_INLINE static V sum(const V& a, const V& b, const V& c) { return (a + b) + c; }
  template <class V>
  VEK_INLINE static V sum(const V& a, const V& b, const V& c, const V& d) { return (a + b) + (c + d); }

  template <class T>
  float sumOf(const T* row) const {
    const auto part = [&](int k) { return weight[k] * (float)loadOne(row + at[k]); };
    if (count == 2) return sum(part(0), part(1));
    if (count == 3) return sum(part(0), part(1), part(2));
    return sum(part(0), part(1), part(2), part(3));
  }
};

template <class T>
class CubicResize {
 public:
  static constexpr int slots = 4;
  using Value = float;

  struct Planes {
    int32_t plane[4];
    bool isResult;
    bool isOne;  // whether the others weigh nothing
    std::array<float, 4> weight;
  };

  CubicResize(const VolumeAxis (&axes)[3], VekInterpolationMethod method, WorkBuffer& work)
      : x_(axes[0]), y_(axes[1]), z_(axes[2]), weightsAt_(weightsOf(method)), columns_(innerOf(x_)), rows_(innerOf(y_)),
        index_(work.take<int32_t>(x_.count)), xWeights_(work.take<float[4]>(x_.count, 16)),
        yWeights_(work.take<float[4]>(y_.count, 16)) {
    for (Value*& row : row_) row = work.take<Value>(x_.count);
    for (int32_t i = 0; i < x_.count; ++i) index_[i] = weigh(x_, i, xWeights_[i]);
    for (int32_t i = 0; i < y_.count; ++i) weigh(y_, i, yWeights_[i]);
  }

  Planes planesFor(int32_t k) const {
    Planes planes = {};
    const int32_t i = weigh(z_, k, planes.weight.data());
    planes.isOne = isCopy(planes.weight.data());
    for (int p = 0; p < 4; ++p) planes.plane[p] = z_.within(planes.isOne ? i : i - 1 + p);
    return planes;
  }

  void startPlane() { std::fill(held_, held_ + 4, -1); }

  void makeRow(Image<const T> src, int32_t r, bool, float* to) {
    sumRows(src, r, [&](auto sum, auto... rows) { mapRow<C1, 4>(sum, to, x_.count, rows...); });
  }

  void finishRow(int32_t r, const float* const (&rows)[4], const Planes& planes, T* dst) const {
    const RowSource<float> a{rows[0]}, b{rows[1]}, c{rows[2]}, d{rows[3]};
    if (planes.isOne) return write(r, dst, Unchanged(), a);
    write(r, dst, SumOfFour{planes.weight.data()}, a, b, c, d);
  }

  // Both at once, for one plane alone.
  void writeRow(Image<const T> src, int32_t r, const Planes&, T* dst) {
    sumRows(src, r, [&](auto sum, auto... rows) { write(r, dst, sum, rows...); });
  }

 private:
  using WeightsAt = std::array<float, 4>(float fraction);

  struct SumOfFour {
    float w[4];
    explicit SumOfFour(const float* weights) : w{weights[0], weights[1], weights[2], weights[3]} {}
    VEK_INLINE auto operator()(const auto& a, const auto& b, const auto& c, const auto& d) const {
      return CubicTaps::sum(a * w[0], b * w[1], c * w[2], d * w[3]);
    }
  };

  static WeightsAt* weightsOf(VekInterpolationMethod method) {
    switch (method) {
      case vekInterpCubicLagrange: return cubicWeightsLagrange;
      case vekInterpCubicBSpline: return cubicWeightsBSpline;
      case vekInterpCubic: return cubicWeightsCatmullRom;
      default: return cubicWeightsB05C03;
    }
  }
  // Those with a voxel of the source for each weight.
  static Span innerOf(const VolumeAxis& axis) {
    return axis.size < 3 ? Span{axis.count, axis.count} : placesOf(axis, 1, axis.size - 2);
  }

  // Whether all others weigh nothing. Rows and planes of that weight are left out: sums along x may have grown beyond
  // all floats, which times 0 is NaN.
  static bool isCopy(const float* w) { return w[0] == 0 && w[1] == 1 && w[2] == 0 && w[3] == 0; }

  // Gives the voxel that the second weight is for.
  int32_t weigh(const VolumeAxis& axis, int32_t i, float* weights) const {
    const double place = axis.place(i), whole = std::floor(place);
    const std::array<float, 4> w = weightsAt_((float)(place - whole));
    std::copy(w.begin(), w.end(), weights);
    return (int32_t)whole;
  }

  // Makes row r of one plane: calls `keep` with a sum and the rows that it is for.
  VEK_INLINE void sumRows(Image<const T> src, int32_t r, const auto& keep) {
    const int32_t i = (int32_t)std::floor(y_.place(r));
    const bool isInner = rows_.has(r);
    if (isCopy(yWeights_[r])) return keep(Unchanged(), RowSource<float>{summedRow(src, y_.within(i), isInner)});
    const CubicTaps taps = CubicTaps::mergedAtStart(y_, i, yWeights_[r]);
    RowSource<float> rows[4];
    for (int k = 0; k < taps.count; ++k) rows[k] = {summedRow(src, taps.at[k], isInner)};
    const auto& w = taps.weight;
    if (taps.count == 2)
      keep([&w](const auto& a, const auto& b) { return CubicTaps::sum(a * w[0], b * w[1]); }, rows[0], rows[1]);
    else if (taps.count == 3)
      keep([&w](const auto& a, const auto& b, const auto& c) { return CubicTaps::sum(a * w[0], b * w[1], c * w[2]); },
           rows[0], rows[1], rows[2]);
    else
      keep(SumOfFour{w}, rows[0], rows[1], rows[2], rows[3]);
  }

  // Sums that are truncated next. Roundings take up to 7e-7 of a flat volume's voxels, which would cost them a level.
  // Where it is flat, the first and the last row are equal; one row alone doesn't tell.
  template <class V>
  VEK_INLINE static V mended(const V& sum, const V&) { return sum * 1.0000007f; }
  template <class V>
  VEK_INLINE static V mended(const V& sum, const V& first, const V&, const V&, const V& last) {
    return select(first == last, mended(sum, first), sum);
  }

  // Row r of the result: the sum of `rows`. Two or three are merged ones, near the edge.
  VEK_INLINE void write(int32_t r, T* dst, const auto& sum, const auto&... rows) const {
    constexpr int32_t atOnce = 4;
    const auto finish = [&](auto convert, int32_t from, int32_t to) {
      mapRow<C1, atOnce>([sum, convert](const auto&... x) { return convert(sum(x...), x...); }, dst + from, to - from,
                         RowSource<float>{rows.data + from}...);
    };
    const auto rounded = [](const auto& x, const auto&...) { return roundedVoxels<T>(x); };
    const auto truncated = [](const auto& x, const auto&... from) {
      if constexpr (std::is_same_v<T, float>) return x;
      else return truncatedVoxels<T>(mended(x, from...));
    };
    constexpr size_t count = sizeof...(rows);
    if constexpr (count == 2 || count == 3) {
      finish(rounded, 0, x_.count);
    } else {
      if (!rows_.has(r)) return finish(rounded, 0, x_.count);
      // Whole blocks at the sides; the inner voxels in them are written again.
      const auto [first, end] = columns_;
      if (first > 0) finish(rounded, 0, std::min(std::max(first, atOnce), x_.count));
      if (end < x_.count) finish(rounded, std::max(std::min(end, x_.count - atOnce), 0), x_.count);
      if (first < end) finish(truncated, first, end);
    }
  }

  // A row of the source with the columns of the result. Those at its ends differ between the inner rows and others.
  const float* summedRow(Image<const T> src, int32_t i, bool isInner) {
    const int32_t name = 2 * i + isInner;
    float* const to = row_[i % 4];
    if (held_[i % 4] == name) return to;
    held_[i % 4] = name;
    const T* row = src.row(i);
    const auto sumOuter = [&](int32_t from, int32_t end) {
      for (int32_t c = from; c < end; ++c)
        to[c] = (isInner ? CubicTaps::mergedAtBothEnds(x_, index_[c], xWeights_[c])
                         : CubicTaps(x_, index_[c], xWeights_[c])).sumOf(row);
    };
    sumOuter(0, columns_.first);
    sumOuter(columns_.end, x_.count);

    const auto weighted = [&](int32_t c) {
      return _mm_mul_ps((__m128)toFloat(load<4>(row + index_[c] - 1)).v, _mm_load_ps(xWeights_[c]));
    };
    int32_t c = columns_.first;
    for (; c + 4 <= columns_.end; c += 4)
      _mm_storeu_ps(to + c,
                    sumPairs(sumPairs(weighted(c), weighted(c + 1)), sumPairs(weighted(c + 2), weighted(c + 3))));
    for (; c < columns_.end; ++c) {
      const __m128 pairs = _mm_hadd_ps(weighted(c), weighted(c));
      to[c] = _mm_cvtss_f32(_mm_hadd_ps(pairs, pairs));
    }
    return to;
  }

  const VolumeAxis &x_, &y_, &z_;
  WeightsAt* weightsAt_;
  Span columns_, rows_;
  int32_t* index_;
  float (*xWeights_)[4];
  float (*yWeights_)[4];
  float* row_[4];
  int32_t held_[4];
};

}  // namespace vek
