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
  void fill(float* tables) const;
  const Plan& plan() const { return plan_; }
  // Whether real values come as two sequences at a time, the parts of a complex one (`AsParts`, or columns side by
  // side): where their number is odd and becomes a convolution.
  bool takesTwo() const { return kind_ != AxisKind::complex && !isEven() && plan_.isConvolution(); }
  // Bytes of memory for so many sequences, or twice as many where it takes two.
  int64_t memorySize(int lanes) const { return (int64_t)sizeof(float) * plan_.memorySize(lanes); }
  // And for so many rows that are transformed by themselves; real values become complex ones there, too.
  int64_t rowMemorySize(int count) const {
    const size_t spectra = kind_ == AxisKind::complex ? 0 : (size_t)length_ * (takesTwo() ? 2 : count);
    return (int64_t)sizeof(float) * (plan_.rowMemorySize(count) + (kind_ == AxisKind::cosine ? 2 : 1) * spectra);
  }

  // As many sequences as there are lanes. Results are multiplied by `factor`.
  template <bool inverse, class In, class Out>
  void transformComplex(const In& in, const Out& out, float factor, float* memory) const;
  // The same of columns side by side.
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int groups, float factor,
                        float* memory) const {
    if (plan_.takesImages()) plan_.transformColumns<inverse>(in, out, groups, factor, memory);
    else for (int i = 0; i < groups; ++i) transformComplex<inverse>(in[i], out[i], factor, memory);
  }
  template <class In, class Out>
  void forwardReal(const In& in, const Out& out, float factor, float* memory) const;
  template <class In, class Out>
  void inverseReal(const In& in, const Out& out, float factor, float* memory) const;
  // Whether rows can be transformed by themselves: a few at a time, up to two where it takes two.
  bool takesRows() const { return plan_.takesImages(); }
  void forwardRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  void inverseRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;
  template <class In, class Out>
  void forwardCosine(const In& in, const Out& out, float* memory) const;
  template <class In, class Out>
  void inverseCosine(const In& in, const Out& out, float* memory) const;
  // Rows that are transformed by themselves, where the axis does not take two.
  void forwardCosineRows(Image<const float> in, Image<float> out, int count, float* memory) const;
  void inverseCosineRows(Image<const float> in, Image<float> out, int count, float* memory) const;
  // The same for two sequences at a time.
  template <PairsAlone In, class Out>
  void forwardReal(const In& in, const Out& out, float factor, float* memory) const;
  template <PairsAlone In, class Out>
  void inverseReal(const In& in, const Out& out, float factor, float* memory) const;
  template <PairsAlone In, class Out>
  void forwardCosine(const In& in, const Out& out, float* memory) const;
  template <PairsAlone In, class Out>
  void inverseCosine(const In& in, const Out& out, float* memory) const;

 private:
  void forwardTwoRows(Image<const float> in, Image<float> out, float factor, float* memory) const;
  void inverseTwoRows(Image<const float> in, Image<float> out, float factor, float* memory) const;
  // From the spectrum of the pairs to twice that of the values, where the plan left it. The last follows value 0.
  template <int N>
  void split(float* memory) const;
  // From the spectrum of the values to twice that of the pairs, in order, with their parts exchanged.
  template <int N>
  void merge(float* memory) const;
  // The spectrum's other half, with parts exchanged.
  template <int N>
  void mirror(float* memory) const;
  // The spectra of two sequences from values k and length - k of that of both, twice as large; and back, with parts
  // exchanged.
  template <int N>
  struct Two {
    Complex<N> first, second;
  };
  template <int N>
  Two<N> spectraOfTwo(const float* memory, int32_t k) const;
  template <int N>
  void storeTwo(const Two<N>& spectra, float* memory, int32_t k) const;

  bool isEven() const { return length_ % 2 == 0; }
  // exp(-2 pi i k / length), for k from 1 up to a quarter of the length; or four of them, where forFours() begins at 1.
  template <int N, bool areFour = false>
  VEK_INLINE Complex<N> splitRoot(int32_t k) const {
    const auto get = [](const float* from) {
      if constexpr (areFour) return loadFour(from);
      else return inAllLanes<N>(from);
    };
    if (!coarseRoots_) return get(splitRoots_ + 2 * (size_t)(k - 1));
    const float* const coarse = coarseRoots_ + 2 * (size_t)((k - 1) / 1024);
    return multiply(get(splitRoots_ + 2 * ((k - 1) % 1024)), inAllLanes<N>(coarse));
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
  Places place = plan_.places();
  for (int32_t i = 0; i < length_; ++i, ++place)
    out.setPair(i, Complex<N>::template load<inverse>(memory + 2 * N * *place) * factor);
}

// --- Real values --------------------------------------------------------------------------------------------------

template <int N>
void Axis::split(float* memory) const {
  const int32_t half = length_ / 2;
  const auto first = Complex<N>::load(memory) * 2;
  Complex<N>{first.re + first.im, first.re - first.im}.store(memory);
  Places up = plan_.places(), down = plan_.places();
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
void Axis::mirror(float* memory) const {
  Complex<N>::load(memory).template store<true>(memory);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    const auto value = Complex<N>::load(memory + (size_t)2 * N * k);
    value.template store<true>(memory + (size_t)2 * N * k);
    conjugate(value).template store<true>(memory + (size_t)2 * N * (length_ - k));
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
  Places place = plan_.places();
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
  if (isEven()) merge<N>(memory);
  else mirror<N>(memory);
  plan_.transform<N>(memory);
  Places place = plan_.places();
  const auto forAll = [&](const auto& set) {
    for (int32_t i = 0, count = plan_.length(); i < count; ++i, ++place)
      set(i, Complex<N>::template load<true>(memory + 2 * N * *place) * factor);
  };
  if (isEven()) forAll([&](int32_t i, const Complex<N>& value) { out.setPair(i, value); });
  else forAll([&](int32_t i, const Complex<N>& value) { out.setOne(i, value.re); });
}

// --- Cosine transforms --------------------------------------------------------------------------------------------
//
// They are real transforms of the values in another order: those of even index, and then the others from the last one
// back. Results k and length - k come from value k of the spectrum.

template <class In, class Out>
void Axis::forwardCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  const int32_t length = length_, pairs = pairsOf(length);  // each store would have members loaded again
  const size_t distance = isEven() ? N : 2 * N;
  const auto place = [&](int32_t i, const Lanes<float, N>& value) {
    store(memory + i * distance, value);
    if (!isEven()) store(memory + i * distance + N, broadcast<N>(0.0f));
  };
  for (int32_t i = 0; i < length / 2; ++i) {
    const auto two = in.pair(i);
    place(i, two.re);
    place(length - 1 - i, two.im);
  }
  if (!isEven()) place(length / 2, in.one(length - 1));
  plan_.transform<N>(memory);
  if (isEven()) split<N>(memory);

  const float twice = isEven() ? 1 : 2;
  Places at = plan_.places();
  (Complex<N>::load(memory) * (isEven() ? scaleOfMean_ * 0.5f : scaleOfMean_)).store(memory);
  for (int32_t k = 1; k <= pairs; ++k) {
    ++at;
    float* const value = memory + 2 * N * *at;
    (conjugate(multiply(Complex<N>::load(value), cosineRoot<N>(k))) * twice).store(value);
  }

  // `at` is that of the last pair now.
  Places up = plan_.places();
  const auto next = [&](int32_t i) {
    if (i == 0) return load<N>(memory);
    if (i <= pairs) return ++up, load<N>(memory + 2 * N * *up);
    if (2 * i == length) return load<N>(memory + N);
    const auto value = load<N>(memory + 2 * N * *at + N);
    --at;
    return value;
  };
  for (int32_t i = 0; i < length / 2; ++i) {
    const auto first = next(2 * i);
    out.setPair(i, {first, next(2 * i + 1)});
  }
  if (!isEven()) out.setOne(length - 1, next(length - 1));
}

template <class In, class Out>
void Axis::inverseCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  const int32_t length = length_, pairs = pairsOf(length);  // each store would have members loaded again
  const auto place = [&](int32_t i, const Lanes<float, N>& value) {
    if (i <= pairs) store(memory + (size_t)2 * N * i, value);
    else store(memory + (size_t)2 * N * (2 * i == length ? 0 : length - i) + N, value);
  };
  for (int32_t i = 0; i < length / 2; ++i) {
    const auto two = in.pair(i);
    place(2 * i, two.re);
    place(2 * i + 1, two.im);
  }
  if (!isEven()) {
    place(length - 1, in.one(length - 1));
    store(memory + N, broadcast<N>(0.0f));
  }
  (Complex<N>::load(memory) * scaleOfMean_).store(memory);
  for (int32_t k = 1; k <= pairs; ++k) {
    float* const value = memory + (size_t)2 * N * k;
    conjugate(multiply(Complex<N>::load(value), cosineRoot<N>(k))).store(value);
  }
  if (isEven()) merge<N>(memory);
  else mirror<N>(memory);
  plan_.transform<N>(memory);

  Places up = plan_.places(), down = plan_.places();
  const auto value = [&](const Places& at) { return Complex<N>::template load<true>(memory + 2 * N * *at); };
  if (isEven()) {
    for (int32_t i = 0; i < length / 2; i += 2, ++up) {
      --down;
      const auto low = value(up), high = value(down);
      out.setPair(i, {low.re, high.im});
      if (i + 1 < length / 2) out.setPair(i + 1, {low.im, high.re});
    }
  } else {
    for (int32_t i = 0; i < length / 2; ++i, ++up) {
      --down;
      out.setPair(i, {value(up).re, value(down).re});
    }
    out.setOne(length - 1, value(up).re);
  }
}

// --- Two sequences at a time --------------------------------------------------------------------------------------
//
// Their convolutions leave values in order.

template <int N>
VEK_INLINE Axis::Two<N> Axis::spectraOfTwo(const float* memory, int32_t k) const {
  const auto a = Complex<N>::load(memory + (size_t)2 * N * k);
  const auto b = conjugate(Complex<N>::load(memory + (size_t)2 * N * (length_ - k)));
  return {a + b, turned(a - b)};
}

template <int N>
VEK_INLINE void Axis::storeTwo(const Two<N>& spectra, float* memory, int32_t k) const {
  const auto& [a, b] = spectra;
  const Complex<N> back = {b.im ^ -0.0f, b.re};
  (a + back).template store<true>(memory + (size_t)2 * N * k);
  conjugate(a - back).template store<true>(memory + (size_t)2 * N * (length_ - k));
}

template <PairsAlone In, class Out>
void Axis::forwardReal(const In& in, const Out& out, float factor, float* memory) const {
  constexpr int N = In::lanes;
  for (int32_t i = 0; i < length_; ++i) in.pair(i).store(memory + (size_t)2 * N * i);
  plan_.transform<N>(memory);
  out.setPair(0, Complex<N>::load(memory) * factor);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    const auto [a, b] = spectraOfTwo<N>(memory, k);
    out.setPair(2 * k - 1, Complex<N>{a.re, b.re} * 0.5f * factor);
    out.setPair(2 * k, Complex<N>{a.im, b.im} * 0.5f * factor);
  }
}

template <PairsAlone In, class Out>
void Axis::inverseReal(const In& in, const Out& out, float factor, float* memory) const {
  constexpr int N = In::lanes;
  in.pair(0).template store<true>(memory);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    const auto re = in.pair(2 * k - 1), im = in.pair(2 * k);
    storeTwo<N>({{re.re, im.re}, {re.im, im.im}}, memory, k);
  }
  plan_.transform<N>(memory);
  for (int32_t i = 0; i < length_; ++i)
    out.setPair(i, Complex<N>::template load<true>(memory + (size_t)2 * N * i) * factor);
}

template <PairsAlone In, class Out>
void Axis::forwardCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  for (int32_t i = 0; i < length_; ++i)
    in.pair(i).store(memory + (size_t)2 * N * (i % 2 == 0 ? i / 2 : length_ - 1 - i / 2));
  plan_.transform<N>(memory);
  out.setPair(0, Complex<N>::load(memory) * scaleOfMean_);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    const auto spectra = spectraOfTwo<N>(memory, k);
    const auto a = multiply(spectra.first, cosineRoot<N>(k)), b = multiply(spectra.second, cosineRoot<N>(k));
    out.setPair(k, {a.re, b.re});
    out.setPair(length_ - k, Complex<N>{a.im, b.im} * -1);
  }
}

template <PairsAlone In, class Out>
void Axis::inverseCosine(const In& in, const Out& out, float* memory) const {
  constexpr int N = In::lanes;
  (in.pair(0) * scaleOfMean_).template store<true>(memory);
  for (int32_t k = 1; k <= pairsOf(length_); ++k) {
    const auto low = in.pair(k), high = in.pair(length_ - k);
    const auto a = multiply(Complex<N>{low.re, high.re}, cosineRoot<N>(k));
    const auto b = multiply(Complex<N>{low.im, high.im}, cosineRoot<N>(k));
    storeTwo<N>({conjugate(a), conjugate(b)}, memory, k);
  }
  plan_.transform<N>(memory);
  for (int32_t i = 0; i < length_; ++i)
    out.setPair(i, Complex<N>::template load<true>(
                       memory + (size_t)2 * N * (i % 2 == 0 ? i / 2 : length_ - 1 - i / 2)));
}

}  // namespace vek
