// Cosine transforms of images: rows, then columns, in both directions.
#include "frame/exports.h"
#include "frame/spec.h"
#include "transform/block_sizes.h"
#include "transform/dct8x8_floats.h"
#include "transform/image_axes.h"
#include "vek/fourier.h"

namespace vek {

namespace {

// Lies at the first multiple of 64 in the caller's block, which holds its tables, too. `init`
// writes it; transforms only read it.
struct CosineSpec {
  uint32_t tag;
  int32_t width, height;
  uint32_t workSize;          // bytes from the work buffer's first multiple of 64 on
  Table<float> rows, columns; // tables of the axes
};

// `init` rounds the address in the same way, so the spec is found again only while its block stays
// where it was, or at an address with the same remainder by 64.
const CosineSpec& cosineSpec(const VekDct2DSpec* caller) { return *alignUp<const CosineSpec>(caller, 64); }

// These go to the transform of blocks. Their spec has no tables.
constexpr bool is8x8(int32_t width, int32_t height) { return width == 8 && height == 8; }

// --- Sizes and initialisation -------------------------------------------------------------------------------------

// Without the room to align each block. False for sizes that are refused.
bool sizeBlocks(VekImageSize size, BlockSizes& sizes) {
  // Callers are told 128, 0 and 1088 bytes. The transform of blocks does not touch the work
  // buffer, though `transform` still refuses a null one.
  if (is8x8(size.width, size.height)) {
    sizes = {64, 0, 1024};
    return true;
  }
  BlockSizes rows, columns;
  if (!dctBlocks(size.width, rows) || !dctBlocks(size.height, columns)) return false;
  // Square images have one table for both axes. `init` has to share it under the same condition,
  // or the tables would outgrow the spec.
  const int64_t columnSpec = size.height == size.width ? 0 : padded(columns.spec, 64);
  // Rows and columns use the work buffer one after the other, so the larger need is enough. For 16
  // x 16 each axis has 408, 0 and 128 bytes, which makes a spec of 64 + 448 = 512 and work of
  // max(128 + 256, 128 + 512) = 640.
  sizes = {64 + padded(rows.spec, 64) + columnSpec, padded(std::max(rows.init, columns.init), 64),
           std::max(rows.work + 16ll * size.width, columns.work + 32ll * size.height)};
  return areReportable(toldSizes(sizes));
}

VekStatus getSize(VekImageSize size, int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize) {
  BlockSizes sizes;
  if (Check check = Check().pointers(specSize, initBufferSize, bufferSize).size(size)) return check;
  if (!sizeBlocks(size, sizes)) return vekStatusInvalidSize;
  const BlockSizes told = toldSizes(sizes);
  return report({{told.spec, specSize}, {told.init, initBufferSize}, {told.work, bufferSize}});
}

VekStatus init(VekDct2DSpec* caller, VekImageSize size, const uint8_t* initBuffer, uint32_t tag) {
  BlockSizes sizes;
  if (Check check = Check().pointers(caller).size(size)) return check;
  if (!sizeBlocks(size, sizes)) return vekStatusInvalidSize;
  // The buffer is only asked for, and only where its size is not 0; tables are written straight
  // into the spec.
  if (sizes.init > 0 && !initBuffer) return vekStatusNullPointer;

  CosineSpec& spec = *alignUp<CosineSpec>(caller, 64);
  // The tag stays 0 until the tables are filled. The work size leaves out the room for alignment,
  // so that many bytes remain after moving up to a multiple of 64.
  spec = {0, size.width, size.height, (uint32_t)sizes.work, {}, {}};
  if (!is8x8(size.width, size.height)) {
    Parts parts(64, toldSizes(sizes).spec, 64);
    const auto fill = [&](int32_t length) {
      // Made without tables, to learn how many floats to reserve; `fill` then writes them to the
      // place taken from `parts`.
      const Axis axis(AxisKind::cosine, length, nullptr);
      const Table<float> table = parts.take<float>(axis.tableSize(), 16);
      axis.fill(table.in(spec));
      return table;
    };
    spec.rows = fill(size.width);
    spec.columns = size.height == size.width ? spec.rows : fill(size.height);
  }
  spec.tag = tag;
  return vekStatusOk;
}

// --- Transforms ---------------------------------------------------------------------------------------------------

template <class Layout, bool inverse>
void transform8x8(Image<const float> src, Image<float> dst) {
  // Each colour is read whole into a block before its values are written, so src and dst may be
  // the same image. Channels beyond the colours are not written.
  for (int c = 0; c < Layout::colours; ++c) {
    alignas(16) float block[64];
    const auto forEachPixel = [=](auto f) {
      for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) f(8 * y + x, y, x * Layout::channels + c);
    };
    forEachPixel([&](int i, int y, int x) { block[i] = loadOne(src.row(y) + x); });
    if (inverse) dctInverse(block, block);
    else dctForward(block, block);
    forEachPixel([&](int i, int y, int x) { storeOne(dst.row(y) + x, block[i]); });
  }
}

template <class Layout, bool inverse>
VekStatus transform(Image<const float> src, Image<float> dst, const VekDct2DSpec* caller, uint8_t* workBuffer) {
  // Has to come before the chain of checks, whose arguments read spec.tag whatever the earlier
  // ones find.
  if (!caller) return vekStatusNullPointer;
  const CosineSpec& spec = cosineSpec(caller);
  // Inverse transforms of four channels look at the work buffer first.
  if (Check check = Check()
                        .require(!inverse || Layout::channels < 4 || workBuffer, vekStatusNullPointer)
                        .require(spec.tag == (inverse ? inverseDctTag : forwardDctTag), vekStatusSpecMismatch)
                        .pointers(src.data, dst.data)
                        .strides(src.stride, dst.stride)
                        .pointers(workBuffer))
    return check;
  if (is8x8(spec.width, spec.height)) {
    transform8x8<Layout, inverse>(src, dst);
    return vekStatusOk;
  }

  float* const work = alignUp<float>(workBuffer, 64);
  // The returned function refers to the axis and the memory, so both must be variables that
  // outlive the passes, as those below do.
  const auto transformAlong = [](const Axis& axis, SequenceMemory& memory) {
    return [&](const auto& in, const auto& out) {
      if constexpr (inverse) axis.inverseCosine(in, out, memory);
      else axis.forwardCosine(in, out, memory);
    };
  };
  const auto transformRows = [](const Axis& axis, auto in, auto out, int count, float* memory) {
    if (inverse) axis.inverseCosineRows(in, out, count, memory);
    else axis.forwardCosineRows(in, out, count, memory);
  };
  const Axis rows(AxisKind::cosine, spec.width, spec.rows.in(spec));
  const Axis columns(AxisKind::cosine, spec.height, spec.columns.in(spec));
  SequenceMemory rowMemory(rows, work, spec.workSize), columnMemory(columns, work, spec.workSize);
  if (hasRows(spec.width, spec.height)) {
    // Rows go by themselves where they can. The way back and convolutions are a little quicker with four in lanes.
    int32_t together = spec.height;
    // Rows before `together` go in lanes, the rest alone. Of 10 such rows, an inverse transform
    // with four lanes takes 8 together and 2 alone; with fewer than four lanes, all 10 go alone.
    if (Layout::channels == 1 && rows.takesRows() && !rows.takesTwo())
      together = (inverse || rowMemory.isQuickAlone) && rowMemory.lanes >= 4 ? spec.height / 4 * 4 : 0;
    forRealRows<Layout>(src, dst, {0, together}, rowMemory, transformAlong(rows, rowMemory));
    forRows(src, dst, {together, spec.height}, rowMemory.rows, [&](auto in, auto out, int count) {
      transformRows(rows, in, out, count, rowMemory);
    });
    // From here on columns work in place on what the rows left in dst; without a pass over rows
    // they read the caller's src.
    src = dst;
  }
  if (spec.height == 1) return vekStatusOk;
  forAllRealColumns<Layout>(columns, src, dst, spec.width, columnMemory, transformAlong(columns, columnMemory),
                            [&](auto in, auto out, float* memory) { transformRows(columns, in, out, 1, memory); });
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// Both directions report the same sizes. Only the tag stored by Init tells their specs apart, and
// `transform` refuses the wrong one.
#define DCT_SPEC(direction, tag)                                                                                      \
  VEK_EXPORT vekiDCT##direction##GetSize_32f(VekImageSize roi, int32_t* specSize, int32_t* initBufferSize,            \
                                             int32_t* bufferSize) {                                                   \
    return getSize(roi, specSize, initBufferSize, bufferSize);                                                        \
  }                                                                                                                   \
  VEK_EXPORT vekiDCT##direction##Init_32f(VekDct2DSpec* spec, VekImageSize roi, uint8_t* initBuffer) {                \
    return init(spec, roi, initBuffer, tag);                                                                          \
  }
DCT_SPEC(Fwd, forwardDctTag)
DCT_SPEC(Inv, inverseDctTag)

#define DCT(direction, inverse, layout)                                                                               \
  VEK_EXPORT vekiDCT##direction##_32f_##layout##R(const float* src, int32_t srcStride, float* dst, int32_t dstStride, \
                                                  const VekDct2DSpec* spec, uint8_t* workBuffer) {                    \
    return transform<layout, inverse>({src, srcStride}, {dst, dstStride}, spec, workBuffer);                          \
  }
#define DCT_OPERATIONS(type, layout) DCT(Fwd, false, layout) DCT(Inv, true, layout)
VEK_LAYOUTS(DCT_OPERATIONS, 32f)
