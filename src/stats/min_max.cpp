// The extremes of an image, also with their places.
#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "stats/statistics.h"
#include "stats/sums.h"

namespace vek {

namespace {

// To pass over floats that are no numbers takes time: only `amongNans`.
template <class Keep, class T, int Channels, bool amongNans>
class Extreme {
 public:
  static constexpr int N = lanesAtOnce<T, Channels>;

  T values[Channels];
  int32_t rows[Channels] = {};  // the first in which each value was met

  Extreme() {
    std::fill_n(values, Channels, weakest<Keep, T>);
    for (auto& lanes : kept_) lanes = broadcast<N>(weakest<Keep, T>);
    std::copy_n(kept_, phases, seen_);
  }

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& x) {
    auto& kept = kept_[phase()];
    const auto next = valid == N ? x : select(maskOfFirst<T, N>(valid), x, kept);
    kept = amongNans ? Keep()(next, kept) : Keep()(kept, next);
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
    constexpr T strongest = weakest<std::conditional_t<std::is_same_v<Keep, Smaller>, Larger, Smaller>, T>;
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

template <bool amongNans, class Layout, class T, class... Keep>
auto findExtremes(Image<const T> src, VekImageSize roi) {
  constexpr int channels = Layout::channels, N = lanesAtOnce<T, channels>;
  Together<Extreme<Keep, T, channels, amongNans>...> extremes;
  for (int32_t y = 0; y < roi.height; ++y) {
    scanRow<N, channels, Layout::colours>(extremes, (size_t)roi.width * channels, RowSource<T>{src.row(y)});
    if (std::is_floating_point_v<T> && !amongNans && y + 1 < roi.height) continue;  // nobody asks for the row
    (extremes.Extreme<Keep, T, channels, amongNans>::endRow(y), ...);
    if ((... && extremes.Extreme<Keep, T, channels, amongNans>::isFinal(Layout::colours))) break;
  }
  return extremes;
}

// --- The operations --------------------------------------------------------------------------------------------------

template <class... Keep, class Layout, class T, class... R>
VekStatus extremes(Layout, Image<const T> src, VekImageSize roi, R*... result) {
  if (Check check = Check().pointers(src.data, result...).size(roi)) return check;
  withCareForNans<T>([&](auto amongNans) {
    constexpr int channels = Layout::channels;
    const auto found = findExtremes<amongNans, Layout, T, Keep...>(src, roi);
    for (int c = 0; c < Layout::colours; ++c)
      ((result[c] = Keep()(found.Extreme<Keep, T, channels, amongNans>::values[c], Keep::template nothing<T>)), ...);
  });
  return vekStatusOk;
}

template <class Keep, class Layout, class T>
VekStatus extremeWithPlace(Layout, Image<const T> src, VekImageSize roi, T* value, int32_t* column, int32_t* row) {
  if (Check check = Check().pointers(src.data, value, column, row).size(roi)) return check;
  const auto found = findExtremes<true, Layout, T, Keep>(src, roi);
  for (int c = 0; c < Layout::colours; ++c) {
    int32_t x = 0, y = found.rows[c];
    const auto pixel = [&] { return loadOne(src.row(y) + (ptrdiff_t)x * Layout::channels + c); };
    while (pixel() != found.values[c]) {
      if (++x < roi.width) continue;
      // Only an infinity that no row changed lies further down. Without any number, the first pixel counts.
      x = 0;
      if (++y < roi.height) continue;
      y = 0;
      break;
    }
    value[c] = pixel(), column[c] = x, row[c] = y;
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
  VEK_IN_IMAGE(veki##name##_##type##_##layout##R, const Element##type, layout, f, __VA_ARGS__)
#define MIN_MAX(type, layout)                                                                             \
  template VekStatus vek::findMinMax(layout, Image<const Element##type>, VekImageSize, Element##type*,    \
                                     Element##type*);                                                     \
  EXTREMES(Min, type, layout, extremes<Smaller>, (Element##type*, smallest))                              \
  EXTREMES(Max, type, layout, extremes<Larger>, (Element##type*, largest))                                \
  EXTREMES(MinMax, type, layout, findMinMax, (Element##type*, smallest), (Element##type*, largest))       \
  EXTREMES(MinIndx, type, layout, extremeWithPlace<Smaller>, (Element##type*, value), (int32_t*, column), \
           (int32_t*, row))                                                                               \
  EXTREMES(MaxIndx, type, layout, extremeWithPlace<Larger>, (Element##type*, value), (int32_t*, column),  \
           (int32_t*, row))
VEK_LAYOUTS(MIN_MAX, 8u)
VEK_LAYOUTS(MIN_MAX, 16u)
VEK_LAYOUTS(MIN_MAX, 16s)
VEK_LAYOUTS(MIN_MAX, 32f)
