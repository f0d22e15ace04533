// Pixels for points that come one by one: from maps, or from transforms that bend lines. P is the type of coordinates,
// double for 64f images and float for all others.
#pragma once

#include "warp/sampler.h"

namespace vek {

// changed = other + (changed - other) * share, or the same by the shares of both.
template <class P>
using BlendMapped = void(const void* other, void* changed, P share, P otherShare);

template <class P>
struct MapSampler {
  SamplePoints<P>* sample;
  // For methods that have another formula for points with taps beyond the bounds, how far taps reach behind a point.
  SamplePoints<P>* sampleEdge = nullptr;
  int reach = 0;
  double lift = 0;             // how close before a pixel a point counts as on it
  bool staysInRegion = false;  // taps are the region's; otherwise they are any of the image's
  SamplePoints<P>* sampleLast = nullptr;  // the same, also for points on the last column or row, if `sample` isn't
};

template <class P>
struct PointMapping {
  SampledImage src;
  Bounds region;  // of the points that have pixels; those on them have some too
  struct { P x0, y0, x1, y1; } inner;  // of a part whose points need nothing but sampler.sample
  MapSampler<P> sampler;
  int channels, colours, elementSize;
  BlendMapped<P>* blend;  // for points up to a pixel beside the region; may be null

  PointMapping(Image<const uint8_t> pixels, VekImageSize size, Bounds region, const MapSampler<P>& sampler,
               int channels, int colours, int elementSize, BlendMapped<P>* blend = nullptr);

  // For up to pointBlock points; of so many, the points are read where they lie.
  void operator()(const P* x, const P* y, int count, uint8_t* dst) const;

 private:
  void make(SamplePoints<P>* sample, const P* x, const P* y, int count, uint8_t* dst) const;
  void makeSome(const P* x, const P* y, int count, uint8_t* dst) const;  // of those that have pixels
  void blendEdge(P x, P y, uint8_t* to) const;
};

extern template struct PointMapping<float>;
extern template struct PointMapping<double>;

}  // namespace vek
