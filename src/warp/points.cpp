/*
 * Makes the source points of a row in blocks, by adding steps to running sums instead of
 * multiplying for each column. A run is started as affine or perspective, and then each call of
 * next takes up to a block of columns and leaves the sums ready for the one after. BandPoints
 * keeps the run as it was before and after its last block, so that a row with the same points
 * along it can reuse them.
 */
#include "warp/points.h"

#include <algorithm>

namespace vek {

void PointRun::Sum::start(double first, double second, double step) {
  one = step;
  two = step + step;
  four = two + two;
  next.lo = twoLanes(first, second);
  single = first;
  shorten();
}

void PointRun::startAffine(const Transform& t, const RowPoint& row, int32_t column, int32_t count, Steps steps,
                           double offset) {
  // For 10 columns this is 2, as 10 + 2 = 12.
  const int32_t before = -count & 3;  // as many as a row lacks to whole fours
  const auto start = [=](Sum& sum, double step, double rowSum) {
    const double first = (column * step + rowSum) + offset;
    sum.start(first, first + step, step);
    // Both upper values come straight from `first`, not from the lower pair, which can round
    // differently.
    if (steps == Steps::foursFromFirst) {
      sum.next.hi = twoLanes(first + sum.two, first + (step + sum.two));
    } else if (steps == Steps::foursInMiddle) {
      const double four = first + before * step, third = first + (before + 2) * step;
      sum.next = {twoLanes(four, four + step), twoLanes(third, third + step)};
    }
  };
  start(x_, t.c[0][0], row.x);
  start(y_, t.c[1][0], row.y);
  left_ = count;
  // 10 columns make 2 singles and then two fours; 5 columns lack 3 and are fewer than 7, so all 5
  // are singles.
  singles_ = count < before + 4 ? count : before;
  steps_ = steps;
  isPerspective_ = isBent_ = false;
  offset_ = 0;  // the sums have it
  miss_ = row.miss;
}

void PointRun::startPerspective(const Transform& t, const RowPoint& row, int32_t column, int32_t count,
                                double offset) {
  const auto start = [=](Sum& sum, double step, double first) { sum.start(first, first + step, step); };
  start(x_, t.c[0][0], row.x + column * t.c[0][0]);
  start(y_, t.c[1][0], row.y + column * t.c[1][0]);
  w_.start(row.w[0] + column * t.c[2][0], row.w[1] + column * t.c[2][0], t.c[2][0]);
  left_ = count;
  isPerspective_ = isFirst_ = true;
  isBent_ = t.c[2][0] != 0 || t.c[2][1] != 0;
  // Unlike in startAffine, the offset can't go into the sums: it has to be added after the
  // division.
  offset_ = offset;
  miss_ = row.miss;
}

void moveOntoPixels(PointBlock<>& block, int count, double miss) {
  for (double* const p : {block.x, block.y})
    for (int i = 0; i < count; i += 4) store(p + i, onPixel(load<4>(p + i), miss));
}

int PointRun::next(PointBlock<>& block) {
  int count = std::min(left_, pointBlock);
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
    // The singles make a short block of their own, so that the blocks after it consist of fours.
    if (singles_ > 0) count = singles_;
    affineInMiddle(x_, block.x, count);
    affineInMiddle(y_, block.y, count);
    // Cleared only now, because the calls for x and for y both read it.
    singles_ = 0;
  } else {
    affine(block, count);
  }
  left_ -= count;
  if (miss_ > 0) moveOntoPixels(block, count, miss_);
  return count;
}

void PointRun::affine(PointBlock<>& block, int count) {
  int i = 0;
  if (steps_ == Steps::pairs) {
    const auto twoX = broadcast<2>(x_.two), twoY = broadcast<2>(y_.two);
    auto x = x_.next.lo, y = y_.next.lo;
    // Stores whole pairs: an odd count writes one value more than it returns.
    for (; i < count; i += 2, x += twoX, y += twoY) {
      store(block.x + i, x);
      store(block.y + i, y);
    }
    x_.next.lo = x;
    y_.next.lo = y;
  } else {
    const auto fourX = broadcast<4>(x_.four), fourY = broadcast<4>(y_.four);
    auto x = x_.next, y = y_.next;
    for (; i + 4 <= count; i += 4, x += fourX, y += fourY) {
      store(block.x + i, x);
      store(block.y + i, y);
    }
    x_.next = x;
    y_.next = y;
    if (i == count) return;
    // The last one to three columns still store four values, the upper two made anew from the
    // lower two.
    x_.shorten();
    y_.shorten();
    store(block.x + i, x_.next);
    store(block.y + i, y_.next);
  }
}

void PointRun::affineInMiddle(Sum& from, double* to, int count) {
  Sum sum = from;
  int i = 0;
  // While there are singles, `next` stays put: startAffine has already set it to the first four
  // behind them.
  if (singles_ == 0)
    for (; i + 4 <= count; i += 4, sum.advance(), sum.single += sum.four) store(to + i, sum.next);
  for (; i < count; ++i, sum.single += sum.one) to[i] = sum.single;
  from = sum;
}

void PointRun::perspective(PointBlock<>& block, int count) {
  const int last = sharedEnd(count);
  const auto one = broadcast<4>(1.0);
  double* const reciprocals = block.x;  // until the points take their places
  {
    const auto step = broadcast<4>(w_.four);
    auto w = w_.next;
    int i = 0;
    // The first four columns of a row divide one by one, as do its last few; rounding differs
    // between the two ways, and nextShared repeats the same split.
    if (isFirst_ && last > 0) {
      store(reciprocals, one / w);
      w += step;
      i = 4;
    }
    for (; i < last; i += 4, w += step) {
      // Two columns share a division.
      const auto shared = one.lo / (w.lo * w.hi);
      // With denominators 2 and 4 two columns apart, shared is 1/8, and 4/8 and 2/8 are the
      // reciprocals 0.5 and 0.25.
      store(reciprocals + i, Four{w.hi * shared, w.lo * shared});
    }
    w_.next = w;
  }
  const auto make = [&](int i, const Four& x, const Four& y) __attribute__((always_inline)) {
    const auto reciprocal = load<4>(reciprocals + i);
    store(block.x + i, reciprocal * x + offset_);
    store(block.y + i, reciprocal * y + offset_);
  };
  const auto stepX = broadcast<4>(x_.four), stepY = broadcast<4>(y_.four);
  auto x = x_.next, y = y_.next;
  // Each four reads its reciprocals before its x values overwrite them.
  for (int i = 0; i < last; i += 4, x += stepX, y += stepY) make(i, x, y);
  x_.next = x;
  y_.next = y;
  isFirst_ = false;
  if (last == count) return;
  for (Sum* const sum : {&x_, &y_, &w_}) sum->shorten();
  store(reciprocals + last, one / w_.next);
  make(last, x_.next, y_.next);
}

int BandPoints::nextShared(PointRun& run) {
  // One coordinate is the row's own, and the same all along it. The other is still in the block if the last row had it.
  const bool isInRow = run.y_.one == 0;
  const auto shared = isInRow ? &PointRun::x_ : &PointRun::y_, own = isInRow ? &PointRun::y_ : &PointRun::x_;
  if ((run.*own).one != 0 || run.isBent_) return nextAlone(run);
  // Any difference means that the block can't be reused. A `left_` of 0 in before_ marks a block
  // without a known run, since runs that get here have columns left.
  if (run.left_ != before_.left_ || run.steps_ != before_.steps_ || !(run.*shared).isLike(before_.*shared)) {
    before_ = run;
    const double w = run.isPerspective_ ? run.w_.single : 1;
    alone_ = 1 / w;
    // The same operations as in `perspective`, so that the last bits agree with a block made
    // there.
    inPairs_ = w * (1 / (w * w));
    const int count = run.next(block);
    after_ = run;
    return count;
  }
  const int count = before_.left_ - after_.left_;
  // Saved because taking over after_ below would bring in the other row's own coordinate. Its step
  // is 0, so it needs no advance.
  const PointRun::Sum sum = run.*own;
  double* const to = isInRow ? block.y : block.x;
  const auto at = [&](double reciprocal) {
    return onPixel(broadcast<4>(reciprocal * sum.single + run.offset_), run.miss_);
  };
  const auto value = at(inPairs_);
  for (int i = 0; i < count; i += 4) store(to + i, value);
  if (alone_ != inPairs_) {
    if (run.isFirst_) store(to, at(alone_));
    store(to + run.sharedEnd(count), at(alone_));
  }
  run.left_ -= count;
  if (run.left_ > 0) {
    run = after_;
    run.*own = sum;
  }
  return count;
}

}  // namespace vek
