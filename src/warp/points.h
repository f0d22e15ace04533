// The source points of a destination row.
#pragma once

#include "frame/lanes.h"
#include "warp/geometry.h"
#include "warp/sampler.h"

namespace vek {

// The numerators and the denominator of a point. Its sums grow row by row and are never formed anew.
struct RowPoint {
  double x, y;
  double w[2];  // in the first and the second column

  RowPoint() = default;
  RowPoint(const Transform& t, int32_t row)
      : x(t.c[0][2] + row * t.c[0][1]), y(t.c[1][2] + row * t.c[1][1]), w{t.c[2][2] + row * t.c[2][1]} {
    w[1] = w[0] + t.c[2][0];
  }
  void advance(const Transform& t) {
    x += t.c[0][1];
    y += t.c[1][1];
    for (double& d : w) d += t.c[2][1];
  }
};

// Makes rows from top to bottom, a band of them together, block by block: where the source is turned, they share what
// they read. start(row, y) makes a Row ready, and makeBlock(row) its next pixels; it returns whether there were any.
template <class Row, class Start, class F>
void makeInBands(Span rows, Start start, F makeBlock) {
  constexpr int bandHeight = 16;
  Row band[bandHeight];
  for (int32_t y = rows.first; y < rows.end;) {
    int height = 0;
    for (; height < bandHeight && y < rows.end; ++height, ++y) start(band[height], y);
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (int i = 0; i < height; ++i) isDone &= !makeBlock(band[i]);
    }
  }
}

// Neighbouring columns, block by block. All but the last are whole; with Steps::foursInMiddle the first may be short.
class PointRun {
 public:
  void startAffine(const Transform& t, const RowPoint& row, int32_t column, int32_t count, Steps steps, double offset);
  void startPerspective(const Transform& t, const RowPoint& row, int32_t column, int32_t count, double offset);

  int32_t left() const { return left_; }

  // Returns how many there are.
  int next(PointBlock<>& block);

 private:
  using Four = Lanes<double, 4>;

  // The next four values of a sum and its steps to the next one, two and four columns.
  struct Sum {
    Four next;
    double single;  // the next value where columns come one by one
    double one, two, four;

    void start(double first, double second, double step);
    void advance() { next += broadcast<4>(four); }
    void shorten() { next.hi = next.lo + broadcast<2>(two); }  // for the last few columns
  };

  void affine(PointBlock<>& block, int count);
  void affineInMiddle(Sum& from, double* to, int count);
  void perspective(PointBlock<>& block, int count);

  Sum x_, y_, w_;
  int32_t left_ = 0;
  int32_t singles_ = 0;  // columns before the first four
  Steps steps_ = Steps::fours;
  bool isPerspective_ = false, isFirst_ = false;
  double offset_ = 0;
};

}  // namespace vek
