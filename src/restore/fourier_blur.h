// The two filters of the method of Lucy and Richardson, for large kernels: a blur, and its adjoint, by way of Fourier
// transforms. The image is cut into tiles, each of which comes from a block that the kernel does not reach beyond.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "correlation/blocks.h"
#include "frame/rows.h"

namespace vek {

class FourierBlur {
 public:
  // The tiles of an image of this size for which the least is transformed, in `room` bytes of memory. There are none
  // where sums of products take no longer.
  struct Plan {
    BlockPlan blocks;
    VekImagePoint start;  // of a tile in its block

    Plan(VekImageSize image, const float* kernel, int32_t kernelSize, int64_t room) {
      const int32_t reach = kernelSize / 2;
      const ptrdiff_t count = (ptrdiff_t)kernelSize * kernelSize;
      // In values of blocks, each of which takes as long as 64 products. Kernels with negative values have sums below
      // 0, which run() takes for errors.
      double cost = (double)areaOf(image) * count / 64;
      if (cost < 1 << 2 * smallestOrder || std::any_of(kernel, kernel + count, [](float k) { return k < 0; })) return;
      for (int32_t y = smallestOrder; y <= largestOrder; ++y)
        for (int32_t x = smallestOrder; x <= largestOrder; ++x) {
          const Cut columns(x, image.width, reach), rows(y, image.height, reach);
          const double now = columns.cost * rows.cost;
          if (!(now < cost)) continue;
          BlockPlan plan = {x, y, {columns.tile, rows.tile}};
          if (plan.findSizes() != vekStatusOk || memoryFor(plan) > room) continue;
          blocks = plan;
          start = {columns.start, rows.start};
          cost = now;
        }
    }

    bool isFaster() const { return blocks.tile.width > 0; }

   private:
    static constexpr int32_t smallestOrder = 5, largestOrder = 9;

    // One side of the image. Where a block has room for all of it, the kernel reaches zeros around the block's edge.
    struct Cut {
      int32_t start = 0, tile;
      double cost;

      Cut(int32_t order, int32_t length, int32_t reach) : tile(length) {
        const int32_t block = 1 << order;
        if (block < length + reach) start = reach, tile = block - 2 * reach;
        cost = tile > 0 ? (double)block * ((length + tile - 1) / tile) : INFINITY;
      }
    };
  };

  static int64_t memoryFor(const BlockPlan& plan) {
    return 63 + plan.specSize + plan.initSize + plan.workSize + 8 * plan.area();
  }

  FourierBlur(const Plan& plan, void* memory, VekImageSize image, const float* kernel, int32_t kernelSize)
      : plan_(plan), blocks_(plan.blocks, memory, 0, memoryFor(plan.blocks)), size_(image) {
    // The kernel's middle lies on the first pixel, and what is before it wraps around: tiles keep their place.
    const VekImageSize block = plan.blocks.size();
    const Image<float> to = blocks_.kernel();
    const int32_t before = (kernelSize - 1) / 2;
    std::fill_n(to.data, plan.blocks.area(), 0.0f);
    for (int32_t y = 0; y < kernelSize; ++y)
      for (int32_t x = 0; x < kernelSize; ++x)
        to.row((y - before) & (block.height - 1))[(x - before) & (block.width - 1)] = *kernel++;
    blocks_.transformKernel({0, block.height});
  }

  void blur(Image<const float> src, Image<float> dst) const {
    run(src, dst, [&](Span rows, Span wanted) { blocks_.convolve(rows, wanted); });
  }
  void blurBack(Image<const float> src, Image<float> dst) const {
    run(src, dst, [&](Span rows, Span wanted) { blocks_.correlate(rows, wanted); });
  }

 private:
  void run(Image<const float> src, Image<float> dst, auto filter) const {
    const VekImagePoint start = plan_.start;
    forEachTile(size_, plan_.blocks.tile, [&](int32_t x, int32_t y, VekImageSize tile) {
      const ZeroBordered<float> image = {src, size_};
      const Span rows = blocks_.fill(blocks_.image(), image, x - start.x, y - start.y, plan_.blocks.size());
      filter(rows, {start.y, start.y + tile.height});
      const Image<const float> sums = blocks_.image().from(start.x, start.y);
      // Below 0 there are only errors of the transforms.
      mapImage<C1>([](const auto& sum) { return max(sum, 0.0f); }, tile, dst.from(x, y), sums);
    });
  }

  const Plan& plan_;
  Blocks<C1> blocks_;
  VekImageSize size_;
};

// Whether ratios to a picture that was blurred so are sound. Its errors are as large in the dark as where it is
// brightest: up to 2^-21 of that.
struct Soundness {
  static constexpr int N = 8;
  static constexpr bool mayRepeat = true;
  static constexpr size_t room = SIZE_MAX;

  Lanes<float, N> darkest = broadcast<N>(INFINITY), brightest = {}, missing = {};

  VEK_INLINE void operator()(auto, int, const Lanes<float, N>& observed, const Lanes<float, N>& blurred) {
    darkest = min(darkest, select(observed > 0.0f, blurred, darkest));
    brightest = max(brightest, blurred);
    missing = max(missing, observed * 0x1p-10f - blurred);
  }
  void empty() {}

  // The darkest pixel is 2^7 times the error: ratios are off by less than a hundredth.
  bool ofShadows() const { return std::ranges::min(valuesOf(darkest)) > 0x1p-14f * highest(brightest); }
  // Kernels whose weight lies far from their middle move light to where hardly any is expected. A thousandth of what is
  // seen must be, but for half an error.
  bool ofLights() const { return highest(missing) <= 0x1p-22f * highest(brightest); }

 private:
  static std::array<float, N> valuesOf(const Lanes<float, N>& lanes) {
    std::array<float, N> values;
    store(values.data(), lanes);
    return values;
  }
  static float highest(const Lanes<float, N>& lanes) { return std::ranges::max(valuesOf(lanes)); }
};

}  // namespace vek
