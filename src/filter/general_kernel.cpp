// The kernel of the general filter: its size query, and how it is prepared once for many images.
#include "filter/general_kernel.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "filter/general_sums.h"
#include "frame/exports.h"
#include "frame/shift_right.h"
#include "vek/generalfilter.h"

namespace vek {

namespace {

// The flag is stripped before a mode is stored or its range is checked, so the kernel keeps the
// plain mode and callers read the flag from their own argument.
constexpr VekRounding roundingOf(VekRounding rounding) { return rounding & ~vekRoundAccurateFlag; }

// Kernels of integers keep their sums and a divisor only for these images; for others they become floats.
bool staysInteger(VekElementType type, int32_t channels, int32_t kernelWidth) {
  // 16u is absent, and so is 16s of three or four channels: their coefficients go through
  // prepareFloats, which may still find integers for one, three or four channels.
  return type == vekElement8u || (type == vekElement16s && (channels == 2 || (channels == 1 && kernelWidth >= 3)));
}

// --- The sizes that callers are told ----------------------------------------------------------------------------

int64_t scratchSize(int64_t kw, int64_t kh, int64_t width, VekElementType type, bool integers, int32_t channels) {
  // A case that no line below matches keeps 0, as two channels do for every type, and then no
  // padding is added either.
  const int64_t n = kw * kh;
  int64_t size = 0;
  if (type == vekElement32f) {
    if (!integers && channels != 2) size = channels == 1 ? 32 * n : 16 * n;
  } else if (!integers) {
    // The division comes before the multiplication on purpose, so that the second part is whole
    // blocks of 16 bytes. With n = 9 and width = 10 it is 66 / 4 = 16 blocks, or 256 bytes.
    if (channels == 1) size = 8 * padded(width, 4) + (4 * n + 2 * width + 10) / 4 * 16;
    if (channels == 3) size = 8 * padded(3 * width, 4) + (4 * n + 6 * width + 10) / 4 * 16;
    if (channels == 4) size = 16 * n + 64 * width;
  } else if (type == vekElement8u) {
    if (kw == 1 && channels != 2) size = channels * (80 * kh + 8 * padded(width, 4));
    else if (channels == 1) size = 4 * padded(16 * ((kw + 1) / 2) * kh + width, 8);
    else if (channels == 3) size = 4 * padded(4 * n + 3 * width, 4);
    else if (channels == 4) size = 16 * (n + width);
  } else {
    if (channels == 1) size = 4 * padded(4 * n + width, 4);
  }
  return size == 0 ? 0 : padded(size + 128, 64);
}

// 191 is the 128 bytes of the header and up to 63 that are lost when the caller's block is aligned
// to 64. The first padded term has at least 16 bytes per coefficient, which is one table of
// fourfold entries. A 3 x 3 kernel of integers takes 191 + 192 + 64 = 447 bytes.
int64_t specSize(VekImageSize kernel, bool integers, int32_t channels) {
  const int64_t kw = kernel.width, kh = kernel.height, n = kw * kh;
  const int64_t size = 191 + padded(32 * ((kw + 1) / 2) * kh, 64) + padded(n * (integers ? 2 : 4), 64);
  // Kernels of floats may need a second table, as prepareFloats keeps weights and pairs side by
  // side. For the same 3 x 3 kernel this adds 192 bytes.
  return integers || channels == 2 ? size : size + padded(16 * n, 64);
}

// What the work buffer has to hold.
double usedSize(VekImageSize kernel, VekImageSize roi, VekElementType type, int32_t channels) {
  const double kw = kernel.width, kh = kernel.height, width = roi.width, height = roi.height;
  // Images of integers take what there is. So much is enough for as many columns at a time as the kernel has.
  if (type != vekElement32f)
    return 63 + (std::min(width, kw) + kw - 1) * channels * (4 * kh + 2 * elementSize(type)) + 79 * kh;
  // The rows under the kernel. For high images callers know more, so that more rows beside an edge go together.
  const double rows = kh * (width + kw - 1), edge = width < kw || height < kh ? 0 : (3 * kw - 2) * height;
  // For a 3 x 3 kernel, one channel and 100 x 50 pixels, the rows need 3 * 102 = 306 floats and
  // the edge 7 * 50 = 350, so the result is 63 + 4 * 350 = 1463. An image smaller than the kernel
  // is filtered by copied rows or columns as a whole and has no edge strips.
  return 63 + 4 * channels * std::max(rows, edge);
}

// --- Sums of integers -------------------------------------------------------------------------------------------

void setDivisor(GeneralKernel& kernel, int32_t divisor) {
  // The divisor must not be 0. This has to run before prepareSums, which hands the shift on to the
  // choice of sums.
  kernel.divisor = divisor;
  kernel.shift = shiftOf(divisor);
  kernel.reciprocal = 1.0f / divisor;
}

// Gathers what the choice of sums depends on, chooses, and then writes the coefficients in the
// layout of that choice. Type, size, shift and the place of the pairs must be set before.
// Coefficients must be whole numbers, since they are cast to int32_t.
template <class Coefficient>
void prepareSums(GeneralKernel& kernel, Coefficient coefficient) {
  const int32_t width = kernel.size.width, height = kernel.size.height;
  // A row above the kernel counts as zeros, which gives the first row a neighbour. With r = 0, c
  // may run over the whole kernel, as one long row.
  const auto at = [&](int32_t r, int32_t c) { return r < 0 ? 0 : (int32_t)coefficient((size_t)r * width + c); };
  KernelFacts facts = {kernel.type, 0, 0, 0, 0, (int32_t)areaOf(kernel.size), kernel.shift};
  for (int32_t r = 0; r < height; ++r)
    for (int32_t c = 0; c < width; ++c) {
      // In 32 bits even -32768 has a magnitude. A column of 3 and -5 gives the sum -2, the sum of
      // magnitudes 8, the largest 5 and the largest pair 8.
      const int32_t k = at(r, c), magnitude = std::abs(k);
      facts.sum += k;
      facts.sumOfMagnitudes += magnitude;
      facts.largest = std::max(facts.largest, magnitude);
      facts.largestPair = std::max(facts.largestPair, magnitude + std::abs(at(r - 1, c)));
    }
  kernel.sums = IntegerSums::choose(facts);
  // A sample x of 16u is taken as x - 32768, so each sum lacks 32768 times the sum of the
  // coefficients. If these add up to 4, the start is 131072. The product fits because 16u gets
  // here only through prepareAsIntegers, which bounds the sum.
  kernel.start = kernel.type == vekElement16u ? (int32_t)facts.sum * 32768 : 0;

  // Of rows that do not come out even, the first stands alone.
  IntegerSums::visit(kernel.sums, [&]<class Sums>(Sums) {
    int32_t* to = kernel.pairs.in(kernel);
    if constexpr (requires { Sums::mostCoefficients; }) {
      // The first one's neighbour is that of -32768, which makes up for samples of 16u.
      for (int32_t i = 0; i < facts.count; i += 2, to += 4)
        std::fill_n(to, 4, (int32_t)Sums::pair(i == 0 ? kernel.start / -32768 : at(0, i - 1), at(0, i)));
    } else {
      // With two rows at once, a height of 5 starts at row 0 and pairs zeros with row 0, then rows
      // 1 and 2, then 3 and 4. A height of 4 starts at row 1 and pairs 0 with 1, and 2 with 3. No
      // more entries are written than there are coefficients.
      for (int32_t r = (height - 1) % Sums::rowsAtOnce; r < height; r += Sums::rowsAtOnce)
        for (int32_t c = 0; c < width; ++c, to += 4)
          std::fill_n(to, 4, (int32_t)Sums::pair(Sums::rowsAtOnce == 1 ? 0 : at(r - 1, c), at(r, c)));
    }
  });
}

// --- Kernels of floats ------------------------------------------------------------------------------------------

// How often the unit of a float halves 1: the float is an odd number of such units.
int32_t binaryPlaces(float x) {
  // For 0.75 the 24 digits are 3 * 2^22 and the exponent is 0, which gives 24 - 0 - 22 = 2 places:
  // 0.75 is 3 / 4. Even numbers give negative places, as 6 gives -1. Zero is set apart, as it has
  // no lowest bit.
  int exponent;
  const auto digits = (int32_t)std::ldexp(std::frexp(x, &exponent), 24);
  return digits == 0 ? 0 : 24 - exponent - std::countr_zero((uint32_t)digits);
}

// Integers give the same pixels where all coefficients are multiples of one power of 2 and floats hold their sums
// exactly.
template <class Coefficient>
bool prepareAsIntegers(GeneralKernel& kernel, Coefficient coefficient) {
  // Nothing in the kernel changes until all tests have passed, so after false the caller can go on
  // with floats. Coefficients 0.25, 0.5, 0.25 have 2 places and become 1, 2, 1 with the divisor 4.
  // Places start at 0, so whole numbers keep the divisor 1.
  const size_t n = areaOf(kernel.size);
  int32_t places = 0;
  float largest = 0, sumOfMagnitudes = 0;
  for (size_t i = 0; i < n; ++i) {
    const float k = std::abs(coefficient(i));
    // Written as a negation so that NaN is refused too.
    if (!(k <= INT16_MAX)) return false;
    places = std::max(places, binaryPlaces(k));
    largest = std::max(largest, k);
    sumOfMagnitudes += k;
  }
  // The limit of 31 keeps the scale finite for tiny coefficients. The next line then refuses them,
  // since 1 << places must fit into int32_t.
  const float scale = std::ldexp(1.0f, std::min(places, 31));
  if (places > 30 || largest * scale > INT16_MAX) return false;
  // Below 2^24 a float holds every whole number, so no partial sum is rounded, whatever the signs
  // of the coefficients.
  if (sumOfMagnitudes * scale >= (float)(1 << 24) / largestSample(kernel.type)) return false;
  setDivisor(kernel, 1 << places);
  prepareSums(kernel, [=](size_t i) { return coefficient(i) * scale; });
  return true;
}

template <class Coefficient>
void prepareFloats(GeneralKernel& kernel, int32_t channels, Coefficient coefficient) {
  const size_t n = areaOf(kernel.size);
  // The tables begin after the 128 bytes of the header and are taken from the same block, which
  // must be as large as specSize says.
  Parts parts(128, specSize(kernel.size, false, channels), 64);
  kernel.coefficients = vekElement32f;
  kernel.weights = parts.take<float>(4 * n, 16);
  kernel.sumOfMagnitudes = 0;
  float* const weights = kernel.weights.in(kernel);
  // Each coefficient fills four lanes, so that filters load it as a vector without spreading it
  // first.
  for (size_t i = 0; i < n; ++i) std::fill_n(weights + 4 * i, 4, coefficient(i));
  for (size_t i = 0; i < n; ++i) kernel.sumOfMagnitudes += std::abs(weights[i]);

  // Blocks for two channels, which no filter takes, have no room for more.
  const bool canBeIntegers = kernel.type != vekElement32f && channels != 2;
  if (canBeIntegers) kernel.pairs = parts.take<int32_t>(4 * n, 16);
  // The weights stay even where integers are found. If they are not, the pairs are left unused and
  // the kind of sums says so.
  if (!canBeIntegers || !prepareAsIntegers(kernel, coefficient)) kernel.sums = GeneralKernel::inFloats;
}

// Must come first: it clears all fields, so what a later step does not set is 0, such as
// hasFastQuotient for kernels of floats.
void prepareHeader(GeneralKernel& kernel, VekImageSize size, VekElementType type, VekRounding rounding) {
  static_assert(sizeof(GeneralKernel) <= 128);
  kernel = {};
  kernel.tag = generalFilterTag;
  kernel.type = type;
  kernel.size = size;
  kernel.rounding = roundingOf(rounding);
}

}  // namespace

GeneralFilterSize generalFilterSize(VekImageSize kernelSize, VekImageSize roi, VekElementType type,
                                    VekElementType coefficients, int32_t channels) {
  const int64_t kw = kernelSize.width, kh = kernelSize.height;
  // Images of floats count as integers here although prepareKernel turns their coefficients into
  // floats. One table is enough for them, as prepareFloats takes no pairs for this type.
  const bool integers =
      coefficients == vekElement16s && (type == vekElement32f || staysInteger(type, channels, kernelSize.width));
  const int64_t pixelSize = channels * elementSize(type);
  if (kw * kh > INT32_MAX) return {INT64_MAX, INT64_MAX, 0};

  // In double precision, where no product overflows.
  const double rows = (2.0 * kh - 2) * padded((roi.width + kw - 1) * pixelSize, 64);
  const double columns = (double)padded((3 * kw - 2) * pixelSize, 64) * roi.height;
  return {specSize(kernelSize, integers, channels),
          63 + scratchSize(kw, kh, roi.width, type, integers, channels) + ToldSize(std::max(rows, columns)).bytes,
          usedSize(kernelSize, roi, type, channels)};
}

void prepareKernel(GeneralKernel& kernel, const int16_t* coefficients, VekImageSize size, int32_t divisor,
                   VekElementType type, int32_t channels, VekRounding rounding) {
  prepareHeader(kernel, size, type, rounding);
  if (!staysInteger(type, channels, size.width)) {
    const double reciprocal = 1.0 / divisor;
    // The divisor goes into the weights here, in double precision with one rounding to float at
    // the end. For 16u, 1, 2, 1 over 4 become integers again, while 1 over 3 has 25 binary places
    // and stays in floats.
    return prepareFloats(kernel, channels, [=](size_t i) { return (float)(coefficients[i] * reciprocal); });
  }

  const size_t n = areaOf(size);
  kernel.coefficients = vekElement16s;
  setDivisor(kernel, divisor);
  Parts parts(128, specSize(size, true, channels), 64);
  kernel.pairs = parts.take<int32_t>(4 * n, 16);
  // Needs the divisor's shift and the place of the pairs from the steps above.
  prepareSums(kernel, [=](size_t i) { return coefficients[i]; });

  int64_t sumOfMagnitudes = 0;
  bool inRange = true;
  for (size_t i = 0; i < n; ++i) {
    sumOfMagnitudes += std::abs((int32_t)coefficients[i]);
    inRange &= coefficients[i] != INT16_MIN && coefficients[i] != INT16_MAX;
  }
  const bool isColumn = size.width == 1 && size.height >= 3;
  // Powers of 2 have a shift and need no quotient. The rounding is compared with its flag still
  // on, so asking for accuracy rules the fast way out. For 8u, columns of three rows or more
  // qualify whatever their coefficients are.
  kernel.hasFastQuotient = kernel.shift < 0 && (rounding == vekRoundToZero || rounding == vekRoundNearestEven) &&
                           (type == vekElement8u ? isColumn || (size.width >= 3 && inRange)
                                                 : size.width >= 3 && inRange && sumOfMagnitudes <= 65534);
}

void prepareKernel(GeneralKernel& kernel, const float* coefficients, VekImageSize size, VekElementType type,
                   int32_t channels, VekRounding rounding) {
  prepareHeader(kernel, size, type, rounding);
  prepareFloats(kernel, channels, [=](size_t i) { return coefficients[i]; });
}

namespace {

bool isChannelCount(int32_t channels) { return channels >= 1 && channels <= 4; }

Check checkKernel(const void* coefficients, VekImageSize size, bool isType, int32_t channels, VekRounding rounding,
                  const void* spec) {
  return Check()
      .pointers(coefficients, spec)
      .size(size)
      .require(isType, vekStatusUnsupportedDataType)
      .require(isChannelCount(channels), vekStatusUnsupportedChannel)
      .require(roundingOf(rounding) >= vekRoundToZero && roundingOf(rounding) <= vekRoundHalfAway,
               vekStatusBadRoundMode);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterBorderGetSize(VekImageSize kernelSize, VekImageSize roi, VekElementType elementType,
                                   VekElementType kernelType, int32_t channelCount, int32_t* specSize,
                                   int32_t* bufferSize) {
  if (Check check = Check()
                        .size(kernelSize, roi)
                        .require(isUsualElement(elementType), vekStatusUnsupportedDataType)
                        .require(isOneOf(kernelType, vekElement16s, vekElement32f), vekStatusUnsupportedDataType)
                        .require(isChannelCount(channelCount), vekStatusUnsupportedChannel)
                        .pointers(specSize, bufferSize))
    return check;
  const GeneralFilterSize size = generalFilterSize(kernelSize, roi, elementType, kernelType, channelCount);
  return report({{size.spec, specSize}, {size.workSize().told(), bufferSize}});
}

VEK_EXPORT vekiFilterBorderInit_16s(const int16_t* kernel, VekImageSize kernelSize, int32_t divisor,
                                    VekElementType elementType, int32_t channelCount, VekRounding rounding,
                                    VekFilterBorderSpec* spec) {
  const bool isType = isUsualElement(elementType) && elementType != vekElement32f;
  if (Check check = checkKernel(kernel, kernelSize, isType, channelCount, rounding, spec)
                        .require(divisor != 0, vekStatusDivisorTooSmall))
    return check;
  // The caller's block may start anywhere, so the kernel lies at its first multiple of 64. Whoever
  // reads the block has to align it in the same way.
  prepareKernel(*alignUp<GeneralKernel>(spec, 64), kernel, kernelSize, divisor, elementType, channelCount, rounding);
  const bool exact = staysInteger(elementType, channelCount, kernelSize.width) && channelCount != 2;
  // The flag is honoured for 8u, and for 16s of one channel with kernels at least 3 wide.
  // Elsewhere the kernel is prepared all the same, and the status is only a warning.
  const bool ignored = (rounding & vekRoundAccurateFlag) && !(elementType == vekElement8u || exact);
  return ignored ? vekStatusAccuracyHintIgnoredWarning : vekStatusOk;
}

VEK_EXPORT vekiFilterBorderInit_32f(const float* kernel, VekImageSize kernelSize, VekElementType elementType,
                                    int32_t channelCount, VekRounding rounding, VekFilterBorderSpec* spec) {
  if (Check check = checkKernel(kernel, kernelSize, isUsualElement(elementType), channelCount, rounding, spec))
    return check;
  prepareKernel(*alignUp<GeneralKernel>(spec, 64), kernel, kernelSize, elementType, channelCount, rounding);
  // No kernel of floats honours the flag, but it is ready for use after this warning.
  return rounding & vekRoundAccurateFlag ? vekStatusAccuracyHintIgnoredWarning : vekStatusOk;
}
