// Rows of 4:2:2 images: every second byte is luma, and those between are the two chroma bytes of each pair of pixels in
// turn. Either is scaled without touching the other.
#pragma once

#include "sampling/rounding.h"
#include "sampling/strip_filters.h"

namespace vek {

enum Byte { lumaByte, chromaByte };

// A row of so many pairs, with the luma of these pixels and the chroma of these pairs.
inline void takePairs(const uint8_t* row, const int32_t* luma, const int32_t* chroma, int32_t count, int32_t lastPair,
                      uint8_t* to) {
  for (int32_t i = 0; i < count; ++i, to += 4) {
    const uint8_t* const pair = row + 4 * std::min(chroma[i], lastPair);
    to[0] = row[2 * luma[2 * i]];
    to[1] = pair[1];
    to[2] = row[2 * luma[2 * i + 1]];
    to[3] = pair[3];
  }
}

// Two bytes of a row, at any address, of which one is of interest.
template <Byte byte>
struct BytePair {
  uint8_t bytes[2];

  const uint16_t* both() const { return reinterpret_cast<const uint16_t*>(bytes); }
  template <int N>
  VEK_INLINE static Lanes<uint16_t, N> chosen(const Lanes<uint16_t, N>& pairs) {
    return byte == lumaByte ? pairs & 0xFF : pairs >> 8;
  }
};

template <int N, class W, Byte byte>
VEK_INLINE Lanes<W, N> loadAs(const BytePair<byte>* from) {
  return toFloat(BytePair<byte>::chosen(load<N>(from->both())));
}
template <Byte byte>
VEK_INLINE __m128 loadPairsAsFloats(const BytePair<byte>* a, const BytePair<byte>* b) {
  return toFloat(BytePair<byte>::chosen(loadPairs(a->both(), b->both()))).v;
}

template <Byte byte>
void stageBytes(const void* const* rows, size_t elements, size_t readable, float* staged) {
  stageFourRows<uint16_t>(rows, elements, readable, staged, [](auto a, auto b, auto c, auto d, float* to) {
    uint16_t bytes[4][8];
    const auto choose = [&](int r, const uint16_t* row) { store(bytes[r], BytePair<byte>::chosen(load<8>(row))); };
    choose(0, a);
    choose(1, b);
    choose(2, c);
    choose(3, d);
    storeInTurn(bytes[0], bytes[1], bytes[2], bytes[3], to);
  });
}

struct Rounded {
  VEK_INLINE auto operator()(const Lanes<float, 4>& sum) const { return toElement<uint8_t>(sum); }
};

struct HalvesUp {
  VEK_INLINE auto operator()(const Lanes<float, 4>& sum) const { return saturateTo<uint8_t>(halvesUp(sum)); }
};

template <int Taps, Byte byte, class Round>
void combineBytePairs(const float* const* rows, size_t first, const float* w, int, size_t elements, void* dst) {
  const float* row[Taps];
  for (int k = 0; k < Taps; ++k) row[k] = rows[k] + first;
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
inline constexpr StripMethod interleavedBytes = [] {
  constexpr int channels = byte == lumaByte ? 1 : 2;
  constexpr Zone order = byte == lumaByte || Taps == 2 ? innerZone : bandZone;
  StripMethod method = stripsOf<uint16_t, channels>;
  method.x = method.y = {Taps, weightsFor(Taps) * (int)sizeof(float)};
  method.stage = stageBytes<byte>;
  method.inner = {filterFourRows<SumOf<Taps>, order, channels>, combineBytePairs<Taps, byte, Rounded>, nullptr,
                  filterRow<SumOf<Taps>, order, channels, BytePair<byte>>};
  method.bands = method.inner;
  method.bands.combine = combineBytePairs<Taps, byte, RoundBands>;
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
