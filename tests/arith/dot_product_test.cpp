/*
 * Checks dot products of two images, and weighted sums of image rows, for exactly equal results. A
 * floating-point sum depends on the order of its additions, so each helper rebuilds its reference
 * with the grouping expected of the routine and compares without a tolerance. expectDotProducts
 * does so for each shape and channel, expectColumns for each row length and number of rows. The
 * other tests take inputs with known sums, and bad arguments, for which both the status and the
 * untouched result matter.
 */
#include <cmath>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/dotprod.h"

namespace {

template <class T>
using DotProd = VekStatus(VEK_CALL*)(const T*, int32_t, const T*, int32_t, VekImageSize, double*);
template <class T>
using DotProdHint = VekStatus(VEK_CALL*)(const T*, int32_t, const T*, int32_t, VekImageSize, double*, VekAccuracyHint);

// The type of f alone picks between the two overloads, so expectDotProducts can pass on either
// kind of function without knowing which one it has.
template <class T>
VekStatus call(DotProd<T> f, const kit::Picture<T>& a, const kit::Picture<T>& b, double* result) {
  return f(a.data(), a.stride(), b.data(), b.stride(), a.shape().size(), result);
}
template <class T>
VekStatus call(DotProdHint<T> f, const kit::Picture<T>& a, const kit::Picture<T>& b, double* result) {
  return f(a.data(), a.stride(), b.data(), b.stride(), a.shape().size(), result, vekAccuracyHigh);
}

// The order in which a layout adds its products: all exactly, or each channel in one chain, or one channel in lanes.
enum Order { exact, chain, lanesOfARow, columnsOfTheImage };

// Recomputes the sum of each of the first `results` channels in the given order. With 4 channels
// and 3 results the last channel is filled with random values too, but must not reach the output.
template <class T, class F>
void expectDotProducts(F f, int channels, int results, Order order) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto a = kit::Picture<T>::random(shape, channels, 1), b = kit::Picture<T>::random(shape, channels, 2);
    // All four places are compared in the end, so a function with fewer results must leave the -1
    // in the others.
    double expected[4] = {-1, -1, -1, -1}, actual[4] = {-1, -1, -1, -1};
    // The product of two floats is exact in double. That of two 32-bit integers can need 64 bits
    // and be rounded, so there the order of addition shows as well.
    const auto product = [&](int x, int y, int c) { return (double)a(x, y, c) * (double)b(x, y, c); };
    for (int c = 0; c < results; ++c) {
      long long whole = 0;
      double sum = 0, even = 0, odd = 0;
      for (int y = 0; y < shape.height; ++y) {
        // Lane 0 takes over the sum of the rows above, so the lanes start afresh in each row while
        // the total runs on.
        double lane[4] = {sum, 0, 0, 0};
        // At width 19, grouped is 16: columns 0 to 15 go to the lanes and 16 to 18 straight to
        // sum. Below width 8, and for chain, it is 0 and sum takes every product.
        const int grouped = order == lanesOfARow ? shape.width / 8 * 8 : 0;
        for (int x = 0; x < shape.width; ++x) {
          if (order == exact) whole += (long long)a(x, y, c) * (long long)b(x, y, c);
          else if (order == columnsOfTheImage) (x % 2 ? odd : even) += product(x, y, c);
          else if (x < grouped) {
            lane[x % 4] += product(x, y, c);
            // The lanes must be folded before the remaining columns are added, and in these pairs,
            // as another pairing can round differently.
            if (x == grouped - 1) sum = (lane[0] + lane[2]) + (lane[1] + lane[3]);
          } else sum += product(x, y, c);
        }
      }
      expected[c] = order == exact ? (double)whole : order == columnsOfTheImage ? even + odd : sum;
    }
    ASSERT_EQ(call(f, a, b, actual), vekStatusOk);
    for (int c = 0; c < 4; ++c) ASSERT_EQ(actual[c], expected[c]) << "channel " << c << ", " << shape;
  }
}

TEST(DotProd, SumsInTheOrderOfItsLayout) {
#define EXPECT_DOT_PRODUCTS(type, T, c1, others, alpha)                \
  expectDotProducts<T>(vekiDotProd_##type##64f_C1R, 1, 1, c1);         \
  expectDotProducts<T>(vekiDotProd_##type##64f_C3R, 3, 3, others);     \
  expectDotProducts<T>(vekiDotProd_##type##64f_C4R, 4, 4, others);     \
  expectDotProducts<T>(vekiDotProd_##type##64f_AC4R, 4, 3, alpha);
  // The last three arguments are the orders for one channel, for three and four channels, and for
  // four channels with alpha left out. A chain of 16-bit products in double is as exact as the
  // integer sum while the total stays below 2^53.
  EXPECT_DOT_PRODUCTS(8u, uint8_t, exact, exact, exact)
  EXPECT_DOT_PRODUCTS(16u, uint16_t, exact, exact, chain)
  EXPECT_DOT_PRODUCTS(16s, int16_t, exact, exact, chain)
  EXPECT_DOT_PRODUCTS(32u, uint32_t, lanesOfARow, chain, chain)
  EXPECT_DOT_PRODUCTS(32s, int32_t, lanesOfARow, chain, chain)
  EXPECT_DOT_PRODUCTS(32f, float, columnsOfTheImage, chain, chain)
}

// More products than fit 32-bit lanes, all of them the largest.
TEST(DotProd, LargeSumsAreExact) {
  const VekImageSize size = {3000, 1500};
  const std::vector<uint16_t> u(size.width * size.height, 65535);
  const std::vector<int16_t> s(size.width * size.height, -32768);
  const std::vector<uint8_t> bytes(size.width * size.height, 255);
  double result = 0;
  EXPECT_EQ(vekiDotProd_16u64f_C1R(u.data(), size.width * 2, u.data(), size.width * 2, size, &result), vekStatusOk);
  // About 1.9e16, which is above 2^53, but a multiple of 32 because 4500000 is one. A double
  // therefore holds it exactly.
  EXPECT_EQ(result, 4500000 * 4294836225.0);
  EXPECT_EQ(vekiDotProd_16s64f_C1R(s.data(), size.width * 2, s.data(), size.width * 2, size, &result), vekStatusOk);
  EXPECT_EQ(result, 4500000 * 1073741824.0);
  EXPECT_EQ(vekiDotProd_8u64f_C1R(bytes.data(), size.width, bytes.data(), size.width, size, &result), vekStatusOk);
  EXPECT_EQ(result, 4500000 * 65025.0);
}

TEST(DotProd, Refuses) {
  const uint8_t src[4] = {1, 2, 3, 4};
  double result = 5;
  // The width is zero as well, so this also fixes that null pointers are reported before sizes.
  EXPECT_EQ(vekiDotProd_8u64f_C1R(nullptr, 1, src, 1, {0, 1}, &result), vekStatusNullPointer);
  EXPECT_EQ(vekiDotProd_8u64f_C1R(src, 1, src, 1, {1, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiDotProd_8u64f_C1R(src, 1, src, 0, {1, 1}, &result), vekStatusInvalidSize);
  EXPECT_EQ(result, 5);
  // Negative steps are accepted. From src + 2 the first image has the rows {3, 4} and {1, 2}, the
  // second {1, 2} and {3, 4}, which gives 3 + 8 + 3 + 8 = 22.
  EXPECT_EQ(vekiDotProd_8u64f_C1R(src + 2, -2, src, 2, {2, 2}, &result), vekStatusOk);
  EXPECT_EQ(result, 3 * 1 + 4 * 2 + 1 * 3 + 2 * 4);
}

template <class T, class F>
void expectColumns(F dotProdCol) {
  for (int len : {1, 3, 4, 17, 2051}) {
    std::mt19937 generator(1);
    // Few sevenths are exact in binary, so a different order of additions can show in the last
    // bits.
    const auto random = [&] { return T((int)(generator() % 20001) - 10000) / T(7); };
    std::vector<std::vector<T>> values(8, std::vector<T>(len));
    std::vector<const T*> rows;
    std::vector<T> weights, dst(len);
    for (auto& row : values) {
      for (T& value : row) value = random();
      rows.push_back(row.data());
      weights.push_back(random());
    }
    for (int count = 1; count <= 8; ++count) {
      ASSERT_EQ(dotProdCol(rows.data(), weights.data(), count, dst.data(), len), vekStatusOk);
      for (int j = 0; j < len; ++j) {
        const auto product = [&](int i) { return values[i][j] * weights[i]; };
        const auto group = [&](int i) { return (product(i) + product(i + 1)) + product(i + 2); };
        // Eight rows add up as ((group(0) + group(3)) + product(6)) + product(7). One or two rows
        // form no group and start from product(0).
        T sum = count < 3 ? product(0) : group(0);
        int i = count < 3 ? 1 : 3;
        for (; i + 3 <= count; i += 3) sum = sum + group(i);
        for (; i < count; ++i) sum = sum + product(i);
        ASSERT_EQ(dst[j], sum) << count << " rows, column " << j;
      }
      // Each source row in turn is also the destination, and the result must equal the one written
      // to separate memory.
      for (int i = 0; i < count; ++i) {
        const std::vector<T> row = values[i];
        dotProdCol(rows.data(), weights.data(), count, values[i].data(), len);
        ASSERT_EQ(values[i], dst) << "row " << i << " of " << count << " is the destination";
        // Copied back into the same storage, since rows points into it and later calls need the
        // original values.
        std::copy(row.begin(), row.end(), values[i].begin());
      }
    }
  }
}

TEST(DotProdCol, AddsRowsInGroupsOfThree) {
  expectColumns<float>(vekiDotProdCol_32f_L2);
  expectColumns<double>(vekiDotProdCol_64f_L2);
}

TEST(DotProdCol, WeightsOfOneAndZeroAndRefusals) {
  const kit::MaskedExceptions masked;
  const float infinity[] = {INFINITY}, one[] = {1}, weights[] = {0, 1, 1};
  const float* const rows[] = {infinity, one, one};
  const float* const hole[] = {one, nullptr};
  float dst = 5;
  // Both sizes are checked before the row pointers: the null row is reported only once there are
  // rows and columns to read.
  EXPECT_EQ(vekiDotProdCol_32f_L2(hole, weights, 2, &dst, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiDotProdCol_32f_L2(hole, weights, 0, &dst, 1), vekStatusInvalidSize);
  EXPECT_EQ(vekiDotProdCol_32f_L2(hole, weights, 2, &dst, 1), vekStatusNullPointer);
  EXPECT_EQ(dst, 5);
  // Zero times infinity would be NaN. With two rows the row of weight 0 is left out and the result
  // is 1; with three, all products are formed and NaN comes through.
  vekiDotProdCol_32f_L2(rows, weights, 2, &dst, 1);
  EXPECT_EQ(dst, 1);
  vekiDotProdCol_32f_L2(rows, weights, 3, &dst, 1);
  EXPECT_TRUE(std::isnan(dst));
}

}  // namespace
