/* What the test modules share: they write down how they are called, and behave as the test wishes. */
#ifndef ZEL_TEST_MODULE_H
#define ZEL_TEST_MODULE_H

#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "ZelCore.h"

/* One line in the file that ZEL_TEST_CALLS names. */
__attribute__((format(printf, 1, 2))) static inline void Note(const char* format, ...) {
  FILE* calls = fopen(getenv("ZEL_TEST_CALLS"), "a");
  va_list arguments;
  va_start(arguments, format);
  vfprintf(calls, format, arguments);
  va_end(arguments);
  fputc('\n', calls);
  fclose(calls);
}

static inline int Wished(const char* behaviour) {
  const char* wish = getenv("ZEL_TEST_WISH");
  return wish && strcmp(wish, behaviour) == 0;
}

/* The paths of tests are ASCII. */
static inline void Narrow(const ZelWChar* path, char narrow[512]) {
  while ((*narrow++ = (char)*path++) != 0) {
  }
}

static inline uint16_t* RowOf(void* plane, const ZelImageDetail* image, uint32_t y) {
  return (uint16_t*)((char*)plane + (size_t)y * image->rowBytes);
}

#endif
