/*
 * Takes the mosaic from Prepare through one of four routes in Process to a finished picture, and
 * then corrects colour fringes in Finish. Prepare must come first: it keeps the mosaic in source_
 * and creates the output that the other two change. The fringe and lighting passes in Process work
 * in place on that output, and run only if what came before them succeeded. done_ tells that
 * Process has reached an end, not that it succeeded, and Finish does nothing without it.
 */
#include "proc/raw/demosaic/demosaic_full.h"

#include "camera/model_groups.h"
#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/raw_noise/purple_fringes.h"
#include "proc/lens/colour_fringes.h"
#include "proc/raw/demosaic/divided_raw.h"
#include "proc/raw/demosaic/package_mosaic.h"
#include "proc/raw/demosaic/reduced_raw.h"
#include "run/request_settings.h"

using namespace zel;

namespace {

uint32_t SizeCode(CZelPropertyServer& run) { return run.GetOr(prop::RawSizeCode, 1); }

tagZelRect RegionOf(CZelPropertyServer& run) {
  const tagZelFRect& r = run.values.sourceArea;
  return {ToInt(r.x + 0.5), ToInt(r.y + 0.5), ToInt(r.width + 0.5), ToInt(r.height + 0.5)};
}

// The graphs of the newest cameras have a step of their own for it.
bool DoesAutomaticLighting(CZelPropertyServer& run) {
  return WantsAutomaticLighting(run) && !ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0));
}

}  // namespace

ZelError CZelInterpolateFullHQProc::Prepare(CZelImage* given) {
  CZelImage* input = sourceImage(given);
  if (!input) return kZelError_NoInputImage;
  source_ = ZelRef<CZelImage>::Retain(input);
  const uint32_t sizeCode = SizeCode(run());
  // Size code 1 keeps the dimensions of the mosaic; other codes get a smaller output, which
  // Process fills through DemosaicReduced.
  auto output = sizeCode == 1 ? CZelImage::CreateLike(*input, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16)
                              : CreateAtRawSize(*input, kZelColorModel_RGBPlus, sizeCode);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelInterpolateFullHQProc::Process(Band& band) {
  // Moved into a local, so the step lets go of the mosaic when Process returns instead of keeping
  // it for its own lifetime.
  const ZelRef<CZelImage> source = std::move(source_);
  const tagZelRect region = RegionOf(run());
  if (CZelProcessData* process = run().processData()) process->SetIfHeld(prop::RunRegionRect, region);

  const bool fringes = WantsFringeCorrection(run());
  // With fringe correction the demosaic reports up to 90, and the pass below takes the rest from
  // call.end to 100.
  OperationCall call{run(), {source.get(), nullptr, nullptr}, *outputImage(), {}, &band, 0, fringes ? 90.0 : 100.0};
  ZelError result = kZelError_None;
  if (SizeCode(run()) != 1) {
    result = RunOperation(Operation::DemosaicReduced, call);
  } else if (run().GetOr(prop::RunCloudImageMode, 0) == kZelCloudImage) {
    // Returning here passes over the fringe and lighting passes, which need developed colours.
    SetOutputCopy(*source);  // in this mode the mosaic itself is wanted
    done_ = true;
    return kZelError_None;
  } else if (run().IsOn(prop::PackagePlanes)) {
    // The call holds a bare pointer, so this reference has to live until the operation has
    // returned.
    const ZelRef<CZelImage> package = PackageSource(run(), source, region);
    call.sources[0] = package.get();
    TellPackageClipLevels(run());
    result = RunDividedRawOperation(Operation::DemosaicWithTrailer, call, region);
  } else {
    result = RunDividedRawOperation(Operation::DemosaicFull, call, region);
  }
  if (result == kZelError_None && fringes)
    result = RunOperation(Operation::PurpleFringes, {run(), {outputImage()}, *outputImage(), {}, &band, call.end, 100});
  if (result == kZelError_None && DoesAutomaticLighting(run()))
    result = ApplyAutomaticLighting({run(), {outputImage()}, *outputImage(), {}, &band, 100, 100});
  outputImage()->workingCopy = 1;
  done_ = true;
  return result;
}

// Once for the whole picture, also when it was made in parts.
void CZelInterpolateFullHQProc::Finish(CZelImage*) {
  // A picture that was handed on as a mosaic has no colour planes to correct.
  if (done_ && outputImage()->colorModel != kZelColorModel_Mosaic) Check(CorrectColourFringes(run(), *outputImage()));
}
