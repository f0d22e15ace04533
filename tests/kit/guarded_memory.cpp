#include "kit/guarded_memory.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <vector>

#if defined(_WIN32)
#include <windows.h>
#else
#include <sys/mman.h>
#endif

namespace kit {

namespace {

constexpr size_t page = 4096;

// Pages that can be written, between two that cannot.
uint8_t* mapPages(size_t size) {
  const size_t whole = size + 2 * page;
#if defined(_WIN32)
  void* const p = VirtualAlloc(nullptr, whole, MEM_RESERVE, PAGE_NOACCESS);
  const bool done = p != nullptr && VirtualAlloc((char*)p + page, size, MEM_COMMIT, PAGE_READWRITE) != nullptr;
#else
  void* const p = mmap(nullptr, whole, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  const bool done = p != MAP_FAILED && mprotect((char*)p + page, size, PROT_READ | PROT_WRITE) == 0;
#endif
  if (!done) {
    std::fprintf(stderr, "no memory for %zu guarded bytes\n", size);
    std::abort();
  }
  return (uint8_t*)p + page;
}

// Pages given back, by size, for the next of that size: mapping is slow under Wine.
std::map<size_t, std::vector<uint8_t*>>& spare() {
  static std::map<size_t, std::vector<uint8_t*>> pages;
  return pages;
}

size_t wholePages(size_t size) { return (size / page + 1) * page; }

}  // namespace

GuardedMemory::GuardedMemory(size_t size, Edge edge) : size_(size) {
  auto& pages = spare()[wholePages(size)];
  if (pages.empty()) pages.push_back(mapPages(wholePages(size)));
  pages_ = pages.back();
  pages.pop_back();
  begin_ = edge == beginsAtGuard ? pages_ : pages_ + wholePages(size) - size;
}

GuardedMemory::~GuardedMemory() { spare()[wholePages(size_)].push_back(pages_); }

CallerMemory::CallerMemory(size_t size, size_t alignment)
    : size_(size), memory_(size + 2 * alignment, GuardedMemory::endsAtGuard) {
  // The last address whose lowest bit that can be set is that of the alignment.
  const uintptr_t last = reinterpret_cast<uintptr_t>(memory_.end()) - size;
  begin_ = memory_.end() - size - (last - alignment) % (2 * alignment);
  // Every second double is one, and at even addresses seven of eight floats.
  for (uint8_t* p = memory_.begin(); p != memory_.end(); ++p) {
    const uintptr_t address = reinterpret_cast<uintptr_t>(p);
    *p = address % 2 ? 0x7F : address % 16 == 14 ? 0xF4 : 0xBF;
  }
}

}  // namespace kit
