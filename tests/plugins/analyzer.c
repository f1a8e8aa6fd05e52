/*
 * Records each call of an analyzer module, with the step and the valid width of the image for the
 * two process calls.
 */
#include "plugin_api/analyzer.h"

#include "test_module.h"

static uint32_t WidthOf(ZelHandle image) {
  /* Starts as zeros, so a width that is not filled in is recorded as 0. */
  ZelImageDetail detail = {0};
  ZelGetImageDetailInformation(image, &detail);
  return detail.validWidth;
}

void Initialize(void) { Note("initialize"); }
void Terminate(void) { Note("terminate"); }
void StartProcess(uint32_t stepKind, ZelHandle input) { Note("start %u %u", stepKind, WidthOf(input)); }
void EndProcess(uint32_t stepKind, ZelHandle output) { Note("end %u %u", stepKind, WidthOf(output)); }
