// The sampler of each method for mapped points.
#pragma once

#include "warp/mapped_cubic.h"
#include "warp/mapped_edge.h"
#include "warp/mapped_lanczos.h"
#include "warp/mapped_linear.h"
#include "warp/nearest.h"

namespace vek {

// Of Catmull-Rom and Lanczos.
inline constexpr double tapLift = 1e-7;

// Only 8-byte elements have their points in double; the smaller ones, whole numbers included, have
// them in float.
template <class T>
using MapCoordinate = std::conditional_t<sizeof(T) == 8, double, float>;

template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedNearest() {
  using P = MapCoordinate<T>;
  // The sampler is chosen by the pixel's size in bytes and not by T, so int16_t and uint16_t
  // images with equally many channels share one.
  return {sampleNearest<channels * sizeof(T), true, P, ByHalvesUp>};
}

// With the differences between neighbours, and any of the image's pixels.
template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedDifferences() {
  MapSampler<MapCoordinate<T>> sampler = {};
  if constexpr (sizeof(T) == 8) {
    sampler.sample = sampleLinear<T, channels, RowsFirst>;
    sampler.sampleLast = sampleLinear<T, channels, RowsFirst, true>;
  } else {
    sampler.sample = sampleMappedLinear<T, channels, RowsFirst>;
    // Of the types that come here only float gets a sampleLast; the others keep the value from the
    // empty initializer.
    if constexpr (std::is_same_v<T, float>) sampler.sampleLast = sampleMappedLinear<T, channels, RowsFirst, true>;
  }
  return sampler;
}
template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedLinear() {
  // These types return before staysInRegion is set below, so for them it keeps its initial value.
  if constexpr (sizeof(T) == 8 || std::is_same_v<T, int16_t>) {
    return mappedDifferences<T, channels>();
  } else {
    MapSampler<MapCoordinate<T>> sampler = {};
    if constexpr (sizeof(T) == 1) sampler.sample = sampleMappedLinear8u<channels, 33, float>;
    else if constexpr (channels == 1) sampler.sample = sampleMappedLinear<T, 1, RowsWeighted>;
    else sampler = mappedDifferences<T, channels>();
    // This has to follow the choice above, since the last branch assigns the whole sampler and
    // would overwrite the flag.
    sampler.staysInRegion = true;
    return sampler;
  }
}

template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedFactoredLagrange() {
  if constexpr (sizeof(T) == 8) return {sampleMappedCubic64f<channels, LagrangeFactored>};
  else return {sampleMappedCubic<T, channels, LagrangeFactored>};
}
template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedLagrange() {
  // One-byte pixels take their weights from a table of whole numbers, float sums powers of t, and
  // the rest use the factored form. The two float forms aren't interchangeable where last bits
  // matter.
  if constexpr (sizeof(T) == 1) return {sampleMappedLagrange8u<channels>};
  else if constexpr (std::is_same_v<T, float>) return {sampleMappedCubic<T, channels, LagrangePowers, true>};
  else return mappedFactoredLagrange<T, channels>();
}

template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedCatmullRom() {
  using P = MapCoordinate<T>;
  constexpr SamplePoints<P>* edge = sampleCatmullRomEdge<T, channels, P>;
  if constexpr (sizeof(T) == 8) return {sampleMappedCubic64f<channels, CatmullRom>, edge, 2, tapLift};
  else return {sampleMappedCubic<T, channels, CatmullRom>, edge, 2, tapLift};
}

template <class T, int channels>
constexpr MapSampler<MapCoordinate<T>> mappedLanczos() {
  // Double has no edge sampler here, so the fields are named to reach lift past those left at
  // their defaults.
  if constexpr (sizeof(T) == 8) return {.sample = sampleMappedLanczos64f<channels>, .lift = tapLift};
  else return {sampleMappedLanczos<T, channels>, sampleLanczosEdge<T, channels>, 3, tapLift};
}

}  // namespace vek
