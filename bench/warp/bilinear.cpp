/*
 * Registers benchmarks of the bilinear warp, forward and from the destination, with three
 * interpolation methods and five pixel layouts. Static initialisation runs the lambda behind
 * registered, whose macros pass one library function per row to add. The closure that add stores
 * warps the whole first source image into the destination when the bench calls it.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/warpbilinear.h"

namespace {

// Onto a quadrangle without parallel sides, and from the destination by a transform of nearly the same strength.
const double quad[4][2] = {{40, 20}, {1890, 60}, {1910, 1070}, {10, 1040}};
const double back[2][4] = {{0.00002, 0.96, 0.03, 4}, {0.00001, 0.02, 0.96, 4}};
const VekImageRect whole = {0, 0, bench::size.width, bench::size.height};

template <class T, class Run>
bool add(const std::string& name, int channels, int32_t method, bool isBack, Run run) {
  return bench::add<T>("bilinear warp " + name, channels, [=](const bench::Images<T>& i) {
    // Static, so the calls of one instantiation share this megabyte and only the first pays for
    // allocating it.
    static std::vector<uint8_t> work(1 << 20);
    double coeffs[2][4];
    // Computed for backward runs too, although those then take the constants in back.
    vekiGetBilinearTransform(whole, quad, coeffs);
    run(i.src1, bench::size, i.stride, whole, i.dst, i.stride, whole, isBack ? back : coeffs, method, work.data());
  });
}

#define WARP(title, Method, type, T, layout, channels)                                                            \
  add<T>(title " " #type " " #layout, channels, vekInterp##Method, false, vekiWarpBilinear_##type##_##layout##R); \
  add<T>(title " back " #type " " #layout, channels, vekInterp##Method, true,                                     \
         vekiWarpBilinearBack_##type##_##layout##R);
#define WARPS(type, T, layout, channels)              \
  WARP("nearest", Nearest, type, T, layout, channels) \
  WARP("linear", Linear, type, T, layout, channels)   \
  WARP("cubic", CubicLagrange, type, T, layout, channels)

const bool registered = [] {
  WARPS(8u, uint8_t, C1, 1)
  WARPS(8u, uint8_t, C3, 3)
  WARPS(16u, uint16_t, C1, 1)
  WARPS(32f, float, C1, 1)
  WARPS(32f, float, C4, 4)
  return true;
}();

}  // namespace
