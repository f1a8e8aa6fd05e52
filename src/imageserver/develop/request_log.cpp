/*
 * Turns one finished request into a single debug line: the two helpers name its kind of work and
 * its level, and the logging function joins them with the rectangle, the sizes and the duration.
 * The timing switch is only stored and read here. Logging does not consult it, so a caller that
 * wants lines only while it is on has to ask first.
 */
#include "imageserver/develop/request_log.h"

#include <atomic>
#include <cstdio>
#include <string>

#include "base/debug_print.h"
#include "base/numbers.h"
#include "camera/request_names.h"

namespace zel {
namespace {

// Atomic, so that one thread can switch it while others read it without a lock.
std::atomic<bool> timing{false};

// ZelProcessSequenceTypeName answers "Unknown ..." for codes without a name. Programs that read the log know two more
// kinds of work as unknown.
const char* SequenceName(uint32_t type) {
  const char* name = ZelProcessSequenceTypeName(type);
  const bool hasName = !std::string_view(name).starts_with("Unknown") && type != kZelProcessSequenceType_RGBClick &&
                       type != kZelProcessSequenceType_PrepareHilightShadowParameter;
  return hasName ? name : "kZelProcessSequenceType_Unknown";
}

// Codes above the last level are caught here and do not reach ZelProcessLVName.
const char* LevelName(uint32_t level) {
  return level > kZelProcessLV_3rd ? "kZelProcessLV_Unknown" : ZelProcessLVName(level);
}

}  // namespace

void SetRequestTiming(bool on) { timing = on; }
bool IsRequestTimingOn() { return timing; }

void LogProcessRequest(const PhotoState& photo, const ZelDevelopRequest& request, const CZelImage* input,
                       double seconds) {
  // Stays empty without an input, so that its place in the line adds nothing.
  char image[128] = "";
  if (input)
    std::snprintf(image, sizeof image, " preImage=[size (%ux%u):valid (%d,%d)-(%dx%d)]", input->width, input->height,
                  ToInt(input->validRect.x), ToInt(input->validRect.y), ToInt(input->validRect.width),
                  ToInt(input->validRect.height));
  // The same programs know the hundredths without a leading 0: 1.05 seconds show as 1.5.
  const int whole = ToInt(seconds), hundredths = ToInt((seconds - whole) * 100);
  // The photo is identified by the low 32 bits of its address.
  ZelDebugPrint("[Core] is=0x%x sq=[%s] lv=[%s] srcRect=[(%d,%d)-(%dx%d) ] dstSize=[(%dx%d)]%s devTime=[%d.%d(sec)]",
                static_cast<uint32_t>(reinterpret_cast<uintptr_t>(&photo)), SequenceName(request.sequence),
                LevelName(request.level), request.rect.x, request.rect.y, static_cast<int>(request.rect.width),
                static_cast<int>(request.rect.height), static_cast<int>(request.outputSize.width),
                static_cast<int>(request.outputSize.height), image, whole, hundredths);
}

}  // namespace zel
