// The elementary functions on an array that stays in the first cache; the column `four` is the time for four elements.
#include "unexported/elementary.h"

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

namespace {

constexpr int32_t length = 1024;

template <class T>
bool add(const std::string& name, int32_t (*function)(const T*, T*, int32_t), T low, T high) {
  benchmark::RegisterBenchmark(("vecmath " + name).c_str(), [=](benchmark::State& state) {
    // One element more than length, since angles also reads from src + 1.
    std::vector<T> src(length + 1), dst(length);
    // 387 and 1024 have no common factor, so the remainders take each value from 0 to 1023 once,
    // in scattered order, before they wrap. From -10 to 10 the second element is -10 + 20 * 387 /
    // 1024, about -2.44.
    for (int i = 0; i <= length; ++i) src[i] = low + (high - low) * (T)(i * 387 % length) / length;
    for (auto _ : state) function(src.data(), dst.data(), length);
    // 256 groups of four per iteration; the inverted rate is the time for one.
    state.counters["four"] = {length / 4, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
  });
  return true;
}

// Pairs each element with its successor, which fits atan2's two arguments to add's signature.
int32_t angles(const float* src, float* dst, int32_t n) { return vek::atan2Vec32f(src, src + 1, dst, n); }

// exp of a float overflows from about 88.7, so a range up to 176 overflows for half of the values.
const bool registered[] = {
    add<float>("exp", vek::expVec32f, -10, 10),
    add<float>("exp, half overflow", vek::expVec32f, 0, 176),
    add<float>("ln", vek::lnVec32f, 0.5f, 256),
    add<float>("ln, half negative", vek::lnVec32f, -1, 1),
    add<float>("sin", vek::sinVec32f, 0, 1000),
    add<float>("sin, large", vek::sinVec32f, 10001, 100000),
    add<float>("sin, accurate", vek::sinVec32fAccurate, 0, 0.75f),
    add<float>("atan2", angles, -100, 100),
    add<float>("atan2, zeros", angles, 0, 0),
    add<double>("cos of doubles", vek::cosVec64f, 0, 6),
};

}  // namespace
