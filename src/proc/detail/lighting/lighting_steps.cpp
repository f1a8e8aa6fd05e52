/*
 * Decides for three steps whether they have work, and hands that work to the lighting operations.
 * Prepare checks the input and shows its decision by the output it sets: the input itself, a
 * picture to be filled, or none. Process relies on that decision, so Prepare has to run first.
 */
#include "proc/detail/lighting/lighting_steps.h"

#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/lighting/flare.h"
#include "proc/detail/work_planes.h"
#include "proc/side_inputs.h"
#include "proc/step_pictures.h"

using namespace zel;

CZelKTOProc::CZelKTOProc(ZelRef<CZelPropertyServer> server, const CZelProcScaleMul* scale)
    : CZelBaseProc(std::move(server), kStepKTO, scale) {}

ZelError CZelKTOProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  const bool mosaic = source->colorModel == kZelColorModel_Mosaic;
  if (!mosaic && !HasFourPlanes(*source)) return kZelError_NoInputImage;
  if (!WantsAutomaticLighting(run())) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  // Set only on this path, which is how Process tells work from handing on.
  source_ = ZelRef<CZelImage>::Retain(source);
  SetOutputImage(mosaic ? NewWorkingPicture(*source, kZelColorModel_Mosaic) : InPlaceOrCopy(*source, true).picture);
  return kZelError_None;
}

ZelError CZelKTOProc::Process(Band& band) {
  // Taking the reference out releases it when this call ends; a second call finds null and does
  // nothing.
  const auto source = std::exchange(source_, nullptr);
  return source ? ApplyAutomaticLighting({run(), {source.get()}, *outputImage(), {}, &band}) : kZelError_None;
}

CZelTkrCorrectionProc::CZelTkrCorrectionProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepTkrCorrection) {}

ZelError CZelTkrCorrectionProc::Prepare(CZelImage*) {
  // Both inputs are required even if the camera removes no flare. In that case no output is set,
  // and Process returns at once.
  if (!inputImage() || !PictureOfInput(*this, kStepRawRecipe)) return kZelError_NoInputImage;
  if (CameraRemovesFlare(run())) SetOutputImage(NewWorkingPicture(*inputImage(), kZelColorModel_RGBPlus));
  return kZelError_None;
}

ZelError CZelTkrCorrectionProc::Process(Band& band) {
  if (!outputImage()) return kZelError_None;
  return RunOperation(Operation::Tkr,
                      {run(), {inputImage(), PictureOfInput(*this, kStepRawRecipe)}, *outputImage(), {}, &band});
}

CZelLiraCorrectionProc::CZelLiraCorrectionProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepLiraCorrection) {}

// A run has the setting only where the camera's record allows a reference.
ZelError CZelLiraCorrectionProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // With automatic brightness off, a request for the reference is ignored and the input is handed
  // on.
  if (run().StateOf(prop::AutoBrightness) != 0 && run().GetOr(prop::UseLiraReference, 0) == 1)
    return kZelError_NotSupported;
  SetOutputImage(ZelRef<CZelImage>::Retain(source));
  return kZelError_None;
}
