// Copies, fills and reversals of arrays, with their checks: a null pointer is vekStatusNullPointer, a count below 1
// vekStatusInvalidSize. Source and destination must not overlap, unless a function says so.
#pragma once

#include <cstddef>
#include <cstdint>

#include "vek/types.h"

namespace vek {

VekStatus copyVec8u(const uint8_t* src, uint8_t* dst, int32_t count);
VekStatus copyVec16(const void* src, void* dst, int32_t count);
VekStatus copyVec32(const void* src, void* dst, int32_t count);

VekStatus zeroVec8u(uint8_t* dst, int32_t count);
VekStatus zeroVec32(void* dst, int32_t count);
VekStatus zeroVec32fc(Vek32fc* dst, int32_t count);

VekStatus setVec8u(uint8_t value, uint8_t* dst, int32_t count);
VekStatus setVec16(uint16_t value, void* dst, int32_t count);
VekStatus setVec32(uint32_t value, void* dst, int32_t count);
VekStatus setVec32fc(Vek32fc value, Vek32fc* dst, int32_t count);
VekStatus setVec64(uint64_t value, void* dst, int32_t count);

// The elements of the array in the opposite order; source and destination may be the same array.
VekStatus reverseVec32(const void* src, void* dst, int32_t count);
VekStatus reverseVec32InPlace(void* srcDst, int32_t count);

// Without checks, for any address.
void fillValues16(uint16_t value, void* dst, size_t count);
void fillValues64(uint64_t value, void* dst, size_t count);
void fillValues128(uint64_t low, uint64_t high, void* dst, size_t count);

}  // namespace vek
