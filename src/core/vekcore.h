// The core library that the image library runs beside: aligned memory and the processor's caches.
#pragma once

#include "vek/types.h"

// At least `size` bytes at a multiple of 64, or null. vekFree releases them; null is fine.
VEKAPI(void*) vekMalloc(int32_t size);
VEKAPI(void) vekFree(void* memory);

// Write the size in bytes of the largest cache, and of a cache line, and return vekStatusOk.
VEKAPI(VekStatus) vekGetMaxCacheSizeB(int32_t* size);
VEKAPI(VekStatus) vek_get_cache_line_size(int32_t* size);
