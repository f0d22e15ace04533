// The resize of a region of a 4:2:2 image in one call, with tables in the work buffer.
#include <cmath>

#include "frame/exports.h"
#include "frame/spec.h"
#include "resize/interleaved_bytes.h"
#include "sampling/positions.h"
#include "sampling/weights.h"
#include "vek/resize.h"

namespace vek {

namespace {

bool isKnown(VekInterpolationMethod method) {
  return isOneOf(method, vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic, vekInterpLanczos);
}

// The work buffer, as callers are told.
int64_t workSize(VekImageSize dst, VekInterpolationMethod method) {
  const int64_t d = dst.width & ~1, pairs = d / 2, h = dst.height;
  const auto a16 = [](int64_t n) { return padded(n, 16); };
  // Rounds down after a constant was added: for d = 10, 8 * 10 + 252 is 332, which becomes 256.
  const auto down = [](int64_t n, int64_t unit) { return n / unit * unit; };
  const int64_t positions = 4 * (a16(pairs) + a16(d) + a16(h)) + 64;
  switch (method) {
    case vekInterpNearest: return positions;
    case vekInterpLinear:
      return positions + down(8 * d + 252, 128) + 4 * a16(d) + 8 * padded(d, 32) + 4 * a16(h) + 4 * a16(pairs);
    case vekInterpLanczos:
      return positions + 4 * (2 * down(6 * d + 191, 32) + 3 * down(3 * d + 95, 32) + a16(d) + a16(pairs) +
                              down(6 * h + 191, 32) + a16(h));
    // Both cubic methods end here, since callers have already refused unknown ones.
    default:
      return positions + 2 * down(16 * d + 508, 128) + 3 * down(8 * d + 252, 128) + 4 * a16(d) + 4 * a16(pairs) +
             down(16 * h + 508, 128) + 4 * a16(h);
  }
}

VekStatus getBufferSize(VekImageRect roi, VekImageSize dst, VekInterpolationMethod method, int32_t* bufferSize) {
  if (Check check = Check()
                        .require(roi.width >= 2 && dst.width >= 2 && roi.height >= 1 && dst.height >= 1,
                                 vekStatusInvalidSize)
                        .require(isKnown(method), vekStatusUnsupportedInterpolation)
                        .pointers(bufferSize))
    return check;
  // A size that can't be reported comes before the warning about odd sizes, so the warning means
  // that bufferSize was written.
  if (Check check = report(workSize(dst, method), bufferSize, vekStatusInvalidSize)) return check;
  return (roi.x | roi.width | dst.width) & 1 ? vekStatusOddSizeWarning : vekStatusOk;
}

struct Call {
  Image<const uint8_t> src;
  VekImageSize srcSize;
  VekImageRect roi;  // inside the image at the right and the bottom
  Image<uint8_t> dst;
  VekImageSize dstSize;

  // Clearing the lowest bit goes down to the start of a pair for negative columns too: 5 becomes
  // 4, and -3 becomes -4.
  int32_t firstColumn() const { return roi.x & ~1; }
  int32_t dstWidth() const { return dstSize.width & ~1; }
};

// Every destination pair takes one source pair as it is. Positions outside the image take its nearest pixels.
void resizeNearest(const Call& call, WorkBuffer work) {
  const auto position = [](int32_t i, double step, int32_t start, int32_t length) {
    // The clamp comes after start is added, so a region that begins left of or above the image
    // repeats pixel 0.
    return std::clamp(start + (int32_t)nearestPosition(i, step), 0, length - 1);
  };
  const double stepX = (double)call.roi.width / call.dstSize.width;
  const double stepY = (double)call.roi.height / call.dstSize.height;
  const int32_t x = call.firstColumn(), width = call.dstWidth(), pairs = width / 2, srcPairs = call.srcSize.width / 2;
  int32_t *const luma = work.take<int32_t>(width), *const chroma = work.take<int32_t>(pairs);
  for (int32_t i = 0; i < width; ++i) luma[i] = position(i, stepX, x, call.srcSize.width);
  for (int32_t i = 0; i < pairs; ++i) chroma[i] = position(i, stepX, x / 2, srcPairs);
  for (int32_t j = 0; j < call.dstSize.height; ++j)
    takePairs(call.src.row(position(j, stepY, call.roi.y, call.srcSize.height)), luma, chroma, pairs, srcPairs - 1,
              call.dst.row(j));
}

// The tables of one direction of one plane.
template <int Taps>
struct Positions {
  AxisTables tables;
  int32_t length;
  double start, step;

  template <class F>
  Positions(WorkBuffer& work, double start, double step, int32_t count, int32_t length, F weigh)
      : length(length), start(start), step(step) {
    constexpr int each = weightsFor(Taps);
    float* const weights = work.take<float>((size_t)count * each, 16);
    int32_t* const index = work.take<int32_t>(count);
    for (int32_t i = 0; i < count; ++i) {
      const double position = this->position(i), whole = std::floor(position);
      // The fraction comes from the position before clamping. With length 8, position -3.25 has
      // whole -4, index -1 and fraction 0.75, and position 9.5 has index 7 and fraction 0.5.
      index[i] = (int32_t)std::clamp<double>(whole, -1, length - 1);
      const auto w = weigh((float)(position - whole));
      std::copy_n(w.begin(), each, weights + (size_t)i * each);
    }
    tables = {index, weights, count, 0, length - 1};
  }

  double position(int32_t i) const { return samplePosition(i, step, start); }
  // How many positions from `from` to `to` lie before `edge`, or so many pixels before the end or beyond.
  int32_t below(int32_t from, int32_t to, int32_t edge) const {
    int32_t n = 0;
    while (from + n < to && position(from + n) < edge) ++n;
    return n;
  }
  int32_t above(int32_t from, int32_t to, int32_t edge) const {
    int32_t n = 0;
    while (to - n > from && position(to - n - 1) >= edge) ++n;
    return n;
  }
};

// Luma and chroma are scaled in separate passes over the same rows, each writing its own bytes of
// the interleaved destination. Both share the table y, as chroma has the full height.
template <int Taps, class F>
void resizeFiltered(const Call& call, F weigh, WorkBuffer work) {
  constexpr int half = Taps / 2;
  const int32_t width = call.dstWidth(), pairs = width / 2, height = call.dstSize.height;
  const int32_t evenWidth = call.srcSize.width & ~1, srcPairs = evenWidth / 2;
  // The horizontal step uses even widths on both sides, so that it is the same for pixels and for
  // pairs. A region of 9 columns made 4 wide has step 8 / 4 = 2.
  const double stepX = (double)(call.roi.width & ~1) / width, stepY = (double)call.roi.height / height;
  const Positions<Taps> y(work, call.roi.y, stepY, height, call.srcSize.height, weigh);
  const Positions<Taps> luma(work, call.firstColumn(), stepX, width, call.srcSize.width, weigh);
  const Positions<Taps> chroma(work, call.firstColumn() / 2, stepX, pairs, srcPairs, weigh);
  // Pairs are made as a whole, and rounded as border where the luma or the chroma of any of them has taps outside.
  const int32_t left = std::max(luma.below(0, pairs, half - 1), chroma.below(0, pairs, half - 1));
  const int32_t right = std::max(luma.above(pairs, width, evenWidth - half), chroma.above(0, pairs, srcPairs - half));
  const Span rows{y.below(0, height, half - 1), height - y.above(0, height, call.srcSize.height - half)};
  // The inner span is in pixels here and in pairs for chroma: width 16, left 1 and right 2 give 2
  // to 12 for luma, and 1 to 6 for chroma.
  scaleStrips(interleavedBytes<Taps, lumaByte, HalvesUp>, call.src, call.dst, luma.tables, y.tables,
              {2 * left, width - 2 * right}, rows, work);
  scaleStrips(interleavedBytes<Taps, chromaByte, HalvesUp>, call.src, call.dst, chroma.tables, y.tables,
              {left, pairs - right}, rows, work);
  // Just the two-tap filter has this step, and it follows both passes because it works on the
  // destination.
  if constexpr (Taps == 2)
    blendLumaAtEdges<HalvesUp>(call.src, call.dst, luma.tables, y.tables, innerRange(luma.tables, 2),
                               {left, pairs - right}, rows);
}

// Takes the call by value, since the region is clipped in place. It must overlap the image, but
// may begin at negative coordinates, which stay as they are.
VekStatus resize(Call call, VekInterpolationMethod method, void* workBuffer) {
  VekImageRect& roi = call.roi;
  const VekImageSize& size = call.srcSize;
  if (Check check = Check()
                        .pointers(call.src.data, call.dst.data, workBuffer)
                        .require(size.width >= 2 && roi.width >= 2 && call.dstSize.width >= 2, vekStatusInvalidSize)
                        .require(size.height >= 1 && roi.height >= 1 && call.dstSize.height >= 1, vekStatusInvalidSize)
                        .require(isKnown(method), vekStatusUnsupportedInterpolation)
                        .require(roi.x < size.width && roi.y < size.height && (int64_t)roi.x + roi.width > 0 &&
                                     (int64_t)roi.y + roi.height > 0,
                                 vekStatusRoiOutsideImageWarning))
    return check;
  // For 100 columns and a region at 90 that is 20 wide, this leaves 10. The difference is made in
  // 64 bits because roi.x may be far below zero.
  roi.width = (int32_t)std::min<int64_t>((int64_t)size.width - roi.x, roi.width);
  roi.height = (int32_t)std::min<int64_t>((int64_t)size.height - roi.y, roi.height);
  // The size depends on the destination and method alone, so clipping the region doesn't change
  // what getBufferSize told the caller.
  const WorkBuffer work(workBuffer, workSize(call.dstSize, method));
  switch (method) {
    case vekInterpNearest: resizeNearest(call, work); break;
    case vekInterpLinear:
      // Linear keeps one weight for each position, the fraction between its two taps.
      resizeFiltered<2>(call, [](float fraction) { return std::array{fraction}; }, work);
      break;
    case vekInterpCubicLagrange: resizeFiltered<4>(call, cubicWeightsLagrange, work); break;
    case vekInterpCubic: resizeFiltered<4>(call, cubicWeightsCatmullRom, work); break;
    default: resizeFiltered<6>(call, lanczosWeights3LobeMiddleLast, work);
  }
  // The region's width is tested after clipping, so this warning can differ from that of
  // getBufferSize.
  return (roi.x | size.width | roi.width | call.dstSize.width) & 1 ? vekStatusOddSizeWarning : vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiResizeYCbCr422GetBufSize(VekImageRect srcRoi, VekImageSize dstSize, VekInterpolationMethod interpolation,
                                        int32_t* bufferSize) {
  return getBufferSize(srcRoi, dstSize, interpolation, bufferSize);
}
VEK_EXPORT vekiResizeYCbCr422_8u_C2R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
                                     uint8_t* dst, int32_t dstStride, VekImageSize dstSize,
                                     VekInterpolationMethod interpolation, uint8_t* workBuffer) {
  return resize({{src, srcStride}, srcSize, srcRoi, {dst, dstStride}, dstSize}, interpolation, workBuffer);
}
