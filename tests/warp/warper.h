// The warp functions by method, element type and channels, on specs of exactly the reported sizes.
#pragma once

#include <type_traits>

#include "kit/picture.h"
#include "vek/warp.h"

namespace warp {

enum Method { nearest, linear, cubic };
// Indexed by Method, so both lists have to keep the same order.
inline constexpr VekInterpolationMethod codes[] = {vekInterpNearest, vekInterpLinear, vekInterpCubic};
// Reaches from -1073741824 to 1073741822 in both directions, so it has room for negative
// coordinates, and x + width is 1073741823, which still fits an int32_t.
inline constexpr VekImageRect whole = {-1073741824, -1073741824, 2147483647, 2147483647};

// What the tests pass to the cubic initialisations: weights that no other formula gives.
inline constexpr double cubicB = 0.25, cubicC = 0.375;

// Needs a variable `channels` where it is used; any number but 1 and 3 gives the function for four
// channels.
#define WARP_LAYOUTS(Kind, Method, type)                         \
  (channels == 1   ? vekiWarp##Kind##Method##_##type##_C1R       \
   : channels == 3 ? vekiWarp##Kind##Method##_##type##_C3R       \
                   : vekiWarp##Kind##Method##_##type##_C4R)
#define WARP_METHODS(Kind, type)                                 \
  (method == nearest  ? WARP_LAYOUTS(Kind, Nearest, type)        \
   : method == linear ? WARP_LAYOUTS(Kind, Linear, type)         \
                      : WARP_LAYOUTS(Kind, Cubic, type))

// For double the flag isPerspective is ignored and an affine function comes back, so callers must
// not ask for a perspective warp of that type.
template <class T>
auto operation(bool isPerspective, Method method, int channels) {
  if constexpr (std::is_same_v<T, uint8_t>)
    return isPerspective ? WARP_METHODS(Perspective, 8u) : WARP_METHODS(Affine, 8u);
  else if constexpr (std::is_same_v<T, uint16_t>)
    return isPerspective ? WARP_METHODS(Perspective, 16u) : WARP_METHODS(Affine, 16u);
  else if constexpr (std::is_same_v<T, int16_t>)
    return isPerspective ? WARP_METHODS(Perspective, 16s) : WARP_METHODS(Affine, 16s);
  else if constexpr (std::is_same_v<T, float>)
    return isPerspective ? WARP_METHODS(Perspective, 32f) : WARP_METHODS(Affine, 32f);
  else
    return WARP_METHODS(Affine, 64f);
}

// Not every field counts for every Spec: roi is used only with a perspective matrix, direction
// only with a matrix of either kind, and valueB and valueC only with the cubic method. src and dst
// have no sizes of their own and must be set.
struct Request {
  Method method = linear;
  VekImageSize src, dst;
  VekElementType type = vekElement8u;
  int channels = 1;
  VekBorderMode border = vekBorderUnchanged;
  const double* borderValue = nullptr;
  int smoothEdge = 0;
  VekTransformDirection direction = vekMapDstToSrc;
  VekImageRect roi = whole;
  double valueB = cubicB, valueC = cubicC;
};

using Affine = double[2][3];
using Perspective = double[3][3];
using Corners = double[4][2];

// A spec of the reported size, with the statuses of its making.
class Spec {
 public:
  // Works in two steps, like the other public constructors: the delegated one asks for the sizes
  // and gets the memory, then the body initialises the spec in it. The second step runs even if
  // the first one failed, so a test can look at both statuses.
  Spec(const Request& r, const Affine& m)
      : Spec([&](int32_t* size, int32_t* init) {
          return vekiWarpAffineGetSize(r.src, r.dst, r.type, m, codes[r.method], r.direction, r.border, size, init);
        }) {
    // Nearest and linear initialisations take the same arguments; cubic ones also need the two
    // weights and the buffer.
    const auto init = [&](auto make) {
      status = make(r.src, r.dst, r.type, m, r.direction, r.channels, r.border, r.borderValue, r.smoothEdge,
                    get());
    };
    if (r.method == nearest) init(vekiWarpAffineNearestInit);
    else if (r.method == linear) init(vekiWarpAffineLinearInit);
    else status = vekiWarpAffineCubicInit(r.src, r.dst, r.type, m, r.direction, r.channels, r.valueB, r.valueC,
                                          r.border, r.borderValue, r.smoothEdge, get(), buffer_.begin());
  }
  Spec(const Request& r, const Perspective& m)
      : Spec([&](int32_t* size, int32_t* init) {
          return vekiWarpPerspectiveGetSize(r.src, r.roi, r.dst, r.type, m, codes[r.method], r.direction, r.border,
                                            size, init);
        }) {
    if (r.method == cubic)
      status = vekiWarpPerspectiveCubicInit(r.src, r.roi, r.dst, r.type, m, r.direction, r.channels, r.valueB, r.valueC,
                                            r.border, r.borderValue, r.smoothEdge, get(), buffer_.begin());
    else
      status = (r.method == nearest ? vekiWarpPerspectiveNearestInit : vekiWarpPerspectiveLinearInit)(
          r.src, r.roi, r.dst, r.type, m, r.direction, r.channels, r.border, r.borderValue, r.smoothEdge, get());
  }
  // The corners stand in for matrix and direction, so r.direction and r.roi have no effect here.
  Spec(const Request& r, const Corners& from, const Corners& to, VekWarpKind kind)
      : Spec([&](int32_t* size, int32_t* init) {
          return vekiWarpQuadGetSize(r.src, from, r.dst, to, kind, r.type, codes[r.method], r.border, size, init);
        }) {
    if (r.method == cubic)
      status = vekiWarpQuadCubicInit(r.src, from, r.dst, to, kind, r.type, r.channels, r.valueB, r.valueC, r.border,
                                     r.borderValue, r.smoothEdge, get(), buffer_.begin());
    else
      status = (r.method == nearest ? vekiWarpQuadNearestInit : vekiWarpQuadLinearInit)(
          r.src, from, r.dst, to, kind, r.type, r.channels, r.border, r.borderValue, r.smoothEdge, get());
  }

  VekWarpSpec* get() const { return memory_.as<VekWarpSpec>(); }
  size_t size() const { return memory_.size(); }

  VekStatus sizeStatus, status = vekStatusOk;

 private:
  struct Sizes {
    // These sizes are what gets allocated if the query fails before it writes its own, so that the
    // initialisation still has memory to be called with.
    int32_t spec = 304, init = 64;
    VekStatus status;
  };
  // Runs the query before any member exists, because the memory has to be made at the size that
  // the query reports. The constraint admits only callables that take the two pointers for the
  // sizes.
  template <class F>
    requires std::is_invocable_v<F, int32_t*, int32_t*>
  explicit Spec(F getSize) : Spec([&] {
    Sizes sizes;
    sizes.status = getSize(&sizes.spec, &sizes.init);
    return sizes;
  }()) {}
  explicit Spec(Sizes sizes)
      : sizeStatus(sizes.status), memory_(sizes.spec), buffer_(sizes.init) {}

  kit::CallerMemory memory_, buffer_;
};

// Makes a tile, whose first pixel `dst` is.
template <class T>
VekStatus run(bool isPerspective, Method method, int channels, const Spec& spec, const T* src, int32_t srcStride,
              T* dst, int32_t dstStride, VekImageRect tile) {
  int32_t workSize = 0;
  // The size is asked for this very tile, so each tile gets work memory of its own. Statuses above
  // vekStatusOk pass too; a failure is noted, but the warp is called all the same.
  EXPECT_GE(vekiWarpGetBufferSize(spec.get(), {tile.width, tile.height}, &workSize), vekStatusOk);
  const kit::CallerMemory work(workSize);
  // `dst` already points to the tile's first pixel, while tile.x and tile.y tell where that pixel
  // lies in the whole destination. Both have to fit together.
  return operation<T>(isPerspective, method, channels)(src, srcStride, dst, dstStride, {tile.x, tile.y},
                                                       {tile.width, tile.height}, spec.get(), work.begin());
}

// Makes the whole destination.
template <class T>
VekStatus run(bool isPerspective, Method method, const Spec& spec, const kit::Picture<T>& src,
              const kit::Picture<T>& dst) {
  // The channels are those of the source, so the destination must have as many.
  return run<T>(isPerspective, method, src.channels(), spec, src.data(), src.stride(), dst.data(), dst.stride(),
                {0, 0, dst.shape().width, dst.shape().height});
}

}  // namespace warp
