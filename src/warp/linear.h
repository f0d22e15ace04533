// Between the four pixels around a point.
#pragma once

#include <algorithm>
#include <bit>

#include "frame/rows.h"
#include "sampling/neighbours.h"
#include "warp/geometry.h"
#include "warp/sampler.h"

namespace vek {

// a + (b - a) * fraction, in the fraction's type. Integers are subtracted as such: that is exact either way.
template <class V, class W>
VEK_INLINE W partWay(const V& a, const V& b, const W& fraction) {
  if constexpr (std::is_same_v<V, W>) return a + (b - a) * fraction;
  else return toFloat(a) + toFloat(b - a) * fraction;
}

// The orders of sums.
struct ColumnsFirst {
  template <class V, class W>
  VEK_INLINE static W of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    return partWay(partWay(topLeft, bottomLeft, fy), partWay(topRight, bottomRight, fy), fx);
  }
};
struct RowsFirst {
  template <class V, class W>
  VEK_INLINE static W of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    return ColumnsFirst::of(topLeft, bottomLeft, topRight, bottomRight, fy, fx);
  }
};

// Neighbouring pixels of one row, and nothing beside them: one such pair of three or four channels ...
template <class T, int channels>
struct Neighbours {
  Lanes<Minuend<T>, 4> left, right;

  explicit Neighbours(const uint8_t* from) {
    const auto four = [=](int element) {
      const auto elements = load<4>(reinterpret_cast<const T*>(from) + element);
      if constexpr (sizeof(T) == 4) return elements;
      else return bitsAs<int32_t>(widen32(elements));
    };
    left = four(0);
    if constexpr (channels == 4) right = four(4);
    else right = rotated(four(2));
  }
};

// ... or four pairs of one channel.
template <class T>
struct Neighbours<T, 1> {
  Lanes<Minuend<T>, 4> left, right;

  Neighbours(const uint8_t* from, const int32_t offset[4]) {
    const auto at = [=](int i) { return reinterpret_cast<const T*>(from + offset[i]); };
    loadNeighbours(at(0), at(1), at(2), at(3), left, right);
  }
};

// --- Places of points -----------------------------------------------------------------------------------------

// The pixels before four points, within limits, and how far the points lie behind them.
template <class P, class F>
VEK_INLINE Lanes<int32_t, 4> placeBefore(const Lanes<P, 4>& at, int32_t low, int32_t high, F* fraction) {
  const auto index = limited(truncateToInt(at), low, high);
  if constexpr (std::is_same_v<P, float>) store(fraction, at - toFloat(index));
  else if constexpr (std::is_same_v<F, double>) store(fraction, at - toDouble(index));
  else store(fraction, toFloat(at - toDouble(index)));
  return index;
}

// The pixels before a block of points, which have others beside and below them, and how far the points lie behind them.
// A point on the last pixel lies a whole pixel behind the one before, if there is one. All places are found before the
// first pixel is made: they take a processor that long that it would not get to the next pixels in the meantime. Points
// behind the last were read from memory that holds anything; their places are limited all the same.
template <int pixelSize, class F>
struct Cells {
  const uint8_t *top, *bottom;  // two rows, or one where the bounds hold no other
  int32_t offset[pointBlock];
  F fx[pointBlock], fy[pointBlock];

  // read(p) gives four points, of which `p` is the first.
  template <class P, class R>
  VEK_INLINE Cells(const SampledImage& src, const P* x, const P* y, int count, R read) {
    const Bounds b = src.bounds;
    const auto stride = (int32_t)src.pixels.stride;
    top = src.pixels.data;
    bottom = b.y0 < b.y1 ? top + stride : top;
    const auto place = [=](const P* p, int32_t low, int32_t high, F* fraction) __attribute__((always_inline)) {
      return placeBefore(read(p), low, std::max(high - 1, low), fraction);
    };
    for (int i = 0; i < count; i += 4) {
      const auto column = place(x + i, b.x0, b.x1, fx + i), row = place(y + i, b.y0, b.y1, fy + i);
      store(offset + i, row * stride + column * pixelSize);
    }
    fetchAhead<pixelSize>(src, offset, count, top, bottom);
  }
};

// Points as they are, and as those between pixels of type T are read.
inline constexpr auto readPoints = [](const auto* p) { return load<4>(p); };
template <class T>
inline constexpr auto readPointsOf = [](const double* p) {
  if constexpr (sizeof(T) == 1) return toFloat(load<4>(p));
  else return load<4>(p);
};

// The pixels on both sides of a point, which may lie beyond the bounds.
struct EdgePlace {
  Lanes<int32_t, 4> before, after;
  Lanes<double, 4> fraction;
};

// Pixels beyond are the nearest within the bounds.
VEK_INLINE EdgePlace clampedPlace(const double* p, int32_t low, int32_t high) {
  const auto at = limited(load<4>(p), low - 1, high);
  const auto index = truncateToInt(at);
  return {max(index, low), min(index + 1, high), max(at - toDouble(index), 0.0)};
}

VEK_INLINE EdgePlace borderedPlace(const double* p, int32_t low, int32_t high) {
  const auto at = limited(load<4>(p), low - 2, high + 1);
  const auto floor = toWhole<_MM_FROUND_TO_NEG_INF>(at);
  const auto index = truncateToInt(floor);
  return {index, index + 1, at - floor};
}

// --- Samplers -------------------------------------------------------------------------------------------------

// Where a float is huge, a + (b - a) * 1 is not b. So a point on the last column or row, a whole pixel behind the one
// before, gets its pixel by itself. `top` and `bottom` are the pixels before it.
template <int channels, class F>
VEK_INLINE void sampleLastPixel(const uint8_t* top, const uint8_t* bottom, F fx, F fy, F* to) {
  const F fraction = fx == 1 ? fy : fx;
  const F* const b = reinterpret_cast<const F*>(bottom) + channels;
  const F* const a = fx == 1 ? reinterpret_cast<const F*>(top) + channels : b - channels;
  if (fraction == 1) {
    std::memcpy((void*)to, (const void*)b, channels * sizeof(F));
  } else if constexpr (channels > 1 && sizeof(F) == 4) {
    const auto first = loadPixel<F, channels>(a), fractions = broadcast<4>(fraction);
    const auto pixel = select(fractions == 0, first, partWay(first, loadPixel<F, channels>(b), fractions));
    if constexpr (channels == 4) store(to, pixel);
    else storeThree(to, pixel);
  } else {
    for (int c = 0; c < channels; ++c) {
      const F first = loadOne(a + c), between = partWay(first, loadOne(b + c), fraction);
      storeOne(to + c, fraction == 0 ? first : between);
    }
  }
}

// Whether a point may lie there, of those on a line the farthest. (Remaps look at each.)
inline bool isOnLast(double at, int32_t last) { return at > last - 1e-7; }  // which is 1 behind as a float

// Which points of a block lie so far behind the pixel before, as bits: by any of the fractions.
template <class... F>
VEK_INLINE uint64_t pointsAt(int count, int fraction, const F*... fractions) {
  uint64_t points = 0;
  for (int i = 0; i < count; i += 16) points |= (uint64_t)laneBits((... | (load<16>(fractions + i) == fraction))) << i;
  return points & allPoints(count);
}
VEK_INLINE void forEachPoint(uint64_t points, auto f) {
  for (; points != 0; points &= points - 1) f(std::countr_zero(points));
}

// Makes the pixels of all points by makeAll(), and with `toLast` those on the last column or row by themselves.
template <bool toLast, int channels, int pixelSize, class F>
VEK_INLINE void makePixels(const Cells<pixelSize, F>& cells, int count, void* dst, auto makeAll) {
  if constexpr (!toLast) return makeAll();
  const uint64_t last = pointsAt(count, 1, cells.fx, cells.fy);
  if (last == 0) return makeAll();  // by itself, four channels take up to a quarter less time
  if (last != allPoints(count)) makeAll();
  forEachPoint(last, [&](int i) __attribute__((always_inline)) {
    sampleLastPixel<channels>(cells.top + cells.offset[i], cells.bottom + cells.offset[i], cells.fx[i], cells.fy[i],
                              static_cast<F*>(dst) + i * channels);
  });
}

// Where four points have their pixels in a row.
struct RowOffsets {
  const uint8_t* from;
  const int32_t* offset;
};

// Four points between pixels of two rows. select(pair, k) may change the pixels of point k, or of all points of one
// channel.
template <class T, int channels, class Order, class F>
VEK_INLINE void linearFour(const RowOffsets& top, const RowOffsets& bottom, const Lanes<float, 4>& fx,
                           const Lanes<float, 4>& fy, F select, void* to) {
  if constexpr (channels == 1) {
    Neighbours<T, 1> high(top.from, top.offset), low(bottom.from, bottom.offset);
    select(high, std::integral_constant<int, 0>());
    select(low, std::integral_constant<int, 0>());
    storeSingles<T>(to, Order::of(high.left, high.right, low.left, low.right, fx, fy));
  } else {
    const auto pixel = [&]<int k>(std::integral_constant<int, k> point) __attribute__((always_inline)) {
      Neighbours<T, channels> high(top.from + top.offset[k]), low(bottom.from + bottom.offset[k]);
      select(high, point);
      select(low, point);
      return Order::of(high.left, high.right, low.left, low.right, lane<k>(fx), lane<k>(fy));
    };
    storeRounded<T, channels>(to, {{pixel(std::integral_constant<int, 0>()), pixel(std::integral_constant<int, 1>())},
                                  {pixel(std::integral_constant<int, 2>()), pixel(std::integral_constant<int, 3>())}});
  }
}

template <class T, int channels, class Order, class F>
VEK_INLINE void linearPixels(const Cells<channels * sizeof(T), float>& cells, int count, void* dst, F select) {
  sampleFours<channels * sizeof(T)>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    linearFour<T, channels, Order>({cells.top, cells.offset + i}, {cells.bottom, cells.offset + i},
                                   load<4>(cells.fx + i), load<4>(cells.fy + i), select, to);
  });
}

template <class T, int channels, class Order, bool toLast = false>
void sampleLinear(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  if constexpr (sizeof(T) == 8) {
    const Cells<channels * sizeof(T), double> cells(src, x, y, count, readPoints);
    makePixels<toLast, channels>(cells, count, dst, [&]() __attribute__((always_inline)) {
      double* to = static_cast<double*>(dst);
      for (int i = 0; i < count; ++i, to += channels) {
        const auto make = [&]<int N>(int c, std::integral_constant<int, N>) __attribute__((always_inline)) {
          const auto tap = [&](const uint8_t* row, int element) __attribute__((always_inline)) {
            return load<N>(reinterpret_cast<const double*>(row + cells.offset[i]) + element);
          };
          store(to + c, Order::of(tap(cells.top, c), tap(cells.top, channels + c), tap(cells.bottom, c),
                                  tap(cells.bottom, channels + c), broadcast<N>(cells.fx[i]),
                                  broadcast<N>(cells.fy[i])));
        };
        constexpr std::integral_constant<int, 1> one;
        constexpr std::integral_constant<int, 2> two;
        if constexpr (channels > 1) make(0, two);
        if constexpr (channels == 4) make(2, two);
        else make(channels - 1, one);
      }
    });
  } else {
    const Cells<channels * sizeof(T), float> cells(src, x, y, count, readPointsOf<T>);
    makePixels<toLast, channels>(cells, count, dst, [&]() __attribute__((always_inline)) {
      linearPixels<T, channels, Order>(cells, count, dst, [](auto&, auto) {});
    });
  }
}

// The same for points on a line.
template <class T, int channels, class Order = ColumnsFirst>
void sampleLinearInner(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  const auto reach = [=](const double* p, int32_t last) {
    return isOnLast(std::max(loadOne(p), loadOne(p + count - 1)), last);
  };
  if constexpr (std::is_floating_point_v<T> && !requires { Order::isWeighted; })
    if (reach(x, src.bounds.x1) || reach(y, src.bounds.y1))
      return sampleLinear<T, channels, Order, true>(src, x, y, count, dst);
  sampleLinear<T, channels, Order>(src, x, y, count, dst);
}

// Pixels beyond the bounds are the outermost within. They are read like inner ones, and where both are the same one it
// stands for the other.
template <class T, int channels>
void sampleLinearClamped(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Bounds b = src.bounds;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  int32_t offset[2][pointBlock];
  float fx[pointBlock], fy[pointBlock];
  int32_t isBehind[pointBlock], isBefore[pointBlock];
  for (int i = 0; i < count; i += 4) {
    const EdgePlace column = clampedPlace(x + i, b.x0, b.x1), row = clampedPlace(y + i, b.y0, b.y1);
    const auto base = min(column.before, b.x1 - 1), inRow = base * pixelSize;
    store(offset[0] + i, row.before * stride + inRow);
    store(offset[1] + i, row.after * stride + inRow);
    store(fx + i, toFloat(column.fraction));
    store(fy + i, toFloat(row.fraction));
    store(isBehind + i, column.before > base);
    store(isBefore + i, column.after == column.before);
  }
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const auto clamp = [&]<int k>(auto& pair, std::integral_constant<int, k>) __attribute__((always_inline)) {
      const auto mask = [i](const int32_t* m) __attribute__((always_inline)) {
        const auto all = load<4>(m + i);
        return channels == 1 ? all : lane<k>(all);
      };
      pair.left = select(mask(isBehind), pair.right, pair.left);
      pair.right = select(mask(isBefore), pair.left, pair.right);
    };
    linearFour<T, channels, ColumnsFirst>({src.pixels.data, offset[0] + i}, {src.pixels.data, offset[1] + i},
                                          load<4>(fx + i), load<4>(fy + i), clamp, to);
  });
}

template <class T, int channels, bool hasBorder>
void sampleLinearEdge(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Bounds b = src.bounds;
  const auto place = hasBorder ? borderedPlace : clampedPlace;
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4) {
    const EdgePlace column = place(x + i, b.x0, b.x1), row = place(y + i, b.y0, b.y1);
    int32_t columns[2][4], rows[2][4];
    double fx[4], fy[4];
    store(columns[0], column.before);
    store(columns[1], column.after);
    store(rows[0], row.before);
    store(rows[1], row.after);
    store(fx, column.fraction);
    store(fy, row.fraction);
    for (int k = 0; k < 4 && i + k < count; ++k, to += pixelSize) {
      const auto pixel = [&](int right, int below) -> const void* {
        const int32_t c = columns[right][k], r = rows[below][k];
        if (hasBorder && (c < b.x0 || c > b.x1 || r < b.y0 || r > b.y1)) return src.border;
        return src.pixels.row(r) + c * pixelSize;
      };
      if constexpr (sizeof(T) == 8) {
        double taps[4][channels], result[channels];
        for (int t = 0; t < 4; ++t) std::memcpy(taps[t], pixel(t & 1, t >> 1), pixelSize);
        for (int c = 0; c < channels; ++c)
          result[c] = ColumnsFirst::of(taps[0][c], taps[1][c], taps[2][c], taps[3][c], fx[k], fy[k]);
        std::memcpy(to, result, pixelSize);
      } else {
        const auto tap = [&](int right, int below) { return loadPixel<T, channels>(pixel(right, below)); };
        storePixel<T, channels>(to, ColumnsFirst::of(tap(0, 0), tap(1, 0), tap(0, 1), tap(1, 1),
                                                     broadcast<4>((float)fx[k]), broadcast<4>((float)fy[k])));
      }
    }
  }
}

// Each row of the grid lies between two of the source, which are brought together first.
template <class T, int channels>
void sampleLinearGrid(const SampledImage& src, const double* x, int columns, const double* y, int rows,
                      Image<uint8_t> dst) {
  using W = std::conditional_t<sizeof(T) == 8, double, float>;
  constexpr int pixelSize = channels * sizeof(W), atOnce = sizeof(W) == 8 && channels == 1 ? 2 : 4;
  const Bounds b = src.bounds;
  int32_t column[pointBlock] = {}, row[pointBlock];
  W fx[pointBlock], fy[pointBlock];
  const auto place = [](const double* p, int count, int32_t low, int32_t high, int32_t* index, W* fraction) {
    for (int i = 0; i < count; i += 4) {
      const auto at = readPointsOf<T>(p + i);
      // Rounding may put the last point a little beside the last pixel.
      store(index + i, placeBefore(min(at, high), low, high - 1, fraction + i));
    }
  };
  // Callers know the last column of bytes as made of the source's last one alone.
  constexpr bool hasLast = sizeof(T) == 1;
  place(x, columns, b.x0, b.x1 + hasLast, column, fx);
  place(y, rows, b.y0, b.y1, row, fy);
  const int32_t first = std::min(column[0], column[columns - 1]), last = std::max(column[0], column[columns - 1]);
  for (int i = 0; i < columns; i += 4)
    store(column + i, (limited(load<4>(column + i), first, last) - first) * pixelSize);
  const int width = std::min(last + 1, b.x1) - first + 1;
  const bool reachesLast = isOnLast(std::max(x[0], x[columns - 1]), b.x1);
  const uint64_t whole = pointsAt(columns, 1, fx), onPixels = whole | pointsAt(columns, 0, fx);
  W between[(pointBlock + 4) * channels];
  const auto sourceRow = [&](int32_t r) {
    return RowSource<T>{reinterpret_cast<const T*>(src.pixels.row(r)) + (ptrdiff_t)first * channels};
  };
  // The source's last row is taken by itself, as sampleLastPixel() says.
  const auto makeRow = [&](int r, bool isLast) __attribute__((always_inline)) {
    const auto fraction = broadcast<atOnce>(fy[r]);
    if (isLast) std::memcpy((void*)between, (const void*)sourceRow(row[r] + 1).data, width * pixelSize);
    else mapRow<C1, atOnce>([=](const auto& high, const auto& low) __attribute__((always_inline)) {
      if constexpr (std::is_floating_point_v<T>) return partWay(high, low, fraction);
      else return partWay(bitsAs<int32_t>(widen32(high)), bitsAs<int32_t>(widen32(low)), fraction);
    }, between, (size_t)(width * channels), sourceRow(row[r]), sourceRow(row[r] + 1));
    // The pixel after the last one is this again.
    if constexpr (hasLast) std::copy_n(between + (width - 1) * channels, channels, between + width * channels);
    const auto* const from = reinterpret_cast<const uint8_t*>(between);
    if constexpr (sizeof(T) == 8) {
      double* to = reinterpret_cast<double*>(dst.row(r));
      for (int i = 0; i < columns; ++i, to += channels) {
        const double* const pixel = reinterpret_cast<const double*>(from + column[i]);
        for (int c = 0; c < channels; ++c) storeOne(to + c, partWay(pixel[c], pixel[channels + c], fx[i]));
      }
    } else {
      sampleFours<channels * sizeof(T)>(columns, dst.row(r), [&](int i, uint8_t* to) __attribute__((always_inline)) {
        const auto at = load<4>(fx + i);
        if constexpr (channels == 1) {
          const Neighbours<float, 1> pairs(from, column + i);
          storeSingles<T>(to, partWay(pairs.left, pairs.right, at));
        } else {
          const auto pixel = [&]<int k>(std::integral_constant<int, k>) __attribute__((always_inline)) {
            const Neighbours<float, channels> pair(from + column[i + k]);
            return partWay(pair.left, pair.right, lane<k>(at));
          };
          storeRounded<T, channels>(
              to, {{pixel(std::integral_constant<int, 0>()), pixel(std::integral_constant<int, 1>())},
                   {pixel(std::integral_constant<int, 2>()), pixel(std::integral_constant<int, 3>())}});
        }
      });
    }
  };
  for (int r = 0; r < rows; ++r) {
    if constexpr (std::is_floating_point_v<T>)
      if (reachesLast || isOnLast(y[r], b.y1)) {
        const bool isLast = fy[r] == 1;
        const uint64_t last = isLast ? onPixels : whole;
        if (last != allPoints(columns)) makeRow(r, isLast);
        const uint8_t* const top = src.pixels.from(first, row[r], pixelSize).data;
        forEachPoint(last, [&](int i) {
          sampleLastPixel<channels>(top + column[i], top + src.pixels.stride + column[i], fx[i], fy[r],
                                    reinterpret_cast<T*>(dst.row(r)) + i * channels);
        });
        continue;
      }
    makeRow(r, false);
  }
}

template <class T, int channels>
constexpr Sampler linearSampler() {
  if constexpr (sizeof(T) == 8) {
    return {sampleLinearInner<T, channels>, sampleLinearEdge<T, channels, false>, sampleLinearEdge<T, channels, true>,
            Steps::pairs, Steps::ones, 0, sampleLinearGrid<T, channels>};
  } else {
    constexpr Steps steps = channels == 1 ? Steps::fours : Steps::pairs;
    // Where no rounding to integers shows the last bits of points, edges have the quicker steps too.
    constexpr Steps edgeSteps = std::is_same_v<T, float> ? steps : Steps::ones;
    return {sampleLinearInner<T, channels>, sampleLinearClamped<T, channels>, sampleLinearEdge<T, channels, true>,
            steps, edgeSteps, 0, sampleLinearGrid<T, channels>};
  }
}

}  // namespace vek
