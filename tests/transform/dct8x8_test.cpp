/*
 * Compares the cosine transforms of 8x8 blocks with their definition in double precision, and the
 * integer ones also with recorded checksums. Random samples go through the forward transform, and
 * its coefficients then feed the inverses, so one block tests both directions. The forms that work
 * in place or on rows of pixels are held to the results of the plain block forms, bit for bit.
 * Generators start from fixed seeds, so a failure can be repeated. The last tests cover the zigzag
 * order and the order in which bad arguments are noticed.
 */
#include "vek/dct8x8.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "kit/checksum.h"
#include "kit/picture.h"

namespace {

using Integers = std::array<int16_t, 64>;
using Floats = std::array<float, 64>;
using Exact = std::array<double, 64>;
using OnBlocks = VekStatus(VEK_CALL*)(const int16_t*, int16_t*);

// One factor of the orthonormal basis. At frequency 0 it is sqrt(1/8) for any position, so the
// product for two axes is 1/8, and a block filled with v gets 64 * v / 8 = 8 * v as its first
// coefficient.
double cosine(int position, int frequency) {
  return (frequency == 0 ? std::sqrt(0.5) : 1) * std::cos((2 * position + 1) * frequency * M_PI / 16) / 2;
}
// Here i counts coefficients and j samples; the quotient by 8 is the row and the remainder the
// column. Summing all 64 products for each result is slow, but has no intermediate rounding to
// integers.
template <class Block>
Exact exactForward(const Block& x) {
  Exact result{};
  for (int i = 0; i < 64; ++i)
    for (int j = 0; j < 64; ++j) result[i] += x[j] * cosine(j / 8, i / 8) * cosine(j % 8, i % 8);
  return result;
}
// The same sum with the roles of position and frequency exchanged, which inverts the transform
// because the basis is orthonormal.
template <class Block>
Exact exactInverse(const Block& x) {
  Exact result{};
  for (int i = 0; i < 64; ++i)
    for (int j = 0; j < 64; ++j) result[i] += x[j] * cosine(i / 8, j / 8) * cosine(i % 8, j % 8);
  return result;
}

// Values from -limit to limit - 1. The remainder is unsigned and must become an int before the
// subtraction, or small ones would wrap.
Integers randomBlock(std::mt19937& generator, int limit) {
  Integers block;
  for (int16_t& x : block) x = (int16_t)((int)(generator() % (2 * limit)) - limit);
  return block;
}

// --- Integers -----------------------------------------------------------------------------------------------------

// Stored images depend on every bit, also where sums leave their range: blocks of all magnitudes against checksums.
TEST(Dct8x8, KeepsEveryBitOfIntegers) {
  const struct {
    const char* name;
    OnBlocks run;
    VekStatus(VEK_CALL* inPlace)(int16_t*);
    // How many values a call writes, from the start of the block: 64, 16 or 4.
    int size;
    uint32_t checksum;
  } transforms[] = {{"Fwd", vekiDCT8x8Fwd_16s_C1, vekiDCT8x8Fwd_16s_C1I, 64, 0x7e8fd101},
                    {"Inv", vekiDCT8x8Inv_16s_C1, vekiDCT8x8Inv_16s_C1I, 64, 0x77546b0b},
                    {"Inv_A10", vekiDCT8x8Inv_A10_16s_C1, vekiDCT8x8Inv_A10_16s_C1I, 64, 0x370589d1},
                    {"Inv_2x2", vekiDCT8x8Inv_2x2_16s_C1, vekiDCT8x8Inv_2x2_16s_C1I, 64, 0x0176e2b1},
                    {"Inv_4x4", vekiDCT8x8Inv_4x4_16s_C1, vekiDCT8x8Inv_4x4_16s_C1I, 64, 0xb962b955},
                    {"To4x4Inv", vekiDCT8x8To4x4Inv_16s_C1, vekiDCT8x8To4x4Inv_16s_C1I, 16, 0x4acfe364},
                    {"To2x2Inv", vekiDCT8x8To2x2Inv_16s_C1, vekiDCT8x8To2x2Inv_16s_C1I, 4, 0xbbb2874f}};
  for (const auto& [name, run, inPlace, size, checksum] : transforms) {
    uint32_t state = 1;
    kit::Checksum sum;
    for (int i = 0; i < 2000; ++i) {
      Integers src, dst;
      for (int16_t& x : src) {
        state = state * 1664525 + 1013904223;
        // The upper half of the state is taken as a signed number and shifted by 0 to 15 places,
        // in turn from block to block. Block 0 thus spans the full range of int16_t, and block 15
        // holds just 0 and -1.
        x = (int16_t)((int16_t)(state >> 16) >> i % 16);
      }
      Integers expected = src;
      dst.fill(77);
      ASSERT_EQ(run(src.data(), dst.data()), vekStatusOk);
      for (int j = 0; j < size; ++j) sum.add(dst[j]);
      for (int j = size; j < 64; ++j) ASSERT_EQ(dst[j], 77) << name;
      // In place, the results replace the first size values, and the rest of the source must stay
      // as it was.
      std::copy_n(dst.begin(), size, expected.begin());
      ASSERT_EQ(inPlace(src.data()), vekStatusOk);
      ASSERT_EQ(src, expected) << name << ", in place";
    }
    EXPECT_EQ(sum, checksum) << name;
  }
}

TEST(Dct8x8, IsWithinOneOfTheExactTransform) {
  std::mt19937 generator(1);
  for (int i = 0; i < 500; ++i) {
    const Integers samples = randomBlock(generator, 256);
    Integers coefficients, back, a10, means;
    vekiDCT8x8Fwd_16s_C1(samples.data(), coefficients.data());
    const Exact exact = exactForward(samples);
    for (int j = 0; j < 64; ++j) ASSERT_LT(std::abs(coefficients[j] - exact[j]), 1);

    vekiDCT8x8Inv_16s_C1(coefficients.data(), back.data());
    vekiDCT8x8Inv_A10_16s_C1(coefficients.data(), a10.data());
    // Starts from the rounded coefficients that the integer inverses got, so the rounding of the
    // forward transform is not counted against them.
    const Exact inverse = exactInverse(coefficients);
    for (int j = 0; j < 64; ++j) {
      ASSERT_LE(std::abs(back[j] - std::round(inverse[j])), 1);
      ASSERT_LE(std::abs(a10[j] - std::round(inverse[j])), 1);
    }
    for (const int width : {2, 4}) {
      (width == 2 ? vekiDCT8x8To4x4Inv_16s_C1 : vekiDCT8x8To2x2Inv_16s_C1)(coefficients.data(), means.data());
      for (int j = 0; j < 64 / width / width; ++j) {
        // The top left pixel of the square whose mean is result j. With width 2 the result has 4
        // columns, so j = 5 stands for the square that starts at row 2, column 2.
        const int row = j / (8 / width) * width, column = j % (8 / width) * width;
        double mean = 0;
        for (int y = 0; y < width; ++y)
          for (int x = 0; x < width; ++x) mean += inverse[8 * (row + y) + column + x] / width / width;
        ASSERT_LT(std::abs(means[j] - mean), 1);
      }
    }
  }
}

TEST(Dct8x8, ReadsAndWritesRowsOfPixels) {
  for (const int gap : {0, 1, 6, 56}) {
    const kit::Shape shape = {8, 8, gap, gap % 2 ? kit::GuardedMemory::beginsAtGuard : kit::GuardedMemory::endsAtGuard};
    const auto pixels = kit::Picture<uint8_t>::random(shape, 1, 1);
    auto numbers = kit::Picture<int16_t>::random(shape, 1, 2);
    for (const int16_t level : {0, -128, 32700}) {
      Integers shifted, expected, coefficients;
      numbers.forEach([&](int x, int y, int, int16_t& value) {
        // Level 32700 makes sums leave the range on purpose: a pixel of 68 gives 32768, which the
        // cast turns into -32768. The transform with a level must wrap in the same way.
        value = shifted[8 * y + x] = (int16_t)(pixels(x, y) + level);
      });
      vekiDCT8x8Fwd_16s_C1(shifted.data(), expected.data());
      vekiDCT8x8FwdLS_8u16s_C1R(pixels.data(), pixels.stride(), coefficients.data(), level);
      EXPECT_EQ(coefficients, expected);
      vekiDCT8x8Fwd_16s_C1R(numbers.data(), numbers.stride(), coefficients.data());
      EXPECT_EQ(coefficients, expected);
      if (level == 0) {
        vekiDCT8x8Fwd_8u16s_C1R(pixels.data(), pixels.stride(), coefficients.data());
        EXPECT_EQ(coefficients, expected);
      }
    }

    std::mt19937 generator(3);
    const Integers coefficients = randomBlock(generator, 300);
    Integers samples;
    vekiDCT8x8Inv_16s_C1(coefficients.data(), samples.data());
    auto row16 = kit::Picture<int16_t>::random(shape, 1, 4), expected16 = row16;
    expected16.forEach([&](int x, int y, int, int16_t& value) { value = samples[8 * y + x]; });
    EXPECT_EQ(vekiDCT8x8Inv_16s_C1R(coefficients.data(), row16.data(), row16.stride()), vekStatusOk);
    EXPECT_EQ(row16, expected16);

    const struct {
      int16_t level;
      uint8_t least, most;
    } limits[] = {{0, 0, 255}, {128, 0, 255}, {128, 16, 235}, {128, 200, 100}, {32700, 0, 255}};
    for (const auto& [level, least, most] : limits) {
      auto rows = kit::Picture<uint8_t>::random(shape, 1, 5), expected = rows;
      expected.forEach([&](int x, int y, int, uint8_t& value) {
        // The sum with the level wraps before it is clamped: a sample of 100 at level 32700
        // becomes -32736 and so ends as 0, not as 255.
        const int sample = std::clamp<int>((int16_t)(samples[8 * y + x] + level), 0, 255);
        // The upper limit is applied last and therefore wins where the limits cross. With 200 and
        // 100, a sample of 150 is raised to 200 and then cut to 100. std::clamp may not be called
        // with such limits.
        value = (uint8_t)std::min<int>(std::max<int>(sample, least), most);
      });
      vekiDCT8x8InvLSClip_16s8u_C1R(coefficients.data(), rows.data(), rows.stride(), level, least, most);
      EXPECT_EQ(rows, expected) << level;
      if (level != 0) continue;
      vekiDCT8x8Inv_16s8u_C1R(coefficients.data(), rows.data(), rows.stride());
      EXPECT_EQ(rows, expected);
    }
  }
}

// --- Floats -------------------------------------------------------------------------------------------------------

TEST(Dct8x8, IsOrthonormalForFloats) {
  std::mt19937 generator(1);
  for (int i = 0; i < 200; ++i) {
    // At an address that is no multiple of 16.
    float memory[65], *const samples = memory + 1;
    // From -128 to 128 in steps of 0.01. The difference is unsigned and wraps below zero; the cast
    // to int brings the sign back, so a remainder of 0 gives -128.
    for (int j = 0; j < 64; ++j) samples[j] = (int)(generator() % 25601 - 12800) / 100.0f;
    Floats block, coefficients, back;
    std::copy_n(samples, 64, block.begin());
    ASSERT_EQ(vekiDCT8x8Fwd_32f_C1(samples, coefficients.data()), vekStatusOk);
    ASSERT_EQ(vekiDCT8x8Inv_32f_C1(coefficients.data(), back.data()), vekStatusOk);
    const Exact exact = exactForward(block);
    for (int j = 0; j < 64; ++j) {
      ASSERT_NEAR(coefficients[j], exact[j], 1e-4);
      ASSERT_NEAR(back[j], block[j], 1e-4);
    }
    ASSERT_EQ(vekiDCT8x8Fwd_32f_C1I(samples), vekStatusOk);
    ASSERT_TRUE(std::equal(coefficients.begin(), coefficients.end(), samples));
    // Continues on the coefficients that the forward call has just left in samples.
    ASSERT_EQ(vekiDCT8x8Inv_32f_C1I(samples), vekStatusOk);
    ASSERT_TRUE(std::equal(back.begin(), back.end(), samples));
  }
}

TEST(Dct8x8, IsExactForConstantFloats) {
  Floats block, result;
  block.fill(0.1f);
  vekiDCT8x8Fwd_32f_C1(block.data(), result.data());
  // Multiplying by 8 changes just the exponent, so equality can be asked for, and the other sums
  // must cancel to exact zeros.
  for (int i = 0; i < 64; ++i) EXPECT_EQ(result[i], i == 0 ? 8 * 0.1f : 0);
  block.fill(0);
  block[0] = 0.3f;
  vekiDCT8x8Inv_32f_C1(block.data(), result.data());
  for (const float x : result) EXPECT_EQ(x, 0.3f / 8);
}

// --- Zigzag order, and what all refuse ----------------------------------------------------------------------------

TEST(Zigzag, WalksTheDiagonals) {
  Integers rows, order, back;
  for (int i = 0; i < 64; ++i) rows[i] = (int16_t)(i - 32);
  const kit::CallerMemory src(sizeof(rows)), dst(sizeof(order));
  std::memcpy(src.begin(), rows.data(), sizeof(rows));
  ASSERT_EQ(vekiZigzagFwd8x8_16s_C1(src.as<int16_t>(), dst.as<int16_t>()), vekStatusOk);
  std::memcpy(order.data(), dst.begin(), sizeof(order));
  const int first[] = {0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5};
  const int last[] = {53, 60, 61, 54, 47, 55, 62, 63};
  // Source values are their index less 32, so adding 32 tells where a value came from. The 40
  // places between the two lists are covered by the way back.
  for (int i = 0; i < 16; ++i) EXPECT_EQ(order[i] + 32, first[i]);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(order[56 + i] + 32, last[i]);
  ASSERT_EQ(vekiZigzagInv8x8_16s_C1(order.data(), back.data()), vekStatusOk);
  EXPECT_EQ(back, rows);
}

TEST(Dct8x8, ChecksPointersThenStrides) {
  int16_t block[64] = {};
  uint8_t pixels[64] = {};
  EXPECT_EQ(vekiDCT8x8Fwd_16s_C1(block, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiDCT8x8To2x2Inv_16s_C1I(nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiDCT8x8Fwd_32f_C1I(nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiZigzagInv8x8_16s_C1(nullptr, block), vekStatusNullPointer);
  // Both the stride and the destination are bad here; the pointer must be reported.
  EXPECT_EQ(vekiDCT8x8Fwd_16s_C1R(block, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiDCT8x8Fwd_8u16s_C1R(pixels, 0, block), vekStatusInvalidStep);
  EXPECT_EQ(vekiDCT8x8Inv_16s_C1R(block, block, -16), vekStatusInvalidStep);
  EXPECT_EQ(vekiDCT8x8InvLSClip_16s8u_C1R(block, pixels, 0, 1, 1, 1), vekStatusInvalidStep);
  // A stride of 1 is shorter than a row of 8 pixels and still accepted: any positive number of
  // bytes will do for pixels of one byte.
  EXPECT_EQ(vekiDCT8x8Inv_16s8u_C1R(block, pixels, 1), vekStatusOk);
}

}  // namespace
