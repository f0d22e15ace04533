/*
 * Checks alpha composition, premultiplication and colour keying against plain scalar models that
 * work out one channel at a time. Scale supplies the integer rounding, composedColour and
 * composedAlpha build the twelve operators, and the expect templates apply these models to a copy
 * of the destination. The library function then works on the destination itself, and mostly the
 * whole pictures are compared, so bytes between rows and channels to be left alone count too.
 * Tables of fixed numbers cover signed extremes, where the library may wrap although the models
 * saturate. Calls with several bad arguments at once settle which one is reported first.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "kit/exceptions.h"
#include "kit/forms.h"
#include "vek/alpha.h"

namespace {

// Numbers as the operators see them: products of a value and an alpha, and the value of alpha 1.
template <class T>
struct Scale {
  using Number = std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>;
  // Full scale, which stands for an alpha of 1: 255 for uint8_t, 32767 for int16_t. It is held in
  // 64 bits so that a product of two 32-bit elements fits and a sum may leave the range of T until
  // it is limited.
  static constexpr Number one = std::numeric_limits<T>::max();

  // Division drops the fraction towards zero: 200 * 85 / 255 is 66. For int16_t shifts replace it.
  // They give the same quotient for colours and alphas from zero up, but a lower one for negative
  // products: p = -1 gives (-1 - 1 + 1) >> 15 = -1, where the division would give 0.
  static Number product(Number a, Number alpha) {
    if (!std::is_same_v<T, int16_t>) return a * alpha / one;
    const Number p = a * alpha;  // below zero not quite the quotient
    return (p + (p >> 15) + 1) >> 15;
  }
  // Saturates what has left the range of T. The cast alone would wrap: 200 + 100 in bytes must
  // become 255, not 44.
  static T limited(Number a) {
    return (T)std::clamp<Number>(a, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  }
};

template <class T>
T part(int numerator, int denominator) {
  // Dividing first keeps 32-bit maxima from overflowing, and makes the share slightly small: 4/5
  // of a byte's range is 51 * 4 = 204, and 5/7 is 36 * 5 = 180.
  if constexpr (std::is_integral_v<T>) return (T)(std::numeric_limits<T>::max() / denominator * numerator);
  else return (T)numerator / denominator;
}

// Operators 0 to 5 weight each colour with its own alpha first; 6 to 11 are the same six for
// colours already multiplied. Each product loses its fraction separately, so the order of steps
// shows in the result. Over in bytes with a = 200, p = 85, b = 100, q = 204: A = 66, B = 80, then
// 80 * 170 / 255 = 53, which makes 119.
template <class T>
T composedColour(int op, T a, T p, T b, T q) {
  using S = Scale<T>;
  typename S::Number A = a, B = b;
  if (op < 6) A = S::product(A, p), B = S::product(B, q);
  switch (op % 6) {
    case vekCompositeOver: return S::limited(A + S::product(B, S::one - p));
    case vekCompositeIn: return S::limited(S::product(A, q));
    case vekCompositeOut: return S::limited(S::product(A, S::one - q));
    case vekCompositeAtop: return S::limited(S::product(A, q) + S::product(B, S::one - p));
    case vekCompositeXor: return S::limited(S::product(A, S::one - q) + S::product(B, S::one - p));
    default: return S::limited(A + B);
  }
}

// Floats: which steps round to single precision is part of the result.
float composedColour(int op, float a, float p, float b, float q) {
  // These two are doubles, so a product with either of them and the sum it enters are double as
  // well, rounded once by the final cast. Products such as a * p and p * q round to float before
  // that. Regrouping a line can change the last bit, and the pictures are compared bit by bit.
  const double restP = 1.0 - p, restQ = 1.0 - q;
  switch (op) {
    case vekCompositeOver: return (float)(a * p + b * q * restP);
    case vekCompositeIn: return a * (p * q);
    case vekCompositeOut: return (float)(a * p * restQ);
    case vekCompositeAtop: return (float)(a * (p * q) + b * q * restP);
    case vekCompositeXor: return (float)(a * p * restQ + b * q * restP);
    case vekCompositePlus: return a * p + b * q;
    case vekCompositeOverPremultiplied: return (float)(a + b * restP);
    case vekCompositeInPremultiplied: return a * q;
    case vekCompositeOutPremultiplied: return (float)(a * restQ);
    case vekCompositeAtopPremultiplied: return (float)(a * q + b * restP);
    case vekCompositeXorPremultiplied: return (float)(a * restQ + b * restP);
    default: return a + b;
  }
}

template <class T>
T composedAlpha(int op, T p, T q) {
  // The alpha follows the colour formula with the alphas in place of the colours. Adding 6 picks
  // the premultiplied form, or each alpha would be multiplied by itself. Atop has to return q
  // untouched: by the formula, p = q = 1 in bytes would give 0 + 1 * 254 / 255 = 0.
  return op % 6 == vekCompositeAtop ? q : composedColour(op % 6 + 6, p, p, q, q);
}

// Alphas from 0 to 1, both among them. Floats are taken as they are: nothing limits them.
template <class T>
T usualAlpha(T x) {
  // Random 16-bit and 32-bit values would hardly ever hit 0 or full scale, so remainders 0 and 1
  // are turned into them. The mask clears the sign bit of signed types, -1 in int16_t becoming
  // 32767, and changes nothing in unsigned ones.
  if constexpr (std::is_integral_v<T>)
    return x % 8 == 0 ? T(0) : x % 8 == 1 ? std::numeric_limits<T>::max() : (T)(x & std::numeric_limits<T>::max());
  return x;
}

template <class T>
kit::Picture<T> randomPixels(const kit::Shape& shape, int channels, unsigned seed) {
  // The last channel is the alpha, so a picture of one channel consists of alphas alone.
  auto picture = kit::Picture<T>::random(shape, channels, seed);
  picture.forEach([&](int, int, int c, T& value) { if (c == channels - 1) value = usualAlpha(value); });
  return picture;
}

// Every operator on some of the shapes, all of them in turn.
void forEachOperator(int operators, auto f) {
  const auto& shapes = kit::shapes();
  // One shape gets every third operator, and three shapes in a row get them all. With twelve
  // operators the shape at index 1 runs 1, 4, 7 and 10.
  for (size_t i = 0; i < shapes.size(); ++i)
    for (int op = i % 3; op < operators; op += 3) f(op, shapes[i]);
}

// T must be given explicitly, as the function arguments do not reveal it. A failed ASSERT returns
// from the lambda only, so the remaining operators and shapes still run after it.
template <class T>
void expectComposed(auto pixels, auto alphas) {
  forEachOperator(12, [&](int op, const kit::Shape& shape) {
    const auto src1 = randomPixels<T>(shape, 4, 1), src2 = randomPixels<T>(shape, 4, 2);
    auto dst = kit::Picture<T>::random(shape, 4, 3), expected = dst;
    expected.forEach([&](int x, int y, int c, T& value) {
      const T p = src1(x, y, 3), q = src2(x, y, 3);
      value = c == 3 ? composedAlpha(op, p, q) : composedColour(op, src1(x, y, c), p, src2(x, y, c), q);
    });
    EXPECT_EQ(pixels(src1.data(), src1.stride(), src2.data(), src2.stride(), dst.data(), dst.stride(), shape.size(),
                     op), vekStatusOk);
    ASSERT_EQ(dst, expected) << "operator " << op << ", " << shape;

    const auto p = randomPixels<T>(shape, 1, 1), q = randomPixels<T>(shape, 1, 2);
    // The second source is the destination as well. Its copy still holds q when the model runs, so
    // value is read as q and then replaced by the result.
    auto inPlace = q, expectedAlpha = q;
    expectedAlpha.forEach([&](int x, int y, int, T& value) { value = composedAlpha(op, p(x, y), value); });
    EXPECT_EQ(alphas(p.data(), p.stride(), inPlace.data(), inPlace.stride(), inPlace.data(), inPlace.stride(),
                     shape.size(), op), vekStatusOk);
    ASSERT_EQ(inPlace, expectedAlpha) << "alphas, operator " << op << ", " << shape;
  });
}

TEST(AlphaComp, ComposesPixelsByTheirAlphas) {
  expectComposed<uint8_t>(vekiAlphaComp_8u_AC4R, vekiAlphaComp_8u_AC1R);
  expectComposed<uint16_t>(vekiAlphaComp_16u_AC4R, vekiAlphaComp_16u_AC1R);
  expectComposed<int16_t>(vekiAlphaComp_16s_AC4R, vekiAlphaComp_16s_AC1R);
  expectComposed<uint32_t>(vekiAlphaComp_32u_AC4R, vekiAlphaComp_32u_AC1R);
  expectComposed<int32_t>(vekiAlphaComp_32s_AC4R, vekiAlphaComp_32s_AC1R);
  // With float arguments the calls in the model choose the composedColour that is not a template,
  // which overload resolution prefers where both match equally well.
  expectComposed<float>(vekiAlphaComp_32f_AC4R, vekiAlphaComp_32f_AC1R);
}

// Where channels is 4 and colours 3, the fourth channel of the destination must keep its random
// content. Alphas come only from the two constants, 85 and 204 for bytes, so the sources may be
// random in all channels.
template <class T, int channels, int colours>
void expectComposedWithConstants(auto compose) {
  forEachOperator(12, [&](int op, const kit::Shape& shape) {
    const T alpha1 = part<T>(1, 3), alpha2 = part<T>(4, 5);
    const auto src1 = kit::Picture<T>::random(shape, channels, 1), src2 = kit::Picture<T>::random(shape, channels, 2);
    auto dst = kit::Picture<T>::random(shape, channels, 3), expected = dst;
    expected.forEach([&](int x, int y, int c, T& value) {
      if (c < colours) value = composedColour(op, src1(x, y, c), alpha1, src2(x, y, c), alpha2);
    });
    EXPECT_EQ(compose(src1.data(), src1.stride(), alpha1, src2.data(), src2.stride(), alpha2, dst.data(), dst.stride(),
                      shape.size(), op), vekStatusOk);
    ASSERT_EQ(dst, expected) << "operator " << op << ", " << shape;
  });
}

TEST(AlphaComp, ComposesColoursByConstantAlphas) {
  expectComposedWithConstants<uint8_t, 1, 1>(vekiAlphaCompC_8u_C1R);
  expectComposedWithConstants<uint8_t, 3, 3>(vekiAlphaCompC_8u_C3R);
  expectComposedWithConstants<uint8_t, 4, 4>(vekiAlphaCompC_8u_C4R);
  expectComposedWithConstants<uint8_t, 4, 3>(vekiAlphaCompC_8u_AC4R);
  expectComposedWithConstants<uint16_t, 1, 1>(vekiAlphaCompC_16u_C1R);
  expectComposedWithConstants<uint16_t, 3, 3>(vekiAlphaCompC_16u_C3R);
  expectComposedWithConstants<uint16_t, 4, 4>(vekiAlphaCompC_16u_C4R);
  expectComposedWithConstants<uint16_t, 4, 3>(vekiAlphaCompC_16u_AC4R);
  expectComposedWithConstants<int16_t, 1, 1>(vekiAlphaCompC_16s_C1R);
  expectComposedWithConstants<uint32_t, 1, 1>(vekiAlphaCompC_32u_C1R);
  expectComposedWithConstants<int32_t, 1, 1>(vekiAlphaCompC_32s_C1R);
  expectComposedWithConstants<float, 1, 1>(vekiAlphaCompC_32f_C1R);
}

// Four planes in one picture of four times the height.
template <class T>
struct Planes {
  kit::Picture<T> picture;
  int height;
  T* plane[4];

  // The planes follow each other in one block of memory. A write beyond one of the inner planes
  // therefore meets no guard page, but lands in a neighbour and shows when the whole picture is
  // compared.
  Planes(const kit::Shape& shape, unsigned seed)
      : picture(kit::Picture<T>::random({shape.width, 4 * shape.height, shape.gap, shape.edge}, 1, seed)),
        height(shape.height) { locate(); }
  // A copied picture has memory of its own. The pointers must be worked out anew, since a
  // memberwise copy would leave them aimed at the planes of the other object.
  Planes(const Planes& other) : picture(other.picture), height(other.height) { locate(); }

  T operator()(int x, int y, int plane) const { return picture(x, plane * height + y); }
  void forEach(auto f) {
    // Splits a row of the tall picture into plane and row: with a height of 3, row 7 is row 1 of
    // plane 2.
    picture.forEach([&](int x, int y, int, T& value) { f(x, y % height, y / height, value); });
  }

 private:
  void locate() {
    // The stride counts bytes and need not be a multiple of the size of T, so the offset is added
    // to an integer address and not to a T*.
    for (int i = 0; i < 4; ++i)
      plane[i] = (T*)((uintptr_t)picture.data() + (size_t)i * height * picture.stride());
  }
};

// Runs three forms over the same sources: into a separate destination, in place over either
// source, and with constant alphas. All pictures are made from one shape and so share one stride.
template <class T>
void expectComposedPlanes(auto compose, auto composeC) {
  forEachOperator(12, [&](int op, const kit::Shape& shape) {
    const Planes<T> src1(shape, 1), src2(shape, 2);
    Planes<T> dst(shape, 3), expected = dst, dstC = dst, expectedC = dst;
    expected.forEach([&](int x, int y, int i, T& value) {
      const T p = src1(x, y, 3), q = src2(x, y, 3);
      value = i == 3 ? composedAlpha(op, p, q) : composedColour(op, src1(x, y, i), p, src2(x, y, i), q);
    });
    EXPECT_EQ(compose(src1.plane, src1.picture.stride(), src2.plane, src2.picture.stride(), dst.plane,
                      dst.picture.stride(), shape.size(), op), vekStatusOk);
    ASSERT_EQ(dst.picture, expected.picture) << "operator " << op << ", " << shape;
    for (const bool first : {true, false}) {
      // The destination is now a copy of one source, with that source's bytes between the rows.
      // The results are therefore copied into such a picture element by element, because expected
      // carries the gaps of dst.
      Planes<T> inPlace = first ? src1 : src2, replaced = inPlace;
      replaced.forEach([&](int x, int y, int i, T& value) { value = expected(x, y, i); });
      EXPECT_EQ(compose(first ? inPlace.plane : src1.plane, src1.picture.stride(),
                        first ? src2.plane : inPlace.plane, src2.picture.stride(), inPlace.plane,
                        inPlace.picture.stride(), shape.size(), op), vekStatusOk);
      ASSERT_EQ(inPlace.picture, replaced.picture) << "in place, operator " << op << ", " << shape;
    }

    expectedC.forEach([&](int x, int y, int i, T& value) {
      // Constants leave the alpha plane as it was. The explicit T matters: 99 and 200 are ints, so
      // deduction would fail and the call would quietly go to the float overload.
      if (i < 3) value = composedColour<T>(op, src1(x, y, i), 99, src2(x, y, i), 200);
    });
    EXPECT_EQ(composeC(src1.plane, src1.picture.stride(), 99, src2.plane, src2.picture.stride(), 200, dstC.plane,
                       dstC.picture.stride(), shape.size(), op), vekStatusOk);
    ASSERT_EQ(dstC.picture, expectedC.picture) << "constants, operator " << op << ", " << shape;
  });
}

TEST(AlphaComp, ComposesPlanes) {
  expectComposedPlanes<uint8_t>(vekiAlphaComp_8u_AP4R, vekiAlphaCompC_8u_AP4R);
  expectComposedPlanes<uint16_t>(vekiAlphaComp_16u_AP4R, vekiAlphaCompC_16u_AP4R);
}

// A colour over itself stays what it is, but for the rounding of its two parts.
template <class T>
void expectColoursOverThemselves(auto compose) {
  constexpr T least = std::numeric_limits<T>::min(), most = std::numeric_limits<T>::max();
  // Signed types get colours on both sides of zero and the two ends of their range. For unsigned
  // ones least is 0, so some entries coincide.
  const std::array<T, 7> colours = {least, least + 1, least / 3, 0, 1, most / 3, most};
  for (const int op : {vekCompositeOver, vekCompositeAtop})
    for (int i = 0; i <= 100; ++i) {
      // Dividing first keeps the product within int32_t. Bytes thus move in steps of 255 / 100 = 2
      // and end at alpha 200.
      const T alpha = (T)(most / 100 * i);
      std::array<T, 7> dst;
      EXPECT_EQ(compose(colours.data(), sizeof(dst), alpha, colours.data(), sizeof(dst), most, dst.data(), sizeof(dst),
                        {7, 1}, op), vekStatusOk);
      // Both weighted parts lose a fraction. Colour 85 with alpha 100 in bytes gives 85 * 100 /
      // 255 = 33 and 85 * 155 / 255 = 51, together 84 instead of 85.
      for (int k = 0; k < 7; ++k) ASSERT_NEAR(dst[k], colours[k], 2) << "operator " << op << ", alpha " << alpha;
    }
}

TEST(AlphaComp, KeepsColoursOverThemselves) {
  expectColoursOverThemselves<uint8_t>(vekiAlphaCompC_8u_C1R);
  expectColoursOverThemselves<uint16_t>(vekiAlphaCompC_16u_C1R);
  expectColoursOverThemselves<int16_t>(vekiAlphaCompC_16s_C1R);
  expectColoursOverThemselves<int32_t>(vekiAlphaCompC_32s_C1R);
}

// Alphas and colours outside their usual range wrap or saturate, each in its way.
TEST(AlphaComp, SignedNumbersOutOfRange) {
  // Each array is one pixel, its alpha last. Operator 5 saturates: alphas of 20000 and 20000 end
  // at 32767. Operator 8 wraps: an alpha of -32768 makes the weight 32767 + 32768 = 65535, and
  // -32768 times that over full scale comes to -65537, whose low 16 bits are -1.
  const struct { int op; std::array<int16_t, 4> a, b, expected; } words[] = {
      {0, {-32768, 0, 0, 16384}, {-32768, 0, 0, 32767}, {-32768, 0, 0, 32767}},
      {6, {-32768, 0, 0, 16384}, {-32768, 0, 0, 32767}, {-32768, 0, 0, 32767}},
      {8, {5, 100, -32768, 7}, {0, 0, 0, -32768}, {10, 200, -1, 14}},
      {5, {20000, 0, 0, 20000}, {100, 0, 0, 20000}, {12268, 0, 0, 32767}},
      {6, {0, 0, 0, -20000}, {0, 0, 0, -30000}, {0, 0, 0, -2776}},
  };
  // The last row wraps too: -30000 weighted with 32767 + 20000 gives -48312, and adding -20000
  // makes -68312, which becomes -2776.
  for (const auto& c : words) {
    std::array<int16_t, 4> dst;
    EXPECT_EQ(vekiAlphaComp_16s_AC4R(c.a.data(), 8, c.b.data(), 8, dst.data(), 8, {1, 1}, c.op), vekStatusOk);
    EXPECT_EQ(dst, c.expected) << "operator " << c.op;
  }
  constexpr int32_t least = INT32_MIN, most = INT32_MAX, half = 1 << 30;
  // Quotients drop their fraction towards zero here, unlike those of int16_t: operator 1 turns
  // -2^60 / (2^31 - 1), about -536870912.25, into -536870912. In the first row least * least /
  // most is 2^31 + 1, which wraps to -most, while most + 1 under operator 5 saturates.
  const struct { int op; std::array<int32_t, 4> a, b, expected; } numbers[] = {
      {0, {least, 0, 0, least}, {0, 0, 0, 0}, {-most, 0, 0, least}},
      {0, {1000, -1000, 4000, half}, {500, 500, 500, most}, {749, -251, 2249, most}},
      {5, {most, least, 5, most}, {most, -1, 7, 1}, {most, least, 5, most}},
      {11, {most, least, 5, most}, {1, -1, 7, 1}, {most, least, 12, most}},
      {1, {0, 0, 0, -half}, {0, 0, 0, half}, {0, 0, 0, -536870912}},
      {4, {0, 0, 0, -half}, {0, 0, 0, half}, {0, 0, 0, half + 1}},
      {8, {-most, 0, 0, 0}, {0, 0, 0, -2}, {most, 0, 0, 0}},  // -(2^62 - 1) / (2^31 - 1)
  };
  for (const auto& c : numbers) {
    std::array<int32_t, 4> dst;
    EXPECT_EQ(vekiAlphaComp_32s_AC4R(c.a.data(), 16, c.b.data(), 16, dst.data(), 16, {1, 1}, c.op), vekStatusOk);
    EXPECT_EQ(dst, c.expected) << "operator " << c.op;
  }
}

TEST(AlphaComp, AtopCopiesTheBitsOfAnAlpha) {
  // The formula also multiplies colours by this alpha, and arithmetic on a signalling NaN raises
  // the invalid-operation exception. This object has to live through both calls.
  const kit::MaskedExceptions masked;
  // Integers hold the floats because a NaN never compares equal to itself. Arithmetic would set
  // its quiet bit and yield 0x7FC12345, so equal bits show that the alpha was copied.
  const uint32_t a[4] = {}, b[4] = {0, 0, 0, 0x7F812345};  // a signalling NaN
  uint32_t dst[4];
  EXPECT_EQ(vekiAlphaComp_32f_AC4R((const float*)a, 16, (const float*)b, 16, (float*)dst, 16, {1, 1}, 3), vekStatusOk);
  EXPECT_EQ(dst[3], b[3]);
  EXPECT_EQ(vekiAlphaComp_32f_AC1R((const float*)a, 4, (const float*)b + 3, 4, (float*)dst, 4, {1, 1}, 9), vekStatusOk);
  EXPECT_EQ(dst[0], b[3]);
}

// Most calls are wrong in more than one way, and the status tells which check comes first.
// Operators run from 0 to 11, so both 12 and -1 are refused. One null among four planes is enough
// for a null pointer status.
TEST(AlphaComp, PointersThenTheSizeThenTheOperator) {
  uint8_t image[4] = {1, 2, 3, 4};
  uint8_t* const planes[4] = {image, image, image, image};
  uint8_t* const incomplete[4] = {image, image, image, nullptr};
  EXPECT_EQ(vekiAlphaComp_8u_AC4R(image, 0, nullptr, 0, image, 0, {0, 1}, 12), vekStatusNullPointer);
  EXPECT_EQ(vekiAlphaComp_8u_AC4R(image, 0, image, 0, image, 0, {0, 1}, 12), vekStatusInvalidSize);
  EXPECT_EQ(vekiAlphaComp_8u_AC4R(image, 0, image, 0, image, 0, {1, 1}, 12), vekStatusBadAlphaMode);
  EXPECT_EQ(vekiAlphaCompC_8u_C1R(image, 0, 1, image, 0, 1, image, 0, {1, 1}, -1), vekStatusBadAlphaMode);
  EXPECT_EQ(vekiAlphaComp_8u_AP4R(planes, 0, incomplete, 0, planes, 0, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiAlphaCompC_8u_AP4R(planes, 0, 1, planes, 0, 1, incomplete, 0, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiAlphaCompC_8u_AP4R(planes, 0, 1, planes, 0, 1, planes, 0, {1, 1}, 12), vekStatusBadAlphaMode);
  // The refused calls must not have written to their destination.
  EXPECT_EQ(image[0], 1);
}

// --- Premultiplication ----------------------------------------------------------------------------------------

template <class T, int channels, bool alphaLast>
void expectPremultiplied(auto outOfPlace, auto inPlace) {
  const T alpha = part<T>(5, 7);
  kit::expectOneImageWith<T>(alpha, outOfPlace, inPlace, {channels, channels}, [=](T x, int c) {
    // Only the AC4 form writes the constant into the alpha channel; C4 multiplies all four
    // channels alike. In bytes alpha is 180, so a colour of 200 becomes 200 * 180 / 255 = 141.
    return alphaLast && c == 3 ? alpha : (T)Scale<T>::product(x, alpha);
  });
}

template <class T>
void expectPremultipliedByOwnAlpha(auto outOfPlace, auto inPlace, auto planes, auto planesInPlace, auto planesC,
                                   auto planesCInPlace) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src = kit::Picture<T>::random(shape, 4, 1);
    auto dst = kit::Picture<T>::random(shape, 4, 2), srcDst = src, expected = dst, expectedInPlace = src;
    // Makes a model for any source that is called with x, y and a channel or plane, so it serves
    // Picture and Planes alike. It holds the source by reference, which must therefore outlive it.
    const auto multiply = [](const auto& src) {
      return [&](int x, int y, int c, T& value) {
        value = c == 3 ? src(x, y, 3) : (T)Scale<T>::product(src(x, y, c), src(x, y, 3));
      };
    };
    expected.forEach(multiply(src));
    expectedInPlace.forEach(multiply(src));
    EXPECT_EQ(outOfPlace(src.data(), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape;
    EXPECT_EQ(inPlace(srcDst.data(), srcDst.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(srcDst, expectedInPlace) << shape;

    const Planes<T> from(shape, 1);
    const int32_t stride = from.picture.stride();
    Planes<T> to(shape, 2), changed = from, toC = to, changedC = from, result = to, resultC = to;
    result.forEach(multiply(from));
    resultC.forEach([&](int x, int y, int i, T& value) {
      // Premultiplying by a constant writes that constant into the alpha plane, whereas composing
      // with constants leaves the plane alone.
      value = i == 3 ? 99 : (T)Scale<T>::product(from(x, y, i), 99);
    });
    EXPECT_EQ(planes(from.plane, stride, to.plane, stride, shape.size()), vekStatusOk);
    ASSERT_EQ(to.picture, result.picture) << "planes, " << shape;
    EXPECT_EQ(planesInPlace(changed.plane, stride, shape.size()), vekStatusOk);
    // Compares elements only. The pictures changed in place began as copies of from, so the bytes
    // between their rows differ from those of the expected results, which were copied from to.
    const auto expectEqual = [&](Planes<T>& actual, const Planes<T>& expected) {
      actual.forEach([&](int x, int y, int i, T& value) { ASSERT_EQ(value, expected(x, y, i)) << shape; });
    };
    expectEqual(changed, result);
    EXPECT_EQ(planesC(from.plane, stride, 99, toC.plane, stride, shape.size()), vekStatusOk);
    ASSERT_EQ(toC.picture, resultC.picture) << "planes and constant, " << shape;
    EXPECT_EQ(planesCInPlace(99, changedC.plane, stride, shape.size()), vekStatusOk);
    expectEqual(changedC, resultC);
  }
}

// Pastes the type code into the function names, so 8u leads to vekiAlphaPremulC_8u_C1R. The last
// line brings its own semicolon, and uses need none.
#define EXPECT_PREMULTIPLIED(type, T)                                                                                \
  expectPremultiplied<T, 1, false>(vekiAlphaPremulC_##type##_C1R, vekiAlphaPremulC_##type##_C1IR);                   \
  expectPremultiplied<T, 3, false>(vekiAlphaPremulC_##type##_C3R, vekiAlphaPremulC_##type##_C3IR);                   \
  expectPremultiplied<T, 4, false>(vekiAlphaPremulC_##type##_C4R, vekiAlphaPremulC_##type##_C4IR);                   \
  expectPremultiplied<T, 4, true>(vekiAlphaPremulC_##type##_AC4R, vekiAlphaPremulC_##type##_AC4IR);                  \
  expectPremultipliedByOwnAlpha<T>(vekiAlphaPremul_##type##_AC4R, vekiAlphaPremul_##type##_AC4IR,                    \
                                   vekiAlphaPremul_##type##_AP4R, vekiAlphaPremul_##type##_AP4IR,                    \
                                   vekiAlphaPremulC_##type##_AP4R, vekiAlphaPremulC_##type##_AP4IR);

TEST(AlphaPremul, MultipliesColoursAndSetsTheAlpha) {
  EXPECT_PREMULTIPLIED(8u, uint8_t)
  EXPECT_PREMULTIPLIED(16u, uint16_t)
}

// Every product of two bytes, and words around each multiple of full scale.
TEST(AlphaPremul, RoundsDown) {
  std::vector<uint8_t> bytes(256), products(256);
  for (int i = 0; i < 256; ++i) bytes[i] = (uint8_t)i;
  for (int alpha = 0; alpha < 256; ++alpha) {
    vekiAlphaPremulC_8u_C1R(bytes.data(), 256, (uint8_t)alpha, products.data(), 256, {256, 1});
    // The integer division is the rule to meet: 200 * 85 / 255 is 66.67 and has to give 66, where
    // rounding to nearest would give 67.
    for (int i = 0; i < 256; ++i) ASSERT_EQ(products[i], i * alpha / 255) << i << " * " << alpha;
  }
  std::vector<uint16_t> words(65536), wordProducts(65536);
  for (int i = 0; i < 65536; ++i) words[i] = (uint16_t)i;
  for (uint32_t alpha : {1, 2, 255, 256, 257, 32767, 32768, 50000, 65533, 65534, 65535}) {
    vekiAlphaPremulC_16u_C1R(words.data(), 0, (uint16_t)alpha, wordProducts.data(), 0, {65536, 1});
    // Both factors are unsigned because 65535 * 65535 = 4294836225 fits in 32 bits only without a
    // sign.
    for (uint32_t i = 0; i < 65536; ++i) ASSERT_EQ(wordProducts[i], i * alpha / 65535) << i << " * " << alpha;
  }
}

// --- Colour key -----------------------------------------------------------------------------------------------

template <class T, int channels>
void expectReplaced(auto replace) {
  const T key[4] = {1, 0, 1, 1};
  for (const kit::Shape& shape : kit::shapes()) {
    auto src1 = kit::Picture<T>::random(shape, channels, 1);
    // Leaves just 0 and 1 in each channel, so that matches occur often: about one pixel in two
    // with one channel and one in sixteen with four.
    src1.forEach([](int, int, int, T& value) { value &= 1; });
    const auto src2 = kit::Picture<T>::random(shape, channels, 2);
    auto dst = kit::Picture<T>::random(shape, channels, 3), expected = dst;
    expected.forEach([&](int x, int y, int c, T& value) {
      // One differing channel is enough to keep the pixel of src1. A match takes every channel
      // from src2, the fourth included.
      bool keyed = true;
      for (int i = 0; i < channels; ++i) keyed &= src1(x, y, i) == key[i];
      value = keyed ? src2(x, y, c) : src1(x, y, c);
    });
    EXPECT_EQ(replace(src1.data(), src1.stride(), src2.data(), src2.stride(), dst.data(), dst.stride(), shape.size(),
                      kit::perChannel<channels>(key)), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape;
  }
}

TEST(ColorKey, ReplacesPixelsThatMatchInEveryChannel) {
  expectReplaced<uint8_t, 1>(vekiCompColorKey_8u_C1R);
  expectReplaced<uint8_t, 3>(vekiCompColorKey_8u_C3R);
  expectReplaced<uint8_t, 4>(vekiCompColorKey_8u_C4R);
  expectReplaced<uint16_t, 1>(vekiCompColorKey_16u_C1R);
  expectReplaced<uint16_t, 3>(vekiCompColorKey_16u_C3R);
  expectReplaced<uint16_t, 4>(vekiCompColorKey_16u_C4R);
  expectReplaced<int16_t, 1>(vekiCompColorKey_16s_C1R);
  expectReplaced<int16_t, 3>(vekiCompColorKey_16s_C3R);
  expectReplaced<int16_t, 4>(vekiCompColorKey_16s_C4R);
}

TEST(ColorKey, ComposesTheOtherPixels) {
  const uint8_t key[4] = {1, 0, 1, 1};
  // Only the six operators for plain colours are run, as this function refuses 6 and above.
  forEachOperator(6, [&](int op, const kit::Shape& shape) {
    auto src1 = kit::Picture<uint8_t>::random(shape, 4, 1);
    // Two columns of three get exactly the key 1, 0, 1, 1, and the others stay random. The model
    // below can then decide by the column instead of comparing channels.
    src1.forEach([](int x, int, int c, uint8_t& value) { if (x % 3) value = c != 1; });
    const auto src2 = kit::Picture<uint8_t>::random(shape, 4, 2);
    auto dst = kit::Picture<uint8_t>::random(shape, 4, 3), expected = dst;
    expected.forEach([&](int x, int y, int c, uint8_t& value) {
      if (c == 3) return;
      // Keyed pixels show src2 unweighted, and the rest are composed with the alphas 151 and 101.
      // The fourth channel of the destination stays as it was in both cases.
      value = x % 3 ? src2(x, y, c) : composedColour<uint8_t>(op, src1(x, y, c), 151, src2(x, y, c), 101);
    });
    EXPECT_EQ(vekiAlphaCompColorKey_8u_AC4R(src1.data(), src1.stride(), 151, src2.data(), src2.stride(), 101,
                                            dst.data(), dst.stride(), shape.size(), key, op), vekStatusOk);
    ASSERT_EQ(dst, expected) << "operator " << op << ", " << shape;
  });
}

TEST(ColorKey, Checks) {
  uint8_t image[4] = {};
  EXPECT_EQ(vekiCompColorKey_8u_C3R(image, 0, image, 0, image, 0, {0, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiCompColorKey_8u_C3R(image, 0, image, 0, image, 0, {0, 1}, image), vekStatusInvalidSize);
  // The strides of the first source and the destination hold the one pixel of three bytes; the
  // second source's is 0.
  EXPECT_EQ(vekiCompColorKey_8u_C3R(image, 3, image, 0, image, 3, {1, 1}, image), vekStatusInvalidStep);
  const auto compose = vekiAlphaCompColorKey_8u_AC4R;
  EXPECT_EQ(compose(image, 0, 1, image, 0, 1, image, 0, {0, 1}, nullptr, 6), vekStatusNullPointer);
  // Operator 6 is valid for plain composition but not here. The call before shows that a null key
  // is reported ahead of it.
  EXPECT_EQ(compose(image, 0, 1, image, 0, 1, image, 0, {1, 1}, image, 6), vekStatusBadAlphaMode);
}

}  // namespace
