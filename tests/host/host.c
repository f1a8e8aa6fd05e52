/* A host in plain C against the built library. */
#include <stdio.h>
#include <string.h>

#include "ZelCore.h"

static int failures = 0;

/* A mismatch is printed and counted but does not end the run, so the later calls still happen;
   main turns any count above zero into exit code 1. */
static void expect(const char* what, uint32_t got, uint32_t wanted) {
  if (got == wanted) return;
  fprintf(stderr, "%s: %u instead of %u\n", what, got, wanted);
  ++failures;
}

int main(void) {
  ZelHandle stream = NULL, array = NULL;
  uint32_t length = 0, count = 0;
  expect("stop before start", ZelTerminateSDK(), 0);
  expect("start", ZelInitializeSDK(), 0);
  expect("start again", ZelInitializeSDK(), 2);
  expect("stream", ZelCreateMemoryStream(16, &stream), 0);
  expect("length", ZelGetLength(stream, &length), 0);
  expect("length", length, 16);
  expect("array", ZelCreateNumberArray(&array), 0);
  expect("add", ZelAddNumberArrayItem(array, 5), 0);
  expect("count", ZelGetArrayCount(array, &count), 0);
  expect("count", count, 1);
  /* Retain and release answer with the count that is left: creation gives 1, the retain makes it
     2, and the two releases answer 1 and 0. */
  expect("retain", ZelRetain(stream), 2);
  expect("release", ZelRelease(stream), 1);
  expect("release", ZelRelease(stream), 0);
  expect("release", ZelRelease(array), 0);
  expect("stop", ZelTerminateSDK(), 0);
  /* Between stop and start a stream is refused with 2, the code that a second start gave above. */
  expect("stream", ZelCreateMemoryStream(16, &stream), 2);
  expect("start after stop", ZelInitializeSDK(), 0);
  expect("stop", ZelTerminateSDK(), 0);
  return failures != 0;
}
