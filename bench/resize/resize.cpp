/*
 * Times resizing from bench::size to smaller and larger images with several interpolation methods.
 * Static initialisers loop over target sizes and expand macros that pair an init call with a run
 * call; the local add wraps each pair in a lambda for the harness. The first call of that lambda
 * builds the spec, work buffer and destination, and later calls only resize src1 into that
 * destination.
 */
#include <memory>

#include "kit/bench.h"
#include "vek/resize.h"

namespace {

// About 1 / 2.25 of bench::size each way, and 1.5 times it.
constexpr VekImageSize smaller = {853, 480}, larger = {2880, 1620};

using Block = std::unique_ptr<uint8_t[]>;

// A spec, its work buffer and a destination for one benchmark, made at its first run.
struct Resize {
  Block spec, work, dst;

  // The steps depend on one another: the size query tells how much to allocate for the spec,
  // `init` fills it, and only the filled spec can be asked for its work size.
  Resize(VekImageSize size, VekInterpolationMethod method, bool antialiasing, int pixelBytes, auto init) {
    int32_t specSize = 0, initSize = 0;
    vekiResizeGetSize_8u(bench::size, size, method, antialiasing, &specSize, &initSize);
    spec.reset(new uint8_t[specSize]);
    // Needed only while `init` runs, so it is freed when the constructor ends.
    const Block buffer(new uint8_t[initSize]);
    init(size, (VekResizeSpec*)spec.get(), buffer.get());
    int32_t workSize = 0;
    // Asks for four channels whatever the layout of the benchmark.
    vekiResizeGetBufferSize_8u((VekResizeSpec*)spec.get(), size, 4, &workSize);
    work.reset(new uint8_t[workSize]);
    // The empty parentheses zero the memory, so the destination has been written to before
    // anything is timed.
    dst.reset(new uint8_t[(size_t)size.width * size.height * pixelBytes]());
  }
};

// Hides bench::add within this namespace, and differs from it in bringing its own destination,
// whose size it passes on for the `copies` column: 960 x 540 in three floats is 6220800 bytes.
template <class T, class Init, class Run>
bool add(const char* name, VekImageSize size, VekInterpolationMethod method, int channels, Init init, Run run,
         bool antialiasing = false) {
  const int pixelBytes = channels * (int)sizeof(T);
  // Only the width enters the title, so sizes used with the same method and type need different
  // widths to be told apart.
  const std::string title = std::string("resize ") + name + " to " + std::to_string(size.width);
  // A shared holder of a pointer that starts empty. The lambda is copied into the harness and its
  // captures are const, yet all copies must see the Resize that the first call stores.
  // Registration itself thus allocates no images or specs.
  const auto state = std::make_shared<std::unique_ptr<Resize>>();
  return bench::add<T>(title, channels, [=](const bench::Images<T>& i) {
    // True only in the first call, which the harness makes before its timed loop.
    if (!*state) *state = std::make_unique<Resize>(size, method, antialiasing, pixelBytes, init);
    Resize& r = **state;
    run(i.src1, i.stride, (T*)r.dst.get(), size.width * pixelBytes, size, (VekResizeSpec*)r.spec.get(), r.work.get());
  }, (size_t)size.width * size.height * pixelBytes);
}

// `call` is pasted into the lambda's body and finds its arguments by the parameter names here, so
// these names must match those used in RESIZE and REDUCE.
#define RUN(call) \
  [](auto src, int32_t srcStride, auto dst, int32_t dstStride, VekImageSize size, auto spec, auto work) { call; }
#define INIT(call) [](VekImageSize size, VekResizeSpec* spec, [[maybe_unused]] uint8_t* buffer) { call; }

// The argument for `size` must itself be spelled `size`: the preprocessor also replaces the word
// in `bench::size` and inside the lambdas, where it has to mean their own parameter. The loops
// below name their variable accordingly.
#define RESIZE(size, type, T, channels)                                                                             \
  add<T>("nearest " #type " C" #channels, size, vekInterpNearest, channels,                                         \
         INIT(vekiResizeNearestInit_##type(bench::size, size, spec)),                                               \
         RUN(vekiResizeNearest_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size, spec, work))); \
  add<T>("linear " #type " C" #channels, size, vekInterpLinear, channels,                                           \
         INIT(vekiResizeLinearInit_##type(bench::size, size, spec)),                                                \
         RUN(vekiResizeLinear_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size,                 \
                                                      vekBorderReplicate, nullptr, spec, work)));                   \
  add<T>("cubic " #type " C" #channels, size, vekInterpCubic, channels,                                             \
         INIT(vekiResizeCubicInit_##type(bench::size, size, 0, 0.5f, spec, buffer)),                                \
         RUN(vekiResizeCubic_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size,                  \
                                                     vekBorderReplicate, nullptr, spec, work)));                    \
  add<T>("Lanczos " #type " C" #channels, size, vekInterpLanczos, channels,                                         \
         INIT(vekiResizeLanczosInit_##type(bench::size, size, 3, spec, buffer)),                                    \
         RUN(vekiResizeLanczos_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size,                \
                                                       vekBorderReplicate, nullptr, spec, work)));

// As with RESIZE, the first argument must be spelled `size`. The final `true` makes the size query
// count on antialiasing, in keeping with the antialiasing init and run calls.
#define REDUCE(size, type, T, channels)                                                                             \
  add<T>("area " #type " C" #channels, size, vekInterpSuperSampling, channels,                                      \
         INIT(vekiResizeSuperInit_##type(bench::size, size, spec)),                                                 \
         RUN(vekiResizeSuper_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size, spec, work)));   \
  add<T>("wide cubic " #type " C" #channels, size, vekInterpCubic, channels,                                        \
         INIT(vekiResizeAntialiasingCubicInit(bench::size, size, 0, 0.5f, spec, buffer)),                           \
         RUN(vekiResizeAntialiasing_##type##_C##channels##R(src, srcStride, dst, dstStride, {0, 0}, size,           \
                                                            vekBorderReplicate, nullptr, spec, work)), true);

const bool reductions = [] {
  // Half size each way, then a factor of about 1.41 that is no whole number, then a reduction of
  // the width alone by 4 / 3, and of the height alone by 2.
  for (const VekImageSize size : {VekImageSize{960, 540}, {1366, 768}, {1440, 1080}, {1920, 540}}) {
    REDUCE(size, 8u, uint8_t, 1)
    REDUCE(size, 8u, uint8_t, 3)
    REDUCE(size, 8u, uint8_t, 4)
    REDUCE(size, 16u, uint16_t, 1)
    REDUCE(size, 16s, int16_t, 1)
    REDUCE(size, 32f, float, 1)
    REDUCE(size, 32f, float, 3)
    REDUCE(size, 32f, float, 4)
  }
  return true;
}();

const bool thumbnails = [] {
  // Reductions by 30 and by 8 each way.
  for (const VekImageSize size : {VekImageSize{64, 36}, {240, 135}}) {
    RESIZE(size, 16u, uint16_t, 1)
    RESIZE(size, 16u, uint16_t, 4)
    RESIZE(size, 32f, float, 1)
    RESIZE(size, 32f, float, 3)
    RESIZE(size, 32f, float, 4)
  }
  return true;
}();

const bool registered = [] {
  for (const VekImageSize size : {smaller, larger}) {
    RESIZE(size, 8u, uint8_t, 1)
    RESIZE(size, 8u, uint8_t, 3)
    RESIZE(size, 8u, uint8_t, 4)
    RESIZE(size, 16u, uint16_t, 1)
    RESIZE(size, 32f, float, 1)
    RESIZE(size, 32f, float, 3)
  }
  return true;
}();

}  // namespace
