// What the transforms keep in specs and work buffers, against the sizes that callers are told.
#include <gtest/gtest.h>

#include "frame/spec.h"
#include "transform/axis.h"
#include "transform/block_sizes.h"
#include "transform/image_axes.h"

namespace vek {
namespace {

void checkRoom(AxisKind kind, int32_t n, const BlockSizes& sizes) {
  const Axis axis(kind, n, nullptr);
  SCOPED_TRACE(testing::Message() << "length " << n << ", kind " << (int)kind);
  // The axis gets no table, as just its sizes are asked for. Table entries count four bytes each,
  // and the reported size is rounded up to 64 before the comparison.
  EXPECT_LE((int64_t)axis.tableSize() * 4, padded(sizes.spec, 64));
  const int64_t rows = sizes.work + (kind == AxisKind::complex ? 0 : 16ll * n);
  if (axis.takesRows() && n > 50) {
    EXPECT_LE(axis.rowMemorySize(1), rows);
    // Behind the copy of a column that is transformed as a row.
    const int64_t column = (kind == AxisKind::complex ? 8ll : 4ll) * n;
    // A column is copied first, at 8 bytes a value for complex kinds and 4 for the others, and the
    // row transform must fit behind the copy. For a real length of 100 the copy takes 400 bytes
    // out of sizes.work + 1600.
    const int64_t columns = sizes.work + (kind == AxisKind::complex ? 64ll : kind == AxisKind::real ? 16ll : 32ll) * n;
    if (!axis.takesTwo()) {
      EXPECT_LE(column + axis.rowMemorySize(1), columns);
    }
  }
  float* const work = nullptr;
  if (kind == AxisKind::complex) {
    const SequenceMemory columns(axis, work, sizes.work + 64ll * n);
    // One group counts as four lanes. Smooth lengths above 50000 may fall to a single lane; other
    // lengths must reach four.
    EXPECT_GE(std::max(columns.lanes, 4 * columns.groups), isSmooth(n) && n > 50000 ? 1 : 4) << "columns";
    EXPECT_GE(SequenceMemory(axis, work, sizes.work).lanes, axis.takesRows() ? 0 : 1) << "rows";
  } else {
    EXPECT_GE(SequenceMemory(axis, work, sizes.work + 16ll * n).lanes, 1);
  }
}

TEST(TransformBlocks, HaveRoomForTablesAndSequences) {
  const auto check = [](int32_t n) {
    BlockSizes sizes;
    if (dftBlocks(n, Values::complex, sizes) == vekStatusOk) checkRoom(AxisKind::complex, n, sizes);
    if (dftBlocks(n, Values::real, sizes) == vekStatusOk) checkRoom(AxisKind::real, n, sizes);
    if (dctBlocks(n, sizes) && n != 8) checkRoom(AxisKind::cosine, n, sizes);
  };
  for (int32_t n = 1; n <= 5000; ++n) check(n);
  // Steps of about one percent: 5001 is followed by 5052, since 5001 / 97 is 51.
  for (int32_t n = 5001; n < 0x7FFFFFF; n += n / 97) check(n);
  for (int32_t order = 0; order <= 28; ++order) {
    checkRoom(AxisKind::complex, 1 << order, fftBlocks(order, Values::complex));
    checkRoom(AxisKind::real, 1 << order, fftBlocks(order, Values::real));
    check(1 << order);
  }
}

}  // namespace
}  // namespace vek
