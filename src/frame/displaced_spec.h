// Specs that begin at the next multiple of 8 above the caller's address, 1 to 8 bytes away. The distance is in the
// caller's first byte, so that the block may be moved to any address: operations copy what they read.
#pragma once

#include <cstdint>

#include "frame/spec.h"

namespace vek {

template <class Spec>
Spec* placeSpec(void* caller) {
  auto* const block = static_cast<uint8_t*>(caller);
  block[0] = (uint8_t)(8 - reinterpret_cast<uintptr_t>(block) % 8);
  return reinterpret_cast<Spec*>(block + block[0]);
}

// The parts behind it. The first of the `told` bytes is the distance.
template <class Spec>
Parts partsBehind(ToldSize told) {
  return Parts(sizeof(Spec), told.bytes - 1, 8);
}

// Null where no initialisation has left a distance.
inline const uint8_t* findSpec(const void* caller) {
  const auto* const block = static_cast<const uint8_t*>(caller);
  return block[0] >= 1 && block[0] <= 8 ? block + block[0] : nullptr;
}

}  // namespace vek
