/*
 * Hands out the address of one constant record that outlives every call.
 */
#include "vek/frame.h"

const VekVersionRecord* VEK_CALL vekiGetLibVersion(void) {
  static constexpr VekVersionRecord record = {
      9, 0, 1, 49101, "q5", "vekIP SSE4.2 (q5)", "9.0.1 (r49101)", "Oct 19 2015"};
  return &record;
}
