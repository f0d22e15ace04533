// The general filter for images of floats, which are summed where they lie or in copies of rows with borders.
//
// Fixed for callers: the order in which products are added. The kernel's columns come in groups of eight, row after
// row; then come those that remain, row after row again. Every layout adds a group's products in an order of its own.
#include "filter/general_floats.h"

#include <algorithm>

#include "filter/general_products.h"
#include "frame/accurate_sums.h"
#include "frame/bordered_rows.h"
#include "frame/fp_control.h"
#include "frame/memory.h"

namespace vek {

namespace {

// --- How a group's products are added ---------------------------------------------------------------------------

// n columns, from three on. One or two are added in turn.
template <class Layout, int n>
struct Group;

template <int n>
struct Group<C1, n> {
  VEK_INLINE auto operator()(auto a, auto p) const {
    if constexpr (n == 3) {
      return a + p(0) + (p(1) + p(2));
    } else {
      auto own = (p(0) + p(3)) + (p(1) + p(2));
      if constexpr (n >= 6) own = own + p(4) + p(5);
      if constexpr (n % 2 == 0) return a + own;
      else return a + p(n - 1) + own;
    }
  }
};
template <int n>
struct Group<C3, n> {
  VEK_INLINE auto operator()(auto a, auto p) const {
    if constexpr (n == 3) return a + p(0) + (p(1) + p(2));
    if constexpr (n == 4) return a + p(0) + p(3) + (p(1) + p(2));
    if constexpr (n == 5) return a + p(0) + p(4) + p(3) + (p(1) + p(2));
    if constexpr (n == 6) return a + p(0) + p(3) + (p(1) + p(2)) + p(4) + p(5);
  }
};
template <int n>
struct Group<C4, n> {
  VEK_INLINE auto operator()(auto a, auto p) const {
    if constexpr (n == 3) return a + p(0) + p(1) + p(2);
    if constexpr (n == 4) return a + p(0) + p(1) + (p(2) + p(3));
    if constexpr (n == 5) return a + ((p(0) + p(1)) + (p(2) + p(3))) + p(4);
    if constexpr (n == 6) return a + ((p(0) + p(1)) + (p(2) + p(3))) + (p(4) + p(5));
  }
};

// Registers do not hold the coefficients of larger groups. Of colours, the first four come first, and then the others.
template <class Layout>
struct FirstFour;
template <>
struct FirstFour<C3> : Group<C3, 4> {};
template <>
struct FirstFour<C4> {
  VEK_INLINE auto operator()(auto a, auto p) const { return a + ((p(0) + p(1)) + (p(2) + p(3))); }
};

template <class Layout, int n>
struct AfterFour;
template <int n>
struct AfterFour<C3, n> {
  VEK_INLINE auto operator()(auto a, auto p) const {
    if constexpr (n == 3) return a + p(0) + p(1) + p(2);
    if constexpr (n == 4) return a + p(0) + p(1) + (p(2) + p(3));
  }
};
template <int n>
struct AfterFour<C4, n> {
  VEK_INLINE auto operator()(auto a, auto p) const {
    if constexpr (n == 3) return a + p(2) + (p(0) + p(1));
    if constexpr (n == 4) return a + p(3) + p(2) + (p(0) + p(1));
  }
};

// --- Sums -------------------------------------------------------------------------------------------------------

constexpr size_t mostSums = 1920;  // at once, so that the first cache holds them

// Eight columns of one channel have a sum of their own, which joins the others last.
template <int Step>
[[gnu::noinline, gnu::flatten]] void addEight(const Weight* weights, const float* samples, ptrdiff_t step,
                                              const float* earlier, float* to, size_t n) {
  alignas(16) float halves[mostSums];
  addColumns<Step, 4, Group<C1, 4>>(weights, samples, step, nullptr, halves, n);
  withEarlier(earlier, [&](auto at) {
    forEachWindow<Step, 4>(weights + 4, samples + 4 * step, step, n, [&](size_t i, auto p) {
      store(to + i, at(i) + p(3) + p(2) + (EarlierSum{halves + i} + p(0) + p(1)));
    });
  });
}

// to = n sums of `earlier` ones, if there are any, and a group's products. `memory` is aligned, and may hold `earlier`.
template <class Layout, int Step, int Columns>
void addGroup(const Weight* weights, const float* samples, ptrdiff_t step, const float* earlier, float* memory,
              float* to, size_t n) {
  if constexpr (Columns <= 6 || (std::is_same_v<Layout, C1> && Columns == 7)) {
    addColumns<Step, Columns, Group<Layout, Columns>>(weights, samples, step, earlier, to, n);
  } else if constexpr (std::is_same_v<Layout, C1>) {
    addEight<Step>(weights, samples, step, earlier, to, n);
  } else {
    constexpr int others = Columns - 4;
    addColumns<Step, 4, FirstFour<Layout>>(weights, samples, step, earlier, memory, n);
    addColumns<Step, others, AfterFour<Layout, others>>(weights + 4, samples + 4 * step, step, memory, to, n);
  }
}

template <class Layout, int Step>
void sumPart(const KernelPart& kernel, size_t n, float* dst) {
  static constexpr decltype(&addGroup<Layout, Step, 3>) add[] = {
      addGroup<Layout, Step, 3>, addGroup<Layout, Step, 4>, addGroup<Layout, Step, 5>,
      addGroup<Layout, Step, 6>, addGroup<Layout, Step, 7>, addGroup<Layout, Step, 8>};
  const auto [width, height] = kernel.size;
  const int32_t rest = width % 8, blocks = width - rest;
  alignas(16) float memory[mostSums];
  const float* sums = nullptr;
  const auto addGroups = [&](int32_t first, int32_t end, int32_t columns) {
    const Weight* weights = kernel.weights;
    const float* samples = kernel.samples;
    for (int32_t r = 1; r <= height; ++r, weights += kernel.pitch, samples = kernel.rows.below(samples, 1))
      for (int32_t c = first; c < end; c += columns, sums = memory) {
        const bool isLast = r == height && c + columns == width;
        add[columns - 3](weights + c, samples + c * kernel.step, kernel.step, sums, memory, isLast ? dst : memory, n);
      }
  };
  if (blocks > 0) addGroups(0, blocks, 8);
  if (rest > 2) addGroups(blocks, width, rest);
  else if (rest > 0) addInTurn(kernel.from(blocks, 0, {rest, height}), sums, n, memory, dst);
}

// Kernels of any size, part by part.
template <class Layout, int Step>
[[gnu::noinline]] void sumParts(const KernelPart& kernel, size_t n, float* dst) {
  const auto [width, height] = kernel.size;
  const int32_t columns = std::min(width, mostAdditions), rows = std::max(mostAdditions / width, 1);
  double totals[mostSums];
  // What changes no number that is added to it, not even the sign of a 0.
  std::fill_n(totals, n, (getMxcsr() & roundingBits) == roundDown ? 0.0 : -0.0);
  for (int32_t r = 0; r < height; r += rows)
    for (int32_t c = 0; c < width; c += columns) {
      sumPart<Layout, Step>(kernel.from(c, r, {std::min(columns, width - c), std::min(rows, height - r)}), n, dst);
      for (size_t i = 0; i < n; ++i) totals[i] += loadOne(dst + i);
    }
  for (size_t i = 0; i < n; ++i) storeOne(dst + i, (float)totals[i]);
}

// The windows of a kernel over such rows, or over such columns where `Step` is 0.
template <class Layout, int Step = Layout::channels>
class FloatWindows {
 public:
  FloatWindows(const GeneralKernel& kernel, const KernelRows& rows, ptrdiff_t step = Step)
      : kernel_{kernel.size, weightsOf(kernel), kernel.size.width, nullptr, rows, step} {}

  // dst = n sums, from the window on whose first sample this is. Nothing else is read or written. `isNew` says whether
  // the kernel's last row may not be in the caches yet.
  void sum(const float* samples, size_t n, float* dst, bool isNew = false) {
    const auto sum = areaOf(kernel_.size) <= mostAdditions ? sumPart<Layout, Step> : sumParts<Layout, Step>;
    for (size_t i = 0; i < n; i += mostSums) {
      const size_t count = std::min(mostSums, n - i);
      kernel_.samples = samples + i;
      if (isNew) prefetch(kernel_.rows.below(kernel_.samples, kernel_.size.height - 1), count * sizeof(float));
      sum(kernel_, count, dst + i);
    }
  }

 private:
  KernelPart kernel_;
};

// --- Images -----------------------------------------------------------------------------------------------------

// An image with all borders in memory.
template <class Layout>
void filterInMemory(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi) {
  constexpr int32_t channels = Layout::channels;
  const Reach reach = reachOf(kernel.size);
  const size_t rowLength = (size_t)roi.width * channels;
  const bool isLarge = rowLength * sizeof(float) * roi.height >= leastPrefetched;
  FloatWindows<Layout> windows(kernel, {src.stride});
  for (int32_t y = 0; y < roi.height; ++y)
    windows.sum(src.row(y - reach.top) - reach.left * channels, rowLength, dst.row(y), isLarge);
}

// An image by copies of its rows.
template <class Layout>
void filterCopies(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, WorkBuffer work) {
  constexpr int32_t channels = Layout::channels;
  const Reach reach = reachOf(kernel.size);
  const int32_t height = kernel.size.height;
  BorderedRows<float> rows(src, roi, channels, reach, border, work, height);
  const Image<const float> ring = rows.kept();
  const auto end = reinterpret_cast<uintptr_t>(ring.row(height));
  FloatWindows<Layout> windows(kernel, {ring.stride, end, (size_t)ring.stride * height});
  for (int32_t y = 0; y < roi.height; ++y) {
    rows[y + reach.bottom];
    windows.sum(rows[y - reach.top] - reach.left * channels, (size_t)roi.width * channels, dst.row(y));
  }
}

// An image of few columns, whose rows are too short to be summed one by one: copies of its columns are, as if they were
// rows. As many rows at a time as there is memory for.
template <class Layout>
void filterColumns(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                   Border border, WorkBuffer work) {
  constexpr int32_t channels = Layout::channels;
  const auto copyPixel = [](const float* from, float* to) {
    VEK_UNROLL for (int c = 0; c < channels; ++c) storeOne(to + c, loadOne(from + c));
  };
  const Reach reach = reachOf(kernel.size);
  const int32_t columns = roi.width + kernel.size.width - 1, around = kernel.size.height - 1;
  const size_t room = work.size() / sizeof(float) / channels / columns - around;
  const auto rowsAtOnce = (int32_t)std::min({room, (size_t)roi.height, mostSums / channels});
  const ptrdiff_t pitch = (ptrdiff_t)(rowsAtOnce + around) * channels;
  float* const copies = work.take<float>(columns * pitch);
  FloatWindows<Layout, 0> windows(kernel, {channels * (ptrdiff_t)sizeof(float)}, pitch);
  for (int32_t y = 0, rows; y < roi.height; y += rows) {
    rows = std::min(rowsAtOnce, roi.height - y);
    for (int32_t i = 0; i < columns; ++i) {
      const int32_t x = border.column(i - reach.left, roi.width);
      for (int32_t j = 0; j < rows + around; ++j) {
        const int32_t row = border.row(y + j - reach.top, roi.height);
        const bool isMade = x == noSource || row == noSource;
        copyPixel(isMade ? border.pixel<float>() : src.row(row) + x * channels, copies + i * pitch + j * channels);
      }
    }
    for (int32_t x = 0; x < roi.width; ++x) {
      alignas(16) float sums[mostSums];
      windows.sum(copies + x * pitch, (size_t)rows * channels, sums);
      for (int32_t j = 0; j < rows; ++j) copyPixel(sums + j * channels, dst.row(y + j) + x * channels);
    }
  }
}

}  // namespace

// Pixels whose windows reach beyond an edge are parts of their own: images with some of their borders in memory.
template <class Layout>
void filterFloats(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, WorkBuffer work) {
  const Reach reach = reachOf(kernel.size);
  // Where borders are in memory, rows need no copies.
  const int32_t few = border.isInMemory() ? 8 - Layout::channels : 7;
  const bool hasFewColumns = roi.width <= few && roi.height >= 2 * roi.width;
  if (hasFewColumns && work.size() > 0) return filterColumns<Layout>(kernel, src, dst, roi, border, work);
  if (border.isInMemory()) return filterInMemory<Layout>(kernel, src, dst, roi);
  // Narrow images are mostly edges, and soon copied. For kernels of one row there is no memory for this.
  const bool isNarrow = kernel.size.height > 1 && roi.width < kernel.size.width * areaOf(kernel.size);
  if (isNarrow || roi.width < kernel.size.width || roi.height < kernel.size.height)
    return filterCopies<Layout>(kernel, src, dst, roi, border, work);
  const auto filter = [&](auto by, Span x, Span y) {
    if (x.size() == 0 || y.size() == 0) return;
    const Border around = border.with((y.first >= reach.top ? vekBorderTopFromMemory : 0) |
                                      (y.end + reach.bottom <= roi.height ? vekBorderBottomFromMemory : 0) |
                                      (x.first >= reach.left ? vekBorderLeftFromMemory : 0) |
                                      (x.end + reach.right <= roi.width ? vekBorderRightFromMemory : 0));
    by(kernel, src.from(x.first, y.first, Layout::channels), dst.from(x.first, y.first, Layout::channels),
       {x.size(), y.size()}, around, work);
  };
  const int32_t top = reach.top, bottom = roi.height - reach.bottom;
  const int32_t left = reach.left, right = roi.width - reach.right;
  filter(filterCopies<Layout>, {0, roi.width}, {0, top});
  filter(filterColumns<Layout>, {0, left}, {top, bottom});
  filter(filterFloats<Layout>, {left, right}, {top, bottom});
  filter(filterColumns<Layout>, {right, roi.width}, {top, bottom});
  filter(filterCopies<Layout>, {0, roi.width}, {bottom, roi.height});
}

#define FILTER_FLOATS(layout)                                                                                      \
  template void filterFloats<layout>(const GeneralKernel&, Image<const float>, Image<float>, VekImageSize, Border, \
                                     WorkBuffer);
FILTER_FLOATS(C1)
FILTER_FLOATS(C3)
FILTER_FLOATS(C4)

}  // namespace vek
