// Remap and affine warp take voxels by the same rules: both against a model that works out each on its own.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "kit/exceptions.h"
#include "kit/guarded_memory.h"
#include "vek/remap.h"
#include "vek/warpbilinear.h"
#include "volume/volumes.h"

namespace {

using kit::GuardedMemory;
template <class T>
using Volume = kit::TestVolume<T>;

// The tests rely on the order of these values: nearest and linear compare as less than or equal to
// vekInterpLinear, and the four cubic ones as greater.
const VekInterpolationMethod methods[] = {vekInterpNearest,      vekInterpLinear, vekInterpCubicLagrange,
                                          vekInterpCubicBSpline, vekInterpCubic,  vekInterpCubicB50C30};

// Each use makes a function template that returns the library function for the element type,
// chosen by size alone. So vekrRemapC1V<uint8_t>() gives vekrRemap_8u_C1V, and calls need a second
// pair of parentheses for the actual arguments. An element type that is not one, two or four bytes
// wide would also end at the 32f function.
#define FORM(name, form)                                  \
  template <class T>                                      \
  auto name##form() {                                     \
    if constexpr (sizeof(T) == 1) return name##_8u_##form; \
    else if constexpr (sizeof(T) == 2) return name##_16u_##form; \
    else return name##_32f_##form;                        \
  }
FORM(vekrRemap, C1V)
FORM(vekrRemap, C1PV)
FORM(vekrWarpAffine, C1V)
FORM(vekrWarpAffine, C1PV)

// --- The model ---

double kernelAt(VekInterpolationMethod method, double x) {
  // The argument is a distance, so it must not be negative, and it must not be above 2, as the
  // second polynomial does not stop there. At 0 the weight is 1, and at 1 and 2 it is 0. A place
  // halfway between two voxels gives 0.5625 to each of the near ones and -0.0625 to each of the
  // far ones, which adds up to 1.
  if (method == vekInterpCubicLagrange)
    return x < 1 ? (x * x * x - 2 * x * x - x + 2) / 2 : (-x * x * x + 6 * x * x - 11 * x + 6) / 6;
  // The other cubic methods share one formula with two parameters: the B-spline has 1 and 0,
  // vekInterpCubic 0 and 0.5, vekInterpCubicB50C30 0.5 and 0.3. At distance 0 the weight is (6 -
  // 2b) / 6, thus 2/3, 1 and 5/6. At distance 1 it is b / 6. So only b = 0 gives a voxel back
  // unchanged at a whole place.
  const double b = method == vekInterpCubicBSpline ? 1 : method == vekInterpCubic ? 0 : 0.5;
  const double c = method == vekInterpCubicBSpline ? 0 : method == vekInterpCubic ? 0.5 : 0.3;
  return x < 1 ? ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + (6 - 2 * b)) / 6
               : ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + (8 * b + 24 * c)) / 6;
}

// Between samples of the kernel in eight decimals.
float weight(VekInterpolationMethod method, float distance) {
  // The kernel is sampled at steps of 0.01. Index 201 is asked for when the distance is exactly 2,
  // as weight() also takes the sample after its own, hence the 0 beyond 200.
  const auto sample = [&](int i) {
    return i > 200 ? 0.0f : (float)(std::round(kernelAt(method, (float)(i / 100.0)) * 1e8) / 1e8);
  };
  // The distance becomes a position among the samples: 0.125 gives 12.5, so the result lies
  // halfway between samples 12 and 13. The limit of 2 keeps the index within 200.
  const float place = std::min(distance, 2.0f) * 100;
  const int i = (int)place;
  return sample(i) + (sample(i + 1) - sample(i)) * (place - (float)i);
}

// Gives the four indices along one axis for a place between n and n + 1, repeating a voxel where
// the row ends. With last = 8, n = 7 gives 6, 7, 8, 8 and n = 8 gives 7, 8, 8, 8. At the low end
// only index 0 of the volume stops it, not the start of the box: a box from 3 still reads voxel 2.
// The first case does not look at last, so a box of one voxel at 0 reads 1 and 2 too.
std::array<int, 4> taps(int n, int last) {
  if (n <= 0) return {0, 0, 1, 2};
  if (n == last - 1) return {n - 1, n, n + 1, n + 1};
  if (n >= last) return {n - 1, n, n, n};
  return {n - 1, n, n + 1, n + 2};
}

// Computes one destination voxel at a time from its place in the source. It refers to the source
// volume, which has to outlive it.
template <class T>
struct Model {
  const Volume<T>& src;
  VekVolumeBox box;
  VekInterpolationMethod method;

  std::array<int, 3> first() const { return {box.x, box.y, box.z}; }
  // The last index inside both the box and the volume, for each axis. The box {3, 1, 2, 50, 4, 3}
  // in a volume of 9 by 8 by 7 ends at 8, 4 and 4.
  std::array<int, 3> last() const {
    const auto [w, h, d] = src.size();
    return {std::min(box.x + box.width, w) - 1, std::min(box.y + box.height, h) - 1,
            std::min(box.z + box.depth, d) - 1};
  }

  // A place outside the box leaves the voxel as it was, so the caller has to fill it beforehand
  // with what the destination holds.
  void sample(const std::array<double, 3>& p, T& voxel) const {
    const auto [w, h, d] = src.size();
    const int shortest = std::min({w, h, d});
    // The shortest side of the volume, not of the box, limits the method: a side of 1 allows only
    // nearest, and a side of 2 or 3 at most linear. A box one voxel wide in a volume of 6 by 5 by
    // 4 therefore stays cubic.
    const auto by = shortest < 2 ? vekInterpNearest : shortest < 4 ? std::min<int>(method, vekInterpLinear) : method;
    std::array<float, 3> f;
    std::array<int, 3> n;
    for (int i = 0; i < 3; ++i) {
      // The range is closed at both ends, and the check is written as a negation so that NaN, for
      // which both comparisons are false, also returns here.
      if (!(p[i] >= first()[i] && p[i] <= last()[i])) return;
      n[i] = (int)p[i];
      // At the last voxel linear steps back by one, so that n + 1 stays in range: with last = 8,
      // place 8 becomes n = 7 with a fraction of 1. In a box that ends at 0 this makes n equal to
      // -1.
      if (by == vekInterpLinear && n[i] == last()[i]) --n[i];
      // Both are rounded to float before the subtraction, as the fraction is meant to have single
      // precision even when the place is a double.
      f[i] = (float)p[i] - (float)n[i];
    }
    if (by == vekInterpNearest) {
      // Halves go to the even voxel in the default rounding mode: 2.5 takes 2 and 3.5 takes 4. The
      // ends of the range are whole numbers, so rounding cannot leave it.
      voxel = src((int)std::nearbyint(p[0]), (int)std::nearbyint(p[1]), (int)std::nearbyint(p[2]));
    } else if (by == vekInterpLinear) {
      // Index -1 comes from the step back at a box that ends at 0. Its weight is 0, so any finite
      // value would do, but the voxel must not be read.
      const auto at = [&](int i, int k, int l) { return std::min({i, k, l}) < 0 ? 0.0f : (float)src(i, k, l); };
      // Interpolation goes along x, then y, then z. The order of the float operations belongs to
      // the model, since another grouping can round differently in the last bit.
      const auto row = [&](int k, int l) { return at(n[0] + 1, k, l) * f[0] + at(n[0], k, l) * (1 - f[0]); };
      const auto plane = [&](int l) { return row(n[1], l) * (1 - f[1]) + row(n[1] + 1, l) * f[1]; };
      const float sum = plane(n[2]) * (1 - f[2]) + plane(n[2] + 1) * f[2];
      voxel = std::is_same_v<T, float> ? (T)sum : (T)std::nearbyint(sum);
    } else {
      std::array<std::array<int, 4>, 3> tap;
      std::array<std::array<float, 4>, 3> weights;
      bool isInner = true;
      for (int i = 0; i < 3; ++i) {
        tap[i] = taps(n[i], last()[i]);
        // A point is inner if no axis repeats a voxel: with last = 8 that is n from 1 to 6. One
        // axis near an end is enough to make the whole point an outer one, which changes both the
        // order of addition and the rounding below, so this loop must finish before sum() is
        // called.
        isInner &= n[i] >= 1 && n[i] <= last()[i] - 2;
        // Tap k lies at k - 1 from voxel n. A fraction of 0.25 gives the distances 1.25, 0.25,
        // 0.75 and 1.75.
        for (int k = 0; k < 4; ++k) weights[i][k] = weight(by, std::fabs((float)(k - 1) - f[i]));
      }
      const auto sum = [&](int axis, auto value) {
        std::array<float, 4> p;
        for (int k = 0; k < 4; ++k) p[k] = weights[axis][k] * value(tap[axis][k]);
        // Only the last addition, along z, pairs the taps differently for inner points. In floats
        // the two pairings may differ by a rounding.
        return axis == 2 && isInner ? (p[0] + p[2]) + (p[1] + p[3]) : (p[0] + p[1]) + (p[2] + p[3]);
      };
      // The lambdas nest z around y around x, so 64 voxels are read, also those whose weight is 0.
      const float s = sum(2, [&](int l) {
        return sum(1, [&](int k) { return sum(0, [&](int i) { return (float)src(i, k, l); }); });
      });
      // Negative weights can take a sum below 0 or above the largest value, so integers are
      // clamped. Inner points round halves to even, and the others round them up: 10.5 becomes 10
      // inside and 11 near an end. Floats keep the sum as it is.
      const double limit = (double)std::numeric_limits<T>::max();
      if (std::is_same_v<T, float>) voxel = (T)s;
      else voxel = (T)std::clamp(isInner ? std::nearbyint(s) : std::trunc(s + 0.5000001), 0.0, limit);
    }
  }
};

template <class T>
class VolumeSampling : public testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, float>;
// The comma at the end passes an empty argument for the variadic part of the macro, which strict
// compilers may otherwise warn about.
TYPED_TEST_SUITE(VolumeSampling, Types, );

struct Source {
  VekVolumeSize size;
  VekVolumeBox box;
};
// In order: the whole volume, a box that runs past the end in x, a box one voxel wide, one with a
// single row and plane away from the start, a side too short for cubic, a depth of 2 with a box of
// one plane, and a height of 1, which leaves only nearest. A depth of 1 follows other rules and
// has its own test.
const Source sources[] = {
    {{9, 8, 7}, {0, 0, 0, 9, 8, 7}},  {{9, 8, 7}, {3, 1, 2, 50, 4, 3}}, {{6, 5, 4}, {0, 0, 0, 1, 5, 4}},
    {{6, 5, 4}, {2, 0, 1, 4, 1, 1}},  {{3, 6, 5}, {0, 0, 0, 3, 6, 5}},  {{4, 5, 2}, {0, 0, 0, 4, 5, 1}},
    {{5, 1, 3}, {0, 0, 0, 5, 1, 3}},
};

TYPED_TEST(VolumeSampling, RemapTakesVoxelsFromWhereTheMapsSay) {
  using T = TypeParam;
  for (const Source& s : sources)
    for (const auto method : methods)
      for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
        const auto src = Volume<T>::random(s.size, 1, 7, edge);
        const VekVolumeSize size = {23, 3, 2};
        // Whole places, halves and others, in the box and around it.
        std::mt19937 generator(3);
        std::array<Volume<float>, 3> maps{Volume<float>(size, 3), Volume<float>(size, 3), Volume<float>(size, 3)};
        const int sides[] = {s.size.width, s.size.height, s.size.depth};
        for (int i = 0; i < 3; ++i)
          maps[i].forEach([&](int x, int, int, float& place) {
            // Places run from 0 to just below half a voxel past the last index: for a width of 9
            // they stay under 8.5, and those above 8 must be left alone.
            const float range = (float)sides[i] - 0.5f;
            place = (float)(generator() % 4096) / 4096 * range;
            // The column decides the kind of place for all three maps at once, so whole places are
            // whole on every axis. A value of 6.75 becomes 6 in column 3 and 6.5 in column 4, and
            // stays in column 5.
            if (x % 3 == 0) place = std::floor(place);
            if (x % 3 == 1) place = std::floor(2 * place) / 2;
          });
        // Just before the first row. Cutting off the fraction would make it row 0, so this shows
        // that the range is checked on the place and not on the index.
        maps[1].set(4, 0, 0, -0.01f);
        // All three start with the same random voxels, so those that the model leaves alone must
        // also be left alone by the library.
        auto dst = Volume<T>::random(size, 2, 3), planes = dst, expected = dst;
        const Model<T> model{src, s.box, method};
        expected.forEach([&](int x, int y, int z, T& voxel) {
          model.sample({maps[0](x, y, z), maps[1](x, y, z), maps[2](x, y, z)}, voxel);
        });
        EXPECT_EQ(vekrRemapC1V<T>()(src.data(), s.size, src.stride(), src.planeStride(), s.box, maps[0].data(),
                                    maps[1].data(), maps[2].data(), maps[0].stride(), maps[0].planeStride(), dst.data(),
                                    dst.stride(), dst.planeStride(), size, method),
                  vekStatusOk);
        // An assertion that ends the test here keeps one wrong rule from being reported for each
        // remaining combination.
        ASSERT_EQ(dst, expected) << "method " << method << ", width " << s.size.width;
        // The same work through arrays of plane pointers instead of a base pointer with a plane
        // stride. It must give the same voxels.
        EXPECT_EQ(vekrRemapC1PV<T>()(src.planes(), s.size, src.stride(), s.box, maps[0].planes(), maps[1].planes(),
                                     maps[2].planes(), maps[0].stride(), planes.planes(), planes.stride(), size,
                                     method),
                  vekStatusOk);
        ASSERT_EQ(planes, expected) << "method " << method << ", width " << s.size.width;
      }
}

// From the source to the destination, and the other way; doubles hold all of it.
const struct { double forward[3][4], back[3][4]; } transforms[] = {
    {{{1, -1, 0, 3.125}, {1, 1, 0, -2}, {0, 0, 2, 0.5}},
     {{0.5, 0.5, 0, -0.5625}, {-0.5, 0.5, 0, 2.5625}, {0, 0, 0.5, -0.25}}},
    {{{-3, 1, 1, 13.5625}, {-1, 3, -1, 4.4375}, {-1, -1, 3, 4.4375}},
     {{-0.5, 0.25, 0.25, 4.5625}, {-0.25, 0.5, 0.25, 0.0625}, {-0.25, 0.25, 0.5, 0.0625}}},
};

TYPED_TEST(VolumeSampling, WarpTakesVoxelsFromWhereTheInverseLeads) {
  using T = TypeParam;
  for (const Source& s : sources)
    for (const auto& transform : transforms)
      for (const auto method : methods) {
        const auto src = Volume<T>::random(s.size, 1, 5);
        const VekVolumeBox box = {1, 2, 1, 15, 12, 11};
        auto dst = Volume<T>::random({17, 14, 12}, 2, 3), planes = dst, expected = dst;
        const Model<T> model{src, s.box, method};
        expected.forEach([&](int x, int y, int z, T& voxel) {
          // The destination box covers x from 1 to 15, y from 2 to 13 and z from 1 to 11. In y and
          // z it reaches the end of the volume, so only x needs an upper limit here.
          if (x < 1 || x > 15 || y < 2 || z < 1) return;
          std::array<double, 3> place;
          // The place comes from the coordinates in the whole destination, not from those relative
          // to its box. The library gets the forward matrix and has to invert it, while the model
          // uses the inverse written out above.
          for (int i = 0; i < 3; ++i) {
            const auto& c = transform.back[i];
            place[i] = c[0] * x + c[1] * y + c[2] * z + c[3];
          }
          model.sample(place, voxel);
        });
        EXPECT_EQ(vekrWarpAffineC1V<T>()(src.data(), s.size, src.stride(), src.planeStride(), s.box, dst.data(),
                                         dst.stride(), dst.planeStride(), box, transform.forward, method, nullptr),
                  vekStatusOk);
        ASSERT_EQ(dst, expected) << "method " << method << ", width " << s.size.width;
        EXPECT_EQ(vekrWarpAffineC1PV<T>()(src.planes(), s.size, src.stride(), s.box, planes.planes(), planes.stride(),
                                          box, transform.forward, method, nullptr),
                  vekStatusOk);
        ASSERT_EQ(planes, expected) << "method " << method << ", width " << s.size.width;
      }
}

// A volume worked box by box has no seams; only cubic methods leave some. The boxes share a voxel, so that each point
// lies in one of them.
TYPED_TEST(VolumeSampling, GivesTheSameInBoxes) {
  using T = TypeParam;
  const auto src = Volume<T>::random({9, 8, 7}, 1);
  std::vector<VekVolumeBox> boxes;
  // The boxes cover x 0 to 4 and 4 to 8, y 0 to 3 and 3 to 7, z 0 to 2 and 2 to 6. Without the
  // shared voxel a place such as x = 3.5 between boxes ending at 3 and starting at 4 would belong
  // to neither. A place exactly on a shared voxel is written more than once, with the same value.
  for (const int x : {0, 4})
    for (const int y : {0, 3})
      for (const int z : {0, 2}) boxes.push_back({x, y, z, 5, y ? 5 : 4, z ? 5 : 3});
  const VekVolumeSize size = {20, 20, 20};
  std::mt19937 generator(2);
  std::array<Volume<float>, 3> maps{Volume<float>(size), Volume<float>(size), Volume<float>(size)};
  // Eighths from 0 to the last index of each axis, which is 8, 7 and 6, so every place lies in the
  // volume.
  for (int i = 0; i < 3; ++i)
    maps[i].forEach([&](int, int, int, float& place) { place = (float)(generator() % (8 * (8 - i) + 1)) / 8; });
  const auto untouched = Volume<T>::random(size, 3);
  for (const auto method : {vekInterpNearest, vekInterpLinear}) {
    const auto remap = [&](const Volume<T>& dst, VekVolumeBox box) {
      EXPECT_EQ(vekrRemapC1V<T>()(src.data(), src.size(), src.stride(), src.planeStride(), box, maps[0].data(),
                                  maps[1].data(), maps[2].data(), maps[0].stride(), maps[0].planeStride(), dst.data(),
                                  dst.stride(), dst.planeStride(), size, method),
                vekStatusOk);
    };
    const auto warp = [&](const Volume<T>& dst, VekVolumeBox box) {
      EXPECT_EQ(vekrWarpAffineC1V<T>()(src.data(), src.size(), src.stride(), src.planeStride(), box, dst.data(),
                                       dst.stride(), dst.planeStride(), dst.box(), transforms[1].forward, method,
                                       nullptr),
                vekStatusOk);
    };
    // Both copies start from the same voxels, and the parts are gathered in one of them. A box
    // that wrote to points outside itself would spoil the work of another.
    const auto expectNoSeams = [&](auto work) {
      const Volume<T> whole = untouched, parts = untouched;
      work(whole, src.box());
      for (const VekVolumeBox& box : boxes) work(parts, box);
      EXPECT_TRUE(whole == parts) << method;
    };
    expectNoSeams(remap);
    expectNoSeams(warp);
  }
}

// Ten steps of 0.1 end a little before 1, where the box begins. Of two voxels that are equally near, the even one is
// shown.
TEST(VolumeWarp, PlacesGrowByAddition) {
  Volume<uint8_t> src({20, 4, 4});
  src.forEach([](int x, int, int, uint8_t& voxel) { voxel = (uint8_t)(100 + x); });
  // The first case takes steps of 0.1 in the source. The second starts at 0.5 and takes steps of
  // 2, so each place is a half: 2.5 shows voxel 2 and 4.5 shows voxel 4, while 0.5 lies before the
  // box.
  const struct { double factor, shift; int width; } cases[] = {{10, 0, 150}, {0.5, -0.25, 10}};
  for (const auto& [factor, shift, width] : cases) {
    const double transform[3][4] = {{factor, 0, 0, shift}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    Volume<uint8_t> dst({width, 4, 4});
    dst.forEach([](int, int, int, uint8_t& voxel) { voxel = 1; });
    EXPECT_EQ(vekrWarpAffine_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), {1, 0, 0, 19, 4, 4},
                                    dst.data(), dst.stride(), dst.planeStride(), dst.box(), transform, vekInterpNearest,
                                    nullptr),
              vekStatusOk);
    // The expected place must be added up in the same way and not computed as x / factor: ten
    // additions give 0.9999999999999999, which leaves voxel 10 untouched, where 10 / 10 would be
    // inside.
    double place = -shift / factor;
    for (int x = 0; x < width; ++x, place += 1 / factor)
      EXPECT_EQ(dst(x, 3, 3), place < 1 ? 1 : 100 + std::nearbyint(place)) << x << ", by " << factor;
  }
}

// Ten steps of -0.1 from 1 end a little above 0.
TEST(VolumeWarp, KeepsTheFirstVoxelBesideMarks) {
  Volume<float> src({2, 2, 2}), dst({11, 11, 11});
  // The neighbours are so large that any weight left on them shows: a remainder of about 1.4e-16
  // times 3.4e38 is above 1e22 and would drown the 1. The test therefore asks for a weight of
  // exactly 0 at that place.
  src.forEach([](int x, int y, int z, float& voxel) { voxel = x + y + z == 0 ? 1 : -3.4e38f; });
  const double mirror[3][4] = {{-10, 0, 0, 10}, {0, -10, 0, 10}, {0, 0, -10, 10}};
  EXPECT_EQ(vekrWarpAffine_32f_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                                   dst.stride(), dst.planeStride(), dst.box(), mirror, vekInterpLinear, nullptr),
            vekStatusOk);
  EXPECT_EQ(dst(10, 10, 10), 1);
}

// A quarter turn about the z axis, from the user's own sines, brings every voxel of the source.
TEST(VolumeWarp, KeepsTheEdgesOfTurnedVolumes) {
  const auto src = Volume<uint8_t>::random({10, 7, 6}, 1);
  // The cosine comes out as about 6e-17 instead of 0, so places on the faces can miss the range by
  // a rounding. They must still count as inside.
  const double cosine = std::cos(M_PI / 2), sine = std::sin(M_PI / 2);
  const double turn[3][4] = {{cosine, -sine, 0, 3 - 4.5 * cosine + 3 * sine},
                             {sine, cosine, 0, 4.5 - 4.5 * sine - 3 * cosine},
                             {0, 0, 1, 0}};
  Volume<uint8_t> expected({7, 10, 6});
  expected.forEach([&](int x, int y, int z, uint8_t& voxel) { voxel = src(y, 6 - x, z); });
  // The B-spline and vekInterpCubicB50C30 are left out because they smooth at whole places too,
  // where their middle weight is 2/3 and 5/6, so they would not return the source voxels.
  for (const auto method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic}) {
    Volume<uint8_t> dst({7, 10, 6});
    EXPECT_EQ(vekrWarpAffine_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                                    dst.stride(), dst.planeStride(), dst.box(), turn, method, nullptr),
              vekStatusOk);
    EXPECT_EQ(dst, expected) << method;
  }
}

// All points lie between two voxels, as one side is odd and the other even. So they show the second.
TEST(VolumeWarp, ShowsEveryVoxelOfWhatItTurns) {
  const auto src = Volume<uint16_t>::random({20, 31, 3}, 1);
  const double cosine = std::cos(M_PI / 2), sine = std::sin(M_PI / 2), x = 9.5, y = 15;
  const double turn[3][4] = {{cosine, -sine, 0, x - x * cosine + y * sine},
                             {sine, cosine, 0, y - x * sine - y * cosine},
                             {0, 0, 1, 0}};
  auto dst = Volume<uint16_t>::random(src.size(), 2), expected = dst;
  expected.forEach([&](int i, int j, int k, uint16_t& voxel) {
    // The inverse of the turn about (9.5, 15). Destination voxel (0, 6) leads to column 0.5 and
    // row 24.5 and shows source voxel (1, 25). Rows 0 to 5 and 25 to 30 lead outside and keep
    // their contents.
    const double column = x + (j - y), row = y - (i - x);
    if (column >= 0 && column <= 19) voxel = src((int)(column + 0.5), (int)(row + 0.5), k);
  });
  EXPECT_EQ(vekrWarpAffine_16u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                                   dst.stride(), dst.planeStride(), dst.box(), turn, vekInterpNearest, nullptr),
            vekStatusOk);
  EXPECT_EQ(dst, expected);
}

TEST(VolumeRemap, KeepsTheEdgesOfTurnedVolumes) {
  const auto src = Volume<uint8_t>::random({100, 71, 6}, 1);
  const VekVolumeSize size = {71, 100, 6};
  // In single precision the cosine is about -4.4e-8. At x = 70 and y = 99 the y map then holds
  // about -2e-6 instead of 0, and this still has to show row 0, unlike the -0.01 in the test of
  // the maps above.
  const float cosine = std::cos((float)M_PI / 2), sine = std::sin((float)M_PI / 2);
  Volume<float> xMap(size), yMap(size), zMap(size);
  xMap.forEach([&](int x, int y, int, float& p) { p = 49.5f + cosine * ((float)x - 35) + sine * ((float)y - 49.5f); });
  yMap.forEach([&](int x, int y, int, float& p) { p = 35 - sine * ((float)x - 35) + cosine * ((float)y - 49.5f); });
  zMap.forEach([](int, int, int z, float& p) { p = (float)z; });
  Volume<uint8_t> expected(size);
  expected.forEach([&](int x, int y, int z, uint8_t& voxel) { voxel = src(y, 70 - x, z); });
  for (const auto method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic}) {
    Volume<uint8_t> dst(size);
    EXPECT_EQ(vekrRemap_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), xMap.data(),
                               yMap.data(), zMap.data(), xMap.stride(), xMap.planeStride(), dst.data(), dst.stride(),
                               dst.planeStride(), size, method),
              vekStatusOk);
    EXPECT_EQ(dst, expected) << method;
  }
}

TEST(VolumeWarp, OfNanWritesNothingBesideItsBox) {
  const kit::MaskedExceptions masked;
  const auto src = Volume<uint8_t>::random({5, 5, 5}, 1);
  const double nowhere[3][4] = {{1, 0, 0, std::numeric_limits<double>::quiet_NaN()}, {0, 1, 0, 0}, {0, 0, 1, 0}};
  for (const auto method : methods) {
    auto dst = Volume<uint8_t>::random({6, 5, 1}, 2), expected = dst;
    // Nearest and linear leave the voxels alone when the place is NaN, whereas the cubic methods
    // write 0. Column 5 lies outside the destination box and must keep its value either way.
    if (method > vekInterpLinear)
      expected.forEach([](int x, int, int, uint8_t& voxel) { if (x < 5) voxel = 0; });
    EXPECT_EQ(vekrWarpAffine_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), dst.data(),
                                    dst.stride(), dst.planeStride(), {0, 0, 0, 5, 5, 1}, nowhere, method, nullptr),
              vekStatusOk);
    EXPECT_EQ(dst, expected) << method;
  }
}

TEST(VolumeRemap, OfNanReadsNothingOutsideAndRaisesNothing) {
  const auto src = Volume<uint8_t>::random({4, 4, 4}, 1);
  Volume<float> maps({1, 1, 1});
  maps.set(0, 0, 0, std::numeric_limits<float>::quiet_NaN());
  for (const auto method : methods) {
    uint8_t dst = 99;
    EXPECT_EQ(vekrRemap_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), src.box(), maps.data(),
                               maps.data(), maps.data(), 4, 4, &dst, 1, 1, {1, 1, 1}, method),
              vekStatusOk);
    // As for the warp: 99 means that nothing was written, and the cubic methods write 0.
    EXPECT_EQ(dst, method <= vekInterpLinear ? 99 : 0) << method;
  }
}

// The others may be missing, also for a place that is none.
TEST(VolumeRemap, ReadsThePlanesOfItsBoxAndTheOneBefore) {
  const VekVolumeSize size = {6, 6, 7};
  const std::array<uint8_t, 36> black = {};
  std::array<uint8_t, 36> grey;
  grey.fill(60);
  // Only the plane of the box, 5, and the one before it, 4, exist. Touching another would follow a
  // null pointer.
  const uint8_t* const planes[] = {nullptr, nullptr, nullptr, nullptr, grey.data(), black.data(), nullptr};
  // The first point lies on plane 5, the second has no valid z and must yield 0 without a read.
  const float xy[] = {2, 2}, z[] = {5, std::numeric_limits<float>::quiet_NaN()};
  const float *const xyMap[] = {xy}, *const zMap[] = {z};
  std::array<uint8_t, 2> dst = {99, 99};
  uint8_t* const to[] = {dst.data()};
  EXPECT_EQ(vekrRemap_8u_C1PV(planes, size, 6, {0, 0, 5, 6, 6, 1}, xyMap, xyMap, zMap, 8, to, 2, {2, 1, 1},
                              vekInterpCubicBSpline),
            vekStatusOk);
  // At the last plane of the box the taps are 4, 5, 5, 5 with the weights 1/6, 2/3, 1/6 and 0.
  // Only plane 4 is not black, so the result is 60 / 6 = 10.
  EXPECT_EQ(dst, (std::array<uint8_t, 2>{10, 0}));
}

const double identity[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

// The last index has no float of its own. The next one is beyond the volume, by no more than a rounding; so is -1 from
// the first.
TEST(VolumeRemap, KnowsTheEndOfVeryLongSides) {
  const VekVolumeSize size = {2, 2, (1 << 24) + 4};
  const uint8_t plane[] = {1, 1, 1, 1};  // over and over
  // Above 2^24 floats are two apart, so the last index, 2^24 + 3, rounds to 2^24 + 4. That place
  // has to count as the last voxel, while 2^24 + 8 is really outside.
  const float x[] = {0, 0}, z[] = {1 << 24 | 4, 1 << 24 | 8};
  std::array<uint8_t, 4> dst = {9, 9, 9, 9};
  // A plane stride of 0 makes the four bytes serve as every plane, so the long side needs no
  // memory.
  EXPECT_EQ(vekrRemap_8u_C1V(plane, size, 2, 0, {0, 0, 0, 2, 2, size.depth}, x, x, z, 8, 8, dst.data(), 2, 2,
                             {2, 1, 1}, vekInterpNearest), vekStatusOk);
  EXPECT_EQ(dst, (std::array<uint8_t, 4>{1, 9, 9, 9}));
}

TEST(VolumeSamplingOfOnePlane, IsLeftToTheImageOperations) {
  const auto src = Volume<uint16_t>::random({9, 7, 1}, 1);
  const VekVolumeSize size = {9, 7, 3};
  Volume<float> xMap(size), yMap(size);
  xMap.forEach([](int x, int, int, float& place) { place = (float)x * 0.75f; });
  yMap.forEach([](int, int y, int, float& place) { place = (float)y * 0.5f; });
  auto dst = Volume<uint16_t>::random(size, 2), expected = dst;
  // Only the first plane of the expected volume is filled. The other two keep their random voxels,
  // so the remap must write one plane although its size names three.
  EXPECT_EQ(vekiRemap_16u_C1R(src.data(), {9, 7}, src.stride(), {0, 0, 9, 7}, xMap.data(), xMap.stride(), yMap.data(),
                              yMap.stride(), expected.data(), expected.stride(), {9, 7}, vekInterpLinear),
            vekStatusOk);
  // The x map also stands in for the z map. Most of its values lie outside a single plane, and the
  // result still has to match the image operation, so z has no say here.
  const auto remap = [&](VekInterpolationMethod method) {
    return vekrRemap_16u_C1PV(src.planes(), src.size(), src.stride(), src.box(), xMap.planes(), yMap.planes(),
                              xMap.planes(), xMap.stride(), dst.planes(), dst.stride(), size, method);
  };
  EXPECT_EQ(remap(vekInterpLinear), vekStatusOk);
  EXPECT_EQ(dst, expected);
  // The B-spline is accepted for volumes with more planes, but not for a single one.
  EXPECT_EQ(remap(vekInterpCubicBSpline), vekStatusUnsupportedInterpolation);

  // The warp writes the plane that its box names.
  const VekVolumeBox box = {0, 0, 2, 9, 7, 1};
  // The same shift for both calls. The rows for the image have a leading coefficient that is 0
  // here, so the factor of x comes second and that of y third.
  const double shift[3][4] = {{1, 0, 0, 1.5}, {0, 1, 0, 1}, {0, 0, 1, 0}}, plane[2][4] = {{0, 1, 0, 1.5}, {0, 0, 1, 1}};
  int32_t bytes = -1;
  EXPECT_EQ(vekrWarpAffineGetBufSize(src.size(), src.box(), box, shift, 1, vekInterpLinear, &bytes), vekStatusOk);
  const kit::CallerMemory work(bytes);
  EXPECT_EQ(vekiWarpBilinear_16u_C1R(src.data(), {9, 7}, src.stride(), {0, 0, 9, 7}, expected.planes()[2],
                                     expected.stride(), {0, 0, 9, 7}, plane, vekInterpLinear, work.begin()),
            vekStatusOk);
  // The first two planes are null, so the warp may only touch plane 2. By the matrix its z would
  // be 2, which a source of one plane does not have, yet the voxels are written as for an image.
  uint16_t* const planes[] = {nullptr, nullptr, dst.planes()[2]};
  EXPECT_EQ(vekrWarpAffine_16u_C1PV(src.planes(), src.size(), src.stride(), src.box(), planes, dst.stride(), box, shift,
                                    vekInterpLinear, work.begin()),
            vekStatusOk);
  EXPECT_EQ(dst, expected);
}

TEST(VolumeRemap, ChecksInOrder) {
  const auto src = Volume<uint8_t>::random({5, 5, 5}, 1);
  const auto map = Volume<float>::random({5, 5, 5}, 3);
  auto dst = Volume<uint8_t>::random({5, 5, 5}, 2), expected = dst;
  const auto run = [&](const float* const* zMap, VekVolumeBox box, VekInterpolationMethod method,
                       const uint8_t* const* planes) {
    return vekrRemap_8u_C1PV(planes, src.size(), src.stride(), box, map.planes(), map.planes(), zMap, map.stride(),
                             dst.planes(), dst.stride(), dst.size(), method);
  };
  const uint8_t* const missing[5] = {nullptr, src.planes()[1], src.planes()[2], src.planes()[3], src.planes()[4]};
  // Each call keeps the faults that are checked later and mends the one just reported, so the
  // status shows which check comes first: map pointers, sizes, method, box outside the volume,
  // then the pointers of the planes.
  EXPECT_EQ(run(nullptr, {-1, 0, 0, 5, 5, 5}, 3, missing), vekStatusNullPointer);
  EXPECT_EQ(run(map.planes(), {-1, 0, 0, 5, 5, 5}, 3, missing), vekStatusInvalidSize);
  EXPECT_EQ(run(map.planes(), {0, 0, 5, 5, 5, 5}, 3, missing), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(run(map.planes(), {0, 0, 5, 5, 5, 5}, 2, missing), vekStatusVolumeOutsideWarning);
  EXPECT_EQ(run(map.planes(), {0, 0, 0, 5, 5, 5}, 2, missing), vekStatusNullPointer);
  // The box starts at plane 1, but method 6 also needs the plane before it, which is null. Method
  // 2 does not, so the last call succeeds with the same box.
  EXPECT_EQ(run(map.planes(), {0, 0, 1, 5, 5, 4}, 6, missing), vekStatusNullPointer);
  // This has to come before the last call, which does write.
  EXPECT_EQ(dst, expected);
  EXPECT_EQ(run(map.planes(), {0, 0, 1, 5, 5, 4}, 2, missing), vekStatusOk);
}

TEST(VolumeWarp, ChecksInOrder) {
  const auto src = Volume<uint8_t>::random({5, 5, 5}, 1);
  auto dst = Volume<uint8_t>::random({5, 5, 5}, 2), expected = dst;
  const VekVolumeBox whole = {0, 0, 0, 5, 5, 5}, outside = {5, 0, 0, 5, 5, 5};
  const auto run = [&](VekVolumeBox box, const double(*coeffs)[4], VekInterpolationMethod method) {
    return vekrWarpAffine_8u_C1V(src.data(), src.size(), src.stride(), src.planeStride(), box, dst.data(), dst.stride(),
                                 dst.planeStride(), whole, coeffs, method, nullptr);
  };
  // The third row is twice the second, so the determinant is 0.
  const double likeRows[3][4] = {{1, 0, 0, 0}, {1, 2, 3, 0}, {2, 4, 6, 0}};
  // This only swaps the axes and has the determinant 1, but the expected answer is still a
  // singular transform.
  const double cyclic[3][4] = {{0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 0}};
  const double noFirstRow[3][4] = {{0, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
  EXPECT_EQ(run({-1, 0, 0, 5, 5, 5}, nullptr, 3), vekStatusNullPointer);
  EXPECT_EQ(run({-1, 0, 0, 5, 5, 5}, likeRows, 3), vekStatusInvalidSize);
  EXPECT_EQ(run(whole, likeRows, 3), vekStatusSingularTransform);
  EXPECT_EQ(run(whole, cyclic, 3), vekStatusSingularTransform);
  // A zero first row is reported only after the method and the position of the box, whereas
  // likeRows above is refused before the method is looked at.
  EXPECT_EQ(run(outside, noFirstRow, 3), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(run(outside, noFirstRow, 1), vekStatusVolumeOutsideWarning);
  EXPECT_EQ(run(whole, noFirstRow, 1), vekStatusSingularTransform);
  EXPECT_EQ(dst, expected);

  int32_t bytes = -1;
  EXPECT_EQ(vekrWarpAffineGetBufSize(src.size(), whole, whole, identity, 3, 3, &bytes),
            vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekrWarpAffineGetBufSize(src.size(), whole, whole, identity, 1, 3, &bytes),
            vekStatusUnsupportedInterpolation);
  // The size query does not refuse a singular matrix, and a source of several planes needs no work
  // buffer, which is why the other warps of such volumes pass nullptr.
  EXPECT_EQ(vekrWarpAffineGetBufSize(src.size(), whole, whole, likeRows, 1, 6, &bytes), vekStatusOk);
  EXPECT_EQ(bytes, 0);
}

}  // namespace
