// Pictures that a host has developed and shows while somebody works on their stamps or part adjustments.
#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "retouch/stamps/copy_stamp_applyer.h"

using namespace zel;

CZelDevelopServer::Image CZelDevelopServer::FinishStamped(const Work& work, StampInput taken) {
  Image output = work.input->Duplicate();
  output->workingCopy = 1;
  output = ZelReplayDustDeleteData(server_, std::move(output));
  if (taken == StampInput::Cropped) output = CropDecodedImage(output.get(), work.area);
  output = CorrectDistortionAndRotate(server_, std::move(output));
  output = ZelReplayPartAdjustments(server_, std::move(output), nullptr, parts_);
  // Edits are made, and taken back, on the whole picture at its full size.
  if (!HasActiveCopyStamps(run()) || !IsWholePictureAsked(run()) || run().values.requestScale != 1.0)
    return ReplayCopyStamps(std::move(output));
  output = WithPlanes16(*output);
  const CZelCopyStampCoordinateAxisConverter converter(server_, 1.0);
  auto& history = *run().GetObject<CZelCopyStampHistoryData>(kZelPropertyRunCopyStampHistory);
  const auto covered = std::make_shared<ZelCoveredPixels>();
  history.covered = covered;
  Check(CZelCopyStampApplyer2(history, &converter, *covered)
            .Apply(*output, 0, static_cast<size_t>(history.current() + 1)));
  return output;
}

CZelDevelopServer::Image CZelDevelopServer::AdjustParts(const Work& work) {
  CZelImage& input = work.Input(kZelError_OutOfMemory);
  if (work.level == kZelProcessLV_2nd) return input.Duplicate();
  // The picture and the one without moire are cut alike, so that both show the same place. Neither is changed.
  const auto cut = [&](CZelImage& picture) {
    const tagZelRect& asked = run().values.sourceRect;
    Area area = work.area;
    area.rect = {static_cast<double>(asked.x), static_cast<double>(asked.y),
                 static_cast<double>(static_cast<uint32_t>(asked.width)),
                 static_cast<double>(static_cast<uint32_t>(asked.height))};
    const Image part = CropDecodedImage(&picture, area);
    return part.get() == &picture ? picture.Duplicate() : part;
  };
  Image output = cut(input);
  const auto* images = As<CZelImageArray>(work.extra);
  const Image* first = images ? images->Item(0) : nullptr;
  const Image reduced = first && *first ? cut(**first) : nullptr;
  return ZelReplayPartAdjustments(server_, std::move(output), reduced.get(), parts_);
}
