/*
 * Registers benchmarks that rearrange channels: copies between layouts, splits into planes, merges
 * of planes, and swaps. The templates addCopy, addSplit and addMerge take a library function and
 * work out strides and plane pointers for it; the macros paste the function's name and pass it in.
 */
#include "kit/bench.h"
#include "vek/channels.h"
#include "vek/copy.h"

namespace {

// The stride of a row without padding.
constexpr int32_t bytes(int channels, int32_t elementSize) { return bench::size.width * channels * elementSize; }

// The images get the larger channel count so that both sides fit, while each side has a stride of
// its own: 8u C1C4 at a width of 100 reads rows of 100 bytes and writes rows of 400. The last
// argument counts the bytes written.
template <class T, class F>
bool addCopy(const char* name, int srcChannels, int dstChannels, F copy) {
  return bench::add<T>(name, std::max(srcChannels, dstChannels), [=](const bench::Images<T>& i) {
    copy(i.src1, bytes(srcChannels, sizeof(T)), i.dst, bytes(dstChannels, sizeof(T)), bench::size);
  }, (size_t)bytes(dstChannels, sizeof(T)) * bench::size.height);
}

// The channel counts are given by hand, as the preprocessor cannot derive them from the layout.
#define COPY(type, T, layout, srcChannels, dstChannels) \
  const bool copy##type##layout =                       \
      addCopy<T>("copy " #type " " #layout, srcChannels, dstChannels, vekiCopy_##type##_##layout##R);
#define COPY_ALL(type, T)    \
  COPY(type, T, AC4, 4, 4)   \
  COPY(type, T, C3AC4, 3, 4) \
  COPY(type, T, AC4C3, 4, 3) \
  COPY(type, T, C3C1, 3, 1)  \
  COPY(type, T, C4C1, 4, 1)  \
  COPY(type, T, C3C, 3, 3)   \
  COPY(type, T, C4C, 4, 4)   \
  COPY(type, T, C1C3, 1, 3)  \
  COPY(type, T, C1C4, 1, 4)
COPY_ALL(8u, uint8_t)
COPY_ALL(16u, uint16_t)
COPY_ALL(32f, float)

// The planes lie one after the other in an image of as many channels.
template <class T, class F>
bool addSplit(const char* name, int channels, F split) {
  return bench::add<T>(name, channels, [=](const bench::Images<T>& i) {
    constexpr size_t plane = (size_t)bench::size.width * bench::size.height;
    // Planes are offset in elements, but their stride is in bytes. With 3 channels the fourth
    // pointer marks the end of the third plane; it is there so that one array serves both counts.
    T* const planes[] = {i.dst, i.dst + plane, i.dst + 2 * plane, i.dst + 3 * plane};
    split(i.src1, i.stride, planes, bytes(1, sizeof(T)), bench::size);
  });
}
template <class T, class F>
bool addMerge(const char* name, int channels, F merge) {
  return bench::add<T>(name, channels, [=](const bench::Images<T>& i) {
    constexpr size_t plane = (size_t)bench::size.width * bench::size.height;
    const T* const planes[] = {i.src1, i.src1 + plane, i.src1 + 2 * plane, i.src1 + 3 * plane};
    merge(planes, bytes(1, sizeof(T)), i.dst, i.stride, bench::size);
  });
}
#define PLANES(type, T, n)                                                                                   \
  const bool split##type##n = addSplit<T>("copy " #type " C" #n "P" #n, n, vekiCopy_##type##_C##n##P##n##R); \
  const bool merge##type##n = addMerge<T>("copy " #type " P" #n "C" #n, n, vekiCopy_##type##_P##n##C##n##R);
PLANES(8u, uint8_t, 3)
PLANES(8u, uint8_t, 4)
PLANES(16u, uint16_t, 3)
PLANES(16u, uint16_t, 4)
PLANES(32f, float, 3)
PLANES(32f, float, 4)

const int32_t reversed[] = {2, 1, 0, 3};
#define SWAP(type, T, n)                                                                         \
  const bool swap##type##n = bench::add<T>("swap " #type " C" #n, n, [](auto& i) {               \
    vekiSwapChannels_##type##_C##n##R(i.src1, i.stride, i.dst, i.stride, bench::size, reversed); \
  });
SWAP(8u, uint8_t, 3)
SWAP(8u, uint8_t, 4)
SWAP(16u, uint16_t, 3)
SWAP(32f, float, 3)
const bool swapInPlace = bench::add("swap 8u C3 in place", 3, [](auto& i) {
  // The order is its own inverse, so two calls in a row restore the image.
  vekiSwapChannels_8u_C3IR(i.dst, i.stride, bench::size, reversed);
});

}  // namespace
