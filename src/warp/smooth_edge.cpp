/*
 * Mixes one pixel of a tile with another by two given shares. blendPixel() picks the element type
 * and finds both pixels by their places in the destination; blend() works on copies of their
 * channels, and writes back the changed pixel alone.
 */
#include "warp/smooth_edge.h"

#include <cstring>

namespace vek {

namespace {

template <class T>
T asElement(double value) {
  // The conversion cuts off the fraction, so adding or subtracting a half rounds halves away from
  // zero: 2.5 becomes 3, and -2.5 becomes -3.
  if constexpr (std::is_floating_point_v<T>) return (T)value;
  else return (T)(int32_t)(value > 0 ? value + 0.5 : value - 0.5);
}

template <class T>
void blend(void* changed, const void* other, int channels, double changedShare, double otherShare) {
  T a[4], b[4];
  std::memcpy(a, changed, channels * sizeof(T));
  std::memcpy(b, other, channels * sizeof(T));
  for (int c = 0; c < channels; ++c) a[c] = asElement<T>(a[c] * changedShare + b[c] * otherShare);
  std::memcpy(changed, a, channels * sizeof(T));
}

}  // namespace

void blendPixel(const WarpedTile& tile, Pixel2 changed, Pixel2 other, double changedShare, double otherShare) {
  const auto run = [&]<class T>(T) {
    const auto at = [&](Pixel2 p) {
      return tile.image.row(p.y - tile.place.y) + (p.x - tile.place.x) * tile.channels * (ptrdiff_t)sizeof(T);
    };
    blend<T>(at(changed), at(other), tile.channels, changedShare, otherShare);
  };
  switch (tile.elementType) {
    case vekElement8u: return run(uint8_t());
    case vekElement16u: return run(uint16_t());
    case vekElement16s: return run(int16_t());
    case vekElement32f: return run(float());
    default: return run(double());
  }
}

}  // namespace vek
