// The one file that knows where the source tree lies, so that work trees share all others in the compiler cache.
#include "tests/support/source_folder.h"

std::string zel::test::SourceFolder() { return ZEL_SOURCE_DIR; }
