// How large an image's values are, how far two images lie apart, and this distance in relation to the second image.
#include <cmath>
#include <limits>

#include "frame/accurate_sums.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "stats/sums.h"
#include "vek/norms.h"

namespace vek {

namespace {

// Named as in the exported functions: the largest magnitude, the sum of magnitudes, the root of the sum of squares.
enum Norm { Inf, L1, L2 };

template <class T>
inline constexpr bool isFloat = std::is_same_v<T, float>;

// Magnitudes of integers are unsigned, so that the one of the lowest signed value fits.
template <class T>
using MagnitudeOf = std::conditional_t<isFloat<T>, float, UnsignedOf<T>>;

template <class T, int N>
VEK_INLINE auto magnitudes(const Lanes<T, N>& x) {
  if constexpr (isFloat<T>) return magnitude(x);
  else if constexpr (std::is_signed_v<T>) return bitsAs<UnsignedOf<T>>(max(x, broadcast<N>(T(0)) - x));
  else return x;
}
template <class T, int N>
VEK_INLINE auto distances(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  if constexpr (isFloat<T>) return magnitude(a - b);
  else return bitsAs<UnsignedOf<T>>(max(a, b) - min(a, b));
}

// --- What is gathered of magnitudes ----------------------------------------------------------------------------------
// add() takes a register of them, 0 from lane `valid` on; value(channel) gives the norm or, for L2, its square. The
// largest one is that of the numbers, if there are any.

template <class M, int Channels>
class Largest {
 public:
  static constexpr int N = lanesAtOnce<M, Channels>;
  static constexpr size_t room = INT32_MAX;
  static constexpr bool mayRepeat = true;

  Largest() { for (auto& lanes : largest_) lanes = broadcast<N>(none); }

  VEK_INLINE void add(auto phase, int, const Lanes<M, N>& x) { largest_[phase()] = max(x, largest_[phase()]); }
  void empty() {}
  double value(int channel) const {
    M largest = none;
    forEachLane<Channels>(largest_, [&](int c, M x) { if (c == channel) largest = std::max(largest, x); });
    return largest < 0 ? std::numeric_limits<double>::quiet_NaN() : largest;
  }

 private:
  static constexpr M none = isFloat<M> ? -1 : 0;  // gives way to every magnitude that is a number

  Lanes<M, N> largest_[phasesOf<Channels>];
};

template <class M, int Channels>
class Total {
 public:
  static constexpr int N = 16 / sizeof(M);  // sums of two registers of distances would not fit the eight there are
  static constexpr size_t room = Sums<M, Channels>::room;

  VEK_INLINE void add(auto phase, int, const Lanes<M, N>& x) { sums_.add(phase(), x); }
  void empty() { sums_.empty(); }
  double value(int channel) const { return (double)sums_[channel]; }

 private:
  Sums<M, Channels> sums_;
};

template <class M, int Channels>
class TotalOfSquares {
  using Square = std::conditional_t<sizeof(M) == 1, uint16_t, uint32_t>;

 public:
  static constexpr int N = 16 / sizeof(M);
  static constexpr size_t room = Sums<Square, Channels>::room / 2;  // squares fill twice the registers

  VEK_INLINE void add(auto phase, int, const Lanes<M, N>& x) { sums_.add(2 * phase(), widenedProduct(x, x)); }
  void empty() { sums_.empty(); }
  double value(int channel) const { return (double)sums_[channel]; }

 private:
  Sums<Square, Channels> sums_;
};

// Sums of floats, in single precision. The last bits depend on the number of lanes, on the elements that each gets and
// on the order in which the lanes meet.
template <Norm norm, int Channels, int lanes>
class FloatLanes {
 public:
  static constexpr int N = Channels == 3 ? lanes / 3 : lanes;
  static constexpr size_t room = mostAdditions;

  VEK_INLINE void add(auto phase, int valid, const Lanes<float, N>& x) {
    const auto values = norm == L2 ? x * x : x;
    if constexpr (N > 4) {
      if (valid < N) {
        // The last elements of a row go to the first four lanes.
        lanes_[0].lo += values.lo;
        if (valid > 4) lanes_[0].lo += values.hi;
        return;
      }
    }
    lanes_[phase()] += values;
  }

  void empty() {
    float x[lanes];
    for (int phase = 0; phase < phasesOf<Channels>; ++phase) store(x + phase * N, lanes_[phase]);
    if constexpr (lanes == 8)
      for (int i = 0; i < 4; ++i) x[i] += x[i + 4];
    for (int c = 0; c < Channels; ++c)
      totals_[c] += Channels == 1   ? (x[0] + x[2]) + (x[1] + x[3])
                    : Channels == 4 ? x[c]
                                    : ((x[c] + x[c + 3]) + x[c + 6]) + x[c + 9];
    for (auto& all : lanes_) all = Lanes<float, N>{};
  }
  double value(int channel) const { return totals_[channel]; }

 private:
  Lanes<float, N> lanes_[phasesOf<Channels>] = {};
  double totals_[Channels] = {};
};

template <Norm norm, class T, int Channels, int lanes>
using Gathered = std::conditional_t<
    norm == Inf, Largest<MagnitudeOf<T>, Channels>,
    std::conditional_t<isFloat<T>, FloatLanes<norm, Channels, lanes>,
                       std::conditional_t<norm == L1, Total<MagnitudeOf<T>, Channels>,
                                          TotalOfSquares<MagnitudeOf<T>, Channels>>>>;

// --- One pass over one or two images --------------------------------------------------------------------------------

template <class G>
struct OfImages : G {
  VEK_INLINE void operator()(auto phase, int valid, const auto& x) {
    this->add(phase, valid, inFirstLanes(valid, magnitudes(x)));
  }
  VEK_INLINE void operator()(auto phase, int valid, const auto& a, const auto& b) {
    this->add(phase, valid, inFirstLanes(valid, distances(a, b)));
  }
};

template <class G>
struct OfDistanceAndReference {
  static constexpr int N = G::N;
  static constexpr size_t room = G::room;
  static constexpr bool mayRepeat = MayRepeat<G>;
  OfImages<G> distance, reference;

  VEK_INLINE void operator()(auto phase, int valid, const auto& a, const auto& b) {
    distance(phase, valid, a, b);
    reference(phase, valid, b);
  }
  void empty() { distance.empty(), reference.empty(); }
};

// --- The same in doubles, for floats --------------------------------------------------------------------------------

template <Norm norm>
double accurate(float a) { return norm == L1 ? std::fabs(a) : (double)a * a; }
template <Norm norm>
double accurate(float a, float b) {
  const double difference = (double)a - b;
  return norm == L1 ? std::fabs(a - b) : difference * difference;
}

// By itself: within other code its loops take up to a fifth longer.
template <Norm norm, class Layout, class... Images>
[[gnu::noinline]] void gatherAccurately(double* value, VekImageSize roi, Images... src) {
  constexpr int channels = Layout::channels;
  constexpr bool one = sizeof...(src) == 1, byColumns = channels == 1 && (one || norm == L1);
  double sums[byColumns ? 2 : channels] = {};
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const auto at = [... row = src.row(y)](size_t i) { return accurate<norm>(loadOne(row + i)...); };
    if constexpr (byColumns && norm == L1) addColumns(sums, roi.width, at);
    else if constexpr (byColumns) addColumnsUnevenly(sums, roi.width, at);
    else if constexpr (channels == 1) addInQuads(sums, roi.width, at);
    else if constexpr (channels == 3 && one && norm == L1) addInEights(sums, roi.width, at);
    else addInPairs(sums, roi.width, at);
  }
  if constexpr (byColumns) value[0] = sums[1] + sums[0];
  else std::copy_n(sums, channels, value);
}

// --- The norms ------------------------------------------------------------------------------------------------------

// The last bits of these depend on the order.
template <Norm norm, class T>
inline constexpr bool isSumOfFloats = isFloat<T> && norm != Inf;
template <Norm norm, class T>
bool wantsAccuracy(VekAccuracyHint hint) { return isSumOfFloats<norm, T> && hint == vekAccuracyHigh; }

// Of one image, or of the difference of two.
template <Norm norm, class Layout, class T, class... More>
void measure(double* result, VekImageSize roi, VekAccuracyHint hint, Image<const T> src, More... second) {
  constexpr int channels = Layout::channels;
  constexpr bool one = sizeof...(second) == 0;
  std::fill_n(result, channels, 0.0);
  if (constexpr int32_t piece = 32768; norm == L2 && one && sizeof(T) == 1 && roi.width > piece) {
    // Wide images of bytes by columns: each piece's norm is rounded.
    for (int32_t x = 0; x < roi.width; x += std::min(piece, roi.width - x)) {
      double norms[channels];
      measure<norm, Layout>(norms, {std::min(piece, roi.width - x), roi.height}, hint,
                            src.from(x, 0, channels), second...);
      for (int c = 0; c < channels; ++c) result[c] += norms[c] * norms[c];
    }
  } else if (wantsAccuracy<norm, T>(hint)) {
    if constexpr (isSumOfFloats<norm, T>) gatherAccurately<norm, Layout>(result, roi, src, second...);
  } else {
    // Squares of 16 bits fill 64 after so many; then the totals meet in doubles.
    constexpr int64_t most = norm == L2 && sizeof(T) == 2 ? 0x80010001 : INT64_MAX;
    const int64_t band = std::clamp<int64_t>(most / roi.width, 1, roi.height);
    constexpr int lanes = channels == 3 ? 12 : norm == L1 && one ? 4 : 8;
    for (int64_t y = 0; y < roi.height; y += band) {
      OfImages<Gathered<norm, T, channels, lanes>> gathered;
      const VekImageSize size = {roi.width, (int32_t)std::min(band, roi.height - y)};
      scanImage<Layout, gathered.N, isSumOfFloats<norm, T>>(gathered, size, src.from(0, y), second.from(0, y)...);
      for (int c = 0; c < channels; ++c) result[c] += gathered.value(c);
    }
  }
  if (norm == L2)
    for (int c = 0; c < channels; ++c) result[c] = std::sqrt(result[c]);
}

template <class T, class... Images>
Check checkImages(const double* result, VekImageSize roi, Images... src) {
  Check check = Check().pointers(src.data..., result);
  if (std::is_same_v<T, uint16_t>) return check.strides(src.stride...).size(roi);
  return check.size(roi).strides(src.stride...);
}

template <Norm norm, class Layout, class T>
VekStatus ofImage(Layout, Image<const T> src, VekImageSize roi, double* result,
                  VekAccuracyHint hint = vekAccuracyDefault) {
  if (Check check = checkImages<T>(result, roi, src)) return check;
  measure<norm, Layout>(result, roi, hint, src);
  return vekStatusOk;
}

template <Norm norm, class Layout, class T>
VekStatus ofDifference(Layout, Image<const T> src1, Image<const T> src2, VekImageSize roi, double* result,
                       VekAccuracyHint hint = vekAccuracyDefault) {
  if (Check check = checkImages<T>(result, roi, src1, src2)) return check;
  measure<norm, Layout>(result, roi, hint, src1, src2);
  return vekStatusOk;
}

template <Norm norm, class Layout, class T>
VekStatus inRelation(Layout, Image<const T> src, Image<const T> reference, VekImageSize roi, double* result,
                     VekAccuracyHint hint = vekAccuracyDefault) {
  if (Check check = checkImages<T>(result, roi, src, reference)) return check;
  constexpr int channels = Layout::channels;
  double distances[channels], references[channels];
  // The root is taken of the quotient, or the quotient of the roots: they differ in the last bit.
  const bool together = channels == 1 || std::is_same_v<T, uint16_t> ||
                        (isFloat<T> && channels == 4 && !wantsAccuracy<norm, T>(hint));
  if (!together) {
    measure<norm, Layout>(references, roi, hint, reference);
    measure<norm, Layout>(distances, roi, hint, src, reference);
  } else if (wantsAccuracy<norm, T>(hint)) {
    if constexpr (isSumOfFloats<norm, T> && channels == 1) {
      double sums[2][1] = {};
      for (ptrdiff_t y = 0; y < roi.height; ++y) {
        const auto a = src.row(y), b = reference.row(y);
        addInQuads(sums[0], roi.width, [=](size_t i) { return accurate<norm>(loadOne(a + i), loadOne(b + i)); });
        addInQuads(sums[1], roi.width, [=](size_t i) { return accurate<norm>(loadOne(b + i)); });
      }
      distances[0] = sums[0][0], references[0] = sums[1][0];
    }
  } else {
    OfDistanceAndReference<Gathered<norm, T, channels, channels == 3 ? 12 : 4>> gathered;
    scanImage<Layout, gathered.N, isSumOfFloats<norm, T>>(gathered, roi, src, reference);
    for (int c = 0; c < channels; ++c)
      distances[c] = gathered.distance.value(c), references[c] = gathered.reference.value(c);
  }

  VekStatus status = vekStatusOk;
  constexpr double least = std::numeric_limits<double>::min();
  for (int c = 0; c < channels; ++c) {
    const double distance = distances[c], reference = references[c];
    // What is no number counts as 0, too, but for the largest magnitude of one channel.
    const bool isZero = norm == Inf && channels == 1 ? reference < least : !(reference >= least);
    if (isZero) {
      result[c] = distance < least ? -std::numeric_limits<double>::quiet_NaN() : HUGE_VAL;
      status = vekStatusZeroDenominatorWarning;
    } else {
      result[c] = norm == L2 && together ? std::sqrt(distance / reference) : distance / reference;
    }
  }
  return status;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define NORMS_WITH(norm, type, layout, ...)                                                                     \
  VEK_IN_IMAGE(vekiNorm_##norm##_##type##_##layout##R, const Element##type, layout, ofImage<norm>, __VA_ARGS__) \
  VEK_IN_TWO_IMAGES(vekiNormDiff_##norm##_##type##_##layout##R, Element##type, layout, ofDifference<norm>,      \
                    __VA_ARGS__)                                                                                \
  VEK_IN_TWO_IMAGES(vekiNormRel_##norm##_##type##_##layout##R, Element##type, layout, inRelation<norm>, __VA_ARGS__)
#define NORMS(norm, type, layout) NORMS_WITH(norm, type, layout, (double*, result))
#define HINTED_NORMS(norm, type, layout) NORMS_WITH(norm, type, layout, (double*, result), (VekAccuracyHint, hint))

#define INTEGER_NORMS(type, layout) NORMS(Inf, type, layout) NORMS(L1, type, layout) NORMS(L2, type, layout)
#define FLOAT_NORMS(type, layout) NORMS(Inf, type, layout) HINTED_NORMS(L1, type, layout) HINTED_NORMS(L2, type, layout)
VEK_OPAQUE_LAYOUTS(INTEGER_NORMS, 8u)
VEK_OPAQUE_LAYOUTS(INTEGER_NORMS, 16u)
VEK_OPAQUE_LAYOUTS(INTEGER_NORMS, 16s)
VEK_OPAQUE_LAYOUTS(FLOAT_NORMS, 32f)
