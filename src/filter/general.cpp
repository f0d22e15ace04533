// The general filter. Images of floats are summed where they lie, or in copies of rows with borders. Of integers, each
// row is brought into the form that is summed once, for all windows that it is under.
#include <algorithm>
#include <limits>
#include <type_traits>

#include "convert/convert.h"
#include "filter/general_kernel.h"
#include "filter/general_sums.h"
#include "frame/bordered_rows.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "frame/shift_right.h"
#include "vek/generalfilter.h"

namespace vek {

namespace {

template <class T>
constexpr VekElementType typeOf() {
  if (std::is_same_v<T, float>) return vekElement32f;
  return sizeof(T) == 1 ? vekElement8u : std::is_signed_v<T> ? vekElement16s : vekElement16u;
}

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

template <class D, class Sum>
void divide(const GeneralKernel& kernel, bool fast, const Sum* sums, D* dst, size_t n) {
  const auto run = [=](auto quotient) { mapRow<C1, 16>(quotient, dst, n, RowSource<Sum>{sums}); };
  if constexpr (std::is_same_v<Sum, int32_t>) {
    if (kernel.shift > 0) return run(ShiftRight<int32_t, D>(kernel.shift, kernel.rounding));
    if (kernel.shift == 0) return run([](auto sum) { return saturateTo<D>(sum); });
  }
  if (fast) run(FastQuotient<D>{kernel.reciprocal});
  else if (kernel.rounding == vekRoundHalfAway) run(ExactQuotient<D, true>{(double)kernel.divisor});
  else run(ExactQuotient<D, false>{(double)kernel.divisor});
}

void toPixels(const float* sums, uint8_t* dst, size_t n, VekRounding rounding) {
  convertVec32fTo8u(sums, dst, (int32_t)n, rounding, 0);
}
void toPixels(const float* sums, uint16_t* dst, size_t n, VekRounding rounding) {
  convertVec32fTo16u(sums, dst, (int32_t)n, rounding, 0);
}
void toPixels(const float* sums, int16_t* dst, size_t n, VekRounding rounding) {
  convertVec32fTo16s(sums, dst, (int32_t)n, rounding, 0);
}

// --- Where a pixel lies -----------------------------------------------------------------------------------------

// The rows and columns whose windows reach beyond an edge are parts of their own. These decide which quotients are fast
// and in which rows of floats the additions have another order.
struct Range {
  int32_t first, end;
  int32_t size() const { return end - first; }
};

class ImageParts {
 public:
  ImageParts(VekImageSize roi, VekImageSize kernel, const Border& border) : roi_(roi), reach_(reachOf(kernel)) {
    isWhole_ = border.kind() == vekBorderFromMemory || roi.height < kernel.height - 1;
    hasColumns_ = !isWhole_ && roi.width > kernel.width;
  }

  Range rowsAround(int32_t y) const {
    const int32_t top = reach_.top, bottom = roi_.height - reach_.bottom;
    if (isWhole_) return {0, roi_.height};
    return y < top ? Range{0, top} : y < bottom ? Range{top, bottom} : Range{bottom, roi_.height};
  }
  Range columnsAround(int32_t x, int32_t y) const {
    const int32_t left = reach_.left, right = roi_.width - reach_.right;
    if (!hasColumns_ || y < reach_.top || y >= roi_.height - reach_.bottom) return {0, roi_.width};
    return x < left ? Range{0, left} : x < right ? Range{left, right} : Range{right, roi_.width};
  }

 private:
  VekImageSize roi_;
  Reach reach_;
  bool isWhole_, hasColumns_;
};

// --- Rows of the source -----------------------------------------------------------------------------------------

// From the first pixel under the first window on. Where all borders are in memory, so are the rows.
template <class T>
class SourceRows {
 public:
  SourceRows(Image<const T> src, VekImageSize roi, int channels, Reach reach, Border border, WorkBuffer memory,
             int32_t kept, Columns columns)
      : src_{src.data + (ptrdiff_t)columns.first * channels, src.stride}, isInMemory_(border.isInMemory()),
        left_(reach.left * channels), rows_(src, roi, channels, reach, border, memory, kept, columns) {}

  const T* operator[](int32_t y) { return (isInMemory_ ? src_.row(y) : rows_[y]) - left_; }

 private:
  Image<const T> src_;
  bool isInMemory_;
  ptrdiff_t left_;
  BorderedRows<T> rows_;
};

// --- Filters ----------------------------------------------------------------------------------------------------

template <class Layout, class T>
class IntegerFilter {
 public:
  IntegerFilter(const GeneralKernel& kernel, Image<const T> src, Image<T> dst, VekImageSize roi, Border border,
                void* workBuffer)
      : kernel_(kernel), src_(src), dst_(dst), roi_(roi), border_(border), reach_(reachOf(kernel.size)),
        parts_(roi, kernel.size, border), memory_(alignUp<uint8_t>(workBuffer, 64)),
        sums_(kernel.type == typeOf<T>() ? kernel.sums : GeneralKernel::floats) {
    if (sizeof(T) == 2) byTrees_ = !(kernel.magnitude <= (std::is_signed_v<T> ? 32767 * 65536.0f : 65535.0f));
  }

  [[gnu::noinline]] void run() {
    const int32_t count = columnsAtOnce();
    for (int32_t x = 0; x < roi_.width; x += count) runColumns({x, std::min(count, roi_.width - x)});
  }

 private:
  static constexpr int32_t channels = Layout::channels;
  static constexpr size_t margin = 64;   // bytes behind a row that are read with it
  static constexpr size_t piece = 1024;  // sums at once: as many as whole registers hold

  size_t elementSize() const { return sums_ <= GeneralKernel::signedBytes ? 2 : 4; }

  // The memory may not hold whole rows; and those under a window are best in the first cache.
  int32_t columnsAtOnce() const {
    const int32_t height = kernel_.size.height;
    const int64_t size =
        generalFilterSize(kernel_.size, roi_, typeOf<T>(), kernel_.coefficients, channels).work - 63;
    const int64_t ofColumn = channels * (elementSize() * height + 2 * sizeof(T)), ofRowEnds = height * (margin + 15);
    const int64_t held = (size - ofRowEnds) / ofColumn - (kernel_.size.width - 1);
    const int64_t cached = std::max<int64_t>(32768 / (channels * elementSize() * height), 16 * kernel_.size.width);
    return (int32_t)std::clamp<int64_t>(std::min(held, cached), 1, roi_.width);
  }

  void runColumns(Columns columns) {
    const size_t n = ((size_t)columns.count + kernel_.size.width - 1) * channels;
    const size_t pitch = padded(n * elementSize() + margin, 16), size = pitch * kernel_.size.height;
    uint8_t *const ring = memory_, *const end = ring + size;
    SourceRows<T> rows(src_, roi_, channels, reach_, border_, WorkBuffer(end), 2, columns);
    const T* above = nullptr;
    uint8_t* place = ring;
    for (int32_t y = -reach_.top; y < roi_.height + reach_.bottom; ++y) {
      const T* const row = rows[y];
      toForm(above == nullptr ? row : above, row, place, n);
      above = row;
      place = place + pitch == end ? ring : place + pitch;
      // The oldest row is the window's first.
      if (y >= reach_.bottom)
        writeRow(y - reach_.bottom, columns, {place, (ptrdiff_t)pitch, reinterpret_cast<uintptr_t>(end), size});
    }
  }

  void toForm(const T* above, const T* row, void* to, size_t n) const {
    if (sums_ == GeneralKernel::floats) return RowForms<T>::toFloats(row, to, n);
    if constexpr (sizeof(T) == 1)
      if (sums_ <= GeneralKernel::signedBytes) return RowForms<T>::toBytes(above, row, to, n);
    RowForms<T>::toWords(above, row, to, n);
  }

  void writeRow(int32_t y, Columns columns, const KernelRows& rows) const {
    const int32_t end = columns.first + columns.count;
    if (!kernel_.hasFastQuotient) return writePart(y, columns.first, columns.first, end, rows, false);
    for (int32_t x = columns.first; x < end;) {
      const Range part = parts_.columnsAround(x, y);
      const int32_t partEnd = std::min(part.end, end);
      writePart(y, columns.first, x, partEnd, rows, isLong(part.size()));
      x = partEnd;
    }
  }

  // Whether so many pixels in a row get the fast quotient.
  bool isLong(int32_t width) const {
    if (sizeof(T) == 2) return channels == 1 && width >= 16;
    if (channels == 1) return width >= 16;
    return width >= (kernel_.size.width > 1 ? 5 : channels == 3 ? 6 : 4);
  }

  // Pixels x to end of row y, whose windows begin in column `first`.
  void writePart(int32_t y, int32_t first, int32_t x, int32_t end, const KernelRows& rows, bool fast) const {
    T* const to = dst_.row(y) + (size_t)x * channels;
    const size_t start = (size_t)(x - first) * channels, length = (size_t)(end - x) * channels;
    const Range around = parts_.rowsAround(y);
    const AdditionOrder order(kernel_, byTrees_, y - around.first, around.size());
    if constexpr (std::is_same_v<T, uint8_t>)
      if (sums_ <= GeneralKernel::signedBytes && kernel_.shift >= 0 && kernel_.shift <= 8)
        return filterBytes(kernel_, rows, channels, start, length, to);
    for (size_t i = 0; i < length; i += piece) {
      const size_t n = std::min(piece, length - i);
      switch (sums_) {
        case GeneralKernel::floats:
          writeSums<float>(to + i, n, fast, [&](float* sums) {
            sumFloats(kernel_, rows, channels, order, start + i, n, sums);
          });
          break;
        case GeneralKernel::bytes:
        case GeneralKernel::signedBytes:
          writeSums<int32_t>(to + i, n, fast, [&](int32_t* sums) {
            sumBytes(kernel_, rows, channels, start + i, n, sums);
          });
          break;
        case GeneralKernel::words:
          writeSums<int32_t>(to + i, n, fast, [&](int32_t* sums) {
            sumWords(kernel_, rows, channels, start + i, n, sums);
          });
          break;
        case GeneralKernel::doubles:
          writeSums<double>(to + i, n, fast, [&](double* sums) {
            sumDoubles(kernel_, rows, channels, start + i, n, sums);
          });
      }
    }
  }

  template <class Sum>
  void writeSums(T* to, size_t n, bool fast, auto sum) const {
    alignas(16) Sum sums[piece];
    sum(sums);
    if constexpr (std::is_same_v<Sum, float>) toPixels(sums, to, n, kernel_.rounding);
    else divide(kernel_, fast, sums, to, n);
  }

  const GeneralKernel& kernel_;
  Image<const T> src_;
  Image<T> dst_;
  VekImageSize roi_;
  Border border_;
  Reach reach_;
  ImageParts parts_;
  uint8_t* memory_;
  GeneralKernel::Sums sums_;
  bool byTrees_ = false;
};

// An image with all borders in memory.
template <class Layout>
void filterInMemory(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi) {
  const Reach reach = reachOf(kernel.size);
  for (int32_t y = 0; y < roi.height; ++y) {
    const float* const first = src.row(y - reach.top) - reach.left * Layout::channels;
    sumImageFloats<Layout::channels>(kernel, {reinterpret_cast<const uint8_t*>(first), src.stride},
                                     (size_t)roi.width * Layout::channels, dst.row(y));
  }
}

// An image by copies of its rows.
template <class Layout>
void filterCopies(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, void* workBuffer) {
  constexpr int32_t channels = Layout::channels;
  const Reach reach = reachOf(kernel.size);
  WorkBuffer buffer(workBuffer);
  uint8_t* const memory = buffer.take<uint8_t>(0, 64);
  const size_t pitch = ((size_t)roi.width + kernel.size.width - 1) * channels * sizeof(float);
  const size_t size = pitch * kernel.size.height;
  BorderedRows<float> rows(src, roi, channels, reach, border, buffer, kernel.size.height);
  for (int32_t y = 0; y < roi.height; ++y) {
    rows[y + reach.bottom];
    const float* const first = rows[y - reach.top] - reach.left * channels;
    sumImageFloats<channels>(kernel, {reinterpret_cast<const uint8_t*>(first), (ptrdiff_t)pitch,
                                      reinterpret_cast<uintptr_t>(memory + size), size},
                             (size_t)roi.width * channels, dst.row(y));
  }
}

// Pixels whose windows reach beyond an edge are parts of their own: images with some of their borders in memory.
template <class Layout>
void filterFloats(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, void* workBuffer) {
  const Reach reach = reachOf(kernel.size);
  if (border.isInMemory()) return filterInMemory<Layout>(kernel, src, dst, roi);
  if (roi.width < kernel.size.width || roi.height < kernel.size.height)
    return filterCopies<Layout>(kernel, src, dst, roi, border, workBuffer);
  const int32_t bottom = roi.height - reach.bottom, right = roi.width - reach.right;
  const Range rows[] = {{0, reach.top}, {reach.top, bottom}, {bottom, roi.height}};
  const Range columns[] = {{0, reach.left}, {reach.left, right}, {right, roi.width}};
  for (const Range& y : rows)
    for (const Range& x : columns) {
      if (x.size() == 0 || y.size() == 0) continue;
      const Border around = border.with((y.first >= reach.top ? vekBorderTopFromMemory : 0) |
                                        (y.end + reach.bottom <= roi.height ? vekBorderBottomFromMemory : 0) |
                                        (x.first >= reach.left ? vekBorderLeftFromMemory : 0) |
                                        (x.end + reach.right <= roi.width ? vekBorderRightFromMemory : 0));
      const ptrdiff_t start = (ptrdiff_t)x.first * Layout::channels;
      filterFloats<Layout>(kernel, {src.row(y.first) + start, src.stride}, {dst.row(y.first) + start, dst.stride},
                           {x.size(), y.size()}, around, workBuffer);
    }
}

// Quotients of integers are rounded in the control register's mode, which is the kernel's then.
uint32_t modeFor(const GeneralKernel& kernel) {
  if (kernel.coefficients == vekElement32f) return getMxcsr() & roundingBits;
  return kernel.rounding == vekRoundNearestEven ? roundToNearest : roundTowardZero;
}

}  // namespace

template <class Layout, class T>
void filterGeneral(const GeneralKernel& kernel, Image<const T> src, Image<T> dst, VekImageSize roi, Border border,
                   void* workBuffer) {
  if constexpr (std::is_same_v<T, float>) {
    filterFloats<Layout>(kernel, src, dst, roi, border, workBuffer);
  } else {
    const FpScope scope(modeFor(kernel) | exceptionMasks, roundingBits | exceptionMasks);
    IntegerFilter<Layout, T>(kernel, src, dst, roi, border, workBuffer).run();
  }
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
                    (kernel->coefficients == vekElement32f || kernel->type == typeOf<T>());
  if (!fits) return vekStatusSpecMismatch;
  filterGeneral<Layout>(*kernel, src, dst, roi, borderOf<Layout>(mode, value), workBuffer);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define FILTER_BORDER(type, layout)                                                                                   \
  template void vek::filterGeneral<layout>(const GeneralKernel&, Image<const Pixel##type>, Image<Pixel##type>,        \
                                           VekImageSize, Border, void*);                                              \
  VEK_EXPORT vekiFilterBorder_##type##_##layout##R(                                                                   \
      const Pixel##type* src, int32_t srcStride, Pixel##type* dst, int32_t dstStride, VekImageSize roi,               \
      VekBorderMode borderMode, const Pixel##type* borderValue, const VekFilterBorderSpec* spec,                      \
      uint8_t* workBuffer) {                                                                                          \
    return filterBorder<layout, Pixel##type>({src, srcStride}, {dst, dstStride}, roi, borderMode, borderValue, spec,  \
                                             workBuffer);                                                             \
  }
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 8u)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 16u)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 16s)
VEK_OPAQUE_LAYOUTS(FILTER_BORDER, 32f)
