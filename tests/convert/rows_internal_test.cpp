/*
 * Runs the converters from float rows to integers with the destination laid over the start of the
 * source, and compares them with a scalar model before probing their argument checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "kit/exceptions.h"
#include "unexported/numbers.h"

namespace {

using namespace vek;

template <class D>
void expectConverts(VekStatus (*convert)(const float*, D*, int32_t, VekRounding, int32_t)) {
  std::mt19937 generator(1);
  for (int count = 1; count < 70; ++count) {
    std::vector<float> row(count);
    for (float& x : row) x = (float)(int)(generator() % 2001 - 1000) / 4;
    row[count / 2] = NAN;
    std::vector<D> expected(count);
    // Worked out first, since the call overwrites the row. The values are quarters and the last
    // argument, -1, doubles them, so ties occur: 0.25 becomes 0.5 and goes to 0, 0.75 becomes 1.5
    // and goes to 2. The NaN goes to 0.
    for (int i = 0; i < count; ++i) {
      const double x = i == count / 2 ? 0 : std::nearbyint(row[i] * 2);
      expected[i] = (D)std::clamp<double>(x, std::numeric_limits<D>::lowest(), std::numeric_limits<D>::max());
    }
    D* const dst = reinterpret_cast<D*>(row.data());
    EXPECT_EQ(convert(row.data(), dst, count, vekRoundNearestEven, -1), vekStatusOk);
    ASSERT_EQ(std::vector<D>(dst, dst + count), expected) << count;
  }
  float src = 1;
  D dst = 2;
  EXPECT_EQ(convert(nullptr, &dst, 0, 1, 0), vekStatusNullPointer);
  EXPECT_EQ(convert(&src, &dst, 0, 1, 0), vekStatusInvalidSize);
  EXPECT_EQ(dst, 2);
}

TEST(ConvertRows, IntoTheirOwnFirstBytes) {
  const kit::MaskedExceptions masked;
  expectConverts(convertVec32fTo8u);
  expectConverts(convertVec32fTo8s);
  expectConverts(convertVec32fTo16u);
  expectConverts(convertVec32fTo16s);
  expectConverts(convertVec32fTo32s);
}

}  // namespace
