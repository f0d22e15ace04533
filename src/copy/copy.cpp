/*
 * Copies whole pixels of the opaque layouts, with one exported function for each layout and
 * element type: the arguments are checked first, then copyRows moves the rows as plain bytes.
 */
#include "copy/copy.h"

#include <nmmintrin.h>

#include "frame/exports.h"
#include "frame/memory.h"
#include "vek/copy.h"

namespace vek {

namespace {

template <class Layout, class T>
VekStatus copyPixels(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  // The row length is in bytes: 5 pixels of three 16-bit channels make 30.
  copyRows(src, dst, roi.width * Layout::channels * sizeof(T), roi.height);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COPY(type, layout) \
  VEK_IMAGE_TO_IMAGE(vekiCopy_##type##_##layout##R, Element##type, Element##type, layout, copyPixels)
VEK_OPAQUE_LAYOUTS(COPY, 8u)
VEK_OPAQUE_LAYOUTS(COPY, 16u)
VEK_OPAQUE_LAYOUTS(COPY, 16s)
VEK_OPAQUE_LAYOUTS(COPY, 32s)
VEK_OPAQUE_LAYOUTS(COPY, 32f)
