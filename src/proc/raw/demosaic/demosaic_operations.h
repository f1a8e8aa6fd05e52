// The numbered operations that make colours of a mosaic at full quality; proc/operations.cpp lists them.
#pragma once

#include "proc/operations.h"

namespace zel {

// At full size, with the noise reduction that the run asks for. The first source is the balanced mosaic; the output
// has planes for red, green, blue and luminance. Other sources are not needed.
ZelError DemosaicFullOperation(const OperationCall& call);
// The same for the source of a package file (package_mosaic.h). All colours come from its mosaic.
ZelError DemosaicPackageOperation(const OperationCall& call);
// DemosaicFullOperation, reduced to the size of the output.
ZelError DemosaicReducedOperation(const OperationCall& call);

}  // namespace zel
