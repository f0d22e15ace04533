// Deconvolution of images by a square kernel for each channel: by division of spectra, and step by step.
//
// Fixed for callers: the sizes they are told, where kernels lie, and whether a value as large as the threshold counts:
// sums of the kernel do, and results don't.
#include "vek/deconvolution.h"

#include "filter/general_kernel.h"
#include "frame/complex.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "restore/extended_image.h"
#include "restore/fourier_blur.h"
#include "transform/fourier.h"

namespace vek {

namespace {

// Strides are in bytes and must cover a full row, so negative ones fail. The room has to hold the
// picture with its margins: a picture 100 wide and a kernel of 5 need 104.
template <int channels>
Check checkImages(int32_t srcStride, int32_t dstStride, VekImageSize roi, int32_t kernelSize, VekImageSize room) {
  const int64_t row = (int64_t)roi.width * channels * (int)sizeof(float), more = kernelSize - 1;
  return Check()
      .size(roi)
      .require(room.width >= roi.width + more && room.height >= roi.height + more, vekStatusInvalidSize)
      .require(srcStride >= row && dstStride >= row, vekStatusInvalidStep)
      .require(srcStride % 4 == 0 && dstStride % 4 == 0, vekStatusMisalignedStep);
}

// Kernels and images with several channels side by side, one channel at a time.
template <int channels>
void takeChannel(const float* kernel, int c, int32_t size, float* to) {
  // Coefficient i of channel c lies at i * channels + c: channel 1 of a 2 x 2 kernel with three
  // channels is read from 1, 4, 7 and 10. The wide index keeps size * size from overflowing.
  for (ptrdiff_t i = 0; i < (ptrdiff_t)size * size; ++i) to[i] = loadOne(kernel + i * channels + c);
}

template <int channels>
auto pixelsOf(Image<const float> image, int c) {
  // The image is captured by value, so the returned function may outlive the argument. It does no
  // clamping: x and y must lie in the picture.
  return [=](int32_t x, int32_t y) { return loadOne(image.row(y) + (ptrdiff_t)x * channels + c); };
}

// Values no larger than the threshold become 0; what is no number stays so.
template <int channels>
void writeChannel(auto value, VekImageSize roi, float threshold, Image<float> dst, int c) {
  for (int32_t y = 0; y < roi.height; ++y)
    for (int32_t x = 0; x < roi.width; ++x) {
      const float v = value(x, y);
      // NaN fails every comparison, so without the second test it would become 0. A value of
      // exactly the threshold becomes 0, too.
      storeOne(dst.row(y) + (ptrdiff_t)x * channels + c, std::abs(v) > threshold || std::isnan(v) ? v : 0);
    }
}

// --- By division of spectra -------------------------------------------------------------------------------------

// Both specs have their header at exactly the caller's address, whatever that is, and their parts from a multiple of 64
// on.
struct FftHeader {
  // Tells which functions may use the spec. It is checked before the other fields are used to find
  // the parts.
  uint32_t tag;
  int32_t order, kernelSize;
  float threshold;

  int32_t side() const { return 1 << order; }
};
// The layout of the parts depends on the number of channels, so a spec made for one layout is
// turned down by the functions of the other.
template <int channels>
constexpr uint32_t fftTag = channels == 1 ? fftDeconvolutionC1Tag : fftDeconvolutionC3Tag;

// Where getFftSize fails, the constructor returns with the sizes unset, so status has to be looked
// at before them. The use of a prepared spec builds the same sizes again from its header.
struct FftSizes {
  VekStatus status;
  int64_t spec, work, kernel, plane, whole;

  FftSizes(int channels, int64_t kernelSize, int32_t order) {
    int32_t specSize = 0, initSize = 0, workSize = 0;
    status = getFftSize(order, order, Values::complex, vekScaleInverseByN, &specSize, &initSize, &workSize);
    if (status != vekStatusOk) return;
    spec = specSize;
    // One area serves both the setup of the transform and its later runs, so it takes the larger
    // of the two.
    work = std::max(initSize, workSize);
    kernel = padded(4 * channels * kernelSize * kernelSize, 16);
    // Shifting by 2 * order multiplies by the square of the side: for order 3, a plane has 64
    // complex numbers.
    plane = padded((int64_t)sizeof(Vek32fc) << 2 * order, 16);
    // FftParts takes 1 + channels planes out of these 3 * channels, so 2 of 3 for one channel and
    // 4 of 9 for three. The remainder stays unused, but it belongs to the size that callers are
    // told.
    whole = spec + work + kernel + 3 * channels * plane + 112;
    if (!isReportable(whole)) status = vekStatusTransformOrderTooLarge;
  }
};

struct FftParts {
  VekFftSpec* fft;
  uint8_t* work;
  float* kernel;    // channel by channel
  Vek32fc* block;   // the image at work
  Vek32fc* inverse; // of the kernels' spectra, channel by channel

  // Finds the parts anew from the address at each call; no pointers are kept in the spec. As the
  // first part begins at a multiple of 64, a spec copied to an address with another remainder
  // would be searched in the wrong places.
  FftParts(const FftSizes& sizes, int channels, const void* caller) {
    WorkBuffer parts(caller, sizes.whole);
    // Alignment 1 keeps the header at the caller's very address. It may be misaligned there, which
    // is why it is read and written through readSpec and writeSpec.
    parts.take<FftHeader>(1, 1);
    fft = reinterpret_cast<VekFftSpec*>(parts.take<uint8_t>(sizes.spec, 64));
    work = parts.take<uint8_t>(sizes.work);
    block = reinterpret_cast<Vek32fc*>(parts.take<uint8_t>(sizes.plane, 16));
    inverse = reinterpret_cast<Vek32fc*>(parts.take<uint8_t>(sizes.plane * channels, 16));
    kernel = reinterpret_cast<float*>(parts.take<uint8_t>(sizes.kernel, 16));
  }
};

// A negative order counts as a side of 0, which no kernel fits. Order 31 already gives a side
// beyond any int32_t, and capping it there keeps the shift defined.
Check checkFft(int32_t kernelSize, int32_t order) {
  // The smallest side beyond all kernels, too, is left to the query of the transform.
  const int64_t side = order < 0 ? 0 : int64_t(1) << std::min(order, 31);
  return Check().require(kernelSize <= side, vekStatusInvalidSize);
}

// Stores two things for each channel: the kernel itself, which the margins of later images are
// made from, and the inverse of its spectrum, which those images are multiplied by. The caller's
// memory is written to only after the checks have passed.
template <int channels>
VekStatus prepareFft(VekDeconvFftSpec* caller, const float* kernel, int32_t kernelSize, int32_t order,
                     float threshold) {
  if (Check check = Check()
                        .pointers(kernel, caller)
                        .require(kernelSize >= 1, vekStatusInvalidSize)
                        .require(!(threshold < 0), vekStatusInvalidArgument)) return check;
  if (Check check = checkFft(kernelSize, order)) return check;
  const FftSizes sizes(channels, kernelSize, order);
  if (sizes.status != vekStatusOk) return sizes.status;

  const FftParts parts(sizes, channels, caller);
  const FftHeader header = {fftTag<channels>, order, kernelSize, threshold};
  const int32_t side = header.side(), stride = side * (int)sizeof(Vek32fc);
  const size_t count = (size_t)side * side;
  // The forward transform is left unscaled and the inverse one divides by the number of points, so
  // a forward and an inverse run with a product in between need no further factor.
  initFft(order, order, Values::complex, vekScaleInverseByN, parts.fft, parts.work);
  for (int c = 0; c < channels; ++c) {
    float* const plane = parts.kernel + (ptrdiff_t)kernelSize * kernelSize * c;
    Vek32fc* const inverse = parts.inverse + count * c;
    takeChannel<channels>(kernel, c, kernelSize, plane);
    // Clears the imaginary parts as well as the points beyond the kernel, since the loop below
    // sets nothing but real parts of the corner.
    zeroBytes(inverse, count * sizeof(Vek32fc));
    for (int32_t y = 0; y < kernelSize; ++y)
      for (int32_t x = 0; x < kernelSize; ++x)
        inverse[(size_t)y * side + x].re = plane[(ptrdiff_t)y * kernelSize + x];
    transformComplex<false>(fourierSpec(parts.fft), {inverse, stride}, {inverse, stride}, parts.work);
    for (size_t i = 0; i < count; ++i) {
      // Doubles keep the squares in range: a part of 1e-30 has the square 1e-60, which a float
      // can't hold. With a threshold of 0.1, the coefficient (0.5, 0.05) counts as (0.5, 0) and
      // its inverse is (2, 0).
      const auto withoutSmall = [=](float part) { return threshold > std::abs(part) ? 0.0 : part; };
      const double re = withoutSmall(inverse[i].re), im = withoutSmall(inverse[i].im), square = re * re + im * im;
      // A part equal to the threshold is kept above but isn't enough here, so a coefficient needs
      // at least one larger part to be inverted. This also rules out a division by 0.
      const bool isThere = std::abs(re) > threshold || std::abs(im) > threshold;
      // The inverse is the conjugate over the squared magnitude: (3, 4) gives (0.12, -0.16). Where
      // the kernel passes next to nothing, 1 leaves that frequency of the picture as it is instead
      // of blowing it up.
      inverse[i] = isThere ? Vek32fc{(float)(re / square), (float)(-im / square)} : Vek32fc{1, 0};
    }
  }
  // Written last, so the tag appears once the parts behind it are complete.
  writeSpec(caller, header);
  return vekStatusOk;
}

// Extends each channel into the block, transforms it, multiplies it by the inverse spectrum and
// transforms it back. The block and the work area lie in the spec, so two calls must not use one
// spec at the same time.
template <int channels>
VekStatus deconvolveFft(const float* src, int32_t srcStride, float* dst, int32_t dstStride, VekImageSize roi,
                        VekDeconvFftSpec* caller) {
  if (Check check = Check().pointers(src, dst, caller)) return check;
  const auto header = readSpec<FftHeader>(caller);
  if (header.tag != fftTag<channels>) return vekStatusSpecMismatch;
  const int32_t side = header.side(), size = header.kernelSize;
  // The picture with its margins has to fit in the block, as the transform treats the block as
  // periodic and a larger image would wrap around.
  if (Check check = checkImages<channels>(srcStride, dstStride, roi, size, {side, side})) return check;

  const FftParts parts(FftSizes(channels, size, header.order), channels, caller);
  const size_t count = (size_t)side * side;
  const int32_t stride = side * (int)sizeof(Vek32fc);
  const FourierSpec& fft = fourierSpec(parts.fft);
  Vek32fc* const block = parts.block;
  // A channel of the source is read completely before the same channel of the destination is
  // written.
  for (int c = 0; c < channels; ++c) {
    const ExtendedImage extended(roi, parts.kernel + (ptrdiff_t)size * size * c, size, header.threshold);
    // Needed for each channel: the block still holds the previous result, and the extended image
    // sets just the real parts of the points it covers.
    zeroBytes(block, count * sizeof(Vek32fc));
    extended.make(pixelsOf<channels>({src, srcStride}, c),
                  [=](int32_t x, int32_t y, float value) { block[(size_t)y * side + x].re = value; },
                  reinterpret_cast<float*>(parts.work));
    transformComplex<false>(fft, {block, stride}, {block, stride}, parts.work);
    float* const spectrum = &block->re;
    // Counts floats, two for each complex number. The spectrum is both a factor and the
    // destination.
    mapRow<C1, 8>(ComplexProduct(), spectrum, 2 * count, RowSource<float>{&parts.inverse[count * c].re},
                  RowSource<float>{spectrum});
    transformComplex<true>(fft, {block, stride}, {block, stride}, parts.work);
    // The kernel begins in the block's corner. To divide by its spectrum moves the picture there, too.
    writeChannel<channels>([=](int32_t x, int32_t y) { return block[(size_t)y * side + x].re; }, roi, header.threshold,
                           {dst, dstStride}, c);
  }
  return vekStatusOk;
}

// --- Step by step -----------------------------------------------------------------------------------------------

struct LrHeader {
  // Here maxRoi bounds the picture with its margins, not the picture alone: with a kernel of 5, a
  // maxRoi 104 wide admits pictures up to 100 wide.
  uint32_t tag;
  VekImageSize maxRoi;
  int32_t kernelSize;
  float threshold;

  // In bytes, and the same for smaller pictures. The kernelSize extra columns leave room for the
  // zeros that the filters read beside an image: 104 and 5 give 436 bytes.
  int32_t stride() const { return (maxRoi.width + kernelSize) * (int)sizeof(float); }
};
template <int channels>
constexpr uint32_t lrTag = channels == 1 ? lucyRichardsonC1Tag : lucyRichardsonC3Tag;

// Describes memory for one channel at a time, except for the kernels, which are kept for all
// channels. The constructor expects a kernel that checkLr has accepted.
struct LrSizes {
  VekStatus status;
  int64_t kernel, image, whole;
  int64_t rest;  // for the filters, wherever the spec lies: which of them are used may not depend on its address
  GeneralFilterSize filter;

  LrSizes(int channels, int64_t kernelSize, VekImageSize maxRoi) {
    const int32_t side = (int32_t)kernelSize;
    kernel = padded(4 * channels * kernelSize * kernelSize, 16);
    image = padded(4 * (maxRoi.width + kernelSize) * (maxRoi.height + kernelSize), 16);
    filter = generalFilterSize({side, side}, maxRoi, vekElement32f, vekElement32f, 1);
    const int64_t images = channels == 1 ? 4 : 6, header = channels == 1 ? 144 : 176;
    // Counts more than LrParts hands out by name. What is left of it, with the two further images
    // for three channels, becomes the rest.
    whole = 2 * channels * (filter.spec + 4 * kernelSize * kernelSize) + filter.work + 2 * kernel + images * image +
            header;
    // Up to 63 bytes may be skipped to reach a multiple of 64. Subtracting that maximum, not the
    // actual gap, makes the result independent of the address.
    rest = whole - ((int)sizeof(LrHeader) + 63) - kernel - 4 * image;
    // Where the sum overflows, a part is too large.
    const bool isPossible = isReportable(filter.spec) && isReportable(filter.work) && isReportable(whole);
    status = isPossible ? vekStatusOk : vekStatusInvalidSize;
  }
};

struct LrParts {
  float* kernel;  // channel by channel
  // Four images of equal size. `correction` also serves as scratch memory, for the sums of
  // ExtendedImage and for the mirrored kernel of FilterPair, so it holds nothing of value while
  // either is being made.
  float *observed, *estimate, *blurred, *correction;
  // Lent to either the Fourier blur or the pair of filters, never to both at once.
  uint8_t* rest;

  LrParts(const LrSizes& sizes, const void* caller) {
    WorkBuffer parts(caller, sizes.whole);
    parts.take<LrHeader>(1, 1);
    kernel = reinterpret_cast<float*>(parts.take<uint8_t>(sizes.kernel, 64));
    for (float** image : {&observed, &estimate, &blurred, &correction})
      *image = reinterpret_cast<float*>(parts.take<uint8_t>(sizes.image));
    rest = parts.take<uint8_t>(sizes.rest);
  }
};

Check checkLr(int32_t kernelSize, VekImageSize maxRoi) {
  return Check().require(kernelSize >= 1 && kernelSize <= maxRoi.width && kernelSize <= maxRoi.height,
                         vekStatusInvalidSize);
}

// Keeps just the kernels, channel by channel, and the header. The filters depend on the size of
// the picture and are set up during each call.
template <int channels>
VekStatus prepareLr(VekDeconvLrSpec* caller, const float* kernel, int32_t kernelSize, VekImageSize maxRoi,
                    float threshold) {
  if (Check check = Check().pointers(kernel, caller)) return check;
  if (Check check = checkLr(kernelSize, maxRoi).require(!(threshold < 0), vekStatusInvalidArgument)) return check;
  const LrSizes sizes(channels, kernelSize, maxRoi);
  if (sizes.status != vekStatusOk) return sizes.status;

  const LrParts parts(sizes, caller);
  const LrHeader header = {lrTag<channels>, maxRoi, kernelSize, threshold};
  for (int c = 0; c < channels; ++c)
    takeChannel<channels>(kernel, c, kernelSize, parts.kernel + (ptrdiff_t)kernelSize * kernelSize * c);
  writeSpec(caller, header);
  return vekStatusOk;
}

// The method multiplies: where the kernel sums up pixels of both signs, it would run away, and infinities would spread.
struct Light {
  float sign, least;
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& x) const {
    const auto light = x * sign;
    // NaN fails the comparisons and becomes 0, like infinities. With a sign of -1 and a least of
    // 0, -3 becomes 3 and 2 becomes 0.
    return select((light > least) & (light < INFINITY), light, broadcast<N>(0.0f));
  }
};

// Tells how far the blurred estimate is off: 6 observed over 4 blurred gives 1.5, which raises the
// estimates that feed this pixel. Where the blur is no larger than the threshold, the ratio is 0.
struct Ratio {
  float threshold;
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& observed, const Lanes<float, N>& blurred) const {
    const auto isThere = magnitude(blurred) > threshold;
    const auto divisor = select(isThere, blurred, broadcast<N>(1.0f));  // 0 / 0 would raise an exception
    return select(isThere, observed / divisor, broadcast<N>(0.0f));
  }
};

// An estimate that has become 0 remains 0 in all later steps, as it can only be multiplied.
struct Corrected {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& estimate, const Lanes<float, N>& correction) const {
    constexpr float least = 0x1p-100f;  // denormal numbers would take long
    const auto isThere = (magnitude(estimate) > least) & (magnitude(correction) > least);
    return select(isThere, estimate * correction, broadcast<N>(0.0f));
  }
};

struct InPlaceOfZeros {
  VEK_INLINE auto operator()(const auto& x, const auto& other) const { return select(x == 0.0f, other, x); }
};

// A blur and its adjoint as sums of products.
class FilterPair {
 public:
  FilterPair(const LrSizes& sizes, const LrParts& parts, VekImageSize image, const float* kernel, int32_t size)
      : image_(image), shift_(size % 2 - 1) {
    WorkBuffer memory(parts.rest, sizes.rest);
    for (GeneralKernel** filter : {&blur_, &blurBack_})
      *filter = alignUp<GeneralKernel>(memory.take<uint8_t>(sizes.filter.spec), 64);
    // The filter lays its kernel on the image as it is. A blur mirrors it; what corrects it must not.
    float* const mirrored = parts.correction;
    // Reversing the whole array mirrors rows and columns at once. It overwrites `correction`, so a
    // pair must be made before that image is filled or after its last use.
    std::reverse_copy(kernel, kernel + (ptrdiff_t)size * size, mirrored);
    prepareKernel(*blur_, mirrored, {size, size}, vekElement32f, 1, vekRoundNearestEven);
    prepareKernel(*blurBack_, kernel, {size, size}, vekElement32f, 1, vekRoundNearestEven);
  }

  // Both filters read pixels beyond the edges of the source straight from memory, so these have to
  // be 0 beforehand.
  void blur(Image<const float> src, Image<float> dst) const {
    filterGeneral<C1>(*blur_, src.from(shift_, shift_), dst, image_, Border::inMemory(), nullptr);
  }
  void blurBack(Image<const float> src, Image<float> dst) const {
    filterGeneral<C1>(*blurBack_, src, dst, image_, Border::inMemory(), nullptr);
  }

 private:
  VekImageSize image_;
  int32_t shift_;  // mirrored, the middle of an even number of rows lies one further
  GeneralKernel *blur_, *blurBack_;
};

// Called where what is tiny is 0.
template <int channels>
[[gnu::noinline]]
VekStatus deconvolveLr(const float* src, int32_t srcStride, float* dst, int32_t dstStride, VekImageSize roi,
                       int32_t iterations, VekDeconvLrSpec* caller) {
  if (Check check = Check().pointers(src, dst, caller)) return check;
  const auto header = readSpec<LrHeader>(caller);
  if (header.tag != lrTag<channels>) return vekStatusSpecMismatch;
  const int32_t size = header.kernelSize, stride = header.stride();
  // Keeps the extended image within maxRoi, on which the sizes of the four images rest.
  if (Check check = checkImages<channels>(srcStride, dstStride, roi, size, header.maxRoi)
                        .require(iterations >= 1, vekStatusInvalidArgument)) return check;

  const LrSizes sizes(channels, size, header.maxRoi);
  const LrParts parts(sizes, caller);
  // Around the images that are filtered, all is 0.
  zeroBytes(parts.estimate, sizes.image);
  // Once is enough for all channels, since the extended image has the same size and place for each
  // of them.
  zeroBytes(parts.blurred, sizes.image);
  const auto from = [=](float* image, int32_t i) {  // from pixel (i, i) on
    return Image<float>{image, stride}.from(i, i);
  };
  for (int c = 0; c < channels; ++c) {
    const float* const kernel = parts.kernel + (ptrdiff_t)size * size * c;
    const ExtendedImage extended(roi, kernel, size, header.threshold);
    const VekImageSize whole = {extended.width(), extended.height()};
    const int32_t before = extended.before();
    // For a kernel of 5 this leaves 2 rows and columns before the image and at least 3 behind it.
    // `observed` is never filtered and starts at its corner.
    const auto observed = from(parts.observed, 0), estimate = from(parts.estimate, before);
    const auto blurred = from(parts.blurred, before), correction = from(parts.correction, before);
    bool hasLight = false;
    extended.make(pixelsOf<channels>({src, srcStride}, c),
                  [&](int32_t x, int32_t y, float value) {
                    observed.row(y)[x] = value;
                    hasLight |= value > 0;
                  },
                  parts.correction);
    // Where nothing is above 0, the negative is restored. A kernel of one pixel sums up nothing.
    const float sign = hasLight ? 1 : -1;
    // Works in place. For a kernel of one pixel the least is -infinity, so negative values stay
    // beside positive ones.
    mapImage<C1>(Light{sign, size == 1 ? -INFINITY : 0}, whole, observed, observed);
    // The observed image is the first estimate.
    mapImage<C1>(Unchanged(), whole, estimate, observed);
    // Delayed until a pair is wanted, because making it overwrites `correction` and the rest.
    const auto sums = [&] { return FilterPair(sizes, parts, whole, kernel, size); };
    // What is 0 at first stays so. Without a middle, the kernel leaves nothing of the picture's points in their places.
    const ptrdiff_t middle = (size - 1) / 2;
    // A kernel of 5 has its middle at 2, one of 4 at 1. If the coefficient there is 0, a point may
    // have left no light in its own place, and multiplying could never bring it back. So zeros in
    // the picture start from the blurred-back image; margins keep theirs.
    if (kernel[middle * size + middle] == 0) {
      sums().blurBack(estimate, correction);
      const auto picture = estimate.from(before, before);
      mapImage<C1>(InPlaceOfZeros(), roi, picture, picture, correction.from(before, before));
    }
    // Shared by both runs of `iterate`, so the second carries on where the first has stopped.
    int32_t done = 0;
    // Each step blurs the estimate, divides the observed image by it, blurs the ratio back and
    // multiplies the estimate by the outcome. In an even area with a kernel that sums to 1, a
    // ratio of 1.5 makes the estimate half as large again.
    const auto iterate = [&](const auto& filters, auto isExact) {
      for (; done < iterations; ++done) {
        filters.blur(estimate, blurred);
        // Leaves before the estimate is touched and before the step is counted, so the other
        // filters can repeat this step from the same state.
        if (!isExact()) return;
        // The ratio replaces the blurred image, whose surroundings are still 0 for the blur back.
        mapImage<C1>(Ratio{header.threshold}, whole, blurred, observed, blurred);
        filters.blurBack(blurred, correction);
        mapImage<C1>(Corrected(), whole, estimate, estimate, correction);
      }
    };
    // The Fourier blur goes first where its plan calls it faster. It stops at the first step whose
    // result isn't exact enough.
    if (const FourierBlur::Plan plan(whole, kernel, size, sizes.rest); plan.isFaster())
      iterate(FourierBlur(plan, parts.rest, whole, kernel, size), [&] {
        // Made anew for each step, so that an earlier scan has no say in this one.
        Soundness picture, all;
        scanImage<C1, Soundness::N>(picture, roi, observed.from(before, before), blurred.from(before, before));
        scanImage<C1, Soundness::N>(all, whole, observed, blurred);
        return picture.ofShadows() && all.ofLights();  // margins are full of shadows, which do no harm
      });
    // Does all the steps if the Fourier blur was not used, or those it left over. Sums of products
    // are taken as exact.
    if (done < iterations) iterate(sums(), [] { return true; });
    // Skips the margin and gives a picture that was turned positive its negative sign back.
    writeChannel<channels>([=](int32_t x, int32_t y) { return sign * estimate.row(before + y)[before + x]; }, roi,
                           header.threshold, {dst, dstStride}, c);
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiDeconvFFTGetSize_32f(int32_t channelCount, int32_t kernelSize, int32_t fftOrder, int32_t* specSize) {
  if (Check check = Check()
                        .pointers(specSize)
                        .require(kernelSize >= 1, vekStatusInvalidSize)
                        .channels(channelCount, 1, 3)) return check;
  // Needs the kernelSize >= 1 checked above: a size of 0 would pass even with a negative order.
  if (Check check = checkFft(kernelSize, fftOrder)) return check;
  const FftSizes sizes(channelCount, kernelSize, fftOrder);
  return sizes.status == vekStatusOk ? report(sizes.whole, specSize) : sizes.status;
}

VEK_EXPORT vekiDeconvLRGetSize_32f(int32_t channelCount, int32_t kernelSize, VekImageSize maxRoi, int32_t* specSize) {
  if (Check check = Check().pointers(specSize)) return check;
  // Has to come before LrSizes, which narrows the kernel size and hands it to the filters.
  if (Check check = checkLr(kernelSize, maxRoi).channels(channelCount, 1, 3)) return check;
  const LrSizes sizes(channelCount, kernelSize, maxRoi);
  return sizes.status == vekStatusOk ? report(sizes.whole, specSize) : sizes.status;
}

// Defines the four exported functions of one layout. The scope in the last one has to live until
// deconvolveLr returns, as that counts on tiny numbers being 0 throughout.
#define DECONVOLUTION(layout, channels)                                                                               \
  VEK_EXPORT vekiDeconvFFTInit_32f_##layout(VekDeconvFftSpec* spec, const float* kernel, int32_t kernelSize,          \
                                            int32_t fftOrder, float threshold) {                                      \
    return prepareFft<channels>(spec, kernel, kernelSize, fftOrder, threshold);                                       \
  }                                                                                                                   \
  VEK_EXPORT vekiDeconvFFT_32f_##layout(const float* src, int32_t srcStride, float* dst, int32_t dstStride,           \
                                        VekImageSize roi, VekDeconvFftSpec* spec) {                                   \
    return deconvolveFft<channels>(src, srcStride, dst, dstStride, roi, spec);                                        \
  }                                                                                                                   \
  VEK_EXPORT vekiDeconvLRInit_32f_##layout(VekDeconvLrSpec* spec, const float* kernel, int32_t kernelSize,            \
                                           VekImageSize maxRoi, float threshold) {                                    \
    return prepareLr<channels>(spec, kernel, kernelSize, maxRoi, threshold);                                          \
  }                                                                                                                   \
  VEK_EXPORT vekiDeconvLR_32f_##layout(const float* src, int32_t srcStride, float* dst, int32_t dstStride,            \
                                       VekImageSize roi, int32_t iterations, VekDeconvLrSpec* spec) {                 \
    const TinyIsZero scope; /* the kernel's tails, times estimates */                                                 \
    return deconvolveLr<channels>(src, srcStride, dst, dstStride, roi, iterations, spec);                             \
  }
// The second argument is the number of floats in a pixel and also picks the tag, so Init and its
// filter must come from the same line.
DECONVOLUTION(C1R, 1)
DECONVOLUTION(C3R, 3)
