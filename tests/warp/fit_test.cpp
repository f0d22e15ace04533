// What must be true for those who fit, turn and piece together pictures, by whatever family. Rounding puts corners a
// hair beside the pixels that they are meant to lie on.
#include <cmath>
#include <random>

#include "vek/warpbilinear.h"
#include "warp/warper.h"

namespace {

using namespace warp;
using kit::GuardedMemory;
using kit::Picture;
using Bytes = Picture<uint8_t>;

Bytes plain(VekImageSize size, uint8_t colour) {
  Bytes picture({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1);
  picture.forEach([=](int, int, int, uint8_t& value) { value = colour; });
  return picture;
}

// Corners go round from top left to top right, bottom right and bottom left, and lie on the
// outermost pixels, not beyond them: a rectangle at 0, 0 of 5 x 3 pixels gives (0, 0), (4, 0), (4,
// 2), (0, 2). All the families rely on this order.
void setCorners(Corners& quad, VekImageRect r) {
  const double right = r.x + r.width - 1, bottom = r.y + r.height - 1;
  const Corners corners = {{(double)r.x, (double)r.y}, {right, (double)r.y}, {right, bottom}, {(double)r.x, bottom}};
  std::memcpy(quad, corners, sizeof(corners));
}

// Draws a picture onto a quadrangle.
template <class T>
struct Drawing {
  // References only: a Drawing is made in the call that draws it, where even a quadrangle written
  // in braces lives until that call returns. Don't keep one for later.
  const Picture<T>& src;
  const Corners& quad;
  const Picture<T>& dst;
  Method method = nearest;

  VekImageSize srcSize() const { return src.shape().size(); }
  VekImageRect whole() const { return {0, 0, srcSize().width, srcSize().height}; }
  VekImageRect place() const { return {0, 0, dst.shape().width, dst.shape().height}; }
  Request request(VekTransformDirection direction) const {
    Request r = {method, srcSize(), dst.shape().size(), kit::elementType<T>};
    r.direction = direction;
    r.valueB = 0;  // with others, pixels are blurred
    r.valueC = 0.6;
    return r;
  }
};

// Fits a map from the whole source to the quadrangle first, then warps by it, hence the direction
// from source to destination. The transform is a template argument, so that each instance is a
// plain function that fits into the table of families. A failed assertion leaves only this
// function, and the calling test still compares the pictures.
template <class T, class Map, auto getTransform, bool isPerspective>
void drawBy(const Drawing<T>& d) {
  Map map;
  ASSERT_EQ(getTransform(d.whole(), d.quad, map), vekStatusOk);
  ASSERT_EQ(run(isPerspective, d.method, Spec(d.request(vekMapSrcToDst), map), d.src, d.dst), vekStatusOk);
}

// Here no map is computed beforehand: the Spec takes both quadrangles, and its status must be
// checked before it is run.
template <class T, VekWarpKind kind>
void drawQuad(const Drawing<T>& d) {
  Corners from;
  setCorners(from, d.whole());
  const Spec spec(d.request(vekMapDstToSrc), from, d.quad, kind);
  ASSERT_EQ(spec.status, vekStatusOk);
  ASSERT_EQ(run(kind == vekWarpKindPerspective, d.method, spec, d.src, d.dst), vekStatusOk);
}

// Makes a lambda that returns the function for the pixel type T. The two functions differ in type,
// so the other branch has to be discarded, which works only inside a template on T. Every T of
// more than one byte gets the 32f form, so double can't be used with it.
#define BILINEAR(form) \
  [] { if constexpr (sizeof(T) == 1) return form##_8u_C1R; else return form##_32f_C1R; }()

template <class T>
void drawBilinear(const Drawing<T>& d) {
  double map[2][4];
  ASSERT_EQ(vekiGetBilinearTransform(d.whole(), d.quad, map), vekStatusOk);
  // One fixed size serves all pictures here, of which the widest has 28001 columns. Larger ones
  // may need more.
  const kit::CallerMemory work(1 << 18);
  ASSERT_EQ(BILINEAR(vekiWarpBilinear)(d.src.data(), d.srcSize(), d.src.stride(), d.whole(), d.dst.data(),
                                       d.dst.stride(), d.place(), map, codes[d.method], work.begin()), vekStatusOk);
}

template <class T>
void drawBilinearQuad(const Drawing<T>& d) {
  Corners from;
  setCorners(from, d.whole());
  const kit::CallerMemory work(1 << 18);
  ASSERT_EQ(BILINEAR(vekiWarpBilinearQuad)(d.src.data(), d.srcSize(), d.src.stride(), d.whole(), from, d.dst.data(),
                                           d.dst.stride(), d.place(), d.quad, codes[d.method], work.begin()),
            vekStatusOk);
}

// The flags tell the tests what to leave out: affine families can't draw the uneven cells of a
// mesh, and bilinear ones skip cubic, even enlargement and some cases of turning.
template <class T>
struct Family {
  const char* name;
  void (*draw)(const Drawing<T>&);
  bool isAffine = false, isBilinear = false;
};
template <class T>
const Family<T> families[] = {{"affine", drawBy<T, Affine, vekiGetAffineTransform, false>, true},
                              {"perspective", drawBy<T, Perspective, vekiGetPerspectiveTransform, true>},
                              {"affine quadrangles", drawQuad<T, vekWarpKindAffine>, true},
                              {"perspective quadrangles", drawQuad<T, vekWarpKindPerspective>},
                              {"bilinear", drawBilinear<T>, false, true},
                              {"bilinear quadrangles", drawBilinearQuad<T>, false, true}};
// Double pictures are drawn by the affine families alone. This specialization must stand before
// the first use of families<double>, or the general table would be instantiated.
template <>
const Family<double> families<double>[] = {{"affine", drawBy<double, Affine, vekiGetAffineTransform, false>, true},
                                           {"affine quadrangles", drawQuad<double, vekWarpKindAffine>, true}};

TEST(FittedPicture, FillsItsRectangle) {
  for (const auto& family : families<uint8_t>)
    for (int side = 2; side < 60; ++side) {
      // Source sides run against each other, from 2 x 59 to 59 x 2. As all pixels are white, only
      // the choice of covered pixels can fail, not the choice of source pixels.
      const auto white = plain({side, 61 - side}, 255);
      // Places stay inside the 60 x 60 pixels, as they end at column 57 and row 55 at the latest.
      // Side 10 gives x 3, y 0, width 22 and height 32, thus columns 3 to 24.
      const VekImageRect place = {side % 7, side % 5, 2 + side * 37 % 50, 2 + side * 23 % 50};
      Corners quad;
      setCorners(quad, place);
      auto dst = plain({60, 60}, 0), expected = dst;
      family.draw({white, quad, dst});
      expected.forEach([&](int x, int y, int, uint8_t& value) {
        const bool isInside = x >= place.x && y >= place.y && x < place.x + place.width && y < place.y + place.height;
        value = isInside ? 255 : 0;
      });
      ASSERT_EQ(dst, expected) << family.name << ", " << side << " columns to " << place.width << ", "
                               << 61 - side << " rows to " << place.height;
    }
}

// By sines and cosines that are not quite 0 and 1. `mark` stands in a third of the pixels, and spoils none beside it.
// With a `shift` by half a pixel all points lie between two, and show the second.
template <class T>
void expectKept(const Family<T>& family, Method method, T mark, double shift = 0) {
  // The fixed seed makes a failure repeatable.
  std::mt19937 generator(1);
  for (int width = 2; width < 40; width += 3)
    for (int height = 2; height < 40; height += 4)
      for (const int quarters : {0, 1, 2, 3})
        for (const bool isMirrored : {false, true}) {
          if (shift != 0 && family.isBilinear && quarters == 0 && !isMirrored) continue;  // which shows even pixels
          const double angle = quarters * std::acos(-1.0) / 2, cos = std::cos(angle), sin = std::sin(angle);
          const double right = width - 1, bottom = height - 1;
          // Turning about the origin moves the picture to negative coordinates, and these shifts
          // bring it back. One quarter takes (x, y) to (-y, x), so x needs the height less one.
          const double shiftX = quarters == 1 ? bottom : quarters == 2 ? right : 0;
          const double shiftY = quarters == 2 ? bottom : quarters == 3 ? right : 0;
          Corners from, quad;
          setCorners(from, {0, 0, width, height});
          for (int i = 0; i < 4; ++i) {
            const double x = isMirrored ? right - from[i][0] : from[i][0], y = from[i][1];
            quad[i][0] = x * cos - y * sin + shiftX + shift;
            quad[i][1] = x * sin + y * cos + shiftY + shift;
            // Bilinear families get whole corners for float, where even a tiny weight on a mark of
            // -3.4e38 would swamp the pixel beside it. All others keep the hair that sine and
            // cosine leave.
            if (family.isBilinear && sizeof(T) > 1)
              for (double& c : quad[i]) c = std::round(c);
          }
          auto src = Picture<T>::random({width, height, 0, GuardedMemory::endsAtGuard}, 1, 1);
          src.forEach([&](int, int, int, T& value) { if (generator() % 3 == 0) value = mark; });
          const VekImageSize size = quarters % 2 ? VekImageSize{height, width} : VekImageSize{width, height};
          // The copy is taken before drawing, so pixels that the quadrangle doesn't reach must
          // keep what they held.
          Picture<T> dst({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1), expected = dst;
          family.draw({src, quad, dst, method});
          // Goes the opposite way to the corners: from a destination pixel back through shift,
          // turn and mirroring to its source column and row. With a shift of 0.5 and no turn,
          // column 0 comes from -0.5 and stays untouched, while column 1 comes from 0.5 and shows
          // source column 1.
          expected.forEach([&](int i, int j, int, T& value) {
            const double x = i - shift, y = j - shift;
            const double turned = quarters == 0 ? x : quarters == 1 ? y : quarters == 2 ? right - x : right - y;
            const double column = isMirrored ? right - turned : turned;
            const double row = quarters == 0 ? y : quarters == 1 ? bottom - x : quarters == 2 ? bottom - y : x;
            if (column >= 0 && column <= right && row >= 0 && row <= bottom)
              value = src((int)(column + 0.5), (int)(row + 0.5));
          });
          ASSERT_EQ(dst, expected) << family.name << ", method " << method << ", " << width << " x " << height
                                   << ", quarters " << quarters << (isMirrored ? ", mirrored" : "");
        }
}

TEST(TurnedPicture, KeepsAllPixels) {
  // Only nearest is tried with half a pixel, since linear would mix the two pixels there.
  for (const double shift : {0.0, 0.5})
    for (const auto& family : families<uint8_t>) expectKept<uint8_t>(family, nearest, 0, shift);
  for (const auto& family : families<float>) expectKept<float>(family, linear, -3.4e38f);
  for (const auto& family : families<double>) expectKept<double>(family, linear, -3.4e38);
}

// Each `from` pixels become `to`: those at the seams are seen as they are, though all others are marks. The picture may
// be mirrored and turned by quarters.
template <class T>
void expectSeamsKept(Method method, int from, int to, VekImageSize parts) {
  for (const auto& family : families<T>)
    for (int way = 0; way < 8; ++way) {
      if (method == cubic && family.isBilinear) continue;
      // One pixel more than the parts need, so that corners lie on seams at both ends. For 3 to 7
      // with 9 x 6 parts, 28 x 19 pixels become 64 x 43, and source pixel (3, 6) lands on (7, 14).
      const auto size = [&](int part, bool isTurned) {
        const int width = parts.width * part + 1, height = parts.height * part + 1;
        return kit::Shape{isTurned ? height : width, isTurned ? width : height, 0, GuardedMemory::endsAtGuard};
      };
      // True for ways 1, 3, 4 and 6, in which the upper side of the source runs down or up, so
      // width and height change places. It must agree with the order of corners chosen for the
      // quadrangle below.
      const bool isTurned = (way % 2 == 1) == (way < 4);
      Picture<T> src(size(from, false), 1), dst(size(to, isTurned), 1);
      // Small whole numbers, which float holds exactly. Neighbouring seams differ, so a pixel
      // taken from the wrong seam is noticed.
      const auto value = [](int i, int k) { return (T)(1 + i % 50 + 50 * k); };
      src.forEach([&](int x, int y, int, T& pixel) {
        pixel = x % from == 0 && y % from == 0 ? value(x / from, y / from) : (T)-3.4e38;
      });
      Corners corners, quad;
      setCorners(corners, {0, 0, dst.shape().width, dst.shape().height});
      // Ways 0 to 3 start at another corner and go round as before, which turns the picture. Ways
      // 4 to 7 go round backwards, which mirrors it too.
      for (int i = 0; i < 4; ++i) std::copy_n(corners[(way + (way < 4 ? i : 4 - i)) % 4], 2, quad[i]);
      family.draw({src, quad, dst, method});
      for (int k = 0; k <= parts.height; ++k)
        for (int i = 0; i <= parts.width; ++i) {
          // Walks from the first corner along two sides of the quadrangle. Each step is exactly
          // `to` pixels, forward or back, or 0, so the conversion to int cuts nothing off.
          const auto along = [&](int axis) {
            return (int)(quad[0][axis] + (quad[1][axis] - quad[0][axis]) / parts.width * i +
                         (quad[3][axis] - quad[0][axis]) / parts.height * k);
          };
          ASSERT_EQ(dst(along(0), along(1)), value(i, k))
              << family.name << ", method " << method << ", " << from << " to " << to << ", " << i << ", " << k
              << ", way " << way;
        }
    }
}

TEST(ScaledPicture, KeepsPixelsBesideMarks) {
  for (const auto& [from, to] : {std::pair(3, 7), {7, 3}, {10, 9}})
    for (const Method method : {linear, cubic}) {
      expectSeamsKept<float>(method, from, to, {9, 6});
      expectSeamsKept<double>(method, from, to, {9, 6});
    }
  expectSeamsKept<float>(linear, 7, 3, {4000, 1});  // sums of steps lose more than in small ones
}

// By six, all become as wide, but for the column between two: it shows either, by what its sum has lost.
template <class T>
void expectEvenlyEnlarged() {
  for (const auto& family : families<T>)
    for (int side = 2; side < 40 && !family.isBilinear; ++side) {
      constexpr auto edge = GuardedMemory::endsAtGuard;
      // Corners on corners make the scale exactly 6: the side - 1 steps between source pixels
      // become 6 * side - 6 steps.
      Picture<T> src({side, 3, 0, edge}, 1), dst({6 * side - 5, 3, 0, edge}, 1);
      src.forEach([](int x, int, int, T& value) { value = (T)x; });
      auto expected = dst;
      Corners quad;
      setCorners(quad, {0, 0, dst.shape().width, 3});
      family.draw({src, quad, dst});
      expected.forEach([&](int x, int y, int, T& value) {
        // Source pixels hold their column, so this is the nearest one: x = 2 gives 0 and x = 4
        // gives 1. At x = 3, halfway, 1 is expected but 0 is accepted as well.
        value = (T)((x + 3) / 6);
        if (x % 6 == 3 && dst(x, y) == value - 1) --value;
      });
      ASSERT_EQ(dst, expected) << family.name << ", " << sizeof(T) << " bytes, " << side << " pixels";
    }
}

TEST(FittedPicture, HasPixelsOfOneSize) {
  expectEvenlyEnlarged<uint8_t>();
  expectEvenlyEnlarged<double>();
}

// Pixels on a side that two cells share belong to either.
TEST(Mesh, HasNoPinholes) {
  constexpr int cells = 6, side = 20;
  const auto white = plain({12, 9}, 255);
  std::mt19937 generator(1);
  for (const auto& family : families<uint8_t>) {
    if (family.isAffine) continue;  // which have parallelograms
    for (int round = 0; round < 20; ++round) {
      double points[cells + 1][cells + 1][2];
      for (int j = 0; j <= cells; ++j)
        for (int i = 0; i <= cells; ++i) {
          // Inner points move by up to 5 pixels either way, in thirds, while those on the rim
          // stay, so that the mesh still fills the picture. At a side of 20, no cell becomes
          // concave: at worst a corner is straight.
          const auto shifted = [&](int k) { return k * side + (k % cells ? (int)(generator() % 31) / 3.0 - 5 : 0); };
          points[j][i][0] = shifted(i);
          points[j][i][1] = shifted(j);
        }
      auto dst = plain({cells * side + 1, cells * side + 1}, 0);
      for (int j = 0; j < cells; ++j)
        for (int i = 0; i < cells; ++i) {
          const auto &a = points[j][i], &b = points[j][i + 1], &c = points[j + 1][i + 1], &d = points[j + 1][i];
          // Neighbours get the very same numbers for the side they share, but run along it in
          // opposite directions.
          family.draw({white, {{a[0], a[1]}, {b[0], b[1]}, {c[0], c[1]}, {d[0], d[1]}}, dst});
        }
      // Cells may overlap, as all are white. Only a pixel that no cell has drawn is still 0.
      ASSERT_EQ(dst, plain(dst.shape().size(), 255)) << family.name;
    }
  }
}

}  // namespace
