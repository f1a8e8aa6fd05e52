/*
 * Three steps around the sharpening of RAW data. The first two share one pattern: Prepare keeps
 * the main picture and makes a work plane if there is something to sharpen, and Process passes
 * both to its operation. The third gives the pictures of kStepRawRecipe and kStepLipton to the
 * PostApc operation, which gets a new RGB picture for its output.
 */
#include "proc/detail/sharpening/sharpening_steps.h"

#include "proc/detail/sharpening/detail_operations.h"
#include "proc/detail/sharpening/sharp_parameters.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"
#include "proc/side_inputs.h"
#include "proc/step_pictures.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

bool IsToBeSharpened(CZelPropertyServer& run, const CZelImage& picture) {
  constexpr uint32_t kSmallest = 8;
  // The mode and the size are tested before the block is loaded, as loading throws if the model
  // has none. A missing luminance plane is an error only when there is work for it.
  if (!SharpensRawData(run) || picture.width < kSmallest || picture.height < kSmallest) return false;
  if (!HasSharpeningWork(*LoadSharpParameters(run))) return false;
  if (!LuminancePlane(picture)) throw CZelException(kZelError_DataMissing);
  return true;
}

// The RAW stage takes the offsets of the three colours off by itself; that of the luminance goes here, for both steps.
void SubtractLuminance(const CZelImage& offsets, CZelBaseProc& main) {
  const Plane<const uint16_t> offset = LuminancePlane(offsets);
  if (!offset || !LuminancePlane(*main.outputImage()) || !HaveSameSize(offsets, *main.outputImage())) return;
  std::atomic<bool> any{false};
  ForEachRow(offset.height(), [&](int32_t y) {
    if (std::ranges::max(std::span(offset[y], static_cast<size_t>(offset.width()))) != 0) any = true;
  });
  // Offsets that are 0 throughout leave the main step's output picture in place.
  if (!any) return;
  main.SetOutputImage(OwnPicture(*main.outputImage()));
  // Fetched only after the output has been replaced, so that the subtraction goes into the new
  // picture.
  const Plane<uint16_t> luminance = LuminancePlane(*main.outputImage());
  ForEachRow(offset.height(), [&](int32_t y) {
    // An offset may exceed the sample: 100 - 130 stored in 16 bits without the clamp would wrap
    // round to 65506.
    for (int32_t x = 0; x < offset.width(); ++x) luminance[y][x] = Clamp16(luminance[y][x] - offset[y][x]);
  });
}

}  // namespace

CZelUnSharpMaskProc::CZelUnSharpMaskProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepUnSharpMask) {}

ZelError CZelUnSharpMaskProc::Prepare(CZelImage* input) {
  CZelBaseProc* main = MainInput(*this);
  // Comes before the picture is looked up, because it may replace the main step's output. It
  // happens even if nothing is sharpened afterwards.
  if (const CZelImage* offsets = PictureOfInput(*this, kStepTkrCorrection); offsets && main && main->outputImage())
    SubtractLuminance(*offsets, *main);
  CZelImage* picture = MainPicture(*this, input);
  if (!picture) return kZelError_NoInputImage;
  const bool sharpens = IsToBeSharpened(run(), *picture);
  // Null tells Process that there is nothing to do; the picture itself is then the output.
  picture_ = ZelRef<CZelImage>::Retain(sharpens ? picture : nullptr);
  SetOutputImage(sharpens ? MakeWorkPlane(*picture) : ZelRef<CZelImage>::Retain(picture));
  return kZelError_None;
}

ZelError CZelUnSharpMaskProc::Process(Band& band) {
  // Taking the reference out of the member releases it when this call ends, and a further call
  // without a new Prepare does nothing.
  const auto picture = std::exchange(picture_, nullptr);
  if (!picture) return kZelError_None;
  return FindDetailOperation(
      {run(), {picture.get(), PictureOfInput(*this, kStepOhyear), nullptr}, *outputImage(), {}, &band});
}

CZelLiptonProc::CZelLiptonProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepLipton) {}

ZelError CZelLiptonProc::Prepare(CZelImage* input) {
  CZelImage* picture = MainPicture(*this, input);
  if (!picture) return kZelError_NoInputImage;
  // Unlike CZelUnSharpMaskProc, this step does not set the picture as its output when there is
  // nothing to sharpen.
  if (!IsToBeSharpened(run(), *picture)) return kZelError_None;
  picture_ = ZelRef<CZelImage>::Retain(picture);
  SetOutputImage(MakeWorkPlane(*picture));
  return kZelError_None;
}

ZelError CZelLiptonProc::Process(Band& band) {
  const auto picture = std::exchange(picture_, nullptr);
  if (!picture) return kZelError_None;
  return RunOperation(Operation::Lipton,
                      {run(), {picture.get(), PictureOfInput(*this, kStepOhyear), nullptr}, *outputImage(), {}, &band});
}

CZelPostApcProc::CZelPostApcProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepPostApc) {}

ZelError CZelPostApcProc::Prepare(CZelImage*) {
  const CZelImage* picture = PictureOfInput(*this, kStepRawRecipe);
  if (!picture) return kZelError_NoInputImage;
  SetOutputImage(NewWorkingPicture(*picture, kZelColorModel_RGB));
  return kZelError_None;
}

ZelError CZelPostApcProc::Process(Band& band) {
  // Prepare has already failed if the first picture is missing; the detail is looked up only here.
  const CZelImage *picture = PictureOfInput(*this, kStepRawRecipe), *detail = PictureOfInput(*this, kStepLipton);
  return RunOperation(Operation::PostApc, {run(), {picture, detail, nullptr}, *outputImage(), {}, &band});
}
