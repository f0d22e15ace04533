// Fourier transforms of images: rows, then columns; for the way from the packed spectrum, columns first. One engine
// serves the FFT and the DFT, which differ in the sizes that they accept and report.
#include "transform/fourier.h"

#include <bit>
#include <cmath>

#include "frame/exports.h"
#include "transform/packed_spectrum.h"

namespace vek {

namespace {

// 1 over the length where this direction divides by it.
float scaleOf(const FourierSpec& spec, bool inverse, const Axis& axis) {
  // Rows and columns each bring their own root, so an image of 8 x 4 is scaled by 1 / sqrt(8) * 1
  // / sqrt(4) = 1 / sqrt(32) in all.
  if (spec.scaling == vekScaleBothBySqrtN) return (float)(1 / std::sqrt((double)axis.length()));
  // With vekScaleNone neither comparison holds and the factor is 1, as it is for the direction
  // that a one-sided scaling leaves alone.
  return spec.scaling == (inverse ? vekScaleInverseByN : vekScaleForwardByN) ? 1.0f / (float)axis.length() : 1.0f;
}

// The axes of a real transform. The height appears twice because a packed spectrum has columns of
// real values as well as columns of complex ones, and each kind has its own table in the spec.
struct RealAxes {
  Axis rows, columns, realColumns;

  explicit RealAxes(const FourierSpec& spec)
      : rows(AxisKind::real, spec.width, spec.rows.in(spec)),
        columns(AxisKind::complex, spec.height, spec.columns.in(spec)),
        realColumns(AxisKind::real, spec.height, spec.realColumns.in(spec)) {}
};

// The columns of packed spectra: those of frequency 0 and of the highest are real, the others in pairs.
template <class Layout, bool inverse>
void transformColumns(const RealAxes& axes, Image<const float> src, Image<float> dst, float factor, float* work,
                      uint32_t workSize) {
  // A width of 8 has real frequencies 0 and 4 and complex ones 1 to 3, so columns 0 and 7 are real
  // and the three pairs between them start at column 1.
  const int32_t width = axes.rows.length();
  // Both memories lie over the same work buffer. That works because the real columns are finished
  // before the complex ones begin.
  SequenceMemory realMemory(axes.realColumns, work, workSize), memory(axes.columns, work, workSize);
  forRealColumns<Layout>(axes.realColumns, src, dst, endsInReal(width) ? 2 : 1, width - 1, realMemory,
                         [&](const auto& in, const auto& out) {
                           // Only the call for this direction is instantiated with the types of
                           // `in` and `out`. The function below gets plain images in both
                           // directions and can do with an ordinary condition.
                           if constexpr (inverse) axes.realColumns.inverseReal(in, out, factor, realMemory);
                           else axes.realColumns.forwardReal(in, out, factor, realMemory);
                         },
                         [&](Image<const float> in, Image<float> out, float* memory) {
                           if (inverse) axes.realColumns.inverseRealRows(in, out, 1, factor, memory);
                           else axes.realColumns.forwardRealRows(in, out, 1, factor, memory);
                         });
  // The pairs touch none of the real columns written above, so in place they still find their own
  // input.
  transformComplexColumns<Layout, inverse>(axes.columns, src, dst, 1, pairsOf(width), factor, memory);
}

}  // namespace

// The row pass goes from `from` to `to` and the column pass then works within `to`. Each pass
// applies the factor of its own axis.
template <bool inverse>
void transformComplex(const FourierSpec& spec, Image<const Vek32fc> from, Image<Vek32fc> to, void* workBuffer) {
  const auto src = asImageOf<float>(from);
  const auto dst = asImageOf<float>(to);
  // The caller's buffer may begin anywhere; it is used from its first multiple of 64 bytes on.
  float* const work = alignUp<float>(workBuffer, 64);
  const Axis rows(AxisKind::complex, spec.width, spec.rows.in(spec));
  const Axis columns(AxisKind::complex, spec.height, spec.columns.in(spec));
  const float factor = scaleOf(spec, inverse, rows);
  // The qualification is needed: the new variable is already in scope in its own initialiser and
  // would hide the function.
  const bool hasRows = vek::hasRows(spec.width, spec.height);
  if (hasRows) withRowMemory(rows, work, spec.workSize, [&](const SequenceMemory& memory) __attribute__((noinline)) {
    // An axis that takes rows gets several of them in one call of its plan. Otherwise they are
    // transformed one by one.
    if (rows.takesRows()) {
      forRows(src, dst, {0, spec.height}, memory.rows, [&](auto in, auto out, int count) {
        rows.plan().transformRows<inverse>(in, out, count, factor, memory);
      });
    } else {
      forRealRows<C1>(src, dst, {0, spec.height}, memory, [&](const auto& in, const auto& out) {
        rows.transformComplex<inverse>(in, out, factor, memory);
      });
    }
  });
  // A column of one value is its own transform, and its factor would be 1 under each scaling.
  if (spec.height == 1) return;
  const SequenceMemory memory(columns, work, spec.workSize);
  // If there was no row pass, dst holds nothing yet and the columns are read from src. The factors
  // multiply up: 1 / 8 from the rows and 1 / 4 from here make 1 / 32 for 8 x 4 values.
  transformComplexColumns<C1, inverse>(columns, hasRows ? dst : src, dst, 0, spec.width,
                                       scaleOf(spec, inverse, columns), memory);
}
// The body of the template is in this file alone, so users elsewhere link to these two instances.
template void transformComplex<false>(const FourierSpec&, Image<const Vek32fc>, Image<Vek32fc>, void*);
template void transformComplex<true>(const FourierSpec&, Image<const Vek32fc>, Image<Vek32fc>, void*);

namespace {

// The rows of real images, in one direction.
template <class Layout, bool inverse>
void transformRealRows(const FourierSpec& spec, const Axis& axis, Image<const float> src, Image<float> dst, Span rows,
                       float* work) {
  const float factor = scaleOf(spec, inverse, axis);
  withRowMemory(axis, work, spec.workSize, [&](const SequenceMemory& memory) __attribute__((noinline)) {
    // Only with a single channel are the values of a row next to each other, as the functions for
    // whole rows take them. Layouts of more channels go through accessors, one sequence at a time.
    if (Layout::channels == 1 && axis.takesRows()) {
      forRows(src, dst, rows, memory.rows, [&](auto in, auto out, int count) {
        if (inverse) axis.inverseRealRows(in, out, count, factor, memory);
        else axis.forwardRealRows(in, out, count, factor, memory);
      });
    } else {
      forRealRows<Layout>(src, dst, rows, memory, [&](const auto& in, const auto& out) {
        if constexpr (inverse) axis.inverseReal(in, out, factor, memory);
        else axis.forwardReal(in, out, factor, memory);
      });
    }
  });
}

}  // namespace

// Only the rows in dataRows are read from src; the others count as zeros. The row pass leaves
// packed rows in dst, and the column pass turns these into the packed spectrum in place.
template <class Layout>
void forwardReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, Span dataRows, void* workBuffer) {
  float* const work = alignUp<float>(workBuffer, 64);
  const RealAxes axes(spec);
  // When some rows are not data, the row pass runs even if the size alone would not ask for it:
  // the column pass needs an image in which the missing rows are zeros, and dst becomes that
  // image.
  if (hasRows(spec.width, spec.height) || dataRows.size() < spec.height) {
    transformRealRows<Layout, false>(spec, axes.rows, src, dst, dataRows, work);
    for (int32_t y = 0; y < spec.height; ++y) {
      // The transform of a row of zeros is zeros, so these rows are filled without being
      // transformed.
      if (dataRows.has(y)) continue;
      float* const row = dst.row(y);
      // Just the colours are cleared. A channel that the layout has beyond them keeps what dst
      // held.
      for (int32_t x = 0; x < spec.width; ++x)
        for (int c = 0; c < Layout::colours; ++c) storeOne(row + (size_t)x * Layout::channels + c, 0);
    }
    // From here on the input is what the row pass has left; the column pass would otherwise start
    // again from the untransformed image.
    src = dst;
  }
  if (spec.height == 1) return;

  transformColumns<Layout, false>(axes, src, dst, scaleOf(spec, false, axes.columns), work, spec.workSize);
}

// The steps of forwardReal in reverse. Once the columns are undone, each row is the packed
// spectrum of a real row and can be transformed by itself.
template <class Layout>
void inverseReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, Span wantedRows, void* workBuffer) {
  float* const work = alignUp<float>(workBuffer, 64);
  const RealAxes axes(spec);
  if (spec.height > 1) {
    // All columns are transformed in full whatever wantedRows says, since each value of a wanted
    // row depends on the whole height.
    transformColumns<Layout, true>(axes, src, dst, scaleOf(spec, true, axes.columns), work, spec.workSize);
    src = dst;
  }
  // Of an image with more than one row, rows outside wantedRows keep the half-finished values of
  // the column pass in dst, so callers must not take them for results.
  if (hasRows(spec.width, spec.height)) transformRealRows<Layout, true>(spec, axes.rows, src, dst, wantedRows, work);
}

#define INSTANCES(layout)                                                                                             \
  template void forwardReal<layout>(const FourierSpec&, Image<const float>, Image<float>, Span, void*);               \
  template void inverseReal<layout>(const FourierSpec&, Image<const float>, Image<float>, Span, void*);
INSTANCES(C1) INSTANCES(C3) INSTANCES(C4) INSTANCES(AC4)

namespace {

// --- Sizes and initialisation -------------------------------------------------------------------------------------

// The specs of the axes, in the order in which they are sized: rows, columns if their length is another, and for real
// images the columns of complex values.
struct ReportedAxes {
  // The first `count` sizes are valid. Complex 8 x 8 has one, real 8 x 8 has two (real 8, complex
  // 8), and real 8 x 4 has three (real 8, real 4, complex 4).
  int count = 0;
  BlockSizes sizes[3];
  VekStatus status = vekStatusOk;  // of the axis after the last
};

template <class F>
ReportedAxes sizeAxes(VekImageSize size, Values values, F blocks) {
  ReportedAxes axes;
  const auto add = [&](int32_t length, Values values) {
    // After a refusal nothing more is added, so the status stays that of the first axis refused
    // and the sizes before it remain usable.
    if (axes.status != vekStatusOk) return;
    axes.status = blocks(length, values, axes.sizes[axes.count]);
    if (axes.status == vekStatusOk) ++axes.count;
  };
  add(size.width, values);
  if (size.height != size.width) add(size.height, values);
  // This one is added for square images too, because a complex axis cannot share the table of a
  // real one of the same length.
  if (values == Values::real) add(size.height, Values::complex);
  return axes;
}

BlockSizes sumOf(const ReportedAxes& axes) {
  // The spec starts with 64 bytes for FourierSpec itself; initSpec starts its Parts at the same
  // number, and the two must agree. The work size stays 0 here and is set by blocksOf.
  BlockSizes sum = {64, 0, 0};
  for (int i = 0; i < axes.count; ++i) {
    // Each axis takes whole units of 64 bytes: 100 bytes count as 128.
    sum.spec += padded(axes.sizes[i].spec, 64);
    sum.init += padded(axes.sizes[i].init, 64);
  }
  return sum;
}

// Of the whole transform, whose axes all have theirs. The work buffer holds an axis' own memory, behind up to four real
// rows or columns, or eight complex columns.
BlockSizes blocksOf(VekImageSize size, Values values, const ReportedAxes& axes) {
  BlockSizes blocks = sumOf(axes);
  // The last axis is the one of complex columns for both kinds of values. Eight complex columns of
  // 8 bytes a value make 64 bytes for each row of the image, and the 64-bit factor keeps a large
  // height from overflowing.
  const int64_t rows = axes.sizes[0].work, columns = axes.sizes[axes.count - 1].work + 64ll * size.height;
  // In a square image the real columns share entry 0 with the rows. Four columns of 4-byte floats
  // make 16 bytes a row, so a height of 100 adds 1600 bytes.
  const int64_t realColumns = axes.sizes[size.height == size.width ? 0 : 1].work + 16ll * size.height;
  // The passes run one after the other in the same buffer, so it has to hold the largest need and
  // not their sum.
  blocks.work = values == Values::complex ? std::max(rows, columns)
                                          : std::max<int64_t>({rows + 16ll * size.width, columns, realColumns});
  return blocks;
}

bool isScaling(VekTransformScaling scaling) {
  return isOneOf(scaling, vekScaleForwardByN, vekScaleInverseByN, vekScaleBothBySqrtN, vekScaleNone);
}

// The tag comes last, so that no operation takes what an initialisation has left unfinished.
void initSpec(void* caller, uint32_t tag, VekImageSize size, Values values,
              VekTransformScaling scaling, int64_t workSize, ToldSize told) {
  // Expects a size that both callers have already put through areReportable, as the work size is
  // narrowed to 32 bits below.
  FourierSpec& spec = *alignUp<FourierSpec>(caller, 64);
  spec = {0, size.width, size.height, scaling, (uint32_t)workSize, {}, {}, {}};
  Parts parts(64, told, 64);
  // An axis without a table is enough to ask for the table's size. The space is then taken from
  // the spec and filled in place.
  const auto fill = [&](AxisKind kind, int32_t length) {
    const Axis axis(kind, length, nullptr);
    const Table<float> table = parts.take<float>(axis.tableSize(), 16);
    axis.fill(table.in(spec));
    return table;
  };
  const AxisKind kind = values == Values::real ? AxisKind::real : AxisKind::complex;
  spec.rows = fill(kind, size.width);
  // Axes of the same kind and length share one table. These conditions mirror those of sizeAxes: a
  // table filled here but not counted there would not fit the reported size.
  const Table<float> columns = size.height == size.width ? spec.rows : fill(kind, size.height);
  if (values == Values::real) spec.realColumns = columns;
  // For real images this is the third table, or the second if they are square. For complex ones
  // realColumns stays empty.
  spec.columns = values == Values::real ? fill(AxisKind::complex, size.height) : columns;
  spec.tag = tag;
}

// An initialisation needs its memory before it comes to an axis that is refused.
VekStatus statusOfInit(const ReportedAxes& axes, const uint8_t* initBuffer) {
  // If the first axis needs memory and the second is refused, a null buffer gives
  // vekStatusNullPointer and any other the refusal. A transform whose axes need none accepts null.
  return sumOf(axes).init > 0 && !initBuffer ? vekStatusNullPointer : axes.status;
}

// --- FFT ----------------------------------------------------------------------------------------------------------

constexpr bool isOrder(int32_t order) { return order >= 0 && order <= 30; }

VekStatus fftAxisBlocks(int32_t length, Values values, BlockSizes& sizes) {
  // The length is a power of two, so its trailing zeros are its order: 1024 gives 10.
  const int32_t order = std::countr_zero((uint32_t)length);
  // Stricter than isOrder, which only keeps 1 << order within 32 bits. A real image also has
  // complex columns, so its height is held to order 28 while its width may reach 29.
  if (order > (values == Values::real ? 29 : 28)) return vekStatusTransformOrderTooLarge;
  sizes = fftBlocks(order, values);
  return vekStatusOk;
}

}  // namespace

VekStatus getFftSize(int32_t orderX, int32_t orderY, Values values, VekTransformScaling scaling, int32_t* specSize,
                     int32_t* initBufferSize, int32_t* bufferSize) {
  // The order of the checks decides which status a call with several bad arguments gets. It
  // differs from the order in initFft.
  if (Check check = Check()
                        .pointers(specSize, initBufferSize, bufferSize)
                        .require(isOrder(orderX), vekStatusTransformOrderTooLarge)
                        .require(isScaling(scaling), vekStatusBadScaleFlag)
                        .require(isOrder(orderY), vekStatusTransformOrderTooLarge))
    return check;
  const VekImageSize size = {1 << orderX, 1 << orderY};
  const ReportedAxes axes = sizeAxes(size, values, fftAxisBlocks);
  // Nothing has been written to the three results at this point, unlike in getDftSize.
  if (axes.status != vekStatusOk) return axes.status;
  const BlockSizes told = toldSizes(blocksOf(size, values, axes));
  return report({{told.spec, specSize}, {told.init, initBufferSize}, {told.work, bufferSize}},
                vekStatusTransformOrderTooLarge);
}

// Works out the same sizes as getFftSize before it writes to the spec. The init buffer is only
// compared with null; nothing is read from it or stored in it.
VekStatus initFft(int32_t orderX, int32_t orderY, Values values, VekTransformScaling scaling, VekFftSpec* spec,
                  const uint8_t* initBuffer) {
  if (Check check = Check()
                        .require(isOrder(orderX) && isOrder(orderY), vekStatusTransformOrderTooLarge)
                        .pointers(spec)
                        .require(isScaling(scaling), vekStatusBadScaleFlag))
    return check;
  const VekImageSize size = {1 << orderX, 1 << orderY};
  const ReportedAxes axes = sizeAxes(size, values, fftAxisBlocks);
  if (Check check = statusOfInit(axes, initBuffer)) return check;
  const BlockSizes blocks = blocksOf(size, values, axes), told = toldSizes(blocks);
  // Sizes that getFftSize would not report are refused here as well, before the spec is touched.
  if (!areReportable(told)) return vekStatusTransformOrderTooLarge;
  // The tag tells real from complex and FFT from DFT, so that checkImages can turn down a spec
  // made for another operation.
  initSpec(spec, values == Values::real ? realFftTag : complexFftTag, size, values, scaling, blocks.work,
           told.spec);
  return vekStatusOk;
}

namespace {

// --- DFT ----------------------------------------------------------------------------------------------------------

VekStatus getDftSize(VekImageSize size, Values values, VekTransformScaling scaling, int32_t* specSize,
                     int32_t* initBufferSize, int32_t* bufferSize) {
  if (Check check = Check().pointers(specSize, initBufferSize, bufferSize).size(size)) return check;
  ReportedAxes axes;
  // With a bad scaling no axis is sized: the sum below is then 64 bytes of spec and no init
  // memory, and that is what the caller finds.
  if (isScaling(scaling)) axes = sizeAxes(size, values, dftBlocks);
  else axes.status = vekStatusBadScaleFlag;
  // Taken before the status is looked at, because a refusal reports it too. If the second axis is
  // refused, it holds the 64 bytes and the first axis.
  const BlockSizes sum = sumOf(axes);
  if (axes.status != vekStatusOk) {
    // Callers find the sums so far.
    if (isReportable(sum.spec) && isReportable(sum.init)) {
      *specSize = (int32_t)sum.spec;
      *initBufferSize = (int32_t)sum.init;
    }
    // The size of the work buffer is not written on this way out.
    return axes.status;
  }
  const BlockSizes told = toldSizes(blocksOf(size, values, axes));
  return report({{told.spec, specSize}, {told.init, initBufferSize}, {told.work, bufferSize}}, vekStatusInvalidSize);
}

// The counterpart of initFft for any lengths that dftBlocks accepts. Here the pointer is checked
// before the size and the scaling.
VekStatus initDft(VekImageSize size, Values values, VekTransformScaling scaling, VekDftSpec* spec,
                  const uint8_t* initBuffer) {
  if (Check check = Check().pointers(spec).size(size).require(isScaling(scaling), vekStatusBadScaleFlag)) return check;
  const ReportedAxes axes = sizeAxes(size, values, dftBlocks);
  // Has to come before blocksOf, which expects that no axis was refused.
  if (Check check = statusOfInit(axes, initBuffer)) return check;
  const BlockSizes blocks = blocksOf(size, values, axes), told = toldSizes(blocks);
  if (!areReportable(told)) return vekStatusInvalidSize;
  initSpec(spec, values == Values::real ? realDftTag : complexDftTag, size, values, scaling, blocks.work,
           told.spec);
  return vekStatusOk;
}

// --- Operations ---------------------------------------------------------------------------------------------------

template <class T, class Spec>
Check checkImages(Image<const T> src, Image<T> dst, const Spec* spec, uint32_t tag, const uint8_t* workBuffer) {
  // Cannot join the chain below: its arguments are evaluated whatever the earlier checks found,
  // and reading the tag needs a spec.
  if (!spec) return vekStatusNullPointer;
  return Check()
      .require(fourierSpec(spec).tag == tag, vekStatusSpecMismatch)
      .pointers(src.data, dst.data)
      .strides(src.stride, dst.stride)
      .pointers(workBuffer);
}

template <bool inverse, class Spec>
VekStatus complexOperation(Image<const Vek32fc> src, Image<Vek32fc> dst, const Spec* spec, uint32_t tag,
                           uint8_t* workBuffer) {
  // The tag has been compared by the time the spec is used, so its tables are those of a finished
  // initialisation for this kind of transform.
  if (Check check = checkImages(src, dst, spec, tag, workBuffer)) return check;
  transformComplex<inverse>(fourierSpec(spec), src, dst, workBuffer);
  return vekStatusOk;
}

template <class Layout, bool inverse, class Spec>
VekStatus realOperation(Image<const float> src, Image<float> dst, const Spec* caller, uint32_t tag,
                        uint8_t* workBuffer) {
  if (Check check = checkImages(src, dst, caller, tag, workBuffer)) return check;
  const FourierSpec& spec = fourierSpec(caller);
  // These operations read and write whole images, so all rows are data on the way forward and all
  // are wanted on the way back.
  const Span rows = {0, spec.height};
  if (inverse) inverseReal<Layout>(spec, src, dst, rows, workBuffer);
  else forwardReal<Layout>(spec, src, dst, rows, workBuffer);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The accuracy hint is part of the signature but has no name and no influence on the sizes or the
// spec.
#define FFT_SPEC(kind, values)                                                                                        \
  VEK_EXPORT vekiFFTGetSize_##kind(int32_t orderX, int32_t orderY, VekTransformScaling flag, VekAccuracyHint,         \
                                   int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize) {                 \
    return getFftSize(orderX, orderY, values, flag, specSize, initBufferSize, bufferSize);                            \
  }                                                                                                                   \
  VEK_EXPORT vekiFFTInit_##kind(int32_t orderX, int32_t orderY, VekTransformScaling flag, VekAccuracyHint,            \
                                VekFftSpec* spec, uint8_t* initBuffer) {                                              \
    return initFft(orderX, orderY, values, flag, spec, initBuffer);                                                   \
  }
FFT_SPEC(C_32fc, Values::complex)
FFT_SPEC(R_32f, Values::real)

#define DFT_SPEC(kind, values)                                                                                        \
  VEK_EXPORT vekiDFTGetSize_##kind(VekImageSize roi, VekTransformScaling flag, VekAccuracyHint, int32_t* specSize,    \
                                   int32_t* initBufferSize, int32_t* bufferSize) {                                    \
    return getDftSize(roi, values, flag, specSize, initBufferSize, bufferSize);                                       \
  }                                                                                                                   \
  VEK_EXPORT vekiDFTInit_##kind(VekImageSize roi, VekTransformScaling flag, VekAccuracyHint, VekDftSpec* spec,        \
                                uint8_t* initBuffer) {                                                                \
    return initDft(roi, values, flag, spec, initBuffer);                                                              \
  }
DFT_SPEC(C_32fc, Values::complex)
DFT_SPEC(R_32f, Values::real)

// `...` is a function of (src, dst, spec, tag, workBuffer).
#define OPERATION(name, T, layout, Spec, tag, ...)                                                                    \
  VEK_EXPORT name##_##layout##R(const T* src, int32_t srcStride, T* dst, int32_t dstStride, const Spec* spec,         \
                                uint8_t* workBuffer) {                                                                \
    return __VA_ARGS__({src, srcStride}, {dst, dstStride}, spec, tag, workBuffer);                                    \
  }                                                                                                                   \
  VEK_EXPORT name##_##layout##IR(T* srcDst, int32_t srcDstStride, const Spec* spec, uint8_t* workBuffer) {            \
    return __VA_ARGS__({srcDst, srcDstStride}, {srcDst, srcDstStride}, spec, tag, workBuffer);                        \
  }

#define COMPLEX(name, Spec, tag, inverse) \
  OPERATION(name##_CToC_32fc, Vek32fc, C1, Spec, tag, complexOperation<inverse>)
COMPLEX(vekiFFTFwd, VekFftSpec, complexFftTag, false)
COMPLEX(vekiFFTInv, VekFftSpec, complexFftTag, true)
COMPLEX(vekiDFTFwd, VekDftSpec, complexDftTag, false)
COMPLEX(vekiDFTInv, VekDftSpec, complexDftTag, true)

#define REAL(name, layout, Spec, tag, inverse) \
  OPERATION(name##_32f, float, layout, Spec, tag, realOperation<layout, inverse>)
#define REAL_OPERATIONS(type, layout)                                                                                 \
  REAL(vekiFFTFwd_RToPack, layout, VekFftSpec, realFftTag, false)                                                     \
  REAL(vekiFFTInv_PackToR, layout, VekFftSpec, realFftTag, true)                                                      \
  REAL(vekiDFTFwd_RToPack, layout, VekDftSpec, realDftTag, false)                                                     \
  REAL(vekiDFTInv_PackToR, layout, VekDftSpec, realDftTag, true)
VEK_LAYOUTS(REAL_OPERATIONS, 32f)
