/*
 * Runs forwardReal and inverseReal directly, with specs and work buffers that the public functions
 * have sized and filled. Each test makes the same transform twice under different conditions and
 * asks for equal values: once with a range of rows against an image whose other rows are cleared,
 * and once with the full work size against a reduced one. The reduced size is written into the
 * spec itself, so it must be put back before the next transform.
 */
#include "transform/fourier.h"

#include "kit/picture.h"

namespace vek {
namespace {

// For real images, with its work buffer.
class Dft {
 public:
  explicit Dft(VekImageSize size) : Dft(size, sizesFor(size)) {}
  // Not const, because a test changes workSize in the finished spec.
  FourierSpec& spec() const { return const_cast<FourierSpec&>(fourierSpec(spec_.as<VekDftSpec>())); }
  uint8_t* work() const { return work_.begin(); }

 private:
  struct Sizes {
    int32_t spec = 0, init = 0, work = 0;
  };
  static Sizes sizesFor(VekImageSize size) {
    Sizes s;
    EXPECT_EQ(vekiDFTGetSize_R_32f(size, vekScaleNone, 0, &s.spec, &s.init, &s.work), vekStatusOk);
    return s;
  }
  // The sizes arrive as an argument since both buffers are allocated in the initializer list. The
  // memory for init is released when the constructor ends.
  Dft(VekImageSize size, Sizes sizes) : spec_(sizes.spec), work_(sizes.work) {
    const kit::CallerMemory init(sizes.init);
    EXPECT_EQ(vekiDFTInit_R_32f(size, vekScaleNone, 0, spec_.as<VekDftSpec>(), init.begin()), vekStatusOk);
  }

  kit::CallerMemory spec_, work_;
};

TEST(ForwardReal, TakesRowsWithoutDataAsZeros) {
  for (const VekImageSize size : {VekImageSize{16, 9}, {15, 12}, {7, 1}}) {
    const Dft dft(size);
    const kit::Shape shape = {size.width, size.height, 5, kit::GuardedMemory::endsAtGuard};
    const auto src = kit::Picture<float>::random(shape, 1, 1);
    // The end is exclusive. For the image of height 1 the second and third spans are empty, so the
    // result must equal that of an image of zeros.
    for (const Span rows : {Span{0, size.height}, {0, size.height / 2}, {size.height / 3, size.height - 1}}) {
      auto cleared = src, dst = kit::Picture<float>::random(shape, 1, 2), expected = dst;
      cleared.forEach([&](int, int y, int, float& value) { if (y < rows.first || y >= rows.end) value = 0; });
      const auto transform = [&](const kit::Picture<float>& from, kit::Picture<float>& to, Span rows) {
        forwardReal<C1>(dft.spec(), {from.data(), from.stride()}, {to.data(), to.stride()}, rows, dft.work());
      };
      transform(src, dst, rows);
      transform(cleared, expected, {0, size.height});
      dst.forEach([&](int x, int y, int, float& value) { ASSERT_EQ(value, expected(x, y)) << shape; });
    }
  }
}

// Long columns have memory for one channel at a time; here short ones get no more.
template <class Layout>
void expectSameByOneChannel(VekImageSize size) {
  const Dft dft(size);
  const kit::Shape shape = {size.width, size.height, 5, kit::GuardedMemory::endsAtGuard};
  const auto src = kit::Picture<float>::random(shape, Layout::channels, 1);
  const Span rows = {0, size.height};
  const auto transform = [&](bool inverse, kit::Picture<float>& to) {
    const Image<const float> from = {src.data(), src.stride()};
    if (inverse) inverseReal<Layout>(dft.spec(), from, {to.data(), to.stride()}, rows, dft.work());
    else forwardReal<Layout>(dft.spec(), from, {to.data(), to.stride()}, rows, dft.work());
  };
  for (const bool inverse : {false, true}) {
    kit::Picture<float> expected(shape, Layout::channels), dst(shape, Layout::channels);
    const uint32_t room = dft.spec().workSize;
    transform(inverse, expected);
    // Just the number in the spec shrinks, to what one sequence of the longer side needs; the
    // buffer keeps its size.
    dft.spec().workSize = (uint32_t)Axis(AxisKind::complex, std::max(size.width, size.height), nullptr).memorySize(1);
    transform(inverse, dst);
    // Without this the inverse pass would take the reduced size for the full one, and compare two
    // equal runs.
    dft.spec().workSize = room;
    dst.forEach([&](int x, int y, int c, float& value) { ASSERT_EQ(value, expected(x, y, c)) << shape; });
  }
}

TEST(RealTransforms, GetByWithMemoryForOneChannel) {
  for (const VekImageSize size : {VekImageSize{67, 71}, {70, 69}, {64, 60}, {60, 134}}) {
    expectSameByOneChannel<C1>(size);
    expectSameByOneChannel<C3>(size);
    expectSameByOneChannel<C4>(size);
    expectSameByOneChannel<AC4>(size);
  }
}

}  // namespace
}  // namespace vek
