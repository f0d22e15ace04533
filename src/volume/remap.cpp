// Voxels from the places in another volume that maps name.
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "volume/sampler.h"
#include "warp/remap.h"

namespace vek {
namespace {

// Fills a destination volume by sampling a source volume at the places that three float maps give,
// one map per coordinate. remap checks its arguments, passes a source of one plane on to the image
// function, and otherwise builds a SampledVolume and runs one sampler over the destination row by
// row. Maps and destination are walked with the same row and plane numbers, so dstSize is also the
// size of the maps. The macro at the end gives each voxel type two entry points that end in this
// one template.
template <class T>
VekStatus remap(Volume<const T> src, VekVolumeSize srcSize, VekVolumeBox srcVoi, Volume<const float> xMap,
                Volume<const float> yMap, Volume<const float> zMap, Volume<T> dst, VekVolumeSize dstSize,
                VekInterpolationMethod interpolation) {
  if (Check check = Check()
                        .require(!src.isNull() && !dst.isNull() && !xMap.isNull() && !yMap.isNull() && !zMap.isNull(),
                                 vekStatusNullPointer)
                        .require(isVolume(srcSize) && isBox(srcVoi) && isVolume(dstSize), vekStatusInvalidSize)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation))
    return check;
  // A source one plane deep is remapped as an image: plane 0 of the x and y maps gives the places,
  // and plane 0 of dst takes the voxels. The z map's values are not used here, though a null zMap
  // has already been turned down above.
  if (srcSize.depth == 1)
    return remapImage(C1(), src.plane(0), planeOf(srcSize), planeOf(srcVoi), Maps<float>{xMap.plane(0), yMap.plane(0)},
                      dst.plane(0), planeOf(dstSize), interpolation);
  if (!beginsWithin(srcVoi, srcSize)) return vekStatusVolumeOutsideWarning;
  const SampledVolume<T> source(src, srcSize, srcVoi, interpolation);
  // Every plane that the loops touch is asked for before the first voxel is written, so a missing
  // one ends in an error and not in a half-filled result.
  if (!source.isThere() || !xMap.has(0, dstSize.depth) || !yMap.has(0, dstSize.depth) || !zMap.has(0, dstSize.depth) ||
      !dst.has(0, dstSize.depth))
    return vekStatusNullPointer;

  const PointLimits<float> limits(source.bounds, srcSize);
  // Chosen once, outside the loops. What counts is source.method, not the interpolation argument.
  const auto sample = samplerFor<T, MapPoints<T>>(source.method);
  const HiddenExceptions hidden;  // maps may hold a NaN
  for (int32_t z = 0; z < dstSize.depth; ++z)
    for (int32_t y = 0; y < dstSize.height; ++y)
      sample(source, limits, {xMap.row(y, z), yMap.row(y, z), zMap.row(y, z), dst.row(y, z)}, dstSize.width);
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

// The C1V form takes one block with a plane stride, the C1PV form an array of plane pointers with
// a row stride alone. The three maps share their strides in both.
#define REMAP(type)                                                                                                   \
  VEK_EXPORT vekrRemap_##type##_C1V(                                                                                  \
      const Element##type* src, VekVolumeSize srcVolume, int32_t srcStride, int32_t srcPlaneStride,                   \
      VekVolumeBox srcVoi, const float* xMap, const float* yMap, const float* zMap, int32_t mapStride,                \
      int32_t mapPlaneStride, Element##type* dst, int32_t dstStride, int32_t dstPlaneStride, VekVolumeSize dstVolume, \
      VekInterpolationMethod interpolation) {                                                                         \
    return remap<Element##type>({src, srcStride, srcPlaneStride}, srcVolume, srcVoi,                                  \
                                {xMap, mapStride, mapPlaneStride}, {yMap, mapStride, mapPlaneStride},                 \
                                {zMap, mapStride, mapPlaneStride}, {dst, dstStride, dstPlaneStride}, dstVolume,       \
                                interpolation);                                                                       \
  }                                                                                                                   \
  VEK_EXPORT vekrRemap_##type##_C1PV(                                                                                 \
      const Element##type* const src[], VekVolumeSize srcVolume, int32_t srcStride, VekVolumeBox srcVoi,              \
      const float* const xMap[], const float* const yMap[], const float* const zMap[], int32_t mapStride,             \
      Element##type* const dst[], int32_t dstStride, VekVolumeSize dstVolume, VekInterpolationMethod interpolation) { \
    return remap<Element##type>({src, srcStride}, srcVolume, srcVoi, {xMap, mapStride}, {yMap, mapStride},            \
                                {zMap, mapStride}, {dst, dstStride}, dstVolume, interpolation);                       \
  }
REMAP(8u)
REMAP(16u)
REMAP(32f)
