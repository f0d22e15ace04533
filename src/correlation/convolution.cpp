// Convolution of two images. A plan is made from their sizes: which one is the image and which the kernel, how they are
// convolved, and what the work buffer holds. The size query tells this plan's buffer; the operation may find a better
// plan for the same buffer (improvePlan).
//
// Fixed for callers: the sizes they are told, the thresholds between the methods but for long, narrow kernels, the
// order in which floats are added (float_sums.h), and halves that go up in full convolutions of images less than 4
// pixels wide.
#include "correlation/convolution.h"

#include "correlation/blocks.h"
#include "correlation/float_sums.h"
#include "correlation/integer_sums.h"
#include "filter/general_kernel.h"
#include "frame/accurate_sums.h"
#include "frame/exports.h"
#include "frame/fp_control.h"

namespace vek {

namespace {

// --- The plan -----------------------------------------------------------------------------------------------------

enum class Method { full, fullByFourier, smallKernel, smallResult, validByFourier };

// makePlan fills this from top to bottom, and the order matters: methodFor reads the sizes,
// planBlocks reads the method. `blocks` has a meaning only where byFourier() holds.
struct ConvolutionPlan {
  bool isSwapped;  // the first image is the kernel
  VekImageSize image, kernel, result;
  Method method;
  BlockPlan blocks;
  // What callers are told, 64 spare bytes included. improvePlan may change the method and the
  // blocks but not this number, since the caller's buffer has been allocated by it.
  int64_t bufferSize;

  bool byFourier() const { return method == Method::fullByFourier || method == Method::validByFourier; }
};

// Results and kernels of fewer pixels are convolved directly.
struct Thresholds {
  // Areas in pixels. An area equal to its threshold no longer counts as below it.
  int64_t fullResult, fullKernel, validKernel, validResult;
};
// This is constexpr because addFilteredRows takes validResult for floats as the length of an array
// on the stack.
constexpr Thresholds thresholdsFor(VekElementType type) {
  if (type == vekElement32f) return {2961, 121, 225, 144};
  if (type == vekElement16s) return {4425, 121, 400, 144};
  return {4897, 121, 361, 121};
}

// The thresholds count only in automatic mode; a method that the caller asks for is taken at any
// size. For floats in valid shape, a 15 x 15 kernel has 225 pixels, which is not below 225, so the
// result decides: 11 x 13 = 143 is below 144 and gives smallResult.
Method methodFor(const ConvolutionPlan& plan, VekElementType type, VekAlgorithmMode mode) {
  const Thresholds thresholds = thresholdsFor(type);
  const int32_t wanted = methodOf(mode);
  const auto isBelow = [=](VekImageSize size, int64_t threshold) {
    return wanted == vekMethodAuto && areaOf(size) < threshold;
  };
  if (shapeOf(mode) == vekShapeFull) {
    const bool isDirect = wanted == vekMethodDirect || isBelow(plan.result, thresholds.fullResult) ||
                          isBelow(plan.kernel, thresholds.fullKernel);
    return isDirect ? Method::full : Method::fullByFourier;
  }
  if (wanted == vekMethodDirect || isBelow(plan.kernel, thresholds.validKernel)) return Method::smallKernel;
  return isBelow(plan.result, thresholds.validResult) ? Method::smallResult : Method::validByFourier;
}

VekStatus planBlocks(ConvolutionPlan& plan) {
  const VekImageSize kernel = plan.kernel, result = plan.result;
  BlockPlan& blocks = plan.blocks;
  // One block where the image has at most seven times the kernel's pixels.
  if (plan.method == Method::fullByFourier && (areaOf(plan.image) - 1) / 7 < areaOf(kernel)) {
    // The block holds the whole result, so nothing wraps around onto it. An image of 100 x 100 and
    // a kernel of 40 x 40 have 10000 <= 7 * 1600 pixels; the result is 139 wide and the block 256.
    blocks.orderX = orderOf(result.width);
    blocks.orderY = orderOf(result.height);
    blocks.tile = result;
  } else {
    // For a kernel 20 wide and a result 200 wide, 2 * 20 gives 64; that is below order 8 and
    // shorter than the result, so it is doubled to 128.
    blocks.orderX = blockOrder(kernel.width, result.width, 8);
    blocks.orderY = blockOrder(kernel.height, result.height, 8);
  }
  // The orders are tested first, so that findSizes is not asked about blocks of more than 2^30
  // pixels. A failure of either test is reported as a buffer that would be too large.
  if (blocks.orderX + blocks.orderY > 30 || blocks.findSizes() != vekStatusOk) return vekStatusBufferSizeTooLarge;
  // A width of 0 means that no single block was chosen above. A block yields the places where the
  // kernel does not wrap around its edge: 128 - 20 + 1 = 109 for a kernel 20 wide.
  if (blocks.tile.width == 0)
    blocks.tile = {blocks.size().width - kernel.width + 1, blocks.size().height - kernel.height + 1};
  return vekStatusOk;
}

// The work buffer of direct sums, as callers are told. Much of it goes unused.
int64_t directSize(const ConvolutionPlan& plan, VekElementType type, int32_t channels) {
  const int64_t row = padded(4ll * channels * plan.result.width, 64);
  // The cap keeps the products below from overflowing, as the area itself can come near 2^62. A
  // capped kernel still gives a size far beyond what an int32_t can return.
  const int64_t kernel = std::min<int64_t>(areaOf(plan.kernel), 1ll << 40);
  // These sums go straight from the images to dst, so the 64 bytes that makePlan adds are the
  // whole buffer.
  if (type == vekElement32f && (channels > 1 || plan.method == Method::full)) return 0;
  if (channels > 1 || plan.method == Method::full || (type != vekElement32f && plan.method == Method::smallResult))
    return row;
  // What gets here with bytes is one channel in valid shape with the method smallKernel.
  if (type == vekElement8u) return 16 * kernel + 4ll * plan.result.width;
  const GeneralFilterSize filter = generalFilterSize(plan.kernel, plan.result, type, vekElement32f, 1);
  // With the 64 bytes that makePlan adds, this goes past the range of int32_t, so the query fails
  // there and does not report a wrong size.
  if (!isReportable(filter.spec) || !isReportable(filter.work)) return INT32_MAX;
  // Has to cover what filter() and addFilteredRows() take. The first takes the coefficients of the
  // whole kernel; the second takes an image of one kernel row's sums and, by the last term, one
  // row of coefficients.
  const int64_t sums = plan.method == Method::smallResult ? row * plan.result.height : padded(4 * kernel, 64);
  return sums + filter.spec + filter.work + 4ll * plan.kernel.width;
}

// Both the size query and the operation come through here with the same arguments, so the buffer a
// caller was told fits the plan. Convolution gives the same result with its operands exchanged,
// which is why either image may serve as the kernel.
VekStatus makePlan(VekImageSize size1, VekImageSize size2, VekElementType type, int32_t channels, VekAlgorithmMode mode,
                   ConvolutionPlan& plan) {
  const bool isFull = shapeOf(mode) == vekShapeFull;
  // In full shape the width alone decides, so a kernel may be taller than its image. In valid
  // shape, if neither image covers the other, a side of the result falls below 1: 10 x 5 with 4 x
  // 8 is swapped and gets the width 4 - 9 = -5.
  plan.isSwapped = size2.width > size1.width || (!isFull && size2.height > size1.height);
  plan.image = plan.isSwapped ? size2 : size1;
  plan.kernel = plan.isSwapped ? size1 : size2;
  // Being 64 bits wide, it also keeps the sums below from overflowing. An image 10 wide and a
  // kernel 3 wide give 12 in full shape and 8 in valid shape.
  const int64_t more = isFull ? 1 : -1;
  const int64_t width = plan.image.width + more * (plan.kernel.width - 1);
  const int64_t height = plan.image.height + more * (plan.kernel.height - 1);
  if (width < 1 || height < 1) return vekStatusInvalidSize;
  if (width > INT32_MAX || height > INT32_MAX) return vekStatusBufferSizeTooLarge;
  plan.result = {(int32_t)width, (int32_t)height};
  plan.method = methodFor(plan, type, mode);
  if (plan.byFourier()) {
    if (const VekStatus status = planBlocks(plan); status != vekStatusOk) return status;
    const BlockPlan& blocks = plan.blocks;
    // The last term is for two blocks of floats, one for the image and one for the kernel, at 4
    // bytes a value each.
    plan.bufferSize = (int64_t)blocks.specSize + blocks.initSize + blocks.workSize +
                      padded(8 * channels * blocks.area(), 64);
  } else {
    plan.bufferSize = directSize(plan, type, channels);
  }
  // Leaves room to move the first piece of the buffer up to a multiple of 64, wherever the
  // caller's memory begins.
  plan.bufferSize += 64;
  return isReportable(plan.bufferSize) ? vekStatusOk : vekStatusBufferSizeTooLarge;
}

// Finds better blocks within the told size. Long, narrow kernels always need them. Others keep theirs for integers: the
// noise of a transform decides how sums near a half are rounded.
void improvePlan(ConvolutionPlan& plan, VekElementType type, int32_t channels, VekAlgorithmMode mode) {
  const VekImageSize kernel = plan.kernel, result = plan.result;
  // Integer division makes this strict: 16 x 2 is wide since 16 / 8 >= 2, but 15 x 2 is not since
  // 15 / 8 is 1.
  const bool isWide = kernel.width / 8 >= kernel.height, isTall = kernel.height / 8 >= kernel.width;
  if (!plan.byFourier() || !(type == vekElement32f || isWide || isTall)) return;
  const bool isFull = plan.method == Method::fullByFourier;
  BlockPlan& blocks = plan.blocks;
  // In valid shape a block that holds the image is enough, because what wraps around falls on the
  // first kernel - 1 places, which are not in the result. With an image 100 wide and a kernel 70
  // wide, 2 * 70 asks for 256, yet 128 will do.
  blocks.fitWhole(plan.image, kernel, isFull ? VekImageSize{kernel.width - 1, kernel.height - 1} : VekImageSize{0, 0},
                  result, channels, plan.bufferSize);
  // Must follow fitWhole, as it starts from the blocks found there.
  if (channels == 1 && isTall) blocks.turnNarrow(kernel.width, result.width, plan.bufferSize);

  // Direct sums take integers by twos along a row. A transform takes as long, for each value, as 80 such pairs of bytes
  // or 40 of words. It stays unless that is twice as long as it takes without.
  const bool isForFilter = !isFull && channels == 1 && type != vekElement8u;
  // Direct sums would round these halves up where the transforms' results go through Scaled, so a
  // change of method could change pixels.
  const bool hasHalvesUp = isFull && type == vekElement8u && plan.image.width < 4;  // without transforms
  // The direct sums chosen below take nothing from the work buffer. The filter does, and its needs
  // were not counted when the size was told for transforms, so cases that would end there keep
  // theirs.
  if (methodOf(mode) != vekMethodAuto || type == vekElement32f || isForFilter || hasHalvesUp) return;
  // Tiles needed to cover a length, the last one perhaps in part: 1127 by tiles of 129 takes 1126
  // / 129 + 1 = 9.
  const auto count = [](int32_t length, int32_t tile) { return (double)((length - 1) / tile + 1); };
  const double values = count(result.width, blocks.tile.width) * count(result.height, blocks.tile.height) *
                        (double)blocks.area() * channels;
  // Rows of the kernel that lie beyond the image take no time.
  const double rows = kernel.height * (double)std::min(plan.image.height, result.height);
  // Sums go twelve elements at a time, and a row's beginning takes as long as twelve more.
  const auto elements = (double)(((int64_t)result.width * channels + 23) / 12 * 12);
  // An odd width leaves one pair half empty, hence the rounding up. All of this is in double,
  // where large images cannot overflow.
  const double pairs = (kernel.width + 1) / 2 * elements * rows;
  // Full shape, bytes, image 1000 x 1000, kernel 128 x 1: blocks of 256 x 4 with tiles of 129 x 4
  // make 9 * 250 * 1024 = 2304000 values, or 92160000 after the factor 40. The pairs are 64 * 1140
  // * 1000 = 72960000, which is less, so the sums are direct.
  if (pairs * elementSize(type) < 40 * values)
    plan.method = isFull ? Method::full : Method::smallKernel;
}

// --- Sums to pixels -----------------------------------------------------------------------------------------------

template <class T>
struct Scaled {
  float factor;
  // The sum is multiplied by the reciprocal of the divisor, which can differ in the last bit from
  // a division.
  VEK_INLINE auto operator()(auto sum) const { return saturateTo<T>(toFloat(sum) * factor); }
};

// Adds a half and cuts off the fraction, so 2.5 becomes 3 where rounding to even would give 2.
struct ScaledHalvesUp {
  float factor;
  template <class Sum, int N>
  VEK_INLINE Lanes<uint8_t, N> operator()(const Lanes<Sum, N>& sum) const {
    // The limit comes before the half is added: 255 + 0.5 is cut back to 255, and large sums are
    // brought into range before they are narrowed.
    const auto value = min(toFloat(sum) * factor, 255.0f);
    return narrow<uint8_t>(narrow<int16_t>(truncateToInt(value + 0.5f)));
  }
};

// --- Convolution --------------------------------------------------------------------------------------------------

template <class Layout, class T>
class Convolution {
 public:
  // Expects the images already in the plan's order, the kernel second. factor_ has no value until
  // run() sets it.
  Convolution(const ConvolutionPlan& plan, Image<const T> image, Image<const T> kernel, Image<T> dst, int32_t divisor,
              void* workBuffer)
      : plan_(plan), image_{image, plan.image, channels}, kernel_(kernel), dst_(dst), divisor_(divisor),
        workBuffer_(workBuffer) {}

  // The factor comes first because the paths for integers all scale by it. Which path is taken
  // depends on the plan alone, apart from the number of channels and the type.
  [[gnu::noinline]] VekStatus run() {
    factor_ = 1.0f / (float)divisor_;
    if (plan_.byFourier()) {
      convolveBlocks();
    } else if (channels == 1 && !std::is_same_v<T, uint8_t> && plan_.method == Method::smallKernel) {
      // Of the three paths, the filter's is the one that refuses rows of dst that would overlap or
      // run backwards.
      if (dst_.stride < plan_.result.width * (int64_t)sizeof(T)) return vekStatusInvalidStep;
      filter();
    } else {
      convolveDirectly();
    }
    return vekStatusOk;
  }

 private:
  static constexpr int32_t channels = Layout::channels;

  bool isFull() const { return plan_.method == Method::full || plan_.method == Method::fullByFourier; }

  // --- Direct sums

  void convolveDirectly() const {
    const VekImageSize kernel = plan_.kernel;
    const Overlay<T> overlay = {image_, kernel_, kernel, true, isFull()};
    // In full shape the first result pixel has just the kernel's last column and row over the
    // image, so its window begins this far to the left and above.
    const int32_t left = isFull() ? kernel.width - 1 : 0, top = isFull() ? kernel.height - 1 : 0;
    // What gets here is smallResult, as run() sends smallKernel to the filter. The test need not
    // be constexpr, since addFilteredRows compiles to nothing for other types.
    if (std::is_same_v<T, float> && channels == 1 && !isFull()) return addFilteredRows();
    if constexpr (std::is_same_v<T, float>) {
      if (isFull()) {
        using Order = std::conditional_t<channels == 4, FullOrderC4, FullOrder>;
        // Float sums depend on the order of their additions, so another order here would change
        // results that callers rely on.
        sumProducts<Order>(overlay, -left, -top, plan_.result, dst_);
      } else {
        using Order = std::conditional_t<channels == 4, ValidOrderC4, ValidOrderC3>;
        sumProducts<Order>(overlay, 0, 0, plan_.result, dst_);
      }
    } else {
      using Sums = SumsOfProducts<float>;
      // Tiles are as large as one SumsOfProducts holds. Its elements are divided by the channels,
      // so a tile holds whole pixels.
      forEachTile(plan_.result, {Sums::elements / channels, Sums::rows}, [&](int32_t x, int32_t y, VekImageSize size) {
        convolveTile(overlay, x - left, y - top, size, dst_.from(x, y, channels));
      });
    }
  }

  void convolveTile(const Overlay<int16_t>& overlay, int32_t x, int32_t y, VekImageSize size,
                    Image<int16_t> dst) const {
    // A full convolution may have a kernel that is taller than the image.
    const int64_t products = plan_.kernel.width * (int64_t)std::min(plan_.kernel.height, plan_.image.height);
    // One channel in valid shape has its own way of summing, whatever the number of products; the
    // limit below is for the other cases.
    if (channels == 1 && !isFull()) {
      SumsOfProducts<float> sums;
      sumInQuarters(overlay, x, y, size, sums);
      write(sums, size, dst);
    } else if (products <= mostAdditions) {
      convolveTile<float>(overlay, x, y, size, dst);
    } else {
      convolveTile<double>(overlay, x, y, size, dst);
    }
  }

  void convolveTile(const Overlay<uint8_t>& overlay, int32_t x, int32_t y, VekImageSize size,
                    Image<uint8_t> dst) const {
    // A product of two bytes is at most 65025, so an int32_t has room for 33025 of the largest.
    // Kernels with more pixels than the limit are summed in double.
    if (areaOf(plan_.kernel) <= largestWindow8u) convolveTile<int32_t>(overlay, x, y, size, dst);
    else convolveTile<double>(overlay, x, y, size, dst);
  }

  template <class Sum>
  void convolveTile(const Overlay<T>& overlay, int32_t x, int32_t y, VekImageSize size, Image<T> dst) const {
    SumsOfProducts<Sum> sums;
    sumProducts(overlay, x, y, size, sums);
    write(sums, size, dst);
  }

  template <class Sum>
  void write(const SumsOfProducts<Sum>& sums, VekImageSize size, Image<T> dst) const {
    const auto writeBy = [&](auto op) {
      for (int32_t i = 0; i < size.height; ++i) writeRow(op, sums.row[i], size.width, dst.row(i));
    };
    // ScaledHalvesUp makes bytes, so it may be compiled for bytes only. The image is the wider of
    // the two, so a width below 4 means that both are that narrow.
    if constexpr (sizeof(T) == 1)
      if (isFull() && plan_.image.width < 4) return writeBy(ScaledHalvesUp{factor_});
    writeBy(Scaled<T>{factor_});
  }
  template <class Op, class Sum>
  void writeRow(Op op, const Sum* sums, int32_t pixels, T* dst) const {
    mapRow<Layout, 16>(op, dst, (size_t)pixels * channels, RowSource<Sum>{sums});
  }

  // --- The general filter, whose kernels are not turned

  // Coefficients of the kernel's rows from `row` on, turned and scaled.
  void turn(int32_t row, int32_t rows, float* to) const {
    // Both loops run backwards, which turns the kernel by 180 degrees: a row 1 2 3 is written as 3
    // 2 1, and the last row comes first. The filter does not turn its kernel, so without this it
    // would correlate.
    for (int32_t r = row + rows; r-- > row;)
      for (int32_t c = plan_.kernel.width; c-- > 0;) *to++ = (float)loadOne(kernel_.row(r) + c) * scale();
  }
  // Integers have the divisor worked into the coefficients, so the filter's sums need no scaling
  // afterwards.
  float scale() const { return std::is_same_v<T, float> ? 1.0f : factor_; }

  // dst = the sums for windows from row y of the image on, under these rows of the kernel.
  template <class D>
  void filterBy(const float* coefficients, int32_t rows, int32_t y, WorkBuffer buffer, Image<D> dst) const {
    // `buffer` is a copy, so the caller's own position stays put and calls in a loop use the same
    // memory again.
    const VekImageSize size = {plan_.kernel.width, rows};
    const GeneralFilterSize memory = generalFilterSize(size, plan_.result, elementType<T>, vekElement32f, 1);
    GeneralKernel& kernel = *alignUp<GeneralKernel>(buffer.take<uint8_t>(memory.spec), 64);
    prepareKernel(kernel, coefficients, size, elementType<T>, 1, vekRoundNearestEven);
    const Reach reach = reachOf(size);
    // The filter places a window around its anchor pixel. Moving the source by the reach makes the
    // first window begin at column 0 and row y; in valid shape the windows then stay inside the
    // image.
    const Image<const T> src = image_.image.from(reach.left, y + reach.top);
    filterGeneral<C1>(kernel, src, dst, plan_.result, Border::inMemory(),
                      buffer.take<uint8_t>(memory.work));
  }

  void filter() const {
    if constexpr (!std::is_same_v<T, uint8_t>) {
      WorkBuffer buffer(workBuffer_, plan_.bufferSize);
      // directSize counts this piece, then the filter's two. Taking more here needs a change there
      // too, and with it the size callers are told.
      auto* const coefficients = buffer.take<float>(areaOf(plan_.kernel), 64);
      turn(0, plan_.kernel.height, coefficients);
      filterBy(coefficients, plan_.kernel.height, 0, buffer, dst_);
    }
  }

  // One row of the kernel after the other.
  void addFilteredRows() const {
    if constexpr (std::is_same_v<T, float>) {
      const VekImageSize result = plan_.result;
      WorkBuffer buffer(workBuffer_, plan_.bufferSize);
      const auto stride = (ptrdiff_t)padded(4ll * result.width, 64);
      // Rows are padded: 11 floats are 44 bytes and get a stride of 64, or 16 floats.
      const Image<float> ofRow = {buffer.take<float>(stride / 4 * result.height, 64), stride};
      auto* const coefficients = buffer.take<float>(plan_.kernel.width);

      constexpr size_t mostResults = thresholdsFor(vekElement32f).validResult;
      const size_t count = areaOf(result);
      // Large enough because smallResult is chosen for areas below this threshold, so at most 143
      // floats are in use.
      float sums[mostResults] = {};
      const Image<float> all = {sums, result.width * (ptrdiff_t)sizeof(float)};
      Totals<mostResults> totals;
      for (int32_t r = 0; r < plan_.kernel.height; ++r) {
        // When this returns true, the sums so far have been taken over and a new part starts from
        // 0. finish() puts the total back into `sums`.
        if (totals.take(1, sums, count)) std::fill_n(sums, count, 0.0f);
        // Row r of the turned kernel is row height - 1 - r of the given one. With 5 rows, row 4
        // goes over the image from row 0 on, and row 0 over it from row 4 on.
        turn(plan_.kernel.height - 1 - r, 1, coefficients);
        filterBy(coefficients, 1, r, buffer, ofRow);
        mapImage<C1>([](auto a, auto b) { return a + b; }, result, all, Image<const float>(ofRow),
                     Image<const float>(all));
      }
      totals.finish(sums, count);
      mapImage<C1>(Unchanged(), result, dst_, Image<const float>(all));
    }
  }

  // --- By way of Fourier transforms

  static constexpr float leastMark = 0x1p96f;  // of no data: some sciences have images around 1e20

  // Where a tile's pixels are in its block, which begins so many pixels before them in the image.
  struct Offset {
    int32_t inBlock, inImage;
  };
  // With a kernel 5 long, result pixel x in valid shape needs image pixels x to x + 4 and comes
  // out at place 4 of a block that begins at x. In full shape it needs x - 4 to x, so the block
  // begins 4 earlier.
  Offset offsetOf(int32_t position, int32_t kernel) const {
    if (!isFull()) return {kernel - 1, 0};
    // The first block begins with the image: what goes around its edge is 0.
    return position > 0 ? Offset{kernel - 1, kernel - 1} : Offset{0, 0};
  }

  void convolveBlocks() const {
    const BlockPlan& plan = plan_.blocks;
    const VekImageSize kernel = plan_.kernel;
    const Blocks<Layout> blocks(plan, workBuffer_, 0, plan_.bufferSize);
    const auto closeGaps = [&](Image<float> block, Span rows) {
      // A huge mark would spread over its whole block in a transform and drown the other values.
      // It is replaced by 0 here, and the pixels it touches are marked at the end.
      return std::is_same_v<T, float> && blocks.closeGaps(block, rows, leastMark);
    };
    const ZeroBordered<T> wholeKernel = {kernel_, kernel, channels};
    const Span kernelRows = blocks.fill(blocks.kernel(), wholeKernel, 0, 0, kernel);
    const bool kernelHasGaps = closeGaps(blocks.kernel(), kernelRows);
    bool imageHasGaps = false;
    // Done once; every tile multiplies by this spectrum, so the kernel's block must stay untouched
    // from here on.
    blocks.transformKernel(kernelRows);
    forEachTile(plan_.result, plan.tile, [&](int32_t x, int32_t y, VekImageSize tile) {
      const Offset column = offsetOf(x, kernel.width), row = offsetOf(y, kernel.height);
      // The pixels a tile depends on, its own and those before it: 109 + 19 = 128 fills a block of
      // 128 for a kernel 20 wide.
      const VekImageSize region = {std::min(plan.tile.width + column.inBlock, plan.size().width),
                                   std::min(plan.tile.height + row.inBlock, plan.size().height)};
      const int64_t left = (int64_t)x - column.inImage, top = (int64_t)y - row.inImage;
      // Rows outside these still hold what the last tile left, so the steps below must be given
      // `rows` and not take the block for cleared.
      const Span rows = blocks.fill(blocks.image(), image_, left, top, region);
      // The call has to come for each tile, even after a gap was found, because it also removes
      // the marks. Joining it to imageHasGaps with || would skip that.
      if (closeGaps(blocks.image(), rows)) imageHasGaps = true;
      blocks.convolve(rows, {row.inBlock, row.inBlock + tile.height});
      const auto write = [&](auto op) {
        // `tile` may be smaller than plan.tile at the right and lower edges, so no more than the
        // result is written.
        mapImage<Layout>(op, tile, dst_.from(x, y, channels),
                         Image<const float>(blocks.image().from(column.inBlock, row.inBlock, channels)));
      };
      if constexpr (std::is_same_v<T, float>) write(Unchanged());
      else write(Scaled<T>{factor_});
    });
    if constexpr (std::is_same_v<T, float>) {
      // Each of the two is a window over the other, and ends at the result's pixel.
      const VekImageSize first = isFull() ? VekImageSize{0, 0} : VekImageSize{kernel.width - 1, kernel.height - 1};
      // Comes after the loop for two reasons: the tiles would write over the marks, and the
      // image's block, free by now, serves as memory.
      const auto mark = [&](const ZeroBordered<float>& image, VekImageSize window) {
        markGaps(image, leastMark, window, first.width - (window.width - 1), first.height - (window.height - 1), dst_,
                 plan_.result, blocks.imageMemory());
      };
      if (imageHasGaps) mark(image_, kernel);
      // Here the parts are exchanged. In valid shape, with an image 100 wide and a kernel 20 wide,
      // the first window over the kernel begins at 19 - 99 = -80.
      if (kernelHasGaps) mark(wholeKernel, plan_.image);
    }
  }

  // A reference, so the plan must outlive this object and be final, improvePlan included, before
  // run().
  const ConvolutionPlan& plan_;
  ZeroBordered<T> image_;
  Image<const T> kernel_;
  Image<T> dst_;
  int32_t divisor_;
  float factor_;
  void* workBuffer_;
};

// --- Checks ---------------------------------------------------------------------------------------------------------

bool isMethod(VekAlgorithmMode mode) { return methodOf(mode) <= vekMethodFourier; }
bool isShape(VekAlgorithmMode mode) { return shapeOf(mode) == vekShapeFull || shapeOf(mode) == vekShapeValid; }

}  // namespace

template <class Layout, class T>
VekStatus convolve(Image<const T> src1, VekImageSize size1, Image<const T> src2, VekImageSize size2, Image<T> dst,
                   int32_t divisor, VekAlgorithmMode mode, uint8_t* workBuffer) {
  if (Check check = Check()
                        .pointers(src1.data, src2.data, dst.data)
                        .size(size1, size2)
                        .strides(src1.stride, src2.stride, dst.stride)
                        .pointers(workBuffer)
                        .require(divisor != 0, vekStatusDivisorTooSmall)
                        .require(isMethod(mode) && isShape(mode), vekStatusUnknownAlgorithmBits))
    return check;
  ConvolutionPlan plan;
  if (Check check = makePlan(size1, size2, elementType<T>, Layout::channels, mode, plan)) return check;
  // The plan already has the sizes in their new order; data and strides must follow before
  // anything reads pixels.
  if (plan.isSwapped) std::swap(src1, src2);
  improvePlan(plan, elementType<T>, Layout::channels, mode);
  Convolution<Layout, T> convolution(plan, src1, src2, dst, divisor, workBuffer);
  if constexpr (std::is_same_v<T, float>) return convolution.run();
  // Integer results depend on the rounding mode, so it is set for as long as this scope lasts and
  // run() must stay inside. Floats have returned above and run in the caller's mode.
  const HiddenExceptions scope(roundToNearest);
  return convolution.run();
}

}  // namespace vek

using namespace vek;

// Tells the size of makePlan's plan, not of the improved one, which has to fit into it. Arguments
// refused by the first check leave *bufferSize as it was; later failures leave 0 there.
VEK_EXPORT vekiConvGetBufferSize(VekImageSize src1Size, VekImageSize src2Size, VekElementType elementType,
                                 int32_t channelCount, VekAlgorithmMode algorithmMode, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(src1Size, src2Size)
                        .require(isMethod(algorithmMode), vekStatusUnknownAlgorithmBits)
                        .channels(channelCount, 1, 3, 4))
    return check;
  *bufferSize = 0;
  if (Check check = Check()
                        .require(isShape(algorithmMode), vekStatusUnknownAlgorithmBits)
                        .require(isOneOf(elementType, vekElement8u, vekElement16s, vekElement32f),
                                 vekStatusUnsupportedDataType))
    return check;
  ConvolutionPlan plan;
  const VekStatus status = makePlan(src1Size, src2Size, elementType, channelCount, algorithmMode, plan);
  if (status == vekStatusOk) *bufferSize = (int32_t)plan.bufferSize;
  return status;
}

// Instantiates the template for other sources and defines the exported function that wraps it. The
// variable arguments add a parameter between dstStride and algorithmMode.
#define CONVOLUTION(type, layout, divisor, ...)                                                                      \
  template VekStatus vek::convolve<layout>(Image<const Element##type>, VekImageSize, Image<const Element##type>,     \
                                           VekImageSize, Image<Element##type>, int32_t, VekAlgorithmMode, uint8_t*); \
  VEK_EXPORT vekiConv_##type##_##layout##R(                                                                          \
      const Element##type* src1, int32_t src1Stride, VekImageSize src1Size, const Element##type* src2,               \
      int32_t src2Stride, VekImageSize src2Size, Element##type* dst, int32_t dstStride __VA_ARGS__,                  \
      VekAlgorithmMode algorithmMode, uint8_t* workBuffer) {                                                         \
    return convolve<layout, Element##type>({src1, src1Stride}, src1Size, {src2, src2Stride}, src2Size,               \
                                           {dst, dstStride}, divisor, algorithmMode, workBuffer);                    \
  }
// The empty argument is needed: it makes __VA_ARGS__ begin with the comma that separates the
// divisor from dstStride.
#define CONVOLUTION_OF_INTEGERS(type, layout) CONVOLUTION(type, layout, divisor, , int32_t divisor)
// Floats have no divisor parameter; the constant 1 makes the factor 1.
#define CONVOLUTION_OF_FLOATS(type, layout) CONVOLUTION(type, layout, 1)
VEK_OPAQUE_LAYOUTS(CONVOLUTION_OF_INTEGERS, 8u)
VEK_OPAQUE_LAYOUTS(CONVOLUTION_OF_INTEGERS, 16s)
VEK_OPAQUE_LAYOUTS(CONVOLUTION_OF_FLOATS, 32f)
