// Sizes and initialisation of look-up tables.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "tables/lut_spec.h"

namespace vek {

namespace {

// --- Checks and sizes ---------------------------------------------------------------------------------------------

bool isLutMethod(VekInterpolationMethod method) {
  return method == vekInterpNearest || method == vekInterpLinear || method == vekInterpCubic;
}
LutMethod lutMethod(VekInterpolationMethod method) {
  return method == vekInterpNearest ? lutNearest : method == vekInterpLinear ? lutLinear : lutCubic;
}

// How many channels have a curve; 0 for codes that there are not.
int coloursOf(VekChannelCode layout) {
  switch (layout) {
    case vekChannelsC1: return 1;
    case vekChannelsC3: case vekChannelsAC4: return 3;
    case vekChannelsC4: return 4;
    default: return 0;
  }
}

Check checkCounts(const int32_t* counts, int colours) {
  return Check().require(std::all_of(counts, counts + colours, [](int32_t n) { return n >= 2; }),
                         vekStatusTooFewLutLevels);
}

template <class P>
Check checkCurves(const P* const values[], const P* const levels[], const int32_t* counts, int colours) {
  if (Check check = Check().planes(values, colours).planes(levels, colours)) return check;
  return checkCounts(counts, colours);
}

bool allowsCubics(const int32_t* counts, int colours) {
  return std::all_of(counts, counts + colours, [](int32_t n) { return n >= 4; });
}

// The size that callers are told, for specs of more parts than this one has.
int64_t specSize(LutMethod method, VekElementType type, VekChannelCode layout, const int32_t* counts) {
  const int colours = coloursOf(layout);
  const int64_t levels = std::accumulate(counts, counts + colours, (int64_t)0), intervals = levels - colours;
  const int64_t points = method == lutNearest && layout == vekChannelsC1 ? 8 * levels : padded(8 * levels, 64);
  const int64_t beginning = 184;
  if (type == vekElement8u) return beginning + 256 * colours;
  if (type != vekElement32f) {
    const bool hasPoints = method == lutNearest && (layout == vekChannelsC1 || layout == vekChannelsC3);
    return beginning + 131072 * colours + (hasPoints ? points : 0);
  }
  if (method == lutNearest) return beginning + points;
  return beginning + points + (method == lutCubic && allowsCubics(counts, colours) ? 24 : 8) * intervals;
}

// --- Cubics -------------------------------------------------------------------------------------------------------

// The first of the four points whose cubic serves interval k.
int32_t firstPointFor(int32_t k, int32_t count) { return std::min(std::max(k - 1, 0), count - 4); }

// The cubic through the origin and three more points. Its operations are in this order for bits' sake.
Cubic cubicThrough(double a, double atA, double b, double atB, double c, double atC) {
  const double a2 = a * a, a3 = a2 * a, b2 = b * b, b3 = b2 * b, c2 = c * c, c3 = c2 * c;
  const double m1 = b2 * a3 - a2 * b3, m2 = c2 * b3 - b2 * c3, m3 = a2 * c3 - c2 * a3;
  const double scale = 1 / (m1 * c + (m3 * b + m2 * a));
  return {(m1 * atC + (m3 * atB + m2 * atA)) * scale,
          ((a3 * c - a * c3) * atB + ((b3 * a - a3 * b) * atC + (b * c3 - c * b3) * atA)) * scale,
          ((a2 * b - b2 * a) * atC + ((c2 * a - a2 * c) * atB + (b2 * c - c2 * b) * atA)) * scale};
}

// The same for the four points that start here, relative to the second. Floats are subtracted as such.
template <class P>
Cubic cubicOf(const P* levels, const P* values) {
  using Difference = std::conditional_t<std::is_same_v<P, float>, float, double>;
  const auto from1 = [](const P* p, int i) { return (double)((Difference)p[i] - (Difference)p[1]); };
  const double a = from1(levels, 0), b = from1(levels, 2), c = from1(levels, 3);
  // In some rounding modes, equal levels would give a cubic of huge numbers.
  if (a == 0 || b == 0 || c == 0 || a == b || b == c || c == a) return {NAN, NAN, NAN};
  return cubicThrough(a, from1(values, 0), b, from1(values, 2), c, from1(values, 3));
}

// There is none where levels are equal, as at a step, or infinite. The interval's line serves instead.
bool exists(const Cubic& cubic) { return std::isfinite(cubic.linear); }

// --- Tables of integers -------------------------------------------------------------------------------------------

// A value with the half that rounds it.
template <class T>
T entryFor(double y) {
  using Limits = std::numeric_limits<T>;
  return std::isnan(y) ? (T)0 : (T)std::floor(std::clamp<double>(y, Limits::lowest(), Limits::max()));
}

// An interval's entries from element x on: fill(x, count, entries), where `entries` may start at any address.
template <class T>
struct Interval {
  const int32_t *levels, *values;
  int32_t k, count;

  void nearest(int32_t, int32_t n, T* to) const {
    for (int32_t i = 0; i < n; ++i) storeOne(to + i, entryFor<T>(values[k]));
  }

  void linear(int32_t x, int32_t n, T* to) const {
    const double slope = ((double)values[k + 1] - values[k]) / ((double)levels[k + 1] - levels[k]);
    const double atZero = (values[k] + 0.5) - levels[k] * slope;
    for (int32_t i = 0; i < n; ++i) storeOne(to + i, entryFor<T>((x + i) * slope + atZero));
  }

  void cubic(int32_t x, int32_t n, T* to) const {
    const int32_t first = firstPointFor(k, count), origin = first + 1;
    const Cubic curve = cubicOf(levels + first, values + first);
    if (!exists(curve)) return linear(x, n, to);
    const auto [p1, p2, p3] = curve;
    const double base = values[origin] + 0.5;
    // Pairs of bytes are summed in another order, which shows where a value is halfway between two.
    const int32_t paired = sizeof(T) == 1 ? n / 2 * 2 : 0;
    for (int32_t i = 0; i < n; ++i) {
      const double t = (double)(x + i) - levels[origin], t2 = t * t;
      const double y = i < paired ? ((p1 * t + base) + (t * p3) * t2) + t2 * p2
                                  : (p3 * t2 + p1) * t + (t2 * p2 + base);
      storeOne(to + i, entryFor<T>(y));
    }
  }
};

// The entries of all elements. Later intervals replace earlier ones, should levels not increase.
template <class T>
void fillTable(LutMethod method, const int32_t* levels, const int32_t* values, int32_t count, T* table) {
  constexpr int32_t first = std::numeric_limits<T>::lowest(), end = std::numeric_limits<T>::max() + 1;
  T* const zero = table - first;
  const auto keep = [=](int32_t from) { for (int32_t x = from; x < end; ++x) storeOne(zero + x, (T)x); };
  keep(first);
  for (int32_t k = 0; k + 1 < count; ++k) {
    const int32_t from = std::max(levels[k], first), to = std::min(levels[k + 1], end), n = to - from;
    if (to <= from) continue;
    const Interval<T> interval{levels, values, k, count};
    // A level itself has its value.
    if (method == lutNearest || (n == 1 && from == levels[k])) interval.nearest(from, n, zero + from);
    else if (method == lutLinear) interval.linear(from, n, zero + from);
    else interval.cubic(from, n, zero + from);
  }
  keep(std::max(levels[count - 1], first));
}

template <class T>
[[gnu::noinline]] void fillSpec(LutMethod method, uint32_t tag, int colours, const int32_t* const values[],
                                const int32_t* const levels[], const int32_t* counts, ToldSize told, uint8_t* block) {
  constexpr size_t entries = (size_t)1 << (8 * sizeof(T));
  T* const tables = Parts(lutTables, told, 1).take<T>(colours * entries).in(*block);
  for (int c = 0; c < colours; ++c) fillTable(method, levels[c], values[c], counts[c], tables + c * entries);
  writeSpec(block, tag);
}

// --- Floats -------------------------------------------------------------------------------------------------------

// Intervals that are empty get something, too: no element will ask for it.
template <class>
[[gnu::noinline]] void fillSpec(LutMethod method, uint32_t tag, int colours, const float* const values[],
                                const float* const levels[], const int32_t* counts, ToldSize told, uint8_t* block) {
  FloatLut spec = {tag, method, {}, {}, {}, {}, {}, {}, {}};
  Parts parts(lutTables, told, 1);
  for (int c = 0; c < colours; ++c) {
    const int32_t n = spec.levelCount[c] = counts[c];
    float* const v = (spec.values[c] = parts.take<float>(n)).in(*block);
    float* const l = (spec.levels[c] = parts.take<float>(n)).in(*block);
    std::memcpy((void*)v, values[c], n * sizeof(float));
    std::memcpy((void*)l, levels[c], n * sizeof(float));
    // No line begins at -infinity: from the lowest float on, the next level's value holds.
    if (method != lutNearest)
      for (int32_t k = n - 2; k >= 0; --k)
        if (levels[c][k] == -std::numeric_limits<float>::infinity()) {
          storeOne(l + k, std::numeric_limits<float>::lowest());
          storeOne(v + k, loadOne(v + k + 1));
        }
  }
  for (int c = 0; c < colours; ++c) {
    const int32_t n = counts[c];
    const float *const v = spec.values[c].in(*block), *const l = spec.levels[c].in(*block);
    const auto slope = [=](int32_t k) {
      return (loadOne(v + k + 1) - loadOne(v + k)) / (loadOne(l + k + 1) - loadOne(l + k));
    };
    if (method == lutLinear) {
      double* const slopes = (spec.slopes[c] = parts.take<double>(n - 1)).in(*block);
      for (int32_t k = 0; k + 1 < n; ++k) storeOne(slopes + k, slope(k));
    } else if (method == lutCubic) {
      Cubic* const cubics = (spec.cubics[c] = parts.take<Cubic>(n - 1)).in(*block);
      spec.firstOrigin[c] = 1, spec.lastOrigin[c] = n - 3;
      for (int32_t k = 0; k + 1 < n; ++k) {
        const int32_t first = firstPointFor(k, n);
        Cubic cubic = cubicOf(levels[c] + first, values[c] + first);
        if (!exists(cubic)) {
          cubic = {slope(k), 0, 0};
          if (k == 0) spec.firstOrigin[c] = 0;
          if (k == n - 2) spec.lastOrigin[c] = n - 2;
        }
        storeOne(cubics + k, cubic);
      }
    }
  }
  writeSpec(block, spec);
}

// --- The functions ------------------------------------------------------------------------------------------------

// T is the images' type, and P that of the points.
template <class T, class P>
VekStatus init(VekInterpolationMethod interpolation, VekChannelCode layout, VekImageSize roi, const P* const values[],
               const P* const levels[], const int32_t* counts, VekLutSpec* spec) {
  const int colours = coloursOf(layout);
  if (Check check = Check()
                        .require(isLutMethod(interpolation), vekStatusUnsupportedInterpolation)
                        .size(roi)
                        .pointers(values, levels, counts, spec)
                        .require(colours > 0, vekStatusUnsupportedChannel)) return check;

  LutMethod method = lutMethod(interpolation);
  const uint32_t tag = lutTag<T>(method, layout);
  const bool oneByOne = sizeof(T) == 2 ? method == lutNearest : sizeof(T) == 4 && method != lutCubic;
  for (int c = 0, n = oneByOne ? 1 : colours; c < colours; c += n)
    if (Check check = checkCurves(values + c, levels + c, counts + c, n)) return check;

  const int64_t told = specSize(method, elementType<T>, layout, counts);
  if (method == lutCubic && !allowsCubics(counts, colours)) method = lutLinear;
  const HiddenExceptions hidden;  // equal levels divide by 0
  fillSpec<T>(method, tag, colours, values, levels, counts, told, reinterpret_cast<uint8_t*>(spec));
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiLUT_GetSize(VekInterpolationMethod interpolation, VekElementType elementType,
                           VekChannelCode channelCode, VekImageSize roi, const int32_t* levelCounts,
                           int32_t* size) {
  if (Check check = Check()
                        .require(isLutMethod(interpolation), vekStatusUnsupportedInterpolation)
                        .pointers(levelCounts, size)
                        .size(roi)
                        .require(coloursOf(channelCode) > 0, vekStatusUnsupportedChannel)) return check;
  if (Check check = checkCounts(levelCounts, coloursOf(channelCode))) return check;
  if (!isUsualElement(elementType)) return vekStatusUnsupportedDataType;
  return report(specSize(lutMethod(interpolation), elementType, channelCode, levelCounts), size);
}

#define INIT(type, P)                                                                                                 \
  VEK_EXPORT vekiLUT_Init_##type(VekInterpolationMethod interpolation, VekChannelCode channelCode, VekImageSize roi,  \
                                 const P* const values[], const P* const levels[], const int32_t* levelCounts,        \
                                 VekLutSpec* spec) {                                                                  \
    return init<Element##type>(interpolation, channelCode, roi, values, levels, levelCounts, spec);                   \
  }
INIT(8u, int32_t)
INIT(16u, int32_t)
INIT(16s, int32_t)
INIT(32f, float)
