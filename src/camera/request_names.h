// The codes that describe what a host asks for: which group a code belongs to, and its name for diagnostic texts.
#pragma once

#include <cstdint>

// Sequence types that give a quick preview, and the groups among them.
bool ZelIsFastPreviewSequence(uint32_t type);
bool ZelIsScreenFastPreviewSequence(uint32_t type);
bool ZelIsFastHalfPreviewSequence(uint32_t type);
bool ZelIsFastPreviewFirstLevel(uint32_t type, uint32_t level);
bool ZelIsFastPreviewLaterLevel(uint32_t type, uint32_t level);

// How large the picture of a kZelProcessRatio is.
double ZelProcessRatioScale(uint32_t ratio);

const char* ZelImageSrcName(int32_t source);
const char* ZelProcessLVName(uint32_t level);
const char* ZelProcessRatioName(uint32_t ratio);
const char* ZelProcessSequenceTypeName(uint32_t type);
