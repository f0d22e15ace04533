/*
 * Copies, clears, fills and reverses arrays by handing byte counts to the memory helpers or by
 * moving four 32-bit lanes at a time. The functions that return a status go through checked(),
 * which runs the work after the pointers and the count have passed. The setVec functions then fill
 * by the width of the element, and the fillValues functions can also be called directly, without
 * that step.
 */
#include "unexported/arrays.h"

#include <bit>
#include <cstring>

#include "frame/checks.h"
#include "frame/lane_moves.h"
#include "frame/memory.h"

namespace vek {

namespace {

// The count is tested while it is still signed, so a negative one can't turn into a huge size_t.
// The work gets it widened, and byte sizes are multiplied in that type.
template <class Work, class... P>
VekStatus checked(int32_t count, Work work, const P*... pointer) {
  if (Check check = Check().pointers(pointer...).require(count >= 1, vekStatusInvalidSize)) return check;
  work((size_t)count);
  return vekStatusOk;
}

VekStatus copyVec(const void* src, void* dst, int32_t count, size_t size) {
  return checked(count, [=](size_t n) { copyBytes(src, dst, n * size); }, src, dst);
}
VekStatus zeroVec(void* dst, int32_t count, size_t size) {
  return checked(count, [=](size_t n) { zeroBytes(dst, n * size); }, dst);
}

}  // namespace

VekStatus copyVec8u(const uint8_t* src, uint8_t* dst, int32_t count) { return copyVec(src, dst, count, 1); }
VekStatus copyVec16(const void* src, void* dst, int32_t count) { return copyVec(src, dst, count, 2); }
VekStatus copyVec32(const void* src, void* dst, int32_t count) { return copyVec(src, dst, count, 4); }

VekStatus zeroVec8u(uint8_t* dst, int32_t count) { return zeroVec(dst, count, 1); }
VekStatus zeroVec32(void* dst, int32_t count) { return zeroVec(dst, count, 4); }
VekStatus zeroVec32fc(Vek32fc* dst, int32_t count) { return zeroVec(dst, count, 8); }

VekStatus setVec8u(uint8_t value, uint8_t* dst, int32_t count) {
  return checked(count, [=](size_t n) { fillBytes(value, dst, n); }, dst);
}
VekStatus setVec16(uint16_t value, void* dst, int32_t count) {
  return checked(count, [=](size_t n) { fillValues16(value, dst, n); }, dst);
}
VekStatus setVec32(uint32_t value, void* dst, int32_t count) {
  return checked(count, [=](size_t n) { fillValues32(value, dst, n); }, dst);
}
VekStatus setVec64(uint64_t value, void* dst, int32_t count) {
  return checked(count, [=](size_t n) { fillValues64(value, dst, n); }, dst);
}
// A complex value is filled as one 64-bit pattern, which keeps the bits of both parts, even of a
// NaN or -0.
VekStatus setVec32fc(Vek32fc value, Vek32fc* dst, int32_t count) {
  return setVec64(std::bit_cast<uint64_t>(value), dst, count);
}

VekStatus reverseVec32(const void* src, void* dst, int32_t count) {
  // The loops below read from the end while they write from the start, so on one array they would
  // overwrite elements not yet read.
  if (src == dst) return reverseVec32InPlace(dst, count);
  return checked(count, [=](size_t n) {
    // Starts one past the last element and steps back before each read. With 6 elements, 2 to 5
    // are loaded and stored reversed at 0 to 3, then 1 and 0 follow singly.
    const auto* from = static_cast<const uint32_t*>(src) + n;
    auto* to = static_cast<uint32_t*>(dst);
    for (; n >= 4; n -= 4, to += 4) store(to, reversed(load<4>(from -= 4)));
    for (; n > 0; --n, ++to) std::memcpy((void*)to, (const void*)--from, 4);
  }, src, dst);
}

VekStatus reverseVec32InPlace(void* srcDst, int32_t count) {
  return checked(count, [=](size_t n) {
    auto* head = static_cast<uint32_t*>(srcDst);
    auto* tail = head + n;
    // Needs 8 elements left, so that the groups at the two ends don't overlap. Both are loaded
    // before either is stored.
    for (; n >= 8; n -= 8, head += 4) {
      tail -= 4;
      const auto first = load<4>(head), last = load<4>(tail);
      store(head, reversed(last));
      store(tail, reversed(first));
    }
    // Swaps the remaining pairs; a single middle element stays. Of 11 elements, 0 to 3 change
    // places with 7 to 10 above, then 4 with 6 here, and 5 is left.
    for (; n >= 2; n -= 2, ++head) {
      uint32_t first, last;
      std::memcpy(&first, (const void*)head, 4);
      std::memcpy(&last, (const void*)--tail, 4);
      std::memcpy((void*)head, &last, 4);
      std::memcpy((void*)tail, &first, 4);
    }
  }, srcDst);
}

void fillValues16(uint16_t value, void* dst, size_t count) { fillPattern({&value, 2}, dst, count * 2); }
void fillValues64(uint64_t value, void* dst, size_t count) { fillPattern({&value, 8}, dst, count * 8); }
// `low` comes first in memory, at the lower address of each 16 bytes.
void fillValues128(uint64_t low, uint64_t high, void* dst, size_t count) {
  const uint64_t value[2] = {low, high};
  fillPattern({value, 16}, dst, count * 16);
}

}  // namespace vek
