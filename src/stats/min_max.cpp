// The extremes of an image, also with their places.
#include "frame/exports.h"
#include "frame/rows.h"
#include "stats/extremes.h"
#include "stats/statistics.h"
#include "stats/sums.h"

namespace vek {

namespace {

// The value that gives way to any other: for floats, infinity.
template <class Keep, class T>
constexpr T weakest() {
  using Limits = std::numeric_limits<T>;
  constexpr bool smaller = std::is_same_v<Keep, Smaller>;
  if constexpr (Limits::has_infinity) return smaller ? Limits::infinity() : -Limits::infinity();
  else return smaller ? Limits::max() : Limits::min();
}

// --- Extremes that don't depend on the order -------------------------------------------------------------------------
// A float that is no number is passed over.

template <class Keep, class T, int Channels>
class Extreme {
 public:
  static constexpr int N = lanesAtOnce<T, Channels>;

  T values[Channels];
  int32_t rows[Channels] = {};  // the first in which each value was met

  Extreme() {
    std::fill_n(values, Channels, weakest<Keep, T>());
    for (auto& lanes : kept_) lanes = broadcast<N>(weakest<Keep, T>());
    std::copy_n(kept_, phases, seen_);
  }

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& x) {
    auto& kept = kept_[phase()];
    kept = Keep()(valid == N ? x : select(maskOfFirst<T, N>(valid), x, kept), kept);
  }

  // After row y. Few rows change anything.
  void endRow(int32_t y) {
    bool changed = false;
    for (int phase = 0; phase < phases; ++phase)
      changed |= anySet(bitsAs<SignedOf<T>>(kept_[phase]) ^ bitsAs<SignedOf<T>>(seen_[phase]));
    if (!changed) return;
    std::copy_n(kept_, phases, seen_);
    T now[Channels];
    std::copy_n(values, Channels, now);
    forEachLane<Channels>(kept_, [&](int c, T value) { now[c] = Keep()(value, now[c]); });
    for (int c = 0; c < Channels; ++c) {
      if (now[c] == values[c]) continue;
      values[c] = now[c];
      rows[c] = y;
    }
  }

  // Whether no further row can change the values of the first `colours` channels.
  bool isFinal(int colours) const {
    constexpr T strongest = weakest<std::conditional_t<std::is_same_v<Keep, Smaller>, Larger, Smaller>, T>();
    return std::all_of(values, values + colours, [](T value) { return value == strongest; });
  }

 private:
  static constexpr int phases = phasesOf<Channels>;
  Lanes<T, N> kept_[phases], seen_[phases];
};

// Several extremes in one pass.
template <class... E>
struct Together : E... {
  VEK_INLINE void operator()(auto phase, int valid, const auto& x) { (E::operator()(phase, valid, x), ...); }
};

template <class Layout, class T, class... Keep>
auto findExtremes(Image<const T> src, VekImageSize roi) {
  Together<Extreme<Keep, T, Layout::channels>...> extremes;
  constexpr int N = lanesAtOnce<T, Layout::channels>;
  for (int32_t y = 0; y < roi.height; ++y) {
    scanRow<N, Layout::channels, Layout::colours>(extremes, (size_t)roi.width * Layout::channels,
                                                  RowSource<T>{src.row(y)});
    (extremes.Extreme<Keep, T, Layout::channels>::endRow(y), ...);
    if ((... && extremes.Extreme<Keep, T, Layout::channels>::isFinal(Layout::colours))) break;
  }
  return extremes;
}

// --- Extremes of floats in a fixed order -----------------------------------------------------------------------------
// Lanes start from the largest finite numbers. The value that was kept gives way to one that equals it or is no number,
// and one that is no number to the next, so that the order decides what is left of these.

template <class Keep, int Channels>
class FloatExtreme {
 public:
  static constexpr int N = Channels == 3 ? 4 : 8;

  FloatExtreme() { for (auto& lanes : kept_) lanes = broadcast<N>(start); }

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<float, N>& x) {
    auto& kept = kept_[phase()];
    if constexpr (N == 4) {
      kept = Keep()(kept, valid == N ? x : select(maskOfFirst<float, N>(valid), x, broadcast<N>(start)));
    } else if (valid == N) {
      kept = Keep()(kept, x);
    } else {
      // The last elements go to the first lanes: four, then two, then one.
      if (valid & 4) kept.lo = Keep()(kept.lo, x.lo);
      float last[4];
      store(last, valid & 4 ? x.hi : x.lo);
      const auto keepLast = [&](float first, float second) {
        kept.lo = Keep()(kept.lo, Lanes<float, 4>{Vector<float>{first, second, start, start}});
      };
      if (valid & 2) keepLast(last[0], last[1]);
      if (valid & 1) keepLast(last[valid & 2], start);
    }
  }

  float value(int c) const {
    constexpr Keep keep;
    float x[phasesOf<Channels> * N];
    for (int phase = 0; phase < phasesOf<Channels>; ++phase) store(x + phase * N, kept_[phase]);
    if constexpr (Channels == 3) {
      constexpr int order[3][4] = {{3, 9, 6, 0}, {7, 1, 10, 4}, {11, 5, 2, 8}};
      const int* const o = order[c];
      return keep(keep(x[o[0]], x[o[1]]), keep(x[o[2]], x[o[3]]));
    } else {
      const auto pair = [&](int i) { return keep(x[i], x[i + 4]); };
      return Channels == 4 ? pair(c) : keep(keep(pair(1), pair(3)), keep(pair(0), pair(2)));
    }
  }

 private:
  static constexpr float start = std::is_same_v<Keep, Smaller> ? std::numeric_limits<float>::max()
                                                               : std::numeric_limits<float>::lowest();
  Lanes<float, N> kept_[phasesOf<Channels>];
};

// --- The operations --------------------------------------------------------------------------------------------------

template <class... Keep, class Layout, class T, class... R>
VekStatus extremes(Layout, Image<const T> src, VekImageSize roi, R*... result) {
  if (Check check = Check().pointers(src.data, result...).size(roi)) return check;
  constexpr int channels = Layout::channels;
  if constexpr (std::is_same_v<T, float>) {
    struct : Together<FloatExtreme<Keep, channels>...> { void endRow(size_t) {} } found;
    scanImageInOrder<Layout, channels == 3 ? 4 : 8>(found, roi, src);
    for (int c = 0; c < Layout::colours; ++c) ((result[c] = found.FloatExtreme<Keep, channels>::value(c)), ...);
  } else {
    const auto found = findExtremes<Layout, T, Keep...>(src, roi);
    (std::copy_n(found.Extreme<Keep, T, channels>::values, Layout::colours, result), ...);
  }
  return vekStatusOk;
}

template <class Keep, class Layout, class T>
VekStatus extremeWithPlace(Layout, Image<const T> src, VekImageSize roi, T* value, int32_t* column, int32_t* row) {
  if (Check check = Check().pointers(src.data, value, column, row).size(roi)) return check;
  const auto found = findExtremes<Layout, T, Keep>(src, roi);
  for (int c = 0; c < Layout::colours; ++c) {
    column[c] = row[c] = 0;
    value[c] = loadOne(src.data + c);
    if (value[c] != value[c]) continue;  // no number in the first pixel: nothing is less or more
    row[c] = found.rows[c];
    const T* x = src.row(row[c]) + c;
    while (column[c] + 1 < roi.width && loadOne(x) != found.values[c]) x += Layout::channels, ++column[c];
    value[c] = loadOne(x);
  }
  return vekStatusOk;
}

}  // namespace

template <class Layout, class T>
VekStatus findMinMax(Layout layout, Image<const T> src, VekImageSize roi, T* smallest, T* largest) {
  return extremes<Smaller, Larger>(layout, src, roi, smallest, largest);
}

}  // namespace vek

using namespace vek;

#define EXTREMES(name, type, layout, f, ...) \
  VEK_IN_IMAGE(veki##name##_##type##_##layout##R, const Pixel##type, layout, f, __VA_ARGS__)
#define MIN_MAX(type, layout)                                                                                     \
  template VekStatus vek::findMinMax(layout, Image<const Pixel##type>, VekImageSize, Pixel##type*, Pixel##type*); \
  EXTREMES(Min, type, layout, extremes<Smaller>, (Pixel##type*, smallest))                                        \
  EXTREMES(Max, type, layout, extremes<Larger>, (Pixel##type*, largest))                                          \
  EXTREMES(MinMax, type, layout, findMinMax, (Pixel##type*, smallest), (Pixel##type*, largest))                   \
  EXTREMES(MinIndx, type, layout, extremeWithPlace<Smaller>, (Pixel##type*, value), (int32_t*, column),           \
           (int32_t*, row))                                                                                       \
  EXTREMES(MaxIndx, type, layout, extremeWithPlace<Larger>, (Pixel##type*, value), (int32_t*, column),            \
           (int32_t*, row))
VEK_LAYOUTS(MIN_MAX, 8u)
VEK_LAYOUTS(MIN_MAX, 16u)
VEK_LAYOUTS(MIN_MAX, 16s)
VEK_LAYOUTS(MIN_MAX, 32f)
