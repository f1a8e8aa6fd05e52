/*
 * The C interface between the engine and an analyzer: the optional module "ZelAnalyzer.so" beside the library, which
 * hears of every processing step. It exports all four functions or is not used.
 */
#ifndef ZEL_PLUGIN_API_ANALYZER_H
#define ZEL_PLUGIN_API_ANALYZER_H

#include "ZelCore.h"

#ifdef __cplusplus
extern "C" {
#endif

ZEL_API void Initialize(void);
ZEL_API void Terminate(void);

/*
 * Both come on the thread that asked for the picture. Images are lent for the call and may be null: a step that is fed
 * by other steps starts without one. A step that fails before its work begins does not end.
 */
ZEL_API void StartProcess(uint32_t stepKind, ZelHandle input);
ZEL_API void EndProcess(uint32_t stepKind, ZelHandle output);

#ifdef __cplusplus
}
#endif
#endif
