// A small host: starts the engine, uses a stream and an array, and stops it.
#include <cstdio>

#include "ZelCore.h"

namespace {

bool Succeeded(const char* what, ZelError error) {
  if (error == kZelError_None) return true;
  std::fprintf(stderr, "%s: error %u\n", what, static_cast<unsigned>(error));
  return false;
}

bool UseStream() {
  ZelHandle stream = nullptr;
  if (!Succeeded("making a stream", ZelCreateMemoryStream(0, &stream))) return false;
  uint32_t length = 0;
  const bool done = Succeeded("writing", ZelWrite(stream, 5, "photo", nullptr)) &&
                    Succeeded("asking for the length", ZelGetLength(stream, &length));
  ZelRelease(stream);
  if (done) std::printf("a stream in memory holds %u bytes\n", length);
  return done;
}

bool UseArray() {
  ZelHandle ids = nullptr;
  if (!Succeeded("making an array", ZelCreateNumberArray(&ids))) return false;
  uint32_t count = 0;
  const bool done = Succeeded("adding", ZelAddNumberArrayItem(ids, kZelPropertyExposureCompensation)) &&
                    Succeeded("adding", ZelAddNumberArrayItem(ids, kZelPropertyColorSpace)) &&
                    Succeeded("counting", ZelGetArrayCount(ids, &count));
  ZelRelease(ids);
  if (done) std::printf("an array holds %u property ids\n", count);
  return done;
}

}  // namespace

int main() {
  if (!Succeeded("starting the engine", ZelInitializeSDK())) return 1;
  std::puts("the engine runs");
  const bool done = UseStream() && UseArray();
  const bool stopped = Succeeded("stopping the engine", ZelTerminateSDK());
  if (stopped) std::puts("the engine has stopped");
  return done && stopped ? 0 : 1;
}
