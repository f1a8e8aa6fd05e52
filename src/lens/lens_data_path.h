// Where the data file of a lens lies in the host's folder for them.
#pragma once

#include "core/path.h"

// Null without a folder. The file need not exist; whoever reads it finds out.
zel::ZelRef<CZelPath> ZelGetLensDataFilePath(const CZelPath* folder, uint32_t fileId);
