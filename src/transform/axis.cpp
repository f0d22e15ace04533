#include "transform/axis.h"

#include <bit>
#include <cmath>

#include "frame/c_math.h"

namespace vek {

namespace {

// Powers of two from here on have no room for all roots of the split.
constexpr int32_t longAxis = 1 << 20;

}  // namespace

Axis::Axis(AxisKind kind, int32_t length, const float* tables)
    : kind_(kind), length_(length),
      plan_(kind != AxisKind::complex && length % 2 == 0 ? length / 2 : length, tables), tableSize_(plan_.tableSize()),
      scaleOfMean_((float)(1 / std::sqrt((double)length))) {
  const auto take = [&](size_t values) -> const float* {
    const size_t start = tableSize_;
    tableSize_ += 2 * values;
    return tables && values > 0 ? tables + start : nullptr;
  };
  const bool isSplit = kind != AxisKind::complex && length % 2 == 0;
  const bool isLong = isSplit && length >= longAxis && std::has_single_bit((uint32_t)length);
  splitRoots_ = take(!isSplit ? 0 : isLong ? 1024 : length / 4 + 1);
  coarseRoots_ = take(isLong ? length / 4096 + 1 : 0);
  cosineRoots_ = take(kind == AxisKind::cosine ? length / 2 + 1 : 0);
}

void Axis::fill(float* tables) const {
  plan_.fill(tables);
  const Axis axis(kind_, length_, tables);
  // Roots from `from` up to the table that follows.
  const auto write = [&](const float* from, size_t count, int64_t distance, int64_t n) {
    float* to = tables + (from - tables);
    for (size_t k = 0; k < count; ++k, to += 2) writeRoot(distance * (int64_t)k, n, to);
  };
  if (axis.coarseRoots_) {
    write(axis.splitRoots_, 1024, 1, length_);
    write(axis.coarseRoots_, length_ / 4096 + 1, 1024, length_);
  } else if (axis.splitRoots_) {
    write(axis.splitRoots_, length_ / 4 + 1, 1, length_);
  }
  if (axis.cosineRoots_) {
    const double scale = 1 / std::sqrt(2.0 * length_), angle = 1.57079632679489661923 / length_;
    float* to = tables + (axis.cosineRoots_ - tables);
    for (int32_t k = 0; k <= length_ / 2; ++k, to += 2) {
      to[0] = (float)(scale * c_math::cos(angle * k));
      to[1] = (float)(-scale * c_math::sin(angle * k));
    }
  }
}

}  // namespace vek
