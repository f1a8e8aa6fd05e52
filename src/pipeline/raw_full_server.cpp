// RAW data at full size, and those that the camera stored at a reduced size.
#include "pipeline/finish_geometry.h"
#include "pipeline/raw_develop_server.h"
#include "proc/lens/distortion.h"
#include "proc/lens/restoration.h"
#include "proc/raw/small_raw_colours.h"
#include "run/develop_predicates.h"
#include "step/step_chain.h"

using namespace zel;

const CZelRawDevelopServer::Graphs& CZelDevelopServerRawFullview::graphs() const {
  static constexpr Graphs kGraphs{{kRAWFullHQ, kRAWFullDvHQ},
                                  {kRAWFullExpComposite1st, kRAWFullDvExpComposite1st},
                                  {kRAWFullExpComposite2nd, kRAWFullDvExpComposite2nd},
                                  {kRAWFullFast1st, kRAWFullDvFast1st},
                                  {kRAWFullFast2nd, kRAWFullDvFast2nd}};
  return kGraphs;
}

ZelError CZelDevelopServerRawFullview::Develop(const Work& work, bool composite, Image& output) {
  if (composite || !IsInfraredShot(run())) return CZelRawDevelopServer::Develop(work, composite, output);
  if (const ZelError error = CropAndRun(work, {kRAWFullIR, kRAWFullDvHQ}, output); error != kZelError_None)
    return error;
  return ZelReplayDustDeleteData(server(), output, run().values.sourceArea);
}

// The restoration of what the lens blurred works on the mosaic.
ZelError CZelDevelopServerRawFullview::ProcessCVX(const Work& work, Image& output) {
  if (!work.input) return kZelError_None;
  if (run().IsOn(prop::RestorationAmount) && run().GetOr(prop::RestorationAmount, 0) > 0) {
    StepChain chain(server());
    chain.Add<CZelCVXProc>(CZelDistortionCorrectionProc::AreaBehindLens(run()).value_or(work.area.rect));
    return chain.Run(*work.input, output);
  }
  output = CropDecodedImage(work.input, work.area);
  return output ? kZelError_None : kZelError_OutOfMemory;
}

const CZelRawDevelopServer::Graphs& CZelDevelopServerSmallRaw::graphs() const {
  static constexpr Graphs kGraphs{{kSmallRAW, kSmallRAW},
                                  {kSmallRAWExpComposite1st, kSmallRAWExpComposite1st},
                                  {kSmallRAWExpComposite2nd, kSmallRAWExpComposite2nd},
                                  {kSmallRAWFast1st, kSmallRAWFast1st},
                                  {kSmallRAWFast2nd, kSmallRAWFast2nd}};
  return kGraphs;
}

ZelError CZelDevelopServerSmallRaw::ProcessCopyStamp(const Work& work, Image& output) {
  if (!work.input) return kZelError_OutOfMemory;
  if (work.level == kZelProcessLV_1st) return CropAndRun(work, graphs().normal, output);
  return FinishStamped(work, StampInput::Whole, output);
}

ZelError CZelDevelopServerSmallRaw::ProcessRAWHistogram(const Work& work, Image& output) {
  if (!work.input) return kZelError_OutOfMemory;
  StepChain chain(server());
  chain.Add<CZelSRAW2RGBYProc>(CZelSRAW2RGBYProc::Output::AllGains);
  return chain.Run(*work.input, output) == kZelError_None && output ? kZelError_None : kZelError_OutOfMemory;
}
