/* The library's version, and images from its own allocator. */
#ifndef VEK_FRAME_H
#define VEK_FRAME_H

#include "types.h"

typedef struct VekVersionRecord {
  int32_t major;
  int32_t minor;
  int32_t update;
  int32_t revision;
  char cpuTag[4]; /* the processor the build was made for: "q5" */
  const char* libraryName;
  const char* versionText;
  const char* buildDateText;
} VekVersionRecord;

/* The constant record of this build. */
VEKAPI(const VekVersionRecord*) vekiGetLibVersion(void);

/* An image of `size` pixels, or null. Each row starts at a multiple of 64 bytes from the first; `stride` receives
   the distance between them, or 0 for a size that is empty or takes 2 GiB or more. vekiFree releases the image; null
   is fine. */
VEKAPI(void) vekiFree(void* image);
VEKAPI(uint8_t*) vekiMalloc_8u_C1(VekImageSize size, int32_t* stride);
VEKAPI(uint8_t*) vekiMalloc_8u_C2(VekImageSize size, int32_t* stride);
VEKAPI(uint8_t*) vekiMalloc_8u_C3(VekImageSize size, int32_t* stride);
VEKAPI(uint8_t*) vekiMalloc_8u_C4(VekImageSize size, int32_t* stride);
VEKAPI(uint8_t*) vekiMalloc_8u_AC4(VekImageSize size, int32_t* stride);
VEKAPI(uint16_t*) vekiMalloc_16u_C1(VekImageSize size, int32_t* stride);
VEKAPI(uint16_t*) vekiMalloc_16u_C2(VekImageSize size, int32_t* stride);
VEKAPI(uint16_t*) vekiMalloc_16u_C3(VekImageSize size, int32_t* stride);
VEKAPI(uint16_t*) vekiMalloc_16u_C4(VekImageSize size, int32_t* stride);
VEKAPI(uint16_t*) vekiMalloc_16u_AC4(VekImageSize size, int32_t* stride);
VEKAPI(int16_t*) vekiMalloc_16s_C1(VekImageSize size, int32_t* stride);
VEKAPI(int16_t*) vekiMalloc_16s_C2(VekImageSize size, int32_t* stride);
VEKAPI(int16_t*) vekiMalloc_16s_C3(VekImageSize size, int32_t* stride);
VEKAPI(int16_t*) vekiMalloc_16s_C4(VekImageSize size, int32_t* stride);
VEKAPI(int16_t*) vekiMalloc_16s_AC4(VekImageSize size, int32_t* stride);
VEKAPI(int32_t*) vekiMalloc_32s_C1(VekImageSize size, int32_t* stride);
VEKAPI(int32_t*) vekiMalloc_32s_C2(VekImageSize size, int32_t* stride);
VEKAPI(int32_t*) vekiMalloc_32s_C3(VekImageSize size, int32_t* stride);
VEKAPI(int32_t*) vekiMalloc_32s_C4(VekImageSize size, int32_t* stride);
VEKAPI(int32_t*) vekiMalloc_32s_AC4(VekImageSize size, int32_t* stride);
VEKAPI(float*) vekiMalloc_32f_C1(VekImageSize size, int32_t* stride);
VEKAPI(float*) vekiMalloc_32f_C2(VekImageSize size, int32_t* stride);
VEKAPI(float*) vekiMalloc_32f_C3(VekImageSize size, int32_t* stride);
VEKAPI(float*) vekiMalloc_32f_C4(VekImageSize size, int32_t* stride);
VEKAPI(float*) vekiMalloc_32f_AC4(VekImageSize size, int32_t* stride);
VEKAPI(Vek32sc*) vekiMalloc_32sc_C1(VekImageSize size, int32_t* stride);
VEKAPI(Vek32sc*) vekiMalloc_32sc_C2(VekImageSize size, int32_t* stride);
VEKAPI(Vek32sc*) vekiMalloc_32sc_C3(VekImageSize size, int32_t* stride);
VEKAPI(Vek32sc*) vekiMalloc_32sc_C4(VekImageSize size, int32_t* stride);
VEKAPI(Vek32sc*) vekiMalloc_32sc_AC4(VekImageSize size, int32_t* stride);
VEKAPI(Vek32fc*) vekiMalloc_32fc_C1(VekImageSize size, int32_t* stride);
VEKAPI(Vek32fc*) vekiMalloc_32fc_C2(VekImageSize size, int32_t* stride);
VEKAPI(Vek32fc*) vekiMalloc_32fc_C3(VekImageSize size, int32_t* stride);
VEKAPI(Vek32fc*) vekiMalloc_32fc_C4(VekImageSize size, int32_t* stride);
VEKAPI(Vek32fc*) vekiMalloc_32fc_AC4(VekImageSize size, int32_t* stride);

#endif
