/* Knows the photos that have a file NAME.mosaic beside them: a ZelSPImage and the samples. It may be empty. */
#include "plugin_api/special_plugin.h"

#include <math.h>

#include "test_module.h"

static int swapsColours;

uint32_t ZelSPInitialize(void) { return Note("initialize"), 0; }
uint32_t ZelSPTerminate(void) { return Note("terminate"), 0; }

uint32_t ZelSPCreateHandle(const ZelWChar* path, uint8_t scratch[128], void** handle) {
  char name[512];
  Narrow(path, name);
  memset(scratch, 0xFF, 128);
  *handle = fopen(strcat(name, ".mosaic"), "rb");
  if (*handle) Note("create");
  return *handle && !Wished("refuse the file") ? 0 : 1;
}

uint32_t ZelSPReleaseHandle(void* handle) { return Note("release"), (uint32_t)fclose(handle); }

uint32_t ZelSPGetMainImageInfo(void* handle, ZelSPImage* image) {
  rewind(handle);
  return fread(image, sizeof *image, 1, handle) == 1 ? 0 : 1;
}

uint32_t ZelSPGetMainImageData(void* handle, void* samples, uint32_t bytes) {
  fseek(handle, sizeof(ZelSPImage), SEEK_SET);
  return fread(samples, bytes, 1, handle) == 1 ? 0 : 1;
}

/* The light is 1 / (1 + 0.3 r^2)^2. Of the aberration it tells one point too many. */
uint32_t ZelSPGetLensInfo(void* handle, ZelSPLens* lens) {
  lens->vignettingCount = lens->aberrationCount = kZelSPLensPoints;
  for (uint16_t i = 0; i < kZelSPLensPoints; ++i) {
    lens->vignetting[i] = (uint16_t)(8191 / pow(1 + 0.3 * pow(200 * i / 4095.0, 2), 2)),
    lens->aberrationRed[i] = lens->aberrationBlue[i] = 20000;
    lens->vignettingBase[i] = lens->aberrationBase[i] = 200 * i;
  }
  return handle && Wished("tell the lens") ? 0 : 1;
}

uint32_t ZelSPModifyPlanar_RGB(void* handle, const ZelSPImage* image, uint32_t stage, uint32_t width, uint32_t height,
                               uint16_t* red, uint16_t* green, uint16_t* blue) {
  Note("probe %x %ux%u %u of %u", stage, width, height, *red + *green + *blue, image->validWidth);
  swapsColours = Wished("swap colours");
  return handle && swapsColours ? 0 : 1;
}

static uint32_t Coded(uint32_t value) {
  const double light = fmax((int32_t)value / 32767.0, 0);
  return (uint32_t)(65535 * (light < 0.0031308 ? 12.92 * light : 1.055 * pow(light, 1 / 2.4) - 0.055));
}

/* Red for blue, coded as sRGB, in the upper half of the chart. Below that it refuses, after it has spoilt the values.
 */
uint32_t ZelSPModifyPixel_RGB(void* handle, const ZelSPImage* image, uint32_t stage, uint32_t column, uint32_t row,
                              uint32_t* bitDepth, uint32_t* red, uint32_t* green, uint32_t* blue) {
  const uint32_t swapped = *red;
  if (!swapsColours || !handle || !image || (stage != kZelSPStage_Luminance && stage != kZelSPStage_Colour)) abort();
  *red = Coded(*blue), *green = Coded(*green), *blue = Coded(swapped);
  *bitDepth = 16;
  return row < 108 && column < 10000 ? 0 : 1;
}
