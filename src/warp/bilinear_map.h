// Transforms that bend lines: rectangles become quadrangles whose sides are divided evenly.
#pragma once

#include "warp/geometry.h"
#include "warp/points.h"

namespace vek {

// (x, y) becomes (c[0] . (xy, x, y, 1), c[1] . (xy, x, y, 1)).
struct BilinearMap {
  double c[2][4];

  static BilinearMap of(const double coeffs[2][4]);
  // Takes a box onto a quadrangle.
  static BilinearMap fromBox(const Box& box, const Quad& quad);

  // Without a product of x and y the map is affine.
  bool isAffine() const { return c[0][0] == 0 && c[1][0] == 0; }
  Transform affine() const { return {{{c[0][1], c[0][2], c[0][3]}, {c[1][1], c[1][2], c[1][3]}, {0, 0, 1}}}; }

  Point operator()(Point p) const {
    const auto along = [=](const double (&k)[4]) { return (k[0] * p.y + k[1]) * p.x + (k[2] * p.y + k[3]); };
    return {along(c[0]), along(c[1])};
  }
};

// The way back from a quadrangle to a box, by sums that are linear in the point.
class InverseBilinear {
 public:
  InverseBilinear(const Quad& quad, const Box& box);

  // Of parallelograms the sums are the point.
  bool isAffine() const { return parallel_ == allSides; }
  Transform affine() const {
    return {{{q_.x, q_.y, q_.constant}, {r_.x, r_.y, r_.constant}, {0, 0, 1}}};
  }

 private:
  friend class InverseRows;

  // Which opposite sides of the quadrangle are parallel; this decides the formula.
  enum Parallel { noSides, topAndBottom, leftAndRight, allSides };
  struct Sum {
    double x, y, constant;
  };

  Parallel parallel_;
  bool takesGreaterRoot_;
  Sum p_, q_, r_;
  double slope_ = 0, offset_ = 0;
};

// The points of neighbouring rows, from top to bottom. start() makes a run ready for a row's from a column on, block by
// block; advance() goes on to the next row.
class InverseRows {
 public:
  // `onward` takes the points of the box further, unless it is null.
  InverseRows(const InverseBilinear& inverse, int32_t row, const BilinearMap* onward = nullptr);

  class Run {
   public:
    Run() = default;
    int next(PointBlock<>& block);  // returns how many there are

   private:
    friend InverseRows;
    const InverseRows* rows_;
    double p_, q_, r_;
    int32_t left_ = 0;
  };

  void start(Run& run, int32_t column, int32_t count) const;
  void advance();

 private:
  const InverseBilinear& inverse_;
  const BilinearMap* onward_;
  int32_t row_;
  double q_, r_;
};

// The same for the points that a map itself leads to. Where a transform is straight, points that lie beside a pixel by
// less than `miss` move onto it.
class MappedRows {
 public:
  MappedRows(const Transform& map, int32_t row, Steps steps, double offset = 0, double miss = 0);
  MappedRows(const BilinearMap& map, int32_t row, Steps steps, double offset = 0);

  using Run = PointRun;

  void start(Run& run, int32_t column, int32_t count) const;
  void advance();

 private:
  Transform inRow_;  // where the map is affine
  double bend_[2] = {};
  RowPoint point_;
  Steps steps_;
  double offset_;
};

}  // namespace vek
