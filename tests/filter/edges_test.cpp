#include "vek/edges.h"

#include <cmath>

#include "kit/bordered_picture.h"

namespace {

using kit::GuardedMemory;

// --- Kernels ------------------------------------------------------------------------------------------------------

// Weights around a pixel, up to two rows and columns away.
struct Kernel {
  int weight[5][5] = {};

  int& at(int dx, int dy) { return weight[dy + 2][dx + 2]; }
  int operator()(int dx, int dy) const { return weight[dy + 2][dx + 2]; }
};

using Weights = std::vector<int>;  // three or five

Kernel separable(const Weights& down, const Weights& across) {
  Kernel kernel;
  const int reach = (int)down.size() / 2;
  for (int y = -reach; y <= reach; ++y)
    for (int x = -reach; x <= reach; ++x) kernel.at(x, y) = down[y + reach] * across[x + reach];
  return kernel;
}

Kernel roberts(int side) {
  Kernel kernel;
  kernel.at(0, 0) = 1;
  kernel.at(side, -1) = -1;
  return kernel;
}

Kernel againstNeighbours(int reach, int centre) {
  Kernel kernel = separable(Weights(2 * reach + 1, 1), Weights(2 * reach + 1, -1));
  kernel.at(0, 0) = centre;
  return kernel;
}

const Weights smooth3 = {1, 2, 1}, smooth5 = {1, 4, 6, 4, 1}, scharr = {3, 10, 3}, ones = {1, 1, 1};
const Weights rise3 = {-1, 0, 1}, rise5 = {-1, -2, 0, 2, 1}, fall3 = {1, 0, -1}, fall5 = {1, 2, 0, -2, -1};
const Weights bend3 = {1, -2, 1}, bend5 = {1, 0, -2, 0, 1};
const Kernel laplace5 = {{{-1, -3, -4, -3, -1}, {-3, 0, 6, 0, -3}, {-4, 6, 20, 6, -4}, {-3, 0, 6, 0, -3},
                          {-1, -3, -4, -3, -1}}};

// --- The filters --------------------------------------------------------------------------------------------------

using Query = VekStatus(VEK_CALL*)(VekImageSize, VekFixedMask, VekElementType, VekElementType, int32_t, int32_t*);

template <class T>
constexpr VekElementType elementOf = sizeof(T) == 1 ? vekElement8u : sizeof(T) == 2 ? vekElement16s : vekElement32f;

template <class S, class D, int channelCount>
struct Filter {
  static constexpr int channels = channelCount;
  using Value = std::conditional_t<channels == 1, S, const S*>;

  VekStatus(VEK_CALL* run)(const S*, int32_t, D*, int32_t, VekImageSize, VekFixedMask, VekBorderMode, Value, uint8_t*);
  Query query;
  int colours, divisor;
  VekFixedMask mask;
  Kernel kernel;
  int rowsBelow = mask / 20;  // that it reads

  GuardedMemory workBuffer(VekImageSize roi, GuardedMemory::Edge edge = GuardedMemory::endsAtGuard) const {
    int32_t size = 0;
    EXPECT_EQ(query(roi, mask, elementOf<S>, elementOf<D>, channels, &size), vekStatusOk);
    return GuardedMemory(size, edge);
  }
};

template <class F>
void forEachDerivative(F f) {
#define DERIVATIVE(name, S, D, types, mask, ...)                                                                     \
  f(Filter<S, D, 1>{vekiFilter##name##Border_##types##_C1R, vekiFilter##name##BorderGetBufferSize, 1, 1, mask, __VA_ARGS__});
#define FLOATS_AND_BYTES(name, ...)                                                                                  \
  DERIVATIVE(name, uint8_t, int16_t, 8u16s, __VA_ARGS__) DERIVATIVE(name, float, float, 32f, __VA_ARGS__)
#define ALL_TYPES(name, ...) FLOATS_AND_BYTES(name, __VA_ARGS__) DERIVATIVE(name, int16_t, int16_t, 16s, __VA_ARGS__)
  ALL_TYPES(SobelVert, 33, separable(smooth3, fall3))
  ALL_TYPES(SobelVert, 55, separable(smooth5, fall5))
  ALL_TYPES(SobelHoriz, 33, separable(rise3, smooth3))
  ALL_TYPES(SobelHoriz, 55, separable(rise5, smooth5))
  ALL_TYPES(ScharrVertMask, 33, separable(scharr, rise3))
  ALL_TYPES(ScharrHorizMask, 33, separable(rise3, scharr))
  ALL_TYPES(PrewittVert, 33, separable(ones, fall3))
  ALL_TYPES(PrewittHoriz, 33, separable(rise3, ones))
  ALL_TYPES(RobertsDown, 33, roberts(-1), 0)
  ALL_TYPES(RobertsUp, 33, roberts(1), 0)
  FLOATS_AND_BYTES(SobelVertSecond, 33, separable(smooth3, bend3))
  FLOATS_AND_BYTES(SobelVertSecond, 55, separable(smooth5, bend5))
  FLOATS_AND_BYTES(SobelHorizSecond, 33, separable(bend3, smooth3))
  FLOATS_AND_BYTES(SobelHorizSecond, 55, separable(bend5, smooth5))
  FLOATS_AND_BYTES(SobelNegVert, 33, separable(smooth3, rise3))
  FLOATS_AND_BYTES(SobelNegVert, 55, separable(smooth5, rise5))
}

template <class F>
void forEachSharpening(F f) {
#define SHARPENING(name, T, type, layout, channels, colours, divisor, mask, kernel)                                  \
  f(Filter<T, T, channels>{vekiFilter##name##Border_##type##_##layout##R, vekiFilter##name##BorderGetBufferSize, colours, \
                           divisor, mask, kernel});
#define ALL_LAYOUTS(name, T, type, ...)                                                                              \
  SHARPENING(name, T, type, C1, 1, 1, __VA_ARGS__) SHARPENING(name, T, type, C3, 3, 3, __VA_ARGS__)                  \
  SHARPENING(name, T, type, C4, 4, 4, __VA_ARGS__) SHARPENING(name, T, type, AC4, 4, 3, __VA_ARGS__)
#define SHARPENINGS(name, ...)                                                                                       \
  ALL_LAYOUTS(name, uint8_t, 8u, __VA_ARGS__) ALL_LAYOUTS(name, int16_t, 16s, __VA_ARGS__)                           \
  ALL_LAYOUTS(name, float, 32f, __VA_ARGS__)
  SHARPENINGS(Laplace, 1, 33, againstNeighbours(1, 8))
  SHARPENINGS(Laplace, 1, 55, laplace5)
  SHARPENINGS(Hipass, 1, 33, againstNeighbours(1, 8))
  SHARPENINGS(Hipass, 1, 55, againstNeighbours(2, 24))
  SHARPENINGS(Sharpen, 8, 33, againstNeighbours(1, 16))
}

// --- The model ----------------------------------------------------------------------------------------------------

template <class S, class D, int channels>
void expectPixel(const Filter<S, D, channels>& filter, const kit::BorderedPicture<S>& src, int x, int y, int c, D result) {
  double sum = 0, magnitudes = 0;
  for (int dy = -2; dy <= 2; ++dy)
    for (int dx = -2; dx <= 2; ++dx)
      if (const int weight = filter.kernel(dx, dy)) {
        sum += (double)weight * src(x + dx, y + dy, c);
        magnitudes += std::abs((double)weight * src(x + dx, y + dy, c));
      }
  const double expected = sum / filter.divisor;
  if constexpr (std::is_same_v<D, float>)
    ASSERT_NEAR(result, expected, magnitudes * 1e-6);
  else
    ASSERT_EQ(result, std::clamp<double>(std::rint(expected), std::numeric_limits<D>::min(), std::numeric_limits<D>::max()));
}

template <class S, class D, int channels>
void expectFilters(const Filter<S, D, channels>& filter, const kit::Shape& shape, VekBorderMode mode) {
  const int reach = filter.mask / 20;
  // An image of one row may find its upper neighbour below.
  const int below = (mode & 15) == vekBorderMirrorSkipEdge ? reach : filter.rowsBelow;
  // Strides are multiples of the elements' size.
  const kit::Shape evenShape = {shape.width, shape.height, shape.gap / 4 * 4, shape.edge};
  const kit::BorderedPicture<S> src(evenShape, channels, reach, reach, reach, below, mode, 1);
  SCOPED_TRACE(testing::Message() << "types " << elementOf<S> << ", " << elementOf<D> << ", " << filter.colours
                                  << " colours, mask " << filter.mask << ", mode " << mode << ", " << shape);
  const auto work = filter.workBuffer(shape.size(), shape.edge);
  const GuardedMemory value(filter.colours * sizeof(S), GuardedMemory::endsAtGuard);
  std::memcpy(value.begin(), src.value, value.size());
  const auto run = [&](const S* from, int32_t srcStride, D* to, int32_t dstStride) {
    return filter.run(from, srcStride, to, dstStride, shape.size(), filter.mask, mode,
                      kit::perChannel<channels>((const S*)value.begin()), work.begin());
  };

  const auto before = kit::Picture<D>::random(evenShape, channels, 2);
  auto dst = before, expected = before;
  ASSERT_EQ(run(src.data(), src.stride(), dst.data(), dst.stride()), vekStatusOk);
  for (int y = 0; y < shape.height; ++y)
    for (int x = 0; x < shape.width; ++x)
      for (int c = 0; c < filter.colours; ++c) {
        expectPixel(filter, src, x, y, c, dst(x, y, c));
        if (testing::Test::HasFatalFailure()) FAIL() << "at " << x << ", " << y << ", channel " << c;
        expected.set(x, y, c, dst(x, y, c));
      }
  ASSERT_EQ(dst, expected) << "something else was written";

  if constexpr (std::is_same_v<S, D>) {
    auto inPlace = src, filtered = src;
    for (int y = 0; y < shape.height; ++y)
      for (int x = 0; x < shape.width; ++x)
        for (int c = 0; c < filter.colours; ++c) filtered.set(x, y, c, dst(x, y, c));
    ASSERT_EQ(run(inPlace.data(), inPlace.stride(), inPlace.data(), inPlace.stride()), vekStatusOk);
    ASSERT_EQ(inPlace.memory, filtered.memory) << "in place";
  }
}

void expectFiltersWithBorders(auto forEach, const std::vector<VekBorderMode>& kinds) {
  int i = 0;
  for (int width : {1, 2, 3, 4, 5, 9, 18})
    for (int height : {1, 2, 3, 4, 5, 7})
      forEach([&](const auto& filter) {
        const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
        const VekBorderMode kind = kinds[i % kinds.size()];
        expectFilters(filter, {width, height, i % 3 * 4, edge}, kind | (i / 3 % 16 * 0x10));
      });
}

TEST(Derivatives, AreTakenWithEveryBorderAndSize) { expectFiltersWithBorders([](auto f) { forEachDerivative(f); }, {0, 1, 3, 4, 6}); }
TEST(Sharpening, IsDoneWithEveryBorderAndSize) { expectFiltersWithBorders([](auto f) { forEachSharpening(f); }, {0, 1, 6}); }

TEST(Derivatives, AreTakenOfLongRows) {
  forEachDerivative([](const auto& filter) { expectFilters(filter, {1700, 3, 0, GuardedMemory::endsAtGuard}, vekBorderReplicate); });
}
TEST(Sharpening, IsDoneOnLongRows) {
  forEachSharpening([](const auto& filter) { expectFilters(filter, {600, 3, 0, GuardedMemory::endsAtGuard}, vekBorderReplicate); });
}

}  // namespace
