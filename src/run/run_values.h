// What one develop request asks for, and how far it has come. Both belong to the property server of the run; steps read
// the first, which only a StageRun changes, and report into the second.
#pragma once

#include <mutex>

#include "ZelCore.h"
#include "colour/profiles/profile.h"
#include "core/object.h"

namespace zel {

enum DevelopQuality : uint32_t { kReducedQuality, kFastQuality, kFullQuality };  // fast: its demosaicing too
// What becomes of the light of a picture in HDR mode: converted for ordinary screens, kept, or converted by way of a
// quarter of its size.
enum HdrOutput : uint32_t { kHdrAsItIs = 0, kHdrToSdr = 1, kHdrKept = 2, kHdrToSdrQuickly = 4 };

struct RunValues {
  kZelImageSrc imageSource = kZelImageSrc_FullView;
  kZelProcessSequenceType sequenceType = kZelProcessSequenceType_Normal;
  kZelProcessSequenceType requestedSequenceType = kZelProcessSequenceType_Normal;  // stays when another one is run
  kZelProcessLV level = kZelProcessLV_All;
  kZelProcessRatio ratio = kZelProcessRatio_Full;  // Unknown: freeScale holds

  tagZelRect sourceRect{};  // as requested, in pixels of the picture as it is shown: corrected and turned
  tagZelSize outputSize{};  // as requested
  // What the valid rectangle of the picture under development shows, in pixels of the source as it lies on the sensor,
  // at its RAW size. The crop writes it; it is larger than the request where the finish needs neighbours.
  tagZelFRect sourceArea{};
  double freeScale = 1.0;
  double requestScale = 1.0;  // of the request against the full view

  uint32_t developQuality = kReducedQuality;
  uint32_t hdrSubMode = kHdrAsItIs;
  uint32_t threadPriority = 4;      // 1: one worker, 2: half of them
  int32_t developThreadCount = -1;  // below 0: automatic
  uint32_t simdPriority = 0;
  ZelRef<CZelProfile> looksetProfile{};  // of the host, for any Lookset; null without one
  uint32_t libraryLimitedMode = 0;       // kZelPropertySystemLimitedMode when the request was made
  bool eightBitOutput = false;
  bool keepSourceDepth = false;  // a decoded source keeps the samples of its file
  bool ownSource = false;        // the input was decoded for this request, no host gave it
  uint32_t sourceHalvings = 0;   // how often the sides of a decoded JPEG source are halved
  bool packageFile = false;
};

// How many workers a request may use, by its priority and its thread count (below 0: automatic).
int32_t WorkersFor(uint32_t threadPriority, int32_t threadCount);

// The progress of a run as the host sees it: whole percentages that only grow. The first answer that asks to stop is
// kept; every later report returns it without calling the host again.
class RunProgress {
 public:
  // Each step adds its weight when it is made, whether or not it runs.
  void AddWeight(uint32_t weight);
  uint32_t totalWeight() const;
  // A step of this weight stands at `percent`. Answers 0, or the code with which the run has to end.
  ZelError Report(const ProgressTarget& target, uint32_t weight, uint32_t percent, bool keepAlive);
  ZelError stopCode() const;
  // While off, the host hears nothing.
  void SetOff(bool off);
  bool off() const;

 private:
  ZelError Call(const ProgressTarget& target, int32_t percent);

  mutable std::mutex lock_;
  uint32_t totalWeight_ = 0;
  int32_t lastReported_ = -1;
  double accumulated_ = 0;
  int32_t repeats_ = 0;
  bool off_ = false;
  ZelError stopCode_ = kZelError_None;
};

}  // namespace zel
