/*
 * Registers benchmarks of remapping, where two maps tell for each destination pixel which place of
 * the source to read. Static initialisation calls add once per combination of pixel layout,
 * interpolation and kind of map. The maps themselves are built later, at the first run that needs
 * their coordinate type, and are then shared by the runs of that type.
 */
#include <cmath>
#include <vector>

#include "kit/bench.h"
#include "vek/remap.h"

namespace {

// A lens that bends the picture, a turn by 80 degrees, and the picture's left edge all over: beside it, and on it.
enum Kind { lens, turn, edge, border };

template <class P>
struct Maps {
  std::vector<P> x, y;

  // y takes its length from x, which works because x is declared first and therefore initialised
  // first.
  explicit Maps(Kind kind) : x((size_t)bench::size.width * bench::size.height), y(x.size()) {
    const double cx = bench::size.width / 2.0, cy = bench::size.height / 2.0;
    for (int row = 0; row < bench::size.height; ++row)
      for (int column = 0; column < bench::size.width; ++column) {
        // The factor grows with the squared distance from the middle: 0.9 there, and 0.98 half a
        // width to the side.
        const double dx = column - cx, dy = row - cy, bend = 0.9 + 0.08 * (dx * dx + dy * dy) / (cx * cx);
        const size_t i = (size_t)row * bench::size.width + column;
        // Exactly 0 lies on the first column. For edge, x creeps up by a thousandth per column
        // instead, so column 500 reads at 0.5, between two source pixels.
        if (kind == border) x[i] = 0;
        else x[i] = (P)(kind == turn ? cx + 0.17 * dx + 0.98 * dy : kind == edge ? column * 0.001 : cx + dx * bend);
        y[i] = (P)(kind == turn ? cy + (0.17 * dy - 0.98 * dx) * 0.55 : cy + dy * bend);
      }
  }
};

template <class P>
const Maps<P>& maps(Kind kind) {
  // The order must follow that of Kind, whose value is the index.
  static const Maps<P> all[] = {Maps<P>(lens), Maps<P>(turn), Maps<P>(edge), Maps<P>(border)};
  return all[kind];
}

template <class T, class Run>
bool add(const std::string& name, int channels, int32_t method, Kind kind, Run run) {
  return bench::add<T>("remap " + name, channels, [=](const bench::Images<T>& i) {
    using P = std::conditional_t<sizeof(T) == 8, double, float>;
    // Coordinates are double only for pixels of eight bytes, and float for the others.
    const Maps<P>& m = maps<P>(kind);
    const int32_t stride = bench::size.width * (int32_t)sizeof(P);
    run(i.src1, bench::size, i.stride, VekImageRect{0, 0, bench::size.width, bench::size.height}, m.x.data(), stride,
        m.y.data(), stride, i.dst, i.stride, bench::size, method);
  });
}

#define REMAP(type, T, layout, channels)                                                                  \
  add<T>("nearest " #type " " #layout, channels, vekInterpNearest, lens, vekiRemap_##type##_##layout##R);         \
  add<T>("linear " #type " " #layout, channels, vekInterpLinear, lens, vekiRemap_##type##_##layout##R);           \
  add<T>("linear turned " #type " " #layout, channels, vekInterpLinear, turn, vekiRemap_##type##_##layout##R);     \
  add<T>("Lagrange " #type " " #layout, channels, vekInterpCubicLagrange, lens, vekiRemap_##type##_##layout##R);  \
  add<T>("cubic " #type " " #layout, channels, vekInterpCubic, lens, vekiRemap_##type##_##layout##R);             \
  add<T>("Lanczos " #type " " #layout, channels, vekInterpLanczos, lens, vekiRemap_##type##_##layout##R);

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
  add<uint8_t>("Lanczos at an edge 8u C1", 1, vekInterpLanczos, edge, vekiRemap_8u_C1R);
  add<uint8_t>("Lanczos on an edge 8u C4", 4, vekInterpLanczos, border, vekiRemap_8u_C4R);
  add<uint8_t>("cubic on an edge 8u C4", 4, vekInterpCubic, border, vekiRemap_8u_C4R);
  add<double>("Lanczos 64f C1", 1, vekInterpLanczos, lens, vekiRemap_64f_C1R);
  return true;
}();

}  // namespace
