/*
 * Works out by arithmetic how many bytes of spec, initialisation memory and work buffer one FFT,
 * DFT or cosine axis is said to need; nothing is allocated or transformed. DFT lengths that are
 * powers of two take the FFT's sizes; others go by their factors, by a direct sum or by a
 * convolution, for which the DFT is sized again at a better length. Cosine lengths build on the
 * FFT's sizes or, if short, on plain products.
 */
#include "transform/block_sizes.h"

#include <algorithm>
#include <bit>

#include "frame/spec.h"

namespace vek {

namespace {

constexpr int64_t to64(int64_t size) { return padded(size, 64); }
constexpr bool isPowerOfTwo(int32_t n) { return std::has_single_bit((uint32_t)n); }

// --- FFT ----------------------------------------------------------------------------------------------------------

// Orders from 18 on are sized as levels of passes over a transform of at most 2^17 values.
BlockSizes largeFftLevel(int32_t order) {
  // Each level adds its own tables to the spec, while work is the maximum over the levels. Order
  // 26 goes to inner order 18 and from there to 14; order 25 stops at 17 at once.
  const int32_t inner = order - (order <= 20 ? 4 : 8);
  BlockSizes sizes = {(8ll << inner) + 64, 0, 8ll << inner};
  if (inner > 17) sizes = largeFftLevel(inner);
  sizes.spec += 4ll << order;
  sizes.work = std::max<int64_t>(sizes.work, 8ll << (order <= 20 ? 10 : 14));
  return sizes;
}

BlockSizes largeFft(int32_t order) {
  BlockSizes sizes = largeFftLevel(order);
  if (order == 18) {
    sizes.spec += to64((1ll << order) + 4);
  } else {
    sizes.spec += (4ll << (order - 12)) + 4160;
    sizes.work = std::max<int64_t>(sizes.work, 65536);
  }
  return sizes;
}

// --- DFT ----------------------------------------------------------------------------------------------------------

struct Factors {
  int32_t factor[32];
  int32_t count = 0;  // 0 for lengths that are not taken apart

  void append(int32_t f) { factor[count++] = f; }
  void erase(int32_t i) { std::copy(factor + i + 1, factor + count--, factor + i); }
};

// Of lengths above 16 that are no powers of two.
Factors factorsOf(int32_t n) {
  Factors f;
  int32_t rest = n;
  // An odd number of twos leaves one over when fours are taken. It goes first, where a 3 or a 4
  // can absorb it: 90 becomes 6, 3, 5, and 24 becomes 2, 4, 3 and then 8, 3.
  const bool halves = std::countr_zero((uint32_t)n) % 2;
  if (halves) f.append(2);
  for (; rest % 4 == 0; rest /= 4) f.append(4);
  if (halves) rest /= 2;
  if (rest >= 9) {
    for (int32_t d = 3; rest >= d * d;) {
      if (rest % d != 0) {
        d += 2;
        if (d > 50) return {};
        continue;
      }
      if (d == 3 && f.count == 1 && f.factor[0] == 2) f.factor[0] = 6;
      else f.append(d);
      rest /= d;
    }
  }
  // What is left is a prime of at least 3. It may be up to 150 if n is a multiple of 4, otherwise
  // up to 50: 596 = 4 * 149 has factors, 106 = 2 * 53 has none.
  if (f.count == 0 || rest > (n % 4 == 0 ? 150 : 50)) return {};
  f.append(rest);
  if (f.factor[1] == 4 && f.factor[0] != 6) {
    f.factor[0] *= 4;
    f.erase(1);
  }
  // An even factor moves to the end, so 4, 3, 5 for 60 becomes 5, 3, 4. The order matters to
  // `addFactored`, which adds no span table for the last factor.
  if (f.factor[0] % 2 == 0) std::swap(f.factor[0], f.factor[f.count - 1]);
  return f;
}

// Tables and work buffer for passes by these factors.
void addFactored(int32_t n, const Factors& f, BlockSizes& sizes) {
  int64_t longest = 0, span = n, blocks = 1;
  int32_t rootsOf = 0;  // the factor whose roots came last
  for (int32_t i = 0; i < f.count; ++i) {
    const int32_t factor = f.factor[i];
    if (factor > 13 && factor % 2 && factor != rootsOf) {
      sizes.spec += to64(16 * factor);
      rootsOf = factor;
    }
    if (factor > 13 && factor % 2) longest = std::max<int64_t>(longest, factor);
    if (i == f.count - 1) break;
    span /= factor;
    if (factor > 13 && span % 4 == 0) longest = std::max<int64_t>(longest, 4 * factor);
    sizes.spec += to64(8 * factor * span);
    // Starts again at 1 while the span before this factor is above 2000, so only factors further
    // in are multiplied: 3000 as 5, 3, 5, 5, 8 gives 1, then 3, then 15.
    if (i < f.count - 2) blocks = factor * span <= 2000 ? blocks * factor : 1;
  }
  sizes.spec += to64(4 * blocks);
  sizes.work += to64(8 * (n + longest) + 128);
}

// --- Convolutions -------------------------------------------------------------------------------------------------

int32_t convolutionLength(int32_t length) {
  const int32_t needed = 2 * length - 1, power = std::max<int32_t>(128, std::bit_ceil((uint32_t)needed));
  if (needed > 8192) return power;
  // Also 9, 10, 12 and 12.5 eighths of the power of two below.
  for (const int32_t sixteenths : {18, 20, 24, 25})
    if (power > 128 && power / 32 * sixteenths >= needed) return power / 32 * sixteenths;
  return power;
}

}  // namespace

BlockSizes toldSizes(const BlockSizes& sizes) {
  const auto withRoom = [](int64_t size) { return size > 0 ? size + 64 : 0; };
  return {withRoom(sizes.spec), withRoom(sizes.init), withRoom(to64(sizes.work))};
}

bool areReportable(const BlockSizes& told) {
  return isReportable(told.spec) && isReportable(told.init) && isReportable(told.work);
}

BlockSizes fftBlocks(int32_t order, Values values) {
  const int64_t n = 1ll << order;
  const int64_t init = order <= 10 ? 0 : to64(n + 4) + 64;
  if (values == Values::complex) {
    if (order <= 5) return {152, 0, 0};
    if (order <= 17) return {8 * n + 64 + to64(n + 4) + 192, init, 8 * n + 64};
    const BlockSizes sizes = largeFft(order);
    return {sizes.spec + 192, init, sizes.work + 64};
  }
  if (order <= 4) return {152, 0, 0};
  if (order <= 6) return {4 * n + 192, 0, 0};
  if (order <= 18) return {4 * n + 64 + to64(n / 2 + 4) + 4 * n + 192, init, 4 * n + 64};
  // Real values are sized by a complex transform of half the length, so real orders count as large
  // from 19 on, one later than complex ones.
  const BlockSizes sizes = largeFft(order - 1);
  return {sizes.spec + (order == 19 ? 4 * n : n / 256 + 16384) + 192, init, sizes.work + 64};
}

bool isSmooth(int32_t length) {
  return length <= 50 || isPowerOfTwo(length) || factorsOf(length).count > 0;
}

VekStatus dftBlocks(int32_t length, Values values, BlockSizes& sizes) {
  sizes = {576, 0, 0};
  const auto finish = [&](VekStatus status) {
    sizes = toldSizes(sizes);
    return status;
  };
  if (length <= 16) return finish(vekStatusOk);
  if (isPowerOfTwo(length)) {
    const int32_t order = std::countr_zero((uint32_t)length);
    if (order > (values == Values::complex ? 28 : 29)) return finish(vekStatusTransformOrderTooLarge);
    const BlockSizes fft = fftBlocks(order, values);
    sizes = {sizes.spec + to64(fft.spec), to64(fft.init), to64(fft.work)};
    return finish(vekStatusOk);
  }
  if (length > 0x7FFFFFF) return finish(vekStatusInvalidSize);

  sizes.init = to64(8ll * length);
  int32_t n = length;
  // Even real lengths become a complex transform of half the length and two more tables. For 100
  // the spec is 576 + 512 + 640, the last for 50 = 5 * 5 * 2, init is 832 and work 576; callers
  // are told 1792, 896 and 640.
  if (values == Values::real && length % 2 == 0) {
    sizes.spec += 2 * to64(8 * ((length + 3ll) / 4));
    n = length / 2;
    if (n <= 16) return finish(vekStatusOk);
  }
  if (const Factors factors = factorsOf(n); factors.count > 0) {
    addFactored(n, factors, sizes);
  } else if (n <= 50) {
    sizes.spec += to64(16 * n);
    sizes.work += to64((n == length && values == Values::real ? 4 : 8) * n);
  } else {
    if (n > 0x3FFFFFF) return finish(vekStatusInvalidSize);
    const int64_t convolution = convolutionLength(n);
    BlockSizes inner;
    // The status can be ignored: n is at most 0x3FFFFFF here, so the convolution has at most 2^27
    // values and is a power of two or smooth. The call is neither refused nor goes deeper.
    dftBlocks((int32_t)convolution, Values::complex, inner);
    const int64_t work = to64(inner.work) + 8 * convolution + 64;
    sizes.spec += to64(8ll * n) + to64(8 * convolution) + to64(inner.spec);
    sizes.init += to64(2ll * n) + to64(inner.init) + to64(work);
    sizes.work = to64(inner.work) + to64(work);
  }
  return finish(vekStatusOk);
}

// --- DCT ----------------------------------------------------------------------------------------------------------

bool dctBlocks(int32_t length, BlockSizes& sizes) {
  const int64_t n = length;
  if (isPowerOfTwo(length)) {
    sizes = {132, 0, 0};
    if (length <= 8) return true;
    if (length > 0xFFFFFFF) return false;
    sizes = fftBlocks(std::countr_zero((uint32_t)length), Values::real);
    sizes.spec += 4 * n;
    sizes.work += 4 * n;
  } else if (length <= 35) {
    sizes = {16 * n, 0, 4 * n};
  } else {
    if (length > 0x1FFFFFF) return false;
    const int64_t half = n % 2 ? n : n / 2, convolution = std::bit_ceil((uint64_t)(2 * half - 1));
    sizes = fftBlocks(std::countr_zero((uint64_t)convolution), Values::complex);
    sizes.spec += 8 * (3 * half + convolution);
    // Has to come before work grows, as init covers the FFT's own work alone. For 36 that is 576,
    // and 640 in the end, while work becomes 576 + 512 + 64 = 1152.
    sizes.init = std::max(sizes.init, sizes.work);
    sizes.work += 8 * convolution;
  }
  sizes.spec += 192;
  if (sizes.init > 0) sizes.init += 64;
  sizes.work += 64;
  return true;
}

}  // namespace vek
