// What is not built yet in this room, with the answers of a missing service.
#include "run/lens_tables.h"

ZelError PrepareLensCorrectionData(CZelProcessData&, ICZelPropertyContainer&) { return kZelError_DataMissing; }
