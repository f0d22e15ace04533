// The elementary functions on an array that stays in the first cache; the column `four` is the time for four elements.
#include "vecmath/vecmath.h"

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

namespace {

bool add(const std::string& name, int32_t (*function)(const float*, float*, int32_t), float low, float high) {
  benchmark::RegisterBenchmark(("vecmath " + name).c_str(), [=](benchmark::State& state) {
    std::vector<float> src(1024), dst(1024);
    for (size_t i = 0; i < src.size(); ++i) src[i] = low + (high - low) * (float)(i * 387 % 1024) / 1024;
    for (auto _ : state) function(src.data(), dst.data(), 1024);
    state.counters["four"] = {256, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
  });
  return true;
}

const bool registered[] = {
    add("exp", vek::expVec32f, -10, 10),
    add("exp, half beyond the range", vek::expVec32f, 0, 176),
    add("ln", vek::lnVec32f, 0.5f, 256),
    add("ln, half negative", vek::lnVec32f, -1, 1),
    add("sin", vek::sinVec32f, 0, 1000),
    add("sin, large", vek::sinVec32f, 10001, 100000),
};

}  // namespace
