/*
 * Formats a line into a buffer on the stack and hands it to the current sink, an atomic pointer,
 * so one thread may change the sink while others print.
 */
#include "base/debug_print.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

#include "os/environment.h"

namespace {

void StandardSink(const char* text) {
  // Asked once, at the first line that arrives; later changes of the variable go unnoticed.
  static const bool wanted = zel::os::GetEnvironment("ZELCORE_DEBUG").has_value();
  if (wanted) std::fputs(text, stderr);
}

std::atomic<zel::DebugSink> currentSink{StandardSink};

}  // namespace

zel::DebugSink zel::SetDebugSink(DebugSink sink) { return currentSink.exchange(sink ? sink : StandardSink); }

void ZelDebugPrint(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  if (length >= 0) currentSink.load()(text);
}
