// Benchmarks on 1920 x 1080 images, one thread. Beside an operation's time stands the column `copies`: that time over
// the time that std::memcpy takes for the bytes of the destination image in the same run.
//
//   static const bool registered = bench::add("add 8u C1", 1, [](const bench::Images<uint8_t>& i) {
//     vekiAdd_8u_C1RSfs(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size, 0);
//   });
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <cstring>
#include <map>
#include <string>

#include "vek/types.h"

namespace bench {

inline constexpr VekImageSize size = {1920, 1080};

// Three images in one layout, filled with noise; for floats, values from 0 to 255.
template <class T>
struct Images {
  int32_t stride;
  T *src1, *src2, *dst;

  explicit Images(int channels) : stride(size.width * channels * (int)sizeof(T)) {
    const size_t bytes = (size_t)stride * size.height;
    uint32_t state = 1;
    for (T** image : {&src1, &src2, &dst}) {
      *image = static_cast<T*>(std::aligned_alloc(64, bytes));
      for (size_t i = 0; i < bytes / sizeof(T); ++i) {
        state = state * 1664525 + 1013904223;
        if constexpr (std::is_floating_point_v<T>) (*image)[i] = (T)(state >> 8) / 65536;
        else (*image)[i] = (T)(state >> 8);
      }
    }
  }
  // From then on, one of a hundred floats of src1 is no number.
  void strewNans() const {
    if (src1[0] != src1[0]) return;
    for (size_t i = 0; i < (size_t)stride / sizeof(T) * size.height; i += 100) src1[i] = (T)NAN;
  }
  ~Images() { for (T* image : {src1, src2, dst}) std::free(image); }
  Images(const Images&) = delete;
};

// Seconds for std::memcpy of so many bytes, the best of many runs.
inline double copySeconds(size_t bytes) {
  static std::map<size_t, double> known;
  double& best = known[bytes];
  if (best > 0) return best;
  char* const from = static_cast<char*>(std::aligned_alloc(64, (bytes + 63) / 64 * 64));
  char* const to = static_cast<char*>(std::aligned_alloc(64, (bytes + 63) / 64 * 64));
  std::memset(from, 1, bytes);
  std::memset(to, 1, bytes);
  best = 1;
  for (int i = 0; i < 200; ++i) {
    const auto start = std::chrono::steady_clock::now();
    std::memcpy(to, from, bytes);
    benchmark::DoNotOptimize(*to);
    benchmark::ClobberMemory();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  std::free(from);
  std::free(to);
  return best;
}

// Runs run(images); `dstBytes` is given where the destination is not an image of `size` in the same layout.
template <class T = uint8_t, class F>
bool add(const std::string& name, int channels, F run, size_t dstBytes = 0) {
  if (dstBytes == 0) dstBytes = (size_t)size.width * size.height * channels * sizeof(T);
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    const Images<T> images(channels);
    const double copy = copySeconds(dstBytes);
    run(images);  // what it writes to is there
    for (auto _ : state) run(images);
    state.counters["copies"] = {copy, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
  })->Unit(benchmark::kMicrosecond);
  return true;
}

// The same, and beside it a bare loop that does no more than it must: what the machine allows.
template <class T = uint8_t, class F, class Loop>
bool addWithLoop(const std::string& name, int channels, F run, Loop loop, size_t dstBytes = 0) {
  return add<T>(name, channels, run, dstBytes) && add<T>(name + ", bare loop", channels, loop, dstBytes);
}

// f(tile) for each tile of 24 x 24 pixels in an image of one channel: shows what a call costs beside the pixels' work.
inline constexpr VekImageSize tileSize = {24, 24};
template <class T, class F>
void forEachTile(const T* image, int32_t stride, F f) {
  for (int32_t y = 0; y < size.height; y += tileSize.height)
    for (int32_t x = 0; x < size.width; x += tileSize.width) f(image + y * (stride / (int32_t)sizeof(T)) + x);
}

}  // namespace bench
