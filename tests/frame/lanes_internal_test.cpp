/*
 * Compares operations on lanes with scalar models, value by value. samples supplies edge values
 * and random ones, expectLanes loads them with several lane counts and distances between the
 * operands, and the templates after it pair each operation with a model that wraps or clamps to
 * the result's type. Conversions from float have their own list of values.
 */
#include "frame/lanes.h"
#include "kit/exceptions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace {

using namespace vek;

// Both ends of the type's range and values around the ends of smaller types, then random ones.
template <class T>
std::vector<T> samples() {
  std::vector<T> values;
  // Values outside the range of T are left out, since casting such a double to T is undefined.
  for (const double x : {0.0, 1.0, 127.0, 128.0, 255.0, 256.0, 32767.0, 32768.0, 65535.0, 65536.0, 2147483647.0})
    for (const double value : {x, -x})
      if (value >= (double)std::numeric_limits<T>::lowest() && value <= (double)std::numeric_limits<T>::max())
        values.push_back((T)value);
  values.push_back(std::numeric_limits<T>::lowest());
  values.push_back(std::numeric_limits<T>::max());
  // The fixed seed gives the same samples in each run; the random shift below spreads them over
  // small and large magnitudes.
  std::mt19937 generator(1);
  while (values.size() < 320) values.push_back((T)(generator() >> generator() % 32));
  return values;
}

template <class T>
T clampTo(long long x) {
  return (T)std::clamp<long long>(x, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max());
}

// f(lanes, lanes) against model(a, b) for N lanes at a time.
template <int N, class T, class F, class Model>
void expectLanes(F f, Model model, const char* what) {
  const auto values = samples<T>();
  // Each value meets itself at shift 0 and others at 1, 7 and 19, where the two loads also differ
  // in alignment.
  for (size_t shift : {0, 1, 7, 19}) {
    for (size_t i = 0; i + N + shift <= values.size(); i += N) {
      const auto result = f(load<N>(&values[i]), load<N>(&values[i + shift]));
      // The element type follows the model, so the result of widen is stored as Twice<T> and that
      // of toFloat as float.
      std::remove_cvref_t<decltype(model(T(), T()))> out[N];
      store(out, result);
      // Unary + prints 8-bit values as numbers instead of characters.
      for (int j = 0; j < N; ++j)
        ASSERT_EQ(out[j], model(values[i + j], values[i + shift + j]))
            << what << "(" << +values[i + j] << ", " << +values[i + shift + j] << ") in " << N << " lanes";
    }
  }
}

template <class T, int N>
void expectInteger() {
  using Wide = long long;
  // The model adds in 64 bits and cuts the sum back to T, so it wraps without overflowing: 200 +
  // 100 in uint8_t is 44.
  expectLanes<N, T>([](auto a, auto b) { return a + b; }, [](T a, T b) { return (T)((Wide)a + b); }, "+");
  expectLanes<N, T>([](auto a, auto b) { return a - b; }, [](T a, T b) { return (T)((Wide)a - b); }, "-");
  expectLanes<N, T>([](auto a, auto b) { return min(a, b); }, [](T a, T b) { return std::min(a, b); }, "min");
  expectLanes<N, T>([](auto a, auto b) { return max(a, b); }, [](T a, T b) { return std::max(a, b); }, "max");
  // ~b is an int for the smaller types and needs the cast: ~5 is -6, which as uint8_t is 250.
  expectLanes<N, T>([](auto a, auto b) { return select(a < b, a, ~b); }, [](T a, T b) { return a < b ? a : (T)~b; },
                    "select");
  expectLanes<N, T>([](auto a, auto) { return a >> 3; }, [](T a, T) { return (T)(a >> 3); }, ">>");
  // With at most 16 bits, a + b and a - b in the models cannot overflow int.
  if constexpr (sizeof(T) < 4) {
    expectLanes<N, T>([](auto a, auto b) { return addSaturated(a, b); }, [](T a, T b) { return clampTo<T>(a + b); },
                      "addSaturated");
    expectLanes<N, T>([](auto a, auto b) { return subSaturated(a, b); }, [](T a, T b) { return clampTo<T>(a - b); },
                      "subSaturated");
    expectLanes<N, T>([](auto a, auto) { return widen(a); }, [](T a, T) { return (Twice<T>)a; }, "widen");
    expectLanes<N, T>([](auto a, auto) { return toFloat(a); }, [](T a, T) { return (float)a; }, "toFloat");
  }
}

template <class T, class D, int N>
void expectNarrow() {
  // Narrowing clamps instead of dropping the high bits: 300 becomes 255 in uint8_t, not 44.
  expectLanes<N, T>([](auto a, auto) { return narrow<D>(a); }, [](T a, T) { return clampTo<D>(a); }, "narrow");
}

TEST(Lanes, IntegersOfEveryTypeInOneRegisterAndMore) {
  expectInteger<uint8_t, 4>();
  expectInteger<uint8_t, 8>();
  expectInteger<uint8_t, 16>();
  expectInteger<int8_t, 16>();
  expectInteger<uint16_t, 8>();
  expectInteger<uint16_t, 16>();
  expectInteger<int16_t, 4>();
  expectInteger<int16_t, 16>();
  expectInteger<uint32_t, 4>();
  expectInteger<int32_t, 16>();
  expectNarrow<uint16_t, uint8_t, 8>();
  expectNarrow<uint16_t, int8_t, 16>();
  expectNarrow<int16_t, uint8_t, 16>();
  expectNarrow<int16_t, int8_t, 8>();
  expectNarrow<uint32_t, uint16_t, 8>();
  expectNarrow<uint32_t, int16_t, 4>();
  expectNarrow<int32_t, uint16_t, 16>();
  expectNarrow<int32_t, int16_t, 8>();
}

template <class T, class... D>
void expectConverted() {
  (expectLanes<16, T>([](auto a, auto) { return saturateTo<D>(a); }, [](T a, T) { return clampTo<D>(a); },
                      "saturateTo"), ...);
  // Not every 32-bit integer is a float: 2147483647 must become 2147483648, as in the cast.
  expectLanes<16, T>([](auto a, auto) { return saturateTo<float>(a); }, [](T a, T) { return (float)a; }, "toFloat");
}

TEST(Lanes, IntegersSaturate) {
  expectConverted<uint8_t, int8_t, uint16_t, int16_t, uint32_t, int32_t>();
  expectConverted<int8_t, uint8_t, uint16_t, int16_t, uint32_t, int32_t>();
  expectConverted<uint16_t, uint8_t, int8_t, int16_t, uint32_t, int32_t>();
  expectConverted<int16_t, uint8_t, int8_t, uint16_t, uint32_t, int32_t>();
  expectConverted<uint32_t, uint8_t, int8_t, uint16_t, int16_t, int32_t>();
  expectConverted<int32_t, uint8_t, int8_t, uint16_t, int16_t, uint32_t>();
}

template <class D>
void expectSaturated() {
  // For 32-bit types the maximum is rounded up as a float, so highest itself is out of range and
  // has to saturate.
  const float highest = (float)std::numeric_limits<D>::max(), lowest = (float)std::numeric_limits<D>::lowest();
  const float values[] = {0.5f, 1.5f, -0.5f, -1.5f, 2.5f, highest, lowest, highest * 2, lowest * 2 - 9, 1e30f, -1e30f,
                          INFINITY, -INFINITY, NAN, 100.49f, 0};
  D out[16];
  store(out, saturateTo<D>(load<16>(values)));
  for (int i = 0; i < 16; ++i) {
    // NaN is expected to give the highest value. Halves go to the even neighbour: 0.5 to 0, but
    // 1.5 and 2.5 both to 2.
    const double rounded = std::isnan(values[i]) ? INFINITY : std::nearbyint(values[i]);
    // Compared as double, which holds each 32-bit integer exactly, so the upper limit is the true
    // maximum and not the rounded highest.
    EXPECT_EQ((double)out[i], std::clamp<double>(rounded, lowest, std::numeric_limits<D>::max())) << values[i];
  }
}

TEST(Lanes, FloatsSaturate) {
  // NaN, infinities and values out of range can raise the invalid exception when converted, which
  // must not trap here.
  const kit::MaskedExceptions masked;
  expectSaturated<uint8_t>();
  expectSaturated<int8_t>();
  expectSaturated<uint16_t>();
  expectSaturated<int16_t>();
  expectSaturated<int32_t>();
  expectSaturated<uint32_t>();
}

}  // namespace
