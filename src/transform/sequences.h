// Complex values of several sequences, one per lane, and how sequences lie in an image.
//
// A sequence has values, each `next` bytes from the one before, which are also taken two at a time: pair i is the parts
// of complex value i, `step` bytes from the pair before. The kinds of sequences differ in how their lanes lie side by
// side:
//   one(i), setOne(i, lanes)    pair(i), setPair(i, complex)    from(i): the sequence from value i on
// Some are never taken apart, and have pairs alone: columns of complex values, and real sequences two at a time.
#pragma once

#include "frame/complex.h"
#include "frame/float_pairs.h"
#include "frame/image.h"

namespace vek {

// One complex value for all lanes.
template <int N>
VEK_INLINE Complex<N> inAllLanes(const float* from) { return {broadcast<N>(from[0]), broadcast<N>(from[1])}; }

template <bool isExchanged, int N>
VEK_INLINE Complex<N> exchanged(const Complex<N>& z) {
  if constexpr (isExchanged) return {z.im, z.re};
  else return z;
}

// Four complex values of one sequence, whose parts are side by side.
VEK_INLINE Complex<4> loadFour(const float* from) { return load<4>(reinterpret_cast<const Complex32f*>(from)); }
VEK_INLINE void storeFour(float* to, const Complex<4>& z) { storePixels<C1>(reinterpret_cast<Complex32f*>(to), z); }

// Value i of sequence k takes the place of value k of sequence i.
VEK_INLINE void transpose(Complex<4> (&x)[4]) {
  Lanes<float, 4> re[] = {x[0].re, x[1].re, x[2].re, x[3].re}, im[] = {x[0].im, x[1].im, x[2].im, x[3].im};
  transpose(re);
  transpose(im);
  VEK_UNROLL
  for (int i = 0; i < 4; ++i) x[i] = {re[i], im[i]};
}

// --- Kinds of sequences -------------------------------------------------------------------------------------------

template <class T>
VEK_INLINE T* moved(T* from, ptrdiff_t bytes) {
  return reinterpret_cast<T*>(reinterpret_cast<uintptr_t>(from) + (uintptr_t)bytes);
}

template <class T>
struct OneSequence {
  static constexpr int lanes = 1;
  T* start;
  ptrdiff_t next, step;

  Lanes<float, 1> one(ptrdiff_t i) const { return load<1>(moved(start, i * next)); }
  void setOne(ptrdiff_t i, const Lanes<float, 1>& x) const { store(moved(start, i * next), x); }
  Complex<1> pair(ptrdiff_t i) const {
    T* const at = moved(start, i * step);
    return {load<1>(at), load<1>(moved(at, next))};
  }
  void setPair(ptrdiff_t i, const Complex<1>& x) const {
    T* const at = moved(start, i * step);
    store(at, x.re);
    store(moved(at, next), x.im);
  }
  OneSequence from(ptrdiff_t i) const { return {moved(start, i * next), next, step}; }
};

// The channels of pixels: lanes lie side by side. Where there are three, the fourth lane is 0.
template <class T, int colours>
struct PixelFloats {
  static constexpr int lanes = 4;
  T* start;
  ptrdiff_t next, step;

  VEK_INLINE static Lanes<float, 4> get(T* from) {
    if constexpr (colours == 4) return load<4>(from);
    else return loadThree(from);
  }
  VEK_INLINE static void set(T* to, const Lanes<float, 4>& x) {
    if constexpr (colours == 4) store(to, x);
    else storeThree(to, x);
  }
  VEK_INLINE Lanes<float, 4> one(ptrdiff_t i) const { return get(moved(start, i * next)); }
  VEK_INLINE void setOne(ptrdiff_t i, const Lanes<float, 4>& x) const { set(moved(start, i * next), x); }
  VEK_INLINE Complex<4> pair(ptrdiff_t i) const {
    T* const at = moved(start, i * step);
    return {get(at), get(moved(at, next))};
  }
  VEK_INLINE void setPair(ptrdiff_t i, const Complex<4>& x) const {
    T* const at = moved(start, i * step);
    set(at, x.re);
    set(moved(at, next), x.im);
  }
  PixelFloats from(ptrdiff_t i) const { return {moved(start, i * next), next, step}; }
};

// Four sequences anywhere. Where fewer are left, the last stands for the missing ones.
template <class T>
struct FourSequences {
  static constexpr int lanes = 4;
  T* start[4];
  ptrdiff_t next, step;

  VEK_INLINE Lanes<float, 4> get(ptrdiff_t at) const {
    const auto lane = [&](int i) { return loadOne(moved(start[i], at)); };
    return {Vector<float>{lane(0), lane(1), lane(2), lane(3)}};
  }
  VEK_INLINE void set(ptrdiff_t at, const Lanes<float, 4>& x) const {
    for (int i = 0; i < 4; ++i) storeOne(moved(start[i], at), x.v[i]);
  }
  VEK_INLINE Lanes<float, 4> one(ptrdiff_t i) const { return get(i * next); }
  VEK_INLINE void setOne(ptrdiff_t i, const Lanes<float, 4>& x) const { set(i * next, x); }
  VEK_INLINE Complex<4> pair(ptrdiff_t i) const { return {get(i * step), get(i * step + next)}; }
  VEK_INLINE void setPair(ptrdiff_t i, const Complex<4>& x) const {
    set(i * step, x.re);
    set(i * step + next, x.im);
  }
  FourSequences from(ptrdiff_t i) const {
    FourSequences moved = *this;
    for (T*& at : moved.start) at = vek::moved(at, i * next);
    return moved;
  }
};

// The same where the parts of a pair are neighbours: rows of real or complex values, and columns of complex ones.
template <class T>
struct FourOfPairs : FourSequences<T> {
  VEK_INLINE Complex<4> pair(ptrdiff_t i) const {
    const auto from = [&](int lane) { return moved(this->start[lane], i * this->step); };
    const Lanes<float, 8> pairs = {{loadPairs(from(0), from(1))}, {loadPairs(from(2), from(3))}};
    return {evenLanes(pairs), oddLanes(pairs)};
  }
  VEK_INLINE void setPair(ptrdiff_t i, const Complex<4>& x) const {
    const auto pairs = interleaved(x.re, x.im);
    const auto to = [&](int lane) { return moved(this->start[lane], i * this->step); };
    storePairs(pairs.lo.v, to(0), to(1));
    storePairs(pairs.hi.v, to(2), to(3));
  }
  FourOfPairs from(ptrdiff_t i) const { return {FourSequences<T>::from(i)}; }
};

// Four columns of complex values side by side.
template <class T>
struct FourColumns {
  static constexpr int lanes = 4;
  T* start;
  ptrdiff_t step;

  // By a distance in bytes, and by the number of the row.
  VEK_INLINE Complex<4> at(ptrdiff_t distance) const { return loadFour(moved(start, distance)); }
  VEK_INLINE void set(ptrdiff_t distance, const Complex<4>& x) const { storeFour(moved(start, distance), x); }
  VEK_INLINE Complex<4> pair(ptrdiff_t i) const { return at(i * step); }
  VEK_INLINE void setPair(ptrdiff_t i, const Complex<4>& x) const { set(i * step, x); }
  FourColumns from(ptrdiff_t i) const { return {moved(start, i * step), step}; }
};

// Real sequences as the parts of complex ones. Those that are alone have no imaginary parts.
template <class S>
struct AsParts {
  static constexpr int lanes = S::lanes;
  S re, im;
  bool areAlone;

  VEK_INLINE Complex<lanes> pair(ptrdiff_t i) const {
    return {re.one(i), areAlone ? broadcast<lanes>(0.0f) : im.one(i)};
  }
  VEK_INLINE void setPair(ptrdiff_t i, const Complex<lanes>& x) const {
    re.setOne(i, x.re);
    if (!areAlone) im.setOne(i, x.im);
  }
};

template <class S>
concept PairsAlone = !requires(const S& s) { s.one(0); };

}  // namespace vek
