/*
 * Checks the decimating filters and the deinterlacing filter on pictures of bytes. For decimation,
 * a single bright pixel pins the weights, and a random picture is filtered lying and standing, so
 * that the row filter and the column filter have to agree. For deinterlacing, the expected picture
 * is worked out pixel by pixel from a plain formula. Refusals are provoked by calls with several
 * faults, which shows the order of the checks.
 */
#include <algorithm>

#include "kit/picture.h"
#include "vek/video.h"

namespace {

// Of a group of from pixels, to are kept.
const struct { VekDecimationRatio ratio; int from, to; } ratios[] = {
    {vekKeepHalf, 2, 1}, {vekKeepThreeFifths, 5, 3}, {vekKeepTwoThirds, 3, 2}, {vekKeepSevenTenths, 10, 7},
    {vekKeepThreeQuarters, 4, 3}};

// One bright pixel in a dark row shows every weight: a whole group of them passes the filters' taps.
TEST(Decimate, SpreadsAPixelByTheFilter) {
  // Four pixels lie before and four behind the 24 that are filtered. The bright one is number 10
  // of those, so at half the length it shows around result 5 of 12.
  uint8_t row[32] = {}, rows[12], columns[12];
  row[4 + 10] = 255;
  const std::vector<uint8_t> expected = {0, 0, 0, 0, 33, 114, 0, 2, 0, 0, 0, 0};
  EXPECT_EQ(vekiDecimateFilterRow_8u_C1R(row + 4, 32, {24, 1}, rows, 12, vekKeepHalf), vekStatusOk);
  EXPECT_EQ(std::vector(rows, rows + 12), expected);
  EXPECT_EQ(vekiDecimateFilterColumn_8u_C1R(row + 4, 1, {1, 24}, columns, 1, vekKeepHalf), vekStatusOk);
  EXPECT_EQ(std::vector(columns, columns + 12), expected);
}

// Flat images stay flat, and rows give what columns give. Up to four pixels before and behind are in memory.
TEST(Decimate, RowsAndColumnsAreAlike) {
  for (const auto& r : ratios)
    for (const int length : {1, 9, 10, 47, 64})
      for (const int lines : {1, 7, 16, 33}) {
        // Whole groups count: 47 pixels at 10 to 7 give 4 * 7 = 28. A single pixel gives none,
        // which is why the row filter's step is raised to at least 1.
        const int kept = length / r.from * r.to;
        const auto lying = kit::Picture<uint8_t>::random({length + 8, lines, 3, kit::GuardedMemory::endsAtGuard}, 1, 1);
        kit::Picture<uint8_t> standing({lines, length + 8, 1, kit::GuardedMemory::endsAtGuard}, 1);
        standing.forEach([&](int x, int y, int, uint8_t& value) { value = lying(y, x); });
        // The extra byte at the end keeps its 9 unless a filter writes too far.
        std::vector<uint8_t> rows(kept * lines + 1, 9), columns(kept * lines + 1, 9);
        ASSERT_EQ(vekiDecimateFilterRow_8u_C1R(lying.data(4, 0), lying.stride(), {length, lines}, rows.data(),
                                               std::max(kept, 1), r.ratio), vekStatusOk);
        ASSERT_EQ(vekiDecimateFilterColumn_8u_C1R(standing.data(0, 4), standing.stride(), {lines, length},
                                                  columns.data(), lines, r.ratio), vekStatusOk);
        for (int x = 0; x < kept; ++x)
          for (int y = 0; y < lines; ++y)
            ASSERT_EQ(rows[y * kept + x], columns[x * lines + y])
                << r.ratio << ", " << length << ", at " << x << " " << y;
        EXPECT_EQ(rows.back(), 9);
        EXPECT_EQ(columns.back(), 9);

        const std::vector<uint8_t> flat(length + 8, 201);
        ASSERT_EQ(vekiDecimateFilterRow_8u_C1R(flat.data() + 4, 100, {length, 1}, rows.data(), 100, r.ratio),
                  vekStatusOk);
        for (int x = 0; x < kept; ++x) ASSERT_EQ(rows[x], 201) << r.ratio;
      }
}

TEST(Decimate, RefusesInOrder) {
  uint8_t pixel = 0;
  // Pointer, step, size and ratio are wrong at once here. The next three calls mend one fault
  // after another, and the last tries a negative ratio.
  EXPECT_EQ(vekiDecimateFilterRow_8u_C1R(&pixel, 0, {0, 1}, nullptr, 1, 5), vekStatusNullPointer);
  EXPECT_EQ(vekiDecimateFilterRow_8u_C1R(&pixel, 0, {0, 1}, &pixel, 1, 5), vekStatusInvalidStep);
  EXPECT_EQ(vekiDecimateFilterColumn_8u_C1R(&pixel, 1, {0, 1}, &pixel, 1, 5), vekStatusInvalidSize);
  EXPECT_EQ(vekiDecimateFilterColumn_8u_C1R(&pixel, 1, {1, 1}, &pixel, 1, 5), vekStatusBadDecimation);
  EXPECT_EQ(vekiDecimateFilterColumn_8u_C1R(&pixel, 1, {1, 1}, &pixel, 1, -1), vekStatusBadDecimation);
}

TEST(Deinterlace, BlendsTheFields) {
  for (const int threshold : {0, 300, 65535})
    for (const int height : {8, 10, 24})
      for (const int width : {1, 15, 16, 50}) {
        const kit::Shape shape = {width, height, 3, kit::GuardedMemory::endsAtGuard};
        const auto src = kit::Picture<uint8_t>::random(shape, 1, 1);
        auto dst = kit::Picture<uint8_t>::random(shape, 1, 2), expected = dst;
        ASSERT_EQ(vekiDeinterlaceFilterCAVT_8u_C1R(src.data(), src.stride(), dst.data(), dst.stride(),
                                                   (uint16_t)threshold, shape.size()), vekStatusOk);
        expected.forEach([&](int x, int y, int, uint8_t& value) {
          // Brings a row from outside back in steps of two, so that it stays in its own field: at
          // height 8, row 9 becomes 7 and row -1 becomes 1.
          const auto r = [&](int i) {
            while (i < 0) i += 2;
            while (i >= height) i -= 2;
            return (int)src(x, i);
          };
          const int detail = 8 * r(y) - 4 * r(y - 2) - 4 * r(y + 2);
          // The neighbours weigh 1 + 7 + 7 + 1 = 16 and detail is 0 on a flat picture, so flat
          // stays flat. A row of 100 amid dark ones, away from top and bottom, has detail 800 and
          // blends to (800 + 8) >> 4 = 50.
          int blend = (r(y - 3) + 7 * r(y - 1) + 7 * r(y + 1) + r(y + 3) + detail + 8) >> 4;
          // Weak detail may not leave the range of the two rows beside it. As |detail| is at most
          // 8 * 255 = 2040, threshold 65535 clamps everywhere and 0 nowhere.
          if (std::abs(detail) < threshold)
            blend = std::clamp(blend, std::min(r(y - 1), r(y + 1)), std::max(r(y - 1), r(y + 1)));
          value = y % 2 == 0 ? src(x, y) : (uint8_t)std::clamp(blend, 0, 255);
        });
        ASSERT_EQ(dst, expected) << shape << ", " << threshold;
      }
  uint8_t pixels[80] = {};
  EXPECT_EQ(vekiDeinterlaceFilterCAVT_8u_C1R(pixels, 1, nullptr, 1, 0, {1, 9}), vekStatusNullPointer);
  for (const int height : {6, 7, 9})
    EXPECT_EQ(vekiDeinterlaceFilterCAVT_8u_C1R(pixels, 1, pixels + 40, 1, 0, {1, height}), vekStatusInvalidSize);
}

}  // namespace
