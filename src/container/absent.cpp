// What other rooms call here and does not exist yet.
#include "container/maker_note/tilt_shift.h"

// Lenses then count as centred, and the recorded offsets hold for the full size.
void ZelCalcTiltShiftGeometry(CZelPropertyContainer&) {}
void ZelRescaleAreaProperty(CZelPropertyContainer&, double) {}
