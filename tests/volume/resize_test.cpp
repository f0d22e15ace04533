// Resizing against a model that works out each voxel on its own, by the formula of the zone it lies in.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/guarded_memory.h"
#include "volume/volumes.h"

namespace {

using kit::CallerMemory;
template <class T>
using Volume = kit::TestVolume<T>;
using Triple = std::array<double, 3>;

// Makes a function that picks the library's resize for voxels of type T by their size: 1 byte, 2
// bytes, or else floats. It returns a pointer, hence the two pairs of brackets in
// resizeC1V<T>()(...).
#define FORM(form)                                       \
  template <class T>                                     \
  auto resize##form() {                                  \
    if constexpr (sizeof(T) == 1) return vekrResize_8u_##form; \
    else if constexpr (sizeof(T) == 2) return vekrResize_16u_##form; \
    else return vekrResize_32f_##form;                   \
  }
FORM(C1V)
FORM(C1PV)

const VekInterpolationMethod methods[] = {vekInterpNearest,      vekInterpLinear, vekInterpCubicLagrange,
                                          vekInterpCubicBSpline, vekInterpCubic,  vekInterpCubicB50C30};

// --- The model ---

float cubicWeight(VekInterpolationMethod method, float distance) {
  // Worked out in double and rounded to float once at the end, so that the weights carry a single
  // rounding error.
  const double x = distance;
  if (x >= 2) return 0;
  // The cubic through four voxels: halfway between two, the near ones weigh 0.5625 and the far
  // ones -0.0625, together 1. At distances 1 and 2 the weight is 0.
  if (method == vekInterpCubicLagrange)
    return (float)(x < 1 ? (0.5 * x * x - x - 0.5) * x + 1 : (-1.0 / 6 * x * x + x - 11.0 / 6) * x + 1);
  // The other methods share one family of cubics with two parameters. Where b is 0, a voxel's own
  // centre weighs 1 and its neighbours nothing; where b is 1, they weigh 2/3 and 1/6, so the image
  // is smoothed even at centres.
  const double b = method == vekInterpCubicBSpline ? 1 : method == vekInterpCubic ? 0 : 0.5;
  const double c = method == vekInterpCubicBSpline ? 0 : method == vekInterpCubic ? 0.5 : 0.3;
  const double six =
      x < 1 ? (12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + (6 - 2 * b)
            : (-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + (8 * b + 24 * c);
  return (float)(six / 6);
}

template <class T>
struct Model {
  // A reference, so the volume must outlive the model.
  const Volume<T>& src;
  VekInterpolationMethod method;
  std::array<int, 3> size = {src.size().width, src.size().height, src.size().depth};

  // For voxels at the sides. A little more than a half is added, so halves go up, and so does the
  // float just below 0.5: 0.49999997 becomes 1. Floats pass unchanged.
  static T rounded(float x) {
    if (std::is_same_v<T, float>) return (T)x;
    return (T)std::clamp(std::trunc(x + 0.5000001), 0.0, (double)std::numeric_limits<T>::max());
  }
  // For voxels within, where 100.75 becomes 100. The clamp comes before the conversion, since
  // cubic weights below 0 can carry a value out of the type's range.
  static T truncated(float x) {
    if (std::is_same_v<T, float>) return (T)x;
    return (T)std::clamp(std::trunc(x), 0.0f, (float)std::numeric_limits<T>::max());
  }

  // Sums of two, named by what they are used for.
  static float byDifference(float a, float b, float t) { return a + (b - a) * t; }
  // Gives b exactly at t = 1. The form above doesn't if a is huge: from -3.4e38 to 1 the
  // difference swallows the 1, and the sum is 0.
  static float byShares(float a, float b, float t) { return a * (1 - t) + b * t; }

  // Takes a place counted in voxel centres, so that whole numbers fall on voxels. Which sums are
  // used, and how they are rounded, depends on the axes along which the place is outer.
  T linear(const Triple& p) const {
    std::array<int, 3> n;
    std::array<bool, 3> isOuter;
    std::array<double, 3> f;
    for (int i = 0; i < 3; ++i) {
      n[i] = (int)std::floor(p[i]);
      f[i] = p[i] - n[i];
      // Outer means that there aren't two voxels to mix along this axis. An axis with one voxel is
      // outer throughout, as p is then below 0 or at least 0.
      isOuter[i] = p[i] < 0 || p[i] >= size[i] - 1;
    }
    const auto at = [&](int i, int k, int l) {
      return src(std::clamp(i, 0, size[0] - 1), std::clamp(k, 0, size[1] - 1), std::clamp(l, 0, size[2] - 1));
    };
    const auto [x, y, z] = n;
    const bool isEdge = isOuter[0] || isOuter[1];
    if constexpr (sizeof(T) == 1) {
      const auto mix = [](int a, int b, double fraction, int shift) {
        // Bytes are mixed in integers, with weights of 14 bits. The tiny addend keeps a fraction
        // that came out just below a multiple of 1/16384 from losing a whole step.
        const int w = (int)(fraction * 16384 + 1e-7);
        return (a * (16384 - w) + b * w + (1 << (shift - 1))) >> shift;
      };
      const auto plane = [&](int l, int shift) {
        // On an outer axis both voxels are the same, so a mix along it returns that voxel: a *
        // 16384 and the rounding half, shifted by 14, is a.
        if (isOuter[1]) return mix(at(x, y, l), at(isOuter[0] ? x : x + 1, y, l), f[0], 14);
        if (isOuter[0]) return mix(at(x, y, l), at(x, y + 1, l), f[1], 14);
        // Shifting by 8 instead of 14 keeps 6 extra bits until the last step: 100 becomes 100 *
        // 16384 >> 8 = 6400. The mix along y then either keeps them, with shift 14, or drops them,
        // with shift 20.
        return mix(mix(at(x, y, l), at(x + 1, y, l), f[0], 8), mix(at(x, y + 1, l), at(x + 1, y + 1, l), f[0], 8), f[1],
                   shift);
      };
      if (isOuter[2]) return (T)plane(z, 20);
      // At an edge the planes come as plain bytes, so 14 bits are to be removed; within, they
      // still carry their 6 extra bits, which makes 20.
      return (T)mix(plane(z, 14), plane(z + 1, 14), f[2], isEdge ? 14 : 20);
    } else {
      const auto plane = [&](int l) {
        // The two forms are equal on paper but round differently, and the results are compared bit
        // for bit, so the form has to change with the zone.
        const auto outer = isOuter[2] ? byDifference : byShares;
        if (isOuter[1]) return outer(at(x, y, l), at(isOuter[0] ? x : x + 1, y, l), (float)f[0]);
        if (isOuter[0]) return outer(at(x, y, l), at(x, y + 1, l), (float)f[1]);
        return byDifference(byDifference(at(x, y, l), at(x + 1, y, l), (float)f[0]),
                            byDifference(at(x, y + 1, l), at(x + 1, y + 1, l), (float)f[0]), (float)f[1]);
      };
      const float value = isOuter[2] ? plane(z) : byShares(plane(z), plane(z + 1), (float)f[2]);
      // An outer place along z doesn't count as an edge here; the sides of x and y alone decide on
      // rounding.
      return isEdge ? rounded(value) : truncated(value);
    }
  }

  // The brackets matter: the products are added in pairs and then the pairs, and another order
  // could change the last bit.
  static float dot(const std::array<float, 4>& w, const std::function<float(int)>& value) {
    return (w[0] * value(0) + w[1] * value(1)) + (w[2] * value(2) + w[3] * value(3));
  }

  // Weighs four voxels along each axis, first along x, then y, then z. Taps outside the volume
  // repeat its outermost voxel.
  T cubic(const Triple& p) const {
    std::array<int, 3> n;
    std::array<std::array<float, 4>, 3> w;
    for (int i = 0; i < 3; ++i) {
      n[i] = (int)std::floor(p[i]);
      // The four distances follow from the fraction: at 0.25 they are 1.25, 0.25, 0.75 and 1.75.
      const float first = -1 - (float)(p[i] - n[i]);
      for (int k = 0; k < 4; ++k) w[i][k] = cubicWeight(method, std::fabs(first + (float)k));
    }
    // True where one of the four taps, from n - 1 to n + 2, would leave the volume.
    const auto isOuter = [&](int i) { return size[i] < 3 || p[i] < 1 || p[i] >= size[i] - 2; };
    const auto tap = [&](int axis, int k) { return std::clamp(n[axis] - 1 + k, 0, size[axis] - 1); };
    const auto& u = w[0];
    const auto& v = w[1];
    const int last = size[0] - 1;
    const auto plane = [&](int l) {
      const auto row = [&](int k) {
        const auto at = [&](int i) { return (float)src(i, k, l); };
        // The plain sum with repeated voxels. The four lines below give the same on paper, but add
        // up the weights of a repeated voxel before they multiply, which rounds differently.
        if (isOuter(1) || !isOuter(0) || size[0] < 3) return dot(u, [&](int i) { return at(tap(0, i)); });
        // A place below 0 has n = -1, so the taps -2 to 1 become 0, 0, 0 and 1, and three weights
        // fall on voxel 0.
        if (p[0] < 0) return ((u[0] + u[1]) + u[2]) * at(0) + u[3] * at(1);
        if (p[0] < 1) return ((u[0] + u[1]) * at(0) + u[2] * at(1)) + u[3] * at(2);
        if (p[0] < last) return (u[0] * at(last - 2) + u[1] * at(last - 1)) + (u[2] + u[3]) * at(last);
        return u[0] * at(last - 1) + ((u[1] + u[2]) + u[3]) * at(last);
      };
      // Along y, weights are gathered on the low side alone; on the high side the line after next
      // repeats the last row, one product for each tap.
      if (size[1] >= 3 && p[1] < 0) return ((v[0] + v[1]) + v[2]) * row(0) + v[3] * row(1);
      if (size[1] >= 3 && p[1] < 1) return ((v[0] + v[1]) * row(0) + v[2] * row(1)) + v[3] * row(2);
      return dot(v, [&](int k) { return row(tap(1, k)); });
    };
    const float value = dot(w[2], [&](int l) { return plane(tap(2, l)); });
    return isOuter(0) || isOuter(1) ? rounded(value) : truncated(value);
  }

  // For a place where voxels are boxes.
  T operator()(const Triple& p) const {
    if (method != vekInterpNearest) {
      // Voxel 0 reaches from 0 to 1 with its centre at 0.5, so half a voxel is taken off to count
      // in centres.
      const Triple centres = {p[0] - 0.5, p[1] - 0.5, p[2] - 0.5};
      return method == vekInterpLinear ? linear(centres) : cubic(centres);
    }
    // A place on the border of two voxels belongs to the lower one: 2.0 gives voxel 1. At 0 the
    // conversion cuts -1e-10 to 0, so the first voxel is still found.
    return src((int)(p[0] - 1e-10), (int)(p[1] - 1e-10), (int)(p[2] - 1e-10));
  }
};

// --- Tests ---

struct Case {
  VekVolumeSize size;
  // May reach beyond the volume, as the box 50 wide in a volume of 37 does; it is then cut off.
  VekVolumeBox srcVoi;
  VekVolumeSize dstSize;
  VekVolumeBox dstVoi;
  Triple factor, shift;  // powers of two, so that the model finds the same places
};
const Case cases[] = {
    {{9, 8, 7}, {0, 0, 0, 9, 8, 7}, {18, 16, 14}, {0, 0, 0, 18, 16, 14}, {2, 2, 2}, {0, 0, 0}},
    {{9, 8, 7}, {0, 0, 0, 9, 8, 7}, {9, 8, 7}, {0, 0, 0, 9, 8, 7}, {1, 1, 1}, {0, 0, 0}},
    {{19, 8, 5}, {0, 0, 0, 19, 8, 5}, {38, 16, 6}, {0, 0, 0, 38, 16, 6}, {2, 2, 1}, {0, 0, 1}},
    {{37, 9, 6}, {2, 1, 1, 50, 7, 4}, {40, 12, 9}, {3, 2, 1, 30, 9, 8}, {1, 1, 1}, {0.375, 0.25, 0.625}},
    {{70, 20, 15}, {0, 0, 0, 70, 20, 15}, {36, 11, 8}, {0, 0, 0, 36, 11, 8}, {0.5, 0.5, 0.5}, {0.25, 0, 0}},
    {{40, 30, 20}, {0, 0, 0, 40, 30, 20}, {11, 8, 5}, {0, 0, 0, 11, 8, 5}, {0.25, 0.25, 0.25}, {0.125, 0, 0}},
    {{3, 3, 3}, {0, 0, 0, 3, 3, 3}, {48, 48, 6}, {0, 0, 0, 48, 48, 6}, {16, 16, 2}, {0, 0, 0}},
    {{2, 1, 2}, {0, 0, 0, 2, 1, 2}, {33, 16, 8}, {0, 0, 0, 33, 16, 8}, {16, 16, 4}, {0.5, 0, 0}},
    {{1, 5, 1}, {0, 0, 0, 1, 5, 1}, {4, 10, 2}, {0, 0, 0, 4, 10, 2}, {4, 2, 2}, {0, 0, 0}},
};

template <class T>
class VolumeResize : public testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, float>;
// The empty last argument fills the macro's variadic part, about which strict builds complain
// otherwise.
TYPED_TEST_SUITE(VolumeResize, Types, );

TYPED_TEST(VolumeResize, GivesEachVoxelByItsZoneWithinTheReportedBuffer) {
  using T = TypeParam;
  for (const Case& c : cases)
    for (const auto method : methods) {
      SCOPED_TRACE(testing::Message() << "method " << method << ", " << c.size.width << " wide, by " << c.factor[0]);
      const auto src = Volume<T>::random(c.size, 1, 7);
      // Copies of one random volume, so that a voxel which should have been left alone shows up if
      // it was written.
      auto dst = Volume<T>::random(c.dstSize, 2, 5), planes = dst, expected = dst;
      const Model<T> model{src, method};
      const std::array<int, 3> from = {c.srcVoi.x, c.srcVoi.y, c.srcVoi.z};
      const std::array<int, 3> end = {std::min(c.size.width, from[0] + c.srcVoi.width),
                                      std::min(c.size.height, from[1] + c.srcVoi.height),
                                      std::min(c.size.depth, from[2] + c.srcVoi.depth)};
      const std::array<int, 3> low = {c.dstVoi.x, c.dstVoi.y, c.dstVoi.z};
      const std::array<int, 3> high = {low[0] + c.dstVoi.width, low[1] + c.dstVoi.height, low[2] + c.dstVoi.depth};
      expected.forEach([&](int x, int y, int z, T& voxel) {
        const std::array<int, 3> d = {x, y, z};
        Triple place;
        for (int i = 0; i < 3; ++i) {
          // The centre of the voxel taken back to the source: at factor 2 without shift, voxel 3
          // comes from 3.5 / 2 = 1.75.
          place[i] = (d[i] + 0.5 - c.shift[i]) / c.factor[i];
          // Both ends of the source belong to it. In the case with 33 voxels at factor 16 and
          // shift 0.5, the places run from 0 to 32 / 16 = 2, the very end, and all 33 are drawn.
          if (d[i] < low[i] || d[i] >= high[i] || place[i] < from[i] || place[i] > end[i]) return;
        }
        voxel = model(place);
      });
      int32_t bytes = 0;
      EXPECT_EQ(vekrResizeGetBufSize(c.srcVoi, c.dstVoi, 1, method, &bytes), vekStatusOk);
      // The buffer is a temporary that lives until the call is over, and it has just the size
      // reported for these boxes and this method.
      EXPECT_EQ(resizeC1V<T>()(src.data(), c.size, src.stride(), src.planeStride(), c.srcVoi, dst.data(), dst.stride(),
                               dst.planeStride(), c.dstVoi, c.factor[0], c.factor[1], c.factor[2], c.shift[0],
                               c.shift[1], c.shift[2], method, CallerMemory(bytes).begin()),
                vekStatusOk);
      ASSERT_EQ(dst, expected);
      EXPECT_EQ(resizeC1PV<T>()(src.planes(), c.size, src.stride(), c.srcVoi, planes.planes(), planes.stride(),
                                c.dstVoi, c.factor[0], c.factor[1], c.factor[2], c.shift[0], c.shift[1], c.shift[2],
                                method, CallerMemory(bytes).begin()),
                vekStatusOk);
      ASSERT_EQ(planes, expected);
    }
}

// Resizes a whole volume by one factor along all axes, without shift.
template <class T>
Volume<T> scaled(const Volume<T>& src, VekVolumeSize size, double factor, VekInterpolationMethod method) {
  Volume<T> dst(size);
  int32_t bytes = 0;
  EXPECT_EQ(vekrResizeGetBufSize(src.box(), dst.box(), 1, method, &bytes), vekStatusOk);
  const CallerMemory work(bytes);
  EXPECT_EQ(resizeC1V<T>()(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(), dst.stride(),
                           dst.planeStride(), dst.box(), factor, factor, factor, 0, 0, 0, method, work.begin()),
            vekStatusOk);
  return dst;
}

// Rows so long that few of them are worked on at once, against boxes of fewer rows.
TYPED_TEST(VolumeResize, GivesTheSameInBoxes) {
  using T = TypeParam;
  const auto src = Volume<T>::random({8300, 10, 2}, 1);
  for (const auto method : {vekInterpLinear, vekInterpCubic}) {
    Volume<T> whole({16600, 20, 2}), pieces({16600, 20, 2});
    // Asks for the buffer anew for each box, as a smaller one may need less. Places are counted
    // from the start of the volume, not of the box, so the shift stays 0.
    const auto resize = [&](const Volume<T>& dst, VekVolumeBox box) {
      int32_t bytes = 0;
      EXPECT_EQ(vekrResizeGetBufSize(src.box(), box, 1, method, &bytes), vekStatusOk);
      const CallerMemory work(bytes);
      EXPECT_EQ(resizeC1V<T>()(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                               dst.stride(), dst.planeStride(), box, 2, 2, 1, 0, 0, 0, method, work.begin()),
                vekStatusOk);
    };
    resize(whole, whole.box());
    // Four boxes of 5 rows. Row 5 comes from 5.5 / 2 = 2.75, between source rows that the box
    // before it needs as well, so the seams are tested too.
    for (int y = 0; y < 20; y += 5) resize(pieces, {0, y, 0, 16600, 5, 2});
    EXPECT_TRUE(whole == pieces) << method;
  }
}

// Marks are as large as floats become; cubic sums across two of them are infinite.
TEST(VolumeResizeOfFloats, ChangesNothingBesideMarksAlongAxesThatKeepTheirSize) {
  const kit::MaskedExceptions masked;
  // Methods that give a voxel back unchanged at its centre. The two smoothing cubics are left out,
  // as they would mix in the neighbouring rows even without a change of size.
  for (const auto method : {vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic})
    for (const bool isWidened : {false, true}) {
      const auto plain = Volume<float>::random({6, 6, 6}, 1);
      auto marked = plain;
      // Both marks lie in the row at y = 3 and z = 3. If a sum along it becomes infinite,
      // multiplying it by a weight of 0 gives NaN, which would spread to the rows beside it.
      for (const int x : {2, 3}) marked.set(x, 3, 3, -3.4e38f);
      const auto resized = [&](const Volume<float>& src) {
        Volume<float> dst({isWidened ? 12 : 6, 6, 6});
        int32_t bytes = 0;
        EXPECT_EQ(vekrResizeGetBufSize(src.box(), dst.box(), 1, method, &bytes), vekStatusOk);
        EXPECT_EQ(vekrResize_32f_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                                     dst.stride(), dst.planeStride(), dst.box(), isWidened ? 2 : 1, 1, 1, 0, 0, 0,
                                     method, CallerMemory(bytes).begin()),
                  vekStatusOk);
        return dst;
      };
      auto expected = resized(plain), dst = resized(marked);
      if (!isWidened) { EXPECT_EQ(dst, marked) << method; }
      // The marked row itself may differ, so it is taken from the plain result before the rest is
      // compared.
      dst.forEach([&](int x, int y, int z, float& voxel) { if (y == 3 && z == 3) voxel = expected(x, y, z); });
      EXPECT_EQ(dst, expected) << method;
    }
}

// The centres of every third voxel fall on those of every seventh, but for rounding.
TEST(VolumeResizeOfFloats, KeepsVoxelsAmongMarks) {
  Volume<float> src({70, 70, 70});
  src.forEach([](int x, int y, int z, float& voxel) {
    voxel = x % 7 == 3 && y % 7 == 3 && z % 7 == 3 ? 1 : -3.4e38f;
  });
  // Voxel 1 of 30 comes from 1.5 * 70 / 30 = 3.5, the centre of voxel 3. Rounding may leave a tiny
  // fraction for a neighbour, but even 1e-7 of a mark is 3.4e31 and would drown the 1.
  scaled(src, {30, 30, 30}, 30 / 70.0, vekInterpLinear).forEach([](int x, int y, int z, float& voxel) {
    if (x % 3 == 1 && y % 3 == 1 && z % 3 == 1) { EXPECT_EQ(voxel, 1) << x << " " << y << " " << z; }
  });
}

// Plane 2 of 5 lies on plane 6 of 13; rounding puts it a little before.
TEST(VolumeResizeOfFloats, NeedsNoPlaneBehindThoseItIsMadeOf) {
  const auto src = Volume<float>::random({2, 2, 13}, 1);
  const Volume<float> dst({2, 2, 5});
  const VekVolumeBox box = {0, 0, 2, 2, 2, 1};
  // Pointers start out null, so a resize that wants plane 7 or another one not set below finds
  // nothing there.
  std::vector<const float*> planes(13);
  for (const int z : {5, 6}) planes[z] = src.planes()[z];
  int32_t bytes = 0;
  EXPECT_EQ(vekrResizeGetBufSize(src.box(), box, 1, vekInterpLinear, &bytes), vekStatusOk);
  // Plane 2 comes from 2.5 * 13 / 5 = 6.5, the centre of plane 6. Planes 5 and 6 are both given,
  // as rounding decides whether 5 takes part with a weight near 0.
  EXPECT_EQ(vekrResize_32f_C1PV(planes.data(), src.size(), src.stride(), src.box(), dst.planes(), dst.stride(), box, 1,
                                1, 5 / 13.0, 0, 0, 0, vekInterpLinear, CallerMemory(bytes).begin()),
            vekStatusOk);
  EXPECT_EQ(dst(1, 1, 2), src(1, 1, 6));
}

TYPED_TEST(VolumeResize, KeepsFlatVolumesFlat) {
  using T = TypeParam;
  // Integer voxels alone are tested; for floats the body is empty.
  if constexpr (!std::is_same_v<T, float>) {
    for (const auto method : methods)
      for (const int grey : {1, 99, 100, 171, 254, 255}) {
        // Spreads the greys over the range of the type: for 16 bits the step is 65535 / 255 = 257.
        // Where results are truncated, weights that add up to a hair less than 1 lower a grey by
        // one.
        const T voxel = (T)(grey * (std::numeric_limits<T>::max() / 255));
        Volume<T> src({7, 7, 7});
        src.forEach([&](int, int, int, T& value) { value = voxel; });
        for (const double factor : {1.5, 3.0, 1.3}) {
          // Rounded down, 9 for a factor of 1.3, so that the last voxel still has its place within
          // the source.
          const int side = (int)(7 * factor);
          scaled(src, {side, side, side}, factor, method).forEach([&](int x, int y, int z, T& value) {
            ASSERT_EQ(value, voxel) << "method " << method << " by " << factor << " at " << x << " " << y << " " << z;
          });
        }
      }
  }
}

TEST(VolumeResizeOfWords, TruncatesWithinAndRoundsAtTheSides) {
  Volume<uint16_t> src({8, 8, 8});
  src.forEach([](int x, int, int, uint16_t& voxel) { voxel = (uint16_t)(100 + x % 2); });
  // Three quarters of the way from 100 to 101, and a quarter.
  const auto dst = scaled(src, {16, 16, 16}, 2, vekInterpLinear);
  // Voxel 2 lies at 2.5 / 2 - 0.5 = 0.75, which gives 100.75: truncated within, rounded at y = 0.
  // Voxel 4 lies at 1.75, on the way back from 101 to 100, so its 100.25 rounds to 100.
  EXPECT_EQ(dst(2, 8, 8), 100);
  EXPECT_EQ(dst(2, 0, 8), 101);
  EXPECT_EQ(dst(4, 0, 8), 100);
}

TEST(VolumeResize, LeavesTheControlRegisterAlone) {
  const kit::Arithmetic down(_MM_ROUND_DOWN);
  const unsigned before = _mm_getcsr();
  const auto dst = scaled(Volume<float>::random({5, 5, 5}, 1), {10, 10, 10}, 2, vekInterpCubic);
  // The mask leaves out the flags in bits 0 to 3 and 5. Bit 4, the underflow flag, has to stay as
  // it was, and so do the rounding mode and the exception masks.
  EXPECT_EQ(_mm_getcsr() & ~0x2Fu, before & ~0x2Fu);  // but for flags other than underflow
}

TEST(VolumeResize, QueriesTellSizes) {
  VekVolumeBox box = {};
  const auto query = [&](VekVolumeBox from, double factor, double shift, VekInterpolationMethod method) {
    return vekrGetResizeCuboid(from, &box, factor, factor, factor, shift, shift, shift, method);
  };
  EXPECT_EQ(query({1, 2, 3, 10, 20, 30}, 2, 0, 1), vekStatusOk);
  EXPECT_EQ((std::array{box.x, box.y, box.z, box.width, box.height, box.depth}), (std::array{2, 4, 6, 20, 40, 60}));
  // Shifted by -5, the box would run from -5 to 5; the part below 0 is cut off.
  EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, 1, -5, 1), vekStatusOk);
  EXPECT_EQ(box.width, 5);
  EXPECT_EQ(query({5, 5, 5, 6, 6, 6}, 0.5, 0, 1), vekStatusOk);  // from 2.5 to 5.5, both centres of voxels
  EXPECT_EQ(box.x, 2);
  EXPECT_EQ(box.width, 4);
  EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, 1, -20, 1), vekStatusEmptyRegionWarning);
  EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, 1e9, 0, 1), vekStatusInvalidSize);
  // The factor is checked before the method, and further down the size before both.
  EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, 0, 0, 3), vekStatusNonPositiveScaleFactor);
  EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, 1, 0, 3), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(query({0, 0, 0, 0, 10, 10}, 0, 0, 3), vekStatusInvalidSize);
  {
    const kit::MaskedExceptions masked;
    // NaN is neither above nor below 0, so a plain test for factors up to 0 would let it through.
    EXPECT_EQ(query({0, 0, 0, 10, 10, 10}, std::nan(""), 0, 3), vekStatusNonPositiveScaleFactor);
  }
  // Still the answer of the last query that succeeded; the warning and the refusals have left the
  // width alone.
  EXPECT_EQ(box.width, 4);

  const VekVolumeBox one = {0, 0, 0, 1, 1, 1}, hundred = {0, 0, 0, 100, 100, 100};
  int32_t bytes = 0;
  const auto size = [&](VekVolumeBox dst, VekInterpolationMethod method) {
    EXPECT_EQ(vekrResizeGetBufSize(one, dst, 1, method, &bytes), vekStatusOk);
    return bytes;
  };
  EXPECT_EQ(size(one, 1), 256);
  EXPECT_EQ(size(one, 2), 2560);
  EXPECT_EQ(size(one, 5), 7936);
  EXPECT_EQ(size(hundred, 1), 1408);
  EXPECT_EQ(size(hundred, 2), 113280);
  // Above 64 MB, only very long rows need more.
  EXPECT_EQ(size({0, 0, 0, 1969, 2045, 1}, 6), 67104640);
  // The 64 MB are a ceiling for these images, though 65536 x 65536 has 256 times as many voxels as
  // 4096 x 4096. A row of 1 << 20 voxels goes beyond it.
  EXPECT_EQ(size({0, 0, 0, 4096, 4096, 1}, 6), 64 << 20);
  EXPECT_EQ(size({0, 0, 0, 65536, 65536, 1}, 2), 64 << 20);
  EXPECT_EQ(size({0, 0, 0, 1 << 20, 1024, 1}, 6), 172507136);
  EXPECT_EQ(size(hundred, 7), 321152);
  EXPECT_EQ(vekrResizeGetBufSize(one, {0, 0, 0, 1 << 30, 1 << 30, 1}, 1, 2, &bytes), vekStatusInvalidSize);
  // Size, channels and method are wrong together; the next two calls mend them one by one. The
  // last check shows that bytes keeps what the last good query wrote.
  EXPECT_EQ(vekrResizeGetBufSize(one, {0, 0, 0, 0, 1, 1}, 3, 3, &bytes), vekStatusInvalidSize);
  EXPECT_EQ(vekrResizeGetBufSize(one, one, 3, 3, &bytes), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekrResizeGetBufSize(one, one, 1, 3, &bytes), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(bytes, 321152);
}

TEST(VolumeResize, ChecksInOrderAndSurvivesWildScales) {
  const auto src = Volume<uint8_t>::random({5, 5, 5}, 1);
  auto dst = Volume<uint8_t>::random({5, 5, 5}, 2), expected = dst;
  const auto run = [&](VekVolumeBox srcVoi, VekVolumeBox dstVoi, double factor, double shift,
                       VekInterpolationMethod method, uint8_t* buffer) {
    return vekrResize_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), srcVoi, dst.data(), dst.stride(),
                             dst.planeStride(), dstVoi, factor, 1, 1, shift, 0, 0, method, buffer);
  };
  // The second box starts at plane 5 of a volume that ends with plane 4.
  const VekVolumeBox whole = src.box(), outside = {0, 0, 5, 1, 1, 1};
  const auto workFor = [&](VekInterpolationMethod method) {
    int32_t bytes = 0;
    EXPECT_EQ(vekrResizeGetBufSize(whole, whole, 1, method, &bytes), vekStatusOk);
    return CallerMemory(bytes);
  };
  const CallerMemory work = workFor(vekInterpLinear);
  // Buffer, source box, factor, method and the place of the box are wrong in turn, each call with
  // one fault fewer than the call before.
  EXPECT_EQ(run({}, whole, 0, 0, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run({}, whole, 0, 0, 3, work.begin()), vekStatusInvalidSize);
  EXPECT_EQ(run(outside, whole, 0, 0, 3, work.begin()), vekStatusNonPositiveScaleFactor);
  EXPECT_EQ(run(outside, whole, 1, 0, 3, work.begin()), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(run(outside, whole, 1, 0, 1, work.begin()), vekStatusVolumeOutsideWarning);
  // Shifts of 5 either way just move the whole source out of the target. The huge ones don't fit
  // an integer, so they have to be caught while still floating-point.
  for (const double shift : {5.0, -5.0, 1e300, -1e300})
    EXPECT_EQ(run(whole, whole, 1, shift, 2, work.begin()), vekStatusEmptyRegionWarning) << shift;
  const uint8_t* const missing[] = {src.planes()[0], src.planes()[1], src.planes()[2], src.planes()[3], nullptr};
  const auto runPlanes = [&](VekVolumeBox dstVoi) {
    return vekrResize_8u_C1PV(missing, src.size(), src.stride(), whole, dst.planes(), dst.stride(), dstVoi, 1, 1, 1, 0,
                              0, 0, 2, work.begin());
  };
  // The whole target needs the missing plane. Nothing may have been drawn by then, as dst is
  // compared with its untouched copy before the first call that succeeds.
  EXPECT_EQ(runPlanes(whole), vekStatusNullPointer);
  {
    const kit::MaskedExceptions masked;
    EXPECT_EQ(run(whole, whole, 1, std::nan(""), 2, work.begin()), vekStatusEmptyRegionWarning);
  }
  EXPECT_EQ(dst, expected);
  EXPECT_EQ(runPlanes({0, 0, 0, 5, 5, 3}), vekStatusOk);  // without need of the last one
  // The voxel at 0.5 shows the whole source at once, or none of it.
  for (const auto method : methods) {
    const CallerMemory work = workFor(method);
    // With shift 0.5, voxel 0 comes from (0.5 - 0.5) / factor = 0, at the start of the source,
    // while voxel 1 at 1e-11 would come from 1e11, far outside.
    for (const double factor : {1e-11, 1e-200})
      EXPECT_EQ(run(whole, whole, factor, 0.5, method, work.begin()), vekStatusOk);
    const kit::MaskedExceptions masked;  // there is no reciprocal
    // The reciprocal of 1e-310 would be 1e310, beyond the largest double of about 1.8e308, so it
    // is infinite.
    EXPECT_EQ(run(whole, whole, 1e-310, 0.5, method, work.begin()), vekStatusOk);
  }
}

}  // namespace
