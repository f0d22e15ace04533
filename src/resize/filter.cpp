// The older resize of a whole image of bytes: a windowed sinc of three lobes, first down the columns, then along rows.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "frame/c_math.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "frame/spec.h"
#include "vek/resize.h"

namespace vek {

namespace {

// Destination pixels come in periods of `phases`, which cover `srcPeriod` source pixels. Each phase has a row of taps
// around its first source pixel.
struct FilterAxis {
  // The lengths are those given at initialization. The periods are the same ratio in lowest terms,
  // so 1920 to 1280 has srcPeriod 3 and phases 2.
  int32_t srcLength, dstLength;
  int32_t srcPeriod, phases;
  int32_t halfWidth;
  // One entry for each phase, while both tables of taps hold tapCount() entries for each, phase
  // after phase.
  Table<int32_t> first;
  Table<int16_t> taps, coarseTaps;  // of 512 and of 256 parts

  int32_t tapCount() const { return 2 * halfWidth + 1; }
  bool isScaled() const { return srcPeriod != phases; }
};

// The head of the caller's memory; the tables and the row lie behind it. As filterImage() writes
// into the row, calls that run at the same time need a spec each.
struct FilterSpec {
  uint32_t tag;
  FilterAxis y, x;
  Table<uint8_t> row;  // a source row out of the first pass, with its edge pixels repeated
};

bool isKnown(VekResizeFilterKind kind) { return kind == vekResizeKernelHannSinc || kind == vekResizeKernelLanczos3; }

// Not inlined: the compiler could move it out of the scope below. Specs of filters that reach as far as the limit would
// be too large.
[[gnu::noinline]] int32_t widenedHalf(int32_t srcPeriod, int32_t phases) {
  // Rounded down: 5 to 2 gives 7.5, thus 7 and 15 taps. The limit keeps both the conversion and 2
  // * halfWidth + 1 within 32 bits.
  return (int32_t)std::min(3.0f * (float)srcPeriod / (float)phases, 1e9f);
}

// Both lengths must be positive, which the callers check first. Three pixels on either side do for
// enlarging; only shrinking widens the filter.
FilterAxis makeFilterAxis(int32_t src, int32_t dst) {
  const int32_t divisor = std::gcd(src, dst);
  FilterAxis axis{src, dst, src / divisor, dst / divisor, 3, {}, {}, {}};
  const DefaultArithmetic scope;
  if (src > dst) axis.halfWidth = widenedHalf(axis.srcPeriod, axis.phases);
  return axis;
}

// The spec, as callers are told. Up to a size, it is more than the tables and a row need.
ToldSize filterSpecSize(VekImageSize src, VekImageSize dst) {
  const FilterAxis y = makeFilterAxis(src.height, dst.height), x = makeFilterAxis(src.width, dst.width);
  const double width = padded((double)src.width, 16);
  // The products are 64 bits wide, because phases and taps can each be large.
  const auto rows = [](const FilterAxis& axis) {
    return 448 * (int64_t)axis.phases + 2 * ((4 * (int64_t)axis.tapCount() + 15) * axis.phases & ~15);
  };
  const double known = width * padded((double)src.height + 2 * y.halfWidth + 2, 16) +
                       (width + padded((double)src.width + 2 * x.halfWidth + 2, 16)) * dst.height +
                       (double)(rows(y) + rows(x) + 312);
  if (known <= mostKeptSize) return known;
  // For each phase 4 bytes of `first`, and for each tap 2 bytes in either table.
  const auto tables = [](const FilterAxis& axis) { return 4 * (1 + (int64_t)axis.tapCount()) * axis.phases; };
  // Beyond the limit the size is just what initFilter() takes: the head, the tables, the weights
  // of the longer phase, the row with 2 * (halfWidth + 1) = tapCount() + 1 border pixels, and 3
  // bytes to align the start. A new part there needs its share here.
  return sizeof(FilterSpec) + tables(y) + tables(x) + 4 * (int64_t)std::max(y.tapCount(), x.tapCount()) + src.width +
         x.tapCount() + 1 + 3;
}

// The sum of a row of weights, long ones in lanes.
float sumWeights(const float* w, int32_t n) {
  float sum = 0;
  int32_t i = 0;
  const auto reduce = [](const float* lanes) { return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]); };
  if (n >= 16) {
    float parts[16] = {}, lanes[4];
    for (; i + 16 <= n; i += 16)
      for (int k = 0; k < 16; ++k) parts[k] += w[i + k];
    for (int l = 0; l < 4; ++l) lanes[l] = (parts[l] + parts[4 + l]) + (parts[8 + l] + parts[12 + l]);
    sum = reduce(lanes);
    if (n - i >= 4) {
      // The sum so far goes on in the first lane.
      float rest[4] = {sum};
      for (; i + 4 <= n; i += 4)
        for (int l = 0; l < 4; ++l) rest[l] += w[i + l];
      sum = reduce(rest);
    }
  }
  for (; i < n; ++i) sum += w[i];
  return sum;
}

// Integer taps from the weights of a phase, rounded; what the sum lacks goes to the largest taps, evenly on both sides.
// `isCentred` tells whether the phase lies on a source pixel; otherwise the first tap is 0 and takes no part.
void buildTaps(const float* weights, int32_t halfWidth, bool isCentred, int32_t scale, int16_t* taps) {
  const int32_t count = 2 * halfWidth + 1;
  const float sum = sumWeights(weights, count);
  int32_t rest = scale;
  for (int32_t j = 0; j < count; ++j) {
    const float value = weights[j] * (float)scale / sum;
    // Rounds halves away from zero, for both signs alike. This keeps mirrored weights mirrored as
    // taps.
    const int32_t magnitude = (int32_t)((double)std::fabs(value) + 0.5);
    taps[j] = (int16_t)(value < 0 ? -magnitude : magnitude);
    rest -= taps[j];
  }
  if (rest == 0) return;
  const int32_t unit = rest > 0 ? 1 : -1;
  // The tap that a unit changes least.
  const int32_t begin = isCentred ? 0 : 1, last = count - 1;
  // The weights are not scaled here, so a positive tap beyond its weight scores about minus its
  // size, and the largest wins: 300 with the weight 0.6 and a unit of 1 scores -301.6. A negative
  // tap scores above 0. Of equal scores the first is kept.
  const auto choose = [&](int32_t end) {
    float best = 100;
    int32_t chosen = begin;
    for (int32_t j = begin; j < end; ++j) {
      const float weight = weights[j], tap = (float)(taps[j] + unit), difference = weight - tap;
      const float score = difference >= 0 ? difference : -(weight + tap);
      if (score < best) {
        best = score;
        chosen = j;
      }
    }
    return chosen;
  };
  // With seven taps and a centred phase, 0 pairs with 6 and 3 is its own mirror. Otherwise begin
  // is 1: 1 pairs with 6 and 3 with 4.
  const auto mirror = [=](int32_t j) { return begin + last - j; };
  bool isSymmetric = true;
  for (int32_t j = 0; j < halfWidth; ++j) isSymmetric &= taps[begin + j] == taps[mirror(begin + j)];
  if (isSymmetric) {
    // The pairs below take two units at a time, so an odd one must go to the middle tap first.
    if (rest % 2 != 0) {
      // Without a middle tap, mirrored taps have an even sum, and both scales are even. The loop
      // below would step past 0 with an odd rest and not end there.
      if (!isCentred) return;
      taps[halfWidth] = (int16_t)(taps[halfWidth] + unit);
      rest -= unit;
    }
    // Chooses in the left half only and gives the mirrored tap the same unit, which keeps the
    // phase symmetric.
    for (; rest != 0; rest -= 2 * unit) {
      const int32_t j = choose(begin + halfWidth);
      taps[j] = (int16_t)(taps[j] + unit);
      taps[mirror(j)] = (int16_t)(taps[mirror(j)] + unit);
    }
  } else {
    // Without symmetry there is nothing to keep, so units go singly to whichever tap is chosen
    // among all.
    for (; rest != 0; rest -= unit) {
      const int32_t j = choose(count);
      taps[j] = (int16_t)(taps[j] + unit);
    }
  }
}

// The widened kernel at pi times the distance.
float weigh(float x, VekResizeFilterKind kind) {
  // Both formulas divide by x; 1 is their limit at 0.
  if (std::fabs((double)x) < 1e-7) return 1;
  // The third is taken in single precision and only then widened, which affects the last bits.
  const double whole = x, part = x / 3;
  if (kind == vekResizeKernelHannSinc) return (float)(c_math::sin(whole) * 0.5 * (c_math::cos(part) + 1.0) / whole);
  return (float)(c_math::sin(whole) / whole * (c_math::sin(part) / part));
}

// `weights` has room for a phase.
void fillAxis(FilterSpec& spec, const FilterAxis& axis, VekResizeFilterKind kind, float* weights) {
  const float src = (float)axis.srcPeriod, dst = (float)axis.phases;
  // The centre of a destination pixel, in source pixels. For 3 to 2 the first is 3 / 4 - 0.5 =
  // 0.25 and the step 1.5, so the second lies at 1.75.
  const float firstCentre = src / (2.0f * dst) - 0.5f, step = src / dst;
  const int32_t count = axis.tapCount();
  // Callers know what comes of the sum, but over many phases its roundings would move the image by whole pixels.
  const bool sumsUp = kind == vekResizeKernelHannSinc && axis.phases <= 4096;
  float centre = firstCentre;
  for (int32_t i = 0; i < axis.phases; ++i) {
    if (!sumsUp) centre = (float)i * step + firstCentre;
    // The same centre from whole numbers, free of summed roundings: for 3 to 2 and i = 1, (3 * 3 -
    // 2) / 4 = 1.75. The 64 bits keep the product from overflowing.
    const float position = (float)((2 * (int64_t)i + 1) * axis.srcPeriod - axis.phases) / (dst * 2.0f);
    // Can be -1 when enlarging: 1 to 2 begins at (1 - 2) / 4 = -0.25. The row's border and the
    // clamped source rows allow for that.
    const int32_t first = (int32_t)std::floor(position);
    for (int32_t j = 0; j < count; ++j) {
      float x = ((float)(j - axis.halfWidth) - centre) + (float)first;
      x = (float)(x * 3.141592653589793);
      // Shrinking stretches the kernel by the ratio, in step with the wider halfWidth.
      if (axis.srcLength > axis.dstLength) x *= dst / src;
      weights[j] = weigh(x, kind);
    }
    const float behind = centre - (float)first;
    const bool isCentred = !((behind >= 0 ? behind : -((float)first + centre)) > 1e-7);
    // Between two pixels, the tap at -halfWidth lies farther away than any on the right. With
    // three pixels to a side it is beyond the three lobes, where weigh() does not cut off.
    // buildTaps() relies on this 0.
    if (!isCentred) weights[0] = 0;
    axis.first.in(spec)[i] = first;
    // Both tables are rounded from the same weights, each for its own scale; one is not derived
    // from the other.
    buildTaps(weights, axis.halfWidth, isCentred, 512, axis.taps.in(spec) + (size_t)i * count);
    buildTaps(weights, axis.halfWidth, isCentred, 256, axis.coarseTaps.in(spec) + (size_t)i * count);
    if (sumsUp) centre += step;
  }
}

Check checkFilterSizes(VekImageSize src, VekImageSize dst, VekResizeFilterKind kind) {
  return Check().size(src, dst).require(isKnown(kind), vekStatusCombinationNotImplemented);
}

VekStatus getFilterSize(VekImageSize src, VekImageSize dst, VekResizeFilterKind kind, int32_t* size) {
  if (Check check = checkFilterSizes(src, dst, kind).pointers(size)) return check;
  return report(filterSpecSize(src, dst), size, vekStatusInvalidSize);
}

VekStatus initFilter(VekResizeFilterSpec* caller, VekImageSize src, VekImageSize dst, VekResizeFilterKind kind) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = checkFilterSizes(src, dst, kind)) return check;
  const ToldSize told = filterSpecSize(src, dst);
  // Refused before anything is written to the caller's memory.
  if (!isReportable(told)) return vekStatusInvalidSize;
  // May skip up to 3 bytes, which the told size includes. filterImage() aligns the same pointer
  // again and so finds the same spec.
  FilterSpec& spec = *alignUp<FilterSpec>(caller, 4);
  spec = {kind == vekResizeKernelHannSinc ? hannFilterTag : lanczosFilterTag, makeFilterAxis(src.height, dst.height),
          makeFilterAxis(src.width, dst.width), {}};
  Parts parts(sizeof(FilterSpec), told, 4);
  for (FilterAxis* const axis : {&spec.y, &spec.x}) {
    const size_t taps = (size_t)axis->phases * axis->tapCount();
    axis->first = parts.take<int32_t>(axis->phases);
    axis->taps = parts.take<int16_t>(taps);
    axis->coarseTaps = parts.take<int16_t>(taps);
  }
  // The axes are filled one after the other and share this room, so it must hold a phase of the
  // longer filter. It is not used after initialization.
  const int32_t most = std::max(spec.y.tapCount(), spec.x.tapCount());
  float* const weights = parts.take<float>(most).in(spec);
  // Must match the border in filterImage(), halfWidth + 1 pixels on each side.
  spec.row = parts.take<uint8_t>((size_t)src.width + 2 * (spec.x.halfWidth + 1));
  fillAxis(spec, spec.y, kind, weights);
  fillAxis(spec, spec.x, kind, weights);
  return vekStatusOk;
}

// How many of the first pixels of a row are made with taps of 256 parts: the whole blocks of some ratios.
int32_t coarsePixels(const FilterAxis& x, int32_t width) {
  struct Ratio { int8_t src, dst, block; };
  constexpr Ratio ratios[] = {
      {1, 2, 16}, {1, 3, 12}, {1, 4, 16},  {1, 5, 10}, {2, 3, 12}, {2, 5, 10}, {3, 4, 16},   {3, 5, 10},  {3, 8, 16},
      {4, 5, 10}, {4, 9, 9},  {5, 6, 12},  {7, 10, 10}, {8, 9, 9}, {8, 15, 15}, {9, 16, 16}, {10, 11, 11}, {2, 1, 8},
      {3, 1, 4},  {4, 1, 4},  {5, 1, 4},   {3, 2, 8},  {5, 2, 8},  {4, 3, 12}, {5, 3, 12},   {8, 3, 6},   {5, 4, 16},
      {9, 4, 8},  {6, 5, 10}, {10, 7, 7},  {9, 8, 16}, {15, 8, 8}, {16, 9, 9}, {11, 10, 10}};
  for (const Ratio& r : ratios)
    if (r.src == x.srcPeriod && r.dst == x.phases) return width / r.block * r.block;
  return 0;
}

// Negative taps can carry a sum below 0 or above 255.
uint8_t toByte(int32_t value) { return (uint8_t)std::clamp(value, 0, 255); }

VekStatus filterImage(Image<const uint8_t> src, VekImageSize srcSize, Image<uint8_t> dst, VekImageSize dstSize,
                      VekResizeFilterSpec* caller) {
  if (Check check = Check()
                        .pointers(src.data, dst.data, caller)
                        .strides(src.stride)
                        .size(srcSize)
                        .strides(dst.stride)
                        .size(dstSize))
    return check;
  // Must be the pointer that was given to initFilter(), since its alignment decides where the spec
  // lies.
  FilterSpec& spec = *alignUp<FilterSpec>(caller, 4);
  const FilterAxis &x = spec.x, &y = spec.y;
  // The row in the spec has room for srcLength pixels, so a wider source is refused. Where only
  // the width is scaled, the destination must have at least the rows of the source.
  if (Check check = Check()
                        .require(spec.tag == hannFilterTag || spec.tag == lanczosFilterTag, vekStatusSpecMismatch)
                        .require(srcSize.width <= x.srcLength, vekStatusInvalidSize)
                        .require(!x.isScaled() || y.isScaled() || dstSize.height >= srcSize.height,
                                 vekStatusInvalidSize))
    return check;
  if (!x.isScaled() && !y.isScaled()) {
    const int32_t width = std::min(srcSize.width, dstSize.width), height = std::min(srcSize.height, dstSize.height);
    for (int32_t i = 0; i < height; ++i) copyBytes(src.row(i), dst.row(i), width);
    return vekStatusOk;
  }
  // Where only the height changes, rows go to the destination as they are.
  const int32_t width = x.isScaled() ? srcSize.width : std::min(srcSize.width, dstSize.width);
  const int32_t border = x.halfWidth + 1, coarse = coarsePixels(x, dstSize.width);
  // Points behind the left border, so that negative offsets down to -border are valid.
  uint8_t* const row = spec.row.in(spec) + border;
  for (int32_t j = 0; j < dstSize.height; ++j) {
    uint8_t* const to = dst.row(j);
    uint8_t* const filtered = x.isScaled() ? row : to;
    // Rows beyond the image repeat its first or last one.
    const auto srcRow = [&](int32_t i) { return src.row(std::clamp(i, 0, srcSize.height - 1)); };
    if (y.isScaled()) {
      // For 3 to 2, halfWidth is 4. Row 5 has phase 1 and begins at 5 / 2 * 3 + 1 - 4 = 3, so its
      // nine taps cover rows 3 to 11.
      const int32_t phase = j % y.phases, top = j / y.phases * y.srcPeriod + y.first.in(spec)[phase] - y.halfWidth;
      const int16_t* const taps = y.taps.in(spec) + (size_t)phase * y.tapCount();
      constexpr int32_t atOnce = 256;
      // Strips of columns keep the sums in a small array on the stack, while the source is still
      // read row by row.
      for (int32_t i = 0; i < width; i += atOnce) {
        const int32_t count = std::min(atOnce, width - i);
        int32_t sums[atOnce];
        // Half of 512, so that the shift by 9 rounds to the nearest.
        std::fill_n(sums, count, 256);
        for (int32_t t = 0; t < y.tapCount(); ++t) {
          const uint8_t* const from = srcRow(top + t) + i;
          for (int32_t k = 0; k < count; ++k) sums[k] += from[k] * taps[t];
        }
        for (int32_t k = 0; k < count; ++k) filtered[i + k] = toByte(sums[k] >> 9);
      }
    } else {
      std::memcpy(filtered, srcRow(j), width);
    }
    if (!x.isScaled()) continue;
    // Only the border is filled anew for each row; the taps of the first and last columns read it.
    std::memset(row - border, row[0], border);
    std::memset(row + width, row[width - 1], border);
    // With 100 pixels and halfWidth 3, starts range from -4 to 97, and seven taps from 97 on end
    // at 103, the last border pixel. The clamp matters where the destination goes on past the end
    // of the source.
    const int32_t lowest = -border, highest = width + border - x.tapCount();
    for (int32_t i = 0; i < dstSize.width; ++i) {
      const int32_t phase = i % x.phases;
      const int64_t left = (int64_t)(i / x.phases) * x.srcPeriod + x.first.in(spec)[phase] - x.halfWidth;
      const uint8_t* const from = row + std::clamp<int64_t>(left, lowest, highest);
      const bool isCoarse = i < coarse;
      // The table, the rounding term and the shift have to agree: 256 parts with 128 and 8, or 512
      // with 256 and 9.
      const int16_t* const taps = (isCoarse ? x.coarseTaps : x.taps).in(spec) + (size_t)phase * x.tapCount();
      int32_t sum = isCoarse ? 128 : 256;
      for (int32_t t = 0; t < x.tapCount(); ++t) sum += from[t] * taps[t];
      to[i] = toByte(sum >> (isCoarse ? 8 : 9));
    }
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The order of calls is size, initialization, then any number of resizes with the same spec. The
// size and the initialization must be given the same lengths and kind.
VEK_EXPORT vekiResizeFilterGetSize_8u_C1R(VekImageSize srcSize, VekImageSize dstSize, VekResizeFilterKind kind,
                                          int32_t* size) {
  return getFilterSize(srcSize, dstSize, kind, size);
}
VEK_EXPORT vekiResizeFilterInit_8u_C1R(VekResizeFilterSpec* spec, VekImageSize srcSize, VekImageSize dstSize,
                                       VekResizeFilterKind kind) {
  return initFilter(spec, srcSize, dstSize, kind);
}
// The sizes may differ from those of the initialization within the checks of filterImage(), but
// the ratio stays that of the spec.
VEK_EXPORT vekiResizeFilter_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize, uint8_t* dst,
                                   int32_t dstStride, VekImageSize dstSize, VekResizeFilterSpec* spec) {
  return filterImage({src, srcStride}, srcSize, {dst, dstStride}, dstSize, spec);
}
