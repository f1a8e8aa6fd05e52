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
  // Whatever kind of work needs the mosaic, the engine is asked for just that.
  RunValues& values = run().values;
  const kZelProcessSequenceType asked = std::exchange(values.sequenceType, kZelProcessSequenceType_Decode);
  const ZelError error = AskEngine(whole, {area.width, area.height}, nullptr, output);
  values.sequenceType = asked;
  if (error != kZelError_None) return error;
  const CfaPhase phase = GetCfaPhase(run().GetOr(prop::ColorFilterPattern, 2));
  output->SetValidRect(area.x - static_cast<double>(phase.column), area.y - static_cast<double>(phase.row),
                       area.validWidth, area.validHeight);
  return kZelError_None;
}

ZelError CZelDevelopServerZ3E::ProcessLaterLevel(const Work& work, Image& output) {
  if (!work.input) return kZelError_PartMissing;
  Image developed = CropThroughEngine(work.input, work.area, work.input->scale);
  if (reduced_) {
    RunValues& values = run().values;
    developed->scale = values.freeScale = work.area.scale;
    developed->processRatio = values.ratio = kZelProcessRatio_Unknown;
  } else {
    developed = WithMargins(std::move(developed));
  }
  return FinishColours(*developed, output);
}

ZelError CZelDevelopServerZ3E::ProcessFastPreview(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st) return ProcessLaterLevel(work, output);
  StepChain through(server());
  return through.Run(*CropThroughEngine(work.input, work.area), output);
}

// Both levels of a preview. The engine tells them apart by the level of the run.
ZelError CZelDevelopServerZ3E::ProcessPartAdjustment(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st) return AdjustParts(work, output);
  if (!work.input) return kZelError_PartMissing;
  RunValues& values = run().values;
  values.sequenceType = kZelProcessSequenceType_FastPreview;
  Work second = work;
  Image first;
  if (work.input->colorModel == kZelColorModel_Mosaic) {
    first = CropThroughEngine(work.input, work.area);
    first->scale = work.area.scale;
    second.input = first.get();
  }
  values.level = kZelProcessLV_2nd;
  const ZelError error = ProcessLaterLevel(second, output);
  values.level = kZelProcessLV_1st;
  values.sequenceType = kZelProcessSequenceType_PartAdjustment;
  return error;
}

ZelError CZelDevelopServerZ3EThumbnail::ProcessRGBHistogram(const Work& work, Image& output) {
  if (work.level != kZelProcessLV_1st)
    return work.input ? ZelRunRGBColorChain(server(), *work.input, output) : kZelError_PartMissing;
  output = CropThroughEngine(work.input, work.area);
  return kZelError_None;
}
