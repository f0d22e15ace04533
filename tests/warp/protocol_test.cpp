// Sizes, statuses, and what tiles, borders and regions may be.
#include <climits>
#include <cmath>
#include <memory>
#include <vector>

#include "kit/arithmetic.h"
#include "warp/warper.h"

namespace {

using namespace warp;
using kit::GuardedMemory;
using kit::Picture;

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr VekImageSize big = {640, 480}, half = {320, 240};
// A request that sets no direction reads its matrix from destination to source. So read, halved
// takes the last pixel (319, 239) to about (177.4, 119.5), well inside the 640 by 480 source, and
// moved takes (x, y) to (x + 3, y - 2).
const Affine halved = {{0.5, 0.0625, 3}, {0, 0.5, 0}}, moved = {{1, 0, 3}, {0, 1, -2}};
// Adds at least 9000 to each x, far beyond the width of either image, so that source and
// destination miss each other whichever way the matrix is read.
const Affine away = {{1, 0.5, 9000}, {0, 1, 0}};
// The divisor 0.001 * y + 1 runs from 1 to 1.239 over the 240 rows of half, so no horizon crosses
// the destination.
const Perspective tilted = {{0.5, 0, 3}, {0.01, 0.5, 0}, {0, 0.001, 1}};
const Perspective awayTilted = {{1, 0, 9000}, {0, 1, 0}, {0, 0, 1}};

// --- Sizes and initialisations ---

struct Case {
  Request request;
  // What the size query and the initialisation should return. They are kept apart because each may
  // check what the other does not: a null border value, for one, passes the size query and fails
  // the initialisation.
  VekStatus size, init;
};

constexpr VekStatus ok = vekStatusOk, missed = vekStatusNoDestinationOverlapWarning;
// Zeros for the cases that need a border value which is not null but whose colour does not matter.
const double values[4] = {};

// The type of map picks the constructor of Spec, so one helper serves affine and perspective
// matrices. The number in a failure message is the position of the case in its list, counted from
// zero.
void expectStatuses(const auto& map, std::initializer_list<Case> cases) {
  for (const Case& c : cases) {
    const Spec spec(c.request, map);
    EXPECT_EQ(spec.sizeStatus, c.size) << "case " << &c - cases.begin();
    EXPECT_EQ(spec.status, c.init) << "case " << &c - cases.begin();
  }
}

// Starts from a request that is valid with halved and with tilted, so that a case names just what
// it changes, and whatever status follows comes from that change.
Request with(auto change) {
  Request r = {linear, big, half};
  change(r);
  return r;
}

// Several bad requests carry two faults, and the status returned shows which check runs first. A
// source width of 0 wins over data type 3, and data type 3 wins over direction 2.
TEST(WarpInit, ChecksAffineRequestsInOrder) {
  const auto border = [](VekBorderMode b, const double* value = values) {
    return with([=](Request& r) { r.border = b; r.borderValue = value; });
  };
  // With two channels and a source one pixel wide, the size query reports the width and the
  // initialisation the channel count. Likewise a smooth edge with a replicated border is refused
  // by the initialisation alone, before it looks at the height of 1. Reordering the checks in
  // either function would break these rows.
  expectStatuses(halved, {
      {with([](Request&) {}), ok, ok},
      {with([](Request& r) { r.src = {0, 5}; r.type = 3; }), vekStatusInvalidSize, vekStatusInvalidSize},
      {with([](Request& r) { r.type = 3; r.direction = 2; }), vekStatusUnsupportedDataType,
       vekStatusUnsupportedDataType},
      {with([](Request& r) { r.type = vekElement64f; r.direction = 2; }), vekStatusUnknownDirection,
       vekStatusUnknownDirection},
      {border(vekBorderConstant), ok, ok},
      {border(vekBorderConstant, nullptr), ok, vekStatusNullPointer},
      {border(0x16), ok, ok},
      {border(0xF7), ok, ok},
      {border(0x10), vekStatusBadBorderType, vekStatusBadBorderType},
      {border(vekBorderMirrorWithEdge), vekStatusBadBorderType, vekStatusBadBorderType},
      {border(0x106), vekStatusBadBorderType, vekStatusBadBorderType},
      {with([](Request& r) { r.channels = 2; r.src.width = 1; }), vekStatusInvalidSize,
       vekStatusUnsupportedChannelCount},
      {with([](Request& r) { r.border = vekBorderReplicate; r.smoothEdge = 1; r.src.height = 1; }),
       vekStatusInvalidSize, vekStatusCombinationNotImplemented},
      {with([](Request& r) { r.src.height = 1; }), vekStatusInvalidSize, vekStatusInvalidSize}});
  // The determinants are 0, 1e-300, 1e-40 and NaN; the fifth matrix has an infinite shift, and the
  // product in the sixth overflows to infinity. As 1e-40 is an ordinary double, comparing the
  // determinant with zero would not be enough to refuse these matrices.
  const Affine singular[] = {{{1, 2, 0}, {1, 2, 0}}, {{1e-150, 0, 0}, {0, 1e-150, 0}}, {{1e-20, 0, 0}, {0, 1e-20, 0}},
                             {{nan, 0, 0}, {0, 1, 0}}, {{1, 0, INFINITY}, {0, 1, 0}}, {{1e200, 0, 0}, {0, 1e200, 0}}};
  for (const Affine& bad : singular)
    expectStatuses(bad, {{with([](Request& r) { r.border = 3; }), vekStatusSingularTransform,
                          vekStatusSingularTransform}});
  // Only borders that fill the destination are content without the source.
  for (const Affine* const map : {&away, &moved})
    for (const Method method : {nearest, linear, cubic})
      for (const VekBorderMode b : {vekBorderConstant, vekBorderReplicate, vekBorderFromMemory, vekBorderUnchanged}) {
        Request r = border(b);
        r.method = method;
        r.direction = vekMapSrcToDst;
        // Read from source to destination, moved puts the first source column at x = 3, just past
        // a destination three pixels wide. This is the tightest miss, where away misses by
        // thousands of pixels.
        if (map == &moved) r.dst = {3, 5};
        // Constant and replicated borders give each destination pixel a value, so a miss is no
        // warning there. The other two borders leave nothing to write.
        const VekStatus status = b == vekBorderConstant || b == vekBorderReplicate ? ok : missed;
        expectStatuses(*map, {{r, status, status}});
      }
}

TEST(WarpInit, ChecksPerspectiveRequestsInOrder) {
  // Sets a border value in each case, so that a constant border cannot fail for want of one and
  // the status depends on the region.
  const auto roi = [](VekImageRect rect, VekBorderMode border = vekBorderUnchanged) {
    return with([=](Request& r) { r.roi = rect; r.border = border; r.borderValue = values; });
  };
  // A region that reaches too far, 2 + 5000 > 640, passes the size query and is clipped by the
  // initialisation with a warning. One that starts at x = 640 holds no pixel and is an error. The
  // region whole with its height set to 5 no longer stands for the full source and is refused as
  // well. Doubles and border 0x10 show two differences from affine warps: doubles are not
  // supported here, and the border is refused by the initialisation, not by the size query.
  expectStatuses(tilted, {
      {with([](Request&) {}), ok, ok},
      {with([](Request& r) { r.type = vekElement64f; }), vekStatusUnsupportedDataType, vekStatusUnsupportedDataType},
      {roi({2, 3, 50, 40}), ok, ok},
      {roi({2, 3, 50, 40}, vekBorderConstant), ok, ok},
      {roi({2, 3, 5000, 40}), ok, vekStatusRegionClippedWarning},
      {roi({640, 3, 5, 40}), vekStatusBadSourceRect, vekStatusBadSourceRect},
      {roi({whole.x, whole.y, whole.width, 5}), vekStatusBadSourceRect, vekStatusBadSourceRect},
      {roi({2, 3, 1, 40}), vekStatusSingularTransform, vekStatusSingularTransform},
      {with([](Request& r) { r.border = 0x10; r.borderValue = values; }), ok, vekStatusBadBorderType},
      {with([](Request& r) { r.src.width = 1; }), vekStatusInvalidSize, vekStatusInvalidSize}});
  expectStatuses(awayTilted, {{with([](Request& r) { r.direction = vekMapSrcToDst; }), missed, missed}});
  // This matrix is invertible, with determinant -1, and is its own inverse. What makes it unusable
  // is the horizon: the divisor 0.01 * x - 1 is zero at x = 100, which lies within both images.
  const Perspective horizon = {{1, 0, 0}, {0, 1, 0}, {0.01, 0, -1}};
  const auto replicated = with([](Request& r) { r.border = vekBorderReplicate; });
  expectStatuses(horizon, {{replicated, vekStatusSingularTransform, vekStatusSingularTransform}});
  // Two rows that are alike but for their shift are no fault where the third is not.
  const Perspective alike = {{1, 1, 0}, {1, 1, 1}, {0.25, 0.75, 1}};
  // The determinant is 0.25 - 0.75 = -0.5, although the upper left two by two part has determinant
  // 0. A check of that part alone would wrongly refuse the matrix.
  expectStatuses(alike, {{with([](Request& r) { r.src = {9, 9}; r.direction = vekMapSrcToDst; }), ok, ok}});
  // The first has a zero last column, the second two equal rows, and the third a NaN, which must
  // not slip through a comparison that is false for it.
  const Perspective singular[] = {{{1, 0, 0}, {0, 1, 0}, {0.01, 0, 0}}, {{1, 2, 0}, {1, 2, 0}, {0, 0, 1}},
                                  {{nan, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  for (const Perspective& bad : singular)
    expectStatuses(bad, {{replicated, vekStatusSingularTransform, vekStatusSingularTransform}});
  // Rows or columns that depend on one another; a quarter turn by small coefficients; and one without the last.
  const Perspective dependent[] = {{{1e-6, 2e-6, 0}, {1e-6, 2e-6, 0}, {0, 0, 1e-6}}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 0}},
                                   {{0.1, 0.7, 0.3}, {0.3, 0.1, 0.9}, {0.2, 0.4, 0.6}},
                                   {{0, 1e-6, 0}, {-1e-6, 0, 1.4e-5}, {0, 0, 1e-6}},
                                   {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}};
  // In the third matrix the last column is three times the first, which rounding may hide, so its
  // computed determinant need not be exactly 0. The quarter turn has determinant 1e-18 and is
  // refused, although the next test accepts the same turn with factor 1e-4 and determinant 1e-12.
  // The last matrix is invertible, with determinant -1, but has 0 as its last coefficient. Both
  // directions are tried so that neither escapes by way of the inverse.
  for (const Perspective& bad : dependent)
    for (const VekTransformDirection direction : {vekMapSrcToDst, vekMapDstToSrc})
      expectStatuses(bad, {{with([=](Request& r) { r.direction = direction; }), vekStatusSingularTransform,
                            vekStatusSingularTransform}});
}

// Most multiples of a matrix are the same transform.
TEST(WarpInit, TakesPerspectivesWithACommonFactor) {
  const auto src = Picture<uint8_t>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 1, 1);
  Picture<uint8_t> expected({15, 20, 0, GuardedMemory::endsAtGuard}, 1);
  // The matrix below gives sx = y and sy = 14 - x once the factor is divided out. So destination
  // (0, 0) shows source (0, 14), and (14, 19) shows (19, 0). Points fall on pixels, which is why
  // the linear result can be compared exactly.
  expected.forEach([&](int x, int y, int, uint8_t& value) { value = src(y, 14 - x); });
  // The determinant is the cube of the factor: 1e-12, -1 and 1e60. The factor -1 also makes the
  // divisor negative throughout, which must not be taken for a point behind the horizon.
  for (const double factor : {1e-4, -1.0, 1e20}) {
    const Perspective turned = {{0, factor, 0}, {-factor, 0, 14 * factor}, {0, 0, factor}};
    const Spec spec({linear, {20, 15}, {15, 20}}, turned);
    Picture<uint8_t> dst({15, 20, 0, GuardedMemory::endsAtGuard}, 1);
    ASSERT_TRUE(spec.sizeStatus == ok && spec.status == ok) << factor;
    ASSERT_EQ(run(true, linear, spec, src, dst), ok);
    ASSERT_EQ(dst, expected) << factor;
  }
}

// As vekiGetPerspectiveTransform gives it where a region's horizon leads through the source's first pixel.
TEST(WarpInit, RefusesPerspectivesWithoutAConstant) {
  // The left side is 16 high and the right side 8, so the divisor doubles from the left to the
  // right of the region. For a region over x = 4 to 8 it is proportional to x, which leaves no
  // constant; for x = 5 to 9 it is proportional to x - 1, which leaves one.
  const Corners to = {{2, 2}, {18, 6}, {18, 14}, {2, 18}};
  for (const int first : {4, 5}) {
    Request r = {linear, {12, 5}, {20, 20}};
    r.roi = {first, 0, 5, 5};
    r.direction = vekMapSrcToDst;
    Perspective map;
    ASSERT_EQ(vekiGetPerspectiveTransform(r.roi, to, map), ok);
    ASSERT_EQ(map[2][2] == 0, first == 4);
    // With first = 5 the horizon at x = 1 still crosses the source, but not the region, and the
    // transform is accepted. With first = 4 the horizon lies outside the region too, yet the zero
    // coefficient alone has the matrix refused.
    const VekStatus status = first == 4 ? vekStatusSingularTransform : ok;
    expectStatuses(map, {{r, status, status}});
  }
}

// Corners of the source on the horizon have no place in the destination.
TEST(WarpInit, RefusesHorizonsThroughACorner) {
  // The divisor 1 - x / 16 is exactly 0 at x = 16, the last column of a source 17 pixels wide.
  // Powers of two keep rounding from moving it off the corner.
  const Perspective horizon = {{1, 0, 0}, {0, 1, 0}, {-0.0625, 0, 1}};
  for (const Method method : {nearest, linear, cubic}) {
    const Request r = {method, {17, 9}, half, vekElement8u, 1, vekBorderUnchanged, nullptr, 0, vekMapSrcToDst};
    expectStatuses(horizon, {{r, vekStatusSingularTransform, vekStatusSingularTransform}});
  }
  double quad[4][2], bound[2][2];
  EXPECT_EQ(vekiGetPerspectiveQuad({0, 0, 17, 9}, quad, horizon), vekStatusSingularTransform);
  // The quadrangle is written even though the call fails. Its second corner is (16, 0), so x is 16
  // / 0 = infinity, while y would be 0 / 0, which is why y is not compared.
  EXPECT_EQ(quad[1][0], INFINITY);
  EXPECT_EQ(vekiGetPerspectiveBound({0, 0, 17, 9}, bound, horizon), vekStatusSingularTransform);
}

// Without a matrix, or without the corners to make one from, the size queries must fail and not
// fall back on some default transform. One variable can take both outputs, as neither is looked
// at.
TEST(WarpInit, RefusesToGuessATransform) {
  int32_t size;
  const VekBorderMode border = vekBorderUnchanged;
  EXPECT_EQ(vekiWarpAffineGetSize(big, half, vekElement8u, nullptr, vekInterpLinear, 0, border, &size, &size),
            vekStatusNullPointer);
  EXPECT_EQ(vekiWarpPerspectiveGetSize(big, whole, half, vekElement8u, nullptr, vekInterpLinear, 0, border, &size,
                                       &size), vekStatusNullPointer);
  EXPECT_EQ(vekiWarpQuadGetSize(big, nullptr, half, nullptr, vekWarpKindAffine, vekElement8u, vekInterpLinear, border,
                                &size, &size), vekStatusNullPointer);
}

// Callers may have stored these sizes or set memory aside by them, so a change in the layout of a
// specification shows up here as a failure even where warps still work.
TEST(WarpInit, ReportsTheSizesThatCallersKnow) {
  const Perspective identity = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const auto sizeOf = [&](VekBorderMode border, Method method) {
    int32_t spec = -1, init = -1;
    EXPECT_EQ(vekiWarpPerspectiveGetSize(big, whole, half, vekElement8u, identity, codes[method], 0, border, &spec,
                                         &init), vekStatusOk);
    EXPECT_EQ(init, 64);
    return spec;
  };
  // The same as 320 + 8 * 240, eight bytes for each destination row. The constant border below
  // adds 24 + 8 * 239 bytes to that, and the cubic method takes eight bytes less than nearest
  // does.
  EXPECT_EQ(sizeOf(vekBorderUnchanged, linear), 328 + 8 * 239);
  EXPECT_EQ(sizeOf(vekBorderConstant, nearest), 328 + 8 * 239 + 24 + 8 * 239);
  EXPECT_EQ(sizeOf(vekBorderConstant, cubic), 328 + 8 * 238 + 24 + 8 * 239);
  int32_t spec = -1, init = -1;
  // A miss is a warning and not an error, so the size is still written. It is 328 bytes, as much
  // as the fixed 320 with a single row of eight.
  EXPECT_EQ(vekiWarpAffineGetSize(big, half, vekElement8u, away, vekInterpLinear, 0, 7, &spec, &init), missed);
  EXPECT_EQ(spec, 328);
  // Only cubic warps that leave the rest unchanged have a second table.
  const Corners all = {{0, 0}, {639, 0}, {639, 479}, {0, 479}};
  const struct {
    VekInterpolationMethod method;
    VekBorderMode border;
    int32_t size;
  } quads[] = {{vekInterpLinear, 7, 320 + 8 * 480}, {vekInterpLinear, 6, 320 + 8 * 480},
               {vekInterpCubic, 6, 320 + 8 * 480}, {vekInterpCubic, 7, 320 + 8 * 478 + 16 + 8 * 480}};
  for (const auto& q : quads) {
    EXPECT_EQ(vekiWarpQuadGetSize(big, all, big, all, vekWarpKindPerspective, vekElement8u, q.method, q.border, &spec,
                                  &init), ok);
    EXPECT_EQ(spec, q.size) << "method " << q.method << ", border " << q.border;
  }
  // A move by whole pixels needs no tables.
  const Affine moves[] = {{{1, 0, 7}, {0, 1, 0}}, {{1, 0, 0}, {0, 1, -3}}};
  // Each breaks one condition of a move by whole pixels: x depends on y, y depends on x, or the
  // shift is half a pixel. Each therefore needs the table for all 240 rows again.
  const Affine shears[] = {{{1, 0.5, 0}, {0, 1, 0}}, {{1, 0, 0}, {0.5, 1, 0}}, {{1, 0, 0.5}, {0, 1, 0}}};
  for (const Affine& m : moves) {
    EXPECT_EQ(vekiWarpAffineGetSize(big, half, vekElement8u, m, vekInterpLinear, 0, 7, &spec, &init), ok);
    EXPECT_EQ(spec, 304);
  }
  for (const Affine& m : shears) {
    EXPECT_EQ(vekiWarpAffineGetSize(big, half, vekElement8u, m, vekInterpLinear, 0, 7, &spec, &init), ok);
    EXPECT_EQ(spec, 328 + 8 * 239);
  }
  // Whole rows of a transform that only scales are a resize, with its tables, unless it also shrinks.
  const Affine wider = {{0.5, 0, 0}, {0, 1.25, 0}};
  // Source rows end at 39, and 1.25 * 31 = 38.75 is still inside while 1.25 * 32 = 40 is not. So
  // 32 of the 90 destination rows are reached, and the table holds just these.
  EXPECT_EQ(vekiWarpAffineGetSize({50, 40}, {99, 90}, vekElement16u, wider, vekInterpLinear, 1, 7, &spec, &init), ok);
  EXPECT_EQ(spec, 320 + 8 * 32);
  // Both factors are below 1, so the picture grows in both directions and the warp becomes a
  // resize. The cubic one needs a larger specification and also more memory during initialisation,
  // 832 bytes against 64.
  const Affine larger = {{0.5, 0, 0}, {0, 0.4, 0}};
  EXPECT_EQ(vekiWarpAffineGetSize({50, 40}, {99, 90}, vekElement16u, larger, vekInterpLinear, 1, 7, &spec, &init), ok);
  EXPECT_EQ(spec, 2992);
  EXPECT_EQ(init, 64);
  EXPECT_EQ(vekiWarpAffineGetSize({50, 40}, {99, 90}, vekElement16u, larger, vekInterpCubic, 1, 7, &spec, &init), ok);
  EXPECT_EQ(spec, 6392);
  EXPECT_EQ(init, 832);
  // Reset so that the last check can tell that neither failing call below writes a size.
  spec = -1;
  // Five doubles a row over 2^27 rows are about 5.4e9 bytes, more than an int32_t can count.
  EXPECT_EQ(vekiWarpAffineGetSize({5, 1 << 27}, half, vekElement64f, halved, vekInterpLinear, 0, 7, &spec, &init),
            vekStatusInvalidSize);
  const Affine tall = {{1, 0, 0}, {0, 99, 0}};
  // This source is small enough, at 5 * 2^27 bytes. It is the destination that is too tall: eight
  // bytes for each of INT_MAX rows would be about 17 GB, which the int32_t size cannot express.
  EXPECT_EQ(vekiWarpAffineGetSize({5, 1 << 27}, {5, INT_MAX}, vekElement8u, tall, vekInterpLinear, 0, 7, &spec, &init),
            vekStatusInvalidSize);
  EXPECT_EQ(spec, -1);
}

// Each side of the picture falls on a row, but for what rounding does.
TEST(WarpInit, IsTheSameInEveryArithmetic) {
  const auto src = Picture<uint16_t>::random({10, 10, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const Request r = {linear, {10, 10}, {20, 20}, vekElement16u, 1, vekBorderUnchanged, nullptr, 0, vekMapSrcToDst};
  // Takes either one matrix or two quadrangles with a kind, and hands them to the fitting
  // constructor of Spec.
  const auto expectSame = [&](const auto&... map) {
    const Spec usual(r, map...);
    ASSERT_GE(usual.sizeStatus, ok);
    const auto picture = [&](const Spec& spec) {
      // Both pictures start from the same random content, so pixels that a warp leaves alone
      // compare equal, and one that is written in just one of the two shows up.
      auto dst = Picture<uint16_t>::random({20, 20, 0, GuardedMemory::endsAtGuard}, 1, 2);
      run(true, linear, spec, src, dst);
      return dst;
    };
    std::vector<std::unique_ptr<Spec>> others;
    // Only the specifications are made in the other arithmetics; they are kept and run afterwards
    // in the usual one. A difference between pictures therefore comes from what the initialisation
    // stored, such as which pixels of a row it counts as inside.
    kit::inEachArithmetic([&] { others.push_back(std::make_unique<Spec>(r, map...)); });
    for (const auto& spec : others) {
      ASSERT_EQ(spec->size(), usual.size());
      ASSERT_EQ(spec->sizeStatus, usual.sizeStatus);
      ASSERT_EQ(spec->status, usual.status);
      ASSERT_EQ(picture(*spec), picture(usual));
    }
  };
  for (const double scale : {0.3, 0.6, 0.7, 0.9})
    for (const double shift : {0.1, 0.3, 0.7, 0.9}) {
      // With scale and shift both 0.3 the last source row, 9, lands on 0.3 * 9 + 0.3 = 3. Rounding
      // may put that just above or below row 3, and so could add or drop a whole row if the
      // initialisation relied on it.
      const Affine affine = {{0.6, 0, 0}, {0, scale, shift}};
      const Perspective perspective = {{0.6, 0, 0}, {0, scale, shift}, {0, 0, 1}};
      const Corners from = {{-1, -1}, {9, -1}, {9, 9}, {-1, 9}};
      const Corners to = {{-1 - shift, 10 * scale}, {9, 10 * shift}, {9, 19}, {-1 - shift, 19}};
      expectSame(affine);
      expectSame(perspective);
      expectSame(from, to, vekWarpKindPerspective);
    }
  const Affine tiny = {{2, 1e-310, 0}, {0, 2, 0}};  // which but for that only scales
  // 1e-310 is smaller than the least normal double, about 2.2e-308. Where such numbers are taken
  // as zero, the matrix would look like a plain scaling and could get other tables and another
  // size.
  expectSame(tiny);
}

TEST(WarpInit, ReportsTheWorkBuffer) {
  const Spec affine(with([](Request&) {}), halved), perspective(with([](Request& r) { r.dst = {100, 50}; }), tilted);
  const Affine larger = {{0.5, 0, 0}, {0, 0.9, 0}};
  const auto scaling = [](Method method) {
    return Request{method, {50, 40}, {99, 90}, vekElement16u, 3, vekBorderUnchanged, nullptr, 0, vekMapDstToSrc};
  };
  const Spec linearScaling(scaling(linear), larger), cubicScaling(scaling(cubic), larger);
  struct Size {
    const Spec& spec;
    VekImageSize tile;
    VekStatus status;
    int32_t bytes;
  };
  // The affine warp needs 64 bytes whatever the tile. The perspective sizes fit 128 bytes plus 512
  // for each started group of four pixels in a row: 640 for 4 pixels, 1152 for 5, and 128 + 25 *
  // 512 = 12928 for a tile of 200 clipped to 100. Its ten rows add nothing.
  for (const Size& s : {Size{affine, half, ok, 64}, {affine, {321, 1}, vekStatusRegionClippedWarning, 64},
                        {affine, {0, 5}, vekStatusEmptyRegionWarning, -1}, {affine, {0, -5}, vekStatusInvalidSize, -1},
                        {linearScaling, {37, 5}, ok, 1152}, {cubicScaling, {37, 5}, ok, 2048},
                        {perspective, {4, 1}, ok, 640}, {perspective, {5, 1}, ok, 1152},
                        {perspective, {200, 10}, vekStatusRegionClippedWarning, 12928}}) {
    // Tiles that are empty or of negative size must leave this value as it is, whether the status
    // is a warning or an error.
    int32_t bytes = -1;
    EXPECT_EQ(vekiWarpGetBufferSize(s.spec.get(), s.tile, &bytes), s.status);
    EXPECT_EQ(bytes, s.bytes);
  }
}

// --- Quadrangles ---

const Corners part = {{2, 2}, {12, 2}, {12, 8}, {2, 8}};

TEST(WarpQuad, MapsOneOntoAnother) {
  const auto src = Picture<uint8_t>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 3, 1);
  for (const VekWarpKind kind : {vekWarpKindAffine, vekWarpKindPerspective})
    for (const Method method : {nearest, linear, cubic}) {
      // The quadrangle moves by (3, -1), so the inverse in the expected picture is (x - 3, y + 1).
      // It reaches down to row 7, but the destination has six rows, which also tests clipping and
      // makes a lower bound for y needless below.
      const Corners to = {{5, 1}, {15, 1}, {15, 7}, {5, 7}};
      const Request r = {method, {20, 15}, {18, 6}, vekElement8u, 3};
      const Spec spec(r, part, to, kind);
      EXPECT_TRUE(spec.sizeStatus == ok && spec.status == ok);
      auto dst = Picture<uint8_t>::random({18, 6, 0, GuardedMemory::endsAtGuard}, 3, 2), expected = dst;
      expected.forEach([&](int x, int y, int c, uint8_t& value) {
        if (x >= 5 && x <= 15 && y >= 1) value = src(x - 3, y + 1, c);
      });
      EXPECT_EQ(run(true, method, spec, src, dst), ok);
      // The cubic family used here smooths, so that only its place can be seen.
      if (method == cubic) {
        // Checks two pixels just beside the quadrangle, one left of it and one above it, which
        // must keep their old values.
        EXPECT_TRUE(dst(4, 3) == expected(4, 3) && dst(15, 0) == expected(15, 0));
      } else {
        ASSERT_EQ(dst, expected) << "method " << method << ", kind " << kind;
      }
    }
}

TEST(WarpQuad, ChecksRequests) {
  const Request r = {linear, {20, 15}, {18, 16}};
  // For quadrangles the size query and the initialisation are expected to agree, so one status
  // stands for both.
  const auto expect = [&](auto change, const Corners& from, const Corners& to, VekWarpKind kind, VekStatus status) {
    Request changed = r;
    change(changed);
    const Spec spec(changed, from, to, kind);
    EXPECT_EQ(spec.sizeStatus, status);
    EXPECT_EQ(spec.status, status);
  };
  const auto same = [](Request&) {};
  // In skewed one corner is at 17 where a parallelogram would have 15. An affine map cannot meet
  // all four corners, hence the warning, while a perspective can. The other lies beyond x = 50,
  // outside source and destination alike, and so serves on either side.
  const Corners skewed = {{5, 1}, {15, 1}, {17, 7}, {5, 7}}, outside = {{50, 1}, {60, 1}, {60, 7}, {50, 7}};
  // Three corners in a line are enough to make it degenerate, although the fourth lies off that
  // line.
  const Corners line = {{0, 0}, {1, 1}, {2, 2}, {0, 5}};
  const Corners besideZero = {{0.3, 1}, {10.3, 0.5}, {10, 6.5}, {0, 7}};  // its last corner maps to 5e-17
  // This is a true parallelogram, its upper and lower sides both being (10, -0.5). Measured
  // relative to the corner's x of 0, an error of 5e-17 would look large, so the check must allow
  // for rounding in another way.
  expect(same, part, besideZero, vekWarpKindAffine, ok);
  expect(same, part, skewed, vekWarpKindAffine, vekStatusNotParallelogramWarning);
  expect(same, part, skewed, vekWarpKindPerspective, ok);
  expect(same, part, outside, vekWarpKindAffine, missed);
  expect(same, outside, part, vekWarpKindPerspective, missed);
  expect(same, part, line, vekWarpKindAffine, vekStatusDegenerateQuad);
  expect(same, line, part, vekWarpKindAffine, vekStatusDegenerateQuad);
  expect(same, part, part, 2, vekStatusUnknownTransformKind);
  // Border 0x16 is accepted with a matrix, as the first test shows, but not with quadrangles.
  expect([](Request& r) { r.border = 0x16; }, part, part, 0, vekStatusBadBorderType);
  expect([](Request& r) { r.type = vekElement64f; }, part, part, vekWarpKindPerspective, vekStatusUnsupportedDataType);
  expect([](Request& r) { r.type = vekElement64f; }, part, part, vekWarpKindAffine, ok);
  // Two faults again: the source size is checked before the degenerate quadrangle.
  expect([](Request& r) { r.src.width = 1; }, part, line, 0, vekStatusInvalidSize);
  // All pixels lie near the source's edge.
  const Corners few = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  expect([](Request& r) { r.method = cubic; r.src = {2, 2}; }, few, part, vekWarpKindPerspective, ok);
}

// Other quadrangles have sharp edges, also those that a cubic warp needs more room for.
TEST(WarpQuad, BlendsTheWholeSourcesEdgeWithTheBackground) {
  Picture<uint8_t> src({30, 30, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int, int, int, uint8_t& value) { value = 200; });
  const Corners to = {{14, 2}, {44, 16}, {30, 46}, {0, 32}};
  const Corners inside = {{4, 5}, {24, 5}, {24, 25}, {4, 25}}, all = {{0, 0}, {29, 0}, {29, 29}, {0, 29}};
  // Differs from the whole source by 1e-14, which is enough to lose the smooth edge: the corners
  // are compared exactly.
  const Corners rounded = {{-1e-14, 0}, {29, 0}, {29 + 1e-14, 29}, {0, 29}};
  const Corners beyond = {{-1, 0}, {29, 0}, {29, 29}, {-1, 29}};
  const auto greyPixels = [&](const Corners& from, Method method, VekWarpKind kind) {
    Picture<uint8_t> dst({50, 50, 0, GuardedMemory::endsAtGuard}, 1);
    dst.forEach([](int, int, int, uint8_t& value) { value = 0; });
    const Spec spec({method, {30, 30}, {50, 50}, vekElement8u, 1, vekBorderUnchanged, nullptr, 1}, from, to, kind);
    EXPECT_EQ(run(true, method, spec, src, dst), ok);
    int count = 0;
    // The source is 200 throughout and the background 0, so a value in between can come only from
    // blending at the edge. A sharp edge leaves none.
    dst.forEach([&](int, int, int, uint8_t& value) { count += value > 0 && value < 200; });
    return count;
  };
  for (const Method method : {nearest, linear, cubic})
    for (const VekWarpKind kind : {vekWarpKindAffine, vekWarpKindPerspective}) {
      const int count = greyPixels(all, method, kind);
      // A square with sides of about 33 pixels has enough edge for more than 80 grey pixels.
      // Nearest blends as linear does, whereas the cubic method keeps its edge sharp even for the
      // whole source.
      EXPECT_TRUE(method == cubic ? count == 0 : count > 80) << count;
      for (const Corners* const from : {&inside, &rounded, &beyond}) EXPECT_EQ(greyPixels(*from, method, kind), 0);
    }
}

TEST(WarpQuad, ReadsNoPixelBesideANarrowSource) {
  // The source is three pixels wide, fewer than the four in a row that a cubic kernel spans, and
  // its memory begins at the guard. The test lies in the warp finishing without touching it, so
  // the values are not compared.
  const auto src = Picture<float>::random({3, 11, 0, GuardedMemory::beginsAtGuard}, 1, 1);
  auto dst = Picture<float>::random({3, 11, 0, GuardedMemory::endsAtGuard}, 1, 2);
  const Corners all = {{0, 0}, {2, 0}, {2, 10}, {0, 10}};
  const Spec spec({cubic, {3, 11}, {3, 11}, vekElement32f}, all, all, vekWarpKindAffine);
  EXPECT_EQ(spec.status, ok);
  EXPECT_EQ(run(false, cubic, spec, src, dst), ok);
}

// --- Operations ---

TEST(WarpOperation, ChecksItsArgumentsInOrder) {
  const auto picture = Picture<uint16_t>::random({20, 20, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const Spec affine({linear, {20, 20}, {20, 20}, vekElement16u}, halved);
  const Spec perspective({linear, {20, 20}, {20, 20}, vekElement16u}, tilted);
  // No source pixel reaches the destination, so that the checks which come before the warning
  // about a miss can be told from those after it.
  const Spec missing({linear, {20, 20}, {20, 20}, vekElement16u, 1, 7, nullptr, 0, vekMapSrcToDst}, away);
  const kit::CallerMemory work(20000);
  // Begins as a copy of the source, so that comparing the two later shows whether the refused,
  // empty and missing calls wrote anything.
  auto dst = picture;
  const auto call = [&](auto warp, const Spec& spec, VekImageSize size, int stride = 40, VekImagePoint at = {0, 0}) {
    return warp(picture.data(), stride, dst.data(), 40, at, size, spec.get(), work.begin());
  };
  const auto linear16u = vekiWarpAffineLinear_16u_C1R, tilted16u = vekiWarpPerspectiveLinear_16u_C1R;
  const auto nearest16u = vekiWarpAffineNearest_16u_C1R, tiltedNearest16u = vekiWarpPerspectiveNearest_16u_C1R;
  // The size is empty here as well, so a null pointer is reported before an empty tile.
  EXPECT_EQ(linear16u(nullptr, 40, dst.data(), 40, {}, {}, affine.get(), work.begin()), vekStatusNullPointer);
  EXPECT_EQ(linear16u(picture.data(), 40, dst.data(), 40, {}, {}, affine.get(), nullptr), vekStatusNullPointer);
  // The specification was made for linear, so these calls also show where the mismatch ranks. An
  // empty tile comes before it, and for affine warps the mismatch comes before a negative size.
  // Perspective warps check the negative size first.
  EXPECT_EQ(call(nearest16u, affine, {0, 5}), vekStatusEmptyRegionWarning);
  EXPECT_EQ(call(nearest16u, affine, {0, -5}), vekStatusSpecMismatch);
  EXPECT_EQ(call(tiltedNearest16u, affine, {0, -5}), vekStatusInvalidSize);
  EXPECT_EQ(call(tiltedNearest16u, affine, {5, 0}), vekStatusEmptyRegionWarning);
  EXPECT_EQ(call(linear16u, affine, {-3, 0}), vekStatusInvalidSize);
  EXPECT_EQ(call(linear16u, perspective, {5, 5}), vekStatusSpecMismatch);
  EXPECT_EQ(vekiWarpAffineLinear_16s_C1R((int16_t*)picture.data(), 40, (int16_t*)dst.data(), 40, {}, {5, 5},
                                         affine.get(), work.begin()), vekStatusSpecMismatch);
  // A stride of 41 bytes is no multiple of a two byte pixel, and this is reported before the bad
  // offset. With the stride put right, the next call reports the offset.
  EXPECT_EQ(call(linear16u, affine, {5, 5}, 41, {-1, 0}), vekStatusInvalidStep);
  EXPECT_EQ(call(linear16u, affine, {5, 5}, 40, {-1, 0}), vekStatusNotWithinLimits);
  // The offset 20 is just past the last column, and that error outranks the miss. Below, a tile 50
  // wide reports the miss and not that it was clipped.
  EXPECT_EQ(call(linear16u, missing, {5, 5}, 40, {20, 0}), vekStatusNotWithinLimits);
  EXPECT_EQ(call(linear16u, missing, {50, 5}), missed);
  EXPECT_EQ(dst, picture);
  EXPECT_EQ(call(linear16u, affine, {50, 20}), vekStatusRegionClippedWarning);
  // Perspective functions also run affine specifications of the same method and type. The reverse
  // is refused above as a mismatch.
  EXPECT_EQ(call(tilted16u, affine, {20, 50}), vekStatusRegionClippedWarning);
  EXPECT_EQ(call(tilted16u, perspective, {20, 20}), ok);
}

TEST(WarpOperation, MakesTilesThatTellWhatTheyMiss) {
  // The source covers the destination's left half.
  const auto src = Picture<uint8_t>::random({21, 19, 0, GuardedMemory::endsAtGuard}, 3, 1);
  // These coefficients are all multiples of 1 / 128, so the coordinates are exact and a tile's
  // offset brings in no rounding. That is why tiles can be required to equal the full picture. At
  // x = 30 the source x is at least 29.1, past its last column 20, so the last tile misses.
  const Affine turned = {{0.9375, 0.25, 1.0078125}, {-0.125, 1, 2.0234375}};
  for (const Method method : {nearest, linear, cubic}) {
    const Spec spec({method, {21, 19}, {50, 17}, vekElement8u, 3}, turned);
    const auto old = Picture<uint8_t>::random({50, 17, 0, GuardedMemory::endsAtGuard}, 3, 2);
    auto all = old, tiles = old;
    const auto warp = [&](Picture<uint8_t>& dst, VekImageRect tile) {
      // The destination pointer is that of the tile's first pixel, while the tile's place is
      // passed separately to find the source points. Giving the picture's first pixel here would
      // shift the tile.
      return run<uint8_t>(false, method, 3, spec, src.data(), src.stride(), dst.data(tile.x, tile.y), dst.stride(),
                          tile);
    };
    EXPECT_EQ(warp(all, {0, 0, 50, 17}), ok);
    EXPECT_EQ(warp(tiles, {0, 0, 13, 9}), ok);
    EXPECT_EQ(warp(tiles, {0, 9, 13, 8}), ok);
    EXPECT_EQ(warp(tiles, {13, 0, 17, 17}), ok);
    EXPECT_EQ(warp(tiles, {30, 0, 90, 17}), missed);
    EXPECT_EQ(tiles, all);
  }
}

TEST(WarpOperation, CopiesWhereTheSourceIsMovedByWholePixels) {
  // Each value needs converting to a byte: 300 is cut to 255, 7.5 is rounded to 8, and -1 is cut
  // to 0.
  const double value[] = {300, 7.5, -1};
  const auto src = Picture<uint8_t>::random({9, 6, 0, GuardedMemory::endsAtGuard}, 3, 1);
  for (const VekBorderMode border : {vekBorderConstant, vekBorderReplicate, vekBorderUnchanged})
    for (const auto& [dx, dy] : {std::pair{3, -2}, {-4, 3}, {-30, 1}, {1, 30}}) {
      // The matrix leads from destination to source, so it holds the opposite of the move.
      const Affine map = {{1, 0, -(double)dx}, {0, 1, -(double)dy}};
      const Spec spec({linear, {9, 6}, {14, 11}, vekElement8u, 3, border, value}, map);
      for (const VekImageRect tile : {VekImageRect{0, 0, 14, 11}, {0, 0, 4, 3}, {11, 8, 3, 3}}) {
        auto dst = Picture<uint8_t>::random({tile.width, tile.height, 5, GuardedMemory::beginsAtGuard}, 3, 2);
        auto expected = dst;
        // Filling borders always have something to write. For the unchanged border a single inside
        // pixel decides: moved by (3, -2), the tile at (11, 8) begins at source (8, 10), below the
        // last row 5, and so misses although the whole picture does not.
        bool covers = border != vekBorderUnchanged;
        expected.forEach([&, dx = dx, dy = dy](int i, int j, int c, uint8_t& result) {
          const int x = tile.x + i - dx, y = tile.y + j - dy, cx = std::clamp(x, 0, 8), cy = std::clamp(y, 0, 5);
          const bool isInside = x == cx && y == cy;
          covers |= isInside;
          if (isInside || border == vekBorderReplicate) result = src(cx, cy, c);
          else if (border == vekBorderConstant) result = c == 0 ? 255 : c == 1 ? 8 : 0;
        });
        EXPECT_EQ(run<uint8_t>(false, linear, 3, spec, src.data(), src.stride(), dst.data(), dst.stride(), tile),
                  covers ? ok : missed);
        ASSERT_EQ(dst, expected) << "border " << border << ", moved by " << dx << ", " << dy;
      }
    }

  // Cubic methods that smooth do so here too.
  Picture<uint8_t> point({9, 6, 0, GuardedMemory::endsAtGuard}, 1), dst = point;
  point.forEach([](int x, int y, int, uint8_t& value) { value = x == 4 && y == 3 ? 200 : 0; });
  EXPECT_EQ(run(false, cubic, Spec({cubic, {9, 6}, {9, 6}}, Affine{{1, 0, 1}, {0, 1, -1}}), point, dst), ok);
  // The bright pixel (4, 3) shows at (3, 4). At a pixel's own place this cubic family weighs it by
  // 1 - B / 3 in each direction, hence the square. A plain copy would give 200.
  EXPECT_EQ(dst(3, 4), std::lround(200 * std::pow(1 - cubicB / 3, 2)));
}

TEST(WarpOperation, WarpsARegionOfTheSource) {
  const auto src = Picture<float>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const Perspective identity = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const double value[] = {5};
  // The last reaches beyond the source, which only the initialisation tells.
  for (const VekImageRect roi : {VekImageRect{3, 4, 8, 5}, {12, 4, 50, 50}})
    for (const Method method : {nearest, linear})
      for (const VekBorderMode border : {vekBorderConstant, vekBorderReplicate, vekBorderUnchanged}) {
        Request r = {method, {20, 15}, {20, 15}, vekElement32f, 1, border, value};
        r.roi = roi;
        const Spec spec(r, identity);
        auto dst = Picture<float>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 1, 2), expected = dst;
        // With a region, pixels outside it keep their old values under each of the three borders,
        // constant and replicated included.
        expected.forEach([&](int x, int y, int, float& v) {
          if (x >= roi.x && x < roi.x + roi.width && y >= roi.y && y < roi.y + roi.height) v = src(x, y);
        });
        // The source pointer must be that of the region's first pixel and not of the whole
        // picture's.
        EXPECT_EQ(run<float>(true, method, 1, spec, src.data(roi.x, roi.y), src.stride(), dst.data(), dst.stride(),
                             {0, 0, 20, 15}), ok);
        expected.forEach([&](int x, int y, int, float& v) { EXPECT_NEAR(dst(x, y), v, 1e-3) << x << ", " << y; });
      }
}

// Weights of points on pixels are those of three pixels in a row; beside the source, its last one stands for others.
TEST(WarpOperation, ReadsBesideARegionOfTheSource) {
  const auto src = Picture<float>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const Perspective identity = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // Four regions touch one side of the source each, and the last touches none. Cubic neighbours
  // are taken from the source beyond the region, so the expected values are clamped to 0..19 and
  // 0..14 and not to the region.
  for (const VekImageRect roi : {VekImageRect{0, 3, 8, 5}, {4, 0, 8, 5}, {12, 3, 8, 5}, {4, 10, 8, 5}, {4, 3, 8, 5}}) {
    Request r = {cubic, {20, 15}, {20, 15}, vekElement32f};
    r.roi = roi;
    auto dst = Picture<float>::random({20, 15, 0, GuardedMemory::endsAtGuard}, 1, 2), expected = dst;
    expected.forEach([&](int x, int y, int, float& v) {
      if (x < roi.x || x >= roi.x + roi.width || y < roi.y || y >= roi.y + roi.height) return;
      v = 0;
      // The weights in one direction are B / 6, 1 - B / 3 and B / 6. They add up to 1, so the nine
      // products do too.
      for (const int i : {-1, 0, 1})
        for (const int k : {-1, 0, 1})
          v += src(std::clamp(x + i, 0, 19), std::clamp(y + k, 0, 14)) *
               (float)((i ? cubicB / 6 : 1 - cubicB / 3) * (k ? cubicB / 6 : 1 - cubicB / 3));
    });
    EXPECT_EQ(run<float>(true, cubic, 1, Spec(r, identity), src.data(roi.x, roi.y), src.stride(), dst.data(),
                         dst.stride(), {0, 0, 20, 15}), ok);
    expected.forEach([&](int x, int y, int, float& v) { ASSERT_NEAR(dst(x, y), v, 1e-2) << x << ", " << y; });
  }
}

// A point between two pixels by what its sums have lost: these differ for one channel of doubles.
TEST(WarpOperation, SumsUpPointsAsTheirTypeDoes) {
  // For x = 3 the point is 0.7 * 3 + 0.4 = 2.5, halfway between two pixels, so the last bit of the
  // sum decides whether nearest takes 2 or 3. As each pixel holds its column, the result tells
  // which one was read.
  const auto lastOf = [&]<class T>(T, int channels) {
    const auto edge = GuardedMemory::endsAtGuard;
    Picture<T> src({8, 2, 0, edge}, channels), dst({4, 1, 0, edge}, channels);
    src.forEach([](int x, int, int, T& value) { value = (T)x; });
    const Spec spec({nearest, {8, 2}, {4, 1}, kit::elementType<T>, channels}, Affine{{0.7, 0, 0.4}, {0, 1, 0}});
    EXPECT_EQ(run(false, nearest, spec, src, dst), ok);
    return (int)dst(3, 0);
  };
  EXPECT_EQ(lastOf(double(), 1), 2);
  EXPECT_EQ(lastOf(double(), 3), 3);
  EXPECT_EQ(lastOf(float(), 1), 3);
  // Between pixels that are their places, a point shows itself.
  Picture<double> src({8, 2, 0, GuardedMemory::endsAtGuard}, 1), dst({5, 1, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int x, int, int, double& value) { value = x; });
  const Spec spec({linear, {8, 2}, {5, 1}, vekElement64f}, Affine{{0.7, 0, 0.1}, {0, 1, 0}});
  EXPECT_EQ(run(false, linear, spec, src, dst), ok);
  // Linear interpolation on a ramp returns the coordinate itself, down to its last bit. Pixel 4 is
  // reached from 0.1 in two steps of 1.4, two pixels at a time, and the check below makes sure
  // that four single steps would be told apart.
  EXPECT_EQ(dst(4, 0), (0.1 + 1.4) + 1.4);
  EXPECT_NE(dst(4, 0), (((0.1 + 0.7) + 0.7) + 0.7) + 0.7);
}

// A point's place shows in a picture whose values are its coordinates.
TEST(WarpOperation, FollowsThePerspective) {
  // Channel 0 holds x, channel 1 holds y, and channel 2 holds 1, which marks the destination
  // pixels that were written at all.
  Picture<float> src({200, 160, 0, GuardedMemory::endsAtGuard}, 3);
  src.forEach([](int x, int y, int c, float& value) { value = (float)(c == 0 ? x : c == 1 ? y : 1); });
  const Perspective map = {{0.9, 0.1, 5}, {0.2, 1.1, -3}, {0.001, 0.002, 1}};
  for (const Method method : {linear, cubic}) {
    const Spec spec({method, {200, 160}, {150, 120}, vekElement32f, 3}, map);
    Picture<float> dst({150, 120, 0, GuardedMemory::endsAtGuard}, 3);
    dst.forEach([](int, int, int, float& value) { value = 0; });
    EXPECT_EQ(run(true, method, spec, src, dst), ok);
    for (int y = 0; y < 120; ++y)
      for (int x = 0; x < 150; ++x) {
        const double w = 0.001 * x + 0.002 * y + 1, sx = (0.9 * x + 0.1 * y + 5) / w, sy = (0.2 * x + 1.1 * y - 3) / w;
        // Keeps a pixel away from the source's edge, where the cubic kernel lacks neighbours and
        // no longer reproduces the ramp. Points between this band and the outside are not checked.
        const bool isInside = sx > 1 && sy > 1 && sx < 198 && sy < 158;
        const bool isOutside = sx < 0 || sy < 0 || sx > 199 || sy > 159;
        if (isOutside) { EXPECT_EQ(dst(x, y, 2), 0); }
        if (!isInside) continue;
        EXPECT_NEAR(dst(x, y, 0), sx, 1e-3);
        EXPECT_NEAR(dst(x, y, 1), sy, 1e-3);
      }
  }
}

TEST(WarpOperation, BlendsTheEdgeWithTheBackground) {
  // A white picture, turned, on black: the edge is grey, and nothing else is.
  Picture<uint8_t> src({30, 30, 0, GuardedMemory::endsAtGuard}, 1);
  src.forEach([](int, int, int, uint8_t& value) { value = 200; });
  const Affine turned = {{0.8, 0.6, -20}, {-0.6, 0.8, 4}};
  for (const bool isPerspective : {false, true}) {
    const Request r = {linear, {30, 30}, {60, 60}, vekElement8u, 1, vekBorderUnchanged, nullptr, 1};
    const Perspective same = {{0.8, 0.6, -20}, {-0.6, 0.8, 4}, {0, 0, 1}};
    const Spec spec = isPerspective ? Spec(r, same) : Spec(r, turned);
    Picture<uint8_t> dst({60, 60, 0, GuardedMemory::endsAtGuard}, 1);
    dst.forEach([](int, int, int, uint8_t& value) { value = 0; });
    EXPECT_EQ(run(isPerspective, linear, spec, src, dst), ok);
    int grey = 0;
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 60; ++x) {
        const double sx = 0.8 * x + 0.6 * y - 20, sy = -0.6 * x + 0.8 * y + 4;
        // How far the point lies beyond the nearest source edge, in source pixels; negative
        // inside. With sx = 31 and sy = 10 it is 31 - 29 = 2.
        const double beyond = std::max({-sx, -sy, sx - 29, sy - 29});
        const int value = dst(x, y);
        grey += value > 0 && value < 200;
        // Points within 1e-9 of the edge are left out, since rounding may put them on either side
        // of it.
        if (beyond < -1e-9) { EXPECT_EQ(value, 200) << x << ", " << y; }
        if (beyond > 1) { EXPECT_EQ(value, 0) << x << ", " << y; }
        // Across a flat edge a pixel lies 1 / 0.8 of its distance from the edge.
        if (value > 0 && value < 200) { EXPECT_NEAR(value, 200 * (1 - beyond / 0.8), 1.5) << x << ", " << y; }
      }
    EXPECT_GT(grey, 60);
  }
}

// Whatever the matrix, no pixel beside the images is touched.
TEST(WarpOperation, StaysInsideItsImages) {
  const auto src = Picture<uint8_t>::random({20, 15, 0, GuardedMemory::beginsAtGuard}, 1, 1);
  // The warp writes 64 by 64 pixels from (3, 3), which leaves a frame three pixels wide on each
  // side to show stray writes.
  const auto before = Picture<uint8_t>::random({70, 70, 0, GuardedMemory::endsAtGuard}, 1, 2);
  auto dst = before, expected = before;
  const double value[] = {9};
  const Affine affine[] = {{{1e-14, 0.5, 0}, {-0.5, 1e-14, 0}}, {{1e15, 0.3, 1e9}, {0.1, 1e15, -1e17}},
                           {{3e9, 1, 7}, {1, 5e-9, 2}}, {{1e-9, 1e-9, 5}, {0, 1e-9, 5}}};
  // Each has a horizon within the destination when read from it: the divisor is zero at x = 20 in
  // the first row, along y = x + 2, and at x = 32. Source coordinates near there grow beyond
  // bounds.
  const Perspective perspective[] = {{{1, 0, 10}, {0, 1, 0}, {-0.05, -0.03, 1}}, {{1, 0, 0}, {0, 1, 0}, {0.5, -0.5, 1}},
                                     {{1, 0, 0}, {0, 1, 0}, {-0.03125, 0, 1}}};
  for (const Method method : {nearest, linear, cubic})
    for (const VekBorderMode border : {vekBorderConstant, vekBorderReplicate, vekBorderUnchanged})
      for (const VekTransformDirection direction : {vekMapSrcToDst, vekMapDstToSrc}) {
        // The edge is smoothed only with border 7, because smoothing together with a replicated
        // border is refused, which would leave those cases untested.
        const Request r = {method, {20, 15}, {64, 64}, vekElement8u, 1, border, value, border == 7, direction};
        const auto expectSafe = [&](const Spec& spec, bool isPerspective) {
          // Some of these matrices are refused or miss the source, and then there is nothing to
          // run.
          if (spec.status != ok) return;
          run<uint8_t>(isPerspective, method, 1, spec, src.data(), src.stride(), dst.data(3, 3), dst.stride(),
                       {0, 0, 64, 64});
        };
        for (const Affine& m : affine) expectSafe(Spec(r, m), false);
        for (const Perspective& m : perspective) expectSafe(Spec(r, m), true);
      }
  // Whatever was written inside the frame is taken as it is, so the comparison covers the frame
  // alone.
  expected.forEach([&](int x, int y, int, uint8_t& value) {
    if (x >= 3 && y >= 3 && x < 67 && y < 67) value = dst(x, y);
  });
  EXPECT_EQ(dst, expected);
}

}  // namespace
