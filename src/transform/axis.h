// Transforms along one axis of an image: complex values, real values to and from their packed spectrum, and cosine
// transforms. Each loads its sequences into memory, transforms them there and stores them, so that the sequences may be
// changed in place.
#pragma once

#include "transform/packed_spectrum.h"
#include "transform/plan.h"
#include "transform/sequences.h"

namespace vek {

enum class AxisKind { complex, real, cosine };

// Real values of even number are transformed as half as many complex ones, whose spectrum is then split.
class Axis {
 public:
  // The tables are for fill() to write and transforms to read; sizes can be asked without.
  Axis(AxisKind kind, int32_t length, const float* tables);

  int32_t length() const { return length_; }
  size_t tableSize() const { return tableSize_; }  // in floats
  // With memory for one sequence.
  void fill(float* tables, float* memory) const;
  const Plan& plan() const { return plan_; }
  // Bytes of memory for a transform of `lanes` sequences.
  int64_t memorySize(int lanes) const { return (int64_t)8 * lanes * plan_.memoryLength(); }

  // And of memory for each row that is transformed by itself.
  int64_t rowMemorySize() const { return kind_ == AxisKind::complex ? memorySize(1) : 2 * memorySize(1); }

  // As many sequences as there are lanes. Results are multiplied by `factor`.
  template <bool inverse, class In, class Out>
  void transformComplex(const In& in, const Out& out, float factor, float* memory) const;
  // The same of columns side by side.
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int groups, float factor,
                        float* memory) const {
    if (plan_.hasParts()) plan_.transformColumns<inverse>(in, out, groups, factor, memory);
    else for (int i = 0; i < groups; ++i) transformComplex<inverse>(in[i], out[i], factor, memory);
  }
  template <class In, class Out>
  void forwardReal(const In& in, const Out& out, float factor, float* memory) const;
  template <class In, class Out>
  void inverseReal(const In& in, const Out& out, float factor, float* memory) const;
  // The same for rows of neighbouring values, whose plan has parts.
  void forwardRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  void inverseRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  template <class In, class Out>
  void forwardCosine(const In& in, const Out& out, float* memory) const;
  template <class In, class Out>
  void inverseCosine(const In& in, const Out& out, float* memory) const;

 private:
  template <class F>
  void forPairs(const F& f) const;
  // From the spectrum of the pairs to twice that of the values, where the plan left it. The last follows value 0.
  template <int N>
  void split(float* memory) const;
  // From the spectrum of the values to twice that of the pairs, in order, with their parts exchanged.
  template <int N>
  void merge(float* memory) const;
  // From the spectrum of an odd number of values to these, as the real parts of exchanged ones, where the plan leaves them.
  template <int N>
  void transformHalf(float* memory) const;

  bool isEven() const { return length_ % 2 == 0; }
  // exp(-2 pi i k / length), for k up to a quarter of the length.
  template <int N>
  VEK_INLINE Complex<N> splitRoot(int32_t k) const {
    if (!coarseRoots_) return inAllLanes<N>(splitRoots_ + 2 * (size_t)k);
    return multiply(inAllLanes<N>(splitRoots_ + 2 * (k % 1024)), inAllLanes<N>(coarseRoots_ + 2 * (size_t)(k / 1024)));
  }
  template <int N>
  VEK_INLINE Complex<N> cosineRoot(int32_t k) const { return inAllLanes<N>(cosineRoots_ + 2 * (size_t)k); }

  AxisKind kind_;
  int32_t length_;
  Plan plan_;
  size_t tableSize_;
  const float* splitRoots_;
  const float* coarseRoots_;  // of long axes, whose roots are products of two
  const float* cosineRoots_;  // exp(-2 pi i k / (4 length)) / sqrt(2 length), for k up to half the length
  float scaleOfMean_;         // of cosine transforms: 1 / sqrt(length)
};

// --- Complex values -----------------------------------------------------------------------------------------------

template <bool inverse, class In, class Out>
void Axis::transformComplex(const In& in, const Out& out, float factor, float* memory) const {
  constexpr int N = In::lanes;
  for (int32_t i = 0; i < length_; ++i) in.pair(i).template store<inverse>(memory + (size_t)2 * N * i);
  plan_.transform<N>(memory);
  Places place(plan_);
  for (int32_t i = 0; i < length_; ++i, ++place)
    out.setPair(i, Complex<N>::template load<inverse>(memory + 2 * N * *place) * factor);
}

// --- Real values --------------------------------------------------------------------------------------------------

template <int N>
void Axis::split(float* memory) const {
  const int32_t half = length_ / 2;
  const auto first = Complex<N>::load(memory) * 2;
  Complex<N>{first.re + first.im, first.re - first.im}.store(memory);
  Places up(plan_), down(plan_);
  ++up, --down;
  for (int32_t k = 1; 2 * k < half; ++k, ++up, --down) {
    float *const low = memory + 2 * N * *up, *const high = memory + 2 * N * *down;
    const auto a = Complex<N>::load(low), b = conjugate(Complex<N>::load(high));
    const auto sum = a + b, difference = turned(multiply(a - b, splitRoot<N>(k)));
    (sum + difference).store(low);
    conjugate(sum - difference).store(high);
  }
  if (half % 2 == 0) {
    float* const middle = memory + 2 * N * *up;
    (conjugate(Complex<N>::load(middle)) * 2).store(middle);
  }
}

template <int N>
void Axis::merge(float* memory) const {
  const int32_t half = length_ / 2;
  const auto first = Complex<N>::load(memory);
  Complex<N>{first.re + first.im, first.re - first.im}.template store<true>(memory);
  float *low = memory + 2 * N, *high = memory + (size_t)2 * N * (half - 1);
  for (int32_t k = 1; 2 * k < half; ++k, low += 2 * N, high -= 2 * N) {
    const auto a = Complex<N>::load(low), b = conjugate(Complex<N>::load(high));
    const auto sum = a + b, difference = conjugate(turned(multiply(conjugate(a - b), splitRoot<N>(k))));
    (sum + difference).template store<true>(low);
    conjugate(sum - difference).template store<true>(high);
  }
  if (half % 2 == 0) (conjugate(Complex<N>::load(low)) * 2).template store<true>(low);
}

template <int N>
void Axis::transformHalf(float* memory) const {
  const auto at = [=](int32_t k) { return memory + (size_t)2 * N * k; };
  Complex<N>::load(memory).template store<true>(memory);
  if (N == 1 && plan_.isConvolution()) {
    for (int32_t k = 1; k <= pairsOf(length_); ++k) (Complex<N>::load(at(k)) * 2).template store<true>(at(k));
    plan_.convolve<true>(memory);
  } else {
    for (int32_t k = 1; k <= pairsOf(length_); ++k) {
      const auto value = Complex<N>::load(at(k));
      value.template store<true>(at(k));
      conjugate(value).template store<true>(at(length_ - k));
    }
    plan_.transform<N>(memory);
  }
}

template <class In, class Out>
void Axis::forwardReal(const In& in, const Out& out, float factor, float* memory) const {
  constexpr int N = In::lanes;
  if (isEven()) for (int32_t i = 0; i < length_ / 2; ++i) in.pair(i).store(memory + (size_t)2 * N * i);
  else for (int32_t i = 0; i < length_; ++i) Complex<N>{in.one(i), {}}.store(memory + (size_t)2 * N * i);
  plan_.transform<N>(memory);
  if (isEven()) {
    split<N>(memory);
    factor *= 0.5f;
  }
  const auto first = Complex<N>::load(memory) * factor;
  out.setOne(0, first.re);
  const Out pairs = out.from(1);
  Places place(plan_);
  for (int32_t k = 0; k < pairsOf(length_); ++k) {
    ++place;
    pairs.setPair(k, Complex<N>::load(memory + 2 * N * *place) * factor);
  }
  if (isEven()) out.setOne(length_ - 1, first.im);
}

template <class In, class Out>
void Axis::inverseReal(const In& in, const Out& out, float factor, float* memory) const {
  constexpr int N = In::lanes;
  Complex<N>{in.one(0), isEven() ? in.one(length_ - 1) : broadcast<N>(0.0f)}.store(memory);
  const In pairs = in.from(1);
  for (int32_t k = 0; k < pairsOf(length_); ++k) pairs.pair(k).store(memory + (size_t)2 * N * (k + 1));
  if (isEven()) {
    merge<N>(memory);
    plan_.transform<N>(memory);
  } else {
    transformHalf<N>(memory);
  }
  Places place(plan_);
  for (int32_t i = 0; i < plan_.length(); ++i, ++place) {
    const auto value = Complex<N>::template load<true>(memory + 2 * N * *place) * factor;
    if (isEven()) out.setPair(i, value);
    else out.setOne(i, value.re);
  }
}

// --- Cosine transforms --------------------------------------------------------------------------------------------
//
// They are real transforms of the values in another order: those of even index, and then the others from the last one
// back. Results k and length - k come from value k of the spectrum.

template <class In, class Out>
void Axis::forwardCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  const size_t distance = isEven() ? N : 2 * N;
  const auto place = [&](int32_t i, const Lanes<float, N>& value) {
    store(memory + i * distance, value);
    if (!isEven()) store(memory + i * distance + N, broadcast<N>(0.0f));
  };
  for (int32_t i = 0; i < length_ / 2; ++i) {
    const auto two = in.pair(i);
    place(i, two.re);
    place(length_ - 1 - i, two.im);
  }
  if (!isEven()) place(length_ / 2, in.one(length_ - 1));
  plan_.transform<N>(memory);
  if (isEven()) split<N>(memory);

  const float twice = isEven() ? 1 : 2;
  Places at(plan_);
  (Complex<N>::load(memory) * (isEven() ? scaleOfMean_ * 0.5f : scaleOfMean_)).store(memory);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    ++at;
    float* const value = memory + 2 * N * *at;
    (conjugate(multiply(Complex<N>::load(value), cosineRoot<N>(k))) * twice).store(value);
  }

  // `at` is that of the last pair now.
  Places up(plan_);
  const auto next = [&](int32_t i) {
    if (i == 0) return load<N>(memory);
    if (i <= pairsOf(length_)) return ++up, load<N>(memory + 2 * N * *up);
    if (2 * i == length_) return load<N>(memory + N);
    const auto value = load<N>(memory + 2 * N * *at + N);
    --at;
    return value;
  };
  for (int32_t i = 0; i < length_ / 2; ++i) {
    const auto first = next(2 * i);
    out.setPair(i, {first, next(2 * i + 1)});
  }
  if (!isEven()) out.setOne(length_ - 1, next(length_ - 1));
}

template <class In, class Out>
void Axis::inverseCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  const auto place = [&](int32_t i, const Lanes<float, N>& value) {
    if (i <= pairsOf(length_)) store(memory + (size_t)2 * N * i, value);
    else store(memory + (size_t)2 * N * (2 * i == length_ ? 0 : length_ - i) + N, value);
  };
  for (int32_t i = 0; i < length_ / 2; ++i) {
    const auto two = in.pair(i);
    place(2 * i, two.re);
    place(2 * i + 1, two.im);
  }
  if (!isEven()) {
    place(length_ - 1, in.one(length_ - 1));
    store(memory + N, broadcast<N>(0.0f));
  }
  (Complex<N>::load(memory) * scaleOfMean_).store(memory);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    float* const value = memory + (size_t)2 * N * k;
    conjugate(multiply(Complex<N>::load(value), cosineRoot<N>(k))).store(value);
  }
  if (isEven()) {
    merge<N>(memory);
    plan_.transform<N>(memory);
  } else {
    transformHalf<N>(memory);
  }

  Places up(plan_), down(plan_);
  const auto value = [&](const Places& at) { return Complex<N>::template load<true>(memory + 2 * N * *at); };
  if (isEven()) {
    for (int32_t i = 0; i < length_ / 2; i += 2, ++up) {
      --down;
      const auto low = value(up), high = value(down);
      out.setPair(i, {low.re, high.im});
      if (i + 1 < length_ / 2) out.setPair(i + 1, {low.im, high.re});
    }
  } else {
    for (int32_t i = 0; i < length_ / 2; ++i, ++up) {
      --down;
      out.setPair(i, {value(up).re, value(down).re});
    }
    out.setOne(length_ - 1, value(up).re);
  }
}

}  // namespace vek
