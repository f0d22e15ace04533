// Packed spectra and whole ones, which have a complex value for every frequency.
#include <cstring>

#include "frame/exports.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "transform/packed_spectrum.h"
#include "transform/polar.h"
#include "vek/spectrum.h"

namespace vek {

namespace {

// --- From packed to whole -----------------------------------------------------------------------------------------

// A pixel of real parts and one of imaginary parts, null for zeros, as complex numbers. `sign` flips the latter.
template <int Channels>
VEK_INLINE void joinParts(const float* re, const float* im, uint32_t sign, Complex32f* to) {
  for (int c = 0; c < Channels; ++c) {
    // The imaginary parts start as zero bits, so a null `im` yields +0. Bits are copied rather
    // than numbers, and the sign is flipped by an exclusive or, so that NaNs come through with
    // their payload.
    uint32_t parts[2] = {};
    std::memcpy(&parts[0], (const void*)(re + c), sizeof(float));
    if (im != nullptr) std::memcpy(&parts[1], (const void*)(im + c), sizeof(float));
    parts[1] ^= sign;
    std::memcpy((void*)(to + c), parts, sizeof(parts));
  }
}

constexpr uint32_t signBit = 0x80000000;

// The values of frequency v down, for all frequencies across.
template <int Channels>
void unpackRow(Image<const float> packed, VekImageSize size, int32_t v, Complex32f* out) {
  constexpr int c = Channels;
  // Frequencies above the middle are the conjugates of those as far below it.
  const int32_t mirrored = v == 0 ? 0 : size.height - v, k = v < mirrored ? v : mirrored;
  // Frequency 0 has a row to itself, and so has the middle one of an even height. With height 6, v
  // = 4 gives k = 2, a complex value in rows 3 and 4, while v = 3 gives k = 3 and the single row
  // 5.
  const bool isReal = k == 0 || 2 * k == size.height;
  const auto unpackColumn = [&](int32_t x, Complex32f* to) {
    const float* const re = packed.row(k == 0 ? 0 : 2 * k - 1) + (size_t)x * c;
    // `k < v` holds for the rows past the middle, whose values are conjugates. Where values are
    // real, k equals v, so their zero imaginary part keeps its plus sign.
    joinParts<c>(re, isReal ? nullptr : packed.row(2 * k) + (size_t)x * c, k < v ? signBit : 0, to);
  };

  unpackColumn(0, out);
  // With width 8 the last column, 7, holds frequency 4, the middle of the whole row.
  if (endsInReal(size.width)) unpackColumn(size.width - 1, out + (size_t)(size.width / 2) * c);
  // The value in row v and column width - k is the conjugate of that in row height - v and column
  // k, so the right half comes from the mirrored row. Width 8 has 3 pairs: `left` fills columns 1,
  // 2, 3 and `right` 7, 6, 5.
  const float *here = packed.row(v) + c, *there = packed.row(mirrored) + c;
  Complex32f *left = out + c, *right = out + (size_t)size.width * c;
  for (int32_t pairs = pairsOf(size.width); pairs > 0; --pairs, here += 2 * c, there += 2 * c, left += c) {
    right -= c;
    joinParts<c>(here, here + c, 0, left);
    joinParts<c>(there, there + c, signBit, right);
  }
}

// A row of the result draws on other rows of the source as well, so the two images can't share
// memory.
VekStatus extend(Image<const float> src, Image<Complex32f> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)) return check;
  for (int32_t y = 0; y < roi.height; ++y) unpackRow<1>(src, roi, y, dst.row(y));
  return vekStatusOk;
}

// --- From whole to packed -----------------------------------------------------------------------------------------

template <int Channels>
VekStatus pack(Image<const Complex32f> src, Image<float> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)) return check;
  constexpr int c = Channels;
  // These serve as offsets, in floats, into a Complex32f, so real has to stay 0 and imaginary 1.
  enum Part { real, imaginary };
  const auto copyPart = [](const Complex32f* from, Part part, float* to) {
    for (int i = 0; i < c; ++i)
      std::memcpy((void*)(to + i), (const char*)(from + i) + part * sizeof(float), sizeof(float));
  };
  for (int32_t y = 0; y < roi.height; ++y) {
    float* to = dst.row(y);
    // Rows 0 to 4 of the result take their real columns from rows 0, 1, 1, 2, 2 of the source.
    // With height 6, row 5 gets the real part of row 3, the middle frequency.
    const Complex32f* const column = src.row((y + 1) / 2);
    const Part part = y > 0 && y % 2 == 0 ? imaginary : real;
    copyPart(column, part, to);
    if (endsInReal(roi.width))
      copyPart(column + (size_t)(roi.width / 2) * c, part, to + (size_t)(roi.width - 1) * c);

    const Complex32f* from = src.row(y);
    // Source columns above width / 2 are not read: they are taken to be the conjugates of those
    // that are.
    for (int32_t pairs = pairsOf(roi.width); pairs > 0; --pairs) {
      from += c;
      copyPart(from, real, to += c);
      copyPart(from, imaginary, to += c);
    }
  }
  return vekStatusOk;
}

// --- Magnitude and phase ------------------------------------------------------------------------------------------

// The size that callers are told: a row of complex numbers.
int64_t workBufferSize(int32_t channels, VekImageSize roi) {
  // For a width of 100 and 3 channels this is 100 * 3 * 8 + 64 = 2464 bytes. The height doesn't
  // count, as measurePacked() unpacks one row at a time into the same memory.
  return (int64_t)roi.width * channels * sizeof(Complex32f) + 64;
}

VekStatus getBufferSize(int32_t channels, VekImageSize roi, int32_t* size) {
  if (Check check = Check().pointers(size).require(roi.width >= 1, vekStatusInvalidSize).channels(channels, 1, 3))
    return check;
  return report(workBufferSize(channels, roi), size, vekStatusInvalidSize);
}

template <class Op, class Layout>
VekStatus measurePacked(Layout, Image<const float> src, Image<float> dst, VekImageSize roi, uint8_t* workBuffer) {
  if (Check check = Check().pointers(src.data, dst.data, workBuffer).size(roi).strides(src.stride, dst.stride))
    return check;
  const size_t length = (size_t)roi.width * Layout::channels;
  Complex32f* const row = WorkBuffer(workBuffer, workBufferSize(Layout::channels, roi)).take<Complex32f>(length, 64);
  for (int32_t y = 0; y < roi.height; ++y) {
    unpackRow<Layout::channels>(src, roi, y, row);
    mapRow<Layout, 4>(Op(), dst.row(y), length, RowSource<Complex32f>{row});
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiPackToCplxExtend_32f32fc_C1R(const float* src, VekImageSize roi, int32_t srcStride, Vek32fc* dst,
                                            int32_t dstStride) {
  return extend({src, srcStride}, complexImage(dst, dstStride), roi);
}

#define TO_PACK(channels)                                                                                         \
  VEK_EXPORT vekiCplxExtendToPack_32fc32f_C##channels##R(const Vek32fc* src, int32_t srcStride, VekImageSize roi, \
                                                         float* dst, int32_t dstStride) {                         \
    return pack<channels>(complexImage(src, srcStride), {dst, dstStride}, roi);                                   \
  }
TO_PACK(1)
TO_PACK(3)

#define MEASURE_PACKED(name, layout)                                                              \
  VEK_IMAGE_TO_IMAGE(veki##name##Pack_32f_##layout##R, float, float, layout, measurePacked<name>, \
                     (uint8_t*, workBuffer))
MEASURE_PACKED(Magnitude, C1)
MEASURE_PACKED(Magnitude, C3)
MEASURE_PACKED(Phase, C1)
MEASURE_PACKED(Phase, C3)

VEK_EXPORT vekiMagnitudePackGetBufferSize_32f(int32_t channelCount, VekImageSize roi, int32_t* bufferSize) {
  return getBufferSize(channelCount, roi, bufferSize);
}
// The size is that for magnitudes, since the two differ only in the Op that measurePacked()
// applies.
VEK_EXPORT vekiPhasePackGetBufferSize_32f(int32_t channelCount, VekImageSize roi, int32_t* bufferSize) {
  return getBufferSize(channelCount, roi, bufferSize);
}
