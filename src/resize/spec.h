// The spec that the resize methods share, and the positions that queries and operations agree on.
#pragma once

#include <numeric>

#include "frame/checks.h"
#include "frame/image.h"
#include "frame/spec.h"
#include "resize/coverage.h"
#include "sampling/tile.h"
#include "vek/resize.h"

namespace vek {

struct ResizeAxis {
  int32_t srcLength, dstLength;
  uint32_t srcReduced, dstReduced;      // the lengths over their greatest common divisor
  int32_t lowEdgeCount, highEdgeCount;  // the first and last destination positions with taps beyond the source
  Table<int32_t> index;                 // per destination position, the source position at or before it
  Table<uint8_t> weights;               // per destination position, what the method needs
};

enum class LinearWeights : int32_t { floating, fixed };  // fixed ones are those of between_bytes.h

struct ResizeSpec {
  uint32_t tag;
  VekInterpolationMethod interpolation;
  int32_t antialiasing;
  LinearWeights linearWeights;
  int32_t halfWidthX, halfWidthY;  // half the number of taps
  VekBorderWidths borders;
  ResizeAxis y, x;

  VekImageSize dstSize() const { return {x.dstLength, y.dstLength}; }
};

// In the caller's memory. Specs of 4:2:0 and 4:2:2 images are the same with tags of their own.
inline ResizeSpec& resizeSpec(void* caller) { return *alignUp<ResizeSpec>(caller, 64); }
inline const ResizeSpec& resizeSpec(const void* caller) { return *alignUp<const ResizeSpec>(caller, 64); }

// The codes that size queries know; 0 stands for no method that there is.
constexpr bool isResizeMethod(VekInterpolationMethod method) {
  return isOneOf(method, 0, vekInterpNearest, vekInterpLinear, vekInterpCubic, vekInterpLanczos,
                 vekInterpSuperSampling);
}

// The bytes of a spec and of the buffer for its initialisation, as callers are told.
struct SpecSizes {
  int64_t spec, init;
};
SpecSizes plainSizes(VekImageSize src, VekImageSize dst, VekInterpolationMethod method);
SpecSizes antialiasingSizes(VekImageSize src, VekImageSize dst, VekInterpolationMethod method);
SpecSizes sizes64f(VekImageSize dst);

// How far a filter of so many pixels reaches where it is stretched because the image shrinks.
int64_t widened(int32_t pixels, int32_t src, int32_t dst);

inline bool isSized(VekImageSize size) { return size.width != 0 && size.height != 0; }

template <class... P>
Check checkSizes(VekImageSize src, VekImageSize dst, const P*... memory) {
  return Check().pointers(memory...).require(isSized(src) && isSized(dst), vekStatusEmptyRegionWarning).size(src, dst);
}

inline ResizeAxis makeAxis(int32_t srcLength, int32_t dstLength) {
  const auto divisor = (uint32_t)std::gcd(srcLength, dstLength);
  return {srcLength, dstLength, srcLength / divisor, dstLength / divisor, 0, 0, {}, {}};
}

// Source pixels per destination pixel.
inline double ratio(const ResizeAxis& axis) { return (double)axis.srcReduced / axis.dstReduced; }

// The source pixels that one period of super-sampling covers, those covered twice counted twice.
inline int64_t periodPairs(const ResizeAxis& axis) {
  return (int64_t)axis.dstReduced * coveragePairs(axis.srcReduced, axis.dstReduced);
}

// What super-sampling keeps in the tables of an axis.
inline Coverage coverage(const ResizeSpec& spec, const ResizeAxis& axis) {
  return {(int32_t)axis.srcReduced, (int32_t)axis.dstReduced, coveragePairs(axis.srcReduced, axis.dstReduced),
          axis.index.in(spec), reinterpret_cast<const float*>(axis.weights.in(spec))};
}

// Where in the source a tile begins that has its first pixel at `position`. Callers who set a rounding mode for the
// operation may have asked in another, so this is the same in all.
int32_t srcOffset(const ResizeSpec& spec, const ResizeAxis& axis, int32_t position);

// The work buffer for a tile, as callers are told.
int64_t workSize(const ResizeSpec& spec, VekImageSize tile, int32_t channels);

// From there to the source position of the tile's last position.
inline int32_t srcLength(const ResizeSpec& spec, const ResizeAxis& axis, int32_t first, int32_t count) {
  const int32_t last = first + count - 1;
  const bool isSuper = spec.interpolation == vekInterpSuperSampling;
  return (isSuper ? coverage(spec, axis).last(last) : axis.index.in(spec)[last]) - srcOffset(spec, axis, first) + 1;
}

// The border query of every family.
inline VekStatus getBorderSize(uint32_t tag, const void* caller, VekBorderWidths* borderSize) {
  if (Check check = Check().pointers(caller, borderSize)) return check;
  const ResizeSpec& spec = resizeSpec(caller);
  if (spec.tag != tag) return vekStatusSpecMismatch;
  *borderSize = spec.borders;
  return vekStatusOk;
}

// Specs for the positions of one image, whatever family they belong to. `told` is the size that it reports.
void fillNearest(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told);
void fillLinear(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told);
void fillLanczos(ResizeSpec& spec, VekImageSize src, VekImageSize dst, int32_t lobes, ToldSize told);
void fillSuper(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told);

}  // namespace vek
