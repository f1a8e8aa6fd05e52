// Lines for whoever looks for a fault. Silent unless the environment variable ZELCORE_DEBUG is set or a sink takes
// them.
#pragma once

// Formats at most 1023 characters, as printf does, and sends them to the sink.
__attribute__((format(printf, 1, 2))) void ZelDebugPrint(const char* format, ...);

namespace zel {

using DebugSink = void (*)(const char* text);

// Null brings back the standard one: standard error when ZELCORE_DEBUG is set, else nothing. Answers the one before.
DebugSink SetDebugSink(DebugSink sink);

}  // namespace zel
