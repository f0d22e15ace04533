/*
 * Checks transformParts, which takes real and imaginary parts in separate arrays, against the
 * library's complex transform of the same numbers laid side by side. The helper runs that
 * transform as an image of one row, and the test then compares both results value by value,
 * forward and inverse. They are compared without tolerance, so a different order of sums can be
 * enough to fail.
 */
#include "unexported/transform.h"

#include <gtest/gtest.h>

#include <vector>

#include "kit/guarded_memory.h"
#include "vek/fourier.h"

namespace {

using namespace vek;

// As an image of one row, whose parts lie side by side.
std::vector<Vek32fc> transformed(std::vector<Vek32fc> row, bool inverse) {
  const VekImageSize size = {(int32_t)row.size(), 1};
  int32_t specSize = 0, initSize = 0, workSize = 0;
  EXPECT_EQ(vekiDFTGetSize_C_32fc(size, vekScaleNone, 0, &specSize, &initSize, &workSize), vekStatusOk);
  const kit::CallerMemory spec(specSize), init(initSize), work(workSize);
  auto* const made = spec.as<VekDftSpec>();
  EXPECT_EQ(vekiDFTInit_C_32fc(size, vekScaleNone, 0, made, init.begin()), vekStatusOk);
  const auto transform = inverse ? vekiDFTInv_CToC_32fc_C1R : vekiDFTFwd_CToC_32fc_C1R;
  const auto stride = (int32_t)(row.size() * sizeof(Vek32fc));
  EXPECT_EQ(transform(row.data(), stride, row.data(), stride, made, work.begin()), vekStatusOk);
  return row;
}

TEST(TransformParts, GivesTheValuesOfPartsSideBySide) {
  for (const int n : {1, 2, 3, 4, 5, 8, 12, 17, 30, 64, 97, 121, 1024, 1999}) {
    std::vector<Vek32fc> values(n);
    std::vector<float> im(n), re(n);
    for (int i = 0; i < n; ++i) {
      re[i] = values[i].re = (float)(i * 37 % 101 - 50);
      im[i] = values[i].im = (float)(i * 53 % 97 - 40);
    }
    // Built without tables, this axis serves to tell sizes and fill the tables; the one below
    // reads them, so the fill comes first.
    const Axis sizes(AxisKind::complex, n, nullptr);
    std::vector<float> tables(sizes.tableSize()), memory(sizes.memorySize(1) / sizeof(float));
    sizes.fill(tables.data());
    const Axis axis(AxisKind::complex, n, tables.data());
    for (const bool inverse : {false, true}) {
      const auto expected = transformed(values, inverse);
      // The imaginary parts are transformed in place, hence the fresh copy of im for either
      // direction.
      std::vector<float> toRe(n), toIm = im;
      transformParts(axis, re.data(), toIm.data(), toRe.data(), toIm.data(), inverse, memory.data());
      for (int i = 0; i < n; ++i) {
        ASSERT_EQ(toRe[i], expected[i].re) << n << ", " << i;
        ASSERT_EQ(toIm[i], expected[i].im) << n << ", " << i;
      }
    }
  }
}

}  // namespace
