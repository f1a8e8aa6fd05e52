/*
 * The C interface between the engine and a GPU module: the optional "Extension/ZelCoreG.so" beside the library, which
 * makes colours of RAW data. It exports all eight functions or is not used. Results: 0 done, anything else not.
 * Objects of the engine are lent for the call; their pixels are found with ZelGetImageBufferPointer. Link the module
 * with the library: a host may have loaded that where its other modules do not see it.
 */
#ifndef ZEL_PLUGIN_API_GPU_MODULE_H
#define ZEL_PLUGIN_API_GPU_MODULE_H

#include "ZelCore.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Tables of 32-bit entries that a develop made of its settings, the coarse ones for previews; null where it has none.
 */
typedef struct ZelCGTables {
  const void *coarseTone, *coarseDepth, *coarseChroma;
  const void *tone, *coarseGain, *gain, *depth, *chroma;
  const void *coarseUserCurves[4], *userCurves[4]; /* master, red, green, blue */
} ZelCGTables;

/* A null object stands for the library itself. */
typedef uint32_t (*ZelCGGetData)(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, void* data);
typedef uint32_t (*ZelCGGetState)(ZelHandle object, uint32_t id, uint32_t* state);
typedef uint32_t (*ZelCGGetDetailInformation)(ZelHandle image, ZelImageDetail* detail);
/* The item is lent; null behind the end. */
typedef uint32_t (*ZelCGGetListItem)(ZelHandle list, uint32_t index, ZelHandle* item);
/* A cleared picture with one reference. `valid` is moved and cut to lie inside; `aligned`: rows start at 16 bytes. */
typedef uint32_t (*ZelCGCreateImage)(tagZelSize size, const tagZelRect* valid, uint32_t colorModel, uint32_t pixelOrder,
                                     uint32_t bitsPerSample, uint32_t aligned, ZelHandle* image);
/* 224 when the tone, depth or chroma table is missing in both forms. */
typedef uint32_t (*ZelCGGetTables)(ZelHandle run, ZelCGTables* tables);

/* A module that fails in one of these two is let go without ZelCGTerminate. */
ZEL_API uint32_t ZelCGInitialize(void);
ZEL_API uint32_t ZelCGSetImageHandler(ZelCGGetData getData, ZelCGGetState getState, ZelCGGetDetailInformation getDetail,
                                      ZelCGGetListItem getItem, ZelCGCreateImage createImage, ZelCGGetTables getTables);
ZEL_API void ZelCGTerminate(void);

/*
 * Behind the functions of ZelCore.h with these names. All but the first are called only while kZelPropertyUseGPU is on.
 * They do not keep ZelCGProcessImage from being called: while the GPU is suspended or cannot be used, that has to fail.
 */
ZEL_API uint32_t ZelCGIsSupportedGPU(uint32_t* answer);
ZEL_API uint32_t ZelCGCanUseGPUAcceleration(uint32_t* answer);
ZEL_API uint32_t ZelCGSuspendGPUAcceleration(void);
ZEL_API uint32_t ZelCGResumeGPUAcceleration(void);

/*
 * `source`, which must not be changed, is a mosaic of signed 16-bit samples that starts with green and red; its black
 * levels and gains are kZelPropertyRawBlackLevels and kZelPropertyRunWhiteBalanceGains of `run`. `rect` is all of it,
 * `size` the same or half of it. `*output` receives the reference to a picture of that size: red, green and blue of 16
 * bits in either order of pixels, linear light with its white balance, 16383 white. The engine gives it its tones.
 * RAW data of reduced size come in colour already and get their white balance from the engine. Reducing noise and
 * removing colour and purple fringes, by the settings of `run`, are the work of the module.
 */
ZEL_API uint32_t ZelCGProcessImage(ZelHandle run, ZelHandle source, const tagZelRect* rect, tagZelSize size,
                                   ZelHandle* output);

#ifdef __cplusplus
}
static_assert(sizeof(ZelCGTables) == 16 * sizeof(void*));
#endif
#endif
