// Image allocation.
#include "core/vekcore.h"
#include "vek/frame.h"

namespace {

// The stride becomes 0 before the size is checked, so a refused size leaves 0 there along with the
// null result.
void* allocate(VekImageSize size, int32_t* stride, int bytesPerPixel) {
  if (stride == nullptr) return nullptr;
  *stride = 0;
  if (size.width < 1 || size.height < 1) return nullptr;
  // Rows are padded to multiples of 64 bytes: 5 pixels of 3 bytes are 15 and take 64. A row's
  // bytes can exceed 32 bits, hence int64_t.
  const int64_t step = ((int64_t)size.width * bytesPerPixel + 63) / 64 * 64;
  // Dividing first keeps step * height within INT32_MAX, so neither cast below loses anything.
  if (step > INT32_MAX / size.height) return nullptr;
  *stride = (int32_t)step;
  return vekMalloc((int32_t)(step * size.height));
}

}  // namespace

void VEK_CALL vekiFree(void* image) { vekFree(image); }

#define VEK_MALLOC(Type, type, layout, channels)                                               \
  extern "C" Type* VEK_CALL vekiMalloc_##type##_##layout(VekImageSize size, int32_t* stride) { \
    return static_cast<Type*>(allocate(size, stride, channels * sizeof(Type)));                \
  }
#define VEK_MALLOC_ALL(Type, type) \
  VEK_MALLOC(Type, type, C1, 1)    \
  VEK_MALLOC(Type, type, C2, 2)    \
  VEK_MALLOC(Type, type, C3, 3)    \
  VEK_MALLOC(Type, type, C4, 4)    \
  VEK_MALLOC(Type, type, AC4, 4)

VEK_MALLOC_ALL(uint8_t, 8u)
VEK_MALLOC_ALL(uint16_t, 16u)
VEK_MALLOC_ALL(int16_t, 16s)
VEK_MALLOC_ALL(int32_t, 32s)
VEK_MALLOC_ALL(float, 32f)
VEK_MALLOC_ALL(Vek32sc, 32sc)
VEK_MALLOC_ALL(Vek32fc, 32fc)
