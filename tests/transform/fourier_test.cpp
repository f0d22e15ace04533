#include "vek/fourier.h"

#include <cmath>
#include <complex>
#include <optional>

#include "kit/picture.h"

namespace {

using Value = std::complex<double>;

// A spec and a work buffer of exactly the reported sizes, between guard pages.
template <class Spec>
class Transform {
 public:
  template <class GetSize, class Init>
  Transform(GetSize getSize, Init init) {
    int32_t specSize = 0, initSize = 0, workSize = 0;
    EXPECT_EQ(getSize(&specSize, &initSize, &workSize), vekStatusOk);
    specMemory_.emplace(specSize, kit::GuardedMemory::endsAtGuard);
    workMemory_.emplace(workSize, kit::GuardedMemory::endsAtGuard);
    std::vector<uint8_t> initMemory(initSize);
    EXPECT_EQ(init(spec(), initSize > 0 ? initMemory.data() : nullptr), vekStatusOk);
  }
  Spec* spec() const { return reinterpret_cast<Spec*>(specMemory_->begin()); }
  uint8_t* work() const { return workMemory_->begin(); }

 private:
  std::optional<kit::GuardedMemory> specMemory_, workMemory_;
};

auto makeFft(bool real, int orderX, int orderY, VekTransformScaling scaling) {
  const auto getSize = real ? vekiFFTGetSize_R_32f : vekiFFTGetSize_C_32fc;
  const auto init = real ? vekiFFTInit_R_32f : vekiFFTInit_C_32fc;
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
  return Transform<VekDct2DSpec>([=](auto... sizes) { return getSize(size, sizes...); },
                                 [=](VekDct2DSpec* spec, uint8_t* memory) { return init(spec, size, memory); });
}

// The definition, along one axis and then along the other.
template <class T, class F>
void alongAxes(std::vector<T>& image, int width, int height, F f) {
  const auto along = [&](int count, int length, size_t next, size_t step) {
    std::vector<T> line(length);
    for (int i = 0; i < count; ++i) {
      for (int k = 0; k < length; ++k) line[k] = image[i * next + k * step];
      f(line);
      for (int k = 0; k < length; ++k) image[i * next + k * step] = line[k];
    }
  };
  along(height, width, width, 1);
  along(width, height, 1, width);
}

std::vector<Value> spectrum(std::vector<Value> image, int width, int height, int sign = -1) {
  alongAxes(image, width, height, [&](std::vector<Value>& line) {
    const int64_t n = line.size();
    std::vector<Value> roots(n), result(n);
    for (int64_t i = 0; i < n; ++i) roots[i] = std::polar(1.0, sign * 2 * M_PI * i / n);
    for (int64_t k = 0; k < n; ++k)
      for (int64_t i = 0, at = 0; i < n; ++i, at = (at + k) % n) result[k] += line[i] * roots[at];
    line = result;
  });
  return image;
}

std::vector<double> cosineSpectrum(std::vector<double> image, int width, int height) {
  alongAxes(image, width, height, [&](std::vector<double>& line) {
    const int64_t n = line.size();
    std::vector<double> result(n);
    for (int64_t k = 0; k < n; ++k) {
      for (int64_t i = 0; i < n; ++i) result[k] += line[i] * std::cos(M_PI * ((2 * i + 1) * k % (4 * n)) / (2 * n));
      result[k] *= std::sqrt((k == 0 ? 1.0 : 2.0) / n);
    }
    line = result;
  });
  return image;
}

// Value (u, v) of a packed spectrum.
Value unpack(const kit::Picture<float>& packed, int u, int v, int channel) {
  const int width = packed.shape().width, height = packed.shape().height;
  if (2 * u > width) return std::conj(unpack(packed, width - u, (height - v) % height, channel));
  if (u > 0 && 2 * u < width) return {packed(2 * u - 1, v, channel), packed(2 * u, v, channel)};
  const int column = u == 0 ? 0 : width - 1;
  if (2 * v > height) return std::conj(unpack(packed, u, height - v, channel));
  if (v == 0) return packed(column, 0, channel);
  if (2 * v == height) return packed(column, height - 1, channel);
  return {packed(column, 2 * v - 1, channel), packed(column, 2 * v, channel)};
}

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

bool isPower(int n) { return (n & (n - 1)) == 0; }
double allowed(VekImageSize size) { return isPower(size.width) && isPower(size.height) ? 0x1p-21 : 0x1p-19; }

// Every length up to 40 meets a few others; then each way of taking a length apart, wide and tall.
std::vector<kit::Shape> sizes() {
  std::vector<kit::Shape> sizes;
  const auto add = [&](int width, int height) {
    const bool end = sizes.size() % 2;
    sizes.push_back({width, height, (int)sizes.size() % 3 * 4,
                     end ? kit::GuardedMemory::endsAtGuard : kit::GuardedMemory::beginsAtGuard});
  };
  for (int n = 1; n <= 40; ++n) add(n, n % 7 + 1), add(41 - n, n), add(n % 5 + 1, n);
  for (const int n : {43, 47, 49, 51, 53, 64, 67, 94, 96, 105, 106, 121, 128, 149, 169, 256, 298, 512, 596, 602}) {
    add(n, 3), add(4, n), add(n, n % 3 + 61);
  }
  add(1024, 1), add(1, 2048), add(2209, 1), add(1009, 2), add(1, 1009), add(2048, 2), add(4096, 1);
  return sizes;
}

template <class T>
std::vector<Value> valuesOf(const kit::Picture<T>& picture, int channel) {
  std::vector<Value> values;
  for (int y = 0; y < picture.shape().height; ++y)
    for (int x = 0; x < picture.shape().width; ++x) values.push_back(picture(x, y, channel));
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
      const auto expected = spectrum(values, size.width, size.height, inverse ? 1 : -1);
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

template <class Spec>
using RealOperation = VekStatus(VEK_CALL*)(const float*, int32_t, float*, int32_t, const Spec*, uint8_t*);
template <class Spec>
using RealInPlace = VekStatus(VEK_CALL*)(float*, int32_t, const Spec*, uint8_t*);

struct Layout {
  int channels, colours;
  RealOperation<VekFftSpec> fft, inverseFft;
  RealOperation<VekDftSpec> dft, inverseDft;
  RealOperation<VekDct2DSpec> dct, inverseDct;
  RealInPlace<VekFftSpec> fftInPlace, inverseFftInPlace;
  RealInPlace<VekDftSpec> dftInPlace, inverseDftInPlace;
};

#define LAYOUT(layout, channels, colours)                                                                             \
  {channels, colours, vekiFFTFwd_RToPack_32f_##layout##R, vekiFFTInv_PackToR_32f_##layout##R,                         \
   vekiDFTFwd_RToPack_32f_##layout##R, vekiDFTInv_PackToR_32f_##layout##R, vekiDCTFwd_32f_##layout##R,                \
   vekiDCTInv_32f_##layout##R, vekiFFTFwd_RToPack_32f_##layout##IR, vekiFFTInv_PackToR_32f_##layout##IR,              \
   vekiDFTFwd_RToPack_32f_##layout##IR, vekiDFTInv_PackToR_32f_##layout##IR}
const Layout layouts[] = {LAYOUT(C1, 1, 1), LAYOUT(C3, 3, 3), LAYOUT(C4, 4, 4), LAYOUT(AC4, 4, 3)};

// One channel against the definition; the others must have the same bits, and alpha its own.
template <class Spec, class Exact>
void checkLayouts(const kit::Shape& shape, const Transform<Spec>& forward, const Transform<Spec>& inverse,
                  RealOperation<Spec> Layout::*there, RealOperation<Spec> Layout::*back, double factor, Exact exact) {
  const auto src = kit::Picture<float>::random(shape, 1, 1);
  kit::Picture<float> spectrum(shape, 1), image(shape, 1);
  ASSERT_EQ((layouts[0].*there)(src.data(), src.stride(), spectrum.data(), spectrum.stride(), forward.spec(),
                                forward.work()), vekStatusOk);
  ASSERT_EQ((layouts[0].*back)(spectrum.data(), spectrum.stride(), image.data(), image.stride(), inverse.spec(),
                               inverse.work()), vekStatusOk);
  EXPECT_LE(exact(src, spectrum), allowed(shape.size())) << shape;
  Error error;
  image.forEach([&](int x, int y, int, float& value) { error.add(value * factor, src(x, y)); });
  EXPECT_LE(error.relative(), 2 * allowed(shape.size())) << shape << " there and back";

  for (const Layout& layout : layouts) {
    auto colours = kit::Picture<float>::random(shape, layout.channels, 3), dst = colours;
    colours.forEach([&](int x, int y, int c, float& value) { if (c < layout.colours) value = src(x, y); });
    const auto check = [&](const kit::Picture<float>& expected) {
      dst.forEach([&](int x, int y, int c, float& value) {
        ASSERT_EQ(value, c < layout.colours ? expected(x, y) : colours(x, y, c)) << shape << " channel " << c;
      });
    };
    ASSERT_EQ((layout.*there)(colours.data(), colours.stride(), dst.data(), dst.stride(), forward.spec(),
                              forward.work()), vekStatusOk);
    check(spectrum);
    ASSERT_EQ((layout.*back)(dst.data(), dst.stride(), dst.data(), dst.stride(), inverse.spec(), inverse.work()),
              vekStatusOk);
    check(image);
  }
}

double packedError(const kit::Picture<float>& src, const kit::Picture<float>& packed) {
  const int width = src.shape().width, height = src.shape().height;
  const auto expected = spectrum(valuesOf(src, 0), width, height);
  Error error;
  for (int v = 0; v < height; ++v)
    for (int u = 0; u < width; ++u) error.add(unpack(packed, u, v, 0), expected[v * width + u]);
  return error.relative();
}

TEST(Fourier, TransformsRealImagesOfAnySize) {
  for (const kit::Shape& shape : sizes()) {
    const VekImageSize size = shape.size();
    const auto dft = makeDft(true, size, vekScaleInverseByN);
    checkLayouts(shape, dft, dft, &Layout::dft, &Layout::inverseDft, 1, packedError);
    if (isPower(size.width) && isPower(size.height)) {
      const auto fft = makeFft(true, std::ilogb(size.width), std::ilogb(size.height), vekScaleNone);
      checkLayouts(shape, fft, fft, &Layout::fft, &Layout::inverseFft, 1.0 / size.width / size.height, packedError);
    }
  }
}

TEST(Cosine, TransformsImagesOfAnySize) {
  for (const kit::Shape& shape : sizes()) {
    const VekImageSize size = shape.size();
    const auto exact = [&](const kit::Picture<float>& src, const kit::Picture<float>& dst) {
      std::vector<double> values;
      for (const Value& value : valuesOf(src, 0)) values.push_back(value.real());
      const auto expected = cosineSpectrum(values, size.width, size.height);
      Error error;
      for (int v = 0; v < size.height; ++v)
        for (int u = 0; u < size.width; ++u) error.add(dst(u, v), expected[v * size.width + u]);
      return error.relative();
    };
    checkLayouts(shape, makeDct(false, size), makeDct(true, size), &Layout::dct, &Layout::inverseDct, 1, exact);
  }
}

}  // namespace
