// The host of the analyzer (plugin_api/analyzer.h). Steps tell it when they start and end; without one nothing happens.
#pragma once

#include "image/image.h"

void ZelLoadAnalyzerPlugin();
void ZelUnloadAnalyzerPlugin();

void ZelAnalyzerStartProcess(uint32_t stepKind, CZelImage* input);
void ZelAnalyzerEndProcess(uint32_t stepKind, CZelImage* output);
