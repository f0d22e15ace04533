// Look-up tables applied to images.
#include <array>

#include "frame/exports.h"
#include "tables/level_finder.h"
#include "tables/look_up.h"
#include "tables/lut_spec.h"

namespace vek {

namespace {

// --- Integers -----------------------------------------------------------------------------------------------------

template <class Layout, class T>
void apply(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, const uint8_t* spec) {
  // The base is shifted so that signed elements index directly: for 16s it lies 32768 entries into
  // the first table. Element -32768 of channel 1 then reads entry 32768 + 65536 - 32768 = 65536,
  // the first of the second table.
  const T* const zero = reinterpret_cast<const T*>(spec + lutTables) - std::numeric_limits<T>::lowest();
  lookUp<Layout>(src, dst, roi, [=](int c, T x) __attribute__((always_inline)) {
    return loadOne(zero + (c << 8 * sizeof(T)) + x);
  });
}

// --- Floats -------------------------------------------------------------------------------------------------------

// A channel's curve between its levels k and k + 1. All is read at any address.
template <LutMethod method>
struct Curve {
  int32_t count, firstOrigin, lastOrigin;
  const float *levels, *values;
  // Init fills slopes for the linear method alone and cubics for the cubic one, so only the
  // pointer that `method` calls for may be read.
  const double* slopes;
  const Cubic* cubics;

  Curve(const FloatLut& lut, const uint8_t& block, int c)
      : count(lut.levelCount[c]), firstOrigin(lut.firstOrigin[c]), lastOrigin(lut.lastOrigin[c]),
        levels(lut.levels[c].in(block)), values(lut.values[c].in(block)), slopes(lut.slopes[c].in(block)),
        cubics(lut.cubics[c].in(block)) {}

  VEK_INLINE float operator()(float x, int32_t k) const {
    if constexpr (method == lutNearest) {
      return loadOne(values + k);
    } else if constexpr (method == lutLinear) {
      return (float)((x - loadOne(levels + k)) * loadOne(slopes + k) + loadOne(values + k));
    } else {
      // A cubic is relative to the second of its four points, which for an end interval isn't
      // level k: with 6 levels and origins 1 to 3, interval 0 uses level 1 and interval 4 uses
      // level 3. Where an end interval has a line instead, init widens the bounds to k itself.
      const int32_t origin = std::clamp(k, firstOrigin, lastOrigin);
      const Cubic cubic = loadOne(cubics + k);
      // Subtracted as floats, like the points in cubicOf(), and only then widened.
      const double t = x - loadOne(levels + origin), t2 = t * t;
      return (float)((cubic.cubic * t2 + cubic.linear) * t + (loadOne(values + origin) + cubic.quadratic * t2));
    }
  }

  // Equal levels pass; a NaN fails, as the comparison is negated.
  bool increases() const {
    for (int32_t k = 0; k + 1 < count; ++k) if (!(loadOne(levels + k) <= loadOne(levels + k + 1))) return false;
    return true;
  }
  // The first interval that holds x, or -1.
  int32_t intervalOf(float x) const {
    // Equal levels enclose nothing, and a NaN is in no interval. Where intervals overlap the first
    // wins, whereas integer tables keep the last.
    for (int32_t k = 0; k + 1 < count; ++k)
      if (x >= loadOne(levels + k) && loadOne(levels + k + 1) > x) return k;
    return -1;
  }
};

template <class Layout, LutMethod method>
void applyCurves(Image<const float> src, Image<float> dst, VekImageSize roi, const FloatLut& lut,
                 const uint8_t& block) {
  const auto curves = [&]<int... c>(std::integer_sequence<int, c...>) {
    return std::array{Curve<method>(lut, block, c)...};
  }(std::make_integer_sequence<int, Layout::colours>());

  const size_t length = (size_t)roi.width * Layout::channels;
  // One comparison covers both ends: -1 turns into 4294967295, and count - 1 or more means at or
  // above the last level. Such elements are copied unchanged, as are NaNs.
  const auto put = [&](float* to, int c, float x, int32_t k) __attribute__((always_inline)) {
    // One branch: which way it goes may be anyone's guess.
    storeOne(to, (uint32_t)k < (uint32_t)(curves[c].count - 1) ? curves[c](x, k) : x);
  };
  // The finders need levels that don't decrease, so one unordered channel sends all of them to the
  // search below.
  if (std::all_of(curves.begin(), curves.end(), [](const auto& curve) { return curve.increases(); })) {
    const float* levels[Layout::colours];
    for (int c = 0; c < Layout::colours; ++c) levels[c] = curves[c].levels;
    const LevelFinders<Layout> finders(levels, lut.levelCount, roi);
    for (ptrdiff_t y = 0; y < roi.height; ++y) {
      float* const to = dst.row(y);
      finders.forEach(src.row(y), length, [&](size_t i, int c, float x, int32_t found) __attribute__((always_inline)) {
        // With levels 0, 10, 10, 20, element 10 has found = 3 and so uses interval 2, past the
        // empty one.
        put(to + i, c, x, found - 1);
      });
    }
  } else {
    for (ptrdiff_t y = 0; y < roi.height; ++y)
      for (size_t i = 0; i < length; i += Layout::channels)
        for (int c = 0; c < Layout::colours; ++c) {
          const float x = loadOne(src.row(y) + i + c);
          put(dst.row(y) + i + c, c, x, curves[c].intervalOf(x));
        }
  }
}

template <class Layout>
void apply(Layout, Image<const float> src, Image<float> dst, VekImageSize roi, const uint8_t* spec) {
  const auto lut = readSpec<FloatLut>(spec);
  // Init stores linear for cubic if a channel has fewer than four levels.
  if (lut.method == lutNearest) applyCurves<Layout, lutNearest>(src, dst, roi, lut, *spec);
  else if (lut.method == lutLinear) applyCurves<Layout, lutLinear>(src, dst, roi, lut, *spec);
  else applyCurves<Layout, lutCubic>(src, dst, roi, lut, *spec);
}

// ------------------------------------------------------------------------------------------------------------------

template <class Layout, class T>
VekStatus lut(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, const VekLutSpec* spec) {
  // The pointers are checked before isLutFor() is given the spec.
  if (Check check = Check().pointers(src.data, dst.data, spec).strides(src.stride, dst.stride).size(roi)) return check;
  if (!isLutFor<Layout, T>(spec)) return vekStatusInvalidArgument;
  // Float images choose the more specialised overload, with curves; integers go through the
  // tables.
  apply(Layout(), src, dst, roi, reinterpret_cast<const uint8_t*>(spec));
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define LUT(type, layout) VEK_ONE_IMAGE(LUT, type, layout, , lut, (const VekLutSpec*, spec))
VEK_LAYOUTS(LUT, 8u)
VEK_LAYOUTS(LUT, 16u)
VEK_LAYOUTS(LUT, 16s)
VEK_LAYOUTS(LUT, 32f)
