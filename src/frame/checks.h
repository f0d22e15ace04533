// A family's checks, in the family's order, on one line:
//   if (Check check = Check().pointers(src, dst).size(roi).strides(srcStride, dstStride)) return check;
// The first that fails decides the status.
#pragma once

#include "vek/types.h"

namespace vek {

class Check {
 public:
  Check(VekStatus status = vekStatusOk) : status_(status) {}

  explicit operator bool() const { return status_ != vekStatusOk; }
  operator VekStatus() const { return status_; }

  Check& require(bool holds, VekStatus otherwise) {
    if (status_ == vekStatusOk && !holds) status_ = otherwise;
    return *this;
  }

  template <class... P>
  Check& pointers(const P*... p) {
    return require((... && (p != nullptr)), vekStatusNullPointer);
  }
  // An array of plane pointers, looked into only where the checks before it have passed.
  template <class P>
  Check& planes(P* const* plane, int count) {
    for (int i = 0; i < count && status_ == vekStatusOk; ++i) pointers(plane[i]);
    return *this;
  }
  template <class... S>
  Check& size(S... s) {
    return require((... && (s.width >= 1 && s.height >= 1)), vekStatusInvalidSize);
  }
  template <class... S>
  Check& strides(S... stride) {
    return require((... && (stride >= 1)), vekStatusInvalidStep);
  }
  // The counts of channels that a size query serves.
  Check& channels(int32_t count, auto... served) {
    return require((... || (count == served)), vekStatusUnsupportedChannelCount);
  }

 private:
  VekStatus status_;
};

}  // namespace vek
