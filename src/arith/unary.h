// What the functions of one image share.
#pragma once

#include "frame/exports.h"
#include "frame/rows.h"

namespace vek {

// Their checks, in order.
template <class T>
Check checkUnary(Image<const T> src, Image<T> dst, VekImageSize roi) {
  return Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride);
}

}  // namespace vek
