// Direct sums of products of floats under windows. The order of additions decides the last bits: each of these takes
// the columns of a row in groups, and adds up a group's products in a way of its own. It is the same for every pixel;
// products with pixels outside the image are left out.
#pragma once

#include "correlation/overlay.h"

namespace vek {

// What the orders have in common, by the size of their groups. In an order with groups of 8, what no group holds comes
// after the groups of all rows.
template <int columns>
struct GroupsOf {
  static constexpr int group = columns;
  static constexpr bool restLast = columns == 8, fromBottom = false;
  static constexpr float start = columns == 8 ? -0.0f : 0.0f;
};

// `add` gives the running sum `a` with the n products p(0) to p(n - 1) of a group. Products that are left out are -0,
// which changes no sum.
struct FullOrder : GroupsOf<8> {
  template <int n>
  VEK_INLINE static auto add(auto a, auto p) {
    return ((((p(4) + p(5)) + (p(6) + p(7))) + a + p(0)) + p(3)) + (p(1) + p(2));
  }
};

struct ValidOrderC3 : GroupsOf<8> {
  template <int n>
  VEK_INLINE static auto add(auto a, auto p) {
    return (((a + p(0) + p(3)) + (p(1) + p(2))) + p(4) + p(5)) + (p(6) + p(7));
  }
};

struct FullOrderC4 : GroupsOf<4> {
  static constexpr bool fromBottom = true;
  template <int n>
  VEK_INLINE static auto add(auto a, auto p) {
    if constexpr (n == 4) return (p(0) + a) + ((p(1) + p(2)) + p(3));
    else return ((a + p(0)) + p(1)) + p(2);
  }
};

struct ValidOrderC4 : GroupsOf<4> {
  template <int n>
  VEK_INLINE static auto add(auto a, auto p) {
    if constexpr (n == 4) return ((p(2) + p(1)) + p(0)) + (p(3) + a);
    else if constexpr (n == 3) return (p(1) + p(0)) + (p(2) + a);
    else return (a + p(1)) + p(0);
  }
};

// For templates.
struct MatchingOrder : GroupsOf<4> {
  template <int n>
  VEK_INLINE static auto add(auto a, auto p) {
    return (p(1) + p(2)) + (p(3) + (a + p(0)));
  }
};

// dst = the sums for `count` windows whose first one has its top left pixel at (x, y), which may lie outside the image.
// Images of words have one channel, and small kernels, all finite.
template <class Order, class T>
void sumProducts(const Overlay<T, float>& overlay, int32_t x, int32_t y, VekImageSize count, Image<float> dst);

}  // namespace vek
