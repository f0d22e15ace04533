// Linear resize of bytes, in 16-bit integers.
#pragma once

#include "resize/linear_rows.h"
#include "sampling/between_bytes.h"
#include "sampling/float_rows.h"
#include "sampling/neighbours.h"

namespace vek {

// Filtered rows keep six bits behind the point. In the bands, where one of the two directions does nothing, they are
// whole.

// For the columns that fill a vector: how to bring the two taps of each channel side by side, and the weights. The more
// the image shrinks, the more loads it takes, each from the first tap of its columns on, or at the end of the row.
struct BytePlan {
  // The order serves a byte shuffle and counts from where a load begins; there is one weight for
  // each 16-bit result. With three channels only six of the eight places are used, and the other
  // two keep the weight 0.
  struct Group { __m128i order, weights; };

  // A group makes at most eight 16-bit values, which is one register: 8 x 1, 2 x 3 or 2 x 4.
  template <int Channels>
  static constexpr int columns = Channels == 1 ? 8 : 2;

  // The last load that ends with the taps.
  template <int Channels>
  static int32_t lastLoad(const DstColumns& columns) {
    // In bytes, while the index counts pixels. With a last index of 98 and one channel this is (98
    // + 2) * 1 - 16 = 84: the load reads bytes 84 to 99 and nothing behind the second tap.
    return (columns.index[columns.count - 1] + 2) * Channels - (int32_t)registerSize;
  }

  // The alignment also pads the struct to 16 bytes, so that plan + 1 is an aligned place for the
  // registers of the groups.
  alignas(16) int32_t loads;  // 1, 2, 4 or 8 for each group; the groups follow
};

// False means that nothing was written: the row is shorter than a group, its last load would begin
// before the first tap, or a plan would not pay.
template <int Channels>
bool planBytes(const DstColumns& columns, void* memory) {
  constexpr int size = BytePlan::columns<Channels>;
  const int16_t* const given = static_cast<const int16_t*>(columns.weights);
  const int32_t* const index = columns.index;
  const int32_t lastLoad = BytePlan::lastLoad<Channels>(columns);
  if (columns.count < size || lastLoad < index[0] * Channels) return false;
  int each = size;  // columns for one load
  // The last group is moved back to end with the last column and may repeat columns of the one
  // before. Ten columns of one channel give groups from 0 and from 2.
  const auto groupAt = [&](size_t next) { return index + std::min(next, columns.count - size); };
  for (size_t next = 0; next < columns.count; next += size) {
    const int32_t* const group = groupAt(next);
    // Halves `each` until the taps of a part fit into one load. Indexes 0, 2 to 14 span 14 + 2 =
    // 16 bytes and need one load; 0, 3 to 21 span 23, so two loads take four columns each, of 9 +
    // 2 = 11 bytes. The two taps of a single column fit, which ends the loop.
    for (int k = 0; k < size; k += each)
      while ((group[k + each - 1] - group[k] + 2) * Channels > (int32_t)registerSize) each /= 2;
  }
  if (Channels > 1 && each < size) return false;  // two loads are as fast without
  BytePlan* const plan = static_cast<BytePlan*>(memory);
  plan->loads = size / each;
  auto* to = reinterpret_cast<BytePlan::Group*>(plan + 1);
  for (size_t next = 0; next < columns.count; next += size) {
    const int32_t* const group = groupAt(next);
    uint8_t order[16] = {};
    int16_t weights[8] = {};
    for (int k = 0; k < size * Channels; ++k) {
      // As `each` is a power of two, column & -each is the first column of the part, where its
      // load begins. filterPlannedBytes() has to clamp to the same lastLoad, or the order would
      // count from another byte.
      const int column = k / Channels, start = std::min(group[column & -each] * Channels, lastLoad);
      order[2 * k] = (uint8_t)(group[column] * Channels + k % Channels - start);
      order[2 * k + 1] = (uint8_t)(order[2 * k] + Channels);
      weights[k] = given[group - index + column];
    }
    *to++ = {readRegister(order), readRegister(weights)};
  }
  return true;
}

template <int Channels, int loads>
void filterPlannedBytes(const uint8_t* src, const RowColumns& columns, int16_t* out) {
  constexpr int size = BytePlan::columns<Channels>, each = size / loads;
  const int32_t* const index = columns.index;
  const int32_t lastLoad = BytePlan::lastLoad<Channels>(columns);
  const size_t n = columns.count;
  const auto* group = reinterpret_cast<const BytePlan::Group*>(static_cast<const BytePlan*>(columns.plan) + 1);
  // Each call takes the next group, so the calls have to follow the sequence in which planBytes()
  // wrote them.
  const auto make = [&](size_t i, auto place) __attribute__((always_inline)) {
    const auto part = [&](int k) __attribute__((always_inline)) {
      return _mm_shuffle_epi8(readRegister(src + place(index[i + k * each] * Channels)), group->order);
    };
    const __m128i taps = [&]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
      // All parts are shuffled by the order of the whole group, but only a part's own places come
      // out right, and the blend picks those. For one channel, two loads have the mask 0xF0, and
      // four have 0x0C, 0x30 and 0xC0.
      constexpr int pairs = each * Channels;
      __m128i all = part(0);
      ((all = _mm_blend_epi16(all, part(k + 1), ((1 << pairs) - 1) << (k + 1) * pairs & 0xFF)), ...);
      return all;
    }(std::make_integer_sequence<int, loads - 1>());
    writeRegister(out + i * Channels, betweenBytes<64>(taps, group++->weights));
  };
  size_t i = 0;
  // Indexes must not fall along the row: then no load of the group needs the clamp if its last one
  // does not.
  for (; i + size <= n && index[i + size - each] * Channels <= lastLoad; i += size)
    make(i, [](int32_t place) { return place; });
  // Here loads are clamped and the last group is moved back, both just as in the plan.
  for (; i < n; i += size) make(std::min(i, n - size), [=](int32_t place) { return std::min(place, lastLoad); });
}

// Two pixels whose taps lie in eight bytes each: every channel's two side by side, and its weight in two bytes.
template <int Channels>
struct PixelPair {
  int8_t taps[16] = {}, weights[16] = {};

  // For three channels the taps are 0, 3, 1, 4, 2, 5, then 8, 11, 9, 12, 10, 13 for the second
  // pixel. The last four places stay 0, and what they yield belongs to neither pixel.
  constexpr PixelPair() {
    for (int k = 0, to = 0; k < 2; ++k)
      for (int c = 0; c < Channels; ++c, to += 2) {
        taps[to] = (int8_t)(8 * k + c);
        taps[to + 1] = (int8_t)(taps[to] + Channels);
        weights[to] = (int8_t)(2 * k);
        weights[to + 1] = (int8_t)(2 * k + 1);
      }
  }
};

// The taps of one, and no more memory.
template <int Channels>
VEK_INLINE Lanes<int32_t, 4> loadTaps(const uint8_t* from) {
  const auto four = [=](int k) { return loadOne(reinterpret_cast<const int32_t*>(from + k)); };
  if constexpr (Channels == 1) return {Vector<int32_t>{loadPair(from)}};
  else return {Vector<int32_t>{four(0), Channels == 3 ? loadPair(from + 4) : four(4)}};
}

template <int Channels>
void filterBytes(const void* row, const RowColumns& columns, void* filtered) {
  const uint8_t* const src = static_cast<const uint8_t*>(row);
  int16_t* const out = static_cast<int16_t*>(filtered);
  if (columns.plan) {
    const int loads = static_cast<const BytePlan*>(columns.plan)->loads;
    if (loads == 1) return filterPlannedBytes<Channels, 1>(src, columns, out);
    // With more channels planBytes() keeps only plans of one load.
    if constexpr (Channels == 1) {
      if (loads == 2) return filterPlannedBytes<1, 2>(src, columns, out);
      return (loads == 4 ? filterPlannedBytes<1, 4> : filterPlannedBytes<1, 8>)(src, columns, out);
    }
  }
  static constexpr PixelPair<Channels> order;
  const auto inOrder = [=](auto taps, auto weights) __attribute__((always_inline)) {
    return betweenBytes<64>((__m128i)shuffleBytes(taps, load<16>(order.taps).v).v,
                            (__m128i)shuffleBytes(weights, load<16>(order.weights).v).v);
  };
  const int32_t* const index = columns.index;
  const int16_t* const weights = static_cast<const int16_t*>(columns.weights);
  const auto from = [=](size_t i) { return src + index[i] * Channels; };
  const size_t n = columns.count;
  size_t i = 0;
  if constexpr (Channels > 1) {
    // Eight bytes are just the two taps of four channels, but reach two bytes beyond those of
    // three. An index smaller by one makes up for that and leaves the last column to the loop of
    // single pixels.
    const int32_t last = index[n - 1] - (Channels == 3);  // with eight bytes
    const auto eight = [=](size_t i) { return reinterpret_cast<const float*>(from(i)); };
    for (; i + 2 <= n && index[i + 1] <= last; i += 2) {
      const Lanes<float, 4> taps = {loadPairs(eight(i), eight(i + 1))};
      writeRegister(out + i * Channels, inOrder(taps, load<2>(weights + i)));
    }
  }
  // Each store writes four values. For one channel that is three beyond the last pixel, the slack
  // that byteRows asks for.
  for (; i < n; ++i) {
    const __m128i pixel = inOrder(loadTaps<Channels>(from(i)), broadcast<8>(weights[i]));
    store(out + i * Channels, Lanes<int16_t, 4>{(Vector<int16_t>)pixel});
  }
}

// One weight holds for the whole row. Both rows must come from filterBytes(), as those of the
// bands have another scale.
inline void combineBytes(const void* first, const void* second, const void* weights, size_t elements, void* dst) {
  const int16_t weight = *static_cast<const int16_t*>(weights);
  const auto *const above = static_cast<const int16_t*>(first), *const below = static_cast<const int16_t*>(second);
  storeRow<int16_t>(static_cast<uint8_t*>(dst), elements, [=](size_t i) {
    return betweenRows(load<8>(above + i), load<8>(below + i), weight);
  });
}

// Four pairs of whole numbers. Rounded to the nearest, halves up and those just below a half up to an even number.
VEK_INLINE __m128i betweenWhole(__m128i pairs, int16_t weight) {
  // Weights are negative parts of 32768: -16384 gives w = 8192, one half, and -32768 leaves only
  // the second of each pair. The lower half of a 32-bit lane weighs the first, the upper half the
  // second.
  const int32_t w = weight / -2;
  const __m128i sum = _mm_madd_epi16(pairs, _mm_set1_epi32(w << 16 | (16384 - w)));
  // Bit 14 is the lowest bit of the whole part. 11 + 8191/16384 is odd there, gets 8192 + 1 and
  // becomes 12; 10 + 8191/16384 gets 8192 and stays 10; 10.5 becomes 11.
  const __m128i isOdd = _mm_and_si128(_mm_srli_epi32(sum, 14), _mm_set1_epi32(1));
  const __m128i rounded = _mm_srai_epi32(_mm_add_epi32(_mm_add_epi32(sum, isOdd), _mm_set1_epi32(8192)), 14);
  return _mm_packs_epi32(rounded, rounded);
}

template <int Channels>
void filterByteBand(const void* row, const RowColumns& columns, void* filtered) {
  const uint8_t* const src = static_cast<const uint8_t*>(row);
  int16_t* const out = static_cast<int16_t*>(filtered);
  for (size_t i = 0; i < columns.count; ++i) {
    const auto pixel = [&](int32_t tap) {
      // Both taps are clamped separately, so a column beyond an edge takes the edge pixel twice.
      const uint8_t* const from = src + std::clamp(tap, columns.firstTap, columns.lastTap) * Channels;
      int32_t bytes = 0;
      for (int c = 0; c < Channels; ++c) bytes |= from[c] << 8 * c;
      return _mm_cvtsi32_si128(bytes);
    };
    const int32_t tap = columns.index[i];
    const __m128i taps = _mm_cvtepu8_epi16(_mm_unpacklo_epi8(pixel(tap), pixel(tap + 1)));
    // Four values are written whatever the channels. The next pixel overwrites the surplus, and
    // the slack takes that of the last.
    _mm_storel_epi64((__m128i*)(out + i * Channels),
                     betweenWhole(taps, static_cast<const int16_t*>(columns.weights)[i]));
  }
}

inline void combineByteBand(const void* first, const void* second, const void* weights, size_t elements, void* dst) {
  const auto *const above = static_cast<const int16_t*>(first), *const below = static_cast<const int16_t*>(second);
  const int16_t weight = *static_cast<const int16_t*>(weights);
  uint8_t* const out = static_cast<uint8_t*>(dst);
  for (size_t i = 0; i < elements; i += 4) {
    const __m128i a = _mm_loadl_epi64((const __m128i*)(above + i)), b = _mm_loadl_epi64((const __m128i*)(below + i));
    const __m128i whole = betweenWhole(_mm_unpacklo_epi16(a, b), weight);
    uint32_t bytes = (uint32_t)_mm_cvtsi128_si32(_mm_packus_epi16(whole, whole));
    // The loads may run into the slack of the filtered rows, but the destination has none: of six
    // elements, the second round writes only two bytes.
    if (i + 4 <= elements) std::memcpy(out + i, &bytes, 4);
    else for (size_t k = i; k < elements; ++k, bytes >>= 8) out[k] = (uint8_t)bytes;
  }
}

// The filter and the combine of a pair belong together, since inner rows hold 64ths and those of
// the bands whole numbers.
template <class Layout>
inline constexpr RowMethod byteRows = {
    .channels = Layout::channels,
    .elementSize = 1,
    .filteredSize = 2,
    .weightSize = 2,
    .filteredSlack = 3,
    .inner = {.filter = filterBytes<Layout::channels>, .combine = combineBytes, .plan = planBytes<Layout::channels>},
    .bands = {.filter = filterByteBand<Layout::channels>, .combine = combineByteBand},
    .clamps = true,
};

}  // namespace vek
