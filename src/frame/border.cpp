/*
 * Maps an index beyond an edge to the one it copies, folding mirrored ones until they land inside.
 */
#include "frame/border.h"

namespace vek {

int32_t Border::find(int32_t i, int32_t n, bool inMemoryBefore, bool inMemoryAfter) const {
  for (;;) {
    const bool isBefore = i < 0 && !inMemoryBefore, isAfter = i >= n && !inMemoryAfter;
    if (!isBefore && !isAfter) return i;
    switch (kind_) {
      case vekBorderReplicate:
        return isBefore ? 0 : n - 1;
      case vekBorderMirrorSkipEdge:
        // With a single pixel, -1 and 1 would be mirrored into each other and the loop would not
        // end.
        if (n == 1 && !inMemoryBefore && !inMemoryAfter) return 0;
        i = isBefore ? -i : 2 * n - 2 - i;
        break;
      case vekBorderMirrorWithEdge:
        i = isBefore ? -1 - i : 2 * n - 1 - i;
        break;
      default:
        return noSource;
    }
  }
}

}  // namespace vek
