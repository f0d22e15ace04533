#include <gtest/gtest.h>

#if defined(_WIN32)
#include <windows.h>
#endif

#include "kit/exceptions.h"

namespace {

class Traps : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { kit::letExceptionsTrap(); }
  void OnTestEnd(const testing::TestInfo&) override { _mm_setcsr(_MM_MASK_MASK); }
};

#if defined(_WIN32)
// Elsewhere the sanitizers tell where a program ended.
LONG WINAPI sayWhere(EXCEPTION_POINTERS* exception) {
  const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
  std::fprintf(stderr, "exception %lx at %p in %s.%s\n", exception->ExceptionRecord->ExceptionCode,
               exception->ExceptionRecord->ExceptionAddress, test ? test->test_suite_name() : "",
               test ? test->name() : "");
  return EXCEPTION_CONTINUE_SEARCH;
}
#endif

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
#if defined(_WIN32)
  SetUnhandledExceptionFilter(sayWhere);
#endif
  testing::UnitTest::GetInstance()->listeners().Append(new Traps);
  return RUN_ALL_TESTS();
}
