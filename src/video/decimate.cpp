// Shorter rows and columns, by a filter for each ratio.
#include <algorithm>

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/video.h"

namespace vek {

namespace {

// An output of a group: the weights, in units of 1/256, of `taps` samples from `first` on, counted from the group's
// first.
constexpr int maxTaps = 10;
// `first` may be negative, and weights behind `taps` are zero, which decimateRow relies on where
// there are 7.
struct Phase {
  int32_t first, taps;
  int16_t weights[maxTaps];
};

// Groups of `length` samples become `count`.
struct Ratio {
  int32_t length, count;
  Phase phases[7];
};

// Each filter's weights add up to 256, so a flat area keeps its level: (100 * 256 + 128) >> 8 is
// 100. Filters reach up to 4 samples beyond their group, so these must be readable around the
// region.
constexpr Ratio ratios[] = {  // by VekDecimationRatio
    {2, 1, {{-4, 10, {2, -6, -15, 33, 114, 114, 33, -15, -6, 2}}}},
    {5, 3, {{-4, 9, {1, -2, -18, 49, 151, 92, -10, -9, 2}},
            {-2, 9, {2, -9, -10, 92, 151, 49, -18, -2, 1}},
            {0, 8, {1, -16, 13, 130, 130, 13, -16, 1}}}},
    {3, 2, {{-3, 8, {2, -18, 27, 163, 102, -16, -5, 1}}, {-2, 8, {1, -5, -16, 102, 163, 27, -18, 2}}}},
    {10, 7, {{-3, 8, {3, -17, 25, 171, 94, -20, -1, 1}},
             {-2, 8, {1, -5, -15, 119, 160, 7, -13, 2}},
             {0, 7, {2, -21, 46, 180, 70, -22, 1}},
             {1, 8, {2, -9, -6, 141, 141, -6, -9, 2}},
             {3, 7, {1, -22, 70, 180, 46, -21, 2}},
             {4, 8, {2, -13, 7, 160, 119, -15, -5, 1}},
             {5, 8, {1, -1, -20, 94, 171, 25, -17, 3}}}},
    {4, 3, {{-3, 7, {2, -15, 22, 187, 81, -23, 2}},
            {-2, 8, {1, -4, -14, 145, 145, -14, -4, 1}},
            {0, 7, {2, -23, 81, 187, 22, -15, 2}}}},
};

VEK_INLINE __m128i widenBytes(__m128i x) { return _mm_cvtepu8_epi16(x); }

// 16 columns at a time, two rows in one multiplication.
void decimateColumns(const Phase& phase, Image<const uint8_t> src, uint8_t* dst, size_t n) {
  const auto run = [&](auto row, uint8_t* to, size_t i) {
    __m128i sums[4];
    // Half of 256, so that the shift by 8 below rounds to the nearest.
    for (__m128i& sum : sums) sum = _mm_set1_epi32(128);
    for (int t = 0; t < phase.taps; t += 2) {
      // With an odd number of taps the last row has no partner. It is paired with itself at weight
      // 0, so that no row behind the filter is read.
      const bool single = t + 1 == phase.taps;
      const __m128i a = readRegister(row(t) + i), b = single ? a : readRegister(row(t + 1) + i);
      // The first weight is cut to 16 bits, or the sign of a negative one would spoil its partner
      // in the upper half.
      const __m128i weights = _mm_set1_epi32((uint16_t)phase.weights[t] | (single ? 0 : phase.weights[t + 1] << 16));
      const __m128i low = _mm_unpacklo_epi8(a, b), high = _mm_unpackhi_epi8(a, b);  // pairs of bytes
      const __m128i pairs[4] = {widenBytes(low), widenBytes(_mm_srli_si128(low, 8)), widenBytes(high),
                                widenBytes(_mm_srli_si128(high, 8))};
      for (int k = 0; k < 4; ++k) sums[k] = _mm_add_epi32(sums[k], _mm_madd_epi16(pairs[k], weights));
    }
    for (__m128i& sum : sums) sum = _mm_srai_epi32(sum, 8);
    writeRegister(to, _mm_packus_epi16(_mm_packs_epi32(sums[0], sums[1]), _mm_packs_epi32(sums[2], sums[3])));
  };
  const auto inImage = [&](int t) { return src.row(t); };
  size_t i = 0;
  for (; i + 16 <= n; i += 16) run(inImage, dst + i, i);
  if (i == n) return;
  // The last 1 to 15 columns go through buffers, since `run` reads and writes 16 bytes and would
  // pass n. Bytes behind the copied ones only reach results that are dropped.
  uint8_t rows[maxTaps][16], result[16];
  for (int t = 0; t < phase.taps; ++t) std::copy(src.row(t) + i, src.row(t) + n, rows[t]);
  run([&](int t) { return rows[t]; }, result, 0);
  std::copy_n(result, n - i, dst + i);
}

// Reads exactly `taps` samples. Negative weights let sums leave the range of a byte: 255 under 33,
// 114, 114, 33 and 0 elsewhere gives (294 * 255 + 128) >> 8 = 293, stored as 255.
uint8_t weightedSum(const Phase& phase, const uint8_t* from) {
  int32_t sum = 128;
  for (int t = 0; t < phase.taps; ++t) sum += phase.weights[t] * from[t];
  return (uint8_t)std::clamp(sum >> 8, 0, 255);
}

// Phase after phase: 8 taps in one multiplication, and those behind them one by one.
void decimateRow(const Ratio& ratio, const uint8_t* src, uint8_t* dst, int32_t groups) {
  // Each phase runs over the whole row with its weights in one register. The next one reads the
  // same source again, so dst must not overlap it.
  for (int p = 0; p < ratio.count; ++p) {
    const Phase& phase = ratio.phases[p];
    const __m128i weights = readRegister(phase.weights);
    const uint8_t* from = src + phase.first;
    uint8_t* to = dst + p;
    int32_t g = 0;
    // Where there are 7 taps, 8 samples are read: not at the end.
    for (; g < groups - 1; ++g, from += ratio.length, to += ratio.count) {
      __m128i sum = _mm_madd_epi16(widenBytes(_mm_loadl_epi64((const __m128i*)from)), weights);
      // Adds up the four partial sums: halves are swapped and added, then neighbours, which leaves
      // the total in the lowest lane.
      sum = _mm_add_epi32(sum, _mm_shuffle_epi32(sum, 0x4E));
      int32_t total = _mm_cvtsi128_si32(_mm_add_epi32(sum, _mm_shuffle_epi32(sum, 0xB1))) + 128;
      for (int t = 8; t < phase.taps; ++t) total += phase.weights[t] * from[t];
      *to = (uint8_t)std::clamp(total >> 8, 0, 255);
    }
    // The last group, which may be the only one; without a whole group nothing is written.
    if (g < groups) *to = weightedSum(phase, from);
  }
}

Check checkDecimation(const uint8_t* src, int32_t srcStride, VekImageSize roi, const uint8_t* dst, int32_t dstStride,
                      VekDecimationRatio fraction) {
  return Check()
      .pointers(src, dst)
      .strides(srcStride, dstStride)
      .size(roi)
      .require(fraction >= vekKeepHalf && fraction <= vekKeepThreeQuarters, vekStatusBadDecimation);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiDecimateFilterRow_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcRoi, uint8_t* dst,
                                        int32_t dstStride, VekDecimationRatio fraction) {
  if (Check check = checkDecimation(src, srcStride, srcRoi, dst, dstStride, fraction)) return check;
  const Ratio& ratio = ratios[fraction];
  // Only whole groups are made: at 5 to 3, a width of 11 gives 2 groups and so 6 bytes a row. The
  // height stays.
  for (ptrdiff_t y = 0; y < srcRoi.height; ++y)
    decimateRow(ratio, Image<const uint8_t>{src, srcStride}.row(y), Image<uint8_t>{dst, dstStride}.row(y),
                srcRoi.width / ratio.length);
  return vekStatusOk;
}

VEK_EXPORT vekiDecimateFilterColumn_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcRoi, uint8_t* dst,
                                           int32_t dstStride, VekDecimationRatio fraction) {
  if (Check check = checkDecimation(src, srcStride, srcRoi, dst, dstStride, fraction)) return check;
  const Ratio& ratio = ratios[fraction];
  const Image<const uint8_t> from = {src, srcStride};
  for (ptrdiff_t group = 0; group < srcRoi.height / ratio.length; ++group)
    for (int p = 0; p < ratio.count; ++p) {
      const Phase& phase = ratio.phases[p];
      // The view starts at the phase's first row, so that its row t meets weight t. At 5 to 3,
      // group 1 with p = 1 reads 9 rows from 5 - 2 = 3 on and writes row 4.
      decimateColumns(phase, {from.row(group * ratio.length + phase.first), srcStride},
                      Image<uint8_t>{dst, dstStride}.row(group * ratio.count + p), srcRoi.width);
    }
  return vekStatusOk;
}
