// Volumes in other sizes.
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "sampling/gather.h"
#include "volume/cubic_resize.h"
#include "volume/linear_resize.h"

namespace vek {
namespace {

// Resizes a box of voxels by a factor and a shift per axis, and tells callers beforehand which box
// the result fills and how large a work buffer it needs. resize cuts each axis to the part that is
// written, checks the planes it will read, then either copies nearest voxels or runs resizeBy with
// a linear or cubic method class. Such a method names the source planes for a result plane, makes
// rows from each of them and finishes rows from the mixture. Tables and rows come out of the
// caller's buffer, so workSize has to grow with whatever the methods take.
constexpr int32_t largest = std::numeric_limits<int32_t>::max();

// A source edge e lands at e * factor + shift in the result. A NaN factor is not positive either,
// since comparisons with NaN fail; the shift is not looked at here.
struct Scale {
  double factor[3], shift[3];

  bool isPositive() const { return factor[0] > 0 && factor[1] > 0 && factor[2] > 0; }
};

// --- Queries --------------------------------------------------------------------------------------------------

// Added to an edge: the first voxel whose centre lies on or behind it, and the first whose centre lies behind it.
constexpr double start = 0.4999999999, end = 0.5000000001;

// Each axis is mapped by itself. With first 2, count 3, factor 2 and shift 0, low is
// trunc(4.4999999999) = 4 and high is trunc(10.5000000001) = 10, which makes 6 voxels from 4 on.
// The box is written on success alone.
VekStatus resizedBox(VekVolumeBox box, VekVolumeBox* to, const Scale& scale, VekInterpolationMethod interpolation) {
  if (Check check = Check()
                        .pointers(to)
                        .require(isBox(box), vekStatusInvalidSize)
                        .require(scale.isPositive(), vekStatusNonPositiveScaleFactor)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation))
    return check;
  const int32_t first[] = {box.x, box.y, box.z}, count[] = {box.width, box.height, box.depth};
  double low[3], high[3];
  for (int i = 0; i < 3; ++i) {
    // std::max(0.0, NaN) gives 0.0, so a NaN shift makes low and high both 0 and ends as an empty
    // region. So does a box that lands wholly below 0.
    low[i] = std::max(0.0, std::trunc(first[i] * scale.factor[i] + scale.shift[i] + start));
    // The sum is made in double because first + count may not fit an int32_t.
    high[i] = std::max(0.0, std::trunc(((double)first[i] + count[i]) * scale.factor[i] + scale.shift[i] + end));
    if (!(low[i] < high[i])) return vekStatusEmptyRegionWarning;
  }
  // Must come before the casts below, as converting a double beyond int32_t is undefined. Since
  // low < high, testing high covers all three values.
  if (std::max({high[0], high[1], high[2]}) > largest) return vekStatusInvalidSize;
  *to = {(int32_t)low[0], (int32_t)low[1], (int32_t)low[2], (int32_t)(high[0] - low[0]), (int32_t)(high[1] - low[1]),
         (int32_t)(high[2] - low[2])};
  return vekStatusOk;
}

// A strip of rows is worked on at once: as much as stays in the cache, but so many rows at least.
constexpr int64_t cached = 512 << 10;
constexpr int32_t leastRows = 8;

// The destination box and the method alone decide the sizes. bufferSize reports told() and resize
// opens its WorkBuffer with taken() of the same calculation, so a caller has to ask with the
// dstVoi and method it will resize with.
WorkSize workSize(VekVolumeBox dstVoi, VekInterpolationMethod interpolation) {
  const int64_t w = dstVoi.width, h = dstVoi.height, d = dstVoi.depth;
  const int64_t indices = 4 * (padded(w, 16) + padded(h, 16) + padded(d, 16)) + 64;
  if (interpolation == vekInterpNearest) return {(double)indices, (double)indices};
  // Whole planes of floats, two or four, and more than enough for the rows and tables.
  const bool isLinear = interpolation == vekInterpLinear;
  const int64_t pitch = padded(w, 64), tables = indices + 4 * (pitch + padded(h, 64) + padded(d, 64));
  // Rounds down to a multiple of 64. The 127 or 255 added beforehand leaves room to spare: for w =
  // 100, 2 * w + 127 = 327 becomes 320, where 200 are needed.
  const auto down = [](int64_t n) { return n / 64 * 64; };
  const int64_t rows = isLinear ? down(2 * w + 127) + down(8 * (w + h) + 127)
                                : down(128 * (w + h) + 255) + 2 * down(4 * w + 255) + down(4 * h + 255) +
                                      down(4 * d + 255);
  // 8 and 16 are two and four planes of 4-byte floats. The product is made in double because 16 *
  // h * pitch can pass the range of int64_t.
  const double known = (isLinear ? 8.0 : 16.0) * (double)h * (double)pitch + (double)(tables + 4 * rows);
  // Cubic methods take most: strips of four planes, four rows, and tables of 20 bytes a column and 16 a row.
  const int64_t used = cached + (4 * 4 * (leastRows + 1) + 20) * pitch + 16 * h;
  // The second size does not depend on depth, since resizeBy keeps strips and not whole planes.
  // For a pitch of 64 it is 524288 + 164 * 64 + 16 * h = 534784 + 16 * h.
  return {known, (double)used};
}

// srcVoi is checked but has no part in the size.
VekStatus bufferSize(VekVolumeBox srcVoi, VekVolumeBox dstVoi, int32_t channels, VekInterpolationMethod interpolation,
                     int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .require(isBox(srcVoi) && isBox(dstVoi), vekStatusInvalidSize)
                        .channels(channels, 1)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation))
    return check;
  return report(workSize(dstVoi, interpolation).told(), size, vekStatusInvalidSize);
}

// --- Methods --------------------------------------------------------------------------------------------------

template <class T>
struct Resized {
  Volume<const T> src;
  Volume<T> dst;
  // In the order x, y, z. Each holds only the written part: first is where it begins in dst, count
  // how long it is.
  VolumeAxis axes[3];
  VekInterpolationMethod interpolation;

  // Row r of written plane k.
  T* row(int32_t r, int32_t k) const {
    // r and k count from the first written row and plane. The sums are widened before adding, so
    // that they are not bound to int32_t.
    return dst.row((ptrdiff_t)axes[1].first + r, (ptrdiff_t)axes[2].first + k) + axes[0].first;
  }
};

// Rows and planes that come from the same ones as those before them are copied from there.
template <class T>
void resizeNearest(const Resized<T>& r, WorkBuffer& work) {
  const auto& [x, y, z] = r.axes;
  int32_t* const column = work.take<int32_t>(x.count);
  for (int32_t i = 0; i < x.count; ++i) column[i] = x.nearest(i);
  const size_t length = x.count * sizeof(T);
  // Only the size of a voxel matters here, as bytes are moved and not calculated with; hence the
  // casts where rows are gathered.
  const Gather<sizeof(T)> gather(column, x.count, x.step, column + 1, sizeof(*column));
  // Matches no plane of the source, so the first plane is always gathered and the copy from k - 1
  // never reaches before the result.
  int32_t lastPlane = -1;
  for (int32_t k = 0; k < z.count; ++k) {
    const int32_t plane = z.nearest(k);
    int32_t lastRow = -1;
    for (int32_t i = 0; i < y.count; ++i) {
      T* const to = r.row(i, k);
      // If result planes take source planes 0, 0, 1, 1, the second and fourth are copied whole
      // from the plane written just before.
      if (plane == lastPlane) {
        copyBytes(r.row(i, k - 1), to, length);
        continue;
      }
      const int32_t row = y.nearest(i);
      // lastRow starts anew with each plane, so row i - 1 belongs to this plane and is already
      // written.
      if (row == lastRow) copyBytes(r.row(i - 1, k), to, length);
      else gather.row((const uint8_t*)r.src.row(row, plane), (uint8_t*)to);
      lastRow = row;
    }
    lastPlane = plane;
  }
}

// Where each plane of the result comes from a single one, its rows are written as they are made.
template <class Method, class T>
bool resizePlanes(const Resized<T>& resized, Method& method) {
  const auto& [x, y, z] = resized.axes;
  // This pass only asks. A false comes before anything is written, so that resizeBy can then make
  // the whole result in strips. With LinearResize, floats pass only if every plane lies before the
  // first plane of the source, or on or behind the last.
  for (int32_t k = 0; k < z.count; ++k)
    if (!method.planesFor(k).isOne) return false;
  for (int32_t k = 0; k < z.count; ++k) {
    const auto planes = method.planesFor(k);
    // Methods may remember source rows by their row number alone, as LinearResize does; without
    // this, rows of the plane before would be taken for rows of this one.
    method.startPlane();
    for (int32_t i = 0; i < y.count; ++i)
      method.writeRow(resized.src.plane(planes.plane[0]), i, planes, resized.row(i, k));
  }
  return true;
}

// Planes of the source with the rows and columns of the result, two or four at a time, make one of its planes. A strip
// of rows goes through all planes before the next one comes, so that it stays in the cache.
template <class Method, class T>
[[gnu::noinline]] void resizeBy(const Resized<T>& resized, WorkBuffer& work) {
  using Value = typename Method::Value;
  constexpr int slots = Method::slots;
  const auto& [x, y, z] = resized.axes;
  Method method(resized.axes, resized.interpolation, work);
  if (resizePlanes(resized, method)) return;

  const size_t pitch = padded(x.count, 16);
  // Linear bytes with a pitch of 1024 get 524288 / (2 * 1024 * 2) = 128 rows. Very wide rows would
  // get fewer than leastRows and are raised to that. The lower bound is itself cut to y.count,
  // because std::clamp needs bounds in order.
  const auto rowsAtOnce = (int32_t)std::clamp<int64_t>(cached / (int64_t)(slots * pitch * sizeof(Value)),
                                                       std::min(leastRows, y.count), y.count);
  Value* slot[slots];
  for (Value*& rows : slot) rows = work.take<Value>(pitch * rowsAtOnce, 16);

  for (int32_t top = 0; top < y.count; top += rowsAtOnce) {
    const int32_t n = std::min(rowsAtOnce, y.count - top);
    // What each slot contains, as the names made below. It is reset for each strip, because the
    // slots then still have the rows of the strip before. Names are never negative, so -1 fits
    // none.
    int64_t held[slots];
    std::fill(held, held + slots, -1);
    for (int32_t k = 0; k < z.count; ++k) {
      const auto planes = method.planesFor(k);
      const Value* from[slots];
      for (int p = 0; p < slots; ++p) {
        const int32_t plane = planes.plane[p];
        // Neighbouring planes fall into different slots. Going from planes 4 and 5 to 5 and 6 with
        // two slots, plane 5 stays in slot 1 and only slot 0 is made again.
        from[p] = slot[plane % slots];
        // Rows that are already the result differ from rows still to be mixed, which for bytes
        // carry extra bits. So plane 3 is named 6 or 7, and one kind is not reused as the other.
        // 64 bits hold twice any plane number.
        const int64_t name = 2 * (int64_t)plane + planes.isResult;
        if (held[plane % slots] == name) continue;
        held[plane % slots] = name;
        method.startPlane();
        for (int32_t i = 0; i < n; ++i)
          method.makeRow(resized.src.plane(plane), top + i, planes.isResult, slot[plane % slots] + i * pitch);
      }
      for (int32_t i = 0; i < n; ++i) {
        // Runs after all slots are filled, since it reads from each of them. The pointers in from
        // are copies and move down a row at a time, while slot keeps the beginnings.
        method.finishRow(top + i, from, planes, resized.row(top + i, k));
        for (const Value*& row : from) row += pitch;
      }
    }
  }
}

// --- The whole ------------------------------------------------------------------------------------------------

// The written part of an axis; none where nothing of it shows the source.
VolumeAxis axisFor(int32_t size, int32_t srcFirst, int32_t srcCount, int32_t dstFirst, int32_t dstCount, double factor,
                   double shift) {
  // Cuts the source box at the end of the source. Subtracting srcFirst from size avoids a sum of
  // first and count that could overflow.
  const double srcEnd = srcFirst + (double)std::min(size - srcFirst, srcCount);
  // With 4 source voxels from 0, factor 2, shift 0 and a destination of 100 from 0, low is
  // trunc(0.4999999999) = 0 and high is trunc(8.5000000001) = 8, so 8 of the 100 are written.
  const double low = std::trunc(std::max(srcFirst * factor + shift, (double)dstFirst) + start);
  const double high = std::trunc(std::min(srcEnd * factor + shift, (double)dstFirst + dstCount) + end);
  // Written as a negation so that NaN limits count as empty too. resize recognises the case by the
  // count of 0.
  if (!(low < high) || std::isnan(shift)) return {size, 0, 0, 0, 0};
  // The last two values turn the mapping round: from d = s * factor + shift follows s = d / factor
  // - shift / factor.
  return {size, (int32_t)low, (int32_t)std::min(high - low, (double)largest), 1 / factor, -shift / factor};
}

template <class T>
VekStatus resize(Volume<const T> src, VekVolumeSize size, VekVolumeBox srcVoi, Volume<T> dst, VekVolumeBox dstVoi,
                 const Scale& scale, VekInterpolationMethod interpolation, uint8_t* workBuffer) {
  if (Check check = Check()
                        .require(!src.isNull() && !dst.isNull() && workBuffer, vekStatusNullPointer)
                        .require(isVolume(size) && isBox(srcVoi) && isBox(dstVoi), vekStatusInvalidSize)
                        .require(scale.isPositive(), vekStatusNonPositiveScaleFactor)
                        .require(isVolumeMethod(interpolation), vekStatusUnsupportedInterpolation)
                        .require(beginsWithin(srcVoi, size), vekStatusVolumeOutsideWarning))
    return check;
  const auto& [factor, shift] = scale;
  const Resized<T> resized = {
      src, dst,
      {axisFor(size.width, srcVoi.x, srcVoi.width, dstVoi.x, dstVoi.width, factor[0], shift[0]),
       axisFor(size.height, srcVoi.y, srcVoi.height, dstVoi.y, dstVoi.height, factor[1], shift[1]),
       axisFor(size.depth, srcVoi.z, srcVoi.depth, dstVoi.z, dstVoi.depth, factor[2], shift[2])},
      interpolation};
  const auto& [x, y, z] = resized.axes;
  if (x.count == 0 || y.count == 0 || z.count == 0) return vekStatusEmptyRegionWarning;

  // The planes that are read.
  const int reach = interpolation == vekInterpNearest ? 0 : interpolation == vekInterpLinear ? 1 : 2;
  // Linear reads the plane at or before a place and the next one; cubic also reads one further on
  // each side, so place 5.3 needs planes 4 to 7. Nearest needs one.
  const auto planeAt = [&](int32_t k) { return reach ? (int32_t)std::floor(z.place(k)) : z.nearest(k); };
  // Places rise with k, as factors are positive, so the first and last written planes bound all
  // that is read.
  const int32_t first = z.within(planeAt(0) - reach / 2), last = z.within(planeAt(z.count - 1) + reach);
  if (!src.has(first, last - first + 1) || !dst.has(z.first, z.count)) return vekStatusNullPointer;

  WorkBuffer work(workBuffer, workSize(dstVoi, interpolation).taken());
  work.take<uint8_t>(0, 16);  // where vectors start
  if (interpolation == vekInterpNearest) {
    resizeNearest(resized, work);
  } else if (interpolation == vekInterpLinear) {
    resizeBy<LinearResize<T>>(resized, work);
  } else {
    // Named, so that it lives until resizeBy has returned.
    const TinyIsZero scope;
    resizeBy<CubicResize<T>>(resized, work);
  }
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

VEK_EXPORT vekrGetResizeCuboid(VekVolumeBox srcBox, VekVolumeBox* dstCuboid, double xFactor, double yFactor,
                               double zFactor, double xShift, double yShift, double zShift,
                               VekInterpolationMethod interpolation) {
  return resizedBox(srcBox, dstCuboid, {{xFactor, yFactor, zFactor}, {xShift, yShift, zShift}}, interpolation);
}

VEK_EXPORT vekrResizeGetBufSize(VekVolumeBox srcVoi, VekVolumeBox dstVoi, int32_t channelCount,
                                VekInterpolationMethod interpolation, int32_t* size) {
  return bufferSize(srcVoi, dstVoi, channelCount, interpolation, size);
}

// No length comes with workBuffer, so it must have at least the size that vekrResizeGetBufSize
// gives for the same dstVoi and interpolation.
#define RESIZE(type)                                                                                                   \
  VEK_EXPORT vekrResize_##type##_C1V(                                                                                  \
      const Element##type* src, VekVolumeSize srcSize, int32_t srcStride, int32_t srcPlaneStride, VekVolumeBox srcVoi, \
      Element##type* dst, int32_t dstStride, int32_t dstPlaneStride, VekVolumeBox dstVoi, double xFactor,              \
      double yFactor, double zFactor, double xShift, double yShift, double zShift,                                     \
      VekInterpolationMethod interpolation, uint8_t* workBuffer) {                                                     \
    return resize<Element##type>({src, srcStride, srcPlaneStride}, srcSize, srcVoi, {dst, dstStride, dstPlaneStride},  \
                                 dstVoi, {{xFactor, yFactor, zFactor}, {xShift, yShift, zShift}}, interpolation,       \
                                 workBuffer);                                                                          \
  }                                                                                                                    \
  VEK_EXPORT vekrResize_##type##_C1PV(                                                                                 \
      const Element##type* const src[], VekVolumeSize srcSize, int32_t srcStride, VekVolumeBox srcVoi,                 \
      Element##type* const dst[], int32_t dstStride, VekVolumeBox dstVoi, double xFactor, double yFactor,              \
      double zFactor, double xShift, double yShift, double zShift, VekInterpolationMethod interpolation,               \
      uint8_t* workBuffer) {                                                                                           \
    return resize<Element##type>({src, srcStride}, srcSize, srcVoi, {dst, dstStride}, dstVoi,                          \
                                 {{xFactor, yFactor, zFactor}, {xShift, yShift, zShift}}, interpolation, workBuffer);  \
  }
RESIZE(8u)
RESIZE(16u)
RESIZE(32f)
