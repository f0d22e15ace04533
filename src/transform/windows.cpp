// Windows over images. The sides' windows stand in the work buffer: one weight for each column, and one for each row.
#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "transform/polar.h"
#include "vecmath/vecmath.h"
#include "vek/window.h"

namespace vek {

namespace {

// --- The windows --------------------------------------------------------------------------------------------------
// writeHalf() writes the first half of a side's weights. They are added up step by step, and what that rounds shows in
// the images. at() gives the weights at a distance from the image's centre, which ends at `radius`.

struct Bartlett {
  // The weight's fall per pixel of distance, such that it reaches 0 at half the width: for width 8
  // it is 0.25, and 4 pixels out the weight is 1 - 4 * 0.25 = 0.
  static float slope(int32_t width) { return 2.0f / width; }
  template <int N>
  VEK_INLINE static auto at(const Lanes<float, N>& distance, float, float slope, const Mask<float, N>& inside) {
    // Outside the ellipse the mask clears all bits, so the weight there is 0 and not a negative
    // number.
    return (broadcast<N>(1.0f) - distance * slope) & bitsAs<float>(inside);
  }

  // The divisor is length - 1, so both ends weigh 0. Length 5 has the step 0.5 and gets 0 and 0.5
  // here, 1 from sideWindow(), then 0.5 and 0 from mirror(). The length must be at least 3, which
  // checkWindow() sees to.
  static void writeHalf(float* weights, int32_t length) {
    const int32_t half = length / 2;
    const float step = (float)(2.0 / (length - 1));
    int32_t k = 0;
    double sum = 0;
    // Halves of up to 640 weights use four float sums, each going on by 4 steps; longer ones use a
    // single double sum. The two round differently, so moving the limit changes weights.
    if (half <= 640) {
      float sums[] = {0, step, 2 * step, 3 * step};
      for (; k + 4 <= half; k += 4)
        for (int i = 0; i < 4; ++i) weights[k + i] = sums[i], sums[i] += 4 * step;
      // sums[0] stands for step k, so the weights that are left, at most three, go on from there.
      sum = sums[0];
    }
    for (; k < half; ++k, sum += step) weights[k] = (float)sum;
  }
};

struct Hamming {
  // Radians per pixel over the width, not over length - 1 as in writeHalf(): the angle in at()
  // runs from 0 at the edge to pi at the centre.
  static float slope(int32_t width) { return (float)(6.283185307179586 / width); }
  template <int N>
  VEK_INLINE static auto at(const Lanes<float, N>& distance, float radius, float slope, const Mask<float, N>& inside) {
    // Outside the ellipse the angle becomes 0, whose cosine is 1, so the weight there is 0.54 -
    // 0.46 = 0.08 and not 0. At the centre the cosine is -1 and the weight 1.
    const auto angle = ((broadcast<N>(radius) - distance) * slope) & bitsAs<float>(inside);
    const HalfTurns<N> turns(angle);
    const auto cosine = sineNearZero(magnitude(lessHalfTurns(angle, turns.whole + 0.5f))) ^ turns.flip();
    return broadcast<N>(0.54f) - cosine * 0.46f;
  }

  static void writeHalf(float* weights, int32_t length) {
    double cosine[] = {6.283185307179586 / (length - 1), 12.566370614359172 / (length - 1)};
    // Turns both angles into their cosines in place: cos(a) and cos(2a), where a is 2 * pi /
    // (length - 1).
    cosVec64f(cosine, cosine, 2);
    const double twice = cosine[0] + cosine[0], twiceDouble = 2.0 * cosine[1];
    double c[4] = {0.46};  // 0.46 times the next cosines, each made of those two and four before
    // This is 0.46 * cos(a), by the same rule as the next two lines: cos((k + 1)a) = 2 * cos(a) *
    // cos(ka) - cos((k - 1)a), where cos(-a) equals cos(a).
    c[1] = twice * 0.46 - 0.46 * cosine[0];
    c[2] = twice * c[1] - c[0];
    c[3] = twice * c[2] - c[1];
    for (int32_t k = 0; k < length / 2; ++k) {
      weights[k] = (float)(0.54 - c[0]);
      // The term four steps on comes from the one two steps on and the current one, by twice the
      // cosine of 2a. For length 5 the two weights written are 0.54 - 0.46 = 0.08 and 0.54 - 0 =
      // 0.54.
      const double next = twiceDouble * c[2] - c[0];
      c[0] = c[1], c[1] = c[2], c[2] = c[3], c[3] = next;
    }
  }
};

// Copies the first half backwards to the end. The halves don't overlap, and with an odd length the
// middle weight stays as it was.
void mirror(float* weights, int32_t length) {
  const int32_t half = length / 2;
  float* to = weights + length;
  int32_t i = 0;
  for (; i + 4 <= half; i += 4) store(to -= 4, reversed(load<4>(weights + i)));
  for (; i < half; ++i) *--to = weights[i];
}

template <class Window>
float* sideWindow(WorkBuffer& buffer, int32_t length) {
  float* const weights = buffer.take<float>(length, 16);
  Window::writeHalf(weights, length);
  // Must come before mirror(). An odd length keeps this 1 in its middle; in an even one the place
  // belongs to the second half and is overwritten, so a Bartlett window of length 4 is 0, 2/3,
  // 2/3, 0.
  weights[length / 2] = 1;
  mirror(weights, length);
  return weights;
}

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi) {
  // Width 5 and height 3 take 32 + 16 + 64 = 112 bytes. writeEllipse() relies on the padding: at
  // width 3 it stores four weights.
  const auto side = [](int32_t length) { return padded((int64_t)length * sizeof(float), 16); };
  return side(roi.width) + side(roi.height) + 64;
}

// --- On images ----------------------------------------------------------------------------------------------------

// Integers are rounded in the caller's mode.
template <class T>
struct Weighted {
  VEK_INLINE auto operator()(const auto& pixels, const auto& weights) const {
    return saturateTo<T>(toFloat(pixels) * weights);
  }
};
template <class T>
struct WeightedTwice {
  float rowWeight;
  VEK_INLINE auto operator()(const auto& pixels, const auto& weights) const {
    // The row's weight goes in first. Another order of the products can round differently.
    return saturateTo<T>(toFloat(pixels) * rowWeight * weights);
  }
};

template <class T, class Op>
void weighRow(Op op, Image<const T> src, Image<T> dst, int32_t y, int32_t width, const float* weights) {
  mapRow<C1, lanesFor<T>>(op, dst.row(y), width, RowSource<T>{src.row(y)}, RowSource<float>{weights});
}

// Sides below 3 are refused: the windows divide by length - 1 and need a middle between two ends.
Check checkWindow(const void* src, const void* dst, const void* workBuffer, VekImageSize roi, ptrdiff_t srcStride,
                  ptrdiff_t dstStride) {
  return Check()
      .pointers(src, dst, workBuffer)
      .require(roi.width >= 3 && roi.height >= 3, vekStatusInvalidSize)
      .strides(srcStride, dstStride);
}

// Makes both windows once, then weighs the pixel at (x, y) by rows[y] * columns[x].
template <class Window, class T>
VekStatus separable(C1, Image<const T> src, Image<T> dst, VekImageSize roi, uint8_t* workBuffer) {
  if (Check check = checkWindow(src.data, dst.data, workBuffer, roi, src.stride, dst.stride)) return check;
  WorkBuffer buffer(workBuffer, workBufferSize(roi));
  const float* const columns = sideWindow<Window>(buffer, roi.width);
  const float* const rows = sideWindow<Window>(buffer, roi.height);
  for (int32_t y = 0; y < roi.height; ++y) weighRow(WeightedTwice<T>{rows[y]}, src, dst, y, roi.width, columns);
  return vekStatusOk;
}

// The weights of a row, `dy` from the centre, left of the middle. Some more are written, of no meaning.
template <class Window>
[[gnu::noinline]] void writeEllipse(float* weights, VekImageSize roi, float dy) {
  const float radius = roi.width / 2.0f, radiusDown = roi.height / 2.0f, ratio = radius / radiusDown;
  const float perX = 1 / (radius * radius), perY = 1 / (radiusDown * radiusDown), slope = Window::slope(roi.width);
  // Scaling dy by the ratio of the sides turns the ellipse into a circle of radius width / 2, so
  // one slope is enough. In an 8 by 4 image dy = 1 counts as 2, half of the radius 4.
  const float dy2 = dy * dy, down = dy2 * (ratio * ratio), downOfOne = dy2 * perY;
  static constexpr float steps[] = {0, 1, 2, 3};
  auto dx = broadcast<4>(radius) - load<4>(steps);
  // Stores four weights at a time, so up to three land at or past the middle. The caller must set
  // the middle and mirror afterwards.
  for (int32_t x = 0; x < roi.width / 2; x += 4, dx = dx - 4) {
    const auto dx2 = dx * dx;
    // The edge itself counts as outside. In an 8 by 4 image with dy = 1, dx = 4 gives 1 + 0.25 and
    // is out, while dx = 3 gives 0.5625 + 0.25 and is in.
    const auto inside = dx2 * perX + downOfOne < 1;
    store(weights + x, Window::at(squareRoot(dx2 + down), radius, slope, inside));
  }
}

template <class Window, class T>
VekStatus elliptic(C1, Image<const T> src, Image<T> dst, VekImageSize roi, uint8_t* workBuffer) {
  if (Check check = checkWindow(src.data, dst.data, workBuffer, roi, src.stride, dst.stride)) return check;
  WorkBuffer buffer(workBuffer, workBufferSize(roi));
  // Holds the side's own window just for the middle row. The loop overwrites it for each pair of
  // rows, so the middle row must be weighed before.
  float* const weights = sideWindow<Window>(buffer, roi.width);
  const float* const rows = sideWindow<Window>(buffer, roi.height);
  const int32_t middle = roi.height / 2;
  // The middle row and column have the windows of their sides.
  if (roi.height % 2 == 1) weighRow(Weighted<T>(), src, dst, middle, roi.width, weights);
  // Rows y and height - 1 - y are equally far from the centre and share their weights. Height 5
  // pairs 0 with 4 at dy = 2.5, and 1 with 3 at dy = 1.5.
  for (int32_t y = 0; y < middle; ++y) {
    writeEllipse<Window>(weights, roi, roi.height / 2.0f - y);
    // Set after writeEllipse(), which may have stored here, and before mirror(), which replaces it
    // when the width is even.
    weights[roi.width / 2] = rows[y];
    mirror(weights, roi.width);
    weighRow(Weighted<T>(), src, dst, y, roi.width, weights);
    weighRow(Weighted<T>(), src, dst, roi.height - 1 - y, roi.width, weights);
  }
  return vekStatusOk;
}

// The type is checked but doesn't change the size, since the weights are floats whatever the
// pixels are.
VekStatus getBufferSize(VekElementType type, VekImageSize roi, int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .require(roi.width >= 3 && roi.height >= 3, vekStatusInvalidSize)
                        .require(isOneOf(type, vekElement8u, vekElement16u, vekElement32f),
                                 vekStatusUnsupportedDataType))
    return check;
  return report(workBufferSize(roi), size, vekStatusInvalidSize);
}

}  // namespace

}  // namespace vek

using namespace vek;

// Each type used below gets both windows, in a separable and an elliptic form, all with the same
// kind of work buffer.
#define WINDOWS(type)                                                                       \
  VEK_ONE_IMAGE(WinBartlettSep, type, C1, , separable<Bartlett>, (uint8_t*, workBuffer))    \
  VEK_ONE_IMAGE(WinHammingSep, type, C1, , separable<Hamming>, (uint8_t*, workBuffer))      \
  VEK_ONE_IMAGE(WinBartlett, type, C1, , elliptic<Bartlett>, (uint8_t*, workBuffer))        \
  VEK_ONE_IMAGE(WinHamming, type, C1, , elliptic<Hamming>, (uint8_t*, workBuffer))
WINDOWS(8u)
WINDOWS(16u)
WINDOWS(32f)

#define GET_BUFFER_SIZE(name)                                                                                 \
  VEK_EXPORT veki##name##GetBufferSize(VekElementType elementType, VekImageSize roi, int32_t* bufferSize) {   \
    return getBufferSize(elementType, roi, bufferSize);                                                       \
  }
GET_BUFFER_SIZE(WinBartlett)
GET_BUFFER_SIZE(WinBartlettSep)
GET_BUFFER_SIZE(WinHamming)
GET_BUFFER_SIZE(WinHammingSep)
