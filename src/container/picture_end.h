// Where the pictures of a photo file end. Whoever decodes them comes here: in a file that was cut short, the settings
// that a save puts behind them must not pass for pixels, nor in one that is still being written the zeros for the rest.
#pragma once

#include "core/stream.h"

namespace zel {

// In pictures without compression a row of zeros is black: whoever reads one says that it is not coded.
uint64_t EndOfPictures(CZelStream& file, bool coded = true);

}  // namespace zel
