// Fills the lens tables of a run from the lens data of the picture.
#pragma once

#include "run/process_data.h"

// Makes the distortion, vignetting and aberration tables that are missing. 13 when there are no lens data.
ZelError PrepareLensCorrectionData(CZelProcessData& process, ICZelPropertyContainer& settings);
