// The box filter. Each row of the image becomes a row of window sums, and these are summed over the mask's height.
//
// Fixed for callers: the sizes they are told, how each type and layout rounds (boxRoundingOf), and which modes pass for
// borders in memory (filterBoxBorder).
#include <algorithm>
#include <cmath>
#include <variant>

#include "filter/box_means.h"
#include "frame/bordered_rows.h"
#include "frame/combined_rows.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "frame/window_sums.h"
#include "vek/filter.h"

namespace vek {

namespace {

// --- Sums over the mask's height: N of them from element i on ---------------------------------------------------

// `Total` is the type of sums over the whole mask, which may need a wider one than those of a row.
template <class Sum, class Total>
using AnySum = std::conditional_t<std::is_floating_point_v<Sum>, AnyRows<Sum, Plus>,
                                  std::variant<FewRows<Sum, Plus, 1>, SlidingSum<Sum, Total>>>;

// --- Work on a row, which depends on the type and layout --------------------------------------------------------

template <class Sum, class Total = Sum>
struct Steps {
  // sums[i] = the sum of `width` pixels from element i on, for n elements.
  void (*sumWindows)(const void* row, Sum* sums, size_t n, int32_t width);
  // dst[i] = the mean, where the pixels under the mask have this sum. `spare` is memory for a row of sums.
  void (*writeMeans)(void* dst, size_t n, const AnySum<Sum, Total>& sum, Sum* spare, VekImageSize mask);
};

template <class Layout, class T, class Mean, class Sum, class Total = Sum>
constexpr Steps<Sum, Total> stepsFor() {
  using Row = RowLayout<Layout>;
  return {
      [](const void* row, Sum* sums, size_t n, int32_t width) {
        sumWindows<Layout::channels>(static_cast<const T*>(row), sums, n, width);
      },
      [](void* dst, size_t n, const AnySum<Sum, Total>& sum, [[maybe_unused]] Sum* spare, VekImageSize mask) {
        T* const to = static_cast<T*>(dst);
        if constexpr (std::is_floating_point_v<Sum> && std::is_integral_v<T>) {
          // Rarely needed, so that the means have one form of sums here and not four.
          std::visit([=](const auto& sum) { writeRow<C1>(spare, n, sum, Unchanged()); }, sum);
          writeRow<Row>(to, n, FewRows<Sum, Plus, 1>{{spare}}, Mean(mask));
        } else {
          std::visit([=](const auto& sum) { writeRow<Row>(to, n, sum, Mean(mask)); }, sum);
        }
      }};
}

// --- The filter -------------------------------------------------------------------------------------------------

struct Box {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  VekImageSize roi, mask;
  size_t pixelSize, channels;
  Reach reach;
  BorderedRows<uint8_t> rows;
  WorkBuffer memory;  // for sums

  size_t length() const { return roi.width * channels; }
  // Row y from the first pixel under the first window.
  const uint8_t* row(int32_t y) { return rows[y] - reach.left * pixelSize; }

  // The sums of `count` windows of row y, from column `first` on. Where images are larger than caches, memory meanwhile
  // sends the next row, and the one that the means will go to.
  template <class Sum, class Total>
  void sumRow(const Steps<Sum, Total>& steps, int32_t y, int32_t first, int32_t count, Sum* sums) {
    const uint8_t* const from = row(y) + first * pixelSize;
    const size_t imageSize = roi.width * pixelSize * roi.height;
    if (imageSize < leastPrefetched) return steps.sumWindows(from, sums, count * channels, mask.width);

    const uint8_t* const next = src.row(std::clamp(y + 1, 0, roi.height - 1)) + first * pixelSize;
    const uint8_t* const to = dst.row(std::max(y - reach.bottom, 0)) + first * pixelSize;
    // Pieces of floats are whole blocks. Those of integers are some windows long: each begins with a whole sum. All
    // fill whole registers with their sums, so that nothing is written beyond the row's.
    constexpr bool floats = std::is_floating_point_v<Sum>;
    const int64_t unit = floats ? 2 * (int64_t)pixelsInBlock(channels, mask.width) : padded(4 * (int64_t)mask.width, 8);
    const int64_t piece = std::max<int64_t>(1024 / pixelSize / unit, 1) * unit;
    for (int64_t x = 0; x < count; x += piece) {
      const size_t done = x * pixelSize, n = std::min(piece, count - x);
      prefetch(next + done, n * pixelSize);
      prefetch(to + done, n * pixelSize);
      steps.sumWindows(from + done, sums + x * channels, n * channels, mask.width);
    }
  }

  // The sums of a whole row. Where it repeats the one before, so do they.
  template <class Sum, class Total>
  void enterRow(const Steps<Sum, Total>& steps, int32_t y, const Sum* previous, Sum* sums) {
    if (previous != nullptr && rows.repeats(y))
      copyBytes(previous, sums, padded(length(), sumLanes<Sum>) * sizeof(Sum));
    else
      sumRow(steps, y, 0, roi.width, sums);
  }

  // For integers, whose sums are exact.
  template <class Sum, class Total>
  void slide(const Steps<Sum, Total>& steps) {
    const size_t n = length();
    if (mask.height == 1) {
      Sum* const sums = memory.take<Sum>(padded(n, sumLanes<Sum>), 16);
      for (int32_t y = 0; y < roi.height; ++y) {
        sumRow(steps, y, 0, roi.width, sums);
        steps.writeMeans(dst.row(y), n, FewRows<Sum, Plus, 1>{{sums}}, nullptr, mask);
      }
      return;
    }

    SlidingRows<Sum, Total> underMask(memory, n, mask.height);
    const Sum* previous = nullptr;
    for (int32_t y = -reach.top; y < roi.height + reach.bottom; ++y) {
      Sum* const sums = underMask.next();
      enterRow(steps, y, previous, sums);
      previous = sums;
      const auto sum = underMask.slide();
      if (y < reach.bottom) sum.moveOn(n);
      else steps.writeMeans(dst.row(y - reach.bottom), n, sum, nullptr, mask);
    }
  }

  // For floats, whose rows are only added: in blocks as high as the mask, as the pixels of a row are. Also for masks so
  // large that an int32_t does not hold the sum of their integers.
  [[gnu::noinline]] void add(const Steps<double>& steps) {
    const size_t n = length(), pitch = padded(n, 2);
    const int32_t height = mask.height;
    if (height == 1) {
      // There is memory for the sums of half a row.
      const int32_t half = (roi.width + 1) / 2;
      double* const sums = memory.take<double>(padded(half * channels, 2), 16);
      for (int32_t y = 0; y < roi.height; ++y) {
        for (int32_t x = 0; x < roi.width; x += half) {
          const int32_t count = std::min(half, roi.width - x);
          uint8_t* const to = dst.row(y) + x * pixelSize;
          sumRow(steps, y, x, count, sums);
          steps.writeMeans(to, count * channels, FewRows<double, Plus, 1>{{sums}}, sums, mask);
        }
      }
      return;
    }

    CombinedRows<double, Plus> underMask(memory, pitch, height);
    const double* previous = nullptr;
    for (int32_t i = 0; i < roi.height + height - 1; ++i) {
      double* const sums = underMask.entering();
      enterRow(steps, i - reach.top, previous, sums);
      previous = sums;
      if (!underMask.isFull()) continue;
      steps.writeMeans(dst.row(i - (height - 1)), n, underMask.rows(), underMask.oldest(), mask);
    }
  }
};

// The smallest types that hold the sums of a row's windows, and those over the mask's height.
enum class SumTypes { both16Bits, height32Bits, both32Bits, doubles };

SumTypes sumTypesFor(VekElementType type, VekImageSize mask) {
  const int64_t area = areaOf(mask);
  if (type == vekElement8u) {
    if (area < 256) return SumTypes::both16Bits;
    // The change from one row to another must fit, with its sign.
    if (area <= INT32_MAX / 255) return mask.width <= 128 ? SumTypes::height32Bits : SumTypes::both32Bits;
  } else if (type != vekElement32f && area <= 65535) {
    return SumTypes::both32Bits;
  }
  return SumTypes::doubles;
}

template <class Layout, class T>
void filterBox(Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask, const Border& border,
               WorkBuffer memory) {
  if (mask.width == 1 && mask.height == 1) return mapImage<Layout>(Unchanged(), roi, dst, src);

  // First comes the row of the image, with room for a pixel before it, then all sums.
  constexpr size_t pixelSize = Layout::channels * sizeof(T);
  std::fill_n(memory.take<uint8_t>(16, 16), 16, 0);
  const Reach reach = reachOf(mask);
  const Image<const uint8_t> bytes = asImageOf<uint8_t>(src);
  const BorderedRows<uint8_t> rows(bytes, roi, pixelSize, reach, border, memory, 1);
  Box box = {bytes, asImageOf<uint8_t>(dst), roi, mask, pixelSize, Layout::channels, reach, rows, memory};

  using Mean = BoxMean<T, boxRoundingOf<Layout, T>()>;
  const SumTypes types = sumTypesFor(elementType<T>, mask);
  if constexpr (sizeof(T) == 1) {
    if (types == SumTypes::both16Bits) {
      const bool toNearest = (getMxcsr() & roundingBits) == roundToNearest;
      if (toNearest && OddBoxMean8u::divides(mask.width * mask.height))
        return box.slide(stepsFor<Layout, T, OddBoxMean8u, uint16_t>());
      return box.slide(stepsFor<Layout, T, Mean, uint16_t>());
    }
    if (types == SumTypes::height32Bits) return box.slide(stepsFor<Layout, T, Mean, uint16_t, int32_t>());
    if (types == SumTypes::both32Bits) return box.slide(stepsFor<Layout, T, Mean, int32_t>());
  } else if constexpr (sizeof(T) == 2) {
    if (types == SumTypes::both32Bits) {
      if (areaOf(mask) <= INT32_MAX / 65535) return box.slide(stepsFor<Layout, T, Mean, int32_t>());
      // Twice as many pixels have room where the sign is one bit of the sum, or there is none.
      constexpr bool hasSign = std::is_signed_v<T> && boxRoundingOf<Layout, T>() != BoxRounding::halvesUp;
      using Sum = std::conditional_t<hasSign, int32_t, uint32_t>;
      return box.slide(stepsFor<Layout, T, Mean, Sum>());
    }
  }
  // Means of numbers raise nothing, but whole registers reach beyond the row, where there may be none.
  const HiddenExceptions hidden;
  box.add(stepsFor<Layout, T, Mean, double>());
}

// --- Work buffer ------------------------------------------------------------------------------------------------

// A row of the image with its border, and those of sums under the mask: SlidingRows or CombinedRows.
double usedSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const SumTypes types = sumTypesFor(type, mask);
  const int ofWindow = types == SumTypes::doubles ? 8 : types == SumTypes::both32Bits ? 4 : 2;
  const double row = padded((double)roi.width * channels, mostTotals), places = mask.height + 1.0;
  return ((double)roi.width + mask.width) * channels * elementSize(type) + row * (places * ofWindow + 4) + 64;
}

// In double precision, where no product overflows.
WorkSize workBufferSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const Reach reach = reachOf(mask);
  const double width = roi.width, height = roi.height, maskWidth = mask.width, maskHeight = mask.height;
  const double allColumns = width + maskWidth - 1, allRows = height + maskHeight - 1;
  const bool small = width < 2 * maskWidth || height < 2 * maskHeight;

  const double bands = 8 * channels * (allRows * (maskWidth - 1 + reach.right) +
                                       allColumns * (maskHeight - 1 + reach.bottom));
  double columnSums = (channels == 1 ? 4 : 16) * (width + maskWidth + 3);
  if (elementSize(type) == 2 && channels == 1) {
    columnSums = 8 * (width + maskWidth) + 152;
    if (mask.width == 3 && mask.height == 3) columnSums = 2 * padded(4 * width, 32) + 64;
    if (mask.width == 5 && mask.height == 5) columnSums = 4 * padded(4 * width, 32) + 64;
  }
  double rows = (reach.top + 1.0) * padded(width * channels * elementSize(type), 32) + 64;
  double rowPointers = 4 * (reach.top + 1.0);
  if (small) {
    rows = std::max(rows, channels * allColumns * allRows * elementSize(type));
  } else if (type == vekElement32f && channels == 1) {
    rows = 4 * std::ceil(width / 4) * 4 * maskHeight + 64;
    rowPointers = 0;
  }
  return {bands + columnSums + rows + rowPointers, usedSize(roi, mask, type, channels)};
}

// --- Checks -----------------------------------------------------------------------------------------------------

// The sides that the mask does not reach.
int32_t sidesWithoutBorder(VekImageSize mask) {
  const Reach reach = reachOf(mask);
  return (reach.top ? 0 : vekBorderTopFromMemory) | (reach.bottom ? 0 : vekBorderBottomFromMemory) |
         (reach.left ? 0 : vekBorderLeftFromMemory) | (reach.right ? 0 : vekBorderRightFromMemory);
}

// What is filtered where some sides have no pixels: the middle, and the sides before the first of these. They come in
// the order of their flags, which is top, bottom, left, right.
VekImageRect partBefore(int32_t missing, VekImageSize roi, VekImageSize mask) {
  const Reach reach = reachOf(mask);
  missing |= -missing;  // also all behind the first
  const int32_t left = missing & vekBorderLeftFromMemory ? reach.left : 0;
  const int32_t top = missing & vekBorderTopFromMemory ? reach.top : 0;
  const int32_t right = missing & vekBorderRightFromMemory ? reach.right : 0;
  const int32_t bottom = missing & vekBorderBottomFromMemory ? reach.bottom : 0;
  return {left, top, roi.width - left - right, roi.height - top - bottom};
}

template <class Layout, class T>
VekStatus filterBoxBorder(Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask, VekBorderMode mode,
                          const T* value, void* workBuffer) {
  const int32_t kind = Border(mode).kind();
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .strides(src.stride, dst.stride)
                        .size(roi)
                        .require(mask.width >= 1 && mask.height >= 1, vekStatusInvalidMask)
                        .require(kind != vekBorderConstant || value != nullptr, vekStatusNullPointer))
    return check;

  const bool inPlace = src.data == dst.data;
  const bool small = roi.width <= mask.width || roi.height <= mask.height;
  int32_t inMemory = mode & Border::allSides, missing = 0;
  if (kind != vekBorderConstant && kind != vekBorderReplicate) {
    // A mode that makes no pixels will do where all are in memory. What passes for that differs by size and type.
    const bool isEnough = !small || inMemory == 0 || std::is_same_v<T, float>;
    if (kind == vekBorderFromMemory && isEnough) inMemory = Border::allSides;
    if (Layout::channels == 1 && sizeof(T) > 1 && !small && !inPlace) inMemory |= sidesWithoutBorder(mask);
    missing = Border::allSides & ~inMemory;
    if (missing != 0 && (small || inPlace)) return vekStatusBadBorderType;
    inMemory = Border::allSides;
  }
  if (inPlace) src.stride = dst.stride;  // callers know that it holds for both
  const VekImageRect part = partBefore(missing, roi, mask);
  filterBox<Layout>(src.from(part.x, part.y, Layout::channels), dst.from(part.x, part.y, Layout::channels),
                    {part.width, part.height}, mask, borderOf<Layout>(kind | inMemory, value),
                    WorkBuffer(workBuffer, workBufferSize(roi, mask, elementType<T>, Layout::channels).taken()));
  return missing != 0 ? vekStatusBadBorderType : vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterBoxBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                            int32_t channelCount, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(maskSize.width >= 1 && maskSize.height >= 1, vekStatusInvalidMask)
                        .require(isUsualElement(elementType), vekStatusUnsupportedDataType)
                        .channels(channelCount, 1, 3, 4))
    return check;
  return report(workBufferSize(roi, maskSize, elementType, channelCount).known, bufferSize);  // however large it is
}

#define FILTER_BOX_BORDER(type, layout)                                                                          \
  VEK_EXPORT vekiFilterBoxBorder_##type##_##layout##R(                                                           \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImageSize roi,      \
      VekImageSize maskSize, VekBorderMode borderMode, const Element##type* borderValue, uint8_t* workBuffer) {  \
    return filterBoxBorder<layout, Element##type>({src, srcStride}, {dst, dstStride}, roi, maskSize, borderMode, \
                                                  borderValue, workBuffer);                                      \
  }
VEK_LAYOUTS(FILTER_BOX_BORDER, 8u)
VEK_LAYOUTS(FILTER_BOX_BORDER, 16u)
VEK_LAYOUTS(FILTER_BOX_BORDER, 16s)
VEK_LAYOUTS(FILTER_BOX_BORDER, 32f)
