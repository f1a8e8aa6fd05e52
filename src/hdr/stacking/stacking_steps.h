// The steps in which a host stacks a series, shot by shot; ZelCore.h tells their order. Pictures count by their valid
// rectangle and come back planar, with 16 bits. All throw: 81 for pictures of different sizes, 5 for a stop.
#pragma once

#include "hdr/stacking/series.h"
#include "image/image.h"

namespace zel {

struct StackingProgress {
  ZelProgressCallback callback = nullptr;
  void* context = nullptr;
  void Tell(uint32_t percent) const;
};

struct RegisteredShot {
  CZelImage::Ref adjusted, aligned;
};
struct SharpPlaces {
  CZelImage::Ref mask, best;
};

void StartSeries(ZelFSHandler& handler, SeriesState::Mode mode);
void EndSeries(ZelFSHandler& handler);

// 7 for a shot that does not show what the reference does.
RegisteredShot RegisterShot(ZelFSHandler& handler, CZelImage& reference, CZelImage& shot, StackingProgress progress);
SharpPlaces FindSharpPlaces(ZelFSHandler& handler, CZelImage& aligned, CZelImage* best, StackingProgress progress);
// Goes on to the next shot. 7 when too little is left that all shots cover.
CZelImage::Ref CombineShot(ZelFSHandler& handler, CZelImage& mask, CZelImage* stack, CZelImage& aligned,
                           StackingProgress progress);
CZelImage::Ref CropToCommonArea(const ZelFSHandler& handler, const CZelImage& image);

// Shot `index` as it was registered, cut like the finished stack. In `adjusted` the stack fills what the shot lacks.
RegisteredShot RegisterShotAgain(ZelFSHandler& handler, uint32_t index, CZelImage& stack, CZelImage& shot,
                                 StackingProgress progress);

}  // namespace zel
