/*
 * Checks the functions that add uniform or Gaussian noise to an image in place. Known values pin
 * down the sequence that a seed gives and the seed left behind. Every layout and shape is then
 * compared with the noise of one long row, as the values are dealt out row by row and colour by
 * colour. A last test measures mean and deviation over many samples.
 */
#include "kit/mapped.h"
#include "vek/noise.h"

namespace {

template <class T>
using AddNoise = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize, T, T, uint32_t*);

TEST(Noise, KnownValues) {
  const auto expect = [](AddNoise<int16_t> add, int16_t a, int16_t b, VekImageSize size, std::vector<int16_t> expected,
                         uint32_t nextSeed) {
    std::vector<int16_t> pixels(expected.size());
    uint32_t seed = 0;
    // The step is in bytes: six words in two rows make 2 * 6 / 2 = 6.
    EXPECT_EQ(add(pixels.data(), 2 * (int)expected.size() / size.height, size, a, b, &seed), vekStatusOk);
    EXPECT_EQ(pixels, expected);
    EXPECT_EQ(seed, nextSeed);
  };
  const std::vector<int16_t> uniform = {-100, -74, -58, -19, -29, 48}, gauss = {-13, -4, -8, 13, 7, -5};
  // The first three calls cut the same six elements into one row, two rows, or two pixels of three
  // channels, and must get the same values and the same next seed.
  expect(vekiAddRandUniform_16s_C1IR, -100, 100, {6, 1}, uniform, 3101859976);
  expect(vekiAddRandUniform_16s_C1IR, -100, 100, {3, 2}, uniform, 3101859976);
  expect(vekiAddRandUniform_16s_C3IR, -100, 100, {1, 2}, uniform, 3101859976);
  expect(vekiAddRandGauss_16s_C1IR, 0, 10, {6, 1}, gauss, 1998354204);
  expect(vekiAddRandGauss_16s_C3IR, 0, 10, {2, 1}, gauss, 1998354204);
  // Five values leave the same seed as six, so the sequence moves on by pairs and an odd end uses
  // up a whole one.
  expect(vekiAddRandGauss_16s_C1IR, 0, 10, {5, 1}, {-13, -4, -8, 13, 7}, 1998354204);

  uint8_t bytes[6] = {};
  uint32_t seed = 0;
  EXPECT_EQ(vekiAddRandUniform_8u_C1IR(bytes, 3, {3, 2}, 0, 255, &seed), vekStatusOk);
  EXPECT_EQ(std::vector(bytes, bytes + 6), (std::vector<uint8_t>{0, 33, 54, 103, 90, 189}));
}

// Every layout and shape adds the noise that one long row of zeros gets, alpha aside.
template <class T>
void expectNoise(kit::Layout layout, AddNoise<T> add, AddNoise<T> addToRow, T a, T b) {
  const auto [channels, colours] = layout;
  for (const kit::Shape& shape : kit::shapes()) {
    // Alpha takes no value from the sequence, so it is not counted.
    const int count = shape.width * shape.height * colours;
    std::vector<T> noise(count);
    uint32_t rowSeed = 7, seed = 7;
    // There is no second row to reach, so the step of 1 does not matter.
    addToRow(noise.data(), 1, {count, 1}, a, b, &rowSeed);
    auto image = kit::Picture<T>::random(shape, channels, 1), expected = image;
    EXPECT_EQ(add(image.data(), image.stride(), shape.size(), a, b, &seed), vekStatusOk);
    int next = 0;
    expected.forEach([&](int, int, int c, T& value) {
      // Returns before next moves on, so the first colour of the next pixel gets the value after
      // this pixel's last.
      if (c == colours) return;
      // Floats are added in single precision, as a sum in double could round differently; integers
      // stop at the limits of their type.
      if constexpr (std::is_same_v<T, float>) value += noise[next++];
      else value = kit::clampTo<T>((double)value + noise[next++]);
    });
    ASSERT_EQ(image, expected) << colours << " of " << channels << " channels, " << shape;
    // The seed too must match the long row's, so nothing of the sequence is dropped at the end of
    // a row.
    ASSERT_EQ(seed, rowSeed);
  }
  T pixel[4] = {};
  uint32_t seed = 1;
  EXPECT_EQ(add(pixel, 0, {1, 0}, a, b, nullptr), vekStatusNullPointer);
  // Three and four full channels report an empty width before a missing image; the others look at
  // the pointer first.
  const bool widthFirst = colours > 1 && colours == channels;
  EXPECT_EQ(add(nullptr, 0, {0, 1}, a, b, &seed), widthFirst ? vekStatusInvalidSize : vekStatusNullPointer);
  EXPECT_EQ(add(pixel, 0, {1, 0}, a, b, &seed), vekStatusInvalidSize);
  EXPECT_EQ(add(pixel, 0, {1, 1}, a, b, &seed), vekStatusInvalidStep);
  // A refused call does not advance the seed.
  EXPECT_EQ(seed, 1u);
}

// The reference row always comes from the function of one channel, also when that is the function
// under test.
#define EXPECT_NOISE(noise, T, type, a, b)                                     \
  expectNoise<T>(kit::C1, noise##_##type##_C1IR, noise##_##type##_C1IR, a, b); \
  expectNoise<T>(kit::C3, noise##_##type##_C3IR, noise##_##type##_C1IR, a, b); \
  expectNoise<T>(kit::C4, noise##_##type##_C4IR, noise##_##type##_C1IR, a, b); \
  expectNoise<T>(kit::AC4, noise##_##type##_AC4IR, noise##_##type##_C1IR, a, b);

TEST(Noise, EveryElementTakesTheNextValue) {
  // The two numbers are the bounds for uniform noise, and the mean and the deviation for Gaussian
  // noise.
  EXPECT_NOISE(vekiAddRandUniform, uint8_t, 8u, 10, 90)
  EXPECT_NOISE(vekiAddRandUniform, uint16_t, 16u, 10, 60000)
  EXPECT_NOISE(vekiAddRandUniform, int16_t, 16s, -20000, 30000)
  EXPECT_NOISE(vekiAddRandUniform, float, 32f, -1.5f, 0.5f)
  EXPECT_NOISE(vekiAddRandGauss, uint8_t, 8u, 120, 9)
  EXPECT_NOISE(vekiAddRandGauss, uint16_t, 16u, 32000, 2000)
  EXPECT_NOISE(vekiAddRandGauss, int16_t, 16s, -100, 2000)
  EXPECT_NOISE(vekiAddRandGauss, float, 32f, 10, 2.5f)
}

TEST(Noise, OnlyUniformNoiseAddsZeroToAlpha) {
  // -0.0f + 0.0f is +0.0f, so the sign of alpha tells whether a zero was added to it or it was
  // left alone.
  float pixels[2][4] = {{1, 1, 1, -0.0f}, {1, 1, 1, -0.0f}};
  uint32_t seed = 1;
  vekiAddRandUniform_32f_AC4IR(pixels[0], 16, {1, 1}, 0, 1, &seed);
  vekiAddRandGauss_32f_AC4IR(pixels[1], 16, {1, 1}, 0, 1, &seed);
  EXPECT_FALSE(std::signbit(pixels[0][3]));
  EXPECT_TRUE(std::signbit(pixels[1][3]));
}

TEST(Noise, HasTheDistributionAsked) {
  constexpr int count = 100000;
  std::vector<float> uniform(count), gauss(count);
  uint32_t seed = 1;
  vekiAddRandUniform_32f_C1IR(uniform.data(), 1, {count, 1}, -2, 4, &seed);
  vekiAddRandGauss_32f_C1IR(gauss.data(), 1, {count, 1}, 5, 3, &seed);
  const auto expect = [](const std::vector<float>& values, double mean, double deviation) {
    double sum = 0, squares = 0;
    // The squares are taken about the expected mean, not the measured one, so an error in the mean
    // adds to the deviation as well.
    for (float x : values) sum += x, squares += (x - mean) * (x - mean);
    // With 100000 samples and a deviation of 3 the mean strays by about 3 / sqrt(100000) = 0.01,
    // well within 0.05.
    EXPECT_NEAR(sum / count, mean, 0.05);
    EXPECT_NEAR(std::sqrt(squares / count), deviation, 0.05);
  };
  // Between -2 and 4 the mean is 1 and the deviation 6 / sqrt(12) = sqrt(3).
  expect(uniform, 1, std::sqrt(3));
  expect(gauss, 5, 3);
  // Both bounds are allowed as values.
  for (float x : uniform) ASSERT_TRUE(x >= -2 && x <= 4) << x;
}

}  // namespace
