// Photos with stored retouching from anywhere: whatever the bytes of their histories, they open and develop to a
// picture or a code, soon and within their own memory. Start it on what fuzz_retouched_samples writes.
#include <vector>

#include "ZelCore.h"

namespace {

constexpr uint64_t kMostPixels = 1 << 18;  // larger claims only cost time

ZelHandle Develop(ZelHandle photo, kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect,
                  tagZelSize size) {
  ZelHandle image = nullptr;
  return ZelProcessImageEx(photo, kZelImageSrc_FullView, sequence, level, rect, size, nullptr, &image) == kZelError_None
             ? image
             : nullptr;
}

void Release(ZelHandle handle) {
  if (handle) ZelRelease(handle);
}

// As a host that takes back the edits of an earlier day.
void Edit(ZelHandle photo, ZelHandle stage) {
  ZelHandle shown = nullptr;
  if (ZelStartCopyStampProcess(photo) != kZelError_None ||
      ZelProcessImageWithImageEx(photo, stage, kZelProcessSequenceType_CopyStamp, kZelProcessLV_2nd, {}, {}, nullptr,
                                 &shown) != kZelError_None)
    return;
  for (const auto step : {ZelUndoCopyStamp, ZelRedoCopyStamp, ZelRevertCopyStamp})
    if (step(photo, shown) != kZelError_None) break;
  Release(shown);
}

void Use(ZelHandle photo) {
  tagZelSize size{};
  if (ZelGetPropertyData(photo, kZelPropertyTrimmedSize, 0, sizeof size, &size) != kZelError_None ||
      uint64_t{size.width} * size.height > kMostPixels)
    return;
  Release(Develop(photo, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {}));
  Release(Develop(photo, kZelProcessSequenceType_Normal, kZelProcessLV_All, {5, 7, 30, 20}, {12, 8}));
  const ZelHandle stage = Develop(photo, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st, {}, {});
  if (stage) Edit(photo, stage);
  Release(stage);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const bool started = ZelInitializeSDK() == kZelError_None;
  std::vector<uint8_t> file(data, data + size);
  ZelHandle stream = nullptr, photo = nullptr;
  if (started &&
      ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(size), &stream) == kZelError_None &&
      ZelCreateImageServer(stream, &photo) == kZelError_None)
    Use(photo);
  Release(photo);
  Release(stream);
  return 0;
}
