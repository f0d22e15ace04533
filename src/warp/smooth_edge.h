// Blends the background beside a warped picture's slanted edges with the picture.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/image.h"
#include "warp/geometry.h"

namespace vek {

// A tile of the destination, whose first pixel is `image`'s.
struct WarpedTile {
  Image<uint8_t> image;
  VekImageRect place;
  VekElementType elementType;
  int channels;
};

struct Pixel2 {
  int32_t x, y;
  bool operator==(const Pixel2&) const = default;
};

// changed = changed * changedShare + other * otherShare.
void blendPixel(const WarpedTile& tile, Pixel2 changed, Pixel2 other, double changedShare, double otherShare);

// `edge` is the picture's outline. Pixels on both sides of it are blended where blends(picture, background) says so; a
// pixel where two edges meet is blended with both only if `repeats`.
template <class F>
void smoothEdge(const WarpedTile& tile, const Quad& edge, F blends, bool repeats = false) {
  const Box area = boxOf(tile.place);
  const bool clockwise = isClockwise(edge);
  Polygon polygon(edge);
  polygon.clip(area);
  if (polygon.count < 3) return;
  constexpr Pixel2 none = {-1000, -1000};
  Pixel2 ends[2] = {none, none}, previous[2];  // where the edges began and ended: two share a corner's pixel
  for (int i = 0; i < polygon.count; ++i) {
    const Point from = polygon.points[i], to = polygon.points[(i + 1) % polygon.count];
    const double dx = to.x - from.x, dy = to.y - from.y;
    if (std::abs(dx) <= 1e-10 || std::abs(dy) <= 1e-10) continue;
    std::copy_n(ends, 2, previous);
    // A steep edge goes row by row, a flat one column by column.
    const bool steep = std::abs(dy) > std::abs(dx);
    const double start = steep ? from.y : from.x, end = steep ? to.y : to.x, base = steep ? from.x : from.y;
    const double slope = steep ? dx / dy : dy / dx;
    const bool insideIsBelow = steep ? clockwise == (dy > 0) : clockwise != (dx > 0);
    const double low = steep ? area.x0 : area.y0, high = steep ? area.x1 : area.y1;
    // Rounding may put cut edges of huge pictures far beside the tile.
    const double least = steep ? area.y0 : area.x0, greatest = steep ? area.y1 : area.x1;
    const int32_t first = (int32_t)std::clamp(std::ceil(std::min(start, end)), least, greatest + 1);
    const int32_t last = (int32_t)std::clamp(std::floor(std::max(start, end)), least - 1, greatest);
    for (int32_t k = first; k <= last; ++k) {
      const double at = onPixel((k - start) * slope + base), below = std::floor(at), above = std::ceil(at);
      if (below == above || !(below >= low && above <= high)) continue;
      const int32_t inside = (int32_t)(insideIsBelow ? below : above);
      const int32_t outside = (int32_t)(insideIsBelow ? above : below);
      const Pixel2 picture = steep ? Pixel2{inside, k} : Pixel2{k, inside};
      const Pixel2 background = steep ? Pixel2{outside, k} : Pixel2{k, outside};
      if (!blends(picture, background)) continue;
      if (k == first) ends[0] = background;
      if (k == last) ends[1] = background;
      if (!repeats && (k == first || k == last) && (background == previous[0] || background == previous[1])) continue;
      blendPixel(tile, background, picture, std::abs(at - outside), std::abs(at - inside));
    }
  }
}

}  // namespace vek
