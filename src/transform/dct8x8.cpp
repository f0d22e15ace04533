// The cosine transform of blocks of 8 x 8 integers, in fixed point. Its steps decide every bit of the result: sums of
// 16 bits stay within their range, those of 32 bits wrap, and what is cut off is rounded down.
#include "frame/exports.h"
#include "frame/lanes.h"
#include "vek/dct8x8.h"

namespace vek {

namespace {

// --- Rows of eight numbers ----------------------------------------------------------------------------------------

struct Row {
  Lanes<int16_t, 8> v;

  VEK_INLINE friend Row operator+(Row a, Row b) { return {addSaturated(a.v, b.v)}; }
  VEK_INLINE friend Row operator-(Row a, Row b) { return {subSaturated(a.v, b.v)}; }
  VEK_INLINE friend Row operator<<(Row a, int bits) { return {a.v << bits}; }
  VEK_INLINE friend Row operator>>(Row a, int bits) { return {a.v >> bits}; }
};
struct Block {
  Row row[8];
};

// Factors are 65536ths. From a half on they are stored less one.
VEK_INLINE Row times(Row a, int16_t factor) {
  return {{(Vector<int16_t>)_mm_mulhi_epi16((__m128i)a.v.v, _mm_set1_epi16(factor))}};
}
constexpr int16_t tan1 = 13036, tan2 = 27146;  // of 1/16 and 2/16 of a half turn
VEK_INLINE Row timesTan3(Row a) { return times(a, -21746) + a; }
VEK_INLINE Row timesCos4(Row a) { return times(a, -19195) + a; }
VEK_INLINE Row withLowestBit(Row a) { return {a.v | 1}; }

// The terms in another order; zeros for those from `count` on.
template <int... index>
VEK_INLINE Row inOrder(Row a, int count = 8) {
  const auto bytes = [=](int i) { return (int16_t)(i < count ? 2 * i | (2 * i + 1) << 8 : 0x8080); };
  return {shuffleBytes(a.v, (Vector<int8_t>)_mm_setr_epi16(bytes(index)...))};
}

// --- Along the rows -----------------------------------------------------------------------------------------------

constexpr double cosineOf(int sixteenths) {  // of half a turn
  constexpr double table[] = {1, 0.98078528040323044, 0.92387953251128674, 0.83146961230254524, 0.70710678118654752,
                              0.55557023301960222, 0.38268343236508977, 0.19509032201612827, 0};
  const int k = sixteenths % 32, folded = k > 16 ? 32 - k : k;
  return folded > 8 ? -table[16 - folded] : table[folded];
}

// What frequency m contributes to position i, or to the mean of `width` positions from there on, in 16384ths. The
// columns need rows of frequency k on a scale of their own.
constexpr int16_t weight(int k, int m, int i, int width = 1) {
  constexpr double root2 = 1.4142135623730951;
  const int kind = k < 5 ? k % 4 : 8 - k;
  double mean = 0;
  for (int j = i; j < i + width; ++j) mean += (m == 0 ? 1 : root2 * cosineOf((2 * j + 1) * m)) / width;
  const double scaled = 16384 * mean * (kind == 0 ? 1 : root2 * cosineOf(kind));
  return (int16_t)(scaled + (scaled < 0 ? -0.5 : 0.5));
}

// Four sums of the even terms of a row and four of the odd ones, for multiplications of pairs.
struct Weights {
  alignas(16) int16_t even[2][8], odd[2][8];
};
// From positions to frequencies, for row k. The terms are sums and differences of positions i and 7 - i.
constexpr Weights forwardWeights(int k) {
  Weights weights{};
  for (int sum = 0; sum < 4; ++sum)
    for (int i = 0; i < 4; ++i) {
      weights.even[i / 2][2 * sum + i % 2] = weight(k, 2 * sum, i);
      weights.odd[i / 2][2 * sum + i % 2] = weight(k, 2 * sum + 1, i);
    }
  return weights;
}
// From frequencies to positions, or to means of `width` ones.
constexpr Weights inverseWeights(int k, int width) {
  Weights weights{};
  for (int sum = 0; sum < 4; ++sum)
    for (int m = 0; m < 4; ++m) {
      weights.even[m / 2][2 * sum + m % 2] = weight(k, 2 * m, sum * width, width);
      weights.odd[m / 2][2 * sum + m % 2] = weight(k, 2 * m + 1, sum * width, width);
    }
  return weights;
}

struct Sums {
  Lanes<int32_t, 4> even, odd;
};
// The even terms come first.
VEK_INLINE Sums sumsOf(Row terms, const Weights& weights) {
  const auto x = (__m128i)terms.v.v;
  const auto sum = [](__m128i first, __m128i second, const int16_t (&weight)[2][8]) {
    return Lanes<int32_t, 4>{(Vector<int32_t>)_mm_madd_epi16(first, readRegister(weight[0]))} +
           Lanes<int32_t, 4>{(Vector<int32_t>)_mm_madd_epi16(second, readRegister(weight[1]))};
  };
  return {sum(_mm_shuffle_epi32(x, 0x00), _mm_shuffle_epi32(x, 0x55), weights.even),
          sum(_mm_shuffle_epi32(x, 0xAA), _mm_shuffle_epi32(x, 0xFF), weights.odd)};
}
VEK_INLINE Row narrowed(const Lanes<int32_t, 4>& low, const Lanes<int32_t, 4>& high) {
  return {narrow<int16_t>(Lanes<int32_t, 8>{low, high})};
}

template <int k>
VEK_INLINE Row forwardRow(Row x) {
  static constexpr Weights weights = forwardWeights(k);
  const Row mirrored = inOrder<7, 6, 5, 4, 3, 2, 1, 0>(x), sum = x + mirrored, difference = x - mirrored;
  const Row terms = {{(Vector<int16_t>)_mm_unpacklo_epi64((__m128i)sum.v.v, (__m128i)difference.v.v)}};
  const auto [even, odd] = sumsOf(terms, weights);
  constexpr int32_t half = 1 << 19;
  return inOrder<0, 4, 1, 5, 2, 6, 3, 7>(narrowed((even + half) >> 20, (odd + half) >> 20));
}

// Added to row k before its shift: row 0's is the rounding of the last shift, down the columns.
constexpr int32_t rounding(int k, int rowShift) {
  constexpr int32_t terms[] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
  return k == 0 || rowShift == 11 ? terms[k] : 2 * terms[k];
}

// Row k, of which the first `count` frequencies are there.
template <int k, int rowShift, int count>
VEK_INLINE Row inverseRow(Row x) {
  static constexpr Weights weights = inverseWeights(k, 1);
  auto [even, odd] = sumsOf(inOrder<0, 2, 4, 6, 1, 3, 5, 7>(x, count), weights);
  even = even + rounding(k, rowShift);
  return inOrder<0, 1, 2, 3, 7, 6, 5, 4>(narrowed((even + odd) >> rowShift, (even - odd) >> rowShift));
}

// The means of `width` neighbours, 8 / width of them.
template <int k, int width>
VEK_INLINE Row meansRow(Row x) {
  static constexpr Weights weights = inverseWeights(k, width);
  const auto [even, odd] = sumsOf(inOrder<0, 2, 4, 6, 1, 3, 5, 7>(x), weights);
  constexpr int32_t more = k > 0 ? 0 : width == 2 ? 1024 : 1536;
  const auto sum = (even + odd + (rounding(k, 12) + more)) >> 12;
  return narrowed(sum, sum);
}

// --- Down the columns, and the whole ------------------------------------------------------------------------------

VEK_INLINE Block forward(const Block& x) {
  const auto& r = x.row;
  const Row t0 = r[0] + r[7], t1 = r[1] + r[6], t2 = r[2] + r[5], t3 = r[3] + r[4];
  const Row t4 = r[3] - r[4], t5 = r[2] - r[5], t6 = r[1] - r[6], t7 = r[0] - r[7];

  const Row outer = (t0 + t3) << 3, outerDifference = (t0 - t3) << 3;
  const Row inner = (t1 << 3) + (t2 << 3), innerDifference = (t1 << 3) - (t2 << 3);
  const Row h1 = withLowestBit(times((t6 << 4) + (t5 << 4), 23170)), h2 = times((t6 << 4) - (t5 << 4), 23170);
  const Row p4 = (t4 << 3) + h2, q4 = (t4 << 3) - h2, p7 = (t7 << 3) + h1, q7 = (t7 << 3) - h1;
  return {forwardRow<0>(outer + inner),
          forwardRow<1>(withLowestBit(times(p4, tan1) + p7)),
          forwardRow<2>(withLowestBit(times(innerDifference, tan2) + outerDifference)),
          forwardRow<3>(q7 - timesTan3(q4)),
          forwardRow<4>(outer - inner),
          forwardRow<5>(timesTan3(q7) + q4),
          forwardRow<6>(withLowestBit(times(outerDifference, tan2) - innerDifference)),
          forwardRow<7>(times(p7, tan1) - p4)};
}

VEK_INLINE Row rowAt(const int16_t* src, int k) { return {load<8>(src + 8 * k)}; }

// With a row shift of 12, results may be twice as large. Of the frequencies, the first `count` each way are there.
template <int rowShift = 11, int count = 8>
VEK_INLINE Block inverse(const int16_t* src) {
  const auto rowOf = [=]<int k>(std::integral_constant<int, k>) -> Row {
    if constexpr (k < count) return inverseRow<k, rowShift, count>(rowAt(src, k));
    else return {broadcast<8>((int16_t)(rounding(k, rowShift) >> rowShift))};
  };
#define ROW(k) const Row x##k = rowOf(std::integral_constant<int, k>())
  ROW(0); ROW(1); ROW(2); ROW(3); ROW(4); ROW(5); ROW(6); ROW(7);
#undef ROW

  const Row p = timesTan3(x5) + x3, q = x5 - timesTan3(x3);
  const Row s = times(x7, tan1) + x1, w = times(x1, tan1) - x7;
  const Row b0 = s + p, b3 = w + q, t1 = s - p, t2 = w - q;
  const Row b1 = timesCos4(t1 + t2), b2 = timesCos4(t1 - t2);
  const Row e2 = times(x6, tan2) + x2, e3 = times(x2, tan2) - x6;
  const Row sum = x0 + x4, difference = x0 - x4;
  const Row a0 = sum + e2, a3 = sum - e2, a1 = difference + e3, a2 = difference - e3;
  constexpr int shift = 17 - rowShift;
  return {(a0 + b0) >> shift, (a1 + b1) >> shift, (a2 + b2) >> shift, (a3 + b3) >> shift,
          (a3 - b3) >> shift, (a2 - b2) >> shift, (a1 - b1) >> shift, (a0 - b0) >> shift};
}

// --- Blocks in memory ---------------------------------------------------------------------------------------------

Block blockAt(const int16_t* src, ptrdiff_t stride = 16) {
  const Image<const int16_t> rows = {src, stride};
  Block x;
  VEK_UNROLL
  for (int i = 0; i < 8; ++i) x.row[i] = {load<8>(rows.row(i))};
  return x;
}
Block blockAt(const uint8_t* src, ptrdiff_t stride, int16_t levelShift = 0) {
  const Image<const uint8_t> rows = {src, stride};
  Block x;
  VEK_UNROLL
  for (int i = 0; i < 8; ++i) x.row[i] = {widenSigned(load<8>(rows.row(i))) + levelShift};
  return x;
}

void write(const Block& x, int16_t* dst, ptrdiff_t stride = 16) {
  const Image<int16_t> rows = {dst, stride};
  VEK_UNROLL
  for (int i = 0; i < 8; ++i) store(rows.row(i), x.row[i].v);
}
void write(const Block& x, uint8_t* dst, ptrdiff_t stride, int16_t levelShift, uint8_t least, uint8_t most) {
  const Image<uint8_t> rows = {dst, stride};
  VEK_UNROLL
  for (int i = 0; i < 8; ++i) store(rows.row(i), min(max(narrow<uint8_t>(x.row[i].v + levelShift), least), most));
}

// --- The transforms that have no stride ---------------------------------------------------------------------------

void fwd(const int16_t* src, int16_t* dst) { write(forward(blockAt(src)), dst); }
void inv(const int16_t* src, int16_t* dst) { write(inverse(src), dst); }
void invA10(const int16_t* src, int16_t* dst) { write(inverse<12>(src), dst); }
void inv2x2(const int16_t* src, int16_t* dst) { write(inverse<11, 2>(src), dst); }
void inv4x4(const int16_t* src, int16_t* dst) { write(inverse<11, 4>(src), dst); }

// Means of 2 x 2 results. Frequency 4 has no part in them.
void to4x4(const int16_t* src, int16_t* dst) {
  const auto x0 = meansRow<0, 2>(rowAt(src, 0)), x1 = meansRow<1, 2>(rowAt(src, 1)), x2 = meansRow<2, 2>(rowAt(src, 2)),
             x3 = meansRow<3, 2>(rowAt(src, 3)), x5 = meansRow<5, 2>(rowAt(src, 5)), x6 = meansRow<6, 2>(rowAt(src, 6)),
             x7 = meansRow<7, 2>(rowAt(src, 7));
  const Row p = timesTan3(x5) + x3, q = x5 - timesTan3(x3);
  const Row s = times(x7, tan1) + x1, w = times(x1, tan1) - x7;
  const Row t1 = s - p, t2 = w - q;
  const Row even = (times(x2, tan2) - x6) + (times(x6, tan2) + x2), twice = x0 + x0;
  const Row outer = timesCos4(t1 + t2) + (p + s), inner = timesCos4(t1 - t2) + (w + q);
  const Row top = even + twice, bottom = twice - even;
  const Row rows[] = {outer + top, inner + bottom, bottom - inner, top - outer};
  for (int i = 0; i < 4; ++i) _mm_storel_epi64((__m128i*)(dst + 4 * i), (__m128i)(rows[i] >> 6).v.v);
}

// Means of 4 x 4 results. Of the even frequencies, only 0 has a part in them.
void to2x2(const int16_t* src, int16_t* dst) {
  const auto x0 = meansRow<0, 4>(rowAt(src, 0)), x1 = meansRow<1, 4>(rowAt(src, 1)), x3 = meansRow<3, 4>(rowAt(src, 3)),
             x5 = meansRow<5, 4>(rowAt(src, 5)), x7 = meansRow<7, 4>(rowAt(src, 7));
  const Row p = timesTan3(x5) + x3, q = x5 - timesTan3(x3);
  const Row s = times(x7, tan1) + x1, w = times(x1, tan1) - x7;
  const Row root = timesCos4(s - p);
  const Row odd = ((p + s) + (w + q)) + (root + root), twice = x0 + x0, even = twice + twice;
  const Row top = (even + odd) >> 7, bottom = (even - odd) >> 7;
  _mm_storel_epi64((__m128i*)dst, _mm_unpacklo_epi32((__m128i)top.v.v, (__m128i)bottom.v.v));
}

// --- From bytes and to them ---------------------------------------------------------------------------------------

VekStatus fwdBytes(const uint8_t* src, int32_t srcStride, int16_t* dst, int16_t levelShift = 0) {
  if (Check check = Check().pointers(src, dst).strides(srcStride)) return check;
  write(forward(blockAt(src, srcStride, levelShift)), dst);
  return vekStatusOk;
}
VekStatus invBytes(const int16_t* src, uint8_t* dst, int32_t dstStride, int16_t levelShift = 0, uint8_t clipMin = 0,
                   uint8_t clipMax = 255) {
  if (Check check = Check().pointers(src, dst).strides(dstStride)) return check;
  write(inverse(src), dst, dstStride, levelShift, clipMin, clipMax);
  return vekStatusOk;
}

// --- Zigzag order -------------------------------------------------------------------------------------------------

// The index in rows of each element in zigzag order, and the other way round.
struct Zigzag {
  uint8_t index[64], position[64];
};
constexpr Zigzag zigzag = [] {
  Zigzag order{};
  for (int diagonal = 0, i = 0; diagonal < 15; ++diagonal)
    for (int step = 0; step <= diagonal; ++step) {
      const int row = diagonal % 2 ? step : diagonal - step, column = diagonal - row;
      if (row > 7 || column > 7) continue;
      order.index[i] = (uint8_t)(8 * row + column);
      order.position[8 * row + column] = (uint8_t)i++;
    }
  return order;
}();

VekStatus reorder(const int16_t* src, int16_t* dst, const uint8_t (&from)[64]) {
  if (Check check = Check().pointers(src, dst)) return check;
  for (int i = 0; i < 64; ++i) storeOne(dst + i, loadOne(src + from[i]));
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DCT8X8(name, f)                                                        \
  VEK_EXPORT vekiDCT8x8##name##_16s_C1(const int16_t* src, int16_t* dst) {     \
    if (Check check = Check().pointers(src, dst)) return check;                \
    f(src, dst);                                                               \
    return vekStatusOk;                                                        \
  }                                                                            \
  VEK_EXPORT vekiDCT8x8##name##_16s_C1I(int16_t* srcDst) {                     \
    if (Check check = Check().pointers(srcDst)) return check;                  \
    f(srcDst, srcDst);                                                         \
    return vekStatusOk;                                                        \
  }
DCT8X8(Fwd, fwd)
DCT8X8(Inv, inv)
DCT8X8(Inv_A10, invA10)
DCT8X8(Inv_2x2, inv2x2)
DCT8X8(Inv_4x4, inv4x4)
DCT8X8(To4x4Inv, to4x4)
DCT8X8(To2x2Inv, to2x2)

VEK_EXPORT vekiDCT8x8Fwd_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst) {
  if (Check check = Check().pointers(src, dst).strides(srcStride)) return check;
  write(forward(blockAt(src, srcStride)), dst);
  return vekStatusOk;
}
VEK_EXPORT vekiDCT8x8Fwd_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst) {
  return fwdBytes(src, srcStride, dst);
}
VEK_EXPORT vekiDCT8x8FwdLS_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst, int16_t levelShift) {
  return fwdBytes(src, srcStride, dst, levelShift);
}

VEK_EXPORT vekiDCT8x8Inv_16s_C1R(const int16_t* src, int16_t* dst, int32_t dstStride) {
  if (Check check = Check().pointers(src, dst).strides(dstStride)) return check;
  write(inverse(src), dst, dstStride);
  return vekStatusOk;
}
VEK_EXPORT vekiDCT8x8Inv_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStride) {
  return invBytes(src, dst, dstStride);
}
VEK_EXPORT vekiDCT8x8InvLSClip_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStride, int16_t levelShift,
                                         uint8_t clipMin, uint8_t clipMax) {
  return invBytes(src, dst, dstStride, levelShift, clipMin, clipMax);
}

VEK_EXPORT vekiZigzagFwd8x8_16s_C1(const int16_t* src, int16_t* dst) { return reorder(src, dst, zigzag.index); }
VEK_EXPORT vekiZigzagInv8x8_16s_C1(const int16_t* src, int16_t* dst) { return reorder(src, dst, zigzag.position); }
