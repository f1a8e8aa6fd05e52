// Levels, sizes and defaults that depend on the camera or on how it stored its RAW data.
#pragma once

#include <cstdint>
#include <span>

#include "ZelCore.h"

bool ZelIsRawFileKind(uint32_t fileKind);

// The size of the picture for a kZelPropertyRawSizeCode in parts of 256, and as a factor.
uint32_t ZelGetRawSizeScale256(uint32_t sizeCode);
double ZelGetRawSizeScale(uint32_t sizeCode);
void ZelScaleRectByRawSize(tagZelRect& out, const tagZelRect& in, uint32_t sizeCode);

// The white level of an older model, limited by what its four channels reached and by its sensitivity. For models
// outside the system-camera family only.
void ZelLimitOldModelWhiteLevel(uint32_t& level, const uint32_t (&channels)[4], uint32_t iso, uint32_t modelIndex);

// The start of kZelPropertyLevelRecord: bits, then black, white, base, black and white on that scale. The first
// function is for completeness; the engine does without.
void ZelInitLevelParams(std::span<double> levels);
bool ZelIsLevelAbove12Bit(std::span<const double> levels);

// The strength, fineness and threshold of sharpening that belong to a preset; each output may be null. An unknown
// preset gives those of kZelLookset_135.
void ZelGetLooksetDefaultDetailParams(uint32_t modelId, uint32_t presetId, uint32_t mode, double* strength,
                                      double* fineness, double* threshold);
