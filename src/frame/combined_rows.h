// The rows under a mask that moves down an image, combined element by element with an associative operation: two
// operations for each row that enters, however high the mask is.
//
//   CombinedRows<double, Plus> underMask(memory, pitch, height);
//   for (...) {
//     makeRow(underMask.entering());
//     if (underMask.isFull()) std::visit([&](auto rows) { writeRow<C1>(dst, n, rows, op); }, underMask.rows());
//   }
//
// An operation has `nothing`, which changes no value that it is combined with. Rows begin at multiples of 16 bytes.
#pragma once

#include <algorithm>
#include <variant>

#include "frame/lanes.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "frame/window_sums.h"

namespace vek {

struct Plus {
  template <class T>
  static constexpr T nothing = 0;
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return a + b; }
};

template <class T, class Op, int Rows>
struct FewRows {
  const T* rows[Rows];

  template <int N>
  VEK_INLINE auto at(size_t i) const {
    auto value = loadAligned<N>(rows[0] + i);
    if constexpr (Rows > 1) value = Op()(value, loadAligned<N>(rows[1] + i));
    if constexpr (Rows > 2) value = Op()(value, loadAligned<N>(rows[2] + i));
    return value;
  }
};

// The end of one block of rows and the beginning of the next, which gains a row. To be read once.
template <class T, class Op>
struct AdvancingRows {
  const T* end;
  T* beginning;
  const T* entering;

  template <int N>
  VEK_INLINE auto at(size_t i) const {
    const auto value = Op()(loadAligned<N>(beginning + i), loadAligned<N>(entering + i));
    store(beginning + i, value);
    return Op()(loadAligned<N>(end + i), value);
  }
};

template <class T, class Op>
using AnyRows = std::variant<FewRows<T, Op, 1>, FewRows<T, Op, 2>, FewRows<T, Op, 3>, AdvancingRows<T, Op>>;

// dst[i] = op(source.at<N>(begin + i)) for N elements at a time.
template <class Row, class T, class Source, class Op>
[[gnu::flatten, gnu::noinline]] void writeRegisters(T* dst, size_t begin, size_t end, Source source, const Op& op) {
  constexpr int N = 16 / sizeof(T);
  const Op local = op;
  for (; begin < end; begin += N, dst += N) storePixels<Row>(dst, local(source.template at<N>(begin)));
}

// The same for n elements, and no others of dst. The source is read in whole registers, each once.
template <class Row, class T, class Source, class Op>
[[gnu::noinline]] void writeRow(T* dst, size_t n, Source source, const Op& op) {
  constexpr size_t N = 16 / sizeof(T);
  const size_t whole = n / N * N;
  writeRegisters<Row>(dst, 0, whole, source, op);
  if (whole == n) return;
  T rest[N];
  writeRegisters<C1>(rest, whole, n, source, op);
  for (size_t i = whole; i < n; ++i) {
    if (!writesAll<Row> && i % 4 == 3) continue;
    std::memcpy((void*)(dst + i), (const void*)(rest + i - whole), sizeof(T));
  }
}

template <class T, class Op>
class CombinedRows {
 public:
  // Takes memory for placesFor(height) rows of `pitch` elements, a multiple of 16 bytes.
  CombinedRows(WorkBuffer& memory, size_t pitch, int32_t height)
      : places_(memory.take<T>(placesFor(height) * pitch, 16)), pitch_(pitch), height_(height) {
    VEK_ASSERT(pitch * sizeof(T) % 16 == 0);
  }

  static constexpr size_t placesFor(int32_t height) { return height > 3 ? height + 1 : height; }

  // The place for the next row, which takes that of the oldest.
  T* entering() { return place(++newest_); }
  bool isFull() const { return newest_ >= height_ - 1; }
  // Where the oldest row was. Its memory is free from when the combined rows have been read there until the next one
  // enters.
  T* oldest() const { return place(newest_ + 1); }

  // The rows under the mask, to be read once.
  AnyRows<T, Op> rows() {
    T *const entering = place(newest_), *const beginning = places_ + height_ * pitch_;
    if (height_ == 1) return FewRows<T, Op, 1>{{entering}};
    if (height_ == 2) return FewRows<T, Op, 2>{{oldest(), entering}};
    if (height_ == 3) return FewRows<T, Op, 3>{{oldest(), place(newest_ + 2), entering}};
    if (newest_ % height_ < height_ - 1) return AdvancingRows<T, Op>{oldest(), beginning, entering};
    // A block is complete. Each of its rows is combined with those below it, two in one pass.
    T* row = entering;
    for (; row > places_ + pitch_; row -= 2 * pitch_)
      writeRow<C1>(row - 2 * pitch_, pitch_, AdvancingRows<T, Op>{row - 2 * pitch_, row - pitch_, row}, Unchanged());
    if (row > places_) writeRow<C1>(row - pitch_, pitch_, FewRows<T, Op, 2>{{row - pitch_, row}}, Unchanged());
    std::fill_n(beginning, pitch_, Op::template nothing<T>);
    return FewRows<T, Op, 1>{{places_}};
  }

 private:
  T* place(int32_t i) const { return places_ + i % height_ * pitch_; }

  T* places_;
  size_t pitch_;
  int32_t height_, newest_ = -1;
};

}  // namespace vek
