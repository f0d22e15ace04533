// The transform of `Passes` for long powers of two, in place and with little memory. The values are a picture of two or
// four squares side by side. Its columns are transformed, then what lies at the same place of each square, then the
// squares' rows; and each square is transposed, which puts the values in order.
#pragma once

#include "transform/passes.h"

namespace vek {

class Squares {
 public:
  // Shorter ones have memory for all their values, and fit into a cache.
  static constexpr bool take(int32_t length) { return length >= 1 << 18 && std::has_single_bit((uint32_t)length); }

  // As those of `Passes`.
  Squares(int32_t length, const float* tables);
  int32_t length() const { return length_; }
  size_t tableSize() const { return side_.tableSize() + side() * rootsOfRow(); }
  void fill(float* tables) const;
  // Several sequences are transformed one after the other. Those in four lanes are taken apart for it.
  size_t memorySize(int count) const { return 2 * (size_t)length_ * (count == 4 ? 5 : count) + rowMemorySize(1); }
  size_t rowMemorySize(int) const { return std::max(side_.memorySize(4 * groups()), side_.memorySize(count_)); }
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
  template <int count, bool inverse>
  void joinSquares(int32_t y, float* row) const;
  void transposeRows(int32_t first, float* square) const;

  size_t side() const { return (size_t)side_.length(); }
  // Of four columns at a time; there is memory for two, but not always in the longest rows.
  int groups() const { return length_ < 1 << 26 ? 2 : 1; }

  // The roots that belong to a row of the picture: those between the squares, and for each square those of its columns,
  // as products of the roots of 16 neighbours and those of every 16th column.
  size_t rootsOfRow() const { return 8 + count_ * (32 + side() / 8); }

  int32_t length_;
  int count_;  // of squares
  Passes side_;
  const float* roots_;
};

}  // namespace vek
