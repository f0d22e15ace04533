// One level of a wavelet transform, in strips as wide as the work buffer holds rows. Each result row needs the images
// filtered down the columns first, into two rows of the buffer, and these are then filtered along.
//
// Fixed for callers: the sizes they are told, and the order in which products are added, which is another for each way.
#include <algorithm>

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "frame/spec.h"
#include "vek/wavelet.h"

namespace vek {

namespace {

// The told buffer sizes and the arrays in synthesiseStrip are made for this width, so no strip may
// be wider. An image strip is twice as wide, 512 columns.
constexpr int32_t stripWidth = 256;  // in columns of the bands

// --- Specs --------------------------------------------------------------------------------------------------------

// Result r of a filter is the sum of tap j times sample r + anchor - j.
struct Filter {
  // Result r takes samples r - before() to r + anchor. With length 4 and anchor 1 these are r - 2
  // to r + 1, tap 3 meeting the first of them.
  int32_t length, anchor;
  Table<float> taps;  // each four times, the last first: the order of the samples

  // Not negative, since checkFilters turns away anchors outside the filter.
  int32_t before() const { return length - 1 - anchor; }
  // Of every second sample, as the inverse transform has them.
  int32_t halfBefore() const { return before() / 2; }
  // The second pixel of a pair reaches furthest, to place anchor + 1 of the row with zeros between
  // its samples. With anchor 2 that is place 3, a zero, so the last band sample needed is number
  // 1, at place 2.
  int32_t halfAfter() const { return (anchor + 1) / 2; }
};

struct WaveletSpec {
  // Tells the way and the number of channels the spec was made for. The transforms compare it
  // before they use the filters.
  SpecTag tag;
  Filter low, high;
};

constexpr size_t specAlignment = 16;
// The caller's pointer need not be aligned. init rounds it up in the same way, so both find the
// spec at the same place as long as it stays where it was initialised.
const WaveletSpec& specAt(const void* caller) { return *alignUp<const WaveletSpec>(caller, specAlignment); }

// Lengths of at least 2 also leave one tap or more for each run of everySecondTap, which
// synthesiseRow relies on when it starts with product 0.
Check checkFilters(Check check, const Filter& low, const Filter& high) {
  const auto holdsAnchor = [](const Filter& filter) { return filter.anchor >= 0 && filter.anchor < filter.length; };
  return check.require(low.length >= 2 && high.length >= 2, vekStatusInvalidSize)
      .require(holdsAnchor(low) && holdsAnchor(high), vekStatusAnchorOutsideMask);
}

// The taps that meet the samples from `first` on.
struct Run {
  // `step` is the distance between taps in floats: 4 takes each tap, 8 every second one. `first`
  // is counted from the sample at the result's own place and may be negative, so whoever gives the
  // samples must have some ahead of that place.
  const float* taps;
  int32_t step, first, count;

  // Its products with the samples that sample(k) gives, N at a time.
  template <int N>
  VEK_INLINE Lanes<float, N> product(int32_t k, const Lanes<float, N>& sample) const {
    // As a tap is stored four times, one load fills a register with it, and the same register
    // serves all those of the sample.
    const auto tap = load<4>(taps + (ptrdiff_t)k * step).v;
    return eachRegister<float>([=](auto x) { return x * tap; }, sample);
  }
};
// For result 0 of the forward transform.
Run allTaps(const WaveletSpec& spec, const Filter& filter) {
  // The stored order has the last tap first, so tap and sample both go forward with k. With length
  // 4 and anchor 1, k = 0 pairs tap 3 with sample -2, and k = 3 pairs tap 0 with sample 1.
  return {filter.taps.in(spec), 4, -filter.before(), filter.length};
}
// For result 0 or 1 of the inverse transform: every second of its samples is zero, and left out.
Run everySecondTap(const WaveletSpec& spec, const Filter& filter, int32_t result) {
  // Leaves out the first tap if it would meet a zero. With length 5 and anchor 2, result 0 skips
  // nothing and pairs taps 4, 2, 0 with band samples -1, 0, 1; result 1 skips one and pairs taps
  // 3, 1 with samples 0, 1. The dividend for `first` is always even, so that halving a negative
  // one does not round.
  const int32_t skipped = (filter.before() + result) % 2;
  return {filter.taps.in(spec) + 4 * skipped, 8, (result + skipped - filter.before()) / 2,
          (filter.length - skipped + 1) / 2};
}

// --- Sums of products, each in its order --------------------------------------------------------------------------

template <class Sum>
VEK_INLINE Sum addInOrder(Sum sum, int32_t first, int32_t count, auto product) {
  // Strictly from left to right. Float sums depend on their order in the last bits, so regrouping
  // them here would change results.
  for (int32_t k = first; k < count; ++k) sum += product(k);
  return sum;
}
// Products 0, 2, 4, ... and 1, 3, 5, ... are summed apart. With an odd count the last one goes to
// the even sum: of 5 products, `even` gets three and `odd` two.
template <class Sum>
VEK_INLINE Sum sumEvenAndOdd(int32_t count, auto product) {
  Sum even = {}, odd = {};
  int32_t k = 0;
  for (; k + 2 <= count; k += 2) even += product(k), odd += product(k + 1);
  if (k < count) even += product(k);
  return even + odd;
}
template <class Sum>
VEK_INLINE Sum sumByFour(int32_t count, auto product) {
  // Of 6 products, the first four go to one sum each, these are joined crosswise, and products 4
  // and 5 are then added singly. With fewer than 4 the sums stay zero and all products are added
  // in order.
  Sum s[4] = {};
  int32_t k = 0;
  for (; k + 4 <= count; k += 4) {
    VEK_UNROLL
    for (int j = 0; j < 4; ++j) s[j] += product(k + j);
  }
  return addInOrder((s[0] + s[2]) + (s[1] + s[3]), k, count, product);
}

// f(i, size) for blocks of `size` elements that cover n of them.
template <int N>
using Size = std::integral_constant<int, N>;
// For n = 23 the calls are one of 16 at 0, one of 4 at 16, and three of 1 at 20 to 22. The size is
// passed as a type, so that f can use it as a template argument. f must treat elements
// independently and in the same order for each size, or results would depend on where a block
// begins.
template <class F>
VEK_INLINE void inBlocks(size_t n, F f) {
  size_t i = 0;
  for (; i + 16 <= n; i += 16) f(i, Size<16>());
  for (; i + 4 <= n; i += 4) f(i, Size<4>());
  for (; i < n; ++i) f(i, Size<1>());
}
#define INLINE __attribute__((always_inline))  // for closures, which sums must not call

// --- Down the columns ---------------------------------------------------------------------------------------------
// n floats of the result that belongs to row 0 of the image or the bands.

void analyseColumns(const Run& run, Image<const float> src, size_t n, float* out) {
  // Rows run.first to run.first + run.count - 1 are read, counted from the result's row. Nothing
  // is made up at the borders, so callers must have valid pixels above and below the part they
  // transform.
  inBlocks(n, [=]<int N>(size_t i, Size<N>) INLINE {
    const auto product = [=](int32_t k) INLINE { return run.product(k, load<N>(src.row(run.first + k) + i)); };
    store(out + i, addInOrder(Lanes<float, N>{}, 0, run.count, product));
  });
}

void synthesiseColumns(const Run& low, Image<const float> lowBand, const Run& high, Image<const float> highBand,
                       size_t n, float* out) {
  inBlocks(n, [=]<int N>(size_t i, Size<N>) INLINE {
    const auto lowProduct = [=](int32_t k) INLINE { return low.product(k, load<N>(lowBand.row(low.first + k) + i)); };
    const auto highProduct = [=](int32_t k) INLINE {
      return high.product(k, load<N>(highBand.row(high.first + k) + i));
    };
    // The high products continue the low sum one by one, except where there are exactly two.
    auto sum = addInOrder(Lanes<float, N>{}, 0, low.count, lowProduct);
    // Two high products are added to each other before the low sum joins them. This rounds
    // differently from adding them singly, so the case is more than a shortcut and has to stay.
    if (high.count == 2) sum = (highProduct(0) + highProduct(1)) + sum;
    else sum = addInOrder(sum, 0, high.count, highProduct);
    store(out + i, sum);
  });
}

// --- Along the rows -----------------------------------------------------------------------------------------------

template <int Channels>
void copyPixel(const float* from, float* to) {
  std::memcpy((void*)to, (const void*)from, Channels * sizeof(float));
}

// Pixels 0, 2, 4, ... of a row, and 1, 3, 5, ...
template <int Channels>
void split(const float* pixels, size_t count, float* even, float* odd) {
  // Pixel i goes to place i / 2 of its half: with three channels, pixel 5 starts at float 6 of
  // `odd`. Eight floats at a time are only possible with one channel, where lanes are pixels.
  size_t i = 0;
  if constexpr (Channels == 1) {
    for (; i + 8 <= count; i += 8) {
      const auto x = load<8>(pixels + i);
      store(even + i / 2, evenLanes(x));
      store(odd + i / 2, oddLanes(x));
    }
  }
  for (; i < count; ++i) copyPixel<Channels>(pixels + i * Channels, (i % 2 ? odd : even) + i / 2 * Channels);
}
// Undoes split: pixel i comes from place i / 2 of the half that its parity names. The blocks of 8
// take 4 pixels from each half.
template <int Channels>
void join(const float* even, const float* odd, size_t count, float* pixels) {
  size_t i = 0;
  if constexpr (Channels == 1) {
    for (; i + 8 <= count; i += 8) store(pixels + i, interleaved(load<4>(even + i / 2), load<4>(odd + i / 2)));
  }
  for (; i < count; ++i) copyPixel<Channels>((i % 2 ? odd : even) + i / 2 * Channels, pixels + i * Channels);
}

// --- Sizes --------------------------------------------------------------------------------------------------------
// Specs are smaller than callers are told.

struct Sizes {
  // In bytes, and 64 bits wide because 16 * length alone can exceed 32 bits.
  int64_t spec, buffer;
};

// The columns of the image that a strip needs, and how many lie left of its first.
struct SourceColumns {
  // The last band column, bandColumns - 1, reaches image column 2 * (bandColumns - 1) + anchor.
  // For 256 band columns and two filters of length 4 and anchor 1, columns -2 to 511 are needed:
  // left is 2 and all is 514.
  int64_t left, all;

  // `all` is computed from `left`, so `left` must stay declared first.
  SourceColumns(const Filter& low, const Filter& high, int32_t bandColumns)
      : left(std::max(low.before(), high.before())),
        all(left + 2 * bandColumns + std::max(low.anchor, high.anchor) - 1) {}
};

// The row length is that for a full strip, whatever the image's width, so one buffer serves images
// of any width. Both rows are as long as the filter with the further reach needs.
Sizes forwardSizes(int32_t channels, const Filter& low, const Filter& high) {
  const auto specPart = [=](int64_t length) {
    const int64_t alongRows = channels == 1 ? padded(4 * length, 16) + (length + 1) / 2 * 16 : padded(12 * length, 16);
    return 16 + alongRows + 16 + 16 * length;
  };
  const int64_t row = SourceColumns(low, high, stripWidth).all * channels * 4;
  return {specPart(low.length) + specPart(high.length) + 112, padded(row, 32) + row + 16};
}

// Here each row has its own length, since it is only filtered along by one filter: the first by
// the low one, the second by the high one.
Sizes inverseSizes(int32_t channels, const Filter& low, const Filter& high) {
  const auto specPart = [=](int64_t length) {
    const int64_t even = (length + 1) / 2, odd = length / 2;
    const int64_t alongRows = channels == 1 ? 16 + 32 * even : 32 + padded(4 * even, 16) + padded(4 * odd, 16);
    return alongRows + padded(4 * length, 16) + 32 + 16 * length;
  };
  const auto row = [=](const Filter& filter) {
    return ((int64_t)filter.halfBefore() + filter.halfAfter() + stripWidth) * channels * 4;
  };
  return {specPart(low.length) + specPart(high.length) + 176, padded(row(low), 32) + row(high) + 16};
}

// --- Forward ------------------------------------------------------------------------------------------------------

template <class T>
struct Bands {
  // By the filters down and then along: approx is low and low, vertDetail high and low, horzDetail
  // low and high, diagDetail high and high.
  Image<T> approx, vertDetail, horzDetail, diagDetail;
};

// A row of the image, filtered down the columns, with its even pixels together and its odd ones.
template <int Channels>
struct SplitRow {
  // Neighbouring results lie two pixels apart in the image. With the halves separate, the pixels
  // they need for one tap are neighbours too, and can be loaded together. Of 5 pixels, `even` has
  // 3 and `odd` the 2 behind them.
  float *even, *odd;

  SplitRow(float* memory, size_t pixels) : even(memory), odd(memory + (pixels + 1) / 2 * Channels) {}

  void fill(const Run& down, Image<const float> src, size_t pixels) {
    // Must be even, so that each piece begins with an even pixel and x / 2 is its exact place in
    // both halves.
    constexpr size_t pieceSize = 256;
    alignas(16) float piece[pieceSize * Channels];
    for (size_t x = 0; x < pixels; x += pieceSize) {
      const size_t count = std::min(pieceSize, pixels - x);
      analyseColumns(down, src.from(x, 0, Channels), count * Channels, piece);
      split<Channels>(piece, count, even + x / 2 * Channels, odd + x / 2 * Channels);
    }
  }
  // What follows in memory are the pixels 2, 4, ... further on: from(5) points at place 2 of
  // `odd`, and pixel 7 comes next.
  const float* from(size_t pixel) const { return (pixel % 2 ? odd : even) + pixel / 2 * Channels; }

  // Result r sums tap k times pixel start + k + 2 * r. The factor 2 is not seen here, as it comes
  // from the halves: going i floats on in one of them passes two pixels of the image for each
  // pixel of the result.
  void analyse(const Run& along, size_t start, size_t pixels, float* out) const {
    inBlocks(pixels * Channels, [=, this]<int N>(size_t i, Size<N>) INLINE {
      const auto product = [=, this](int32_t k) INLINE { return along.product(k, load<N>(from(start + k) + i)); };
      // The two orders of addition belong to the numbers of channels and round differently.
      if constexpr (Channels == 1) store(out + i, sumEvenAndOdd<Lanes<float, N>>(along.count, product));
      else store(out + i, sumByFour<Lanes<float, N>>(along.count, product));
    });
  }
};

template <int Channels>
void analyseStrip(const WaveletSpec& spec, Image<const float> src, const Bands<float>& bands, int32_t x, int32_t width,
                  int32_t height, uint8_t* workBuffer) {
  // The same two runs serve down the columns and along the rows.
  const Run low = allTaps(spec, spec.low), high = allTaps(spec, spec.high);
  const SourceColumns columns(spec.low, spec.high, width);
  // Made for a full strip, so the rows of a narrower last one fit as well.
  WorkBuffer buffer(workBuffer, forwardSizes(Channels, spec.low, spec.high).buffer);
  SplitRow<Channels> lowRow(buffer.take<float>(columns.all * Channels, 16), columns.all);
  SplitRow<Channels> highRow(buffer.take<float>(columns.all * Channels, 16), columns.all);
  for (int32_t y = 0; y < height; ++y) {
    // Row 0 is now the image row that belongs to band row y, and column 0 the first that either
    // filter needs. The image is read anew for each strip, so bands written over it would change
    // later results.
    const Image<const float> rows = src.from(2 * x - columns.left, (ptrdiff_t)2 * y, Channels);
    lowRow.fill(low, rows, columns.all);
    highRow.fill(high, rows, columns.all);
    const auto analyse = [&](const SplitRow<Channels>& row, const Run& along, Image<float> band) {
      // `left` is the larger reach of the two filters, so the start is never negative. If low
      // reaches 2 pixels back and high 4, the low filter starts at pixel 2 of the row and the high
      // one at 0.
      row.analyse(along, (size_t)(columns.left + along.first), width, band.row(y) + (size_t)x * Channels);
    };
    // Each row filtered down serves two bands, which is why both are filled before anything is
    // filtered along.
    analyse(lowRow, low, bands.approx);
    analyse(lowRow, high, bands.horzDetail);
    analyse(highRow, low, bands.vertDetail);
    analyse(highRow, high, bands.diagDetail);
  }
}

// --- Inverse ------------------------------------------------------------------------------------------------------

template <int Channels>
void synthesiseRow(const Run& low, const float* lowRow, const Run& high, const float* highRow, size_t pixels,
                   float* out) {
  // Makes every second pixel of an image row: the runs for result 0 give the even ones, those for
  // result 1 the odd ones. The rows must point at the strip's first band pixel, with halfBefore()
  // pixels ahead of it, because run.first may be negative.
  inBlocks(pixels * Channels, [=]<int N>(size_t i, Size<N>) INLINE {
    const auto sum = [=](const Run& run, const float* row) INLINE {
      const auto product = [=](int32_t k) INLINE {
        return run.product(k, load<N>(row + (ptrdiff_t)(run.first + k) * Channels + i));
      };
      // Starts with the first product instead of zero, which keeps a sum of negative zeros
      // negative. There must be at least one product.
      if constexpr (Channels == 1) return addInOrder(product(0), 1, run.count, product);
      else return sumByFour<Lanes<float, N>>(run.count, product);
    };
    // Low and high are summed apart and then added, unlike in synthesiseColumns, where one sum
    // goes on from the other.
    store(out + i, sum(low, lowRow) + sum(high, highRow));
  });
}

template <int Channels>
void synthesiseStrip(const WaveletSpec& spec, const Bands<const float>& bands, Image<float> dst, int32_t x,
                     int32_t width, int32_t height, uint8_t* workBuffer) {
  // The index is the parity of the image row when used down the columns, and that of the pixel
  // when used along a row.
  const Run low[] = {everySecondTap(spec, spec.low, 0), everySecondTap(spec, spec.low, 1)};
  const Run high[] = {everySecondTap(spec, spec.high, 0), everySecondTap(spec, spec.high, 1)};
  WorkBuffer buffer(workBuffer, inverseSizes(Channels, spec.low, spec.high).buffer);
  const auto takeRow = [&](const Filter& along) {
    return buffer.take<float>(((size_t)along.halfBefore() + width + along.halfAfter()) * Channels, 16);
  };
  float *const lowRow = takeRow(spec.low), *const highRow = takeRow(spec.high);
  alignas(16) float even[stripWidth * Channels], odd[stripWidth * Channels];
  for (int32_t y = 0; y < height; ++y) {
    // A band row gives two image rows, 2 * y and 2 * y + 1, which differ in the taps used down the
    // columns.
    for (int result = 0; result < 2; ++result) {
      // A row for the filter along it, from two bands.
      const auto fill = [&](const Filter& along, Image<const float> lowBand, Image<const float> highBand, float* row) {
        // The origin moves left by the filter's reach, so band pixels beside the strip are read,
        // and at the borders pixels outside the given size. Callers must have them there.
        const auto from = [&](Image<const float> band) { return band.from(x - along.halfBefore(), y, Channels); };
        synthesiseColumns(low[result], from(lowBand), high[result], from(highBand),
                          ((size_t)along.halfBefore() + width + along.halfAfter()) * Channels, row);
      };
      // The bands are paired by the filter that follows along the row: approx and vertDetail meet
      // the low one, horzDetail and diagDetail the high one.
      fill(spec.low, bands.approx, bands.vertDetail, lowRow);
      fill(spec.high, bands.horzDetail, bands.diagDetail, highRow);

      // Skips the pixels that are only there for the filter's reach, so that index 0 is band
      // column x.
      const float *const lowStart = lowRow + (size_t)spec.low.halfBefore() * Channels,
                  *const highStart = highRow + (size_t)spec.high.halfBefore() * Channels;
      synthesiseRow<Channels>(low[0], lowStart, high[0], highStart, width, even);
      synthesiseRow<Channels>(low[1], lowStart, high[1], highStart, width, odd);
      join<Channels>(even, odd, (size_t)width * 2, dst.row((ptrdiff_t)2 * y + result) + (size_t)2 * x * Channels);
    }
  }
}

// --- Operations ---------------------------------------------------------------------------------------------------

// f(x, width) for each strip.
void inStrips(int32_t width, auto f) {
  // A width of 600 gives strips of 256, 256 and 88 columns. They run one after the other and use
  // the same work buffer.
  for (int32_t x = 0; x < width; x += stripWidth) f(x, std::min(stripWidth, width - x));
}

template <int Channels>
VekStatus transform(Image<const float> src, const Bands<float>& bands, VekImageSize bandSize, const void* caller,
                    uint8_t* workBuffer) {
  constexpr SpecTag tag = Channels == 1 ? forwardWaveletC1Tag : forwardWaveletC3Tag;
  const bool hasImages = src.data && bands.approx.data && bands.vertDetail.data && bands.horzDetail.data &&
                         bands.diagDetail.data;
  Check check = Check().pointers(caller, workBuffer);
  // With one channel, null images are reported before the spec is looked at; with three they wait
  // for the checks below, beside the tag.
  if (Channels == 1) check.require(hasImages, vekStatusNullPointer);
  if (check) return check;
  // Reads the spec, so it must come after the return for a null pointer.
  if (check.require(specAt(caller).tag == tag, vekStatusSpecMismatch)
          .require(hasImages, vekStatusNullPointer)
          .size(bandSize)
          .strides(src.stride, bands.approx.stride, bands.vertDetail.stride, bands.horzDetail.stride,
                   bands.diagDetail.stride))
    return check;
  inStrips(bandSize.width, [&](int32_t x, int32_t width) {
    analyseStrip<Channels>(specAt(caller), src, bands, x, width, bandSize.height, workBuffer);
  });
  return vekStatusOk;
}

template <int Channels>
VekStatus transformBack(const Bands<const float>& bands, VekImageSize bandSize, Image<float> dst, const void* caller,
                        uint8_t* workBuffer) {
  constexpr SpecTag tag = Channels == 1 ? inverseWaveletC1Tag : inverseWaveletC3Tag;
  // A check of its own, since the arguments of the chain below are evaluated even when an earlier
  // link has failed, and specAt(caller).tag must not be read through null.
  if (Check check = Check().pointers(caller, workBuffer)) return check;
  if (Check check = Check()
                        .require(specAt(caller).tag == tag, vekStatusSpecMismatch)
                        .pointers(dst.data, bands.approx.data, bands.vertDetail.data, bands.horzDetail.data,
                                  bands.diagDetail.data)
                        .size(bandSize)
                        .strides(bands.approx.stride, bands.vertDetail.stride, bands.horzDetail.stride,
                                 bands.diagDetail.stride, dst.stride))
    return check;
  inStrips(bandSize.width, [&](int32_t x, int32_t width) {
    synthesiseStrip<Channels>(specAt(caller), bands, dst, x, width, bandSize.height, workBuffer);
  });
  return vekStatusOk;
}

// --- Size queries and initialisation ------------------------------------------------------------------------------

using SizeQuery = Sizes (*)(int32_t channels, const Filter& low, const Filter& high);

// The filters come without taps, as sizes depend on lengths and anchors alone.
VekStatus getSize(SizeQuery sizes, int32_t channels, Filter low, Filter high, int32_t* specSize, int32_t* bufferSize) {
  if (Check check = checkFilters(Check().pointers(specSize, bufferSize).channels(channels, 1, 3), low, high))
    return check;
  const auto [spec, buffer] = sizes(channels, low, high);
  // The sizes are 64 bits wide and the caller's integers 32, so they are handed over by report and
  // not simply assigned.
  return report({{spec, specSize}, {buffer, bufferSize}}, vekStatusInvalidSize);
}

VekStatus init(SpecTag tag, SizeQuery sizes, int32_t channels, void* caller, const float* lowTaps, Filter low,
               const float* highTaps, Filter high) {
  if (Check check = checkFilters(Check().pointers(caller, lowTaps, highTaps), low, high)) return check;
  WaveletSpec& spec = *alignUp<WaveletSpec>(caller, specAlignment);
  // The taps lie behind the WaveletSpec in the same memory, within the size that callers were
  // told.
  Parts parts(sizeof(WaveletSpec), sizes(channels, low, high).spec, specAlignment);
  const auto copyTaps = [&](const float* taps, Filter& filter) {
    filter.taps = parts.take<float>((size_t)filter.length * 4, 16);
    float* to = filter.taps.in(spec);
    // Taps a, b, c are stored as c c c c b b b b a a a a, the order that allTaps and
    // everySecondTap count on.
    for (int32_t j = filter.length - 1; j >= 0; --j, to += 4) store(to, broadcast<4>(loadOne(taps + j)));
  };
  copyTaps(lowTaps, low);
  copyTaps(highTaps, high);
  // Comes after both copies, because they set the `taps` of low and high that are stored here.
  spec = {tag, low, high};
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The empty braces stand for the taps, which a size query does not have.
#define GET_SIZE(name, sizes)                                                                                        \
  VEK_EXPORT vekiWT##name##GetSize_32f(int32_t channelCount, int32_t lowLength, int32_t lowAnchor,                   \
                                       int32_t highLength, int32_t highAnchor, int32_t* specSize,                    \
                                       int32_t* bufferSize) {                                                        \
    return getSize(sizes, channelCount, {lowLength, lowAnchor, {}}, {highLength, highAnchor, {}}, specSize,          \
                   bufferSize);                                                                                      \
  }
// One query for each way serves both layouts, since the number of channels is an argument. The
// Init functions carry the layout in their names, and so need no check of it.
GET_SIZE(Fwd, forwardSizes)
GET_SIZE(Inv, inverseSizes)

#define INIT(name, way, layout)                                                                                      \
  VEK_EXPORT vekiWT##name##Init_32f_##layout##R(VekWavelet##name##Spec* spec, const float* lowTaps,                  \
                                                int32_t lowLength, int32_t lowAnchor, const float* highTaps,         \
                                                int32_t highLength, int32_t highAnchor) {                            \
    return init(way##Wavelet##layout##Tag, way##Sizes, layout::channels, spec, lowTaps, {lowLength, lowAnchor, {}},  \
                highTaps, {highLength, highAnchor, {}});                                                             \
  }
INIT(Fwd, forward, C1)
INIT(Fwd, forward, C3)
INIT(Inv, inverse, C1)
INIT(Inv, inverse, C3)

#define TRANSFORMS(channels)                                                                                         \
  VEK_EXPORT vekiWTFwd_32f_C##channels##R(                                                                           \
      const float* src, int32_t srcStride, float* approxBand, int32_t approxStride, float* vertDetailBand,           \
      int32_t vertDetailStride, float* horzDetailBand, int32_t horzDetailStride, float* diagDetailBand,              \
      int32_t diagDetailStride, VekImageSize bandSize, const VekWaveletFwdSpec* spec, uint8_t* workBuffer) {         \
    return transform<channels>({src, srcStride},                                                                     \
                               {{approxBand, approxStride}, {vertDetailBand, vertDetailStride},                      \
                                {horzDetailBand, horzDetailStride}, {diagDetailBand, diagDetailStride}},             \
                               bandSize, spec, workBuffer);                                                          \
  }                                                                                                                  \
  VEK_EXPORT vekiWTInv_32f_C##channels##R(                                                                           \
      const float* approxBand, int32_t approxStride, const float* vertDetailBand, int32_t vertDetailStride,          \
      const float* horzDetailBand, int32_t horzDetailStride, const float* diagDetailBand, int32_t diagDetailStride,  \
      VekImageSize bandSize, float* dst, int32_t dstStride, const VekWaveletInvSpec* spec, uint8_t* workBuffer) {    \
    return transformBack<channels>({{approxBand, approxStride}, {vertDetailBand, vertDetailStride},                  \
                                    {horzDetailBand, horzDetailStride}, {diagDetailBand, diagDetailStride}},         \
                                   bandSize, {dst, dstStride}, spec, workBuffer);                                    \
  }
TRANSFORMS(1)
TRANSFORMS(3)
