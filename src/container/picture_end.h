// Where the pictures of a photo file end. Whoever decodes them comes here: in a file that was cut short, the settings
// that a save puts behind them must not pass for pixels, nor in one that is still being written the zeros for the rest.
#pragma once

#include "core/stream.h"

namespace zel {

uint64_t EndOfPictures(CZelStream& file);

}  // namespace zel
