// For tests that read files of the source tree.
#pragma once

#include <string>

namespace zel::test {

std::string SourceFolder();

}  // namespace zel::test
