// Pixels side by side, as the bilateral filter works on them: their distances in colour, the weights that these give,
// and sums.
#pragma once

#include "frame/lane_moves.h"
#include "restore/exponential.h"

namespace vek {

// So many pixels at a time; as many as fit the registers with their sums.
template <class T, int channels>
inline constexpr int pixelsAtOnce = channels == 1 ? 8 : 4;

// Each kind of pixels has
//   at(from), one(from)   pixelsAtOnce pixels from memory, or so many times the same one
//   channel(c)            as floats
//   distance(centre)      sums of the channels' differences, as the table of weights or the exponents take them
template <class T, int channels>
struct PixelGroup;

template <>
struct PixelGroup<uint8_t, 1> {
  Lanes<uint8_t, 8> bytes;

  VEK_INLINE static PixelGroup at(const uint8_t* from) { return {load<8>(from)}; }
  VEK_INLINE static PixelGroup one(const uint8_t* from) { return {broadcast<8>(*from)}; }
  VEK_INLINE auto channel(int) const { return toFloat(bytes); }
  VEK_INLINE auto distance(const PixelGroup& centre) const {
    return subSaturated(bytes, centre.bytes) | subSaturated(centre.bytes, bytes);
  }
};

template <>
struct PixelGroup<uint8_t, 3> {
  Lanes<uint32_t, 4> pixels;  // the fourth byte is 0

  VEK_INLINE static PixelGroup at(const uint8_t* from) {
    const __m128i bytes = _mm_unpacklo_epi64((__m128i)load<8>(from).v, (__m128i)load<4>(from + 8).v);
    return {(Vector<uint32_t>)threeToFourBytes(bytes)};
  }
  VEK_INLINE static PixelGroup one(const uint8_t* from) {
    return {broadcast<4>((uint32_t)(from[0] | from[1] << 8 | from[2] << 16))};
  }
  VEK_INLINE auto channel(int c) const { return toFloat(bitsAs<int32_t>(pixels >> 8 * c & 0xFF)); }
  VEK_INLINE auto distance(const PixelGroup& centre) const {
    const auto a = (__m128i)pixels.v, b = (__m128i)centre.pixels.v;
    const __m128i differences = _mm_or_si128(_mm_subs_epu8(a, b), _mm_subs_epu8(b, a));
    const __m128i pairs = _mm_maddubs_epi16(differences, _mm_set1_epi8(1));
    return Lanes<uint32_t, 4>{(Vector<uint32_t>)_mm_madd_epi16(pairs, _mm_set1_epi16(1))};
  }
};

template <>
struct PixelGroup<float, 1> {
  Lanes<float, 8> value;

  VEK_INLINE static PixelGroup at(const float* from) { return {load<8>(from)}; }
  VEK_INLINE static PixelGroup one(const float* from) { return {broadcast<8>(loadOne(from))}; }
  VEK_INLINE auto channel(int) const { return value; }
  VEK_INLINE auto distance(const PixelGroup& centre) const { return value - centre.value; }  // of either sign
};

template <>
struct PixelGroup<float, 3> {
  Lanes<float, 4> values[3];

  VEK_INLINE static PixelGroup at(const float* from) {
    PixelGroup group;
    separate(from, group.values);
    return group;
  }
  VEK_INLINE static PixelGroup one(const float* from) {
    return {broadcast<4>(loadOne(from)), broadcast<4>(loadOne(from + 1)), broadcast<4>(loadOne(from + 2))};
  }
  VEK_INLINE auto channel(int c) const { return values[c]; }
  VEK_INLINE auto distance(const PixelGroup& centre) const {
    const auto in = [&](int c) { return magnitude(values[c] - centre.values[c]); };
    return in(0) + in(1) + in(2);
  }
};

VEK_INLINE void writeGroup(uint8_t* to, const Lanes<int32_t, 8> (&x)[1]) { store(to, saturateTo<uint8_t>(x[0])); }
VEK_INLINE void writeGroup(uint8_t* to, const Lanes<int32_t, 4> (&x)[3]) {
  // Rounded up, the mean of white pixels may be 256.
  const auto planes = saturateTo<uint8_t>(Lanes<int32_t, 16>{{x[0], x[1]}, {x[2], x[2]}});
  const __m128i bytes =
      _mm_shuffle_epi8((__m128i)planes.v, _mm_setr_epi8(0, 4, 8, 1, 5, 9, 2, 6, 10, 3, 7, 11, -1, -1, -1, -1));
  store(to, Lanes<uint8_t, 8>{(Vector<uint8_t>)bytes});
  store(to + 8, Lanes<uint8_t, 4>{(Vector<uint8_t>)_mm_srli_si128(bytes, 8)});
}
VEK_INLINE void writeGroup(float* to, const Lanes<float, 8> (&x)[1]) { store(to, x[0]); }
VEK_INLINE void writeGroup(float* to, const Lanes<float, 4> (&x)[3]) {
  Lanes<float, 4> pixels[] = {x[0], x[1], x[2]};
  unite(pixels);
  VEK_UNROLL for (int k = 0; k < 3; ++k) store(to + 4 * k, pixels[k]);
}

// --- Weights ----------------------------------------------------------------------------------------------------

// By colour alone.
VEK_INLINE Lanes<float, 8> weightsOf(const Lanes<uint8_t, 8>& distance, const float* table) {
  // Single bytes are taken out of four at a time, which is faster than to widen all.
  const auto four = [=](uint32_t i) {
    return Lanes<float, 4>{{table[i & 0xFF], table[i >> 8 & 0xFF], table[i >> 16 & 0xFF], table[i >> 24]}};
  };
  return {four(_mm_cvtsi128_si32((__m128i)distance.v)), four(_mm_extract_epi32((__m128i)distance.v, 1))};
}
VEK_INLINE Lanes<float, 4> weightsOf(const Lanes<uint32_t, 4>& distance, const float* table) {
  return lookUp(table, bitsAs<int32_t>(distance));
}
template <int N>
VEK_INLINE Lanes<float, N> weightsOf(const Lanes<float, N>& distance, const float* factor) {
  const auto exponent = distance * distance * loadOne(factor);
  const auto counts = bitsAs<float>(exponent > -25.0f);
  return plainExponential(exponent) & counts;
}
// Only a variance below 0 gives exponents that are not plain.
[[gnu::noinline]] inline Lanes<float, 4> anyWeightsOf(const Lanes<float, 4>& distance, const float* factor) {
  const auto exponent = distance * distance * loadOne(factor);
  const auto counts = bitsAs<float>(exponent > -25.0f);
  return exponential(exponent & counts) & counts;
}
inline Lanes<float, 8> anyWeightsOf(const Lanes<float, 8>& distance, const float* factor) {
  return {anyWeightsOf(distance.lo, factor), anyWeightsOf(distance.hi, factor)};
}

// --- Sums -------------------------------------------------------------------------------------------------------

// Of weights, and of pixels that were multiplied by these.
template <int channels, int N>
struct WeightedSum {
  Lanes<float, N> weight;
  Lanes<float, N> value[channels];

  VEK_INLINE friend WeightedSum operator+(WeightedSum a, const WeightedSum& b) {
    a.weight += b.weight;
    VEK_UNROLL for (int c = 0; c < channels; ++c) a.value[c] += b.value[c];
    return a;
  }
  VEK_INLINE friend WeightedSum operator*(float factor, WeightedSum a) {
    a.weight = a.weight * factor;
    VEK_UNROLL for (auto& value : a.value) value = value * factor;
    return a;
  }
};

}  // namespace vek
