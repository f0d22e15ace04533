// The spec of look-up tables. It may start at any address and be moved: only its first word is read in place.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/spec.h"
#include "vek/lut.h"

namespace vek {

enum LutMethod { lutNearest, lutLinear, lutCubic };

// A cubic through the origin.
struct Cubic {
  double linear, quadratic, cubic;
};

// Where a spec's tables start. In a block at a multiple of 64, they do so, too.
inline constexpr size_t lutTables = 128;

// Integers have a table for each channel, one after another, and nothing but the tag before them. Floats keep their
// points, and a slope or a cubic for each interval.
struct FloatLut {
  uint32_t tag;
  LutMethod method;  // that of the data: where a channel has too few points for a cubic, all have lines
  int32_t levelCount[4];
  Table<float> levels[4], values[4];
  Table<double> slopes[4];
  Table<Cubic> cubics[4];
  // The origins of the curves between the first two levels and the last two: the second of a cubic's four points, but
  // the first point of a line. In between, either is the interval's first level.
  int32_t firstOrigin[4], lastOrigin[4];
};
static_assert(sizeof(FloatLut) <= lutTables);

template <class T>
constexpr int lutTypeIndex() {
  return std::is_same_v<T, uint8_t> ? 0 : std::is_same_v<T, uint16_t> ? 1 : std::is_same_v<T, int16_t> ? 2 : 3;
}
constexpr int lutLayoutIndex(VekChannelCode layout) {
  return layout == vekChannelsC1 ? 0 : layout == vekChannelsC3 ? 1 : layout == vekChannelsC4 ? 2 : 3;
}
template <class T>
constexpr uint32_t lutTag(LutMethod method, VekChannelCode layout) {
  return firstLutTag + 16 * method + 4 * lutTypeIndex<T>() + lutLayoutIndex(layout);
}

// Whether a block has been initialised for such images.
template <class Layout, class T>
bool isLutFor(const VekLutSpec* spec) {
  constexpr VekChannelCode layout = writesAll<Layout> ? Layout::channels : vekChannelsAC4;
  const uint32_t tag = tagOf(spec);
  return tag == lutTag<T>(lutNearest, layout) || tag == lutTag<T>(lutLinear, layout) ||
         tag == lutTag<T>(lutCubic, layout);
}

}  // namespace vek
