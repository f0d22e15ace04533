/*
 * Checks the vekiLUT and vekiLUTPalette functions through their C interface. For a curve, the size
 * is asked for first, a spec is initialised in memory of that size, and the spec is then applied
 * to rows or images whose results are compared with tables worked out by hand or with a plain
 * search. Integer tables are checked over the whole range of their type, floats bit by bit. Later
 * tests pin the sizes and the order in which bad arguments are noticed, mostly with calls that are
 * wrong in several ways at once. Palettes need no spec and are compared with direct indexing.
 */
#include "vek/lut.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <numeric>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/forms.h"

namespace {

// Levels and values run in parallel. Neighbouring levels bound half-open intervals, so n levels
// make n - 1 of them, and an element outside, the last level included, keeps its value: with
// levels 0 and 10, 9 is mapped and 10 is not.
template <class P>
struct Curve {
  std::vector<P> levels, values;
};

// Lays the curves out as the C functions take them, one pointer and one count per channel. The
// pointers borrow from the vectors, so the curves must outlive this object. Channels without a
// curve keep null and 0. There is room for four curves and no check for more.
template <class P>
struct Arguments {
  const P *levels[4] = {}, *values[4] = {};
  int32_t counts[4] = {};

  explicit Arguments(const std::vector<Curve<P>>& curves) {
    for (size_t c = 0; c < curves.size(); ++c) {
      levels[c] = curves[c].levels.data();
      values[c] = curves[c].values.data();
      counts[c] = (int32_t)curves[c].levels.size();
    }
  }
};

// The unnamed first parameter is a tag: its type picks the function for an element type, so that
// templates can write init(T(), ...). The rest is passed on as it comes.
VekStatus init(uint8_t, auto... arguments) { return vekiLUT_Init_8u(arguments...); }
VekStatus init(uint16_t, auto... arguments) { return vekiLUT_Init_16u(arguments...); }
VekStatus init(int16_t, auto... arguments) { return vekiLUT_Init_16s(arguments...); }
VekStatus init(float, auto... arguments) { return vekiLUT_Init_32f(arguments...); }

// On failure the expectation is recorded and 0 returned, so callers go on with an empty size.
int32_t sizeOf(VekInterpolationMethod method, VekElementType type, VekChannelCode layout, const int32_t* counts) {
  int32_t size = 0;
  EXPECT_EQ(vekiLUT_GetSize(method, type, layout, {1, 1}, counts, &size), vekStatusOk);
  return size;
}

// Owns the memory of one initialised spec. The public constructor delegates so that one temporary
// Arguments lives long enough to serve both the size query and the initialisation.
template <class T>
class Lut {
 public:
  template <class P>
  Lut(VekInterpolationMethod method, VekChannelCode layout, const std::vector<Curve<P>>& curves)
      : Lut(method, layout, Arguments<P>(curves)) {}

  // Lets a Lut stand wherever the C functions want a spec. The pointer is good only while the Lut
  // lives.
  operator const VekLutSpec*() const { return memory_.as<VekLutSpec>(); }

 private:
  // P is the type of the curve's points, int32_t for integer elements and float for float, while T
  // is the type of the elements looked up. Memory is sized in the initialiser list, before the
  // body fills it.
  template <class P>
  Lut(VekInterpolationMethod method, VekChannelCode layout, const Arguments<P>& a)
      : memory_(sizeOf(method, kit::elementType<T>, layout, a.counts)) {
    EXPECT_EQ(init(T(), method, layout, VekImageSize{1, 1}, a.values, a.levels, a.counts, memory_.as<VekLutSpec>()),
              vekStatusOk);
  }

  kit::CallerMemory memory_;
};

// One row of n elements in one channel. The step counts bytes, hence n, 2 * n and 4 * n in the
// overloads.
VekStatus applyInPlace(uint8_t* row, int32_t n, const VekLutSpec* lut) { return vekiLUT_8u_C1IR(row, n, {n, 1}, lut); }
VekStatus applyInPlace(uint16_t* row, int32_t n, const VekLutSpec* lut) {
  return vekiLUT_16u_C1IR(row, 2 * n, {n, 1}, lut);
}
VekStatus applyInPlace(int16_t* row, int32_t n, const VekLutSpec* lut) {
  return vekiLUT_16s_C1IR(row, 2 * n, {n, 1}, lut);
}
VekStatus applyInPlace(float* row, int32_t n, const VekLutSpec* lut) {
  return vekiLUT_32f_C1IR(row, 4 * n, {n, 1}, lut);
}

// What becomes of every value of T.
template <class T>
class Table {
 public:
  // One past the largest value, which needs the wider type: 256 for bytes, 65536 for uint16_t. A
  // 32-bit T would overflow here.
  static constexpr int32_t first = std::numeric_limits<T>::lowest(), end = std::numeric_limits<T>::max() + 1;

  // The row starts as the values of T in rising order and is looked up in place, so the result for
  // x ends up at index x - first. For int16_t, -32768 is at 0 and 0 at 32768.
  Table(VekInterpolationMethod method, const Curve<int32_t>& curve) : row_(end - first) {
    std::iota(row_.begin(), row_.end(), (T)first);
    EXPECT_EQ(applyInPlace(row_.data(), end - first, Lut<T>(method, vekChannelsC1, std::vector{curve})), vekStatusOk);
  }
  int32_t operator[](int32_t x) const { return row_[x - first]; }

 private:
  std::vector<T> row_;
};

// --- Curves of integers -------------------------------------------------------------------------------------------

struct IntegerCase {
  VekInterpolationMethod method;
  Curve<int32_t> curve;
  // Elements before this one, and those past the end of `expected`, must come out unchanged. An
  // empty `expected` thus demands that the curve changes nothing.
  int32_t from;
  std::vector<int32_t> expected;  // of the elements `from` on
};

// Goes through the full range of T, so that a curve reaching too far is noticed as well as a wrong
// value. The assertion leaves the function at the first mismatch, and later cases are then not
// run.
template <class T>
void expectTables(const std::vector<IntegerCase>& cases) {
  for (const IntegerCase& c : cases) {
    SCOPED_TRACE(testing::Message() << "method " << c.method << ", levels " << testing::PrintToString(c.curve.levels));
    const Table<T> table(c.method, c.curve);
    const int32_t to = c.from + (int32_t)c.expected.size();
    for (int32_t x = table.first; x < table.end; ++x)
      ASSERT_EQ(table[x], c.from <= x && x < to ? c.expected[x - c.from] : x) << "at " << x;
  }
}

// Values lie between 0 and 108, so no type has to clamp and one list serves the three integer
// types. The points 0, 4, 32, 108 at 0, 4, 8, 12 are x * x * x / 16: 6 gives 13.5 and so 14, 10
// gives 62.5 and so 63. With levels 3, 8, 5, 9, the elements 5 to 7 lie in both [3, 8) and [5, 9)
// and take 3 from the latter.
const std::vector<IntegerCase> curvesOfAnyType = {
    {vekInterpNearest, {{2, 4, 7}, {50, 60, 70}}, 2, {50, 50, 60, 60, 60}},
    {vekInterpLinear, {{0, 10}, {0, 5}}, 0, {0, 1, 1, 2, 2, 3, 3, 4, 4, 5}},  // halves go up
    {vekInterpCubic, {{0, 10}, {0, 5}}, 0, {0, 1, 1, 2, 2, 3, 3, 4, 4, 5}},   // too few points
    {vekInterpCubic, {{0, 4, 8, 12}, {0, 4, 32, 108}}, 0, {0, 0, 1, 2, 4, 8, 14, 21, 32, 46, 63, 83}},
    {vekInterpLinear, {{5, 6, 7}, {9, 100, 7}}, 5, {9, 100}},
    // Levels that don't increase: the last interval that holds an element counts.
    {vekInterpNearest, {{10, 5, 20}, {7, 9, 11}}, 5, std::vector<int32_t>(15, 9)},
    {vekInterpNearest, {{3, 8, 5, 9}, {1, 2, 3, 4}}, 3, {1, 1, 3, 3, 3, 3}},
    // There is no cubic through equal levels, so that lines meet at a step.
    {vekInterpCubic, {{3, 3, 4, 4, 5}, {1, 2, 3, 4, 5}}, 3, {2, 4}},
    {vekInterpCubic, {{0, 4, 4, 8, 12}, {0, 4, 58, 50, 54}}, 0, {0, 1, 2, 3, 58, 56, 54, 52, 50, 51, 52, 53}},
    {vekInterpLinear, {{-80000, -70000}, {1, 2}}, 0, {}},
    {vekInterpLinear, {{70000, 80000}, {1, 2}}, 0, {}},
};

TEST(Lut, CurvesOfBytes) {
  expectTables<uint8_t>(curvesOfAnyType);
  // Looks at chosen entries where a whole table would be long to write.
  const auto expectEntries = [](VekInterpolationMethod method, const Curve<int32_t>& curve,
                                const std::map<int32_t, int32_t>& entries) {
    const Table<uint8_t> table(method, curve);
    for (const auto& [x, y] : entries) EXPECT_EQ(table[x], y) << x << " of " << testing::PrintToString(curve.levels);
  };
  // Halves go up here too: 128 * 255 / 256 is 127.5 and gives 128, whereas 254 gives 253.01 and
  // stays at 253.
  expectEntries(vekInterpLinear, {{0, 256}, {0, 255}}, {{128, 128}, {254, 253}, {255, 254}});
  // The slope is 4, so 88 gives 252 and 89 would give 256, which is clamped to 255. Elements up to
  // 25 clamp to 0 from below. The last level, 100, is outside and stays.
  expectEntries(vekInterpLinear, {{0, 100}, {-100, 300}},
                {{25, 0}, {26, 4}, {88, 252}, {89, 255}, {99, 255}, {100, 100}});
  // The interval begins below the range of bytes, so the line has to be entered halfway: 0 gives
  // 10.
  expectEntries(vekInterpLinear, {{-10, 10}, {0, 20}}, {{0, 10}, {9, 19}, {10, 10}});
  // The level 300 is past the last byte but still sets the slope: 255 gives 127.5, rounded to 128.
  expectEntries(vekInterpLinear, {{0, 300, 400}, {0, 150, 7}}, {{255, 128}});
  expectEntries(vekInterpNearest, {{0, 255, 400}, {-5, 3, 7}}, {{0, 0}, {254, 0}, {255, 3}});
  // The fifth and the eighth element lie halfway between two integers, and are summed in different orders.
  expectEntries(vekInterpCubic, {{0, 1, 5, 8}, {38, 58, 48, 9}}, {{4, 59}, {6, 34}, {7, 21}});
}

TEST(Lut, CurvesOfWords) {
  expectTables<uint16_t>(curvesOfAnyType);
  expectTables<int16_t>(curvesOfAnyType);
  // The cubic is exactly 59.5 at 4. Words round it up, while the bytes above get 59 for the same
  // curve, so the two results are pinned separately.
  EXPECT_EQ(Table<uint16_t>(vekInterpCubic, {{0, 1, 5, 8}, {38, 58, 48, 9}})[4], 60);

  // Levels equal to values over the full range of int16_t: rounding must not move a single
  // element, though the outer intervals are over 32000 wide. 32767 is the last level and is left
  // alone anyway.
  std::vector<IntegerCase> identities;
  for (const auto method : {vekInterpLinear, vekInterpCubic})
    identities.push_back({method, {{-32768, -100, 9, 32767}, {-32768, -100, 9, 32767}}, 0, {}});
  expectTables<int16_t>(identities);
  // Halves go up for negative results as well, not away from zero: the cubic gives -62.5 at -10
  // and so -62, -13.5 at -6 and so -13, and -0.5 at -2 and so 0.
  expectTables<int16_t>({
      {vekInterpLinear, {{0, 10}, {-10, 0}}, 0, {-10, -9, -8, -7, -6, -5, -4, -3, -2, -1}},
      {vekInterpCubic, {{-12, -8, -4, 0}, {-108, -32, -4, 0}}, -12,
       {-108, -83, -62, -46, -32, -21, -13, -8, -4, -2, 0, 0}},
      {vekInterpNearest, {{-32768, -32766, 0}, {-40000, 40000, 0}}, -32768, [] {
         // The elements from -32768 to -1. The first two take -40000, clamped to -32768, the
         // others 40000, clamped to 32767.
         std::vector<int32_t> expected(32768, 32767);
         expected[0] = expected[1] = -32768;
         return expected;
       }()},
  });
}

// --- Curves of floats ---------------------------------------------------------------------------------------------

constexpr float infinity = std::numeric_limits<float>::infinity();

// Compares bits, since a NaN equals nothing, itself included, and -0.0 equals 0. An element left
// alone must therefore keep its sign and its payload. `expected` needs at least as many entries as
// `elements`.
void expectCurve(VekInterpolationMethod method, const Curve<float>& curve, const std::vector<float>& elements,
                 const std::vector<float>& expected) {
  auto row = elements;
  // The temporary vector is gone after this statement, so the lookup below works only if the spec
  // holds its own copy of the points.
  const Lut<float> lut(method, vekChannelsC1, std::vector{curve});
  EXPECT_EQ(applyInPlace(row.data(), (int32_t)row.size(), lut), vekStatusOk);
  for (size_t i = 0; i < row.size(); ++i)
    EXPECT_EQ(std::bit_cast<uint32_t>(row[i]), std::bit_cast<uint32_t>(expected[i]))
        << elements[i] << " gives " << row[i] << ", method " << method << ", levels "
        << testing::PrintToString(curve.levels);
}

TEST(Lut, CurvesOfFloats) {
  // A NaN whose quiet bit is clear. Arithmetic on it would set that bit, so finding it unchanged
  // shows that elements, and the values of the nearest method, are merely moved.
  const float signalling = std::bit_cast<float>(0x7F812345);
  const float noNumber = std::bit_cast<float>(0xFFC54321);
  // At the step the later value counts: 5 belongs to [5, 6) and gives 3, while 4 is on the line
  // from 1 to 2 and gives 1.8.
  expectCurve(vekInterpLinear, {{0, 5, 5, 6}, {1, 2, 3, 4}}, {4, 5, 5.5f, -3e38f}, {1.8f, 3, 3.5f, -3e38f});
  // The first four points are squares and have no step among them, so 1.5 gives 2.25 although the
  // last two levels are equal.
  expectCurve(vekInterpCubic, {{0, 1, 2, 3, 3}, {0, 1, 4, 9, 16}}, {0.5f, 1.5f}, {0.25f, 2.25f});

  const kit::MaskedExceptions masked;
  // Where intervals overlap, floats take the first, unlike the integer tables: with levels 0, 2,
  // 1, 3, the element 1.5 takes the value of [0, 2). An interval with one infinite end gives the
  // value at its finite end: -5 gives 3 and 3e38 gives 4. The cubic through squares at 0, 2, 1, 3
  // still gives squares, as the order of its points doesn't matter.
  const struct {
    VekInterpolationMethod method;
    Curve<float> curve;
    std::vector<float> elements, expected;
  } cases[] = {
      {vekInterpNearest, {{0, 1, 2}, {10, signalling, 30}}, {-0.0f, 0.5f, 1.5f, 2, -1, signalling, noNumber},
       {10, 10, signalling, 2, -1, signalling, noNumber}},
      {vekInterpLinear, {{0, 1, 2}, {10, 20, 30}}, {0.5f, 1, 1.75f, 2, -1, infinity, signalling},
       {15, 20, 27.5f, 2, -1, infinity, signalling}},
      {vekInterpCubic, {{0, 2, 4}, {0, 20, 80}}, {1, 3, 4}, {10, 50, 4}},  // too few points
      {vekInterpCubic, {{0, 4, 8, 12}, {0, 4, 32, 108}}, {-1, 0, 2, 6, 10, 12}, {-1, 0, 0.5f, 13.5f, 62.5f, 12}},
      {vekInterpCubic, {{0, 1, 2, 3, 4, 5}, {0, 1, 4, 9, 16, 25}}, {0.5f, 1.5f, 2.5f, 3.5f, 4.5f},
       {0.25f, 2.25f, 6.25f, 12.25f, 20.25f}},
      {vekInterpNearest, {{-infinity, 0, infinity}, {1, 2, 3}}, {-infinity, -5, 0, 1e38f, infinity, noNumber},
       {1, 1, 2, 2, infinity, noNumber}},
      {vekInterpLinear, {{-infinity, 0, 1, infinity}, {9, 3, 4, 9}}, {-3e38f, -5, 0.25f, 3e38f}, {3, 3, 3.25f, 4}},
      {vekInterpCubic, {{-infinity, 0, 1, infinity}, {9, 3, 4, 9}}, {-3e38f, -5, 0.25f, 3e38f}, {3, 3, 3.25f, 4}},
      {vekInterpCubic, {{0, 1, 1, 2, 4}, {0, 1, 5, 6, 9}}, {0, 0.5f, 1, 1.5f, 2, 3}, {0, 0.5f, 5, 5.5f, 6, 7.5f}},
      {vekInterpNearest, {{0, 5, 5, 6}, {1, 2, 3, 4}}, {4, 5, 5.5f}, {1, 3, 3}},
      // Of levels that don't increase, the first interval that holds an element counts.
      {vekInterpNearest, {{0, 2, 1, 3}, {1, 2, 3, 4}}, {0.5f, 1.5f, 2.5f, 3}, {1, 1, 3, 3}},
      {vekInterpNearest, {{0, noNumber, 1, 3}, {1, 2, 3, 4}}, {0.5f, 1.5f, -1}, {0.5f, 3, -1}},
      {vekInterpLinear, {{0, 2, 1, 3}, {0, 2, 4, 8}}, {0.5f, 1.5f, 2.5f, 3}, {0.5f, 1.5f, 7, 3}},
      {vekInterpCubic, {{0, 2, 1, 3}, {0, 4, 1, 9}}, {0.5f, 1.5f, 2.5f, 3}, {0.25f, 2.25f, 6.25f, 3}},
  };
  for (const auto& c : cases) expectCurve(c.method, c.curve, c.elements, c.expected);
  // There is no cubic at a step, however sums are rounded.
  for (const unsigned mode : {_MM_ROUND_DOWN, _MM_ROUND_UP}) {
    const kit::Arithmetic set(mode);
    // The three points up to the step have the value 3, so lines give exactly 3 in either rounding
    // mode. A cubic that took in the 9 would not.
    expectCurve(vekInterpCubic, Curve<float>{{0.1f, 0.37f, 0.7f, 0.7f}, {3, 3, 3, 9}}, {0.2f, 0.5f}, {3, 3});
  }
}

// Many elements are looked up in another way than few.
TEST(Lut, CrowdedLevelsOfFloats) {
  // `steps` has six levels at -3 and then fifty values six times over, as k / 6 is an integer
  // division. `tiny` runs from 4e-39 to about 1e-38, below the smallest normal float.
  std::vector<float> steps = {-1e30f, -3, -3, -3, -3, -3, -3, -2}, tiny;
  for (int k = 0; k < 300; ++k) steps.push_back((float)(k / 6) / 1000), tiny.push_back((float)(k + 200) * 2e-41f);
  // Copied before 2e-38, a normal number, ends `tiny`.
  const std::vector<float> denormal = tiny;  // all of them
  steps.push_back(infinity), tiny.push_back(2e-38f);
  for (const auto& levels : {steps, tiny, denormal})
    for (const unsigned mode : {_MM_ROUND_NEAREST, _MM_DENORMALS_ZERO_ON}) {
      // Set before the expectations are worked out, because std::upper_bound must compare as the
      // lookup does. With denormals taken as zeros, the 300 small levels of `tiny` are equal, and
      // 0 falls into the interval after the last of them, number 299. Otherwise 0 is below the
      // first level and stays.
      const kit::Arithmetic set(mode);
      Curve<float> curve{levels, {}};
      // The value is the index of the level, so a wrong result names the interval that was chosen.
      for (size_t k = 0; k < levels.size(); ++k) curve.values.push_back((float)k);
      std::vector<float> elements, expected;
      for (int i = 0; i < 4000; ++i) {
        // Odd elements lie just beside a level, 1% further from zero. Even ones run from 0 down to
        // about -4, across the levels at -3.
        const float x = i % 2 ? levels[i % levels.size()] * 1.01f : -i / 1000.0f;
        // The last level that isn't above x, hence the last of equal ones. It is -1 below the
        // first level, and x is kept then, as it is from the last level on.
        const auto k = std::upper_bound(levels.begin(), levels.end(), x) - levels.begin() - 1;
        elements.push_back(x);
        expected.push_back(0 <= k && k + 1 < (int)levels.size() ? (float)k : x);
      }
      expectCurve(vekInterpNearest, curve, elements, expected);
    }
}

// --- Layouts ------------------------------------------------------------------------------------------------------

// Every channel has steps of its own, many or few.
template <class T>
auto stepsFor(int c) {
  using P = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;
  // 32768 suits both 16-bit types, so the levels are positive for int16_t too.
  const P range = sizeof(T) == 1 ? 256 : sizeof(T) == 2 ? 32768 : 1000;
  // 4 levels in channel 1, and 40, 54 and 61 in channels 0, 2 and 3.
  const int count = c == 1 ? 4 : 40 + 7 * c;
  Curve<P> curve;
  for (int k = 0; k < count; ++k) {
    // Multiplies before dividing, so that integer levels stay distinct. For bytes in channel 0
    // they are 16, 20, 25 and so on up to 203, which leaves elements at both ends of the range
    // that must not change.
    curve.levels.push_back(range / 16 + range * 3 / 4 * k / count);
    // Below 120, so it fits any of the types. Adding c makes channels differ, which shows when
    // they are mixed up.
    curve.values.push_back((P)((k * 37 + c) % 120));
  }
  return curve;
}

// The plain search that the library is measured against. It takes the first interval that holds x,
// which is the only one as the levels of stepsFor rise.
template <class T>
T stepped(T x, const auto& curve) {
  for (size_t k = 0; k + 1 < curve.levels.size(); ++k)
    if (curve.levels[k] <= x && x < curve.levels[k + 1]) return (T)curve.values[k];
  return x;
}

template <class T>
void expectLayout(VekChannelCode layout, auto outOfPlace, auto inPlace) {
  // Apart from AC4, the layout code is used as the number of channels. AC4 has four channels but
  // curves for three.
  const int channels = layout == vekChannelsAC4 ? 4 : layout, colours = layout == vekChannelsAC4 ? 3 : layout;
  std::vector<decltype(stepsFor<T>(0))> curves;
  for (int c = 0; c < colours; ++c) curves.push_back(stepsFor<T>(c));
  const Lut<T> lut(vekInterpNearest, layout, curves);
  kit::expectOneImage<T>(outOfPlace, inPlace, {channels, colours}, [&](T x, int c) { return stepped(x, curves[c]); },
                         (const VekLutSpec*)lut);
  // There is no simple reference for lines and cubics of floats, so a layout of several channels
  // is compared with single-channel specs of the same curves, which the tests above have checked.
  if constexpr (std::is_same_v<T, float>)
    for (const auto method : {vekInterpLinear, vekInterpCubic}) {
      // A deque grows without moving its elements, so Lut needn't be movable.
      std::deque<Lut<T>> alone;
      for (const auto& curve : curves) alone.emplace_back(method, vekChannelsC1, std::vector{curve});
      const Lut<T> together(method, layout, curves);
      // x is a copy, looked up in place as a row of one element and handed back as the expected
      // value.
      kit::expectOneImage<T>(outOfPlace, inPlace, {channels, colours}, [&](T x, int c) {
        EXPECT_EQ(applyInPlace(&x, 1, alone[c]), vekStatusOk);
        return x;
      }, (const VekLutSpec*)together);
    }
}

// Pairs the out-of-place and the in-place function of each layout by pasting `type` into their
// names. The last line brings its own semicolon, so uses go without one.
#define EXPECT_LAYOUTS(T, type)                                                    \
  expectLayout<T>(vekChannelsC1, vekiLUT_##type##_C1R, vekiLUT_##type##_C1IR);     \
  expectLayout<T>(vekChannelsC3, vekiLUT_##type##_C3R, vekiLUT_##type##_C3IR);     \
  expectLayout<T>(vekChannelsC4, vekiLUT_##type##_C4R, vekiLUT_##type##_C4IR);     \
  expectLayout<T>(vekChannelsAC4, vekiLUT_##type##_AC4R, vekiLUT_##type##_AC4IR);
TEST(Lut, LayoutsOfIntegers) {
  EXPECT_LAYOUTS(uint8_t, 8u)
  EXPECT_LAYOUTS(uint16_t, 16u)
  EXPECT_LAYOUTS(int16_t, 16s)
}
TEST(Lut, LayoutsOfFloats) { EXPECT_LAYOUTS(float, 32f) }

// --- Sizes and checks ---------------------------------------------------------------------------------------------

TEST(Lut, Sizes) {
  // Integer sizes follow the tables, not the levels: 900 levels for bytes need 256 + 184 = 440,
  // and three 16-bit channels in AC4 need 3 * 131072 + 184 = 393400. The nearest method adds some
  // bytes for 16-bit C1 and C3. For floats the spread of levels counts: 4, 3, 5 and 4, 4, 4 are
  // twelve levels each but take 384 and 528.
  const struct {
    VekInterpolationMethod method;
    VekElementType type;
    VekChannelCode layout;
    std::array<int32_t, 4> counts;
    int32_t size;
  } cases[] = {
      {vekInterpNearest, vekElement8u, vekChannelsC1, {900}, 440},
      {vekInterpLinear, vekElement8u, vekChannelsAC4, {2, 2, 2}, 952},
      {vekInterpCubic, vekElement8u, vekChannelsC4, {4, 4, 4, 4}, 1208},
      {vekInterpNearest, vekElement16u, vekChannelsC1, {2}, 131072 + 16 + 184},
      {vekInterpNearest, vekElement16s, vekChannelsC3, {2, 3, 4}, 393528},
      {vekInterpNearest, vekElement16u, vekChannelsAC4, {2, 3, 4}, 393400},
      {vekInterpNearest, vekElement16u, vekChannelsC4, {2, 3, 4, 5}, 524472},
      {vekInterpLinear, vekElement16u, vekChannelsC1, {2}, 131256},
      {vekInterpCubic, vekElement16s, vekChannelsC3, {5, 5, 5}, 393400},
      {vekInterpNearest, vekElement32f, vekChannelsC1, {5}, 224},
      {vekInterpNearest, vekElement32f, vekChannelsC4, {2, 2, 2, 2}, 248},
      {vekInterpLinear, vekElement32f, vekChannelsC1, {2}, 256},
      {vekInterpCubic, vekElement32f, vekChannelsC3, {4, 3, 5}, 384},
      {vekInterpCubic, vekElement32f, vekChannelsC3, {4, 4, 4}, 528},
  };
  for (const auto& c : cases) EXPECT_EQ(sizeOf(c.method, c.type, c.layout, c.counts.data()), c.size) << c.size;
}

TEST(Lut, ChecksOfTheSize) {
  // A mark that the failing calls below must leave alone.
  int32_t size = 7;
  const int32_t one[4] = {2, 2, 1, 2}, two[4] = {2, 2, 2, 2}, many[4] = {INT32_MAX, INT32_MAX, INT32_MAX, INT32_MAX};
  const VekImageSize some = {1, 1}, none = {0, 5};
  // The calls drop one error after another, so the statuses spell out the order: method, pointers,
  // image size, channels, number of levels, element type, total size. Reordering those checks
  // changes what callers are told.
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubicLagrange, 0, 0, none, nullptr, nullptr), vekStatusUnsupportedInterpolation);
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, 0, 0, none, nullptr, &size), vekStatusNullPointer);
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, 0, 0, none, one, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, 0, 2, some, one, &size), vekStatusUnsupportedChannel);
  // The third count is 1, which matters as AC4 has three curves.
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, 0, vekChannelsAC4, some, one, &size), vekStatusTooFewLutLevels);
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, vekElement64f, 4, some, two, &size), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiLUT_GetSize(vekInterpCubic, vekElement32f, 4, some, many, &size), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(size, 7);
}

// A failed initialisation leaves what was there.
TEST(Lut, ChecksOfTheInitialisation) {
  // Serves as levels and as values.
  const int32_t points[2] = {10, 20};
  const int32_t *all[4] = {points, points, points, points}, *noSecond[4] = {points, nullptr, points, points};
  const int32_t counts[4] = {2, 2, 2, 2}, tooFew[4] = {1, 2, 2, 2};
  const VekImageSize some = {1, 1}, none = {5, 0};
  const kit::CallerMemory memory(sizeOf(vekInterpNearest, vekElement16u, vekChannelsC4, counts));
  auto* const spec = memory.as<VekLutSpec>();
  ASSERT_EQ(vekiLUT_Init_16u(vekInterpNearest, vekChannelsC4, some, all, all, counts, spec), vekStatusOk);
  // Taken after a successful initialisation, so that the comparison at the end covers a spec in
  // real use.
  const std::vector<uint8_t> before(memory.begin(), memory.begin() + memory.size());

  EXPECT_EQ(vekiLUT_Init_16u(vekInterpCubicLagrange, 2, none, nullptr, all, counts, spec),
            vekStatusUnsupportedInterpolation);
  // Image size comes before null pointers here, the reverse of vekiLUT_GetSize.
  EXPECT_EQ(vekiLUT_Init_16u(vekInterpLinear, 2, none, nullptr, all, counts, spec), vekStatusInvalidSize);
  EXPECT_EQ(vekiLUT_Init_16u(vekInterpLinear, 2, some, all, all, nullptr, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiLUT_Init_16u(vekInterpLinear, 2, some, all, all, counts, spec), vekStatusUnsupportedChannel);
  // Some methods look at one channel after another.
  EXPECT_EQ(vekiLUT_Init_16u(vekInterpNearest, 4, some, all, noSecond, tooFew, spec), vekStatusTooFewLutLevels);
  // The same arguments as before with another method: here the null pointer of channel 1 is
  // noticed before the single level of channel 0. The statuses differ by method and element type,
  // and these lines hold them in place.
  EXPECT_EQ(vekiLUT_Init_16u(vekInterpLinear, 4, some, all, noSecond, tooFew, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiLUT_Init_8u(vekInterpNearest, 4, some, all, noSecond, tooFew, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiLUT_Init_8u(vekInterpNearest, vekChannelsAC4, some, all, all, tooFew, spec), vekStatusTooFewLutLevels);
  const float floats[2] = {1, 2}, *allFloats[3] = {floats, floats, floats}, *noThird[3] = {floats, floats, nullptr};
  // Floats go channel by channel with lines, so the first channel's single level is met before the
  // third one's null. The cubic below looks at the pointers first.
  EXPECT_EQ(vekiLUT_Init_32f(vekInterpLinear, 3, some, noThird, allFloats, tooFew, spec), vekStatusTooFewLutLevels);
  EXPECT_EQ(vekiLUT_Init_32f(vekInterpCubic, 3, some, noThird, allFloats, tooFew, spec), vekStatusNullPointer);
  EXPECT_TRUE(std::equal(before.begin(), before.end(), memory.begin()));
}

TEST(Lut, ChecksOfTheOperation) {
  // Inverts bytes below 255: 1 becomes 254.
  const Lut<uint8_t> lut(vekInterpLinear, vekChannelsC3, std::vector(3, Curve<int32_t>{{0, 255}, {255, 0}}));
  uint8_t image[4] = {1, 2, 3, 4}, result[4] = {};
  const VekImageSize one = {1, 1}, none = {0, 1};
  EXPECT_EQ(vekiLUT_8u_C3R(image, -1, result, 3, none, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiLUT_8u_C3R(image, 1, result, 0, none, lut), vekStatusInvalidStep);
  // Steps of 1 pass although a pixel has three bytes, so the empty size is what gets reported. The
  // successful call below uses the same steps, which do no harm with one row.
  EXPECT_EQ(vekiLUT_8u_C3R(image, 1, result, 1, none, lut), vekStatusInvalidSize);
  // A spec remembers its layout and its element type, and a function for another one refuses it.
  EXPECT_EQ(vekiLUT_8u_AC4R(image, 1, result, 1, one, lut), vekStatusInvalidArgument);
  EXPECT_EQ(vekiLUT_32f_C3R((float*)image, 1, (float*)result, 1, one, lut), vekStatusInvalidArgument);
  EXPECT_EQ(result[0], 0);
  EXPECT_EQ(vekiLUT_8u_C3R(image, 1, result, 1, one, lut), vekStatusOk);
  EXPECT_EQ(result[0], 254);
}

TEST(Lut, ServesOneType) {
  const std::vector<Curve<int32_t>> curve = {{{0, 9}, {1, 2}}};
  const Lut<uint8_t> bytes(vekInterpNearest, 1, curve);
  const Lut<uint16_t> words(vekInterpNearest, 1, curve);
  const Lut<int16_t> signedWords(vekInterpNearest, 1, curve);
  const Lut<float> floats(vekInterpNearest, 1, std::vector<Curve<float>>{{{0, 9}, {1, 2}}});
  // The order gives the types their numbers, which the calls of expectFor must follow.
  const VekLutSpec* const all[] = {bytes, words, signedWords, floats};
  for (int i = 0; i < 4; ++i) {
    // Runs a spec on one zero of the given type. Only the spec made for that type may accept it,
    // so the loop covers all sixteen pairs.
    const auto expectFor = [&](int type, auto element) {
      EXPECT_EQ(applyInPlace(&element, 1, all[i]), i == type ? vekStatusOk : vekStatusInvalidArgument) << i << type;
    };
    expectFor(0, uint8_t()), expectFor(1, uint16_t()), expectFor(2, int16_t()), expectFor(3, float());
  }
}

// --- Palettes -----------------------------------------------------------------------------------------------------

template <class S, class D, int channels, int colours, int bytesPerEntry = sizeof(D)>
void expectPalette(auto function) {
  constexpr int parts = bytesPerEntry / sizeof(D);  // elements of D per entry
  // The smallest palette, a middling one and one for the full width of S: 2, 16 and 256 or 65536
  // entries.
  for (const int bits : {1, 4, 8 * (int)sizeof(S)}) {
    std::vector<std::vector<D>> palettes(colours, std::vector<D>(parts << bits));
    // Seeded with the number of bits, so a failure can be repeated.
    std::mt19937 generator(bits);
    for (auto& palette : palettes) for (D& entry : palette) entry = (D)generator();
    const D* pointers[4] = {};
    for (int c = 0; c < colours; ++c) pointers[c] = palettes[c].data();

    for (const kit::Shape& shape : kit::shapes()) {
      const auto src = kit::Picture<S>::random(shape, channels, 1);
      // The expected picture starts as a copy of the random destination, so a channel without a
      // palette has to keep what was there.
      auto dst = kit::Picture<D>::random(shape, channels * parts, 2), expected = dst;
      EXPECT_EQ(function(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(),
                         kit::perChannel<channels>(pointers), bits), vekStatusOk);
      expected.forEach([&](int x, int y, int i, D& value) {
        const int c = i / parts;
        // Random source elements can have bits above `bits`, which the mask drops, as the function
        // must. With three bytes per entry, index 5 and i = 2 read byte 5 * 3 + 2 = 17.
        if (c < colours) value = palettes[c][(src(x, y, c) & ((1 << bits) - 1)) * parts + i % parts];
      });
      ASSERT_EQ(dst, expected) << shape << ", " << bits << " bits";
    }
  }
}

TEST(Palette, EveryForm) {
  expectPalette<uint8_t, uint8_t, 1, 1>(vekiLUTPalette_8u_C1R);
  expectPalette<uint8_t, uint8_t, 3, 3>(vekiLUTPalette_8u_C3R);
  expectPalette<uint8_t, uint8_t, 4, 4>(vekiLUTPalette_8u_C4R);
  expectPalette<uint8_t, uint8_t, 4, 3>(vekiLUTPalette_8u_AC4R);
  expectPalette<uint16_t, uint16_t, 1, 1>(vekiLUTPalette_16u_C1R);
  expectPalette<uint16_t, uint16_t, 3, 3>(vekiLUTPalette_16u_C3R);
  expectPalette<uint16_t, uint16_t, 4, 4>(vekiLUTPalette_16u_C4R);
  expectPalette<uint16_t, uint16_t, 4, 3>(vekiLUTPalette_16u_AC4R);
  expectPalette<uint8_t, uint32_t, 1, 1>(vekiLUTPalette_8u32u_C1R);
  expectPalette<uint16_t, uint32_t, 1, 1>(vekiLUTPalette_16u32u_C1R);
  expectPalette<uint16_t, uint8_t, 1, 1>(vekiLUTPalette_16u8u_C1R);
  // Entries of 24 bits are three bytes in a row, so D is uint8_t and the destination has three
  // elements per pixel.
  expectPalette<uint8_t, uint8_t, 1, 1, 3>(vekiLUTPalette_8u24u_C1R);
  expectPalette<uint16_t, uint8_t, 1, 1, 3>(vekiLUTPalette_16u24u_C1R);
}

TEST(Palette, Checks) {
  // Entry 0 begins with 9 and the image is zero, so a successful call writes 9 first. The size is
  // 256 entries of three bytes.
  const uint8_t palette[768] = {9}, *const two[4] = {palette, nullptr, palette, palette};
  const uint8_t image[6] = {};
  uint8_t result[8] = {};
  const VekImageSize none = {0, 1}, two1 = {2, 1};
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 2, result, 5, none, nullptr, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 2, result, 5, none, palette, 0), vekStatusInvalidSize);
  // Nine bits exceed a byte, which is noticed before the destination step of 5, too short for two
  // pixels of three bytes.
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 2, result, 5, two1, palette, 9), vekStatusNotWithinLimits);
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 2, result, 5, two1, palette, 8), vekStatusInvalidStep);
  // Unlike the curve functions, palettes want steps that hold a whole row, even when there is just
  // one.
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 1, result, 6, two1, palette, 8), vekStatusInvalidStep);
  EXPECT_EQ(vekiLUTPalette_8u_C3R(image, 5, result, 6, none, two, 0), vekStatusInvalidSize);
  // Pointers of single channels are looked at after the image size but before the steps and the
  // bits, both of which are wrong here too.
  EXPECT_EQ(vekiLUTPalette_8u_C3R(image, 5, result, 6, two1, two, 0), vekStatusNullPointer);
  EXPECT_EQ(result[0], 0);
  EXPECT_EQ(vekiLUTPalette_8u24u_C1R(image, 2, result, 6, two1, palette, 8), vekStatusOk);
  EXPECT_EQ(result[0], 9);
}

}  // namespace
