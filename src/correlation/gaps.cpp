#include "correlation/gaps.h"

#include <bit>
#include <limits>

namespace vek {

namespace {

// Without their signs, the bits of floats are in the order of their magnitudes, with NaNs above infinity.
struct LargestMagnitude {
  Lanes<int32_t, 8> bits = {};
  VEK_INLINE void operator()(auto, int, const Lanes<float, 8>& x) { bits = max(bits, bitsAs<int32_t>(magnitude(x))); }
};

bool isGap(const float* pixel, float least) {
  return (loadOne(reinterpret_cast<const int32_t*>(pixel)) & INT32_MAX) >= std::bit_cast<int32_t>(least);
}

// A row of windows that moves down an image.
class MarkedRow {
 public:
  MarkedRow(const ZeroBordered<float>& image, float least, VekImageSize window, int32_t x, int32_t count,
            int32_t* lastRows)
      : image_(image), least_(least), window_(window), x_(x), count_(count), lastRows_(lastRows) {
    std::fill_n(lastRows_, (size_t)count_ * image_.channels, INT32_MIN);
  }

  // Row y of the image comes under the windows.
  void enter(int32_t y) {
    const int64_t end = (int64_t)x_ + count_ + window_.width - 1;
    const int32_t first = std::max(x_, 0), width = image_.size.width, channels = image_.channels;
    const float* const row = image_.image.row(y);
    const size_t n = (size_t)(std::min<int64_t>(end, width) - first) * channels;
    if (!haveGaps(row + (size_t)first * channels, n, least_)) return;
    newest_ = y;
    for (int32_t c = 0; c < channels; ++c) {
      int64_t gap = INT64_MIN;  // the last column that has one
      for (int64_t column = first; column < end; ++column) {
        if (column < width && isGap(row + column * channels + c, least_)) gap = column;
        const int64_t left = column - (window_.width - 1);  // of the window that ends here
        if (left >= x_ && gap >= left) lastRows_[(left - x_) * channels + c] = y;
      }
    }
  }

  // The windows have their top in row `top` of the image.
  void mark(int64_t top, float* dst) const {
    if (newest_ < top) return;
    for (size_t i = 0; i < (size_t)count_ * image_.channels; ++i)
      if (lastRows_[i] >= top) storeOne(dst + i, std::numeric_limits<float>::quiet_NaN());
  }

 private:
  const ZeroBordered<float>& image_;
  float least_;
  VekImageSize window_;
  int32_t x_, count_;
  int32_t* lastRows_;  // the last row of the image with a gap under each element
  int32_t newest_ = INT32_MIN;
};

}  // namespace

bool haveGaps(const float* pixels, size_t n, float least) {
  LargestMagnitude largest;
  scanRow<8, 1>(largest, n, RowSource<float>{pixels});
  return anySet(largest.bits > std::bit_cast<int32_t>(least) - 1);
}

bool closeGaps(float* pixels, size_t n, float least) {
  if (!haveGaps(pixels, n, least)) return false;
  const auto close = [=](const auto& x) {
    return x & bitsAs<float>(bitsAs<int32_t>(magnitude(x)) < std::bit_cast<int32_t>(least));
  };
  mapRow<C1, 4>(close, pixels, n, RowSource<float>{pixels});
  return true;
}

void markGaps(const ZeroBordered<float>& image, float least, VekImageSize window, int32_t x, int32_t y,
              Image<float> dst, VekImageSize size, WorkBuffer memory) {
  const int32_t channels = image.channels, columns = (int32_t)(memory.size() / sizeof(int32_t)) / channels;
  auto* const lastRows = memory.take<int32_t>((size_t)columns * channels);
  forEachTile(size, {columns, size.height}, [&](int32_t left, int32_t, VekImageSize strip) {
    MarkedRow row(image, least, window, x + left, strip.width, lastRows);
    const int64_t end = (int64_t)y + size.height + window.height - 1;
    for (int64_t entering = std::max(y, 0); entering < end; ++entering) {
      if (entering < image.size.height) row.enter((int32_t)entering);
      const int64_t top = entering - (window.height - 1);
      if (top >= y) row.mark(top, dst.row(top - y) + (size_t)left * channels);
    }
  });
}

}  // namespace vek
