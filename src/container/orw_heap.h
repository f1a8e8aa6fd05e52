// ORW files: a heap of records with a directory at its end. Only the preview and the camera model are read here; the
// legacy engine, when there is one, tells the rest.
#pragma once

#include "ZelCore.h"

class CZelPropertyContainer;
class CZelStream;

namespace zel {

class ByteSource;

// Lets the legacy engine complete the parse data for a model that it develops; 2 when it cannot take the file. Start-up
// sets it when there is such an engine.
using SetupLegacyParseData = ZelError (*)(uint32_t modelID, CZelStream& stream, CZelPropertyContainer& data);
void SetLegacyParseDataSetup(SetupLegacyParseData setup);

// 7: the file is of a model that is not developed here; its preview is described all the same. 44: a damaged heap.
ZelError ReadOrwHeap(CZelStream& stream, ByteSource& source, CZelPropertyContainer& data);

}  // namespace zel
