/*
 * Tests the filters with a general kernel and a border for bytes, 16-bit integers and floats. A
 * Kernel is turned into a Spec by the library's Init function, Sizes asks for the memory, and
 * expectFilters runs one filter and compares it with a model of a single pixel. Since rounding
 * makes the order of additions visible, sumOfFloats, floatPixel and integerPixel repeat the
 * library's order, its division of the image into parts and its way of dividing. They have to
 * change whenever those do. The last tests cover sizes and refusals.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "kit/arithmetic.h"
#include "kit/border_filter.h"
#include "vek/generalfilter.h"

namespace {

using kit::GuardedMemory;

// type and channels go to the size query and to Init and must be those of run, because a filter
// refuses a spec that was made for others.
template <class T>
struct Filter {
  VekElementType type;
  int channels;
  VekStatus(VEK_CALL* run)(const T*, int32_t, T*, int32_t, VekImageSize, VekBorderMode, const T*,
                           const VekFilterBorderSpec*, uint8_t*);
};

// In the order 1, 3, 4 channels, so that channels / 2 is the index of a filter. expectTrees relies
// on this, and groups is laid out the same way.
#define FILTERS(code)                                                                      \
  {vekElement##code, 1, vekiFilterBorder_##code##_C1R}, {vekElement##code, 3, vekiFilterBorder_##code##_C3R}, \
  {vekElement##code, 4, vekiFilterBorder_##code##_C4R}
const Filter<uint8_t> filters8u[] = {FILTERS(8u)};
const Filter<uint16_t> filters16u[] = {FILTERS(16u)};
const Filter<int16_t> filters16s[] = {FILTERS(16s)};
const Filter<float> filters32f[] = {FILTERS(32f)};

void forEachIntegerFilter(auto f) {
  for (const auto& filter : filters8u) f(filter);
  for (const auto& filter : filters16u) f(filter);
  for (const auto& filter : filters16s) f(filter);
}

// A kernel and, for integers, a divisor.
template <class K>
struct Kernel {
  VekImageSize size;
  // Row by row, size.width to a row.
  std::vector<K> coefficients;
  // Passed on for 16-bit coefficients only; Init for floats has no divisor.
  int32_t divisor = 1;
  VekRounding rounding = vekRoundNearestEven;

  K operator()(int r, int c) const { return coefficients[r * size.width + c]; }
  // For an even width the extra column lies to the right: 4 columns are 1 to the left, the pixel
  // itself and 2 to the right. Rows go the same way.
  int left() const { return (size.width - 1) / 2; }
  int top() const { return (size.height - 1) / 2; }

  static constexpr VekElementType type = kit::elementType<K>;
};

// Asks for both sizes at once; callers take the one they need. If the query fails, the test is
// marked as failed but goes on with what the query left here.
struct Sizes {
  int32_t spec = 0, work = 0;

  template <class K>
  Sizes(const Kernel<K>& kernel, VekImageSize roi, VekElementType type, int channels) {
    EXPECT_EQ(vekiFilterBorderGetSize(kernel.size, roi, type, kernel.type, channels, &spec, &work), vekStatusOk);
  }
};

// Owns the memory of an initialized spec and converts to the pointer that filters take, so it has
// to outlive the calls that use it.
class Spec {
 public:
  template <class K>
  Spec(const Kernel<K>& k, VekElementType type, int channels)
      : memory_(Sizes(k, {1, 1}, type, channels).spec) {
    auto* const spec = memory_.as<VekFilterBorderSpec>();
    VekStatus status;
    // Chosen at compile time, since only one of the two functions accepts the coefficients' type.
    if constexpr (k.type == vekElement32f)
      status = vekiFilterBorderInit_32f(k.coefficients.data(), k.size, type, channels, k.rounding, spec);
    else
      status = vekiFilterBorderInit_16s(k.coefficients.data(), k.size, k.divisor, type, channels, k.rounding, spec);
    EXPECT_EQ(status, vekStatusOk);
  }
  operator const VekFilterBorderSpec*() const { return memory_.as<VekFilterBorderSpec>(); }

 private:
  kit::CallerMemory memory_;
};

// The same seed gives the same kernel. Coefficients are multiples of largest / 1000 between
// -largest and largest; for integers the cast cuts off fractions, so 32767.5 gives at most 32767
// and 0.5 gives only zeros.
template <class K>
Kernel<K> randomKernel(VekImageSize size, double largest, unsigned seed) {
  std::mt19937 generator(seed);
  Kernel<K> kernel{size, std::vector<K>(size.width * size.height)};
  // The cast to int comes before the subtraction, which would wrap around in the generator's
  // unsigned type.
  for (K& k : kernel.coefficients) k = (K)(largest * ((int)(generator() % 2001) - 1000) / 1000);
  return kernel;
}

// Compares a filter's pixels with expected(src, x, y, c).
template <class T, class K>
void expectFilters(const Filter<T>& filter, const Kernel<K>& kernel, const kit::Shape& shape, VekBorderMode mode,
                   auto expected) {
  const VekImageSize size = kernel.size;
  SCOPED_TRACE(testing::Message() << "kernel " << size.width << " x " << size.height);
  // How far windows go beyond a pixel to the left, above, to the right and below. Left and right
  // together make size.width - 1.
  const kit::Reach reach = {kernel.left(), kernel.top(), size.width - 1 - kernel.left(),
                            size.height - 1 - kernel.top()};
  const Spec spec(kernel, filter.type, filter.channels);
  // Unlike the spec, the work buffer is sized for this very image.
  const kit::CallerMemory work(Sizes(kernel, shape.size(), filter.type, filter.channels).work);
  kit::expectFiltered<T, T>(
      {shape, filter.channels, filter.channels, reach, mode, false},
      [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, const T* value) {
        return filter.run(src, srcStride, dst, dstStride, shape.size(), mode, value, spec, work.begin());
      },
      [&](const kit::BorderedPicture<T>& src, int x, int y, int c, T result) {
        ASSERT_EQ(result, expected(src, x, y, c));
      });
}

// --- Floats -----------------------------------------------------------------------------------------------------

// The sum of the terms in an expression such as "(a+0)+(1+2)", each addition rounded.
float evaluate(const char*& at, float a, const float* products) {
  const auto term = [&] {
    const char first = *at++;
    if (first != '(') return first == 'a' ? a : products[first - '0'];
    const float inner = evaluate(at, a, products);
    // Steps over the closing bracket at which the inner call stopped.
    ++at;
    return inner;
  };
  // volatile makes each partial sum a stored float, so no addition is merged, reordered or kept in
  // higher precision.
  volatile float sum = term();
  while (*at == '+') {
    ++at;
    sum = sum + term();
  }
  return sum;
}

// How a group of 1 to 8 columns is added to the running sum a, for 1, 3 and 4 channels.
const char* const groups[3][8] = {
    {"a+0", "a+0+1", "a+0+(1+2)", "a+((0+3)+(1+2))", "a+4+((0+3)+(1+2))", "a+((0+3)+(1+2)+4+5)",
     "a+6+((0+3)+(1+2)+4+5)", "a+7+6+((0+3)+(1+2)+4+5)"},
    {"a+0", "a+0+1", "a+0+(1+2)", "a+0+3+(1+2)", "a+0+4+3+(1+2)", "a+0+3+(1+2)+4+5", "a+0+3+(1+2)+4+5+6",
     "a+0+3+(1+2)+4+5+(6+7)"},
    {"a+0", "a+0+1", "a+0+1+2", "a+0+1+(2+3)", "((0+1)+(2+3))+a+4", "((0+1)+(2+3))+a+(4+5)",
     "((0+1)+(2+3))+a+6+(4+5)", "a+((0+1)+(2+3))+7+6+(4+5)"}};

// Blocks of 8 columns come first, row after row, and the columns left over follow for the whole
// height. With 17 columns each row adds columns 0 to 7 and 8 to 15, and only after the last row
// does column 16 begin again at the top.
float sumOfFloats(const Kernel<float>& kernel, const kit::BorderedPicture<float>& src, int x, int y, int c) {
  const int blocks = kernel.size.width / 8 * 8, rest = kernel.size.width % 8;
  // Adding to -0 leaves the first number as it is, even a -0, so the start has no part in the sum.
  float sum = -0.0f;
  const auto add = [&](int r, int first, int n) {
    float products[8];
    for (int i = 0; i < n; ++i)
      products[i] = kernel(r, first + i) * src(x + first + i - kernel.left(), y + r - kernel.top(), c);
    const char* expression = groups[src.memory.channels() / 2][n - 1];
    sum = evaluate(expression, sum, products);
  };
  for (int r = 0; r < kernel.size.height; ++r)
    for (int first = 0; first < blocks; first += 8) add(r, first, 8);
  // Without leftover columns n would be 0 and the index into groups -1, hence the condition.
  for (int r = 0; rest > 0 && r < kernel.size.height; ++r) add(r, blocks, rest);
  return sum;
}

TEST(FilterBorder, AddsFloatsInTheOrderOfTheLayout) {
  int i = 0;
  for (int kernelWidth = 1; kernelWidth <= 17; ++kernelWidth)
    for (int kernelHeight = 1; kernelHeight <= 3; ++kernelHeight) {
      const auto kernel = randomKernel<float>({kernelWidth, kernelHeight}, 1, kernelWidth);
      for (const auto& filter : filters32f)
        for (int width : {1, 2, 5, 16, 19}) {
          ++i;
          expectFilters(filter, kernel, {width, 1 + i % 4, i % 3 * 4, (GuardedMemory::Edge)(i % 2)},
                        i % 3 == 0 ? vekBorderFromMemory : i % 16 * 0x10 + i % 2,
                        [&](const auto& src, int x, int y, int c) { return sumOfFloats(kernel, src, x, y, c); });
        }
    }
  // Rows and columns that are summed in pieces.
  for (const VekImageSize size : {VekImageSize{3, 3}, {11, 13}, {2, 7}, {9, 6}}) {
    const auto kernel = randomKernel<float>(size, 1, size.width);
    for (const VekImageSize image : {VekImageSize{2000, 2}, {2, 2000}})
      expectFilters(filters32f[0], kernel, {image.width, image.height, 0, GuardedMemory::endsAtGuard},
                    vekBorderReplicate,
                    [&](const auto& src, int x, int y, int c) { return sumOfFloats(kernel, src, x, y, c); });
  }
}

TEST(FilterBorder, SumsOfLargeKernelsDoNotStandStill) {
  // Added one by one, the later terms would all be rounded alike. Near 0.7 floats are about 6e-8
  // apart and a term is 7.8e-6, so 90000 errors of up to 3e-8 could reach 0.0027, where 7e-5 is
  // allowed.
  const Kernel<float> mean{{300, 300}, std::vector<float>(300 * 300, 1 / 90000.0f)};
  // Large beside 16-bit samples, though the sum is 1.
  Kernel<float> difference{{258, 258}, std::vector<float>(258 * 258, 1)};
  // The first 129 rows become -1 and the other 129 stay 1. Clearing one -1 makes the total 1. The
  // negative half alone comes to about -2.0e9 for 59984, where floats are 128 apart, yet the
  // result may be off by about 6 only.
  std::fill_n(difference.coefficients.begin(), 258 * 129, -1);
  difference.coefficients[0] = 0;
  const auto expectFlat = [&]<class T>(const Kernel<float>& kernel, const Filter<T>& filter, VekElementType type,
                                       T value) {
    const VekImageSize roi = {5, 3};
    const Spec spec(kernel, type, filter.channels);
    const kit::CallerMemory work(Sizes(kernel, roi, type, filter.channels).work);
    // In a flat image with repeated edges each window sees one value, so a pixel is that value
    // times the sum of the coefficients.
    const std::vector<T> src(15 * filter.channels, value);
    std::vector<T> dst(src.size());
    const int32_t stride = 5 * filter.channels * (int32_t)sizeof(T);
    ASSERT_EQ(filter.run(src.data(), stride, dst.data(), stride, roi, vekBorderReplicate, src.data(), spec,
                         work.begin()), vekStatusOk);
    for (const T pixel : dst) ASSERT_NEAR(pixel, value, value * 1e-4) << filter.channels << " channels";
  };
  for (const auto& filter : filters32f) expectFlat(mean, filter, vekElement32f, 0.7f);
  for (const auto& filter : filters16u) {
    expectFlat(mean, filter, vekElement16u, (uint16_t)60000);
    expectFlat(difference, filter, vekElement16u, (uint16_t)59984);
  }
}

// Large kernels are summed part by part: here only the last coefficient counts, or one in the middle.
TEST(FilterBorder, LargeKernelsHaveTheirCoefficientsInPlace) {
  for (const VekImageSize size : {VekImageSize{4100, 2}, {300, 20}})
    for (const int row : {size.height / 2, size.height - 1}) {
      Kernel<float> kernel{size, std::vector<float>(size.width * size.height)};
      // The last column of the chosen row. As the other coefficients are 0, the result is a copy
      // of one source pixel, and a misplaced coefficient would copy another.
      kernel.coefficients[(row + 1) * size.width - 1] = 1;
      for (const auto& filter : filters32f)
        for (const VekImageSize image : {VekImageSize{2, 4}, {4, 2}})
          expectFilters(filter, kernel, {image.width, image.height, 0, GuardedMemory::endsAtGuard},
                        vekBorderFromMemory, [&](const auto& src, int x, int y, int c) {
                          return src(x + size.width - 1 - kernel.left(), y + row - kernel.top(), c);
                        });
    }
}

// --- Integers by a kernel of floats -----------------------------------------------------------------------------

template <class T>
T toPixel(double sum, VekRounding rounding) {
  const double clamped = std::clamp<double>(sum, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  return (T)(rounding == vekRoundToZero ? std::trunc(clamped)
             : rounding == vekRoundNearestEven ? std::nearbyint(clamped) : std::round(clamped));
}

// The rows and columns whose windows reach beyond an edge are filtered by themselves, with this row and column first.
struct Part {
  int first, size;
};
// Splits n into the first before, the middle and the last after. With n = 10, before = 1 and after
// = 2, i = 0 gives {0, 1}, i = 5 gives {1, 7} and i = 9 gives {8, 2}. n must be at least before +
// after, or the parts would overlap.
Part partAround(int i, int n, int before, int after) {
  return i < before ? Part{0, before} : i < n - after ? Part{before, n - before - after} : Part{n - after, after};
}
Part rowsAround(int y, VekImageSize roi, VekImageSize kernel, VekBorderMode mode) {
  const int top = (kernel.height - 1) / 2;
  // One part when the border is in memory, and also when the image has too few rows for the split.
  // Otherwise a 5 x 5 kernel on 9 rows makes parts of 2, 5 and 2 rows.
  if ((mode & 15) == vekBorderFromMemory || roi.height < kernel.height - 1) return {0, roi.height};
  return partAround(y, roi.height, top, kernel.height - 1 - top);
}

// Adds products one by one except at the end of some kernel rows, where five are joined in another
// order. Which rows those are depends on the pixel's place in its part, so the model needs the
// mode as well as the source.
template <class T>
T floatPixel(const Kernel<float>& kernel, const kit::BorderedPicture<T>& src, VekBorderMode mode, int x, int y, int c) {
  const auto [first, count] = rowsAround(y, src.size(), kernel.size, mode);
  const int row = y - first, width = kernel.size.width, height = kernel.size.height;
  volatile float sum = 0;
  for (int r = 0; r < height; ++r) {
    std::vector<float> products(width);
    for (int i = 0; i < width; ++i)
      products[i] = kernel(r, i) * src(x + i - kernel.left(), y + r - kernel.top(), c);
    // Rows are worked on in pairs, which share the rows of the source between their first and last.
    const bool shared = row % 2 == 0 ? row < count - 1 && r > 0 : r < height - 1;
    // Widths 5, 9, 13 and so on. With 9 columns, products 0 to 3 are added in order, then the sum
    // of 4, 5 and 6 is made before the running sum joins it, and 7 and 8 follow.
    const int last = shared && width >= 5 && width % 4 == 1 ? 5 : 0;
    for (int i = 0; i < width - last; ++i) sum = sum + products[i];
    if (last == 0) continue;
    const float* const p = &products[width - 5];
    // Set anew for each row, since evaluate moves the pointer to the end.
    const char* expression = "0+1+2+a+3+4";
    sum = evaluate(expression, sum, p);
  }
  return toPixel<T>(sum, kernel.rounding);
}

TEST(FilterBorder, SumsOfZerosHaveNoSignWhereRoundingGoesDown) {
  for (const int width : {3, 5, 8}) {
    const Kernel<float> kernel{{width, 1}, std::vector<float>(width, 0.1f)};
    const VekImageSize roi = {23, 1};
    const Spec spec(kernel, vekElement32f, 1);
    const kit::CallerMemory work(Sizes(kernel, roi, vekElement32f, 1).work);
    const std::vector<float> zeros(roi.width);
    // Starts from 1 so that a pixel left unwritten is noticed.
    std::vector<float> sums(roi.width, 1.0f);
    // In this mode 0 + -0 is -0, so a sum that started from -0 would keep the sign. The mode is
    // set after the spec is made and stays in force for the checks.
    const kit::Arithmetic down(_MM_ROUND_DOWN);
    vekiFilterBorder_32f_C1R(zeros.data(), 92, sums.data(), 92, roi, vekBorderReplicate, zeros.data(), spec,
                             work.begin());
    for (const float sum : sums) ASSERT_TRUE(sum == 0 && !std::signbit(sum)) << "kernel width " << width;
  }
}

// No window has both infinities, so nothing may trap.
TEST(FilterBorder, InfinitiesInDifferentWindowsRaiseNoException) {
  const Kernel<float> kernel{{3, 3}, std::vector<float>(9, 1.0f)};
  const VekImageSize roi = {8, 8};
  const Spec spec(kernel, vekElement32f, 1);
  const kit::CallerMemory work(Sizes(kernel, roi, vekElement32f, 1).work);
  std::vector<float> src(64, 1.0f), dst(64);
  src[2 * 8 + 7] = INFINITY;
  src[5 * 8 + 6] = -INFINITY;
  vekiFilterBorder_32f_C1R(src.data(), 32, dst.data(), 32, roi, vekBorderReplicate, src.data(), spec, work.begin());
  // Row 3 has the infinity of row 2 in its window, row 4 the negative one of row 5. Adding both,
  // as work shared between these neighbouring rows might, would be an invalid operation and give
  // NaN.
  EXPECT_EQ(dst[3 * 8 + 7], INFINITY);
  EXPECT_EQ(dst[4 * 8 + 7], -INFINITY);
}

TEST(FilterBorder, FiltersIntegersByFloats) {
  int i = 0;
  const VekImageSize sizes[] = {{1, 1}, {3, 3}, {2, 5}, {5, 5}, {4, 4}, {9, 2}, {11, 11}, {13, 1}, {1, 8}};
  for (const VekImageSize size : sizes)
    forEachIntegerFilter([&]<class T>(const Filter<T>& filter) {
      auto kernel = randomKernel<float>(size, 0.4, size.width);
      for (int width : {1, 3, 18, 37}) {
        // The mode goes to the model too, because it decides how the rows are divided into parts.
        const VekBorderMode mode = ++i % 3 == 0 ? vekBorderFromMemory : i % 16 * 0x10 + i % 2;
        kernel.rounding = i % 3;
        expectFilters(filter, kernel, {width, 1 + i % 13, i % 3 * 2, (GuardedMemory::Edge)(i % 2)}, mode,
                      [&](const auto& src, int x, int y, int c) { return floatPixel(kernel, src, mode, x, y, c); });
      }
    });
}

// Kernels whose sums floats hold exactly, so that no order shows.
TEST(FilterBorder, FiltersIntegersByMultiplesOfAPowerOfTwo) {
  int i = 0;
  for (const VekImageSize size : {VekImageSize{1, 1}, {3, 3}, {5, 5}, {2, 4}, {7, 2}, {11, 11}, {5, 1}, {1, 9}})
    for (const float unit : {1.0f, 1 / 4.0f, 1 / 256.0f})
      forEachIntegerFilter([&]<class T>(const Filter<T>& filter) {
        ++i;
        auto kernel = randomKernel<float>(size, i % 2 ? 2.9 : 20, i);
        // Every fourth kernel is of one sign.
        for (float& k : kernel.coefficients)
          k = (i % 4 == 0 ? std::min(127, 250 / (size.width * size.height)) : std::trunc(k)) * unit;
        kernel.rounding = i % 3;
        const VekBorderMode mode = i % 16 * 0x10 + i % 2;
        // One is too wide to be filtered at once, and one too high for its width.
        const int width = i == 33 ? 12000 : 1 + i % 40, height = i == 208 ? 300 : 1 + i % 7;
        expectFilters(filter, kernel, {width, height, 0, (GuardedMemory::Edge)(i % 2)}, mode,
                      [&](const auto& src, int x, int y, int c) {
                        // A double holds these sums exactly, so the plain order of the loops will
                        // do here.
                        double sum = 0;
                        for (int r = 0; r < size.height; ++r)
                          for (int t = 0; t < size.width; ++t)
                            sum += (double)kernel(r, t) * src(x + t - kernel.left(), y + r - kernel.top(), c);
                        return toPixel<T>(sum, kernel.rounding);
                      });
      });
}

// The first row of the kernel makes a half, to which the second adds two products that are each too small for it.
TEST(FilterBorder, OrderOfAdditionsGoesByTheRow) {
  // Floats just above 0.5 are 2^-24 apart, so 2^-25 added to 0.5 is a tie and goes back to 0.5.
  // Two of them added first make a full step, which lifts the pixel from 0 to 1.
  const float tiny = std::ldexp(1.0f, -25);
  const Kernel<float> kernel{{5, 2}, {0.5f, 0, 0, 0, 0, tiny, tiny, 0, 0, 0}};
  const Spec spec(kernel, vekElement8u, 1);
  const std::vector<uint8_t> src(32 * 8, 1);
  std::vector<uint8_t> dst(20 * 7);
  const kit::CallerMemory work(Sizes(kernel, {20, 7}, vekElement8u, 1).work);
  // Starts 2 columns in, as the window reaches 2 to the left. It reaches no row up and one down,
  // hence 8 rows of source for 7 of result.
  ASSERT_EQ(vekiFilterBorder_8u_C1R(src.data() + 2, 32, dst.data(), 20, {20, 7}, vekBorderFromMemory, src.data(),
                                    spec, work.begin()), vekStatusOk);
  for (int y = 0; y < 7; ++y)
    for (int x = 0; x < 20; ++x) ASSERT_EQ(dst[20 * y + x], y % 2 == 0 && y < 6) << x << ", " << y;
}

// Coefficients beyond the range of 16-bit samples: in blocks of 8 columns, or 4 for images with colours, those of equal
// parity are added first. There a 1 stays, which is lost where it is added to a large number.
template <class T>
void expectTrees(const Filter<T> (&filters)[3], float large) {
  const struct {
    int channels;
    std::vector<float> coefficients;
    int pixel;
  } cases[] = {{1, {large, 1, 0, 0, -large, 0, 0, 0}, 1}, {1, {large, 1, -large, 0}, 0}, {3, {large, 1, -large, 0}, 1}};
  // With one channel, 8 columns form a block where large and -large meet before the 1 comes in.
  // Four columns are no block there, so large + 1 is large again and 0 is left. With three
  // channels four columns are a block and the 1 stays.
  for (const auto& c : cases) {
    const Kernel<float> kernel{{(int)c.coefficients.size(), 1}, c.coefficients};
    const auto& filter = filters[c.channels / 2];
    const Spec spec(kernel, filter.type, c.channels);
    // All pixels are 1, so the sum of the coefficients is what comes out. The pointer is moved in
    // by 3 pixels, which is the reach to the left of 8 columns and more than that of 4.
    const std::vector<T> src(40 * 3, 1);
    std::vector<T> dst(20 * c.channels);
    const kit::CallerMemory work(Sizes(kernel, {20, 1}, filter.type, c.channels).work);
    ASSERT_EQ(filter.run(src.data() + 3 * c.channels, 2, dst.data(), 120, {20, 1}, vekBorderFromMemory, src.data(),
                         spec, work.begin()), vekStatusOk);
    EXPECT_EQ(dst, std::vector<T>(dst.size(), c.pixel)) << c.channels << " channels";
  }
}

TEST(FilterBorder, SumsLargeCoefficientsByTrees) {
  expectTrees(filters16u, 1e9f);
  expectTrees(filters16s, 2e9f);
}

// --- Integers with a divisor ------------------------------------------------------------------------------------

// Whether the pixel's part of the image is wide enough for a quotient by way of the divisor's reciprocal.
template <class T>
bool hasFastQuotient(const Kernel<int16_t>& kernel, int channels, VekImageSize roi, VekBorderMode mode, int x, int y) {
  // Rounding halves away from zero and the flag for accuracy both have larger values, and neither
  // goes by the reciprocal.
  if (kernel.rounding > vekRoundNearestEven) return false;
  const VekImageSize size = kernel.size;
  const auto [firstRow, rows] = rowsAround(y, roi, size, mode);
  int width = roi.width;
  if (rows < roi.height || size.height == 1)
    if (roi.width > size.width && firstRow == kernel.top() && (mode & 15) != vekBorderFromMemory)
      width = partAround(x, roi.width, kernel.left(), size.width - 1 - kernel.left()).size;
  bool inRange = true;
  int magnitude = 0;
  // Adding 0.5 makes the range lopsided: -32767 and 32766 pass, -32768 and 32767 don't.
  for (int k : kernel.coefficients) inRange &= std::abs(k + 0.5) < 32767, magnitude += std::abs(k);
  // With magnitudes of 65534 in total and samples down to -32768, the sum stays within 2^31 and so
  // within 32 bits.
  if (sizeof(T) == 2) return channels == 1 && size.width >= 3 && width >= 16 && inRange && magnitude <= 65534;
  if (size.width == 1) return size.height >= 3 && width * channels >= 16;
  return size.width >= 3 && inRange && width >= (channels == 1 ? 16 : 5);
}

template <class T>
T integerPixel(const Kernel<int16_t>& kernel, const kit::BorderedPicture<T>& src, VekBorderMode mode, int x, int y,
               int c) {
  int64_t sum = 0;
  for (int r = 0; r < kernel.size.height; ++r)
    for (int i = 0; i < kernel.size.width; ++i)
      sum += (int64_t)kernel(r, i) * src(x + i - kernel.left(), y + r - kernel.top(), c);
  const int32_t d = kernel.divisor;
  // Dividing by a power of two is exact in either way, so such divisors need no distinction. The
  // mask of 15 takes the accuracy flag off before rounding.
  if ((d > 0 && (d & (d - 1)) == 0) || !hasFastQuotient<T>(kernel, src.memory.channels(), src.size(), mode, x, y))
    return toPixel<T>((double)sum / d, kernel.rounding & 15);
  // Computed before the rounding mode is set, so the reciprocal itself is always rounded to
  // nearest.
  const volatile float reciprocal = 1.0f / (float)d;
  const kit::Arithmetic set(kernel.rounding == vekRoundToZero ? _MM_ROUND_TOWARD_ZERO : _MM_ROUND_NEAREST);
  // Both the conversion and the product are rounded in the mode set above. For a sum of 25 over 25
  // the product towards zero stays just below 1 and becomes 0; to nearest it is 1.
  const volatile float whole = (float)sum, quotient = whole * reciprocal;
  return toPixel<T>(quotient, kernel.rounding);
}

TEST(FilterBorder, DividesExactSumsOfIntegers) {
  int i = 0;
  const auto expect = [&]<class T>(const Filter<T>& filter) {
    // Kernels of 16-bit images with several channels are worked on as floats.
    if (sizeof(T) == 2 && filter.channels > 1) return;
    for (const VekImageSize size : {VekImageSize{1, 1}, {3, 3}, {2, 3}, {1, 5}, {5, 5}, {35, 3}, {7, 1}, {3, 4}})
      for (const int largest : {1, 9, 3000, 32768})
        for (const int32_t divisor : {1, 64, 25, -6, 1000003}) {
          const int area = size.width * size.height;
          // Skipped before i is raised, so the settings derived from i run on without a break.
          if (sizeof(T) == 2 && size.width < 3) continue;
          auto kernel = randomKernel<int16_t>(size, largest - 0.5, ++i);
          // All of one sign, whose sum is 256 at most.
          if (largest == 1) std::ranges::fill(kernel.coefficients, std::min(127, 256 / area));
          kernel.divisor = divisor;
          kernel.rounding = i % 3 + (i % 4 == 0 ? vekRoundAccurateFlag : 0);
          const VekBorderMode mode = i % 5 == 0 ? vekBorderFromMemory : i % 16 * 0x10 + i % 2;
          // Now and then an image much wider than the usual 1 to 60 columns.
          const int width = i % 97 == 0 ? 1100 : 1 + i * 7 % 60;
          expectFilters(filter, kernel, {width, 1 + i % 8, 0, (GuardedMemory::Edge)(i % 2)}, mode,
                        [&](const auto& src, int x, int y, int c) { return integerPixel(kernel, src, mode, x, y, c); });
        }
  };
  for (const auto& filter : filters8u) expect(filter);
  for (const auto& filter : filters16s) expect(filter);
}

// The float nearest to 1 / 25 lies below it, and is what sums in the middle are multiplied by.
TEST(FilterBorder, MeansRoundedToZeroMayLoseALevel) {
  const uint8_t levels[] = {1, 2, 255}, expected[] = {0, 1, 254};
  Kernel<int16_t> mean{{5, 5}, std::vector<int16_t>(25, 1), 25};
  const VekImageSize roi = {40, 9};
  const kit::CallerMemory work(Sizes(mean, roi, vekElement8u, 1).work);
  for (const int32_t flag : {0, (int32_t)vekRoundAccurateFlag}) {
    mean.rounding = vekRoundToZero + flag;
    const Spec spec(mean, vekElement8u, 1);
    for (int i = 0; i < 3; ++i) {
      const std::vector<uint8_t> src(40 * 9, levels[i]);
      std::vector<uint8_t> dst(src.size());
      EXPECT_EQ(vekiFilterBorder_8u_C1R(src.data(), 40, dst.data(), 40, roi, vekBorderReplicate, src.data(), spec,
                                        work.begin()), vekStatusOk);
      // In the middle, where 25, 50 and 6375 are multiplied by the reciprocal and come out one
      // level lower unless the flag asks for accuracy.
      EXPECT_EQ(dst[4 * 40 + 20], flag ? levels[i] : expected[i]);
      // In the edge part of 2 columns, which is divided exactly with or without the flag.
      EXPECT_EQ(dst[4 * 40], levels[i]);
    }
  }
}

// Sums and pairs of products as large as 16 bits hold, or just larger.
TEST(FilterBorder, KeepsWhiteBytesWhite) {
  // Each kernel adds up to 256, so white gives 65280, which just fits 16 unsigned bits. Two
  // products with coefficients of 128 together are 32640, just within the signed range. The
  // divisors give 255, 256 and 510, which all end as 255.
  const Kernel<int16_t> kernels[] = {{{3, 1}, {64, 128, 64}}, {{3, 1}, {64, 127, 65}}, {{2, 2}, {64, 64, 64, 64}},
                                     {{2, 2}, {65, 63, 64, 64}}, {{2, 2}, {127, 1, 127, 1}}, {{1, 3}, {1, 127, 128}},
                                     {{3, 3}, {29, 28, 28, 28, 28, 28, 29, 29, 29}}};
  // A copy, since the loops below set its rounding and divisor.
  for (Kernel<int16_t> kernel : kernels)
    for (kernel.rounding = 0; kernel.rounding <= 2; ++kernel.rounding)
      for (const int32_t divisor : {256, 255, 128}) {
        kernel.divisor = divisor;
        const VekImageSize roi = {40, 5};
        const Spec spec(kernel, vekElement8u, 1);
        const kit::CallerMemory work(Sizes(kernel, roi, vekElement8u, 1).work);
        const std::vector<uint8_t> white(40 * 5, 255);
        std::vector<uint8_t> dst(white.size());
        vekiFilterBorder_8u_C1R(white.data(), 40, dst.data(), 40, roi, vekBorderReplicate, white.data(), spec,
                                work.begin());
        EXPECT_EQ(dst, white) << kernel.size.width << " x " << kernel.size.height << " over " << divisor;
      }
}

TEST(FilterBorder, SumsMayNeedMoreThan32Bits) {
  // 289 coefficients of 32766 times 255 make about 2.41e9, more than the 2.15e9 that a signed
  // 32-bit sum holds. The divisor brings the result down to 17 times the mean, so dark windows
  // still give pixels below 255.
  Kernel<int16_t> kernel{{17, 17}, std::vector<int16_t>(17 * 17, 32766), 32766 * 17};
  const kit::Shape shape = {20, 3, 0, GuardedMemory::endsAtGuard};
  for (const VekRounding rounding : {0x10, 1, 2}) {
    kernel.rounding = rounding;
    expectFilters(filters8u[0], kernel, shape, vekBorderReplicate,
                  [&](const auto& src, int x, int y, int c) { return integerPixel(kernel, src, 1, x, y, c); });
  }
}

// --- Sizes and errors -------------------------------------------------------------------------------------------

TEST(FilterBorderGetSize, TellsTheSizes) {
  // Callers allocate by these numbers, so a change to the layout of a spec or buffer shows here.
  // Integer coefficients don't always make the smaller spec: a 9 x 8 kernel takes 1663 bytes for
  // 16-bit signed pixels with one channel, but 2943 with four, or for unsigned ones, as much as
  // floats take there.
  const struct {
    VekImageSize kernel, roi;
    VekElementType type, kernelType;
    int channels, spec, work;
  } cases[] = {
      {{1, 1}, {1, 1}, vekElement8u, vekElement16s, 1, 319, 383},
      {{1, 1}, {1, 1}, vekElement8u, vekElement32f, 1, 383, 383},
      {{3, 3}, {640, 480}, vekElement8u, vekElement16s, 1, 447, 33855},
      {{9, 1}, {1920, 4}, vekElement32f, vekElement32f, 1, 639, 1023},
      {{1, 9}, {1001, 3}, vekElement8u, vekElement16s, 1, 575, 25343},
      {{1, 9}, {1001, 3}, vekElement8u, vekElement16s, 3, 575, 74623},
      {{1, 9}, {1001, 3}, vekElement8u, vekElement16s, 4, 575, 99711},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement16s, 1, 1663, 21119},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement16s, 2, 1663, 28735},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement16s, 3, 1663, 56383},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement16s, 4, 1663, 74751},
      {{9, 8}, {1001, 3}, vekElement16s, vekElement16s, 1, 1663, 34047},
      {{2, 40}, {1001, 3}, vekElement16s, vekElement16s, 1, 3071, 177343},
      {{9, 8}, {1001, 3}, vekElement16s, vekElement16s, 4, 2943, 179199},
      {{9, 8}, {1001, 3}, vekElement16u, vekElement16s, 1, 2943, 46143},
      {{9, 8}, {1001, 3}, vekElement16u, vekElement32f, 1, 2943, 46143},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement32f, 2, 1791, 28735},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement32f, 3, 2943, 92479},
      {{9, 8}, {1001, 3}, vekElement8u, vekElement32f, 4, 2943, 122751},
      {{9, 8}, {1001, 3}, vekElement32f, vekElement32f, 1, 2943, 59839},
      {{9, 8}, {1001, 3}, vekElement32f, vekElement32f, 2, 1791, 113855},
      {{9, 8}, {1001, 3}, vekElement32f, vekElement32f, 3, 2943, 171583},
      {{9, 8}, {1001, 3}, vekElement32f, vekElement32f, 4, 2943, 228031},
      {{9, 8}, {1001, 3}, vekElement32f, vekElement16s, 1, 1663, 57407},
      {{9, 2}, {40, 500}, vekElement16s, vekElement32f, 3, 959, 98431},
      // Large work buffers follow the use.
      {{255, 255}, {30000, 1000}, vekElement16u, vekElement32f, 4, 2345279, 64 << 20},
  };
  for (const auto& c : cases) {
    int32_t spec = 0, work = 0;
    EXPECT_EQ(vekiFilterBorderGetSize(c.kernel, c.roi, c.type, c.kernelType, c.channels, &spec, &work), vekStatusOk);
    EXPECT_EQ(spec, c.spec) << c.type << " by " << c.kernelType << ", " << c.channels << " channels";
    EXPECT_EQ(work, c.work) << c.type << " by " << c.kernelType << ", " << c.channels << " channels";
  }
}

TEST(FilterBorderGetSize, RefusesWhatItCantTell) {
  // Not 0, so the end of the test can tell that refused queries wrote neither size.
  int32_t spec = 5, work = 5;
  const auto query = [&](VekImageSize kernel, VekImageSize roi, VekElementType type, VekElementType kernelType,
                         int channels) {
    return vekiFilterBorderGetSize(kernel, roi, type, kernelType, channels, &spec, &work);
  };
  // The arguments after the wrong one are wrong as well, so each status also shows that its check
  // comes before the later ones.
  EXPECT_EQ(query({0, 1}, {1, 1}, 0, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(query({1, 1}, {1, 0}, 0, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(query({1, 1}, {1, 1}, vekElement64f, vekElement32f, 0), vekStatusUnsupportedDataType);
  EXPECT_EQ(query({1, 1}, {1, 1}, vekElement8u, vekElement8u, 0), vekStatusUnsupportedDataType);
  EXPECT_EQ(query({1, 1}, {1, 1}, vekElement8u, vekElement32f, 5), vekStatusUnsupportedChannel);
  EXPECT_EQ(vekiFilterBorderGetSize({1, 1}, {1, 1}, vekElement8u, vekElement32f, 1, nullptr, &work),
            vekStatusNullPointer);
  EXPECT_EQ(query({20000, 20000}, {1, 1}, vekElement8u, vekElement32f, 1), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(query({1, INT32_MAX}, {INT32_MAX, 1}, vekElement32f, vekElement32f, 4), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(spec, 5);
  EXPECT_EQ(work, 5);
}

TEST(FilterBorderInit, RefusesWhatIsNoKernel) {
  const int16_t integers[1] = {1};
  const float floats[1] = {1};
  // More than the 383 bytes that the table above gives for a 1 x 1 kernel of floats, so the calls
  // that succeed have room.
  uint8_t memory[1000];
  auto* const spec = reinterpret_cast<VekFilterBorderSpec*>(memory);
  const auto init16s = [&](VekImageSize size, int32_t divisor, VekElementType type, int channels, int rounding) {
    return vekiFilterBorderInit_16s(integers, size, divisor, type, channels, rounding, spec);
  };
  const auto init32f = [&](VekImageSize size, VekElementType type, int channels, int rounding) {
    return vekiFilterBorderInit_32f(floats, size, type, channels, rounding, spec);
  };
  EXPECT_EQ(vekiFilterBorderInit_16s(nullptr, {0, 0}, 0, 0, 0, 9, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiFilterBorderInit_32f(floats, {0, 0}, 0, 0, 9, nullptr), vekStatusNullPointer);
  EXPECT_EQ(init16s({0, 1}, 0, 0, 0, 9), vekStatusInvalidSize);
  EXPECT_EQ(init16s({1, 1}, 0, vekElement32f, 0, 9), vekStatusUnsupportedDataType);
  EXPECT_EQ(init32f({1, 1}, vekElement64f, 0, 9), vekStatusUnsupportedDataType);
  EXPECT_EQ(init16s({1, 1}, 0, vekElement8u, 0, 9), vekStatusUnsupportedChannel);
  // The divisor is 0 here too, but the rounding is looked at first. It gets its own status once
  // the rounding is valid, as 0x12 is below.
  EXPECT_EQ(init16s({1, 1}, 0, vekElement8u, 1, 3), vekStatusBadRoundMode);
  EXPECT_EQ(init32f({1, 1}, vekElement32f, 1, 0x20), vekStatusBadRoundMode);
  EXPECT_EQ(init16s({1, 1}, 0, vekElement8u, 1, 0x12), vekStatusDivisorTooSmall);
  EXPECT_EQ(init16s({1, 1}, 1, vekElement8u, 3, 0x12), vekStatusOk);
  // A warning and not a refusal: these combinations can't follow the hint. For bytes with three
  // channels the same rounding gives vekStatusOk.
  EXPECT_EQ(init16s({1, 1}, 1, vekElement16s, 1, 0x12), vekStatusAccuracyHintIgnoredWarning);
  EXPECT_EQ(init16s({1, 1}, 1, vekElement16s, 2, 0x12), vekStatusAccuracyHintIgnoredWarning);
  EXPECT_EQ(init32f({1, 1}, vekElement32f, 2, 0x11), vekStatusAccuracyHintIgnoredWarning);
}

TEST(FilterBorder, RefusesWhatItDoesNotFilter) {
  const Kernel<int16_t> kernel{{3, 1}, {1, 2, 1}, 4};
  const Spec spec(kernel, vekElement8u, 3);
  const GuardedMemory memory(500, GuardedMemory::endsAtGuard);
  // Memory that no Init has filled, passed while other arguments are wrong, so those must be
  // reported before the spec is. Once everything else is right, it is refused as a mismatch.
  const auto* const empty = reinterpret_cast<const VekFilterBorderSpec*>(memory.begin());
  const uint8_t src[64] = {}, value[3] = {};
  uint8_t dst[64] = {5}, work[2000];
  const auto run = [&](VekImageSize roi, int srcStride, int dstStride, VekBorderMode mode,
                       const VekFilterBorderSpec* spec) {
    return vekiFilterBorder_8u_C3R(src, srcStride, dst, dstStride, roi, mode, value, spec, work);
  };
  EXPECT_EQ(vekiFilterBorder_8u_C3R(src, 0, dst, 0, {0, 0}, 2, nullptr, spec, work), vekStatusNullPointer);
  EXPECT_EQ(run({0, 1}, 0, 0, 2, empty), vekStatusInvalidSize);
  // Two pixels of three bytes need strides of 6. The source's 0 and the result's 5 are each
  // refused, before the mode.
  EXPECT_EQ(run({2, 1}, 0, 6, 2, empty), vekStatusInvalidStep);
  EXPECT_EQ(run({2, 1}, 1, 5, 2, empty), vekStatusInvalidStep);
  for (const VekBorderMode mode : {2, 3, 4, 5, 7, 15, 0x12, 0xF3})
    EXPECT_EQ(run({2, 1}, 6, 6, mode, empty), vekStatusBadBorderType) << mode;
  EXPECT_EQ(run({2, 1}, 6, 6, 0, empty), vekStatusSpecMismatch);
  const int16_t src16[64] = {}, value16[4] = {};
  int16_t dst16[64] = {5};
  // A spec for bytes with three channels, given to a filter for 16-bit pixels with one.
  EXPECT_EQ(vekiFilterBorder_16s_C1R(src16, 6, dst16, 6, {2, 1}, 0, value16, spec, work), vekStatusSpecMismatch);
  EXPECT_EQ(dst[0], 5);
  EXPECT_EQ(dst16[0], 5);
  EXPECT_EQ(run({2, 1}, 6, 6, 0, spec), vekStatusOk);
  // The source is all zeros, so the 5 that outlived the refusals turns to 0 only if the last call
  // wrote the pixel.
  EXPECT_EQ(dst[0], 0);
}

}  // namespace
