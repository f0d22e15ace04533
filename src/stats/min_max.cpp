// The extremes of an image, also with their places.
#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/fp_control.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "stats/statistics.h"
#include "stats/sums.h"

namespace vek {

namespace {

// Which of 0 and -0 is kept depends on the order, and callers of the plain extremes know it. Where a place is sought,
// the pixel there decides. To pass over floats that are no numbers takes time: only `amongNans`.
template <class Keep, class T, int Channels, bool amongNans, bool isSought>
class Extreme {
 public:
  static constexpr int N = lanesAtOnce<T, Channels>;
  static constexpr bool mayRepeat = std::is_integral_v<T> || isSought;

  Extreme() {
    for (auto& lanes : kept_) lanes = broadcast<N>(weakest<Keep, T>);
  }

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& x) {
    auto& kept = kept_[phase()];
    const auto next = mayRepeat || valid == N ? x : select(maskOfFirst<T, N>(valid), x, kept);
    kept = amongNans ? Keep()(next, kept) : Keep()(kept, next);
  }

  bool operator==(const Extreme& other) const {
    bool differ = false;
    for (int phase = 0; phase < phasesOf<Channels>; ++phase)
      differ |= anySet(bitsAs<SignedOf<T>>(kept_[phase]) ^ bitsAs<SignedOf<T>>(other.kept_[phase]));
    return !differ;
  }

  struct Values {
    T of[Channels];

    // Whether no further element can change the first `colours` of them.
    bool areFinal(int colours) const {
      constexpr T strongest = weakest<std::conditional_t<std::is_same_v<Keep, Smaller>, Larger, Smaller>, T>;
      return std::all_of(of, of + colours, [](T value) { return value == strongest; });
    }
  };
  Values values() const {
    Values values;
    std::fill_n(values.of, Channels, weakest<Keep, T>);
    forEachLane<Channels>(kept_, [&](int c, T value) { values.of[c] = Keep()(value, values.of[c]); });
    return values;
  }

 private:
  Lanes<T, N> kept_[phasesOf<Channels>];
};

// Several extremes in one pass.
template <class... E>
struct Together : E... {
  static constexpr int N = std::max({E::N...});
  static constexpr bool mayRepeat = (... && E::mayRepeat);

  bool operator==(const Together&) const = default;
  VEK_INLINE void operator()(auto phase, int valid, const auto& x) { (E::operator()(phase, valid, x), ...); }
};

// Some rows at a time: isDone(y) is asked after those from row y on, if they have changed anything.
template <class Layout, class Op, class T>
void scanInBands(Op& op, Image<const T> src, VekImageSize roi, auto isDone) {
  constexpr int64_t elements = Layout::channels == 1 ? 2048 : 1024 / sizeof(T);  // places are sought by channel
  const auto most = (int32_t)std::max<int64_t>(elements / ((int64_t)roi.width * Layout::channels), 1);
  Op seen = op;
  for (int32_t y = 0, height; y < roi.height; y += height) {
    height = std::min(most, roi.height - y);
    const auto scan = [&](size_t length, auto row) {
      scanRow<Op::N, Layout::channels, Layout::colours>(op, length, row);
    };
    forEachRow<Op::mayRepeat>((size_t)roi.width * Layout::channels, height, scan, asSource(src.from(0, y)));
    if (op == seen) continue;
    if (isDone(y)) return;
    seen = op;
  }
}

// --- The operations --------------------------------------------------------------------------------------------------

template <class... Keep, class Layout, class T, class... R>
VekStatus extremes(Layout, Image<const T> src, VekImageSize roi, R*... result) {
  if (Check check = Check().pointers(src.data, result...).size(roi)) return check;
  CareForNans<T>()([&](auto amongNans) {
    Together<Extreme<Keep, T, Layout::channels, amongNans, false>...> found;
    scanInBands<Layout>(found, src, roi, [&](int32_t) {
      // Floats are all looked at: there may be one that is no number.
      return std::is_integral_v<T> &&
             (... && found.Extreme<Keep, T, Layout::channels, amongNans, false>::values().areFinal(Layout::colours));
    });
    const auto write = [](auto keep, const auto& values, T* to) {
      for (int c = 0; c < Layout::colours; ++c) to[c] = keep(values.of[c], decltype(keep)::template nothing<T>);
    };
    (write(Keep(), found.Extreme<Keep, T, Layout::channels, amongNans, false>::values(), result), ...);
  });
  return vekStatusOk;
}

// The first element of channel c that has the value, or n.
template <int channels, class T>
size_t indexOf(T value, int c, const T* row, size_t n) {
  constexpr size_t N = 32 / sizeof(T);
  if (n < N) {
    size_t i = c;
    while (i < n && loadOne(row + i) != value) i += channels;
    return std::min(i, n);
  }
  for (size_t i = 0;; i = std::min(i + N, n - N)) {
    for (uint32_t found = laneBits(load<N>(row + i) == value); found != 0; found &= found - 1)
      if (const size_t at = i + std::countr_zero(found); at % channels == (size_t)c) return at;
    if (i == n - N) return n;
  }
}

template <class Keep, class Layout, class T>
VekStatus extremeWithPlace(Layout, Image<const T> src, VekImageSize roi, T* value, int32_t* column, int32_t* row) {
  if (Check check = Check().pointers(src.data, value, column, row).size(roi)) return check;
  constexpr int channels = Layout::channels;
  Extreme<Keep, T, channels, true, true> extreme;
  auto values = extreme.values();
  int32_t bands[channels] = {};  // the first row of those in which each value was met
  scanInBands<Layout>(extreme, src, roi, [&](int32_t y) {
    const auto now = extreme.values();
    for (int c = 0; c < channels; ++c)
      if (now.of[c] != values.of[c]) bands[c] = y;
    values = now;
    return values.areFinal(Layout::colours);
  });
  for (int c = 0; c < Layout::colours; ++c) {
    // An infinity that no band changed may lie in any. Without a number, the first pixel counts.
    const Image<const T> from = src.from(0, bands[c]);
    const size_t length = (size_t)roi.width * channels;
    const JoinedRows rows(length, roi.height - bands[c], asSource(from).gapless(length));
    int32_t y = 0;
    size_t i = rows.length;
    while (y < rows.count && (i = indexOf<channels>(values.of[c], c, from.row(y), rows.length)) == rows.length) ++y;
    if (y == rows.count) y = 0, i = c;
    const size_t x = i / channels;
    value[c] = loadOne(from.row(y) + i);
    column[c] = (int32_t)(x % roi.width);
    row[c] = bands[c] + y + (int32_t)(x / roi.width);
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
