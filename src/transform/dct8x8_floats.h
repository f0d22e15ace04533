// The cosine transform of blocks of 8 x 8 floats, orthonormal, also in place.
#pragma once

namespace vek {

void dctForward(const float* src, float* dst);
void dctInverse(const float* src, float* dst);

}  // namespace vek
