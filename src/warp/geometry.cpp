/*
 * Builds, inverts and applies 3x3 transforms of the plane, and finds which pixels a polygon
 * covers. Transforms between quadrangles go by way of the unit square: one matrix leads from it to
 * each quadrangle, and the adjugate leads back. For covered pixels, coveredRows() clips a copy of
 * the polygon to an area, then follows its two sides down from the top vertex and notes a span of
 * columns for each row. Spans end one behind their last pixel. Comparisons are often written so
 * that NaN takes the refusing branch.
 */
#include "warp/geometry.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace vek {

// Nothing is checked here: where w is 0, the results are infinite or NaN.
Point Transform::operator()(Point p) const {
  const double w = c[2][0] * p.x + c[2][1] * p.y + c[2][2];
  return {(c[0][0] * p.x + c[0][1] * p.y + c[0][2]) / w, (c[1][0] * p.x + c[1][1] * p.y + c[1][2]) / w};
}

Point Transform::cornerOf(Point p) const {
  // Adds the constant before the product with y, unlike operator(), so the last bits of the two
  // may differ.
  const auto sum = [=](const double (&row)[3]) { return row[0] * p.x + row[2] + row[1] * p.y; };
  return {sum(c[0]) / sum(c[2]), sum(c[1]) / sum(c[2])};
}

bool isFinite(const Transform& t) {
  for (const auto& row : t.c)
    for (const double& c : row)
      if (!isFinite64f(c)) return false;
  return true;
}

bool isStraight(const Transform& t) {
  const auto& c = t.c;
  // Each result depends on one coordinate only, x on x and y on y or the other way round, so
  // quarter turns and mirrorings count as straight.
  return c[2][0] == 0 && c[2][1] == 0 && ((c[0][1] == 0 && c[1][0] == 0) || (c[0][0] == 0 && c[1][1] == 0));
}

bool isMove(const Transform& t) {
  const auto& c = t.c;
  // In a straight transform one factor of each row is 0, so the sum is the other one. The shift is
  // not looked at and may be a fraction.
  return isStraight(t) && std::abs(c[0][0] + c[0][1]) == 1 && std::abs(c[1][0] + c[1][1]) == 1;
}

Quad queriedQuadOf(const Transform& t, const Box& box) {
  return quadOf([&](Point p) { return t.cornerOf(p); }, box);
}

Box boundsOf(const Quad& q) {
  return {std::min({q[0].x, q[1].x, q[2].x, q[3].x}), std::min({q[0].y, q[1].y, q[2].y, q[3].y}),
          std::max({q[0].x, q[1].x, q[2].x, q[3].x}), std::max({q[0].y, q[1].y, q[2].y, q[3].y})};
}

namespace {

bool areFinite(const Point* points, int count) {
  return std::all_of(points, points + count, [](const Point& p) { return isFinite64f(p.x) && isFinite64f(p.y); });
}

}  // namespace

bool isFinite(const Quad& q) { return areFinite(q.data(), (int)q.size()); }

bool isWithin(const Box& b, const Quad& q) {
  // A corner may lie outside by up to hair. A NaN coordinate fails the comparisons.
  return std::all_of(q.begin(), q.end(), [&](Point p) {
    return b.x0 - hair <= p.x && p.x <= b.x1 + hair && b.y0 - hair <= p.y && p.y <= b.y1 + hair;
  });
}

namespace {

// How the path turns at b.
double turn(Point a, Point b, Point c) { return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x); }

}  // namespace

// Looks at the turn at q[3] alone, which speaks for the whole only if the quadrangle is convex.
// For (0, 0), (1, 0), (1, 1), (0, 1) it is 1, clockwise where y points down.
bool isClockwise(const Quad& q) { return turn(q[2], q[3], q[0]) > 0; }

bool isConvex(const Quad& q) {
  if (!isFinite(q)) return false;
  const bool clockwise = isClockwise(q);
  for (int i = 0; i < 4; ++i) {
    const double t = turn(q[(i + 3) % 4], q[i], q[(i + 1) % 4]);
    // Each corner must turn the same way as q[3], and strictly: three corners in line give 0 and
    // fail, and so does a NaN from an overflow.
    if (clockwise ? !(t > 0) : !(t < 0)) return false;
  }
  return true;
}

bool invertAffine(const Transform& t, Transform& inverse) {
  const auto& c = t.c;
  const double det = c[0][0] * c[1][1] - c[0][1] * c[1][0];
  // Written with a negation so that a NaN determinant fails, too. The inverse is left untouched
  // here, whereas a false from the last line comes after it has been written.
  if (!(std::abs(det) >= 1.1754943508222875e-38) || !isFinite64f(det)) return false;
  // The last row of t is taken to be 0, 0, 1. For x' = 2x + 6 and y' = 4y + 8 the determinant is
  // 8, and the rows become 0.5, 0, -3 and 0, 0.25, -2.
  inverse = {{{c[1][1] / det, -c[0][1] / det, (c[0][1] * c[1][2] - c[1][1] * c[0][2]) / det},
              {-c[1][0] / det, c[0][0] / det, (c[1][0] * c[0][2] - c[0][0] * c[1][2]) / det},
              {0, 0, 1}}};
  return isFinite(inverse);
}

// The inverse times the determinant. It needs no division and so exists for singular matrices,
// too; the extra factor cancels when a point is divided by its w.
Transform adjugate(const Transform& t) {
  const auto& m = t.c;
  return {{{m[1][1] * m[2][2] - m[2][1] * m[1][2], m[2][1] * m[0][2] - m[0][1] * m[2][2],
            m[0][1] * m[1][2] - m[1][1] * m[0][2]},
           {m[2][0] * m[1][2] - m[1][0] * m[2][2], m[0][0] * m[2][2] - m[2][0] * m[0][2],
            m[1][0] * m[0][2] - m[0][0] * m[1][2]},
           {m[1][0] * m[2][1] - m[2][0] * m[1][1], m[2][0] * m[0][1] - m[0][0] * m[2][1],
            m[0][0] * m[1][1] - m[1][0] * m[0][1]}}};
}

Transform settled(const Transform& t, VekImageSize size, bool isNearest) {
  // change bounds how far the divisor can move across the image. If that is too much beside w, the
  // transform is a real perspective and is returned as it is.
  const double w = t.c[2][2], change = std::abs(t.c[2][0]) * size.width + std::abs(t.c[2][1]) * size.height;
  if (!(change <= 1e-12 * std::abs(w))) return t;
  const auto factor = [=](double c) {
    const double x = c / w, whole = std::floor(x + 0.5);
    return std::abs(x - whole) <= (isNearest ? hair : 1e-14) ? whole : x;
  };
  // For nearest pixels the shift becomes whole, with halves going up even if they fall short by
  // less than hair: 5 / 2 = 2.5 becomes 3.
  const auto shift = [=](double c) { return isNearest ? std::floor(c / w + (0.5 + hair)) : onPixel(c / w); };
  const Transform result = {{{factor(t.c[0][0]), factor(t.c[0][1]), shift(t.c[0][2])},
                             {factor(t.c[1][0]), factor(t.c[1][1]), shift(t.c[1][2])},
                             {0, 0, 1}}};
  // Whole shifts are right only for moves. Other transforms for nearest pixels are returned as
  // they came, not even divided by w.
  return isNearest && !isMove(result) ? t : result;
}

Transform affineBetween(const Quad& s, const Quad& t) {
  // Solves for the matrix that takes the first two edges of s to those of t; the fourth corners
  // are not used. If the first three corners of s lie in line, r is not finite.
  const double r = 1 / ((s[1].x - s[0].x) * (s[2].y - s[1].y) - (s[2].x - s[1].x) * (s[1].y - s[0].y));
  Transform m = {{{}, {}, {0, 0, 1}}};
  m.c[0][0] = ((s[2].y - s[1].y) * (t[1].x - t[0].x) - (s[1].y - s[0].y) * (t[2].x - t[1].x)) * r;
  m.c[0][1] = ((t[2].x - t[1].x) * (s[1].x - s[0].x) - (t[1].x - t[0].x) * (s[2].x - s[1].x)) * r;
  // The shift is chosen last, so that s[2] lands on t[2].
  m.c[0][2] = t[2].x - m.c[0][0] * s[2].x - m.c[0][1] * s[2].y;
  m.c[1][0] = ((s[2].y - s[1].y) * (t[1].y - t[0].y) - (s[1].y - s[0].y) * (t[2].y - t[1].y)) * r;
  m.c[1][1] = ((s[1].x - s[0].x) * (t[2].y - t[1].y) - (s[2].x - s[1].x) * (t[1].y - t[0].y)) * r;
  m.c[1][2] = t[2].y - m.c[1][0] * s[2].x - m.c[1][1] * s[2].y;
  return m;
}

namespace {

// The last row of the transform from the unit square to a quadrangle, but for its 1.
struct Vanishing {
  double g, h;

  explicit Vanishing(const Quad& q) {
    const double dx1 = q[2].x - q[1].x, dx2 = q[3].x - q[2].x, dy1 = q[2].y - q[1].y, dy2 = q[3].y - q[2].y;
    // Both sums are 0 for a parallelogram, so g and h are 0 and the transform is affine. For (0,
    // 0), (4, 0), (3, 2), (1, 2), sx is -2, sy is 0 and r is -0.25, which gives g = 0 and h = 1.
    const double sx = q[0].x - q[1].x + q[2].x - q[3].x, sy = q[0].y - q[1].y + q[2].y - q[3].y;
    const double r = 1 / (dx2 * dy1 - dx1 * dy2);
    g = (sx * dy2 - sy * dx2) * r;
    h = (dy1 * sx - dx1 * sy) * r;
  }
};

// Takes (0, 0), (1, 0), (1, 1) and (0, 1) to q[0] to q[3]. With the trapezoid above, (1, 1)
// becomes (6 / 2, 4 / 2) = (3, 2).
Transform fromSquare(const Quad& q) {
  const auto [g, h] = Vanishing(q);
  return {{{q[1].x - q[0].x + g * q[1].x, q[3].x - q[0].x + h * q[3].x, q[0].x},
           {q[1].y - q[0].y + g * q[1].y, q[3].y - q[0].y + h * q[3].y, q[0].y},
           {g, h, 1}}};
}

}  // namespace

Transform perspectiveBetween(const Quad& from, const Quad& to) {
  // The right factor acts first: from its quadrangle to the square, and from there to the other.
  // The product is fixed but for a common factor, so its last element need not be 1.
  const Transform a = fromSquare(to), b = adjugate(fromSquare(from));
  Transform product;
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 3; ++k) product.c[i][k] = a.c[i][0] * b.c[0][k] + a.c[i][1] * b.c[1][k] + a.c[i][2] * b.c[2][k];
  return product;
}

Transform perspectiveFromBox(const Box& box, const Quad& q) {
  const auto [g, h] = Vanishing(q);
  // These divide the factors of fromSquare, so neither side of the box may be 0.
  const double w = box.x1 - box.x0, height = box.y1 - box.y0;
  Transform m;
  m.c[0][0] = (q[1].x * g + q[1].x - q[0].x) / w;
  m.c[1][0] = (q[1].y * g + q[1].y - q[0].y) / w;
  m.c[2][0] = g / w;
  m.c[0][1] = (q[3].x * h + q[3].x - q[0].x) / height;
  m.c[1][1] = (q[3].y * h + q[3].y - q[0].y) / height;
  m.c[2][1] = h / height;
  // Shifts back by the box's origin: at (x0, y0) the divisor is 1 and the point is q[0].
  m.c[0][2] = q[0].x - box.x0 * m.c[0][0] - box.y0 * m.c[0][1];
  m.c[1][2] = q[0].y - box.x0 * m.c[1][0] - box.y0 * m.c[1][1];
  m.c[2][2] = 1 - box.x0 * m.c[2][0] - box.y0 * m.c[2][1];
  return m;
}

bool isNearly(double a, double b) {
  // The difference is measured against a, so the order matters near 0: (0, 1e-11) is near, but
  // (1e-11, 0) is not.
  return std::abs(a) <= 1e-200 ? std::abs(b) <= 1e-10 : std::abs((a - b) / a) <= 1e-10;
}

// --- Covered pixels -------------------------------------------------------------------------------------------

namespace {

// Leaves the points with side * p.*along >= side * edge. Whoever asks knows that one lies beyond the edge.
void cut(Polygon& polygon, double Point::*along, double Point::*across, int side, double edge) {
  // An edge can add two points, a crossing and its end, so twice the count has to stay below the
  // room.
  if (2 * polygon.count >= Polygon::room) polygon.count = 0;  // no convex polygon has got here
  Point before[Polygon::room] = {};
  std::copy_n(polygon.points, polygon.count, before);
  // The first point is repeated to close the polygon. The copy is needed because the results
  // overwrite the points.
  before[polygon.count] = before[0];
  Point* to = polygon.points;
  for (int k = 1; k <= polygon.count; ++k) {
    const Point a = before[k - 1], b = before[k];
    const double from = side * (a.*along - edge), at = side * (b.*along - edge);  // what lies outside is negative
    if (from <= 0 && at < 0) continue;
    // Only an edge that truly passes from one side to the other gets a crossing, so the divisor
    // below is not 0. An end that lies on the edge is kept by the last step instead, and not
    // twice.
    if (at != 0 && !(from >= 0 && at >= 0)) {
      to->*along = edge;
      to->*across = onPixel(a.*across + ((edge - a.*along) * (b.*across - a.*across)) / (b.*along - a.*along));
      ++to;
    }
    if (at >= 0) *to++ = b;
  }
  polygon.count = (int)(to - polygon.points);
}

struct Extent {
  double least, greatest;

  // Reads the first point unasked, so the polygon must not be empty.
  Extent(const Polygon& polygon, double Point::*along) : least(polygon.points[0].*along), greatest(least) {
    for (int i = 1; i < polygon.count; ++i) {
      least = std::min(least, polygon.points[i].*along);
      greatest = std::max(greatest, polygon.points[i].*along);
    }
  }
};

int32_t toInt(double x) { return _mm_cvttsd_si32(_mm_set_sd(x)); }  // INT32_MIN for what does not fit

}  // namespace

void Polygon::clip(const Box& box) {
  if (!isFinite()) count = 0;
  if (count == 0) return;
  for (int i = 0; i < count; ++i) points[i] = {onPixel(points[i].x), onPixel(points[i].y)};
  const Extent x(*this, &Point::x), y(*this, &Point::y);
  // What lies wholly outside is dropped first; the cuts below then deal with polygons whose extent
  // meets the box.
  if (!(box.y0 <= y.greatest && y.least <= box.y1 && box.x0 <= x.greatest && x.least <= box.x1)) {
    count = 0;
    return;
  }
  if (box.y1 >= y.greatest && y.least >= box.y0 && box.x1 >= x.greatest && x.least >= box.x0) return;
  // The extents are from before the cuts. If a cut above has already removed what stuck out, the
  // next one just copies the points.
  if (y.least < box.y0) cut(*this, &Point::y, &Point::x, 1, box.y0);
  if (y.greatest > box.y1) cut(*this, &Point::y, &Point::x, -1, box.y1);
  if (x.least < box.x0) cut(*this, &Point::x, &Point::y, 1, box.x0);
  if (x.greatest > box.x1) cut(*this, &Point::x, &Point::y, -1, box.x1);
  // Drops a point that equals the one before it; a last point equal to the first stays.
  const auto same = [](Point a, Point b) { return a.x == b.x && a.y == b.y; };
  count = (int)(std::unique(points, points + count, same) - points);
  if (!isFinite()) count = 0;
}

bool Polygon::isFinite() const { return areFinite(points, count); }

namespace {

// One side of a polygon, from its top vertex down.
class Side {
 public:
  // The side begins with its end at the top vertex and has no slope yet, so advance() must come
  // before xAt().
  Side(const Polygon& polygon, int top, int step) : polygon_(polygon), step_(step), end_(top) {}

  int end() const { return end_; }
  double endY() const { return polygon_.points[end_].y; }
  double xAt(int32_t row) const { return (row - start_.y) * slope_ + start_.x; }

  // Goes on to the next edge that is not level; false where the other side has ended there.
  bool advance(int other) {
    for (;;) {
      start_ = polygon_.points[end_];
      // Adding the count keeps the index from going negative when the step is -1.
      end_ = (end_ + step_ + polygon_.count) % polygon_.count;
      const Point to = polygon_.points[end_];
      // A level edge has no slope by y and covers no further rows, so it is passed over.
      if (to.y - start_.y != 0) {
        slope_ = (to.x - start_.x) / (to.y - start_.y);
        return true;
      }
      if (end_ == other) return false;
    }
  }

 private:
  const Polygon& polygon_;
  int step_, end_;
  Point start_ = {};
  double slope_ = 0;
};

void fillColumns(const Polygon& polygon, bool clockwise, const Box& area, Span rows, Span* columns) {
  const auto between = [&](double left, double right) {
    const auto inArea = [&](double column) { return toInt(std::clamp(column, area.x0, area.x1 + 1)); };
    // Rounds inwards and ends one behind: 2.3 to 5.7 gives 3 to 6, columns 3, 4 and 5. Between 2.3
    // and 2.7 both are 3, an empty span.
    return Span{inArea(std::ceil(left)), inArea(std::floor(right) + 1)};
  };
  const auto higher = [](Point a, Point b) { return a.y < b.y; };
  const int top = (int)(std::min_element(polygon.points, polygon.points + polygon.count, higher) - polygon.points);
  const Extent x(polygon, &Point::x);
  // Needed because a level polygon has no edge to follow: the first advance() fails and returns
  // with this span. Otherwise the loop overwrites it.
  columns[0] = between(x.least, x.greatest);  // of a polygon that is level
  Side back(polygon, top, -1), ahead(polygon, top, 1);
  int32_t row = rows.first;
  do {
    // Both ends are read before either side moves on. The side that ends higher advances, or both
    // if they are level, as at the start.
    const double backY = back.endY(), aheadY = ahead.endY();
    if (aheadY >= backY && !back.advance(ahead.end())) return;
    if (backY >= aheadY && !ahead.advance(back.end())) return;
    // A row that runs through a vertex belongs to the edge above it, as row goes on from where
    // this stretch ends.
    const int32_t end = std::min(rows.end, toInt(std::floor(std::min(back.endY(), ahead.endY())) + 1));
    // Walking clockwise from the top with y pointing down, the points ahead lie on the right.
    const Side &left = clockwise ? back : ahead, &right = clockwise ? ahead : back;
    for (; row < end; ++row) columns[row - rows.first] = between(onPixel(left.xAt(row)), onPixel(right.xAt(row)));
  } while (back.end() != ahead.end());
}

}  // namespace

Span coveredRows(Polygon polygon, bool clockwise, const Box& area, Span* columns) {
  polygon.clip(area);
  if (polygon.count < 1) return {};
  const Extent x(polygon, &Point::x), y(polygon, &Point::y);
  constexpr double rowLimit = std::numeric_limits<int32_t>::max() - 1;  // so that the end is a number, too
  const double first = std::ceil(std::max(y.least, area.y0));
  const double last = std::floor(std::min({y.greatest, area.y1, rowLimit}));
  // A polygon may slip between pixels: from y = 2.2 to 2.8, first is 3 and last is 2, and no row
  // is covered.
  if (last < first || std::floor(x.greatest) < std::ceil(x.least)) return {};
  const Span rows = {(int32_t)first, (int32_t)last + 1};
  // Without columns only the rows are found. Otherwise there must be room for one span for each
  // row, the first at columns[0].
  if (columns) fillColumns(polygon, clockwise, area, rows, columns);
  return rows;
}

}  // namespace vek
