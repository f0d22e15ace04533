// The general filter, but for images of floats (general_floats.cpp) and for a few coefficients (general_few.cpp). Each
// row of integers is brought into the form that is summed once, for all windows that it is under.
//
// Fixed for callers: the sizes they are told (general_kernel.cpp), the order in which floats are added (general_sums.h)
// and which quotients go by way of the divisor's reciprocal (isFast). These and the order depend on where in the image
// a pixel lies, see ImageParts.
#include <algorithm>
#include <limits>
#include <type_traits>

#include "convert/convert.h"
#include "filter/general_few.h"
#include "filter/general_floats.h"
#include "filter/general_kernel.h"
#include "filter/general_sums.h"
#include "frame/accurate_sums.h"
#include "frame/bordered_rows.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "frame/shift_right.h"
#include "vek/generalfilter.h"

namespace vek {

namespace {

// --- From sums to pixels ----------------------------------------------------------------------------------------

// All quotients are rounded in the mode of the control register.
template <class D>
struct FastQuotient {
  float reciprocal;
  VEK_INLINE auto operator()(auto sum) const { return saturateTo<D>(toFloat(sum) * reciprocal); }
};

template <class D, bool HalfAway>
struct ExactQuotient {
  double divisor;

  template <class Sum, int N>
  VEK_INLINE auto operator()(const Lanes<Sum, N>& sum) const {
    Lanes<double, N> quotient;
    if constexpr (std::is_same_v<Sum, double>) quotient = sum / divisor;
    else quotient = toDouble(sum) / divisor;
    if constexpr (HalfAway) quotient += (quotient & -0.0) | broadcast<N>(0.5);
    using Limits = std::numeric_limits<D>;
    return saturateTo<D>(roundToInt(max(min(quotient, (double)Limits::max()), (double)Limits::min())));
  }
};

template <class T, class Sum>
void toPixels(const GeneralKernel& kernel, bool fast, const Sum* sums, T* dst, size_t n) {
  const auto run = [=](auto quotient) { mapRow<C1, 16>(quotient, dst, n, RowSource<Sum>{sums}); };
  if constexpr (std::is_same_v<Sum, int32_t>) {
    if (kernel.shift > 0) return run(ShiftRight<int32_t, T>(kernel.shift, kernel.rounding));
    if (kernel.shift == 0) return run([](auto sum) { return saturateTo<T>(sum); });
  }
  if (fast) run(FastQuotient<T>{kernel.reciprocal});
  else if (kernel.rounding == vekRoundHalfAway) run(ExactQuotient<T, true>{(double)kernel.divisor});
  else run(ExactQuotient<T, false>{(double)kernel.divisor});
}
template <class T>
void toPixels(const GeneralKernel& kernel, bool, const float* sums, T* dst, size_t n) {
  convertVec(sums, dst, (int32_t)n, kernel.rounding, 0);
}

// --- Where a pixel lies -----------------------------------------------------------------------------------------

// The rows and columns whose windows reach beyond an edge are parts of their own. These decide which quotients are fast
// and in which rows of floats the additions have another order.
class ImageParts {
 public:
  ImageParts(VekImageSize roi, const GeneralKernel& kernel, const Border& border)
      : roi_(roi), reach_(reachOf(kernel.size)) {
    isWhole_ = border.kind() == vekBorderFromMemory || roi.height < kernel.size.height - 1;
    hasColumns_ = !isWhole_ && roi.width > kernel.size.width && kernel.hasFastQuotient;
  }

  Span rowsWith(int32_t y) const {
    const int32_t top = reach_.top, bottom = roi_.height - reach_.bottom;
    if (isWhole_) return {0, roi_.height};
    return y < top ? Span{0, top} : y < bottom ? Span{top, bottom} : Span{bottom, roi_.height};
  }
  Span columnsWith(int32_t x, int32_t y) const {
    const int32_t left = reach_.left, right = roi_.width - reach_.right;
    if (!hasColumns_ || y < reach_.top || y >= roi_.height - reach_.bottom) return {0, roi_.width};
    return x < left ? Span{0, left} : x < right ? Span{left, right} : Span{right, roi_.width};
  }

 private:
  VekImageSize roi_;
  Reach reach_;
  bool isWhole_, hasColumns_;
};

// --- Images of integers -----------------------------------------------------------------------------------------

// Works through some columns at a time: each row of theirs is prepared once, into a ring of as many as the kernel has.
template <class Sums, class T>
class IntegerFilter {
 public:
  IntegerFilter(const GeneralKernel& kernel, int32_t channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                const Border& border, WorkBuffer work)
      : kernel_(kernel), channels_(channels), src_(src), dst_(dst), roi_(roi), border_(border),
        reach_(reachOf(kernel.size)), parts_(roi, kernel, border), work_(work), columnsAtOnce_(columnsAtOnce()) {}

  [[gnu::noinline]] void run() const {
    for (int32_t x = 0; x < roi_.width; x += columnsAtOnce_)
      filterColumns({x, x + std::min(columnsAtOnce_, roi_.width - x)});
  }

 private:
  using Element = typename Sums::Element;
  static constexpr size_t margin = 64;  // bytes behind a row that are read with it

  // The memory may not hold whole rows; and those under a window are best in the first caches.
  int32_t columnsAtOnce() const {
    const int64_t width = kernel_.size.width, height = kernel_.size.height;
    const int64_t ofColumn = channels_ * (sizeof(Element) * height + 2 * sizeof(T)), ofRowEnds = height * (margin + 15);
    const int64_t held = ((int64_t)work_.size() - ofRowEnds) / ofColumn - (width - 1);
    const int64_t cached = std::max<int64_t>(65536 / (channels_ * sizeof(Element) * height), 16 * width);
    return (int32_t)std::clamp<int64_t>(std::min(held, cached), 1, roi_.width);
  }

  void filterColumns(Span columns) const {
    const size_t n = ((size_t)columns.size() + kernel_.size.width - 1) * channels_;
    const size_t pitch = padded(n * sizeof(Element) + margin, 16), size = pitch * kernel_.size.height;
    WorkBuffer work = work_;
    uint8_t *const ring = work.take<uint8_t>(size), *const end = ring + size;
    BorderedRows<T> copies(src_, roi_, channels_, reach_, border_, work, 2, columns);
    const KernelRows rows = {(ptrdiff_t)pitch, reinterpret_cast<uintptr_t>(end), size};
    const T* above = nullptr;
    uint8_t* place = ring;
    for (int32_t y = -reach_.top; y < roi_.height + reach_.bottom; ++y) {
      const T* const middle = border_.isInMemory() ? src_.row(y) + (ptrdiff_t)columns.first * channels_ : copies[y];
      const T* const row = middle - reach_.left * channels_;
      mapRow<C1, 16>([](const auto& above, const auto& x) { return Sums::element(above, x); },
                     reinterpret_cast<Element*>(place), n, RowSource<T>{above == nullptr ? row : above},
                     RowSource<T>{row});
      above = row;
      place = place + pitch == end ? ring : place + pitch;
      // The oldest row is the window's first.
      if (y >= reach_.bottom) filterRow(y - reach_.bottom, columns, rows, place);
    }
  }

  void filterRow(int32_t y, Span columns, const KernelRows& rows, const uint8_t* first) const {
    const Span rowsOfPart = parts_.rowsWith(y);
    for (int32_t x = columns.first; x < columns.end;) {
      const Span part = parts_.columnsWith(x, y);
      const int32_t count = std::min(part.end, columns.end) - x;
      KernelWindows windows = {kernel_, rows, first, channels_, y - rowsOfPart.first, rowsOfPart.size()};
      filterWindows(windows, isFast(part.size()), (size_t)count * channels_, dst_.row(y) + (size_t)x * channels_);
      first += (size_t)count * channels_ * sizeof(Element);
      x += count;
    }
  }

  // Whether so many pixels in a row get the fast quotient.
  bool isFast(int32_t width) const {
    if (!kernel_.hasFastQuotient) return false;
    if (sizeof(T) == 2) return channels_ == 1 && width >= 16;
    if (channels_ == 1) return width >= 16;
    return width >= (kernel_.size.width > 1 ? 5 : channels_ == 3 ? 6 : 4);
  }

  void filterWindows(KernelWindows& windows, bool fast, size_t n, T* dst) const {
    if constexpr (Sums::sampleSize == 1)
      if (kernel_.shift >= 0 && kernel_.shift <= 8) return Sums::filter(windows, n, dst);
    for (size_t i = 0; i < n; i += windowsAtOnce, windows.first += windowsAtOnce * sizeof(Element)) {
      alignas(16) typename Sums::Sum sums[windowsAtOnce];
      const size_t count = std::min(windowsAtOnce, n - i);
      Sums::sum(windows, count, sums);
      toPixels(kernel_, fast, sums, dst + i, count);
    }
  }

  const GeneralKernel& kernel_;
  int32_t channels_;
  Image<const T> src_;
  Image<T> dst_;
  VekImageSize roi_;
  Border border_;
  Reach reach_;
  ImageParts parts_;
  WorkBuffer work_;
  int32_t columnsAtOnce_;
};

template <class T>
void filterIntegers(const GeneralKernel& kernel, int32_t channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                    Border border, WorkBuffer work) {
  const bool inIntegers = kernel.type == elementType<T> && kernel.sums != GeneralKernel::inFloats;
  // Quotients of integers are rounded in the control register's mode, which is the kernel's then.
  const HiddenExceptions scope(inIntegers ? modeFor(kernel.rounding) : getMxcsr() & roundingBits);
  const auto filterBy = [&]<class Sums>(Sums) {
    if constexpr ((int32_t)sizeof(T) > Sums::sampleSize) return;
    else if constexpr (requires { Sums::mostCoefficients; })
      filterByFew<typename Sums::Lane>(kernel, channels, src, dst, roi, border, work);
    else IntegerFilter<Sums, T>(kernel, channels, src, dst, roi, border, work).run();
  };
  if (inIntegers) return IntegerSums::visit(kernel.sums, filterBy);
  if constexpr (sizeof(T) == 2) {
    const bool isLarge = !(kernel.sumOfMagnitudes <= (std::is_signed_v<T> ? 32767 * 65536.0f : 65535.0f));
    if (isLarge && areaOf(kernel.size) <= mostAdditions)
      return channels == 1 ? filterBy(TreeSums<8>()) : filterBy(TreeSums<4>());
  }
  filterBy(FloatSums());
}

}  // namespace

template <class Layout, class T>
void filterGeneral(const GeneralKernel& kernel, Image<const T> src, Image<T> dst, VekImageSize roi, Border border,
                   void* workBuffer) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  // Who filters floats may have asked for integers as coefficients, for which less is told.
  const VekElementType coefficients = isFloat ? vekElement16s : kernel.coefficients;
  const ToldSize told =
      generalFilterSize(kernel.size, roi, elementType<T>, coefficients, Layout::channels).workSize().told();
  const WorkBuffer work(alignUp<void>(workBuffer, 64), workBuffer == nullptr ? 0 : told.bytes - 63);
  if constexpr (isFloat) filterFloats<Layout>(kernel, src, dst, roi, border, work);
  else filterIntegers(kernel, Layout::channels, src, dst, roi, border, work);
}

// --- Checks -----------------------------------------------------------------------------------------------------

namespace {

template <class Layout, class T>
VekStatus filterBorder(Image<const T> src, Image<T> dst, VekImageSize roi, VekBorderMode mode, const T* value,
                       const VekFilterBorderSpec* spec, void* workBuffer) {
  const auto* const kernel = alignUp<const GeneralKernel>(spec, 64);
  if (Check check = Check()
                        .pointers(src.data, dst.data, value, spec, workBuffer)
                        .size(roi)
                        .strides(src.stride)
                        .require(dst.stride >= (int64_t)roi.width * Layout::channels * (int64_t)sizeof(T),
                                 vekStatusInvalidStep)
                        .require(isUsualBorder(mode), vekStatusBadBorderType))
    return check;
  const bool fits = kernel->tag == generalFilterTag &&
                    (kernel->coefficients == vekElement32f || kernel->type == elementType<T>);
  if (!fits) return vekStatusSpecMismatch;
  filterGeneral<Layout>(*kernel, src, dst, roi, borderOf<Layout>(mode, value), workBuffer);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define FILTER_BORDER(type, layout)                                                                                    \
  template void vek::filterGeneral<layout>(const GeneralKernel&, Image<const Element##type>, Image<Element##type>,     \
                                           VekImageSize, Border, void*);                                               \
  VEK_EXPORT vekiFilterBorder_##type##_##layout##R(                                                                    \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImageSize roi,            \
      VekBorderMode borderMode, const Element##type* borderValue, const VekFilterBorderSpec* spec,                     \
      uint8_t* workBuffer) {                                                                                           \
    return filterBorder<layout, Element##type>({src, srcStride}, {dst, dstStride}, roi, borderMode, borderValue, spec, \
                                               workBuffer);                                                            \
  }
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 8u)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 16u)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 16s)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 32f)
