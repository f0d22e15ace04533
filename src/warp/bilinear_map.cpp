/*
 * Sets up bilinear maps and their inverses, and walks both along destination rows to give the
 * source points of the pixels. The walking classes hold the sums of one row: start gives a run its
 * place in that row, and advance then moves the sums on, so rows have to be started in order. Runs
 * hand out their points block by block. InverseRows solves an equation for each point and may send
 * the result through a second map, while MappedRows steps through a map directly.
 */
#include "warp/bilinear_map.h"

#include <algorithm>
#include <cmath>

namespace vek {

namespace {

// Zero for parallel sides, which is how InverseBilinear tells the kinds of quadrangles apart.
double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

}  // namespace

BilinearMap BilinearMap::of(const double k[2][4]) {
  return {{{k[0][0], k[0][1], k[0][2], k[0][3]}, {k[1][0], k[1][1], k[1][2], k[1][3]}}};
}

// Each axis gets c[0] * x * y + c[1] * x + c[2] * y + c[3]. The box must have a width and a
// height, or d is infinite. For a box of 4 by 2 taken to a rectangle 8 wide, d is 1/8 and, with 8
// for the top and -8 for the bottom, c[0] = 0 and c[1] = 8 * 2 / 8 = 2.
BilinearMap BilinearMap::fromBox(const Box& b, const Quad& q) {
  const Sides s(q);
  const double d = 1 / ((b.x1 - b.x0) * (b.y1 - b.y0));
  BilinearMap map;
  const auto solve = [&](double Point::*axis, double (&c)[4]) {
    c[0] = -(s.bottom.*axis + s.top.*axis) * d;
    c[1] = (s.top.*axis * b.y1 + s.bottom.*axis * b.y0) * d;
    c[2] = (-(s.left.*axis) * b.x1 - s.right.*axis * b.x0) * d;
    // Comes last, as it uses the other three to bring the box's first corner to q[0].
    c[3] = (-c[1] - c[0] * b.y0) * b.x0 + (q[0].*axis - c[2] * b.y0);
  };
  solve(&Point::x, map.c[0]);
  solve(&Point::y, map.c[1]);
  return map;
}

InverseBilinear::InverseBilinear(const Quad& quad, const Box& box) {
  const Sides s(quad);
  const double width = box.x1 - box.x0, height = box.y1 - box.y0;
  double rows = cross(s.bottom, s.top), columns = cross(s.right, s.left);
  const double area = cross(s.left, s.top);
  // Corners from sines and cosines leave a little of sides that are parallel. It counts as nothing, too, where points
  // lose less without it than they would to the rounding of the square root.
  constexpr double tolerance = 1e-7, rounding = 1e-16;
  const double greater = std::max(std::abs(rows), std::abs(columns));
  double& smaller = std::abs(rows) < std::abs(columns) ? rows : columns;
  // With an area of 10000, cross products up to 0.001 count as nothing and the quadrangle as a
  // parallelogram.
  if (greater <= tolerance * std::abs(area))
    rows = columns = 0;
  else if (std::abs(smaller) <= tolerance * greater || smaller * smaller <= rounding * greater * std::abs(area))
    smaller = 0;
  // Parallel top and bottom count 1, parallel left and right 2, so the enumerators must keep the
  // values 0 to 3 in this sense.
  parallel_ = Parallel((rows == 0) + 2 * (columns == 0));
  takesGreaterRoot_ = isClockwise(quad) ? rows > 0 : rows < 0;

  const double a = rows / width, b = columns / height;
  const Point across = {s.bottom.x + s.top.x, s.bottom.y + s.top.y};
  const Point down = {s.left.x * width, s.left.y * width}, along = {s.top.x * height, s.top.y * height};
  p_ = q_ = r_ = {};
  switch (parallel_) {
    case noSides:
      // With no parallel sides, next takes p + or - the root of p * p - q for the way across and
      // gets y from it by the slope.
      p_ = {-across.y / (a + a), across.x / (a + a), -area / (a + a)};
      q_ = {down.y / a, -down.x / a, 0};
      r_ = {-across.y / b, across.x / b, box.y0};
      slope_ = -a / b;
      offset_ = box.x0;
      break;
    case topAndBottom:
      p_ = {across.y, -across.x, area};
      q_ = {-down.y, down.x, 0};
      r_ = {-across.y / b, across.x / b, box.y0};
      offset_ = box.x0;
      break;
    case leftAndRight:
      p_ = {across.y, -across.x, -area};
      q_ = {-across.y / a, across.x / a, box.x0};
      r_ = {along.y, -along.x, 0};
      offset_ = box.y0;
      break;
    case allSides:
      q_ = {-down.y / area, down.x / area, box.x0};
      r_ = {-along.y / area, along.x / area, box.y0};
  }
  // The sums are those of points seen from the first corner.
  const Point corner = quad[0];
  // Moves the constants so that the sums can take image coordinates directly.
  p_.constant = p_.constant - corner.x * p_.x - corner.y * p_.y;
  q_.constant -= corner.x * q_.x + q_.y * corner.y;
  r_.constant -= corner.x * r_.x + corner.y * r_.y;
}

InverseRows::InverseRows(const InverseBilinear& inverse, int32_t row, const BilinearMap* onward)
    : inverse_(inverse), onward_(onward), row_(row), q_(inverse.q_.y * row + inverse.q_.constant),
      r_(inverse.r_.y * row + inverse.r_.constant) {}

void InverseRows::advance() {
  ++row_;
  q_ += inverse_.q_.y;
  r_ += inverse_.r_.y;
}

void InverseRows::start(Run& run, int32_t column, int32_t count) const {
  const InverseBilinear& i = inverse_;
  run.rows_ = this;
  // p is worked out anew for each row, while q and r go on from sums that advance keeps.
  run.p_ = (row_ * i.p_.y + i.p_.constant) + column * i.p_.x;
  run.q_ = column * i.q_.x + q_;
  run.r_ = column * i.r_.x + r_;
  run.left_ = count;
}

namespace {

using Four = Lanes<double, 4>;

}  // namespace

int InverseRows::Run::next(PointBlock<>& block) {
  const InverseBilinear& inverse = rows_->inverse_;
  const int count = std::min(left_, pointBlock);
  const auto parallel = inverse.parallel_;
  double divisor[pointBlock];
  // Each value comes from the one before, so the sums go on side by side: up to a whole four, as what the memory held
  // might be denormal, which takes long.
  double p = p_, q = q_, r = r_;
  for (int i = 0; i < ((count + 3) & ~3); ++i) {
    divisor[i] = p;
    block.x[i] = q;
    block.y[i] = r;
    p += inverse.p_.x;
    q += inverse.q_.x;
    r += inverse.r_.x;
  }
  // At a row's end these may be up to three steps too far, as 10 points take 12 steps, but left_
  // is then 0 and they are not used again.
  p_ = p;
  q_ = q;
  r_ = r;
  left_ -= count;
  // f(p, q, r) gives x and y.
  const auto solve = [&](auto f) __attribute__((always_inline)) {
    for (int i = 0; i < count; i += 4) {
      Four x = load<4>(block.x + i), y = load<4>(block.y + i);
      f(load<4>(divisor + i), x, y);
      store(block.x + i, x);
      store(block.y + i, y);
    }
  };
  const double offset = inverse.offset_, slope = inverse.slope_;
  if (parallel == InverseBilinear::noSides) {
    const double sign = inverse.takesGreaterRoot_ ? 1 : -1;
    solve([=](const Four& p, Four& x, Four& y) __attribute__((always_inline)) {
      // On the rim, rounding can make the difference slightly negative, and its root would be NaN
      // without the max.
      const Four root = p + squareRoot(max(p * p - x, 0)) * sign;
      x = root + offset;
      y = root * slope + y;
    });
  } else if (parallel == InverseBilinear::topAndBottom) {
    solve([=](const Four& p, Four& x, Four&) __attribute__((always_inline)) { x = x / p + offset; });
  } else if (parallel == InverseBilinear::leftAndRight) {
    solve([=](const Four& p, Four&, Four& y) __attribute__((always_inline)) { y = y / p + offset; });
  }
  if (const BilinearMap* const map = rows_->onward_) {
    // The same four terms are added in another order, which changes the last bits.
    const bool addsLast = parallel == InverseBilinear::leftAndRight;
    solve([=](const Four&, Four& x, Four& y) __attribute__((always_inline)) {
      const auto along = [=](const double (&c)[4]) {
        const Four slanted = (y * c[0] + c[1]) * x;
        return addsLast ? (slanted + c[3]) + y * c[2] : slanted + (y * c[2] + c[3]);
      };
      // Kept apart until y is done, because both formulas read the old x and y.
      const Four mapped = along(map->c[0]);
      y = along(map->c[1]);
      x = mapped;
    });
  }
  return count;
}

MappedRows::MappedRows(const Transform& map, int32_t row, Steps steps, double offset, double miss)
    : inRow_(map), point_(map, row, miss), steps_(steps), offset_(offset) {}

MappedRows::MappedRows(const BilinearMap& map, int32_t row, Steps steps, double offset)
    : MappedRows(map.affine(), row, steps, offset) {
  bend_[0] = map.c[0][0];
  bend_[1] = map.c[1][0];
  // The slope along a row changes with the row: with c[0][0] = 0.01 and c[0][1] = 1, row 20 steps
  // by 1.2. advance adds one bend for each further row.
  inRow_.c[0][0] += row * bend_[0];
  inRow_.c[1][0] += row * bend_[1];
}

void MappedRows::start(Run& run, int32_t column, int32_t count) const {
  run.startAffine(inRow_, point_, column, count, steps_, offset_);
}

void MappedRows::advance() {
  point_.advance(inRow_);
  inRow_.c[0][0] += bend_[0];
  inRow_.c[1][0] += bend_[1];
}

}  // namespace vek
