// Convolution and correlation by way of Fourier transforms, block by block: the result is put together from tiles, and
// a tile comes from a block of the image, whose sides are powers of two.
#pragma once

#include <bit>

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

  VekImageSize size() const { return {1 << orderX, 1 << orderY}; }
  int64_t area() const { return 1ll << (orderX + orderY); }
  VekStatus findSizes() {
    return getFftSize(orderX, orderY, Values::real, vekScaleInverseByN, &specSize, &initSize, &workSize);
  }
};

// One block of the image and the spectrum of the kernel, in the work buffer behind what the transforms need.
template <class Layout>
class Blocks {
 public:
  // `between` bytes of the buffer lie behind the transforms' own memory. `told` is its size as the caller knows it.
  Blocks(const BlockPlan& plan, void* workBuffer, int64_t between, ToldSize told) : size_(plan.size()) {
    WorkBuffer buffer(workBuffer, told);
    auto* const spec = buffer.take<uint8_t>(plan.specSize, 64);
    auto* const init = buffer.take<uint8_t>(plan.initSize);
    work_ = buffer.take<uint8_t>(plan.workSize + between);
    const auto stride = (ptrdiff_t)(size_.width * Layout::channels * sizeof(float));
    image_ = {buffer.take<float>(plan.area() * Layout::channels), stride};
    kernel_ = {buffer.take<float>(plan.area() * Layout::channels), stride};
    auto* const fourier = reinterpret_cast<VekFftSpec*>(spec);
    initFft(plan.orderX, plan.orderY, Values::real, vekScaleInverseByN, fourier, init);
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
    const Span rows = image.rowsFrom(y, region.height);
    for (int32_t r = rows.first; r < rows.end; ++r) {
      image.read(x, (int32_t)(y + r), region.width, block.row(r));
      std::fill(block.row(r) + (size_t)region.width * Layout::channels,
                block.row(r) + (size_t)size_.width * Layout::channels, 0.0f);
    }
    return rows;
  }

  // Puts a 0 in the place of each gap, in a block that has these rows, and tells whether there was any.
  bool closeGaps(Image<float> block, Span rows, float least) const {
    return vek::closeGaps(block.row(rows.first), (size_t)rows.size() * size_.width * Layout::channels, least);
  }

  void transformKernel(Span rows) const { forwardReal<Layout>(*spec_, kernel_, kernel_, rows, work_); }

  // The image's block, which has these rows, becomes its product with the kernel, which is convolution; or with the
  // conjugate of the kernel, which is correlation. Both go around the edges. Only the wanted rows are found.
  void convolve(Span rows, Span wanted) const { run(rows, wanted, multiplySpectra<Layout>); }
  void correlate(Span rows, Span wanted) const { run(rows, wanted, multiplyByConjugate<Layout>); }

 private:
  void run(Span rows, Span wanted, auto multiply) const {
    forwardReal<Layout>(*spec_, image_, image_, rows, work_);
    multiply(Layout(), image_, kernel_, image_, size_);
    inverseReal<Layout>(*spec_, image_, image_, wanted, work_);
  }

  VekImageSize size_;
  uint8_t* work_;
  Image<float> kernel_, image_;
  const FourierSpec* spec_;
};

}  // namespace vek
