/*
 * Registers benchmarks that fill an image with one pixel value. addSet hands a table of values and
 * the image to a lambda from the macros, which makes the library call.
 */
#include "kit/bench.h"
#include "vek/set.h"

namespace {

template <class T, class F>
bool addSet(const char* name, int channels, F set) {
  return bench::add<T>(name, channels, [=](const bench::Images<T>& i) {
    // Four entries cover four channels; narrower layouts use the first ones.
    static const T value[] = {1, 2, 3, 4};
    set(value, i);
  });
}

#define SET(type, T, layout, channels)                                                                   \
  const bool set##type##layout = addSet<T>("set " #type " " #layout, channels, [](auto value, auto& i) { \
    vekiSet_##type##_##layout##R(value, i.dst, i.stride, bench::size);                                   \
  });
// The C1 functions take the value itself and not a pointer, hence *value.
#define SET_C1(type, T)                                                                 \
  const bool set##type##C1 = addSet<T>("set " #type " C1", 1, [](auto value, auto& i) { \
    vekiSet_##type##_C1R(*value, i.dst, i.stride, bench::size);                         \
  });
SET_C1(8u, uint8_t)
SET(8u, uint8_t, C3, 3)
SET(8u, uint8_t, C4, 4)
SET_C1(16u, uint16_t)
SET_C1(32f, float)
SET(32f, float, C3, 3)
SET(8u, uint8_t, AC4, 4)
SET(16u, uint16_t, AC4, 4)
SET(32f, float, AC4, 4)

}  // namespace
