// What is not built yet in this room, with the answers of a missing service.
#include "run/lens_state.h"
#include "run/lens_tables.h"

ZelError PrepareLensCorrectionData(CZelProcessData&, ICZelPropertyContainer&) { return kZelError_DataMissing; }

// Restoration data are not read yet, so the restoration never applies.
bool ZelIsCVXEnabled(ICZelPropertyContainer&, ICZelPropertyContainer&) { return false; }
ZelError ZelCheckCVXLensData(ICZelPropertyContainer*, uint32_t*) { return kZelError_NotSupported; }
