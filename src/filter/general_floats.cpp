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

// to = n sums of `earlier` ones, if there are any, and a group's products. `memory` is aligned, and may hold `earlier`.
template <class Layout, int Columns>
void addGroup(const Weight* weights, const float* samples, const float* earlier, float* memory, float* to, size_t n) {
  constexpr int channels = Layout::channels;
  if constexpr (channels == 1 || Columns <= 6) {
    addColumns<channels, Columns, Group<Layout, Columns>>(weights, samples, earlier, to, n);
  } else {
    constexpr int others = Columns - 4;
    addColumns<channels, 4, FirstFour<Layout>>(weights, samples, earlier, memory, n);
    addColumns<channels, others, AfterFour<Layout, others>>(weights + 4, samples + 4 * channels, memory, to, n);
  }
}

// Eight columns of one channel have a sum of their own, which joins the others last.
template <>
[[gnu::noinline, gnu::flatten]] void addGroup<C1, 8>(const Weight* weights, const float* samples, const float* earlier,
                                                     float*, float* to, size_t n) {
  alignas(16) float halves[mostSums];
  addColumns<1, 4, Group<C1, 4>>(weights, samples, nullptr, halves, n);
  withEarlier(earlier, [&](auto at) {
    forEachWindow<1, 4>(weights + 4, samples + 4, n, [&](size_t i, auto p) {
      store(to + i, at(i) + p(3) + p(2) + (EarlierSum{halves + i} + p(0) + p(1)));
    });
  });
}

template <class Layout>
void sumPart(const KernelPart& kernel, size_t n, float* dst) {
  static constexpr decltype(&addGroup<Layout, 3>) add[] = {
      addGroup<Layout, 3>, addGroup<Layout, 4>, addGroup<Layout, 5>,
      addGroup<Layout, 6>, addGroup<Layout, 7>, addGroup<Layout, 8>};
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
        add[columns - 3](weights + c, samples + c * Layout::channels, sums, memory, isLast ? dst : memory, n);
      }
  };
  if (blocks > 0) addGroups(0, blocks, 8);
  if (rest > 2) addGroups(blocks, width, rest);
  else if (rest > 0) addInTurn(kernel.from(blocks, 0, {rest, height}), sums, n, memory, dst);
}

// Kernels of any size, part by part.
template <class Layout>
[[gnu::noinline]] void sumParts(const KernelPart& kernel, size_t n, float* dst) {
  const auto [width, height] = kernel.size;
  const int32_t columns = std::min(width, mostAdditions), rows = std::max(mostAdditions / width, 1);
  double totals[mostSums];
  // What changes no number that is added to it, not even the sign of a 0.
  std::fill_n(totals, n, (getMxcsr() & roundingBits) == roundDown ? 0.0 : -0.0);
  for (int32_t r = 0; r < height; r += rows)
    for (int32_t c = 0; c < width; c += columns) {
      sumPart<Layout>(kernel.from(c, r, {std::min(columns, width - c), std::min(rows, height - r)}), n, dst);
      for (size_t i = 0; i < n; ++i) totals[i] += loadOne(dst + i);
    }
  for (size_t i = 0; i < n; ++i) storeOne(dst + i, (float)totals[i]);
}

// The windows of a kernel over such rows.
template <class Layout>
class FloatWindows {
 public:
  FloatWindows(const GeneralKernel& kernel, const KernelRows& rows)
      : kernel_{kernel.size, weightsOf(kernel), kernel.size.width, nullptr, rows, Layout::channels} {}

  // dst = n sums, from the window on whose first sample this is. Nothing else is read or written.
  void sum(const float* samples, size_t n, float* dst) {
    const auto sum = areaOf(kernel_.size) <= mostAdditions ? sumPart<Layout> : sumParts<Layout>;
    for (size_t i = 0; i < n; i += mostSums) {
      kernel_.samples = samples + i;
      sum(kernel_, std::min(mostSums, n - i), dst + i);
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
  FloatWindows<Layout> windows(kernel, {src.stride});
  for (int32_t y = 0; y < roi.height; ++y)
    windows.sum(src.row(y - reach.top) - reach.left * channels, (size_t)roi.width * channels, dst.row(y));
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

// The few columns at an edge. One by one, such short rows would take long: copies of all are summed as one row. Windows
// that begin in one and end in the next are not used, and raise no exception.
template <class Layout>
void filterEdge(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi, Border border,
                WorkBuffer work) {
  constexpr int32_t channels = Layout::channels;
  const Reach reach = reachOf(kernel.size);
  const size_t pitch = ((size_t)roi.width + kernel.size.width - 1) * channels, width = (size_t)roi.width * channels;
  BorderedRows<float> rows(src, roi, channels, reach, border, work, roi.height + kernel.size.height - 1);
  rows[roi.height - 1 + reach.bottom];
  const size_t n = (roi.height - 1) * pitch + width;
  float* const sums = work.take<float>(n);
  const HiddenExceptions scope;
  FloatWindows<Layout> windows(kernel, {(ptrdiff_t)(pitch * sizeof(float))});
  windows.sum(rows[-reach.top] - reach.left * channels, n, sums);
  for (int32_t y = 0; y < roi.height; ++y) std::copy_n(sums + y * pitch, width, dst.row(y));
}

}  // namespace

// Pixels whose windows reach beyond an edge are parts of their own: images with some of their borders in memory.
template <class Layout>
void filterFloats(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, WorkBuffer work) {
  const Reach reach = reachOf(kernel.size);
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
  filter(filterEdge<Layout>, {0, left}, {top, bottom});
  filter(filterFloats<Layout>, {left, right}, {top, bottom});
  filter(filterEdge<Layout>, {right, roi.width}, {top, bottom});
  filter(filterCopies<Layout>, {0, roi.width}, {bottom, roi.height});
}

#define FILTER_FLOATS(layout)                                                                                      \
  template void filterFloats<layout>(const GeneralKernel&, Image<const float>, Image<float>, VekImageSize, Border, \
                                     WorkBuffer);
FILTER_FLOATS(C1)
FILTER_FLOATS(C3)
FILTER_FLOATS(C4)

}  // namespace vek
