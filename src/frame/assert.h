// What a function expects of its callers within the library, checked in the sanitizer build only. What the library's
// own callers pass is checked always, and answered with a status.
#pragma once

#include <cstdio>
#include <cstdlib>

#ifdef VEK_CHECKED
#define VEK_ASSERT(condition)                                                                    \
  ((condition) ? (void)0                                                                         \
               : (std::fprintf(stderr, "%s:%d: not so: %s\n", __FILE__, __LINE__, #condition), std::abort()))
#else
#define VEK_ASSERT(condition) ((void)sizeof(!(condition)))
#endif
