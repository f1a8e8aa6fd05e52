/*
 * Has the engine of a camera model develop pictures, and finishes them with this program's own
 * colour steps. AskEngine takes the kind of work and the level from the run's current values, so a
 * StageRun around a call changes what the engine is asked for. CropThroughEngine cuts and scales
 * the input on the way. Normal work and the later levels of previews end in FinishColours, while
 * the first level of a preview is handed back before it.
 */
#include "pipeline/legacy_develop_server.h"

#include "base/levels.h"
#include "camera/request_names.h"
#include "pipeline/fixed_chains.h"
#include "property/image_area_record.h"
#include "step/step_chain.h"

using namespace zel;

using Image = CZelDevelopServer::Image;

ZelError CZelLegacyDevelopServer::AskEngine(tagZelRect rect, tagZelSize size, CZelImage* input, Image& output) const {
  const RunValues& values = run().values;
  return model_->ProcessImage(run(), values.imageSource, values.sequenceType, values.level, rect, size, input, output);
}

Image CZelLegacyDevelopServer::CropThroughEngine(CZelImage* input, const Area& area, double inputScale) const {
  const uint32_t kind = FileKindOf(run());
  const bool known = kind == kZelFileKind_ORW || kind == kZelFileKind_TIFFRAW || kind == kZelFileKind_OR2;
  // A missing input, another kind of file and a failure of the engine end in the same exception;
  // the engine's own error is not passed on.
  if (!input || !known) throw CZelException(kZelError_OutOfMemory);
  const tagZelRect part = FindArea(*input, area, inputScale);
  Image made;
  // The input may be reduced already: with an area scale of 0.25 and an input scale of 0.5, the
  // part is scaled by 0.5.
  if (AskEngine(part, ScaledSize(part, area.scale / inputScale), input, made) != kZelError_None)
    throw CZelException(kZelError_OutOfMemory);
  return made;
}

Image CZelLegacyDevelopServer::FinishColours(CZelImage& developed) const {
  return RunColourSteps(server(), developed, GraphStep::EightAxisProfile, false);
}

Image CZelLegacyDevelopServer::ProcessNormal(const Work& work) {
  return FinishColours(*CropThroughEngine(work.input, work.area));
}

// The later levels of a reduced preview work in the size of their output.
double CZelDevelopServerZ3E::GetOutputScale() const {
  const RunValues& values = run().values;
  // The test for a width of 0 keeps the division below from failing. An output 1200 wide from a
  // source 4800 wide gives 0.25.
  if (!reduced_ || !ZelIsFastPreviewLaterLevel(values.sequenceType, values.level) || values.sourceRect.width == 0)
    return CZelDevelopServer::GetOutputScale();
  return static_cast<double>(values.outputSize.width) / static_cast<uint32_t>(values.sourceRect.width);
}

Image CZelDevelopServerZ3E::Decode() {
  const ZelImageAreaRecord area = run().GetOr(prop::ImageArea, {});
  const tagZelRect whole{0, 0, static_cast<int32_t>(area.width), static_cast<int32_t>(area.height)};
  StageRun decode(run());  // whatever kind of work needs the mosaic, the engine is asked for just that
  decode.values.sequenceType = kZelProcessSequenceType_Decode;
  Image mosaic;
  Check(AskEngine(whole, {area.width, area.height}, nullptr, mosaic));
  // The valid area starts earlier by the phase of the colour filter, with its size unchanged: an x
  // of 72 and a phase column of 1 give 71.
  const CfaPhase phase = GetCfaPhase(run().GetOr(prop::ColorFilterPattern, 2));
  mosaic->SetValidRect(area.x - static_cast<double>(phase.column), area.y - static_cast<double>(phase.row),
                       area.validWidth, area.validHeight);
  return mosaic;
}

Image CZelDevelopServerZ3E::FinishLaterLevel(Image developed, double scale) {
  // The scale has to be in place before FinishColours runs its steps on the reduced picture.
  if (reduced_) {
    developed->scale = scale;
    developed->processRatio = kZelProcessRatio_Unknown;
    WorkAtScale(scale);
  } else {
    developed = WithMargins(std::move(developed));
  }
  return FinishColours(*developed);
}

Image CZelDevelopServerZ3E::ProcessFastPreview(const Work& work) {
  if (work.level != kZelProcessLV_1st)
    return FinishLaterLevel(CropThroughEngine(&work.Input(), work.area, work.input->scale), work.area.scale);
  return StepChain(server()).Run(*CropThroughEngine(work.input, work.area));
}

// Both levels of a preview.
Image CZelDevelopServerZ3E::ProcessPartAdjustment(const Work& work) {
  if (work.level != kZelProcessLV_1st) return AdjustParts(work);
  Image image = Image::Retain(&work.Input());
  {
    StageRun preview(run());
    preview.values.sequenceType = kZelProcessSequenceType_FastPreview;
    // Only a mosaic still needs the first level. Noting the scale on its result keeps the second
    // crop from reducing it again: 0.5 / 0.5 is 1.
    if (image->colorModel == kZelColorModel_Mosaic) {
      image = CropThroughEngine(image.get(), work.area);
      image->scale = work.area.scale;
    }
    // Set after the crop above, since AskEngine reads the level at each call.
    preview.values.level = kZelProcessLV_2nd;
    image = CropThroughEngine(image.get(), work.area, image->scale);
  }
  return FinishLaterLevel(std::move(image), work.area.scale);
}

// The first level stops at the engine's picture; later levels run the colour chain on their input
// without asking the engine.
Image CZelDevelopServerZ3EThumbnail::ProcessRGBHistogram(const Work& work) {
  return work.level == kZelProcessLV_1st ? CropThroughEngine(work.input, work.area)
                                         : ZelRunRGBColorChain(server(), work.Input());
}
