#include <cmath>
#include <vector>

#include "kit/bench.h"
#include "vek/remap.h"

namespace {

// A lens that bends the picture, and a turn by 80 degrees.
struct Maps {
  std::vector<float> x, y;

  explicit Maps(bool isTurn) : x((size_t)bench::size.width * bench::size.height), y(x.size()) {
    const double cx = bench::size.width / 2.0, cy = bench::size.height / 2.0;
    for (int row = 0; row < bench::size.height; ++row)
      for (int column = 0; column < bench::size.width; ++column) {
        const double dx = column - cx, dy = row - cy, bend = 0.9 + 0.08 * (dx * dx + dy * dy) / (cx * cx);
        const size_t i = (size_t)row * bench::size.width + column;
        x[i] = (float)(isTurn ? cx + 0.17 * dx + 0.98 * dy : cx + dx * bend);
        y[i] = (float)(isTurn ? cy + (0.17 * dy - 0.98 * dx) * 0.55 : cy + dy * bend);
      }
  }
};

const Maps& maps(bool isTurn) {
  static const Maps lens(false), turn(true);
  return isTurn ? turn : lens;
}

template <class T, class Run>
bool add(const std::string& name, int channels, int32_t method, bool isTurn, Run run) {
  return bench::add<T>("remap " + name, channels, [=](const bench::Images<T>& i) {
    const Maps& m = maps(isTurn);
    const int32_t stride = bench::size.width * 4;
    run(i.src1, bench::size, i.stride, VekImageRect{0, 0, bench::size.width, bench::size.height}, m.x.data(), stride,
        m.y.data(), stride, i.dst, i.stride, bench::size, method);
  });
}

#define REMAP(type, T, layout, channels)                                                                  \
  add<T>("nearest " #type " " #layout, channels, vekInterpNearest, false, vekiRemap_##type##_##layout##R);         \
  add<T>("linear " #type " " #layout, channels, vekInterpLinear, false, vekiRemap_##type##_##layout##R);           \
  add<T>("linear turned " #type " " #layout, channels, vekInterpLinear, true, vekiRemap_##type##_##layout##R);     \
  add<T>("Lagrange " #type " " #layout, channels, vekInterpCubicLagrange, false, vekiRemap_##type##_##layout##R);  \
  add<T>("cubic " #type " " #layout, channels, vekInterpCubic, false, vekiRemap_##type##_##layout##R);             \
  add<T>("Lanczos " #type " " #layout, channels, vekInterpLanczos, false, vekiRemap_##type##_##layout##R);

const bool registered = [] {
  REMAP(8u, uint8_t, C1, 1)
  REMAP(8u, uint8_t, C3, 3)
  REMAP(8u, uint8_t, C4, 4)
  REMAP(8u, uint8_t, AC4, 4)
  REMAP(16u, uint16_t, C1, 1)
  REMAP(16s, int16_t, C1, 1)
  REMAP(32f, float, C1, 1)
  REMAP(32f, float, C3, 3)
  REMAP(32f, float, C4, 4)
  return true;
}();

}  // namespace
