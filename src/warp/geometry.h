// Points, quadrangles and the transforms between them, and the pixels that a quadrangle covers. A pixel's centre lies
// at its column and row.
#pragma once

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

#include "frame/image.h"
#include "sampling/positions.h"

namespace vek {

struct Point {
  double x, y;
};

// Looks at the bits alone, so a signalling NaN raises nothing.
inline bool isFinite64f(const double& x) { return (std::bit_cast<uint64_t>(x) >> 52 & 0x7FF) != 0x7FF; }

// The images of a rectangle's corners, clockwise from the top left one.
using Quad = std::array<Point, 4>;

inline Quad asQuad(const double quad[4][2]) {
  return {{{quad[0][0], quad[0][1]}, {quad[1][0], quad[1][1]}, {quad[2][0], quad[2][1]}, {quad[3][0], quad[3][1]}}};
}

// The sides of a quadrangle, on the way round it.
struct Sides {
  Point top, right, bottom, left;

  explicit Sides(const Quad& q) {
    const auto side = [&](int from, int to) { return Point{q[to].x - q[from].x, q[to].y - q[from].y}; };
    top = side(0, 1);
    right = side(1, 2);
    bottom = side(2, 3);
    left = side(3, 0);
  }
};

// Both ends belong to a box.
struct Box {
  double x0, y0, x1, y1;

  bool hasArea() const { return x0 < x1 && y0 < y1; }
};

inline Quad asQuad(const Box& b) { return {{{b.x0, b.y0}, {b.x1, b.y0}, {b.x1, b.y1}, {b.x0, b.y1}}}; }

inline Box boxOf(VekImageRect r) {
  return {(double)r.x, (double)r.y, (double)r.x + r.width - 1, (double)r.y + r.height - 1};
}
inline Box boxOf(VekImageSize size) { return boxOf(VekImageRect{0, 0, size.width, size.height}); }

// (x, y) becomes (c[0] . (x, y, 1), c[1] . (x, y, 1)) / c[2] . (x, y, 1). Any multiple is the same transform.
struct Transform {
  double c[3][3];

  static Transform affine(const double m[2][3]) {
    return {{{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {0, 0, 1}}};
  }
  static Transform perspective(const double m[3][3]) {
    return {{{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}}};
  }
  Point operator()(Point p) const;
  // The same with sums in another order. Their last bits decide which pixels on a quadrangle's sides belong to it.
  Point cornerOf(Point p) const;
};

bool isFinite(const Transform& t);

// Whether it does no more than scale, mirror, shift and turn by quarters.
bool isStraight(const Transform& t);

// Whether all it does is to mirror, shift and turn by quarters.
bool isMove(const Transform& t);

// What a map makes of a box.
inline Quad quadOf(const auto& map, const Box& box) {
  Quad quad = asQuad(box);
  for (Point& corner : quad) corner = map(corner);
  return quad;
}

// The same by cornerOf().
Quad queriedQuadOf(const Transform& t, const Box& box);

Box boundsOf(const Quad& quad);

bool isFinite(const Quad& quad);

// Whether no corner lies beside the box by more than a hair.
bool isWithin(const Box& box, const Quad& quad);

// Whether no corner lies on a line with its neighbours, all turn the same way, and all are finite.
bool isConvex(const Quad& quad);

// Whether the corners go clockwise on the screen, told from the last.
bool isClockwise(const Quad& quad);

// Whether the matrix has an inverse, which is written if so.
bool invertAffine(const Transform& t, Transform& inverse);

// The inverse times the determinant, which is the same transform.
Transform adjugate(const Transform& t);

// The transform of a picture of `size` that was meant: whole factors and shifts seldom survive the roundings of those
// who compute them. With them, pictures that are moved, mirrored or turned by quarters keep their pixels. Where there
// is a perspective nothing changes; elsewhere the denominator becomes 1.
//
// `isNearest` is for the method that shows the nearest pixel. There the last bits decide where two are equally near, so
// they stay. Only moves change: they take all pixels to pixels, and between two to the second, as roundings would lose
// some rows.
Transform settled(const Transform& t, VekImageSize size, bool isNearest = false);

// The affine transform that takes the first three corners of one quadrangle to those of another, and the perspective
// one that takes all four.
Transform affineBetween(const Quad& from, const Quad& to);
Transform perspectiveBetween(const Quad& from, const Quad& to);
Transform perspectiveFromBox(const Box& from, const Quad& to);

// Whether a value may count as equal to another: relatively, or nearly 0 like it.
bool isNearly(double a, double b);

// --- Covered pixels -------------------------------------------------------------------------------------------

// A convex polygon. Cutting a quadrangle by the four edges of two boxes gives up to 12 points.
struct Polygon {
  static constexpr int room = 33;

  Point points[room];
  int count;

  explicit Polygon(const Quad& quad) : count(4) {
    for (int i = 0; i < 4; ++i) points[i] = quad[i];
  }
  // Leaves what lies in the box, whose corners are pixels; points beside a pixel by a hair move onto it. Of a polygon
  // that has points at infinity nothing is left.
  void clip(const Box& box);

 private:
  bool isFinite() const;
};

// The rows that a polygon and an area have in common, and the columns of each; some may have none. `columns` has room
// for each row, or is null. Whatever rounding does to huge polygons, all pixels lie in the area.
Span coveredRows(Polygon polygon, bool clockwise, const Box& area, Span* columns);
inline Span coveredRows(const Quad& quad, const Box& area, Span* columns) {
  return coveredRows(Polygon(quad), isClockwise(quad), area, columns);
}

}  // namespace vek
