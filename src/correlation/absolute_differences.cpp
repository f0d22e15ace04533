// Templates sought in images by the sum of absolute differences.
#include <cstring>
#include <limits>

#include "correlation/overlay.h"
#include "frame/accurate_sums.h"
#include "frame/exports.h"
#include "frame/shift_right.h"
#include "vek/convolution.h"

namespace vek {

namespace {

// A run has at most 960 windows, a multiple of both 8 and 16, so the loops below that round n up
// still stay inside arrays of elementsAtOnce sums.
constexpr int32_t tapsAtOnce = 64, elementsAtOnce = 960;

// For eight windows side by side. `places` tells which bytes are taken.
template <int places>
VEK_INLINE Lanes<uint16_t, 8> differencesOfFour(__m128i samples, __m128i taps) {
  // Result i adds up the differences of samples[i + k] and four neighbouring taps, for k from 0 to
  // 3. Bit 2 of `places` moves the samples on by four bytes, and its low two bits choose the group
  // of taps: 5 takes samples 4 to 14 with taps 4 to 7.
  return {(Vector<uint16_t>)_mm_mpsadbw_epu8(samples, taps, places)};
}

// sums[i] += the absolute differences of taps[0], taps[1], ... from samples[i], samples[i + 1], ..., for n windows and
// up to 15 more. There are at most `tapsAtOnce`.
void addDifferences(const uint8_t* samples, const uint8_t* taps, int32_t count, uint32_t* sums, int32_t n) {
  for (int32_t i = 0; i < n; i += 8) {
    // Sixteen bits are enough here: 64 taps with differences of at most 255 add up to 16320.
    Lanes<uint16_t, 8> sum = {};
    int32_t c = 0;
    for (; c + 8 <= count; c += 8) {
      const __m128i eight = _mm_loadl_epi64((const __m128i*)(taps + c)), under = readRegister(samples + i + c);
      sum += differencesOfFour<0>(under, eight);
      sum += differencesOfFour<5>(under, eight);  // the second four, from the fifth sample on
    }
    // Of 15 taps, eight are taken above, four here and three one by one below.
    if (c + 4 <= count) {
      sum += differencesOfFour<0>(readRegister(samples + i + c), (__m128i)load<4>(taps + c).v);
      c += 4;
    }
    for (; c < count; ++c) {
      const auto sample = load<8>(samples + i + c), tap = broadcast<8>(taps[c]);
      sum += widen(max(sample, tap) - min(sample, tap));
    }
    store(sums + i, load<8>(sums + i) + widen(sum));
  }
}

// For elements of 16 bits. A single difference can fill 16 bits, so the sums are 32 bits wide from
// the start.
template <class T>
void addDifferences(const T* samples, const T* taps, int32_t count, uint32_t* sums, int32_t n) {
  for (int32_t i = 0; i < n; i += 8) {
    auto sum = load<8>(sums + i);
    for (int32_t c = 0; c < count; ++c) {
      const auto sample = load<8>(samples + i + c), tap = broadcast<8>(taps[c]);
      // Signed samples may differ by more than int16_t holds: 32767 and -32768 give the bits of
      // -1, which read as uint16_t are the right 65535.
      sum += widen(bitsAs<uint16_t>(max(sample, tap) - min(sample, tap)));
    }
    store(sums + i, sum);
  }
}

// Each window's differences from left to right.
void addDifferences(const float* samples, const float* taps, int32_t count, float* sums, int32_t n) {
  for (int32_t i = 0; i < n; i += 16) {
    auto sum = load<16>(sums + i);
    // Rounding depends on the order of additions, so regrouping this loop can change the results.
    for (int32_t c = 0; c < count; ++c) sum += magnitude(load<16>(samples + i + c) - taps[c]);
    store(sums + i, sum);
  }
}

// n windows from (x, y) on, in a sum for each.
template <class T, class Sum>
class Differences {
 public:
  // Both images are held by reference and must outlive the object.
  Differences(const ZeroBordered<T>& image, const ZeroBordered<T>& tpl, int32_t x, int32_t y, int32_t n)
      : image_(image), tpl_(tpl), x_(x), y_(y), n_(n) {}

  // empty() is called whenever `most` differences have been added, and at the end.
  template <class F>
  void add(Sum* sums, int64_t most, F empty) const {
    int64_t added = 0;
    for (int32_t r = 0; r < tpl_.size.height; ++r)
      for (int32_t c = 0; c < tpl_.size.width; c += tapsAtOnce) {
        const int32_t count = std::min(tapsAtOnce, tpl_.size.width - c);
        // Empties before the limit would be passed, which needs `most` to be at least tapsAtOnce.
        // With a limit of 65537 and a template 64 wide, that happens after 1024 rows, at 65536
        // differences.
        if (added + count > most) empty(), added = 0;
        added += count;
        T samples[elementsAtOnce + tapsAtOnce + 16], taps[tapsAtOnce];
        image_.read((int64_t)x_ + c, y_ + r, n_ + count, samples);
        // The loops take 8 or 16 windows at a time and so read past the last one wanted. Without
        // the zeros they would read uninitialized memory; the sums of those extra windows never
        // reach the destination.
        std::fill_n(samples + n_ + count, 16, T(0));  // for the windows behind the last
        tpl_.read(c, r, count, taps);
        addDifferences(samples, taps, count, sums, n_);
      }
    empty();
  }

 private:
  const ZeroBordered<T>&image_, &tpl_;
  int32_t x_, y_, n_;
};

template <class T>
void writeRun(const Differences<T, float>& differences, int32_t n, int32_t, int64_t area, float* dst) {
  float sums[elementsAtOnce] = {};
  // Up to this many additions, single precision is used throughout. Larger templates are summed in
  // parts, and the parts are collected in double precision.
  if (area <= mostAdditions) {
    differences.add(sums, mostAdditions, [] {});
    std::memcpy((void*)dst, sums, n * sizeof(float));
    return;
  }
  double totals[elementsAtOnce] = {};
  differences.add(sums, mostAdditions, [&] {
    for (int32_t i = 0; i < n; ++i) totals[i] += sums[i], sums[i] = 0;
  });
  for (int32_t i = 0; i < n; ++i) storeOne(dst + i, (float)totals[i]);
}

template <class T>
void writeRun(const Differences<T, uint32_t>& differences, int32_t n, int32_t shift, int64_t area, int32_t* dst) {
  // The most differences that fit in 32 bits whatever the samples: 16843009 for bytes and 65537
  // for 16-bit elements, where 65537 * 65535 is exactly 2^32 - 1.
  constexpr int64_t most = std::numeric_limits<uint32_t>::max() / std::numeric_limits<std::make_unsigned_t<T>>::max();
  uint32_t sums[elementsAtOnce] = {};
  if (area <= most) {
    differences.add(sums, most, [] {});
    const RowSource<uint32_t> source{sums};
    if (shift > 0) mapRow<C1, 4>(ShiftRight<uint32_t, int32_t>(shift, vekRoundNearestEven), dst, n, source);
    else mapRow<C1, 4>([](const auto& sum) { return saturateTo<int32_t>(sum); }, dst, n, source);
    return;
  }
  uint64_t totals[elementsAtOnce] = {};
  // The sums must be zeroed once they are in the totals, as `add` goes on adding to the same
  // array.
  differences.add(sums, most, [&] {
    for (int32_t i = 0; i < n; ++i) totals[i] += sums[i], sums[i] = 0;
  });
  for (int32_t i = 0; i < n; ++i) {
    uint64_t sum = totals[i];
    // Rounds to nearest, halves to even. With a shift of 2, 6 stands for 1.5 and becomes (6 + 2 -
    // 1 + 1) >> 2 = 2; 10 stands for 2.5 and becomes (10 + 2 - 1 + 0) >> 2 = 2.
    if (shift > 0) sum = (sum + (1ull << (shift - 1)) - 1 + (sum >> shift & 1)) >> shift;
    storeOne(dst + i, (int32_t)std::min<uint64_t>(sum, INT32_MAX));
  }
}

// --- Checks ---------------------------------------------------------------------------------------------------------

// Where the elements of an image lie in memory. Where a size is less than 1, there are none, but there are corners.
struct Footprint {
  uintptr_t data;
  ptrdiff_t stride, rowLength;  // to the last element of a row
  int32_t height;

  template <class T>
  Footprint(Image<T> image, int64_t width, int64_t height)
      : data(reinterpret_cast<uintptr_t>(image.data)), stride(image.stride),
        rowLength((ptrdiff_t)((width - 1) * (int64_t)sizeof(T))), height((int32_t)height) {}

  // Each row is tested by itself, so an address in the gap between two rows does not count. With a
  // height below 1 the answer is false.
  bool holds(uintptr_t address) const {
    for (int32_t y = 0; y < height; ++y) {
      const uintptr_t row = data + (uintptr_t)(y * stride);
      if (address >= row && address <= row + rowLength) return true;
    }
    return false;
  }
  bool holdsCornerOf(const Footprint& other) const {
    const uintptr_t last = other.data + (uintptr_t)((other.height - 1) * other.stride);
    return holds(other.data) || holds(other.data + other.rowLength) || holds(last) || holds(last + other.rowLength);
  }
};

template <class T, class D>
VekStatus sumDifferences(Image<const T> image, VekImageSize imageSize, Image<const T> tpl, VekImageSize tplSize,
                         Image<D> dst, VekAlgorithmMode mode, int32_t shift) {
  const auto isWhole = [](ptrdiff_t stride, size_t size) { return stride % (ptrdiff_t)size == 0; };
  if (Check check = Check()
                        .pointers(image.data, tpl.data, dst.data)
                        .strides(image.stride, tpl.stride, dst.stride)
                        .require(isWhole(image.stride, sizeof(T)) && isWhole(tpl.stride, sizeof(T)) &&
                                     isWhole(dst.stride, sizeof(D)),
                                 vekStatusInvalidStep)
                        .size(imageSize, tplSize)
                        .require(mode == vekShapeValid, vekStatusCombinationNotImplemented))
    return check;
  // Counts the places where the template lies wholly inside the image: widths of 100 and 8 give
  // 93. A template larger than the image gives less than 1, which is dealt with after the other
  // checks.
  const int64_t width = (int64_t)imageSize.width - tplSize.width + 1;
  const int64_t height = (int64_t)imageSize.height - tplSize.height + 1;
  const Footprint ofImage(image, imageSize.width, imageSize.height), ofDst(dst, width, height);
  const Footprint ofTemplate(tpl, tplSize.width, tplSize.height);
  // The template is tested both ways, since either it or the destination may lie wholly inside the
  // other.
  if (ofImage.holdsCornerOf(ofDst) || ofTemplate.holdsCornerOf(ofDst) || ofDst.holdsCornerOf(ofTemplate))
    return vekStatusCombinationNotImplemented;
  // Comes before the return for an empty result, so a negative shift is reported even then.
  if (shift < 0) return vekStatusInvalidArgument;
  if (width < 1 || height < 1) return vekStatusOk;

  using Sum = std::conditional_t<std::is_same_v<D, float>, float, uint32_t>;
  const ZeroBordered<T> imageRows = {image, imageSize}, tplRows = {tpl, tplSize};
  const VekImageSize size = {(int32_t)width, (int32_t)height}, run = {elementsAtOnce, 1};
  forEachTile(size, run, [&](int32_t x, int32_t y, VekImageSize part) {
    // The shift counts modulo 32: 32 acts as 0 and 33 as 1, so writeRun sees 0 to 31.
    writeRun(Differences<T, Sum>(imageRows, tplRows, x, y, part.width), part.width, shift % 32,
             areaOf(tplSize), dst.row(y) + x);
  });
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// On success the size is 0: the sums live in arrays on the stack, and the exports below ignore
// their buffer argument.
VEK_EXPORT vekiSADGetBufferSize(VekImageSize srcSize, VekImageSize tplSize, VekElementType elementType,
                                int32_t channelCount, VekAlgorithmMode algorithmMode, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(srcSize, tplSize)
                        .require(isUsualElement(elementType), vekStatusUnsupportedDataType)
                        .require(channelCount == 1 && algorithmMode == vekShapeValid,
                                 vekStatusCombinationNotImplemented))
    return check;
  *bufferSize = 0;
  return vekStatusOk;
}

// The variable arguments follow algorithmMode directly. The integer forms begin theirs with an
// empty one, which yields the comma before scaleShift; the float form has none and passes a shift
// of 0.
#define ABSOLUTE_DIFFERENCES(name, T, D, scaleShift, ...)                                                             \
  VEK_EXPORT name(const T* src, int32_t srcStride, VekImageSize srcSize, const T* tpl, int32_t tplStride,             \
                  VekImageSize tplSize, D* dst, int32_t dstStride, VekAlgorithmMode algorithmMode __VA_ARGS__,        \
                  uint8_t*) {                                                                                         \
    return sumDifferences<T, D>({src, srcStride}, srcSize, {tpl, tplStride}, tplSize, {dst, dstStride},               \
                                algorithmMode, scaleShift);                                                           \
  }
ABSOLUTE_DIFFERENCES(vekiSAD_8u32s_C1RSfs, uint8_t, int32_t, scaleShift, , int32_t scaleShift)
ABSOLUTE_DIFFERENCES(vekiSAD_16u32s_C1RSfs, uint16_t, int32_t, scaleShift, , int32_t scaleShift)
ABSOLUTE_DIFFERENCES(vekiSAD_16s32s_C1RSfs, int16_t, int32_t, scaleShift, , int32_t scaleShift)
ABSOLUTE_DIFFERENCES(vekiSAD_32f_C1R, float, float, 0)
