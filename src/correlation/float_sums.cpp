#include "correlation/float_sums.h"

#include <bit>
#include <utility>

#include "frame/accurate_sums.h"
#include "frame/assert.h"
#include "frame/memory.h"

namespace vek {

namespace {

// Some columns of a window's row, for a row of windows.
struct ColumnGroup {
  const float* row;     // of the image
  int32_t width;        // of the image
  int32_t channels;
  int32_t firstColumn;  // of the image, for the first window and the first product
  int32_t step;         // columns from one product to the next
  alignas(16) float weights[8][12];  // a whole number of pixels in every layout

  // Elements i to i + 3, whose weights begin at `phase`.
  template <class Order, int n>
  VEK_INLINE void add(size_t i, int phase, float* sums) const {
    const float* const samples = row + ((ptrdiff_t)firstColumn * channels + i);
    store(sums + i, Order::template add<n>(load<4>(sums + i), [&](int k) {
      if (k >= n) return broadcast<4>(-0.0f);
      return load<4>(samples + (ptrdiff_t)k * step * channels) * load<4>(weights[k] + phase);
    }));
  }

  // The products of one element alone.
  void products(int32_t pixel, int32_t channel, int n, float* to) const {
    for (int k = 0; k < n; ++k) {
      const int64_t column = (int64_t)firstColumn + pixel + (int64_t)k * step;
      const bool isInside = column >= 0 && column < width;
      to[k] = isInside ? loadOne(row + column * channels + channel) * weights[k][channel] : -0.0f;
    }
  }
};

template <class Order, int n>
[[gnu::noinline]] void addOneByOne(const ColumnGroup& group, int32_t first, int32_t end, float* sums) {
  for (int32_t pixel = first; pixel < end; ++pixel)
    for (int32_t c = 0; c < group.channels; ++c) {
      float products[n], *const sum = sums + (size_t)pixel * group.channels + c;
      group.products(pixel, c, n, products);
      const auto product = [&](int k) { return broadcast<1>(k < n ? products[k] : -0.0f); };
      store(sum, Order::template add<n>(load<1>(sum), product));
    }
}

template <class Order, int n>
[[gnu::noinline]] void addGroup(const ColumnGroup& group, int32_t pixels, float* sums) {
  // All products exist for windows from `first` up to `end`.
  const int64_t lastColumn = (int64_t)group.firstColumn + (n - 1) * (int64_t)group.step;
  const auto first = (int32_t)std::clamp<int64_t>(-std::min<int64_t>(group.firstColumn, lastColumn), 0, pixels);
  const auto end = (int32_t)std::clamp<int64_t>(group.width - std::max<int64_t>(group.firstColumn, lastColumn), first,
                                                pixels);
  addOneByOne<Order, n>(group, 0, first, sums);
  const int32_t block = 12 / group.channels;
  int32_t pixel = first;
  for (; pixel + block <= end; pixel += block) {
    const size_t i = (size_t)pixel * group.channels;
    group.add<Order, n>(i, 0, sums);
    group.add<Order, n>(i + 4, 4, sums);
    group.add<Order, n>(i + 8, 8, sums);
  }
  addOneByOne<Order, n>(group, pixel, pixels, sums);
}

template <class Order>
class RowOfSums {
 public:
  RowOfSums(const Overlay<float>& overlay, int32_t x, int32_t y, int32_t pixels, float* sums)
      : overlay_(overlay), x_(x), y_(y), pixels_(pixels), sums_(sums),
        elements_((size_t)pixels * overlay.image.channels) {
    VEK_ASSERT(elements_ <= mostFloatSums);
  }

  void run() {
    const int32_t width = overlay_.kernelSize.width;
    const int32_t inGroups = width / Order::group * Order::group;
    start();
    if constexpr (Order::restLast) {
      forEachRow([&](int32_t row) { addColumns(row, 0, inGroups); });
      forEachRow([&](int32_t row) { addColumns(row, inGroups, width); });
    } else {
      forEachRow([&](int32_t row) { addColumns(row, 0, width); });
    }
    totals_.finish(sums_, elements_);
  }

 private:
  void start() const { fillValues32(std::bit_cast<uint32_t>(Order::start), sums_, elements_); }

  void forEachRow(auto f) const {
    const Span rows = overlay_.image.rowsFrom(y_, overlay_.kernelSize.height);
    if constexpr (Order::fromBottom) for (int32_t row = rows.end; row-- > rows.first;) f(row);
    else for (int32_t row = rows.first; row < rows.end; ++row) f(row);
  }

  // Columns in the order in which they are added.
  void addColumns(int32_t row, int32_t first, int32_t end) {
    const int32_t channels = overlay_.image.channels;
    for (int32_t place = first; place < end; place += Order::group) {
      const int32_t n = std::min(Order::group, end - place);
      if (totals_.take(n, sums_, elements_)) start();
      ColumnGroup group;
      group.row = overlay_.image.image.row(y_ + row);
      group.width = overlay_.image.size.width;
      group.channels = channels;
      group.firstColumn = x_ + overlay_.column(place);
      group.step = overlay_.fromRight ? -1 : 1;
      for (int32_t k = 0; k < n; ++k) {
        const float* const pixel = overlay_.coefficients(overlay_.column(place + k), row);
        for (int32_t i = 0; i < 12; i += channels)
          for (int32_t c = 0; c < channels; ++c) group.weights[k][i + c] = loadOne(pixel + c);
      }
      [&]<int... i>(std::integer_sequence<int, i...>) {
        ((n == i + 1 ? addGroup<Order, i + 1>(group, pixels_, sums_) : void()), ...);
      }(std::make_integer_sequence<int, Order::group>());
    }
  }

  const Overlay<float>& overlay_;
  int32_t x_, y_, pixels_;
  float* sums_;
  size_t elements_;
  Totals<mostFloatSums> totals_;
};

}  // namespace

template <class Order>
void sumProducts(const Overlay<float>& overlay, int32_t x, int32_t y, int32_t pixels, float* sums) {
  RowOfSums<Order>(overlay, x, y, pixels, sums).run();
}
template void sumProducts<FullOrder>(const Overlay<float>&, int32_t, int32_t, int32_t, float*);
template void sumProducts<ValidOrderC3>(const Overlay<float>&, int32_t, int32_t, int32_t, float*);
template void sumProducts<FullOrderC4>(const Overlay<float>&, int32_t, int32_t, int32_t, float*);
template void sumProducts<ValidOrderC4>(const Overlay<float>&, int32_t, int32_t, int32_t, float*);
template void sumProducts<MatchingOrder>(const Overlay<float>&, int32_t, int32_t, int32_t, float*);

}  // namespace vek
