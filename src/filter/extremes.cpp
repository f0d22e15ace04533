// Minimum and maximum filters. Under large masks each row of the image becomes a row of its windows' extremes, and
// these are combined over the mask's height; under others the rows are combined first. Floats are compared by their
// sort keys, so that all orders of comparing give the same.
//
// Fixed for callers: the sizes they are told.
#include <algorithm>
#include <array>

#include "frame/combined_rows.h"
#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/fp_control.h"
#include "frame/image_rows.h"
#include "frame/lane_moves.h"
#include "frame/spec.h"
#include "vek/morphology.h"

namespace vek {

namespace {

// What elements are compared as.
template <class T>
using KeyOf = std::conditional_t<std::is_floating_point_v<T>, SignedOf<T>, T>;

template <class T, int N>
VEK_INLINE auto toKeys(const Lanes<T, N>& x) {
  if constexpr (std::is_floating_point_v<T>) return sortKeys(x);
  else return x;
}

template <class T>
struct FromKeys {
  VEK_INLINE auto operator()(const auto& keys) const {
    if constexpr (std::is_floating_point_v<T>) return fromSortKeys<T>(keys);
    else return keys;
  }
};

// --- Windows within a row -----------------------------------------------------------------------------------------

// The extremes of `Count` elements each: from element i on, at these distances.
template <class T, class Op, int Count>
struct Spread {
  const T* row;
  size_t distance[Count];

  template <int N>
  VEK_INLINE auto at(size_t i) const {
    auto extreme = toKeys(load<N>(row + i));
    VEK_UNROLL for (int k = 1; k < Count; ++k) extreme = Op()(extreme, toKeys(load<N>(row + i + distance[k])));
    return extreme;
  }
};

// to[i] = op(source.at(i)), in whole registers. The source may be the same row, read from i on.
template <class T>
[[gnu::flatten, gnu::noinline]] void makeKeys(T* to, size_t n, auto source) {
  constexpr int N = 16 / sizeof(T);
  for (size_t i = 0; i < n; i += N) store(to + i, source.template at<N>(i));
}

// f(a source of the extremes of so many neighbours at this distance; the last one may be nearer).
template <class Op, class T>
void withSpread(const T* row, int32_t count, size_t distance, size_t last, auto f) {
  if (count == 2) f(Spread<T, Op, 2>{row, {0, last}});
  else if (count == 3) f(Spread<T, Op, 3>{row, {0, distance, last}});
  else if (count == 4) f(Spread<T, Op, 4>{row, {0, distance, 2 * distance, last}});
  else f(Spread<T, Op, 5>{row, {0, distance, 2 * distance, 3 * distance, last}});
}

// f(a source of the extremes of `width` pixels), from 1 on: each round makes the windows up to five times as wide.
// `spare` has room for the row, which is n elements and the windows' reach, and up to a register more.
template <class Op, class T>
void withAllWindows(const T* row, int32_t width, size_t channels, size_t n, KeyOf<T>* spare, auto f) {
  if (width == 1) return f(Spread<T, Op, 1>{row, {0}});
  int32_t covered = 1;
  const auto makeWider = [&]<class From>(const From* from, int32_t count) {
    const size_t distance = covered * channels;
    covered *= count;
    withSpread<Op>(from, count, distance, (count - 1) * distance, [&](auto windows) {
      makeKeys(spare, n + (size_t)(width - covered) * channels, windows);
    });
  };
  const auto finish = [&](auto* from) {
    withSpread<Op>(from, (width - 1) / covered + 1, covered * channels, (width - covered) * channels, f);
  };
  if (width <= 5) return finish(row);
  // The first round makes wider windows where these reach much farther than the row.
  makeWider(row, n < 16 ? 5 : width <= 9 ? 3 : width <= 16 ? 4 : 5);
  const KeyOf<T>* const keys = spare;
  while ((width - 1) / 5 >= covered) makeWider(keys, 5);
  finish(keys);
}

// --- Masks that are not large -------------------------------------------------------------------------------------
// For a few rows of windows at a time, the rows under them are combined where they lie in memory, and then what these
// come to from column to column. This goes by strips that stay in the first cache. Floats may be compared as they are:
// this is right wherever the result has no sign.

template <class T, bool asTheyAre, int N>
VEK_INLINE Lanes<KeyOf<T>, N> loadKeys(const T* from) {
  if constexpr (asTheyAre) return bitsAs<KeyOf<T>>(load<N>(from));
  else return toKeys(load<N>(from));
}

// to = the extremes of `height` rows from each of the first `Count` on, for n elements from `first` on. What is common
// to all is combined once.
template <class Op, int Count, bool asTheyAre, class T>
[[gnu::flatten, gnu::noinline]] void combineRows(const T* const* rows, int32_t height, ptrdiff_t first, size_t n,
                                                 KeyOf<T>* to, size_t pitch) {
  constexpr int N = 16 / sizeof(T);
  const auto combine = [=]<int registers>(std::integral_constant<int, registers>, size_t i) {
    const auto at = [=](int32_t j, int r) { return loadKeys<T, asTheyAre, N>(rows[j] + first + i + r * N); };
    Lanes<KeyOf<T>, N> common[registers];
    VEK_UNROLL for (int r = 0; r < registers; ++r) common[r] = at(Count - 1, r);
    for (int32_t j = Count; j < height; ++j)
      VEK_UNROLL for (int r = 0; r < registers; ++r) common[r] = Op()(common[r], at(j, r));
    VEK_UNROLL for (int r = 0; r < registers; ++r) {
      Lanes<KeyOf<T>, N> from[Count];  // each row down to the last that all have in common
      from[Count - 1] = common[r];
      VEK_UNROLL for (int k = Count - 2; k >= 0; --k) from[k] = Op()(at(k, r), from[k + 1]);
      store(to + i + r * N, from[0]);
      if constexpr (Count > 1) {
        auto below = at(height, r);
        VEK_UNROLL for (int k = 1; k < Count; ++k) {
          store(to + k * pitch + i + r * N, Op()(from[k], below));
          if (k + 1 < Count) below = Op()(below, at(height + k, r));
        }
      }
    }
  };
  size_t i = 0;
  for (; i + 4 * N <= n; i += 4 * N) combine(std::integral_constant<int, 4>(), i);
  for (; i + N <= n; i += N) combine(std::integral_constant<int, 1>(), i);
  if (i < n) combine(std::integral_constant<int, 1>(), n - N);
}

// The same for up to four rows of windows. To find a fourth one for nothing takes less than to go twice.
template <class Op, bool asTheyAre, class T>
void combineRows(const T* const* rows, int32_t count, int32_t height, ptrdiff_t first, size_t n, KeyOf<T>* to,
                 size_t pitch) {
  for (int32_t k = 0, together; k < count; k += together) {
    const int32_t left = count - k;
    together = left >= 3 && height >= 4 ? 4 : left >= 2 && height >= 2 ? 2 : 1;
    const auto combine = together == 4   ? combineRows<Op, 4, asTheyAre, T>
                         : together == 2 ? combineRows<Op, 2, asTheyAre, T>
                                         : combineRows<Op, 1, asTheyAre, T>;
    combine(rows + k, height, first, n, to + k * pitch, pitch);
  }
}

// `count` rows of n elements from windows over rows at this distance. False where floats compared as they are give one
// with a sign.
template <class Row, bool asTheyAre, class T>
[[gnu::flatten, gnu::noinline]] bool writeRows(Image<T> dst, int32_t count, size_t n, size_t pitch, auto windows) {
  constexpr int N = 16 / sizeof(T);
  auto signs = broadcast<N>(KeyOf<T>(0));
  for (int32_t y = 0; y < count; ++y) {
    T* const to = dst.row(y);
    const auto write = [&](size_t i) {
      const auto keys = windows.template at<N>(y * pitch + i);
      if constexpr (asTheyAre) {
        signs |= keys;
        storePixels<Row>(to + i, bitsAs<T>(keys));
      } else {
        storePixels<Row>(to + i, FromKeys<T>()(keys));
      }
    };
    for (size_t i = 0; i < n - N; i += N) write(i);
    write(n - N);
  }
  return !asTheyAre || !anySet(signs & std::numeric_limits<KeyOf<T>>::min());
}

constexpr int32_t rowsTogether = 4, mostHeight = 16;  // of the mask; higher ones are faster the other way
// Bytes of a row with what lies beside the strip. Short strips stay in the first cache; under wide masks they would
// have little but what lies beside them.
constexpr size_t shortStrip = 2048, longStrip = 8192;

template <class T>
bool fitsStrips(size_t channels, VekImageSize roi, VekImageSize mask) {
  return mask.height <= mostHeight && (mask.width - 1) * (int64_t)(channels * sizeof(T)) <= (int64_t)longStrip / 2 &&
         roi.width * channels * sizeof(T) >= 16;
}

template <class Row, class Op, class T>
void filterStrips(size_t channels, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                  const Border& border, WorkBuffer memory) {
  using Key = KeyOf<T>;
  constexpr size_t N = 16 / sizeof(T), most = longStrip / sizeof(T);
  alignas(64) Key combined[rowsTogether * most + N], spare[rowsTogether * most + N];

  // What lies beyond the edges counts for nothing where it repeats their pixels: these are under the windows as well.
  Key pixel[4];
  std::fill_n(pixel, 4, Op::template nothing<Key>);
  if (border.kind() == vekBorderConstant) store(pixel, toKeys(load<4>(border.pixel<T>())));
  const PixelPattern outside(pixel, channels * sizeof(Key));
  bool asTheyAre = std::is_floating_point_v<T>;
  if (border.kind() == vekBorderConstant) asTheyAre &= *std::min_element(pixel, pixel + channels) >= 0;

  const Reach reach = reachOf(mask);
  const int32_t beside = mask.width - 1;
  const size_t room = std::clamp(16 * beside * channels, shortStrip / sizeof(T), most);
  const auto widest = (int32_t)((room / (N * channels) * N - beside) / N * N);
  const int32_t strips = (roi.width + widest - 1) / widest;
  const int32_t columns = (int32_t)std::min<int64_t>(padded((roi.width + strips - 1) / strips, N), roi.width);
  const size_t n = columns * channels, pitch = padded(columns + beside, N) * channels;
  ImageRows<T> source(src, roi, (int)channels, reach, border, memory);
  for (int32_t y = 0; y < roi.height; y += rowsTogether) {
    const int32_t count = std::min(rowsTogether, roi.height - y);
    const T* rows[mostHeight + rowsTogether - 1];
    for (int32_t j = 0; j < mask.height + rowsTogether - 1; ++j)
      rows[j] = source[std::min(y - reach.top + j, roi.height - 1 + reach.bottom)];

    for (int32_t x = 0; x < roi.width; x += columns) {
      const int32_t first = std::min(x, roi.width - columns);
      const Span wanted = {first - reach.left, first + columns + reach.right};
      const Span found = wanted.within({source.firstColumn, source.endColumn});
      const size_t left = (found.first - wanted.first) * channels, length = found.size() * channels;
      const size_t right = (wanted.end - found.end) * channels;
      if (y == 0 || strips > 1)  // a single strip keeps them
        for (Key* row = combined; row < combined + rowsTogether * pitch; row += pitch) {
          fillPattern(outside, row, left * sizeof(Key));
          fillPattern(outside, row + left + length, right * sizeof(Key));
        }

      const auto filter = [&](auto asTheyAre) {
        combineRows<Op, asTheyAre>(rows, count, mask.height, found.first * (ptrdiff_t)channels, length, combined + left,
                                   pitch);
        bool isRight;
        withAllWindows<Op>(&combined[0], mask.width, channels, (count - 1) * pitch + n, spare, [&](auto windows) {
          isRight = writeRows<Row, asTheyAre>(dst.from(first, y, channels), count, n, pitch, windows);
        });
        return isRight;
      };
      if constexpr (std::is_floating_point_v<T>) asTheyAre = asTheyAre && filter(std::true_type());
      if (!asTheyAre) filter(std::false_type());
    }
  }
}

// --- Small square masks -------------------------------------------------------------------------------------------
// Two rows of windows at a time in one go, with what their columns come to in registers.

// `bytes` from a register on, those of the ones around it.
template <int bytes, class T, int N>
VEK_INLINE Lanes<T, N> shifted(const Lanes<T, N>* here) {
  constexpr int first = (bytes + 64) / 16 - 4, rest = bytes - 16 * first;
  if constexpr (rest == 0) return here[first];
  else return joinedAt<rest>(here[first], here[first + 1]);
}

// The bytes that repeat a register's first pixel before it, and its last one behind it.
template <int Pixel>
struct RepeatedPixel {
  int8_t before[32] = {}, behind[32] = {};
  constexpr RepeatedPixel() {
    for (int i = 0; i < 32; ++i) before[i] = (i + 32 * Pixel - 32) % Pixel, behind[i] = 16 - Pixel + i % Pixel;
  }
};
template <int Pixel>
inline constexpr RepeatedPixel<Pixel> repeatedPixel;

// The results of two rows, n elements each, from the rows under their windows. Floats may be compared as they are: this
// is right wherever the result has no sign; false where one has.
template <class Layout, class Op, int Size, bool asTheyAre, class T>
[[gnu::flatten, gnu::noinline]] bool filterTwoRows(std::array<const T*, Size + 1> rows, const Border& border,
                                                   const T* constants, size_t n, T* upper, T* lower) {
  constexpr int N = 16 / sizeof(T), c = Layout::channels, pixel = c * sizeof(T), reach = Size / 2;
  constexpr int K = (reach * pixel + 15) / 16;  // registers that a window reaches to either side
  using Keys = Lanes<KeyOf<T>, N>;
  const auto keysOf = [](const auto& x) {
    if constexpr (asTheyAre) return bitsAs<KeyOf<T>>(x);
    else return toKeys(x);
  };
  const auto combine = [&](ptrdiff_t i, Keys& above, Keys& below) {
    const auto row = [&](int j) { return keysOf(load<N>(rows[j] + i)); };
    auto common = row(1);
    VEK_UNROLL for (int j = 2; j < Size; ++j) common = Op()(common, row(j));
    above = Op()(row(0), common), below = Op()(common, row(Size));
  };

  uint32_t signs = 0;
  const auto write = [&](T* to, const Keys* here) {
    auto keys = Op()(Op()(*here, shifted<-pixel>(here)), shifted<pixel>(here));
    if constexpr (reach == 2) keys = Op()(Op()(keys, shifted<-2 * pixel>(here)), shifted<2 * pixel>(here));
    if constexpr (asTheyAre) {
      signs |= laneBits(keys);
      storePixels<Layout>(to, bitsAs<T>(keys));
    } else {
      storePixels<Layout>(to, FromKeys<T>()(keys));
    }
  };

  // The first registers beside the row, and the last ones: pixels in memory, the nearest one, or the border's value.
  const auto beside = [&](int side, Keys* above, Keys* below, const Keys& nearestAbove, const Keys& nearestBelow) {
    const bool isLeft = side == vekBorderLeftFromMemory;
    for (int k = 0; k < K; ++k) {
      if (border.isInMemory(side)) {
        combine(isLeft ? std::max(-reach * c, (k - K) * N) : (ptrdiff_t)n + std::min(k * N, reach * c - N), above[k],
                below[k]);
        // The outermost register has no more pixels than the window reaches, at its inner end.
        constexpr int bytes = reach * pixel - 16 * (K - 1);
        if (k != (isLeft ? 0 : K - 1)) continue;
        for (Keys* x : {&above[k], &below[k]})
          *x = isLeft ? joinedAt<bytes % 16>(*x, *x) : joinedAt<(16 - bytes) % 16>(*x, *x);
      } else if (border.replicates()) {
        const int8_t* const bytes = isLeft ? repeatedPixel<pixel>.before + 32 - 16 * K : repeatedPixel<pixel>.behind;
        const auto order = (Vector<int8_t>)readRegister(bytes + 16 * k);
        above[k] = shuffleBytes(nearestAbove, order), below[k] = shuffleBytes(nearestBelow, order);
      } else {
        const size_t phase = isLeft ? padded(K * N, c) - K * N : 0;
        above[k] = below[k] = keysOf(load<N>(constants + phase + k * N));
      }
    }
  };

  Keys above[2 * K + 1], below[2 * K + 1];
  VEK_UNROLL for (int k = 0; k < K; ++k) combine(k * N, above[K + k], below[K + k]);
  beside(vekBorderLeftFromMemory, above, below, above[K], below[K]);
  for (size_t i = 0; i + (K + 1) * N <= n; i += N) {
    combine(i + K * N, above[2 * K], below[2 * K]);
    write(upper + i, above + K), write(lower + i, below + K);
    VEK_UNROLL for (int k = 0; k < 2 * K; ++k) above[k] = above[k + 1], below[k] = below[k + 1];
  }

  // The last ones end with the row.
  constexpr int whole = 2 * K + 1;
  Keys endAbove[whole + K], endBelow[whole + K];
  VEK_UNROLL for (int k = 0; k < whole; ++k) combine(n - (whole - k) * N, endAbove[k], endBelow[k]);
  beside(vekBorderRightFromMemory, endAbove + whole, endBelow + whole, endAbove[whole - 1], endBelow[whole - 1]);
  VEK_UNROLL for (int k = K; k < whole; ++k) {
    const size_t i = n - (whole - k) * N;
    write(upper + i, endAbove + k), write(lower + i, endBelow + k);
  }
  return signs == 0;
}

// For regions of more than one row, and some registers wide.
template <class Layout, class Op, int Size, class T>
void filterSquare(Image<const T> src, Image<T> dst, VekImageSize roi, const Border& border, WorkBuffer memory) {
  constexpr int c = Layout::channels, reach = Size / 2;
  const size_t n = (size_t)roi.width * c;
  ImageRows<T> source(src, roi, c, {reach, reach, reach, reach}, border, memory);
  bool asTheyAre = std::is_floating_point_v<T>;
  for (int32_t y = 0; y < roi.height; y += 2) {
    const int32_t first = std::min(y, roi.height - 2);
    T *const upper = dst.row(first), *const lower = dst.row(first + 1);
    std::array<const T*, Size + 1> rows;
    for (int j = 0; j <= Size; ++j) rows[j] = source[first - reach + j];
    const auto filter = [&](auto asTheyAre) {
      return filterTwoRows<Layout, Op, Size, asTheyAre>(rows, border, source.constantRow(), n, upper, lower);
    };
    if constexpr (std::is_floating_point_v<T>)
      asTheyAre = asTheyAre && filter(std::true_type());
    if (!asTheyAre) filter(std::false_type());
  }
}

// --- The filter ---------------------------------------------------------------------------------------------------

template <class Row, class Op, class T>
void filterExtremes(size_t channels, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                    const Border& border, const WorkBuffer& workBuffer) {
  using Key = KeyOf<T>;
  constexpr size_t N = 16 / sizeof(T);
  if (fitsStrips<T>(channels, roi, mask))
    return filterStrips<Row, Op>(channels, src, dst, roi, mask, border, workBuffer);
  const Reach reach = reachOf(mask);
  // For masks of one row there is memory for half a row and the mask, twice.
  const int32_t columns = mask.height > 1 ? roi.width : std::max(roi.width / 2, 1);
  const size_t bordered = padded((columns + (int64_t)mask.width - 1) * channels, N);

  for (int32_t x = 0; x < roi.width; x += columns) {
    const Span strip = {x, x + std::min(columns, roi.width - x)};
    const size_t n = strip.size() * channels, pitch = padded(n, N);
    WorkBuffer memory = workBuffer;
    BorderedRows<T> rows(src, roi, (int)channels, reach, border, memory, 1, strip);
    Key* const spare = mask.width > 5 || mask.height == 1 ? memory.take<Key>(bordered, 16) : nullptr;
    const auto forWindows = [&](int32_t y, auto f) {
      withAllWindows<Op>(rows[y] - reach.left * channels, mask.width, channels, n, spare, f);
    };

    if (mask.height == 1) {
      for (int32_t y = 0; y < roi.height; ++y) {
        forWindows(y, [&](auto windows) { makeKeys(spare, n, windows); });
        writeRow<Row>(dst.row(y) + x * channels, n, FewRows<Key, Op, 1>{{spare}}, FromKeys<T>());
      }
      continue;
    }
    CombinedRows<Key, Op> underMask(memory, pitch, mask.height);
    for (int32_t y = -reach.top; y < roi.height + reach.bottom; ++y) {
      forWindows(y, [&](auto windows) { makeKeys(underMask.entering(), n, windows); });
      if (!underMask.isFull()) continue;
      std::visit([&](auto extremes) { writeRow<Row>(dst.row(y - reach.bottom), n, extremes, FromKeys<T>()); },
                 underMask.rows());
    }
  }
}

// Up to three rows with their borders, and those of CombinedRows.
double usedSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const double pixelSize = channels * elementSize(type);
  return 3 * padded(((double)roi.width + mask.width - 1) * pixelSize, 16) +
         (mask.height + 1.0) * padded(roi.width * pixelSize, 16) + 32;
}

// In double precision, where no product overflows.
WorkSize workBufferSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const double width = roi.width, maskWidth = mask.width, maskHeight = mask.height;
  const double pixelSize = channels * elementSize(type);
  const double allColumns = width + maskWidth - 1, allRows = roi.height + maskHeight - 1;
  const Reach reach = reachOf(mask);
  double bordered = allColumns * allRows;
  if (mask.width < roi.width && mask.height < roi.height) {
    const double rows = reach.bottom > 0 ? allColumns * (maskHeight - 1 + reach.bottom) : 0;
    const double columns = reach.right > 0 ? allRows * (maskWidth - 1 + reach.right) : 0;
    bordered = std::max(rows, columns);
  }
  const double known = padded(bordered * pixelSize, 32) + maskHeight * padded(width * pixelSize, 32) +
                       padded(maskWidth * pixelSize, 32) + 32 + (type == vekElement32f ? 64 : 0);
  return {known, usedSize(roi, mask, type, channels)};
}

template <class Op, class Layout, class T>
VekStatus filterBorder(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                       VekBorderMode mode, const T* value, void* workBuffer) {
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(mask.width >= 1 && mask.height >= 1, vekStatusInvalidMask)
                        .require(mode <= 255 && isUsualBorder(mode), vekStatusBadBorderType)
                        .require(!needsValue(mode) || value, vekStatusNullPointer))
    return check;
  if (mask.width == 1 && mask.height == 1) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
    return vekStatusOk;
  }
  const Border border = borderOf<Layout>(mode, value);
  const WorkBuffer memory(workBuffer, workBufferSize(roi, mask, elementType<T>, Layout::channels).taken());
  // 5x5 pixels of three floats lie across more registers than there are.
  constexpr int largest = Layout::channels * sizeof(T) == 12 ? 3 : 5;
  const bool isSquare = mask.width == mask.height && (mask.width == 3 || mask.width == largest);
  if (!isSquare || roi.height < 2 || (size_t)roi.width * Layout::channels * sizeof(T) < 80)
    filterExtremes<RowLayout<Layout>, Op>(Layout::channels, src, dst, roi, mask, border, memory);
  else if (mask.width == 3) filterSquare<Layout, Op, 3>(src, dst, roi, border, memory);
  else filterSquare<Layout, Op, largest>(src, dst, roi, border, memory);
  return vekStatusOk;
}

VekStatus getBufferSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels, int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .size(roi)
                        .require(mask.width >= 1 && mask.height >= 1, vekStatusInvalidMask)
                        .channels(channels, 1, 3, 4)
                        .require(isUsualElement(type), vekStatusUnsupportedDataType))
    return check;
  return report(workBufferSize(roi, mask, type, channels).told(), size);
}

// --- 3x3 pixels of doubles ----------------------------------------------------------------------------------------

template <class Op>
struct ExtremeOfAll {
  VEK_INLINE auto operator()(auto extreme, const auto&... more) const {
    ((extreme = Op()(extreme, more)), ...);
    return extreme;
  }
};

// The keys of columns under a mask, and whether these have NaNs.
template <class Op>
struct ExtremeKeys {
  Mask<double, 2> nans = {};

  VEK_INLINE auto operator()(const auto&... x) {
    nans = (nans | ... | (x != x));
    return ExtremeOfAll<Op>()(sortKeys(x)...);
  }
};

// For rows with NaNs. Keys take longer to compare: the three windows that share a column share its extreme.
template <class Op>
void findByKeys(Image<const double> firstColumn, double* dst, int32_t width) {
  constexpr int32_t piece = 254;
  int64_t columns[piece + 2];
  const auto fromKeys = [](const auto&... x) { return fromSortKeys<double>(ExtremeOfAll<Op>()(x...)); };
  ExtremeKeys<Op> extremeKeys;
  for (int32_t x = 0; x < width; x += piece) {
    const int32_t n = std::min(piece, width - x);
    const auto row = [&](int i) { return RowSource<double>{firstColumn.row(i) + x}; };
    const auto column = [&](int i) { return RowSource<int64_t>{columns + i}; };
    mapRow<C1, 2>(extremeKeys, columns, n + 2, row(0), row(1), row(2));
    mapRow<C1, 2>(fromKeys, dst + x, n, column(0), column(1), column(2));
  }
  if (anySet(extremeKeys.nans)) setMxcsrMasked(invalidFlag, invalidFlag);  // as comparisons of floats do
}

template <class Op>
VekStatus filter3x3(Image<const double> src, Image<double> dst, VekImageSize roi) {
  const int64_t rowSize = 8 * (int64_t)roi.width;
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .strides(src.stride, dst.stride)
                        .size(roi)
                        .require(src.stride >= rowSize + 16 && dst.stride >= rowSize, vekStatusStepTooSmall))
    return check;
  CareForNans<double> withCareForNans;
  for (int32_t y = 0; y < roi.height; ++y) {
    const auto at = [&](int column, int row) { return RowSource<double>{src.row(y + row) + column}; };
    withCareForNans([&](auto amongNans) {
      if constexpr (amongNans) findByKeys<Op>(src.from(-1, y - 1), dst.row(y), roi.width);
      else mapRow<C1, 2>(ExtremeOfAll<Op>(), dst.row(y), roi.width, at(-1, -1), at(0, -1), at(1, -1), at(-1, 0),
                         at(0, 0), at(1, 0), at(-1, 1), at(0, 1), at(1, 1));
    });
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define EXTREMES(name, Op, type, layout)                                                                 \
  VEK_BORDER_FILTER(vekiFilter##name##Border_##type##_##layout##R, Element##type, Element##type, layout, \
                    filterBorder<Op>, (VekImageSize, maskSize))
#define MAXIMA(type, layout) EXTREMES(Max, Larger, type, layout)
#define MINIMA(type, layout) EXTREMES(Min, Smaller, type, layout)
VEK_LAYOUTS(MAXIMA, 8u)
VEK_LAYOUTS(MAXIMA, 16u)
VEK_LAYOUTS(MAXIMA, 16s)
VEK_LAYOUTS(MAXIMA, 32f)
VEK_LAYOUTS(MINIMA, 8u)
VEK_LAYOUTS(MINIMA, 16u)
VEK_LAYOUTS(MINIMA, 16s)
VEK_LAYOUTS(MINIMA, 32f)

VEK_EXPORT vekiFilterMaxBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                            int32_t channelCount, int32_t* bufferSize) {
  return getBufferSize(roi, maskSize, elementType, channelCount, bufferSize);
}
VEK_EXPORT vekiFilterMinBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                            int32_t channelCount, int32_t* bufferSize) {
  return getBufferSize(roi, maskSize, elementType, channelCount, bufferSize);
}

VEK_EXPORT vekiDilate3x3_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
                                 VekImageSize roi) {
  return filter3x3<Larger>({src, srcStride}, {dst, dstStride}, roi);
}
VEK_EXPORT vekiErode3x3_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
                                VekImageSize roi) {
  return filter3x3<Smaller>({src, srcStride}, {dst, dstStride}, roi);
}
