// Super-sampling of a tile: the mean of the source area under each destination pixel.
#pragma once

#include "frame/image.h"
#include "frame/memory.h"
#include "frame/spec.h"
#include "resize/area_sums.h"
#include "resize/halved.h"
#include "resize/marks.h"
#include "sampling/float_rows.h"

namespace vek {

// How the products of a single pixel are added. With `firstLast` the first of three is the last.
enum class PairOrder { ascending, firstLast, twoPairs, blocks };

inline double toDouble(float a) { return a; }
inline float toFloat(double a) { return (float)a; }

// The sum of `count` products: sum(first, end) adds some of them.
template <class F>
VEK_INLINE auto sumInPieces(int32_t count, F sum) {
  decltype(toDouble(sum(0, 0))) total = {};
  for (int32_t k = 0; k < count; k += tapsInSingle) {
    const auto piece = sum(k, std::min(k + tapsInSingle, count));
    if (count <= tapsInSingle) return piece;
    total = total + toDouble(piece);
  }
  return toFloat(total);
}

// The sums of a row for `width` positions from `begin` on.
template <int Channels>
class RowSums {
 public:
  // Where only the width changes, the table rules, but for halves and quarters of pixels, which are exact.
  RowSums(const Coverage& x, int32_t begin, int32_t width, bool onlyWidth, bool areFinite)
      : x_(x), begin_(begin), width_(width), areFinite_(areFinite),
        periods_(onlyWidth && 4 % x.dstPeriod != 0 ? nullptr : periodSums<Channels>(x)) {
    PairOrder order = PairOrder::ascending;
    if (periods_ && x.dstPeriod > 2)
      order = x.pairs == 4 ? PairOrder::twoPairs : Channels > 1 ? PairOrder::firstLast : PairOrder::ascending;
    else if (!periods_ && Channels == 1)
      order = x.pairs >= 8 ? PairOrder::blocks
              : x.pairs == 4 && !onlyWidth ? PairOrder::twoPairs : PairOrder::ascending;
    sum_ = inOrder(order);
    if (!periods_ && x.isScaled()) joinPeriods();
  }

  RowSums(const RowSums&) = delete;  // it points into itself

  // `row` holds the covered source pixels, and takes the sums.
  void operator()(float* row) const {
    const int32_t first = x_.first(begin_), end = begin_ + width_;
    int32_t period = begin_ / x_.dstPeriod, phase = begin_ % x_.dstPeriod;
    for (int32_t i = begin_; i < end; phase = 0) {
      const float* const pixels = row + ((ptrdiff_t)period * x_.srcPeriod - first) * Channels;
      float* const sums = row + (ptrdiff_t)(i - begin_) * Channels;
      const int32_t whole = periods_ && phase == 0 ? (end - i) / x_.dstPeriod : 0;
      const int32_t count = whole > 0 ? whole * x_.dstPeriod : std::min(end - i, x_.dstPeriod - phase);
      if (whole > 0) periods_(pixels, whole, sums);
      else (this->*sum_)(pixels, phase, count, sums);
      period += std::max(whole, 1);
      i += count;
    }
  }

 private:
  using Pixel = std::conditional_t<Channels == 1, float, Lanes<float, 4>>;

  static Pixel loadPixel(const float* from) {
    if constexpr (Channels == 1) return *from;
    else return load<4>(from);
  }
  static void putPixel(float* to, const Pixel& pixel) {
    if constexpr (Channels == 1) *to = pixel;
    else storeExactly<Channels>(to, pixel);
  }

  // Several short periods become a longer one.
  void joinPeriods() {
    const int32_t entries = entries_, count = std::min(mostJoined / entries, width_ / x_.dstPeriod);
    if (count < 2) return;
    for (int32_t i = 0; i < count; ++i)
      for (int32_t k = 0; k < entries; ++k) {
        index_[i * entries + k] = x_.index[k] + i * x_.srcPeriod;
        weights_[i * entries + k] = x_.weights[k];
      }
    x_ = {count * x_.srcPeriod, count * x_.dstPeriod, x_.pairs, index_, weights_};
  }

  using SumPositions = void (RowSums::*)(const float* period, int32_t phase, int32_t count, float* sums) const;

  SumPositions inOrder(PairOrder order) const {
    using enum PairOrder;
    if (x_.pairs == 2) return &RowSums::sumPositions<2, ascending>;
    if (order == blocks || x_.pairs > tapsInSingle) return &RowSums::sumPositions<0, blocks>;  // or in pieces
    if (order == twoPairs) return &RowSums::sumPositions<4, twoPairs>;
    if (x_.pairs != 3) return &RowSums::sumPositions<0, ascending>;
    return order == firstLast ? &RowSums::sumPositions<3, firstLast> : &RowSums::sumPositions<3, ascending>;
  }

  // So many positions of a period, from `phase` on. `Pairs` is their number where the compiler knows it.
  template <int Pairs, PairOrder order>
  void sumPositions(const float* period, int32_t phase, int32_t count, float* sums) const {
    const int32_t pairs = Pairs ? Pairs : x_.pairs, entry = phase * pairs;
    const int32_t* index = x_.index + entry;
    const float* weights = x_.weights + entry;
    // Of more than two pairs, four at a time may multiply pixels by 0 that a position doesn't cover.
    if (Channels == 1 && order != PairOrder::blocks && (Pairs == 2 || areFinite_))
      for (; count > 4; count -= 4, index += 4 * pairs, weights += 4 * pairs, sums += 4)
        store(sums, sumFour<Pairs, order>(period, index, weights, pairs));
    for (; count > 0; --count, index += pairs, weights += pairs, sums += Channels)
      putPixel(sums, sumOne<Pairs, order>(period, index, weights, pairs));
  }

  // Four neighbouring positions of one channel, with another behind them: loads go on into its pairs.
  template <int Pairs, PairOrder order>
  VEK_INLINE static Lanes<float, 4> sumFour(const float* period, const int32_t* index, const float* weights,
                                            int32_t pairs) {
    using V = Lanes<float, 4>;
    if constexpr (Pairs == 2) {
      const auto products = [=](int k) __attribute__((always_inline)) {
        return V{loadPairs(period + index[k], period + index[k + 2])} * load<4>(weights + k);
      };
      return {sumPairs(products(0).v, products(4).v)};
    }
    V sum{};
    for (int32_t k = 0; k < pairs; k += 4) {
      V p[4];
      VEK_UNROLL for (int i = 0; i < 4; ++i)
        p[i] = load<4>(period + index[i * pairs] + k) * load<4>(weights + i * pairs + k);
      transpose(p);
      if constexpr (order == PairOrder::twoPairs) return (p[0] + p[1]) + (p[2] + p[3]);
      sum += p[0];
      if (k + 1 < pairs) sum += p[1];
      if (k + 2 < pairs) sum += p[2];
      if (k + 3 < pairs) sum += p[3];
    }
    return sum;
  }

  template <int Pairs, PairOrder order>
  VEK_INLINE Pixel sumOne(const float* period, const int32_t* index, const float* weights, int32_t pairs) const {
    const auto product = [=](int k) __attribute__((always_inline)) {
      return loadPixel(period + index[k] * Channels) * weights[k];
    };
    if constexpr (order == PairOrder::firstLast) return (product(1) + product(2)) + product(0);
    if constexpr (order == PairOrder::twoPairs) return (product(0) + product(1)) + (product(2) + product(3));
    const auto sum = [=, this](int32_t k, int32_t end) __attribute__((always_inline)) {
      if constexpr (Channels == 1 && order == PairOrder::blocks)
        return sumBlocks(period, index + k, weights + k, end - k, -((index - x_.index) % entries_ + k) & 3);
      Pixel sum = product(k);
      while (++k < end) sum = sum + product(k);
      return sum;
    };
    if constexpr (order == PairOrder::blocks) return sumInPieces(pairs, sum);
    else return sum(0, pairs);
  }

  // Eight of n products at a time, after the `lead` that come before a multiple of four in the table.
  static float sumBlocks(const float* period, const int32_t* index, const float* weights, int32_t n, int lead) {
    const int32_t end = n < lead + 8 ? 0 : n - (n - lead) % 8;
    float sum = 0;
    int32_t k = 0;
    const auto addSingle = [&](int32_t to) {
      for (; k < to; ++k) sum += period[index[k]] * weights[k];
    };
    if (end > 0) {
      addSingle(lead);
      __m128 low = _mm_set_ss(sum), high = _mm_setzero_ps();
      const auto products = [&](int32_t k) {
        const int32_t* const i = index + k;
        const __m128 pixels = i[3] - i[0] == 3 ? _mm_loadu_ps(period + i[0])
                                               : _mm_setr_ps(period[i[0]], period[i[1]], period[i[2]], period[i[3]]);
        return _mm_mul_ps(pixels, _mm_loadu_ps(weights + k));
      };
      for (; k < end; k += 8) {
        low = _mm_add_ps(low, products(k));
        high = _mm_add_ps(high, products(k + 4));
      }
      sum = _mm_cvtss_f32(sumOfFour(_mm_add_ps(low, high)));
    }
    addSingle(n);
    return sum;
  }

  static constexpr int32_t mostJoined = 256;  // pairs

  Coverage x_;
  const int32_t begin_, width_;
  const int32_t entries_ = x_.dstPeriod * x_.pairs;  // of the table as it was given
  const bool areFinite_;
  const SumPeriods periods_;
  SumPositions sum_;
  int32_t index_[mostJoined];
  float weights_[mostJoined];
};

template <bool inPieces, class T>
[[gnu::noinline]] void addSomeRows(Image<const T> src, const int32_t* index, const float* weights, int32_t count,
                                   size_t length, float* out) {
  constexpr int N = 16;
  const auto total = [=](auto sum) __attribute__((always_inline)) {
    if constexpr (inPieces) return sumInPieces(count, sum);
    else return sum(0, count);
  };
  const auto sums = [&]<int n>(size_t i) __attribute__((always_inline)) {
    store(out + i, total([=](int32_t k, int32_t end) __attribute__((always_inline)) {
      Lanes<float, n> sum = loadAs<n, float>(src.row(index[k]) + i) * weights[k] + 0.0f;  // no -0
      while (++k < end) sum += loadAs<n, float>(src.row(index[k]) + i) * weights[k];
      return sum;
    }));
  };
  size_t i = 0;
  for (; i + N <= length; i += N) sums.template operator()<N>(i);
  if (i < length && length >= N) {
    sums.template operator()<N>(length - N);
  } else {
    for (; i < length; ++i)
      out[i] = total([=](int32_t k, int32_t end) __attribute__((always_inline)) {
        float sum = (float)loadOne(src.row(index[k]) + i) * weights[k] + 0.0f;
        while (++k < end) sum += (float)loadOne(src.row(index[k]) + i) * weights[k];
        return sum;
      });
  }
}

// out[i] = the sum of weights[k] * (row index[k])[i], where weights of 0 leave their rows alone.
template <class T>
void addRows(Image<const T> src, const int32_t* index, const float* weights, int32_t count, size_t length, float* out) {
  const Span some = weighted(weights, count);
  const auto add = some.size() <= tapsInSingle ? addSomeRows<false, T> : addSomeRows<true, T>;
  add(src, index + some.first, weights + some.first, some.size(), length, out);
}

// A float that counts as one so much smaller.
struct SmallerFloat {
  float value;
  operator float() const { return value * muchSmaller; }
};
template <int N, class W>
VEK_INLINE Lanes<W, N> loadAs(const SmallerFloat* from) { return load<N>(&from->value) * muchSmaller; }

// The tile at `offset`. `src` is the whole source; the work buffer has room for the covered pixels of a row in floats,
// and 32 bytes. Floats may count as smaller ones.
template <class T, int Channels>
[[gnu::noinline]] void averageAreas(Image<const T> src, Image<T> dst, const Coverage& x, const Coverage& y,
                                    VekImagePoint offset, VekImageSize size, WorkBuffer work, bool areSmaller = false) {
  const int32_t first = x.first(offset.x);
  const size_t covered = (size_t)(x.last(offset.x + size.width - 1) - first + 1) * Channels;
  const size_t length = (size_t)size.width * Channels;
  if (!x.isScaled() && !y.isScaled()) {
    for (int32_t i = 0; i < size.height; ++i)
      copyBytes(src.row((ptrdiff_t)offset.y + i) + (size_t)first * Channels, dst.row(i), length * sizeof(T));
    return;
  }
  const auto isTwoToOne = [](const Coverage& axis) { return axis.srcPeriod == 2 && axis.dstPeriod == 1; };
  if (isTwoToOne(x) && isTwoToOne(y) && roundsAsHalved<T>() && !areSmaller) {
    for (int32_t i = 0; i < size.height; ++i) {
      const ptrdiff_t top = 2 * ((ptrdiff_t)offset.y + i), left = (ptrdiff_t)first * Channels;
      halveRow<T, Channels>(src.row(top) + left, src.row(top + 1) + left, dst.row(i), length);
    }
    return;
  }
  float* const row = work.take<float>(covered + 4, 16);
  std::fill_n(row + covered, 4, 0.0f);  // loads of whole registers go so far
  const float scale = ((float)x.dstPeriod / (float)x.srcPeriod) * ((float)y.dstPeriod / (float)y.srcPeriod);
  const RowSums<Channels> sumColumns(x, offset.x, size.width, !y.isScaled(), !std::is_same_v<T, float>);
  for (int32_t i = 0; i < size.height; ++i) {
    const int32_t position = offset.y + i, entry = position % y.dstPeriod * y.pairs;
    const Image<const T> period = src.from(first, position / y.dstPeriod * y.srcPeriod, Channels);
    const auto add = [&](auto src) { addRows(src, y.index + entry, y.weights + entry, y.pairs, covered, row); };
    if (std::is_same_v<T, float> && areSmaller) add(asImageOf<SmallerFloat>(period));
    else add(period);
    if (x.isScaled()) sumColumns(row);
    storeRow(dst.row(i), length, [=](size_t i) { return load<4>(row + i) * scale; });
  }
}

}  // namespace vek
