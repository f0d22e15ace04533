/*
 * Checks deconvolution by Fourier transform (DeconvFft) and by repeated correction of an estimate
 * (DeconvLr), and the margins both need around a picture. Slow reference versions in double
 * precision, built on a grid of values, compute what the library should give; extend supplies them
 * with the library's own margins, which have tests of their own. Other tests blur a known scene
 * with the library's convolution, undo that and measure the largest error left. A library call
 * follows a fixed order: ask for the spec's size, allocate it, initialise it with kernel and
 * threshold, then deconvolve with the same number of channels.
 */
#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "restore/extended_image.h"
#include "vek/convolution.h"
#include "vek/deconvolution.h"

namespace {

constexpr auto atEnd = kit::GuardedMemory::endsAtGuard;

// Values of one channel in a grid.
struct Grid {
  int width, height;
  std::vector<double> values;

  Grid(int width, int height) : width(width), height(height), values(width * height) {}
  // Rows lie one after another without padding. There is no range check here; loops that run past
  // the border must use orZero, which takes what lies outside as black.
  double& at(int x, int y) { return values[y * width + x]; }
  double orZero(int x, int y) const {
    return x < 0 || y < 0 || x >= width || y >= height ? 0 : values[y * width + x];
  }
};

using Kernel = std::vector<float>;

// Runs ExtendedImage on channel c alone and keeps what it writes. The grid is size - 1 wider and
// higher than the picture, with size / 2 of that to the left and above: a 9 x 7 picture and a
// kernel of 4 give 12 x 10, and pixel 0, 0 lands at 2, 2. The kernel must hold size * size values,
// and the work memory here is 2 * size floats.
Grid extend(const kit::Picture<float>& src, int c, const Kernel& kernel, int size, float threshold) {
  const vek::ExtendedImage extended(src.shape().size(), kernel.data(), size, threshold);
  Grid grid(extended.width(), extended.height());
  std::vector<float> memory(2 * size);
  extended.make([&](int x, int y) { return src(x, y, c); }, [&](int x, int y, float v) { grid.at(x, y) = v; },
                memory.data());
  return grid;
}

// A kernel that no exchange of rows, columns or corners leaves as it is.
Kernel unevenKernel(int size, int channel) {
  // The weights run through 1 to 5 in a pattern that the channel shifts, so that mixed up channels
  // show. The 20 more at index size + 1, which is row 1, column 1, make one clear peak away from
  // the middle of larger kernels. A kernel of size 1 has no such index and comes out as 1.
  // Dividing by the sum keeps the picture's brightness.
  Kernel kernel;
  float sum = 0;
  for (int i = 0; i < size * size; ++i) kernel.push_back(1 + (i * 7 + channel * 3) % 5 + (i == size + 1 ? 20 : 0));
  for (const float k : kernel) sum += k;
  for (float& k : kernel) k /= sum;
  return kernel;
}

// Interleaves the channels' kernels coefficient by coefficient, as pixels are, which is how the
// three-channel Init takes them. The planes must be equally long; a single one comes out
// unchanged.
Kernel sideBySide(const std::vector<Kernel>& planes) {
  Kernel kernel;
  for (size_t i = 0; i < planes[0].size(); ++i)
    for (const Kernel& plane : planes) kernel.push_back(plane[i]);
  return kernel;
}

TEST(ExtendedImage, WeighsTheEdgeByTheKernel) {
  kit::Picture<float> pixel({1, 1, 0, atEnd}, 1);
  pixel.set(0, 0, 0, 8);
  // With nine equal coefficients a margin value is the pixel times a plain fraction: 1 of 2
  // coefficients beside it gives 4, 1 of 4 at a corner gives 2. With threshold 4 the sums of 2
  // fall below it, so the pixel is repeated as 8, while the sums of 4 just reach it and the
  // corners stay 2.
  const auto extended = [&](float threshold) { return extend(pixel, 0, Kernel(9, 1.0f), 3, threshold).values; };
  EXPECT_EQ(extended(0), (std::vector<double>{2, 4, 2, 4, 8, 4, 2, 4, 2}));
  // Beside the pixel, 2 of the kernel's coefficients reach it, and 4 at its corners: as large as that, they count.
  EXPECT_EQ(extended(4), (std::vector<double>{2, 8, 2, 8, 8, 8, 2, 8, 2}));

  // 1 2 3    Columns of the row above lie mirrored; beyond the upper right corner the part grows outward.
  // 4 5 6
  // 7 8 9
  const Kernel kernel = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  kit::Picture<float> two({2, 1, 0, atEnd}, 1);
  two.set(0, 0, 0, 1);
  two.set(1, 0, 0, 1);
  // Both pixels are 1, so the grid shows the weights themselves. In the middle row the left one is
  // 6 / (5 + 6) and the right one 4 / (4 + 5). Above, the corner is 9 / (5 + 6 + 8 + 9), and next
  // to it stands (7 + 8) / 28, where without mirroring it would be (8 + 9) / 28.
  const Grid wide = extend(two, 0, kernel, 3, 0);
  const auto expectRow = [&](int y, std::vector<double> row) {
    for (int x = 0; x < 4; ++x) EXPECT_FLOAT_EQ(wide.values[y * 4 + x], row[x]) << x << ", " << y;
  };
  expectRow(0, {9.0 / 28, 15.0 / 28, 17.0 / 24, 7.0 / 24});
  expectRow(1, {6.0 / 11, 1, 1, 4.0 / 9});
  expectRow(2, {3.0 / 16, 3.0 / 16, 5.0 / 12, 1.0 / 12});
}

// What a convolution by the kernel makes of a picture on black, margins included.
Grid convolve(const Grid& sharp, const Kernel& kernel, int size) {
  // A full convolution grows by size - 1 each way, so 7 x 6 and a kernel of 3 make 9 x 8. The grid
  // starts at 0, which the sums below rely on.
  Grid blurred(sharp.width + size - 1, sharp.height + size - 1);
  for (int y = 0; y < blurred.height; ++y)
    for (int x = 0; x < blurred.width; ++x)
      for (int v = 0; v < size; ++v)
        for (int u = 0; u < size; ++u) blurred.at(x, y) += kernel[v * size + u] * sharp.orZero(x - u, y - v);
  return blurred;
}

TEST(ExtendedImage, GoesOnAsAFlatPictureWasBlurredByASymmetricKernel) {
  for (const int size : {2, 3, 4, 5}) {
    Kernel kernel;
    // Rises to the middle and falls again: 1 3 1 for size 3, 1 3 3 1 for size 4. Only such a
    // kernel can pass here, since the margin above takes its columns mirrored. The coefficients
    // need not sum to 1, because margins are made from ratios of sums.
    const auto weight = [=](int i) { return 1.0f + 2 * std::min(i, size - 1 - i); };
    for (int i = 0; i < size * size; ++i) kernel.push_back(weight(i % size) * weight(i / size) / 81);
    Grid sharp(7, 6);
    for (double& value : sharp.values) value = 100;
    Grid blurred = convolve(sharp, kernel, size);
    kit::Picture<float> seen({sharp.width, sharp.height, 0, atEnd}, 1);
    // Cuts out the part a camera would see, beginning size / 2 into the full result. That is as
    // much as extend puts before the picture, so both grids line up and can be compared index by
    // index.
    seen.forEach([&](int x, int y, int, float& value) { value = (float)blurred.at(x + size / 2, y + size / 2); });
    Grid extended = extend(seen, 0, kernel, size, 0);
    for (int y = 0; y < blurred.height; ++y)
      for (int x = 0; x < blurred.width; ++x) {
        if (x >= size / 2 + sharp.width && y < size / 2) continue;  // the part there grows outward
        EXPECT_NEAR(extended.at(x, y), blurred.at(x, y), 1e-3) << x << ", " << y << ", size " << size;
      }
  }
}

TEST(ExtendedImage, PartsOfNothingCountAsOne) {
  kit::Picture<float> pixel({1, 1, 0, atEnd}, 1);
  pixel.set(0, 0, 0, 8);
  // Only the middle coefficient is set, so the margins' weights have nothing above the line but
  // something below it.
  for (const double v : extend(pixel, 0, {0, 0, 0, 0, 1, 0, 0, 0, 0}, 3, 0).values) EXPECT_TRUE(std::isfinite(v));
  // The upper left corner is weighed by the lower right part of the kernel, which is all 0 here.
  // Its weight would be 0 / 0, and a NaN there would spread through a whole Fourier transform.
  EXPECT_TRUE(std::isfinite(extend(pixel, 0, {1, 0, 0, 0, 0, 0, 0, 0, 0}, 3, 0).values[0]));
}

// A discrete Fourier transform straight from its definition, with side^4 steps, so it suits only
// small blocks. Sign -1 goes to frequencies and 1 comes back. Neither way scales, so whoever goes
// there and back must divide by side * side.
std::vector<std::complex<double>> transform(const std::vector<std::complex<double>>& from, int side, int sign) {
  std::vector<std::complex<double>> to(from.size());
  for (int v = 0; v < side; ++v)
    for (int u = 0; u < side; ++u)
      for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
          to[v * side + u] +=
              from[y * side + x] * std::polar(1.0, sign * 2 * std::numbers::pi * (u * x + v * y) / side);
  return to;
}

// The kernel begins in the corner of a block, and the result, too. What is left alone is not moved there.
TEST(DeconvFft, DividesByWhatOfTheSpectrumReachesTheThreshold) {
  // The block's side is 2 to the order. The largest case, a kernel of 5, extends the 9 x 7 picture
  // to 13 x 11, which still fits into 16 x 16, so the reference needs only one transform.
  const int order = 4, side = 16;
  const kit::Shape shape = {9, 7, 4, atEnd};
  for (const auto& [channels, size, threshold] :
       {std::tuple(1, 3, 1e-3f), {3, 3, 1e-3f}, {1, 4, 0.05f}, {3, 3, 0.1f}, {1, 5, 0.25f}}) {
    std::vector<Kernel> planes;
    for (int c = 0; c < channels; ++c) planes.push_back(unevenKernel(size, c));
    int32_t specSize = 0;
    ASSERT_EQ(vekiDeconvFFTGetSize_32f(channels, size, order, &specSize), vekStatusOk);
    const kit::CallerMemory block(specSize);
    const auto init = channels == 1 ? vekiDeconvFFTInit_32f_C1R : vekiDeconvFFTInit_32f_C3R;
    const auto deconvolve = channels == 1 ? vekiDeconvFFT_32f_C1R : vekiDeconvFFT_32f_C3R;
    ASSERT_EQ(init(block.as<VekDeconvFftSpec>(), sideBySide(planes).data(), size, order, threshold), vekStatusOk);

    const auto src = kit::Picture<float>::random(shape, channels, 1);
    // Filled from another seed than the source, so that a pixel left unwritten does not pass for a
    // result.
    auto dst = kit::Picture<float>::random(shape, channels, 2);
    ASSERT_EQ(deconvolve(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(),
                         block.as<VekDeconvFftSpec>()), vekStatusOk);
    for (int c = 0; c < channels; ++c) {
      Grid grid = extend(src, c, planes[c], size, threshold);
      std::vector<std::complex<double>> image(side * side), kernel(side * side);
      for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) image[y * side + x] = grid.at(x, y);
      // With the kernel's first coefficient at 0, 0, dividing the spectra moves the sharp picture
      // to the corner of the block, where the margin began. Hence the result is read from 0, 0
      // below and not from size / 2.
      for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) kernel[y * side + x] = planes[c][y * size + x];
      auto spectrum = transform(image, side, -1);
      const auto blur = transform(kernel, side, -1);
      // Real and imaginary part are judged separately. With threshold 0.1 a value of 0.3 + 0.05i
      // divides as 0.3 alone; 0.05 + 0.05i becomes 0, and that frequency then stays undivided. A
      // part equal to the threshold is kept.
      const auto withoutSmall = [=](double part) { return std::abs(part) < threshold ? 0 : part; };
      for (int i = 0; i < side * side; ++i) {
        const std::complex<double> divisor(withoutSmall(blur[i].real()), withoutSmall(blur[i].imag()));
        if (divisor != 0.0) spectrum[i] /= divisor;
      }
      const auto restored = transform(spectrum, side, 1);
      for (int y = 0; y < shape.height; ++y)
        for (int x = 0; x < shape.width; ++x) {
          const double value = restored[y * side + x].real() / (side * side);
          // The threshold serves a third time here, after the margins and the spectrum: results no
          // larger than it come out as 0.
          ASSERT_NEAR(dst(x, y, c), std::abs(value) > threshold ? value : 0, 0.1)
              << x << ", " << y << ", " << c << ", threshold " << threshold;
        }
    }
  }
}

// Large kernels go by way of Fourier transforms, in one block or in several. Away from what is very bright, shadows are
// as exact as they would be alone.
TEST(DeconvLr, CorrectsWithTheAdjointOfTheBlur) {
  // brightest multiplies the pixels right of column 30, so it matters only in the wide images. sum
  // is what the kernel adds up to. steepness halves the coefficients that many times per column:
  // with 2 and a size of 18, the last column is 2^-34 of what it was.
  const struct { VekImageSize image; int size; float brightest = 1, sum = 1, steepness = 0, threshold = 1e-6f; }
      cases[] = {{{9, 7}, 1},   {{9, 7}, 4},    {{9, 7}, 5},         {{9, 7}, 17},
                 {{9, 7}, 20},  {{130, 4}, 16}, {{60, 4}, 16, 1e6f}, {{60, 4}, 16, 1e5f, 1e5f},
                 {{8, 5}, 18, 1, 1, 2, 0},
                 {{9, 7}, 4, 1, 1, 0, 0.5f}};  // as much as sums of the kernel beside the image
  for (const int channels : {1, 3})
    for (const auto& [imageSize, size, brightest, sum, steepness, threshold] : cases) {
      const kit::Shape shape = {imageSize.width, imageSize.height, 4, atEnd};
      std::vector<Kernel> planes;
      for (int c = 0; c < channels; ++c) {
        planes.push_back(unevenKernel(size, c));
        // Scaling comes after unevenKernel has normalised, so sum holds exactly only where
        // steepness is 0. In the 5 x 5 kernel below, index 12 is the middle, and 20 to 24 are the
        // last row.
        for (int i = 0; i < size * size; ++i) planes[c][i] *= sum * std::exp2(-steepness * (i % size));
        // Without a middle, too, the first estimate is the picture with its margins, of which some are 0 here.
        if (size == 5) for (const int i : {12, 20, 21, 22, 23, 24}) planes[c][i] = 0;
      }
      // The room must hold the image with its margins. The width fits exactly, while the height
      // has 3 rows to spare, so the spec also has to serve images smaller than it was made for.
      const VekImageSize maxRoi = {shape.width + size - 1, shape.height + size + 2};
      int32_t specSize = 0;
      ASSERT_EQ(vekiDeconvLRGetSize_32f(channels, size, maxRoi, &specSize), vekStatusOk);
      const kit::CallerMemory block(specSize);
      const auto init = channels == 1 ? vekiDeconvLRInit_32f_C1R : vekiDeconvLRInit_32f_C3R;
      const auto deconvolve = channels == 1 ? vekiDeconvLR_32f_C1R : vekiDeconvLR_32f_C3R;
      ASSERT_EQ(init(block.as<VekDeconvLrSpec>(), sideBySide(planes).data(), size, maxRoi, threshold), vekStatusOk);

      auto image = kit::Picture<float>::random(shape, channels, 1);
      // At least 1 everywhere, so that the divisions below are not decided by noise around 0.
      image.forEach([=](int x, int, int, float& value) { value = (std::abs(value) + 1) * (x > 30 ? brightest : 1); });
      // The call works in place, so the reference needs this copy of what was observed.
      const auto src = image;
      ASSERT_EQ(deconvolve(image.data(), image.stride(), image.data(), image.stride(), shape.size(), 5,
                           block.as<VekDeconvLrSpec>()), vekStatusOk);
      for (int c = 0; c < channels; ++c) {
        const Grid observed = extend(src, c, planes[c], size, threshold);
        // before is the margin to the left and above, middle the coefficient that lies on the
        // pixel itself. They differ for even sizes: 2 and 1 for a kernel of 4.
        const int before = size / 2, middle = (size - 1) / 2;
        Grid estimate = observed;
        // sign 1 lays the kernel on the image mirrored, -1 as it is
        const auto filter = [&](const Grid& from, int sign) {
          // Takes a copy for its extent only. For a kernel of 4, u = 0 reads x + 1 with sign 1 and
          // x - 1 with sign -1, so the second call sends each value back along the way the first
          // one brought it. Outside the grid counts as 0.
          Grid to = from;
          for (int y = 0; y < to.height; ++y)
            for (int x = 0; x < to.width; ++x) {
              to.at(x, y) = 0;
              for (int v = 0; v < size; ++v)
                for (int u = 0; u < size; ++u)
                  to.at(x, y) += planes[c][v * size + u] *
                                 from.orZero(x + sign * (middle - u), y + sign * (middle - v));
            }
          return to;
        };
        // One round blurs the estimate, divides the observed picture by it, carries these ratios
        // back through the mirrored kernel and multiplies the estimate by the outcome. Where the
        // blurred estimate does not exceed the threshold the ratio is 0, which also avoids
        // dividing by 0. Margins take part in each round, or errors would creep in from the edges.
        for (int i = 0; i < 5; ++i) {
          Grid ratio = filter(estimate, 1);
          for (size_t j = 0; j < ratio.values.size(); ++j)
            ratio.values[j] = ratio.values[j] > threshold ? observed.values[j] / ratio.values[j] : 0;
          const Grid correction = filter(ratio, -1);
          for (size_t j = 0; j < ratio.values.size(); ++j) estimate.values[j] *= correction.values[j];
        }
        for (int y = 0; y < shape.height; ++y)
          for (int x = 0; x < shape.width; ++x) {
            const double value = estimate.at(before + x, before + y);
            // The tolerance goes with the pixel's own value. Beside pixels 1e6 times as bright,
            // rounding errors in proportion to the bright ones would fail here.
            ASSERT_NEAR(image(x, y, c), value > threshold ? value : 0, 1e-4 * value) << x << ", " << y << ", " << size;
          }
      }
    }
}

// A disc before a wall, blurred by the library's own convolution. The picture begins at a pixel of its full result.
class Blurred {
 public:
  static constexpr int width = 50, height = 40, size = 6;
  // Where the seen picture must begin in the full result for its restoration to line up with the
  // sharp one. The Fourier way moves the picture by the margin of size / 2 = 3, the other keeps it
  // on the coefficient (size - 1) / 2 = 2. Passing the wrong one shifts the result by a pixel.
  static constexpr int forFft = size / 2, forLr = (size - 1) / 2;

  Blurred(int start, const Kernel& kernel, float wall)
      : kernel_(kernel), sharp_({width, height, 0, atEnd}, 1), seen_(sharp_) {
    sharp_.forEach([=](int x, int y, int, float& value) {
      // 200 inside a circle of radius 8.4 around 22, 17, and the wall's brightness elsewhere. With
      // a wall of 0 no light reaches the edges; otherwise the margins matter, too.
      value = (x - 22) * (x - 22) + (y - 17) * (y - 17) < 70 ? 200 : wall;
    });
    kit::Picture<float> whole({width + size - 1, height + size - 1, 0, atEnd}, 1);
    const VekImageSize roi = sharp_.shape().size(), kernelSize = {size, size};
    int32_t workSize = 0;
    vekiConvGetBufferSize(roi, kernelSize, vekElement32f, 1, vekShapeFull, &workSize);
    const kit::CallerMemory work(workSize);
    EXPECT_EQ(vekiConv_32f_C1R(sharp_.data(), sharp_.stride(), roi, kernel.data(), size * 4, kernelSize, whole.data(),
                               whole.stride(), vekShapeFull, work.begin()), vekStatusOk);
    seen_.forEach([&](int x, int y, int, float& value) { value = whole(x + start, y + start); });
  }

  kit::Picture<float>& seen() { return seen_; }
  // By the kernel in units of its own, of which so many are 1.
  kit::Picture<float> undoneFft(float threshold, float units = 1) const {
    int32_t specSize = 0;
    vekiDeconvFFTGetSize_32f(1, size, 6, &specSize);
    const kit::CallerMemory spec(specSize);
    Kernel kernel = kernel_;
    for (float& k : kernel) k *= units;
    vekiDeconvFFTInit_32f_C1R(spec.as<VekDeconvFftSpec>(), kernel.data(), size, 6, threshold);
    kit::Picture<float> dst = seen_;
    EXPECT_EQ(vekiDeconvFFT_32f_C1R(dst.data(), dst.stride(), dst.data(), dst.stride(), {width, height},
                                    spec.as<VekDeconvFftSpec>()), vekStatusOk);
    return dst;
  }
  // Works in place on a copy, so seen_ stays as it was and later calls start from the same
  // picture. The room is exactly the picture with its margins.
  kit::Picture<float> undoneLr(int iterations, float threshold = 1e-4f) const {
    int32_t specSize = 0;
    const VekImageSize room = {width + size - 1, height + size - 1};
    vekiDeconvLRGetSize_32f(1, size, room, &specSize);
    const kit::CallerMemory spec(specSize);
    vekiDeconvLRInit_32f_C1R(spec.as<VekDeconvLrSpec>(), kernel_.data(), size, room, threshold);
    kit::Picture<float> dst = seen_;
    EXPECT_EQ(vekiDeconvLR_32f_C1R(dst.data(), dst.stride(), dst.data(), dst.stride(), {width, height}, iterations,
                                   spec.as<VekDeconvLrSpec>()), vekStatusOk);
    return dst;
  }
  // How far a pixel is from the sharp picture, at most.
  float errorOf(const kit::Picture<float>& picture) const {
    float error = 0;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) error = std::max(error, std::abs(picture(x, y) - sharp_(x, y)));
    return error;
  }

 private:
  Kernel kernel_;
  // sharp_ must stay before seen_: members are built in this order, and the constructor copies the
  // one to give the other its shape.
  kit::Picture<float> sharp_, seen_;
};

constexpr int side = Blurred::size;
// Calls weight with column and row, in that order, and divides by the sum, which must not be 0.
Kernel normalized(auto weight) {
  Kernel kernel;
  float sum = 0;
  for (int i = 0; i < side * side; ++i) sum += kernel.emplace_back(weight(i % side, i / side));
  for (float& k : kernel) k /= sum;
  return kernel;
}
// A diagonal streak growing from 1/21 to 6/21, so neither symmetric nor even.
const Kernel motion = normalized([](int x, int y) { return x == y ? 1 + x : 0; });
// A bell around 3, 3, half a pixel off the kernel's true centre of 2.5, so a mistake in the even
// size's middle shows.
const Kernel soft = normalized([](int x, int y) { return std::exp(-0.5f * ((x - 3) * (x - 3) + (y - 3) * (y - 3))); });

TEST(Deconvolution, UndoesMotion) {
  const Blurred forFft(Blurred::forFft, motion, 0), forLr(Blurred::forLr, motion, 0);
  // The wall is 0, so the margins are black as the scene was, and the division can be nearly
  // exact. The iterative way only draws nearer, hence the wide bound after 30 rounds.
  EXPECT_LT(forFft.errorOf(forFft.undoneFft(0)), 0.01f);
  EXPECT_LT(forFft.errorOf(forFft.undoneFft(1e-3f)), 0.01f);
  EXPECT_LT(forLr.errorOf(forLr.undoneLr(30)), 50);
}

TEST(DeconvFft, SharpensWhatTheThresholdAllows) {
  Blurred picture(Blurred::forFft, soft, 20);
  EXPECT_LT(picture.errorOf(picture.undoneFft(0.1f)), picture.errorOf(picture.seen()));
}

TEST(DeconvFft, KernelsInAnyUnits) {
  const Blurred picture(Blurred::forFft, motion, 0);
  // The square of such a divisor, about 2^160 or 2^-160, is outside the range of float, so a
  // complex division that forms it in single precision would fail.
  for (const float units : {0x1p-80f, 0x1p80f}) {
    auto undone = picture.undoneFft(0, units);
    undone.forEach([=](int, int, int, float& value) { value *= units; });
    EXPECT_LT(picture.errorOf(undone), 0.01f) << units;
  }
}

TEST(DeconvFft, NaNsAreNotTakenForBlack) {
  const kit::MaskedExceptions masked;
  Blurred picture(Blurred::forFft, soft, 20);
  picture.seen().set(9, 9, 0, NAN);
  // The transform carries the NaN from 9, 9 to pixels far away. Comparing it with the threshold is
  // false either way, and a result kept only if larger would turn into 0 and hide it.
  EXPECT_TRUE(std::isnan(picture.undoneFft(0)(30, 30)));
}

// As where the background was taken away.
TEST(DeconvLr, PixelsBelowZeroStayDark) {
  Blurred picture(Blurred::forLr, soft, 0);
  // Adds whole numbers from -5 to 5 in a fixed pattern, so the black wall lies partly below 0.
  picture.seen().forEach([](int x, int y, int, float& value) { value += (x * 7 + y * 5) % 11 - 5; });
  EXPECT_LT(picture.errorOf(picture.undoneLr(30)), 200);
}

// Nothing is lost where light does not lie beside what is below 0.
TEST(DeconvLr, RestoresPixelsBelowZeroByThemselves) {
  Blurred picture(Blurred::forLr, soft, 20);
  const auto negate = [](int, int, int, float& value) { value = -value; };
  auto expected = picture.undoneLr(10);
  expected.forEach(negate);
  picture.seen().forEach(negate);
  // Must be equal to the bit: a wholly negative picture takes the same steps as its positive twin,
  // only with the sign turned.
  EXPECT_EQ(picture.undoneLr(10), expected);

  int32_t size = 0;
  ASSERT_EQ(vekiDeconvLRGetSize_32f(1, 1, {4, 1}, &size), vekStatusOk);
  const kit::CallerMemory spec(size);
  // With a single coefficient of 1 nothing is blurred, so each ratio is 1 and the values stay,
  // whatever their sign. The 0 stays as well, since its ratio counts as 0.
  const float kernel = 1, src[] = {2, -4, 0, -6};
  float dst[4];
  ASSERT_EQ(vekiDeconvLRInit_32f_C1R(spec.as<VekDeconvLrSpec>(), &kernel, 1, {4, 1}, 0), vekStatusOk);
  ASSERT_EQ(vekiDeconvLR_32f_C1R(src, 16, dst, 16, {4, 1}, 3, spec.as<VekDeconvLrSpec>()), vekStatusOk);
  EXPECT_EQ(std::vector<float>(dst, dst + 4), std::vector<float>(src, src + 4));
}

// Each point is seen in other places than its own.
TEST(DeconvLr, UndoesDoubleImages) {
  for (const int column : {5, 3}) {
    // Two equal points, neither of them on the coefficient 2, 2 that stands for the pixel's own
    // place.
    const auto twice = [=](int x, int y) { return (x == 0 && y == 1) || (x == column && y == 3); };
    const Blurred picture(Blurred::forLr, normalized(twice), 0);
    EXPECT_LT(picture.errorOf(picture.undoneLr(100)), 0.1f) << column;
  }
}

TEST(DeconvLr, FaintPicturesComeOutAsBrightOnesDo) {
  Blurred picture(Blurred::forLr, soft, 20);
  auto expected = picture.undoneLr(10, 0);
  // A power of two changes only the exponent, so the results can be compared exactly. The
  // threshold must be 0 here; any other would cut off the faint picture.
  expected.forEach([](int, int, int, float& value) { value *= 0x1p-70f; });
  picture.seen().forEach([](int, int, int, float& value) { value *= 0x1p-70f; });
  EXPECT_EQ(picture.undoneLr(10, 0), expected);
}

// Here the memory for Fourier transforms is so short that few addresses leave enough.
TEST(DeconvLr, GivesTheSameBitsWhereverTheSpecLies) {
  constexpr int size = 21;
  const kit::Shape shape = {75, 14, 0, atEnd};
  const VekImageSize room = {shape.width + size - 1, shape.height + size - 1};
  int32_t specSize = 0;
  ASSERT_EQ(vekiDeconvLRGetSize_32f(1, size, room, &specSize), vekStatusOk);
  // 64 bytes more than needed, from an address aligned to 64, so the spec fits at each offset from
  // 0 to 63.
  const kit::CallerMemory block(specSize + 64, 64);
  auto src = kit::Picture<float>::random(shape, 1, 1);
  src.forEach([](int, int, int, float& value) { value = std::abs(value) + 1; });
  const auto undoneAt = [&](int offset) {
    auto* const spec = reinterpret_cast<VekDeconvLrSpec*>(block.begin() + offset);
    auto dst = src;
    // The kernel is a temporary that is gone before the next call, so Init has to take over into
    // the spec what it needs of it.
    EXPECT_EQ(vekiDeconvLRInit_32f_C1R(spec, unevenKernel(size, 0).data(), size, room, 0), vekStatusOk);
    EXPECT_EQ(vekiDeconvLR_32f_C1R(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), 1, spec),
              vekStatusOk);
    return dst;
  };
  const auto expected = undoneAt(0);
  for (int offset = 1; offset < 64; ++offset) ASSERT_EQ(undoneAt(offset), expected) << offset;
}

// A star's light, times the kernel's tails. Denormal numbers would take long.
TEST(DeconvLr, TakesWhatIsTinyForNothing) {
  const auto narrow = [](int x, int y) { return std::exp(-4.0f * ((x - 3) * (x - 3) + (y - 3) * (y - 3))); };
  Blurred picture(Blurred::forLr, normalized(narrow), 0);
  picture.seen().forEach([](int x, int y, int, float& value) { value = x == 20 && y == 20 ? 0x1p-80f : 0; });
  // These flags stay set until cleared, and making the kernel and the picture may have raised
  // some. Clearing them just before the call leaves only what happens in it. The star's 2^-80
  // times the corner coefficient, about 2^-104, would be far below what a float can hold.
  _mm_setcsr(_mm_getcsr() & ~_MM_EXCEPT_MASK);
  picture.undoneLr(5, 0);
  EXPECT_EQ(_mm_getcsr() & _MM_EXCEPT_UNDERFLOW, 0u);
}

TEST(DeconvLr, PixelsWithoutAValueCountAsBlack) {
  const kit::MaskedExceptions masked;
  Blurred picture(Blurred::forLr, soft, 20);
  // Taken before any mark is set, since undoneWith writes into the picture and its marks stay
  // until the next call replaces them.
  const auto whole = picture.undoneLr(10);
  const auto undoneWith = [&](float mark) {
    picture.seen().set(40, 30, 0, mark);
    picture.seen().set(49, 20, 0, mark);  // at the edge, from which the margin is made
    return picture.undoneLr(10);
  };
  const auto black = undoneWith(0);
  for (const int x : {37, 39, 41, 43}) EXPECT_NEAR(black(x, 30), whole(x, 30), 10) << x;
  for (const float mark : {NAN, INFINITY, -INFINITY}) EXPECT_EQ(undoneWith(mark), black) << mark;
}

TEST(Deconvolution, TellsSizes) {
  int32_t size = 0;
  // Exact byte counts, as callers allocate by them. The last two are limits: a kernel as large as
  // its block of 8, and a block of a single pixel.
  const struct { int channels, kernelSize, order, size; } fft[] = {
      {1, 3, 4, 7712}, {3, 3, 4, 20064}, {1, 5, 6, 104288}, {3, 7, 6, 301376}, {1, 8, 3, 2800}, {1, 1, 0, 624}};
  for (const auto& c : fft) {
    EXPECT_EQ(vekiDeconvFFTGetSize_32f(c.channels, c.kernelSize, c.order, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
  const struct { int channels, kernelSize; VekImageSize maxRoi; int size; } lr[] = {
      {1, 3, {20, 10}, 7541}, {3, 3, {20, 10}, 12801}, {1, 4, {9, 31}, 11917}, {3, 5, {9, 31}, 24161}};
  for (const auto& c : lr) {
    EXPECT_EQ(vekiDeconvLRGetSize_32f(c.channels, c.kernelSize, c.maxRoi, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
}

TEST(Deconvolution, LeavesOutWhatIsNoLargerThanTheThreshold) {
  int32_t size = 0;
  ASSERT_EQ(vekiDeconvFFTGetSize_32f(1, 1, 2, &size), vekStatusOk);
  const kit::CallerMemory spec(size);
  const float kernel = 2, src[] = {2, 4, -2, -6};
  float dst[4];
  ASSERT_EQ(vekiDeconvFFTInit_32f_C1R(spec.as<VekDeconvFftSpec>(), &kernel, 1, 2, 1), vekStatusOk);
  ASSERT_EQ(vekiDeconvFFT_32f_C1R(src, 16, dst, 16, {4, 1}, spec.as<VekDeconvFftSpec>()), vekStatusOk);
  // Halved, the values are 1, 2, -1 and -3. Those of size 1 only equal the threshold and become 0.
  EXPECT_EQ(std::vector<float>(dst, dst + 4), (std::vector<float>{0, 2, 0, -3}));
}

// This blur leaves nothing of all frequencies but the lowest, which it leaves as it is. So the result, in the block's
// corner, is the margin: a quarter of the kernel reaches it.
TEST(DeconvFft, FrequenciesOfNothingStayWithoutAThreshold) {
  // Order 1 is a block of 2 x 2, just the pixel with one margin column and row. The other three
  // frequencies have a divisor of 0 and stay undivided, so the corner keeps its 8 / 4 = 2.
  int32_t size = 0;
  ASSERT_EQ(vekiDeconvFFTGetSize_32f(1, 2, 1, &size), vekStatusOk);
  const kit::CallerMemory spec(size);
  const float kernel[] = {0.25f, 0.25f, 0.25f, 0.25f}, src = 8;
  float dst = 0;
  ASSERT_EQ(vekiDeconvFFTInit_32f_C1R(spec.as<VekDeconvFftSpec>(), kernel, 2, 1, 0), vekStatusOk);
  ASSERT_EQ(vekiDeconvFFT_32f_C1R(&src, 4, &dst, 4, {1, 1}, spec.as<VekDeconvFftSpec>()), vekStatusOk);
  EXPECT_EQ(dst, src / 4);
}

TEST(Deconvolution, RefusesInOrder) {
  int32_t size = 7;
  // Each call breaks more than one rule or just the next one, which fixes the order of the checks:
  // a kernel of 0 comes before the channels, and the channels before a kernel of 9 in a block of
  // 8.
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(2, 0, 3, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(2, 9, 3, &size), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(1, 9, 3, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(1, 1, -1, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(1, 1, 14, &size), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(vekiDeconvFFTGetSize_32f(3, 1, 40, &size), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(vekiDeconvLRGetSize_32f(2, 4, {3, 9}, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvLRGetSize_32f(2, 3, {3, 9}, &size), vekStatusUnsupportedChannelCount);
  // 2^40 pixels need more bytes than an int32_t can tell, so the size must be computed without
  // overflow and refused.
  EXPECT_EQ(vekiDeconvLRGetSize_32f(1, 3, {1 << 20, 1 << 20}, &size), vekStatusInvalidSize);
  // A refused call leaves the output untouched.
  EXPECT_EQ(size, 7);

  for (const VekImageSize maxRoi : {VekImageSize{3, 9}, {9, 3}})
    EXPECT_EQ(vekiDeconvLRGetSize_32f(1, 3, maxRoi, &size), vekStatusOk);

  const float kernel[3] = {2, 2, 2}, src[9] = {1, 2, 3};
  float dst[9] = {};
  ASSERT_EQ(vekiDeconvFFTGetSize_32f(3, 1, 2, &size), vekStatusOk);
  const kit::CallerMemory fft(size);
  EXPECT_EQ(vekiDeconvFFTInit_32f_C3R(fft.as<VekDeconvFftSpec>(), kernel, 1, 2, -1), vekStatusInvalidArgument);
  // Init was refused just before, so the memory must not pass for a spec.
  EXPECT_EQ(vekiDeconvFFT_32f_C3R(src, 12, dst, 12, {1, 1}, fft.as<VekDeconvFftSpec>()), vekStatusSpecMismatch);
  ASSERT_EQ(vekiDeconvFFTInit_32f_C3R(fft.as<VekDeconvFftSpec>(), kernel, 1, 2, 0), vekStatusOk);
  const auto tagOf = [](const kit::CallerMemory& spec) {
    uint32_t tag;
    std::memcpy(&tag, spec.begin(), sizeof(tag));
    return tag;
  };
  EXPECT_EQ(tagOf(fft), 0x4B617393);
  EXPECT_EQ(vekiDeconvFFT_32f_C1R(src, 4, dst, 4, {1, 1}, fft.as<VekDeconvFftSpec>()), vekStatusSpecMismatch);
  // The stride of 0 is wrong as well, but 5 pixels in a block of 4 are reported first. Then 11
  // bytes are too few for a pixel of three floats, and 13 are enough but no multiple of 4.
  EXPECT_EQ(vekiDeconvFFT_32f_C3R(src, 0, dst, 12, {5, 1}, fft.as<VekDeconvFftSpec>()), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvFFT_32f_C3R(src, 11, dst, 12, {1, 1}, fft.as<VekDeconvFftSpec>()), vekStatusInvalidStep);
  EXPECT_EQ(vekiDeconvFFT_32f_C3R(src, 13, dst, 12, {1, 1}, fft.as<VekDeconvFftSpec>()), vekStatusMisalignedStep);
  EXPECT_EQ(vekiDeconvFFT_32f_C3R(src, 12, dst, 12, {1, 1}, fft.as<VekDeconvFftSpec>()), vekStatusOk);
  for (int c = 0; c < 3; ++c) EXPECT_FLOAT_EQ(dst[c], src[c] / 2);

  ASSERT_EQ(vekiDeconvLRGetSize_32f(1, 1, {2, 2}, &size), vekStatusOk);
  const kit::CallerMemory lr(size);
  ASSERT_EQ(vekiDeconvLRInit_32f_C1R(lr.as<VekDeconvLrSpec>(), kernel, 1, {2, 2}, 0), vekStatusOk);
  EXPECT_EQ(tagOf(lr), 0x4B6173A1);
  EXPECT_EQ(vekiDeconvLR_32f_C3R(src, 12, dst, 12, {1, 1}, 1, lr.as<VekDeconvLrSpec>()), vekStatusSpecMismatch);
  // Too wide an image is reported before the 0 iterations, which the next call shows to be refused
  // on their own.
  EXPECT_EQ(vekiDeconvLR_32f_C1R(src, 12, dst, 12, {3, 1}, 0, lr.as<VekDeconvLrSpec>()), vekStatusInvalidSize);
  EXPECT_EQ(vekiDeconvLR_32f_C1R(src, 8, dst, 8, {2, 1}, 0, lr.as<VekDeconvLrSpec>()), vekStatusInvalidArgument);
  EXPECT_EQ(vekiDeconvLR_32f_C1R(src, 8, dst, 8, {2, 1}, 1, lr.as<VekDeconvLrSpec>()), vekStatusOk);
}

}  // namespace
