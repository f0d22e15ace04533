/*
 * Hands out memory aligned to 64 bytes and reports the size and line size of the largest cache.
 * The cache queries ask the processor first and the operating system only when that yields
 * nothing, afresh on each call. vekFree depends on the pointer that vekMalloc stores before the
 * aligned block.
 */
#include "core/vekcore.h"

#include <cpuid.h>
#ifdef _WIN32
#include <windows.h>
#else
#include <unistd.h>
#endif

#include <cstdint>
#include <cstdlib>
#include <utility>

namespace {

struct Cache {
  int64_t size = 0;
  int32_t line = 0;
};

// The largest cache in the list that leaf 4 gives on some processors, and 0x8000001D in the same form on others.
Cache largestCache(unsigned leaf) {
  Cache largest;
  unsigned a, b, c, d;
  // The list ends at the first entry whose type, the low five bits of a, is 0.
  for (unsigned i = 0; i < 16 && __get_cpuid_count(leaf, i, &a, &b, &c, &d) && (a & 31) != 0; ++i) {
    // The fields hold one less than their values: 63, 0 and 7 here, with 63 in c, make 64 * 1 * 8
    // * 64 = 32768 bytes.
    const int64_t line = (b & 0xFFF) + 1, partitions = (b >> 12 & 0x3FF) + 1, ways = (b >> 22) + 1;
    const int64_t size = line * partitions * ways * ((int64_t)c + 1);
    if (size > largest.size) largest = {size, (int32_t)line};
  }
  return largest;
}

// Virtual processors often hide their caches; what runs them tells the operating system.
#ifdef _WIN32
Cache largestCacheOfSystem() {
  SYSTEM_LOGICAL_PROCESSOR_INFORMATION found[256];
  DWORD bytes = sizeof(found);
  Cache largest;
  if (!GetLogicalProcessorInformation(found, &bytes)) return largest;
  for (DWORD i = 0; i < bytes / sizeof(found[0]); ++i)
    if (found[i].Relationship == RelationCache && (int64_t)found[i].Cache.Size > largest.size)
      largest = {found[i].Cache.Size, found[i].Cache.LineSize};
  return largest;
}
#else
Cache largestCacheOfSystem() {
  for (const auto& [size, line] : {std::pair(_SC_LEVEL3_CACHE_SIZE, _SC_LEVEL3_CACHE_LINESIZE),
                                   std::pair(_SC_LEVEL2_CACHE_SIZE, _SC_LEVEL2_CACHE_LINESIZE)})
    if (sysconf(size) > 0) return {sysconf(size), (int32_t)sysconf(line)};
  return {};
}
#endif

Cache largestCache() {
  Cache cache = largestCache(4);
  if (cache.size == 0) cache = largestCache(0x8000001D);
  return cache.size > 0 ? cache : largestCacheOfSystem();
}

VekStatus answer(int64_t value, int32_t* out) {
  if (out == nullptr) return vekStatusNullPointer;
  // A value of 0 means that nothing was found; *out then stays as it was.
  if (value <= 0 || value > INT32_MAX) return vekStatusNotWithinLimits;
  *out = (int32_t)value;
  return vekStatusOk;
}

constexpr size_t alignment = 64;

}  // namespace

// The block that malloc gave is remembered right before the aligned one.
void* VEK_CALL vekMalloc(int32_t size) {
  if (size < 0) return nullptr;
  void* const block = std::malloc((size_t)size + alignment + sizeof(void*));
  if (block == nullptr) return nullptr;
  // Room for the pointer is added before rounding up: with 8-byte pointers, a block at 4112 gives
  // 4160, 48 bytes further on. At most 71 bytes are skipped, which the 72 extra ones cover.
  const uintptr_t aligned = ((uintptr_t)block + sizeof(void*) + alignment - 1) / alignment * alignment;
  reinterpret_cast<void**>(aligned)[-1] = block;
  return reinterpret_cast<void*>(aligned);
}

void VEK_CALL vekFree(void* memory) {
  if (memory != nullptr) std::free(static_cast<void**>(memory)[-1]);
}

VekStatus VEK_CALL vekGetMaxCacheSizeB(int32_t* size) { return answer(largestCache().size, size); }

VekStatus VEK_CALL vek_get_cache_line_size(int32_t* size) { return answer(largestCache().line, size); }
