/*
 * Runs every test with floating-point exceptions trapping from its start to its end, when all of
 * them are masked again.
 */
#include <gtest/gtest.h>

#include "kit/exceptions.h"

namespace {

class Traps : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { kit::letExceptionsTrap(); }
  void OnTestEnd(const testing::TestInfo&) override { _mm_setcsr(_MM_MASK_MASK); }
};

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new Traps);
  return RUN_ALL_TESTS();
}
