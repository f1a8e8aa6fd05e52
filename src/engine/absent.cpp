// Operations whose part of the engine does not exist yet. Whoever builds one takes its line away here.
#include "engine/core.h"

// System settings
ZelError CZelCore::SetDDDLogFileOutputFolderpath(const ZelWChar*) { return kZelError_NotSupported; }
