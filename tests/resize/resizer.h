// The resize functions by method, element type and channels, on a caller's memory:
//
//   const resize::Resizer<uint8_t> resizer(resize::cubic, src.shape().size(), dst.shape().size(), 3);
//   EXPECT_EQ(resizer(src, dst), vekStatusOk);
#pragma once

#include "kit/picture.h"
#include "vek/resize.h"

namespace resize {

// Lets a test resize pictures through one object that is set up by method, sizes and channels.
// Functions<T> gathers the library's entry points for an element type, and Resizer<T> drives them:
// its constructor asks for the sizes, allocates the spec and fills it, and a call then asks for
// the work buffer and the source offset of its tile before it resizes. Failures of the helper
// calls show up as gtest expectations, while the status of the resize itself goes back to the
// test. The enumerators index a table in Resizer, so their order must match it.
enum Method { nearest, linear, cubic, lanczos2, lanczos3, area };  // area: super-sampling

// What the tests pass to the cubic initialisation: weights that no other formula gives.
inline constexpr float cubicB = 0.25f, cubicC = 0.375f;

// Declared without a body, so an element type that has no specialisation below fails to compile.
template <class T>
struct Functions;

#define RESIZE_QUERIES(type)                                            \
  static constexpr auto getSize = vekiResizeGetSize_##type;             \
  static constexpr auto getBufferSize = vekiResizeGetBufferSize_##type; \
  static constexpr auto getBorderSize = vekiResizeGetBorderSize_##type; \
  static constexpr auto getSrcOffset = vekiResizeGetSrcOffset_##type;   \
  static constexpr auto getSrcRoi = vekiResizeGetSrcRoi_##type;
// Reads a variable named channels from the scope where it is expanded. Counts other than 1 and 3
// take the C4R function.
#define RESIZE_LAYOUTS(Method, type)                   \
  (channels == 1   ? vekiResize##Method##_##type##_C1R \
   : channels == 3 ? vekiResize##Method##_##type##_C3R \
                   : vekiResize##Method##_##type##_C4R)
// borderless and filtering are apart because their functions take different parameters: a
// conditional expression needs one pointer type, and just the filtering ones take a border mode.
// In filtering, antialiasing is tested first, as those functions serve several methods and the
// spec already holds the choice.
#define RESIZE_FUNCTIONS(type, T)                                                                                    \
  template <>                                                                                                        \
  struct Functions<T> {                                                                                              \
    RESIZE_QUERIES(type)                                                                                             \
    static VekStatus init(Method method, VekImageSize src, VekImageSize dst, VekResizeSpec* spec, uint8_t* buffer) { \
      return method == nearest  ? vekiResizeNearestInit_##type(src, dst, spec)                                       \
             : method == area   ? vekiResizeSuperInit_##type(src, dst, spec)                                         \
             : method == linear ? vekiResizeLinearInit_##type(src, dst, spec)                                        \
             : method == cubic  ? vekiResizeCubicInit_##type(src, dst, cubicB, cubicC, spec, buffer)                 \
                                : vekiResizeLanczosInit_##type(src, dst, method == lanczos2 ? 2 : 3, spec, buffer);  \
    }                                                                                                                \
    static auto borderless(Method method, int channels) {                                                            \
      return method == area ? RESIZE_LAYOUTS(Super, type) : RESIZE_LAYOUTS(Nearest, type);                           \
    }                                                                                                                \
    static auto filtering(Method method, bool antialiasing, int channels) {                                          \
      return antialiasing       ? RESIZE_LAYOUTS(Antialiasing, type)                                                 \
             : method == linear ? RESIZE_LAYOUTS(Linear, type)                                                       \
             : method == cubic  ? RESIZE_LAYOUTS(Cubic, type)                                                        \
                                : RESIZE_LAYOUTS(Lanczos, type);                                                     \
    }                                                                                                                \
  };
RESIZE_FUNCTIONS(8u, uint8_t)
RESIZE_FUNCTIONS(16u, uint16_t)
RESIZE_FUNCTIONS(16s, int16_t)
RESIZE_FUNCTIONS(32f, float)

template <>
struct Functions<double> {
  // There is no borderless here, so code for any element type must not name it unless T is smaller
  // than 8 bytes.
  RESIZE_QUERIES(64f)
  static VekStatus init(Method, VekImageSize src, VekImageSize dst, VekResizeSpec* spec, uint8_t*) {
    // The method is ignored, so it is up to the caller to ask for linear, as forEachResize does.
    return vekiResizeLinearInit_64f(src, dst, spec);
  }
  static auto filtering(Method, bool, int channels) { return RESIZE_LAYOUTS(Linear, 64f); }
};

// The same for all types.
inline VekStatus initAntialiasing(Method method, VekImageSize src, VekImageSize dst, VekResizeSpec* spec,
                                  uint8_t* buffer) {
  // Whatever is neither linear nor cubic ends in the Lanczos call, with three lobes unless it is
  // lanczos2. So nearest and area must not be combined with antialiasing.
  return method == linear  ? vekiResizeAntialiasingLinearInit(src, dst, spec, buffer)
         : method == cubic ? vekiResizeAntialiasingCubicInit(src, dst, cubicB, cubicC, spec, buffer)
                           : vekiResizeAntialiasingLanczosInit(src, dst, method == lanczos2 ? 2 : 3, spec, buffer);
}

template <class T>
class Resizer {
 public:
  Resizer(Method method, VekImageSize src, VekImageSize dst, int channels, bool antialiasing = false)
      : method_(method), antialiasing_(antialiasing), channels_(channels), dst_(dst),
        sizes_(src, dst, method, antialiasing), spec_(sizes_.spec) {
    // Needed during the initialisation alone, so it ends with the constructor, while the spec
    // lives on in spec_.
    const kit::CallerMemory buffer(sizes_.init);
    // Both candidates have the same signature, which lets the condition choose between them. A
    // warning fails here too, as the status must equal vekStatusOk.
    EXPECT_EQ((antialiasing ? initAntialiasing : Functions<T>::init)(method, src, dst, spec(), buffer.begin()),
              vekStatusOk);
  }

  VekResizeSpec* spec() const { return spec_.as<VekResizeSpec>(); }

  // Makes a tile. `src` is the first pixel of the whole source, `dst` that of the tile.
  VekStatus operator()(const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageRect tile,
                       VekBorderMode mode = vekBorderReplicate) const {
    const VekImagePoint offset{tile.x, tile.y};
    const VekImageSize size{tile.width, tile.height};
    int32_t workSize = 0;
    // Statuses above vekStatusOk pass here, unlike in the checks for equality around it.
    EXPECT_GE(Functions<T>::getBufferSize(spec(), size, channels_, &workSize), vekStatusOk);
    const kit::CallerMemory work(workSize);
    VekImagePoint from;
    EXPECT_EQ(Functions<T>::getSrcOffset(spec(), offset, &from), vekStatusOk);
    // The offset comes in pixels and is turned into bytes: for uint16_t, 3 channels, a stride of
    // 640 and from = (10, 2) it is 2 * 640 + 10 * 3 * 2 = 1340. The cast of sizeof keeps the sum
    // signed, and a negative one still moves the address back, as unsigned addition wraps.
    const int32_t start = from.y * srcStride + from.x * channels_ * (int)sizeof(T);
    src = reinterpret_cast<const T*>((uintptr_t)src + (uintptr_t)start);
    // Has to be decided at compile time: for double the branch would name a function that does not
    // exist.
    if constexpr (sizeof(T) < 8)
      if (method_ == nearest || method_ == area)
        return Functions<T>::borderless(method_, channels_)(src, srcStride, dst, dstStride, offset, size, spec(),
                                                            work.begin());
    return Functions<T>::filtering(method_, antialiasing_, channels_)(src, srcStride, dst, dstStride, offset, size,
                                                                      mode, nullptr, spec(), work.begin());
  }
  // The tile is the size given to the constructor, not that of `dst`, so the picture must be at
  // least that large.
  VekStatus operator()(const kit::Picture<T>& src, const kit::Picture<T>& dst) const {
    return (*this)(src.data(), src.stride(), dst.data(), dst.stride(), {0, 0, dst_.width, dst_.height});
  }

 private:
  struct Sizes {
    int32_t spec = 0, init = 0;

    Sizes(VekImageSize src, VekImageSize dst, Method method, bool antialiasing) {
      // Indexed by Method: lanczos2 (3) and lanczos3 (4) share a code, so the size query is not
      // told the number of lobes.
      constexpr VekInterpolationMethod codes[] = {vekInterpNearest, vekInterpLinear, vekInterpCubic, vekInterpLanczos,
                                                  vekInterpLanczos, vekInterpSuperSampling};
      EXPECT_EQ(Functions<T>::getSize(src, dst, codes[method], antialiasing, &spec, &init), vekStatusOk);
    }
  };

  const Method method_;
  const bool antialiasing_;
  const int channels_;
  const VekImageSize dst_;
  // Must stay declared before spec_: members are initialised in this order, and spec_ is allocated
  // with the size found here.
  const Sizes sizes_;
  const kit::CallerMemory spec_;
};

// f(method, channels) for all resizes to any size that exist for the type.
template <class T, class F>
void forEachResize(F f) {
  // Makes 5 * 3 = 15 calls for the smaller types and 3 for double, which has linear only. area is
  // left out.
  for (const Method method : {nearest, linear, cubic, lanczos2, lanczos3})
    for (const int channels : {1, 3, 4})
      if (sizeof(T) < 8 || method == linear) f(method, channels);
}

}  // namespace resize
