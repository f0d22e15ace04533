// The transform of `Passes` for any length, as a convolution with a chirp: it is multiplied by one, transformed at a
// better length, multiplied by the chirp's spectrum, transformed back and multiplied again. Values keep their order.
//
// The first step of the longer transform splits a sequence in four quarters, which stay in four lanes until the last
// step joins them; or four sequences are in the lanes, with the same results.
#pragma once

#include "transform/passes.h"

namespace vek {

class Chirp {
 public:
  // As those of `Passes`.
  Chirp(int32_t length, const float* tables);
  int32_t length() const { return length_; }
  size_t tableSize() const { return tableSize_; }
  void fill(float* tables) const;
  // A single sequence has its values there, too.
  size_t memorySize(int count) const {
    return count == 1 ? 2 * (size_t)length_ + rowMemorySize(1) : 2 * (size_t)paddedLength() * count;
  }
  size_t rowMemorySize(int) const { return 2 * (size_t)paddedLength(); }
  template <int N>
  void transform(float* data) const;
  bool takesImages() const { return true; }
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                        float* memory) const;
  template <bool inverse>
  void transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const;

 private:
  template <bool inverse>
  void transformRow(const float* from, float* to, float factor, float* memory) const;
  // The values of four sequences, from get(i) to put(i, values).
  template <class Get, class Put>
  void transformLanes(const Get& get, const Put& put, float* memory) const;

  template <int N, bool isSame>
  auto rootsOf(int32_t i) const;

  // A quarter of them, and three more: the squares of four roots may go beyond it.
  int32_t rootCount() const { return quarter() + 3; }
  int32_t quarter() const { return quarter_.length(); }
  int32_t paddedLength() const { return 4 * quarter(); }

  int32_t length_;
  Passes quarter_;
  size_t tableSize_;
  const float* roots_;     // exp(-2 pi i k / paddedLength)
  const float* chirp_;
  const float* spectrum_;  // of the conjugate chirp, where the passes leave it, with quarters in lanes
};

}  // namespace vek
