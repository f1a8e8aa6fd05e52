// The array functions.
#include "api/guard.h"

ZelError ZelCreateNumberArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateNumber64Array(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreatePathArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateStringArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateAFFrameArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreatePointArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateFaceInfoArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateFRectArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateImageArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelCreateImageServerArray(ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelAddNumberArrayItem(ZelHandle, uint32_t) { return kZelError_NotSupported; }
ZelError ZelAddNumber64ArrayItem(ZelHandle, uint64_t) { return kZelError_NotSupported; }
ZelError ZelAddPathArrayItem(ZelHandle, const ZelWChar*) { return kZelError_NotSupported; }
ZelError ZelAddStringArrayItem(ZelHandle, const ZelWChar*) { return kZelError_NotSupported; }
ZelError ZelAddAFFrameArrayItem(ZelHandle, const tagZelAFFrame*) { return kZelError_NotSupported; }
ZelError ZelAddPointArrayItem(ZelHandle, tagZelPoint) { return kZelError_NotSupported; }
ZelError ZelAddFaceInfoArrayItem(ZelHandle, const ZelFaceInfo*) { return kZelError_NotSupported; }
ZelError ZelAddFRectArrayItem(ZelHandle, const tagZelFRect*) { return kZelError_NotSupported; }
ZelError ZelAddImageArrayItem(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError ZelAddImageServerArray(ZelHandle, ZelHandle) { return kZelError_NotSupported; }
ZelError ZelGetArrayCount(ZelHandle, uint32_t*) { return kZelError_NotSupported; }
ZelError ZelClearArray(ZelHandle) { return kZelError_NotSupported; }
ZelError ZelGetNumberArrayItem(ZelHandle, uint32_t, uint32_t*) { return kZelError_NotSupported; }
ZelError ZelGetNumber64ArrayItem(ZelHandle, uint32_t, uint64_t*) { return kZelError_NotSupported; }
ZelError ZelGetPathArrayItem(ZelHandle, uint32_t, const ZelWChar**) { return kZelError_NotSupported; }
ZelError ZelGetStringArrayItem(ZelHandle, uint32_t, const ZelWChar**) { return kZelError_NotSupported; }
ZelError ZelCopyPathArrayItem(ZelHandle, uint32_t, uint32_t, ZelWChar*) { return kZelError_NotSupported; }
ZelError ZelCopyStringArrayItem(ZelHandle, uint32_t, uint32_t, ZelWChar*) { return kZelError_NotSupported; }
ZelError ZelGetAFFrameArrayItem(ZelHandle, uint32_t, tagZelAFFrame*) { return kZelError_NotSupported; }
ZelError ZelGetPointArrayItem(ZelHandle, uint32_t, tagZelPoint*) { return kZelError_NotSupported; }
ZelError ZelGetFaceInfoArrayItem(ZelHandle, uint32_t, ZelFaceInfo*) { return kZelError_NotSupported; }
ZelError ZelGetFRectArrayItem(ZelHandle, uint32_t, tagZelFRect*) { return kZelError_NotSupported; }
ZelError ZelGetImageArrayItem(ZelHandle, uint32_t, ZelHandle*) { return kZelError_NotSupported; }
ZelError ZelGetImageServerArrayItem(ZelHandle, uint32_t, ZelHandle*) { return kZelError_NotSupported; }
