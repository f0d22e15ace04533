#include "warp/points.h"

#include <algorithm>

namespace vek {

void PointRun::Sum::start(double first, double second, double step) {
  one = step;
  two = step + step;
  four = two + two;
  next.lo = {(Vector<double>)_mm_setr_pd(first, second)};
  shorten();
}

void PointRun::startAffine(const Transform& t, const RowPoint& row, int32_t column, int32_t count, Steps steps,
                           double offset) {
  const int32_t before = -count & 3;  // as many as a row lacks to whole fours
  const auto start = [=](Sum& sum, double step, double rowSum) {
    const double first = (column * step + rowSum) + offset;
    sum.start(first, first + step, step);
    if (steps == Steps::foursFromFirst)
      sum.next.hi = {(Vector<double>)_mm_setr_pd(first + sum.two, first + (step + sum.two))};
    if (steps != Steps::foursInMiddle) return;
    const double four = first + before * step, third = first + (before + 2) * step;
    sum.next = {{(Vector<double>)_mm_setr_pd(four, four + step)}, {(Vector<double>)_mm_setr_pd(third, third + step)}};
    sum.single = first;
  };
  start(x_, t.c[0][0], row.x);
  start(y_, t.c[1][0], row.y);
  left_ = count;
  singles_ = count < before + 4 ? count : before;
  steps_ = steps;
  isPerspective_ = false;
}

void PointRun::startPerspective(const Transform& t, const RowPoint& row, int32_t column, int32_t count,
                                double offset) {
  const auto start = [=](Sum& sum, double step, double first) { sum.start(first, first + step, step); };
  start(x_, t.c[0][0], row.x + column * t.c[0][0]);
  start(y_, t.c[1][0], row.y + column * t.c[1][0]);
  w_.start(row.w[0] + column * t.c[2][0], row.w[1] + column * t.c[2][0], t.c[2][0]);
  left_ = count;
  isPerspective_ = isFirst_ = true;
  offset_ = offset;
}

int PointRun::next(PointBlock& block) {
  int count = std::min(left_, PointBlock::size);
  if (isPerspective_) {
    perspective(block, count);
  } else if (steps_ == Steps::ones) {
    // Each value comes from the one before, so both sums go on side by side.
    double x = x_.next.lo.v[0], y = y_.next.lo.v[0];
    for (int i = 0; i < count; ++i, x += x_.one, y += y_.one) {
      block.x[i] = x;
      block.y[i] = y;
    }
    x_.next.lo.v[0] = x;
    y_.next.lo.v[0] = y;
  } else if (steps_ == Steps::foursInMiddle) {
    if (singles_ > 0) count = singles_;
    affineInMiddle(x_, block.x, count);
    affineInMiddle(y_, block.y, count);
    singles_ = 0;
  } else {
    affine(x_, block.x, count);
    affine(y_, block.y, count);
  }
  left_ -= count;
  return count;
}

void PointRun::affine(Sum& sum, double* to, int count) {
  if (steps_ == Steps::pairs) {
    const auto two = broadcast<2>(sum.two);
    auto next = sum.next.lo;
    for (int i = 0; i < count; i += 2, next += two) store(to + i, next);
    sum.next.lo = next;
  } else {
    const auto four = broadcast<4>(sum.four);
    auto next = sum.next;
    int i = 0;
    for (; i + 4 <= count; i += 4, next += four) store(to + i, next);
    sum.next = next;
    if (i == count) return;
    sum.shorten();
    store(to + i, sum.next);
  }
}

void PointRun::affineInMiddle(Sum& sum, double* to, int count) {
  int i = 0;
  if (singles_ == 0)
    for (; i + 4 <= count; i += 4, sum.advance(), sum.single += sum.four) store(to + i, sum.next);
  for (; i < count; ++i, sum.single += sum.one) to[i] = sum.single;
}

void PointRun::perspective(PointBlock& block, int count) {
  for (int i = 0; i < count; i += 4) {
    const bool isLast = left_ - i <= 4;
    if (isLast)
      for (Sum* const sum : {&x_, &y_, &w_}) sum->shorten();
    const Four w = w_.next;
    Four reciprocal;
    if (isFirst_ || isLast) {
      reciprocal = broadcast<4>(1.0) / w;
    } else {
      // Two columns share a division.
      const auto shared = broadcast<2>(1.0) / (w.lo * w.hi);
      reciprocal = {w.hi * shared, w.lo * shared};
    }
    isFirst_ = false;
    store(block.x + i, reciprocal * x_.next + offset_);
    store(block.y + i, reciprocal * y_.next + offset_);
    for (Sum* const sum : {&x_, &y_, &w_}) sum->advance();
  }
}

}  // namespace vek
