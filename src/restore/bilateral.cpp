// The bilateral filter. A few pixels of a row at a time: their distances in colour from a neighbour become weights, and
// the weighted neighbours are added up.
//
// Fixed for callers: the order in which neighbours are added, which depends on the radius (sumAround, sumGroups), and
// where halves go up and not to the even number (Place).
#include <algorithm>
#include <cmath>

#include "frame/accurate_sums.h"
#include "frame/bordered_rows.h"
#include "frame/displaced_spec.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "restore/bilateral_pixels.h"
#include "restore/bilateral_spec.h"

namespace vek {

namespace {

// --- Weights of pairs -------------------------------------------------------------------------------------------

// Two pixels weigh the same for each other. In small discs that is worked out once, for the upper or left one of them,
// and kept for the other: in a strip of columns, for as many rows as the disc reaches up. Only floats gain by it, whose
// weights are exponentials.
class PairWeights {
 public:
  static constexpr int32_t largestRadius = 4;

  explicit PairWeights(int32_t radius) : radius_(radius) {}

  // row(y) + distance(radius, dx, dy) has the weights of row y, from the strip's first column on, for the pixels that
  // lie dx to the right and dy below. Those for the next dx follow after `pitch`.
  float* row(int32_t y) { return memory_ + (y + radius_) % (radius_ + 1) * pairs[radius_] * pitch(radius_) + radius_; }
  static constexpr int32_t distance(int32_t radius, int32_t dx, int32_t dy) {
    return (middle[radius][dy] + dx) * pitch(radius);
  }
  static constexpr int32_t pitch(int32_t radius) { return room / (pairs[radius] * (radius + 1)) / 8 * 8; }

  int32_t stripWidth() const { return (pitch(radius_) - 2 * radius_) / 8 * 8; }

 private:
  // The half of the disc that begins with the pixel itself, row by row: how many there are, and which is in the middle.
  static constexpr int32_t pairs[5] = {1, 3, 7, 15, 25};
  static constexpr int32_t middle[5][5] = {{0}, {0, 2}, {0, 4, 6}, {0, 6, 11, 14}, {0, 8, 15, 21, 24}};
  static constexpr int32_t room = 10080;

  int32_t radius_;
  float memory_[room];
};

// Part of an image's rows: the columns from `first` to `end`.
template <class T>
struct Strip {
  BorderedRows<T>& source;
  int32_t radius;
  const float* tables;
  PairWeights* pairs;
  int32_t first, end;
};

// Fills in row y, for pairs with rows from `top` on. One pixel of each is in the strip, the other may lie beside it.
template <int channels, class T>
[[gnu::noinline, gnu::flatten]] void weighPairs(const Strip<T>& strip, int32_t y, int32_t top) {
  constexpr int N = pixelsAtOnce<T, channels>;
  using Pixels = PixelGroup<T, channels>;
  const int32_t r = strip.radius;
  const T* const here = strip.source[y];
  forEachRowOfDisc(r, [&](int32_t dy, int32_t reach) {
    if (dy < 0 || y + dy < top) return;
    const T* const there = strip.source[y + dy];
    for (int32_t dx = dy == 0 ? 0 : -reach; dx <= reach; ++dx) {
      float* const to = strip.pairs->row(y) + PairWeights::distance(r, dx, dy);
      const int32_t end = strip.end + std::max(-dx, 0);
      for (int32_t x = strip.first - std::max(dx, 0); x < end; x += N) {
        const ptrdiff_t start = std::min(x, end - N);
        const auto distance = Pixels::at(there + (start + dx) * channels).distance(Pixels::at(here + start * channels));
        store(to + (start - strip.first), weightsOf(distance, strip.tables));
      }
    }
  });
}

// --- Sums around pixels -----------------------------------------------------------------------------------------

// Weights by colour are those of pairs, or worked out for each pixel. `alone` does so for one pixel at a time: for
// floats with a variance below 0, and where a group of pixels would reach beyond the work buffer.
enum class Weighing { ofPairs, direct, alone };

// What is around a group of pixels in a row. `fixedRadius` is 1, 2, or 0 for any.
template <class T, int channels, Weighing weighing, int fixedRadius>
struct Surroundings {
  static constexpr int N = pixelsAtOnce<T, channels>;
  using Pixels = PixelGroup<T, channels>;
  using Sum = WeightedSum<channels, N>;

  static constexpr int32_t farthest = 8;  // rows that are looked up once and not for each group

  BorderedRows<T>& rows;
  int32_t y, radius, firstColumn;
  const float *intensity, *spatial;
  const T* near[2 * farthest + 1];
  const float* pairs[PairWeights::largestRadius + 1];  // of this row and those above
  ptrdiff_t column = 0;
  Pixels centre = {};

  Surroundings(const Strip<T>& strip, int32_t y)
      : rows(strip.source), y(y), radius(fixedRadius > 0 ? fixedRadius : strip.radius), firstColumn(strip.first),
        intensity(strip.tables), spatial(intensity + intensityEntries(elementType<T>, channels)) {
    const int32_t reach = std::min(radius, farthest);
    for (int32_t i = -reach; i <= reach; ++i) near[farthest + i] = rows[y + i];
    if constexpr (weighing == Weighing::ofPairs)
      for (int32_t i = 0; i <= radius; ++i) pairs[i] = strip.pairs->row(y - i);
  }

  VEK_INLINE const T* row(int32_t dy) const {
    if (weighing != Weighing::ofPairs && radius > farthest) [[unlikely]] return rows[y + dy];
    return near[farthest + dy];
  }
  VEK_INLINE void moveTo(int32_t x) {
    column = x;
    centre = read(near[farthest], 0);
  }
  VEK_INLINE Pixels read(const T* row, int32_t x) const {
    const T* const from = row + (column + x) * channels;
    return weighing == Weighing::alone ? Pixels::one(from) : Pixels::at(from);
  }

  // Where the pairs' weights are for the pixels at this distance, of which the upper or left ones have them.
  VEK_INLINE const float* placeOf(int32_t x, int32_t y) const {
    const int32_t r = fixedRadius > 0 ? fixedRadius : radius;
    const bool isFirst = y < 0 || (y == 0 && x < 0);
    return isFirst ? pairs[-y] + PairWeights::distance(r, -x, -y) + (column - firstColumn + x)
                   : pairs[0] + PairWeights::distance(r, x, y) + (column - firstColumn);
  }
  // By colour alone, of the pixels at this distance.
  VEK_INLINE auto weightOf(const Pixels& pixels, int32_t x, int32_t y) const {
    if constexpr (weighing == Weighing::ofPairs) {
      return load<N>(placeOf(x, y));
    } else if constexpr (weighing == Weighing::alone && std::is_same_v<T, float>) {
      return anyWeightsOf(pixels.distance(centre), intensity);
    } else {
      return weightsOf(pixels.distance(centre), intensity);
    }
  }
  VEK_INLINE static Sum weighted(const Lanes<float, N>& weight, const Pixels& pixels) {
    Sum sum = {weight, {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) sum.value[c] = weight * pixels.channel(c);
    return sum;
  }
  VEK_INLINE Sum itself() const {
    Sum sum = {broadcast<N>(1.0f), {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) sum.value[c] = centre.channel(c);
    return sum;
  }
  // A neighbour weighted by its colour.
  VEK_INLINE Sum at(int x, int y) const {
    const auto pixels = read(near[farthest + y], x);
    return weighted(weightOf(pixels, x, y), pixels);
  }
  // The same by distance, too, in a disc of radius 2.
  VEK_INLINE Sum near2(int x, int y) const {
    const auto pixels = read(near[farthest + y], x);
    const int square = x * x + y * y;
    return weighted(weightOf(pixels, x, y) * loadOne(spatial + (square == 4 ? 0 : square == 2 ? 1 : 2)), pixels);
  }

  // From radius 37 on, discs have too many floats for one sum. They are added up row by row.
  VEK_INLINE bool addsByRows() const {
    return std::is_same_v<T, float> && weighing != Weighing::ofPairs && 3 * radius * radius > mostAdditions;
  }

  VEK_INLINE Sum disc() const {
    Sum sum = {}, rowsAbove = {};
    const float* weight = spatial;
    forEachRowOfDisc(radius, [&](int32_t dy, int32_t reach) {
      if (addsByRows()) {
        rowsAbove = rowsAbove + sum;
        sum = Sum();
      }
      const T* const from = row(dy);
      const auto add = [&](int32_t x, const auto& weightByColour) {
        const auto pixels = read(from, x);
        sum = sum + weighted(weightByColour(pixels) * loadOne(weight++), pixels);
      };
      if constexpr (weighing == Weighing::ofPairs) {
        const auto addPairs = [&](int32_t first, int32_t end, ptrdiff_t step) {
          const float* place = placeOf(first, dy);
          for (int32_t x = first; x < end; ++x, place += step) add(x, [=](const Pixels&) { return load<N>(place); });
        };
        const int32_t pitch = PairWeights::pitch(radius), second = dy < 0 ? reach + 1 : dy == 0 ? 0 : -reach;
        if (dy <= 0) addPairs(-reach, second, 1 - pitch);
        if (dy >= 0) addPairs(second, reach + 1, pitch);
      } else {
        for (int32_t x = -reach; x <= reach; ++x) add(x, [&](const Pixels& pixels) { return weightOf(pixels, x, dy); });
      }
    });
    return addsByRows() ? rowsAbove + sum : sum;
  }
};

// Bytes round halves to the even number. At the sides and in small images halves go up, and sums have another order.
enum class Place { inner, side };

// `radius` is 1, 2, or 3 for all larger ones.
template <int radius, Place place, class T, int channels, Weighing weighing, int fixedRadius>
VEK_INLINE auto sumAround(const Surroundings<T, channels, weighing, fixedRadius>& s) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  const auto itself = s.itself();
  if constexpr (radius > 2) {
    return s.disc();
  } else if constexpr (radius == 1) {
    if constexpr (isFloat) {
      return loadOne(s.spatial) * (s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1)) + itself;
    } else if constexpr (place == Place::inner) {
      if constexpr (channels == 1) return s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1) + itself;
      else return s.at(-1, 0) + s.at(0, -1) + s.at(0, 1) + s.at(1, 0) + itself;
    } else if constexpr (channels == 1) {
      return itself + s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1);
    } else {
      const auto up = s.at(0, -1), left = s.at(-1, 0), right = s.at(1, 0), down = s.at(0, 1);
      auto sum = up + left + itself + right + down;
      sum.weight = up.weight + itself.weight + left.weight + right.weight + down.weight;
      return sum;
    }
  } else if constexpr (isFloat || (channels == 3 && place == Place::inner)) {
    // Ring by ring.
    const auto far = isFloat ? s.at(-2, 0) + s.at(2, 0) + s.at(0, -2) + s.at(0, 2)
                             : s.at(0, -2) + s.at(-2, 0) + s.at(2, 0) + s.at(0, 2);
    const auto next = isFloat ? s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1)
                              : s.at(-1, 0) + s.at(1, 0) + s.at(0, -1) + s.at(0, 1);
    const auto diagonal = s.at(-1, -1) + s.at(1, -1) + s.at(-1, 1) + s.at(1, 1);
    return loadOne(s.spatial) * far + loadOne(s.spatial + 2) * next + loadOne(s.spatial + 1) * diagonal + itself;
  } else if constexpr (place == Place::inner) {
    return s.near2(0, -2) + s.near2(-1, -1) + s.near2(0, -1) + s.near2(1, -1) + s.near2(-2, 0) + s.near2(-1, 0) +
           s.near2(1, 0) + s.near2(2, 0) + s.near2(-1, 1) + s.near2(0, 1) + s.near2(1, 1) + s.near2(0, 2) + itself;
  } else {
    return s.near2(0, -2) + s.near2(-2, 0) + s.near2(2, 0) + s.near2(0, 2) + s.near2(-1, -1) + s.near2(1, -1) +
           s.near2(-1, 1) + s.near2(1, 1) + itself + s.near2(0, -1) + s.near2(-1, 0) + s.near2(1, 0) + s.near2(0, 1);
  }
}

// Floats of three channels, for any radius: four neighbours at the same distance share a spatial weight and are added
// up first; the weights of the first of each four are added up alone, as are those of the others.
template <Weighing weighing>
VEK_INLINE WeightedSum<3, 4> sumGroups(const Surroundings<float, 3, weighing, 0>& s) {
  struct Neighbour {
    int32_t x, y;
  };
  const int32_t r = s.radius;
  WeightedSum<3, 4> total = s.itself();
  Lanes<float, 4> weight[4], value[3];
  const auto begin = [&] {
    VEK_UNROLL for (auto& w : weight) w = broadcast<4>(0.0f);
    VEK_UNROLL for (auto& v : value) v = broadcast<4>(-0.0f);
  };
  const auto finish = [&] {
    const auto sumOfWeights = (weight[0] + weight[1]) + (weight[2] + weight[3]);
    total = total + WeightedSum<3, 4>{sumOfWeights, {value[0], value[1], value[2]}};
  };
  const auto add = [&](const Neighbour (&group)[4], float spatial) {
    WeightedSum<3, 4> sum[4];
    VEK_UNROLL for (int i = 0; i < 4; ++i) {
      const auto pixels = s.read(s.row(group[i].y), group[i].x);
      sum[i] = s.weighted(s.weightOf(pixels, group[i].x, group[i].y) * spatial, pixels);
      weight[i] += sum[i].weight;
    }
    VEK_UNROLL for (int c = 0; c < 3; ++c)
      value[c] += (sum[0].value[c] + sum[1].value[c]) + (sum[2].value[c] + sum[3].value[c]);
  };

  const float* next = s.spatial;
  begin();
  for (int32_t d = r; d > 0; --d) {
    // Small discs have the neighbours above further back, and the weights of the nearest last.
    const Neighbour above = {0, -d}, left = {-d, 0}, right = {d, 0};
    const bool isSmall = r < 3;
    add({isSmall ? left : above, isSmall ? right : left, isSmall ? above : right, {0, d}},
        loadOne(isSmall && d < r ? s.spatial + 2 : next));
    if (!isSmall || d == r) ++next;
  }
  forEachRowOfDisc(r, [&](int32_t y, int32_t reach) {
    if (y <= -r || y >= 0) return;
    if (s.addsByRows()) {
      finish();
      begin();
    }
    for (int32_t x = reach; x > 0; --x) add({{-x, y}, {x, y}, {-x, -y}, {x, -y}}, loadOne(next++));
  });
  finish();
  return total;
}

// --- Rows -------------------------------------------------------------------------------------------------------

// The strip's pixels from `first` to `end` in row y.
template <int radius, Place place, int channels, Weighing weighing, class T>
[[gnu::noinline, gnu::flatten]] void filterPixels(const Strip<T>& strip, int32_t y, T* dst, int32_t first,
                                                  int32_t end) {
  constexpr int N = pixelsAtOnce<T, channels>, step = weighing == Weighing::alone ? 1 : N;
  Surroundings<T, channels, weighing, radius == 1 || radius == 2 ? radius : 0> s(strip, y);
  for (int32_t x = first; x < end; x += step) {
    const int32_t start = std::min(x, strip.end - step), count = std::min(step, end - x);
    s.moveTo(start);
    Lanes<std::conditional_t<std::is_same_v<T, float>, float, int32_t>, N> result[channels];
    // Sums of marks for no data are infinite.
    const auto orItself = [&](const Lanes<float, N>& mean, int c) {
      return select(magnitude(mean) == INFINITY, s.centre.channel(c), mean);
    };
    if constexpr (std::is_same_v<T, float> && channels == 3) {
      const auto sum = sumGroups(s);
      const auto inverse = broadcast<N>(1.0f) / sum.weight;
      VEK_UNROLL for (int c = 0; c < channels; ++c) result[c] = orItself(sum.value[c] * inverse, c);
    } else {
      const auto sum = sumAround<radius, place>(s);
      VEK_UNROLL for (int c = 0; c < channels; ++c) {
        auto mean = sum.value[c] / sum.weight;
        // Variances of 0 leave not even the pixel itself a weight.
        if constexpr (radius > 2) mean = select(sum.weight == 0.0f, s.centre.channel(c), mean);
        if constexpr (std::is_same_v<T, float>) result[c] = orItself(mean, c);
        else if constexpr (place == Place::inner) result[c] = roundToInt(mean);
        else result[c] = truncateToInt(mean + 0.5f);
      }
    }

    T* const to = dst + (ptrdiff_t)x * channels;
    if (start == x && count == N) {
      writeGroup(to, result);
    } else {
      T group[N * channels];
      writeGroup(group, result);
      std::memcpy((void*)to, group + (x - start) * channels, count * channels * sizeof(T));
    }
  }
}

template <class T>
using PixelFilter = void (*)(const Strip<T>& strip, int32_t y, T* dst, int32_t first, int32_t end);

template <Place place, int channels, Weighing weighing, class T>
PixelFilter<T> filterFor(int32_t radius) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  if constexpr (isFloat && channels == 3) return filterPixels<0, place, channels, weighing, T>;
  // Small discs of floats have weights of pairs.
  else if constexpr (isFloat && weighing == Weighing::direct) return filterPixels<3, place, channels, weighing, T>;
  else return radius == 1   ? filterPixels<1, place, channels, weighing, T>
              : radius == 2 ? filterPixels<2, place, channels, weighing, T>
                            : filterPixels<3, place, channels, weighing, T>;
}

// Columns whose pixels count as inner ones in these rows; in the others all do.
struct Inner {
  Span columns, rows;
};

template <class T>
Inner innerPixels(VekImageSize roi, int32_t r, const Border& border) {
  if (std::is_same_v<T, float>) return {{0, roi.width}, {0, roi.height}};
  const bool isSmall = 2 * r + 1 > std::min(roi.width, roi.height);
  if (roi.width < 16 || (isSmall && !border.isInMemory())) return {{0, 0}, {0, roi.height}};
  const auto made = [&](int side) { return border.isInMemory(side) ? 0 : r; };
  return {{made(vekBorderLeftFromMemory), roi.width - made(vekBorderRightFromMemory)},
          {made(vekBorderTopFromMemory), roi.height - made(vekBorderBottomFromMemory)}};
}

template <int channels, class T>
void filterRows(BorderedRows<T>& rows, int32_t keptRows, bool alone, Image<T> dst, VekImageSize roi, int32_t r,
                const float* tables, const Inner& inner) {
  constexpr int N = pixelsAtOnce<T, channels>;
  constexpr bool isFloat = std::is_same_v<T, float>;
  constexpr Place outer = isFloat ? Place::inner : Place::side;
  const bool ofPairs = isFloat && !alone && r <= PairWeights::largestRadius;
  const auto filterAlone = filterFor<outer, channels, Weighing::alone, T>(r);
  const auto filterSide = alone ? filterAlone : filterFor<outer, channels, Weighing::direct, T>(r);
  auto filter = alone ? filterAlone : filterFor<Place::inner, channels, Weighing::direct, T>(r);
  if constexpr (isFloat)
    if (ofPairs) filter = filterFor<Place::inner, channels, Weighing::ofPairs, T>(r);
  PairWeights pairs(ofPairs ? r : 1);
  const Strip<T> whole = {rows, r, tables, &pairs, 0, std::max(roi.width, N)};
  // The weights of pairs have room for one strip of columns. It goes down through all rows that are kept.
  const int32_t height = ofPairs ? keptRows - 2 * r : 1, width = ofPairs ? pairs.stripWidth() : roi.width;
  for (int32_t top = 0, bottom; top < roi.height; top = bottom) {
    bottom = std::min(roi.height - top, height) + top;
    rows[bottom - 1 + r];  // before anything is written, which may be the source
    const auto columns = [&](int32_t y) { return inner.rows.has(y) ? inner.columns : Span{0, roi.width}; };
    for (int32_t y = top; y < bottom; ++y) {
      const auto [first, end] = columns(y);
      if (first > 0) filterSide(whole, y, dst.row(y), 0, first);
      if (end < roi.width) filterSide(whole, y, dst.row(y), end, roi.width);
    }
    for (int32_t x = 0; x < roi.width; x += std::min(width, roi.width - x)) {
      Strip<T> strip = whole;
      strip.end = std::max(std::min(roi.width - x, width) + x, N);
      strip.first = std::min(x, strip.end - N);
      for (int32_t y = ofPairs ? top - r : top; y < bottom; ++y) {
        if constexpr (isFloat)
          if (ofPairs) weighPairs<channels>(strip, y, top);
        if (y < top) continue;
        const auto [first, end] = columns(y);
        filter(strip, y, dst.row(y), std::max(first, x), std::min(end, strip.end));
      }
    }
  }
}

template <class Layout, class T>
VekStatus filterBilateral(Image<const T> src, Image<T> dst, VekImageSize roi, VekBorderMode mode, const T* value,
                          const VekBilateralSpec* spec, void* workBuffer) {
  constexpr int channels = Layout::channels;
  if (Check check = Check()
                        .pointers(src.data, dst.data, spec, workBuffer)
                        .size(roi)
                        .require(isUsualBorder(mode), vekStatusBadBorderType))
    return check;
  const uint8_t* const found = findSpec(spec);
  if (found == nullptr) return vekStatusSpecMismatch;
  const auto header = readSpec<BilateralHeader>(found);
  if (header.tag != bilateralTag || header.kind != vekBilateralGaussian || header.distance != vekNormKindL1 ||
      header.type != elementType<T> || header.channels != channels)
    return vekStatusSpecMismatch;

  const int32_t r = header.radius;
  const auto* const tables = reinterpret_cast<const float*>(found + sizeof(BilateralHeader));
  const Border border = borderOf<Layout>(mode, value);
  const int64_t rowSize = ((int64_t)roi.width + 2 * r) * channels * (int)sizeof(T);
  WorkBuffer memory(workBuffer, BilateralSizes(roi, r, header.type, channels).buffer);
  // In narrow images a group of pixels reaches into the next row that is kept, and beyond the last one. Only for a few
  // of a single row there is no room.
  const int32_t beyond = std::max(pixelsAtOnce<T, channels> - roi.width, 0) * channels * (int)sizeof(T);
  const int64_t room = ((int64_t)memory.size() - beyond) / rowSize;
  const bool alone = room < 2 * r + 1 || (std::is_same_v<T, float> && loadOne(tables) > 0);
  const int32_t keptRows = (int32_t)std::clamp<int64_t>(room, 2 * r + 1, (int64_t)roi.height + 2 * r);
  BorderedRows<T> rows(src, roi, channels, {r, r, r, r}, border, memory, keptRows);
  const HiddenExceptions hidden;  // variances of 0 divide by 0
  filterRows<channels>(rows, keptRows, alone, dst, roi, r, tables, innerPixels<T>(roi, r, border));
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define FILTER_BILATERAL(type, layout)                                                                                 \
  VEK_EXPORT vekiFilterBilateralBorder_##type##_##layout##R(                                                           \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImageSize roi,            \
      VekBorderMode borderMode, const Element##type* borderValue, const VekBilateralSpec* spec, uint8_t* workBuffer) { \
    return filterBilateral<layout, Element##type>({src, srcStride}, {dst, dstStride}, roi, borderMode, borderValue,    \
                                                  spec, workBuffer);                                                   \
  }
FILTER_BILATERAL(8u, C1)
FILTER_BILATERAL(8u, C3)
FILTER_BILATERAL(32f, C1)
FILTER_BILATERAL(32f, C3)
