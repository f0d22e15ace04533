/*
 * Transforms complex sequences by passes, each of which splits its blocks into as many smaller
 * ones as its radix; where the length has four parts, a last step of radix 4 joins them. The
 * constructor factors the length and deals out ranges of one table, and fill() writes them in the
 * same order, so the two have to change together. Transforms in memory leave their values in the
 * order that Places walks through. Those of images read the source into the caller's memory during
 * the first pass or just before it, and put the values in order while joining the parts.
 */
#include "transform/passes.h"

#include "frame/c_math.h"
#include "transform/few_values.h"

namespace vek {

namespace {

// --- Passes -------------------------------------------------------------------------------------------------------

// Blocks of R * span elements become R blocks of `span`. An element is as many values as go `together`, with the same
// factors.
struct Pass {
  // Elements that are combined lie `span` elements apart. A block of 12 with radix 4 has span 3,
  // so column 0 combines elements 0, 3, 6 and 9.
  int32_t span, blocks, together;
  const float* twiddles;  // R - 1 for each column
};

// Values in a transform's memory.
template <int N>
struct InMemory {
  const float* data;
  VEK_INLINE Complex<N> operator()(size_t i) const { return Complex<N>::load(data + 2 * N * i); }
};

// One column of each block. Without roots, which are 1 for the first, nothing is multiplied.
template <int R, int N, bool rootsFirst, bool hasRoots>
VEK_INLINE void runColumn(const Pass& p, const Complex<N>* roots, float* at) {
  // `distance` counts values, `toNextBlock` floats. The inner loop has already moved `at` by
  // `together` values: with R = 4, span 3, together 1 and N = 4, another (12 - 1) * 8 = 88 floats
  // make 96, a block of 12 values.
  const size_t together = p.together, distance = p.span * together, toNextBlock = (R * distance - together) * 2 * N;
  for (int32_t block = p.blocks; block > 0; --block, at += toNextBlock) {
    for (size_t i = together; i > 0; --i, at += 2 * N) {
      combine<R, N, rootsFirst>([=](int k) { return InMemory<N>{at}(distance * k); }, hasRoots ? roots : nullptr,
                                [=](int k, const Complex<N>& x) { x.store(at + 2 * N * distance * k); });
    }
  }
}

template <int R, int N, bool rootsFirst = false>
void runPass(const Pass& pass, float* data) {
  const Pass p = pass;
  runColumn<R, N, rootsFirst, false>(p, nullptr, data);
  const float* twiddles = p.twiddles;
  for (int32_t column = 1; column < p.span; ++column) {
    // The table has factors for column 0 too, which are 1; stepping before the first load passes
    // over them.
    twiddles += 2 * (R - 1);
    Complex<N> roots[R - 1];
    VEK_UNROLL
    for (int i = 0; i < R - 1; ++i) roots[i] = inAllLanes<N>(twiddles + 2 * i);
    runColumn<R, N, rootsFirst, true>(p, roots, data += 2 * N * p.together);
  }
}

// The first pass from an image to memory: value i of source k goes to data + i * next + k * size.
struct FirstPass {
  // For three rows `next` is 24 and `size` 8, so that their values alternate in memory. For
  // columns `next` is 8, and each source has a stretch of 8 * length_ floats to itself.
  int32_t span, together;
  const FourColumns<const float>* sources;
  int count;
  float* data;
  size_t next, size;
};

template <int R, bool inverse, bool hasRoots>
VEK_INLINE void runFirstColumn(const FirstPass& p, const Complex<4>* roots, int32_t column) {
  const size_t first = (size_t)column * p.together, distance = (size_t)p.span * p.together;
  for (size_t i = first; i < first + p.together; ++i) {
    for (int k = 0; k < p.count; ++k) {
      const FourColumns<const float> from = p.sources[k].from(i);
      float* const to = p.data + p.next * i + p.size * k;
      const ptrdiff_t fromStep = from.step * (ptrdiff_t)distance;
      const size_t toStep = p.next * distance;
      // In the lambdas `i` is the number of an input or output, not that of the loop. For the
      // inverse, parts are exchanged here on reading; the exchange back comes when the four parts
      // are joined.
      combine<R, 4, false>([=](int i) { return exchanged<inverse>(from.at(fromStep * i)); }, hasRoots ? roots : nullptr,
                           [=](int i, const Complex<4>& x) { x.store(to + toStep * i); });
    }
  }
}

template <int R, bool inverse>
void runFirstPass(const FirstPass& pass, const float* twiddles) {
  const FirstPass p = pass;
  runFirstColumn<R, inverse, false>(p, nullptr, 0);
  for (int32_t column = 1; column < p.span; ++column) {
    twiddles += 2 * (R - 1);
    Complex<4> roots[R - 1];
    VEK_UNROLL
    for (int i = 0; i < R - 1; ++i) roots[i] = inAllLanes<4>(twiddles + 2 * i);
    runFirstColumn<R, inverse, true>(p, roots, column);
  }
}

template <int N>
void runOddPass(const Pass& p, int32_t radix, const float* rootsOfRadix, float* data) {
  const size_t distance = (size_t)2 * N * p.span * p.together;
  for (int32_t block = 0; block < p.blocks; ++block) {
    for (int32_t i = 0; i < p.span * p.together; ++i) {
      const int32_t column = i / p.together;
      const float* const twiddles = p.twiddles + 2 * column * (radix - 1);
      float* const at = data + block * radix * distance + (size_t)2 * N * i;
      // All values of a column are gathered here before one is written back, so the radix must not
      // exceed longestRadix.
      Complex<N> x[longestRadix];
      x[0] = Complex<N>::load(at);
      for (int32_t k = 1; k < radix; ++k) x[k] = Complex<N>::load(at + k * distance);
      transformOdd(x, radix, rootsOfRadix);
      for (int32_t k = 0; k < radix; ++k) {
        if (column > 0 && k > 0) x[k] = multiply(x[k], inAllLanes<N>(twiddles + 2 * (k - 1)));
        x[k].store(at + k * distance);
      }
    }
  }
}

// Radices up to 13 have a case of their own in pass(). Larger primes go through runOddPass(),
// which reads their roots from a table.
constexpr bool hasRoots(int32_t radix) { return radix > 13; }

}  // namespace

// --- Tables -------------------------------------------------------------------------------------------------------

void writeRoot(int64_t index, int64_t n, float* to) {
  // From the first eighth of the circle, so that roots that mirror each other are the same to the bit.
  index %= n;
  // For index 5 of n = 12, 40 / 12 gives eighth 3 and rest 4. The eighth is odd, so the angle is 8
  // / 12 of 45 degrees, that is 30, with parts 0.866 and 0.5. Swapped and turned by one quarter
  // they become -0.866 and 0.5: 150 degrees, which is 5 / 12 of a circle. The index must not be
  // negative.
  const int64_t eighth = 8 * index / n, rest = 8 * index % n;
  const bool mirrored = eighth % 2;
  const double angle = 0.78539816339744830962 * ((double)(mirrored ? n - rest : rest) / (double)n);
  float x = (float)c_math::cos(angle), y = (float)c_math::sin(angle);
  if (mirrored) std::swap(x, y);
  for (int64_t quarter = eighth / 2; quarter > 0; --quarter) {
    std::swap(x, y);
    x = -x;
  }
  to[0] = x;
  to[1] = -y;
}

// n must be at least 1, and 1 gives no factors. 96 gives 8, 4, 3: an odd number of twos above one
// is evened out by a single 8, and the rest go in pairs.
void Passes::appendFactors(int32_t n) {
  int twos = std::countr_zero((uint32_t)n);
  n >>= twos;
  const auto append = [&](int32_t radix) { radix_[passCount_++] = radix; };
  if (twos == 1) append(2);
  else if (twos % 2 == 1) append(8), twos -= 3;
  for (; twos >= 2; twos -= 2) append(4);
  for (int32_t d = 3; n > 1; d += 2) {
    // Without a divisor up to its square root n is prime and becomes the last factor. Odd factors
    // thus come in rising order with equal ones side by side, which the tables of roots rely on.
    if (d * (int64_t)d > n) d = n;
    for (; n % d == 0; n /= d) append(d);
  }
}

Passes::Passes(int32_t length, const float* tables, bool goesBack) : length_(length) {
  // From 16 on a part has at least four values, without which firstOfFour() would go below 0.
  if (!goesBack && length % 4 == 0 && length >= 16) parts_ = 4;
  appendFactors(partLength());
  // Ranges are counted even without tables, which is how sizes can be asked for; the pointers are
  // null then.
  const auto take = [&](size_t count) {
    const size_t start = tableSize_;
    tableSize_ += count;
    return tables && count > 0 ? tables + start : nullptr;
  };
  const int32_t part = partLength();
  joiningRoots_ = take(parts_ > 1 ? 24 * ((size_t)(part + 3) / 4) : 0);
  // A pass needs as many roots as its block length less its span, which adds up to the part less
  // the last radix, as the last pass has span 1 and needs none. A part of 12 with radices 4 and 3
  // has 9 roots, or 18 floats.
  twiddles_ = take(passCount_ > 0 ? 2 * (size_t)(part - radix_[passCount_ - 1]) : 0);
  size_t rootCount = 0;
  for (int i = 0; i < passCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1])) rootCount += radix_[i];
  roots_ = take(2 * rootCount);
}

void Passes::fill(float* tables) const {
  float* to = tables;
  int32_t n = partLength();
  if (parts_ > 1) {
    for (int32_t k = 0; k < n; k += 4, to += 24) {
      // For a part of 6 the second group begins at 2 instead of 4 and has the factors of values 2
      // to 5.
      const int32_t first = firstOfFour(k);
      for (int32_t lane = 0; lane < 4; ++lane)
        for (int i = 0; i < 3; ++i) {
          float root[2];
          writeRoot((i + 1ll) * (first + lane), length_, root);
          to[8 * i + lane] = root[0];
          to[8 * i + 4 + lane] = root[1];
        }
    }
  }
  for (int i = 0; i < passCount_ - 1; ++i) {
    const int32_t span = n / radix_[i];
    for (int32_t column = 0; column < span; ++column)
      for (int32_t value = 1; value < radix_[i]; ++value, to += 2) writeRoot((int64_t)column * value, n, to);
    n = span;
  }
  for (int i = 0; i < passCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1]))
      for (int32_t k = 0; k < radix_[i]; ++k, to += 2) writeRoot(k, radix_[i], to);
}

// --- Transforms ---------------------------------------------------------------------------------------------------

template <int N, bool back>
void Passes::pass(int i, const Block& block, float* data) const {
  const int32_t radix = radix_[i];
  const Pass pass = {block.length / radix, block.count, block.together, block.twiddles};
  switch (radix) {
    case 2: return runPass<2, N, back>(pass, data);
    case 3: return runPass<3, N, back>(pass, data);
    case 4: return runPass<4, N, back>(pass, data);
    case 5: return runPass<5, N, back>(pass, data);
    case 8: return runPass<8, N, back>(pass, data);
  }
  // Going back, a radix without a case above would leave the data as it is.
  if constexpr (!back) {
    switch (radix) {
      case 7: return runPass<7, N>(pass, data);
      case 11: return runPass<11, N>(pass, data);
      case 13: return runPass<13, N>(pass, data);
    }
    const float* roots = roots_;
    // A run of equal radices shares one table. With 17, 17, 19 the second pass skips nothing and
    // the third 34 floats.
    for (int k = 0; k < i; ++k) if (hasRoots(radix_[k]) && radix_[k] != radix_[k + 1]) roots += 2 * radix_[k];
    runOddPass<N>(pass, radix, roots, data);
  }
}
// thereAndBack() is a template in the header, so the sources that use it need these two from here.
template void Passes::pass<4>(int, const Block&, float*) const;
template void Passes::pass<4, true>(int, const Block&, float*) const;

template <int N>
void Passes::passesBehind(int i, const Block& block, float* data) const {
  if (i + 1 == passCount_) return;
  forBlocksBehind<N>(i, block, data, [&](const Block& next, float* data) {
    pass<N>(i + 1, next, data);
    passesBehind<N>(i + 1, next, data);
  });
}

// f(k, where it lies) for the values of a part.
template <class F>
VEK_INLINE void Passes::forEachOfPart(const F& f) const {
  const int32_t count = partLength(), radix = radix_[0];
  // The first radix is the lowest digit of k, and its blocks lie this far apart. With length 48 a
  // part of 12 has radices 4 and 3: values 0 to 3 lie at 0, 12, 24, 36, and values 4 to 7 at 4,
  // 16, 28, 40. `place` runs through the other digits.
  const size_t step = (size_t)(count / radix) * parts_;
  Places place(*this, 1);
  for (int32_t k = 0; k < count; ++place) {
    size_t at = *place;
    for (int32_t i = 0; i < radix; ++i, ++k, at += step) f(k, at);
  }
}

template <int N>
VEK_INLINE void Passes::rootsToJoin(int32_t k, Complex<N> (&roots)[3]) const {
  const float* const at = joiningRoots_ + 24 * (size_t)(k / 4) + (k - firstOfFour(k));
  VEK_UNROLL
  for (int i = 0; i < 3; ++i) roots[i] = {broadcast<N>(at[8 * i]), broadcast<N>(at[8 * i + 4])};
}

// Value k of the four parts lies side by side, and becomes value k of each quarter of the whole.
template <int N>
void Passes::join(float* data) const {
  forEachOfPart([&](int32_t k, size_t place) {
    float* const at = data + 2 * N * place;
    Complex<N> roots[3];
    rootsToJoin(k, roots);
    combine<4, N, true>(InMemory<N>{at}, roots, [=](int i, const Complex<N>& x) { x.store(at + 2 * N * i); });
  });
}

// The passes of `count` rows, which lie side by side in memory, or of as many times four columns, one behind the other.
template <bool inverse>
void Passes::passesFrom(const FourColumns<const float>* sources, int count, bool areRows, float* data) const {
  const int pieces = areRows ? 1 : count;
  const size_t next = areRows ? 8 * (size_t)count : 8, size = areRows ? 8 : 8 * (size_t)length_;
  const Block block = {partLength(), 1, areRows ? count : parts_, twiddles_};
  const int32_t together = areRows ? 1 : parts_;
  const FirstPass first = {block.length / radix_[0], together, sources, count, data, next, size};
  switch (radix_[0]) {
    case 2: runFirstPass<2, inverse>(first, twiddles_); break;
    case 3: runFirstPass<3, inverse>(first, twiddles_); break;
    case 4: runFirstPass<4, inverse>(first, twiddles_); break;
    case 5: runFirstPass<5, inverse>(first, twiddles_); break;
    case 8: runFirstPass<8, inverse>(first, twiddles_); break;
    // Other radices have no first pass from an image: the source is copied to memory, exchanged
    // for the inverse, and pass 0 runs there.
    default:
      for (int32_t i = 0; i < block.length * together; ++i)
        for (int k = 0; k < count; ++k) exchanged<inverse>(sources[k].pair(i)).store(data + next * i + size * k);
      for (int i = 0; i < pieces; ++i) pass<4>(0, block, data + size * i);
  }
  for (int i = 0; i < pieces; ++i) passesBehind<4>(0, block, data + size * i);
}

// f(how to scale values): by 1 there is nothing to do.
template <class F>
VEK_INLINE void withScale(float factor, const F& f) {
  if (factor == 1) f([](const Complex<4>& x) { return x; });
  else f([=](const Complex<4>& x) { return x * factor; });
}

template <bool inverse>
void Passes::transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count,
                              float factor, float* memory) const {
  // The whole input is in memory before the first output is written, so both can be the same
  // image.
  passesFrom<inverse>(in, count, false, memory);
  withScale(factor, [&](const auto& scaled) {
    forEachOfPart([&](int32_t k, size_t place) {
      Complex<4> roots[3];
      rootsToJoin(k, roots);
      for (int i = 0; i < count; ++i) {
        const InMemory<4> from = {memory + 8 * ((size_t)length_ * i + place)};
        const FourColumns<float> to = out[i].from(k);
        const ptrdiff_t step = to.step * partLength();
        combine<4, 4, true>(from, roots, [=](int i, const Complex<4>& x) {
          to.set(i * step, exchanged<inverse>(scaled(x)));
        });
      }
    });
  });
}
template void Passes::transformColumns<false>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                              float*) const;
template void Passes::transformColumns<true>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                             float*) const;

template <bool inverse>
void Passes::transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  // Registers hold the same value of the four parts; those of the rows lie side by side.
  FourColumns<const float> rows[mostRows];
  for (int y = 0; y < count; ++y) rows[y] = {in.row(y), 8 * sizeof(float)};
  passesFrom<inverse>(rows, count, true, memory);

  withScale(factor, [&](const auto& scaled) {
    const int32_t part = partLength();
    const float* joiningRoots = joiningRoots_;
    Places place(*this, 0);
    const float* at[4];
    for (int32_t k = 0; k < part; k += 4, joiningRoots += 24) {
      // Fewer than four values may be left. With a part of 6, k = 4 has two fresh ones: the places
      // of values 2 and 3 move to the front, 4 and 5 follow, and values 2 and 3 are stored a
      // second time, unchanged.
      const int fresh = std::min(4, part - k);
      for (int i = 0; i < 4 - fresh; ++i) at[i] = at[i + fresh];
      // Places have room for the four parts, which share a register here. So a place is four times
      // the number of a register in its row, and the product comes to 8 * count floats for each.
      for (int i = 4 - fresh; i < 4; ++i, ++place) at[i] = memory + 2 * count * *place;
      const int32_t first = firstOfFour(k);
      for (int y = 0; y < count; ++y) {
        // Value k of part i goes from lane i of register k to lane k of register i.
        Complex<4> x[4], roots[3];
        VEK_UNROLL
        for (int i = 0; i < 4; ++i) x[i] = Complex<4>::load(at[i] + 8 * y);
        transpose(x);
        VEK_UNROLL
        for (int i = 0; i < 3; ++i) roots[i] = InMemory<4>{joiningRoots}(i);
        float* const to = out.row(y) + 2 * (size_t)first;
        combine<4, 4, true>([&](int i) { return x[i]; }, roots, [=](int i, const Complex<4>& x) {
          storeFour(to + 2 * (size_t)part * i, exchanged<inverse>(scaled(x)));
        });
      }
    }
  });
}
template void Passes::transformRows<false>(Image<const float>, Image<float>, int, float, float*) const;
template void Passes::transformRows<true>(Image<const float>, Image<float>, int, float, float*) const;

template <int N>
void Passes::transform(float* data) const {
  if (passCount_ > 0) {
    const Block whole = {partLength(), 1, parts_, twiddles_};
    pass<N>(0, whole, data);
    passesBehind<N>(0, whole, data);
  }
  if (parts_ > 1) join<N>(data);
}
template void Passes::transform<1>(float*) const;
template void Passes::transform<4>(float*) const;

Places::Places(const Passes& passes, int first) {
  size_t step = passes.length_;
  const auto append = [&](int32_t radix) {
    step /= radix;
    // The step is divided for passes left out as well, since those behind them work within their
    // blocks.
    if (first-- > 0) return;
    digit_[count_] = 0;
    radix_[count_] = radix;
    step_[count_++] = step;
  };
  for (int i = 0; i < passes.passCount_; ++i) append(passes.radix_[i]);
  if (passes.parts_ > 1) append(passes.parts_);
}

}  // namespace vek
