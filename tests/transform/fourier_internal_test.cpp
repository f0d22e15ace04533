#include "transform/fourier.h"

#include "kit/picture.h"

namespace vek {
namespace {

TEST(ForwardReal, TakesRowsWithoutDataAsZeros) {
  for (const VekImageSize size : {VekImageSize{16, 9}, {15, 12}, {7, 1}}) {
    int32_t specSize = 0, initSize = 0, workSize = 0;
    ASSERT_EQ(vekiDFTGetSize_R_32f(size, vekScaleNone, 0, &specSize, &initSize, &workSize), vekStatusOk);
    const kit::CallerMemory spec(specSize), init(initSize), work(workSize);
    auto* const made = spec.as<VekDftSpec>();
    ASSERT_EQ(vekiDFTInit_R_32f(size, vekScaleNone, 0, made, init.begin()), vekStatusOk);

    const kit::Shape shape = {size.width, size.height, 5, kit::GuardedMemory::endsAtGuard};
    const auto src = kit::Picture<float>::random(shape, 1, 1);
    for (const Span rows : {Span{0, size.height}, {0, size.height / 2}, {size.height / 3, size.height - 1}}) {
      auto cleared = src, dst = kit::Picture<float>::random(shape, 1, 2), expected = dst;
      cleared.forEach([&](int, int y, int, float& value) { if (y < rows.first || y >= rows.end) value = 0; });
      const auto transform = [&](const kit::Picture<float>& from, kit::Picture<float>& to, Span rows) {
        forwardReal<C1>(fourierSpec(made), {from.data(), from.stride()}, {to.data(), to.stride()}, rows, work.begin());
      };
      transform(src, dst, rows);
      transform(cleared, expected, {0, size.height});
      dst.forEach([&](int x, int y, int, float& value) { ASSERT_EQ(value, expected(x, y)) << shape; });
    }
  }
}

}  // namespace
}  // namespace vek
