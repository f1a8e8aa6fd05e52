/*
 * The C interface between the engine and the legacy engine: the optional module "Zel3Engine.so" beside the library,
 * which reads and develops the RAW files of cameras that no model plug-in lists, ORW files above all. It exports all
 * eleven functions or is not used. Results: 0 done, anything else not. Objects of the engine are lent for the call.
 */
#ifndef ZEL_PLUGIN_API_LEGACY_ENGINE_H
#define ZEL_PLUGIN_API_LEGACY_ENGINE_H

#include "ZelCore.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Each does what the function of ZelCore.h does whose name ends alike. */
typedef uint32_t (*Z3EGetData)(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, void* data);
typedef uint32_t (*Z3EGetSize)(ZelHandle object, uint32_t id, uint32_t index, uint32_t* valueType, uint32_t* size);
typedef uint32_t (*Z3EGetState)(ZelHandle object, uint32_t id, uint32_t* state);
typedef uint32_t (*Z3EGetDetailInformation)(ZelHandle image, ZelImageDetail* detail);
typedef uint32_t (*Z3EGetBufferPointer)(ZelHandle image, uint32_t channel, void** pointer);
typedef uint32_t (*Z3ESetData)(ZelHandle object, uint32_t id, uint32_t index, uint32_t size, const void* data);

ZEL_API uint32_t Z3EInitialize(void);
/* All files have been released by then. */
ZEL_API uint32_t Z3ETerminate(void);
ZEL_API uint32_t Z3ESetImageHandler(Z3EGetData getData, Z3EGetSize getSize, Z3EGetState getState,
                                    Z3EGetDetailInformation getDetail, Z3EGetBufferPointer getPointer,
                                    Z3ESetData setData);

/* Cameras go by their place in the table of models; those with ORW files are 3, 4, 5 and 10. */
ZEL_API uint32_t Z3EIsSupportModel(uint32_t modelIndex, uint32_t* supported);

/* A file may be open several times at once. After a failure the functions below are called with a null `file`. */
ZEL_API uint32_t Z3ECreateZel3ImageServer(uint32_t modelIndex, const ZelWChar* path, void** file);
ZEL_API uint32_t Z3ECreateZel3ImageServerWithMemory(uint32_t modelIndex, const void* bytes, uint32_t size, void** file);
ZEL_API uint32_t Z3EReleaseZel3ImageServer(void* file);

/* What a model plug-in would be asked; neither has to be answered. The first always comes with a null `file`. */
ZEL_API uint32_t Z3EGetPropertyData(void* file, uint32_t id, uint32_t modelIndex, uint32_t size, void* data);
ZEL_API uint32_t Z3EGetDevelopPropertyData(void* file, ZelHandle settings, uint32_t id, uint32_t index, uint32_t size,
                                           void* data);

/*
 * Writes what the file tells into `parseData`. A picture needs kZelPropertyImageArea; a thumbnail needs
 * kZelPropertyFullImageArea and kZelPropertyRawBitsPerSample as well.
 */
ZEL_API uint32_t Z3ESetupParseData(void* file, ZelHandle parseData);

/*
 * Fills `output`, which has `size` and 16 bits, and leaves its layout alone. For kZelProcessSequenceType_Decode it is
 * the mosaic. Else it is `rect` of the valid area of `input`, developed with the settings in `run`: planes of red,
 * green and blue, and a fourth one at the first level of a full view, which comes back as `input` at the next level.
 * The colours are those of Adobe RGB, whatever space `run` names; that comes later.
 */
ZEL_API uint32_t Z3EProcessImage(void* file, ZelHandle run, kZelImageSrc source, uint32_t sequence, uint32_t level,
                                 const tagZelRect* rect, tagZelSize size, ZelHandle input, ZelHandle output);

#ifdef __cplusplus
}
#endif
#endif
