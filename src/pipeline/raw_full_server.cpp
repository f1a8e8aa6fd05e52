// RAW data at full size, and those that the camera stored at a reduced size.
#include "pipeline/finish_geometry.h"
#include "pipeline/raw_develop_server.h"
#include "proc/lens/distortion.h"
#include "proc/lens/restoration.h"
#include "proc/raw/small_raw_colours.h"
#include "run/develop_predicates.h"
#include "step/step_chain.h"

using namespace zel;

using Image = CZelDevelopServer::Image;

const CZelRawDevelopServer::Graphs& CZelDevelopServerRawFullview::graphs() const {
  // Filled by position, in the order of the fields of Graphs: normal, then both composite stages,
  // then both fast ones. Two swapped rows would still compile.
  static constexpr Graphs kGraphs{{kRAWFullHQ, kRAWFullDvHQ},
                                  {kRAWFullExpComposite1st, kRAWFullDvExpComposite1st},
                                  {kRAWFullExpComposite2nd, kRAWFullDvExpComposite2nd},
                                  {kRAWFullFast1st, kRAWFullDvFast1st},
                                  {kRAWFullFast2nd, kRAWFullDvFast2nd}};
  return kGraphs;
}

// Only a plain develop of an infrared shot leaves the common path; a composite of such shots runs
// the usual composite graphs.
Image CZelDevelopServerRawFullview::Develop(const Work& work, bool composite) {
  if (composite || !IsInfraredShot(run())) return CZelRawDevelopServer::Develop(work, composite);
  // The newest cameras get the same graph here as for a normal develop, so only the others have
  // one for infrared.
  return ZelReplayDustDeleteData(server(), CropAndRun(work, {kRAWFullIR, kRAWFullDvHQ}));
}

// The restoration of what the lens blurred works on the mosaic.
Image CZelDevelopServerRawFullview::ProcessCVX(const Work& work) {
  if (!work.input) return nullptr;
  // An amount that is off, zero or negative leaves nothing to restore, so the asked area is just
  // cut out.
  if (!run().IsOn(prop::RestorationAmount) || !(run().GetOr(prop::RestorationAmount, 0) > 0))
    return CropDecodedImage(work.input, work.area);
  StepChain chain(server());
  // The chain gets the whole input, and the step is told the area: the one that distortion
  // correction will read, or the asked one if there is none.
  chain.Add<CZelCVXProc>(CZelDistortionCorrectionProc::AreaBehindLens(run()).value_or(work.area.rect));
  return chain.Run(*work.input);
}

const CZelRawDevelopServer::Graphs& CZelDevelopServerSmallRaw::graphs() const {
  // Both halves of each pair are alike, so the group of the camera makes no difference here.
  static constexpr Graphs kGraphs{{kSmallRAW, kSmallRAW},
                                  {kSmallRAWExpComposite1st, kSmallRAWExpComposite1st},
                                  {kSmallRAWExpComposite2nd, kSmallRAWExpComposite2nd},
                                  {kSmallRAWFast1st, kSmallRAWFast1st},
                                  {kSmallRAWFast2nd, kSmallRAWFast2nd}};
  return kGraphs;
}

Image CZelDevelopServerSmallRaw::ProcessCopyStamp(const Work& work) {
  // The result is dropped; the call stands for its check, as FinishStamped uses work.input without
  // testing it.
  work.Input(kZelError_OutOfMemory);
  // Later levels start from a developed picture, and Whole makes FinishStamped skip its crop.
  return work.level == kZelProcessLV_1st ? CropAndRun(work, graphs().normal) : FinishStamped(work, StampInput::Whole);
}

Image CZelDevelopServerSmallRaw::ProcessRAWHistogram(const Work& work) {
  StepChain chain(server());
  chain.Add<CZelSRAW2RGBYProc>(CZelSRAW2RGBYProc::Output::AllGains);
  Image made;
  // Guarded turns exceptions into a code, so even a stop by the host leaves here as the one error
  // below.
  const ZelError error = Guarded([&] {
    made = chain.Run(work.Input());
    return kZelError_None;
  });
  if (error != kZelError_None) throw CZelException(kZelError_OutOfMemory);  // for whatever reason
  return made;
}
