// The bilateral filter. A few pixels of a row at a time: their distances in colour from a neighbour become weights, and
// the weighted neighbours are added up.
//
// Fixed for callers: the sizes they are told, the order in which neighbours are added, which depends on the radius
// (sumAround, sumGroups), and where halves go up and not to the even number (Place).
#include "vek/bilateral.h"

#include <algorithm>

#include "frame/accurate_sums.h"
#include "frame/bordered_rows.h"
#include "frame/c_math.h"
#include "frame/displaced_spec.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/lane_moves.h"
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

    // More than the rows under the disc. As many are kept there as there is room for.
    const int64_t pixel = channels * elementSize(type);
    buffer = type == vekElement32f && r < 3 ? (8 * w + 70) / 64 * 64 : 0;
    if (2 * r + 1 > w || 2 * r + 1 > h) buffer += padded(pixel * (w + 2 * r) * (h + 2 * r), 32);
    else buffer += padded(3 * r * pixel * (std::max(w, h) + 2 * r), 32) + 2 * padded(w * r * pixel, 32) +
                   2 * padded(h * r * pixel, 32);
  }
  bool areReportable() const { return isReportable(spec) && isReportable(buffer); }
};

float weightOf(float exponent) { return exponent > -25 ? (float)c_math::exp((double)exponent) : 0; }

// From the first weight that is next to nothing on, there are none.
void endWeights(float* weights, int32_t count) {
  float* const end = weights + count;
  std::fill(std::find_if(weights, end, [](float weight) { return weight < 1e-10f; }), end, 0.0f);
}

// put(weight) for each entry of the table.
void makeSpatialWeights(int32_t radius, float factor, bool byGroups, auto put) {
  const auto add = [&](int32_t x, int32_t y) { put(weightOf((float)(x * x + y * y) * factor)); };
  if (radius <= 2) {
    if (radius == 2) add(2, 0), add(1, 1);
    add(1, 0);
  } else if (byGroups) {
    for (int32_t x = radius; x > 0; --x) put(weightOf(factor * (float)x * (float)x));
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

[[gnu::noinline]] void fillSpec(const BilateralHeader& header, ToldSize told, VekBilateralSpec* caller) {
  auto& spec = *placeSpec<BilateralHeader>(caller);
  spec = header;
  const auto factorOf = [](float variance) { return -1 / (variance == 0 ? 0 : variance + variance); };  // -0 is 0
  const float byIntensity = factorOf(header.intensityVariance), bySpace = factorOf(header.spatialVariance);
  Parts parts = partsBehind<BilateralHeader>(told);
  const auto take = [&](int32_t count) { return parts.take<float>(count).in(spec); };
  const int32_t count = intensityEntries(header.type, header.channels);
  float* const intensity = take(count);
  makeSpatialWeights(header.radius, bySpace, header.type == vekElement32f && header.channels == 3,
                     [&](float weight) { *take(1) = weight; });
  if (header.type == vekElement32f) {
    *intensity = byIntensity;
    return;
  }
  for (int32_t d = 0; d < count; ++d) intensity[d] = weightOf((float)(d * d) * byIntensity);
  endWeights(intensity, count);
  if (header.radius == 1) {  // all neighbours have the same spatial weight, which comes in here
    for (int32_t d = 0; d < count; ++d) intensity[d] *= intensity[count];
    endWeights(intensity, count);
  }
}

// --- Pixels side by side ----------------------------------------------------------------------------------------

// So many pixels at a time; as many as fit the registers with their sums.
template <class T, int channels>
inline constexpr int groupOf = channels == 1 ? 8 : 4;

// Each kind of pixels has
//   at(from), one(from)   groupOf pixels from memory, or so many times the same one
//   channel(c)            as floats
//   distance(centre)      sums of the channels' differences, as the table of weights or the exponents take them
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
    return {(Vector<uint32_t>)threeToFourBytes(bytes)};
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
    Group group;
    separate(from, group.values);
    return group;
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
  // Rounded up, the mean of white pixels may be 256.
  const auto planes = saturateTo<uint8_t>(Lanes<int32_t, 16>{{x[0], x[1]}, {x[2], x[2]}});
  const __m128i bytes =
      _mm_shuffle_epi8((__m128i)planes.v, _mm_setr_epi8(0, 4, 8, 1, 5, 9, 2, 6, 10, 3, 7, 11, -1, -1, -1, -1));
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

// --- Weights of pairs -------------------------------------------------------------------------------------------

// Two pixels weigh the same for each other. In small discs that is worked out once, for the upper or left one of them,
// and kept for the other: in a strip of columns, for as many rows as the disc reaches up. Only floats gain by it, whose
// weights are exponentials.
class PairWeights {
 public:
  static constexpr int32_t largestRadius = 4;

  explicit PairWeights(int32_t radius) : radius_(radius) {}

  // row(y) + distance(radius, dx, dy) has the weights of row y, from the strip's first column on, for the pixels that
  // lie dx to the right and dy below. Those for the next dx follow after `pitch`.
  float* row(int32_t y) { return memory_ + (y + radius_) % (radius_ + 1) * pairs[radius_] * pitch(radius_) + radius_; }
  static constexpr int32_t distance(int32_t radius, int32_t dx, int32_t dy) {
    return (middle[radius][dy] + dx) * pitch(radius);
  }
  static constexpr int32_t pitch(int32_t radius) { return room / (pairs[radius] * (radius + 1)) / 8 * 8; }

  int32_t stripWidth() const { return (pitch(radius_) - 2 * radius_) / 8 * 8; }

 private:
  // The half of the disc that begins with the pixel itself, row by row: how many there are, and which is in the middle.
  static constexpr int32_t pairs[5] = {1, 3, 7, 15, 25};
  static constexpr int32_t middle[5][5] = {{0}, {0, 2}, {0, 4, 6}, {0, 6, 11, 14}, {0, 8, 15, 21, 24}};
  static constexpr int32_t room = 10080;

  int32_t radius_;
  float memory_[room];
};

// Part of an image's rows: the columns from `first` to `end`.
template <class T>
struct Strip {
  BorderedRows<T>& source;
  int32_t radius;
  const float* tables;
  PairWeights* pairs;
  int32_t first, end;
};

// Fills in row y, for pairs with rows from `top` on. One pixel of each is in the strip, the other may lie beside it.
template <int channels, class T>
[[gnu::noinline, gnu::flatten]] void weighPairs(const Strip<T>& strip, int32_t y, int32_t top) {
  constexpr int N = groupOf<T, channels>;
  using Pixels = Group<T, channels>;
  const int32_t r = strip.radius;
  const T* const here = strip.source[y];
  forEachRowOfDisc(r, [&](int32_t dy, int32_t reach) {
    if (dy < 0 || y + dy < top) return;
    const T* const there = strip.source[y + dy];
    for (int32_t dx = dy == 0 ? 0 : -reach; dx <= reach; ++dx) {
      float* const to = strip.pairs->row(y) + PairWeights::distance(r, dx, dy);
      const int32_t end = strip.end + std::max(-dx, 0);
      for (int32_t x = strip.first - std::max(dx, 0); x < end; x += N) {
        const ptrdiff_t start = std::min(x, end - N);
        const auto distance = Pixels::at(there + (start + dx) * channels).distance(Pixels::at(here + start * channels));
        store(to + (start - strip.first), weightsOf(distance, strip.tables));
      }
    }
  });
}

// --- Sums around pixels -----------------------------------------------------------------------------------------

// Weights by colour are those of pairs, or worked out for each pixel. `alone` does so for one pixel at a time: for
// narrow images, and for floats with a variance below 0.
enum class Weighing { ofPairs, direct, alone };

// What is around a group of pixels in a row. `fixedRadius` is 1, 2, or 0 for any.
template <class T, int channels, Weighing weighing, int fixedRadius>
struct Surroundings {
  static constexpr int N = groupOf<T, channels>;
  using Pixels = Group<T, channels>;
  using Sum = Sums<channels, N>;

  static constexpr int32_t farthest = 8;  // rows that are looked up once and not for each group

  BorderedRows<T>& rows;
  int32_t y, radius, firstColumn;
  const float *intensity, *spatial;
  const T* near[2 * farthest + 1];
  const float* pairs[PairWeights::largestRadius + 1];  // of this row and those above
  ptrdiff_t column = 0;
  Pixels centre = {};

  Surroundings(const Strip<T>& strip, int32_t y)
      : rows(strip.source), y(y), radius(fixedRadius > 0 ? fixedRadius : strip.radius), firstColumn(strip.first),
        intensity(strip.tables), spatial(intensity + intensityEntries(elementType<T>, channels)) {
    const int32_t reach = std::min(radius, farthest);
    for (int32_t i = -reach; i <= reach; ++i) near[farthest + i] = rows[y + i];
    if constexpr (weighing == Weighing::ofPairs)
      for (int32_t i = 0; i <= radius; ++i) pairs[i] = strip.pairs->row(y - i);
  }

  VEK_INLINE const T* row(int32_t dy) const {
    if (weighing != Weighing::ofPairs && radius > farthest) [[unlikely]] return rows[y + dy];
    return near[farthest + dy];
  }
  VEK_INLINE void moveTo(int32_t x) {
    column = x;
    centre = read(near[farthest], 0);
  }
  VEK_INLINE Pixels read(const T* row, int32_t x) const {
    const T* const from = row + (column + x) * channels;
    return weighing == Weighing::alone ? Pixels::one(from) : Pixels::at(from);
  }

  // Where the pairs' weights are for the pixels at this distance, of which the upper or left ones have them.
  VEK_INLINE const float* placeOf(int32_t x, int32_t y) const {
    const int32_t r = fixedRadius > 0 ? fixedRadius : radius;
    const bool isFirst = y < 0 || (y == 0 && x < 0);
    return isFirst ? pairs[-y] + PairWeights::distance(r, -x, -y) + (column - firstColumn + x)
                   : pairs[0] + PairWeights::distance(r, x, y) + (column - firstColumn);
  }
  // By colour alone, of the pixels at this distance.
  VEK_INLINE auto weightOf(const Pixels& pixels, int32_t x, int32_t y) const {
    if constexpr (weighing == Weighing::ofPairs) {
      return load<N>(placeOf(x, y));
    } else if constexpr (weighing == Weighing::alone && std::is_same_v<T, float>) {
      return anyWeightsOf(pixels.distance(centre), intensity);
    } else {
      return weightsOf(pixels.distance(centre), intensity);
    }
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
    return weighted(weightOf(pixels, x, y), pixels);
  }
  // The same by distance, too, in a disc of radius 2.
  VEK_INLINE Sum near2(int x, int y) const {
    const auto pixels = read(near[farthest + y], x);
    const int square = x * x + y * y;
    return weighted(weightOf(pixels, x, y) * loadOne(spatial + (square == 4 ? 0 : square == 2 ? 1 : 2)), pixels);
  }

  // From radius 37 on, discs have too many floats for one sum. They are added up row by row.
  VEK_INLINE bool addsByRows() const {
    return std::is_same_v<T, float> && weighing != Weighing::ofPairs && 3 * radius * radius > mostAdditions;
  }

  VEK_INLINE Sum disc() const {
    Sum sum = {}, rowsAbove = {};
    const float* weight = spatial;
    forEachRowOfDisc(radius, [&](int32_t dy, int32_t reach) {
      if (addsByRows()) {
        rowsAbove = rowsAbove + sum;
        sum = Sum();
      }
      const T* const from = row(dy);
      const auto add = [&](int32_t x, const auto& weightByColour) {
        const auto pixels = read(from, x);
        sum = sum + weighted(weightByColour(pixels) * loadOne(weight++), pixels);
      };
      if constexpr (weighing == Weighing::ofPairs) {
        const auto addPairs = [&](int32_t first, int32_t end, ptrdiff_t step) {
          const float* place = placeOf(first, dy);
          for (int32_t x = first; x < end; ++x, place += step) add(x, [=](const Pixels&) { return load<N>(place); });
        };
        const int32_t pitch = PairWeights::pitch(radius), second = dy < 0 ? reach + 1 : dy == 0 ? 0 : -reach;
        if (dy <= 0) addPairs(-reach, second, 1 - pitch);
        if (dy >= 0) addPairs(second, reach + 1, pitch);
      } else {
        for (int32_t x = -reach; x <= reach; ++x) add(x, [&](const Pixels& pixels) { return weightOf(pixels, x, dy); });
      }
    });
    return addsByRows() ? rowsAbove + sum : sum;
  }
};

// Bytes round halves to the even number. At the sides and in small images halves go up, and sums have another order.
enum class Place { inner, side };

// `radius` is 1, 2, or 3 for all larger ones.
template <int radius, Place place, class T, int channels, Weighing weighing, int fixedRadius>
VEK_INLINE auto sumAround(const Surroundings<T, channels, weighing, fixedRadius>& s) {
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

// Floats of three channels, for any radius: four neighbours at the same distance share a spatial weight and are added
// up first; the weights of the first of each four are added up alone, as are those of the others.
template <Weighing weighing>
VEK_INLINE Sums<3, 4> sumGroups(const Surroundings<float, 3, weighing, 0>& s) {
  struct Neighbour {
    int32_t x, y;
  };
  const int32_t r = s.radius;
  Sums<3, 4> total = s.itself();
  Lanes<float, 4> weight[4], value[3];
  const auto begin = [&] {
    VEK_UNROLL for (auto& w : weight) w = broadcast<4>(0.0f);
    VEK_UNROLL for (auto& v : value) v = broadcast<4>(-0.0f);
  };
  const auto finish = [&] {
    total = total + Sums<3, 4>{(weight[0] + weight[1]) + (weight[2] + weight[3]), {value[0], value[1], value[2]}};
  };
  const auto add = [&](const Neighbour (&group)[4], float spatial) {
    Sums<3, 4> sum[4];
    VEK_UNROLL for (int i = 0; i < 4; ++i) {
      const auto pixels = s.read(s.row(group[i].y), group[i].x);
      sum[i] = s.weighted(s.weightOf(pixels, group[i].x, group[i].y) * spatial, pixels);
      weight[i] += sum[i].weight;
    }
    VEK_UNROLL for (int c = 0; c < 3; ++c)
      value[c] += (sum[0].value[c] + sum[1].value[c]) + (sum[2].value[c] + sum[3].value[c]);
  };

  const float* next = s.spatial;
  begin();
  for (int32_t d = r; d > 0; --d) {
    // Small discs have the neighbours above further back, and the weights of the nearest last.
    const Neighbour above = {0, -d}, left = {-d, 0}, right = {d, 0};
    const bool isSmall = r < 3;
    add({isSmall ? left : above, isSmall ? right : left, isSmall ? above : right, {0, d}},
        loadOne(isSmall && d < r ? s.spatial + 2 : next));
    if (!isSmall || d == r) ++next;
  }
  forEachRowOfDisc(r, [&](int32_t y, int32_t reach) {
    if (y <= -r || y >= 0) return;
    if (s.addsByRows()) {
      finish();
      begin();
    }
    for (int32_t x = reach; x > 0; --x) add({{-x, y}, {x, y}, {-x, -y}, {x, -y}}, loadOne(next++));
  });
  finish();
  return total;
}

// --- Rows -------------------------------------------------------------------------------------------------------

// The strip's pixels from `first` to `end` in row y.
template <int radius, Place place, int channels, Weighing weighing, class T>
[[gnu::noinline, gnu::flatten]] void filterPixels(const Strip<T>& strip, int32_t y, T* dst, int32_t first,
                                                  int32_t end) {
  constexpr int N = groupOf<T, channels>, step = weighing == Weighing::alone ? 1 : N;
  Surroundings<T, channels, weighing, radius == 1 || radius == 2 ? radius : 0> s(strip, y);
  for (int32_t x = first; x < end; x += step) {
    const int32_t start = std::min(x, strip.end - step), count = std::min(step, end - x);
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

    T* const to = dst + (ptrdiff_t)x * channels;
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
using PixelFilter = void (*)(const Strip<T>& strip, int32_t y, T* dst, int32_t first, int32_t end);

template <Place place, int channels, Weighing weighing, class T>
PixelFilter<T> filterFor(int32_t radius) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  if constexpr (isFloat && channels == 3) return filterPixels<0, place, channels, weighing, T>;
  // Small discs of floats have weights of pairs.
  else if constexpr (isFloat && weighing == Weighing::direct) return filterPixels<3, place, channels, weighing, T>;
  else return radius == 1   ? filterPixels<1, place, channels, weighing, T>
              : radius == 2 ? filterPixels<2, place, channels, weighing, T>
                            : filterPixels<3, place, channels, weighing, T>;
}

// Columns whose pixels count as inner ones in these rows; in the others all do.
struct Inner {
  Span columns, rows;
};

template <class T>
Inner innerPixels(VekImageSize roi, int32_t r, const Border& border) {
  if (std::is_same_v<T, float>) return {{0, roi.width}, {0, roi.height}};
  const bool isSmall = 2 * r + 1 > std::min(roi.width, roi.height);
  if (roi.width < 16 || (isSmall && !border.isInMemory())) return {{0, 0}, {0, roi.height}};
  const auto made = [&](int side) { return border.isInMemory(side) ? 0 : r; };
  return {{made(vekBorderLeftFromMemory), roi.width - made(vekBorderRightFromMemory)},
          {made(vekBorderTopFromMemory), roi.height - made(vekBorderBottomFromMemory)}};
}

template <int channels, class T>
void filterRows(BorderedRows<T>& rows, int32_t keptRows, bool alone, Image<T> dst, VekImageSize roi, int32_t r,
                const float* tables, const Inner& inner) {
  constexpr int N = groupOf<T, channels>;
  constexpr bool isFloat = std::is_same_v<T, float>;
  constexpr Place outer = isFloat ? Place::inner : Place::side;
  const bool ofPairs = isFloat && !alone && r <= PairWeights::largestRadius;
  const auto filterAlone = filterFor<outer, channels, Weighing::alone, T>(r);
  const auto filterSide = alone ? filterAlone : filterFor<outer, channels, Weighing::direct, T>(r);
  auto filter = alone ? filterAlone : filterFor<Place::inner, channels, Weighing::direct, T>(r);
  if constexpr (isFloat)
    if (ofPairs) filter = filterFor<Place::inner, channels, Weighing::ofPairs, T>(r);
  PairWeights pairs(ofPairs ? r : 1);
  const Strip<T> whole = {rows, r, tables, &pairs, 0, std::max(roi.width, N)};
  // The weights of pairs have room for one strip of columns. It goes down through all rows that are kept.
  const int32_t height = ofPairs ? keptRows - 2 * r : 1, width = ofPairs ? pairs.stripWidth() : roi.width;
  for (int32_t top = 0, bottom; top < roi.height; top = bottom) {
    bottom = std::min(roi.height - top, height) + top;
    rows[bottom - 1 + r];  // before anything is written, which may be the source
    const auto columns = [&](int32_t y) { return inner.rows.has(y) ? inner.columns : Span{0, roi.width}; };
    for (int32_t y = top; y < bottom; ++y) {
      const auto [first, end] = columns(y);
      if (first > 0) filterSide(whole, y, dst.row(y), 0, first);
      if (end < roi.width) filterSide(whole, y, dst.row(y), end, roi.width);
    }
    for (int32_t x = 0; x < roi.width; x += std::min(width, roi.width - x)) {
      Strip<T> strip = whole;
      strip.end = std::max(std::min(roi.width - x, width) + x, N);
      strip.first = std::min(x, strip.end - N);
      for (int32_t y = ofPairs ? top - r : top; y < bottom; ++y) {
        if constexpr (isFloat)
          if (ofPairs) weighPairs<channels>(strip, y, top);
        if (y < top) continue;
        const auto [first, end] = columns(y);
        filter(strip, y, dst.row(y), std::max(first, x), std::min(end, strip.end));
      }
    }
  }
}

template <class Layout, class T>
VekStatus filterBilateral(Image<const T> src, Image<T> dst, VekImageSize roi, VekBorderMode mode, const T* value,
                          const VekBilateralSpec* spec, void* workBuffer) {
  constexpr int channels = Layout::channels;
  if (Check check = Check()
                        .pointers(src.data, dst.data, spec, workBuffer)
                        .size(roi)
                        .require(isUsualBorder(mode), vekStatusBadBorderType))
    return check;
  const uint8_t* const found = findSpec(spec);
  if (found == nullptr) return vekStatusSpecMismatch;
  const auto header = readSpec<BilateralHeader>(found);
  if (header.tag != bilateralTag || header.kind != vekBilateralGaussian || header.distance != vekNormKindL1 ||
      header.type != elementType<T> || header.channels != channels)
    return vekStatusSpecMismatch;

  const int32_t r = header.radius;
  const auto* const tables = reinterpret_cast<const float*>(found + sizeof(BilateralHeader));
  const Border border = borderOf<Layout>(mode, value);
  const int64_t rowSize = ((int64_t)roi.width + 2 * r) * channels * (int)sizeof(T);
  WorkBuffer memory(workBuffer, BilateralSizes(roi, r, header.type, channels).buffer);
  // In narrow images a group of pixels reaches beyond its row, and so beyond the last one that is kept.
  const int32_t beyond = std::max(groupOf<T, channels> - roi.width, 0) * channels * (int)sizeof(T);
  const int64_t room = ((int64_t)memory.size() - beyond) / rowSize;
  const bool alone = room < 2 * r + 1 || (std::is_same_v<T, float> && loadOne(tables) > 0);
  const int32_t keptRows = (int32_t)std::clamp<int64_t>(room, 2 * r + 1, (int64_t)roi.height + 2 * r);
  BorderedRows<T> rows(src, roi, channels, {r, r, r, r}, border, memory, keptRows);
  const HiddenExceptions hidden;  // variances of 0 divide by 0
  filterRows<channels>(rows, keptRows, alone, dst, roi, r, tables, innerPixels<T>(roi, r, border));
  return vekStatusOk;
}

Check checkKind(VekBilateralKind kind, VekImageSize roi, int32_t radius, VekElementType type, int32_t channels,
                VekNormKind distance) {
  return Check()
      .size(roi)
      .require(radius >= 1, vekStatusInvalidMask)
      .require(kind == vekBilateralGaussian && distance == vekNormKindL1, vekStatusCombinationNotImplemented)
      .require(type == vekElement8u || type == vekElement32f, vekStatusUnsupportedDataType)
      .channels(channels, 1, 3);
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
  return report({{sizes.spec, specSize}, {sizes.buffer, bufferSize}}, vekStatusInvalidSize);
}

VEK_EXPORT vekiFilterBilateralBorderInit(VekBilateralKind filterKind, VekImageSize roi, int32_t radius,
                                         VekElementType elementType, int32_t channelCount, VekNormKind distanceMethod,
                                         float intensityVariance, float spatialVariance, VekBilateralSpec* spec) {
  if (Check check = Check().pointers(spec)) return check;
  if (Check check = checkKind(filterKind, roi, radius, elementType, channelCount, distanceMethod)) return check;
  const BilateralSizes sizes(roi, radius, elementType, channelCount);
  if (!sizes.areReportable()) return vekStatusInvalidSize;

  const HiddenExceptions hidden;
  fillSpec({bilateralTag, filterKind, distanceMethod, elementType, channelCount, radius, intensityVariance,
            spatialVariance}, sizes.spec, spec);
  return vekStatusOk;
}

#define FILTER_BILATERAL(type, layout)                                                                                 \
  VEK_EXPORT vekiFilterBilateralBorder_##type##_##layout##R(                                                           \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImageSize roi,            \
      VekBorderMode borderMode, const Element##type* borderValue, const VekBilateralSpec* spec, uint8_t* workBuffer) { \
    return filterBilateral<layout, Element##type>({src, srcStride}, {dst, dstStride}, roi, borderMode, borderValue,    \
                                                  spec, workBuffer);                                                   \
  }
FILTER_BILATERAL(8u, C1)
FILTER_BILATERAL(8u, C3)
FILTER_BILATERAL(32f, C1)
FILTER_BILATERAL(32f, C3)
