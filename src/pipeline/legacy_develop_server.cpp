#include "pipeline/legacy_develop_server.h"

#include "base/levels.h"
#include "camera/request_names.h"
#include "pipeline/fixed_chains.h"
#include "proc/colour/profile_steps.h"
#include "proc/detail/colour_moire.h"
#include "property/image_area_record.h"
#include "step/step_chain.h"

using namespace zel;

ZelError CZelLegacyDevelopServer::AskEngine(tagZelRect rect, tagZelSize size, CZelImage* input, Image& output) const {
  const RunValues& values = run().values;
  return model_->ProcessImage(run(), values.imageSource, values.sequenceType, values.level, rect, size, input, output);
}

CZelDevelopServer::Image CZelLegacyDevelopServer::CropThroughEngine(CZelImage* input, const Area& area,
                                                                    double inputScale) const {
  const uint32_t kind = FileKindOf(run());
  const bool known = kind == kZelFileKind_ORW || kind == kZelFileKind_TIFFRAW || kind == kZelFileKind_OR2;
  if (!input || !known) throw CZelException(kZelError_OutOfMemory);
  const tagZelRect part = FindArea(*input, area, inputScale);
  Image made;
  if (AskEngine(part, ScaledSize(part, area.scale / inputScale), input, made) != kZelError_None)
    throw CZelException(kZelError_OutOfMemory);
  return made;
}

ZelError CZelLegacyDevelopServer::FinishColours(CZelImage& developed, Image& output) const {
  StepChain chain(server());
  chain.Add<CZel8AxisProfileProc>();
  chain.Add<CZelActualColorSpaceProfileProc>();
  chain.Add<CZelColorMoireReductionProc>();
  return chain.Run(developed, output);
}

ZelError CZelLegacyDevelopServer::ProcessNormal(const Work& work, Image& output) {
  return FinishColours(*CropThroughEngine(work.input, work.area), output);
}

// The later levels of a reduced preview work in the size of their output.
double CZelDevelopServerZ3E::GetOutputScale() const {
  const RunValues& values = run().values;
  if (!reduced_ || !ZelIsFastPreviewLaterLevel(values.sequenceType, values.level) || values.sourceRect.width == 0)
    return CZelDevelopServer::GetOutputScale();
  return static_cast<double>(values.outputSize.width) / static_cast<uint32_t>(values.sourceRect.width);
}

ZelError CZelDevelopServerZ3E::Decode(Image& output) {
  const ZelImageAreaRecord area = run().GetOr(prop::ImageArea, {});
  const tagZelRect whole{0, 0, static_cast<int32_t>(area.width), static_cast<int32_t>(area.height)};
  StageRun decode(run());  // whatever kind of work needs the mosaic, the engine is asked for just that
  decode.values.sequenceType = kZelProcessSequenceType_Decode;
  if (const ZelError error = AskEngine(whole, {area.width, area.height}, nullptr, output); error != kZelError_None)
    return error;
  const CfaPhase phase = GetCfaPhase(run().GetOr(prop::ColorFilterPattern, 2));
  output->SetValidRect(area.x - static_cast<double>(phase.column), area.y - static_cast<double>(phase.row),
                       area.validWidth, area.validHeight);
  return kZelError_None;
}

ZelError CZelDevelopServerZ3E::FinishLaterLevel(Image developed, double scale, Image& output) {
  if (reduced_) {
    developed->scale = scale;
    developed->processRatio = kZelProcessRatio_Unknown;
    WorkAtScale(scale);
  } else {
    developed = WithMargins(std::move(developed));
  }
  return FinishColours(*developed, output);
}

ZelError CZelDevelopServerZ3E::ProcessFastPreview(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st) {
    if (!work.input) return kZelError_PartMissing;
    return FinishLaterLevel(CropThroughEngine(work.input, work.area, work.input->scale), work.area.scale, output);
  }
  StepChain through(server());
  return through.Run(*CropThroughEngine(work.input, work.area), output);
}

// Both levels of a preview.
ZelError CZelDevelopServerZ3E::ProcessPartAdjustment(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st) return AdjustParts(work, output);
  if (!work.input) return kZelError_PartMissing;
  Image image = Image::Retain(work.input);
  {
    StageRun preview(run());
    preview.values.sequenceType = kZelProcessSequenceType_FastPreview;
    if (image->colorModel == kZelColorModel_Mosaic) {
      image = CropThroughEngine(image.get(), work.area);
      image->scale = work.area.scale;
    }
    preview.values.level = kZelProcessLV_2nd;
    image = CropThroughEngine(image.get(), work.area, image->scale);
  }
  return FinishLaterLevel(std::move(image), work.area.scale, output);
}

ZelError CZelDevelopServerZ3EThumbnail::ProcessRGBHistogram(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st)
    return work.input ? ZelRunRGBColorChain(server(), *work.input, output) : kZelError_PartMissing;
  output = CropThroughEngine(work.input, work.area);
  return kZelError_None;
}
