// The points of a row, as sums that grow from column to column.
#include "warp/points.h"

#include <gtest/gtest.h>

#include <bit>
#include <vector>

namespace {

using namespace vek;

const Transform map = {{{0.1, 0.7, 3.3}, {-0.3, 0.9, 5.1}, {0.003, 0.001, 1.7}}};

// Takes the run by value, so the caller's stays at its start. The blocks are joined in order,
// which hides where one ends and the next begins.
std::vector<double> columnsOf(PointRun run) {
  std::vector<double> x;
  while (run.left() > 0) {
    PointBlock block;
    const int count = run.next(block);
    x.insert(x.end(), block.x, block.x + count);
  }
  return x;
}

TEST(WarpPoints, GrowByStepsOfTheirKind) {
  const RowPoint row(map, 3);
  // The run starts at column 5 with a shift of 0.5. The brackets repeat the order of the
  // additions, as the columns are compared exactly.
  const double c = 0.1, first = (5 * c + row.x) + 0.5;
  for (const int count : {1, 2, 3, 4, 7, 64, 67, 131}) {
    for (const Steps steps : {Steps::ones, Steps::pairs, Steps::fours, Steps::foursFromFirst}) {
      std::vector<double> x = {first, first + c, first + (c + c)};
      // The fourth column is either three steps from the first or two steps from the second, which
      // can differ in the last bit.
      x.push_back(steps == Steps::foursFromFirst ? first + (c + (c + c)) : x[1] + (c + c));
      if (steps == Steps::ones) x[2] = x[1] + c, x[3] = x[2] + c;
      for (int i = 4; i < count; ++i) {
        // Where three columns are left over, the last grows from the second before it even in
        // fours. With 7 columns, column 6 comes from column 4.
        const bool isThirdLeft = count % 4 == 3 && i == count - 1;
        x.push_back(steps == Steps::ones                     ? x[i - 1] + c
                    : steps == Steps::pairs || isThirdLeft ? x[i - 2] + (c + c)
                                                             : x[i - 4] + 4 * c);
      }
      // Four columns were put in whatever the count; shorter rows are cut here.
      x.resize(count);
      PointRun run;
      run.startAffine(map, row, 5, count, steps, 0.5);
      EXPECT_EQ(columnsOf(run), x) << count << " columns, steps " << (int)steps;
    }
  }
}

// Some come one by one, then fours, then the rest one by one.
TEST(WarpPoints, GrowByFoursInTheMiddle) {
  const RowPoint row(map, 3);
  const double c = 0.1, first = 5 * c + row.x;
  for (const int count : {1, 3, 4, 5, 6, 7, 64, 65, 66, 67, 131}) {
    // Six columns give 2 single ones and a four; seven give 1, a four and 2 more. Five would need
    // 3 + 4, so all of them stay single.
    const int before = count % 4 == 0 ? 0 : 4 - count % 4;
    std::vector<double> x;
    double single = first;
    const auto addSingles = [&](int end) {
      for (; (int)x.size() < end; single += c) x.push_back(single);
    };
    if (count >= before + 4) {
      addSingles(before);
      // The third column has a product of its own instead of two steps added to the first.
      const double third = first + (before + 2) * c, four = first + before * c;
      x.insert(x.end(), {four, four + c, third, third + c});
      // The single sum moves on by four steps with each four, so the columns after the middle
      // continue it and not the last four.
      for (single += 4 * c; (int)x.size() + 4 <= count; single += 4 * c)
        for (int i = 0; i < 4; ++i) x.push_back(x[x.size() - 4] + 4 * c);
    }
    addSingles(count);
    PointRun run;
    run.startAffine(map, row, 5, count, Steps::foursInMiddle, 0);
    EXPECT_EQ(columnsOf(run), x) << count << " columns";
  }
}

TEST(WarpPoints, ShareDivisionsInTheMiddleOfARow) {
  RowPoint row(map, 3);
  row.advance(map);
  // Advancing adds a step to the sum, which need not equal 3.3 + 4 * 0.7 in the last bit.
  EXPECT_EQ(row.x, (3.3 + 3 * 0.7) + 0.7);
  EXPECT_EQ(row.w[0], (1.7 + 3 * 0.001) + 0.001);
  for (const int n : {1, 2, 3, 4, 5, 8, 9, 12, 13, 64, 67, 200}) {
    // Start of the last group of four, which may be incomplete: 12 for 13 columns, but 8 for 12.
    const int k = (n - 1) / 4 * 4;
    const auto sums = [=](double first, double second, double step) {
      std::vector<double> q = {first, second};
      for (int j = 2; j < n; ++j) q.push_back(j < 4 || j > k + 1 ? q[j - 2] + 2 * step : q[j - 4] + 4 * step);
      return q;
    };
    const double first = row.x + 5 * 0.1, d = 0.003;
    const auto x = sums(first, first + 0.1, 0.1), w = sums(row.w[0] + 5 * d, row.w[1] + 5 * d, d);
    std::vector<double> expected;
    for (int j = 0; j < n; ++j) {
      // Columns 4 and 6 share one division, as do 5 and 7: each reciprocal is the other
      // denominator times that of their product. The first four columns and those from k on divide
      // by themselves, so up to 8 columns nothing is shared.
      const double reciprocal = j >= 4 && j < k ? w[j ^ 2] * (1 / (w[j] * w[j ^ 2])) : 1 / w[j];
      expected.push_back(reciprocal * x[j]);
    }
    PointRun run;
    run.startPerspective(map, row, 5, n, 0);
    EXPECT_EQ(columnsOf(run), expected) << n << " columns";
  }
}

// Where rows share a coordinate, they have the points that each has by itself, whatever the denominator.
TEST(WarpPoints, AreTheSameInBands) {
  // In the first transform x depends on the column alone, in the second on the row alone. The
  // denominator is 3.1 throughout.
  for (const Transform& upright : {Transform{{{0.7, 0, 0.3}, {0, 0.9, 5.1}, {0, 0, 3.1}}},
                                   Transform{{{0, 0.7, 0.3}, {0.9, 0, 5.1}, {0, 0, 3.1}}}})
    for (const int count : {16, 64, 67, 200}) {
      PointRun alone[3], inBand[3];
      RowPoint row(upright, 3);
      for (int i = 0; i < 3; ++i, row.advance(upright)) {
        alone[i].startPerspective(upright, row, 5, count, 0.5);
        // Copied before either run moves, so both begin at the same point.
        inBand[i] = alone[i];
      }
      BandPoints band;
      // The three rows are equally long and take one block each in turn, so the first tells when
      // all are done. The band's block must be compared at once, as the next row uses the same
      // one.
      while (alone[0].left() > 0)
        for (int i = 0; i < 3; ++i) {
          PointBlock block;
          const int n = alone[i].next(block);
          ASSERT_EQ(band.next(inBand[i]), n);
          for (int k = 0; k < n; ++k) {
            ASSERT_EQ(band.block.x[k], block.x[k]) << count << " columns, row " << i;
            ASSERT_EQ(band.block.y[k], block.y[k]) << count << " columns, row " << i;
          }
        }
    }
}

TEST(WarpPoints, AreFiniteByTheirBits) {
  // Two NaNs, one signalling and one quiet with its sign set, then infinity and the largest finite
  // double, which alone must pass.
  const uint64_t bits[] = {0x7FF0000000000001, 0xFFF8000000000000, 0x7FF0000000000000, 0x7FEFFFFFFFFFFFFF};
  for (const uint64_t x : bits) EXPECT_EQ(isFinite64f(std::bit_cast<double>(x)), x == bits[3]) << x;
}

}  // namespace
