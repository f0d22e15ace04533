// The sizes of specs, initialisation memory and work buffers that callers are told. Other families add them up, so they
// are the same for every version of the library, whatever lies inside the blocks.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

struct BlockSizes {
  int64_t spec, init, work;  // in bytes; 0 where nothing is needed
};

// As callers are told: work buffers in multiples of 64, and 64 bytes more for each block that there is, to align it.
// The sizes of axes below have these, too.
BlockSizes toldSizes(const BlockSizes& sizes);
bool areReportable(const BlockSizes& told);

enum class Values { complex, real };

// One axis of the FFT, of 2^order values.
BlockSizes fftBlocks(int32_t order, Values values);

// One axis of the DFT; the status is that of lengths that are refused. `sizes` is set in any case.
VekStatus dftBlocks(int32_t length, Values values, BlockSizes& sizes);

// One axis of the cosine transform. False for lengths that are refused.
bool dctBlocks(int32_t length, BlockSizes& sizes);

// Whether the DFT takes this length apart into factors; other lengths above 50 become a convolution.
bool isSmooth(int32_t length);

}  // namespace vek
