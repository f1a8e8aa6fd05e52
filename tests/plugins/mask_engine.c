/* Its mask is the green of the picture, or the map of the shifts. */
#include "plugin_api/mask_engine.h"

#include "test_module.h"

uint32_t RMX_GetEngineVersion(uint32_t* version) {
  /* The old version is 0xFFFF, the last one below 0x10000. */
  Note("version");
  *version = Wished("be old") ? 0xFFFF : 0x10000;
  return 0;
}

/* Counts in bytes, so a row of 16-bit samples has to be cast before it is indexed. */
static uint8_t* Row(const RMXImage* image, uint32_t y) { return (uint8_t*)image->pixels + y * image->rowBytes; }

uint32_t RMX_CalculateRMXMask(const RMXImage* shift, const RMXImage* mask, const RMXImage* certainty,
                              const RMXImage* picture, const RMXShot* shot, const void* hdr) {
  char name[512];
  const int showsShifts = Wished("show the shifts");
  Narrow(shot->path, name);
  Note("mask of %s, %ux%u, focus %u, %s", strrchr(name, '/') + 1, certainty->width, certainty->height, shot->focusShift,
       hdr ? "HDR" : "ordinary");
  /* The picture has three interleaved samples of 16 bits, of which the mask keeps the high byte of
     green: 0x8040 gives 0x80. Shifts are copied as they are. */
  for (uint32_t y = 0; y < mask->height; ++y)
    for (uint32_t x = 0; x < mask->width; ++x)
      Row(mask, y)[x] = showsShifts ? Row(shift, y)[x] : (uint8_t)(((uint16_t*)Row(picture, y))[3 * x + 1] >> 8);
  return Wished("fail") ? 1 : 0;
}
