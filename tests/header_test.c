/* A C program that calls the library through its header. */
#include <stdio.h>
#include <string.h>

#include "vek.h"

int main(void) {
  const VekVersionRecord* version = vekiGetLibVersion();
  if (strcmp(version->libraryName, "vekIP SSE4.2 (q5)") != 0) return 1;
  printf("%s %s\n", version->libraryName, version->versionText);
  return 0;
}
