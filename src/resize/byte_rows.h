// Linear resize of bytes, in 16-bit integers.
#pragma once

#include "sampling/between_bytes.h"
#include "sampling/float_rows.h"

namespace vek {

// Filtered rows keep six bits behind the point. In the bands, where one of the two directions does nothing, they are
// whole.

// For the columns that fill a vector: how to bring the two taps of each channel side by side, from a load at the first
// column's first tap, or at the end of the row, and the weights.
struct BytePlan {
  __m128i order, weights;

  template <int Channels>
  static constexpr size_t columns = Channels == 1 ? 8 : 2;

  // The last load that ends with the taps.
  template <int Channels>
  static int32_t lastLoad(const DstColumns& columns) {
    return (columns.index[columns.count - 1] + 2) * Channels - (int32_t)sizeof(__m128i);
  }
};

template <int Channels>
bool planBytes(const DstColumns& columns, void* plan) {
  constexpr size_t group = BytePlan::columns<Channels>;
  const int16_t* const given = static_cast<const int16_t*>(columns.weights);
  const int32_t lastLoad = BytePlan::lastLoad<Channels>(columns);
  if (columns.count < group || lastLoad < columns.index[0] * Channels) return false;
  BytePlan* to = static_cast<BytePlan*>(plan);
  for (size_t next = 0; next < columns.count; next += group) {
    const size_t i = std::min(next, columns.count - group);
    const int32_t span = columns.index[i + group - 1] - columns.index[i];
    if (span < 0 || (span + 2) * Channels > (int32_t)sizeof(__m128i)) return false;
    const int32_t start = std::min(columns.index[i] * Channels, lastLoad);
    uint8_t order[16] = {};
    int16_t weights[8] = {};
    for (size_t k = 0; k < group * Channels; ++k) {
      const int column = (int)k / Channels;
      order[2 * k] = (uint8_t)(columns.index[i + column] * Channels + (int)k % Channels - start);
      order[2 * k + 1] = (uint8_t)(order[2 * k] + Channels);
      weights[k] = given[i + column];
    }
    *to++ = {readRegister(order), readRegister(weights)};
  }
  return true;
}

template <int Channels>
void filterBytes(const void* row, const DstColumns& columns, void* filtered) {
  constexpr size_t group = BytePlan::columns<Channels>;
  const uint8_t* const src = static_cast<const uint8_t*>(row);
  const int32_t* const index = columns.index;
  const size_t n = columns.count;
  int16_t* const out = static_cast<int16_t*>(filtered);
  if (const BytePlan* plan = static_cast<const BytePlan*>(columns.plan)) {
    const int32_t lastLoad = BytePlan::lastLoad<Channels>(columns);
    const auto make = [=](int32_t load, size_t i, const BytePlan& plan) __attribute__((always_inline)) {
      const __m128i taps = _mm_shuffle_epi8(readRegister(src + load), plan.order);
      writeRegister(out + i * Channels, betweenBytes<64>(taps, plan.weights));
    };
    size_t i = 0;
    for (; i + group <= n && index[i] * Channels <= lastLoad; i += group) make(index[i] * Channels, i, *plan++);
    for (; i < n; i += group) {
      const size_t last = std::min(i, n - group);
      make(std::min(index[last] * Channels, lastLoad), last, *plan++);
    }
    return;
  }
  constexpr char c = Channels;
  const __m128i order = _mm_setr_epi8(0, c, 1, c + 1, 2, c + 2, 3, c + 3, 0, 0, 0, 0, 0, 0, 0, 0);
  for (size_t i = 0; i < n; ++i) {
    const __m128i taps = _mm_loadl_epi64((const __m128i*)(src + index[i] * Channels));
    const __m128i weight = _mm_set1_epi16(static_cast<const int16_t*>(columns.weights)[i]);
    _mm_storel_epi64((__m128i*)(out + i * Channels), betweenBytes<64>(_mm_shuffle_epi8(taps, order), weight));
  }
}

inline void combineBytes(const FilteredRows& rows, const void* weights, size_t elements, void* dst) {
  const int16_t weight = *static_cast<const int16_t*>(weights);
  const auto* const above = static_cast<const int16_t*>(rows[0]);
  const auto* const below = static_cast<const int16_t*>(rows[1]);
  storeRow<uint8_t, int16_t>(static_cast<uint8_t*>(dst), elements, [=](size_t i) {
    return betweenRows(loadAligned<8>(above + i), loadAligned<8>(below + i), weight);
  });
}

// Four pairs of whole numbers. Rounded to the nearest, halves up and those just below a half up to an even number.
VEK_INLINE __m128i betweenWhole(__m128i pairs, int16_t weight) {
  const int32_t w = weight / -2;
  const __m128i sum = _mm_madd_epi16(pairs, _mm_set1_epi32(w << 16 | (16384 - w)));
  const __m128i isOdd = _mm_and_si128(_mm_srli_epi32(sum, 14), _mm_set1_epi32(1));
  const __m128i rounded = _mm_srai_epi32(_mm_add_epi32(_mm_add_epi32(sum, isOdd), _mm_set1_epi32(8192)), 14);
  return _mm_packs_epi32(rounded, rounded);
}

template <int Channels>
void filterByteBand(const void* row, const DstColumns& columns, void* filtered) {
  const uint8_t* const src = static_cast<const uint8_t*>(row);
  int16_t* const out = static_cast<int16_t*>(filtered);
  for (size_t i = 0; i < columns.count; ++i) {
    const auto pixel = [&](int32_t tap) {
      const uint8_t* const from = src + std::clamp(tap, columns.firstTap, columns.lastTap) * Channels;
      int32_t bytes = 0;
      for (int c = 0; c < Channels; ++c) bytes |= from[c] << 8 * c;
      return _mm_cvtsi32_si128(bytes);
    };
    const int32_t tap = columns.index[i];
    const __m128i taps = _mm_cvtepu8_epi16(_mm_unpacklo_epi8(pixel(tap), pixel(tap + 1)));
    _mm_storel_epi64((__m128i*)(out + i * Channels),
                     betweenWhole(taps, static_cast<const int16_t*>(columns.weights)[i]));
  }
}

inline void combineByteBand(const FilteredRows& rows, const void* weights, size_t elements, void* dst) {
  const int16_t* const above = static_cast<const int16_t*>(rows[0]);
  const int16_t* const below = static_cast<const int16_t*>(rows[1]);
  const int16_t weight = *static_cast<const int16_t*>(weights);
  uint8_t* const out = static_cast<uint8_t*>(dst);
  for (size_t i = 0; i < elements; i += 4) {
    const __m128i a = _mm_loadl_epi64((const __m128i*)(above + i)), b = _mm_loadl_epi64((const __m128i*)(below + i));
    const __m128i whole = betweenWhole(_mm_unpacklo_epi16(a, b), weight);
    uint32_t bytes = (uint32_t)_mm_cvtsi128_si32(_mm_packus_epi16(whole, whole));
    if (i + 4 <= elements) std::memcpy(out + i, &bytes, 4);
    else for (size_t k = i; k < elements; ++k, bytes >>= 8) out[k] = (uint8_t)bytes;
  }
}

template <class Layout>
inline constexpr TileMethod byteRows = {
    .x = {2, 2},
    .y = {2, 2},
    .channels = Layout::channels,
    .elementSize = 1,
    .stagedSize = 1,
    .filteredSize = 2,
    .filteredSlack = 3,
    .readsSource = true,
    .stage = stageRow<uint8_t, uint8_t>,
    .inner = {.filter = filterBytes<Layout::channels>, .combine = combineBytes, .plan = planBytes<Layout::channels>},
    .bands = {.filter = filterByteBand<Layout::channels>, .combine = combineByteBand, .clamps = true},
};

}  // namespace vek
