// Affine warps of volumes.
#include "frame/exports.h"
#include "volume/sampler.h"
#include "warp/bilinear.h"

namespace vek {
namespace {

// Warps a box of the destination by taking its voxels back to places in the source and sampling
// there. A source of one plane goes to the bilinear warp of images instead. Otherwise the
// transform is checked and inverted, the starts of rows are found by repeated addition, and rows
// reach the sampler in fours. The exported warps only wrap their pointers as volumes, and the
// function that tells the buffer's size must choose between the two paths by the same test as the
// warp.
struct VolumeTransform {
  double c[3][4];
};

// Whether it can't be inverted, as far as the last two rows and the diagonal tell.
bool isFlat(const double (*c)[4]) {
  const auto isZero = [](double x, double limit) { return std::fabs(x) <= limit; };
  if (isZero(c[0][0], 1e-100) && isZero(c[1][1], 1e-100) && isZero(c[2][2], 1e-100)) return true;
  // The difference is measured against a, so large and small products are judged alike. An a near
  // 0 can't be divided by; then b itself must be small.
  const auto areAlike = [&](double a, double b) {
    return isZero(a, 1e-200) ? isZero(b, 1e-10) : isZero((a - b) / a, 1e-10);
  };
  // The three minors of the last two rows vanish together when one row is a multiple of the other:
  // 1 2 3 and 2 4 6 give 12 and 12, 6 and 6, 4 and 4.
  return areAlike(c[1][1] * c[2][2], c[1][2] * c[2][1]) && areAlike(c[1][0] * c[2][2], c[1][2] * c[2][0]) &&
         areAlike(c[1][0] * c[2][1], c[1][1] * c[2][0]);
}

// The order of operations decides the last bits, and these which voxels lie in the source.
bool invert(const double (*c)[4], VolumeTransform& inverse) {
  const auto [a0, a1, a2, a3] = std::array{c[0][0], c[0][1], c[0][2], c[0][3]};
  const auto [a4, a5, a6, a7] = std::array{c[1][0], c[1][1], c[1][2], c[1][3]};
  const auto [a8, a9, a10, a11] = std::array{c[2][0], c[2][1], c[2][2], c[2][3]};
  const double c0 = a5 * a10 - a9 * a6, c1 = a10 * a4 - a6 * a8, c2 = a9 * a4 - a5 * a8;
  const double determinant = (a0 * c0 - a1 * c1) + a2 * c2;
  // The limit is absolute, so strong shrinking is refused too: a scale of 0.0004 along each axis
  // gives 6.4e-11, while 0.001 gives 1e-9 and passes.
  if (-1e-10 < determinant && determinant < 1e-10) return false;
  const double r = 1 / determinant, minus = -r;
  const double e0 = a6 * a11 - a10 * a7, e1 = a2 * a11 - a10 * a3, e2 = a2 * a7 - a6 * a3;
  // The last column is the shift taken back through the inverse: a mere shift by 5 along x becomes
  // -5.
  inverse = {{{c0 * r, (a10 * a1 - a9 * a2) * minus, (a6 * a1 - a5 * a2) * r,
               ((a1 * e0 - a5 * e1) + a9 * e2) * minus},
              {-(c1 * r), (a10 * a0 - a8 * a2) * r, (a6 * a0 - a2 * a4) * minus,
               ((e0 * a0 - e1 * a4) + e2 * a8) * r},
              {c2 * r, (a9 * a0 - a8 * a1) * minus, (a5 * a0 - a4 * a1) * r,
               ((a0 * (a5 * a11 - a7 * a9) - a4 * (a11 * a1 - a9 * a3)) + a8 * (a1 * a7 - a5 * a3)) * minus}}};
  return true;
}

// What is left of a transform on a source of one plane.
struct PlaneTransform {
  // The row and column of z are dropped, and a 0 goes before the factors of x and y and the shift.
  double c[2][4];
  explicit PlaneTransform(const double (*m)[4])
      : c{{0, m[0][0], m[0][1], m[0][3]}, {0, m[1][0], m[1][1], m[1][3]}} {}
};

// Whether an axis of the source is mirrored, or shown along another one by a quarter turn: from the steps along it.
bool turns(const double* steps, int axis) {
  const auto isNear = [](double a, double b) { return std::abs(a - b) < hair; };
  // For axis 0, steps of -1 0 0 or 0 1 0 count as turned; 1 0 0 and 0.5 0 0 don't.
  return !isNear(steps[axis], 1) && std::all_of(steps, steps + 3, [&](double s) {
    return isNear(s, 0) || isNear(std::abs(s), 1);
  });
}

// Of two voxels that are equally near, the even one is shown. Where an axis is turned, all points may lie between two;
// every other voxel would be lost, or whichever roundings choose. There the second one is shown.
double beyondHalf(double place) {
  // A place just below the half is less than a hair from it, so adding one carries it past: 2.5 is
  // then rounded to 3, not to the even 2.
  return std::abs(place - std::floor(place) - 0.5) < hair ? place + hair : place;
}

template <class T>
VekStatus warp(Volume<const T> src, VekVolumeSize srcSize, VekVolumeBox srcVoi, Volume<T> dst, VekVolumeBox dstVoi,
               const double (*coeffs)[4], VekInterpolationMethod interpolation, uint8_t* workBuffer) {
  if (Check check = Check()
                        .require(!src.isNull() && !dst.isNull() && coeffs, vekStatusNullPointer)
                        .require(isVolume(srcSize) && isBox(srcVoi) && isBox(dstVoi), vekStatusInvalidSize))
    return check;
  // isFlat reads the coefficients, so this waits until they are known not to be null.
  if (Check check = Check()
                        .require(!isFlat(coeffs), vekStatusSingularTransform)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation))
    return check;
  // Only this path uses workBuffer, and it writes only the first plane of dstVoi. It takes the
  // transform as given, not inverted.
  if (srcSize.depth == 1)
    return warpBilinear(src.plane(0), planeOf(srcSize), planeOf(srcVoi), dst.plane(dstVoi.z), planeOf(dstVoi),
                        PlaneTransform(coeffs).c, interpolation, workBuffer);
  // Must precede SampledVolume, whose last voxel would otherwise come before its first: x = 10 in
  // a width of 10 gives a last of 9.
  if (!beginsWithin(srcVoi, srcSize)) return vekStatusVolumeOutsideWarning;
  const SampledVolume<T> source(src, srcSize, srcVoi, interpolation);
  VolumeTransform inverse;
  if (!invert(coeffs, inverse)) return vekStatusSingularTransform;
  // Planes are checked once, here; the loops below follow their pointers without looking.
  if (!source.isThere() || !dst.has(dstVoi.z, dstVoi.depth)) return vekStatusNullPointer;

  // Places grow by addition from voxel to voxel, row to row and plane to plane; the first sum has one of two orders.
  const bool isPlaneFirst = src.isBlock() && source.method != vekInterpCubicB50C30;
  const auto& m = inverse.c;
  double plane[3];
  std::array<bool, 3> isTurned;
  for (int i = 0; i < 3; ++i) {
    const double byRow = m[i][1] * dstVoi.y, byPlane = m[i][2] * dstVoi.z;
    // The place of x = 0 in the box's first row. The box's own x is added for each row further
    // down.
    plane[i] = isPlaneFirst ? (byPlane + m[i][3]) + byRow : (byRow + m[i][3]) + byPlane;
    isTurned[i] = turns(m[i], i);
    // The steps of a turned axis are whole but for a hair, so moving the start moves all its
    // points off the half.
    if (isTurned[i] && source.method == vekInterpNearest) plane[i] = beyondHalf(plane[i]);
  }
  // Four rows at a time.
  const PointLimits<double> limits(source.bounds, srcSize, isTurned);
  const auto sample = samplerFor<T, LinePoints<T>>(source.method);
  double starts[3][4];
  T* to[4];
  int known = 0;
  // Rows gather here until there are four, one for each lane of LinePoints, which copies the
  // starts, so they can be overwritten after the call.
  const auto addRow = [&](const std::array<double, 3>& start, T* row) {
    for (int i = 0; i < 3; ++i) starts[i][known] = start[i];
    to[known++] = row;
    if (known < 4) return;
    sample(source, limits, {starts, {m[0][0], m[1][0], m[2][0]}, to}, dstVoi.width);
    known = 0;
  };
  // Rows left over from one plane are joined by rows of the next: with a height of 3 and a depth
  // of 2, the first call takes three rows and one, and two remain.
  for (int32_t z = 0; z < dstVoi.depth; ++z) {
    double row[3] = {plane[0], plane[1], plane[2]};
    for (int32_t y = 0; y < dstVoi.height; ++y) {
      const double x = dstVoi.x;
      addRow({row[0] + m[0][0] * x, row[1] + m[1][0] * x, row[2] + m[2][0] * x},
             dst.row((ptrdiff_t)dstVoi.y + y, (ptrdiff_t)dstVoi.z + z) + dstVoi.x);
      // Multiplying by y instead would round differently and could move points across the faces of
      // the source.
      for (int i = 0; i < 3; ++i) row[i] += m[i][1];
    }
    for (int i = 0; i < 3; ++i) plane[i] += m[i][2];
  }
  // The sampler needs four rows, so with two left the last is added twice more. The repeats write
  // the same voxels to the same place, and the fourth row sets known to 0, which ends the loop.
  while (known > 0)  // the last row again
    addRow({starts[0][known - 1], starts[1][known - 1], starts[2][known - 1]}, to[known - 1]);
  // Also returned when no point met the source; voxels whose points lie outside keep their values.
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

VEK_EXPORT vekrWarpAffineGetBufSize(VekVolumeSize srcVolume, VekVolumeBox srcVoi, VekVolumeBox dstVoi,
                                    const double coeffs[3][4], int32_t channelCount,
                                    VekInterpolationMethod interpolation, int32_t* size) {
  if (Check check = Check()
                        .pointers(size, coeffs)
                        .require(isVolume(srcVolume) && isBox(srcVoi) && isBox(dstVoi), vekStatusInvalidSize)
                        .channels(channelCount, 1)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation))
    return check;
  if (srcVolume.depth == 1)
    return getWarpBufferSize(planeOf(srcVolume), planeOf(srcVoi), planeOf(dstVoi), vekMapSrcToDst,
                             PlaneTransform(coeffs).c, interpolation, size);
  *size = 0;
  return vekStatusOk;
}

// The braces choose the constructor of Volume: a pointer and two strides make a block, an array of
// planes and one stride the other kind.
#define WARP(type)                                                                                                    \
  VEK_EXPORT vekrWarpAffine_##type##_C1V(                                                                             \
      const Element##type* src, VekVolumeSize srcVolume, int32_t srcStride, int32_t srcPlaneStride,                   \
      VekVolumeBox srcVoi, Element##type* dst, int32_t dstStride, int32_t dstPlaneStride, VekVolumeBox dstVoi,        \
      const double coeffs[3][4], VekInterpolationMethod interpolation, uint8_t* workBuffer) {                         \
    return warp<Element##type>({src, srcStride, srcPlaneStride}, srcVolume, srcVoi, {dst, dstStride, dstPlaneStride}, \
                               dstVoi, coeffs, interpolation, workBuffer);                                            \
  }                                                                                                                   \
  VEK_EXPORT vekrWarpAffine_##type##_C1PV(                                                                            \
      const Element##type* const src[], VekVolumeSize srcVolume, int32_t srcStride, VekVolumeBox srcVoi,              \
      Element##type* const dst[], int32_t dstStride, VekVolumeBox dstVoi, const double coeffs[3][4],                  \
      VekInterpolationMethod interpolation, uint8_t* workBuffer) {                                                    \
    return warp<Element##type>({src, srcStride}, srcVolume, srcVoi, {dst, dstStride}, dstVoi, coeffs, interpolation,  \
                               workBuffer);                                                                           \
  }
WARP(8u)
WARP(16u)
WARP(32f)
