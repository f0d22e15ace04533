/*
 * Every public transform comes down to transformRow, which handles one sequence at a time. Its
 * first loop goes from `from` to `to` down the picture's columns, and the second works within `to`
 * row by row: it joins the squares, transforms their rows and transposes every eight finished
 * rows. The roots that joinSquares reads through roots_ are written by fill, so the two must keep
 * to one layout. Sequences that lie across lanes or columns are first gathered into memory, and
 * what is behind them there serves transformRow.
 */
#include "transform/squares.h"

#include "transform/few_values.h"

namespace vek {

namespace {

// Chosen so that count * side * side is the length: 2^18 gives 4 squares of side 2^8, and 2^19
// gives 2 of side 2^9.
constexpr int countFor(int32_t length) { return std::countr_zero((uint32_t)length) % 2 ? 2 : 4; }
constexpr int32_t sideFor(int32_t length) { return 1 << (std::countr_zero((uint32_t)length) - 1) / 2; }

}  // namespace

// Null tables are accepted, but joinSquares reads roots_, so such an object cannot transform.
Squares::Squares(int32_t length, const float* tables)
    : length_(length), count_(countFor(length)), side_(sideFor(length), tables),
      roots_(tables ? tables + side_.tableSize() : nullptr) {}

void Squares::fill(float* tables) const {
  side_.fill(tables);
  const int32_t side = side_.length();
  float* roots = tables + side_.tableSize();
  for (int32_t y = 0; y < side; ++y, roots += rootsOfRow()) {
    // At most three roots of two floats each, within the 8 floats that rootsOfRow counts ahead of
    // the others.
    for (int k = 1; k < count_; ++k) writeRoot(y * k, side * count_, roots + 2 * (k - 1));
    for (int k = 0; k < count_; ++k) {
      // Once joined, square k holds frequency y + side * k in this row, so its column x takes the
      // root's power frequency * x.
      const int64_t frequency = y + (int64_t)side * k;
      for (int32_t i = 0; i < 16; ++i) {
        float root[2];
        writeRoot(frequency * i, length_, root);
        // Four real parts, then their four imaginary ones: i = 5 goes to floats 9 and 13 of the
        // square's 32.
        float* const to = roots + 8 + 32 * k + i / 4 * 8 + i % 4;
        to[0] = root[0];
        to[4] = root[1];
      }
      for (int32_t x = 0; x < side; x += 16)
        writeRoot(frequency * x, length_, roots + 8 + 32 * count_ + 2 * (x / 16 * count_ + k));
    }
  }
}

// From the columns' spectra to what the squares' rows are transformed from.
template <int count, bool inverse>
void Squares::joinSquares(int32_t y, float* row) const {
  const int32_t side = side_.length();
  const float* const roots = roots_ + y * rootsOfRow();
  const float *const near = roots + 8, *far = near + 32 * count;
  Complex<4> between[count - 1];
  for (int k = 0; k < count - 1; ++k) between[k] = inAllLanes<4>(roots + 2 * k);
  for (int32_t x = 0; x < side; x += 16, far += 2 * count) {
    for (int32_t i = 0; i < 16; i += 4) {
      float* const at = row + 2 * (x + i);
      // The inverse exchanges real and imaginary parts on the way in and out, and so gets by with
      // the forward roots.
      combine<count, 4, true>([=](int k) { return exchanged<inverse>(loadFour(at + 2 * (size_t)side * k)); }, between,
                              [=](int k, const Complex<4>& z) {
        // The power for column x + i is the product of those for i and for x: column 37 takes near
        // root 5 and far root 2.
        const auto root = multiply(Complex<4>::load(near + 32 * k + 2 * i), inAllLanes<4>(far + 2 * k));
        storeFour(at + 2 * (size_t)side * k, exchanged<inverse>(multiply(z, root)));
      });
    }
  }
}

// Eight rows change places with as many columns, as far as these are above or within them.
void Squares::transposeRows(int32_t first, float* square) const {
  const size_t next = 2 * side() * count_;
  for (int32_t x = 0; x < first + 8; x += 2) {
    // Starting at the diagonal exchanges each pair of blocks once. On the diagonal a and b are the
    // same block, which works because all four loads come before the stores.
    for (int32_t y = std::max(first, x); y < first + 8; y += 2) {
      float *const a = square + next * y + 2 * x, *const b = square + next * x + 2 * y;
      const Lanes<float, 4> a0 = {loadPairs(a, a + next)}, a1 = {loadPairs(a + 2, a + next + 2)};
      const Lanes<float, 4> b0 = {loadPairs(b, b + next)}, b1 = {loadPairs(b + 2, b + next + 2)};
      store(a, b0);
      store(a + next, b1);
      store(b, a0);
      store(b + next, a1);
    }
  }
}

template <bool inverse>
void Squares::transformRow(const float* from, float* to, float factor, float* memory) const {
  const int32_t side = side_.length(), width = side * count_;
  const ptrdiff_t next = 8 * (ptrdiff_t)width;
  for (int32_t x = 0; x < width; x += 4 * groups(), from += 8 * groups()) {
    float* const at = to + 2 * x;
    const FourColumns<const float> in[] = {{from, next}, {from + 8, next}};
    const FourColumns<float> out[] = {{at, next}, {at + 8, next}};
    // The factor is 1 here, since the rows' transform below applies the real one.
    side_.transformColumns<inverse>(in, out, groups(), 1, memory);
  }
  for (int32_t y = 0; y < side; ++y) {
    float* const row = to + 2 * (size_t)width * y;
    if (count_ == 2) joinSquares<2, inverse>(y, row);
    else joinSquares<4, inverse>(y, row);
    const Image<float> rows = {row, 8 * (ptrdiff_t)side};
    side_.transformRows<inverse>(rows, rows, count_, factor, memory);
    // No row after y is touched, and all up to y are finished. The side is a multiple of 8, so the
    // last rows get their turn too.
    if (y % 8 == 7) for (int k = 0; k < count_; ++k) transposeRows(y - 7, to + 2 * side * k);
  }
}

template <bool inverse>
void Squares::transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  for (int y = 0; y < count; ++y) transformRow<inverse>(in.row(y), out.row(y), factor, memory);
}
template void Squares::transformRows<false>(Image<const float>, Image<float>, int, float, float*) const;
template void Squares::transformRows<true>(Image<const float>, Image<float>, int, float, float*) const;

template <bool inverse>
void Squares::transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count,
                               float factor, float* memory) const {
  const size_t size = 2 * (size_t)length_;
  // Memory for one transformRow at a time, behind all 4 * count sequences.
  float* const behind = memory + 4 * count * size;
  const auto forFours = [&](auto f) {
    for (int group = 0; group < count; ++group)
      for (int32_t i = 0; i < length_; i += 4) f(group, i, memory + 4 * group * size + 2 * (size_t)i);
  };
  forFours([&](int group, int32_t i, float* to) {
    Complex<4> x[4];
    for (int k = 0; k < 4; ++k) x[k] = in[group].pair(i + k);
    transpose(x);
    for (int k = 0; k < 4; ++k) storeFour(to + size * k, x[k]);
  });
  for (int k = 0; k < 4 * count; ++k) transformRow<inverse>(memory + size * k, memory + size * k, factor, behind);
  forFours([&](int group, int32_t i, const float* from) {
    Complex<4> x[4];
    for (int k = 0; k < 4; ++k) x[k] = loadFour(from + size * k);
    transpose(x);
    for (int k = 0; k < 4; ++k) out[group].setPair(i + k, x[k]);
  });
}
template void Squares::transformColumns<false>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                               float*) const;
template void Squares::transformColumns<true>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                              float*) const;

template <>
void Squares::transform<1>(float* data) const {
  // The working memory must follow the values directly.
  transformRow<false>(data, data, 1, data + 2 * (size_t)length_);
}

template <>
void Squares::transform<4>(float* data) const {
  float* const one = data + 8 * (size_t)length_;
  for (int lane = 0; lane < 4; ++lane) {
    float* const from = data + lane;
    // Real and imaginary parts of a lane take turns, 4 floats apart, so they end up side by side.
    for (size_t i = 0; i < 2 * (size_t)length_; ++i) one[i] = from[4 * i];
    transformRow<false>(one, one, 1, one + 2 * (size_t)length_);
    for (size_t i = 0; i < 2 * (size_t)length_; ++i) from[4 * i] = one[i];
  }
}

}  // namespace vek
