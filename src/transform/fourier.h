// Two-dimensional Fourier transforms, for the families that are built on them. Sizes and initialisation are those of
// the exported functions: spectra of real images come from a spec that vekiFFTInit_R_32f or vekiDFTInit_R_32f made.
#pragma once

#include "frame/spec.h"
#include "transform/image_axes.h"
#include "vek/fourier.h"

namespace vek {

struct FourierSpec {
  uint32_t tag;
  int32_t width, height;
  VekTransformScaling scaling;
  uint32_t workSize;          // bytes from the work buffer's first multiple of 64 on
  Table<float> rows;          // tables of the axes
  Table<float> columns;       // of complex values
  Table<float> realColumns;   // of real images alone
};

inline const FourierSpec& fourierSpec(const VekFftSpec* caller) { return *alignUp<const FourierSpec>(caller, 64); }
inline const FourierSpec& fourierSpec(const VekDftSpec* caller) { return *alignUp<const FourierSpec>(caller, 64); }

// A real image to its packed spectrum. Only rows of `dataRows` are read; the others count as zeros.
template <class Layout>
void forwardReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, DataRows dataRows,
                 void* workBuffer);

// And back. Rows outside `wantedRows` hold nothing of use then.
template <class Layout>
void inverseReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, DataRows wantedRows,
                 void* workBuffer);

}  // namespace vek
