/*
 * The C interface between the engine and its camera-model plug-ins: modules in the folder "Model" that know what is
 * special about cameras. Each exports the twelve functions below by name. Results: 0 answered, anything else not.
 * Initialize comes with the first photo of a listed camera, Terminate at the end of the library in any case.
 */
#ifndef ZEL_PLATFORM_MODEL_PLUGIN_H
#define ZEL_PLATFORM_MODEL_PLUGIN_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Containers belong to the engine; plug-ins reach into them through the two functions given to Initialize. */
typedef struct ZelMLContainer ZelMLContainer;
typedef uint32_t (*ZelMLGetProperty)(ZelMLContainer* container, uint32_t id, uint32_t index, uint32_t size, void* data);
typedef uint32_t (*ZelMLSetProperty)(ZelMLContainer* container, uint32_t id, uint32_t index, uint32_t size,
                                     const void* data);

/* In the order in which the functions are looked up. */
typedef struct ZelMLTable {
  uint32_t (*GetSupportModelCount)(uint32_t* count);
  uint32_t (*GetSupportModel)(uint32_t index, uint32_t* kind, uint32_t* model);
  uint32_t (*GetPriority)(int32_t* priority);
  uint32_t (*Initialize)(ZelMLGetProperty get, ZelMLSetProperty set);
  uint32_t (*Terminate)(void);
  uint32_t (*GetGlobalPropertySize)(uint32_t id, uint32_t index, uint32_t* type, uint32_t* size);
  uint32_t (*GetGlobalPropertyData)(uint32_t id, uint32_t index, uint32_t size, void* data);
  uint32_t (*CheckDevelopProperty)(void); /* must exist; never called */
  uint32_t (*GetDevelopPropertySize)(ZelMLContainer* source, uint32_t id, uint32_t index, uint32_t* type,
                                     uint32_t* size);
  uint32_t (*GetDevelopPropertyData)(ZelMLContainer* source, uint32_t id, uint32_t index, uint32_t size, void* data);
  uint32_t (*SetDevelopPropertyData)(ZelMLContainer* source, uint32_t id, uint32_t index, uint32_t size, void* data);
  uint32_t (*SetupParseData)(ZelMLContainer* parseData);
} ZelMLTable;

#ifdef __cplusplus
} /* extern "C" */

inline constexpr const char* kZelMLFunctionNames[] = {"ZelMLGetSupportModelCount",
                                                      "ZelMLGetSupportModel",
                                                      "ZelMLGetPriority",
                                                      "ZelMLInitialize",
                                                      "ZelMLTerminate",
                                                      "ZelMLGetGlobalPropertySize",
                                                      "ZelMLGetGlobalPropertyData",
                                                      "ZelMLCheckDevelopProperty",
                                                      "ZelMLGetDevelopPropertySize",
                                                      "ZelMLGetDevelopPropertyData",
                                                      "ZelMLSetDevelopPropertyData",
                                                      "ZelMLSetupParseData"};
static_assert(sizeof(ZelMLTable) == sizeof(kZelMLFunctionNames));
#endif
#endif
