/*
 * The C interface between the engine and the special plug-in: the optional module "ZelSpecialPlugin.so" beside the
 * library or in its folder "Extension". For files that it knows it may supply the mosaic, the lens data and the tones.
 * Every function may be missing; the engine then does that part itself. Results: 0 done, anything else not. It is not
 * asked about photos in memory, nor about files whose path is longer than 259 characters.
 */
#ifndef ZEL_PLUGIN_API_SPECIAL_PLUGIN_H
#define ZEL_PLUGIN_API_SPECIAL_PLUGIN_H

#include "ZelCore.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The mosaic of a file. The engine clears it before the plug-in fills it, and describes the picture with it later. */
typedef struct ZelSPImage {
  uint32_t word;    /* the plug-in's own; 16 bits of it are kept */
  uint32_t pattern; /* as kZelPropertyColorFilterPattern; 0 where the engine describes */
  uint32_t width, height;
  uint32_t validX, validY, validWidth, validHeight; /* inside the size, or the whole record is refused */
  uint8_t reserved[128];
} ZelSPImage;

/* Points of the three correction curves. A curve whose count is 0 or too large stays as the file has it. */
enum { kZelSPLensPoints = 23 };
typedef struct ZelSPLens {
  uint16_t vignettingCount;                  /* up to 23 */
  uint16_t distortionCount, aberrationCount; /* up to 22 */
  uint16_t vignetting[kZelSPLensPoints];     /* 8191 is full illumination */
  uint16_t vignettingBase[kZelSPLensPoints]; /* distances from the centre; 4095 are 21.635 mm */
  uint16_t aberrationRed[kZelSPLensPoints], aberrationBlue[kZelSPLensPoints], aberrationBase[kZelSPLensPoints];
  uint16_t distortion[kZelSPLensPoints]; /* 16384 is none */
  uint16_t distortionBase[kZelSPLensPoints];
  uint8_t reserved[64];
} ZelSPLens;

typedef struct ZelSPMap {
  void* values[2];
  uint8_t reserved[256];
} ZelSPMap;

/*
 * Where a pixel is offered. Both times it is linear light on 15 bits, and what comes back takes the place of the tone
 * curve: the first makes the brightness of the picture, the second its colour. The second may be below 0, as an
 * int32_t. Exposure and linear tone are part of that curve, so these settings change nothing then.
 */
enum { kZelSPStage_Luminance = 0x1001, kZelSPStage_Colour = 0x1002 };

ZEL_API uint32_t ZelSPInitialize(void);
/* All handles have been released by then. */
ZEL_API uint32_t ZelSPTerminate(void);

/* One handle for each opened photo and one for each develop; several threads may use different ones at a time. */
ZEL_API uint32_t ZelSPCreateHandle(const ZelWChar* path, uint8_t scratch[128], void** handle);
ZEL_API uint32_t ZelSPReleaseHandle(void* handle);

/* 0: the plug-in supplies the mosaic, at least as large as the file's and with as many bits in a sample. For lens
 * corrections its pixels are as wide as those of the file. Retouching that was saved at another size may be left out.
 */
ZEL_API uint32_t ZelSPGetMainImageInfo(void* handle, ZelSPImage* image);
/* Linear samples of 16 bits, row by row without gaps. */
ZEL_API uint32_t ZelSPGetMainImageData(void* handle, void* samples, uint32_t bytes);
ZEL_API uint32_t ZelSPGetLensInfo(void* handle, ZelSPLens* lens);

/* Asked once in a develop, with one black pixel: 0 says that the plug-in wants to be offered all pixels. */
ZEL_API uint32_t ZelSPModifyPlanar_RGB(void* handle, const ZelSPImage* image, uint32_t stage, uint32_t width,
                                       uint32_t height, uint16_t* red, uint16_t* green, uint16_t* blue);
/* `bitDepth` is 15; a plug-in that answers on 16 bits says so. Column and row count in the part that is developed, with
 * its margins. */
ZEL_API uint32_t ZelSPModifyPixel_RGB(void* handle, const ZelSPImage* image, uint32_t stage, uint32_t column,
                                      uint32_t row, uint32_t* bitDepth, uint32_t* red, uint32_t* green, uint32_t* blue);

/* For maps; no develop calls them. The second answers non-zero for success. */
ZEL_API uint32_t ZelSPModifyPlanar_8bitMap(void* handle, const ZelSPImage* image, const ZelSPMap* map, uint32_t first,
                                           uint32_t second, uint32_t third, void* data);
ZEL_API uint32_t ZelSPSetMapInfo(void* handle, const ZelSPMap* map, void* data);

#ifdef __cplusplus
}
static_assert(sizeof(ZelSPImage) == 160 && sizeof(ZelSPMap) == 272);
static_assert(sizeof(ZelSPLens) == 392 && offsetof(ZelSPLens, distortion) == 236);
#endif
#endif
