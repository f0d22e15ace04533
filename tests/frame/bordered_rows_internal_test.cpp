/*
 * Runs BorderedRows over small images with many reaches, border modes and sets of sides, and
 * compares the rows it hands out with a picture that has the expected border. One test overwrites
 * the image while the window moves down, as a filter would; the other holds a few columns at a
 * time. Work memory has the exact size and ends at a guard.
 */
#include "frame/bordered_rows.h"

#include "kit/bordered_picture.h"

namespace {

using namespace vek;
using kit::GuardedMemory;
using Source = kit::BorderedPicture<uint16_t>;

// Calls f(source, reach, mode) for images smaller and larger than the window, and every set of sides in memory.
template <class F>
void forEachBorder(F f) {
  const Reach reaches[] = {{0, 0, 0, 0}, {1, 1, 1, 1}, {2, 2, 2, 2}, {0, 4, 0, 4},
                           {6, 0, 6, 0}, {0, 0, 1, 1}, {3, 4, 4, 5}};
  int i = 0;
  for (const Reach& r : reaches)
    for (const VekBorderMode mode : {vekBorderConstant, vekBorderReplicate, vekBorderMirrorSkipEdge,
                                     vekBorderMirrorWithEdge, vekBorderFromMemory}) {
      const bool mirrors = mode == vekBorderMirrorSkipEdge || mode == vekBorderMirrorWithEdge;
      // Mirrored borders are tried just where the window reaches equally far to the left and
      // right.
      if (mirrors && r.left != r.right) continue;
      for (int width : {1, 2, 3, 20})
        for (int height : {1, 2, 3, 9})
          for (int sides = 0; sides < 0x100; sides += 0x10) {
            const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
            const kit::Shape shape = {width, height, 0, edge};
            f(Source(shape, 3, r.left, r.top, r.right, r.bottom, mode | sides, 1), r, mode | sides);
            // A failed ASSERT inside f leaves just f, so the failure has to be looked up here to
            // stop the loops.
            if (testing::Test::HasFailure()) return;
          }
    }
}

// row points at column 0 of the image, so x may be negative: column -2 begins at row[-6].
void expectRow(const uint16_t* row, const Source& source, int y, int begin, int end) {
  for (int x = begin; x < end; ++x)
    for (int c = 0; c < 3; ++c)
      ASSERT_EQ(row[x * 3 + c], source(x, y, c)) << "at " << x << ", " << y << " of " << source.memory.shape();
}

TEST(BorderedRows, ShowEachWindowAsItWasBeforeTheFilterWroteIntoTheImage) {
  forEachBorder([](const Source& original, const Reach& r, VekBorderMode mode) {
    // A copy to overwrite; original keeps the expected pixels.
    const Source source = original;
    const VekImageSize size = source.size();
    const size_t rowSize = (r.left + size.width + r.right) * 6;
    const GuardedMemory memory((r.top + 1 + r.bottom) * rowSize, GuardedMemory::endsAtGuard);
    WorkBuffer work(memory.begin(), memory.size());
    const Image<uint16_t> image = {source.data(), source.stride()};
    BorderedRows<uint16_t> rows(image, size, 3, r, borderOf<C3>(mode, source.value), work);
    for (int y = 0; y < size.height; ++y) {
      // The window is read from its bottom row up, so fetching a later row must not have displaced
      // an earlier one.
      for (int i = y + r.bottom; i >= y - r.top; --i) expectRow(rows[i], original, i, -r.left, size.width + r.right);
      if (testing::Test::HasFailure()) FAIL() << "mode " << mode << ", window of row " << y;
      // Later windows must still show this row as it was: with r.top of 2, those of y + 1 and y +
      // 2 do.
      std::fill_n(image.row(y), size.width * 3, 0xEEEE);
    }
  });
}

TEST(BorderedRows, CanHoldSomeOfTheColumns) {
  forEachBorder([](const Source& source, const Reach& r, VekBorderMode mode) {
    const VekImageSize size = source.size();
    for (int first = 0; first < size.width; first += 3) {
      const Span columns = {first, std::min(first + 3, size.width)};
      // Room for a single row of the chosen columns, at 3 channels of 2 bytes.
      const GuardedMemory memory((r.left + columns.size() + r.right) * 6, GuardedMemory::endsAtGuard);
      WorkBuffer work(memory.begin(), memory.size());
      BorderedRows<uint16_t> rows({source.data(), source.stride()}, size, 3, r, borderOf<C3>(mode, source.value), work,
                                  1, columns);
      // rows[y] points at column first here, so first * 3 is taken off to count from column 0
      // again.
      for (int y = -r.top; y < size.height + r.bottom; ++y)
        expectRow(rows[y] - first * 3, source, y, first - r.left, columns.end + r.right);
    }
  });
}

}  // namespace
