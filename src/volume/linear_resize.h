// The linear method of resizing volumes. Along an axis on which a voxel lies outside the source, the nearest voxel of
// the source is taken: the first and last rows of a plane are interpolated along x alone, and the first and last
// columns of its other rows along y alone. Which formula follows is as callers know it.
#pragma once

#include "frame/spec.h"
#include "sampling/between_bytes.h"
#include "sampling/neighbours.h"
#include "volume/resize_axis.h"
#include "volume/volume.h"

namespace vek {

// How two values are mixed.
struct Mix {
  bool isByDifference;  // floats: a + (b - a) * t, or else a * (1 - t) + b * t
  int shift;            // bytes: how many of a product's bits go

  // Between two steps bytes have 6 bits behind the point: inner voxels get them with the first and lose them with the
  // last. Weights have 14.
  static constexpr int keepsBits = 14, getsBits = keepsBits - 6, losesBits = keepsBits + 6;
};

template <class T>
struct FloatMix {
  using Value = float;
  using Weight = float;
  static Weight weight(double fraction) { return (float)fraction; }

  template <Mix mix>
  static float one(float a, float b, float t) {
    return mix.isByDifference ? a + (b - a) * t : a * (1 - t) + b * t;
  }
  template <Mix mix, int N>
  VEK_INLINE static auto lanes(const Lanes<float, N>& a, const Lanes<float, N>& b, float t) {
    if constexpr (mix.isByDifference) return a + (b - a) * t;
    const auto sum = a * (1 - t) + b * t;
    if constexpr (std::is_same_v<T, float>) return sum;
    else return max(sum, min(a, b));  // truncating what roundings left would cost flat volumes a level
  }

  // Four columns from the pairs of voxels that begin at index[0], ...
  static constexpr int columnsAtOnce = 4;
  template <Mix mix>
  VEK_INLINE static void mixColumns(const T* row, const int32_t* index, const float* t, float* to) {
    Lanes<Minuend<T>, 4> left, right;
    loadNeighbours(row + index[0], row + index[1], row + index[2], row + index[3], left, right);
    const auto a = toFloat(left), b = toFloat(right);
    const auto weight = load<4>(t);
    store(to, mix.isByDifference ? a + (b - a) * weight : a * (broadcast<4>(1.0f) - weight) + b * weight);
  }

  static T rounded(float x) { return roundedVoxel<T>(x); }
  template <int N>
  VEK_INLINE static Lanes<T, N> truncated(const Lanes<float, N>& x) { return truncatedVoxels<T>(x); }
};

// All forms give the same.
struct ByteMix {
  using Value = int16_t;
  using Weight = int16_t;
  static Weight weight(double fraction) { return byteWeight(fraction); }

  template <Mix mix>
  static Value one(int32_t a, int32_t b, int32_t weight) {
    return (Value)((a * 16384 + (a - b) * weight / 2 + (1 << (mix.shift - 1))) >> mix.shift);
  }
  template <Mix mix, int N>
  VEK_INLINE static auto lanes(const Lanes<Value, N>& a, const Lanes<Value, N>& b, Weight weight) {
    if constexpr (mix.shift == Mix::keepsBits) {
      const auto w = _mm_set1_epi16(weight);
      return a + eachRegister<Value>([=](auto x) { return _mm_mulhrs_epi16((__m128i)x, w); }, a - b);
    } else {
      return betweenRows(a, b, weight);
    }
  }

  static constexpr int columnsAtOnce = 8;
  template <Mix mix>
  VEK_INLINE static void mixColumns(const uint8_t* row, const int32_t* index, const Weight* weights, Value* to) {
    const auto pair = [&](int i) { return loadPair(row + index[i]); };
    __m128i pairs = _mm_cvtsi32_si128(pair(0));
    pairs = _mm_insert_epi16(pairs, pair(1), 1);
    pairs = _mm_insert_epi16(pairs, pair(2), 2);
    pairs = _mm_insert_epi16(pairs, pair(3), 3);
    pairs = _mm_insert_epi16(pairs, pair(4), 4);
    pairs = _mm_insert_epi16(pairs, pair(5), 5);
    pairs = _mm_insert_epi16(pairs, pair(6), 6);
    pairs = _mm_insert_epi16(pairs, pair(7), 7);
    mixPairs<mix>(pairs, weights, to);
  }

  // Where one load has all eight pairs, the places of these in it take the room of the indices after the first.
  static bool plan(int32_t* index, int32_t size) {
    if (index[7] - index[0] > 14 || index[0] + 16 > size) return false;
    uint8_t order[16];
    for (int i = 0; i < 16; ++i) order[i] = (uint8_t)(index[i / 2] - index[0] + i % 2);
    std::memcpy(index + 1, order, sizeof(order));
    return true;
  }
  template <Mix mix>
  VEK_INLINE static void mixPlanned(const uint8_t* row, const int32_t* index, const Weight* weights, Value* to) {
    mixPairs<mix>(_mm_shuffle_epi8(readRegister(row + index[0]), readRegister(index + 1)), weights, to);
  }

  template <Mix mix>
  VEK_INLINE static void mixPairs(__m128i pairs, const Weight* weights, Value* to) {
    writeRegister(to, betweenBytes<mix.shift == Mix::getsBits ? 64 : 1>(pairs, readRegister(weights)));
  }

  static uint8_t rounded(Value x) { return (uint8_t)x; }
  template <int N>
  VEK_INLINE static Lanes<uint8_t, N> truncated(const Lanes<Value, N>& x) { return narrow<uint8_t>(x); }
};

template <class T>
class LinearResize {
  using M = std::conditional_t<sizeof(T) == 1, ByteMix, FloatMix<T>>;
  using Weight = typename M::Weight;
  static constexpr int atOnce = sizeof(T) == 1 ? 16 : 8;

 public:
  static constexpr int slots = 2;
  using Value = typename M::Value;

  // Two planes, or one that is the result.
  struct Planes {
    int32_t plane[2];
    bool isResult;
    bool isOne;  // whether the second weighs nothing
    Weight weight;
  };

  LinearResize(const VolumeAxis (&axes)[3], VekInterpolationMethod, WorkBuffer& work)
      : x_(exact(axes[0])), y_(exact(axes[1])), z_(axes[2]), columns_(placesOf(x_, 0, x_.size - 1)),
        rows_(placesOf(y_, 0, y_.size - 1)), index_(work.take<int32_t>(x_.count)),
        weights_(work.take<Weight>(x_.count)) {
    for (Value*& row : row_) row = work.take<Value>(x_.count);
    made_ = work.take<Value>(x_.count);
    for (int32_t i = 0; i < x_.count; ++i) {
      const double place = x_.place(i), whole = std::floor(place);
      index_[i] = (int32_t)whole;
      weights_[i] = M::weight(place - whole);
    }
    planned_ = columns_.first;
    if constexpr (sizeof(T) == 1)
      while (planned_ + M::columnsAtOnce <= columns_.end && M::plan(index_ + planned_, x_.size))
        planned_ += M::columnsAtOnce;
  }

  Planes planesFor(int32_t k) const {
    const double place = z_.place(k);
    if (place < 0) return {{0, 0}, true, true, {}};
    if (place >= z_.size - 1) return {{z_.size - 1, z_.size - 1}, true, true, {}};
    const int32_t i = (int32_t)place;
    // Also for a place that rounding puts before its plane, these two are read: the next one may be missing.
    const Weight weight = M::weight((isExact ? onPixel(place) : place) - i);
    return {{i, i + 1}, false, !std::is_same_v<T, float> && weight == 0, weight};
  }

  void startPlane() { held_[0] = held_[1] = -1; }

  // Row r of those written, from one plane of the source. Rows come from top to bottom.
  void makeRow(Image<const T> src, int32_t r, bool isResult, Value* to) {
    if (isResult) makeRow<true>(src, r, to);
    else makeRow<false>(src, r, to);
  }

  void finishRow(int32_t r, const Value* const (&rows)[2], const Planes& planes, T* dst) const {
    const Span inner = rows_.has(r) ? columns_ : Span{x_.count, x_.count};
    const Value *a = rows[0], *b = rows[1];
    constexpr Mix outer = {false, Mix::keepsBits};
    const auto finishOuter = [&](int32_t from, int32_t to) {
      for (int32_t i = from; i < to; ++i) {
        const auto mixed = planes.isResult ? a[i] : M::template one<outer>(a[i], b[i], planes.weight);
        storeOne(dst + i, M::rounded(mixed));
      }
    };
    finishOuter(0, inner.first);
    finishOuter(inner.end, x_.count);
    if (inner.isEmpty()) return;
    const size_t n = inner.size();
    const RowSource<Value> first{a + inner.first}, second{b + inner.first};
    if (planes.isResult)
      mapRow<C1, atOnce>([](const auto& x) { return M::truncated(x); }, dst + inner.first, n, first);
    else
      mapRow<C1, atOnce>([weight = planes.weight](const auto& x, const auto& y) {
        return M::truncated(M::template lanes<Mix{false, Mix::losesBits}>(x, y, weight));
      }, dst + inner.first, n, first, second);
  }

  // Both at once, for one plane alone.
  void writeRow(Image<const T> src, int32_t r, const Planes& planes, T* dst) {
    makeRow(src, r, planes.isResult, made_);
    finishRow(r, {made_, made_}, planes, dst);
  }

 private:
  // Next to marks such as -3.4e38, even what rounding leaves of a neighbour's weight would spoil a voxel. So floats
  // that are a hair beside a column, row or plane of the source lie on it.
  static constexpr bool isExact = std::is_same_v<T, float>;
  static VolumeAxis exact(VolumeAxis axis) {
    axis.isExact = isExact;
    return axis;
  }

  template <bool isResult>
  void makeRow(Image<const T> src, int32_t r, Value* to) {
    constexpr Mix outer = {isResult, Mix::keepsBits};
    const double place = y_.place(r);
    if (!rows_.has(r)) {
      const T* row = src.row(place < 0 ? 0 : y_.size - 1);
      const auto fill = [&](int32_t from, int32_t end, T voxel) {
        for (int32_t i = from; i < end; ++i) to[i] = M::template one<outer>(voxel, voxel, weights_[i]);
      };
      fill(0, columns_.first, loadOne(row));
      fill(columns_.end, x_.count, loadOne(row + x_.size - 1));
      mixColumns<outer>(row, to);
      return;
    }
    const int32_t i = (int32_t)place;
    const Weight weight = M::weight(place - i);
    const auto side = [&](int32_t column) {
      return M::template one<outer>(loadOne(src.row(i) + column), loadOne(src.row(i + 1) + column), weight);
    };
    std::fill(to, to + columns_.first, side(0));
    std::fill(to + columns_.end, to + x_.count, side(x_.size - 1));
    if (columns_.isEmpty()) return;
    const Value *above = mixedRow(src, i), *below = mixedRow(src, i + 1);
    mapRow<C1, atOnce>([weight](const auto& a, const auto& b) {
      return M::template lanes<Mix{true, isResult ? Mix::losesBits : Mix::keepsBits}>(a, b, weight);
    }, to + columns_.first, columns_.size(), RowSource<Value>{above + columns_.first},
       RowSource<Value>{below + columns_.first});
  }

  const Value* mixedRow(Image<const T> src, int32_t i) {
    if (held_[i % 2] != i) {
      mixColumns<Mix{true, Mix::getsBits}>(src.row(i), row_[i % 2]);
      held_[i % 2] = i;
    }
    return row_[i % 2];
  }

  // The inner columns.
  template <Mix mix>
  void mixColumns(const T* row, Value* to) const {
    int32_t i = columns_.first;
    if constexpr (sizeof(T) == 1)
      for (; i < planned_; i += M::columnsAtOnce)
        M::template mixPlanned<mix>(row, index_ + i, weights_ + i, to + i);
    for (; i + M::columnsAtOnce <= columns_.end; i += M::columnsAtOnce)
      M::template mixColumns<mix>(row, index_ + i, weights_ + i, to + i);
    for (; i < columns_.end; ++i)
      to[i] = M::template one<mix>(loadOne(row + index_[i]), loadOne(row + index_[i] + 1), weights_[i]);
  }

  const VolumeAxis x_, y_, z_;
  Span columns_, rows_;
  int32_t* index_;
  int32_t planned_;       // the inner columns before it are
  Weight* weights_;
  Value* row_[2];         // rows of the source with the columns of the result
  int32_t held_[2];       // which
  Value* made_;           // a row on its way through writeRow
};

}  // namespace vek
