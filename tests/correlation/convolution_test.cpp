/*
 * Runs the nine vekiConv functions on random and chosen pictures and compares them with slow
 * models. Tables hold the functions under one signature, and convolve() calls them: it asks for
 * the work buffer's size, runs the function and checks that it wrote nothing beside the pixels.
 * sumAt() gives the plain sum for one result pixel; expectExact() wants its rounded value, while
 * expectNear() allows for the error of a Fourier transform. Where the order of float additions
 * matters, the tests repeat it step by step. The last tests cover buffer sizes and the statuses
 * for arguments that are refused.
 */
#include <cfloat>
#include <cmath>
#include <optional>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/convolution.h"
#include "vek/fourier.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// --- The nine functions -------------------------------------------------------------------------------------------

template <class T>
struct Convolution {
  // Goes to vekiConvGetBufferSize together with the channel count, so both must agree with the
  // function behind run.
  VekElementType type;
  int channels;
  // Takes a divisor for each type, so that the tests can treat all functions alike. The float
  // functions have none, and their wrappers drop it.
  VekStatus (*run)(const Picture<T>&, const Picture<T>&, T* dst, int32_t stride, int32_t divisor, VekAlgorithmMode,
                   uint8_t*);
};

// The arguments after channels are pasted in front of mode, so they must end in a comma: "divisor,
// " makes the call end in stride, divisor, mode, work, and no arguments make it end in stride,
// mode, work, as the float functions want it. The lambda captures nothing, which is what lets it
// become the plain function pointer in run.
#define CONVOLUTION(T, type, name, channels, ...)                                                                  \
  Convolution<T>{type, channels, [](const Picture<T>& a, const Picture<T>& b, T* dst, int32_t stride,              \
                                    [[maybe_unused]] int32_t divisor, VekAlgorithmMode mode, uint8_t* work) {      \
    return name(a.data(), a.stride(), a.shape().size(), b.data(), b.stride(), b.shape().size(), dst, stride,       \
                __VA_ARGS__ mode, work);                                                                           \
  }}
const Convolution<uint8_t> of8u[] = {CONVOLUTION(uint8_t, vekElement8u, vekiConv_8u_C1R, 1, divisor, ),
                                     CONVOLUTION(uint8_t, vekElement8u, vekiConv_8u_C3R, 3, divisor, ),
                                     CONVOLUTION(uint8_t, vekElement8u, vekiConv_8u_C4R, 4, divisor, )};
const Convolution<int16_t> of16s[] = {CONVOLUTION(int16_t, vekElement16s, vekiConv_16s_C1R, 1, divisor, ),
                                      CONVOLUTION(int16_t, vekElement16s, vekiConv_16s_C3R, 3, divisor, ),
                                      CONVOLUTION(int16_t, vekElement16s, vekiConv_16s_C4R, 4, divisor, )};
const Convolution<float> of32f[] = {CONVOLUTION(float, vekElement32f, vekiConv_32f_C1R, 1),
                                    CONVOLUTION(float, vekElement32f, vekiConv_32f_C3R, 3),
                                    CONVOLUTION(float, vekElement32f, vekiConv_32f_C4R, 4)};

// Without the valid bit the result has a pixel for each place where the pictures overlap, with it
// only for those where one lies wholly within the other: widths 40 and 15 give 54 or 26. The valid
// size has a meaning only if one picture fits into the other in both directions; abs makes it
// unimportant which one.
VekImageSize resultSize(VekImageSize a, VekImageSize b, VekAlgorithmMode mode) {
  if (!(mode & vekShapeValid)) return {a.width + b.width - 1, a.height + b.height - 1};
  return {std::abs(a.width - b.width) + 1, std::abs(a.height - b.height) + 1};
}

// The result, in memory of exactly its size, with a work buffer of exactly the size asked for.
template <class T>
Picture<T> convolve(const Convolution<T>& convolution, const Picture<T>& a, const Picture<T>& b, int32_t divisor,
                    VekAlgorithmMode mode) {
  const VekImageSize size = resultSize(a.shape().size(), b.shape().size(), mode);
  // Filled with random values, so that a pixel which the function leaves out keeps a value that is
  // most likely wrong. The gap between rows and the guarded edge are taken from a.
  auto dst = Picture<T>::random({size.width, size.height, a.shape().gap, a.shape().edge}, convolution.channels, 3);
  const auto before = dst;
  int32_t workSize = 0;
  // EXPECT and not ASSERT, which cannot be used in a function that returns a value. A failure is
  // noted and the run goes on.
  EXPECT_EQ(vekiConvGetBufferSize(a.shape().size(), b.shape().size(), convolution.type, convolution.channels, mode,
                                  &workSize), vekStatusOk);
  const kit::CallerMemory work(workSize);
  EXPECT_EQ(convolution.run(a, b, dst.data(), dst.stride(), divisor, mode, work.begin()), vekStatusOk);
  // Lays the result's pixels over the picture as it was before the call. Whatever still differs
  // from dst can then only lie outside the pixels.
  auto gaps = before;
  gaps.forEach([&](int x, int y, int c, T& value) { value = dst(x, y, c); });
  EXPECT_EQ(gaps, dst) << "something else was written";
  return dst;
}

// --- The model ----------------------------------------------------------------------------------------------------

struct Sum {
  // The magnitude adds the products without their signs. It stays large where products cancel out,
  // which makes it the measure for rounding errors in expectNear.
  double value = 0, magnitude = 0;
};

// Multiplies b(i, j) with a(x - i, y - j), so one picture runs backwards over the other, and adds
// the products in double precision. Swapping a and b gives the same products.
template <class T>
Sum sumAt(const Picture<T>& a, const Picture<T>& b, VekAlgorithmMode mode, int x, int y, int c) {
  if (mode & vekShapeValid) {
    // The valid result is a cutout of the full one that begins where the smaller extent is covered
    // for the first time. With widths 40 and 15, x = 0 becomes 14, and i then runs over all of 0
    // to 14.
    x += std::min(a.shape().width, b.shape().width) - 1;
    y += std::min(a.shape().height, b.shape().height) - 1;
  }
  Sum sum;
  // The bounds keep both factors inside their pictures, so nothing is assumed about pixels beyond
  // the edges. With widths 40 and 3, x = 41 leaves only i = 2, which meets the last pixel, 39.
  for (int j = std::max(0, y - a.shape().height + 1); j <= std::min(y, b.shape().height - 1); ++j)
    for (int i = std::max(0, x - a.shape().width + 1); i <= std::min(x, b.shape().width - 1); ++i) {
      // A double holds the product of two floats or two words exactly, so only the additions can
      // round.
      const double product = (double)a(x - i, y - j, c) * b(i, j, c);
      sum.value += product;
      sum.magnitude += std::abs(product);
    }
  return sum;
}

// Values whose sums floats hold exactly.
template <class T>
Picture<T> smallValues(const kit::Shape& shape, int channels, unsigned seed) {
  auto picture = Picture<T>::random(shape, channels, seed);
  // Leaves whole numbers from -99 to 99. A product is at most 9801, so up to 1711 of them stay
  // below 2 to the power of 24, where floats still hold each whole number. Kernels for this model
  // must not overlap the image in more pixels than that. Bytes keep their full range.
  if constexpr (sizeof(T) > 1) picture.forEach([](int, int, int, T& value) { value = (T)((int)value % 100); });
  return picture;
}

// Wants each pixel equal to the model's sum, scaled and rounded as the functions do it. Expected
// starts as a copy of dst, so the bytes between rows agree and only pixels can differ. The ASSERT
// leaves this function only; the calling test goes on with its next case.
template <class T>
void expectExact(const Convolution<T>& convolution, const kit::Shape& shapeA, const kit::Shape& shapeB, int32_t divisor,
                 VekAlgorithmMode mode) {
  SCOPED_TRACE(testing::Message() << "type " << convolution.type << ", " << convolution.channels << " channels, "
                                  << shapeA << ", with " << shapeB.width << " x " << shapeB.height << ", mode " << mode
                                  << ", divisor " << divisor);
  const auto a = smallValues<T>(shapeA, convolution.channels, 1), b = smallValues<T>(shapeB, convolution.channels, 2);
  auto dst = convolve(convolution, a, b, divisor, mode), expected = dst;
  // Small full results of bytes round halves up, the others round them to even. A sum of 5 with
  // divisor 2 is 2.5, which becomes 3 here and 2 elsewhere.
  const bool halvesUp = sizeof(T) == 1 && !(mode & vekShapeValid) && std::max(shapeA.width, shapeB.width) < 4;
  expected.forEach([&](int x, int y, int c, T& value) {
    // The sum is multiplied with the rounded reciprocal, not divided. For divisors that are no
    // power of two the two can differ in the last bit, so the order of these steps belongs to the
    // expected result.
    const volatile float factor = 1.0f / divisor, result = (float)sumAt(a, b, mode, x, y, c).value * factor;
    if constexpr (std::is_same_v<T, float>) {
      // Here value is still what the function returned. Times 0 it keeps its sign, so 0 and -0
      // both pass, while any other number turns into a zero and fails the comparison.
      value = result == 0 ? value * 0 : result;  // whatever the sign of a 0
    } else {
      const float rounded = halvesUp ? std::trunc(result + 0.5f) : std::rint(result);
      // Clamped while still a float, because converting a float that is out of the integer type's
      // range is undefined.
      value = (T)std::clamp<float>(rounded, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
    }
  });
  ASSERT_EQ(dst, expected);
}

// The three tables have different element types, so f must accept each of them, as a lambda with
// an auto parameter does.
template <class F>
void forEachConvolution(F f) {
  for (const auto& convolution : of8u) f(convolution);
  for (const auto& convolution : of16s) f(convolution);
  for (const auto& convolution : of32f) f(convolution);
}

// --- Direct sums --------------------------------------------------------------------------------------------------

TEST(Conv, SumsDirectly) {
  const kit::Shape kernels[] = {{1, 1, 0, GuardedMemory::endsAtGuard}, {2, 3, 1, GuardedMemory::beginsAtGuard},
                                {3, 1, 0, GuardedMemory::endsAtGuard}, {5, 2, 3, GuardedMemory::endsAtGuard},
                                {8, 2, 0, GuardedMemory::endsAtGuard}, {11, 3, 0, GuardedMemory::beginsAtGuard}};
  // Counts calls across all shapes and functions, not per shape, which spreads the kernels and
  // divisors over them. The first call has i = 1 and takes kernels[1] with divisor 1; i = 6 takes
  // kernels[0] with divisor 2. The pairing repeats after 24 calls.
  int i = 0;
  for (const kit::Shape& shape : kit::shapes())
    forEachConvolution([&](const auto& convolution) {
      const kit::Shape& kernel = kernels[++i % 6];
      const bool isFloat = convolution.type == vekElement32f;
      // 16-bit coefficients of one channel are divided themselves.
      const int32_t divisors[] = {1, 2, 64, -4}, divisor = isFloat ? 1 : divisors[i / 6 % 4];
      expectExact(convolution, shape, kernel, divisor, vekShapeFull | vekMethodDirect);
      // The same pictures with their roles exchanged, so that the second one is often the larger.
      expectExact(convolution, kernel, shape, divisor, vekShapeFull | vekMethodDirect);
      // A kernel that is wider but lower than the image, or narrower but taller, has no valid
      // result. The return ends this call of the lambda, not the test.
      if ((kernel.width <= shape.width) != (kernel.height <= shape.height)) return;
      expectExact(convolution, shape, kernel, divisor, vekShapeValid | vekMethodDirect);
    });
}

TEST(Conv, SumsLargeKernelsDirectly) {
  forEachConvolution([](const auto& convolution) {
    const kit::Shape image = {150, 4, 1, GuardedMemory::endsAtGuard}, kernel = {143, 3, 0, GuardedMemory::endsAtGuard};
    const int32_t divisor = convolution.type == vekElement32f ? 1 : 1 << 14;
    // The last mode names no method and leaves the choice to the function, yet the result must
    // still be exact.
    for (const int32_t mode : {vekShapeFull | vekMethodDirect, vekShapeValid | vekMethodDirect, vekShapeValid | 0}) {
      expectExact(convolution, image, kernel, divisor, mode);
      expectExact(convolution, {450, 45, 1, GuardedMemory::endsAtGuard}, {1, 37, 0, GuardedMemory::endsAtGuard},
                  divisor, mode);
    }
    // Valid results of 2 x 71 pixels, again without a method in the mode. The values must be exact
    // at both widths.
    for (const int width : {24, 25})
      expectExact(convolution, {width + 1, 98, 0, GuardedMemory::endsAtGuard},
                  {width, 28, 0, GuardedMemory::endsAtGuard}, divisor, vekShapeValid);
    expectExact(convolution, {1100, 2, 0, GuardedMemory::endsAtGuard}, {9, 2, 0, GuardedMemory::endsAtGuard}, divisor,
                vekShapeFull | vekMethodDirect);
  });
}

// So many products of bytes that 32 bits might not hold their sum.
TEST(Conv, SumsVeryLargeKernelsOfBytes) {
  const auto ends = GuardedMemory::endsAtGuard;
  for (const auto& convolution : of8u) {
    // 34000 products of up to 65025 can reach 2210850000, which is more than int32_t holds. The
    // divisor brings a typical sum to the middle of the byte range, so that errors are not hidden
    // by clamping.
    expectExact(convolution, {230, 171, 0, ends}, {200, 170, 0, ends}, 1 << 22, vekShapeValid | vekMethodDirect);
    // The second picture has 33300 coefficients, but at most 3 x 2 of them overlap the first one.
    // The sums stay small, and so must the divisor.
    expectExact(convolution, {3, 2, 0, ends}, {3, 11100, 0, ends}, 1 << 9, vekShapeFull | vekMethodDirect);
  }
}

// Sums of bytes beyond 2 to the power of 31, and of words.
TEST(Conv, NeverWraps) {
  const kit::Shape shape = {200, 180, 0, GuardedMemory::endsAtGuard};
  for (const auto& convolution : of8u) {
    Picture<uint8_t> white(shape, convolution.channels);
    white.forEach([](int, int, int, uint8_t& value) { value = 255; });
    for (const VekAlgorithmMode mode : {vekShapeValid | vekMethodDirect, vekShapeValid | vekMethodAuto})
      for (int c = 0; c < convolution.channels; ++c) {
        // Both pictures have the same size, so the valid result is one pixel, the sum of 36000
        // products of 65025, or 2340900000. If that wrapped to a negative number, it would be
        // clamped to 0 and not to 255.
        EXPECT_EQ(convolve(convolution, white, white, 1, mode)(0, 0, c), 255);
        EXPECT_EQ(convolve(convolution, white, white, 200 * 180 * 255, mode)(0, 0, c), 255);
      }
  }
  // The square of -32768 is 2 to the power of 30, so two products already exceed int32_t by one.
  // The first pixel of the full result has a single product, that of the valid result has all of
  // them.
  for (const auto& convolution : of16s)
    for (const int width : {1, 2, 8}) {
      Picture<int16_t> black({width, 1, 0, GuardedMemory::endsAtGuard}, convolution.channels);
      black.forEach([](int, int, int, int16_t& value) { value = -32768; });
      EXPECT_EQ(convolve(convolution, black, black, 1, vekShapeFull | vekMethodDirect)(0, 0), 32767);
      EXPECT_EQ(convolve(convolution, black, black, 1, vekShapeValid | vekMethodDirect)(0, 0), 32767);
    }
}

template <class T>
Picture<T> flat(int width, int height, int channels, T value) {
  Picture<T> picture({width, height, 0, GuardedMemory::endsAtGuard}, channels);
  picture.forEach([=](int, int, int, T& pixel) { pixel = value; });
  return picture;
}

// Sums of so many equal products drift away in single precision.
TEST(Conv, SumsVeryLargeKernelsOfFloats) {
  for (const auto& convolution : of32f)
    for (const auto& [width, height] : {std::pair{300, 300}, {1, 30000}})
      for (const VekAlgorithmMode method : {vekMethodDirect, vekMethodAuto}) {
        const auto image = flat(width + 1, height, convolution.channels, 0.1f);
        const auto kernel = flat(width, height, convolution.channels, 0.7f);
        const auto dst = convolve(convolution, image, kernel, 1, vekShapeValid | method);
        // Compared as a ratio, so the tolerance grows with the sum: 90000 products of 0.07 make
        // 6300, which may be off by 0.63.
        EXPECT_NEAR(dst(0, 0) / (width * height * 0.07), 1, 1e-4)
            << convolution.channels << " channels, " << width << " x " << height << ", method " << method;
      }
}

// Words keep each level, also where the sum of two products is 2 to the power of 31. One channel has sums of its own,
// which callers know to be off by one.
TEST(Conv, SumsVeryLargeKernelsOfWords) {
  const int width = 40000;
  // In the first case 40000 products of 31999 are divided by 40000 again. In the second, 40000
  // times 2 to the power of 30 over INT32_MAX is just above 20000, half the width.
  const struct { int16_t pixel, coefficient; int32_t divisor, result; } cases[] = {
      {31999, 1, width, 31999}, {-32768, -32768, INT32_MAX, width / 2}};
  for (const auto& convolution : of16s)
    for (const auto& c : cases) {
      const auto image = flat(width + 1, 1, convolution.channels, c.pixel);
      const auto kernel = flat(width, 1, convolution.channels, c.coefficient);
      // The comparison at the end of the tolerance counts as 1 for one channel and as 0 for the
      // others, which must be exact.
      for (const VekAlgorithmMode method : {vekMethodDirect, vekMethodAuto})
        EXPECT_NEAR(convolve(convolution, image, kernel, c.divisor, vekShapeValid | method)(1, 0), c.result,
                    convolution.channels == 1)
            << convolution.channels << " channels, method " << method;
    }
}

// --- The order of additions ---------------------------------------------------------------------------------------

// Products that may not exist: what is missing changes no sum.
struct Term {
  std::optional<float> value;
  // A missing operand is passed over without any addition. A 0 in its place would turn a sum of -0
  // into 0, and with a coefficient that is no number it would spoil the sum.
  friend Term operator+(Term a, Term b) {
    if (!a.value) return b;
    if (!b.value) return a;
    const volatile float sum = *a.value + *b.value;
    return {sum};
  }
};

// The sum for pixel (x, y), from groups of products that `add` adds to it.
template <int group, class F>
float sumInGroups(const Picture<float>& image, const Picture<float>& kernel, bool isFull, int x, int y, int c, F add) {
  const int width = kernel.shape().width, height = kernel.shape().height;
  // Groups of 8 leave the incomplete group of each row for a second pass over all rows. Groups of
  // 4 take it at the end of its own row.
  const bool restLast = group == 8, fromBottom = isFull && group == 4;
  Term sum;
  if (group == 4) sum.value = 0;  // which shows where all products are -0
  for (int pass = 0; pass < (restLast ? 2 : 1); ++pass)
    for (int i = 0; i < height; ++i) {
      // Going from the last kernel row to the first walks down the image, since the two rows have
      // a constant sum. Full results in groups of 4 start with kernel row 0 and so walk up.
      const int row = fromBottom ? i : height - 1 - i;
      const int sourceY = (isFull ? y : y + height - 1) - row;
      if (sourceY < 0 || sourceY >= image.shape().height) continue;
      for (int first = 0; first < width; first += group) {
        const int n = std::min(group, width - first);
        // A kernel 19 wide has groups of 8, 8 and 3. The first two are taken in pass 0, the last
        // one in pass 1.
        if (restLast && (n < group) != (pass == 1)) continue;
        Term p[8];
        for (int k = 0; k < n; ++k) {
          // Valid results read the image from left to right and the kernel backwards, full results
          // the other way round. Either way column and sourceX add up to a constant: x, or x +
          // width - 1 for valid results.
          const int column = isFull ? first + k : width - 1 - first - k, sourceX = isFull ? x - column : x + first + k;
          // The 0 only avoids reading beside the image. It is never stored, so such a product
          // stays missing and is not added as a zero.
          const volatile float product =
              sourceX < 0 || sourceX >= image.shape().width ? 0 : image(sourceX, sourceY, c) * kernel(column, row, c);
          if (sourceX >= 0 && sourceX < image.shape().width) p[k].value = product;
        }
        // Entries from n on are missing too, so add may name all of its places whatever the
        // group's size.
        sum = add(sum, p, n);
      }
    }
  // Needs at least one product, which each pixel of a full or valid result has.
  return *sum.value;
}

TEST(Conv, AddsFloatsInOneOrder) {
  for (const auto& convolution : of32f)
    for (const bool isFull : {true, false}) {
      if (convolution.channels == 1 && !isFull) continue;  // the general filter's
      for (const int kernelWidth : {1, 2, 3, 4, 5, 6, 7, 8, 9, 15, 19})
        for (const int width : {kernelWidth, kernelWidth + 1, 33}) {
          const kit::Shape shape = {width, 3, 0, GuardedMemory::endsAtGuard};
          auto image = Picture<float>::random(shape, convolution.channels, 1);
          // Zeros in the first two columns give pixels whose products are all 0 or -0, where the
          // sign of the result tells how the sum was begun.
          image.forEach([](int x, int, int, float& value) { if (x < 2) value = 0; });
          const auto kernel = Picture<float>::random({kernelWidth, 2, 1, GuardedMemory::endsAtGuard},
                                                     convolution.channels, 2);
          const auto dst = convolve(convolution, image, kernel, 1,
                                    (isFull ? vekShapeFull : vekShapeValid) | vekMethodDirect);
          auto expected = dst;
          expected.forEach([&](int x, int y, int c, float& value) {
            // Up to three channels add in groups of 8, four channels in groups of 4. Only the
            // brackets in these formulas matter, as swapping the two operands of one addition does
            // not change its result.
            if (convolution.channels < 4)
              value = sumInGroups<8>(image, kernel, isFull, x, y, c, [&](Term a, const Term* p, int) {
                if (isFull) return (((((p[4] + p[5]) + (p[6] + p[7])) + a) + p[0]) + p[3]) + (p[1] + p[2]);
                return (((((a + p[0]) + p[3]) + (p[1] + p[2])) + p[4]) + p[5]) + (p[6] + p[7]);
              });
            else
              value = sumInGroups<4>(image, kernel, isFull, x, y, c, [&](Term a, const Term* p, int n) {
                // The form depends on n, which counts the kernel columns in the group, even those
                // that lie beside the image. A group of 4 at the edge thus keeps the brackets of a
                // whole one and only lacks some products.
                if (isFull) return n == 4 ? (p[0] + a) + ((p[1] + p[2]) + p[3]) : ((a + p[0]) + p[1]) + p[2];
                if (n == 4) return ((p[2] + p[1]) + p[0]) + (p[3] + a);
                return n == 3 ? (p[1] + p[0]) + (p[2] + a) : (a + p[1]) + p[0];
              });
          });
          ASSERT_EQ(dst, expected) << convolution.channels << " channels, " << (isFull ? "full, " : "valid, ") << width
                                   << " with " << kernelWidth;
        }
    }
}

// A coefficient that is no number reaches the pixels that it is multiplied with.
TEST(Conv, LeavesOutWhatLiesOutside) {
  for (const auto& convolution : of32f)
    for (const int width : {3, 20}) {
      const auto image = smallValues<float>({width, 2, 0, GuardedMemory::endsAtGuard}, convolution.channels, 1);
      auto kernel = smallValues<float>({3, 1, 0, GuardedMemory::endsAtGuard}, convolution.channels, 2);
      // Column 1 meets image pixels at x = 1 to x = width. If the outside were taken as zeros, 0
      // times NaN would also spoil the pixels at 0 and at width + 1.
      kernel.set(1, 0, 0, NAN);
      const auto dst = convolve(convolution, image, kernel, 1, vekShapeFull | vekMethodDirect);
      for (int x = 0; x < width + 2; ++x) EXPECT_EQ(std::isnan(dst(x, 0)), x >= 1 && x <= width) << width << ", " << x;
    }
}

// Pairs of products are added exactly, and each pair's sum is rounded.
TEST(Conv, AddsPairsOfWords) {
  for (const auto& convolution : of16s) {
    const int width = 40, kernelWidth = 7;
    const auto image = Picture<int16_t>::random({width, 1, 0, GuardedMemory::endsAtGuard}, convolution.channels, 1);
    const auto kernel = Picture<int16_t>::random({kernelWidth, 1, 0, GuardedMemory::endsAtGuard}, convolution.channels,
                                                 2);
    // A power of two, so the division below adds no rounding of its own and the result shows how
    // the sum was rounded.
    const int32_t divisor = 1 << 17;
    const auto dst = convolve(convolution, image, kernel, divisor, vekShapeFull | vekMethodDirect);
    auto expected = dst;
    expected.forEach([&](int x, int, int c, int16_t& value) {
      volatile float sum = 0;
      // Seven coefficients make the pairs 0 and 1, 2 and 3, 4 and 5, and then 6 alone. Pairs are
      // counted from the kernel's start, also where one of the two lies beside the image.
      for (int k = 0; k < kernelWidth; k += 2) {
        // Two products of -32768 with itself make 2 to the power of 31, which int32_t cannot hold.
        // The pair becomes a float only once it is complete.
        int64_t pair = 0;
        for (int i = k; i < std::min(k + 2, kernelWidth); ++i)
          if (x - i >= 0 && x - i < width) pair += (int64_t)image(x - i, 0, c) * kernel(i, 0, c);
        sum = sum + (float)pair;
      }
      value = (int16_t)std::clamp(std::rint(sum / divisor), -32768.0f, 32767.0f);
    });
    ASSERT_EQ(dst, expected);
  }
}

// --- Fourier transforms -------------------------------------------------------------------------------------------

template <class T>
void expectNear(const Convolution<T>& convolution, const kit::Shape& shapeA, const kit::Shape& shapeB, int32_t divisor,
                VekAlgorithmMode mode) {
  const auto a = Picture<T>::random(shapeA, convolution.channels, 1);
  const auto b = Picture<T>::random(shapeB, convolution.channels, 2);
  const auto dst = convolve(convolution, a, b, divisor, mode);
  Picture<double> sums(dst.shape(), convolution.channels);
  double largest = 0;
  sums.forEach([&](int x, int y, int c, double& value) {
    const Sum sum = sumAt(a, b, mode, x, y, c);
    value = sum.value;
    // Taken over all pixels and channels before anything is compared. A transform spreads its
    // rounding errors over the block, so even a pixel with a small sum can be off by an amount
    // that fits the largest.
    largest = std::max(largest, sum.magnitude);
  });
  sums.forEach([&](int x, int y, int c, double& value) {
    using Limits = std::numeric_limits<T>;
    // If the largest magnitude is 6502500, from 100 products of 255 x 255, and the divisor is 400,
    // this allows about 0.016. Integers get another 0.5 for their rounding. Expected values are
    // clamped first, as the results are.
    double expected = value / divisor, error = largest * 0x1p-20 / std::abs(divisor);
    if constexpr (!std::is_same_v<T, float>) {
      expected = std::clamp<double>(expected, Limits::min(), Limits::max());
      error += 0.5 + 1e-6 * std::abs(expected);
    }
    EXPECT_NEAR(dst(x, y, c), expected, error)
        << "type " << convolution.type << ", " << convolution.channels << " channels, " << shapeA << ", with "
        << shapeB.width << " x " << shapeB.height << ", mode " << mode << ", at " << x << ", " << y;
  });
}

TEST(Conv, ConvolvesBlocks) {
  const auto ends = GuardedMemory::endsAtGuard, begins = GuardedMemory::beginsAtGuard;
  const std::pair<kit::Shape, kit::Shape> pairs[] = {
      {{1, 1, 0, ends}, {1, 1, 0, ends}},     {{2, 2, 0, ends}, {2, 2, 0, ends}},
      {{20, 20, 1, begins}, {3, 3, 0, ends}}, {{2, 4, 0, ends}, {2, 2, 0, ends}},
      {{100, 7, 3, ends}, {2, 5, 0, begins}}, {{10, 60, 0, ends}, {20, 5, 0, ends}},
      {{33, 40, 0, begins}, {30, 17, 5, ends}}};
  forEachConvolution([&](const auto& convolution) {
    // The negative divisor for words turns the sign of each result.
    const int32_t divisor = convolution.type == vekElement32f ? 1 : convolution.type == vekElement8u ? 400 : -70000;
    for (const auto& [a, b] : pairs) {
      expectNear(convolution, a, b, divisor, vekShapeFull | vekMethodFourier);
      // The pictures must fit into each other for a valid result. With equal widths they do
      // whatever the heights are, as for 2 x 4 with 2 x 2. Only 10 x 60 with 20 x 5 is left out.
      if ((a.width <= b.width) == (a.height <= b.height) || a.width == b.width)
        expectNear(convolution, a, b, divisor, vekShapeValid | vekMethodFourier);
    }
  });
}

// They have blocks of their own, or none.
TEST(Conv, ConvolvesLongKernels) {
  const auto ends = GuardedMemory::endsAtGuard;
  const std::pair<kit::Shape, kit::Shape> pairs[] = {{{14, 300, 0, ends}, {1, 130, 0, ends}},
                                                     {{10, 200, 1, ends}, {2, 160, 0, ends}},
                                                     {{300, 14, 0, ends}, {130, 1, 0, ends}}};
  forEachConvolution([&](const auto& convolution) {
    const int32_t divisor = convolution.type == vekElement32f ? 1 : convolution.type == vekElement8u ? 10000 : 9000000;
    // Both methods are held to the same tolerance, so the test does not depend on which way
    // vekMethodAuto takes.
    for (const auto& [image, kernel] : pairs)
      for (const VekAlgorithmMode mode : {vekShapeFull, vekShapeValid})
        for (const VekAlgorithmMode method : {vekMethodAuto, vekMethodFourier})
          expectNear(convolution, image, kernel, divisor, mode | method);
  });
}

// Neither a gap in the image nor one in the kernel spreads over a whole block, and what lies beside a row is none.
TEST(Conv, GapsSpoilOnlyWhatTheyAreUnder) {
  const kit::MaskedExceptions masked;
  const auto ends = GuardedMemory::endsAtGuard;
  // In the middle, in the last row, at the end of a row that is marked piece by piece, and under a long column.
  const struct { VekImageSize image, kernel; VekImagePoint gap; } cases[] = {
      {{100, 70}, {15, 15}, {60, 30}}, {{40, 30}, {9, 8}, {20, 29}}, {{600, 1}, {9, 1}, {599, 0}},
      {{12, 200}, {1, 90}, {5, 110}}};
  for (const auto& convolution : of32f)
    for (const VekAlgorithmMode shape : {vekShapeFull, vekShapeValid})
      for (const auto& [size, kernelSize, at] : cases) {
        // The gap is set in the last channel only, which lets the others show that it does not
        // reach them.
        const int channels = convolution.channels, c = channels - 1;
        auto image = Picture<float>::random({size.width, size.height, 4 * channels, ends}, channels, 1);
        const auto kernel = Picture<float>::random({kernelSize.width, kernelSize.height, 0, ends}, channels, 2);
        // The reference has a 0 where the gap will be. Pixels out of the gap's reach must then
        // equal the reference exactly, not just nearly.
        image.set(at.x, at.y, c, 0);
        // This NaN lies one pixel past the end of the row, in the space between rows, and must not
        // spoil any result. The last row has no such space, as the memory ends with it.
        if (at.y < size.height - 1) image.set(size.width, at.y, c, NAN);
        const auto expected = convolve(convolution, image, kernel, 1, shape | vekMethodFourier);
        // The first three count as gaps and must give NaN. The last one is large but still a
        // number, and no result may become NaN through it.
        for (const float gap : {NAN, -INFINITY, -FLT_MAX, 1e20f}) {
          SCOPED_TRACE(testing::Message() << channels << " channels, shape " << shape << ", " << gap << " in "
                                          << size.width << " x " << size.height);
          image.set(at.x, at.y, c, gap);
          auto dst = convolve(convolution, image, kernel, 1, shape | vekMethodFourier);
          const bool isGap = gap != 1e20f;  // so large are the numbers of some sciences
          const int w = kernelSize.width, h = kernelSize.height, isValid = shape == vekShapeValid;
          dst.forEach([&](int x, int y, int channel, float& value) {
            // The kernel column and row that are laid over the gap for this pixel. With the gap at
            // 60 and a width of 15, the columns 0 to 14 belong to x = 60 to 74 in a full result
            // and to x = 46 to 60 in a valid one.
            const int column = x - at.x + isValid * (w - 1), row = y - at.y + isValid * (h - 1);
            const bool isUnder = channel == c && 0 <= column && column < w && 0 <= row && row < h;
            ASSERT_EQ(std::isnan(value), isGap && isUnder) << x << ", " << y;
            // For 1e20 the values are not compared, since the rounding errors of so large a number
            // can change other pixels of its block.
            if (isGap && !isUnder) {
              ASSERT_EQ(value, expected(x, y, channel)) << x << ", " << y;
            }
          });
        }
      }
}

TEST(Conv, GapsInTheKernelSpoilWhatTheyAreLaidOver) {
  const kit::MaskedExceptions masked;
  const auto image = Picture<float>::random({40, 30, 0, GuardedMemory::endsAtGuard}, 1, 1);
  auto kernel = Picture<float>::random({15, 15, 0, GuardedMemory::endsAtGuard}, 1, 2);
  // This coefficient is multiplied with each image pixel once, so the spoiled area has the image's
  // size, 40 x 30, and is shifted by 4 and 9.
  kernel.set(4, 9, 0, NAN);
  auto dst = convolve(of32f[0], image, kernel, 1, vekShapeFull | vekMethodFourier);
  dst.forEach([&](int x, int y, int, float& value) {
    ASSERT_EQ(std::isnan(value), x >= 4 && x < 44 && y >= 9 && y < 39) << x << ", " << y;
  });
}

// --- Sizes and statuses -------------------------------------------------------------------------------------------

TEST(Conv, TellsSizes) {
  struct Case {
    VekImageSize a, b;
    VekElementType type;
    int32_t channels;
    VekAlgorithmMode mode;
    int32_t size;
  };
  // The first element names its type, from which the list's type is deduced. The sizes are exact,
  // so a change in the choice of method or in the buffer's layout shows here. INT32_MAX with 1
  // still has a result of INT32_MAX pixels, but adding the two before subtracting 1 would
  // overflow.
  for (const Case& c : {Case{{10, 10}, {3, 3}, vekElement32f, 1, vekShapeFull, 64},
                        {{10, 10}, {3, 3}, vekElement16s, 3, vekShapeFull, 256},
                        {{20, 20}, {5, 5}, vekElement8u, 1, vekShapeValid, 528},
                        {{100, 60}, {100, 1}, vekElement16s, 1, vekShapeFull, 896},
                        {{20, 20}, {5, 5}, vekElement32f, 4, vekShapeValid | vekMethodDirect, 64},
                        {{INT32_MAX, 1}, {1, 1}, vekElement32f, 1, vekShapeFull, 64},
                        {{1, INT32_MAX}, {1, 1}, vekElement32f, 1, vekShapeFull, 64},
                        {{32, 98}, {31, 28}, vekElement32f, 1, vekShapeValid, 91898},
                        {{29, 30}, {20, 20}, vekElement8u, 1, vekShapeValid, 128}}) {
    int32_t size = -1;
    EXPECT_EQ(vekiConvGetBufferSize(c.a, c.b, c.type, c.channels, c.mode, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
  // The orders of blocks.
  const struct { VekImageSize kernel; int32_t x, y; } blocks[] = {
      {{3, 3}, 4, 4}, {{50, 3}, 8, 4}, {{3, 50}, 4, 8}, {{100, 3}, 8, 4}, {{3, 100}, 4, 8}, {{4, 128}, 4, 8},
      {{700, 700}, 11, 11}};
  for (const auto& [kernel, x, y] : blocks) {
    int32_t size = 0, spec = 0, init = 0, work = 0;
    // The transform's own needs are asked for and not written down, so only the block orders and
    // what is added to them are fixed here.
    vekiFFTGetSize_R_32f(x, y, vekScaleInverseByN, 0, &spec, &init, &work);
    EXPECT_EQ(vekiConvGetBufferSize({1000, 1000}, kernel, vekElement16s, 3, vekShapeValid | vekMethodFourier, &size),
              vekStatusOk);
    // Each of the block's pixels takes 24 bytes besides the transform's memory: orders 4 and 4
    // make 256 pixels, or 6144 bytes. The brackets are needed, as + binds more tightly than the
    // shifts.
    EXPECT_EQ(size, spec + init + work + (2 * 3 * 4 << x << y) + 64);
  }
}

TEST(Conv, RefusesWhatItCannotConvolve) {
  int32_t size = -1;
  const VekImageSize small = {3, 3}, wide = {100, 10}, tall = {10, 100};
  // Most of these calls have several faults, and the status tells which is looked for first: the
  // null pointer, then empty sizes, unknown mode bits and the channel count. None of them touches
  // size, which is still -1 afterwards.
  EXPECT_EQ(vekiConvGetBufferSize(small, small, vekElement8u, 1, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiConvGetBufferSize(small, {0, 3}, vekElement8u, 1, 3, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiConvGetBufferSize(small, small, vekElement8u, 2, 3, &size), vekStatusUnknownAlgorithmBits);
  EXPECT_EQ(vekiConvGetBufferSize(small, small, vekElement16u, 2, 0, &size), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(size, -1);
  // From here on a refusal sets size to 0. It is put back to -1 after each check, so that the next
  // 0 must come from the next call.
  const auto expectZero = [&](VekStatus status, VekStatus expected) {
    EXPECT_EQ(status, expected);
    EXPECT_EQ(size, 0);
    size = -1;
  };
  // The order goes on: the unsupported shape is reported before the element type, and the element
  // type before two pictures of which neither fits into the other.
  expectZero(vekiConvGetBufferSize(small, small, vekElement16u, 1, vekShapeSame, &size), vekStatusUnknownAlgorithmBits);
  expectZero(vekiConvGetBufferSize(wide, tall, vekElement16u, 1, vekShapeValid, &size), vekStatusUnsupportedDataType);
  expectZero(vekiConvGetBufferSize(wide, tall, vekElement8u, 1, vekShapeValid, &size), vekStatusInvalidSize);
  // Blocks of 2 to the power of 32 bytes.
  expectZero(vekiConvGetBufferSize({9000, 5000}, {4000, 2000}, vekElement8u, 4, 0, &size), vekStatusBufferSizeTooLarge);
  expectZero(vekiConvGetBufferSize({INT32_MAX, INT32_MAX}, {INT32_MAX, 9}, vekElement32f, 1, 0, &size),
             vekStatusBufferSizeTooLarge);

  // Serves as both image and kernel. The destination is filled with 7 to show at the end that no
  // refused call wrote to it.
  const uint8_t image[9] = {};
  uint8_t dst[100], work[64];
  std::memset(dst, 7, sizeof(dst));
  const auto run = [&](const uint8_t* src, VekImageSize size, int32_t stride, int32_t divisor, VekAlgorithmMode mode,
                       uint8_t* work) {
    return vekiConv_8u_C1R(src, 3, {3, 3}, image, 3, size, dst, stride, divisor, mode, work);
  };
  // Each call mends what the one before was refused for and keeps the later faults, which fixes
  // the order of the checks. The work buffer is looked at only after the sizes and the step. In
  // the last call a 2 x 4 kernel is narrower but taller than the 3 x 3 image.
  EXPECT_EQ(run(nullptr, {0, 3}, 0, 0, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(image, {0, 3}, 0, 0, 3, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(run(image, small, 0, 0, 3, nullptr), vekStatusInvalidStep);
  EXPECT_EQ(run(image, small, 9, 0, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(image, small, 9, 0, 3, work), vekStatusDivisorTooSmall);
  EXPECT_EQ(run(image, small, 9, 1, 3, work), vekStatusUnknownAlgorithmBits);
  EXPECT_EQ(run(image, small, 9, 1, vekShapeSame, work), vekStatusUnknownAlgorithmBits);
  EXPECT_EQ(run(image, {2, 4}, 9, 1, vekShapeValid, work), vekStatusInvalidSize);
  for (const uint8_t value : dst) EXPECT_EQ(value, 7);

  // Kernels that are filtered with want rows that do not overlap.
  const int16_t words[9] = {};
  int16_t result = 0;
  EXPECT_EQ(vekiConvGetBufferSize({3, 3}, {1, 1}, vekElement16s, 1, vekShapeValid, &size), vekStatusOk);
  // A row of three words takes 6 bytes, so a step of 5 makes rows overlap. The destination is a
  // single word, so the call has to be refused before it writes its rows.
  EXPECT_EQ(vekiConv_16s_C1R(words, 6, {3, 3}, words, 6, {1, 1}, &result, 5, 1, vekShapeValid,
                             kit::CallerMemory(size).begin()),
            vekStatusInvalidStep);
}

}  // namespace
