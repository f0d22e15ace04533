// Convolution and correlation by way of Fourier transforms, block by block: the result is put together from tiles, and
// a tile comes from a block of the image, whose sides are powers of two.
#pragma once

#include <bit>

#include "copy/transpose.h"
#include "correlation/gaps.h"
#include "correlation/overlay.h"
#include "frame/spec.h"
#include "transform/fourier.h"
#include "vek/convolution.h"

namespace vek {

constexpr int32_t methodOf(VekAlgorithmMode mode) { return mode & 0xFF; }
constexpr int32_t normalizationOf(VekAlgorithmMode mode) { return mode & 0xFF00; }
constexpr int32_t shapeOf(VekAlgorithmMode mode) { return mode & 0xFF0000; }

// The smallest power of two, from 2 on, that is at least n.
constexpr int32_t orderOf(int64_t n) { return n <= 2 ? 1 : std::bit_width((uint64_t)n - 1); }

// A block is at least twice as long as the kernel, and twice that again below the order `doubledBelow`, unless the
// result fits already.
constexpr int32_t blockOrder(int64_t kernel, int64_t result, int32_t doubledBelow) {
  const int32_t order = orderOf(2 * kernel);
  return order < doubledBelow && (1ll << order) < result ? order + 1 : order;
}

struct BlockPlan {
  int32_t orderX = 0, orderY = 0;
  VekImageSize tile = {0, 0};
  int32_t specSize = 0, initSize = 0, workSize = 0;  // of the transforms, multiples of 64
  bool isTurned = false;                             // lies on its side when it is transformed

  VekImageSize size() const { return {1 << orderX, 1 << orderY}; }
  VekImageSize transformedSize() const { return isTurned ? VekImageSize{1 << orderY, 1 << orderX} : size(); }
  int64_t area() const { return 1ll << (orderX + orderY); }
  VekStatus findSizes() {
    const VekStatus status = getFftSize(isTurned ? orderY : orderX, isTurned ? orderX : orderY, Values::real,
                                        vekScaleInverseByN, &specSize, &initSize, &workSize);
    if (isTurned) workSize = (int32_t)std::max<int64_t>(workSize, 4 * area());  // it is turned in there
    return status;
  }
  // Of the whole work buffer.
  int64_t bufferSize(int32_t channels) const {
    return (int64_t)specSize + initSize + workSize + 2 * padded(4 * channels * area(), 64) + 64;
  }

  // Where a kernel has more than half the image's width or height, callers know larger blocks than the whole result
  // needs. The kernel reaches so far `beyond` the image, on the side where that is more.
  void fitWhole(VekImageSize image, VekImageSize kernel, VekImageSize beyond, VekImageSize result, int32_t channels,
                int64_t told) {
    const auto fit = [](int32_t& order, int32_t& tile, int32_t image, int32_t kernel, int64_t beyond, int32_t result) {
      if (kernel <= image / 2 || orderOf(image + beyond) > order) return;
      order = orderOf(image + beyond);
      tile = result;
    };
    BlockPlan whole = *this;
    fit(whole.orderX, whole.tile.width, image.width, kernel.width, beyond.width, result.width);
    fit(whole.orderY, whole.tile.height, image.height, kernel.height, beyond.height, result.height);
    // Tiny blocks of two lengths may take more than a square.
    if (whole.findSizes() == vekStatusOk && whole.bufferSize(channels) <= told) *this = whole;
  }

  // Rows are transformed several times as fast as a few columns. So narrow blocks of one channel are turned; and since
  // that takes less memory, there is room for wider ones.
  void turnNarrow(int32_t kernelWidth, int32_t resultWidth, int64_t told) {
    if (orderX > 3 || orderY < orderX + 3) return;
    BlockPlan wider = *this;
    wider.isTurned = true;
    while (wider.findSizes() == vekStatusOk && wider.bufferSize(1) <= told) {
      *this = wider;
      if (size().width >= resultWidth) return;
      ++wider.orderX;
      wider.tile.width = wider.size().width - kernelWidth + 1;
    }
  }
};

// One block of the image and the spectrum of the kernel, in the work buffer behind what the transforms need.
template <class Layout>
class Blocks {
 public:
  // `between` bytes of the buffer lie behind the transforms' own memory. `told` is its size as the caller knows it.
  Blocks(const BlockPlan& plan, void* workBuffer, int64_t between, ToldSize told)
      : size_(plan.size()), transformedSize_(plan.transformedSize()), isTurned_(plan.isTurned) {
    WorkBuffer buffer(workBuffer, told);
    auto* const spec = buffer.take<uint8_t>(plan.specSize, 64);
    auto* const init = buffer.take<uint8_t>(plan.initSize);
    work_ = buffer.take<uint8_t>(plan.workSize + between);
    const auto stride = (ptrdiff_t)(size_.width * Layout::channels * sizeof(float));
    image_ = {buffer.take<float>(plan.area() * Layout::channels), stride};
    kernel_ = {buffer.take<float>(plan.area() * Layout::channels), stride};
    auto* const fourier = reinterpret_cast<VekFftSpec*>(spec);
    initFft(orderOf(transformedSize_.width), orderOf(transformedSize_.height), Values::real, vekScaleInverseByN,
            fourier, init);
    spec_ = &fourierSpec(fourier);
  }

  // Memory that is free between transforms.
  void* work() const { return work_; }
  Image<float> kernel() const { return kernel_; }
  Image<float> image() const { return image_; }
  WorkBuffer imageMemory() const { return {image_.data, image_.stride * size_.height}; }

  // The image's pixels from (x, y) on, not more than the region's, at the corner of a block of zeros. Returns the rows
  // that have any; the others are left as they were.
  template <class T>
  Span fill(Image<float> block, const ZeroBordered<T>& image, int64_t x, int64_t y, VekImageSize region) const {
    constexpr int channels = Layout::channels;
    const Span rows = image.rowsFrom(y, region.height), columns = image.columnsFrom(x, region.width);
    for (int32_t r = rows.first; r < rows.end && columns.size() < size_.width; ++r) {
      float* const row = block.row(r);
      std::fill(row, row + (size_t)columns.first * channels, 0.0f);
      std::fill(row + (size_t)columns.end * channels, row + (size_t)size_.width * channels, 0.0f);
    }
    if (!columns.isEmpty() && !rows.isEmpty())
      mapImage<C1>(ToFloat(), {columns.size() * channels, rows.size()}, block.from(columns.first, rows.first, channels),
                   image.image.from(x + columns.first, y + rows.first, channels));
    return rows;
  }

  // Puts a 0 in the place of each gap, in a block that has these rows, and tells whether there was any.
  bool closeGaps(Image<float> block, Span rows, float least) const {
    return vek::closeGaps(block.row(rows.first), (size_t)rows.size() * size_.width * Layout::channels, least);
  }

  void transformKernel(Span rows) const { transform(kernel_, rows); }

  // The image's block, which has these rows, becomes its product with the kernel, which is convolution; or with the
  // conjugate of the kernel, which is correlation. Both go around the edges. Only the wanted rows are found.
  void convolve(Span rows, Span wanted) const { run(rows, wanted, multiplySpectra<Layout>); }
  void correlate(Span rows, Span wanted) const { run(rows, wanted, multiplyByConjugate<Layout>); }

 private:
  void run(Span rows, Span wanted, auto multiply) const {
    transform(image_, rows);
    const Image<float> image = transformed(image_);
    multiply(Layout(), image, transformed(kernel_), image, transformedSize_);
    inverseReal<Layout>(*spec_, image, image, isTurned_ ? Span{0, size_.width} : wanted, work_);
    if (isTurned_) turn(image, transformedSize_);
  }
  void transform(Image<float> block, Span rows) const {
    if (isTurned_) {
      std::fill(block.data, block.row(rows.first), 0.0f);
      std::fill(block.row(rows.end), block.row(size_.height), 0.0f);
      turn(block, size_);
      rows = {0, size_.width};
    }
    forwardReal<Layout>(*spec_, transformed(block), transformed(block), rows, work_);
  }

  // The same memory.
  Image<float> transformed(Image<float> block) const {
    return {block.data, (ptrdiff_t)(transformedSize_.width * Layout::channels * sizeof(float))};
  }
  void turn(Image<float> block, VekImageSize size) const {
    transposeImage(block, {work_, (ptrdiff_t)(size.height * sizeof(float))}, size, sizeof(float));
    std::memcpy(block.data, work_, areaOf(size) * sizeof(float));
  }

  VekImageSize size_, transformedSize_;
  bool isTurned_;
  uint8_t* work_;
  Image<float> kernel_, image_;
  const FourierSpec* spec_;
};

}  // namespace vek
