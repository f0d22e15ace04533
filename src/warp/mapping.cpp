/*
 * Sorts up to one block of points by where they lie and has each group made by a fitting sampler.
 * A full block that lies wholly in `inner` goes to a sampler at once. Any other goes through
 * makeSome(), which keeps a bit for each point and calls samplers for runs of set bits: one for
 * points with all their taps in the bounds, one for points with taps beyond. Points up to one
 * pixel beside the region are blended into dst if there is a `blend`; those farther off, and NaNs,
 * leave dst as it is. All samplers are called by make(), which goes through a buffer where only
 * the colours are wanted.
 */
#include "warp/mapping.h"

#include <algorithm>
#include <bit>

#include "frame/lane_moves.h"
#include "frame/rows.h"

namespace vek {

namespace {

// A bit for each point for which isSo(x, y) holds; it is asked for four at a time.
template <class P, class F>
VEK_INLINE uint64_t pointsWhere(const PointBlock<P>& points, int count, F isSo) {
  uint64_t where = 0;
  for (int i = 0; i < count; i += 4)
    where |= (uint64_t)laneBits(isSo(load<4>(points.x + i), load<4>(points.y + i))) << i;
  // The last group of four can reach past count, where the coordinates mean nothing, so those bits
  // are cleared.
  return where & allPoints(count);
}

// A NaN lies nowhere.
template <class P>
uint64_t pointsWithin(const PointBlock<P>& points, int count, Bounds b, P around) {
  const P x0 = (P)b.x0 - around, y0 = (P)b.y0 - around, x1 = (P)b.x1 + around, y1 = (P)b.y1 + around;
  return pointsWhere(points, count, [=](const auto& x, const auto& y) {
    return (x >= x0) & (x <= x1) & (y >= y0) & (y <= y1);
  });
}

struct BlockPlace {
  bool isWithin, reachesLast;  // whether all points are, and whether one lies on the last column or row
};

// Of a whole block. Most are within.
template <class P>
BlockPlace placeOf(const P* x, const P* y, const auto& b) {
  constexpr int N = 16 / sizeof(P);  // one register at a time: with two, not all stay in registers
  auto right = load<N>(x), bottom = load<N>(y);
  auto within = right >= b.x0;
#pragma GCC unroll 4  // of so many short rounds the processor doesn't foresee the last
  for (int i = 0; i < pointBlock; i += N) {
    const auto px = load<N>(x + i), py = load<N>(y + i);
    // Only the lower bounds are tested for each point; for the upper ones the maxima are enough. A
    // NaN fails here, so it doesn't matter what max() makes of it.
    within &= (px >= b.x0) & (py >= b.y0);
    right = max(right, px);
    bottom = max(bottom, py);
  }
  const auto beside = ~(within & (right <= b.x1) & (bottom <= b.y1));
  // Equality is enough, because no maximum is beyond the bounds when all points are within, and
  // otherwise the caller doesn't use the second value.
  return {!anySet(beside), anySet((right == b.x1) | (bottom == b.y1))};
}

// f(first, count) for each run of bits.
template <class F>
VEK_INLINE void forEachRun(uint64_t bits, F f) {
  for (int at = 0; bits != 0;) {
    at += std::countr_zero(bits);
    // The bits 1110110 give the runs (1, 2) and (4, 3).
    const int count = std::countr_one(bits >> std::countr_zero(bits));
    f(at, count);
    at += count;
    // A shift by all 64 bits at once would be undefined, so the run is shifted out in two steps.
    bits = at == pointBlock ? 0 : bits >> std::countr_zero(bits) >> (count - 1) >> 1;
  }
}

// Pixels have four elements here, of which the first three are copied.
template <class T>
void copyColours(const uint8_t* pixels, uint8_t* dst, int count) {
  const T* const from = reinterpret_cast<const T*>(pixels);
  T* const to = reinterpret_cast<T*>(dst);
  int i = 0;
  if constexpr (sizeof(T) < 8)
    for (; i + 4 <= count; i += 4) storeColours(to + 4 * i, load<16>(from + 4 * i));
  for (; i < count; ++i) std::memcpy((void*)(to + 4 * i), (const void*)(from + 4 * i), 3 * sizeof(T));
}

// Elements are copied unchanged, so only their size counts, not their type.
void copyColours(const uint8_t* from, uint8_t* to, int count, int elementSize) {
  switch (elementSize) {
    case 1: return copyColours<uint8_t>(from, to, count);
    case 2: return copyColours<uint16_t>(from, to, count);
    case 4: return copyColours<float>(from, to, count);
    default: return copyColours<double>(from, to, count);
  }
}

}  // namespace

template <class P>
PointMapping<P>::PointMapping(Image<const uint8_t> pixels, VekImageSize size, Bounds region,
                              const MapSampler<P>& sampler, int channels, int colours, int elementSize,
                              BlendMapped<P>* blend)
    : src{pixels, {0, 0, size.width - 1, size.height - 1}, nullptr, nullptr}, region(region),
      inner{(P)region.x0, (P)region.y0, (P)region.x1, (P)region.y1}, sampler(sampler), channels(channels),
      colours(colours), elementSize(elementSize), blend(blend) {
  src.lift = sampler.lift;
  // From here on sampleLast can be called without a test.
  if (!sampler.sampleLast) this->sampler.sampleLast = sampler.sample;
  if (sampler.sampleEdge) {
    // Taps reach from reach - 1 pixels before a point's own to reach pixels after it. For a reach
    // of 3 and columns 0 to 99, `inner` has columns 2 to 96. In a very small image its limits
    // cross, no block is within, and all go through makeSome().
    const int before = sampler.reach - 1, after = sampler.reach;
    inner = {(P)std::max(region.x0, before), (P)std::max(region.y0, before),
             (P)std::min(region.x1, src.bounds.x1 - after), (P)std::min(region.y1, src.bounds.y1 - after)};
  }
  if (!sampler.staysInRegion) return;
  const int32_t lastColumn = src.bounds.x1;
  src.bounds = region;
  if (region.x0 == region.x1) {
    src.onlyColumn = region.x0;
    // Linear cells need two columns, so a neighbour joins the region's only one: the next, or the
    // one before if the region is the image's last column. onlyColumn tells the sampler which of
    // them counts.
    src.bounds.x0 = std::min(region.x0, lastColumn - 1);
    src.bounds.x1 = src.bounds.x0 + 1;
  }
}

template <class P>
void PointMapping<P>::operator()(const P* x, const P* y, int count, uint8_t* dst) const {
  if (count < pointBlock) return makeSome(x, y, count, dst);
  const BlockPlace place = placeOf(x, y, inner);
  if (!place.isWithin) return makeSome(x, y, count, dst);
  make(place.reachesLast ? sampler.sampleLast : sampler.sample, x, y, count, dst);
}

template <class P>
VEK_INLINE void PointMapping<P>::make(SamplePoints<P>* sample, const P* x, const P* y, int count, uint8_t* dst) const {
  if (colours == channels) return sample(src, x, y, count, dst);
  // Room for a block of the largest pixels, four doubles each; count must not exceed pointBlock.
  alignas(16) uint8_t whole[pointBlock * 4 * sizeof(double)];
  sample(src, x, y, count, whole);
  copyColours(whole, dst, count, elementSize);
}

template <class P>
[[gnu::noinline]] void PointMapping<P>::makeSome(const P* x, const P* y, int count, uint8_t* dst) const {
  const int pixelSize = channels * elementSize;
  PointBlock<P> points;
  // In a copy as long as a block, groups of four can be loaded past count.
  std::memcpy(points.x, x, count * sizeof(P));
  std::memcpy(points.y, y, count * sizeof(P));
  const uint64_t inside = pointsWithin(points, count, region, (P)0);
  const bool areAllInside = inside == allPoints(count);
  const uint64_t beside = blend && !areAllInside ? pointsWithin(points, count, region, (P)1) & ~inside : 0;
  if (areAllInside && !sampler.sampleEdge) return make(sampler.sampleLast, points.x, points.y, count, dst);
  uint64_t hasTaps = inside;  // all that it needs
  if (sampler.sampleEdge) {
    const int32_t x1 = src.bounds.x1 - sampler.reach, y1 = src.bounds.y1 - sampler.reach, low = sampler.reach - 1;
    const P lift = (P)sampler.lift;
    // This tests the point's pixel, where `inner` tests the point itself, and so lets more
    // through: with a last column of 99, a reach of 3 and no lift, 96.7 has its taps on 94 to 99
    // and passes, though `inner` ends at 96.
    hasTaps &= pointsWhere(points, count, [=](const auto& x, const auto& y) {
      const auto column = truncateToInt(x + lift), row = truncateToInt(y + lift);
      return (column >= low) & (column <= x1) & (row >= low) & (row <= y1);
    });
  }
  const auto makeRuns = [&](uint64_t where, SamplePoints<P>* sample) {
    forEachRun(where, [&](int first, int n) {
      make(sample, points.x + first, points.y + first, n, dst + first * pixelSize);
    });
  };
  makeRuns(hasTaps, sampler.sampleLast);
  // Without a sampleEdge, hasTaps equals inside, no run is left, and the null pointer isn't
  // called.
  makeRuns(inside & ~hasTaps, sampler.sampleEdge);
  forEachRun(beside, [&](int first, int n) {
    for (int i = first; i < first + n; ++i) blendEdge(points.x[i], points.y[i], dst + i * pixelSize);
  });
}

// Into what lies beside the region goes its nearest pixel, the less the farther it is.
template <class P>
void PointMapping<P>::blendEdge(P x, P y, uint8_t* to) const {
  const auto beyond = [](P at, P low, P high) { return at < low ? low - at : at > high ? at - high : (P)0; };
  const P dx = beyond(x, (P)region.x0, (P)region.x1), dy = beyond(y, (P)region.y0, (P)region.y1);
  const auto nearest = [](P at, int32_t low, int32_t high) {
    // The comparisons come before the cast because a huge coordinate doesn't fit an int32_t. As a
    // float, high may have been rounded up, so the cast value can still exceed it; std::min
    // prevents that.
    return at < (P)low ? low : at > (P)high ? high : std::min((int32_t)at, high);
  };
  const uint8_t* const edge = src.pixels.row(nearest(y, region.y0, region.y1)) +
                              (ptrdiff_t)nearest(x, region.x0, region.x1) * channels * elementSize;
  // The edge pixel's share falls to 0 over one pixel in either direction, and dst keeps the rest.
  // A dx of 0.25 beside a side leaves the edge 0.75; at a corner, 0.5 both ways leaves it 0.25.
  const P edgeShare = (1 - dx) * (1 - dy);
  const bool isCorner = dx > 0 && dy > 0;
  const P share = isCorner ? 1 - edgeShare : dx + dy;
  if (share == 1) return;  // also beside huge floats
  blend(edge, to, share, isCorner ? edgeShare : 1 - share);
}

// The members are defined here and not in the header, so another coordinate type would need its
// own line.
template struct PointMapping<float>;
template struct PointMapping<double>;

}  // namespace vek
