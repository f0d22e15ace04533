// The Wiener filter. Each pixel moves towards the mean of its window, the more the less the window varies beyond the
// noise.
//
// Fixed for callers: the size they are told, and the order in which floats are added to estimate the noise
// (estimateNoise).
#include <algorithm>
#include <cmath>

#include "frame/accurate_sums.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "frame/window_sums.h"
#include "stats/statistics.h"
#include "stats/sums.h"
#include "vek/wiener.h"

namespace vek {

namespace {

// Lower levels are estimated.
constexpr float leastNoise = 0x1p-23f;

// --- Sums under the windows -------------------------------------------------------------------------------------
// Rows are worked on in strips, and wide windows in pieces, whose columns have room on the stack.

template <int Channels>
constexpr size_t stripLength = Channels == 3 ? 192 : 256;
constexpr int32_t pieceWidth = 64;

struct Square {
  VEK_INLINE auto operator()(const auto& x) const { return x * x; }
};

// What is summed: elements as they are, or their squares.
template <class Sum, class Term, class T, int N>
VEK_INLINE Lanes<Sum, N> termOf(const Lanes<T, N>& x) {
  if constexpr (std::is_same_v<T, float>) return Term()(toDouble(x));
  else if constexpr (std::is_same_v<Sum, double>) return toDouble(Term()(bitsAs<int32_t>(widen32(x))));
  else return Term()(bitsAs<int32_t>(widen32(x)));
}

// Adds the columns under each window to its total. sumColumns(to, i, n) gives n of them, from element i on.
template <int Channels, class Sum, class F>
void addColumns(Sum* totals, size_t n, int32_t width, F sumColumns) {
  constexpr size_t strip = stripLength<Channels>, before = 4, behind = 8;  // what sumWindows may touch
  alignas(16) Sum columns[before + strip + (pieceWidth - 1) * Channels + behind];
  alignas(16) Sum sums[strip + behind];
  std::fill_n(columns, before, Sum(0));
  for (int32_t first = 0; first < width; first += pieceWidth) {
    const int32_t count = std::min(pieceWidth, width - first);
    const size_t length = n + (size_t)(count - 1) * Channels;
    sumColumns(columns + before, (size_t)first * Channels, length);
    std::fill_n(columns + before + length, behind, Sum(0));
    sumWindows<Channels>(columns + before, sums, n, count);
    mapRow<C1, 4>([](const auto& total, const auto& sum) { return total + sum; }, totals, n, RowSource<Sum>{totals},
                  RowSource<Sum>{sums});
  }
}

// Totals of whole numbers go down the image: they gain a row and lose one. Doubles hold them exactly, those of the
// squares of 16 bits for up to 8 million pixels.
template <int Channels, class Term, class Sum, class T>
void slide(Sum* totals, size_t n, Image<const T> windows, VekImageSize mask, ptrdiff_t y, size_t first) {
  const auto row = [=](ptrdiff_t i) { return RowSource<T>{windows.row(i) + first}; };
  if (y > 0)
    return addColumns<Channels>(totals, n, mask.width, [=](Sum* to, size_t i, size_t length) {
      mapRow<C1, 4>([](const auto& entering, const auto& leaving) {
        return termOf<Sum, Term>(entering) - termOf<Sum, Term>(leaving);
      }, to, length, row(y - 1 + mask.height).from(i), row(y - 1).from(i));
    });
  std::fill_n(totals, n, Sum(0));
  for (ptrdiff_t r = 0; r < mask.height; ++r)
    addColumns<Channels>(totals, n, mask.width, [=](Sum* to, size_t i, size_t length) {
      mapRow<C1, 4>([](const auto& x) { return termOf<Sum, Term>(x); }, to, length, row(r).from(i));
    });
}

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi, VekImageSize mask, int32_t channels) {
  const int64_t length = channels == 1 ? (int64_t)roi.width + mask.width : (int64_t)roi.width * channels;
  return 16 * ((length + 6) / 4 * 4) + 15;
}

template <class Sum>
struct Totals {
  RowSource<Sum> values, squares;
};

// use(y, first, n, totals) for each strip of the rows. `windows` begins with the window of the first pixel. Squares
// of floats are multiplied by `scaleOfSquares`.
template <int Channels, class Sum, class T, class F>
void scanWindows(Image<const T> windows, VekImageSize roi, VekImageSize mask, double, uint8_t* workBuffer, F use) {
  const size_t length = (size_t)roi.width * Channels;
  WorkBuffer memory(workBuffer, workBufferSize(roi, mask, Channels));
  Sum* const values = memory.take<Sum>(length, 16);
  Sum* const squares = memory.take<Sum>(length);
  for (ptrdiff_t y = 0; y < roi.height; ++y)
    for (size_t i = 0; i < length; i += stripLength<Channels>) {
      const size_t n = std::min(stripLength<Channels>, length - i);
      slide<Channels, Unchanged>(values + i, n, windows, mask, y, i);
      slide<Channels, Square>(squares + i, n, windows, mask, y, i);
      use(y, i, n, Totals<Sum>{{values + i}, {squares + i}});
    }
}

// Those of floats are made by additions alone, so that nothing stays behind where a window has left it. The windows of
// a few rows have most of their rows in common.
constexpr int bandHeight = 8;

// The sums of N columns under each of the windows that begin in so many rows, no more than the height of one. at(r)
// gives the columns' elements in row r.
template <class Term, int N>
VEK_INLINE void sumBand(Lanes<double, N>* sums, int rows, int32_t height, auto at) {
  const auto term = [=](ptrdiff_t r) { return termOf<double, Term>(at(r)); };
  auto sum = term(rows - 1);
  for (ptrdiff_t r = rows; r < height; ++r) sum += term(r);
  sums[rows - 1] = sum;
  for (ptrdiff_t r = rows - 2; r >= 0; --r) sums[r] = sum += term(r);
  Lanes<double, N> below = {};
  for (ptrdiff_t r = 1; r < rows; ++r) sums[r] += below += term(height - 1 + r);
}

template <int Channels>
using Band = double[bandHeight][stripLength<Channels> + 2];

template <int Channels, class Term>
void sumWindowsOfBand(Band<Channels>& totals, int rows, size_t n, Image<const float> windows, VekImageSize mask) {
  constexpr size_t behind = 8;
  alignas(16) double columns[bandHeight][stripLength<Channels> + (pieceWidth - 1) * Channels + behind];
  for (int32_t first = 0; first < mask.width; first += pieceWidth) {
    const int32_t count = std::min(pieceWidth, mask.width - first);
    const size_t length = n + (size_t)(count - 1) * Channels;
    for (size_t i = 0; i < length; i += 4) {
      const size_t start = (size_t)first * Channels + i, valid = length - i;
      const auto whole = [=](ptrdiff_t r) { return load<4>(windows.row(r) + start); };
      const auto end = [=](ptrdiff_t r) {
        return load<4>(RowSource<float>{windows.row(r) + start}.template repeated<4>(valid).elements);
      };
      Lanes<double, 4> sums[bandHeight];
      if (Channels == 4 || valid >= 4) sumBand<Term>(sums, rows, mask.height, whole);
      else sumBand<Term>(sums, rows, mask.height, end);
      for (int r = 0; r < rows; ++r) store(columns[r] + i, sums[r]);
    }
    for (int r = 0; r < rows; ++r) {
      std::fill_n(columns[r] + length, behind, 0.0);
      if (first == 0) {
        sumWindows<Channels>(columns[r], totals[r], n, count);
      } else {
        double sums[stripLength<Channels> + 2];
        sumWindows<Channels>(columns[r], sums, n, count);
        for (size_t i = 0; i < n; ++i) totals[r][i] += sums[i];
      }
    }
  }
}

template <int Channels, class Sum, class F>
void scanWindows(Image<const float> windows, VekImageSize roi, VekImageSize mask, double scaleOfSquares, uint8_t*,
                 F use) {
  const size_t length = (size_t)roi.width * Channels;
  const int32_t band = std::min(bandHeight, mask.height);
  for (ptrdiff_t y = 0; y < roi.height; y += band)
    for (size_t i = 0; i < length; i += stripLength<Channels>) {
      const size_t n = std::min(stripLength<Channels>, length - i);
      const int rows = (int)std::min<ptrdiff_t>(band, roi.height - y);
      Band<Channels> values, squares;
      const Image<const float> strip = windows.from(i, y);
      sumWindowsOfBand<Channels, Unchanged>(values, rows, n, strip, mask);
      sumWindowsOfBand<Channels, Square>(squares, rows, n, strip, mask);
      if (scaleOfSquares != 1)
        for (int r = 0; r < rows; ++r)
          for (size_t j = 0; j < n; ++j) squares[r][j] *= scaleOfSquares;
      for (int r = 0; r < rows; ++r) use(y + r, i, n, Totals<double>{{values[r]}, {squares[r]}});
    }
}

// --- The filter -------------------------------------------------------------------------------------------------

// The mean of a window, and how much its values vary: the sum of the squares of their distances from the mean.
template <class T>
class Statistics {
 public:
  Statistics(VekImageSize mask, double scaleOfSquares)
      : inverseArea_(1 / ((float)mask.width * (float)mask.height)),
        exactInverse_(scaleOfSquares / ((double)mask.width * mask.height)) {}

  VEK_INLINE auto mean(const auto& sum) const { return toFloat(sum) * inverseArea_; }
  VEK_INLINE auto spread(const auto& sum, const auto& squares) const {
    if constexpr (sizeof(T) == 1) {
      const auto s = toFloat(sum);
      return toFloat(squares) - s * s * inverseArea_;
    } else {
      return toFloat(squares - sum * sum * exactInverse_);  // of a bright picture there is little left
    }
  }

 private:
  float inverseArea_;
  double exactInverse_;
};

template <class T>
struct TowardsMean {
  Statistics<T> statistics;

  VEK_INLINE auto operator()(const auto& sum, const auto& squares, const auto& noise, const auto& from) const {
    const auto mean = statistics.mean(sum), pixel = toFloat(from);
    const auto varies = max(statistics.spread(sum, squares), noise);
    return saturateTo<T>(mean + (varies - noise) / varies * (pixel - mean));
  }
};

// The range of the picture's values. Where floats would not hold its square, or those of the noise, all squares have a
// scale, a power of two.
struct Range {
  float squared;
  double scale = 1;
  double leastOfGaps = INFINITY;  // the sum of the squares in a window with a gap
};

// Windows with a gap have none.
template <class T>
struct Spread {
  Statistics<T> statistics;
  double leastOfGaps;
  SeenInColours<C1, double> seenNone;

  VEK_INLINE auto operator()(const auto& sum, const auto& squares) {
    if constexpr (std::is_same_v<T, float>) seenNone.note(~(squares < leastOfGaps));
    return max(statistics.spread(sum, squares), 0.0f);
  }
};

// The sum of a row of one channel, in blocks of 32768.
struct RowSum {
  static constexpr int N = 16;
  static constexpr size_t block = 32768;

  Lanes<float, N> lanes = {};
  float rest[N] = {};
  int restLength = 0;
  double totals[1] = {};

  VEK_INLINE void operator()(auto, int valid, const Lanes<float, N>& x) {
    if (valid == N) lanes += x;
    else store(rest, x), restLength = valid;
  }
  void empty() {
    float sums[4];
    store(sums, (lanes.lo.lo + lanes.hi.lo) + (lanes.lo.hi + lanes.hi.hi));
    const int inFours = restLength & ~3;
    for (int i = 0; i < restLength; ++i) sums[i < inFours ? i % 4 : i % 2] += rest[i];
    totals[0] = totals[0] + (sums[0] + sums[2]) + (sums[1] + sums[3]);
    lanes = Lanes<float, N>{};
    restLength = 0;
  }
};

// The mean of the spreads, for each colour.
template <class Layout, class Sum, class T>
void estimateNoise(Image<const T> windows, VekImageSize roi, VekImageSize mask, const Range& range,
                   uint8_t* workBuffer, float* noise) {
  constexpr int channels = Layout::channels;
  using RowSums = std::conditional_t<channels == 1, RowSum, SumsOfFloats<channels>>;
  const size_t length = (size_t)roi.width * channels;
  const double width = roi.width, count = width * roi.height;
  double means[channels] = {}, missing[channels] = {};
  const Statistics<T> statistics(mask, range.scale);
  RowSums sumsOfBand[bandHeight];
  const auto addStrip = [&](ptrdiff_t y, size_t i, size_t n, Totals<Sum> totals) {
    RowSums& sums = sumsOfBand[y % bandHeight];
    float spreads[stripLength<channels>];
    Spread<T> spread{statistics, range.leastOfGaps, {}};
    mapRow<C1, 4>(spread, spreads, n, totals.values, totals.squares);
    for (size_t j = 0; spread.seenNone && j < n; ++j)
      if (!(totals.squares.data[j] < range.leastOfGaps)) spreads[j] = 0, ++missing[j % channels];
    scanRow<RowSums::N, channels>(sums, n, RowSource<float>{spreads});
    if constexpr (channels == 1)
      if ((i + n) % RowSum::block == 0) sums.empty();
    if (i + n < length) return;
    sums.empty();
    for (int c = 0; c < channels; ++c)
      means[c] += channels == 1 ? (float)(sums.totals[c] / width) : sums.totals[c] * (1 / width);
    sums = RowSums();
  };
  scanWindows<channels, Sum>(windows, roi, mask, range.scale, workBuffer, addStrip);
  for (int c = 0; c < Layout::colours; ++c)
    noise[c] = (float)(means[c] / roi.height * (count / std::max(count - missing[c], 1.0)));
}

template <class Layout, class T>
Range rangeOf(Image<const T> windows, VekImageSize roi, VekImageSize mask) {
  if constexpr (sizeof(T) == 1) return {65025.0f};
  else if constexpr (sizeof(T) == 2) return {4294836224.0f};
  else {
    using Row = RowLayout<Layout>;
    const VekImageSize size = {(roi.width + mask.width - 1) * (Layout::channels / Row::channels),
                               roi.height + mask.height - 1};
    float smallest[Row::colours], largest[Row::colours];
    findMinMax(Row(), windows, size, smallest, largest);
    float low = std::ranges::min(smallest), high = std::ranges::max(largest);
    const bool hasGaps = -low >= leastGap || high >= leastGap;
    if (hasGaps) {
      low = leastGap, high = -leastGap;
      for (int32_t y = 0; y < size.height; ++y)
        for (ptrdiff_t i = 0; i < (ptrdiff_t)size.width * Row::channels; ++i) {
          const float value = loadOne(windows.row(y) + i);
          if (i % Row::channels >= Row::colours || !(std::abs(value) < leastGap)) continue;
          low = std::min(low, value);
          high = std::max(high, value);
        }
    }
    const float range = std::max(high - low, 0.0f);
    int exponent;
    std::frexp(range, &exponent);
    const double scale = std::abs(exponent) > 40 ? std::ldexp(1.0, -2 * exponent) : 1;
    return {(float)((double)range * range * scale), scale, hasGaps ? squareOfGap * scale : INFINITY};
  }
}

template <class Layout, class Sum, class T>
void filter(Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask, VekImagePoint anchor, float* level,
            uint8_t* workBuffer) {
  constexpr int channels = Layout::channels, colours = Layout::colours;
  const Image<const T> windows = src.from(anchor.x + 1 - mask.width, anchor.y + 1 - mask.height, channels);
  const float inverseArea = 1 / ((float)mask.width * (float)mask.height);
  const Range range = rangeOf<Layout>(windows, roi, mask);
  const float unit = range.squared;

  float noise[colours];
  for (int c = 0; c < colours; ++c) noise[c] = loadOne(level + c);
  if (std::all_of(noise, noise + colours, [](float x) { return x >= leastNoise; })) {
    for (float& x : noise) x = x * unit * (float)mask.width * (float)mask.height;
  } else if (unit == 0) {  // a flat image
    for (int c = 0; c < colours; ++c) storeOne(level + c, noise[c] = 0);
  } else {
    estimateNoise<Layout, Sum>(windows, roi, mask, range, workBuffer, noise);
    for (int c = 0; c < colours; ++c) {
      constexpr bool isFloat = std::is_same_v<T, float>;
      float estimate = isFloat ? inverseArea * noise[c] / unit : inverseArea * (1 / unit) * noise[c];
      if (isFloat && estimate < 0x1p-46f) noise[c] = estimate = 0;  // less than floats can hold: a flat colour
      storeOne(level + c, estimate);
    }
  }
  if (std::all_of(noise, noise + colours, [](float x) { return x == 0; })) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
    return;
  }

  // Where there is no noise pixels stay as they are, and so they do around gaps.
  const bool hasGaps = range.leastOfGaps < INFINITY;
  const bool someStay = hasGaps || std::any_of(noise, noise + colours, [](float x) { return x == 0; });
  const Statistics<T> statistics(mask, range.scale);
  const auto noiseOfAll = perChannel<Layout>(noise, 1.0f);
  const auto filterStrip = [&](ptrdiff_t y, size_t i, size_t n, Totals<Sum> totals) {
    mapRow<Layout, 4>(TowardsMean<T>{statistics}, dst.row(y) + i, n, totals.values, totals.squares,
                      noiseOfAll.row(y), RowSource<T>{src.row(y) + i});
    for (size_t j = 0; someStay && j < n; ++j)
      if (const size_t c = j % channels; c < colours && (noise[c] == 0 || totals.squares.data[j] >= range.leastOfGaps))
        storeOne(dst.row(y) + i + j, loadOne(src.row(y) + i + j));
  };
  scanWindows<channels, Sum>(windows, roi, mask, range.scale, workBuffer, filterStrip);
}

template <class Layout, class T>
VekStatus filterWiener(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                       VekImagePoint anchor, float* level, uint8_t* workBuffer) {
  Check check;
  check.pointers(src.data, dst.data, level, workBuffer)
      .size(roi)
      .require(mask.width >= 2 && mask.height >= 2, vekStatusInvalidMask)
      .require(anchor.x >= 0 && anchor.x < mask.width && anchor.y >= 0 && anchor.y < mask.height,
               vekStatusAnchorOutsideMask)
      .strides(src.stride, dst.stride);
  for (int c = 0; c < Layout::colours && !check; ++c)
    check.require(loadOne(level + c) >= 0 && loadOne(level + c) < 1, vekStatusBadNoiseLevel);
  check.require(alignUp<uint8_t>(workBuffer, 16) != nullptr, vekStatusBadWorkBuffer);
  if (check) return check;

  const HiddenExceptions hidden;  // alphas take part, and may be any floats

  // The squares of so many bytes have a sum of 32 bits.
  constexpr int64_t maxArea = 33025;
  if constexpr (sizeof(T) == 1)
    if (areaOf(mask) <= maxArea) {
      filter<Layout, int32_t>(src, dst, roi, mask, anchor, level, workBuffer);
      return vekStatusOk;
    }
  filter<Layout, double>(src, dst, roi, mask, anchor, level, workBuffer);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterWienerGetBufferSize(VekImageSize roi, VekImageSize maskSize, int32_t channelCount,
                                         int32_t* bufferSize) {
  Check check;
  check.pointers(bufferSize)
      .size(roi)
      .channels(channelCount, 1, 3, 4)
      .require(maskSize.width >= 2 && maskSize.height >= 2, vekStatusInvalidMask);
  if (check) return check;
  return report(workBufferSize(roi, maskSize, channelCount), bufferSize, vekStatusInvalidSize);
}

#define FILTER_WIENER(type, layout)                                                                                   \
  VEK_IMAGE_TO_IMAGE(vekiFilterWiener_##type##_##layout##R, Element##type, Element##type, layout, filterWiener,       \
                     (VekImageSize, maskSize), (VekImagePoint, anchor), (float*, noise), (uint8_t*, workBuffer))
VEK_LAYOUTS(FILTER_WIENER, 8u)
VEK_LAYOUTS(FILTER_WIENER, 16s)
VEK_LAYOUTS(FILTER_WIENER, 32f)
