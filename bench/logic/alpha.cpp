/*
 * Times alpha composition, premultiplication and colour keying on noise images. A function
 * template registers the composition benchmarks for one element type, looping over the operators,
 * and is called once per type with the matching library function; the remaining cases are
 * registered singly or by macro. Everything is registered during static initialisation.
 */
#include "kit/bench.h"
#include "vek/alpha.h"

namespace {

template <class T>
bool addComposition(const std::string& type, auto compose) {
  // The loop below goes through these names twice: operators 0 to 5 are the plain ones and 6 to 11
  // the premultiplied, so op 8 gives names[2] and the title "out, premultiplied".
  const char* const names[] = {"over", "in", "out", "atop", "xor", "plus"};
  for (VekCompositeOp op = 0; op < 12; ++op)
    bench::add<T>("alpha " + type + " AC4 " + names[op % 6] + (op < 6 ? "" : ", premultiplied"), 4,
                  [=](const bench::Images<T>& i) {
                    // `op` and `compose` are captured by value, since the loop has long ended when
                    // the benchmark runs.
                    compose(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size, op);
                  });
  return true;
}
const bool composition8u = addComposition<uint8_t>("8u", vekiAlphaComp_8u_AC4R);
const bool composition16u = addComposition<uint16_t>("16u", vekiAlphaComp_16u_AC4R);
const bool composition16s = addComposition<int16_t>("16s", vekiAlphaComp_16s_AC4R);
const bool composition32u = addComposition<uint32_t>("32u", vekiAlphaComp_32u_AC4R);
const bool composition32s = addComposition<int32_t>("32s", vekiAlphaComp_32s_AC4R);
const bool composition32f = addComposition<float>("32f", vekiAlphaComp_32f_AC4R);

const bool constants = bench::add("alpha constants 8u C1 over", 1, [](const bench::Images<uint8_t>& i) {
  vekiAlphaCompC_8u_C1R(i.src1, i.stride, 100, i.src2, i.stride, 200, i.dst, i.stride, bench::size, vekCompositeOver);
});
const bool premul = bench::add("premultiply 8u AC4", 4, [](const bench::Images<uint8_t>& i) {
  vekiAlphaPremul_8u_AC4R(i.src1, i.stride, i.dst, i.stride, bench::size);
});

// One array serves both layouts below.
constexpr uint8_t key[4] = {1, 2, 3, 4};
#define COLOR_KEY(layout, channels)                                                                                \
  const bool key##layout = bench::add("colour key 8u " #layout, channels, [](const bench::Images<uint8_t>& i) {    \
    vekiCompColorKey_8u_##layout##R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size, key);        \
  });
COLOR_KEY(C3, 3)
COLOR_KEY(C4, 4)

}  // namespace
