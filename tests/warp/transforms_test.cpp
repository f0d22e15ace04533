// Queries about transforms.
#include <cmath>

#include "kit/picture.h"
#include "vek/warp.h"
#include "vek/warpbilinear.h"

namespace {

using Quad = double[4][2];

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
const double identity[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// Corners go round from the upper left to the upper right, lower right and lower left, each as x
// and y.
void expectQuad(const Quad& actual, const Quad& expected) {
  for (int i = 0; i < 4; ++i)
    for (int k = 0; k < 2; ++k) EXPECT_NEAR(actual[i][k], expected[i][k], 1e-12) << "corner " << i;
}

TEST(Transforms, MapRectanglesAndTheirBounds) {
  const double affine[2][3] = {{2, 1, 10}, {0, 3, 20}}, flat[2][3] = {{1, 1, 0}, {1, 1, 0}};
  const double perspective[3][3] = {{1, 0, 0}, {0, 1, 0}, {0.5, 0, 1}};
  Quad quad;
  double bound[2][2];
  // Corners are the outermost pixels themselves, so {2, 3, 4, 5} reaches from 2 to 5 and from 3 to
  // 7. (5, 7) goes to 2 * 5 + 7 + 10 = 27 and 3 * 7 + 20 = 41.
  EXPECT_EQ(vekiGetAffineQuad({2, 3, 4, 5}, quad, affine), vekStatusOk);
  expectQuad(quad, {{17, 29}, {23, 29}, {27, 41}, {21, 41}});
  EXPECT_EQ(vekiGetAffineBound({2, 3, 4, 5}, bound, affine), vekStatusOk);
  EXPECT_TRUE(bound[0][0] == 17 && bound[0][1] == 29 && bound[1][0] == 27 && bound[1][1] == 41);
  // At x = 2 the divisor is 0.5 * 2 + 1 = 2, so (2, 4) becomes (1, 2), while points at x = 0 stay.
  EXPECT_EQ(vekiGetPerspectiveQuad({0, 2, 3, 3}, quad, perspective), vekStatusOk);
  expectQuad(quad, {{0, 2}, {1, 1}, {1, 2}, {0, 4}});
  EXPECT_EQ(vekiGetPerspectiveBound({0, 2, 3, 3}, bound, perspective), vekStatusOk);
  EXPECT_TRUE(bound[0][0] == 0 && bound[0][1] == 1 && bound[1][0] == 1 && bound[1][1] == 4);
  // What is refused as not convex is written all the same.
  EXPECT_EQ(vekiGetAffineQuad({0, 0, 3, 3}, quad, flat), vekStatusSingularTransform);
  expectQuad(quad, {{0, 0}, {2, 2}, {4, 4}, {2, 2}});
  EXPECT_EQ(vekiGetAffineBound({0, 0, 3, 3}, bound, flat), vekStatusSingularTransform);
  EXPECT_EQ(bound[1][0], 4);
  // In a single column the left and right corners are the same, so even the identity encloses no
  // area.
  EXPECT_EQ(vekiGetPerspectiveQuad({0, 0, 1, 3}, quad, identity), vekStatusSingularTransform);
  expectQuad(quad, {{0, 0}, {0, 0}, {0, 2}, {0, 2}});
  for (const VekImageRect r : {VekImageRect{-1, 0, 2, 2}, {0, -1, 2, 2}, {0, 0, 0, 2}, {0, 0, 2, 0}}) {
    EXPECT_EQ(vekiGetAffineQuad(r, quad, affine), vekStatusInvalidSize);
    EXPECT_EQ(vekiGetPerspectiveBound(r, bound, identity), vekStatusInvalidSize);
  }
  // The empty rectangle would be refused too, so this shows that pointers are checked first.
  EXPECT_EQ(vekiGetAffineBound({}, nullptr, affine), vekStatusNullPointer);
  EXPECT_EQ(vekiGetPerspectiveQuad({}, quad, nullptr), vekStatusNullPointer);
}

TEST(Transforms, AreFoundFromRectanglesAndQuadrangles) {
  const VekImageRect rect = {2, 3, 11, 6};
  const Quad parallelogram = {{10, 10}, {30, 15}, {25, 40}, {5, 35}}, any = {{10, 10}, {30, 15}, {35, 43}, {5, 35}};
  const Quad notConvex[] = {{{0, 0}, {5, 5}, {5, 0}, {0, 5}}, {{0, 0}, {1, 0}, {INFINITY, INFINITY}, {0, 1}}};
  double affine[2][3], perspective[3][3];
  Quad mapped;
  EXPECT_EQ(vekiGetAffineTransform(rect, parallelogram, affine), vekStatusOk);
  vekiGetAffineQuad(rect, mapped, affine);
  expectQuad(mapped, parallelogram);
  // An affine transform is fixed by three corners. The first three are met, and the fourth becomes
  // 10 + 35 - 30 = 15 and 10 + 43 - 15 = 38 instead of (5, 35).
  EXPECT_EQ(vekiGetAffineTransform(rect, any, affine), vekStatusNotParallelogramWarning);
  vekiGetAffineQuad(rect, mapped, affine);
  expectQuad(mapped, {{10, 10}, {30, 15}, {35, 43}, {15, 38}});
  EXPECT_EQ(vekiGetPerspectiveTransform(rect, any, perspective), vekStatusOk);
  vekiGetPerspectiveQuad(rect, mapped, perspective);
  expectQuad(mapped, any);
  for (const Quad& bad : notConvex) {
    // A source one column wide would be refused as well, but the quadrangle is judged first.
    EXPECT_EQ(vekiGetAffineTransform({0, 0, 1, 5}, bad, affine), vekStatusDegenerateQuad);
    EXPECT_EQ(vekiGetPerspectiveTransform({0, 0, 1, 5}, bad, perspective), vekStatusDegenerateQuad);
  }
  EXPECT_EQ(vekiGetAffineTransform({0, 0, 1, 5}, any, affine), vekStatusBadSourceRect);
  EXPECT_EQ(vekiGetPerspectiveTransform({0, 0, 5, 1}, any, perspective), vekStatusBadSourceRect);
  EXPECT_EQ(vekiGetPerspectiveTransform({0, 0, 5, 0}, any, perspective), vekStatusInvalidSize);
}

// Whose corners are rounded.
TEST(Transforms, KnowParallelograms) {
  const Quad from = {{0, 0}, {99, 0}, {99, 49}, {0, 49}};
  for (int i = 0; i <= 90; ++i) {
    const double angle = i * std::acos(-1.0) / 180, cos = std::cos(angle), sin = std::sin(angle);
    Quad to;
    for (int k = 0; k < 4; ++k) {
      // The shift by 49 * sin brings the leftmost corner, (0, 49), back to x = 0 at each angle, up
      // to roundings.
      to[k][0] = from[k][0] * cos - from[k][1] * sin + 49 * sin;
      to[k][1] = from[k][0] * sin + from[k][1] * cos;
    }
    const auto expect = [&](VekStatus status) {
      double coeffs[2][3];
      int32_t size;
      EXPECT_EQ(vekiGetAffineTransform({0, 0, 100, 50}, to, coeffs), status) << i << " degrees";
      EXPECT_EQ(vekiWarpQuadGetSize({100, 50}, from, {200, 200}, to, vekWarpKindAffine, vekElement8u, vekInterpLinear,
                                    vekBorderUnchanged, &size, &size), status) << i << " degrees";
    };
    expect(vekStatusOk);
    // The roundings of sine and cosine must still pass as a parallelogram, but a corner off by
    // 1e-4 must not. Both functions have to draw this line alike.
    to[3][0] += 1e-4;
    to[3][1] += 1e-4;
    expect(vekStatusNotParallelogramWarning);
  }
}

TEST(Transforms, TurnAboutAPoint) {
  struct Case {
    double angle, cos, sin;
  };
  const double half = std::sqrt(0.5);
  for (const Case& c :
       {Case{0, 1, 0}, {90, 0, 1}, {-90, 0, -1}, {450, 0, 1}, {180, -1, 0}, {-360, 1, 0}, {45, half, half}}) {
    double m[2][3], x, y;
    EXPECT_EQ(vekiGetRotateShift(5, 7, c.angle, &x, &y), vekStatusOk);
    EXPECT_EQ(vekiGetRotateTransform(c.angle, x, y, m), vekStatusOk);
    // Quarter turns must give exactly 0 and 1 or -1. The cosine of a rounded pi / 2 would be about
    // 6e-17 instead.
    const double tolerance = c.angle == 45 ? 1e-15 : 0;
    EXPECT_NEAR(m[0][0], c.cos, tolerance);
    EXPECT_NEAR(m[0][1], c.sin, tolerance);
    EXPECT_NEAR(m[1][0], -c.sin, tolerance);
    EXPECT_NEAR(m[1][1], c.cos, tolerance);
    // The point (5, 7) has to stay where it is. For 90 degrees the matrix alone takes it to (7,
    // -5), so the shift is -2 and 12.
    EXPECT_NEAR(m[0][0] * 5 + m[0][1] * 7 + m[0][2], 5, 1e-14) << c.angle;
    EXPECT_NEAR(m[1][0] * 5 + m[1][1] * 7 + m[1][2], 7, 1e-14) << c.angle;
  }
  double x, y;
  // The angle is checked before the pointer. vekiGetRotateShift below takes NaN without complaint
  // and hands it on.
  EXPECT_EQ(vekiGetRotateTransform(nan, 0, 0, nullptr), vekStatusNotWithinLimits);
  EXPECT_EQ(vekiGetRotateTransform(0, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiGetRotateShift(0, 0, nan, &x, &y), vekStatusOk);
  EXPECT_TRUE(std::isnan(x) && std::isnan(y));
}

TEST(Transforms, BendLinesBetweenRectanglesAndQuadrangles) {
  const VekImageRect rect = {2, 3, 11, 6};
  const Quad any = {{10, 10}, {30, 15}, {35, 40}, {5, 35}}, flat = {{0, 0}, {1, 0}, {2, 0}, {0, 1}};
  double coeffs[2][4], bound[2][2];
  Quad mapped;
  EXPECT_EQ(vekiGetBilinearTransform(rect, any, coeffs), vekStatusOk);
  EXPECT_EQ(vekiGetBilinearQuad(rect, mapped, coeffs), vekStatusOk);
  expectQuad(mapped, any);
  EXPECT_EQ(vekiGetBilinearBound(rect, bound, coeffs), vekStatusOk);
  EXPECT_NEAR(bound[0][0], 5, 1e-12);
  EXPECT_NEAR(bound[1][1], 40, 1e-12);
  // With one row the upper and lower corners coincide; the quadrangle is written despite the
  // status.
  EXPECT_EQ(vekiGetBilinearQuad({2, 3, 11, 1}, mapped, coeffs), vekStatusSingularTransform);
  EXPECT_EQ(mapped[0][0], mapped[3][0]);
  EXPECT_EQ(vekiGetBilinearBound({-1, 0, 2, 2}, bound, coeffs), vekStatusInvalidSize);
  EXPECT_EQ(vekiGetBilinearBound({-1, 0, 2, 2}, nullptr, coeffs), vekStatusNullPointer);
  // Three corners lie on one line. The source of one column is wrong too, but is only noticed once
  // the quadrangle is convex, as in the next call.
  EXPECT_EQ(vekiGetBilinearTransform({0, 0, 1, 5}, flat, coeffs), vekStatusDegenerateQuad);
  EXPECT_EQ(vekiGetBilinearTransform({0, 0, 1, 5}, any, coeffs), vekStatusBadSourceRect);
}

}  // namespace
