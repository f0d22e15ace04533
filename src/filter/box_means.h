// From sums of pixels to their means, with the rounding of each type and layout.
#pragma once

#include <bit>

#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

enum class BoxRounding { none, asCallerSet, halvesAway, halvesUp };

template <class Layout, class T>
constexpr BoxRounding boxRoundingOf() {
  if (std::is_same_v<T, float>) return BoxRounding::none;
  if (Layout::channels == (sizeof(T) == 1 ? 4 : 1)) return BoxRounding::asCallerSet;
  return std::is_signed_v<T> && Layout::channels == 4 ? BoxRounding::halvesUp : BoxRounding::halvesAway;
}

// The sum, converted once to single precision, times the reciprocal of the number of pixels. Floats have their mean in
// double precision, so that equal pixels keep their value.
template <class T, BoxRounding rounding>
class BoxMean {
 public:
  explicit BoxMean(VekImageSize mask) : area_((double)mask.width * mask.height), scale_(scaleOf(mask)) {}

  template <class Sum, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<Sum, N>& sum) const {
    if constexpr (rounding == BoxRounding::none) {
      return toFloat(sum * (1 / area_));
    } else if constexpr (rounding == BoxRounding::asCallerSet) {
      return saturateTo<T>(roundToInt(toFloat(sum) * scale_));
    } else if constexpr (rounding == BoxRounding::halvesUp) {
      const auto aboveMinimum = toFloat(sum + (Sum)(32768 * area_)) * scale_;
      return saturateTo<T>(truncateToInt(aboveMinimum + 0.5f) - 32768);
    } else {
      const auto mean = toFloat(sum) * scale_;
      auto half = broadcast<N>(0.5f);
      if constexpr (std::is_signed_v<T>) half |= mean & broadcast<N>(-0.0f);
      return saturateTo<T>(truncateToInt(mean + half));
    }
  }

 private:
  // The caller's rounding mode shows in it, but for two masks of one channel of 16 bits.
  static float scaleOf(VekImageSize mask) {
    if constexpr (rounding == BoxRounding::asCallerSet && sizeof(T) == 2) {
      constexpr float ninth = 1.0f / 9, twentyFifth = 1.0f / 25;
      if (mask.width == 3 && mask.height == 3) return ninth;
      if (mask.width == 5 && mask.height == 5) return twentyFifth;
    }
    return 1.0f / (float)((double)mask.width * mask.height);
  }

  double area_;
  float scale_;
};

// Means of bytes over a small odd number of pixels. None lies half-way between two integers, so to the nearest they all
// round alike, and one multiplication divides.
class OddBoxMean8u {
 public:
  explicit OddBoxMean8u(VekImageSize mask) : OddBoxMean8u((uint32_t)(mask.width * mask.height)) {}

  // The multiplier is a little too large. For most numbers of pixels this shows in no quotient.
  static bool divides(uint32_t area) {
    return area % 2 == 1 && area < 256 && (area - power(area) % area) * (uint64_t)(256 * area) < power(area);
  }

  template <int N>
  VEK_INLINE Lanes<uint8_t, N> operator()(const Lanes<uint16_t, N>& sum) const {
    const auto multiplier = _mm_set1_epi16((int16_t)multiplier_);
    const auto product = eachRegister<uint16_t>(
        [=](auto x) { return _mm_mulhi_epu16((__m128i)x, multiplier); }, sum + half_);
    return narrow<uint8_t>(bitsAs<int16_t>(product >> shift_));
  }

 private:
  explicit OddBoxMean8u(uint32_t area)
      : half_(area / 2), multiplier_(power(area) / area + 1), shift_(std::bit_width(area) - 1) {}

  static uint32_t power(uint32_t area) { return 0x10000u << (std::bit_width(area) - 1); }

  uint16_t half_, multiplier_;
  int shift_;
};

}  // namespace vek
