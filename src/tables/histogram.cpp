// Histograms and their spec.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "frame/byte_counts.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/spec.h"
#include "tables/level_finder.h"
#include "vek/histogram.h"

namespace vek {

namespace {

// --- The spec -----------------------------------------------------------------------------------------------------

// It may start at any address and be moved. The levels of all channels follow it: integers, or floats for floats.
struct HistogramSpec {
  // Holds histogramTag once filled; histogram() and vekiHistogramGetLevels refuse a block without
  // it.
  uint32_t tag;
  // Later calls ask only whether this is 32f, because the levels of the integer types are stored
  // alike.
  VekElementType elementType;
  int32_t channelCount;
  // Channels beyond channelCount have 0 here.
  int32_t levelCount[4];
  // Places relative to the start of the block, not addresses, so they still hold after the block
  // has been moved.
  Table<int32_t> levels[4];

  // Channel c's levels, to be read one by one.
  template <class L>
  const L* levelsOf(const VekHistogramSpec* block, int c) const {
    return reinterpret_cast<const L*>(levels[c].in(*reinterpret_cast<const uint8_t*>(block)));
  }
};
// The levels begin at this fixed distance, which the told size includes. The assertion keeps the
// struct from growing into the first level.
constexpr size_t levelsStart = 48;
static_assert(sizeof(HistogramSpec) <= levelsStart);

// The spec, as callers are told.
int64_t toldSize(const int32_t* levelCounts, int32_t channelCount) {
  // Added up in 64 bits, so that large counts don't wrap before report() sees them. Three channels
  // of 5 levels take 48 + 15 * 4 = 108 bytes. Floats and integers are equally wide, so one size
  // does for both.
  const int64_t levels = std::accumulate(levelCounts, levelCounts + channelCount, (int64_t)0);
  return levelsStart + levels * (int64_t)sizeof(int32_t);
}

// The work buffer, as callers are told: a counter for each value of an integer.
int32_t toldBufferSize(VekElementType type, int32_t channelCount) {
  // Three channels of 16 bits need 65536 * 4 * 3 = 786432 bytes. Floats get 0, and histogram()
  // accepts a null work buffer for them alone.
  const int32_t values = type == vekElement8u ? 256 : type == vekElement16u || type == vekElement16s ? 65536 : 0;
  return values * (int32_t)sizeof(uint32_t) * channelCount;
}

// Fills the spec with what storeLevels(c, to) stores.
void fillSpec(VekElementType type, const int32_t* counts, int32_t channelCount, VekHistogramSpec* spec,
              auto storeLevels) {
  // Levels go straight into the caller's block, and the struct follows once their places are
  // known. Nothing is undone here, so callers must have checked the levels of each channel
  // beforehand.
  HistogramSpec filled = {histogramTag, type, channelCount, {}, {}};
  Parts parts(levelsStart, toldSize(counts, channelCount), 1);
  for (int c = 0; c < channelCount; ++c) {
    filled.levelCount[c] = counts[c];
    filled.levels[c] = parts.take<int32_t>(counts[c]);
    storeLevels(c, filled.levels[c].in(*reinterpret_cast<uint8_t*>(spec)));
  }
  writeSpec(spec, filled);
}

// The limits are applied in double, because a float can't hold INT32_MAX. The cast then cuts
// towards zero: -1.5 gives -1, and 3e9 gives 2147483647. A NaN would pass through the clamp, so
// both init functions refuse it first.
int32_t toInteger(float level) { return (int32_t)std::clamp<double>(level, INT32_MIN, INT32_MAX); }

// Levels at even distances from the first to the last.
struct EvenLevels {
  // count must be at least 2, since the step divides by count - 1. vekiHistogramUniformInit checks
  // this before it makes one.
  float first, last;
  int32_t count;
  double range, step;

  // Subtracting in double keeps the range finite even from the lowest float to the largest.
  EvenLevels(float first, float last, int32_t count)
      : first(first), last(last), count(count), range((double)last - first), step(range / (count - 1)) {}

  // Computes the inner levels four at a time and then stores the two ends as given, so that
  // rounding can't move them.
  void store(VekElementType type, int32_t* to) const {
    const bool areFloats = type == vekElement32f;
    for (int32_t k = 1; k + 1 < count; k += 4) {
      // Lanes past the end repeat the last index instead of running beyond it; the partial store
      // below drops them.
      const auto place = toDouble(min(Lanes<int32_t, 4>{{0, 1, 2, 3}} + k, count - 1));
      // Integers use the rounded step and are cut towards zero: five levels from 0 to 10 have a
      // step of 2.5 and become 0, 2, 5, 7 and 10. Limiting them first keeps the conversion within
      // int32_t.
      Lanes<int32_t, 4> levels;
      // Floats are divided one by one, so that they are as near as can be: 0 is among those from -1 to 1.
      if (areFloats) levels = bitsAs<int32_t>(toFloat(place * range / (double)(count - 1) + (double)first));
      else levels = truncateToInt(max(min(place * step + (double)first, (double)INT32_MAX), (double)INT32_MIN));
      // A whole store must end before the last level. With 7 levels, the first round stores 1 to 4
      // and the second only 5; four more would run into the next channel's levels or past the
      // block.
      if (k + 4 < count) {
        vek::store(to + k, levels);
      } else {
        int32_t rest[4];
        vek::store(rest, levels);
        for (int32_t i = 0; k + i + 1 < count; ++i) storeOne(to + k + i, rest[i]);
      }
    }
    storeOne(to, areFloats ? std::bit_cast<int32_t>(first) : toInteger(first));
    storeOne(to + count - 1, areFloats ? std::bit_cast<int32_t>(last) : toInteger(last));
  }
};

// --- Histograms ---------------------------------------------------------------------------------------------------

// The caller's counters may be at any address.
VEK_INLINE void increase(uint32_t* counter) { storeOne(counter, loadOne(counter) + 1); }

// Level k of a channel, limited to the values of T and their end, as the place of its counter.
template <class T>
int32_t placeOf(const int32_t* levels, int32_t k) {
  // The end is one above the largest value, so that a last level beyond the type still takes in
  // that value. For 16s, a level of -40000 has place 0, a level of 0 has 32768, and 40000 has
  // 65536, just behind the last counter.
  constexpr int32_t lowest = std::numeric_limits<T>::lowest(), end = std::numeric_limits<T>::max() + 1;
  return std::clamp(loadOne(levels + k), lowest, end) - lowest;
}

// The sums of the counters between the levels of each channel. The counters of a channel are those of all values of T,
// and may be at any address.
template <class Layout, class T>
void sumCounters(const uint32_t* counters, const HistogramSpec& spec, const VekHistogramSpec* block,
                 uint32_t* const* hist) {
  // Moves on by 256 counters for bytes and by 65536 for 16 bits.
  for (int c = 0; c < Layout::channels; ++c, counters += 1 << 8 * sizeof(T)) {
    const int32_t* const levels = spec.levelsOf<int32_t>(block, c);
    // The place runs on from bin to bin, as each begins where the one before ended. Lower levels
    // are included and upper ones not: for bytes, levels 0, 100 and 200 sum counters 0 to 99 and
    // 100 to 199. Levels that became equal as integers give an empty bin.
    int32_t i = placeOf<T>(levels, 0);
    for (int32_t k = 0; k + 1 < spec.levelCount[c]; ++k) {
      const int32_t end = placeOf<T>(levels, k + 1);
      Lanes<uint32_t, 4> sums = {};
      for (; i + 4 <= end; i += 4) sums = sums + load<4>(counters + i);
      uint32_t each[4];
      store(each, sums);
      uint32_t sum = each[0] + each[1] + each[2] + each[3];
      for (; i < end; ++i) sum += loadOne(counters + i);
      storeOne(hist[c] + k, sum);
    }
  }
}

template <class Layout>
void count(Image<const uint8_t> src, VekImageSize roi, uint32_t* const* hist, const HistogramSpec& spec,
           const VekHistogramSpec* block, uint8_t*) {
  // Bytes have few enough values for counters on the stack, so the work buffer goes unused. The
  // levels matter only afterwards, when the counters are summed.
  uint32_t counters[Layout::channels][256];
  countBytes<Layout::channels>(src, roi, counters);
  sumCounters<Layout, uint8_t>(counters[0], spec, block, hist);
}

// Finds the place of each element among the levels.
template <class Layout, class T>
[[gnu::noinline]] void countAmongLevels(Image<const T> src, VekImageSize roi, uint32_t* const* hist,
                                        const int32_t* levelCounts, const float* const* levels) {
  uint32_t* counts[Layout::channels];
  uint32_t bins[Layout::channels];
  for (int c = 0; c < Layout::channels; ++c) {
    counts[c] = hist[c];
    // There is one bin fewer than levels. The caller's bins are counted in directly, so they must
    // start at zero.
    bins[c] = levelCounts[c] - 1;
    std::memset((void*)hist[c], 0, bins[c] * sizeof(uint32_t));
  }
  const LevelFinders<Layout> finders(levels, levelCounts, roi);
  const auto countRow = [&](const float* row, size_t n) {
    finders.forEach(row, n, [&](size_t, int c, float, int32_t found) __attribute__((always_inline)) {
      // A place of 0 wraps round to 4294967295, so one unsigned comparison drops it together with
      // places from the last level up. With 4 levels and 3 bins, places 1 to 3 are counted, 0 and
      // 4 are not.
      const uint32_t bin = found - 1;
      if (bin < bins[c]) increase(counts[c] + bin);
    });
  };
  const size_t length = (size_t)roi.width * Layout::channels;
  if constexpr (std::is_same_v<T, float>) {
    for (ptrdiff_t y = 0; y < roi.height; ++y) countRow(src.row(y), length);
  } else {
    // 16-bit elements are converted piece by piece, and floats hold them exactly, so comparing
    // loses nothing. Each piece has to begin with a pixel's first channel, because the finders get
    // it as a row of its own.
    forEachRow<true>(length, roi.height, [&](size_t length, auto row) {
      constexpr size_t piece = 768;  // whole pixels, also of three channels
      float floats[piece];
      for (size_t i = 0, n; i < length; i += n) {
        n = std::min(piece, length - i);
        mapRow<C1, 16>(ToFloat(), floats, n, row.from(i));
        countRow(floats, n);
      }
    }, asSource(src));
  }
}

template <class Layout>
void count(Image<const float> src, VekImageSize roi, uint32_t* const* hist, const HistogramSpec& spec,
           const VekHistogramSpec* block, uint8_t*) {
  // Floats can't have a counter for each value, so they are looked up directly among the levels,
  // which are used where they lie in the spec.
  const float* levels[Layout::channels];
  for (int c = 0; c < Layout::channels; ++c) levels[c] = spec.levelsOf<float>(block, c);
  countAmongLevels<Layout>(src, roi, hist, spec.levelCount, levels);
}

// Normally counts each 16-bit value in the work buffer and sums the counters between levels
// afterwards, which costs time for the span of the levels however small the image is. Small images
// with few, even levels are searched like floats instead.
template <class Layout, class T>
  requires(sizeof(T) == 2)
void count(Image<const T> src, VekImageSize roi, uint32_t* const* hist, const HistogramSpec& spec,
           const VekHistogramSpec* block, uint8_t* workBuffer) {
  constexpr int channels = Layout::channels;
  WorkBuffer memory(workBuffer, toldBufferSize(elementType<T>, channels));
  uint32_t* const counters = memory.take<uint32_t>(channels * 65536, 1);
  const int32_t* levels[channels];
  int32_t first[channels], end[channels], most = 0;
  int64_t levelCount = 0;
  for (int c = 0; c < channels; ++c) {
    levels[c] = spec.levelsOf<int32_t>(block, c);
    first[c] = placeOf<T>(levels[c], 0);
    end[c] = placeOf<T>(levels[c], spec.levelCount[c] - 1);
    // The widest span in any channel stands for the cost of clearing and summing. Levels over all
    // 65536 values make the limits below 16384 pixels and 4096 levels, the latter for all channels
    // together.
    most = std::max(most, end[c] - first[c]);
    levelCount += spec.levelCount[c];
  }

  // For few pixels, so many counters take longer than to look for the levels, which have room in their place. Uneven
  // ones are found less quickly.
  if (areaOf(roi) < most / 4 && levelCount < most / 16) {
    // Lives until the block is left, so it covers the test for even levels as well as the search
    // in the return statement.
    const HiddenExceptions scope;
    const float* floats[channels];
    // The copies fit: there are fewer than 4096 levels here, and at least 65536 counters of the
    // same width.
    auto* to = reinterpret_cast<float*>(counters);
    for (int c = 0; c < channels; ++c) {
      floats[c] = to;
      // Adding the lowest value turns a place back into a level, now within the limits of T. For
      // 16s, 40000 becomes 32768, which is still above each element.
      for (int32_t k = 0; k < spec.levelCount[c]; ++k)
        storeOne(to++, (float)(placeOf<T>(levels[c], k) + std::numeric_limits<T>::lowest()));
    }
    // If the levels are uneven, their copies stay behind in the counters. Clearing wipes those
    // between the levels, and sumCounters doesn't read the others.
    if (LevelFinders<Layout>::areEven(floats, spec.levelCount))
      return countAmongLevels<Layout>(src, roi, hist, spec.levelCount, floats);
  }

  // Only those between the levels are cleared: what lies beyond is counted, too, but never asked for.
  for (int c = 0; c < channels; ++c)
    std::memset((void*)(counters + c * 65536 + first[c]), 0, (end[c] - first[c]) * sizeof(uint32_t));
  // Taking away the lowest value lets signed elements serve as indices: for 16s, -32768 meets
  // counter 0 of its channel and 0 meets counter 32768. No element can leave its channel's 65536
  // counters, so no range check is needed.
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const T* p = src.row(y);
    for (int32_t x = 0; x < roi.width; ++x, p += channels)
      for (int c = 0; c < channels; ++c)
        increase(counters + c * 65536 - std::numeric_limits<T>::lowest() + loadOne(p + c));
  }
  sumCounters<Layout, T>(counters, spec, block, hist);
}

template <class Layout, class T>
VekStatus histogram(Image<const T> src, VekImageSize roi, uint32_t* const* hist, const VekHistogramSpec* block,
                    uint8_t* workBuffer) {
  constexpr bool areFloats = std::is_same_v<T, float>;
  // In bytes and in 64 bits, so that wide rows don't overflow. The step must reach this length,
  // which also rules out negative steps.
  const int64_t rowLength = (int64_t)roi.width * Layout::channels * sizeof(T);
  if (Check check = Check()
                        .pointers(src.data, hist, block)
                        .require(areFloats || workBuffer != nullptr, vekStatusNullPointer)
                        .planes(hist, Layout::channels)
                        .size(roi)
                        .require(src.stride >= rowLength, vekStatusInvalidStep)) return check;
  // Works on a copy, since the block may lie at an unaligned address.
  const auto spec = readSpec<HistogramSpec>(block);
  // A spec for more channels than the image has will do; the spare ones are ignored.
  if (spec.tag != histogramTag || spec.channelCount < Layout::channels ||
      (spec.elementType == vekElement32f) != areFloats) return vekStatusInvalidArgument;
  // The block goes along with the copy, which holds the places of the levels but not the levels
  // themselves.
  count<Layout>(src, roi, hist, spec, block, workBuffer);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The roi is checked but doesn't affect either size, and the unnamed argument is ignored.
VEK_EXPORT vekiHistogramGetBufferSize(VekElementType elementType, VekImageSize roi, const int32_t* levelCounts,
                                      int32_t channelCount, int32_t, int32_t* specSize, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(levelCounts, specSize, bufferSize)
                        .size(roi)
                        .channels(channelCount, 1, 3, 4)) return check;
  for (int c = 0; c < channelCount; ++c) if (levelCounts[c] < 2) return vekStatusTooFewHistogramLevels;
  if (Check check = report(toldSize(levelCounts, channelCount), specSize)) return check;
  *bufferSize = toldBufferSize(elementType, channelCount);
  // An unsupported type is reported last, when both sizes have already been stored.
  return isUsualElement(elementType) ? vekStatusOk : vekStatusUnsupportedDataType;
}

VEK_EXPORT vekiHistogramInit(VekElementType elementType, const float* const levels[], const int32_t* levelCounts,
                             int32_t channelCount, VekHistogramSpec* spec) {
  if (Check check = Check()
                        .require(isUsualElement(elementType), vekStatusUnsupportedDataType)
                        .pointers(levels, levelCounts, spec)
                        .channels(channelCount, 1, 3, 4)) return check;
  // Goes through each channel before anything is written, so a refused call leaves the spec
  // untouched.
  for (int c = 0; c < channelCount; ++c) {
    if (Check check = Check().pointers(levels[c]).require(levelCounts[c] >= 2, vekStatusTooFewHistogramLevels))
      return check;
    // Levels must rise strictly, as the floats they were given as. For integer images 1.2 and 1.8
    // pass, though both are stored as 1 and enclose an empty bin.
    for (int32_t k = 0; k + 1 < levelCounts[c]; ++k)
      if (!(levels[c][k] < levels[c][k + 1])) return vekStatusLowerAboveUpper;  // also for a NaN
  }
  fillSpec(elementType, levelCounts, channelCount, spec, [=](int c, int32_t* to) {
    const float* const given = levels[c];
    const int32_t count = levelCounts[c];
    if (elementType == vekElement32f) std::memcpy((void*)to, given, count * sizeof(float));
    else for (int32_t k = 0; k < count; ++k) storeOne(to + k, toInteger(given[k]));
  });
  return vekStatusOk;
}

VEK_EXPORT vekiHistogramUniformInit(VekElementType elementType, const float* lowerLevels, const float* upperLevels,
                                    const int32_t* levelCounts, int32_t channelCount, VekHistogramSpec* spec) {
  if (Check check = Check()
                        .require(isUsualElement(elementType), vekStatusUnsupportedDataType)
                        .pointers(lowerLevels, upperLevels, levelCounts, spec)
                        .channels(channelCount, 1, 3, 4)) return check;
  // Made anew for checking and for storing, so nothing has to be kept for each channel.
  const auto levelsOf = [=](int c) { return EvenLevels(lowerLevels[c], upperLevels[c], levelCounts[c]); };
  VekStatus status = vekStatusOk;
  for (int c = 0; c < channelCount; ++c) {
    if (levelCounts[c] < 2) return vekStatusTooFewHistogramLevels;
    const EvenLevels levels = levelsOf(c);
    // There is no even distance from an infinite level.
    const bool hasStart = levels.count == 2 || std::isfinite(levels.first);
    // Two levels have none between them, so the first may then be infinite. The comparison also
    // fails for a NaN.
    if (!(levels.first < levels.last && hasStart)) return vekStatusLowerAboveUpper;
    // Steps below 1 make integer levels coincide: five from 0 to 2 become 0, 0, 1, 1 and 2, with
    // two empty bins. This is only a warning, and the spec is still filled, unless a later channel
    // is refused.
    if (elementType != vekElement32f && levels.step < 1) status = vekStatusRegionClippedWarning;
  }
  fillSpec(elementType, levelCounts, channelCount, spec,
           [=](int c, int32_t* to) { levelsOf(c).store(elementType, to); });
  return status;
}

VEK_EXPORT vekiHistogramGetLevels(const VekHistogramSpec* spec, float* const levels[]) {
  if (Check check = Check().pointers(spec, levels)) return check;
  const auto read = readSpec<HistogramSpec>(spec);
  if (read.tag != histogramTag) return vekStatusInvalidArgument;
  // Gives back what was stored, not what was passed in: for integer images a level of 2.7 returns
  // as 2.
  for (int c = 0; c < read.channelCount; ++c)
    for (int32_t k = 0; k < read.levelCount[c]; ++k)
      if (read.elementType == vekElement32f) levels[c][k] = loadOne(read.levelsOf<float>(spec, c) + k);
      else levels[c][k] = (float)loadOne(read.levelsOf<int32_t>(spec, c) + k);
  return vekStatusOk;
}

// The element type selects the count() overload. The 8u functions insist on a work buffer like the
// 16-bit ones, though they don't use it.
#define HISTOGRAM(type, layout)                                                                                      \
  VEK_EXPORT vekiHistogram_##type##_##layout##R(const Element##type* src, int32_t srcStride, VekImageSize roi,       \
                                                ConstantFor<layout, uint32_t*> hist, const VekHistogramSpec* spec,   \
                                                uint8_t* workBuffer) {                                               \
    return histogram<layout, Element##type>({src, srcStride}, roi, pointerTo<uint32_t*>(hist), spec, workBuffer);    \
  }
VEK_OPAQUE_LAYOUTS(HISTOGRAM, 8u)
VEK_OPAQUE_LAYOUTS(HISTOGRAM, 16u)
VEK_OPAQUE_LAYOUTS(HISTOGRAM, 16s)
VEK_OPAQUE_LAYOUTS(HISTOGRAM, 32f)
