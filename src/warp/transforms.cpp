// What callers can ask about transforms without warping.
#include <algorithm>
#include <cmath>

#include "frame/c_math.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "warp/bilinear_map.h"
#include "vek/warp.h"
#include "vek/warpbilinear.h"

namespace vek {

namespace {

// A negative origin has no status of its own and is reported as vekStatusInvalidSize.
Check checkQuery(VekImageRect r, const void* written, const void* read) {
  return Check().pointers(written, read).size(r).require(r.x >= 0 && r.y >= 0, vekStatusInvalidSize);
}

// Of the queries for the transform that takes a rectangle to a quadrangle.
Check checkQuad(VekImageRect r, const double quad[4][2], const void* coeffs) {
  // This must be a statement of its own: the arguments of the chain below are evaluated whatever
  // its state, and asQuad reads through the pointer tested here.
  if (Check check = checkQuery(r, coeffs, quad)) return check;
  return Check()
      .require(isConvex(asQuad(quad)), vekStatusDegenerateQuad)
      .require(r.width > 1 && r.height > 1, vekStatusBadSourceRect);
}

// Compares the cross product with the dot product, so lengths do not matter, only the angle. For
// (100, 0) and (-100, 1e-9) the cross product is 1e-7 and the limit 1e-10 * 1e4 = 1e-6: parallel,
// though they point opposite ways. With 1e-6 in place of 1e-9 it is 1e-4, and they are not.
bool areParallel(Point a, Point b) {
  return std::abs(a.x * b.y - a.y * b.x) <= 1e-10 * std::abs(a.x * b.x + a.y * b.y);
}

VekStatus statusOf(const Quad& quad) { return isConvex(quad) ? vekStatusOk : vekStatusSingularTransform; }

// The corners are stored before they are judged, so a caller gets them along with
// vekStatusSingularTransform too.
VekStatus write(const Quad& q, double quad[4][2]) {
  for (int i = 0; i < 4; ++i) {
    quad[i][0] = q[i].x;
    quad[i][1] = q[i].y;
  }
  return statusOf(q);
}

VekStatus writeBounds(const Quad& quad, double bound[2][2]) {
  const Box box = boundsOf(quad);
  bound[0][0] = box.x0;
  bound[0][1] = box.y0;
  bound[1][0] = box.x1;
  bound[1][1] = box.y1;
  // The status comes from the quadrangle, since the box around a folded one can look like any
  // other.
  return statusOf(quad);
}

// A turn by whole quarters is exact. One by a NaN gives NaNs, and raises no exception.
struct Turn {
  double cos, sin;

  explicit Turn(double degrees) {
    // fmod keeps the sign, so -90 is moved to 270 and 450 becomes 90. isless is quiet for a NaN,
    // where the operator < would raise the invalid exception.
    const double a = std::fmod(degrees, 360), positive = std::isless(a, 0) ? a + 360 : a;
    const double r = positive / 180 * 3.141592653589793;
    // Quarters are matched before any cosine is taken, as 90 degrees has no exact value in radians
    // and its cosine would come out near 6e-17 instead of 0.
    if (positive == 0) *this = {1, 0};
    else if (positive == 90) *this = {0, 1};
    else if (positive == 180) *this = {-1, 0};
    else if (positive == 270) *this = {0, -1};
    else *this = {c_math::cos(r), c_math::sin(r)};
  }

 private:
  // Must stay non-explicit, or the braced assignments in the other constructor no longer compile.
  Turn(double cos, double sin) : cos(cos), sin(sin) {}
};

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiGetAffineQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[2][3]) {
  if (Check check = checkQuery(srcRoi, quad, coeffs)) return check;
  return write(quadOf(Transform::affine(coeffs), boxOf(srcRoi)), quad);
}

VEK_EXPORT vekiGetAffineBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[2][3]) {
  if (Check check = checkQuery(srcRoi, bound, coeffs)) return check;
  return writeBounds(quadOf(Transform::affine(coeffs), boxOf(srcRoi)), bound);
}

VEK_EXPORT vekiGetPerspectiveQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[3][3]) {
  if (Check check = checkQuery(srcRoi, quad, coeffs)) return check;
  const HiddenExceptions hidden;  // corners on the horizon divide by 0
  return write(queriedQuadOf(Transform::perspective(coeffs), boxOf(srcRoi)), quad);
}

VEK_EXPORT vekiGetPerspectiveBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[3][3]) {
  if (Check check = checkQuery(srcRoi, bound, coeffs)) return check;
  // Lives until the function returns, so it covers the corners, their bounds and the convexity
  // test.
  const HiddenExceptions hidden;
  return writeBounds(queriedQuadOf(Transform::perspective(coeffs), boxOf(srcRoi)), bound);
}

VEK_EXPORT vekiGetAffineTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[2][3]) {
  if (Check check = checkQuad(srcRoi, quad, coeffs)) return check;
  const Quad q = asQuad(quad);
  const auto [top, right, bottom, left] = Sides(q);
  // The bottom and left sides serve only this test. The coefficients come from the top, the right
  // and corner 0.
  const bool isParallelogram = areParallel(top, bottom) && areParallel(right, left);
  const Box box = boxOf(srcRoi);
  const double perColumn = 1 / (box.x1 - box.x0), perRow = 1 / (box.y1 - box.y0);
  const double m[2][2] = {{top.x * perColumn, right.x * perRow}, {top.y * perColumn, right.y * perRow}};
  coeffs[0][0] = m[0][0];
  coeffs[0][1] = m[0][1];
  // Chosen so that the box's first corner lands on q[0]. With x0 = 10, x1 = 20, a top of (20, 0),
  // an upright right side and q[0].x = 5, the factor is 2 and the shift 5 - 0 - 20 = -15, which
  // takes 10 to 5.
  coeffs[0][2] = (q[0].x - m[0][1] * box.y0) - m[0][0] * box.x0;
  coeffs[1][0] = m[1][0];
  coeffs[1][1] = m[1][1];
  coeffs[1][2] = (q[0].y - m[1][0] * box.x0) - m[1][1] * box.y0;
  // With the warning the coefficients are still written, and fit the three corners they are made
  // from.
  return isParallelogram ? vekStatusOk : vekStatusNotParallelogramWarning;
}

VEK_EXPORT vekiGetPerspectiveTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[3][3]) {
  if (Check check = checkQuad(srcRoi, quad, coeffs)) return check;
  const Quad q = asQuad(quad);
  const Transform t = perspectiveFromBox(boxOf(srcRoi), q);
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 3; ++k) coeffs[i][k] = t.c[i][k];
  return vekStatusOk;
}

VEK_EXPORT vekiGetBilinearQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[2][4]) {
  if (Check check = checkQuery(srcRoi, quad, coeffs)) return check;
  return write(quadOf(BilinearMap::of(coeffs), boxOf(srcRoi)), quad);
}

VEK_EXPORT vekiGetBilinearBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[2][4]) {
  if (Check check = checkQuery(srcRoi, bound, coeffs)) return check;
  return writeBounds(quadOf(BilinearMap::of(coeffs), boxOf(srcRoi)), bound);
}

VEK_EXPORT vekiGetBilinearTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[2][4]) {
  if (Check check = checkQuad(srcRoi, quad, coeffs)) return check;
  const Quad q = asQuad(quad);
  const BilinearMap map = BilinearMap::fromBox(boxOf(srcRoi), q);
  for (int i = 0; i < 2; ++i) std::copy_n(map.c[i], 4, coeffs[i]);
  return vekStatusOk;
}

// Finds the shift that keeps the centre in place under the matrix of vekiGetRotateTransform. For
// the centre (10, 20) and 90 degrees it is (-10, 30): x becomes 20 - 10 = 10 and y becomes -10 +
// 30 = 20. The angle is not checked, so a NaN gives NaN shifts.
VEK_EXPORT vekiGetRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift) {
  if (Check check = Check().pointers(xShift, yShift)) return check;
  const Turn turn(angle);
  *xShift = (xCenter - xCenter * turn.cos) - yCenter * turn.sin;
  *yShift = (yCenter - yCenter * turn.cos) + xCenter * turn.sin;
  return vekStatusOk;
}

VEK_EXPORT vekiGetRotateTransform(double angle, double xShift, double yShift, double coeffs[2][3]) {
  if (Check check = Check().require(isFinite64f(angle), vekStatusNotWithinLimits).pointers(coeffs)) return check;
  const Turn turn(angle);
  coeffs[0][0] = turn.cos;
  coeffs[0][1] = turn.sin;
  coeffs[0][2] = xShift;
  // Subtracting from 0 gives a plain 0 for a sine of 0 when rounding to nearest, where a minus
  // sign would give -0.
  coeffs[1][0] = 0 - turn.sin;
  coeffs[1][1] = turn.cos;
  coeffs[1][2] = yShift;
  return vekStatusOk;
}
