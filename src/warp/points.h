// The source points of a destination row.
#pragma once

#include <algorithm>

#include "frame/lanes.h"
#include "warp/geometry.h"
#include "warp/sampler.h"

namespace vek {

// The numerators and the denominator of a point. Its sums grow row by row and are never formed anew.
struct RowPoint {
  double x, y;
  double w[2];  // in the first and the second column
  double miss;  // points of the row that lie beside a pixel by less move onto it

  RowPoint() = default;
  RowPoint(const Transform& t, int32_t row, double missOfStraight = 0)
      : x(t.c[0][2] + row * t.c[0][1]), y(t.c[1][2] + row * t.c[1][1]), w{t.c[2][2] + row * t.c[2][1]},
        miss(isStraight(t) ? missOfStraight : 0) {
    w[1] = w[0] + t.c[2][0];
  }
  void advance(const Transform& t) {
    x += t.c[0][1];
    y += t.c[1][1];
    for (double& d : w) d += t.c[2][1];
  }
};

// By how much points of a straight transform may miss the pixel that they were meant for: sums of steps lose more in
// larger pictures, though a strip of millions of columns must not lose what lies between them. Between floats even a
// last bit shows, beside marks like -3.4e38. Callers know integers as they are.
inline double missBySteps(VekImageSize src, VekImageSize dst) {
  const auto extent = [](VekImageSize s) { return (double)s.width + s.height; };
  return hair + std::min(1e-16 * extent(src) * extent(dst), 1e-5);
}

// Moves points that lie beside a pixel by less than `miss` onto it.
void moveOntoPixels(PointBlock<>& block, int count, double miss);

// Neighbouring columns, block by block. All but the last are whole; with Steps::foursInMiddle the first may be short.
class PointRun {
 public:
  void startAffine(const Transform& t, const RowPoint& row, int32_t column, int32_t count, Steps steps, double offset);
  void startPerspective(const Transform& t, const RowPoint& row, int32_t column, int32_t count, double offset);

  int32_t left() const { return left_; }

  // Returns how many there are.
  int next(PointBlock<>& block);

 private:
  friend class BandPoints;
  using Four = Lanes<double, 4>;

  // The next four values of a sum and its steps to the next one, two and four columns.
  struct Sum {
    Four next;
    double single;  // the next value where columns come one by one
    double one, two, four;

    void start(double first, double second, double step);
    void advance() { next += broadcast<4>(four); }
    void shorten() { next.hi = next.lo + broadcast<2>(two); }  // for the last few columns
    bool isLike(const Sum& s) const { return single == s.single && next.lo.v[0] == s.next.lo.v[0] && one == s.one; }
  };

  void affine(PointBlock<>& block, int count);
  void affineInMiddle(Sum& from, double* to, int count);
  void perspective(PointBlock<>& block, int count);
  // The end of the next block's columns that share divisions: the row's last few don't.
  int sharedEnd(int count) const { return left_ > count ? count : (count - 1) & ~3; }

  Sum x_, y_, w_;
  int32_t left_ = 0;
  int32_t singles_ = 0;  // columns before the first four
  Steps steps_ = Steps::fours;
  bool isPerspective_ = false, isFirst_ = false;
  bool isBent_ = false;  // by a denominator that isn't the same everywhere
  double offset_ = 0, miss_ = 0;
};

// The next block of points for each of a band's rows in turn. Where these are rows or columns of the source, they share
// the coordinate that grows along them.
class BandPoints {
 public:
  PointBlock<> block = {};  // cleared: samplers read a little behind the last point, where denormals would take long

  // Returns how many there are.
  int next(auto& run) { return run.next(block); }
  int next(PointRun& run) {
    if (run.left_ == 0) return 0;
    // Few columns are made sooner than found to be the same, unless they have to meet pixels.
    constexpr int32_t least = 16;
    return run.left_ >= least || run.miss_ > 0 ? nextShared(run) : nextAlone(run);
  }

 private:
  int nextShared(PointRun& run);
  int nextAlone(PointRun& run) {
    before_.left_ = 0;
    return run.next(block);
  }

  PointRun before_, after_;  // the run that made the block
  // One over the denominator, for columns that divide alone and for those that share a division.
  double alone_, inPairs_;
};

// Makes rows from top to bottom, a band of them together, block by block: where the source is turned, they share what
// they read. start(row, y) makes a Row ready, and makeBlock(row, points) its next pixels; it returns whether there were
// any.
template <class Row, class Start, class F>
void makeInBands(Span rows, Start start, F makeBlock) {
  constexpr int bandHeight = 16;
  Row band[bandHeight];
  BandPoints points;
  for (int32_t y = rows.first; y < rows.end;) {
    int height = 0;
    for (; height < bandHeight && y < rows.end; ++height, ++y) start(band[height], y);
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (int i = 0; i < height; ++i) isDone &= !makeBlock(band[i], points);
    }
  }
}

}  // namespace vek
