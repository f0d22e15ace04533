#include "frame/c_math.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

namespace {

using namespace vek;

uint16_t controlWord() {
  uint16_t word;
  __asm__ volatile("fnstcw %0" : "=m"(word));
  return word;
}
void setControlWord(uint16_t word) { __asm__ volatile("fldcw %0" : : "m"(word) : "memory"); }

std::vector<double> values() {
  return {c_math::exp(-1.7), c_math::log(3.1), c_math::sin(2.3), c_math::cos(2.3), c_math::atan2(1.2, -3.4),
          c_math::pow(5.6, -2.5)};
}

TEST(CMath, IsPreciseWhateverTheCallersPrecision) {
  const uint16_t before = controlWord(), callers = before & ~0x0300;  // 24 bits
  const std::vector<double> expected = values();
  setControlWord(callers);
  const std::vector<double> found = values();
  const uint16_t after = controlWord();
  setControlWord(before);
  EXPECT_EQ(found, expected);
  EXPECT_EQ(after, callers);
}

}  // namespace
