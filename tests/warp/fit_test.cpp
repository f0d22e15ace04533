// What must be true for those who fit, turn and piece together pictures, by whatever family. Rounding puts corners a
// hair beside the pixels that they are meant to lie on.
#include <cmath>
#include <random>

#include "vek/warpbilinear.h"
#include "warp/warper.h"

namespace {

using namespace warp;
using kit::GuardedMemory;
using Bytes = kit::Picture<uint8_t>;

Bytes plain(VekImageSize size, uint8_t colour) {
  Bytes picture({size.width, size.height, 0, GuardedMemory::endsAtGuard}, 1);
  picture.forEach([=](int, int, int, uint8_t& value) { value = colour; });
  return picture;
}

VekImageSize sizeOf(const Bytes& picture) { return picture.shape().size(); }
VekImageRect wholeOf(const Bytes& picture) { return {0, 0, picture.shape().width, picture.shape().height}; }

void setCorners(Corners& quad, VekImageRect r) {
  const double right = r.x + r.width - 1, bottom = r.y + r.height - 1;
  const Corners corners = {{(double)r.x, (double)r.y}, {right, (double)r.y}, {right, bottom}, {(double)r.x, bottom}};
  std::memcpy(quad, corners, sizeof(corners));
}

// Draws a picture onto a quadrangle.
using Draw = void(const Bytes& src, const Corners& quad, const Bytes& dst);

template <class Map, auto getTransform, bool isPerspective>
void drawBy(const Bytes& src, const Corners& quad, const Bytes& dst) {
  Map map;
  ASSERT_EQ(getTransform(wholeOf(src), quad, map), vekStatusOk);
  const Request r = {nearest, sizeOf(src), sizeOf(dst), vekElement8u, 1, vekBorderUnchanged, nullptr, 0,
                     vekMapSrcToDst};
  ASSERT_EQ(run(isPerspective, nearest, Spec(r, map), src, dst), vekStatusOk);
}
constexpr auto drawAffine = drawBy<Affine, vekiGetAffineTransform, false>;
constexpr auto drawPerspective = drawBy<Perspective, vekiGetPerspectiveTransform, true>;

template <VekWarpKind kind>
void drawQuad(const Bytes& src, const Corners& quad, const Bytes& dst) {
  Corners from;
  setCorners(from, wholeOf(src));
  const Spec spec({nearest, sizeOf(src), sizeOf(dst)}, from, quad, kind);
  ASSERT_EQ(spec.status, vekStatusOk);
  ASSERT_EQ(run(true, nearest, spec, src, dst), vekStatusOk);
}

void drawBilinear(const Bytes& src, const Corners& quad, const Bytes& dst) {
  double map[2][4];
  ASSERT_EQ(vekiGetBilinearTransform(wholeOf(src), quad, map), vekStatusOk);
  const kit::CallerMemory work(1 << 14);
  ASSERT_EQ(vekiWarpBilinear_8u_C1R(src.data(), sizeOf(src), src.stride(), wholeOf(src), dst.data(), dst.stride(),
                                    wholeOf(dst), map, vekInterpNearest, work.begin()), vekStatusOk);
}

void drawBilinearQuad(const Bytes& src, const Corners& quad, const Bytes& dst) {
  Corners from;
  setCorners(from, wholeOf(src));
  const kit::CallerMemory work(1 << 14);
  ASSERT_EQ(vekiWarpBilinearQuad_8u_C1R(src.data(), sizeOf(src), src.stride(), wholeOf(src), from, dst.data(),
                                        dst.stride(), wholeOf(dst), quad, vekInterpNearest, work.begin()),
            vekStatusOk);
}

struct Family {
  const char* name;
  Draw* draw;
};
const Family families[] = {{"affine", drawAffine},
                           {"perspective", drawPerspective},
                           {"affine quadrangles", drawQuad<vekWarpKindAffine>},
                           {"perspective quadrangles", drawQuad<vekWarpKindPerspective>},
                           {"bilinear", drawBilinear},
                           {"bilinear quadrangles", drawBilinearQuad}};

TEST(FittedPicture, FillsItsRectangle) {
  for (const Family& family : families)
    for (int side = 2; side < 60; ++side) {
      const auto white = plain({side, 61 - side}, 255);
      const VekImageRect place = {side % 7, side % 5, 2 + side * 37 % 50, 2 + side * 23 % 50};
      Corners quad;
      setCorners(quad, place);
      auto dst = plain({60, 60}, 0), expected = dst;
      family.draw(white, quad, dst);
      expected.forEach([&](int x, int y, int, uint8_t& value) {
        const bool isInside = x >= place.x && y >= place.y && x < place.x + place.width && y < place.y + place.height;
        value = isInside ? 255 : 0;
      });
      ASSERT_EQ(dst, expected) << family.name << ", " << side << " columns to " << place.width << ", "
                               << 61 - side << " rows to " << place.height;
    }
}

// By sines and cosines that are not quite 0 and 1.
TEST(TurnedPicture, KeepsAllPixels) {
  for (const Family& family : families)
    for (int width = 2; width < 40; width += 3)
      for (int height = 2; height < 40; height += 4)
        for (const int quarters : {1, 2, 3}) {
          const double angle = quarters * std::acos(-1.0) / 2, cos = std::cos(angle), sin = std::sin(angle);
          const double right = width - 1, bottom = height - 1;
          const double shiftX = quarters == 1 ? bottom : quarters == 2 ? right : 0;
          const double shiftY = quarters == 1 ? 0 : quarters == 2 ? bottom : right;
          Corners from, quad;
          setCorners(from, {0, 0, width, height});
          for (int i = 0; i < 4; ++i) {
            quad[i][0] = from[i][0] * cos - from[i][1] * sin + shiftX;
            quad[i][1] = from[i][0] * sin + from[i][1] * cos + shiftY;
          }
          const auto src = Bytes::random({width, height, 0, GuardedMemory::endsAtGuard}, 1, 1);
          auto dst = plain(quarters == 2 ? VekImageSize{width, height} : VekImageSize{height, width}, 0);
          auto expected = dst;
          family.draw(src, quad, dst);
          expected.forEach([&](int x, int y, int, uint8_t& value) {
            value = quarters == 1   ? src(y, height - 1 - x)
                    : quarters == 2 ? src(width - 1 - x, height - 1 - y)
                                    : src(width - 1 - y, x);
          });
          ASSERT_EQ(dst, expected) << family.name << ", " << width << " x " << height << ", quarters " << quarters;
        }
}

// Pixels on a side that two cells share belong to either.
TEST(Mesh, HasNoPinholes) {
  constexpr int cells = 6, side = 20;
  const auto white = plain({12, 9}, 255);
  std::mt19937 generator(1);
  for (const Family& family : families) {
    if (family.draw == drawAffine || family.draw == drawQuad<vekWarpKindAffine>) continue;  // which have parallelograms
    for (int round = 0; round < 20; ++round) {
      double points[cells + 1][cells + 1][2];
      for (int j = 0; j <= cells; ++j)
        for (int i = 0; i <= cells; ++i) {
          const auto shifted = [&](int k) { return k * side + (k % cells ? (int)(generator() % 31) / 3.0 - 5 : 0); };
          points[j][i][0] = shifted(i);
          points[j][i][1] = shifted(j);
        }
      auto dst = plain({cells * side + 1, cells * side + 1}, 0);
      for (int j = 0; j < cells; ++j)
        for (int i = 0; i < cells; ++i) {
          const auto &a = points[j][i], &b = points[j][i + 1], &c = points[j + 1][i + 1], &d = points[j + 1][i];
          family.draw(white, {{a[0], a[1]}, {b[0], b[1]}, {c[0], c[1]}, {d[0], d[1]}}, dst);
        }
      ASSERT_EQ(dst, plain(sizeOf(dst), 255)) << family.name;
    }
  }
}

}  // namespace
