/*
 * Registers benchmarks of affine and perspective warps with several matrices, pixel types and
 * interpolation methods. A warp needs a spec that an init function prepares from sizes, type,
 * matrix and border, so each registered case keeps one Spec of its own. Its closure builds that at
 * the first call and reuses it afterwards, which leaves little but the warp itself in later calls.
 */
#include <memory>

#include "kit/bench.h"
#include "vek/warp.h"

namespace {

using Block = std::unique_ptr<uint8_t[]>;

// A turn by 10 degrees and by 80 about the middle, the middle at twice its size, what lies beyond a corner, and a light
// perspective; from the destination to the source.
const double turned[3][3] = {{0.984807753, 0.173648178, -79.2}, {-0.173648178, 0.984807753, 174.9}, {0, 0, 1}};
const double steep[3][3] = {{0.173648178, 0.984807753, 261.5}, {-0.984807753, 0.173648178, 1391.6}, {0, 0, 1}};
// The middle stays in place: (960, 540) maps to 0.5 * 960 + 480 = 960 and 0.5 * 540 + 270 = 540.
const double larger[3][3] = {{0.5, 0, 480}, {0, 0.5, 270}, {0, 0, 1}};
const double beyond[3][3] = {{0.984807753, 0.173648178, -4000}, {-0.173648178, 0.984807753, -4000}, {0, 0, 1}};
// The last row gives the divisor of both coordinates. At (1000, 500) it is 0.03 + 0.01 + 1 = 1.04.
const double tilted[3][3] = {{1.05, 0.04, -30}, {0.03, 1.04, -20}, {0.00003, 0.00002, 1}};

struct Spec {
  // The first block holds the library's spec. The second is scratch space, first for the cubic
  // init functions and then for the warps.
  Block memory, work;

  Spec(VekInterpolationMethod method, bool isPerspective, VekElementType type, int channels, const double (&m)[3][3])
      : memory(new uint8_t[1 << 16]), work(new uint8_t[1 << 22]) {
    const auto spec = (VekWarpSpec*)memory.get();
    // A region that reaches about a thousand million pixels to each side of the origin. Its far
    // edge, -1073741824 + 2147483647 = 1073741823, still fits in 32 bits.
    const VekImageRect whole = {-1073741824, -1073741824, 2147483647, 2147483647};
    // An affine transform has no divisor, so the matrix's last row is dropped.
    const double affine[2][3] = {{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}};
    const auto size = bench::size;
    const auto border = vekBorderReplicate;
    if (isPerspective && method == vekInterpCubic)
      vekiWarpPerspectiveCubicInit(size, whole, size, type, m, 1, channels, 0, 0.5, border, nullptr, 0, spec,
                                   work.get());
    else if (isPerspective)
      (method == vekInterpNearest ? vekiWarpPerspectiveNearestInit : vekiWarpPerspectiveLinearInit)(
          size, whole, size, type, m, 1, channels, border, nullptr, 0, spec);
    else if (method == vekInterpCubic)
      vekiWarpAffineCubicInit(size, size, type, affine, 1, channels, 0, 0.5, border, nullptr, 0, spec, work.get());
    else
      (method == vekInterpNearest ? vekiWarpAffineNearestInit : vekiWarpAffineLinearInit)(
          size, size, type, affine, 1, channels, border, nullptr, 0, spec);
  }
};

template <class T, class Run>
bool add(const std::string& name, VekInterpolationMethod method, bool isPerspective, VekElementType type, int channels,
         const double (&m)[3][3], Run run) {
  // The closure is const and may be copied. Through the shared pointer all copies find the same
  // spec, and one of them can still fill it in.
  const auto state = std::make_shared<std::unique_ptr<Spec>>();
  // The matrix is captured by reference, so it must outlive the closure, as the constants above
  // do.
  return bench::add<T>(name, channels, [=, &m](const bench::Images<T>& i) {
    if (!*state) *state = std::make_unique<Spec>(method, isPerspective, type, channels, m);
    run(i.src1, i.stride, i.dst, i.stride, VekImagePoint{0, 0}, bench::size, (VekWarpSpec*)(*state)->memory.get(),
        (*state)->work.get());
  });
}

#define WARP(Kind, Method, title, matrix, type, T, channels)                                              \
  add<T>("warp " title " " #type " C" #channels, vekInterp##Method, vekWarpKind##Kind, vekElement##type, channels, \
         matrix, vekiWarp##Kind##Method##_##type##_C##channels##R);
#define WARPS(type, T, channels)                                                 \
  WARP(Affine, Nearest, "nearest affine", turned, type, T, channels)             \
  WARP(Affine, Linear, "linear affine", turned, type, T, channels)               \
  WARP(Affine, Cubic, "cubic affine", turned, type, T, channels)                 \
  WARP(Affine, Linear, "linear steep", steep, type, T, channels)                 \
  WARP(Perspective, Nearest, "nearest perspective", tilted, type, T, channels)   \
  WARP(Perspective, Linear, "linear perspective", tilted, type, T, channels)     \
  WARP(Perspective, Cubic, "cubic perspective", tilted, type, T, channels)

const bool registered = [] {
  WARPS(8u, uint8_t, 1)
  WARPS(8u, uint8_t, 3)
  WARPS(8u, uint8_t, 4)
  WARPS(16u, uint16_t, 1)
  WARPS(16s, int16_t, 1)
  WARPS(32f, float, 1)
  WARPS(32f, float, 3)
  WARPS(32f, float, 4)
  WARP(Affine, Linear, "linear affine", turned, 64f, double, 3)
  WARP(Affine, Linear, "linear affine", turned, 64f, double, 4)
  WARP(Affine, Linear, "linear enlarged", larger, 8u, uint8_t, 1)
  WARP(Affine, Linear, "linear enlarged", larger, 32f, float, 1)
  WARP(Affine, Cubic, "cubic beyond a corner", beyond, 8u, uint8_t, 4)
  WARP(Affine, Cubic, "cubic enlarged", larger, 64f, double, 1)
  return true;
}();

}  // namespace
