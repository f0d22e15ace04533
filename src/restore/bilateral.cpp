// The bilateral filter. A few pixels of a row at a time: their distances in colour from a neighbour become weights, and
// the weighted neighbours are added up in an order that depends on the radius.
#include "vek/bilateral.h"

#include <algorithm>
#include <cmath>

#include "frame/bordered_rows.h"
#include "frame/exports.h"
#include "frame/lanes.h"
#include "frame/spec.h"
#include "restore/exponential.h"

namespace vek {

namespace {

// --- The spec ---------------------------------------------------------------------------------------------------

// Lies at the first multiple of 8 beyond the caller's address, where a byte tells the distance. Its tables follow.
struct BilateralHeader {
  uint32_t tag;
  VekBilateralKind kind;
  VekNormKind distance;
  VekElementType type;
  int32_t channels, radius;
  float intensityVariance, spatialVariance;
};
constexpr uint32_t bilateralTag = 0x4B61738D;

const uint8_t* headerOf(const VekBilateralSpec* spec) {
  const auto* const start = reinterpret_cast<const uint8_t*>(spec);
  return start + *start;
}

// For 8u, weights by difference in colour come first; for 32f, the factor of their exponents. Spatial weights follow.
constexpr int32_t intensityEntries(VekElementType type, int32_t channels) {
  return type == vekElement8u ? 256 * channels : 1;
}

// f(y, reach) for each row of a disc: its pixels go from -reach to reach.
template <class F>
VEK_INLINE void forEachRowOfDisc(int32_t radius, F f) {
  int32_t reach = 0;
  for (int32_t y = -radius; y <= radius; ++y) {
    const int32_t square = radius * radius - y * y;
    while ((reach + 1) * (reach + 1) <= square) ++reach;
    while (reach * reach > square) --reach;
    f(y, reach);
  }
}

struct BilateralSizes {
  int64_t spec, buffer;

  BilateralSizes(VekImageSize roi, int32_t radius, VekElementType type, int32_t channels) {
    constexpr int32_t largestRadius = 13200;  // beyond it no spec has a size that can be told
    const int64_t r = std::min(radius, largestRadius), w = roi.width, h = roi.height;
    int64_t spatialEntries = r == 1 ? 1 : r == 2 ? 3 : 0;
    if (r > 2) forEachRowOfDisc((int32_t)r, [&](int32_t, int32_t reach) { spatialEntries += 2 * reach + 1; });
    spec = 8 + (int64_t)sizeof(BilateralHeader) + 4 * (intensityEntries(type, channels) + spatialEntries);

    // More than the rows under the disc, which are all that is kept there.
    const int64_t pixel = channels * (type == vekElement8u ? 1 : 4);
    buffer = type == vekElement32f && r < 3 ? (8 * w + 70) / 64 * 64 : 0;
    if (2 * r + 1 > w || 2 * r + 1 > h) buffer += padded(pixel * (w + 2 * r) * (h + 2 * r), 32);
    else buffer += padded(3 * r * pixel * (std::max(w, h) + 2 * r), 32) + 2 * padded(w * r * pixel, 32) +
                   2 * padded(h * r * pixel, 32);
  }
  bool areReportable() const { return isReportable(spec) && isReportable(buffer); }
};

float weightOf(float exponent) { return exponent > -25 ? (float)std::exp((double)exponent) : 0; }

// From the first weight that is next to nothing on, there are none.
void endWeights(float* weights, int32_t count) {
  float* const end = weights + count;
  std::fill(std::find_if(weights, end, [](float weight) { return weight < 1e-10f; }), end, 0.0f);
}

void fillSpatialWeights(float* to, int32_t radius, float factor, bool byGroups) {
  const auto add = [&](int32_t x, int32_t y) { *to++ = weightOf((float)(x * x + y * y) * factor); };
  if (radius <= 2) {
    if (radius == 2) add(2, 0), add(1, 1);
    add(1, 0);
  } else if (byGroups) {
    for (int32_t x = radius; x > 0; --x) *to++ = weightOf(factor * (float)x * (float)x);
    forEachRowOfDisc(radius, [&](int32_t y, int32_t reach) {
      if (-radius < y && y < 0)
        for (int32_t x = reach; x > 0; --x) add(x, y);
    });
  } else {
    forEachRowOfDisc(radius, [&](int32_t y, int32_t reach) {
      for (int32_t x = -reach; x <= reach; ++x) add(x, y);
    });
  }
}

// --- Pixels side by side ----------------------------------------------------------------------------------------

// So many pixels at a time; as many as fit the registers with their sums.
template <class T, int channels>
inline constexpr int groupOf = channels == 1 ? 8 : 4;

// Each kind of pixels has
//   Group(from), one(from)   groupOf pixels from memory, or so many times the same one
//   channel(c)               as floats
//   distance(centre)         sums of the channels' differences, as the table of weights or the exponents take them
template <class T, int channels>
struct Group;

template <>
struct Group<uint8_t, 1> {
  Lanes<uint8_t, 8> bytes;

  VEK_INLINE static Group at(const uint8_t* from) { return {load<8>(from)}; }
  VEK_INLINE static Group one(const uint8_t* from) { return {broadcast<8>(*from)}; }
  VEK_INLINE auto channel(int) const { return toFloat(bytes); }
  VEK_INLINE auto distance(const Group& centre) const {
    return subSaturated(bytes, centre.bytes) | subSaturated(centre.bytes, bytes);
  }
};

template <>
struct Group<uint8_t, 3> {
  Lanes<uint32_t, 4> pixels;  // the fourth byte is 0

  VEK_INLINE static Group at(const uint8_t* from) {
    const __m128i bytes = _mm_unpacklo_epi64((__m128i)load<8>(from).v, (__m128i)load<4>(from + 8).v);
    const __m128i order = _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1);
    return {(Vector<uint32_t>)_mm_shuffle_epi8(bytes, order)};
  }
  VEK_INLINE static Group one(const uint8_t* from) {
    return {broadcast<4>((uint32_t)(from[0] | from[1] << 8 | from[2] << 16))};
  }
  VEK_INLINE auto channel(int c) const { return toFloat(bitsAs<int32_t>(pixels >> 8 * c & 0xFF)); }
  VEK_INLINE auto distance(const Group& centre) const {
    const auto a = (__m128i)pixels.v, b = (__m128i)centre.pixels.v;
    const __m128i differences = _mm_or_si128(_mm_subs_epu8(a, b), _mm_subs_epu8(b, a));
    const __m128i pairs = _mm_maddubs_epi16(differences, _mm_set1_epi8(1));
    return Lanes<uint32_t, 4>{(Vector<uint32_t>)_mm_madd_epi16(pairs, _mm_set1_epi16(1))};
  }
};

template <>
struct Group<float, 1> {
  Lanes<float, 8> value;

  VEK_INLINE static Group at(const float* from) { return {load<8>(from)}; }
  VEK_INLINE static Group one(const float* from) { return {broadcast<8>(loadOne(from))}; }
  VEK_INLINE auto channel(int) const { return value; }
  VEK_INLINE auto distance(const Group& centre) const { return value - centre.value; }  // of either sign
};

template <>
struct Group<float, 3> {
  Lanes<float, 4> values[3];

  VEK_INLINE static Group at(const float* from) {
    const __m128 a = load<4>(from).v, b = load<4>(from + 4).v, c = load<4>(from + 8).v;
    const __m128 ab = _mm_shuffle_ps(a, b, _MM_SHUFFLE(1, 0, 2, 1));  // channels 1 and 2 of pixel 0, then of pixel 1
    const __m128 bc = _mm_shuffle_ps(b, c, _MM_SHUFFLE(2, 1, 3, 2));  // channels 0 and 1 of pixel 2, then of pixel 3
    return {{{_mm_shuffle_ps(a, bc, _MM_SHUFFLE(2, 0, 3, 0))},
             {_mm_shuffle_ps(ab, bc, _MM_SHUFFLE(3, 1, 2, 0))},
             {_mm_shuffle_ps(ab, c, _MM_SHUFFLE(3, 0, 3, 1))}}};
  }
  VEK_INLINE static Group one(const float* from) {
    return {broadcast<4>(loadOne(from)), broadcast<4>(loadOne(from + 1)), broadcast<4>(loadOne(from + 2))};
  }
  VEK_INLINE auto channel(int c) const { return values[c]; }
  VEK_INLINE auto distance(const Group& centre) const {
    const auto in = [&](int c) { return magnitude(values[c] - centre.values[c]); };
    return in(0) + in(1) + in(2);
  }
};

VEK_INLINE void writeGroup(uint8_t* to, const Lanes<int32_t, 8> (&x)[1]) { store(to, saturateTo<uint8_t>(x[0])); }
VEK_INLINE void writeGroup(uint8_t* to, const Lanes<int32_t, 4> (&x)[3]) {
  const auto pixels = (__m128i)(x[0] | x[1] << 8 | x[2] << 16).v;
  const __m128i bytes = _mm_shuffle_epi8(pixels, _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1));
  store(to, Lanes<uint8_t, 8>{(Vector<uint8_t>)bytes});
  store(to + 8, Lanes<uint8_t, 4>{(Vector<uint8_t>)_mm_srli_si128(bytes, 8)});
}
VEK_INLINE void writeGroup(float* to, const Lanes<float, 8> (&x)[1]) { store(to, x[0]); }
VEK_INLINE void writeGroup(float* to, const Lanes<float, 4> (&x)[3]) {
  const __m128 a = x[0].v, b = x[1].v, c = x[2].v;
  const __m128 low = _mm_unpacklo_ps(a, b), high = _mm_unpackhi_ps(a, b);  // a0 b0 a1 b1, a2 b2 a3 b3
  const __m128 c0a1 = _mm_shuffle_ps(c, a, _MM_SHUFFLE(1, 1, 0, 0));
  const __m128 b1c1 = _mm_shuffle_ps(b, c, _MM_SHUFFLE(1, 1, 1, 1));
  const __m128 c2a3 = _mm_shuffle_ps(c, a, _MM_SHUFFLE(3, 3, 2, 2));
  const __m128 b3c3 = _mm_shuffle_ps(b, c, _MM_SHUFFLE(3, 3, 3, 3));
  store(to, Lanes<float, 4>{_mm_shuffle_ps(low, c0a1, _MM_SHUFFLE(2, 0, 1, 0))});
  store(to + 4, Lanes<float, 4>{_mm_shuffle_ps(b1c1, high, _MM_SHUFFLE(1, 0, 2, 0))});
  store(to + 8, Lanes<float, 4>{_mm_shuffle_ps(c2a3, b3c3, _MM_SHUFFLE(2, 0, 2, 0))});
}

// --- Weights ----------------------------------------------------------------------------------------------------

VEK_INLINE Lanes<float, 4> lookUp(const float* table, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  const auto at = [=](uint32_t i) { return _mm_load_ss(table + i); };
  return {_mm_insert_ps(_mm_insert_ps(_mm_insert_ps(at(a), at(b), 0x10), at(c), 0x20), at(d), 0x30)};
}

// By colour alone.
VEK_INLINE Lanes<float, 8> weightsOf(const Lanes<uint8_t, 8>& distance, const float* table) {
  const auto four = [=](uint32_t i) { return lookUp(table, i & 0xFF, i >> 8 & 0xFF, i >> 16 & 0xFF, i >> 24); };
  return {four(_mm_cvtsi128_si32((__m128i)distance.v)), four(_mm_extract_epi32((__m128i)distance.v, 1))};
}
VEK_INLINE Lanes<float, 4> weightsOf(const Lanes<uint32_t, 4>& distance, const float* table) {
  const auto i = (__m128i)distance.v;
  return lookUp(table, _mm_cvtsi128_si32(i), _mm_extract_epi32(i, 1), _mm_extract_epi32(i, 2), _mm_extract_epi32(i, 3));
}
template <int N>
VEK_INLINE Lanes<float, N> weightsOf(const Lanes<float, N>& distance, const float* factor) {
  const auto exponent = distance * distance * loadOne(factor);
  const auto counts = bitsAs<float>(exponent > -25.0f);
  return plainExponential(exponent) & counts;
}
// Only a variance below 0 gives exponents that are not plain.
[[gnu::noinline]] Lanes<float, 4> anyWeightsOf(const Lanes<float, 4>& distance, const float* factor) {
  const auto exponent = distance * distance * loadOne(factor);
  const auto counts = bitsAs<float>(exponent > -25.0f);
  return exponential(exponent & counts) & counts;
}
inline Lanes<float, 8> anyWeightsOf(const Lanes<float, 8>& distance, const float* factor) {
  return {anyWeightsOf(distance.lo, factor), anyWeightsOf(distance.hi, factor)};
}

// --- Sums of weighted pixels ------------------------------------------------------------------------------------

template <int channels, int N>
struct Sums {
  Lanes<float, N> weight;
  Lanes<float, N> value[channels];

  VEK_INLINE friend Sums operator+(Sums a, const Sums& b) {
    a.weight += b.weight;
    VEK_UNROLL for (int c = 0; c < channels; ++c) a.value[c] += b.value[c];
    return a;
  }
  VEK_INLINE friend Sums operator*(float factor, Sums a) {
    a.weight = a.weight * factor;
    VEK_UNROLL for (auto& value : a.value) value = value * factor;
    return a;
  }
};

// What is around a group of pixels in a row. `One` reads a single pixel in their place: for narrow images, and for floats
// with a variance below 0.
template <class T, int channels, bool One>
struct Surroundings {
  static constexpr int N = groupOf<T, channels>;
  using Pixels = Group<T, channels>;
  using Sum = Sums<channels, N>;

  static constexpr int32_t farthest = 8;  // rows that are looked up once and not for each group

  BorderedRows<T>& rows;
  int32_t y, radius;
  const float *intensity, *spatial;
  const T* near[2 * farthest + 1];
  ptrdiff_t start = 0;
  Pixels centre = {};

  Surroundings(BorderedRows<T>& rows, int32_t y, int32_t radius, const float* tables)
      : rows(rows), y(y), radius(radius), intensity(tables),
        spatial(tables + intensityEntries(sizeof(T) == 1 ? vekElement8u : vekElement32f, channels)) {
    const int32_t reach = std::min(radius, farthest);
    for (int32_t i = -reach; i <= reach; ++i) near[farthest + i] = rows[y + i];
  }

  VEK_INLINE const T* row(int32_t dy) const {
    if (radius > farthest) [[unlikely]] return rows[y + dy];
    return near[farthest + dy];
  }
  VEK_INLINE void moveTo(int32_t x) {
    start = (ptrdiff_t)x * channels;
    centre = read(near[farthest], 0);
  }
  VEK_INLINE Pixels read(const T* row, int32_t x) const {
    const T* const from = row + start + (ptrdiff_t)x * channels;
    return One ? Pixels::one(from) : Pixels::at(from);
  }

  VEK_INLINE auto weightOf(const Pixels& pixels) const {
    if constexpr (One && std::is_same_v<T, float>) return anyWeightsOf(pixels.distance(centre), intensity);
    else return weightsOf(pixels.distance(centre), intensity);
  }
  VEK_INLINE static Sum weighted(const Lanes<float, N>& weight, const Pixels& pixels) {
    Sum sum = {weight, {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) sum.value[c] = weight * pixels.channel(c);
    return sum;
  }
  VEK_INLINE Sum itself() const {
    Sum sum = {broadcast<N>(1.0f), {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) sum.value[c] = centre.channel(c);
    return sum;
  }
  // A neighbour weighted by its colour.
  VEK_INLINE Sum at(int x, int y) const {
    const auto pixels = read(near[farthest + y], x);
    return weighted(weightOf(pixels), pixels);
  }
  // The same by distance, too, in a disc of radius 2.
  VEK_INLINE Sum near2(int x, int y) const {
    const auto pixels = read(near[farthest + y], x);
    const int square = x * x + y * y;
    return weighted(weightOf(pixels) * loadOne(spatial + (square == 4 ? 0 : square == 2 ? 1 : 2)), pixels);
  }

  VEK_INLINE Sum disc() const {
    Sum sum = {};
    const float* weight = spatial;
    forEachRowOfDisc(radius, [&](int32_t dy, int32_t reach) {
      const T* const from = row(dy);
      for (int32_t x = -reach; x <= reach; ++x) {
        const auto pixels = read(from, x);
        sum = sum + weighted(weightOf(pixels) * loadOne(weight++), pixels);
      }
    });
    return sum;
  }
};

// Bytes round to even halves but at the sides and in small images, where halves go up and sums have another order.
enum class Place { inner, side };

// `radius` is 3 for all from there on.
template <int radius, Place place, class T, int channels, bool One>
VEK_INLINE auto sumAround(const Surroundings<T, channels, One>& s) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  const auto itself = s.itself();
  if constexpr (radius > 2) {
    return s.disc();
  } else if constexpr (radius == 1) {
    if constexpr (isFloat) {
      return loadOne(s.spatial) * (s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1)) + itself;
    } else if constexpr (place == Place::inner) {
      if constexpr (channels == 1) return s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1) + itself;
      else return s.at(-1, 0) + s.at(0, -1) + s.at(0, 1) + s.at(1, 0) + itself;
    } else if constexpr (channels == 1) {
      return itself + s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1);
    } else {
      const auto up = s.at(0, -1), left = s.at(-1, 0), right = s.at(1, 0), down = s.at(0, 1);
      auto sum = up + left + itself + right + down;
      sum.weight = up.weight + itself.weight + left.weight + right.weight + down.weight;
      return sum;
    }
  } else if constexpr (isFloat || (channels == 3 && place == Place::inner)) {
    // Ring by ring.
    const auto far = isFloat ? s.at(-2, 0) + s.at(2, 0) + s.at(0, -2) + s.at(0, 2)
                             : s.at(0, -2) + s.at(-2, 0) + s.at(2, 0) + s.at(0, 2);
    const auto next = isFloat ? s.at(0, -1) + s.at(-1, 0) + s.at(1, 0) + s.at(0, 1)
                              : s.at(-1, 0) + s.at(1, 0) + s.at(0, -1) + s.at(0, 1);
    const auto diagonal = s.at(-1, -1) + s.at(1, -1) + s.at(-1, 1) + s.at(1, 1);
    return loadOne(s.spatial) * far + loadOne(s.spatial + 2) * next + loadOne(s.spatial + 1) * diagonal + itself;
  } else if constexpr (place == Place::inner) {
    return s.near2(0, -2) + s.near2(-1, -1) + s.near2(0, -1) + s.near2(1, -1) + s.near2(-2, 0) + s.near2(-1, 0) +
           s.near2(1, 0) + s.near2(2, 0) + s.near2(-1, 1) + s.near2(0, 1) + s.near2(1, 1) + s.near2(0, 2) + itself;
  } else {
    return s.near2(0, -2) + s.near2(-2, 0) + s.near2(2, 0) + s.near2(0, 2) + s.near2(-1, -1) + s.near2(1, -1) +
           s.near2(-1, 1) + s.near2(1, 1) + itself + s.near2(0, -1) + s.near2(-1, 0) + s.near2(1, 0) + s.near2(0, 1);
  }
}

// Floats of three channels, for any radius: four neighbours at the same distance share a spatial weight and are added up
// first; the weights of the first of each four are added up alone, as are those of the others.
template <bool One>
VEK_INLINE Sums<3, 4> sumGroups(const Surroundings<float, 3, One>& s) {
  struct Neighbour {
    int32_t x, y;
  };
  const int32_t r = s.radius;
  Lanes<float, 4> weight[4] = {}, value[3];
  for (auto& v : value) v = broadcast<4>(-0.0f);
  const auto add = [&](const Neighbour (&group)[4], float spatial) {
    Sums<3, 4> sum[4];
    VEK_UNROLL for (int i = 0; i < 4; ++i) {
      const auto pixels = s.read(s.row(group[i].y), group[i].x);
      sum[i] = s.weighted(s.weightOf(pixels) * spatial, pixels);
      weight[i] += sum[i].weight;
    }
    VEK_UNROLL for (int c = 0; c < 3; ++c)
      value[c] += (sum[0].value[c] + sum[1].value[c]) + (sum[2].value[c] + sum[3].value[c]);
  };

  const float* next = s.spatial;
  for (int32_t d = r; d > 0; --d) {
    // Small discs have the neighbours above further back, and the weights of the nearest last.
    const Neighbour above = {0, -d}, left = {-d, 0}, right = {d, 0};
    const bool isSmall = r < 3;
    add({isSmall ? left : above, isSmall ? right : left, isSmall ? above : right, {0, d}},
        loadOne(isSmall && d < r ? s.spatial + 2 : next));
    if (!isSmall || d == r) ++next;
  }
  forEachRowOfDisc(r, [&](int32_t y, int32_t reach) {
    if (-r < y && y < 0)
      for (int32_t x = reach; x > 0; --x) add({{-x, y}, {x, y}, {-x, -y}, {x, -y}}, loadOne(next++));
  });

  Sums<3, 4> sum = {((weight[0] + weight[1]) + (weight[2] + weight[3])) + 1.0f, {}};
  VEK_UNROLL for (int c = 0; c < 3; ++c) sum.value[c] = s.centre.channel(c) + value[c];
  return sum;
}

// --- Rows -------------------------------------------------------------------------------------------------------

template <class T>
struct Row {
  BorderedRows<T>& source;
  T* dst;
  int32_t y, width, radius;
  const float* tables;
};

// Pixels from `first` to `end`. One at a time for the reasons given above.
template <int radius, Place place, int channels, bool One, class T>
[[gnu::noinline, gnu::flatten]] void filterPixels(const Row<T>& row, int32_t first, int32_t end) {
  constexpr int N = groupOf<T, channels>, step = One ? 1 : N;
  Surroundings<T, channels, One> s(row.source, row.y, row.radius, row.tables);
  for (int32_t x = first; x < end; x += step) {
    const int32_t start = std::min(x, row.width - step), count = std::min(step, end - x);
    s.moveTo(start);
    Lanes<std::conditional_t<std::is_same_v<T, float>, float, int32_t>, N> result[channels];
    if constexpr (std::is_same_v<T, float> && channels == 3) {
      const auto sum = sumGroups(s);
      const auto inverse = broadcast<N>(1.0f) / sum.weight;
      VEK_UNROLL for (int c = 0; c < channels; ++c) result[c] = sum.value[c] * inverse;
    } else {
      const auto sum = sumAround<radius, place>(s);
      VEK_UNROLL for (int c = 0; c < channels; ++c) {
        auto mean = sum.value[c] / sum.weight;
        // Variances of 0 leave not even the pixel itself a weight.
        if constexpr (radius > 2) mean = select(sum.weight == 0.0f, s.centre.channel(c), mean);
        if constexpr (std::is_same_v<T, float>) result[c] = mean;
        else if constexpr (place == Place::inner) result[c] = roundToInt(mean);
        else result[c] = truncateToInt(mean + 0.5f);
      }
    }

    T* const to = row.dst + (ptrdiff_t)x * channels;
    if (start == x && count == N) {
      writeGroup(to, result);
    } else {
      T group[N * channels];
      writeGroup(group, result);
      std::memcpy((void*)to, group + (x - start) * channels, count * channels * sizeof(T));
    }
  }
}

template <class T>
using PixelFilter = void (*)(const Row<T>& row, int32_t first, int32_t end);

template <Place place, int channels, bool One, class T>
PixelFilter<T> filterFor(int32_t radius) {
  if constexpr (std::is_same_v<T, float> && channels == 3) return filterPixels<0, place, channels, One, T>;
  else return radius == 1   ? filterPixels<1, place, channels, One, T>
              : radius == 2 ? filterPixels<2, place, channels, One, T>
                            : filterPixels<3, place, channels, One, T>;
}

template <int channels>
void filterRows(Row<float> row, Image<float> dst, VekImageSize roi, VekBorderMode) {
  const bool one = roi.width < groupOf<float, channels> || loadOne(row.tables) > 0;
  const auto filter = one ? filterFor<Place::inner, channels, true, float>(row.radius)
                          : filterFor<Place::inner, channels, false, float>(row.radius);
  for (; row.y < roi.height; ++row.y) {
    row.dst = dst.row(row.y);
    filter(row, 0, roi.width);
  }
}

template <int channels>
void filterRows(Row<uint8_t> row, Image<uint8_t> dst, VekImageSize roi, VekBorderMode mode) {
  const int32_t r = row.radius;
  const bool inMemory = isAllInMemory(mode);
  const bool isSmall = roi.width < 16 || (!inMemory && 2 * r + 1 > std::min(roi.width, roi.height));
  const auto filter = filterFor<Place::inner, channels, false, uint8_t>(r);
  const auto filterSide = roi.width < groupOf<uint8_t, channels> ? filterFor<Place::side, channels, true, uint8_t>(r)
                                                                 : filterFor<Place::side, channels, false, uint8_t>(r);
  // A side whose border is made takes the pixels that see it, but for those that see one above or below.
  const int32_t firstSide = mode & vekBorderTopFromMemory ? 0 : r;
  const int32_t endSide = mode & vekBorderBottomFromMemory ? roi.height : roi.height - r;
  for (; row.y < roi.height; ++row.y) {
    row.dst = dst.row(row.y);
    if (isSmall) {
      filterSide(row, 0, roi.width);
      continue;
    }
    const bool hasSides = !inMemory && firstSide <= row.y && row.y < endSide;
    const int32_t first = hasSides && !(mode & vekBorderLeftFromMemory) ? r : 0;
    const int32_t end = hasSides && !(mode & vekBorderRightFromMemory) ? roi.width - r : roi.width;
    filterSide(row, 0, first);
    filter(row, first, end);
    filterSide(row, end, roi.width);
  }
}

template <class Layout, class T>
VekStatus filterBilateral(Image<const T> src, Image<T> dst, VekImageSize roi, VekBorderMode mode, const T* value,
                          const VekBilateralSpec* spec, void* workBuffer) {
  constexpr int channels = Layout::channels;
  const int32_t kind = kindOf(mode);
  if (Check check = Check()
                        .pointers(src.data, dst.data, spec, workBuffer)
                        .size(roi)
                        .require(kind == vekBorderConstant || kind == vekBorderReplicate || kind == vekBorderFromMemory,
                                 vekStatusBadBorderType)) return check;
  const auto header = loadOne(reinterpret_cast<const BilateralHeader*>(headerOf(spec)));
  if (header.tag != bilateralTag || header.kind != vekBilateralGaussian || header.distance != vekNormKindL1 ||
      header.type != (std::is_same_v<T, float> ? vekElement32f : vekElement8u) || header.channels != channels)
    return vekStatusSpecMismatch;

  const int32_t r = header.radius;
  const auto* const tables = reinterpret_cast<const float*>(headerOf(spec) + sizeof(BilateralHeader));
  const BorderPixel<Layout, T> pixel(kind == vekBorderConstant ? value : nullptr);
  BorderedRows<T> rows(src, roi, channels, {r, r, r, r}, {mode, pixel.channel}, workBuffer);

  filterRows<channels>(Row<T>{rows, nullptr, 0, roi.width, r, tables}, dst, roi, mode);
  return vekStatusOk;
}

Check checkKind(VekBilateralKind kind, VekImageSize roi, int32_t radius, VekElementType type, int32_t channels,
                VekNormKind distance) {
  return Check()
      .size(roi)
      .require(radius >= 1, vekStatusInvalidMask)
      .require(kind == vekBilateralGaussian && distance == vekNormKindL1, vekStatusCombinationNotImplemented)
      .require(type == vekElement8u || type == vekElement32f, vekStatusUnsupportedDataType)
      .require(channels == 1 || channels == 3, vekStatusUnsupportedChannelCount);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterBilateralBorderGetBufferSize(VekBilateralKind filterKind, VekImageSize roi, int32_t radius,
                                                  VekElementType elementType, int32_t channelCount,
                                                  VekNormKind distanceMethod, int32_t* specSize, int32_t* bufferSize) {
  if (Check check = Check().pointers(specSize, bufferSize)) return check;
  if (Check check = checkKind(filterKind, roi, radius, elementType, channelCount, distanceMethod)) return check;
  const BilateralSizes sizes(roi, radius, elementType, channelCount);
  if (!sizes.areReportable()) return vekStatusInvalidSize;
  *specSize = (int32_t)sizes.spec;
  *bufferSize = (int32_t)sizes.buffer;
  return vekStatusOk;
}

VEK_EXPORT vekiFilterBilateralBorderInit(VekBilateralKind filterKind, VekImageSize roi, int32_t radius,
                                         VekElementType elementType, int32_t channelCount, VekNormKind distanceMethod,
                                         float intensityVariance, float spatialVariance, VekBilateralSpec* spec) {
  if (Check check = Check().pointers(spec)) return check;
  if (Check check = checkKind(filterKind, roi, radius, elementType, channelCount, distanceMethod)) return check;
  if (!BilateralSizes(roi, radius, elementType, channelCount).areReportable()) return vekStatusInvalidSize;

  auto* const start = reinterpret_cast<uint8_t*>(spec);
  *start = (uint8_t)(8 - reinterpret_cast<uintptr_t>(start) % 8);
  auto* const header = reinterpret_cast<BilateralHeader*>(start + *start);
  *header = {bilateralTag, filterKind,   distanceMethod,    elementType,
             channelCount, radius, intensityVariance, spatialVariance};
  const float byIntensity = -1 / (intensityVariance + intensityVariance);
  const float bySpace = -1 / (spatialVariance + spatialVariance);
  auto* const intensity = reinterpret_cast<float*>(header + 1);
  const int32_t count = intensityEntries(elementType, channelCount);
  fillSpatialWeights(intensity + count, radius, bySpace, elementType == vekElement32f && channelCount == 3);
  if (elementType == vekElement32f) {
    *intensity = byIntensity;
    return vekStatusOk;
  }
  for (int32_t d = 0; d < count; ++d) intensity[d] = weightOf((float)(d * d) * byIntensity);
  endWeights(intensity, count);
  if (radius == 1) {
    for (int32_t d = 0; d < count; ++d) intensity[d] *= intensity[count];
    endWeights(intensity, count);
  }
  return vekStatusOk;
}

#define FILTER_BILATERAL(type, layout)                                                                                \
  VEK_EXPORT vekiFilterBilateralBorder_##type##_##layout##R(                                                          \
      const Pixel##type* src, int32_t srcStride, Pixel##type* dst, int32_t dstStride, VekImageSize roi,               \
      VekBorderMode borderMode, const Pixel##type* borderValue, const VekBilateralSpec* spec, uint8_t* workBuffer) {  \
    return filterBilateral<layout, Pixel##type>({src, srcStride}, {dst, dstStride}, roi, borderMode, borderValue,     \
                                                spec, workBuffer);                                                    \
  }
FILTER_BILATERAL(8u, C1)
FILTER_BILATERAL(8u, C3)
FILTER_BILATERAL(32f, C1)
FILTER_BILATERAL(32f, C3)
