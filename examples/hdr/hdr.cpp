// Merges up to three shots of a bracket, JPEG or RAW, in any order, into one picture that shows all of their light.
#include <span>

#include "../host.h"

using namespace host;

namespace {

// Storing 1 in the last argument would stop the merge.
uint32_t ShowProgress(ZelHandle, uint32_t, uint32_t percent, void* context, uint32_t*) {
  for (auto& shown = *static_cast<uint32_t*>(context); shown <= percent; shown += 20) std::printf(" %u %%", shown);
  std::fflush(stdout);
  return 0;
}

void Merge(std::span<char*> shots, uint32_t preset, const char* output) {
  for (const char* path : shots) KeepPhoto(path, output);
  Object series, picture;
  Check("starting", ZelCreateHDRServer(series.Out()));
  for (const char* path : shots) Check(path, ZelSetHDRImageServer(series, Open(path), nullptr));  // it keeps the photo

  uint32_t shown = 0, aligned = 0;
  std::printf("merging:");
  const ZelError error = ZelCreateHDRImage(series, /*align=*/1, ShowProgress, &shown, &aligned);
  std::puts(aligned ? ", aligned" : "");
  Check("merging", error);

  // Aligned shots lose a margin, so the series tells the size.
  const auto size = Get<tagZelSize>("merging", series, kZelPropertyTrimmedSize);
  const tagZelRect whole = {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};

  // A host with sliders changes look.values and calls again, with 1 for a fast preview.
  ZelHDRToneParameter look;
  Check("the preset", ZelHDRInitializePresetParameter(preset, &look));
  Check("tone mapping", ZelHDRApplyToneMapping(series, &look, /*preview=*/0, whole, size, picture.Out()));
  Write(picture, output);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 4 || argc > 6 || argv[2][0] < '0' || argv[2][0] > '4' || argv[2][1] != '\0') {
    std::fputs("hdr OUTPUT.jpg PRESET SHOT [SHOT [SHOT]]    PRESET: 0 mild to 3 strong, 4 pale\n", stderr);
    return 1;
  }
  return WithEngine("hdr", [&] { Merge({argv + 3, argv + argc}, argv[2][0] - '0', argv[1]); });
}
