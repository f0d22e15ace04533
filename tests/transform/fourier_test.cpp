/*
 * Checks the Fourier and cosine transforms of whole images against slow definitions in double
 * precision, then their reported sizes and statuses. A Transform asks for the sizes, allocates
 * exactly those and initializes the spec; the tests pass its spec and work buffer to the
 * operations. Expected spectra are computed without the scaling of the Fourier functions, so a
 * factor brings the library's results to the same scale. One channel is measured against the
 * definition, and the other layouts and the forms in place must then repeat its bits. Long rows
 * are compared at a few frequencies, as a full definition would take too long.
 */
#include "vek/fourier.h"

#include <cmath>
#include <complex>
#include <optional>

#include "kit/checksum.h"
#include "kit/picture.h"
#include "transform/packed_spectrum.h"

namespace {

using Value = std::complex<double>;

// A spec and a work buffer of exactly the reported sizes, between guard pages.
template <class Spec>
class Transform {
 public:
  // Takes two callables, so that one class serves the transforms whatever their own arguments are:
  // getSize receives three pointers, init the spec and the temporary memory. That memory lives
  // until the constructor returns, so operations run after it is gone.
  template <class GetSize, class Init>
  Transform(GetSize getSize, Init init) {
    int32_t specSize = 0, initSize = 0, workSize = 0;
    EXPECT_EQ(getSize(&specSize, &initSize, &workSize), vekStatusOk);
    specMemory_.emplace(specSize);
    workMemory_.emplace(workSize);
    const kit::CallerMemory initMemory(initSize);
    // Where no temporary memory is asked for, null is passed, which init has to accept.
    EXPECT_EQ(init(spec(), initSize > 0 ? initMemory.begin() : nullptr), vekStatusOk);
  }
  Spec* spec() const { return reinterpret_cast<Spec*>(specMemory_->begin()); }
  uint8_t* work() const { return workMemory_->begin(); }

 private:
  // Optional, because the sizes become known in the body of the constructor, after members are
  // initialized.
  std::optional<kit::CallerMemory> specMemory_, workMemory_;
};

auto makeFft(bool real, int orderX, int orderY, VekTransformScaling scaling) {
  const auto getSize = real ? vekiFFTGetSize_R_32f : vekiFFTGetSize_C_32fc;
  const auto init = real ? vekiFFTInit_R_32f : vekiFFTInit_C_32fc;
  // The arguments are captured by value; the pack stands for the three size pointers here and for
  // the spec and memory below.
  return Transform<VekFftSpec>([=](auto... sizes) { return getSize(orderX, orderY, scaling, 0, sizes...); },
                               [=](auto... blocks) { return init(orderX, orderY, scaling, 0, blocks...); });
}

auto makeDft(bool real, VekImageSize size, VekTransformScaling scaling) {
  const auto getSize = real ? vekiDFTGetSize_R_32f : vekiDFTGetSize_C_32fc;
  const auto init = real ? vekiDFTInit_R_32f : vekiDFTInit_C_32fc;
  return Transform<VekDftSpec>([=](auto... sizes) { return getSize(size, scaling, 0, sizes...); },
                               [=](auto... blocks) { return init(size, scaling, 0, blocks...); });
}

auto makeDct(bool inverse, VekImageSize size) {
  const auto getSize = inverse ? vekiDCTInvGetSize_32f : vekiDCTFwdGetSize_32f;
  const auto init = inverse ? vekiDCTInvInit_32f : vekiDCTFwdInit_32f;
  // Init for cosine transforms takes the spec first and has neither scaling nor hint, so the
  // arguments change places here.
  return Transform<VekDct2DSpec>([=](auto... sizes) { return getSize(size, sizes...); },
                                 [=](VekDct2DSpec* spec, uint8_t* memory) { return init(spec, size, memory); });
}

// The definition, along one axis and then along the other.
template <class T, class F>
void alongAxes(std::vector<T>& image, int width, int height, F f) {
  // Handles count lines of length values: next is the distance between the starts of lines, step
  // that between values of a line. Each line is copied out, changed by f and written back, so f
  // sees neighbouring values in both directions.
  const auto along = [&](int count, int length, size_t next, size_t step) {
    std::vector<T> line(length);
    for (int i = 0; i < count; ++i) {
      for (int k = 0; k < length; ++k) line[k] = image[i * next + k * step];
      f(line);
      for (int k = 0; k < length; ++k) image[i * next + k * step] = line[k];
    }
  };
  along(height, width, width, 1);
  // For an image 3 wide and 2 high, column 1 is read from places 1 and 4.
  along(width, height, 1, width);
}

// Even lengths by halves.
void transformLine(std::vector<Value>& line, int sign) {
  const int64_t n = line.size();
  std::vector<Value> roots(n), result(n);
  // A sign of -1 gives the forward transform and 1 the inverse; neither is scaled.
  for (int64_t i = 0; i < n; ++i) roots[i] = std::polar(1.0, sign * 2 * M_PI * i / n);
  if (n % 2 == 0) {
    std::vector<Value> halves[2];
    for (int64_t i = 0; i < n; ++i) halves[i % 2].push_back(line[i]);
    for (auto& half : halves) transformLine(half, sign);
    // Spectra of the halves repeat after n / 2 values, hence the remainder. No subtraction is
    // needed for the upper part: roots[k + n / 2] is already the negative of roots[k].
    for (int64_t k = 0; k < n; ++k) result[k] = halves[0][k % (n / 2)] + roots[k] * halves[1][k % (n / 2)];
  } else {
    // Odd lengths by the plain sum, which also ends the recursion at length 1. The index at is i *
    // k modulo n, kept by addition: for n = 3 and k = 2 it runs through 0, 2, 1.
    for (int64_t k = 0; k < n; ++k)
      for (int64_t i = 0, at = 0; i < n; ++i, at = (at + k) % n) result[k] += line[i] * roots[at];
  }
  line = result;
}

std::vector<Value> spectrum(std::vector<Value> image, int width, int height, int sign = -1) {
  alongAxes(image, width, height, [=](std::vector<Value>& line) { transformLine(line, sign); });
  return image;
}

std::vector<double> cosineSpectrum(std::vector<double> image, int width, int height) {
  alongAxes(image, width, height, [&](std::vector<double>& line) {
    const int64_t n = line.size();
    // The cosine repeats after 4 * n steps of the table, so the product of position and frequency
    // is reduced to that range. With n = 8, i = 5 and k = 3 the product is 33, and entry 1 is
    // used.
    std::vector<double> cosines(4 * n), result(n);
    for (int64_t i = 0; i < 4 * n; ++i) cosines[i] = std::cos(M_PI * i / (2 * n));
    for (int64_t k = 0; k < n; ++k) {
      for (int64_t i = 0; i < n; ++i) result[k] += line[i] * cosines[(2 * i + 1) * k % (4 * n)];
      // Makes the transform orthonormal, so its inverse needs no further factor.
      result[k] *= std::sqrt((k == 0 ? 1.0 : 2.0) / n);
    }
    line = result;
  });
  return image;
}

// Collects the squared differences and the squared expected values; the result is the root of
// their quotient, one number for a whole image. At least one expected value must differ from zero,
// as 0 / 0 is not a number and fails the comparison with a bound.
class Error {
 public:
  void add(Value actual, Value expected) {
    error_ += std::norm(actual - expected);
    total_ += std::norm(expected);
  }
  double relative() const { return std::sqrt(error_ / total_); }

 private:
  double error_ = 0, total_ = 0;
};

// Also true for 1, so single rows and columns can count as powers of two.
bool isPower(int n) { return (n & (n - 1)) == 0; }
// About 4.8e-7 if both lengths are powers of two and 1.9e-6 otherwise, relative to the size of the
// spectrum.
double allowed(VekImageSize size) { return isPower(size.width) && isPower(size.height) ? 0x1p-21 : 0x1p-19; }

// Every length up to 40 meets a few others; then each way of taking a length apart, wide and tall.
std::vector<kit::Shape> sizes() {
  std::vector<kit::Shape> sizes;
  const int gaps[] = {0, 4, 7};
  // Gap and guarded side follow from the number of shapes so far. The gap changes with a period of
  // 3 and the side with a period of 2, so the six combinations take turns.
  const auto add = [&](int width, int height) {
    const bool end = sizes.size() % 2;
    sizes.push_back({width, height, gaps[sizes.size() % 3],
                     end ? kit::GuardedMemory::endsAtGuard : kit::GuardedMemory::beginsAtGuard});
  };
  // For n = 12 these are 12x6 and 29x12.
  for (int n = 1; n <= 40; ++n) add(n, n % 7 + 1), add(41 - n, n);
  // For n = 67 these are 67x3 and 6x67, so the length is met once as a row and once as a column.
  for (const int n : {47, 51, 53, 64, 67, 94, 96, 106, 121, 128, 169, 298, 512, 596}) add(n, 3), add(n % 7 + 2, n);
  add(64, 64), add(67, 53), add(1009, 1), add(1, 2048), add(2048, 1), add(8, 8);
  return sizes;
}

// Reads one channel row by row, the order in which the spectra are indexed as v * width + u. The
// imaginary parts are zero.
std::vector<Value> valuesOf(const kit::Picture<float>& picture) {
  std::vector<Value> values;
  for (int y = 0; y < picture.shape().height; ++y)
    for (int x = 0; x < picture.shape().width; ++x) values.push_back(picture(x, y));
  return values;
}

// A complex image is one of two channels.
Value complexAt(const kit::Picture<float>& picture, int x, int y) { return {picture(x, y, 0), picture(x, y, 1)}; }
Vek32fc* data(const kit::Picture<float>& picture) { return reinterpret_cast<Vek32fc*>(picture.data()); }

TEST(Fourier, TransformsComplexImagesOfAnySize) {
  for (const kit::Shape& shape : sizes()) {
    const VekImageSize size = shape.size();
    const auto src = kit::Picture<float>::random(shape, 2, 1);
    std::vector<Value> values;
    for (int y = 0; y < size.height; ++y) for (int x = 0; x < size.width; ++x) values.push_back(complexAt(src, x, y));
    for (const bool inverse : {false, true}) {
      // The inverse is tested on the same source values, with the opposite sign in the definition,
      // and not on the result of the forward transform. An error common to both directions
      // therefore can't cancel.
      const auto expected = spectrum(values, size.width, size.height, inverse ? 1 : -1);
      // The factor undoes the scaling of the library: the root of the number of pixels if both
      // directions share it, and the full number if the tested direction carries it alone.
      const auto check = [&](auto operation, auto inPlace, const auto& transform, double factor) {
        kit::Picture<float> dst(shape, 2);
        ASSERT_EQ(operation(data(src), src.stride(), data(dst), dst.stride(), transform.spec(), transform.work()),
                  vekStatusOk);
        Error error;
        for (int y = 0; y < size.height; ++y)
          for (int x = 0; x < size.width; ++x) error.add(complexAt(dst, x, y) * factor, expected[y * size.width + x]);
        EXPECT_LE(error.relative(), allowed(size)) << shape << (inverse ? " inverse" : "");
        auto srcDst = src;
        ASSERT_EQ(inPlace(data(srcDst), srcDst.stride(), transform.spec(), transform.work()), vekStatusOk);
        srcDst.forEach([&](int x, int y, int c, float& value) { ASSERT_EQ(value, dst(x, y, c)) << shape; });
      };
      const double pixels = (double)size.width * size.height;
      if (isPower(size.width) && isPower(size.height)) {
        check(inverse ? vekiFFTInv_CToC_32fc_C1R : vekiFFTFwd_CToC_32fc_C1R,
              inverse ? vekiFFTInv_CToC_32fc_C1IR : vekiFFTFwd_CToC_32fc_C1IR,
              makeFft(false, std::ilogb(size.width), std::ilogb(size.height), vekScaleBothBySqrtN), std::sqrt(pixels));
      }
      check(inverse ? vekiDFTInv_CToC_32fc_C1R : vekiDFTFwd_CToC_32fc_C1R,
            inverse ? vekiDFTInv_CToC_32fc_C1IR : vekiDFTFwd_CToC_32fc_C1IR,
            makeDft(false, size, inverse ? vekScaleInverseByN : vekScaleForwardByN), pixels);
    }
  }
}

// Value k of the spectrum of a long row or column.
Value spectrumAt(const std::vector<Value>& row, int64_t k) {
  // Horner's rule from the last value to the first: after the loop, row[i] has been multiplied by
  // root i times. One frequency costs one pass over the row and needs no table.
  const Value root = std::polar(1.0, -2 * M_PI * k / row.size());
  Value sum = 0;
  for (size_t i = row.size(); i-- > 0;) sum = sum * root + row[i];
  return sum;
}

// From 2^18 values on there is no memory for a row, and from 2^20 real ones on none for all roots. Powers of two and of
// four differ.
TEST(Fourier, TransformsLongRowsAndColumns) {
  const auto check = [](const std::vector<Value>& before, double allowed, auto at) {
    Error error;
    // Takes the frequencies 1, 5, 21, 85 and so on. For 2^18 values that makes nine, the last
    // being 87381, spread over small and large ones.
    for (int64_t k = 1; k < (int64_t)before.size(); k = 4 * k + 1) error.add(at(k), spectrumAt(before, k));
    EXPECT_LE(error.relative(), allowed);
  };
  const auto checkComplex = [=](VekImageSize size, auto operation, const auto& transform, bool inverse = false) {
    auto image = kit::Picture<float>::random({size.width, size.height, 0, kit::GuardedMemory::endsAtGuard}, 2, 1);
    std::vector<Value> values;
    // Channel 0 is the signal to store a pixel, so each is stored once, with both of its parts.
    // This happens before the transform overwrites the image.
    image.forEach([&](int x, int y, int c, float&) { if (c == 0) values.push_back(complexAt(image, x, y)); });
    ASSERT_EQ(operation(data(image), image.stride(), transform.spec(), transform.work()), vekStatusOk);
    check(values, allowed(size), [&](int64_t k) {
      // Value n - k of the unscaled inverse equals value k of the forward transform, because the
      // roots repeat after n steps. So one definition serves both directions. As k starts at 1,
      // the index stays below n.
      const int at = (int)(inverse ? values.size() - k : k);
      return size.height == 1 ? complexAt(image, at, 0) : complexAt(image, 0, at);
    });
  };
  for (const int order : {18, 19}) {
    const auto fft = makeFft(false, order, 0, vekScaleNone);
    checkComplex({1 << order, 1}, vekiFFTFwd_CToC_32fc_C1IR, fft);
    checkComplex({1 << order, 1}, vekiFFTInv_CToC_32fc_C1IR, fft, true);
  }
  // The last ones become convolutions.
  for (const VekImageSize size : {VekImageSize{2 * 27 * 5 * 7 * 11 * 13, 1}, {65537, 1}, {1, 131071}})
    checkComplex(size, vekiDFTFwd_CToC_32fc_C1IR, makeDft(false, size, vekScaleNone));

  auto image = kit::Picture<float>::random({1 << 20, 1, 0, kit::GuardedMemory::endsAtGuard}, 1, 1);
  const std::vector<Value> before = valuesOf(image);
  // Scaling belongs to the inverse here: the forward result can be compared directly, and the way
  // back must restore the image.
  const auto fft = makeFft(true, 20, 0, vekScaleInverseByN);
  ASSERT_EQ(vekiFFTFwd_RToPack_32f_C1IR(image.data(), image.stride(), fft.spec(), fft.work()), vekStatusOk);
  check(before, 0x1p-21, [&](int64_t k) { return packedValue(image, k, 0, 0); });
  ASSERT_EQ(vekiFFTInv_PackToR_32f_C1IR(image.data(), image.stride(), fft.spec(), fft.work()), vekStatusOk);
  Error back;
  for (int x = 0; x < 1 << 20; ++x) back.add(image(x, 0), before[x]);
  // Twice the bound of one direction, as the errors of two transforms add up.
  EXPECT_LE(back.relative(), 0x1p-20);
}

template <class Spec>
using RealOperation = VekStatus(VEK_CALL*)(const float*, int32_t, float*, int32_t, const Spec*, uint8_t*);
template <class Spec>
using RealInPlace = VekStatus(VEK_CALL*)(float*, int32_t, const Spec*, uint8_t*);

// There and back; in place where there is such a form.
template <class Spec>
struct RealTransform {
  RealOperation<Spec> there, back;
  // These stay null for cosine transforms, whose entries below name just two functions;
  // checkLayouts then leaves out the part in place.
  RealInPlace<Spec> thereInPlace = nullptr, backInPlace = nullptr;
};

// Channels lie in memory, colours are those that get transformed. For AC4 they are 4 and 3, and
// the last channel is alpha.
struct Layout {
  int channels, colours;
  RealTransform<VekFftSpec> fft;
  RealTransform<VekDftSpec> dft;
  RealTransform<VekDct2DSpec> dct;
};

// Builds four function names in the order of the members of RealTransform. PACKED(vekiFFT, C3)
// begins with vekiFFTFwd_RToPack_32f_C3R and then names its inverse; the two forms in place end in
// IR.
#define PACKED(name, layout)                                                           \
  {name##Fwd_RToPack_32f_##layout##R, name##Inv_PackToR_32f_##layout##R,               \
   name##Fwd_RToPack_32f_##layout##IR, name##Inv_PackToR_32f_##layout##IR}
#define LAYOUT(layout, channels, colours)                                              \
  {channels, colours, PACKED(vekiFFT, layout), PACKED(vekiDFT, layout),                \
   {vekiDCTFwd_32f_##layout##R, vekiDCTInv_32f_##layout##R}}
// C1 must stay first, since checkLayouts takes its reference from layouts[0].
const Layout layouts[] = {LAYOUT(C1, 1, 1), LAYOUT(C3, 3, 3), LAYOUT(C4, 4, 4), LAYOUT(AC4, 4, 3)};

// One channel against the definition; the others must have the same bits, and alpha its own.
template <class Spec, class Exact>
void checkLayouts(const kit::Shape& shape, const Transform<Spec>& forward, const Transform<Spec>& inverse,
                  RealTransform<Spec> Layout::*transform, double factor, Exact exact) {
  // The member pointer selects the FFT, DFT or cosine functions of a layout. The factor removes
  // what a trip there and back has gained if neither direction is scaled.
  const auto src = kit::Picture<float>::random(shape, 1, 1);
  kit::Picture<float> spectrum(shape, 1), image(shape, 1);
  const auto& [there, back, thereInPlace, backInPlace] = layouts[0].*transform;
  ASSERT_EQ(there(src.data(), src.stride(), spectrum.data(), spectrum.stride(), forward.spec(), forward.work()),
            vekStatusOk);
  ASSERT_EQ(back(spectrum.data(), spectrum.stride(), image.data(), image.stride(), inverse.spec(), inverse.work()),
            vekStatusOk);
  EXPECT_LE(exact(src, spectrum), allowed(shape.size())) << shape;
  Error error;
  image.forEach([&](int x, int y, int, float& value) { error.add(value * factor, src(x, y)); });
  EXPECT_LE(error.relative(), 2 * allowed(shape.size())) << shape << " there and back";

  for (const Layout& layout : layouts) {
    // The copy is taken before the colours are replaced, so dst differs from the source in its
    // colours but has the same random alpha. Afterwards alpha must still be that of colours, which
    // holds whether it was left alone or copied.
    auto colours = kit::Picture<float>::random(shape, layout.channels, 3), dst = colours;
    colours.forEach([&](int x, int y, int c, float& value) { if (c < layout.colours) value = src(x, y); });
    const auto check = [&](kit::Picture<float>& dst, const kit::Picture<float>& expected) {
      dst.forEach([&](int x, int y, int c, float& value) {
        ASSERT_EQ(value, c < layout.colours ? expected(x, y) : colours(x, y, c)) << shape << " channel " << c;
      });
    };
    const auto& [there, back, thereInPlace, backInPlace] = layout.*transform;
    ASSERT_EQ(there(colours.data(), colours.stride(), dst.data(), dst.stride(), forward.spec(), forward.work()),
              vekStatusOk);
    check(dst, spectrum);
    // Source and destination are the same image here, so the form with two pointers is tested in
    // place as well.
    ASSERT_EQ(back(dst.data(), dst.stride(), dst.data(), dst.stride(), inverse.spec(), inverse.work()), vekStatusOk);
    check(dst, image);
    if (!thereInPlace) continue;
    // Begins again from the original colours, as dst now holds the image that came back.
    auto srcDst = colours;
    ASSERT_EQ(thereInPlace(srcDst.data(), srcDst.stride(), forward.spec(), forward.work()), vekStatusOk);
    check(srcDst, spectrum);
    ASSERT_EQ(backInPlace(srcDst.data(), srcDst.stride(), inverse.spec(), inverse.work()), vekStatusOk);
    check(srcDst, image);
  }
}

double packedError(const kit::Picture<float>& src, const kit::Picture<float>& packed) {
  const int width = src.shape().width, height = src.shape().height;
  const auto expected = spectrum(valuesOf(src), width, height);
  Error error;
  // A packed image has as many floats as the source, while packedValue gives a complex value for
  // any frequency. So both halves of the spectrum are compared, including the one that follows
  // from symmetry.
  for (int v = 0; v < height; ++v)
    for (int u = 0; u < width; ++u) error.add(packedValue(packed, u, v, 0), expected[v * width + u]);
  return error.relative();
}

TEST(Fourier, TransformsRealImagesOfAnySize) {
  for (const kit::Shape& shape : sizes()) {
    const VekImageSize size = shape.size();
    const auto dft = makeDft(true, size, vekScaleInverseByN);
    checkLayouts(shape, dft, dft, &Layout::dft, 1, packedError);
    if (isPower(size.width) && isPower(size.height)) {
      // Without scaling the way back multiplies by the number of pixels, hence the factor below.
      // The DFT above is scaled in its inverse and needs none.
      const auto fft = makeFft(true, std::ilogb(size.width), std::ilogb(size.height), vekScaleNone);
      checkLayouts(shape, fft, fft, &Layout::fft, 1.0 / size.width / size.height, packedError);
    }
  }
}

TEST(Cosine, TransformsImagesOfAnySize) {
  for (const kit::Shape& shape : sizes()) {
    const VekImageSize size = shape.size();
    const auto exact = [&](const kit::Picture<float>& src, const kit::Picture<float>& dst) {
      std::vector<double> values;
      for (const Value& value : valuesOf(src)) values.push_back(value.real());
      const auto expected = cosineSpectrum(values, size.width, size.height);
      Error error;
      for (int v = 0; v < size.height; ++v)
        for (int u = 0; u < size.width; ++u) error.add(dst(u, v), expected[v * size.width + u]);
      return error.relative();
    };
    // Each direction has a spec of its own, unlike the Fourier transforms, where one spec serves
    // both.
    checkLayouts(shape, makeDct(false, size), makeDct(true, size), &Layout::dct, 1, exact);
  }
}

// As the transform of blocks does.
TEST(Cosine, IsExactFor8x8PixelsOfOneColour) {
  kit::Picture<float> image({8, 8, 0, kit::GuardedMemory::endsAtGuard}, 1);
  image.forEach([](int, int, int, float& value) { value = 1; });
  const auto dct = makeDct(false, {8, 8});
  // The stride of 32 bytes is a row of 8 floats without a gap.
  ASSERT_EQ(vekiDCTFwd_32f_C1R(image.data(), 32, image.data(), 32, dct.spec(), dct.work()), vekStatusOk);
  image.forEach([](int x, int y, int, float& value) { EXPECT_EQ(value, x + y == 0 ? 8 : 0); });
}

// Deconvolution divides by what is left where terms cancel.
TEST(Fourier, LeavesExactZerosInPowersOfTwo) {
  const kit::Shape shape = {64, 32, 0, kit::GuardedMemory::endsAtGuard};
  kit::Picture<float> image(shape, 1);
  // A chessboard of 0.5 plus or minus 0.2: just the mean and the highest frequency of both axes
  // remain.
  image.forEach([](int x, int y, int, float& value) { value = (x + y) % 2 ? 0.3f : 0.7f; });
  const auto fft = makeFft(true, 6, 5, vekScaleNone);
  ASSERT_EQ(vekiFFTFwd_RToPack_32f_C1IR(image.data(), image.stride(), fft.spec(), fft.work()), vekStatusOk);
  image.forEach([](int x, int y, int, float& value) {
    // The mean is in the first value and the highest frequency, at 32 and 16, in the last one.
    // These two must not be zero, and the rest must be exactly zero, not just small.
    EXPECT_EQ(value == 0, !(x == 0 && y == 0) && !(x == 63 && y == 31)) << x << ", " << y;
  });
}

// --- Sizes and statuses -------------------------------------------------------------------------------------------

struct Sizes {
  int32_t spec = 0, init = 0, work = 0;
  bool operator==(const Sizes&) const = default;
};
// GoogleTest finds this by its name and prints the three numbers when a comparison fails.
void PrintTo(const Sizes& s, std::ostream* out) { *out << s.spec << ", " << s.init << ", " << s.work; }

TEST(Fourier, ReportsSizes) {
  const auto fft = [](auto getSize, int orderX, int orderY) {
    Sizes s;
    EXPECT_EQ(getSize(orderX, orderY, vekScaleNone, 0, &s.spec, &s.init, &s.work), vekStatusOk);
    return s;
  };
  EXPECT_EQ(fft(vekiFFTGetSize_C_32fc, 0, 0), (Sizes{320, 0, 128}));
  EXPECT_EQ(fft(vekiFFTGetSize_R_32f, 0, 0), (Sizes{512, 0, 128}));
  EXPECT_EQ(fft(vekiFFTGetSize_C_32fc, 6, 6), (Sizes{1024, 0, 4736}));
  EXPECT_EQ(fft(vekiFFTGetSize_R_32f, 7, 6), (Sizes{2880, 0, 4736}));

  // One row: the sum of the specs for its length and for 1, whose rounding is in the first number.
  const auto dft = [](auto getSize, VekImageSize size) {
    Sizes s;
    EXPECT_EQ(getSize(size, vekScaleNone, 0, &s.spec, &s.init, &s.work), vekStatusOk);
    return s;
  };
  // What a length adds by itself, without the shares of the single row and of rounding, which the
  // formulas below put on top. An empty entry means that the real sizes are not checked for that
  // length.
  const struct { int length; Sizes complex, real; } lengths[] = {
      {16, {640, 0, 0}, {640, 0, 0}},         {17, {960, 256, 256}, {960, 256, 192}},
      {18, {896, 256, 384}, {768, 256, 0}},   {24, {896, 256, 384}, {}},
      {48, {1088, 448, 576}, {}},             {51, {1472, 512, 768}, {1472, 512, 768}},
      {67, {4608, 4608, 3968}, {4608, 4608, 3968}}};
  for (const auto& [n, complex, real] : lengths) {
    const auto init = [](const Sizes& s) { return s.init > 0 ? s.init + 64 : 0; };
    // For n = 17 this gives 960 + 640 + 128 = 1728 for the spec, 256 + 64 = 320 for init and 256 +
    // 64 = 320 for work.
    EXPECT_EQ(dft(vekiDFTGetSize_C_32fc, {n, 1}),
              (Sizes{complex.spec + 640 + 128, init(complex), std::max(complex.work, 64) + 64})) << n;
    if (real.spec > 0) {
      // Work starts with 16 bytes a value and is rounded up to 64: n = 17 gives 272 + 192 = 464,
      // rounded to 512, and 576 with the last 64.
      EXPECT_EQ(dft(vekiDFTGetSize_R_32f, {n, 1}),
                (Sizes{real.spec + 2 * 640 + 128, init(real), (16 * n + real.work + 63) / 64 * 64 + 64})) << n;
    }
  }

  const auto dct = [](VekImageSize size) {
    Sizes s;
    EXPECT_EQ(vekiDCTFwdGetSize_32f(size, &s.spec, &s.init, &s.work), vekStatusOk);
    return s;
  };
  EXPECT_EQ(dct({8, 8}), (Sizes{128, 0, 1088}));
  EXPECT_EQ(dct({8, 4}), (Sizes{512, 0, 192}));
  EXPECT_EQ(dct({3, 3}), (Sizes{384, 0, 256}));
  EXPECT_EQ(dct({1, 1}), (Sizes{320, 0, 128}));
}

// What callers were told once holds for every version.
TEST(Fourier, ReportsTheSameSizesAsEver) {
  // Feeds the three sizes for each index into one sum, in the order spec, init, work. A changed
  // sum doesn't tell which size differs.
  const auto checksum = [](auto getSize, int count) {
    kit::Checksum sum;
    for (int i = 0; i < count; ++i) {
      Sizes s;
      EXPECT_EQ(getSize(i, &s.spec, &s.init, &s.work), vekStatusOk) << i;
      for (const int32_t size : {s.spec, s.init, s.work}) sum.add(size);
    }
    return sum;
  };
  const auto fft = [](auto getSize) {
    return [=](int order, auto... sizes) { return getSize(order, order % 3, vekScaleNone, 0, sizes...); };
  };
  // Every length up to 4000, then some up to 64,000.
  const auto length = [](int i) { return i < 4000 ? i + 1 : 4001 + (i - 4000) * 151; };
  // The series of lengths is a parameter, so the wrapper also serves the long lengths below. The
  // other side cycles through 1 to 5.
  const auto dft = [](auto getSize, auto length) {
    return [=](int i, auto... sizes) { return getSize({length(i), i % 5 + 1}, vekScaleNone, 0, sizes...); };
  };
  const auto dct = [](auto length) {
    return [=](int i, auto... sizes) { return vekiDCTFwdGetSize_32f({length(i), i % 5 + 1}, sizes...); };
  };
  EXPECT_EQ(checksum(fft(vekiFFTGetSize_C_32fc), 28), 0x0c7225ac);
  EXPECT_EQ(checksum(fft(vekiFFTGetSize_R_32f), 27), 0x2e3d036d);
  EXPECT_EQ(checksum(dft(vekiDFTGetSize_C_32fc, length), 4400), 0xc6c5b5a2);
  EXPECT_EQ(checksum(dft(vekiDFTGetSize_R_32f, length), 4400), 0xc2cdc01c);
  EXPECT_EQ(checksum(dct(length), 4400), 0x62db50a5);
  // Up to 65 million.
  const auto longLength = [](int i) { return 65521 * (i + 1); };
  EXPECT_EQ(checksum(dft(vekiDFTGetSize_C_32fc, longLength), 1000), 0xe75252f7);
  EXPECT_EQ(checksum(dft(vekiDFTGetSize_R_32f, longLength), 1000), 0xd4a651ff);
  // Stops at 400 steps, a length of 26,208,400, which stays below the cosine length of 33,554,433
  // that is refused in the next test.
  EXPECT_EQ(checksum(dct(longLength), 400), 0x3fbd3311);
}

TEST(Fourier, RefusesBadArgumentsInOrder) {
  Sizes s;
  const auto fftSize = [&](int x, int y, int flag, int32_t* work) {
    return vekiFFTGetSize_C_32fc(x, y, flag, 0, &s.spec, &s.init, work);
  };
  // Several arguments are bad in most of these calls, and the status tells which check comes
  // first: pointers, then orders out of any range, then the flag. Order 29 passes the first check
  // of orders and is refused after the flag.
  EXPECT_EQ(fftSize(31, 0, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(fftSize(-1, 0, 3, &s.work), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(fftSize(29, 0, 3, &s.work), vekStatusBadScaleFlag);
  EXPECT_EQ(fftSize(0, 29, vekScaleNone, &s.work), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(fftSize(1, 25, vekScaleNone, &s.work), vekStatusTransformOrderTooLarge);  // a work buffer of 2^31 bytes
  // None of the refused calls may have written a size.
  EXPECT_EQ(s, Sizes());

  alignas(64) uint8_t memory[64 * 64] = {};
  const auto fftSpec = reinterpret_cast<VekFftSpec*>(memory);
  // Unlike the function for sizes, init looks at the orders before the pointers.
  EXPECT_EQ(vekiFFTInit_C_32fc(31, 0, 3, 0, nullptr, nullptr), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(vekiFFTInit_C_32fc(0, 0, 3, 0, nullptr, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiFFTInit_C_32fc(0, 0, 3, 0, fftSpec, nullptr), vekStatusBadScaleFlag);
  // With a first order of 11, missing temporary memory is noticed before the bad second order;
  // with 10, as in the next call, the second order is reported.
  EXPECT_EQ(vekiFFTInit_C_32fc(11, 29, vekScaleNone, 0, fftSpec, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiFFTInit_C_32fc(10, 29, vekScaleNone, 0, fftSpec, nullptr), vekStatusTransformOrderTooLarge);
  EXPECT_EQ(vekiFFTInit_C_32fc(1, 25, vekScaleNone, 0, fftSpec, memory), vekStatusTransformOrderTooLarge);

  const auto dftSize = [&](VekImageSize size, int flag, int32_t* work) {
    return vekiDFTGetSize_C_32fc(size, flag, 0, &s.spec, &s.init, work);
  };
  EXPECT_EQ(dftSize({0, 1}, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(dftSize({0, 1}, 3, &s.work), vekStatusInvalidSize);
  EXPECT_EQ(dftSize({1, 1}, 3, &s.work), vekStatusBadScaleFlag);
  // The first length is good and its sizes are already stored when the second one, 134,217,729, is
  // refused. So unlike the FFT, this function can leave sums behind.
  EXPECT_EQ(dftSize({17, 0x7FFFFFF + 2}, vekScaleNone, &s.work), vekStatusInvalidSize);
  EXPECT_EQ(s, (Sizes{64 + 960, 256, 0}));  // the sums so far
  EXPECT_EQ(dftSize({1, 1 << 26}, vekScaleNone, &s.work), vekStatusInvalidSize);
  EXPECT_EQ(vekiDFTInit_C_32fc({17, 1}, vekScaleNone, 0, reinterpret_cast<VekDftSpec*>(memory), nullptr),
            vekStatusNullPointer);
  EXPECT_EQ(vekiDCTFwdGetSize_32f({0, 1}, &s.spec, &s.init, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiDCTFwdGetSize_32f({0x1FFFFFF + 2, 1}, &s.spec, &s.init, &s.work), vekStatusInvalidSize);

  // Each operation on a spec of another kind, then with one fault less each time.
  float image[4] = {};
  // Works for a single pixel of up to four channels: 16 bytes are one row of image, which is
  // always the destination.
  const auto check = [&](auto operation, const auto* foreign, const auto* spec, VekStatus foreignWithoutWork) {
    const auto run = [&](const float* src, int32_t stride, const auto* spec, uint8_t* work) {
      return operation(src, stride, image, 16, spec, work);
    };
    uint8_t work[512];
    // The cast gives the null pointer a type, as const auto* can't be deduced from a bare nullptr.
    EXPECT_EQ(run(nullptr, 0, decltype(spec)(nullptr), nullptr), vekStatusNullPointer);
    // Two faults that transforms weigh differently: a spec of another kind and no work buffer. The
    // caller says which is expected to win.
    EXPECT_EQ(run(nullptr, 0, foreign, nullptr), foreignWithoutWork);
    EXPECT_EQ(run(nullptr, 0, foreign, work), vekStatusSpecMismatch);
    EXPECT_EQ(run(nullptr, 0, spec, work), vekStatusNullPointer);
    EXPECT_EQ(run(image, 0, spec, work), vekStatusInvalidStep);
    // The work buffer is missing as the last fault, and it is required even for a single pixel.
    EXPECT_EQ(run(image, 16, spec, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, 16, spec, work), vekStatusOk);
  };
  const auto fft = makeFft(true, 0, 0, vekScaleNone), complexFft = makeFft(false, 0, 0, vekScaleNone);
  const auto dft = makeDft(true, {1, 1}, vekScaleNone), complexDft = makeDft(false, {1, 1}, vekScaleNone);
  const auto dct = makeDct(false, {1, 1}), inverseDct = makeDct(true, {1, 1});
  for (const Layout& layout : layouts) {
    // Inverse cosine transforms of four channels, AC4 included, look at the work pointer before
    // the kind of the spec; the other operations checked here do it the other way round.
    const bool workFirst = layout.channels == 4;
    check(layout.fft.there, complexFft.spec(), fft.spec(), vekStatusSpecMismatch);
    check(layout.dft.back, complexDft.spec(), dft.spec(), vekStatusSpecMismatch);
    check(layout.dct.there, inverseDct.spec(), dct.spec(), vekStatusSpecMismatch);
    check(layout.dct.back, dct.spec(), inverseDct.spec(), workFirst ? vekStatusNullPointer : vekStatusSpecMismatch);
  }
}

}  // namespace
