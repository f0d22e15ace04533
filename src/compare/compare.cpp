/*
 * Compares the pixels of an image with those of a second image, or with one constant pixel, and
 * writes a mask of one byte per pixel. compareImages and compareWithConstant check the arguments
 * and wrap both sides as Operands; the type of `how` then picks an overload of compare, which
 * turns it into a test. writeMask runs that test through ComparePixels, 16 pixels at a time. A
 * test may answer with lanes that are zero or nonzero where it holds, and its isZeroWhereTrue has
 * to say which.
 */
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/pixels.h"
#include "vek/compare.h"

namespace vek {

namespace {

// Tests give lanes that are 0 where they fail, or those that are 0 where they hold: whatever takes fewer steps.
struct Less {
  static constexpr bool isZeroWhereTrue = false;
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const {
    // The difference stops at 0, so it is nonzero exactly where a < b: 3 and 5 give 2, while 5 and
    // 3 give 0. A lane that holds is thus not always all ones.
    if constexpr (std::is_unsigned_v<T>) return subSaturated(b, a);
    else return a < b;
  }
};
struct LessEqual {
  static constexpr bool isZeroWhereTrue = true;
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const {
    // Among integers, a <= b fails just where b < a holds. A NaN makes both false, so floats need
    // the real comparison, inverted.
    if constexpr (std::is_integral_v<T>) return Less()(b, a);
    else return ~(a <= b);
  }
};
struct Equal {
  static constexpr bool isZeroWhereTrue = true;
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const {
    // The bits do not decide for floats: 0 and -0 differ in them but are equal, and a NaN is
    // unequal even to itself.
    if constexpr (std::is_integral_v<T>) return a ^ b;
    else return a != b;
  }
};
struct Within {
  static constexpr bool isZeroWhereTrue = false;
  float eps;
  // The bound itself passes. A NaN on either side fails, and so do two equal infinities, whose
  // difference is a NaN.
  VEK_INLINE auto operator()(auto a, auto b) const { return magnitude(a - b) <= eps; }
};

// The mask of 16 pixels. Wide elements are compared and narrowed piece by piece, to keep within the registers.
template <class Test, int Channels>
struct ComparePixels {
  Test test;
  __m128i counted;

  template <int N, class T>
  VEK_INLINE auto compare(const T* a, const T* b) const {
    // N is halved until the lanes fit one register: 16 floats end as four tests of 4 lanes.
    if constexpr (oneRegister<T, N>) return bitsAs<SignedOf<T>>(test(load<N>(a), load<N>(b)));
    else return Mask<T, N>{compare<N / 2>(a, b), compare<N / 2>(a + N / 2, b + N / 2)};
  }
  template <class T>
  VEK_INLINE auto operator()(const T* a, const T* b) const {
    // Part i covers elements 16 * i to 16 * i + 15. Sixteen pixels of three channels are 48
    // elements, hence three parts.
    const auto part = [=, this](int i) {
      const auto bytes = byteMask(compare<16>(a + i * 16, b + i * 16));
      // Both kinds of test leave here as bytes that are 0 where they hold, so that one failed
      // channel is enough to fail its pixel.
      if constexpr (Test::isZeroWhereTrue) return bytes;
      else return bytes == 0;
    };
    return bitsAs<uint8_t>(zeroPixels<Channels>(part, counted));
  }
};

// What is compared: an image, or one pixel in place of all its pixels. Then `image` is a short row of copies, which
// stands for every part of every row, so that the same code serves both.
template <class P>
struct Operand {
  // Bounds the row of copies to 4096 bytes: 4096 pixels of one byte, or 341 of three floats.
  static constexpr int32_t copies = 4096 / sizeof(P);

  Image<const P> image;
  bool isConstant;

  // A constant ignores x, so each part of a row starts again at the first copy.
  RowSource<P> at(int32_t x, int32_t y) const { return {image.row(y) + (isConstant ? 0 : x)}; }
};

template <class Layout, class P, class Test>
void writeMask(Test test, const Operand<P>& a, const Operand<P>& b, Image<uint8_t> mask, VekImageSize roi) {
  // Clears the byte of the fourth channel where the layout does not write it, so that differing
  // alphas have no say in the mask.
  const __m128i counted = _mm_set1_epi32(writesAll<Layout> ? -1 : 0x00FFFFFF);
  ComparePixels<Test, Layout::channels> op{test, counted};
  // Alphas are compared as well, and may be any floats.
  constexpr bool hides = !writesAll<Layout> && std::is_same_v<P, Pixel<float, 4>>;
  // Has to live until the function returns, as the comparisons below can meet a NaN in an alpha
  // that does not count.
  [[maybe_unused]] const std::conditional_t<hides, HiddenExceptions, int> scope{};
  const bool isOnePart = roi.width <= Operand<P>::copies;
  // A constant's copies reach across the whole width here, or there is no constant, so whole rows
  // can be mapped at once.
  if (isOnePart || (!a.isConstant && !b.isConstant)) return mapPixels(op, roi, mask, a.image, b.image);
  // Otherwise no part may be wider than the row of copies. With 341 copies, a width of 1000 is
  // done as 341, 341 and 318 pixels.
  for (int32_t y = 0; y < roi.height; ++y)
    for (int32_t x = 0; x < roi.width; x += Operand<P>::copies)
      mapRow<C1, 16>(op, mask.row(y) + x, std::min(roi.width - x, Operand<P>::copies), a.at(x, y), b.at(x, y));
}

template <class Layout, class P>
VekStatus compare(VekComparison comparison, const Operand<P>& a, const Operand<P>& b, Image<uint8_t> mask,
                  VekImageSize roi) {
  switch (comparison) {
    case vekCompareLess: writeMask<Layout>(Less(), a, b, mask, roi); break;
    case vekCompareLessEqual: writeMask<Layout>(LessEqual(), a, b, mask, roi); break;
    case vekCompareEqual: writeMask<Layout>(Equal(), a, b, mask, roi); break;
    // Exchanging the operands is exact for NaNs too, since a >= b and b <= a are both false for
    // them. Negating Less would let them pass.
    case vekCompareGreaterEqual: writeMask<Layout>(LessEqual(), b, a, mask, roi); break;
    case vekCompareGreater: writeMask<Layout>(Less(), b, a, mask, roi); break;
  }
  return vekStatusOk;
}

template <class Layout, class P>
VekStatus compare(float eps, const Operand<P>& a, const Operand<P>& b, Image<uint8_t> mask, VekImageSize roi) {
  // Comes after the checks of pointers, strides and size, which the callers make. A tolerance of 0
  // is accepted.
  if (eps < 0) return vekStatusNegativeEpsilon;
  writeMask<Layout>(Within{eps}, a, b, mask, roi);
  return vekStatusOk;
}

// `how` is a VekComparison or a tolerance.
template <class Layout, class T>
VekStatus compareImages(Image<const T> src1, Image<const T> src2, Image<uint8_t> dst, VekImageSize roi, auto how) {
  if (Check check = Check().pointers(src1.data, src2.data, dst.data)
                        .strides(src1.stride, src2.stride, dst.stride).size(roi)) return check;
  const Operand<Pixel<T, Layout::channels>> a = {asPixels<Layout::channels>(src1), false},
                                            b = {asPixels<Layout::channels>(src2), false};
  return compare<Layout>(how, a, b, dst, roi);
}

template <class Layout, class T>
VekStatus compareWithConstant(Image<const T> src, const T* value, Image<uint8_t> dst, VekImageSize roi, auto how) {
  using P = Pixel<T, Layout::channels>;
  if (Check check = Check().pointers(src.data, value, dst.data).strides(src.stride, dst.stride).size(roi)) return check;
  P pixel{}, copies[Operand<P>::copies];
  // The constant has only as many elements as the layout has colours. A channel beyond them keeps
  // the 0 from the initialisation.
  std::memcpy(&pixel, (const void*)value, Layout::colours * sizeof(T));
  // Fills no more than one row can use: a width of 10 needs 10 copies, and the rest of the array
  // stays unset.
  fillPattern({&pixel, sizeof(P)}, copies, std::min(roi.width, Operand<P>::copies) * sizeof(P));
  // The stride of 0 makes every row the same row of copies. They live in this frame, so the
  // operand must not outlast the call.
  const Operand<P> image = {asPixels<Layout::channels>(src), false}, constant = {{copies, 0}, true};
  return compare<Layout>(how, image, constant, dst, roi);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COMPARE_BY(name, How, type, layout)                                                                          \
  VEK_EXPORT veki##name##_##type##_##layout##R(const Element##type* src1, int32_t src1Stride,                        \
                                               const Element##type* src2, int32_t src2Stride, uint8_t* dst,          \
                                               int32_t dstStride, VekImageSize roi, How how) {                       \
    return compareImages<layout, Element##type>({src1, src1Stride}, {src2, src2Stride}, {dst, dstStride}, roi, how); \
  }
#define COMPARE_C_BY(name, How, type, layout)                                                            \
  VEK_EXPORT veki##name##_##type##_##layout##R(const Element##type* src, int32_t srcStride,              \
                                               ConstantFor<layout, Element##type> value, uint8_t* dst,   \
                                               int32_t dstStride, VekImageSize roi, How how) {           \
    return compareWithConstant<layout, Element##type>({src, srcStride}, pointerTo<Element##type>(value), \
                                                      {dst, dstStride}, roi, how);                       \
  }
#define COMPARE(type, layout)                               \
  COMPARE_BY(Compare, VekComparison, type, layout)          \
  COMPARE_C_BY(CompareC, VekComparison, type, layout)
VEK_LAYOUTS(COMPARE, 8u)
VEK_LAYOUTS(COMPARE, 16u)
VEK_LAYOUTS(COMPARE, 16s)
VEK_LAYOUTS(COMPARE, 32f)

#define COMPARE_EQUAL_EPS(type, layout)                     \
  COMPARE_BY(CompareEqualEps, float, type, layout)          \
  COMPARE_C_BY(CompareEqualEpsC, float, type, layout)
VEK_LAYOUTS(COMPARE_EQUAL_EPS, 32f)
