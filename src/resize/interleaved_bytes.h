// Rows of 4:2:2 images: every second byte is luma, and those between are the two chroma bytes of each pair of pixels in
// turn. Either is scaled without touching the other.
#pragma once

#include "sampling/float_rows.h"
#include "sampling/region.h"
#include "sampling/rounding.h"

namespace vek {

enum Byte { lumaByte, chromaByte };

template <Byte byte>
void stageBytes(const void* src, void* staged, size_t elements) {
  const uint8_t* const from = static_cast<const uint8_t*>(src);
  float* const to = static_cast<float*>(staged);
  size_t i = 0;
  for (; i + 8 <= elements; i += 8) {
    const auto pixels = load<8>(reinterpret_cast<const uint16_t*>(from + 2 * i));
    store(to + i, toFloat(byte == lumaByte ? pixels & 0xFF : pixels >> 8));
  }
  for (; i < elements; ++i) to[i] = from[2 * i + byte];
}

struct Rounded {
  VEK_INLINE auto operator()(const Lanes<float, 4>& sum) const { return toElement<uint8_t>(sum); }
};

struct HalvesUp {
  VEK_INLINE auto operator()(const Lanes<float, 4>& sum) const { return saturateTo<uint8_t>(halvesUp(sum)); }
};

template <int Taps, Byte byte, class Round>
void combineBytePairs(const FilteredRows& rows, const void* weights, size_t elements, void* dst) {
  const float* const w = static_cast<const float*>(weights);
  const float* row[Taps];
  for (int k = 0; k < Taps; ++k) row[k] = static_cast<const float*>(rows[k]);
  uint8_t* const to = static_cast<uint8_t*>(dst);
  const auto four = [=](size_t i) __attribute__((always_inline)) {
    const auto tap = [=](int k) __attribute__((always_inline)) { return load<4>(row[k] + i); };
    if constexpr (Taps == 2) {
      return Round()(between(tap(0), tap(1), broadcast<4>(w[0])));
    } else {
      const auto sum = [=]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
        return sumColumn<innerZone>(tap(k) * broadcast<4>(w[k])...);
      };
      return Round()(sum(std::make_integer_sequence<int, Taps>()));
    }
  };
  size_t i = 0;
  for (; i + 4 <= elements; i += 4) {
    uint16_t* const pixels = reinterpret_cast<uint16_t*>(to + 2 * i);
    const auto made = widen(four(i)), kept = load<4>(pixels);
    store(pixels, byte == lumaByte ? (kept & 0xFF00) | made : (kept & 0xFF) | (made << 8));
  }
  if (i == elements) return;
  const Lanes<uint8_t, 4> last = four(i);
  for (int k = 0; i < elements; ++i, ++k) to[2 * i + byte] = last.v[k];
}

// A luma pixel has two bytes of the image, and a chroma pixel, with two channels, four.
template <int Taps, Byte byte, class RoundBands = Rounded>
inline constexpr TileMethod interleavedBytes = [] {
  constexpr int channels = byte == lumaByte ? 1 : 2;
  constexpr Zone order = byte == lumaByte || Taps == 2 ? innerZone : bandZone;
  TileMethod method = floatRows<Taps, uint8_t, C1>;
  method.channels = channels;
  method.elementSize = 2;
  method.stage = stageBytes<byte>;
  method.inner = {filterRow<Taps, order, channels, float>, combineBytePairs<Taps, byte, Rounded>};
  method.bands = {filterRow<Taps, order, channels, float>, combineBytePairs<Taps, byte, RoundBands>};
  return method;
}();

// Luma beside the borders, where the chroma of a pair is clamped but the pixel has both its taps: linear resize blends
// it in one go there, which shows in the last bit. The columns are those in `luma` but outside `pairs`.
template <class Round>
void blendLumaAtEdges(Image<const uint8_t> src, Image<uint8_t> dst, const AxisTables& x, const AxisTables& y,
                      Span luma, Span pairs, Span rows) {
  const auto blend = [&](int32_t j, int32_t from, int32_t to) {
    const float fy = static_cast<const float*>(y.weights)[j];
    for (int32_t i = from; i < to; ++i) {
      const uint8_t* const above = src.row(y.index[j]) + 2 * x.index[i];
      const uint8_t* const below = src.row(y.index[j] + 1) + 2 * x.index[i];
      const float fx = static_cast<const float*>(x.weights)[i], a = above[0], b = below[0];
      const float top = a + ((float)above[2] - a) * fx;
      const float value = top + ((b - top) + ((float)below[2] - b) * fx) * fy;
      dst.row(j)[2 * i] = Round()(broadcast<4>(value)).v[0];
    }
  };
  for (int32_t j = rows.first; j < rows.end; ++j) {
    blend(j, luma.first, std::min(2 * pairs.first, luma.end));
    blend(j, std::max({2 * pairs.end, 2 * pairs.first, luma.first}), luma.end);
  }
}

}  // namespace vek
