#pragma once

#include "filter/general_kernel.h"

namespace vek {

// The general filter for images of floats with these channels.
template <class Layout>
void filterFloats(const GeneralKernel& kernel, Image<const float> src, Image<float> dst, VekImageSize roi,
                  Border border, WorkBuffer work);

}  // namespace vek
