// Dot products of images and of columns. The order of the additions in double precision is part of the results.
#include "frame/accurate_sums.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/dotprod.h"

namespace vek {

namespace {

// Exact sums of products of 8- and 16-bit elements. A product's halves are summed apart: so many of each fit a lane.
template <class T, int Channels>
struct ExactProducts {
  static constexpr int N = 8, phases = phasesOf<Channels>;
  static constexpr size_t room = 65536;
  static constexpr bool needsAllRegisters = true;
  using HighLane = std::conditional_t<std::is_signed_v<T>, int32_t, uint32_t>;

  Lanes<uint32_t, N> low[phases] = {}, high[phases] = {};
  std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t> sums[Channels] = {};

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& src1, const Lanes<T, N>& src2) {
    const auto a = inFirstLanes(valid, widen16(src1)), b = widen16(src2);
    low[phase()] += widen(bitsAs<uint16_t>(a * b));
    if constexpr (sizeof(T) == 2) high[phase()] += bitsAs<uint32_t>(widen(highProduct(a, b)));
  }

  void empty() {
    forEachLane<Channels>(low, [&](int channel, uint32_t sum) { sums[channel] += sum; });
    forEachLane<Channels>(high, [&](int channel, uint32_t sum) { sums[channel] += (HighLane)sum * INT64_C(65536); });
    for (int phase = 0; phase < phases; ++phase) low[phase] = high[phase] = Lanes<uint32_t, N>{};
  }

 private:
  VEK_INLINE static auto widen16(const Lanes<T, N>& a) {
    if constexpr (sizeof(T) == 1) return widen(a);
    else return a;
  }
};

// The same of a single channel, whose neighbours may be summed at once. Elements are taken as signed, so not for 16u.
template <class T>
struct ExactPairs {
  static constexpr int N = 16 / sizeof(T);  // with more, longer parts of rows are left over
  static constexpr size_t room = 32768;

  Lanes<uint32_t, N / 2> low[1] = {}, high[1] = {};
  int64_t sums[1] = {};

  VEK_INLINE void operator()(auto, int valid, const Lanes<T, N>& src1, const Lanes<T, N>& src2) {
    const auto a = inFirstLanes(valid, src1);
    if constexpr (sizeof(T) == 1) {
      low[0] += bitsAs<uint32_t>(pairProducts(widenSigned(a), widenSigned(src2)));
    } else {
      const auto pairs = pairProducts(a, src2);
      low[0] += bitsAs<uint32_t>(pairs);
      high[0] += bitsAs<uint32_t>((pairs - 1) >> 16);  // the largest sum, 2^31, has wrapped
    }
  }

  void empty() {
    low[0] -= high[0] << 16;  // it had whole sums
    forEachLane<1>(low, [&](int, uint32_t sum) { sums[0] += sum; });
    forEachLane<1>(high, [&](int, int32_t sum) { sums[0] += sum * INT64_C(65536); });
    low[0] = high[0] = Lanes<uint32_t, N / 2>{};
  }
};

// Sums in double precision, of which one row adds to those of the rows before it.
template <class Layout, class T>
struct OrderedProducts {
  // One channel has several sums: integers four that meet at the end of a row, floats those of even and of odd columns.
  static constexpr bool byColumns = Layout::channels == 1 && std::is_floating_point_v<T>;
  double sums[byColumns ? 2 : Layout::colours] = {};

  void addRow(const T* src1, const T* src2, size_t width) {
    const auto product = [=](size_t i) { return (double)loadOne(src1 + i) * (double)loadOne(src2 + i); };
    if constexpr (byColumns) {
      auto sum = load<2>(sums);
      for (size_t i = 0; i + 2 <= width; i += 2) sum += toDouble(load<2>(src1 + i)) * toDouble(load<2>(src2 + i));
      store(sums, sum);
      if (width % 2 != 0) sums[0] += product(width - 1);
    } else {
      const size_t x = Layout::channels > 1 ? 0 : addInLanes<4>(sums, 0, width / 8 * 8, product);
      addInLanes<1, 1, Layout::channels>(sums, x, width - x, product);
    }
  }
};

template <class Layout, class T>
VekStatus dotProd(Layout, Image<const T> src1, Image<const T> src2, VekImageSize roi, double* dotProduct,
                  VekAccuracyHint = vekAccuracyDefault) {
  if (Check check = Check()
                        .pointers(src1.data, src2.data, dotProduct)
                        .size(roi)
                        .require(src1.stride != 0 && src2.stride != 0, vekStatusInvalidSize))
    return check;

  if constexpr (sizeof(T) <= 2 && writesAll<Layout>) {
    constexpr bool byPairs = Layout::channels == 1 && !std::is_same_v<T, uint16_t>;
    std::conditional_t<byPairs, ExactPairs<T>, ExactProducts<T, Layout::channels>> products;
    scanImage<Layout, products.N>(products, roi, src1, src2);
    std::copy(std::begin(products.sums), std::end(products.sums), dotProduct);
  } else {
    OrderedProducts<Layout, T> products;
    for (int32_t y = 0; y < roi.height; ++y) products.addRow(src1.row(y), src2.row(y), roi.width);
    if (products.byColumns) dotProduct[0] = products.sums[0] + products.sums[1];
    else std::copy(std::begin(products.sums), std::end(products.sums), dotProduct);
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DOT_PROD(type, layout) \
  VEK_IN_TWO_IMAGES(vekiDotProd_##type##64f_##layout##R, Element##type, layout, dotProd, (double*, dotProduct))
VEK_LAYOUTS(DOT_PROD, 8u)
VEK_LAYOUTS(DOT_PROD, 16u)
VEK_LAYOUTS(DOT_PROD, 16s)
VEK_LAYOUTS(DOT_PROD, 32u)
VEK_LAYOUTS(DOT_PROD, 32s)

#define DOT_PROD_HINT(type, layout)                                                                             \
  VEK_IN_TWO_IMAGES(vekiDotProd_##type##64f_##layout##R, Element##type, layout, dotProd, (double*, dotProduct), \
                    (VekAccuracyHint, hint))
VEK_LAYOUTS(DOT_PROD_HINT, 32f)
