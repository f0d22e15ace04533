// Two-dimensional Fourier transforms, for the families that are built on them.
#pragma once

#include "frame/spec.h"
#include "transform/block_sizes.h"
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

// Sizes and initialisation of the FFT, as exported.
VekStatus getFftSize(int32_t orderX, int32_t orderY, Values values, VekTransformScaling scaling, int32_t* specSize,
                     int32_t* initBufferSize, int32_t* bufferSize);
VekStatus initFft(int32_t orderX, int32_t orderY, Values values, VekTransformScaling scaling, VekFftSpec* spec,
                  const uint8_t* initBuffer);

// An image of complex values to its spectrum, or back, also in place.
template <bool inverse>
void transformComplex(const FourierSpec& spec, Image<const Vek32fc> src, Image<Vek32fc> dst, void* workBuffer);

// A real image to its packed spectrum. Only rows of `dataRows` are read; the others count as zeros.
template <class Layout>
void forwardReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, Span dataRows, void* workBuffer);

// And back. Rows outside `wantedRows` hold nothing of use then.
template <class Layout>
void inverseReal(const FourierSpec& spec, Image<const float> src, Image<float> dst, Span wantedRows, void* workBuffer);

// Products of packed spectra, and of the first with the conjugate of the second, as exported.
template <class Layout>
VekStatus multiplySpectra(Layout, Image<const float> a, Image<const float> b, Image<float> dst, VekImageSize roi);
template <class Layout>
VekStatus multiplyByConjugate(Layout, Image<const float> a, Image<const float> b, Image<float> dst, VekImageSize roi);

}  // namespace vek
