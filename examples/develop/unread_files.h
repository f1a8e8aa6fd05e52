// The engine answers the same codes for a damaged file and for a sound one of a kind that it does not read. The first
// bytes of the file tell the two apart.
#pragma once

#include <string>

// "damaged", or "of a kind that is not supported: ..." with that kind.
std::string WhyNotRead(const std::string& path);
