#include "correlation/float_sums.h"

#include <bit>
#include <limits>
#include <utility>

#include "correlation/gaps.h"
#include "frame/accurate_sums.h"
#include "frame/assert.h"
#include "frame/memory.h"

namespace vek {

namespace {

// --- Windows row by row ---------------------------------------------------------------------------------------------

inline constexpr int32_t mostFloatSums = 432;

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
  // For these windows there are some products, and all.
  const int64_t lastColumn = (int64_t)group.firstColumn + (n - 1) * (int64_t)group.step;
  const int64_t left = std::min<int64_t>(group.firstColumn, lastColumn);
  const int64_t right = std::max<int64_t>(group.firstColumn, lastColumn);
  const auto within = [=](int64_t first, int64_t end) {
    const auto from = (int32_t)std::clamp<int64_t>(-first, 0, pixels);
    return Span{from, (int32_t)std::clamp<int64_t>(group.width - end, from, pixels)};
  };
  const Span some = within(right, left), all = within(left, right);
  addOneByOne<Order, n>(group, some.first, all.first, sums);
  const int32_t block = 12 / group.channels;
  int32_t pixel = all.first;
  for (; pixel + block <= all.end; pixel += block) {
    const size_t i = (size_t)pixel * group.channels;
    group.add<Order, n>(i, 0, sums);
    group.add<Order, n>(i + 4, 4, sums);
    group.add<Order, n>(i + 8, 8, sums);
  }
  addOneByOne<Order, n>(group, pixel, some.end, sums);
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
    const int32_t weights = elements_ < 12 ? channels : 12;  // a few pixels are added one by one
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
        for (int32_t c = 0; c < channels; ++c) {
          const float weight = loadOne(pixel + c);
          for (int32_t i = c; i < weights; i += channels) group.weights[k][i] = weight;
        }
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

// --- Rows of windows side by side -----------------------------------------------------------------------------------

template <class Order, int n>
struct AddProducts {
  Lanes<float, 4> weights[n];

  VEK_INLINE auto operator()(const Lanes<float, 4>& sum, const auto&... samples) const {
    const Lanes<float, 4> of[] = {samples...};
    return Order::template add<n>(sum, [&](int k) { return k < n ? of[k] * weights[k] : broadcast<4>(-0.0f); });
  }
};

// For one channel: what lies under some rows of windows is copied, with as many columns as they reach, so that these
// rows are a single one with a few sums too many. It is long where the image is narrow, and windows beyond the edges go
// with the others: where there is no pixel, the copy has the 0 whose product with a weight is -0.
template <class Order, class T>
class JoinedWindows {
 public:
  static bool canSum(const Overlay<T, float>& overlay) {
    const VekImageSize kernel = overlay.kernelSize;
    if (overlay.image.channels > 1 || kernel.width > mostWidth || areaOf(kernel) > mostAdditions) return false;
    bool isFinite = true;
    for (int32_t r = 0; r < kernel.height; ++r)
      isFinite &= !haveGaps(overlay.kernel.row(r), kernel.width, std::numeric_limits<float>::infinity());
    return isFinite;
  }

  JoinedWindows(const Overlay<T, float>& overlay, VekImageSize count)
      : overlay_(overlay), width_(evenPart(count.width)),
        pitch_(width_ + overlay.kernelSize.width - 1),
        kernelRows_(std::min(overlay.kernelSize.height, (most / pitch_ + 1) / 2)) {}

  VekImageSize tile() const { return {width_, most / pitch_ + 1 - kernelRows_}; }

  void sum(int32_t x, int32_t y, VekImageSize size, Image<float> dst) {
    const int32_t width = overlay_.kernelSize.width, inGroups = width / Order::group * Order::group;
    fillValues32(std::bit_cast<uint32_t>(Order::start), sums_, (size_t)size.height * pitch_);
    copied_ = -1;
    if constexpr (Order::restLast) {
      addColumns(x, y, size, 0, inGroups);
      addColumns(x, y, size, inGroups, width);
    } else {
      addColumns(x, y, size, 0, width);
    }
    for (int32_t i = 0; i < size.height; ++i)
      std::memcpy((void*)dst.row(i), sums_ + i * pitch_, size.width * sizeof(float));
  }

 private:
  static constexpr int32_t most = 2048, mostWidth = 128;

  static constexpr int32_t evenPart(int32_t length) {
    const int32_t parts = (length + mostWidth - 1) / mostWidth;
    return (length + parts - 1) / parts;
  }

  // Columns in the order in which they are added, some of the kernel's rows at a time.
  void addColumns(int32_t x, int32_t y, VekImageSize size, int32_t first, int32_t end) {
    if (first == end) return;
    for (int32_t row = 0; row < overlay_.kernelSize.height; row += kernelRows_) {
      const int32_t rows = std::min(kernelRows_, overlay_.kernelSize.height - row);
      if (copied_ != row) copy(x, y + row, size.height + rows - 1);
      copied_ = row;
      for (int32_t r = 0; r < rows; ++r) {
        const Span windows = overlay_.image.rowsFrom((int64_t)y + row + r, size.height);  // that have this row
        if (windows.isEmpty()) continue;
        for (int32_t place = first; place < end; place += Order::group)
          [&]<int... i>(std::integer_sequence<int, i...>) {
            const int32_t n = std::min(Order::group, end - place);
            ((n == i + 1 ? addGroup<i + 1>(row + r, r, place, windows, size.width) : void()), ...);
          }(std::make_integer_sequence<int, Order::group>());
      }
    }
  }

  void copy(int32_t x, int32_t y, int32_t rows) {
    const Span inside = overlay_.image.columnsFrom(x, pitch_), existing = overlay_.image.rowsFrom(y, rows);
    hasEdge_ = inside.size() < pitch_ || existing.size() < rows;
    if (hasEdge_) {
      std::fill_n(samples_[0], rows * pitch_, -0.0f);
      std::fill_n(samples_[1], rows * pitch_, 0.0f);
    }
    for (int32_t i = existing.first; i < existing.end; ++i) {
      const T* const from = overlay_.image.image.row(y + i) + (x + inside.first);
      const size_t at = i * pitch_ + inside.first, n = inside.size();
      if (n >= 16) mapRow<C1, 16>(ToFloat(), samples_[0] + at, n, RowSource<T>{from});
      else for (size_t j = 0; j < n; ++j) samples_[0][at + j] = (float)loadOne(from + j);
      if (hasEdge_) std::memcpy(samples_[1] + at, samples_[0] + at, n * sizeof(float));
    }
  }

  // n products of the kernel's row, which is row `r` of the copy for the first windows.
  template <int n>
  void addGroup(int32_t kernelRow, int32_t r, int32_t place, Span windows, int32_t width) {
    AddProducts<Order, n> add;
    RowSource<float> samples[n];
    for (int32_t k = 0; k < n; ++k) {
      const int32_t column = overlay_.column(place + k);
      const float weight = loadOne(overlay_.coefficients(column, kernelRow));
      add.weights[k] = broadcast<4>(weight);
      samples[k] = {samples_[hasEdge_ && std::signbit(weight)] + (windows.first + r) * pitch_ + column};
    }
    float* const sums = sums_ + windows.first * pitch_;
    [&]<size_t... k>(std::index_sequence<k...>) {
      mapRow<C1, 4>(add, sums, (size_t)(windows.size() - 1) * pitch_ + width, RowSource<float>{sums}, samples[k]...);
    }(std::make_index_sequence<n>());
  }

  const Overlay<T, float>& overlay_;
  int32_t width_, pitch_, kernelRows_;
  int32_t copied_ = -1;        // the first of the kernel's rows for which there is a copy
  bool hasEdge_ = false;       // in the copy
  float samples_[2][most];     // for positive and, beside an edge, for negative weights
  float sums_[most];
};

}  // namespace

template <class Order, class T>
void sumProducts(const Overlay<T, float>& overlay, int32_t x, int32_t y, VekImageSize count, Image<float> dst) {
  if constexpr (!Order::fromBottom)
    if (JoinedWindows<Order, T>::canSum(overlay)) {
      JoinedWindows<Order, T> windows(overlay, count);
      return forEachTile(count, windows.tile(), [&](int32_t left, int32_t top, VekImageSize size) {
        windows.sum(x + left, y + top, size, dst.from(left, top));
      });
    }
  if constexpr (std::is_same_v<T, float>) {
    const int32_t channels = overlay.image.channels;
    forEachTile(count, {mostFloatSums / channels, 1}, [&](int32_t left, int32_t top, VekImageSize size) {
      RowOfSums<Order>(overlay, x + left, y + top, size.width, dst.from(left, top, channels).data).run();
    });
  }
}
#define INSTANCE(Order, T) \
  template void sumProducts<Order>(const Overlay<T, float>&, int32_t, int32_t, VekImageSize, Image<float>);
INSTANCE(FullOrder, float)
INSTANCE(ValidOrderC3, float)
INSTANCE(FullOrderC4, float)
INSTANCE(ValidOrderC4, float)
INSTANCE(MatchingOrder, float)
INSTANCE(MatchingOrder, uint16_t)

}  // namespace vek
