// A small host: merges up to three shots of a bracket, JPEG or RAW, in any order, and writes the result as a JPEG file.
// It uses the C interface of the engine and nothing else of it.
#include <cstdio>
#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>

#include "ZelCore.h"

namespace {

void Check(const std::string& what, ZelError error) {
  if (error != kZelError_None) throw std::runtime_error(what + ": error " + std::to_string(error));
}

// Gives its reference back at the end.
using Owned = std::unique_ptr<std::remove_pointer_t<ZelHandle>, decltype(&ZelRelease)>;

// What a function of the engine makes: the handle is always its last argument.
template <class Function, class... Arguments>
Owned Make(const std::string& what, Function function, Arguments... arguments) {
  ZelHandle handle = nullptr;
  Check(what, function(arguments..., &handle));
  return {handle, ZelRelease};
}

// Storing 1 in the last argument would stop the merge.
uint32_t ShowProgress(ZelHandle, uint32_t, uint32_t percent, void* context, uint32_t*) {
  for (auto& shown = *static_cast<uint32_t*>(context); shown <= percent; shown += 20) std::printf(" %u %%", shown);
  std::fflush(stdout);
  return 0;
}

void Merge(std::span<char*> shots, uint32_t preset, const std::filesystem::path& output) {
  const Owned series = Make("starting", ZelCreateHDRServer);
  for (const char* path : shots) {
    const Owned stream = Make(path, ZelCreateFileStreamA, path, kZelFileCreation_OpenExisting, kZelFileAccess_Read);
    Check(path, ZelOpen(stream.get()));
    const Owned photo = Make(path, ZelCreateImageServer, stream.get());
    Check(path, ZelSetHDRImageServer(series.get(), photo.get(), nullptr));  // the series keeps the photo
  }

  uint32_t shown = 0, aligned = 0;
  std::printf("merging:");
  const ZelError error = ZelCreateHDRImage(series.get(), /*align=*/1, ShowProgress, &shown, &aligned);
  std::puts(aligned ? ", aligned" : "");
  Check("merging", error);

  // Aligned shots lose a margin, so the series tells the size.
  tagZelSize size = {};
  Check("merging", ZelGetPropertyData(series.get(), kZelPropertyTrimmedSize, 0, sizeof size, &size));
  const tagZelRect whole = {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};

  // A host with sliders changes look.values and calls again, with 1 for a fast preview.
  ZelHDRToneParameter look;
  Check("the preset", ZelHDRInitializePresetParameter(preset, &look));
  const Owned picture = Make("tone mapping", ZelHDRApplyToneMapping, series.get(), &look, /*preview=*/0, whole, size);

  Check(output.string(), ZelEncodeImage(picture.get(), nullptr, kZelEncodeFormat_JPEG, 9, output.u16string().c_str()));
  std::printf("%s: written, %u x %u pixels\n", output.c_str(), size.width, size.height);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 4 || argc > 6 || argv[2][0] < '0' || argv[2][0] > '4' || argv[2][1] != '\0') {
    std::fputs("hdr OUTPUT.jpg PRESET SHOT [SHOT [SHOT]]    PRESET is 0 (mild) to 4 (strong)\n", stderr);
    return 1;
  }
  if (ZelInitializeSDK() != kZelError_None) return std::fputs("hdr: the engine does not start\n", stderr), 1;
  int result = 0;
  try {
    Merge({argv + 3, argv + argc}, argv[2][0] - '0', argv[1]);
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "hdr: %s\n", failure.what());
    result = 1;
  }
  return ZelTerminateSDK() == kZelError_None ? result : 1;  // after all objects were released
}
