// The Jaehne test image. Only its upper left quarter is computed, the rest mirrors it.
#include <algorithm>

#include "convert/convert.h"
#include "convert/test_image.h"
#include "frame/exports.h"
#include "vecmath/vecmath.h"
#include "vek/testimage.h"

namespace vek {
namespace {

// The sine's part in a pixel: sine * factor + offset, rounded.
struct Wave { float factor, offset; };
constexpr Wave waveOf(uint8_t) { return {255, 255}; }
constexpr Wave waveOf(uint16_t) { return {32768, 32768}; }
// A sine of 1 gives 32768, which toPixels limits to 32767.
constexpr Wave waveOf(int16_t) { return {32768, 0}; }
constexpr Wave waveOf(float) { return {0.5f, 1}; }

// The status can be dropped: the pointers are local arrays and drawJaehne's blocks have at least
// one pixel.
void toPixels(const float* src, auto* dst, int n) { convertVec(src, dst, n, vekRoundNearestEven, 0); }
void toPixels(const float* src, float* dst, int n) { std::copy_n(src, n, dst); }

// A multiple of four, so that drawWave's last group still fits.
constexpr int block = 256;

// The wave at n pixels from (x, y) on; writes whole groups of four.
void drawWave(float* values, int n, int x, int y, VekImageSize roi, Wave wave) {
  constexpr float pi = 3.14159265f;
  const auto lane = load<4>(std::array{0, 1, 2, 3}.data());
  const float dy = (float)y - (float)(roi.height - 1) * 0.5f, diameter = (float)roi.height + (float)roi.height;
  for (int i = 0; i < n; i += 4) {
    const auto dx = toFloat(lane + (x + i)) - (float)(roi.width - 1) * 0.5f;
    // The phase grows with the squared distance from the centre. At the middle of the top edge,
    // about height / 2 away, it changes by about pi / 2 per pixel, a period of four pixels.
    store(values + i, (dx * dx + dy * dy) * pi / diameter);
  }
  // Values past n in the last group keep their phase; nobody reads them.
  sinVec32f(values, values, n);
  for (int i = 0; i < n; i += 4) store(values + i, load<4>(values + i) * wave.factor + wave.offset);
}

template <class Layout, class T>
VekStatus drawJaehne(Layout, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(dst.data).strides(dst.stride).size(roi)) return check;
  // Rounded up to include a middle row: a height of 5 computes rows 0 to 2, and row 2 is its own
  // mirror.
  for (int y = 0; y < (roi.height + 1) / 2; ++y) {
    for (int x = 0; x < (roi.width + 1) / 2; x += block) {
      const int n = std::min(block, (roi.width + 1) / 2 - x);
      float values[block];
      drawWave(values, n, x, y, roi, waveOf(T()));

      T pixels[block], mirrored[block];
      toPixels(values, pixels, n);
      std::reverse_copy(pixels, pixels + n, mirrored);
      for (int row : {y, roi.height - 1 - y}) {
        writePixels<Layout>(dst.row(row) + x * Layout::channels, pixels, n);
        // With a width of 600, the blocks at 0 and 256 have 256 and 44 pixels, and their mirrors
        // start at 344 and 300. With an odd width both halves write the middle column, with the
        // same value.
        writePixels<Layout>(dst.row(row) + (roi.width - x - n) * Layout::channels, mirrored, n);
      }
    }
  }
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

#define JAEHNE(type, layout) VEK_IN_IMAGE(vekiImageJaehne_##type##_##layout##R, Element##type, layout, drawJaehne)
VEK_LAYOUTS(JAEHNE, 8u)
VEK_LAYOUTS(JAEHNE, 16u)
VEK_LAYOUTS(JAEHNE, 16s)
VEK_LAYOUTS(JAEHNE, 32f)
